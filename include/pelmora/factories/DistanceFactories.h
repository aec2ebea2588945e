#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekDistanceType.h"

class VekCrvLimits;
class VekCurve;
class VekDistanceCrvSur;
class VekDistanceExtremaCrvCrv;
class VekDistanceMinCrvCrv;
class VekDistanceMinPtCrv;
class VekDistanceMinPtSur;
class VekDistanceSurSur;
class VekEdgeCurve;
class VekGeoFactory;
class VekInclusionPtCrv;
class VekInclusionPtPCrv;
class VekInclusionPtSur;
class VekMathNurbsMultiForm;
class VekMathPlane;
class VekMathDirection;
class VekMathPoint;
class VekMathTransformation2D;
class VekPCurve;
class VekPoint;
class VekPtSur;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurParam;
class VekSurface;

// These functions create the operators that measure distances to a point, a curve or a surface, and find out whether a
// point lies on one.
//
// The caller deletes the operator. With VekSkillRunNow it has run when the function returns; if that run raises an
// error, the function deletes the operator and passes the error on. A null input is reported (VekOzmnull), and the
// function returns null. Functions without a configuration follow the oldest rules.

PELMORA_EXPORT VekDistanceCrvSur* VekCreateDistance(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*,
                                                    const VekSurface*, VekDistanceType, VekSkillValue);
PELMORA_EXPORT VekDistanceCrvSur* CreateDistance(VekGeoFactory*, const VekCurve*, const VekSurface*, VekDistanceType,
                                                 VekSkillValue);
PELMORA_EXPORT VekDistanceSurSur* VekCreateDistance(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                    const VekSurface*, VekDistanceType, VekSkillValue);
PELMORA_EXPORT VekDistanceSurSur* CreateDistance(VekGeoFactory*, const VekSurface*, const VekSurface*, VekDistanceType,
                                                 VekSkillValue);
PELMORA_EXPORT VekDistanceSurSur* VekCreateDistance(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                    const VekMathPlane&, VekDistanceType, VekSkillValue);
PELMORA_EXPORT VekDistanceSurSur* CreateDistance(VekGeoFactory*, const VekSurface*, const VekMathPlane&,
                                                 VekDistanceType, VekSkillValue);

PELMORA_EXPORT VekDistanceMinCrvCrv* VekCreateDistanceMin(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*,
                                                          const VekCurve*, VekSkillValue);
PELMORA_EXPORT VekDistanceMinCrvCrv* CreateDistanceMin(VekGeoFactory*, const VekCurve*, const VekCurve*, VekSkillValue);
PELMORA_EXPORT VekDistanceMinPtCrv* VekCreateDistanceMin(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint&,
                                                         const VekCurve*, VekSkillValue);
PELMORA_EXPORT VekDistanceMinPtCrv* CreateDistanceMin(VekGeoFactory*, const VekMathPoint&, const VekCurve*,
                                                      VekSkillValue);
PELMORA_EXPORT VekDistanceMinPtCrv* VekCreateDistanceMin(VekGeoFactory*, VekSoftwareConfiguration*, const VekPoint*,
                                                         const VekCurve*, VekSkillValue);
PELMORA_EXPORT VekDistanceMinPtCrv* CreateDistanceMin(VekGeoFactory*, const VekPoint*, const VekCurve*, VekSkillValue);
PELMORA_EXPORT VekDistanceMinPtCrv* VekCreateDistanceMin(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint&,
                                                         VekMathNurbsMultiForm*, VekSkillValue);
PELMORA_EXPORT VekDistanceMinPtCrv* CreateDistanceMin(VekGeoFactory*, const VekMathPoint&, VekMathNurbsMultiForm*,
                                                      VekSkillValue);
// `flag`: 1 when the nearest place may lie on the border of the surface. With 0, tips don't count either, and a point
// may have no nearest place; see the class.
PELMORA_EXPORT VekDistanceMinPtSur* VekCreateDistanceMin(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint&,
                                                         const VekSurface*, unsigned char flag, VekSkillValue);
PELMORA_EXPORT VekDistanceMinPtSur* CreateDistanceMin(VekGeoFactory*, const VekMathPoint&, const VekSurface*,
                                                      unsigned char flag, VekSkillValue);
PELMORA_EXPORT VekDistanceMinPtSur* VekCreateDistanceMin(VekGeoFactory*, VekSoftwareConfiguration*, const VekPoint*,
                                                         const VekSurface*, unsigned char flag, VekSkillValue);
PELMORA_EXPORT VekDistanceMinPtSur* CreateDistanceMin(VekGeoFactory*, const VekPoint*, const VekSurface*,
                                                      unsigned char flag, VekSkillValue);

PELMORA_EXPORT VekDistanceMinPtSur* VekCreateDistanceMinLim(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            const VekMathPoint&, const VekSurface*, const VekSurLimits*,
                                                            unsigned char flag, VekSkillValue);
PELMORA_EXPORT VekDistanceMinPtSur* VekCreateDistanceMinLim(VekGeoFactory*, VekSoftwareConfiguration*, const VekPoint*,
                                                            const VekSurface*, const VekSurLimits*, unsigned char flag,
                                                            VekSkillValue);

PELMORA_EXPORT VekInclusionPtCrv* VekCreateInclusion(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint&,
                                                     const VekCurve*, double tolerance, VekSkillValue = VekSkillUnrun);
PELMORA_EXPORT VekInclusionPtCrv* VekCreateInclusion(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint&,
                                                     const VekCurve*, double tolerance, const VekCrvLimits&,
                                                     VekSkillValue = VekSkillUnrun);
PELMORA_EXPORT VekInclusionPtCrv* VekCreateInclusion(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint&,
                                                     const VekEdgeCurve*, const VekCurve*, double tolerance,
                                                     VekSkillValue);
PELMORA_EXPORT VekInclusionPtCrv* CreateInclusion(VekGeoFactory*, const VekMathPoint&, const VekEdgeCurve*,
                                                  const VekCurve*, double tolerance, VekSkillValue);
PELMORA_EXPORT VekInclusionPtCrv* VekCreateInclusion(VekGeoFactory*, VekSoftwareConfiguration*, const VekPoint*,
                                                     const VekCurve*, double tolerance, VekSkillValue);
PELMORA_EXPORT VekInclusionPtCrv* CreateInclusion(VekGeoFactory*, const VekPoint*, const VekCurve*, double tolerance,
                                                  VekSkillValue);
PELMORA_EXPORT VekInclusionPtPCrv* VekCreateInclusion(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurParam&,
                                                      const VekPCurve*, double tolerance, VekSkillValue);
PELMORA_EXPORT VekInclusionPtPCrv* CreateInclusion(VekGeoFactory*, const VekSurParam&, const VekPCurve*,
                                                   double tolerance, VekSkillValue);
PELMORA_EXPORT VekInclusionPtPCrv* VekCreateInclusion(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurParam&,
                                                      const VekPCurve*, double tolerance, const VekCrvLimits&,
                                                      VekSkillValue);
PELMORA_EXPORT VekInclusionPtPCrv* VekCreateInclusion(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurParam&,
                                                      const VekEdgeCurve*, const VekPCurve*, double tolerance,
                                                      VekSkillValue);
PELMORA_EXPORT VekInclusionPtPCrv* CreateInclusion(VekGeoFactory*, const VekSurParam&, const VekEdgeCurve*,
                                                   const VekPCurve*, double tolerance, VekSkillValue);
PELMORA_EXPORT VekInclusionPtSur* VekCreateInclusion(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint&,
                                                     const VekSurface*, double tolerance, unsigned char flag,
                                                     VekSkillValue);
PELMORA_EXPORT VekInclusionPtSur* CreateInclusion(VekGeoFactory*, const VekMathPoint&, const VekSurface*,
                                                  double tolerance, unsigned char flag, VekSkillValue);
PELMORA_EXPORT VekInclusionPtSur* VekCreateInclusion(VekGeoFactory*, VekSoftwareConfiguration*, const VekPoint*,
                                                     const VekSurface*, double tolerance, unsigned char flag,
                                                     VekSkillValue);
PELMORA_EXPORT VekInclusionPtSur* CreateInclusion(VekGeoFactory*, const VekPoint*, const VekSurface*, double tolerance,
                                                  unsigned char flag, VekSkillValue);

PELMORA_EXPORT VekPtSur* VekCreatePtSur(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint&,
                                        const VekSurface*, int mode, int explicitSolver);

// Creates the solver for projections along a direction.
PELMORA_EXPORT VekPtSur* VekCreateProjPtSurInDir(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint&,
                                                 const VekSurface*, const VekMathDirection&);

PELMORA_EXPORT VekPtSur* VekCreatePtSurForInclusion(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint&,
                                                    const VekSurface*, double tolerance);

PELMORA_EXPORT VekDistanceExtremaCrvCrv* CreateVekDistanceExtremaCrvCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                        const VekCurve*, const VekCurve*);

PELMORA_EXPORT VekDistanceExtremaCrvCrv* CreateVekDistanceExtremaPCrvPCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                          const VekPCurve*, const VekPCurve*,
                                                                          const VekMathTransformation2D* uv = nullptr);
