#pragma once

#include "VekOzmOperator.h"

class VekCrvParam;

// The common interface of operators that measure curves: they compute lengths, and the parameter at a given length.
// Created by VekDynCreateMassProperties1D (pelmora/factories/FrameworkFactories.h).
class PELMORA_EXPORT VekDynMassProperties1D : public VekOzmOperator {
 public:
  explicit VekDynMassProperties1D(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekDynMassProperties1D_MetaClass() { return StaticMetaClass(); }

  virtual void SetEstimateInit(const unsigned char& flag) = 0;  // computes integrals ten times more accurately
  // Returns the parameter at a signed length along the curve from `start`.
  virtual VekCrvParam GetParamFromLength(const VekCrvParam& start, const double& length) = 0;
  // The length is negative when the second parameter precedes the first.
  virtual double GetLengthFromParams(const VekCrvParam& first, const VekCrvParam& second) const = 0;
  virtual double GetLength() const = 0;  // over the current limits
};
