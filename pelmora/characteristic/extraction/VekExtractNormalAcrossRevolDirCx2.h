/*
 * Finds where the surface normal along a curve is perpendicular to the rotation about an axis,
 * which is given by a point and a direction.
 */
#pragma once

#include "VekExtractDirNormals.h"
#include "VekMathDirection.h"
#include "VekMathPoint.h"
#include "pelmora/characteristic/VekExtractNormalAcrossRevolDir.h"

class VekExtractNormalAcrossRevolDirCx2 : public VekExtractDirNormals<VekExtractNormalAcrossRevolDir> {
 public:
  VekExtractNormalAcrossRevolDirCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* curve,
                                    const VekMathPoint& origin, const VekMathDirection& axis, const VekCrvParam& start,
                                    const VekCrvParam& end)
      : VekExtractDirNormals(factory, configuration, curve, start, end), origin_(origin), axis_(axis) {}
  int Run() override;  // 0

 private:
  // Both are copies, fixed for the life of the operator; another axis needs a new one.
  const VekMathPoint origin_;
  const VekMathDirection axis_;
};
