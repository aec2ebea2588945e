#pragma once

#include "pelmora/intersection/VekIntersectionEdgeCrvSur.h"

class VekPCurve;

// Carries a point of an edge curve to a surface: from its place on the first member to the nearest place where the
// second member meets the surface.
//
// The result is a point, or a curve if the surface runs along the edge curve or through its gap. Created by
// VekCreateReportCrvSur (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekReportEdgeCrvSur : public VekIntersectionEdgeCrvSur {
 public:
  // `tolerance`: added to the gap within which the solution is regarded as the initial point itself.
  VekReportEdgeCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edgeCurve,
                      const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, VekPCurve* curve1,
                      VekPCurve* curve2, VekSurface* surface, VekPointOnEdgeCurve* initial, const VekSurParam& guess,
                      double tolerance);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  int Run() override;  // 0
  using VekIntersectionEdgeCrvSur::GetSignature;
  VekIntersectionSign GetSignature() override;  // at the far end of a curve; unset for a place
  bool IsSolution() const { return found_ != kNothing; }
  bool IsIsolatedSolution() const { return found_ == kPlace; }
  void GetSurParam(VekSurParam& onSurface);
  // Returns a new point when the solution is a place away from the initial point and no curves are created; else null.
  VekPointOnEdgeCurve* GetOuputPointOnEdgeCurve() const;
  void SetNoMergedCurveCreation() { makesCurves_ = false; }
  // Does not add the place on the second member to the initial point, which is done by default.
  void SetNoAddSpecOnPOEC() { completesPoint_ = false; }

 private:
  enum Found { kNothing, kPlace, kCurve };
  void FollowFromOutput();
  VekPointOnEdgeCurve* const initial_;
  VekPointOnEdgeCurve* output_ = nullptr;
  const double tolerance_;
  const VekSurParam guess_;
  VekSurParam onSurface_;
  Found found_ = kNothing;
  bool makesCurves_ = true, completesPoint_ = true;
};
