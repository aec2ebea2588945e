#include "VekStraightRidges.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>
#include <utility>

#include "VekBisect.h"
#include "VekFindPeak.h"
#include "VekFormulaBreaks.h"
#include "VekSpreadOverArcs.h"

namespace {

using Track = VekMathSetOfPointsNDWithVectors;

constexpr double kSameRidge = 1e-7;  // radians: ridges can't be solved for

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
  return plane.GetAngleError(x) <= kSameRidge;
}

// Whether the iso line at a value of unknown k has the wanted angle all the way between two values of the other one.
static bool IsRidgeBetween(const VekReflectPlane& plane, int k, double at, double from, double to) {
  constexpr double kBetween = 0.4871;  // lines may cross it at both ends, and half way
  return HasAngle(plane, k, at, std::lerp(from, to, kBetween)) && HasAngle(plane, k, at, from) &&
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
                                                  const std::vector<VekSmoothCell>& patches) {
  constexpr int kSamples = 32, kLeastPlaces = 10;
  constexpr double kSteepest = 2;  // of the largest leap from one sample to the next: between them it changes by less
  constexpr double kMet = 1e-14;   // a search would end a little beside such a sample, where the floor is flat
  constexpr double kAcross = 0.4871;  // of a patch: a ridge may turn aside in all others
  constexpr double kAside = 0.4;      // of a patch: nearer to a flat floor the angle hardly changes, as in a region
  std::vector<VekReflectTrack> tracks;
  for (int k = 0; k < 2; ++k) {
    const double low = plane.domain.GetMin(k), high = plane.domain.GetMax(k);
    const std::vector<double> along =
        VekSpreadOverArcs(plane.surface, 1 - k, plane.domain.GetMin(1 - k), plane.domain.GetMax(1 - k), kLeastPlaces);
    std::set<double> known;
    const auto findKnown = [&](double from, double to) {
      const auto next = known.lower_bound(from);
      return next != known.end() && *next <= to ? &*next : nullptr;
    };
    for (const VekSmoothCell& patch : patches) {
      const auto error = [&](double at) {
        double x[2];
        x[k] = at, x[1 - k] = std::lerp(patch.low[1 - k], patch.high[1 - k], kAcross);
        return plane.GetAngleError(x);
      };
      // Most places with the angle lie on lines that cross the patch. Only ridges are looked for all along the surface.
      const auto isRidge = [&](double at) {
        for (auto to = std::upper_bound(along.begin(), along.end(), patch.low[1 - k]);
             to != along.end() && *(to - 1) < patch.high[1 - k]; ++to)
          if (IsRidgeBetween(plane, k, at, *(to - 1), *to)) return true;
        return false;
      };
      double places[kSamples + 1], errors[kSamples + 1];
      for (int i = 0; i <= kSamples; ++i)
        errors[i] = error(places[i] = std::lerp(patch.low[k], patch.high[k], i / double{kSamples}));
      double leap = 0;
      for (int i = 0; i < kSamples; ++i) leap = std::max(leap, std::fabs(errors[i + 1] - errors[i]));
      for (int i = 0; i <= kSamples; ++i) {
        if (errors[i] > kSameRidge + kSteepest * leap) continue;
        const double before = i > 0 ? errors[i - 1] : HUGE_VAL, after = i < kSamples ? errors[i + 1] : HUGE_VAL;
        if (before < errors[i] || after <= errors[i]) continue;
        // On a flat floor rounding decides where the lowest place is. It may lie in the next patch.
        const double step = places[1] - places[0];
        const double* const other = findKnown(places[i] - step, places[i] + step);
        if (other && error(*other) <= kSameRidge) continue;
        const double from = places[std::max(i - 1, 0)], to = places[std::min(i + 1, kSamples)];
        double at = errors[i] <= kMet ? places[i] : VekFindPeak([&](double t) { return -error(t); }, from, to, 80);
        for (const double border : {low, high})
          if (std::fabs(at - border) * plane.speed[k] <= 1e-3 * plane.resolution) at = border;
        const double near = plane.resolution / plane.speed[k];
        if (error(at) > kSameRidge || findKnown(at - near, at + near) || !isRidge(at)) continue;
        known.insert(at);
        AddRidge(plane, k, at, kAside * (patch.high[k] - patch.low[k]), along, tracks);
      }
    }
  }
  return tracks;
}
