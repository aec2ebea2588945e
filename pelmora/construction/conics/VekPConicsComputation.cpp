/*
 * Finds the conic that meets five conditions, points and tangents at some of them, in the
 * parameter plane of a surface, and on request cuts it to the arc from the first point to the
 * last. A SetPConicsDefinition call fills definition_, RunOperator turns that into kind, axis,
 * sizes, range and orientation, and GetPConic builds the curve from these when first asked. A
 * definition with a triangle has a closed form; the others go through a linear system. Both work
 * in coordinates centred on the points and scaled by their spread, so that thresholds are relative
 * to the conic.
 */
#include "pelmora/construction/VekPConicsComputation.h"

#include <algorithm>
#include <cmath>

#include "VekFactoryTools.h"
#include "VekMathConstants.h"
#include "VekMathLine2D.h"
#include "VekMathMxNMatrix.h"
#include "VekPCircle.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"
#include "pelmora/factories/ConstructionFactories.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRequireFinite.h"

VEK_CLASS_RECORD(VekPConicsComputation, VekGeoOperator)

VekPConicsComputation* CreatePConicsComputation(VekGeoFactory* factory, const VekSurface* surface) {
  return new VekPConicsComputation(factory, const_cast<VekSurface*>(surface));
}

VekPConicsComputation::VekPConicsComputation(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             VekSurface* surface)
    : VekGeoOperator(factory),
      surface_(surface),
      configuration_(configuration),
      tolerance_(VekToleranceOf(factory).Resolution()) {}

// --- Definitions

void VekPConicsComputation::SetPConicsDefinition(const VekMathPoint2D points[5]) {
  if (VekReportMissingItems(5, points)) return;
  // The whole definition is reset, since a triangle left from an earlier call would send
  // RunOperator down the geometric path.
  definition_ = {};
  definition_.points.assign(points, points + 5);
}

void VekPConicsComputation::SetPConicsDefinition(const VekMathPoint2D points[4], const VekMathVector2D& tangent,
                                                 int index) {
  if (VekReportMissingItems(4, points)) return;
  // The tangent belongs to one of the four points, hence the range 0 to 3.
  if (index < 0 || index > 3) VekRaiseInput(VekGeoOpeInputError::InvalidArgument);
  definition_ = {};
  definition_.points.assign(points, points + 4);
  definition_.tangents = {{tangent, index}};
}

void VekPConicsComputation::SetPConicsDefinition(const VekMathPoint2D triangle[3], const double& ratio) {
  if (VekReportMissingItems(3, triangle)) return;
  // The passing point is put on the median from the middle of the chord to the corner, where v =
  // ratio and u = w = (1 - ratio) / 2. A ratio of 0.5 gives v^2 / (u w) = 0.25 / 0.0625 = 4, a
  // parabola; between 0 and 1, less gives an ellipse and more a hyperbola.
  const VekMathPoint2D middle = triangle[0] + (triangle[2] - triangle[0]) * 0.5;
  SetPConicsDefinition(triangle, middle + (triangle[1] - middle) * ratio);
}

// Restates the triangle as three points and two end tangents, because GetUnit, GetMisfit and
// RelimitPConic read those lists and not the triangle. The tangent indices 0 and 2 are places in
// that list, where the passing point is number 1. Both vectors point to the corner.
VekPConicsComputation::Definition VekPConicsComputation::MakeTriangle(const VekMathPoint2D triangle[3],
                                                                      const VekMathPoint2D& point) {
  Definition definition;
  definition.triangle.assign(triangle, triangle + 3);
  definition.passing = point;
  definition.points = {triangle[0], point, triangle[2]};
  definition.tangents = {{triangle[1] - triangle[0], 0}, {triangle[1] - triangle[2], 2}};
  return definition;
}

void VekPConicsComputation::SetPConicsDefinition(const VekMathPoint2D triangle[3], const VekMathPoint2D& point) {
  if (VekReportMissingItems(3, triangle)) return;
  CheckData(triangle, point);
  definition_ = MakeTriangle(triangle, point);
}

void VekPConicsComputation::SetPConicsDefinition(const VekMathPoint2D ends[2], const VekMathDirection2D tangents[2],
                                                 const VekMathPoint2D& point) {
  if (VekReportMissingItems(2, ends, tangents)) return;
  const VekMathLine2D first(ends[0], tangents[0]), last(ends[1], tangents[1]);
  double onFirst, onLast;
  const int meeting = first.Intersect(last, onFirst, onLast);
  if (meeting == 2) VekRaiseInput(VekGeoOpeInputError::InvalidArgument);
  // Tangents that cross do so at the corner of a triangle, so the triangle form takes over, with
  // its check that the point lies inside. What gets past this branch has no corner and needs the
  // linear system.
  if (meeting == 1) {
    const VekMathPoint2D triangle[] = {ends[0], first.EvalPoint(onFirst), ends[1]};
    return SetPConicsDefinition(triangle, point);
  }
  definition_ = {};
  definition_.points = {ends[0], point, ends[1]};
  // Only the lines count, not their directions: the arc leaves to the side of the point.
  const VekMathVector2D chord = ends[1] - ends[0];
  // With chord (2, 0), tangent (0, -1) and point (1, 1) the cross products are -2 and 2. Their
  // product is negative, so the tangent is turned to (0, 1). The last tangent stays as given, as
  // RelimitPConic looks at directions with index 0 alone.
  const bool isBackwards = (chord ^ tangents[0]) * (chord ^ (point - ends[0])) < 0;
  definition_.tangents = {{tangents[0] * (isBackwards ? -1. : 1.), 0}, {tangents[1], 2}};
  definition_.hasParallelTangents = true;
}

void VekPConicsComputation::CheckData(const VekMathPoint2D triangle[3], const VekMathPoint2D& point) const {
  const VekMathVector2D toCorner = triangle[1] - triangle[0], chord = triangle[2] - triangle[0];
  const double area = toCorner ^ chord;
  const VekMathVector2D to = point - triangle[0];
  // These are the shares of the corner and the end in the point; the start has the rest. For the
  // triangle (0, 0), (1, 2), (2, 0) and the point (1, 1), area is -4, beta -2 / -4 = 0.5 and gamma
  // -1 / -4 = 0.25. All three shares must be positive, which also keeps the divisor at[0] * at[2]
  // in RunGeometric away from zero.
  const double beta = (to ^ chord) / area, gamma = (toCorner ^ to) / area;
  // Shares have no unit, so the tolerance is taken relative to the longest side.
  const double least = tolerance_ / std::max({toCorner.Norm(), chord.Norm(), (triangle[2] - triangle[1]).Norm()});
  // Also false for values that are not numbers.
  const bool isInside = !toCorner.IsParallel(chord) && !(point - triangle[2]).IsParallel(to) &&
                        !to.IsParallel(point - triangle[1]) && !(point - triangle[1]).IsParallel(point - triangle[2]) &&
                        beta >= least && gamma >= least && 1 - beta - gamma >= least;
  if (!isInside) VekRaiseInput(VekGeoOpeInputError::InvalidArgument);
}

// --- The conic

int VekPConicsComputation::RunOperator() {
  // The former result is cleared first, so a run that stops early leaves None and GetPConic
  // returns null. The return value is 0 either way; success shows in kind_.
  kind_ = None, orientation_ = 1, conic_ = nullptr;
  if (VekReportMissing(GetFactory(), surface_)) return 0;
  for (const VekMathPoint2D& p : definition_.points) VekRequireFinite(*this, "VekMathPoint2D", p[0], p[1]);
  for (const Tangent& t : definition_.tangents) VekRequireFinite(*this, "VekMathVector2D", t.vector[0], t.vector[1]);
  Unit unit;
  if (!GetUnit(unit)) return 0;
  if (!definition_.triangle.empty())
    RunGeometric(unit);
  else
    RunAnalytic(unit);
  // An arc that cannot keep the required side or order discards the conic altogether.
  if (kind_ != None && isLimited_ && !RelimitPConic()) kind_ = None, orientation_ = 1;
  return 0;
}

// The unit has its origin at the mean of the points and the largest distance from there as its
// size: (0, 0) and (4, 0) give middle (2, 0) and size 2, and become -1 and 1. False when there are
// no points or they nearly coincide, since callers divide by the size.
bool VekPConicsComputation::GetUnit(Unit& unit) const {
  const std::vector<VekMathPoint2D>& points = definition_.points;
  if (points.empty()) return false;
  VekMathVector2D sum(0, 0);
  for (const VekMathPoint2D& p : points) sum += p - points[0];
  unit.middle = points[0] + sum * (1. / static_cast<double>(points.size()));
  for (const VekMathPoint2D& p : points) unit.size = std::max(unit.size, p.DistanceTo(unit.middle));
  return unit.size > GetModelTolerance().MinLength();
}

// With the parts u, v and w that the start, the corner and the end have in a place, the conics that touch both sides of
// the triangle are v^2 = k u w; a parabola has k = 4.
void VekPConicsComputation::RunGeometric(const Unit& unit) {
  VekMathVector2D corners[3];
  for (size_t i = 0; i < 3; ++i) corners[i] = (definition_.triangle[i] - unit.middle) * (1 / unit.size);
  const double area = (corners[1] - corners[0]) ^ (corners[2] - corners[0]);
  double parts[3][3];  // each as p x + q y + r
  // Part i vanishes on the side opposite corner i, and dividing by the area makes it 1 at the
  // corner itself.
  for (int i = 0; i < 3; ++i) {
    const VekMathVector2D &from = corners[(i + 1) % 3], side = corners[(i + 2) % 3] - from;
    parts[i][0] = -side[1] / area, parts[i][1] = side[0] / area, parts[i][2] = (from ^ side) / area;
  }
  // Multiplies two linear parts into the coefficients of x^2, xy, y^2, x, y and 1, the order that
  // all the functions here share.
  const auto multiply = [&](int i, int j) {
    const double *p = parts[i], *q = parts[j];
    return Coefficients{
        p[0] * q[0], p[0] * q[1] + p[1] * q[0], p[1] * q[1], p[0] * q[2] + p[2] * q[0], p[1] * q[2] + p[2] * q[1],
        p[2] * q[2]};
  };
  const Coefficients square = multiply(1, 1), product = multiply(0, 2);
  const auto getConic = [&](double k) {
    Coefficients conic;
    for (size_t i = 0; i < 6; ++i) conic[i] = square[i] - k * product[i];
    return conic;
  };
  const VekMathVector2D to = (definition_.passing - unit.middle) * (1 / unit.size);
  double at[3];
  for (int i = 0; i < 3; ++i) at[i] = parts[i][0] * to[0] + parts[i][1] * to[1] + parts[i][2];
  // The passing point fixes k, as it must satisfy v^2 = k u w. CheckData has made sure that its u
  // and w are not zero.
  const Coefficients conic = getConic(at[1] * at[1] / (at[0] * at[2])), parabola = getConic(4);
  const double tolerance = GetAllowedMiss(unit);
  // The parabola with k = 4 still touches both sides at the ends, so the passing point is where it
  // can miss. It goes first when preferred, and otherwise steps in when no ellipse or hyperbola
  // results.
  const bool fits = GetMisfit(unit, parabola) < tolerance;
  if (isParabolaFirst_ && fits && ComputePParabola(unit, parabola, tolerance)) return;
  if (!ComputeOtherPConic(unit, conic) && fits) ComputePParabola(unit, parabola, tolerance);
}

void VekPConicsComputation::RunAnalytic(const Unit& unit) {
  Coefficients conic;
  if (!GetCoefficients(unit, conic)) return;
  const double tolerance = GetTolerance(unit);
  if (isParabolaFirst_ && ComputePParabola(unit, conic, tolerance)) return;
  // ComputePParabola tests its own result against the points, so it can be tried on whatever conic
  // the system gives, before or after the other kinds.
  if (!ComputeOtherPConic(unit, conic)) ComputePParabola(unit, conic, tolerance);
}

bool VekPConicsComputation::GetCoefficients(const Unit& unit, Coefficients& conic) const {
  const int points = static_cast<int>(definition_.points.size()),
            tangents = static_cast<int>(definition_.tangents.size());
  // Six coefficients are known but for a common factor, so it takes exactly five conditions.
  if (points + tangents != 5) return false;
  VekMathMxNMatrix conditions(5, 6), u(5, 5), v(6, 6);
  const auto set = [&](int row, const Coefficients& values) {
    double square = 0;
    for (const double value : values) square += value * value;
    // Rows are brought to unit length so that the singular values compare conditions and not their
    // scales. A tangent of length zero leaves a row of zeros, which the rank test below rejects.
    for (int k = 0; k < 6; ++k) conditions.SetCoef(row, k, square > 0 ? values[size_t(k)] / std::sqrt(square) : 0);
  };
  const auto locate = [&](int i) { return (definition_.points[size_t(i)] - unit.middle) * (1 / unit.size); };
  for (int i = 0; i < points; ++i) {
    const VekMathVector2D q = locate(i);
    set(i, {q[0] * q[0], q[0] * q[1], q[1] * q[1], q[0], q[1], 1});
  }
  // A tangent row says that the gradient of the conic at the point, multiplied by the tangent, is
  // zero. It follows the point rows, hence the offset.
  for (int i = 0; i < tangents; ++i) {
    const VekMathVector2D &t = definition_.tangents[size_t(i)].vector,
                          q = locate(definition_.tangents[size_t(i)].index);
    set(points + i, {2 * q[0] * t[0], q[1] * t[0] + q[0] * t[1], 2 * q[1] * t[1], t[0], t[1], 0});
  }
  double values[5];
  constexpr double kDependent = 1e-12;  // conditions that depend on each other leave a choice
  // The conic is the direction that no row restricts, the last column of v. It is unique only when
  // the smallest singular value stands clear of zero; the negated comparison also rejects values
  // that are not numbers.
  if (conditions.SVD(u, values, v) != VekMathOK || !(values[4] > kDependent * values[0])) return false;
  for (int k = 0; k < 6; ++k) conic[size_t(k)] = v.GetCoef(k, 5);
  return true;
}

// Estimates the largest distance of a point from the conic as value over slope, to first order.
// For x^2 + y^2 - 1 at (1.1, 0) that is 0.21 / 2.2 = 0.095, where the true distance is 0.1. The
// result is scaled back to surface parameters.
double VekPConicsComputation::GetMisfit(const Unit& unit, const Coefficients& conic) const {
  const auto [a, b, c, d, e, f] = conic;
  double worst = 0;
  for (const VekMathPoint2D& point : definition_.points) {
    const VekMathVector2D q = (point - unit.middle) * (1 / unit.size);
    const double value = (a * q[0] + b * q[1] + d) * q[0] + (c * q[1] + e) * q[1] + f;
    const double slope = std::hypot(2 * a * q[0] + b * q[1] + d, b * q[0] + 2 * c * q[1] + e);
    worst = std::max(worst, std::fabs(value) / std::max(slope, 1e-300));
  }
  return worst * unit.size;
}

// Points that were typed miss the parabola they mean by a little.
double VekPConicsComputation::GetAllowedMiss(const Unit& unit) const {
  if (tolerance_ > GetModelTolerance().Resolution()) return tolerance_;  // the caller's own
  constexpr double kLittle = 1e-4;                                       // of the conic
  VekMathVector Su, Sv;
  // The tolerance is a length in space while the points are parameters, so it is divided by the
  // speed of the surface at the middle: 0.001 at speed 10 allows 0.0001. Speeds below 1 do not
  // widen it.
  surface_->EvalFirstDeriv(surface_->CreateParam(unit.middle[0], unit.middle[1]), Su, Sv);
  return std::min(tolerance_ / std::max({1., Su.Norm(), Sv.Norm()}), kLittle * unit.size);
}

// Parameters may run from 0 to 1, where the model's resolution is no small length.
double VekPConicsComputation::GetTolerance(const Unit& unit) const {
  return std::min(tolerance_, GetModelTolerance().LengthFactor() * unit.size);
}

namespace {

// A conic without its mixed term: a x^2 + c y^2 + d x + e y + f = 0 along two unit directions.
struct Aligned {
  VekMathVector2D along[2];
  double square[2], linear[2], constant;

  explicit Aligned(const std::array<double, 6>& conic) {
    const auto [a, b, c, d, e, f] = conic;
    // Without a mixed term, the first direction is that of the first parameter. Rounding leaves one whose sign would
    // turn the conic over.
    constexpr double kLevel = 1e-6;
    const bool isLevel = std::fabs(b) <= kLevel * (std::fabs(a) + std::fabs(c)) && a < c;
    // Turning by half the angle of (a - c, b) removes the mixed term. For a = 1, c = 4, b = 1e-9
    // that would be almost a quarter turn; the level form solves the same equation with an angle
    // near 0.
    const double angle = b == 0 ? 0 : isLevel ? std::atan2(-b, c - a) / 2 : std::atan2(b, a - c) / 2;
    const double x = std::cos(angle), y = std::sin(angle);
    along[0] = {x, y}, along[1] = {-y, x};
    square[0] = a * x * x + b * x * y + c * y * y, square[1] = a * y * y - b * x * y + c * x * x;
    linear[0] = d * x + e * y, linear[1] = e * x - d * y;
    constant = f;
  }
};

VekMathVector2D LeftOf(const VekMathVector2D& v) { return {-v[1], v[0]}; }

}  // namespace

// The parabola that is left without the smaller square, when all points lie on it within the tolerance.
bool VekPConicsComputation::ComputePParabola(const Unit& unit, const Coefficients& conic, double tolerance) {
  const Aligned aligned(conic);
  // A parabola has one square, and it is that of the direction across its axis. The smaller one is
  // taken for rounding and dropped.
  const int k = std::fabs(aligned.square[0]) < std::fabs(aligned.square[1]) ? 1 : 0;  // across the axis
  const VekMathVector2D &across = aligned.along[k], &axis = aligned.along[1 - k];
  const double s = aligned.square[k], linear = aligned.linear[k], towards = aligned.linear[1 - k];
  const Coefficients parabola = {s * across[0] * across[0],
                                 2 * s * across[0] * across[1],
                                 s * across[1] * across[1],
                                 linear * across[0] + towards * axis[0],
                                 linear * across[1] + towards * axis[1],
                                 aligned.constant};
  const double least = GetModelTolerance().LengthFactor();
  // Without a linear term along the axis this would be parallel lines, and without a square a
  // single line. The negated comparisons also turn away values that are not numbers.
  if (!(std::fabs(towards) > least * std::fabs(s)) || !(std::fabs(s) > least * std::fabs(towards)) ||
      !(GetMisfit(unit, parabola) < tolerance))
    return false;
  // s y^2 + linear y + towards x + constant = 0
  const double y = -linear / (2 * s), x = (s * y * y - aligned.constant) / towards, parameter = -towards / (2 * s);
  const VekMathVector2D opening = parameter > 0 ? axis : axis * -1;
  axis_ = VekMathAxis2D(unit.middle + (axis * x + across * y) * unit.size, opening, LeftOf(opening));
  kind_ = Parabola, a_ = b_ = std::fabs(parameter) * unit.size;
  return true;
}

bool VekPConicsComputation::ComputeOtherPConic(const Unit& unit, const Coefficients& conic) {
  const Aligned aligned(conic);
  VekMathVector2D centre(0, 0);
  double constant = aligned.constant, squares[2];
  // Completes the square in both directions. For x^2 - 2x - 3 the centre is at 1 and the constant
  // becomes -3 - 1 = -4, which leaves a squared half-axis of 4. A square of exactly zero has no
  // centre and is left to the parabola.
  for (const int k : {0, 1}) {
    if (aligned.square[k] == 0) return false;
    const double x = -aligned.linear[k] / (2 * aligned.square[k]);
    centre += aligned.along[k] * x;
    constant += aligned.linear[k] * x / 2;
  }
  // These are squared half-axes with a sign: two positive ones make an ellipse, one makes a
  // hyperbola, and none means that no real point satisfies the equation.
  for (const int k : {0, 1}) squares[k] = -constant / aligned.square[k];
  const VekTolerance& tolerance = GetModelTolerance();
  const double sizes[] = {std::sqrt(std::fabs(squares[0])), std::sqrt(std::fabs(squares[1]))};
  // Two lines, or one point, have no size; what is larger than any model is a parabola.
  for (const double size : sizes)
    if (!(size > tolerance.LengthFactor() && size * unit.size < tolerance.ModelSize())) return false;
  // The first axis is the longer one of an ellipse, or the one that meets both branches of a
  // hyperbola.
  const int first = squares[0] > 0 && (squares[1] < 0 || sizes[0] >= sizes[1]) ? 0 : 1;
  if (!(squares[first] > 0)) return false;
  VekMathVector2D direction = aligned.along[first];
  const bool isOpen = squares[1 - first] < 0;
  if (isOpen) {
    if (direction * centre > 0) direction = direction * -1;  // towards the points, whose middle is the origin
    for (const VekMathPoint2D& point : definition_.points)
      if (!((point - unit.middle) * direction > centre * direction * unit.size)) return false;  // the other branch
  }
  axis_ = VekMathAxis2D(unit.middle + centre * unit.size, direction, LeftOf(direction));
  kind_ = isOpen ? Hyperbola : Ellipse;
  a_ = sizes[first] * unit.size, b_ = sizes[1 - first] * unit.size;
  return true;
}

// --- The arc

double VekPConicsComputation::GetParam(const VekMathPoint2D& point) const {
  const VekMathVector2D to = point - axis_.GetOrigin();
  const double x = to * axis_.GetFirstDirection(), y = to * axis_.GetSecondDirection();
  // An ellipse gives an angle from -pi to pi, which RelimitPConic must unwrap; a parabola gives
  // the distance across its axis, and a hyperbola the argument of the hyperbolic sine.
  return kind_ == Ellipse ? std::atan2(y / b_, x / a_) : kind_ == Parabola ? y : std::asinh(y / b_);
}

bool VekPConicsComputation::RelimitPConic() {
  const std::vector<VekMathPoint2D>& points = definition_.points;
  const VekMathVector2D chord = points.back() - points.front();
  int side = 0;  // 1: the arc turns left
  // A point to the left of the chord means that the arc bulges left and so turns right: from (0,
  // 0) through (1, 1) to (2, 0) is -1. The first call settles the side and later ones must match
  // it.
  const auto agrees = [&](const VekMathVector2D& to) {
    const int own = (chord ^ to) > 0 ? -1 : 1;
    if (side == 0) side = own;
    return side == own;
  };
  for (size_t i = 1; i + 1 < points.size(); ++i)
    if (!agrees(points[i] - points.front())) return false;
  for (const Tangent& tangent : definition_.tangents)
    if (tangent.index == 0 && !agrees(tangent.vector)) return false;

  range_[0] = GetParam(points.front()), range_[1] = GetParam(points.back());
  // The angle of an ellipse grows counter-clockwise, so a left turn is forward. An open conic
  // turns right as its parameter grows, hence the opposite sign. The range is then stored rising,
  // and orientation_ remembers that the ends were swapped.
  orientation_ = kind_ == Ellipse ? side : -side;  // open conics run to the left of their opening
  if (orientation_ < 0) std::swap(range_[0], range_[1]);
  // An arc may cross the place where the angle jumps: 3 to -3 becomes 3 to 3.283.
  if (kind_ == Ellipse)
    while (range_[1] < range_[0]) range_[1] += Vek2PI;
  if (!checksOrder_) return true;
  const double margin = GetModelTolerance().AngleEpsilon() * std::max(std::fabs(range_[0]), std::fabs(range_[1]));
  double former = orientation_ > 0 ? range_[0] : range_[1];
  for (size_t i = 1; i + 1 < points.size(); ++i) {
    // Inner points must lie in the range and follow each other in the direction of travel, which
    // starts from the first point's parameter. Angles are first raised by full turns to reach the
    // range.
    double t = GetParam(points[i]);
    if (kind_ == Ellipse)
      while (t < range_[0] - margin) t += Vek2PI;
    if (t < range_[0] - margin || t > range_[1] + margin || (t - former) * orientation_ < -margin) return false;
    former = t;
  }
  return true;
}

VekPCurve* VekPConicsComputation::GetPConic() {
  if (conic_ || kind_ == None) return conic_;
  VekGeoFactory* const factory = GetFactory();
  // Without relimiting, range_ does not belong to this run, so null is passed in its place.
  const double* const range = isLimited_ ? range_ : nullptr;
  if (kind_ == Parabola) {
    conic_ = factory->CreatePParabola(axis_, a_, range, surface_);
  } else if (kind_ == Hyperbola) {
    conic_ = factory->CreatePHyperbola(axis_, a_, b_, range, surface_);
  } else if (std::fabs(a_ - b_) >= VekToleranceOf(factory).Epsg()) {
    conic_ = factory->CreatePEllipse(axis_, a_, b_, range, surface_);
  } else {
    const VekMathVector2D first = axis_.GetFirstDirection();
    // Circle creation takes no axis, so the angles counted from the first direction are shifted by
    // that direction's own angle: for (0, 1), 0 to 1 becomes 1.571 to 2.571.
    const double from = std::atan2(first[1], first[0]);
    const VekSurParam centre = surface_->CreateParam(axis_.GetOrigin()[0], axis_.GetOrigin()[1]);
    conic_ = range ? factory->CreatePCircle(a_, centre, from + range[0], from + range[1], surface_)
                   : factory->CreatePCircle(a_, centre, surface_);
  }
  return conic_;
}
