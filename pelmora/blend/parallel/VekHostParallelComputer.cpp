#include "VekHostParallelComputer.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "VekBisect.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekEuclidianParallelComputer.h"
#include "VekFormulaBreaks.h"
#include "VekGeoOpInError.h"
#include "VekLaw.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekOzmVersionLevels.h"
#include "VekTolerance.h"
#include "VekTrackCutter.h"
#include "pelmora/blend/VekParallelComputer.h"
#include "pelmora/blend/VekParallelConnectTool.h"

// How far a parallel goes on beyond the last place that its host knows, and how far when it reaches a border of the
// surface there; in resolutions.
constexpr double kStraightOn = 30, kToBorder = 500;

static const VekParallelConnectTool& ReadTool(const VekBlendInput& input) {
  return *static_cast<const VekParallelConnectTool*>(input.tool);
}

std::unique_ptr<VekConnectComputer> CreateParallelComputer(const VekBlendInput& input) {
  const VekConnectSupport &curve = input.supports[0], &surface = input.supports[1];
  VekCrvLimits onCurve = curve.GetCrvLimits();
  VekSurLimits onSurface = surface.GetSurLimits();
  std::shared_ptr<VekParallelComputer> places(
      const_cast<VekParallelConnectTool&>(ReadTool(input))
          .GetComputer(curve.curve, onCurve, curve.orientation, curve.marked != 0, surface.surface, onSurface,
                       surface.orientation, surface.marked != 0, const_cast<VekMathSetOfPointsND*>(input.inits), 0));
  if (places && places->GetExplicitSystem()) return std::make_unique<VekHostParallelComputer>(input, std::move(places));
  return std::make_unique<VekEuclidianParallelComputer>(input);
}

VekHostParallelComputer::VekHostParallelComputer(const VekBlendInput& input, std::shared_ptr<VekParallelComputer> host)
    : VekExplicitComputer(input,
                          [host = std::move(host)](double t, double* uv, double* duv) {
                            return host->GetExplicitSystem()->EvalExplicitPointAndTangent(t, uv, duv) &&
                                   std::isfinite(uv[0] + uv[1] + duv[0] + duv[1]);
                          }),
      tool_(ReadTool(input)),
      ways_(std::make_shared<std::vector<Way>>()) {
  // Hosts may know no places just before the borders: there the parallel goes straight on.
  const VekCrvLimits limits = input.supports[0].curve->GetLimits();
  const double scale = sides_[0].GetParamScale(), reach = kStraightOn * tolerance_.Resolution();
  places_ = [known = places_, ways = ways_, surface = sides_[1], low = limits.GetLowParam() * scale,
             high = limits.GetHighParam() * scale, reach](double t, double* uv, double* duv) {
    constexpr int kHalvings = 10;  // the way is as good as straight there
    if (known(t, uv, duv)) return true;
    for (const Way& way : *ways)
      if (way.Has(t)) return way.Eval(t, uv, duv), true;
    for (double last : {std::max(t - reach, low), std::min(t + reach, high)}) {
      if (!known(last, uv, duv)) continue;
      last = VekBisect<kHalvings>(last, t, [&](double at) { return known(at, uv, duv); }).inside;
      known(last, uv, duv);
      const VekBlendContact contact = surface.Eval(uv, false);
      if (contact.GetWay(duv).Norm() * std::fabs(t - last) > reach) continue;
      for (int k = 0; k < 2; ++k) uv[k] += duv[k] * (t - last);
      return true;
    }
    return false;
  };
}

double VekHostParallelComputer::GetReach() const {
  double low = 0, high = 0;
  if (const VekLaw* const law = tool_.GetRadius()) law->GetValueRange(low, high);
  return std::max({std::fabs(low), std::fabs(high), tolerance_.Resolution()});
}

void VekHostParallelComputer::Way::Eval(double t, double* place, double* along) const {
  const double step = t - from;
  for (int k = 0; k < 2; ++k)
    place[k] = uv[k] + (speed[k] + 0.5 * bend[k] * step) * step, along[k] = speed[k] + bend[k] * step;
}

// Returns false when the track does not end just before a border. Until that is clear it asks the host for no place.
bool VekHostParallelComputer::FindWayToBorder(const VekBlendTrack& track, bool atEnd, Way& way) const {
  constexpr double kBent = 1.1;  // the most that a way is longer than a straight one
  if ((atEnd ? track.endDiagnostic : track.startDiagnostic) != VekMathStopInsideDomain) return false;
  double x[3], tangent[3], uv[2], along[2];
  track.points->GetPointWithVector(atEnd ? track.points->GetNumberOfPoints() - 1 : 0, x, tangent);
  for (int k = 0; k < 2; ++k) way.speed[k] = tangent[1 + k] / tangent[0], way.bend[k] = 0;
  const VekBlendContact contact = sides_[1].Eval(x + 1, false);
  const double speed = contact.GetWay(way.speed).Norm(), sense = atEnd ? 1 : -1;
  if (!(speed > tolerance_.MinLength() && std::isfinite(speed))) return false;
  // The march has already gone straight on from the last known place.
  const double unit = sense * tolerance_.Resolution() / speed, reach = kToBorder * unit;
  way.from = x[0] - kStraightOn * unit;
  for (int k = 0; k < 2; ++k) way.uv[k] = x[1 + k] - way.speed[k] * (x[0] - way.from);
  const auto clamp = [this](double t) { return std::clamp(t, extendedDomain_.GetMin(0), extendedDomain_.GetMax(0)); };
  const auto leaves = [&](double t) {
    way.Eval(t, uv, along);
    for (int k = 0; k < 2; ++k)
      if (uv[k] < extendedDomain_.GetMin(1 + k) || uv[k] > extendedDomain_.GetMax(1 + k)) return true;
    return false;
  };
  if (!leaves(way.from + reach)) return false;
  // It bends on as before that place.
  const double back = clamp(way.from - reach);
  if (sense * (way.from - back) > 0 && places_(back, uv, along))
    for (int k = 0; k < 2; ++k) way.bend[k] = (way.speed[k] - along[k]) / (way.from - back);
  const double farthest = clamp(way.from + kBent * reach);
  way.to = leaves(farthest) ? VekBisect(x[0], farthest, [&](double at) { return !leaves(at); }).inside : farthest;
  return std::fabs(way.to - x[0]) > tolerance_.Epsg();
}

void VekHostParallelComputer::GoOnToBorders() {
  if (GetOzmLevel(configuration_, "VekParallelCutter::GeodesicExtrapol") <
      VekOzmVersionLevel_GeodesicParallel_BorderPoints)
    return;
  for (VekBlendTrack& track : tracks_)
    for (const bool atEnd : {false, true}) {
      Way way;
      if (!FindWayToBorder(track, atEnd, way)) continue;
      const auto insert = [&](double t) {
        double x[3] = {t}, tangent[3] = {1};
        way.Eval(t, x + 1, tangent + 1);
        const double length = std::hypot(tangent[0], tangent[1], tangent[2]);
        for (double& value : tangent) value /= length;
        track.points->InsertPointWithVector(x, tangent, atEnd ? track.points->GetNumberOfPoints() : 0);
      };
      const double last = track.GetEnd(atEnd)[0];
      track.points->RemovePoint(atEnd ? track.points->GetNumberOfPoints() - 1 : 0);
      insert(last), insert(way.to);
      (atEnd ? track.endDiagnostic : track.startDiagnostic) = VekMathStopByDomain;
      ways_->push_back(way);
    }
  if (!ways_->empty()) MakeEquation();  // the other one remembers that there was no place
}

// Where a line runs into an arc as narrow as the distance, or narrower, the parallel stops or turns back at once.
std::vector<double> VekHostParallelComputer::FindKinks(int side) const {
  constexpr double kStanding = 1e-3;  // a smaller part of the speed on the other side is none
  std::vector<double> kinks = VekConnectComputer::FindKinks(side), leaps;
  const double scale = sides_[side].GetParamScale(), aside = 10 * tolerance_.Epsg();
  VekAddFormulaBreaks(sides_[side].GetCurve(), domain_.GetMin(sides_.GetParam(side)) / scale,
                      domain_.GetMax(sides_.GetParam(side)) / scale, leaps);
  for (const double leap : leaps) {
    VekMathVector ways[2];
    int known = 0;
    for (const double way : {-aside, aside}) {
      double uv[2], duv[2];
      if (!places_(leap * scale + way, uv, duv)) break;
      const VekBlendContact contact = sides_[1].Eval(uv, false);
      ways[known++] = contact.GetWay(duv);
    }
    if (known == 2 && ways[0] * ways[1] <= kStanding * std::max(ways[0].SquareNorm(), ways[1].SquareNorm()))
      kinks.push_back(leap * scale);
  }
  return kinks;
}

// Cuts where the places stop and turn back.
void VekHostParallelComputer::CutAtTurns() {
  RunUpwards(0);
  GoOnToBorders();
  std::map<double, VekMathVector> ways;  // places are expensive, and steps share their ends
  const auto evalWay = [&](double t) {
    const auto [found, isNew] = ways.try_emplace(t);
    double uv[2], duv[2];
    if (!isNew || !places_(t, uv, duv)) return found->second;
    const VekBlendContact contact = sides_[1].Eval(uv, false);
    return found->second = contact.GetWay(duv);
  };
  const auto evalPlace = [&](double t) {
    double uv[2], duv[2];
    places_(t, uv, duv);
    return sides_[1].EvalPoint(uv);
  };
  // In the centre of its circle a parallel runs neither on nor back.
  const auto isResting = [&](const VekBlendTrack& track) {
    const VekMathVector place = sides_[1].EvalPoint((*track.points)[0] + 1);
    for (int k = 1; k < track.points->GetNumberOfPoints(); ++k)
      if ((sides_[1].EvalPoint((*track.points)[k] + 1) - place).Norm() > tolerance_.Resolution()) return false;
    return true;
  };
  // Two cusps may lie between neighbouring points. No way back is shorter than the resolution.
  const VekTrackCutter cutter = GetCutter();
  std::vector<double> cusps;
  for (const VekBlendTrack& track : tracks_) {
    if (isResting(track)) continue;
    const size_t known = cusps.size();
    const double end = (*track.points)[track.points->GetNumberOfPoints() - 1][0];
    for (int k = 1; k < track.points->GetNumberOfPoints(); ++k) {
      const double *const from = (*track.points)[k - 1], *const to = (*track.points)[k];
      const VekMathVector before = evalWay(from[0]);
      const auto compare = [&](const double* x) {  // asks the host for no place beyond the end
        return before * (x[0] > end ? 2 * evalWay(end) - evalWay(2 * end - x[0]) : evalWay(x[0]));
      };
      for (const double part : cutter.FindSignChanges(*track.points, k - 1, compare)) {
        double cusp[3], tangent[3];
        if (!cutter.EvalBetween(from, to, part, cusp, tangent)) continue;
        if (cusps.size() > known &&
            (sides_[1].EvalPoint(cusp + 1) - evalPlace(cusps.back())).Norm() <= tolerance_.Resolution())
          cusps.pop_back();
        else
          cusps.push_back(cusp[0]);
      }
    }
  }
  const auto isTwisted = [&](const VekBlendTrack& track) {  // beyond the centres of curvature all along
    const double* const x = (*track.points)[track.points->GetNumberOfPoints() / 2];
    VekMathVector c[3];
    sides_[0].EvalCurve(x[0], c, 2);
    return c[2] * (sides_[1].EvalPoint(x + 1) - c[0]) > c[1].SquareNorm() && evalWay(x[0]) * c[1] < 0 &&
           !isResting(track);
  };
  if (tool_.GetCheckTwist() == VekParallelConnectTool::kRefuseTwists &&
      (!cusps.empty() || std::any_of(tracks_.begin(), tracks_.end(), isTwisted)))
    (new VekGeoOpInError("GeoOpInConnectTooLargeOffset_ERR_3050", "VekPelmora"))->Throw(__FILE__, __LINE__);
  if (!cusps.empty()) CutAt(0, std::move(cusps));
}
