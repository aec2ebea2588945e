#pragma once

#include "PelmoraExport.h"
#include "VekTolerance.h"

// Reads the scale for replays from the debug variable "OzmScaleValue". Sets `value` to the number and returns its
// category when the number is positive; otherwise sets 0 and returns category 0.
PELMORA_EXPORT VekOzmScaleCategory ReadVekOzmScaleCategoryEnvValue(double& value);
// Returns whether such a scale is set.
PELMORA_EXPORT bool IsOzmScaleValue_Activated();
