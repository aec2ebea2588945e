/*
 * Keeps the solutions of a search and hands them out one at a time, as points or as stretches of a
 * curve. Derived operators fill the lists through Take, which also rewinds the iteration. A caller
 * must then advance with NextPoint or NextCurve before fetching, and may fetch as long as the last
 * advance succeeded; otherwise the getters raise an input error.
 */
#pragma once

#include <utility>
#include <vector>

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekOzmnull.h"
#include "VekPointOnCurve.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseInput.h"

// The common part of the operators that find places of a curve in a relation to a direction: the points found.
template <class Operator>
class VekExtractDirPoints : public Operator {
 public:
  VekExtractDirPoints(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
      : Operator(factory), configuration_(configuration) {}
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  // In radians. It acts on the next run; points already found stay as they are.
  void SetTolerance(double angle) override { angle_ = angle; }
  int GetNumberOfPoints() override { return static_cast<int>(points_.size()); }
  void BeginningPoint() override { nextPoint_ = points_.size(), hasPoint_ = false; }
  // Solutions come from the end of the list backwards: of three, the calls select index 2, 1 and
  // 0, and the fourth returns false, after which GetCurrentPoint raises.
  uchar NextPoint() override {
    hasPoint_ = nextPoint_ > 0;
    if (hasPoint_) --nextPoint_;
    return hasPoint_;
  }

 protected:
  // The reference points into the list and dies with the next Take or Clear.
  const VekCrvParam& GetCurrentPoint() const {
    if (!hasPoint_) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "NextPoint", "GetPointOnCurve");
    return points_[nextPoint_];
  }
  VekPointOnCurve* CreatePoint(const VekCrvParam& param, VekCurve* curve) const {
    if (this->GetFactory()) return this->GetFactory()->CreatePointOnCurve(param, curve);
    VekOzmnull();
    return nullptr;
  }

  void Clear() { Take({}); }
  void Take(std::vector<VekCrvParam> points) {
    points_.swap(points);
    BeginningPoint();
  }

  VekConfigurationRef configuration_;
  double angle_ = 0;

 private:
  std::vector<VekCrvParam> points_;
  size_t nextPoint_ = 0;  // counted down
  bool hasPoint_ = false;
};

// The same for those that find stretches, too.
template <class Operator>
class VekExtractDirCurves : public VekExtractDirPoints<Operator> {
 public:
  using VekExtractDirPoints<Operator>::VekExtractDirPoints;
  int GetNumberOfCurves() override { return static_cast<int>(curves_.size()); }
  void BeginningCurve() override { nextCurve_ = curves_.size(), hasCurve_ = false; }
  uchar NextCurve() override {
    hasCurve_ = nextCurve_ > 0;
    if (hasCurve_) --nextCurve_;
    return hasCurve_;
  }
  void GetPartOfCurves(VekCrvLimits& limits) override {
    if (!hasCurve_) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "NextCurve", "GetPartOfCurves");
    limits = curves_[nextCurve_];
  }

 protected:
  // Hides the base's Clear, which isn't virtual and would leave the stretches in place.
  void Clear() { Take({}, {}); }
  void Take(std::vector<VekCrvParam> points, std::vector<VekCrvLimits> curves) {
    VekExtractDirPoints<Operator>::Take(std::move(points));
    curves_.swap(curves);
    BeginningCurve();
  }

 private:
  std::vector<VekCrvLimits> curves_;
  size_t nextCurve_ = 0;  // counted down
  bool hasCurve_ = false;
};

// The same for those that take a curve between two points on it.
template <class Results>
class VekExtractDirTangents : public Results {
 public:
  VekExtractDirTangents(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve,
                        VekPointOnCurve* start, VekPointOnCurve* end)
      : Results(factory, configuration), curve_(curve), start_(start), end_(end) {}
  void SetCurve(VekCurve* curve) override {
    if (curve != curve_.Get()) this->Clear();  // the solutions are parameters of the former one
    curve_ = curve;
  }
  // Nothing is checked here, so curve and limits can be replaced in either order; GetCheckedLimits
  // compares them later.
  void SetLimits(VekPointOnCurve* start, VekPointOnCurve* end) override { start_ = start, end_ = end; }
  VekPointOnCurve* GetPointOnCurve() override {
    const VekCrvParam& param = this->GetCurrentPoint();
    const VekMathPoint point = curve_->EvalPoint(param);
    // A solution closer to a limit than the resolution gives back the limit object itself, not a
    // second point at the same place. A missing limit is skipped.
    for (VekPointOnCurve* limit : {start_.Get(), end_.Get()})
      if (limit && limit->GetMathPoint().DistanceTo(point) < this->GetModelTolerance().Resolution()) return limit;
    return this->CreatePoint(param, curve_.Get());
  }

 protected:
  // Raises unless both limits are given, belong to the present curve and stand in order; equal
  // limits pass. After a change to another curve alone, the old limits fail here.
  void GetCheckedLimits(VekCrvParam& start, VekCrvParam& end) const {
    for (const VekPointOnCurve* limit : {start_.Get(), end_.Get()})
      if (!VekIsGiven(limit) || limit->GetCurve() != curve_.Get())
        VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekCurve", "VekPointOnCurve");
    start_->GetParam(start), end_->GetParam(end);
    if (start > end) VekRaiseInput(VekGeoOpeInputError::InvalidArgument);
  }

  VekGeometryUse<VekCurve> curve_;
  VekGeometryUse<VekPointOnCurve> start_, end_;
};
