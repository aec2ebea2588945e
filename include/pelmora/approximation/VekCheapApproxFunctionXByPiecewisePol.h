#pragma once

#include "VekOzmVirtual.h"

class VekGeoFactory;
class VekMathFunctionX;
class VekPSpline;
class VekSplineCurve;
class VekSurface;

// Approximates several functions over one interval by polynomial arcs, quickly and without any geometry. Created by
// VekCreateCheapApproxFunctionXByPiecewisePol (pelmora/factories/ApproximationFactories.h).
class PELMORA_EXPORT VekCheapApproxFunctionXByPiecewisePol : public VekOzmVirtual {
 public:
  virtual int Run() = 0;                           // 0 when all functions are approximated within the tolerance
  virtual VekMathFunctionX* GetResult(int i) = 0;  // i from 0; the caller deletes it
  virtual double GetMaxError(int i) = 0;           // the largest difference found at 1000 places
  virtual void SetSideContinuity(int order) = 0;
  virtual void SetInternalContinuity(int order) = 0;  // 2 by default
  virtual void SetCutMargin(double margin) = 0;
  virtual int IsOutOfTolerance(int i) = 0;
  virtual VekSplineCurve* GetSplineCurve(VekGeoFactory* factory) = 0;               // unavailable: a null fault
  virtual VekPSpline* GetPSpline(VekGeoFactory* factory, VekSurface* support) = 0;  // likewise
};
