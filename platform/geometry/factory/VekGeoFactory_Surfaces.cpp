// Surfaces of the factory.
#include "VekCone.h"
#include "VekCreationChecks.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekGeometricObjectsInputError.h"
#include "VekKnotVector.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSpreadOverArcs.h"
#include "VekStraighten.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"

using namespace VekCreation;

VekPlane* VekGeoFactory::CreatePlane(const VekMathPlane& plane) { return VekMakeGeometry<VekPlane>(this, plane); }
VekPlane* VekGeoFactory::CreatePlane(const VekMathPoint& origin, const VekMathPoint& p1, const VekMathPoint& p2) {
  RequireFinite(origin), RequireFinite(p1), RequireFinite(p2);
  const VekMathVector u = p1 - origin, v = p2 - origin;
  VekMathPlane plane;
  // The lengths are tested first because a very short vector has no dependable direction. Points
  // on one line pass that test and are left to plane.Set, whose result other than 0 means failure.
  if (u.Norm() <= tolerance_.Epsg() || v.Norm() <= tolerance_.Epsg() || plane.Set(origin, u, v) != 0)
    return Refuse("Three points of a plane do not lie on one line");
  return CreatePlane(plane);
}

namespace {

// The origin is checked before VekStraighten works with the axis.
VekMathAxis Straighten(const VekMathAxis& typed) {
  VekCreation::RequireFinite(typed.GetOrigin());
  return VekStraighten(typed);
}

// Puts two ends into increasing order; false when they are one.
bool Arrange(double epsilon, double& low, double& high) {
  // Must come first: comparisons with NaN are false, so without it NaN would end up reported as
  // two equal ends. The ends are references, so 5 and 2 come back to the caller as 2 and 5.
  VekCreation::RequireFinite({low, high});
  if (low > high) std::swap(low, high);
  if (high - low > epsilon) return true;
  VekCreation::Refuse("Both ends are one place");
  return false;
}

}  // namespace

VekCylinder* VekGeoFactory::CreateCylinder(const VekMathAxis& typed, double radius, double h0, double h1, double a0,
                                           double a1) {
  const VekMathAxis axis = Straighten(typed);
  RequireFinite({radius});
  // Arrange changes h0 and h1 in place, so the cylinder below gets them in increasing order.
  if (!IsRadius(this, radius) || !Arrange(tolerance_.Epsg(), h0, h1)) return nullptr;
  ArrangeAngles(tolerance_, radius, a0, a1);
  return VekMakeGeometry<VekCylinder>(this, axis, radius, h0, h1, a0, a1);
}

VekCone* VekGeoFactory::CreateCone(const VekMathAxis& typed, double refRadius, double slope, double a0, double a1,
                                   double l0, double l1) {
  const VekMathAxis axis = Straighten(typed);
  RequireFinite({refRadius, slope});
  const double epsilon = tolerance_.Epsg(), flat = tolerance_.AngleEpsilon();
  // A reference radius of 0 is allowed: the cone is then measured from its tip.
  if (refRadius < 0 || refRadius > maxRadius_)
    return Refuse("The reference radius of a cone is not negative, and fits into the model");
  if (slope <= flat || slope >= VekPIBY2 - flat)
    return Refuse(
        "A cone widens along its axis: its slope lies between 0 and pi / 2. For one that narrows, turn the axis");
  if (!Arrange(epsilon, l0, l1)) return nullptr;
  // The radius at length l is refRadius + l * c, so the tip lies where this is 0. A reference
  // radius of 5 with a slope of pi / 3 has c = 0.5 and its tip at -10. A slope near 0 is almost a
  // flat disc, one near pi / 2 almost a cylinder.
  const double c = std::cos(slope);
  // A cone ends at its tip, unless it clearly goes on there: its length or its angle was rounded.
  const double tip = -refRadius / c, rounding = kRounding * (l1 - l0);
  // Only an overshoot that is small against the length of the cone is cut. The first line serves a
  // cone above its tip, the second one below it; ends clearly on both sides stay as they are.
  if (l0 < tip && tip - l0 <= rounding) l0 = tip;
  if (l1 > tip && l1 - tip <= rounding) l1 = tip;
  // The radius at an end is negative below the tip, hence the absolute values.
  const double widest = std::fmax(std::fabs(refRadius + l0 * c), std::fabs(refRadius + l1 * c));
  if (widest <= resolution_) return Refuse("Both ends of the cone lie in its tip");
  // The angles are judged at the reference radius. Where that is next to nothing, as for a cone
  // measured from its tip, the wider end takes its place.
  ArrangeAngles(tolerance_, refRadius > resolution_ ? refRadius : widest, a0, a1);
  return VekMakeGeometry<VekCone>(this, axis, refRadius, slope, a0, a1, l0, l1);
}

VekSphere* VekGeoFactory::CreateSphere(const VekMathAxis& typed, double radius, double longitude0, double longitude1,
                                       double latitude0, double latitude1) {
  const VekMathAxis axis = Straighten(typed);
  RequireFinite({radius});
  // Latitudes are angles, so the tolerance is divided by the radius: 0.001 on a radius of 10
  // allows 0.0001. IsRadius stands first, which keeps a zero radius out of the division.
  if (!IsRadius(this, radius) || !Arrange(tolerance_.Epsg() / radius, latitude0, latitude1)) return nullptr;
  ArrangeAngles(tolerance_, radius, longitude0, longitude1);
  // Latitudes end at the poles, and meet them exactly when they come within the tolerance, or were rounded.
  const double epsilon = std::max(tolerance_.Epsg() / radius, kRoundingDown);
  // Relies on Arrange having ordered the latitudes: only the lower one can pass the south pole
  // first, and the upper one the north pole.
  if (latitude0 < -VekPIBY2 - kRounding || latitude1 > VekPIBY2 + kRounding)
    VekGeometricObjectsInputError::Raise("Latitudes beyond a pole");
  if (latitude0 < -VekPIBY2 + epsilon) latitude0 = -VekPIBY2;
  if (latitude1 > VekPIBY2 - epsilon) latitude1 = VekPIBY2;
  return VekMakeGeometry<VekSphere>(this, axis, radius, longitude0, longitude1, latitude0, latitude1);
}

// Each pair of angles is arranged with its own radius, since the same angle spans a different
// length around the axis and around the tube.
VekTorus* VekGeoFactory::CreateTorus(const VekMathAxis& typed, double majorRadius, double a0, double a1,
                                     double minorRadius, double b0, double b1) {
  const VekMathAxis axis = Straighten(typed);
  RequireFinite({majorRadius, minorRadius});
  if (!IsRadius(this, majorRadius) || !IsRadius(this, minorRadius)) return nullptr;
  ArrangeAngles(tolerance_, majorRadius, a0, a1);
  ArrangeAngles(tolerance_, minorRadius, b0, b1);
  return VekMakeGeometry<VekTorus>(this, axis, majorRadius, a0, a1, minorRadius, b0, b1);
}

namespace {

// The largest value of `measure` over points of the curve, five an arc.
template <class Measure>
double GetLargest(const VekCurve* curve, const VekCrvLimits& limits, Measure&& measure) {
  double largest = 0;
  // The result is a sampled value, not a strict bound: a peak between two points is missed. The
  // callers use it to tell a profile with some width from one that has none, and as the radius for
  // angles.
  for (const double t :
       VekSpreadOverArcs(curve, limits.GetLowParam(), limits.GetHighParam(), 4 * curve->GetNumberOfArcs()))
    largest = std::fmax(largest, measure(curve->EvalPoint(curve->CreateParam(t))));
  return largest;
}

// The limits of a profile without what lies a little beyond the axis, because its angle or its end was rounded: there
// the surface would have its other side up.
VekCrvLimits EndAtAxis(const VekCurve* profile, const VekCrvLimits& limits, const VekMathAxis& axis, double radius,
                       double resolution) {
  constexpr double kAlong = 1e-9;  // a sine that is rounding: the profile runs along the axis
  const VekMathVector up = axis.GetThirdDirection();
  // What is left of a vector after its part along the axis is taken away; for a point seen from
  // the origin, its length is the distance from the axis.
  const auto across = [&](const VekMathVector& vector) { return vector - up * (vector * up); };
  double ends[2];
  limits.GetExtremities(ends[0], ends[1]);
  for (double& end : ends) {
    // The first end may have been moved already when the second is handled, so the second is
    // limited by the new place of the first.
    const double other = ends[&end == ends ? 1 : 0];
    double at = end, away = across(profile->EvalPoint(profile->CreateParam(at)) - axis.GetOrigin()).Norm();
    // Only an end next to the axis is treated. One farther away, measured against the size of the
    // whole profile, is meant as it is.
    if (away > VekCreation::kRounding * radius) continue;
    for (int step = 0; step < 4; ++step) {  // of Newton's method, to the axis
      const VekCrvParam place = profile->CreateParam(at);
      const VekMathVector arm = across(profile->EvalPoint(place) - axis.GetOrigin());
      const VekMathVector slope = profile->EvalFirstDeriv(place), tangent = across(slope);
      away = arm.Norm();
      // The step below divides by the square of the tangent, which is next to zero where the
      // profile runs along the axis.
      if (tangent.Norm() <= kAlong * slope.Norm()) break;
      // Moves to where the tangent line comes closest to the axis. With an arm of -0.001 and a
      // tangent of 2 in the same direction, the parameter grows by 0.0005.
      const double next = at - arm * tangent / tangent.SquareNorm();
      // The new place must lie strictly between both ends, so the profile can only get shorter.
      // From 0 towards 10, a step to 0.0005 is taken, while one to -0.0005 stops the search.
      if (!((next - end) * (other - next) > 0)) break;  // it ends before the axis, or on it
      at = next;
    }
    // The end moves only if the search came within the resolution of the axis; otherwise the limit
    // stays as given.
    if (away <= resolution) end = at;
  }
  return VekCrvLimits(ends[0], ends[1], profile->GetParamReference());
}

}  // namespace

VekRevolutionSurface* VekGeoFactory::CreateRevolutionSurface(VekCurve* profile, const VekCrvLimits& limits,
                                                             const VekMathAxis& typed, double a0, double a1) {
  if (!Belongs(this, profile)) return nullptr;
  const VekMathAxis axis = Straighten(typed);
  if (!AreUsable(profile, limits)) return nullptr;
  const VekMathVector up = axis.GetThirdDirection();
  // The largest distance from the axis has to be known first: it rules out a profile on the axis,
  // gives the angles their radius, and tells EndAtAxis what counts as near.
  const double radius = GetLargest(profile, limits, [&](const VekMathPoint& point) {
    const VekMathVector arm = point - axis.GetOrigin();
    return (arm - up * (arm * up)).Norm();
  });
  if (radius <= resolution_) return Refuse("The profile lies on the axis");
  ArrangeAngles(tolerance_, radius, a0, a1);
  return VekMakeGeometry<VekRevolutionSurface>(this, profile, EndAtAxis(profile, limits, axis, radius, resolution_),
                                               axis, a0, a1);
}

VekTabulatedCylinder* VekGeoFactory::CreateTabulatedCylinder(VekCurve* profile, const VekCrvLimits& limits,
                                                             const VekMathDirection& direction, double l0, double l1,
                                                             int keepDirection) {
  if (!Belongs(this, profile)) return nullptr;
  VekCreation::RequireFinite({direction[0], direction[1], direction[2], l0, l1});
  VekMathDirection along = direction;
  // Lengths in falling order turn the direction round instead of being swapped: 5 and 2 along d
  // become -5 and -2 along -d, the same places in the same order. With keepDirection, Arrange
  // swaps them and d stays.
  if (!keepDirection && l0 > l1) {
    along = VekMathDirection(-direction);
    l0 = -l0, l1 = -l1;
  }
  if (along.SquareNorm() == 0) return Refuse("The direction is null");
  if (!AreUsable(profile, limits) || !Arrange(tolerance_.Epsg(), l0, l1)) return nullptr;
  const VekMathPoint start = profile->EvalPoint(limits.GetLow());
  // The distance from the line through the start along the direction. If it is nowhere above the
  // resolution, sweeping the profile would cover no area.
  const double width = GetLargest(profile, limits, [&](const VekMathPoint& point) {
    const VekMathVector arm = point - start;
    return (arm - along * (arm * along)).Norm();
  });
  if (width <= resolution_) return Refuse("The profile runs along the direction");
  return VekMakeGeometry<VekTabulatedCylinder>(this, profile, limits, along, l0, l1);
}

VekNurbsSurface* VekGeoFactory::CreateNurbsSurface(const VekKnotVector& u, const VekKnotVector& v, int isRational,
                                                   const VekMathGridOfPoints& poles, const double* weights,
                                                   int parameterization) {
  RequireOption(parameterization);
  if (VekReportIf(isRational && !weights)) return nullptr;
  const int nU = poles.GetSizeU(), nV = poles.GetSizeV();
  // The knots of each direction must fit the size of the grid in that direction.
  CheckKnots(u, nU), CheckKnots(v, nV);
  VekMathSetOfPoints points(nU * nV);
  std::vector<double> byRows;  // the weights of a grid come with U fastest, a surface takes them as its points
  for (int i = 0; i < nU; ++i)
    for (int j = 0; j < nV; ++j) {
      VekCreation::RequireFinite(poles(i, j));
      // Poles are laid out with V fastest. In a grid of 2 by 3, pole (1, 0) becomes point 3, while
      // its weight is read from index 1.
      points.Set(i * nV + j, poles(i, j));
      if (!isRational) continue;
      const double weight = weights[j * nU + i];
      // The negated comparison also catches NaN; infinity is positive and needs the second test.
      if (!(weight > 0) || !std::isfinite(weight)) VekGeometricObjectsInputError::Raise("Weights must be positive");
      byRows.push_back(weight);
    }
  return VekMakeGeometry<VekNurbsSurface>(this, u, v, isRational, points, isRational ? byRows.data() : nullptr);
}
