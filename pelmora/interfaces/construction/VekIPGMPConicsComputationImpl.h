#pragma once

#include "VekForwarding.h"
#include "VekIPGMPConicsComputation.h"
#include "pelmora/construction/VekPConicsComputation.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMPConicsComputationImpl
    : public VekForwarding<VekIPGMPConicsComputationImpl, VekIPGMPConicsComputation, IID_VekIPGMPConicsComputation,
                           VekPConicsComputation, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetPConicsDefinition(const VekMathPoint2D points[5]) override {
    Call([&](Op& op) { op.SetPConicsDefinition(points); });
  }
  void SetPConicsDefinition(const VekMathPoint2D points[4], const VekMathVector2D& tangent, int index) override {
    Call([&](Op& op) { op.SetPConicsDefinition(points, tangent, index); });
  }
  void SetPConicsDefinition(const VekMathPoint2D triangle[3], const double& ratio) override {
    Call([&](Op& op) { op.SetPConicsDefinition(triangle, ratio); });
  }
  void SetPConicsDefinition(const VekMathPoint2D triangle[3], const VekMathPoint2D& point) override {
    Call([&](Op& op) { op.SetPConicsDefinition(triangle, point); });
  }
  void SetPConicsDefinition(const VekMathPoint2D ends[2], const VekMathDirection2D tangents[2],
                            const VekMathPoint2D& point) override {
    Call([&](Op& op) { op.SetPConicsDefinition(ends, tangents, point); });
  }
  void SetSurface(VekSurface* surface) override { To(&Op::SetSurface, surface); }
  void SetTolerance(double tolerance) override { To(&Op::SetTolerance, tolerance); }
  void SetRelimitation(uchar isOn) override { To(&Op::SetRelimitation, isOn); }
  void SetCheckRelimitation(uchar isOn) override { To(&Op::SetCheckRelimitation, isOn); }
  VekPCurve* GetPConic() override { return To(&Op::GetPConic); }
  int GetOrientation() override { return To(&Op::GetOrientation); }
  void SetParabolaFirst(uchar isOn) override { To(&Op::SetParabolaFirst, isOn); }
};
