#pragma once

class VekGeoFactory;
class VekSoftwareConfiguration;
class VekSurface;

// The place of a part of a surface that is farthest from another surface, its foot there, and the box of all feet. Each
// patch is looked at, however small it is.
struct VekFarthestOnSurface {
  VekFarthestOnSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
                       const double low[2], const double high[2], const VekSurface* other);
  double distance = 0, at[2] = {0, 0}, foot[2] = {0, 0}, lowFoot[2], highFoot[2];
};
