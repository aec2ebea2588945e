#pragma once

#include <algorithm>

#include "VekMathVector.h"

// For a place and the end of a chord, both relative to the chord's start: finds the point of the chord nearest to the
// place, as a ratio from 0 to 1, and its distance from the place.
inline double VekNearestShare(const VekMathVector& place, const VekMathVector& chord) {
  const double square = chord.SquareNorm();
  return square > 0 ? std::clamp(place * chord / square, 0., 1.) : 0;
}
inline double VekDistanceToChord(const VekMathVector& place, const VekMathVector& chord) {
  return (place - chord * VekNearestShare(place, chord)).Norm();
}
