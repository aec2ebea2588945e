#pragma once

#include <array>
#include <optional>
#include <vector>

#include "VekClash2DStrips.h"
#include "VekClashEdge.h"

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

  // How far curves, and what touches them, may lie beside the chords of a touch: of its length, and of the move.
  static constexpr double kBeside = 0.05;
};

// A way out, and what touches after it.
struct VekClash2DWay {
  VekMathVector2D move;
  VekClash2DTouch touch[2];
  bool isExact;
};

// A corner that comes to lie on an edge after moves from a square. When the edge passes through the whole square, those
// on one side of it take the corner into the other body.
struct VekClash2DSlide {
  const VekClashEdge* edge;  // begins at the corner
  size_t touch;              // one with the same moves
  bool isPassing;
  VekMathVector2D on, free;  // a move, and the direction in which others leave the corner outside
};

// A move after which one or two places touch. Both are the same for one that is square to the outline.
struct VekClash2DSeed {
  double least;  // length of the exact move
  VekMathVector2D move;
  const VekClash2DTouch* touch[2];
  double part[2];  // of the way along their chords
  bool isExact;
  double slack;                                 // how far the exact move may be from this one
  bool isRefuted = false;                       // for all common areas
  bool isAhead = false;                         // the move is exact, though a shorter one may be near
  std::optional<VekMathVector2D> settled = {};  // the exact move, once it was asked for
};

// What all common areas of two bodies share about the moves from a square.
struct VekClash2DMoves {
  std::optional<bool> areHarmful;  // whether each of them is seen to make the bodies overlap anew
  bool areMany = false;            // touches after them
  int visits = 0;
  // From the second visit on, unless there are too many: the moves that may be ways out, and what touches after them.
  std::vector<VekClash2DSeed> seeds;
  std::vector<VekClash2DTouch> touches;
  std::optional<VekClash2DStrips> strips;
};
