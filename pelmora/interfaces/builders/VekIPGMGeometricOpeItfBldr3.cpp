/*
 * Implements one builder interface whose methods turn geometric inputs into operators for
 * intersection, projection, distance, approximation, recognition and similar work. A typical call
 * forwards its arguments to a global creation function or a constructor, then passes the resulting
 * operator through Wrap to get the interface type the caller asked for. A few methods return the
 * created object itself, and two run a concatenation at once and report a bool. The class has no
 * data members, so the methods share no state and can be called in any order. The end of the file
 * registers the class, supplies the interface's meta object and exports a C entry point for
 * creating the builder.
 */
#include "VekIPGMGeometricOpeItfBldr3.h"

#include <iterator>

#include "VekBuilderCivil.h"
#include "VekCurveParameterizationImpls.h"
#include "VekFactoryTools.h"
#include "VekIPGMBendOperatorImpl.h"
#include "VekIPGMBoxUVFrom3DLoopImpl.h"
#include "VekIPGMClash2DImpl.h"
#include "VekIPGMConfusionCrvCrvImpl.h"
#include "VekIPGMConnectCheckerInterfaceOfCurveSurfaceImpl.h"
#include "VekIPGMConnectCheckerInterfaceOfCurvesImpl.h"
#include "VekIPGMConnectCheckerInterfaceOfSurfacesImpl.h"
#include "VekIPGMCornerPCrvPCrvImpl.h"
#include "VekIPGMCrvLengthsImpl.h"
#include "VekIPGMCurveAffineSupportImpl.h"
#include "VekIPGMCurveToCanonicImpl.h"
#include "VekIPGMDistanceCrvSurImpl.h"
#include "VekIPGMDistanceMinCrvCrvImpl.h"
#include "VekIPGMDistanceMinPtCrvImpl.h"
#include "VekIPGMDistanceMinPtSurImpl.h"
#include "VekIPGMDistanceSurSurImpl.h"
#include "VekIPGMExtractSameTangentImpl.h"
#include "VekIPGMExtractTangentAlongDirImpl.h"
#include "VekIPGMExtrapolMultiSurfaceImpl.h"
#include "VekIPGMFrFApproxCurveImpl.h"
#include "VekIPGMFrFApproxSurfaceImpl.h"
#include "VekIPGMGeoOctreeSolverImpl.h"
#include "VekIPGMIdenticalSurSurImpl.h"
#include "VekIPGMInclusionPtPCrvImpl.h"
#include "VekIPGMIntersectionCrvCrvImpl.h"
#include "VekIPGMIntersectionCrvSurImpl.h"
#include "VekIPGMIntersectionMultiSurfaceImpl.h"
#include "VekIPGMIntersectionSurSurImpl.h"
#include "VekIPGMLayDownCrvSurImpl.h"
#include "VekIPGMLocalComparison2DImpl.h"
#include "VekIPGMOrientationLoopImpl.h"
#include "VekIPGMPLineOnMultiSurfaceImpl.h"
#include "VekIPGMProfileRecognizerImpl.h"
#include "VekIPGMProjectionCrvSurImpl.h"
#include "VekIPGMProjectionInDirectionPtSurImpl.h"
#include "VekIPGMProjectionPtCrvImpl.h"
#include "VekIPGMProjectionPtSurImpl.h"
#include "VekIPGMReflectCurveImpl.h"
#include "VekIPGMSurTo2DGlobalCompositionMappingImpl.h"
#include "VekIPGMSurfaceClosureImpl.h"
#include "VekIPGMSurfaceRecognizerImpl.h"
#include "VekIPGMSurfaceToCanonicImpl.h"
#include "VekIPGMSurfacesGridConcatenateImpl.h"
#include "VekIPGMTangentLinePtPCrvImpl.h"
#include "VekIPGMTriTangentPCrvImpl.h"
#include "VekIPGMTryConfusionCrvCrvImpl.h"
#include "VekIPGMTwistAnalysisImpl.h"
#include "VekIPGMUnfoldCreaseCurveToExtrudeProfileImpl.h"
#include "VekTolerance.h"
#include "pelmora/approximation/VekConcatenateNurbs.h"
#include "pelmora/approximation/VekSurfacesGridConcatenate.h"
#include "pelmora/comparison/VekTryConfusionCrvCrv.h"
#include "pelmora/extension/VekSurfaceCurvatureFunction.h"
#include "pelmora/extension/VekTwistAnalysis.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/CharacteristicFactories.h"
#include "pelmora/factories/CivilFactories.h"
#include "pelmora/factories/ClashFactories.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/ConstructionFactories.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/intersection/VekSimplifEdgeCrvOnSupport.h"
#include "pelmora/mass/VekCrvLengths.h"

namespace {

// The class passes itself as the first template argument of VekBuilder, so the base can work with
// the concrete type without virtual calls. The third argument ties it to the interface identifier,
// and each method below is marked override so that a signature drifting from the base declaration
// fails to compile. Register and Create, used at the end of the file, are inherited, since nothing
// here declares them.
class VekIPGMGeometricOpeItfBldr3Impl
    : public VekBuilder<VekIPGMGeometricOpeItfBldr3Impl, VekBuilderCivil, IID_VekIPGMGeometricOpeItfBldr3> {
 public:
  // Holds the class name as text, so renaming the class does not change it. The same text also
  // forms the tail of the exported function's name at the end of the file.
  static constexpr const char* kName = "VekIPGMGeometricOpeItfBldr3Impl";

  // Takes its range ends as points on the edge curves, where the overloads without edges take
  // plain curve parameters. The new operator is returned as it is, without Wrap, so the caller
  // deals with the operator class directly and not with an interface around it.
  VekSimplifEdgeCrvOnSupport* CreateSimplifEdgeCrvOnSupport(Factory factory, int n, VekEdgeCurve** edges,
                                                            VekPCurve** curves, VekPointOnEdgeCurve** starts,
                                                            VekPointOnEdgeCurve** ends, VekSurface* surface) override {
    // The check runs before the allocation, so a reported problem gives the caller nullptr and no
    // operator is built. One count covers the three arrays: with n = 3, curves, starts and ends
    // each need three entries. The edges array is not part of the check and goes to the
    // constructor as given.
    if (VekReportMissingItems(n, curves, starts, ends)) return nullptr;
    return new VekSimplifEdgeCrvOnSupport(factory, n, edges, curves, starts, ends, surface);
  }
  // Here starts and ends are arrays of parameter objects laid out one after another, not arrays of
  // pointers as in the overload with edges. A caller switching between the two has to change how
  // the arrays are stored, not just the argument list.
  VekSimplifEdgeCrvOnSupport* CreateSimplifEdgeCrvOnSupport(Factory factory, int n, VekPCurve** curves,
                                                            VekCrvParam* starts, VekCrvParam* ends,
                                                            VekSurface* surface) override {
    // Every array this overload receives is covered by the check, because there is no edges
    // argument to leave aside.
    if (VekReportMissingItems(n, curves, starts, ends)) return nullptr;
    return new VekSimplifEdgeCrvOnSupport(factory, n, curves, starts, ends, surface);
  }
  // Same path as the first overload, with rules passed on to the constructor. The rules value
  // itself is not tested here; only the three arrays are.
  VekSimplifEdgeCrvOnSupport* CreateSimplifEdgeCrvOnSupport(Factory factory, Rules rules, int n, VekEdgeCurve** edges,
                                                            VekPCurve** curves, VekPointOnEdgeCurve** starts,
                                                            VekPointOnEdgeCurve** ends, VekSurface* surface) override {
    if (VekReportMissingItems(n, curves, starts, ends)) return nullptr;
    return new VekSimplifEdgeCrvOnSupport(factory, rules, n, edges, curves, starts, ends, surface);
  }
  // The variant with rules and parameter objects. The integer n comes right after rules, and the
  // type of the argument following it, edge curves or parameter curves, separates this overload
  // from the one above.
  VekSimplifEdgeCrvOnSupport* CreateSimplifEdgeCrvOnSupport(Factory factory, Rules rules, int n, VekPCurve** curves,
                                                            VekCrvParam* starts, VekCrvParam* ends,
                                                            VekSurface* surface) override {
    if (VekReportMissingItems(n, curves, starts, ends)) return nullptr;
    return new VekSimplifEdgeCrvOnSupport(factory, rules, n, curves, starts, ends, surface);
  }
  VekPGMSurfaceCurvatureFunction* CreateSurfaceCurvatureFunction(const VekMathFunctionXY* x, const VekMathFunctionXY* y,
                                                                 const VekMathFunctionXY* z,
                                                                 const VekTolerance& tolerance,
                                                                 VekCurvatureType curvatureType) override {
    // The leading :: is essential. This method has the same name and parameters as the global
    // function, so an unqualified call would find the member first and recurse without end. The
    // same applies wherever a method below calls a global function of its own name. The result is
    // returned without Wrap.
    return ::CreateSurfaceCurvatureFunction(x, y, z, tolerance, curvatureType);
  }
  // The global function called here has a Vek prefix that the member lacks, so the two names
  // cannot be confused. Overloads that take rules tend to go through such prefixed functions, but
  // check each call, since CreateSurfaceRecognizer and CreateExtrapolation take rules and use the
  // unprefixed name.
  VekIPGMSurfaceToCanonic* CreateSurfaceToCanonic(Factory factory, Rules rules, const VekSurface* surface,
                                                  double tolerance, Skill skill) override {
    return Wrap<VekIPGMSurfaceToCanonicImpl>(::VekCreateSurfaceToCanonic(factory, rules, surface, tolerance, skill));
  }
  // Takes a list of surfaces instead of one and still yields a single operator in the same wrapper
  // class, so callers handle both cases through one interface. The list pointer is forwarded
  // without a test for null or empty.
  VekIPGMSurfaceToCanonic* CreateSurfaceToCanonic(Factory factory, Rules rules, const VekListPtrVekSurface* surfaces,
                                                  double tolerance, Skill skill) override {
    return Wrap<VekIPGMSurfaceToCanonicImpl>(::VekCreateSurfaceToCanonic(factory, rules, surfaces, tolerance, skill));
  }
  VekIPGMSurfaceToCanonic* CreateSurfaceToCanonic(Factory factory, const VekSurface* surface, double tolerance,
                                                  Skill skill) override {
    // Without rules the call goes to the unprefixed global function, which shares this member's
    // name. Dropping the :: would make the name resolve to this class instead of the global
    // function.
    return Wrap<VekIPGMSurfaceToCanonicImpl>(::CreateSurfaceToCanonic(factory, surface, tolerance, skill));
  }
  // Builds the operator from a grid of nU by nV surfaces given as one flat array, with seven more
  // arrays describing each surface. The method only forwards them, so the order of the cells must
  // be the same in all eight arrays, or a flag or bound would be applied to the wrong surface.
  VekIPGMSurfacesGridConcatenate* CreateSurfacesGridConcatenate(Factory factory, Rules rules,
                                                                VekNurbsSurface* const* surfaces, int nU, int nV,
                                                                const int* exchange, const int* invertU,
                                                                const int* invertV, const double* startU,
                                                                const double* endU, const double* startV,
                                                                const double* endV) override {
    // The factory is tested first, and the || stops there if it is reported missing, so the arrays
    // are then not examined. The array check uses the product of the two counts: a grid with nU =
    // 3 and nV = 2 needs 6 entries in each of the eight arrays. Either report leads to nullptr
    // before anything is allocated.
    if (VekReportMissing(factory) ||
        VekReportMissingItems(nU * nV, surfaces, exchange, invertU, invertV, startU, endU, startV, endV))
      return nullptr;
    // The constructor takes the two counts separately, not the product used in the check, because
    // 3 by 2 and 2 by 3 both have 6 cells but are different grids.
    return Wrap<VekIPGMSurfacesGridConcatenateImpl>(new VekSurfacesGridConcatenate(
        factory, rules, surfaces, nU, nV, exchange, invertU, invertV, startU, endU, startV, endV));
  }
  // Each curve is followed directly by its own limits. The two limit arguments have the same type,
  // so swapping them compiles and silently pairs each curve with the other's range.
  VekIPGMTryConfusionCrvCrv* CreateTryConfusionCrvCrv(Factory factory, Rules rules, const VekCurve* curve1,
                                                      const VekCrvLimits& limits1, const VekCurve* curve2,
                                                      const VekCrvLimits& limits2, double tolerance) override {
    return Wrap<VekIPGMTryConfusionCrvCrvImpl>(
        ::VekCreateTryConfusionCrvCrv(factory, rules, curve1, limits1, curve2, limits2, tolerance));
  }
  VekIPGMTryConfusionCrvCrv* CreateTryConfusionCrvCrv(Factory factory, VekCurve* curve1, const VekCrvLimits& limits1,
                                                      VekCurve* curve2, const VekCrvLimits& limits2,
                                                      double tolerance) override {
    // This variant has no rules parameter, so it fills the constructor's second position with
    // nullptr. It also builds the operator directly instead of calling the global function used by
    // the overload with rules, so a change made in that function does not reach this path.
    return Wrap<VekIPGMTryConfusionCrvCrvImpl>(
        new VekTryConfusionCrvCrv(factory, nullptr, curve1, limits1, curve2, limits2, tolerance));
  }
  // Creates the operator from the factory alone. This call sets no curves, limits or tolerance, so
  // the caller must not expect a comparison result from the two-curve inputs the other overloads
  // take.
  VekIPGMTryConfusionCrvCrv* CreateTryConfusionCrvCrv(Factory factory) override {
    return Wrap<VekIPGMTryConfusionCrvCrvImpl>(new VekTryConfusionCrvCrv(factory));
  }
  VekIPGMTwistAnalysis* CreateTwistAnalysis(Factory factory, const VekSurface* surface,
                                            const VekSurLimits& limits) override {
    // The surface and limits go straight to the constructor, without a null test on the surface at
    // this level. The overload with rules differs only in passing that one extra argument.
    return Wrap<VekIPGMTwistAnalysisImpl>(new VekTwistAnalysis(factory, surface, limits));
  }
  VekIPGMTwistAnalysis* CreateTwistAnalysis(Factory factory, Rules rules, const VekSurface* surface,
                                            const VekSurLimits& limits) override {
    return Wrap<VekIPGMTwistAnalysisImpl>(new VekTwistAnalysis(factory, rules, surface, limits));
  }
  // The overload is chosen by the static type of the surface pointer, here a general surface and
  // in the next method a VekFrFNurbsBipar. Both end in the same wrapper, so the caller's later
  // code does not depend on which one was used.
  VekIPGMBoxUVFrom3DLoop* CreateBoxUVFrom3DLoop(Factory factory, Rules rules, VekSurface* surface) override {
    return Wrap<VekIPGMBoxUVFrom3DLoopImpl>(::VekCreateBoxUVFrom3DLoop(factory, rules, surface));
  }
  VekIPGMBoxUVFrom3DLoop* CreateBoxUVFrom3DLoop(Factory factory, Rules rules, VekFrFNurbsBipar* surface) override {
    return Wrap<VekIPGMBoxUVFrom3DLoopImpl>(::VekCreateBoxUVFrom3DLoop(factory, rules, surface));
  }
  VekBreakPCurveImport* CreateBreakPCurveImport(Rules rules, VekFrFNurbsMultiForm* curve, int nU, const double* knotsU,
                                                int nV, const double* knotsV) override {
    // The interface has no tolerance parameter, so the default is read here on each call and not
    // cached. Each count travels directly before its knot array; exchanging nU and nV while
    // leaving the arrays in place would still compile. The import object is returned without Wrap.
    return ::VekCreateBreakPCurveImport(rules, curve, nU, knotsU, nV, knotsV, VekGetDefaultTolerance());
  }
  VekBreakPCurveImport* CreateBreakPCurveImport(Rules rules, const VekPCurve* pcurve,
                                                VekSurfaceImport* surface) override {
    // This overload passes no tolerance at all, unlike the one that takes knots, so the default
    // read there plays no part in this call.
    return ::VekCreateBreakPCurveImport(rules, pcurve, surface);
  }
  // Six overloads share this name and return three different interfaces. Each takes a different
  // number of arguments, 12, 10, 17, 14, 11 and 8 in the order written, so the count alone selects
  // the overload and a null pointer argument cannot make the call ambiguous. Keep that property
  // when adding another.
  VekIPGMConnectCheckerInterfaceOfCurves* CreateConnectChecker(
      Factory factory, Rules rules, const VekEdgeCurve* edgeCurve1, const VekPointOnEdgeCurve* point1,
      const VekPointOnEdgeCurve* point2, int o1, const VekEdgeCurve* edgeCurve2, const VekPointOnEdgeCurve* point3,
      const VekPointOnEdgeCurve* point4, int o2, const VekPointOnEdgeCurve* point5,
      const VekPointOnEdgeCurve* point6) override {
    return Wrap<VekIPGMConnectCheckerInterfaceOfCurvesImpl>(::VekCreateConnectChecker(
        factory, rules, edgeCurve1, point1, point2, o1, edgeCurve2, point3, point4, o2, point5, point6));
  }
  VekIPGMConnectCheckerInterfaceOfCurves* CreateConnectChecker(Factory factory, Rules rules, const VekCurve* curve1,
                                                               const VekCrvLimits& limits1, int o1,
                                                               const VekCurve* curve2, const VekCrvLimits& limits2,
                                                               int o2, const VekCrvParam& param1,
                                                               const VekCrvParam& param2) override {
    // The two parameters come last, after both curve groups, and not beside the curve they might
    // be expected to follow. Both have the same type, so the compiler does not notice if they are
    // exchanged.
    return Wrap<VekIPGMConnectCheckerInterfaceOfCurvesImpl>(
        ::VekCreateConnectChecker(factory, rules, curve1, limits1, o1, curve2, limits2, o2, param1, param2));
  }
  // The longest form, with two boxes and four trailing integers. The boxes are pointers and the
  // limits are references, so limits must always refer to an object, while a null box can be
  // expressed and is forwarded without a test.
  VekIPGMConnectCheckerInterfaceOfSurfaces* CreateConnectChecker(
      Factory factory, Rules rules, const VekEdgeCurve* edgeCurve, const VekSurface* surface1,
      const VekSurface* surface2, const VekSurLimits& limits1, const VekSurLimits& limits2, const VekMathBox* box1,
      const VekMathBox* box2, const VekPointOnEdgeCurve* point1, const VekPointOnEdgeCurve* point2,
      const VekPCurve* pcurve1, const VekPCurve* pcurve2, int number1, int number2, int number3, int number4) override {
    return Wrap<VekIPGMConnectCheckerInterfaceOfSurfacesImpl>(
        ::VekCreateConnectChecker(factory, rules, edgeCurve, surface1, surface2, limits1, limits2, box1, box2, point1,
                                  point2, pcurve1, pcurve2, number1, number2, number3, number4));
  }
  // Drops the boxes and replaces the last two integers with an edge type held in an unsigned char.
  // An int passed there is narrowed on the way in: 3 stays 3, but 256 arrives as 0.
  VekIPGMConnectCheckerInterfaceOfSurfaces* CreateConnectChecker(
      Factory factory, Rules rules, const VekEdgeCurve* edgeCurve, const VekSurface* surface1,
      const VekSurface* surface2, const VekSurLimits& limits1, const VekSurLimits& limits2,
      const VekPointOnEdgeCurve* point1, const VekPointOnEdgeCurve* point2, const VekPCurve* pcurve1,
      const VekPCurve* pcurve2, int number1, int number2, unsigned char edgeType) override {
    return Wrap<VekIPGMConnectCheckerInterfaceOfSurfacesImpl>(
        ::VekCreateConnectChecker(factory, rules, edgeCurve, surface1, surface2, limits1, limits2, point1, point2,
                                  pcurve1, pcurve2, number1, number2, edgeType));
  }
  // The shortest form for two surfaces: without limits or boxes, it leaves only the surfaces,
  // points and parameter curves to describe the connection. It uses the same wrapper as the two
  // longer forms.
  VekIPGMConnectCheckerInterfaceOfSurfaces* CreateConnectChecker(
      Factory factory, Rules rules, const VekEdgeCurve* edgeCurve, const VekSurface* surface1,
      const VekSurface* surface2, const VekPointOnEdgeCurve* point1, const VekPointOnEdgeCurve* point2,
      const VekPCurve* pcurve1, const VekPCurve* pcurve2, int number1, int number2) override {
    return Wrap<VekIPGMConnectCheckerInterfaceOfSurfacesImpl>(::VekCreateConnectChecker(
        factory, rules, edgeCurve, surface1, surface2, point1, point2, pcurve1, pcurve2, number1, number2));
  }
  // The mixed case of an edge curve against a surface. Three points on the edge curve come before
  // the surface, and the result has its own interface, separate from the curve-curve and
  // surface-surface checkers.
  VekIPGMConnectCheckerInterfaceOfCurveSurface* CreateConnectChecker(
      Factory factory, Rules rules, const VekEdgeCurve* edgeCurve, const VekPointOnEdgeCurve* point1,
      const VekPointOnEdgeCurve* point2, const VekPointOnEdgeCurve* point3, const VekSurface* surface,
      const VekSurLimits& limits) override {
    return Wrap<VekIPGMConnectCheckerInterfaceOfCurveSurfaceImpl>(
        ::VekCreateConnectChecker(factory, rules, edgeCurve, point1, point2, point3, surface, limits));
  }
  // The wanted corner is described by a point on the surface. The next overload uses one integer
  // side per curve instead, which makes it one argument longer, 8 against 7.
  VekIPGMCornerPCrvPCrv* CreateCornerPCrvPCrv(Factory factory, Rules rules, const VekPCurve* pcurve1,
                                              const VekPCurve* pcurve2, const VekPointOnSurface* indication,
                                              double radius, Skill skill) override {
    return Wrap<VekIPGMCornerPCrvPCrvImpl>(
        ::VekCreateCornerPCrvPCrv(factory, rules, pcurve1, pcurve2, indication, radius, skill));
  }
  VekIPGMCornerPCrvPCrv* CreateCornerPCrvPCrv(Factory factory, Rules rules, const VekPCurve* pcurve1, int side1,
                                              const VekPCurve* pcurve2, int side2, double radius,
                                              Skill skill) override {
    // Each side follows its own curve in the argument list. Side and curve must move together when
    // the curves are exchanged, or the corner request changes meaning.
    return Wrap<VekIPGMCornerPCrvPCrvImpl>(
        ::VekCreateCornerPCrvPCrv(factory, rules, pcurve1, side1, pcurve2, side2, radius, skill));
  }
  // Covers several curves, with one count placed after both arrays. There is no count or null
  // check at this level, in contrast to the grid concatenation above, so the caller must make sure
  // the arrays hold as many entries as it states.
  VekIPGMCurveAffineSupport* CreateCurveAffineSupport(Factory factory, Rules rules, VekCurve** curves,
                                                      const VekCrvLimits* limits, int count, Skill skill) override {
    return Wrap<VekIPGMCurveAffineSupportImpl>(
        ::VekCreateCurveAffineSupport(factory, rules, curves, limits, count, skill));
  }
  // This overload and the array form without limits both take five arguments. The third and fourth
  // settle the choice: a curve pointer with a limits reference here, an array of curve pointers
  // with an int there.
  VekIPGMCurveAffineSupport* CreateCurveAffineSupport(Factory factory, Rules rules, const VekCurve* curve,
                                                      const VekCrvLimits& limits, Skill skill) override {
    return Wrap<VekIPGMCurveAffineSupportImpl>(::VekCreateCurveAffineSupport(factory, rules, curve, limits, skill));
  }
  // Gives neither limits nor a count. No limits are made up on the caller's behalf; the call
  // simply goes to the global overload that does without them.
  VekIPGMCurveAffineSupport* CreateCurveAffineSupport(Factory factory, Rules rules, const VekCurve* curve,
                                                      Skill skill) override {
    return Wrap<VekIPGMCurveAffineSupportImpl>(::VekCreateCurveAffineSupport(factory, rules, curve, skill));
  }
  VekIPGMCurveAffineSupport* CreateCurveAffineSupport(Factory factory, Rules rules, VekCurve** curves, int count,
                                                      Skill skill) override {
    return Wrap<VekIPGMCurveAffineSupportImpl>(::VekCreateCurveAffineSupport(factory, rules, curves, count, skill));
  }
  // The range is given by two points on the edge curve, while the next overload takes a general
  // curve with explicit limits. In both, the support surface is a pointer that is passed on
  // untested.
  VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory factory, Rules rules, const VekEdgeCurve* edgeCurve,
                                              const VekPointOnEdgeCurve* point1, const VekPointOnEdgeCurve* point2,
                                              const VekSurface* support, Skill skill) override {
    return Wrap<VekIPGMCurveToCanonicImpl>(
        ::VekCreateCurveToCanonic(factory, rules, edgeCurve, point1, point2, support, skill));
  }
  VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory factory, Rules rules, const VekCurve* curve,
                                              const VekCrvLimits& limits, const VekSurface* support,
                                              Skill skill) override {
    return Wrap<VekIPGMCurveToCanonicImpl>(::VekCreateCurveToCanonic(factory, rules, curve, limits, support, skill));
  }
  // The count comes before the arrays here, whereas CreateCurveAffineSupport puts it after them.
  // This form also has no skill argument, so a caller moving from a single curve to several loses
  // that choice.
  VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory factory, Rules rules, int count, const VekCurve* const* curves,
                                              const VekCrvParam* starts, const VekCrvParam* ends,
                                              const VekSurface* support) override {
    return Wrap<VekIPGMCurveToCanonicImpl>(
        ::VekCreateCurveToCanonic(factory, rules, count, curves, starts, ends, support));
  }
  // The two CreateDistance overloads take different routes: surface-surface has no rules and calls
  // the unprefixed global function, while curve-surface passes rules to the prefixed one.
  // DynCreateDistanceMin below returns these same two interfaces for the same kinds of operands.
  VekIPGMDistanceSurSur* CreateDistance(Factory factory, const VekSurface* surface1, const VekSurface* surface2,
                                        VekDistanceType distanceType, Skill skill) override {
    return Wrap<VekIPGMDistanceSurSurImpl>(::CreateDistance(factory, surface1, surface2, distanceType, skill));
  }
  VekIPGMDistanceCrvSur* CreateDistance(Factory factory, Rules rules, const VekCurve* curve, const VekSurface* surface,
                                        VekDistanceType distanceType, Skill skill) override {
    return Wrap<VekIPGMDistanceCrvSurImpl>(::VekCreateDistance(factory, rules, curve, surface, distanceType, skill));
  }
  // Approximates an existing curve within limits. The int threeD sits between tolerance and skill,
  // and since int and double convert to each other implicitly, exchanging threeD and tolerance
  // would compile and truncate the tolerance: 0.001 would become 0.
  VekIPGMFrFApproxCurve* CreateFrFApproxCurve(Factory factory, Rules rules, const VekCurve* curve,
                                              const VekCrvLimits& limits, double tolerance, int threeD,
                                              Skill skill) override {
    return Wrap<VekIPGMFrFApproxCurveImpl>(
        ::VekCreateFrFApproxCurve(factory, rules, curve, limits, tolerance, threeD, skill));
  }
  // Describes the curve by two functions, u and v, over one interval, together with a surface. The
  // overload below also has eight arguments but takes three functions x, y and z and no surface,
  // so the fifth argument, interval or function pointer, decides between them.
  VekIPGMFrFApproxCurve* CreateFrFApproxCurve(Factory factory, Rules rules, const VekMathFunctionX* u,
                                              const VekMathFunctionX* v, const VekMathInterval& interval,
                                              const VekSurface* surface, double tolerance, Skill skill) override {
    return Wrap<VekIPGMFrFApproxCurveImpl>(
        ::VekCreateFrFApproxCurve(factory, rules, u, v, interval, surface, tolerance, skill));
  }
  // All three functions are given with a single interval, so they need to be defined over that
  // same range. The function pointers have one common type and their order is not checked by the
  // compiler.
  VekIPGMFrFApproxCurve* CreateFrFApproxCurve(Factory factory, Rules rules, const VekMathFunctionX* x,
                                              const VekMathFunctionX* y, const VekMathFunctionX* z,
                                              const VekMathInterval& interval, double tolerance, Skill skill) override {
    return Wrap<VekIPGMFrFApproxCurveImpl>(
        ::VekCreateFrFApproxCurve(factory, rules, x, y, z, interval, tolerance, skill));
  }
  // Approximates an existing surface inside its limits; the following overload starts from
  // functions of two variables instead. Both give the caller the same interface.
  VekIPGMFrFApproxSurface* CreateFrFApproxSurface(Factory factory, Rules rules, const VekSurface* surface,
                                                  const VekSurLimits& limits, double tolerance, Skill skill) override {
    return Wrap<VekIPGMFrFApproxSurfaceImpl>(
        ::VekCreateFrFApproxSurface(factory, rules, surface, limits, tolerance, skill));
  }
  // The interval for u comes before the one for v and both have the same type. If u runs over 0 to
  // 1 and v over 0 to 10, swapping them would compile and ask for the approximation on a different
  // rectangle.
  VekIPGMFrFApproxSurface* CreateFrFApproxSurface(Factory factory, Rules rules, const VekMathFunctionXY* x,
                                                  const VekMathFunctionXY* y, const VekMathFunctionXY* z,
                                                  const VekMathInterval& u, const VekMathInterval& v, double tolerance,
                                                  Skill skill) override {
    return Wrap<VekIPGMFrFApproxSurfaceImpl>(
        ::VekCreateFrFApproxSurface(factory, rules, x, y, z, u, v, tolerance, skill));
  }
  VekIPGMIdenticalSurSur* CreateIdentical(Factory factory, Rules rules, const VekSurface* surface1,
                                          const VekSurface* surface2, Skill skill) override {
    return Wrap<VekIPGMIdenticalSurSurImpl>(::VekCreateIdentical(factory, rules, surface1, surface2, skill));
  }
  // The loop is given as n curves with matching start and end parameters. The three arrays are
  // read by one index, so entry 2 of starts and ends belongs to entry 2 of curves. No length or
  // null check is made here.
  VekIPGMOrientationLoop* CreateOrientationLoop(Factory factory, Rules rules, int n, const VekPCurve* const* curves,
                                                const VekCrvParam* starts, const VekCrvParam* ends) override {
    return Wrap<VekIPGMOrientationLoopImpl>(::VekCreateOrientationLoop(factory, rules, n, curves, starts, ends));
  }
  // Here skill is not the last argument; the short checkSupports follows it. Both go to the global
  // function in the same order.
  VekIPGMTangentLinePtPCrv* CreateTangentLinePtPCrv(Factory factory, Rules rules, const VekPointOnSurface* point,
                                                    const VekPCurve* pcurve, Skill skill,
                                                    short checkSupports) override {
    return Wrap<VekIPGMTangentLinePtPCrvImpl>(
        ::VekCreateTangentLinePtPCrv(factory, rules, point, pcurve, skill, checkSupports));
  }
  // The curve length operators are created without a factory argument, and two method names lead
  // to one interface. The CreateVekCrvLengths pair goes through global functions and takes a
  // skill; the CreateCrvLengths pair calls the constructor directly and has none.
  VekIPGMCrvLengths* CreateVekCrvLengths(const VekCurve* curve, Skill skill) override {
    return Wrap<VekIPGMCrvLengthsImpl>(::CreateVekCrvLengths(curve, skill));
  }
  VekIPGMCrvLengths* CreateVekCrvLengths(Rules rules, const VekCurve* curve, Skill skill) override {
    // The repeated Vek in this name is intended: the prefix is added to a name that already
    // contains Vek. Shortening it would name a different function.
    return Wrap<VekIPGMCrvLengthsImpl>(::VekCreateVekCrvLengths(rules, curve, skill));
  }
  // Builds the operator with new and never passes through the global creation functions, so any
  // handling tied to skill does not apply on this path.
  VekIPGMCrvLengths* CreateCrvLengths(const VekCurve* curve) override {
    return Wrap<VekIPGMCrvLengthsImpl>(new VekCrvLengths(curve));
  }
  VekIPGMCrvLengths* CreateCrvLengths(Rules rules, const VekCurve* curve) override {
    return Wrap<VekIPGMCrvLengthsImpl>(new VekCrvLengths(rules, curve));
  }
  // Gives the same interface as CreateCornerPCrvPCrv in its indication form, but takes no rules.
  // Code that receives the result therefore does not need to know which of the two methods made
  // it.
  VekIPGMCornerPCrvPCrv* DynCreateCornerPCrvPCrv(Factory factory, const VekPCurve* pcurve1, const VekPCurve* pcurve2,
                                                 const VekPointOnSurface* point, const double& radius,
                                                 Skill skill) override {
    return Wrap<VekIPGMCornerPCrvPCrvImpl>(
        ::VekDynCreateCornerPCrvPCrv(factory, pcurve1, pcurve2, point, radius, skill));
  }
  // The result type follows from the kinds of the two operands: curve-curve, curve-surface or
  // surface-surface. There is no surface-curve form, so with mixed operands the curve has to come
  // first.
  VekIPGMIntersectionCrvCrv* DynCreateIntersection(Factory factory, const VekCurve* curve1, const VekCurve* curve2,
                                                   Skill skill) override {
    return Wrap<VekIPGMIntersectionCrvCrvImpl>(::VekDynCreateIntersection(factory, curve1, curve2, skill));
  }
  VekIPGMIntersectionCrvSur* DynCreateIntersection(Factory factory, const VekCurve* curve, const VekSurface* surface,
                                                   Skill skill) override {
    return Wrap<VekIPGMIntersectionCrvSurImpl>(::VekDynCreateIntersection(factory, curve, surface, skill));
  }
  VekIPGMIntersectionSurSur* DynCreateIntersection(Factory factory, const VekSurface* surface1,
                                                   const VekSurface* surface2, Skill skill) override {
    return Wrap<VekIPGMIntersectionSurSurImpl>(::VekDynCreateIntersection(factory, surface1, surface2, skill));
  }
  // The direction is a pointer and not a reference, so a call without a direction can be
  // expressed. It is handed on untested, leaving the treatment of null to the global function.
  VekIPGMProjectionPtCrv* DynCreateProjection(Factory factory, const VekPoint* point, const VekCurve* curve,
                                              const VekMathDirection* direction, Skill skill) override {
    return Wrap<VekIPGMProjectionPtCrvImpl>(::VekDynCreateProjection(factory, point, curve, direction, skill));
  }
  VekIPGMProjectionPtSur* DynCreateProjection(Factory factory, const VekPoint* point, const VekSurface* surface,
                                              const VekMathDirection* direction, Skill skill) override {
    return Wrap<VekIPGMProjectionPtSurImpl>(::VekDynCreateProjection(factory, point, surface, direction, skill));
  }
  // Each limits pointer follows the object it restricts, and limits1 and limits2 have different
  // types, so exchanging them does not compile. Being pointers, unlike the references used in
  // CreateLayDownCrvSur, they can be null, and this method does not test for that.
  VekIPGMProjectionCrvSur* DynCreateProjection(Factory factory, const VekCurve* curve, const VekCrvLimits* limits1,
                                               const VekSurface* surface, const VekSurLimits* limits2,
                                               const VekMathDirection* direction, Skill skill) override {
    return Wrap<VekIPGMProjectionCrvSurImpl>(
        ::VekDynCreateProjection(factory, curve, limits1, surface, limits2, direction, skill));
  }
  // Five overloads share this name, but only those with a point or with two curves return a
  // DistanceMin interface. The curve-surface and surface-surface ones return the types that
  // CreateDistance gives, which lets a caller treat both sources alike.
  VekIPGMDistanceMinPtCrv* DynCreateDistanceMin(Factory factory, const VekPoint* point, const VekCurve* curve,
                                                Skill skill) override {
    return Wrap<VekIPGMDistanceMinPtCrvImpl>(::VekDynCreateDistanceMin(factory, point, curve, skill));
  }
  // The only overload of this name with an extra argument: flag is an unsigned char placed before
  // skill, and it is forwarded unchanged.
  VekIPGMDistanceMinPtSur* DynCreateDistanceMin(Factory factory, const VekPoint* point, const VekSurface* surface,
                                                unsigned char flag, Skill skill) override {
    return Wrap<VekIPGMDistanceMinPtSurImpl>(::VekDynCreateDistanceMin(factory, point, surface, flag, skill));
  }
  VekIPGMDistanceMinCrvCrv* DynCreateDistanceMin(Factory factory, const VekCurve* curve1, const VekCurve* curve2,
                                                 Skill skill) override {
    return Wrap<VekIPGMDistanceMinCrvCrvImpl>(::VekDynCreateDistanceMin(factory, curve1, curve2, skill));
  }
  // Shares its wrapper class with the curve-surface form of CreateDistance, but there is no
  // distance type to pass here; the choice of method name takes its place.
  VekIPGMDistanceCrvSur* DynCreateDistanceMin(Factory factory, const VekCurve* curve, const VekSurface* surface,
                                              Skill skill) override {
    return Wrap<VekIPGMDistanceCrvSurImpl>(::VekDynCreateDistanceMin(factory, curve, surface, skill));
  }
  VekIPGMDistanceSurSur* DynCreateDistanceMin(Factory factory, const VekSurface* surface1, const VekSurface* surface2,
                                              Skill skill) override {
    return Wrap<VekIPGMDistanceSurSurImpl>(::VekDynCreateDistanceMin(factory, surface1, surface2, skill));
  }
  // Four overloads combine two choices: one curve on a surface or a list of curves on a
  // multi-surface, each with or without rules. The pair with rules calls the prefixed global
  // function and the pair without calls the unprefixed one, so a change to this operation may have
  // to be made on both routes.
  VekIPGMLayDownCrvSur* CreateLayDownCrvSur(Factory factory, Rules rules, const VekCurve* curve,
                                            const VekCrvLimits& limits1, const VekSurface* surface,
                                            const VekSurLimits& limits2, Skill skill) override {
    return Wrap<VekIPGMLayDownCrvSurImpl>(
        ::VekCreateLayDownCrvSur(factory, rules, curve, limits1, surface, limits2, skill));
  }
  VekIPGMLayDownCrvSur* CreateLayDownCrvSur(Factory factory, Rules rules, const VekListPtrVekCurve* curves,
                                            VekMultiSurface* multiSurface, Skill skill) override {
    return Wrap<VekIPGMLayDownCrvSurImpl>(::VekCreateLayDownCrvSur(factory, rules, curves, multiSurface, skill));
  }
  // The list form has no limits for the curves or the multi-surface, so a caller who needs to
  // restrict the range has to use the single-curve form or prepare the inputs beforehand.
  VekIPGMLayDownCrvSur* CreateLayDownCrvSur(Factory factory, const VekListPtrVekCurve* curves,
                                            VekMultiSurface* multiSurface, Skill skill) override {
    return Wrap<VekIPGMLayDownCrvSurImpl>(::CreateLayDownCrvSur(factory, curves, multiSurface, skill));
  }
  VekIPGMLayDownCrvSur* CreateLayDownCrvSur(Factory factory, const VekCurve* curve, const VekCrvLimits& limits1,
                                            const VekSurface* surface, const VekSurLimits& limits2,
                                            Skill skill) override {
    return Wrap<VekIPGMLayDownCrvSurImpl>(::CreateLayDownCrvSur(factory, curve, limits1, surface, limits2, skill));
  }
  // Handles a whole set of points with one vector in a single operator, whereas
  // DynCreateProjection takes one point per call. The vector is a VekMathVector and not a
  // VekMathDirection as in that method.
  VekIPGMProjectionInDirectionPtSur* CreateProjectionInDirectionPtSur(Factory factory, const VekMathVector* vector,
                                                                      const VekMathSetOfPoints* points,
                                                                      const VekSurface* surface, Skill skill) override {
    return Wrap<VekIPGMProjectionInDirectionPtSurImpl>(
        ::CreateProjectionInDirectionPtSur(factory, vector, points, surface, skill));
  }
  // Builds a new mapping on top of an existing one, which it receives as an interface pointer.
  // This method neither adds nor releases a reference on that mapping. The four functions have the
  // same type, so their order, forwardX, forwardY, backX, backY, is the caller's duty; a swap
  // would compile.
  VekIPGMSurTo2DGlobalCompositionMapping* CreateCompositionMapping(
      Factory factory, VekIPGMSurTo2DGlobalMapping* mapping, const VekMathFunctionXY* forwardX,
      const VekMathFunctionXY* forwardY, const VekMathFunctionXY* backX, const VekMathFunctionXY* backY) override {
    return Wrap<VekIPGMSurTo2DGlobalCompositionMappingImpl>(
        ::CreateCompositionMapping(factory, mapping, forwardX, forwardY, backX, backY));
  }
  // The method name leaves out the word Extract that the returned interface carries. The range is
  // limited by two points on the curve, passed as pointers without a test, in the order start then
  // end.
  VekIPGMExtractTangentAlongDir* CreateTangentAlongDir(Factory factory, const VekCurve* curve,
                                                       const VekMathDirection& direction, const VekPointOnCurve* start,
                                                       const VekPointOnCurve* end, Skill skill) override {
    return Wrap<VekIPGMExtractTangentAlongDirImpl>(
        ::CreateTangentAlongDir(factory, curve, direction, start, end, skill));
  }
  // The five CreateConfusion overloads take 9, 7, 11, 10 and 8 arguments in the order written, so
  // the count picks the overload. In this form the first two points go with curve1 and the next
  // two with curve2; moving a curve without its points would mix the ranges.
  VekIPGMConfusionCrvCrv* CreateConfusion(Factory factory, const VekPointOnEdgeCurve* point1,
                                          const VekPointOnEdgeCurve* point2, const VekCurve* curve1,
                                          const VekPointOnEdgeCurve* point3, const VekPointOnEdgeCurve* point4,
                                          const VekCurve* curve2, double tolerance, Skill skill) override {
    return Wrap<VekIPGMConfusionCrvCrvImpl>(
        ::CreateConfusion(factory, point1, point2, curve1, point3, point4, curve2, tolerance, skill));
  }
  // Has no separate curve arguments: the four points on curves are all it passes to describe both
  // sides. The first two belong to one side and the last two to the other.
  VekIPGMConfusionCrvCrv* CreateConfusion(Factory factory, const VekPointOnCurve* point1, const VekPointOnCurve* point2,
                                          const VekPointOnCurve* point3, const VekPointOnCurve* point4,
                                          double tolerance, Skill skill) override {
    return Wrap<VekIPGMConfusionCrvCrvImpl>(
        ::CreateConfusion(factory, point1, point2, point3, point4, tolerance, skill));
  }
  // Uses parameters for the ranges and takes the edge curves as extra trailing pointers. Here
  // tolerance comes before the range arguments, not after them as in the other forms, and there is
  // no skill.
  VekIPGMConfusionCrvCrv* CreateConfusion(Factory factory, Rules rules, const VekCurve* curve1, const VekCurve* curve2,
                                          double tolerance, const VekCrvParam& start1, const VekCrvParam& end1,
                                          const VekCrvParam& start2, const VekCrvParam& end2,
                                          const VekEdgeCurve* edgeCurve1, const VekEdgeCurve* edgeCurve2) override {
    return Wrap<VekIPGMConfusionCrvCrvImpl>(::VekCreateConfusion(factory, rules, curve1, curve2, tolerance, start1,
                                                                 end1, start2, end2, edgeCurve1, edgeCurve2));
  }
  // Matches the nine-argument form with rules added in second place, and reaches the prefixed
  // global function. The arguments after rules keep the same order, so changing from one form to
  // the other needs only that insertion.
  VekIPGMConfusionCrvCrv* CreateConfusion(Factory factory, Rules rules, const VekPointOnEdgeCurve* point1,
                                          const VekPointOnEdgeCurve* point2, const VekCurve* curve1,
                                          const VekPointOnEdgeCurve* point3, const VekPointOnEdgeCurve* point4,
                                          const VekCurve* curve2, double tolerance, Skill skill) override {
    return Wrap<VekIPGMConfusionCrvCrvImpl>(
        ::VekCreateConfusion(factory, rules, point1, point2, curve1, point3, point4, curve2, tolerance, skill));
  }
  VekIPGMConfusionCrvCrv* CreateConfusion(Factory factory, Rules rules, const VekPointOnCurve* point1,
                                          const VekPointOnCurve* point2, const VekPointOnCurve* point3,
                                          const VekPointOnCurve* point4, double tolerance, Skill skill) override {
    return Wrap<VekIPGMConfusionCrvCrvImpl>(
        ::VekCreateConfusion(factory, rules, point1, point2, point3, point4, tolerance, skill));
  }
  // Runs the concatenation during the call and returns its success flag; there is no operator to
  // query later. The results come back through pointers passed by reference, which the global
  // function can overwrite. Nothing is freed here, so a pointer that still holds the sole
  // reference to earlier data should not be passed in.
  bool ConcatenateNurbsCurves(const VekListPtrVekCurve* curves, VekMathSetOfPoints*& points, double*& weights,
                              VekKnotVector*& knots) override {
    return ::VekConcatenateNurbsCurves(curves, points, weights, knots);
  }
  // The surfaces arrive as one list with nU and nV giving the grid shape, so a list of 6 can mean
  // 3 by 2 or 2 by 3 and the counts must say which. As with curves, check the bool before using
  // the output pointers.
  bool ConcatenateNurbsSurfaces(const VekListPtrVekSurface* surfaces, int nU, int nV, VekMathGridOfPoints*& points,
                                double*& weights, VekKnotVector*& knotsU, VekKnotVector*& knotsV) override {
    return ::VekConcatenateNurbsSurfaces(surfaces, nU, nV, points, weights, knotsU, knotsV);
  }
  // Three curve and side pairs follow each other, so each integer belongs to the curve just before
  // it. No radius is passed, in contrast to the two-curve corner methods.
  VekIPGMTriTangentPCrv* CreateTriTangentPCrv(Factory factory, Rules rules, const VekPCurve* pcurve1, int side1,
                                              const VekPCurve* pcurve2, int side2, const VekPCurve* pcurve3, int side3,
                                              Skill skill) override {
    return Wrap<VekIPGMTriTangentPCrvImpl>(
        ::VekCreateTriTangentPCrv(factory, rules, pcurve1, side1, pcurve2, side2, pcurve3, side3, skill));
  }
  // This method and the next call the same global function with the same arguments and differ only
  // in the wrapper, and so in the interface returned. They need separate names because C++ cannot
  // overload on the return type alone.
  VekIOzmCurveUserParameterization* CreatePublicCurveUserParameterization(Factory factory, Rules rules,
                                                                          const VekCurve* curve,
                                                                          const VekCrvLimits& limits,
                                                                          VekMathFunctionX* functionX,
                                                                          double tolerance) override {
    return Wrap<VekIOzmCurveUserParameterizationImpl>(
        ::VekCreateCurveUserParameterization(factory, rules, curve, limits, functionX, tolerance));
  }
  // Any change to the arguments forwarded here should be made in the public variant above as well,
  // otherwise the two interfaces would describe differently built parameterizations.
  VekIPGMCurveUserParameterization* CreateProtectedCurveUserParameterization(Factory factory, Rules rules,
                                                                             const VekCurve* curve,
                                                                             const VekCrvLimits& limits,
                                                                             VekMathFunctionX* functionX,
                                                                             double tolerance) override {
    return Wrap<VekIPGMCurveUserParameterizationImpl>(
        ::VekCreateCurveUserParameterization(factory, rules, curve, limits, functionX, tolerance));
  }
  // Rules come last here, after skill, while the other methods that take both put rules near the
  // front. The global function expects the same unusual order, so do not rearrange one without the
  // other.
  VekIPGMExtractSameTangent* DynCreateExtractSameTangent(Factory factory, const VekCurve* curve,
                                                         const VekMathDirection& direction, Skill skill,
                                                         Rules rules) override {
    return Wrap<VekIPGMExtractSameTangentImpl>(
        ::VekDynCreateExtractSameTangent(factory, curve, direction, skill, rules));
  }
  // Needs neither a factory nor a skill. The reference surface comes first and the compared one
  // second; both have the same type, so the order has to be kept by hand. The place is a single
  // surface parameter that serves the comparison of both.
  VekIPGMLocalComparison2D* CreateLocalComparison2D(Rules rules, const VekSurface* reference, const VekSurface* surface,
                                                    const VekSurParam& place) override {
    return Wrap<VekIPGMLocalComparison2DImpl>(::VekCreateLocalComparison2D(rules, reference, surface, place));
  }
  // The first and third overloads both take seven arguments. What separates them is the fourth: a
  // parameter curve here, an edge curve there. In this form the limits sit between tolerance and
  // skill.
  VekIPGMInclusionPtPCrv* CreateInclusion(Factory factory, Rules rules, const VekSurParam& place,
                                          const VekPCurve* pcurve, double tolerance, const VekCrvLimits& limits,
                                          Skill skill) override {
    return Wrap<VekIPGMInclusionPtPCrvImpl>(
        ::VekCreateInclusion(factory, rules, place, pcurve, tolerance, limits, skill));
  }
  // Leaves out the limits and passes none in their place; the global overload without limits is
  // used.
  VekIPGMInclusionPtPCrv* CreateInclusion(Factory factory, Rules rules, const VekSurParam& place,
                                          const VekPCurve* pcurve, double tolerance, Skill skill) override {
    return Wrap<VekIPGMInclusionPtPCrvImpl>(::VekCreateInclusion(factory, rules, place, pcurve, tolerance, skill));
  }
  VekIPGMInclusionPtPCrv* CreateInclusion(Factory factory, Rules rules, const VekSurParam& place,
                                          const VekEdgeCurve* edgeCurve, const VekPCurve* pcurve, double tolerance,
                                          Skill skill) override {
    return Wrap<VekIPGMInclusionPtPCrvImpl>(
        ::VekCreateInclusion(factory, rules, place, edgeCurve, pcurve, tolerance, skill));
  }
  // The interpolation choice is an unsigned char passed on as it is. This is the overload that
  // does the work, and the shorter one below ends up here.
  VekIPGMIntersectionMultiSurface* CreateIntersectionMultiSurface(Factory factory, Rules rules, VekMultiSurface* first,
                                                                  VekMultiSurface* second,
                                                                  unsigned char interpolation) override {
    return Wrap<VekIPGMIntersectionMultiSurfaceImpl>(
        ::VekCreateIntersectionMultiSurface(factory, rules, first, second, interpolation));
  }
  VekIPGMIntersectionMultiSurface* CreateIntersectionMultiSurface(Factory factory, Rules rules, VekMultiSurface* first,
                                                                  VekMultiSurface* second) override {
    // Delegates to the five-argument member, so the shorter call gives the same result as passing
    // 0 for interpolation. The name is deliberately unqualified: the extra argument selects the
    // other overload, so there is no recursion, and a change to the creation step needs to be made
    // only once.
    return CreateIntersectionMultiSurface(factory, rules, first, second, 0);
  }
  // The four recognizer overloads take 12, 11, 10 and 9 arguments in the order written. In this
  // one each list of curves is followed by its own list of limits. The lists are non-const
  // references, so the caller must supply real list objects, not temporaries, and should allow for
  // the called function changing them.
  VekIPGMSurfaceRecognizer* CreateSurfaceRecognizer(Factory factory, Rules rules, const VekSurface* surface,
                                                    VekListPtrVekPCurve& pcurves1, VekListPtrVekCrvLimits& limits1,
                                                    VekListPtrVekPCurve& pcurves2, VekListPtrVekCrvLimits& limits2,
                                                    VekListPtrVekEdgeCurve& edges, VekListPtrVekCrvLimits& limits3,
                                                    const VekSurLimits* limits4, double tolerance,
                                                    double angularTolerance) override {
    return Wrap<VekIPGMSurfaceRecognizerImpl>(::CreateSurfaceRecognizer(factory, rules, surface, pcurves1, limits1,
                                                                        pcurves2, limits2, edges, limits3, limits4,
                                                                        tolerance, angularTolerance));
  }
  // Despite its name, the argument called unused is forwarded, and its presence is what selects
  // the eleven-argument global overload. Removing it would leave the argument list of the next
  // method. Here limits1 follows the edges and no longer the first curves, as it did above.
  VekIPGMSurfaceRecognizer* CreateSurfaceRecognizer(Factory factory, Rules rules, const VekSurface* surface,
                                                    VekListPtrVekPCurve& pcurves1, VekRawCollint& unused,
                                                    VekListPtrVekPCurve& pcurves2, VekListPtrVekEdgeCurve& edges,
                                                    VekListPtrVekCrvLimits& limits1, const VekSurLimits* limits2,
                                                    double tolerance, double angularTolerance) override {
    return Wrap<VekIPGMSurfaceRecognizerImpl>(::CreateSurfaceRecognizer(
        factory, rules, surface, pcurves1, unused, pcurves2, edges, limits1, limits2, tolerance, angularTolerance));
  }
  VekIPGMSurfaceRecognizer* CreateSurfaceRecognizer(Factory factory, Rules rules, const VekSurface* surface,
                                                    VekListPtrVekPCurve& pcurves1, VekListPtrVekPCurve& pcurves2,
                                                    VekListPtrVekEdgeCurve& edges, VekListPtrVekCrvLimits& limits1,
                                                    const VekSurLimits* limits2, double tolerance,
                                                    double angularTolerance) override {
    return Wrap<VekIPGMSurfaceRecognizerImpl>(::CreateSurfaceRecognizer(
        factory, rules, surface, pcurves1, pcurves2, edges, limits1, limits2, tolerance, angularTolerance));
  }
  // Takes plain arrays with a count instead of list objects, and no edges. The inputs are const,
  // so the caller's data is not open to change as it is in the list forms. The count is not
  // checked against the arrays here.
  VekIPGMSurfaceRecognizer* CreateSurfaceRecognizer(Factory factory, Rules rules, const VekSurface* surface, int count,
                                                    const VekPCurve* const* pcurve, const VekCrvLimits* limits1,
                                                    const VekSurLimits* limits2, double tolerance,
                                                    double angularTolerance) override {
    // The unprefixed global function is used even though rules are passed, so the :: is needed
    // here to get past this class's own overloads of the same name.
    return Wrap<VekIPGMSurfaceRecognizerImpl>(::CreateSurfaceRecognizer(factory, rules, surface, count, pcurve, limits1,
                                                                        limits2, tolerance, angularTolerance));
  }
  VekIPGMBendOperator* CreateBendOperator(Factory factory, Rules rules, const VekMathSetOfPointsNDWithVectors* points,
                                          double radius) override {
    return Wrap<VekIPGMBendOperatorImpl>(::VekCreateBendOperator(factory, rules, points, radius));
  }
  // The result is a reflect curve interface, although the method speaks of a sweep characteristic
  // curve. The set of start points is an input of this overload only; the next one creates the
  // operator without it. Both vectors have the same type, so their order is up to the caller.
  VekIPGMReflectCurve* CreateSweepCharacteristicCurve(Factory factory, Rules rules, const VekSurface* surface,
                                                      const VekMathVector& vector1, const VekMathVector& vector2,
                                                      const VekMathSetOfPointsND& starts, Skill skill) override {
    return Wrap<VekIPGMReflectCurveImpl>(
        ::VekCreateSweepCharacteristicCurve(factory, rules, surface, vector1, vector2, starts, skill));
  }
  VekIPGMReflectCurve* CreateSweepCharacteristicCurve(Factory factory, Rules rules, const VekSurface* surface,
                                                      const VekMathVector& vector1, const VekMathVector& vector2,
                                                      Skill skill) override {
    return Wrap<VekIPGMReflectCurveImpl>(
        ::VekCreateSweepCharacteristicCurve(factory, rules, surface, vector1, vector2, skill));
  }
  // Start and end are non-const references, so the caller must pass named points and should not
  // assume they keep their values after the call.
  VekIPGMPLineOnMultiSurface* CreatePLineOnMultiSurface(Factory factory, Rules rules, VekMultiSurface* multiSurface,
                                                        VekMathPoint2D& start, VekMathPoint2D& end) override {
    return Wrap<VekIPGMPLineOnMultiSurfaceImpl>(
        ::VekCreatePLineOnMultiSurface(factory, rules, multiSurface, start, end));
  }
  VekIPGMSurfaceClosure* CreateSurfaceClosure(Factory factory, Rules rules, const VekSurface* surface) override {
    return Wrap<VekIPGMSurfaceClosureImpl>(::VekCreateSurfaceClosure(factory, rules, surface));
  }
  // The 4 in the limits parameter is not enforced: in C++ such a parameter is just a pointer to
  // const double. An array of two values would compile, so the caller has to provide all four.
  VekIPGMExtrapolMultiSurface* CreateExtrapolation(Factory factory, Rules rules, VekMultiSurface* multiSurface,
                                                   const double limits[4], unsigned char multiple,
                                                   unsigned char offsetNurbs) override {
    return Wrap<VekIPGMExtrapolMultiSurfaceImpl>(
        ::CreateExtrapolation(factory, rules, multiSurface, limits, multiple, offsetNurbs));
  }
  // The crease point is a reference and must exist, while the crease curve and its limits are
  // pointers that are forwarded untested. The two directions share a type, with extrusion expected
  // first.
  VekIPGMUnfoldCreaseCurveToExtrudeProfile* CreateVekUnfoldCreaseCurveToExtrudeProfile(
      Factory factory, Rules rules, const VekMathDirection& extrusion, const VekMathDirection& other,
      const VekCrvParam& creasePoint, const VekPCurve* crease, const VekCrvLimits* limits) override {
    return Wrap<VekIPGMUnfoldCreaseCurveToExtrudeProfileImpl>(
        ::VekCreateVekUnfoldCreaseCurveToExtrudeProfile(factory, rules, extrusion, other, creasePoint, crease, limits));
  }
  VekIPGMGeoOctreeSolver* CreateGeoOctreeSolver(Factory factory, Rules rules, VekBody* body) override {
    return Wrap<VekIPGMGeoOctreeSolverImpl>(::VekCreateGeoOctreeSolver(factory, rules, body));
  }
  // Returns the box object itself, without Wrap. The count n follows the array of faces and is not
  // checked here, so it must not exceed the number of pointers the array holds.
  VekPGMGeoBox* CreateGeoBox(Factory factory, Rules rules, const VekMathBox& box, VekPGMGeoFace** faces,
                             int n) override {
    return ::VekCreateGeoBox(factory, rules, box, faces, n);
  }
  VekIPGMProfileRecognizer* CreateProfileRecognizer(Factory factory, Rules rules,
                                                    const VekMathSetOfPointsND* points) override {
    return Wrap<VekIPGMProfileRecognizerImpl>(::CreateProfileRecognizer(factory, rules, points));
  }
  // This member keeps Vek in its name and so matches the global function exactly, which makes the
  // leading :: necessary. The tolerance is fixed at creation, and no geometry is passed at this
  // point.
  VekIPGMClash2D* CreateVekClash2D(Factory factory, Rules rules, double tolerance) override {
    return Wrap<VekIPGMClash2DImpl>(::CreateVekClash2D(factory, rules, tolerance));
  }
};

// A table of functions without parameters that return void*. Register fits that type only because
// it is static; a non-static member would not convert. The array takes its size from its entries,
// so another class is added by listing it here, with no count to update.
void* (*const kEntries[])() = {&VekIPGMGeometricOpeItfBldr3Impl::Register};
// The range is taken with std::begin and std::end, so it follows the table as it grows. This
// object is constructed during static initialization; the table holds only a function address and
// is declared first, so it is ready by then. The unnamed namespace keeps both names local to this
// file.
const VekOMModule module({std::begin(kEntries), std::end(kEntries)});

}  // namespace

// Supplies the meta object for the interface, not for the implementation class in the unnamed
// namespace. The base class's meta object is fetched as an argument, so it is obtained before the
// one for this interface is requested.
VekMetaClass* VekIPGMGeometricOpeItfBldr3::MetaObject() {
  // A function-local static is initialized once, on the first call, and C++ guarantees this even
  // when several threads arrive together. Later calls return the stored pointer without another
  // lookup. The interface name is given as text, so renaming the class does not update it.
  static VekMetaClass* const meta =
      kfr::internal::fct_RetrieveMetaObject("VekIPGMGeometricOpeItfBldr3", 1, VekBaseUnknown::MetaObject(), "VekNull",
                                            "Pelmora", sizeof(VekIPGMGeometricOpeItfBldr3));
  return meta;
}

// For hosts that look it up in the library.
extern "C" PELMORA_EXPORT VekBaseUnknown* CreateBOAVekIPGMGeometricOpeItfBldr3VekIPGMGeometricOpeItfBldr3Impl(
    VekBaseUnknown* object, VekBaseUnknown* owner) {
  // The extern "C" linkage keeps the function name unmangled, which a lookup by name depends on. A
  // rename would still compile here and fail only at that lookup. The object and owner are passed
  // on in the same order, and they share a type, so a swap would go unnoticed.
  return VekIPGMGeometricOpeItfBldr3Impl::Create(object, owner);
}
