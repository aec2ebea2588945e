/*
 * Turns a section given by waves of an angle into p-curves and a space curve. On the surface, and
 * on the plane where the denominator varies, the p-curves are equations in u; a constant
 * denominator makes the one on the plane an ellipse. In space, a cone's conic is derived from its
 * equation and its range is measured along the track, while other surfaces lift the plane's
 * p-curve. If that yields no curve, the arcs are approximated instead.
 */
#include "VekPlnSurResultCurve.h"

#include <algorithm>
#include <cmath>

#include "VekCone.h"
#include "VekEllipse.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekMathFractionXDel.h"
#include "VekMathLinearX.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathTransformation1D.h"
#include "VekMathTrigonometricX.h"
#include "VekPCurveEquation.h"
#include "VekPEllipse.h"
#include "VekPlane.h"
#include "VekSurSurPair.h"

// The call names the base class because the override here only returns true and would leave the
// arcs unmade.
VekMathSetOfPointsND* VekPlnSurResultCurve::Approximate(int which) {
  VekSurSurResultCurve::ComputeConstructionData();
  return Data(which);
}

// Parameter k of the section as a function of u.
std::unique_ptr<VekMathFunctionX> VekPlnSurResultCurve::CreateFunction(int k) const {
  // The angle is u / unit plus a shift s, so A cos + B sin expands to (A cos s + B sin s) cos(u /
  // unit) + (B cos s - A sin s) sin(u / unit). For A = 1, B = 0 and s = pi/2 this is -sin(u /
  // unit).
  const double cosine = std::cos(map_.b), sine = std::sin(map_.b), frequency = 1 / map_.unit;
  const auto make = [&](const VekAngularSection::Wave& w) {
    return new VekMathTrigonometricX(w.a * cosine + w.b * sine, w.b * cosine - w.a * sine, w.c, frequency,
                                     pair_->tolerance);
  };
  const VekAngularSection::Wave &n = section_.GetNumerator(k), &d = section_.GetDenominator();
  // A constant denominator is divided out, which leaves a plain wave instead of a fraction.
  if (d.a == 0 && d.b == 0) return std::unique_ptr<VekMathFunctionX>(make(n * (1 / d.c)));
  return std::make_unique<VekMathFractionXDel>(make(n), make(d), pair_->tolerance);
}

VekPCurve* VekPlnSurResultCurve::CreatePCurve(int side, VekGeoFactory* factory) const {
  const VekAngularSection::Wave& d = section_.GetDenominator();
  // Here x and y are both a centre plus cosine and sine terms, so the two coefficient vectors span
  // an ellipse that runs directly in the angle.
  if (side == planeSide_ && d.a == 0 && d.b == 0) {
    VekPConicFrame axes;
    for (int k = 0; k < 2; ++k) {
      const VekAngularSection::Wave& n = section_.GetNumerator(k + 1);
      axes.center[k] = n.c / d.c, axes.first[k] = n.a / d.c, axes.second[k] = n.b / d.c;
    }
    VekMathTransformation1D map;
    return VekPEllipse::CreateFromAxes(factory, pair_->surface[side], axes, angles_.start, angles_.end, 1, map);
  }
  const double start = map_.ToParameter(angles_.start), end = map_.ToParameter(angles_.end);
  const VekMathLinearX own(1, 0);
  // On the surface the first parameter is u itself and the second is v, function 0; on the plane
  // they are x and y, functions 1 and 2. Both sides share the same range in u.
  const std::unique_ptr<VekMathFunctionX> first = side == planeSide_ ? CreateFunction(1) : nullptr;
  const std::unique_ptr<VekMathFunctionX> second = CreateFunction(side == planeSide_ ? 2 : 0);
  return factory->CreatePCurveEquation(first ? first.get() : &own, second.get(), start, end, start, end,
                                       pair_->surface[side]);
}

namespace {

// A conic in space: its centre (of a parabola its vertex), its axes and the sizes along them.
struct Conic {
  enum Kind { kEllipse, kParabola, kHyperbola } kind;
  double a, b;
  VekMathPoint centre;
  VekMathVector first, second;

  // The variable by which such a conic is made, at one of its points.
  double Locate(const VekMathPoint& p) const {
    const double x = (p - centre) * first, y = (p - centre) * second;
    return kind == kEllipse ? std::atan2(y / b, x / a) : kind == kHyperbola ? std::asinh(y / b) : y;
  }
};

// The section of a cone is symmetric about the line that leads in the plane from the foot of the apex along the axis.
// With x counted there, kind and size follow from the equation of the cone; a point of the section shows the branch.
Conic FindConic(const VekCone& cone, const VekMathPlane& plane, const VekMathPoint& inside) {
  VekMathAxis system;
  VekMathPoint apex;
  cone.GetAxis(system), cone.GetApex(apex);
  const VekMathVector normal = plane.GetNormal(), axis = system.GetThirdDirection();
  const double height = (apex - plane.GetOrigin()) * normal, cosine = axis * normal;
  // The axis projected into the plane gives the line of symmetry; the axis must not be parallel to
  // the normal, as the projection is divided by its length.
  VekMathVector along = axis - normal * cosine;
  const double sine = along.Norm(), slope = std::sin(cone.GetAngle()), square = slope * slope;
  along = along / sine;
  Conic conic{Conic::kParabola, 0, 1, apex - normal * height, along, normal ^ along};
  // With x and y from the foot, the cone reads q x^2 - 2 height cosine sine x + height^2 (cosine^2
  // - square) = square y^2, so the sign of q decides the kind. For square 0.5, height 1 and sine^2
  // 0.25, q is -0.25: an ellipse with a = 0.5 / 0.25 = 2 and b = sqrt(2).
  const double q = (sine - slope) * (sine + slope);
  constexpr double kFlat = 1e-9;  // an ellipse or a hyperbola this long is a parabola as far as models reach
  if (std::fabs(q) < kFlat) {
    // Without the term in x^2 the vertex is where y = 0, and a is the factor in y^2 = 2 a x.
    conic.centre = conic.centre + along * (height * (cosine * cosine - square) / (2 * cosine * sine));
    conic.a = std::fabs(height * cosine * sine) / square;
  } else {
    conic.kind = q > 0 ? Conic::kHyperbola : Conic::kEllipse;
    conic.centre = conic.centre + along * (height * cosine * sine / q);
    conic.a = std::fabs(height) * slope * std::sqrt(1 - square) / std::fabs(q);
    conic.b = std::fabs(height) * std::sqrt((1 - square) / std::fabs(q));
  }
  // A parabola opens against along when height * cosine is positive; a hyperbola needs its first
  // axis towards the branch in use. An ellipse has no such side.
  const bool isTurned = conic.kind == Conic::kParabola ? height * cosine > 0 : (inside - conic.centre) * along < 0;
  if (conic.kind != Conic::kEllipse && isTurned) conic.first = along * -1.;
  return conic;
}

}  // namespace

VekCurve* VekPlnSurResultCurve::CreateExactCurve() {
  const VekSurface* const basic = pair_->surface[1 - planeSide_]->GetBasicSurface();
  VekCurve* curve = nullptr;
  if (basic->IsATypeOf(VekCone::kType))
    curve = CreateConic(*static_cast<const VekCone*>(basic));
  else if (const VekPCurve* const ellipse = GetPCurve(planeSide_, 0))
    curve = ellipse->Create3DCurve(pair_->factory);
  if (!curve) Approximate(0);  // too small or too large for a conic
  return curve;
}

VekCurve* VekPlnSurResultCurve::CreateConic(const VekCone& cone) const {
  VekMathPlane plane;
  static_cast<const VekPlane*>(pair_->surface[planeSide_]->GetBasicSurface())->GetPlane(plane);
  const int n = track_->GetNumberOfPoints();
  // The middle point of the track picks the branch.
  Conic conic = FindConic(cone, plane, pair_->EvalPoint(planeSide_, (*track_)[(n - 1) / 2]));
  double start = conic.Locate(pair_->EvalPoint(planeSide_, (*track_)[0])), last = start, length = 0;
  for (int i = 1; i < n; ++i) {
    const double next = conic.Locate(pair_->EvalPoint(planeSide_, (*track_)[i]));
    // The angle from atan2 jumps at pi, so each step is reduced to at most half a turn: from 3.0
    // to -3.0 counts as 0.28, not -6. Summing steps also keeps a full turn from becoming zero,
    // provided neighbouring points are less than half a turn apart.
    length += conic.kind == Conic::kEllipse ? std::remainder(next - last, Vek2PI) : next - last;
    last = next;
  }
  // Mirroring the second axis negates the variable at each point, so a run from 1 down to 0.5
  // becomes one from -1 up to -0.5 through the same places.
  if (length < 0) conic.second = conic.second * -1., start = -start, length = -length;
  VekGeoFactory* const factory = pair_->factory;
  const VekMathPlane frame(conic.centre, conic.first, conic.second);
  switch (conic.kind) {
    case Conic::kEllipse:
      return factory->CreateEllipse(conic.a, conic.b, frame, start, start + length);
    case Conic::kParabola:
      return factory->CreateParabola(conic.a, frame, start, start + length);
    default:
      return factory->CreateHyperbola(conic.a, conic.b, frame, start, start + length);
  }
}
