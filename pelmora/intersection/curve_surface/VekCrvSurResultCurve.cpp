/*
 * Holds one piece of an intersection, either as a row of points (w, u, v) or as a curve on the
 * surface, and answers for its ends alike in both forms. Points take precedence where both exist.
 * A stored curve belongs to this object, which removes it from its factory on destruction unless
 * it was handed out before.
 */
#include "pelmora/intersection/VekCrvSurResultCurve.h"

#include <utility>

#include "VekGeoFactory.h"
#include "VekPCurve.h"
#include "VekSurParam.h"

VekCrvSurResultCurve::VekCrvSurResultCurve(std::unique_ptr<VekMathSetOfPointsNDTwoTangents> points, bool isLinear)
    : points_(std::move(points)), isLinear_(isLinear) {}

VekCrvSurResultCurve::VekCrvSurResultCurve(VekPCurve* transferred) : isTransferred_(true) { StorePCurve(transferred); }

VekCrvSurResultCurve::VekCrvSurResultCurve(VekCrvSurResultCurve&& other) noexcept { *this = std::move(other); }

// By swapping, the other object receives what this one held and releases it in its own destructor,
// so no curve is removed twice.
VekCrvSurResultCurve& VekCrvSurResultCurve::operator=(VekCrvSurResultCurve&& other) noexcept {
  std::swap(IsFromAdmissibleInit, other.IsFromAdmissibleInit);
  std::swap(points_, other.points_);
  std::swap(pcurve_, other.pcurve_);
  std::swap(factory_, other.factory_);
  std::swap(ownsPCurve_, other.ownsPCurve_);
  std::swap(isLinear_, other.isLinear_);
  std::swap(isTransferred_, other.isTransferred_);
  return *this;
}

VekCrvSurResultCurve::~VekCrvSurResultCurve() {
  if (pcurve_ && ownsPCurve_ && factory_) factory_->Remove(pcurve_);
}

VekPCurve* VekCrvSurResultCurve::HandOutPCurve() {
  // The pointer stays, so the ends can still be asked for, but only while the new owner keeps the
  // curve.
  ownsPCurve_ = false;
  return pcurve_;
}

void VekCrvSurResultCurve::StorePCurve(VekPCurve* pcurve) {
  pcurve_ = pcurve, ownsPCurve_ = true;
  factory_ = pcurve ? pcurve->GetFactory() : nullptr;
}

void VekCrvSurResultCurve::GetEnd(int end, double wuv[3]) const {
  // Any end other than 0 means the last one. Without points, pcurve_ must be set.
  if (points_) return points_->GetPoint(end == 0 ? 0 : points_->GetNumberOfPoints() - 1, wuv);
  const VekCrvLimits limits = pcurve_->GetLimits();
  const VekCrvParam& param = end == 0 ? limits.GetLow() : limits.GetHigh();
  const VekSurParam place = pcurve_->GetSurParam(param);
  wuv[0] = param.GetParam(), wuv[1] = place.GetParamU(), wuv[2] = place.GetParamV();
}

double VekCrvSurResultCurve::GetFirstParam() const {
  // The first coordinate of a point is w.
  return points_ ? (*points_)[0][0] : pcurve_->GetLimits().GetLowParam();
}

double VekCrvSurResultCurve::GetLastParam() const {
  return points_ ? (*points_)[points_->GetNumberOfPoints() - 1][0] : pcurve_->GetLimits().GetHighParam();
}
