/*
 * Extends an edge curve in place until its P-curve reaches a target point on the surface or leaves
 * a box in the surface's parameters. RunOperator first tests whether the curve already gets there,
 * then alternates between an estimate of the missing length, a run of VekExtrapolCurve on the edge
 * and a new test. The outcome is kept in diagnostic_ and result_, the latter a parameter on the
 * P-curve. The tests look at the stretch between start_ and the moving end. The rest dumps,
 * records, replays and validates such a run, and its writers and readers must keep the same order
 * of fields.
 */
#include "pelmora/extension/VekExtrapolEdgeCrv.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekBisect.h"
#include "VekEdgeCurve.h"
#include "VekError.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMathVector2D.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCircle.h"
#include "VekPSpline.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReadAs.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/extension/VekExtrapolCurve.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasForcedMode = 2, kNewest = 2 };

}  // namespace

VekExtrapolEdgeCrv::VekExtrapolEdgeCrv(VekGeoFactory* factory, VekEdgeCurve* edge, VekPCurve* curve,
                                       const VekPointOnEdgeCurve* start, short direction, VekSurface* surface1,
                                       VekSurface*, const VekSurLimits& box, VekSoftwareConfiguration* configuration)
    : VekGeoOperator(factory),
      configuration_(configuration),
      edge_(edge),
      curve_(curve),
      surface_(surface1),
      direction_(direction),
      box_(box) {
  // The start is kept as a parameter of the P-curve, where HasReachedTarget compares it with the
  // end. A missing start is reported and start_ keeps its default value.
  if (!VekReportMissing(start)) start->GetParam(curve, start_);
}

VekExtrapolEdgeCrv::VekExtrapolEdgeCrv(VekGeoFactory* factory, VekEdgeCurve* edge, VekPCurve* curve,
                                       const VekPointOnEdgeCurve* start, short direction, VekSurface* surface1,
                                       VekSurface* surface2, const VekSurParam& target1, const VekSurParam&,
                                       const VekSurLimits& box, VekSoftwareConfiguration* configuration)
    : VekExtrapolEdgeCrv(factory, edge, curve, start, direction, surface1, surface2, box, configuration) {
  // From here on the tests look for the target point and no longer for the border of the box. The
  // second surface and the second target are unnamed parameters and have no effect.
  hasTarget_ = true;
  target_ = target1;
}

const VekString* VekExtrapolEdgeCrv::GetOperatorId() { return VekIdOf<"VekExtrapolEdgeCrv">(); }
VekGeoOpTimer* VekExtrapolEdgeCrv::GetTimer() { return VekTimerOf<"VekExtrapolEdgeCrv">(); }

// The end that grows is the high limit for a positive direction and the low limit otherwise, zero
// included. The limit is a parameter of the edge and is translated to the P-curve. Each
// extrapolation moves it, so it must be computed afresh afterwards.
void VekExtrapolEdgeCrv::ComputeEndParam(VekCrvParam& param) const {
  const VekCrvLimits limits = edge_->GetMaxLimits();
  edge_->GetEquivalentParam(direction_ > 0 ? limits.GetHigh() : limits.GetLow(), edge_, curve_, param);
}

// The return value is 0 on every path; the outcome is in diagnostic_, which stays NoSolution
// unless a later step changes it.
int VekExtrapolEdgeCrv::RunOperator() {
  diagnostic_ = NoSolution;
  if (VekReportMissing(GetFactory(), edge_, curve_, surface_)) return 0;
  // A curve that is already long enough is left as it is, and result_ is set by the test.
  if (HasReachedTarget()) {
    diagnostic_ = SolutionOK;
    return 0;
  }
  // All member curves are checked before the first extrapolation, so a refusal leaves the edge
  // unchanged. A P-circle needs growsCircles_, and with needsIntersection_ every member must be a
  // P-spline.
  for (const VekCurve* member = edge_->GetNextCurve(nullptr); member; member = edge_->GetNextCurve(member))
    if ((member->IsATypeOf(VekPCircle::kType) && !growsCircles_) ||
        (needsIntersection_ && !member->IsATypeOf(VekPSpline::kType)))
      return 0;

  // Kept to tell after the loop whether the P-curve has grown at all.
  VekCrvParam before;
  ComputeEndParam(before);
  const double epsg = GetModelTolerance().Epsg();
  constexpr int kTries = 4;  // the way to go is guessed from the tangent at the end
  for (int i = 0; i < kTries; ++i) {
    const VekCrvLimits former = edge_->GetMaxLimits();
    try {
      // Asks for a fifth more than the straight estimate, because the curve may bend away from its
      // tangent: 10 missing gives a request for 12. If that falls short, the next try measures
      // again from the new end.
      VekExtrapolCurve(GetFactory(), edge_, direction_ > 0 ? former.GetHigh() : former.GetLow(),
                       1.2 * MeasureMissingLength(), direction_, configuration_.Get())
          .Run();
    } catch (VekError::ThrowSmartPtr& error) {
      // Errors that must end the run go on to the caller. Others just end the tries, so that what
      // earlier tries have gained still counts below.
      if (VekEndsTheRun(error.Get())) throw;
      break;
    }
    const VekCrvLimits now = edge_->GetMaxLimits();
    // Neither limit has moved by more than the tolerance, so another try would start from the same
    // place.
    if (std::max(std::fabs(now.GetLowParam() - former.GetLowParam()),
                 std::fabs(now.GetHighParam() - former.GetHighParam())) <= epsg)
      break;
    if (HasReachedTarget()) {
      diagnostic_ = SolutionOK;
      return 0;
    }
  }
  VekCrvParam end;
  ComputeEndParam(end);
  // Without a target, a curve that grew but stayed in the box is still a usable outcome, with its
  // new end as the result. With a target there is no such partial outcome and the diagnostic stays
  // NoSolution.
  if (!hasTarget_ && std::fabs(end.GetParam() - before.GetParam()) > epsg) {
    diagnostic_ = HasExtrapolatedButNotOverpassedBox;
    result_ = end;
  }
  return 0;
}

bool VekExtrapolEdgeCrv::HasReachedTarget() {
  VekCrvParam end;
  ComputeEndParam(end);
  // The end may lie below the start, as when the low limit grows, so the two are sorted for the
  // stretch. HasLeftBox gets them unsorted, since it must walk from the start.
  const double from = std::min(start_.GetParam(), end.GetParam()), to = std::max(start_.GetParam(), end.GetParam());
  // A stretch of no length can neither hold the target nor cross the border.
  if (to - from <= GetModelTolerance().Epsg()) return false;
  if (!hasTarget_) return HasLeftBox(start_.GetParam(), end.GetParam());
  // The target counts as reached only if its point in space is found on the curve between start
  // and end; the place found goes to result_.
  const VekCrvLimits stretch(curve_->CreateParam(from), curve_->CreateParam(to));
  return curve_->InvertPoint(surface_->EvalPoint(target_), stretch, result_) != 0;
}

// The first place, seen from the start, at which the curve crosses the border.
bool VekExtrapolEdgeCrv::HasLeftBox(double from, double to) {
  const auto isInside = [&](double t) {
    const VekSurParam place = curve_->GetSurParam(curve_->CreateParam(t));
    return box_.IsContaining(place) != 0;
  };
  // The samples grow with the number of arcs: 2 arcs give 128. From 0 to 2 they are 1/64 apart, so
  // a change first seen at sample 33 lies between 0.5 and 0.515625, and the bisection searches
  // there.
  const int n = 64 * std::max(curve_->GetNumberOfArcs(), 1);
  const bool startsInside = isInside(from);
  double before = from;
  for (int i = 1; i <= n; ++i) {
    const double t = from + (to - from) * i / n;
    // A change of side is what counts, so a curve that starts outside is caught where it enters
    // the box.
    if (isInside(t) == startsInside) {
      before = t;
      continue;
    }
    result_ =
        curve_->CreateParam(VekBisect(before, t, [&](double at) { return isInside(at) == startsInside; }).outside);
    return true;
  }
  // Or it ends there, with the surface.
  const auto isOnBorder = [&](double t) {
    // The least of the four distances to the sides decides. In a box U[0, 10] V[0, 5] the place
    // (9.999, 2) has the distances 9.999, 0.001, 2 and 3, so it is on the border if 0.001 is
    // within twice the tolerance. A place beyond a side gives a negative distance and counts too.
    const VekSurParam place = curve_->GetSurParam(curve_->CreateParam(t));
    double low[2], high[2];
    box_.GetExtremities(low[0], low[1], high[0], high[1]);
    const double at[] = {place.GetParamU(), place.GetParamV()}, epsg = 2 * GetModelTolerance().Epsg();
    return std::min({at[0] - low[0], high[0] - at[0], at[1] - low[1], high[1] - at[1]}) <= epsg;
  };
  // No sample changed sides. The end then counts as an exit only if the curve came from inside; a
  // start already on the border does not, or a curve that runs along it would pass.
  if (!startsInside || isOnBorder(from) || !isOnBorder(to)) return false;
  result_ = curve_->CreateParam(to);
  return true;
}

// The length from the end straight on to the target, or to the border of the box.
double VekExtrapolEdgeCrv::MeasureMissingLength() const {
  const double resolution = GetModelTolerance().Resolution();
  VekCrvParam end;
  ComputeEndParam(end);
  // The resolution is the least length asked for, even when the end is all but on the target.
  if (hasTarget_) return std::max(resolution, surface_->EvalPoint(target_).DistanceTo(curve_->EvalPoint(end)));
  VekSurParam place;
  VekMathVector2D along;
  curve_->EvalUV(end, VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &along);
  // The derivative points towards growing parameters of the P-curve. It is turned round when the
  // direction of growth and the orientation of the P-curve in the edge disagree, so that it leads
  // out of the end.
  if ((direction_ > 0) == (edge_->GetOrientation(curve_) < 0)) along = along * -1.0;  // outwards
  // The way is a factor on the derivative, and the nearest border ahead decides it. In a box U[0,
  // 10] V[0, 5], from (8, 2) along (2, -1), U allows (10 - 8) / 2 = 1 and V allows (0 - 2) / -1 =
  // 2, so it is 1. A component that is almost zero is left out, as it would divide by nearly
  // nothing.
  double low[2], high[2], way = GetModelTolerance().ModelSize();
  box_.GetExtremities(low[0], low[1], high[0], high[1]);
  const double at[] = {place.GetParamU(), place.GetParamV()};
  for (int k = 0; k < 2; ++k)
    if (std::fabs(along[k]) > 1e-12) way = std::min(way, ((along[k] > 0 ? high[k] : low[k]) - at[k]) / along[k]);
  VekMathVector Su, Sv;
  surface_->EvalFirstDeriv(place, Su, Sv);
  // The surface derivatives turn the step in U and V into a length in space. If the end is already
  // past the border ahead, the way is negative and the resolution is taken instead.
  return std::max(resolution, (Su * along[0] + Sv * along[1]).Norm() * way);
}

void VekExtrapolEdgeCrv::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  out << "Edge-Curve = " << VekGeoOpDebug::StringForID(edge_) << "\nP-curve = " << VekGeoOpDebug::StringForID(curve_)
      << "\n  start param = " << start_.GetParam() << "\n  extrapolation direction = " << int{direction_} << "\n";
  if (hasTarget_) out << "  to reach " << target_.GetParamU() << " ; " << target_.GetParamV() << "\n";
  double u0, v0, u1, v1;
  box_.GetExtremities(u0, v0, u1, v1);
  out << "  in box: U[ " << u0 << " ; " << u1 << "] x V[" << v0 << " ; " << v1 << "]\nOptions:\n  extrapolation type "
      << (hasTarget_ ? "0 (reach a point)" : "1 (beyond surface box)") << "\n";
  const struct {
    const char* label;
    bool value;
  } options[] = {{"force extrapolation ", isForced_},
                 {"int curve mode ", needsIntersection_},
                 {"force P-circle mode ", growsCircles_}};
  for (const auto& option : options) out << "  " << option.label << (option.value ? "TRUE" : "FALSE") << "\n";
}

static const char* StringFromDiagnostic(int diagnostic) {
  constexpr const char* kTexts[] = {"NoSolution", "SolutionOK", "CaseNotTreated", "HasExtrapolatedButNotOverpassedBox"};
  // The number may come from a record, so it is checked before it is used as an index.
  return diagnostic >= 0 && diagnostic < 4 ? kTexts[diagnostic] : "ERROR";
}
void VekExtrapolEdgeCrv::DumpOutput(VekOzmOutput& out) {
  if (edge_)
    out << "Edge-Curve = " << VekGeoOpDebug::StringForID(edge_)
        << "\n  output max-limits: " << edge_->GetMaxLimits().GetLowParam() << " ; "
        << edge_->GetMaxLimits().GetHighParam() << "\n";
  else
    out << "No output edge curve!! \n";
  out << "_Diagnostic " << StringFromDiagnostic(diagnostic_) << "\n";
}
// The recorded limits are printed as they were written, without the ratio that ValidateOutput
// applies.
void VekExtrapolEdgeCrv::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  double limits[2];
  const int diagnostic = stream.Read<int>();
  stream.ReadDouble(limits, 2, "Limits");
  out << "  reference output max-limits: " << limits[0] << " ; " << limits[1]
      << "\nReference finished with diagnostic: " << StringFromDiagnostic(diagnostic) << "\n";
}

// --- Record and replay

VekExtOzmReplay* VekExtrapolEdgeCrv::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return edge_ && curve_ && surface_ ? VekMakeRecordable(levelOfRuntime, versionOfStream, kNewest) : nullptr;
}
void VekExtrapolEdgeCrv::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  VekGeometry* inputs[] = {edge_, curve_, surface_};
  stream.WriteGeometryZ9(inputs, 3, "InputGeometry");
  // The seven values are the start, the four extremities of the box and the two parameters of the
  // target. The target is written even when there is none, so that the block has the same size in
  // both modes.
  double values[7] = {start_.GetParam()};
  box_.GetExtremities(values[1], values[2], values[3], values[4]);
  target_.GetParams(values[5], values[6]);
  stream.WriteDouble(values, 7, "Parameters");
  stream.WriteShort(direction_);
  stream.WriteBoolean(hasTarget_, "HasTarget");
  stream.WriteBoolean(growsCircles_, "ForcePCircle");
  stream.WriteBoolean(isForced_, "ForceExtrapolation");
  stream.WriteBoolean(needsIntersection_, "IntCurveMode");
}
VekOzmOperator* VekExtrapolEdgeCrv::Read(VekOzmStream& stream, short version) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekScaledInput input(stream, "InputGeometry", "VekExtrapolEdgeCrv", 3);
  double values[7];
  // Records of version 1 end before these two flags, which then stay off.
  uchar isForced = 0, needsIntersection = 0;
  stream.ReadDouble(values, 7, "Parameters");
  for (double& value : values) value *= input.GetRatio();
  const short direction = stream.Read<short>();
  const bool hasTarget = stream.Read<bool>();
  const bool growsCircles = stream.Read<bool>();
  if (version >= kHasForcedMode) {
    stream.ReadBoolean(isForced, "ForceExtrapolation");
    stream.ReadBoolean(needsIntersection, "IntCurveMode");
  }
  if (!input.geometry || !input.all[0]->IsATypeOf(VekEdgeCurve::kType) || !input.all[1]->IsATypeOf(VekPCurve::kType))
    return nullptr;
  auto* edge = VekReadAs<VekEdgeCurve>(input.all[0]);
  auto* curve = VekReadAs<VekPCurve>(input.all[1]);
  auto* surface = VekReadAs<VekSurface>(input.all[2]);
  const VekPointOnEdgeCurve* start = input.factory->CreatePointOnEdgeCurve(curve, curve->CreateParam(values[0]), edge);
  const VekSurLimits box(values[1], values[2], values[3], values[4], surface->GetParamReference());
  const VekSurParam target = surface->CreateParam(values[5], values[6]);
  // The constructors ignore the second surface and the second target, so null and a repeated
  // target change nothing.
  auto op = hasTarget ? std::make_unique<VekExtrapolEdgeCrv>(input.factory, edge, curve, start, direction, surface,
                                                             nullptr, target, target, box, configuration)
                      : std::make_unique<VekExtrapolEdgeCrv>(input.factory, edge, curve, start, direction, surface,
                                                             nullptr, box, configuration);
  // ForcePCircle takes no value, so it is called only when the flag was set; the other two setters
  // take the recorded flag.
  if (growsCircles) op->ForcePCircle();
  op->SetForceExtrapolation(isForced);
  op->SetForceIntCurveMode(needsIntersection);
  return input.HandOver(std::move(op));
}
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekExtrapolEdgeCrv(VekOzmStream& stream, short, short version) {
  return VekExtrapolEdgeCrv::Read(stream, version);
}
static const VekReplayLoader loader("VekExtrapolEdgeCrv", &VekLoadVekExtrapolEdgeCrv);

void VekExtrapolEdgeCrv::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(diagnostic_, "Diagnostic");
  const double limits[] = {edge_->GetMaxLimits().GetLowParam(), edge_->GetMaxLimits().GetHighParam()};
  stream.WriteDouble(limits, 2, "Limits");
}
uchar VekExtrapolEdgeCrv::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  double limits[2];
  const int diagnostic = stream.Read<int>();
  stream.ReadDouble(limits, 2, "Limits");
  const VekGeoQBRScaleManager* scale = VekGeoQBRScaleManager::GetScaleManager(this);
  const double ratio = scale ? scale->GetScaleRatio() : 1, resolution = GetModelTolerance().Resolution();
  // The recorded limits are brought to the present scale first. At a ratio of 0.1 a recorded 120
  // is compared as 12, and with a resolution of 0.001 the edge may differ by less than 0.005. The
  // diagnostic must be equal.
  const bool isSame = diagnostic == diagnostic_ &&
                      std::fabs(limits[0] * ratio - edge_->GetMaxLimits().GetLowParam()) < 5 * resolution &&
                      std::fabs(limits[1] * ratio - edge_->GetMaxLimits().GetHighParam()) < 5 * resolution;
  if (!isSame) out << "_ECrv does not match to the output reference edge curve\n";
  return isSame;
}

VekExtrapolEdgeCrv* CreateExtrapolation(VekGeoFactory* factory, const VekEdgeCurve* edge, const VekPCurve* curve,
                                        const VekPointOnEdgeCurve* start, short direction, const VekSurface* surface1,
                                        const VekSurface* surface2, const VekSurLimits& box,
                                        VekSoftwareConfiguration* configuration) {
  // The constness is cast away because the run extends the caller's edge itself and not a copy.
  return VekFinishOperator(
      new VekExtrapolEdgeCrv(factory, const_cast<VekEdgeCurve*>(edge), const_cast<VekPCurve*>(curve), start, direction,
                             const_cast<VekSurface*>(surface1), const_cast<VekSurface*>(surface2), box, configuration),
      VekSkillRunNow);
}
VekExtrapolEdgeCrv* CreateExtrapolation(VekGeoFactory* factory, const VekEdgeCurve* edge, const VekPCurve* curve,
                                        const VekPointOnEdgeCurve* start, short direction, const VekSurface* surface1,
                                        const VekSurface* surface2, const VekSurParam& target1,
                                        const VekSurParam& target2, const VekSurLimits& box,
                                        VekSoftwareConfiguration* configuration) {
  return VekFinishOperator(
      new VekExtrapolEdgeCrv(factory, const_cast<VekEdgeCurve*>(edge), const_cast<VekPCurve*>(curve), start, direction,
                             const_cast<VekSurface*>(surface1), const_cast<VekSurface*>(surface2), target1, target2,
                             box, configuration),
      VekSkillRunNow);
}
