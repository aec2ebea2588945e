/*
 * Keeps the direction for the search of parallel tangents, while the base templates keep the curve
 * and its ends. A new direction leaves the last results as they are until Run clears them.
 */
#pragma once

#include "VekExtractDirOperator.h"
#include "VekMathDirection.h"
#include "pelmora/characteristic/VekExtractTangentAlongDir.h"

class VekExtractTangentAlongDirCx2 : public VekExtractDirTangents<VekExtractDirCurves<VekExtractTangentAlongDir>> {
 public:
  VekExtractTangentAlongDirCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve,
                               const VekMathDirection& direction, VekPointOnCurve* start, VekPointOnCurve* end);
  int Run() override;  // 0
  void SetDirection(const VekMathDirection& direction) override { direction_ = direction; }

 private:
  VekMathDirection direction_;
};
