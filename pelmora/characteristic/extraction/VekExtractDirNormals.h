/*
 * Keeps the curve and the two limits for a search on surface normals, and turns the current
 * solution into a point on that curve. The limits are fixed at construction, but Search is what
 * checks them.
 */
#pragma once

#include "VekExtractDirOperator.h"
#include "VekPCurve.h"

class VekDirRelation;

// The operators that look at the normal of the surface below a curve.
template <class Operator>
class VekExtractDirNormals : public VekExtractDirCurves<Operator> {
 public:
  VekExtractDirNormals(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* curve,
                       const VekCrvParam& start, const VekCrvParam& end)
      : VekExtractDirCurves<Operator>(factory, configuration), curve_(curve), start_(start), end_(end) {
    // Applies until SetTolerance gives another angle.
    this->angle_ = this->GetModelTolerance().AngularTolerance();
  }
  VekPointOnCurve* GetPointOnCurve() override { return this->CreatePoint(this->GetCurrentPoint(), curve_.Get()); }

 protected:
  int Search(const VekDirRelation& relation, int valuePower);

  VekGeometryUse<VekPCurve> curve_;

 private:
  const VekCrvParam start_, end_;
};
