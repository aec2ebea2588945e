#pragma once

#include "VekNurbsSurface.h"
#include "VekTemporary.h"

// Where the arcs of an imported surface join, rounded control points leave kinks. Returns a copy of the surface without
// them, with the same parameters, for questions that depend on the normal: across a kink, their answers leap. No point
// moves by more than the resolution. Null when there are no such kinks.
VekTemporary<VekNurbsSurface> VekTakeKinksOut(VekGeoFactory* factory, const VekSurface& surface);
