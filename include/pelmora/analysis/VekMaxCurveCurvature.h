#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvParam;

// The largest curvature of a curve between two limits, and where it is: the first place, when there are several. On a
// surface the curvature may have a sign.
class PELMORA_EXPORT VekMaxCurveCurvature : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  ~VekMaxCurveCurvature() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual double GetMaxCurvature() const = 0;                       // 0 before a run
  virtual void GetMaxCurvatureParam(VekCrvParam& param) const = 0;  // untouched before a run
};
