#pragma once

#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekTemporary.h"

// Where the arcs of an imported surface join, rounded control points leave kinks. Returns a copy of the surface without
// them, with the same parameters, for questions that depend on the normal: across a kink, their answers leap. Control
// points move by about the resolution at most. Null when there are no such kinks.
VekTemporary<VekNurbsSurface> VekTakeKinksOut(VekGeoFactory* factory, const VekSurface& surface);

// A surface of that definition, for questions of an operator.
VekTemporary<VekNurbsSurface> VekMakeTemporary(VekGeoFactory* factory, const VekNurbsBiparData& data);
