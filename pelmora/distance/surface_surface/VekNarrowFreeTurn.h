#pragma once

class VekSurface;
class VekSurLimits;

// Where two basic surfaces turn about one axis, all the way round, each distance is there all along a circle. Then the
// limits of one of them are narrowed to a strip beside a meridian: every distance is there once.
void VekNarrowFreeTurn(const VekSurface* const surfaces[2], VekSurLimits limits[2]);
