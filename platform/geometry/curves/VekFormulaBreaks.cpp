#include "VekFormulaBreaks.h"

#include "VekFollowEdgeCurves.h"
#include "VekKnotVector.h"
#include "VekPCurve.h"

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
