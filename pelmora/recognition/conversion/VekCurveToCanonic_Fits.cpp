// Lines, circles and ellipses through samples.

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekCurveToCanonic_Samples.h"
#include "VekFitCircle.h"
#include "VekHoldsBetween.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmVersionLevels.h"
#include "VekSpreadOverArcs.h"
#include "VekTolerance.h"

// Takes samples from the curves to convert and tries a line, a circle or an ellipse through them.
// The constructor collects two sets: points, which the fits use, and between, against which a
// candidate is only tested. Project must run before the Find methods, because it fills u, v and
// left, the in-plane coordinates and the deviation still allowed there. A negative sideContinuity_
// lets lines and circles be fitted freely; otherwise a line goes through two samples and an open
// circle through both ends. FindLineAlong records a line in found_ and lineEnds_, while the conics
// are passed on to ProjectCanonical.
VekCurveToCanonic::Samples::Samples(const VekCurveToCanonic& op) {
  constexpr int kSteps = 14;
  for (const Piece& piece : op.pieces_) {
    const double from = piece.start.GetParam(), to = piece.end.GetParam();
    const auto eval = [&](double t) { return piece.curve->EvalPoint(piece.curve->CreateParam(t)); };
    for (const double t : VekSpreadOverArcs(piece.curve, from, to, kSteps)) points.push_back(eval(t));
    for (const double share : {kVekShares[0], kVekShares[4]}) between.push_back(eval(std::lerp(from, to, share)));
  }
}

void VekCurveToCanonic::Samples::Project(const VekMathPlane& plane, double tolerance) {
  u.resize(points.size()), v.resize(points.size());
  double height = 0;
  for (size_t i = 0; i < points.size(); ++i) {
    plane.Project(points[i], u[i], v[i]);
    height = std::max(height, plane.DistanceTo(points[i]));
  }
  // Height and in-plane deviation are at right angles, so they add up by squares: a tolerance of
  // 0.005 and a height of 0.003 leave 0.004. The max keeps the root defined when the height
  // exceeds the tolerance; then nothing is left.
  left = std::sqrt(std::max(0.0, tolerance * tolerance - height * height));
}

// All samples lie along the line. Several curves may come in any order and cover it together; one must not turn back.
void VekCurveToCanonic::FindLineAlong(const Samples& samples, const VekMathPoint& origin,
                                      const VekMathVector& direction) {
  // The norm of the cross product is the distance from the line only while direction has unit
  // length. The samples in points are not measured here, since FindLine has done so in the plane.
  for (const VekMathPoint& point : samples.between)
    if ((VekMathVector(origin, point) ^ direction).Norm() > tolerance_) return;
  const auto locate = [&](const VekMathPoint& point) { return VekMathVector(origin, point) * direction; };
  double start = locate(samples.points.front()), end = locate(samples.points.back());
  // The line runs from the first sample to the last, and sense lets the overshoots below be
  // measured alike in both directions.
  const double sense = end < start ? -1 : 1;
  double before = 0, behind = 0;  // what lies outside the ends
  for (const VekMathPoint& point : samples.points) {
    before = std::max(before, (start - locate(point)) * sense);
    behind = std::max(behind, (locate(point) - end) * sense);
  }
  // With ends at 0 and 10 and a sample at 12, behind is 2. A single curve is then refused if 2
  // exceeds the tolerance, while several curves get the end moved to 12.
  if (pieces_.size() == 1 && std::max(before, behind) > tolerance_) return;
  if (pieces_.size() > 1) start -= before * sense, end += behind * sense;
  // Ends that nearly coincide give no line, and found_ stays as it was.
  if (std::fabs(end - start) <= _BaseCurve->GetToleranceObject().Epsg()) return;
  lineEnds_[0] = origin + direction * start, lineEnds_[1] = origin + direction * end;
  found_ = Found::Line;
}

bool VekCurveToCanonic::FindLine(const Samples& s) {
  const size_t n = s.u.size();
  double origin[2], direction[2];
  if (sideContinuity_ < 0) {
    // The line of least squares runs through the mean along the larger axis of inertia.
    double mean[2] = {0, 0}, uu = 0, uv = 0, vv = 0;
    for (size_t i = 0; i < n; ++i) mean[0] += s.u[i] / n, mean[1] += s.v[i] / n;
    for (size_t i = 0; i < n; ++i) {
      const double u = s.u[i] - mean[0], v = s.v[i] - mean[1];
      uu += u * u, uv += u * v, vv += v * v;
    }
    // Half the angle of the doubled product gives the axis of larger inertia without a division.
    // Samples (0,0), (1,1), (2,2) give uu = vv = uv = 2, so atan2(4, 0) is 90 degrees and the line
    // rises at 45.
    const double angle = 0.5 * std::atan2(2 * uv, uu - vv);
    origin[0] = mean[0], origin[1] = mean[1], direction[0] = std::cos(angle), direction[1] = std::sin(angle);
  } else {
    // Through the two samples farthest apart.
    const auto findFarthest = [&](size_t from) {
      size_t best = from;
      double square = 0;
      for (size_t i = 0; i < n; ++i) {
        const double u = s.u[i] - s.u[from], v = s.v[i] - s.v[from];
        if (u * u + v * v > square) square = u * u + v * v, best = i;
      }
      return best;
    };
    // Two passes suffice for samples on a line: from any of them the farthest is one extreme, and
    // from there the farthest is the other. Positions 3, 0, 10 give a at 10 and b at 0.
    const size_t a = findFarthest(0), b = findFarthest(a);
    const double u = s.u[b] - s.u[a], v = s.v[b] - s.v[a], length = std::hypot(u, v);
    // Coincident samples leave here, before the division by their distance.
    if (length < _BaseCurve->GetToleranceObject().MinLength()) return false;
    origin[0] = s.u[a], origin[1] = s.v[a], direction[0] = u / length, direction[1] = v / length;
  }
  for (size_t i = 0; i < n; ++i)
    if (std::fabs((s.u[i] - origin[0]) * direction[1] - (s.v[i] - origin[1]) * direction[0]) > tolerance_) return false;
  FindLineAlong(s, _WorkPlane.EvalPoint(origin[0], origin[1]),
                _WorkPlane.GetFirstDirection() * direction[0] + _WorkPlane.GetSecondDirection() * direction[1]);
  return true;  // straight, even when it turns back: no conic either
}

// Of the circles through both ends, the one nearest to the other samples. With the middle m of the ends, half their
// distance h and the unit vector w across, such a circle has its centre at m + t w, and |x - m|^2 - h^2 = 2 t (x - m)
// w.
bool VekCurveToCanonic::FitCircleThroughEnds(const Samples& s, double centre[2], double& radius) const {
  const double middle[2] = {0.5 * (s.u.front() + s.u.back()), 0.5 * (s.v.front() + s.v.back())};
  const double chord[2] = {s.u.back() - s.u.front(), s.v.back() - s.v.front()}, length = std::hypot(chord[0], chord[1]);
  // A vanishing chord has no usable direction across it, so the centre could not be placed on that
  // line.
  if (length <= tolerance_) return FitCircle(s, centre, radius);  // closed
  double ab = 0, bb = 0;
  // The two ends are skipped because they lie on every circle considered and would add nothing to
  // the sums.
  for (size_t i = 1; i + 1 < s.u.size(); ++i) {
    const double u = s.u[i] - middle[0], v = s.v[i] - middle[1];
    // Each sample asks for a = t b, and least squares gives t = ab / bb. Ends (-4,0) and (4,0)
    // with a sample (0,2) give a = -6, b = 2 and t = -3: centre (0,-3), radius 5.
    const double a = 0.5 * (u * u + v * v - 0.25 * length * length), b = (v * chord[0] - u * chord[1]) / length;
    ab += a * b, bb += b * b;
  }
  const VekTolerance& tolerance = _BaseCurve->GetToleranceObject();
  // When the samples lie on the chord, b vanishes, no finite circle fits and t would be a division
  // by zero.
  if (bb <= tolerance.SquareEpsg()) return false;
  const double t = ab / bb;
  centre[0] = middle[0] - t * chord[1] / length, centre[1] = middle[1] + t * chord[0] / length;
  radius = std::hypot(0.5 * length, t);
  return true;
}

// The algebraic fit to all samples.
bool VekCurveToCanonic::FitCircle(const Samples& s, double centre[2], double& radius) const {
  return VekFitCircle(
      s.u.size(), [&](size_t i, double* at) { at[0] = s.u[i], at[1] = s.v[i]; }, centre, radius);
}

// Whether the samples go round the centre in one sense, and once at most: only then do two ends define the arc.
static bool RunsOnce(const std::vector<double>& u, const std::vector<double>& v, const double centre[2], double slack) {
  double least = 0, largest = 0, sum = 0;
  for (size_t i = 1; i < u.size(); ++i) {
    const double a[2] = {u[i - 1] - centre[0], v[i - 1] - centre[1]}, b[2] = {u[i] - centre[0], v[i] - centre[1]};
    // The signed step from one sample to the next lies within half a turn, so neighbours must be
    // closer than that round the centre for the sum to follow the curve.
    sum += std::atan2(a[0] * b[1] - a[1] * b[0], a[0] * b[0] + a[1] * b[1]);
    least = std::min(least, sum), largest = std::max(largest, sum);
  }
  const double low = std::min(0., sum), high = std::max(0., sum);
  // The running angle may not leave the span from 0 to its final value. Angles 0, 1, 2, 1.5 end at
  // 1.5 but reach 2, so the curve turned back.
  return high - low <= Vek2PI + slack && least >= low - slack && largest <= high + slack;
}

bool VekCurveToCanonic::FindCircle(const Samples& s, const VekMathPoint ends[2], const VekMathVector tangents[2]) {
  double centre[2], radius;
  if (!(sideContinuity_ < 0 ? FitCircle(s, centre, radius) : FitCircleThroughEnds(s, centre, radius))) return false;
  // A radius that differs from a whole number of units by rounding only is that number.
  const VekTolerance& tolerance = _BaseCurve->GetToleranceObject();
  const double whole = std::round(radius / tolerance.Scale()) * tolerance.Scale();
  // The rounding comes before the distance tests, so the samples are checked against the radius
  // that is handed on. A radius far below one unit rounds to 0 but differs from it by its whole
  // size, and is kept.
  if (std::fabs(radius - whole) < radius * tolerance.RelativeEpsilon()) radius = whole;
  for (size_t i = 0; i < s.u.size(); ++i)
    if (std::fabs(std::hypot(s.u[i] - centre[0], s.v[i] - centre[1]) - radius) > s.left) return false;
  for (const VekMathPoint& point : s.between) {
    double u, v;
    _WorkPlane.Project(point, u, v);
    if (std::fabs(std::hypot(u - centre[0], v - centre[1]) - radius) > s.left) return false;
  }
  // Dividing by the radius turns the tolerance into an angle: 0.01 on a radius of 2 allows 0.005
  // radians.
  if (!RunsOnce(s.u, s.v, centre, tolerance_ / radius)) return false;
  ProjectCanonical(radius, radius,
                   VekMathPlane(_WorkPlane.EvalPoint(centre[0], centre[1]), _WorkPlane.GetFirstDirection(),
                                _WorkPlane.GetSecondDirection()),
                   ends, tangents);
  return true;
}

bool VekCurveToCanonic::FindEllipse(const Samples& s, const VekMathPoint ends[2], const VekMathVector tangents[2]) {
  VekMathSetOfPointsND points(2, static_cast<int>(s.u.size()));
  for (size_t i = 0; i < s.u.size(); ++i) {
    const double row[] = {s.u[i], s.v[i]};
    points.AddPoint(row);
  }
  int kind;
  double centre[2], deviation, a, b, angle;
  constexpr int kEllipse = 0;
  // The order matters: kind, centre and b are used only after FindConic has succeeded, and b only
  // for an ellipse.
  if (!points.FindConic(0, 1, s.left, _BaseCurve->GetToleranceObject(), kind, centre, deviation, a, b, angle) ||
      kind != kEllipse || !RunsOnce(s.u, s.v, centre, tolerance_ / b))
    return false;
  const VekMathVector first = _WorkPlane.GetFirstDirection(), second = _WorkPlane.GetSecondDirection();
  const double cosine = std::cos(angle), sine = std::sin(angle);
  for (const VekMathPoint& point : s.between) {
    double u, v;
    _WorkPlane.Project(point, u, v);
    const double x = (u - centre[0]) * cosine + (v - centre[1]) * sine,
                 y = (v - centre[1]) * cosine - (u - centre[0]) * sine;
    const double off = x * x / (a * a) + y * y / (b * b) - 1, slope = 2 * std::hypot(x / (a * a), y / (b * b));
    // To first order, off / slope is the distance from the ellipse. For a = 2, b = 1 and x = 2.01,
    // y = 0 it is 0.010025 / 1.005, about 0.01. Multiplying instead of dividing also refuses a
    // point at the centre, where the slope is 0.
    if (std::fabs(off) > s.left * slope) return false;
  }
  // The plane is turned by the angle of the fit, so that a and b lie along its first and second
  // directions.
  ProjectCanonical(a, b,
                   VekMathPlane(_WorkPlane.EvalPoint(centre[0], centre[1]), first * cosine + second * sine,
                                second * cosine - first * sine),
                   ends, tangents);
  return true;
}
