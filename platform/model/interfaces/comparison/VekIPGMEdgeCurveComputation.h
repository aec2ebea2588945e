#pragma once

#include "VekIPGMOperator.h"

class VekCrvLimits;
class VekCrvParam;
class VekEdgeCurve;
class VekMapX;

// The protected interface of VekEdgeCurveComputation, whose header describes each operation.
class PELMORA_EXPORT VekIPGMEdgeCurveComputation : public VekIPGMOperator {
 public:
  virtual VekEdgeCurve* GetEdgeCurve() const = 0;
  virtual void SetParams(const VekCrvParam& start1, const VekCrvParam& end1, const VekCrvParam& start2,
                         const VekCrvParam& end2) = 0;
  virtual void SetLimits(const VekCrvLimits& limits1, const VekCrvLimits& limits2) = 0;
  virtual void SetMaxGap(double gap) = 0;
  virtual void SetEdgeCurve(VekEdgeCurve* edgeCurve1, VekEdgeCurve* edgeCurve2) = 0;
  virtual void SetDetectInvalidMergedCurve() = 0;
  virtual void SetNoCreateMergedCurve() = 0;
  virtual bool IsMergedCurveComputed(double& gap) const = 0;
  virtual void SetNonExtremityTest() = 0;
  virtual VekMapX* GetMapX() = 0;
};

inline constexpr GUID IID_VekIPGMEdgeCurveComputation = VekMakeInterfaceId("VekIPGMEdgeCurveComputation");
