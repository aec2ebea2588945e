#include "VekCommonPart.h"

#include <algorithm>
#include <cmath>

#include "VekFlatCell.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"

namespace {

using Place = VekCommonPart::Place;

constexpr int kMostSteps = 40;  // to a place: a few are enough, but where rounding lets them go on for ever

// A cell is evaluated by its own formula, also a hair beyond its sides: so no fold matters.
class Cell {
 public:
  Cell(const VekSurface& surface, const double* low, const double* high)
      : surface_(surface), low_{low[0], low[1]}, high_{high[0], high[1]} {
    const double middle[2] = {0.5 * (low[0] + high[0]), 0.5 * (low[1] + high[1])};
    const VekSurParam param = surface.CreateParam(middle[0], middle[1]);
    patch_[0] = param.GetPatchU(), patch_[1] = param.GetPatchV();
    const Jet jet = Eval(middle);
    for (const int d : {0, 1}) speed_[d] = jet.first[d].Norm();
  }

  double GetSpeed(int d) const { return speed_[d]; }
  VekMathPoint EvalPoint(const double* uv) const {
    double jet[3];
    surface_.EvalJet(patch_[0], patch_[1], uv[0], uv[1], 0, jet);
    return VekMathPoint(jet);
  }
  struct Foot {
    double gap, distance;  // of the point, from the tangent plane there and from the cell
    double speed[2];       // of the parameters there
  };
  Foot Invert(const VekMathPoint& point, double exact, double* uv) const;

 private:
  struct Jet {
    VekMathPoint point;
    VekMathVector first[2];
  };
  Jet Eval(const double* uv) const {
    double jet[9];
    surface_.EvalJet(patch_[0], patch_[1], uv[0], uv[1], 1, jet);
    return {VekMathPoint(jet), {VekMathVector(jet[3], jet[4], jet[5]), VekMathVector(jet[6], jet[7], jet[8])}};
  }

  const VekSurface& surface_;
  int patch_[2];
  const double low_[2], high_[2];
  double speed_[2];  // in space
};

// Moves a place to the one of the cell that is nearest to a point, and from there along its tangents: so points beside
// the cell get places beyond its sides.
Cell::Foot Cell::Invert(const VekMathPoint& point, double exact, double* uv) const {
  constexpr double kInside = 0.01;  // from a pole no way leads out
  double at[2];
  for (const int d : {0, 1})
    at[d] = std::clamp(uv[d], std::lerp(low_[d], high_[d], kInside), std::lerp(high_[d], low_[d], kInside));
  for (int n = 0;; ++n) {
    const Jet jet = Eval(at);
    const VekMathVector left = point - jet.point, &u = jet.first[0], &v = jet.first[1];
    const double squares[2] = {u * u, v * v}, along[2] = {left * u, left * v}, skew = u * v;
    constexpr double kStill = 1e-6;  // of the usual speed: the line is one point
    const auto isStill = [&](int d) { return squares[d] <= kStill * kStill * speed_[d] * speed_[d]; };
    const auto stepAlong = [&](int d) { return isStill(d) ? 0 : along[d] / squares[d]; };
    double steps[2] = {stepAlong(0), stepAlong(1)}, next[2], moved = 0;
    const double area = squares[0] * squares[1] - skew * skew;
    if (!isStill(0) && !isStill(1) && area > kStill * kStill * squares[0] * squares[1])
      for (const int d : {0, 1}) steps[d] = (squares[1 - d] * along[d] - skew * along[1 - d]) / area;
    for (const int d : {0, 1}) next[d] = std::clamp(at[d] + steps[d], low_[d], high_[d]);
    for (const int d : {0, 1})
      if (next[1 - d] == at[1 - d]) next[d] = std::clamp(at[d] + stepAlong(d), low_[d], high_[d]);  // along a side
    for (const int d : {0, 1}) moved = std::max(moved, std::fabs(next[d] - at[d]) * speed_[d]);
    if (moved > exact && n < kMostSteps) {
      std::copy_n(next, 2, at);
      continue;
    }
    for (const int d : {0, 1}) uv[d] = at[d] + steps[d];
    VekMathVector rest = left - steps[0] * u - steps[1] * v;
    Foot foot{0, left.Norm(), {u.Norm(), v.Norm()}};
    for (const int d : {0, 1}) {  // beside a pole, what lies across the line that leads there is beyond a side
      if (!isStill(d)) continue;
      double inside[2] = {at[0], at[1]};
      inside[1 - d] = std::clamp(at[1 - d], std::lerp(low_[1 - d], high_[1 - d], kInside),
                                 std::lerp(high_[1 - d], low_[1 - d], kInside));
      VekMathVector across = Eval(inside).first[d];
      across.Normalize();
      const double beside = rest * across;
      if (!(std::fabs(beside) > exact)) continue;
      uv[d] = (beside > 0 ? high_[d] : low_[d]) + beside / speed_[d];
      foot.speed[d] = speed_[d];
      rest = rest - beside * across;
    }
    foot.gap = rest.Norm();
    return foot;
  }
}

class Comparison {
 public:
  Comparison(const VekSurSurPair& pair, const Place& low, const Place& high, const Place& given)
      : pair_(pair),
        low_(low),
        high_(high),
        near_(kOneCorner * pair.resolution),
        cells_{{*pair.surface[0], low.data(), high.data()}, {*pair.surface[1], low.data() + 2, high.data() + 2}},
        last_(given) {}

  VekCommonPart Run();

 private:
  struct Spot {  // on a side
    double t;    // the unknown that runs along it
    Place x;
    Cell::Foot foot;  // on the other cell
  };
  struct Line {  // a side of a cell
    int k;
    double value;
    std::array<int, 4> one = {};  // sides of the other cell that it runs along: -1 the low one, 1 the high one
  };
  struct Stretch {
    Spot start, end;
  };
  double GetSpeed(int k) const { return cells_[k / 2].GetSpeed(k % 2); }
  Spot Find(const Line& line, double t);
  struct Excess {
    double length;
    size_t k;  // where it is: beyond the low or high side of this unknown
    int way;
    auto operator<=>(const Excess&) const = default;
  };
  double GetExcess(const Spot& spot, size_t k, int way) const {
    return (way < 0 ? low_[k] - spot.x[k] : spot.x[k] - high_[k]) * spot.foot.speed[k % 2];
  }
  Excess GetExcess(const Line& line, const Spot& spot) const;
  bool HasParted(const Line& line, const Spot& spot) {
    const bool isOver = GetExcess(line, spot).length <= near_;
    if (isOver) part_.gap = std::max(part_.gap, spot.foot.gap);
    return isOver && spot.foot.gap > pair_.resolution;
  }
  bool MayPass(const Line& line, const Spot& a, const Spot& b, double slack) const;
  Spot FindEnd(const Line& line, Spot inside, Spot outside, double slack);
  bool Collect(const Line& line, const Spot& a, const Spot& b, std::vector<Stretch>& all);
  void AddSide(int k, bool isHigh);
  void AddPiece(Line line, bool isHigh, const Stretch& stretch);
  void CompareInside();

  const VekSurSurPair& pair_;
  const Place &low_, &high_;
  const double near_;
  const Cell cells_[2];
  Place last_;
  VekCommonPart part_;
};

VekCommonPart Comparison::Run() {
  for (int k = 0; k < 4; ++k) AddSide(k, false), AddSide(k, true);
  if (part_.gap <= pair_.resolution) CompareInside();
  return std::move(part_);
}

Comparison::Spot Comparison::Find(const Line& line, double t) {
  const int side = line.k / 2;
  last_[static_cast<size_t>(line.k)] = line.value, last_[static_cast<size_t>(line.k ^ 1)] = t;
  const Cell::Foot foot = cells_[1 - side].Invert(cells_[side].EvalPoint(last_.data() + 2 * side), pair_.exact,
                                                  last_.data() + 2 - 2 * side);
  return {t, last_, foot};
}

// How far a place of a side lies beyond the other cell; negative for places over it.
Comparison::Excess Comparison::GetExcess(const Line& line, const Spot& spot) const {
  Excess most{-HUGE_VAL, 0, 0};
  const size_t other = line.k < 2 ? 2 : 0;
  for (size_t k = other; k < other + 2; ++k)
    for (const int way : {-1, 1})
      if (line.one[k] != way) most = std::max(most, {GetExcess(spot, k, way), k, way});
  return most;
}

// Whether the straight way between two places comes that near to the other cell.
bool Comparison::MayPass(const Line& line, const Spot& a, const Spot& b, double slack) const {
  double from = 0, to = 1;
  const size_t other = line.k < 2 ? 2 : 0;
  for (size_t k = other; k < other + 2; ++k) {
    const double beside = slack / GetSpeed(static_cast<int>(k)), way = b.x[k] - a.x[k];
    const double low = low_[k] - beside - a.x[k], high = high_[k] + beside - a.x[k];
    if (way == 0 && (low > 0 || high < 0)) return false;
    if (way != 0) from = std::max(from, (way > 0 ? low : high) / way), to = std::min(to, (way > 0 ? high : low) / way);
  }
  return from <= to;
}

// Between a place over the other cell and one beyond it, where the side leaves it.
Comparison::Spot Comparison::FindEnd(const Line& line, Spot inside, Spot outside, double slack) {
  for (int n = 0; n < kMostSteps; ++n) {
    const auto [out, k, way] = GetExcess(line, outside);
    if (out - slack <= pair_.exact) return outside;
    const double in = GetExcess(inside, k, way) - slack;
    if (in >= -pair_.exact) return inside;
    const Spot between = Find(line, std::lerp(inside.t, outside.t, in / (in - out + slack)));
    (GetExcess(line, between).length <= slack ? inside : outside) = between;
  }
  return inside;
}

// Adds what a side has over the other cell between two places. False when they part there.
bool Comparison::Collect(const Line& line, const Spot& a, const Spot& b, std::vector<Stretch>& all) {
  const double speed = GetSpeed(line.k ^ 1);
  if ((b.t - a.t) * speed <= near_) return true;
  const Spot middle = Find(line, 0.5 * (a.t + b.t));
  if (HasParted(line, middle)) return false;
  double bend = 0;  // of the way from the straight one
  const size_t other = line.k < 2 ? 2 : 0;
  for (size_t k = other; k < other + 2; ++k)
    bend = std::max(bend, std::fabs(middle.x[k] - 0.5 * (a.x[k] + b.x[k])) * GetSpeed(static_cast<int>(k)));
  for (const auto& [from, to] : {std::pair(&a, &middle), std::pair(&middle, &b)}) {
    const bool isIn[2] = {GetExcess(line, *from).length <= near_, GetExcess(line, *to).length <= near_};
    if (isIn[0] || isIn[1]) {
      const Spot start = isIn[0] ? *from : FindEnd(line, *to, *from, near_),
                 end = isIn[1] ? *to : FindEnd(line, *from, *to, near_);
      if (!all.empty() && all.back().end.t == start.t)
        all.back().end = end;
      else
        all.push_back({start, end});
    } else if (std::min(from->foot.distance, to->foot.distance) <= near_ + (to->t - from->t) * speed &&
               MayPass(line, *from, *to, near_ + 2 * bend) && !Collect(line, *from, *to, all)) {
      return false;
    }
  }
  return true;
}

void Comparison::AddSide(int k, bool isHigh) {
  const size_t own = static_cast<size_t>(k), along = own ^ 1;
  const Line line{k, isHigh ? high_[own] : low_[own], {}};
  if (pair_.IsPole(k, line.value)) return;
  std::vector<Stretch> stretches;
  const Spot start = Find(line, low_[along]), end = Find(line, high_[along]);
  if (HasParted(line, start) || HasParted(line, end) || !Collect(line, start, end, stretches)) return;
  for (const Stretch& stretch : stretches) AddPiece(line, isHigh, stretch);
}

// Where it runs along a side of the other cell, both count as one. Otherwise it ends just there.
void Comparison::AddPiece(Line line, bool isHigh, const Stretch& stretch) {
  constexpr double kLeaving = 0.99;  // sides that meet at a small angle are that far apart where the stretch ends
  Spot spots[3] = {stretch.start, Find(line, 0.5 * (stretch.start.t + stretch.end.t)), stretch.end};
  const size_t other = line.k < 2 ? 2 : 0;
  for (size_t k = other; k < other + 2; ++k)
    for (const int way : {-1, 1})
      if (std::ranges::all_of(spots,
                              [&](const Spot& spot) { return std::fabs(GetExcess(spot, k, way)) <= kLeaving * near_; }))
        line.one[k] = way;
  const bool isTwin = line.k >= 2 && (line.one[0] || line.one[1]);
  if (isTwin) return;
  const Spot inner =
      *std::ranges::min_element(spots, {}, [&](const Spot& spot) { return GetExcess(line, spot).length; });
  if (GetExcess(line, inner).length > 0) return;
  for (const int i : {0, 2})
    if (GetExcess(line, spots[i]).length > 0) spots[i] = FindEnd(line, inner, spots[i], 0);
  if ((spots[2].t - spots[0].t) * GetSpeed(line.k ^ 1) <= near_) return;
  spots[1] = Find(line, 0.5 * (spots[0].t + spots[2].t));
  for (Spot& spot : spots)
    for (size_t k = other; k < other + 2; ++k)
      spot.x[k] = line.one[k] < 0 ? low_[k] : line.one[k] > 0 ? high_[k] : std::clamp(spot.x[k], low_[k], high_[k]);
  std::array<int, 4> beyond = line.one;
  beyond[static_cast<size_t>(line.k)] = isHigh ? 1 : -1;
  part_.sides.push_back({line.k, beyond, spots[0].x, spots[1].x, spots[2].x,
                         std::max({spots[0].foot.gap, spots[1].foot.gap, spots[2].foot.gap})});
}

void Comparison::CompareInside() {
  Place centre = {};  // not of the ends: a pole has no longitude
  for (const VekCommonPart::Side& side : part_.sides)
    for (size_t k = 0; k < 4; ++k) centre[k] += side.middle[k] / static_cast<double>(part_.sides.size());
  std::vector<double> gaps;
  int side = 0;  // on which places are taken
  const auto compare = [&](const Place& x) {
    last_ = x;
    const Line line{2 * side, x[static_cast<size_t>(2 * side)], {}};
    const Spot spot = Find(line, x[static_cast<size_t>(2 * side + 1)]);
    if (GetExcess(line, spot).length <= 0) gaps.push_back(spot.foot.gap);
  };
  if (part_.sides.size() > 1) {
    compare(centre);
    // On a plane, the centre of a part of a narrow ring lies beside it: the ring itself knows its centre.
    if (gaps.empty()) side = 1, compare(centre);
  }
  if (gaps.empty()) {
    part_ = {{}, HUGE_VAL, false, {}};
    return;
  }
  part_.centre = last_;
  // Surfaces may cross at even distances: so these places are uneven.
  constexpr double kPlaces[][2] = {{0.14, 0.93}, {0.46, 0.52}, {0.81, 0.77}};
  for (const VekCommonPart::Side& border : part_.sides) {
    part_.gap = std::max(part_.gap, border.gap);
    for (const Place* const end : {&border.start, &border.end})
      for (const auto& [along, out] : kPlaces) {
        Place between;
        for (size_t k = 0; k < 4; ++k)
          between[k] = std::lerp(centre[k], std::lerp((*end)[k], border.middle[k], along), out);
        compare(between);
      }
  }
  part_.gap = std::max(part_.gap, *std::ranges::max_element(gaps));
  // Beside the part in which an edited surface is still the same, the first cells are hardly apart but at their far
  // end.
  constexpr double kNothing = 0.1, kFading = 0.005;  // in resolutions; of the greatest gap
  const auto middle = gaps.begin() + static_cast<long>(gaps.size() / 2);
  std::nth_element(gaps.begin(), middle, gaps.end());
  const bool isFading = part_.gap > kNothing * pair_.resolution && *middle < kFading * part_.gap;
  part_.areOne = part_.gap <= pair_.resolution && !isFading;
}

}  // namespace

VekCommonPart VekCommonPart::Find(const VekSurSurPair& pair, const Place& low, const Place& high, const Place& given) {
  return Comparison(pair, low, high, given).Run();
}
