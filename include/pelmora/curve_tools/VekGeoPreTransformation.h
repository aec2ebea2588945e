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

// Turns the parameters of a surface so that the curves drawn on it run along the new ones, as well as steps of 9
// degrees allow: a box of parameters around their ends is then smallest. The same surface, seen through the new
// parameters, is made in the factory, unless it has no room for the turned box.
class PELMORA_EXPORT VekGeoPreTransformation : public VekGeoOperator {
 public:
  // Curves and limits are copied. The non-linear transformation has no effect. Without configuration: the oldest rules.
  VekGeoPreTransformation(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface, int n,
                          const VekPCurve* const* curves, const VekCrvLimits* limits,
                          VekMathNonLinearTransformation* unused);
  VekGeoPreTransformation(VekGeoFactory* factory, VekSurface* surface, int n, const VekPCurve* const* curves,
                          const VekCrvLimits* limits, VekMathNonLinearTransformation* unused)
      : VekGeoPreTransformation(factory, nullptr, surface, n, curves, limits, unused) {}

  VekSurface* GetSurface() const { return result_; }  // null when there is nothing to turn, or no room
  void GetMathTransformation2D(VekMathTransformation2D& map) const {
    map = map_;
  }  // from the old to the new parameters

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
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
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
