/*
 * Passes the calls of a two-dimensional clash interface one by one to the wrapped VekClash2D and
 * returns its answers unchanged. The class adds no fields: what is remembered of bodies, tags, the
 * pair filter and the positions among regions and clash points is the operator's, so a call here
 * acts on the state that earlier calls left there. Nothing is checked or converted on the way, so
 * tolerances, tags and null pointers reach the operator as given.
 */
#pragma once

#include "VekIPGMClash2D.h"
#include "VekOperatorItfImplementation.h"
#include "pelmora/clash/VekClash2D.h"

class VekIPGMClash2DImpl : public VekIPGMOperatorImplementation<VekIPGMClash2DImpl, VekIPGMClash2D, VekClash2D> {
 public:
  using VekIPGMOperatorImplementation::VekIPGMOperatorImplementation;
  static const VekOzmItfMetaClass& VekIPGMClash2D_MetaClass();
  /* The fixed name under which code such as VekForwarding asks a parent for its record. */
  static const VekOzmItfMetaClass& Record() { return VekIPGMClash2D_MetaClass(); }

  VekGeoOpTimer* GetTimer() override {
    return Call([](VekClash2D& op) { return op.GetTimer(); });
  }
  double GetTolerance() const override {
    return Call([](VekClash2D& op) { return op.GetTolerance(); });
  }
  bool IsBodyActive(int tag) const override {
    return Call([&](VekClash2D& op) { return op.IsBodyActive(tag); });
  }
  bool IsContainmentDataRequested() const override {
    return Call([](VekClash2D& op) { return op.IsContainmentDataRequested(); });
  }
  void SetTolerance(double length) override {
    Call([&](VekClash2D& op) { op.SetTolerance(length); });
  }
  bool SetBodyPairFilter(const VekRawCollint& tags1, const VekRawCollint& tags2) override {
    return Call([&](VekClash2D& op) { return op.SetBodyPairFilter(tags1, tags2); });
  }
  void RemoveBodyPairFilter() override {
    Call([](VekClash2D& op) { op.RemoveBodyPairFilter(); });
  }
  void RequestContainmentData(bool on) override {
    Call([&](VekClash2D& op) { op.RequestContainmentData(on); });
  }
  /* The placement is passed as a pointer and not looked at here, so a null one is the operator's
     to interpret. */
  bool AddBody(VekBody* body, int tag, const VekMathTransformation2D* placement, short orientation,
               bool active) override {
    return Call([&](VekClash2D& op) { return op.AddBody(body, tag, placement, orientation, active); });
  }
  /* The five arrays travel as bare pointers, so n is the one size the operator receives for them. */
  bool AddBodies(int n, VekBody* const* bodies, const int* tags, const VekMathTransformation2D* const* placements,
                 const short* orientations, const bool* active) override {
    return Call([&](VekClash2D& op) { return op.AddBodies(n, bodies, tags, placements, orientations, active); });
  }
  bool ActivateBody(int tag) override {
    return Call([&](VekClash2D& op) { return op.ActivateBody(tag); });
  }
  bool DesactivateBody(int tag) override {
    return Call([&](VekClash2D& op) { return op.DesactivateBody(tag); });
  }
  int GetNumberOfRegions() const override {
    return Call([](VekClash2D& op) { return op.GetNumberOfRegions(); });
  }
  void BeginningRegion() override {
    Call([](VekClash2D& op) { op.BeginningRegion(); });
  }
  bool NextRegion() override {
    return Call([](VekClash2D& op) { return op.NextRegion(); });
  }
  /* The region pointer itself goes by reference, so the operator can set the caller's pointer; the
     bool comes back separately. */
  bool GetRegion(VekClash2DClashRegion*& region) override {
    return Call([&](VekClash2D& op) { return op.GetRegion(region); });
  }
  int GetNumberOfClashPoints() const override {
    return Call([](VekClash2D& op) { return op.GetNumberOfClashPoints(); });
  }
  void BeginningClashPoint() override {
    Call([](VekClash2D& op) { op.BeginningClashPoint(); });
  }
  bool NextClashPoint() override {
    return Call([](VekClash2D& op) { return op.NextClashPoint(); });
  }
  bool GetClashPoint(VekMathPoint2D& point) const override {
    return Call([&](VekClash2D& op) { return op.GetClashPoint(point); });
  }
  /* Ten outputs in one call: two groups of body, tag, edge and parameter, then a point and a
     direction. The capture by reference lets the operator fill the caller's variables instead of
     copies. The order must be kept, as both groups have the same types and a swap would still
     compile. */
  bool GetClashPointData(VekBody*& body1, int& tag1, VekEdge*& edge1, VekCrvParam& param1, VekBody*& body2, int& tag2,
                         VekEdge*& edge2, VekCrvParam& param2, VekMathPoint2D& point,
                         VekMathDirection2D& direction) const override {
    return Call([&](VekClash2D& op) {
      return op.GetClashPointData(body1, tag1, edge1, param1, body2, tag2, edge2, param2, point, direction);
    });
  }
  bool GetClashPoints(VekListValVekMathPoint2D& points) const override {
    return Call([&](VekClash2D& op) { return op.GetClashPoints(points); });
  }
  bool GetContainmentData(VekRawCollint& values) const override {
    return Call([&](VekClash2D& op) { return op.GetContainmentData(values); });
  }
};
