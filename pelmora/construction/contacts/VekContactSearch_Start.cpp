// The cells that a search begins with: combinations of pieces that the conditions do not exclude at first sight.

#include <algorithm>
#include <cmath>

#include "VekBoundTree.h"
#include "VekContactSearch.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekTolerance.h"

// Where a row of pieces lies, in a rectangle along them, and between which directions its tangents are.
struct VekContactSearch::Row {
  double x, y, angle, swing;
  double along, across;  // half the sides

  explicit Row(const Piece& piece)
      : x(piece.at.x),
        y(piece.at.y),
        angle(piece.at.angle),
        swing(piece.swing),
        along(piece.reach),
        across(piece.reach * std::sin(std::min(piece.swing, VekPI / 2))) {}

  void Join(const Row& other) {
    const double between = std::remainder(other.angle - angle, Vek2PI);
    const double from = std::min(-swing, between - other.swing), to = std::max(swing, between + other.swing);
    const double turned = angle + 0.5 * (from + to), cosine = std::cos(turned), sine = std::sin(turned);
    double low[2] = {HUGE_VAL, HUGE_VAL}, high[2] = {-HUGE_VAL, -HUGE_VAL};
    for (const Row* row : {static_cast<const Row*>(this), &other}) {
      const double at[] = {cosine * row->x + sine * row->y, cosine * row->y - sine * row->x};
      const double c = std::cos(row->angle - turned), s = std::sin(row->angle - turned);
      const double reach[] = {row->GetReachAlong(c, s), row->GetReachAlong(s, c)};
      for (int k = 0; k < 2; ++k)
        low[k] = std::min(low[k], at[k] - reach[k]), high[k] = std::max(high[k], at[k] + reach[k]);
    }
    const double middle[] = {0.5 * (low[0] + high[0]), 0.5 * (low[1] + high[1])};
    x = cosine * middle[0] - sine * middle[1], y = sine * middle[0] + cosine * middle[1];
    along = 0.5 * (high[0] - low[0]), across = 0.5 * (high[1] - low[1]);
    angle = turned, swing = std::min(0.5 * (to - from), VekPI);
  }
  // Along a direction with these parts along the row and across it.
  double GetReachAlong(double ahead, double aside) const {
    return along * std::fabs(ahead) + across * std::fabs(aside);
  }
};

// Some pieces of a curve next to each other, or one, or a part of one.
struct VekContactSearch::Stretch {
  VekBoundTree<Row>::Part of;
  int piece;  // -1: several
  Row row;
  double cosine = std::cos(row.angle), sine = std::sin(row.angle);

  State GetMiddle() const { return {row.x, row.y, row.angle}; }
  double GetReachAlong(double x, double y) const {
    return row.GetReachAlong(cosine * x + sine * y, cosine * y - sine * x);
  }
  double GetReach() const { return std::hypot(row.along, row.across); }
};

// The turns of a spiral hold each other, and so do the bounds of its parts. Puts those pieces of a curve with many
// turns next to each other that run side by side, turn by turn: then whole groups of them are left out.
void VekContactSearch::GroupTurns(Curve& curve) const {
  constexpr double kManyTurns = 4;
  std::vector<int>& first = curve.first;
  const auto getState = [&](int piece) -> const State& { return curve.pieces[static_cast<size_t>(piece)].at; };
  double turned = 0, low[2] = {HUGE_VAL, HUGE_VAL}, high[2] = {-HUGE_VAL, -HUGE_VAL};
  for (size_t i = 0; i < first.size(); ++i) {
    const State& at = getState(first[i]);
    if (i > 0) turned += std::remainder(at.angle - getState(first[i - 1]).angle, Vek2PI);
    low[0] = std::min(low[0], at.x), high[0] = std::max(high[0], at.x);
    low[1] = std::min(low[1], at.y), high[1] = std::max(high[1], at.y);
  }
  if (std::fabs(turned) < kManyTurns * Vek2PI) return;
  // Directions count most: a part that turns all round excludes nothing.
  const double size = std::max(high[0] - low[0], high[1] - low[1]);
  const auto get = [&](int piece, int k) {
    const State& at = getState(piece);
    return k == 0 ? at.x : k == 1 ? at.y : size * (k == 2 ? std::cos(at.angle) : std::sin(at.angle));
  };
  size_t places = 1;
  while (places < first.size()) places *= 2;
  const auto sort = [&](const auto& next, size_t start, size_t count) -> void {
    const size_t end = std::min(start + count, first.size()), middle = start + count / 2;
    if (count < 2 || start >= end) return;
    if (middle < end) {
      int widest = 0;
      double most = -1;
      for (int k = 0; k < 4; ++k) {
        double least = HUGE_VAL, greatest = -HUGE_VAL;
        for (size_t i = start; i < end; ++i)
          least = std::min(least, get(first[i], k)), greatest = std::max(greatest, get(first[i], k));
        if (greatest - least > most) most = greatest - least, widest = k;
      }
      const auto at = [&](size_t i) { return first.begin() + static_cast<std::ptrdiff_t>(i); };
      std::nth_element(at(start), at(middle), at(end), [&](int a, int b) { return get(a, widest) < get(b, widest); });
    }
    next(next, start, count / 2), next(next, middle, count / 2);
  };
  sort(sort, 0, places);
}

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
    if (IsLeftOut(stretches) || !MayHold(stretches, effects)) return;
    if (std::all_of(stretches.begin(), stretches.end(), [](const Stretch& stretch) { return stretch.piece >= 0; })) {
      Cell cell{};
      for (size_t k = 0; k < n; ++k) cell.piece[k] = stretches[k].piece;
      cells.push_back(cell);
      return;
    }
    // Where two curves meet, their pieces would be cut for ever.
    double largest = 0;
    for (const Stretch& stretch : stretches)
      if (stretch.piece < 0) largest = std::max(largest, stretch.GetReach());
    const bool isTiny = largest <= tolerance_.Resolution();  // around a touch, where few pieces are left to part
    for (size_t k = 0; k < n; ++k)
      if (stretches[k].piece >= 0 && (isTiny || stretches[k].GetReach() <= largest)) effects[k] = -1;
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

bool VekContactSearch::IsLeftOut(const std::vector<Stretch>& stretches) const {
  if (leftOut_.empty()) return false;
  const auto getPart = [&](size_t k) {
    const int piece = stretches[k].piece;
    return std::array{static_cast<int>(k), piece < 0 ? -1 : curves_[k].pieces[static_cast<size_t>(piece)].cut};
  };
  for (size_t k = 1; k < stretches.size(); ++k)
    for (size_t i = 0; i < k; ++i)
      if (getPart(i)[1] >= 0 && getPart(k)[1] >= 0 && leftOut_.contains({getPart(i), getPart(k)})) return true;
  return false;
}

// Whether the conditions can be met somewhere in these stretches, and how much each leaves open.
bool VekContactSearch::MayHold(const std::vector<Stretch>& stretches, double* effects) const {
  const int n = static_cast<int>(curves_.size()), places = n + static_cast<int>(points_.size());
  State states[2 * kRoom];
  double reach[2 * kRoom] = {}, swing[2 * kRoom] = {};
  for (int k = 0; k < n; ++k) {
    const Stretch& stretch = stretches[static_cast<size_t>(k)];
    states[k] = stretch.GetMiddle(), reach[k] = stretch.GetReach(), effects[k] = swing[k] = stretch.row.swing;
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
      // Where they run alongside, the chord turns little.
      swings[i][k] = swings[k][i] = VekPI;
      if (length > 0) {
        double ahead = 0, aside = 0;
        for (const int own : {i, k}) {
          if (own >= n) continue;
          const Stretch& stretch = stretches[static_cast<size_t>(own)];
          ahead += stretch.GetReachAlong(dx / length, dy / length);
          aside += stretch.GetReachAlong(-dy / length, dx / length);
        }
        if (length > ahead) swings[i][k] = swings[k][i] = std::atan((aside + tolerance_.Epsg()) / (length - ahead));
      }
      if (length > reaches) swings[i][k] = swings[k][i] = std::min(swings[i][k], std::asin(reaches / length));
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
      if (i < n) room += stretches[static_cast<size_t>(i)].GetReachAlong(x, y);
      room += stretches[static_cast<size_t>(k)].GetReachAlong(x, y);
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
