#pragma once

#include "VekMathAxis.h"
#include "VekMathVector.h"
#include "VekProcCurveDef.h"

// The profile of the offset of a revolution surface: the profile curve moved by the offset along the surface's normal.
class PELMORA_EXPORT VekProcOffsetRevolProfileDef : public VekProcCurveDef {
 public:
  static constexpr int kTypeOfDefinition = 2;
  // The vector is the direction to which the normal points at the profile; b1, b2 are kept for the caller.
  VekProcOffsetRevolProfileDef(VekCurve* curve, const VekMathAxis& axis, const VekMathVector& vector, double offset,
                               int b1, int b2);
  int GetType() const override;
  double GetOffsetRadius() const { return offset_; }
  void GetVector(VekMathVector& vector) const { vector = vector_; }
  void GetAxis(VekMathAxis& axis) const { axis = axis_; }
  void Write(VekGeometryWriter& out) const override;

 private:
  VekMathAxis axis_;
  VekMathVector vector_;
  double offset_;
  int b1_, b2_;
};
