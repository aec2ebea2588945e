/*
 * Gives a client one table of virtual functions through which it obtains geometric operators and a
 * few direct computations. The builder is only the entry point: inputs come in as arguments, most
 * functions hand back a new operator, and the others return a plain value or work through the
 * pointers they are given. The functions share no state in this interface, so what one creates
 * reaches another only when the client passes it on, as with the tool argument of CreateConnect.
 * Clients call by position in the virtual table, so reordering, inserting or removing declarations
 * breaks those built against an earlier layout.
 */
#pragma once

#include "VekBaseUnknown.h"
#include "VekBasicTypes.h"
#include "VekCrvSide.h"
#include "VekExtrapolSurfaceTypes.h"
#include "VekInterfaceId.h"
#include "VekIntersectionPCrvPCrvSign.h"
#include "VekLists.h"

// These classes are used below only through pointers, references and pointer aliases, so a
// declaration is enough here. Client code needs the full header of a class before it calls its
// methods or deletes such an object: deleting through an incomplete type compiles but is undefined
// when the destructor does any work. Types passed or returned by value, such as VekCrvSide and
// VekIntersectionPCrvPCrvSign, come from the includes instead.
class VekApproxFunctionXByPiecewisePol;
class VekBreakPCurveImport;
class VekCloneAndMovePCurve;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekEdgeCurve;
class VekFrFNurbsBipar;
class VekFrFNurbsMultiForm;
class VekGeoFactory;
class VekGeometry;
class VekIPGMAutoIntersectionPCrv;
class VekIPGMChamferTool;
class VekIPGMCombiViewPCrv;
class VekIPGMConnect;
class VekIPGMConnectTool;
class VekIPGMConstantFilletTool;
class VekIPGMCurveToCanonic;
class VekIPGMDesextrapolator;
class VekIPGMDeviationLnCrv;
class VekIPGMExtrapolCurve;
class VekIPGMExtrapolSurface;
class VekIPGMIntersectionPCrvPCrv;
class VekIPGMMassProperties1D;
class VekIPGMMaxCurveCurvature;
class VekIPGMMaxOffset;
class VekIPGMNurbsQuality;
class VekIPGMOffsetOperator;
class VekIPGMOrientationLoop;
class VekIPGMPConicsComputation;
class VekIPGMPositionPtLoop;
class VekIPGMRollLinesComputation;
class VekIPGMSetOfPointsToCanonic;
class VekMathFunctionX;
class VekMathFunctionXY;
class VekMathInterval;
class VekMathLine;
class VekMathPoint;
class VekMathSetOfPoints;
class VekMathSetOfPointsND;
class VekMathVector2D;
class VekOzmOperator;
class VekPCurve;
class VekPGMEdgeCurveQuality;
class VekPGMLawUtilities;
class VekPlane;
class VekPoint;
class VekPointOnCurve;
class VekPointOnEdgeCurve;
class VekQuinticInterpolation;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurParam;
class VekSurface;
class VekSurfaceImport;
class VekTolerance;

// Creates operators for hosts that use interfaces only. This builder has blends and their tools, the operators on
// p-curves and loops, and those that recognise points and curves.
//
//   auto* builder = static_cast<VekIPGMGeometricOpeItfBldr2*>(
//       VekCreateInstance("VekOzmObjectBuilder", "VekIPGMGeometricOpeItfBldr2"));
//   ...
//   builder->Release();
//
// Each function calls the library function after which it is named; see there. "Public" in the name stands for a result
// of type VekIOzm..., "Protected" for the VekIPGM... of the same operator. The caller owns the results: release
// interfaces, delete everything else. A result is null when the function called returns null.
class PELMORA_EXPORT VekIPGMGeometricOpeItfBldr2 : public VekBaseUnknown {
 public:
  // Static, so it takes no slot in the virtual table and can be called without a builder.
  static VekMetaClass* MetaObject();

  using Factory = VekGeoFactory*;
  using Rules = VekSoftwareConfiguration*;  // null: the oldest
  using Skill = VekSkillValue;

  // Factory and Rules are aliases for plain pointers, so either can be passed as nullptr as far as
  // the compiler is concerned. When a function takes both, Factory comes first and Rules second,
  // except in the extrapolation functions, where Rules stands near or at the end. Operators that
  // take no factory start with Rules.
  virtual VekIPGMAutoIntersectionPCrv* CreateAutoIntersectionPCrv(Factory, Rules, const VekPCurve* curve,
                                                                  const VekCrvLimits& limits) = 0;
  virtual VekIPGMAutoIntersectionPCrv* CreateAutoIntersectionPCrv(Factory, const VekPCurve* curve,
                                                                  const VekCrvLimits& limits) = 0;
  // The knot arrays are raw pointers without a length, so nU belongs to knotsU and nV to knotsV,
  // and nothing here can detect a mismatch. The overloads differ in argument count: six here,
  // seven with Rules in front, and five without the tolerance in the overload at the end of the
  // class.
  virtual VekBreakPCurveImport* CreateBreakPCurveImport(VekFrFNurbsMultiForm* curve, int nU, const double* knotsU,
                                                        int nV, const double* knotsV,
                                                        const VekTolerance& tolerance) = 0;
  // Takes the p-curve together with its imported surface, so no knot arrays are passed. The
  // surface pointer is not const, unlike the p-curve, so a client holding a const VekSurfaceImport
  // cannot call this.
  virtual VekBreakPCurveImport* CreateBreakPCurveImport(Rules, const VekPCurve*, VekSurfaceImport*) = 0;
  virtual VekBreakPCurveImport* CreateBreakPCurveImport(Rules, VekFrFNurbsMultiForm*, int nU, const double* knotsU,
                                                        int nV, const double* knotsV, const VekTolerance&) = 0;
  virtual VekBreakPCurveImport* CreateBreakPCurveImport(const VekPCurve* curve, VekSurfaceImport* surface) = 0;
  // The type of the third argument selects between this overload and the next.
  // CreateChamferTool(2.0, 3.0, nullptr) picks the hold curve, while CreateChamferTool(2.0, 3.0,
  // 0) picks the integer type, because a literal 0 matches int exactly. Use nullptr or a typed
  // pointer when the curve is meant.
  virtual VekIPGMChamferTool* CreateChamferTool(double first, double second, VekCurve* hold) = 0;
  virtual VekIPGMChamferTool* CreateChamferTool(double first, double second, int type) = 0;
  // The same choice between nullptr and 0 applies to the last argument of the two overloads with
  // Rules. The leading pointer makes four arguments, so these never compete with the
  // three-argument forms.
  virtual VekIPGMChamferTool* CreateChamferTool(Rules, double first, double second, VekCurve* hold) = 0;
  virtual VekIPGMChamferTool* CreateChamferTool(Rules, double first, double second, int type) = 0;
  // The limits belong to the source p-curve, while target is the surface the clone is meant for.
  // This form has no factory argument; the next one differs only by taking one in front.
  virtual VekCloneAndMovePCurve* CreateCloneAndMovePCurve(Rules, const VekPCurve* curve, const VekCrvLimits& limits,
                                                          const VekSurface* target, double tolerance) = 0;
  virtual VekCloneAndMovePCurve* CreateCloneAndMovePCurve(Factory, Rules, const VekPCurve*, const VekCrvLimits&,
                                                          const VekSurface* target, double tolerance) = 0;
  // The three planes have the same type, so a swapped order compiles without complaint. They run
  // in the order first input, second input, result. The two inputs are passed as plain
  // VekGeometry, so the compiler does not check what kind of geometry they are.
  virtual VekIPGMCombiViewPCrv* CreateCombiViewPCrv(Factory, const VekGeometry* first, const VekGeometry* second,
                                                    const VekPlane* firstSupport, const VekPlane* secondSupport,
                                                    const VekPlane* resultSupport, Skill) = 0;
  // Creates no operator, so there is nothing to release afterwards. The pairs set is the only
  // argument that is not const and therefore the one that can carry the result back; the client
  // provides it and keeps it. Each curve is followed by its own edge curve, so the four pointers
  // go in as curve 1, edge 1, curve 2, edge 2.
  virtual void MapConfusionParameters(VekMathSetOfPointsND* pairs, const VekCurve* curve1,
                                      const VekEdgeCurve* edgeCurve1, const VekCurve* curve2,
                                      const VekEdgeCurve* edgeCurve2) = 0;
  // All CreateConnect overloads start with Factory and Rules and end with Skill; what lies between
  // describes the supports and selects the overload. An int directly after a support belongs to
  // that support, as the named form with surface1 and orientation1 shows. The tool must exist
  // before the call and has to convert to VekIPGMConnectTool, a type that no function here returns
  // under that exact name.
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekSurface*, int, const VekSurface*, int,
                                        const VekSurface*, int, VekIPGMConnectTool*, Skill) = 0;
  // Mixes two descriptions of a support: the first edge has one p-curve and one int, the second
  // has two p-curves with two shorts each and a closing unsigned char. Integer literals convert
  // silently to short and unsigned char, so a misplaced number is not reported.
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekEdgeCurve*, const VekPCurve*, int, const VekEdgeCurve*,
                                        const VekPCurve*, short, short, const VekPCurve*, short, short, unsigned char,
                                        VekIPGMConnectTool*, Skill) = 0;
  // The only overload of this family that names its supports and orientations; read the unnamed
  // forms by the same pattern. It takes eight arguments, as do the curve and surface form and the
  // form with one surface and two curves, so the pointer types decide between them.
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekSurface* surface1, int orientation1,
                                        const VekSurface* surface2, int orientation2, VekIPGMConnectTool* tool,
                                        Skill) = 0;
  // The one CreateConnect that takes no tool. It has nine arguments like the next overload, but
  // here an int follows each surface, while there the three surfaces stand side by side.
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekSurface*, int, const VekSurface*, int,
                                        const VekSurface*, int, Skill) = 0;
  // The two ints come after the tool and are not tied to a surface by their position, unlike those
  // in the overloads that alternate surface and int.
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekSurface*, const VekSurface*, const VekSurface*,
                                        VekIPGMConnectTool*, int, int, Skill) = 0;
  // Has no orientation arguments at all. A client that needs to state the side of each surface has
  // to call the form with surface1, orientation1, surface2 and orientation2.
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekSurface*, const VekSurface*, VekIPGMConnectTool*,
                                        Skill) = 0;
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekCurve*, int, const VekSurface*, int,
                                        VekIPGMConnectTool*, Skill) = 0;
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekPoint*, const VekSurface*, int, VekIPGMConnectTool*,
                                        Skill) = 0;
  // The two lists are taken by non-const reference, so they must be named variables that live
  // through the call, and the callee can change them. They hold pointers, so copying a list does
  // not copy the surfaces or parameters it refers to.
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekPoint*, const VekSurface*, int, VekIPGMConnectTool*,
                                        VekListPtrVekSurface&, VekListPtrVekSurParam&, Skill) = 0;
  // The number of integers per p-curve separates this form from the next two: one int after each
  // p-curve gives eleven arguments, two ints give thirteen, and two ints with a closing unsigned
  // char give fourteen. Dropping a number therefore selects another overload or fails to compile.
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekEdgeCurve*, const VekPCurve*, int, const VekPCurve*,
                                        int, const VekSurface*, int, VekIPGMConnectTool*, Skill) = 0;
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekEdgeCurve*, const VekPCurve*, int, int,
                                        const VekPCurve*, int, int, const VekSurface*, int, VekIPGMConnectTool*,
                                        Skill) = 0;
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekEdgeCurve*, const VekPCurve*, int, int,
                                        const VekPCurve*, int, int, unsigned char, const VekSurface*, int,
                                        VekIPGMConnectTool*, Skill) = 0;
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekSurface*, const VekCurve*, const VekCurve*,
                                        VekIPGMConnectTool*, Skill) = 0;
  // Differs from the previous overload only by the int after the surface, eight arguments against
  // seven.
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekSurface*, int, const VekCurve*, const VekCurve*,
                                        VekIPGMConnectTool*, Skill) = 0;
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekSurface*, int, const VekSurface*, int, const VekCurve*,
                                        VekIPGMConnectTool*, Skill) = 0;
  // Both supports are edges, each with two p-curves and two ints per p-curve. Adding an unsigned
  // char after each group gives the next overload, so the count goes from eighteen to twenty;
  // adding it to one group only matches neither.
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekEdgeCurve*, const VekPCurve*, int, int,
                                        const VekPCurve*, int, int, const VekEdgeCurve*, const VekPCurve*, int, int,
                                        const VekPCurve*, int, int, VekIPGMConnectTool*, Skill) = 0;
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekEdgeCurve*, const VekPCurve*, int, int,
                                        const VekPCurve*, int, int, unsigned char, const VekEdgeCurve*,
                                        const VekPCurve*, int, int, const VekPCurve*, int, int, unsigned char,
                                        VekIPGMConnectTool*, Skill) = 0;
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekEdgeCurve*, const VekPCurve*, int, const VekSurface*,
                                        int, VekIPGMConnectTool*, Skill) = 0;
  // Uses the same edge groups as the twenty-argument overload, but with shorts, and adds a surface
  // before the tool for twenty-one arguments. That surface has no int after it.
  virtual VekIPGMConnect* CreateConnect(Factory, Rules, const VekEdgeCurve*, const VekPCurve*, short, short,
                                        const VekPCurve*, short, short, unsigned char, const VekEdgeCurve*,
                                        const VekPCurve*, short, short, const VekPCurve*, short, short, unsigned char,
                                        const VekSurface*, VekIPGMConnectTool*, Skill) = 0;
  // The radius is in the length unit of the model. An integer literal also works here, since it
  // converts to double.
  virtual VekIPGMConstantFilletTool* CreateConstantFilletTool(double radius) = 0;
  virtual VekIPGMConstantFilletTool* CreateConstantFilletTool(Rules, double radius) = 0;
  // An edge curve is bounded by two points on it, while a plain curve is bounded by a
  // VekCrvLimits. Keep start and end in that order: both have the same type, so the compiler
  // cannot catch a swap. The overloads without Skill lead to the same kind of operator.
  virtual VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory, const VekEdgeCurve* curve,
                                                      const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                                                      const VekSurface* support, Skill) = 0;
  virtual VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory, const VekCurve* curve, const VekCrvLimits& limits,
                                                      const VekSurface* support, Skill) = 0;
  virtual VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory, Rules, const VekEdgeCurve* curve,
                                                      const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                                                      const VekSurface* support) = 0;
  virtual VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory, Rules, const VekCurve* curve, const VekCrvLimits& limits,
                                                      const VekSurface* support) = 0;
  virtual VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory, const VekEdgeCurve* curve,
                                                      const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                                                      const VekSurface* support) = 0;
  virtual VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory, const VekCurve* curve, const VekCrvLimits& limits,
                                                      const VekSurface* support) = 0;
  // Takes several curves as parallel arrays: curves[i] is used from starts[i] to ends[i], so all
  // three need count entries. For three curves count is 3 and the last index is 2. The first array
  // holds pointers, while starts and ends hold the parameter objects themselves, one after
  // another.
  virtual VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory, int count, const VekCurve* const* curves,
                                                      const VekCrvParam* starts, const VekCrvParam* ends,
                                                      const VekSurface* support) = 0;
  // The limits come as a pointer here and not as a reference as in most of this interface. The
  // curve or surface argument selects the overload, so it needs a type: nullptr for both the
  // geometry and the limits is ambiguous between the two forms.
  virtual VekIPGMDesextrapolator* CreateDesextrapolator(Factory, const VekCurve*, const VekCrvLimits*,
                                                        unsigned char duplicateMode, Skill) = 0;
  virtual VekIPGMDesextrapolator* CreateDesextrapolator(Factory, const VekSurface*, const VekSurLimits*,
                                                        unsigned char duplicateMode, Skill) = 0;
  virtual VekIPGMDesextrapolator* CreateDesextrapolator(Factory, Rules, const VekCurve*, const VekCrvLimits*,
                                                        unsigned char duplicateMode, Skill) = 0;
  virtual VekIPGMDesextrapolator* CreateDesextrapolator(Factory, Rules, const VekSurface*, const VekSurLimits*,
                                                        unsigned char duplicateMode, Skill) = 0;
  virtual VekIPGMDeviationLnCrv* CreateDeviationLnCrv(Factory, const VekMathLine&, const VekCurve*, Skill) = 0;
  // The edge curve is passed without const, whereas the two curves to compare are const. Use the
  // overload with count and an array for another number of curves.
  virtual VekPGMEdgeCurveQuality* CreateEdgeCurveQuality(Factory, Rules, VekEdgeCurve* edgeCurve,
                                                         const VekPointOnEdgeCurve* start,
                                                         const VekPointOnEdgeCurve* end, const VekCurve* curve1,
                                                         const VekCurve* curve2) = 0;
  // The array type is VekCurve** without const, so an array of const VekCurve pointers does not
  // convert to it. The length is known only through count, which must not exceed the number of
  // entries.
  virtual VekPGMEdgeCurveQuality* CreateEdgeCurveQuality(Factory, Rules, VekEdgeCurve* edgeCurve,
                                                         const VekPointOnEdgeCurve* start,
                                                         const VekPointOnEdgeCurve* end, int count,
                                                         VekCurve** curves) = 0;
  virtual VekPGMEdgeCurveQuality* CreateEdgeCurveQuality(Factory, VekEdgeCurve* edgeCurve,
                                                         const VekPointOnEdgeCurve* start,
                                                         const VekPointOnEdgeCurve* end, const VekCurve* curve1,
                                                         const VekCurve* curve2) = 0;
  virtual VekPGMEdgeCurveQuality* CreateEdgeCurveQuality(Factory, VekEdgeCurve* edgeCurve,
                                                         const VekPointOnEdgeCurve* start,
                                                         const VekPointOnEdgeCurve* end, int count,
                                                         VekCurve** curves) = 0;
  // Names the end to extend with a short, where the similar CreateExtrapolation takes a
  // VekCrvSide. The curve is not const here, although the CreateExtrapolation overloads accept a
  // const one.
  virtual VekIPGMExtrapolCurve* CreateExtrapolCurve(Factory, VekCurve* curve, const VekCrvParam& from, double length,
                                                    short direction, Rules) = 0;
  // Same arguments as the next overload plus a closing VekExtrapolVectForm, nine against eight.
  // Skill comes before Rules here, the reverse of the usual order.
  virtual VekIPGMExtrapolSurface* CreateExtrapolation(Factory, const VekSurface*, const VekSurParam*,
                                                      VekExtrapolSurfaceTypes::VekSurfaceSide, const VekMathVector2D&,
                                                      short, Skill, Rules,
                                                      VekExtrapolSurfaceTypes::VekExtrapolVectForm) = 0;
  // The extension is a 2D vector, so it carries two components, one for each parameter direction
  // of the surface, instead of the single length used for curves.
  virtual VekIPGMExtrapolSurface* CreateExtrapolation(Factory, const VekSurface* surface, const VekSurParam* from,
                                                      VekExtrapolSurfaceTypes::VekSurfaceSide side,
                                                      const VekMathVector2D& extension, short allowCreation, Skill,
                                                      Rules) = 0;
  // Curve and surface extrapolation share this name but return different operator types, so the
  // result type depends on the arguments. This form has six arguments and a VekCrvSide; the next
  // has seven, with Skill before the numeric direction.
  virtual VekIPGMExtrapolCurve* CreateExtrapolation(Factory, const VekCurve*, const VekCrvParam&, double length,
                                                    VekCrvSide, Rules) = 0;
  virtual VekIPGMExtrapolCurve* CreateExtrapolation(Factory, const VekCurve*, const VekCrvParam&, double length, Skill,
                                                    short direction, Rules) = 0;
  virtual VekIPGMIntersectionPCrvPCrv* CreateIntersectionPCrvPCrv(Factory, Rules, const VekPCurve* curve1,
                                                                  const VekPCurve* curve2) = 0;
  virtual VekIPGMIntersectionPCrvPCrv* CreateIntersectionPCrvPCrv(Factory, Rules, const VekPCurve* curve1,
                                                                  const VekCrvLimits& limits1, const VekPCurve* curve2,
                                                                  const VekCrvLimits& limits2) = 0;
  // The four end points come together at the end, in the order start1, end1, start2, end2, and not
  // next to the curve they bound. All have the same type, so exchanging the points of the two
  // edges compiles. Each edge is given together with its p-curve and limits on that p-curve.
  virtual VekIPGMIntersectionPCrvPCrv* CreateIntersectionPCrvPCrv(
      Factory, Rules, const VekEdgeCurve* edge1, const VekPCurve* curve1, const VekCrvLimits& limits1,
      const VekEdgeCurve* edge2, const VekPCurve* curve2, const VekCrvLimits& limits2,
      const VekPointOnEdgeCurve* start1, const VekPointOnEdgeCurve* end1, const VekPointOnEdgeCurve* start2,
      const VekPointOnEdgeCurve* end2) = 0;
  // Has exactly the same parameter list as the CreateIntersection overload with end points, so
  // switching between the two is a change of name only and the compiler gives no hint. Here the
  // points precede the p-curve they belong to, unlike in the form above.
  virtual VekIPGMIntersectionPCrvPCrv* CreateIntersectionNoCheck(Factory, Rules, const VekPointOnEdgeCurve* start1,
                                                                 const VekPointOnEdgeCurve* end1, const VekPCurve*,
                                                                 const VekPointOnEdgeCurve* start2,
                                                                 const VekPointOnEdgeCurve* end2, const VekPCurve*,
                                                                 Skill) = 0;
  virtual VekIPGMIntersectionPCrvPCrv* CreateIntersection(Factory, Rules, const VekPCurve*, const VekPCurve*,
                                                          Skill) = 0;
  virtual VekIPGMIntersectionPCrvPCrv* CreateIntersection(Factory, Rules, const VekPCurve*, const VekCrvLimits&,
                                                          const VekPCurve*, const VekCrvLimits&, Skill) = 0;
  virtual VekIPGMIntersectionPCrvPCrv* CreateIntersection(Factory, Rules, const VekPointOnEdgeCurve* start1,
                                                          const VekPointOnEdgeCurve* end1, const VekPCurve*,
                                                          const VekPointOnEdgeCurve* start2,
                                                          const VekPointOnEdgeCurve* end2, const VekPCurve*, Skill) = 0;
  // The signature is returned by value, so there is nothing to release. The four overloads
  // describe the same crossing in different ways: by parameter on each p-curve, by points on the
  // curves, by points on edge curves with the p-curves, or directly by tangents. Give both sides
  // in the same order as in the intersection being examined.
  virtual VekIntersectionPCrvPCrvSign IntersectionPCrvPCrvSignature(const VekPCurve* curve1, const VekCrvParam& param1,
                                                                    const VekPCurve* curve2,
                                                                    const VekCrvParam& param2) = 0;
  virtual VekIntersectionPCrvPCrvSign IntersectionPCrvPCrvSignature(const VekPointOnCurve* point1,
                                                                    const VekPointOnCurve* point2) = 0;
  virtual VekIntersectionPCrvPCrvSign IntersectionPCrvPCrvSignature(const VekPointOnEdgeCurve* point1,
                                                                    const VekPCurve* curve1,
                                                                    const VekPointOnEdgeCurve* point2,
                                                                    const VekPCurve* curve2) = 0;
  // Needs no curve objects, which suits a client that already has the two tangents. They are 2D
  // vectors because p-curves live in the parameter plane of the surface.
  virtual VekIntersectionPCrvPCrvSign IntersectionPCrvPCrvSignature(const VekMathVector2D& tangent1,
                                                                    const VekMathVector2D& tangent2) = 0;
  // No laws are passed here, so they have to be given to the returned object.
  virtual VekPGMLawUtilities* CreateLawUtilities(Factory, Rules) = 0;
  virtual VekPGMLawUtilities* CreateLawUtilities(Factory) = 0;
  virtual VekIPGMMassProperties1D* CreateMassProperties1D(const VekCurve* curve) = 0;
  virtual VekIPGMMassProperties1D* CreateMassProperties1D(Rules, const VekCurve* curve) = 0;
  virtual VekIPGMMaxCurveCurvature* CreateMaxCurveCurvature(Factory, Rules, const VekCurve*, const VekCrvLimits&) = 0;
  // The p-curve form needs an orientation in addition to the limits, so it has five arguments
  // where the curve form has four.
  virtual VekIPGMMaxCurveCurvature* CreateMaxCurveCurvature(Factory, Rules, const VekPCurve*, const VekCrvLimits&,
                                                            short orientation) = 0;
  // Only a form with Rules exists; pass nullptr when there is no configuration. The limits are a
  // reference and so must be supplied, whereas CreateOffsetOperator takes them as a pointer.
  virtual VekIPGMMaxOffset* CreateMaxOffset(Factory, Rules, const VekSurface* surface, const VekSurLimits& limits) = 0;
  virtual VekIPGMNurbsQuality* CreateNurbsQuality(Factory, VekFrFNurbsMultiForm* curve) = 0;
  // The three functions take two variables each, so they go with a curve in a parameter plane: a
  // curve point (u, v) corresponds to the space point (x(u, v), y(u, v), z(u, v)). Keep the order
  // x, y, z, since all three have the same type.
  virtual VekIPGMNurbsQuality* CreateNurbsQuality(Factory, VekFrFNurbsMultiForm* curve, const VekMathFunctionXY* x,
                                                  const VekMathFunctionXY* y, const VekMathFunctionXY* z) = 0;
  virtual VekIPGMNurbsQuality* CreateNurbsQuality(Factory, VekFrFNurbsBipar* surface) = 0;
  virtual VekIPGMNurbsQuality* CreateNurbsQuality(Factory, Rules, VekFrFNurbsMultiForm* curve) = 0;
  virtual VekIPGMNurbsQuality* CreateNurbsQuality(Factory, Rules, VekFrFNurbsMultiForm* curve,
                                                  const VekMathFunctionXY* x, const VekMathFunctionXY* y,
                                                  const VekMathFunctionXY* z) = 0;
  virtual VekIPGMNurbsQuality* CreateNurbsQuality(Factory, Rules, VekFrFNurbsBipar* surface) = 0;
  virtual VekIPGMOffsetOperator* CreateOffsetOperator(Factory, Rules, const VekSurface*, double offset,
                                                      const VekSurLimits*) = 0;
  // The loop is given as parallel arrays of n entries, with curves[i] running from starts[i] to
  // ends[i]. A loop of four edges needs n = 4 and four entries in each array. List the curves in
  // the order in which the loop is followed, because orientation depends on it.
  virtual VekIPGMOrientationLoop* CreateOrientationLoop(Factory, int n, const VekPCurve* const* curves,
                                                        const VekCrvParam* starts, const VekCrvParam* ends) = 0;
  virtual VekIPGMPConicsComputation* CreatePConicsComputation(Factory, const VekSurface*) = 0;
  // Wants a surface that is not const, so a client holding a const surface can only use the
  // overload without Rules.
  virtual VekIPGMPConicsComputation* CreatePConicsComputation(Factory, Rules, VekSurface* surface) = 0;
  // Tests one parameter point against a loop described by the same parallel arrays as in
  // CreateOrientationLoop. The overloads drop arguments from the end: nine here, then eight
  // without parametric, then seven without the tolerance.
  virtual VekIPGMPositionPtLoop* CreatePositionPtLoop(Factory, Rules, const VekSurParam& place, int n,
                                                      const VekPCurve* const* curves, const VekCrvParam* starts,
                                                      const VekCrvParam* ends, double tolerance,
                                                      unsigned char parametric) = 0;
  virtual VekIPGMPositionPtLoop* CreatePositionPtLoop(Factory, Rules, const VekSurParam& place, int n,
                                                      const VekPCurve* const* curves, const VekCrvParam* starts,
                                                      const VekCrvParam* ends, double tolerance) = 0;
  virtual VekIPGMPositionPtLoop* CreatePositionPtLoop(Factory, Rules, const VekSurParam& place, int n,
                                                      const VekPCurve* const* curves, const VekCrvParam* starts,
                                                      const VekCrvParam* ends) = 0;
  // Also has seven arguments, like the overload above. The second one tells them apart: a Rules
  // pointer there, the point itself here.
  virtual VekIPGMPositionPtLoop* CreatePositionPtLoop(Factory, const VekSurParam& place, int n,
                                                      const VekPCurve* const* curves, const VekCrvParam* starts,
                                                      const VekCrvParam* ends, double tolerance) = 0;
  virtual VekIPGMPositionPtLoop* CreatePositionPtLoop(Factory, const VekSurParam& place, int n,
                                                      const VekPCurve* const* curves, const VekCrvParam* starts,
                                                      const VekCrvParam* ends) = 0;
  // Works on raw double arrays and returns nothing; the answer goes to result, whose storage the
  // client must provide. The pointers carry no length, so the compiler cannot check the size of a,
  // b or result.
  virtual void RadiusOfCurvatureVector(const double* a, const double* b, double* result,
                                       const VekTolerance& tolerance) = 0;
  virtual void RescaleSecondVector(const double* a, const double* b, double* result, const VekTolerance& tolerance) = 0;
  // Takes the pointer by reference, so the callee can change the client's own variable. The
  // argument must therefore be a variable of exactly type VekOzmOperator*: a variable of a derived
  // pointer type does not bind to it. Other copies of the pointer are not updated and must not be
  // used afterwards.
  virtual void Remove(VekOzmOperator*& op) = 0;
  // The points are const, but first and second are not, so the callee can write to these sets; do
  // not share them with code that relies on their contents. The parameter and flag arrays have no
  // length argument. No factory is passed, in contrast to CreateCrvQuinticInterpolationCx5.
  virtual VekQuinticInterpolation* OldDeprecatedVekCreateCrvQuinticInterpolation(const VekMathSetOfPointsND* points,
                                                                                 const double* parameters,
                                                                                 VekMathSetOfPointsND* first,
                                                                                 VekMathSetOfPointsND* second,
                                                                                 const int* flags, Skill) = 0;
  virtual VekQuinticInterpolation* CreateCrvQuinticInterpolationCx5(Factory, const VekMathSetOfPointsND* points,
                                                                    const double* parameters,
                                                                    VekMathSetOfPointsND* first,
                                                                    VekMathSetOfPointsND* second, const int* flags,
                                                                    Skill) = 0;
  virtual VekQuinticInterpolation* OldDeprecatedCreateCrvQuinticInterpolation(const VekMathSetOfPointsND* points,
                                                                              const double* parameters,
                                                                              VekMathSetOfPointsND* first,
                                                                              VekMathSetOfPointsND* second,
                                                                              const int* flags, Skill) = 0;
  // Ends with a plain int option where the other quintic functions take Skill, and is the only one
  // of them that accepts Rules. The sets d1 and d2 correspond to first and second there and are
  // likewise not const.
  virtual VekQuinticInterpolation* PrivCreateCrvQuinticInterpolation(Factory, Rules, const VekMathSetOfPointsND*,
                                                                     const double* params, VekMathSetOfPointsND* d1,
                                                                     VekMathSetOfPointsND* d2, const int* flags,
                                                                     int option) = 0;
  // Receives no geometry, so the inputs must be given to the operator after it is created.
  virtual VekIPGMRollLinesComputation* CreateRollLinesComputation(Factory, Rules) = 0;
  // A VekMathSetOfPoints knows its own size, so no count is passed. The overload with a
  // VekMathPoint pointer reads a plain array and needs count to be its exact number of points.
  virtual VekIPGMSetOfPointsToCanonic* CreateSetOfPointsToCanonic(Factory, const VekMathSetOfPoints*, double tolerance,
                                                                  unsigned form, Skill) = 0;
  virtual VekIPGMSetOfPointsToCanonic* CreateSetOfPointsToCanonic(Factory, const VekMathPoint*, int count,
                                                                  double tolerance, unsigned form, Skill) = 0;
  virtual VekIPGMSetOfPointsToCanonic* CreateSetOfPointsToCanonic(Factory, Rules, const VekMathSetOfPoints*,
                                                                  double tolerance, unsigned form, Skill) = 0;
  virtual VekIPGMSetOfPointsToCanonic* CreateSetOfPointsToCanonic(Factory, Rules, const VekMathPoint*, int count,
                                                                  double tolerance, unsigned form, Skill) = 0;
  // Takes two tolerances of different types: a double for this approximation and a VekTolerance
  // object. The function to approximate is considered on the given interval, which is a reference
  // and so must be supplied.
  virtual VekApproxFunctionXByPiecewisePol* CreateApproxFunctionXByPiecewisePol(Rules, const VekMathFunctionX*,
                                                                                const VekMathInterval&,
                                                                                double tolerance1,
                                                                                const VekTolerance&) = 0;
  // Returns a number, not an operator. Lengths and parameters are different measures: around a
  // cylinder of radius 10 with an angle as parameter, a length of 5 corresponds to 0.5 radians.
  // That ratio can vary over a surface, which is why a position and a direction are passed along
  // with the length.
  virtual double GetExtrapolParamLength(Rules, const VekTolerance& tolerance, const VekSurface* surface,
                                        const VekSurParam& param, uchar inU, double length) = 0;
  // Belongs with the other CreateBreakPCurveImport overloads but stands last in the class. Leave
  // it here: moving it would change the virtual table layout for clients that are already built.
  virtual VekBreakPCurveImport* CreateBreakPCurveImport(VekFrFNurbsMultiForm* curve, int nU, const double* knotsU,
                                                        int nV, const double* knotsV) = 0;
};

// Computed at compile time from the text of the name, so changing the string or renaming the
// interface has to be done together with every client that asks for it. Being inline, the constant
// can be included in many source files without duplicate definitions.
inline constexpr GUID IID_VekIPGMGeometricOpeItfBldr2 = VekMakeInterfaceId("VekIPGMGeometricOpeItfBldr2");
