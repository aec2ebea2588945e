#pragma once

#include "VekCrvLimits.h"

// One arc of a curve, or a part of an arc with a single formula, cut at the limits of a search.
class PELMORA_EXPORT VekCrvArcRecord {
 public:
  VekCrvArcRecord() = default;
  VekCrvArcRecord(const VekCrvLimits& limits, bool isOnPCurve) : Limits(limits), IsOnPCurve(isOnPCurve) {}
  void GetExtremities(double& low, double& high) const { Limits.GetExtremities(low, high); }
  int GetNbArcs() const { return Limits.GetHigh().GetArc() - Limits.GetLow().GetArc() + 1; }

  VekCrvLimits Limits;
  bool IsOnPCurve = false;
  bool IsSharp[2] = {false, false};  // whether the curve may have a corner at its start, at its end
  int NbSamplingPoints = 0;          // 0: not chosen yet
};
