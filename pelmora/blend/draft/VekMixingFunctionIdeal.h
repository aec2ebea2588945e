#pragma once

#include "VekBlendSide.h"
#include "VekLocked.h"
#include "VekMathFunctionRN.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeometry;

// Ties the two angles of a draft on both sides together: where it is zero, one of them is nearly at its least, and the
// other one as large as it must be. The nearer a support is to the third element, the softer the change between the
// two.
//
// Variables: both angles, then the parameters on the two supports and on the third element. Gradients are exact; second
// derivatives are not offered.
class VekMixingFunctionIdeal : public VekMathFunctionRN {
 public:
  ~VekMixingFunctionIdeal() override;
  bool IsOption(int options) const override { return (options & ~VekEvalUpToFirst) == 0; }
  VekMathFunctionRN* Duplicate() const override { return nullptr; }
  using VekMathFunctionRN::Eval;
  double Eval(const double* x) const override;
  void Eval(const double* x, int options, double* f, double* gradient, double* hessian) const override;

  double GetSmoothing() const { return smoothing_; }
  void SetSmoothing(double smoothing);  // at least the resolution

 protected:
  // Each element is a curve or a surface; they are locked.
  VekMixingFunctionIdeal(VekSoftwareConfiguration* configuration, double alphaMin, double betaMin, double smoothing,
                         int variables, const VekGeometry* const (&elements)[3]);

 private:
  VekConfigurationRef configuration_;
  const double least_[2];
  VekLocked<const VekGeometry> elements_[3];
  const VekBlendSide sides_[3];
  double smoothing_, softness_;
};
