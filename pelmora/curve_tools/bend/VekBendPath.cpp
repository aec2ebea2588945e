#include "VekBendPath.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// An arc of radius 1 between the directions `fixed` and w spans tan(angle / 2) (fixed + w).
struct Arc {
  static constexpr double kLeast = 1e-9;
  VekMathVector sum;
  double tangent, slope;  // tan(angle / 2), and its derivative by fixed * w
  Arc(const VekMathVector& fixed, const VekMathVector& w) : sum(fixed + w) {
    const double whole = std::max(sum.Norm(), kLeast);
    tangent = (fixed - w).Norm() / whole;
    slope = tangent > 1e-12 ? -4 / (whole * whole * whole * whole * tangent) : 0;
  }
  VekMathVector Span() const { return tangent * sum; }
  VekMathVector Deriv(const VekMathVector& fixed, const VekMathVector& along) const {
    return tangent * along + slope * (fixed * along) * sum;
  }
  bool IsHalfTurn() const { return sum.Norm() < kLeast; }  // to any side, and its span is none
  double Angle() const { return 2 * std::atan(tangent); }
};

// The direction w of the straight stretch and its length, refined from a first guess of w.
struct Search {
  const VekMathVector chord, start, end;  // in radii
  VekMathVector w;
  double length = 0;

  VekMathVector Gap(const VekMathVector& direction, double stretch) const {
    return stretch * direction + Arc(start, direction).Span() + Arc(end, direction).Span() - chord;
  }
  bool Refine() {
    length = std::max(0., (chord - Arc(start, w).Span() - Arc(end, w).Span()) * w);
    VekMathVector gap = Gap(w, length);
    const double enough = 1e-12 * (1 + chord.Norm());
    for (int step = 0; step < 60 && gap.Norm() > enough; ++step) {
      VekMathVector e = std::fabs(w[0]) < 0.6 ? VekMathVector(1, 0, 0) : VekMathVector(0, 1, 0);
      e = e - (e * w) * w;
      e = e / e.Norm();
      const VekMathVector f = w ^ e;
      const Arc first(start, w), last(end, w);
      const VekMathVector a = length * e + first.Deriv(start, e) + last.Deriv(end, e);
      const VekMathVector b = length * f + first.Deriv(start, f) + last.Deriv(end, f);
      const double volume = a * (b ^ w);
      if (std::fabs(volume) < 1e-14) return false;
      const double x = -(gap * (b ^ w)) / volume, y = -(a * (gap ^ w)) / volume, z = -(a * (b ^ gap)) / volume;
      double part = std::min(1., 0.7 / std::max(std::hypot(x, y), 1e-300));
      for (int halving = 0;; ++halving, part /= 2) {
        if (halving == 12) return gap.Norm() <= 100 * enough;
        VekMathVector next = w + part * (x * e + y * f);
        next = next / next.Norm();
        const VekMathVector left = Gap(next, length + part * z);
        if (!(left.Norm() < gap.Norm())) continue;
        w = next, length += part * z, gap = left;
        break;
      }
    }
    return gap.Norm() <= 100 * enough;
  }
};

// The unit vector perpendicular to `direction` on the side of w.
VekMathVector Beside(const VekMathVector& direction, const VekMathVector& w) {
  VekMathVector side = w - (w * direction) * direction;
  if (side.Norm() < 1e-12)
    side = direction ^ (std::fabs(direction[0]) < 0.6 ? VekMathVector(1, 0, 0) : VekMathVector(0, 1, 0));
  return side / side.Norm();
}

}  // namespace

bool VekBendPath::Find(const VekMathVector& chord, const VekMathVector& start, const VekMathVector& end, double radius,
                       double resolution) {
  constexpr int kSpread = 80;           // guesses all over the sphere, after the three likely ones
  constexpr double kSameLength = 1e-9;  // radii: of two ways as short as each other the first is kept
  double shortest = std::numeric_limits<double>::infinity(), same = kSameLength;
  const auto take = [&](const VekMathVector& w, double length) {
    const Arc first(start, w), last(end, w);
    const double whole = first.Angle() + last.Angle() + length;
    if (first.IsHalfTurn() || last.IsHalfTurn() || whole >= shortest - same) return false;
    shortest = whole;
    angle0 = first.Angle(), angle1 = last.Angle();
    side0 = Beside(start, w), side1 = -Beside(end, w);
    straight = std::max(0., length) * radius * w;
    return true;
  };
  // One bend that just fits: between typed points it may lack a hair, for which a way of two bends would go far round.
  for (const VekMathVector& w : {start, end}) {
    const VekMathVector rest = chord - radius * Arc(start, end).Span();
    const double length = rest * w;
    if (length >= -resolution && (rest - length * w).Norm() <= resolution && take(w, length / radius))
      same = resolution / radius;
  }
  for (int i = -3; i < kSpread; ++i) {
    VekMathVector guess = i == -3 ? chord / chord.Norm() : i == -2 ? start : end;
    if (i >= 0) {
      const double z = 1 - (2 * i + 1.) / kSpread, ring = std::sqrt(1 - z * z), turn = 2.399963229728653 * i;
      guess = VekMathVector(ring * std::cos(turn), ring * std::sin(turn), z);
    }
    Search search{chord / radius, start, end, guess};
    if (!search.Refine() || search.length * radius < -resolution) continue;
    take(search.w, search.length);
  }
  return shortest < std::numeric_limits<double>::infinity();
}
