/*
 * Code that holds geometry of unknown origin gets its operators here without naming a modeler. The
 * declarations form two layers. For corners, distances, tangency, intersections and projections, a
 * VekDynCreate function looks at where its input is stored and turns either to a function ending
 * in VORNE or to a library loaded on demand; both paths end in the same operator class. The VORNE
 * functions can also be called directly when the geometry is known to belong to this library. Test
 * the pointer from the upper layer before use, since an unrecognised container yields null.
 */
#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekDistanceType.h"

// Declared by name because the signatures use pointers and references; include the full class
// before using or deleting a result.
class VekCornerPCrvPCrv;
class VekCrvLimits;
class VekCurve;
class VekDistanceCrvSur;
class VekDistanceMinCrvCrv;
class VekDistanceMinPtCrv;
class VekDistanceMinPtSur;
class VekDistanceSurSur;
class VekDynMassProperties1D;
class VekExtractSameTangent;
class VekGeoFactory;
class VekIntersectionCrvCrv;
class VekIntersectionCrvSur;
class VekIntersectionSurSur;
class VekMathDirection;
class VekPCurve;
class VekPoint;
class VekPointOnSurface;
class VekProjectionCrvSur;
class VekProjectionPtCrv;
class VekProjectionPtSur;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurface;

// These functions create operators for callers who do not know which modeler their geometry belongs to.
//
// The container of the geometry decides which operator is made. For one of this library, that is the function of the
// same name below; for one of an older modeler, "Create...Quindel" of the library "VekTopDynamicOpe", which is loaded
// when needed. An unknown container is reported on the error output and gives null.

PELMORA_EXPORT VekCornerPCrvPCrv* VekDynCreateCornerPCrvPCrv(VekGeoFactory* factory, const VekPCurve* first,
                                                             const VekPCurve* second, const VekPointOnSurface* point,
                                                             const double& radius, VekSkillValue skill);
// Five overloads share this name, and the static types of the two geometries choose one. Each
// leads to the VORNE function with the same return type, here CreateDistanceCrvSurVORNE. That
// function also asks for a VekDistanceType, which this form does not offer: for geometry of this
// library, call it directly when the choice matters.
PELMORA_EXPORT VekDistanceCrvSur* VekDynCreateDistanceMin(VekGeoFactory* factory, const VekCurve* curve,
                                                          const VekSurface* surface, VekSkillValue skill);
// Mixed pairs have a fixed order, curve before surface and point before either. With two curves
// the compiler accepts both orders.
PELMORA_EXPORT VekDistanceMinCrvCrv* VekDynCreateDistanceMin(VekGeoFactory* factory, const VekCurve* first,
                                                             const VekCurve* second, VekSkillValue skill);
PELMORA_EXPORT VekDistanceMinPtCrv* VekDynCreateDistanceMin(VekGeoFactory* factory, const VekPoint* point,
                                                            const VekCurve* curve, VekSkillValue skill);
// Of the five overloads, this one alone has a `flag`. It stands before `skill`, as it does in the
// two VORNE functions for a point and a surface.
PELMORA_EXPORT VekDistanceMinPtSur* VekDynCreateDistanceMin(VekGeoFactory* factory, const VekPoint* point,
                                                            const VekSurface* surface, unsigned char flag,
                                                            VekSkillValue skill);
// As with a curve and a surface, the VekDistanceType can be set just in the VORNE functions.
PELMORA_EXPORT VekDistanceSurSur* VekDynCreateDistanceMin(VekGeoFactory* factory, const VekSurface* first,
                                                          const VekSurface* second, VekSkillValue skill);
// The configuration is last here, after `skill`; in the VekCreate functions at the end it follows
// the factory. The direction is a reference, so it cannot be left out.
PELMORA_EXPORT VekExtractSameTangent* VekDynCreateExtractSameTangent(VekGeoFactory* factory, const VekCurve* curve,
                                                                     const VekMathDirection& direction,
                                                                     VekSkillValue skill,
                                                                     VekSoftwareConfiguration* configuration);
// Three overloads, for two curves, for a curve and a surface, and for two surfaces, each return a
// class of their own. Changing the static type of an argument can therefore change the class of
// the result.
PELMORA_EXPORT VekIntersectionCrvCrv* VekDynCreateIntersection(VekGeoFactory* factory, const VekCurve* first,
                                                               const VekCurve* second, VekSkillValue skill);
PELMORA_EXPORT VekIntersectionCrvSur* VekDynCreateIntersection(VekGeoFactory* factory, const VekCurve* curve,
                                                               const VekSurface* surface, VekSkillValue skill);
PELMORA_EXPORT VekIntersectionSurSur* VekDynCreateIntersection(VekGeoFactory* factory, const VekSurface* first,
                                                               const VekSurface* second, VekSkillValue skill);
// Limits and direction are pointers, so the compiler accepts null for them. Each set of limits
// stands right after its own geometry; their types differ, so swapping them does not compile.
PELMORA_EXPORT VekProjectionCrvSur* VekDynCreateProjection(VekGeoFactory* factory, const VekCurve* curve,
                                                           const VekCrvLimits* curveLimits, const VekSurface* surface,
                                                           const VekSurLimits* surfaceLimits,
                                                           const VekMathDirection* direction, VekSkillValue skill);
// No limits can be passed for a point. A caller that uses just part of the curve has to check the
// result against that part.
PELMORA_EXPORT VekProjectionPtCrv* VekDynCreateProjection(VekGeoFactory* factory, const VekPoint* point,
                                                          const VekCurve* curve, const VekMathDirection* direction,
                                                          VekSkillValue skill);
PELMORA_EXPORT VekProjectionPtSur* VekDynCreateProjection(VekGeoFactory* factory, const VekPoint* point,
                                                          const VekSurface* surface, const VekMathDirection* direction,
                                                          VekSkillValue skill);
// A null curve is reported (VekOzmnull), and the function returns null.
PELMORA_EXPORT VekDynMassProperties1D* VekDynCreateMassProperties1D(const VekCurve* curve,
                                                                    VekSoftwareConfiguration* configuration = nullptr);

// These create this library's own operators for the functions above.
PELMORA_EXPORT VekCornerPCrvPCrv* CreateCornerPCrvPCrvVORNE(VekGeoFactory* factory, const VekPCurve* first,
                                                            const VekPCurve* second,
                                                            const VekPointOnSurface* indication, const double& radius,
                                                            VekSkillValue skill);
// Calling this directly skips the choice by container, so the geometry must belong to this
// library. In return the caller can set the VekDistanceType.
PELMORA_EXPORT VekDistanceCrvSur* CreateDistanceCrvSurVORNE(VekGeoFactory* factory, const VekCurve* curve,
                                                            const VekSurface* surface, VekDistanceType type,
                                                            VekSkillValue skill);
PELMORA_EXPORT VekDistanceMinCrvCrv* CreateDistanceMinCrvCrvVORNE(VekGeoFactory* factory, const VekCurve* curve1,
                                                                  const VekCurve* curve2, VekSkillValue skill);
PELMORA_EXPORT VekDistanceMinPtCrv* CreateDistanceMinPtCrvVORNE(VekGeoFactory* factory, const VekPoint* point,
                                                                const VekCurve* curve, VekSkillValue skill);
PELMORA_EXPORT VekDistanceMinPtSur* CreateDistanceMinPtSurVORNE(VekGeoFactory* factory, const VekPoint* point,
                                                                const VekSurface* surface, unsigned char flag,
                                                                VekSkillValue skill);
// Both surfaces have the same type, so the compiler accepts either order; remember which came
// first when results are read for each surface.
PELMORA_EXPORT VekDistanceSurSur* CreateDistanceSurSurVORNE(VekGeoFactory* factory, const VekSurface* first,
                                                            const VekSurface* second, VekDistanceType type,
                                                            VekSkillValue skill);
// The parameters equal those of VekDynCreateExtractSameTangent, so a caller can switch between the
// two by changing the name alone.
PELMORA_EXPORT VekExtractSameTangent* CreateExtractSameTangentVORNE(VekGeoFactory* factory, const VekCurve* curve,
                                                                    const VekMathDirection& direction,
                                                                    VekSkillValue skill,
                                                                    VekSoftwareConfiguration* configuration);
// No configuration can be passed here. VekCreateIntersection in IntersectionFactories.h takes the
// same two curves together with one and returns the same class.
PELMORA_EXPORT VekIntersectionCrvCrv* CreateIntersectionCrvCrvVORNE(VekGeoFactory* factory, const VekCurve* curve1,
                                                                    const VekCurve* curve2, VekSkillValue skill);
PELMORA_EXPORT VekIntersectionCrvSur* CreateIntersectionCrvSurVORNE(VekGeoFactory* factory, const VekCurve* curve,
                                                                    const VekSurface* surface, VekSkillValue skill);
PELMORA_EXPORT VekIntersectionSurSur* CreateIntersectionSurSurVORNE(VekGeoFactory* factory, const VekSurface* first,
                                                                    const VekSurface* second, VekSkillValue skill);
// The arguments keep the order of the VekDynCreateProjection for a curve: each geometry with its
// limits, then the direction.
PELMORA_EXPORT VekProjectionCrvSur* CreateProjectionCrvSurVORNE(VekGeoFactory* factory, const VekCurve* curve,
                                                                const VekCrvLimits* onCurve, const VekSurface* surface,
                                                                const VekSurLimits* onSurface,
                                                                const VekMathDirection* direction, VekSkillValue skill);
PELMORA_EXPORT VekProjectionPtCrv* CreateProjectionPtCrvVORNE(VekGeoFactory* factory, const VekPoint* point,
                                                              const VekCurve* curve, const VekMathDirection* direction,
                                                              VekSkillValue skill);
// As for a point and a curve, there is no parameter for limits.
PELMORA_EXPORT VekProjectionPtSur* CreateProjectionPtSurVORNE(VekGeoFactory* factory, const VekPoint* point,
                                                              const VekSurface* surface,
                                                              const VekMathDirection* direction, VekSkillValue skill);

// These are the same with a configuration.
PELMORA_EXPORT VekDistanceCrvSur* VekCreateDistanceCrvSurVORNE(VekGeoFactory* factory,
                                                               VekSoftwareConfiguration* configuration,
                                                               const VekCurve* curve, const VekSurface* surface,
                                                               VekDistanceType type, VekSkillValue skill);
// The configuration goes in second and the rest keeps its order, so an existing call gains one
// argument after the factory. Of the VORNE functions above, just the five for distances have such
// a twin.
PELMORA_EXPORT VekDistanceMinCrvCrv* VekCreateDistanceMinCrvCrvVORNE(VekGeoFactory* factory,
                                                                     VekSoftwareConfiguration* configuration,
                                                                     const VekCurve* curve1, const VekCurve* curve2,
                                                                     VekSkillValue skill);
// Distance type and configuration can both be chosen here, which no VekDynCreateDistanceMin form
// allows.
PELMORA_EXPORT VekDistanceSurSur* VekCreateDistanceSurSurVORNE(VekGeoFactory* factory,
                                                               VekSoftwareConfiguration* configuration,
                                                               const VekSurface* first, const VekSurface* second,
                                                               VekDistanceType type, VekSkillValue skill);
PELMORA_EXPORT VekDistanceMinPtCrv* VekCreateDistanceMinPtCrvVORNE(VekGeoFactory* factory,
                                                                   VekSoftwareConfiguration* configuration,
                                                                   const VekPoint* point, const VekCurve* curve,
                                                                   VekSkillValue skill);
// `flag` and `skill` stay at the end; the configuration is the sole difference from
// CreateDistanceMinPtSurVORNE.
PELMORA_EXPORT VekDistanceMinPtSur* VekCreateDistanceMinPtSurVORNE(VekGeoFactory* factory,
                                                                   VekSoftwareConfiguration* configuration,
                                                                   const VekPoint* point, const VekSurface* surface,
                                                                   unsigned char flag, VekSkillValue skill);
