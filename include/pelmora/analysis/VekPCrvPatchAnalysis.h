#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;

// Finds which patches of its surface a p-curve crosses, how often it enters each, and where. Patches count from 0, in
// the order of their rows; passages through a patch count from 0 along the curve.
//
// Run returns 0, or -1 when the curve leaves the surface. A curve that only touches a border stays in its patch.
// Created by VekCreatePCrvPatchAnalysis (pelmora/factories/AnalysisFactories.h).
class PELMORA_EXPORT VekPCrvPatchAnalysis : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  ~VekPCrvPatchAnalysis() override;
  virtual void SkipCurveLimits() = 0;  // before the run: computes only patches and numbers
  virtual int GetNumberOfPatches() const = 0;
  virtual int GetPatch(int i, int& iu, int& iv) const = 0;  // returns the number of passages; -1: no such patch
  virtual int GetCurveLimits(int i, int passage, VekCrvLimits& limits) const = 0;  // 0; -1: none
};
