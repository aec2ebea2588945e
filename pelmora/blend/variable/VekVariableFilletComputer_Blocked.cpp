// Balls that are blocked where the law stays the same for a while. Before and behind they may roll.

#include <algorithm>
#include <cmath>
#include <iterator>

#include "VekBallAlongSpine.h"
#include "VekBallSearch.h"
#include "VekConnectSingularity.h"
#include "VekMathFunctionX.h"
#include "VekSpinePlaces.h"
#include "VekTolerance.h"
#include "VekVariableFilletComputer.h"

// Blocked balls go first. Only a stretch that covers the whole spine and has a blocked ball ends
// the march here. Otherwise the base class marches too, with the starts that the blocked balls
// have added.
void VekVariableFilletComputer::MarchAll(VekMathSetOfPointsND& starts) {
  const double low = spineLimits_.GetLowParam(), high = spineLimits_.GetHighParam();
  for (const VekMathInterval& stretch : isChord_ ? std::vector<VekMathInterval>() : FindConstantStretches())
    if (MarchBlockedOn(stretch, starts) && stretch.GetMin() <= low && stretch.GetMax() >= high) return;
  VekSpineComputer::MarchAll(starts);
}

// Probes the law midway between neighbouring places and a quarter of a step to either side:
// between 0 and 1 it compares 0.5 with 0.25 and 0.75.
std::vector<VekMathInterval> VekVariableFilletComputer::FindConstantStretches() const {
  std::vector<VekMathInterval> stretches;
  const std::vector<double> places = VekSpreadOverLaw(GetLaw(0), spineLimits_);
  for (size_t k = 1; k < places.size(); ++k) {
    const double place = std::midpoint(places[k - 1], places[k]), step = places[k] - places[k - 1],
                 size = size_->Eval(place);
    // A stretch may span several steps, so later places inside it must not report it again.
    if (!stretches.empty() && place <= stretches.back().GetMax()) continue;
    const auto isSame = [&](double part) {
      return std::fabs(size_->Eval(place + part * step) - size) <= tolerance_.Epsg();
    };
    // One equal side is enough, as the law may begin to vary within the step.
    if (isSame(-0.25) || isSame(0.25))
      stretches.push_back(VekFindConstantStretch(*size_, places, place, tolerance_.Epsg()));
  }
  return stretches;
}

// The result tells whether a blocked ball was found, not whether it gave any tracks.
bool VekVariableFilletComputer::MarchBlockedOn(const VekMathInterval& stretch, VekMathSetOfPointsND& starts) {
  VekMathSetOfPointsND own(dimension_);
  std::unique_ptr<VekConnectEquation> blocked = FindBlockedBall(stretch, own);
  if (!blocked) return false;
  const size_t known = tracks_.size();
  // March works on system_, so the blocked equation is lent to it. The second swap restores the
  // usual one and hands this one back.
  system_.swap(blocked);
  if (own.GetNumberOfPoints() > 0) March(own);
  system_.swap(blocked);
  starts.AddSet(own, 0);
  if (tracks_.size() == known) return true;

  // Shared, because each new track keeps it. A track with its own equation counts as blocked, and
  // CutWhereBallRolls leaves it alone.
  const std::shared_ptr<VekConnectEquation> equation = std::move(blocked);
  const double scale = sides_[2].GetParamScale();
  // Beginning in the middle leaves at most half of the stretch on either side, so the recursion
  // below gets to ever shorter stretches. With tracks from 3 to 7 on a stretch from 0 to 10, it
  // goes on with 0 to 3 and 7 to 10.
  double first = stretch.Middle(), last = first;  // of the places that have a section now
  for (size_t i = known; i < tracks_.size(); ++i) {
    const VekMathSetOfPointsND& track = *tracks_[i].points;
    tracks_[i].rest = VekBlendBallRests, tracks_[i].equation = equation;
    for (const int end : {0, track.GetNumberOfPoints() - 1}) {
      const double place = track[end][kSpine] / scale;
      first = std::min(first, place), last = std::max(last, place);
    }
  }
  // Where the circles cross, the spine may go on between their other halves.
  MarchBlockedOn({stretch.GetMin(), first}, starts), MarchBlockedOn({last, stretch.GetMax()}, starts);
  return true;
}

std::unique_ptr<VekConnectEquation> VekVariableFilletComputer::FindBlockedBall(const VekMathInterval& stretch,
                                                                               VekMathSetOfPointsND& starts) const {
  // Stretches are in parameters of the law, so they are scaled to the spine unknown before they
  // are compared with a length. The negated test also turns away NaN.
  if (!(stretch.Length() * sides_[2].GetParamScale() > tolerance_.Resolution())) return nullptr;
  const double radius = size_->Eval(stretch.Middle());
  for (int i = 0; i < 2; ++i)
    if (!VekConnectSingularity::MayBlock(sides_[i], radius, domain_.GetInterval(2 * i), domain_.GetInterval(2 * i + 1)))
      return nullptr;
  // The search yields the four contact parameters only. The spine place is added below, and the
  // first ball alone serves as the start.
  VekMathSetOfPointsND balls(4);
  VekBallSearch(sides_[0], sides_[1], radius, radius, domain_).Run(balls);
  if (balls.GetNumberOfPoints() == 0) return nullptr;
  double x[VekBallAlongSpine::kUnknowns];
  balls.GetPoint(0, x);
  x[kSpine] = stretch.Middle() * sides_[2].GetParamScale();
  return CreateBlockedEquation(x, stretch, starts, true);
}

// Finds the constant stretch around the ball's own place. There is no equation for chords, or
// where the law varies at that place.
std::unique_ptr<VekConnectEquation> VekVariableFilletComputer::CreateBlockedEquation(const double* x,
                                                                                     VekMathSetOfPointsND& starts,
                                                                                     bool mayMove) const {
  if (isChord_) return nullptr;
  const double scale = sides_[2].GetParamScale(), place = x[kSpine] / scale;
  const VekMathInterval stretch =
      VekFindConstantStretch(*size_, VekSpreadOverLaw(GetLaw(0), spineLimits_), place, tolerance_.Epsg());
  return stretch.Length() * scale > tolerance_.Resolution() ? CreateBlockedEquation(x, stretch, starts, mayMove)
                                                            : nullptr;
}

std::unique_ptr<VekConnectEquation> VekVariableFilletComputer::CreateBlockedEquation(const double* x,
                                                                                     const VekMathInterval& stretch,
                                                                                     VekMathSetOfPointsND& starts,
                                                                                     bool mayMove) const {
  // A copy, so that GoRound leaves sides_ as it is.
  VekBlendSide spine = sides_[2];
  spine.GoRound();
  VekMathIntervalND domain = domain_;
  // The radius is taken once, from the middle of the stretch, and so holds only within it. The
  // spine range is narrowed to match.
  domain.SetInterval(kSpine, {stretch.GetMin() * spine.GetParamScale(), stretch.GetMax() * spine.GetParamScale()});
  auto blocked = std::make_unique<VekConnectSingularity>(configuration_, sides_[0], sides_[1],
                                                         size_->Eval(stretch.Middle()), domain, tolerance_, &spine);
  // Nothing is added to the starts when the ball is refused.
  if (!blocked->Start(x, mayMove)) return nullptr;
  blocked->FindStarts(starts);
  return blocked;
}

// A blocked ball begins to roll where its size begins to vary. A piece ends there.
void VekVariableFilletComputer::CutAtTurns() {
  VekSpineComputer::CutAtTurns();
  const double scale = sides_[2].GetParamScale();
  for (const VekMathInterval& stretch : FindConstantStretches()) {
    // The sign points into the stretch: 1 from its low end, -1 from its high end.
    CutWhereBallRolls(stretch.GetMin() * scale, 1);
    CutWhereBallRolls(stretch.GetMax() * scale, -1);
  }
}

// CutWhere works on all of tracks_, so tracks that must stay whole are set aside first and put
// back behind the cut ones.
void VekVariableFilletComputer::CutWhereBallRolls(double end, int inwards) {
  constexpr double kAside = 0.01;  // of the reach
  // Looks slightly inside the stretch, since at its very end the ball may already roll. With an
  // end at 50, a reach of 10 and -1 inwards, that is 49.9.
  const double inside = end + inwards * kAside * reach_;
  const auto firstOther = std::stable_partition(tracks_.begin(), tracks_.end(), [&](const VekBlendTrack& track) {
    return !track.equation && IsTurningOnTheSpot(track, inside);
  });
  std::vector<VekBlendTrack> others(std::make_move_iterator(firstOther), std::make_move_iterator(tracks_.end()));
  tracks_.erase(firstOther, tracks_.end());
  if (!tracks_.empty()) CutWhere([=](const double* x) { return x[kSpine] - end; });
  std::move(others.begin(), others.end(), std::back_inserter(tracks_));
}

// Judges the track where it first passes t, by whether one contact nearly rests while the other
// moves. A track that does not pass t gives false.
bool VekVariableFilletComputer::IsTurningOnTheSpot(const VekBlendTrack& track, double t) const {
  constexpr double kResting = 1e-3;  // of the other contact's speed
  const VekMathSetOfPointsND& points = *track.points;
  for (int k = 1; k < points.GetNumberOfPoints(); ++k) {
    const double before = t - points[k - 1][kSpine], way = points[k][kSpine] - points[k - 1][kSpine];
    double x[VekBallAlongSpine::kUnknowns], tangent[VekBallAlongSpine::kUnknowns], speeds[2];
    // The ratio also suits tracks that run down the spine: from 10 to 6, t = 9 gives -1 / -4 =
    // 0.25. Steps that stay at one place are skipped before the division.
    if (way == 0 || before / way < 0 || before / way > 1 ||
        !EvalBetween(points[k - 1], points[k], before / way, x, tangent))
      continue;
    for (int i = 0; i < 2; ++i) {
      const VekBlendContact contact = sides_[i].Eval(x + 2 * i, false);
      speeds[i] = contact.GetWay(tangent + 2 * i).Norm();
    }
    // Speeds 1 and 0.0005 pass. Two resting contacts do not, as 0 is not less than 0.
    return std::min(speeds[0], speeds[1]) < kResting * std::max(speeds[0], speeds[1]);
  }
  return false;
}

void VekVariableFilletComputer::LeaveOthers() {
  // Tracks from given starts are kept, even when they lie far from the edge.
  if (!HasInputInit()) {
    std::erase_if(tracks_, [this](const VekBlendTrack& track) { return IsAcrossRing(track); });
    RemoveFarFromEdge();
    LeaveToNearerPlaces();
  }
  const VekCurve& spine = *sides_[2].GetCurve();
  // Asked before the base class finishes the tracks, because the answer depends on their ends and
  // diagnostics as they are now.
  const bool leavesEdge = !HasInputInit() && (LeavesEdge(spine) || EndsOnTheWay());
  VekSpineComputer::FinishTracks();
  if (leavesEdge) LeaveToSeparateEdges(spine);
}

void VekVariableFilletComputer::FinishTracks() {
  // Copied first, so that RollAllRound gets the limits that held before LeaveOthers.
  const VekMathIntervalND domain = domain_, extendedDomain = extendedDomain_;
  LeaveOthers();
  if (IsStuckOnRing()) RollAllRound(domain, extendedDomain);
  if (isChord_) return;
  for (VekBlendTrack& track : tracks_)
    for (const bool atEnd : {false, true}) {
      double x[VekBallAlongSpine::kUnknowns], tangent[VekBallAlongSpine::kUnknowns];
      track.points->GetPointWithVector(atEnd ? track.points->GetNumberOfPoints() - 1 : 0, x, tangent);
      // Replaces whatever code the end had before.
      if (IsBlockedAt(x, tangent)) (atEnd ? track.endCode : track.startCode) = VekBlendTrack::kIsBlocked;
    }
}

// Looks for ends where a user constraint stopped the march inside the spine range. On a range from
// 0 to 100, an end at 40 counts and one at 100 does not.
bool VekVariableFilletComputer::EndsOnTheWay() const {
  const auto isOnTheWay = [this](double at) {
    return std::min(at - domain_.GetMin(kSpine), domain_.GetMax(kSpine) - at) > tolerance_.Resolution();
  };
  return std::any_of(tracks_.begin(), tracks_.end(), [&](const VekBlendTrack& track) {
    return (track.startDiagnostic == VekMathStopByUserConstraint && isOnTheWay(track.GetEnd(false)[kSpine])) ||
           (track.endDiagnostic == VekMathStopByUserConstraint && isOnTheWay(track.GetEnd(true)[kSpine]));
  });
}

// A ball is blocked when both supports curve just as it does along the way of their contacts.
bool VekVariableFilletComputer::IsBlockedAt(const double* x, const double* tangent) const {
  constexpr double kSameCurvature = 1e-3;  // as a part
  constexpr double kLeastSpeed = 1e-6;     // of the contact, on a track of speed 1
  const double radius = size_->Eval(sides_[2].GetOwnParam(x[kSpine]));
  for (int i = 0; i < 2; ++i) {
    const double* const d = tangent + 2 * i;
    const VekBlendContact contact = sides_[i].Eval(x + 2 * i, true);
    const VekMathVector way = contact.GetWay(d), turn = contact.Nu * d[0] + contact.Nv * d[1];
    // A resting contact has no direction in which to measure curvature, and the division below
    // would fail.
    if (!(way.Norm() > kLeastSpeed)) return false;
    // The change of the normal along the way, divided by the squared speed, is the curvature in
    // that direction. Times the radius it is 1 for a perfect match: a ball of radius 5 in a
    // cylinder of radius 5 gives 1 across the axis, in one of radius 10 only 0.5.
    const double bend = -sides_[i].GetSide() * radius * (turn * way) / way.SquareNorm();
    if (!(std::fabs(bend - 1) < kSameCurvature)) return false;
  }
  return true;
}
