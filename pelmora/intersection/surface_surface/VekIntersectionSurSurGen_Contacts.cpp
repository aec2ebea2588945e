// Curves along which surfaces only touch.

#include <algorithm>
#include <cmath>

#include "VekCommonNormal.h"
#include "VekCurvesByPlace.h"
#include "VekFunctionContactSurSur.h"
#include "VekIsBesideContact.h"
#include "VekMarchToPoles.h"
#include "VekMathSetOfPointsND.h"
#include "VekPlacesInSpace.h"
#include "VekSurSurState.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

// Whether a track ends on a border that it doesn't run along.
bool ReachesBorder(const VekSurSurPair& pair, const VekMathIntervalND& part, const double* end, const double* inner) {
  const double near = pair.tolerance.Epsg();
  for (int k = 0; k < 4; ++k)
    if (pair.IsOnBorder(part, k, end[k], near) && std::fabs(inner[k] - end[k]) * pair.speed[k] > near) return true;
  return false;
}

// Whether the surfaces touch all along a line of contact. Where they dip in farther, the curves in which they cross are
// the answer.
bool IsOneContactAlong(const VekSurSurCurveRef& line) {
  const VekMathSetOfPointsND& track = *line->GetDefinitionPoints();
  for (int i = 0; i < track.GetNumberOfPoints(); ++i)
    if (!VekIsOneContactHere(line->GetPair(), track[i])) return false;
  return true;
}

}  // namespace

// Surfaces that dip into each other by very little cross on both sides of a contact. Mostly no march is needed: the
// curves there have other starts, too.
bool VekIntersectionSurSurGen::MarchCrossingBeside(VekSurSurResultPoint* start, VekCurvesByPlace& byPlace) {
  const VekSurSurPair& pair = RequirePair();
  double x[4], tangents[4 * 3], foot[4];
  int n = 0;
  start->GetUVRS(x);
  if (std::any_of(state_->curves.begin(), state_->curves.end(), [&](const VekSurSurCurveRef& curve) {
        return curve->GetCreatorFlag() != CurveOnBorder &&
               pair.FindFoot(*curve->GetDefinitionPoints(), x, foot) <= 2 * kBesideContact * pair.resolution;
      }))
    return true;
  if (!VekIsThinCrossing(pair, x)) {
    // A long slim loop turns back only at its tips, where the surfaces are nearly parallel.
    if (!SeeFlatCrossing(x)) return true;
    start->SetStatus(VekSurSurResultPoint::Fresh);
    MarchFlatCrossing(start, byPlace);
    return true;
  }
  // They cross so near the contact that the search takes all for one place, and the contact stands for the curves.
  start->SetStatus(VekSurSurResultPoint::Fresh);
  ComputeMarchingTangent(x, n, tangents);
  if (start->GetSingularPointType() != VekFunctionIntersectionSurSur::OneTangent) return true;
  start->SetTangent(tangents);
  return MarchContact(start);
}

// A line of contact only touches the seam that it crosses, so that what follows may have no start. `passed`: places at
// which such lines went on.
void VekIntersectionSurSurGen::GoOnBeyondSeam(VekSurSurResultCurve& contact, bool isStart, VekPlacesInSpace& passed) {
  if (!contact.IsContact()) return;
  const VekSurSurPair& pair = RequirePair();
  constexpr double kAlong = 0.01;  // the sine of an angle with the seam
  const double near = kBesideContact * pair.resolution;
  double end[4], tangent[4], x[4], beyond[4];
  contact.GetExtremity(isStart, end), contact.GetTangentAtExtremity(isStart, tangent, true);
  std::copy_n(end, 4, x);
  int crossed = -1;  // the unknown of a seam; both surfaces may have one there
  for (int k = 0; k < 4; ++k)
    if (!pair.RunsAlong(k, tangent, kAlong) && pair.CrossSeam(k, x)) crossed = k;
  if (crossed < 0) return;
  const VekMathPoint place = pair.EvalPoint(end);
  bool isPassed = false;
  passed.VisitNear(place, near, [&](size_t) { isPassed = true; });
  if (isPassed) return;
  passed.Add(place);
  const auto beginsThere = [&](const VekSurSurCurveRef& curve) {
    double ends[2][4];
    curve->GetExtremities(ends[0], ends[1]);
    return curve->IsContact() && std::ranges::any_of(ends, [&](const double* other) {
             return std::fabs(other[crossed] - x[crossed]) * pair.speed[crossed] <= near &&
                    pair.EvalPoint(other).DistanceTo(place) <= near;
           });
  };
  VekMathVector along;
  if (std::ranges::any_of(state_->curves, beginsThere) ||
      !pair.system->Compute3DTangentFrom4DTangent(end, tangent, along) ||
      !pair.system->Compute4DTangentFrom3DTangent(along, x, beyond))
    return;
  VekSurSurResultPoint start(GetFactory(), state_->configuration.Get(), state_->surfaces[0], state_->surfaces[1], x,
                             PtBothWays);
  start.SetTangent(beyond);
  const auto known = static_cast<std::ptrdiff_t>(state_->curves.size());
  MarchContact(&start, false);
  if (!std::all_of(state_->curves.begin() + known, state_->curves.end(), IsOneContactAlong))
    state_->curves.erase(state_->curves.begin() + known, state_->curves.end());
}

// Surfaces that were approximated touch along a line only as exactly as they were made: the gap between them ripples
// along it. Each place with a common normal looks like a contact by itself then, or like a crossing of two branches.
bool VekIntersectionSurSurGen::FollowRidge(VekSurSurResultPoint* start, VekCurvesByPlace& byPlace) {
  const VekSurSurPair& pair = RequirePair();
  const double* const x = start->GetUVRSPtr();
  const double gap = pair.ComputeGap(x);
  double tangent[4];
  const double bend = gap <= pair.resolution ? pair.system->EvalRidge(x, tangent) : 0;
  if (bend == 0) return false;
  if (IsCovered(start, false, &byPlace)) return true;
  if (VekIsBesideContact(pair, state_->curves, x, tangent)) {
    start->SetStatus(VekSurSurResultPoint::Rejected);
    return true;
  }
  VekSurSurResultPoint onLine(GetFactory(), state_->configuration.Get(), state_->surfaces[0], state_->surfaces[1], x,
                              PtBothWays);
  onLine.SetTangent(tangent);
  const size_t known = state_->curves.size();
  // Barrels part along the line as they do at the place, and touch there alone. A ripple comes back.
  constexpr double kParted = 0.5;
  const VekMathIntervalND part = pair.GetSmoothPart(x);
  const auto goesOn = [&](const VekSurSurCurveRef& line) {
    const VekMathSetOfPointsND& track = *line->GetDefinitionPoints();
    const int n = track.GetNumberOfPoints();
    const double *const first = track[0], *const last = track[n - 1];
    const double length = line->GetApproximateLength();
    const auto comesBack = [&](const double* end) {  // along the line: both ends of a ring may lie beside the place
      const double way = length - pair.EvalPoint(end == first ? last : first).DistanceTo(pair.EvalPoint(x));
      return gap + pair.ComputeGap(end) < kParted * 0.5 * bend * way * way;
    };
    return IsOneContactAlong(line) && (comesBack(first) || comesBack(last)) &&
           (pair.IsSamePlace(first, last) ||
            (ReachesBorder(pair, part, first, track[n / 2]) && ReachesBorder(pair, part, last, track[(n - 1) / 2])));
  };
  const bool isLine =
      MarchContact(&onLine, false) &&
      std::all_of(state_->curves.begin() + static_cast<std::ptrdiff_t>(known), state_->curves.end(), goesOn);
  if (isLine)
    start->SetStatus(VekSurSurResultPoint::Done);
  else
    state_->curves.erase(state_->curves.begin() + static_cast<std::ptrdiff_t>(known), state_->curves.end());
  return isLine;
}

bool VekIntersectionSurSurGen::MarchContact(VekSurSurResultPoint* start) {
  return MarchContact(start, false) || MarchContact(start, true);
}

bool VekIntersectionSurSurGen::MarchContact(VekSurSurResultPoint* start, bool isCrossing) {
  const VekSurSurPair& pair = *RequireWidePair();
  double x[4], tangent[4];
  start->GetPointAndTangent(x, tangent);
  auto system = std::make_shared<VekFunctionContactSurSur>(pair, isCrossing);
  if (isCrossing) {
    double offset = 0;
    for (int k = 0; k < 4; ++k) offset -= tangent[k] * x[k];
    // The search finds such a place inexactly, because the surfaces part slowly beside it.
    if (system->SolveOnHyperPlane(pair.domain, tangent, offset, x) != VekMathOK || pair.ComputeGap(x) > pair.resolution)
      return false;
  }
  VekMarchAttributes attributes(pair, kSag, false);
  bool isCurve = false;
  const VekMathIntervalND part = pair.GetSmoothPart(x);
  for (auto& track : VekMarchToPoles(pair, *system, part, x, tangent, attributes.list)) {
    // Where the march was lost there is no curve. Nor does a crossing end inside a surface.
    const int n = track->GetNumberOfPoints();
    const double *const first = (*track)[0], *const last = (*track)[n - 1];
    if (std::max(pair.ComputeGap(first), pair.ComputeGap(last)) > pair.resolution) continue;
    if (isCrossing && !pair.IsSamePlace(first, last) &&
        !(ReachesBorder(pair, part, first, (*track)[n / 2]) && ReachesBorder(pair, part, last, (*track)[(n - 1) / 2])))
      continue;
    auto curve = std::make_unique<VekSurSurResultCurve>(RequireWidePair(), std::move(track), CurveMarched);
    curve->SetSmoothPart(part);
    double middle[4];
    curve->GetMiddlePoint(middle);
    // Where two surfaces part slowly they still lie within the resolution a little way from the point of contact.
    constexpr double kLeastLength = 100;
    if (curve->GetApproximateLength() < kLeastLength * pair.resolution ||
        !pair.system->IsInSingularNeighbourhood(middle))
      continue;
    curve->SetContactSystem(system);
    StoreCurveSolution(curve.release());
    start->SetStatus(VekSurSurResultPoint::Done);
    isCurve = true;
  }
  return isCurve;
}
