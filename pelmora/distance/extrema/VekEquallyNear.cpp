/*
 * Puts pairs of places in an order by their parameters that rounding hardly upsets: values within
 * a thousandth of the range count as equal, and the next parameter decides. On a closed range the
 * end counts as the beginning.
 */
#include "VekEquallyNear.h"

#include <algorithm>
#include <cmath>

static constexpr double kSame = 1e-3;  // of the range: where the distance hardly varies, places are uncertain

static double GetSame(const VekCreasedDescent::Variable& variable) {
  return kSame * (variable.stretches.back() - variable.stretches.front());
}

// At the closing point, a closed one begins.
static double GetOrder(double value, const VekCreasedDescent::Variable& variable) {
  // On a closed range from 0 to 10 the margin is 0.01, so 9.995 becomes 0 while 9.98 stays.
  return variable.isClosed && value >= variable.stretches.back() - GetSame(variable) ? variable.stretches.front()
                                                                                     : value;
}

double VekGetLastBefore(double value, const VekCreasedDescent::Variable& variable) {
  return GetOrder(value, variable) + GetSame(variable);
}

bool VekComesFirst(const double* places, const double* others,
                   const std::vector<VekCreasedDescent::Variable>& variables) {
  const size_t n = variables.size();
  double same = 0;
  std::vector<double> x[2];
  for (size_t k = 0; k < n; ++k) {
    // The widest margin serves for all variables.
    same = std::max(same, GetSame(variables[k]));
    x[0].push_back(GetOrder(places[k], variables[k])), x[1].push_back(GetOrder(others[k], variables[k]));
  }
  const auto compare = [&](double a, double b) { return std::fabs(a - b) <= same ? 0 : a < b ? -1 : 1; };
  // The two values of each parameter are sorted, so (3, 7) and (7, 3) tie here, and the plain
  // order below decides.
  if (n == 4)  // u and v of two surfaces
    for (const size_t k : {0, 1}) {
      const auto [low, high] = std::minmax({x[0][k], x[0][k + 2]});
      const auto [lowOther, highOther] = std::minmax({x[1][k], x[1][k + 2]});
      if (const int order = compare(low, lowOther)) return order < 0;
      if (const int order = compare(high, highOther)) return order < 0;
    }
  for (size_t k = 0; k < n; ++k)
    if (const int order = compare(x[0][k], x[1][k])) return order < 0;
  return false;
}

bool VekComesFirst(const double place[2], const double other[2], const double widths[2]) {
  // The second parameter decides only where the first ones tie. Equal places give false.
  const int k = std::fabs(place[0] - other[0]) > kSame * widths[0] ? 0 : 1;
  return place[k] < other[k] - kSame * widths[k];
}
