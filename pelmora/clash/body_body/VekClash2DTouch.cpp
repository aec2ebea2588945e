#include "VekClash2DTouch.h"

#include <numeric>

std::array<VekClash2DTouch, 2> VekClash2DTouch::Halve() const {
  const double middle = std::midpoint(u[0], u[1]),
               place = Slides() ? edge->FindAgainst(t[0], t[1], other->EvalAround2D(middle)) : t[0];
  const VekMathVector2D way = sense * (other->EvalPoint2D(middle) - edge->EvalPoint2D(place));
  std::array<VekClash2DTouch, 2> halves = {*this, *this};
  for (const size_t end : {0, 1})
    halves[end].u[1 - end] = middle, halves[end].t[1 - end] = place, halves[end].move[1 - end] = way;
  return halves;
}
