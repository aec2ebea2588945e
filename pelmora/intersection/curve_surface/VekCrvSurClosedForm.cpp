#include "VekCrvSurClosedForm.h"

#include <algorithm>
#include <cmath>

#include "VekCircle.h"
#include "VekCone.h"
#include "VekCrvLimits.h"
#include "VekCylinder.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathTools.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTolerance.h"
#include "VekTorus.h"

namespace {

constexpr double kSteep = 0.02;      // sine from which a curve is near the surface in one place only
constexpr double kRounding = 1e-14;  // of lengths, relative to coordinates
constexpr double kOnBorder = 1e-6;   // tolerances beside limits that are rounding

// Of degree 2: the numerators and the denominator of a curve.
struct Square {
  double c[3];
};

}  // namespace

// The surface in its own axes: its meridian is a line or a circle.
struct VekCrvSurClosedForm::Shape {
  enum Kind { kPlane, kCylinder, kCone, kSphere, kTorus } kind;
  VekMathPoint origin;
  VekMathVector axes[3];
  double radius = 0;  // of a cylinder, a sphere, the tube of a torus
  double ring = 0;    // of a torus
  double cosine = 0, sine = 0, foot = 0,
         apex = 0;  // of a cone: its slope, its radius at the origin, the height of its apex
  VekSurNaturalMap maps[2];
  double periods[2] = {0, 0};
  double low[2], high[2];
  double size = 0;       // the smallest radius
  double same = 0;       // places nearer than that are one
  double steepness = 0;  // the equation is no more than that times the distance, within the tolerance of the surface

  bool Set(const VekSurface& surface, const VekSurLimits& area, double tolerance);
  VekMathVector ToLocal(const VekMathVector& v) const { return {v * axes[0], v * axes[1], v * axes[2]}; }
  bool IsClosed(int k) const { return periods[k] > 0 && high[k] - low[k] >= periods[k] * (1 - 1e-12); }
};

bool VekCrvSurClosedForm::Shape::Set(const VekSurface& surface, const VekSurLimits& area, double tolerance) {
  area.GetExtremities(low[0], low[1], high[0], high[1]);
  same = surface.GetToleranceObject().Epsg();
  const unsigned type = surface.GetType();
  if (type == VekPlane::kType) {
    const auto& plane = static_cast<const VekPlane&>(surface);
    kind = kPlane;
    plane.GetAxis(origin, axes[0], axes[1]);
    axes[2] = axes[0] ^ axes[1];
    maps[0] = plane.GetMap(1), maps[1] = plane.GetMap(2);
    steepness = 1, size = HUGE_VAL;
    return true;
  }
  if (type != VekCylinder::kType && type != VekCone::kType && type != VekSphere::kType && type != VekTorus::kType)
    return false;
  const auto& turned = static_cast<const VekCanonicalSurface&>(surface);
  VekMathAxis axis;
  turned.GetAxis(axis);
  origin = axis.GetOrigin();
  axis.GetDirections(axes[0], axes[1], axes[2]);
  for (int k = 0; k < 3; ++k)
    if (std::fabs(axes[k] * axes[(k + 1) % 3]) > 1e-14) return false;
  maps[0] = turned.GetMap(1), maps[1] = turned.GetMap(2);
  periods[0] = turned.GetPeriodU();
  if (type == VekCylinder::kType) {
    kind = kCylinder;
    size = radius = static_cast<const VekCylinder&>(surface).GetRadius();
    steepness = 2 * radius + tolerance;
  } else if (type == VekSphere::kType) {
    kind = kSphere;
    size = radius = static_cast<const VekSphere&>(surface).GetRadius();
    steepness = 2 * radius + tolerance;
  } else if (type == VekTorus::kType) {
    kind = kTorus;
    const auto& torus = static_cast<const VekTorus&>(surface);
    radius = torus.GetMinorRadius(), ring = torus.GetMajorRadius();
    if (ring <= radius) return false;
    periods[1] = turned.GetPeriodV();
    size = std::min(radius, ring - radius);
    steepness = (2 * radius + tolerance) * 4 * (ring + tolerance) * (ring + radius + tolerance);
  } else {
    kind = kCone;
    const auto& cone = static_cast<const VekCone&>(surface);
    cosine = std::cos(cone.GetAngle()), sine = std::sin(cone.GetAngle()), foot = cone.GetRadius();
    apex = -foot * sine / cosine;
    const double farthest = std::max(std::fabs(foot + maps[1].ToNatural(low[1]) * cosine),
                                     std::fabs(foot + maps[1].ToNatural(high[1]) * cosine));
    size = farthest;
    steepness = 2 * farthest * sine + 10 * tolerance;
  }
  // Limits that hold a place twice are rare.
  constexpr double kRounded = 1 + 1e-12;
  for (int k = 0; k < 2; ++k)
    if (periods[k] > 0 && high[k] - low[k] > periods[k] * kRounded) return false;
  if (kind == kSphere && std::max(-maps[1].ToNatural(low[1]), maps[1].ToNatural(high[1])) > VekPIBY2 * kRounded)
    return false;
  return size > 100 * tolerance;
}

// The curve in the axes of the surface, over its length.
struct VekCrvSurClosedForm::Track {
  bool isCircle = false;
  VekMathVector centre, first, second;  // of a line: the place nearest to the origin, and its direction
  double radius = 0;
  double scale = 1, shift = 0;  // length = scale * parameter - shift
  double from = 0, to = 0;
  double noise = 0;

  bool Set(const VekCurve& curve, const VekCrvLimits& limits, const Shape& shape);
  void Eval(double at, VekMathVector& p, VekMathVector& slope, VekMathVector& bend) const {
    if (!isCircle) {
      p = centre + first * at, slope = first, bend = {};
      return;
    }
    const double cosine = std::cos(at / radius), sine = std::sin(at / radius);
    const VekMathVector out = first * cosine + second * sine;
    p = centre + out * radius, slope = second * cosine - first * sine, bend = out * (-1 / radius);
  }
};

bool VekCrvSurClosedForm::Track::Set(const VekCurve& curve, const VekCrvLimits& limits, const Shape& shape) {
  double ends[2];
  limits.GetExtremities(ends[0], ends[1]);
  const unsigned type = curve.GetType();
  VekMathPoint start;
  if (type == VekLine::kType) {
    const auto& line = static_cast<const VekLine&>(curve);
    line.GetOrigin(start), line.GetDirection(first);
    scale = std::fabs(line.GetScale());
    first = shape.ToLocal(line.GetScale() < 0 ? -first : first);
    centre = shape.ToLocal(start - shape.origin);
    shift = -(centre * first);
    centre += first * shift;
  } else if (type == VekCircle::kType) {
    const auto& circle = static_cast<const VekCircle&>(curve);
    isCircle = true;
    radius = circle.GetRadius();
    circle.GetCenter(start), circle.GetDirections(first, second);
    first = shape.ToLocal(first), second = shape.ToLocal(second);
    centre = shape.ToLocal(start - shape.origin);
    if (ends[1] - ends[0] > Vek2PI * radius * (1 + 1e-12)) return false;
  } else {
    return false;
  }
  from = scale * ends[0] - shift, to = scale * ends[1] - shift;
  double size = radius + centre.Norm();
  for (int k = 0; k < 3; ++k) size = std::max({size, std::fabs(start[k]), std::fabs(shape.origin[k])});
  noise = kRounding * size;
  return true;
}

// How high a place of the curve lies above the surface, and how that changes with the length.
struct VekCrvSurClosedForm::Level {
  VekMathVector place;
  double height, slope, bend;
  double rho;  // from the axis

  Level(const Shape& shape, const Track& track, double at) {
    VekMathVector way, turn;
    track.Eval(at, place, way, turn);
    if (shape.kind == Shape::kPlane) {
      rho = HUGE_VAL, height = place[2], slope = way[2], bend = turn[2];
      return;
    }
    rho = std::sqrt(place[0] * place[0] + place[1] * place[1]);
    if (shape.kind == Shape::kSphere) {
      const double distance = place.Norm();
      height = distance - shape.radius, slope = place * way / distance;
      bend = (1 - slope * slope + place * turn) / distance;
      return;
    }
    const double out = (place[0] * way[0] + place[1] * way[1]) / rho;
    const double outer =
        (way[0] * way[0] + way[1] * way[1] - out * out + place[0] * turn[0] + place[1] * turn[1]) / rho;
    if (shape.kind == Shape::kCylinder) {
      height = rho - shape.radius, slope = out, bend = outer;
    } else if (shape.kind == Shape::kCone) {
      const double up = place[2] - shape.apex, cosine = std::copysign(shape.cosine, up);
      height = rho * shape.sine - up * cosine;
      slope = out * shape.sine - way[2] * cosine, bend = outer * shape.sine - turn[2] * cosine;
    } else {
      const double beside = rho - shape.ring, distance = std::sqrt(beside * beside + place[2] * place[2]);
      height = distance - shape.radius, slope = (beside * out + place[2] * way[2]) / distance;
      bend = (out * out + way[2] * way[2] - slope * slope + beside * outer + place[2] * turn[2]) / distance;
    }
  }
};

struct VekCrvSurClosedForm::Polynomial {
  double c[5] = {0, 0, 0, 0, 0};

  double Eval(double x) const { return (((c[4] * x + c[3]) * x + c[2]) * x + c[1]) * x + c[0]; }
  double EvalSlope(double x) const { return ((4 * c[4] * x + 3 * c[3]) * x + 2 * c[2]) * x + c[1]; }
  void Add(double factor, const Square& square) {
    for (int i = 0; i < 3; ++i) c[i] += factor * square.c[i];
  }
  void AddProduct(double factor, const Square& a, const Square& b) {
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) c[i + j] += factor * a.c[i] * b.c[j];
  }
  // Between two places where the signs differ, and nothing turns.
  double FindRoot(double from, double to, double atFrom) const {
    constexpr int kMostSteps = 100;
    double x = 0.5 * (from + to);
    for (int i = 0; i < kMostSteps; ++i) {
      const double value = Eval(x);
      if (value == 0) break;
      ((value > 0) == (atFrom > 0) ? from : to) = x;
      double next = x - value / EvalSlope(x);
      if (!(next >= from && next <= to)) next = 0.5 * (from + to);
      const double step = std::fabs(next - x);
      x = next;
      if (step <= 1e-10 * std::fabs(x)) break;
    }
    return x;
  }
};

bool VekCrvSurClosedForm::Solve(const VekCurve& curve, const VekCrvLimits& limits, const VekSurface& surface,
                                const VekSurLimits& area, double tolerance) {
  Shape shape;
  Track track;
  if (!(tolerance > 0) || !shape.Set(surface, area, tolerance) || !track.Set(curve, limits, shape)) return false;
  if (!(track.to - track.from > 100 * tolerance) || track.noise > 1e-3 * tolerance) return false;
  tolerance_ = tolerance;
  if (!TakeEnd(shape, track, false) || !TakeEnd(shape, track, true)) return false;
  if (!track.isCircle) {
    double from = track.from, to = track.to;
    if (shape.kind == Shape::kTorus || shape.kind == Shape::kSphere) {  // of a long line a part is enough
      const double reach = 1.01 * (shape.ring + shape.radius) + tolerance,
                   square = reach * reach - track.centre.SquareNorm();
      if (square <= 0) return true;
      from = std::max(from, -std::sqrt(square)), to = std::min(to, std::sqrt(square));
      if (!(from < to)) return true;
    }
    return TakePiece(shape, track, from, to);
  }
  const double half = VekPI * track.radius;
  if (track.to - track.from <= 1.2 * half) return TakePiece(shape, track, track.from, track.to);
  // Two pieces, that join where the curve is apart from the surface.
  for (const double share : {0.5, 0.45, 0.57, 0.41}) {
    const double joint = std::lerp(track.from, track.to, share);
    if (std::fabs(Level(shape, track, joint).height) <= 0.01 * std::min(shape.size, track.radius)) continue;
    return TakePiece(shape, track, track.from, joint) && TakePiece(shape, track, joint, track.to);
  }
  return false;
}

bool VekCrvSurClosedForm::TakePiece(const Shape& shape, const Track& track, double from, double to) {
  // The curve as quotients of polynomials: over its length, or over the tangent of half the angle.
  Square xyz[3], below, square;  // `square`: of the distance from the origin, times the denominator
  double low, high, middle = 0, widest = 1;
  if (track.isCircle) {
    middle = 0.5 * (from + to);
    high = std::tan(0.25 * (to - from) / track.radius), low = -high;
    const double cosine = std::cos(middle / track.radius), sine = std::sin(middle / track.radius);
    const VekMathVector a = (track.first * cosine + track.second * sine) * track.radius,
                        b = (track.second * cosine - track.first * sine) * track.radius;
    for (int k = 0; k < 3; ++k) xyz[k] = {{track.centre[k] + a[k], 2 * b[k], track.centre[k] - a[k]}};
    below = {{1, 0, 1}}, widest = 1 + high * high;
    const double sum = track.centre.SquareNorm() + track.radius * track.radius;
    square = {{sum + 2 * (track.centre * a), 4 * (track.centre * b), sum - 2 * (track.centre * a)}};
  } else {
    low = from, high = to;
    for (int k = 0; k < 3; ++k) xyz[k] = {{track.centre[k], track.first[k], 0}};
    below = {{1, 0, 0}};
    square = {{track.centre.SquareNorm(), 0, 1}};
  }
  Polynomial equation;
  switch (shape.kind) {
    case Shape::kPlane:
      equation.Add(1, xyz[2]);
      break;
    case Shape::kSphere:
      equation.Add(1, square), equation.Add(-shape.radius * shape.radius, below);
      break;
    case Shape::kCylinder:
      equation.AddProduct(1, xyz[0], xyz[0]), equation.AddProduct(1, xyz[1], xyz[1]);
      equation.AddProduct(-shape.radius * shape.radius, below, below);
      widest *= widest;
      break;
    case Shape::kCone: {
      Square up = xyz[2];
      for (int i = 0; i < 3; ++i) up.c[i] -= shape.apex * below.c[i];
      equation.AddProduct(shape.sine * shape.sine, xyz[0], xyz[0]);
      equation.AddProduct(shape.sine * shape.sine, xyz[1], xyz[1]);
      equation.AddProduct(-shape.cosine * shape.cosine, up, up);
      widest *= widest;
      // A line along a generatrix nears the surface without a turning point.
      if (!track.isCircle && std::fabs(equation.c[2]) < 1e-3) return false;
      break;
    }
    case Shape::kTorus: {
      Square sum = square;
      for (int i = 0; i < 3; ++i) sum.c[i] += (shape.ring * shape.ring - shape.radius * shape.radius) * below.c[i];
      equation.AddProduct(1, sum, sum);
      const double factor = -4 * shape.ring * shape.ring;
      equation.AddProduct(factor, xyz[0], xyz[0]), equation.AddProduct(factor, xyz[1], xyz[1]);
      widest *= widest;
      break;
    }
  }
  const double near = 1.01 * tolerance_ * shape.steepness * widest;
  const auto getLength = [&](double x) { return track.isCircle ? middle + 2 * track.radius * std::atan(x) : x; };

  double knots[5] = {low}, turns[3];
  int last = 0, n = 0;
  if (equation.c[4] == 0 && equation.c[3] == 0) {
    if (equation.c[2] != 0) turns[n++] = -0.5 * equation.c[1] / equation.c[2];
  } else {
    Solver(4 * equation.c[4], 3 * equation.c[3], 2 * equation.c[2], equation.c[1], n, turns);
  }
  for (int i = 0; i < n; ++i)
    if (turns[i] > low && turns[i] < high) knots[++last] = turns[i];
  knots[++last] = high;
  double former = equation.Eval(low);
  bool touchesBefore = false;
  for (int i = 1; i <= last; ++i) {
    const double value = equation.Eval(knots[i]);
    bool touches = false;
    if (i < last && std::fabs(value) <= near) {
      const Turn turn = TakeTurn(shape, track, getLength(knots[i]));
      if (turn == Turn::kUnclear) return false;
      touches = turn == Turn::kTouch;
    }
    if (touches && touchesBefore) return false;
    if (!touches && !touchesBefore && former * value < 0 &&
        !TakeCrossing(shape, track, getLength(equation.FindRoot(knots[i - 1], knots[i], former))))
      return false;
    former = value, touchesBefore = touches;
  }
  return true;
}

bool VekCrvSurClosedForm::TakeEnd(const Shape& shape, const Track& track, bool isHigh) {
  const double end = isHigh ? track.to : track.from;
  Level level(shape, track, end);
  const double height = std::fabs(level.height);
  if (!(height <= 1.001 * tolerance_)) return height > 0;  // false: not a number
  if (height > 0.999 * tolerance_ || std::fabs(level.slope) < kSteep) return false;
  double at = end;
  for (int pass = 0; pass < 4; ++pass) {
    at -= level.height / level.slope;
    level = Level(shape, track, at);
    if (std::fabs(level.height) <= track.noise) break;
  }
  if (!(std::fabs(at - end) <= 2 * tolerance_ / kSteep)) return false;
  isNearEnd_[isHigh] = true, crossingAtEnd_[isHigh] = at;
  const double inside = std::clamp(at, track.from, track.to);
  if (inside != at) level = Level(shape, track, inside);
  return AddPlace(shape, track, inside, level, 2 * tolerance_ / std::fabs(level.slope), false);
}

VekCrvSurClosedForm::Turn VekCrvSurClosedForm::TakeTurn(const Shape& shape, const Track& track, double at) {
  Level level(shape, track, at);
  const double start = at, size = std::min({shape.size, level.rho, track.isCircle ? track.radius : HUGE_VAL});
  double reach = 0;
  constexpr int kMostSteps = 10;
  for (int pass = 0;; ++pass) {
    reach = std::sqrt(4 * tolerance_ / std::fabs(level.bend));
    if (!(std::max(reach, std::fabs(at - start)) < 0.1 * size) || pass == kMostSteps) return Turn::kUnclear;
    const double step = level.slope / level.bend;
    at -= step;
    level = Level(shape, track, at);
    if (std::fabs(step) <= 10 * track.noise) break;
  }
  const double height = std::fabs(level.height);
  if (height > 1.001 * tolerance_) return Turn::kApart;
  if (height > 0.999 * tolerance_ || (level.height * level.bend < 0 && height > 10 * track.noise))
    return Turn::kUnclear;
  if (at - track.from < 2 * reach || track.to - at < 2 * reach) return Turn::kUnclear;
  return AddPlace(shape, track, at, level, reach, true) ? Turn::kTouch : Turn::kUnclear;
}

bool VekCrvSurClosedForm::TakeCrossing(const Shape& shape, const Track& track, double at) {
  Level level(shape, track, at);
  constexpr int kMostSteps = 4;
  for (int pass = 0; pass < kMostSteps && std::fabs(level.height) > 0.1 * track.noise; ++pass) {
    const double step = level.height / level.slope;
    if (!(std::fabs(step) <= 0.1 * shape.size)) return false;
    at -= step;
    level = Level(shape, track, at);
  }
  const double sine = std::fabs(level.slope), reach = 2 * tolerance_ / sine;
  if (!(std::fabs(level.height) <= 100 * track.noise)) return false;
  for (const bool isHigh : {false, true})
    if (isNearEnd_[isHigh] && std::fabs(at - crossingAtEnd_[isHigh]) <= tolerance_) return true;  // taken
  if (sine < kSteep && (at - track.from < 2 * reach || track.to - at < 2 * reach)) return false;
  return AddPlace(shape, track, at, level, reach, false);
}

// `reach`: for how far the curve is within the tolerance to both sides.
bool VekCrvSurClosedForm::AddPlace(const Shape& shape, const Track& track, double at, const Level& level, double reach,
                                   bool isTouch) {
  const VekMathVector& p = level.place;
  double natural[2] = {p[0], p[1]}, sizes[2] = {1, 1};
  if (shape.kind != Shape::kPlane) {
    const double side = shape.kind == Shape::kCone && p[2] < shape.apex ? -1 : 1;
    natural[0] = std::atan2(side * p[1], side * p[0]), sizes[0] = level.rho;
    if (shape.kind == Shape::kCylinder)
      natural[1] = p[2];
    else if (shape.kind == Shape::kCone)
      natural[1] = (side * level.rho - shape.foot) * shape.cosine + p[2] * shape.sine;
    else
      natural[1] = std::atan2(p[2], level.rho - shape.ring), sizes[1] = shape.radius;
  }
  const double margin = 2 * (reach + tolerance_);
  Place place{(at + track.shift) / track.scale, {0, 0}, std::fabs(level.height), track.scale};
  if (std::fabs(level.height) <= 10 * track.noise) place.distance = 0;
  bool isInside = true, isOnSeam[2];
  for (int k = 0; k < 2; ++k) {
    const double low = shape.low[k], high = shape.high[k], period = shape.periods[k];
    const double size = sizes[k] / shape.maps[k].unit;
    double value = shape.maps[k].ToParameter(natural[k]);
    if (period > 0) {
      value -= period * std::floor((value - low) / period);
      if (value > high && low + period - value < value - high) value -= period;
    }
    const double outside = std::max(low - value, value - high) * size;
    if (outside > margin) return true;
    if (outside > kOnBorder * tolerance_) isInside = false;
    if (isTouch && outside > -margin && !shape.IsClosed(k)) isInside = false;
    place.uv[k] = std::clamp(value, low, high);
    isOnSeam[k] = shape.IsClosed(k) && outside > -shape.same;
  }
  if (!isInside || level.rho <= margin || count_ + 4 > kMost) return false;
  const int first = count_;
  places_[count_++] = place;
  for (int k = 0; k < 2; ++k) {
    if (!isOnSeam[k]) continue;
    const double middle = 0.5 * (shape.low[k] + shape.high[k]);
    for (int i = first, sides = count_; i < sides; ++i) {
      places_[count_] = places_[i];
      places_[count_++].uv[k] = place.uv[k] < middle ? shape.high[k] : shape.low[k];
    }
  }
  return true;
}
