#pragma once

#include "pelmora/analysis/VekLocalAnalysis1DImpl.h"

// How a curve bends at one place: curvature, torsion and the frame that goes with them.
//
// Each quantity is computed when it is first asked for, and kept until the place changes; all share the derivatives.
// Cheap enough to be made on the stack. The curve must outlive it. An object belongs to one thread at a time.
class PELMORA_EXPORT VekLocalAnalysis1D : public VekOzmVirtual {
 public:
  VekLocalAnalysis1D(const VekCurve* curve, const VekCrvParam& param) : VekLocalAnalysis1D(nullptr, curve, param) {}
  VekLocalAnalysis1D(VekSoftwareConfiguration* configuration, const VekCurve* curve, const VekCrvParam& param);
  VekLocalAnalysis1D(const VekLocalAnalysis1D& other);  // at the same place, with nothing computed
  VekLocalAnalysis1D& operator=(const VekLocalAnalysis1D&) = delete;
  ~VekLocalAnalysis1D() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual double GetCurvature();  // 0 where the curve stands still
  virtual double GetTorsion();    // 0 where the curve is straight
  virtual int IsARegularParam();  // 1 where the curve has a main normal
  // Towards the centre of curvature; null where the curve is straight or stands still. So is the binormal, which
  // completes tangent and main normal to a right-handed frame.
  virtual VekMathVector GetMainNormal();
  virtual VekMathVector GetBiNormal();
  virtual void SetParam(const VekCrvParam& param);

 private:
  VekLocalAnalysis1DImpl work_;
};
