/*
 * Keeps a vector beside each point, using the storage of the base class. The constructors switch
 * that storage on with CarryVectors, and later insertions pass point and vector together through
 * InsertRow. Points and vectors therefore stay in step.
 */
#include "VekMathSetOfPointsNDWithVectors.h"

#include <algorithm>
#include <cstring>

VekMathSetOfPointsNDWithVectors::VekMathSetOfPointsNDWithVectors(int dim, int capacity)
    : VekMathSetOfPointsNDTwoTangents(dim, capacity) {
  CarryVectors();
}

VekMathSetOfPointsNDWithVectors::VekMathSetOfPointsNDWithVectors(const VekMathSetOfPointsNDWithVectors& other)
    : VekMathSetOfPointsNDTwoTangents(other) {
  // The base has copied the points by now, so each gets a vector that CopyVectors can fill.
  // Assignment skips this, since its target has carried vectors since construction.
  CarryVectors();
  CopyVectors(other);
}

VekMathSetOfPointsNDWithVectors& VekMathSetOfPointsNDWithVectors::operator=(
    const VekMathSetOfPointsNDWithVectors& other) {
  if (this == &other) return *this;
  VekMathSetOfPointsNDTwoTangents::operator=(other);
  CopyVectors(other);
  return *this;
}

const char* VekMathSetOfPointsNDWithVectors::IsA() const { return "VekMathSetOfPointsNDWithVectors"; }

int VekMathSetOfPointsNDWithVectors::IsAKindOf(const char* name) const {
  return std::strcmp(name, "VekMathSetOfPointsNDWithVectors") == 0 || VekMathSetOfPointsNDTwoTangents::IsAKindOf(name);
}

int VekMathSetOfPointsNDWithVectors::AddPointWithVector(const double* x, const double* v) {
  InsertRow(x, v, GetNumberOfPoints());
  // The count has grown by now, hence the minus 1.
  return GetNumberOfPoints() - 1;
}

void VekMathSetOfPointsNDWithVectors::InsertPointWithVector(const double* x, const double* v, int index) {
  InsertRow(x, v, index);
}

void VekMathSetOfPointsNDWithVectors::ReplaceVector(int i, const double* v) {
  std::copy_n(v, GetDimension(), Vector(i));
  // An end tangent set earlier would otherwise outlive the vector it belonged to.
  ForgetTangentAt(i);
}
