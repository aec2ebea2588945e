#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCrvParam;

// Finds how far a limited curve strays from an unlimited line, and where.
class PELMORA_EXPORT VekDeviationLnCrv : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetLimits(const VekCrvLimits& limits) = 0;  // those of the curve unless set
  virtual double GetDistance() const = 0;                  // the largest distance
  virtual void GetParam(VekCrvParam& param) const = 0;     // where it occurs; the first place of several
};
