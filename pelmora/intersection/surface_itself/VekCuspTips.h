#pragma once

#include <memory>

class VekMathSetOfPointsND;
class VekMathSetOfPointsNDWithVectors;
class VekSurSurPair;

// A curve along which a surface crosses itself may lead to the tip of a cusp, where both places become one, and back on
// the other side with the places exchanged. Returns the part up to there, or between two tips; likewise half of a
// closed curve that passes every point of space twice. Null when the track is none of these.
std::unique_ptr<VekMathSetOfPointsNDWithVectors> VekCutAtCuspTips(const VekSurSurPair& pair,
                                                                  const VekMathSetOfPointsND& track);
