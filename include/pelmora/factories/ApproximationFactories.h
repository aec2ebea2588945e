/*
 * Hands out approximation operators and NURBS editing tools, with the input given either as
 * existing geometry or as bare functions over an interval. Where there is a skill argument, it
 * decides the order of work: with VekSkillRunNow the results can be read at once, but settings
 * that must precede the run come too late; otherwise the caller makes its settings, calls Run and
 * then reads. The functions without a skill offer no way to ask for that run in the call. The
 * tools at the end start from knots, points and weights, or from a curve or surface.
 */
#pragma once

#include "MathNurbsDimension.h"
#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekLists.h"
#include "VekRawColl.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/RecognitionFactories.h"

// Only types used through pointers and references can be declared this way. VekSkillValue and
// MathNurbsDimension are passed by value, so callers need their full definitions, which the
// includes have to supply.
class VekApproxFunctionXByPiecewisePol;
class VekBreakPCurveImport;
class VekCheapApproxFunctionXByPiecewisePol;
class VekCheapApproximation;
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
class VekMathSetOfPoints;
class VekNurbsCurveTools;
class VekNurbsSurfaceTools;
class VekPCurve;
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

// `threeD`: 1 gives a curve in space also for one on a surface.
PELMORA_EXPORT VekFrFApproxCurve* VekCreateFrFApproxCurve(VekGeoFactory* factory,
                                                          VekSoftwareConfiguration* configuration,
                                                          const VekCurve* curve, const VekCrvLimits& limits,
                                                          double tolerance, int threeD, VekSkillValue skill);
// Builds the curve from three coordinate functions over one common interval. The fifth argument
// separates this overload from the next, which also has eight: here it is a third function, there
// the interval.
PELMORA_EXPORT VekFrFApproxCurve* VekCreateFrFApproxCurve(VekGeoFactory* factory,
                                                          VekSoftwareConfiguration* configuration,
                                                          const VekMathFunctionX* x, const VekMathFunctionX* y,
                                                          const VekMathFunctionX* z, const VekMathInterval& interval,
                                                          double tolerance, VekSkillValue skill);
// Describes the curve by u and v on the support surface. Unlike the first overload, it has no
// threeD argument, so a curve in space cannot be requested in this call.
PELMORA_EXPORT VekFrFApproxCurve* VekCreateFrFApproxCurve(VekGeoFactory* factory,
                                                          VekSoftwareConfiguration* configuration,
                                                          const VekMathFunctionX* u, const VekMathFunctionX* v,
                                                          const VekMathInterval& interval, const VekSurface* support,
                                                          double tolerance, VekSkillValue skill);

// 64 patches along u and v are the most by default. A surface with more waves, such as a twisted wire, then misses the
// tolerance, and only GetDeviation tells: create the operator unrun, and call SetMaxNbPatches(0, 0) before Run.
PELMORA_EXPORT VekFrFApproxSurface* VekCreateFrFApproxSurface(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekSurface* surface, const VekSurLimits& limits,
                                                              double tolerance, VekSkillValue skill);
// The three functions share one rectangle, the u interval by the v interval. Both intervals have
// the same type, so exchanging them compiles and describes another region. Pass a skill other than
// VekSkillRunNow if the operator needs settings before its run.
PELMORA_EXPORT VekFrFApproxSurface* VekCreateFrFApproxSurface(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekMathFunctionXY* x, const VekMathFunctionXY* y,
                                                              const VekMathFunctionXY* z, const VekMathInterval& u,
                                                              const VekMathInterval& v, double tolerance,
                                                              VekSkillValue skill);

// One tolerance and one skill hold for the whole set of curves. The limits are a list of objects,
// but paramPairs is a flat list of numbers, so the compiler cannot notice a missing half of a
// pair.
PELMORA_EXPORT VekFrFMultiCurveApprox* VekCreateMultiCurveApprox(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, double tolerance, const VekListPtrVekCurve& curves,
    const VekListPtrVekCrvLimits& limits, const VekListPtrVekMathCurveFunction& functions,
    const VekRawColldouble& paramPairs, VekSkillValue skill);

// The continuity in the patches comes before the one at the cuts.
// VekOffsetOperator::SetApproximation takes them the other way round, after the tolerance; as both
// are plain integers, a call with the wrong order compiles.
PELMORA_EXPORT VekRegularApproxAndCuttingCurve* VekCreateApproxAndCuttingCurve(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve, const VekCrvLimits& limits,
    int patchContinuity, int cutContinuity, double tolerance);

PELMORA_EXPORT VekRegularApproxAndCuttingSurface* VekCreateApproxAndCuttingSurface(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
    const VekSurLimits& limits, int patchContinuity, int cutContinuity, double tolerance);

// The array of functions carries no length, so n must not be larger than the number of pointers in
// it. Here the interval is given by two numbers; the next function takes a VekMathInterval, after
// the array.
PELMORA_EXPORT VekCheapApproximation* VekCreateCheapApproximation(VekSoftwareConfiguration* configuration, int n,
                                                                  double a, double b, VekMathFunctionX** functions,
                                                                  double tolerance);

PELMORA_EXPORT VekCheapApproxFunctionXByPiecewisePol* VekCreateCheapApproxFunctionXByPiecewisePol(
    VekSoftwareConfiguration* configuration, int n, VekMathFunctionX** functions, const VekMathInterval& interval,
    double tolerance, const VekTolerance& unused);

// Takes a single function, where the two functions above take an array of n. The number is the
// tolerance of the approximation; lengths is a separate VekTolerance.
PELMORA_EXPORT VekApproxFunctionXByPiecewisePol* CreateApproxFunctionXByPiecewisePol(
    VekSoftwareConfiguration* configuration, const VekMathFunctionX* function, const VekMathInterval& interval,
    double tolerance, const VekTolerance& lengths);

// Each count stands before its array and must match it, as the arrays carry no length: three knots
// along u need nU = 3. The curve is not const, so do not count on it staying unchanged.
PELMORA_EXPORT VekBreakPCurveImport* VekCreateBreakPCurveImport(VekSoftwareConfiguration* configuration,
                                                                VekFrFNurbsMultiForm* curve, int nU,
                                                                const double* knotsU, int nV, const double* knotsV,
                                                                const VekTolerance& tolerance);
PELMORA_EXPORT VekBreakPCurveImport* VekCreateBreakPCurveImport(VekSoftwareConfiguration* configuration,
                                                                const VekPCurve* curve, VekSurfaceImport* unused);

// A rational curve has one weight per control point, so weights must hold as many values as there
// are points. The knots must fit as well: a curve of degree 3 with 6 points has 6 + 3 + 1 = 10
// knots, counted with their multiplicities.
PELMORA_EXPORT VekMathNurbsCurveTools* VekCreateMathNurbsCurveTools(const VekKnotVector& knots, int isRational,
                                                                    const VekMathSetOfPoints& points,
                                                                    MathNurbsDimension dimension,
                                                                    const double* weights);

// A rational surface has one weight per point of the grid: 4 by 5 points need 20 weights. They
// come as one flat array, so their order has to agree with that of the grid, which the types
// cannot check.
PELMORA_EXPORT VekMathNurbsSurfaceTools* VekCreateMathNurbsSurfaceTools(const VekKnotVector& u, const VekKnotVector& v,
                                                                        int isRational, const VekMathGridOfPoints& grid,
                                                                        const double* weights);

// Accepts any VekCurve, so the compiler does not ensure that it is a NURBS curve. The same holds
// for the surface below.
PELMORA_EXPORT VekNurbsCurveTools* VekCreateNurbsCurveTools(VekGeoFactory* factory,
                                                            VekSoftwareConfiguration* configuration,
                                                            const VekCurve* curve);

PELMORA_EXPORT VekNurbsSurfaceTools* VekCreateNurbsSurfaceTools(VekGeoFactory* factory,
                                                                VekSoftwareConfiguration* configuration,
                                                                const VekSurface* surface);
