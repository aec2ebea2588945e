/*
 * Declares the operator that finds circles touching three curves and hands them out one at a time.
 * Curves and sides are fixed at construction, while limits and radii are optional and must be set
 * before the run they are meant for. A run fills circles_, current_ steps through it, and the
 * getters and WriteOutput read from it.
 */
#pragma once

#include <optional>
#include <vector>

#include "VekCrvLimits.h"
#include "VekGeometryUse.h"
#include "VekNamedOperator.h"
#include "VekTangentCircles.h"
#include "pelmora/construction/VekTriTangentPCrv.h"

class VekTriTangentPCrvCx2 : public VekNamedOperator<VekTriTangentPCrv, "VekTriTangentPCrv"> {
 public:
  VekTriTangentPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* curve1,
                       int side1, const VekPCurve* curve2, int side2, const VekPCurve* curve3, int side3);

  void SetLimits(const VekPCurve* curve, const VekCrvLimits& limits) override;
  void SetRadiusLimits(double least, double largest) override { radii_ = {least, largest}; }
  int GetNumberOfPCircles() override { return static_cast<int>(circles_.size()); }
  // Stands before the first circle, so NextPCircle has to be called before a getter.
  void BeginningPCircle() override { current_ = -1; }
  uchar NextPCircle() override;
  VekPointOnCurve* GetPointOnPCurve(const VekPCurve* curve) override;
  void GetSurParam(const VekPCurve* curve, VekCrvParam& param) override;
  VekPCurve* GetPCircle() override;

  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  struct Radii {
    double least, largest;
  };
  const VekTangentCircle& GetCurrent(const char* getter) const;
  int FindCurve(const VekPCurve* curve) const;  // -1: none
  VekCrvLimits GetLimits(int i) const;
  bool IsOnAnotherCurve(const VekTangentCircle& circle) const;
  int CountRecorded() const;  // a record holds at most 100 circles

  VekGeometryUse<const VekPCurve> curves_[3];
  // Positive is to the left of the curve's direction, negative to the right; with 0 a run finds
  // nothing.
  const int sides_[3];
  std::optional<VekCrvLimits> limits_[3];
  // Unset admits every size; a run allows the model tolerance beyond both ends.
  std::optional<Radii> radii_;
  std::vector<VekTangentCircle> circles_;
  // -1 before the first circle and after the last.
  int current_ = -1;
};
