#include "VekEdgeCurveGapUtil.h"

#include <algorithm>

#include "VekEdgeCurve.h"
#include "VekMapX.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"

double VekMeasureGap(const VekMapX& map, const VekCrvLimits& onRef) {
  const VekCurve *const ref = map.GetRefCurve(), *const curve = map.GetCurve();
  if (!ref || !curve || ref == curve || onRef.IsEmpty()) return 0;
  const double low = onRef.GetLowParam(), length = onRef.GetHighParam() - low;
  const auto distance = [&](double t) {
    const VekCrvParam param = ref->CreateParam(t);
    VekCrvParam image;
    map.GetEquivalentParam(ref, param, image);
    return ref->EvalPoint(param).DistanceTo(curve->EvalPoint(image));
  };
  // Some samples an arc, then a closer look around the largest.
  const int samples = std::clamp(6 * std::max(ref->GetNumberOfArcs(), curve->GetNumberOfArcs()), 24, 600);
  double most = 0, at = low;
  for (int i = 0; i <= samples; ++i) {
    const double t = i == samples ? onRef.GetHighParam() : low + length * i / samples;
    if (const double d = distance(t); d > most) most = d, at = t;
  }
  double step = 0.5 * length / samples;
  for (int i = 0; i < 12; ++i, step *= 0.5)
    for (const double t : {at - step, at + step})
      if (t > low && t < low + length)
        if (const double d = distance(t); d > most) most = d, at = t;
  return most;
}

double VekEdgeCurveGapUtil::ComputeMaxGap(const VekEdgeCurve* edgeCurve, const VekCrvLimits* limits) {
  const VekCrvLimits range = limits ? *limits : edgeCurve->GetLimits();
  double most = 0;
  for (const VekCurve* member = edgeCurve->GetNextCurve(edgeCurve->GetRefCurve()); member;
       member = edgeCurve->GetNextCurve(member))
    most = std::max(most, VekMeasureGap(*edgeCurve->GetMapX(member), range));
  return most;
}

int VekFatEdgeFixed(const VekSoftwareConfiguration* configuration, int) {
  return GetOzmLevel(configuration, "VekFatEdgeFixed") >= 2;
}
