#pragma once

#include "VekIPGMGeoOperator.h"

class VekCrvParam;
class VekMathSetOfPointsND;

// The protected interface of VekConfusionCrvCrv, whose header describes each operation.
class PELMORA_EXPORT VekIPGMConfusionCrvCrv : public VekIPGMGeoOperator {
 public:
  virtual bool GetConfusion() const = 0;
  virtual void FillParamMapping(VekMathSetOfPointsND* pairs) = 0;
  virtual double GetMaxGap() const = 0;
  virtual bool CheckSampledConfusion(double tolerance) = 0;
  virtual bool GetUnverifiedConfusion() const = 0;
  virtual int ResetResults() = 0;
  virtual void SetDefaultOptions() = 0;
  virtual void SetReducedStep() = 0;
  virtual void SetDetectInvalidMergedCurve() = 0;
  virtual void UnsetOnlyPropagation() = 0;
  virtual void UnsetVerificationTest() = 0;
  virtual void SetNonExtremityTest() = 0;
  virtual void SetParams(const VekCrvParam& start1, const VekCrvParam& end1, const VekCrvParam& start2,
                         const VekCrvParam& end2) = 0;
};

inline constexpr GUID IID_VekIPGMConfusionCrvCrv = VekMakeInterfaceId("VekIPGMConfusionCrvCrv");
