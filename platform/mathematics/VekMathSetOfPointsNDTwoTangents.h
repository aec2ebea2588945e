#pragma once

#include "VekMathSetOfPointsND.h"

// A track with the tangents at its ends, both along the track. AutoInvert reverses, exchanges and negates them; AddSet
// takes the other's last one.
class PELMORA_EXPORT VekMathSetOfPointsNDTwoTangents : public VekMathSetOfPointsND {
 public:
  using VekMathSetOfPointsND::VekMathSetOfPointsND;
  const char* IsA() const override;
  int IsAKindOf(const char* name) const override;

  // A tangent that was never set is 0, or in a set with vectors that of the end point.
  void GetFirstTangent(double* tangent) const;
  void GetLastTangent(double* tangent) const;
  void SetFirstTangent(const double* tangent);
  void SetLastTangent(const double* tangent);
  int GetStatus() const;  // 0 when both tangents are known

  void Reset() override;  // forgets the tangents
  void AddSet(const VekMathSetOfPointsND& other, int skipFirst) override;
  void AutoInvert() override;
  void Split(int index, VekMathSetOfPointsND& tail, int shared = 1,
             const VekTolerance& = VekGetDefaultTolerance()) override;

 private:
  const double* Tangent(int end) const;  // null when unknown
  std::vector<double> tangents_[2];      // at the first and the last point; empty when not set
};
