// Curves between starting points that no march can follow, and the choice among those that were found.

#include <algorithm>
#include <cmath>
#include <iterator>
#include <memory>

#include "VekHoldsBetween.h"
#include "VekMathConstants.h"
#include "VekMathVector.h"
#include "VekSurSurInits.h"
#include "VekSurSurResultCurveDeformation.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "pelmora/comparison/VekIdenticalSurSur.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekSurfaceTangentFrame.h"
#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"

namespace {

// Whether the surfaces clearly cross at two places and half way between them, away from all borders: marches can be
// trusted there.
bool IsSharpBetween(const VekSurSurPair& pair, const double* from, const double* to) {
  for (const double* const x : {from, to})
    for (int k = 0; k < 4; ++k)
      if (std::min(x[k] - pair.domain.GetMin(k), pair.domain.GetMax(k) - x[k]) * pair.speed[k] <= pair.resolution)
        return false;
  const auto isSharp = [&](double share) {
    double x[4];
    for (int k = 0; k < 4; ++k) x[k] = std::lerp(from[k], to[k], share);
    VekMathVector normals[2];
    for (int i = 0; i < 2; ++i) pair.surface[i]->EvalNormal(pair.CreateParam(i, x), normals[i]);
    return !((normals[0] ^ normals[1]).Norm() <= VekSurSurInits::kClearlySharp);
  };
  return isSharp(0) && isSharp(1) && VekHoldsBetween(isSharp);
}

// Whether the surfaces keep within the resolution as far as a distance around a place, where both have parts.
// Neighbours have only their border in common.
bool AreOneAround(const VekSurSurPair& pair, const double* x, double distance) {
  constexpr int kDirections = 16, kPlaces = 2 * kDirections, kOfBorder = 4;  // on two rings
  if (!pair.system->IsInSingularNeighbourhood(x)) return false;
  const VekSurfaceTangentFrame frame(pair.surface[0], pair.CreateParam(0, x));
  int common = 0;
  for (int i = 0; i < kPlaces; ++i) {
    const double angle = Vek2PI * i / kDirections, radius = i < kDirections ? distance : 0.2 * distance,
                 away[2] = {radius * std::cos(angle), radius * std::sin(angle)};
    double step[2], beside[4] = {x[0], x[1], x[2], x[3]};
    frame.ApplyInverseMetric(away, step);
    for (int k = 0; k < 2; ++k) beside[k] += step[k];
    if (!pair.IsInside(0, beside, pair.resolution)) continue;
    const bool isMet = pair.Project(0, beside);
    if (!pair.IsInside(1, beside, pair.resolution)) continue;
    if (!isMet) return false;
    ++common;
  }
  return common > kOfBorder;
}

}  // namespace

bool VekIntersectionSurSurWithInits::ComputeConfusion() {
  const VekSurSurPair& pair = *RequireWidePair();
  std::vector<const double*> places;
  for (const VekSurSurInits::Start& start : inits_->starts)
    if (start.isUsable && !start.isDone) places.push_back(start.x);
  if (places.size() < 2 || !inits_->triesConfusion) return false;
  // Only where no branch leaves any of them, or between two starts when the caller insists. Approximations of one face
  // cross or touch anywhere, but they stay within the resolution.
  constexpr double kAround = 0.25;
  const double around = kAround * pair.EvalPoint(places[0]).DistanceTo(pair.EvalPoint(places[1]));
  const bool isForced = inits_->forcesConfusion && inits_->spec == SpecInterOp;
  bool isLeft = false, agrees = true;
  for (const double* const x : places) {
    double tangents[4 * 3];
    int n = 0;
    pair.system->EvalTangents(x, n, tangents);
    const bool isHigh = pair.system->GetLastSingularPointClassification() == VekFunctionIntersectionSurSur::HigherOrder,
               isOne = n > 0 && AreOneAround(pair, x, around);
    if (n > 0 && !isOne && !isForced) return false;
    isLeft |= n > 0 && !isOne;
    agrees &= isOne || (n == 0 && isHigh);
  }
  if (isLeft && (places.size() > 2 || IsSharpBetween(pair, places[0], places[1]))) return false;
  if (agrees && !VekIdenticalSurSur::FilterSurfacesToTestTested(state_->surfaces[0], state_->surfaces[1])) {
    const std::unique_ptr<VekIdenticalSurSur> op(VekCreateIdentical(
        GetFactory(), state_->configuration.Get(), state_->surfaces[0], state_->surfaces[1], VekSkillRunNow));
    inits_->isConfused = op && op->IsIdentical();
  }
  const bool isJoined = ConnectOneInitExit(places.front(), inits_->isConfused ? places.back() : places[1]);
  inits_->isConfused |= isJoined;
  return isJoined;
}

// Connects both along the border of a surface that holds both, if there is one.
bool VekIntersectionSurSurWithInits::ConnectOneInitExit(const double* from, const double* to) {
  const VekSurSurPair& pair = *RequireWidePair();
  if (pair.IsSamePoint(from, to)) return false;
  int first = 0;
  for (int k = 3; k >= 0; --k)
    for (const double border : {pair.domain.GetMin(k), pair.domain.GetMax(k)})
      if (std::max(std::fabs(from[k] - border), std::fabs(to[k] - border)) * pair.speed[k] <= pair.resolution)
        first = k / 2;
  return ComputePlineSurface(first, from, to) || ComputePlineSurface(1 - first, from, to);
}

void VekIntersectionSurSurWithInits::ConnectInits() {
  const VekSurSurPair& pair = *RequireWidePair();
  const int first = inits_->FollowsFirst() ? inits_->FindFirst() : -1;
  if (first < 0) return;
  const VekSurSurInits::Start& start = inits_->starts[static_cast<size_t>(first)];
  for (size_t i = 0; i < inits_->starts.size(); ++i) {
    VekSurSurInits::Start& exit = inits_->starts[i];
    if (!exit.isUsable || static_cast<int>(i) == first ||
        std::ranges::any_of(state_->curves, [&](VekSurSurCurveRef& curve) { return curve->IsContaining(exit.x) != 0; }))
      continue;
    // Not against the direction in which the start is to be left.
    double tangents[4 * 3], along = 0;
    bool bothWays;
    const int n = ComputeTangents(static_cast<size_t>(first), tangents, bothWays);
    for (int k = 0; k < 4 && n == 1 && !bothWays; ++k)
      along += tangents[k] * (exit.x[k] - start.x[k]) * pair.speed[k] * pair.speed[k];
    if (along < 0) continue;
    if (ConnectOneInitExit(start.x, exit.x)) continue;
    // Perhaps the curve that was marched goes on to it.
    for (size_t k = 0; k < state_->curves.size(); ++k) {
      double end[4];
      state_->curves[k]->GetExtremity(false, end);
      if (!pair.IsSamePlace(end, start.x) && ConnectOneInitExit(end, exit.x)) break;
    }
  }
}

// Of the curves that come near it, the one that comes nearest, and not before its middle.
void VekIntersectionSurSurWithInits::TreatDeformations() {
  const VekSurSurPair& pair = *RequireWidePair();
  for (VekSurSurInits::Start& target : inits_->starts) {
    if (!target.isTarget) continue;
    const VekMathPoint place = pair.EvalPoint(target.x);
    size_t chosen = state_->curves.size();
    bool isAtStart = false;
    constexpr double kFarthest = 0.7;  // of the length
    double least = 1e300;
    for (size_t i = 0; i < state_->curves.size(); ++i) {
      const VekMathSetOfPointsND& track = *state_->curves[i]->GetDefinitionPoints();
      const int n = track.GetNumberOfPoints();
      bool isHeld[2] = {};  // ends at starting points stay: the last one, the first one
      for (const VekSurSurInits::Start& start : inits_->starts)
        for (const bool isFirst : {false, true})
          isHeld[isFirst] |= start.isUsable && pair.IsSamePlace(start.x, track[isFirst ? 0 : n - 1]);
      const double reach = kFarthest * state_->curves[i]->GetApproximateLength();
      for (int k = 0; k < n; ++k) {
        const double distance = pair.EvalPoint(track[k]).DistanceTo(place);
        const bool isFirst = 2 * k < n - 1;
        if (distance > reach || distance >= least || isHeld[isFirst]) continue;
        least = distance, chosen = i, isAtStart = isFirst;
      }
    }
    if (chosen == state_->curves.size()) continue;
    VekSurSurResultCurve& curve = *state_->curves[chosen].Get();
    if (isAtStart) curve.Reverse();
    auto bent = VekSurSurResultCurveDeformation::Create(RequireWidePair(), curve, target.x);
    if (bent && isAtStart) bent->Reverse();
    if (!bent && isAtStart) curve.Reverse();
    if (!bent || !bent->GetEdgeCurve(0)) continue;
    state_->curves[chosen] = VekSurSurCurveRef(bent.release());
    target.isUsable = true;  // it is met now
  }
}

void VekIntersectionSurSurWithInits::InterOpCheckAndCorrectSolution() {
  // With a help point before it, the place to start from is the second one.
  const int wanted = inits_->usesHelpPoint ? 1 : 0;
  const bool isStrict =
      inits_->usesHelpPoint || inits_->signs.empty() || inits_->signs[0] != VekIntersectionSignUnknown;
  for (size_t i = 0; i < state_->curves.size();) {
    VekSurSurInits::Visits& visits = inits_->visits[i];
    const bool begins = visits.numbers.GetFirst() == wanted, ends = visits.numbers.GetLast() == wanted;
    if (visits.numbers.Find(0) < 0 || (isStrict && !begins && !ends)) {
      state_->curves.erase(state_->curves.begin() + static_cast<long>(i));
      inits_->visits.erase(inits_->visits.begin() + static_cast<long>(i));
      continue;
    }
    if ((isStrict && !begins) != inits_->isReversed) {
      const double last = state_->curves[i]->GetDefinitionPoints()->GetNumberOfPoints() - 1;
      state_->curves[i]->Reverse();
      visits.numbers.Invert();
      std::ranges::reverse(visits.positions);
      for (double& position : visits.positions) position = last - position;
    }
    ++i;
  }
}

void VekIntersectionSurSurWithInits::ComputeBorderSolution(size_t init, const double* tangent) {
  const VekSurSurPair& pair = *RequireWidePair();
  const double* const x = inits_->starts[init].x;
  BorderWay ways[4];
  ClassifyBorderPointTangent(x, tangent, ways);
  for (int k = 0; k < 4; ++k) {
    if (ways[k] != BorderWay::Along) continue;
    const double low = pair.domain.GetMin(k), high = pair.domain.GetMax(k);
    const double border = x[k] - low < high - x[k] ? low : high;
    const size_t points = state_->points.size(), curves = state_->curves.size();
    IntersectFrontierSurface(k, border);
    state_->points.resize(std::min(points, state_->points.size()));  // only the curve through the start is wanted
    std::vector<VekSurSurCurveRef> found;
    std::move(state_->curves.begin() + static_cast<long>(curves), state_->curves.end(), std::back_inserter(found));
    state_->curves.erase(state_->curves.begin() + static_cast<long>(curves), state_->curves.end());
    const int along = k ^ 1;  // the unknown that runs on the border
    for (VekSurSurCurveRef& curve : found) {
      if (curve->IsContaining(x) == 0) continue;
      double ends[2][4];
      curve->GetExtremities(ends[0], ends[1]);
      for (const double* const end : ends) {
        const double way = end[along] - x[along];
        if (way * tangent[along] <= 0) continue;
        // To the next starting point.
        const double* target = end;
        for (const VekSurSurInits::Start& other : inits_->starts) {
          const double step = other.x[along] - x[along];
          const bool stops = other.isUsable && (!inits_->isNonCutting || other.sign == VekIntersectionSignExit);
          if (stops && step * way > 0 && std::fabs(step) < std::fabs(target[along] - x[along]) &&
              !pair.IsSamePlace(other.x, x) && curve->IsContaining(other.x) != 0)
            target = other.x;
        }
        if (!pair.IsSamePoint(x, target)) ComputePlineSurface(k / 2, x, target);
      }
      return;
    }
  }
}
