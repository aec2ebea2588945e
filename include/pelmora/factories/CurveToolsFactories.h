#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

class VekActiveCloneOnLimits;
class VekBendOperator;
class VekBoxUVFrom3DLoop;
class VekCloneAndMovePCurve;
class VekCombiViewPCrv;
class VekContinuousBySamePCrv;
class VekCrvLength;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekCurveAffineSupport;
class VekDeviationLnCrv;
class VekEdgeCurve;
class VekEdgeCurveComputation;
class VekFrFNurbsBipar;
class VekGeoFactory;
class VekGeometry;
class VekGeoPreTransformation;
class VekMathLine;
class VekMathNonLinearTransformation;
class VekMathPoint2D;
class VekMathSetOfPointsNDWithVectors;
class VekMultiSurface;
class VekOrientationLoop;
class VekPCurve;
class VekPLineOnMultiSurface;
class VekPlane;
class VekPointOnCurve;
class VekPointOnEdgeCurve;
class VekRollLinesComputation;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurface;
class VekWireOnSurfaceSimplif;

// These functions create the operators that work along curves. The caller deletes the operator. A null input is
// reported (VekOzmnull), and the function returns null.

PELMORA_EXPORT VekCrvLength* VekCreateCrvLength(VekSoftwareConfiguration*, const VekCurve*, const VekCrvParam& start,
                                                const VekCrvParam& end, double tolerance);
PELMORA_EXPORT VekCrvLength* VekCreateCrvLength(VekSoftwareConfiguration*, const VekPointOnCurve*,
                                                const VekPointOnCurve*, double tolerance);

// Measures how far a curve strays from a line. The function without a configuration follows the oldest rules.
PELMORA_EXPORT VekDeviationLnCrv* VekCreateDeviationLnCrv(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathLine&,
                                                          const VekCurve*, VekSkillValue);
PELMORA_EXPORT VekDeviationLnCrv* CreateDeviationLnCrv(VekGeoFactory*, const VekMathLine&, const VekCurve*,
                                                       VekSkillValue);

// Finds the smallest support that contains all curves: a point, a line or a plane. The curves count within their own
// limits unless others are given. Functions without a configuration follow the oldest rules.
PELMORA_EXPORT VekCurveAffineSupport* VekCreateCurveAffineSupport(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekCurve* const* curves, int count,
                                                                  VekSkillValue);
PELMORA_EXPORT VekCurveAffineSupport* VekCreateCurveAffineSupport(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekCurve* const* curves,
                                                                  const VekCrvLimits* limits, int count, VekSkillValue);
PELMORA_EXPORT VekCurveAffineSupport* VekCreateCurveAffineSupport(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekCurve*, const VekCrvLimits&, VekSkillValue);
PELMORA_EXPORT VekCurveAffineSupport* VekCreateCurveAffineSupport(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekCurve*, VekSkillValue);
PELMORA_EXPORT VekCurveAffineSupport* CreateCurveAffineSupport(VekGeoFactory*, const VekCurve* const* curves, int count,
                                                               VekSkillValue);
PELMORA_EXPORT VekCurveAffineSupport* CreateCurveAffineSupport(VekGeoFactory*, const VekCurve*, VekSkillValue);

PELMORA_EXPORT VekEdgeCurveComputation* VekCreateEdgeCurveComputation(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                      const VekCurve*, const VekCurve*);
// The same by the oldest rules. With VekSkillRunNow the operator has run when the function returns.
PELMORA_EXPORT VekEdgeCurveComputation* CreateEdgeCurveComputation(VekGeoFactory*, const VekCurve*, const VekCurve*,
                                                                   VekSkillValue);

// Finds the sense of a loop of curves on a surface. The arrays are borrowed.
PELMORA_EXPORT VekOrientationLoop* VekCreateOrientationLoop(VekGeoFactory*, VekSoftwareConfiguration*, int n,
                                                            const VekPCurve* const* curves, const VekCrvParam* starts,
                                                            const VekCrvParam* ends);

// Computes bends of one radius through points with directions. The points are borrowed, and are checked by the run.
PELMORA_EXPORT VekBendOperator* VekCreateBendOperator(VekGeoFactory*, VekSoftwareConfiguration*,
                                                      const VekMathSetOfPointsNDWithVectors* points, double radius);

// Finds out whether two edge curves continue each other along a p-curve of both, at a point of each.
PELMORA_EXPORT VekContinuousBySamePCrv* VekCreateContinuousBySamePCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                      const VekEdgeCurve*, const VekEdgeCurve*,
                                                                      const VekPointOnEdgeCurve*,
                                                                      const VekPointOnEdgeCurve*);

// Finds the patches of a NURBS surface around a loop of curves, which are added before the run.
PELMORA_EXPORT VekBoxUVFrom3DLoop* VekCreateBoxUVFrom3DLoop(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            VekFrFNurbsBipar*);
PELMORA_EXPORT VekBoxUVFrom3DLoop* VekCreateBoxUVFrom3DLoop(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            const VekSurface*);

// Computes the straight line between two points of the common parameter plane of a grid of surfaces. The grid is
// borrowed; a null one is reported (VekOzmnull), and the operator then finds nothing.
PELMORA_EXPORT VekPLineOnMultiSurface* VekCreatePLineOnMultiSurface(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                    VekMultiSurface*, const VekMathPoint2D& start,
                                                                    const VekMathPoint2D& end);

// Finds the straight lines along which a bent sheet would roll. Samples are added before the run. Inputs are not
// checked.
PELMORA_EXPORT VekRollLinesComputation* VekCreateRollLinesComputation(VekGeoFactory*, VekSoftwareConfiguration*);

// Computes the third view of an object from two, each a p-curve or a point in its plane. The function without a
// configuration follows the oldest rules.
PELMORA_EXPORT VekCombiViewPCrv* VekCreateCombiViewPCrv(VekGeoFactory*, VekSoftwareConfiguration*, const VekGeometry*,
                                                        const VekGeometry*, const VekPlane*, const VekPlane*,
                                                        const VekPlane* resultSupport, VekSkillValue);
PELMORA_EXPORT VekCombiViewPCrv* CreateCombiViewPCrv(VekGeoFactory*, const VekGeometry*, const VekGeometry*,
                                                     const VekPlane*, const VekPlane*, const VekPlane* resultSupport,
                                                     VekSkillValue);

// Merges each straight run of a wire on a surface into one edge. The arrays have n elements and are copied; the
// configuration is ignored.
PELMORA_EXPORT VekWireOnSurfaceSimplif* VekCreateWireOnSurfaceSimplif(VekGeoFactory*, VekSoftwareConfiguration*, int n,
                                                                      const VekEdgeCurve* const* edgeCurves,
                                                                      const VekPCurve* const* pcurves,
                                                                      const VekPointOnEdgeCurve* const* starts,
                                                                      const VekPointOnEdgeCurve* const* ends,
                                                                      const VekSurface*, const VekSurLimits&);

// Copies a curve to another surface, with the same or mapped parameters. Hosts know the first function as
// VekCreateCloneAndMovePCurve. The second one makes the result in the factory of the target.
PELMORA_EXPORT VekCloneAndMovePCurve* CreateCloneAndMovePCurve(VekGeoFactory*, VekSoftwareConfiguration*,
                                                               const VekPCurve*, const VekCrvLimits&,
                                                               const VekSurface* target, double tolerance);
PELMORA_EXPORT VekCloneAndMovePCurve* CreateCloneAndMovePCurve(VekSoftwareConfiguration*, const VekPCurve*,
                                                               const VekCrvLimits&, const VekSurface* target,
                                                               double tolerance);

// Copies a surface; of a NURBS surface only the part within the limits.
PELMORA_EXPORT VekActiveCloneOnLimits* VekCreateActiveCloneOnLimits(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                    const VekSurface*, const VekSurLimits&);

// Turns the parameters of a surface along the curves on it.
PELMORA_EXPORT VekGeoPreTransformation* CreateGeoPreTransformation(VekGeoFactory*, const VekSurface*, int n,
                                                                   const VekPCurve* const* curves, const VekCrvLimits*,
                                                                   VekMathNonLinearTransformation* unused,
                                                                   VekSkillValue);
