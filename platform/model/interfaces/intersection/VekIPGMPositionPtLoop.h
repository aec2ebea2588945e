#pragma once

#include "VekCrvParam.h"
#include "VekIPGMGeoOperator.h"

class VekSurLimits;
class VekSurParam;

// The protected interface of VekPositionPtLoop, whose header describes each operation.
class PELMORA_EXPORT VekIPGMPositionPtLoop : public VekIPGMGeoOperator {
 public:
  virtual void SetBoxUV(const VekSurLimits& box) = 0;
  virtual int GetPosition() const = 0;
  virtual int GetPositionOnFrontier(int& index, VekCrvParam& param) const = 0;
  virtual int GetPositionOnFrontiers(int indexes[2], VekCrvParam params[2]) const = 0;
  virtual unsigned char IsInGap() const = 0;
  virtual unsigned char IsInVertex() const = 0;
  virtual int GetOrientation() const = 0;
  virtual void SetSurParam(const VekSurParam& place) = 0;
  virtual void SetTolerance(const double& tolerance) = 0;
  virtual void SetMultiRunOptimization(unsigned char = 1) = 0;
};

inline constexpr GUID IID_VekIPGMPositionPtLoop = VekMakeInterfaceId("VekIPGMPositionPtLoop");
