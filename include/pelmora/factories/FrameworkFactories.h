#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekDistanceType.h"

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

PELMORA_EXPORT VekCornerPCrvPCrv* VekDynCreateCornerPCrvPCrv(VekGeoFactory*, const VekPCurve*, const VekPCurve*,
                                                             const VekPointOnSurface*, const double& radius,
                                                             VekSkillValue);
PELMORA_EXPORT VekDistanceCrvSur* VekDynCreateDistanceMin(VekGeoFactory*, const VekCurve*, const VekSurface*,
                                                          VekSkillValue);
PELMORA_EXPORT VekDistanceMinCrvCrv* VekDynCreateDistanceMin(VekGeoFactory*, const VekCurve*, const VekCurve*,
                                                             VekSkillValue);
PELMORA_EXPORT VekDistanceMinPtCrv* VekDynCreateDistanceMin(VekGeoFactory*, const VekPoint*, const VekCurve*,
                                                            VekSkillValue);
PELMORA_EXPORT VekDistanceMinPtSur* VekDynCreateDistanceMin(VekGeoFactory*, const VekPoint*, const VekSurface*,
                                                            unsigned char flag, VekSkillValue);
PELMORA_EXPORT VekDistanceSurSur* VekDynCreateDistanceMin(VekGeoFactory*, const VekSurface*, const VekSurface*,
                                                          VekSkillValue);
PELMORA_EXPORT VekExtractSameTangent* VekDynCreateExtractSameTangent(VekGeoFactory*, const VekCurve*,
                                                                     const VekMathDirection&, VekSkillValue,
                                                                     VekSoftwareConfiguration*);
PELMORA_EXPORT VekIntersectionCrvCrv* VekDynCreateIntersection(VekGeoFactory*, const VekCurve*, const VekCurve*,
                                                               VekSkillValue);
PELMORA_EXPORT VekIntersectionCrvSur* VekDynCreateIntersection(VekGeoFactory*, const VekCurve*, const VekSurface*,
                                                               VekSkillValue);
PELMORA_EXPORT VekIntersectionSurSur* VekDynCreateIntersection(VekGeoFactory*, const VekSurface*, const VekSurface*,
                                                               VekSkillValue);
PELMORA_EXPORT VekProjectionCrvSur* VekDynCreateProjection(VekGeoFactory*, const VekCurve*, const VekCrvLimits*,
                                                           const VekSurface*, const VekSurLimits*,
                                                           const VekMathDirection*, VekSkillValue);
PELMORA_EXPORT VekProjectionPtCrv* VekDynCreateProjection(VekGeoFactory*, const VekPoint*, const VekCurve*,
                                                          const VekMathDirection*, VekSkillValue);
PELMORA_EXPORT VekProjectionPtSur* VekDynCreateProjection(VekGeoFactory*, const VekPoint*, const VekSurface*,
                                                          const VekMathDirection*, VekSkillValue);
// A null curve is reported (VekOzmnull), and the function returns null.
PELMORA_EXPORT VekDynMassProperties1D* VekDynCreateMassProperties1D(const VekCurve*,
                                                                    VekSoftwareConfiguration* = nullptr);

// These create this library's own operators for the functions above.
PELMORA_EXPORT VekCornerPCrvPCrv* CreateCornerPCrvPCrvVORNE(VekGeoFactory*, const VekPCurve*, const VekPCurve*,
                                                            const VekPointOnSurface*, const double& radius,
                                                            VekSkillValue);
PELMORA_EXPORT VekDistanceCrvSur* CreateDistanceCrvSurVORNE(VekGeoFactory*, const VekCurve*, const VekSurface*,
                                                            VekDistanceType, VekSkillValue);
PELMORA_EXPORT VekDistanceMinCrvCrv* CreateDistanceMinCrvCrvVORNE(VekGeoFactory*, const VekCurve*, const VekCurve*,
                                                                  VekSkillValue);
PELMORA_EXPORT VekDistanceMinPtCrv* CreateDistanceMinPtCrvVORNE(VekGeoFactory*, const VekPoint*, const VekCurve*,
                                                                VekSkillValue);
PELMORA_EXPORT VekDistanceMinPtSur* CreateDistanceMinPtSurVORNE(VekGeoFactory*, const VekPoint*, const VekSurface*,
                                                                unsigned char flag, VekSkillValue);
PELMORA_EXPORT VekDistanceSurSur* CreateDistanceSurSurVORNE(VekGeoFactory*, const VekSurface*, const VekSurface*,
                                                            VekDistanceType, VekSkillValue);
PELMORA_EXPORT VekExtractSameTangent* CreateExtractSameTangentVORNE(VekGeoFactory*, const VekCurve*,
                                                                    const VekMathDirection&, VekSkillValue,
                                                                    VekSoftwareConfiguration*);
PELMORA_EXPORT VekIntersectionCrvCrv* CreateIntersectionCrvCrvVORNE(VekGeoFactory*, const VekCurve*, const VekCurve*,
                                                                    VekSkillValue);
PELMORA_EXPORT VekIntersectionCrvSur* CreateIntersectionCrvSurVORNE(VekGeoFactory*, const VekCurve*, const VekSurface*,
                                                                    VekSkillValue);
PELMORA_EXPORT VekIntersectionSurSur* CreateIntersectionSurSurVORNE(VekGeoFactory*, const VekSurface*,
                                                                    const VekSurface*, VekSkillValue);
PELMORA_EXPORT VekProjectionCrvSur* CreateProjectionCrvSurVORNE(VekGeoFactory*, const VekCurve*, const VekCrvLimits*,
                                                                const VekSurface*, const VekSurLimits*,
                                                                const VekMathDirection*, VekSkillValue);
PELMORA_EXPORT VekProjectionPtCrv* CreateProjectionPtCrvVORNE(VekGeoFactory*, const VekPoint*, const VekCurve*,
                                                              const VekMathDirection*, VekSkillValue);
PELMORA_EXPORT VekProjectionPtSur* CreateProjectionPtSurVORNE(VekGeoFactory*, const VekPoint*, const VekSurface*,
                                                              const VekMathDirection*, VekSkillValue);

// These are the same with a configuration.
PELMORA_EXPORT VekDistanceCrvSur* VekCreateDistanceCrvSurVORNE(VekGeoFactory*, VekSoftwareConfiguration*,
                                                               const VekCurve*, const VekSurface*, VekDistanceType,
                                                               VekSkillValue);
PELMORA_EXPORT VekDistanceMinCrvCrv* VekCreateDistanceMinCrvCrvVORNE(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                     const VekCurve*, const VekCurve*, VekSkillValue);
PELMORA_EXPORT VekDistanceSurSur* VekCreateDistanceSurSurVORNE(VekGeoFactory*, VekSoftwareConfiguration*,
                                                               const VekSurface*, const VekSurface*, VekDistanceType,
                                                               VekSkillValue);
PELMORA_EXPORT VekDistanceMinPtCrv* VekCreateDistanceMinPtCrvVORNE(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                   const VekPoint*, const VekCurve*, VekSkillValue);
PELMORA_EXPORT VekDistanceMinPtSur* VekCreateDistanceMinPtSurVORNE(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                   const VekPoint*, const VekSurface*,
                                                                   unsigned char flag, VekSkillValue);
