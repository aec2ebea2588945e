#pragma once

#include "VekMathSetOfPointsND.h"

// A track with the tangents at its ends, both along the track. AutoInvert exchanges and negates them, AddSet takes the
// other's last one. Where a split leaves an end without a known tangent, it gets the unit direction to its neighbour.
class PELMORA_EXPORT VekMathSetOfPointsNDTwoTangents : public VekMathSetOfPointsND {
 public:
  using VekMathSetOfPointsND::VekMathSetOfPointsND;
  // Takes both end tangents along, also those of a set with vectors.
  VekMathSetOfPointsNDTwoTangents(const VekMathSetOfPointsNDTwoTangents&);
  VekMathSetOfPointsNDTwoTangents& operator=(const VekMathSetOfPointsNDTwoTangents&);
  const char* IsA() const override;
  int IsAKindOf(const char* name) const override;

  // A tangent that was never set is that of the end point in a set with vectors, else 0.
  void GetFirstTangent(double* tangent) const;
  void GetLastTangent(double* tangent) const;
  void SetFirstTangent(const double* tangent) { SetTangent(0, tangent); }
  void SetLastTangent(const double* tangent) { SetTangent(1, tangent); }
  int GetStatus() const { return !(Tangent(0) && Tangent(1)); }  // 0 when both tangents are known
};
