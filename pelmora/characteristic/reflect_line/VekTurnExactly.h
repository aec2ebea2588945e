#pragma once

#include "VekNurbsSurface.h"
#include "VekReflectPlane.h"
#include "VekTemporary.h"

// Where light falls across the axis of a turned surface, or along it, the lines run along its circles and sections, and
// cross each other. Rounded control points lead them aside there. Returns a copy of such an import, with the same
// parameters, that is turned exactly. Control points move by about the resolution at most. Null for all others.
VekTemporary<VekNurbsSurface> VekTurnExactly(const VekReflectPlane& plane);
