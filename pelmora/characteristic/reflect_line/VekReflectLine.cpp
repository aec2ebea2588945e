#include "VekReflectLine.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <functional>
#include <iterator>
#include <numeric>
#include <optional>
#include <set>
#include <utility>

#include "VekFindPeak.h"
#include "VekGeoFactory.h"
#include "VekHoldsBetween.h"
#include "VekMathConstants.h"
#include "VekMathVector2D.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlacesInSpace.h"
#include "VekReflectCurveInterpol.h"
#include "VekReflectMarch.h"
#include "VekReflectSideSign.h"
#include "VekSurface.h"

namespace {

using Track = VekMathSetOfPointsNDWithVectors;

// In resolutions: how far the curve may be from the line.
constexpr double kArcTolerance = 0.1;
constexpr double kStraightTolerance = 0.01;  // of a line that is replaced by a straight one

const double* Last(const Track& track) { return track[track.GetNumberOfPoints() - 1]; }

bool IsIsoLine(const VekReflectPlane& plane, const Track& track) {
  for (int k = 0; k < 2; ++k) {
    bool isIso = true;
    for (int i = 1; i < track.GetNumberOfPoints() && isIso; ++i)
      isIso = std::fabs(track[i][k] - track[0][k]) * plane.speed[k] <= plane.resolution;
    if (isIso) return true;
  }
  return false;
}

}  // namespace

// Without a corner. The speeds of the parameters may leap where both tracks meet: a corner that is blunt by those of
// one side can be sharp by those of the other. Where the line goes straight on in space, arcs that smooth out a corner
// of the parameter plane would bend it, unless that is very blunt.
static bool ContinuesIn(const VekReflectPlane& plane, const Track& a, const Track& b) {
  const double corner = plane.tolerance.UpperAngle();  // smaller ones are smoothed out by the arcs
  constexpr double kLeap = 1e-3;                       // of speeds, from which sections end, too
  if (!plane.IsSamePlace(Last(a), b[0])) return false;
  struct Side {
    double way[2];
    VekMathVector u, v;  // right beside the place
    VekMathVector GetWay() const { return u * way[0] + v * way[1]; }
  } sides[2];
  const int last = a.GetNumberOfPoints() - 1;
  a.GetVector(last, sides[0].way), b.GetVector(0, sides[1].way);
  const auto look = [&](Side& side, const double* end, const double* next) {
    constexpr double kBeside = 1e-3;  // of the step to the next place
    plane.surface->EvalFirstDeriv(
        plane.surface->CreateParam(std::lerp(end[0], next[0], kBeside), std::lerp(end[1], next[1], kBeside)), side.u,
        side.v);
  };
  look(sides[0], a[last], a[last - 1]), look(sides[1], b[0], b[1]);
  const auto getCorner = [&](double speedU, double speedV) {  // a sine; 1 and more: the line turns back
    const VekMathVector2D from(sides[0].way[0] * speedU, sides[0].way[1] * speedV),
        to(sides[1].way[0] * speedU, sides[1].way[1] * speedV);
    return from * to > 0 ? std::fabs(from[0] * to[1] - from[1] * to[0]) / (from.Norm() * to.Norm()) : HUGE_VAL;
  };
  const double sharpest =
      std::max({getCorner(plane.speed[0], plane.speed[1]), getCorner(sides[0].u.Norm(), sides[0].v.Norm()),
                getCorner(sides[1].u.Norm(), sides[1].v.Norm())});
  const VekMathVector before = sides[0].GetWay(), after = sides[1].GetWay();
  constexpr double kStraight = 0.1;  // of the corner in the parameter plane
  const bool isStraight = (before ^ after).Norm() <= kStraight * sharpest * before.Norm() * after.Norm();
  return sharpest <= (isStraight ? kLeap : corner);
}

void VekJoinReflectTracks(const VekReflectPlane& plane, std::vector<VekReflectTrack>& tracks, bool keepIsoLines) {
  const auto goesOn = [&](const Track& a, const Track& b) {
    return ContinuesIn(plane, a, b) && !(keepIsoLines && IsIsoLine(plane, a) != IsIsoLine(plane, b));
  };
  if (plane.creases.empty() && !plane.isOfRidges) return;
  VekPlacesInSpace ends;
  std::vector<size_t> owners;  // of the ends
  const auto visitEnds = [&](size_t i, const auto& visit) {
    for (const double* const end : {(*tracks[i])[0], Last(*tracks[i])}) visit(plane.EvalPoint(end));
  };
  const auto addEnds = [&](size_t i) {
    visitEnds(i, [&](const VekMathPoint& end) { ends.Add(end), owners.push_back(i); });
  };
  const auto joinNext = [&](size_t i) {
    std::set<size_t> near;
    visitEnds(i, [&](const VekMathPoint& end) {
      ends.VisitNear(end, plane.resolution, [&](size_t k) { near.insert(owners[k]); });
    });
    for (const size_t j : near) {
      if (i == j || !tracks[j]) continue;
      VekReflectTrack turned[2] = {VekReverseTrack(*tracks[i]), VekReverseTrack(*tracks[j])};
      if (goesOn(*tracks[i], *turned[1]))
        tracks[j] = std::move(turned[1]);
      else if (goesOn(*turned[0], *tracks[j]))
        tracks[i] = std::move(turned[0]);
      else if (!goesOn(*tracks[i], *tracks[j]))
        continue;
      tracks[i]->AddSet(*tracks[j], 1);
      tracks[j].reset();
      addEnds(i);
      return true;
    }
    return false;
  };
  for (size_t i = 0; i < tracks.size(); ++i) addEnds(i);
  for (size_t i = 0; i < tracks.size(); ++i)
    while (tracks[i] && joinNext(i)) continue;  // what follows may stand before
  std::erase(tracks, nullptr);

  std::vector<VekReflectTrack> rest = std::move(tracks);
  tracks.clear();
  // The only line that goes on from a place on a crease, turned to begin there.
  const auto takeNext = [&](const double* end) -> VekReflectTrack {
    if (!plane.IsOnCrease(end)) return nullptr;
    size_t found = rest.size();
    bool isTurned = false;
    for (size_t i = 0; i < rest.size(); ++i)
      for (const bool atEnd : {false, true}) {
        if (!plane.IsSamePlace(end, atEnd ? Last(*rest[i]) : (*rest[i])[0])) continue;
        if (found < rest.size()) return nullptr;
        found = i, isTurned = atEnd;
      }
    if (found == rest.size()) return nullptr;
    VekReflectTrack next = isTurned ? VekReverseTrack(*rest[found]) : std::move(rest[found]);
    rest.erase(rest.begin() + static_cast<long>(found));
    return next;
  };
  while (!rest.empty()) {
    std::deque<VekReflectTrack> line;
    line.push_back(std::move(rest.front()));
    rest.erase(rest.begin());
    while (VekReflectTrack next = takeNext(Last(*line.back()))) line.push_back(std::move(next));
    while (const VekReflectTrack former = takeNext((*line.front())[0])) line.push_front(VekReverseTrack(*former));
    std::move(line.begin(), line.end(), std::back_inserter(tracks));
  }
}

constexpr double kLeastSine = 1e-6;  // smaller ones are rounding

// Between two places of a track the light may change sides and come back. Returns the track with a place in each such
// stretch.
static VekReflectTrack VisitOtherSides(const VekReflectPlane& plane, const Track& track) {
  constexpr double kNear = 0.2;  // a sine: from farther the light does not change sides within a step
  constexpr int kSteps = 16;
  struct Visit {
    double at;  // counted from place to place
    double side = 0;
    double way = 0;  // the same, but without a leap on folds, which turn the normal
    double x[2] = {0, 0}, tangent[2] = {0, 0};
  };
  const auto look = [&](Visit& visit) {
    visit.side = plane.GetSide(visit.x, visit.tangent);
    visit.way = visit.side * plane.GetKeptArea(visit.x);
  };
  const int last = track.GetNumberOfPoints() - 1;
  const auto go = [&](double at) {
    const int k = std::min(static_cast<int>(at), last - 1);
    Visit visit{.at = at};
    if (!plane.SolveBetween(track[k], track[k + 1], at - k, visit.x) ||
        !plane.GetTangent(visit.x, track[k], track[k + 1], visit.tangent))
      return Visit{.at = -1};
    look(visit);
    return visit;
  };
  const auto isRounding = [](const Visit& a, const Visit& b) {  // along ridges there are no tangents
    return std::max(std::fabs(a.side), std::fabs(b.side)) <= kLeastSine;
  };
  std::vector<Visit> places;  // all of the track, and some between them
  for (int i = 0; i <= last; ++i) {
    Visit place{.at = static_cast<double>(i)};
    track.GetPointWithVector(i, place.x, place.tangent);
    look(place);
    if (i > 0 && std::max(std::fabs(place.way), std::fabs(places.back().way)) < kNear &&
        !isRounding(places.back(), place))
      if (const Visit middle = go(i - 0.5); middle.at > 0) places.push_back(middle);
    places.push_back(place);
  }
  std::vector<Visit> visits;
  for (size_t i = 0; i < places.size(); ++i)
    for (const int sense : {-1, 1}) {
      const Visit &from = places[i > 0 ? i - 1 : 0], &to = places[std::min(i + 1, places.size() - 1)];
      const double way = sense * places[i].way, before = sense * from.way, after = sense * to.way;
      if (way < -kNear || before > way || after > way) continue;
      if (isRounding(from, places[i]) && isRounding(places[i], to)) continue;
      Visit best = places[i];
      if (sense * best.side <= plane.leastSide)
        best = go(VekFindPeak([&](double at) { return sense * go(at).way; }, from.at, to.at, kSteps));
      if (sense * best.side > kLeastSine && best.at != std::floor(best.at)) visits.push_back(best);
    }
  std::sort(visits.begin(), visits.end(), [](const Visit& a, const Visit& b) { return a.at > b.at; });
  auto visiting = std::make_unique<Track>(track);
  for (const Visit& visit : visits)
    visiting->InsertPointWithVector(visit.x, visit.tangent, static_cast<int>(visit.at) + 1);
  return visiting;
}

// A closed line may start where the light hardly has a side: nobody would notice that it changes there. Returns the
// line from the place on where the side is clearest.
static VekReflectTrack StartOnASide(const VekReflectPlane& plane, VekReflectTrack track) {
  const auto getSide = [&](int i) {
    double vector[2];
    track->GetVector(i, vector);
    return std::fabs(plane.GetSide((*track)[i], vector));
  };
  if (getSide(0) > plane.leastSide || !ContinuesIn(plane, *track, *track)) return track;
  const int last = track->GetNumberOfPoints() - 1;
  int start = 0;
  for (int i = 1; i < last; ++i)
    if (getSide(i) > getSide(start)) start = i;
  if (getSide(start) <= plane.leastSide) return track;
  auto turned = std::make_unique<Track>(2);
  for (int i = 0; i <= last; ++i) {
    double x[2], vector[2];
    track->GetPointWithVector((start + i) % last, x, vector);
    turned->AddPointWithVector(x, vector);
  }
  return turned;
}

// Between two places with clear sides the light may change sides several times. Returns the first place behind the
// change that leaves least on the wrong side.
static size_t FindChange(const std::vector<double>& sides, size_t from, size_t to) {
  const double sense = sides[to] > 0 ? 1 : -1;
  size_t best = to;
  double least = HUGE_VAL;
  for (size_t change = from + 1; change <= to; ++change) {
    if (sense * sides[change - 1] >= 0 || sense * sides[change] < 0) continue;
    double wrong = 0;
    for (size_t i = from + 1; i < to; ++i) wrong = std::max(wrong, (i < change ? sense : -sense) * sides[i]);
    if (wrong < least) least = wrong, best = change;
  }
  return best;
}

std::vector<VekReflectTrack> VekCutAtLight(const VekReflectPlane& plane, const VekReflectTrack& whole) {
  constexpr int kHalvings = 50;
  const VekReflectTrack track = StartOnASide(plane, VisitOtherSides(plane, *whole));
  std::vector<double> sides;
  std::vector<size_t> cuts;  // the first place beyond each
  size_t next = 0;           // after the last place with a sign
  for (int i = 0; i < track->GetNumberOfPoints(); ++i) {
    double vector[2];
    track->GetVector(i, vector);
    sides.push_back(plane.GetSide((*track)[i], vector));
    if (std::fabs(sides.back()) <= plane.leastSide) continue;
    if (next > 0 && sides.back() * sides[next - 1] < 0) cuts.push_back(FindChange(sides, next - 1, sides.size() - 1));
    next = sides.size();
  }

  std::vector<VekReflectTrack> pieces;
  auto piece = std::make_unique<Track>(2);
  const auto cut = [&](const double* x, const double* tangent) {
    piece->AddPointWithVector(x, tangent);
    pieces.push_back(std::move(piece));
    piece = std::make_unique<Track>(2);
    piece->AddPointWithVector(x, tangent);
  };
  for (size_t i = 0; i < sides.size(); ++i) {
    const int at = static_cast<int>(i);
    double vector[2];
    track->GetVector(at, vector);
    const bool isCut = std::find(cuts.begin(), cuts.end(), i) != cuts.end();
    if (isCut && std::fabs(sides[i]) <= kLeastSine) {
      cut((*track)[at], vector);
      continue;
    }
    if (isCut) {
      const double *a = (*track)[at - 1], *b = (*track)[at];
      double low = 0, high = 1, x[2], tangent[2];
      bool isFound = false;
      for (int step = 0; step < kHalvings; ++step) {
        const double middle = 0.5 * (low + high);
        double y[2], t[2];
        if (!plane.SolveBetween(a, b, middle, y)) break;
        const bool isCrossing = !plane.GetTangent(y, a, b, t);  // of lines: there the light changes sides
        for (int k = 0; k < 2 && isCrossing; ++k) t[k] = b[k] - a[k];
        std::copy_n(y, 2, x), std::copy_n(t, 2, tangent);
        isFound = true;
        if (isCrossing) break;
        (plane.GetSide(y, t) * sides[i] < 0 ? low : high) = middle;
      }
      if (isFound)
        cut(x, tangent);
      else if (plane.isOfRidges)  // another line crosses it between these two places
        cut(b, vector);
    }
    piece->AddPointWithVector((*track)[at], vector);
  }
  pieces.push_back(std::move(piece));
  // A closed line starts somewhere between two cuts.
  if (pieces.size() > 2 && ContinuesIn(plane, *track, *track)) {
    pieces.back()->AddSet(*pieces.front(), 1);
    pieces.front() = std::move(pieces.back());
    pieces.pop_back();
  }
  return pieces;
}

VekReflectLine::VekReflectLine(std::shared_ptr<const VekReflectPlane> plane, VekReflectTrack track, bool isStraight)
    : plane_(std::move(plane)), track_(std::move(track)), isStraight_(isStraight) {
  double most = 0, x[2], tangent[2];
  const auto look = [&] {
    const double side = plane_->GetSide(x, tangent);
    if (std::fabs(side) > std::fabs(most)) most = side;
    if (orientation_ == 0 && !plane_->isOfRidges)
      orientation_ = VekReflectSideSign(*plane_->equation, x, tangent) * plane_->GetSenseOfNormal(x);
  };
  const int last = track_->GetNumberOfPoints() - 1;
  for (int i = 1; i < last; ++i) track_->GetPointWithVector(i, x, tangent), look();
  if (last == 1 && plane_->SolveBetween((*track_)[0], (*track_)[1], 0.5, x) &&
      plane_->GetTangent(x, (*track_)[0], (*track_)[1], tangent))
    look();
  // The ends decide only when nothing else does: on a crease or fold they belong to the next line, too.
  for (const int end : {0, last})
    if (std::fabs(most) <= plane_->leastSide || orientation_ == 0) track_->GetPointWithVector(end, x, tangent), look();
  if (std::fabs(most) > plane_->leastSide) sign_ = most > 0 ? VekReflectCurveSignPositive : VekReflectCurveSignNegative;
}

bool VekReflectLine::IsAlong(const std::vector<VekReflectBoundary>& boundary) const {
  const auto isOnBoundary = [&](const double* x) {
    const VekMathPoint point = plane_->EvalPoint(x);
    return std::any_of(boundary.begin(), boundary.end(), [&](const VekReflectBoundary& part) {
      VekCrvParam at;
      return part.curve->InvertPoint(point, part.limits, at) != 0;
    });
  };
  for (int i = 0; i < track_->GetNumberOfPoints(); ++i) {
    const auto isOnBoundaryBefore = [&](double share) {
      const double *from = (*track_)[i - 1], *to = (*track_)[i];
      double x[2];
      if (!plane_->SolveBetween(from, to, share, x))
        for (int k = 0; k < 2; ++k) x[k] = std::lerp(from[k], to[k], share);
      return isOnBoundary(x);
    };
    if (!isOnBoundary((*track_)[i]) || (i > 0 && !VekHoldsBetween(isOnBoundaryBefore))) return false;
  }
  return true;
}

bool VekReflectLine::IsMeeting(const VekReflectLine& other) const {
  for (const double* end : {(*track_)[0], Last(*track_)})
    for (const double* there : {(*other.track_)[0], Last(*other.track_)})
      if (plane_->EvalPoint(end).DistanceTo(plane_->EvalPoint(there)) <= plane_->resolution) return true;
  return false;
}

bool VekReflectLine::GoesOnFrom(const VekReflectLine& former) const {
  const double* const start = (*track_)[0];
  return plane_->IsOnCrease(start) && plane_->IsSamePlace(Last(*former.track_), start);
}

// A step of a march may pass over whole patches, and over what the line does there. Returns the track with a place in
// each.
static VekReflectTrack VisitPatches(const VekReflectPlane& plane, const Track& track) {
  auto visiting = std::make_unique<Track>(track);
  for (int i = 1, added = 0; i < track.GetNumberOfPoints(); ++i) {
    const double *const from = track[i - 1], *const to = track[i];
    for (const auto& patch : plane.patches.Find(1, [&](int k, double s) { return std::lerp(from[k], to[k], s); }))
      if (double x[2], tangent[2];
          plane.SolveBetween(from, to, patch.middle, x) && plane.GetTangent(x, from, to, tangent))
        visiting->InsertPointWithVector(x, tangent, i + added++);
  }
  return visiting;
}

// Whether the line is one of the parameter plane.
bool VekReflectLine::IsStraight() const {
  const VekReflectTrack track = VisitPatches(*plane_, *track_);
  const int n = track->GetNumberOfPoints();
  const double *a = (*track)[0], *b = Last(*track), length = plane_->GetLength(a, b);
  if (length <= plane_->resolution) return false;
  const auto isOnLine = [&](const double* x) {
    double d[2], chord[2];
    for (int k = 0; k < 2; ++k) d[k] = (x[k] - a[k]) * plane_->speed[k], chord[k] = (b[k] - a[k]) * plane_->speed[k];
    return std::fabs(d[0] * chord[1] - d[1] * chord[0]) / length <= kStraightTolerance * plane_->resolution;
  };
  const auto isOnBorder = [&](const double* x) {
    for (int k = 0; k < 2; ++k)
      for (const bool isHigh : {false, true})
        if (x[k] == (isHigh ? plane_->domain.GetMax(k) : plane_->domain.GetMin(k)) &&
            (VekIsBesideReflectLine(
                 *plane_, x, k,
                 (isHigh ? -kBesideReflectLine : kBesideReflectLine) * plane_->resolution / plane_->speed[k]) ||
             plane_->GetStray(k, isHigh, x) < HUGE_VAL))
          return true;
    for (const VekCrease& crease : plane_->creases)
      for (const bool isBefore : {false, true})
        if (std::fabs(x[crease.k] - crease.value) * plane_->speed[crease.k] <= plane_->tolerance.Epsg() &&
            plane_->GetStray(crease.k, isBefore, x) < HUGE_VAL)
          return true;
    return false;
  };
  constexpr int kLeastSamples = 16;
  const int parts = 1 + kLeastSamples / n;
  for (int i = 0; i + 1 < n; ++i) {
    if (!isOnLine((*track)[i + 1])) return false;
    for (int k = 1; k < parts; ++k) {
      double x[2];
      const double share = k / static_cast<double>(parts);
      for (int c = 0; c < 2; ++c) x[c] = std::lerp((*track)[i][c], (*track)[i + 1][c], share);
      if (plane_->GetAngleError(x) <= VekReflectPlane::kSameAngle || isOnBorder(x)) continue;
      if (!plane_->SolveBetween((*track)[i], (*track)[i + 1], share, x) || !isOnLine(x)) return false;
    }
  }
  return true;
}

// A crease belongs to what begins there. So a line that ends on the upper side of a smooth part would end as the
// surface beyond has it, where the speeds of the parameters may be others. This leaves a strip along that side out that
// is narrower than rounding shows.
static void LeaveUpperSidesOut(const VekReflectPlane& plane, VekMathIntervalND& part, Track& track) {
  constexpr double kWidth = 1e-9;  // of the part
  for (int k = 0; k < 2; ++k)
    if (part.GetMax(k) < plane.domain.GetMax(k)) part.SetMax(k, part.GetMax(k) - kWidth * part.GetInterval(k).Length());
  const int last = track.GetNumberOfPoints() - 1;
  for (const int end : {0, last}) {
    double x[2], tangent[2];
    for (int k = 0; k < 2; ++k) x[k] = std::min(track[end][k], part.GetMax(k));
    if (std::equal(x, x + 2, track[end])) continue;
    const double* const next = track[end == 0 ? 1 : last - 1];
    if (!plane.GetTangent(x, end == 0 ? x : next, end == 0 ? next : x, tangent)) continue;
    track.ReplacePoint(end, x), track.ReplaceVector(end, tangent);
  }
}

bool VekReflectLine::Interpolate() {
  if (plane_->isOfRidges) return FollowRidge(), true;
  const VekReflectTrack track = VisitPatches(*plane_, *track_);
  // All smooth parts that the line leads through. An end lies in the next one, too.
  std::optional<VekMathIntervalND> whole;
  for (int i = 1; i < track_->GetNumberOfPoints(); ++i) {
    double middle[2];
    for (int k = 0; k < 2; ++k) middle[k] = std::midpoint((*track_)[i - 1][k], (*track_)[i][k]);
    const VekMathIntervalND part = plane_->GetSmoothPart(middle);
    if (!whole) whole = part;
    for (int k = 0; k < 2; ++k) {
      whole->SetMin(k, std::min(whole->GetMin(k), part.GetMin(k)));
      whole->SetMax(k, std::max(whole->GetMax(k), part.GetMax(k)));
    }
  }
  VekMathIntervalND part = whole.value_or(plane_->domain);
  LeaveUpperSidesOut(*plane_, part, *track);
  // First as few arcs as possible; where that is not good enough, one between any two places of the track.
  for (const bool isSparse : {true, false}) {
    VekReflectCurveInterpol interpol(*plane_, part, kArcTolerance * plane_->resolution);
    interpol.SetLengths(plane_->speed);
    interpol.SetInternalMinLength(plane_->resolution);
    constexpr int kInsertions = 16, kRemovals = 3;
    interpol.SetMaxDepth(kInsertions, kRemovals, 0, 0, -1);
    interpol.SetSkipAll(isSparse), interpol.SetPointsRemoval(isSparse);
    if (interpol.Run(*track, params_, points_, first_, second_) != 0) continue;
    if (std::sqrt(interpol.GetMaxError()) <= plane_->resolution) return params_.GetNumberOfPoints() >= 2;
  }
  FollowChords();
  return true;
}

// Cubic arcs between as many places as it takes.
void VekReflectLine::FollowRidge() {
  struct Node {
    VekMathVector2D at, tangent;
  };
  const auto get = [&](const double* x, const double* vector) {
    const double size = std::hypot(vector[0] * plane_->speed[0], vector[1] * plane_->speed[1]);
    return Node{{x[0], x[1]}, VekMathVector2D(vector[0], vector[1]) / size};
  };
  const auto getLength = [&](const Node& a, const Node& b) {
    const double from[2] = {a.at[0], a.at[1]}, to[2] = {b.at[0], b.at[1]};
    return plane_->GetLength(from, to);
  };
  std::vector<Node> nodes;
  const std::function<void(const Node&, const Node&, int)> follow = [&](const Node& a, const Node& b, int depth) {
    const double from[2] = {a.at[0], a.at[1]}, to[2] = {b.at[0], b.at[1]}, length = getLength(a, b);
    if (!(length > 0)) return;
    const VekMathVector2D arc = (a.at + b.at) * 0.5 + (a.tangent - b.tangent) * (length / 8);
    double x[2], tangent[2];
    if (depth > 0 && plane_->SolveBetween(from, to, 0.5, x) &&
        getLength({{x[0], x[1]}, {}}, {arc, {}}) > kArcTolerance * plane_->resolution &&
        plane_->GetTangent(x, from, to, tangent)) {
      const Node middle = get(x, tangent);
      follow(a, middle, depth - 1), follow(middle, b, depth - 1);
    } else {
      nodes.push_back(b);
    }
  };
  constexpr int kHalvings = 6;
  double x[2], vector[2];
  track_->GetPointWithVector(0, x, vector);
  nodes.push_back(get(x, vector));
  for (int i = 1; i < track_->GetNumberOfPoints(); ++i) {
    track_->GetPointWithVector(i, x, vector);
    const Node last = nodes.back(), next = get(x, vector);
    if (getLength(last, next) > plane_->resolution)
      follow(last, next, kHalvings);
    else if (i + 1 == track_->GetNumberOfPoints())
      nodes.back() = next;
  }
  for (VekMathSetOfPointsND* set : {&params_, &points_, &first_, &second_}) set->Reset();
  double param = 0;
  for (size_t i = 0; i < nodes.size(); ++i) {
    VekMathVector2D bend;  // the mean of both arcs: of the longer one, it is less wrong
    double weight = 0;
    for (const bool isNext : {false, true}) {
      if (isNext ? i + 1 == nodes.size() : i == 0) continue;
      const Node &here = nodes[i], &other = nodes[isNext ? i + 1 : i - 1];
      const double way = (isNext ? 1 : -1) * getLength(here, other);
      bend += (6 / way * (other.at - here.at) - 4 * here.tangent - 2 * other.tangent) * (isNext ? 1 : -1);
      weight += std::fabs(way);
    }
    if (i > 0) param += getLength(nodes[i - 1], nodes[i]);
    if (weight > 0) bend /= weight;
    const double at[2] = {nodes[i].at[0], nodes[i].at[1]}, first[2] = {nodes[i].tangent[0], nodes[i].tangent[1]},
                 second[2] = {bend[0], bend[1]};
    params_.AddPoint(&param), points_.AddPoint(at), first_.AddPoint(first), second_.AddPoint(second);
  }
}

// Arcs as flat as the chords between enough places of the line: these follow corners and bends that smooth arcs miss.
void VekReflectLine::FollowChords() {
  std::vector<std::array<double, 2>> places{{(*track_)[0][0], (*track_)[0][1]}};
  const std::function<void(const double*, const double*, int)> follow = [&](const double* a, const double* b,
                                                                            int depth) {
    const double straight[2] = {0.5 * (a[0] + b[0]), 0.5 * (a[1] + b[1])};
    double middle[2];
    if (depth > 0 && plane_->SolveBetween(a, b, 0.5, middle) &&
        plane_->GetLength(straight, middle) > kArcTolerance * plane_->resolution) {
      follow(a, middle, depth - 1);
      follow(middle, b, depth - 1);
    } else if (plane_->GetLength(a, b) > 0) {
      places.push_back({b[0], b[1]});
    }
  };
  constexpr int kHalvings = 10;
  for (int i = 1; i < track_->GetNumberOfPoints(); ++i) follow((*track_)[i - 1], (*track_)[i], kHalvings);
  for (VekMathSetOfPointsND* set : {&params_, &points_, &first_, &second_}) set->Reset();
  std::vector<double> params{0};
  for (size_t i = 1; i < places.size(); ++i)
    params.push_back(params.back() + plane_->GetLength(places[i - 1].data(), places[i].data()));
  for (size_t i = 0; i < places.size(); ++i) {
    const size_t before = i > 0 ? i - 1 : i, after = std::min(i + 1, places.size() - 1);
    double slope[2];
    for (int k = 0; k < 2; ++k) slope[k] = (places[after][k] - places[before][k]) / (params[after] - params[before]);
    constexpr double kFlat[2] = {0, 0};
    params_.AddPoint(&params[i]), points_.AddPoint(places[i].data()), first_.AddPoint(slope), second_.AddPoint(kFlat);
  }
}

VekPCurve* VekReflectLine::CreatePCurve() {
  VekSurface* const surface = plane_->target;
  if (plane_->circle) {
    const auto& [centre, radius] = *plane_->circle;
    const VekSurParam at = surface->CreateParam(centre[0], centre[1]);
    const VekMathVector2D from = VekMathPoint2D((*track_)[0]) - centre, to = VekMathPoint2D(Last(*track_)) - centre;
    if ((to - from).Norm() <= 1e-6 * radius) return plane_->factory->CreatePCircle(radius, at, surface);
    const double start = std::atan2(from[1], from[0]), end = std::atan2(to[1], to[0]);
    return plane_->factory->CreatePCircle(radius, at, start, end > start ? end : end + Vek2PI, surface);
  }
  isStraight_ = isStraight_ || (params_.GetNumberOfPoints() == 0 && IsStraight());
  if (isStraight_) {
    const double *a = (*track_)[0], *b = Last(*track_);
    return plane_->factory->CreatePLine(surface->CreateParam(a[0], a[1]), surface->CreateParam(b[0], b[1]), surface);
  }
  if (params_.GetNumberOfPoints() == 0 && !Interpolate()) return nullptr;
  return plane_->factory->CreatePSpline(params_, points_, first_, second_, 0, 1, surface);
}
