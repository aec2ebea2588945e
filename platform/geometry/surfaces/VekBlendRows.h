#pragma once

class VekMathSetOfPointsND;

// The sections of a blend as its computation hands them over: one row a section, in four sets of equal count. Row i has
// the track parameter, the values, and their first and second derivatives by the parameter. The columns (from 0) give
// the place of each quantity in a row; every producer has its own order. Borrowed for the call only.
struct VekBlendRows {
  const VekMathSetOfPointsND *params = nullptr, *values = nullptr, *d1 = nullptr, *d2 = nullptr;
  int iP1 = 0, iP2 = 3;  // contact points, three columns each
  int iC = -1;           // centre, three columns; -1 for straight sections
  int iAngle = -1;       // opening angle in radians; -1 for straight sections
  int iSpine = -1;       // parameter on the spine; -1 none
};
