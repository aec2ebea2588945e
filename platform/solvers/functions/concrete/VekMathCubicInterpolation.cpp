/*
 * Builds a piecewise cubic through given points. The points are first put in rising order and
 * thinned, then a spline supplies slopes at the knots. If the data run in one direction but a
 * spline piece does not, all slopes are replaced by monotone ones. Each pair of neighbouring knots
 * then gives one cubic, and the piecewise function takes them over. Fewer than three knots give a
 * line or constant.
 */
#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "VekMathCubicX.h"
#include "VekMathFunctionX.h"
#include "VekMathHermite.h"
#include "VekMathPiecewiseXDel.h"
#include "VekTolerance.h"

namespace {

// The slopes at the knots of the spline whose first two and last two pieces are one cubic each. n >= 3 knots; three
// give a parabola.
std::vector<double> SplineSlopes(const std::vector<double>& x, const std::vector<double>& y) {
  const int n = static_cast<int>(x.size());
  std::vector<double> h(n - 1), chord(n - 1), second(n), slopes(n);
  // Knots must rise strictly, since each gap is a divisor.
  for (int i = 0; i + 1 < n; ++i) h[i] = x[i + 1] - x[i], chord[i] = (y[i + 1] - y[i]) / h[i];
  if (n == 3) {
    // One second derivative serves the whole parabola. Points (0, 0), (1, 1), (2, 4) have chords 1
    // and 3, so it is 2, and the slopes become 0, 2 and 4.
    second[0] = second[1] = second[2] = 2.0 * (chord[1] - chord[0]) / (h[0] + h[1]);
  } else {
    // Tridiagonal in the second derivatives at the inner knots; those at the ends follow from their neighbours.
    std::vector<double> diagonal(n), upper(n), right(n);
    // An equal third derivative on both sides of knot 1 gives second[0] = (1 + r0) second[1] - r0
    // second[2]; r1 does the same at the far end.
    const double r0 = h[0] / h[1], r1 = h[n - 2] / h[n - 3];
    for (int i = 1; i + 1 < n; ++i) {
      double lower = h[i - 1];
      diagonal[i] = 2.0 * (h[i - 1] + h[i]), upper[i] = h[i], right[i] = 6.0 * (chord[i] - chord[i - 1]);
      // Puts that relation into the first row, so the unknown at the end knot disappears.
      if (i == 1) diagonal[i] += h[0] * (1.0 + r0), upper[i] -= h[0] * r0;
      if (i == n - 2) diagonal[i] += h[n - 2] * (1.0 + r1), lower -= h[n - 2] * r1;
      // Forward elimination; it uses the row above in its already reduced state, so rows must go
      // upward in i.
      if (i > 1) {
        const double factor = lower / diagonal[i - 1];
        diagonal[i] -= factor * upper[i - 1], right[i] -= factor * right[i - 1];
      }
    }
    // Back substitution from the last inner knot, which has no unknown to its right.
    for (int i = n - 2; i > 0; --i) second[i] = (right[i] - (i + 2 < n ? upper[i] * second[i + 1] : 0.0)) / diagonal[i];
    second[0] = (1.0 + r0) * second[1] - r0 * second[2];
    second[n - 1] = (1.0 + r1) * second[n - 2] - r1 * second[n - 3];
  }
  for (int i = 0; i + 1 < n; ++i) slopes[i] = chord[i] - h[i] * (2.0 * second[i] + second[i + 1]) / 6.0;
  slopes[n - 1] = chord[n - 2] + h[n - 2] * (second[n - 2] + 2.0 * second[n - 1]) / 6.0;
  return slopes;
}

// Whether the cubic with these end slopes, over a piece with this chord, has one direction throughout.
bool IsMonotone(double d0, double d1, double chord) {
  if (d0 * chord < 0.0 || d1 * chord < 0.0) return false;
  // Over a flat piece, any slope other than 0 at an end would leave the level and return.
  if (chord == 0.0) return d0 == 0.0 && d1 == 0.0;
  const double a = d0 / chord, b = d1 / chord;
  // The slope is a parabola in between; its least value counts where its vertex lies inside.
  const double curve = 3.0 * (a + b - 2.0), vertex = (2.0 * a + b - 3.0) / curve;
  // Written with negations so that a curve of 0, which makes the vertex infinite or not a number,
  // also ends here. The least slope is then at an end, and both ends have passed.
  if (!(curve > 0.0) || !(vertex > 0.0 && vertex < 1.0)) return true;
  // With a = b = 4, curve is 18 and the vertex 0.5, so the least slope is 4 - 4.5 = -0.5 and the
  // piece turns back. With a = b = 3 it is exactly 0, which still passes.
  return a - curve * vertex * vertex >= 0.0;
}

// Slopes that keep the direction of the data: weighted harmonic means, 0 at a flat piece.
std::vector<double> MonotoneSlopes(const std::vector<double>& x, const std::vector<double>& y) {
  const int n = static_cast<int>(x.size());
  std::vector<double> h(n - 1), chord(n - 1), slopes(n);
  for (int i = 0; i + 1 < n; ++i) h[i] = x[i + 1] - x[i], chord[i] = (y[i + 1] - y[i]) / h[i];
  // Where the chords change sign or one is flat, the slope keeps its initial 0. Otherwise, for
  // equal gaps and chords 1 and 3, it is 6 / (3 + 1) = 1.5, nearer the smaller chord.
  for (int i = 1; i + 1 < n; ++i)
    if (chord[i - 1] * chord[i] > 0.0) {
      const double a = 2.0 * h[i] + h[i - 1], b = h[i] + 2.0 * h[i - 1];
      slopes[i] = (a + b) / (a / chord[i - 1] + b / chord[i]);
    }
  const auto end = [](double h0, double h1, double c0, double c1) {
    const double d = ((2.0 * h0 + h1) * c0 - h0 * c1) / (h0 + h1);
    // A three-point estimate against the direction of the end chord becomes 0, and one steeper
    // than three times that chord is cut back to it.
    return d * c0 <= 0.0 ? 0.0 : std::fabs(d) > 3.0 * std::fabs(c0) ? 3.0 * c0 : d;
  };
  slopes[0] = end(h[0], h[1], chord[0], chord[1]);
  // The far end is treated as a mirror image, so its last gap and chord come first.
  slopes[n - 1] = end(h[n - 2], h[n - 3], chord[n - 2], chord[n - 3]);
  return slopes;
}

}  // namespace

VekMathFunctionX* VekMathFunctionX::CreateCubicInterpolation(int n, const double* x, const double* y,
                                                             const VekTolerance& tolerance) {
  std::vector<double> knots, values;
  const bool isReversed = n > 1 && x[0] > x[n - 1];
  // The smallest gap kept: the tolerance, but at most a millionth of the span, so that short data
  // are not thinned away.
  const double apart = n > 1 ? std::min(tolerance.Epsg(), 1e-6 * std::fabs(x[n - 1] - x[0])) : 0.0;
  for (int i = 0; i < n; ++i) {
    const int k = isReversed ? n - 1 - i : i;
    // Of points too close together, or out of order, the earlier one in reading direction stays
    // and the later one is dropped with its value.
    if (!knots.empty() && !(x[k] - knots.back() > apart)) continue;
    knots.push_back(x[k]), values.push_back(y[k]);
  }
  if (knots.size() < 3) {
    // No points give the constant 0, one point gives its own value, and two give the line through
    // them measured from the first knot.
    double c[2] = {values.empty() ? 0.0 : values[0], 0.0};
    if (knots.size() == 2) c[1] = (values[1] - values[0]) / (knots[1] - knots[0]);
    return new VekMathPolynomX(1, c, knots.empty() ? 0.0 : knots[0]);
  }
  std::vector<double> slopes = SplineSlopes(knots, values);
  const int pieces = static_cast<int>(knots.size()) - 1;
  const bool rises = std::is_sorted(values.begin(), values.end());
  const bool falls = std::is_sorted(values.rbegin(), values.rend());
  // Data that both rise and fall keep the spline, overshoot included. For the rest, one failing
  // piece replaces the slopes at all knots, in general at the cost of a continuous second
  // derivative.
  if (rises || falls)
    for (int i = 0; i < pieces; ++i)
      if (!IsMonotone(slopes[i], slopes[i + 1], (values[i + 1] - values[i]) / (knots[i + 1] - knots[i]))) {
        slopes = MonotoneSlopes(knots, values);
        break;
      }
  std::vector<std::unique_ptr<VekMathCubicX>> cubics;
  std::vector<const VekMathFunctionX*> parts;
  for (int i = 0; i < pieces; ++i) {
    double c[4];
    // The cubic is measured from the left knot of its piece, so only the length of the piece
    // enters.
    VekMathPointsToCubic(values[i], slopes[i], values[i + 1], slopes[i + 1], knots[i + 1] - knots[i], c);
    cubics.push_back(std::make_unique<VekMathCubicX>(c));
    parts.push_back(cubics.back().get());
  }
  auto* result = new VekMathPiecewiseXDel(pieces, knots.data(), parts.data());
  // The pointers are let go only after the result exists; until then the cubics would be deleted
  // if construction failed.
  for (auto& cubic : cubics) cubic.release();
  return result;
}
