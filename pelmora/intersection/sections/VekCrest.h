#pragma once

#include <cmath>

#include "VekMathBernsteinKernel.h"

// A straight way through a cell, between the farthest places along two of its sides, for a polynomial of u and v that
// bends to the plane all along the parameter across it.
struct VekCrest {
  // From so many halvings on, strips take many cells.
  static constexpr int kFew = 6;

  // `side`: of the plane, on which the crest lies.
  VekCrest(const int degree[2], const double* b, int across, double side);
  // Whether it leaves the plane by more than that on the whole way, which doesn't touch another side of the cell.
  bool KeepsAbove(double least);
  void Follow();

  double ends[2];         // of the way, as shares of the parameter across
  double low = INFINITY;  // the least height there; -INFINITY where another side of the cell lies higher
  int samples;            // on the way; too many if its degree is too high
  double line[VekBernstein::kMostCoefficients];   // the distance along it, times the side
  double slope[VekBernstein::kMostCoefficients];  // across it
 private:
  const int n_, m_, step_, next_;  // degrees and coefficients from one to the next, across the way and along it
  const double* const b_;
  const double side_;
};
