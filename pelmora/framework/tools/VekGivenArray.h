#pragma once

#include "VekMathParts.h"
#include "VekOzmnull.h"

// Constructors of equations read arrays of a caller. One that is missing is reported, and zeros stand in its place.
inline const double* VekGivenArray(const double* numbers) {
  static constexpr double kZeros[4] = {0, 0, 0, 0};
  if (!numbers) VekOzmnull();
  return numbers ? numbers : kZeros;
}

// The same for three functions.
template <class F>
const F* const* VekGivenArray(const F* const* functions) {
  struct Zeros {
    const F* of[3] = {nullptr, nullptr, nullptr};
    Zeros() {
      for (const F*& part : of) VekMathGetNeutralPart(part);
    }
  };
  static const Zeros zeros;
  if (!functions) VekOzmnull();
  return functions ? functions : zeros.of;
}
