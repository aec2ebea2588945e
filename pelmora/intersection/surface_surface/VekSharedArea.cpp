#include "VekSharedArea.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekFlatCell.h"
#include "VekMathInterruption.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

// Coincident surfaces are nearer than this part of the resolution. Surfaces that part are soon farther.
constexpr double kOne = 0.1;
// Approximations of one surface may be farther apart everywhere.
constexpr double kApproximation = 1;

// How far lines and borders of both surfaces that are one may lie beside each other, in resolutions.
double GetBeside(double near) { return near == kApproximation ? 1 : 1e-3; }

// Half a turn has no nearest places. It is divided where hardly anything else ends.
constexpr double kShares[] = {0.23, 0.49, 0.76};

// Whether a surface turns far along an unknown, as shells of one piece do.
bool IsRound(const VekSurSurPair& pair, int k) {
  double x[4];
  for (int i = 0; i < 4; ++i) x[i] = pair.domain.GetInterval(i).Middle();
  const auto getTangent = [&](double value) {
    VekMathVector first[2];
    x[k] = value;
    pair.surface[k / 2]->EvalFirstDeriv(pair.CreateParam(k / 2, x), first[0], first[1]);
    return first[k % 2];
  };
  constexpr double kLeastCosine = 0.5;
  const VekMathVector middle = getTangent(x[k]),
                      ends[2] = {getTangent(pair.domain.GetMin(k)), getTangent(pair.domain.GetMax(k))};
  return std::ranges::any_of(
      ends, [&](const VekMathVector& end) { return end * middle < kLeastCosine * end.Norm() * middle.Norm(); });
}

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
    if (lines_[k].size() == 2 && IsRound(*pair, k))
      for (const double share : kShares) lines_[k].push_back(std::lerp(low, high, share));
    std::sort(lines_[k].begin(), lines_[k].end());
    lines_[k].erase(std::unique(lines_[k].begin(), lines_[k].end()), lines_[k].end());
  }
}

bool VekSharedArea::IsCheap() const {
  constexpr size_t kMostPatches = 2500;
  return lines_[0].size() * lines_[1].size() + lines_[2].size() * lines_[3].size() <= kMostPatches;
}

void VekSharedArea::SetNear(double near) {
  near_ = near;
  follower_.emplace(pair_, GetBeside(near));
}

void VekSharedArea::Explore(const double* place) {
  const size_t known = found_.gaps.size();
  SetNear(kApproximation);
  ExploreAround({place[0], place[1], place[2], place[3]});
  hasApproximations_ |= AreApart({found_.gaps.begin() + static_cast<long>(known), found_.gaps.end()});
  return;
  SetNear(kOne);
  ExploreAround({place[0], place[1], place[2], place[3]});
}

// False, and nothing is found, where the border is not where the surfaces are a resolution apart, but where they begin
// to part.
bool VekSharedArea::ExploreApproximations(const double* place) {
  const Found before = found_;
  SetNear(kApproximation);
  ExploreAround({place[0], place[1], place[2], place[3]});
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
            return std::fabs(place[k] - end) <= pair_->resolution / pair_->speed[k];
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
        beyond[border.k] = std::lerp(lines[line], lines[line - border.inside], share);
        follower_->Project(border.k / 2, beyond.data());
        const double gap = pair_->ComputeGap(beyond.data()) / pair_->resolution;
        if (gap > kClearly) return true;
        areTogether = gap <= 1;
        haveParted |= !areTogether;
      }
      if (haveParted && areTogether) break;
    }
  }
  return false;
}

// All pairs of cells that a place lies in, or on the sides of.
void VekSharedArea::AddCells(const Place& place) {
  std::array<std::ptrdiff_t, 4> first, last;
  for (size_t k = 0; k < 4; ++k) {
    const std::vector<double>& lines = lines_[k];
    const double near = kOneCorner * pair_->resolution / pair_->speed[k];
    first[k] = std::upper_bound(lines.begin() + 1, lines.end() - 1, place[k] - near) - lines.begin() - 1;
    last[k] = std::upper_bound(lines.begin() + 1, lines.end() - 1, place[k] + near) - lines.begin() - 1;
  }
  for (Cells cells = first; cells[0] <= last[0]; ++cells[0])
    for (cells[1] = first[1]; cells[1] <= last[1]; ++cells[1])
      for (cells[2] = first[2]; cells[2] <= last[2]; ++cells[2])
        for (cells[3] = first[3]; cells[3] <= last[3]; ++cells[3]) open_.push_back({cells, place});
}

const VekCommonPart& VekSharedArea::Compare(const Cells& cells, const Place& given) {
  if (const auto at = parts_.find(cells); at != parts_.end()) return at->second;
  VekMathInterruption::Check();
  // Where a surface turns back, a cell lies on itself. Only its neighbours show how far.
  if (pair_->surface[0] == pair_->surface[1] && cells[0] == cells[2] && cells[1] == cells[3])
    return parts_.emplace(cells, VekCommonPart{{}, 0}).first->second;
  Place low, high;
  for (size_t k = 0; k < 4; ++k) {
    const size_t cell = static_cast<size_t>(cells[k]);
    low[k] = lines_[k][cell], high[k] = lines_[k][cell + 1];
  }
  return parts_.emplace(cells, VekCommonPart::Find(*pair_, low, high, given)).first->second;
}

// From cell to cell, as long as they are one, or touch along a side.
void VekSharedArea::ExploreAround(const Place& place) {
  const double near = near_ * pair_->resolution;
  AddCells(place);
  while (!open_.empty()) {
    const auto [cells, given] = open_.back();
    open_.pop_back();
    if (!found_.explored.insert(cells).second) continue;
    const VekCommonPart& part = Compare(cells, given);
    const bool areOne = part.gap <= near;
    for (const VekCommonPart::Side& side : part.sides) {
      if (side.gap > near) continue;
      Cells beyond = cells;
      bool isThere = true;  // false beyond the end of a surface
      for (size_t k = 0; k < 4; ++k) {
        beyond[k] += side.beyond[k];
        isThere = isThere && beyond[k] >= 0 && beyond[k] + 1 < std::ssize(lines_[k]);
      }
      const VekCommonPart* const next = isThere ? &Compare(beyond, side.middle) : nullptr;
      const bool goesOn = next && next->gap <= near,
                 isSingular = pair_->system->IsInSingularNeighbourhood(side.middle.data());
      const int way = side.beyond[static_cast<size_t>(side.k)];
      Piece piece{side.k,     static_cast<size_t>(cells[static_cast<size_t>(side.k)] + (way > 0)),
                  side.start, side.middle,
                  side.end,   -way};
      if (areOne && goesOn) found_.gaps.push_back(pair_->ComputeGap(side.middle.data()));
      if (areOne && !goesOn) found_.borders.push_back(piece);
      if (!areOne && goesOn && next->sides.empty() && isSingular) AddFold(piece);
      if (isThere) open_.push_back({beyond, side.middle});
      if (areOne || goesOn || !isThere || !isSingular || !EndsAtLines(piece) || pair_->surface[0] == pair_->surface[1])
        continue;
      piece.inside = 0;
      if (!found_.explored.contains(beyond)) found_.contacts.push_back(piece);
      AddCells(side.start), AddCells(side.end);
    }
  }
}

// Where a surface turns back and lies on itself, each place of the border has an image with both places exchanged.
// Other sides of the area lead from one to the other.
void VekSharedArea::AddFold(const Piece& piece) {
  const auto getImage = [](const Place& x) { return Place{x[2], x[3], x[0], x[1]}; };
  const Piece image{piece.k ^ 2, piece.line, getImage(piece.start), getImage(piece.middle), getImage(piece.end), 0};
  if (std::ranges::any_of(found_.borders, [&](const Piece& known) {
        return pair_->IsSamePlace(known.middle.data(), piece.middle.data());
      }))
    return;
  found_.borders.push_back(piece), found_.borders.push_back(image);
  for (const Place& end : {piece.start, piece.end})
    found_.borders.push_back({piece.k ^ 1, 0, end, end, getImage(end), 0});
}

// Whether it ends on lines that cross it. Two lines that hardly part are no contact between them.
bool VekSharedArea::EndsAtLines(const Piece& piece) const {
  return std::ranges::all_of(std::array{&piece.start, &piece.end}, [&](const Place* end) {
    for (size_t k = 0; k < 4; ++k) {
      const double near = kOneCorner * pair_->resolution / pair_->speed[k];
      if (std::fabs(piece.start[k] - piece.end[k]) > near &&
          std::ranges::any_of(lines_[k], [&](double line) { return std::fabs((*end)[k] - line) <= near; }))
        return true;
    }
    return false;
  });
}

std::vector<std::unique_ptr<VekSurSurResultCurve>> VekSharedArea::MakeCurves(std::vector<Piece> pieces,
                                                                             bool areContacts) const {
  for (Piece& piece : pieces)
    if (piece.start[piece.k ^ 1] > piece.end[piece.k ^ 1]) std::swap(piece.start, piece.end);
  std::sort(pieces.begin(), pieces.end(), [](const Piece& a, const Piece& b) {
    return a.k != b.k ? a.k < b.k : a.line != b.line ? a.line < b.line : a.start[a.k ^ 1] < b.start[b.k ^ 1];
  });
  std::vector<std::unique_ptr<VekSurSurResultCurve>> curves;
  const VekOverlapFollower follower(pair_, kOneCorner);
  for (size_t i = 0; i < pieces.size();) {
    size_t last = i;
    while (last + 1 < pieces.size() && pieces[last + 1].k == pieces[i].k && pieces[last + 1].line == pieces[i].line &&
           pieces[last + 1].inside == pieces[i].inside &&  // areas may touch at a corner
           pair_->IsSamePlace(pieces[last].end.data(), pieces[last + 1].start.data()))
      ++last;
    const int along = pieces[i].k ^ 1;
    const double low = pieces[i].start[along], high = pieces[last].end[along];
    auto curve = follower.Follow(pieces[i].k, pieces[i].middle.data(), low, high, areContacts);
    if (curve) curves.push_back(std::move(curve));
    i = last + 1;
  }
  return curves;
}
