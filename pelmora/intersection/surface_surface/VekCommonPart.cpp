#include "VekCommonPart.h"

#include <algorithm>
#include <cmath>

#include "VekBisect.h"
#include "VekOverlapFollower.h"
#include "VekSurSurPair.h"

namespace {

using Place = VekCommonPart::Place;

class Comparison {
 public:
  Comparison(const VekSurSurPair& pair, const VekOverlapFollower& follower, const VekCommonPart::Cells& cells)
      : pair_(pair), follower_(follower), cells_(cells), low_(cells.low), high_(cells.high) {}

  VekCommonPart Run(const Place& given);

 private:
  bool IsInside(int side, const Place& x) const;
  double GetSize(size_t side) const;
  double GetWay(int side, double u, double v, const Place& from) const;
  bool Find(int side, double u, double v, Place& x);
  void FindStart(const Place& given);
  void CompareInside(int side);
  void AddSide(int k, bool isHigh);

  const VekSurSurPair& pair_;
  const VekOverlapFollower& follower_;
  const VekCommonPart::Cells& cells_;
  const Place &low_, &high_;
  std::vector<Place> known_;  // places that both have: the nearest one starts the search for another one
  bool haveParted_ = false;
  std::vector<VekCommonPart::Side> sides_;
};

VekCommonPart Comparison::Run(const Place& given) {
  FindStart(given);
  // The smaller cell decides. From places of a large one that are far from it, the nearest place may be anywhere.
  const int first = GetSize(0) <= GetSize(1) ? 0 : 1, second = 1 - first;
  CompareInside(first);
  for (const int k : {2 * first, 2 * first + 1}) AddSide(k, false), AddSide(k, true);
  const bool areOne = !haveParted_;
  for (const int k : {2 * second, 2 * second + 1}) AddSide(k, false), AddSide(k, true);
  return {areOne && !sides_.empty(), sides_};
}

double Comparison::GetSize(size_t side) const {
  double size = 1;
  for (const size_t k : {2 * side, 2 * side + 1}) size *= (high_[k] - low_[k]) * pair_.speed[k];
  return size;
}

bool Comparison::IsInside(int side, const Place& x) const {
  for (size_t k = 2 * static_cast<size_t>(side); k < 2 * static_cast<size_t>(side) + 2; ++k) {
    const double slack = cells_.beside * pair_.resolution / pair_.speed[k];
    if (x[k] < low_[k] - slack || x[k] > high_[k] + slack) return false;
  }
  return true;
}

// In widths of the cell.
double Comparison::GetWay(int side, double u, double v, const Place& from) const {
  const size_t k = 2 * static_cast<size_t>(side);
  return std::hypot((u - from[k]) / (high_[k] - low_[k]), (v - from[k + 1]) / (high_[k + 1] - low_[k + 1]));
}

// Gives the place on the other cell to one on a cell; false where that does not lie over it, or has parted from it.
bool Comparison::Find(int side, double u, double v, Place& x) {
  x = *std::ranges::min_element(
      known_, [&](const Place& a, const Place& b) { return GetWay(side, u, v, a) < GetWay(side, u, v, b); });
  const double way = GetWay(side, u, v, x);
  x[2 * static_cast<size_t>(side)] = u, x[2 * static_cast<size_t>(side) + 1] = v;
  follower_.Project(side, x.data());
  for (int k = 2 - 2 * side; k < 4 - 2 * side; ++k) {  // past its seam the other surface goes on
    double& value = x[static_cast<size_t>(k)];
    const VekMathInterval range = pair_.domain.GetInterval(k);
    const double near = pair_.resolution / pair_.speed[k];
    if (!pair_.features[k / 2].IsClosed(k % 2)) continue;
    if (value < range.GetMin() - near) value += range.Length();
    if (value > range.GetMax() + near) value -= range.Length();
  }
  if (!IsInside(1 - side, x)) return false;
  const bool isShared = pair_.ComputeGap(x.data()) <= cells_.near * pair_.resolution;
  haveParted_ |= !isShared;
  constexpr double kFar = 0.1;
  if (isShared && way > kFar) known_.push_back(x);
  return isShared;
}

// On a seam the given place may belong to its other side.
void Comparison::FindStart(const Place& given) {
  known_ = {given};
  constexpr double kInwards = 0.05;
  for (const int side : {0, 1}) {
    const size_t k = 2 * static_cast<size_t>(side);
    Place x;
    if (!Find(side, std::lerp(given[k], 0.5 * (low_[k] + high_[k]), kInwards),
              std::lerp(given[k + 1], 0.5 * (low_[k + 1] + high_[k + 1]), kInwards), x))
      continue;
    known_ = {x};
    break;
  }
  haveParted_ = false;
}

void Comparison::CompareInside(int side) {
  constexpr int kPlaces = 5;  // along each parameter
  const size_t k = 2 * static_cast<size_t>(side);
  std::vector<std::array<double, 2>> grid;
  for (int i = 0; i < kPlaces; ++i)
    for (int j = 0; j < kPlaces; ++j)
      grid.push_back({std::lerp(low_[k], high_[k], (i + 0.5) / kPlaces),
                      std::lerp(low_[k + 1], high_[k + 1], (j + 0.5) / kPlaces)});
  const Place start = known_[0];
  std::ranges::sort(grid, {}, [&](const auto& uv) { return GetWay(side, uv[0], uv[1], start); });
  Place x;
  for (size_t i = 0; i < grid.size() && !haveParted_; ++i) Find(side, grid[i][0], grid[i][1], x);
}

void Comparison::AddSide(int k, bool isHigh) {
  constexpr int kSteps = 8;
  const size_t own = static_cast<size_t>(k), along = own ^ 1;
  const double value = isHigh ? high_[own] : low_[own], low = low_[along], high = high_[along];
  if (pair_.IsPole(k, value)) return;
  const auto find = [&](double t, Place& x) { return k % 2 ? Find(k / 2, t, value, x) : Find(k / 2, value, t, x); };
  Place x;
  const auto isShared = [&](double t) { return find(t, x); };
  const auto getStep = [&](int i) {
    return i == kSteps ? high : std::lerp(low, high, static_cast<double>(i) / kSteps);
  };
  const auto add = [&](double start, double end) {
    VekCommonPart::Side side{k, isHigh, {}, {}, {}};
    if ((end - start) * pair_.speed[along] <= 2 * pair_.resolution || !find(start, side.start) ||
        !find(0.5 * (start + end), side.middle) || !find(end, side.end))
      return;
    // So near a pole, longitudes on approximations have little in common.
    constexpr double kBesidePole = 10;  // in resolutions
    const double beside = kBesidePole * pair_.resolution / pair_.speed[along];
    if (start - low <= beside && pair_.IsPole(k ^ 1, low)) side.start[along] = low;
    if (high - end <= beside && pair_.IsPole(k ^ 1, high)) side.end[along] = high;
    sides_.push_back(side);
  };
  bool wasShared = isShared(low);
  double start = low;
  for (int i = 1; i <= kSteps; ++i) {
    const bool isNow = isShared(getStep(i));
    if (isNow && !wasShared) start = VekBisect(getStep(i), getStep(i - 1), isShared).inside;
    if (!isNow && wasShared) add(start, VekBisect(getStep(i - 1), getStep(i), isShared).inside);
    wasShared = isNow;
  }
  if (wasShared) add(start, high);
}

}  // namespace

VekCommonPart VekCommonPart::Find(const VekSurSurPair& pair, const VekOverlapFollower& follower, const Cells& cells,
                                  const Place& given) {
  return Comparison(pair, follower, cells).Run(given);
}
