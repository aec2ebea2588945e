#pragma once

#include "VekForwarding.h"
#include "VekIPGMIntersectionPCrvPCrv.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"

class VekIPGMIntersectionPCrvPCrvImpl
    : public VekForwarding<VekIPGMIntersectionPCrvPCrvImpl, VekIPGMIntersectionPCrvPCrv,
                           IID_VekIPGMIntersectionPCrvPCrv, VekIntersectionPCrvPCrv, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetExtremityTol(double length) override { To(&Op::SetExtremityTol, length); }
  void SetConfusionTol(double length) override { To(&Op::SetConfusionTol, length); }
  void SetNoTangentialExtremitySolution(unsigned char on) override { To(&Op::SetNoTangentialExtremitySolution, on); }
  void SetTangentialTolerance(double length) override { To(&Op::SetTangentialTolerance, length); }
  void SetStabilizeConfusions(unsigned char on) override { To(&Op::SetStabilizeConfusions, on); }
  void SetPCurve(const VekPCurve* first, const VekCrvLimits& limits) override {
    Call([&](Op& op) { op.SetPCurve(first, limits); });
  }
  void SetPCurve(const VekPCurve* first, const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end) override {
    Call([&](Op& op) { op.SetPCurve(first, start, end); });
  }
  void SetPCurves(const VekPCurve* curve1, const VekCrvLimits& limits1, const VekPCurve* curve2,
                  const VekCrvLimits& limits2, unsigned char useLimits) override {
    To(&Op::SetPCurves, curve1, limits1, curve2, limits2, useLimits);
  }
  int GetNumberOfPoints() const override { return To(&Op::GetNumberOfPoints); }
  void BeginningPoint() override { To(&Op::BeginningPoint); }
  unsigned char NextPoint() override { return To(&Op::NextPoint); }
  void GetCurveParam(const VekPCurve* curve, VekCrvParam& param, int side) const override {
    To(&Op::GetCurveParam, curve, param, side);
  }
  void GetStartConfusionParam(const VekPCurve* curve, VekCrvParam& param, int side) const override {
    To(&Op::GetStartConfusionParam, curve, param, side);
  }
  void GetEndConfusionParam(const VekPCurve* curve, VekCrvParam& param, int side) const override {
    To(&Op::GetEndConfusionParam, curve, param, side);
  }
  VekPointOnCurve* GetPointOnCurve(const VekPCurve* curve) const override { return To(&Op::GetPointOnCurve, curve); }
  VekPointPositionOnCurve GetPointPositionOnCurve(const VekPCurve* curve) const override {
    return Call([&](Op& op) { return op.GetPointPositionOnCurve(curve); });
  }
  VekPointPositionOnCurve GetPointPositionOnCurve(const VekEdgeCurve* edge) const override {
    return Call([&](Op& op) { return op.GetPointPositionOnCurve(edge); });
  }
  VekIntersectionPCrvPCrvSign GetPointSignature(const VekPCurve* curve) const override {
    return Call([&](Op& op) { return op.GetPointSignature(curve); });
  }
  VekIntersectionPCrvPCrvSign GetPointSignature(const VekEdgeCurve* edge) const override {
    return Call([&](Op& op) { return op.GetPointSignature(edge); });
  }
  VekIntersectionPCrvPCrvCrossing GetPointCrossing(const VekPCurve* curve) const override {
    return Call([&](Op& op) { return op.GetPointCrossing(curve); });
  }
  VekIntersectionPCrvPCrvCrossing GetPointCrossing(const VekEdgeCurve* edge) const override {
    return Call([&](Op& op) { return op.GetPointCrossing(edge); });
  }
  VekIntersectionPCrvPCrvSign GetPointSignatureOnEdgeCurve(const VekEdgeCurve* edge) const override {
    return To(&Op::GetPointSignatureOnEdgeCurve, edge);
  }
  VekIntersectionPCrvPCrvCrossing GetPointCrossingOnEdgeCurve(const VekEdgeCurve* edge) const override {
    return To(&Op::GetPointCrossingOnEdgeCurve, edge);
  }
  int GetNumberOfMixedPoints() const override { return To(&Op::GetNumberOfMixedPoints); }
  void BeginningMixedPoint() override { To(&Op::BeginningMixedPoint); }
  unsigned char NextMixedPoint() override { return To(&Op::NextMixedPoint); }
  void GetStartMixedSolution(const VekPCurve* curve, VekCrvParam& param) const override {
    To(&Op::GetStartMixedSolution, curve, param);
  }
  void GetEndMixedSolution(const VekPCurve* curve, VekCrvParam& param) const override {
    To(&Op::GetEndMixedSolution, curve, param);
  }
  void GetMixedLimits(const VekPCurve* curve, VekCrvLimits& limits) const override {
    To(&Op::GetMixedLimits, curve, limits);
  }
  int GetNumberOfConfusions() const override { return To(&Op::GetNumberOfConfusions); }
  void BeginningConfusion() override { To(&Op::BeginningConfusion); }
  unsigned char NextConfusion() override { return To(&Op::NextConfusion); }
  VekEdgeCurve* GetEdgeCurve() override { return To(&Op::GetEdgeCurve); }
  void GetConfusionLimits(const VekPCurve* curve, VekCrvLimits& limits) const override {
    To(&Op::GetConfusionLimits, curve, limits);
  }
  void GetCurrentConfusionExtremityParam(const VekPCurve* curve, int extremity, VekCrvParam& param) const override {
    To(&Op::GetCurrentConfusionExtremityParam, curve, extremity, param);
  }
  VekPointOnEdgeCurve* GetConfusionStartPoint(const VekEdgeCurve* edge, const VekPCurve* curve, int side) override {
    return Call([&](Op& op) { return op.GetConfusionStartPoint(edge, curve, side); });
  }
  VekPointOnCurve* GetConfusionStartPoint(const VekPCurve* curve) override {
    return Call([&](Op& op) { return op.GetConfusionStartPoint(curve); });
  }
  VekPointOnEdgeCurve* GetConfusionEndPoint(const VekEdgeCurve* edge, const VekPCurve* curve, int side) override {
    return Call([&](Op& op) { return op.GetConfusionEndPoint(edge, curve, side); });
  }
  VekPointOnCurve* GetConfusionEndPoint(const VekPCurve* curve) override {
    return Call([&](Op& op) { return op.GetConfusionEndPoint(curve); });
  }
  VekPointPositionOnCurve GetConfusionStartPositionOnCurve(const VekPCurve* curve) const override {
    return Call([&](Op& op) { return op.GetConfusionStartPositionOnCurve(curve); });
  }
  VekPointPositionOnCurve GetConfusionStartPositionOnCurve(const VekEdgeCurve* edge) const override {
    return Call([&](Op& op) { return op.GetConfusionStartPositionOnCurve(edge); });
  }
  VekPointPositionOnCurve GetConfusionEndPositionOnCurve(const VekPCurve* curve) const override {
    return Call([&](Op& op) { return op.GetConfusionEndPositionOnCurve(curve); });
  }
  VekPointPositionOnCurve GetConfusionEndPositionOnCurve(const VekEdgeCurve* edge) const override {
    return Call([&](Op& op) { return op.GetConfusionEndPositionOnCurve(edge); });
  }
  VekPointOnEdgeCurve* GetPointOnEdgeCurve(const VekEdgeCurve* edge) const override {
    return To(&Op::GetPointOnEdgeCurve, edge);
  }
  int GetPointSolutionType() const override { return To(&Op::GetPointSolutionType); }
  void GetParamMapping(VekMathSetOfPointsND*& pairs) const override { To(&Op::GetParamMapping, pairs); }
  int IsConfusionDegenerated(int number) const override { return To(&Op::IsConfusionDegenerated, number); }
};
