/*
 * Collects the parameters between which a curve or surface keeps to one smooth formula. Curves are
 * first followed through their edge curves; then knots, places between waves and patch crossings
 * are appended, in that order and not sorted as a whole. For a surface, its lines of constant u or
 * v are taken and, along u, the waves of its profile; that list is sorted and has no duplicates.
 */
#include "VekFormulaBreaks.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekCrvLimits.h"
#include "VekFindLinesNear.h"
#include "VekFollowEdgeCurves.h"
#include "VekKnotVector.h"
#include "VekMathConstants.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekPCurveEquation.h"
#include "VekRevolutionSurface.h"
#include "VekSurface.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"

void VekAddPatchCrossings(const VekCurve* curve, double low, double high, std::vector<double>& places) {
  curve = VekFollowEdgeCurves(curve);
  if (curve->IsATypeOf(VekPCurve::kType)) static_cast<const VekPCurve*>(curve)->FindPatchCrossings(low, high, places);
}

// Appends places between which a function has one inflection at most, and more only where no wave is visible.
static void PartInflections(const VekMathFunctionX& f, double low, double high, double visible,
                            std::vector<double>& places) {
  const VekMathInterval part(low, high);
  const double middle = std::midpoint(low, high), width = high - low;
  const auto hasSign = [](const VekMathInterval& image) { return image.GetMin() > 0 || image.GetMax() < 0; };
  const VekMathInterval bend = f.EvalSecondDeriv(part);
  const double most = std::max(std::fabs(bend.GetMin()), std::fabs(bend.GetMax()));
  // A function leaves its chord by at most an eighth of its largest second derivative times the
  // width squared: 8 over a width of 0.1 gives 0.01. Below the visible size no wave matters.
  // Without a finite bound the search ends as well.
  if (!std::isfinite(most) || most >= VekMathInfinite || 0.125 * most * width * width <= visible) return;
  // A second derivative of one sign has no inflection, and a third of one sign lets the second
  // pass zero only once. The last test ends the halving when no number is left between the bounds.
  if (hasSign(bend) || hasSign(f.EvalThirdDeriv(part)) || !(low < middle && middle < high)) return;
  PartInflections(f, low, middle, visible, places);
  // Appended between the two halves, so that the places increase; VekAddWaves compares neighbours
  // and relies on it.
  places.push_back(middle);
  PartInflections(f, middle, high, visible, places);
}

// One formula may have any number of waves. Appends a place close behind each inflection if there are more of them than
// in a usual arc.
void VekAddWaves(const VekCurve* curve, double low, double high, std::vector<double>& places) {
  curve = VekFollowEdgeCurves(curve);
  if (!curve->IsATypeOf(VekPCurveEquation::kType)) return;
  const VekCrvLimits whole = curve->GetMaxLimits();
  low = std::max(low, whole.GetLowParam()), high = std::min(high, whole.GetHighParam());
  if (!(low < high)) return;
  // The second derivative that bends a function by just the visible size over the whole range, by
  // the same rule of an eighth.
  const double visible = curve->GetToleranceObject().Epsg(), flat = 8 * visible / ((high - low) * (high - low));
  const VekMathFunctionX* f[2];
  static_cast<const VekPCurveEquation*>(curve)->GetEquationUV(f[0], f[1]);
  constexpr size_t kUsual = 4;
  for (const VekMathFunctionX* own : f) {
    std::vector<double> all = {low}, waves;
    PartInflections(*own, low, high, visible, all);
    double side = 0;
    for (const double place : all) {
      const double bend = own->EvalSecondDeriv(place);
      // Flat places keep the last sign: bends of 2, 0, -1 and 3 give waves at the third and fourth
      // place.
      if (std::fabs(bend) <= flat) continue;
      if (side * bend < 0) waves.push_back(place);
      side = bend;
    }
    // Judged for u and v separately, so the places of v may start again from below those of u.
    if (waves.size() > kUsual) places.insert(places.end(), waves.begin(), waves.end());
  }
}

void VekAddFormulaBreaks(const VekCurve* curve, double low, double high, std::vector<double>& places) {
  curve = VekFollowEdgeCurves(curve);
  if (const VekKnotVector* knots = curve->GetKnotVector())
    for (int i = 0; i < knots->GetNumberOfKnots(); ++i)
      if (const double knot = knots->GetKnots()[i]; knot > low && knot < high) places.push_back(knot);
  VekAddWaves(curve, low, high, places);
  VekAddPatchCrossings(curve, low, high, places);
}

const VekCurve* VekGetProfile(const VekSurface& surface) {
  const VekSurface* const basic = surface.GetBasicSurface();
  const VekCurve* profile = nullptr;
  if (const auto* const wall = dynamic_cast<const VekTabulatedCylinder*>(basic)) profile = wall->GetProfile();
  if (const auto* const turned = dynamic_cast<const VekRevolutionSurface*>(basic)) profile = turned->GetProfile();
  return profile ? VekFollowEdgeCurves(profile) : nullptr;
}

std::vector<double> VekFindFormulaBreaks(const VekSurface& surface, int k, double low, double high) {
  // In the other direction the range shrinks to 0, which is enough because only lines that are
  // constant along k are kept below.
  const double lows[2] = {k == 0 ? low : 0, k == 0 ? 0 : low}, highs[2] = {k == 0 ? high : 0, k == 0 ? 0 : high};
  std::vector<VekSurLine> lines;
  VekFindLinesNear(surface, lows, highs, lines);
  std::vector<double> breaks;
  for (const VekSurLine& line : lines) {
    const double own = k == 0 ? line.a : line.b, other = k == 0 ? line.b : line.a;
    if (own == 0 || other != 0) continue;
    // A line with a = 2, b = 0 and c = 6 lies at u = 3.
    if (const double at = line.c / own; at > low && at < high) breaks.push_back(at);
  }
  if (const VekCurve* const profile = k == 0 ? VekGetProfile(surface) : nullptr)
    VekAddWaves(profile, low, high, breaks);
  std::sort(breaks.begin(), breaks.end());
  breaks.erase(std::unique(breaks.begin(), breaks.end()), breaks.end());
  return breaks;
}
