#pragma once

#include "VekMathSmallArray.h"

// Arithmetic on bare arrays of Bernstein coefficients over the unit interval: n + 1 of them for degree n, at most 24.
// Callers must check the degrees.
namespace VekBernstein {

inline constexpr int kMaxDegree = 24, kMostCoefficients = kMaxDegree + 1;
inline constexpr double kRounding = 0x1p-53;  // of one operation

const double* Binomials(int n);  // n over 0 to n
const double* InverseBinomials(int n);

double LargestOf(const double* b, int n);  // absolute value of a coefficient
double Eval(const double* b, int n, double s);
void GetShares(int n, double s, double* shares);  // of each coefficient in the value there
// Of n + 1 rows of m + 1 coefficients, each of which begins a step behind the last one.
void SumRows(const double* b, int n, int step, int m, const double* shares, double* sums);
// The value of a polynomial of u and v (see SplitPatch), by the shares of both.
double SumPatch(const double* b, const int degree[2], const double* u, const double* v);
// What is left of it where u (0) or v (1) has a value: a polynomial of the other one.
void FixInPatch(const double* b, const int degree[2], int fixed, double s, double* line);
void EvalWithSlope(const double* b, int n, double s, double& value, double& slope);
void EvalQuarters(const double* b, int n, double values[2], double slopes[2]);  // at 1/4 and 3/4
void EvalTwoDerivatives(const double* b, int n, double s, double out[3]);
// The two halves at s, each over its own unit interval. `left` may be b itself.
void Split(const double* b, int n, double s, double* left, double* right);
// Those of a polynomial of u and v, cut across u (0) or v (1). Its coefficients are ordered by u and then by v.
void SplitPatch(const double* b, const int degree[2], int across, double s, double* left, double* right);
// The same polynomial with m >= n. In place when out is b.
void Elevate(const double* b, int n, int m, double* out);
void Product(const double* a, int n, const double* b, int m, double* out);
void Derivative(const double* b, int n, double* out);  // degree n - 1, or the constant 0
// From the sum of c[k] x^k for x from low to high. Uses the powers about the middle, so that no digits are lost. For
// powers of x - x0 give the ends less x0: far from 0 these differences are exact, but a middle would not be.
void FromPowers(const double* c, int n, double low, double high, double* b);
// How much a coefficient of FromPowers may be off by rounding, relative to the sum of |c[k] x^k| at the farther end.
inline double GetRoundingOfPowers(int n) { return (3 * n + 2) * 0x1p-53; }

// The polynomial through samples at the Chebyshev-Lobatto points (see LobattoPoint). Without slopes: n values, degree
// n - 1, n <= 25. With slopes (per unit interval): degree 2n - 1, n <= 12.
void Interpolate(const double* values, const double* slopes, int n, double* b);
double LobattoPoint(int n, int i);  // from 0 to 1
// That of u and v, through samples at these points of both, ordered as its coefficients. In place when b is values.
void InterpolatePatch(const double* values, const int degree[2], double* b);

// A point of a decomposition of a polynomial.
struct Node {
  enum Kind { Border, Extremum, Inflection };
  double s, value;
  Kind kind;
};
using Nodes = VekMathSmallArray<Node, 40>;

// Counts the changes of sign along the coefficients. The polynomial has that many zeros, or fewer by an even number,
// also when it is shifted by up to the band. Returns -1 when a coefficient lies within the band.
int CountClearChanges(const double* b, int n, double band);
// Appends the points between which the polynomial is monotone, both ends of the unit interval included, increasing.
// Where its values surely lie outside [low, high] it may leave out extrema. Differences below `noise` are ignored.
// Returns false when the allowed work was not enough; some pieces are then not monotone.
bool MonotonePieces(const double* b, int n, double low, double high, double noise, Nodes& nodes);

// A zero of a polynomial that has opposite signs at s0 and s1, to rounding or to `accuracy`.
double FindZero(const double* b, int n, double s0, double s1, double accuracy, double* slope = nullptr);

}  // namespace VekBernstein
