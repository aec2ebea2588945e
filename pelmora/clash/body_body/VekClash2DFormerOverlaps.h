#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <optional>
#include <vector>

#include "VekClash2DOverlay.h"
#include "VekMathPoint2D.h"

class VekClashBody;
class VekClashEdge;

// What two bodies have in common before one of them moves, and whether it only grows by that. A plug that is too wide
// for its slot leaves one wall by going deeper into the other: both overlaps have a depth of their own.
class VekClash2DFormerOverlaps {
 public:
  static constexpr double kNarrow = 10;  // resolutions: slits in a body that are no wider part nothing

  VekClash2DFormerOverlaps(const VekClashBody& first, const VekClashBody& second, const VekClash2DOverlay& overlay);

  struct Part {  // of an outline
    int body;
    const VekClashEdge* edge;
    double low, high;
  };
  // Of a place that lies in the other body after its own one moved by `way`: whether it belongs to an overlap that was
  // there before. The border of the overlap then leads past a place that lay inside. Gives the part of the edge that
  // belongs to it, too.
  std::optional<std::array<double, 2>> Find(int body, const VekClashEdge& edge, double t,
                                            const VekMathVector2D& way) const;
  std::vector<Part> GetEnds(int body) const;  // of all former overlaps, as parts without length
  // Between these overlaps an outline has gaps, at least one. Gives the number of the one at a place or before it; the
  // last one is also the first.
  size_t GetNumberOfGaps(int body) const { return std::max<size_t>(stretches_[body].size(), 1); }
  size_t GetGap(int body, const VekClashEdge& edge, double t) const;

 private:
  // What of an outline lies in the other body, in the order of the loop, where each edge counts as 1. The last one may
  // end in the next round.
  struct Stretch {
    double from, to;
    const VekClash2DOverlay::Piece* piece = nullptr;
  };
  // The first one that an outline comes to, or that it is in. `sense`: of its way, in which `from` comes before `to`.
  std::optional<Stretch> GetNext(int body, double from, int sense) const;
  // Follows an outline from one position to another one, as long as it leads inside the other body. Returns how far.
  double Follow(int body, double from, double to, const VekMathVector2D& way) const;
  // The same on one edge, by parameters. None: it leads inside up to the end.
  std::optional<double> FindWayOut(const VekClashEdge& edge, double from, double to, const VekMathVector2D& way,
                                   const VekClashBody& other) const;
  std::optional<double> FindNear(int body, const VekMathPoint2D& place) const;  // the position of a place
  bool IsInside(int body, double position, const VekMathVector2D& way) const;
  struct Run {  // along the border of an overlap, in its sense
    int body;
    double from, to;
  };

  const VekClashBody* const bodies_[2];
  std::vector<Stretch> stretches_[2];
  bool hasFree_[2] = {false, false};  // curves that are neither lines nor circles
  // What is known to belong to former overlaps after the last move.
  mutable VekMathVector2D lastMove_;
  mutable std::vector<Stretch> known_[2];
};
