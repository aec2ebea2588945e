#pragma once

#include <vector>

#include "VekProjectionTracks.h"
#include "VekTracksByFeet.h"

// The stretch of the border line around a place close beside it, as long as the curve stays there and no known track
// has the same feet. Null where the curve only crosses the border.
VekProjectionTrack VekFollowBorder(const VekProjectionPair& pair, const VekProjectionPlace& start,
                                   const VekTracksByFeet& known);

// Moves a place just outside the borders to where its branch comes nearest to the surface. Returns whether that is a
// place of the surface.
bool VekFindTouch(const VekProjectionPair& pair, VekProjectionPlace& place);

// Finds images that lie on a border all along, though their feet sway over it by rounding: stretches of the border
// itself, until that or the curve ends.
class VekWholeBorders {
 public:
  explicit VekWholeBorders(const VekProjectionPair& pair);
  // Adds the image around a place, unless it is known or leaves the border.
  void Follow(const VekProjectionPlace& start);

  std::vector<VekProjectionTrack> tracks;

 private:
  const VekProjectionPair& pair_;
  VekTracksByFeet known_;
  struct Left {  // ways along a border that end in its middle
    std::vector<VekProjectionTrack> tracks;
    VekTracksByFeet known;
  };
  std::vector<Left> left_;  // for each border
};
