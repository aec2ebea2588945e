/*
 * Finds where given lines meet a surface, lengthening the surface first where its border is too
 * near. A run has three steps: Estimate meets each line with the tangent plane at its start and
 * gathers the growth needed per side, Extend lengthens the surface once for all lines, and
 * Reconverge searches the real place by Newton iteration. Each Meeting carries line, start,
 * estimate and result from step to step. The surface is changed in place, and success is kept per
 * line, apart from the flag for the whole run.
 */
#include "pelmora/extension/VekExtrapolAndReconvergeSharpCrvSur.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekLocked.h"
#include "VekMathInterval2D.h"
#include "VekOzmVersionLevels.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekEquaProjectionInDirectionPtSur.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekRequireFinite.h"

// A missing line or parameter array still adds a Meeting, so indices keep matching the caller's,
// but it clears isComplete_, and RunOperator then refuses to work.
VekExtrapolAndReconvergeSharpCrvSur::VekExtrapolAndReconvergeSharpCrvSur(VekGeoFactory* factory,
                                                                         VekSoftwareConfiguration* configuration,
                                                                         VekSurface* surface, const VekSurParam* params,
                                                                         int count, const VekMathLine* const* lines,
                                                                         double distance)
    : VekGeoOperator(factory), configuration_(configuration), surface_(surface), distance_(std::fabs(distance)) {
  for (int i = 0; i < count; ++i) {
    Meeting meeting;
    if (params && lines && lines[i])
      meeting.line = *lines[i], meeting.init = meeting.place = params[i];
    else
      isComplete_ = false;
    meetings_.push_back(meeting);
  }
}

VekExtrapolAndReconvergeSharpCrvSur::VekExtrapolAndReconvergeSharpCrvSur(VekGeoFactory* factory,
                                                                         VekSoftwareConfiguration* configuration,
                                                                         VekSurface* surface, const VekSurParam& param,
                                                                         const VekMathLine* line, double distance)
    : VekExtrapolAndReconvergeSharpCrvSur(factory, configuration, surface, &param, 1, &line, distance) {}

const VekString* VekExtrapolAndReconvergeSharpCrvSur::GetOperatorId() {
  return VekIdOf<"VekExtrapolAndReconvergeSharpCrvSur">();
}

// --- Results

bool VekExtrapolAndReconvergeSharpCrvSur::GetReconvergedSurParam(int& count, VekSurParam*& params) const {
  count = static_cast<int>(meetings_.size());
  // The caller owns this array and must free it with delete[], even when the result is false for
  // want of a run.
  params = new VekSurParam[meetings_.size()];
  std::transform(meetings_.begin(), meetings_.end(), params, [](const Meeting& meeting) { return meeting.place; });
  return isRunDone_;
}

bool VekExtrapolAndReconvergeSharpCrvSur::GetReconvergedSurParam(VekSurParam& param) const {
  // Without meetings param stays as it was. The return value tells that the run went through, not
  // that this line met the surface.
  if (!meetings_.empty()) param = meetings_[0].place;
  return isRunDone_;
}

bool VekExtrapolAndReconvergeSharpCrvSur::IsReconverged(int i) const {
  if (i >= 0 && size_t(i) < meetings_.size()) return meetings_[size_t(i)].isReconverged;
  VekOzmnull();
  return false;
}

// --- The run

int VekExtrapolAndReconvergeSharpCrvSur::RunOperator() {
  // Cleared first, so that a run refused below does not leave the flags of an earlier one
  // standing.
  isRunDone_ = isExtended_ = false;
  if (VekReportIf(!GetFactory() || !VekIsGiven(surface_) || !isComplete_ || meetings_.empty())) return 0;
  for (const Meeting& meeting : meetings_)
    VekRequireFinite(*this, "VekMathLine", meeting.init, meeting.line.GetOrigin(),
                     VekMathPoint() + meeting.line.GetDirection(), distance_);
  double growth[2][2] = {};  // in parameters: low u, low v, high u, high v
  for (Meeting& meeting : meetings_) Estimate(meeting, growth);
  // The estimates of all lines come before this single call, so each side grows by the largest
  // need.
  Extend(growth);
  double low[2], high[2];
  surface_->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const VekMathInterval2D domain(VekMathInterval(low[0], high[0]), VekMathInterval(low[1], high[1]));
  const VekLocked<const VekSurface> locked(surface_);
  for (Meeting& meeting : meetings_) Reconverge(meeting, domain);
  isRunDone_ = true;
  return 0;
}

// The older rule tries every line that is not exactly tangent, and lengthens without bounds.
bool VekExtrapolAndReconvergeSharpCrvSur::HeedsSingularities() const {
  return GetOzmLevel(configuration_.Get(), "VekExtrapolAndReconvergeSharpCrvSur::RunOperator") >=
         VekOzmVersionLevel_ExtrapolAndReconvergeSharpCrvSur_NewRun;
}

// Where the line meets the tangent plane, and how far the surface must reach for it.
void VekExtrapolAndReconvergeSharpCrvSur::Estimate(Meeting& meeting, double growth[2][2]) const {
  // A line given up below keeps its start as its place.
  meeting.place = meeting.init;
  double from[2];
  meeting.init.GetParams(from[0], from[1]);
  VekMathVector along[2];
  surface_->EvalFirstDeriv(meeting.init, along[0], along[1]);
  const VekMathVector way = meeting.line.GetDirection(), normal = along[0] ^ along[1],
                      gap = meeting.line.GetOrigin() - surface_->EvalPoint(meeting.init);
  const double slope = way * normal;
  // For a direction of length 1, slope over the normal's length is the sine of the angle between
  // line and tangent plane. The normal is tested as well, since with a zero normal 0 >= 0 would
  // pass.
  const double least = HeedsSingularities() ? singularAngle_ : GetModelTolerance().RelativeEpsilon();
  meeting.isReconverged = normal.Norm() > 0 && std::fabs(slope) >= least * normal.Norm();
  if (!meeting.isReconverged) return;
  // Cramer's rule for gap + t * way = a * along[0] + b * along[1]. With along (2,0,0) and (0,1,0),
  // way (0,0,1) and gap (6,3,5), slope is 2 and both steps are 6 / 2 = 3.
  const double steps[2] = {gap * (along[1] ^ way) / slope, gap * (way ^ along[0]) / slope};

  double ends[2][2];
  surface_->GetMaxLimits().GetExtremities(ends[0][0], ends[0][1], ends[1][0], ends[1][1]);
  for (int k = 0; k < 2; ++k) {
    meeting.estimate[k] = from[k] + steps[k];
    // The distance is a length in space, so dividing by speed turns it into a parameter step: 10
    // at speed 2 gives 5. At speed 0 it is used as it is.
    const double speed = along[k].Norm(), margin = speed > 0 ? distance_ / speed : distance_;
    const int nearer = std::fabs(from[k] - ends[0][k]) <= std::fabs(from[k] - ends[1][k]) ? 0 : 1;
    for (int end = 0; end < 2; ++end) {
      constexpr double kSurplus = 2;  // the surface may bend away from its tangent plane
      const double step = std::max(0., end ? steps[k] : -steps[k]);
      if (step == 0 && end != nearer) continue;
      // Starting at 8 in limits 0 to 10 with a step of 3 and a margin of 5, reach is 6 and room 2,
      // so the high end grows by the full 6. Starting outside at 12, the 2 back to the end are
      // added, which makes 8.
      const double reach = std::max(kSurplus * step, margin), room = std::fabs(ends[end][k] - from[k]);
      const bool isOutside = end ? from[k] > ends[1][k] : from[k] < ends[0][k];
      // Where a former run made just this room, rounding does not count as missing.
      if (reach > room + GetModelTolerance().Epsg() || isOutside)
        growth[end][k] = std::max(growth[end][k], reach + (isOutside ? room : 0));
    }
  }
}

void VekExtrapolAndReconvergeSharpCrvSur::Extend(const double growth[2][2]) {
  const VekSurLimits before = surface_->GetMaxLimits();
  double ends[2][2];
  before.GetExtremities(ends[0][0], ends[0][1], ends[1][0], ends[1][1]);
  // Sides grow one at a time, each from the middle of its border. A growth as large as the model
  // is left out only when singularities are avoided under the newer rule.
  for (int k = 0; k < 2; ++k)
    for (int end = 0; end < 2; ++end) {
      const bool isHuge = growth[end][k] >= GetFactory()->GetModelSize();
      if (growth[end][k] == 0 || (avoidsSingularity_ && isHuge && HeedsSingularities())) continue;
      double at[2] = {0.5 * (ends[0][0] + ends[1][0]), 0.5 * (ends[0][1] + ends[1][1])}, extension[2] = {0, 0};
      at[k] = ends[end][k], extension[k] = end ? growth[end][k] : -growth[end][k];
      // The cast below counts on the enumeration running low u, high u, low v, high v from 1: k =
      // 1 and end = 0 give 3.
      const VekSurParam from = surface_->CreateParam(at[0], at[1]);
      const std::unique_ptr<VekExtrapolSurface> longer(
          CreateExtrapolation(GetFactory(), surface_, &from, VekExtrapolSurface::VekSurfaceSide(2 * k + end + 1),
                              VekMathVector2D(extension[0], extension[1]), 0, VekSkillUnrun, configuration_.Get(),
                              VekExtrapolSurface::ParameterForm));
      longer->Run();
    }
  double now[2][2];
  surface_->GetMaxLimits().GetExtremities(now[0][0], now[0][1], now[1][0], now[1][1]);
  for (int k = 0; k < 2; ++k) isExtended_ = isExtended_ || now[0][k] < ends[0][k] || now[1][k] > ends[1][k];
}

void VekExtrapolAndReconvergeSharpCrvSur::Reconverge(Meeting& meeting, const VekMathInterval2D& domain) const {
  if (!meeting.isReconverged) return;
  const VekMathFunctionXY* s[3];
  surface_->GetEquation(s[0], s[1], s[2]);
  VekEquaProjectionInDirectionPtSur system(configuration_.Get(), meeting.line.GetDirection(), s[0], s[1], s[2],
                                           GetModelTolerance());
  system.SetPoint(meeting.line.GetOrigin());
  double init[2], at[2];
  meeting.init.GetParams(init[0], init[1]);
  // Over a seam the search runs on, and its place is then turned back into the limits.
  const double periods[2] = {surface_->GetPeriodU(), surface_->GetPeriodV()};
  // With limits 0 to 360 and a period of 360 the search may run from -180 to 540, and a place at
  // 400 comes back to 40. A period of 0 widens nothing.
  const VekMathInterval ranges[2] = {domain.GetX(), domain.GetY()};
  VekMathInterval rooms[2] = {ranges[0], ranges[1]};
  for (int k = 0; k < 2; ++k) {
    rooms[k].Set(ranges[k].GetMin() - 0.5 * periods[k], ranges[k].GetMax() + 0.5 * periods[k]);
    at[k] = rooms[k].Contains(meeting.estimate[k]) ? meeting.estimate[k] : init[k];
  }
  const VekMathInterval2D room(rooms[0], rooms[1]);
  // The second try starts from the caller's parameters, copied back because the first search may
  // have moved at.
  meeting.isReconverged = system.SolveSafeNewton(at[0], at[1], room) ||
                          (std::copy(init, init + 2, at), system.SolveSafeNewton(at[0], at[1], room));
  const double epsilon = GetModelTolerance().Epsg();
  for (int k = 0; k < 2; ++k) {
    if (ranges[k].Contains(at[k], epsilon)) continue;
    if (periods[k] > 0) at[k] += at[k] < ranges[k].GetMin() ? periods[k] : -periods[k];
    meeting.isReconverged = meeting.isReconverged && ranges[k].Contains(at[k], epsilon);
  }
  // Stored even after a failed search, so a place counts only where isReconverged holds.
  meeting.place = surface_->CreateParam(at[0], at[1]);
}

// --- Makers

VekExtrapolAndReconvergeSharpCrvSur* VekCreateExtrapolAndReconvergeSharpCrvSur(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
    const VekSurParam* params, int n, const VekMathLine* const* lines, double distance) {
  if (VekReportMissing(factory, surface)) return nullptr;
  // Only the arrays are tested here; a null entry in lines is caught by the constructor, whose
  // operator then refuses to run.
  if (lines && params)
    return new VekExtrapolAndReconvergeSharpCrvSur(factory, configuration, const_cast<VekSurface*>(surface), params, n,
                                                   lines, distance);
  VekOzmnull();
  return nullptr;
}

VekExtrapolAndReconvergeSharpCrvSur* VekCreateExtrapolAndReconvergeSharpCrvSur(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
    const VekSurParam& param, const VekMathLine* line, double distance) {
  // A null line is passed on as a null array, so that the other maker refuses it.
  return VekCreateExtrapolAndReconvergeSharpCrvSur(factory, configuration, surface, &param, 1, line ? &line : nullptr,
                                                   distance);
}
