#include "VekKnownTracks.h"

#include <algorithm>
#include <cmath>

#include "VekBallCell.h"
#include "VekMathSetOfPointsND.h"

void VekKnownTracks::Add(const VekMathSetOfPointsND& track) {
  for (int k = 0; k < track.GetNumberOfPoints(); ++k) {
    Place place;
    std::copy_n(track[k], std::min(track.GetDimension(), 5), place.x);
    place.isFirst = k == 0;
    places_.push_back(place);
  }
}

bool VekKnownTracks::PassThrough(const VekBallCell& a, const VekBallCell& b, const VekMathInterval& onSpine) const {
  constexpr double kBorder = 0.1;
  double low[5] = {0, 0, 0, 0, onSpine.GetMin()}, high[5] = {0, 0, 0, 0, onSpine.GetMax()};
  for (int c = 0; c < 4; ++c) {
    const VekBallCell& cell = c < 2 ? a : b;
    const double border = kBorder * (cell.high[c % 2] - cell.low[c % 2]);
    low[c] = cell.low[c % 2] + border, high[c] = cell.high[c % 2] - border;
  }
  for (size_t k = 1; k < places_.size(); ++k) {
    if (places_[k].isFirst) continue;
    const double *const p = places_[k - 1].x, *const q = places_[k].x;
    double from = 0, to = 1;
    for (int c = 0; c < 5 && from <= to; ++c) {
      if (std::max(p[c], q[c]) < low[c] || std::min(p[c], q[c]) > high[c]) {
        from = 2;
      } else if (p[c] != q[c]) {
        const double enters = (low[c] - p[c]) / (q[c] - p[c]), leaves = (high[c] - p[c]) / (q[c] - p[c]);
        from = std::max(from, std::min(enters, leaves)), to = std::min(to, std::max(enters, leaves));
      }
    }
    if (from <= to) return true;
  }
  return false;
}

bool VekKnownTracks::Hold(const VekBallCell& a, const VekBallCell& b, const double* x) const {
  constexpr double kNear = 0.01;  // of a cell: more than a track leaves its chords by
  for (size_t k = 1; k < places_.size(); ++k) {
    if (places_[k].isFirst) continue;
    const double *const p = places_[k - 1].x, *const q = places_[k].x;
    double chord[4], away[4], square = 0, along = 0;
    bool isBeside = false;
    for (int c = 0; c < 4 && !isBeside; ++c) {
      const VekBallCell& cell = c < 2 ? a : b;
      const double width = cell.high[c % 2] - cell.low[c % 2], beyond = kNear * width;
      isBeside = x[c] < std::min(p[c], q[c]) - beyond || x[c] > std::max(p[c], q[c]) + beyond;
      chord[c] = (q[c] - p[c]) / width, away[c] = (x[c] - p[c]) / width;
      square += chord[c] * chord[c], along += chord[c] * away[c];
    }
    if (isBeside) continue;
    const double share = square > 0 ? std::clamp(along / square, 0., 1.) : 0;
    for (int c = 0; c < 4; ++c) isBeside = isBeside || !(std::fabs(away[c] - share * chord[c]) <= kNear);
    if (!isBeside) return true;
  }
  return false;
}
