#pragma once

#include "pelmora/intersection/VekIntersectionEdgeCrvSur.h"

class VekPCurve;

// Carries a point of an edge curve over to a surface: from a place of the first curve to where the second curve meets
// the surface near by.
//
// The result is an isolated place or, where the surface runs along the edge curve or through its gap, a curve.
class PELMORA_EXPORT VekReportEdgeCrvSur : public VekIntersectionEdgeCrvSur {
 public:
  // The tolerance is added to the gap within which the solution counts as the initial point itself.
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
  // A new point, when the solution is a place away from the initial point and no curves are made; else null.
  VekPointOnEdgeCurve* GetOuputPointOnEdgeCurve() const;
  void SetNoMergedCurveCreation() { makesCurves_ = false; }
  // By default the initial point gets its place on the second curve.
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
