#pragma once

#include "VekNurbsBiparData.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPNurbs.h"
#include "VekTemporary.h"

// Where the arcs of an imported shape join, rounded control points leave kinks. A contact there is lost between both
// arcs, or each of them has one. These return a copy without kinks, with the same parameters, for questions that depend
// on the tangent or the normal. Control points move by about the resolution at most. Null when there are no such kinks.
VekTemporary<VekNurbsSurface> VekTakeKinksOut(VekGeoFactory* factory, const VekSurface& surface);
// In the container of the curve. A closed one has a joint where it closes, too.
VekTemporary<VekNurbsCurve> VekTakeKinksOut(const VekCurve& curve);
VekTemporary<VekPNurbs> VekTakeKinksOut(const VekPCurve& curve);

// A surface of that definition, for questions of an operator.
VekTemporary<VekNurbsSurface> VekMakeTemporary(VekGeoFactory* factory, const VekNurbsBiparData& data);
