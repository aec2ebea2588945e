#pragma once

#include "VekMathInterval.h"

// Returns the range of amplitude * cos(x) for x in [low, high], rounded outward.
VekMathInterval VekCosineImage(double amplitude, double low, double high);
