/*
 * Finds the parameters at which a curve in the parameter plane of a surface passes a given point
 * within the resolution. Arcs near the point are picked first, then AddNearestPlaces minimizes the
 * squared distance on each of them. PCurveContainsSurParam discards places that are too far away,
 * merges those that belong to one passage, and hands back the rest.
 */
#include <vector>

#include "VekFindArcsNearUV.h"
#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrList.h"
#include "VekMathAttrTolObject.h"
#include "VekMathAttributeNames.h"
#include "VekMathCombinationX.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSumSquareX.h"
#include "VekPCurve.h"
#include "VekSetOfCrvParams.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoUtility.h"

namespace {

// The distance stays squared, so it can be compared with the squared resolution without a root.
struct Passage {
  VekCrvParam param;
  double squareDistance;
};

// The places of one arc between two local values, ends included, where the arc comes closest to the point in the
// parameter plane.
void AddNearestPlaces(const VekPCurve& pcurve, int arc, const VekMathInterval& range, const VekSurParam& point,
                      const VekMathAttrList& attributes, VekSoftwareConfiguration* configuration,
                      std::vector<Passage>& passages) {
  const VekMathFunctionX *u, *v;
  pcurve.GetArcEquationUV(arc, u, v);
  // An arc that lacks an equation adds no places.
  if (!u || !v) return;
  // The offsets from the point in u and v, whose squares are summed. For the point (1, 2) and a
  // place (1.3, 2.4) this gives 0.09 + 0.16 = 0.25.
  const VekMathCombinationX du(u, 1, -point.GetParamU()), dv(v, 1, -point.GetParamV());
  const VekMathFunctionX* const offsets[] = {&du, &dv};
  const VekMathSumSquareX squareDistance(2, offsets);
  VekMathSetOfPointsND minima(1);
  squareDistance.Minimize(range, minima, &attributes, configuration);
  for (int i = 0; i < minima.GetNumberOfPoints(); ++i)
    passages.push_back({pcurve.CreateParam(minima[i][0], arc), squareDistance.Eval(minima[i][0])});
}

}  // namespace

VekBoolean VekGeoUtility::PCurveContainsSurParam(VekGeoFactory* /*factory*/, VekSoftwareConfiguration* configuration,
                                                 const VekPCurve* pcurve, const VekSurParam& param,
                                                 VekSetOfCrvParams& curveParams, const VekTolerance& tolerance) {
  // A point that refers to another surface cannot be compared in u and v. On this return
  // curveParams keeps its former content.
  if (!pcurve || pcurve->GetSurface()->GetParamReference() != param.GetReference()) return 0;
  const double most = tolerance.SquareResolution();
  VekMathAttrTolObject withTolerance(tolerance);
  // The minimizer is given the same bound that the filter below uses. The filter still decides
  // what is kept.
  VekMathAttrDoubleValue limitValue(AttrFunctionXLimitValue, most);
  VekMathAttrList attributes;
  attributes.AddAttribute(withTolerance);
  attributes.AddAttribute(limitValue);

  std::vector<Passage> passages;
  const VekCrvLimits limits = pcurve->GetLimits();
  double low, high;
  int first, last;
  limits.GetLocalExtremities(low, high, first, last);
  // Arcs are sought a little farther out than places are accepted, so that one right at the bound
  // is not missed.
  for (const int arc : VekFindArcsNearUV(*pcurve, param, first, last, tolerance.Resolution() + tolerance.Epsg())) {
    const VekCrvLimits whole = pcurve->GetArcLimits(arc);
    // The local ends apply only to the outer arcs. With arcs 2 to 4, arc 2 starts at low, arc 3 is
    // taken whole and arc 4 stops at high; a single arc gets both ends.
    const VekMathInterval range(arc == first ? low : whole.GetLow().GetLocalParam(),
                                arc == last ? high : whole.GetHigh().GetLocalParam());
    AddNearestPlaces(*pcurve, arc, range, param, attributes, configuration, passages);
  }

  // Places between which the curve stays near the point are one passage, and its nearest place is kept. The two sides
  // of a joint are the usual case.
  const auto isNear = [&](double global) {
    const VekSurParam place = pcurve->GetSurParam(pcurve->CreateParam(global));
    return place.SquareDistanceTo(param) <= most;
  };
  std::vector<Passage> kept;
  for (const Passage& passage : passages) {
    if (passage.squareDistance > most) continue;
    // Nearness is judged at the middle between two parameters. At a joint both sides have
    // practically the same parameter, so the middle is near too and they merge. Only the last kept
    // passage is compared, which relies on the passages following each other along the curve.
    if (!kept.empty() && isNear(0.5 * (kept.back().param.GetParam() + passage.param.GetParam()))) {
      if (passage.squareDistance < kept.back().squareDistance) kept.back() = passage;
    } else {
      kept.push_back(passage);
    }
  }
  // Replaced even if nothing was kept, so a search without success returns an empty set.
  curveParams = VekSetOfCrvParams();
  for (const Passage& passage : kept) curveParams.Add(passage.param);
  return !kept.empty();
}
