// Tracks that end because a marked support does, while the other one goes on.

#include <algorithm>
#include <cmath>
#include <functional>

#include "VekConnectEquation.h"
#include "VekConnectSupport.h"
#include "VekFilletComputer.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/curve_tools/VekContextExtrapol.h"

// What grows for one track gives room to the others: hence the second round.
void VekFilletComputer::ExtendTracks() {
  // Works on finished tracks, and only if a support is marked and growing is allowed at all.
  if (!maySupportsGrow_ || (!supports_[0].marked && !supports_[1].marked)) return;
  // Closed tracks are turned first, since this decides which points are their ends in the rounds
  // below.
  for (size_t i = 0; i < tracks_.size(); ++i) TurnClosedTrack(i);
  bool hasGrown = false;
  for (const bool mayGrow : {true, false})
    for (size_t i = 0; i < tracks_.size() && (mayGrow || hasGrown); ++i) {
      bool isLonger = false;
      for (const bool atEnd : {false, true}) {
        // The order counts: GrowSupport changes the surface, so it is asked only for an end that
        // may be extended. In the second round nothing grows, and the track is only marched on in
        // the larger domain.
        if (!MayExtend(i, atEnd) || (mayGrow && !GrowSupport(i, atEnd))) continue;
        hasGrown = true;
        isLonger = ExtendTrack(i, atEnd) || isLonger;
      }
      // Joining can erase tracks before this one, so the loop has to go on from its new place.
      if (isLonger) i = JoinTracks(i);
    }
}

// Tracks that were apart may be parts of one now. Answers the new place of the one that has them all.
size_t VekFilletComputer::JoinTracks(size_t index) {
  for (size_t i = 0; i < tracks_.size();) {
    const VekMathSetOfPointsND& whole = *tracks_[index].points;
    const VekMathSetOfPointsND& part = *tracks_[i].points;
    // After an erasure the next track has moved to the same i, hence i advances only when nothing
    // is erased.
    if (i == index || tracks_[i].configuration != VekBlendRegular || !IsPart(extendedDomain_, part, whole)) {
      ++i;
      continue;
    }
    // The init must survive its track: it passes to the nearest point of the whole one. This has
    // to happen before the erasure, which ends the references to both sets.
    if (initTrack_ == static_cast<int>(i)) {
      const std::vector<double> start(part[initIndex_], part[initIndex_] + dimension_);
      initTrack_ = static_cast<int>(index);
      whole.DistanceMin(start.data(), initIndex_);
    }
    tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(i));
    // Indices behind the erased track move down: with 1 erased, 3 becomes 2.
    if (initTrack_ > static_cast<int>(i)) --initTrack_;
    if (index > i) --index;
  }
  return index;
}

// Where a track closes is an end of the blend: best beyond what the caller needs, when it gets there.
void VekFilletComputer::TurnClosedTrack(size_t index) {
  // Looks for the first point outside the exact domain and makes it the start and end of the
  // closed track.
  VekBlendTrack& track = tracks_[index];
  if (track.configuration != VekBlendRegular || track.startDiagnostic != VekMathStopByStartingPoint) return;
  VekMathSetOfPointsNDWithVectors& points = *track.points;
  const int last = points.GetNumberOfPoints() - 1;
  int begin = 1;
  while (begin < last && exactDomain_.ContainsPoint(points[begin])) ++begin;
  // Nothing is gained if no such point exists, or if the track already closes outside.
  if (begin >= last || !exactDomain_.ContainsPoint(points[0])) return;
  VekMathSetOfPointsNDWithVectors turned(dimension_);
  points.Split(begin, turned);
  // The first point is left out because it is the same place as the last one, which is already in
  // the turned set.
  turned.AddSet(points, 1);
  points = turned;
  // With 7 points, so last = 6, and begin = 2, point 2 becomes 0, point 1 becomes 5, and both 0
  // and 6 become 4, the place where the track used to close.
  const auto turn = [&](int& point) { point += point < begin ? last - begin : -begin; };
  for (int& kept : track.pointsToKeep) turn(kept);
  if (initTrack_ == static_cast<int>(index)) turn(initIndex_);
}

// Only the end of a domain can be moved. Where another track begins in another direction, the blend has a corner.
bool VekFilletComputer::MayExtend(size_t index, bool atEnd) const {
  const VekBlendTrack& track = tracks_[index];
  const int code = atEnd ? track.endDiagnostic : track.startDiagnostic;
  if (track.configuration != VekBlendRegular || (code != VekMathStopByDomain && code != VekMathStopByMaxDomain) ||
      track.startDiagnostic == VekMathStopByEndPoints)  // it has come round
    return false;
  const auto read = [&](const VekBlendTrack& of, bool end, double* x, double* way) {
    of.points->GetPointWithVector(end ? of.points->GetNumberOfPoints() - 1 : 0, x, way);
  };
  double x[VekMathImplicitSystem::kMaxUnknowns], way[VekMathImplicitSystem::kMaxUnknowns];
  read(track, atEnd, x, way);
  if (GetOzmLevel(configuration_, "VekConstantFillet::ComputeBranchOnExtrapolation") >=
      VekOzmVersionLevel_ConstantConnect_NoExtrapolFromSingBranchInit) {
    for (size_t i = 0; i < tracks_.size(); ++i)
      for (const bool end : {false, true}) {
        if (i == index) continue;
        double other[VekMathImplicitSystem::kMaxUnknowns], otherWay[VekMathImplicitSystem::kMaxUnknowns];
        read(tracks_[i], end, other, otherWay);
        double square = 0, product = 0;
        for (int k = 0; k < dimension_; ++k)
          square += (x[k] - other[k]) * (x[k] - other[k]), product += way[k] * otherWay[k];
        // The other end must be at the same place. For ways of unit length, 1 - |product| is about
        // half the squared angle, so 0.1 radians give 0.005; the absolute value lets opposite ways
        // count as one direction.
        if (square <= tolerance_.SquareEpsg() && 1 - std::fabs(product) > tolerance_.SquareAngleEpsilon()) return false;
      }
  }
  return IsExtrapolationAllowed(static_cast<int>(index), x);
}

// Lengthens the support whose geometry ends here, when it is marked and the other contact has room.
bool VekFilletComputer::GrowSupport(size_t index, bool atEnd) {
  const VekMathSetOfPointsNDWithVectors& points = *tracks_[index].points;
  double x[VekMathImplicitSystem::kMaxUnknowns], way[VekMathImplicitSystem::kMaxUnknowns];
  points.GetPointWithVector(atEnd ? points.GetNumberOfPoints() - 1 : 0, x, way);
  // The way must lead out of the track, and at its start the stored vector leads in.
  if (!atEnd) std::transform(way, way + dimension_, way, std::negate<>());
  for (int i = 0; i < 2; ++i) {
    double low[2], high[2];
    surfaces_[i]->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    const bool isClosed[2] = {surfaces_[i]->IsClosedU() != 0, surfaces_[i]->IsClosedV() != 0};
    for (int k = 0; k < 2; ++k) {
      // The room is the distance to the nearer limit of the surface: at 10 within 0 to 10 it is 0.
      // A contact without room is accepted only if its support is marked and not closed in that
      // direction.
      const double room = std::min(x[2 * i + k] - low[k], high[k] - x[2 * i + k]);
      if (room < tolerance_.Epsg() && (!supports_[i].marked || isClosed[k])) return false;
    }
  }
  const VekContextExtrapolDiagnostic grown =
      VekContextExtrapol(factory_, surfaces_[0], limits_[0], surfaces_[0]->GetMaxLimits(), surfaces_[1], limits_[1],
                         surfaces_[1]->GetMaxLimits(), x, way, configuration_);
  // Any other answer means that neither support was lengthened, and the domain stays as it is.
  if (grown != ContextExtrapol_First && grown != ContextExtrapol_Second) return false;
  const int i = grown == ContextExtrapol_First ? 0 : 1;
  double corners[2][2];
  surfaces_[i]->GetMaxLimits().GetExtremities(corners[0][0], corners[0][1], corners[1][0], corners[1][1]);
  for (int k = 0; k < 2; ++k) {
    // The domain only widens: 0 to 10 with new limits 0 to 12 becomes 0 to 12. Without this the
    // marching would still stop at the old limits.
    extendedDomain_.SetMin(2 * i + k, std::min(corners[0][k], extendedDomain_.GetMin(2 * i + k)));
    extendedDomain_.SetMax(2 * i + k, std::max(corners[1][k], extendedDomain_.GetMax(2 * i + k)));
  }
  return true;
}

bool VekFilletComputer::ExtendTrack(size_t index, bool atEnd) {
  VekBlendTrack& track = tracks_[index];
  const int count = track.points->GetNumberOfPoints();
  if (!MarchOn(track, atEnd)) return false;
  // After growth at the end, the old last point is still at count - 1; after growth at the start,
  // the old first point is at `added`.
  const int added = track.points->GetNumberOfPoints() - count;
  if (!atEnd) {
    // New points at the start push all others up: with 4 added, point 0 becomes 4. The kept points
    // and the init must follow before crossings are inserted, which moves them again.
    for (int& kept : track.pointsToKeep) kept += added;
    if (initTrack_ == static_cast<int>(index)) initIndex_ += added;
  }
  // What the caller's supports carry is the same with and without the rest.
  if (GetOzmLevel(configuration_, "VekConstantFillet::Run") >= VekOzmVersionLevel_ConstantConnect_StabiliseInUserDomain)
    track.pointsToKeep.push_back(atEnd ? count - 1 : added);
  // The whole track is searched again, not just its new part. Crossings found earlier are
  // recognised by their place and not recorded twice.
  for (size_t k = 0; boundaries_ && k < boundaries_->size(); ++k)
    CrossingPCurveAnalysis(static_cast<int>(index), static_cast<int>(k));
  return true;
}
