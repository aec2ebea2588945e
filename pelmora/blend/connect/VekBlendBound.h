#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <map>
#include <numeric>
#include <vector>

#include "VekBlendConditions.h"
#include "VekPlaceCell.h"

// A function of one unknown over a cell, where that runs from -1 to 1: a line, and how far the function leaves it.
struct VekBentLine {
  double value = 0, gain = 0, rest = 0;
};
// Where a size along a spine changes its formula, by the spine's unknown, and what is known of it in cells.
struct VekSizeInCells {
  std::vector<double> breaks;                          // in order
  std::map<std::array<double, 2>, VekBentLine> known;  // by the ends of the cell
};

// In cells no second place is hidden where a rest is a smaller part of the gains than kVekSure. The slope of a parabola
// changes by kVekBends times its rest.
constexpr double kVekSure = 0.15, kVekBends = 4;

// A number in a formula that is known for a whole cell of its N unknowns: a linear function of these, which run from -1
// to 1 there, up to a rest. So a formula reports what its conditions may be in the cell.
template <int N>
struct VekBlendBound {
  double value = 0, gains[N] = {}, rest = 0;
  const VekPlaceCell* cell = nullptr;  // of an unknown: where its side is
  VekSizeInCells* size = nullptr;      // of a place on a spine: the size along it, when it has several formulas
  VekBlendBound() = default;
  VekBlendBound(double v) : value(v) {}

  // What it may differ from the value by.
  double GetReach() const {
    double sum = rest;
#pragma GCC unroll 4
    for (const double gain : gains) sum += std::fabs(gain);
    return sum;
  }
  // It is never larger than this, whatever is known of it.
  void KeepWithin(double most) {
    if (!(rest <= most)) *this = VekBlendBound(), rest = most;
  }
  friend VekBlendBound operator+(const VekBlendBound& a, const VekBlendBound& b) { return a.Add(b, 1); }
  friend VekBlendBound operator-(const VekBlendBound& a, const VekBlendBound& b) { return a.Add(b, -1); }
  // Squares of unknowns lie between 0 and 1: half of their part belongs to the value.
  friend VekBlendBound operator*(const VekBlendBound& a, const VekBlendBound& b) {
    VekBlendBound r(a.value * b.value);
    double squares = 0, own = 0, other = 0;
#pragma GCC unroll 4
    for (int k = 0; k < N; ++k) {
      r.gains[k] = a.value * b.gains[k] + b.value * a.gains[k];
      const double half = 0.5 * a.gains[k] * b.gains[k];
      r.value += half, squares += std::fabs(half), own += std::fabs(a.gains[k]), other += std::fabs(b.gains[k]);
    }
    r.rest =
        own * other - squares + (std::fabs(a.value) + own) * b.rest + (std::fabs(b.value) + other + b.rest) * a.rest;
    return r;
  }
  friend VekBlendBound operator/(const VekBlendBound& a, const VekBlendBound& b) {
    const double reach = b.GetReach(), least = std::fabs(b.value) - reach, inverse = 1 / b.value;
    if (!(least > 0)) return Unknown();
    return a * b.Bend(inverse, -inverse * inverse, 1 / least - std::fabs(inverse) - reach * inverse * inverse,
                      b.value > 0 ? 1 : -1);
  }
  friend VekBlendBound VekSqrt(const VekBlendBound& x) {
    const double reach = x.GetReach(), root = std::sqrt(x.value);
    if (!(x.value > reach)) {  // half way from 0 to the largest root
      VekBlendBound r(0.5 * std::sqrt(std::max(0., x.value + reach)));
      r.rest = r.value;
      return r;
    }
    return x.Bend(root, 0.5 / root, root - reach * 0.5 / root - std::sqrt(x.value - reach), -1);
  }
  // Not a number where both signs are possible: then nothing is known of what depends on it.
  friend double VekSign(const VekBlendBound& x) {
    return std::fabs(x.value) > x.GetReach() ? VekSign(x.value) : std::numeric_limits<double>::quiet_NaN();
  }

 private:
  static VekBlendBound Unknown() {
    VekBlendBound r;
    r.rest = std::numeric_limits<double>::infinity();
    return r;
  }
  VekBlendBound Add(const VekBlendBound& b, double sign) const {
    VekBlendBound r(value + sign * b.value);
#pragma GCC unroll 4
    for (int k = 0; k < N; ++k) r.gains[k] = gains[k] + sign * b.gains[k];
    r.rest = rest + b.rest;
    return r;
  }
  // A function of it from its value and slope there, which leaves its tangent by up to `most`, to one side.
  VekBlendBound Bend(double f, double slope, double most, double side) const {
    const double half = 0.5 * std::fabs(most);
    VekBlendBound r(f + side * half);
#pragma GCC unroll 4
    for (int k = 0; k < N; ++k) r.gains[k] = slope * gains[k];
    r.rest = std::fabs(slope) * rest + half;
    return r;
  }
};

// What a cell knows of its places. The unknowns are those of its side.
template <int N>
VekTriple<VekBlendBound<N>> VekReadCell(const VekPlaceCell::Coordinate* from, const VekBlendBound<N>* unknowns,
                                        int count) {
  VekTriple<VekBlendBound<N>> triple;
#pragma GCC unroll 4
  for (int i = 0; i < 3; ++i) {
    VekBlendBound<N>& x = triple.x[i];
    x.value = from[i].value, x.rest = from[i].rest;
#pragma GCC unroll 4
    for (int c = 0; c < count; ++c)
#pragma GCC unroll 4
      for (int k = 0; k < N; ++k) x.gains[k] += from[i].gains[c] * unknowns[c].gains[k];
  }
  return triple;
}
template <int N>
VekPlace<VekBlendBound<N>> VekPlaceOnSurface(const VekBlendSide&, const VekBlendBound<N>* uv) {
  const VekPlaceCell& cell = *uv->cell;
  return {VekReadCell(cell.point, uv, 2), VekReadCell(cell.normal, uv, 2), {}};
}
template <int N>
VekPlace<VekBlendBound<N>> VekPlaceOnCurve(const VekBlendSide&, const VekBlendBound<N>& t) {
  const VekPlaceCell& cell = *t.cell;
  return {VekReadCell(cell.point, &t, 1), VekReadCell(cell.normal, &t, 1), VekReadCell(cell.along, &t, 1)};
}

// A condition that is met unless x is below this in the whole cell.
template <int N>
VekBlendBound<N> VekReachesUp(const VekBlendBound<N>& x, const VekBlendBound<N>& least) {
  const bool isBelow = x.value + x.GetReach() < least.value - least.GetReach();
  return isBelow ? std::numeric_limits<double>::infinity() : 0;
}
// From the line between the ends of the cell. A function may leave that in each of its formulas.
template <class Function>
VekBentLine VekBendLine(double low, double high, const std::vector<double>& breaks, const Function& function) {
  constexpr int kSteps = 4;        // in each formula
  constexpr double kUnseen = 1.2;  // these places show nearly all of what is not linear
  const double start = std::lerp(low, high, kVekInside), end = std::lerp(low, high, 1 - kVekInside);
  const double values[2] = {function(start), function(end)};
  double least = 0, most = 0;
  auto next = std::upper_bound(breaks.begin(), breaks.end(), start);
  for (double from = start; from < end;) {
    const double to = next != breaks.end() ? std::min(*next++, end) : end;
    for (int k = 1; k <= kSteps; ++k) {
      const double t = std::lerp(from, to, double(k) / kSteps),
                   stray = function(t) - std::lerp(values[0], values[1], (t - start) / (end - start));
      least = std::min(least, stray), most = std::max(most, stray);
    }
    from = to;
  }
  return {std::midpoint(values[0], values[1]) + 0.5 * (least + most),
          0.5 * (values[1] - values[0]) / (1 - 2 * kVekInside), kUnseen * 0.5 * (most - least)};
}
template <int N>
VekBlendBound<N> VekFollowLine(const VekBlendBound<N>& t, const VekBentLine& line) {
  VekBlendBound<N> r(line.value);
  for (int k = 0; k < N; ++k) r.gains[k] = line.gain * t.gains[k];
  r.rest = line.rest;
  return r;
}
template <int N>
VekBlendBound<N> VekGetParam(const VekBlendBound<N>& t) {
  return t * VekBlendBound<N>(0.5 * (t.cell->high[0] - t.cell->low[0])) +
         VekBlendBound<N>(std::midpoint(t.cell->low[0], t.cell->high[0]));
}
template <int N>
VekBlendBound<N> VekEvalLaw(const VekMathFunctionX& law, const VekBlendSide& spine, const VekBlendBound<N>& t) {
  const double low = t.cell->low[0], high = t.cell->high[0];
  const auto eval = [&](double at) { return law.Eval(spine.GetOwnParam(at)); };
  if (!t.size) return VekFollowLine(t, VekBendLine(low, high, {}, eval));
  const auto [known, isNew] = t.size->known.try_emplace({low, high});
  if (isNew) known->second = VekBendLine(low, high, t.size->breaks, eval);
  return VekFollowLine(t, known->second);
}
