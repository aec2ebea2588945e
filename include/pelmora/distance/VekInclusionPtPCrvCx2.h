#pragma once

#include <vector>

#include "VekLocked.h"
#include "VekMathPoint.h"
#include "VekSurParam.h"
#include "pelmora/distance/VekInclusionPtPCrv.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekEdgeCurve;
class VekPCurve;
class VekTolerance;
struct VekInclusionRecords;

// Solves straight lines in closed form; on other curves, it searches the arcs that come near the place. The operator
// keeps the curve locked, and may be a local variable.
class PELMORA_EXPORT VekInclusionPtPCrvCx2 : public VekInclusionPtPCrv {
 public:
  // A null tolerance stands for the model's resolution. Without limits, the current ones of the curve apply.
  VekInclusionPtPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurParam& place,
                        const VekPCurve* curve, const double* tolerance);
  VekInclusionPtPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurParam& place,
                        const VekPCurve* curve, const double* tolerance, const VekCrvLimits& limits);
  // The solutions are also available as points of the edge curve.
  VekInclusionPtPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurParam& place,
                        const VekEdgeCurve* edgeCurve, const VekPCurve* curve, const double* tolerance);
  ~VekInclusionPtPCrvCx2() override;

  void SetTolerance(double tolerance) override;
  void SetSurParam(const VekSurParam& place) override;
  int GetNumberOfPoints() override { return static_cast<int>(solutions_.size()); }
  void BeginningPoint() override { current_ = -1; }
  unsigned char NextPoint() override;
  VekPointOnEdgeCurve* GetPointOnEdgeCurve() override;
  VekPointOnCurve* GetPointOnCurve() override;
  void GetParam(VekCrvParam& param) override;
  double GetDistance() override;
  VekPointPositionOnCurve GetPointPosition() override;
  int GetSide() override;
  void SetLimits(const VekCrvLimits& limits) override;
  double GetTolerance() override { return givenTolerance_; }
  void SetTolerance3D(unsigned char on = 1) override { isInSpace_ = on != 0; }

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  struct Solution {
    VekCrvParam param;
    double distance;
  };
  void Init(const VekPCurve* curve, const double* tolerance, const VekCrvLimits& limits);
  const Solution* GetCurrent() const;
  VekInclusionRecords GetRecords();
  double Measure(const VekCrvParam& param) const;
  void SearchLine(std::vector<VekCrvParam>& places) const;
  void SearchArcs(std::vector<VekCrvParam>& places);
  std::vector<int> FindArcs(int first, int last) const;
  bool IsNearInPlane(const VekCrvParam& param) const;
  bool StaysNear(const VekCrvParam& from, const VekCrvParam& to) const;

  const VekEdgeCurve* edgeCurve_ = nullptr;
  VekLocked<const VekPCurve> curve_;
  VekSurParam place_;
  VekMathPoint inSpace_;  // of the place, while a run measures in space
  VekCrvParam low_, high_;
  bool hasNoRange_ = false, isInSpace_ = false;
  double givenTolerance_ = 0, tolerance_ = 0, lengthEpsilon_ = 0;
  bool addsEpsilon_ = false;
  std::vector<Solution> solutions_;  // the nearest first
  int current_ = -1;
  VekConfigurationRef configuration_;
};
