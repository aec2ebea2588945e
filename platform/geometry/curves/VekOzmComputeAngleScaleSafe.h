#pragma once

#include "PelmoraExport.h"

class VekTolerance;

// Moves an arc value (angle times radius) by whole multiples of `width` into [low, low + width]. A value within the
// parametric epsilon of an end is that end.
PELMORA_EXPORT double VekOzmComputeAngleScaleSafe(const VekTolerance& tolerance, double arcValue, double low,
                                                  double width);
PELMORA_EXPORT void VekOzmComputeAngleScaleSafe(const VekTolerance& tolerance, double arcValue, double low,
                                                double width, double& out);
