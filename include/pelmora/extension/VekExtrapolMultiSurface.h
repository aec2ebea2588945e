#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekMultiSurface;

// Extends a grid of surfaces until it covers a rectangle of its global parameters. It widens the limits of the cells at
// its border, and lengthens their surfaces where needed, in place. Created by CreateExtrapolation
// (pelmora/factories/ExtensionFactories.h).
class PELMORA_EXPORT VekExtrapolMultiSurface : public VekGeoOperator {
 public:
  explicit VekExtrapolMultiSurface(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual uchar IsExtrapolated() = 0;        // whether the grid now covers the rectangle
  virtual VekMultiSurface* GetResult() = 0;  // the grid when it does, else null
  virtual void SetExtensionModeOn() = 0;     // only widens limits, and lengthens no surface
};
