#pragma once

#include "VekForwarding.h"
#include "VekIOzmGeoOperatorImpl.h"
#include "VekIOzmIntersectionSurSur.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

class VekIOzmIntersectionSurSurImpl
    : public VekForwarding<VekIOzmIntersectionSurSurImpl, VekIOzmIntersectionSurSur, IID_VekIOzmIntersectionSurSur,
                           VekIntersectionSurSur, VekIOzmGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  int GetNumberOfPoints() override { return To(&Op::GetNumberOfPoints); }
  int GetNumberOfCurves() override { return To(&Op::GetNumberOfCurves); }
  int GetNumberOfSurfaces() override { return To(&Op::GetNumberOfSurfaces); }
  void BeginningPoint() override { To(&Op::BeginningPoint); }
  uchar NextPoint() override { return To(&Op::NextPoint); }
  void GetSurParam(VekSurParam& onFirst, VekSurParam& onSecond) override { To(&Op::GetSurParam, onFirst, onSecond); }
  VekPointOnSurface* GetPointOnSurface(VekSurface* surface) override { return To(&Op::GetPointOnSurface, surface); }
  VekCartesianPoint* GetCartesianPoint() override { return To(&Op::GetCartesianPoint); }
  void BeginningCurve() override { To(&Op::BeginningCurve); }
  uchar NextCurve() override { return To(&Op::NextCurve); }
  VekPCurve* GetPCurve(int side) override {
    return Call([&](Op& op) { return op.GetPCurve(side); });
  }
  VekPCurve* GetPCurve(VekSurface* surface) override {
    return Call([&](Op& op) { return op.GetPCurve(surface); });
  }
  VekCurve* GetCurve() override { return To(&Op::GetCurve); }
  VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) override {
    return Call([&](Op& op) { return op.GetEdgeCurve(start, end); });
  }
  VekEdgeCurve* GetEdgeCurve() override {
    return Call([&](Op& op) { return op.GetEdgeCurve(); });
  }
  VekIntersectionSign GetSignatureOn(VekSurface* surface) override { return To(&Op::GetSignatureOn, surface); }
  void BeginningSurface() override { To(&Op::BeginningSurface); }
  uchar NextSurface() override { return To(&Op::NextSurface); }
  VekListPtrVekEdgeCurve GetSurfaceBoundaries(short** sides, short* n1, short* n2, int*& first, int*& last) override {
    return Call([&](Op& op) { return op.GetSurfaceBoundaries(sides, n1, n2, first, last); });
  }
  VekListPtrVekEdgeCurve GetSurfaceBoundaries(short** sides, short* n1, short* n2) override {
    return Call([&](Op& op) { return op.GetSurfaceBoundaries(sides, n1, n2); });
  }
  void SetLimits(VekSurLimits* first, VekSurLimits* second) override { To(&Op::SetLimits, first, second); }
};
