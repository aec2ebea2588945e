#pragma once

#include "PelmoraExport.h"
#include "VekMathDiagnostic.h"

class VekMathAttrList;
class VekMathAttrScaleOption;
class VekMathFunctionX;
class VekMathInterval;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekTolerance;

// All roots of the closed interval, each once, increasing; the set is emptied first.
//
// - A root at an end, or within the root accuracy outside it, is given at the end exactly.
// - Changes of sign across poles, jumps and values of failure (+-VekMathInfinite) are no roots.
// - A change of sign beyond rounding noise is a root, however small the function is around it.
// - Touching without a change of sign is one root where |f| is within the zero tolerance: "AbsoluteTolerance", else a
//   bound from the model scale and the function's size.
// - Over a stretch on which the function is null, the stretch's two ends are the roots.
//
// VekMathNullFunction and no root: |f| is within the zero tolerance on the whole interval. VekMathOK and no root:
// there is none, as for a constant that is not 0. VekMathInvalidDomain: an end that is infinite or not a number, or a
// set of another dimension than 1. VekMathNoConvergence: no finite value in the interval. VekMathMaxIteration: the
// roots found are given, but the work allowed ended before the rest of the interval was excluded. The integer has no
// effect.
PELMORA_EXPORT VekMathDiagnostic SolveFunctionX(const VekMathFunctionX&, const VekMathInterval&,
                                                VekMathSetOfPointsND& roots, const VekMathAttrList* = nullptr,
                                                int option = 1, VekSoftwareConfiguration* = nullptr);
PELMORA_EXPORT VekMathDiagnostic SolveFunctionX(const VekMathFunctionX*, const VekMathInterval&,
                                                VekMathSetOfPointsND& roots, const VekMathAttrList* = nullptr,
                                                int option = 1, VekSoftwareConfiguration* = nullptr);

// The range of the function over the interval.
PELMORA_EXPORT VekMathInterval ComputeOptimalImageFunctionX(const VekMathFunctionX&, const VekMathInterval&,
                                                            const VekTolerance&,
                                                            const VekMathAttrScaleOption* = nullptr, int option = 0,
                                                            VekSoftwareConfiguration* = nullptr);

// Finds one root in the domain near the start `t`. Whatever the diagnostic is, t is then finite and inside the domain:
// the point with the least |f| found. `endValues` is only a hint, and need not be correct.
PELMORA_EXPORT VekMathDiagnostic SolveNewtonFunctionX(const VekMathFunctionX&, const VekMathInterval& domain,
                                                      const VekMathInterval& endValues, int option, double& t,
                                                      const VekTolerance&, const VekMathAttrScaleOption*,
                                                      VekSoftwareConfiguration*);
PELMORA_EXPORT VekMathDiagnostic SolveNewtonFunctionX(const VekMathFunctionX*, const VekMathInterval& domain,
                                                      const VekMathInterval& endValues, int option, double& t,
                                                      const VekTolerance&, const VekMathAttrScaleOption*,
                                                      VekSoftwareConfiguration*);
// See VekMathSolveX::SolveNewtonWithInit.
PELMORA_EXPORT VekMathDiagnostic SolveNewtonWithInitFunctionX(const VekMathFunctionX&, const VekMathInterval& domain,
                                                              double start, const VekMathAttrList*,
                                                              VekSoftwareConfiguration*, double& root);
PELMORA_EXPORT VekMathDiagnostic SolveNewtonWithInitFunctionX(const VekMathFunctionX*, const VekMathInterval& domain,
                                                              double start, const VekMathAttrList*,
                                                              VekSoftwareConfiguration*, double& root);
