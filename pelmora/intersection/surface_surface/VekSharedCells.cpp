/*
 * Finds the areas that two surfaces made of flat cells share and returns their borders as loops in
 * both parameter planes. Each near pair of cells gives a common polygon, whose sides are stored as
 * directed pieces between numbered corners. When all polygons are in, sides are cut at corners
 * that lie on them, and pieces run through in opposite directions cancel out. The rest is chained
 * into closed loops, whose straight rows become single sides. Pieces point to their cells, so the
 * cells must stay in place until the loops are made.
 */
#include "VekSharedCells.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "VekBoxTree.h"
#include "VekFlatCell.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekPlacesInSpace.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"

namespace {

using Place = std::array<double, 4>;

// Sides of common parts, joined.
class Borders {
 public:
  explicit Borders(const VekSurSurPair& pair) : pair_(pair) {}

  void Add(const VekFlatCell& a, const VekFlatCell& b, const std::vector<VekSharedCorner>& part);
  std::vector<VekSharedCells::Loop> Join();

 private:
  struct Piece {  // of a side
    const VekFlatCell* cells[2];
    Place start, end;
    size_t from, to;  // numbers of corners
  };
  using Pieces = std::vector<Piece>;

  size_t FindCorner(const Place& x);
  Pieces Divide(const Piece& whole) const;
  Pieces FindUnmatched() const;
  double GetDirection(const Piece& piece, bool isStart) const;
  std::vector<Pieces> Chain(const Pieces& pieces) const;
  bool IsStraight(const Piece* first, const Piece* last) const;
  VekSharedCells::Loop MakeLoop(Pieces chain) const;

  const VekSurSurPair& pair_;
  Pieces pieces_;
  std::vector<Place> corners_;
  std::vector<VekMathPoint> points_;
  VekPlacesInSpace places_;
};

VekMathPoint EvalMiddle(const VekFlatCell* const cells[2], const Place& x) {
  const VekMathPoint first = cells[0]->EvalPoint(x.data());
  return first + 0.5 * (cells[1]->EvalPoint(x.data() + 2) - first);
}

void Borders::Add(const VekFlatCell& a, const VekFlatCell& b, const std::vector<VekSharedCorner>& part) {
  const auto add = [&](const Place& x) {
    const VekFlatCell* const cells[2] = {&a, &b};
    const VekMathPoint point = EvalMiddle(cells, x);
    size_t known = corners_.size();
    // Being near in space isn't enough: a surface can pass one point with different parameters, so
    // these are compared too. The lowest matching number wins, whatever order the corners are
    // visited in.
    places_.VisitNear(point, pair_.resolution, [&](size_t i) {
      if (i < known && points_[i].DistanceTo(point) <= pair_.resolution && pair_.IsSamePlace(corners_[i].data(), x.data()))
        known = i;
    });
    if (known == corners_.size()) corners_.push_back(x), points_.push_back(point), places_.Add(point);
    return known;
  };
  for (size_t i = 0; i < part.size(); ++i) {
    const Place &start = part[i].x, &end = part[(i + 1) % part.size()].x;
    const size_t from = add(start), to = add(end);
    // A side whose ends fall into one corner has no direction and would leave a gap nowhere, so it
    // is skipped.
    if (from != to) pieces_.push_back({{&a, &b}, start, end, from, to});
  }
}

// Cuts a side where other parts have corners on it.
Borders::Pieces Borders::Divide(const Piece& whole) const {
  const VekMathPoint from = points_[whole.from];
  const VekMathVector way = points_[whole.to] - from;
  const double length = way.Norm();
  std::vector<std::pair<double, size_t>> cuts;
  places_.VisitNear(from + 0.5 * way, 0.5 * length, [&](size_t i) {
    const VekMathVector step = points_[i] - from;
    const double along = step * way / length;
    // Leaves out the ends themselves and corners that are beyond them or more than a resolution
    // beside the side.
    if (i == whole.from || i == whole.to || along <= 0 || along >= length ||
        (step - way * (along / length)).Norm() > pair_.resolution)
      return;
    Place x;
    // The corner is inverted on this piece's own cells and must have the same parameters there, or
    // a corner of another sheet at the same point in space would cut the side.
    for (const size_t side : {0, 1}) whole.cells[side]->Invert(points_[i], x.data() + 2 * side);
    if (pair_.IsSamePlace(x.data(), corners_[i].data())) cuts.emplace_back(along, i);
  });
  std::sort(cuts.begin(), cuts.end());
  Pieces pieces;
  Piece piece = whole;
  // With corners 4 and 7 along a side of length 10, the pieces are 0 to 4, 4 to 7 and 7 to 10.
  // Each starts with the very parameters with which the last one ended.
  for (const auto& [along, corner] : cuts) {
    piece.to = corner, piece.end = corners_[corner];
    pieces.push_back(piece);
    piece.from = corner, piece.start = piece.end;
  }
  piece.to = whole.to, piece.end = whole.end;
  pieces.push_back(piece);
  return pieces;
}

// Drops pieces that parts have from both sides.
Borders::Pieces Borders::FindUnmatched() const {
  std::multimap<std::pair<size_t, size_t>, Piece> open;
  // All parts must have been added by now, since a later one can still put a corner on an earlier
  // side.
  for (const Piece& whole : pieces_) {
    VekMathInterruption::Check();
    for (const Piece& piece : Divide(whole)) {
      // Parts keep their area on the left, so two neighbours run through their common side in
      // opposite directions. The piece from 3 to 8 cancels one from 8 to 3.
      const auto twin = open.find({piece.to, piece.from});
      if (twin != open.end())
        open.erase(twin);
      else
        open.emplace(std::pair(piece.from, piece.to), piece);
    }
  }
  Pieces rest;
  for (const auto& [ends, piece] : open) rest.push_back(piece);
  return rest;
}

// In the first parameter plane, away from an end of a piece.
double Borders::GetDirection(const Piece& piece, bool isStart) const {
  const Place &from = isStart ? piece.start : piece.end, &to = isStart ? piece.end : piece.start;
  // The speeds turn parameter steps into lengths, so that angles are compared as they are on the
  // surface.
  return std::atan2((to[1] - from[1]) * piece.cells[0]->GetSpeed(1), (to[0] - from[0]) * piece.cells[0]->GetSpeed(0));
}

// Around an area on its left a piece is followed by the next one clockwise from where it came.
std::vector<Borders::Pieces> Borders::Chain(const Pieces& pieces) const {
  std::multimap<size_t, size_t> leaving;
  for (size_t i = 0; i < pieces.size(); ++i) leaving.emplace(pieces[i].from, i);
  std::vector<bool> isUsed(pieces.size(), false);
  std::vector<Pieces> chains;
  for (size_t start = 0; start < pieces.size(); ++start) {
    if (isUsed[start]) continue;
    Pieces chain;
    for (size_t i = start; i < pieces.size();) {
      isUsed[i] = true;
      chain.push_back(pieces[i]);
      // Only a return to the first corner closes the chain; other corners may be passed more than
      // once.
      if (pieces[i].to == pieces[start].from) break;
      const double back = GetDirection(pieces[i], false);
      const auto [first, last] = leaving.equal_range(pieces[i].to);
      size_t next = pieces.size();
      double least = HUGE_VAL;
      for (auto at = first; at != last; ++at) {
        if (isUsed[at->second]) continue;
        double turn = back - GetDirection(pieces[at->second], true);
        // Brings the turn into the range from 0 to 2 pi. After a piece along +u, back is pi: a
        // next piece at pi / 2 gives pi / 2 and one at -pi / 2 gives 3 pi / 2, so the left turn is
        // taken.
        turn -= Vek2PI * std::floor(turn / Vek2PI);
        if (turn < least) least = turn, next = at->second;
      }
      i = next;
    }
    // A chain that found no next piece before it closed is left out, and its pieces aren't tried
    // again.
    if (chain.back().to == chain.front().from) chains.push_back(chain);
  }
  return chains;
}

// Whether one line in both parameter planes stands for a row of pieces.
bool Borders::IsStraight(const Piece* first, const Piece* last) const {
  constexpr double kStraight = 0.5;  // in resolutions
  const Place &from = first->start, &to = last->end;
  const auto isOn = [&](const Piece& piece, const Place& x) {
    // Finds the nearest place on the line from the first start to the last end, with all four
    // parameters weighted as lengths; along / square is its fraction of the way.
    double along = 0, square = 0, speed[4];
    for (size_t k = 0; k < 4; ++k) {
      speed[k] = piece.cells[k / 2]->GetSpeed(static_cast<int>(k % 2));
      along += (x[k] - from[k]) * (to[k] - from[k]) * speed[k] * speed[k];
      square += (to[k] - from[k]) * (to[k] - from[k]) * speed[k] * speed[k];
    }
    for (size_t k = 0; k < 4; ++k)
      if (std::fabs(std::lerp(from[k], to[k], along / square) - x[k]) * speed[k] > kStraight * pair_.resolution)
        return false;
    return true;
  };
  for (const Piece* piece = first; piece <= last; ++piece) {
    if (piece < last && !isOn(*piece, piece->end)) return false;
    Place middle;
    // The middle in space is tested as well as the ends, because a line that is straight in space
    // can be curved in the parameters of a cell.
    const VekMathPoint place = EvalMiddle(piece->cells, piece->start) +
                               0.5 * (EvalMiddle(piece->cells, piece->end) - EvalMiddle(piece->cells, piece->start));
    for (const size_t side : {0, 1}) piece->cells[side]->Invert(place, middle.data() + 2 * side);
    if (!isOn(*piece, middle)) return false;
  }
  return true;
}

VekSharedCells::Loop Borders::MakeLoop(Pieces chain) const {
  VekSharedCells::Loop loop{{}, {}};
  // Sums up the signed triangles from the origin to each piece. Around the unit square the four
  // sides give 0, 0.5, 0.5 and 0, so 1; the other way round it is -1.
  for (const Piece& piece : chain)
    for (const size_t side : {0, 1})
      loop.areas[side] += 0.5 * (piece.start[2 * side] * piece.end[2 * side + 1] -
                                 piece.end[2 * side] * piece.start[2 * side + 1]);
  // It begins at a corner.
  for (size_t i = 0; i < chain.size(); ++i) {
    // IsStraight walks through adjacent memory, and the first piece's neighbour is at the other
    // end of the chain, hence the copies.
    const Piece around[2] = {chain[i ? i - 1 : chain.size() - 1], chain[i]};
    if (IsStraight(around, around + 1)) continue;
    // Otherwise a straight side that goes on across the start of the chain would come out as two.
    std::rotate(chain.begin(), chain.begin() + static_cast<long>(i), chain.end());
    break;
  }
  for (size_t i = 0; i < chain.size();) {
    size_t last = i;
    while (last + 1 < chain.size() && IsStraight(&chain[i], &chain[last + 1])) ++last;
    const Piece &first = chain[i], &end = chain[last];
    VekSharedCells::Side side;
    // A row of several pieces has passed the test already. A curved side is therefore a single
    // piece, with one pair of cells, and gets 17 nodes.
    const bool isStraight = last > i || IsStraight(&first, &first);
    const int steps = isStraight ? 1 : 16;
    const VekMathPoint from = EvalMiddle(first.cells, first.start);
    const VekMathVector way = EvalMiddle(end.cells, end.end) - from;
    for (int step = 0; step <= steps; ++step) {
      VekSharedCells::Node node{static_cast<double>(step) / steps, step ? end.end : first.start, {}, {}};
      for (const size_t s : {0, 1}) {
        if (isStraight) continue;
        const VekFlatCell& cell = *first.cells[s];
        double* const uv = node.x.data() + 2 * s;
        if (step > 0 && step < steps) cell.Invert(from + node.param * way, uv);
        VekMathVector u, v, mixed;
        cell.EvalDerivatives(uv, u, v, mixed);
        const double area = (u ^ v) * cell.GetNormal();
        // Solves u * d[0] + v * d[1] = goal within the cell's plane by ratios of areas.
        const auto solve = [&](const VekMathVector& goal, double* d) {
          d[0] = (goal ^ v) * cell.GetNormal() / area, d[1] = (u ^ goal) * cell.GetNormal() / area;
        };
        double *const first = node.first.data() + 2 * s, *const second = node.second.data() + 2 * s;
        // The side is straight in space with derivative way, which gives the first derivatives.
        // Its second derivative is zero, so the second ones must make up for the mixed term, 2 *
        // mixed * first[0] * first[1].
        solve(way, first), solve(mixed * (-2 * first[0] * first[1]), second);
      }
      side.push_back(node);
    }
    loop.sides.push_back(side);
    i = last + 1;
  }
  return loop;
}

std::vector<VekSharedCells::Loop> Borders::Join() {
  std::vector<VekSharedCells::Loop> loops;
  for (const Pieces& chain : Chain(FindUnmatched())) loops.push_back(MakeLoop(chain));
  return loops;
}

}  // namespace

std::optional<VekSharedCells> VekSharedCells::Find(const VekSurSurPair& pair) {
  if (pair.surface[0] == pair.surface[1]) return std::nullopt;
  std::vector<VekFlatCell> cells[2];
  for (const int side : {0, 1}) {
    const VekSurface& surface = *pair.surface[side];
    for (const VekSmoothCell& cell : VekFindSmoothCells(surface, pair.limits[side])) {
      const std::optional<VekFlatCell> flat = VekFlatCell::Find(surface, cell, pair.resolution);
      // One cell that isn't flat is enough to give up, even if it is far from the other surface.
      if (!flat) return std::nullopt;
      cells[side].push_back(*flat);
    }
  }
  std::vector<VekMathBox> boxes[2];
  for (const int side : {0, 1})
    for (const VekFlatCell& cell : cells[side]) boxes[side].push_back(cell.GetBox());
  Borders borders(pair);
  // The boxes are in the order of the cells, so the numbers found serve for both.
  for (const auto& [i, j] : VekBoxTree::FindNear(VekBoxTree(boxes[0]), VekBoxTree(boxes[1]), pair.resolution)) {
    VekMathInterruption::Check();
    const VekFlatCell &a = cells[0][static_cast<size_t>(i)], &b = cells[1][static_cast<size_t>(j)];
    borders.Add(a, b, VekFindCommonPart(a, b, pair.resolution));
  }
  // Without common parts the list of borders is empty, which is still an answer, unlike nullopt.
  return VekSharedCells{borders.Join()};
}
