#pragma once

#include "PelmoraExport.h"
#include "VekIntersectionSign.h"

class VekCrvLimits;
class VekEdgeCurve;
class VekPCurve;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;
class VekSurParam;
class VekTolerance;

// How two surfaces meet along an edge curve that has a p-curve on each.
//
// Where they cross, the signs are opposite: Positive on the first surface when the first p-curve runs along the product
// of both normals. Where they touch, both signs report whether the normals agree, and `crossings` on which side of each
// surface the other lies. Unknown where neither holds all along. `isInterior` is 1 when the edge lies on a border of
// neither of the limits, else 0; it is computed unless the caller gives one of both. Surfaces that touch along an
// interior edge may cross there all the same: that is Unknown, too, and so is a closed edge on a border.
PELMORA_EXPORT void GetCrossingAndSignature(VekSoftwareConfiguration* configuration, VekEdgeCurve* edge,
                                            VekPCurve* const pCurves[2], const VekCrvLimits* onCurves,
                                            VekSurface* const surfaces[2], const VekSurLimits* onSurfaces,
                                            VekIntersectionSign signs[2], VekIntersectionCrossing crossings[2],
                                            int* isInterior);

// The same at one place, given by its parameter on each surface, and along a tangent (du1, dv1, du2, dv2). Returns the
// cosine between the tangent and the product of the normals, first x second: 1 where an intersection runs along it, -1
// against it; 0 where the surfaces touch, with a sine up to `angularTol`, or one has no normal. `squareSine` receives
// the square of the sine between the normals, -1 without normals, and `normalsSign` whether they agree: 1, -1, or 0.
PELMORA_EXPORT double EvalLocalSignature(VekSoftwareConfiguration* configuration, VekSurface* const surfaces[2],
                                         const VekSurParam params[2], const double tangent[4], double angularTol,
                                         const VekTolerance& tolerance, double& squareSine, int& normalsSign);
// The curvatures of both surfaces across the tangent, each towards its own normal. Returns 0 where one has no normal.
PELMORA_EXPORT int EvalNormalCurvatures(VekSoftwareConfiguration* configuration, VekSurface* const surfaces[2],
                                        const VekSurParam params[2], const double tangent[4],
                                        const VekTolerance& tolerance, double curvatures[2]);
