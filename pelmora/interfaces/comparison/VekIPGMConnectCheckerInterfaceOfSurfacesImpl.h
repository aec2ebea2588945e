#pragma once

#include "VekForwarding.h"
#include "VekIPGMConnectCheckerInterfaceOfSurfaces.h"
#include "pelmora/comparison/VekConnectCheckerInterfaceOfSurfaces.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMConnectCheckerInterfaceOfSurfacesImpl
    : public VekForwarding<VekIPGMConnectCheckerInterfaceOfSurfacesImpl, VekIPGMConnectCheckerInterfaceOfSurfaces,
                           IID_VekIPGMConnectCheckerInterfaceOfSurfaces, VekConnectCheckerInterfaceOfSurfaces,
                           VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  bool IsRunOK() const override { return To(&Op::IsRunOK); }
  void SetNewSpecs(short isOn) override { To(&Op::SetNewSpecs, isOn); }
  void SetTypeOfEvaluation(int bits) override { To(&Op::SetTypeOfEvaluation, bits); }
  void SetTypeOfDiscretization(int type) override { To(&Op::SetTypeOfDiscretization, type); }
  void SetExactG1MinMaxMode(uchar isOn, int side) override { To(&Op::SetExactG1MinMaxMode, isOn, side); }
  void SetOptimalSamplingMode() override { To(&Op::SetOptimalSamplingMode); }
  void SetOpenSamplingMode(int n) override { To(&Op::SetOpenSamplingMode, n); }
  void SetEdgeType(int type) override { To(&Op::SetEdgeType, type); }
  void SetStopOnAngleTolerance(double radians) override { To(&Op::SetStopOnAngleTolerance, radians); }
  void SetCurvatureTolerances(double low, double high) override { To(&Op::SetCurvatureTolerances, low, high); }
  int GetNumberOfPoints() const override { return To(&Op::GetNumberOfPoints); }
  VekMathInterval GetMinMaxGap(VekMathPoint* minPoints, VekMathPoint* maxPoints) const override {
    return To(&Op::GetMinMaxGap, minPoints, maxPoints);
  }
  void GetAllPoints(double*& gaps, VekMathPoint*& points1, VekMathPoint*& points2) const override {
    To(&Op::GetAllPoints, gaps, points1, points2);
  }
  VekMathInterval GetMinMaxAngle(VekMathPoint* points, VekMathVector* normals) const override {
    return To(&Op::GetMinMaxAngle, points, normals);
  }
  void GetAllTangency(double*& angles, VekMathPoint*& points, VekMathVector*& normals) const override {
    To(&Op::GetAllTangency, angles, points, normals);
  }
  bool GetStopOnAngleTolerance() const override { return To(&Op::GetStopOnAngleTolerance); }
  VekMathInterval GetMinMaxCurvature(VekMathPoint* points, VekMathVector* normals) const override {
    return To(&Op::GetMinMaxCurvature, points, normals);
  }
  void GetAllCurvature(double*& deviations, VekMathPoint*& points, VekMathVector*& normals) const override {
    To(&Op::GetAllCurvature, deviations, points, normals);
  }
  void GetAllCurvatureAndConvexities(double*& deviations, uchar*& sameConvexities, VekMathPoint*& points,
                                     VekMathVector*& normals) const override {
    To(&Op::GetAllCurvatureAndConvexities, deviations, sameConvexities, points, normals);
  }
  void GetAllCurvatureCombAngles(double*& angles, VekMathPoint*& points, VekMathVector*& normals) const override {
    To(&Op::GetAllCurvatureCombAngles, angles, points, normals);
  }
  VekMathInterval GetMinMaxCurvatureCombAngles(VekMathPoint* points, VekMathVector* normals) const override {
    return To(&Op::GetMinMaxCurvatureCombAngles, points, normals);
  }
  uchar* GetOverlap() const override { return To(&Op::GetOverlap); }
  double GetMaxTgtGap(const VekPCurve* side) const override { return To(&Op::GetMaxTgtGap, side); }
  double GetMaxTgtGap() const override { return GetMaxTgtGap(nullptr); }
  double GetMinTgtGap(const VekPCurve* side) const override { return To(&Op::GetMinTgtGap, side); }
  double GetMinTgtGap() const override { return GetMinTgtGap(nullptr); }
  double GetMaxNoGap(const VekPCurve* side) const override { return To(&Op::GetMaxNoGap, side); }
  double GetMaxNoGap() const override { return GetMaxNoGap(nullptr); }
  void GetSnapping(double& start, double& end) const override { To(&Op::GetSnapping, start, end); }
};
