#pragma once

#include <optional>
#include <vector>

#include "VekCrvLimits.h"
#include "VekLocked.h"
#include "VekMathDirection.h"
#include "VekMathPoint.h"
#include "VekNumberedValues.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/projection/VekProjectionPtCrv.h"

class VekCurve;

// Solves lines and circles in closed form. On other curves it isolates all roots of (P - C) * C', one smooth stretch
// after the other. An end of the limits is a result when it lies within the tolerance of one.
//
// The curve stays locked as long as the operator exists. The operator may be a local variable.
class PELMORA_EXPORT VekProjectionPtCrvCx2 : public VekProjectionPtCrv {
 public:
  using VekProjectionPtCrv::GetParam;
  // Projects between the current limits of the curve. A null direction stands for an orthogonal projection.
  VekProjectionPtCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                        const VekCurve* curve, const VekMathDirection* direction);
  ~VekProjectionPtCrvCx2() override;

  double GetDistance() const override;
  int GetNumberOfPoints() const override { return static_cast<int>(points_.size()); }
  void BeginningPoint() override { currentPoint_ = -1; }
  bool NextPoint() override;
  VekCartesianPoint* GetCartesianPoint() override;
  VekPointOnCurve* GetPointOnCurve() override;
  VekCrvParam& GetParam(VekCrvParam& param) const override;
  int GetNumberOfCurves() const override { return static_cast<int>(curves_.size()); }
  void BeginningCurve() override { currentCurve_ = -1; }
  bool NextCurve() override;
  VekCrvLimits& GetCurveBoundary(VekCrvLimits& limits) const override;
  void SetLimits(const VekCrvLimits& limits) override;
  void SetPoint(const VekMathPoint& point) override;
  void SetTolerance(double tolerance) override { tolerance_ = tolerance; }

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  static VekOzmOperator* Load(VekOzmStream& stream, int version);  // unrun, from its record

 protected:
  int RunOperator() override;  // 0

 private:
  struct Foot {
    VekCrvParam param;
    double distance;
  };
  const Foot& GetCurrentPoint(const char* first, const char* getter) const;
  void RunAlongDirection();
  bool RunOnMathCurve();  // whether the curve is a line or a circle
  void RunOnArcs();
  void SearchStretch(int arc, double low, double high);
  bool IsAllFeet(int arc, double low, double high) const;
  bool MendJoint(const VekCrvParam& before, const VekCrvParam& behind);
  void TestLimits();
  void AddPoint(const VekCrvParam& param);
  void AddStretch(const VekCrvParam& low, const VekCrvParam& high);
  bool IsOnePlace(const VekCrvParam& a, const VekCrvParam& b) const;

  VekLocked<const VekCurve> curve_;
  VekMathPoint point_;
  std::optional<VekMathDirection> direction_;
  VekCrvParam low_, high_;
  bool hasNoRange_ = false;       // the limits are empty: nothing is found
  bool hasCurrentLimits_ = true;  // they are the curve's own
  bool testsLimits_ = true;       // whether an end may be a foot by the tolerance; false in some records only
  double tolerance_;
  std::vector<Foot> points_;          // in the order found: they are read from the last to the first
  VekNumberedValues distances_;       // of the points
  std::vector<VekCrvLimits> curves_;  // in the order found, as the points
  int currentPoint_ = -1, currentCurve_ = -1;
  VekConfigurationRef configuration_;
};
