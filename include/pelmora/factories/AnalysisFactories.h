#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekPGMSurfaceCurvatureFunction.h"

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
class VekMathDirection;
class VekMathFunctionX;
class VekMathFunctionXY;
class VekMaxCurveCurvature;
class VekPCrvPatchAnalysis;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSoftwareConfiguration;
class VekSurNormal;
class VekSurParam;
class VekSurface;
class VekSurfaceCurvatureFunction;
class VekSurfaceCurvatureFunctionFast;
class VekTolerance;

// These functions create the operators that measure how curves and surfaces bend, and check whether they are sound.
//
// The caller deletes what it gets. Operators are unrun unless a comment says otherwise. The local analyses are not
// operators: their results are ready at once. A null input is reported (VekOzmnull) and gives null.

PELMORA_EXPORT VekLocalAnalysis1D* VekCreateLocalAnalysis(VekSoftwareConfiguration*, const VekCurve*,
                                                          const VekCrvParam&);
PELMORA_EXPORT VekLocalAnalysis1D* VekCreateLocalAnalysis(const VekLocalAnalysis1D*);
PELMORA_EXPORT VekLocalAnalysis2D* VekCreateLocalAnalysis(VekSoftwareConfiguration*, const VekSurface*,
                                                          const VekSurParam&);
PELMORA_EXPORT VekLocalAnalysis2D* VekCreateLocalAnalysis(const VekLocalAnalysis2D*);
PELMORA_EXPORT VekLocalComparison2D* VekCreateLocalComparison2D(VekSoftwareConfiguration*, const VekSurface* reference,
                                                                const VekSurface*, const VekSurParam&);
// This operator has run when the function returns.
PELMORA_EXPORT VekCleanedLocalAnalysis2D* CreateCleanedLocalAnalysis2D(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                       const VekSurface*, double maxDeformation);
PELMORA_EXPORT VekCheckCurve* VekCreateCheckCurve(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*);
PELMORA_EXPORT VekCheckSurface* VekCreateCheckSurface(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*);
PELMORA_EXPORT VekMaxCurveCurvature* VekCreateMaxCurveCurvature(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                const VekCurve*, const VekCrvLimits&);
PELMORA_EXPORT VekMaxCurveCurvature* VekCreateMaxCurveCurvature(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                const VekPCurve*, const VekCrvLimits&,
                                                                short orientation);
PELMORA_EXPORT VekPCrvPatchAnalysis* VekCreatePCrvPatchAnalysis(VekSoftwareConfiguration*, const VekPCurve&,
                                                                const VekCrvLimits&);
PELMORA_EXPORT VekSurNormal* VekCreateVekSurNormal(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*);
PELMORA_EXPORT VekEdgeCurveSharpnessCut* VekCreateEdgeSharpnessCut(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                   const VekEdgeCurve*, const VekPointOnEdgeCurve*,
                                                                   const VekPointOnEdgeCurve*, short side,
                                                                   const VekPCurve*, const VekSurface*, short,
                                                                   const VekPCurve*, const VekSurface*, short);
PELMORA_EXPORT VekConcatenateEdgeCurves* VekCreateConcatenateEdgeCurves(VekGeoFactory*, VekSoftwareConfiguration*);
PELMORA_EXPORT VekSurfaceCurvatureFunction* CreateSurfaceCurvatureFunction(const VekMathFunctionXY* x,
                                                                           const VekMathFunctionXY* y,
                                                                           const VekMathFunctionXY* z,
                                                                           const VekTolerance&, VekCurvatureType);
PELMORA_EXPORT VekSurfaceCurvatureFunctionFast* CreateSurfaceCurvatureFunctionFast(const VekMathFunctionXY* x,
                                                                                   const VekMathFunctionXY* y,
                                                                                   const VekMathFunctionXY* z,
                                                                                   const VekTolerance&,
                                                                                   VekCurvatureType);
PELMORA_EXPORT VekMathFunctionX* CreateTabulatedCylCurvatureFunction(const VekCurve* directrix,
                                                                     const VekMathDirection&);
