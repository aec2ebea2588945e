/*
 * Finds the places on two elements where their distance is least or greatest, by closed formulas
 * for planes, cylinders, spheres, lines and circles. Recognize reduces an element to such a shape
 * without its limits, and the Run methods pick a formula by the pair of shapes, or return
 * kNotImplemented where they have none. Candidates go through Add, which keeps a pair in extrema_
 * only if both places lie on the limited elements. types_ carries the request in and the outcome
 * back: Decline and Finish set it to LocalDistanceNone where nothing was found. RunOperator
 * empties extrema_ first, because the later steps take an empty list as failure.
 */
#include "pelmora/distance/VekExtraDistanceComputation.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekMathAxis.h"
#include "VekMathCircle.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTolerance.h"

VekExtraDistanceComputation::VekExtraDistanceComputation(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration,
                                                         const VekExtraDistanceElement& first,
                                                         const VekExtraDistanceElement& second,
                                                         VekLocalDistanceType type1, VekLocalDistanceType type2)
    : VekExtraDistanceImp(factory, configuration, ComputationMode, first, second) {
  types_[0] = type1, types_[1] = type2;
}

int VekExtraDistanceComputation::RunOperator() {
  // Emptied before the check for missing input, so that a failed run leaves no extrema of an
  // earlier one.
  extrema_.clear();
  if (!IsMissing()) return VekExtraDistanceImp::RunOperator();
  diag_ = kInvalidArgument;
  return 1;
}

// --- Elements

VekExtraDistanceComputation::Shape VekExtraDistanceComputation::Recognize(
    const VekExtraDistanceElement& element) const {
  // The formulas project with products such as axis * (v * axis), so they count on axis, first and
  // second having unit length. An element that matches no branch keeps the kind a new Shape starts
  // with.
  Shape shape;
  if (element.kind == VekExtraDistanceElement::kPoint) {
    shape.kind = Shape::kPoint, shape.origin = element.point;
  } else if (element.surface) {
    // The tests look at the basic surface, while the limits and the inversion of points stay with
    // the element's own surface.
    const VekSurface* const basic = element.surface->GetBasicSurface();
    VekMathAxis axis;
    if (basic->IsATypeOf(VekPlane::kType)) {
      VekMathPlane plane;
      static_cast<const VekPlane*>(basic)->GetPlane(plane);
      shape.kind = Shape::kPlane, shape.origin = plane.GetOrigin(), shape.axis = plane.GetNormal();
    } else if (basic->IsATypeOf(VekCylinder::kType)) {
      static_cast<const VekCylinder*>(basic)->GetAxis(axis);
      shape.kind = Shape::kCylinder, shape.radius = static_cast<const VekCylinder*>(basic)->GetRadius();
      shape.origin = axis.GetOrigin(), shape.axis = axis.GetThirdDirection();
    } else if (basic->IsATypeOf(VekSphere::kType)) {
      static_cast<const VekSphere*>(basic)->GetAxis(axis);
      shape.kind = Shape::kSphere, shape.radius = static_cast<const VekSphere*>(basic)->GetRadius();
      shape.origin = axis.GetOrigin();
    }
  } else {
    VekCrvLimits limits = element.GetCrvLimits();
    const VekCurve* const basic = element.curve->GetBasicCurve(limits);
    // The math curve is owned here and freed on return, so its values are copied into the shape.
    // It may be null, and then the curve is not recognized.
    const std::unique_ptr<VekMathCurve> math(basic->CreateMathCurve());
    // Only a VekPCurve depends on the configured level. Other curves get 32000, meant to pass both
    // comparisons below.
    const int level = basic->IsATypeOf(VekPCurve::kType) ? GetOzmLevel(configuration_.Get(), "") : 32000;
    if (math && math->IsATypeOf(VekMathCurve::kLine) && level >= VekOzmVersionLevel_ExtraDist_PLine) {
      const auto& line = static_cast<const VekMathLine&>(*math);
      shape.kind = Shape::kLine, shape.origin = line.GetOrigin(), shape.axis = line.GetDirection();
    } else if (math && math->IsATypeOf(VekMathCurve::kCircle) && level >= VekOzmVersionLevel_ExtraDist_PCircle) {
      const auto& circle = static_cast<const VekMathCircle&>(*math);
      shape.kind = Shape::kCircle, shape.origin = circle.GetCenter(), shape.radius = circle.GetRadius();
      circle.GetDirections(shape.first, shape.second);
      shape.axis = shape.first ^ shape.second;
    }
  }
  return shape;
}

// Samples the element at the middle and the ends of its limits: three places on a curve, nine on a
// surface, none for a point. The middle comes first, and callers rely on that: they take [0] as
// the middle, or stop at the first place that works.
VekExtraDistanceComputation::Points VekExtraDistanceComputation::GetPlaces(int i) const {
  const VekExtraDistanceElement& element = elements_[i];
  Points places;
  constexpr double kShares[] = {0.5, 0, 1};
  if (element.curve) {
    for (const double share : kShares) {
      VekCrvParam param;
      param.SetParam(share, element.GetCrvLimits());
      places.push_back(element.curve->EvalPoint(param));
    }
  } else if (element.surface) {
    for (const double shareU : kShares)
      for (const double shareV : kShares) {
        VekSurParam param;
        param.SetParam(shareU, shareV, element.GetSurLimits());
        places.push_back(element.surface->EvalPoint(param));
      }
  }
  return places;
}

// Inverts the place into a parameter of element i, within its limits, and stores it in the
// extremum. False means that the element does not reach the place. A point element has no
// parameter and accepts whatever it is given.
bool VekExtraDistanceComputation::Place(int i, const VekMathPoint& place, Extremum& extremum) const {
  const VekExtraDistanceElement& element = elements_[i];
  if (element.surface) return element.surface->InvertPoint(place, element.GetSurLimits(), extremum.surParam[i]) != 0;
  return !element.curve || element.curve->InvertPoint(place, element.GetCrvLimits(), extremum.crvParam[i]) != 0;
}

// Appends a pair only if both elements reach their places, so the formulas may work on unlimited
// shapes and leave the check to this method. After false, extrema_ is unchanged and the caller can
// try another candidate.
bool VekExtraDistanceComputation::Add(const VekMathPoint& first, const VekMathPoint& second) {
  Extremum extremum;
  extremum.distance = first.DistanceTo(second);
  if (!Place(0, first, extremum) || !Place(1, second, extremum)) return false;
  extrema_.push_back(extremum);
  return true;
}

// Puts the two places into the order of the elements, for callers that compute from the round or
// circular element, which may be either one.
bool VekExtraDistanceComputation::Add(int element, const VekMathPoint& place, const VekMathPoint& other) {
  return element == 0 ? Add(place, other) : Add(other, place);
}

// Ends a run in which the request concerns both elements together: neither type stands without the
// other. The 0 reports a finished run, not an error.
int VekExtraDistanceComputation::Decline() {
  types_[0] = types_[1] = LocalDistanceNone;
  return 0;
}

// Counterpart of Decline for requests on one element. It must come after the last Add, as it
// judges by whether extrema_ is empty.
int VekExtraDistanceComputation::Finish(int element) {
  if (extrema_.empty()) types_[element] = LocalDistanceNone;
  return 0;
}

// --- Round elements

// Returns a vector of unit length, or the fallback for places that coincide.
VekMathVector VekExtraDistanceComputation::GetDirection(const VekMathPoint& from, const VekMathPoint& to,
                                                        const VekMathVector& fallback) const {
  // The fallback is returned as it is, so callers pass one that already has unit length.
  const VekMathVector way = to - from;
  const double length = way.Norm();
  return length < tolerance_.Resolution() ? fallback : way * (1 / length);
}

// Gives the point from which the radius is measured: for a cylinder the foot of the place on its
// axis, otherwise the fixed centre. A cylinder's centre thus moves with the height of the place.
VekMathPoint VekExtraDistanceComputation::GetCentreNear(const Shape& shape, const VekMathPoint& place) const {
  return shape.kind == Shape::kCylinder ? shape.origin + shape.axis * ((place - shape.origin) * shape.axis)
                                        : shape.origin;
}

// A place on the axis or at the centre has no outward direction and gets the x direction instead.
VekMathVector VekExtraDistanceComputation::GetOutwards(const Shape& shape, const VekMathPoint& place) const {
  return GetDirection(GetCentreNear(shape, place), place, VekMathVector(1, 0, 0));
}

// Sign that turns a direction towards the other element into the near side (1) or the far side
// (-1). Whatever is not LocalDistanceMin counts as far, so LocalDistanceNone has to be sorted out
// before.
static double GetSide(VekLocalDistanceType type) { return type == LocalDistanceMin ? 1 : -1; }

// between is a unit vector from a to b. With centres 10 apart and radii 2 and 3, two least types
// give places at 2 and 7, a distance of 5. Two greatest types give -2 and 13, a distance of 15,
// and a least with a greatest gives 2 and 13, a distance of 11.
bool VekExtraDistanceComputation::AddRound(const VekMathPoint& a, double radiusA, const VekMathPoint& b, double radiusB,
                                           const VekMathVector& between) {
  return Add(a + between * (GetSide(types_[0]) * radiusA), b - between * (GetSide(types_[1]) * radiusB));
}

// Around a common centre the distance is the same in all directions: the first one that both elements reach is taken,
// by preference through the middle of a cylinder, or else of the first element.
bool VekExtraDistanceComputation::AddRound(const Shape& a, const Shape& b, const VekMathPoint& from,
                                           const VekMathPoint& to) {
  if (from.DistanceTo(to) >= tolerance_.Resolution())
    return AddRound(from, a.radius, to, b.radius, GetDirection(from, to, a.axis));
  // With a sphere and a cylinder the cylinder is sampled first, whichever of them is the first
  // element.
  const int first = a.kind == Shape::kSphere && b.kind == Shape::kCylinder ? 1 : 0;
  // b is met against the direction from a to b, hence the opposite sign for i == 1: for a least
  // type the place found on b is then the sampled one. The second sense serves the greatest types,
  // whose sign puts the place on the opposite side.
  for (const int i : {first, 1 - first})
    for (const double sense : {1., -1.})
      for (const VekMathPoint& place : GetPlaces(i))
        if (AddRound(from, a.radius, to, b.radius, GetOutwards(i ? b : a, place) * (i ? -sense : sense))) return true;
  return false;
}

int VekExtraDistanceComputation::RunSurPt() {
  const Shape surface = Recognize(elements_[0]);
  if (surface.kind != Shape::kCylinder && surface.kind != Shape::kSphere) return kNotImplemented;
  if (types_[0] == LocalDistanceNone) return 0;
  const VekMathPoint &point = elements_[1].point, centre = GetCentreNear(surface, point);
  // For a point at the centre the fallback runs against the surface's middle. The sign -1 of a
  // greatest distance turns it round again, so the place lies on the side of that middle.
  const VekMathVector out = GetDirection(centre, point, GetOutwards(surface, GetPlaces(0)[0]) * -1);
  // With radius 5 and a point 8 from the centre the least distance is 3 and the greatest 13. The
  // result of Add is not needed, since Finish looks at extrema_.
  Add(centre + out * (GetSide(types_[0]) * surface.radius), point);
  return Finish(0);
}

int VekExtraDistanceComputation::RunSurSur() {
  const Shape a = Recognize(elements_[0]), b = Recognize(elements_[1]);
  if (a.kind == Shape::kOther || b.kind == Shape::kOther) return kNotImplemented;
  if (a.kind == Shape::kPlane && b.kind == Shape::kPlane) return kNotImplemented;
  // RunRoundPlane takes the round shape first and the index of its element, so that the places
  // still reach Add in the order of the elements.
  if (a.kind == Shape::kPlane) return RunRoundPlane(1, b, a);
  if (b.kind == Shape::kPlane) return RunRoundPlane(0, a, b);
  // Checked only after the planes, because a pair with a plane needs just the type of the round
  // element.
  if (types_[0] == LocalDistanceNone || types_[1] == LocalDistanceNone) return Decline();
  if (a.kind == Shape::kCylinder && b.kind == Shape::kCylinder) return RunCylinderCylinder(a, b);
  // One of them is a sphere: from its centre to the other's, or to the axis.
  return AddRound(a, b, GetCentreNear(a, b.origin), GetCentreNear(b, a.origin)) ? 0 : Decline();
}

// Only the round element keeps a type; the plane's is cleared at once. round is the index of the
// cylinder or sphere, and 1 - round that of the plane.
int VekExtraDistanceComputation::RunRoundPlane(int round, const Shape& shape, const Shape& plane) {
  types_[1 - round] = LocalDistanceNone;
  const VekLocalDistanceType type = types_[round];
  if (type == LocalDistanceNone) return 0;
  // The distance from a cylinder that is not parallel to the plane changes steadily along its axis
  // and has no extremum. Finish then clears the type, as extrema_ is empty.
  if (shape.kind == Shape::kCylinder && std::fabs(plane.axis * shape.axis) >= tolerance_.AngleEpsilon())
    return Finish(round);
  // All along a cylinder the distance is the same: its middle is reported.
  const VekMathPoint centre = GetCentreNear(shape, GetPlaces(round)[0]);
  // Signed along the normal, which may point either way. towards takes up the sign, so that side 1
  // is the side of the plane.
  const double height = (plane.origin - centre) * plane.axis;
  const VekMathVector towards = height < 0 ? plane.axis * -1 : plane.axis;
  const bool isCut = std::fabs(height) < shape.radius - tolerance_.Resolution();
  const auto add = [&](double side) {
    // The partner is the foot of the place on the unlimited plane. If it lies outside the limits
    // of the plane, Add drops the pair.
    const VekMathPoint place = centre + towards * (side * shape.radius);
    Add(round, place, place + plane.axis * ((plane.origin - place) * plane.axis));
  };
  // A plane that cuts the surface touches it: there is no least distance, but a greatest one on both sides.
  if (type == LocalDistanceMin ? !isCut : isCut) add(1);
  // With radius 5 and the centre 2 from the plane, a greatest request gives 3 on the side of the
  // plane and then 7 on the other. At 8 from the plane it gives only 13.
  if (type == LocalDistanceMax) add(-1);
  return Finish(round);
}

int VekExtraDistanceComputation::RunCylinderCylinder(const Shape& a, const Shape& b) {
  if ((a.axis ^ b.axis).Norm() < tolerance_.AngleEpsilon()) {
    // The distance is the same all along: any height that both of them reach is right.
    for (const int i : {0, 1})
      for (const VekMathPoint& place : GetPlaces(i)) {
        // The height is taken from the sampled place, and the second axis point is the foot of the
        // first, so the connection is square to both axes.
        const VekMathPoint from = GetCentreNear(a, place);
        if (AddRound(a, b, from, GetCentreNear(b, from))) return 0;
      }
    return Decline();
  }
  double ta, tb;
  int diagnostic;
  const VekMathLine axisA(a.origin, a.axis), axisB(b.origin, b.axis);
  // The parameter on the line passed in comes first, then the one on axisA. Swapping ta and tb
  // would evaluate each axis at the other's parameter.
  const double distance = axisA.DistanceTo(axisB, tb, ta, diagnostic);
  const bool isPerpendicular = std::fabs(a.axis * b.axis) < tolerance_.AngleEpsilon();
  // Skew axes need a real gap between them; axes that meet are handled only at right angles.
  if ((diagnostic != 1 || distance < tolerance_.Resolution()) && !isPerpendicular) return Decline();
  const VekMathPoint from = axisA.EvalPoint(ta), to = axisB.EvalPoint(tb);
  const VekMathVector across = a.axis ^ b.axis;
  // Where the axes meet, from and to coincide and the common normal serves as direction. It can be
  // divided by its length because parallel axes have been dealt with above.
  return AddRound(from, a.radius, to, b.radius, GetDirection(from, to, across * (1 / across.Norm()))) ? 0 : Decline();
}

// --- Circles

namespace {

// a1 cos t + b1 sin t + a2 cos 2t + b2 sin 2t
struct Wave {
  double a1, b1, a2, b2;

  double Eval(double t) const {
    return a1 * std::cos(t) + b1 * std::sin(t) + a2 * std::cos(2 * t) + b2 * std::sin(2 * t);
  }
  // Bound for the absolute value of the wave, used as the scale for rounding errors.
  double GetSize() const { return std::fabs(a1) + std::fabs(b1) + std::fabs(a2) + std::fabs(b2); }
  std::vector<double> FindExtremes(bool least) const;

 private:
  std::vector<double> FindLevelPlaces() const;
};

// Where the derivative vanishes, in order from -pi / 2 on. A place may come several times.
std::vector<double> Wave::FindLevelPlaces() const {
  std::vector<double> places;
  // With t = 2 atan(u), shifted by pi for the second half, the derivative times (1 + u^2)^2 is of
  // degree four, with the coefficients in rising order. Keeping u within -1 to 1 avoids the pole
  // of the tangent at pi. For cos t alone the root is u = 0 in both halves, which gives t = 0 and
  // t = pi. A root at u = 1 or -1 can turn up in both halves.
  for (const double half : {1., -1.}) {
    // The derivative is a polynomial of tan(t / 2), over the half circle about 0 and that about pi.
    const double c[] = {half * b1 + 2 * b2, -2 * half * a1 - 8 * a2, -12 * b2, -2 * half * a1 + 8 * a2,
                        -half * b1 + 2 * b2};
    VekMathSetOfPointsND roots(1);
    VekMathPolynomX(4, c).Solve(VekMathInterval(-1, 1), roots);
    for (int i = 0; i < roots.GetNumberOfPoints(); ++i)
      places.push_back(2 * std::atan(roots[i][0]) + (half > 0 ? 0 : VekPI));
  }
  std::sort(places.begin(), places.end());
  return places;
}

// Places between which the value hardly changes are one: where a circle touches, rounding makes up to three of them,
// and decides how the wave bends there.
std::vector<double> Wave::FindExtremes(bool least) const {
  constexpr double kLevel = 1e-14;  // of the size
  const std::vector<double> places = FindLevelPlaces();
  const size_t n = places.size();
  // Indices from n on continue into the next turn, so a run of places may cross the end of the
  // list. Without places the loop below does not run, and nothing is divided by zero.
  const auto at = [&](size_t i) { return places[i % n] + Vek2PI * static_cast<double>(i / n); };  // and on
  const auto getRise = [&](size_t i) {  // from a place towards the next one
    // Sampled halfway to the next place, as the wave is level at the places themselves. For
    // greatest values the sign is turned, so the loop only has to look for least ones.
    const double rise = Eval(0.5 * (at(i) + at(i + 1))) - Eval(at(i));
    return std::fabs(rise) <= kLevel * GetSize() ? 0 : least ? rise : -rise;
  };
  std::vector<double> extremes;
  // Starts at a place that the wave falls to, skips the flat steps and accepts the run if the wave
  // rises after it. For cos t with places 0 and pi, the least value is found at i = 1: falling
  // from 0 to pi, rising after it. i + n - 1 stands for the place before i without going below
  // zero.
  for (size_t i = 0; i < n; ++i) {
    // Between its places a wave only rises or only falls.
    if (!(getRise(i + n - 1) < 0)) continue;
    size_t last = i;
    while (last < i + n && getRise(last) == 0) ++last;
    if (!(getRise(last) > 0)) continue;
    // The middle of the run stands for all of it: for places 1 to 3 that is place 2. The angle is
    // then brought back below 3 pi / 2, with a margin so that this end and -pi / 2 do not count as
    // two.
    const double middle = at(i + (last - i) / 2);
    extremes.push_back(middle < 1.5 * VekPI - 1e-9 ? middle : middle - Vek2PI);
  }
  std::sort(extremes.begin(), extremes.end());
  return extremes;
}

}  // namespace

// Passes to add the places of the arc where its distance from the other shape is least or
// greatest. The other shape may be a point, a plane or, in the remaining case, a line given by
// origin and axis. Finding the partner on the other element and storing the pair is left to add.
void VekExtraDistanceComputation::AddOnCircle(int element, const Shape& circle, const Shape& other,
                                              VekLocalDistanceType type,
                                              const std::function<bool(const VekMathPoint&)>& add) {
  // The part of a vector that counts for the distance from the other shape.
  const auto reduce = [&](const VekMathVector& v) {
    if (other.kind == Shape::kPoint) return v;
    const VekMathVector along = other.axis * (v * other.axis);
    return other.kind == Shape::kPlane ? along : v - along;
  };
  // In the reduced space the arc is centre + first cos t + second sin t, and its distance is
  // simply the length of that vector. The two reduced radius vectors need no longer be equally
  // long or at right angles.
  const VekMathVector centre = reduce(circle.origin - other.origin), first = reduce(circle.first) * circle.radius,
                      second = reduce(circle.second) * circle.radius;
  const auto measure = [&](const VekMathPoint& place) { return reduce(place - other.origin).Norm(); };

  // What changes of its square.
  const Wave wave{2 * (centre * first), 2 * (centre * second), 0.5 * (first * first - second * second), first * second};
  // Root of the mean square of the distance. The square changes by about twice the distance times
  // the change of the distance, so comparing the wave with this size tests a change in length.
  const double size = std::sqrt(centre * centre + 0.5 * (first * first + second * second));
  Points places;
  if (wave.GetSize() <= tolerance_.Epsg() * std::max(size, tolerance_.Epsg())) {
    places = GetPlaces(element);
    // Adds the places of the circle that face the samples of the other element, as the partners of
    // the arc's own samples may lie outside that element's limits. A sample on the circle's axis
    // faces no place and is left out.
    for (const VekMathPoint& beside : GetPlaces(1 - element)) {
      const VekMathVector way = beside - circle.origin, out = way - circle.axis * (way * circle.axis);
      if (out.Norm() >= tolerance_.Resolution()) places.push_back(circle.origin + out * (circle.radius / out.Norm()));
    }
    // Stops at the first place that add accepts, as all are equally far and one is enough.
    static_cast<void>(std::any_of(places.begin(), places.end(), add));
    return;
  }
  const VekExtraDistanceElement& on = elements_[element];
  const VekCrvLimits limits = on.GetCrvLimits();
  for (const double angle : wave.FindExtremes(type == LocalDistanceMin)) {
    const VekMathPoint place =
        circle.origin + (circle.first * std::cos(angle) + circle.second * std::sin(angle)) * circle.radius;
    VekCrvParam param;
    // Extremes of the full circle count only if they lie on the arc.
    if (on.curve->InvertPoint(place, limits, param)) places.push_back(place);
  }
  // No extreme lies on the arc, so the distance runs one way between its ends and one of them is
  // the answer: the nearer for a least request, the farther otherwise.
  if (places.empty()) {
    const VekMathPoint low = on.curve->EvalPoint(limits.GetLow()), high = on.curve->EvalPoint(limits.GetHigh());
    const bool isLow = type == LocalDistanceMin ? measure(low) <= measure(high) : measure(low) > measure(high);
    places.push_back(isLow ? low : high);
  }
  // Places that are equally far, as two crossings are, stay in the order of their angles.
  const auto rank = [&](const VekMathPoint& place) { return std::round(measure(place) / tolerance_.Resolution()); };
  std::stable_sort(places.begin(), places.end(),
                   [&](const VekMathPoint& a, const VekMathPoint& b) { return rank(a) < rank(b); });
  for (const VekMathPoint& place : places) add(place);
}

int VekExtraDistanceComputation::RunCrvPt() {
  const Shape circle = Recognize(elements_[0]);
  if (circle.kind != Shape::kCircle) return kNotImplemented;
  if (types_[0] == LocalDistanceNone) return 0;
  // The point is the other shape, so the whole vector counts. It has no samples, and a circle
  // about the point falls back on its own three places.
  AddOnCircle(0, circle, Recognize(elements_[1]), types_[0],
              [&](const VekMathPoint& place) { return Add(place, elements_[1].point); });
  return Finish(0);
}

int VekExtraDistanceComputation::RunCrvCrv() {
  const Shape a = Recognize(elements_[0]), b = Recognize(elements_[1]);
  if (a.kind == Shape::kCircle && b.kind == Shape::kCircle) return RunCircleCircle(a, b);
  if (a.kind == Shape::kCircle && b.kind == Shape::kLine) return RunCircleLine(0);
  if (a.kind == Shape::kLine && b.kind == Shape::kCircle) return RunCircleLine(1);
  return kNotImplemented;
}

// circle is the index of the circular element. Only its type is answered; the line's is cleared.
int VekExtraDistanceComputation::RunCircleLine(int circle) {
  types_[1 - circle] = LocalDistanceNone;
  if (types_[circle] == LocalDistanceNone) return 0;
  const Shape line = Recognize(elements_[1 - circle]);
  AddOnCircle(circle, Recognize(elements_[circle]), line, types_[circle], [&](const VekMathPoint& place) {
    // The partner is the foot on the unlimited line, and Add drops it where the line ends before.
    return Add(circle, place, line.origin + line.axis * ((place - line.origin) * line.axis));
  });
  return Finish(circle);
}

int VekExtraDistanceComputation::RunCircleCircle(const Shape& a, const Shape& b) {
  if (types_[0] == LocalDistanceNone || types_[1] == LocalDistanceNone) return Decline();
  if ((a.axis ^ b.axis).Norm() < tolerance_.AngleEpsilon()) {
    // Seen along the common normal. Circles about one axis are equally far apart everywhere.
    const VekMathPoint below = b.origin + a.axis * ((a.origin - b.origin) * a.axis);
    if (below.DistanceTo(a.origin) >= tolerance_.Resolution())
      return AddRound(a.origin, a.radius, b.origin, b.radius, GetDirection(a.origin, below, a.first)) ? 0 : Decline();
    // Equal types put both places on the same side of the axis, different ones on opposite sides.
    // For radii 3 and 5 in one plane that gives 2 or 8. Multiplying by side again for i == 1 makes
    // b's place the sampled one.
    const double side = types_[0] == types_[1] ? 1 : -1;
    for (const int i : {0, 1})
      for (const VekMathPoint& place : GetPlaces(i)) {
        const VekMathVector out = GetOutwards(i ? b : a, place) * (i ? side : 1);
        if (Add(a.origin + out * a.radius, b.origin + out * (side * b.radius))) return 0;
      }
    return Decline();
  }
  if (std::fabs(a.axis * b.axis) >= tolerance_.AngleEpsilon()) return kNotImplemented;

  // Planes at right angles: both centres face one place of their common line.
  const VekMathVector common = a.axis ^ b.axis;
  if (std::fabs((b.origin - a.origin) * common) >= tolerance_.Resolution()) return kNotImplemented;
  // The foot lies in both planes, on their common line, because the centres do not differ along
  // common. Each circle is then met along the line from its centre to this foot.
  const VekMathPoint foot = a.origin + b.axis * ((b.origin - a.origin) * b.axis);
  if (a.origin.DistanceTo(b.origin) >= tolerance_.Resolution()) {
    // A centre that lies on the common line has no direction to the foot. The other circle's
    // normal replaces it, which lies in the circle's own plane and is square to the common line.
    const VekMathVector outA = GetDirection(a.origin, foot, b.axis), outB = GetDirection(b.origin, foot, a.axis);
    return Add(a.origin + outA * (GetSide(types_[0]) * a.radius), b.origin + outB * (GetSide(types_[1]) * b.radius))
               ? 0
               : Decline();
  }
  // About one shared centre, different types pair places a quarter turn apart: radii 3 and 4 give
  // 5.
  if (types_[0] != types_[1]) return Add(a.origin + b.axis * a.radius, b.origin + a.axis * b.radius) ? 0 : Decline();
  // Equal types meet on the common line, on the same side for least and on opposite sides for
  // greatest: radii 3 and 4 give 1 or 7. Both ends are tried, and one that the arcs reach is
  // enough.
  for (const double side : {-1., 1.})
    Add(a.origin + common * (side * a.radius), b.origin + common * (side * GetSide(types_[0]) * b.radius));
  return extrema_.empty() ? Decline() : 0;
}

// --- Surfaces and curves

int VekExtraDistanceComputation::RunSurCrv() {
  const Shape surface = Recognize(elements_[0]), curve = Recognize(elements_[1]);
  if (curve.kind != Shape::kLine && curve.kind != Shape::kCircle) return kNotImplemented;
  const bool isLine = curve.kind == Shape::kLine;
  switch (surface.kind) {
    case Shape::kPlane:
      if (isLine) return kNotImplemented;
      types_[0] = LocalDistanceNone;
      if (types_[1] == LocalDistanceNone) return 0;
      // place is taken by value because it may be replaced by the circle's start below. If an arc
      // does not reach that start, the place passed in stays.
      AddOnCircle(1, curve, surface, types_[1], [&](VekMathPoint place) {
        // When all of a circle is equally far, its first point is reported.
        if ((curve.axis ^ surface.axis).Norm() < tolerance_.AngleEpsilon()) {
          const VekMathPoint start = curve.origin + curve.first * curve.radius;
          VekCrvParam param;
          if (elements_[1].curve->InvertPoint(start, elements_[1].GetCrvLimits(), param)) place = start;
        }
        return Add(place + surface.axis * ((surface.origin - place) * surface.axis), place);
      });
      return Finish(1);
    case Shape::kCylinder:
      return isLine ? RunCylinderLine(surface, curve) : RunCylinderCircle(surface, curve);
    case Shape::kSphere:
      return isLine ? RunSphereLine(surface, curve) : RunSphereCircle(surface, curve);
    default:
      return kNotImplemented;
  }
}

int VekExtraDistanceComputation::RunCylinderLine(const Shape& cylinder, const Shape& line) {
  // Only the cylinder's type is answered. The line's is cleared even if nothing was asked for the
  // cylinder.
  types_[1] = LocalDistanceNone;
  if (types_[0] == LocalDistanceNone) return 0;
  const bool isMin = types_[0] == LocalDistanceMin;
  const VekMathVector across = cylinder.axis ^ line.axis;
  if (across.Norm() < tolerance_.AngleEpsilon()) {
    // The distance is the same all along: any height that both of them reach is right.
    for (const int i : {0, 1})
      for (const VekMathPoint& place : GetPlaces(i)) {
        const VekMathPoint onAxis = GetCentreNear(cylinder, place),
                           onLine = line.origin + line.axis * ((onAxis - line.origin) * line.axis);
        // Off the axis the direction comes from the line, and the samples change nothing. On the
        // axis each sample offers another side, until one is found that the limited wall reaches.
        for (const VekMathPoint& side : GetPlaces(0)) {  // counts for a line on the axis
          const VekMathVector towards = GetDirection(onAxis, onLine, GetOutwards(cylinder, side));
          if (Add(onAxis + towards * (GetSide(types_[0]) * cylinder.radius), onLine)) return 0;
        }
      }
    return Finish(0);
  }
  double tAxis, tLine;
  int diagnostic;
  const VekMathLine axis(cylinder.origin, cylinder.axis), other(line.origin, line.axis);
  // As for two axes, the parameter on the line passed in comes before the one on the cylinder's
  // axis.
  axis.DistanceTo(other, tLine, tAxis, diagnostic);
  const VekMathPoint onAxis = axis.EvalPoint(tAxis), onLine = other.EvalPoint(tLine);
  const VekMathVector towards = GetDirection(onAxis, onLine, across * (1 / across.Norm()));
  // A line through the wall touches it: there is no least distance, but a greatest one on both sides.
  const bool isThrough = onAxis.DistanceTo(onLine) < cylinder.radius - tolerance_.Resolution();
  if (isMin ? !isThrough : isThrough) Add(onAxis + towards * cylinder.radius, onLine);
  if (!isMin) Add(onAxis - towards * cylinder.radius, onLine);
  return Finish(0);
}

int VekExtraDistanceComputation::RunSphereLine(const Shape& sphere, const Shape& line) {
  types_[1] = LocalDistanceNone;
  if (types_[0] == LocalDistanceNone) return 0;
  const VekMathPoint foot = line.origin + line.axis * ((sphere.origin - line.origin) * line.axis);
  const double distance = foot.DistanceTo(sphere.origin);
  // A line through the centre is equally far from all places on the great circle square to it. The
  // one nearest in direction to the sphere's middle is taken, and none if that middle lies on the
  // line itself.
  if (distance < tolerance_.Resolution()) {
    const VekMathVector out = GetOutwards(sphere, GetPlaces(0)[0]), across = out - line.axis * (out * line.axis);
    const double length = across.Norm();
    if (length > tolerance_.AngleEpsilon()) Add(sphere.origin + across * (sphere.radius / length), foot);
  } else if (types_[0] == LocalDistanceMax || distance >= sphere.radius - tolerance_.Resolution()) {
    const VekMathVector towards = GetDirection(sphere.origin, foot, line.axis);
    Add(sphere.origin + towards * (GetSide(types_[0]) * sphere.radius), foot);
  }
  return Finish(0);
}

int VekExtraDistanceComputation::RunCylinderCircle(const Shape& cylinder, const Shape& circle) {
  if (types_[0] == LocalDistanceNone || types_[1] == LocalDistanceNone) return Decline();
  const bool isMin = types_[0] == LocalDistanceMin, isBothMin = isMin && types_[1] == LocalDistanceMin;
  const bool isAcross = (circle.axis ^ cylinder.axis).Norm() < tolerance_.AngleEpsilon();
  const bool isAlong = std::fabs(circle.axis * cylinder.axis) < tolerance_.AngleEpsilon();
  // A circle square to the axis needs a least type on the cylinder. One whose plane holds the axis
  // direction takes a greatest type there, or least on both; in other positions both must be
  // least. Other requests end here without an extremum.
  if (!(isAcross ? isMin : isAlong ? !isMin || isBothMin : isBothMin)) return 0;
  // The distance from the wall differs from that to the axis by the radius, so the circle is
  // measured against the axis as a line.
  Shape axis = cylinder;
  axis.kind = Shape::kLine;
  AddOnCircle(1, circle, axis, types_[1], [&](const VekMathPoint& place) {
    const VekMathPoint centre = GetCentreNear(cylinder, place);
    if (centre.DistanceTo(place) < tolerance_.Resolution()) return false;  // every side is equally far
    const VekMathVector towards = GetDirection(centre, place, circle.first);
    return Add(centre + towards * (GetSide(types_[0]) * cylinder.radius), place);
  });
  return extrema_.empty() ? Decline() : 0;
}

int VekExtraDistanceComputation::RunSphereCircle(const Shape& sphere, const Shape& circle) {
  if (types_[0] == LocalDistanceNone || types_[1] == LocalDistanceNone) return Decline();
  const double resolution = tolerance_.Resolution(), distance = sphere.origin.DistanceTo(circle.origin);
  const VekMathVector between = GetDirection(sphere.origin, circle.origin, circle.first);
  // An arc may end before the line through both centres.
  const auto isOnArc = [&](double side) {
    Extremum place;
    return Place(1, circle.origin + between * (side * circle.radius), place);
  };
  // The direct formula needs the sphere's centre in the circle's plane, apart from the circle's
  // own, and both crossings of the line through the centres on the arc. Otherwise the circle is
  // measured against the sphere's centre as a point.
  if (distance >= resolution && std::fabs((sphere.origin - circle.origin) * circle.axis) < resolution && isOnArc(-1) &&
      isOnArc(1)) {
    AddRound(sphere.origin, sphere.radius, circle.origin, circle.radius, between);
  } else {
    Shape centre;
    centre.kind = Shape::kPoint, centre.origin = sphere.origin;
    // Around a common centre the near side is meant, whatever the type.
    const double side = distance < resolution ? 1 : GetSide(types_[0]);
    AddOnCircle(1, circle, centre, types_[1], [&](const VekMathPoint& place) {
      // The circle's axis serves as direction where the place coincides with the sphere's centre.
      const VekMathVector towards = GetDirection(sphere.origin, place, circle.axis);
      return Add(sphere.origin + towards * (side * sphere.radius), place);
    });
  }
  return extrema_.empty() ? Decline() : 0;
}
