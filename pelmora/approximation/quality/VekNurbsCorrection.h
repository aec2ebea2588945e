#pragma once

#include <memory>
#include <vector>

struct VekBSpline;
class VekFrFNurbsMultiForm;
class VekSoftwareConfiguration;
class VekTolerance;

// Mends defects of splines. Control points may be whole rows of a surface: points of `size` coordinates after one
// another, weighted with the weight last when there are four. All return 0 nothing done, 1 a part, 2 all.

// Takes arcs (from 0) out: their ends become one point.
int VekRemoveArcs(VekBSpline& spline, const std::vector<int>& arcs);
// Gives arcs (from 1; negative: at the start, positive: at the end) a tangent, by control points that move at most as
// far as `reach`.
int VekMendNullTangents(VekBSpline& spline, const std::vector<int>& arcs, int size, double reach);
// Replaces a curve around cusps, pairs of parameters, by pieces that lead across smoothly. Null: nothing done.
std::unique_ptr<VekFrFNurbsMultiForm> VekBridgeCusps(const VekFrFNurbsMultiForm& curve,
                                                     const std::vector<double>& cusps,
                                                     VekSoftwareConfiguration* configuration,
                                                     const VekTolerance& tolerance);
