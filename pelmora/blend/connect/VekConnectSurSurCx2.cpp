/*
 * Drives the blend of two surfaces: it gathers what the caller sets, such as spine limits, smooth
 * boundaries and a common edge, and hands it to the computer through CompleteInput. A run first
 * notes how large the supports are, then looks for their meant shapes and may extend them before
 * the base class creates the computer. ReportInit is a separate way in, which moves a start onto a
 * curve and keeps it for the next run.
 */
#include "VekConnectSurSurCx2.h"

#include <algorithm>

#include "VekBlendKind.h"
#include "VekBlendLayout.h"
#include "VekConnectComputer.h"
#include "VekConnectReportInit.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekG1DeformationFlags.h"
#include "VekIdOf.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekRestore.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekTopologyCallBacks.h"
#include "pelmora/blend/VekConnectSmoothBoundaryData.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/framework/VekRaiseInput.h"

VekConnectSurSurCx2::VekConnectSurSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekSurface* surface1, int side1, VekSurface* surface2, int side2,
                                         VekIPGMConnectTool* tool)
    : VekConnectCx2(factory, configuration, tool, VekBlendSupports::SurfaceSurface) {
  supports_[0].SetSurface(surface1, side1);
  supports_[1].SetSurface(surface2, side2);
  LockSupports();
  // A support without a surface is passed over, as there are no limits to note.
  for (int i = 0; i < 2; ++i)
    if (supports_[i].surface) given_[i] = supports_[i].surface->GetLimits();
}

VekConnectSurSurCx2::~VekConnectSurSurCx2() { ForgetResults(); }

// Compares with the limits noted before the run: a surface that went from 0 to 10 and now reaches
// 12 is no longer contained. Differences within the tolerance do not count.
bool VekConnectSurSurCx2::IsExtrapolated(int support) const {
  return !given_[support].IsContaining(supports_[support].surface->GetLimits(), GetModelTolerance().Epsg());
}

bool VekConnectSurSurCx2::SetSpineLimits(const VekCrvParam& param, int side) {
  // Side 1 fills the first place, any other value the second.
  spineEnds_[side != 1] = param.GetParam();
  return true;
}

const VekString* VekConnectSurSurCx2::GetOperatorId() { return VekIdOf<"VekConnectSurSur">(); }

void VekConnectSurSurCx2::AddSmoothBoundary(int support, VekPCurve* boundary, const VekCrvLimits* limits, short side,
                                            VekPCurve* neighbour, const VekCrvLimits* neighbourLimits) {
  if (VekReportMissing(boundary)) return;
  // Missing limits become empty ones, which the boundary later takes as its whole curve.
  AddSmoothBoundary(new VekConnectSmoothBoundaryData(support, boundary, limits ? *limits : VekCrvLimits(), side,
                                                     neighbour, neighbourLimits ? *neighbourLimits : VekCrvLimits(),
                                                     VekSurLimits()));
}

// Takes ownership of the boundary and keeps it as long as the driver lives.
void VekConnectSurSurCx2::AddSmoothBoundary(VekConnectSmoothBoundaryData* owned) {
  if (owned)
    boundaries_.emplace_back(owned);
  else
    VekOzmnull();
}

void VekConnectSurSurCx2::AddSmoothLimitingPoint(int support, VekPointOnEdgeCurve* point, short side) {
  if (!VekReportMissing(point)) limitingPoints_.push_back({support, point, side});
}

short VekConnectSurSurCx2::SetCommonCurve(VekCurve* curve, const VekCrvParam* middle, const short* sides) {
  // A null curve removes an edge that was set before; a curve that is no edge curve is an error of
  // the input.
  commonEdge_ = dynamic_cast<const VekEdgeCurve*>(curve);
  if (curve && !commonEdge_)
    VekRaiseInput(VekGeoOpeInputError::InvalidObject, "VekEdgeCurve", "SetCommonCurve", "VekConnectSurSur");
  for (int i = 0; i < 2; ++i) sides_[i] = sides ? sides[i] : short{0};
  if (!commonEdge_) return sides_[1];
  // The middle is set first and then replaced if the caller names a place.
  onCommonEdge_.SetParam(0.5, commonEdge_->GetLimits());
  if (middle) onCommonEdge_ = *middle;
  return sides_[1];
}

// The options of a caller may also extend the supports. The record begins after that.
int VekConnectSurSurCx2::RunOperator() {
  // Only the first run takes the limits. By a second one the surfaces may have grown already, and
  // IsExtrapolated would no longer notice it.
  for (int i = 0; i < 2 && !hasRun_; ++i) given_[i] = supports_[i].surface->GetLimits();
  return VekConnectCx2::RunOperator();
}

VekConnectComputer* VekConnectSurSurCx2::CreateComputer() {
  VekConnectSupport::FindMeantShapes(supports_);
  // The supports have to grow before the computer is made, so that it starts from their new
  // limits. Without a pointing point this does nothing.
  if (IsGeneric()) ExtrapolateSupportsAtPointingPoint();
  return VekConnectCx2::CreateComputer();
}

int VekConnectSurSurCx2::BuildPieces() {
  // The edge is built at first need and shared by the tracks; the guard puts the member back on
  // every way out, so that a later run does not meet an edge made for this one.
  const VekRestore release(edge_);
  return VekConnectCx2::BuildPieces();
}

// Returns false when both supports are overlapping parts of one surface and there is neither a
// start nor a common edge to tell where the blend lies.
bool VekConnectSurSurCx2::CompleteInput(VekBlendInput& input) const {
  if (!boundaries_.empty()) input.boundaries = &boundaries_;
  input.commonEdge = commonEdge_, input.onCommonEdge = onCommonEdge_, input.relaxDomain = relaxDomain_;
  if (supports_[2].hasLimits)
    input.spineLimits = supports_[2].crvLimits;
  else if (spineEnds_[0] && spineEnds_[1])
    input.spineLimits =
        VekCrvLimits(std::min(*spineEnds_[0], *spineEnds_[1]), std::max(*spineEnds_[0], *spineEnds_[1]), nullptr);
  if (supports_[3].hasLimits) input.secondSpineLimits = supports_[3].crvLimits;
  input.onlyCommonEdge = !inits_ && supports_[0].Overlaps(supports_[1]);  // such parts have no edge between them
  return !input.onlyCommonEdge || commonEdge_;
}

bool VekConnectSurSurCx2::ReportInit(VekGeometry* on, int support, double* point, double& param, uchar& unmoved,
                                     const VekCrvLimits* limits) {
  auto* const curve = dynamic_cast<VekCurve*>(on);
  // Something other than a curve is accepted only where the index lies beyond the supports.
  if (VekReportIf((!curve && support < GetNumberOfSupports()) || !point)) return false;
  // Results of a run still use theirs.
  if (!supports_[0].meant && !supports_[1].meant) VekConnectSupport::FindMeantShapes(supports_);
  const std::unique_ptr<VekConnectComputer> computer = MakeComputer();
  if (!computer) return false;
  const int unknowns = computer->GetLayout().unknowns;
  VekBlendInput blend{};
  // Only the spine limits are used from this input, so the result of the call does not matter
  // here.
  CompleteInput(blend);
  // The search works on a copy of the start; the caller's values are written only after it has
  // succeeded.
  VekConnectReportInit report(MakeInput(), computer.get(),
                              {curve, support, std::vector<double>(point, point + unknowns), param, false,
                               limits  ? *limits
                               : curve ? curve->GetLimits()
                                       : VekCrvLimits()},
                              {}, blend.spineLimits);
  report.Run();
  if (report.HasFailed()) return false;
  const VekConnectReportInitPoint& found = report.GetPoint();
  // On the curve the contact of a constant fillet must meet that of the next one, so its place is the one that the
  // caller gives.
  const bool keepsOwn = deformTracks_ && kind_.toolType == VekConstantFilletToolType &&
                        VekG1DeformationFlags::IsActive(VekG1DeformationFlags::ReturnDeformedInit);
  // The unknowns lie in pairs, one for each support: with support 1, k = 2 and 3 give k / 2 = 1
  // and keep the caller's values.
  for (int k = 0; k < unknowns; ++k)
    if (!keepsOwn || k / 2 != support) point[k] = found.point[size_t(k)];
  param = found.param, unmoved = found.isUnmoved;
  // The next run begins at the place that was found, even where the caller's own contact was kept
  // above.
  VekMathSetOfPointsND start(unknowns);
  start.AddPoint(found.point.data());
  SetStartingPoints(&start, VekIntersectionSignUnknown, false);
  return true;
}
