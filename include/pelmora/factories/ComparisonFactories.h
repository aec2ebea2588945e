/*
 * Declares the functions that build comparison operators for points, curves, surfaces and edges,
 * and for the measures that go with them. A function name often covers several cases: the argument
 * types pick the overload, and with it the class of the returned operator. In this header the
 * names that begin with VekCreate take a configuration, and those that begin with Create do not.
 * Control passes from the caller's geometry through one of these functions to an operator, which
 * the caller runs if needed, reads and then deletes. The functions without a skill argument give
 * the caller no way to ask for an immediate run.
 */
#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekLists.h"
#include "pelmora/comparison/PCurveDataElement.h"
#include "pelmora/factories/IntersectionFactories.h"

// The classes are only named here, which is enough to pass pointers and references around. Code
// that calls a method of an operator, or deletes it, must include the header of that class first:
// deleting an object through a pointer to an incomplete type can skip its destructor. The same
// holds for handing a pointer of a derived class to a parameter of its base class, since the
// compiler must see the inheritance.
class VekCompareContext;
class VekCompareGeometryOpe;
class VekConfusionCrvCrv;
class VekConfusionPropagationCrvCrv;
class VekConfusionPtOnCrvPtOnCrv;
class VekConfusionPtOnPCrvPtOnPCrv;
class VekConfusionPtOnSurPtOnSur;
class VekConfusionSurSur;
class VekConnectCheckerInterfaceOfCurveSurface;
class VekConnectCheckerInterfaceOfCurves;
class VekConnectCheckerInterfaceOfSurfaces;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekCurveAffineSupport;
class VekDeviationLnCrv;
class VekEdgeCurve;
class VekEdgeCurveComputation;
class VekGeoFactory;
class VekIdenticalSurSur;
class VekMathBox;
class VekMathLine;
class VekPCurve;
class VekPointOnCurve;
class VekPointOnEdgeCurve;
class VekPointOnSurface;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurParam;
class VekSurface;
class VekSurfaceClosure;
class VekThinLoopDetector;
class VekTryConfusionCrvCrv;

// These functions create the operators that find out whether two geometries are the same, or how they meet.
//
// The caller deletes the operator. With VekSkillRunNow it has run when the function returns; an error of that run is
// passed on, and the operator deleted. A missing input is a null fault and gives null; parameters and points of other
// geometry raise VekGeoOpeInputError. Functions without a configuration follow the oldest rules.

PELMORA_EXPORT VekConfusionCrvCrv* VekCreateConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekCurve* curve1, const VekCurve* curve2, double tolerance,
                                                      const VekCrvParam& start1, const VekCrvParam& end1,
                                                      const VekCrvParam& start2, const VekCrvParam& end2,
                                                      const VekEdgeCurve* edgeCurve1 = nullptr,
                                                      const VekEdgeCurve* edgeCurve2 = nullptr);
// No curve is passed, so the points are the only source from which the two curves can be known.
// The order is start and end of the first curve, then start and end of the second. All four have
// the same type, so a call with start1, start2, end1, end2 compiles too, but describes other
// stretches.
PELMORA_EXPORT VekConfusionCrvCrv* VekCreateConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekPointOnCurve* start1, const VekPointOnCurve* end1,
                                                      const VekPointOnCurve* start2, const VekPointOnCurve* end2,
                                                      double tolerance, VekSkillValue skill);
// Takes the same points in the same order as the version with a configuration. Moving a call from
// one to the other can change its result, because the configuration may choose newer rules.
PELMORA_EXPORT VekConfusionCrvCrv* CreateConfusion(VekGeoFactory* factory, const VekPointOnCurve* start1,
                                                   const VekPointOnCurve* end1, const VekPointOnCurve* start2,
                                                   const VekPointOnCurve* end2, double tolerance, VekSkillValue skill);
// Points on edge curves do not replace the curve here: each pair is followed by the curve to
// compare. The order is start1, end1, curve1, then start2, end2, curve2, unlike the version with
// parameters, where both curves come before all the limits.
PELMORA_EXPORT VekConfusionCrvCrv* VekCreateConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekPointOnEdgeCurve* start1,
                                                      const VekPointOnEdgeCurve* end1, const VekCurve* curve1,
                                                      const VekPointOnEdgeCurve* start2,
                                                      const VekPointOnEdgeCurve* end2, const VekCurve* curve2,
                                                      double tolerance, VekSkillValue skill);
// As above, each curve follows its own two points. Exchanging curve1 and curve2 alone still
// compiles, but pairs each curve with the points meant for the other.
PELMORA_EXPORT VekConfusionCrvCrv* CreateConfusion(VekGeoFactory* factory, const VekPointOnEdgeCurve* start1,
                                                   const VekPointOnEdgeCurve* end1, const VekCurve* curve1,
                                                   const VekPointOnEdgeCurve* start2, const VekPointOnEdgeCurve* end2,
                                                   const VekCurve* curve2, double tolerance, VekSkillValue skill);
// Compares two places of one curve, so a single curve serves both parameters, and each parameter
// must belong to it. The parameters are references and cannot be null; the curve is a pointer and
// can be missing.
PELMORA_EXPORT VekConfusionPtOnCrvPtOnCrv* VekCreateConfusion(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekCrvParam& first, const VekCrvParam& second,
                                                              const VekCurve* curve, double tolerance,
                                                              VekSkillValue skill);
// The curve stands after the two parameters, as in the version with a configuration. The result is
// a VekConfusionPtOnCrvPtOnCrv, not the operator for two curves that other overloads of this name
// return.
PELMORA_EXPORT VekConfusionPtOnCrvPtOnCrv* CreateConfusion(VekGeoFactory* factory, const VekCrvParam& first,
                                                           const VekCrvParam& second, const VekCurve* curve,
                                                           double tolerance, VekSkillValue skill);
// The points must bring their curve with them, as no argument names it.
// VekCreateConfusionOnSurface has an overload with exactly these parameters and another return
// type, so the function name alone decides which of the two operators is made.
PELMORA_EXPORT VekConfusionPtOnCrvPtOnCrv* VekCreateConfusion(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekPointOnCurve* first,
                                                              const VekPointOnCurve* second, double tolerance,
                                                              VekSkillValue skill);
// Two points here mean two places to compare. With four points of the same type, CreateConfusion
// compares two stretches of curves instead, so the number of points decides the kind of operator.
PELMORA_EXPORT VekConfusionPtOnCrvPtOnCrv* CreateConfusion(VekGeoFactory* factory, const VekPointOnCurve* first,
                                                           const VekPointOnCurve* second, double tolerance,
                                                           VekSkillValue skill);
// One curve is given for both points, whereas the overload for stretches of edge curves takes one
// curve for each pair. The curve has to be stated here, but not in the overload for points of type
// VekPointOnCurve.
PELMORA_EXPORT VekConfusionPtOnCrvPtOnCrv* VekCreateConfusion(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekPointOnEdgeCurve* first,
                                                              const VekPointOnEdgeCurve* second, const VekCurve* curve,
                                                              double tolerance, VekSkillValue skill);
PELMORA_EXPORT VekConfusionPtOnCrvPtOnCrv* CreateConfusion(VekGeoFactory* factory, const VekPointOnEdgeCurve* first,
                                                           const VekPointOnEdgeCurve* second, const VekCurve* curve,
                                                           double tolerance, VekSkillValue skill);
// The counterpart for surfaces: both parameters are places of the one surface that follows them.
PELMORA_EXPORT VekConfusionPtOnSurPtOnSur* VekCreateConfusion(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekSurParam& first, const VekSurParam& second,
                                                              const VekSurface* surface, double tolerance,
                                                              VekSkillValue skill);
// The type of the parameters separates this from the overload for curves: VekSurParam with a
// VekSurface here, VekCrvParam with a VekCurve there. The order of the arguments is otherwise the
// same.
PELMORA_EXPORT VekConfusionPtOnSurPtOnSur* CreateConfusion(VekGeoFactory* factory, const VekSurParam& first,
                                                           const VekSurParam& second, const VekSurface* surface,
                                                           double tolerance, VekSkillValue skill);
// There is no surface argument, so the points must supply it. A caller who holds only parameters
// uses the overload that takes the surface.
PELMORA_EXPORT VekConfusionPtOnSurPtOnSur* VekCreateConfusion(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekPointOnSurface* first,
                                                              const VekPointOnSurface* second, double tolerance,
                                                              VekSkillValue skill);
PELMORA_EXPORT VekConfusionPtOnSurPtOnSur* CreateConfusion(VekGeoFactory* factory, const VekPointOnSurface* first,
                                                           const VekPointOnSurface* second, double tolerance,
                                                           VekSkillValue skill);
// Compares two surfaces together with their boundaries. The lists of curves, edges and limits are
// flat, and loopSizes is the only argument that can carry their division into loops. Both curve
// lists have the same type, so the compiler does not notice an exchange: pcurves1 goes with
// surface1, and pcurves2 with surface2. CreateConfusion has no overload for this case, so a
// configuration argument is always part of the call.
PELMORA_EXPORT VekConfusionSurSur* VekCreateConfusion(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1,
    const VekSurface* surface2, const VekRawCollint& loopSizes, const VekListPtrVekPCurve& pcurves1,
    const VekListPtrVekPCurve& pcurves2, const VekListPtrVekEdgeCurve& edges, const VekListPtrVekCrvLimits& limits,
    double tolerance, VekSkillValue skill);

// Takes its places as parameters of a VekPCurve, and has no skill argument, unlike the other
// overloads of this name.
PELMORA_EXPORT VekConfusionPtOnPCrvPtOnPCrv* VekCreateConfusionOnSurface(VekGeoFactory* factory,
                                                                         VekSoftwareConfiguration* configuration,
                                                                         const VekCrvParam& first,
                                                                         const VekCrvParam& second,
                                                                         const VekPCurve* curve, double tolerance);
// This needs a function name of its own. VekCreateConfusion already has an overload with the same
// parameter types, and C++ does not allow two overloads that differ only in their return type.
PELMORA_EXPORT VekConfusionPtOnPCrvPtOnPCrv* VekCreateConfusionOnSurface(VekGeoFactory* factory,
                                                                         VekSoftwareConfiguration* configuration,
                                                                         const VekPointOnCurve* first,
                                                                         const VekPointOnCurve* second,
                                                                         double tolerance, VekSkillValue skill);
// Has the same parameter types as the CreateConfusion for two points of a curve, so here too only
// the name keeps the two operators apart. A call to the wrong one shows up when its result is
// assigned to a pointer of the other class.
PELMORA_EXPORT VekConfusionPtOnPCrvPtOnPCrv* CreateConfusionOnSurface(VekGeoFactory* factory,
                                                                      const VekPointOnCurve* first,
                                                                      const VekPointOnCurve* second, double tolerance,
                                                                      VekSkillValue skill);
// As with the other functions that take points on edge curves, the curve is passed beside them. It
// must be a VekPCurve here, where VekCreateConfusion asks for a VekCurve.
PELMORA_EXPORT VekConfusionPtOnPCrvPtOnPCrv* VekCreateConfusionOnSurface(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPointOnEdgeCurve* first,
    const VekPointOnEdgeCurve* second, const VekPCurve* curve, double tolerance, VekSkillValue skill);
PELMORA_EXPORT VekConfusionPtOnPCrvPtOnPCrv* CreateConfusionOnSurface(VekGeoFactory* factory,
                                                                      const VekPointOnEdgeCurve* first,
                                                                      const VekPointOnEdgeCurve* second,
                                                                      const VekPCurve* curve, double tolerance,
                                                                      VekSkillValue skill);

// The order is start, end and curve for each side, so the curves come after their parameters. The
// first VekCreateConfusion puts curves and tolerance ahead of the parameters; a call cannot be
// moved from one to the other by changing the name alone.
PELMORA_EXPORT VekConfusionPropagationCrvCrv* VekCreateConfusionPropagation(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCrvParam& start1, const VekCrvParam& end1,
    const VekCurve* curve1, const VekCrvParam& start2, const VekCrvParam& end2, const VekCurve* curve2,
    double tolerance);
// Keeps the order of the overload above, with points on edge curves in place of parameters. These
// are pointers, so here the ends can be missing as well as the curves.
PELMORA_EXPORT VekConfusionPropagationCrvCrv* VekCreateConfusionPropagation(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPointOnEdgeCurve* start1,
    const VekPointOnEdgeCurve* end1, const VekCurve* curve1, const VekPointOnEdgeCurve* start2,
    const VekPointOnEdgeCurve* end2, const VekCurve* curve2, double tolerance);

// Each curve is followed by its own limits. The limits are references without a default, so a
// caller who means the whole curve must still pass limits that cover it.
PELMORA_EXPORT VekTryConfusionCrvCrv* VekCreateTryConfusionCrvCrv(VekGeoFactory* factory,
                                                                  VekSoftwareConfiguration* configuration,
                                                                  const VekCurve* curve1, const VekCrvLimits& limits1,
                                                                  const VekCurve* curve2, const VekCrvLimits& limits2,
                                                                  double tolerance);

// The operator is unrun. It is created even without a factory or with an invalid loop; its run then reports the
// fault.
PELMORA_EXPORT VekThinLoopDetector* VekCreateThinLoopDetector(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration, double tolerance,
                                                              const VekListValPCurveDataElement& loop);

// Takes no tolerance, unlike the comparison of surfaces by VekCreateConfusion, and no boundaries
// either: the two surfaces are the whole input.
PELMORA_EXPORT VekIdenticalSurSur* VekCreateIdentical(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekSurface* first, const VekSurface* second,
                                                      VekSkillValue skill);
PELMORA_EXPORT VekIdenticalSurSur* CreateIdentical(VekGeoFactory* factory, const VekSurface* first,
                                                   const VekSurface* second, VekSkillValue skill);

// The operator is unrun. A null input is reported (VekOzmnull); the operator then finds nothing closed.
PELMORA_EXPORT VekSurfaceClosure* VekCreateSurfaceClosure(VekGeoFactory* factory,
                                                          VekSoftwareConfiguration* configuration,
                                                          const VekSurface* surface);

// The overloads of this name return three different classes, for an edge with a surface, for two
// curves and for two surfaces. The points start, end and at share one type, so only their order
// tells them apart.
PELMORA_EXPORT VekConnectCheckerInterfaceOfCurveSurface* VekCreateConnectChecker(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge,
    const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, const VekPointOnEdgeCurve* at,
    const VekSurface* surface, const VekSurLimits& limits);
// Both curves come with limits and an orientation, and the two parameters stand together at the
// end. param1 must belong to curve1 and param2 to curve2, since a parameter of other geometry
// raises an error.
PELMORA_EXPORT VekConnectCheckerInterfaceOfCurves* VekCreateConnectChecker(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve1,
    const VekCrvLimits& limits1, int orientation1, const VekCurve* curve2, const VekCrvLimits& limits2,
    int orientation2, const VekCrvParam& param1, const VekCrvParam& param2);
// The same check for edge curves: two points replace the limits of each curve, and at1 and at2
// replace the parameters. at1 goes with edge1 and at2 with edge2, although both stand after the
// data of the second edge.
PELMORA_EXPORT VekConnectCheckerInterfaceOfCurves* VekCreateConnectChecker(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge1,
    const VekPointOnEdgeCurve* start1, const VekPointOnEdgeCurve* end1, int orientation1, const VekEdgeCurve* edge2,
    const VekPointOnEdgeCurve* start2, const VekPointOnEdgeCurve* end2, int orientation2,
    const VekPointOnEdgeCurve* at1, const VekPointOnEdgeCurve* at2);
// The three overloads for surfaces take 17, 14 and 11 arguments and have no defaults, so the count
// alone selects one, even when null is written for a pointer. Default arguments could blur that.
// The call ends with four integers in a row, first both orientations, then extra1 and extra2; the
// compiler does not notice when they are exchanged.
PELMORA_EXPORT VekConnectCheckerInterfaceOfSurfaces* VekCreateConnectChecker(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge,
    const VekSurface* surface1, const VekSurface* surface2, const VekSurLimits& limits1, const VekSurLimits& limits2,
    const VekMathBox* box1, const VekMathBox* box2, const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
    const VekPCurve* pcurve1, const VekPCurve* pcurve2, int orientation1, int orientation2, int extra1, int extra2);
// Leaves out the boxes and the two extra integers of the longest version, and takes edgeType
// instead. The limits of both surfaces are still required.
PELMORA_EXPORT VekConnectCheckerInterfaceOfSurfaces* VekCreateConnectChecker(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge,
    const VekSurface* surface1, const VekSurface* surface2, const VekSurLimits& limits1, const VekSurLimits& limits2,
    const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, const VekPCurve* pcurve1,
    const VekPCurve* pcurve2, int orientation1, int orientation2, unsigned char edgeType);
// The shortest version for surfaces: without limits and boxes, the surfaces, the edge with its two
// points and the two curves are all that bounds the check.
PELMORA_EXPORT VekConnectCheckerInterfaceOfSurfaces* VekCreateConnectChecker(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge,
    const VekSurface* surface1, const VekSurface* surface2, const VekPointOnEdgeCurve* start,
    const VekPointOnEdgeCurve* end, const VekPCurve* pcurve1, const VekPCurve* pcurve2, int orientation1,
    int orientation2);

// Takes neither a configuration nor a skill. The context is a pointer to a non-const object, so
// the operator may write to it, whereas the geometry given to the other functions is const.
PELMORA_EXPORT VekCompareGeometryOpe* CreateVekCompareGeometry(VekGeoFactory* factory, VekCompareContext* context);

// Measures how far a curve strays from a line. The function without a configuration follows the oldest rules.
PELMORA_EXPORT VekDeviationLnCrv* VekCreateDeviationLnCrv(VekGeoFactory* factory,
                                                          VekSoftwareConfiguration* configuration,
                                                          const VekMathLine& line, const VekCurve* curve,
                                                          VekSkillValue skill);
// The line is a reference to a mathematical line and cannot be null, so the factory and the curve
// are the only inputs that can be missing.
PELMORA_EXPORT VekDeviationLnCrv* CreateDeviationLnCrv(VekGeoFactory* factory, const VekMathLine& line,
                                                       const VekCurve* curve, VekSkillValue skill);

// Finds the smallest support that contains all curves: a point, a line or a plane. The curves count within their own
// limits unless others are given. Functions without a configuration follow the oldest rules.
PELMORA_EXPORT VekCurveAffineSupport* VekCreateCurveAffineSupport(VekGeoFactory* factory,
                                                                  VekSoftwareConfiguration* configuration,
                                                                  const VekCurve* const* curves, int count,
                                                                  VekSkillValue skill);
// One count serves both arrays, so each must hold that many entries, with limits[i] for curves[i].
// For three curves that means three pointers and three limits. Note the difference in form: curves
// is an array of pointers, but limits is an array of objects laid out one after the other.
PELMORA_EXPORT VekCurveAffineSupport* VekCreateCurveAffineSupport(VekGeoFactory* factory,
                                                                  VekSoftwareConfiguration* configuration,
                                                                  const VekCurve* const* curves,
                                                                  const VekCrvLimits* limits, int count,
                                                                  VekSkillValue skill);
// For a single curve, the limits are a reference rather than an array, and there is no count.
// Limits matter to curves made of unlike parts: a straight stretch needs only a line, even where
// the whole curve needs a plane.
PELMORA_EXPORT VekCurveAffineSupport* VekCreateCurveAffineSupport(VekGeoFactory* factory,
                                                                  VekSoftwareConfiguration* configuration,
                                                                  const VekCurve* curve, const VekCrvLimits& limits,
                                                                  VekSkillValue skill);
// The short form for one curve within its own limits. A circle, for example, fits in no line, so
// its smallest support is a plane.
PELMORA_EXPORT VekCurveAffineSupport* VekCreateCurveAffineSupport(VekGeoFactory* factory,
                                                                  VekSoftwareConfiguration* configuration,
                                                                  const VekCurve* curve, VekSkillValue skill);
// The versions without a configuration offer no way to pass limits. A caller who needs other
// limits has to use VekCreateCurveAffineSupport.
PELMORA_EXPORT VekCurveAffineSupport* CreateCurveAffineSupport(VekGeoFactory* factory, const VekCurve* const* curves,
                                                               int count, VekSkillValue skill);
PELMORA_EXPORT VekCurveAffineSupport* CreateCurveAffineSupport(VekGeoFactory* factory, const VekCurve* curve,
                                                               VekSkillValue skill);

// Takes two curves with no limits and no tolerance, so the caller can neither narrow the stretch
// nor set the precision in this call. It has no skill argument, while the version without a
// configuration has one.
PELMORA_EXPORT VekEdgeCurveComputation* VekCreateEdgeCurveComputation(VekGeoFactory* factory,
                                                                      VekSoftwareConfiguration* configuration,
                                                                      const VekCurve* curve1, const VekCurve* curve2);
// The same by the oldest rules. With VekSkillRunNow the operator has run when the function returns.
PELMORA_EXPORT VekEdgeCurveComputation* CreateEdgeCurveComputation(VekGeoFactory* factory, const VekCurve* curve1,
                                                                   const VekCurve* curve2, VekSkillValue skill);
