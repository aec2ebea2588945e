#include "VekTrackComparison.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekMathChord.h"
#include "VekTolerance.h"

constexpr double kLeap = 0.01;  // of a track: what is so near to a long one is on it

VekTrackComparison::VekTrackComparison(const VekConnectComputer& blend, VekConnectEquation& equation,
                                       const VekTolerance& tolerance)
    : blend_(blend),
      equation_(equation),
      tolerance_(tolerance),
      dimension_(blend.GetLayout().unknowns),
      lengths_(blend.GetSides(), dimension_) {}

bool VekTrackComparison::AreSame(const VekMathSetOfPointsND& track, const VekMathSetOfPointsND& other) const {
  if (!HaveSameEnds(track, other)) return false;
  double inside[kVekUnknowns];
  FindOffEnds(track, inside);
  const double most = GetRoomBeside(track);  // the ends of a ring say nothing of its size
  // Two rings may touch where they begin, and again halfway.
  const Outline outline = FindOutline(track);
  return PassesBy(other, inside, most) && std::all_of(outline.inner.begin(), outline.inner.end(),
                                                      [&](int k) { return PassesBy(other, track[k], most); });
}

// The place of a track that is farthest from its ends: beside singular ones there are many points. A short track may
// have none but beside its ends.
void VekTrackComparison::FindOffEnds(const VekMathSetOfPointsND& track, double* x) const {
  const int last = track.GetNumberOfPoints() - 1;
  double farthest = -1, place[kVekUnknowns];
  for (int k = 1; k <= last; ++k)
    for (const double part : {0.5, 1.}) {
      for (int c = 0; c < dimension_; ++c) place[c] = std::lerp(track[k - 1][c], track[k][c], part);
      const double way = std::min(blend_.MeasureMove(place, track[0]), blend_.MeasureMove(place, track[last]));
      if (way > farthest) farthest = way, std::copy_n(place, dimension_, x);
    }
}

// Whether the unknowns behind those of contacts and spines lie between those of two points: balls may lie on either
// side of the same contacts.
bool VekTrackComparison::IsBesideRest(const double* x, const double* from, const double* to, double part,
                                      double most) const {
  for (int c = blend_.GetSides().GetNumberOfParams(); c < dimension_; ++c)
    if (std::fabs(x[c] - std::lerp(from[c], to[c], part)) > most) return false;
  return true;
}

// In either sense.
bool VekTrackComparison::HaveSameEnds(const VekMathSetOfPointsND& track, const VekMathSetOfPointsND& other) const {
  const int last = track.GetNumberOfPoints() - 1, otherLast = other.GetNumberOfPoints() - 1;
  const auto areSame = [&, near = tolerance_.Resolution()](int a, int b) {
    return blend_.MeasureMove(track[a], other[b]) <= near && IsBesideRest(track[a], other[b], other[b], 0, near);
  };
  return (areSame(0, 0) && areSame(last, otherLast)) || (areSame(0, otherLast) && areSame(last, 0));
}

// Whether a track passes the place x, no farther away than `most`. A place beyond the ends does not belong to the
// track, as in the rest of a ring: the nearest chord tells, as those before the last one may be near enough, too.
bool VekTrackComparison::PassesBy(const VekMathSetOfPointsND& track, const double* x, double most) const {
  const VekConnectComputer::Contacts place = blend_.GetContacts(x);
  const int last = track.GetNumberOfPoints() - 1;
  VekConnectComputer::Contacts from = blend_.GetContacts(track[0]);
  double nearest = std::numeric_limits<double>::infinity();
  bool isPassing = false;
  for (int k = 1; k <= last; ++k) {
    const VekConnectComputer::Contacts to = blend_.GetContacts(track[k]);
    double farthest = 0, longest = 0, part = 0;
    bool isBeyond = false;
    for (size_t i = 0; i < to.size(); ++i) {
      const VekMathVector chord = to[i] - from[i], way = place[i] - from[i];
      const double along = chord.SquareNorm() > 0 ? way * chord / chord.SquareNorm() : 0;
      isBeyond = isBeyond || (k == 1 && along < 0) || (k == last && along > 1);
      farthest = std::max(farthest, VekDistanceToChord(way, chord));
      if (chord.Norm() > longest) longest = chord.Norm(), part = std::clamp(along, 0., 1.);
    }
    from = to;
    if (farthest > most || farthest >= nearest || !IsBesideRest(x, track[k - 1], track[k], part, most)) continue;
    nearest = farthest;
    isPassing = !isBeyond || blend_.MeasureMove(x, track[k == 1 ? 0 : last]) <= tolerance_.Resolution();
  }
  return isPassing;
}

double VekTrackComparison::GetRoomBeside(const VekMathSetOfPointsND& other) const {
  double farthest = 0;
  for (const int k : FindOutline(other).inner) farthest = std::max(farthest, blend_.MeasureMove(other[0], other[k]));
  return std::max(kVekOffChord * tolerance_.Resolution(), kLeap * farthest);
}

bool VekTrackComparison::LiesOn(const VekMathSetOfPointsND& track, const VekMathSetOfPointsND& other) const {
  const double most = GetRoomBeside(other);
  const Outline outline = FindOutline(track);
  return PassesBy(other, track[0], most) && PassesBy(other, track[track.GetNumberOfPoints() - 1], most) &&
         std::all_of(outline.inner.begin(), outline.inner.end(),
                     [&](int k) { return PassesBy(other, track[k], most); });
}

void VekTrackComparison::CutWhereKnown(const VekMathIntervalND& domain, VekBlendTrack& track,
                                       const VekBlendTrack& other, bool mayLeap, bool isSure) const {
  // How far the end of the other track may lie from the step in which they part, in parts of that step: across it, and
  // before it.
  constexpr double kAcross = 0.15, kBefore = 0.5;
  constexpr double kLeastShared = 0.25;  // way, in reaches
  VekMathSetOfPointsNDWithVectors& points = *track.points;
  const double room = mayLeap ? GetRoomBeside(*other.points) : 0;
  for (const bool atEnd : {false, true}) {
    const int count = points.GetNumberOfPoints(), inwards = atEnd ? -1 : 1;
    int shared = 0, held = 0;
    for (int n = 0; n < count; ++n) {
      const double* const x = points[atEnd ? count - 1 - n : n];
      if (equation_.IsContaining(domain, *other.points, x))
        ++held, shared = n + 1;
      else if (!mayLeap || !PassesBy(*other.points, x, room))  // a leap over a crease misses the places beside it
        break;
    }
    if (2 * held < shared) continue;
    const int k = atEnd ? count - 1 - shared : shared;
    // Tracks that part at a singular place cannot be distinguished beside it.
    if (shared == 0 || shared == count) continue;
    if (!isSure && (shared < 2 || blend_.MeasureMove(points[atEnd ? count - 1 : 0], points[k - inwards]) <
                                      kLeastShared * blend_.GetReach()))
      continue;
    for (const int end : {0, other.points->GetNumberOfPoints() - 1}) {
      const double *const from = points[k - inwards], *const to = points[k];
      double x[kVekUnknowns], way[kVekUnknowns], chord[kVekUnknowns];
      other.points->GetPointWithVector(end, x, way);
      for (int c = 0; c < dimension_; ++c) chord[c] = to[c] - from[c];
      if (mayLeap && count > shared + 1 && blend_.MeasureMove(x, to) <= room) {  // both end on the crease
        for (int n = 0; n < shared; ++n) points.RemovePoint(atEnd ? points.GetNumberOfPoints() - 1 : 0);
        (atEnd ? track.endDiagnostic : track.startDiagnostic) = end == 0 ? other.startDiagnostic : other.endDiagnostic;
        break;
      }
      const double along = lengths_.Dot(from, x, chord), length = lengths_.Dot(chord, chord),
                   square = lengths_.MeasureSquare(from, x), sense = inwards * lengths_.Dot(chord, way);
      if (along < -kBefore * length || along > length || square - along * along / length > kAcross * kAcross * length)
        continue;
      for (int c = 0; c < dimension_ && sense < 0; ++c) way[c] = -way[c];
      points.ReplacePoint(k - inwards, x), points.ReplaceVector(k - inwards, way);
      for (int n = 1; n < shared; ++n) points.RemovePoint(atEnd ? points.GetNumberOfPoints() - 1 : 0);
      (atEnd ? track.endDiagnostic : track.startDiagnostic) = end == 0 ? other.startDiagnostic : other.endDiagnostic;
      break;
    }
  }
}

bool VekTrackComparison::IsPart(const VekMathIntervalND& domain, const VekMathSetOfPointsND& part,
                                const VekMathSetOfPointsND& whole) const {
  const Outline outline = FindOutline(part);
  return std::all_of(outline.inner.begin(), outline.inner.end(),
                     [&](int k) { return equation_.IsContaining(domain, whole, part[k]) != 0; });
}

VekTrackComparison::Outline VekTrackComparison::FindOutline(const VekMathSetOfPointsND& track) const {
  constexpr double kMostBulge = 0.5;  // of the box: no arc of a track leaves its chord by as much
  Outline outline = {};
  track.GetPoint(0, outline.low), track.GetPoint(0, outline.high);
  std::vector<double> ways = {0};
  for (int k = 1; k < track.GetNumberOfPoints(); ++k) {
    double square = 0;
    for (int c = 0; c < dimension_; ++c) {
      square += std::pow(track[k][c] - track[k - 1][c], 2);
      outline.low[c] = std::min(outline.low[c], track[k][c]), outline.high[c] = std::max(outline.high[c], track[k][c]);
    }
    ways.push_back(ways.back() + std::sqrt(square));
  }
  // Ends say nothing where there are others: the next track begins there.
  const int parts = static_cast<int>(outline.inner.size()) + 1, last = std::max(track.GetNumberOfPoints() - 2, 1);
  for (int k = 1; k < parts; ++k)
    outline.inner[size_t(k - 1)] = std::min(
        static_cast<int>(std::lower_bound(ways.begin(), ways.end(), ways.back() * k / parts) - ways.begin()), last);
  // Of a track of two points, one end alone may be that of the next track. Crumbs between places where contacts turn
  // back belong to that.
  if (track.GetNumberOfPoints() == 2) {
    constexpr double kCrumb = 30;  // in resolutions
    const VekConnectComputer::Contacts from = blend_.GetContacts(track[0]), to = blend_.GetContacts(track[1]);
    if (std::min(from[0].DistanceTo(to[0]), from[1].DistanceTo(to[1])) > kCrumb * tolerance_.Resolution())
      outline.inner[0] = 0;
  }
  const double most =
      tolerance_.Resolution() + kMostBulge * std::sqrt(lengths_.MeasureSquare(outline.low, outline.high));
  outline.squareRoom = most * most;
  return outline;
}

bool VekTrackComparison::MayHold(const Outline& track, const double* low, const double* high) const {
  double square = 0;
  for (int c = dimension_ - 1; c >= 0 && square <= track.squareRoom; --c) {
    const double beyond = std::max({0.0, track.low[c] - high[c], low[c] - track.high[c]});
    square += lengths_.GetSquare(c) * beyond * beyond;
  }
  return square <= track.squareRoom;
}
