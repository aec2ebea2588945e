/*
 * Declares the operator that solves a clothoid and approximates it on a plane. The conditions live
 * in one data object, which also holds the solved parameters, while the base class holds the
 * status and the curve. Compute fills both, and the remaining methods read them.
 */
#pragma once

#include "VekCivilCurveMaker.h"
#include "VekCivilHorizCurveDataImp.h"
#include "pelmora/civil/VekApproxClothoide.h"
#include "pelmora/civil/VekBasis2DCurveEvaluator.h"

class VekApproxClothoideImp : public VekCivilCurveMaker<VekApproxClothoide, "VekApproxClothoideImp"> {
 public:
  // The data must not be null, because the methods use it without a test. Building the operator
  // solves nothing.
  VekApproxClothoideImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* plane,
                        std::unique_ptr<VekCivilHorizCurveDataImp> data)
      : VekCivilCurveMaker(factory, configuration, plane), data_(std::move(data)) {}

  long GetRunStatus() const override { return GetStatusCode(); }
  long IsAPoint(bool& isPoint) const override;
  long GetPoint(VekMathPoint2D& point) const override;
  long GetCurve(VekCurve*& curve) override;
  long GetClothoideProperties(double* a2, double* length, double* radius, double* angle,
                              double* shifting) const override;
  void VisualizeSolution() override;

  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  // Reads what WriteOutput wrote, in the same order, and needs the version because older records
  // hold more numbers.
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // the status

 private:
  // Returns the status and sets a result on the way; RunOperator stores the status and has cleared
  // the former result.
  Status Compute();
  double GetA2() const;  // 0 when not solved

  std::unique_ptr<VekCivilHorizCurveDataImp> data_;  // never null
};
