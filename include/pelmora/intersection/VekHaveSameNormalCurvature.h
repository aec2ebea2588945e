#pragma once

#include "PelmoraExport.h"

class VekSoftwareConfiguration;
class VekSurface;

// Returns whether two surfaces that touch at (u1, v1, u2, v2) have the same curvature across `directions`.
PELMORA_EXPORT bool VekHaveSameNormalCurvature(VekSoftwareConfiguration* configuration, const VekSurface* first,
                                               const VekSurface* second, const double uvrs[4],
                                               const double directions[4]);
// Computes the curvature across `direction`, positive towards the normal. Returns 0 when there is none.
PELMORA_EXPORT int VekNormalCurvatureAlongDirection(VekSoftwareConfiguration* configuration, const VekSurface* surface,
                                                    const double uv[2], const double direction[2], double& curvature);
