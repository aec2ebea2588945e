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
// Angles are radians.

// --- Elements of an alignment

// These functions make an element, which the caller deletes, and return a status: S_OK; 1 when no element has these
// values; E_FAIL when it could not be computed; E_NOTIMPL when the function does not support this type of curve. The
// element is null after a failure, and also, with S_OK, when it would be a point. The tolerance must outlive the
// element. `side` is any vector on the side of the tangent to which the element turns. The last flag has no effect
// unless it has a name.

// Computes how a cable of a given length hangs between two points in space. Gives the vertical plane through both, and
// the curve in that plane, which starts at the first point. It is a VekBasis2DCurveEvaluator: cast it to that class,
// and VekCreateApproxCivilCurve turns it into a curve of the model.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                                 const VekMathPoint& first, const VekMathPoint& second, double length,
                                                 const VekMathVector& gravity, VekMathPlane& plane,
                                                 Vek2DCurveEvaluator*& cable);
// Starts straight, and reaches a radius after a length.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                                 const VekMathPoint2D& start, const VekMathVector2D& tangent,
                                                 const VekMathVector2D& side, double length, double radius,
                                                 VekCivilCurveType type, VekCivilCurveEvaluator*& element,
                                                 uchar accurate = 0);
// Starts straight, and ends in a point. `accurate`: cubic parabolas record that they were built from accurate data.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                                 const VekMathPoint2D& start, const VekMathVector2D& tangent,
                                                 const VekMathPoint2D& end, VekCivilCurveType type,
                                                 VekMathPoint2D& origin, double& length, double& a,
                                                 VekCivilCurveEvaluator*& element, uchar accurate = 0);
// Leads in a given length from a point on a circle to a second radius; that gives the second centre.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(
    const VekTolerance& tolerance, VekSoftwareConfiguration* configuration, const VekMathPoint2D& centre,
    double radius1, VekCivilInput_ClockOrientation orientation, const VekMathPoint2D& start, double radius2,
    VekCivilCurve_CircleCircleTransition transition, double length, VekCivilCurveType type, VekMathPoint2D& origin,
    VekMathInterval& domain, double& a, VekCivilCurveEvaluator*& element, uchar accurate = 0);
// Leads from one circle to another, both in place. `previous` is ignored and may be null.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                                 const VekMathPoint2D& centre1, double radius1,
                                                 VekCivilInput_ClockOrientation orientation,
                                                 const VekMathPoint2D& centre2, double radius2, VekCivilCurveType type,
                                                 VekMathPoint2D& origin, VekMathInterval& domain, double& a,
                                                 VekCivilCurveEvaluator*& element, uchar accurate = 0);
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                                 const VekMathPoint2D& centre1, double radius1,
                                                 VekCivilInput_ClockOrientation orientation,
                                                 const VekMathPoint2D& centre2, double radius2, VekCivilCurveType type,
                                                 const VekCivilCurveEvaluator* previous, VekMathPoint2D& origin,
                                                 VekMathInterval& domain, double& a, VekCivilCurveEvaluator*& element,
                                                 uchar accurate = 0);
// Start at the end of another element, and lead to a straight line (one value is given) or to a circle (two values). An
// angle counts in the sense in which the curve turns at its start: towards a sharper circle on the other side it is
// negative.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                                 const VekCivilCurveEvaluator* previous, VekCivilCurveType type,
                                                 const VekCivilCurveParam& value, VekCivilCurveEvaluator*& element);
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                                 const VekCivilCurveEvaluator* previous, VekCivilCurveType type,
                                                 const VekCivilCurveParam& value1, const VekCivilCurveParam& value2,
                                                 VekCivilCurve_CircleCircleTransition transition,
                                                 VekCivilCurveEvaluator*& element);
// The same, starting at a point on a circle.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                                 const VekMathPoint2D& centre, double radius,
                                                 VekCivilInput_ClockOrientation orientation,
                                                 const VekMathPoint2D& start, VekCivilCurveType type,
                                                 const VekCivilCurveParam& value, VekCivilCurveEvaluator*& element);
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                                 const VekMathPoint2D& centre, double radius,
                                                 VekCivilInput_ClockOrientation orientation,
                                                 const VekMathPoint2D& start, VekCivilCurveType type,
                                                 const VekCivilCurveParam& value1, const VekCivilCurveParam& value2,
                                                 VekCivilCurve_CircleCircleTransition transition,
                                                 VekCivilCurveEvaluator*& element);
// Leads from a line to a circle, both in place: it starts somewhere on the line, and touches the circle at its end.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                                 const VekMathPoint2D& onLine, const VekMathVector2D& direction,
                                                 const VekMathPoint2D& centre, double radius, VekCivilCurveType type,
                                                 VekMathPoint2D& start, double& length, double& a,
                                                 VekCivilCurveEvaluator*& element, uchar accurate = 0);
// Starts straight, and is given by two of five values; the other three are null. `a2`: end radius times length.
// `angle`: by which the tangent turns. `shifting`: from the start tangent to the parallel one of the end circle.
PELMORA_EXPORT long VekCreateCivilCurveEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                                 const VekMathPoint2D& start, const VekMathVector2D& tangent,
                                                 const VekMathVector2D& side, VekCivilCurveType type,
                                                 VekCivilCurveEvaluator*& element, const double* a2,
                                                 const double* length, const double* radius, const double* angle,
                                                 const double* shifting, uchar accurate = 0);
// Starts straight, and is given by its end on the circle: the point, the tangent, and the side of the centre.
PELMORA_EXPORT long VekCreateCivilCurveEvaluatorFromEnd(const VekTolerance& tolerance,
                                                        VekSoftwareConfiguration* configuration,
                                                        const VekMathPoint2D& end, const VekMathVector2D& tangent,
                                                        const VekMathVector2D& side, double length, double radius,
                                                        VekCivilCurveType type, VekCivilCurveEvaluator*& element,
                                                        uchar accurate = 0);

// --- Curves in a plane of the container

// The operators are returned unrun. Without an evaluator the functions return null.
PELMORA_EXPORT VekApproxCivilCurve* VekCreateApproxCivilCurve(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekBasis2DCurveEvaluator* cable,
                                                              const VekSurface* plane);
PELMORA_EXPORT VekApproxCivilCurve* VekCreateApproxCivilCurve(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekCivilCurveEvaluator* element,
                                                              const VekSurface* plane);
PELMORA_EXPORT VekApproxClothoide* VekCreateApproxClothoide(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration,
                                                            const VekMathPoint2D& start, const VekMathVector2D& tangent,
                                                            const VekMathPoint2D& end, const VekSurface* plane);
PELMORA_EXPORT VekApproxClothoide* VekCreateApproxClothoide(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint2D& onLine,
    const VekMathVector2D& direction, const VekMathPoint2D& centre, double radius, const VekSurface* plane);
PELMORA_EXPORT VekApproxClothoide* VekCreateApproxClothoide(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint2D& start,
    const VekMathVector2D& tangent, const VekMathVector2D& side, const VekSurface* plane, const double* a2 = nullptr,
    const double* length = nullptr, const double* radius = nullptr, const double* angle = nullptr,
    const double* shifting = nullptr);
PELMORA_EXPORT VekApproxClothoide* VekCreateApproxClothoide(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint2D& centre1, double radius1,
    VekCivilInput_ClockOrientation orientation, const VekMathPoint2D& centre2, double radius2, const VekSurface* plane);
PELMORA_EXPORT VekApproxClothoide* VekCreateApproxClothoide(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint2D& centre, double radius1,
    VekCivilInput_ClockOrientation orientation, const VekMathPoint2D& start, double radius2,
    VekCivilCurve_CircleCircleTransition transition, double length, const VekSurface* plane);
PELMORA_EXPORT VekCivilCurveRecognizer* VekCreateCivilCurveRecognizer(VekGeoFactory* factory,
                                                                      VekSoftwareConfiguration* configuration,
                                                                      const VekPCurve* curve);

// --- Transitions between two lines

// Describes the wanted transition: two spirals of lengths l1 and l2 with an arc of radius r between them, or one
// parabola.
PELMORA_EXPORT VekCivilTransitionInfo* VekCreateVekCivilTransitionInfo(VekCivilTransitionType type,
                                                                       const VekCivilCurveParam& l1,
                                                                       const VekCivilCurveParam& l2,
                                                                       const VekCivilCurveParam& r);
PELMORA_EXPORT VekCivilTransitionInfo* VekCreateVekCivilTransitionInfo(VekCivilTransitionType type, double l1,
                                                                       double l2, double r);
PELMORA_EXPORT VekCivilTransitionInfo* VekCreateVekCivilTransitionInfo(VekCivilTransitionType type,
                                                                       VekCivilTransitionInfoType info, double value);
// The operator is unrun and keeps a copy of the info. Without an info the function returns null.
PELMORA_EXPORT VekComputeCivilTransitionCurves* CreateComputeCivilTransitionCurves(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint2D& point1,
    const VekMathVector2D& direction1, const VekMathVector2D& side1, const VekMathPoint2D& point2,
    const VekMathVector2D& direction2, const VekMathVector2D& side2, const VekPGMCivilTransitionInfo* info,
    VekCivilCurveType type);

PELMORA_EXPORT VekUnfoldCreaseCurveToExtrudeProfile* VekCreateVekUnfoldCreaseCurveToExtrudeProfile(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathDirection& extrusion,
    const VekMathDirection& other, const VekCrvParam& creasePoint, const VekPCurve* crease,
    const VekCrvLimits* limits = nullptr);

// --- Geodesics

// Computes the curve that leaves a place of a surface in a direction and runs straight on for a length, or up to the
// limits of the surface: on closed surfaces, up to the seam. Null inputs raise VekFrFOpeInputError. The default
// tolerance is 1e-5 resolutions.
PELMORA_EXPORT VekGeodesic* CreateGeodesicPointDir(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekSurface* surface, const VekSurParam* start,
                                                   const VekMathVector* direction, double length, VekSkillValue skill);
PELMORA_EXPORT VekGeodesic* CreateGeodesicPointDir(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekSurface* surface, const VekSurParam* start,
                                                   const VekMathVector* direction, double length, double tolerance,
                                                   VekSkillValue skill);
PELMORA_EXPORT VekGeodesic* CreateGeodesicPointDir(VekGeoFactory* factory, const VekSurface* surface,
                                                   const VekSurParam* start, const VekMathVector* direction,
                                                   double length, VekSkillValue skill);
PELMORA_EXPORT VekGeodesic* CreateGeodesicPointDir(VekGeoFactory* factory, const VekSurface* surface,
                                                   const VekSurParam* start, const VekMathVector* direction,
                                                   double length, double tolerance, VekSkillValue skill);
// The first function finds the places at a given geodesic distance from a centre, in the directions from `angle0` to
// `angle1`, in radians, counted from `direction` or, when that is null, from the u direction. The centre may be the tip
// of a cone or of a triangular sail, where the angles are those that one sees from above the tip. The second function
// finds the places at a given geodesic distance from a curve: on its left when the distance is positive. They end
// square to the ends of the curve, which may be short of a border: VekCreateExtrapolation (ExtensionFactories.h)
// lengthens the result. Both cut their curves at the seams of the surface, a full circle too, and find nothing at the
// distance 0. Parallels at straight distances are made as blends are (pelmora/blend/VekParallelConnectTool.h).
PELMORA_EXPORT VekGeodesicOperator* CreateGeodesicCircle(VekGeoFactory* factory, const VekSurface* surface,
                                                         const VekSurParam* centre, double radius,
                                                         const VekMathVector* direction, double angle0, double angle1,
                                                         VekSkillValue skill);
PELMORA_EXPORT VekGeodesicOperator* CreateGeodesicParallel(VekGeoFactory* factory, const VekPCurve* curve,
                                                           double distance, VekSkillValue skill);
