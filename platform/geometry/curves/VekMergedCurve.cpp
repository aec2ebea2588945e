/*
 * Builds merged curves from mappings or from one curve, leaving the work to VekEdgeCurve, and ties
 * their type number and name to their reader.
 */
#include "VekMergedCurve.h"

#include "VekEdgeCurveReading.h"
#include "VekGeometryKind.h"

VekMergedCurve::VekMergedCurve(VekGeoFactory* holder, std::vector<std::unique_ptr<VekMapX>> maps, double gap)
    : VekEdgeCurve(holder, std::move(maps), gap) {}
VekMergedCurve::VekMergedCurve(VekGeoFactory* holder, VekCurve* only) : VekEdgeCurve(holder, only) {}

VekGeometry* VekMergedCurve::Read(VekGeometryReader& in) { return ReadEdgeCurve<VekMergedCurve>(in); }
static const VekGeometryKind kind(VekMergedCurve::kType, "VekMergedCurve", &VekMergedCurve::Read);
