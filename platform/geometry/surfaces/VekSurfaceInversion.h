#pragma once

class VekSurface;
class VekSurLimits;
class VekSurParam;

// The last step of every inversion: puts a parameter on the seam of a closed surface, or at a pole, exactly on the low
// bound. Returns 2 there, else 1.
int VekFinishInversion(const VekSurface& surface, const VekSurLimits& limits, VekSurParam& param);
