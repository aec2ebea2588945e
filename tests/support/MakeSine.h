#pragma once

#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekMathLinearX.h"
#include "VekMathTrigonometricX.h"
#include "VekPCurveEquation.h"

// Any number of half waves in one formula, which has no knots between them: v = height * sin(...) for u from 0 to 100.
inline VekPCurveEquation* MakeSine(VekGeoFactory* factory, VekSurface* surface, int halfWaves, double height) {
  const VekMathLinearX u(1, 0);
  const VekMathTrigonometricX v(0, height, 0, VekPI * halfWaves / 100, factory->GetToleranceObject());
  return factory->CreatePCurveEquation(&u, &v, 0, 100, 0, 100, surface);
}
