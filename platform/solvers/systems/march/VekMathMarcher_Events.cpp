#include <algorithm>
#include <cmath>

#include "VekMathIntervalND.h"
#include "VekMathMarcher.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekTolerance.h"

namespace {

// Where two reasons to end lie together the first of this list holds.
enum Rank { kEndPoint, kSingularPoint, kBorder, kStart, kConstraint };

constexpr double kSameDirection = 0.8660254037844386;  // cosine of 30 degrees
constexpr int kLeastClosedPoints = 9;                  // callers take shorter closed tracks for accidents

}  // namespace

// Replaces the end found so far when the candidate comes first on the arc.
void VekMathMarcher::Offer(const Event& candidate, Event& end) const {
  if (end.code != 0) {
    const double gap = candidate.at - end.at;
    if (gap > epsg_ || (std::fabs(gap) <= epsg_ && candidate.rank >= end.rank)) return;
  }
  end = candidate;
}

bool VekMathMarcher::FindEnd(Node& next, Event& end) {
  VekMathArc arc;
  const double length = ArcLength(now_.x, now_.t, next.x, next.t);
  if (length > 0) {
    arc.SetHermite(n_, now_.x, now_.t, next.x, next.t, length);
    FindEndPoints(arc, end);
    if (hasMeeting_) FindSingularPoint(arc, end);
  }
  if (next.border >= 0) {
    const int k = next.border / 2, side = next.border % 2;
    const bool isSingularEnd = next.singular && settings_.singularity;
    // Touching a border from inside, or running along it, is no end: a flat contact is left to the next step. Where it
    // crosses another branch it ends all the same.
    if (next.atOnce || isSingularEnd || (GoesOut(arc, length, next.border) && !OnlyTouches(arc, length, next))) {
      Event border;
      const double own = side ? domain_.GetMax(k) : domain_.GetMin(k);
      border.code = next.base || settings_.wide[side][k] == own ? VekMathStopByDomain : VekMathStopByMaxDomain;
      border.rank = kBorder;
      if (isSingularEnd) border.code = VekMathStopBySingularPoint, border.rank = kSingularPoint;
      border.index = next.border;
      border.at = length;
      std::copy_n(next.x, n_, border.x);
      std::copy_n(next.t, n_, border.t);
      Offer(border, end);
    }
  }
  if (length > 0) {
    FindStart(arc, end);
    FindConstraints(next, arc, end);
  }
  if (end.code == 0) {
    if (settings_.multipleDomain && settings_.nbSupports > 0) onSupports_ = !HaveAllLeft(next.x);
    return false;
  }
  if (end.code == VekMathStopByEndPoints) s_.state_->indexEndPoint = end.index;
  if (end.code == VekMathStopByUserConstraint) ListConstraints(end.x, end.index);
  return true;
}

// What lies beside a flat curve still solves the equations, and was put on the bound. The curve itself is farther
// inside there, and need not get beyond the bound: then the march goes on from the place on it.
bool VekMathMarcher::OnlyTouches(const VekMathArc& arc, double length, Node& next) {
  const int k = next.border / 2;
  const double sign = next.border % 2 ? 1 : -1, bend = sign * (2 * arc.c[2][k] + length * 6 * arc.c[3][k]);
  double exact[kVekRoom], t[kVekRoom];
  std::copy_n(next.x, n_, exact);
  const bool isCrossing = next.sign == 0;  // there it would take any of the branches for the curve
  if (bend >= 0 || isCrossing || !corrector_.Run(exact, next.t)) return false;
  corrector_.Tangent(t);
  // At a pole any place is as near.
  if (corrector_.total > 0.1 * length || VekMathDot(n_, t, next.t) < kSameDirection) return false;
  const double inside = sign * (next.x[k] - exact[k]);
  if (inside <= 0 || t[k] * t[k] > -2 * bend * (inside + near_[k])) return false;
  std::copy_n(exact, n_, next.x);
  std::copy_n(t, n_, next.t);
  return true;
}

// How far from its beginning a point may be that the curve passes on an arc.
double VekMathMarcher::GetReach(const VekMathArc& arc) const {
  return 1.5 * arc.length + 10 * s_.tolerance_->Resolution();
}

// Whether the curve passes through the point on this arc. Distance alone would close figure-eights too early and miss
// points between two long steps: the curve is solved for beside the point.
bool VekMathMarcher::MeetsPoint(const VekMathArc& arc, const double* point, double& at, double* t) {
  double on[kVekRoom], off[kVekRoom];
  double far = 0;
  for (int k = 0; k < n_; ++k) far += (point[k] - now_.x[k]) * (point[k] - now_.x[k]);
  const double margin = 10 * s_.tolerance_->Resolution();
  if (std::sqrt(far) > GetReach(arc)) return false;
  at = arc.Nearest(point);
  arc.Point(at, on);
  arc.Tangent(at, t);
  double along = 0;
  for (int k = 0; k < n_; ++k) {
    off[k] = point[k] - on[k];
    along += off[k] * t[k];
  }
  if (std::fabs(along) > epsg_ || VekMathNorm(n_, off) > 0.3 * arc.length + margin) return false;
  double exact[kVekRoom];
  for (int k = 0; k < n_; ++k) exact[k] = on[k] + along * t[k];
  if (corrector_.Run(exact, t)) return s_.EqualPoints(exact, point);
  return s_.EqualPoints(on, point);  // at a singular point
}

void VekMathMarcher::FindEndPoints(const VekMathArc& arc, Event& end) {
  if (!s_.state_->endPoints) return;
  const VekMathEndPoints& points = *s_.state_->endPoints;
  const int mode = s_.state_->endMode;
  for (const int i : points.FindNear(now_.x, GetReach(arc))) {
    const double* const point = points[i];
    if (i == startIsEndPoint_) continue;  // as the start
    Event found;
    if (!MeetsPoint(arc, point, found.at, found.t)) continue;
    double norm, tangent[kVekRoom];
    if (mode & 2 && !s_.IsNull(point, norm)) continue;
    if (mode & 1 && s_.EvalTangent(point, tangent) == VekMathOK &&
        std::fabs(VekMathDot(n_, tangent, found.t)) < kSameDirection)
      continue;
    found.code = VekMathStopByEndPoints;
    found.rank = kEndPoint;
    found.index = i;
    std::copy_n(point, n_, found.x);
    Offer(found, end);
  }
}

void VekMathMarcher::FindStart(const VekMathArc& arc, Event& end) {
  if (steps_ < 2) return;
  Event found;
  if (!MeetsPoint(arc, solvedStart_, found.at, found.t)) return;
  if (VekMathDot(n_, found.t, startTangent_) < kSameDirection) {
    // From a corner the march may have left in another direction than that of the tangent there.
    double way[kVekRoom];
    for (int k = 0; k < n_; ++k) way[k] = track_[1][k] - track_[0][k];
    const double least = kSameDirection * VekMathNorm(n_, way);
    if (VekMathDot(n_, way, startTangent_) >= least || VekMathDot(n_, found.t, way) < least) return;
  }
  const bool isEndPoint = startIsEndPoint_ >= 0;
  found.code = isEndPoint ? VekMathStopByEndPoints : VekMathStopByStartingPoint;
  found.rank = isEndPoint ? kEndPoint : kStart;
  found.index = startIsEndPoint_;
  std::copy_n(isEndPoint ? (*s_.state_->endPoints)[startIsEndPoint_] : start_, n_, found.x);
  std::copy_n(startTangent_, n_, found.t);
  Offer(found, end);
}

void VekMathMarcher::FindSingularPoint(const VekMathArc& arc, Event& end) {
  Event found;
  found.code = VekMathStopBySingularPoint;
  found.rank = kSingularPoint;
  found.at = arc.Nearest(meeting_);
  arc.Tangent(found.at, found.t);
  s_.TakeBranchTangent(meeting_, found.t);
  std::copy_n(meeting_, n_, found.x);
  // The equations' own tangent points back behind the crossing: that is what the hook gets, and turns round to go on.
  double x[kVekRoom], t[kVekRoom];
  std::copy_n(meeting_, n_, x);
  for (int k = 0; k < n_; ++k) t[k] = -found.t[k];
  int stop = 0;
  const double orientation = s_.orientation_;
  const int answer = s_.ManageSingularity(domain_, x, t, track_.GetNumberOfPoints(), arc.length, stop, 0, track_);
  s_.orientation_ = orientation;  // FollowOrientation finds the right one behind the crossing
  if (answer == 2 && !stop) return;
  if (answer == 3 || stop || settings_.singularity) Offer(found, end);
}

void VekMathMarcher::FindConstraints(const Node& next, const VekMathArc& arc, Event& end) {
  if (nbConstraints_ == 0) return;
  double middle[kVekRoom];
  arc.Point(0.5 * arc.length, middle);
  std::copy_n(now_.x, n_, s_.previousPoint_);
  std::copy_n(next.x, n_, s_.currentPoint_);
  for (int i = 0; i < nbConstraints_; ++i) {
    double g1 = 0, gm = 0;
    s_.EvalWatchedConstraint(i, next.x, g1);
    s_.EvalWatchedConstraint(i, middle, gm);
    const double g0 = constraints_[i];
    constraints_[i] = g1;
    s_.previousConstraint_ = g0;
    s_.currentConstraint_ = g1;
    constraintSize_[i] = std::max({constraintSize_[i], std::fabs(g1), std::fabs(gm)});
    const double noise = 1e-12 * constraintSize_[i];
    Event found;
    found.code = VekMathStopByUserConstraint;
    found.rank = kConstraint;
    found.index = i;
    if (!watched_[i]) {
      // Started on the zero: the first side that shows must be the allowed one.
      watched_[i] = std::max(g1, gm) > epsg_;
      if (!watched_[i] && std::min(g1, gm) >= -epsg_) continue;
      if (!watched_[i] || gm < -epsg_) {
        found.at = 0;
        std::copy_n(now_.x, n_, found.x);
        std::copy_n(now_.t, n_, found.t);
        if (steps_ == 0) found.code = VekMathStopOnFirstPoint;
        Offer(found, end);
        continue;
      }
    }
    if (g1 >= -noise && gm >= -noise) continue;
    if (corrector_.Run(middle, arc.c[1])) s_.EvalWatchedConstraint(i, middle, gm);
    double g = 0;
    s_.state_->soughtConstraint = i;
    const int answer =
        s_.FindConstraintChangeOfSign(domain_, now_.x, std::max(g0, 0.0), middle, gm, next.x, g1, found.x, g);
    if (answer < 0 || !s_.IsConstraintPointOK(found.x)) continue;
    // Beside a crossing of branches the curve can't be solved for so exactly: what changes its sign there ends the
    // march on the crossing.
    double there = 0;
    if (hasMeeting_) s_.EvalWatchedConstraint(i, meeting_, there);
    const bool isCrossing = hasMeeting_ && std::fabs(there) <= epsg_ && std::fabs(there) < std::fabs(g);
    if (isCrossing) std::copy_n(meeting_, n_, found.x);
    found.at = arc.Nearest(found.x);
    arc.Tangent(found.at, found.t);
    double exact[kVekRoom];
    std::copy_n(found.x, n_, exact);
    if (isCrossing) {
      s_.TakeBranchTangent(meeting_, found.t);
    } else if (corrector_.Run(exact, found.t)) {
      double t[kVekRoom];
      corrector_.Tangent(t);
      std::copy_n(t, n_, found.t);
    }
    Offer(found, end);
  }
}

// All constraints that vanish at the end, first the one that stopped the march.
void VekMathMarcher::ListConstraints(const double* x, int first) {
  std::vector<int>& list = s_.state_->stopConstraints;
  list.assign(1, first);
  for (int i = 0; i < nbConstraints_; ++i) {
    double g = 0;
    if (i == first) continue;
    s_.EvalWatchedConstraint(i, x, g);
    if (std::fabs(g) <= epsg_) list.push_back(i);
  }
}

// --- Results

void VekMathMarcher::Append(const double* x, const double* t) {
  if (vectors_)
    vectors_->AddPointWithVector(x, t);
  else
    track_.AddPoint(x);
  if (twoTangents_) {
    if (track_.GetNumberOfPoints() == 1) twoTangents_->SetFirstTangent(t);
    twoTangents_->SetLastTangent(t);
  }
}

void VekMathMarcher::Replace(int index, const double* x, const double* t) {
  track_.ReplacePoint(index, x);
  if (vectors_) vectors_->ReplaceVector(index, t);
  if (!twoTangents_) return;
  if (index == 0) twoTangents_->SetFirstTangent(t);
  if (index == track_.GetNumberOfPoints() - 1) twoTangents_->SetLastTangent(t);
}

// An end on a border has its other unknowns put on the bounds that they reach within the tolerance.
void VekMathMarcher::SnapCorner(Event& end) const {
  if (end.code != VekMathStopByDomain && end.code != VekMathStopByMaxDomain) return;
  for (int k = 0; k < n_; ++k)
    for (int side = 0; side < 2; ++side) {
      const double bound = settings_.wide[side][k];
      if (k != end.index / 2 && std::fabs(end.x[k] - bound) <= near_[k]) end.x[k] = bound;
    }
}

void VekMathMarcher::FillClosedTrack() {
  while (track_.GetNumberOfPoints() < kLeastClosedPoints) {
    int longest = 0;
    double most = -1, chord[kVekRoom], middle[kVekRoom];
    for (int i = 0; i + 1 < track_.GetNumberOfPoints(); ++i) {
      double square = 0;
      for (int k = 0; k < n_; ++k) square += std::pow(track_[i + 1][k] - track_[i][k], 2);
      if (square > most) most = square, longest = i;
    }
    if (!(most > 0)) return;
    for (int k = 0; k < n_; ++k) {
      chord[k] = (track_[longest + 1][k] - track_[longest][k]) / std::sqrt(most);
      middle[k] = 0.5 * (track_[longest + 1][k] + track_[longest][k]);
    }
    if (!corrector_.Run(middle, chord)) return;
    double t[kVekRoom];
    corrector_.Tangent(t);
    if (vectors_)
      vectors_->InsertPointWithVector(middle, t, longest + 1);
    else
      track_.InsertPoint(middle, longest + 1);
  }
}

void VekMathMarcher::Finish(int code) {
  if (code == VekMathStopByStartingPoint) FillClosedTrack();
  const bool incomplete = code == VekMathStopInsideDomain;
  if (incomplete && (!settings_.keepIncomplete || track_.GetNumberOfPoints() < 2)) {
    code = VekMathStopOnFirstPoint;
    track_.Reset();
  }
  code_ = s_.state_->diagnostic = code;
}

VekMathDiagnostic VekMathMarcher::Answer() {
  if (code_ != VekMathStopOnFirstPoint && track_.GetNumberOfPoints() >= 2) return VekMathOK;
  if (singularStart_) {
    // Nothing to follow because everything around is a solution.
    std::vector<double> tangents(static_cast<size_t>((std::max(s_.MaxNumTangents(), 1) + 1) * n_));
    int count = 0;
    if (s_.EvalSingularTangents(now_.x, tangents.data(), count) == VekMathNullVector)
      return VekMathIllConditionnedSystem;
  }
  return VekMathNoConvergence;
}
