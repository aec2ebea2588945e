#pragma once

#include "VekMathSetOfPointsND.h"
#include "pelmora/characteristic/VekCylindricalReflectCurveCx2.h"

// Finds where a moving surface touches the boundary of the volume that it sweeps: there, the velocity V1 + V2 x P of
// its point P is tangent to the surface. V1 is the velocity of the origin, V2 the angular velocity. With a null V2 the
// results are the silhouettes along V1.
class PELMORA_EXPORT VekSweepCharacteristicCurve : public VekCylindricalReflectCurveCx2 {
 public:
  // `starts`: places (u, v) near the wanted lines; if any, only the lines through them are followed.
  VekSweepCharacteristicCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                              const VekMathVector& V1, const VekMathVector& V2, const VekMathSetOfPointsND& starts);

  // Positive when the velocity points to the side of the normal on the left of the line, in the parameter plane.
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
