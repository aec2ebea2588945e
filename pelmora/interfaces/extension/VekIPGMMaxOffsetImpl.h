#pragma once

#include "VekForwarding.h"
#include "VekIPGMMaxOffset.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/extension/VekMaxOffset.h"

class VekIPGMMaxOffsetImpl : public VekForwarding<VekIPGMMaxOffsetImpl, VekIPGMMaxOffset, IID_VekIPGMMaxOffset,
                                                  VekMaxOffset, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void HoldDomain(VekSurLimits* limits) override { To(&Op::HoldDomain, limits); }
  bool CheckOffset(double& offset) const override { return To(&Op::CheckOffset, offset); }
  int IsoparametricPatches(double offset) override { return To(&Op::IsoparametricPatches, offset); }
  void SetRunOption(VekMaxOffsetRunOption sides) override { To(&Op::SetRunOption, sides); }
  VekThresholdType LocalMaxOffset(const VekSurParam& param, double side, double& threshold) override {
    return To(&Op::LocalMaxOffset, param, side, threshold);
  }
  VekGeoFactory* GetFactoryPtr() const override { return To(&Op::GetFactoryPtr); }
  const VekSurface* GetSurfacePtr() const override { return To(&Op::GetSurfacePtr); }
  VekSurLimits GetUVLimits() const override { return To(&Op::GetUVLimits); }
  VekThresholdType GetPositiveFlag() const override { return To(&Op::GetPositiveFlag); }
  VekThresholdType GetNegativeFlag() const override { return To(&Op::GetNegativeFlag); }
  double GetPositiveThreshold() const override { return To(&Op::GetPositiveThreshold); }
  double GetNegativeThreshold() const override { return To(&Op::GetNegativeThreshold); }
  void GetPositiveUV(double& u, double& v) const override { To(&Op::GetPositiveUV, u, v); }
  void GetNegativeUV(double& u, double& v) const override { To(&Op::GetNegativeUV, u, v); }
  int GetNumberIsoparamRegions() const override { return To(&Op::GetNumberIsoparamRegions); }
  void Beginning() override { To(&Op::Beginning); }
  bool GetNextRegion(VekSurLimits** region) override { return To(&Op::GetNextRegion, region); }
  void DisableSubdivide() override { To(&Op::DisableSubdivide); }
  void DisableDirectMinimizerMode() override { To(&Op::DisableDirectMinimizerMode); }
  void RunTwistAnalysis() override { To(&Op::RunTwistAnalysis); }
  int RunWithGuidePCurve(VekPCurve* guide, VekCrvLimits& limits, VekMaxOffsetRunOption sides,
                         VekThresholdType& positiveType, VekThresholdType& negativeType, double& positiveValue,
                         double& negativeValue, short* diagnostics) override {
    return To(&Op::RunWithGuidePCurve, guide, limits, sides, positiveType, negativeType, positiveValue, negativeValue,
              diagnostics);
  }
  bool IsTwisted() const override { return To(&Op::IsTwisted); }
  bool GetTwistUV(double& u, double& v) const override { return To(&Op::GetTwistUV, u, v); }
  void SetCurvatureThreshold(double curvature) override { To(&Op::SetCurvatureThreshold, curvature); }
  long MaximizeMaxOffset(VekSurLimits& limits, double& value, VekSurParam& param, double tolForCst) override {
    return To(&Op::MaximizeMaxOffset, limits, value, param, tolForCst);
  }
};
