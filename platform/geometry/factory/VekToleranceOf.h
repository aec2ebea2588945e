#pragma once

#include "VekGeoFactory.h"
#include "VekTolerance.h"

// Returns the tolerance of a container, or the default one without a container.
inline const VekTolerance& VekToleranceOf(const VekGeoFactory* factory) {
  return factory ? factory->GetToleranceObject() : VekGetDefaultTolerance();
}
