/*
 * Does arithmetic on polynomials and quotients of polynomials in two variables over a box, held as
 * Bernstein coefficients with a running error bound. SetPolynomial or SetConstant fills an object;
 * the operations copy its coefficients into Grid values, combine those, and let Assemble write the
 * result back with numerator and denominator at equal degrees. AddConstant and Hull index both
 * arrays together and rely on this. Hull gives the range of values, which Divide and the error
 * bounds of quotients use in turn.
 */
#include "VekMathBernsteinXY.h"

#include <algorithm>
#include <cmath>

#include "VekMathBernsteinKernel.h"
#include "VekMathInterval2D.h"

namespace {

using VekBernstein::kRounding;
constexpr int kRow = VekMathBernsteinXY::kMaxDegree + 1;

// A grid of coefficients with its degrees; the operations below work row by row, then column by column.
struct Grid {
  int nx = 0, ny = 0;
  double c[kRow * kRow];

  Grid() = default;
  Grid(int x, int y, const double* values) : nx(x), ny(y) { std::copy_n(values, (x + 1) * (y + 1), c); }
  int Size() const { return (nx + 1) * (ny + 1); }

  // Raises the degrees without changing the polynomial; x and y must lie between nx, ny and
  // kMaxDegree. The rows go to out first because the stride changes: from degrees (1, 1) to (2,
  // 3), out gets 2 rows of 4, then c gets 3 rows of 4.
  void ElevateTo(int x, int y) {
    double out[kRow * kRow], column[kRow];
    for (int i = 0; i <= nx; ++i) {
      VekBernstein::Elevate(c + i * (ny + 1), ny, y, column);
      std::copy_n(column, y + 1, out + i * (y + 1));
    }
    for (int j = 0; j <= y; ++j) {
      for (int i = 0; i <= nx; ++i) column[i] = out[i * (y + 1) + j];
      VekBernstein::Elevate(column, nx, x, column);
      for (int i = 0; i <= x; ++i) c[i * (y + 1) + j] = column[i];
    }
    nx = x, ny = y;
  }
  // Weighted by their binomials, Bernstein coefficients multiply like ordinary ones. For (1 - s) *
  // s, {1, 0} and {0, 1} give the sums {0, 1, 0}, and dividing by 1, 2, 1 leaves {0, 0.5, 0}. The
  // summed degrees must fit in kMaxDegree, which the callers test first.
  Grid Times(const Grid& other) const {
    Grid result;
    result.nx = nx + other.nx, result.ny = ny + other.ny;
    const int columns = result.ny + 1;
    std::fill_n(result.c, result.Size(), 0.0);
    double a[kRow * kRow], b[kRow * kRow];
    Weigh(a), other.Weigh(b);
    for (int i = 0; i <= nx; ++i)
      for (int j = 0; j <= ny; ++j) {
        const double factor = a[i * (ny + 1) + j];
        for (int k = 0; k <= other.nx; ++k) {
          double* row = result.c + (i + k) * columns + j;
          const double* with = b + k * (other.ny + 1);
          for (int l = 0; l <= other.ny; ++l) row[l] += factor * with[l];
        }
      }
    const double *p = VekBernstein::InverseBinomials(result.nx), *q = VekBernstein::InverseBinomials(result.ny);
    for (int i = 0; i <= result.nx; ++i)
      for (int j = 0; j <= result.ny; ++j) result.c[i * columns + j] *= p[i] * q[j];
    return result;
  }
  // The basis functions are nonnegative and sum to 1 over the box, so this also bounds the
  // polynomial there.
  double Largest() const {
    double largest = 0.0;
    for (int i = 0; i < Size(); ++i) largest = std::max(largest, std::fabs(c[i]));
    return largest;
  }

 private:
  void Weigh(double* out) const {
    const double *p = VekBernstein::Binomials(nx), *q = VekBernstein::Binomials(ny);
    for (int i = 0; i <= nx; ++i)
      for (int j = 0; j <= ny; ++j) out[i * (ny + 1) + j] = c[i * (ny + 1) + j] * p[i] * q[j];
  }
};

Grid Numerator(const VekMathBernsteinXY& f) { return Grid(f.degreeX, f.degreeY, f.num); }
Grid Denominator(const VekMathBernsteinXY& f) {
  const double one[1] = {1.0};
  return f.IsPolynomial() ? Grid(0, 0, one) : Grid(f.denDegreeX, f.denDegreeY, f.den);
}

// Sets numerator and denominator, both raised to common degrees. A denominator that is 1 is left out.
bool Assemble(VekMathBernsteinXY& f, Grid num, Grid den, bool polynomial, double error) {
  if (!polynomial) {
    const int x = std::max(num.nx, den.nx), y = std::max(num.ny, den.ny);
    num.ElevateTo(x, y), den.ElevateTo(x, y);
    std::copy_n(den.c, den.Size(), f.den);
  }
  std::copy_n(num.c, num.Size(), f.num);
  f.degreeX = num.nx, f.degreeY = num.ny;
  f.denDegreeX = polynomial ? -1 : num.nx, f.denDegreeY = polynomial ? -1 : num.ny;
  f.error = error;
  return std::isfinite(error);
}

// Bounds the absolute value over the box. An infinite size makes the caller's error infinite or
// NaN, which Assemble then rejects.
double Size(const VekMathBernsteinXY& f) {
  if (f.IsPolynomial()) return Numerator(f).Largest();
  double low, high;
  return f.Hull(low, high) ? std::max(std::fabs(low), std::fabs(high)) : HUGE_VAL;
}

bool Fits(int x, int y) { return x <= VekMathBernsteinXY::kMaxDegree && y <= VekMathBernsteinXY::kMaxDegree; }

}  // namespace

VekMathBernsteinXY& VekMathBernsteinXY::operator=(const VekMathBernsteinXY& other) {
  degreeX = other.degreeX, degreeY = other.degreeY;
  denDegreeX = other.denDegreeX, denDegreeY = other.denDegreeY;
  error = other.error;
  std::copy_n(other.num, (degreeX + 1) * (degreeY + 1), num);
  // Degrees of -1 give a count of 0, so a polynomial's unset den is not read.
  std::copy_n(other.den, (denDegreeX + 1) * (denDegreeY + 1), den);
  return *this;
}

void VekMathBernsteinXY::SetConstant(double value) {
  degreeX = degreeY = 0, denDegreeX = denDegreeY = -1, error = 0.0;
  num[0] = value;
}

bool VekMathBernsteinXY::SetPolynomial(int nx, int ny, const double* c, double x0, double y0,
                                       const VekMathInterval2D& box) {
  if (!Fits(nx, ny)) return false;
  const VekMathInterval x = box.GetX(), y = box.GetY();
  const double lowX = x.GetMin() - x0, highX = x.GetMax() - x0, lowY = y.GetMin() - y0, highY = y.GetMax() - y0;
  double line[kRow], out[kRow], size = 0.0;
  const double reachX = std::max(std::fabs(lowX), std::fabs(highX));
  const double reachY = std::max(std::fabs(lowY), std::fabs(highY));
  // Horner's rule on absolute values bounds the sum of the terms, to which the rounding error is
  // proportional: 1 - 3x + 2x^2 with reach 2 gives 1 + 6 + 8 = 15. After this loop num is in
  // Bernstein form along y but still in powers of x, until the next loop converts the columns.
  for (int i = nx; i >= 0; --i) {
    double row = 0.0;
    for (int j = ny; j >= 0; --j) row = row * reachY + std::fabs(c[i * (ny + 1) + j]);
    size = size * reachX + row;
    VekBernstein::FromPowers(c + i * (ny + 1), ny, lowY, highY, num + i * (ny + 1));
  }
  for (int j = 0; j <= ny; ++j) {
    for (int i = 0; i <= nx; ++i) line[i] = num[i * (ny + 1) + j];
    VekBernstein::FromPowers(line, nx, lowX, highX, out);
    for (int i = 0; i <= nx; ++i) num[i * (ny + 1) + j] = out[i];
  }
  degreeX = nx, degreeY = ny, denDegreeX = denDegreeY = -1;
  error = (VekBernstein::GetRoundingOfPowers(nx) + VekBernstein::GetRoundingOfPowers(ny)) * size;
  return std::isfinite(error);
}

void VekMathBernsteinXY::Scale(double factor) {
  for (int i = 0; i < (degreeX + 1) * (degreeY + 1); ++i) num[i] *= factor;
  error *= std::fabs(factor);
}

void VekMathBernsteinXY::AddConstant(double constant) {
  // A quotient becomes (n + c * d) / d, so the constant is weighted by the denominator's
  // coefficient at the same place.
  for (int i = 0; i < (degreeX + 1) * (degreeY + 1); ++i) num[i] += IsPolynomial() ? constant : constant * den[i];
  error += kRounding * std::fabs(constant);
}

bool VekMathBernsteinXY::Add(const VekMathBernsteinXY& other, double factor) {
  const double sum =
      error + std::fabs(factor) * other.error + 2.0 * kRounding * (Size(*this) + std::fabs(factor) * Size(other));
  Grid a = Numerator(*this), b = Numerator(other), d = Denominator(*this);
  const bool polynomial = IsPolynomial() && other.IsPolynomial();
  // An equal denominator is kept, which avoids the higher degrees of cross products. Two
  // polynomials also compare as equal, since their count is 0.
  const bool same = denDegreeX == other.denDegreeX && denDegreeY == other.denDegreeY &&
                    std::equal(den, den + (denDegreeX + 1) * (denDegreeY + 1), other.den);
  if (!polynomial && !same) {
    const Grid e = Denominator(other);
    if (!Fits(std::max({a.nx + e.nx, b.nx + d.nx}), std::max({a.ny + e.ny, b.ny + d.ny}))) return false;
    a = a.Times(e), b = b.Times(d), d = d.Times(e);
  }
  const int x = std::max(a.nx, b.nx), y = std::max(a.ny, b.ny);
  a.ElevateTo(x, y), b.ElevateTo(x, y);
  for (int i = 0; i < a.Size(); ++i) a.c[i] += factor * b.c[i];
  return Assemble(*this, a, d, polynomial, sum);
}

bool VekMathBernsteinXY::Multiply(const VekMathBernsteinXY& other) {
  if (!Fits(degreeX + other.degreeX, degreeY + other.degreeY)) return false;
  const double a = Size(*this), b = Size(other);
  // Follows from expanding (a + ea)(b + eb): sizes 2 and 3 with errors 0.1 and 0.2 give 0.4 + 0.3
  // + 0.02 = 0.72, plus rounding.
  const double sum = a * other.error + b * error + error * other.error + 16.0 * kRounding * a * b;
  const bool polynomial = IsPolynomial() && other.IsPolynomial();
  return Assemble(*this, Numerator(*this).Times(Numerator(other)), Denominator(*this).Times(Denominator(other)),
                  polynomial, sum);
}

// Passing itself works because Multiply reads both operands completely before Assemble writes.
bool VekMathBernsteinXY::Square() { return Multiply(*this); }

bool VekMathBernsteinXY::Divide(const VekMathBernsteinXY& other) {
  double low, high;
  // The hull includes the divisor's error margin, so a range that merely touches 0 is refused too.
  if (!other.Hull(low, high) || !(low * high > 0.0)) return false;
  const Grid n = Numerator(*this), d = Denominator(*this), n2 = Numerator(other), d2 = Denominator(other);
  if (!Fits(std::max(n.nx + d2.nx, d.nx + n2.nx), std::max(n.ny + d2.ny, d.ny + n2.ny))) return false;
  const double size = Size(*this), least = std::min(std::fabs(low), std::fabs(high));
  // With size 6, least 2 and errors 0.01 and 0.02, the first term is (0.01 + 3 * 0.02) / 2 =
  // 0.035.
  const double sum = (error + (size / least) * other.error) / least + 16.0 * kRounding * size / least;
  return Assemble(*this, n.Times(d2), d.Times(n2), false, sum);
}

double VekMathBernsteinXY::Eval(double s, double t) const {
  const auto eval = [s, t](const double* c, int nx, int ny) {
    double line[kRow];
    for (int i = 0; i <= nx; ++i) line[i] = VekBernstein::Eval(c + i * (ny + 1), ny, t);
    return VekBernstein::Eval(line, nx, s);
  };
  const double n = eval(num, degreeX, degreeY);
  return IsPolynomial() ? n : n / eval(den, denDegreeX, denDegreeY);
}

bool VekMathBernsteinXY::Hull(double& low, double& high) const {
  double l = HUGE_VAL, h = -HUGE_VAL;
  for (int i = 0; i < (degreeX + 1) * (degreeY + 1); ++i) {
    // When the denominator's coefficients share one strict sign, it cannot vanish, and the
    // quotient is a weighted mean of the ratios num[i] / den[i], so their extremes enclose it.
    // Comparing den[0] with itself rejects 0.
    if (!IsPolynomial() && !(den[i] * den[0] > 0.0)) return false;
    const double value = IsPolynomial() ? num[i] : num[i] / den[i];
    l = std::min(l, value), h = std::max(h, value);
  }
  const double margin = error + 4.0 * kRounding * std::max(std::fabs(l), std::fabs(h));
  low = l - margin, high = h + margin;
  return std::isfinite(low) && std::isfinite(high);
}
