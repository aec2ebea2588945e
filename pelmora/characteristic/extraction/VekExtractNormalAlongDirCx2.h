/*
 * Finds where the surface normal along a curve is perpendicular to one fixed direction, between
 * limits given at construction.
 */
#pragma once

#include "VekExtractDirNormals.h"
#include "VekMathDirection.h"
#include "pelmora/characteristic/VekExtractNormalAlongDir.h"

class VekExtractNormalAlongDirCx2 : public VekExtractDirNormals<VekExtractNormalAlongDir> {
 public:
  VekExtractNormalAlongDirCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* curve,
                              const VekMathDirection& direction, const VekCrvParam& start, const VekCrvParam& end)
      : VekExtractDirNormals(factory, configuration, curve, start, end), direction_(direction) {}
  int Run() override;  // 0

 private:
  // A copy, so the caller's object need not outlive the constructor call.
  const VekMathDirection direction_;
};
