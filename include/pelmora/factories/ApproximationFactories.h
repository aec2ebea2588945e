#pragma once

#include "MathNurbsDimension.h"
#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekLists.h"
#include "VekRawColl.h"

class VekApproxFunctionXByPiecewisePol;
class VekBreakPCurveImport;
class VekCheapApproxFunctionXByPiecewisePol;
class VekCheapApproximation;
class VekConicsAsNurbsComputation;
class VekCrvLimits;
class VekCurve;
class VekFrFApproxCurve;
class VekFrFApproxSurface;
class VekFrFMultiCurveApprox;
class VekFrFNurbsMultiForm;
class VekGeoFactory;
class VekKnotVector;
class VekMathFunctionX;
class VekMathFunctionXY;
class VekMathGridOfPoints;
class VekMathInterval;
class VekMathNurbsCurveTools;
class VekMathNurbsSurfaceTools;
class VekMathPlane;
class VekMathSetOfPoints;
class VekMathSetOfPointsND;
class VekNurbsCurveTools;
class VekNurbsSurfaceTools;
class VekPCurve;
class VekQuinticInterpolation;
class VekRegularApproxAndCuttingCurve;
class VekRegularApproxAndCuttingSurface;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurface;
class VekSurfaceImport;
class VekTolerance;

// These functions create the operators that approximate geometry by NURBS, and the tools that edit NURBS.
//
// The caller deletes the operator. With VekSkillRunNow it has run when the function returns; an error of that run is
// passed on, and the operator deleted. A null input is reported (VekOzmnull) and gives null.

PELMORA_EXPORT VekFrFApproxCurve* VekCreateFrFApproxCurve(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*,
                                                          const VekCrvLimits&, double tolerance, int threeD,
                                                          VekSkillValue);
PELMORA_EXPORT VekFrFApproxCurve* VekCreateFrFApproxCurve(VekGeoFactory*, VekSoftwareConfiguration*,
                                                          const VekMathFunctionX* x, const VekMathFunctionX* y,
                                                          const VekMathFunctionX* z, const VekMathInterval&,
                                                          double tolerance, VekSkillValue);
PELMORA_EXPORT VekFrFApproxCurve* VekCreateFrFApproxCurve(VekGeoFactory*, VekSoftwareConfiguration*,
                                                          const VekMathFunctionX* u, const VekMathFunctionX* v,
                                                          const VekMathInterval&, const VekSurface*, double tolerance,
                                                          VekSkillValue);

PELMORA_EXPORT VekFrFApproxSurface* VekCreateFrFApproxSurface(VekGeoFactory*, VekSoftwareConfiguration*,
                                                              const VekSurface*, const VekSurLimits&, double tolerance,
                                                              VekSkillValue);
PELMORA_EXPORT VekFrFApproxSurface* VekCreateFrFApproxSurface(VekGeoFactory*, VekSoftwareConfiguration*,
                                                              const VekMathFunctionXY* x, const VekMathFunctionXY* y,
                                                              const VekMathFunctionXY* z, const VekMathInterval& u,
                                                              const VekMathInterval& v, double tolerance,
                                                              VekSkillValue);

PELMORA_EXPORT VekFrFMultiCurveApprox* VekCreateMultiCurveApprox(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                 double tolerance, const VekListPtrVekCurve&,
                                                                 const VekListPtrVekCrvLimits&,
                                                                 const VekListPtrVekMathCurveFunction&,
                                                                 const VekRawColldouble& paramPairs, VekSkillValue);

PELMORA_EXPORT VekRegularApproxAndCuttingCurve* VekCreateApproxAndCuttingCurve(VekGeoFactory*,
                                                                               VekSoftwareConfiguration*,
                                                                               const VekCurve*, const VekCrvLimits&,
                                                                               int patchContinuity, int cutContinuity,
                                                                               double tolerance);

PELMORA_EXPORT VekRegularApproxAndCuttingSurface* VekCreateApproxAndCuttingSurface(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*, const VekSurLimits&, int patchContinuity,
    int cutContinuity, double tolerance);

PELMORA_EXPORT VekCheapApproximation* VekCreateCheapApproximation(VekSoftwareConfiguration*, int n, double a, double b,
                                                                  VekMathFunctionX** functions, double tolerance);

PELMORA_EXPORT VekCheapApproxFunctionXByPiecewisePol* VekCreateCheapApproxFunctionXByPiecewisePol(
    VekSoftwareConfiguration*, int n, VekMathFunctionX** functions, const VekMathInterval&, double tolerance,
    const VekTolerance&);

PELMORA_EXPORT VekApproxFunctionXByPiecewisePol* CreateApproxFunctionXByPiecewisePol(
    VekSoftwareConfiguration*, const VekMathFunctionX*, const VekMathInterval&, double tolerance, const VekTolerance&);

PELMORA_EXPORT VekBreakPCurveImport* VekCreateBreakPCurveImport(VekSoftwareConfiguration*, VekFrFNurbsMultiForm*,
                                                                int nU, const double* knotsU, int nV,
                                                                const double* knotsV, const VekTolerance&);
PELMORA_EXPORT VekBreakPCurveImport* VekCreateBreakPCurveImport(VekSoftwareConfiguration*, const VekPCurve*,
                                                                VekSurfaceImport*);

PELMORA_EXPORT VekMathNurbsCurveTools* VekCreateMathNurbsCurveTools(const VekKnotVector&, int isRational,
                                                                    const VekMathSetOfPoints&,
                                                                    MathNurbsDimension dimension,
                                                                    const double* weights);

PELMORA_EXPORT VekMathNurbsSurfaceTools* VekCreateMathNurbsSurfaceTools(const VekKnotVector&, const VekKnotVector&,
                                                                        int isRational, const VekMathGridOfPoints&,
                                                                        const double* weights);

PELMORA_EXPORT VekNurbsCurveTools* VekCreateNurbsCurveTools(VekGeoFactory*, VekSoftwareConfiguration*, const VekCurve*);

PELMORA_EXPORT VekNurbsSurfaceTools* VekCreateNurbsSurfaceTools(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                const VekSurface*);

PELMORA_EXPORT VekConicsAsNurbsComputation* VekCreateConicsAsNurbsComputation(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                              const VekMathPlane&);

PELMORA_EXPORT VekQuinticInterpolation* VekPrivCreateCrvQuinticInterpolation(
    VekGeoFactory*, VekSoftwareConfiguration*, const VekMathSetOfPointsND*, const double* params,
    VekMathSetOfPointsND* d1, VekMathSetOfPointsND* d2, const int* flags, int option);
