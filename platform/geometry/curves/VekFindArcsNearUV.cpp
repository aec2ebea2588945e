/*
 * Bounds u and v of a p-curve over whole runs of arcs by interval evaluation, and drops a run at
 * once when these bounds lie too far from the place.
 */
#include "VekFindArcsNearUV.h"

#include <algorithm>

#include "VekMathFunctionX.h"
#include "VekPCurve.h"
#include "VekSurParam.h"
#include "VekVisitRuns.h"

std::vector<int> VekFindArcsNearUV(const VekPCurve& curve, const VekSurParam& place, int first, int last,
                                   double distance) {
  std::vector<int> found;
  const VekKnotVector* const knots = curve.GetParamReference()->GetKnotVector();
  // With a single arc isApart answers 0 without touching knots or equations, so a curve without
  // knots will do there.
  const int start = knots ? knots->GetFirstArc() : first;
  const double at[2] = {place.GetParamU(), place.GetParamV()};
  const VekMathFunctionX* uv[2];
  if (first < last) curve.GetEquationUV(uv[0], uv[1]);
  const auto isApart = [&](int from, int to) {
    double square = 0;
    for (int k = 0; k < 2 && first < last; ++k) {
      const VekMathInterval image = uv[k]->Eval(VekGetStretchOfArcs(*knots, from, to));
      // Zero inside the image: for an image from 2 to 5, a place at 7 has a gap of 2.
      const double gap = std::max({0., image.GetMin() - at[k], at[k] - image.GetMax()});
      square += gap * gap;
    }
    return square > distance * distance ? 1 : 0;
  };
  VekVisitRuns(first - start, last - start, isApart, [&](int arc, int, int answer) {
    if (answer == 0) found.push_back(start + arc);
  });
  return found;
}
