/*
 * Corrects the ends of a marched track in place. One pass moves an end that stopped at the border
 * on to a place without width, one drops repeated points, one cuts off stretches where the
 * contacts fall together, one mends the tangent at a singular end, and one draws back an end where
 * the march stopped inside the domain. New places come from the equation, so they lie on the
 * blend, and new tangents are turned to point along the track. The passes hand each other nothing
 * but the track, whose diagnostics select the ends that two of them work on.
 */
#include "VekTrackEnds.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>

#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSmallLinear.h"
#include "VekTolerance.h"

namespace {

void TurnBack(int dimension, double* tangent) {
  std::transform(tangent, tangent + dimension, tangent, std::negate<>());
}

}  // namespace

VekTrackEnds::VekTrackEnds(const VekConnectComputer& blend, VekConnectEquation& equation,
                           const VekMathIntervalND& domain, const VekTolerance& tolerance)
    : blend_(blend),
      equation_(equation),
      domain_(domain),
      tolerance_(tolerance),
      dimension_(blend.GetLayout().unknowns),
      lengths_(blend.GetSides(), dimension_) {}

// Newton's method with one unknown given. Returns whether x has moved, to where the conditions are met better.
bool VekTrackEnds::SettleOnBorder(int unknown, double* x) const {
  constexpr int kSteps = 30;  // of which each halves the way where the supports touch
  const int others = dimension_ - 1;
  // Skips the given unknown: if that is 1, then 0, 1, 2 become 0, 2, 3.
  const auto getOther = [unknown](int k) { return k + (k >= unknown); };
  double next[kVekUnknowns], f[kVekUnknowns], matrix[kVekUnknowns * kVekUnknowns];
  std::copy_n(x, dimension_, next);
  VekMathNxNFullMatrix jacobian(dimension_);
  equation_.Eval(next, f, &jacobian);
  // The last condition is left out here and in the matrix: with one unknown given, only as many
  // conditions as other unknowns can be met.
  const double least = VekMathDot(others, f, f);
  double size = least;
  for (int n = 0; n < kSteps && size > 0; ++n) {
    for (int i = 0; i < others; ++i)
      for (int k = 0; k < others; ++k) matrix[i * others + k] = jacobian.GetCoef(i, getOther(k));
    VekMathSmallLu factors;
    if (!factors.Factor(others, matrix)) break;
    factors.Solve(f, f);
    // A step may lead over the other border.
    double move = 0, part = 1;
    for (int k = 0; k < others; ++k) {
      const int c = getOther(k);
      // Newton subtracts f, so a positive f leads towards the minimum. A step that is too long
      // goes half the way to the border: with room 0.2 and f 0.5, part is 0.2 and the unknown
      // moves by 0.1. The smallest part applies to all unknowns, which keeps the direction.
      const double room = std::max(f[k] > 0 ? next[c] - domain_.GetMin(c) : domain_.GetMax(c) - next[c], 0.0);
      if (std::fabs(f[k]) > room + tolerance_.Epsg()) part = std::min(part, 0.5 * room / std::fabs(f[k]));
    }
    for (int k = 0; k < others; ++k) next[getOther(k)] -= part * f[k], move = std::max(move, part * std::fabs(f[k]));
    equation_.Eval(next, f, &jacobian);
    size = VekMathDot(others, f, f);
    if (move <= tolerance_.Epsg()) break;
  }
  // Written as a negation so that a size that is not a number is refused, too. Until here x is
  // untouched, so a caller keeps its point on failure.
  if (!(size < least) || blend_.MeasureMove(x, next) <= tolerance_.Resolution()) return false;
  std::copy_n(next, dimension_, x);
  return true;
}

// Needs two points or more, since an end is compared with its neighbour.
void VekTrackEnds::SettleOnBorder(VekBlendTrack& track) const {
  VekMathSetOfPointsNDWithVectors& points = *track.points;
  for (const bool atEnd : {false, true}) {
    if ((atEnd ? track.endDiagnostic : track.startDiagnostic) != VekMathStopByDomain) continue;
    const int end = atEnd ? points.GetNumberOfPoints() - 1 : 0, inner = atEnd ? end - 1 : 1;
    const auto isOnBorder = [&](int point, int k) {
      return std::min(points[point][k] - domain_.GetMin(k), domain_.GetMax(k) - points[point][k]) <= tolerance_.Epsg();
    };
    for (int k = 0; k < dimension_; ++k) {
      // An unknown that is at its border in the neighbour as well runs along it, so it is not the
      // one that stopped the march.
      if (!isOnBorder(end, k) || isOnBorder(inner, k)) continue;
      double x[kVekUnknowns], way[kVekUnknowns];
      points.GetPointWithVector(end, x, way);
      // The new place must continue the track: ahead of the last point or behind the first. Only
      // the point is replaced, its tangent stays.
      if (SettleOnBorder(k, x) && HasNoWidth(x) && (lengths_.Dot(points[end], x, way) > 0) == atEnd &&
          blend_.MeasureMove(x, points[end]) <= blend_.GetReach())
        points.ReplacePoint(end, x);
      break;
    }
  }
}

// Compares neighbours, not distances from the end. With points at 0, 0.01, 0.02 and 1 resolutions
// the first two go and the one at 0.02 becomes the start. One point remains even if all repeat.
void VekTrackEnds::RemoveRepeats(VekBlendTrack& track) const {
  constexpr double kRepeated = 0.03;  // of the resolution
  const double least = kRepeated * tolerance_.Resolution();
  const VekMathSetOfPointsND& points = *track.points;
  const auto repeats = [&](int a, int b) { return blend_.MeasureMove(points[a], points[b]) < least; };
  int first = 0, last = points.GetNumberOfPoints() - 1;
  while (first < last && repeats(first, first + 1)) ++first;
  while (last > first && repeats(last, last - 1)) --last;
  track.Shorten(first, last);
}

// Whether two surfaces meet at an angle, as seen from a place on both.
bool VekTrackEnds::DoSupportsCross(const double* x) const {
  // About 2.9 degrees.
  constexpr double kLeastSine = 0.05;
  const VekBlendSides& sides = blend_.GetSides();
  return blend_.GetNumberOfSupports() == 2 && sides[0].GetSurface() && sides[1].GetSurface() &&
         (sides[0].EvalNormal(x) ^ sides[1].EvalNormal(x + sides.GetParam(1))).Norm() > kLeastSine;
}

// Measured from the first contact only; two others may be up to twice as far from each other.
double VekTrackEnds::MeasureWidth(const double* x) const {
  const VekConnectComputer::Contacts contacts = blend_.GetContacts(x);
  double farthest = 0;
  for (int i = 1; i < blend_.GetLayout().GetNumberOfContacts(); ++i)
    farthest = std::max(farthest, contacts[0].DistanceTo(contacts[size_t(i)]));
  return farthest;
}

// Returns whether the width grows from an end in proportion to the way, up to a place where it is a resolution. Where
// the supports only approach each other it grows as the square of the way.
bool VekTrackEnds::IsPointed(const double* end, const double* place) const {
  // Halfway, a width that grows in proportion is 0.5 of the width at the place, and one that grows
  // as the square is 0.25. The limit lies midway between them.
  constexpr double kClosed = 0.1, kLeastHalf = 0.375;  // as parts of the width there
  const double width = MeasureWidth(place);
  double middle[kVekUnknowns], work[kVekUnknowns];
  return MeasureWidth(end) <= kClosed * width &&
         equation_.ComputeMiddlePoint(end, place, middle, work, domain_, 0.5) == 0 &&
         MeasureWidth(middle) >= kLeastHalf * width;
}

void VekTrackEnds::RemoveWithoutWidth(VekBlendTrack& track) const {
  VekMathSetOfPointsNDWithVectors& points = *track.points;
  const int end = points.GetNumberOfPoints() - 1;
  int first = 0, last = end;
  while (first <= end && HasNoWidth(points[first])) ++first;
  while (last >= 0 && HasNoWidth(points[last])) --last;
  // No point has any width, so there is no place to cut at and the track stays whole.
  if (first > last) return;
  if (first > 0 && DoSupportsCross(points[0])) first = 0;
  if (last < end && DoSupportsCross(points[end])) last = end;
  // Where one point alone has no width the supports may just touch, which is an end. So it is behind a short way.
  constexpr double kShortWay = 0.1;  // in reaches
  // The outermost point is copied first, as it may be the very one that is moved. If it is near
  // the place found, or the width runs out there in a point, it becomes the end after all, with
  // its own tangent.
  const auto trim = [&](int open, int closed, int outermost) {
    double x[kVekUnknowns], way[kVekUnknowns];
    points.GetPointWithVector(outermost, x, way);
    MoveToWhereWidthEnds(points, open, closed, closed != outermost);
    if (blend_.MeasureMove(x, points[closed]) <= kShortWay * blend_.GetReach() || IsPointed(x, points[closed]))
      points.ReplacePoint(closed, x), points.ReplaceVector(closed, way);
  };
  if (first > 0) trim(first, first - 1, 0);
  if (last < end) trim(last, last + 1, end);
  // One point without width stays at a trimmed end. If points 0 to 2 have none, first is 3 and the
  // track now begins at point 2, which trim has just set. Shortening comes last because trim
  // counts in the old indices.
  track.Shorten(std::max(0, first - 1), std::min(end, last + 1));
}

// Moves the point `closed` towards its neighbour `open`. `isStretch`: other points have no width, either. A single one
// stays, unless there are others between both.
void VekTrackEnds::MoveToWhereWidthEnds(VekMathSetOfPointsNDWithVectors& track, int open, int closed,
                                        bool isStretch) const {
  constexpr int kHalvings = 10;
  double wide[kVekUnknowns], narrow[kVekUnknowns], middle[kVekUnknowns], work[kVekUnknowns], way[kVekUnknowns],
      tangent[kVekUnknowns];
  track.GetPoint(open, wide), track.GetPointWithVector(closed, narrow, way);
  // Bisection: `wide` keeps its width and `narrow` has none, until they are 1/1024 of the step
  // apart. On failure the track is unchanged.
  for (int k = 0; k < kHalvings; ++k) {
    if (equation_.ComputeMiddlePoint(wide, narrow, middle, work, domain_, 0.5) != 0) return;
    const bool isNarrow = HasNoWidth(middle);
    if (k == 0 && !isStretch && !isNarrow) return;
    std::copy_n(middle, dimension_, isNarrow ? narrow : wide);
  }
  if (equation_.EvalTangent(narrow, tangent) != VekMathOK) return;
  if (lengths_.Dot(tangent, way) < 0) TurnBack(dimension_, tangent);
  track.ReplacePoint(closed, narrow), track.ReplaceVector(closed, tangent);
}

// Where the equation is singular its tangent is unreliable, so the end borrows from its neighbour,
// provided that one is regular.
void VekTrackEnds::Straighten(VekBlendTrack& track) const {
  constexpr double kSlack = 0.01;  // of the cosine
  VekMathSetOfPointsNDWithVectors& points = *track.points;
  for (const bool atEnd : {false, true}) {
    const int end = atEnd ? points.GetNumberOfPoints() - 1 : 0, inner = atEnd ? end - 1 : 1;
    if (!equation_.IsSingularPoint(points[end]) || equation_.IsSingularPoint(points[inner])) continue;
    double chord[kVekUnknowns], own[kVekUnknowns], beside[kVekUnknowns];
    points.GetVector(end, own), points.GetVector(inner, beside);
    // Points along the track at both ends, as the tangents do.
    for (int c = 0; c < dimension_; ++c) chord[c] = (points[end][c] - points[inner][c]) * (atEnd ? 1 : -1);
    for (double* const way : {chord, own, beside}) {
      const double length = std::sqrt(lengths_.Dot(way, way));
      for (int c = 0; c < dimension_ && length > 0; ++c) way[c] /= length;
    }
    const double along = lengths_.Dot(beside, chord);
    // Compares cosines to the chord: if the neighbour has 0.98, an end with 0.975 keeps its
    // tangent and one with 0.5 loses it.
    if (lengths_.Dot(chord, chord) == 0 || lengths_.Dot(own, chord) >= along - kSlack) continue;
    // Mirrors the neighbour's tangent at the chord, as on a circular arc: 10 degrees to one side
    // there become 10 degrees to the other side here.
    for (int c = 0; c < dimension_; ++c) own[c] = 2 * along * chord[c] - beside[c];
    points.ReplaceVector(end, own);
  }
}

void VekTrackEnds::LeaveLost(VekBlendTrack& track) const {
  if (track.startDiagnostic == VekMathStopInsideDomain) LeaveLost(track, false);
  if (track.endDiagnostic == VekMathStopInsideDomain) LeaveLost(track, true);
}

void VekTrackEnds::LeaveLost(VekBlendTrack& track, bool atEnd) const {
  constexpr double kFarthest = 10;  // resolutions
  const double resolution = tolerance_.Resolution();
  VekMathSetOfPointsNDWithVectors& points = *track.points;
  const int count = points.GetNumberOfPoints(), end = atEnd ? count - 1 : 0, inwards = atEnd ? -1 : 1;
  double way = 0;
  int inner = end;
  // Goes inwards to the first point more than two resolutions away, so that a place one resolution
  // from the end still lies before it.
  while (way <= 2 * resolution && inner + inwards >= 0 && inner + inwards < count) {
    inner += inwards;
    way = blend_.MeasureMove(points[end], points[inner]);
  }
  if (way <= 2 * resolution) return;
  double x[kVekUnknowns], tangent[kVekUnknowns];
  // Where a whole resolution before it is still lost, the last point that stands farther off is the end.
  const bool isFound =
      equation_.ComputeMiddlePoint(points[inner], points[end], x, nullptr, blend_.GetDomain(), resolution / way) == 0 &&
      equation_.EvalTangent(x, tangent) == VekMathOK;
  // Without a solution the inner point would become the end. That must not cost too long a piece,
  // nor reduce the track to its other end.
  if (!isFound && (way > kFarthest * resolution || inner == 0 || inner == count - 1)) return;
  if (!isFound) points.GetPointWithVector(inner, x, tangent);
  if ((lengths_.Dot(points[inner], points[end], tangent) < 0) == atEnd) TurnBack(dimension_, tangent);
  points.ReplacePoint(end, x), points.ReplaceVector(end, tangent);
  // The points between are as uncertain.
  const int first = std::min(inner, end) + (isFound || !atEnd), removed = std::abs(inner - end) - isFound;
  // The next point moves up to the same index. If the end is 9 and the inner point 7, point 8
  // goes; if no solution was found 7 goes as well, since the end is now its copy.
  for (int k = 0; k < removed; ++k) points.RemovePoint(first);
  const auto follow = [&](int& index) {
    // Indices behind the gap move up, and those of removed points pass to the new end.
    index = index < first ? index : index >= first + removed ? index - removed : atEnd ? first : first - 1;
  };
  for (int& kept : track.pointsToKeep) follow(kept);
  if (track.init >= 0) follow(track.init);
}
