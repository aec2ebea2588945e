#pragma once

#include "VekGeoFactory.h"
#include "VekMathPoint.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoOpDebug.h"

// The common parts of the drawings of the debug facility.

// Vectors that have no length of their own are drawn this many resolutions long.
constexpr double kVekDrawnResolutions = 100;

// A derivative shorter than this has no direction to draw. It is a length per parameter length, so it has no scale.
inline double VekLeastDrawnSpeed(const VekGeoFactory* factory) { return factory->GetToleranceObject().AngleEpsilon(); }

inline const int* VekColourOr(const int* colour, const int* otherwise) { return colour ? colour : otherwise; }

// Shows what a factory made, which may be null, and returns it.
template <class T>
T* VekShown(T* object, const int* colour, const int* otherwise) {
  if (object) VekGeoOpDebug::ShowAndExplicit(object, VekColourOr(colour, otherwise));
  return object;
}
