#pragma once

#include <optional>

#include "VekCrvLimits.h"
#include "VekTimedOperator.h"
#include "pelmora/analysis/VekMaxCurveCurvature.h"

class VekCurve;
class VekOzmStream;
class VekPCurve;

// Searches arc by arc, because the curvature may jump from one to the next, and looks at the ends of arcs from inside.
class VekMaxCurveCurvatureCx2 : public VekTimedOperator<VekMaxCurveCurvature, "VekMaxCurveCurvatureCx2"> {
 public:
  VekMaxCurveCurvatureCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve,
                          const VekCrvLimits& limits);
  // Orientation 1 or -1: signed, as seen along or against the normal of the surface; 0: without sign.
  VekMaxCurveCurvatureCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* pcurve,
                          const VekCrvLimits& limits, short orientation);
  ~VekMaxCurveCurvatureCx2() override;

  double GetMaxCurvature() const override { return maxCurvature_; }
  void GetMaxCurvatureParam(VekCrvParam& param) const override;

  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  const VekCurve* curve_;
  const VekPCurve* pcurve_ = nullptr;  // the curve, when it was given as one on a surface
  VekCrvLimits limits_;
  short orientation_ = 0;
  double maxCurvature_ = 0;
  std::optional<VekCrvParam> place_;
};
