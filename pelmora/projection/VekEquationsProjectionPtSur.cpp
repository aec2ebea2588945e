/*
 * Evaluates the two equations of a foot of a point P on a surface S: F = (P - S) * Su and G = (P -
 * S) * Sv, both zero where P - S is orthogonal to the surface. F and G share their code, and a
 * side of 0 or 1 picks Su or Sv. EvalJet serves single places up to second derivatives, and
 * EvalGrid whole grids up to first ones, while EvalF and EvalG pass grids with second derivatives
 * to the base class. If a coordinate function was missing at construction, EvalJet and EvalGrid
 * report it and give zeros.
 */
#include "pelmora/projection/VekEquationsProjectionPtSur.h"

#include <array>
#include <string_view>

#include "VekEvalOptions.h"
#include "VekGivenArray.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathInterval2D.h"
#include "VekMathJets.h"
#include "VekMathParts.h"
#include "VekMathPoint.h"
#include "VekMathSmallArray.h"
#include "VekTolerance.h"

VekEquationsProjectionPtSur::VekEquationsProjectionPtSur(VekSoftwareConfiguration* configuration, const double point[3],
                                                         const VekMathFunctionXY* x, const VekMathFunctionXY* y,
                                                         const VekMathFunctionXY* z, const VekTolerance& tolerance)
    : VekMathJetSystemXY(configuration, tolerance), s_{x, y, z} {
  std::copy_n(VekGivenArray(point), 3, p_);
  // The loop variable is a reference, so the replacement of a missing function lands in s_ itself.
  // complete_ remembers the gap for the evaluations.
  for (const VekMathFunctionXY*& part : s_)
    if (!part) {
      VekOzmnull();
      complete_ = false;
      VekMathGetNeutralPart(part);
    }
  if (VekTolerance_IsScaleNeeded(tolerance)) SetScaleOption(VekMathAttrScaleOption(1, 1));
}

// The temporary array may die after the delegated constructor, which copies the point into p_.
VekEquationsProjectionPtSur::VekEquationsProjectionPtSur(VekSoftwareConfiguration* configuration,
                                                         const VekMathPoint& point, const VekMathFunctionXY* x,
                                                         const VekMathFunctionXY* y, const VekMathFunctionXY* z,
                                                         const VekTolerance& tolerance)
    : VekEquationsProjectionPtSur(configuration, std::array<double, 3>{point[0], point[1], point[2]}.data(), x, y, z,
                                  tolerance) {}

bool VekEquationsProjectionPtSur::IsAKindOf(const char* name) const {
  // A string_view must not be built from a null pointer, hence the empty text.
  const std::string_view asked(name ? name : "");
  return asked == "VekMathFunctionXY" || asked == IsA();
}

// With d = P - S and a running over u (F) or v (G): d * Sa and its derivatives.
void VekEquationsProjectionPtSur::EvalJet(double u, double v, int side, int order, double out[6]) const {
  if (!complete_) VekOzmnull();
  std::fill_n(out, 6, 0.0);
  for (int i = 0; i < 3 && complete_; ++i) {
    double s[10];  // value, u, v, uu, uv, vv, uuu, uuv, uvv, vvv
    // The equation already contains a first derivative of S, so its derivatives of some order need
    // those of S of one order more: with order 2, all ten numbers.
    VekMathJet::Of(*s_[i], u, v, order + 1, s);
    const double d = p_[i] - s[0], along = s[1 + side];
    out[0] += d * along;
    // Both sides use the same formulas, as the uv entry is shared: from 3 + side come uu, uv for F
    // and uv, vv for G. The subtracted product comes from the derivative of P - S, which is -Su or
    // -Sv.
    if (order > 0) out[1] += d * s[3 + side] - along * s[1], out[2] += d * s[4 + side] - along * s[2];
    if (order > 1) {
      out[3] += d * s[6 + side] - 2 * s[1] * s[3 + side] - along * s[3];
      out[4] += d * s[7 + side] - s[1] * s[4 + side] - s[2] * s[3 + side] - along * s[4];
      out[5] += d * s[8 + side] - 2 * s[2] * s[4 + side] - along * s[5];
    }
  }
}

// The surface is evaluated over the whole grid at once, each coordinate with all that the equation needs.
void VekEquationsProjectionPtSur::EvalGrid(const VekMathInterval2D& box, const int counts[2], int mode, int side,
                                           double* const out[6]) const {
  if (!complete_) VekOzmnull();
  // The blocks of n numbers lie in values in the order S, Su, Sv, Suu, Suv, Svv. For a grid of 10
  // by 5, n = 50, Su starts at 50 and Sv at 100. The last three blocks are needed for first
  // derivatives only.
  const int n = counts[0] * counts[1], rows = mode & VekEvalFirst ? 6 : 3;
  double* const f = mode & VekEvalValue ? out[0] : nullptr;
  double* const fu = mode & VekEvalFirst ? out[1] : nullptr;
  double* const fv = mode & VekEvalFirst ? out[2] : nullptr;
  // The loop below adds up the three coordinates, so the results must start at zero. Those not
  // asked for are null here and stay untouched.
  for (double* result : {f, fu, fv})
    if (result) std::fill_n(result, n, 0.0);
  VekMathSmallArray<double, 864> values(rows * n);
  for (int i = 0; i < 3 && complete_; ++i) {
    double* const s = values.Data();
    s_[i]->EvalGrid(box, counts, rows == 6 ? 7 : 3, s, s + n, s + 2 * n, rows == 6 ? s + 3 * n : nullptr,
                    rows == 6 ? s + 4 * n : nullptr, rows == 6 ? s + 5 * n : nullptr);
    for (int k = 0; k < n; ++k) {
      const double d = p_[i] - s[k], along = s[(1 + side) * n + k];
      if (f) f[k] += d * along;
      if (fu) fu[k] += d * s[(3 + side) * n + k] - along * s[n + k];
      if (fv) fv[k] += d * s[(4 + side) * n + k] - along * s[2 * n + k];
    }
  }
}

void VekEquationsProjectionPtSur::EvalF(const VekMathInterval2D& box, const int counts[2], int mode, double* f,
                                        double* fu, double* fv, double* fuu, double* fuv, double* fvv) const {
  // The qualified name keeps the call from coming back to this override.
  if (mode & VekEvalSecond) return VekMathSystemXY::EvalF(box, counts, mode, f, fu, fv, fuu, fuv, fvv);
  double* const out[6] = {f, fu, fv};
  EvalGrid(box, counts, mode, 0, out);
}

void VekEquationsProjectionPtSur::EvalG(const VekMathInterval2D& box, const int counts[2], int mode, double* g,
                                        double* gu, double* gv, double* guu, double* guv, double* gvv) const {
  if (mode & VekEvalSecond) return VekMathSystemXY::EvalG(box, counts, mode, g, gu, gv, guu, guv, gvv);
  double* const out[6] = {g, gu, gv};
  EvalGrid(box, counts, mode, 1, out);
}
