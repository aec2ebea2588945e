// The cells that a search begins with: combinations of pieces that the conditions do not exclude at first sight.

#include <algorithm>
#include <cmath>

#include "VekBoundTree.h"
#include "VekContactSearch.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekTolerance.h"

// Where a row of pieces lies, in a circle, and between which directions its tangents are.
struct VekContactSearch::Row {
  double low[2], high[2], angle, swing;

  explicit Row(const Piece& piece)
      : low{piece.at.x - piece.reach, piece.at.y - piece.reach},
        high{piece.at.x + piece.reach, piece.at.y + piece.reach},
        angle(piece.at.angle),
        swing(piece.swing) {}

  void Join(const Row& other) {
    for (int k = 0; k < 2; ++k) low[k] = std::min(low[k], other.low[k]), high[k] = std::max(high[k], other.high[k]);
    const double between = std::remainder(other.angle - angle, Vek2PI);
    const double from = std::min(-swing, between - other.swing), to = std::max(swing, between + other.swing);
    angle += 0.5 * (from + to), swing = std::min(0.5 * (to - from), VekPI);
  }
  State GetMiddle() const { return {0.5 * (low[0] + high[0]), 0.5 * (low[1] + high[1]), angle}; }
  double GetReachAlong(double x, double y) const {
    return 0.5 * (std::fabs(x) * (high[0] - low[0]) + std::fabs(y) * (high[1] - low[1]));
  }
  double GetReach() const { return 0.5 * std::hypot(high[0] - low[0], high[1] - low[1]); }
};

// Some pieces of a curve next to each other, or one, or a part of one.
struct VekContactSearch::Stretch {
  VekBoundTree<Row>::Part of;
  int piece;  // -1: several
  Row row;
};

// All curves are followed at once, from the whole ones to their pieces: what two of them exclude needs no look at the
// third, and no piece is much larger than those that it stands beside.
std::vector<VekContactSearch::Cell> VekContactSearch::FindFirstCells() {
  const size_t n = curves_.size();
  std::vector<VekBoundTree<Row>> trees;
  for (const Curve& curve : curves_) {
    std::vector<Row> rows;
    for (const int piece : curve.first) rows.emplace_back(curve.pieces[static_cast<size_t>(piece)]);
    trees.emplace_back(rows);
    if (rows.empty()) return {};
  }
  const auto makeStretch = [&](size_t k, const VekBoundTree<Row>::Part& part) {
    return Stretch{part, part.count == 1 ? curves_[k].first[part.start] : -1, trees[k].Get(part)};
  };
  std::vector<Cell> cells;
  std::vector<Stretch> stretches;
  for (size_t k = 0; k < n; ++k) stretches.push_back(makeStretch(k, trees[k].GetWhole()));
  const auto follow = [&](const auto& next) -> void {
    VekMathInterruption::Check();
    double effects[kRoom];
    if (!MayHold(stretches, effects)) return;
    if (std::all_of(stretches.begin(), stretches.end(), [](const Stretch& stretch) { return stretch.piece >= 0; })) {
      Cell cell{};
      for (size_t k = 0; k < n; ++k) cell.piece[k] = stretches[k].piece;
      cells.push_back(cell);
      return;
    }
    // Where two curves meet, their pieces would be cut for ever.
    double largest = 0;
    for (const Stretch& stretch : stretches)
      if (stretch.piece < 0) largest = std::max(largest, stretch.row.GetReach());
    for (size_t k = 0; k < n; ++k)
      if (stretches[k].piece >= 0 && stretches[k].row.GetReach() <= largest) effects[k] = -1;
    const auto widest = static_cast<size_t>(std::max_element(effects, effects + n) - effects);
    const Stretch whole = stretches[widest];
    if (whole.piece >= 0) {
      const int half = Split(static_cast<int>(widest), whole.piece);
      for (const int piece : {half, half + 1}) {
        stretches[widest] = {whole.of, piece, Row(curves_[widest].pieces[static_cast<size_t>(piece)])};
        next(next);
      }
    } else {
      for (const auto& half : trees[widest].GetHalves(whole.of)) {
        if (half.count == 0) continue;
        stretches[widest] = makeStretch(widest, half);
        next(next);
      }
    }
    stretches[widest] = whole;
  };
  follow(follow);
  return cells;
}

// Whether the conditions can be met somewhere in these stretches, and how much each leaves open.
bool VekContactSearch::MayHold(const std::vector<Stretch>& stretches, double* effects) const {
  const int n = static_cast<int>(curves_.size()), places = n + static_cast<int>(points_.size());
  State states[2 * kRoom];
  double reach[2 * kRoom] = {}, swing[2 * kRoom] = {};
  for (int k = 0; k < n; ++k) {
    const Row& row = stretches[static_cast<size_t>(k)].row;
    states[k] = row.GetMiddle(), reach[k] = row.GetReach(), effects[k] = swing[k] = row.swing;
  }
  std::copy(points_.begin(), points_.end(), states + n);
  if (radius_) {
    // The centres lie beside the places.
    double move = noise_ * radius_->radius;
    Centre centres[2];
    for (int k = 0; k < 2; ++k) {
      centres[k] = k < n ? GetCentre(k, states[k]) : Centre{states[k].x, states[k].y, 0};
      if (k < n) move += reach[k] + 2 * radius_->radius * std::sin(0.5 * std::min(swing[k], VekPI));
      if (k < n) effects[k] += reach[k] / radius_->radius;
    }
    const double apart = std::hypot(centres[0].x - centres[1].x, centres[0].y - centres[1].y);
    return std::fabs(n == 2 ? apart : apart - radius_->radius) <= move * (1 + kSlack);
  }
  double angles[2 * kRoom][2 * kRoom], swings[2 * kRoom][2 * kRoom];  // of chords; half a turn: any direction
  for (int k = 0; k < places; ++k)
    for (int i = 0; i < k; ++i) {
      const double dx = states[k].x - states[i].x, dy = states[k].y - states[i].y;
      const double length = std::hypot(dx, dy), reaches = reach[i] + reach[k];
      angles[i][k] = std::atan2(dy, dx), angles[k][i] = angles[i][k] + VekPI;
      swings[i][k] = swings[k][i] = length > reaches ? std::asin(reaches / length) : VekPI;
      if (!(reaches > 0)) continue;
      for (const int own : {i, k})
        if (own < n) effects[own] = std::max(effects[own], swing[own] + 2 * reach[own] / std::max(length, reaches));
    }
  // Where a curve turns little, the height of the others above it counts, not how long they are.
  Diameters diameters{0, 2 * largestRadius_};
  for (int k = 0; k < n; ++k) {
    const double x = -std::sin(states[k].angle), y = std::cos(states[k].angle), turn = 2 * std::sin(0.5 * swing[k]);
    for (int i = 0; i < places; ++i) {
      if (i == k) continue;
      const double dx = states[i].x - states[k].x, dy = states[i].y - states[k].y, length = std::hypot(dx, dy),
                   reaches = reach[i] + reach[k];
      double room = turn * (length + reaches) + tolerance_.Epsg();
      if (i < n) room += stretches[static_cast<size_t>(i)].row.GetReachAlong(x, y);
      room += std::min(stretches[static_cast<size_t>(k)].row.GetReachAlong(x, y), reach[k] * turn);
      if (!diameters.Narrow(sides_[static_cast<size_t>(k)], dx * x + dy * y, room, length - reaches, length + reaches))
        return false;
    }
  }
  for (const Condition& condition : *conditions_) {
    double sum = -condition.constant, change = noise_;
    for (int k = 0; k < n; ++k) {
      sum += condition.tangents[static_cast<size_t>(k)] * states[k].angle;
      change += std::fabs(condition.tangents[static_cast<size_t>(k)]) * swing[k];
    }
    for (const Chord& chord : condition.chords) {
      sum += chord.factor * angles[chord.from][chord.to];
      change += std::fabs(chord.factor) * swings[chord.from][chord.to];
    }
    if (change < VekPI && std::fabs(std::remainder(sum, Vek2PI)) > change * (1 + kSlack)) return false;
  }
  return true;
}
