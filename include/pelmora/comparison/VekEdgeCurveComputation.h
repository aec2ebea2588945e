#pragma once

#include "VekOzmOperator.h"

class VekCrvLimits;
class VekCrvParam;
class VekEdgeCurve;
class VekMapX;

// Makes the edge curve that stands for two curves running along each other, or only measures how far they are apart.
//
// Without a gap given, the smallest one is searched at which the curves are the same; the edge curve belongs to the
// factory.
class PELMORA_EXPORT VekEdgeCurveComputation : public VekOzmOperator {
 public:
  explicit VekEdgeCurveComputation(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual VekEdgeCurve* GetEdgeCurve() const = 0;  // null before a run, and when the curves are apart
  // The stretches to merge: SetParams makes the starts correspond, SetLimits lets the run find which ends do. By
  // default the current limits of the curves, as by SetLimits.
  virtual void SetParams(const VekCrvParam& start1, const VekCrvParam& end1, const VekCrvParam& start2,
                         const VekCrvParam& end2) = 0;
  virtual void SetLimits(const VekCrvLimits& limits1, const VekCrvLimits& limits2) = 0;
  virtual void SetMaxGap(double gap) = 0;  // the only gap tried
  // Edge curves that the curves belong to: these are merged, and their own gaps count.
  virtual void SetEdgeCurve(VekEdgeCurve* edgeCurve1, VekEdgeCurve* edgeCurve2) = 0;
  virtual void SetDetectInvalidMergedCurve() = 0;  // refuses curves that turn back on each other
  virtual void SetNoCreateMergedCurve() = 0;       // only measures
  // Whether the curves were found the same, and the gap then; -1 otherwise.
  virtual bool IsMergedCurveComputed(double& gap) const = 0;
  virtual void SetNonExtremityTest() = 0;  // the ends need not lie within the gap
  // Returns the correspondence of the curves, which the caller owns. Only after a run that measured and found them the
  // same; else raises an input error.
  virtual VekMapX* GetMapX() = 0;

  virtual int GetDiagnostic() const = 0;      // -1 not run, 0 done, 1 apart, 2 apart or shrunk to a point
  virtual void SetDegenerated(int mode) = 0;  // 1: accepts stretches that have shrunk to a point
  virtual void SetReducedStep() = 0;          // more pairs in the correspondence
  // Whether the second curve becomes the reference of the edge curve. Two edge curves keep their order.
  virtual void UpdateMapping(unsigned char invert) = 0;
};
