/*
 * Lets code that holds only a VekMapX ask for the map's kind, its name and a copy of it.
 */
#pragma once

#include "VekMapX.h"

// Two curves of the same parametrisation.
class PELMORA_EXPORT VekIdentityMapX : public VekMapX {
 public:
  VekIdentityMapX(VekCurve* ref, const VekCrvLimits& onRef, VekCurve* curve, const VekCrvLimits& onCurve, double gap);
  int GetMapType() const override { return VekMapXIdentity; }
  const char* IsA() const override { return "VekIdentityMapX"; }
  VekMapX* Duplicate() const override;
};
