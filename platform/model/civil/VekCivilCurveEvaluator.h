#pragma once

#include "PelmoraExport.h"

class Vek2DCurveEvaluator;
class VekCivilCurveData;

// An evaluator of a civil curve together with the data that it was made from.
class PELMORA_EXPORT VekCivilCurveEvaluator {
 public:
  virtual ~VekCivilCurveEvaluator();
  virtual Vek2DCurveEvaluator* GetEvaluator() = 0;
  virtual VekCivilCurveData* GetCivilData() = 0;
  virtual void SetEvaluatorMemoryToBeManaged(int managed) = 0;  // 1: deletes the evaluator with itself
};
