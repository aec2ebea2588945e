#pragma once

class VekGeoFactory;
class VekPlane;
class VekSoftwareConfiguration;
class VekSurface;

// Whether the general maker leaves the intersection of a plane with another surface to VekIntersectionPlnSurCx2: for
// cones and cylinders that stand upright on the plane, and, more recently, for cylinders that lie along it without
// touching it.
bool VekIsPlnSurSpecial(const VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPlane& plane,
                        const VekSurface& other);
