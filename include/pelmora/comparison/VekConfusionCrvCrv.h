#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvParam;
class VekMathSetOfPointsND;

// Finds out whether a stretch of one curve coincides with a stretch of another within a tolerance, and which parameters
// correspond. The start of one corresponds to the start of the other, and the end to the end; a stretch may run against
// the parameter of its curve. Created by VekCreateConfusion (pelmora/factories/ComparisonFactories.h).
class PELMORA_EXPORT VekConfusionCrvCrv : public VekGeoOperator {
 public:
  explicit VekConfusionCrvCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual bool GetConfusion() const = 0;
  // Borrows a set of dimension 2, which runs fill with pairs of corresponding parameters (on curve 1, on curve 2), in
  // the order of the stretches. Its content is valid only when the stretches coincide. Pass null if no pairs are
  // wanted.
  virtual void FillParamMapping(VekMathSetOfPointsND* pairs) = 0;
  void FillParamMapping(VekMathSetOfPointsND& pairs) { FillParamMapping(&pairs); }
  virtual double GetMaxGap() const = 0;  // the largest distance met between corresponding points
  // Makes only the quick test, without a run: returns whether points at equal ratios of both stretches lie within the
  // tolerance. If so, it sets the gap, and the pairs at both ends. `tolerance`: 0 stands for that of the operator.
  virtual bool CheckSampledConfusion(double tolerance) = 0;
  // The result without the final test, which refuses stretches that have shrunk to a point.
  virtual bool GetUnverifiedConfusion() const = 0;
  virtual int ResetResults() = 0;  // 0
  virtual void SetDefaultOptions() = 0;
  virtual void SetReducedStep() = 0;  // marches in smaller steps: more pairs
  // Walks along both curves from their starts. Returns 2 when the stretches coincide, 1 when they coincide up to the
  // end of one of them and the other goes on elsewhere, 0 when they do not. `t1`, `t2`: the last pair of parameters
  // within the tolerance. `fine`: compares the ends first. The caller must lock the curves.
  virtual int Propagate(double& t1, double& t2, bool fine) = 0;
  virtual void SetDetectInvalidMergedCurve() = 0;  // refuses curves that turn back on each other
  virtual void UnsetOnlyPropagation() = 0;         // always walks along the curves, and in smaller steps
  virtual void UnsetVerificationTest() = 0;        // accepts stretches that have shrunk to a point
  virtual void SetNonExtremityTest() = 0;          // allows starts that are farther apart than the tolerance
  virtual void SetParams(const VekCrvParam& start1, const VekCrvParam& end1, const VekCrvParam& start2,
                         const VekCrvParam& end2) = 0;
  // Takes effect at the next run. Call FillParamMapping again afterwards.
  virtual void SetTolerance(double tolerance) = 0;
  virtual void UnsetConfusionTest() = 0;  // skips the quick tests that can refuse the stretches
  // Returns which stretch has shrunk to a point: 0 none, 1 the first, 2 the second, 3 both or unknown.
  virtual int GetDegenerateDiagnostic() const = 0;
};
