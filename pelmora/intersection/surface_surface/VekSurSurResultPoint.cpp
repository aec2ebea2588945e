/*
 * Evaluates two surfaces at a place of four parameters and keeps what a march needs to know about
 * it: tangent, status, marks and border flags. The parameters are fixed by the constructor, so
 * position, gap and the factory's objects are worked out at the first request and then kept
 * without going stale. Getters that are const may therefore still write to the object.
 */
#include "VekSurSurResultPoint.h"

#include <algorithm>
#include <cmath>

#include "VekCartesianPoint.h"
#include "VekGeoFactory.h"
#include "VekOzmnull.h"
#include "VekPointOnSurface.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekFunctionIntersectionSurSur.h"

void VekSurSurCouple::ComputePoint3D(const double* uvrs, VekMathPoint& middle) const {
  ComputePoint3DFromParams(surfaces[0]->CreateParam(uvrs[0], uvrs[1]), surfaces[1]->CreateParam(uvrs[2], uvrs[3]),
                           middle);
}

void VekSurSurCouple::ComputePoint3DFromParams(const VekSurParam& p1, const VekSurParam& p2,
                                               VekMathPoint& middle) const {
  middle = surfaces[0]->EvalPoint(p1);
  // Half of the way from the first point to the second: heights 0 and 0.002 give 0.001.
  middle = middle + (surfaces[1]->EvalPoint(p2) - middle) * 0.5;
}

double VekSurSurCouple::ComputeGap(const double* uvrs) const {
  return surfaces[0]
      ->EvalPoint(surfaces[0]->CreateParam(uvrs[0], uvrs[1]))
      .DistanceTo(surfaces[1]->EvalPoint(surfaces[1]->CreateParam(uvrs[2], uvrs[3])));
}

VekSurSurResultPoint::VekSurSurResultPoint(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           VekSurface* first, VekSurface* second, const double* uvrs,
                                           Gen::VekSurSurResultPointType type)
    : _Type(type), factory_(factory), configuration_(configuration), couple_{{first, second}} {
  std::copy_n(uvrs, 4, uvrs_);
  for (int i = 0; i < 2; ++i) params_[i] = couple_.surfaces[i]->CreateParam(uvrs[2 * i], uvrs[2 * i + 1]);
}

VekSurSurResultPoint::~VekSurSurResultPoint() = default;

void VekSurSurResultPoint::GetUVRS(double* uvrs) const { std::copy_n(uvrs_, 4, uvrs); }

void VekSurSurResultPoint::GetTangent(double* tangent) const {
  // A reversal is applied only on reading, and the stored values stay as they were set. Code that
  // reads tangent_ directly has to apply the sign itself, as DotTangent does.
  for (int i = 0; i < 4; ++i) tangent[i] = isReversed_ ? -tangent_[i] : tangent_[i];
}

void VekSurSurResultPoint::SetTangent(const double* tangent) {
  std::copy_n(tangent, 4, tangent_);
  isReversed_ = false;
}

bool VekSurSurResultPoint::HasTangent() const {
  // The tangent starts as four zeros, so one that was never set counts as none, like one that
  // vanishes.
  return std::any_of(tangent_, tangent_ + 4, [](double t) { return std::fabs(t) > 1e-12; });
}

double VekSurSurResultPoint::DotTangent(const double* other) const {
  const double dot = VekFunctionIntersectionSurSur::ComputeScalarProductND(4, tangent_, other);
  return isReversed_ ? -dot : dot;
}

double VekSurSurResultPoint::DistanceToUVRS(const double* other) const {
  double square = 0;
  for (int i = 0; i < 4; ++i) square += (other[i] - uvrs_[i]) * (other[i] - uvrs_[i]);
  return std::sqrt(square);
}

const VekMathPoint& VekSurSurResultPoint::GetCartesianPoint() const {
  if (!hasPosition_) couple_.ComputePoint3DFromParams(params_[0], params_[1], position_);
  hasPosition_ = true;
  return position_;
}

double VekSurSurResultPoint::GetGap() const {
  // A distance is never negative, so -1 can mark the gap as not yet computed, while 0 is a valid
  // result that is kept.
  if (gap_ < 0) gap_ = couple_.ComputeGap(uvrs_);
  return gap_;
}

VekCartesianPoint* VekSurSurResultPoint::GetFactoryCartesianPoint() {
  // Without a factory the result is null.
  if (!inSpace_ && factory_) inSpace_ = factory_->CreateCartesianPoint(GetCartesianPoint());
  return inSpace_;
}

VekPointOnSurface* VekSurSurResultPoint::GetPointOnSurface(const VekSurface* surface) {
  return GetPointOnSurface(surface == couple_.surfaces[0] ? 0 : 1);
}

VekPointOnSurface* VekSurSurResultPoint::GetPointOnSurface(int side) {
  if (!onSurface_[side] && factory_)
    onSurface_[side] = factory_->CreatePointOnSurface(params_[side], couple_.surfaces[side]);
  return onSurface_[side];
}

bool VekSurSurResultPoint::IsSingularPoint(VekFunctionIntersectionSurSur* system) const {
  // A known type answers without the system, and 0 means not singular. With neither type nor
  // system the answer is false, whereas IsSingular returns -1 for an unknown type.
  if (singularType_ >= 0) return singularType_ != 0;
  if (system) return system->IsSingularPoint(uvrs_);
  VekOzmnull();
  return false;
}

void VekSurSurResultPoint::SetBorderExtrems(const Gen::BorderExtrem extrems[4]) { std::copy_n(extrems, 4, extrems_); }

bool VekSurSurResultPoint::IsOnBorder() const {
  return std::any_of(extrems_, extrems_ + 4, [](Gen::BorderExtrem e) { return e != Gen::BorderNone; });
}

bool VekSurSurResultPoint::GetBorderExtrems(Gen::BorderExtrem extrems[4]) const {
  if (!IsOnBorder()) return false;
  std::copy_n(extrems_, 4, extrems);
  return true;
}

void VekSurSurResultPoint::SetInitVector(int kind, const double weights[4]) {
  initKind_ = kind;
  std::copy_n(weights, 4, initWeights_);
}

bool VekSurSurResultPoint::GetInitVector(double* weights) const {
  // Weights of any other kind are stored but not given out. The array may be null if the caller
  // only wants to know whether there are such weights.
  if (initKind_ != 2) return false;
  if (weights) std::copy_n(initWeights_, 4, weights);
  return true;
}

void VekSurSurResultPoint::SetMarker2() {
  markers_[1] = true;
  // Deformation and exit points get the mark but keep their status.
  if (_Type != Gen::PtDeformation && _Type != Gen::PtExit) status_ = Rejected;
}

void VekSurSurResultPoint::SetMarker3(bool on) {
  markers_[2] = on;
  // Taking the mark off again doesn't bring back the former status.
  if (on && _Type != Gen::PtDeformation && _Type != Gen::PtExit) status_ = Covered;
}

void VekSurSurResultPoint::AddCopyIndex(int index) {
  // Made with the first index, so that HasCopyIndexes can tell from the pointer alone whether
  // there are any.
  if (!copies_) copies_ = std::make_unique<VekMathSetOfLongs>(3);
  copies_->AddElement(index);
}
