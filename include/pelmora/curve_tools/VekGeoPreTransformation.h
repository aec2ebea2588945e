#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "VekMathPoint2D.h"
#include "VekMathTransformation2D.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekMathNonLinearTransformation;
class VekPCurve;
class VekSurface;

// Turns the parameter plane of a surface so that the curves on it run along u and v as well as possible. Steps of 9
// degrees are tried, and the one with the smallest box around the ends of the curves is taken. The result is the same
// surface with the turned parameters, created in the factory, unless the turned box does not fit on the surface.
// Created by CreateGeoPreTransformation (pelmora/factories/CurveToolsFactories.h).
class PELMORA_EXPORT VekGeoPreTransformation : public VekGeoOperator {
 public:
  // The arrays are copied. The non-linear transformation has no effect. Without a configuration the oldest rules apply.
  VekGeoPreTransformation(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface, int n,
                          const VekPCurve* const* curves, const VekCrvLimits* limits,
                          VekMathNonLinearTransformation* unused);
  VekGeoPreTransformation(VekGeoFactory* factory, VekSurface* surface, int n, const VekPCurve* const* curves,
                          const VekCrvLimits* limits, VekMathNonLinearTransformation* unused)
      : VekGeoPreTransformation(factory, nullptr, surface, n, curves, limits, unused) {}

  VekSurface* GetSurface() const { return result_; }  // null when nothing needs turning, or the turned box does not fit
  // From the old to the new parameters.
  void GetMathTransformation2D(VekMathTransformation2D& map) const { map = map_; }

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  VekSurface* CreateTurnedPlane(const VekMathTransformation2D& toOld) const;
  VekSurface* CreateTurned(const VekMathTransformation2D& toOld) const;
  VekCheckDiagnostic Check(const VekSurface* surface, VekOzmOutput& out) const;

  VekConfigurationRef configuration_;
  VekSurface *surface_, *result_ = nullptr;
  VekMathTransformation2D map_;
  std::vector<const VekPCurve*> curves_;
  std::vector<VekCrvLimits> limits_;
};
