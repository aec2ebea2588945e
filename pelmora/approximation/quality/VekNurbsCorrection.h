#pragma once

#include <functional>
#include <memory>
#include <vector>

struct VekBSpline;
class VekFrFNurbsMultiForm;
class VekMathPoint;
class VekMathVector;
class VekSoftwareConfiguration;
class VekTolerance;

// Mends defects of splines. Control points may be whole rows of a surface: points of `size` coordinates after one
// another, weighted with the weight last when there are four. All return 0 nothing done, 1 a part, 2 all.

// The length in space of a short way from a point: control points may lie in the parameter plane of a surface.
using VekMeasureWay = std::function<double(const VekMathPoint& from, const VekMathVector& way)>;

// Takes arcs (from 0) out: their ends become one point.
int VekRemoveArcs(VekBSpline& spline, const std::vector<int>& arcs, int size);
// Gives arcs (from 1; negative: at the start, positive: at the end) a tangent as long as `reach`, or shorter where the
// next control point is near.
int VekMendNullTangents(VekBSpline& spline, const std::vector<int>& arcs, int size, double reach,
                        const VekMeasureWay& measure);
// Replaces a curve around cusps, pairs of parameters, by pieces that lead across smoothly. Null: nothing done.
std::unique_ptr<VekFrFNurbsMultiForm> VekBridgeCusps(const VekFrFNurbsMultiForm& curve,
                                                     const std::vector<double>& cusps, const VekMeasureWay& measure,
                                                     VekSoftwareConfiguration* configuration,
                                                     const VekTolerance& tolerance);
