/*
 * Fits a cubic to two end points and their tangents, then answers questions about it by its
 * parameter, which runs from 0 to the arc's length. The fit stores the power coefficients that the
 * other methods read, so it has to come first. Searches for a nearest place or for a crossed bound
 * start from a few fixed places and refine from there.
 */
#include <algorithm>
#include <cmath>

#include "VekMathMarch.h"

void VekMathArc::SetHermite(int dimension, const double* x0, const double* t0, const double* x1, const double* t1,
                            double arcLength) {
  n = dimension;
  length = arcLength;
  // The coefficients follow from meeting both points and both derivatives, so the length must not
  // be zero. With x0 = 0, x1 = 2, length 2 and both tangents 1, the chord is 1 and c[2] and c[3]
  // vanish: a straight line.
  for (int k = 0; k < n; ++k) {
    const double chord = (x1[k] - x0[k]) / length;
    c[0][k] = x0[k];
    c[1][k] = t0[k];
    c[2][k] = (3 * chord - 2 * t0[k] - t1[k]) / length;
    c[3][k] = (t0[k] + t1[k] - 2 * chord) / (length * length);
  }
}

void VekMathArc::Point(double s, double* x) const {
  for (int k = 0; k < n; ++k) x[k] = Coordinate(k, s);
}

void VekMathArc::Tangent(double s, double* t) const {
  for (int k = 0; k < n; ++k) t[k] = c[1][k] + s * (2 * c[2][k] + s * 3 * c[3][k]);
  const double size = VekMathNorm(n, t);
  // Where the derivative vanishes there is no direction to scale, and the start tangent is given
  // as it was set.
  for (int k = 0; k < n; ++k) t[k] = size > 0 ? t[k] / size : c[1][k];
}

double VekMathArc::Nearest(const double* x) const {
  constexpr int samples = 4;  // steps turn little: one lowest place of the distance, or an end
  double best = 0, least = -1;
  for (int i = 0; i <= samples; ++i) {
    const double s = i * length / samples;
    double square = 0;
    for (int k = 0; k < n; ++k) square += (Coordinate(k, s) - x[k]) * (Coordinate(k, s) - x[k]);
    if (least < 0 || square < least) least = square, best = s;
  }
  // Newton's steps on half the squared distance, from the best sample. Without a positive second
  // derivative a step could lead to a farthest place, so the sample or last step stands.
  for (int i = 0; i < 8; ++i) {
    double slope = 0, bend = 0;
    for (int k = 0; k < n; ++k) {
      const double d = Coordinate(k, best) - x[k], d1 = c[1][k] + best * (2 * c[2][k] + best * 3 * c[3][k]);
      slope += d * d1;
      bend += d1 * d1 + d * (2 * c[2][k] + 6 * best * c[3][k]);
    }
    if (!(bend > 0)) break;
    const double next = std::clamp(best - slope / bend, 0.0, length);
    const bool arrived = std::fabs(next - best) <= 1e-14 * length;
    best = next;
    if (arrived) break;
  }
  return best;
}

// The coordinate stays between the corners of its control polygon.
void VekMathArc::Surround(int k, double& low, double& high) const {
  const double third = length / 3, b0 = c[0][k], b1 = b0 + third * c[1][k],
               b2 = b1 + third * (c[1][k] + length * c[2][k]), b3 = Coordinate(k, length);
  low = std::min(std::min(b0, b1), std::min(b2, b3)), high = std::max(std::max(b0, b1), std::max(b2, b3));
}

double VekMathArc::Leaves(int k, double bound, int side, double tolerance) const {
  double low, high;
  Surround(k, low, high);
  if (side > 0 ? high <= bound + tolerance : low >= bound - tolerance) return -1;
  const auto beyond = [&](double s) { return side * (Coordinate(k, s) - bound); };
  // Between the places where the coordinate turns it runs one way.
  double stops[4] = {0, length, length, length};
  int count = 1;
  const double a = 3 * c[3][k], b = c[2][k], d = b * b - a * c[1][k];
  if (d > 0) {
    // Adding b and the root with equal signs avoids cancellation; the second root then comes from
    // the product of both.
    const double q = -(b + (b >= 0 ? 1 : -1) * std::sqrt(d));
    double turns[2] = {a != 0 ? q / a : -1, q != 0 ? c[1][k] / q : -1};
    if (turns[0] > turns[1]) std::swap(turns[0], turns[1]);
    for (const double s : turns)
      if (s > 0 && s < length) stops[count++] = s;
  }
  stops[count] = length;
  for (int i = 1; i <= count; ++i) {
    if (!(beyond(stops[i]) > tolerance)) continue;
    double low = stops[i - 1], high = stops[i];
    // The piece already starts on the bound or within the tolerance beyond it, so there is no sign
    // change to search.
    if (!(beyond(low) < 0)) return low;
    for (int halving = 0; halving < 60 && high - low > 1e-16 * length; ++halving) {
      // The chord's zero, kept off the ends, or the middle.
      const double gLow = beyond(low), gHigh = beyond(high), width = high - low;
      // Low stays before the bound and high on or beyond it, so the divisor is positive. Chords
      // alone may move just one end slowly; each third step halves.
      double s = halving % 3 == 2 ? 0.5 * (low + high) : low - gLow * width / (gHigh - gLow);
      s = std::clamp(s, low + 1e-3 * width, high - 1e-3 * width);
      (beyond(s) < 0 ? low : high) = s;
    }
    return 0.5 * (low + high);
  }
  return -1;
}
