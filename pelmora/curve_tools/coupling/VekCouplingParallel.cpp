/*
 * Decides whether an edge keeps the wanted distance from a guide edge and so can serve as the
 * coupling curve. The setters store the distance law, the support and the guide ends.
 * DecideGoodPOEC then places the missing end points on the edge and may widen the gap, and
 * TestCouplingFromTwoSurfaces samples the stretch between them. Both rely on Measure, which reads
 * the host_ left by AskHost, so a new guide needs a new AskHost first.
 */
#include "pelmora/curve_tools/VekCouplingParallel.h"

#include <algorithm>
#include <cmath>

#include "VekBisect.h"
#include "VekCompositeLaw.h"
#include "VekDebugTrace.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "pelmora/blend/VekDistanceTool.h"
#include "pelmora/blend/VekParallelComputer.h"
#include "pelmora/blend/VekParallelConnectTool.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/mass/VekMassProperties1D.h"

VekCouplingParallel::VekCouplingParallel(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekEdgeCurve* e1, const VekPointOnEdgeCurve* p1, VekEdgeCurve* e2,
                                         const VekPointOnEdgeCurve* p2, VekEdgeCurve* e3, VekPointOnEdgeCurve* p3,
                                         VekPCurve* pc1, VekPointOnEdgeCurve* p4, VekPCurve* pc2, short tag,
                                         uchar endByParameter)
    : VekCouplingRibbon(factory, configuration, e1, p1, e2, p2, e3, p3, pc1, p4, pc2, tag),
      endByParameter_(endByParameter) {}

VekCouplingParallel::~VekCouplingParallel() = default;

void VekCouplingParallel::SetParallelInfo(VekDistanceTool* tool, VekSurface*, VekSurface*, double shellGap, VekCurve*,
                                          int guideOrientation, VekCrvLimits&, VekSurface* support,
                                          int supportOrientation, VekSurLimits& supportLimits,
                                          VekParallelConnectTool* parallelTool, VekEdgeCurve*) {
  tool_ = tool, parallelTool_ = parallelTool, shellGap_ = shellGap;
  surface_ = support, surfaceLimits_ = supportLimits;
  orientations_[0] = guideOrientation, orientations_[1] = supportOrientation;
  // The support and orientations are already stored if this fails, while distance_ and spread_
  // keep their old values.
  if (VekReportIf(!tool || !tool->GetLaw())) return;
  double low, high;
  tool->GetLaw()->GetValueRange(low, high);
  // A law from 4 to 6 gives distance 5 and spread 1. A law from -6 to -4 gives the same, as the
  // sign is dropped.
  distance_ = std::fabs(0.5 * (low + high)), spread_ = 0.5 * (high - low);
}

void VekCouplingParallel::SetInputLimitsInfo(VekPointOnEdgeCurve*& first, VekPointOnEdgeCurve*& second, int orientation,
                                             int kind) {
  // Kind 1 is ignored. The first accepted call fills ends_[0] and the next ends_[1], so the order
  // of calls ties the ends to the two edges.
  if (kind == 1) return;
  orientations_[0] = orientation;
  (ends_[0].start ? ends_[1] : ends_[0]) = {first, second};
}

// --- The guide

static double GetParamOn(const VekPointOnEdgeCurve& point, const VekCurve* curve) {
  VekCrvParam param;
  point.GetParam(curve, param);
  return param.GetParam();
}

// The guide from p1 to the end behind it. At a junction it continues along the other edge.
VekCouplingParallel::Guide VekCouplingParallel::FindGuide() const {
  const double at = GetParamOn(*p1_, e1_);
  if (e1_ == e2_ || !ends_[1].start) {
    const double end = p2_ && p2_->GetEdgeCurve() == e1_ ? GetParamOn(*p2_, e1_) : endParam_;
    return {e1_, at, end};
  }
  const VekMathPoint place = e1_->EvalPoint(e1_->CreateParam(at));
  double ends[2] = {GetParamOn(*ends_[1].start, e2_), GetParamOn(*ends_[1].end, e2_)};
  // The end of the second edge nearer to p1 is taken as the junction, and the guide starts there.
  // If the ends at 0 and 1 lie 8 and 0.1 away, the guide runs from 1 back to 0.
  if (e2_->EvalPoint(e2_->CreateParam(ends[1])).DistanceTo(place) <
      e2_->EvalPoint(e2_->CreateParam(ends[0])).DistanceTo(place))
    std::swap(ends[0], ends[1]);
  return {e2_, ends[0], ends[1]};
}

// The stretch from p1 to p2, which lies on one side of the junction.
void VekCouplingParallel::EndAtSecondPoint(Guide& guide) const {
  const double start = GetParamOn(*p1_, e1_);
  const VekMathPoint junction = e2_->EvalPoint(e2_->CreateParam(guide.start));
  // With p1 at the junction the stretch runs on the second edge up to p2. Otherwise it runs on the
  // first, from p1 to the end that touches the junction; if neither end does, the guide stays as
  // it was.
  if (e1_->EvalPoint(e1_->CreateParam(start)).DistanceTo(junction) <= resolution_)
    guide.end = GetParamOn(*p2_, e2_);
  else
    for (const VekPointOnEdgeCurve* const end : {ends_[0].start, ends_[0].end})
      if (end->GetMathPoint().DistanceTo(junction) <= resolution_) guide = {e1_, start, GetParamOn(*end, e1_)};
}

// A distance tool without a computer means straight distances.
bool VekCouplingParallel::AskHost(const Guide& guide) {
  host_.reset();
  if (tool_->GetType() % 2 != 0) return true;
  VekCrvLimits limits(guide.edge->CreateParam(std::min(guide.start, guide.end)),
                      guide.edge->CreateParam(std::max(guide.start, guide.end)));
  try {
    host_.reset(tool_->GetParallelComputer(guide.edge, limits, orientations_[0], 0, surface_, surfaceLimits_,
                                           orientations_[1], 0, parallelTool_, nullptr, 0));
  } catch (VekGeoOpeInputError::ThrowSmartPtr& error) {
    // A computer that cannot be created is tolerated and leaves straight distances; other errors
    // go on to the caller.
    if (error->GetId() != VekGeoOpeInputError::FailingCreation) throw;
  }
  // Fails only for a computer without an explicit system, which Measure needs.
  return !host_ || host_->GetExplicitSystem();
}

// --- Along the edge

double VekCouplingParallel::GetParam(const VekPointOnEdgeCurve& point) const { return GetParamOn(point, e3_); }

double VekCouplingParallel::GetLength() const {
  VekMassProperties1D edge(configuration_.Get(), e3_);
  return std::fabs(edge.GetLengthFromParams(e3_->CreateParam(GetParam(*p3_)), e3_->CreateParam(GetParam(*p4_))));
}

// Searches by Newton steps from x for the place on the edge that belongs to guide parameter t,
// leaves it in x and returns the error there. With straight distances this is where the edge
// crosses the plane through the guide point, square to the guide. With a computer it is the foot
// of the perpendicular from the parallel's point. The start value matters, as a bent edge may have
// several such places.
double VekCouplingParallel::Measure(const Guide& guide, double t, double& x) const {
  constexpr int kSteps = 30;
  constexpr double kNowhere = 1e30;
  const VekCrvParam at = guide.edge->CreateParam(t);
  VekMathPoint from = guide.edge->EvalPoint(at);
  VekMathVector along = guide.edge->EvalFirstDeriv(at);
  if (host_) {  // the place itself, of which the foot on the edge is wanted
    double uv[2], slopes[2];
    if (!host_->GetExplicitSystem()->EvalExplicitPointAndTangent(t, uv, slopes)) return kNowhere;
    VekSurface* face = surface_;
    if (parallelTool_) parallelTool_->GetEndSurface(&face);
    from = face->EvalPoint(face->CreateParam(uv[0], uv[1]));
  }
  const VekCrvLimits limits = e3_->GetMaxLimits();
  double off = 0;
  for (int step = 0; step < kSteps; ++step) {
    const VekCrvParam on = e3_->CreateParam(x);
    const VekMathVector arm = e3_->EvalPoint(on) - from, way = e3_->EvalFirstDeriv(on);
    if (host_) along = way;
    off = arm * along / along.Norm();
    const double slope = way * along / along.Norm();
    // The clamp keeps x on the edge. If the wanted place lies beyond an end, x stops there and off
    // stays large, so the returned error shows the miss.
    const double next = std::clamp(x - off / slope, limits.GetLowParam(), limits.GetHighParam());
    // The negation makes a NaN step, as from 0 / 0, stop the loop too and leave x unchanged.
    if (!(std::fabs(next - x) > factory_->GetToleranceObject().Epsg())) break;
    x = next;
  }
  const double length = (e3_->EvalPoint(e3_->CreateParam(x)) - from).Norm();
  // Without a computer, length 5.2 against distance 5 and spread 0.1 gives 0.3. The spread is
  // added because the law may differ from its middle value by that much.
  return std::max(std::fabs(off), host_ ? length : std::fabs(length - distance_) + spread_);
}

// Even places of a stretch, and some in each of its arcs, as ratios.
static std::vector<double> SpreadRatios(const VekCurve* curve, double start, double end, int steps) {
  std::vector<double> ratios;
  // Avoids dividing by zero below, and both ends are still visited.
  if (start == end) return {0, 1};
  for (const double t : VekSpreadOverArcs(curve, start, end, steps)) ratios.push_back((t - start) / (end - start));
  return ratios;
}

// Follows the parallel as far as it stays on the edge, between two parameters of the edge.
bool VekCouplingParallel::Follow(const Guide& guide, double low, double high) {
  constexpr int kSamples = 50;
  double x = GetParam(*p3_), good = 0, bad = 0, onEdge = x;
  const auto isOn = [&](double part) {
    // Each search starts from the last accepted place, which helps it stay on the same branch of
    // the edge. A rejected place leaves onEdge alone.
    double there = onEdge;
    if (Measure(guide, std::lerp(guide.start, guide.end, part), there) > shellGap_ || there < low || there > high)
      return false;
    onEdge = there;
    return true;
  };
  // Samples after the first failure are skipped, so a later return to the edge does not count.
  for (const double part : SpreadRatios(guide.edge, guide.start, guide.end, kSamples))
    if (part > 0 && bad == 0) (isOn(part) ? good : bad) = part;
  // If ratio 0.40 holds and 0.42 fails, the end is sought between them, and isOn moves onEdge
  // along with it.
  if (bad != 0) good = VekBisect(good, bad, isOn).inside;
  if (onEdge == x) return false;
  p4_ = factory_->CreatePointOnEdgeCurve(e3_, e3_->CreateParam(onEdge), e3_);
  endParam_ = std::lerp(guide.start, guide.end, good);
  return true;
}

void VekCouplingParallel::PlaceBothEnds() {
  if (!ends_[0].start || !ends_[0].end) return VekOzmnull();
  const Guide guide{e1_, GetParamOn(*ends_[0].start, e1_), GetParamOn(*ends_[0].end, e1_)};
  if (!AskHost(guide)) return VekOzmnull();
  for (const bool isEnd : {false, true}) {
    const double t = isEnd ? guide.end : guide.start;
    const VekCrvLimits limits = e3_->GetMaxLimits();
    // A bent edge may lie across the guide in several places: from its middle the search may get to the far side.
    constexpr int kStarts = 16;
    double x = 0;
    bool isFound = false;
    for (int k = 0; k <= kStarts && !isFound; ++k) {
      // Tries the middle, then the middles of 16 equal parts: ratio 0.5, then 0.03125, 0.09375 and
      // so on up to 0.96875.
      x = std::lerp(limits.GetLowParam(), limits.GetHighParam(), k == 0 ? 0.5 : (k - 0.5) / kStarts);
      isFound = Measure(guide, t, x) <= shellGap_;
    }
    for (const double start : VekSpreadOverArcs(e3_, limits.GetLowParam(), limits.GetHighParam(), kStarts))
      if (!isFound) x = start, isFound = Measure(guide, t, x) <= shellGap_;
    if (!isFound) return;
    (isEnd ? p4_ : p3_) = factory_->CreatePointOnEdgeCurve(e3_, e3_->CreateParam(x), e3_);
    if (isEnd) endParam_ = t;
  }
}

double VekCouplingParallel::MeasureGap(const VekPointOnEdgeCurve& point) const {
  return pc1_->EvalPoint(pc1_->CreateParam(GetParamOn(point, pc1_)))
      .DistanceTo(pc2_->EvalPoint(pc2_->CreateParam(GetParamOn(point, pc2_))));
}

bool VekCouplingParallel::DecideGoodPOEC(VekPointOnEdgeCurve* first, VekPointOnEdgeCurve* second, double& gap,
                                         uchar bothEnds) {
  if (VekReportIf(!factory_ || !tool_ || !e1_ || !e2_ || !e3_ || !p1_ || !pc1_ || !pc2_)) return false;
  if (bothEnds) {
    PlaceBothEnds();
  } else {
    if (VekReportIf(!p3_ || !first || !second || !ends_[0].start || !ends_[0].end)) return false;
    const double onEdge[2] = {GetParam(*first), GetParam(*second)};
    const double low = std::min(onEdge[0], onEdge[1]), high = std::max(onEdge[0], onEdge[1]);
    Guide guide = FindGuide();
    startParam_ = guide.edge->CreateParam(guide.start);
    // On one edge the parallel may go on either way.
    bool isFound = false;
    for (const VekPointOnEdgeCurve* const end : {ends_[0].start, ends_[0].end}) {
      if (guide.edge == e1_) guide.end = GetParamOn(*end, e1_);
      if (isFound || guide.end == guide.start) continue;
      if (VekReportIf(!AskHost(guide))) return false;
      isFound = Follow(guide, low, high);
    }
    if (!isFound) return false;
  }
  if (!p3_ || !p4_) return false;
  gap = 0.5 * (MeasureGap(*p3_) + MeasureGap(*p4_));
  // The allowance can only grow here, so the later test uses at least the gap that the search
  // used.
  shellGap_ = std::max(shellGap_, gap);
  const double length = GetLength();
  const bool isLong = length > resolution_;
  if (isLong)
    VekGetDebugTrace() << "VOP:Length of JE (" << length << ") :: Shell Gap (" << gap << ")\n";
  else
    VekGetDebugTrace() << "VOP:Length of JE (" << length << ") is less than resolution\n";
  return isLong;
}

// --- The test

uchar VekCouplingParallel::TestCouplingFromTwoSurfaces() {
  constexpr int kSamples = 10;
  if (VekReportIf(!factory_ || !tool_ || !e1_ || !e2_ || !e3_ || !p1_ || !p3_ || !p4_ || (!p2_ && !endByParameter_)))
    return uchar(0);
  const double ends[2] = {GetParam(*p3_), GetParam(*p4_)};
  // With resolution 0.001 and gap 0.05, a length of 0.03 is accepted without sampling, since the
  // whole stretch is shorter than the allowed error.
  if (const double length = GetLength(); length >= resolution_ && length < shellGap_) {  // too short to judge
    VekGetDebugTrace() << "VOP: Offset Distance Check is Skipped\n";
    return isEdge_ = 1;
  }
  if (posageMode_) return 0;
  Guide guide = FindGuide();
  if (endByParameter_)
    guide.end = endParam_;
  else if (guide.edge != e1_)
    EndAtSecondPoint(guide);
  if (VekReportIf(!AskHost(guide))) return uchar(0);
  isEdge_ = 1;
  // Sliding s sideways at distance d changes the distance by about s * s / (2 * d). For d = 50 and
  // gap 0.01 that allows s = 1, so the slack is 1.01.
  const double slack = shellGap_ + std::sqrt(2 * distance_ * shellGap_);  // changes the distance by the gap
  std::vector<double> parts = SpreadRatios(guide.edge, guide.start, guide.end, kSamples);
  const std::vector<double> onEdge = SpreadRatios(e3_, ends[0], ends[1], kSamples);
  // The ratios of the edge join those of the guide, so that a short arc of the edge is not stepped
  // over.
  if (onEdge.size() > kSamples + 1) parts.insert(parts.end(), onEdge.begin(), onEdge.end());  // it has several arcs
  for (const double part : parts) {
    if (!isEdge_) break;
    // The parameters of guide and edge need not run at the same speed, but their ends correspond.
    const double near = std::lerp(ends[0], ends[1], part);
    double x = near;
    // Inside the stretch only the measured error counts, as the search may slide along the edge.
    // At ratios 0 and 1 the place found must also lie close to the end point.
    isEdge_ = Measure(guide, std::lerp(guide.start, guide.end, part), x) <= shellGap_ &&
              ((part > 0 && part < 1) ||
               e3_->EvalPoint(e3_->CreateParam(x)).DistanceTo(e3_->EvalPoint(e3_->CreateParam(near))) <= slack);
  }
  const char* const kind = host_ ? "Geodesic" : "Euclidian";
  VekGetDebugTrace() << "VOP:Coupling Curve is " << (isEdge_ ? "valid" : "NOT valid") << " for " << kind
                     << " Distance\n";
  return isEdge_;
}
