/*
 * Hands construction on to VekEdgeCurve and ties the type number to its reader through a
 * file-level object built during static initialisation.
 */
#include "VekSimCurve.h"

#include "VekEdgeCurveReading.h"
#include "VekGeometryKind.h"

VekSimCurve::VekSimCurve(VekGeoFactory* holder, std::vector<std::unique_ptr<VekMapX>> maps, double gap)
    : VekEdgeCurve(holder, std::move(maps), gap) {}
VekSimCurve::VekSimCurve(VekGeoFactory* holder, VekCurve* only) : VekEdgeCurve(holder, only) {}

VekGeometry* VekSimCurve::Read(VekGeometryReader& in) { return ReadEdgeCurve<VekSimCurve>(in); }
static const VekGeometryKind kind(VekSimCurve::kType, "VekSimCurve", &VekSimCurve::Read);
