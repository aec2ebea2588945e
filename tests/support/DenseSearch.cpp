#include "DenseSearch.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekMathPoint.h"

std::vector<DenseFoot> FindFeetDensely(const VekCurve* curve, const VekCrvLimits& limits, const VekMathPoint& point,
                                       int samplesPerArc) {
  const double low = limits.GetLowParam(), high = limits.GetHighParam();
  const auto distance = [&](double t) { return curve->EvalPoint(curve->CreateParam(t)).DistanceTo(point); };
  // Even steps over each arc, so that short arcs are seen as well as long ones.
  std::vector<double> t = {low};
  double local[2];
  int first, last;
  limits.GetLocalExtremities(local[0], local[1], first, last);
  for (int arc = first; arc <= last; ++arc) {
    VekCrvLimits span;
    curve->GetInternalArcLimits(arc, span);
    const double from = std::max(low, span.GetLowParam());
    const double to = arc == last ? high : std::min(high, span.GetHighParam());
    for (int i = 1; i <= samplesPerArc; ++i) t.push_back(from + (to - from) * i / samplesPerArc);
  }
  t.back() = high;
  std::vector<double> d;
  for (const double value : t) d.push_back(distance(value));

  std::vector<DenseFoot> feet;
  constexpr double kGolden = 0.381966011250105;
  for (size_t i = 0; i < t.size(); ++i) {
    if ((i > 0 && d[i - 1] < d[i]) || (i + 1 < t.size() && d[i + 1] <= d[i])) continue;
    double a = t[i > 0 ? i - 1 : i], b = t[i + 1 < t.size() ? i + 1 : i], x = t[i], fx = d[i];
    for (int k = 0; k < 60; ++k) {
      const double y = x - a > b - x ? x - kGolden * (x - a) : x + kGolden * (b - x), fy = distance(y);
      if (fy < fx)
        (y < x ? b : a) = x, x = y, fx = fy;
      else
        (y < x ? a : b) = y;
    }
    feet.push_back({x, fx});
  }
  return feet;
}

DenseFoot GetNearest(const std::vector<DenseFoot>& feet) {
  return *std::min_element(feet.begin(), feet.end(),
                           [](const DenseFoot& a, const DenseFoot& b) { return a.distance < b.distance; });
}
