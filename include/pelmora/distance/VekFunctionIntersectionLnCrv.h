#pragma once

#include "pelmora/distance/VekFunctionSquareDistLnCrv.h"

// The squared distance from a point of a curve to a line, under the name that older configurations use.
class PELMORA_EXPORT VekFunctionIntersectionLnCrv : public VekFunctionSquareDistLnCrv {
 public:
  using VekFunctionSquareDistLnCrv::VekFunctionSquareDistLnCrv;
  const char* IsA() const override { return "VekFunctionIntersectionLnCrv"; }
  VekMathFunctionX* Duplicate() const override { return new VekFunctionIntersectionLnCrv(*this); }
};
