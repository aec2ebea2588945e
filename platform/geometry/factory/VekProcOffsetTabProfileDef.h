#pragma once

#include "VekMathDirection.h"
#include "VekProcCurveDef.h"

// The profile of the offset of a tabulated cylinder: the profile curve moved by the offset along the surface's normal.
class PELMORA_EXPORT VekProcOffsetTabProfileDef : public VekProcCurveDef {
 public:
  static constexpr int kTypeOfDefinition = 1;
  VekProcOffsetTabProfileDef(VekCurve* curve, const VekMathDirection& direction, double offset, int b1, int b2);
  int GetType() const override;
  double GetOffsetRadius() const { return offset_; }
  void GetDirection(VekMathDirection& direction) const { direction = direction_; }
  void Write(VekGeometryWriter& out) const override;

 private:
  VekMathDirection direction_;
  double offset_;
  int b1_, b2_;
};
