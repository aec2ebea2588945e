#pragma once

#include "VekIsoParameter.h"
#include "VekOzmOperator.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekSurParamTrivialReport;
class VekSurface;

// Reports whether a surface closes on itself between two opposite borders of its limits: in place (G0), and with
// parallel normals, too (G1). Each result is computed at its first call, from eleven pairs of facing places; nothing is
// tested between them.
class PELMORA_EXPORT VekSurfaceClosure : public VekOzmOperator {
 public:
  VekSurfaceClosure(VekGeoFactory* factory, const VekSurface* surface);
  VekSurfaceClosure(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Both forget the results. The limits are the surface's own until others are set.
  void SetLimits(const VekSurLimits& limits);
  void SetIsoparType(VekIsoParameter type);  // VekIsoU, as at the start: the borders of constant u; else those of v
  int Run() override;                        // 1 when closed in place
  bool IsClosedG0();
  bool IsClosedG1();
  // Returns what maps parameters across the seam, whether the surface is closed or not. The caller owns it.
  VekSurParamTrivialReport* GetParamReport();

 protected:
  bool ComputeG1Closure();

 private:
  template <class Test>
  bool HoldsAlongBorders(const Test& test) const;

  static constexpr int kUnknown = -1;
  VekConfigurationRef configuration_;
  const VekSurface* surface_;
  VekSurLimits limits_;
  VekIsoParameter type_ = VekIsoU;
  int g0_ = kUnknown, g1_ = kUnknown;
};
