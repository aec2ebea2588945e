#pragma once

#include <memory>
#include <vector>

#include "VekCrvLimits.h"
#include "VekReflectPlane.h"
#include "pelmora/characteristic/VekReflectCurve.h"

class VekPCurve;

// Joins tracks that continue each other without a corner, and puts those with a corner one after the other. With
// `keepIsoLines` those along an iso line stay alone.
void VekJoinReflectTracks(const VekReflectPlane& plane, std::vector<VekReflectTrack>& tracks, bool keepIsoLines);

// The pieces along which the light stays on one side.
std::vector<VekReflectTrack> VekCutAtLight(const VekReflectPlane& plane, const VekReflectTrack& track);

// A part of a curve that bounds the face on the surface. Borrowed.
struct VekReflectBoundary {
  const VekPCurve* curve;
  VekCrvLimits limits;
};

// One result.
class VekReflectLine {
 public:
  // One known to be straight in the parameter plane needs no search for the places between those of its track.
  VekReflectLine(std::shared_ptr<const VekReflectPlane> plane, VekReflectTrack track, bool isStraight);

  const VekMathSetOfPointsNDWithVectors& GetTrack() const { return *track_; }
  VekPCurve* CreatePCurve();  // a new one at each call; null when none could be made
  VekReflectCurveSign GetSign() const { return sign_; }
  int GetOrientation() const { return orientation_; }
  bool IsAlong(const std::vector<VekReflectBoundary>& boundary) const;
  bool IsMeeting(const VekReflectLine& other) const;    // at an end of both
  bool GoesOnFrom(const VekReflectLine& former) const;  // with a corner, where the surface has a crease

 private:
  bool IsStraight() const;
  bool Interpolate();
  void FollowRidge();
  void FollowChords();

  const std::shared_ptr<const VekReflectPlane> plane_;
  const VekReflectTrack track_;
  VekReflectCurveSign sign_ = VekReflectCurveSignNone;
  int orientation_ = 0;
  bool isStraight_;
  VekMathSetOfPointsND params_{1}, points_{2}, first_{2}, second_{2};  // once they are needed
};
