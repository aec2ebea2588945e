#pragma once

#include "PelmoraExport.h"
#include "VekMathDiagnostic.h"

class VekMathAttrList;
class VekMathAttrScaleOption;
class VekMathFunctionXY;
class VekMathInterval2D;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekTolerance;

// The minima (maxima) over the closed box, the best value first, equal values by x, then y; the set is emptied first.
// The selections are those of MinimizeFunctionX; "GridGlobalOptimum" keeps only the best one. For a constant function
// the result is VekMathConstantFunction, and the set holds the low corner when it respects the limit.
PELMORA_EXPORT VekMathDiagnostic MinimizeFunctionXY(const VekMathFunctionXY&, const VekMathInterval2D&,
                                                    VekMathSetOfPointsND& minima, const VekMathAttrList* = nullptr,
                                                    VekSoftwareConfiguration* = nullptr);
PELMORA_EXPORT VekMathDiagnostic MinimizeFunctionXY(const VekMathFunctionXY*, const VekMathInterval2D&,
                                                    VekMathSetOfPointsND& minima, const VekMathAttrList* = nullptr,
                                                    VekSoftwareConfiguration* = nullptr);
PELMORA_EXPORT VekMathDiagnostic MaximizeFunctionXY(const VekMathFunctionXY&, const VekMathInterval2D&,
                                                    VekMathSetOfPointsND& maxima, const VekMathAttrList* = nullptr,
                                                    VekSoftwareConfiguration* = nullptr);
PELMORA_EXPORT VekMathDiagnostic MaximizeFunctionXY(const VekMathFunctionXY*, const VekMathInterval2D&,
                                                    VekMathSetOfPointsND& maxima, const VekMathAttrList* = nullptr,
                                                    VekSoftwareConfiguration* = nullptr);

// Goes from (x, y) to a minimum inside the box, where the gradient vanishes. Returns false, with x and y unchanged,
// when there is none.
PELMORA_EXPORT bool MinimizeNewtonFunctionXY(const VekMathFunctionXY&, double& x, double& y, double xLow, double xHigh,
                                             double yLow, double yHigh, const VekTolerance&,
                                             const VekMathAttrScaleOption*, VekSoftwareConfiguration*);
