#pragma once

#include "VekOzmOperator.h"

class VekCrvLimits;
class VekCrvParam;
class VekEdgeCurve;
class VekMapX;

// Joins two curves that run along each other into an edge curve, or only measures how far they are apart.
//
// Unless SetMaxGap is called, the operator searches the smallest gap with which the curves coincide. The edge curve
// belongs to the factory. Created by VekCreateEdgeCurveComputation (pelmora/factories/ComparisonFactories.h).
class PELMORA_EXPORT VekEdgeCurveComputation : public VekOzmOperator {
 public:
  explicit VekEdgeCurveComputation(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual VekEdgeCurve* GetEdgeCurve() const = 0;  // null before a run, and when the curves do not coincide
  // Set the stretches to join. With SetParams, start corresponds to start and end to end; with SetLimits, the run finds
  // out which ends correspond. By default, the current limits are used as with SetLimits.
  virtual void SetParams(const VekCrvParam& start1, const VekCrvParam& end1, const VekCrvParam& start2,
                         const VekCrvParam& end2) = 0;
  virtual void SetLimits(const VekCrvLimits& limits1, const VekCrvLimits& limits2) = 0;
  virtual void SetMaxGap(double gap) = 0;  // tries this gap only
  // Names the edge curves to which the curves belong. The run then joins these, and takes their own gaps into account.
  virtual void SetEdgeCurve(VekEdgeCurve* edgeCurve1, VekEdgeCurve* edgeCurve2) = 0;
  virtual void SetDetectInvalidMergedCurve() = 0;  // refuses curves that turn back on each other
  virtual void SetNoCreateMergedCurve() = 0;       // only measures
  // Returns whether the curves coincide, and the gap with which they do; otherwise the gap is -1.
  virtual bool IsMergedCurveComputed(double& gap) const = 0;
  virtual void SetNonExtremityTest() = 0;  // allows ends that are farther apart than the gap
  // Returns the mapping between the curves, which the caller deletes. Raises an input error unless the last run has
  // only measured and has found that the curves coincide.
  virtual VekMapX* GetMapX() = 0;

  virtual int GetDiagnostic() const = 0;      // -1 not run, 0 done, 1 apart, 2 apart or shrunk to a point
  virtual void SetDegenerated(int mode) = 0;  // 1: accepts stretches that have shrunk to a point
  virtual void SetReducedStep() = 0;          // computes more pairs for the mapping
  // `invert`: makes the second curve the reference of the edge curve. Has no effect on two edge curves.
  virtual void UpdateMapping(unsigned char invert) = 0;
};
