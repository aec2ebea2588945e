/*
 * Finds where one surface meets itself by running a VekSelfIntersection, and serves the results
 * through three cursors for points, curves and confusion regions. RunOperator keeps the finished
 * search in answer_, and the getters read from its state. Setting a surface drops the answer and
 * takes over the surface's own limits, so SetSurLimits belongs after it and before the run. The
 * cursors start at -1, so a caller moves one with its Next method before using the getters that
 * depend on it.
 */
#include "pelmora/intersection/VekIntersectionAutoSurImp.h"

#include <algorithm>

#include "VekCanonicalSurface.h"
#include "VekFactoryTools.h"
#include "VekOzmVersionLevels.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekResultCursor.h"
#include "VekSelfIntersection.h"
#include "VekSurSurState.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRequireFinite.h"

VekIntersectionAutoSurImp::VekIntersectionAutoSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     VekSurface* surface)
    : VekIntersectionAutoSur(factory), configuration_(configuration) {
  // Forced, so that the comparison with the former surface can't skip the set-up, not even for a
  // null argument.
  SetSurface(surface, 1);
}

VekIntersectionAutoSurImp::~VekIntersectionAutoSurImp() {
  // The search was built from the surface, so it is destroyed before surface_ is cleared.
  answer_.reset();
  surface_ = nullptr;
  // ReadInput may have attached a scale manager to this operator; it must not outlive the
  // operator.
  VekGeoQBRScaleManager::DeleteScaleManager(this);
}

void VekIntersectionAutoSurImp::SetSurface(VekSurface* surface, uchar force) {
  // The same surface again, without force, keeps both the answer and the limits set since.
  if (surface == surface_ && !force) return;
  ResetData();
  surface_ = VekReportMissing(surface) ? nullptr : surface;
  if (surface_) limits_ = surface_->GetLimits();
}

void VekIntersectionAutoSurImp::SetSurLimits(const VekSurLimits& limits) {
  // Limits may refer to the parameters of the surface or of its basic surface; others would be
  // numbers without meaning here. They take effect at the next run.
  if (!surface_ || (limits.GetReference() != surface_->GetParamReference() &&
                    limits.GetReference() != surface_->GetBasicSurface()->GetParamReference()))
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekIntersectionAutoSurImp",
                  "SetSurLimits: incorrect surface limits");
  limits_ = limits;
}

VekSoftwareConfiguration* VekIntersectionAutoSurImp::GetSoftwareConfiguration() const {
  // Below this level the caller gets null, even though the operator has a configuration.
  const int level = GetOzmLevel(configuration_.Get(), "VekIntersectionAutoSurImp::GetSoftwareConfiguration");
  return level >= VekOzmVersionLevel_GeometryOperator_GetSoftwareConfig ? configuration_.Get() : nullptr;
}

void VekIntersectionAutoSurImp::ResetData() {
  answer_.reset();
  // -1 lies before the first result, so a getter called before its Next method fails the index
  // check.
  point_ = curve_ = region_ = -1;
}

int VekIntersectionAutoSurImp::RunOperator() {
  ResetData();
  // Returns 1 for missing input. All other ways out return 0, also where nothing was searched.
  if (VekReportIf(!VekIsGiven(surface_) || !GetFactory())) return 1;
  VekRequireFinite(*this, "VekSurLimits", limits_);
  const VekSurface* const basic = surface_->GetBasicSurface();
  // Empty limits, planes and canonical surfaces need no search. answer_ stays empty, which the
  // counts report as 0.
  if (limits_.IsEmpty() || basic->IsATypeOf(VekPlane::kType) || basic->IsATypeOf(VekCanonicalSurface::kType)) return 0;
  auto search = std::make_unique<VekSelfIntersection>(GetFactory(), configuration_.Get(), surface_);
  // Both sides are the same surface, so both get the same limits.
  search->SetLimits(&limits_, &limits_);
  search->Run();
  // Taken over only after Run has come back: if it throws, answer_ stays empty and no
  // half-finished state can be read.
  answer_ = std::move(search);
  return 0;
}

// --- Results

namespace {

// Accepts 0 to count - 1. Without an answer the callers pass a count of 0, so no cursor gets
// through, and the getters may use answer_ after their check.
void Check(int cursor, int count, const char* method) {
  if (cursor < 0 || cursor >= count) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, method);
}

}  // namespace

void VekIntersectionAutoSurImp::CheckPointIndex() const {
  Check(point_, answer_ ? answer_->GetNumberOfPoints() : 0, "CheckPointIndex");
}
void VekIntersectionAutoSurImp::CheckCurveIndex() const {
  Check(curve_, answer_ ? answer_->GetNumberOfCurves() : 0, "CheckCurveIndex");
}
void VekIntersectionAutoSurImp::CheckSurfaceIndex() const {
  Check(region_, answer_ ? answer_->GetNumberOfSurfaces() : 0, "CheckSurfaceIndex");
}

int VekIntersectionAutoSurImp::GetNumberOfPoints() { return answer_ ? answer_->GetNumberOfPoints() : 0; }
int VekIntersectionAutoSurImp::GetNumberOfCurves() { return answer_ ? answer_->GetNumberOfCurves() : 0; }
int VekIntersectionAutoSurImp::GetNumberOfSurfaces() { return answer_ ? answer_->GetNumberOfSurfaces() : 0; }

uchar VekIntersectionAutoSurImp::NextPoint() { return VekGoOn(point_, GetNumberOfPoints()); }
uchar VekIntersectionAutoSurImp::NextCurve() { return VekGoOn(curve_, GetNumberOfCurves()); }
uchar VekIntersectionAutoSurImp::NextSurface() { return VekGoOn(region_, GetNumberOfSurfaces()); }

VekPointOnSurface* VekIntersectionAutoSurImp::GetPointOnSurface(int side) {
  CheckPointIndex();
  // Sides count from 0 here, and another side gives null rather than an error; a bad cursor has
  // been reported before.
  if (side < 0 || side > 1) return nullptr;
  return answer_->GetState().points[static_cast<size_t>(point_)]->GetPointOnSurface(side);
}

void VekIntersectionAutoSurImp::GetSurParam(VekSurParam& first, VekSurParam& second) {
  CheckPointIndex();
  const VekSurSurResultPoint& point = *answer_->GetState().points[static_cast<size_t>(point_)];
  first = point.GetParam(0), second = point.GetParam(1);
}

VekCartesianPoint* VekIntersectionAutoSurImp::GetCartesianPoint() {
  CheckPointIndex();
  return answer_->GetState().points[static_cast<size_t>(point_)]->GetFactoryCartesianPoint();
}

VekEdgeCurve* VekIntersectionAutoSurImp::GetEdgeCurve() {
  CheckCurveIndex();
  return answer_->GetState().curves[static_cast<size_t>(curve_)]->GetEdgeCurve(1);
}

VekIntersectionSign VekIntersectionAutoSurImp::GetSignatureOn(short side) {
  CheckCurveIndex();
  // Sides count from 1 for the caller and from 0 in the curve: side 1 asks for 0, side 2 for 1.
  return answer_->GetState().curves[static_cast<size_t>(curve_)]->GetSignatureOn(side - 1);
}

VekIntersectionCrossing VekIntersectionAutoSurImp::GetCrossingOn(short) {
  CheckCurveIndex();
  return VekIntersectionCrossingUnset;
}

void VekIntersectionAutoSurImp::GetStartingPointsIndex(int&, int&) { CheckCurveIndex(); }

VekListPtrVekEdgeCurve VekIntersectionAutoSurImp::GetSurfaceBoundaries(short*& senses, short& onFirst, short& onSecond,
                                                                       int*& starts, int*& ends) {
  CheckSurfaceIndex();
  VekSurSurResultLoop& region = *answer_->GetState().regions[static_cast<size_t>(region_)];
  const size_t n = static_cast<size_t>(region.GetNumberOfEdges());
  VekListPtrVekEdgeCurve edges;
  short* ownSenses;
  int *ownStarts, *ownEnds;  // they stay the region's
  region.GetBoundaryEdgeCurvesAndIndexes(edges, &ownSenses, &onFirst, &onSecond, ownStarts, ownEnds);
  // Fresh arrays with one entry per edge, which the caller has to free with delete[]. Handing out
  // the region's own arrays would let the caller destroy them.
  senses = new short[n], starts = new int[n], ends = new int[n];
  std::copy_n(ownSenses, n, senses), std::copy_n(ownStarts, n, starts), std::copy_n(ownEnds, n, ends);
  return edges;
}
