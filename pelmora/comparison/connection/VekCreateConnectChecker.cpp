/*
 * Creates the checkers for joints between two curves, two faces, or a curve and a face. Each
 * overload first passes the factory and the objects it needs to VekReportMissing, and returns null
 * if that reports something; otherwise it hands its arguments to the matching constructor. The
 * configuration, limits and numbers are not part of that test. The new object belongs to the
 * caller, as in the replay loader, which puts it in a unique_ptr.
 */
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "pelmora/comparison/VekConnectCheckerInterfaceOfCurveSurface.h"
#include "pelmora/comparison/VekConnectCheckerInterfaceOfCurves.h"
#include "pelmora/comparison/VekConnectCheckerInterfaceOfSurfaces.h"
#include "pelmora/factories/ComparisonFactories.h"

// Joins two curves given with limits and a parameter on each. The overloads have 10, 12, 17, 14,
// 11 and 8 parameters in the order of this file, so a full argument list already tells them apart.
VekConnectCheckerInterfaceOfCurves* VekCreateConnectChecker(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration,
                                                            const VekCurve* curve1, const VekCrvLimits& limits1, int o1,
                                                            const VekCurve* curve2, const VekCrvLimits& limits2, int o2,
                                                            const VekCrvParam& param1, const VekCrvParam& param2) {
  if (VekReportMissing(factory, curve1, curve2)) return nullptr;
  return new VekConnectCheckerInterfaceOfCurves(factory, configuration, curve1, limits1, o1, curve2, limits2, o2,
                                                param1, param2);
}

// The variant for edge curves: points on the edges take the place of the limits and parameters,
// and all six points must be present because they are part of the test.
VekConnectCheckerInterfaceOfCurves* VekCreateConnectChecker(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge1,
    const VekPointOnEdgeCurve* start1, const VekPointOnEdgeCurve* end1, int o1, const VekEdgeCurve* edge2,
    const VekPointOnEdgeCurve* start2, const VekPointOnEdgeCurve* end2, int o2, const VekPointOnEdgeCurve* at1,
    const VekPointOnEdgeCurve* at2) {
  if (VekReportMissing(factory, edge1, start1, end1, edge2, start2, end2, at1, at2)) return nullptr;
  return new VekConnectCheckerInterfaceOfCurves(factory, configuration, edge1, start1, end1, o1, edge2, start2, end2,
                                                o2, at1, at2);
}

// The replay loader uses this overload, so a change to its parameters must be matched there. The
// boxes are optional: they are left out of the test and the loader passes null for both, while the
// constructor receives them as they come.
VekConnectCheckerInterfaceOfSurfaces* VekCreateConnectChecker(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge,
    const VekSurface* surface1, const VekSurface* surface2, const VekSurLimits& limits1, const VekSurLimits& limits2,
    const VekMathBox* box1, const VekMathBox* box2, const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
    const VekPCurve* pcurve1, const VekPCurve* pcurve2, int o1, int o2, int extra1, int extra2) {
  if (VekReportMissing(factory, edge, surface1, surface2, start, end, pcurve1, pcurve2)) return nullptr;
  return new VekConnectCheckerInterfaceOfSurfaces(factory, configuration, edge, surface1, surface2, limits1, limits2,
                                                  box1, box2, start, end, pcurve1, pcurve2, o1, o2, extra1, extra2);
}

// Takes an edge type in place of the boxes and the two extra numbers. The loader does not come
// through here; it sets the recorded edge type afterwards with SetEdgeType.
VekConnectCheckerInterfaceOfSurfaces* VekCreateConnectChecker(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge,
    const VekSurface* surface1, const VekSurface* surface2, const VekSurLimits& limits1, const VekSurLimits& limits2,
    const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, const VekPCurve* pcurve1,
    const VekPCurve* pcurve2, int o1, int o2, unsigned char edgeType) {
  if (VekReportMissing(factory, edge, surface1, surface2, start, end, pcurve1, pcurve2)) return nullptr;
  return new VekConnectCheckerInterfaceOfSurfaces(factory, configuration, edge, surface1, surface2, limits1, limits2,
                                                  start, end, pcurve1, pcurve2, o1, o2, edgeType);
}

// The shortest form for two faces, with neither limits nor boxes, so the constructor chosen here
// has to do without them. The two pcurves are still required.
VekConnectCheckerInterfaceOfSurfaces* VekCreateConnectChecker(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge,
    const VekSurface* surface1, const VekSurface* surface2, const VekPointOnEdgeCurve* start,
    const VekPointOnEdgeCurve* end, const VekPCurve* pcurve1, const VekPCurve* pcurve2, int o1, int o2) {
  if (VekReportMissing(factory, edge, surface1, surface2, start, end, pcurve1, pcurve2)) return nullptr;
  return new VekConnectCheckerInterfaceOfSurfaces(factory, configuration, edge, surface1, surface2, start, end, pcurve1,
                                                  pcurve2, o1, o2);
}

// The curve is given by an edge with a start, an end and the point of the joint, and the face by a
// surface with its limits. No orientation numbers are taken here, unlike in the other overloads.
VekConnectCheckerInterfaceOfCurveSurface* VekCreateConnectChecker(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge,
    const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, const VekPointOnEdgeCurve* at,
    const VekSurface* surface, const VekSurLimits& limits) {
  if (VekReportMissing(factory, edge, start, end, at, surface)) return nullptr;
  return new VekConnectCheckerInterfaceOfCurveSurface(factory, configuration, edge, start, end, at, surface, limits);
}
