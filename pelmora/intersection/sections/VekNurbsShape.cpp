/*
 * Recognises a NURBS surface that is a plane, cylinder, cone, ball or ring within a small bound,
 * and gives that shape with a law for each parameter. Find takes a rough shape from two lines
 * through the middle (Guess), fits it (Adjust), splits the control net into one line around the
 * axis and one beside it (FindLines) and bounds the distance of the whole surface from the shape
 * (GetMostOff). Guess and Adjust give up early, before the net is split. One shape is changed in
 * place from step to step, so their order matters.
 */
#include "VekNurbsShape.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <vector>

#include "VekBSpline.h"
#include "VekMathBernsteinKernel.h"
#include "VekMathConstants.h"
#include "VekMathSmallLinear.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekSurLimits.h"

namespace {

constexpr double kMostOff = 0.2;  // in resolutions: how far a surface may leave its shape

// The control points, by lines of them along one parameter.
class Net {
 public:
  Net(const VekNurbsBiparData& data, int along)
      : data_(data),
        steps_{static_cast<size_t>(along == 0 ? data.GetCountV() : 1),
               static_cast<size_t>(along == 0 ? 1 : data.GetCountV())},
        counts_{static_cast<size_t>(along == 0 ? data.GetCountU() : data.GetCountV()),
                static_cast<size_t>(along == 0 ? data.GetCountV() : data.GetCountU())} {}
  size_t GetCount(size_t d) const { return counts_[d]; }  // on each line, and of lines
  VekMathPoint GetPoint(size_t i, size_t line) const { return VekMathPoint(&data_.points[3 * GetRank(i, line)]); }
  double GetWeight(size_t i, size_t line) const { return data_.weights.empty() ? 1 : data_.weights[GetRank(i, line)]; }
  // Whether all lines lead the same way, but for their length. This tells nearly all free forms.
  bool RunsAlike(double resolution) const {
    // Compares up to five lines spread evenly over the net, each by the chords of its two halves.
    // On a surface of revolution the lines around the axis pass, as they differ in size alone.
    constexpr size_t kQuarters = 4;
    VekMathVector ways[kQuarters + 1], longest;
    for (const size_t half : {0, 1}) {
      // With an even number of points the halves overlap: 4 points give 0 to 2 and 1 to 3, and 2
      // points give 0 to 1 twice.
      const size_t last = counts_[0] - 1, from = half * (last / 2), to = half == 0 ? (last + 1) / 2 : last;
      double most = 0;
      for (size_t k = 0; k <= kQuarters; ++k) {
        const size_t line = k * (counts_[1] - 1) / kQuarters;
        ways[k] = GetPoint(to, line) - GetPoint(from, line);
        if (const double length = ways[k].Norm(); length > most) most = length, longest = ways[k];
      }
      // Divided by the longest chord, the cross product is how far the end of this one lies beside
      // that direction. A chord of no length, as at a pole, passes.
      for (const VekMathVector& way : ways)
        if ((way ^ longest).Norm() > resolution * most) return false;
    }
    return true;
  }

 private:
  size_t GetRank(size_t i, size_t line) const { return i * steps_[0] + line * steps_[1]; }

  // Only a reference is kept, so the data must outlive the net.
  const VekNurbsBiparData& data_;
  const size_t steps_[2], counts_[2];
};

struct Circle {
  VekMathPoint centre;
  VekMathVector normal;
  double radius = 0;  // 0: it is a line along the normal
};

// Through places that are perhaps rough.
std::optional<Circle> FindCircle(const std::array<VekMathPoint, 5>& places, double resolution) {
  const VekMathVector a = places[2] - places[0], b = places[4] - places[0], up = a ^ b;
  const double length = b.Norm(), most = resolution;
  // The middle place counts too, as an arc that nearly closes has its first and last places close
  // together.
  if (!(std::max(length, a.Norm()) > 10 * resolution)) return std::nullopt;
  const auto isLine = [&] {
    // The cross product divided by the length of the chord is the distance from it, so both sides
    // are compared times that length.
    return std::ranges::all_of(places,
                               [&](const VekMathPoint& x) { return ((x - places[0]) ^ b).Norm() <= most * length; });
  };
  if (length > 10 * resolution && isLine()) return Circle{places[2], b * (1 / length), 0};
  if (!(up.SquareNorm() > 0)) return std::nullopt;
  // This is the centre of the circle through the first, third and fifth places. With a = (1, 1, 0)
  // and b = (2, 0, 0), up is (0, 0, -2) and the way to the centre (8, 0, 0) / 8 = (1, 0, 0), so
  // the radius is 1.
  const VekMathVector toCentre = ((b * (a * a) - a * (b * b)) ^ up) / (2 * up.SquareNorm());
  const Circle circle{places[0] + toCentre, up * (1 / up.Norm()), toCentre.Norm()};
  // Three of the places lie on the circle by its making, so the second and the fourth decide.
  for (const VekMathPoint& x : places)
    if (std::abs((x - places[0]) * circle.normal) > most ||
        std::abs(x.DistanceTo(circle.centre) - circle.radius) > most)
      return std::nullopt;
  return circle;
}

// Turns the directions to a new axis of any length and keeps the first one as near to its old way
// as it can. That one must not be parallel to the new axis, or nothing is left to normalise.
void SetAxis(VekNurbsShape& shape, VekMathVector z) {
  z = z * (1 / z.Norm());
  VekMathVector x = shape.directions[0] - z * (shape.directions[0] * z);
  x = x * (1 / x.Norm());
  shape.directions[0] = x, shape.directions[1] = z ^ x, shape.directions[2] = z;
}

// Places on a surface where lines around its axis cross others beside that.
struct Grid {
  // Place j of line i has rank i * beside + j.
  size_t around, beside;  // how many there are along each
  std::vector<VekMathPoint> places;
};

// How far a place is off the shape, or a line on it, and how much of that each step of the shape would take away.
struct Equation {
  static constexpr int kMost = 7;
  // A positive value lies on the outer side. The steps stand in the order in which Fit sets them
  // up, and one that a shape lacks stays unused.
  double steps[kMost] = {}, off = 0;

  void Add(double factor, const Equation& other) {
    for (int i = 0; i < kMost; ++i) steps[i] += factor * other.steps[i];
    off += factor * other.off;
  }
};

// A place may lie anywhere on its line, so what all places of that have in common tells nothing.
template <class GetEquation, class GetShare>
void LeaveOutCommonPart(size_t count, const GetEquation& getEquation, const GetShare& getShare) {
  // Takes away what the equations have along the shares, by least squares. With equal shares that
  // is their mean: values 1, 2 and 3 become -1, 0 and 1. When all shares are 0, nothing changes.
  Equation common;
  double square = 0;
  for (size_t i = 0; i < count; ++i) common.Add(getShare(i), getEquation(i)), square += getShare(i) * getShare(i);
  for (size_t i = 0; i < count && square > 0; ++i) getEquation(i).Add(-getShare(i) / square, common);
}

// Moves a rough shape to where it is nearest to the places, and these lie on its lines. While it is a cone, its radius
// is that at the origin.
bool Fit(const Grid& grid, double resolution, VekNurbsShape& shape) {
  // Each round linearises the distances at the current shape, solves for the steps that make their
  // squares least and moves the shape by these. It gives up when the equations are singular, the
  // radius isn't above 0 or the steps don't become small in time.
  constexpr int kRounds = 8;
  constexpr double kStill = 1e-4, kAside = 0.1;  // in resolutions; how much a place counts that lies beside its line
  const bool isBall = shape.kind == VekNurbsShape::Ball, isRing = shape.kind == VekNurbsShape::Ring,
             isCone = shape.kind == VekNurbsShape::Cone, isRound = isBall || isRing;
  const size_t count = grid.places.size();
  std::vector<Equation> equations(3 * count);
  std::vector<double> widths(count), angles(grid.beside);
  // The unknowns are, in this order, the radius, two moves across the axis and two turns around x
  // and y. Then come the move along the axis and the major radius where the shape is round, or the
  // angle of a cone.
  const int n = isRing ? 7 : isBall || isCone ? 6 : 5;
  for (int round = 0; round < kRounds; ++round) {
    const auto& [x, y, z] = shape.directions;
    for (size_t i = 0; i < grid.around; ++i) {
      VekMathVector out;
      // The mean direction of all places on a line beside the axis stands for the half plane in
      // which they should lie.
      for (size_t j = 0; j < grid.beside; ++j) out += grid.places[i * grid.beside + j] - shape.origin;
      out -= z * (out * z), out = out * (1 / out.Norm());
      const VekMathVector side = z ^ out;
      for (size_t j = 0; j < grid.beside; ++j) {
        const size_t k = i * grid.beside + j;
        const VekMathVector way = grid.places[k] - shape.origin;
        const double away = way * out, along = way * z, center = isRound ? shape.majorRadius : 0;
        double sine = shape.sine, cosine = shape.cosine;  // of the profile
        // For a cone or cylinder this is the distance from a parallel to the ruling through the
        // origin. What the radius takes from it follows below.
        double off = away * cosine - along * sine;
        if (isRound) {
          // Here the profile is a circle, so its normal leads from its centre to the place, and
          // the sine and cosine follow from that.
          const double length = std::hypot(away - center, along);
          cosine = (away - center) / length, sine = -along / length, off = length;
        }
        widths[k] = away;
        // The normal of the shape, the way around the axis and the way along the profile. Each
        // place has one equation for each of these, and all those of one way stand together.
        const VekMathVector ways[] = {out * cosine - z * sine, side, out * sine + z * cosine};
        for (size_t d = 0; d < 3; ++d) {
          // Each step is the way that a unit change of one unknown moves the shape at this place,
          // measured along ways[d]. A turn around x moves it by x ^ way, for instance.
          Equation& equation = equations[d * count + k];
          equation = {};
          double* step = equation.steps;
          *step++ = d > 0 ? 0 : isCone ? cosine : 1;
          *step++ = ways[d] * x, *step++ = ways[d] * y, *step++ = ways[d] * (x ^ way), *step++ = ways[d] * (y ^ way);
          if (isRound) *step++ = ways[d] * z;
          if (isRing) *step = d == 0 ? cosine : 0;
          // This is the derivative of the distance by the angle of the cone, with the sign
          // changed, as a step tells what it takes away.
          if (isCone) *step = d == 0 ? (away - shape.radius) * sine + along * cosine : 0;
        }
        equations[k].off = off - shape.radius * (isCone ? cosine : 1);
        equations[count + k].off = way * side;
        if (isRound) {  // the angle follows that of the first place
          const double angle = std::atan2(along, away - center);
          if (i == 0) angles[j] = angle;
          // The remainder keeps the difference within half a turn. Otherwise places on both sides
          // of the jump from pi to -pi would seem a whole turn apart, and their mean would be
          // useless.
          equations[2 * count + k].off = shape.radius * std::remainder(angle - angles[j], Vek2PI);
        } else {
          equations[2 * count + k].off = away * sine + along * cosine;
        }
      }
      // Turning the half plane around the axis moves each place by its distance from the axis, so
      // these distances are the shares. The turn is no unknown of the fit.
      LeaveOutCommonPart(
          grid.beside, [&](size_t j) -> Equation& { return equations[count + i * grid.beside + j]; },
          [&](size_t j) { return widths[i * grid.beside + j]; });
    }
    // Where a line around the axis lies along the profile is free as well, so only its differences
    // from the mean count.
    for (size_t j = 0; j < grid.beside; ++j)
      LeaveOutCommonPart(
          grid.around, [&](size_t i) -> Equation& { return equations[2 * count + i * grid.beside + j]; },
          [](size_t) { return 1.; });
    double matrix[Equation::kMost * Equation::kMost] = {}, steps[Equation::kMost] = {};
    for (size_t e = 0; e < equations.size(); ++e) {
      // The distances from the shape stand first and count in full. The others mainly settle what
      // these leave open, such as the axis of a ball.
      const double weight = e < count ? 1 : kAside;
      const auto& [row, off] = equations[e];
      for (int i = 0; i < n; ++i) {
        steps[i] += weight * row[i] * off;
        // Only the lower half of the symmetric matrix is summed up. It is packed by n, not by
        // kMost, as the solver gets it with that size.
        for (int k = 0; k <= i; ++k) matrix[n * i + k] += weight * row[i] * row[k];
      }
    }
    for (int i = 0; i < n; ++i)
      for (int k = i + 1; k < n; ++k) matrix[n * i + k] = matrix[n * k + i];
    VekMathSmallLu lu;
    if (!lu.Factor(n, matrix)) return false;
    lu.Solve(steps, steps);
    if (!std::all_of(steps, steps + n, [](double step) { return std::isfinite(step); })) return false;
    shape.radius += steps[0];
    // The moves are told in the old directions. x, y and z refer to those of the shape itself, so
    // all that needs them comes before SetAxis.
    shape.origin += x * steps[1] + y * steps[2];
    if (isRound) shape.origin += z * steps[5];
    const VekMathVector turn = x * steps[3] + y * steps[4];
    // To first order this is the axis after both turns, and SetAxis makes its length 1 again.
    SetAxis(shape, z + (turn ^ z));
    if (isRing) shape.majorRadius += steps[6];
    if (isCone) {
      const double angle = std::atan2(shape.sine, shape.cosine) + steps[5];
      shape.sine = std::sin(angle), shape.cosine = std::cos(angle);
    }
    if (!(shape.radius > 0)) return false;
    // What is left is of second order.
    double size = 0, moved = 0;
    for (const VekMathPoint& place : {grid.places.front(), grid.places.back()})
      size = std::max(size, place.DistanceTo(shape.origin));
    // Angles count by how far they move the farther one of two outer places, so that all steps
    // compare as lengths.
    for (int i = 0; i < n; ++i)
      moved = std::max(moved, std::abs(steps[i]) * (i == 3 || i == 4 || (isCone && i == 5) ? size : 1));
    // The error left is about moved * moved / radius. With a radius of 100 and a resolution of
    // 0.001, a move of 0.003 is small enough, as it leaves about 1e-7.
    if (moved * moved <= kStill * resolution * shape.radius) return true;
  }
  return false;
}

// Two lines whose product a surface is: each place of the first one, on the unit circle around the axis, times the
// profile beside that. Of a plane, they run along both parameters, and it is their sum. Each is a spline of two
// coordinates, times the weight, and of that.
struct Lines {
  VekBSpline around, beside;
  double off = 0;  // no place of the surface lies farther from that of the lines
};

// How far the ends and middles of its arcs are from the origin.
double GetMeanRadius(const VekBSpline& line) {
  // Each arc has n + 1 rows of two coordinates and a weight, both coordinates times that weight,
  // so a place is divided by its own.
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

// What control points are off their products bounds how far places are.
Lines FindLines(const VekNurbsBiparData& data, const VekNurbsShape& shape) {
  // Fits the net by a product of two lines: one least squares step for each from a good start,
  // then the factors once more. The largest miss is kept in `off`.
  const Net net(data, shape.around);
  const size_t n = net.GetCount(0), m = net.GetCount(1);
  const auto& [x, y, z] = shape.directions;
  std::vector<std::array<double, 3>> heights(n * m);
  std::vector<double> away(m, 0), along(m, 0);
  std::vector<std::array<double, 2>> out(n);
  // `size` holds a square until the end, where its root is taken.
  double size = 0, unevenness = 0;
  const VekMathPoint corner = net.GetPoint(0, 0);
  for (size_t j = 0; j < m; ++j)
    for (size_t i = 0; i < n; ++i) {
      const VekMathPoint point = net.GetPoint(i, j);
      const VekMathVector way = point - shape.origin;
      auto& height = heights[j * n + i];
      height = {way * x, way * y, way * z};
      size = std::max(size, (point - corner).SquareNorm());
      // If the weights are a product too, the first line and the first column tell them all:
      // weights 1, 2 along one and 1, 3 along the other ask for 6 at the far corner.
      const double weight = net.GetWeight(i, 0) * net.GetWeight(0, j) / net.GetWeight(0, 0);
      unevenness = std::max(unevenness, std::abs(net.GetWeight(i, j) / weight - 1));
    }
  const bool isFlat = shape.kind == VekNurbsShape::Flat;
  if (isFlat) {
    for (size_t j = 0; j < m; ++j)
      for (size_t i = 0; i < n; ++i)
        out[i][0] += heights[j * n + i][0] / static_cast<double>(m),
            away[j] += heights[j * n + i][1] / static_cast<double>(n);
  } else {
    // From the line that is farthest from the axis. Then all others count by their distance.
    const auto getSquare = [&](size_t j) {
      // A line at a pole has hardly any length and would tell no directions, so the longest one
      // begins.
      double square = 0;
      for (size_t i = 0; i < n; ++i)
        square += heights[j * n + i][0] * heights[j * n + i][0] + heights[j * n + i][1] * heights[j * n + i][1];
      return square;
    };
    size_t widest = 0;
    double most = 0;
    for (size_t j = 0; j < m; ++j)
      if (const double square = getSquare(j); square > most) most = square, widest = j;
    for (size_t i = 0; i < n; ++i) out[i] = {heights[widest * n + i][0], heights[widest * n + i][1]};
    const auto measure = [&] {
      double square = 0;
      for (const auto& way : out) square += way[0] * way[0] + way[1] * way[1];
      for (size_t j = 0; j < m; ++j) {
        away[j] = 0;
        // This is the factor by which the common line comes nearest to line j.
        for (size_t i = 0; i < n; ++i)
          away[j] += (heights[j * n + i][0] * out[i][0] + heights[j * n + i][1] * out[i][1]) / square;
      }
    };
    measure();
    double square = 0;
    for (const double a : away) square += a * a;
    // Now the factors are held, and each place of the common line is the mean of all lines
    // weighted by them. Lines near the axis, where rounding weighs most, count little.
    for (size_t i = 0; i < n; ++i) {
      out[i] = {};
      for (size_t j = 0; j < m; ++j)
        for (const size_t c : {0, 1}) out[i][c] += away[j] * heights[j * n + i][c] / square;
    }
    measure();
    for (size_t j = 0; j < m; ++j)
      for (size_t i = 0; i < n; ++i) along[j] += heights[j * n + i][2] / static_cast<double>(n);
  }
  double square = 0;
  for (size_t j = 0; j < m; ++j)
    for (size_t i = 0; i < n; ++i) {
      const auto& height = heights[j * n + i];
      // The sum of two lines makes a plane, so there the first coordinate hangs on i alone and the
      // second on j alone.
      const double off[3] = {height[0] - (isFlat ? out[i][0] : out[i][0] * away[j]),
                             height[1] - (isFlat ? away[j] : out[i][1] * away[j]), height[2] - along[j]};
      square = std::max(square, off[0] * off[0] + off[1] * off[1] + off[2] * off[2]);
    }
  const auto make = [&](int k, size_t count, const auto& getPoint) {
    const VekKnotVector& knots = data.GetKnots(k + 1);
    VekBSpline line{knots.GetDegree(), 3, knots.GetFlatKnots(), {}};
    for (size_t i = 0; i < count; ++i) {
      // Poles are stored times their weight. The factor by which the product of both weights
      // differs from that of the surface is constant and cancels.
      const auto [a, b, weight] = getPoint(i);
      line.poles.insert(line.poles.end(), {a * weight, b * weight, weight});
    }
    return line;
  };
  Lines lines{make(shape.around, n,
                   [&](size_t i) {
                     return std::array{out[i][0], out[i][1], net.GetWeight(i, 0)};
                   }),
              {},
              std::sqrt(square) + 2 * unevenness * std::sqrt(size)};
  if (!isFlat) {
    // Scales the first line to a mean radius of 1 and gives the factor to the other, so that
    // `away` becomes a true distance from the axis. This must come before the second line is made
    // from it.
    const double unit = GetMeanRadius(lines.around);
    for (size_t i = 0; i < n; ++i) lines.around.poles[3 * i] /= unit, lines.around.poles[3 * i + 1] /= unit;
    for (double& x : away) x *= unit;
  }
  lines.beside = make(1 - shape.around, m, [&](size_t j) {
    return std::array{away[j], along[j], net.GetWeight(0, j)};
  });
  return lines;
}

// A bound of |f / g| for two polynomials of the same degree, the second one above 0. It is the sharper the more it is
// halved.
double GetMostOfQuotient(const double* f, const double* g, int degree, int halvings) {
  double most = 0;
  // The quotient is a mean of these ratios with positive shares, so it can't exceed the largest
  // one.
  for (int i = 0; i <= degree; ++i) most = std::max(most, std::abs(f[i]) / g[i]);
  constexpr double kSharp = 0.8;
  // The ratios at the ends are true values, so halving gains little once one of them is near the
  // bound. For f = 0, 1, 0 and g = 1, 1, 1 the bound is 1; each half gives 0.5, which an end
  // reaches.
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
      // Moves the centre to 0 while the place is still times its weight.
      b[0][i] = row[0] - centre * row[2], b[1][i] = row[1], b[2][i] = row[2];
    }
    for (const size_t c : {0, 1, 2}) VekBernstein::Product(b[c], n, b[c], n, squares[c]);
    // Over the squared weight this is the squared distance from the centre less the squared
    // radius, of twice the degree of the line.
    for (int i = 0; i <= 2 * n; ++i) squares[0][i] += squares[1][i] - radius * radius * squares[2][i];
    most = std::max(most, GetMostOfQuotient(squares[0], squares[2], 2 * n, kHalvings));
  }
  // A difference of squares divided by the sum of both lengths is the difference of the lengths.
  // With radius 5 and most 9, the distance is at least 4, and 9 / (5 + 4) gives 1.
  return most / (radius + std::sqrt(std::max(radius * radius - most, 0.)));
}

}  // namespace

// A rough shape, by lines in the middle of the surface. Null where there is none.
static std::optional<VekNurbsShape> Guess(const VekNurbsSurface& surface, double resolution) {
  const VekNurbsBiparData& data = surface.GetDefinition();
  // Of a surface of revolution the lines around the axis are alike; of a cylinder or a plane both
  // families are. This needs no evaluation, so it comes first.
  const bool isAlike[2] = {Net(data, 0).RunsAlike(resolution), Net(data, 1).RunsAlike(resolution)};
  if (!isAlike[0] && !isAlike[1]) return std::nullopt;
  double low[2], high[2];
  surface.GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const auto eval = [&](double u, double v) {
    return surface.EvalPoint(surface.CreateParam(std::lerp(low[0], high[0], u), std::lerp(low[1], high[1], v)));
  };
  constexpr double kMiddle = 0.47;  // not a pole
  std::optional<Circle> lines[2];
  for (const int k : {0, 1}) {
    std::array<VekMathPoint, 5> places;
    for (size_t i = 0; i < places.size(); ++i) {
      const double share = 0.1 + 0.2 * static_cast<double>(i);  // a closed line begins where it ends
      places[i] = k == 0 ? eval(share, kMiddle) : eval(kMiddle, share);
    }
    lines[k] = FindCircle(places, resolution);
    if (!lines[k]) return std::nullopt;
  }
  VekNurbsShape shape;
  auto& [x, y, z] = shape.directions;
  if (lines[0]->radius == 0 && lines[1]->radius == 0) {
    const VekMathVector &a = lines[0]->normal, &b = lines[1]->normal;
    constexpr double kLeastSine = 0.01;
    z = a ^ b;
    // Straight lines in both directions also lie on twisted surfaces, but there they don't run
    // alike. Sides that are nearly parallel give no normal.
    if (!isAlike[0] || !isAlike[1] || !(z.Norm() > kLeastSine)) return std::nullopt;
    return shape;
  }
  // If just one family runs alike, it leads around the axis. If both do, as on a cylinder, it is
  // the one that isn't straight.
  shape.around = !isAlike[0] || (isAlike[1] && lines[0]->radius == 0) ? 1 : 0;
  const Circle &parallel = *lines[shape.around], &profile = *lines[1 - shape.around];
  // Two circles whose families both run alike make a surface that is shifted, not turned.
  if (parallel.radius == 0 || (isAlike[0] && isAlike[1] && profile.radius > 0)) return std::nullopt;
  shape.origin = parallel.centre, shape.radius = parallel.radius;
  // The middle place lies on the circle around the axis, so this leads straight away from the
  // axis.
  x = eval(kMiddle, kMiddle) - parallel.centre;
  SetAxis(shape, parallel.normal);
  if (profile.radius > 0) {
    const VekMathVector way = profile.centre - parallel.centre;
    const double height = way * z, away = (way - z * height).Norm();
    constexpr double kBall = 0.5;  // no ring crosses itself
    shape.kind = away < kBall * profile.radius ? VekNurbsShape::Ball : VekNurbsShape::Ring;
    shape.origin += z * height, shape.radius = profile.radius;
    if (shape.kind == VekNurbsShape::Ring) shape.majorRadius = away;
  } else if (isAlike[0] && isAlike[1]) {
    shape.kind = VekNurbsShape::Cylinder;
  } else {
    shape.kind = VekNurbsShape::Cone;
    const double along = profile.normal * z, away = profile.normal * x;
    // The axis has to lead into the cone, where it widens. If the ruling nears the axis along z, z
    // is turned round.
    if (along * away < 0) SetAxis(shape, -z);
    shape.sine = std::abs(away), shape.cosine = std::abs(along);
  }
  return shape;
}

// Places on evenly spread lines tell the shape.
static bool Adjust(const VekNurbsSurface& surface, double resolution, VekNurbsShape& shape) {
  double low[2], high[2];
  surface.GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  if (shape.kind == VekNurbsShape::Flat) {
    const Net net(surface.GetDefinition(), 0);
    const size_t n = net.GetCount(0), m = net.GetCount(1);
    VekMathVector a, b, sum;
    const VekMathPoint corner = net.GetPoint(0, 0);
    // Sums over all lines even out the rounding of single control points.
    for (size_t i = 0; i < n; ++i) b += net.GetPoint(i, m - 1) - net.GetPoint(i, 0);
    for (size_t j = 0; j < m; ++j) a += net.GetPoint(n - 1, j) - net.GetPoint(0, j);
    for (size_t i = 0; i < n; ++i)
      for (size_t j = 0; j < m; ++j) sum += net.GetPoint(i, j) - corner;
    shape.origin = corner + sum * (1 / static_cast<double>(n * m));
    a = a * (1 / a.Norm()), b = b * (1 / b.Norm());
    auto& [x, y, z] = shape.directions;
    z = a ^ b, z = z * (1 / z.Norm());
    // Each of these stands across the other side and is scaled to give 1 along its own. With sides
    // 60 degrees apart both have length 1.155, and a product with them tells the height along one
    // side whatever the other is.
    x = b ^ z, y = z ^ a;
    x = x * (1 / (x * a)), y = y * (1 / (y * b));
    // Sides that are parallel or have no length end up here as infinite or undefined values.
    return std::isfinite(x.Norm() + y.Norm());
  }
  constexpr size_t kAround = 8, kBeside = 6;
  const bool isRuled = shape.kind == VekNurbsShape::Cylinder || shape.kind == VekNurbsShape::Cone;
  // Three places tell a straight ruling, while a circle as profile needs more.
  const size_t lines[] = {kAround, isRuled ? 2 : kBeside};
  Grid grid{lines[0] + 1, lines[1] + 1, {}};
  for (size_t i = 0; i <= lines[0]; ++i)
    for (size_t j = 0; j <= lines[1]; ++j) {
      double at[2];
      at[shape.around] = static_cast<double>(i) / static_cast<double>(lines[0]);
      at[1 - shape.around] = static_cast<double>(j) / static_cast<double>(lines[1]);
      grid.places.push_back(
          surface.EvalPoint(surface.CreateParam(std::lerp(low[0], high[0], at[0]), std::lerp(low[1], high[1], at[1]))));
    }
  if (!Fit(grid, resolution, shape)) return false;
  if (shape.kind == VekNurbsShape::Ring) return shape.majorRadius > shape.radius;
  if (shape.kind != VekNurbsShape::Cone) return true;
  if (!(shape.sine > 0)) return false;
  // Moves the origin back to the tip, where the radius is 0. With radius 3, sine 0.6 and cosine
  // 0.8 the tip lies 3 * 0.8 / 0.6 = 4 behind it.
  shape.origin += shape.directions[2] * (-shape.radius * shape.cosine / shape.sine), shape.radius = 0;
  return true;
}

// How far any place of the surface may be from the shape.
static double GetMostOff(const Lines& lines, const VekNurbsShape& shape) {
  if (shape.kind == VekNurbsShape::Flat) return lines.off;
  double widest = 0, off = 0;
  for (size_t i = 0; i < lines.beside.poles.size(); i += 3) {
    const double weight = lines.beside.poles[i + 2], away = lines.beside.poles[i] / weight,
                 along = lines.beside.poles[i + 1] / weight;
    widest = std::max(widest, away);
    // Control points enclose the line, so the one farthest from the straight profile bounds it.
    off = std::max(off, std::abs((away - shape.radius) * shape.cosine - along * shape.sine));
  }
  if (shape.kind == VekNurbsShape::Ball || shape.kind == VekNurbsShape::Ring)
    off = GetWayOffCircle(lines.beside, shape.majorRadius, shape.radius);
  // Adds up what the product misses, what the profile is off and what the line around is off its
  // unit circle, which grows with the distance from the axis.
  return lines.off + off + widest * GetWayOffCircle(lines.around, 0, 1);
}

std::shared_ptr<const VekNurbsShape> VekNurbsShape::Find(const VekSurface& basic, double resolution) {
  if (!basic.IsATypeOf(VekNurbsSurface::kType)) return nullptr;
  const auto& surface = static_cast<const VekNurbsSurface&>(basic);
  // GetWayOffCircle squares the lines, which doubles their degree.
  if (2 * std::max(surface.GetDegreeU(), surface.GetDegreeV()) > VekBernstein::kMaxDegree) return nullptr;
  std::optional<VekNurbsShape> shape = Guess(surface, resolution);
  if (!shape || !Adjust(surface, resolution, *shape)) return nullptr;
  Lines lines = FindLines(surface.GetDefinition(), *shape);
  if (!(GetMostOff(lines, *shape) <= kMostOff * resolution)) return nullptr;
  const bool isFlat = shape->kind == Flat, isRing = shape->kind == Ring;
  double widest = 0;
  // Both the bound above and this need the distance from the axis, so they come before that
  // coordinate is rewritten for the laws.
  for (size_t i = 0; i < lines.beside.poles.size(); i += 3)
    widest = std::max(widest, lines.beside.poles[i] / lines.beside.poles[i + 2]);
  if (shape->kind == Cylinder || shape->kind == Cone)  // the length along the rulings
    for (size_t i = 0; i < lines.beside.poles.size(); i += 3)
      lines.beside.poles[i] = lines.beside.poles[i] * shape->sine + lines.beside.poles[i + 1] * shape->cosine;
  else if (!isFlat)
    for (size_t i = 0; i < lines.beside.poles.size(); i += 3)
      lines.beside.poles[i] -= shape->majorRadius * lines.beside.poles[i + 2];
  const bool isRound = isRing || shape->kind == Ball;
  if (!shape->laws[shape->around].Follow(lines.around, isFlat ? VekParameterLaw::Height : VekParameterLaw::Turn,
                                         isFlat ? 1 : widest, resolution) ||
      !shape->laws[1 - shape->around].Follow(lines.beside,
                                             isRing    ? VekParameterLaw::Turn
                                             : isRound ? VekParameterLaw::Angle
                                                       : VekParameterLaw::Height,
                                             isRound ? shape->radius : 1, resolution))
    return nullptr;
  return std::make_shared<const VekNurbsShape>(*shape);
}
