#include "VekMathCurvePair.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

#include "MinimizeFunctionX.h"
#include "VekMathAttrList.h"
#include "VekMathBernsteinKernel.h"
#include "VekMathDescentXY.h"
#include "VekMathInterruption.h"
#include "VekMathInterval2D.h"
#include "VekMathMinimizerXY.h"
#include "VekMathPolynomialArcs.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSolverTrace.h"
#include "VekMathSquareDistXYs.h"
#include "VekMathUnits.h"
#include "VekTrace.h"

namespace {

using Arc = VekMathPolynomialArcs::Arc;
using Range = VekMathPolynomialArcs::Range;
constexpr int kDimension = VekMathPolynomialArcs::kMaxCoordinates;

constexpr int kMaxPairs = 20000, kHalvingsOfPair = 32;
// Halvings of both arcs together after which a pair that still may hold several minima is searched along one curve.
constexpr int kReduceDepth = 8;
constexpr int kMaxDepth = 60;
constexpr int kFewPairs = 1000;  // that are looked at one by one

Range Times(const Range& a, const Range& b) {
  const double p = a.low * b.low, q = a.low * b.high, r = a.high * b.low, s = a.high * b.high;
  return {std::min(std::min(p, q), std::min(r, s)), std::max(std::max(p, q), std::max(r, s))};
}
double LeastSquare(const Range& a) {
  const double least = a.low > 0.0 ? a.low : a.high < 0.0 ? -a.high : 0.0;
  return least * least;
}

struct Place {  // of a sub-arc, with two derivatives
  double p[kDimension], d1[kDimension], d2[kDimension];
  Place(const VekMathPolynomialArcs& arcs, const Arc& arc, double s) { arcs.Eval(arc, s, p, d1, d2); }
};

// Half the squared distance between a point of one sub-arc and one of another, both variables from 0 to 1.
struct Distance {
  double value = 0.0, x = 0.0, y = 0.0, xx = 0.0, xy = 0.0, yy = 0.0;
  Distance(int coordinates, const Place& a, const Place& b) {
    for (int i = 0; i < coordinates; ++i) {
      const double d = a.p[i] - b.p[i];
      value += 0.5 * d * d, x += d * a.d1[i], y -= d * b.d1[i];
      xx += a.d1[i] * a.d1[i] + d * a.d2[i], xy -= a.d1[i] * b.d1[i], yy += b.d1[i] * b.d1[i] - d * b.d2[i];
    }
  }
  Distance(const VekMathPolynomialArcs& a, const Arc& arcA, double s, const VekMathPolynomialArcs& b, const Arc& arcB,
           double t)
      : Distance(a.GetCoordinates(), Place(a, arcA, s), Place(b, arcB, t)) {}
};

class PairDescent : public VekDescentXY {
 public:
  PairDescent(const VekMathPolynomialArcs& a, const Arc& arcA, const VekMathPolynomialArcs& b, const Arc& arcB)
      : a_(a), b_(b), arcA_(arcA), arcB_(arcB) {}
  // Whether the pair holds a point where the distance is stationary; its own borders count.
  bool FindStationary(double x[2]) {
    if (Run(x, 30) != VekMathOK) return true;
    for (int i = 0; i < 2; ++i)
      if ((x[i] == 0.0 || x[i] == 1.0) && std::fabs(GetGradient()[i]) > 1e-6 * std::fabs(GetHessian()[2 * i]))
        return false;
    return true;
  }

 protected:
  bool Evaluate(const double x[2], double& value, double g[2], double h[3]) override {
    const Distance d(a_, arcA_, x[0], b_, arcB_, x[1]);
    value = d.value, g[0] = d.x, g[1] = d.y, h[0] = d.xx, h[1] = d.xy, h[2] = d.yy;
    return true;
  }

 private:
  const VekMathPolynomialArcs &a_, &b_;
  const Arc &arcA_, &arcB_;
};

// Half the squared distance from the point s of one sub-arc to the nearest point of another, where that point is
// unique, in units of the caller's choice.
class Valley : public VekMathFunctionX {
 public:
  Valley(const VekMathPolynomialArcs& a, const Arc& arcA, const VekMathPolynomialArcs& b, const Arc& arcB, double unit)
      : a_(a), b_(b), arcA_(arcA), arcB_(arcB), unit_(unit) {}
  const char* IsA() const override { return "Valley"; }
  bool IsOption(int options) const override { return (options & ~VekEvalUpToSecond) == 0; }
  VekMathFunctionX* Duplicate() const override { return new Valley(*this); }
  using VekMathFunctionX::Eval;
  double Eval(const double& s) const override {
    double value;
    Eval(s, VekEvalValue, &value, nullptr, nullptr);
    return value;
  }
  void Eval(const double& s, int options, double* f, double* df, double* d2f) const override {
    double t;
    const Distance d = FindNearest(s, t);
    if (options & VekEvalValue && f) *f = d.value / unit_;
    if (options & VekEvalFirst && df) *df = d.x / unit_;
    if (options & VekEvalSecond && d2f) *d2f = (t > 0.0 && t < 1.0 ? d.xx - d.xy * d.xy / d.yy : d.xx) / unit_;
  }
  // By Newton's method from a prediction by the last point found, because the search evaluates places near each other.
  Distance FindNearest(double s, double& t) const {
    const Place from(a_, arcA_, s);
    const auto measure = [&](double at) { return Distance(a_.GetCoordinates(), from, Place(b_, arcB_, at)); };
    double low = 0.0, high = 1.0;
    bool seen[2] = {false, false};  // whether low and high were looked at
    t = std::clamp(last_.t + last_.turn * (s - last_.s), 0.0, 1.0);
    Distance d = measure(t);
    for (int i = 0; i < 60; ++i) {
      if ((t == 0.0 && d.y >= 0.0) || (t == 1.0 && d.y <= 0.0)) break;
      const double step = d.y / d.yy;
      if (std::fabs(step) <= 1e-15) break;
      (d.y > 0.0 ? high : low) = t, seen[d.y > 0.0] = true;
      double next = t - step;
      if (next <= low) next = seen[0] ? 0.5 * (low + t) : 0.0;
      if (next >= high) next = seen[1] ? 0.5 * (high + t) : 1.0;
      t = next;
      d = measure(t);
      if (std::fabs(step) <= 1e-8) break;  // the next step would be its square
    }
    last_ = {s, t, d.yy > 0.0 && t > 0.0 && t < 1.0 ? -d.xy / d.yy : 0.0};
    return d;
  }

 private:
  const VekMathPolynomialArcs &a_, &b_;
  const Arc &arcA_, &arcB_;
  double unit_;
  struct Last {
    double s, t, turn;  // and how t changes with s
  };
  mutable Last last_{0.5, 0.5, 0.0};
};

class Search {
 public:
  Search(const VekMathSquareDistXYs& f, const double low[2], const double high[2], VekMinimizerXY::Selection& selection)
      : f_(f), selection_(selection) {
    for (int i = 0; i < 2; ++i) low_[i] = low[i], high_[i] = high[i];
  }

  bool Make() {
    const int n = f_.GetNumberOfCoordinates();
    const VekMathFunctionX *a[kDimension], *b[kDimension];
    for (int i = 0; i < n; ++i) a[i] = f_.GetFirst(i), b[i] = f_.GetSecond(i);
    double origin[kDimension];
    for (int i = 0; i < n; ++i) {
      origin[i] = a[i]->Eval(0.5 * (low_[0] + high_[0]));
      if (!VekMathUnits::IsDefined(origin[i])) return false;
    }
    if (!a_.Make(n, a, origin, low_[0], high_[0]) || !b_.Make(n, b, origin, low_[1], high_[1])) return false;
    margin_ = 2.0 * (a_.GetError() + b_.GetError());
    selection_.SetNoise(n * margin_ * margin_);
    return true;
  }

  // Whether some pair of arcs comes within the bound at all: the most frequent end.
  bool MayMeet() const {
    return !VisitPairs([](int, int) { return false; });
  }

  void SearchEnds() {
    for (int side = 0; side < 2; ++side) {
      SearchEnd(a_, side, b_, true);
      SearchEnd(b_, side, a_, false);
    }
    // Arcs that coincide do so until one of them ends; others may look alike for a while where they touch.
    for (const Point& end : ends_) Grow(end, true);
    for (const Point& touch : touches_)
      if (!IsShared(touch)) selection_.Add(touch.x, touch.y);
  }

  bool SearchInside() {
    struct Pair {
      int i, j;
    };
    VekMathSmallArray<Pair, 64> pairs;
    VisitPairs([&](int i, int j) {
      pairs.Add({i, j});
      return true;
    });
    std::reverse(pairs.begin(), pairs.end());
    int budget = kMaxPairs + kHalvingsOfPair * pairs.Size();
    const bool areBent = IsBent(a_) && IsBent(b_);
    while (pairs.Size() > 0) {
      VekMathInterruption::Check();
      const Pair pair = pairs[pairs.Size() - 1];
      pairs.Resize(pairs.Size() - 1);
      const Arc &a = a_[pair.i], &b = b_[pair.j];
      if (IsApart(a, b)) continue;
      const int depth = a.depth + b.depth;
      Bends bends;
      const Verdict verdict = Judge(a, b, bends);
      if (verdict == Nothing || (verdict != One && depth >= kReduceDepth && StaysBeyond(a, b, bends))) continue;
      if (Coincides(a, b)) {
        constexpr double kPart = 1.0 / 32.0;
        if (a.to - a.from <= kPart * (high_[0] - low_[0]) && b.to - b.from <= kPart * (high_[1] - low_[1]))
          continue;  // the stretch has its results already
      } else if (verdict == One) {
        double x[2] = {0.5, 0.5};
        if (PairDescent(a_, a, b_, b).FindStationary(x)) Add(a, x[0], b, x[1]);
        continue;
      } else if (verdict == UniqueOnB && (depth >= kReduceDepth || RunsBeside(a_, a, b_, b))) {
        SearchValley(a_, a, b_, b, false);
        continue;
      } else if (verdict == UniqueOnA && (depth >= kReduceDepth || RunsBeside(b_, b, a_, a))) {
        SearchValley(b_, b, a_, a, true);
        continue;
      }
      double lengthA = 0.0, lengthB = 0.0;  // in space
      for (int k = 0; k < a_.GetCoordinates(); ++k) {
        lengthA = std::max(lengthA, a.value[k].high - a.value[k].low);
        lengthB = std::max(lengthB, b.value[k].high - b.value[k].low);
      }
      // Where both curves stand still, their arcs soon shrink to one place up to rounding: no half is better.
      const bool isPoint = lengthA <= margin_ && lengthB <= margin_;
      if (isPoint || depth >= kMaxDepth || --budget < 0) {
        Add(a, 0.5, b, 0.5);
        if (budget < 0) return false;
        continue;
      }
      // The longer one is halved, but of two bent curves not alone for ever: which place of a small circle is the
      // nearest to a ring around it depends on the direction, however short a piece of the ring is.
      constexpr int kFarAhead = 6;
      const int ahead = a.depth - b.depth;
      const bool waits = areBent && (ahead > kFarAhead ? Turns(b) : ahead < -kFarAhead && Turns(a));
      if (waits ? ahead < 0 : lengthA >= lengthB) {
        const int half = a_.GetHalf(pair.i);
        pairs.Add({half + 1, pair.j}), pairs.Add({half, pair.j});
      } else {
        const int half = b_.GetHalf(pair.j);
        pairs.Add({pair.i, half + 1}), pairs.Add({pair.i, half});
      }
    }
    return true;
  }

 private:
  enum Verdict { Nothing, One, UniqueOnA, UniqueOnB, Several };
  struct Point {
    double x, y;
  };
  struct Bends {  // bounds of the second derivatives of half the squared distance over a pair
    Range xx, xy, yy;
  };

  // Visits the pairs of arcs that may come within the bound, in order, as long as the visitor wants more. False when it
  // ended that.
  template <class Visitor>
  bool VisitPairs(const Visitor& visit) const {
    const int sizes[2] = {a_.GetNumberOfArcs(), b_.GetNumberOfArcs()};
    if (static_cast<long long>(sizes[0]) * sizes[1] > kFewPairs) {
      const Boxes a(a_), b(b_);
      return VisitPairs(visit, a, 1, 0, sizes[0], b, 1, 0, sizes[1]);
    }
    for (int i = 0; i < sizes[0]; ++i)
      for (int j = 0; j < sizes[1]; ++j)
        if (!IsApart(a_[i], b_[j]) && !visit(i, j)) return false;
    return true;
  }

  // Boxes around the arcs from..to of a curve, around their first and second half, and so on: those of node k are the
  // nodes 2k and 2k + 1.
  struct Boxes {
    struct Box {
      Range value[kDimension];
    };
    explicit Boxes(const VekMathPolynomialArcs& arcs) : arcs(arcs), nodes(4 * arcs.GetNumberOfArcs()) {
      Fill(1, 0, arcs.GetNumberOfArcs());
    }
    void Fill(int node, int from, int to) {
      if (to - from == 1) {
        std::copy_n(arcs[from].value, arcs.GetCoordinates(), nodes[node].value);
        return;
      }
      const int middle = (from + to) / 2;
      Fill(2 * node, from, middle), Fill(2 * node + 1, middle, to);
      for (int i = 0; i < arcs.GetCoordinates(); ++i) {
        const Range &p = nodes[2 * node].value[i], &q = nodes[2 * node + 1].value[i];
        nodes[node].value[i] = {std::min(p.low, q.low), std::max(p.high, q.high)};
      }
    }
    const VekMathPolynomialArcs& arcs;
    std::vector<Box> nodes;
  };
  template <class Visitor>
  bool VisitPairs(const Visitor& visit, const Boxes& a, int nodeA, int fromA, int toA, const Boxes& b, int nodeB,
                  int fromB, int toB) const {
    if (GetSquareGap(a.nodes[nodeA].value, b.nodes[nodeB].value) > selection_.GetBound()) return true;
    if (toA - fromA == 1 && toB - fromB == 1) return IsApart(a_[fromA], b_[fromB]) || visit(fromA, fromB);
    if (toA - fromA >= toB - fromB) {
      const int middle = (fromA + toA) / 2;
      return VisitPairs(visit, a, 2 * nodeA, fromA, middle, b, nodeB, fromB, toB) &&
             VisitPairs(visit, a, 2 * nodeA + 1, middle, toA, b, nodeB, fromB, toB);
    }
    const int middle = (fromB + toB) / 2;
    return VisitPairs(visit, a, nodeA, fromA, toA, b, 2 * nodeB, fromB, middle) &&
           VisitPairs(visit, a, nodeA, fromA, toA, b, 2 * nodeB + 1, middle, toB);
  }

  double GetSquareGap(const Range* a, const Range* b) const {
    double square = 0.0;
    for (int i = 0; i < a_.GetCoordinates(); ++i) {
      const double gap = std::max(a[i].low - b[i].high, b[i].low - a[i].high) - margin_;
      if (gap > 0.0) square += gap * gap;
    }
    return square;
  }

  bool IsApart(const Arc& a, const Arc& b) const {
    const double bound = selection_.GetBound();
    if (!(bound < HUGE_VAL)) return false;
    const int n = a_.GetCoordinates();
    if (GetSquareGap(a.value, b.value) > bound) return true;
    // Arcs that run side by side across the axes: the gap square to the first one's chord.
    double chord[kDimension], between[kDimension], along = 0.0, length = 0.0;
    for (int i = 0; i < n; ++i) {
      chord[i] = a.b[i][a.degree] - a.b[i][0];
      between[i] = b.b[i][0] + b.b[i][b.degree] - a.b[i][0] - a.b[i][a.degree];
      along += chord[i] * between[i], length += chord[i] * chord[i];
    }
    double size = 0.0;
    for (int i = 0; i < n; ++i) {
      if (length > 0.0) between[i] -= chord[i] * along / length;
      size += between[i] * between[i];
    }
    if (!(size > 4.0 * bound)) return false;
    const auto project = [&](const Arc& arc) {
      Range range{HUGE_VAL, -HUGE_VAL};
      for (int k = 0; k <= arc.degree; ++k) {
        double sum = 0.0;
        for (int i = 0; i < n; ++i) sum += between[i] * arc.b[i][k];
        range.low = std::min(range.low, sum), range.high = std::max(range.high, sum);
      }
      return range;
    };
    const double gap = (project(b).low - project(a).high) / std::sqrt(size) - margin_;
    return gap > 0.0 && gap * gap > bound;
  }

  // Whether the direction of an arc changes more than a little.
  bool Turns(const Arc& arc) const {
    constexpr double kLittle = 1.0 / 16.0;
    double change = 0.0, fastest = 0.0;
    for (int i = 0; i < a_.GetCoordinates(); ++i) {
      const Range& slope = arc.slope[i];
      change += (slope.high - slope.low) * (slope.high - slope.low), fastest += slope.Size() * slope.Size();
    }
    return change > kLittle * kLittle * fastest;
  }

  bool IsBent(const VekMathPolynomialArcs& arcs) const {
    for (int i = 0; i < arcs.GetNumberOfArcs(); ++i)
      if (Turns(arcs[i])) return true;
    return false;
  }

  // From bounds of the derivatives over the pair.
  Verdict Judge(const Arc& a, const Arc& b, Bends& bends) const {
    Range x{0.0, 0.0}, y{0.0, 0.0}, xy{0.0, 0.0}, bendA{0.0, 0.0}, bendB{0.0, 0.0};
    double speedA = 0.0, speedB = 0.0, fastestA = 0.0, fastestB = 0.0;
    const auto add = [](Range& sum, const Range& r) { sum.low += r.low, sum.high += r.high; };
    for (int i = 0; i < a_.GetCoordinates(); ++i) {
      const Range d{a.value[i].low - b.value[i].high - margin_, a.value[i].high - b.value[i].low + margin_};
      add(x, Times(d, a.slope[i])), add(y, Times(d, b.slope[i])), add(xy, Times(a.slope[i], b.slope[i]));
      add(bendA, Times(d, a.curve[i])), add(bendB, Times(d, b.curve[i]));
      speedA += LeastSquare(a.slope[i]), speedB += LeastSquare(b.slope[i]);
      fastestA += a.slope[i].Size() * a.slope[i].Size(), fastestB += b.slope[i].Size() * b.slope[i].Size();
    }
    if (x.low > 0.0 || x.high < 0.0 || y.low > 0.0 || y.high < 0.0) return Nothing;
    // Around a maximum or a saddle there is no minimum either.
    const double mostX = fastestA + bendA.high, mostY = fastestB - bendB.low;
    if (mostX < 0.0 || mostY < 0.0 || mostX * mostY < (1.0 - 1e-9) * LeastSquare(xy)) return Nothing;
    const double xx = speedA + bendA.low, yy = speedB - bendB.high, cross = xy.Size();
    bends = {{xx, mostX}, xy, {yy, mostY}};
    if (xx > 0.0 && yy > 0.0 && xx * yy > cross * cross) return One;
    return yy > 0.0 ? UniqueOnB : xx > 0.0 ? UniqueOnA : Several;
  }

  // Whether the distance is above the bound all over a pair, from its form in the middle. Where it hardly changes along
  // the arcs, boxes around them would show that of minute pairs only.
  bool StaysBeyond(const Arc& a, const Arc& b, const Bends& bends) const {
    const double bound = selection_.GetBound();
    if (!(bound < HUGE_VAL)) return false;
    const Distance d(a_, a, 0.5, b_, b, 0.5);
    const auto getChange = [](const Range& range, double middle) {
      return std::max(range.high - middle, middle - range.low);
    };
    const double change = std::max(getChange(bends.xx, d.xx), getChange(bends.yy, d.yy)) + getChange(bends.xy, d.xy);
    // Along the axes of the form, over a disc around the pair.
    const double reach = std::sqrt(0.5), turn = 0.5 * std::atan2(2.0 * d.xy, d.xx - d.yy);
    const double mean = 0.5 * (d.xx + d.yy), spread = std::hypot(0.5 * (d.xx - d.yy), d.xy);
    const auto getFall = [&](double slope, double bend) {
      slope = std::fabs(slope);
      return slope < bend * reach ? 0.5 * slope * slope / bend : reach * slope - 0.5 * bend * reach * reach;
    };
    const double least = d.value - getFall(d.x * std::cos(turn) + d.y * std::sin(turn), mean + spread) -
                         getFall(d.y * std::cos(turn) - d.x * std::sin(turn), mean - spread) -
                         0.5 * change * reach * reach;
    return least > 0.0 && std::sqrt(2.0 * least) - margin_ > std::sqrt(std::max(bound, 0.0));
  }

  void Add(const Arc& a, double s, const Arc& b, double t) {
    const Point at{a.from + s * (a.to - a.from), b.from + t * (b.to - b.from)};
    if (!IsShared(at)) selection_.Add(at.x, at.y);
  }

  // Whether all of an arc keeps so near to another one that halving both would not part them soon, or keeps the same
  // distance from it, which is large compared with the arc.
  static bool RunsBeside(const VekMathPolynomialArcs& along, const Arc& arc, const VekMathPolynomialArcs& beside,
                         const Arc& other) {
    constexpr double kNear = 0.02, kSame = 1e-4;  // of its length: the distance, and how much it changes
    double square = 0.0, t;
    for (int i = 0; i < along.GetCoordinates(); ++i) square += std::pow(arc.b[i][arc.degree] - arc.b[i][0], 2);
    const Valley valley(along, arc, beside, other, 1.0);
    double least = HUGE_VAL, most = 0.0;
    for (const double s : {0.0, 1.0, 0.5}) {
      const double apart = 2.0 * valley.FindNearest(s, t).value;
      least = std::min(least, apart), most = std::max(most, apart);
      if (most > kNear * kNear * square &&
          (least < square || std::sqrt(most) - std::sqrt(least) > kSame * std::sqrt(square)))
        return false;
    }
    return true;
  }

  // The part of an arc from which the nearest places of another one lie inside that one. Beyond, they stay at its end:
  // the distance has a kink there, which takes many samples, and minima belong to a neighbour.
  void FindPartBeside(const Arc& arc, const Arc& other, double& low, double& high) const {
    low = 0.0, high = 1.0;
    const int n = arc.degree, last = other.degree;
    if (last == 0) return;
    for (const int end : {0, 1}) {
      double inward[VekMathPolynomialArcs::kMaxDegree + 1] = {};  // how far it has come past the end of the other arc
      for (int i = 0; i < a_.GetCoordinates(); ++i) {
        const double at = other.b[i][end ? last : 0], way = other.b[i][end ? last - 1 : 1] - at;
        for (int k = 0; k <= n; ++k) inward[k] += (arc.b[i][k] - at) * way;
      }
      const bool rises = std::is_sorted(inward, inward + n + 1);
      if (!rises && !std::is_sorted(inward, inward + n + 1, std::greater<>())) continue;
      if (inward[0] >= 0.0 && inward[n] >= 0.0) continue;
      const bool isOutside = inward[0] <= 0.0 && inward[n] <= 0.0;
      const double place = isOutside ? (rises ? 1.0 : 0.0) : VekBernstein::FindZero(inward, n, 0.0, 1.0, 1e-15);
      if (rises)
        low = std::max(low, place);
      else
        high = std::min(high, place);
    }
    if (low > high) low = 0.0, high = 1.0;
  }

  void SearchValley(const VekMathPolynomialArcs& along, const Arc& arc, const VekMathPolynomialArcs& beside,
                    const Arc& other, bool swapped) {
    // The search's limit for zero must be small compared with the distances that matter here.
    constexpr double kUsualLimit = 1e-6;
    const double limit = selection_.GetLimit();
    const Valley valley(along, arc, beside, other, limit > 0.0 && limit < kUsualLimit ? limit / kUsualLimit : 1.0);
    // Where the curves run together but no end lies on the other curve, every place would be a minimum.
    const auto find = [&](double s) {
      double t;
      valley.FindNearest(s, t);
      const double onArc = arc.from + s * (arc.to - arc.from), onOther = other.from + t * (other.to - other.from);
      Point at = swapped ? Point{onOther, onArc} : Point{onArc, onOther};
      FindNearest(at, swapped ? 0 : 1);
      return at;
    };
    if (IsFlat(find(0.1), find(0.5), find(0.9))) {
      // One curve may also be as near to a single place of the other: then one result stands for the pair.
      if (!Grow(find(0.5), false)) selection_.Add(find(0.5).x, find(0.5).y);
      return;
    }
    VekMathSetOfPointsND minima(1);
    double low, high;
    FindPartBeside(arc, other, low, high);
    if (low < high)
      MinimizeFunctionX(valley, VekMathInterval(low, high), minima);
    else
      minima.AddPoint(&low);
    for (int i = 0; i < minima.GetNumberOfPoints(); ++i) {
      const double s = minima[i][0];
      double t;
      const Distance d = valley.FindNearest(s, t);
      // Minima that only the pair's own border holds back belong to a neighbour, or to none.
      if ((s == low || s == high) && std::fabs(d.x) > 1e-6 * std::fabs(d.xx)) continue;
      if ((t == 0.0 || t == 1.0) && std::fabs(d.y) > 1e-6 * std::fabs(d.yy)) continue;
      swapped ? Add(other, t, arc, s) : Add(arc, s, other, t);
    }
  }

  // Whether the curves are equally far from each other in three places, up to rounding.
  bool IsFlat(const Point& a, const Point& b, const Point& c) const {
    const double distance = std::sqrt(f_.Eval(b.x, b.y));
    return std::fabs(std::sqrt(f_.Eval(a.x, a.y)) - distance) <= GetNoise() &&
           std::fabs(std::sqrt(f_.Eval(c.x, c.y)) - distance) <= GetNoise();
  }

  // Minima along a side of the box: the distance from an end of one curve to the other curve.
  void SearchEnd(const VekMathPolynomialArcs& ends, int side, const VekMathPolynomialArcs& curve, bool isFirst) {
    const int n = ends.GetCoordinates();
    const Arc& last = ends[side ? ends.GetNumberOfArcs() - 1 : 0];
    double p[kDimension], p1[kDimension], p2[kDimension];
    ends.Eval(last, side, p, p1, p2);
    const double bound = selection_.GetBound();
    for (int j = 0; j < curve.GetNumberOfArcs(); ++j) {
      const Arc& arc = curve[j];
      double gap = 0.0;
      for (int i = 0; i < n; ++i) {
        const double d = std::max(arc.value[i].low - p[i], p[i] - arc.value[i].high) - margin_;
        if (d > 0.0) gap += d * d;
      }
      if (gap > bound) continue;
      double square[VekBernstein::kMostCoefficients] = {}, largest = 0.0;
      const int degree = 2 * arc.degree;
      for (int i = 0; i < n; ++i) {
        double shifted[VekMathPolynomialArcs::kMaxDegree + 1], product[VekBernstein::kMostCoefficients];
        for (int k = 0; k <= arc.degree; ++k) shifted[k] = arc.b[i][k] - p[i];
        VekBernstein::Product(shifted, arc.degree, shifted, arc.degree, product);
        for (int k = 0; k <= degree; ++k) square[k] += product[k];
      }
      for (int k = 0; k <= degree; ++k) largest = std::max(largest, std::fabs(square[k]));
      VekBernstein::Nodes nodes;
      const double noise = 64.0 * 0x1p-53 * largest + margin_ * margin_;
      VekBernstein::MonotonePieces(square, degree, -HUGE_VAL, bound + noise, noise, nodes);
      for (int k = 0; k < nodes.Size(); ++k) {
        const double value = nodes[k].value, s = nodes[k].s;
        if (value > bound + noise || (k > 0 && nodes[k - 1].value < value) ||
            (k + 1 < nodes.Size() && nodes[k + 1].value < value))
          continue;
        const Distance d(ends, last, side, curve, arc, s);
        const double inward = side ? -d.x : d.x, reach = 1e-6 * std::fabs(d.xx);
        const double onEnds = side ? last.to : last.from, onCurve = arc.from + s * (arc.to - arc.from);
        const double x = isFirst ? onEnds : onCurve, y = isFirst ? onCurve : onEnds;
        if (inward >= -reach) touches_.push_back({x, y});
        // An end that lies on the other curve may be the end of a stretch that both share.
        const bool isFree = s > 0.0 && s < 1.0;
        if (std::fabs(d.x) <= reach && (isFree || std::fabs(d.y) <= 1e-6 * std::fabs(d.yy))) ends_.push_back({x, y});
      }
    }
  }

  // The stretch around a place along which the distance does not change, with its ends as results: the curves coincide,
  // or run in parallel. False where they only cross or touch.
  bool Grow(const Point& from, bool untilEnds) {
    constexpr double kParallel = 0.01;
    double value, xx, xy, yy;
    f_.Eval(from.x, from.y, VekEvalValue | VekEvalSecond, &value, nullptr, nullptr, &xx, &xy, &yy);
    if (!(xx > 0.0 && yy > 0.0) || xy * xy < (1.0 - kParallel) * xx * yy) return false;
    if (IsShared(from)) return true;
    const double limit = selection_.GetLimit(), distance = std::sqrt(value);
    double same = GetNoise();
    if (untilEnds) same = std::max(limit < HUGE_VAL ? 1e-3 * std::sqrt(limit) : 0.0, 1e-9 * a_.GetSize());
    std::vector<Point> places{from};
    Walk(-1.0, distance, same, places);
    std::reverse(places.begin(), places.end());
    Walk(1.0, distance, same, places);
    const Point p = places.front(), q = places.back();
    const auto isEnd = [&](const Point& at) {
      return at.x == low_[0] || at.x == high_[0] || at.y == low_[1] || at.y == high_[1];
    };
    if (q.x - p.x <= 1e-6 * (high_[0] - low_[0]) || (untilEnds && !(isEnd(p) && isEnd(q)))) return false;
    stretches_.push_back(std::move(places));
    selection_.AddAsIs(p.x, p.y), selection_.AddAsIs(q.x, q.y);
    return true;
  }

  double GetNoise() const { return 1e-11 * a_.GetSize() + 4.0 * a_.GetRounding(); }  // of a distance

  // Goes on from the last place while the curves keep their distance, in steps so short that the places between lie
  // nearly on the chords.
  void Walk(double way, double distance, double same, std::vector<Point>& places) const {
    constexpr double kLongest = 0.0618034;  // no wave along the other curve crosses it at all the steps
    constexpr double kShortest = 1e-6, kForeseen = 0.25;
    constexpr size_t kMost = 1000;
    const double longest = kLongest * (high_[0] - low_[0]);
    double turn = GetTurn(places.back());
    for (double step = longest; step > kShortest * longest && places.size() < kMost && turn != 0.0;) {
      const Point at = places.back();
      Point next{std::clamp(at.x + way * step, low_[0], high_[0]), 0.0};
      next.y = at.y + turn * (next.x - at.x);
      const bool isEnd = next.y <= low_[1] || next.y >= high_[1];  // of the second curve: then the first one follows
      if (isEnd) next.y = std::clamp(next.y, low_[1], high_[1]), next.x = at.x + (next.y - at.y) / turn;
      if (next.x == at.x || next.y == at.y) return;
      const bool isFound = FindNearest(next, isEnd ? 0 : 1);
      const double dx = next.x - at.x, dy = next.y - at.y, then = isFound ? GetTurn(next) : 0.0;
      const auto isForeseen = [&](double slope) { return std::fabs(slope * dx - dy) <= kForeseen * std::fabs(dy); };
      if (!isForeseen(turn) || !isForeseen(then) ||
          !(std::fabs(std::sqrt(f_.Eval(next.x, next.y)) - distance) <= same)) {
        step *= 0.5;
        continue;
      }
      places.push_back(next);
      if (isEnd) return;
      turn = then;
      step = std::min(2.0 * step, longest);
    }
  }

  // How the nearest place on the second curve moves with the one on the first; 0 where that is not clear.
  double GetTurn(const Point& at) const {
    double xy, yy;
    f_.Eval(at.x, at.y, VekEvalSecond, nullptr, nullptr, nullptr, nullptr, &xy, &yy);
    return yy > 0.0 ? -xy / yy : 0.0;
  }

  // Moves one coordinate of a place to where the distance is least; false when Newton's method does not find that.
  bool FindNearest(Point& at, int coordinate) const {
    double& w = coordinate ? at.y : at.x;
    for (int i = 0; i < 30; ++i) {
      double slope[2], second[2];
      f_.Eval(at.x, at.y, VekEvalFirst | VekEvalSecond, nullptr, &slope[0], &slope[1], &second[0], nullptr, &second[1]);
      if (!(second[coordinate] > 0.0)) return false;
      const double next = std::clamp(w - slope[coordinate] / second[coordinate], low_[coordinate], high_[coordinate]);
      const bool isDone = std::fabs(next - w) <= 1e-12 * (high_[coordinate] - low_[coordinate]);
      w = next;
      if (isDone) return true;
    }
    return false;
  }

  // Whether a place lies on a known stretch.
  bool IsShared(const Point& at) const {
    const double margin = 1e-6 * (high_[0] - low_[0]);
    for (const std::vector<Point>& stretch : stretches_) {
      if (at.x < stretch.front().x - margin || at.x > stretch.back().x + margin) continue;
      const auto next =
          std::find_if(stretch.begin() + 1, stretch.end() - 1, [&](const Point& p) { return p.x >= at.x; });
      const Point &p = *(next - 1), &q = *next;
      const double y = p.y + (q.y - p.y) * (at.x - p.x) / (q.x - p.x);
      if (std::fabs(at.y - y) <= 0.1 * std::fabs(q.y - p.y)) return true;
    }
    return false;
  }

  // Whether the pair holds a part of a stretch on which the curves coincide.
  bool Coincides(const Arc& a, const Arc& b) const {
    for (const std::vector<Point>& stretch : stretches_)
      for (size_t k = 0; k + 1 < stretch.size(); ++k) {
        const Point &p = stretch[k], &q = stretch[k + 1];
        // The ends count with a margin: minima so near to them are theirs.
        const double marginX = 0.01 * (q.x - p.x), marginY = 0.1 * std::fabs(q.y - p.y);
        if (p.x - marginX > a.to || q.x + marginX < a.from) continue;
        const double s0 = std::clamp((a.from - p.x) / (q.x - p.x), 0.0, 1.0);
        const double s1 = std::clamp((a.to - p.x) / (q.x - p.x), 0.0, 1.0);
        const double y0 = p.y + s0 * (q.y - p.y), y1 = p.y + s1 * (q.y - p.y);
        if (std::min(y0, y1) - marginY <= b.to && std::max(y0, y1) + marginY >= b.from) return true;
      }
    return false;
  }

  const VekMathSquareDistXYs& f_;
  VekMinimizerXY::Selection& selection_;
  VekMathPolynomialArcs a_, b_;
  double low_[2], high_[2], margin_ = 0.0;
  std::vector<Point> touches_;  // ends of a curve that are nearest to the other one
  std::vector<Point> ends_;     // those from which both may run on together
  std::vector<std::vector<Point>> stretches_;
};

}  // namespace

bool VekCurvePair::CanSearch(const VekMathSquareDistXYs& f) {
  return f.GetNumberOfCoordinates() >= 1 && f.GetNumberOfCoordinates() <= kDimension;
}

VekMathDiagnostic VekCurvePair::Minimize(const VekMathSquareDistXYs& f, const VekMathInterval2D& box,
                                         VekMathSetOfPointsND& minima, const VekMathAttrList* attributes) {
  minima.Reset();
  if (minima.GetDimension() != 2) return VekMathInvalidDomain;
  double low[2] = {box.GetX().GetMin(), box.GetY().GetMin()}, high[2] = {box.GetX().GetMax(), box.GetY().GetMax()};
  for (int i = 0; i < 2; ++i) {
    if (low[i] > high[i]) std::swap(low[i], high[i]);
    if (!std::isfinite(low[i]) || !std::isfinite(high[i])) return VekMathInvalidDomain;
  }
  VekMinimizerXY::Selection selection(f, low, high, attributes, 1.0);
  Search search(f, low, high, selection);
  if (!(low[0] < high[0] && low[1] < high[1]) || !search.Make())
    return VekMinimizerXY::Minimize(f, box, minima, attributes, 1.0);
  if (!search.MayMeet()) return VekMathOK;
  search.SearchEnds();
  const bool isComplete = search.SearchInside();
  selection.Deliver(minima);
  if (isComplete) return VekMathOK;
  VekMathSolverTrace().Write("The search for the meetings of two curves ended before its proof: some may be missing\n");
  return VekMathMaxIteration;
}
