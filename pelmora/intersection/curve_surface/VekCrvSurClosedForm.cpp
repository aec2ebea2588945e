/*
 * Intersects a line or a circle with a plane, cylinder, cone, sphere or torus by formulas, and
 * answers false wherever the tolerance leaves the result open. Both are first brought into the
 * axes of the surface, with the curve measured by its length. A curve that lies on the surface
 * becomes stretches, straight in the parameter plane and cut to the limits. For others the ends
 * are examined first, then a polynomial of degree four at most is split at its turning points, and
 * each root is refined on the real distance. Places and stretches are added along the way, so they
 * count only when Solve returns true.
 */
#include "VekCrvSurClosedForm.h"

#include <algorithm>
#include <cmath>

#include "VekCircle.h"
#include "VekCone.h"
#include "VekCrvLimits.h"
#include "VekCylinder.h"
#include "VekHoldsBetween.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekPlane.h"
#include "VekQuartic.h"
#include "VekSphere.h"
#include "VekTolerance.h"
#include "VekTorus.h"

namespace {

constexpr double kSteep = 0.02;      // sine from which a curve is near the surface in one place only
constexpr double kRounding = 1e-14;  // of lengths, relative to coordinates
constexpr double kOnBorder = 1e-6;   // tolerances beside limits that are rounding

}  // namespace

// The surface in its own axes: its meridian is a line or a circle.
struct VekCrvSurClosedForm::Shape {
  // The order matters: GetUnit uses kind >= kSphere to find the surfaces whose second natural
  // value is an angle.
  enum Kind { kPlane, kCylinder, kCone, kSphere, kTorus } kind;
  VekMathPoint origin;
  VekMathVector axes[3];
  double radius = 0;  // of a cylinder, a sphere, the tube of a torus
  double ring = 0;    // of a torus
  double cosine = 0, sine = 0, foot = 0,
         apex = 0;  // of a cone: its slope, its radius at the origin, the height of its apex
  VekSurNaturalMap maps[2];
  // Zero marks a direction that does not repeat, and is tested as such throughout.
  double periods[2] = {0, 0};
  double low[2], high[2];
  double size = 0;       // the smallest radius
  double same = 0;       // places nearer than that are one
  double steepness = 0;  // the equation is no more than that times the distance, within the tolerance of the surface

  bool Set(const VekSurface& surface, const VekSurLimits& area, double tolerance);
  // This only turns a vector. For a point the origin has to be subtracted beforehand.
  VekMathVector ToLocal(const VekMathVector& v) const { return {v * axes[0], v * axes[1], v * axes[2]}; }
  void Locate(const VekMathVector& p, double rho, double natural[2], double sizes[2]) const;
  // Parameters for a length, about.
  double GetUnit(int k) const {
    // Round the axis a full period is spread over the circumference of the smallest radius: with
    // size 5 and period 2 pi a length of 1 makes 0.2. For an angle on a sphere or a tube, a length
    // is first divided by the radius to give radians.
    return periods[k] > 0 && k == 0 ? periods[0] / (Vek2PI * size)
           : kind >= kSphere        ? maps[k].unit / radius
                                    : maps[k].unit;
  }
  // Limits that span the whole period make a seam, where one place has two parameters. The small
  // allowance takes up rounding in the limits.
  bool IsClosed(int k) const { return periods[k] > 0 && high[k] - low[k] >= periods[k] * (1 - 1e-12); }
};

// Fills the shape and returns false for a surface of another type, axes that are not at right
// angles, limits that go round more than once, or a size that is not well above the tolerance.
// Track::Set depends on the axes and the origin from here, so this has to come first.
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
    // The equation of a plane is the height itself, hence the factor 1. The infinite size keeps
    // the later comparisons with a radius from restricting anything.
    steepness = 1, size = HUGE_VAL;
    return true;
  }
  if (type != VekCylinder::kType && type != VekCone::kType && type != VekSphere::kType && type != VekTorus::kType)
    return false;
  const auto& turned = static_cast<const VekCanonicalSurface&>(surface);
  const VekMathAxis axis = turned.GetAxis();
  origin = axis.GetOrigin();
  axis.GetDirections(axes[0], axes[1], axes[2]);
  for (int k = 0; k < 3; ++k)
    if (std::fabs(axes[k] * axes[(k + 1) % 3]) > 1e-14) return false;
  maps[0] = turned.GetMap(1), maps[1] = turned.GetMap(2);
  periods[0] = turned.GetPeriodU();
  if (type == VekCylinder::kType) {
    kind = kCylinder;
    size = radius = static_cast<const VekCylinder&>(surface).GetRadius();
    // The equation rho * rho - radius * radius is the distance rho - radius times rho + radius,
    // and the latter is at most 2 * radius + tolerance near the surface. Radius 5 and tolerance
    // 0.001 give 10.001.
    steepness = 2 * radius + tolerance;
  } else if (type == VekSphere::kType) {
    kind = kSphere;
    size = radius = static_cast<const VekSphere&>(surface).GetRadius();
    steepness = 2 * radius + tolerance;
  } else if (type == VekTorus::kType) {
    kind = kTorus;
    const auto& torus = static_cast<const VekTorus&>(surface);
    radius = torus.GetMinorRadius(), ring = torus.GetMajorRadius();
    // Here the tube would reach the axis, and ring - radius would no longer be a positive size.
    if (ring <= radius) return false;
    periods[1] = turned.GetPeriodV();
    size = std::min(radius, ring - radius);
    // The torus equation is a product too: the first factor is treated like that of a cylinder,
    // with the radius of the tube, and the second is about 4 * ring * rho, where rho is at most
    // ring + radius + tolerance.
    steepness = (2 * radius + tolerance) * 4 * (ring + tolerance) * (ring + radius + tolerance);
  } else {
    kind = kCone;
    const auto& cone = static_cast<const VekCone&>(surface);
    cosine = std::cos(cone.GetAngle()), sine = std::sin(cone.GetAngle()), foot = cone.GetRadius();
    // At length s along a generatrix the radius is foot + s * cosine and the height s * sine.
    // Radius zero gives this height: foot 3 at 45 degrees puts the apex at -3.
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
  // Besides tiny surfaces this also refuses a size that is not a number.
  return size > 100 * tolerance;
}

// The natural values of a place, and the lengths of their units there.
void VekCrvSurClosedForm::Shape::Locate(const VekMathVector& p, double rho, double natural[2], double sizes[2]) const {
  sizes[0] = sizes[1] = 1;
  if (kind == kPlane) {
    natural[0] = p[0], natural[1] = p[1];
    return;
  }
  // Beyond the apex the radius along a generatrix is negative, so the place belongs to the
  // opposite longitude. With foot 3 at 45 degrees and the apex at -3, the place (-1, 0, -4) has
  // longitude 0 and length (-1 - 3) * 0.7071 - 4 * 0.7071 = -5.657, where the radius 3 - 5.657 *
  // 0.7071 is indeed -1.
  const double side = kind == kCone && p[2] < apex ? -1 : 1;
  natural[0] = std::atan2(side * p[1], side * p[0]), sizes[0] = rho;
  // In the last case ring is zero for a sphere, so the same formula gives its latitude, and for a
  // torus the angle round the tube. One radian of either is radius long.
  if (kind == kCylinder)
    natural[1] = p[2];
  else if (kind == kCone)
    natural[1] = (side * rho - foot) * cosine + p[2] * sine;
  else
    natural[1] = std::atan2(p[2], rho - ring), sizes[1] = radius;
}

// The curve in the axes of the surface, over its length.
struct VekCrvSurClosedForm::Track {
  bool isCircle = false;
  VekMathVector centre, first, second;  // of a line: the place nearest to the origin, and its direction
  double radius = 0;
  // A circle keeps these defaults, as its parameter is used as arc length. Going back, the
  // parameter is (length + shift) / scale.
  double scale = 1, shift = 0;  // length = scale * parameter - shift
  double from = 0, to = 0;
  double noise = 0;

  bool Set(const VekCurve& curve, const VekCrvLimits& limits, const Shape& shape);
  bool LiesOn(const Shape& shape) const;
  bool MeetsAxisAt(double height) const {  // a line
    // Taking off the share along the line leaves the perpendicular from the line to this place on
    // the axis.
    const VekMathVector to = VekMathVector(0, 0, height) - centre;
    return (to - first * (to * first)).Norm() <= 10 * noise;
  }
  void Eval(double at, VekMathVector& p, VekMathVector& slope, VekMathVector& bend) const {
    if (!isCircle) {
      p = centre + first * at, slope = first, bend = {};
      return;
    }
    const double cosine = std::cos(at / radius), sine = std::sin(at / radius);
    const VekMathVector out = first * cosine + second * sine;
    // Slope and bend are the first and second derivatives by length, which the refining steps in
    // Level's users rely on.
    p = centre + out * radius, slope = second * cosine - first * sine, bend = out * (-1 / radius);
  }
};

// Refuses curves other than lines and circles, and a circle that runs over more than one turn,
// since it would pass places twice. Otherwise from and to are lengths that increase with the
// parameter.
bool VekCrvSurClosedForm::Track::Set(const VekCurve& curve, const VekCrvLimits& limits, const Shape& shape) {
  double ends[2];
  limits.GetExtremities(ends[0], ends[1]);
  const unsigned type = curve.GetType();
  VekMathPoint start;
  if (type == VekLine::kType) {
    const auto& line = static_cast<const VekLine&>(curve);
    line.GetOrigin(start), line.GetDirection(first);
    scale = std::fabs(line.GetScale());
    // A negative scale is moved into the direction, so that length still grows with the parameter
    // and from stays below to.
    first = shape.ToLocal(line.GetScale() < 0 ? -first : first);
    centre = shape.ToLocal(start - shape.origin);
    // Moves the reference place to the one nearest to the origin. A start (3, 2, 0) with direction
    // (1, 0, 0) gives shift -3 and centre (0, 2, 0), and parameter 0 becomes length 3. The centre
    // is then perpendicular to the direction, so the squared distance from the origin is simply
    // the centre's plus the squared length. Solve and Piece both use that.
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
  // The coordinates before the subtraction count as well, because their rounding survives in a
  // small difference.
  for (int k = 0; k < 3; ++k) size = std::max({size, std::fabs(start[k]), std::fabs(shape.origin[k])});
  noise = kRounding * size;
  return true;
}

// How high a place of the curve lies above the surface, and how that changes with the length.
struct VekCrvSurClosedForm::Level {
  VekMathVector place;
  double height, slope, bend;
  double rho;  // from the axis

  // Slope and bend are derivatives of the height by the length. For a sphere of radius 5 and a
  // line with centre (0, 4, 0) and direction (1, 0, 0), length 3 gives the place (3, 4, 0), height
  // 0, slope 3 / 5 = 0.6 and bend (1 - 0.36) / 5 = 0.128. A place on the axis makes slope and bend
  // of the other turned surfaces undefined, so the callers have to refuse such values.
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
      // The cosine takes the sign of up, so the product is positive on both sides of the apex and
      // one formula serves both halves of the cone.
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

bool VekCrvSurClosedForm::Track::LiesOn(const Shape& shape) const {
  const auto isOn = [&](double share) {
    const double at = std::lerp(from, to, share);
    // Only rounding is allowed for, not the tolerance: a curve that merely runs close to the
    // surface does not count as lying on it. For a line the error of its direction grows with the
    // length, hence the second term.
    return std::fabs(Level(shape, *this, at).height) <= 10 * (noise + (isCircle ? 0 : kRounding * std::fabs(at)));
  };
  return isOn(0) && isOn(1) && VekHoldsBetween(isOn);
}

// False means that this case is not decided here, and true without any places or stretches that
// nothing is met. The special positions are tried before the general search, as its steps assume a
// curve that crosses the surface or touches it at single places.
bool VekCrvSurClosedForm::Solve(const VekCurve& curve, const VekCrvLimits& limits, const VekSurface& surface,
                                const VekSurLimits& area, double tolerance) {
  Shape shape;
  Track track;
  if (!(tolerance > 0) || !shape.Set(surface, area, tolerance) || !track.Set(curve, limits, shape)) return false;
  // The rounding has to be a thousandth of the tolerance or less, so that it cannot decide a
  // result. Tolerance 0.001 allows coordinates up to about 1e8.
  if (!(track.to - track.from > 100 * tolerance) || track.noise > 1e-3 * tolerance) return false;
  tolerance_ = tolerance;
  if (Part part; IsBesideRuling(shape, track, part)) return AddPart(shape, track, part);
  if (track.LiesOn(shape)) return TakeWhole(shape, track);
  if (shape.kind == Shape::kCone && !track.isCircle && track.MeetsAxisAt(shape.apex)) return TakeApex(shape, track);
  // The ends come before the pieces: TakePiece reads which ends touch, and TakeCrossing which
  // crossings are taken already.
  if (!TakeEnd(shape, track, false) || !TakeEnd(shape, track, true)) return false;
  if (!track.isCircle) {
    double from = track.from, to = track.to;
    if (shape.kind == Shape::kTorus || shape.kind == Shape::kSphere) {  // of a long line a part is enough
      // The surface lies within a ball of this radius round the origin. For a sphere of radius 5
      // and a line passing at distance 3, reach is about 5.05 and the line is kept to about 4.06
      // on both sides, which still holds the crossings at 4. A line that misses the ball meets
      // nothing.
      const double reach = 1.01 * (shape.ring + shape.radius) + tolerance,
                   square = reach * reach - track.centre.SquareNorm();
      if (square <= 0) return true;
      from = std::max(from, -std::sqrt(square)), to = std::min(to, std::sqrt(square));
      if (!(from < to)) return true;
    }
    return TakePiece(shape, track, from, to);
  }
  const double half = VekPI * track.radius;
  // A piece is described by the tangent of a quarter of its angle, which would be infinite for a
  // full turn. At 1.2 half turns it is still only about 1.38.
  if (track.to - track.from <= 1.2 * half) return TakePiece(shape, track, track.from, track.to);
  // Two pieces, that join where the curve is apart from the surface.
  for (const double share : {0.5, 0.45, 0.57, 0.41}) {
    const double joint = std::lerp(track.from, track.to, share);
    // A joint close to the surface could lose a crossing or count it twice, so another share is
    // tried. If none of the four is far enough away, the case is given up.
    if (std::fabs(Level(shape, track, joint).height) <= 0.01 * std::min(shape.size, track.radius)) continue;
    return TakePiece(shape, track, track.from, joint) && TakePiece(shape, track, joint, track.to);
  }
  return false;
}

// A piece of the curve as quotients of polynomials: over its length, or over the tangent of half the angle from its
// middle.
struct VekCrvSurClosedForm::Piece {
  bool isCircle;
  double low, high;
  double middle = 0, radius = 0;  // of a circle's piece: a length, and the radius
  VekQuadratic xyz[3], below;     // numerators and denominator
  VekQuadratic square;            // of the distance from the origin, times the denominator
  double widest = 1;              // the largest value of the denominator

  Piece(const Track& track, double from, double to) : isCircle(track.isCircle) {
    if (!isCircle) {
      low = from, high = to;
      for (int k = 0; k < 3; ++k) xyz[k] = {{track.centre[k], track.first[k], 0}};
      below = {{1, 0, 0}};
      square = {{track.centre.SquareNorm(), 0, 1}};
      return;
    }
    middle = 0.5 * (from + to), radius = track.radius;
    // The variable is x = tan((length - middle) / (2 * radius)), so a half turn runs from -1 to 1.
    // With it the cosine is (1 - x * x) / (1 + x * x) and the sine 2 * x / (1 + x * x). Multiplied
    // by 1 + x * x, the coordinates become the quadratics below, whose coefficients start with the
    // constant one.
    high = std::tan(0.25 * (to - from) / radius), low = -high;
    const double cosine = std::cos(middle / radius), sine = std::sin(middle / radius);
    const VekMathVector a = (track.first * cosine + track.second * sine) * radius,
                        b = (track.second * cosine - track.first * sine) * radius;
    for (int k = 0; k < 3; ++k) xyz[k] = {{track.centre[k] + a[k], 2 * b[k], track.centre[k] - a[k]}};
    below = {{1, 0, 1}}, widest = 1 + high * high;
    const double sum = track.centre.SquareNorm() + radius * radius;
    // The squared distance is sum plus twice the centre's products with a and b, weighted by
    // cosine and sine. Times the denominator it is again a quadratic, which saves the equations of
    // sphere and torus two degrees.
    square = {{sum + 2 * (track.centre * a), 4 * (track.centre * b), sum - 2 * (track.centre * a)}};
  }
  double GetLength(double x) const { return isCircle ? middle + 2 * radius * std::atan(x) : x; }
};

// The equation of the surface along a piece, and the largest factor that the denominators add to it. False where a line
// along a generatrix of a cone comes near without a turning point.
bool VekCrvSurClosedForm::MakeEquation(const Shape& shape, const Piece& piece, VekQuartic& equation, double& factor) {
  const VekQuadratic *const xyz = piece.xyz, &below = piece.below;
  // Plane and sphere are multiplied by the denominator once. The others are built from products of
  // two quadratics and take the factor a second time at the end.
  factor = piece.widest;
  switch (shape.kind) {
    case Shape::kPlane:
      equation.Add(1, xyz[2]);
      return true;
    case Shape::kSphere:
      equation.Add(1, piece.square), equation.Add(-shape.radius * shape.radius, below);
      return true;
    case Shape::kCylinder:
      equation.AddProduct(1, xyz[0], xyz[0]), equation.AddProduct(1, xyz[1], xyz[1]);
      equation.AddProduct(-shape.radius * shape.radius, below, below);
      break;
    case Shape::kCone: {
      VekQuadratic up = xyz[2];
      // The height above the apex has to be brought over the same denominator before it is
      // squared.
      for (int i = 0; i < 3; ++i) up.c[i] -= shape.apex * below.c[i];
      equation.AddProduct(shape.sine * shape.sine, xyz[0], xyz[0]);
      equation.AddProduct(shape.sine * shape.sine, xyz[1], xyz[1]);
      equation.AddProduct(-shape.cosine * shape.cosine, up, up);
      // The leading coefficient vanishes when the line has the same slope as the generatrices.
      if (!piece.isCircle && std::fabs(equation.c[2]) < 1e-3) return false;
      break;
    }
    case Shape::kTorus: {
      // The equation is (square + ring^2 - radius^2)^2 - 4 * ring^2 * rho^2 = 0. With ring 5 and
      // radius 2, the outermost place at rho 7 gives 70 * 70 - 100 * 49 = 0.
      VekQuadratic sum = piece.square;
      for (int i = 0; i < 3; ++i) sum.c[i] += (shape.ring * shape.ring - shape.radius * shape.radius) * below.c[i];
      equation.AddProduct(1, sum, sum);
      const double four = -4 * shape.ring * shape.ring;
      equation.AddProduct(four, xyz[0], xyz[0]), equation.AddProduct(four, xyz[1], xyz[1]);
      break;
    }
  }
  factor *= piece.widest;
  return true;
}

// Between two neighbouring turning points of the equation lies one crossing at most.
bool VekCrvSurClosedForm::TakePiece(const Shape& shape, const Track& track, double from, double to) {
  const Piece piece(track, from, to);
  VekQuartic equation;
  double factor;
  if (!MakeEquation(shape, piece, equation, factor)) return false;
  // A turning point with a larger value is certainly farther from the surface than the tolerance.
  // The bound translates the tolerance into values of the equation and adds one percent.
  const double near = 1.01 * tolerance_ * shape.steepness * factor;
  double knots[5];
  // The knots are the two ends of the piece and the turning points between them, of which a
  // polynomial of degree four has three at most.
  const int last = equation.FindTurns(piece.low, piece.high, knots);
  const auto isTouchingEnd = [&](double length) {
    return (touchesAtEnd_[0] && length - track.from <= tolerance_) ||
           (touchesAtEnd_[1] && track.to - length <= tolerance_);
  };
  double former = equation.Eval(piece.low);
  bool touchesBefore = isTouchingEnd(from);
  for (int i = 1; i <= last; ++i) {
    const double value = equation.Eval(knots[i]), length = i < last ? piece.GetLength(knots[i]) : to;
    bool touches = isTouchingEnd(length);
    // This turn belongs to the touch that TakeEnd has added. Former stays as it was, and the
    // interval is judged at the next knot.
    if (i < last && touches) continue;
    if (i < last && std::fabs(value) <= near) {
      const Turn turn = TakeTurn(shape, track, length);
      if (turn == Turn::kUnclear) return false;
      touches = turn == Turn::kTouch;
    }
    // Between two neighbouring touches the curve might stay near the surface all the way, which
    // single places could not express.
    if (touches && touchesBefore) return false;
    // Next to a touch the sign of a value near zero is only rounding, so a change of sign there is
    // no further crossing.
    if (!touches && !touchesBefore && former * value < 0 &&
        !TakeCrossing(shape, track, piece.GetLength(equation.FindRoot(knots[i - 1], knots[i], former))))
      return false;
    former = value, touchesBefore = touches;
  }
  return true;
}

// Whether a line keeps within the tolerance of a generatrix on both sides of a cone's apex, where the search would lose
// its way. `part`: all of it, on that generatrix.
bool VekCrvSurClosedForm::IsBesideRuling(const Shape& shape, const Track& track, Part& part) const {
  if (shape.kind != Shape::kCone || track.isCircle) return false;
  // The direction is turned so that it climbs along the generatrix. This apex is a length along
  // the generatrix, unlike shape.apex, which is a height: foot 3 at 45 degrees gives -4.243 here
  // and -3 there.
  const double sense = track.first[2] * shape.sine < 0 ? -1 : 1, apex = -shape.foot / shape.cosine,
               longitude = std::atan2(sense * track.first[1], sense * track.first[0]);
  const VekMathVector ruling(shape.cosine * std::cos(longitude), shape.cosine * std::sin(longitude), shape.sine);
  double along[2];
  for (const int end : {0, 1}) {
    const double at = end ? track.to : track.from;
    const VekMathVector place = track.centre + track.first * at - VekMathVector(0, 0, shape.apex);
    along[end] = place * ruling;
    // Both are straight, so when the two ends are within the tolerance everything between them is
    // too.
    if ((place - ruling * along[end]).Norm() > 0.999 * tolerance_) return false;
    part.at[end] = at, part.natural[end][0] = longitude, part.natural[end][1] = apex + along[end];
  }
  const double v = shape.maps[1].ToParameter(apex);
  // The products have different signs only if the ends lie on both sides of the apex. The part is
  // filled in even when the answer is false, and is of use only when it is true.
  return along[0] * along[1] < 0 && v > shape.low[1] && v < shape.high[1];
}

// A line goes through the apex of a cone, and so meets nothing else of it.
bool VekCrvSurClosedForm::TakeApex(const Shape& shape, const Track& track) {
  const VekMathVector& way = track.first;
  const double steepness = std::fabs(shape.sine * shape.sine * (way[0] * way[0] + way[1] * way[1]) -
                                     shape.cosine * shape.cosine * way[2] * way[2]),
               reach = 4 * tolerance_ / steepness;
  // This is the size of the quadratic term of the cone's equation along the line. When it is small
  // the line leaves the surface too slowly for the apex to stand as a single place.
  if (steepness < 2 * kSteep) return false;
  const double at = (VekMathVector(0, 0, shape.apex) - track.centre) * way;
  const double v = shape.maps[1].ToParameter(-shape.foot / shape.cosine), unit = shape.maps[1].unit;
  // Tells how far, as a length, the apex lies beyond the limits of the surface or the ends of the
  // line. Beyond reach nothing is met, and between rounding and reach the answer stays open.
  const double outside =
      std::max(std::max(shape.low[1] - v, v - shape.high[1]) / unit, std::max(track.from - at, at - track.to));
  if (outside > reach) return true;
  if (outside > kOnBorder * tolerance_) return false;
  // All longitudes meet at the apex, so the lower limit stands for them.
  places_[count_++] = {(std::clamp(at, track.from, track.to) + track.shift) / track.scale,
                       {shape.low[0], std::clamp(v, shape.low[1], shape.high[1])},
                       0,
                       track.scale};
  return true;
}

// The curve lies on the surface. Where it is straight in the parameter plane, its limits there are known.
bool VekCrvSurClosedForm::TakeWhole(const Shape& shape, const Track& track) {
  const Level ends[2] = {{shape, track, track.from}, {shape, track, track.to}};
  Part part{{track.from, track.to}, {}};
  double sizes[2];
  for (const int end : {0, 1}) shape.Locate(ends[end].place, ends[end].rho, part.natural[end], sizes);
  // Beside a surface that is cut along meridians the curve may still meet its tip.
  const bool meetsTip = !shape.IsClosed(0) && std::min(ends[0].rho, ends[1].rho) <= 2 * tolerance_;
  if (!track.isCircle) {
    if (shape.kind == Shape::kPlane) return AddPart(shape, track, part);
    if (shape.kind == Shape::kCone && meetsTip) return false;
    const double heights[2] = {ends[0].place[2] - shape.apex, ends[1].place[2] - shape.apex};
    if (shape.kind == Shape::kCone && heights[0] * heights[1] < 0 &&
        std::min(ends[0].rho, ends[1].rho) > 10 * track.noise)
      return false;
    // A line on such a surface is a generatrix with one longitude. It is taken from the end
    // farther from the axis, where it is determined best.
    const int farther = ends[1].rho > ends[0].rho;  // the other one may be the apex
    part.natural[1 - farther][0] = part.natural[farther][0];
    return AddPart(shape, track, part);
  }
  const VekMathVector normal = track.first ^ track.second;
  const double angle = (track.to - track.from) / track.radius;
  const auto isNull = [&](double sine) { return std::fabs(sine) <= kRounding * 10; };
  if (shape.kind == Shape::kPlane) return false;
  // A circle round the axis changes only its longitude, in the sense given by the normal: a
  // quarter turn with normal[2] = -1 leads from 0 to -pi / 2. The end is computed from the angle,
  // because Locate cannot tell a full turn from none.
  if (isNull(normal[0]) && isNull(normal[1]) && std::hypot(track.centre[0], track.centre[1]) <= 10 * track.noise) {
    part.natural[1][0] = part.natural[0][0] + std::copysign(angle, normal[2]);
    part.natural[1][1] = part.natural[0][1];
    return AddPart(shape, track, part);
  }
  // What remains is a circle in a plane parallel to the axis, which has a constant longitude on a
  // torus or between the poles of a sphere.
  if (!isNull(normal[2]) || (shape.kind != Shape::kTorus && shape.kind != Shape::kSphere)) return false;
  if (shape.kind == Shape::kSphere && track.centre.Norm() > tolerance_) return false;  // upright, but beside the poles
  if (shape.kind == Shape::kSphere && !shape.IsClosed(0) && (meetsTip || angle > VekPI)) return false;
  // Round the tube, or over the poles.
  double longitude = part.natural[0][0], latitude = part.natural[0][1], sense;
  // At a pole the place gives no longitude, so the direction in which the curve leaves is used.
  // From the lower pole the latitude rises, from the upper one it falls.
  if (shape.kind == Shape::kSphere && ends[0].rho <= tolerance_) {
    if (ends[0].rho > kOnBorder * tolerance_) return false;
    VekMathVector place, way, turn;
    track.Eval(track.from, place, way, turn);
    longitude = std::atan2(way[1], way[0]), latitude = std::copysign(VekPIBY2, place[2]), sense = place[2] < 0 ? 1 : -1;
  } else {
    // Compares the normal with the direction of growing longitude. If they point the same way, the
    // curve starts downwards.
    sense = std::cos(longitude) * normal[1] - std::sin(longitude) * normal[0] < 0 ? 1 : -1;
  }
  if (shape.kind == Shape::kTorus) {
    part.natural[1][0] = longitude, part.natural[1][1] = latitude + sense * angle;
    return AddPart(shape, track, part);
  }
  double at = track.from;
  // Each pass runs to the next pole or to the end of the curve. At a pole the longitude jumps by
  // half a turn and the latitude reverses, so a full circle that starts upwards at latitude 0
  // gives parts of 90, 180 and 90 degrees.
  for (double way = sense; at < track.to; way = -way, longitude += VekPI) {
    const double pole = way * VekPIBY2, left = (track.to - at) / track.radius,
                 arc = std::min(left, std::fabs(pole - latitude));
    if (arc * track.radius > kOnBorder * tolerance_) {
      const double next = arc == left ? track.to : at + arc * track.radius;
      if (!AddPart(shape, track,
                   {{at, next}, {{longitude, latitude}, {longitude, arc == left ? latitude + way * arc : pole}}}))
        return false;
      if (next != track.to && !shape.IsClosed(0)) return false;  // the pole may be all that it meets
      at = next;
    } else if (arc == left) {
      break;
    }
    latitude = pole;
  }
  return true;
}

// Adds what the limits leave of the part, once for each turn that it may be counted on.
bool VekCrvSurClosedForm::AddPart(const Shape& shape, const Track& track, const Part& part) {
  double ends[2][2];
  int turns[2][2] = {{0, 0}, {0, 0}};
  for (int k = 0; k < 2; ++k) {
    for (const int end : {0, 1}) ends[end][k] = shape.maps[k].ToParameter(part.natural[end][k]);
    if (shape.periods[k] == 0) continue;
    // The range is generous, and CutToLimits drops the turns that fall outside. With limits 0 to 2
    // pi, a part from 1.5 pi to 2.5 pi is tried on turns -2 to 1. Turn 0 keeps its first half, and
    // turn -1 keeps the second as 0 to 0.5 pi.
    turns[k][0] = static_cast<int>(std::floor((shape.low[k] - std::max(ends[0][k], ends[1][k])) / shape.periods[k]));
    turns[k][1] = static_cast<int>(std::ceil((shape.high[k] - std::min(ends[0][k], ends[1][k])) / shape.periods[k]));
  }
  for (int i = turns[0][0]; i <= turns[0][1]; ++i)
    for (int j = turns[1][0]; j <= turns[1][1]; ++j) {
      Way way;
      for (const int end : {0, 1}) {
        way.uv[end][0] = ends[end][0] + i * shape.periods[0];
        way.uv[end][1] = ends[end][1] + j * shape.periods[1];
      }
      for (int k = 0; k < 2; ++k) way.steps[k] = ends[1][k] - ends[0][k];
      if (!CutToLimits(shape, part.at[1] - part.at[0], way)) return false;
      if (way.isInside && !AddWay(shape, track, part, way)) return false;
    }
  return true;
}

// False where the way runs so close to a limit that the tolerance decides whether it is inside.
bool VekCrvSurClosedForm::CutToLimits(const Shape& shape, double length, Way& way) const {
  double(&uv)[2][2] = way.uv;
  for (int k = 0; k < 2; ++k) {
    // A length in the parameter plane, as good as one in space: only ratios to the tolerance matter.
    const double unit = shape.GetUnit(k), low = shape.low[k], high = shape.high[k], step = way.steps[k];
    const double hair = kOnBorder * tolerance_ * unit, margin = 4 * tolerance_ * unit;
    if (std::fabs(step) <= hair) {
      // Positive beyond the limits, negative within. A way that runs along a limit is accepted on
      // it up to rounding and dropped far outside, but left open in between. Just inside a seam it
      // is left open too, because the tolerance reaches across to the other side.
      const double outside = std::max(low - uv[0][k], uv[0][k] - high);
      if (outside > margin)
        way.isInside = false;
      else if (outside > hair || (shape.IsClosed(k) && outside < -hair && outside > -margin))
        return false;
      uv[0][k] = uv[1][k] = std::clamp(uv[0][k], low, high);
      continue;
    }
    // A way that is almost parallel to a limit and close to it would be cut at an ill-determined
    // place.
    if (std::fabs(step) * 50 < length * unit && std::max(uv[0][k], uv[1][k]) > low - margin &&
        std::min(uv[0][k], uv[1][k]) < high + margin &&
        (std::min(uv[0][k], uv[1][k]) < low + margin || std::max(uv[0][k], uv[1][k]) > high - margin))
      return false;
    // Shares of the way at which it passes the limits. From 3 to 7 with limits 0 and 5 the shares
    // are -0.75 and 0.5, so the first half remains.
    double cuts[2] = {(low - uv[0][k]) / step, (high - uv[0][k]) / step};
    if (step < 0) std::swap(cuts[0], cuts[1]);
    way.from = std::max(way.from, cuts[0]), way.to = std::min(way.to, cuts[1]);
    // The widened range shows whether the way comes near the limits at all. At a seam it is not
    // widened, since the neighbouring turn continues there.
    const double more = shape.IsClosed(k) ? 0 : margin / std::fabs(step);
    way.widest[0] = std::max(way.widest[0], cuts[0] - more), way.widest[1] = std::min(way.widest[1], cuts[1] + more);
  }
  way.isInside = way.isInside && way.widest[0] <= way.widest[1];
  return true;
}

// Adds a stretch, or a place where the way only touches the limits.
bool VekCrvSurClosedForm::AddWay(const Shape& shape, const Track& track, const Part& part, const Way& way) {
  const double length = part.at[1] - part.at[0];
  const auto locate = [&](double share, double* w, double* uv) {
    *w = (std::lerp(part.at[0], part.at[1], share) + track.shift) / track.scale;
    for (int k = 0; k < 2; ++k)
      uv[k] = std::clamp(std::lerp(way.uv[0][k], way.uv[1][k], share), shape.low[k], shape.high[k]);
  };
  double from = way.from, to = way.to;
  if ((to - from) * length <= 10 * tolerance_) {
    // Shorter than the tolerance allows for a stretch, yet longer than rounding: neither a place
    // nor a stretch would be certain.
    if (std::fabs(to - from) * length > kOnBorder * tolerance_) return false;
    if (way.widest[0] == from && way.widest[1] == to) return true;  // ends on a seam
    if (count_ == kMost) return false;
    Place& place = places_[count_++];
    place.distance = 0, place.speed = track.scale;
    locate(std::clamp(from, 0.0, 1.0), &place.w, place.uv);
    return true;
  }
  // Snaps to the ends of the part, so that rounding at a limit does not shorten the stretch.
  if (from * length <= kOnBorder * tolerance_) from = 0;
  if ((1 - to) * length <= kOnBorder * tolerance_) to = 1;
  if (stretchCount_ == kMostStretches) return false;
  double(&ends)[2][3] = stretches_[stretchCount_++].ends;
  locate(from, &ends[0][0], &ends[0][1]), locate(to, &ends[1][0], &ends[1][1]);
  return true;
}

// Decides whether the curve starts or ends on the surface. True means that the end is clearly
// apart or that its place is added, false that it is too close to call. The flags set here keep
// the later search from adding the same place again.
bool VekCrvSurClosedForm::TakeEnd(const Shape& shape, const Track& track, bool isHigh) {
  const double end = isHigh ? track.to : track.from;
  Level level(shape, track, end);
  const double height = std::fabs(level.height);
  if (!(height <= 1.001 * tolerance_)) return height > 0;  // false: not a number
  if (height > 0.999 * tolerance_) return false;
  if (std::fabs(level.slope) < kSteep) {  // it may start or end where it touches
    const double size = std::min({shape.size, level.rho, track.isCircle ? track.radius : HUGE_VAL}),
                 reach = std::sqrt(4 * tolerance_ / std::fabs(level.bend));
    touchesAtEnd_[isHigh] = reach < 0.1 * size &&
                            std::fabs(level.slope) <= kOnBorder * tolerance_ * std::fabs(level.bend) &&
                            height <= 10 * track.noise;
    return touchesAtEnd_[isHigh] && AddPlace(shape, track, end, level, reach, true);
  }
  double at = end;
  for (int pass = 0; pass < 4; ++pass) {
    at -= level.height / level.slope;
    level = Level(shape, track, at);
    if (std::fabs(level.height) <= track.noise) break;
  }
  // The negated comparison also refuses a value that is not a number. At the smallest slope
  // allowed, the crossing may be up to 100 tolerances from the end.
  if (!(std::fabs(at - end) <= 2 * tolerance_ / kSteep)) return false;
  isNearEnd_[isHigh] = true, crossingAtEnd_[isHigh] = at;
  // The crossing may lie a little beyond the end. The place is put on the curve, while
  // crossingAtEnd_ keeps the real crossing for the comparison in TakeCrossing.
  const double inside = std::clamp(at, track.from, track.to);
  if (inside != at) level = Level(shape, track, inside);
  return AddPlace(shape, track, inside, level, 2 * tolerance_ / std::fabs(level.slope), false);
}

// Refines a turning point of the equation into the place where the real height turns, by Newton
// steps on the slope. Only a clear touch is added. When the height exceeds the tolerance the curve
// is apart, and borderline cases are unclear.
VekCrvSurClosedForm::Turn VekCrvSurClosedForm::TakeTurn(const Shape& shape, const Track& track, double at) {
  Level level(shape, track, at);
  const double start = at, size = std::min({shape.size, level.rho, track.isCircle ? track.radius : HUGE_VAL});
  double reach = 0;
  constexpr int kMostSteps = 10;
  for (int pass = 0;; ++pass) {
    reach = std::sqrt(4 * tolerance_ / std::fabs(level.bend));
    // A move or a reach that is not small against the radii means that the quadratic picture of
    // the curve no longer holds.
    if (!(std::max(reach, std::fabs(at - start)) < 0.1 * size) || pass == kMostSteps) return Turn::kUnclear;
    const double step = level.slope / level.bend;
    at -= step;
    level = Level(shape, track, at);
    if (std::fabs(step) <= 10 * track.noise) break;
  }
  const double height = std::fabs(level.height);
  if (height > 1.001 * tolerance_) return Turn::kApart;
  // Opposite signs of height and bend mean that the curve dips through the surface and comes back,
  // so there are two crossings close together instead of one touch.
  if (height > 0.999 * tolerance_ || (level.height * level.bend < 0 && height > 10 * track.noise))
    return Turn::kUnclear;
  if (at - track.from < 2 * reach || track.to - at < 2 * reach) return Turn::kUnclear;
  return AddPlace(shape, track, at, level, reach, true) ? Turn::kTouch : Turn::kUnclear;
}

// Refines a root of the equation on the real height by Newton steps, which removes the error that
// the polynomial brings in. It gives up if a step is too large or the height does not come down to
// rounding.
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
  // TakeEnd has added this crossing already, so it counts as done and is not added twice.
  for (const bool isHigh : {false, true})
    if (isNearEnd_[isHigh] && std::fabs(at - crossingAtEnd_[isHigh]) <= tolerance_) return true;  // taken
  if (sine < kSteep && (at - track.from < 2 * reach || track.to - at < 2 * reach)) return false;
  return AddPlace(shape, track, at, level, reach, false);
}

// `reach`: for how far the curve is within the tolerance to both sides.
bool VekCrvSurClosedForm::AddPlace(const Shape& shape, const Track& track, double at, const Level& level, double reach,
                                   bool isTouch) {
  double natural[2], sizes[2];
  shape.Locate(level.place, level.rho, natural, sizes);
  // Within this distance of a limit the tolerance may still decide whether the place is inside.
  const double margin = 2 * (reach + tolerance_);
  Place place{(at + track.shift) / track.scale, {0, 0}, std::fabs(level.height), track.scale};
  if (std::fabs(level.height) <= 10 * track.noise) place.distance = 0;
  bool isInside = true, isOnSeam[2];
  for (int k = 0; k < 2; ++k) {
    const double low = shape.low[k], high = shape.high[k], period = shape.periods[k];
    // The length of one unit of the parameter at this place, used to compare with the tolerance.
    const double size = sizes[k] / shape.maps[k].unit;
    double value = shape.maps[k].ToParameter(natural[k]);
    if (period > 0) {
      // Brings the value into the period that starts at low. If it is then beyond high but closer
      // to low from below, it goes back one period: with limits 0 to 1 and period 6.28, 6.2
      // becomes -0.08 and is measured against the nearer limit.
      value -= period * std::floor((value - low) / period);
      if (value > high && low + period - value < value - high) value -= period;
    }
    const double outside = std::max(low - value, value - high) * size;
    // Clearly outside the limits, so nothing is met and nothing is left open.
    if (outside > margin) return true;
    if (outside > kOnBorder * tolerance_) isInside = false;
    if (isTouch && outside > -margin && !shape.IsClosed(k)) isInside = false;
    place.uv[k] = std::clamp(value, low, high);
    isOnSeam[k] = shape.IsClosed(k) && outside > -shape.same;
  }
  // Two seams can turn one place into four, so room for all of them is needed before the first is
  // stored.
  if (!isInside || count_ + 4 > kMost) return false;
  if (level.rho <= margin) {  // beside a pole longitudes say little, and on it nothing
    if (isTouch || shape.kind != Shape::kSphere) return false;
    const bool isPole = level.rho <= kOnBorder * tolerance_;
    if (!isPole && !shape.IsClosed(0)) return false;
    // A pole has no longitude of its own. It is stored once at the lower limit and not repeated
    // across the seam.
    if (isPole) place.uv[0] = shape.low[0];
    if (isPole || level.rho <= shape.same) isOnSeam[0] = false;
  }
  const int first = count_;
  places_[count_++] = place;
  for (int k = 0; k < 2; ++k) {
    if (!isOnSeam[k]) continue;
    const double middle = 0.5 * (shape.low[k] + shape.high[k]);
    // Each seam copies the places so far to its other side, 1 to 2 and then 2 to 4. The number is
    // fixed in sides beforehand, because count_ grows within the loop.
    for (int i = first, sides = count_; i < sides; ++i) {
      places_[count_] = places_[i];
      places_[count_++].uv[k] = place.uv[k] < middle ? shape.high[k] : shape.low[k];
    }
  }
  return true;
}
