#pragma once

#include "PelmoraExport.h"
#include "VekIntersectionSign.h"

class VekCrvLimits;
class VekEdgeCurve;
class VekPCurve;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;

// How two surfaces meet along an edge curve that has a p-curve on each.
//
// Where they cross, the signs are opposite: Positive on the first surface when the first p-curve runs along the product
// of both normals. Where they touch, both signs tell whether the normals agree, and the crossings on which side of each
// surface the other one lies. Unknown where neither holds all along. `isInterior` is 1 when the edge lies on a border
// of neither of the limits, else 0; it is computed and handed out unless the caller gives one of both. Surfaces that
// touch along an interior edge may cross there all the same: that is Unknown, too, and so is a closed edge on a border.
PELMORA_EXPORT void GetCrossingAndSignature(VekSoftwareConfiguration* configuration, VekEdgeCurve* edge,
                                            VekPCurve* const pCurves[2], const VekCrvLimits* onCurves,
                                            VekSurface* const surfaces[2], const VekSurLimits* onSurfaces,
                                            VekIntersectionSign signs[2], VekIntersectionCrossing crossings[2],
                                            int* isInterior);
