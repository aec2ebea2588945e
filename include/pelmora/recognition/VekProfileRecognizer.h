#pragma once

#include "VekLists.h"
#include "pelmora/framework/VekGeoOperator.h"

// Rebuilds a closed profile from points that lie on it, given in their order along it.
//
// Neighbouring points on the same reference curve are joined by the stretch of that curve between them, all others by
// straight lines. Stretches that nearly meet are trimmed at their intersection. When all points lie on one open curve,
// the profile is one stretch of it and stays open. Created by CreateProfileRecognizer
// (pelmora/factories/RecognitionFactories.h).
class PELMORA_EXPORT VekProfileRecognizer : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  ~VekProfileRecognizer() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetTolerance(double tolerance) = 0;  // the largest distance of a point from its curve
  virtual void SetReferenceCurves(const VekListPtrVekCurve& curves, const VekListPtrVekCrvLimits& limits) = 0;
  // Appends the curves, their limits, and whether the profile runs along the curve (1) or against it (-1). The caller
  // deletes the limits. Straight lines are new geometry of the container.
  virtual void GetProfile(VekListPtrVekCurve& curves, VekListPtrVekCrvLimits& limits,
                          VekRawCollint& orientations) const = 0;
  virtual void GetPointCurves(int point, VekRawCollint& curves) const = 0;  // ranks in the profile, from 1
};
