#pragma once

#include "VekCrvParam.h"
#include "VekIPGMGeoOperator.h"

class VekCrvLimits;
class VekCurve;
class VekEdgeCurve;
class VekPointOnEdgeCurve;

// The protected interface of VekTryConfusionCrvCrv, whose header describes each operation.
class PELMORA_EXPORT VekIPGMTryConfusionCrvCrv : public VekIPGMGeoOperator {
 public:
  virtual void Run2() = 0;
  virtual void BeginningConfusion() = 0;
  virtual bool GetConfusion() const = 0;
  virtual bool NextConfusion() = 0;
  virtual VekEdgeCurve* GetEdgeCurve() = 0;
  virtual VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) = 0;
  virtual void GetConfusionLimits(const VekCurve* curve, VekCrvLimits& limits) = 0;
  virtual void GetConfusionLimits(const VekCurve* curve, VekCrvParam& start, VekCrvParam& end) = 0;
  virtual void GetFirstConfusionParam(VekCrvParam& on1, VekCrvParam& on2) = 0;
  virtual void GetSecondConfusionParam(VekCrvParam& on1, VekCrvParam& on2) = 0;
  virtual void SetParamIncl(const VekCrvParam* on1, const VekCrvParam (*on2)[2], const int* counts, int n) = 0;
  virtual void SetDetectInvalidMergedCurve() = 0;
  virtual void SetStableRefCurve(unsigned char isOn) = 0;
};

inline constexpr GUID IID_VekIPGMTryConfusionCrvCrv = VekMakeInterfaceId("VekIPGMTryConfusionCrvCrv");
