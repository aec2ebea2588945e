#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekMultiSurface;

// Makes a grid of surfaces cover a rectangle of its global parameters, by wider limits of its border cells and, where
// these do not suffice, by longer surfaces. The grid and its surfaces change in place.
class PELMORA_EXPORT VekExtrapolMultiSurface : public VekGeoOperator {
 public:
  explicit VekExtrapolMultiSurface(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual uchar IsExtrapolated() = 0;        // whether it grew as far as asked
  virtual VekMultiSurface* GetResult() = 0;  // the grid when it did, else null
  virtual void SetExtensionModeOn() = 0;     // no surface is lengthened
};
