#pragma once

#include "VekCrvParam.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekPointOnCurve;

// Measures the length of a curve between two of its parameters, within a tolerance. It is negative when the end lies
// before the start. Created by VekCreateCrvLength (pelmora/factories/MassFactories.h), and run by the caller.
class PELMORA_EXPORT VekCrvLength : public VekGeoOperator {
 public:
  VekCrvLength(VekSoftwareConfiguration* configuration, const VekCurve* curve, const VekCrvParam& start,
               const VekCrvParam& end, double tolerance);
  // Measures along the curve of the first point, up to the parameter of the second one on the same curve.
  VekCrvLength(VekSoftwareConfiguration* configuration, const VekPointOnCurve* first, const VekPointOnCurve* second,
               double tolerance);
  double GetLength() const { return length_; }  // 0 before the run

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 1 when both parameters are the same place, else 0

 private:
  double length_ = 0;
  double tolerance_;
  VekCrvParam start_, end_;
  const VekCurve* curve_;
  VekConfigurationRef configuration_;
};
