#pragma once

#include "VekMathSetOfPointsND.h"
#include "pelmora/characteristic/VekCylindricalReflectCurveCx2.h"

// Where a surface in motion touches the boundary of the volume that it sweeps: there its velocity V1 + V2 x P is
// tangent to it. V1 is the velocity of the origin, V2 the angular velocity. Without V2 these are the silhouettes along
// V1.
class PELMORA_EXPORT VekSweepCharacteristicCurve : public VekCylindricalReflectCurveCx2 {
 public:
  // With starts, places (u, v) near lines, only the lines through these are followed.
  VekSweepCharacteristicCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                              const VekMathVector& V1, const VekMathVector& V2, const VekMathSetOfPointsND& starts);

  // Positive where the velocity turns to the side of the normal to the left of the line, in the parameter plane.
  VekReflectCurveSign GetSignatureOn() override;
  int GetIntrinsicSignatureOn() override { return GetSignatureOn(); }

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void WriteInput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  using VekReflectCurveBaseCx2::DumpOutput;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  void SetMotion(VekReflectLight& light) const override;
  std::optional<std::vector<std::array<double, 2>>> GetGivenStarts(const VekReflectPlane& plane) const override;
  bool IsSweepCharacteristic() const override { return true; }

 private:
  const VekMathVector V1_, V2_;
  const VekMathSetOfPointsND starts_;
};
