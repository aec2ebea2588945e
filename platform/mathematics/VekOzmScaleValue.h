#pragma once

#include "PelmoraExport.h"
#include "VekTolerance.h"

// The scale at which replays shall run, from the debug variable "OzmScaleValue". Always assigns `value`: the number
// when it is positive, with its category as the answer; otherwise 0 and category 0.
PELMORA_EXPORT VekOzmScaleCategory ReadVekOzmScaleCategoryEnvValue(double& value);
// Whether such a scale is asked for.
PELMORA_EXPORT bool IsOzmScaleValue_Activated();
