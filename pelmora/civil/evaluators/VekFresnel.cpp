#include "VekFresnel.h"

#include <array>
#include <cmath>

namespace {

// Up to kTable, both integrals are series around the nearest of these nodes; beyond, their distance from the limit has
// an asymptotic expansion.
constexpr double kTable = 6, kStep = 1.0 / 16;
constexpr int kNodes = 97, kTerms = 14;
using Series = std::array<std::array<double, 2>, kTerms>;  // of (t - node), cosine first

// exp(i u^2) around a node: its derivative is 2 i u times itself. The series leads to the next node.
constexpr std::array<Series, kNodes> MakeTable() {
  std::array<Series, kNodes> table{};
  constexpr int kLong = 30;
  long double point[2] = {0, 0}, wave[2] = {1, 0};
  for (int node = 0; node < kNodes; ++node) {
    const long double u = node * static_cast<long double>(kStep);
    long double terms[kLong][2] = {{wave[0], wave[1]}};
    for (int n = 0; n + 1 < kLong; ++n)
      for (int i = 0; i < 2; ++i) {
        const long double before = n > 0 ? terms[n - 1][1 - i] : 0;
        terms[n + 1][i] = (i == 0 ? -2 : 2) * (u * terms[n][1 - i] + before) / (n + 1);
      }
    for (int i = 0; i < 2; ++i) {
      table[node][0][i] = static_cast<double>(point[i]);
      for (int n = 1; n < kTerms; ++n) table[node][n][i] = static_cast<double>(terms[n - 1][i] / n);
      long double integral = 0, next = 0;
      for (int n = kLong - 1; n >= 0; --n) {
        integral = (integral + terms[n][i] / (n + 1)) * static_cast<long double>(kStep);
        next = next * static_cast<long double>(kStep) + terms[n][i];
      }
      point[i] += integral;
      wave[i] = next;
    }
  }
  return table;
}
constexpr std::array<Series, kNodes> kSeries = MakeTable();

VekFresnel FarFrom0(double t) {
  constexpr double kLimit = 0.62665706865775012560;  // sqrt(pi / 8)
  const double square = t * t, c = std::cos(square), s = std::sin(square);
  // (i / 2t) exp(i t^2) (1 + 1 / (2i t^2) + 1 3 / (2i t^2)^2 + ...)
  double re = 0, im = 0, term = 1;
  for (int k = 0; k < 36 && std::fabs(term) > 1e-17; ++k) {
    switch (k % 4) {
      case 0:
        re += term;
        break;
      case 1:
        im -= term;
        break;
      case 2:
        re -= term;
        break;
      default:
        im += term;
    }
    term *= (2 * k + 1) / (2 * square);
  }
  const double f = 1 / (2 * t);
  return {kLimit + f * (s * re + c * im), kLimit - f * (c * re - s * im)};
}

}  // namespace

VekFresnel VekFresnel::At(double t) {
  const double size = std::fabs(t);
  VekFresnel result;
  if (size < kTable) {
    const int node = static_cast<int>(size * (1 / kStep) + 0.5);
    const double x = size - node * kStep, square = x * x;
    const Series& series = kSeries[node];
    double even[2] = {series[kTerms - 2][0], series[kTerms - 2][1]};
    double odd[2] = {series[kTerms - 1][0], series[kTerms - 1][1]};
    for (int k = kTerms - 4; k >= 0; k -= 2)
      for (int i = 0; i < 2; ++i) {
        even[i] = even[i] * square + series[k][i];
        odd[i] = odd[i] * square + series[k + 1][i];
      }
    result = {even[0] + x * odd[0], even[1] + x * odd[1]};
  } else {
    result = FarFrom0(size);
  }
  return t < 0 ? VekFresnel{-result.c, -result.s} : result;
}
