#pragma once

#include "VekNamedOperator.h"
#include "VekTimerOf.h"

// A named operator whose runs are worth timing.
template <class Interface, VekLiteral kId>
class VekTimedOperator : public VekNamedOperator<Interface, kId> {
 public:
  using VekNamedOperator<Interface, kId>::VekNamedOperator;
  VekGeoOpTimer* GetTimer() override { return VekTimerOf<kId>(); }
};
