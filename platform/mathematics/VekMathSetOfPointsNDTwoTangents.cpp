/*
 * Copies and reads the end tangents, which are kept in the base class. A copy goes through the
 * base first and then takes the tangents with CopyTangents. The getters ask Tangent for an end and
 * write zeros when it is unknown, so zeros alone do not tell a missing tangent from a null one.
 */
#include "VekMathSetOfPointsNDTwoTangents.h"

#include <algorithm>
#include <cstring>

VekMathSetOfPointsNDTwoTangents::VekMathSetOfPointsNDTwoTangents(const VekMathSetOfPointsNDTwoTangents& other)
    : VekMathSetOfPointsND(other) {
  CopyTangents(other);
}

VekMathSetOfPointsNDTwoTangents& VekMathSetOfPointsNDTwoTangents::operator=(
    const VekMathSetOfPointsNDTwoTangents& other) {
  if (this == &other) return *this;
  VekMathSetOfPointsND::operator=(other);
  CopyTangents(other);
  return *this;
}

const char* VekMathSetOfPointsNDTwoTangents::IsA() const { return "VekMathSetOfPointsNDTwoTangents"; }

int VekMathSetOfPointsNDTwoTangents::IsAKindOf(const char* name) const {
  return std::strcmp(name, "VekMathSetOfPointsNDTwoTangents") == 0 || VekMathSetOfPointsND::IsAKindOf(name);
}

// Writes GetDimension() numbers in either case, so the caller's array needs that much room.
void VekMathSetOfPointsNDTwoTangents::GetFirstTangent(double* tangent) const {
  if (const double* known = Tangent(0))
    std::copy_n(known, GetDimension(), tangent);
  else
    std::fill_n(tangent, GetDimension(), 0.0);
}

void VekMathSetOfPointsNDTwoTangents::GetLastTangent(double* tangent) const {
  if (const double* known = Tangent(1))
    std::copy_n(known, GetDimension(), tangent);
  else
    std::fill_n(tangent, GetDimension(), 0.0);
}
