/*
 * Times one evaluation of a surface, its point and its first derivatives together, on a clock that
 * never runs back, as the unit in which benchmarks can state their own times.
 */
#pragma once

#include <benchmark/benchmark.h>

#include <chrono>
#include <cmath>

#include "VekMathVector.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "VekSurface.h"

// Seconds since some moment.
inline double Now() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// Seconds for one evaluation of a surface with its first derivatives.
inline double TimeEvaluation(const VekSurface* surface) {
  const VekSurLimits limits = surface->GetLimits();
  constexpr int kSteps = 20000;
  VekSurParam at;
  VekMathVector su, sv;
  const double start = Now();
  for (int i = 0; i < kSteps; ++i) {
    // The products wrap into [0, 1), as 1.234 becomes 0.234 for i = 2, so the places scatter over
    // the limits.
    at.SetParam(std::fmod(0.617 * i, 1), std::fmod(0.383 * i, 1), limits);
    benchmark::DoNotOptimize(surface->EvalPoint(at));
    surface->EvalFirstDeriv(at, su, sv);
    benchmark::DoNotOptimize(su);
  }
  return (Now() - start) / kSteps;
}
