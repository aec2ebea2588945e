#pragma once

#include <array>
#include <cstddef>
#include <map>
#include <optional>
#include <vector>

#include "VekClash2DStretches.h"

// Which stretches of an outline may lie in the other body after moves that resemble each other, and did not before.
// Ways out of thousands of common areas ask for thousands of moves: each one is only compared with what the moves
// around it could not rule out.
class VekClash2DSuspects {
 public:
  using Stretch = VekClash2DStretches::Stretch;
  // `depth`: of places that count.
  VekClash2DSuspects(const VekClash2DStretches& stretches, const VekClashBody& other, double depth)
      : stretches_(stretches), other_(other), depth_(depth) {}

  // Calls visit(stretch) for all that may do so after this move, until one returns true.
  template <class Visit>
  bool FindWhere(const VekMathVector2D& way, const Visit& visit) {
    const std::vector<Part>* const parts = Narrow(way);
    if (!parts) return stretches_.FindWhere(way, other_, depth_, visit);
    return VisitStretches(*parts, [&](size_t i) {
      return stretches_.MayReach(i, way, other_, depth_) && visit(stretches_.GetStretches()[i]);
    });
  }

 private:
  struct Part {
    size_t stretch;
    VekClashEdge::Chord chord;
  };
  template <class Function>
  bool VisitStretches(const std::vector<Part>& parts, const Function& visit) const {
    for (size_t i = 0; i < parts.size(); ++i)
      if ((i == 0 || parts[i].stretch != parts[i - 1].stretch) && visit(parts[i].stretch)) return true;
    return false;
  }
  // Null: not known, any may.
  const std::vector<Part>* Narrow(const VekMathVector2D& way);
  std::vector<Part> Keep(const std::vector<Part>* parts, const VekMathVector2D& way, double radius) const;
  // Whether a line lies in the other body only where it lay before, or more of it right there, after any move within a
  // radius.
  bool OverlapsAsBefore(const VekClashEdge& line, const VekMathVector2D& way, double radius) const;
  void Keep(const Part& part, const VekMathVector2D& way, double radius, std::vector<Part>& kept) const;  // of a curve

  const VekClash2DStretches& stretches_;
  const VekClashBody& other_;
  const double depth_;
  // By the middle and half of squares of moves. None: asked for once.
  std::map<std::array<double, 3>, std::optional<std::vector<Part>>> squares_;
  size_t kept_ = 0;
};
