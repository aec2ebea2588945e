#include "VekHostParallelComputer.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>

#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekEuclidianParallelComputer.h"
#include "VekGeoOpInError.h"
#include "VekLaw.h"
#include "VekTolerance.h"
#include "VekTrackCutter.h"
#include "pelmora/blend/VekParallelComputer.h"
#include "pelmora/blend/VekParallelConnectTool.h"

static const VekParallelConnectTool& GetTool(const VekBlendInput& input) {
  return *static_cast<const VekParallelConnectTool*>(input.tool);
}

std::unique_ptr<VekConnectComputer> CreateParallelComputer(const VekBlendInput& input) {
  const VekConnectSupport &curve = input.supports[0], &surface = input.supports[1];
  VekCrvLimits onCurve = curve.GetCrvLimits();
  VekSurLimits onSurface = surface.GetSurLimits();
  std::shared_ptr<VekParallelComputer> places(
      const_cast<VekParallelConnectTool&>(GetTool(input))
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
      tool_(GetTool(input)) {
  // Hosts may know no places just before the borders: there the parallel goes straight on.
  const VekCrvLimits limits = input.supports[0].curve->GetLimits();
  const double scale = sides_[0].GetParamScale(), reach = 30 * tolerance_.Resolution();
  places_ = [known = places_, surface = sides_[1], low = limits.GetLowParam() * scale,
             high = limits.GetHighParam() * scale, reach](double t, double* uv, double* duv) {
    constexpr int kHalvings = 10;  // the way is as good as straight there
    if (known(t, uv, duv)) return true;
    for (double last : {std::max(t - reach, low), std::min(t + reach, high)}) {
      if (!known(last, uv, duv)) continue;
      double beyond = t;
      for (int k = 0; k < kHalvings; ++k) {
        const double middle = std::midpoint(last, beyond);
        (known(middle, uv, duv) ? last : beyond) = middle;
      }
      known(last, uv, duv);
      VekBlendContact contact;
      surface.Eval(uv, false, contact);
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

// Cuts where the places stop and turn back.
void VekHostParallelComputer::CutAtTurns() {
  RunUpwards(0);
  std::map<double, VekMathVector> ways;  // places are expensive, and steps share their ends
  const auto evalWay = [&](double t) {
    const auto [found, isNew] = ways.try_emplace(t);
    double uv[2], duv[2];
    VekBlendContact contact;
    if (!isNew || !places_(t, uv, duv)) return found->second;
    sides_[1].Eval(uv, false, contact);
    return found->second = contact.GetWay(duv);
  };
  const auto evalPlace = [&](double t) {
    double uv[2], duv[2];
    places_(t, uv, duv);
    return sides_[1].EvalPoint(uv);
  };
  // Two cusps may lie between neighbouring points. No way back is shorter than the resolution.
  const VekTrackCutter cutter = GetCutter();
  std::vector<double> cusps;
  for (const VekBlendTrack& track : tracks_) {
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
    return c[2] * (sides_[1].EvalPoint(x + 1) - c[0]) > c[1].SquareNorm() && evalWay(x[0]) * c[1] < 0;
  };
  if (tool_.GetCheckTwist() == VekParallelConnectTool::kRefuseTwists &&
      (!cusps.empty() || std::any_of(tracks_.begin(), tracks_.end(), isTwisted)))
    (new VekGeoOpInError("GeoOpInConnectTooLargeOffset_ERR_3050", "VekPelmora"))->Throw(__FILE__, __LINE__);
  for (const double cusp : cusps) CutWhere([cusp](const double* x) { return x[0] - cusp; });
}
