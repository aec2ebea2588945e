#pragma once

#include "VekMathBernsteinKernel.h"

// A straight way through a cell, between the farthest places along two of its sides, for a polynomial of u and v that
// bends back to the plane all along the parameter across it.
struct VekCrest {
  static constexpr int kFew = 6;  // halvings: from there on, strips take many cells

  // `side`: of the plane, on which it lies. `least`: so far from the plane it shall keep, and end on no other side of
  // the cell; -INFINITY: anywhere.
  VekCrest(const int degree[2], const double* b, int across, int side, double least);

  bool isThere = false;  // else the rest is unknown
  double ends[2];        // as shares of the parameter across
  double line[VekBernstein::kMostCoefficients], slope[VekBernstein::kMostCoefficients];  // on the way, and across it
};
