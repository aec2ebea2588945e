#pragma once

#include <memory>
#include <vector>

class VekSurSurPair;
class VekSurSurResultCurve;

// The circles in which imported cylinders, cones, balls and rings around one axis were meant to meet, as curves on the
// surfaces that rounding has left of them. Empty for all others, and where a curve would leave one of the surfaces.
// Their ends have numbers below twice the number of curves.
std::vector<std::unique_ptr<VekSurSurResultCurve>> VekFindMeantRings(const std::shared_ptr<VekSurSurPair>& pair);
