#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekMathInterval.h"

// Searches over one arc of a curve of N coordinates, in space or in a parameter plane. `eval(t, orders, rows)` gives
// rows of N numbers in the fixed places of their orders, `image(low, high, orders, images)` enclosures in the same
// places.

// A box of the stretch, at most about 1 % larger than it: the hull of points, widened by the sag of the chords between
// them. Where the second derivative has no good bound, the image of the piece itself is used.
template <int N, class Eval, class Image>
void VekEncloseArc(double low, double high, const Eval& eval, const Image& image, double* lows, double* highs) {
  constexpr double kExcess = 0.004;
  constexpr int kMostPieces = 256;
  for (int pieces = 4;; pieces *= 2) {
    double excess = 0, size = 0, least[N], most[N], before[4 * N], after[4 * N];
    std::fill(lows, lows + N, HUGE_VAL), std::fill(highs, highs + N, -HUGE_VAL);
    std::fill(least, least + N, HUGE_VAL), std::fill(most, most + N, -HUGE_VAL);
    const double h = (high - low) / pieces;
    eval(low, 1, before);
    for (int i = 0; i < pieces; ++i, std::copy(after, after + N, before)) {
      const double start = low + i * h, end = i + 1 == pieces ? high : start + h;
      eval(end, 1, after);
      VekMathInterval images[3 * N];
      image(start, end, 5, images);
      for (int c = 0; c < N; ++c) {
        const VekMathInterval& bend = images[2 * N + c];
        const double sag =
            0.125 * (end - start) * (end - start) * std::max(std::fabs(bend.GetMin()), std::fabs(bend.GetMax()));
        const double noise = 1e-15 * (std::fabs(before[c]) + std::fabs(after[c]));
        lows[c] = std::min(lows[c], std::max(std::min(before[c], after[c]) - sag - noise, images[c].GetMin()));
        highs[c] = std::max(highs[c], std::min(std::max(before[c], after[c]) + sag + noise, images[c].GetMax()));
        least[c] = std::min({least[c], before[c], after[c]});
        most[c] = std::max({most[c], before[c], after[c]});
      }
    }
    for (int c = 0; c < N; ++c) {
      size = std::max(size, most[c] - least[c]);
      excess = std::max({excess, least[c] - lows[c], highs[c] - most[c]});
    }
    if (excess <= kExcess * size || pieces >= kMostPieces) return;
    // Each doubling gains a factor 4: so the number of pieces that is enough follows at once.
    if (size > 0)
      while (pieces < kMostPieces / 2 && excess > 4 * kExcess * size) pieces *= 2, excess /= 4;
  }
}

// The only root of a function that changes its sign between two places: Newton steps that stay between them.
// `eval(t, f, df)` gives value and derivative.
template <class Eval>
double VekSolveInBracket(double low, double high, bool isNegativeAtLow, const Eval& eval) {
  constexpr int kMostSteps = 80;
  constexpr double kRounding = 2e-16, kNear = 1e-9;  // of the way between the places
  double t = 0.5 * (low + high), before = HUGE_VAL;
  const double width = high - low;
  for (int i = 0; i < kMostSteps; ++i) {
    double f, df;
    eval(t, f, df);
    if (f == 0) break;
    ((f < 0) == isNegativeAtLow ? low : high) = t;
    const double newton = df != 0 && (df > 0) == isNegativeAtLow ? f / df : HUGE_VAL;
    // Far from the origin the value is rounding before the place is exact: then steps no longer shrink, and lead
    // anywhere.
    if (std::fabs(newton) <= kNear * width && std::fabs(newton) > 0.5 * before) break;
    before = std::fabs(newton);
    if (before <= kRounding * std::max(std::fabs(t), width)) break;
    double next = t - newton;
    if (!(next > low && next < high)) next = 0.5 * (low + high), before = HUGE_VAL;
    const double step = std::fabs(next - t);
    t = next;
    if (step <= kRounding * std::max(std::fabs(t), width)) break;
  }
  return t;
}

// Calls found(t, distance) for every foot of a point on the stretch: each place where the distance is least among its
// neighbours, ends included, and lies within reach. Stretches out of reach are dropped, the others halved until the
// squared distance is convex over them; then its one minimum is found by Newton steps inside a bracket.
template <int N, class Eval, class Image, class Found>
void VekFindFeet(const double* point, double low, double high, double reach, const Eval& eval, const Image& image,
                 const Found& found) {
  constexpr int kDepth = 50;       // below, halves are rounding; one arc may have thousands of turns
  constexpr double kPoint = 1e-6;  // a stretch this small beside the reach is a point
  int left = 4096;                 // stretches that may still be halved: a curve may keep its distance for long
  struct Stretch {
    double low, high;
    int depth;
  } stack[kDepth + 2] = {{low, high, 0}};
  for (int top = 0; top >= 0;) {
    const Stretch piece = stack[top--];
    VekMathInterval images[3 * N];
    image(piece.low, piece.high, 7, images);
    double apart = 0, extent = 0;
    VekMathInterval convexity(0, 0);
    for (int c = 0; c < N; ++c) {
      const double d = std::max({0.0, images[c].GetMin() - point[c], point[c] - images[c].GetMax()});
      apart += d * d;
      extent = std::max(extent, images[c].Length());
      convexity = convexity + square(images[N + c]) + (images[c] - point[c]) * images[2 * N + c];
    }
    if (apart > reach * reach) continue;
    const double middle = 0.5 * (piece.low + piece.high);
    if (!(convexity.GetMin() > 0) && piece.depth < kDepth && middle > piece.low && middle < piece.high &&
        extent > kPoint * reach && left-- > 0) {
      stack[++top] = {middle, piece.high, piece.depth + 1};  // the low half comes first
      stack[++top] = {piece.low, middle, piece.depth + 1};
      continue;
    }
    double a = piece.low, b = piece.high, t = middle, rows[4 * N], convex;
    const auto slope = [&](double x) {  // half the derivative of the squared distance
      eval(x, 7, rows);
      double f = 0;
      convex = 0;
      for (int c = 0; c < N; ++c) {
        f += (rows[c] - point[c]) * rows[N + c];
        convex += rows[N + c] * rows[N + c] + (rows[c] - point[c]) * rows[2 * N + c];
      }
      return f;
    };
    // An end of the piece is a foot at an end of the stretch only: elsewhere the least distance lies in the next piece.
    if (const double f = slope(a); f >= 0) {
      if (f > 0 && a != low) continue;
      t = a;
    } else if (const double g = slope(b); g <= 0) {
      if (g < 0 && b != high) continue;
      t = b;
    } else {
      t = VekSolveInBracket(a, b, true, [&](double x, double& f, double& df) { f = slope(x), df = convex; });
    }
    eval(t, 1, rows);
    double distance = 0;
    for (int c = 0; c < N; ++c) distance += (rows[c] - point[c]) * (rows[c] - point[c]);
    distance = std::sqrt(distance);
    if (distance <= reach) found(t, distance);
  }
}

// The best foot over all arcs: the nearest and, of equally near ones, that with the smallest parameter.
class VekCurveFoot {
 public:
  // `length` of the parameter range searched; feet closer than `tie` in their distance are equally near.
  VekCurveFoot(double length, double tie) : neighbourhood_(1e-3 * length), tie_(tie) {}
  void Take(double t, int onArc, double value, double d) {
    // The end of an arc beside a foot on the next one is the same place: there only the distance counts.
    const bool isSamePlace = std::fabs(value - global) <= neighbourhood_;
    if (isSamePlace ? d < distance : d < distance - tie_ || (d <= distance + tie_ && value < global))
      distance = d, local = t, global = value, arc = onArc;
  }
  double distance = HUGE_VAL, local = 0, global = HUGE_VAL;
  int arc = 1;

 private:
  double neighbourhood_, tie_;
};

// Appends every place of [low, high] where a function with value and derivative `eval(t, f, df)` and enclosures
// `image(low, high, f, df)` changes its sign or touches 0, in increasing order. Stretches on which it stays within
// `zero` of 0 have none.
template <class Eval, class Image>
void VekFindCrossings(double low, double high, double zero, const Eval& eval, const Image& image,
                      std::vector<double>& roots) {
  constexpr int kDepth = 30;
  constexpr int kOfARoot = 64;
  int left = 4096;  // stretches that may still be halved; each root found adds some
  struct Stretch {
    double low, high;
    int depth;
  } stack[kDepth + 2] = {{low, high, 0}};
  const double same = 1e-10 * (high - low);
  const auto add = [&](double t) {
    if (roots.empty() || t > roots.back() + same) roots.push_back(t);
  };
  for (int top = 0; top >= 0;) {
    const Stretch piece = stack[top--];
    VekMathInterval value, slope;
    image(piece.low, piece.high, value, slope);
    if (!value.Contains(0) || std::max(-value.GetMin(), value.GetMax()) <= zero) continue;
    const double middle = 0.5 * (piece.low + piece.high);
    if (slope.Contains(0)) {
      if (piece.depth < kDepth && middle > piece.low && middle < piece.high && left-- > 0) {
        stack[++top] = {middle, piece.high, piece.depth + 1};
        stack[++top] = {piece.low, middle, piece.depth + 1};
      } else {
        add(middle);  // a touch
      }
      continue;
    }
    double a = piece.low, b = piece.high, f, df;
    eval(a, f, df);
    const double atLow = f;
    eval(b, f, df);
    if (atLow == 0 || f == 0) {
      add(atLow == 0 ? a : b);
      continue;
    }
    if ((atLow < 0) == (f < 0)) continue;
    left += kOfARoot;
    add(VekSolveInBracket(a, b, atLow < 0, eval));
  }
}
