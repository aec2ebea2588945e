#pragma once

#include <vector>

#include "VekMathPoint.h"

// The control points of a surface: (i, j), i along U and j along V from 0, stored at i * nV + j. The weights of such a
// grid run the other way, with U fastest.
class PELMORA_EXPORT VekMathGridOfPoints : public VekPooled {
 public:
  VekMathGridOfPoints(int nU, int nV) : nU_(nU), nV_(nV), points_(static_cast<size_t>(nU) * nV) {}
  int GetSizeU() const { return nU_; }
  int GetSizeV() const { return nV_; }
  const VekMathPoint& operator()(int i, int j) const { return points_[static_cast<size_t>(i) * nV_ + j]; }
  VekMathPoint& operator()(int i, int j) { return points_[static_cast<size_t>(i) * nV_ + j]; }
  const VekMathPoint& operator[](int k) const { return points_[k]; }  // in storage order
  VekMathPoint& operator[](int k) { return points_[k]; }

 private:
  int nU_, nV_;
  std::vector<VekMathPoint> points_;
};
