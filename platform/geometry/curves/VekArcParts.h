#pragma once

#include <vector>

class VekCrvLimits;
class VekCurve;

// What limits leave of an arc, by its local values.
struct VekArcPart {
  int arc;
  double low, high;
};

// The parts of all arcs of a curve within limits, in their order.
std::vector<VekArcPart> VekGetArcParts(const VekCurve& curve, const VekCrvLimits& limits);
