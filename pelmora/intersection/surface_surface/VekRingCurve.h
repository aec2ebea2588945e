#pragma once

#include <memory>

class VekRingOnSurface;
class VekSurSurPair;
class VekSurSurResultCurve;

// The part of a ring between two angles as a curve on both surfaces; neither a seam nor a pole may lie inside.
std::unique_ptr<VekSurSurResultCurve> VekMakeRingCurve(const std::shared_ptr<VekSurSurPair>& pair,
                                                       const VekRingOnSurface sides[2], double start, double end);
