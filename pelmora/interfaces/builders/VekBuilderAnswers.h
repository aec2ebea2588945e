/*
 * Answers geometric questions in one call: whether a point is on a border, how a surface curves,
 * whether two surfaces meet, how far apart points and curves are, and how an angle fits a range.
 * The class declares no state; its methods pass their arguments to free functions or static
 * helpers, and a few first check their arrays with VekReportMissingItems. Results beyond the
 * return value go into the caller's references, arrays and collections. VekBuilderCivil derives
 * from this class and adds the methods that create objects.
 */
#pragma once

#include "VekFactoryTools.h"
#include "VekIPGMGeometricOpeItfBldr3.h"
#include "pelmora/analysis/VekExtremumTools.h"
#include "pelmora/analysis/VekSurfaceValidMaxBox.h"
#include "pelmora/intersection/FastIntersectionCrvCrv.h"
#include "pelmora/intersection/GetCrossingAndSignature.h"
#include "pelmora/intersection/IsPointOnBorder.h"
#include "pelmora/intersection/IsSurfaceIntersecting.h"
#include "pelmora/intersection/TransformAngleToWithinRange.h"
#include "pelmora/intersection/VekHaveSameNormalCurvature.h"
#include "pelmora/intersection/VekIntersectionMultiSurface.h"
#include "pelmora/intersection/VekPolylineDistances.h"
#include "pelmora/intersection/VekUtilSurSurGen.h"
#include "pelmora/recognition/VekSurfaceToCanonic.h"

// What the third builder answers at once, without an operator.
class VekBuilderAnswers : public VekIPGMGeometricOpeItfBldr3 {
 public:
  // The answer is a VekIsoParameter and not a yes or no, so compare it with that type's values.
  VekIsoParameter IsRuledSurface(const VekSurface* surface, const VekSurLimits& limits, double tolerance) override {
    return VekSurfaceToCanonic::IsRuledSurface(surface, limits, tolerance);
  }
  // The free function takes one argument more than this interface offers; it is fixed to nullptr
  // here, so callers can't supply it.
  void GetSurfaceValidMaxBox(Factory factory, const VekSurface* surface, const VekSurParam& around, VekSurLimits& box,
                             int* reduced, unsigned char middle, Rules rules) override {
    ::ProtectedGetSurfaceValidMaxBox(factory, surface, around, box, reduced, middle, rules, nullptr);
  }
  bool IsPointOnBorder(Rules rules, const VekMathIntervalND& domain, const double* point, int* sides, double tolerance,
                       double factor, VekSurface* const* surfaces) override {
    // The leading :: is needed here and in the methods like it: the member hides the free function
    // of the same name, so without it this call would come back to this method and never end.
    return ::IsPointOnBorder(rules, domain, point, sides, tolerance, factor, surfaces);
  }
  // Calls the same free function as the form above with nullptr for the surfaces, so a change in
  // that function reaches both forms.
  bool IsPointOnBorder(Rules rules, const VekMathIntervalND& domain, const double* point, int* sides, double tolerance,
                       double factor) override {
    return ::IsPointOnBorder(rules, domain, point, sides, tolerance, factor, nullptr);
  }
  // step points to non-const data, so the caller's values can be changed in place; keep a copy if
  // the full step is needed later.
  int ClampStepAtBorders(Rules rules, const VekMathIntervalND& domain, const double* point,
                         const VekTolerance& tolerance, double* step) override {
    return ::ClampStepAtBorders(rules, domain, point, tolerance, step);
  }
  int ClampStepAtBorders(const VekMathIntervalND& domain, const double* point, const VekTolerance& tolerance,
                         double* step) override {
    return ::ClampStepAtBorders(domain, point, tolerance, step);
  }
  int NormalCurvatureAlongDirection(Rules rules, const VekSurface* surface, const double uv[2],
                                    const double direction[2], double& curvature) override {
    // Set before the check, so that curvature is 0 and not left undefined when uv or direction is
    // missing.
    curvature = 0;
    // The 2 matches the length of each array, not the number of arrays: HaveSameNormalCurvature
    // passes 4 for two arrays of four, and GetCrossingAndSignature passes 2 for four arrays of
    // two. A true result means that something is missing, and the method then returns 0 without
    // calling the free function.
    return VekReportMissingItems(2, uv, direction)
               ? 0
               : ::VekNormalCurvatureAlongDirection(rules, surface, uv, direction, curvature);
  }
  // False has two meanings: the curvatures differ, or an array was missing and the && stopped
  // before the comparison.
  bool HaveSameNormalCurvature(Rules rules, const VekSurface* first, const VekSurface* second, const double uvrs[4],
                               const double directions[4]) override {
    return !VekReportMissingItems(4, uvrs, directions) &&
           ::VekHaveSameNormalCurvature(rules, first, second, uvrs, directions);
  }
  // Each side is a surface, its basic surface and its limits. Both sides have the same types, so a
  // mixed-up order compiles; IsOffsetIdenticalIntersecting and IsOffsetOffsetIntersecting keep
  // this same order.
  int IsFilletSurfaceIntersecting(Rules rules, const VekSurface* first, const VekSurface* firstBasic,
                                  const VekSurLimits* onFirst, const VekSurface* second, const VekSurface* secondBasic,
                                  const VekSurLimits* onSecond, double tolerance) override {
    return ::IsFilletSurfaceIntersecting(rules, first, firstBasic, onFirst, second, secondBasic, onSecond, tolerance);
  }
  // The fillet and its limits must come first: both sides have the same types, so a swap would
  // compile and put another question.
  int IsFilletTorusIntersecting(Rules rules, const VekSurface* fillet, const VekSurLimits* onFillet,
                                const VekSurface* other, const VekSurLimits* onOther, double tolerance) override {
    return ::IsFilletTorusIntersecting(rules, fillet, onFillet, other, onOther, tolerance);
  }
  // first and second point to rows of three doubles: first[1] starts three doubles after first[0],
  // so 4 points take up 12 doubles in one block. u1, u2 and found come back by reference.
  double Distance(Rules rules, int n1, const double (*first)[3], int n2, const double (*second)[3],
                  const VekTolerance& tolerance, double& u1, double& u2, int& found, int withMidpoints) override {
    return VekUtilSurSurGen::Distance(rules, n1, first, n2, second, tolerance, u1, u2, found, withMidpoints);
  }
  double MaxDistancePolylineToCircle(Rules rules, const VekMathSetOfPointsND& polyline, double radius,
                                     const VekMathPoint& centre, const VekMathVector& A, const VekMathVector& B,
                                     const VekMathVector& N) override {
    return ::VekMaxDistancePolylineToCircle(rules, polyline, radius, centre, A, B, N);
  }
  int IsOffsetIdenticalIntersecting(Rules rules, const VekSurface* first, const VekSurface* firstBasic,
                                    const VekSurLimits* onFirst, const VekSurface* second,
                                    const VekSurface* secondBasic, const VekSurLimits* onSecond,
                                    double tolerance) override {
    return ::IsOffsetIdenticalIntersecting(rules, first, firstBasic, onFirst, second, secondBasic, onSecond, tolerance);
  }
  int IsOffsetOffsetIntersecting(Rules rules, const VekSurface* first, const VekSurface* firstBasic,
                                 const VekSurLimits* onFirst, const VekSurface* second, const VekSurface* secondBasic,
                                 const VekSurLimits* onSecond, double tolerance) override {
    return ::IsOffsetOffsetIntersecting(rules, first, firstBasic, onFirst, second, secondBasic, onSecond, tolerance);
  }
  int IsSurfaceIntersecting(Rules rules, const VekSurface* first, const VekSurLimits* onFirst, const VekSurface* second,
                            const VekSurLimits* onSecond, const VekMathBox& box, double tolerance) override {
    return ::IsSurfaceIntersecting(rules, first, onFirst, second, onSecond, box, tolerance);
  }
  // Besides the common box, each surface has a box of its own, which follows its limits in the
  // argument order.
  int IsCanonicalIntersecting(Rules rules, const VekSurface* first, const VekSurLimits* onFirst,
                              const VekMathBox& aroundFirst, const VekSurface* second, const VekSurLimits* onSecond,
                              const VekMathBox& aroundSecond, const VekMathBox& box, double tolerance) override {
    return ::IsCanonicalIntersecting(rules, first, onFirst, aroundFirst, second, onSecond, aroundSecond, box,
                                     tolerance);
  }
  // Only other comes with limits and a box of its own, so exchanging the two surfaces does not ask
  // the same thing.
  int IsImplicitIntersecting(Rules rules, const VekSurface* surface, const VekSurface* other,
                             const VekSurLimits* onOther, const VekMathBox& aroundOther, const VekMathBox& box,
                             double tolerance) override {
    return ::IsImplicitIntersecting(rules, surface, other, onOther, aroundOther, box, tolerance);
  }
  // The GetMinDistance overloads are told apart by their geometry: two curves, a point and a
  // curve, or a point and a multi-form. distances and the parameter collections share one type, so
  // the compiler can't catch a swap: distances come first, then params1 and params2.
  int GetMinDistance(Factory factory, Rules rules, VekCurve* curve1, const VekCrvLimits& limits1, VekCurve* curve2,
                     const VekCrvLimits& limits2, VekRawColldouble& distances, VekRawColldouble& params1,
                     VekRawColldouble& params2) override {
    return VekExtremumTools::GetMinDistance(factory, rules, curve1, limits1, curve2, limits2, distances, params1,
                                            params2);
  }
  int GetMinDistance(Factory factory, Rules rules, const VekMathPoint& point, VekCurve* curve,
                     const VekCrvLimits& limits, VekRawColldouble& distances, VekRawColldouble& params) override {
    return VekExtremumTools::GetMinDistance(factory, rules, point, curve, limits, distances, params);
  }
  // A multi-form comes without limits, so there is no argument here to restrict the search to a
  // part of it.
  int GetMinDistance(Factory factory, Rules rules, const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm,
                     VekRawColldouble& distances, VekRawColldouble& params) override {
    return VekExtremumTools::GetMinDistance(factory, rules, point, multiForm, distances, params);
  }
  // Unlike GetMinDistance, the maximum has no form for two curves here; it starts from a point.
  int GetMaxDistance(Factory factory, Rules rules, const VekMathPoint& point, VekCurve* curve,
                     const VekCrvLimits& limits, VekRawColldouble& distances, VekRawColldouble& params) override {
    return VekExtremumTools::GetMaxDistance(factory, rules, point, curve, limits, distances, params);
  }
  int GetMaxDistance(Factory factory, Rules rules, const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm,
                     VekRawColldouble& distances, VekRawColldouble& params) override {
    return VekExtremumTools::GetMaxDistance(factory, rules, point, multiForm, distances, params);
  }
  // The local searches also fill kinds, a collection of ints that GetMinDistance and
  // GetMaxDistance don't have. Minimum, maximum and extremum searches take the same arguments in
  // the same order.
  int GetLocalMinDistances(Factory factory, Rules rules, const VekMathPoint& point, VekCurve* curve,
                           const VekCrvLimits& limits, VekRawColldouble& distances, VekRawColldouble& params,
                           VekRawCollint& kinds) override {
    return VekExtremumTools::GetLocalMinDistances(factory, rules, point, curve, limits, distances, params, kinds);
  }
  int GetLocalMinDistances(Factory factory, Rules rules, const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm,
                           VekRawColldouble& distances, VekRawColldouble& params, VekRawCollint& kinds) override {
    return VekExtremumTools::GetLocalMinDistances(factory, rules, point, multiForm, distances, params, kinds);
  }
  int GetLocalMaxDistances(Factory factory, Rules rules, const VekMathPoint& point, VekCurve* curve,
                           const VekCrvLimits& limits, VekRawColldouble& distances, VekRawColldouble& params,
                           VekRawCollint& kinds) override {
    return VekExtremumTools::GetLocalMaxDistances(factory, rules, point, curve, limits, distances, params, kinds);
  }
  int GetLocalMaxDistances(Factory factory, Rules rules, const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm,
                           VekRawColldouble& distances, VekRawColldouble& params, VekRawCollint& kinds) override {
    return VekExtremumTools::GetLocalMaxDistances(factory, rules, point, multiForm, distances, params, kinds);
  }
  int GetLocalExtremumDistances(Factory factory, Rules rules, const VekMathPoint& point, VekCurve* curve,
                                const VekCrvLimits& limits, VekRawColldouble& distances, VekRawColldouble& params,
                                VekRawCollint& kinds) override {
    return VekExtremumTools::GetLocalExtremumDistances(factory, rules, point, curve, limits, distances, params, kinds);
  }
  int GetLocalExtremumDistances(Factory factory, Rules rules, const VekMathPoint& point,
                                VekFrFNurbsMultiForm* multiForm, VekRawColldouble& distances, VekRawColldouble& params,
                                VekRawCollint& kinds) override {
    return VekExtremumTools::GetLocalExtremumDistances(factory, rules, point, multiForm, distances, params, kinds);
  }
  // closed and initExitSame come back by reference. placement points to rows of two ints that the
  // caller must provide, as nothing is allocated here.
  int IntersectionMultiSurface_OrderInitExit(Factory factory, VekListPtrVekMathPoint* points, uchar& closed,
                                             uchar& initExitSame, int (*placement)[2]) override {
    return ::VekIntersectionMultiSurface_OrderInitExit(factory, points, closed, initExitSame, placement);
  }
  // Each curve is given as three functions. The sizes [3] and [2] are not enforced, because C++
  // turns such parameters into pointers, so the caller has to provide arrays of that length.
  int FastIntersectionCrvCrv(Rules rules, const VekMathFunctionX* const first[3],
                             const VekMathFunctionX* const second[3], const double onFirst[2], const double onSecond[2],
                             int n1, int n2, double distance, const VekTolerance& tolerance,
                             VekMathSetOfPointsND& pairs, int withMidpoints) override {
    return ::FastIntersectionCrvCrv(rules, first, second, onFirst, onSecond, n1, n2, distance, tolerance, pairs,
                                    withMidpoints);
  }
  void GetCrossingAndSignature(Rules rules, VekEdgeCurve* edge, VekPCurve* const pCurves[2],
                               const VekCrvLimits* onCurves, VekSurface* const surfaces[2],
                               const VekSurLimits* onSurfaces, VekIntersectionSign signs[2],
                               VekIntersectionCrossing crossings[2], int* isInterior) override {
    // Both input arrays and both arrays to be filled are checked. If one is missing the call is
    // skipped, and signs, crossings and isInterior keep their old contents, so a caller should set
    // them beforehand. The remaining pointers are not part of this check.
    if (!VekReportMissingItems(2, pCurves, surfaces, signs, crossings))
      ::GetCrossingAndSignature(rules, edge, pCurves, onCurves, surfaces, onSurfaces, signs, crossings, isInterior);
  }
  // angle is a non-const reference, so the caller's variable can change; copy it first if the
  // original is still needed. The range depends on the cone here, on the sphere in the next
  // method, and on low and high in the last.
  bool TransformAngleToWithinConeRange(Rules rules, const VekTolerance& tolerance, VekCone* cone,
                                       double& angle) override {
    return ::TransformAngleToWithinConeRange(rules, tolerance, cone, angle);
  }
  bool TransformAngleToWithinSphereRange(Rules rules, const VekTolerance& tolerance, VekSphere* sphere,
                                         double& angle) override {
    return ::TransformAngleToWithinSphereRange(rules, tolerance, sphere, angle);
  }
  bool TransformAngleToWithinRange(Rules rules, const VekTolerance& tolerance, double low, double high,
                                   double& angle) override {
    return ::TransformAngleToWithinRange(rules, tolerance, low, high, angle);
  }
};
