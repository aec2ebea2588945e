#pragma once

#include <array>
#include <optional>
#include <vector>

#include "VekMathPoint2D.h"

class VekClash2DOverlay;
class VekClashBody;
class VekClashEdge;

// What two bodies have in common before one of them moves, and whether it only grows by that. A plug that is too wide
// for its slot leaves one wall by going deeper into the other: both overlaps have a depth of their own.
class VekClash2DFormerOverlaps {
 public:
  VekClash2DFormerOverlaps(const VekClashBody& first, const VekClashBody& second, const VekClash2DOverlay& overlay);

  // Of a place that lies in the other body after its own one moved by `way`: whether it belongs to an overlap that was
  // there before. From one to the other the outline then leads inside that body. Gives the part of the edge up to
  // there, and what lay there.
  std::optional<std::array<double, 2>> Find(int body, const VekClashEdge& edge, double t,
                                            const VekMathVector2D& way) const;

 private:
  // What of an outline lies in the other body, in the order of the loop, where each edge counts as 1. The last one may
  // end in the next round.
  struct Stretch {
    double from, to;
  };
  bool LeadsInside(int body, double from, double to, const VekMathVector2D& way) const;
  bool LeadsInside(const VekClashEdge& edge, double from, double to, const VekMathVector2D& way,
                   const VekClashBody& other) const;
  bool IsInside(int body, double position, const VekMathVector2D& way) const;

  const VekClashBody* const bodies_[2];
  std::vector<Stretch> stretches_[2];
};
