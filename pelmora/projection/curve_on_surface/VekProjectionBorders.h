#pragma once

#include <vector>

#include "VekProjectionTracks.h"

// The stretch of the border line around a place close beside it, as long as the curve stays there and no known track
// has the same feet. Null where the curve only crosses the border.
VekProjectionTrack VekFollowBorder(const VekProjectionPair& pair, const VekProjectionPlace& start,
                                   const std::vector<VekProjectionTrack>& known);

// Finds images that lie on a border all along, though their feet sway over it by rounding: stretches of the border
// itself, until that or the curve ends.
class VekWholeBorders {
 public:
  explicit VekWholeBorders(const VekProjectionPair& pair) : pair_(pair) {}
  // Adds the image around a place, unless it is known or leaves the border.
  void Follow(const VekProjectionPlace& start);

  std::vector<VekProjectionTrack> tracks;

 private:
  const VekProjectionPair& pair_;
  std::vector<VekProjectionTrack> left_[2][2];  // ways along each border that end in its middle
};
