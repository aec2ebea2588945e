#pragma once

#include "pelmora/analysis/VekLocalAnalysis1DImpl.h"

// Computes how a curve bends at one place: curvature, torsion, main normal and binormal.
//
// Each quantity is computed at its first query, and kept until the place or the curve changes. The object is small and
// may be a local variable. The curve must outlive it. Use it in one thread at a time. Created by VekCreateLocalAnalysis
// (pelmora/factories/AnalysisFactories.h).
class PELMORA_EXPORT VekLocalAnalysis1D : public VekOzmVirtual {
 public:
  VekLocalAnalysis1D(const VekCurve* curve, const VekCrvParam& param) : VekLocalAnalysis1D(nullptr, curve, param) {}
  VekLocalAnalysis1D(VekSoftwareConfiguration* configuration, const VekCurve* curve, const VekCrvParam& param);
  VekLocalAnalysis1D(const VekLocalAnalysis1D& other);  // copies the place, but no results
  VekLocalAnalysis1D& operator=(const VekLocalAnalysis1D&) = delete;
  ~VekLocalAnalysis1D() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual double GetCurvature();  // 0 where the derivative of the curve vanishes
  virtual double GetTorsion();    // 0 where the curve is straight
  virtual int IsARegularParam();  // 1 where the curve has a main normal
  // The main normal points to the centre of curvature. The binormal completes tangent and main normal to a right-handed
  // frame. Both are null where the curve is straight or its derivative vanishes.
  virtual VekMathVector GetMainNormal();
  virtual VekMathVector GetBiNormal();
  virtual void SetParam(const VekCrvParam& param);

 private:
  VekLocalAnalysis1DImpl work_;
};
