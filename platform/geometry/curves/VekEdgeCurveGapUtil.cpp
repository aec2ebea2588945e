/*
 * Measures how far apart the two curves of a mapping run, by sampling matching points and
 * searching more closely around the high samples. The utility class applies this to the mappings
 * of an edge curve and keeps the largest result. Each member is compared with the reference only,
 * so two members 0.01 off on opposite sides give 0.01, though they lie 0.02 apart.
 */
#include "VekEdgeCurveGapUtil.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "VekEdgeCurve.h"
#include "VekFormulaBreaks.h"
#include "VekMapX.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmVersionLevels.h"
#include "VekSetOfPointsMapX.h"
#include "VekSoftwareConfiguration.h"

double VekMeasureGap(const VekMapX& map, const VekCrvLimits& onRef) {
  const VekCurve *const ref = map.GetRefCurve(), *const curve = map.GetCurve();
  if (!ref || !curve || ref == curve || onRef.IsEmpty()) return 0;
  const double low = onRef.GetLowParam(), high = onRef.GetHighParam(), length = high - low;
  const auto carry = [&](const VekCurve* from, double t) {
    VekCrvParam image;
    map.GetEquivalentParam(from, from->CreateParam(t), image);
    return image;
  };
  const auto distance = [&](double t) {
    return ref->EvalPoint(ref->CreateParam(t)).DistanceTo(curve->EvalPoint(carry(ref, t)));
  };

  std::vector<double> places{low, high}, onCurve;
  VekAddFormulaBreaks(ref, low, high, places);
  // A reversed mapping gives falling ends, hence the sorting. The list form of minmax returns
  // values, so nothing refers to the temporaries.
  const auto [from, to] = std::minmax({carry(ref, low).GetParam(), carry(ref, high).GetParam()});
  VekAddFormulaBreaks(curve, from, to, onCurve);
  for (const double w : onCurve) places.push_back(carry(curve, w).GetParam());
  if (map.GetMapType() == VekMapXSetOfPoints) {
    const std::unique_ptr<VekMathSetOfPointsND> pairs(
        static_cast<const VekSetOfPointsMapX&>(map).CreateMathSetOfPointsND());
    for (int i = 0; i < pairs->GetNumberOfPoints(); ++i) places.push_back((*pairs)[i][0]);
  }
  // Places carried back from the other curve can fall outside the range; the negated test also
  // removes NaN.
  std::erase_if(places, [&](double t) { return !(t >= low && t <= high); });
  constexpr size_t kFewest = 24;
  // The maximum keeps the unsigned difference from wrapping. With only the two ends, 22 places are
  // added at steps of length / 23.
  const size_t more = std::max(kFewest, places.size()) - places.size();
  for (size_t i = 1; i <= more; ++i)
    places.push_back(low + length * static_cast<double>(i) / static_cast<double>(more + 1));
  std::sort(places.begin(), places.end());
  // Leaves no piece of zero width, by which the slopes below would divide.
  places.erase(std::unique(places.begin(), places.end(), [&](double a, double b) { return b - a <= 1e-12 * length; }),
               places.end());

  // Three samples inside each piece, then a closer look where one is higher than its neighbours.
  constexpr int kInside = 3;
  struct Sample {
    double t, distance;
  };
  std::vector<Sample> samples;
  for (size_t i = 0; i < places.size(); ++i) {
    samples.push_back({places[i], distance(places[i])});
    if (i + 1 == places.size()) break;
    for (int k = 1; k <= kInside; ++k) {
      const double t = places[i] + (places[i + 1] - places[i]) * k / (kInside + 1);
      samples.push_back({t, distance(t)});
    }
  }
  double most = 0;
  for (const Sample& sample : samples) most = std::max(most, sample.distance);
  constexpr double kMayGrow = 0.7;
  for (size_t i = 1; i + 1 < samples.size(); ++i) {
    Sample low = samples[i - 1], top = samples[i], high = samples[i + 1];
    // Only a local peak that reaches 70 percent of the largest distance so far is refined.
    if (top.distance < kMayGrow * most || top.distance < low.distance || top.distance < high.distance) continue;
    constexpr int kSteps = 2;
    for (int k = 0; k < kSteps; ++k) {  // to the top of a parabola
      const double rise = (top.distance - low.distance) / (top.t - low.t),
                   fall = (top.distance - high.distance) / (high.t - top.t);
      if (!(rise + fall > 0)) break;
      // Distances 0, 3, 2 at t = 0, 1, 2 give rise 3 and fall 1, so the top is at 0.5 * (0 + 1 +
      // 0.75 * 2) = 1.25.
      const double t = 0.5 * (low.t + top.t + rise / (rise + fall) * (high.t - low.t));
      const Sample next{t, distance(t)};
      if (t == top.t || next.distance <= top.distance) break;
      (t < top.t ? high : low) = top, top = next;
    }
    most = std::max(most, top.distance);
  }
  return most;
}

double VekEdgeCurveGapUtil::ComputeMaxGap(const VekEdgeCurve* edgeCurve, const VekCrvLimits* limits) {
  const VekCrvLimits range = limits ? *limits : edgeCurve->GetLimits();
  double most = 0;
  // Starts after the reference, so a single curve gives 0.
  for (const VekCurve* member = edgeCurve->GetNextCurve(edgeCurve->GetRefCurve()); member;
       member = edgeCurve->GetNextCurve(member))
    most = std::max(most, VekMeasureGap(*edgeCurve->GetMapX(member), range));
  return most;
}

int VekFatEdgeFixed(const VekSoftwareConfiguration* configuration, int) {
  return GetOzmLevel(configuration, "VekFatEdgeFixed") >= 2;
}
