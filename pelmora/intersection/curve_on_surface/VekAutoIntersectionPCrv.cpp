/*
 * Finds where a curve on a surface meets itself, and which parts of it remain once the loops
 * between those values are cut out. RunOperator narrows the limits, describes the curve as plane
 * arcs, stores the pairs of values and derives the remaining parts from them. Pairs and parts are
 * read through separate cursors, each moved by its own Next method. The replay methods record the
 * input and the pairs, but not the remaining parts.
 */
#include "pelmora/intersection/VekAutoIntersectionPCrv.h"

#include <algorithm>

#include "VekExtOzmReplay.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPackedInput.h"
#include "VekReportIf.h"
#include "VekResultCursor.h"
#include "VekSearchedPart.h"
#include "VekSelfCrossings.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekRequireFinite.h"

VEK_CLASS_RECORD(VekAutoIntersectionPCrv, VekGeoOperator)

using ScaleManager = VekGeoQBRScaleManager;

VekAutoIntersectionPCrv::VekAutoIntersectionPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekPCurve* curve, const VekCrvLimits& limits)
    : VekGeoOperator(factory), configuration_(configuration), curve_(curve), limits_(limits) {}

VekAutoIntersectionPCrv::~VekAutoIntersectionPCrv() = default;

const VekString* VekAutoIntersectionPCrv::GetOperatorId() { return VekIdOf<"VekAutoIntersectionPCrv">(); }
VekGeoOpTimer* VekAutoIntersectionPCrv::GetTimer() { return VekTimerOf<"VekAutoIntersectionPCrv">(); }

int VekAutoIntersectionPCrv::RunOperator() {
  pairs_.clear(), rest_.clear();
  // Both cursors go back before the first result, so a Next call must come before each first Get.
  current_ = currentRest_ = -1;
  if (VekReportIf(!VekIsGiven(curve_))) return 1;
  VekRequireFinite(*this, "VekCrvLimits", limits_);
  if (limits_.IsEmpty()) return 0;
  // This replaces the given limits: CutOutLoops starts and ends at the narrowed ones, and
  // WriteInput records them if it is called after a run.
  limits_ = VekGetSearchedPart(*curve_, limits_);
  std::vector<VekPlaneArc> arcs;
  double low, high;
  int first, last;
  limits_.GetLocalExtremities(low, high, first, last);
  for (int arc = first; arc <= last; ++arc) {
    const VekCrvLimits span = curve_->GetArcLimits(arc);
    VekPlaneArc part{{nullptr, nullptr},
                     arc == first ? low : span.GetLow().GetLocalParam(),
                     arc == last ? high : span.GetHigh().GetLocalParam(),
                     0};
    // Limits that begin or end just at a bound between arcs leave an arc without length. Written
    // this way, the test also skips values that are not numbers.
    if (!(part.low < part.high)) continue;
    curve_->GetArcEquationUV(arc, part.xy[0], part.xy[1]);
    // The difference between the curve's parameter and the local value on this arc. If local 0
    // stands for parameter 3, the shift is 3, and local 0.25 belongs to 3.25.
    part.shift = curve_->CreateParam(part.low, arc).GetParam() - part.low;
    arcs.push_back(part);
  }
  for (const auto& [a, b] :
       VekFindSelfCrossings(configuration_.Get(), curve_->GetToleranceObject(), curve_->GetSurface(), arcs, most_))
    pairs_.push_back({a, b});
  CutOutLoops();
  return 0;
}

// Sweeps once along the curve and counts on pairs in rising order of their first values. For
// limits 0 to 10 and loops (2, 5), (4, 6) and (7, 8), it keeps 0 to 2, 6 to 7 and 8 to 10.
void VekAutoIntersectionPCrv::CutOutLoops() {
  double from = limits_.GetLowParam();
  const auto keep = [&](double to) {
    const VekCrvParam low = curve_->CreateParam(from), high = curve_->CreateParam(to);
    const double middle = 0.5 * (from + to), shortest = curve_->GetToleranceObject().Resolution();
    const VekMathPoint at = curve_->EvalPoint(curve_->CreateParam(middle));
    // Measured by way of the middle point, because a remaining part may itself end where it
    // starts, and the distance between its ends would then be zero. Parts no longer than the
    // resolution are left out.
    if (to > from && curve_->EvalPoint(low).DistanceTo(at) + at.DistanceTo(curve_->EvalPoint(high)) > shortest)
      rest_.push_back(VekCrvLimits(low, high));
  };
  for (const Pair& loop : pairs_) {
    if (loop.a >= from) keep(loop.a);
    // A loop inside an earlier one must not move the start back: after (2, 9), the pair (3, 4)
    // leaves it at 9.
    from = std::max(from, loop.b);
  }
  keep(limits_.GetHighParam());
}

// --- Results

int VekAutoIntersectionPCrv::NextSelfIntersection() { return VekGoOn(current_, GetNumberOfSelfIntersection()); }
int VekAutoIntersectionPCrv::NextCuttingLimits() { return VekGoOn(currentRest_, GetNumberOfCuttingLimits()); }

void VekAutoIntersectionPCrv::GetSelfIntersection(double params[2]) const {
  const Pair& pair = VekGetCurrent(pairs_, current_, "NextSelfIntersection", "GetSelfIntersection");
  params[0] = pair.a, params[1] = pair.b;
}

void VekAutoIntersectionPCrv::GetCuttingLimits(VekCrvLimits& limits) const {
  limits = VekGetCurrent(rest_, currentRest_, "NextCuttingLimits", "GetCuttingLimits");
}

VekAutoIntersectionPCrv* VekCreateAutoIntersectionPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       const VekPCurve* curve, const VekCrvLimits& limits) {
  if (VekReportMissing(factory, curve)) return nullptr;
  return new VekAutoIntersectionPCrv(factory, configuration, curve, limits);
}

// --- Record, replay and dumps

void VekAutoIntersectionPCrv::WriteInput(VekOzmStream& stream) {
  // VekLoadVekAutoIntersectionPCrv reads the same order back: geometry, greatest number of
  // solutions, configuration. A change here needs the same change there.
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.AddCurve(curve_, limits_);
  pack.Stream(stream);
  stream.WriteLong(most_);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekAutoIntersectionPCrv(VekOzmStream& stream, short, short) {
  VekPackedInput input(stream, nullptr);
  VekCrvLimits limits;
  const VekCurve* const curve = input.pack.GetNumberOfCurves() == 1 ? input.pack.GetCurve(limits) : nullptr;
  // The type must be checked before the static_cast below, which does not check it itself.
  if (VekReportIf(!curve || !curve->IsATypeOf(VekPCurve::kType))) return nullptr;
  const int most = stream.Read<int>();
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  auto op = std::make_unique<VekAutoIntersectionPCrv>(input.factory, configuration,
                                                      static_cast<const VekPCurve*>(curve), limits);
  op->SetMaximumNumSolutions(most);
  return input.HandOver(std::move(op));
}
// Constructed when the program or library is loaded, which ties the loader to the name that
// GetOperatorId also gives.
static const VekReplayLoader loader("VekAutoIntersectionPCrv", &VekLoadVekAutoIntersectionPCrv, 1);

void VekAutoIntersectionPCrv::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetNumberOfSelfIntersection());
  for (const Pair& pair : pairs_) stream.WriteDouble(pair.a), stream.WriteDouble(pair.b);
}

void VekAutoIntersectionPCrv::DumpOutput(VekOzmOutput& out) {
  out << "Number of self intersections : " << GetNumberOfSelfIntersection() << "\n";
  for (const Pair& pair : pairs_) out << pair.a << " ; " << pair.b << "\n";
}

// Prints a recorded output without running the operator. It must follow the layout of WriteOutput:
// the count, then two values for each pair.
void VekAutoIntersectionPCrv::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const int count = stream.Read<int>();
  out << "Number of self intersections : " << count << "\n";
  for (int i = 0; i < count; ++i) {
    double a, b;
    stream.ReadDouble(a), stream.ReadDouble(b);
    out << a << " ; " << b << "\n";
  }
}

uchar VekAutoIntersectionPCrv::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  ScaleManager* scale = ScaleManager::GetScaleManager(this);
  const int count = stream.Read<int>();
  bool agrees = count == GetNumberOfSelfIntersection();
  // Different counts never enter the loop, which keeps the index within pairs_. Pairs are compared
  // in their stored order, by the points they lead to: values may differ as long as their points
  // lie within the resolution.
  for (int i = 0; i < count && agrees; ++i)
    for (const double own : {pairs_[static_cast<size_t>(i)].a, pairs_[static_cast<size_t>(i)].b}) {
      const double recorded = ScaleManager::ReadDouble(scale, stream, 1);
      agrees =
          agrees &&
          curve_->EvalPoint(curve_->CreateParam(recorded)).DistanceTo(curve_->EvalPoint(curve_->CreateParam(own))) <=
              curve_->GetToleranceObject().Resolution();
    }
  if (!agrees) out << "The self intersections are different.\n";
  return agrees;
}
