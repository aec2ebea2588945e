#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "VekClashEdge.h"

// How far curves, and what touches them, may lie beside the chords of a touch: of its length, and of the move.
constexpr double kBesideTouch = 0.05;

// A place of one body that comes to lie on the outline of the other one, or a curve that touches it. Between the ends
// of a chord of the outline it slides.
struct VekClash2DTouch {
  const VekClashEdge *edge, *other;
  double low, high;           // of the place: on a curve it may slide between these, else both are the place
  int sense;                  // of the move against the place's own: the first body moves
  double t[2], u[2]{};        // the place, and where it comes to lie, at both ends
  VekMathVector2D move[2]{};  // that takes it there

  bool Slides() const { return low < high; }
  bool IsStraight() const { return other->GetType() == VekClashEdge::Line; }  // then all its moves lie on one line
  bool IsExact() const { return !Slides() && IsStraight(); }
  void Measure() {
    for (int end = 0; end < 2; ++end) move[end] = sense * (other->EvalPoint2D(u[end]) - edge->EvalPoint2D(t[end]));
  }
  std::array<VekClash2DTouch, 2> Halve() const;  // on a curve
  void KeepPart(double part);                    // only what touches after that part of the moves
};

// A move after which two places touch, or one that is square to the outline.
struct VekClash2DWay {
  VekMathVector2D move;
  VekClash2DTouch touch[2];
  int count;  // of the touches

  bool Settle();  // moves places along their curves until they touch exactly; false when they do not
};

// Where the chords of two touches cross, or where one is square to its move.
struct VekClash2DSeed {
  double least;  // length of the exact move
  VekMathVector2D move;
  const VekClash2DTouch* touch[2];
  double part[2];  // of the way along their chords
  double slack;    // how far the exact move may be from this one: 0 when it is exact

  bool isRefuted = false;                       // for all common areas that share it
  std::unique_ptr<VekClash2DWay> settled = {};  // once it was asked for

  std::optional<VekClash2DWay> Settle() const;  // none: the touches do not lead to a move
};

// The moves from a square after which one or two places touch: only they may be the shortest of all that lead out.
struct VekClash2DSeeds {
  bool isKnown = false;
  bool areMany = false;  // touches: then there are no seeds
  std::vector<VekClash2DTouch> touches;
  std::vector<VekClash2DSeed> all;

  // From the touches. `crossFlatly`: also where their chords are nearly parallel, which costs more.
  void Find(const VekMathVector2D& middle, double half, double shortest, double longest, bool crossFlatly);
};
