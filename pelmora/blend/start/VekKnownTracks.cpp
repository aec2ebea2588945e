#include "VekKnownTracks.h"

#include <algorithm>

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
