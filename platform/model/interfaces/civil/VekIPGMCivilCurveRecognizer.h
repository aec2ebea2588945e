#pragma once

#include "VekCivilCurveType.h"
#include "VekIPGMGeoOperator.h"

class Vek2DCurveEvaluator;

// The protected interface of VekCivilCurveRecognizer, whose header describes each operation.
class PELMORA_EXPORT VekIPGMCivilCurveRecognizer : public VekIPGMGeoOperator {
 public:
  virtual long GetRunResult() const = 0;
  virtual long GetRecognizedType(VekCivilCurveType& type) const = 0;
  virtual long GetEvaluator(Vek2DCurveEvaluator*& evaluator) const = 0;
};

inline constexpr GUID IID_VekIPGMCivilCurveRecognizer = VekMakeInterfaceId("VekIPGMCivilCurveRecognizer");
