#pragma once

#include <memory>
#include <vector>

#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekProjectionPair.h"

// Places (u, v, w) along a branch, with the tangents there.
using VekProjectionTrack = std::unique_ptr<VekMathSetOfPointsNDWithVectors>;

// Both ways from a place on a branch, as far as the branch is smooth.
std::vector<VekProjectionTrack> VekMarchProjection(const VekProjectionPair& pair, const VekProjectionPlace& start);

// The track without stretches at its ends where the curve passes the outline of the surface, as the direction shows it,
// but for a trace. Null when nothing else is left.
VekProjectionTrack VekDropLooseEnds(const VekProjectionPair& pair, const VekProjectionTrack& track);

// Adds the ends of the curve to a track that stops just before them, as it does where they have a whole line of feet.
void VekReachEnds(const VekProjectionPair& pair, VekMathSetOfPointsNDWithVectors& track);

// The place a resolution of the curve beyond an end of a track, if it lies close beside a border.
bool VekLeaveTrack(const VekProjectionPair& pair, const VekMathSetOfPointsNDWithVectors& track, bool isEnd,
                   VekProjectionPlace& next);

// A place close behind the crease at which a track ends, when its branch goes on there.
bool VekCrossCrease(const VekProjectionPair& pair, const VekMathSetOfPointsNDWithVectors& track, bool isEnd,
                    VekProjectionPlace& next);

// The same for an end inside the surface, where a march was given up.
bool VekGoOnInside(const VekProjectionPair& pair, const VekMathSetOfPointsNDWithVectors& track, bool isEnd,
                   VekProjectionPlace& next);

// Leaves out increasing tracks whose feet others have, too: an image along a seam, or a branch that was marched twice.
void VekDropRepeatedTracks(const VekProjectionPair& pair, std::vector<VekProjectionTrack>& tracks);

// The pieces of a track along which the curve's parameter does not turn back, each in its increasing sense.
std::vector<VekProjectionTrack> VekCutAtFolds(const VekProjectionPair& pair, const VekProjectionTrack& track);

// Joins increasing tracks that go on in each other without a corner.
void VekJoinTracks(const VekProjectionPair& pair, std::vector<VekProjectionTrack>& tracks);

// The pieces between the cusps of the projection, where it stands still and turns back.
std::vector<VekProjectionTrack> VekCutAtCusps(const VekProjectionPair& pair, const VekProjectionTrack& track);

// The place of an increasing track before a parameter of the curve; never its last one.
int VekFindBefore(const VekMathSetOfPointsNDWithVectors& track, double w);

// The place of a track, in increasing sense, for a parameter of the curve within its range. False when it is lost.
bool VekEvalTrack(const VekProjectionPair& pair, const VekMathSetOfPointsNDWithVectors& track, double w, double* x);

// The same by the chords alone. They leave the branch by no more than so many resolutions: arcs are exact whatever the
// chords.
constexpr double kProjectionSag = 30;
void VekEvalChord(const VekMathSetOfPointsNDWithVectors& track, double w, double* x);

// Gives the ends of a track the tangents of its branch.
void VekSetEndTangents(const VekProjectionPair& pair, VekMathSetOfPointsNDWithVectors& track);

// The part of a track, in increasing sense, between two parameters of the curve; null when nothing is left.
VekProjectionTrack VekCutTrack(const VekProjectionPair& pair, const VekProjectionTrack& track, double low, double high);

// Whether curve and surface are anywhere along a track no farther apart than a length.
bool VekComesWithin(const VekProjectionPair& pair, const VekMathSetOfPointsNDWithVectors& track, double length);

// A stretch of the curve, or one place of it, with a single foot (u, v).
struct VekProjectionStand {
  double foot[2];
  double low, high;
};

// An image, and the question that it answers: that of the whole surface, or of one side of a fold.
struct VekProjectionImage {
  const VekProjectionPair* pair;
  VekProjectionTrack track;
};

// The parts of each image, and of each stand, that are the nearest of all.
std::vector<VekProjectionImage> VekKeepClosest(const VekProjectionPair& pair,
                                               const std::vector<VekProjectionImage>& images,
                                               std::vector<VekProjectionStand>& stands);
