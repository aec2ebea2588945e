#pragma once

#include <array>
#include <vector>

#include "VekReflectPlane.h"

// Follows the lines through all places, each line once, as far as it is smooth. `besides`: places on borders that a
// line misses by a little.
std::vector<VekReflectTrack> VekMarchReflectLines(const VekReflectPlane& plane,
                                                  const std::vector<std::array<double, 2>>& places,
                                                  const std::vector<std::array<double, 2>>& besides = {});

// Follows the lines through all places as far as they go, also behind creases, where no place needs to be known.
std::vector<VekReflectTrack> VekMarchWholeReflectLines(const VekReflectPlane& plane,
                                                       std::vector<std::array<double, 2>> places);

// Whether a track comes from inside and ends on a whole border that is a line, too.
bool VekComesToBorderLine(const VekReflectPlane& plane, const VekMathSetOfPointsNDWithVectors& track, bool atEnd);

// Whether a line passes a place on a border, or misses it by no more than the resolution. `inwards`: a step of an
// unknown that leads inside, of so many resolutions if there is room.
constexpr double kBesideReflectLine = 10;
bool VekIsBesideReflectLine(const VekReflectPlane& plane, const double* x, int unknown, double inwards);

// The same track, run through the other way.
VekReflectTrack VekReverseTrack(const VekMathSetOfPointsNDWithVectors& track);
