// Balls that are too large for a part of a closed edge.
//
// There the place to which a section belongs runs back while the ball rolls on, or leaps, and marches end. Then each
// ball gets the size of the place that is nearest to its centre, and the blend goes on all the way round. Where a seam
// cuts the edge, its parts share out the balls in the same way.

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekConnectEquation.h"
#include "VekCurve.h"
#include "VekEdgeArcs.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekMathSetOfPointsND.h"
#include "VekTolerance.h"
#include "VekVariableFilletComputer.h"

constexpr double kSame = 10;  // resolutions

// `domain`, `extendedDomain`: as they were for the march. Where tracks were joined, they have grown.
void VekVariableFilletComputer::RollAllRound(const VekMathIntervalND& domain, const VekMathIntervalND& extendedDomain) {
  const VekMathIntervalND knownDomain = std::exchange(domain_, domain),
                          knownExtendedDomain = std::exchange(extendedDomain_, extendedDomain);
  std::vector<VekBlendTrack> known = std::exchange(tracks_, {});
  VekSectionShares shares = std::exchange(shares_, {});
  const bool wasInNormalPlane = std::exchange(isInNormalPlane_, true);
  isNearest_ = true;
  MakeEquation();
  VekMathSetOfPointsND starts(dimension_);
  MarchByCentres(known, starts);
  const bool isSound =
      std::none_of(tracks_.begin(), tracks_.end(), [this](const VekBlendTrack& track) { return TurnsOver(track); });
  if (isSound && !tracks_.empty()) KeepNearest();
  if (isSound && !tracks_.empty() && !IsAnyEndInside()) {
    SettleTracks(starts[0]);
    JoinRings();
    if (!sides_[2].GetCurve()->IsClosed()) LeaveToNextEdges();
    LeaveToSeparateEdges(*sides_[2].GetCurve());
    return;
  }
  tracks_ = std::move(known);
  domain_ = knownDomain, extendedDomain_ = knownExtendedDomain;
  shares_ = std::move(shares), isInNormalPlane_ = wasInNormalPlane, isNearest_ = false;
  MakeEquation();
  system_->KeepSides((*tracks_[0].points)[tracks_[0].points->GetNumberOfPoints() / 2]);
}

// Whether a march has ended on the way along an edge, all of which is wanted.
bool VekVariableFilletComputer::IsStuckOnRing() const {
  if (HasInputInit() || isChord_ || pointingPoint_ ||
      domain_.GetInterval(kSpine).Length() < GetWholeSpine().Length() - tolerance_.Epsg())
    return false;
  // A blocked ball ends where its size begins to vary, others in a point where the supports touch and edges cross.
  const auto isPoint = [this](const double* x) {
    return (sides_.EvalPoint(0, x) - sides_.EvalPoint(1, x)).Norm() <= kSame * tolerance_.Resolution();
  };
  const bool isAtEnd = std::any_of(tracks_.begin(), tracks_.end(), [&](const VekBlendTrack& track) {
    return track.equation || isPoint(track.GetEnd(false)) || isPoint(track.GetEnd(true));
  });
  return !isAtEnd && IsAnyEndInside();
}

bool VekVariableFilletComputer::IsAnyEndInside() const {
  return std::any_of(tracks_.begin(), tracks_.end(), [this](const VekBlendTrack& track) {
    return EndsInside(track, false) || EndsInside(track, true);
  });
}

// Whether a track ends where no support does, and no other track goes on. Where the place on the edge leaps, so may the
// size, and the contacts with it.
bool VekVariableFilletComputer::EndsInside(const VekBlendTrack& track, bool atEnd) const {
  constexpr double kMostLeap = 10;  // of contacts, in those of the size
  const VekBallAlongSpine ball = DescribeBall(1);
  const double* const end = track.GetEnd(atEnd);
  const int diagnostic = atEnd ? track.endDiagnostic : track.startDiagnostic;
  if (diagnostic == VekMathStopByDomain || diagnostic == VekMathStopByStartingPoint) return false;
  // Where the end of an open edge is the nearest place of it, the next edge goes on, and has the ball.
  if (isNearest_ && !sides_[2].GetCurve()->IsClosed()) {
    const double nearest = FindNearestOnSpine(2, VekMathVector(ball.LocateCentre(end).x));
    const VekMathInterval whole = GetWholeSpine();
    if (std::min(nearest - whole.GetMin(), whole.GetMax() - nearest) <= tolerance_.Resolution()) return false;
  }
  return std::none_of(tracks_.begin(), tracks_.end(), [&](const VekBlendTrack& other) {
    const auto goesOn = [&](bool atOtherEnd) {
      const double* const next = other.GetEnd(atOtherEnd);
      const double leap = std::fabs(ball.EvalRadius(next) - ball.EvalRadius(end));
      return (&other != &track || atOtherEnd != atEnd) &&
             MeasureMove(end, next) <= kSame * tolerance_.Resolution() + kMostLeap * leap;
    };
    return goesOn(false) || goesOn(true);
  });
}

// Whether a ball rolls on where it fills the gap between the supports. The blend ends there, in half a turn: behind
// that its section lies on the other side of the ball.
bool VekVariableFilletComputer::TurnsOver(const VekBlendTrack& track) const {
  const VekMathSetOfPointsND& points = *track.points;
  VekMathVector last;
  for (int k = 0; k < points.GetNumberOfPoints(); ++k) {
    const VekMathVector across = sides_[0].EvalNormalToBlend(points[k]) ^ sides_[1].EvalNormalToBlend(points[k] + 2);
    if (across * last < 0) return true;
    last = across;
  }
  return false;
}

// From the middles of known tracks, and from each end at which another place has become the nearest one.
void VekVariableFilletComputer::MarchByCentres(const std::vector<VekBlendTrack>& known, VekMathSetOfPointsND& starts) {
  constexpr int kMostLeaps = 8;
  for (const double part : {0.5, 0.25, 0.75})  // the one in the middle may belong to the next edge
    for (const VekBlendTrack& track : known)
      if (part == 0.5 || tracks_.empty())
        MarchFromNearest((*track.points)[static_cast<int>(part * track.points->GetNumberOfPoints())], starts);
  size_t count = 0;
  for (int leap = 0; leap < kMostLeaps && std::exchange(count, tracks_.size()) != tracks_.size(); ++leap) {
    VekMathSetOfPointsND ends(dimension_);
    for (const VekBlendTrack& track : tracks_) {
      if (track.startDiagnostic == VekMathStopByUserConstraint) ends.AddPoint(track.GetEnd(false));
      if (track.endDiagnostic == VekMathStopByUserConstraint) ends.AddPoint(track.GetEnd(true));
    }
    for (int k = 0; k < ends.GetNumberOfPoints(); ++k) MarchFromNearest(ends[k], starts);
  }
}

// Of an edge that a seam cuts, each part has the balls to which it is nearest.
void VekVariableFilletComputer::LeaveToNextEdges() {
  std::vector<VekMathSetOfPointsND> onSupports;
  const Edges edges = FindEdges(onSupports, true);
  if (edges.size() < 2) return;
  const VekMathInterval whole = GetWholeSpine();
  const double middle = whole.Middle();
  const size_t own = VekNearestEdge(edges).Find(sides_[2].EvalPoint(&middle), 0);
  KeepWhere([&](const double* x) {
    const VekMathVector centre(DescribeBall(1).LocateCentre(x).x);
    double least = HUGE_VAL;
    for (size_t k = 0; k < edges.size(); ++k)
      if (k != own) least = std::min(least, edges[k].Measure(centre));
    return least - edges[own].Measure(centre);
  });
}

void VekVariableFilletComputer::MarchFromNearest(const double* x, VekMathSetOfPointsND& starts) {
  VekMathSetOfPointsND there(dimension_);
  const VekMathVector centre(DescribeBall(1).LocateCentre(x).x);
  if (AddAlongSpine(x, kSpine, FindNearestOnSpine(2, centre), there)) MarchFrom(there[0], starts);
}

void VekVariableFilletComputer::KeepNearest() {
  constexpr double kOnePlace = 100;  // resolutions
  KeepWhere([this](const double* x) {
    const VekMathVector centre(DescribeBall(1).LocateCentre(x).x), own = sides_[2].EvalPoint(x + kSpine);
    const double nearest = FindNearestOnSpine(2, centre);
    const VekMathVector other = sides_[2].EvalPoint(&nearest);
    if ((other - own).Norm() <= kOnePlace * tolerance_.Resolution()) return reach_;
    return (other - centre).Norm() - (own - centre).Norm();
  });
}
