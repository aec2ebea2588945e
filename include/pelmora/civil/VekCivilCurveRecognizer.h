#pragma once

#include "VekCivilCurveType.h"
#include "pelmora/framework/VekGeoOperator.h"

class Vek2DCurveEvaluator;

// Finds the transition from a line that a curve on a plane represents: a cubic parabola by its abscissa, or one of the
// spirals by its length.
class PELMORA_EXPORT VekCivilCurveRecognizer : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetTolerance(double distance) = 0;  // the curve must lie that close everywhere; not checked by default
  virtual long GetRunResult() const = 0;           // S_OK, also when nothing was recognised; E_FAIL
  virtual long GetRecognizedType(VekCivilCurveType& type) const = 0;     // VekCivilCurve_Unknown for none
  virtual long GetEvaluator(Vek2DCurveEvaluator*& evaluator) const = 0;  // borrowed; untouched without one
  virtual void VisualiseResult() = 0;                                    // for developers
};
