#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvParam;

// Finds the largest curvature of a curve between two limits, and the first place where it occurs. For a p-curve, the
// factory can ask for a curvature with a sign. Created by VekCreateMaxCurveCurvature
// (pelmora/factories/AnalysisFactories.h).
class PELMORA_EXPORT VekMaxCurveCurvature : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  ~VekMaxCurveCurvature() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual double GetMaxCurvature() const = 0;                       // 0 before a run
  virtual void GetMaxCurvatureParam(VekCrvParam& param) const = 0;  // unchanged before a run
};
