/*
 * Evaluates, bounds, integrates and rewrites a polynomial in one variable, held as coefficients
 * about an origin. Point evaluation subtracts the origin and runs Horner's scheme. Bounding over
 * an interval goes through a Bernstein form first, with Horner in interval arithmetic as the
 * fallback. The shifting methods change the origin or the coefficients in place, and integration
 * applies one of them to a copy. Evaluation reads the highest coefficient unasked, so it relies on
 * SetCoefficients keeping at least one.
 */
#include "VekMathPolynomX.h"

#include <algorithm>
#include <cmath>

#include "VekMathBernstein.h"
#include "VekMathBernsteinKernel.h"
#include "VekMathInterval.h"

namespace {

// Value and derivatives up to `order` in one pass from the highest coefficient down.
template <class T>
void Horner(const double* c, int degree, const T& x, int order, T* jet) {
  jet[0] = T(c[degree]);
  for (int k = 1; k <= order; ++k) jet[k] = T();
  for (int i = degree - 1; i >= 0; --i) {
    // Runs from high k to low because jet[k] needs jet[k - 1] from before this step; entry k stays
    // zero for the first k - 1 steps. For 2 + 3x + x^2 at x = 2, jet[0] goes 1, 5, 12 and jet[1]
    // goes 0, 1, 7, while jet[2] ends at 1 and is doubled below.
    for (int k = std::min(order, degree - i); k > 0; --k) jet[k] = jet[k] * x + jet[k - 1];
    jet[0] = jet[0] * x + c[i];
  }
  if (order > 1) jet[2] = 2.0 * jet[2];
  if (order > 2) jet[3] = 6.0 * jet[3];
}

// The powers of a derivative, up to those that a Bernstein form can have. Returns its degree.
int Differentiate(const double* c, int degree, int order, double* powers) {
  const int n = std::clamp(degree - order, 0, VekMathBernstein::kMaxDegree);
  for (int i = 0; i <= n; ++i) {
    powers[i] = i + order <= degree ? c[i + order] : 0.0;
    // Multiplies by (i + 1)...(i + order): for order 2 the coefficient of x^3 lands in powers[1]
    // times 2 * 3 = 6. An order above the degree leaves the single coefficient zero.
    for (int k = 1; k <= order; ++k) powers[i] *= i + k;
  }
  return n;
}

struct IntervalHorner : VekMathInterval {  // lets a number start the sum
  IntervalHorner() = default;
  explicit IntervalHorner(double x) : VekMathInterval(x, x) {}
  // Must stay implicit: Horner is handed plain intervals and stores the results of interval
  // arithmetic back into its jet.
  IntervalHorner(const VekMathInterval& x) : VekMathInterval(x) {}
};

}  // namespace

VekMathPolynomX::VekMathPolynomX(int degree, const double* c, double origin) : origin_(origin) {
  SetCoefficients(degree, c);
}

bool VekMathPolynomX::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathPolynomX") || VekMathFunctionX::IsAKindOf(name);
}

// A negative degree counts as 0. The origin is left as it was.
void VekMathPolynomX::SetCoefficients(int degree, const double* c) { c_.Assign(c, std::max(degree, 0) + 1); }

VekMathPolynomX VekMathPolynomX::FirstDeriv() const {
  const int degree = GetDegree();
  VekMathPolynomX result(std::max(degree - 1, 0), nullptr, origin_);
  for (int i = 1; i <= degree; ++i) result.c_[i - 1] = i * c_[i];
  return result;
}

void VekMathPolynomX::ApplyShiftOnVariable(double d) { origin_ -= d; }

// Repeated synthetic division, where pass i settles c_[i]. For x^2 and d = 1 the coefficients 0,
// 0, 1 become 1, 1, 1 after the first pass and 1, 2, 1 after the second, which is (x + 1)^2.
void VekMathPolynomX::ApplyFormalShiftOnVariable(double d) {
  const int n = GetDegree();
  for (int i = 0; i < n; ++i)
    for (int k = n - 1; k >= i; --k) c_[k] += d * c_[k + 1];
}

void VekMathPolynomX::ApplyFormalLinearChangeOnVariable(double a, double b) {
  // a x + b - origin = a (x - origin) + (a origin + b - origin)
  ApplyFormalShiftOnVariable(a * origin_ + b - origin_);
  // Scaling comes after the shift, since the shift is measured in the already scaled variable a (x
  // - origin).
  double power = 1.0;
  for (double& c : c_) c *= power, power *= a;
}

VekMathPolynomX* VekMathPolynomX::Square() const {
  const int n = GetDegree();
  auto* result = new VekMathPolynomX(2 * n, nullptr, origin_);
  for (int i = 0; i <= n; ++i)
    for (int j = 0; j <= n; ++j) result->c_[i + j] += c_[i] * c_[j];
  return result;
}

double VekMathPolynomX::Eval(const double& t) const {
  const double x = t - origin_;
  double sum = c_[c_.Size() - 1];
  for (int i = c_.Size() - 2; i >= 0; --i) sum = sum * x + c_[i];
  return sum;
}

void VekMathPolynomX::Eval(const double& t, int options, double* f, double* df, double* d2f) const {
  const double x = t - origin_;
  const int n = GetDegree();
  double v = c_[n], d = 0.0, s = 0.0;
  for (int i = n - 1; i >= 0; --i) {
    // Highest derivative first, so that s takes the old d and d the old v. s gathers half the
    // second derivative, hence the factor 2 at the end.
    s = s * x + d;
    d = d * x + v;
    v = v * x + c_[i];
  }
  if (options & VekEvalValue && f) *f = v;
  if (options & VekEvalFirst && df) *df = d;
  if (options & VekEvalSecond && d2f) *d2f = 2.0 * s;
}

void VekMathPolynomX::EvalJet(double t, int order, double* jet) const {
  Horner<double>(c_.Data(), GetDegree(), t - origin_, order, jet);
}

void VekMathPolynomX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  // The hull of the Bernstein coefficients is far tighter than interval arithmetic.
  VekMathBernstein form;
  const double length = t.Length();
  // The length must be positive because each differentiation divides by it. A point interval, or a
  // failure at any order, ends in the fallback below, which computes all the entries anew.
  if (length > 0.0 && form.SetPolynomial(GetDegree(), c_.Data(), origin_, t)) {
    constexpr double kBlurred = 1e-6;  // of the derivative
    for (int k = 0;; ++k) {
      double low = 0.0, high = 0.0;
      if (!form.Hull(low, high)) break;
      // Differences of coefficients lose the digits that these have in common: on a short interval, nearly all.
      if (k > 0 && form.error > kBlurred * std::max(std::fabs(low), std::fabs(high))) {
        double powers[VekMathBernstein::kMaxDegree + 1];
        const int n = Differentiate(c_.Data(), GetDegree(), k, powers);
        if (!form.SetPolynomial(n, powers, origin_, t) || !form.Hull(low, high)) break;
      }
      jet[k] = VekMathInterval(low, high);
      if (k == order) return;
      const int n = form.degree;
      // A Bernstein derivative has coefficients n (b[i + 1] - b[i]) over the unit parameter, so
      // dividing by the length turns it into a derivative along x.
      VekBernstein::Derivative(form.num, n, form.num);
      form.degree = std::max(n - 1, 0);
      // A difference can double the error of its two terms, and the factor n multiplies it again.
      form.error *= 2.0 * n;
      form.Scale(1.0 / length);
    }
  }
  IntervalHorner values[4];
  Horner<IntervalHorner>(c_.Data(), GetDegree(), t - origin_, order, values);
  std::copy_n(values, order + 1, jet);
}

double VekMathPolynomX::Integrate(const VekMathInterval& fromTo, double) const {
  // About the middle, where only the even powers count.
  VekMathPolynomX centred(*this);
  // Makes c_[i] the coefficients about the middle, while the copy's origin no longer matters.
  centred.ApplyFormalShiftOnVariable(fromTo.Middle() - origin_);
  const double half = 0.5 * fromTo.Length();
  // The integral of u^i from -half to half is 2 half^(i + 1) / (i + 1) for even i and zero for odd
  // i. For x^2 on [0, 2] the centred coefficients are 1, 2, 1 and half is 1, giving 2 + 2/3 = 8/3.
  double sum = 0.0, power = 2.0 * half;
  for (int i = 0; i <= GetDegree(); i += 2, power *= half * half) sum += centred.c_[i] * power / (i + 1);
  return sum;
}

// The derivative is a general polynomial, also when called on a subclass that does not override
// this.
VekMathFunctionX* VekMathPolynomX::CreateDeriv() const { return new VekMathPolynomX(FirstDeriv()); }

VekMathFunctionX* VekMathPolynomX::Duplicate() const { return new VekMathPolynomX(*this); }

bool VekMathPolynomX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  return out.SetPolynomial(GetDegree(), c_.Data(), origin_, interval);
}
