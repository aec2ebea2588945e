#pragma once

#include "PelmoraExport.h"

class VekMathBox;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;

// Tests quickly whether parts of two surfaces can meet, inside a box unless that is empty. Returns 0 when they
// certainly do not meet, 1 when they do or when the test could not decide.
PELMORA_EXPORT int IsSurfaceIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* first,
                                         const VekSurLimits* onFirst, const VekSurface* second,
                                         const VekSurLimits* onSecond, const VekMathBox& box, double tolerance);
// The same for callers who know the boxes of both parts; empty boxes are ignored.
PELMORA_EXPORT int IsCanonicalIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* first,
                                           const VekSurLimits* onFirst, const VekMathBox& aroundFirst,
                                           const VekSurface* second, const VekSurLimits* onSecond,
                                           const VekMathBox& aroundSecond, const VekMathBox& box, double tolerance);

// The same for callers who know the kinds of the surfaces. 0: they certainly do not meet; an offset that folds can meet
// its basic surface. Basic surfaces are those of VekSurface::GetBasicSurface.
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
// Tests quickly whether the implicit equation of a surface can vanish on a part of another one. Evaluates the patches'
// boxes inside `box`, or `aroundOther` if that is empty. Also returns 1 without an equation.
PELMORA_EXPORT int IsImplicitIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* surface,
                                          const VekSurface* other, const VekSurLimits* onOther,
                                          const VekMathBox& aroundOther, const VekMathBox& box, double tolerance);
