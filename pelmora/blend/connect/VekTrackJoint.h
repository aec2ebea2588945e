#pragma once

#include "VekBlendTrack.h"

class VekBlendSides;

// Joins tracks where a closed curve begins that holds the blend, or is its spine: that is no end. Borrows the sides.
class VekTrackJoint {
 public:
  VekTrackJoint(const VekBlendSides& sides, int side, double resolution);
  // Appends the other track when it goes on there: the parameter on the curve runs on beyond its end, for which the
  // other one's points move along. Either track may be turned round. False: they do not meet.
  bool Join(VekBlendTrack& track, VekBlendTrack& other) const;

 private:
  bool AreOne(const double* x, const double* y, int unknowns) const;
  bool DoMeet(const VekBlendTrack& track, bool atEnd, const VekBlendTrack& other, bool atOtherEnd, double& shift) const;

  const VekBlendSides& sides_;
  const int column_;  // the parameter on the curve, among the unknowns
  double begin_, turn_;
  const double resolution_;
};
