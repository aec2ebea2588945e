// Enclosures and extents of B-spline patches.

#include <algorithm>
#include <cmath>

#include "VekBSpline.h"
#include "VekMathBox.h"
#include "VekMathVector.h"
#include "VekNurbsData.h"
#include "VekNurbsPatches.h"
#include "VekSurface.h"
#include "VekSurfaceJet.h"

namespace {

constexpr int kMax = VekNurbsPatches::kMaxPowerDegree + 1;
// Squaring a form of degree 9 gives degree 18, hence 19 coefficients in each direction.
constexpr int kMaxProduct = 2 * VekNurbsPatches::kMaxPowerDegree + 1;
constexpr int kLargest = VekNurbsData::kMaxDegree + 1;

// Power coefficients on [-1, 1] into Bernstein coefficients, for every degree up to products of two power forms.
struct BernsteinTables {
  // Bernstein coefficient k is the sum of rows[n][k][i] times power coefficient i. The factors are
  // means of products of 1 and -1 and so lie in [-1, 1]; the noise bounds below rest on that.
  double rows[kMaxProduct][kMaxProduct][kMaxProduct];  // [degree][coefficient][power]
  BernsteinTables() {
    for (int n = 0; n < kMaxProduct; ++n)
      for (int k = 0; k <= n; ++k) {
        // The coefficient of x^i is the mean product of i out of n values, k of them 1 and the others -1.
        double sums[kMaxProduct + 1] = {1};
        // Downwards in i, so that a value enters each product at most once. For n = 2, k = 1 the
        // values 1 and -1 give the sums 1, 0, -1; divided by 1, 2, 1 they say that x^2 has the
        // middle coefficient -1.
        for (int value = 0; value < n; ++value)
          for (int i = value + 1; i > 0; --i) sums[i] += (value < k ? 1 : -1) * sums[i - 1];
        double choose = 1;
        for (int i = 0; i <= n; ++i) {
          rows[n][k][i] = sums[i] / choose;
          // The next binomial coefficient of n: 1, 4, 6, 4, 1 for n = 4.
          choose = choose * (n - i) / (i + 1);
        }
      }
  }
};
const BernsteinTables& GetTables() {
  // Built by the first caller; the language makes other threads wait until that is finished.
  static const BernsteinTables tables;
  return tables;
}

// Binomial coefficients for the orders of jets.
struct Binomials {
  double rows[kLargest][6] = {};  // [n][k]
  constexpr Binomials() {
    for (int n = 0; n < kLargest; ++n) {
      rows[n][0] = 1;
      // Pascal's rule. Entries with k > n come out as 0.
      for (int k = 1; k < 6; ++k) rows[n][k] = n == 0 ? 0 : rows[n - 1][k - 1] + rows[n - 1][k];
    }
  }
};
constexpr Binomials kBinomials;

// The ranges of one Taylor coefficient of four polynomials over [-1, 1]^2.
struct Range4 {
  // Indexed by x, y, z, w, or, for ExpandSquareDistance, by numerator and denominator in the first
  // two places.
  double low[4], high[4];
};

// From the powers, for degrees above the tables: what each power can add is taken by itself.
void GetRangesByPowers(int p, int q, const double* powers, int order, Range4* ranges) {
  for (int n = 0; n <= order; ++n)
    for (int b = 0; b <= n; ++b) {
      const int a = n - b;
      Range4& range = ranges[VekJetIndex(a, b)] = {};
      for (int s = a; s <= p; ++s)
        for (int t = b; t <= q; ++t)
          for (int k = 0; k < 4; ++k) {
            const double x = kBinomials.rows[s][a] * kBinomials.rows[t][b] * powers[4 * (s * (q + 1) + t) + k];
            // The term with s = a and t = b does not vary and shifts both bounds; any other widens
            // them by its size on both sides.
            const double noise = 4e-16 * (p + q + 2) * std::fabs(x), reach = s == a && t == b ? 0 : std::fabs(x);
            range.low[k] += (reach == 0 ? x : -reach) - noise, range.high[k] += (reach == 0 ? x : reach) + noise;
          }
    }
}

// From the Bernstein form, whose differences are those of the derivatives. The constant term stays outside: differences
// of small rectangles would lose their digits to it. Degrees lie below Max. Inlined, so that the compiler unrolls what
// it knows the degrees of.
template <int Max>
[[gnu::always_inline]] inline void GetRangesByNet(int p, int q, const double* powers, int order, Range4* ranges) {
  typedef double Pair __attribute__((vector_size(16)));  // two doubles that the processor handles at once
  const auto &u = GetTables().rows[p], &v = GetTables().rows[q];
  Pair rows[Max][Max][2], net[Max][Max][2];
  // Bounds every entry of the net, since the table factors do not exceed 1 in size. The noise
  // below is measured by it.
  double size = 0;
  for (const double* c = powers + 4; c < powers + 4 * (p + 1) * (q + 1); c += 4)
    size += std::max(std::max(std::fabs(c[0]), std::fabs(c[1])), std::max(std::fabs(c[2]), std::fabs(c[3])));
  // One direction after the other: first the powers of v become Bernstein coefficients, then those
  // of u.
  for (int a = 0; a <= p; ++a)
#pragma GCC unroll 4
    for (int l = 0; l <= q; ++l) {
      Pair sum[2] = {{0, 0}, {0, 0}};
#pragma GCC unroll 4
      // For a = 0 the sum starts at 1, which leaves out the constant term.
      for (int b = a == 0 ? 1 : 0; b <= q; ++b) {
        const double* const c = powers + 4 * (a * (q + 1) + b);
        sum[0] += v[l][b] * Pair{c[0], c[1]}, sum[1] += v[l][b] * Pair{c[2], c[3]};
      }
      rows[a][l][0] = sum[0], rows[a][l][1] = sum[1];
    }
  for (int k = 0; k <= p; ++k)
#pragma GCC unroll 4
    for (int l = 0; l <= q; ++l) {
      Pair sum[2] = {{0, 0}, {0, 0}};
#pragma GCC unroll 4
      for (int a = 0; a <= p; ++a) sum[0] += u[k][a] * rows[a][l][0], sum[1] += u[k][a] * rows[a][l][1];
      net[k][l][0] = sum[0], net[k][l][1] = sum[1];
    }
  double alongU = 1;
  // Orders above the degree are not written here, so callers must clear those entries beforehand
  // or leave them unread.
  const int mostU = order < p ? order : p;
#pragma GCC unroll 4
  for (int a = 0; a <= mostU; ++a) {
    if (a > 0) {
      // Makes alongU equal to C(p, a) / 2^a, the factor from differences of order a to Taylor
      // coefficients on an interval of length 2: for a cubic 1.5, 0.75, 0.125.
      alongU *= 0.5 * (p - a + 1) / a;
#pragma GCC unroll 4
      // Upwards in k, because net[k + 1] must still hold the differences of the previous order.
      // Each round leaves one row less.
      for (int k = 0; k <= p - a; ++k)
#pragma GCC unroll 4
        for (int l = 0; l <= q; ++l)
#pragma GCC unroll 2
          for (int h = 0; h < 2; ++h) net[k][l][h] = net[k + 1][l][h] - net[k][l][h];
    }
    // The differences along v overwrite their grid, while the net is still needed for the next
    // order in u.
    std::copy(&net[0][0][0], &net[p - a][q][1] + 1, &rows[0][0][0]);
    double factor = alongU;
    const int mostV = order - a < q ? order - a : q;
#pragma GCC unroll 4
    for (int b = 0; b <= mostV; ++b) {
      if (b > 0) {
        factor *= 0.5 * (q - b + 1) / b;
#pragma GCC unroll 4
        for (int k = 0; k <= p - a; ++k)
#pragma GCC unroll 4
          for (int l = 0; l <= q - b; ++l)
#pragma GCC unroll 2
            for (int h = 0; h < 2; ++h) rows[k][l][h] = rows[k][l + 1][h] - rows[k][l][h];
      }
      // Bernstein functions are not negative and sum to 1, so the polynomial stays between the
      // least and the greatest coefficient. x^2 has the net 1, -1, 1, which gives [-1, 1]; the
      // differences -2, 2 with factor 1 bound its slope by [-2, 2].
      Pair low[2] = {rows[0][0][0], rows[0][0][1]}, high[2] = {low[0], low[1]};
#pragma GCC unroll 4
      for (int k = 0; k <= p - a; ++k)
#pragma GCC unroll 4
        for (int l = 0; l <= q - b; ++l)
#pragma GCC unroll 2
          for (int h = 0; h < 2; ++h) {
            const Pair x = rows[k][l][h];
            low[h] = x < low[h] ? x : low[h], high[h] = x > high[h] ? x : high[h];
          }
      Range4& range = ranges[VekJetIndex(a, b)];
      // One differencing can double the error of the entries, hence the power of two.
      const double noise = 4e-16 * (p + q + 2) * (1 << (a + b)) * size;
      for (int k = 0; k < 4; ++k) {
        // The constant left out of the net returns here, for the value alone and with rounding of
        // its own.
        const double constant = a + b == 0 ? powers[k] : 0, rounding = 4e-16 * std::fabs(constant);
        range.low[k] = constant + factor * (low[k / 2][k % 2] - noise) - rounding;
        range.high[k] = constant + factor * (high[k / 2][k % 2] + noise) + rounding;
      }
    }
  }
}

// The common case: cubic patches, with as many terms as searches ask for.
void GetRangesOfPatch(int p, int q, const double* powers, int order, Range4* ranges) {
  // Other degrees or orders take the general version. The calls below pass literals, so that each
  // inlined copy is unrolled for its order.
  if (p != 3 || q != 3 || order < 1 || order > 3) return GetRangesByNet<kMax>(p, q, powers, order, ranges);
  if (order == 1) return GetRangesByNet<4>(3, 3, powers, 1, ranges);
  if (order == 2) return GetRangesByNet<4>(3, 3, powers, 2, ranges);
  GetRangesByNet<4>(3, 3, powers, 3, ranges);
}

// On a line of constant u or v, or in a point, every power across it is a derivative that varies along it by itself.
void GetRanges(int p, int q, const double* powers, int order, bool alongU, bool alongV, Range4* ranges) {
  // Both functions take the same arguments; the powers serve where a degree exceeds what the net
  // is sized for.
  const auto getRanges = p < kMax && q < kMax ? GetRangesOfPatch : GetRangesByPowers;
  if (alongU && alongV) return getRanges(p, q, powers, order, ranges);
  for (int a = 0; a <= std::min(order, p); ++a)
    for (int b = 0; b <= std::min(order - a, q); ++b) {
      if ((alongU && a > 0) || (alongV && b > 0)) continue;  // with the first of its line
      double line[4 * kLargest];
      // n is the degree along the line, most the orders still left. Along u with order 3 and b =
      // 2, one is left, and the ranges (0, 2) and (1, 2) are filled. In a point n is 0, and each
      // power stands for itself.
      const int n = alongU ? p : alongV ? q : 0, most = order - a - b;
      for (int k = 0; k <= n; ++k)
        std::copy_n(powers + 4 * ((a + (alongU ? k : 0)) * (q + 1) + b + (alongV ? k : 0)), 4, line + 4 * k);
      Range4 column[VekJetSize(5)];
      // The line is passed as a polynomial of degree 0 in the first variable.
      getRanges(0, n, line, most, column);
      for (int k = 0; k <= std::min(n, most); ++k)
        ranges[VekJetIndex(a + (alongU ? k : 0), b + (alongV ? k : 0))] = column[VekJetIndex(0, k)];
    }
}

}  // namespace

// The same polynomials about another middle, by repeated synthetic division, and scaled. Inlined for known degrees.
[[gnu::always_inline]] static inline void MovePowers(int p, int q, double x, double y, double ru, double rv,
                                                     double* powers) {
  // Aligned like a double, because the callers pass plain arrays of doubles.
  typedef double Pair __attribute__((vector_size(16), aligned(8)));
  Pair* const c = reinterpret_cast<Pair*>(powers);
  const int columns = 2 * (q + 1);
  // Pass k leaves coefficient k finished. Moving x^2 by 1 turns (0, 0, 1) into (1, 1, 1) and then
  // (1, 2, 1), which is (1 + x)^2.
  if (x != 0) {
#pragma GCC unroll 4
    for (int k = 0; k < p; ++k)
#pragma GCC unroll 4
      for (int a = p - 1; a >= k; --a)
#pragma GCC unroll 8
        for (int i = 0; i < columns; ++i) c[a * columns + i] += x * c[(a + 1) * columns + i];
  }
  // Power (a, b) is multiplied by ru^a rv^b, so that the half widths become 1. A half width of 0
  // clears the powers above the constant in its direction.
  double scaleU = 1;
#pragma GCC unroll 4
  for (int a = 0; a <= p; ++a, scaleU *= ru) {
    Pair* const row = c + a * columns;
    if (y != 0) {
#pragma GCC unroll 4
      for (int k = 0; k < q; ++k)
#pragma GCC unroll 4
        for (int b = q - 1; b >= k; --b) row[2 * b] += y * row[2 * b + 2], row[2 * b + 1] += y * row[2 * b + 3];
    }
    double scale = scaleU;
#pragma GCC unroll 4
    for (int b = 0; b <= q; ++b, scale *= rv) row[2 * b] *= scale, row[2 * b + 1] *= scale;
  }
}

void VekNurbsPatches::GetScaledPowers(const VekSurPatchArea& area, double* powers, double origin[3]) const {
  const double u = 0.5 * (area.u0 + area.u1), v = 0.5 * (area.v0 + area.v1);
  // The middle may be rounded, so the larger of the two halves is taken: both ends then stay
  // within [-1, 1].
  GetScaledPowers(area.i, area.j, u, v, std::max(area.u1 - u, u - area.u0), std::max(area.v1 - v, v - area.v0), powers,
                  origin);
}

void VekNurbsPatches::GetHullExtents(int i0, int j0, int i1, int j1, int n, const VekMathVector* directions,
                                     VekMathInterval* extents) const {
  const auto span = [](const std::vector<int>& spans, const VekSurPatchAxis& axis, int patch) {
    return spans[size_t(axis.Clamp(patch) - axis.first)];
  };
  // The span of a patch is also the index of its last control row. Cubic patches with spans 3 to 5
  // draw on rows 0 to 5.
  const int firstU = span(spansU_, axisU_, i0) - degreeU_, lastU = span(spansU_, axisU_, i1);
  const int firstV = span(spansV_, axisV_, j0) - degreeV_, lastV = span(spansV_, axisV_, j1);
  const size_t nV = size_t(GetCountV());
  // Calls it for each control point; returns how large the coordinates are.
  const auto visit = [&](const auto& see) {
    double size = 0;
    for (int i = firstU; i <= lastU; ++i) {
      const double* point = data_.points.data() + 3 * (size_t(i) * nV + size_t(firstV));
      size = std::max(size, std::fabs(point[0]) + std::fabs(point[1]) + std::fabs(point[2]));
      for (int j = firstV; j <= lastV; ++j, point += 3) see(point);
    }
    return size;
  };
  const auto set = [&](int k, double low, double high, double size) {
    const double noise = 4e-15 * (size + high - low);  // points on a face may be computed just outside
    extents[k] = {low - noise, high + noise};
  };
  // An exact test: direction k has to be the unit vector of axis k, so that its products are plain
  // coordinates.
  const auto isAxis = [&](int k) { return directions[k][k] == 1 && directions[k].SquareNorm() == 1; };
  // One pass over the points then serves three directions, where the loop below makes a pass for
  // each.
  if (n == 3 && isAxis(0) && isAxis(1) && isAxis(2)) {  // the box of a whole surface
    double x[2] = {HUGE_VAL, -HUGE_VAL}, y[2] = {HUGE_VAL, -HUGE_VAL}, z[2] = {HUGE_VAL, -HUGE_VAL};
    const double size = visit([&](const double* point) {
      x[0] = std::min(x[0], point[0]), x[1] = std::max(x[1], point[0]);
      y[0] = std::min(y[0], point[1]), y[1] = std::max(y[1], point[1]);
      z[0] = std::min(z[0], point[2]), z[1] = std::max(z[1], point[2]);
    });
    set(0, x[0], x[1], size), set(1, y[0], y[1], size), set(2, z[0], z[1], size);
    return;
  }
  for (int k = 0; k < n; ++k) {
    const VekMathVector direction = directions[k];
    double low = HUGE_VAL, high = -HUGE_VAL;
    const double size = visit([&](const double* point) {
      const double value = direction[0] * point[0] + direction[1] * point[1] + direction[2] * point[2];
      low = std::min(low, value), high = std::max(high, value);
    });
    set(k, low, high, size);
  }
}

bool VekNurbsPatches::GetTangentHull(int i0, int j0, int i1, int j1, VekMathInterval tangents[6]) const {
  if (data_.IsRational()) return false;
  const auto span = [](const std::vector<int>& spans, const VekSurPatchAxis& axis, int patch) {
    return spans[size_t(axis.Clamp(patch) - axis.first)];
  };
  const int first[2] = {span(spansU_, axisU_, i0) - degreeU_, span(spansV_, axisV_, j0) - degreeV_};
  const int last[2] = {span(spansU_, axisU_, i1), span(spansV_, axisV_, j1)}, nV = GetCountV();
  // A derivative of a B-spline is a B-spline of one degree less, whose control vectors are scaled
  // differences of neighbouring points. It stays within the box of those vectors.
  for (int d = 0; d < 2; ++d) {
    const std::vector<double>& flat = d == 0 ? flatU_ : flatV_;
    const int degree = d == 0 ? degreeU_ : degreeV_, step = d == 0 ? nV : 1;
    double low[3] = {HUGE_VAL, HUGE_VAL, HUGE_VAL}, high[3] = {-HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
    for (int along = first[d]; along < last[d]; ++along) {
      // The length on which this difference has influence. For a single cubic patch over [0, 2] it
      // is 2, and the scale 3 / 2. Repeated knots can make it 0, which would divide by zero below.
      const double length = flat[size_t(along + degree + 1)] - flat[size_t(along + 1)];
      if (!(length > 0)) continue;  // nothing depends on it
      const double scale = degree / length;
      for (int across = first[1 - d]; across <= last[1 - d]; ++across) {
        // Points are stored with v fastest, so the direction that is differenced decides which
        // index is multiplied by nV.
        const size_t rank = d == 0 ? size_t(along * nV + across) : size_t(across * nV + along);
        const double* const point = &data_.points[3 * rank];
        for (int c = 0; c < 3; ++c) {
          const double slope = scale * (point[3 * step + c] - point[c]);
          low[c] = std::min(low[c], slope), high[c] = std::max(high[c], slope);
        }
      }
    }
    // Su fills the places 0 to 2, Sv 3 to 5.
    for (int c = 0; c < 3; ++c) tangents[3 * d + c] = {low[c], high[c]};
  }
  return true;
}

void VekNurbsPatches::GetScaledPowers(int i, int j, double u, double v, double ru, double rv, double* powers,
                                      double origin[3]) const {
  const int p = degreeU_, q = degreeV_, columns = 4 * (q + 1);
  if (patches_) {
    const Patch& patch = GetPatch(i, j);
    std::copy(patch.origin, patch.origin + 3, origin);
    // Copied, because MovePowers works in place and the patch is shared between threads.
    std::copy(patch.GetCoefficients(), patch.GetCoefficients() + (p + 1) * columns, powers);
    const double x = u - patch.originU, y = v - patch.originV;
    p == 3 && q == 3 ? MovePowers(3, 3, x, y, ru, rv, powers) : MovePowers(p, q, x, y, ru, rv, powers);
  } else {
    const size_t rankU = size_t(axisU_.Clamp(i) - axisU_.first), rankV = size_t(axisV_.Clamp(j) - axisV_.first);
    double basisU[kLargest * kLargest], basisV[kLargest * kLargest];
    // The basis is taken at (u, v) itself with derivatives up to the degree, so the powers are
    // already about the right middle and MovePowers has only to scale them.
    VekBSplineBasis(flatU_.data(), p, spansU_[rankU], u, p, basisU);
    VekBSplineBasis(flatV_.data(), q, spansV_[rankV], v, q, basisV);
    const int nV = GetCountV(), firstU = spansU_[rankU] - p, firstV = spansV_[rankV] - q;
    // The first control point of the patch is the origin here. In either branch the powers are
    // relative to origin, and callers have to add it back.
    for (int c = 0; c < 3; ++c)
      origin[c] = data_.points[3 * (size_t(firstU) * size_t(nV) + size_t(firstV)) + size_t(c)];
    std::fill(powers, powers + (p + 1) * columns, 0.0);
    double inverseFactorial[kLargest] = {1};
    for (int a = 1; a < kLargest; ++a) inverseFactorial[a] = inverseFactorial[a - 1] / a;
    for (int s = 0; s <= p; ++s)
      for (int b = 0; b <= q; ++b) {
        // Sums over v for one control row and one order b, to be shared by the orders in u.
        double row[4] = {};
        for (int t = 0; t <= q; ++t) {
          const size_t rank = size_t(firstU + s) * size_t(nV) + size_t(firstV + t);
          const double weight = data_.IsRational() ? data_.weights[rank] : 1, f = basisV[b * (q + 1) + t] * weight;
          for (int c = 0; c < 3; ++c) row[c] += f * (data_.points[3 * rank + size_t(c)] - origin[c]);
          row[3] += f;
        }
        for (int a = 0; a <= p; ++a) {
          const double f = basisU[a * (p + 1) + s] * inverseFactorial[a] * inverseFactorial[b];
          for (int c = 0; c < 4; ++c) powers[a * columns + 4 * b + c] += f * row[c];
        }
      }
    // Clears the constant weight of 1, in keeping with what MakePatch stores for surfaces without
    // weights.
    if (!data_.IsRational()) powers[3] = 0;
    MovePowers(p, q, 0, 0, ru, rv, powers);
  }
}

void VekNurbsPatches::EvalJet(int i, int j, const VekMathInterval& u, const VekMathInterval& v, int order,
                              VekMathInterval* jet) const {
  const int p = degreeU_, q = degreeV_;
  double powers[4 * kLargest * kLargest], origin[3];
  // The powers are divided by the half widths below. A side without length keeps its powers as they are; one that is
  // almost without is widened.
  const auto getHalf = [](const VekMathInterval& side, const VekSurPatchAxis& axis) {
    // A widened side contains the one asked for, so the result still encloses it, and the
    // divisions by powers of the half width stay bounded.
    return side.Length() > 0 ? std::max(0.5 * side.Length(), 1e-12 * (axis.ends.back() - axis.ends.front())) : 1;
  };
  const double halfU = getHalf(u, axisU_), halfV = getHalf(v, axisV_);
  GetScaledPowers(i, j, u.Middle(), v.Middle(), halfU, halfV, powers, origin);
  // Of a quotient only the way from its middle is bounded: what numerator and weight have in common would count twice.
  // That leaves rounding, which a derivative gets from the powers that it has.
  double middle[3] = {}, weights[kLargest + 1][kLargest + 1] = {};  // from each power of the weight on
  if (data_.IsRational()) {
    const int n = 4 * (p + 1) * (q + 1);
    for (int c = 0; c < 3; ++c) {
      // For 6 + 3x over 2 + x the middle is 3, and the numerator less 3 times the weight is 0: the
      // quotient is known exactly. Dividing the ranges [3, 9] and [1, 3] would give [1, 9].
      middle[c] = powers[c] / powers[3], origin[c] += middle[c];
      for (int k = 0; k < n; k += 4) powers[k + c] -= middle[c] * powers[k + 3];
    }
    // Sums the sizes of the weight's powers (s, t) with s >= a and t >= b. The corner counted
    // twice is taken off again: four entries of 1 give 1, 2, 2 and 4. The spare row and column of
    // zeros spare the loop its borders.
    for (int a = p; a >= 0; --a)
      for (int b = q; b >= 0; --b)
        weights[a][b] = std::fabs(powers[4 * (a * (q + 1) + b) + 3]) + weights[a + 1][b] + weights[a][b + 1] -
                        weights[a + 1][b + 1];
  }
  Range4 ranges[VekJetSize(5)];
  GetRanges(p, q, powers, order, u.Length() > 0, v.Length() > 0, ranges);
  double scales[2][6] = {{1}, {1}};
  // Undoes the scaling by the half widths: with 0.5, first derivatives are multiplied by 2 and
  // second ones by 4.
  for (int k = 1; k <= order; ++k) scales[0][k] = scales[0][k - 1] / halfU, scales[1][k] = scales[1][k - 1] / halfV;
  const auto scale = [&](int a, int b, int c) {
    const Range4& range = ranges[VekJetIndex(a, b)];
    const double factor = scales[0][a] * scales[1][b];
    return VekMathInterval::Outward(factor * range.low[c], factor * range.high[c]);
  };
  if (!data_.IsRational()) {
    for (int n = 0; n <= order; ++n)
      for (int b = 0; b <= n; ++b)
        for (int c = 0; c < 3; ++c)
          jet[3 * VekJetIndex(n - b, b) + c] = n - b > p || b > q ? VekMathInterval() : scale(n - b, b, c);
  } else {
    VekMathInterval weighted[VekJetSize(5)][4];
    for (int n = 0; n <= order; ++n)
      for (int b = 0; b <= n; ++b)
        for (int c = 0; c < 4 && n - b <= p && b <= q; ++c) {
          Range4& range = ranges[VekJetIndex(n - b, b)];
          // Subtracting the middle times the weight left rounding in the numerator. Coefficient
          // (a, b) draws on powers from (a, b) upwards, and weights[a][b] measures just these.
          const double noise = c == 3 ? 0 : 1e-15 * (p + q + 2) * std::fabs(middle[c]) * weights[n - b][b];
          range.low[c] -= noise, range.high[c] += noise;
          weighted[VekJetIndex(n - b, b)][c] = scale(n - b, b, c);
        }
    // Quotients as in the evaluation of numbers; the weight of a patch keeps its sign, or the images are huge.
    const VekMathInterval inverse = VekJetMath::Inverse(weighted[0][3]);
    // Rising orders, as the sum reads enclosures of lower order from jet.
    for (int n = 0; n <= order; ++n)
      for (int b = 0; b <= n; ++b) {
        const int a = n - b, k = VekJetIndex(a, b);
        for (int c = 0; c < 3; ++c) {
          VekMathInterval sum = weighted[k][c];
          for (int s = 0; s <= a; ++s)
            for (int t = s == 0 ? 1 : 0; t <= b; ++t)
              sum = sum - weighted[VekJetIndex(s, t)][3] * jet[3 * VekJetIndex(a - s, b - t) + c];
          jet[3 * k + c] = sum * inverse;
        }
      }
  }
  // For rational surfaces origin includes the middle taken off above; derivatives need neither.
  for (int c = 0; c < 3; ++c) jet[c] = jet[c] + origin[c];
}

namespace {

// Bernstein coefficients of one patch, of the numerator and (when rational) the denominator.
struct Net {
  double values[kMax][kMax], weights[kMax][kMax];
};

struct Extent {
  double low, high;            // of the control values: the surface lies between
  double innerLow, innerHigh;  // of points of the surface
};

// The hull of a part of the net, halved again where it reaches beyond the known points by more than allowed.
void Refine(const Net& net, int p, int q, bool isRational, double allowed, int depth, Extent& extent) {
  // extent gathers over the whole recursion, so points found in one half can let the other stop
  // sooner.
  double low = HUGE_VAL, high = -HUGE_VAL;
  for (int k = 0; k <= p; ++k)
    for (int l = 0; l <= q; ++l) {
      // The weights are positive: ComputeExtents refuses others, and halving takes means, which
      // stay positive.
      const double value = isRational ? net.values[k][l] / net.weights[k][l] : net.values[k][l];
      low = std::min(low, value), high = std::max(high, value);
      // The corners of a Bernstein net lie on the surface itself, so they widen the range that is
      // known to be reached.
      if ((k == 0 || k == p) && (l == 0 || l == q))
        extent.innerLow = std::min(extent.innerLow, value), extent.innerHigh = std::max(extent.innerHigh, value);
    }
  // Ends where the hull is close enough to known points, or where the halvings are used up; then
  // the hull counts as it is, wider but still a bound.
  if (depth == 0 || (low >= extent.innerLow - allowed && high <= extent.innerHigh + allowed)) {
    extent.low = std::min(extent.low, low), extent.high = std::max(extent.high, high);
    return;
  }
  // Halve in the direction in which the net bends more.
  double bendU = 0, bendV = 0;
  for (int k = 0; k <= p; ++k)
    for (int l = 0; l <= q; ++l) {
      if (k > 0 && k < p)
        bendU = std::max(bendU, std::fabs(net.values[k - 1][l] - 2 * net.values[k][l] + net.values[k + 1][l]));
      if (l > 0 && l < q)
        bendV = std::max(bendV, std::fabs(net.values[k][l - 1] - 2 * net.values[k][l] + net.values[k][l + 1]));
    }
  // With equal bends u is halved, unless its degree is 0 and halving would change nothing.
  const bool alongU = bendU >= bendV && p > 0;
  Net first = net, second;
  const int degree = alongU ? p : q, across = alongU ? q : p;
  // Numerator and weights are split alike; the quotient is formed only where the hull is taken.
  for (auto member : {&Net::values, &Net::weights}) {
    if (member == &Net::weights && !isRational) continue;
    auto &left = first.*member, &right = second.*member;
    for (int l = 0; l <= across; ++l) {
      const auto at = [&](auto& grid, int k) -> double& { return alongU ? grid[k][l] : grid[l][k]; };
      double line[kMax];
      for (int k = 0; k <= degree; ++k) line[k] = at(left, k);
      for (int step = 0; step <= degree; ++step) {
        at(left, step) = line[0], at(right, degree - step) = line[degree - step];
        for (int k = 0; k < degree - step; ++k) line[k] = 0.5 * (line[k] + line[k + 1]);
      }
    }
  }
  // Both halves go one level deeper; a start at depth 12 makes at most 4096 parts.
  Refine(first, p, q, isRational, allowed, depth - 1, extent);
  Refine(second, p, q, isRational, allowed, depth - 1, extent);
}

}  // namespace

bool VekNurbsPatches::ComputeExtents(const VekSurPatchArea& area, int n, const VekMathVector* directions,
                                     VekMathInterval* extents) const {
  if (!patches_) return false;
  const int p = degreeU_, q = degreeV_;
  const bool isRational = data_.IsRational();
  double powers[4 * kMax * kMax], origin[3];
  GetScaledPowers(area, powers, origin);
  const auto &u = GetTables().rows[p], &v = GetTables().rows[q];
  double control[kMax][kMax][4];
  double size = 0;
  // The powers are scaled to the area, so these are control points of that part alone and not of
  // the whole patch. They are still relative to origin.
  for (int l = 0; l <= q; ++l) {
    double rows[kMax][4];
    for (int a = 0; a <= p; ++a)
      for (int c = 0; c < 4; ++c) {
        rows[a][c] = 0;
        for (int b = 0; b <= q; ++b) rows[a][c] += v[l][b] * powers[4 * (a * (q + 1) + b) + c];
      }
    for (int k = 0; k <= p; ++k)
      for (int c = 0; c < 4; ++c) {
        control[k][l][c] = 0;
        for (int a = 0; a <= p; ++a) control[k][l][c] += u[k][a] * rows[a][c];
      }
  }
  double low[3], high[3];  // the size of the part, in space
  for (int k = 0; k <= p; ++k)
    for (int l = 0; l <= q; ++l) {
      const double weight = isRational ? control[k][l][3] : 1;
      // Written so that a weight that is not a number is refused too. Nothing has been stored in
      // extents by then.
      if (!(weight > 0)) return false;  // no convex hull
      for (int c = 0; c < 3; ++c) {
        const double x = control[k][l][c] / weight;
        low[c] = k + l == 0 ? x : std::min(low[c], x), high[c] = k + l == 0 ? x : std::max(high[c], x);
      }
    }
  // The longest side of the box around the control points sets the tolerance of the refinement for
  // each direction.
  for (int c = 0; c < 3; ++c) size = std::max(size, high[c] - low[c]);
  for (int d = 0; d < n; ++d) {
    Net net;
    for (int k = 0; k <= p; ++k)
      for (int l = 0; l <= q; ++l) {
        const double* const x = control[k][l];
        net.values[k][l] = directions[d][0] * x[0] + directions[d][1] * x[1] + directions[d][2] * x[2];
        net.weights[k][l] = isRational ? x[3] : 1;
      }
    // Both ranges start inverted, so that the first values replace them.
    Extent extent{HUGE_VAL, -HUGE_VAL, HUGE_VAL, -HUGE_VAL};
    // The control values are at most a few times as wide as the surface: a fifth of the allowed excess is on the safe
    // side.
    Refine(net, p, q, isRational, 0.002 * size, 12, extent);
    const double at = directions[d][0] * origin[0] + directions[d][1] * origin[1] + directions[d][2] * origin[2];
    // Covers the rounding of the sums, measured by the coordinates of the origin and of the part.
    const double noise =
        4e-16 * (p + q + 2) *
        (std::fabs(origin[0]) + std::fabs(origin[1]) + std::fabs(origin[2]) + std::fabs(low[0]) + std::fabs(high[0]) +
         std::fabs(low[1]) + std::fabs(high[1]) + std::fabs(low[2]) + std::fabs(high[2]));
    extents[d] = {at + extent.low - noise, at + extent.high + noise};
  }
  return true;
}

bool VekNurbsPatches::ExpandSquareDistance(const VekSurPatchArea& area, const VekMathPoint& point, double terms[10],
                                           VekMathInterval over[10]) const {
  if (!patches_) return false;
  const int p = degreeU_, q = degreeV_, columns = 2 * q + 1;
  double powers[4 * kMax * kMax], origin[3];
  GetScaledPowers(area, powers, origin);
  // The stored weight is 0 for surfaces without weights; here the 1 is needed, as the products
  // below form its square.
  if (!data_.IsRational()) powers[3] = 1;
  double way = 0, weight = 0;  // how large the coordinates from the point on can be, and the weights
  for (int k = 0; k < (p + 1) * (q + 1); ++k) {
    double* const x = powers + 4 * k;
    // Makes the coordinates relative to the point: the shift is multiplied by the weight, since
    // the numerator carries it as a factor.
    for (int c = 0; c < 3; ++c) x[c] += x[3] * (origin[c] - point[c]), way += std::fabs(x[c]);
    weight += std::fabs(x[3]);
  }
  // Its numerator and denominator, the numerator less the value in the middle: what is left varies.
  double squares[4 * kMaxProduct * kMaxProduct] = {};
  for (int a = 0; a <= p; ++a)
    for (int b = 0; b <= q; ++b)
      for (int s = 0; s <= p; ++s)
        for (int t = 0; t <= q; ++t) {
          const double *const x = powers + 4 * (a * (q + 1) + b), *const y = powers + 4 * (s * (q + 1) + t);
          double* const square = squares + 4 * ((a + s) * columns + b + t);
          // Products of powers add their exponents. Place 0 takes the squared length of the
          // numerator, place 1 the squared weight; the other two remain 0.
          square[0] += x[0] * y[0] + x[1] * y[1] + x[2] * y[2], square[1] += x[3] * y[3];
        }
  if (!(squares[1] > 0)) return false;
  // The squared distance in the middle of the part, where x and y are 0 and only the constants
  // count.
  const double level = squares[0] / squares[1];
  // Afterwards the numerator is 0 in the middle, up to rounding. Where the distance is constant,
  // its other powers cancel as well, and the enclosure is as narrow as the rounding allows.
  for (int k = 0; k < (2 * p + 1) * columns; ++k) squares[4 * k] -= level * squares[4 * k + 1];
  // Bounds the rounding of the products and of the subtraction, which may far exceed what is left
  // of the numerator.
  const double noise = 4e-16 * (p + q + 2) * (way * way + level * weight * weight);

  // Cleared, because GetRangesByNet leaves out the orders above the doubled degrees.
  Range4 ranges[10] = {};
  GetRangesByNet<kMaxProduct>(2 * p, 2 * q, squares, 3, ranges);
  VekMathInterval parts[2][10];
  double middle[2][10] = {};
  for (int n = 0; n <= 3; ++n)
    for (int b = 0; b <= n; ++b) {
      const int a = n - b, k = VekJetIndex(a, b);
      if (a > 2 * p || b > 2 * q) continue;
      // An error in the powers reaches coefficient (a, b) multiplied by binomial coefficients of
      // the doubled degrees. Only the numerator went through the subtraction, so the denominator
      // gets none.
      const double blur[2] = {noise * kBinomials.rows[2 * p][a] * kBinomials.rows[2 * q][b], 0};
      for (int f = 0; f < 2; ++f) {
        // In the middle the Taylor coefficients are the powers themselves.
        middle[f][k] = squares[4 * (a * columns + b) + f];
        parts[f][k] = {ranges[k].low[f] - blur[f], ranges[k].high[f] + blur[f]};
      }
    }
  // The squared weight has to stay above 0 over the whole part, or the quotient has no bound.
  // terms and over are untouched up to here.
  if (!(parts[1][0].GetMin() > 0)) return false;
  const VekMathInterval inverse = VekJetMath::Inverse(parts[1][0]);
  for (int n = 0; n <= 3; ++n)
    for (int b = 0; b <= n; ++b) {
      const int a = n - b, k = VekJetIndex(a, b);
      // The recursion of Divide, run side by side for the enclosure and for the numbers in the
      // middle; both read results of lower order.
      VekMathInterval sum = parts[0][k];
      double term = middle[0][k];
      for (int s = 0; s <= a; ++s)
        for (int t = s == 0 ? 1 : 0; t <= b; ++t) {
          const int of = VekJetIndex(s, t), rest = VekJetIndex(a - s, b - t);
          sum = sum - parts[1][of] * over[rest];
          term -= middle[1][of] * terms[rest];
        }
      over[k] = sum * inverse, terms[k] = term / middle[1][0];
    }
  // The level taken off before returns in the value; derivatives of a constant are 0, so the other
  // terms stay as they are.
  over[0] = over[0] + level, terms[0] += level;
  return true;
}
