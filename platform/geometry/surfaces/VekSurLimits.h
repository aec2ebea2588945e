#pragma once

#include "PelmoraExport.h"
#include "VekIsoParameter.h"
#include "VekPooled.h"
#include "VekSurParam.h"

class VekCrvLimits;
class VekCrvParam;
class VekMathTransformation2D;

// A rectangle in the parameter plane of a surface, with one state word: 0 = a finite rectangle, else empty or not
// given. It has no sense: corners that are given the other way round are put in order.
class PELMORA_EXPORT VekSurLimits : public VekPooled {
 public:
  VekSurLimits() = default;  // not given: state non-zero
  // Verification 0 stores the corners as they are attached. Verification 1 wants them on one reference (else input
  // error) and attaches them inwards: a high value on an inner knot to the patch that ends there.
  VekSurLimits(const VekSurParam& low, const VekSurParam& high, int verification = 0);
  VekSurLimits(double uLow, double vLow, double uHigh, double vHigh, const VekSurParamReference* reference);

  int GetState() const { return state_; }
  void SetState(int state) { state_ = state; }
  int IsEmpty() const { return state_ != 0; }
  void SetEmpty() { state_ = 1; }
  void GetExtremities(double& uLow, double& vLow, double& uHigh, double& vHigh) const {  // this order everywhere
    low_.GetParams(uLow, vLow);
    high_.GetParams(uHigh, vHigh);
  }
  void GetExtremities(VekSurParam& low, VekSurParam& high) const { low = low_, high = high_; }
  // Always attached inwards, whatever is stored: a walk from patch (iLow, jLow) to (iHigh, jHigh) meets no patch of
  // zero width.
  void GetLocalExtremities(double& uLow, double& vLow, double& uHigh, double& vHigh, int& iLow, int& jLow, int& iHigh,
                           int& jHigh) const;
  const VekSurParam& GetLow() const { return low_; }
  const VekSurParam& GetHigh() const { return high_; }
  const VekSurParam& GetStartParam() const { return low_; }
  const VekSurParam& GetEndParam() const { return high_; }
  void GetMiddle(double& u, double& v) const;
  const VekSurParamReference* GetReference() const { return low_.GetReference(); }

  void SetLow(const VekSurParam& low) { low_ = low; }
  void SetHigh(const VekSurParam& high) { high_ = high; }
  void SetExtremities(const VekSurParam& low, const VekSurParam& high) { *this = VekSurLimits(low, high); }
  // A null reference keeps the present one.
  void SetExtremities(double uLow, double vLow, double uHigh, double vHigh,
                      const VekSurParamReference* reference = nullptr);

  // `tol` is absolute, in parameter units; borders count as inside.
  int IsContaining(const VekSurParam& param, double tol = 0.) const;
  int IsContaining(const VekSurLimits& other, double tol = 0.) const;
  int IsIntersecting(const VekSurLimits& other, double tol = 0.) const;
  // Touching rectangles give a valid rectangle without width, disjoint ones an empty one. Returns the state. The
  // references of a wrapping surface and its basic surface are one; of two unrelated references the first stays (input
  // error in debug builds).
  int SetToIntersection(const VekSurLimits& other);
  int SetToIntersection(const VekSurLimits& a, const VekSurLimits& b);
  // The smallest rectangle that also holds the argument; an empty one becomes a copy.
  void AddInside(const VekSurParam& param);
  void AddInside(const VekSurLimits& other);

  // These limits are what an iso-parameter curve with limits `onIso` runs over. Gives the surface parameter of a value
  // on that curve: the running coordinate is the affine image, not clipped; the other one comes from `fixed`, or from
  // the corner 0 low, 1 high.
  void GetEquivalentParam(const VekCrvLimits& onIso, const VekCrvParam& param, VekIsoParameter kind,
                          const VekSurParam& fixed, VekSurParam& out) const;
  void GetEquivalentParam(const VekCrvLimits& onIso, const VekCrvParam& param, VekIsoParameter kind, int corner,
                          VekSurParam& out) const;
  void ApplyTransformation2D(const VekMathTransformation2D& transformation);  // becomes the box of the image

  bool operator==(const VekSurLimits& other) const;
  bool operator!=(const VekSurLimits& other) const { return !(*this == other); }

 private:
  VekSurParam low_, high_;
  int state_ = 1;
};

// Older form of VekSurLimits::IsContaining.
PELMORA_EXPORT int IsContainingForSurLimits(const VekSurLimits& outer, const VekSurLimits& inner, double tol);
