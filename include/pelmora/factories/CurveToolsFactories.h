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

// Makers of the operators that work along curves. The caller owns what it gets; a missing input is a null fault and
// gives null.

PELMORA_EXPORT VekCrvLength* VekCreateCrvLength(VekSoftwareConfiguration*, const VekCurve*, const VekCrvParam& start,
                                                const VekCrvParam& end, double tolerance);
PELMORA_EXPORT VekCrvLength* VekCreateCrvLength(VekSoftwareConfiguration*, const VekPointOnCurve*,
                                                const VekPointOnCurve*, double tolerance);

// How far a curve strays from a line. The form without configuration runs the oldest rules.
PELMORA_EXPORT VekDeviationLnCrv* VekCreateDeviationLnCrv(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathLine&,
                                                          const VekCurve*, VekSkillValue);
PELMORA_EXPORT VekDeviationLnCrv* CreateDeviationLnCrv(VekGeoFactory*, const VekMathLine&, const VekCurve*,
                                                       VekSkillValue);

// The smallest point, line or plane that holds curves, within their own limits unless others are given. The forms
// without configuration run the oldest rules.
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
// Without configuration: the oldest rules. Runs when the skill value asks for it.
PELMORA_EXPORT VekEdgeCurveComputation* CreateEdgeCurveComputation(VekGeoFactory*, const VekCurve*, const VekCurve*,
                                                                   VekSkillValue);

// The sense of a loop of curves on a surface, by arrays that are borrowed.
PELMORA_EXPORT VekOrientationLoop* VekCreateOrientationLoop(VekGeoFactory*, VekSoftwareConfiguration*, int n,
                                                            const VekPCurve* const* curves, const VekCrvParam* starts,
                                                            const VekCrvParam* ends);

// Bends of one radius through points with directions; the points are borrowed. Nothing is checked before the run.
PELMORA_EXPORT VekBendOperator* VekCreateBendOperator(VekGeoFactory*, VekSoftwareConfiguration*,
                                                      const VekMathSetOfPointsNDWithVectors* points, double radius);

// Whether two edge curves run on into each other along a curve of both, at a point of each.
PELMORA_EXPORT VekContinuousBySamePCrv* VekCreateContinuousBySamePCrv(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                      const VekEdgeCurve*, const VekEdgeCurve*,
                                                                      const VekPointOnEdgeCurve*,
                                                                      const VekPointOnEdgeCurve*);

// The patches of a NURBS surface around a loop of curves, which are added before the run.
PELMORA_EXPORT VekBoxUVFrom3DLoop* VekCreateBoxUVFrom3DLoop(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            VekFrFNurbsBipar*);
PELMORA_EXPORT VekBoxUVFrom3DLoop* VekCreateBoxUVFrom3DLoop(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            const VekSurface*);

// The straight line between two points of the common parameter plane of a grid of surfaces, which is borrowed. Without
// grid: a null fault, and an operator that finds nothing.
PELMORA_EXPORT VekPLineOnMultiSurface* VekCreatePLineOnMultiSurface(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                    VekMultiSurface*, const VekMathPoint2D& start,
                                                                    const VekMathPoint2D& end);

// The straight lines along which a bent sheet would roll. Nothing is checked; samples are added before the run.
PELMORA_EXPORT VekRollLinesComputation* VekCreateRollLinesComputation(VekGeoFactory*, VekSoftwareConfiguration*);

// The third view of an object from two, each a p-curve or a point in its plane. The form without configuration runs the
// oldest rules.
PELMORA_EXPORT VekCombiViewPCrv* VekCreateCombiViewPCrv(VekGeoFactory*, VekSoftwareConfiguration*, const VekGeometry*,
                                                        const VekGeometry*, const VekPlane*, const VekPlane*,
                                                        const VekPlane* resultSupport, VekSkillValue);
PELMORA_EXPORT VekCombiViewPCrv* CreateCombiViewPCrv(VekGeoFactory*, const VekGeometry*, const VekGeometry*,
                                                     const VekPlane*, const VekPlane*, const VekPlane* resultSupport,
                                                     VekSkillValue);

// Straight runs of a wire on a surface as one edge each. The arrays have n elements and are copied; the configuration
// plays no part.
PELMORA_EXPORT VekWireOnSurfaceSimplif* VekCreateWireOnSurfaceSimplif(VekGeoFactory*, VekSoftwareConfiguration*, int n,
                                                                      const VekEdgeCurve* const* edgeCurves,
                                                                      const VekPCurve* const* pcurves,
                                                                      const VekPointOnEdgeCurve* const* starts,
                                                                      const VekPointOnEdgeCurve* const* ends,
                                                                      const VekSurface*, const VekSurLimits&);

// A curve on another surface, with the same or mapped parameters. Hosts reach the first form as
// VekCreateCloneAndMovePCurve; the second makes the result in the factory of the target.
PELMORA_EXPORT VekCloneAndMovePCurve* CreateCloneAndMovePCurve(VekGeoFactory*, VekSoftwareConfiguration*,
                                                               const VekPCurve*, const VekCrvLimits&,
                                                               const VekSurface* target, double tolerance);
PELMORA_EXPORT VekCloneAndMovePCurve* CreateCloneAndMovePCurve(VekSoftwareConfiguration*, const VekPCurve*,
                                                               const VekCrvLimits&, const VekSurface* target,
                                                               double tolerance);

// A copy of a surface; of a NURBS surface only the part within the limits.
PELMORA_EXPORT VekActiveCloneOnLimits* VekCreateActiveCloneOnLimits(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                    const VekSurface*, const VekSurLimits&);

// The parameters of a surface turned along the curves on it.
PELMORA_EXPORT VekGeoPreTransformation* CreateGeoPreTransformation(VekGeoFactory*, const VekSurface*, int n,
                                                                   const VekPCurve* const* curves, const VekCrvLimits*,
                                                                   VekMathNonLinearTransformation* unused,
                                                                   VekSkillValue);
