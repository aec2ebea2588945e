#pragma once

#include <array>
#include <optional>

#include "VekMathPoint2D.h"
#include "VekMathVector2D.h"

class VekClashBody;

// Places of two bodies that spoke against moves of the first one: what lay in the other body after a move nearly always
// does so after the next one in about this direction.
class VekClash2DWitnesses {
 public:
  VekClash2DWitnesses(const VekClashBody& first, const VekClashBody& second);

  // Remembers a place of a body that spoke against the move, if there is one.
  bool Hear(const VekMathVector2D& move, int body, const std::optional<VekMathPoint2D>& place);
  // Whether one of them is known to lie deeper than `depth` in the other body after the move.
  bool Refute(const VekMathVector2D& move, double depth);

 private:
  struct Witness {
    int body = -1;  // none
    VekMathPoint2D place;
  };
  using Some = std::array<Witness, 4>;  // the last one that was right comes first
  Some& GetSome(const VekMathVector2D& move);

  const VekClashBody* bodies_[2];
  std::array<Some, 64> all_;  // by the direction of the moves
};
