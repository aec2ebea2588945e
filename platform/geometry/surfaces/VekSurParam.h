#pragma once

#include <cmath>
#include <type_traits>

#include "PelmoraExport.h"
#include "VekPooled.h"
#include "VekSurParamReference.h"

class VekSurLimits;

// A place in the parameter plane of a surface: global (u, v), the patch that it belongs to, and the parametrisation.
//
// Patches count from 1 at the first patch of the initial definition; those added by an extension at the low side are 0,
// -1 ... A local value is the global one less the low end of its patch; in a direction without inner knots both are
// equal. A value on an inner knot belongs to the patch that starts there unless another patch is given: evaluations use
// the recorded patch, so derivatives at knots are one-sided. Values outside keep their value and get the nearest border
// patch. All values have the dimension of a length.
class PELMORA_EXPORT VekSurParam : public VekPooled {
 public:
  VekSurParam() = default;  // (0, 0) on patch (1, 1), without reference
  VekSurParam(double u, double v, const VekSurParamReference* reference) { SetParam(u, v, reference); }
  VekSurParam(double localU, int patchU, double localV, int patchV, const VekSurParamReference* reference);

  double GetParamU() const { return u_; }  // global
  double GetParamV() const { return v_; }
  void GetParams(double& u, double& v) const { u = u_, v = v_; }
  double GetLocalU() const { return reference_ ? u_ - reference_->GetLowU(patchU_) : u_; }
  double GetLocalV() const { return reference_ ? v_ - reference_->GetLowV(patchV_) : v_; }
  int GetPatchU() const { return patchU_; }
  int GetPatchV() const { return patchV_; }
  const VekSurParamReference* GetReference() const { return reference_; }

  void SetParamU(double u) { SetParam(u, v_); }
  void SetParamV(double v) { SetParam(u_, v); }
  void SetParam(double u, double v) {  // keeps the reference
    u_ = u, v_ = v;
    if (reference_)
      reference_->Locate(u, v, patchU_, patchV_);
    else
      patchU_ = patchV_ = 1;
  }
  void SetParam(double u, double v, const VekSurParamReference* reference) {
    reference_ = reference;
    SetParam(u, v);
  }
  void SetPatches(int patchU, int patchV) { patchU_ = patchU, patchV_ = patchV; }  // to evaluate; the values stay
  // Sets ratios between the corners, 0 low and 1 high, on global values. Also takes the reference of the limits.
  void SetParam(double ratioU, double ratioV, const VekSurLimits& limits);
  void SetParam(double ratioU, double ratioV, const VekSurParam& a, const VekSurParam& b);

  // Assigns the same values to another patch: the one on the other side of a knot, for one-sided derivatives.
  void AttachTo(int patchU, int patchV) { patchU_ = patchU, patchV_ = patchV; }

  // In the plane of global values; ignores patches and periods.
  double DistanceTo(const VekSurParam& other) const { return std::sqrt(SquareDistanceTo(other)); }
  double SquareDistanceTo(const VekSurParam& other) const {
    const double du = other.u_ - u_, dv = other.v_ - v_;
    return du * du + dv * dv;
  }
  // Equal global values, bit for bit.
  bool operator==(const VekSurParam& other) const { return u_ == other.u_ && v_ == other.v_; }
  bool operator!=(const VekSurParam& other) const { return !(*this == other); }

 private:
  double u_ = 0, v_ = 0;
  int patchU_ = 1, patchV_ = 1;
  const VekSurParamReference* reference_ = nullptr;
};
static_assert(sizeof(VekSurParam) == 32 && std::is_trivially_copyable_v<VekSurParam>);
