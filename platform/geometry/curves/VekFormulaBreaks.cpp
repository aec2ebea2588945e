#include "VekFormulaBreaks.h"

#include <algorithm>

#include "VekFollowEdgeCurves.h"
#include "VekKnotVector.h"
#include "VekPCurve.h"
#include "VekSurface.h"

void VekAddPatchCrossings(const VekCurve* curve, double low, double high, std::vector<double>& places) {
  curve = VekFollowEdgeCurves(curve);
  if (curve->IsATypeOf(VekPCurve::kType)) static_cast<const VekPCurve*>(curve)->FindPatchCrossings(low, high, places);
}

void VekAddFormulaBreaks(const VekCurve* curve, double low, double high, std::vector<double>& places) {
  curve = VekFollowEdgeCurves(curve);
  if (const VekKnotVector* knots = curve->GetKnotVector())
    for (int i = 0; i < knots->GetNumberOfKnots(); ++i)
      if (const double knot = knots->GetKnots()[i]; knot > low && knot < high) places.push_back(knot);
  VekAddPatchCrossings(curve, low, high, places);
}

std::vector<double> VekFindFormulaBreaks(const VekSurface& surface, int k, double low, double high) {
  std::vector<VekSurLine> lines;
  surface.FindLines(lines);
  std::vector<double> breaks;
  for (const VekSurLine& line : lines) {
    const double own = k == 0 ? line.a : line.b, other = k == 0 ? line.b : line.a;
    if (own == 0 || other != 0) continue;
    if (const double at = line.c / own; at > low && at < high) breaks.push_back(at);
  }
  std::sort(breaks.begin(), breaks.end());
  breaks.erase(std::unique(breaks.begin(), breaks.end()), breaks.end());
  return breaks;
}
