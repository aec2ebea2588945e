#pragma once

#include <algorithm>

#include "VekMathVector.h"

// A place and the end of a chord, both as seen from the chord's start: the part of the chord, from 0 to 1, that comes
// nearest to the place, and how far this lies from there.
inline double VekNearestShare(const VekMathVector& place, const VekMathVector& chord) {
  const double square = chord.SquareNorm();
  return square > 0 ? std::clamp(place * chord / square, 0., 1.) : 0;
}
inline double VekDistanceToChord(const VekMathVector& place, const VekMathVector& chord) {
  return (place - chord * VekNearestShare(place, chord)).Norm();
}
