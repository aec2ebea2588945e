#include "VekNormalSquareNormFunction.h"

#include <algorithm>

#include "VekMathInterval.h"
#include "VekMathJets.h"
#include "VekMathParts.h"

namespace {

template <class T>
void Cross(const T* a, const T* b, T* out) {
  out[0] = a[1] * b[2] - a[2] * b[1];
  out[1] = a[2] * b[0] - a[0] * b[2];
  out[2] = a[0] * b[1] - a[1] * b[0];
}
double Dot(const double* a, const double* b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }

// A derivative of Sx x Sy: the sum of products of derivatives of S, given by their places in the jets.
void Sum(const double s[10][3], std::initializer_list<std::pair<int, int>> pairs, double* out) {
  out[0] = out[1] = out[2] = 0.0;
  for (const auto& [a, b] : pairs) {
    double product[3];
    Cross(s[a], s[b], product);
    for (int i = 0; i < 3; ++i) out[i] += product[i];
  }
}

}  // namespace

VekNormalSquareNormFunction::VekNormalSquareNormFunction(const VekMathFunctionXY* X, const VekMathFunctionXY* Y,
                                                         const VekMathFunctionXY* Z, const VekTolerance& tolerance)
    : VekMathBasisFunctionXY(tolerance, 0, 1), S_{X, Y, Z} {
  int native = 0xFF;
  for (const VekMathFunctionXY*& s : S_) {
    if (!s) {
      VekOzmnull();
      VekMathGetNeutralPart(s);
    }
    native &= VekMathNativeOptions(*s);
  }
  // Each order takes one more of the surface; the third derivatives count as offered where the second ones are.
  native_ = 1 | (native & 4 ? 2 : 0) | (native & 4 ? 4 : 0) | (native & 32 ? 16 : 0);
}

bool VekNormalSquareNormFunction::IsAKindOf(const char* name) const {
  return SameName(name, "VekNormalSquareNormFunction") || VekMathBasisFunctionXY::IsAKindOf(name);
}

int VekNormalSquareNormFunction::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  if (n >= 3 && components) std::copy_n(S_, 3, components);
  return 3;
}

double VekNormalSquareNormFunction::Eval(const double& x, const double& y) const {
  double value;
  Eval(x, y, VekEvalValue, &value, nullptr, nullptr, nullptr, nullptr, nullptr);
  return value;
}

void VekNormalSquareNormFunction::Eval(const double& x, const double& y, int options, double* f, double* fx, double* fy,
                                       double* fxx, double* fxy, double* fyy) const {
  if (!(options & VekEvalUpToSecond)) return;
  const int order = options & VekEvalSecond ? 3 : options & VekEvalFirst ? 2 : 1;
  double s[10][3];
  for (int i = 0; i < 3; ++i) {
    double jet[10];
    VekMathJet::Of(*S_[i], x, y, order, jet);
    for (int k = 1; k < VekMathJet::kSize[order]; ++k) s[k][i] = jet[k];
  }
  double n[3], nx[3], ny[3], second[3];
  Sum(s, {{1, 2}}, n);
  if (options & VekEvalValue && f) *f = Dot(n, n);
  if (order < 2) return;
  Sum(s, {{3, 2}, {1, 4}}, nx);
  Sum(s, {{4, 2}, {1, 5}}, ny);
  if (options & VekEvalFirst && fx) *fx = 2.0 * Dot(n, nx);
  if (options & VekEvalFirst && fy) *fy = 2.0 * Dot(n, ny);
  if (!(options & VekEvalSecond)) return;
  Sum(s, {{6, 2}, {3, 4}, {3, 4}, {1, 7}}, second);
  if (fxx) *fxx = 2.0 * (Dot(nx, nx) + Dot(n, second));
  Sum(s, {{7, 2}, {3, 5}, {1, 8}}, second);  // Sxy x Sxy is null
  if (fxy) *fxy = 2.0 * (Dot(nx, ny) + Dot(n, second));
  Sum(s, {{8, 2}, {4, 5}, {4, 5}, {1, 9}}, second);
  if (fyy) *fyy = 2.0 * (Dot(ny, ny) + Dot(n, second));
}

double VekNormalSquareNormFunction::EvalFirstDerivX(const double& x, const double& y) const {
  double value;
  Eval(x, y, VekEvalFirst, nullptr, &value, nullptr, nullptr, nullptr, nullptr);
  return value;
}

double VekNormalSquareNormFunction::EvalFirstDerivY(const double& x, const double& y) const {
  double value;
  Eval(x, y, VekEvalFirst, nullptr, nullptr, &value, nullptr, nullptr, nullptr);
  return value;
}

double VekNormalSquareNormFunction::EvalSecondDerivX2(const double& x, const double& y) const {
  double value;
  Eval(x, y, VekEvalSecond, nullptr, nullptr, nullptr, &value, nullptr, nullptr);
  return value;
}

double VekNormalSquareNormFunction::EvalSecondDerivXY(const double& x, const double& y) const {
  double value;
  Eval(x, y, VekEvalSecond, nullptr, nullptr, nullptr, nullptr, &value, nullptr);
  return value;
}

double VekNormalSquareNormFunction::EvalSecondDerivY2(const double& x, const double& y) const {
  double value;
  Eval(x, y, VekEvalSecond, nullptr, nullptr, nullptr, nullptr, nullptr, &value);
  return value;
}

VekMathInterval VekNormalSquareNormFunction::Eval(const VekMathInterval& x, const VekMathInterval& y,
                                                  const VekTolerance& tolerance) const {
  VekMathInterval dx[3], dy[3], n[3];
  for (int i = 0; i < 3; ++i)
    dx[i] = S_[i]->EvalFirstDerivX(x, y, tolerance), dy[i] = S_[i]->EvalFirstDerivY(x, y, tolerance);
  Cross(dx, dy, n);
  return square(n[0]) + square(n[1]) + square(n[2]);
}

void VekNormalSquareNormFunction::EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f,
                                           double* fx, double* fy, double* fxx, double* fxy, double* fyy) const {
  // Third derivatives have no grid form.
  if (options & VekEvalSecond) return VekMathBasisFunctionXY::EvalGrid(nx, x, ny, y, options, f, fx, fy, fxx, fxy, fyy);
  if (!(options & VekEvalUpToFirst)) return;
  const int n = nx * ny, size = options & VekEvalFirst ? 6 : 3;
  VekMathSmallArray<double, 600> room(3 * size * n);
  double* part[3][6] = {};
  for (int i = 0; i < 3; ++i) {
    for (int k = 0; k < size; ++k) part[i][k] = room.Data() + (i * size + k) * n;
    S_[i]->EvalGrid(nx, x, ny, y, size == 6 ? 6 : 2, nullptr, part[i][1], part[i][2], part[i][3], part[i][4],
                    part[i][5]);
  }
  for (int at = 0; at < n; ++at) {
    double s[10][3], normal[3], slope[3];
    for (int i = 0; i < 3; ++i)
      for (int k = 1; k < size; ++k) s[k][i] = part[i][k][at];
    Sum(s, {{1, 2}}, normal);
    if (options & VekEvalValue && f) f[at] = Dot(normal, normal);
    if (!(options & VekEvalFirst)) continue;
    if (fx) Sum(s, {{3, 2}, {1, 4}}, slope), fx[at] = 2.0 * Dot(normal, slope);
    if (fy) Sum(s, {{4, 2}, {1, 5}}, slope), fy[at] = 2.0 * Dot(normal, slope);
  }
}

VekMathFunctionXY* VekNormalSquareNormFunction::Duplicate() const { return new VekNormalSquareNormFunction(*this); }
