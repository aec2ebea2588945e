#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

class VekBendOperator;
class VekBoxUVFrom3DLoop;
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
class VekMathLine;
class VekMathPoint2D;
class VekMathSetOfPointsNDWithVectors;
class VekMultiSurface;
class VekOrientationLoop;
class VekPCurve;
class VekPLineOnMultiSurface;
class VekPointOnCurve;
class VekPointOnEdgeCurve;
class VekRollLinesComputation;
class VekSoftwareConfiguration;
class VekSurface;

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
                                                                  VekCurve** curves, int count, VekSkillValue);
PELMORA_EXPORT VekCurveAffineSupport* VekCreateCurveAffineSupport(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  VekCurve** curves, const VekCrvLimits* limits,
                                                                  int count, VekSkillValue);
PELMORA_EXPORT VekCurveAffineSupport* VekCreateCurveAffineSupport(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekCurve*, const VekCrvLimits&, VekSkillValue);
PELMORA_EXPORT VekCurveAffineSupport* VekCreateCurveAffineSupport(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekCurve*, VekSkillValue);
PELMORA_EXPORT VekCurveAffineSupport* CreateCurveAffineSupport(VekGeoFactory*, VekCurve** curves, int count,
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
                                                                      VekEdgeCurve*, VekEdgeCurve*,
                                                                      VekPointOnEdgeCurve*, VekPointOnEdgeCurve*);

// The patches of a NURBS surface around a loop of curves, which are added before the run.
PELMORA_EXPORT VekBoxUVFrom3DLoop* VekCreateBoxUVFrom3DLoop(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            VekFrFNurbsBipar*);
PELMORA_EXPORT VekBoxUVFrom3DLoop* VekCreateBoxUVFrom3DLoop(VekGeoFactory*, VekSoftwareConfiguration*, VekSurface*);

// The straight line between two points of the common parameter plane of a grid of surfaces, which is borrowed. Without
// grid: a null fault, and an operator that finds nothing.
PELMORA_EXPORT VekPLineOnMultiSurface* VekCreatePLineOnMultiSurface(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                    VekMultiSurface*, VekMathPoint2D& start,
                                                                    VekMathPoint2D& end);

// The straight lines along which a bent sheet would roll. Nothing is checked; samples are added before the run.
PELMORA_EXPORT VekRollLinesComputation* VekCreateRollLinesComputation(VekGeoFactory*, VekSoftwareConfiguration*);
