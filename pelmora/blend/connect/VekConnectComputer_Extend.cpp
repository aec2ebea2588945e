// Tracks that end because a marked support does, while the other one goes on.

#include <algorithm>
#include <cmath>
#include <functional>

#include "VekConnectComputer.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekSupportGrowth.h"
#include "VekTolerance.h"

// A support that grows for one track gives room to others, so there is a second round.
void VekConnectComputer::ExtendTracks() {
  if (!maySupportsGrow_ || !IsAnyMarked()) return;
  for (size_t i = 0; i < tracks_.size(); ++i) TurnClosedTrack(i);
  bool hasGrown = false;
  for (const bool mayGrow : {true, false})
    for (size_t i = 0; i < tracks_.size() && (mayGrow || hasGrown); ++i) {
      bool isLonger = false;
      for (const bool atEnd : {false, true}) {
        if (!MayExtend(i, atEnd) || (mayGrow && !GrowSupport(i, atEnd))) continue;
        hasGrown = true;
        isLonger = ExtendTrack(i, atEnd) || isLonger;
      }
      if (isLonger) i = JoinTracks(i);
    }
}

// Tracks that were apart may be parts of one now. Returns the new index of the joined track.
size_t VekConnectComputer::JoinTracks(size_t index) {
  for (size_t i = 0; i < tracks_.size();) {
    const VekMathSetOfPointsND& whole = *tracks_[index].points;
    const VekMathSetOfPointsND& part = *tracks_[i].points;
    if (i == index || tracks_[i].rest != VekBlendRegular || !IsPart(extendedDomain_, part, whole)) {
      ++i;
      continue;
    }
    TakeInit(tracks_[i], tracks_[index]);
    tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(i));
    if (index > i) --index;
  }
  return index;
}

// A closed track ends somewhere. Moves that end beyond the part that the caller needs, if the track gets there.
void VekConnectComputer::TurnClosedTrack(size_t index) {
  VekBlendTrack& track = tracks_[index];
  if (track.rest != VekBlendRegular || track.startDiagnostic != VekMathStopByStartingPoint) return;
  VekMathSetOfPointsNDWithVectors& points = *track.points;
  const int last = points.GetNumberOfPoints() - 1;
  int begin = 1;
  while (begin < last && exactDomain_.ContainsPoint(points[begin])) ++begin;
  if (begin >= last || !exactDomain_.ContainsPoint(points[0])) return;
  VekMathSetOfPointsNDWithVectors turned(dimension_);
  points.Split(begin, turned);
  turned.AddSet(points, 1);
  points = turned;
  const auto turn = [&](int& point) { point += point < begin ? last - begin : -begin; };
  for (int& kept : track.pointsToKeep) turn(kept);
  if (track.init >= 0) turn(track.init);
}

// Only the end of a domain can be moved. Where another track begins in another direction, the blend has a corner.
bool VekConnectComputer::MayExtend(size_t index, bool atEnd) const {
  const VekBlendTrack& track = tracks_[index];
  const int code = atEnd ? track.endDiagnostic : track.startDiagnostic;
  if (track.rest != VekBlendRegular || (code != VekMathStopByDomain && code != VekMathStopByMaxDomain) ||
      track.startDiagnostic == VekMathStopByEndPoints)  // it has come round
    return false;
  const auto read = [&](const VekBlendTrack& of, bool end, double* x, double* way) {
    of.points->GetPointWithVector(end ? of.points->GetNumberOfPoints() - 1 : 0, x, way);
  };
  double x[kVekUnknowns], way[kVekUnknowns];
  read(track, atEnd, x, way);
  if (GetOzmLevel(configuration_, "VekConstantFillet::ComputeBranchOnExtrapolation") >=
      VekOzmVersionLevel_ConstantConnect_NoExtrapolFromSingBranchInit) {
    for (size_t i = 0; i < tracks_.size(); ++i)
      for (const bool end : {false, true}) {
        if (i == index) continue;
        double other[kVekUnknowns], otherWay[kVekUnknowns];
        read(tracks_[i], end, other, otherWay);
        double square = 0, product = 0;
        for (int k = 0; k < dimension_; ++k)
          square += (x[k] - other[k]) * (x[k] - other[k]), product += way[k] * otherWay[k];
        if (square <= tolerance_.SquareEpsg() && 1 - std::fabs(product) > tolerance_.SquareAngleEpsilon()) return false;
      }
  }
  return IsExtrapolationAllowed(static_cast<int>(index), x);
}

bool VekConnectComputer::GrowSupport(size_t index, bool atEnd) {
  const VekMathSetOfPointsNDWithVectors& points = *tracks_[index].points;
  double x[kVekUnknowns], way[kVekUnknowns];
  points.GetPointWithVector(atEnd ? points.GetNumberOfPoints() - 1 : 0, x, way);
  if (!atEnd) std::transform(way, way + dimension_, way, std::negate<>());
  return VekSupportGrowth(factory_, configuration_, supports_, GetNumberOfSupports(), sides_, tolerance_)
      .Run(x, way, extendedDomain_);
}

bool VekConnectComputer::ExtendTrack(size_t index, bool atEnd) {
  VekBlendTrack& track = tracks_[index];
  const int count = track.points->GetNumberOfPoints();
  if (!MarchOn(track, atEnd)) return false;
  const int added = track.points->GetNumberOfPoints() - count;
  if (!atEnd) {
    for (int& kept : track.pointsToKeep) kept += added;
    if (track.init >= 0) track.init += added;
  }
  // On the caller's supports the blend is the same with and without the extended parts.
  if (GetOzmLevel(configuration_, "VekConstantFillet::Run") >= VekOzmVersionLevel_ConstantConnect_StabiliseInUserDomain)
    track.pointsToKeep.push_back(atEnd ? count - 1 : added);
  for (size_t k = 0; boundaries_ && k < boundaries_->size(); ++k)
    CrossingPCurveAnalysis(static_cast<int>(index), static_cast<int>(k));
  return true;
}
