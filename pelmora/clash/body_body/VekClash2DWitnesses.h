#pragma once

#include <optional>
#include <vector>

#include "VekMathPoint2D.h"
#include "VekMathVector2D.h"

class VekClashBody;

// Places of two bodies that spoke against the last moves: one that lay in the other body after them nearly always does
// so again after the next one. The first body moves.
class VekClash2DWitnesses {
 public:
  VekClash2DWitnesses(const VekClashBody& first, const VekClashBody& second) : bodies_{&first, &second} {}

  // Remembers a place, if there is one.
  bool Hear(int body, const std::optional<VekMathPoint2D>& place);
  // Whether one that spoke is known to lie deeper than `depth` in the other body after the move.
  bool HaveRefuted(const VekMathVector2D& move, double depth) const;
  // Whether one of them, or this one, does.
  bool Refute(const VekMathVector2D& move, double depth);
  bool Refutes(int body, const VekMathPoint2D& place, const VekMathVector2D& move, double depth);

 private:
  const VekClashBody* const bodies_[2];
  struct Witness {
    int body;
    VekMathPoint2D place;
  };
  std::vector<Witness> witnesses_;  // the last one that was right comes first
  struct Disc {
    VekMathVector2D middle;
    double radius = 0;
  };
  static constexpr size_t kDiscs = 64;
  Disc refuted_[kDiscs];  // moves that they refuted
  size_t nextDisc_ = 0;
};
