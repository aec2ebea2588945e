#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

class VekAutoIntersectionPCrv;
class VekBody;
class VekCrossingInterEdgeCrvSur;
class VekCrvLimits;
class VekCrvParam;
class VekCubicMultiSurfaceIntersectionCurve;
class VekCurve;
class VekEdgeCurve;
class VekGeoFactory;
class VekGeoOctreeSolver;
class VekHomotopy3Sur;
class VekHomotopyCrvSur;
class VekIntCurve;
class VekIntCurveReducer;
class VekIntersectionCrvCrv;
class VekIntersectionCrvSur;
class VekIntersectionEdgeCrvEdgeCrv;
class VekIntersectionEdgeCrvSur;
class VekIntersectionMultiSurface;
class VekIntersectionPCrvPCrv;
class VekIntersectionSurSur;
class VekIntersectionSurSurGen;
class VekIntersectionSurSurTg;
class VekIntersectionSurSurWithInits;
class VekIntersectionTriSur;
class VekIntersectionVertexSur;
class VekMathBox;
class VekMathInterval;
class VekMultiSurface;
class VekPCurve;
class VekPGMGeoBox;
class VekPGMGeoFace;
class VekPlane;
class VekPoint;
class VekPointOnEdgeCurve;
class VekReportEdgeCrvSur;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurParam;
class VekSurface;
class VekTangentSurSurSingular;

// These functions create the operators that intersect curves and surfaces.
//
// The caller deletes the operator. With VekSkillRunNow it has run when the function returns; an error of that run is
// passed on, and the operator deleted. Functions without a configuration follow the oldest rules.
//
// The static types of the arguments choose the operator: two edge curves, or two p-curves, have one of their own. To
// intersect them in space, pass one of them as VekCurve*.

// --- Curve and curve. Null curves raise VekGeoOpeInputError.
PELMORA_EXPORT VekIntersectionCrvCrv* VekCreateIntersection(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*,
                                                            const VekCurve*, VekSkillValue);
PELMORA_EXPORT VekIntersectionCrvCrv* CreateIntersection(VekGeoFactory*, const VekCurve*, const VekCurve*,
                                                         VekSkillValue);
PELMORA_EXPORT VekIntersectionEdgeCrvEdgeCrv* VekCreateIntersection(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                    const VekEdgeCurve*, const VekEdgeCurve*,
                                                                    VekSkillValue);

// --- Two p-curves in the parameter plane of their common surface. Missing inputs, and curves on different surfaces,
// raise VekGeoOpeInputError; VekCreateIntersectionNoCheck trusts its caller.
PELMORA_EXPORT VekIntersectionPCrvPCrv* VekCreateIntersection(VekGeoFactory*, VekSoftwareConfiguration*,
                                                              const VekPCurve*, const VekPCurve*, VekSkillValue);
PELMORA_EXPORT VekIntersectionPCrvPCrv* VekCreateIntersection(VekGeoFactory*, VekSoftwareConfiguration*,
                                                              const VekPCurve*, const VekCrvLimits&, const VekPCurve*,
                                                              const VekCrvLimits&, VekSkillValue);
PELMORA_EXPORT VekIntersectionPCrvPCrv* VekCreateIntersection(VekGeoFactory*, VekSoftwareConfiguration*,
                                                              const VekPointOnEdgeCurve* start1,
                                                              const VekPointOnEdgeCurve* end1, const VekPCurve*,
                                                              const VekPointOnEdgeCurve* start2,
                                                              const VekPointOnEdgeCurve* end2, const VekPCurve*,
                                                              VekSkillValue);
PELMORA_EXPORT VekIntersectionPCrvPCrv* VekCreateIntersectionNoCheck(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                     const VekPointOnEdgeCurve* start1,
                                                                     const VekPointOnEdgeCurve* end1, const VekPCurve*,
                                                                     const VekPointOnEdgeCurve* start2,
                                                                     const VekPointOnEdgeCurve* end2, const VekPCurve*,
                                                                     VekSkillValue);
PELMORA_EXPORT VekAutoIntersectionPCrv* VekCreateAutoIntersectionPCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                      const VekPCurve*, const VekCrvLimits&);

// --- Curve and surface. The first form raises VekGeoOpeInputError for missing inputs; the others return null.
PELMORA_EXPORT VekIntersectionCrvSur* VekCreateIntersection(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*,
                                                            const VekSurface*, VekSkillValue);
PELMORA_EXPORT VekIntersectionCrvSur* CreateIntersection(VekGeoFactory*, const VekCurve*, const VekSurface*,
                                                         VekSkillValue);
// For the whole edge curve; creates two points at its ends, which stay in the factory.
PELMORA_EXPORT VekIntersectionEdgeCrvSur* VekCreateIntersection(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                const VekEdgeCurve*, const VekCurve* const* curves,
                                                                int n, const VekSurface*, VekSkillValue);
PELMORA_EXPORT VekIntersectionEdgeCrvSur* VekCreateIntersection(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                const VekEdgeCurve*, const VekPointOnEdgeCurve* start,
                                                                const VekPointOnEdgeCurve* end,
                                                                const VekCurve* const* curves, int n, const VekSurface*,
                                                                VekSkillValue);
PELMORA_EXPORT VekCrossingInterEdgeCrvSur* VekCreateCrossingInterEdgeCrvSur(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                            const VekEdgeCurve*,
                                                                            const VekPointOnEdgeCurve* start,
                                                                            const VekPointOnEdgeCurve* end,
                                                                            const VekSurface*, const VekSurLimits&);
PELMORA_EXPORT VekReportEdgeCrvSur* VekCreateReportCrvSur(VekGeoFactory*, VekSoftwareConfiguration*,
                                                          const VekEdgeCurve*, const VekPointOnEdgeCurve* start,
                                                          const VekPointOnEdgeCurve* end, const VekPCurve*,
                                                          const VekPCurve*, const VekSurface*,
                                                          const VekPointOnEdgeCurve* initial, const VekSurParam& guess,
                                                          double tolerance);
// `twoPerFace` holds two surface parameters for each face.
PELMORA_EXPORT VekIntersectionVertexSur* VekCreateIntersectionVertexSur(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                        int n, const VekSurface* const* faces,
                                                                        const VekSurParam* twoPerFace,
                                                                        const VekSurface* target);
PELMORA_EXPORT VekIntersectionVertexSur* CreateIntersection(VekGeoFactory*, int n, const VekSurface* const* faces,
                                                            const VekSurParam* twoPerFace, const VekSurface* target,
                                                            VekSkillValue);

// --- Surfaces. The kinds of the surfaces choose the operator.
PELMORA_EXPORT VekIntersectionSurSur* VekCreateIntersection(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            const VekSurface*, const VekSurface*, VekSkillValue);
PELMORA_EXPORT VekIntersectionSurSur* CreateIntersection(VekGeoFactory*, const VekSurface*, const VekSurface*,
                                                         VekSkillValue, unsigned char unused = 0);
PELMORA_EXPORT VekIntersectionSurSur* VekCreateIntersectionPlnSur(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekPlane*, const VekSurface*, VekSkillValue);
PELMORA_EXPORT VekIntersectionSurSur* CreateIntersectionPlnSur(VekGeoFactory*, const VekPlane*, const VekSurface*,
                                                               VekSkillValue);
PELMORA_EXPORT VekIntersectionSurSur* VekCreateIntersectionWithInits(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                     const VekSurface*, const VekSurface*,
                                                                     VekSkillValue);
PELMORA_EXPORT VekIntersectionSurSur* CreateIntersectionWithInits(VekGeoFactory*, const VekSurface*, const VekSurface*,
                                                                  VekSkillValue);
PELMORA_EXPORT VekIntersectionTriSur* VekCreateIntersectionTriSur(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekSurface*, const VekSurface*,
                                                                  const VekSurface*, VekSkillValue);
PELMORA_EXPORT VekIntersectionTriSur* CreateIntersectionTriSur(VekGeoFactory*, const VekSurface*, const VekSurface*,
                                                               const VekSurface*, VekSkillValue);
PELMORA_EXPORT VekIntersectionSurSurGen* VekCreateIntersectionSurSurGen(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                        const VekSurface*, const VekSurface*);
PELMORA_EXPORT VekIntersectionSurSurWithInits* VekCreateIntersectionSurSurWithInits(VekGeoFactory*,
                                                                                    VekSoftwareConfiguration*,
                                                                                    const VekSurface*,
                                                                                    const VekSurface*);
PELMORA_EXPORT VekIntersectionSurSurTg* VekCreateIntersectionSurSurTg(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                      const VekSurface*, const VekSurface*,
                                                                      const VekPCurve* guide1, const VekPCurve* guide2,
                                                                      const VekSurLimits&, const VekSurLimits&,
                                                                      const VekCrvLimits&, const VekCrvLimits&,
                                                                      short orientation);
PELMORA_EXPORT VekTangentSurSurSingular* VekCreateTangentSurSurSingular(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                        const VekSurface*, const VekSurParam&,
                                                                        const VekSurface*, const VekSurParam&);
PELMORA_EXPORT VekIntersectionMultiSurface* VekCreateIntersectionMultiSurface(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                              VekMultiSurface*, VekMultiSurface*,
                                                                              unsigned char interpolation = 0,
                                                                              unsigned char hv = 0);
PELMORA_EXPORT VekCubicMultiSurfaceIntersectionCurve* VekCreateCubicMultiSurfaceIntersectionCurve(
    VekGeoFactory*, VekSoftwareConfiguration*, VekMultiSurface*, VekMultiSurface*);
PELMORA_EXPORT VekIntCurveReducer* VekCreateIntCurveReducer(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            const VekIntCurve*, int n, const VekMathInterval*,
                                                            VekSkillValue);
PELMORA_EXPORT VekGeoOctreeSolver* VekCreateGeoOctreeSolver(VekGeoFactory*, VekSoftwareConfiguration*, VekBody*);
PELMORA_EXPORT VekPGMGeoBox* VekCreateGeoBox(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathBox&,
                                             VekPGMGeoFace** faces, int n);

// --- These follow a point while surfaces and curves are offset.
PELMORA_EXPORT VekHomotopyCrvSur* VekCreateHomotopyCrvSur(VekGeoFactory*, VekSoftwareConfiguration*,
                                                          const VekSurface* plane, const VekEdgeCurve*,
                                                          const VekCrvParam& start, short side, VekSkillValue);
PELMORA_EXPORT VekHomotopyCrvSur* VekCreateHomotopyCrvSur(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                          double startOffset, double endOffset, const VekEdgeCurve*,
                                                          const VekSurface* support1, const VekSurface* support2,
                                                          int orientation1, int orientation2, double edgeStartOffset,
                                                          double edgeEndOffset, const VekPoint* initial, VekSkillValue);
PELMORA_EXPORT VekHomotopyCrvSur* CreateHomotopyCrvSur(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                       double startOffset, double endOffset, const VekEdgeCurve*,
                                                       const VekSurface* support1, const VekSurface* support2,
                                                       int orientation1, int orientation2, double edgeStartOffset,
                                                       double edgeEndOffset, const VekPoint* initial, VekSkillValue);
PELMORA_EXPORT VekHomotopy3Sur* VekCreateHomotopy3Sur(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                      double start1, double end1, const VekSurface*, double start2,
                                                      double end2, const VekSurface*, double start3, double end3,
                                                      const VekPoint* initial, VekSkillValue);
PELMORA_EXPORT VekHomotopy3Sur* CreateHomotopy3Sur(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*,
                                                   double start1, double end1, const VekSurface*, double start2,
                                                   double end2, const VekSurface*, double start3, double end3,
                                                   const VekPoint* initial, VekSkillValue);
