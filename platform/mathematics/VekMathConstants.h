#pragma once

#include "VekMathAxis.h"
#include "VekMathVector2D.h"

// The constants of the whole system. They are initialised before any dynamic initialiser runs.
inline constexpr double VekPI = 3.14159265358979323846, Vek2PI = 2 * VekPI, VekPIBY2 = VekPI / 2,
                        VekSQRT2 = 1.41421356237309504880, VekDegreeToRadian = VekPI / 180,
                        VekRadianToDegree = 180 / VekPI;
// Larger than any squared distance in a model. Finite on purpose: it is multiplied, squared, negated and streamed.
inline constexpr double VekMathInfinite = 1e15;
inline constexpr double VekEpsg = 1e-6;  // the small length of the default tolerance
inline constexpr double VekdoubleMax = 1.7976931348623157e308;
// Steps of finite differences, to be multiplied by the scale.
inline constexpr double VekMathh1 = 1e-4, VekMathh2 = 1e-3, VekMathh3 = 1e-6;

// A fixed length in code that has no tolerance object: the value times the scale of the default tolerance, which is 1.
constexpr double VekHardTol(double value) { return value; }

inline constexpr VekMathPoint VekMathO;
inline constexpr VekMathVector VekMathI{1, 0, 0}, VekMathJ{0, 1, 0}, VekMathK{0, 0, 1};
inline constexpr VekMathVector2D VekMathI2D{1, 0}, VekMathJ2D{0, 1};
inline constexpr VekMathAxis VekMathOIJK;
