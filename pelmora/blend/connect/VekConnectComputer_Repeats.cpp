// Which marched tracks repeat others.

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekTolerance.h"

constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;

double VekConnectComputer::MeasureToChord(const VekMathVector& place, const VekMathVector& chord) {
  const double square = chord.SquareNorm(), part = square > 0 ? std::clamp(place * chord / square, 0., 1.) : 0;
  return (place - chord * part).Norm();
}

// A start beside a crease lies off the track that leaps over it, and leads along the same way once more.
bool VekConnectComputer::IsKnown(const VekMathSetOfPointsND& track) const {
  constexpr double kBeside = 30, kLeap = 0.01;  // as far as a march leaves its chords, in resolutions; of the track
  double inside[kRoom];
  FindOffEnds(track, inside);
  const double beside =
      std::max(kBeside * tolerance_.Resolution(), kLeap * MeasureMove(track[0], track[track.GetNumberOfPoints() - 1]));
  return std::any_of(tracks_.begin(), tracks_.end(), [&](const VekBlendTrack& known) {
    return HaveSameEnds(track, *known.points) && PassesBy(*known.points, inside, beside);
  });
}

// The place of a track that is farthest from its ends: beside singular ones there are many points.
void VekConnectComputer::FindOffEnds(const VekMathSetOfPointsND& track, double* x) const {
  const int last = track.GetNumberOfPoints() - 1;
  for (int c = 0; c < dimension_; ++c) x[c] = std::midpoint(track[0][c], track[last][c]);
  double farthest = 0;
  for (int k = 1; k < last; ++k) {
    const double way = std::min(MeasureMove(track[k], track[0]), MeasureMove(track[k], track[last]));
    if (way > farthest) farthest = way, track.GetPoint(k, x);
  }
}

// Whether the unknowns behind those of contacts and spines lie between those of two points: balls may lie on either
// side of the same contacts.
bool VekConnectComputer::IsBesideRest(const double* x, const double* from, const double* to, double part,
                                      double most) const {
  for (int c = sides_.GetNumberOfParams(); c < dimension_; ++c)
    if (std::fabs(x[c] - std::lerp(from[c], to[c], part)) > most) return false;
  return true;
}

// In either sense.
bool VekConnectComputer::HaveSameEnds(const VekMathSetOfPointsND& track, const VekMathSetOfPointsND& other) const {
  const int last = track.GetNumberOfPoints() - 1, otherLast = other.GetNumberOfPoints() - 1;
  const auto areSame = [&, near = tolerance_.Resolution()](int a, int b) {
    return MeasureMove(track[a], other[b]) <= near && IsBesideRest(track[a], other[b], other[b], 0, near);
  };
  return (areSame(0, 0) && areSame(last, otherLast)) || (areSame(0, otherLast) && areSame(last, 0));
}

// Whether a track passes the place x, no farther away than `most`.
bool VekConnectComputer::PassesBy(const VekMathSetOfPointsND& track, const double* x, double most) const {
  const Contacts place = GetContacts(x);
  const int last = track.GetNumberOfPoints() - 1;
  Contacts from = GetContacts(track[0]);
  for (int k = 1; k <= last; ++k) {
    const Contacts to = GetContacts(track[k]);
    double farthest = 0, longest = 0, part = 0;
    for (size_t i = 0; i < to.size(); ++i) {
      const VekMathVector chord = to[i] - from[i], way = place[i] - from[i];
      const double along = chord.SquareNorm() > 0 ? way * chord / chord.SquareNorm() : 0;
      // Beyond its ends a track goes on elsewhere, as in the rest of a ring.
      if (((k == 1 && along < 0) || (k == last && along > 1)) &&
          MeasureMove(x, track[k == 1 ? 0 : last]) > tolerance_.Resolution())
        farthest = std::numeric_limits<double>::infinity();
      farthest = std::max(farthest, MeasureToChord(way, chord));
      if (chord.Norm() > longest) longest = chord.Norm(), part = std::clamp(along, 0., 1.);
    }
    from = to;
    if (farthest <= most && IsBesideRest(x, track[k - 1], track[k], part, most)) return true;
  }
  return false;
}

// Tracks may have a way in common: a start beside a crease may seem to lie on none yet, and where a blend crosses
// another one, or touches a border, one march ends and another one goes on. The longer one keeps it. Returns how many
// of the first tracks are left.
size_t VekConnectComputer::RemoveRepeats(size_t known) {
  const auto isPart = [this](size_t i, size_t j) {
    return i != j && IsPart(domain_, *tracks_[i].points, *tracks_[j].points);
  };
  const auto remove = [this](size_t i) { tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(i)); };
  for (size_t i = known; i < tracks_.size();) {
    size_t whole = 0;
    while (whole < tracks_.size() && !isPart(i, whole)) ++whole;
    if (whole < tracks_.size()) {
      remove(i);
      continue;
    }
    for (size_t j = tracks_.size(); j-- > 0;) {
      if (!isPart(j, i)) continue;
      remove(j);
      known -= j < known, i -= j < i;
    }
    for (size_t j = 0; j < tracks_.size(); ++j)
      if (j != i) CutWhereKnown(tracks_[i], tracks_[j]);
    ++i;
  }
  return known;
}

// Ends a track where another one begins that goes on along the same way.
void VekConnectComputer::CutWhereKnown(VekBlendTrack& track, const VekBlendTrack& other) const {
  // As far as the other one's end may lie off the step in which they part, in parts of it: across, and before.
  constexpr double kAcross = 0.15, kBefore = 0.5;
  constexpr double kLeastShared = 0.25;  // way, in reaches
  VekMathSetOfPointsNDWithVectors& points = *track.points;
  for (const bool atEnd : {false, true}) {
    const int count = points.GetNumberOfPoints(), inwards = atEnd ? -1 : 1;
    int k = atEnd ? count - 1 : 0, shared = 0;
    for (; shared < count && system_->IsContaining(domain_, *other.points, points[k]); k += inwards) ++shared;
    // Beside a singular place tracks that part there cannot be told from each other.
    if (shared < 2 || shared == count ||
        MeasureMove(points[atEnd ? count - 1 : 0], points[k - inwards]) < kLeastShared * GetReach())
      continue;
    for (const int end : {0, other.points->GetNumberOfPoints() - 1}) {
      const double *const from = points[k - inwards], *const to = points[k];
      double x[kRoom], way[kRoom], along = 0, length = 0, square = 0, sense = 0;
      other.points->GetPointWithVector(end, x, way);
      for (int c = 0; c < dimension_; ++c) {
        const double step = to[c] - from[c], off = x[c] - from[c];
        along += step * off, length += step * step, square += off * off, sense += inwards * step * way[c];
      }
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

// Judged by places at the quarters of its way: ends may be anywhere beside a crease, and steps are small there.
bool VekConnectComputer::IsPart(const VekMathIntervalND& domain, const VekMathSetOfPointsND& part,
                                const VekMathSetOfPointsND& whole) const {
  std::vector<double> ways = {0};
  for (int k = 1; k < part.GetNumberOfPoints(); ++k) {
    double square = 0;
    for (int c = 0; c < dimension_; ++c) square += std::pow(part[k][c] - part[k - 1][c], 2);
    ways.push_back(ways.back() + std::sqrt(square));
  }
  for (int quarter = 1; quarter < 4; ++quarter) {
    const auto place = std::lower_bound(ways.begin(), ways.end(), 0.25 * quarter * ways.back());
    if (!system_->IsContaining(domain, whole, part[static_cast<int>(place - ways.begin())])) return false;
  }
  return true;
}
