#pragma once

#include <memory>

#include "VekOzmnull.h"
#include "pelmora/distance/VekPtSur.h"

// Calls the solver of an operator. Without one, reports a null fault and returns the neutral answer.
template <class R, class F>
R VekAskSolver(const std::unique_ptr<VekPtSur>& solver, R neutral, F ask) {
  if (solver) return ask(*solver);
  VekOzmnull();
  return neutral;
}
template <class F>
void VekTellSolver(const std::unique_ptr<VekPtSur>& solver, F tell) {
  solver ? tell(*solver) : VekOzmnull();
}
