#pragma once

#include "VekGeoOpTimer.h"
#include "VekLiteral.h"

// The timer of a kind of operator, for its GetTimer. There is one for each name.
template <VekLiteral kName>
VekGeoOpTimer* VekTimerOf() {
  static VekGeoOpTimer timer(kName.text);
  return &timer;
}
