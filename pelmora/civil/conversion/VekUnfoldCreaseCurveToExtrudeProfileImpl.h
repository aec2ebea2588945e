/*
 * Declares the operator that turns a planar crease into an extrude profile. The setters only store
 * inputs and RunOperator does the computing. The result methods, GetInvalidHDerivative and the
 * output methods then tell about the last run. A run leaves the inputs as they are, so it can be
 * repeated with another R or other limits.
 */
#pragma once

#include "VekCivilCurveMaker.h"
#include "VekCrvLimits.h"
#include "VekMathDirection.h"
#include "VekMathPoint.h"
#include "VekPCurve.h"
#include "pelmora/civil/VekUnfoldCreaseCurveToExtrudeProfile.h"

class VekUnfoldCreaseCurveToExtrudeProfileImpl
    : public VekCivilCurveMaker<VekUnfoldCreaseCurveToExtrudeProfile, "VekUnfoldCreaseCurveToExtrudeProfileImpl"> {
 public:
  VekUnfoldCreaseCurveToExtrudeProfileImpl(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekMathDirection& extrusion, const VekMathDirection& other,
                                           const VekCrvParam& creasePoint, const VekPCurve* crease);

  void SetLimits(const VekCrvLimits& limits) override { limits_ = limits; }
  void SetR(const double& R) override { R_ = R; }
  long GetRunDiagnostic() const override { return GetStatusCode(); }
  long GetInvalidHDerivative(VekCrvParam* place) const override;
  long GetResult(VekCurve*& result) override;
  long GetPCurveResult(VekPCurve*& result) override;
  long TakeResult() override;

  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // the status

 private:
  // Both across the extrusion: u in the plane of the crease, v out of the profile's foot.
  struct Frame {
    VekMathPoint origin;
    VekMathVector u, v;
    // In radians, from 0 for equal directions to pi for opposite ones.
    double angle;
  };
  Status ComputeFrame(Frame& frame) const;
  Status Compute();

  const VekPCurve* crease_;
  VekCrvParam creasePoint_;
  // Those of the crease until SetLimits replaces them.
  VekCrvLimits limits_;
  VekMathDirection extrusion_, other_;
  double R_ = 0;
  // The places below have a meaning only while this is true; each run resets it first.
  bool isInvalid_ = false;
  double invalidAbscissa_ = 0, invalidParam_ = 0;  // on the profile, on the crease
};
