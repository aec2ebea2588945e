// The cells that a search begins with: combinations of pieces that the conditions do not exclude at first sight.

#include <algorithm>
#include <cmath>

#include "VekBoundTree.h"
#include "VekContactSearch.h"
#include "VekMathConstants.h"

// Where a row of pieces lies, in a circle, and between which directions its tangents are.
struct VekContactSearch::Row {
  double low[2], high[2], angle, swing;

  explicit Row(const Piece& piece)
      : low{piece.at.x - piece.reach, piece.at.y - piece.reach},
        high{piece.at.x + piece.reach, piece.at.y + piece.reach},
        angle(piece.at.angle),
        swing(piece.swing) {}
  explicit Row(const State& point) : low{point.x, point.y}, high{point.x, point.y}, angle(0), swing(0) {}

  void Join(const Row& other) {
    for (int k = 0; k < 2; ++k) low[k] = std::min(low[k], other.low[k]), high[k] = std::max(high[k], other.high[k]);
    const double between = std::remainder(other.angle - angle, Vek2PI);
    const double from = std::min(-swing, between - other.swing), to = std::max(swing, between + other.swing);
    angle += 0.5 * (from + to), swing = std::min(0.5 * (to - from), VekPI);
  }
  State GetMiddle() const { return {0.5 * (low[0] + high[0]), 0.5 * (low[1] + high[1]), angle}; }
  double GetReach() const { return 0.5 * std::hypot(high[0] - low[0], high[1] - low[1]); }
};

std::vector<VekContactSearch::Cell> VekContactSearch::FindFirstCells() const {
  const size_t n = curves_.size();
  std::vector<VekBoundTree<Row>> trees;
  for (const Curve& curve : curves_) {
    std::vector<Row> rows;
    for (const int piece : curve.first) rows.emplace_back(curve.pieces[static_cast<size_t>(piece)]);
    trees.emplace_back(rows);
  }
  std::vector<Row> places;  // those that are chosen already
  std::vector<Cell> cells;
  Cell cell{};
  const auto choose = [&](const auto& next, size_t k) -> void {
    if (k == n) {
      cells.push_back(cell);
      return;
    }
    trees[k].VisitWhere(
        [&](const Row& row) {
          places.push_back(row);
          const bool mayHold = MayHold(places);
          places.pop_back();
          return mayHold;
        },
        [&](size_t i) {
          places.push_back(trees[k][i]);
          cell.piece[k] = curves_[k].first[i];
          next(next, k + 1);
          places.pop_back();
        });
  };
  choose(choose, 0);
  return cells;
}

// Whether the conditions between the first curves, and the points, can be met somewhere in these rows.
bool VekContactSearch::MayHold(const std::vector<Row>& rows) const {
  const int n = static_cast<int>(curves_.size()), known = static_cast<int>(rows.size());
  State states[2 * kRoom];
  double reach[2 * kRoom] = {}, swing[2 * kRoom] = {};
  for (int k = 0; k < known; ++k)
    states[k] = rows[static_cast<size_t>(k)].GetMiddle(), reach[k] = rows[static_cast<size_t>(k)].GetReach(),
    swing[k] = rows[static_cast<size_t>(k)].swing;
  std::copy(points_.begin(), points_.end(), states + n);
  if (radius_) {
    if (known < n) return true;
    // The centres lie beside the places.
    double move = noise_ * radius_->radius;
    Centre centres[2];
    for (int k = 0; k < 2; ++k) {
      centres[k] = k < n ? GetCentre(k, states[k]) : Centre{states[k].x, states[k].y, 0};
      if (k < n) move += reach[k] + 2 * radius_->radius * std::sin(0.5 * std::min(swing[k], VekPI));
    }
    const double apart = std::hypot(centres[0].x - centres[1].x, centres[0].y - centres[1].y);
    return std::fabs(n == 2 ? apart : apart - radius_->radius) <= move * (1 + kSlack);
  }
  const auto isKnown = [&](int k) { return k < known || k >= n; };
  for (const Condition& condition : *conditions_) {
    double sum = -condition.constant, change = noise_;
    bool isDecided = true;
    for (int k = 0; k < n; ++k) {
      if (condition.tangents[static_cast<size_t>(k)] == 0) continue;
      isDecided = isDecided && isKnown(k);
      sum += condition.tangents[static_cast<size_t>(k)] * states[k].angle;
      change += std::fabs(condition.tangents[static_cast<size_t>(k)]) * swing[k];
    }
    for (const Chord& chord : condition.chords) {
      if (!isDecided || !isKnown(chord.from) || !isKnown(chord.to)) {
        isDecided = false;
        break;
      }
      const double dx = states[chord.to].x - states[chord.from].x, dy = states[chord.to].y - states[chord.from].y;
      const double length = std::hypot(dx, dy), reaches = reach[chord.from] + reach[chord.to];
      isDecided = length > reaches;  // else the chord has any direction
      if (!isDecided) break;
      sum += chord.factor * std::atan2(dy, dx);
      change += std::fabs(chord.factor) * std::asin(reaches / length);
    }
    if (isDecided && std::fabs(std::remainder(sum, Vek2PI)) > change * (1 + kSlack)) return false;
  }
  return true;
}
