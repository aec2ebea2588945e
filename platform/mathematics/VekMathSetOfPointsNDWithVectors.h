#pragma once

#include "VekMathSetOfPointsNDTwoTangents.h"

// A marched track: a vector at every point, which goes wherever its point goes. AutoInvert negates them all. An end
// tangent that was set holds until that end of the track changes.
class PELMORA_EXPORT VekMathSetOfPointsNDWithVectors : public VekMathSetOfPointsNDTwoTangents {
 public:
  explicit VekMathSetOfPointsNDWithVectors(int dim, int capacity = 0);
  VekMathSetOfPointsNDWithVectors(const VekMathSetOfPointsNDWithVectors&);
  VekMathSetOfPointsNDWithVectors& operator=(const VekMathSetOfPointsNDWithVectors&);
  const char* IsA() const override;
  int IsAKindOf(const char* name) const override;

  int AddPointWithVector(const double* x, const double* v);  // the index of the new point
  void InsertPointWithVector(const double* x, const double* v, int index);
  void GetVector(int i, double* v) const {
    const double* vector = Vector(i);
    for (int k = 0; k < GetDimension(); ++k) v[k] = vector[k];
  }
  void GetPointWithVector(int i, double* x, double* v) const { GetPoint(i, x), GetVector(i, v); }
  void ReplaceVector(int i, const double* v);
};
