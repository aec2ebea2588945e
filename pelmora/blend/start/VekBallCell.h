#pragma once

#include "VekMathVector.h"

class VekBallPlaces;
class VekBlendSide;

// A rectangle of a support's parameters, with bounds on the centres of balls above it.
struct VekBallCell {
  double low[2], high[2];

  VekMathVector middle;        // of a sphere around the centres
  double reach = 0;            // its radius
  bool hasBox = false;         // around the centres:
  VekMathVector box, axes[3];  // its middle and directions, the first one the mean normal
  double half[3];

  double turn = 10;        // how far normals stray from the mean one
  bool isFlat = false;     // so that it bends in one way at most, and is no ring
  bool isSharp = false;    // a crease or an apex: no ball rolls on it
  bool folds = false;      // the centres run back somewhere: the support begins to bend more than the ball
  VekMathVector along[2];  // mean derivatives of the centres by u and v,
  double strays[2];        // and how far others stray from them
  int patch[2] = {0, 0};   // the first one

  int axis = 0;     // it is cut best across this one,
  double cut = 0;   // here
  int halves = -1;  // the index of the first of two; -1: not cut yet

  // Fills in all but the rectangle and the halves. `distance`: of centres along the surface's normal; `isSmooth`:
  // across patches; `sharp`: a bend within this width counts as a crease.
  void Measure(const VekBlendSide& side, double distance, bool isSmooth, double sharp);
  // The same from places that other cells may need, too.
  void Measure(VekBallPlaces& places, bool isSmooth, double sharp);
  // Whether the cells are farther apart than the slack.
  bool IsApartFrom(const VekBallCell& other, double slack = 0) const;
  // Whether the other support cuts through folded centres, so that just one curve of places passes there.
  bool IsCrossedBy(const VekBallCell& other) const;

 private:
  struct Samples;
  void MeasureFolds(const Samples& samples);
  void MeasureSize(const Samples& samples);
  void ChooseCut(const VekBlendSide& side, const int* lastPatch, const double* ways);
  bool IsBeyond(const VekBallCell& other, double slack) const;
};
