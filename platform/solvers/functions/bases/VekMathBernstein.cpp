/*
 * Computes with functions of s from 0 to 1 held as Bernstein coefficients, a polynomial or a
 * quotient of two, together with a bound on the error gathered so far. A setter fills the form,
 * arithmetic changes it in place and updates the bound, and Hull encloses the values from the
 * coefficients, widened by that bound. The arithmetic leaves quotients with equal degrees above
 * and below, which AddConstant and Hull need to pair num[i] with den[i]. After a result of false
 * the form may already have changed.
 */
#include "VekMathBernstein.h"

#include <algorithm>
#include <cmath>

#include "VekMathBernsteinKernel.h"
#include "VekMathInterval.h"

namespace {

using VekBernstein::kRounding;

// The largest absolute value that the form may take; infinite when its denominator may vanish.
double Size(const VekMathBernstein& f) {
  if (f.IsPolynomial()) return VekBernstein::LargestOf(f.num, f.degree);
  double low, high;
  // An infinite size makes the error infinite or NaN, on which Add, Multiply and Divide return
  // false.
  if (!f.Hull(low, high)) return HUGE_VAL;
  return std::max(std::fabs(low), std::fabs(high));
}

}  // namespace

// Copies only the coefficients in use; a polynomial has denDegree -1 and so copies no denominator.
VekMathBernstein& VekMathBernstein::operator=(const VekMathBernstein& other) {
  degree = other.degree, denDegree = other.denDegree, error = other.error;
  std::copy_n(other.num, degree + 1, num);
  std::copy_n(other.den, denDegree + 1, den);
  return *this;
}

void VekMathBernstein::SetConstant(double value) {
  degree = 0, denDegree = -1, error = 0.0;
  num[0] = value;
}

bool VekMathBernstein::SetPolynomial(int n, const double* c, double origin, const VekMathInterval& interval) {
  while (n > 0 && c[n] == 0.0) --n;
  // Tested after zero leading coefficients are dropped, so a large n with a small true degree
  // still fits.
  if (n > kMaxDegree) return false;
  degree = n, denDegree = -1;
  const double low = interval.GetMin() - origin, high = interval.GetMax() - origin;
  VekBernstein::FromPowers(c, n, low, high, num);
  // Bounds the sum of |c[k] t^k|, since terms that cancel still leave their rounding. For 1 - 2 t
  // + 3 t^2 from -1 to 2, reach is 2 and size runs through 3, 8 and 17.
  const double reach = std::max(std::fabs(low), std::fabs(high));
  double size = 0.0;
  for (int k = n; k >= 0; --k) size = size * reach + std::fabs(c[k]);
  error = VekBernstein::GetRoundingOfPowers(n) * size;
  return std::isfinite(error);
}

bool VekMathBernstein::SetSamples(int n, const double* values, const double* slopes, double length) {
  // Slopes double the conditions: 4 samples give degree 3 alone and degree 7 with slopes, hence
  // half the room.
  if (n < 2 || n > (slopes ? (kMaxDegree + 1) / 2 : kMaxDegree + 1)) return false;
  double scaled[kMaxDegree + 1];
  // Slopes come per unit of the parameter; times length they are per unit of s.
  if (slopes)
    for (int i = 0; i < n; ++i) scaled[i] = slopes[i] * length;
  VekBernstein::Interpolate(values, slopes ? scaled : nullptr, n, num);
  degree = slopes ? 2 * n - 1 : n - 1, denDegree = -1, error = 0.0;
  return std::isfinite(VekBernstein::LargestOf(num, degree));
}

void VekMathBernstein::Scale(double factor) {
  for (int i = 0; i <= degree; ++i) num[i] *= factor;
  error *= std::fabs(factor);
}

void VekMathBernstein::AddConstant(double constant) {
  // n/d + c = (n + c d)/d, coefficient by coefficient.
  for (int i = 0; i <= degree; ++i) num[i] += IsPolynomial() ? constant : constant * den[i];
  error += kRounding * std::fabs(constant);
}

bool VekMathBernstein::Add(const VekMathBernstein& other, double factor) {
  const double otherSize = Size(other) * std::fabs(factor);
  // Must be computed before combine overwrites num, on which Size depends.
  const double sum = error + std::fabs(factor) * other.error + 2.0 * kRounding * (Size(*this) + otherSize);
  const auto combine = [&](double* a, int& n, const double* b, int m) {
    double raised[kMaxDegree + 1];
    // Coefficients can be added only at equal degree, so the lower form is raised: 0, 2 becomes 0,
    // 1, 2. The raised b goes to a copy, because other must not change.
    if (n < m) {
      VekBernstein::Elevate(a, n, m, a);
      n = m;
    } else if (m < n) {
      VekBernstein::Elevate(b, m, n, raised);
      b = raised;
    }
    for (int i = 0; i <= n; ++i) a[i] += factor * b[i];
  };
  if (IsPolynomial() && other.IsPolynomial()) {
    combine(num, degree, other.num, other.degree);
  } else if (denDegree == other.denDegree && std::equal(den, den + denDegree + 1, other.den)) {
    combine(num, degree, other.num, other.degree);  // one denominator, as the coordinates of one curve have
  } else {
    // n1/d1 + n2/d2 = (n1 d2 + n2 d1) / (d1 d2), a polynomial having the denominator 1 of degree 0.
    const double one[1] = {1.0};
    const double* d1 = IsPolynomial() ? one : den;
    const double* d2 = other.IsPolynomial() ? one : other.den;
    const int m1 = std::max(denDegree, 0), m2 = std::max(other.denDegree, 0);
    // For a cubic plus a quotient of degree 2, this is max(3 + 2, 2 + 0) = 5.
    const int n = std::max(degree + m2, other.degree + m1);
    if (n > kMaxDegree) return false;
    double a[kMaxDegree + 1], b[kMaxDegree + 1], d[kMaxDegree + 1];
    int aDegree = degree + m2;
    VekBernstein::Product(num, degree, d2, m2, a);
    VekBernstein::Product(other.num, other.degree, d1, m1, b);
    VekBernstein::Product(d1, m1, d2, m2, d);
    combine(a, aDegree, b, other.degree + m1);
    // den and num are written last: d1 may point to den, and the products read both.
    VekBernstein::Elevate(d, m1 + m2, n, den);
    std::copy_n(a, n + 1, num);
    degree = denDegree = n;
  }
  error = sum;
  return std::isfinite(error);
}

bool VekMathBernstein::Multiply(const VekMathBernstein& other) {
  if (degree + other.degree > kMaxDegree) return false;
  const double a = Size(*this), b = this == &other ? a : Size(other);
  // From (a + e)(b + f) - a b = a f + b e + e f, plus rounding.
  const double sum = a * other.error + b * error + error * other.error + 8.0 * kRounding * a * b;
  if (IsPolynomial() && other.IsPolynomial()) {
    const int n = other.degree;  // other may be this
    VekBernstein::Product(num, degree, other.num, n, num);
    degree += n, error = sum;
    return std::isfinite(error);
  }
  VekMathBernstein result;
  result.degree = degree + other.degree;
  VekBernstein::Product(num, degree, other.num, other.degree, result.num);
  if (!IsPolynomial() || !other.IsPolynomial()) {
    const double one[1] = {1.0};
    VekBernstein::Product(IsPolynomial() ? one : den, std::max(denDegree, 0), other.IsPolynomial() ? one : other.den,
                          std::max(other.denDegree, 0), result.den);
    const int m = std::max(denDegree, 0) + std::max(other.denDegree, 0);
    // Restores equal degrees: a cubic times a quotient of degree 2 has 5 above but 2 below.
    VekBernstein::Elevate(result.den, m, result.degree, result.den);
    result.denDegree = result.degree;
  }
  result.error = sum;
  *this = result;
  return std::isfinite(error);
}

bool VekMathBernstein::Square() { return Multiply(*this); }

bool VekMathBernstein::Divide(const VekMathBernstein& other) {
  // (n1/d1) / (n2/d2) = (n1 d2) / (d1 n2), of which n2 must have one sign.
  const double one[1] = {1.0};
  const int m1 = std::max(denDegree, 0), m2 = std::max(other.denDegree, 0);
  const int n = std::max(degree + m2, other.degree + m1);
  if (n > kMaxDegree) return false;
  double low, high;
  // The hull decides, not the values: a divisor with coefficients 1, -0.1, 1 is refused although
  // it stays positive.
  if (!other.Hull(low, high) || !(low * high > 0.0)) return false;
  // Hull has already taken the divisor's error off, so least bounds the exact divisor too.
  const double size = Size(*this), least = std::min(std::fabs(low), std::fabs(high));
  // Built apart, because both products still read num and den, and other may be this.
  VekMathBernstein result;
  VekBernstein::Product(num, degree, other.IsPolynomial() ? one : other.den, m2, result.num);
  VekBernstein::Elevate(result.num, degree + m2, n, result.num);
  VekBernstein::Product(IsPolynomial() ? one : den, m1, other.num, other.degree, result.den);
  VekBernstein::Elevate(result.den, other.degree + m1, n, result.den);
  result.degree = result.denDegree = n;
  result.error = (error + (size / least) * other.error) / least + 8.0 * kRounding * size / least;
  *this = result;
  return std::isfinite(error);
}

bool VekMathBernstein::Differentiate(double length) {
  const int n = degree, m = std::max(n - 1, 0);
  // Written so that NaN is refused as well.
  if (!(length > 0)) return false;
  if (IsPolynomial()) {
    VekBernstein::Derivative(num, n, num);
    degree = m;
  } else {  // (n' d - n d') / d^2
    const int k = denDegree, size = n + k;
    // The degree of a quotient doubles each time: 4 over 4 becomes 8 over 8.
    if (std::max(size, 2 * k) > kMaxDegree) return false;
    double dn[kMaxDegree + 1], dd[kMaxDegree + 1], a[kMaxDegree + 1], b[kMaxDegree + 1];
    VekBernstein::Derivative(num, n, dn);
    VekBernstein::Derivative(den, k, dd);
    VekBernstein::Product(dn, m, den, k, a);
    VekBernstein::Product(num, n, dd, std::max(k - 1, 0), b);
    const int high = std::max(size, 2 * k);
    VekBernstein::Elevate(a, m + k, high, num);
    VekBernstein::Elevate(b, n + std::max(k - 1, 0), high, b);
    for (int i = 0; i <= high; ++i) num[i] -= b[i];
    VekBernstein::Product(den, k, den, k, a);
    VekBernstein::Elevate(a, 2 * k, high, den);
    degree = denDegree = high;
  }
  // n is still the degree before the derivative: a cubic multiplies its error by 18. Scale then
  // turns a slope in s into one in the parameter, dividing the error as well.
  error *= 2.0 * std::max(1, n * n);  // by Markov's inequality, for an error that is itself smooth
  Scale(1 / length);
  return std::isfinite(error);
}

// Makes the part from a to b the new 0 to 1. For 0.25 to 0.5 the first cut is at 0.25, and the
// second at 0.25 / 0.75 = 1/3 of the right piece, whose left part is kept. The error stays, since
// a bound on the whole holds on a part.
void VekMathBernstein::Restrict(double a, double b) {
  const auto restrict = [a, b](double* c, int n) {
    double left[kMaxDegree + 1], right[kMaxDegree + 1];
    // Cut at the end farther from its own border first: the second cut is then never a division by nearly 0.
    if (std::fabs(b) >= std::fabs(1.0 - a)) {
      VekBernstein::Split(c, n, b, left, right);
      VekBernstein::Split(left, n, b == 0.0 ? 0.0 : a / b, right, c);
    } else {
      VekBernstein::Split(c, n, a, left, right);
      VekBernstein::Split(right, n, (b - a) / (1.0 - a), c, left);
    }
  };
  // Both rows are cut at the same places, so the quotient keeps its values.
  restrict(num, degree);
  if (!IsPolynomial()) restrict(den, denDegree);
}

double VekMathBernstein::Eval(double s) const {
  const double n = VekBernstein::Eval(num, degree, s);
  return IsPolynomial() ? n : n / VekBernstein::Eval(den, denDegree, s);
}

bool VekMathBernstein::Hull(double& low, double& high) const {
  double l = HUGE_VAL, h = -HUGE_VAL;
  if (IsPolynomial()) {
    for (int i = 0; i <= degree; ++i) l = std::min(l, num[i]), h = std::max(h, num[i]);
  } else {
    // With a denominator of one sign the value is a mean of the quotients of the coefficients.
    for (int i = 0; i <= degree; ++i) {
      // A zero or a change of sign among the coefficients fails, leaving low and high untouched.
      if (!(den[i] * den[0] > 0.0)) return false;
      // With 1, 4 over 1, 2 the quotients are 1 and 2, and the value at 0.5, 2.5 / 1.5, lies
      // between them.
      const double quotient = num[i] / den[i];
      l = std::min(l, quotient), h = std::max(h, quotient);
    }
  }
  // Widens both ends, so that the exact function is enclosed and not just its rounded
  // coefficients.
  const double margin = error + 4.0 * kRounding * std::max(std::fabs(l), std::fabs(h));
  low = l - margin, high = h + margin;
  return std::isfinite(low) && std::isfinite(high);
}
