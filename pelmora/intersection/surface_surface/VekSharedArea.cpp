#include "VekSharedArea.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekMathInterruption.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

// Coincident surfaces are nearer than this part of the resolution. Surfaces that part are soon farther.
constexpr double kOne = 0.1;
// Approximations of one surface may be farther apart everywhere.
constexpr double kApproximation = 1;
constexpr int kSteps = 8;  // between two lines
// In resolutions. A step this short beyond a line leaves the surfaces within the resolution, however steeply they part.
constexpr double kLeastStep = 0.1;
// In resolutions. So near a pole, longitudes on approximations have little in common.
constexpr double kBesidePole = 10;
constexpr double kOnLine = 1e-5;  // in resolutions, what is rounding

// How far lines and borders of both surfaces that are one may lie beside each other, in resolutions.
double GetBeside(double near) { return near == kApproximation ? 1 : 1e-3; }

}  // namespace

VekSharedArea::VekSharedArea(const std::shared_ptr<VekSurSurPair>& pair) : pair_(pair) {
  SetNear(kApproximation);
  for (int k = 0; k < 4; ++k) {
    const double low = pair->domain.GetMin(k), high = pair->domain.GetMax(k);
    std::vector<VekSurLine> all;
    pair->surface[k / 2]->FindLines(all);
    lines_[k] = {low, high};
    for (const VekSurLine& line : all) {
      const double own = k % 2 ? line.b : line.a, other = k % 2 ? line.a : line.b;
      if (own != 0 && other == 0 && line.c / own > low && line.c / own < high) lines_[k].push_back(line.c / own);
    }
    std::sort(lines_[k].begin(), lines_[k].end());
    lines_[k].erase(std::unique(lines_[k].begin(), lines_[k].end()), lines_[k].end());
  }
}

bool VekSharedArea::IsCheap() const {
  constexpr size_t kMostPatches = 2500;
  return lines_[0].size() * lines_[1].size() + lines_[2].size() * lines_[3].size() <= kMostPatches;
}

bool VekSharedArea::Travel(const Place& from, int unknown, int sense, Place& end, Place* middle) const {
  const int side = unknown / 2, other = 1 - side;
  const auto getNear = [&](int k) { return pair_->resolution / pair_->speed[k]; };
  const auto isOne = [&](Place& place) {
    return follower_->Project(side, place.x) && follower_->IsInside(other, place.x) &&
           pair_->ComputeGap(place.x) <= near_ * pair_->resolution;
  };
  const double start = from.x[unknown], near = getNear(unknown);
  const std::vector<double>& own = lines_[unknown];
  const auto next = sense > 0 ? std::upper_bound(own.begin(), own.end(), start + near)
                              : std::lower_bound(own.begin(), own.end(), start - near);
  if (sense > 0 ? next == own.end() : next == own.begin()) return false;
  const double line = sense > 0 ? *next : *(next - 1);
  const bool endsInPole =
      near_ == kApproximation && pair_->IsPole(unknown, line) && std::fabs(line - start) > 2 * kBesidePole * near;
  const double goal = endsInPole ? line - sense * kBesidePole * near : line;
  Place last = from;
  std::vector<Place> way = {from};
  // A long step may lead beyond a line at which the surfaces part: shorter ones come closer to it. Past it they grow.
  const double longest = std::fabs(goal - start) / kSteps;
  double step = std::copysign(longest, goal - start);
  while (last.x[unknown] != goal) {
    VekMathInterruption::Check();
    Place here = last;
    here.x[unknown] = std::fabs(goal - last.x[unknown]) <= 1.001 * std::fabs(step) ? goal : last.x[unknown] + step;
    const bool isReached = follower_->Project(side, here.x);
    // The first line of the other surface on the way, where both still coincide.
    double first = 1;
    int crossed = -1;
    double value = 0;
    for (int k = 2 * other; k < 2 * other + 2 && isReached; ++k)
      for (const double line : lines_[k]) {
        const double before = last.x[k] - line, after = here.x[k] - line;
        const bool isOnLine = std::fabs(after) <= getNear(k);
        if (std::fabs(before) <= getNear(k) || (before * after > 0 && !isOnLine)) continue;
        const double ratio = isOnLine ? 1 : before / (before - after);
        if (ratio < first || crossed < 0) first = ratio, crossed = k, value = line;
      }
    if (crossed < 0) {
      if (!isReached || !isOne(here)) {
        step *= 0.25;
        if (std::fabs(step) < kLeastStep * near) return false;
        continue;
      }
      last = here;
      way.push_back(here);
      step = std::copysign(std::min(2 * std::fabs(step), longest), step);
      continue;
    }
    // The line may lie a little farther. Beyond it the surfaces may part, and come together again where a long step
    // ends.
    const double before = last.x[crossed] - value, after = here.x[crossed] - value;
    double low = last.x[unknown], high = here.x[unknown];
    if (before * after > 0) high += 2 * after / (before - after) * (high - low);
    high = sense > 0 ? std::min(high, goal) : std::max(high, goal);
    Place at = last;
    for (int n = 0; n < 60 && std::fabs(high - low) > 1e-12 * std::fabs(goal - start); ++n) {
      at = last;  // from a place beyond the line, the search for the nearest one would not come back
      at.x[unknown] = 0.5 * (low + high);
      const bool isOnOther = follower_->Project(side, at.x);
      const double left = at.x[crossed] - value;
      (isOnOther && left * before > 0 && std::fabs(left) > kOnLine * getNear(crossed) ? low : high) = at.x[unknown];
    }
    if (!isOne(at)) return false;
    at.x[crossed] = value;
    way.push_back(at);
    break;
  }
  if (endsInPole && last.x[unknown] == goal) last.x[unknown] = line, way.push_back(last);
  end = way.back();
  if (middle) {  // the same place whatever end the way began at
    *middle = way[way.size() / 2];
    if (way.size() == 2)
      for (int k = 0; k < 4; ++k) middle->x[k] = 0.5 * (from.x[k] + end.x[k]);
    middle->x[unknown] = 0.5 * (start + end.x[unknown]);
    if (!isOne(*middle)) return false;
  }
  return std::fabs(end.x[unknown] - start) > near;
}

std::pair<long, long> VekSharedArea::GetCell(const Place& place) const {
  constexpr double kCell = 100;  // in resolutions
  const auto count = [&](int d) { return std::lround(place.x[d] * pair_->speed[d] / (kCell * pair_->resolution)); };
  return {count(0), count(1)};
}

bool VekSharedArea::IsKnown(const Place& place, const Places& known) const {
  const auto [u, v] = GetCell(place);
  for (long i = -1; i <= 1; ++i)
    for (long j = -1; j <= 1; ++j)
      if (const auto near = known.find({u + i, v + j}); near != known.end())
        for (const Place& other : near->second)
          if (pair_->IsSamePlace(other.x, place.x)) return true;
  return false;
}

bool VekSharedArea::IsNew(const Place& place, Places& known) const {
  if (IsKnown(place, known)) return false;
  known[GetCell(place)].push_back(place);
  return true;
}

void VekSharedArea::SetNear(double near) {
  near_ = near;
  follower_.emplace(pair_, GetBeside(near));
}

void VekSharedArea::Explore(const double* place) {
  // Between two borders beside a crossing at a small angle, too, surfaces may keep within the resolution.
  if (!areOne_ && pair_->system->IsInSingularNeighbourhood(place) && ExploreApproximations(place)) return;
  SetNear(kOne);
  ExploreAround(place);
}

// False, and nothing is found, where the border is not where the surfaces are a resolution apart, but where they begin
// to part.
bool VekSharedArea::ExploreApproximations(const double* place) {
  const Found before = found_;
  SetNear(kApproximation);
  ExploreAround(place);
  // Where one of them bends sharply, they part at once. Where one ends, on a line of the other one or just beside it,
  // they don't part.
  const auto isInside = [&](const Piece& piece) {
    const auto isBend = [&](const VekCrease& crease) {
      return crease.k == piece.k && crease.value == lines_[piece.k][piece.line];
    };
    return !IsOnOuterBorder(piece) && std::ranges::none_of(pair_->creases, isBend);
  };
  std::vector<Piece> inner;
  std::copy_if(found_.borders.begin() + static_cast<long>(before.borders.size()), found_.borders.end(),
               std::back_inserter(inner), isInside);
  const auto contacts = found_.contacts.begin() + static_cast<long>(before.contacts.size());
  const bool areApart = AreApart({found_.gaps.begin() + static_cast<long>(before.gaps.size()), found_.gaps.end()});
  const auto areChanges = [&] {
    return 2 * std::ranges::count_if(inner, [&](const Piece& piece) { return PartClearly(piece); }) >=
           std::ssize(inner);
  };
  if (inner.empty() ? contacts == found_.contacts.end() : areApart && areChanges()) {
    hasApproximations_ |= areApart;
    return true;
  }
  areOne_ = !inner.empty() || std::any_of(contacts, found_.contacts.end(), isInside);
  found_ = before;
  return false;
}

// Whether a piece runs where one of the surfaces ends.
bool VekSharedArea::IsOnOuterBorder(const Piece& piece) const {
  for (int k = 0; k < 4; ++k)
    for (const double end : {lines_[k].front(), lines_[k].back()})
      if (std::ranges::all_of(std::array{piece.start, piece.middle, piece.end}, [&](const Place& place) {
            return std::fabs(place.x[k] - end) <= pair_->resolution / pair_->speed[k];
          }))
        return true;
  return false;
}

// Whether surfaces with these gaps at places that they share are not one there. A few places may lie where they begin
// to part.
bool VekSharedArea::AreApart(std::vector<double> gaps) const {
  constexpr double kSame = 0.01;  // in resolutions
  if (gaps.empty()) return false;
  const auto middle = gaps.begin() + static_cast<long>(gaps.size() / 2);
  std::nth_element(gaps.begin(), middle, gaps.end());
  return *middle > kSame * pair_->resolution;
}

// Whether a border is one because a surface was changed beyond it, and not because the approximation is worse there. A
// change begins so smoothly that only the patches behind the next one may show it.
bool VekSharedArea::PartClearly(const Piece& border) const {
  constexpr double kClearly = 20;  // in resolutions
  const std::vector<double>& lines = lines_[border.k];
  for (const Place& place : {border.start, border.middle, border.end}) {
    Place beyond = place;
    bool haveParted = false;
    for (size_t line = border.line; line > 0 && line + 1 < lines.size(); line -= border.inside) {
      bool areTogether = false;
      for (const double share : {0.5, 1.}) {
        beyond.x[border.k] = std::lerp(lines[line], lines[line - border.inside], share);
        follower_->Project(border.k / 2, beyond.x);
        const double gap = pair_->ComputeGap(beyond.x) / pair_->resolution;
        if (gap > kClearly) return true;
        areTogether = gap <= 1;
        haveParted |= !areTogether;
      }
      if (haveParted && areTogether) break;
    }
  }
  return false;
}


// The cells that a place lies in.
VekSharedArea::Pair VekSharedArea::FindPair(const Place& place) const {
  Pair pair;
  for (size_t k = 0; k < 4; ++k) {
    const auto next = std::upper_bound(lines_[k].begin() + 1, lines_[k].end() - 1, place.x[k]);
    pair[k] = next - lines_[k].begin() - 1;
  }
  return pair;
}

// What two cells share: its sides. Empty when they are not one.
const VekSharedArea::Common& VekSharedArea::Compare(const Pair& cells, const Place& inside) {
  const auto [at, isNew] = pairs_.try_emplace(cells);
  if (!isNew) return at->second;
  VekMathInterruption::Check();
  std::vector<Piece>& pieces = at->second.sides;
  const auto getLow = [&](int k) { return lines_[k][static_cast<size_t>(cells[static_cast<size_t>(k)])]; };
  const auto getHigh = [&](int k) { return lines_[k][static_cast<size_t>(cells[static_cast<size_t>(k)]) + 1]; };
  const auto isIn = [&](int side, const Place& place) {
    for (int k = 2 * side; k < 2 * side + 2; ++k) {
      const double near = GetBeside(near_) * pair_->resolution / pair_->speed[k];
      if (place.x[k] < getLow(k) - near || place.x[k] > getHigh(k) + near) return false;
    }
    return true;
  };
  bool haveParted = false;
  std::vector<Place> shared = {inside};
  const auto getWay = [&](int side, double u, double v, const Place& from) {
    return std::hypot((u - from.x[2 * side]) / (getHigh(2 * side) - getLow(2 * side)),
                      (v - from.x[2 * side + 1]) / (getHigh(2 * side + 1) - getLow(2 * side + 1)));
  };
  const auto project = [&](int side, double u, double v, Place& place) {  // whether it lies in both cells
    place = *std::ranges::min_element(
        shared, [&](const Place& a, const Place& b) { return getWay(side, u, v, a) < getWay(side, u, v, b); });
    const double way = getWay(side, u, v, place);
    place.x[2 * side] = u, place.x[2 * side + 1] = v;
    follower_->Project(side, place.x);
    for (int k = 2 - 2 * side; k < 4 - 2 * side; ++k) {  // past its seam the other surface goes on
      const VekMathInterval range = pair_->domain.GetInterval(k);
      const double near = pair_->resolution / pair_->speed[k];
      if (!pair_->features[k / 2].IsClosed(k % 2)) continue;
      if (place.x[k] < range.GetMin() - near) place.x[k] += range.Length();
      if (place.x[k] > range.GetMax() + near) place.x[k] -= range.Length();
    }
    if (!isIn(1 - side, place)) return false;
    const bool isShared = pair_->ComputeGap(place.x) <= near_ * pair_->resolution;
    haveParted |= !isShared;
    constexpr double kBeside = 0.1;
    if (isShared && way > kBeside) shared.push_back(place);
    return isShared;
  };
  Place place;
  // On a seam the place may belong to the other side of it.
  for (const int side : {0, 1}) {
    constexpr double kInwards = 0.05;
    const double u = std::lerp(inside.x[2 * side], 0.5 * (getLow(2 * side) + getHigh(2 * side)), kInwards),
                 v = std::lerp(inside.x[2 * side + 1], 0.5 * (getLow(2 * side + 1) + getHigh(2 * side + 1)), kInwards);
    if (!project(side, u, v, place)) continue;
    shared = {place};
    break;
  }
  haveParted = false;
  constexpr int kGrid = 5;
  // The smaller cell: around a large one, the nearest place may be far away.
  const auto getSize = [&](int side) {
    return (getHigh(2 * side) - getLow(2 * side)) * pair_->speed[2 * side] * (getHigh(2 * side + 1) - getLow(2 * side + 1)) *
           pair_->speed[2 * side + 1];
  };
  const int smaller = getSize(0) <= getSize(1) ? 0 : 1;
  {
    const int side = smaller;
    std::vector<std::array<double, 2>> grid;
    for (int i = 0; i < kGrid; ++i)
      for (int j = 0; j < kGrid; ++j)
        grid.push_back({std::lerp(getLow(2 * side), getHigh(2 * side), (i + 0.5) / kGrid),
                        std::lerp(getLow(2 * side + 1), getHigh(2 * side + 1), (j + 0.5) / kGrid)});
    std::ranges::sort(grid, {}, [&](const auto& uv) { return getWay(side, uv[0], uv[1], inside); });
    for (const auto& [u, v] : grid)
      if (!haveParted) project(side, u, v, place);
  }
  for (const int k : {2 * smaller, 2 * smaller + 1, 2 - 2 * smaller, 3 - 2 * smaller}) {
    if (k == 2 - 2 * smaller) at->second.areOne = !haveParted;
    for (const bool isHigh : {false, true}) {
      const size_t line = static_cast<size_t>(cells[static_cast<size_t>(k)]) + isHigh;
      if (pair_->IsPole(k, lines_[k][line])) continue;
      const double low = getLow(k ^ 1), high = getHigh(k ^ 1);
      const auto isShared = [&](double t, Place& x) {
        return k % 2 ? project(k / 2, t, lines_[k][line], x) : project(k / 2, lines_[k][line], t, x);
      };
      constexpr int kSamples = 8;
      double start = 0;
      bool wasIn = false;
      const auto bisect = [&](double in, double out) {
        for (int n = 0; n < 50; ++n) (isShared(0.5 * (in + out), place) ? in : out) = 0.5 * (in + out);
        return in;
      };
      for (int i = 0; i <= kSamples + 1; ++i) {
        const double t = std::lerp(low, high, static_cast<double>(i) / kSamples),
                     last = std::lerp(low, high, (i - 1.) / kSamples);
        const bool isInNow = i <= kSamples && isShared(t, place);
        if (isInNow && !wasIn) start = i == 0 ? t : bisect(t, last);
        if (!isInNow && wasIn) {
          const double end = i > kSamples ? high : bisect(last, t);
          const double besidePole = kBesidePole * pair_->resolution / pair_->speed[k ^ 1];
          if ((end - start) * pair_->speed[k ^ 1] > 2 * pair_->resolution) {
            Piece piece{k, line, {}, {}, {}, isHigh ? -1 : 1};
            if (isShared(start, piece.start) && isShared(0.5 * (start + end), piece.middle) && isShared(end, piece.end))
              pieces.push_back(piece);
          }
          // So near a pole, longitudes on approximations have little in common.
          if (!pieces.empty() && pieces.back().k == k && pieces.back().line == line) {
            if (start - low <= besidePole && pair_->IsPole(k ^ 1, low)) pieces.back().start.x[k ^ 1] = low;
            if (high - end <= besidePole && pair_->IsPole(k ^ 1, high)) pieces.back().end.x[k ^ 1] = high;
          }
        }
        wasIn = isInNow;
      }
    }
  }
  at->second.areOne &= !pieces.empty();
  return at->second;
}

// The cells beyond a side. Lines of both surfaces may be one there.
VekSharedArea::Beyond VekSharedArea::FindBeyond(const Pair& cells, const Piece& piece) const {
  Beyond beyond{cells};
  for (size_t k = 0; k < 4; ++k) {
    const double near = std::max(GetBeside(near_), 1e-3) * pair_->resolution / pair_->speed[k];
    for (const int end : {0, 1}) {
      const double line = lines_[k][static_cast<size_t>(cells[k] + end)];
      if (std::fabs(piece.start.x[k] - line) > near || std::fabs(piece.middle.x[k] - line) > near ||
          std::fabs(piece.end.x[k] - line) > near)
        continue;
      beyond.isTwin |= static_cast<int>(k) < piece.k && static_cast<int>(k) / 2 != piece.k / 2;
      beyond.cells[k] = cells[k] + (end ? 1 : -1);
      beyond.isNowhere |= beyond.cells[k] < 0 || beyond.cells[k] + 1 >= std::ssize(lines_[k]);
    }
  }
  return beyond;
}

void VekSharedArea::ExploreAround(const double* given) {
  const Place seed{{given[0], given[1], given[2], given[3]}};
  std::vector<std::pair<Pair, Place>> open = {{FindPair(seed), seed}}, apart;
  if (pairsNear_ != near_) pairs_.clear(), known_.clear(), pairsNear_ = near_;
  while (!open.empty()) {
    const auto [cells, place] = open.back();
    open.pop_back();
    if (!known_.insert(cells).second) continue;
    const Common common = Compare(cells, place);
    for (const Piece& piece : common.sides) {
      const Beyond beyond = FindBeyond(cells, piece);
      if (!common.areOne || beyond.isTwin) continue;
      if (beyond.isNowhere || !Compare(beyond.cells, piece.middle).areOne) {
        found_.borders.push_back(piece);
        if (!beyond.isNowhere) apart.emplace_back(beyond.cells, piece.middle);
      } else {
        found_.gaps.push_back(pair_->ComputeGap(piece.middle.x));
        open.emplace_back(beyond.cells, piece.middle);
      }
    }
  }
  while (!apart.empty()) {
    const auto [cells, place] = apart.back();
    apart.pop_back();
    if (!known_.insert(cells).second) continue;
    const Common common = Compare(cells, place);
    for (const Piece& piece : common.sides) {
      const Beyond beyond = FindBeyond(cells, piece);
      const auto endsOnLine = [&](const Place& end) {  // and not where the surfaces part
        for (int k = 0; k < 4; ++k)
          for (const double line : lines_[k])
            if (std::fabs(piece.start.x[k] - piece.end.x[k]) * pair_->speed[k] > 2 * pair_->resolution &&
                std::fabs(end.x[k] - line) <= GetBeside(near_) * pair_->resolution / pair_->speed[k])
              return true;
        return false;
      };
      if (!endsOnLine(piece.start) || !endsOnLine(piece.end)) continue;
      if (common.areOne || beyond.isTwin || beyond.isNowhere || Compare(beyond.cells, piece.middle).areOne ||
          !pair_->system->IsInSingularNeighbourhood(piece.middle.x))
        continue;
      if (IsNew(piece.middle, found_.middles)) found_.contacts.push_back(piece), found_.contacts.back().inside = 0;
      for (const int way : {-1, 1}) {  // along it
        Pair next = cells;
        next[static_cast<size_t>(piece.k ^ 1)] += way;
        const std::ptrdiff_t at = next[static_cast<size_t>(piece.k ^ 1)];
        if (at >= 0 && at + 1 < std::ssize(lines_[piece.k ^ 1])) apart.emplace_back(next, way > 0 ? piece.end : piece.start);
      }
    }
  }
}

std::vector<std::unique_ptr<VekSurSurResultCurve>> VekSharedArea::MakeCurves(std::vector<Piece> pieces,
                                                                             bool areContacts) const {
  for (Piece& piece : pieces)
    if (piece.start.x[piece.k ^ 1] > piece.end.x[piece.k ^ 1]) std::swap(piece.start, piece.end);
  std::sort(pieces.begin(), pieces.end(), [](const Piece& a, const Piece& b) {
    return a.k != b.k ? a.k < b.k : a.line != b.line ? a.line < b.line : a.start.x[a.k ^ 1] < b.start.x[b.k ^ 1];
  });
  std::vector<std::unique_ptr<VekSurSurResultCurve>> curves;
  const VekOverlapFollower follower(pair_, GetBeside(hasApproximations_ ? kApproximation : kOne));
  for (size_t i = 0; i < pieces.size();) {
    size_t last = i;
    while (last + 1 < pieces.size() && pieces[last + 1].k == pieces[i].k && pieces[last + 1].line == pieces[i].line &&
           pieces[last + 1].inside == pieces[i].inside &&  // areas may touch at a corner
           pair_->IsSamePlace(pieces[last].end.x, pieces[last + 1].start.x))
      ++last;
    const int along = pieces[i].k ^ 1;
    const double low = pieces[i].start.x[along], high = pieces[last].end.x[along];
    auto curve = follower.Follow(pieces[i].k, pieces[i].middle.x, low, high, areContacts);
    if (curve) curves.push_back(std::move(curve));
    i = last + 1;
  }
  return curves;
}
