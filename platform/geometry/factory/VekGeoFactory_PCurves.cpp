// Curves in parameter planes.
#include <algorithm>
#include <cmath>

#include "VekCreationChecks.h"
#include "VekMathAxis2D.h"
#include "VekMathConstants.h"
#include "VekMathFunctionX.h"
#include "VekMathSetOfPointsND.h"
#include "VekPCircle.h"
#include "VekPCurveEquation.h"
#include "VekPEllipse.h"
#include "VekPHyperbola.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPParabola.h"
#include "VekPSpline.h"
#include "VekReportIf.h"
#include "VekSurface.h"

using namespace VekCreation;

// The ends are compared with the operator of VekSurParam, not with the tolerance of the factory.
// Parameters need not be lengths, so two ends very close in numbers may still lie well apart on
// the surface.
VekPLine* VekGeoFactory::CreatePLine(const VekSurParam& a, const VekSurParam& b, VekSurface* surface) {
  if (!Belongs(this, surface)) return nullptr;
  RequireFinite({a.GetParamU(), a.GetParamV(), b.GetParamU(), b.GetParamV()});
  if (a == b) return nullptr;
  return VekMakeGeometry<VekPLine>(this, a, b, surface);
}

namespace {

// A right-handed frame: the second direction is the first after a quarter turn counter-clockwise.
// With angle 0 the directions are exactly (1, 0) and (0, 1), so parameter angles of a curve placed
// in it count from the u axis.
VekMathAxis2D FrameAt(double u, double v, double angle = 0) {
  const double c = std::cos(angle), s = std::sin(angle);
  return {VekMathPoint2D(u, v), VekMathVector2D(c, s), VekMathVector2D(-s, c)};
}
// Covers the origin only; the two directions of the axis pass through unexamined.
void RequireFinite(const VekMathAxis2D& axis) {
  // Inside the unnamed namespace the plain name finds this function first and hides the one for
  // lists of numbers, so the qualification is needed.
  VekCreation::RequireFinite({axis.GetOrigin().GetX(), axis.GetOrigin().GetY()});
}

// Parameters need not be lengths: where those of a face of 100 m run from 0 to 1, a hole of 50 mm has a radius of
// 0.0005. So a radius below the resolution counts with its size in space.
double MeasureRadius(double radius, const VekMathPoint2D& centre, const VekSurface& surface) {
  // Written as a negation so that NaN takes this exit too. Zero, negative and NaN radii come back
  // as they are, for IsRadius to judge, and the surface is evaluated only for tiny positive ones.
  if (!(radius > 0 && radius <= surface.GetToleranceObject().Resolution())) return radius;
  VekMathVector alongU, alongV;
  surface.EvalFirstDeriv(surface.CreateParam(centre.GetX(), centre.GetY()), alongU, alongV);
  // The factor is at least 1, so the measure is never below the radius itself. With derivatives of
  // length 100 and 3 at the centre, a radius of 0.0005 counts as 0.05. The derivatives are taken
  // at the centre alone, which suits a circle this small.
  return radius * std::max({1., alongU.Norm(), alongV.Norm()});
}

}  // namespace

VekPCircle* VekGeoFactory::CreatePCircle(double radius, const VekSurParam& centre, double a0, double a1,
                                         VekSurface* surface) {
  if (!Belongs(this, surface)) return nullptr;
  VekCreation::RequireFinite({radius, centre.GetParamU(), centre.GetParamV()});
  // The size in space serves only the two checks below. The curve itself is made with the radius
  // in parameters, as the caller gave it; passing on the size would blow up the circle.
  const double size = MeasureRadius(radius, {centre.GetParamU(), centre.GetParamV()}, *surface);
  if (!IsRadius(this, size)) return nullptr;
  ArrangeAngles(tolerance_, size, a0, a1);
  return VekMakeGeometry<VekPCircle>(this, surface, FrameAt(centre.GetParamU(), centre.GetParamV()), radius, a0, a1);
}
VekPCircle* VekGeoFactory::CreatePCircle(double radius, const VekSurParam& centre, VekSurface* surface) {
  return CreatePCircle(radius, centre, 0, Vek2PI, surface);
}

// Finds the circle through three points, then hands centre and end angles to the overload above,
// which also checks the surface. Points (0, 0), (1, 1), (2, 0) give cross = -2, the centre (1, 0)
// and radius 1; as cross is negative, the arc runs from angle 0 at the last point to pi at the
// first, and passes the middle one on its way.
VekPCircle* VekGeoFactory::CreatePCircle(const VekSurParam& start, const VekSurParam& middle, const VekSurParam& end,
                                         VekSurface* surface) {
  // Relative to the first point: the centre must not lose digits where the parameters are large.
  const double u0 = start.GetParamU(), v0 = start.GetParamV();
  const double ux = middle.GetParamU() - u0, vx = middle.GetParamV() - v0;
  const double uy = end.GetParamU() - u0, vy = end.GetParamV() - v0;
  VekCreation::RequireFinite({u0, v0, ux, vx, uy, vy});
  const double cross = ux * vy - uy * vx;
  const double a = std::hypot(ux, vx), b = std::hypot(uy, vy), c = std::hypot(uy - ux, vy - vx);
  constexpr double kAligned = 1e-12;  // sine of the angle in the middle
  // The cross product equals a * c times the sine of the angle at the middle point, so comparing
  // it with a * c judges the shape and not the size of the triangle. This also keeps the division
  // by cross below away from zero. Coinciding points are caught by the lengths, since they have no
  // angle.
  if (a == 0 || c == 0 || b == 0 || std::fabs(cross) <= kAligned * a * c) return nullptr;
  // The centre p, seen from the first point, is as far from it as from the other two: 2 * p * x =
  // a * a and 2 * p * y = b * b, for the offsets x and y of the middle and the end. These two
  // linear equations are solved by determinants, with cross as the denominator.
  const double u = (vy * a * a - vx * b * b) / (2 * cross), v = (ux * b * b - uy * a * a) / (2 * cross);
  const double radius = std::hypot(u, v);
  // A p-circle runs with growing angle: through three points the other way round it starts at the last one.
  const double atStart = std::atan2(-v, -u), atEnd = std::atan2(vy - v, uy - u);
  const VekSurParam centre(u0 + u, v0 + v, start.GetReference());
  return cross > 0 ? CreatePCircle(radius, centre, atStart, atEnd, surface)
                   : CreatePCircle(radius, centre, atEnd, atStart, surface);
}

// The cast holds because the overload called here returns either null or a VekPEllipse. Angle and
// centre are checked before FrameAt uses them; the semi-axes are checked in the overload.
VekPEllipse* VekGeoFactory::CreatePEllipse(double a, double b, double axisAngle, const VekSurParam& centre, double a0,
                                           double a1, VekSurface* surface) {
  VekCreation::RequireFinite({axisAngle, centre.GetParamU(), centre.GetParamV()});
  const double range[] = {a0, a1};
  return static_cast<VekPEllipse*>(
      CreatePEllipse(FrameAt(centre.GetParamU(), centre.GetParamV(), axisAngle), a, b, range, surface));
}
// Without t0t1 the ellipse is a full one, from 0 to 2 pi. Otherwise t0t1 must point to two values.
VekPCurve* VekGeoFactory::CreatePEllipse(const VekMathAxis2D& axis, double a, double b, const double* t0t1,
                                         VekSurface* surface) {
  if (!Belongs(this, surface)) return nullptr;
  ::RequireFinite(axis), VekCreation::RequireFinite({a, b});
  const double sizes[] = {MeasureRadius(a, axis.GetOrigin(), *surface), MeasureRadius(b, axis.GetOrigin(), *surface)};
  if (!IsRadius(this, sizes[0]) || !IsRadius(this, sizes[1])) return nullptr;
  double t0 = t0t1 ? t0t1[0] : 0, t1 = t0t1 ? t0t1[1] : Vek2PI;
  // The hypotenuse is no smaller than either semi-axis: sizes of 3 and 4 count as 5.
  ArrangeAngles(tolerance_, std::hypot(sizes[0], sizes[1]), t0, t1);
  return VekMakeGeometry<VekPEllipse>(this, surface, axis, a, b, t0, t1);
}

VekPCurve* VekGeoFactory::CreatePParabola(const VekMathAxis2D& axis, double p, const double* t0t1,
                                          VekSurface* surface) {
  if (!Belongs(this, surface)) return nullptr;
  ::RequireFinite(axis), VekCreation::RequireFinite({p});
  if (!IsRadius(this, MeasureRadius(p, axis.GetOrigin(), *surface))) return nullptr;
  // Without a range: as far as the model reaches.
  const double reach = std::fmin(modelSize_, std::sqrt(2 * p * modelSize_));
  // With p = 2 and a model size of 100, reach is the smaller of 100 and sqrt(400) = 20, and t * t
  // / (2 * p) is 100 there. With p = 200 the root is 200, so the model size itself is the limit.
  const double t0 = t0t1 ? t0t1[0] : -reach, t1 = t0t1 ? t0t1[1] : reach;
  // A finite end can still overflow when squared, so the squares are checked and not just the
  // ends.
  VekCreation::RequireFinite({t0 * t0 / p, t1 * t1 / p});
  // The ends are not swapped: a range given in falling order has a negative length and yields null
  // as well.
  if (t1 - t0 <= tolerance_.Epsg()) return nullptr;
  return VekMakeGeometry<VekPParabola>(this, surface, axis, p, t0, t1);
}
VekPCurve* VekGeoFactory::CreatePHyperbola(const VekMathAxis2D& axis, double a, double b, const double* t0t1,
                                           VekSurface* surface) {
  if (!Belongs(this, surface)) return nullptr;
  ::RequireFinite(axis), VekCreation::RequireFinite({a, b});
  const double sizes[] = {MeasureRadius(a, axis.GetOrigin(), *surface), MeasureRadius(b, axis.GetOrigin(), *surface)};
  if (!IsRadius(this, sizes[0]) || !IsRadius(this, sizes[1])) return nullptr;
  // At this parameter the larger semi-axis times sinh equals the model size. For a = 3, b = 4 and
  // a size of 100 that is asinh(25), about 3.91.
  const double reach = std::asinh(modelSize_ / std::fmax(a, b));
  const double t0 = t0t1 ? t0t1[0] : -reach, t1 = t0t1 ? t0t1[1] : reach;
  // cosh grows exponentially and overflows a double near 710, so a harmless looking range may
  // reach infinity. The hypotenuse bounds both semi-axes, so one check an end is enough.
  VekCreation::RequireFinite({std::hypot(a, b) * std::cosh(t0), std::hypot(a, b) * std::cosh(t1)});
  if ((t1 - t0) * std::hypot(a, b) <= tolerance_.Epsg()) return nullptr;
  return VekMakeGeometry<VekPHyperbola>(this, surface, axis, a, b, t0, t1);
}

// iu and iv name the columns of the sets that hold u and v; their order in the array decides which
// becomes the first coordinate. Fewer than two nodes give null before Check looks at the data.
VekPSpline* VekGeoFactory::CreatePSpline(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& points,
                                         const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int iu, int iv,
                                         VekSurface* surface) {
  if (!Belongs(this, surface)) return nullptr;
  const int columns[] = {iu, iv};
  const VekSplineData data = VekSplineData::FromSets(params, points, d1, d2, columns, 2);
  if (data.GetNumberOfNodes() < 2) return nullptr;
  data.Check();
  return VekMakeGeometry<VekPSpline>(this, surface, data);
}
VekPSpline* VekGeoFactory::CreatePSpline(const VekMathSetOfPointsND* params, const VekMathSetOfPointsND* points,
                                         const VekMathSetOfPointsND* d1, const VekMathSetOfPointsND* d2, int iu, int iv,
                                         VekSurface* surface) {
  // Each of the four sets is needed, so one missing pointer ends the call before anything is
  // dereferenced.
  return VekReportIf(!(params && points && d1 && d2)) ? nullptr
                                                      : CreatePSpline(*params, *points, *d1, *d2, iu, iv, surface);
}
VekPSpline* VekGeoFactory::CreatePSpline(const VekMathSetOfPointsND& points, int iu, int iv, VekSurface* surface,
                                         const double* params) {
  if (!Belongs(this, surface) || points.GetNumberOfPoints() < 2) return nullptr;
  const int columns[] = {iu, iv};
  const VekSplineData data = VekSplineData::Interpolate(points, columns, 2, params, tolerance_);
  // Counted again after interpolation, so that nothing here relies on every point having become a
  // node.
  if (data.GetNumberOfNodes() < 2) return nullptr;
  data.Check();
  return VekMakeGeometry<VekPSpline>(this, surface, data);
}
VekPSpline* VekGeoFactory::CreatePSpline(const VekMathSetOfPointsND* points, int iu, int iv, VekSurface* surface,
                                         const double* params) {
  return VekReportIf(!points) ? nullptr : CreatePSpline(*points, iu, iv, surface, params);
}

VekPNurbs* VekGeoFactory::CreatePNurbs(const VekKnotVector& knots, int isRational, const double* uvPoles,
                                       const double* weights, VekSurface* surface, int parameterization) {
  if (!Belongs(this, surface)) return nullptr;
  RequireOption(parameterization);
  // Weights are asked for only when the curve is rational. If it is not, null is passed on below
  // even where the caller gave some.
  if (VekReportIf(!uvPoles || (isRational && !weights))) return nullptr;
  // uvPoles carries no length, so the knots are compared with their own number of control points.
  // The caller must supply that many poles.
  CheckKnots(knots, knots.GetNumberOfControlPoints());
  return VekMakeGeometry<VekPNurbs>(this, surface, knots, isRational, uvPoles, isRational ? weights : nullptr);
}

// The limits are widened to contain the definition: t0 = 0, t1 = 1 with tMin = 0.2, tMax = 3 gives
// limits of 0 and 3. The two functions are checked between t0 and t1 only, not over the wider
// limits.
VekPCurveEquation* VekGeoFactory::CreatePCurveEquation(const VekMathFunctionX* u, const VekMathFunctionX* v, double t0,
                                                       double t1, double tMin, double tMax, VekSurface* surface) {
  if (!Belongs(this, surface)) return nullptr;
  if (VekReportIf(!u || !v)) return nullptr;
  VekCreation::RequireFinite({t0, t1, tMin, tMax});
  const double epsilon = tolerance_.Epsg();
  if (t1 - t0 <= epsilon) return nullptr;
  VekCreation::RequireFinite(*u, t0, t1), VekCreation::RequireFinite(*v, t0, t1);
  // A definition narrower than the limits asked for: the limits hold.
  return VekMakeGeometry<VekPCurveEquation>(this, surface, u, v, t0, t1, std::fmin(t0, tMin), std::fmax(t1, tMax));
}
