#pragma once

#include "VekNumberedValues.h"
#include "VekPlacesInSpace.h"

// The places where two curves meet, numbered as they come: by where they lie, and by their values on each curve.
struct VekMeetingPlaces {
  VekPlacesInSpace inSpace;
  VekNumberedValues on[2];
};
