#pragma once

#include "VekMathVector.h"

class VekBlendSide;
class VekCrvLimits;
class VekGeoFactory;
class VekSoftwareConfiguration;

// The place of a spine that is nearest to a point, within limits of the curve's own parameter.
double VekFindNearest(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekBlendSide& spine,
                      const VekCrvLimits& limits, const VekMathVector& point);
// Where a spine goes through a plane, near t; t itself where it runs along that.
double VekFindInPlane(const VekBlendSide& spine, double t, const VekMathVector& point, const VekMathVector& normal);
