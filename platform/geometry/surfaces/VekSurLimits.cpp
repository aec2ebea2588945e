/*
 * Builds, combines and maps parameter rectangles that are held as a low and a high corner plus a
 * state word. Most changes end in SetExtremities, which orders the values, locates the corners in
 * their patches, attaches the high one inwards and marks the rectangle as valid. Methods that
 * combine rectangles therefore test for emptiness first, since the corners of an empty one carry
 * no meaning.
 */
#include "VekSurLimits.h"

#include <algorithm>
#include <utility>

#include "VekCrvLimits.h"
#include "VekGeometricObjectsInputError.h"
#include "VekMathPoint2D.h"
#include "VekMathTransformation2D.h"

namespace {

// Moves a high value that stands on the low end of its patch to the patch that ends there.
int Inward(const VekSurPatchAxis* axis, int patch, double value, double low) {
  // Fewer than three ends leave no inner knot to move across. With ends 0, 4, 8 and first patch 1,
  // a high value of 4 located in patch 2 moves to patch 1. If the low value is 4 too, it stays in
  // patch 2, so both corners keep the same patch.
  if (!axis || axis->ends.size() < 3) return patch;
  while (patch > axis->first && value <= axis->GetLow(patch) && value > low) --patch;
  return patch;
}

void CheckReferences(const VekSurLimits& a, const VekSurLimits& b) {
#ifndef NDEBUG
  // Limits without a reference can be combined with any others; only two different non-null
  // references are refused.
  if (a.GetReference() && b.GetReference() && a.GetReference() != b.GetReference())
    VekGeometricObjectsInputError::Raise("Limits of two different parametrisations were put together");
#else
  (void)a, (void)b;
#endif
}

}  // namespace

VekSurLimits::VekSurLimits(const VekSurParam& low, const VekSurParam& high, int verification)
    : low_(low), high_(high), state_(0) {
  // Corners already in order keep the patches they were given. Swapped corners go on to
  // SetExtremities, which locates them anew, even with verification 0.
  if (!verification && !(low.GetParamU() > high.GetParamU()) && !(low.GetParamV() > high.GetParamV())) return;
  if (verification && low.GetReference() != high.GetReference())
    VekGeometricObjectsInputError::Raise("The corners of surface limits belong to different parametrisations");
  SetExtremities(low.GetParamU(), low.GetParamV(), high.GetParamU(), high.GetParamV());
}

VekSurLimits::VekSurLimits(double uLow, double vLow, double uHigh, double vHigh,
                           const VekSurParamReference* reference) {
  SetExtremities(uLow, vLow, uHigh, vHigh, reference);
}

void VekSurLimits::SetExtremities(double uLow, double vLow, double uHigh, double vHigh,
                                  const VekSurParamReference* reference) {
  // Must be read before low_ is overwritten below.
  if (!reference) reference = low_.GetReference();
  // Each direction is ordered by itself: corners (5, 1) and (2, 3) become (2, 1) and (5, 3).
  if (uLow > uHigh) std::swap(uLow, uHigh);
  if (vLow > vHigh) std::swap(vLow, vHigh);
  low_.SetParam(uLow, vLow, reference);
  high_.SetParam(uHigh, vHigh, reference);
  if (reference)
    high_.AttachTo(Inward(reference->GetAxisU(), high_.GetPatchU(), uHigh, uLow),
                   Inward(reference->GetAxisV(), high_.GetPatchV(), vHigh, vLow));
  // Giving extremities also revives a rectangle that was empty.
  state_ = 0;
}

void VekSurLimits::GetLocalExtremities(double& uLow, double& vLow, double& uHigh, double& vHigh, int& iLow, int& jLow,
                                       int& iHigh, int& jHigh) const {
  const VekSurParamReference* const reference = low_.GetReference();
  // Works on copies, so the stored attachment does not change. With ends 0, 4, 8, limits from 0 to
  // 4 give a high local value of 4 on patch 1, not 0 on patch 2.
  VekSurParam low = low_, high = high_;
  if (reference) {
    // A low value at the high end of its patch belongs to the next one.
    int i, j;
    reference->Locate(low_.GetParamU(), low_.GetParamV(), i, j);
    low.AttachTo(i, j);
    reference->Locate(high_.GetParamU(), high_.GetParamV(), i, j);
    high.AttachTo(Inward(reference->GetAxisU(), i, high_.GetParamU(), low_.GetParamU()),
                  Inward(reference->GetAxisV(), j, high_.GetParamV(), low_.GetParamV()));
  }
  uLow = low.GetLocalU(), vLow = low.GetLocalV(), uHigh = high.GetLocalU(), vHigh = high.GetLocalV();
  iLow = low.GetPatchU(), jLow = low.GetPatchV(), iHigh = high.GetPatchU(), jHigh = high.GetPatchV();
}

void VekSurLimits::GetMiddle(double& u, double& v) const {
  u = 0.5 * (low_.GetParamU() + high_.GetParamU());
  v = 0.5 * (low_.GetParamV() + high_.GetParamV());
}

int VekSurLimits::IsContaining(const VekSurParam& param, double tol) const {
  if (IsEmpty()) return 0;
  const double u = param.GetParamU(), v = param.GetParamV();
  return u >= low_.GetParamU() - tol && u <= high_.GetParamU() + tol && v >= low_.GetParamV() - tol &&
         v <= high_.GetParamV() + tol;
}

int VekSurLimits::IsContaining(const VekSurLimits& other, double tol) const {
  // Two corners are enough because both rectangles are parallel to the axes. An empty rectangle is
  // not contained in anything.
  return !other.IsEmpty() && IsContaining(other.low_, tol) && IsContaining(other.high_, tol);
}

int VekSurLimits::IsIntersecting(const VekSurLimits& other, double tol) const {
  if (IsEmpty() || other.IsEmpty()) return 0;
  return other.high_.GetParamU() >= low_.GetParamU() - tol && other.low_.GetParamU() <= high_.GetParamU() + tol &&
         other.high_.GetParamV() >= low_.GetParamV() - tol && other.low_.GetParamV() <= high_.GetParamV() + tol;
}

int VekSurLimits::SetToIntersection(const VekSurLimits& other) {
  if (!IsIntersecting(other)) {
    // A non-zero state that is already there is kept and returned, not replaced by 1.
    if (!state_) SetEmpty();
    return state_;
  }
  CheckReferences(*this, other);
  // The test above ensures that each low value is no greater than its high one; otherwise the swap
  // in SetExtremities would turn a gap into a valid rectangle. In one direction, 0 to 5 and 3 to 8
  // give 3 to 5.
  SetExtremities(std::max(low_.GetParamU(), other.low_.GetParamU()), std::max(low_.GetParamV(), other.low_.GetParamV()),
                 std::min(high_.GetParamU(), other.high_.GetParamU()),
                 std::min(high_.GetParamV(), other.high_.GetParamV()));
  return state_;
}

int VekSurLimits::SetToIntersection(const VekSurLimits& a, const VekSurLimits& b) {
  // The local copy allows either argument to be this object.
  VekSurLimits result = a;
  const int state = result.SetToIntersection(b);
  *this = result;
  return state;
}

void VekSurLimits::AddInside(const VekSurParam& param) {
  if (IsEmpty()) {
    // The first point becomes both corners and brings its own patch and reference along.
    low_ = high_ = param;
    state_ = 0;
    return;
  }
  SetExtremities(std::min(low_.GetParamU(), param.GetParamU()), std::min(low_.GetParamV(), param.GetParamV()),
                 std::max(high_.GetParamU(), param.GetParamU()), std::max(high_.GetParamV(), param.GetParamV()));
}

void VekSurLimits::AddInside(const VekSurLimits& other) {
  if (other.IsEmpty()) return;
  // Copied whole, since growing from the stale corners would include places that belong to neither
  // rectangle.
  if (IsEmpty()) {
    *this = other;
    return;
  }
  CheckReferences(*this, other);
  AddInside(other.low_);
  AddInside(other.high_);
}

void VekSurLimits::GetEquivalentParam(const VekCrvLimits& onIso, const VekCrvParam& param, VekIsoParameter kind,
                                      const VekSurParam& fixed, VekSurParam& out) const {
  double low, high;
  onIso.GetExtremities(low, high);
  const double length = high - low, t = param.GetParam();
  const bool alongV = kind == VekIsoU;
  // The range of the running coordinate, v when u is constant. A curve from 0 to 2 over 10 to 14
  // takes t = 0.5 to 10 + 0.5 * 2 = 11. For a curve without length nothing is divided: t equal to
  // the high end gives b, any other value gives a.
  const double a = alongV ? low_.GetParamV() : low_.GetParamU(), b = alongV ? high_.GetParamV() : high_.GetParamU();
  // The ends correspond exactly.
  const double running = t == high ? b : length == 0 ? a : a + (t - low) * ((b - a) / length);
  // The reference of the fixed parameter has precedence over that of these limits.
  const VekSurParamReference* const reference = fixed.GetReference() ? fixed.GetReference() : low_.GetReference();
  if (alongV)
    out.SetParam(fixed.GetParamU(), running, reference);
  else
    out.SetParam(running, fixed.GetParamV(), reference);
}

void VekSurLimits::GetEquivalentParam(const VekCrvLimits& onIso, const VekCrvParam& param, VekIsoParameter kind,
                                      int corner, VekSurParam& out) const {
  // Any corner number other than 0 selects the high corner.
  GetEquivalentParam(onIso, param, kind, corner == 0 ? low_ : high_, out);
}

void VekSurLimits::ApplyTransformation2D(const VekMathTransformation2D& transformation) {
  if (IsEmpty()) return;
  const double u[2] = {low_.GetParamU(), high_.GetParamU()}, v[2] = {low_.GetParamV(), high_.GetParamV()};
  double uLow = 0, uHigh = 0, vLow = 0, vHigh = 0;
  for (int corner = 0; corner < 4; ++corner) {
    // Bit 0 of the corner number selects u and bit 1 selects v, so corner 2 is low u with high v.
    // All four are needed because a rotation may put an extreme at any of them: a quarter turn
    // takes (0, 0) to (2, 1) into the box (-1, 0) to (0, 2).
    const VekMathPoint2D image = transformation * VekMathPoint2D(u[corner & 1], v[corner >> 1]);
    uLow = corner ? std::min(uLow, image[0]) : image[0];
    uHigh = corner ? std::max(uHigh, image[0]) : image[0];
    vLow = corner ? std::min(vLow, image[1]) : image[1];
    vHigh = corner ? std::max(vHigh, image[1]) : image[1];
  }
  SetExtremities(uLow, vLow, uHigh, vHigh);
}

bool VekSurLimits::operator==(const VekSurLimits& other) const {
  // With equal non-zero states the corners are ignored; for valid rectangles only the values
  // count, not patches or references.
  return state_ == other.state_ && (state_ != 0 || (low_ == other.low_ && high_ == other.high_));
}

int IsContainingForSurLimits(const VekSurLimits& outer, const VekSurLimits& inner, double tol) {
  return outer.IsContaining(inner, tol);
}
