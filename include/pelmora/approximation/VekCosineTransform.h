#pragma once

#include "PelmoraExport.h"

// Computes the cosine transform of 16 samples, not normalised: out[k] is the sum of in[j] cos(pi k (j + 1/2) / 16).
// Large values at high k mean quick changes. For any other n, `out` stays unchanged.
PELMORA_EXPORT void VekCosineTransform1D(const double* in, int n, double* out);
// Transforms every row, then every column of the result.
PELMORA_EXPORT void VekCosineTransform2D(const double* in, int rows, int columns, double* out);
