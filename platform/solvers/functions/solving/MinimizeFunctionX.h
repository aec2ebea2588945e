#pragma once

#include "PelmoraExport.h"
#include "VekMathDiagnostic.h"

class VekMathAttrList;
class VekMathFunctionX;
class VekMathInterval;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;

// The minima (maxima) over the closed interval, each once, increasing; the set is emptied first. Without a selection
// all local ones, those at the ends included; "AbsoluteExtremum" keeps the best (equal values: the lowest parameter),
// "InteriorExtremum" those where the derivative vanishes, "LimitValue" those that respect the limit. A flat valley
// gives its middle.
//
// VekMathConstantFunction: constant within the tolerance; the set holds the interval's start when its value respects
// the limit. VekMathNoConvergence: no finite value in the interval. VekMathInvalidDomain, VekMathMaxIteration: as for
// roots.
PELMORA_EXPORT VekMathDiagnostic MinimizeFunctionX(const VekMathFunctionX&, const VekMathInterval&,
                                                   VekMathSetOfPointsND& minima, const VekMathAttrList* = nullptr,
                                                   VekSoftwareConfiguration* = nullptr);
PELMORA_EXPORT VekMathDiagnostic MinimizeFunctionX(const VekMathFunctionX*, const VekMathInterval&,
                                                   VekMathSetOfPointsND& minima, const VekMathAttrList* = nullptr,
                                                   VekSoftwareConfiguration* = nullptr);
PELMORA_EXPORT VekMathDiagnostic MaximizeFunctionX(const VekMathFunctionX&, const VekMathInterval&,
                                                   VekMathSetOfPointsND& maxima, const VekMathAttrList* = nullptr,
                                                   VekSoftwareConfiguration* = nullptr);
PELMORA_EXPORT VekMathDiagnostic MaximizeFunctionX(const VekMathFunctionX*, const VekMathInterval&,
                                                   VekMathSetOfPointsND& maxima, const VekMathAttrList* = nullptr,
                                                   VekSoftwareConfiguration* = nullptr);
