#pragma once

#include "VekBasis2DCurveDelegatedEvaluator.h"
#include "VekMathTransformation2D.h"

// The cubic parabola by its abscissa.
class VekCubicParabolaEvaluator : public VekBasis2DCurveDelegatedEvaluator {
 public:
  VekCubicParabolaEvaluator(const Data& data, double K, bool accurate);  // y = x^3 / K
  VekCubicParabolaEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration, double start,
                            double end, double K, bool accurate);
  static VekBasis2DCurveEvaluator* Read(VekOzmStream& stream, int version, const Data& data);

  const char* IsA() const override { return "VekCubicParabolaEvaluator"; }
  int IsBuiltFromAccurate() const override { return accurate_; }

 protected:
  void DumpData(VekOzmOutput& out) const override;
  void StreamData(VekOzmStream& stream) const override;

 private:
  bool accurate_;
};

// The placed transition y = x^3 / 6 R L up to an abscissa; a2 is R L. 1, and null, for one that has bent back from its
// smallest radius.
long VekCreateCubicParabolaEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                     const VekMathTransformation2D& placement, double a2, double start, double end,
                                     bool accurate, VekBasis2DCurveEvaluator*& evaluator);
