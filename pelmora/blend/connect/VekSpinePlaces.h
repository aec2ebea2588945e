#pragma once

#include <vector>

#include "VekMathInterval.h"
#include "VekMathVector.h"

class VekBlendSide;
class VekCrvLimits;
class VekGeoFactory;
class VekMathFunctionX;
class VekSoftwareConfiguration;
class VekSpineLaw;
class VekTolerance;

// The largest size that a law gives along a spine, within limits of the curve's own parameter; no number where the law
// has none.
double VekFindLargest(const VekSpineLaw& law, const VekCrvLimits& limits);
// Places of a spine, in order, that show where a law varies.
std::vector<double> VekSpreadOverLaw(const VekSpineLaw& law, const VekCrvLimits& limits);
// The stretch around t on which a size stays the same, within the tolerance. It ends at the last of the places at most.
VekMathInterval VekFindConstantStretch(const VekMathFunctionX& size, const std::vector<double>& places, double t,
                                       double tolerance);
std::vector<double> VekSpreadEvenly(const VekMathInterval& range, int steps);  // both ends included
// Places to judge a side of a blend by along its parameter k, as values of the unknown: `steps` equal steps, and some
// more in each arc or patch so short that these might pass over it.
std::vector<double> VekSpreadOverSide(const VekBlendSide& side, int k, const VekMathInterval& range, int steps);
// The same of a spine where only its bends count: those more places lie only where it turns a corner.
std::vector<double> VekSpreadOverBends(const VekBlendSide& spine, const VekMathInterval& range, int steps);
// The place of a spine that is nearest to a point, within limits of the curve's own parameter.
double VekFindNearest(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekBlendSide& spine,
                      const VekCrvLimits& limits, const VekMathVector& point);
// Where a spine goes through a plane, near t; t itself where it runs along that.
double VekFindInPlane(const VekBlendSide& spine, double t, const VekMathVector& point, const VekMathVector& normal);
// The place of a spine whose section holds two points: t if it does, or if there is none. That need not be the nearest
// place of a bent spine.
double VekFindSectionPlace(const VekBlendSide& spine, const VekCrvLimits& limits, double t, const VekMathVector& a,
                           const VekMathVector& b, const VekTolerance& tolerance);
