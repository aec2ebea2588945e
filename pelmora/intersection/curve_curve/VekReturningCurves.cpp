/*
 * Tells by the lengths along two curves which of their values belong together when both may pass
 * the same places repeatedly. The constructor halves pairs of curve parts until each pair is
 * apart, runs on in one direction, or proves too small or too costly to separate; the outcome is
 * doBoth_. The other queries turn curve values into lengths, measured by objects made once per
 * side on first use, and compare the lengths, their shares of a stretch, or the points found
 * there. The direction test serves both the subdivision and LeadAlong.
 */
#include "VekReturningCurves.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>
#include <utility>
#include <vector>

#include "VekCurve.h"
#include "VekMathBernstein.h"
#include "VekMathBox.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "pelmora/mass/VekCrvLengths.h"

namespace {

// A connected run of arcs: low belongs to the arc first, high to the arc last, and arcs between
// them count whole. The box stays unset where only directions are compared.
struct Part {
  int first, last;   // arcs
  double low, high;  // local values on them
  VekMathBox box;
};

std::pair<double, double> GetSpan(const VekCurve& curve, int arc) {
  const VekCrvLimits span = curve.GetInternalArcLimits(arc);
  return {span.GetLow().GetLocalParam(), span.GetHigh().GetLocalParam()};
}

// Vectors between which a curve runs over a part of an arc, from those at its start to those at its end: the legs of
// its control polygon, which tell the way even where the curve stands still at a corner, or else its speeds.
std::vector<VekMathVector> GetDirections(const VekCurve& curve, int arc, const VekMathInterval& on) {
  const VekMathFunctionX* xyz[3];
  curve.GetArcEquation(arc, xyz[0], xyz[1], xyz[2]);
  std::vector<VekMathVector> directions;
  VekMathBernstein forms[3], zero;
  bool isPolynomial = on.GetMin() < on.GetMax();  // a single place has speeds, but no legs
  for (int i = 0; i < 3 && isPolynomial; ++i) {
    isPolynomial = xyz[i]->GetBernstein(on, forms[i]) && forms[i].IsPolynomial();
    zero.degree = std::max(zero.degree, forms[i].degree);
  }
  if (isPolynomial) {
    // A leg no longer than the error of the coefficients has a direction made of rounding alone,
    // so it is dropped. If no leg is left, the empty result means that the curve stands still on
    // this part.
    constexpr double kRounding = 1e-12;
    std::fill_n(zero.num, zero.degree + 1, 0.);
    double noise = 0;
    for (VekMathBernstein& form : forms) {
      form.Add(zero);  // all of one degree
      for (int k = 0; k <= form.degree; ++k)
        noise = std::max(noise, 2 * form.error + kRounding * std::fabs(form.num[k]));
    }
    for (int k = 0; k < zero.degree; ++k) {
      const VekMathVector leg(forms[0].num[k + 1] - forms[0].num[k], forms[1].num[k + 1] - forms[1].num[k],
                              forms[2].num[k + 1] - forms[2].num[k]);
      if (leg.Norm() > noise) directions.push_back(leg);
    }
    return directions;
  }
  // Without a polynomial form, the eight corners of the box of speeds stand for all speeds in it:
  // each of these is a mix of corners, so a direction shared by the corners is shared by them.
  // Bits of k choose the corner: 5 takes the greatest x, least y and greatest z.
  double speeds[3][2];
  for (int i = 0; i < 3; ++i) {
    const VekMathInterval speed = xyz[i]->EvalFirstDeriv(on);
    speeds[i][0] = speed.GetMin(), speeds[i][1] = speed.GetMax();
  }
  // The true speeds at both ends go first and last, because IsMonotonous builds its common
  // direction from these two entries.
  directions.push_back(curve.EvalFirstDeriv(curve.CreateParam(on.GetMin(), arc)));
  for (int k = 0; k < 8; ++k) directions.emplace_back(speeds[0][k & 1], speeds[1][k >> 1 & 1], speeds[2][k >> 2]);
  directions.push_back(curve.EvalFirstDeriv(curve.CreateParam(on.GetMax(), arc)));
  return directions;
}

// Returns whether a curve keeps a direction in common over all parts.
bool IsMonotonous(const VekCurve& curve, const std::vector<Part>& parts) {
  // The common direction is the sum of unit vectors at the start and end of each part, and every
  // direction must lie within about 88.9 degrees of it. A hairpin that starts along +x and ends
  // along -x sums to nothing and fails. So does a zero speed, since the comparison is strict.
  constexpr double kLeast = 0.02;  // cosine
  std::vector<VekMathVector> directions;
  VekMathVector along;
  const auto add = [&](const VekMathVector& end) {
    if (end.Norm() > 0) along = along + end * (1 / end.Norm());
  };
  for (const Part& part : parts) {
    const size_t known = directions.size();
    for (int arc = part.first; arc <= part.last; ++arc) {
      const auto [start, end] = GetSpan(curve, arc);
      const VekMathInterval on(arc == part.first ? part.low : start, arc == part.last ? part.high : end);
      const std::vector<VekMathVector> ofArc = GetDirections(curve, arc, on);
      directions.insert(directions.end(), ofArc.begin(), ofArc.end());
    }
    // A part that gave no directions must add nothing: back() would then belong to an earlier
    // part, or to none.
    if (directions.size() > known) add(directions[known]), add(directions.back());
  }
  if (directions.empty()) return true;  // it stays where it is
  const double norm = along.Norm();
  return norm > kLeast && std::ranges::all_of(directions, [&](const VekMathVector& direction) {
           return along * direction > kLeast * norm * direction.Norm();
         });
}

constexpr int kFew = 8;         // arcs, whose directions are compared
constexpr double kNear = 5;     // tolerances
constexpr double kEven = 1e-3;  // of the way: stretches that keep a small distance are not quite as long

// Looks for places of a curve that are near each other although the curve leaves them.
class Search {
 public:
  Search(const VekCurve& curve, const VekCrvLimits& limits, double tolerance) : curve_(curve), tolerance_(tolerance) {
    limits.GetLocalExtremities(whole_.low, whole_.high, whole_.first, whole_.last);
    Enclose(whole_);
    isClosed_ = curve.EvalPoint(limits.GetLow()).DistanceTo(curve.EvalPoint(limits.GetHigh())) <= tolerance;
  }

  // Works depth first on pairs of parts. A pair is settled when its boxes are farther apart than
  // the tolerance or the curve goes on in one direction between them. A pair that is still open
  // when both boxes are within the tolerance is a place the curve returns to.
  bool Run() {
    std::vector<std::pair<Part, Part>> open = {{whole_, whole_}};
    // Far more than a curve needs that keeps away from itself. Beyond them, it counts as one that comes back.
    const size_t most = 1000 + 100 * static_cast<size_t>(whole_.last - whole_.first + 1);
    for (size_t steps = 0; !open.empty(); ++steps) {
      const auto [a, b] = open.back();
      open.pop_back();
      // The parts of a pair are either the same part or separate ones with a before b, and halving
      // keeps it so. Comparing the starts is therefore enough, and GoesOn relies on that order.
      const bool isOne = a.first == b.first && a.low == b.low;
      if (!isOne && !a.box.IsIntersecting(b.box, tolerance_)) continue;
      if (GoesOn(a, b)) continue;
      const double sizes[] = {GetSize(a.box), GetSize(b.box)};
      if (steps > most || std::max(sizes[0], sizes[1]) <= tolerance_) return true;
      // Halving the larger part brings both down to the tolerance. A part paired with itself
      // yields three pairs, its halves against each other and each against itself, so that no
      // meeting within a half is lost.
      const bool cutsFirst = sizes[0] >= sizes[1];
      const auto [low, high] = Halve(cutsFirst ? a : b);
      if (isOne)
        open.insert(open.end(), {{low, high}, {low, low}, {high, high}});
      else if (cutsFirst)
        open.insert(open.end(), {{low, b}, {high, b}});
      else
        open.insert(open.end(), {{a, low}, {a, high}});
    }
    return false;
  }

 private:
  static double GetSize(const VekMathBox& box) {
    VekMathPoint low, high;
    box.GetLow(low), box.GetHigh(high);
    return low.DistanceTo(high);
  }

  void Enclose(Part& part) const {
    curve_.GetBoundingBox(
        VekCrvLimits(curve_.CreateParam(part.low, part.first), curve_.CreateParam(part.high, part.last)), part.box);
  }

  std::pair<Part, Part> Halve(const Part& part) const {
    Part low = part, high = part;
    // Arcs are shared out first, and only a single arc is cut at its middle value. Arcs 3 to 6
    // become 3 to 4 and 5 to 6.
    if (part.first < part.last) {
      low.last = std::midpoint(part.first, part.last), high.first = low.last + 1;
      low.high = GetSpan(curve_, low.last).second, high.low = GetSpan(curve_, high.first).first;
    } else {
      low.high = high.low = std::midpoint(part.low, part.high);
    }
    Enclose(low), Enclose(high);
    return {low, high};
  }

  // Returns whether the curve goes on in one direction from the start of one part to the end of the other.
  bool GoesOn(const Part& a, const Part& b) const {
    // The hull includes what lies between the parts, since a turn there would let the curve come
    // back. A false answer only leads to further halving, so runs of more than kFew arcs may be
    // refused to save time.
    const Part hull{a.first, b.last, a.low, b.high, {}};
    if (a.first == b.first && a.low == b.low) return IsMonotonous(curve_, {hull});
    if (hull.last - hull.first < kFew && IsMonotonous(curve_, {hull})) return true;
    // On a closed curve, parts near both ends are neighbours across the closing point. With arcs 0
    // to 9, a on 0 to 1 and b on 8 to 9, the hull is too long, but the way round counts 9 - 8 + 1
    // - 0 = 2 and is compared.
    if (!isClosed_ || whole_.last - b.first + a.last - whole_.first >= kFew) return false;
    return IsMonotonous(
        curve_, {{b.first, whole_.last, b.low, whole_.high, {}}, {whole_.first, a.last, whole_.low, a.high, {}}});
  }

  const VekCurve& curve_;
  const double tolerance_;
  Part whole_;
  bool isClosed_;
};

bool MayComeBack(const VekCurve& curve, const VekCrvLimits& limits, double tolerance) {
  return !curve.HasMathCurve() && Search(curve, limits, tolerance).Run();
}

}  // namespace

// The cheap comparison of the curves comes first, and the second curve is searched only if the
// first may come back.
VekReturningCurves::VekReturningCurves(VekSoftwareConfiguration* configuration, const VekCurve* const curves[2],
                                       const VekCrvLimits limits[2], double tolerance)
    : configuration_(configuration),
      curves_{curves[0], curves[1]},
      limits_{limits[0], limits[1]},
      tolerance_(tolerance),
      doBoth_(curves[0] != curves[1] && MayComeBack(*curves[0], limits[0], tolerance) &&
              MayComeBack(*curves[1], limits[1], tolerance)) {}

// Defined here because the header only declares VekCrvLengths, and destroying the unique pointers
// needs the whole type.
VekReturningCurves::~VekReturningCurves() = default;

VekCrvLengths& VekReturningCurves::GetLengths(int side) const {
  std::unique_ptr<VekCrvLengths>& lengths = lengths_[side];
  if (!lengths) {
    lengths = std::make_unique<VekCrvLengths>(configuration_.Get(), curves_[side]);
    lengths->SetCurveInterval(limits_[side].GetLowParam(), limits_[side].GetHighParam());
    lengths->Run();
  }
  return *lengths;
}

bool VekReturningCurves::IsClosed(int side) const {
  const auto look = [&](const VekCrvParam& end) { return curves_[side]->EvalPoint(end); };
  return look(limits_[side].GetLow()).DistanceTo(look(limits_[side].GetHigh())) <= tolerance_;
}

double VekReturningCurves::GetWay(int side, double w) const { return GetLengths(side).GetLengthFromCurveParam(w, 0); }

bool VekReturningCurves::AreEven(const double from[2], const double to[2]) const {
  // Absolute lengths let the curves run in opposite directions. With a tolerance of 0.001 and a
  // way of 100, the ways may differ by max(0.005, 0.1) = 0.1.
  const double ways[2] = {std::fabs(GetWay(0, to[0]) - GetWay(0, from[0])),
                          std::fabs(GetWay(1, to[1]) - GetWay(1, from[1]))};
  return std::fabs(ways[0] - ways[1]) <= std::max(kNear * tolerance_, kEven * ways[0]);
}

bool VekReturningCurves::MayRunTogether(const double from[2], const double to[2]) const {
  if (!AreEven(from, to)) return false;
  double starts[2], ways[2];
  // Signed, unlike in AreEven, so that each curve is followed from its own start towards its own
  // end.
  for (const int i : {0, 1}) starts[i] = GetWay(i, from[i]), ways[i] = GetWay(i, to[i]) - starts[i];
  const int arcs = std::abs(curves_[0]->CreateParam(to[0]).GetArc() - curves_[0]->CreateParam(from[0]).GetArc());
  // With 10 arcs the shares are 1/2, 1/4, 3/4, 1/8 and 7/8. With fewer than two, no point is
  // compared and AreEven alone decides. The slack shrinks towards the ends, where less difference
  // in length can have built up.
  for (int part = 2; part <= arcs; part *= 2)
    for (const double share : {1. / part, 1 - 1. / part}) {
      VekMathPoint at[2];
      for (const int i : {0, 1})
        at[i] = curves_[i]->EvalPoint(
            curves_[i]->CreateParam(GetLengths(i).GetCurveParamFromLength(starts[i] + share * ways[i], 0)));
      const double slack = std::max(kNear * tolerance_, kEven * std::fabs(ways[0]) / part);
      if (at[0].DistanceTo(at[1]) > tolerance_ + 2 * slack) return false;
    }
  return true;
}

bool VekReturningCurves::IsOn(const double ends[2][2], const double w[2]) const {
  double whole[2], shares[2][2];
  int counts[2] = {0, 0};
  for (const int i : {0, 1}) {
    // Each value becomes its share of the stretch, from 0 at ends[0] to 1 at ends[1], also where a
    // curve runs backwards. A stretch without length on either curve has no shares and holds
    // nothing.
    const double start = GetWay(i, ends[0][i]);
    whole[i] = GetWay(i, ends[1][i]) - start;
    const double low = limits_[i].GetLowParam(), high = limits_[i].GetHighParam();
    if (whole[i] == 0) return false;
    shares[i][counts[i]++] = (GetWay(i, w[i]) - start) / whole[i];
    if ((w[i] == low || w[i] == high) && IsClosed(i))  // the closing point stands at both ends
      shares[i][counts[i]++] = (GetWay(i, w[i] == low ? high : low) - start) / whole[i];
  }
  constexpr double kEvenly = 1e-5;  // as a share: curves of unequal length differ all along in about the same measure
  // Five tolerances, as a share of the first way: 0.0005 for a tolerance of 0.001 and a length of
  // 10. On very long stretches this falls below kEvenly times the share, which then decides.
  const double same = kNear * tolerance_ / std::fabs(whole[0]);
  for (int i = 0; i < counts[0]; ++i)
    for (int k = 0; k < counts[1]; ++k)
      if (std::fabs(shares[0][i] - shares[1][k]) <= std::max(same, kEvenly * std::fabs(shares[0][i]))) return true;
  return false;
}

bool VekReturningCurves::LeadAlong(const double ends[2][2], const double low[2], const double high[2]) const {
  double start[2], whole[2];
  for (const int i : {0, 1}) {
    // The ends of a stretch may come in falling order on either curve, hence the min and max.
    if (low[i] < std::min(ends[0][i], ends[1][i]) || high[i] > std::max(ends[0][i], ends[1][i])) return false;
    start[i] = GetWay(i, ends[0][i]), whole[i] = GetWay(i, ends[1][i]) - start[i];
  }
  // The part of the second curve is widened to take in the values that match both ends of the
  // first. If the stretch starts at 0 and 30 and its ways are 10 and -20, a way of 4 on the first
  // leads to 30 + 0.4 * -20 = 22 on the second.
  double from = low[1], to = high[1];
  for (const double w : {low[0], high[0]}) {
    const double there =
        GetLengths(1).GetCurveParamFromLength(start[1] + (GetWay(0, w) - start[0]) / whole[0] * whole[1], 0);
    from = std::min(from, there), to = std::max(to, there);
  }
  const VekCrvParam first = curves_[1]->CreateParam(from), last = curves_[1]->CreateParam(to);
  return last.GetArc() - first.GetArc() < kFew &&
         IsMonotonous(*curves_[1], {{first.GetArc(), last.GetArc(), first.GetLocalParam(), last.GetLocalParam(), {}}});
}
