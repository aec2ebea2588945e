/*
 * Keeps found curves as straight chords in a tree of bounds and answers two questions about them.
 * Add cuts a track into chords; both tests first discard boxes that lie beside the place asked for
 * and then examine the chords that remain. Four coordinates are surface parameters, the fifth
 * belongs to the spine.
 */
#include "VekKnownTracks.h"

#include <algorithm>
#include <cmath>

#include "VekBallCell.h"
#include "VekMathSetOfPointsND.h"

void VekKnownTracks::Chord::Join(const Chord& other) {
  for (int c = 0; c < 5; ++c) low[c] = std::min(low[c], other.low[c]), high[c] = std::max(high[c], other.high[c]);
}

void VekKnownTracks::Add(const VekMathSetOfPointsND& track) {
  // A track without a spine leaves the fifth coordinate at zero, so PassThrough finds it only
  // where onSpine contains 0. A single point gives no chord.
  const int n = std::min(track.GetDimension(), 5);
  for (int k = 1; k < track.GetNumberOfPoints(); ++k) {
    Chord chord;
    std::copy_n(track[k - 1], n, chord.from), std::copy_n(track[k], n, chord.to);
    for (int c = 0; c < 5; ++c)
      chord.low[c] = std::min(chord.from[c], chord.to[c]), chord.high[c] = std::max(chord.from[c], chord.to[c]);
    chords_.Set(chords_.GetSize(), chord);
  }
}

bool VekKnownTracks::PassThrough(const VekBallCell& a, const VekBallCell& b, const VekMathInterval& onSpine) const {
  constexpr double kBorder = 0.1;
  double low[5] = {0, 0, 0, 0, onSpine.GetMin()}, high[5] = {0, 0, 0, 0, onSpine.GetMax()};
  for (int c = 0; c < 4; ++c) {
    const VekBallCell& cell = c < 2 ? a : b;
    // A cell from 0 to 1 shrinks to 0.1 to 0.9, so a chord that only grazes its border does not
    // count.
    const double border = kBorder * (cell.high[c % 2] - cell.low[c % 2]);
    low[c] = cell.low[c % 2] + border, high[c] = cell.high[c % 2] - border;
  }
  bool isFound = false;
  const auto mayPass = [&](const Chord& chord) {
    // Once a chord is found the remaining boxes count as beside, which cuts the visit short.
    bool isBeside = isFound;
    for (int c = 0; c < 5 && !isBeside; ++c) isBeside = chord.high[c] < low[c] || chord.low[c] > high[c];
    return !isBeside;
  };
  chords_.VisitWhere(mayPass, [&](size_t k) {
    const double *const p = chords_[k].from, *const q = chords_[k].to;
    double from = 0, to = 1;
    for (int c = 0; c < 5 && from <= to; ++c) {
      // A constant coordinate cannot be divided by; its range is left to mayPass.
      if (p[c] == q[c]) continue;
      const double enters = (low[c] - p[c]) / (q[c] - p[c]), leaves = (high[c] - p[c]) / (q[c] - p[c]);
      // Intersects the shares of the chord within each range: a chord from 0 to 2 against 0.1 to
      // 0.9 keeps 0.05 to 0.45.
      from = std::max(from, std::min(enters, leaves)), to = std::min(to, std::max(enters, leaves));
    }
    isFound = from <= to;
  });
  return isFound;
}

bool VekKnownTracks::Hold(const VekBallCell& a, const VekBallCell& b, const double* x) const {
  constexpr double kNear = 0.01;  // of a cell: more than a track leaves its chords by
  double widths[4];
  for (int c = 0; c < 4; ++c) widths[c] = (c < 2 ? a : b).high[c % 2] - (c < 2 ? a : b).low[c % 2];
  bool isFound = false;
  const auto mayHold = [&](const Chord& chord) {
    bool isBeside = isFound;
    for (int c = 0; c < 4 && !isBeside; ++c)
      isBeside = x[c] < chord.low[c] - kNear * widths[c] || x[c] > chord.high[c] + kNear * widths[c];
    return !isBeside;
  };
  chords_.VisitWhere(mayHold, [&](size_t k) {
    const double *const p = chords_[k].from, *const q = chords_[k].to;
    double chord[4], away[4], square = 0, along = 0;
    for (int c = 0; c < 4; ++c) {
      chord[c] = (q[c] - p[c]) / widths[c], away[c] = (x[c] - p[c]) / widths[c];
      square += chord[c] * chord[c], along += chord[c] * away[c];
    }
    // The nearest place of the chord, kept between its ends; a chord without length is tested as
    // its first point.
    const double share = square > 0 ? std::clamp(along / square, 0., 1.) : 0;
    isFound = true;
    for (int c = 0; c < 4; ++c) isFound = isFound && std::fabs(away[c] - share * chord[c]) <= kNear;
  });
  return isFound;
}
