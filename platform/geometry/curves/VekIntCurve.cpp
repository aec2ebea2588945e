/*
 * Handles an edge curve whose members may include curves on two surfaces. GetMarchedParams takes
 * the reference curve as the first, finds the second through GetOtherPCurve and tabulates both at
 * the same places along the edge.
 */
#include "VekIntCurve.h"

#include "VekEdgeCurveReading.h"
#include "VekGeometryKind.h"
#include "VekKnotVector.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekSurParam.h"

VekIntCurve::VekIntCurve(VekGeoFactory* holder, std::vector<std::unique_ptr<VekMapX>> maps, double gap)
    : VekEdgeCurve(holder, std::move(maps), gap) {}

VekPCurve* VekIntCurve::GetOtherPCurve(const VekPCurve* member) const {
  if (!IsOwning(member)) return nullptr;
  for (VekCurve* curve = GetNextCurve(nullptr); curve; curve = GetNextCurve(curve))
    if (curve != member)
      if (auto* other = dynamic_cast<VekPCurve*>(curve)) return other;
  return nullptr;
}

void VekIntCurve::GetMarchedParams(VekMathSetOfPointsND& rows) const {
  const auto* first = dynamic_cast<const VekPCurve*>(GetRefCurve());
  const VekPCurve* second = first ? GetOtherPCurve(first) : nullptr;
  rows = VekMathSetOfPointsND(5);
  // The rows are already emptied here, so a caller without two such curves gets none.
  if (!second) return VekOzmnull();
  const VekCrvLimits limits = GetMaxLimits();
  const VekKnotVector* knots = first->GetKnotVector();
  std::vector<double> params = {limits.GetLowParam()};
  // Strict comparisons drop repeated knots and those at or outside the limits: limits 0 to 4 with
  // knots -1, 0, 2, 4 give 0, 2, 4.
  for (int i = 0; knots && i < knots->GetNumberOfKnots(); ++i)
    if (const double t = knots->GetKnots()[i]; t > params.back() && t < limits.GetHighParam()) params.push_back(t);
  params.push_back(limits.GetHighParam());
  for (const double t : params) {
    const VekCrvParam param = CreateParam(t);
    VekCrvParam other;
    // The second curve may run in its own parameter, so t is converted first.
    GetEquivalentParam(param, this, second, other);
    VekSurParam a, b;
    first->GetSurParam(param, a);
    second->GetSurParam(other, b);
    const double row[5] = {t, a.GetParamU(), a.GetParamV(), b.GetParamU(), b.GetParamV()};
    rows.AddPoint(row);
  }
}

VekGeometry* VekIntCurve::Read(VekGeometryReader& in) { return ReadEdgeCurve<VekIntCurve>(in); }
static const VekGeometryKind kind(VekIntCurve::kType, "VekIntCurve", &VekIntCurve::Read);
