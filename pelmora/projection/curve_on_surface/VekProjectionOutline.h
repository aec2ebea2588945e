#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "VekMarchedTracks.h"
#include "VekProjectionPair.h"
#include "VekProjectionTracks.h"

// The images of a curve that runs along the outline of the surface, as the direction of projection shows it: the edge
// of a shaft over a ball of its radius. All of the curve, or as much of it as the surface has an outline for, must stay
// close to it.
//
// A curve so close to the outline has two images, or none, as rounding wants. The outline itself is a better one.
class VekProjectionOutline {
 public:
  explicit VekProjectionOutline(const VekProjectionPair& pair) : seen_(pair) {}

  // Looks for such an image beside a place. Returns whether the place belongs to one.
  bool Find(const double* x);
  // Whether the curve meets the outline beside a place, and leaves it again.
  bool IsOnlyTouched(const double* x);
  // Moves a place to where the curve touches the outline, if it does so within a way of its parameter. False when not.
  bool MoveToTouch(double way, double* x);
  // Whether all feet in a box of parameters belong to the images found.
  bool Holds(const double* middle, const double* half) const;
  static constexpr double kPlace[3] = {0, 0, 0};  // half of a single one
  // Whether a track has the same feet as these images.
  bool Holds(const VekMathSetOfPointsNDWithVectors& track) const;

  // Projects the curve on the outline instead of the surface. Null until an image is found.
  std::shared_ptr<VekProjectionPair> pair;
  std::vector<VekProjectionTrack> tracks;  // increasing

 private:
  static constexpr double kClose = 0.05;  // resolutions from the outline
  std::shared_ptr<VekProjectionPair> MakePair() const;
  bool FindBeside(const double* x, double close, VekProjectionPlace& place);  // `close`: in resolutions
  bool StaysClose(const VekProjectionPlace& place) const;
  bool IsLong(const VekMathSetOfPointsNDWithVectors& track) const;
  bool IsClose(const VekMathSetOfPointsNDWithVectors& track) const;
  bool IsWhole(const VekMathSetOfPointsNDWithVectors& track) const;
  double MeasureBreadth(const VekMathSetOfPointsNDWithVectors& track) const;

  const VekProjectionPair& seen_;
  std::shared_ptr<VekProjectionPair> along_;
  std::optional<VekMarchedTracks> marched_;  // all outlines that were followed
  double breadth_ = HUGE_VAL;                // on either side of the outline the surface looks like a part of it
};
