#pragma once

#include "PelmoraExport.h"

class VekMathBox;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;

// Whether parts of two surfaces may meet, inside a box when it is not empty: 0 is sure, 1 means that they do or that a
// short look did not tell. Surfaces of all kinds are enclosed by ever smaller parts, as far as it costs little.
PELMORA_EXPORT int IsSurfaceIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* first,
                                         const VekSurLimits* onFirst, const VekSurface* second,
                                         const VekSurLimits* onSecond, const VekMathBox& box, double tolerance);
// The same for who knows a box of each surface part, too; an empty one is not used.
PELMORA_EXPORT int IsCanonicalIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* first,
                                           const VekSurLimits* onFirst, const VekMathBox& aroundFirst,
                                           const VekSurface* second, const VekSurLimits* onSecond,
                                           const VekMathBox& aroundSecond, const VekMathBox& box, double tolerance);
