#pragma once

#include <array>
#include <cstddef>
#include <map>
#include <optional>
#include <vector>

#include "VekClash2DStretches.h"

// Which parts of an outline may lie in the other body after moves that resemble each other, and did not before. Ways
// out of thousands of common areas ask for thousands of moves: each one is only compared with what the moves around it
// could not rule out.
class VekClash2DSuspects {
 public:
  // `depth`: of places that count.
  VekClash2DSuspects(const VekClash2DStretches& stretches, const VekClashBody& other, double depth)
      : stretches_(stretches), other_(other), depth_(depth) {}

  // Calls visit(edge, low, high) for all that may do so after this move, until one returns true. Lines are whole.
  template <class Visit>
  bool FindWhere(const VekMathVector2D& way, const Visit& visit) {
    const std::vector<VekClashEdge::Chord>* const parts = Narrow(way);
    if (!parts)
      return stretches_.FindWhere(way, depth_, [&](const VekClash2DStretches::Stretch& one) {
        const bool isLine = one.edge->GetType() == VekClashEdge::Line;
        return visit(*one.edge, isLine ? one.edge->GetLow() : one.low, isLine ? one.edge->GetHigh() : one.high);
      });
    for (size_t i = 0, next; i < parts->size(); i = next) {
      const VekClashEdge::Chord& first = (*parts)[i];
      for (next = i + 1; next < parts->size(); ++next)
        if ((*parts)[next].edge != first.edge || (*parts)[next].t[0] != (*parts)[next - 1].t[1]) break;
      if (visit(*first.edge, first.t[0], (*parts)[next - 1].t[1])) return true;
    }
    return false;
  }

 private:
  // Null: not known, any may.
  const std::vector<VekClashEdge::Chord>* Narrow(const VekMathVector2D& way);
  // Adds what of a part may lie there after any move within a radius.
  void Keep(const VekClashEdge::Chord& part, const VekMathVector2D& way, double radius,
            std::vector<VekClashEdge::Chord>& kept) const;

  const VekClash2DStretches& stretches_;
  const VekClashBody& other_;
  const double depth_;
  // By the middle and half of squares of moves. None: asked once.
  std::map<std::array<double, 3>, std::optional<std::vector<VekClashEdge::Chord>>> squares_;
  size_t kept_ = 0;
};
