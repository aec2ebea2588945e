#pragma once

#include <cstddef>
#include <span>

class VekSurface;

// The last digit to which all numbers were rounded; 0 where they keep all digits. Lengths that end well above the
// resolution were drawn like that, and are as exact. `step`: from each number to the next one that counts.
double VekFindLastDigit(std::span<const double> numbers, double resolution, size_t step = 1);

// So far a surface may lie beside the one that was meant, as its places and radii were typed with few decimals.
double VekFindTypedOff(const VekSurface& surface);
