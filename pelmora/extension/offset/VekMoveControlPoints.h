#pragma once

#include <optional>

#include "VekNurbsBiparData.h"

class VekNurbsSurface;

// The offset of a surface that was imported as a plane, pipe, cone, ball or ring: all control points move along the
// normals of that shape, and so does each place. Rounding has slanted the surface by a hair, most in small patches; its
// own normals would lead the borders of the offset to and fro, and away from those of its neighbours. Nothing for other
// surfaces, nor where the offset would turn inside out.
std::optional<VekNurbsBiparData> VekMoveControlPoints(const VekNurbsSurface& surface, double offset);
