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

// How far the ends and middles of the arcs of a line are from the origin.
double GetMeanRadius(const VekBSpline& line) {
  const std::vector<double> rows = line.GetBezierPoints();
  const int n = line.degree;
  double sum = 0, count = 0;
  std::vector<double> shares(static_cast<size_t>(n + 1));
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

  // `at`: where control point i of line j is, seen along the axis.
  template <class At>
  Parallels(size_t length, size_t lines, const At& at) : unit(length), away(lines) {
    size_t widest = 0;
    double most = 0;
    for (size_t j = 0; j < lines; ++j) {
      double square = 0;
      for (size_t i = 0; i < length; ++i) square += at(i, j)[0] * at(i, j)[0] + at(i, j)[1] * at(i, j)[1];
      if (square > most) most = square, widest = j;
    }
    for (size_t i = 0; i < length; ++i) unit[i] = {at(i, widest)[0], at(i, widest)[1]};
    Measure(at);
    // So far rounding of the widest line counts alone.
    double square = 0;
    for (const double a : away) square += a * a;
    for (size_t i = 0; i < length; ++i) {
      unit[i] = {};
      for (size_t j = 0; j < lines; ++j)
        for (const size_t c : {0, 1}) unit[i][c] += away[j] * at(i, j)[c] / square;
    }
    Measure(at);
  }

 private:
  template <class At>
  void Measure(const At& at) {
    double square = 0;
    for (const Plane& x : unit) square += x[0] * x[0] + x[1] * x[1];
    for (size_t j = 0; j < away.size(); ++j) {
      away[j] = 0;
      for (size_t i = 0; i < unit.size(); ++i)
        away[j] += (at(i, j)[0] * unit[i][0] + at(i, j)[1] * unit[i][1]) / square;
    }
  }
};

// A bound of |f / g| for two polynomials of the same degree, the second one above 0. It is the sharper the more it is
// halved.
double GetMostOfQuotient(const double* f, const double* g, int degree, int halvings) {
  double most = 0;
  for (int i = 0; i <= degree; ++i) most = std::max(most, std::abs(f[i]) / g[i]);
  constexpr double kSharp = 0.8;
  if (halvings == 0 || std::max(std::abs(f[0]) / g[0], std::abs(f[degree]) / g[degree]) >= kSharp * most) return most;
  double halves[4][VekBernstein::kMostCoefficients];
  VekBernstein::Split(f, degree, 0.5, halves[0], halves[1]), VekBernstein::Split(g, degree, 0.5, halves[2], halves[3]);
  return std::max(GetMostOfQuotient(halves[0], halves[2], degree, halvings - 1),
                  GetMostOfQuotient(halves[1], halves[3], degree, halvings - 1));
}

// How far a line leaves a circle around a place on the axis of its first coordinate.
double GetWayOffCircle(const VekBSpline& line, double centre, double radius) {
  constexpr int kHalvings = 3;
  const int n = line.degree;
  const std::vector<double> rows = line.GetBezierPoints();
  double most = 0;
  for (size_t arc = 0; arc < rows.size(); arc += 3 * static_cast<size_t>(n + 1)) {
    double b[3][VekBernstein::kMostCoefficients], squares[3][VekBernstein::kMostCoefficients];
    for (size_t i = 0; i <= static_cast<size_t>(n); ++i) {
      const double* const row = &rows[arc + 3 * i];
      b[0][i] = row[0] - centre * row[2], b[1][i] = row[1], b[2][i] = row[2];
    }
    for (const size_t c : {0, 1, 2}) VekBernstein::Product(b[c], n, b[c], n, squares[c]);
    for (int i = 0; i <= 2 * n; ++i) squares[0][i] += squares[1][i] - radius * radius * squares[2][i];
    most = std::max(most, GetMostOfQuotient(squares[0], squares[2], 2 * n, kHalvings));
  }
  return most / (radius + std::sqrt(std::max(radius * radius - most, 0.)));
}

}  // namespace

VekNurbsLines::VekNurbsLines(const VekNurbsBiparData& data, const VekSimpleShape& shape) {
  const VekNurbsNet net(data, shape.around);
  const size_t n = net.GetLength(), m = net.GetLines();
  std::vector<std::array<double, 3>> heights;  // in the frame of the shape
  heights.reserve(n * m);
  double square = 0, unevenness = 0;  // of the size; of the weights: how far they are no products
  const VekMathPoint corner = net.GetPoint(0, 0);
  for (size_t j = 0; j < m; ++j)
    for (size_t i = 0; i < n; ++i) {
      const VekMathPoint point = net.GetPoint(i, j);
      const VekMathVector way = point - shape.origin;
      heights.push_back({way * shape.directions[0], way * shape.directions[1], way * shape.directions[2]});
      if (!data.IsRational()) continue;
      square = std::max(square, (point - corner).SquareNorm());
      const double weight = net.GetWeight(i, 0) * net.GetWeight(0, j) / net.GetWeight(0, 0);
      unevenness = std::max(unevenness, std::abs(net.GetWeight(i, j) / weight - 1));
    }
  const auto at = [&](size_t i, size_t j) -> const std::array<double, 3>& { return heights[j * n + i]; };
  std::vector<Plane> first(n), second(m);
  const bool isFlat = shape.kind == VekSimpleShape::Flat;
  if (isFlat) {
    for (size_t j = 0; j < m; ++j)
      for (size_t i = 0; i < n; ++i)
        first[i][0] += at(i, j)[0] / static_cast<double>(m), second[j][0] += at(i, j)[1] / static_cast<double>(n);
  } else {
    Parallels parallels(n, m, at);
    first = std::move(parallels.unit);
    for (size_t j = 0; j < m; ++j) {
      second[j][0] = parallels.away[j];
      for (size_t i = 0; i < n; ++i) second[j][1] += at(i, j)[2] / static_cast<double>(n);
    }
  }
  double most = 0;
  for (size_t j = 0; j < m; ++j)
    for (size_t i = 0; i < n; ++i) {
      const auto& [x, y, z] = at(i, j);
      const double stretch = isFlat ? 1 : second[j][0], a = x - first[i][0] * stretch,
                   b = y - (isFlat ? second[j][0] : first[i][1] * stretch), c = z - second[j][1];
      most = std::max(most, a * a + b * b + c * c);
    }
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
  if (!isFlat) {
    const double unit = GetMeanRadius(around);
    for (size_t i = 0; i < n; ++i) around.poles[3 * i] /= unit, around.poles[3 * i + 1] /= unit;
    for (Plane& x : second) x[0] *= unit;
  }
  beside = make(1 - shape.around, second, [&](size_t j) { return net.GetWeight(0, j); });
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
    profile = GetWayOffCircle(beside, shape.majorRadius, shape.radius);
  else
    for (size_t i = 0; i < beside.poles.size(); i += 3) {
      const double away = beside.poles[i] / beside.poles[i + 2], along = beside.poles[i + 1] / beside.poles[i + 2];
      profile = std::max(profile, std::abs((away - shape.radius) * shape.cosine - along * shape.sine));
    }
  return off + profile + GetWidth() * GetWayOffCircle(around, 0, 1);
}
