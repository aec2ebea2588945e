#pragma once

#include "VekNurbsBiparData.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPNurbs.h"
#include "VekTemporary.h"

class VekCrvLimits;
class VekMathAxis;

// Where the arcs of an imported shape join, and at its poles, rounded control points leave kinks. Returns a copy
// without them, with the same parameters, for questions that depend on the tangent or the normal: across a kink, their
// answers leap. Control points move by about the resolution at most. Null when there are no such kinks.
VekTemporary<VekNurbsSurface> VekTakeKinksOut(VekGeoFactory* factory, const VekSurface& surface);
// A curve of a parameter plane, in its container. A closed one has a joint where it closes, too.
VekTemporary<VekPNurbs> VekTakeKinksOut(const VekPCurve& curve);

// A part of a curve. `axis`: around which that turns, or null; it begins and ends there if it was meant to.
VekTemporary<VekNurbsCurve> VekTakeKinksOut(VekGeoFactory* factory, const VekCurve& curve, const VekCrvLimits& limits,
                                            const VekMathAxis* axis);

// A surface of that definition, for questions of an operator.
VekTemporary<VekNurbsSurface> VekMakeTemporary(VekGeoFactory* factory, const VekNurbsBiparData& data);
