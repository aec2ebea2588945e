/*
 * Splits the control points of a surface into two lines and bounds what is lost by that. The
 * constructor takes the points into the frame of the shape, finds the lines by averages or, around
 * an axis, by Parallels, and keeps in `off` how far the products of the lines are from the points.
 * GetMostOff adds how far the lines themselves leave the shape. The shape must have its final
 * frame before the constructor runs, as all coordinates are measured in it.
 */
#include "VekNurbsLines.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "VekMathBernsteinKernel.h"
#include "VekNurbsNet.h"
#include "VekSimpleShape.h"

namespace {

using Plane = std::array<double, 2>;
using Place = std::array<double, 3>;

// How far the ends and middles of the arcs of a line are from the origin.
double GetMeanRadius(const std::vector<double>& rows, int n) {
  double sum = 0, count = 0;
  std::vector<double> shares(static_cast<size_t>(n + 1));
  // Each arc has n + 1 rows of x and y times the weight, and the weight itself; hence the division
  // by place[2] below.
  for (size_t arc = 0; arc < rows.size(); arc += 3 * static_cast<size_t>(n + 1))
    for (const double at : {0., 0.5, 1.}) {
      VekBernstein::GetShares(n, at, shares.data());
      double place[3] = {};
      for (size_t i = 0; i < shares.size(); ++i)
        for (size_t c = 0; c < 3; ++c) place[c] += shares[i] * rows[arc + 3 * i + c];
      sum += std::hypot(place[0], place[1]) / place[2], ++count;
    }
  return sum / count;
}

// The lines of control points that run around the axis are one line, times the distance of each from it. Finds these,
// and that line.
struct Parallels {
  std::vector<Plane> unit;
  std::vector<double> away;

  // `heights`: where the control points of each line are, the last one along the axis.
  Parallels(size_t length, size_t lines, const std::vector<Place>& heights) : unit(length), away(lines) {
    const Place *at = heights.data(), *widest = at;
    // Starts from the widest line, since one on the axis, as at a pole, has only zeros and Measure
    // would divide by 0.
    double most = 0;
    for (size_t j = 0; j < lines; ++j, at += length) {
      double square = 0;
      for (size_t i = 0; i < length; ++i) square += at[i][0] * at[i][0] + at[i][1] * at[i][1];
      if (square > most) most = square, widest = at;
    }
    for (size_t i = 0; i < length; ++i) unit[i] = {widest[i][0], widest[i][1]};
    Measure(heights.data());
    // So far rounding of the widest line counts alone.
    double square = 0;
    for (const double a : away) square += a * a;
    std::ranges::fill(unit, Plane{});
    at = heights.data();
    for (size_t j = 0; j < lines; ++j, at += length) {
      // Weighs each line by its own factor, which is the least squares answer while the factors
      // are fixed. The radii 0, 1 and 2 have the factors 0, 0.5 and 1, so the shares 0, 0.4 and
      // 0.8, and the new line gets the radius 0.4 * 1 + 0.8 * 2 = 2 again.
      const double share = away[j] / square;
      for (size_t i = 0; i < length; ++i) unit[i][0] += share * at[i][0], unit[i][1] += share * at[i][1];
    }
    Measure(heights.data());
  }

 private:
  // Projects each line on the unit line, which is the least squares answer while that one is
  // fixed. A factor keeps its sign.
  void Measure(const Place* at) {
    double square = 0;
    for (const Plane& x : unit) square += x[0] * x[0] + x[1] * x[1];
    for (double& a : away) {
      double sum = 0;
      for (const Plane& x : unit) sum += (*at)[0] * x[0] + (*at)[1] * x[1], ++at;
      a = sum / square;
    }
  }
};

// A bound of |f / g| for two polynomials of the same degree, the second one above 0, or null for 1. It is the sharper
// the more it is halved. What is no more than `known` need not be sharp.
double GetMostOfQuotient(const double* f, const double* g, int degree, int halvings, double known) {
  const auto measure = [&](int i) { return g ? std::abs(f[i]) / g[i] : std::abs(f[i]); };
  double most = 0;
  for (int i = 0; i <= degree; ++i) most = std::max(most, measure(i));
  constexpr double kSharp = 0.8;
  // The outer coefficients are values that the quotient takes, so if one reaches 0.8 of the bound,
  // that is at most 1.25 times too large. The coefficients 0, 1, 0 give 1 at first; a half has 0,
  // 0.5, 0.5, whose end proves 0.5.
  if (halvings == 0 || most <= known || std::max(measure(0), measure(degree)) >= kSharp * most) return most;
  double halves[4][VekBernstein::kMostCoefficients];
  VekBernstein::Split(f, degree, 0.5, halves[0], halves[1]);
  if (g) VekBernstein::Split(g, degree, 0.5, halves[2], halves[3]);
  known = std::max(known, GetMostOfQuotient(halves[0], g ? halves[2] : nullptr, degree, halvings - 1, known));
  return std::max(known, GetMostOfQuotient(halves[1], g ? halves[3] : nullptr, degree, halvings - 1, known));
}

// How far a line leaves a circle around a place on the axis of its first coordinate.
double GetWayOffCircle(const std::vector<double>& rows, int n, double centre, double radius) {
  constexpr int kHalvings = 3;
  constexpr double kRounding = 1e-14;
  double most = 0;
  for (size_t arc = 0; arc < rows.size(); arc += 3 * static_cast<size_t>(n + 1)) {
    double b[3][VekBernstein::kMostCoefficients], squares[3][VekBernstein::kMostCoefficients];
    bool hasWeights = false;
    for (size_t i = 0; i <= static_cast<size_t>(n); ++i) {
      const double* const row = &rows[arc + 3 * i];
      b[0][i] = row[0] - centre * row[2], b[1][i] = row[1], b[2][i] = row[2];
      hasWeights = hasWeights || std::abs(row[2] - 1) > kRounding;
    }
    for (const size_t c : {0, 1}) VekBernstein::Product(b[c], n, b[c], n, squares[c]);
    if (hasWeights) VekBernstein::Product(b[2], n, b[2], n, squares[2]);
    for (int i = 0; i <= 2 * n; ++i)
      squares[0][i] += squares[1][i] - radius * radius * (hasWeights ? squares[2][i] : 1);
    most = std::max(most, GetMostOfQuotient(squares[0], hasWeights ? squares[2] : nullptr, 2 * n, kHalvings, most));
  }
  // `most` bounds |d * d - r * r| for the distance d from the centre. Dividing by d + r gives |d -
  // r|, and d is at least the root here. The radius 1 and the bound 0.19 give 0.19 / (1 + 0.9) =
  // 0.1.
  return most / (radius + std::sqrt(std::max(radius * radius - most, 0.)));
}

}  // namespace

VekNurbsLines::VekNurbsLines(const VekNurbsBiparData& data, const VekSimpleShape& shape) {
  const VekNurbsNet net(data, shape.around);
  const size_t n = net.GetLength(), m = net.GetLines();
  std::vector<Place> heights(n * m);  // in the frame of the shape
  const VekMathPoint origin = shape.origin, corner = net.GetPoint(0, 0);
  const VekMathVector x = shape.directions[0], y = shape.directions[1], z = shape.directions[2];
  for (size_t j = 0; j < m; ++j)
    for (size_t i = 0; i < n; ++i) {
      const VekMathVector way = net.GetPoint(i, j) - origin;
      heights[j * n + i] = {way * x, way * y, way * z};
    }
  double square = 0, unevenness = 0;  // of the size; of the weights: how far they are no products
  for (size_t j = 0; data.IsRational() && j < m; ++j) {
    const double ratio = net.GetWeight(0, j) / net.GetWeight(0, 0);
    for (size_t i = 0; i < n; ++i) {
      square = std::max(square, (net.GetPoint(i, j) - corner).SquareNorm());
      // Weights that are products fulfil w(i, j) * w(0, 0) = w(i, 0) * w(0, j). The weights 1, 2,
      // 2, 4 give 0 here; with 4.04 as the last one it is 0.01.
      unevenness = std::max(unevenness, std::abs(net.GetWeight(i, j) / (net.GetWeight(i, 0) * ratio) - 1));
    }
  }
  std::vector<Plane> first(n), second(m);
  const bool isFlat = shape.kind == VekSimpleShape::Flat;
  const Place* at = heights.data();
  if (isFlat) {
    for (size_t j = 0; j < m; ++j)
      for (size_t i = 0; i < n; ++i, ++at)
        first[i][0] += (*at)[0] / static_cast<double>(m), second[j][0] += (*at)[1] / static_cast<double>(n);
  } else {
    Parallels parallels(n, m, heights);
    first = std::move(parallels.unit);
    for (size_t j = 0; j < m; ++j) {
      double sum = 0;
      for (size_t i = 0; i < n; ++i, ++at) sum += (*at)[2];
      second[j] = {parallels.away[j], sum / static_cast<double>(n)};
    }
  }
  double most = 0;
  at = heights.data();
  for (size_t j = 0; j < m; ++j) {
    const double stretch = isFlat ? 1 : second[j][0], beside = isFlat ? second[j][0] : 0, height = second[j][1];
    for (size_t i = 0; i < n; ++i, ++at) {
      const double a = (*at)[0] - first[i][0] * stretch, b = (*at)[1] - first[i][1] * stretch - beside,
                   c = (*at)[2] - height;
      most = std::max(most, a * a + b * b + c * c);
    }
  }
  // With equal weights no place is farther off than the farthest control point. A relative change
  // of the weights by e moves a place by about e times the spread of the points, which is at most
  // twice their distance from the corner.
  off = std::sqrt(most) + 2 * unevenness * std::sqrt(square);
  const auto make = [&](int parameter, const std::vector<Plane>& points, const auto& getWeight) {
    const VekKnotVector& knots = data.GetKnots(parameter + 1);
    VekBSpline line{knots.GetDegree(), 3, knots.GetFlatKnots(), {}};
    for (size_t i = 0; i < points.size(); ++i) {
      const double weight = getWeight(i);
      line.poles.insert(line.poles.end(), {points[i][0] * weight, points[i][1] * weight, weight});
    }
    return line;
  };
  around = make(shape.around, first, [&](size_t i) { return net.GetWeight(i, 0); });
  arcsAround = around.GetBezierPoints();
  if (!isFlat) {
    const double unit = GetMeanRadius(arcsAround, around.degree);
    // The poles and the arcs are divided alike and the profile takes the factor over, which keeps
    // the products. This must happen before `beside` is made from `second`.
    for (std::vector<double>* const rows : {&around.poles, &arcsAround})
      for (size_t i = 0; i < rows->size(); i += 3) (*rows)[i] /= unit, (*rows)[i + 1] /= unit;
    for (Plane& x : second) x[0] *= unit;
  }
  // The weights of both lines multiply to w(0, 0) times those of the surface, a common factor that
  // cancels out.
  beside = make(1 - shape.around, second, [&](size_t j) { return net.GetWeight(0, j); });
  arcsBeside = beside.GetBezierPoints();
}

double VekNurbsLines::GetWidth() const {
  double width = 0;
  for (size_t i = 0; i < beside.poles.size(); i += 3) width = std::max(width, beside.poles[i] / beside.poles[i + 2]);
  return width;
}

double VekNurbsLines::GetMostOff(const VekSimpleShape& shape) const {
  if (shape.kind == VekSimpleShape::Flat) return off;
  double profile = 0;
  if (shape.kind == VekSimpleShape::Ball || shape.kind == VekSimpleShape::Ring)
    profile = GetWayOffCircle(arcsBeside, beside.degree, shape.majorRadius, shape.radius);
  else
    for (size_t i = 0; i < beside.poles.size(); i += 3) {
      const double away = beside.poles[i] / beside.poles[i + 2], along = beside.poles[i + 1] / beside.poles[i + 2];
      // This is the distance from the ruling within the plane of the profile. For a cone with its
      // tip at the origin, the sine 0.6 and the cosine 0.8, a point 3 away from the axis and 4
      // along it gives 3 * 0.8 - 4 * 0.6 = 0.
      profile = std::max(profile, std::abs((away - shape.radius) * shape.cosine - along * shape.sine));
    }
  // The line around is a unit circle, so its error grows with the distance from the axis and is
  // taken where the surface is widest.
  return off + profile + GetWidth() * GetWayOffCircle(arcsAround, around.degree, 0, 1);
}
