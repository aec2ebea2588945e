#pragma once

#include <memory>
#include <vector>

#include "VekMathFunctionX.h"

// Data that a change in place has replaced, and that the curve keeps until its last lock ends.
class VekRetirable {
 public:
  virtual ~VekRetirable() = default;
};

// The coordinate functions of a curve: one set for the whole curve in its global parameter, one for each arc in its
// local value. Three coordinates in space, two in a surface's parameter plane.
class VekCurveEquations : public VekRetirable {
 public:
  VekCurveEquations(int coordinates, int firstArc, int arcs)
      : coordinates_(coordinates), firstArc_(firstArc), arcs_(coordinates * arcs), whole_{} {}

  // Takes ownership of the function.
  const VekMathFunctionX* Own(std::unique_ptr<VekMathFunctionX> function) {
    owned_.push_back(std::move(function));
    return owned_.back().get();
  }
  void SetArc(int arc, int coordinate, const VekMathFunctionX* f) { arcs_[Rank(arc) + coordinate] = f; }
  void SetWhole(int coordinate, const VekMathFunctionX* f) { whole_[coordinate] = f; }
  const VekMathFunctionX* const* GetArc(int arc) const { return arcs_.data() + Rank(arc); }  // nearest arc when none
  const VekMathFunctionX* const* GetWhole() const { return whole_; }
  int GetNumberOfArcs() const { return static_cast<int>(arcs_.size()) / coordinates_; }
  int GetFirstArc() const { return firstArc_; }

  unsigned changes = 0;  // the curve's change counter when they were made

 private:
  int Rank(int arc) const {
    const int last = GetNumberOfArcs() - 1, i = arc - firstArc_;
    return coordinates_ * (i < 0 ? 0 : i > last ? last : i);
  }
  int coordinates_, firstArc_;
  std::vector<const VekMathFunctionX*> arcs_;
  const VekMathFunctionX* whole_[3];
  std::vector<std::unique_ptr<VekMathFunctionX>> owned_;
};
