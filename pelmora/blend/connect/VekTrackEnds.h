#pragma once

#include "VekBlendLengths.h"
#include "VekBlendTrack.h"
#include "VekTolerance.h"

class VekConnectComputer;
class VekMathIntervalND;

// Repairs the ends of marched tracks, where the march does not define the direction of arrival. Borrows all arguments;
// `domain` is that of the march.
class VekTrackEnds {
 public:
  VekTrackEnds(const VekConnectComputer& blend, VekConnectEquation& equation, const VekMathIntervalND& domain,
               const VekTolerance& tolerance);

  // Where a contact reaches a border while the supports touch there, the march ends a good way before that place: all
  // the rest meets the conditions as well as the march needs. Moves such an end to where they are met exactly.
  void SettleOnBorder(VekBlendTrack& track) const;
  // Removes points that repeat the end, which a march leaves where both contacts come to rest.
  void RemoveRepeats(VekBlendTrack& track) const;
  // Where the supports touch, a blend has no width. One such point stays at each end. Where the supports approach each
  // other slowly it is the first one within the resolution, as sections are hardly defined beyond. Where the blend runs
  // into a point, or the supports cross at an angle, the end stays as it is.
  void RemoveWithoutWidth(VekBlendTrack& track) const;
  // At a singular end the equation's own tangent is noise: the track arrives there as it has left the point before,
  // seen from the middle between both.
  void Straighten(VekBlendTrack& track) const;
  // Where a march could not go on, as at a fold of a support, nothing but rounding reports how it arrived: such an end
  // stands a resolution before that place.
  void LeaveLost(VekBlendTrack& track) const;

 private:
  bool SettleOnBorder(int unknown, double* x) const;
  double MeasureWidth(const double* x) const;
  bool HasNoWidth(const double* x) const { return MeasureWidth(x) < tolerance_.Resolution(); }
  bool IsPointed(const double* end, const double* place) const;
  bool DoSupportsCross(const double* x) const;
  void MoveToWhereWidthEnds(VekMathSetOfPointsNDWithVectors& track, int open, int closed, bool isStretch) const;
  void LeaveLost(VekBlendTrack& track, bool atEnd) const;

  const VekConnectComputer& blend_;
  VekConnectEquation& equation_;
  const VekMathIntervalND& domain_;
  const VekTolerance& tolerance_;
  const int dimension_;  // number of unknowns
  const VekBlendLengths lengths_;
};
