#pragma once

#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekConnectSmoothBoundaryData;

// A corner of two straight ways, rounded, where it crosses a line through its apex: how far beside the apex, and how
// the round way runs there. In the tangent plane of both faces that meet at a boundary.
struct G1DeformationCorner {
  double angle = 0;       // between the two ways
  double shift = 0;       // along the boundary, from the apex to the crossing
  double reach = 0;       // half as long as the round way
  VekMathVector tangent;  // unit
  VekMathVector bend;     // second derivative by the length

  // Smaller corners look the same.
  void Scale(double factor) { shift *= factor, reach *= factor, bend = bend / factor; }
};

// An end of a blend: where its contact on one support leaves this support across a smooth boundary, and another blend
// of the same kind goes on. The contacts of both meet there, but with a corner, as the two faces bend differently.
struct G1DeformationArcData {
  const VekConnectSmoothBoundaryData* boundary = nullptr;
  int support = 0;  // whose boundary it is
  int side = 0;     // +1: the blend follows behind the end, -1: it comes before
  size_t arc = 0;   // on which the end lies, and where
  double param = 0;
  std::vector<double> section;             // the unknowns of the section there
  double onBoundary = 0, onNeighbour = 0;  // places on the boundary's two curves
  int neighbourSide = 1;                   // of the next face, on which the blend lies
  G1DeformationCorner corner;              // how the contacts are to run
};
