/*
 * Declares an abstract builder through which a host obtains geometric operators without linking to
 * the library functions behind them, and the id of that interface. Control takes two paths. The
 * creating functions turn curves, surfaces, limits and tolerances into an operator object, which
 * the host then questions through that object's own methods. The computing functions answer at
 * once, through the return value and through reference, pointer or array parameters. The class
 * declares no data members, so what links one call to the next is the objects the host passes in,
 * mostly the factory and the configuration.
 */
#pragma once

#include "VekBaseUnknown.h"
#include "VekBasicTypes.h"
#include "VekCivilCurveType.h"
#include "VekDistanceType.h"
#include "VekInterfaceId.h"
#include "VekIntersectionSign.h"
#include "VekIsoParameter.h"
#include "VekLists.h"
#include "VekPGMSurfaceCurvatureFunction.h"
#include "VekRawColl.h"

// Names are enough here because the functions handle these classes through pointers and
// references. A caller must include the real header of a class before it uses, releases or deletes
// a result: deleting through a pointer to an incomplete class can skip the destructor. The same
// header is needed before a derived pointer converts to its base.
class Vek2DCurveEvaluator;
class VekBasis2DCurveEvaluator;
class VekBody;
class VekBreakPCurveImport;
class VekCivilCurveEvaluator;
class VekCivilCurveParam;
class VekCone;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekEdgeCurve;
class VekFrFNurbsBipar;
class VekFrFNurbsMultiForm;
class VekGeoFactory;
class VekIOzmCurveUserParameterization;
class VekIPGMApproxCivilCurve;
class VekIPGMApproxClothoide;
class VekIPGMBendOperator;
class VekIPGMBoxUVFrom3DLoop;
class VekIPGMClash2D;
class VekIPGMConfusionCrvCrv;
class VekIPGMConnectCheckerInterfaceOfCurveSurface;
class VekIPGMConnectCheckerInterfaceOfCurves;
class VekIPGMConnectCheckerInterfaceOfSurfaces;
class VekIPGMCornerPCrvPCrv;
class VekIPGMCrvLengths;
class VekIPGMCurveAffineSupport;
class VekIPGMCurveToCanonic;
class VekIPGMCurveUserParameterization;
class VekIPGMDistanceCrvSur;
class VekIPGMDistanceMinCrvCrv;
class VekIPGMDistanceMinPtCrv;
class VekIPGMDistanceMinPtSur;
class VekIPGMDistanceSurSur;
class VekIPGMExtractSameTangent;
class VekIPGMExtractTangentAlongDir;
class VekIPGMExtrapolMultiSurface;
class VekIPGMFrFApproxCurve;
class VekIPGMFrFApproxSurface;
class VekIPGMGeoOctreeSolver;
class VekIPGMIdenticalSurSur;
class VekIPGMInclusionPtPCrv;
class VekIPGMIntersectionCrvCrv;
class VekIPGMIntersectionCrvSur;
class VekIPGMIntersectionMultiSurface;
class VekIPGMIntersectionSurSur;
class VekIPGMLayDownCrvSur;
class VekIPGMLocalComparison2D;
class VekIPGMOrientationLoop;
class VekIPGMPLineOnMultiSurface;
class VekIPGMProfileRecognizer;
class VekIPGMProjectionCrvSur;
class VekIPGMProjectionInDirectionPtSur;
class VekIPGMProjectionPtCrv;
class VekIPGMProjectionPtSur;
class VekIPGMReflectCurve;
class VekIPGMSurTo2DGlobalCompositionMapping;
class VekIPGMSurTo2DGlobalMapping;
class VekIPGMSurfaceClosure;
class VekIPGMSurfaceRecognizer;
class VekIPGMSurfaceToCanonic;
class VekIPGMSurfacesGridConcatenate;
class VekIPGMTangentLinePtPCrv;
class VekIPGMTriTangentPCrv;
class VekIPGMTryConfusionCrvCrv;
class VekIPGMTwistAnalysis;
class VekIPGMUnfoldCreaseCurveToExtrudeProfile;
class VekKnotVector;
class VekMathBox;
class VekMathDirection;
class VekMathFunctionX;
class VekMathFunctionXY;
class VekMathGridOfPoints;
class VekMathInterval;
class VekMathIntervalND;
class VekMathPlane;
class VekMathPoint;
class VekMathPoint2D;
class VekMathSetOfPoints;
class VekMathSetOfPointsND;
class VekMathSetOfPointsNDWithVectors;
class VekMathVector;
class VekMathVector2D;
class VekMultiSurface;
class VekNurbsSurface;
class VekPCurve;
class VekPGMCivilTransitionInfo;
class VekPGMGeoBox;
class VekPGMGeoFace;
class VekPoint;
class VekPointOnCurve;
class VekPointOnEdgeCurve;
class VekPointOnSurface;
class VekSimplifEdgeCrvOnSupport;
class VekSoftwareConfiguration;
class VekSphere;
class VekSurLimits;
class VekSurParam;
class VekSurface;
class VekSurfaceImport;
class VekTolerance;

// Creates operators for hosts that use interfaces only. This builder has the newer operators: checks of joins,
// approximation, civil curves, grids of surfaces.
//
//   auto* builder = static_cast<VekIPGMGeometricOpeItfBldr3*>(
//       VekCreateInstance("VekOzmObjectBuilder", "VekIPGMGeometricOpeItfBldr3"));
//   ...
//   builder->Release();
//
// Each function calls the library function after which it is named; see there. "Public" in the name stands for a result
// of type VekIOzm..., "Protected" for the VekIPGM... of the same operator. The caller owns the results: release
// interfaces, delete everything else. A result is null when the function called returns null.
class PELMORA_EXPORT VekIPGMGeometricOpeItfBldr3 : public VekBaseUnknown {
 public:
  // Static, so it can be called without a builder and takes no slot in the virtual table, unlike
  // the pure virtual functions below.
  static VekMetaClass* MetaObject();

  using Factory = VekGeoFactory*;
  using Rules = VekSoftwareConfiguration*;  // null: the oldest
  using Skill = VekSkillValue;

  // Hosts reach these functions through the virtual table, whose layout follows the declarations.
  // Inserting, removing, reordering or retyping a function moves the slots, and a host built
  // against the former layout would then call a different function with no error, so both sides
  // have to be rebuilt together. Here n counts the entries of four parallel arrays: edges[i],
  // curves[i], starts[i] and ends[i] describe one piece on the shared surface.
  virtual VekSimplifEdgeCrvOnSupport* CreateSimplifEdgeCrvOnSupport(Factory, int n, VekEdgeCurve** edges,
                                                                    VekPCurve** curves, VekPointOnEdgeCurve** starts,
                                                                    VekPointOnEdgeCurve** ends,
                                                                    VekSurface* surface) = 0;
  // Takes parameters instead of points on edges. Note the change of level: starts and ends are
  // arrays of n VekCrvParam objects lying side by side, while the overload above wants arrays of
  // pointers.
  virtual VekSimplifEdgeCrvOnSupport* CreateSimplifEdgeCrvOnSupport(Factory, int n, VekPCurve** curves,
                                                                    VekCrvParam* starts, VekCrvParam* ends,
                                                                    VekSurface* surface) = 0;
  // With Rules inserted after the factory, this has one argument more than the first overload. The
  // first overload and the next one both take seven arguments, and the type of the second
  // argument, int or configuration pointer, tells them apart.
  virtual VekSimplifEdgeCrvOnSupport* CreateSimplifEdgeCrvOnSupport(Factory, Rules, int n, VekEdgeCurve** edges,
                                                                    VekPCurve** curves, VekPointOnEdgeCurve** starts,
                                                                    VekPointOnEdgeCurve** ends,
                                                                    VekSurface* surface) = 0;
  virtual VekSimplifEdgeCrvOnSupport* CreateSimplifEdgeCrvOnSupport(Factory, Rules, int n, VekPCurve** curves,
                                                                    VekCrvParam* starts, VekCrvParam* ends,
                                                                    VekSurface* surface) = 0;
  // The surface is described by its three coordinate functions of two variables, not by a
  // VekSurface, so x, y and z must share the same pair of variables and the same domain.
  // VekCurvatureType chooses which curvature the resulting function yields.
  virtual VekPGMSurfaceCurvatureFunction* CreateSurfaceCurvatureFunction(const VekMathFunctionXY* x,
                                                                         const VekMathFunctionXY* y,
                                                                         const VekMathFunctionXY* z,
                                                                         const VekTolerance&, VekCurvatureType) = 0;
  // Despite the name the answer is a VekIsoParameter and not a truth value. Compare it with the
  // values of that type instead of testing it as a bool.
  virtual VekIsoParameter IsRuledSurface(const VekSurface* surface, const VekSurLimits& limits, double tolerance) = 0;
  virtual VekIPGMSurfaceToCanonic* CreateSurfaceToCanonic(Factory, Rules, const VekSurface*, double tolerance,
                                                          Skill) = 0;
  // Takes a list where its neighbours take one surface. A bare nullptr for the third argument fits
  // both this overload and the one above, so such a call does not compile without a cast.
  virtual VekIPGMSurfaceToCanonic* CreateSurfaceToCanonic(Factory, Rules, const VekListPtrVekSurface*, double tolerance,
                                                          Skill) = 0;
  virtual VekIPGMSurfaceToCanonic* CreateSurfaceToCanonic(Factory, const VekSurface*, double tolerance, Skill) = 0;
  // The surfaces form a grid of nU by nV, so nU = 3 and nV = 2 means six pointers. No array
  // carries its own length, so a wrong count is read past the end without any diagnosis. The three
  // int arrays describe how a patch is turned to fit the grid, and the four double arrays give
  // bounds in U and V.
  virtual VekIPGMSurfacesGridConcatenate* CreateSurfacesGridConcatenate(
      Factory, Rules, VekNurbsSurface* const* surfaces, int nU, int nV, const int* exchange, const int* invertU,
      const int* invertV, const double* startU, const double* endU, const double* startV, const double* endV) = 0;
  // The limits are references, so both curves need explicit bounds, even when the whole curve is
  // meant. The order is curve, its limits, then the second curve and its limits.
  virtual VekIPGMTryConfusionCrvCrv* CreateTryConfusionCrvCrv(Factory, Rules, const VekCurve*, const VekCrvLimits&,
                                                              const VekCurve*, const VekCrvLimits&,
                                                              double tolerance) = 0;
  // The curves are not const here, unlike in the overload above. A caller who holds const curves
  // has to use that one and pass a configuration, which may be null.
  virtual VekIPGMTryConfusionCrvCrv* CreateTryConfusionCrvCrv(Factory, VekCurve* curve1, const VekCrvLimits& limits1,
                                                              VekCurve* curve2, const VekCrvLimits& limits2,
                                                              double tolerance) = 0;
  // Gets no curves, limits or tolerance, so these have to reach the operator through its own
  // methods before its answer can mean anything.
  virtual VekIPGMTryConfusionCrvCrv* CreateTryConfusionCrvCrv(Factory) = 0;
  virtual VekIPGMTwistAnalysis* CreateTwistAnalysis(Factory, const VekSurface* surface, const VekSurLimits& limits) = 0;
  virtual VekIPGMTwistAnalysis* CreateTwistAnalysis(Factory, Rules, const VekSurface* surface,
                                                    const VekSurLimits& limits) = 0;
  // This overload and the next differ only in the type of the last pointer. Passing a bare nullptr
  // there is ambiguous and does not compile.
  virtual VekIPGMBoxUVFrom3DLoop* CreateBoxUVFrom3DLoop(Factory, Rules, VekSurface*) = 0;
  virtual VekIPGMBoxUVFrom3DLoop* CreateBoxUVFrom3DLoop(Factory, Rules, VekFrFNurbsBipar*) = 0;
  // Needs no factory. Each count stands directly before its knots: nU entries are expected in
  // knotsU and nV in knotsV. The curve is not const, so a caller must be ready for it to be
  // changed.
  virtual VekBreakPCurveImport* CreateBreakPCurveImport(Rules, VekFrFNurbsMultiForm* curve, int nU,
                                                        const double* knotsU, int nV, const double* knotsV) = 0;
  virtual VekBreakPCurveImport* CreateBreakPCurveImport(Rules, const VekPCurve*, VekSurfaceImport*) = 0;
  // The six overloads of CreateConnectChecker take different numbers of arguments, which is what
  // selects one: 12 here, then 10, 17, 14, 11 and 8. The result type follows the geometry, with
  // one class for two curves, one for two surfaces and one for a curve and a surface. Many
  // neighbouring arguments have the same type, so a swapped pair compiles and describes a
  // different joint.
  virtual VekIPGMConnectCheckerInterfaceOfCurves* CreateConnectChecker(
      Factory, Rules, const VekEdgeCurve*, const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*, int o1,
      const VekEdgeCurve*, const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*, int o2, const VekPointOnEdgeCurve*,
      const VekPointOnEdgeCurve*) = 0;
  // The same check of two curves, expressed with limits and parameters where the overload above
  // has points on edges. The last two arguments are the parameters on the first and on the second
  // curve, in the order in which the curves are given.
  virtual VekIPGMConnectCheckerInterfaceOfCurves* CreateConnectChecker(Factory, Rules, const VekCurve*,
                                                                       const VekCrvLimits&, int o1, const VekCurve*,
                                                                       const VekCrvLimits&, int o2, const VekCrvParam&,
                                                                       const VekCrvParam&) = 0;
  // Arguments come in pairs, first surface before second: surfaces, limits, boxes, points and
  // parameter curves. The limits are references and must exist, while the boxes are pointers. Keep
  // one order through all the pairs, since a mix of the two sides still compiles.
  virtual VekIPGMConnectCheckerInterfaceOfSurfaces* CreateConnectChecker(
      Factory, Rules, const VekEdgeCurve*, const VekSurface*, const VekSurface*, const VekSurLimits&,
      const VekSurLimits&, const VekMathBox*, const VekMathBox*, const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*,
      const VekPCurve*, const VekPCurve*, int, int, int, int) = 0;
  // Has no boxes, and ends with two ints and an edge type instead of four ints. An int converts
  // silently to unsigned char, so an edge type above 255 would be cut down: 256 arrives as 0.
  virtual VekIPGMConnectCheckerInterfaceOfSurfaces* CreateConnectChecker(
      Factory, Rules, const VekEdgeCurve*, const VekSurface*, const VekSurface*, const VekSurLimits&,
      const VekSurLimits&, const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*, const VekPCurve*, const VekPCurve*,
      int, int, unsigned char edgeType) = 0;
  virtual VekIPGMConnectCheckerInterfaceOfSurfaces* CreateConnectChecker(Factory, Rules, const VekEdgeCurve*,
                                                                         const VekSurface*, const VekSurface*,
                                                                         const VekPointOnEdgeCurve*,
                                                                         const VekPointOnEdgeCurve*, const VekPCurve*,
                                                                         const VekPCurve*, int, int) = 0;
  // Takes three points on the edge, all of one type, and their order alone gives them their roles.
  // The limits belong to the surface.
  virtual VekIPGMConnectCheckerInterfaceOfCurveSurface* CreateConnectChecker(
      Factory, Rules, const VekEdgeCurve*, const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*,
      const VekPointOnEdgeCurve*, const VekSurface*, const VekSurLimits&) = 0;
  // Two curves on a surface can admit several corners of the same radius, one for each choice of
  // sides. This overload selects among them with a point near the wanted one, the next with a side
  // for each curve.
  virtual VekIPGMCornerPCrvPCrv* CreateCornerPCrvPCrv(Factory, Rules, const VekPCurve*, const VekPCurve*,
                                                      const VekPointOnSurface* indication, double radius, Skill) = 0;
  // Each side stands right after its curve, so swapping the curves means swapping the sides with
  // them.
  virtual VekIPGMCornerPCrvPCrv* CreateCornerPCrvPCrv(Factory, Rules, const VekPCurve*, int side1, const VekPCurve*,
                                                      int side2, double radius, Skill) = 0;
  // The limits form an array of count objects parallel to curves, so limits[i] bounds curves[i].
  // The count comes after the arrays here, while the CreateCurveToCanonic overload for several
  // curves has it before them.
  virtual VekIPGMCurveAffineSupport* CreateCurveAffineSupport(Factory, Rules, VekCurve** curves,
                                                              const VekCrvLimits* limits, int count, Skill) = 0;
  virtual VekIPGMCurveAffineSupport* CreateCurveAffineSupport(Factory, Rules, const VekCurve*, const VekCrvLimits&,
                                                              Skill) = 0;
  virtual VekIPGMCurveAffineSupport* CreateCurveAffineSupport(Factory, Rules, const VekCurve*, Skill) = 0;
  // Without limits the curves are described by the pointers and the count alone. Use the overload
  // with limits when only a part of a curve should influence the support.
  virtual VekIPGMCurveAffineSupport* CreateCurveAffineSupport(Factory, Rules, VekCurve** curves, int count, Skill) = 0;
  // The two points on the edge bound the part to recognise. The support is a single surface that
  // accompanies the curve in all three overloads.
  virtual VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory, Rules, const VekEdgeCurve*, const VekPointOnEdgeCurve*,
                                                      const VekPointOnEdgeCurve*, const VekSurface* support, Skill) = 0;
  virtual VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory, Rules, const VekCurve*, const VekCrvLimits&,
                                                      const VekSurface* support, Skill) = 0;
  // Several curves are handled as one: starts and ends are arrays of count objects, and entry i of
  // both bounds curves[i]. Unlike the two overloads above this one takes no Skill.
  virtual VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory, Rules, int count, const VekCurve* const* curves,
                                                      const VekCrvParam* starts, const VekCrvParam* ends,
                                                      const VekSurface* support) = 0;
  // Takes no configuration, whereas the curve and surface overload below has one as its second
  // argument. Code that handles both cases cannot use the same argument list.
  virtual VekIPGMDistanceSurSur* CreateDistance(Factory, const VekSurface*, const VekSurface*, VekDistanceType,
                                                Skill) = 0;
  virtual VekIPGMDistanceCrvSur* CreateDistance(Factory, Rules, const VekCurve*, const VekSurface*, VekDistanceType,
                                                Skill) = 0;
  // The flag threeD is an int standing between the tolerance and the Skill. As ints and doubles
  // convert to each other silently, swapping it with the tolerance compiles: a tolerance of 0.001
  // would become the flag 0.
  virtual VekIPGMFrFApproxCurve* CreateFrFApproxCurve(Factory, Rules, const VekCurve*, const VekCrvLimits&,
                                                      double tolerance, int threeD, Skill) = 0;
  // The functions u and v give a path in the parameter plane of the surface, and the surface turns
  // it into a curve in space. The interval is the range of their common variable, so both must be
  // defined over all of it.
  virtual VekIPGMFrFApproxCurve* CreateFrFApproxCurve(Factory, Rules, const VekMathFunctionX* u,
                                                      const VekMathFunctionX* v, const VekMathInterval&,
                                                      const VekSurface*, double tolerance, Skill) = 0;
  // Here the three functions give the space coordinates directly, so no surface is needed.
  virtual VekIPGMFrFApproxCurve* CreateFrFApproxCurve(Factory, Rules, const VekMathFunctionX* x,
                                                      const VekMathFunctionX* y, const VekMathFunctionX* z,
                                                      const VekMathInterval&, double tolerance, Skill) = 0;
  virtual VekIPGMFrFApproxSurface* CreateFrFApproxSurface(Factory, Rules, const VekSurface*, const VekSurLimits&,
                                                          double tolerance, Skill) = 0;
  // The intervals u and v bound the two variables of x, y and z. They have the same type, so an
  // exchange compiles: with u from 0 to 1 and v from 0 to 10, the exchanged call would evaluate
  // the functions at a first variable as large as 10.
  virtual VekIPGMFrFApproxSurface* CreateFrFApproxSurface(Factory, Rules, const VekMathFunctionXY* x,
                                                          const VekMathFunctionXY* y, const VekMathFunctionXY* z,
                                                          const VekMathInterval& u, const VekMathInterval& v,
                                                          double tolerance, Skill) = 0;
  virtual VekIPGMIdenticalSurSur* CreateIdentical(Factory, Rules, const VekSurface*, const VekSurface*, Skill) = 0;
  // Entry i of starts and ends bounds curves[i], with n entries in all three arrays. The pieces
  // together make up one loop, so their order and the direction from start to end matter to the
  // orientation found.
  virtual VekIPGMOrientationLoop* CreateOrientationLoop(Factory, Rules, int n, const VekPCurve* const* curves,
                                                        const VekCrvParam* starts, const VekCrvParam* ends) = 0;
  // The Skill is not the last argument here: the short checkSupports follows it.
  virtual VekIPGMTangentLinePtPCrv* CreateTangentLinePtPCrv(Factory, Rules, const VekPointOnSurface*, const VekPCurve*,
                                                            Skill, short checkSupports) = 0;
  // Works without a factory. These two overloads take a Skill, while the pair named
  // CreateCrvLengths returns the same type without one. Rules, where present, is the first
  // argument.
  virtual VekIPGMCrvLengths* CreateVekCrvLengths(const VekCurve*, Skill) = 0;
  virtual VekIPGMCrvLengths* CreateVekCrvLengths(Rules, const VekCurve*, Skill) = 0;
  virtual VekIPGMCrvLengths* CreateCrvLengths(const VekCurve* curve) = 0;
  virtual VekIPGMCrvLengths* CreateCrvLengths(Rules, const VekCurve* curve) = 0;
  // The functions whose names begin with DynCreate take no configuration, except
  // DynCreateExtractSameTangent further down. A caller who must fix the configuration should look
  // for the Create function of the same operator, as CreateCornerPCrvPCrv offers here.
  virtual VekIPGMCornerPCrvPCrv* DynCreateCornerPCrvPCrv(Factory, const VekPCurve*, const VekPCurve*,
                                                         const VekPointOnSurface*, const double& radius, Skill) = 0;
  // The static types of the two arguments select the operator and the type returned. A curve comes
  // before a surface, and there is no overload for the reverse order. An object held as a pointer
  // to a more general base has to be converted to a curve or surface pointer first.
  virtual VekIPGMIntersectionCrvCrv* DynCreateIntersection(Factory, const VekCurve*, const VekCurve*, Skill) = 0;
  virtual VekIPGMIntersectionCrvSur* DynCreateIntersection(Factory, const VekCurve*, const VekSurface*, Skill) = 0;
  virtual VekIPGMIntersectionSurSur* DynCreateIntersection(Factory, const VekSurface*, const VekSurface*, Skill) = 0;
  // The direction is a pointer, so the argument is always written out, even when the projection
  // has no direction to give.
  virtual VekIPGMProjectionPtCrv* DynCreateProjection(Factory, const VekPoint*, const VekCurve*,
                                                      const VekMathDirection*, Skill) = 0;
  virtual VekIPGMProjectionPtSur* DynCreateProjection(Factory, const VekPoint*, const VekSurface*,
                                                      const VekMathDirection*, Skill) = 0;
  // Limits are pointers here, unlike the references in CreateLayDownCrvSur, so a call can pass
  // null for them. Each follows the object that it bounds.
  virtual VekIPGMProjectionCrvSur* DynCreateProjection(Factory, const VekCurve*, const VekCrvLimits*, const VekSurface*,
                                                       const VekSurLimits*, const VekMathDirection*, Skill) = 0;
  // The family returns the same classes as CreateDistance for a curve with a surface and for two
  // surfaces, but takes no VekDistanceType, because the name already fixes the minimum.
  virtual VekIPGMDistanceMinPtCrv* DynCreateDistanceMin(Factory, const VekPoint*, const VekCurve*, Skill) = 0;
  virtual VekIPGMDistanceMinPtSur* DynCreateDistanceMin(Factory, const VekPoint*, const VekSurface*, unsigned char flag,
                                                        Skill) = 0;
  virtual VekIPGMDistanceMinCrvCrv* DynCreateDistanceMin(Factory, const VekCurve*, const VekCurve*, Skill) = 0;
  virtual VekIPGMDistanceCrvSur* DynCreateDistanceMin(Factory, const VekCurve*, const VekSurface*, Skill) = 0;
  virtual VekIPGMDistanceSurSur* DynCreateDistanceMin(Factory, const VekSurface*, const VekSurface*, Skill) = 0;
  // Returns nothing, so the outcome is read from box and reduced. The parameter around is the
  // place on the surface about which the box is wanted. The configuration comes last here, not
  // near the front as in most functions.
  virtual void GetSurfaceValidMaxBox(Factory, const VekSurface* surface, const VekSurParam& around, VekSurLimits& box,
                                     int* reduced, unsigned char middle, Rules) = 0;
  // The domain can have several dimensions, and point is a bare pointer, so it must hold one
  // coordinate for each of them. For the four parameters of two surfaces that is four doubles. The
  // bool tells whether a border was met, and sides receives the detail.
  virtual bool IsPointOnBorder(Rules, const VekMathIntervalND& domain, const double* point, int* sides,
                               double tolerance, double factor, VekSurface* const* surfaces) = 0;
  // The same test for a domain that has no surfaces behind it. It differs from the overload above
  // by the last argument alone.
  virtual bool IsPointOnBorder(Rules, const VekMathIntervalND& domain, const double* point, int* sides,
                               double tolerance, double factor) = 0;
  // The step is not const, so the caller's array is changed in place. Keep a copy if the full step
  // is needed afterwards. Point and step need one value for each dimension of the domain. The
  // tolerance is a VekTolerance here, while IsPointOnBorder takes a plain number.
  virtual int ClampStepAtBorders(Rules, const VekMathIntervalND& domain, const double* point,
                                 const VekTolerance& tolerance, double* step) = 0;
  virtual int ClampStepAtBorders(const VekMathIntervalND& domain, const double* point, const VekTolerance& tolerance,
                                 double* step) = 0;
  // The array sizes in the signature are not enforced by the language, as an array parameter is
  // just a pointer, so the caller must supply two values for uv and two for direction. The
  // curvature comes back by reference and the int is a separate result: look at it before using
  // the curvature.
  virtual int NormalCurvatureAlongDirection(Rules, const VekSurface* surface, const double uv[2],
                                            const double direction[2], double& curvature) = 0;
  // Both arrays hold four values, a pair for each of the two surfaces. The surfaces have their own
  // parameters, so the same place and direction in space is generally written with different
  // numbers in the two pairs.
  virtual bool HaveSameNormalCurvature(Rules, const VekSurface* first, const VekSurface* second, const double uvrs[4],
                                       const double directions[4]) = 0;
  // Each surface is passed with its basic surface and its limits, the first group before the
  // second. IsOffsetIdenticalIntersecting and IsOffsetOffsetIntersecting have exactly the same
  // parameter types, so calling the wrong one of the three compiles. The result is an int and not
  // a bool, so do not assume that it has just two values.
  virtual int IsFilletSurfaceIntersecting(Rules, const VekSurface* first, const VekSurface* firstBasic,
                                          const VekSurLimits* onFirst, const VekSurface* second,
                                          const VekSurface* secondBasic, const VekSurLimits* onSecond,
                                          double tolerance) = 0;
  // Works on the fillet and the other surface with their limits and needs no basic surfaces. The
  // first surface has to be the fillet, because the arguments are not interchangeable although
  // their types are equal.
  virtual int IsFilletTorusIntersecting(Rules, const VekSurface* fillet, const VekSurLimits* onFillet,
                                        const VekSurface* other, const VekSurLimits* onOther, double tolerance) = 0;
  // The points are rows of three doubles lying end to end, so n1 = 4 means 12 consecutive numbers
  // in first. An array of pointers to points does not fit this type. The distance is returned,
  // while u1, u2 and found come back by reference, so check found before relying on the other
  // values.
  virtual double Distance(Rules, int n1, const double (*first)[3], int n2, const double (*second)[3],
                          const VekTolerance& tolerance, double& u1, double& u2, int& found, int withMidpoints) = 0;
  // The circle is given by loose values and not by a curve object, so the caller must see that the
  // centre, radius and vectors describe the same circle and use the same length unit as the
  // polyline.
  virtual double MaxDistancePolylineToCircle(Rules, const VekMathSetOfPointsND& polyline, double radius,
                                             const VekMathPoint& centre, const VekMathVector& A, const VekMathVector& B,
                                             const VekMathVector& N) = 0;
  virtual int IsOffsetIdenticalIntersecting(Rules, const VekSurface* first, const VekSurface* firstBasic,
                                            const VekSurLimits* onFirst, const VekSurface* second,
                                            const VekSurface* secondBasic, const VekSurLimits* onSecond,
                                            double tolerance) = 0;
  virtual int IsOffsetOffsetIntersecting(Rules, const VekSurface* first, const VekSurface* firstBasic,
                                         const VekSurLimits* onFirst, const VekSurface* second,
                                         const VekSurface* secondBasic, const VekSurLimits* onSecond,
                                         double tolerance) = 0;
  // One curve on one surface, both bounded by references, so explicit limits are required. The two
  // overloads without a configuration take the same objects in the same order.
  virtual VekIPGMLayDownCrvSur* CreateLayDownCrvSur(Factory, Rules, const VekCurve*, const VekCrvLimits&,
                                                    const VekSurface*, const VekSurLimits&, Skill) = 0;
  // Lays a list of curves on a set of surfaces. There are no limits in this form, so trim the
  // curves beforehand if just a part is meant.
  virtual VekIPGMLayDownCrvSur* CreateLayDownCrvSur(Factory, Rules, const VekListPtrVekCurve*, VekMultiSurface*,
                                                    Skill) = 0;
  virtual VekIPGMLayDownCrvSur* CreateLayDownCrvSur(Factory, const VekListPtrVekCurve*, VekMultiSurface*, Skill) = 0;
  virtual VekIPGMLayDownCrvSur* CreateLayDownCrvSur(Factory, const VekCurve*, const VekCrvLimits&, const VekSurface*,
                                                    const VekSurLimits&, Skill) = 0;
  // The points are passed as one set, so many of them can be projected along the same vector with
  // a single operator instead of one for each point.
  virtual VekIPGMProjectionInDirectionPtSur* CreateProjectionInDirectionPtSur(Factory, const VekMathVector*,
                                                                              const VekMathSetOfPoints*,
                                                                              const VekSurface*, Skill) = 0;
  // The inverse pair has to undo the pair u, v, or going through the mapping and back ends
  // elsewhere. With u = 2x and v = y + 1 the inverses are u / 2 and v - 1: the point (3, 4) goes
  // to (6, 5) and returns to (3, 4). Nothing in the signature enforces this.
  virtual VekIPGMSurTo2DGlobalCompositionMapping* CreateCompositionMapping(
      Factory, VekIPGMSurTo2DGlobalMapping* mapping, const VekMathFunctionXY* u, const VekMathFunctionXY* v,
      const VekMathFunctionXY* inverseU, const VekMathFunctionXY* inverseV) = 0;
  // The start and end are points on the curve and bound the search. The direction is a reference
  // and must therefore exist, unlike the direction pointers of the projections.
  virtual VekIPGMExtractTangentAlongDir* CreateTangentAlongDir(Factory, const VekCurve*, const VekMathDirection&,
                                                               const VekPointOnCurve* start, const VekPointOnCurve* end,
                                                               Skill) = 0;
  // The order is two points, then their curve, then the same for the second curve. Both pairs of
  // points have the same type, so exchanging the pairs without their curves compiles and puts
  // points on the wrong curve.
  virtual VekIPGMConfusionCrvCrv* CreateConfusion(Factory, const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*,
                                                  const VekCurve*, const VekPointOnEdgeCurve*,
                                                  const VekPointOnEdgeCurve*, const VekCurve*, double tolerance,
                                                  Skill) = 0;
  virtual VekIPGMConfusionCrvCrv* CreateConfusion(Factory, const VekPointOnCurve*, const VekPointOnCurve*,
                                                  const VekPointOnCurve*, const VekPointOnCurve*, double tolerance,
                                                  Skill) = 0;
  // Here the bounds are parameters and follow both curves and the tolerance, in the order start
  // and end of the first, start and end of the second. The edges come last, and there is no Skill.
  virtual VekIPGMConfusionCrvCrv* CreateConfusion(Factory, Rules, const VekCurve*, const VekCurve*, double tolerance,
                                                  const VekCrvParam& start1, const VekCrvParam& end1,
                                                  const VekCrvParam& start2, const VekCrvParam& end2,
                                                  const VekEdgeCurve*, const VekEdgeCurve*) = 0;
  virtual VekIPGMConfusionCrvCrv* CreateConfusion(Factory, Rules, const VekPointOnEdgeCurve*,
                                                  const VekPointOnEdgeCurve*, const VekCurve*,
                                                  const VekPointOnEdgeCurve*, const VekPointOnEdgeCurve*,
                                                  const VekCurve*, double tolerance, Skill) = 0;
  virtual VekIPGMConfusionCrvCrv* CreateConfusion(Factory, Rules, const VekPointOnCurve*, const VekPointOnCurve*,
                                                  const VekPointOnCurve*, const VekPointOnCurve*, double tolerance,
                                                  Skill) = 0;
  // The three results are pointers passed by reference, so the call can overwrite what they held.
  // Put nothing in them that still has to be freed, set them to null beforehand, and check the
  // bool before reading them.
  virtual bool ConcatenateNurbsCurves(const VekListPtrVekCurve* curves, VekMathSetOfPoints*& points, double*& weights,
                                      VekKnotVector*& knots) = 0;
  // The list is flat, so nU times nV must agree with its length: 2 by 3 needs six surfaces. The
  // results include a grid of points and one knot vector for each of the two directions.
  virtual bool ConcatenateNurbsSurfaces(const VekListPtrVekSurface* surfaces, int nU, int nV,
                                        VekMathGridOfPoints*& points, double*& weights, VekKnotVector*& knotsU,
                                        VekKnotVector*& knotsV) = 0;
  // Each of the three curves is followed by its side. Three given curves can have several circles
  // tangent to them, and the sides narrow the choice.
  virtual VekIPGMTriTangentPCrv* CreateTriTangentPCrv(Factory, Rules, const VekPCurve*, int side1, const VekPCurve*,
                                                      int side2, const VekPCurve*, int side3, Skill) = 0;
  // Has the same parameters as the next function. C++ cannot overload on the return type alone, so
  // the two interfaces need two names.
  virtual VekIOzmCurveUserParameterization* CreatePublicCurveUserParameterization(Factory, Rules, const VekCurve*,
                                                                                  const VekCrvLimits&,
                                                                                  VekMathFunctionX*,
                                                                                  double tolerance) = 0;
  virtual VekIPGMCurveUserParameterization* CreateProtectedCurveUserParameterization(Factory, Rules, const VekCurve*,
                                                                                     const VekCrvLimits&,
                                                                                     VekMathFunctionX*,
                                                                                     double tolerance) = 0;
  // The configuration is the last argument, after the Skill, and not the second as in the Create
  // functions that take a factory.
  virtual VekIPGMExtractSameTangent* DynCreateExtractSameTangent(Factory, const VekCurve*, const VekMathDirection&,
                                                                 Skill, Rules) = 0;
  // The box limits the region of space that matters, so an intersection outside it need not
  // concern the caller. It should be in the same coordinates as the surfaces.
  virtual int IsSurfaceIntersecting(Rules, const VekSurface* first, const VekSurLimits* onFirst,
                                    const VekSurface* second, const VekSurLimits* onSecond, const VekMathBox& box,
                                    double tolerance) = 0;
  // Uses three boxes of one type: one around each surface and one for the region of interest. The
  // first two follow the limits of their surface, and the third stands just before the tolerance.
  virtual int IsCanonicalIntersecting(Rules, const VekSurface* first, const VekSurLimits* onFirst,
                                      const VekMathBox& aroundFirst, const VekSurface* second,
                                      const VekSurLimits* onSecond, const VekMathBox& aroundSecond,
                                      const VekMathBox& box, double tolerance) = 0;
  // Just the second surface comes with limits and a surrounding box. The roles differ, so swapping
  // the two surfaces asks another question.
  virtual int IsImplicitIntersecting(Rules, const VekSurface* surface, const VekSurface* other,
                                     const VekSurLimits* onOther, const VekMathBox& aroundOther, const VekMathBox& box,
                                     double tolerance) = 0;
  virtual VekIPGMLocalComparison2D* CreateLocalComparison2D(Rules, const VekSurface* reference, const VekSurface*,
                                                            const VekSurParam&) = 0;
  // The results are parallel collections: entry i of distances belongs to entry i of params1 and
  // params2, which lie on the first and on the second curve. Sorting or trimming one collection
  // alone breaks that link. The int returned is separate from the distance values.
  virtual int GetMinDistance(Factory, Rules, VekCurve* curve1, const VekCrvLimits& limits1, VekCurve* curve2,
                             const VekCrvLimits& limits2, VekRawColldouble& distances, VekRawColldouble& params1,
                             VekRawColldouble& params2) = 0;
  // With a point in place of the first curve, one collection of parameters is enough.
  virtual int GetMinDistance(Factory, Rules, const VekMathPoint& point, VekCurve* curve, const VekCrvLimits& limits,
                             VekRawColldouble& distances, VekRawColldouble& params) = 0;
  // A multiform has no limits argument, so restrict it beforehand or filter the parameters
  // afterwards.
  virtual int GetMinDistance(Factory, Rules, const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm,
                             VekRawColldouble& distances, VekRawColldouble& params) = 0;
  virtual int GetMaxDistance(Factory, Rules, const VekMathPoint& point, VekCurve* curve, const VekCrvLimits& limits,
                             VekRawColldouble& distances, VekRawColldouble& params) = 0;
  virtual int GetMaxDistance(Factory, Rules, const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm,
                             VekRawColldouble& distances, VekRawColldouble& params) = 0;
  // The local searches add kinds, a third collection that goes with distances and params index by
  // index. A local minimum need not be the overall one: distances of 5 and 2 can both be local
  // minima, and GetMinDistance is meant for the 2.
  virtual int GetLocalMinDistances(Factory, Rules, const VekMathPoint& point, VekCurve* curve,
                                   const VekCrvLimits& limits, VekRawColldouble& distances, VekRawColldouble& params,
                                   VekRawCollint& kinds) = 0;
  virtual int GetLocalMinDistances(Factory, Rules, const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm,
                                   VekRawColldouble& distances, VekRawColldouble& params, VekRawCollint& kinds) = 0;
  virtual int GetLocalMaxDistances(Factory, Rules, const VekMathPoint& point, VekCurve* curve,
                                   const VekCrvLimits& limits, VekRawColldouble& distances, VekRawColldouble& params,
                                   VekRawCollint& kinds) = 0;
  virtual int GetLocalMaxDistances(Factory, Rules, const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm,
                                   VekRawColldouble& distances, VekRawColldouble& params, VekRawCollint& kinds) = 0;
  // Looks for minima and maxima in one call, so do not take the first entry for the nearest point.
  // The signature equals that of the two functions above it for a curve, and the name alone tells
  // them apart.
  virtual int GetLocalExtremumDistances(Factory, Rules, const VekMathPoint& point, VekCurve* curve,
                                        const VekCrvLimits& limits, VekRawColldouble& distances,
                                        VekRawColldouble& params, VekRawCollint& kinds) = 0;
  virtual int GetLocalExtremumDistances(Factory, Rules, const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm,
                                        VekRawColldouble& distances, VekRawColldouble& params,
                                        VekRawCollint& kinds) = 0;
  // The tolerance stands before the limits. The overload below leaves the limits out, and the
  // third one adds an edge in front of the parameter curve.
  virtual VekIPGMInclusionPtPCrv* CreateInclusion(Factory, Rules, const VekSurParam&, const VekPCurve*,
                                                  double tolerance, const VekCrvLimits&, Skill) = 0;
  virtual VekIPGMInclusionPtPCrv* CreateInclusion(Factory, Rules, const VekSurParam&, const VekPCurve*,
                                                  double tolerance, Skill) = 0;
  virtual VekIPGMInclusionPtPCrv* CreateInclusion(Factory, Rules, const VekSurParam&, const VekEdgeCurve*,
                                                  const VekPCurve*, double tolerance, Skill) = 0;
  // Differs from the next overload by the final interpolation flag alone. Both sets of surfaces
  // are passed without const, so a caller must not rely on their staying unchanged.
  virtual VekIPGMIntersectionMultiSurface* CreateIntersectionMultiSurface(Factory, Rules, VekMultiSurface* first,
                                                                          VekMultiSurface* second,
                                                                          unsigned char interpolation) = 0;
  virtual VekIPGMIntersectionMultiSurface* CreateIntersectionMultiSurface(Factory, Rules, VekMultiSurface* first,
                                                                          VekMultiSurface* second) = 0;
  // The lists are references without const, so temporaries cannot be passed and the caller's lists
  // may be altered. The three lists of curves are each followed by a list of limits, which has to
  // stay in step with it. Two tolerances of the same type close the call, the linear one before
  // the angular one.
  virtual VekIPGMSurfaceRecognizer* CreateSurfaceRecognizer(Factory, Rules, const VekSurface*, VekListPtrVekPCurve&,
                                                            VekListPtrVekCrvLimits&, VekListPtrVekPCurve&,
                                                            VekListPtrVekCrvLimits&, VekListPtrVekEdgeCurve&,
                                                            VekListPtrVekCrvLimits&, const VekSurLimits*,
                                                            double tolerance, double angularTolerance) = 0;
  virtual VekIPGMSurfaceRecognizer* CreateSurfaceRecognizer(Factory, Rules, const VekSurface*, VekListPtrVekPCurve&,
                                                            VekRawCollint& unused, VekListPtrVekPCurve&,
                                                            VekListPtrVekEdgeCurve&, VekListPtrVekCrvLimits&,
                                                            const VekSurLimits*, double tolerance,
                                                            double angularTolerance) = 0;
  virtual VekIPGMSurfaceRecognizer* CreateSurfaceRecognizer(Factory, Rules, const VekSurface*, VekListPtrVekPCurve&,
                                                            VekListPtrVekPCurve&, VekListPtrVekEdgeCurve&,
                                                            VekListPtrVekCrvLimits&, const VekSurLimits*,
                                                            double tolerance, double angularTolerance) = 0;
  // The same recogniser for plain arrays: count curve pointers and, parallel to them, an array of
  // limits objects. There are no edges in this form.
  virtual VekIPGMSurfaceRecognizer* CreateSurfaceRecognizer(Factory, Rules, const VekSurface*, int count,
                                                            const VekPCurve* const*, const VekCrvLimits*,
                                                            const VekSurLimits*, double tolerance,
                                                            double angularTolerance) = 0;
  virtual VekIPGMBendOperator* CreateBendOperator(Factory, Rules, const VekMathSetOfPointsNDWithVectors* points,
                                                  double radius) = 0;
  // Computes directly instead of creating an operator. The placement is an array of rows with two
  // ints each, owned by the caller, who must make it long enough. The two flags come back by
  // reference next to the int result.
  virtual int IntersectionMultiSurface_OrderInitExit(Factory, VekListPtrVekMathPoint* points, uchar& closed,
                                                     uchar& initExitSame, int (*placement)[2]) = 0;
  // The result is a VekIPGMReflectCurve, although the name speaks of a sweep. This overload takes
  // starting points, which the next one leaves out. The two vectors have the same type, so their
  // order must be kept.
  virtual VekIPGMReflectCurve* CreateSweepCharacteristicCurve(Factory, Rules, const VekSurface*, const VekMathVector&,
                                                              const VekMathVector&, const VekMathSetOfPointsND& starts,
                                                              Skill) = 0;
  virtual VekIPGMReflectCurve* CreateSweepCharacteristicCurve(Factory, Rules, const VekSurface*, const VekMathVector&,
                                                              const VekMathVector&, Skill) = 0;
  // Start and end are references without const: pass named variables, and expect that their values
  // may differ after the call.
  virtual VekIPGMPLineOnMultiSurface* CreatePLineOnMultiSurface(Factory, Rules, VekMultiSurface*, VekMathPoint2D& start,
                                                                VekMathPoint2D& end) = 0;
  virtual VekIPGMSurfaceClosure* CreateSurfaceClosure(Factory, Rules, const VekSurface*) = 0;
  // Both curves are given as three functions, one for each coordinate, over the ranges onFirst and
  // onSecond, which hold two bounds each. The counts n1 and n2 belong to the first and second
  // curve. The pairs found are written to the caller's set, so one result joins a parameter on
  // each curve.
  virtual int FastIntersectionCrvCrv(Rules, const VekMathFunctionX* const first[3],
                                     const VekMathFunctionX* const second[3], const double onFirst[2],
                                     const double onSecond[2], int n1, int n2, double distance,
                                     const VekTolerance& tolerance, VekMathSetOfPointsND& pairs, int withMidpoints) = 0;
  // The arrays of size two describe the two sides of the edge: pCurves[i] lies on surfaces[i], and
  // signs[i] and crossings[i] answer for that side. The caller provides room for both output
  // arrays. The edge comes first because the two sides share it.
  virtual void GetCrossingAndSignature(Rules, VekEdgeCurve* edge, VekPCurve* const pCurves[2],
                                       const VekCrvLimits* onCurves, VekSurface* const surfaces[2],
                                       const VekSurLimits* onSurfaces, VekIntersectionSign signs[2],
                                       VekIntersectionCrossing crossings[2], int* isInterior) = 0;
  // The angle is both input and output, so save it first if the original value is needed. The bool
  // reports the outcome, and it should be tested before the angle is used on the cone.
  virtual bool TransformAngleToWithinConeRange(Rules, const VekTolerance& tolerance, VekCone* cone, double& angle) = 0;
  virtual bool TransformAngleToWithinSphereRange(Rules, const VekTolerance& tolerance, VekSphere* sphere,
                                                 double& angle) = 0;
  // Angles that differ by a full turn name the same direction. With low = 0 and high = 2 pi, the
  // angles -1.0 and about 5.283 (-1.0 + 2 pi) are the same, but just the second lies in the range.
  // Low must not exceed high.
  virtual bool TransformAngleToWithinRange(Rules, const VekTolerance& tolerance, double low, double high,
                                           double& angle) = 0;
  // The overloads are chosen by the evaluator's type, a cable or a civil curve. The evaluators
  // work in two dimensions, so the plane is what places the approximated curve in space.
  virtual VekIPGMApproxCivilCurve* CreateApproxCivilCurve(Factory, Rules, const VekBasis2DCurveEvaluator* cable,
                                                          const VekSurface* plane) = 0;
  virtual VekIPGMApproxCivilCurve* CreateApproxCivilCurve(Factory, Rules, const VekCivilCurveEvaluator*,
                                                          const VekSurface* plane) = 0;
  // Unlike the other Create functions, those of this name return a long and hand the object over
  // through a reference, so look at the long first. This one is for a hanging cable, which cannot
  // be shorter than the gap: points (0, 0, 0) and (3, 4, 0) are 5 apart, so a length of 4 has no
  // solution. If gravity is parallel to the line between the points, they do not determine one
  // plane.
  virtual long CreateCivilCurveEvaluator(const VekTolerance&, Rules, const VekMathPoint& first,
                                         const VekMathPoint& second, double length, const VekMathVector& gravity,
                                         VekMathPlane& plane, Vek2DCurveEvaluator*& cable) = 0;
  // The tangent gives the direction of departure and side tells to which hand the curve bends, so
  // a side parallel to the tangent would decide nothing. Length comes before radius, and an
  // exchange of these two doubles compiles.
  virtual long CreateCivilCurveEvaluator(const VekTolerance&, Rules, const VekMathPoint2D& start,
                                         const VekMathVector2D& tangent, const VekMathVector2D& side, double length,
                                         double radius, VekCivilCurveType, VekCivilCurveEvaluator*&, uchar) = 0;
  // With the end point given, the length is a result and not an input. The origin, length and
  // evaluator are written through references, and the evaluator stands before the final flag.
  virtual long CreateCivilCurveEvaluator(const VekTolerance&, Rules, const VekMathPoint2D& start,
                                         const VekMathVector2D& tangent, const VekMathPoint2D& end, VekCivilCurveType,
                                         VekMathPoint2D& origin, double& length, double& a, VekCivilCurveEvaluator*&,
                                         uchar accurate) = 0;
  // The second circle is known by its radius alone, so the start point, the length and the kind of
  // transition have to settle where it lies.
  virtual long CreateCivilCurveEvaluator(const VekTolerance&, Rules, const VekMathPoint2D& centre, double radius1,
                                         VekCivilInput_ClockOrientation, const VekMathPoint2D& start, double radius2,
                                         VekCivilCurve_CircleCircleTransition, double length, VekCivilCurveType,
                                         VekMathPoint2D& origin, VekMathInterval& domain, double& a,
                                         VekCivilCurveEvaluator*&, uchar) = 0;
  // Here both circles are given by centre and radius, so neither start nor length is passed in;
  // the origin and the domain are results. The orientation is stated for the first circle.
  virtual long CreateCivilCurveEvaluator(const VekTolerance&, Rules, const VekMathPoint2D& centre1, double radius1,
                                         VekCivilInput_ClockOrientation, const VekMathPoint2D& centre2, double radius2,
                                         VekCivilCurveType, VekMathPoint2D& origin, VekMathInterval& domain, double& a,
                                         VekCivilCurveEvaluator*&, uchar) = 0;
  // Same as the overload above but for the previous evaluator, inserted between the curve type and
  // the first result.
  virtual long CreateCivilCurveEvaluator(const VekTolerance&, Rules, const VekMathPoint2D& centre1, double radius1,
                                         VekCivilInput_ClockOrientation, const VekMathPoint2D& centre2, double radius2,
                                         VekCivilCurveType, const VekCivilCurveEvaluator* previous,
                                         VekMathPoint2D& origin, VekMathInterval& domain, double& a,
                                         VekCivilCurveEvaluator*&, uchar) = 0;
  // Continues from an existing evaluator, so no point or tangent is needed. One VekCivilCurveParam
  // describes the new piece. There is no final flag in this overload or the next three.
  virtual long CreateCivilCurveEvaluator(const VekTolerance&, Rules, const VekCivilCurveEvaluator* previous,
                                         VekCivilCurveType, const VekCivilCurveParam&, VekCivilCurveEvaluator*&) = 0;
  // Two parameter sets go with a transition between circles, while the overload above has one set
  // and no transition. The pair for a circle and a start point below is divided in the same way.
  virtual long CreateCivilCurveEvaluator(const VekTolerance&, Rules, const VekCivilCurveEvaluator* previous,
                                         VekCivilCurveType, const VekCivilCurveParam&, const VekCivilCurveParam&,
                                         VekCivilCurve_CircleCircleTransition, VekCivilCurveEvaluator*&) = 0;
  virtual long CreateCivilCurveEvaluator(const VekTolerance&, Rules, const VekMathPoint2D& centre, double radius,
                                         VekCivilInput_ClockOrientation, const VekMathPoint2D& start, VekCivilCurveType,
                                         const VekCivilCurveParam&, VekCivilCurveEvaluator*&) = 0;
  virtual long CreateCivilCurveEvaluator(const VekTolerance&, Rules, const VekMathPoint2D& centre, double radius,
                                         VekCivilInput_ClockOrientation, const VekMathPoint2D& start, VekCivilCurveType,
                                         const VekCivilCurveParam&, const VekCivilCurveParam&,
                                         VekCivilCurve_CircleCircleTransition, VekCivilCurveEvaluator*&) = 0;
  // Starts from a line, given by a point on it and a direction, and leads to a circle. Where the
  // curve leaves the line is not known beforehand, so start is a result here, whereas several
  // other overloads take it as input.
  virtual long CreateCivilCurveEvaluator(const VekTolerance&, Rules, const VekMathPoint2D& onLine,
                                         const VekMathVector2D& direction, const VekMathPoint2D& centre, double radius,
                                         VekCivilCurveType, VekMathPoint2D& start, double& length, double& a,
                                         VekCivilCurveEvaluator*&, uchar) = 0;
  // The five dimensions are pointers so that a call can give some and pass null for the rest. They
  // come after the evaluator here, and since they have one type, a value in the wrong place is not
  // noticed by the compiler.
  virtual long CreateCivilCurveEvaluator(const VekTolerance&, Rules, const VekMathPoint2D& start,
                                         const VekMathVector2D& tangent, const VekMathVector2D& side, VekCivilCurveType,
                                         VekCivilCurveEvaluator*&, const double* a2, const double* length,
                                         const double* radius, const double* angle, const double* shifting, uchar) = 0;
  // Describes the curve from its end point, so the tangent and side belong to that end. The
  // parameter types match those of the overload with start, tangent, side, length and radius, and
  // a different name is what keeps them apart.
  virtual long CreateCivilCurveEvaluatorFromEnd(const VekTolerance&, Rules, const VekMathPoint2D& end,
                                                const VekMathVector2D& tangent, const VekMathVector2D& side,
                                                double length, double radius, VekCivilCurveType,
                                                VekCivilCurveEvaluator*&, uchar) = 0;
  virtual VekIPGMApproxClothoide* CreateApproxClothoide(Factory, Rules, const VekMathPoint2D& centre1, double radius1,
                                                        VekCivilInput_ClockOrientation, const VekMathPoint2D& centre2,
                                                        double radius2, const VekSurface* plane) = 0;
  virtual VekIPGMApproxClothoide* CreateApproxClothoide(Factory, Rules, const VekMathPoint2D& start,
                                                        const VekMathVector2D& tangent, const VekMathPoint2D& end,
                                                        const VekSurface* plane) = 0;
  // A clothoid that leaves a line with zero curvature and runs into a circle needs the line to
  // pass outside it. With radius 10 and the centre 10.5 from the line there is a gap of 0.5 to
  // bridge; at a distance of 9 the line cuts the circle and no such curve exists.
  virtual VekIPGMApproxClothoide* CreateApproxClothoide(Factory, Rules, const VekMathPoint2D& onLine,
                                                        const VekMathVector2D& direction, const VekMathPoint2D& centre,
                                                        double radius, const VekSurface* plane) = 0;
  // The dimensions are not independent. On a clothoid that starts straight, the angle turned is
  // length / (2 * radius): a length of 50 and a radius of 200 give 0.125 radians. Giving more
  // values than needed can therefore contradict the others, and null leaves one out.
  virtual VekIPGMApproxClothoide* CreateApproxClothoide(Factory, Rules, const VekMathPoint2D& start,
                                                        const VekMathVector2D& tangent, const VekMathVector2D& side,
                                                        const VekSurface* plane, const double* a2, const double* length,
                                                        const double* radius, const double* angle,
                                                        const double* shifting) = 0;
  // Both circles carry their own orientation, as a uchar and not as the clock orientation type
  // used above. The two start points and tangents are results, in the order of the circles.
  virtual long ComputeParamClothoide(Rules, const VekTolerance& tolerance, const VekMathPoint2D& centre1,
                                     double radius1, uchar orientation1, const VekMathPoint2D& centre2, double radius2,
                                     uchar orientation2, double length1, double length2, VekMathPoint2D& start1,
                                     VekMathPoint2D& start2, VekMathVector2D& tangent1, VekMathVector2D& tangent2) = 0;
  // Joins two lines by clothoid, arc and clothoid. Both clothoids use up part of the turn: with
  // radius 100 and lengths of 40 each takes 40 / 200 = 0.2 radians, so lines that turn by less
  // than 0.4 leave nothing for the arc. Read overlaps and hasNoArc before using the centre.
  virtual long ComputeParamClothoide(Rules, const VekTolerance& tolerance, const VekMathPoint2D& point1,
                                     const VekMathVector2D& direction1, const VekMathVector2D& side1,
                                     const VekMathPoint2D& point2, const VekMathVector2D& direction2,
                                     const VekMathVector2D& side2, double length1, double length2, double radius,
                                     VekMathPoint2D& start1, VekMathPoint2D& centre, VekMathPoint2D& start2,
                                     uchar& overlaps, uchar& hasNoArc) = 0;
  // The three overloads share the description of the two lines and differ in their results. This
  // one delivers the curve as an evaluator together with its start and end points.
  virtual long ComputeCivilTransitionCurvesInformation(Factory, Rules, const VekMathPoint2D& point1,
                                                       const VekMathVector2D& direction1, const VekMathVector2D& side1,
                                                       const VekMathPoint2D& point2, const VekMathVector2D& direction2,
                                                       const VekMathVector2D& side2,
                                                       const VekPGMCivilTransitionInfo* info, VekCivilCurveType type,
                                                       VekMathPoint2D& start, Vek2DCurveEvaluator*& curve,
                                                       VekMathPoint2D& end) = 0;
  // Delivers an arc as centre and radius instead of an evaluator. The two flags are results, but
  // the last uchar, reverse, is an input passed by value.
  virtual long ComputeCivilTransitionCurvesInformation(
      Factory, Rules, const VekMathPoint2D& point1, const VekMathVector2D& direction1, const VekMathVector2D& side1,
      const VekMathPoint2D& point2, const VekMathVector2D& direction2, const VekMathVector2D& side2,
      const VekPGMCivilTransitionInfo* info, VekCivilCurveType type, VekMathPoint2D& start, VekMathPoint2D& centre,
      double& radius, VekMathPoint2D& end, uchar& isSelfIntersecting, uchar& isConfused, uchar reverse) = 0;
  // Like the overload above without the radius. Both points and centre have the same type, so keep
  // the order start, centre, end.
  virtual long ComputeCivilTransitionCurvesInformation(
      Factory, Rules, const VekMathPoint2D& point1, const VekMathVector2D& direction1, const VekMathVector2D& side1,
      const VekMathPoint2D& point2, const VekMathVector2D& direction2, const VekMathVector2D& side2,
      const VekPGMCivilTransitionInfo* info, VekCivilCurveType type, VekMathPoint2D& start, VekMathPoint2D& centre,
      VekMathPoint2D& end, uchar& isSelfIntersecting, uchar& isConfused, uchar reverse) = 0;
  // The limits are four plain doubles, and a shorter array would be read past its end. The two
  // flags at the end have the same type and are easily exchanged.
  virtual VekIPGMExtrapolMultiSurface* CreateExtrapolation(Factory, Rules, VekMultiSurface*, const double limits[4],
                                                           unsigned char multiple, unsigned char offsetNurbs) = 0;
  // The extrusion direction comes before the other one, and the types are equal. The crease point
  // is a parameter on the crease curve, so it has to belong to that curve and lie within the
  // limits if these are given.
  virtual VekIPGMUnfoldCreaseCurveToExtrudeProfile* CreateVekUnfoldCreaseCurveToExtrudeProfile(
      Factory, Rules, const VekMathDirection& extrusion, const VekMathDirection& other, const VekCrvParam& creasePoint,
      const VekPCurve* crease, const VekCrvLimits*) = 0;
  virtual VekIPGMGeoOctreeSolver* CreateGeoOctreeSolver(Factory, Rules, VekBody* body) = 0;
  // The array holds n face pointers, and the count comes last. The box is a reference and must be
  // supplied, not left for the function to find from the faces.
  virtual VekPGMGeoBox* CreateGeoBox(Factory, Rules, const VekMathBox& box, VekPGMGeoFace** faces, int n) = 0;
  virtual VekIPGMProfileRecognizer* CreateProfileRecognizer(Factory, Rules, const VekMathSetOfPointsND*) = 0;
  virtual VekIPGMClash2D* CreateVekClash2D(Factory, Rules, double tolerance) = 0;
};

// The id is fixed at compile time from the text, so a change to the string gives callers a
// different id from the one that existing hosts ask for. Being inline, the constant is one object
// shared by the sources that include it.
inline constexpr GUID IID_VekIPGMGeometricOpeItfBldr3 = VekMakeInterfaceId("VekIPGMGeometricOpeItfBldr3");
