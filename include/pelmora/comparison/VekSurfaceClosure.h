#pragma once

#include "VekIsoParameter.h"
#include "VekOzmOperator.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekSurParamTrivialReport;
class VekSurface;

// Finds out whether a surface is closed, that is, whether two opposite borders of its limits are the same curve (G0),
// and whether the normals there are parallel, too (G1). Each result is computed at its first call, from pairs of
// opposite points on every patch. Created by VekCreateSurfaceClosure (pelmora/factories/ComparisonFactories.h).
class PELMORA_EXPORT VekSurfaceClosure : public VekOzmOperator {
 public:
  VekSurfaceClosure(VekGeoFactory* factory, const VekSurface* surface);
  VekSurfaceClosure(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Both delete the results. By default the limits are the surface's own.
  void SetLimits(const VekSurLimits& limits);
  void SetIsoparType(VekIsoParameter type);  // VekIsoU, the default: borders of constant u; else of constant v
  int Run() override;                        // 1 when the borders are the same curve
  bool IsClosedG0();
  bool IsClosedG1();
  // Returns the map of parameters from one border to the other, closed or not. The caller deletes it.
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
