/*
 * Gives callers of one builder interface access to geometric operators such as confusion,
 * distance, inclusion, intersection, projection, local analysis and NURBS tools. Most methods
 * follow one path: the arguments go unchanged to a global factory function or an operator's
 * constructor, and Wrap puts the resulting operator behind the interface object that is returned.
 * Methods with Public in their name return VekIOzm types and those with Protected return VekIPGM
 * types, often over the very same global call. The class adds no data members, so no method relies
 * on state left by another. The registration table, the meta object and the exported C function at
 * the end are how the framework and hosts reach the class.
 */
#include "VekIPGMGeometricOpeItfBldr1.h"

#include <iterator>

#include "VekBuilder.h"
#include "VekConfusionOfPointsImpls.h"
#include "VekCurveParameterizationImpls.h"
#include "VekFactoryTools.h"
#include "VekIOzmDynMassProperties1DImpl.h"
#include "VekIOzmLocalAnalysis1DImpl.h"
#include "VekIOzmMathNurbsCurveToolsImpl.h"
#include "VekIOzmMathNurbsSurfaceToolsImpl.h"
#include "VekIOzmSurTo2DGlobalPlanarMappingImpl.h"
#include "VekIPGMConvertCurveToCanonicImpl.h"
#include "VekIPGMDistanceMinCrvCrvImpl.h"
#include "VekIPGMDistanceMinPtCrvImpl.h"
#include "VekIPGMDistanceMinPtSurImpl.h"
#include "VekIPGMDynMassProperties1DImpl.h"
#include "VekIPGMEdgeCurveComputationImpl.h"
#include "VekIPGMInclusionPtCrvImpl.h"
#include "VekIPGMInclusionPtSurImpl.h"
#include "VekIPGMIntersectionCrvCrvImpl.h"
#include "VekIPGMIntersectionCrvSurImpl.h"
#include "VekIPGMIntersectionSurSurImpl.h"
#include "VekIPGMIntersectionTriSurImpl.h"
#include "VekIPGMListOfProjectionCrvSurImpl.h"
#include "VekIPGMLocalAnalysis2DImpl.h"
#include "VekIPGMNurbsCurveToolsImpl.h"
#include "VekIPGMNurbsSurfaceToolsImpl.h"
#include "VekIPGMParallelConnectToolImpl.h"
#include "VekIPGMProjectionCrvSurImpl.h"
#include "VekIPGMProjectionPtCrvImpl.h"
#include "VekIPGMProjectionPtSurImpl.h"
#include "VekIPGMReflectCurveImpl.h"
#include "VekIPGMSurTo2DGlobalPlanarMappingImpl.h"
#include "pelmora/analysis/VekLocalAnalysis1D.h"
#include "pelmora/analysis/VekLocalAnalysis2D.h"
#include "pelmora/approximation/VekConcatenateNurbs.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/civil/VekCivilTransitionInfo.h"
#include "pelmora/comparison/VekIdenticalSurSur.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/CharacteristicFactories.h"
#include "pelmora/factories/CivilFactories.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/intersection/VekIntersectionIsNull.h"

namespace {

// Passes itself to VekBuilder as the first template argument, so the base can work with the
// concrete type without a virtual call; the other two arguments tie it to the interface and its
// IID. Because the methods are overrides, a changed signature here stops compiling until the
// interface declares the same one. Operators differ from interface objects throughout: global
// functions make operators, callers receive interface objects, Wrap goes from the first to the
// second and Behind goes back.
class VekIPGMGeometricOpeItfBldr1Impl
    : public VekBuilder<VekIPGMGeometricOpeItfBldr1Impl, VekIPGMGeometricOpeItfBldr1, IID_VekIPGMGeometricOpeItfBldr1> {
 public:
  // Spelled exactly like the class. The exported function at the end is named from the same parts:
  // CreateBOA, then VekIPGMGeometricOpeItfBldr1, then this text. Renaming the class therefore
  // touches the string and that function name as well, and the compiler checks neither against the
  // class.
  static constexpr const char* kName = "VekIPGMGeometricOpeItfBldr1Impl";

  // Results come back through the four reference-to-pointer parameters rather than as an operator,
  // so there is nothing to wrap. The bool is the global function's own result, passed on without
  // being examined. This method neither allocates nor releases the arrays and knot vectors, so the
  // rules for who frees them are those of the global function.
  bool ConcatenateNurbsSurfaces(const VekListPtrVekSurface* surfaces, int nU, int nV, VekMathGridOfPoints*& points,
                                double*& weights, VekKnotVector*& knotsU, VekKnotVector*& knotsV) override {
    return ::VekConcatenateNurbsSurfaces(surfaces, nU, nV, points, weights, knotsU, knotsV);
  }
  // The curve counterpart has one knot vector and a set of points where the surface form has two
  // knot vectors and a grid. It also takes no nU and nV, since a list of curves has just one
  // direction to run through.
  bool ConcatenateNurbsCurves(const VekListPtrVekCurve* curves, VekMathSetOfPoints*& points, double*& weights,
                              VekKnotVector*& knots) override {
    return ::VekConcatenateNurbsCurves(curves, points, weights, knots);
  }
  // Six overloads share this name: three ways of describing the input, each with and without
  // rules. The input is an edge curve with two points on it, a curve with limits, or a count
  // followed by pointers to curves and parameters. They all end in the same wrapper class, so
  // callers handle the result alike whichever form they used.
  VekIPGMConvertCurveToCanonic* CreateProtectedConvertCurveToCanonic(Factory factory, Rules rules,
                                                                     const VekEdgeCurve* edgeCurve,
                                                                     const VekPointOnEdgeCurve* point1,
                                                                     const VekPointOnEdgeCurve* point2,
                                                                     const VekSurface* surface, Skill skill) override {
    // The template argument decides which interface the caller gets, while the operator comes from
    // the global function. CreatePublicConvertCurveToCanonic makes the same call and differs only
    // in naming VekIOzmConvertCurveToCanonicImpl, so a change to the arguments of one belongs in
    // the other too.
    return Wrap<VekIPGMConvertCurveToCanonicImpl>(
        ::VekCreateConvertCurveToCanonic(factory, rules, edgeCurve, point1, point2, surface, skill));
  }
  VekIPGMConvertCurveToCanonic* CreateProtectedConvertCurveToCanonic(Factory factory, Rules rules,
                                                                     const VekCurve* curve, const VekCrvLimits& limits,
                                                                     const VekSurface* surface, Skill skill) override {
    return Wrap<VekIPGMConvertCurveToCanonicImpl>(
        ::VekCreateConvertCurveToCanonic(factory, rules, curve, limits, surface, skill));
  }
  // The count is passed on without being compared with the pointers that follow it. The caller has
  // to keep count, curve, param1 and param2 consistent, because this layer neither reads through
  // the pointers nor copies what they point to.
  VekIPGMConvertCurveToCanonic* CreateProtectedConvertCurveToCanonic(Factory factory, Rules rules, int count,
                                                                     const VekCurve* const* curve,
                                                                     const VekCrvParam* param1,
                                                                     const VekCrvParam* param2,
                                                                     const VekSurface* surface, Skill skill) override {
    return Wrap<VekIPGMConvertCurveToCanonicImpl>(
        ::VekCreateConvertCurveToCanonic(factory, rules, count, curve, param1, param2, surface, skill));
  }
  // The three forms without rules call the same global name as those with rules, and the argument
  // list alone picks the overload. Confusion, intersection and projection work differently: there
  // the forms without rules go to a global function whose name lacks the Vek prefix.
  VekIPGMConvertCurveToCanonic* CreateProtectedConvertCurveToCanonic(Factory factory, const VekEdgeCurve* edgeCurve,
                                                                     const VekPointOnEdgeCurve* point1,
                                                                     const VekPointOnEdgeCurve* point2,
                                                                     const VekSurface* surface, Skill skill) override {
    return Wrap<VekIPGMConvertCurveToCanonicImpl>(
        ::VekCreateConvertCurveToCanonic(factory, edgeCurve, point1, point2, surface, skill));
  }
  VekIPGMConvertCurveToCanonic* CreateProtectedConvertCurveToCanonic(Factory factory, const VekCurve* curve,
                                                                     const VekCrvLimits& limits,
                                                                     const VekSurface* surface, Skill skill) override {
    return Wrap<VekIPGMConvertCurveToCanonicImpl>(
        ::VekCreateConvertCurveToCanonic(factory, curve, limits, surface, skill));
  }
  VekIPGMConvertCurveToCanonic* CreateProtectedConvertCurveToCanonic(Factory factory, int count,
                                                                     const VekCurve* const* curve,
                                                                     const VekCrvParam* param1,
                                                                     const VekCrvParam* param2,
                                                                     const VekSurface* surface, Skill skill) override {
    return Wrap<VekIPGMConvertCurveToCanonicImpl>(
        ::VekCreateConvertCurveToCanonic(factory, count, curve, param1, param2, surface, skill));
  }
  // Overloads are told apart by the type of the points: VekPointOnSurface leads to the surface
  // operator and VekPointOnCurve to the curve one, although the global function has the same name
  // for both. The tolerance is forwarded as given, with no range check or default applied here.
  VekIOzmConfusionPtOnSurPtOnSur* CreatePublicConfusion(Factory factory, Rules rules, const VekPointOnSurface* point1,
                                                        const VekPointOnSurface* point2, double tolerance,
                                                        Skill skill) override {
    return Wrap<VekIOzmConfusionPtOnSurPtOnSurImpl>(
        ::VekCreateConfusion(factory, rules, point1, point2, tolerance, skill));
  }
  // Describes the two positions by surface parameters instead of point objects, so the surface
  // they refer to has to be passed as well. One surface serves both places, which means this form
  // can't compare positions lying on two different surfaces.
  VekIOzmConfusionPtOnSurPtOnSur* CreatePublicConfusion(Factory factory, Rules rules, const VekSurParam& place1,
                                                        const VekSurParam& place2, const VekSurface* surface,
                                                        double tolerance, Skill skill) override {
    return Wrap<VekIOzmConfusionPtOnSurPtOnSurImpl>(
        ::VekCreateConfusion(factory, rules, place1, place2, surface, tolerance, skill));
  }
  VekIOzmConfusionPtOnCrvPtOnCrv* CreatePublicConfusion(Factory factory, Rules rules, const VekPointOnCurve* point1,
                                                        const VekPointOnCurve* point2, double tolerance,
                                                        Skill skill) override {
    return Wrap<VekIOzmConfusionPtOnCrvPtOnCrvImpl>(
        ::VekCreateConfusion(factory, rules, point1, point2, tolerance, skill));
  }
  // Without rules, the confusion methods call ::CreateConfusion, and with rules
  // ::VekCreateConfusion. These are separate global functions, so adding or dropping the rules
  // argument means changing the function name too. Forms without rules exist here for curves and
  // in the Protected family; the surface forms take rules.
  VekIPGMConfusionPtOnCrvPtOnCrv* CreateProtectedConfusion(Factory factory, const VekCrvParam& param1,
                                                           const VekCrvParam& param2, const VekCurve* curve,
                                                           double tolerance, Skill skill) override {
    return Wrap<VekIPGMConfusionPtOnCrvPtOnCrvImpl>(
        ::CreateConfusion(factory, param1, param2, curve, tolerance, skill));
  }
  // Points on an edge curve come with a separate curve argument, as the raw parameters above do,
  // whereas the form for VekPointOnCurve takes no curve. Passing the curve is what sets this call
  // apart from that one in the global overload set.
  VekIPGMConfusionPtOnCrvPtOnCrv* CreateProtectedConfusion(Factory factory, const VekPointOnEdgeCurve* point1,
                                                           const VekPointOnEdgeCurve* point2, const VekCurve* curve,
                                                           double tolerance, Skill skill) override {
    return Wrap<VekIPGMConfusionPtOnCrvPtOnCrvImpl>(
        ::CreateConfusion(factory, point1, point2, curve, tolerance, skill));
  }
  VekIPGMConfusionPtOnCrvPtOnCrv* CreateProtectedConfusion(Factory factory, const VekPointOnCurve* point1,
                                                           const VekPointOnCurve* point2, double tolerance,
                                                           Skill skill) override {
    return Wrap<VekIPGMConfusionPtOnCrvPtOnCrvImpl>(::CreateConfusion(factory, point1, point2, tolerance, skill));
  }
  // Makes the same global call as the CreatePublicConfusion overload with these arguments; only
  // the wrapper class differs. An operator made through either route is therefore computed alike,
  // and what changes is the interface through which the caller sees it.
  VekIPGMConfusionPtOnSurPtOnSur* CreateProtectedConfusion(Factory factory, Rules rules,
                                                           const VekPointOnSurface* point1,
                                                           const VekPointOnSurface* point2, double tolerance,
                                                           Skill skill) override {
    return Wrap<VekIPGMConfusionPtOnSurPtOnSurImpl>(
        ::VekCreateConfusion(factory, rules, point1, point2, tolerance, skill));
  }
  VekIPGMConfusionPtOnSurPtOnSur* CreateProtectedConfusion(Factory factory, Rules rules, const VekSurParam& place1,
                                                           const VekSurParam& place2, const VekSurface* surface,
                                                           double tolerance, Skill skill) override {
    return Wrap<VekIPGMConfusionPtOnSurPtOnSurImpl>(
        ::VekCreateConfusion(factory, rules, place1, place2, surface, tolerance, skill));
  }
  VekIPGMConfusionPtOnCrvPtOnCrv* CreateProtectedConfusion(Factory factory, Rules rules, const VekPointOnCurve* point1,
                                                           const VekPointOnCurve* point2, double tolerance,
                                                           Skill skill) override {
    return Wrap<VekIPGMConfusionPtOnCrvPtOnCrvImpl>(
        ::VekCreateConfusion(factory, rules, point1, point2, tolerance, skill));
  }
  // The edge-curve and parameter forms have no Public counterpart for curves:
  // CreatePublicConfusion covers curves through VekPointOnCurve alone. A caller who needs one of
  // these inputs has to use the VekIPGM interface.
  VekIPGMConfusionPtOnCrvPtOnCrv* CreateProtectedConfusion(Factory factory, Rules rules,
                                                           const VekPointOnEdgeCurve* point1,
                                                           const VekPointOnEdgeCurve* point2, const VekCurve* curve,
                                                           double tolerance, Skill skill) override {
    return Wrap<VekIPGMConfusionPtOnCrvPtOnCrvImpl>(
        ::VekCreateConfusion(factory, rules, point1, point2, curve, tolerance, skill));
  }
  VekIPGMConfusionPtOnCrvPtOnCrv* CreateProtectedConfusion(Factory factory, Rules rules, const VekCrvParam& param1,
                                                           const VekCrvParam& param2, const VekCurve* curve,
                                                           double tolerance, Skill skill) override {
    return Wrap<VekIPGMConfusionPtOnCrvPtOnCrvImpl>(
        ::VekCreateConfusion(factory, rules, param1, param2, curve, tolerance, skill));
  }
  // The Public family has the three input forms with rules but none without, so a caller of this
  // interface has to supply a rules argument, even if it is null.
  VekIOzmConvertCurveToCanonic* CreatePublicConvertCurveToCanonic(Factory factory, Rules rules,
                                                                  const VekEdgeCurve* edgeCurve,
                                                                  const VekPointOnEdgeCurve* point1,
                                                                  const VekPointOnEdgeCurve* point2,
                                                                  const VekSurface* surface, Skill skill) override {
    return Wrap<VekIOzmConvertCurveToCanonicImpl>(
        ::VekCreateConvertCurveToCanonic(factory, rules, edgeCurve, point1, point2, surface, skill));
  }
  VekIOzmConvertCurveToCanonic* CreatePublicConvertCurveToCanonic(Factory factory, Rules rules, const VekCurve* curve,
                                                                  const VekCrvLimits& limits, const VekSurface* surface,
                                                                  Skill skill) override {
    return Wrap<VekIOzmConvertCurveToCanonicImpl>(
        ::VekCreateConvertCurveToCanonic(factory, rules, curve, limits, surface, skill));
  }
  VekIOzmConvertCurveToCanonic* CreatePublicConvertCurveToCanonic(Factory factory, Rules rules, int count,
                                                                  const VekCurve* const* curve,
                                                                  const VekCrvParam* param1, const VekCrvParam* param2,
                                                                  const VekSurface* surface, Skill skill) override {
    return Wrap<VekIOzmConvertCurveToCanonicImpl>(
        ::VekCreateConvertCurveToCanonic(factory, rules, count, curve, param1, param2, surface, skill));
  }
  // Two styles of point are accepted throughout the distance family: a VekPoint by pointer, or a
  // VekMathPoint by reference. The overload is picked by that argument together with the target,
  // which is a surface or a curve. The flag exists just for surface targets and sits before skill;
  // because it is an unsigned char, an integer put there by mistake converts silently.
  VekIOzmDistanceMinPtSur* CreatePublicDistanceMin(Factory factory, Rules rules, const VekPoint* point,
                                                   const VekSurface* surface, unsigned char flag,
                                                   Skill skill) override {
    return Wrap<VekIOzmDistanceMinPtSurImpl>(::VekCreateDistanceMin(factory, rules, point, surface, flag, skill));
  }
  VekIOzmDistanceMinPtSur* CreatePublicDistanceMin(Factory factory, Rules rules, const VekMathPoint& point,
                                                   const VekSurface* surface, unsigned char flag,
                                                   Skill skill) override {
    return Wrap<VekIOzmDistanceMinPtSurImpl>(::VekCreateDistanceMin(factory, rules, point, surface, flag, skill));
  }
  VekIOzmDistanceMinPtCrv* CreatePublicDistanceMin(Factory factory, Rules rules, const VekPoint* point,
                                                   const VekCurve* curve, Skill skill) override {
    return Wrap<VekIOzmDistanceMinPtCrvImpl>(::VekCreateDistanceMin(factory, rules, point, curve, skill));
  }
  VekIOzmDistanceMinPtCrv* CreatePublicDistanceMin(Factory factory, Rules rules, const VekMathPoint& point,
                                                   const VekCurve* curve, Skill skill) override {
    return Wrap<VekIOzmDistanceMinPtCrvImpl>(::VekCreateDistanceMin(factory, rules, point, curve, skill));
  }
  // The multi-form is the one geometry argument of the distance methods passed as a pointer to
  // non-const, here and in the Protected twin. The operator is thus allowed to modify it, so a
  // caller should not assume it is unchanged afterwards or share it freely between operators.
  VekIOzmDistanceMinPtCrv* CreatePublicDistanceMin(Factory factory, Rules rules, const VekMathPoint& point,
                                                   VekMathNurbsMultiForm* nurbsMultiForm, Skill skill) override {
    return Wrap<VekIOzmDistanceMinPtCrvImpl>(::VekCreateDistanceMin(factory, rules, point, nurbsMultiForm, skill));
  }
  // Curve against curve is the one pairing here without a point. There is no surface-to-curve or
  // surface-to-surface overload, so such a call fails to compile instead of falling back on
  // another operator.
  VekIOzmDistanceMinCrvCrv* CreatePublicDistanceMin(Factory factory, Rules rules, const VekCurve* curve1,
                                                    const VekCurve* curve2, Skill skill) override {
    return Wrap<VekIOzmDistanceMinCrvCrvImpl>(::VekCreateDistanceMin(factory, rules, curve1, curve2, skill));
  }
  // From here the six distance forms repeat in the same order for the VekIPGM interfaces, with
  // identical global calls. A seventh form added on one side will be missing from the other unless
  // it is written twice, because the two families share no helper beyond Wrap.
  VekIPGMDistanceMinPtSur* CreateProtectedDistanceMin(Factory factory, Rules rules, const VekPoint* point,
                                                      const VekSurface* surface, unsigned char flag,
                                                      Skill skill) override {
    return Wrap<VekIPGMDistanceMinPtSurImpl>(::VekCreateDistanceMin(factory, rules, point, surface, flag, skill));
  }
  VekIPGMDistanceMinPtSur* CreateProtectedDistanceMin(Factory factory, Rules rules, const VekMathPoint& point,
                                                      const VekSurface* surface, unsigned char flag,
                                                      Skill skill) override {
    return Wrap<VekIPGMDistanceMinPtSurImpl>(::VekCreateDistanceMin(factory, rules, point, surface, flag, skill));
  }
  VekIPGMDistanceMinPtCrv* CreateProtectedDistanceMin(Factory factory, Rules rules, const VekPoint* point,
                                                      const VekCurve* curve, Skill skill) override {
    return Wrap<VekIPGMDistanceMinPtCrvImpl>(::VekCreateDistanceMin(factory, rules, point, curve, skill));
  }
  VekIPGMDistanceMinPtCrv* CreateProtectedDistanceMin(Factory factory, Rules rules, const VekMathPoint& point,
                                                      const VekCurve* curve, Skill skill) override {
    return Wrap<VekIPGMDistanceMinPtCrvImpl>(::VekCreateDistanceMin(factory, rules, point, curve, skill));
  }
  VekIPGMDistanceMinPtCrv* CreateProtectedDistanceMin(Factory factory, Rules rules, const VekMathPoint& point,
                                                      VekMathNurbsMultiForm* nurbsMultiForm, Skill skill) override {
    return Wrap<VekIPGMDistanceMinPtCrvImpl>(::VekCreateDistanceMin(factory, rules, point, nurbsMultiForm, skill));
  }
  VekIPGMDistanceMinCrvCrv* CreateProtectedDistanceMin(Factory factory, Rules rules, const VekCurve* curve1,
                                                       const VekCurve* curve2, Skill skill) override {
    return Wrap<VekIPGMDistanceMinCrvCrvImpl>(::VekCreateDistanceMin(factory, rules, curve1, curve2, skill));
  }
  // The mass-property methods take the curve first and the rules second, the reverse of the
  // methods led by a factory. They take no factory either, so the caller has no say here in where
  // any geometry would be created.
  VekIOzmDynMassProperties1D* DynCreatePublicMassProperties1D(const VekCurve* curve, Rules rules) override {
    return Wrap<VekIOzmDynMassProperties1DImpl>(::VekDynCreateMassProperties1D(curve, rules));
  }
  VekIPGMDynMassProperties1D* DynCreateProtectedMassProperties1D(const VekCurve* curve, Rules rules) override {
    return Wrap<VekIPGMDynMassProperties1DImpl>(::VekDynCreateMassProperties1D(curve, rules));
  }
  // Calls the one-argument overload of the global function instead of passing a null rules value,
  // so whatever that overload does about rules applies. This shorter form exists for the VekIPGM
  // interface only; public callers go through the form with rules.
  VekIPGMDynMassProperties1D* DynCreateProtectedMassProperties1D(const VekCurve* curve) override {
    return Wrap<VekIPGMDynMassProperties1DImpl>(::VekDynCreateMassProperties1D(curve));
  }
  // Returns the int of the global function as it stands, without turning it into a bool, so
  // callers must read it by that function's convention. The parameter places are matched by
  // position: onFirst belongs to first and onSecond to second. Swapping the surfaces without
  // swapping the places would pair each place with the wrong surface, and the compiler would not
  // notice since the types are equal.
  int IntersectionIsNull(const VekSurface* first, const VekSurface* second, const VekSurParam& onFirst,
                         const VekSurParam& onSecond, Rules rules) override {
    return ::VekIntersectionIsNull(first, second, onFirst, onSecond, rules);
  }
  int IntersectionIsNull(const VekSurface* first, const VekSurface* second, const VekSurParam& onFirst,
                         const VekSurParam& onSecond) override {
    // Rules accepts nullptr, which is how this shorter form says that no rules are given. Both
    // overloads therefore end in the same five-argument global function and can't drift apart.
    return ::VekIntersectionIsNull(first, second, onFirst, onSecond, nullptr);
  }
  // Builds the operator with new instead of calling a global factory function. Nothing here keeps
  // the raw pointer after Wrap has taken it, so the operator's lifetime rests with the returned
  // object. CreateLocalAnalysis further down returns the same interface type but gets its operator
  // from ::VekCreateLocalAnalysis.
  VekIOzmLocalAnalysis1D* CreateLocalAnalysis1D(const VekCurve* curve, const VekCrvParam& param) override {
    return Wrap<VekIOzmLocalAnalysis1DImpl>(new VekLocalAnalysis1D(curve, param));
  }
  // When rules are present they come first in both the method and the constructor. The two
  // constructor calls are separate, so the form without rules gets whatever that constructor sets
  // up by itself.
  VekIOzmLocalAnalysis1D* CreateLocalAnalysis1D(Rules rules, const VekCurve* curve, const VekCrvParam& param) override {
    return Wrap<VekIOzmLocalAnalysis1DImpl>(new VekLocalAnalysis1D(rules, curve, param));
  }
  // The copy is made from the operator behind the interface object, not from the interface object
  // itself, and it gets a wrapper of its own. The Copy helper at the end of the class does the
  // work and also handles the case where no operator is found.
  VekIOzmLocalAnalysis2D* CopyPublicLocalAnalysis2D(const VekIOzmLocalAnalysis2D* copied) override {
    return Copy<VekIOzmLocalAnalysis2DImpl>(copied);
  }
  VekIOzmLocalAnalysis2D* CreatePublicLocalAnalysis2D(const VekSurface* surface, const VekSurParam& param) override {
    return Wrap<VekIOzmLocalAnalysis2DImpl>(new VekLocalAnalysis2D(surface, param));
  }
  VekIOzmLocalAnalysis2D* CreatePublicLocalAnalysis2D(Rules rules, const VekSurface* surface,
                                                      const VekSurParam& param) override {
    return Wrap<VekIOzmLocalAnalysis2DImpl>(new VekLocalAnalysis2D(rules, surface, param));
  }
  // Uses the same helper as the public copy with a different implementation class. That class
  // fixes both the way to the source operator and the type of the new wrapper, so a copy comes
  // back with the same kind of interface as its source. It can't be used to turn a VekIOzm
  // analysis into a VekIPGM one.
  VekIPGMLocalAnalysis2D* CopyProtectedLocalAnalysis2D(const VekIPGMLocalAnalysis2D* copied) override {
    return Copy<VekIPGMLocalAnalysis2DImpl>(copied);
  }
  VekIPGMLocalAnalysis2D* CreateProtectedLocalAnalysis2D(const VekSurface* surface, const VekSurParam& place) override {
    return Wrap<VekIPGMLocalAnalysis2DImpl>(new VekLocalAnalysis2D(surface, place));
  }
  VekIPGMLocalAnalysis2D* CreateProtectedLocalAnalysis2D(Rules rules, const VekSurface* surface,
                                                         const VekSurParam& place) override {
    return Wrap<VekIPGMLocalAnalysis2DImpl>(new VekLocalAnalysis2D(rules, surface, place));
  }
  // No length travels with weights, so the size of that array has to follow from the other
  // arguments. The flag isRational and the weights pointer are forwarded independently, and no
  // check is made here that they agree.
  VekIOzmMathNurbsCurveTools* CreateMathNurbsCurveTools(const VekKnotVector& knotVector, int isRational,
                                                        const VekMathSetOfPoints& points, MathNurbsDimension dimension,
                                                        const double* weights) override {
    return Wrap<VekIOzmMathNurbsCurveToolsImpl>(
        ::VekCreateMathNurbsCurveTools(knotVector, isRational, points, dimension, weights));
  }
  // Two knot vectors of the same type are passed one after the other. Exchanging them would still
  // compile and would silently swap the two directions of the surface relative to the grid of
  // points, so their order must be kept through the call.
  VekIOzmMathNurbsSurfaceTools* CreateMathNurbsSurfaceTools(const VekKnotVector& knotVector1,
                                                            const VekKnotVector& knotVector2, int isRational,
                                                            const VekMathGridOfPoints& points,
                                                            const double* weights) override {
    return Wrap<VekIOzmMathNurbsSurfaceToolsImpl>(
        ::VekCreateMathNurbsSurfaceTools(knotVector1, knotVector2, isRational, points, weights));
  }
  // Works on a curve object, whereas CreateMathNurbsCurveTools above takes raw knots, points and
  // weights. The two lead to different operators and interfaces, and a factory is needed just for
  // the form that starts from a curve.
  VekIOzmNurbsCurveTools* CreatePublicNurbsCurveTools(Factory factory, Rules rules, const VekCurve* curve) override {
    return Wrap<VekIOzmNurbsCurveToolsImpl>(::VekCreateNurbsCurveTools(factory, rules, curve));
  }
  VekIPGMNurbsCurveTools* CreateProtectedNurbsCurveTools(Factory factory, Rules rules, const VekCurve* curve) override {
    return Wrap<VekIPGMNurbsCurveToolsImpl>(::VekCreateNurbsCurveTools(factory, rules, curve));
  }
  VekIOzmNurbsSurfaceTools* CreatePublicNurbsSurfaceTools(Factory factory, Rules rules,
                                                          const VekSurface* surface) override {
    return Wrap<VekIOzmNurbsSurfaceToolsImpl>(::VekCreateNurbsSurfaceTools(factory, rules, surface));
  }
  VekIPGMNurbsSurfaceTools* CreateProtectedNurbsSurfaceTools(Factory factory, Rules rules,
                                                             const VekSurface* surface) override {
    return Wrap<VekIPGMNurbsSurfaceToolsImpl>(::VekCreateNurbsSurfaceTools(factory, rules, surface));
  }
  // Breaks with the usual pattern because the object comes out of a stream. Its static type here
  // is the general VekSurTo2DGlobalMapping, so there is no single implementation class that could
  // be named for Wrap. The interface is asked for at run time instead, and the result goes back
  // through the mapping reference.
  void ReadGlobalMapping(VekOzmStream& stream, Factory factory, VekIPGMSurTo2DGlobalMapping*& mapping,
                         const char* name) override {
    VekSurTo2DGlobalMapping* read;
    // Cleared before the stream is touched, so a caller's old pointer does not survive the call.
    // If the stream yields a null object the test below is skipped, and this null is what the
    // caller sees.
    mapping = nullptr;
    VekSurTo2DGlobalMapping::UnStream(stream, factory, read, name);
    // The cast is unchecked: it is right just as long as the IID asked for and the type cast to
    // name the same interface, so the two must be changed together. If QueryInterface finds no
    // such interface and returns null, the cast keeps it null and the caller gets the same answer
    // as for an empty read.
    if (read)
      mapping = static_cast<VekIPGMSurTo2DGlobalMapping*>(
          VekOzmItfProtectedServices::QueryInterface(read, IID_VekIPGMSurTo2DGlobalMapping, VekOzmItfDelete));
  }
  // Takes neither a tolerance nor a skill, unlike most methods led by a factory and rules. The two
  // curves have the same type, so their order is kept from the caller through to the global
  // function.
  VekIOzmEdgeCurveComputation* CreatePublicEdgeCurveComputation(Factory factory, Rules rules, const VekCurve* curve1,
                                                                const VekCurve* curve2) override {
    return Wrap<VekIOzmEdgeCurveComputationImpl>(::VekCreateEdgeCurveComputation(factory, rules, curve1, curve2));
  }
  VekIPGMEdgeCurveComputation* CreateProtectedEdgeCurveComputation(Factory factory, Rules rules, const VekCurve* curve1,
                                                                   const VekCurve* curve2) override {
    return Wrap<VekIPGMEdgeCurveComputationImpl>(::VekCreateEdgeCurveComputation(factory, rules, curve1, curve2));
  }
  // Tolerance comes before the flag, and the flag before skill. The first two are arithmetic types
  // that convert into each other without an error, so a call with them exchanged compiles: a
  // tolerance of 0.001 put in the flag's place would be cut to 0.
  VekIOzmInclusionPtSur* CreatePublicInclusion(Factory factory, Rules rules, const VekPoint* point,
                                               const VekSurface* surface, double tolerance, unsigned char flag,
                                               Skill skill) override {
    return Wrap<VekIOzmInclusionPtSurImpl>(
        ::VekCreateInclusion(factory, rules, point, surface, tolerance, flag, skill));
  }
  VekIOzmInclusionPtSur* CreatePublicInclusion(Factory factory, Rules rules, const VekMathPoint& point,
                                               const VekSurface* surface, double tolerance, unsigned char flag,
                                               Skill skill) override {
    return Wrap<VekIOzmInclusionPtSurImpl>(
        ::VekCreateInclusion(factory, rules, point, surface, tolerance, flag, skill));
  }
  // The public side offers one curve form, starting from a VekPoint. The Protected family has that
  // one and three more, which start from a VekMathPoint.
  VekIOzmInclusionPtCrv* CreatePublicInclusion(Factory factory, Rules rules, const VekPoint* point,
                                               const VekCurve* curve, double tolerance, Skill skill) override {
    return Wrap<VekIOzmInclusionPtCrvImpl>(::VekCreateInclusion(factory, rules, point, curve, tolerance, skill));
  }
  VekIPGMInclusionPtSur* CreateProtectedInclusion(Factory factory, Rules rules, const VekPoint* point,
                                                  const VekSurface* surface, double tolerance, unsigned char flag,
                                                  Skill skill) override {
    return Wrap<VekIPGMInclusionPtSurImpl>(
        ::VekCreateInclusion(factory, rules, point, surface, tolerance, flag, skill));
  }
  VekIPGMInclusionPtSur* CreateProtectedInclusion(Factory factory, Rules rules, const VekMathPoint& point,
                                                  const VekSurface* surface, double tolerance, unsigned char flag,
                                                  Skill skill) override {
    return Wrap<VekIPGMInclusionPtSurImpl>(
        ::VekCreateInclusion(factory, rules, point, surface, tolerance, flag, skill));
  }
  VekIPGMInclusionPtCrv* CreateProtectedInclusion(Factory factory, Rules rules, const VekPoint* point,
                                                  const VekCurve* curve, double tolerance, Skill skill) override {
    return Wrap<VekIPGMInclusionPtCrvImpl>(::VekCreateInclusion(factory, rules, point, curve, tolerance, skill));
  }
  // Takes an edge curve as well as a curve, and both are passed on in that order. The extra
  // argument sets it apart from the next two overloads, which have the same kind of point but no
  // edge curve.
  VekIPGMInclusionPtCrv* CreateProtectedInclusion(Factory factory, Rules rules, const VekMathPoint& point,
                                                  const VekEdgeCurve* edgeCurve, const VekCurve* curve,
                                                  double tolerance, Skill skill) override {
    return Wrap<VekIPGMInclusionPtCrvImpl>(
        ::VekCreateInclusion(factory, rules, point, edgeCurve, curve, tolerance, skill));
  }
  // Has no skill parameter, and neither has the overload with limits below. The call is made with
  // five arguments, so the choice of method is left to the global function rather than fixed here.
  VekIPGMInclusionPtCrv* CreateProtectedInclusion(Factory factory, Rules rules, const VekMathPoint& point,
                                                  const VekCurve* curve, double tolerance) override {
    return Wrap<VekIPGMInclusionPtCrvImpl>(::VekCreateInclusion(factory, rules, point, curve, tolerance));
  }
  // The sixth argument is a set of limits, where the overload for VekPoint has a skill in the same
  // position. The type of that argument, along with the type of the point, steers the call to the
  // right global overload.
  VekIPGMInclusionPtCrv* CreateProtectedInclusion(Factory factory, Rules rules, const VekMathPoint& point,
                                                  const VekCurve* curve, double tolerance,
                                                  const VekCrvLimits& limits) override {
    return Wrap<VekIPGMInclusionPtCrvImpl>(::VekCreateInclusion(factory, rules, point, curve, tolerance, limits));
  }
  // The operand types select the operator: two surfaces, a curve and a surface, or two curves. For
  // the mixed case the curve has to come first, since there is no overload with the surface in
  // front.
  VekIOzmIntersectionSurSur* CreatePublicIntersection(Factory factory, Rules rules, const VekSurface* surface1,
                                                      const VekSurface* surface2, Skill skill) override {
    return Wrap<VekIOzmIntersectionSurSurImpl>(::VekCreateIntersection(factory, rules, surface1, surface2, skill));
  }
  VekIOzmIntersectionCrvSur* CreatePublicIntersection(Factory factory, Rules rules, const VekCurve* curve,
                                                      const VekSurface* surface, Skill skill) override {
    return Wrap<VekIOzmIntersectionCrvSurImpl>(::VekCreateIntersection(factory, rules, curve, surface, skill));
  }
  VekIOzmIntersectionCrvCrv* CreatePublicIntersection(Factory factory, Rules rules, const VekCurve* curve1,
                                                      const VekCurve* curve2, Skill skill) override {
    return Wrap<VekIOzmIntersectionCrvCrvImpl>(::VekCreateIntersection(factory, rules, curve1, curve2, skill));
  }
  // Despite its name, the last parameter is passed on to ::CreateIntersection, so its value does
  // leave this method. The overload with rules has no such parameter and calls
  // ::VekCreateIntersection. The parameter also means that a call without rules needs five
  // arguments for two surfaces but four for the curve cases.
  VekIPGMIntersectionSurSur* CreateProtectedIntersection(Factory factory, const VekSurface* surface1,
                                                         const VekSurface* surface2, Skill skill,
                                                         unsigned char unused) override {
    return Wrap<VekIPGMIntersectionSurSurImpl>(::CreateIntersection(factory, surface1, surface2, skill, unused));
  }
  VekIPGMIntersectionCrvSur* CreateProtectedIntersection(Factory factory, const VekCurve* curve,
                                                         const VekSurface* surface, Skill skill) override {
    return Wrap<VekIPGMIntersectionCrvSurImpl>(::CreateIntersection(factory, curve, surface, skill));
  }
  VekIPGMIntersectionCrvCrv* CreateProtectedIntersection(Factory factory, const VekCurve* curve1,
                                                         const VekCurve* curve2, Skill skill) override {
    return Wrap<VekIPGMIntersectionCrvCrvImpl>(::CreateIntersection(factory, curve1, curve2, skill));
  }
  VekIPGMIntersectionSurSur* CreateProtectedIntersection(Factory factory, Rules rules, const VekSurface* surface1,
                                                         const VekSurface* surface2, Skill skill) override {
    return Wrap<VekIPGMIntersectionSurSurImpl>(::VekCreateIntersection(factory, rules, surface1, surface2, skill));
  }
  // Same global call as the public curve and surface form, with the VekIPGM wrapper. The three
  // overloads with rules match CreatePublicIntersection one for one; those without rules have no
  // public match.
  VekIPGMIntersectionCrvSur* CreateProtectedIntersection(Factory factory, Rules rules, const VekCurve* curve,
                                                         const VekSurface* surface, Skill skill) override {
    return Wrap<VekIPGMIntersectionCrvSurImpl>(::VekCreateIntersection(factory, rules, curve, surface, skill));
  }
  VekIPGMIntersectionCrvCrv* CreateProtectedIntersection(Factory factory, Rules rules, const VekCurve* curve1,
                                                         const VekCurve* curve2, Skill skill) override {
    return Wrap<VekIPGMIntersectionCrvCrvImpl>(::VekCreateIntersection(factory, rules, curve1, curve2, skill));
  }
  // The leading :: matters here, because the global function has the same name as this method.
  // Inside the class the bare name would resolve to the member, and with these four arguments that
  // is this very method, not the function that builds the operator. CreateIntersectionPlnSur and
  // CreateIntersectionTriSur without rules depend on it in the same way.
  VekIPGMIntersectionSurSur* CreateIntersectionWithInits(Factory factory, const VekSurface* surface1,
                                                         const VekSurface* surface2, Skill skill) override {
    return Wrap<VekIPGMIntersectionSurSurImpl>(::CreateIntersectionWithInits(factory, surface1, surface2, skill));
  }
  VekIPGMIntersectionSurSur* CreateIntersectionWithInits(Factory factory, Rules rules, const VekSurface* surface1,
                                                         const VekSurface* surface2, Skill skill) override {
    return Wrap<VekIPGMIntersectionSurSurImpl>(
        ::VekCreateIntersectionWithInits(factory, rules, surface1, surface2, skill));
  }
  // The plane is typed as VekPlane, so the caller has to know already that one operand is planar;
  // no test or conversion of a general surface takes place. The result still goes into the wrapper
  // used for two general surfaces, so the caller reads both kinds through the same interface.
  VekIPGMIntersectionSurSur* CreateIntersectionPlnSur(Factory factory, const VekPlane* plane, const VekSurface* surface,
                                                      Skill skill) override {
    return Wrap<VekIPGMIntersectionSurSurImpl>(::CreateIntersectionPlnSur(factory, plane, surface, skill));
  }
  VekIPGMIntersectionSurSur* CreateIntersectionPlnSur(Factory factory, Rules rules, const VekPlane* plane,
                                                      const VekSurface* surface, Skill skill) override {
    return Wrap<VekIPGMIntersectionSurSurImpl>(::VekCreateIntersectionPlnSur(factory, rules, plane, surface, skill));
  }
  // Three operands of one type are forwarded in the caller's order. The result has its own wrapper
  // class and interface, so it can't be passed where an intersection of two surfaces is expected.
  VekIPGMIntersectionTriSur* CreateIntersectionTriSur(Factory factory, const VekSurface* surface1,
                                                      const VekSurface* surface2, const VekSurface* surface3,
                                                      Skill skill) override {
    return Wrap<VekIPGMIntersectionTriSurImpl>(
        ::CreateIntersectionTriSur(factory, surface1, surface2, surface3, skill));
  }
  VekIPGMIntersectionTriSur* CreateIntersectionTriSur(Factory factory, Rules rules, const VekSurface* surface1,
                                                      const VekSurface* surface2, const VekSurface* surface3,
                                                      Skill skill) override {
    return Wrap<VekIPGMIntersectionTriSurImpl>(
        ::VekCreateIntersectionTriSur(factory, rules, surface1, surface2, surface3, skill));
  }
  // Takes the same arguments as CreateLocalAnalysis1D with rules and returns the same interface
  // type. The difference is who builds the operator: the global function here, a direct
  // constructor call there.
  VekIOzmLocalAnalysis1D* CreateLocalAnalysis(Rules rules, const VekCurve* curve, const VekCrvParam& param) override {
    return Wrap<VekIOzmLocalAnalysis1DImpl>(::VekCreateLocalAnalysis(rules, curve, param));
  }
  // The global function works on operators, so Behind first fetches the one held by the given
  // interface object. The new operator then gets a wrapper of its own. CopyPublicLocalAnalysis2D
  // has a similar aim but calls the copy constructor itself, after testing for null, while here
  // the pointer goes straight into the global function.
  VekIOzmLocalAnalysis1D* CreateLocalAnalysis(const VekIOzmLocalAnalysis1D* copied) override {
    return Wrap<VekIOzmLocalAnalysis1DImpl>(::VekCreateLocalAnalysis(Behind<VekIOzmLocalAnalysis1DImpl>(copied)));
  }
  VekIOzmLocalAnalysis2D* CreateLocalAnalysis(Rules rules, const VekSurface* surface,
                                              const VekSurParam& place) override {
    return Wrap<VekIOzmLocalAnalysis2DImpl>(::VekCreateLocalAnalysis(rules, surface, place));
  }
  VekIOzmLocalAnalysis2D* CreateLocalAnalysis(const VekIOzmLocalAnalysis2D* copied) override {
    return Wrap<VekIOzmLocalAnalysis2DImpl>(::VekCreateLocalAnalysis(Behind<VekIOzmLocalAnalysis2DImpl>(copied)));
  }
  // The direction is a pointer, so a caller can express that there is none, and it is forwarded
  // without being looked at. CreatePublicReflectCurve takes its direction by reference and leaves
  // no such option.
  VekIOzmProjectionPtCrv* CreatePublicProjection(Factory factory, Rules rules, const VekPoint* point,
                                                 const VekCurve* curve, const VekMathDirection* direction,
                                                 Skill skill) override {
    return Wrap<VekIOzmProjectionPtCrvImpl>(::VekCreateProjection(factory, rules, point, curve, direction, skill));
  }
  VekIOzmProjectionPtSur* CreatePublicProjection(Factory factory, Rules rules, const VekPoint* point,
                                                 const VekSurface* surface, const VekMathDirection* direction,
                                                 Skill skill) override {
    return Wrap<VekIOzmProjectionPtSurImpl>(::VekCreateProjection(factory, rules, point, surface, direction, skill));
  }
  // The limits alternate with the geometry: limits1 bounds the curve before it and limits2 the
  // surface before it. Their types differ, VekCrvLimits and VekSurLimits, so exchanging them is
  // caught by the compiler. Both are pointers and are passed on even when null.
  VekIOzmProjectionCrvSur* CreatePublicProjection(Factory factory, Rules rules, const VekCurve* curve,
                                                  const VekCrvLimits* limits1, const VekSurface* surface,
                                                  const VekSurLimits* limits2, const VekMathDirection* direction,
                                                  Skill skill) override {
    return Wrap<VekIOzmProjectionCrvSurImpl>(
        ::VekCreateProjection(factory, rules, curve, limits1, surface, limits2, direction, skill));
  }
  // Projects lists of curves on lists of surfaces and returns one list interface, not one object
  // for each pair. nbU and nbV are both plain ints standing side by side, so the compiler won't
  // notice if they are exchanged, and neither is checked against the length of the surface list
  // here.
  VekIPGMListOfProjectionCrvSur* CreateProtectedProjection(Factory factory, const VekListPtrVekCurve* curves,
                                                           const VekListPtrVekSurface* surfaces, int nbU, int nbV,
                                                           const VekMathDirection* direction, Skill skill) override {
    return Wrap<VekIPGMListOfProjectionCrvSurImpl>(
        ::CreateProjection(factory, curves, surfaces, nbU, nbV, direction, skill));
  }
  VekIPGMProjectionCrvSur* CreateProtectedProjection(Factory factory, const VekCurve* curve,
                                                     const VekCrvLimits* limits1, const VekSurface* surface,
                                                     const VekSurLimits* limits2, const VekMathDirection* direction,
                                                     Skill skill) override {
    return Wrap<VekIPGMProjectionCrvSurImpl>(
        ::CreateProjection(factory, curve, limits1, surface, limits2, direction, skill));
  }
  // The forms without rules call ::CreateProjection and those with rules ::VekCreateProjection,
  // the same split as for confusion and intersection. When moving a call from one form to the
  // other, the function name has to change with the arguments.
  VekIPGMProjectionPtSur* CreateProtectedProjection(Factory factory, const VekPoint* point, const VekSurface* surface,
                                                    const VekMathDirection* direction, Skill skill) override {
    return Wrap<VekIPGMProjectionPtSurImpl>(::CreateProjection(factory, point, surface, direction, skill));
  }
  VekIPGMProjectionPtCrv* CreateProtectedProjection(Factory factory, const VekPoint* point, const VekCurve* curve,
                                                    const VekMathDirection* direction, Skill skill) override {
    return Wrap<VekIPGMProjectionPtCrvImpl>(::CreateProjection(factory, point, curve, direction, skill));
  }
  VekIPGMProjectionPtCrv* CreateProtectedProjection(Factory factory, Rules rules, const VekPoint* point,
                                                    const VekCurve* curve, const VekMathDirection* direction,
                                                    Skill skill) override {
    return Wrap<VekIPGMProjectionPtCrvImpl>(::VekCreateProjection(factory, rules, point, curve, direction, skill));
  }
  VekIPGMProjectionPtSur* CreateProtectedProjection(Factory factory, Rules rules, const VekPoint* point,
                                                    const VekSurface* surface, const VekMathDirection* direction,
                                                    Skill skill) override {
    return Wrap<VekIPGMProjectionPtSurImpl>(::VekCreateProjection(factory, rules, point, surface, direction, skill));
  }
  VekIPGMProjectionCrvSur* CreateProtectedProjection(Factory factory, Rules rules, const VekCurve* curve,
                                                     const VekCrvLimits* limits1, const VekSurface* surface,
                                                     const VekSurLimits* limits2, const VekMathDirection* direction,
                                                     Skill skill) override {
    return Wrap<VekIPGMProjectionCrvSurImpl>(
        ::VekCreateProjection(factory, rules, curve, limits1, surface, limits2, direction, skill));
  }
  VekIPGMListOfProjectionCrvSur* CreateProtectedProjection(Factory factory, Rules rules,
                                                           const VekListPtrVekCurve* curves,
                                                           const VekListPtrVekSurface* surfaces, int nbU, int nbV,
                                                           const VekMathDirection* direction, Skill skill) override {
    return Wrap<VekIPGMListOfProjectionCrvSurImpl>(
        ::VekCreateProjection(factory, rules, curves, surfaces, nbU, nbV, direction, skill));
  }
  // Stands apart from the other projections of a point on a curve: the point is a VekMathPoint,
  // the limits are a required reference, and there is no skill. The direction stays a pointer and
  // moves to the last position.
  VekIPGMProjectionPtCrv* CreateProtectedProjection(Factory factory, Rules rules, const VekMathPoint& point,
                                                    const VekCurve* curve, const VekCrvLimits& limits,
                                                    const VekMathDirection* direction) override {
    return Wrap<VekIPGMProjectionPtCrvImpl>(::VekCreateProjection(factory, rules, point, curve, limits, direction));
  }
  // The angle is passed on as received, with no conversion or range check, so its unit and valid
  // range are those of the global function.
  VekIOzmReflectCurve* CreatePublicReflectCurve(Factory factory, Rules rules, const VekSurface* surface,
                                                const VekMathDirection& direction, double angle, Skill skill) override {
    return Wrap<VekIOzmReflectCurveImpl>(::VekCreateReflectCurve(factory, rules, surface, direction, angle, skill));
  }
  VekIPGMReflectCurve* CreateProtectedReflectCurve(Factory factory, Rules rules, const VekSurface* surface,
                                                   const VekMathDirection& direction, double angle,
                                                   Skill skill) override {
    return Wrap<VekIPGMReflectCurveImpl>(::VekCreateReflectCurve(factory, rules, surface, direction, angle, skill));
  }
  // Four methods build planar mappings, from two choices: interface family and presence of rules.
  // Here the form without rules exists on the public side as well, unlike for confusion,
  // intersection and projection.
  VekIPGMSurTo2DGlobalPlanarMapping* CreateProtectedPlanarMapping(Factory factory, const VekMathAxis& axis) override {
    return Wrap<VekIPGMSurTo2DGlobalPlanarMappingImpl>(::CreatePlanarMapping(factory, axis));
  }
  VekIPGMSurTo2DGlobalPlanarMapping* CreateProtectedPlanarMapping(Factory factory, Rules rules,
                                                                  const VekMathAxis& axis) override {
    return Wrap<VekIPGMSurTo2DGlobalPlanarMappingImpl>(::VekCreatePlanarMapping(factory, rules, axis));
  }
  // The limits are a required reference, so the part of the curve to be treated is stated
  // explicitly by the caller. The tolerance follows them directly and there is no skill argument.
  // The Protected twin below makes the identical call.
  VekIOzmCurveCurvilinearParameterization* CreatePublicCurveCurvilinearParameterization(Factory factory, Rules rules,
                                                                                        const VekCurve* curve,
                                                                                        const VekCrvLimits& limits,
                                                                                        double tolerance) override {
    return Wrap<VekIOzmCurveCurvilinearParameterizationImpl>(
        ::VekCreateCurveCurvilinearParameterization(factory, rules, curve, limits, tolerance));
  }
  VekIPGMCurveCurvilinearParameterization* CreateProtectedCurveCurvilinearParameterization(Factory factory, Rules rules,
                                                                                           const VekCurve* curve,
                                                                                           const VekCrvLimits& limits,
                                                                                           double tolerance) override {
    return Wrap<VekIPGMCurveCurvilinearParameterizationImpl>(
        ::VekCreateCurveCurvilinearParameterization(factory, rules, curve, limits, tolerance));
  }
  VekIOzmSurTo2DGlobalPlanarMapping* CreatePublicPlanarMapping(Factory factory, const VekMathAxis& axis) override {
    return Wrap<VekIOzmSurTo2DGlobalPlanarMappingImpl>(::CreatePlanarMapping(factory, axis));
  }
  VekIOzmSurTo2DGlobalPlanarMapping* CreatePublicPlanarMapping(Factory factory, Rules rules,
                                                               const VekMathAxis& axis) override {
    return Wrap<VekIOzmSurTo2DGlobalPlanarMappingImpl>(::VekCreatePlanarMapping(factory, rules, axis));
  }
  // The distance argument is an interface object and goes into the constructor as it is, without
  // Behind, so the operator deals with the interface itself. The tool is made with new, and Wrap
  // receives the sole pointer this method has to it.
  VekIPGMParallelConnectTool* CreateParallelConnectTool(Rules rules, VekIOzmDistanceTool* distance, VekLaw* mapping,
                                                        unsigned char planarBody) override {
    return Wrap<VekIPGMParallelConnectToolImpl>(new VekParallelConnectTool(rules, distance, mapping, planarBody));
  }
  // Delegates with no rules and planarBody set to 0. The call has four arguments, as has the
  // overload starting with an int side; nullptr can't convert to int, so that one is ruled out and
  // the overload with rules is chosen.
  VekIPGMParallelConnectTool* CreateParallelConnectTool(VekIOzmDistanceTool* distance, VekLaw* mapping) override {
    return CreateParallelConnectTool(nullptr, distance, mapping, 0);
  }
  // Here the distance is a law combined with a side, where the overload above takes a distance
  // tool. The closing 0 fills one more constructor argument that the interface does not offer, so
  // every tool made through this route has it fixed at 0.
  VekIPGMParallelConnectTool* CreateParallelConnectTool(Rules rules, int side, VekLaw* distance, VekLaw* mapping,
                                                        unsigned char allowEuclidian) override {
    return Wrap<VekIPGMParallelConnectToolImpl>(
        new VekParallelConnectTool(rules, side, distance, mapping, allowEuclidian, 0));
  }
  // Adds a null rules value and leaves the rest to the five-argument overload, so the fixed 0
  // passed to the constructor is written in one place.
  VekIPGMParallelConnectTool* CreateParallelConnectTool(int side, VekLaw* distance, VekLaw* mapping,
                                                        unsigned char allowEuclidian) override {
    return CreateParallelConnectTool(nullptr, side, distance, mapping, allowEuclidian);
  }
  // Like CreatePublicDistanceMin for a surface, with limits added between the surface and the
  // flag. The separate method name matches the separate global function, and the wrapper class is
  // the same, so a caller reads a limited and an unlimited distance through one interface.
  VekIOzmDistanceMinPtSur* CreatePublicDistanceMinLim(Factory factory, Rules rules, const VekMathPoint& point,
                                                      const VekSurface* surface, const VekSurLimits* limits,
                                                      unsigned char flag, Skill skill) override {
    return Wrap<VekIOzmDistanceMinPtSurImpl>(
        ::VekCreateDistanceMinLim(factory, rules, point, surface, limits, flag, skill));
  }
  VekIOzmDistanceMinPtSur* CreatePublicDistanceMinLim(Factory factory, Rules rules, const VekPoint* point,
                                                      const VekSurface* surface, const VekSurLimits* limits,
                                                      unsigned char flag, Skill skill) override {
    return Wrap<VekIOzmDistanceMinPtSurImpl>(
        ::VekCreateDistanceMinLim(factory, rules, point, surface, limits, flag, skill));
  }
  // The limits are a pointer, so a null can be passed and reaches the global function untouched.
  // The Public and Protected versions each exist for both styles of point and make the same global
  // calls.
  VekIPGMDistanceMinPtSur* CreateProtectedDistanceMinLim(Factory factory, Rules rules, const VekMathPoint& point,
                                                         const VekSurface* surface, const VekSurLimits* limits,
                                                         unsigned char flag, Skill skill) override {
    return Wrap<VekIPGMDistanceMinPtSurImpl>(
        ::VekCreateDistanceMinLim(factory, rules, point, surface, limits, flag, skill));
  }
  VekIPGMDistanceMinPtSur* CreateProtectedDistanceMinLim(Factory factory, Rules rules, const VekPoint* point,
                                                         const VekSurface* surface, const VekSurLimits* limits,
                                                         unsigned char flag, Skill skill) override {
    return Wrap<VekIPGMDistanceMinPtSurImpl>(
        ::VekCreateDistanceMinLim(factory, rules, point, surface, limits, flag, skill));
  }
  // Calls a static function of VekIdenticalSurSur, so no operator is created and nothing has to be
  // released afterwards. The uchar result is returned unaltered and is not reduced to 0 or 1.
  uchar FilterSurfacesToTestTested(const VekSurface* first, const VekSurface* second) override {
    return VekIdenticalSurSur::FilterSurfacesToTestTested(first, second);
  }
  // The scale methods reach static functions of VekConnectTool and need no connect tool object.
  // Writing takes just the stream, while reading gives a double back through its reference
  // parameter.
  void WriteScaleInfo(VekOzmStream& stream) override { VekConnectTool::WriteScaleInfo(stream); }
  void ReadScaleInfo(VekOzmStream& stream, double& scale) override { VekConnectTool::ReadScaleInfo(stream, scale); }
  // The type of the first argument selects the overload: a double, such as the one ReadScaleInfo
  // delivers, or a factory. Both report through the bool and hand the manager back by reference to
  // pointer. The pointer is not reset here first, so what it holds after a false result is up to
  // VekConnectTool.
  bool GetScaleManager(double recordedScale, VekGeoQBRScaleManager*& manager) override {
    return VekConnectTool::GetScaleManager(recordedScale, manager);
  }
  bool GetScaleManager(Factory factory, VekGeoQBRScaleManager*& manager) override {
    return VekConnectTool::GetScaleManager(factory, manager);
  }
  // The result is returned as the global function made it, without Wrap, because
  // VekPGMCivilTransitionInfo is itself the type callers work with.
  VekPGMCivilTransitionInfo* CreateVekCivilTransitionInfo(VekCivilTransitionType civilTransitionType,
                                                          const VekCivilCurveParam& l1, const VekCivilCurveParam& l2,
                                                          const VekCivilCurveParam& r) override {
    return ::VekCreateVekCivilTransitionInfo(civilTransitionType, l1, l2, r);
  }
  // Takes plain doubles in place of VekCivilCurveParam. Three double arguments match this overload
  // exactly, so it wins over the one above even if a conversion from double to VekCivilCurveParam
  // exists.
  VekPGMCivilTransitionInfo* CreateVekCivilTransitionInfo(VekCivilTransitionType civilTransitionType, double l1,
                                                          double l2, double r) override {
    return ::VekCreateVekCivilTransitionInfo(civilTransitionType, l1, l2, r);
  }
  // Describes the transition by one value and a type saying how to read it, instead of three
  // values. That second argument is what keeps this overload distinct, as it has three parameters
  // against four.
  VekPGMCivilTransitionInfo* CreateVekCivilTransitionInfo(VekCivilTransitionType civilTransitionType,
                                                          VekCivilTransitionInfoType civilTransitionInfoType,
                                                          double value) override {
    return ::VekCreateVekCivilTransitionInfo(civilTransitionType, civilTransitionInfoType, value);
  }

 private:
  // Copies the operator behind an interface object and wraps the copy. Implementation supplies
  // everything type-specific: Behind uses it to find the source, its nested Op is the operator
  // type to construct, and Wrap uses it for the result. An implementation class can be used here
  // if its Op has a copy constructor. The helper is static because it needs nothing from the
  // builder.
  template <class Implementation>
  static Implementation* Copy(const VekOzmVirtualItf* copied) {
    // Received as pointer to const, since the source is only read: the new operator is built from
    // it and the original stays with its own wrapper.
    const auto* const other = Behind<Implementation>(copied);
    // The typename keyword is required because Op depends on the template parameter. If Behind
    // gives null there is nothing to dereference, so VekOzmnull is called instead, and should that
    // call return, the caller gets nullptr.
    if (other) return Wrap<Implementation>(new typename Implementation::Op(*other));
    VekOzmnull();
    return nullptr;
  }
};

// An array of constant pointers to functions that take nothing and return void*. Register comes
// from the base template, since the class itself does not declare it. A further implementation is
// added as one more entry; the line below takes the bounds from the array and needs no edit.
void* (*const kEntries[])() = {&VekIPGMGeometricOpeItfBldr1Impl::Register};
// Nothing refers to this object by name: it exists for what its constructor does with the entries
// while the library's static objects are initialised. The two pointers form a half-open range, so
// with one entry the end lies one past the beginning. The array has to stay above, as its name
// must be declared before it is used.
const VekOMModule module({std::begin(kEntries), std::end(kEntries)});

}  // namespace

// Describes the interface, not the implementation: the name and the size passed below are both
// those of VekIPGMGeometricOpeItfBldr1. It is defined outside the unnamed namespace because the
// class it belongs to is declared in the header.
VekMetaClass* VekIPGMGeometricOpeItfBldr1::MetaObject() {
  // A function-local static is initialised once, on the first call, and the language makes that
  // hold when several threads arrive together. Later calls return the same pointer. The base's
  // MetaObject() is evaluated as an argument, so the base description has been obtained before
  // this one is requested.
  static VekMetaClass* const meta =
      kfr::internal::fct_RetrieveMetaObject("VekIPGMGeometricOpeItfBldr1", 1, VekBaseUnknown::MetaObject(), "VekNull",
                                            "Pelmora", sizeof(VekIPGMGeometricOpeItfBldr1));
  return meta;
}

// For hosts that look it up in the library.
extern "C" PELMORA_EXPORT VekBaseUnknown* CreateBOAVekIPGMGeometricOpeItfBldr1VekIPGMGeometricOpeItfBldr1Impl(
    VekBaseUnknown* object, VekBaseUnknown* owner) {
  // The implementation class sits in an unnamed namespace and can't be named from other source
  // files, so this function is the way in for a host that has just the library. extern "C" keeps
  // the symbol free of C++ name mangling, which is what lets it be found by its plain name. Create
  // is inherited from the base template and receives both arguments as they came.
  return VekIPGMGeometricOpeItfBldr1Impl::Create(object, owner);
}
