#pragma once

#include "VekCivilCurveType.h"
#include "pelmora/framework/VekGeoOperator.h"

class Vek2DCurveEvaluator;

// Finds out which transition curve of a railway or road a curve on a plane is: a cubic parabola, whose parameter is the
// abscissa, or one of the spirals, whose parameter is the length. The curve must start straight; its limits may show
// any part of it. Created by VekCreateCivilCurveRecognizer (pelmora/factories/CivilFactories.h).
class PELMORA_EXPORT VekCivilCurveRecognizer : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetTolerance(double distance) = 0;  // the largest distance from the transition; unchecked by default
  virtual long GetRunResult() const = 0;           // S_OK, also when nothing was recognised; E_FAIL
  virtual long GetRecognizedType(VekCivilCurveType& type) const = 0;     // VekCivilCurve_Unknown for none
  virtual long GetEvaluator(Vek2DCurveEvaluator*& evaluator) const = 0;  // borrowed; unchanged when there is none
  virtual void VisualiseResult() = 0;                                    // for developers
};
