#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekCivilCurveType.h"

class Vek2DCurveEvaluator;
class VekApproxCivilCurve;
class VekApproxClothoide;
class VekBasis2DCurveEvaluator;
class VekCivilCurveEvaluator;
class VekCivilCurveParam;
class VekCivilCurveRecognizer;
class VekCivilTransitionInfo;
class VekComputeCivilTransitionCurves;
class VekCrvLimits;
class VekCrvParam;
class VekGeodesic;
class VekGeodesicOperator;
class VekGeoFactory;
class VekMathDirection;
class VekMathInterval;
class VekMathPlane;
class VekMathPoint;
class VekMathPoint2D;
class VekMathVector;
class VekMathVector2D;
class VekPCurve;
class VekPGMCivilTransitionInfo;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurParam;
class VekTolerance;
class VekUnfoldCreaseCurveToExtrudeProfile;

// These functions create the curves of roads and railways, the operators that turn them into geometry, and geodesics.

// ---- Elements of an alignment

// These functions return S_OK and an element that the caller owns; 1 when the values describe no element; E_FAIL when
// it could not be computed; E_NOTIMPL for a type of curve that the form does not support. After a failure the element
// is null. An element that shrinks to a point gives S_OK and null. The tolerance must outlive the element. `side`
// points to where the element turns; only its sign across the tangent counts. The last flag of most forms has no
// effect.

// A cable of a given length that hangs between two points of space: the vertical plane through both, and the curve in
// it, which starts at the first point.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*,
                                                 const VekMathPoint& first, const VekMathPoint& second, double length,
                                                 const VekMathVector& gravity, VekMathPlane& plane,
                                                 Vek2DCurveEvaluator*& cable);
// From a straight start to a radius over a length.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*,
                                                 const VekMathPoint2D& start, const VekMathVector2D& tangent,
                                                 const VekMathVector2D& side, double length, double radius,
                                                 VekCivilCurveType, VekCivilCurveEvaluator*&, uchar = 0);
// From a straight start through a point. `accurate`: cubic parabolas record that they were built from accurate data.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*,
                                                 const VekMathPoint2D& start, const VekMathVector2D& tangent,
                                                 const VekMathPoint2D& end, VekCivilCurveType, VekMathPoint2D& origin,
                                                 double& length, double& a, VekCivilCurveEvaluator*&,
                                                 uchar accurate = 0);
// Between two circles, over a given length: the centre of the second one follows; `start` lies on the first.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*,
                                                 const VekMathPoint2D& centre, double radius1,
                                                 VekCivilInput_ClockOrientation, const VekMathPoint2D& start,
                                                 double radius2, VekCivilCurve_CircleCircleTransition, double length,
                                                 VekCivilCurveType, VekMathPoint2D& origin, VekMathInterval& domain,
                                                 double& a, VekCivilCurveEvaluator*&, uchar = 0);
// Between two circles in place. `previous` is not needed and may be null.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*,
                                                 const VekMathPoint2D& centre1, double radius1,
                                                 VekCivilInput_ClockOrientation, const VekMathPoint2D& centre2,
                                                 double radius2, VekCivilCurveType, VekMathPoint2D& origin,
                                                 VekMathInterval& domain, double& a, VekCivilCurveEvaluator*&,
                                                 uchar = 0);
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*,
                                                 const VekMathPoint2D& centre1, double radius1,
                                                 VekCivilInput_ClockOrientation, const VekMathPoint2D& centre2,
                                                 double radius2, VekCivilCurveType,
                                                 const VekCivilCurveEvaluator* previous, VekMathPoint2D& origin,
                                                 VekMathInterval& domain, double& a, VekCivilCurveEvaluator*&,
                                                 uchar = 0);
// From the end of another element: to a straight end with one value, to a circle with two.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*,
                                                 const VekCivilCurveEvaluator* previous, VekCivilCurveType,
                                                 const VekCivilCurveParam&, VekCivilCurveEvaluator*&);
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*,
                                                 const VekCivilCurveEvaluator* previous, VekCivilCurveType,
                                                 const VekCivilCurveParam&, const VekCivilCurveParam&,
                                                 VekCivilCurve_CircleCircleTransition, VekCivilCurveEvaluator*&);
// The same from a point on a circle.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*,
                                                 const VekMathPoint2D& centre, double radius,
                                                 VekCivilInput_ClockOrientation, const VekMathPoint2D& start,
                                                 VekCivilCurveType, const VekCivilCurveParam&,
                                                 VekCivilCurveEvaluator*&);
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*,
                                                 const VekMathPoint2D& centre, double radius,
                                                 VekCivilInput_ClockOrientation, const VekMathPoint2D& start,
                                                 VekCivilCurveType, const VekCivilCurveParam&,
                                                 const VekCivilCurveParam&, VekCivilCurve_CircleCircleTransition,
                                                 VekCivilCurveEvaluator*&);
// From a line to a circle, both in place: the start lies on the line, the end is tangent to the circle.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*,
                                                 const VekMathPoint2D& onLine, const VekMathVector2D& direction,
                                                 const VekMathPoint2D& centre, double radius, VekCivilCurveType,
                                                 VekMathPoint2D& start, double& length, double& a,
                                                 VekCivilCurveEvaluator*&, uchar = 0);
// From a straight start, by any two of five values: R L, L, R, the turn of the tangent, and the distance between the
// start tangent and the parallel tangent of the end circle. The other three are null.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance&, VekSoftwareConfiguration*,
                                                 const VekMathPoint2D& start, const VekMathVector2D& tangent,
                                                 const VekMathVector2D& side, VekCivilCurveType,
                                                 VekCivilCurveEvaluator*&, const double* a2, const double* length,
                                                 const double* radius, const double* angle, const double* shifting,
                                                 uchar = 0);
// By its end on the circle: end point, tangent there, and the side of the circle's centre.
PELMORA_EXPORT long VekCreateCivilCurveEvaluatorFromEnd(const VekTolerance&, VekSoftwareConfiguration*,
                                                        const VekMathPoint2D& end, const VekMathVector2D& tangent,
                                                        const VekMathVector2D& side, double length, double radius,
                                                        VekCivilCurveType, VekCivilCurveEvaluator*&, uchar = 0);

// ---- Curves in a plane of the container

// The operators are unrun. Without an evaluator the result is null.
PELMORA_EXPORT VekApproxCivilCurve* VekCreateApproxCivilCurve(VekGeoFactory*, VekSoftwareConfiguration*,
                                                              const VekBasis2DCurveEvaluator* cable,
                                                              const VekSurface* plane);
PELMORA_EXPORT VekApproxCivilCurve* VekCreateApproxCivilCurve(VekGeoFactory*, VekSoftwareConfiguration*,
                                                              const VekCivilCurveEvaluator*, const VekSurface* plane);
PELMORA_EXPORT VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            const VekMathPoint2D& start, const VekMathVector2D& tangent,
                                                            const VekMathPoint2D& end, const VekSurface* plane);
PELMORA_EXPORT VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            const VekMathPoint2D& onLine,
                                                            const VekMathVector2D& direction,
                                                            const VekMathPoint2D& centre, double radius,
                                                            const VekSurface* plane);
PELMORA_EXPORT VekApproxClothoide* VekCreateApproxClothoide(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint2D& start, const VekMathVector2D& tangent,
    const VekMathVector2D& side, const VekSurface* plane, const double* a2 = nullptr, const double* length = nullptr,
    const double* radius = nullptr, const double* angle = nullptr, const double* shifting = nullptr);
PELMORA_EXPORT VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            const VekMathPoint2D& centre1, double radius1,
                                                            VekCivilInput_ClockOrientation,
                                                            const VekMathPoint2D& centre2, double radius2,
                                                            const VekSurface* plane);
PELMORA_EXPORT VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            const VekMathPoint2D& centre, double radius1,
                                                            VekCivilInput_ClockOrientation, const VekMathPoint2D& start,
                                                            double radius2, VekCivilCurve_CircleCircleTransition,
                                                            double length, const VekSurface* plane);
PELMORA_EXPORT VekCivilCurveRecognizer* VekCreateCivilCurveRecognizer(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                      const VekPCurve*);

// ---- Transitions between two lines

// Describes the wanted transition: two spirals of lengths l1 and l2 with an arc of radius r between them, or one
// parabola.
PELMORA_EXPORT VekCivilTransitionInfo* VekCreateVekCivilTransitionInfo(VekCivilTransitionType,
                                                                       const VekCivilCurveParam& l1,
                                                                       const VekCivilCurveParam& l2,
                                                                       const VekCivilCurveParam& r);
PELMORA_EXPORT VekCivilTransitionInfo* VekCreateVekCivilTransitionInfo(VekCivilTransitionType, double l1, double l2,
                                                                       double r);
PELMORA_EXPORT VekCivilTransitionInfo* VekCreateVekCivilTransitionInfo(VekCivilTransitionType,
                                                                       VekCivilTransitionInfoType, double value);
// The operator is unrun and keeps a copy of the info. Without an info the result is null.
PELMORA_EXPORT VekComputeCivilTransitionCurves* CreateComputeCivilTransitionCurves(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint2D& point1, const VekMathVector2D& direction1,
    const VekMathVector2D& side1, const VekMathPoint2D& point2, const VekMathVector2D& direction2,
    const VekMathVector2D& side2, const VekPGMCivilTransitionInfo*, VekCivilCurveType);

PELMORA_EXPORT VekUnfoldCreaseCurveToExtrudeProfile* VekCreateVekUnfoldCreaseCurveToExtrudeProfile(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekMathDirection& extrusion, const VekMathDirection& other,
    const VekCrvParam& creasePoint, const VekPCurve* crease, const VekCrvLimits* = nullptr);

// ---- Geodesics

// The curve that leaves a place of a surface in a direction and runs straight for a length, within the limits. A
// missing input raises a VekFrFOpeInputError. The default tolerance is a hundred-thousandth of the resolution.
PELMORA_EXPORT VekGeodesic* CreateGeodesicPointDir(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                   const VekSurParam* start, const VekMathVector* direction,
                                                   double length, VekSkillValue);
PELMORA_EXPORT VekGeodesic* CreateGeodesicPointDir(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                   const VekSurParam* start, const VekMathVector* direction,
                                                   double length, double tolerance, VekSkillValue);
PELMORA_EXPORT VekGeodesic* CreateGeodesicPointDir(VekGeoFactory*, const VekSurface*, const VekSurParam* start,
                                                   const VekMathVector* direction, double length, VekSkillValue);
PELMORA_EXPORT VekGeodesic* CreateGeodesicPointDir(VekGeoFactory*, const VekSurface*, const VekSurParam* start,
                                                   const VekMathVector* direction, double length, double tolerance,
                                                   VekSkillValue);
// The first function finds the places at one geodesic distance from a centre, for directions from `angle0` to `angle1`,
// counted from `direction` or, when that is null, from u. The second one finds those at one distance from a curve: on
// its left when the distance is positive.
PELMORA_EXPORT VekGeodesicOperator* CreateGeodesicCircle(VekGeoFactory*, const VekSurface*, const VekSurParam* centre,
                                                         double radius, const VekMathVector* direction, double angle0,
                                                         double angle1, VekSkillValue);
PELMORA_EXPORT VekGeodesicOperator* CreateGeodesicParallel(VekGeoFactory*, const VekPCurve*, double distance,
                                                           VekSkillValue);
