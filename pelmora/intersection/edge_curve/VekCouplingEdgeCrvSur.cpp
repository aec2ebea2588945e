#include "pelmora/intersection/VekCouplingEdgeCrvSur.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekFootOnSurface.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekMapX.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsND.h"
#include "VekMeetingSystem.h"
#include "VekMergedCurve.h"
#include "VekOzmVersionLevels.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSpreadOverArcs.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekEdgeCurveQuality.h"
#include "pelmora/comparison/VekEdgeCurveComputationCx2.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/projection/VekProjectionCrvSur.h"

static constexpr double kSampled = 1.01;  // between the places where it was measured a gap may be a little wider

VekCouplingEdgeCrvSur::VekCouplingEdgeCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             VekEdgeCurve* edgeCurve, const VekPointOnEdgeCurve* start,
                                             const VekPointOnEdgeCurve* end, VekCurve* curve1, VekCurve* curve2,
                                             VekSurface* surface)
    : VekGeoOperator(factory),
      configuration_(configuration),
      edgeCurve_(edgeCurve),
      ends_{start, end},
      curves_{curve1, curve2},
      surface_(surface) {
  VekReportMissing(edgeCurve, start, end, surface);
}

VEK_CLASS_RECORD(VekCouplingEdgeCrvSur, VekGeoOperator)

void VekCouplingEdgeCrvSur::SetInputData(const VekPointOnEdgeCurve* point0, const VekCurve* curve0,
                                         const VekSurParam& onSurface0, const VekPointOnEdgeCurve* point1,
                                         const VekCurve* curve1, const VekSurParam& onSurface1) {
  const auto find = [&](const VekCurve* curve) { return curve == curves_[0] ? 0 : curve == curves_[1] ? 1 : -1; };
  carriers_[0] = find(curve0), carriers_[1] = find(curve1);
  points_[0] = points_[1] = nullptr;
  if (carriers_[0] < 0) return VekOzmnull();
  if (carriers_[1] < 0) carriers_[1] = 1 - carriers_[0];
  points_[0] = point0, points_[1] = point1;
  onSurface_[0] = onSurface0, onSurface_[1] = onSurface1;
  isConfused_[0] = isConfused_[1] = false;
}

void VekCouplingEdgeCrvSur::SetConfusionPoint(const VekPointOnEdgeCurve* point) {
  isConfused_[point != points_[0]] = true;
}

VekCrvParam VekCouplingEdgeCrvSur::At(int point, int curve) const {
  VekCrvParam param;
  points_[point]->GetParam(curves_[curve], param);
  return param;
}

VekMathPoint VekCouplingEdgeCrvSur::EvalOnSurface(int point) const { return surface_->EvalPoint(onSurface_[point]); }

// --- Whether the surface follows the edge curve

int VekCouplingEdgeCrvSur::RunOperator() {
  isCoupled_ = areDistinct_ = false;
  output_ = nullptr, pCurve_ = nullptr, merged_ = nullptr;
  corresponding_[0] = corresponding_[1] = nullptr;
  if (VekReportMissing(GetFactory(), surface_, edgeCurve_, curves_[0], curves_[1], ends_[0], ends_[1])) return 0;
  if (!points_[0] || !points_[1]) {
    RunOnePoint();
    return 0;
  }
  MeetPeriods();
  isCoupled_ = carriers_[0] == carriers_[1] ? TestAlong(GetGap()) : TestBetweenTwoCurves();
  areDistinct_ = isCoupled_ && AreDistinct();
  return 0;
}

// One step from the point towards where the surface meets the curve: beyond an end of the edge curve the end is used.
void VekCouplingEdgeCrvSur::RunOnePoint() {
  isCoupled_ = true;
  const int point = points_[0] ? 0 : 1;
  if (!points_[point]) return;
  output_ = points_[point];
  const int carrier = carriers_[point];
  VekMathPoint place;
  VekMathVector tangent, normal;
  const VekCrvParam at = At(point, carrier);
  curves_[carrier]->Eval(at, VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &tangent);
  if (!surface_->EvalNormal(onSurface_[point], normal)) return;
  const double across = normal * tangent;
  if (std::fabs(across) <= GetModelTolerance().AngleEpsilon() * tangent.Norm()) return;
  const double next = at.GetParam() + normal * (EvalOnSurface(point) - place) / across;
  VekCrvParam span[2];
  for (int i = 0; i < 2; ++i) ends_[i]->GetParam(curves_[carrier], span[i]);
  const double sense = span[0] > span[1] ? -1 : 1;
  if (sense * next < sense * span[0].GetParam())
    output_ = ends_[0];
  else if (sense * next > sense * span[1].GetParam())
    output_ = ends_[1];
}

// On a closed surface the first place is taken on the turn from which the straight way to the second one runs along the
// edge curve.
void VekCouplingEdgeCrvSur::MeetPeriods() {
  surface_->GetLimits().GetExtremities(domain_.low[0], domain_.low[1], domain_.high[0], domain_.high[1]);
  const bool isClosed[2] = {surface_->IsClosedU() != 0, surface_->IsClosedV() != 0};
  for (int i = 0; i < 2; ++i) onSurface_[i].GetParams(uv_[i][0], uv_[i][1]);
  VekCrvParam half;
  half.SetParam(0.5, At(0, carriers_[0]), At(1, carriers_[0]));
  const VekMathPoint middle = curves_[carriers_[0]]->EvalPoint(half);
  for (int k = 0; k < 2; ++k) {
    if (!isClosed[k]) continue;
    const double low = domain_.low[k], period = domain_.high[k] - low;
    const auto measure = [&](double turns) {  // how far the middle of the way is from that of the edge curve
      double at[2];
      for (int i = 0; i < 2; ++i) at[i] = 0.5 * (uv_[0][i] + uv_[1][i]);
      at[k] += 0.5 * turns * period;
      at[k] -= period * std::floor((at[k] - low) / period);
      return surface_->EvalPoint(surface_->CreateParam(at[0], at[1])).DistanceTo(middle);
    };
    double turns = std::round((uv_[1][k] - uv_[0][k]) / period);  // the shorter way
    const double longer = turns + (uv_[1][k] - uv_[0][k] > turns * period ? 1 : -1);
    if (measure(longer) < measure(turns) - GetModelTolerance().Resolution()) turns = longer;
    if (turns == 0) continue;
    uv_[0][k] += turns * period;
    domain_.low[k] -= period, domain_.high[k] += period;
  }
}

// Of the angle at which the curve that carries a point crosses the surface there.
double VekCouplingEdgeCrvSur::GetSine(int point) const {
  VekMathVector normal, tangent = curves_[carriers_[point]]->EvalFirstDeriv(At(point, carriers_[point]));
  tangent.Normalize();
  return surface_->EvalNormal(onSurface_[point], normal) ? normal * tangent : 0;
}

double VekCouplingEdgeCrvSur::GetGap() const {
  const int level = GetOzmLevel(configuration_.Get(), "");
  VekEdgeCurveQuality quality(
      GetFactory(), level >= VekOzmVersionLevel_VariousBVQ_DeployConfigR19SP4 ? configuration_.Get() : nullptr,
      edgeCurve_, ends_[0], ends_[1], curves_[0], curves_[1]);
  quality.SetReconvergeMaxGap();
  return std::max(GetModelTolerance().Resolution(), quality.ComputeGlobalMaxGap(nullptr, nullptr, 0));
}

// Moves a place on the surface to the foot of a point nearby. At the seam of a closed surface the search continues on
// its other side. False where the point is farther away than the gap.
bool VekCouplingEdgeCrvSur::FollowPoint(const VekMathPoint& point, double gap, double uv[2]) const {
  const bool isClosed[2] = {surface_->IsClosedU() != 0, surface_->IsClosedV() != 0};
  double low[2], high[2];
  surface_->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const auto isNear = [&](double place[2]) {
    return VekFootOnSurface(configuration_.Get(), *surface_, point, GetModelTolerance(), low, high, place) <=
           kSampled * gap;
  };
  if (isNear(uv)) return true;
  for (int seams = 1; seams < 4; ++seams) {  // that of u, that of v, or both at once
    double there[2] = {uv[0], uv[1]};
    bool isSeam = true;
    for (int k = 0; k < 2; ++k) {
      if (!(seams >> k & 1)) continue;
      isSeam = isSeam && isClosed[k];
      there[k] = uv[k] < 0.5 * (low[k] + high[k]) ? high[k] : low[k];
    }
    if (!isSeam || !isNear(there)) continue;
    std::copy_n(there, 2, uv);
    return true;
  }
  return false;
}

// Whether both curves stay within a distance of the surface from one point to the other.
bool VekCouplingEdgeCrvSur::TestAlong(double gap) const {
  constexpr int kSteps = 10;
  for (const int curve : {carriers_[0], 1 - carriers_[0]}) {
    double uv[2], before[2];
    onSurface_[0].GetParams(uv[0], uv[1]);
    const std::vector<double> places =
        VekSpreadOverArcs(curves_[curve], At(0, curve).GetParam(), At(1, curve).GetParam(), kSteps);
    for (size_t i = 1; i < places.size(); ++i) {
      std::copy_n(uv, 2, before);
      if (i + 1 == places.size())
        onSurface_[1].GetParams(uv[0], uv[1]);
      else if (!FollowPoint(curves_[curve]->EvalPoint(curves_[curve]->CreateParam(places[i])), gap, uv))
        return false;
      if (!TestPatches(*curves_[curve], places[i - 1], places[i], before, uv, gap)) return false;
    }
  }
  return true;
}

// Between two places of a curve and their feet the surface may leave the curve in a short patch. Looks into each that
// the way over the surface crosses.
bool VekCouplingEdgeCrvSur::TestPatches(const VekCurve& curve, double from, double to, const double start[2],
                                        const double end[2], double gap) const {
  double low[2], high[2];
  surface_->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const bool isClosed[2] = {surface_->IsClosedU() != 0, surface_->IsClosedV() != 0};
  const double way[2] = {end[0] - start[0], end[1] - start[1]};
  for (int k = 0; k < 2; ++k)
    if (isClosed[k] && std::fabs(way[k]) > 0.5 * (high[k] - low[k])) return true;  // over the seam
  constexpr size_t kOfOnePatch = 5;
  const std::vector<double> ratios = VekSpreadOverArcs(surface_, start, end, 1);
  if (ratios.size() > kOfOnePatch)
    for (const double at : ratios) {
      double uv[2] = {start[0] + at * way[0], start[1] + at * way[1]}, t = std::lerp(from, to, at);
      const VekMathPoint place = surface_->EvalPoint(surface_->CreateParam(uv[0], uv[1]));
      constexpr int kToFoot = 4;
      for (int step = 0; step < kToFoot; ++step) {
        const VekCrvParam on = curve.CreateParam(t);
        const VekMathVector tangent = curve.EvalFirstDeriv(on);
        const double next = t + (place - curve.EvalPoint(on)) * tangent / tangent.SquareNorm();
        if (!((next - from) * (to - next) >= 0)) break;
        t = next;
      }
      if (!FollowPoint(curve.EvalPoint(curve.CreateParam(t)), gap, uv)) return false;
    }
  return true;
}

// The points lie on different curves. Either the surface runs along the edge curve between them, or both are the same
// crossing.
bool VekCouplingEdgeCrvSur::TestBetweenTwoCurves() const {
  constexpr double kClear = 0.44721359549995793;  // sine whose square is 0.2
  if (!TestEndGaps()) return false;
  const double sines[2] = {GetSine(0), GetSine(1)};
  const int sense = edgeCurve_->GetOrientation(curves_[0]) * edgeCurve_->GetOrientation(curves_[1]);
  if (sines[0] * sines[1] * sense < 0 && std::min(std::fabs(sines[0]), std::fabs(sines[1])) > kClear) return false;
  const double flat = GetModelTolerance().AngularTolerance();
  const auto isFlat = [&](int point) { return std::fabs(sines[point]) < flat; };
  int target;  // the point that the crossing is followed to
  bool isTangent = isTangent_;
  if (isConfused_[0] || isConfused_[1]) {
    target = isConfused_[0] ? 0 : 1;
    isTangent = isTangent || isFlat(1 - target);
  } else {
    target = std::fabs(sines[0]) >= std::fabs(sines[1]) ? 1 : 0;
    isTangent = isTangent || (isFlat(0) && isFlat(1));
  }
  // At a contact, surface and curve may just miss each other, so there may be no crossing. Then the way to it is
  // tested.
  if (!isTangent) return TestOneCrossing(target) || (isFlat(target) && TestAlong(GetGap()));
  const int level = GetOzmLevel(configuration_.Get(), "VekCouplingEdgeCrvSur::TestCouplingTangentBetweenTwoCurves");
  const bool allowsVertex = level >= VekOzmVersionLevel_Rib_Relim_CouplingWithGapOnSkin;
  return TestAlong(std::max(GetGap(), allowsVertex ? 1.01 * gapAtPoints_ : 0));
}

// Points at the ends of the edge curve must not be farther from the surface than its gap there.
bool VekCouplingEdgeCrvSur::TestEndGaps() const {
  const auto isEnd = [&](int point) { return points_[point] == ends_[0] || points_[point] == ends_[1]; };
  if (!isEnd(0) && !isEnd(1)) return true;
  const double resolution = GetModelTolerance().Resolution();
  const int level = GetOzmLevel(configuration_.Get(), "");
  VekEdgeCurveQuality quality(
      GetFactory(), level >= VekOzmVersionLevel_VariousBVQ_DeployConfigR19SP4 ? configuration_.Get() : nullptr,
      edgeCurve_, points_[0], points_[1], curves_[0], curves_[1]);
  const double gap = std::max({quality.ComputeMaxGap(nullptr, nullptr, 0), resolution, gapAtPoints_});
  for (int point = 0; point < 2; ++point)
    for (int curve = 0; curve < 2 && isEnd(point); ++curve) {
      const double distance = curves_[curve]->EvalPoint(At(point, curve)).DistanceTo(EvalOnSurface(point));
      if (distance * distance - gap * gap > resolution * resolution) return false;
    }
  return true;
}

// From the other point, on its way along the target's curve, the surface is met at the target.
bool VekCouplingEdgeCrvSur::TestOneCrossing(int target) const {
  const int from = 1 - target, carrier = carriers_[target];
  const VekCurve* const curve = curves_[carrier];
  const double resolution = GetModelTolerance().Resolution();
  const VekCrvParam to = At(target, carrier);
  double start = At(from, carrier).GetParam();
  VekCrvParam span[2];
  for (int i = 0; i < 2; ++i) ends_[i]->GetParam(curve, span[i]);
  if (span[1] < span[0]) std::swap(span[0], span[1]);
  const double low = span[0].GetParam(), high = span[1].GetParam();
  if (start < low || start > high) {
    const VekMathPoint point = curve->EvalPoint(to), other = curves_[1 - carrier]->EvalPoint(At(from, 1 - carrier));
    if (point.DistanceTo(other) <= point.DistanceTo(curve->EvalPoint(curve->CreateParam(start)))) return false;
    start = std::clamp(start, low, high);
  }
  VekMeetingSystem system(configuration_.Get(), *surface_, *curve, GetModelTolerance());
  const auto solve = [&](int point, double t, VekCrvParam& found) {
    VekMathIntervalND domain(3);
    for (int k = 0; k < 2; ++k) domain.SetMin(k, domain_.low[k]), domain.SetMax(k, domain_.high[k]);
    domain.SetMin(2, low), domain.SetMax(2, high);
    double x[3] = {uv_[point][0], uv_[point][1], t};
    if (!system.Solve(domain, x)) {  // the surface may meet the curve beyond an end: that end counts
      domain.SetMin(2, 2 * low - high), domain.SetMax(2, 2 * high - low);
      if (!system.Solve(domain, x)) return false;
    }
    found = curve->CreateParam(std::clamp(x[2], low, high));
    return true;
  };
  const auto isSame = [&](const VekCrvParam& a, const VekCrvParam& b) {
    return VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), a, b, curve, resolution, 0) != 0;
  };
  VekCrvParam found, own;
  if (!solve(from, start, found)) return false;
  return isSame(found, to) || (solve(target, to.GetParam(), own) && isSame(found, own));
}

bool VekCouplingEdgeCrvSur::AreDistinct() const {
  const double resolution = GetFactory()->GetResolution();
  for (int curve = 0; curve < 2; ++curve)
    if (VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), At(0, curve), At(1, curve), curves_[curve],
                                     resolution, 0))
      return false;
  return !VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), onSurface_[0], onSurface_[1], surface_,
                                       resolution);
}

// --- The merged curve

VekEdgeCurve* VekCouplingEdgeCrvSur::GetMergedCurve(VekPCurve*& onSurface) {
  if (VekReportMissing(GetFactory(), surface_)) return nullptr;
  if (!areDistinct_) return nullptr;
  if (!merged_ && !pCurve_) {
    VekCrvParam ends[2];
    for (int i = 0; i < 2; ++i) points_[i]->GetParam(ends[i]);
    MakePCurve(ends);
    if (pCurve_) Merge(ends);
    constexpr int kFewest = 16, kMost = 256, kMostInArc = 16;
    constexpr size_t kOfArc = 4;  // places
    const size_t arcs = VekSpreadOverArcs(edgeCurve_, ends[0].GetParam(), ends[1].GetParam(), 1).size() / kOfArc;
    const int most = std::max(kMost, kMostInArc * static_cast<int>(arcs));
    for (int steps = kFewest; !merged_ && steps <= most && RepeatsBeyondSeams(); steps *= 2) {
      GetFactory()->Remove(pCurve_);
      FollowEdge(ends, steps);
      if (pCurve_) Merge(ends);
    }
    if (!merged_) {
      GetFactory()->Remove(pCurve_);
      pCurve_ = nullptr;
      areDistinct_ = false;
    }
  }
  onSurface = pCurve_;
  return merged_;
}

// How far a place of the surface is from the straight way between the points, which may run over a seam.
double VekCouplingEdgeCrvSur::GetDistanceToWay(const VekSurParam& place) const {
  double low[2], high[2], periods[2];
  surface_->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  for (int k = 0; k < 2; ++k)
    periods[k] = (k == 0 ? surface_->IsClosedU() : surface_->IsClosedV()) ? high[k] - low[k] : 0;
  const VekMathVector chord(uv_[1][0] - uv_[0][0], uv_[1][1] - uv_[0][1], 0);
  const VekMathPoint point = surface_->EvalPoint(place);
  double nearest = HUGE_VAL;
  for (const int turnU : {-1, 0, 1})
    for (const int turnV : {-1, 0, 1}) {
      const VekMathVector from(place.GetParamU() + turnU * periods[0] - uv_[0][0],
                               place.GetParamV() + turnV * periods[1] - uv_[0][1], 0);
      const VekMathVector foot = chord * (chord.SquareNorm() > 0 ? from * chord / chord.SquareNorm() : 0);
      const VekSurParam onChord = surface_->CreateParam(uv_[0][0] + foot[0], uv_[0][1] + foot[1]);
      nearest = std::min(nearest, surface_->EvalPoint(onChord).DistanceTo(point));
    }
  return nearest;
}

// The projection of the stretch or, where that stops short of the points, the straight way between them.
void VekCouplingEdgeCrvSur::MakePCurve(const VekCrvParam ends[2]) {
  const double resolution = GetFactory()->GetResolution();
  const VekCrvLimits stretch(ends[0], ends[1], 1);
  const VekSurLimits limits = surface_->GetLimits();
  const std::unique_ptr<VekProjectionCrvSur> projection(
      VekCreateProjection(GetFactory(), configuration_.Get(), static_cast<const VekCurve*>(edgeCurve_), &stretch,
                          surface_, &limits, nullptr, VekSkillUnrun));
  projection->SetClosestProjection();
  projection->Run();
  const int count = projection->GetNumberOfCurves();
  if ((count == 1 || count == 2) && projection->NextCurve()) {
    VekPCurve* const projected = projection->GetPCurve();
    VekCrvParam at[2];
    projection->GetLimitsOnProjection(at[0], at[1]);  // as the edge curve runs
    if (ends[1] < ends[0]) std::swap(at[0], at[1]);
    const auto isReached = [&](int point) {
      const VekMathPoint place = EvalOnSurface(point);
      return place.DistanceTo(projected->EvalPoint(at[point])) <= resolution + GetGap();
    };
    if (isReached(0) && isReached(1)) {
      pCurve_ = projected, onPCurve_[0] = at[0], onPCurve_[1] = at[1];
      return;
    }
    // Valid only where the projection follows the straight way, too.
    VekCrvParam half;
    half.SetParam(0.5, at[0], at[1]);
    VekSurParam middle = projected->GetSurParam(half);
    if (GetDistanceToWay(middle) >= GetGap()) {
      pCurve_ = projected, onPCurve_[0] = at[0], onPCurve_[1] = at[1];
      return;
    }
    GetFactory()->Remove(projected);
  }
  VekPLine* const line = GetFactory()->CreatePLine(surface_->CreateParam(uv_[0][0], uv_[0][1]),
                                                   surface_->CreateParam(uv_[1][0], uv_[1][1]), surface_);
  pCurve_ = line, onPCurve_[0] = line->GetStartLimit(), onPCurve_[1] = line->GetEndLimit();
}

// Whether curves on the surface can run over a seam. On free forms they end there.
bool VekCouplingEdgeCrvSur::RepeatsBeyondSeams() const {
  double low[2], high[2], uv[2];
  surface_->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  onSurface_[0].GetParams(uv[0], uv[1]);
  const VekMathPoint place = EvalOnSurface(0);
  const double resolution = GetFactory()->GetResolution();
  const auto repeats = [&](double u, double v) {
    return surface_->EvalPoint(surface_->CreateParam(u, v)).DistanceTo(place) <= resolution;
  };
  return (surface_->IsClosedU() && repeats(uv[0] + high[0] - low[0], uv[1])) ||
         (surface_->IsClosedV() && repeats(uv[0], uv[1] + high[1] - low[1]));
}

// Through the feet of places of the edge curve, also over seams.
void VekCouplingEdgeCrvSur::FollowEdge(const VekCrvParam ends[2], int steps) {
  pCurve_ = nullptr;
  double low[2], high[2], uv[2], before[2];
  surface_->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  onSurface_[0].GetParams(uv[0], uv[1]);
  std::copy_n(uv, 2, before);
  const bool isClosed[2] = {surface_->IsClosedU() != 0, surface_->IsClosedV() != 0};
  const double gap = GetGap() + GetFactory()->GetResolution();
  VekMathSetOfPointsND track(2);
  for (int i = 0; i <= steps; ++i) {
    VekCrvParam at;
    at.SetParam(i / double(steps), ends[0], ends[1]);
    if (!FollowPoint(edgeCurve_->EvalPoint(at), gap, uv)) return;
    for (int k = 0; k < 2; ++k) {
      const double period = high[k] - low[k];
      before[k] = uv[k] + (isClosed[k] ? period * std::round((before[k] - uv[k]) / period) : 0);
    }
    track.AddPoint(before);
  }
  pCurve_ = GetFactory()->CreatePSpline(track, 0, 1, surface_);
  if (pCurve_) onPCurve_[0] = pCurve_->GetStartLimit(), onPCurve_[1] = pCurve_->GetEndLimit();
}

void VekCouplingEdgeCrvSur::Merge(const VekCrvParam ends[2]) {
  const int level = GetOzmLevel(configuration_.Get(), "VekCouplingEdgeCrvSur::GetMergedCurve");
  const double resolution = GetFactory()->GetResolution(), gap = GetGap();
  VekEdgeCurveComputationCx2 computation(
      GetFactory(), level >= VekOzmVersionLevel_VariousBVQ_DeployConfigR19SP4 ? configuration_.Get() : nullptr,
      edgeCurve_, pCurve_);
  computation.SetParams(ends[0], ends[1], onPCurve_[0], onPCurve_[1]);
  // Without a limit the gap found may be wide, and then the curves correspond only roughly. No mapping is better than
  // one that leaves the edge curve.
  for (const bool isLimited : {false, true}) {
    if (isLimited) computation.SetMaxGap(resolution + gap);
    computation.Run();
    merged_ = computation.GetEdgeCurve();
    if (merged_ && merged_->ComputeMaxGap() <= kSampled * (gap + resolution)) break;
    GetFactory()->Remove(merged_);
    merged_ = nullptr;
  }
  // The curve on the surface is then the reference curve.
  if (!merged_ || !configuration_.Get() || level < VekOzmVersionLevel_PoseSur_RefCurveCouplingMergedCurve) return;
  VekCurve* const reference = merged_->GetRefCurve();
  if (reference == pCurve_) return;
  const std::unique_ptr<const VekMapX> map(merged_->CreateMapX(pCurve_, reference));
  if (!map) return;
  const VekMapX* maps[1] = {map.get()};
  VekEdgeCurve* const turned = VekGeoFactoryProtected::GetFactoryProtectedInterface(GetFactory())
                                   ->CreateMergedCurve(1, maps, merged_->GetMaxGap());
  if (!turned) return;
  GetFactory()->Remove(merged_);
  merged_ = turned;
}

VekPointOnEdgeCurve* VekCouplingEdgeCrvSur::GetCorrespondingPOEC(const VekPointOnEdgeCurve* point) {
  if (VekReportMissing(GetFactory(), pCurve_, merged_)) return nullptr;
  const int i = point == points_[0] ? 0 : point == points_[1] ? 1 : -1;
  if (i < 0 || !point) return nullptr;
  if (!corresponding_[i]) {
    VekCrvParam onEdge;
    point->GetParam(onEdge);
    corresponding_[i] = GetFactory()->CreatePointOnEdgeCurve(pCurve_, onPCurve_[i], merged_);
    if (merged_->IsOwning(edgeCurve_)) corresponding_[i]->SetParam(edgeCurve_, onEdge);
  }
  return corresponding_[i];
}
