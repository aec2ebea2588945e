#pragma once

#include <initializer_list>
#include <vector>

#include "VekProjectionPair.h"
#include "VekProjectionTracks.h"

// Images that stay in a place while the curve runs on, as along a normal, or run on while the curve stays, as round an
// axis that it crosses. A march does not know them from others.

// Whether a piece does no more than run over the many feet of one place of the curve. Where images turn back they are
// as fast, but do not share a place.
bool VekIsSweep(const VekProjectionPair& pair, const VekMathSetOfPointsNDWithVectors& piece);

// Beside a centre of curvature an image turns back for less than the resolution, while its feet go a long way. It is
// whole there: a march may step over both turns, or see them.
void VekJoinOverTurns(const VekProjectionPair& pair, std::vector<VekProjectionTrack>& pieces);

// Whether a place is one of the many feet of a place of the curve, as all round an axis that the curve crosses, and its
// branch runs along these: it is no image.
bool VekIsOnSweep(const VekProjectionPair& pair, const double* x);

// Returns whether the image of a piece is only a place. On a seam, or where it touches a border, a march may go a few
// steps and come back.
bool VekIsPlace(const VekProjectionPair& pair, const VekMathSetOfPointsNDWithVectors& piece);

// Returns the place of a piece whose foot is that of the whole piece, because the curve runs along the normal there.
// Returns null for other pieces. Where the curve passes a centre of curvature, the march may have left the place.
const double* VekFindStand(const VekProjectionPair& pair, const VekMathSetOfPointsNDWithVectors& piece);

// Finds arcs of the curve that run along a normal, and removes the starts on them: a march would be lost where the
// curve passes an axis or a centre.
std::vector<VekProjectionPair::Stand> VekTakeStands(const VekProjectionPair& pair,
                                                    std::initializer_list<std::vector<VekProjectionPlace>*> starts);
