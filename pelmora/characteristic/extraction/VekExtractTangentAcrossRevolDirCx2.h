/*
 * Holds an origin and an axis beside what the base templates keep of the curve and its ends. The
 * axis can be replaced between runs, while the origin is fixed at construction.
 */
#pragma once

#include "VekExtractDirOperator.h"
#include "VekMathDirection.h"
#include "VekMathPoint.h"
#include "pelmora/characteristic/VekExtractTangentAcrossRevolDir.h"

class VekExtractTangentAcrossRevolDirCx2
    : public VekExtractDirTangents<VekExtractDirPoints<VekExtractTangentAcrossRevolDir>> {
 public:
  VekExtractTangentAcrossRevolDirCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve,
                                     const VekMathPoint& origin, const VekMathDirection& axis, VekPointOnCurve* start,
                                     VekPointOnCurve* end);
  int Run() override;  // 0
  void SetDirection(const VekMathDirection& axis) override { axis_ = axis; }

 private:
  // Const, so another origin needs a new operator.
  const VekMathPoint origin_;
  VekMathDirection axis_;
};
