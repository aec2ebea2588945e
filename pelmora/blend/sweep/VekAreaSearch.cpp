#include "VekAreaSearch.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numeric>

#include "VekGroups.h"
#include "VekMathInterruption.h"

// Where whole areas miss by nothing, no line runs.
bool VekAreaSearch::IsBetween(const Attempt& a, const Attempt& b) const {
  return (a.miss < 0) != (b.miss < 0) && std::fabs(a.miss - b.miss) > least_;
}

bool VekAreaSearch::IsOnBorder(const Cell& cell, int k) const {
  return cell.at[0][0]->x[size_t(k)] <= domain_.GetMin(k) || cell.at[1][1]->x[size_t(k)] >= domain_.GetMax(k);
}

// A blend that is hidden inside runs round a place where the miss is greatest or least. At a saddle blends only pass
// each other, or cross: a march from there would lead from one to the other.
static bool IsSaddle(const VekAreaSearch::Attempt* const (&grid)[3][3]) {
  const double uu = grid[0][1]->miss - 2 * grid[1][1]->miss + grid[2][1]->miss,
               vv = grid[1][0]->miss - 2 * grid[1][1]->miss + grid[1][2]->miss,
               uv = (grid[0][0]->miss - grid[0][2]->miss - grid[2][0]->miss + grid[2][2]->miss) / 4;
  return uu * vv < uv * uv;
}

// Whether a blend may run through the cell without a change of sides between its corners. `bends`: how far the miss
// leaves a straight way along each unknown, about.
bool VekAreaSearch::MayHide(const Cell& cell, const double* bends) const {
  constexpr double kUnseen = 2;   // samples show at least half of how a miss bends
  constexpr double kOfSlope = 4;  // what bends by one leaves its mean slope by so much at the ends
  const Attempt &low = *cell.at[0][0], &high = *cell.at[1][1];
  const double bend = kUnseen * (bends[0] + bends[1]);
  double nearest = std::numeric_limits<double>::infinity();
  bool isCrossed = false;
  for (const auto& pair : cell.at)
    for (const Attempt* const one : pair)
      nearest = std::min(nearest, std::fabs(one->miss)), isCrossed = isCrossed || IsBetween(low, *one);
  if (!isCrossed) return bend - nearest > least_;
  if (bend <= least_) return false;
  // Beside the one that is seen, there is room for another one only where the miss turns back.
  bool turnsBack[2];
  for (const size_t k : {0, 1}) {
    const double ways[2] = {(k == 0 ? cell.at[1][0] : cell.at[0][1])->miss - low.miss,
                            high.miss - (k == 0 ? cell.at[0][1] : cell.at[1][0])->miss};
    turnsBack[k] =
        ways[0] * ways[1] <= 0 || std::min(std::fabs(ways[0]), std::fabs(ways[1])) <= kOfSlope * kUnseen * bends[k];
  }
  return (turnsBack[0] && turnsBack[1]) || (IsOnBorder(cell, 0) && turnsBack[1]) ||
         (IsOnBorder(cell, 1) && turnsBack[0]);
}

// Halves a cell along both unknowns. Adds what may still hide something to the open cells.
void VekAreaSearch::Search(const Cell& cell) {
  constexpr double kLeap = 0.75;  // each halving leaves a quarter of a smooth bend, half of an edge, and all of a leap
  const Attempt &low = *cell.at[0][0], &high = *cell.at[1][1];
  const Attempt* grid[3][3] = {};
  for (const size_t i : {0, 1})
    for (const size_t j : {0, 1}) grid[2 * i][2 * j] = cell.at[i][j];
  for (const auto& [i, j] : {std::array<size_t, 2>{1, 1}, {0, 1}, {1, 0}, {1, 2}, {2, 1}}) {
    const double uv[2] = {i == 1 ? std::midpoint(low.x[0], high.x[0]) : grid[i][0]->x[0],
                          j == 1 ? std::midpoint(low.x[1], high.x[1]) : grid[0][j]->x[1]};
    const Attempts there = attempt_(uv);
    const Attempt* const next = leaps_.FindNext(low, there);
    if (!next) return;
    grid[i][j] = &made_.emplace_back(*next);
  }
  double bends[2] = {0, 0};
  for (const size_t k : {0, 1, 2}) {
    bends[0] = std::max(bends[0], std::fabs(grid[0][k]->miss - 2 * grid[1][k]->miss + grid[2][k]->miss) / 8);
    bends[1] = std::max(bends[1], std::fabs(grid[k][0]->miss - 2 * grid[k][1]->miss + grid[k][2]->miss) / 8);
  }
  if (!(bends[0] + bends[1] <= kLeap * cell.bend)) return;
  if (IsSaddle(grid) && !IsOnBorder(cell, 0) && !IsOnBorder(cell, 1)) return;
  for (const size_t i : {0, 1})
    for (const size_t j : {0, 1}) {
      const Cell part = {{{grid[i][j], grid[i][j + 1]}, {grid[i + 1][j], grid[i + 1][j + 1]}}, bends[0] + bends[1]};
      if (IsBetween(*part.at[0][0], *part.at[0][1]))
        lines_.push_back({{VekGuessBetween(*part.at[0][0], *part.at[0][1]), 0}});
      else if (IsBetween(*part.at[0][0], *part.at[1][0]))
        lines_.push_back({{VekGuessBetween(*part.at[0][0], *part.at[1][0]), 1}});
      else if (IsBetween(*part.at[0][0], *part.at[1][1]))
        lines_.push_back({{VekGuessBetween(*part.at[0][1], *part.at[1][1]), 1}});
      if (MayHide(part, bends)) open_.push_back(part);
    }
}

std::vector<VekAreaSearch::Line> VekAreaSearch::Run(const VekSideSamples& surface) {
  const size_t columns = size_t(surface.columns), rows = surface.places.size() / columns, strides[2] = {columns, 1};
  lines_.clear(), open_.clear(), made_.clear();
  std::vector<Attempts> all;
  std::vector<size_t> first = {0};  // of the attempts at each place
  all.reserve(surface.places.size()), first.reserve(surface.places.size() + 1);
  for (const VekSideSamples::Place& place : surface.places) {
    VekMathInterruption::Check();
    all.push_back(attempt_(place.param));
    first.push_back(first.back() + all.back().size());
  }
  // Each attempt, and those that go on with it along both unknowns.
  constexpr size_t kNone = std::numeric_limits<size_t>::max();
  struct Node {
    const Attempt* own;
    size_t next[2] = {kNone, kNone};
    double slopes[2] = {}, bends[2] = {};  // of the miss: to the next one, and there
    size_t lines[2] = {kNone, kNone};      // that pass between it and the next one
  };
  std::vector<Node> nodes;
  nodes.reserve(first.back());
  for (size_t place = 0; place < all.size(); ++place)
    for (const Attempt& one : all[place]) {
      nodes.push_back({&one});
      for (const size_t k : {0, 1}) {
        if (k == 0 ? place / columns + 1 == rows : place % columns + 1 == columns) continue;
        const size_t behind = place + strides[k];
        const Attempt* const next = leaps_.FindNext(one, all[behind]);
        if (!next) continue;
        nodes.back().next[k] = first[behind] + size_t(next - all[behind].data());
        nodes.back().slopes[k] = (next->miss - one.miss) / (next->x[k] - one.x[k]);
      }
    }
  constexpr double kUnknown = std::numeric_limits<double>::infinity();
  std::vector<Guess> guesses;
  for (Node& node : nodes)
    for (const size_t k : {0, 1}) {
      if (node.next[k] == kNone) continue;
      Node& next = nodes[node.next[k]];
      if (next.next[k] != kNone)
        next.bends[k] = std::max(next.bends[k], 2 * std::fabs((next.slopes[k] - node.slopes[k]) /
                                                              (nodes[next.next[k]].own->x[k] - node.own->x[k])));
      if (!IsBetween(*node.own, *next.own)) continue;
      const Guess guess = {VekGuessBetween(*node.own, *next.own), int(1 - k)};
      if (!domain_.ContainsPoint(guess.x.data(), 0)) continue;
      node.lines[k] = guesses.size(), guesses.push_back(guess);
    }
  VekGroups onLines(guesses.size());
  std::vector<bool> isBesideSaddle(guesses.size());
  for (const Node& node : nodes) {
    if (node.next[0] == kNone || node.next[1] == kNone) continue;
    const Node &besideU = nodes[node.next[0]], &besideV = nodes[node.next[1]];
    if (besideU.next[1] == kNone) continue;
    const Node& opposite = nodes[besideU.next[1]];
    const Cell cell = {{{node.own, besideV.own}, {besideU.own, opposite.own}}, kUnknown};
    std::vector<size_t> crossed;
    for (const size_t guess : {node.lines[0], node.lines[1], besideU.lines[1], besideV.lines[0]})
      if (guess != kNone) crossed.push_back(guess);
    if (crossed.size() == 4)  // a saddle
      for (const size_t guess : crossed) isBesideSaddle[guess] = true;
    if (crossed.size() == 2 && goesOn_(guesses[crossed[0]].x, guesses[crossed[1]].x))
      onLines.Join(crossed[0], crossed[1]);
    double bends[2];
    for (const size_t k : {0, 1}) {
      const double step = opposite.own->x[k] - node.own->x[k];
      bends[k] = std::max({node.bends[k], besideU.bends[k], besideV.bends[k], opposite.bends[k]}) * step * step / 8;
    }
    if (MayHide(cell, bends)) open_.push_back(cell);
  }
  // The largest cells first. On smooth surfaces few are open, and soon none. Rough ones always have some: there it ends
  // with as many samples again as were taken before.
  for (; !open_.empty() && made_.size() < surface.places.size(); open_.pop_front()) {
    VekMathInterruption::Check();
    Search(open_.front());
  }
  std::vector<size_t> lines(guesses.size(), kNone);
  for (size_t guess = 0; guess < guesses.size(); ++guess) {
    if (isBesideSaddle[guess]) continue;
    size_t& line = lines[onLines.Find(guess)];
    if (line == kNone) line = lines_.size(), lines_.emplace_back();
    lines_[line].push_back(std::move(guesses[guess]));
  }
  return std::move(lines_);
}
