#pragma once

#include <optional>

#include "VekScaledInput.h"

class VekMultiSurface;

// Reads two recorded grids and brings them to the scale of the replay, which deletes them at its end. Nothing, after a
// null fault, when they can't be used.
std::optional<VekScaledInput> VekReadMultiSurfaces(VekOzmStream& stream, const char* operatorName,
                                                   VekMultiSurface* grids[2]);
