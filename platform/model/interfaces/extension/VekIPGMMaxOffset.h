#pragma once

#include "VekIPGMOperator.h"
#include "VekMaxOffsetOption.h"
#include "VekSurLimits.h"

class VekCrvLimits;
class VekGeoFactory;
class VekPCurve;
class VekSurParam;
class VekSurface;

// The protected interface of VekMaxOffset, whose header describes each operation.
class PELMORA_EXPORT VekIPGMMaxOffset : public VekIPGMOperator {
 public:
  virtual void HoldDomain(VekSurLimits* limits) = 0;
  virtual bool CheckOffset(double& offset) const = 0;
  virtual int IsoparametricPatches(double offset) = 0;
  virtual void SetRunOption(VekMaxOffsetRunOption sides) = 0;
  virtual VekThresholdType LocalMaxOffset(const VekSurParam& param, double side, double& threshold) = 0;
  virtual VekGeoFactory* GetFactoryPtr() const = 0;
  virtual const VekSurface* GetSurfacePtr() const = 0;
  virtual VekSurLimits GetUVLimits() const = 0;
  virtual VekThresholdType GetPositiveFlag() const = 0;
  virtual VekThresholdType GetNegativeFlag() const = 0;
  virtual double GetPositiveThreshold() const = 0;
  virtual double GetNegativeThreshold() const = 0;
  virtual void GetPositiveUV(double& u, double& v) const = 0;
  virtual void GetNegativeUV(double& u, double& v) const = 0;
  virtual int GetNumberIsoparamRegions() const = 0;
  virtual void Beginning() = 0;
  virtual bool GetNextRegion(VekSurLimits** region) = 0;
  virtual void DisableSubdivide() = 0;
  virtual void DisableDirectMinimizerMode() = 0;
  virtual void RunTwistAnalysis() = 0;
  virtual int RunWithGuidePCurve(VekPCurve* guide, VekCrvLimits& limits, VekMaxOffsetRunOption sides,
                                 VekThresholdType& positiveType, VekThresholdType& negativeType, double& positiveValue,
                                 double& negativeValue, short* diagnostics = nullptr) = 0;
  virtual bool IsTwisted() const = 0;
  virtual bool GetTwistUV(double& u, double& v) const = 0;
  virtual void SetCurvatureThreshold(double curvature) = 0;
  virtual long MaximizeMaxOffset(VekSurLimits& limits, double& value, VekSurParam& param, double tolForCst) = 0;
};

inline constexpr GUID IID_VekIPGMMaxOffset = VekMakeInterfaceId("VekIPGMMaxOffset");
