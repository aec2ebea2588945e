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

void VekSharedArea::SetNear(double near) {
  near_ = near;
  follower_.emplace(pair_, GetBeside(near));
}

void VekSharedArea::Explore(const double* place) {
  // Between two borders beside a crossing at a small angle, too, surfaces may keep within the resolution.
  if (!areOne_ && pair_->system->IsInSingularNeighbourhood(place) && ExploreApproximations(place)) return;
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

// The cells that a place lies in.
VekSharedArea::Cells VekSharedArea::FindCells(const Place& place) const {
  Cells cells;
  for (size_t k = 0; k < 4; ++k) {
    const auto next = std::upper_bound(lines_[k].begin() + 1, lines_[k].end() - 1, place[k]);
    cells[k] = next - lines_[k].begin() - 1;
  }
  return cells;
}

const VekCommonPart& VekSharedArea::Compare(const Cells& cells, const Place& given) {
  std::map<Cells, VekCommonPart>& known = compared_[near_];
  if (const auto at = known.find(cells); at != known.end()) return at->second;
  VekMathInterruption::Check();
  VekCommonPart::Cells bounds{{}, {}, near_, GetBeside(near_)};
  for (size_t k = 0; k < 4; ++k) {
    const size_t cell = static_cast<size_t>(cells[k]);
    bounds.low[k] = lines_[k][cell], bounds.high[k] = lines_[k][cell + 1];
  }
  return known.emplace(cells, VekCommonPart::Find(*pair_, *follower_, bounds, given)).first->second;
}

bool VekSharedArea::IsOnLine(const Piece& piece, size_t k, double line) const {
  const double near = GetBeside(near_) * pair_->resolution / pair_->speed[k];
  return std::ranges::all_of(std::array{&piece.start, &piece.middle, &piece.end},
                             [&](const Place* place) { return std::fabs((*place)[k] - line) <= near; });
}

// The cells beyond a side. Where it lies on sides of both cells, these are the next ones of both surfaces.
VekSharedArea::Beyond VekSharedArea::FindBeyond(const Cells& cells, const Piece& piece) const {
  Beyond beyond{cells};
  for (size_t k = 0; k < 4; ++k)
    for (const int isHigh : {0, 1}) {
      if (!IsOnLine(piece, k, lines_[k][static_cast<size_t>(cells[k] + isHigh)])) continue;
      beyond.isTwin |= k / 2 < static_cast<size_t>(piece.k) / 2;
      beyond.cells[k] += isHigh ? 1 : -1;
      beyond.areThere &= beyond.cells[k] >= 0 && beyond.cells[k] + 1 < std::ssize(lines_[k]);
    }
  return beyond;
}

// From cell to cell, as long as they are one.
void VekSharedArea::ExploreAround(const Place& place) {
  std::vector<Start> open = {{FindCells(place), place}}, apart;
  while (!open.empty()) {
    const auto [cells, given] = open.back();
    open.pop_back();
    if (!explored_[near_].insert(cells).second) continue;
    const VekCommonPart& part = Compare(cells, given);
    if (!part.areOne) continue;
    for (const VekCommonPart::Side& side : part.sides) {
      const Piece piece = MakePiece(cells, side);
      const Beyond beyond = FindBeyond(cells, piece);
      if (beyond.isTwin) continue;
      if (beyond.areThere && Compare(beyond.cells, piece.middle).areOne) {
        found_.gaps.push_back(pair_->ComputeGap(piece.middle.data()));
        open.push_back({beyond.cells, piece.middle});
      } else {
        found_.borders.push_back(piece);
        if (beyond.areThere) apart.push_back({beyond.cells, piece.middle});
      }
    }
  }
  FindContacts(std::move(apart));
}

// From the corners of an area lines may go on along which the surfaces only touch: sides of cells that part on both
// sides of them.
void VekSharedArea::FindContacts(std::vector<Start> open) {
  while (!open.empty()) {
    const auto [cells, given] = open.back();
    open.pop_back();
    if (!explored_[near_].insert(cells).second) continue;
    const VekCommonPart& part = Compare(cells, given);
    if (part.areOne) continue;
    for (const VekCommonPart::Side& side : part.sides) {
      const Piece piece = MakePiece(cells, side);
      const Beyond beyond = FindBeyond(cells, piece);
      if (beyond.isTwin || !beyond.areThere || !IsWhole(piece) || Compare(beyond.cells, piece.middle).areOne ||
          !pair_->system->IsInSingularNeighbourhood(piece.middle.data()))
        continue;
      if (!explored_[near_].contains(beyond.cells)) found_.contacts.push_back(piece);
      const size_t along = static_cast<size_t>(piece.k ^ 1);
      for (const int way : {-1, 1}) {
        Cells next = cells;
        next[along] += way;
        if (next[along] >= 0 && next[along] + 1 < std::ssize(lines_[along]))
          open.push_back({next, way > 0 ? piece.end : piece.start});
      }
    }
  }
}

VekSharedArea::Piece VekSharedArea::MakePiece(const Cells& cells, const VekCommonPart::Side& side) const {
  return {side.k,     static_cast<size_t>(cells[static_cast<size_t>(side.k)] + side.isHigh),
          side.start, side.middle,
          side.end,   side.isHigh ? -1 : 1};
}

// Whether it ends on lines that cross it, and not where the surfaces part.
bool VekSharedArea::IsWhole(const Piece& piece) const {
  return std::ranges::all_of(std::array{&piece.start, &piece.end}, [&](const Place* end) {
    for (size_t k = 0; k < 4; ++k) {
      const double near = pair_->resolution / pair_->speed[k];
      if (std::fabs(piece.start[k] - piece.end[k]) > 2 * near &&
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
  const VekOverlapFollower follower(pair_, GetBeside(hasApproximations_ ? kApproximation : kOne));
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
