#pragma once

#include "PelmoraExport.h"

class VekMathBox;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;

// Whether parts of two surfaces may meet, inside a box when it is not empty. 0: they surely do not; 1: they do, or a
// short search left it open. Surfaces of all kinds are enclosed by ever smaller parts, as far as it costs little.
PELMORA_EXPORT int IsSurfaceIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* first,
                                         const VekSurLimits* onFirst, const VekSurface* second,
                                         const VekSurLimits* onSecond, const VekMathBox& box, double tolerance);
// The same with a box around each surface part; an empty one is not used.
PELMORA_EXPORT int IsCanonicalIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* first,
                                           const VekSurLimits* onFirst, const VekMathBox& aroundFirst,
                                           const VekSurface* second, const VekSurLimits* onSecond,
                                           const VekMathBox& aroundSecond, const VekMathBox& box, double tolerance);

// The same for callers that know more of the surfaces. 0 is sure for all kinds: an offset that folds may meet its basic
// surface. Basic surfaces are those that VekSurface::GetBasicSurface returns.
PELMORA_EXPORT int IsFilletSurfaceIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* first,
                                               const VekSurface* firstBasic, const VekSurLimits* onFirst,
                                               const VekSurface* second, const VekSurface* secondBasic,
                                               const VekSurLimits* onSecond, double tolerance);
PELMORA_EXPORT int IsFilletTorusIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* fillet,
                                             const VekSurLimits* onFillet, const VekSurface* other,
                                             const VekSurLimits* onOther, double tolerance);
PELMORA_EXPORT int IsOffsetIdenticalIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* first,
                                                 const VekSurface* firstBasic, const VekSurLimits* onFirst,
                                                 const VekSurface* second, const VekSurface* secondBasic,
                                                 const VekSurLimits* onSecond, double tolerance);
PELMORA_EXPORT int IsOffsetOffsetIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* first,
                                              const VekSurface* firstBasic, const VekSurLimits* onFirst,
                                              const VekSurface* second, const VekSurface* secondBasic,
                                              const VekSurLimits* onSecond, double tolerance);
PELMORA_EXPORT int IsTabCylinderIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* first,
                                             const VekSurLimits* onFirst, const VekMathBox& aroundFirst,
                                             const VekSurface* second, const VekSurLimits* onSecond,
                                             const VekMathBox& aroundSecond, const VekMathBox& box);
// Whether the equation of a surface in space may vanish on a part of another one: a quick test of the boxes of its
// patches, inside `box` or else `aroundOther`, whichever is not empty. 1 also for a surface without such an equation.
PELMORA_EXPORT int IsImplicitIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* surface,
                                          const VekSurface* other, const VekSurLimits* onOther,
                                          const VekMathBox& aroundOther, const VekMathBox& box, double tolerance);
