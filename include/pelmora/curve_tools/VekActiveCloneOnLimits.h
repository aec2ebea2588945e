#pragma once

#include "VekOzmOperator.h"

class VekSurface;

// Copies a surface. Of a NURBS surface, only the part within given limits is copied. The copy belongs to the factory.
// Created by VekCreateActiveCloneOnLimits (pelmora/factories/CurveToolsFactories.h).
class PELMORA_EXPORT VekActiveCloneOnLimits : public VekOzmOperator {
 public:
  int Run() override = 0;               // 0
  virtual VekSurface* GetResult() = 0;  // null before the run

 protected:
  explicit VekActiveCloneOnLimits(VekGeoFactory* factory) : VekOzmOperator(factory) {}
};
