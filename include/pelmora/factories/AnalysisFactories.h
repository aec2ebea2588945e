/*
 * Gives callers one place to obtain analysis objects for curves, surfaces and edges while the
 * classes themselves stay incomplete here. Geometry goes in by pointer or reference and a pointer
 * to an object comes back; for an unrun operator the caller then makes its settings, runs it and
 * reads its results, in that order. Overloads of one name are told apart by the kind of geometry
 * or the number of arguments.
 */
#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "pelmora/factories/ExtensionFactories.h"

// Names are enough here, because the functions use these classes only through pointers and
// references. A caller that runs or deletes a result must include the header of its class:
// deleting through an incomplete type is undefined when the destructor is not trivial.
class VekCheckCurve;
class VekCheckSurface;
class VekCleanedLocalAnalysis2D;
class VekConcatenateEdgeCurves;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekEdgeCurve;
class VekEdgeCurveSharpnessCut;
class VekGeoFactory;
class VekLocalAnalysis1D;
class VekLocalAnalysis2D;
class VekLocalComparison2D;
class VekMaxCurveCurvature;
class VekPCrvPatchAnalysis;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSoftwareConfiguration;
class VekSurNormal;
class VekSurParam;
class VekSurface;

// These functions create the operators that measure how curves and surfaces bend, and check whether they are sound.
//
// The caller deletes what it gets. Operators are unrun unless a comment says otherwise. The local analyses are not
// operators: their results are ready at once. A null input is reported (VekOzmnull) and gives null.

PELMORA_EXPORT VekLocalAnalysis1D* VekCreateLocalAnalysis(VekSoftwareConfiguration* configuration,
                                                          const VekCurve* curve, const VekCrvParam& param);
// Starts from another analysis instead of geometry. A bare nullptr does not compile, since it fits
// the 1D and the 2D overload equally well.
PELMORA_EXPORT VekLocalAnalysis1D* VekCreateLocalAnalysis(const VekLocalAnalysis1D* other);
PELMORA_EXPORT VekLocalAnalysis2D* VekCreateLocalAnalysis(VekSoftwareConfiguration* configuration,
                                                          const VekSurface* surface, const VekSurParam& param);
PELMORA_EXPORT VekLocalAnalysis2D* VekCreateLocalAnalysis(const VekLocalAnalysis2D* other);
// Both surfaces have the same type and share one parameter, so a call that exchanges them still
// compiles: the reference comes first.
PELMORA_EXPORT VekLocalComparison2D* VekCreateLocalComparison2D(VekSoftwareConfiguration* configuration,
                                                                const VekSurface* reference, const VekSurface* surface,
                                                                const VekSurParam& param);
// This operator has run when the function returns.
PELMORA_EXPORT VekCleanedLocalAnalysis2D* CreateCleanedLocalAnalysis2D(VekGeoFactory* factory,
                                                                       VekSoftwareConfiguration* configuration,
                                                                       const VekSurface* surface,
                                                                       double maxDeformation);
PELMORA_EXPORT VekCheckCurve* VekCreateCheckCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                  const VekCurve* curve);
PELMORA_EXPORT VekCheckSurface* VekCreateCheckSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                      const VekSurface* surface);
PELMORA_EXPORT VekMaxCurveCurvature* VekCreateMaxCurveCurvature(VekGeoFactory* factory,
                                                                VekSoftwareConfiguration* configuration,
                                                                const VekCurve* curve, const VekCrvLimits& limits);
// The orientation has no default. A call with four arguments therefore selects the overload for a
// VekCurve, never this one.
PELMORA_EXPORT VekMaxCurveCurvature* VekCreateMaxCurveCurvature(VekGeoFactory* factory,
                                                                VekSoftwareConfiguration* configuration,
                                                                const VekPCurve* pcurve, const VekCrvLimits& limits,
                                                                short orientation);
PELMORA_EXPORT VekPCrvPatchAnalysis* VekCreatePCrvPatchAnalysis(VekSoftwareConfiguration* configuration,
                                                                const VekPCurve& pcurve, const VekCrvLimits& limits);
PELMORA_EXPORT VekSurNormal* VekCreateVekSurNormal(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekSurface* surface);
// Takes two groups of curve, surface and orientation. Keep each group together: the types repeat,
// so pcurve1 next to surface2 would compile too.
PELMORA_EXPORT VekEdgeCurveSharpnessCut* VekCreateEdgeSharpnessCut(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edgeCurve,
    const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, short side, const VekPCurve* pcurve1,
    const VekSurface* surface1, short orientation1, const VekPCurve* pcurve2, const VekSurface* surface2,
    short orientation2);
// No curve is passed here, so the operator must get its input through its own interface before it
// runs.
PELMORA_EXPORT VekConcatenateEdgeCurves* VekCreateConcatenateEdgeCurves(VekGeoFactory* factory,
                                                                        VekSoftwareConfiguration* configuration);
