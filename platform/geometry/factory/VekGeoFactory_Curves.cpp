// Curves in space and laws of the factory.
#include "VekCircle.h"
#include "VekCompositeLaw.h"
#include "VekConstantLaw.h"
#include "VekCreationChecks.h"
#include "VekEllipse.h"
#include "VekHelix.h"
#include "VekHyperbola.h"
#include "VekLine.h"
#include "VekLinearLaw.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathFunctionX.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekParabola.h"
#include "VekPlane.h"
#include "VekPoint.h"
#include "VekReportIf.h"
#include "VekSplineCurve.h"
#include "VekSplineLaw.h"

using namespace VekCreation;

// The line's parameter is the length from p towards q: for (0, 0, 0) and (3, 4, 0) it runs from 0
// to 5. Limits replace this range but not the direction, so -1 to 7 starts one unit before p.
VekLine* VekGeoFactory::CreateLine(const VekMathPoint& p, const VekMathPoint& q, VekCrvLimits* limits) {
  RequireFinite(p), RequireFinite(q);
  const VekMathVector chord = q - p;
  const double length = chord.Norm();
  // Tested before the direction is built, since a chord of no length has none.
  if (length <= tolerance_.Epsg()) return Refuse("Both ends are one place");
  double low = 0, high = length;
  if (limits) {
    constexpr char kNoLength[] = "The limits are not defined, or have no length";
    if (limits->IsEmpty()) return Refuse(kNoLength);
    limits->GetExtremities(low, high);
    RequireFinite({low, high});
    if (high - low <= tolerance_.Epsg()) return Refuse(kNoLength);
  }
  return VekMakeGeometry<VekLine>(this, p, VekMathDirection(chord), low, high);
}
VekLine* VekGeoFactory::CreateLine(const VekMathPoint& p, const VekMathDirection& direction) {
  RequireFinite(p), RequireFinite({direction[0], direction[1], direction[2]});
  if (direction.SquareNorm() == 0) return Refuse("The direction is null");
  // Without a second point, the line reaches modelSize_ to both sides of p.
  return VekMakeGeometry<VekLine>(this, p, VekMathDirection(direction), -modelSize_, modelSize_);
}
VekLine* VekGeoFactory::CreateLine(VekPoint* p, VekPoint* q) {
  if (!Belongs(this, p) || !Belongs(this, q)) return nullptr;
  return CreateLine(p->GetMathPoint(), q->GetMathPoint());
}

VekCircle* VekGeoFactory::CreateCircle(double radius, const VekMathPlane& plane, double a0, double a1) {
  RequireFinite({radius}), RequireFinite(plane.GetOrigin());
  if (!IsRadius(this, radius)) return nullptr;
  // a0 and a1 are copies, so an adjustment by ArrangeAngles reaches the circle but not the caller.
  ArrangeAngles(tolerance_, radius, a0, a1);
  return VekMakeGeometry<VekCircle>(this, plane, radius, a0, a1);
}
VekCircle* VekGeoFactory::CreateCircle(double radius, const VekMathPlane& plane) {
  return CreateCircle(radius, plane, 0, Vek2PI);
}
VekCircle* VekGeoFactory::CreateCircle(double radius, VekPlane* plane) {
  if (!Belongs(this, plane)) return nullptr;
  VekMathPlane frame;
  plane->GetPlane(frame);
  return CreateCircle(radius, frame);
}

VekEllipse* VekGeoFactory::CreateEllipse(double a, double b, const VekMathPlane& plane, double a0, double a1) {
  RequireFinite({a, b}), RequireFinite(plane.GetOrigin());
  if (!IsRadius(this, a) || !IsRadius(this, b)) return nullptr;
  // For half axes 3 and 4 the radius passed is 5, a bound that no point of the ellipse exceeds.
  ArrangeAngles(tolerance_, std::hypot(a, b), a0, a1);
  return VekMakeGeometry<VekEllipse>(this, plane, a, b, a0, a1);
}
VekCurve* VekGeoFactory::CreateParabola(double focalParam, const VekMathPlane& plane, double t0, double t1) {
  RequireFinite({focalParam, t0, t1}), RequireFinite(plane.GetOrigin());
  if (!IsRadius(this, focalParam)) return nullptr;
  if (t1 - t0 <= tolerance_.Epsg()) return Refuse("The second end lies behind the first one");
  // The square can overflow where t itself is finite: t1 = 1e200 with focalParam 1 gives 1e400,
  // beyond the range of a double.
  RequireFinite({t0 * t0 / focalParam, t1 * t1 / focalParam});
  return VekMakeGeometry<VekParabola>(this, plane, focalParam, t0, t1);
}
VekCurve* VekGeoFactory::CreateHyperbola(double a, double b, const VekMathPlane& plane, double t0, double t1) {
  RequireFinite({a, b, t0, t1}), RequireFinite(plane.GetOrigin());
  if (!IsRadius(this, a) || !IsRadius(this, b)) return nullptr;
  // The parameter is not a length, so its range is scaled to one: with a = 3 and b = 4, a range of
  // 0.01 counts as 0.05.
  if ((t1 - t0) * std::hypot(a, b) <= tolerance_.Epsg()) return Refuse("The second end lies behind the first one");
  // cosh grows exponentially and leaves the range of a double a little above 710, on the negative
  // side as well, so finite parameters alone are not enough.
  RequireFinite({std::hypot(a, b) * std::cosh(t0), std::hypot(a, b) * std::cosh(t1)});
  return VekMakeGeometry<VekHyperbola>(this, plane, a, b, t0, t1);
}

VekCurve* VekGeoFactory::CreateHelix(const VekMathAxis& axis, const VekMathPoint& start, double pitch, double angle0,
                                     double angle1, double slope) {
  RequireFinite({pitch, angle0, angle1, slope}), RequireFinite(start), RequireFinite(axis.GetOrigin());
  const VekMathVector arm = start - axis.GetOrigin(), up = axis.GetThirdDirection();
  // The part of the arm along the axis is taken away, and the rest is the distance from it. With
  // the axis through the origin along z and start (3, 4, 7), 7 goes and (3, 4, 0) leaves 5. up
  // must have unit length for this.
  const double radius = (arm - up * (arm * up)).Norm();
  if (!IsRadius(this, radius)) return nullptr;
  // This is the arc length around the axis, so it ignores pitch, which is not restricted here
  // beyond being finite.
  if ((angle1 - angle0) * radius <= tolerance_.Epsg()) return Refuse("The second angle is larger than the first one");
  // At pi / 2 the tangent of the slope has no finite value, hence the bounds are excluded.
  if (std::fabs(slope) >= VekPIBY2) return Refuse("The slope of a helix lies between -pi / 2 and pi / 2");
  return VekMakeGeometry<VekHelix>(this, axis, start, pitch, angle0, angle1, slope);
}

VekSplineCurve* VekGeoFactory::CreateSpline(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& points,
                                            const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int ix,
                                            int iy, int iz) {
  const int columns[] = {ix, iy, iz};
  const VekSplineData data = VekSplineData::FromSets(params, points, d1, d2, columns, 3);
  // Fewer than two nodes give null, so Check sees only data with at least one segment.
  if (data.GetNumberOfNodes() < 2) return nullptr;
  data.Check();
  return VekMakeGeometry<VekSplineCurve>(this, data);
}
VekSplineCurve* VekGeoFactory::CreateSpline(const VekMathSetOfPointsND* params, const VekMathSetOfPointsND* points,
                                            const VekMathSetOfPointsND* d1, const VekMathSetOfPointsND* d2, int ix,
                                            int iy, int iz) {
  return VekReportIf(!(params && points && d1 && d2)) ? nullptr : CreateSpline(*params, *points, *d1, *d2, ix, iy, iz);
}
VekSplineCurve* VekGeoFactory::CreateSpline(const VekMathSetOfPointsND& points, int ix, int iy, int iz,
                                            const double* params) {
  const int columns[] = {ix, iy, iz};
  if (points.GetNumberOfPoints() < 2) return nullptr;
  const VekSplineData data = VekSplineData::Interpolate(points, columns, 3, params, tolerance_);
  // Counted again, because these are the nodes that Interpolate made and not the points passed in.
  if (data.GetNumberOfNodes() < 2) return nullptr;
  data.Check();
  return VekMakeGeometry<VekSplineCurve>(this, data);
}
VekSplineCurve* VekGeoFactory::CreateSpline(const VekMathSetOfPointsND* points, int ix, int iy, int iz,
                                            const double* params) {
  return VekReportIf(!points) ? nullptr : CreateSpline(*points, ix, iy, iz, params);
}

VekNurbsCurve* VekGeoFactory::CreateNurbsCurve(const VekKnotVector& knots, int isRational,
                                               const VekMathSetOfPoints& poles, const double* weights,
                                               int parameterization) {
  RequireOption(parameterization);
  if (VekReportIf(isRational && !weights)) return nullptr;
  CheckKnots(knots, poles.GetSize());
  return VekMakeGeometry<VekNurbsCurve>(this, knots, isRational, GetPoles(poles).data(),
                                        isRational ? weights : nullptr);
}

// --- laws

VekLaw* VekGeoFactory::CreateConstantLaw(double t0, double t1, double value) {
  RequireFinite({t0, t1, value});
  // Equal or reversed ends give null without a message.
  return t0 < t1 ? VekMakeGeometry<VekConstantLaw>(this, t0, t1, value) : nullptr;
}
VekLaw* VekGeoFactory::CreateLinearLaw(double t0, double y0, double t1, double y1) {
  RequireFinite({t0, y0, t1, y1});
  return t0 < t1 ? VekMakeGeometry<VekLinearLaw>(this, t0, y0, t1, y1) : nullptr;
}

namespace {

// Wants each entry larger than the one before: 0, 1, 1 gives false. All are checked for finiteness
// first, as a NaN would pass the comparison below. A single entry counts as increasing.
bool IsIncreasing(int n, const double* params) {
  for (int i = 0; i < n; ++i) RequireFinite({params[i]});
  for (int i = 1; i < n; ++i)
    if (params[i] <= params[i - 1]) return false;
  return true;
}

}  // namespace

VekSplineLaw* VekGeoFactory::CreateSplineLaw(int n, const double* params, const double* values) {
  if (VekReportIf(!params || !values)) return nullptr;
  if (n < 2 || !IsIncreasing(n, params)) return nullptr;
  for (int i = 0; i < n; ++i) RequireFinite({values[i]});
  return VekMakeGeometry<VekSplineLaw>(this, n, params, values);
}
VekSplineLaw* VekGeoFactory::CreateSplineLaw(const VekSplineLaw* model) {
  if (VekReportIf(!model)) return nullptr;
  RequireAlive(*model);
  // The cast relies on the copy having the type of its model. The model is not tested with
  // Belongs, so it may come from another factory.
  return static_cast<VekSplineLaw*>(model->CopyInto(this));
}
VekCompositeLaw* VekGeoFactory::CreateCompositeLaw(int pieces, const double* params,
                                                   VekMathFunctionX* const* localFunctions) {
  bool complete = params && localFunctions;
  // Stops at the first null, and does not touch localFunctions when either array is missing.
  for (int i = 0; complete && i < pieces; ++i) complete = localFunctions[i] != nullptr;
  if (VekReportIf(!complete)) return nullptr;
  // Each piece lies between two bounds, so params must have one entry more than localFunctions.
  if (pieces < 1 || !IsIncreasing(pieces + 1, params)) return nullptr;
  // Each function counts from the start of its own piece: with params 0, 2, 5 the first is checked
  // on 0 to 2 and the second on 0 to 3.
  for (int i = 0; i < pieces; ++i) RequireFinite(*localFunctions[i], 0, params[i + 1] - params[i]);
  return VekMakeGeometry<VekCompositeLaw>(this, pieces, params, localFunctions);
}
