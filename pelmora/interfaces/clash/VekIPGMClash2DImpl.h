#pragma once

#include "VekForwarding.h"
#include "VekIPGMClash2D.h"
#include "pelmora/clash/VekClash2D.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMClash2DImpl
    : public VekForwarding<VekIPGMClash2DImpl, VekIPGMClash2D, IID_VekIPGMClash2D, VekClash2D, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  double GetTolerance() const override { return To(&Op::GetTolerance); }
  bool IsBodyActive(int tag) const override { return To(&Op::IsBodyActive, tag); }
  bool IsContainmentDataRequested() const override { return To(&Op::IsContainmentDataRequested); }
  void SetTolerance(double length) override { To(&Op::SetTolerance, length); }
  bool SetBodyPairFilter(const VekRawCollint& tags1, const VekRawCollint& tags2) override {
    return To(&Op::SetBodyPairFilter, tags1, tags2);
  }
  void RemoveBodyPairFilter() override { To(&Op::RemoveBodyPairFilter); }
  void RequestContainmentData(bool on) override { To(&Op::RequestContainmentData, on); }
  bool AddBody(VekBody* body, int tag, const VekMathTransformation2D* placement, short orientation,
               bool active) override {
    return To(&Op::AddBody, body, tag, placement, orientation, active);
  }
  bool AddBodies(int n, VekBody* const* bodies, const int* tags, const VekMathTransformation2D* const* placements,
                 const short* orientations, const bool* active) override {
    return To(&Op::AddBodies, n, bodies, tags, placements, orientations, active);
  }
  bool ActivateBody(int tag) override { return To(&Op::ActivateBody, tag); }
  bool DesactivateBody(int tag) override { return To(&Op::DesactivateBody, tag); }
  int GetNumberOfRegions() const override { return To(&Op::GetNumberOfRegions); }
  void BeginningRegion() override { To(&Op::BeginningRegion); }
  bool NextRegion() override { return To(&Op::NextRegion); }
  bool GetRegion(VekClash2DClashRegion*& region) override { return To(&Op::GetRegion, region); }
  int GetNumberOfClashPoints() const override { return To(&Op::GetNumberOfClashPoints); }
  void BeginningClashPoint() override { To(&Op::BeginningClashPoint); }
  bool NextClashPoint() override { return To(&Op::NextClashPoint); }
  bool GetClashPoint(VekMathPoint2D& point) const override { return To(&Op::GetClashPoint, point); }
  bool GetClashPointData(VekBody*& body1, int& tag1, VekEdge*& edge1, VekCrvParam& param1, VekBody*& body2, int& tag2,
                         VekEdge*& edge2, VekCrvParam& param2, VekMathPoint2D& point,
                         VekMathDirection2D& direction) const override {
    return To(&Op::GetClashPointData, body1, tag1, edge1, param1, body2, tag2, edge2, param2, point, direction);
  }
  bool GetClashPoints(VekListValVekMathPoint2D& points) const override { return To(&Op::GetClashPoints, points); }
  bool GetContainmentData(VekRawCollint& values) const override { return To(&Op::GetContainmentData, values); }
};
