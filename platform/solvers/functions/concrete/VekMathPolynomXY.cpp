/*
 * Evaluates and bounds a polynomial in two variables stored as one flat array, with the powers of
 * y running fastest. A point goes to a short formula when both degrees are 1 and otherwise to a
 * Horner scheme compiled for the order wanted. A box is handled one derivative at a time: its
 * coefficients are built, then bounded by a Bernstein hull or, failing that, by interval
 * arithmetic. Jets list the value, then x and y, then xx, xy, yy, then xxx, xxy, xyy, yyy.
 */
#include "VekMathPolynomXY.h"

#include <algorithm>
#include <typeinfo>

#include "VekMathBernsteinKernel.h"
#include "VekMathBernsteinXY.h"
#include "VekMathInterval2D.h"

// Negative degrees count as 0, so there is at least one coefficient.
VekMathPolynomXY::VekMathPolynomXY(int nx, int ny, const double* c, double x0, double y0)
    : nx_(std::max(nx, 0)), ny_(std::max(ny, 0)), x0_(x0), y0_(y0), c_(c, (nx_ + 1) * (ny_ + 1)) {}

namespace {

// Horner's scheme in both variables for a number of derivatives known when compiling. a[k][l] gathers the derivative k
// times along x and l times along y, over the factorials.
template <int order>
void Horner(const double* c, int nx, int ny, double s, double t, double* jet) {
  double a[order + 1][order + 1] = {};
  for (int i = nx; i >= 0; --i) {
    const double* at = c + i * (ny + 1);
    double row[order + 1] = {};
    for (int j = ny; j >= 0; --j) {
      for (int l = order; l > 0; --l) row[l] = row[l] * t + row[l - 1];
      row[0] = row[0] * t + at[j];
    }
    // Both loops over orders run downwards, so that a[k - 1][l] is still the value from before
    // this row. With coefficients 1, 2, 3, 4, degrees 1 and 1, s = 2 and t = 1, the rows give 7
    // and then 3, so a[0][0] becomes 7 and then 7 * 2 + 3 = 17, and a[1][0] ends at 7.
    for (int k = order; k >= 0; --k)
      for (int l = order - k; l >= 0; --l) a[k][l] = a[k][l] * s + (k > 0 ? a[k - 1][l] : row[l]);
  }
  // Entry [k][l] still lacks the factor k! l!, for instance 2! 1! = 2 for xxy.
  jet[0] = a[0][0];
  if constexpr (order > 0) jet[1] = a[1][0], jet[2] = a[0][1];
  if constexpr (order > 1) jet[3] = 2.0 * a[2][0], jet[4] = a[1][1], jet[5] = 2.0 * a[0][2];
  if constexpr (order > 2)
    jet[6] = 6.0 * a[3][0], jet[7] = 2.0 * a[2][1], jet[8] = 2.0 * a[1][2], jet[9] = 6.0 * a[0][3];
}

}  // namespace

void VekMathPolynomXY::EvalJet(double x, double y, int order, double* jet) const {
  const double s = x - x0_, t = y - y0_;
  if (nx_ == 1 && ny_ == 1) {  // planes
    const double* const c = c_.Data();
    // The slope along x is constant on a line of fixed y, so it serves both the value and the
    // first derivative.
    const double slope = c[3] * t + c[2];
    jet[0] = slope * s + (c[1] * t + c[0]);
    if (order > 0) jet[1] = slope, jet[2] = c[3] * s + c[1];
    if (order > 1) jet[3] = jet[5] = 0, jet[4] = c[3];
    if (order > 2) std::fill_n(jet + 6, 4, 0.0);
    return;
  }
  if (order == 0) return Horner<0>(c_.Data(), nx_, ny_, s, t, jet);
  if (order == 1) return Horner<1>(c_.Data(), nx_, ny_, s, t, jet);
  if (order == 2) return Horner<2>(c_.Data(), nx_, ny_, s, t, jet);
  Horner<3>(c_.Data(), nx_, ny_, s, t, jet);
}

void VekMathPolynomXY::EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order,
                               VekMathInterval* jet) const {
  // Hulls of the Bernstein coefficients of each derivative; beyond their degrees, plain interval arithmetic.
  static constexpr int kAlongX[6] = {0, 1, 0, 2, 1, 0}, kAlongY[6] = {0, 0, 1, 0, 1, 2};
  // At most six entries are filled, up to the second derivatives.
  const int size = order == 0 ? 1 : order == 1 ? 3 : 6;
  for (int m = 0; m < size; ++m) {
    const int dx = kAlongX[m], dy = kAlongY[m], nx = std::max(nx_ - dx, 0), ny = std::max(ny_ - dy, 0);
    // When the derivative order exceeds a degree, the loops below write nothing and the array has
    // to start as zero.
    VekMathSmallArray<double, 64> c((nx + 1) * (ny + 1));
    for (int i = dx; i <= nx_; ++i)
      for (int j = dy; j <= ny_; ++j) {
        double factor = 1.0;
        for (int k = 0; k < dx; ++k) factor *= i - k;
        for (int k = 0; k < dy; ++k) factor *= j - k;
        // For the derivative xy, the coefficient of x^2 y^3 is multiplied by 2 * 3 = 6 and moves
        // to x^1 y^2.
        c[(i - dx) * (ny + 1) + j - dy] = factor * c_[i * (ny_ + 1) + j];
      }
    VekMathBernsteinXY form;
    double low = 0.0, high = 0.0;
    if (form.SetPolynomial(nx, ny, c.Data(), x0_, y0_, VekMathInterval2D(x, y)) && form.Hull(low, high)) {
      jet[m] = VekMathInterval(low, high);
      continue;
    }
    VekMathInterval sum;
    const VekMathInterval s = x - x0_, t = y - y0_;
    for (int i = nx; i >= 0; --i) {
      VekMathInterval row;
      for (int j = ny; j >= 0; --j) row = row * t + c[i * (ny + 1) + j];
      sum = sum * s + row;
    }
    jet[m] = sum;
  }
}

bool VekMathPolynomXY::EvalTogether(const VekMathFunctionXY* const xyz[3], double x, double y, int order,
                                    double* jet) const {
  // The exact type is required, because a subclass could evaluate differently. The test covers all
  // three before jet is touched, so a false return leaves it as it was.
  for (int c = 0; c < 3; ++c)
    if (typeid(*xyz[c]) != typeid(VekMathPolynomXY)) return false;
  const int size = order == 0 ? 1 : order == 1 ? 3 : order == 2 ? 6 : 10;
  for (int c = 0; c < 3; ++c) {
    double own[10];
    static_cast<const VekMathPolynomXY*>(xyz[c])->VekMathPolynomXY::EvalJet(x, y, order, own);
    // The coordinates are interleaved: entries 0 to 2 hold the three values, 3 to 5 the three x
    // derivatives.
    for (int k = 0; k < size; ++k) jet[3 * k + c] = own[k];
  }
  return true;
}

VekMathFunctionXY* VekMathPolynomXY::Duplicate() const { return new VekMathPolynomXY(*this); }

bool VekMathPolynomXY::GetBernstein(const VekMathInterval2D& box, VekMathBernsteinXY& out) const {
  return out.SetPolynomial(nx_, ny_, c_.Data(), x0_, y0_, box);
}
