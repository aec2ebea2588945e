#include "VekSharedArea.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekFlatCell.h"
#include "VekFollowLine.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "VekSurfaceCells.h"
#include "pelmora/framework/VekSurfaceTangentFrame.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

VekSharedArea::VekSharedArea(const std::shared_ptr<VekSurSurPair>& pair) : pair_(pair) {
  for (int k = 0; k < 4; ++k) {
    lines_[k] = pair->FindBreaks(k);
    const double low = lines_[k].front(), high = lines_[k].back();
    // Past half a turn no place is the nearest one. Such shells are divided into quarters.
    constexpr double kRound = 0.8;  // of the length: the chord
    double from[4], to[4];
    for (int i = 0; i < 4; ++i) from[i] = to[i] = pair->domain.GetInterval(i).Middle();
    from[k] = low, to[k] = high;
    const double chord = pair->EvalPoint(k / 2, from).DistanceTo(pair->EvalPoint(k / 2, to));
    isDivided_[k] = lines_[k].size() == 2 && chord < kRound * pair->speed[k] * (high - low);
    for (const double share : {0.25, 0.5, 0.75})
      if (isDivided_[k]) lines_[k].insert(lines_[k].end() - 1, std::lerp(low, high, share));
  }
}

// Approximations that are worse than the resolution in places share nothing: they never part clearly.
void VekSharedArea::Explore(const double* place) {
  const size_t borders = borders_.size(), contacts = contacts_.size(), parted = parted_.size();
  parting_ = 0;
  AddCells({place[0], place[1], place[2], place[3]});
  while (!open_.empty()) {
    const auto [cells, given] = open_.back();
    open_.pop_back();
    if (explored_.contains(cells) || !exploredNow_.insert(cells).second) continue;
    const VekCommonPart& part = Compare(cells, given);
    for (const VekCommonPart::Side& side : part.sides)
      if (side.gap <= pair_->resolution) PassSide(cells, part, side);
  }
  std::set<Cells> judged;
  for (const Cells& cells : exploredNow_)
    if (!judged.contains(cells)) LeaveContactOut(cells, judged);
  const bool isKnown = parted_.size() == parted;
  if (parting_ > 0 || !isKnown) borders_.resize(borders), contacts_.resize(contacts);
  if (isKnown) explored_.merge(exploredNow_);
  exploredNow_.clear();
  if (!isKnown) Explore(place);
}

// Sharply folded walls may share an area that no border leads to.
void VekSharedArea::ExploreAll() {
  VekSurfaceCells first(pair_->surface[0], pair_->limits[0]), second(pair_->surface[1], pair_->limits[1]);
  for (const auto& [i, j] : VekSurfaceCells::FindNear(first, second, pair_->resolution)) {
    const VekSurfaceCell &a = first[i], &b = second[j];
    const Place place = {a.c[0], a.c[1], b.c[0], b.c[1]};
    AddCells(place);
    const Cells cells = open_.back().first;
    open_.clear();
    if (!explored_.contains(cells) && AreOne(cells, Compare(cells, place))) Explore(place.data());
  }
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
        for (cells[3] = first[3]; cells[3] <= last[3]; ++cells[3]) open_.emplace_back(cells, place);
}

const VekCommonPart& VekSharedArea::Compare(const Cells& cells, const Place& given) {
  if (const auto at = parts_.find(cells); at != parts_.end()) return at->second;
  VekMathInterruption::Check();
  // Where a surface turns back, a cell lies on itself. Only its neighbours show how far.
  if (pair_->surface[0] == pair_->surface[1] && cells[0] == cells[2] && cells[1] == cells[3])
    return parts_.emplace(cells, VekCommonPart{{}, 0, true}).first->second;
  Place low, high;
  for (size_t k = 0; k < 4; ++k) {
    const size_t cell = static_cast<size_t>(cells[k]);
    low[k] = lines_[k][cell], high[k] = lines_[k][cell + 1];
  }
  return parts_.emplace(cells, VekCommonPart::Find(*pair_, low, high, given)).first->second;
}

VekSharedArea::Cells VekSharedArea::GetWhole(Cells cells) const {
  for (size_t k = 0; k < 4; ++k)
    if (isDivided_[k]) cells[k] = 0;
  return cells;
}

bool VekSharedArea::AreOne(const Cells& cells, const VekCommonPart& part) const {
  return part.areOne && !parted_.contains(GetWhole(cells));
}

bool VekSharedArea::GoBeyond(const VekCommonPart::Side& side, Cells& cells) const {
  bool isThere = true;
  for (size_t k = 0; k < 4; ++k) {
    cells[k] += side.beyond[k];
    isThere = isThere && cells[k] >= 0 && cells[k] + 1 < std::ssize(lines_[k]);
  }
  return isThere;
}

// Whether the surfaces are far apart somewhere beyond a side, before they come together again.
bool VekSharedArea::PartClearly(Cells cells, const VekCommonPart::Side& side) {
  constexpr double kClearly = 5;  // times as far as inside
  const double gap = Compare(cells, side.middle).gap;
  while (GoBeyond(side, cells)) {
    const VekCommonPart& part = Compare(cells, side.middle);
    if (AreOne(cells, part)) return false;
    if (part.gap > kClearly * gap) return true;
  }
  return false;
}

// Whether the surfaces part beside a place as far as they must if they bend everywhere as differently as there. Over an
// area they bend alike, or differ by errors that go up and down.
static bool PartAsTheyBend(const VekSurSurPair& pair, const std::array<double, 4>& x) {
  constexpr double kApart = 4, kLeast = 1. / 3,
                   kMost = 10;  // in resolutions; of that: where a contact ends it bends more
  const VekSurfaceTangentFrame frames[2] = {{pair.surface[0], pair.CreateParam(0, x.data())},
                                            {pair.surface[1], pair.CreateParam(1, x.data())}};
  VekMathVector way, normals[2];
  for (const int side : {0, 1})
    if (!pair.surface[side]->EvalNormal(pair.CreateParam(side, x.data()), normals[side])) return false;
  const auto compareBends = [&](double angle) {
    const double along[2] = {std::cos(angle), std::sin(angle)};
    frames[0].GetTangentVector(along, way);
    double steps[4], curvatures[2];
    for (const int side : {0, 1}) frames[side].GetParamDirection(way, steps + 2 * side);
    pair.system->ComputeCurvaturesAlongDirection(x.data(), steps, curvatures);
    return curvatures[1] - curvatures[0];
  };
  // It changes with the direction like an ellipse, and is greatest along one of its axes.
  const double a = compareBends(0), b = compareBends(VekPI / 4), c = compareBends(VekPI / 2);
  const double bend = compareBends(0.5 * std::atan2(2 * b - a - c, a - c) + (a + c < 0 ? VekPI / 2 : 0));
  const double slope = -(way * normals[1]) / (normals[0] * normals[1]), contact = -slope / bend;
  const double height = (pair.EvalPoint(1, x.data()) - pair.EvalPoint(0, x.data())) * normals[0];
  const double beside = std::sqrt(2 * kApart * pair.resolution / std::fabs(bend));
  if (!std::isfinite(contact) || !std::isfinite(beside)) return false;
  const auto havePartedAt = [&](int side, double step) {
    std::array<double, 4> there = x;
    double steps[2];
    frames[side].GetParamDirection(step * way, steps);
    for (const int d : {0, 1}) there[static_cast<size_t>(2 * side + d)] += steps[d];
    if (!pair.IsInside(side, there.data(), 0)) return false;
    pair.Project(side, there.data());
    if (!pair.IsInside(1 - side, there.data(), 0)) return false;
    const VekMathVector gap = pair.EvalPoint(1, there.data()) - pair.EvalPoint(0, there.data());
    const double share = std::copysign(gap.Norm(), gap * normals[0]) / (height + (slope + 0.5 * bend * step) * step);
    return share > kLeast && share < kMost;
  };
  // Where one surface turns back beside the place, the other one still leads on.
  for (const int side : {0, 1})
    for (const double step : {contact - beside, contact + beside})
      if (havePartedAt(side, step)) return true;
  return false;
}

// Beside a curve on which surfaces touch, they keep within the resolution, too, and where patches end there, their
// parts look like an area. Nearly all parts of it tell that the surfaces only touch, and hardly any part of a real one
// does.
void VekSharedArea::LeaveContactOut(const Cells& start, std::set<Cells>& judged) {
  std::vector<Cells> area;
  const auto add = [&](const Cells& cells, const Place& near) {
    if (AreOne(cells, Compare(cells, near)) && !explored_.contains(cells) && judged.insert(cells).second)
      area.push_back(cells);
  };
  add(start, {});
  constexpr double kLeastSize = 50;  // in resolutions: nothing that is shorter has room for a region
  size_t touching = 0;
  double size = 0;  // of them all together: patches may be small
  VekMathPoint first;
  for (size_t i = 0; i < area.size(); ++i) {
    const Cells cells = area[i];
    const VekCommonPart& part = parts_.at(cells);
    if (part.sides.empty())
      size = HUGE_VAL;  // a cell lies on itself
    else if (PartAsTheyBend(*pair_, part.centre))
      ++touching;
    for (const VekCommonPart::Side& side : part.sides) {
      if (size == 0) first = pair_->EvalPoint(side.start.data());
      size = std::max(size, first.DistanceTo(pair_->EvalPoint(side.end.data())));
      if (Cells beyond = cells; side.gap <= pair_->resolution && GoBeyond(side, beyond)) add(beyond, side.middle);
    }
  }
  if (2 * touching > area.size() || size < kLeastSize * pair_->resolution)
    for (const Cells& cells : area) parted_.insert(GetWhole(cells));
}

// Goes on to the cells beyond a side on which the surfaces touch.
void VekSharedArea::PassSide(const Cells& cells, const VekCommonPart& part, const VekCommonPart::Side& side) {
  const size_t own = static_cast<size_t>(side.k);
  const int way = side.beyond[own];
  Piece piece{side.k, static_cast<size_t>(cells[own] + (way > 0)), side.start, side.middle, side.end, -way};
  const bool areOne = AreOne(cells, part);
  Cells beyond = cells;
  if (!GoBeyond(side, beyond)) {
    if (areOne) AddBorder(cells, piece);
    return;
  }
  open_.emplace_back(beyond, side.middle);
  const VekCommonPart& next = Compare(beyond, side.middle);
  const bool goesOn = AreOne(beyond, next);
  if (areOne) {
    if (!goesOn && next.gap < HUGE_VAL && GetWhole(beyond) == GetWhole(cells)) parted_.insert(GetWhole(cells));
    if (!goesOn) AddBorder(cells, piece), parting_ += PartClearly(cells, side) ? -1 : 1;
    return;
  }
  if (!pair_->system->IsInSingularNeighbourhood(side.middle.data())) {
    crossings_.push_back(side.middle);
    return;
  }
  if (pair_->surface[0] == pair_->surface[1]) {
    if (goesOn && next.sides.empty()) AddFold(piece);
    return;
  }
  if (std::min(part.gap, next.gap) <= pair_->resolution || !EndsAtLines(piece)) return;
  piece.inside = 0;
  if (!IsExplored(beyond)) contacts_.push_back(piece);
  AddCells(side.start), AddCells(side.end);
}

// Cells narrower than a corner have no pieces of their own, as where an approximation rounds a crease. There the piece
// of their neighbour goes on.
void VekSharedArea::AddBorder(const Cells& cells, Piece piece) {
  const size_t along = static_cast<size_t>(piece.k ^ 1);
  const std::vector<double>& lines = lines_[along];
  const double near = kOneCorner * pair_->resolution / pair_->speed[along];
  for (const int way : {-1, 1}) {
    Place& end = way < 0 ? piece.start : piece.end;
    const auto getLine = [&](std::ptrdiff_t cell) { return lines[static_cast<size_t>(cell + (way > 0))]; };
    Cells next = cells;
    if (std::fabs(end[along] - getLine(next[along])) > near) continue;
    for (next[along] += way; next[along] >= 0 && next[along] + 1 < std::ssize(lines); next[along] += way) {
      const size_t cell = static_cast<size_t>(next[along]);
      if (lines[cell + 1] - lines[cell] > near || !AreOne(next, Compare(next, end))) break;
      end[along] = getLine(next[along]);
      pair_->Project(piece.k / 2, end.data());
    }
  }
  borders_.push_back(piece);
}

// Where a surface turns back and lies on itself, each place of the border has an image with both places exchanged.
// Other sides of the area lead from one to the other.
void VekSharedArea::AddFold(const Piece& piece) {
  const auto getImage = [](const Place& x) { return Place{x[2], x[3], x[0], x[1]}; };
  const Piece image{piece.k ^ 2, piece.line, getImage(piece.start), getImage(piece.middle), getImage(piece.end), 0};
  if (std::ranges::any_of(
          borders_, [&](const Piece& known) { return pair_->IsSamePlace(known.middle.data(), piece.middle.data()); }))
    return;
  borders_.push_back(piece), borders_.push_back(image);
  for (const Place& end : {piece.start, piece.end}) borders_.push_back({piece.k ^ 1, 0, end, end, getImage(end), 0});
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
  const auto isOneCorner = [&](const Place& a, const Place& b) {
    const double near = kOneCorner * pair_->resolution;
    return pair_->features[0].IsSamePlace(a.data(), b.data(), near) &&
           pair_->features[1].IsSamePlace(a.data() + 2, b.data() + 2, near);
  };
  for (size_t i = 0; i < pieces.size();) {
    size_t last = i;
    while (last + 1 < pieces.size() && pieces[last + 1].k == pieces[i].k && pieces[last + 1].line == pieces[i].line &&
           pieces[last + 1].inside == pieces[i].inside &&  // areas may touch at a corner
           isOneCorner(pieces[last].end, pieces[last + 1].start))
      ++last;
    const int along = pieces[i].k ^ 1;
    const VekMathInterval range(pieces[i].start[along], pieces[last].end[along]);
    // Cells were compared in some places. Between these, they may be a little farther apart, but a border has no gaps.
    constexpr double kBetween = 2;
    auto curve =
        VekFollowLine(pair_, pieces[i].k, pieces[i].middle.data(), range,
                      areContacts ? VekIntersectionSurSurGen::CurveMarched : VekIntersectionSurSurGen::CurveOnBorder,
                      nullptr, areContacts ? 1 : kBetween);
    if (curve) curves.push_back(std::move(curve));
    i = last + 1;
  }
  return curves;
}
