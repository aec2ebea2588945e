// Balls that are too large for a part of a closed edge.
//
// There the place to which a section belongs runs back while the ball rolls on, or leaps, and marches end. Then each
// ball gets the size of the place that is nearest to its centre, and the blend goes on all the way round.

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekConnectEquation.h"
#include "VekCurve.h"
#include "VekMathMarchingDiagnostic.h"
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
    LeaveToSeparateEdges(*sides_[2].GetCurve());
    return;
  }
  tracks_ = std::move(known);
  domain_ = knownDomain, extendedDomain_ = knownExtendedDomain;
  shares_ = std::move(shares), isInNormalPlane_ = wasInNormalPlane, isNearest_ = false;
  MakeEquation();
  system_->KeepSides((*tracks_[0].points)[tracks_[0].points->GetNumberOfPoints() / 2]);
}

// Whether a march has ended on the way round a closed edge, all of which is wanted.
bool VekVariableFilletComputer::IsStuckOnRing() const {
  if (HasInputInit() || isChord_ || pointingPoint_ || !sides_[2].GetCurve()->IsClosed() ||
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
  for (const VekBlendTrack& track : known)
    MarchFromNearest((*track.points)[track.points->GetNumberOfPoints() / 2], starts);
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
