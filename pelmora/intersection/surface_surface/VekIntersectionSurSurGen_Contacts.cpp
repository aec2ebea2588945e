// Curves along which surfaces only touch.

#include <algorithm>
#include <cmath>

#include "VekBisect.h"
#include "VekCommonNormal.h"
#include "VekCurvesByPlace.h"
#include "VekFunctionContactSurSur.h"
#include "VekIsBesideContact.h"
#include "VekMarchToPoles.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekPlacesInSpace.h"
#include "VekSurSurState.h"
#include "VekTrackTrimmer.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

// Whether a track ends on a border that it doesn't run along.
bool ReachesBorder(const VekSurSurPair& pair, const VekMathIntervalND& part, const double* end, const double* inner) {
  const double near = pair.tolerance.Epsg();
  for (int k = 0; k < 4; ++k)
    if (pair.IsOnBorder(part, k, end[k], near) && std::fabs(inner[k] - end[k]) * pair.speed[k] > near) return true;
  return false;
}

// Canonical surfaces mostly touch along a line that is straight in both parameter planes. Gives it from border to
// border, or null where the surfaces part. A march can be lost on it, where the surfaces bend alike in all directions.
// The tangent may point either way: the line runs as the first parameter that changes grows.
std::unique_ptr<VekMathSetOfPointsND> MakeStraightContact(const VekSurSurPair& pair, const VekMathIntervalND& part,
                                                          const double* x, const double* given) {
  constexpr int kSteps = 16;
  constexpr double kExact = 0.01, kLevel = 1e-9;  // in resolutions; of the tangent
  const auto changes = [&](int k) { return !pair.RunsAlong(k, given, kLevel); };
  int leading = 0;
  while (leading < 3 && !changes(leading)) ++leading;
  double tangent[4];
  for (int k = 0; k < 4; ++k) tangent[k] = given[leading] < 0 ? -given[k] : given[k];
  double from = -1e300, to = 1e300;
  for (int k = 0; k < 4; ++k) {
    if (!changes(k)) continue;
    const double a = (part.GetMin(k) - x[k]) / tangent[k], b = (part.GetMax(k) - x[k]) / tangent[k];
    from = std::max(from, std::min(a, b)), to = std::min(to, std::max(a, b));
  }
  if (!(from < to) || from == -1e300) return nullptr;
  double ends[2][4];
  for (const int end : {0, 1})
    for (int k = 0; k < 4; ++k) {
      const double low = part.GetMin(k), high = part.GetMax(k), near = pair.tolerance.Epsg() / pair.speed[k],
                   value = x[k] + (end ? to : from) * tangent[k];
      ends[end][k] = value < low + near ? low : value > high - near ? high : value;
    }
  if (!pair.MeetsBetween(ends[0], ends[1], kExact * pair.resolution)) return nullptr;
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(4, kSteps + 1);
  for (int i = 0; i <= kSteps; ++i) {
    double y[4];
    for (int k = 0; k < 4; ++k) y[k] = std::lerp(ends[0][k], ends[1][k], static_cast<double>(i) / kSteps);
    track->AddPointWithVector(y, tangent);
  }
  track->SetFirstTangent(tangent), track->SetLastTangent(tangent);
  return track;
}

// Where a contact splits into two branches, a march goes on between them until they are farther apart than the
// resolution. Cuts it where the surfaces begin to cross.
void EndBeforeBranches(const VekSurSurPair& pair, VekFunctionContactSurSur& contact, VekMathSetOfPointsND& marched) {
  auto& track = dynamic_cast<VekMathSetOfPointsNDWithVectors&>(marched);
  const auto touchesAt = [&](double position) {
    double x[4];
    pair.EvalOnTrack(track, position, x);
    return pair.system->IsSingularPoint(x) != 0;
  };
  for (const bool isLast : {true, false}) {
    const int last = track.GetNumberOfPoints() - 1, end = isLast ? last : 0, inwards = isLast ? -1 : 1;
    int inside = end;
    if (!contact.IsBetweenBranches(track[end]) || VekIsThinCrossing(pair, track[end])) continue;
    while (inside >= 0 && inside <= last && !touchesAt(inside)) inside += inwards;
    if (inside == end || inside < 0 || inside > last) continue;
    double x[4], along[4];
    pair.EvalOnTrack(track, VekBisect(inside, inside - inwards, touchesAt).inside, x);
    track.GetVector(inside, along);
    for (int i = inside; i != end; i -= inwards) track.RemovePoint(isLast ? track.GetNumberOfPoints() - 1 : 0);
    track.InsertPointWithVector(x, along, isLast ? track.GetNumberOfPoints() : 0);
  }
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

// Where surfaces part slowly, lines between patches and straight ones come first: a march would stray from them.
void VekIntersectionSurSurGen::FollowFlatContacts() {
  const VekSurSurPair& pair = RequirePair();
  std::vector<VekSurSurResultPoint*> flat;
  for (const auto& start : state_->points) {
    const double* const x = start->GetUVRSPtr();
    if ((start->_Type != PtPlain || start->_InitType != InitBorderSurface) && IsSingularPoint(x) &&
        VekIsFlatContact(pair, x) && VekJudgeMeeting(pair, x) == VekFunctionIntersectionSurSur::Touching)
      flat.push_back(start.get());
  }
  VekCurvesByPlace byPlace(state_->curves);
  double tangents[4 * 3];
  int n = 0;
  for (VekSurSurResultPoint* const start : flat) {
    const double* const x = start->GetUVRSPtr();
    ComputeMarchingTangent(x, n, tangents);
    if (pair.system->GetLastSingularPointClassification() != VekFunctionIntersectionSurSur::OneTangent) continue;
    start->SetTangent(tangents);
    if (VekIsBesideContact(pair, state_->curves, byPlace, x, tangents))
      start->SetStatus(VekSurSurResultPoint::Rejected);
    else if (!FollowPatchLine(start) && MakeStraightContact(pair, pair.GetSmoothPart(x), x, tangents))
      MarchContact(start);
  }
  for (VekSurSurResultPoint* const start : flat)
    if (!start->HasAnyStatus() && VekIsBesideContact(pair, state_->curves, byPlace, start->GetUVRSPtr(), nullptr))
      start->SetStatus(VekSurSurResultPoint::Rejected);
}

// Surfaces that dip into each other by very little cross on both sides of a contact. Mostly no march is needed: the
// curves there have other starts, too.
void VekIntersectionSurSurGen::MarchCrossingBeside(VekSurSurResultPoint* start, VekCurvesByPlace& byPlace) {
  const VekSurSurPair& pair = RequirePair();
  double x[4], tangents[4 * 3], foot[4];
  int n = 0;
  start->GetUVRS(x);
  if (std::any_of(state_->curves.begin(), state_->curves.end(), [&](const VekSurSurCurveRef& curve) {
        return curve->GetCreatorFlag() != CurveOnBorder &&
               pair.FindFoot(*curve->GetDefinitionPoints(), x, foot) <= 2 * kBesideContact * pair.resolution;
      }))
    return;
  if (!VekIsThinCrossing(pair, x)) {
    // A long slim loop turns back only at its tips, where the surfaces are nearly parallel.
    if (!SeeFlatCrossing(x)) return;
    start->SetStatus(VekSurSurResultPoint::Fresh);
    MarchFlatCrossing(start, byPlace);
    if (!start->HasAnyStatus()) start->SetStatus(VekSurSurResultPoint::Rejected);
    return;
  }
  // They cross so near the contact that the search takes all for one place, and the contact stands for the curves.
  start->SetStatus(VekSurSurResultPoint::Fresh);
  ComputeMarchingTangent(x, n, tangents);
  if (start->GetSingularPointType() != VekFunctionIntersectionSurSur::OneTangent) return;
  start->SetTangent(tangents);
  MarchContact(start);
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
  // Near copies of a surface part nowhere clearly.
  const double bend = gap <= pair.resolution && !VekIsFlatContact(pair, x) ? pair.system->EvalRidge(x, tangent) : 0;
  if (bend == 0) return false;
  if (IsCovered(start, false, &byPlace)) return true;
  if (VekIsBesideContact(pair, state_->curves, byPlace, x, tangent)) {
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
  VekTracks tracks;
  if (!isCrossing)
    if (auto line = MakeStraightContact(pair, part, x, tangent)) tracks.push_back(std::move(line));
  if (tracks.empty()) tracks = VekMarchToPoles(pair, *system, part, x, tangent, attributes.list);
  if (!isCrossing)
    for (auto& track : tracks) EndBeforeBranches(pair, *system, *track);
  // Beside a region surfaces touch, too.
  if (!tracks.empty() && !state_->regions.empty() && state_->surfaces[0] != state_->surfaces[1]) {
    tracks = VekTrackTrimmer(*state_, part, kBesideRegion).Trim(tracks);
    if (tracks.empty()) {
      start->SetStatus(VekSurSurResultPoint::Rejected);
      return true;
    }
  }
  for (auto& track : tracks) {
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
