#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvParam;
class VekMathSetOfPointsND;

// Reports whether a stretch of one curve and a stretch of another are the same geometry within a tolerance, and which
// parameters correspond. Start corresponds to start and end to end; the stretches may run in opposite directions of
// their parameters.
class PELMORA_EXPORT VekConfusionCrvCrv : public VekGeoOperator {
 public:
  explicit VekConfusionCrvCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual bool GetConfusion() const = 0;
  // Borrows a set of dimension 2 for the pairs (value on curve 1, value on curve 2), ordered along the stretches. A run
  // that finds the confusion empties and refills it; otherwise it is untouched, empty or incomplete. Null: no pairs are
  // wanted.
  virtual void FillParamMapping(VekMathSetOfPointsND* pairs) = 0;
  void FillParamMapping(VekMathSetOfPointsND& pairs) { FillParamMapping(&pairs); }
  virtual double GetMaxGap() const = 0;  // the largest distance met between corresponding points
  // Runs the quick test alone: whether points at equal ratios of the two stretches lie within the tolerance. When they
  // do, sets the gap and the two end pairs. `tolerance`: 0 stands for that of the operator.
  virtual bool CheckSampledConfusion(double tolerance) = 0;
  // The result before stretches that have shrunk to a point were refused.
  virtual bool GetUnverifiedConfusion() const = 0;
  virtual int ResetResults() = 0;  // 0
  virtual void SetDefaultOptions() = 0;
  virtual void SetReducedStep() = 0;  // marches in smaller steps: more pairs
  // Walks along both curves from the starts. Returns 0 not confused, 1 confused up to the end of one stretch while the
  // other goes on and away, 2 confused. `t1`, `t2`: receive the last pair within the tolerance in each case. `fine`:
  // compares the ends first, so that stretches that end apart are refused without a step. The caller locks the curves.
  virtual int Propagate(double& t1, double& t2, bool fine) = 0;
  virtual void SetDetectInvalidMergedCurve() = 0;  // refuses curves that turn back on each other
  virtual void UnsetOnlyPropagation() = 0;         // marches always, in more steps
  virtual void UnsetVerificationTest() = 0;        // accepts stretches that have shrunk to a point
  virtual void SetNonExtremityTest() = 0;          // the starts need not lie within the tolerance
  virtual void SetParams(const VekCrvParam& start1, const VekCrvParam& end1, const VekCrvParam& start2,
                         const VekCrvParam& end2) = 0;
  // For later runs. Forgets the set of pairs: give it again.
  virtual void SetTolerance(double tolerance) = 0;
  virtual void UnsetConfusionTest() = 0;  // leaves out the tests that refuse quickly
  // Which stretch has shrunk to a point: 0 none, 1 the first, 2 the second, 3 both or undecided.
  virtual int GetDegenerateDiagnostic() const = 0;
};
