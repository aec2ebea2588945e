#pragma once

#include <vector>

class VekMathIntervalND;
class VekSurSurPair;

// The pairs of parts, between two lines on either surface, that lie in one plane and near each other: as the feet of
// turned parts that stand on it.
std::vector<VekMathIntervalND> VekFindFlatParts(const VekSurSurPair& pair);
