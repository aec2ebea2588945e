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

// Finds out how two surfaces meet along an edge curve that has a p-curve on each.
//
// When the surfaces cross, the signs are opposite: Positive on the first surface if the first p-curve runs along the
// product of both normals. When they touch, both signs say whether the normals agree, and `crossings` on which side of
// each surface the other one lies. Faces that join smoothly on a border touch up to a sine of 0.01 between their
// normals; above 0.001, nothing tells on which side. The result is Unknown when neither is true along the whole edge,
// when surfaces that touch along an interior edge also cross there, and for a closed edge on a border. `isInterior`: 1
// when the edge lies on no border of either limits, else 0; it is computed unless the caller passes 0 or 1.
PELMORA_EXPORT void GetCrossingAndSignature(VekSoftwareConfiguration* configuration, VekEdgeCurve* edge,
                                            VekPCurve* const pCurves[2], const VekCrvLimits* onCurves,
                                            VekSurface* const surfaces[2], const VekSurLimits* onSurfaces,
                                            VekIntersectionSign signs[2], VekIntersectionCrossing crossings[2],
                                            int* isInterior);

// The same at one place, given by its parameters on both surfaces, and along a tangent (du1, dv1, du2, dv2). Returns
// the cosine between the tangent and the product of the normals, first x second: 1 or -1 for a tangent of the
// intersection. Returns 0 without normals, or when the surfaces touch (by `angularTol`). `squareSine`: that of the
// angle between the normals, -1 without them. `normalsSign`: 1 when they agree, -1 when opposed, else 0.
PELMORA_EXPORT double EvalLocalSignature(VekSoftwareConfiguration* configuration, VekSurface* const surfaces[2],
                                         const VekSurParam params[2], const double tangent[4], double angularTol,
                                         const VekTolerance& tolerance, double& squareSine, int& normalsSign);
// Computes the curvatures of both surfaces across the tangent, positive towards their normals; 0 without a normal.
PELMORA_EXPORT int EvalNormalCurvatures(VekSoftwareConfiguration* configuration, VekSurface* const surfaces[2],
                                        const VekSurParam params[2], const double tangent[4],
                                        const VekTolerance& tolerance, double curvatures[2]);
