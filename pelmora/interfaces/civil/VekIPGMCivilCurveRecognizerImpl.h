#pragma once

#include "VekForwarding.h"
#include "VekIPGMCivilCurveRecognizer.h"
#include "pelmora/civil/VekCivilCurveRecognizer.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMCivilCurveRecognizerImpl
    : public VekForwarding<VekIPGMCivilCurveRecognizerImpl, VekIPGMCivilCurveRecognizer,
                           IID_VekIPGMCivilCurveRecognizer, VekCivilCurveRecognizer, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  long GetRunResult() const override { return To(&Op::GetRunResult); }
  long GetRecognizedType(VekCivilCurveType& type) const override { return To(&Op::GetRecognizedType, type); }
  long GetEvaluator(Vek2DCurveEvaluator*& evaluator) const override { return To(&Op::GetEvaluator, evaluator); }
};
