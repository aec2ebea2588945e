#include "VekTrackJoint.h"

#include <algorithm>
#include <cmath>

#include "VekBlendSides.h"
#include "VekConnectEquation.h"
#include "VekCurve.h"

VekTrackJoint::VekTrackJoint(const VekBlendSides& sides, int side, double resolution)
    : sides_(sides), column_(sides.GetParam(side)), resolution_(resolution) {
  double low, high;
  sides[side].GetCurve()->GetMaxLimits().GetExtremities(low, high);
  begin_ = low * sides[side].GetParamScale(), turn_ = (high - low) * sides[side].GetParamScale();
}

bool VekTrackJoint::Join(VekBlendTrack& track, VekBlendTrack& other) const {
  if (track.rest != other.rest || track.equation != other.equation) return false;
  double shift;
  if (DoMeet(track, true, other, true, shift))
    other.TurnRound();
  else if (DoMeet(track, false, other, false, shift))
    track.TurnRound();
  else if (!DoMeet(track, true, other, false, shift))
    return false;
  VekMathSetOfPointsNDWithVectors& moved = *other.points;
  for (int k = 0; k < moved.GetNumberOfPoints(); ++k) moved.SetCoordAtPoint(k, column_, moved[k][column_] + shift);
  const int last = track.points->GetNumberOfPoints() - 1;
  // Both ends are one place only up to the resolution: a shorter step from there may lead anywhere.
  int skipped = 0;
  for (; moved.GetNumberOfPoints() > 2 && AreOne((*track.points)[last], moved[1], moved.GetDimension()); ++skipped)
    moved.RemovePoint(1);
  track.points->AddSet(moved, 1);
  track.pointsToKeep.push_back(last);
  for (const int kept : other.pointsToKeep)
    if (kept > skipped) track.pointsToKeep.push_back(kept - skipped + last);
  track.endDiagnostic = other.endDiagnostic, track.endCode = other.endCode;
  if (other.init >= 0) track.init = std::max(other.init - skipped, 0) + last;
  return true;
}

// Up to the resolution in each unknown.
bool VekTrackJoint::AreOne(const double* x, const double* y, int unknowns) const {
  double speeds[kVekUnknowns];
  sides_.FindSpeeds(x, unknowns, speeds);
  for (int k = 0; k < unknowns; ++k)
    if (std::fabs(x[k] - y[k]) * speeds[k] > resolution_) return false;
  return true;
}

// Whether an end of a track, or its start, is that of another one on the other side of the curve's beginning, and the
// track continues there. `shift`: by how much the other one's parameters must move to continue, too.
bool VekTrackJoint::DoMeet(const VekBlendTrack& track, bool atEnd, const VekBlendTrack& other, bool atOtherEnd,
                           double& shift) const {
  constexpr double kSameWay = 1e-3;  // between both directions
  const auto getEnd = [](const VekBlendTrack& of, bool isLast, double* x, double* way) {
    of.points->GetPointWithVector(isLast ? of.points->GetNumberOfPoints() - 1 : 0, x, way);
  };
  double x[kVekUnknowns], way[kVekUnknowns], y[kVekUnknowns], onward[kVekUnknowns];
  getEnd(track, atEnd, x, way), getEnd(other, atOtherEnd, y, onward);
  // Tracks that have gone round may also touch elsewhere.
  if (std::fabs(std::remainder(x[column_] - begin_, turn_)) > resolution_) return false;
  shift = turn_ * std::round((x[column_] - y[column_]) / turn_);
  if (shift == 0) return false;
  y[column_] += shift;
  const double sense = atEnd == atOtherEnd ? -1 : 1;
  const int unknowns = track.points->GetDimension();
  if (!AreOne(x, y, unknowns)) return false;
  double apart = 0, length = 0, speeds[kVekUnknowns];
  sides_.FindSpeeds(x, unknowns, speeds);
  for (int k = 0; k < unknowns; ++k)
    apart += std::pow((way[k] - sense * onward[k]) * speeds[k], 2), length += std::pow(way[k] * speeds[k], 2);
  return apart <= kSameWay * kSameWay * length;
}
