/*
 * Projects a curve onto a surface through VekProjectionCrvSurGen, with its own order of results
 * and its own way of reading them. RunOperator sets the cursors back and leaves the search to the
 * base. NextPoint and NextCurve then step through the results, and a step of one kind ends the
 * other kind's turn as the current result. The getters overridden here look at which kind is
 * current, so their answer depends on the cursor that moved last.
 */
#include "pelmora/projection/VekProjectionCrvSurCx2.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>

#include "VekCartesianPoint.h"
#include "VekConic.h"
#include "VekGeoFactory.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "VekProjectionCrvSurResultCurve.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekRaiseInput.h"

VekProjectionCrvSurCx2::VekProjectionCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               VekSurface* surface, const VekSurLimits& onSurface, VekCurve* curve,
                                               const VekCrvLimits& onCurve, const VekMathDirection* direction)
    : VekProjectionCrvSurGen(factory, configuration, surface, onSurface, curve, onCurve, direction) {}

// --- Inputs

void VekProjectionCrvSurCx2::SetSurface(VekSurface* surface) {
  if (!surface) VekRaiseInput(VekGeoOpeInputError::NULLPointer, "ProjectionCrvSur", "SetSurface");
  // A start place holds parameters of both the surface and the curve, so a new one of either voids
  // it: SetStartPoint has to come after both setters.
  start_.reset();
  VekProjectionCrvSurGen::SetSurface(surface);
}

void VekProjectionCrvSurCx2::SetCurve(VekCurve* curve) {
  start_.reset();
  VekProjectionCrvSurGen::SetCurve(curve);
}

void VekProjectionCrvSurCx2::SetStartPoint(const VekSurParam& onSurface, const VekCrvParam& onCurve) {
  CleanResults();
  start_ = {onSurface.GetParamU(), onSurface.GetParamV(), onCurve.GetParam()};
}

// --- The run

int VekProjectionCrvSurCx2::RunOperator() {
  nextPoint_ = nextCurve_ = 0;
  const bool cuspCut = options_.cuspCut;
  // The caller's option is changed for this run only: it counts just where IsUprightOnPlane holds,
  // and there an upright conic turns it on by itself. Both ways out, the exception included, put
  // the caller's value back.
  options_.cuspCut = IsUprightOnPlane() && (cuspCut || IsUprightConic());
  try {
    VekProjectionCrvSurGen::RunOperator();
  } catch (...) {
    options_.cuspCut = cuspCut;
    throw;
  }
  options_.cuspCut = cuspCut;
  return 0;
}

// Compares the normal of the conic, or of the plane that carries a VekPCurve, with that of the
// surface at its low corner. For a surface normal (0, 0, 1), a circle with normal (0, 1, 0) gives
// 0 and passes; one with (0, 0, 1) gives 1 and fails.
bool VekProjectionCrvSurCx2::IsUprightConic() const {
  VekMathVector own, normal;
  if (curve_ && curve_->IsATypeOf(VekConic::kType)) {
    static_cast<const VekConic*>(curve_.Get())->GetNormal(own);
  } else {
    const VekPCurve* const image =
        curve_ && curve_->IsATypeOf(VekPCurve::kType) ? static_cast<VekPCurve*>(curve_.Get()) : nullptr;
    const VekSurface* const support = image ? image->GetSurface()->GetBasicSurface() : nullptr;
    if (!support || !support->IsATypeOf(VekPlane::kType) || !support->EvalNormal(support->GetLimits().GetLow(), own))
      return false;
  }
  return surface_->EvalNormal(onSurface_.GetLow(), normal) &&
         std::fabs(own * normal) < GetModelTolerance().RelativeEpsilon();
}

// Searches the curve's range from its middle, then its ends, and queues what the found images
// leave open. With images over 0 to 4 and 4 to 10, the place 5 takes the second; 0 to 4 stays
// open, and its middle 2 takes the first. Reversed at the end, the list starts with 0 to 4.
void VekProjectionCrvSurCx2::OrderResults() {
  struct Part {
    double low, high;
  };
  const auto getPart = [](const Curve& curve) {
    double ends[2][3];
    curve->GetUVWExtremities(ends[0], ends[1]);
    return Part{ends[0][2], ends[1][2]};
  };
  const double least = GetModelTolerance().Epsg();
  std::vector<Part> open = {{onCurve_.GetLowParam(), onCurve_.GetHighParam()}};
  std::vector<Curve> found;
  for (size_t i = 0; i < open.size() && !curves_.empty(); ++i) {
    // Copied, not referenced: push_back below may move the elements of open.
    const auto [low, high] = open[i];
    // Starts from all feet of the first of these places that has any.
    for (const double w : {0.5 * (low + high), low, high}) {
      // Starts inside out, so that the first image found sets both bounds.
      Part covered = {high, low};
      const auto rest = std::stable_partition(curves_.begin(), curves_.end(), [&](const Curve& curve) {
        const Part part = getPart(curve);
        const bool isThere = w >= part.low - least && w <= part.high + least;
        if (isThere) covered = {std::min(covered.low, part.low), std::max(covered.high, part.high)};
        return isThere;
      });
      if (rest == curves_.begin()) continue;
      std::move(curves_.begin(), rest, std::back_inserter(found));
      curves_.erase(curves_.begin(), rest);
      if (covered.low > low + least) open.push_back({low, covered.low});
      if (covered.high < high - least) open.push_back({covered.high, high});
      break;
    }
  }
  // Images that no place has met go last here, and so come first once reversed.
  std::move(curves_.begin(), curves_.end(), std::back_inserter(found));
  std::reverse(found.begin(), found.end());
  curves_ = std::move(found);
  std::reverse(points_.begin(), points_.end());
}

// --- Results

bool VekProjectionCrvSurCx2::NextPoint() {
  currentCurve_ = -1;
  const bool isThere = nextPoint_ < GetNumberOfPoints();
  currentPoint_ = isThere ? nextPoint_ : -1;
  // Running past the end sets the cursor back: with two points the calls return true, true, false,
  // then true again.
  nextPoint_ = isThere ? nextPoint_ + 1 : 0;
  return isThere;
}

bool VekProjectionCrvSurCx2::NextCurve() {
  currentPoint_ = -1;
  const bool isThere = nextCurve_ < GetNumberOfCurves();
  currentCurve_ = isThere ? nextCurve_ : -1;
  nextCurve_ = isThere ? nextCurve_ + 1 : 0;
  return isThere;
}

void VekProjectionCrvSurCx2::RaiseNoResult(const char*, const char* getter) const {
  const auto is = [&](const char* name) { return std::strcmp(getter, name) == 0; };
  const char* const first = is("GetDistance")         ? "NextSetOfPoints"
                            : is("GetPointOnSurface") ? "PointOnSurface"
                            : is("GetCartesianPoint") ? "CartesianPoint"
                                                      : "Curve";
  VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, first, is("GetPCurve") ? "GetCurve" : getter);
}

VekPointOnSurface* VekProjectionCrvSurCx2::GetPointOnSurface() {
  if (currentCurve_ < 0) return VekProjectionCrvSurGen::GetPointOnSurface();
  // A current curve is represented by its start; the end is fetched but not used.
  VekSurParam start, end;
  GetLimitsOnSurface(start, end);
  return GetFactory()->CreatePointOnSurface(start, surface_);
}

VekCartesianPoint* VekProjectionCrvSurCx2::GetCartesianPoint() {
  if (currentCurve_ < 0) return VekProjectionCrvSurGen::GetCartesianPoint();
  VekMathPoint start, end;
  GetExtremities(start, end);
  return GetFactory()->CreateCartesianPoint(start);
}

VekPCurve* VekProjectionCrvSurCx2::GetPCurve() {
  return currentPoint_ < 0 ? VekProjectionCrvSurGen::GetPCurve() : nullptr;
}

void VekProjectionCrvSurCx2::GetLimitsOnSurface(VekSurParam& start, VekSurParam& end) {
  if (currentPoint_ < 0) return VekProjectionCrvSurGen::GetLimitsOnSurface(start, end);
  const double* const x = points_[static_cast<size_t>(currentPoint_)].x;
  start = end = surface_->CreateParam(x[0], x[1]);
}

void VekProjectionCrvSurCx2::RequireImage(const char* getter) const {
  // With no curve current nothing is checked here, and the base method decides.
  if (currentCurve_ >= 0 && !curves_[static_cast<size_t>(currentCurve_)]->GetPCurve(false))
    VekRaiseInput(VekGeoOpeInputError::NULLPointer, "ProjectionCrvSur", getter);
}

void VekProjectionCrvSurCx2::GetMappingParam(const VekCrvParam& onCurve, VekCrvParam& onProjection) {
  RequireImage("GetMappingParam");
  VekProjectionCrvSurGen::GetMappingParam(onCurve, onProjection);
}

VekMapX* VekProjectionCrvSurCx2::GetMapX() {
  RequireImage("GetMapX");
  return VekProjectionCrvSurGen::GetMapX();
}

void VekProjectionCrvSurCx2::GetStartingPointsIndex(int& begin, int& end) {
  if (currentPoint_ >= 0) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Index", "Unfilled Index");
  // With neither a point nor a curve current, begin and end keep the caller's values.
  if (currentCurve_ >= 0) VekProjectionCrvSurGen::GetStartingPointsIndex(begin, end);
}
