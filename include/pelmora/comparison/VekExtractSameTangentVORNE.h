#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "VekMathDirection.h"
#include "pelmora/comparison/VekExtractSameTangent.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;

// By default the curve must lie in a plane, and the direction is projected onto it. A curve that lies in no plane, or
// in several ones, raises VekGeoOpeInputError (InvalidGetUse).
class PELMORA_EXPORT VekExtractSameTangentVORNE : public VekExtractSameTangent {
 public:
  VekExtractSameTangentVORNE(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve,
                             const VekMathDirection& direction);
  ~VekExtractSameTangentVORNE() override;
  void SetOption(bool threeD) { isIn3D_ = threeD; }  // accepts any curve, and does not project the direction
  // For curves in space: by how much a tangent as long as the model scale may deviate from the direction.
  void SetTolerance(double tolerance) { tolerance_ = tolerance; }

  int GetNumberOfPoints() const override { return static_cast<int>(points_.size()); }
  void BeginningPoint() override { current_ = -1; }
  bool NextPoint() override;
  void GetParam(VekCrvParam& param) const override;
  VekPointOnCurve* GetPointOnCurve() override;
  VekCartesianPoint* GetCartesianPoint() override;
  void SetLimits(const VekCrvLimits& limits) override;

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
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
  bool FindNormal(short level, VekMathVector& normal);  // false: the whole curve runs along the direction
  void Search(const VekMathVector* across);
  void AddEnds();
  double GetSine(const VekCrvParam& param) const;  // of the angle between tangent and direction; 1 without a tangent

  VekCurve* curve_;
  VekMathDirection direction_;
  std::vector<VekCrvParam> points_;
  int current_ = -1;
  VekCrvParam low_, high_;
  bool isIn3D_ = false;
  double tolerance_;
  int diagnostic_ = 0;  // 1: a straight curve along the direction
  VekConfigurationRef configuration_;
};
