/*
 * Declares an abstract factory whose pure virtual functions build geometric operators, so a host
 * needs neither the constructors nor the classes behind them. The functions form overload
 * families: the static types of the arguments choose the operator, and the name chooses the
 * interface by which it comes back. Many forms take a geometry factory, a rule set, the inputs and
 * a skill in that order, but some families drop or move one of these. The class declares no data
 * of its own. Towards the end come mappings, connect tools, scale handling and civil transitions.
 */
#pragma once

#include "MathNurbsDimension.h"
#include "VekBaseUnknown.h"
#include "VekBasicTypes.h"
#include "VekCivilCurveType.h"
#include "VekInterfaceId.h"
#include "VekLists.h"

// Names alone are enough here because the functions mention these classes by pointer or reference.
// A caller still has to include the header of a result before using or deleting it: deleting
// through an incomplete type is undefined behaviour and can skip the destructor.
// VekCivilTransitionType and the other types passed by value are not declared here, so they have
// to come from the includes above.
class VekCivilCurveParam;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekEdgeCurve;
class VekGeoFactory;
class VekGeoQBRScaleManager;
class VekIOzmConfusionPtOnCrvPtOnCrv;
class VekIOzmConfusionPtOnSurPtOnSur;
class VekIOzmConvertCurveToCanonic;
class VekIOzmCurveCurvilinearParameterization;
class VekIOzmDistanceMinCrvCrv;
class VekIOzmDistanceMinPtCrv;
class VekIOzmDistanceMinPtSur;
class VekIOzmDistanceTool;
class VekIOzmDynMassProperties1D;
class VekIOzmEdgeCurveComputation;
class VekIOzmInclusionPtCrv;
class VekIOzmInclusionPtSur;
class VekIOzmIntersectionCrvCrv;
class VekIOzmIntersectionCrvSur;
class VekIOzmIntersectionSurSur;
class VekIOzmLocalAnalysis1D;
class VekIOzmLocalAnalysis2D;
class VekIOzmMathNurbsCurveTools;
class VekIOzmMathNurbsSurfaceTools;
class VekIOzmNurbsCurveTools;
class VekIOzmNurbsSurfaceTools;
class VekIOzmProjectionCrvSur;
class VekIOzmProjectionPtCrv;
class VekIOzmProjectionPtSur;
class VekIOzmReflectCurve;
class VekIOzmSurTo2DGlobalPlanarMapping;
class VekIPGMConfusionPtOnCrvPtOnCrv;
class VekIPGMConfusionPtOnSurPtOnSur;
class VekIPGMConvertCurveToCanonic;
class VekIPGMCurveCurvilinearParameterization;
class VekIPGMDistanceMinCrvCrv;
class VekIPGMDistanceMinPtCrv;
class VekIPGMDistanceMinPtSur;
class VekIPGMDynMassProperties1D;
class VekIPGMEdgeCurveComputation;
class VekIPGMInclusionPtCrv;
class VekIPGMInclusionPtSur;
class VekIPGMIntersectionCrvCrv;
class VekIPGMIntersectionCrvSur;
class VekIPGMIntersectionSurSur;
class VekIPGMIntersectionTriSur;
class VekIPGMListOfProjectionCrvSur;
class VekIPGMLocalAnalysis2D;
class VekIPGMNurbsCurveTools;
class VekIPGMNurbsSurfaceTools;
class VekIPGMParallelConnectTool;
class VekIPGMProjectionCrvSur;
class VekIPGMProjectionPtCrv;
class VekIPGMProjectionPtSur;
class VekIPGMReflectCurve;
class VekIPGMSurTo2DGlobalMapping;
class VekIPGMSurTo2DGlobalPlanarMapping;
class VekKnotVector;
class VekLaw;
class VekMathAxis;
class VekMathDirection;
class VekMathGridOfPoints;
class VekMathNurbsMultiForm;
class VekMathPoint;
class VekMathSetOfPoints;
class VekOzmStream;
class VekPGMCivilTransitionInfo;
class VekPlane;
class VekPoint;
class VekPointOnCurve;
class VekPointOnEdgeCurve;
class VekPointOnSurface;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurParam;
class VekSurface;

// Creates operators for hosts that use interfaces only. This builder has the operators that compare, measure, project
// and intersect points, curves and surfaces.
//
//   auto* builder = static_cast<VekIPGMGeometricOpeItfBldr1*>(
//       VekCreateInstance("VekOzmObjectBuilder", "VekIPGMGeometricOpeItfBldr1"));
//   ...
//   builder->Release();
//
// Each function calls the library function after which it is named; see there. "Public" in the name stands for a result
// of type VekIOzm..., "Protected" for the VekIPGM... of the same operator. The caller owns the results: release
// interfaces, delete everything else. A result is null when the function called returns null.
class PELMORA_EXPORT VekIPGMGeometricOpeItfBldr1 : public VekBaseUnknown {
 public:
  // Static, so it needs no instance and takes no slot among the virtual functions below. Their
  // declaration order sets the layout of the table through which a compiled host calls them.
  // Inserting, removing or moving one, or adding an overload inside a family, breaks hosts that
  // are not rebuilt with this header.
  static VekMetaClass* MetaObject();

  using Factory = VekGeoFactory*;
  using Rules = VekSoftwareConfiguration*;  // null: the oldest
  using Skill = VekSkillValue;

  // Four separate results come back through references to pointers. Start with pointers that own
  // nothing, since a result stored over an owned one would leak it, and look at the returned bool
  // before using them.
  virtual bool ConcatenateNurbsSurfaces(const VekListPtrVekSurface* surfaces, int nU, int nV,
                                        VekMathGridOfPoints*& points, double*& weights, VekKnotVector*& knotsU,
                                        VekKnotVector*& knotsV) = 0;
  // The points, weights and knots have the types that CreateMathNurbsCurveTools takes, so the
  // joined form can be passed on to it. That call takes them by const reference or pointer, so the
  // three results still have to be freed by the caller.
  virtual bool ConcatenateNurbsCurves(const VekListPtrVekCurve* curves, VekMathSetOfPoints*& points, double*& weights,
                                      VekKnotVector*& knots) = 0;
  // Six overloads cover three ways to give the piece of curve: an edge curve with two points on
  // it, a curve with its limits, or arrays with a count. The first three take Rules and the last
  // three do not; their other arguments match one to one.
  virtual VekIPGMConvertCurveToCanonic* CreateProtectedConvertCurveToCanonic(Factory, Rules, const VekEdgeCurve*,
                                                                             const VekPointOnEdgeCurve*,
                                                                             const VekPointOnEdgeCurve*,
                                                                             const VekSurface*, Skill) = 0;
  virtual VekIPGMConvertCurveToCanonic* CreateProtectedConvertCurveToCanonic(Factory, Rules, const VekCurve*,
                                                                             const VekCrvLimits&, const VekSurface*,
                                                                             Skill) = 0;
  // The three arrays run in parallel, so each needs count elements: with count 3, entries 0 to 2
  // of the curves and of both parameter arrays belong together. The types carry no length, so a
  // count larger than the shortest array reads past its end.
  virtual VekIPGMConvertCurveToCanonic* CreateProtectedConvertCurveToCanonic(Factory, Rules, int count,
                                                                             const VekCurve* const*, const VekCrvParam*,
                                                                             const VekCrvParam*, const VekSurface*,
                                                                             Skill) = 0;
  virtual VekIPGMConvertCurveToCanonic* CreateProtectedConvertCurveToCanonic(Factory, const VekEdgeCurve*,
                                                                             const VekPointOnEdgeCurve*,
                                                                             const VekPointOnEdgeCurve*,
                                                                             const VekSurface*, Skill) = 0;
  virtual VekIPGMConvertCurveToCanonic* CreateProtectedConvertCurveToCanonic(Factory, const VekCurve*,
                                                                             const VekCrvLimits&, const VekSurface*,
                                                                             Skill) = 0;
  virtual VekIPGMConvertCurveToCanonic* CreateProtectedConvertCurveToCanonic(Factory, int count, const VekCurve* const*,
                                                                             const VekCrvParam*, const VekCrvParam*,
                                                                             const VekSurface*, Skill) = 0;
  // The result type follows the inputs: points or parameters on a surface give the surface
  // operator, points on a curve the curve operator. The public family stops at these three forms.
  // Parameters on a curve and points on an edge curve are accepted by CreateProtectedConfusion.
  virtual VekIOzmConfusionPtOnSurPtOnSur* CreatePublicConfusion(Factory, Rules, const VekPointOnSurface*,
                                                                const VekPointOnSurface*, double tolerance, Skill) = 0;
  virtual VekIOzmConfusionPtOnSurPtOnSur* CreatePublicConfusion(Factory, Rules, const VekSurParam&, const VekSurParam&,
                                                                const VekSurface*, double tolerance, Skill) = 0;
  virtual VekIOzmConfusionPtOnCrvPtOnCrv* CreatePublicConfusion(Factory, Rules, const VekPointOnCurve*,
                                                                const VekPointOnCurve*, double tolerance, Skill) = 0;
  // The three forms without Rules exist for curves only. The surface forms further down require
  // that argument, so code that handles both kinds under one rule set should use the overloads
  // with Rules throughout.
  virtual VekIPGMConfusionPtOnCrvPtOnCrv* CreateProtectedConfusion(Factory, const VekCrvParam&, const VekCrvParam&,
                                                                   const VekCurve*, double tolerance, Skill) = 0;
  virtual VekIPGMConfusionPtOnCrvPtOnCrv* CreateProtectedConfusion(Factory, const VekPointOnEdgeCurve*,
                                                                   const VekPointOnEdgeCurve*, const VekCurve*,
                                                                   double tolerance, Skill) = 0;
  virtual VekIPGMConfusionPtOnCrvPtOnCrv* CreateProtectedConfusion(Factory, const VekPointOnCurve*,
                                                                   const VekPointOnCurve*, double tolerance, Skill) = 0;
  // A plain nullptr for Rules still resolves as long as the two points keep their own types. If
  // the points are bare nullptr too, several forms with six arguments fit equally and the call
  // does not compile.
  virtual VekIPGMConfusionPtOnSurPtOnSur* CreateProtectedConfusion(Factory, Rules, const VekPointOnSurface*,
                                                                   const VekPointOnSurface*, double tolerance,
                                                                   Skill) = 0;
  virtual VekIPGMConfusionPtOnSurPtOnSur* CreateProtectedConfusion(Factory, Rules, const VekSurParam&,
                                                                   const VekSurParam&, const VekSurface*,
                                                                   double tolerance, Skill) = 0;
  virtual VekIPGMConfusionPtOnCrvPtOnCrv* CreateProtectedConfusion(Factory, Rules, const VekPointOnCurve*,
                                                                   const VekPointOnCurve*, double tolerance, Skill) = 0;
  virtual VekIPGMConfusionPtOnCrvPtOnCrv* CreateProtectedConfusion(Factory, Rules, const VekPointOnEdgeCurve*,
                                                                   const VekPointOnEdgeCurve*, const VekCurve*,
                                                                   double tolerance, Skill) = 0;
  virtual VekIPGMConfusionPtOnCrvPtOnCrv* CreateProtectedConfusion(Factory, Rules, const VekCrvParam&,
                                                                   const VekCrvParam&, const VekCurve*,
                                                                   double tolerance, Skill) = 0;
  // Takes the same inputs as the three protected forms with Rules, so switching between the
  // families changes the type of the result and not the arguments. There is no public form without
  // Rules; a caller that has no configuration passes null.
  virtual VekIOzmConvertCurveToCanonic* CreatePublicConvertCurveToCanonic(Factory, Rules, const VekEdgeCurve*,
                                                                          const VekPointOnEdgeCurve*,
                                                                          const VekPointOnEdgeCurve*, const VekSurface*,
                                                                          Skill) = 0;
  virtual VekIOzmConvertCurveToCanonic* CreatePublicConvertCurveToCanonic(Factory, Rules, const VekCurve*,
                                                                          const VekCrvLimits&, const VekSurface*,
                                                                          Skill) = 0;
  virtual VekIOzmConvertCurveToCanonic* CreatePublicConvertCurveToCanonic(Factory, Rules, int count,
                                                                          const VekCurve* const*, const VekCrvParam*,
                                                                          const VekCrvParam*, const VekSurface*,
                                                                          Skill) = 0;
  // The type of the second geometry argument picks the operator: a surface gives the point-surface
  // one, a curve or a multi-form the point-curve one. The surface forms have a flag before the
  // skill, so they need six arguments where the curve forms need five.
  virtual VekIOzmDistanceMinPtSur* CreatePublicDistanceMin(Factory, Rules, const VekPoint*, const VekSurface*,
                                                           unsigned char flag, Skill) = 0;
  virtual VekIOzmDistanceMinPtSur* CreatePublicDistanceMin(Factory, Rules, const VekMathPoint&, const VekSurface*,
                                                           unsigned char flag, Skill) = 0;
  virtual VekIOzmDistanceMinPtCrv* CreatePublicDistanceMin(Factory, Rules, const VekPoint*, const VekCurve*, Skill) = 0;
  virtual VekIOzmDistanceMinPtCrv* CreatePublicDistanceMin(Factory, Rules, const VekMathPoint&, const VekCurve*,
                                                           Skill) = 0;
  // The multi-form is a pointer to non-const, unlike the curves and surfaces around it, so a const
  // one does not fit. After a VekMathPoint, a bare nullptr would match this form and the VekCurve
  // form equally; give the pointer its type.
  virtual VekIOzmDistanceMinPtCrv* CreatePublicDistanceMin(Factory, Rules, const VekMathPoint&, VekMathNurbsMultiForm*,
                                                           Skill) = 0;
  virtual VekIOzmDistanceMinCrvCrv* CreatePublicDistanceMin(Factory, Rules, const VekCurve*, const VekCurve*,
                                                            Skill) = 0;
  // The six protected forms repeat the six public ones argument by argument, so both families can
  // share the code that prepares a call.
  virtual VekIPGMDistanceMinPtSur* CreateProtectedDistanceMin(Factory, Rules, const VekPoint*, const VekSurface*,
                                                              unsigned char flag, Skill) = 0;
  virtual VekIPGMDistanceMinPtSur* CreateProtectedDistanceMin(Factory, Rules, const VekMathPoint&, const VekSurface*,
                                                              unsigned char flag, Skill) = 0;
  virtual VekIPGMDistanceMinPtCrv* CreateProtectedDistanceMin(Factory, Rules, const VekPoint*, const VekCurve*,
                                                              Skill) = 0;
  virtual VekIPGMDistanceMinPtCrv* CreateProtectedDistanceMin(Factory, Rules, const VekMathPoint&, const VekCurve*,
                                                              Skill) = 0;
  virtual VekIPGMDistanceMinPtCrv* CreateProtectedDistanceMin(Factory, Rules, const VekMathPoint&,
                                                              VekMathNurbsMultiForm*, Skill) = 0;
  virtual VekIPGMDistanceMinCrvCrv* CreateProtectedDistanceMin(Factory, Rules, const VekCurve*, const VekCurve*,
                                                               Skill) = 0;
  // Mass properties need no Factory, and Rules come last instead of second. The form without Rules
  // exists for the protected interface only.
  virtual VekIOzmDynMassProperties1D* DynCreatePublicMassProperties1D(const VekCurve*, Rules) = 0;
  virtual VekIPGMDynMassProperties1D* DynCreateProtectedMassProperties1D(const VekCurve*, Rules) = 0;
  virtual VekIPGMDynMassProperties1D* DynCreateProtectedMassProperties1D(const VekCurve*) = 0;
  // Tests one place on each surface and returns a plain int instead of an operator, so there is
  // nothing to release. The parameters follow the order of the surfaces: whoever swaps the
  // surfaces must swap onFirst and onSecond too, and the compiler will not notice if that is
  // forgotten.
  virtual int IntersectionIsNull(const VekSurface* first, const VekSurface* second, const VekSurParam& onFirst,
                                 const VekSurParam& onSecond, Rules) = 0;
  virtual int IntersectionIsNull(const VekSurface* first, const VekSurface* second, const VekSurParam& onFirst,
                                 const VekSurParam& onSecond) = 0;
  // The name lacks the word Public, but the result is the VekIOzm interface, and this builder has
  // no protected form for one dimension. Where Rules are given they come first, before the curve.
  virtual VekIOzmLocalAnalysis1D* CreateLocalAnalysis1D(const VekCurve* curve, const VekCrvParam& param) = 0;
  virtual VekIOzmLocalAnalysis1D* CreateLocalAnalysis1D(Rules, const VekCurve* curve, const VekCrvParam& param) = 0;
  // Makes a second operator from an existing one. The source is const and stays with the caller,
  // so both have to be released. A copy keeps to its family: a public analysis gives a public one,
  // and the protected copy function further down needs a protected source.
  virtual VekIOzmLocalAnalysis2D* CopyPublicLocalAnalysis2D(const VekIOzmLocalAnalysis2D* copied) = 0;
  virtual VekIOzmLocalAnalysis2D* CreatePublicLocalAnalysis2D(const VekSurface* surface, const VekSurParam& param) = 0;
  virtual VekIOzmLocalAnalysis2D* CreatePublicLocalAnalysis2D(Rules, const VekSurface* surface,
                                                              const VekSurParam& param) = 0;
  virtual VekIPGMLocalAnalysis2D* CopyProtectedLocalAnalysis2D(const VekIPGMLocalAnalysis2D* copied) = 0;
  virtual VekIPGMLocalAnalysis2D* CreateProtectedLocalAnalysis2D(const VekSurface* surface,
                                                                 const VekSurParam& place) = 0;
  virtual VekIPGMLocalAnalysis2D* CreateProtectedLocalAnalysis2D(Rules, const VekSurface* surface,
                                                                 const VekSurParam& place) = 0;
  // Works from raw NURBS data instead of a VekCurve, and so takes neither Factory nor Rules. A
  // rational form has one weight per control point, and the bare pointer carries no length, so the
  // array must be as long as the point set.
  virtual VekIOzmMathNurbsCurveTools* CreateMathNurbsCurveTools(const VekKnotVector&, int isRational,
                                                                const VekMathSetOfPoints&, MathNurbsDimension dimension,
                                                                const double* weights) = 0;
  // Both knot vectors have the same type, so exchanging the two directions compiles and describes
  // another surface. A rational surface with a grid of 4 by 3 points needs 12 weights. Unlike the
  // curve form, this one has no dimension argument.
  virtual VekIOzmMathNurbsSurfaceTools* CreateMathNurbsSurfaceTools(const VekKnotVector&, const VekKnotVector&,
                                                                    int isRational, const VekMathGridOfPoints&,
                                                                    const double* weights) = 0;
  // These four start from existing geometry and take the Factory and Rules that the two raw-data
  // forms above do without. They have no skill argument.
  virtual VekIOzmNurbsCurveTools* CreatePublicNurbsCurveTools(Factory, Rules, const VekCurve*) = 0;
  virtual VekIPGMNurbsCurveTools* CreateProtectedNurbsCurveTools(Factory, Rules, const VekCurve*) = 0;
  virtual VekIOzmNurbsSurfaceTools* CreatePublicNurbsSurfaceTools(Factory, Rules, const VekSurface*) = 0;
  virtual VekIPGMNurbsSurfaceTools* CreateProtectedNurbsSurfaceTools(Factory, Rules, const VekSurface*) = 0;
  // Gives back the base mapping interface, so the caller can use CreateLocalMapping directly but
  // has to query for the planar or composition interface by its id. The function itself returns
  // nothing: set the pointer to null first and test it afterwards.
  virtual void ReadGlobalMapping(VekOzmStream& stream, Factory, VekIPGMSurTo2DGlobalMapping*& mapping,
                                 const char* name) = 0;
  // Both inputs have the same type, so the compiler cannot detect an exchange of the two curves.
  // There is no tolerance and no skill to pass.
  virtual VekIOzmEdgeCurveComputation* CreatePublicEdgeCurveComputation(Factory, Rules, const VekCurve*,
                                                                        const VekCurve*) = 0;
  virtual VekIPGMEdgeCurveComputation* CreateProtectedEdgeCurveComputation(Factory, Rules, const VekCurve*,
                                                                           const VekCurve*) = 0;
  // In the public family the test on a curve takes a VekPoint. A caller with bare coordinates in a
  // VekMathPoint and a curve has to use CreateProtectedInclusion or make a VekPoint first.
  virtual VekIOzmInclusionPtSur* CreatePublicInclusion(Factory, Rules, const VekPoint*, const VekSurface*,
                                                       double tolerance, unsigned char flag, Skill) = 0;
  virtual VekIOzmInclusionPtSur* CreatePublicInclusion(Factory, Rules, const VekMathPoint&, const VekSurface*,
                                                       double tolerance, unsigned char flag, Skill) = 0;
  virtual VekIOzmInclusionPtCrv* CreatePublicInclusion(Factory, Rules, const VekPoint*, const VekCurve*,
                                                       double tolerance, Skill) = 0;
  virtual VekIPGMInclusionPtSur* CreateProtectedInclusion(Factory, Rules, const VekPoint*, const VekSurface*,
                                                          double tolerance, unsigned char flag, Skill) = 0;
  virtual VekIPGMInclusionPtSur* CreateProtectedInclusion(Factory, Rules, const VekMathPoint&, const VekSurface*,
                                                          double tolerance, unsigned char flag, Skill) = 0;
  virtual VekIPGMInclusionPtCrv* CreateProtectedInclusion(Factory, Rules, const VekPoint*, const VekCurve*,
                                                          double tolerance, Skill) = 0;
  // With a VekMathPoint and a skill, the curve has to come with an edge curve. The two forms below
  // leave the edge curve out but have no skill argument, and the last one takes limits on the
  // curve after the tolerance.
  virtual VekIPGMInclusionPtCrv* CreateProtectedInclusion(Factory, Rules, const VekMathPoint&, const VekEdgeCurve*,
                                                          const VekCurve*, double tolerance, Skill) = 0;
  virtual VekIPGMInclusionPtCrv* CreateProtectedInclusion(Factory, Rules, const VekMathPoint&, const VekCurve*,
                                                          double tolerance) = 0;
  virtual VekIPGMInclusionPtCrv* CreateProtectedInclusion(Factory, Rules, const VekMathPoint&, const VekCurve*,
                                                          double tolerance, const VekCrvLimits&) = 0;
  // A mixed pair is accepted in one order: curve first, surface second. The result type changes
  // with the pair, so the variable that receives it has to change along with the inputs.
  virtual VekIOzmIntersectionSurSur* CreatePublicIntersection(Factory, Rules, const VekSurface*, const VekSurface*,
                                                              Skill) = 0;
  virtual VekIOzmIntersectionCrvSur* CreatePublicIntersection(Factory, Rules, const VekCurve*, const VekSurface*,
                                                              Skill) = 0;
  virtual VekIOzmIntersectionCrvCrv* CreatePublicIntersection(Factory, Rules, const VekCurve*, const VekCurve*,
                                                              Skill) = 0;
  // Has five arguments, like the surface form with Rules, because of the spare byte at the end.
  // Without that byte no overload fits two surfaces. A call with nullptr, two surfaces and a skill
  // after the Factory picks the Rules form, since a surface pointer cannot stand in the skill's
  // place here.
  virtual VekIPGMIntersectionSurSur* CreateProtectedIntersection(Factory, const VekSurface*, const VekSurface*, Skill,
                                                                 unsigned char unused) = 0;
  virtual VekIPGMIntersectionCrvSur* CreateProtectedIntersection(Factory, const VekCurve*, const VekSurface*,
                                                                 Skill) = 0;
  virtual VekIPGMIntersectionCrvCrv* CreateProtectedIntersection(Factory, const VekCurve*, const VekCurve*, Skill) = 0;
  virtual VekIPGMIntersectionSurSur* CreateProtectedIntersection(Factory, Rules, const VekSurface*, const VekSurface*,
                                                                 Skill) = 0;
  virtual VekIPGMIntersectionCrvSur* CreateProtectedIntersection(Factory, Rules, const VekCurve*, const VekSurface*,
                                                                 Skill) = 0;
  virtual VekIPGMIntersectionCrvCrv* CreateProtectedIntersection(Factory, Rules, const VekCurve*, const VekCurve*,
                                                                 Skill) = 0;
  // Returns the same interface as CreateProtectedIntersection does for two surfaces, so the type
  // of a pointer does not tell which of the two functions made it. Keep track of that where it
  // matters.
  virtual VekIPGMIntersectionSurSur* CreateIntersectionWithInits(Factory, const VekSurface*, const VekSurface*,
                                                                 Skill) = 0;
  virtual VekIPGMIntersectionSurSur* CreateIntersectionWithInits(Factory, Rules, const VekSurface*, const VekSurface*,
                                                                 Skill) = 0;
  // The plane comes first and must be typed as VekPlane; a VekSurface pointer does not fit there
  // without a cast. The result is the general surface-surface interface.
  virtual VekIPGMIntersectionSurSur* CreateIntersectionPlnSur(Factory, const VekPlane*, const VekSurface*, Skill) = 0;
  virtual VekIPGMIntersectionSurSur* CreateIntersectionPlnSur(Factory, Rules, const VekPlane*, const VekSurface*,
                                                              Skill) = 0;
  // The three surfaces share one type, so their order is up to the caller. The result has an
  // interface of its own and cannot be used where a surface-surface intersection is expected.
  virtual VekIPGMIntersectionTriSur* CreateIntersectionTriSur(Factory, const VekSurface*, const VekSurface*,
                                                              const VekSurface*, Skill) = 0;
  virtual VekIPGMIntersectionTriSur* CreateIntersectionTriSur(Factory, Rules, const VekSurface*, const VekSurface*,
                                                              const VekSurface*, Skill) = 0;
  // One name serves both dimensions: a curve or a surface after Rules decides between 1D and 2D.
  // Unlike the functions whose names end in 1D and 2D, this one has no creating form without
  // Rules. The copying forms take a single pointer, so a bare nullptr is ambiguous between them.
  virtual VekIOzmLocalAnalysis1D* CreateLocalAnalysis(Rules, const VekCurve*, const VekCrvParam&) = 0;
  virtual VekIOzmLocalAnalysis1D* CreateLocalAnalysis(const VekIOzmLocalAnalysis1D* copied) = 0;
  virtual VekIOzmLocalAnalysis2D* CreateLocalAnalysis(Rules, const VekSurface*, const VekSurParam&) = 0;
  virtual VekIOzmLocalAnalysis2D* CreateLocalAnalysis(const VekIOzmLocalAnalysis2D* copied) = 0;
  // The direction is passed by pointer, just before the skill. The curve-on-surface form also
  // takes limits by pointer, each right after the geometry it belongs to: curve, curve limits,
  // surface, surface limits.
  virtual VekIOzmProjectionPtCrv* CreatePublicProjection(Factory, Rules, const VekPoint*, const VekCurve*,
                                                         const VekMathDirection*, Skill) = 0;
  virtual VekIOzmProjectionPtSur* CreatePublicProjection(Factory, Rules, const VekPoint*, const VekSurface*,
                                                         const VekMathDirection*, Skill) = 0;
  virtual VekIOzmProjectionCrvSur* CreatePublicProjection(Factory, Rules, const VekCurve*, const VekCrvLimits*,
                                                          const VekSurface*, const VekSurLimits*,
                                                          const VekMathDirection*, Skill) = 0;
  // Takes whole lists and returns an interface of its own, not the one for a single curve. This
  // form and the single-curve form below both have seven arguments, and the list types tell them
  // apart. nbU and nbV are plain ints side by side, so exchanging them goes unnoticed.
  virtual VekIPGMListOfProjectionCrvSur* CreateProtectedProjection(Factory, const VekListPtrVekCurve*,
                                                                   const VekListPtrVekSurface*, int nbU, int nbV,
                                                                   const VekMathDirection*, Skill) = 0;
  virtual VekIPGMProjectionCrvSur* CreateProtectedProjection(Factory, const VekCurve*, const VekCrvLimits*,
                                                             const VekSurface*, const VekSurLimits*,
                                                             const VekMathDirection*, Skill) = 0;
  virtual VekIPGMProjectionPtSur* CreateProtectedProjection(Factory, const VekPoint*, const VekSurface*,
                                                            const VekMathDirection*, Skill) = 0;
  virtual VekIPGMProjectionPtCrv* CreateProtectedProjection(Factory, const VekPoint*, const VekCurve*,
                                                            const VekMathDirection*, Skill) = 0;
  virtual VekIPGMProjectionPtCrv* CreateProtectedProjection(Factory, Rules, const VekPoint*, const VekCurve*,
                                                            const VekMathDirection*, Skill) = 0;
  virtual VekIPGMProjectionPtSur* CreateProtectedProjection(Factory, Rules, const VekPoint*, const VekSurface*,
                                                            const VekMathDirection*, Skill) = 0;
  virtual VekIPGMProjectionCrvSur* CreateProtectedProjection(Factory, Rules, const VekCurve*, const VekCrvLimits*,
                                                             const VekSurface*, const VekSurLimits*,
                                                             const VekMathDirection*, Skill) = 0;
  virtual VekIPGMListOfProjectionCrvSur* CreateProtectedProjection(Factory, Rules, const VekListPtrVekCurve*,
                                                                   const VekListPtrVekSurface*, int nbU, int nbV,
                                                                   const VekMathDirection*, Skill) = 0;
  // Differs from the other protected projections: the point is a VekMathPoint, the limits are a
  // reference and thus required, and no skill follows the direction.
  virtual VekIPGMProjectionPtCrv* CreateProtectedProjection(Factory, Rules, const VekMathPoint&, const VekCurve*,
                                                            const VekCrvLimits&, const VekMathDirection*) = 0;
  // The direction is a reference here, so it cannot be left out as a pointer could. The public and
  // the protected form take the same arguments in the same order.
  virtual VekIOzmReflectCurve* CreatePublicReflectCurve(Factory, Rules, const VekSurface*, const VekMathDirection&,
                                                        double angle, Skill) = 0;
  virtual VekIPGMReflectCurve* CreateProtectedReflectCurve(Factory, Rules, const VekSurface*, const VekMathDirection&,
                                                           double angle, Skill) = 0;
  // Start of the mapping chain: CreateLocalMapping of this result gives a VekIPGMSurTo2DMapping
  // for one surface and its limits, and Eval and InvEval of that object convert the coordinates.
  // The local mapping has a reference of its own, to be released apart from this result.
  virtual VekIPGMSurTo2DGlobalPlanarMapping* CreateProtectedPlanarMapping(Factory, const VekMathAxis& axis) = 0;
  virtual VekIPGMSurTo2DGlobalPlanarMapping* CreateProtectedPlanarMapping(Factory, Rules, const VekMathAxis& axis) = 0;
  // The limits are required, and a tolerance stands where other families have the skill. The
  // protected form takes the same arguments.
  virtual VekIOzmCurveCurvilinearParameterization* CreatePublicCurveCurvilinearParameterization(Factory, Rules,
                                                                                                const VekCurve*,
                                                                                                const VekCrvLimits&,
                                                                                                double tolerance) = 0;
  virtual VekIPGMCurveCurvilinearParameterization* CreateProtectedCurveCurvilinearParameterization(
      Factory, Rules, const VekCurve*, const VekCrvLimits&, double tolerance) = 0;
  virtual VekIOzmSurTo2DGlobalPlanarMapping* CreatePublicPlanarMapping(Factory, const VekMathAxis& axis) = 0;
  virtual VekIOzmSurTo2DGlobalPlanarMapping* CreatePublicPlanarMapping(Factory, Rules, const VekMathAxis& axis) = 0;
  // The byte at the end stands for planarBody here but for allowEuclidian in the forms that take a
  // side, so do not carry its value over when changing from one kind of call to the other. The
  // shorter form below has neither Rules nor this byte.
  virtual VekIPGMParallelConnectTool* CreateParallelConnectTool(Rules, VekIOzmDistanceTool* distance, VekLaw* mapping,
                                                                unsigned char planarBody) = 0;
  virtual VekIPGMParallelConnectTool* CreateParallelConnectTool(VekIOzmDistanceTool* distance, VekLaw* mapping) = 0;
  // Describes the distance by a side and a law instead of a distance tool. Both laws have the same
  // type, so exchanging distance and mapping compiles unnoticed. The side can be changed later
  // through SetSide of the tool.
  virtual VekIPGMParallelConnectTool* CreateParallelConnectTool(Rules, int side, VekLaw* distance, VekLaw* mapping,
                                                                unsigned char allowEuclidian) = 0;
  virtual VekIPGMParallelConnectTool* CreateParallelConnectTool(int side, VekLaw* distance, VekLaw* mapping,
                                                                unsigned char allowEuclidian) = 0;
  // Adds surface limits between the surface and the flag of the CreatePublicDistanceMin forms.
  // This builder has such forms for surfaces only, not for curves or multi-forms.
  virtual VekIOzmDistanceMinPtSur* CreatePublicDistanceMinLim(Factory, Rules, const VekMathPoint&, const VekSurface*,
                                                              const VekSurLimits*, unsigned char flag, Skill) = 0;
  virtual VekIOzmDistanceMinPtSur* CreatePublicDistanceMinLim(Factory, Rules, const VekPoint*, const VekSurface*,
                                                              const VekSurLimits*, unsigned char flag, Skill) = 0;
  virtual VekIPGMDistanceMinPtSur* CreateProtectedDistanceMinLim(Factory, Rules, const VekMathPoint&, const VekSurface*,
                                                                 const VekSurLimits*, unsigned char flag, Skill) = 0;
  virtual VekIPGMDistanceMinPtSur* CreateProtectedDistanceMinLim(Factory, Rules, const VekPoint*, const VekSurface*,
                                                                 const VekSurLimits*, unsigned char flag, Skill) = 0;
  // Takes neither Factory nor Rules and returns a byte, so nothing has to be released.
  virtual uchar FilterSurfacesToTestTested(const VekSurface* first, const VekSurface* second) = 0;
  // ReadScaleInfo is the reading side. It has to be called at the same place in the stream as this
  // function was, or whatever follows is read from the wrong position.
  virtual void WriteScaleInfo(VekOzmStream& stream) = 0;
  // The scale leaves through the reference and can then be given to GetScaleManager as
  // recordedScale. Since the function returns nothing, give the variable a known value before the
  // call.
  virtual void ReadScaleInfo(VekOzmStream& stream, double& scale) = 0;
  // A literal 0 as first argument is ambiguous, because it converts equally well to a double and
  // to a null Factory. Write 0.0 for a scale or nullptr for the factory. A manager passed on to
  // SetScaleManager of a connect tool belongs to that tool afterwards.
  virtual bool GetScaleManager(double recordedScale, VekGeoQBRScaleManager*& manager) = 0;
  virtual bool GetScaleManager(Factory, VekGeoQBRScaleManager*& manager) = 0;
  // The result type has neither of the two interface prefixes, so look at its class before
  // choosing how to free it. The three values keep the order l1, l2, r in this form and in the one
  // with doubles.
  virtual VekPGMCivilTransitionInfo* CreateVekCivilTransitionInfo(VekCivilTransitionType, const VekCivilCurveParam& l1,
                                                                  const VekCivilCurveParam& l2,
                                                                  const VekCivilCurveParam& r) = 0;
  virtual VekPGMCivilTransitionInfo* CreateVekCivilTransitionInfo(VekCivilTransitionType, double l1, double l2,
                                                                  double r) = 0;
  // Takes a single value, with VekCivilTransitionInfoType telling which quantity it is. The type
  // and the value must therefore be changed together.
  virtual VekPGMCivilTransitionInfo* CreateVekCivilTransitionInfo(VekCivilTransitionType, VekCivilTransitionInfoType,
                                                                  double value) = 0;
};

// The id is computed at compile time from the text and not from the class, so renaming the class
// alone leaves it as it was. Changing the text gives an id that hosts built earlier do not ask
// for. The same name is also passed as text to VekCreateInstance.
inline constexpr GUID IID_VekIPGMGeometricOpeItfBldr1 = VekMakeInterfaceId("VekIPGMGeometricOpeItfBldr1");
