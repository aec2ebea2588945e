#pragma once

#include "PelmoraExport.h"

class VekSoftwareConfiguration;
class VekSurface;

// Whether two surfaces that touch at (u1, v1, u2, v2) bend alike across a direction, given in both parameter planes.
PELMORA_EXPORT bool VekHaveSameNormalCurvature(VekSoftwareConfiguration* configuration, const VekSurface* first,
                                               const VekSurface* second, const double uvrs[4],
                                               const double directions[4]);
// The curvature across `direction`, positive towards the normal. Returns 0 where there is none.
PELMORA_EXPORT int VekNormalCurvatureAlongDirection(VekSoftwareConfiguration* configuration, const VekSurface* surface,
                                                    const double uv[2], const double direction[2], double& curvature);
