#include "VekStraightRidges.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <set>
#include <utility>

#include "VekBisect.h"
#include "VekFindPeak.h"
#include "VekFormulaBreaks.h"
#include "VekHoldsBetween.h"
#include "VekSettleOnRidge.h"
#include "VekSpreadOverArcs.h"

namespace {

using Track = VekMathSetOfPointsNDWithVectors;

}  // namespace

// Along the iso line at a value of unknown k.
static VekReflectTrack MakeIsoTrack(int k, double at, double from, double to) {
  constexpr int kPlaces = 11;
  auto track = std::make_unique<Track>(2);
  for (int i = 0; i < kPlaces; ++i) {
    double x[2], tangent[2];
    x[k] = at, tangent[k] = 0, tangent[1 - k] = 1;
    x[1 - k] = std::lerp(from, to, i / (kPlaces - 1.));
    track->AddPointWithVector(x, tangent);
  }
  return track;
}

static bool HasAngle(const VekReflectPlane& plane, int k, double across, double along) {
  double x[2];
  x[k] = across, x[1 - k] = along;
  return plane.GetAngleError(x) <= VekReflectPlane::kSameAngle;
}

// Whether the iso line at a value of unknown k has the wanted angle all the way between two values of the other one.
static bool IsRidgeBetween(const VekReflectPlane& plane, int k, double at, double from, double to) {
  // Lines may cross it at both ends, and half way.
  return HasAngle(plane, k, at, std::lerp(from, to, kVekShares[0])) && HasAngle(plane, k, at, from) &&
         HasAngle(plane, k, at, to);
}

// Adds the parts of the iso line at a value of unknown k that have the wanted angle, while the surface beside them has
// others. `places`: where to look along it. `aside`: how far beside it, as a step of unknown k.
static void AddRidge(const VekReflectPlane& plane, int k, double at, double aside, const std::vector<double>& places,
                     std::vector<VekReflectTrack>& tracks) {
  const auto isOn = [&](double along) { return HasAngle(plane, k, at, along); };
  const size_t last = places.size() - 1;
  for (size_t from = 0, to; from < last; from = to + 1) {
    for (to = from; to < last && IsRidgeBetween(plane, k, at, places[to], places[to + 1]); ++to) continue;
    if (to == from) continue;
    const auto isInRegion = [&](double beside) {
      return beside >= plane.domain.GetMin(k) && beside <= plane.domain.GetMax(k) &&
             std::all_of(&places[from], &places[to] + 1,
                         [&](double along) { return HasAngle(plane, k, beside, along); });
    };
    if (isInRegion(at - aside) || isInRegion(at + aside)) continue;
    const double start = from > 0 ? VekBisect(places[from], places[from - 1], isOn).inside : places[from],
                 end = to < last ? VekBisect(places[to], places[to + 1], isOn).inside : places[to];
    tracks.push_back(MakeIsoTrack(k, at, start, end));
  }
}

void VekKeepPartsOfRidges(const VekReflectPlane& plane, std::vector<VekReflectTrack>& ridges,
                          const std::function<VekPartOfRidge(const Track&)>& judge) {
  std::vector<VekReflectTrack> kept;
  for (const VekReflectTrack& ridge : ridges) {
    const double *const start = (*ridge)[0], *const end = (*ridge)[ridge->GetNumberOfPoints() - 1];
    const int k = start[0] == end[0] ? 0 : 1;
    std::vector<double> borders = VekFindFormulaBreaks(*plane.surface, 1 - k, start[1 - k], end[1 - k]);
    borders.push_back(end[1 - k]);
    double from = start[1 - k], to = from;  // of the part
    bool isWanted = false;
    const auto close = [&] {
      if (isWanted) kept.push_back(MakeIsoTrack(k, start[k], from, to));
      isWanted = false;
    };
    for (const double border : borders) {
      if ((border - to) * plane.speed[1 - k] <= plane.resolution) continue;
      const VekPartOfRidge part = judge(*MakeIsoTrack(k, start[k], to, border));
      if (part == VekPartOfRidge::kNone) close(), from = border;
      isWanted = isWanted || part == VekPartOfRidge::kWanted;
      to = border;
    }
    close();
  }
  ridges = std::move(kept);
}

std::vector<VekReflectTrack> VekFindReflectRidges(const VekReflectPlane& plane,
                                                  const std::vector<VekSmoothCell>& patches,
                                                  std::vector<VekReflectTouch>& touches) {
  constexpr int kLeastPlaces = 10;
  constexpr double kAside = 0.4;      // of a patch: nearer to a flat floor the angle hardly changes, as in a region
  constexpr double kReach = 1. / 32;  // of a patch, at least
  std::vector<VekReflectTrack> tracks;
  for (int k = 0; k < 2; ++k) {
    const double low = plane.domain.GetMin(k), high = plane.domain.GetMax(k), speed = plane.speed[k];
    const std::vector<double> along =
        VekSpreadOverArcs(plane.surface, 1 - k, plane.domain.GetMin(1 - k), plane.domain.GetMax(1 - k), kLeastPlaces);
    std::set<double> known;
    const auto getError = [&](const VekSmoothCell& patch, double at) {
      double x[2];
      x[k] = at, x[1 - k] = std::lerp(patch.low[1 - k], patch.high[1 - k], kVekShares[0]);
      return plane.GetAngleError(x);
    };
    const auto look = [&](const VekSmoothCell& patch, double at) {
      for (const double border : {low, high})
        if (std::fabs(at - border) * speed <= 1e-3 * plane.resolution) at = border;
      const auto next = known.lower_bound(at - plane.resolution / speed);
      if (getError(patch, at) > VekReflectPlane::kSameAngle ||
          (next != known.end() && *next <= at + plane.resolution / speed))
        return;
      // Most places with the angle lie on lines that cross the patch. Only ridges are looked for all along the surface.
      auto to = std::upper_bound(along.begin(), along.end(), patch.low[1 - k]);
      while (to != along.end() && *(to - 1) < patch.high[1 - k] && !IsRidgeBetween(plane, k, at, *(to - 1), *to)) ++to;
      if (to == along.end() || *(to - 1) >= patch.high[1 - k]) return;
      known.insert(at);
      AddRidge(plane, k, at, kAside * (patch.high[k] - patch.low[k]), along, tracks);
    };
    std::map<std::pair<double, double>, std::set<double>> tried;  // by patches: a ridge has many touches
    for (const VekReflectTouch& touch : touches) tried[{touch.patch.low[0], touch.patch.low[1]}];
    for (const VekSmoothCell& patch : patches)
      if (!plane.isLevel || tried.contains({patch.low[0], patch.low[1]}))  // else borders have no touches of their own
        for (const double border : {patch.low[k], std::nextafter(patch.high[k], low)}) look(patch, border);
    std::erase_if(touches, [&](const VekReflectTouch& touch) {
      const VekSmoothCell& patch = touch.patch;
      const double at = touch.place[k],
                   reach = std::max(2 * touch.size / speed, kReach * (patch.high[k] - patch.low[k]));
      const auto isOnRidge = [&] {
        const auto next = known.lower_bound(at - reach);
        return next != known.end() && *next <= at + reach && getError(patch, *next) <= VekReflectPlane::kSameAngle;
      };
      if (isOnRidge()) return true;
      std::set<double>& others = tried[{patch.low[0], patch.low[1]}];
      const auto other = others.lower_bound(at - 0.25 * reach);
      if (other != others.end() && *other <= at + 0.25 * reach) return false;
      others.insert(at);
      const auto found = VekSettleOnRidge([&](double d) { return getError(patch, at + d / speed); }, plane.isLevel,
                                          reach * speed, plane.resolution, kRidgeExactness * plane.resolution);
      if (!found) {  // another one is too near to settle between both sides
        look(patch, at);
        return isOnRidge();
      }
      const double settled = at + found->at / speed, near = plane.resolution / speed;
      // That is the middle of a flat floor. Where the normal turns fast, the lowest place is more exact.
      look(patch, getError(patch, settled) <= VekReflectPlane::kSameAngle
                      ? settled
                      : VekFindPeak([&](double t) { return -getError(patch, t); }, settled - near, settled + near, 60));
      return isOnRidge();
    });
  }
  return tracks;
}
