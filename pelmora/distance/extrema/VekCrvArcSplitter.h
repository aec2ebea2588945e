#pragma once

#include <vector>

#include "pelmora/distance/VekCrvArcRecord.h"

class VekCurve;
class VekTolerance;

// The arcs of a curve within limits, cut where the curve bends inside them, and after some turns if it winds round a
// cylinder. End pieces too short to matter are left out.
class VekCrvArcSplitter {
 public:
  VekCrvArcSplitter(const VekTolerance& tolerance, const VekCurve& curve, const VekCrvLimits& limits, bool isOnPCurve,
                    double turnsAtOnce = 0);
  int GetNumberOfArcs() const { return static_cast<int>(arcs_.size()); }
  const VekCrvArcRecord& GetArc(int i) const { return arcs_[static_cast<size_t>(i)]; }

 private:
  std::vector<VekCrvArcRecord> arcs_;
};
