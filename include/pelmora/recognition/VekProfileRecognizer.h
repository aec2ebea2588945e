#pragma once

#include "VekLists.h"
#include "pelmora/framework/VekGeoOperator.h"

// Rebuilds the closed chain of curves that runs through points in their order, the last one followed by the first.
//
// Points that follow each other on a reference curve are joined by the stretch of it between them, others by straight
// lines. Where two stretches nearly meet they are trimmed at their intersection. Points on a single curve that is open
// give one stretch, which stays open.
class PELMORA_EXPORT VekProfileRecognizer : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  ~VekProfileRecognizer() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetTolerance(double tolerance) = 0;  // how far a point may be from its curve
  virtual void SetReferenceCurves(const VekListPtrVekCurve& curves, const VekListPtrVekCrvLimits& limits) = 0;
  // Appends the curves with their limits, which are the caller's, and whether the chain runs along (1) or against them
  // (-1). Lines stay in the container.
  virtual void GetProfile(VekListPtrVekCurve& curves, VekListPtrVekCrvLimits& limits,
                          VekRawCollint& orientations) const = 0;
  virtual void GetPointCurves(int point, VekRawCollint& curves) const = 0;  // ranks in the profile, from 1
};
