#pragma once

#include "VekMathDirection2D.h"
#include "VekMathPoint2D.h"

class VekClashEdge;

// The situation before a place and behind it along the outline of a body, seen from another one. On: the edge begins or
// ends there; Coi: it runs along the other's outline. A code and its negative swap inside and outside.
enum VekClash2DCrossingCode {
  CoiOpp = -8,
  OnCoi,
  CoiIn,
  InCoi,
  InIn,
  InOn,
  OnIn,
  InOut,
  UnknownCode,
  OutIn,
  OnOut,
  OutOn,
  OutOut,
  OutCoi,
  CoiOut,
  CoiOn,
  CoiSame
};
const char* VekClash2DCrossingCodeText(int code);  // "InOut__-1"

// A place where an edge of one body meets an edge of another or, when `isStretch`, two places between which they run
// together. Side 0 is the first body of the pair.
struct VekClash2DCrossing {
  VekClash2DCrossing(const VekClashEdge& edge1, double t1, const VekClashEdge& edge2, double t2);
  VekClash2DCrossing(const VekClashEdge& edge1, double t1, double u1, const VekClashEdge& edge2, double t2, double u2);

  const VekClashEdge* edge[2];
  double t[2];  // parameters on the edges
  double u[2];  // the other end of a stretch; equal to t otherwise
  bool isStretch;
  VekMathPoint2D point;          // on the first edge, at t
  VekMathDirection2D direction;  // into the matter of the first body and out of that of the second
  int code[2] = {UnknownCode, UnknownCode};
};
