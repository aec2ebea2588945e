#include "VekNearestOnSurfaces.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekCurve.h"
#include "VekMultiSurface.h"
#include "VekSurface.h"
#include "VekTolerance.h"

VekNearestOnSurfaces::VekNearestOnSurfaces(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           VekMultiSurface* surfaces, VekInterruptFunction interrupt)
    : surfaces_(surfaces), nearest_(factory, configuration, VekMathPoint(), surfaces) {
  nearest_.EnableInterrupt(interrupt);
  for (int iu = 0; iu < surfaces->GetNumberOfSurfacesU(); ++iu)
    for (int iv = 0; iv < surfaces->GetNumberOfSurfacesV(); ++iv) {
      VekSurLimits part;
      const VekSurface* const surface = surfaces->GetSurface(iu, iv, part);
      double limits[4];
      part.GetExtremities(limits[0], limits[1], limits[2], limits[3]);
      std::vector<VekSurLine> inner;
      surface->FindLines(inner);
      for (const int k : {0, 1}) {
        std::vector<double> values = {limits[k], limits[k + 2]};
        for (const VekSurLine& line : inner) {
          const double own = k ? line.b : line.a, other = k ? line.a : line.b;
          if (own == 0 || other != 0) continue;
          if (const double value = line.c / own; value > limits[k] && value < limits[k + 2]) values.push_back(value);
        }
        lines_[k].push_back(std::move(values));
      }
    }
}

VekNearestPlace VekNearestOnSurfaces::Find(const VekMathPoint& point, const VekNearestPlace* before) {
  nearest_.CheckInterrupt();
  if (before && before->iu >= 0) {
    double u, v;
    surfaces_->ConvertLocalToGlobal(before->iu, before->iv, before->uv[0], before->uv[1], u, v);
    nearest_.SetGlobalInit(u, v, false);
  }
  nearest_.SetPoint(point);
  nearest_.Run();
  VekNearestPlace place;
  nearest_.GetResult(place.distance, place.iu, place.iv, place.uv[0], place.uv[1]);
  if (place.distance < 0) {
    place.distance = HUGE_VAL;
    return place;
  }
  VekSurLimits part;
  const VekSurface* const surface = surfaces_->GetSurface(place.iu, place.iv, part);
  constexpr double kOnLine = 0.01;  // resolutions: searches don't end on a crease exactly
  VekMathVector along[2];
  surface->EvalFirstDeriv(surface->CreateParam(place.uv[0], place.uv[1]), along[0], along[1]);
  const size_t cell = static_cast<size_t>(place.iu * surfaces_->GetNumberOfSurfacesV() + place.iv);
  for (const int k : {0, 1}) {
    const std::vector<double>& values = lines_[k][cell];
    double least = kOnLine * surface->GetToleranceObject().Resolution();
    for (size_t i = 0; i < values.size(); ++i)
      if (const double away = std::fabs(place.uv[k] - values[i]) * along[k].Norm(); away <= least)
        place.lines[k] = static_cast<int>(i), least = away;
    if (place.lines[k] >= 0) place.uv[k] = values[static_cast<size_t>(place.lines[k])];
  }
  place.point = surface->EvalPoint(surface->CreateParam(place.uv[0], place.uv[1]));
  // A seam is two borders in one: the search may end on either, and what follows it stays on one.
  for (const int k : {0, 1}) {
    if (!before || before->iu != place.iu || before->iv != place.iv || before->lines[k] < 0 || before->lines[k] > 1 ||
        place.lines[k] != 1 - before->lines[k])
      continue;
    double uv[2] = {place.uv[0], place.uv[1]};
    uv[k] = lines_[k][cell][static_cast<size_t>(before->lines[k])];
    if (surface->EvalPoint(surface->CreateParam(uv[0], uv[1])).DistanceTo(place.point) >
        kOnLine * surface->GetToleranceObject().Resolution())
      continue;
    place.uv[k] = uv[k], place.lines[k] = before->lines[k];
  }
  return place;
}

VekNearestPlace VekNearestOnSurfaces::Find(const VekCurve* curve, double w, const VekNearestPlace* before) {
  VekNearestPlace place = Find(curve->EvalPoint(curve->CreateParam(w)), before);
  place.w = w;
  return place;
}

VekNearestPlace VekNearestOnSurfaces::FindFarthest(const VekCurve* curve, const VekCrvLimits& limits) {
  constexpr int kSamplesOfArc = 8, kLeastSamples = 32;
  double low, high;
  int first, last;
  limits.GetLocalExtremities(low, high, first, last);
  const int samples = std::max(kLeastSamples, kSamplesOfArc * (last - first + 1));
  limits.GetExtremities(low, high);
  std::vector<VekKnownValue> known;
  VekNearestPlace place;
  for (int i = 0; i <= samples; ++i) {
    place = Find(curve, std::lerp(low, high, i / double(samples)), i ? &place : nullptr);
    known.push_back({place.w, place.distance});
  }
  constexpr double kLeast = 0.01;  // resolutions
  const auto measure = [&](double w) { return Find(curve, w, &place).distance; };
  return Find(curve, VekFindGreatest(measure, known, kLeast * curve->GetToleranceObject().Resolution()).at, &place);
}
