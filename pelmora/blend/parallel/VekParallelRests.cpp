/*
 * Collects the places where parallels of a guide on a surface have no direction, and the points
 * (t, u, v) at which parallels cross them. The search steps share two growing lists, rests_ and
 * crossings_. Poles and centres are candidates that IsResting must confirm along the whole guide,
 * while circles are tied to one place of it. FindCentre skips a point that is already listed, so
 * FindPoles has to run before it if a centre in a pole is not to appear twice. Crossings are
 * stored through AddCrossings, which repeats them on seams and at the ends of a closed guide.
 */
#include "VekParallelRests.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekBisect.h"
#include "VekConnectEquation.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekHoldsBetween.h"
#include "VekMathFunctionX.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekSpinePlaces.h"
#include "VekSurface.h"

constexpr int kSamples = 64;  // of the guide

// moment_ is computed from resolution_, so resolution_ must stay declared before it in the class.
VekParallelRests::VekParallelRests(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                   const VekBlendSides& sides, const VekSurLimits& limits,
                                   const VekMathIntervalND& domain, const VekMathFunctionX& distance, double reach)
    : factory_(factory),
      configuration_(configuration),
      sides_(sides),
      limits_(limits),
      domain_(domain),
      distance_(distance),
      reach_(reach),
      resolution_(factory->GetResolution()),
      moment_(GetMoment(reach, resolution_)),
      features_(*sides[1].GetSurface(), limits) {}

// Only the size of the distance counts: with a distance of -5 and points 5.2 apart the gap is 0.2.
// The guide's parameter is divided by its scale because the distance is given by the parameter of
// the curve itself.
double VekParallelRests::MeasureGap(const double* x) const {
  const double distance = distance_.Eval(x[0] / sides_[0].GetParamScale());
  return std::fabs((sides_[1].EvalPoint(x + 1) - sides_[0].EvalPoint(x)).Norm() - std::fabs(distance));
}

bool VekParallelRests::IsResting(const double* uv) const {
  const auto restsAt = [&](double share) {
    VekMathVector c[2];
    const double x[3] = {std::lerp(domain_.GetMin(0), domain_.GetMax(0), share), uv[0], uv[1]};
    sides_[0].EvalCurve(x[0], c, 1);
    // The second test bounds the part of the connecting line that runs along the guide.
    // Multiplying by the speed instead of dividing by it keeps the test defined where the guide
    // stands still.
    return MeasureGap(x) <= resolution_ &&
           std::fabs((sides_[1].EvalPoint(uv) - c[0]) * c[1]) <= resolution_ * c[1].Norm();
  };
  // The two ends are tried first, so that most of the work is spared when one of them already
  // fails.
  return restsAt(0) && restsAt(1) && VekHoldsBetween(restsAt);
}

// Finds where on the guide other parallels cross one that stands still in the centre of a circle: only if the circle's
// plane holds the surface's normal there. The curvature across that plane decides.
std::vector<double> VekParallelRests::FindCrossingsOfCentre(const VekParallelRest& rest) const {
  const VekBlendContact there = sides_[1].Eval(rest.uv, true);
  const auto evalBalance = [&](double t) {
    VekMathVector c[2];
    sides_[0].EvalCurve(t, c, 1);
    const VekMathVector arm = there.P - c[0], along = c[1] * (1 / c[1].Norm()), normal = arm ^ along,
                        across = normal * (1 / normal.Norm()), inPlane = there.N ^ across;
    // The products of Pu and Pv solve for the step in u and v that leads along across; turn is how
    // the surface normal changes on that step. If Pu and Pv are perpendicular unit vectors, it is
    // simply Nu * u + Nv * v.
    const double uu = there.Pu * there.Pu, uv = there.Pu * there.Pv, vv = there.Pv * there.Pv, u = there.Pu * across,
                 v = there.Pv * across, square = uu * vv - uv * uv;
    const VekMathVector turn = there.Nu * ((u * vv - v * uv) / square) + there.Nv * ((v * uu - u * uv) / square);
    // On a plane turn is zero and along * inPlane is left, which changes its sign where the guide
    // runs along the surface normal.
    return along * inPlane -
           turn * across * ((arm * there.N) * (along * inPlane) - (arm * inPlane) * (along * there.N));
  };
  // A crossing at an end of the guide is seen by how the balance would go on.
  const double low = domain_.GetMin(0), high = domain_.GetMax(0), margin = std::min(moment_, high - low);
  const auto isPositiveAt = [&](double t) {
    const double inside = std::clamp(t, low, high);
    // Beyond an end the balance is continued in a straight line. With an end at 10 and values 1 at
    // 9.5 and 0 at 10, it is 2 * 0 - 1 = -1 at 10.5, so the change of sign shows.
    return (t == inside ? evalBalance(t) : 2 * evalBalance(inside) - evalBalance(2 * inside - t)) > 0;
  };
  std::vector<double> crossings;
  double last = low - margin;
  bool wasPositive = isPositiveAt(last);
  // The first step leads from the margin to the low end, and the last one from the high end into
  // the other margin.
  for (int i = 0; i <= kSamples + 1; ++i) {
    const double next = i > kSamples ? high + margin : std::lerp(low, high, double(i) / kSamples);
    const bool isPositive = isPositiveAt(next);
    if (isPositive != wasPositive) {
      const double at = VekBisect(next, last, [&](double t) { return isPositiveAt(t) == isPositive; }).inside;
      // A change found in a margin belongs to the end itself: in a domain from 0 to 10, 10.2
      // becomes 10.
      crossings.push_back(std::clamp(at, low, high));
    }
    last = next, wasPositive = isPositive;
  }
  return crossings;
}

void VekParallelRests::FindPoles() {
  for (const int k : {0, 1})
    for (const bool isHigh : {false, true}) {
      if (!features_.IsPole(k, isHigh)) continue;
      // An edge that is a pole is a single point in space, so the middle of the other parameter
      // will do. With u from 0 to 6 and v from -1 to 1, the high pole in v is tried at (3, 1).
      VekParallelRest pole{VekParallelRest::InPole, {domain_.GetInterval(1).Middle(), domain_.GetInterval(2).Middle()}};
      pole.uv[k] = isHigh ? domain_.GetMax(k + 1) : domain_.GetMin(k + 1);
      if (IsResting(pole.uv)) rests_.push_back(pole);
    }
}

// Takes single crossings only. Where the distance just reaches the other side, a whole line is singular.
void VekParallelRests::FindCrossings(VekConnectEquation& equation, const VekMathSetOfPointsND& places) {
  constexpr double kSingle = 5;  // moments
  for (int k = 0; k < places.GetNumberOfPoints(); ++k) {
    const double* const x = places[k];
    const VekParallelRest crossing{VekParallelRest::AtCrossing, {x[1], x[2]}, true, x[0]};
    double f[2], norm;
    equation.Eval(x, f);
    bool isSingle = equation.IsNull(x, f, norm, nullptr);
    for (int i = 0; i < places.GetNumberOfPoints() && isSingle; ++i) {
      const double way = MeasureWay(sides_, crossing, places[i]);
      // The place itself and its duplicates lie within the resolution and do not count against it.
      // With a moment of 0.1, a neighbour at 0.3 rules the place out as part of a line, and one at
      // 0.6 does not.
      isSingle = way <= resolution_ || way > kSingle * moment_;
    }
    if (!isSingle) continue;
    rests_.push_back(crossing);
    AddCrossings(x[0], crossing.uv);
  }
}

// The guide is a circle whose centre lies on the surface.
void VekParallelRests::FindCentre() {
  VekMathVector c[3];
  sides_[0].EvalCurve(domain_.GetInterval(0).Middle(), c, 2);
  // bend is the second derivative without its part along the guide. The way to the centre of
  // curvature is bend * (c[1].SquareNorm() / bend.SquareNorm()): for radius 2 and speed 3, bend
  // has length 4.5 and the way is 4.5 * 9 / 20.25 = 2.
  const VekMathVector bend = c[2] - c[1] * (c[2] * c[1] / c[1].SquareNorm()), normal = c[1] ^ bend;
  VekParallelRest centre{VekParallelRest::InCentre, {}};
  // The test for a nearly straight guide must come first, since the next one divides by the square
  // of bend. The centre is taken from the middle of the guide alone; IsResting then shows whether
  // it holds for the rest.
  if (!(bend.Norm() * reach_ > factory_->GetToleranceObject().Epsg() * c[1].SquareNorm()) ||
      !FindFoot(c[0] + bend * (c[1].SquareNorm() / bend.SquareNorm()), centre.uv) || !IsResting(centre.uv) ||
      std::any_of(rests_.begin(), rests_.end(),
                  [&](const VekParallelRest& pole) { return features_.IsSamePoint(pole.uv, centre.uv); }))
    return;
  // Checks that the circle's plane holds the surface normal, as FindCrossingsOfCentre requires.
  // The tilt is measured as a length at the reach: for reach 10 and resolution 0.001 its sine may
  // be 0.0001.
  centre.isOnBothSides = reach_ * std::fabs(sides_[1].EvalNormal(centre.uv) * normal) <= resolution_ * normal.Norm();
  if (centre.isOnBothSides)
    for (const double t : FindCrossingsOfCentre(centre)) AddCrossings(t, centre.uv);
  rests_.push_back(centre);
}

// Where a whole circle lies at the distance, straight across one place of the guide: this pierces a plane at a right
// angle, or passes through the centre of a ball of that radius.
void VekParallelRests::FindCircles() {
  const VekSurface& surface = *sides_[1].GetSurface()->GetBasicSurface();
  if (surface.IsATypeOf(VekPlane::kType)) return FindCirclesInPlane();
  const auto* const ball = dynamic_cast<const VekSphere*>(&surface);
  if (ball && std::fabs(ball->GetRadius() - reach_) <= resolution_) FindCirclesOfBall();
}

void VekParallelRests::FindCirclesInPlane() {
  const double middle[2] = {domain_.GetInterval(1).Middle(), domain_.GetInterval(2).Middle()};
  const VekMathVector place = sides_[1].EvalPoint(middle), normal = sides_[1].EvalNormal(middle);
  const auto evalHeight = [&](double t) { return (sides_[0].EvalPoint(&t) - place) * normal; };
  const auto addIfUpright = [&](double t) {
    VekMathVector c[2];
    sides_[0].EvalCurve(t, c, 1);
    const double speed = c[1].Norm();  // none where the guide stands still, which says nothing about its direction
    // Tilted by this angle, a circle of radius reach_ leaves the plane by no more than the
    // resolution.
    if (speed > 0 && (c[1] ^ normal).Norm() * reach_ <= resolution_ * speed) AddCircle(t);
  };
  double last = domain_.GetMin(0), lastHeight = 0;  // 0: in the plane, which was looked at
  for (int i = 0; i <= kSamples; ++i) {
    const double t = std::lerp(domain_.GetMin(0), domain_.GetMax(0), double(i) / kSamples), height = evalHeight(t);
    const bool isInPlane = std::fabs(height) <= resolution_;
    if (isInPlane) {
      addIfUpright(t);
    } else if (lastHeight * height < 0) {
      // Heights 2 and -1 in a row lead to a bisection. For 2, 0, -2 only the middle sample is
      // tried, because the stored 0 makes the next product 0 and the same piercing is not taken
      // twice.
      addIfUpright(VekBisect(t, last, [&](double at) { return evalHeight(at) * height > 0; }).inside);
    }
    last = t, lastHeight = isInPlane ? 0 : height;
  }
}

// The normal leads to the centre, on one side or the other. Another place of the ball shows on which.
void VekParallelRests::FindCirclesOfBall() {
  const double middle[2] = {domain_.GetInterval(1).Middle(), domain_.GetInterval(2).Middle()};
  const double other[2] = {std::lerp(domain_.GetMin(1), domain_.GetMax(1), 0.3),
                           std::lerp(domain_.GetMin(2), domain_.GetMax(2), 0.2)};
  for (const int side : {1, -1}) {
    const VekMathVector centre = sides_[1].EvalPoint(middle) + sides_[1].EvalNormal(middle) * (side * reach_);
    // The wrong candidate lies outside the ball, which touches a sphere of the same radius around
    // it only at the middle place. So the other place is farther from it than the reach.
    if (std::fabs((sides_[1].EvalPoint(other) - centre).Norm() - reach_) > resolution_) continue;
    const double at = VekFindNearest(factory_, configuration_, sides_[0], sides_[0].GetCurve()->GetLimits(), centre);
    if ((sides_[0].EvalPoint(&at) - centre).Norm() <= resolution_) AddCircle(at);
  }
}

// The circle is no parallel. Others cross it where they turn back: beside the centre of curvature, along the binormal.
void VekParallelRests::AddCircle(double at) {
  VekMathVector c[3];
  sides_[0].EvalCurve(at, c, 2);
  const double speed = c[1].SquareNorm();
  const VekMathVector bend = c[2] - c[1] * (c[2] * c[1] / speed), binormal = c[1] ^ c[2];
  // speed is already the square of the guide's speed, so the quotient is the squared radius of
  // curvature. Reach 5 and radius 3 give 16, hence steps of 4 along the binormal. A straight guide
  // gives minus infinity, and a reach below the radius a negative number: then there are no
  // crossings, but the circle is still listed.
  const double height = reach_ * reach_ - speed * speed / bend.SquareNorm();
  for (const int end : {1, -1}) {
    double uv[2];
    if (height > 0 &&
        FindFoot(c[0] + bend * (speed / bend.SquareNorm()) + binormal * (end * std::sqrt(height) / binormal.Norm()),
                 uv))
      AddCrossings(at, uv);
  }
  rests_.push_back({VekParallelRest::OfCircle, {}, false, at});
}

// uv is written only on success.
bool VekParallelRests::FindFoot(const VekMathVector& place, double* uv) const {
  VekSurParam foot;
  if (!sides_[1].GetSurface()->InvertPoint(VekMathPoint() + place, limits_, foot)) return false;
  foot.GetParams(uv[0], uv[1]);
  return true;
}

// On both sides of a seam, and at both ends of a closed guide.
void VekParallelRests::AddCrossings(double t, const double* uv) {
  std::vector<std::array<double, 2>> images = {{uv[0], uv[1]}};
  for (const int k : {0, 1})
    for (size_t i = 0, count = images.size(); i < count && features_.IsClosed(k); ++i) {
      std::array<double, 2> image = images[i];
      const double low = domain_.GetMin(k + 1), high = domain_.GetMax(k + 1);
      // Moves the image to the farther limit: with limits 0 and 6, 0 becomes 6. A 3 becomes 0, but
      // is dropped below because it is another point in space.
      image[size_t(k)] = image[size_t(k)] - low < high - image[size_t(k)] ? high : low;
      if (features_.IsSamePoint(image.data(), images[i].data())) images.push_back(image);
    }
  std::vector<double> places = {t};
  // On a closed guide from 0 to 10, a crossing at 0 is added at 10 too. An end within a moment of
  // t counts as t itself.
  for (const double end : {domain_.GetMin(0), domain_.GetMax(0)})
    if (std::fabs(end - t) > moment_ && (sides_[0].EvalPoint(&end) - sides_[0].EvalPoint(&t)).Norm() <= resolution_)
      places.push_back(end);
  for (const double place : places)
    for (const std::array<double, 2>& image : images) crossings_.AddPoint(std::array{place, image[0], image[1]}.data());
}

// A circle belongs to one place of the guide, so only the way along the guide counts; its uv is
// unset and must not be read. Poles and centres rest for the whole guide, so only the surface
// counts. A crossing needs both: 3 and 4 give 5.
double VekParallelRests::MeasureWay(const VekBlendSides& sides, const VekParallelRest& rest, const double* x) {
  const double onGuide = (sides[0].EvalPoint(x) - sides[0].EvalPoint(&rest.at)).Norm();
  if (rest.kind == VekParallelRest::OfCircle) return onGuide;
  const double onSurface = (sides[1].EvalPoint(x + 1) - sides[1].EvalPoint(rest.uv)).Norm();
  return rest.kind == VekParallelRest::AtCrossing ? std::hypot(onGuide, onSurface) : onSurface;
}

// Half the length to either side of the touching point, the circle is off by length * length / (8
// * radius). Resolution 0.001 and radius 1.25 give 0.1.
double VekParallelRests::GetMoment(double radius, double resolution) { return std::sqrt(8 * resolution * radius); }
