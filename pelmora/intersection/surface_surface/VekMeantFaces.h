#pragma once

#include <optional>

#include "VekSharedFaces.h"

// What two parts of one cylinder, cone, ball or ring share, at least one of which was imported: rounding has moved both
// a little apart, so that their places tell no common shape. The exact parts tell which areas and lines there are.
// Their borders are those of the given surfaces.
//
// Nothing for other surfaces, for parts that have no place in common, and where the given surfaces lie farther from
// each other than rounding could have moved them.
std::optional<VekSharedFaces> VekFindMeantFaces(const VekSurSurPair& pair);
