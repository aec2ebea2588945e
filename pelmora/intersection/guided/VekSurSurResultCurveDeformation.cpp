/*
 * Bends the end of an intersection curve to a target beside it, and builds edge curves from
 * p-curves that may lie apart. Create turns the curve into rows of parameter, place and two
 * derivatives, samples its distance to the target, and then tries places to leave it, from near to
 * far. For each try it finds a step, replaces the rest of the curve by one arc and measures the
 * gap there. The first try that passes becomes the result, and CreateIntCurve later lets the gap
 * between its p-curves decide which kind of edge curve is made.
 */
#include "VekSurSurResultCurveDeformation.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "VekBisect.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekLeastJerk.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathVector.h"
#include "VekMergedCurve.h"
#include "VekPCurve.h"
#include "VekSpreadOverArcs.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

// The curves are compared at equal fractions of their limits, so both must run the same way, and
// each low limit must differ from the high one.
VekEdgeCurve* VekCreateWideIntCurve(VekGeoFactory* factory, VekPCurve* first, VekPCurve* second) {
  const VekCrvLimits limits[2] = {first->GetLimits(), second->GetLimits()};
  constexpr int kSamples = 50;
  double gap = 0;
  for (const int own : {0, 1}) {  // the gap may be wide in a short arc of either curve
    const double low = limits[own].GetLowParam(), high = limits[own].GetHighParam();
    for (const double t : VekSpreadOverArcs(own ? second : first, low, high, kSamples)) {
      VekCrvParam at[2];
      // With first limits 0 to 2, t = 0.5 gives the fraction 0.25, and both curves are evaluated a
      // quarter of the way along.
      for (int side = 0; side < 2; ++side) at[side].SetParam((t - low) / (high - low), limits[side]);
      gap = std::max(gap, first->EvalPoint(at[0]).DistanceTo(second->EvalPoint(at[1])));
    }
  }
  VekGeoFactoryProtected* const inner = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory);
  // The merged curve is told the measured gap; a pair that stays within the resolution at the
  // samples needs none.
  if (gap <= factory->GetResolution()) return inner->CreateIntCurve(first, second);
  VekMathSetOfPointsND ends(2);
  const double rows[2][2] = {{limits[0].GetLowParam(), limits[1].GetLowParam()},
                             {limits[0].GetHighParam(), limits[1].GetHighParam()}};
  // Each row pairs one parameter of either curve: start with start, end with end.
  for (const auto& row : rows) ends.AddPoint(row);
  return inner->CreateMergedCurve(first, limits[0], second, limits[1], ends, gap);
}

// The last arc may open a gap beyond the resolution, so the kind of edge curve must depend on what
// is measured.
VekEdgeCurve* VekSurSurResultCurveDeformation::CreateIntCurve() {
  return VekCreateWideIntCurve(GetPair().factory, GetPCurve(0, 0), GetPCurve(1, 0));
}

namespace {

// Flat arrays with one entry in params and four in each of the others for a row: row k begins at 4
// * k.
struct Rows {
  std::vector<double> params, x, first, second;
  int Count() const { return static_cast<int>(params.size()); }
  void Add(double param, const double* place, const double* d1, const double* d2) {
    params.push_back(param);
    x.insert(x.end(), place, place + 4), first.insert(first.end(), d1, d1 + 4), second.insert(second.end(), d2, d2 + 4);
  }
  // The view points into the vectors. A later Add may move them, so a fresh view is taken for each
  // evaluation.
  VekTrackRows View() { return {params.data(), Count(), 4, x.data(), first.data(), second.data()}; }
};

// Without construction data, and when the curve is no line in both parameter planes, the rows stay
// empty and Create gives up.
Rows ReadRows(VekSurSurResultCurve& curve) {
  Rows rows;
  const double none[4] = {};
  if (!curve.IsPLinePLine() && curve.GetConstructionParams()) {
    for (int i = 0; i < curve.GetConstructionParams()->GetNumberOfPoints(); ++i)
      rows.Add((*curve.GetConstructionParams())[i][0], (*curve.GetConstructionPoints())[i],
               (*curve.GetConstructionFirstDerivatives())[i], (*curve.GetConstructionSecondDerivatives())[i]);
  } else if (curve.IsPLinePLine()) {
    double ends[2][4], chord[4], length = 0;
    curve.GetExtremities(ends[0], ends[1]);
    for (int k = 0; k < 4; ++k) chord[k] = ends[1][k] - ends[0][k], length += chord[k] * chord[k];
    length = std::sqrt(length);
    for (double& value : chord) value /= length;
    // A line becomes one arc with its length as parameter. A chord of (3, 4, 0, 0) gives the
    // parameters 0 and 5 and the derivative (0.6, 0.8, 0, 0) at both ends.
    rows.Add(0, ends[0], chord, none), rows.Add(length, ends[1], chord, none);
  }
  return rows;
}

// A place on a curve and how far it is from the target.
struct Sample {
  int arc;
  double param, distance;
};

std::vector<Sample> SampleDistances(const VekSurSurPair& pair, Rows& rows, const VekMathPoint& goal) {
  constexpr int kSamplesOfArc = 32;
  std::vector<Sample> samples;
  double x[4];
  // Samples follow the curve in order, which the walk back in Create needs. The end of an arc is
  // left to the next one, so the very last place of the curve is not sampled.
  for (int arc = 0; arc + 1 < rows.Count(); ++arc)
    for (int i = 0; i < kSamplesOfArc; ++i) {
      const auto a = static_cast<size_t>(arc);
      const double param = std::lerp(rows.params[a], rows.params[a + 1], double(i) / kSamplesOfArc);
      VekEvalTrack(rows.View(), arc, param, x);
      samples.push_back({arc, param, pair.EvalPoint(x).DistanceTo(goal)});
    }
  return samples;
}

// The step by parameter from a place with its derivative to the goal; nothing when the curve does not lead there.
std::optional<double> FindStep(const VekSurSurPair& pair, const double x[4], const double first[4],
                               const VekMathPoint& goal) {
  constexpr double kCosine = 0.92387953251128674;  // 22.5 degrees
  double step = 0;
  bool leadsThere = true;
  for (int side = 0; side < 2; ++side) {
    VekMathVector u, v;
    pair.surface[side]->EvalFirstDeriv(pair.CreateParam(side, x), u, v);
    const VekMathVector tangent = u * first[2 * side] + v * first[2 * side + 1];
    const VekMathVector away = goal - pair.EvalPoint(side, x);
    // The curve must head for the goal on both surfaces, within 22.5 degrees. A vanishing tangent
    // also fails here, and the step that it spoils below is then never returned.
    leadsThere &= tangent * away >= kCosine * tangent.Norm() * away.Norm() && tangent.Norm() > 0;
    // The mean over both surfaces of distance divided by speed: 2 / 4 and 3 / 5 give 0.55. The new
    // arc thus keeps about the speed of the curve.
    step += 0.5 * away.Norm() / tangent.Norm();
  }
  if (!leadsThere) return std::nullopt;
  return step;
}

// The curve up to a place on one of its arcs, then one arc of the length `step` to the target.
Rows BendToTarget(Rows& rows, int arc, double param, double step, const double* target) {
  double x[4], first[4], second[4], ahead[4];
  VekEvalTrack(rows.View(), arc, param, x, first, second);
  Rows bent;
  for (int k = 0; k <= arc; ++k) {
    const auto row = static_cast<size_t>(k);
    // Rows closer to the leaving place than a thousandth of the step are dropped, as they would
    // make a tiny arc. With a step of 2 and a leaving place at 2, a row at 1.999 goes. The first
    // row stays in any case.
    if (param - rows.params[row] > 1e-3 * step || k == 0)
      bent.Add(rows.params[row], &rows.x[4 * row], &rows.first[4 * row], &rows.second[4 * row]);
  }
  bent.Add(param, x, first, second);
  // The derivative at the target is the chord divided by the step, the mean speed of the new arc.
  for (int k = 0; k < 4; ++k) ahead[k] = (target[k] - x[k]) / step;
  const double none[4] = {};
  bent.Add(param + step, target, ahead, none);
  return bent;
}

// The largest distance between both surfaces along the last arc, which starts at `param`.
double MeasureLastGap(const VekSurSurPair& pair, Rows& bent, double param, double step) {
  constexpr int kChecks = 6;
  double gap = 0, x[4];
  // Only the five places inside the arc are checked: the target itself may lie beside the
  // intersection. The last arc has the index Count() - 2, because n rows bound n - 1 arcs.
  for (int k = 1; k < kChecks; ++k) {
    VekEvalTrack(bent.View(), bent.Count() - 2, param + step * k / kChecks, x);
    gap = std::max(gap, pair.ComputeGap(x));
  }
  return gap;
}

}  // namespace

std::unique_ptr<VekSurSurResultCurveDeformation> VekSurSurResultCurveDeformation::Create(
    std::shared_ptr<VekSurSurPair> owned, VekSurSurResultCurve& curve, const double* target) {
  constexpr double kNearest = 20;    // in resolutions
  constexpr double kFarthest = 0.5;  // of the way from the start
  constexpr int kDistances = 30;
  constexpr double kWidest = 0.1;  // gap, in a model of scale 1
  const VekSurSurPair& pair = *owned;
  Rows rows = ReadRows(curve);
  if (rows.Count() < 2) return nullptr;
  const VekMathPoint goal = pair.EvalPoint(target);
  const double way = pair.EvalPoint(rows.x.data()).DistanceTo(goal);
  // When the target is less than 40 resolutions from the start of the curve, nearest exceeds
  // farthest, the loop does not run and the result is null.
  const double nearest = kNearest * pair.resolution, farthest = kFarthest * way;
  // Of places at one distance the last one counts, because the curve may pass the target more than once.
  const std::vector<Sample> samples = SampleDistances(pair, rows, goal);
  const auto closest = std::min_element(samples.begin(), samples.end(),
                                        [](const Sample& a, const Sample& b) { return a.distance < b.distance; });
  for (int i = 0; i <= kDistances && nearest <= farthest; ++i) {
    // There are 31 distances in rising order, so the first success leaves the curve as late as
    // possible. With a resolution of 0.001 and a way of 10 they run from 0.02 to 5.
    const double wanted = std::lerp(nearest, farthest, double(i) / kDistances);
    auto at = closest;
    while (at != samples.begin() && at->distance < wanted) --at;
    // Even the start of the curve is nearer than wanted.
    if (at->distance < wanted) continue;
    // The place itself lies between two samples.
    const double next = at + 1 != samples.end() && at != closest ? (at + 1)->param : at->param;
    double x[4], first[4];
    // Besides its answer, this leaves the last place tried in x.
    const auto isFar = [&](double t) {
      VekEvalTrack(rows.View(), at->arc, t, x);
      return pair.EvalPoint(x).DistanceTo(goal) >= wanted;
    };
    // The sample at at->param is far enough. If the next one belongs to the following arc, its
    // parameter is the end of this arc, so the search stays within at->arc. When the closest
    // sample is itself far enough, both bounds are equal and the curve is left there.
    const double low = VekBisect(at->param, next, isFar).inside;
    // The search may have ended on another place than low, so x is evaluated again, now with its
    // derivative.
    VekEvalTrack(rows.View(), at->arc, low, x, first);
    const std::optional<double> step = FindStep(pair, x, first, goal);
    if (!step) continue;
    Rows bent = BendToTarget(rows, at->arc, low, *step, target);
    // A try that fails here or above only leads on to the next, larger distance.
    if (MeasureLastGap(pair, bent, low, *step) > kWidest * pair.tolerance.Scale()) continue;

    auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
    std::unique_ptr<VekMathSetOfPointsND> data[4];
    // The parameters have one coordinate; places and both derivatives have four.
    for (int k = 0; k < 4; ++k) data[k] = std::make_unique<VekMathSetOfPointsND>(k == 0 ? 1 : 4, bent.Count());
    for (size_t k = 0; k < bent.params.size(); ++k) {
      track->AddPointWithVector(&bent.x[4 * k], &bent.first[4 * k]);
      data[0]->AddPoint(&bent.params[k]), data[1]->AddPoint(&bent.x[4 * k]);
      data[2]->AddPoint(&bent.first[4 * k]), data[3]->AddPoint(&bent.second[4 * k]);
    }
    std::unique_ptr<VekSurSurResultCurveDeformation> result(new VekSurSurResultCurveDeformation(
        std::move(owned), std::move(track), VekIntersectionSurSurGen::CurveMarched));
    // The result takes over the four sets, in the order of parameters, places, first and second
    // derivatives.
    result->SetConstructionData(data[0].release(), data[1].release(), data[2].release(), data[3].release());
    return result;
  }
  return nullptr;
}
