#pragma once

#include "VekCivilCurveType.h"
#include "VekOzmVirtual.h"

// The data of a transition between two elements of an alignment.
class PELMORA_EXPORT VekPGMCivilTransitionInfo : public VekOzmVirtual {
 public:
  virtual VekCivilTransitionType GetTransitionType() const = 0;
};
