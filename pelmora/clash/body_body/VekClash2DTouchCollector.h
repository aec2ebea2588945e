#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <vector>

#include "VekClash2DTouch.h"
#include "VekClashBody.h"
#include "VekMathBox.h"
#include "VekNumberedValues.h"

class VekTolerance;

// Collects what comes to touch an edge after moves of the first body: those from a square in the plane of all moves.
class VekClash2DTouchCollector {
 public:
  using Part = VekClashBody::Part;

  // `isEach`: else one is taken of those that touch after the same moves.
  VekClash2DTouchCollector(const VekTolerance& tolerance, const VekMathVector2D& middle, double half, bool isEach,
                           std::vector<VekClash2DTouch>& touches);

  // Whether what lies in two boxes may touch after one of the moves. `within`: only there; null for anywhere.
  bool MayTouch(const VekMathBox& first, const VekMathBox& second, const VekMathBox* within) const;
  void AddBoth(const Part& first, const Part& second);
  // Of one place with a part of the other outline. `sense`: -1 for a place of the second body.
  void AddPlace(const VekClashEdge& edge, double t, const VekMathPoint2D& place, const Part& on, int sense);

 private:
  struct Chord {
    VekMathVector2D from, to;
    size_t touch;
    std::optional<std::array<VekMathVector2D, 3>> shape;  // of a curve: in the middle, and its directions at the ends
  };
  void AddCorner(const Part& part, const Part& on, int sense);
  void AddBent(const Part& part, const Part& on, int sense);
  void AddCurved(const VekClash2DTouch& whole);
  void Add(const VekClash2DTouch& touch);
  size_t FindSame(Chord chord, const VekClash2DTouch& touch);
  bool IsSame(const VekMathVector2D& a, const VekMathVector2D& b) const;
  bool AreCopies(Chord& a, const VekClash2DTouch& first, Chord& b, const VekClash2DTouch& second) const;

  const VekTolerance& tolerance_;
  const double near_;
  const VekMathVector2D middle_;
  const double half_, radius_;
  const bool isEach_;
  std::vector<VekClash2DTouch>& touches_;
  std::vector<Chord> chords_;
  VekNumberedValues heights_;  // of their middles, above a line aslant: thousands may touch
};
