#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"

class VekActiveCloneOnLimits;
class VekBendOperator;
class VekBoxUVFrom3DLoop;
class VekCloneAndMovePCurve;
class VekCombiViewPCrv;
class VekContinuousBySamePCrv;
class VekCrvLimits;
class VekEdgeCurve;
class VekFrFNurbsBipar;
class VekGeoFactory;
class VekGeoPreTransformation;
class VekGeometry;
class VekMathNonLinearTransformation;
class VekMathPoint2D;
class VekMathSetOfPointsNDWithVectors;
class VekMultiSurface;
class VekPCurve;
class VekPLineOnMultiSurface;
class VekPlane;
class VekPointOnEdgeCurve;
class VekRollLinesComputation;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurface;
class VekWireOnSurfaceSimplif;

// These functions create the operators that work along curves. The caller deletes the operator. A null input is
// reported (VekOzmnull), and the function returns null.

// Computes bends of one radius through points with directions. The points are borrowed, and are checked by the run.
PELMORA_EXPORT VekBendOperator* VekCreateBendOperator(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekMathSetOfPointsNDWithVectors* points, double radius);

// Finds out whether two edge curves continue each other along a p-curve of both, at a point of each.
PELMORA_EXPORT VekContinuousBySamePCrv* VekCreateContinuousBySamePCrv(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge1,
    const VekEdgeCurve* edge2, const VekPointOnEdgeCurve* point1, const VekPointOnEdgeCurve* point2);

// Finds the patches of a NURBS surface around a loop of curves, which are added before the run.
PELMORA_EXPORT VekBoxUVFrom3DLoop* VekCreateBoxUVFrom3DLoop(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration,
                                                            VekFrFNurbsBipar* bipar);
PELMORA_EXPORT VekBoxUVFrom3DLoop* VekCreateBoxUVFrom3DLoop(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration,
                                                            const VekSurface* surface);

// Computes the straight line between two points of the common parameter plane of a grid of surfaces. The grid is
// borrowed; a null one is reported (VekOzmnull), and the operator then finds nothing.
PELMORA_EXPORT VekPLineOnMultiSurface* VekCreatePLineOnMultiSurface(VekGeoFactory* factory,
                                                                    VekSoftwareConfiguration* configuration,
                                                                    VekMultiSurface* multiSurface,
                                                                    const VekMathPoint2D& start,
                                                                    const VekMathPoint2D& end);

// Finds the straight lines along which a bent sheet would roll. Samples are added before the run. Inputs are not
// checked.
PELMORA_EXPORT VekRollLinesComputation* VekCreateRollLinesComputation(VekGeoFactory* factory,
                                                                      VekSoftwareConfiguration* configuration);

// Computes the third view of an object from two, each a p-curve or a point in its plane. The function without a
// configuration follows the oldest rules.
PELMORA_EXPORT VekCombiViewPCrv* VekCreateCombiViewPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                        const VekGeometry* geometry1, const VekGeometry* geometry2,
                                                        const VekPlane* plane1, const VekPlane* plane2,
                                                        const VekPlane* resultSupport, VekSkillValue skill);
PELMORA_EXPORT VekCombiViewPCrv* CreateCombiViewPCrv(VekGeoFactory* factory, const VekGeometry* geometry1,
                                                     const VekGeometry* geometry2, const VekPlane* plane1,
                                                     const VekPlane* plane2, const VekPlane* resultSupport,
                                                     VekSkillValue skill);

// Merges each straight run of a wire on a surface into one edge. The arrays have n elements and are copied; the
// configuration is ignored.
PELMORA_EXPORT VekWireOnSurfaceSimplif* VekCreateWireOnSurfaceSimplif(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int n, const VekEdgeCurve* const* edgeCurves,
    const VekPCurve* const* pcurves, const VekPointOnEdgeCurve* const* starts, const VekPointOnEdgeCurve* const* ends,
    const VekSurface* surface, const VekSurLimits& limits);

// Copies a curve to another surface, with the same or mapped parameters. Hosts know the first function as
// VekCreateCloneAndMovePCurve. The second one makes the result in the factory of the target.
PELMORA_EXPORT VekCloneAndMovePCurve* CreateCloneAndMovePCurve(VekGeoFactory* factory,
                                                               VekSoftwareConfiguration* configuration,
                                                               const VekPCurve* curve, const VekCrvLimits& limits,
                                                               const VekSurface* target, double tolerance);
PELMORA_EXPORT VekCloneAndMovePCurve* CreateCloneAndMovePCurve(VekSoftwareConfiguration* configuration,
                                                               const VekPCurve* curve, const VekCrvLimits& limits,
                                                               const VekSurface* target, double tolerance);

// Copies a surface; of a NURBS surface only the part within the limits.
PELMORA_EXPORT VekActiveCloneOnLimits* VekCreateActiveCloneOnLimits(VekGeoFactory* factory,
                                                                    VekSoftwareConfiguration* configuration,
                                                                    const VekSurface* surface,
                                                                    const VekSurLimits& limits);

// Turns the parameters of a surface along the curves on it.
PELMORA_EXPORT VekGeoPreTransformation* CreateGeoPreTransformation(VekGeoFactory* factory, const VekSurface* surface,
                                                                   int n, const VekPCurve* const* curves,
                                                                   const VekCrvLimits* limits,
                                                                   VekMathNonLinearTransformation* unused,
                                                                   VekSkillValue skill);
