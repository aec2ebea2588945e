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
    isWide_ = true, hasApproximations_ |= areApart;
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

void VekSharedArea::ExploreAround(const double* given) {
  Place place{{given[0], given[1], given[2], given[3]}}, wall, end;
  // From the middle to a line, and along it to a crossing. All lines of the area are connected.
  for (const int k : {0, 1})
    for (const int sense : {1, -1}) {
      if (!Travel(place, k, sense, wall, nullptr)) continue;
      for (int m = 0; m < 4; ++m) {
        const bool isOnLine =
            std::any_of(lines_[m].begin(), lines_[m].end(), [&](double line) { return line == wall.x[m]; });
        for (const int way : {1, -1})
          if (isOnLine && Travel(wall, m ^ 1, way, end, nullptr) && IsNew(end, found_.crossings)) open_.push_back(end);
      }
      while (!open_.empty()) {
        const Place crossing = open_.back();
        open_.pop_back();
        Walk(crossing);
      }
      return;
    }
}

void VekSharedArea::Walk(const Place& crossing) {
  const double apart = GetBeside(near_) * pair_->resolution;  // as lines may be that are one
  for (int k = 0; k < 4; ++k)
    for (size_t line = 0; line < lines_[k].size(); ++line) {
      if (std::fabs(lines_[k][line] - crossing.x[k]) > apart / pair_->speed[k]) continue;
      Place from = crossing;
      from.x[k] = lines_[k][line];
      for (const int sense : {1, -1}) {
        Piece piece{k, line, from, {}, {}};
        if (!Travel(from, k ^ 1, sense, piece.end, &piece.middle)) continue;
        // From its other end, or on a line of the other surface that is the same.
        if (!IsNew(piece.middle, found_.walked[k]) || IsKnown(piece.middle, found_.inside)) continue;
        // Where one pole lies beside the other surface, most of a patch may be so near it that only the far corner
        // shows that the surfaces part.
        const auto isSharedBeside = [&](const Place& place, int way) {
          Place beside;
          if (!Travel(place, k, way, beside, nullptr)) return false;
          // The way may end at a line of the other surface just before its own: by as much as the surfaces are apart.
          const double near = near_ * pair_->resolution / pair_->speed[k];
          const auto own =
              std::ranges::find_if(lines_[k], [&](double line) { return std::fabs(line - beside.x[k]) <= near; });
          if (own == lines_[k].end() || pair_->IsPole(k, *own)) return true;
          Place ends[2];
          const bool reaches[2] = {Travel(beside, k ^ 1, 1, ends[0], nullptr),
                                   Travel(beside, k ^ 1, -1, ends[1], nullptr)};
          if (reaches[0] && reaches[1]) return true;
          // The way may end at a corner of the area itself: where the line leaves one of the other surface, only one
          // side of it belongs to the area, and none where that surface has its own corner.
          const auto isOnLine = [&](int m) {
            return std::ranges::any_of(lines_[m], [&](double line) {
              return std::fabs(line - beside.x[m]) <= near_ * pair_->resolution / pair_->speed[m];
            });
          };
          const int other = k < 2 ? 2 : 0;
          if (!reaches[0] && !reaches[1]) return isOnLine(other) && isOnLine(other + 1);
          const Place& end = ends[reaches[0] ? 0 : 1];
          const auto isLeft = [&](int m) {
            return isOnLine(m) && std::fabs(end.x[m] - beside.x[m]) > pair_->resolution / pair_->speed[m];
          };
          return isLeft(other) || isLeft(other + 1);
        };
        const auto countSides = [&](const Place& place) {
          return isSharedBeside(place, 1) + isSharedBeside(place, -1);
        };
        Place place = piece.middle;
        const auto isBorderNear = [&](const Place& end) {
          for (int i = 0; i < 4; ++i) place.x[i] = std::lerp(piece.middle.x[i], end.x[i], 0.4);
          return follower_->Project(k / 2, place.x) && countSides(place) == 1;
        };
        int sides = countSides(piece.middle);
        // A curve along which the surfaces cross may leave the area just there.
        if (sides == 2 && isBorderNear(from) && isBorderNear(piece.end)) sides = 1;
        // Surfaces that nearly coincide keep within the resolution as far as the next line.
        const auto partBeside = [&](size_t next) {
          if (next >= lines_[k].size()) return true;
          for (const Place& place : {piece.start, piece.middle, piece.end})
            for (const double share : {0.5, 1.}) {
              Place beside = place;
              beside.x[k] = std::lerp(lines_[k][line], lines_[k][next], share);
              if (!follower_->Project(k / 2, beside.x)) return true;
            }
          return false;
        };
        // They only cross there, or the line is a pole, which is one place.
        if (sides == 0 && (!pair_->system->IsInSingularNeighbourhood(piece.middle.x) || pair_->IsPole(k, from.x[k]) ||
                           !partBeside(line + 1) || !partBeside(line - 1)))
          continue;
        if (sides == 0 && IsNew(piece.middle, found_.middles)) found_.contacts.push_back(piece);
        if (sides == 2 && IsNew(piece.middle, found_.inside)) found_.gaps.push_back(pair_->ComputeGap(piece.middle.x));
        if (IsNew(piece.end, found_.crossings)) open_.push_back(piece.end);
        if (sides == 1 && IsNew(piece.middle, found_.middles)) {
          piece.inside = isSharedBeside(place, 1) ? 1 : -1;
          found_.borders.push_back(piece);
        }
      }
    }
}

// Whether a curve runs between both values of an unknown.
bool VekSharedArea::IsWhole(VekSurSurResultCurve& curve, int unknown, double low, double high) const {
  double ends[2][4];
  curve.GetExtremities(ends[0], ends[1]);
  return std::fabs(ends[1][unknown] - ends[0][unknown]) >= high - low - pair_->resolution / pair_->speed[unknown];
}

std::vector<std::unique_ptr<VekSurSurResultCurve>> VekSharedArea::MakeCurves(std::vector<Piece> pieces,
                                                                             bool areContacts) const {
  for (Piece& piece : pieces)
    if (piece.start.x[piece.k ^ 1] > piece.end.x[piece.k ^ 1]) std::swap(piece.start, piece.end);
  std::sort(pieces.begin(), pieces.end(), [](const Piece& a, const Piece& b) {
    return a.k != b.k ? a.k < b.k : a.line != b.line ? a.line < b.line : a.start.x[a.k ^ 1] < b.start.x[b.k ^ 1];
  });
  std::vector<std::unique_ptr<VekSurSurResultCurve>> curves;
  const VekOverlapFollower follower(pair_, GetBeside(hasApproximations_ ? kApproximation : kOne)),
      wide(pair_, GetBeside(kApproximation));
  for (size_t i = 0; i < pieces.size();) {
    size_t last = i;
    while (last + 1 < pieces.size() && pieces[last + 1].k == pieces[i].k && pieces[last + 1].line == pieces[i].line &&
           pieces[last + 1].inside == pieces[i].inside &&  // areas may touch at a corner
           pair_->IsSamePlace(pieces[last].end.x, pieces[last + 1].start.x))
      ++last;
    const int along = pieces[i].k ^ 1;
    const double low = pieces[i].start.x[along], high = pieces[last].end.x[along];
    auto curve = follower.Follow(pieces[i].k, pieces[i].middle.x, low, high, areContacts);
    // Lines that rounding has put beside each other may leave the other surface on the way.
    if (isWide_ && (!curve || !IsWhole(*curve, along, low, high)))
      curve = wide.Follow(pieces[i].k, pieces[i].middle.x, low, high, areContacts);
    if (curve) curves.push_back(std::move(curve));
    i = last + 1;
  }
  return curves;
}
