/*
 * Computes the unscaled cosine transform of 16 values, or of a 16 by 16 block by transforming its
 * rows and then its columns. Other sizes return at once and leave the output untouched.
 */
#include "pelmora/approximation/VekCosineTransform.h"

#include <array>
#include <cmath>
#include <vector>

#include "VekMathConstants.h"

static constexpr int kLength = 16;

// The arrays must not overlap: out is written while in is still being read.
void VekCosineTransform1D(const double* in, int n, double* out) {
  if (n != kLength) return;
  // cos(pi i / 32): which is enough for all sums.
  static const std::array<double, 4 * kLength> cosines = [] {
    std::array<double, 4 * kLength> table;
    for (int i = 0; i < 4 * kLength; ++i) table[i] = std::cos(VekPI * i / (2 * kLength));
    return table;
  }();
  for (int k = 0; k < kLength; ++k) {
    out[k] = 0;
    // The table covers one full turn in 64 steps, so the angle wraps: k = 15 and j = 15 give 465,
    // which is entry 17.
    for (int j = 0; j < kLength; ++j) out[k] += in[j] * cosines[k * (2 * j + 1) % (4 * kLength)];
  }
}

void VekCosineTransform2D(const double* in, int rows, int columns, double* out) {
  if (rows != kLength || columns != kLength) return;
  for (int i = 0; i < rows; ++i) VekCosineTransform1D(in + i * columns, columns, out + i * columns);
  std::vector<double> column(rows), transformed(rows);
  for (int j = 0; j < columns; ++j) {
    // A column is not contiguous and cannot be transformed in place, hence the two buffers.
    for (int i = 0; i < rows; ++i) column[i] = out[i * columns + j];
    VekCosineTransform1D(column.data(), rows, transformed.data());
    for (int i = 0; i < rows; ++i) out[i * columns + j] = transformed[i];
  }
}
