/*
 * Poses two equations in u and v: F, the given function, and G, its derivative along the fixed
 * direction (1, kSlant). A common zero is a place on the curve F = 0 where this runs in that
 * direction, or where the gradient of F vanishes. A smooth closed loop has at least two such
 * places, so solutions can serve as starting points on loops. F is passed straight through, while
 * each derivative of G is built from derivatives of F one order higher.
 */
#include "pelmora/intersection/VekSystemInitLoopSurImpSur.h"

#include <cstring>

#include "VekMathFunctionXY.h"
#include "VekOzmnull.h"

namespace {
// For F = u^2 + v^2 - 1, G vanishes where u = -kSlant * v, which gives the two points (-0.452,
// 0.892) and (0.452, -0.892).
constexpr double kSlant = 0.50660591821168885722;  // 5 / pi^2: few curves run along it
}  // namespace

VekSystemInitLoopSurImpSur::VekSystemInitLoopSurImpSur(VekSoftwareConfiguration* configuration,
                                                       const VekMathFunctionXY* implicitAlongSurface,
                                                       const VekTolerance& tolerance, const VekMathAttrList* attributes)
    : VekMathSystemXY(configuration, tolerance, attributes), f_(implicitAlongSurface) {
  // Apart from IsOption, the methods use f_ without a test, so an incomplete system must not be
  // evaluated.
  complete_ = f_ != nullptr;
  if (!complete_) VekOzmnull();
}

bool VekSystemInitLoopSurImpSur::IsAKindOf(const char* name) const {
  return std::strcmp(name, IsA()) == 0 || VekMathSystemXY::IsAKindOf(name);
}

// Each order of the second equation takes the next one of F.
bool VekSystemInitLoopSurImpSur::IsOption(int mask) const {
  if (mask == 0) return true;
  // Doubling moves each order bit to the next order, separately in the two groups of four bits:
  // 0x21 asks F for 0x42. A group with its top bit set would overflow and is refused, as is a mask
  // with bits only above both groups.
  const int first = 2 * (mask & 0xF), second = 2 * (mask >> 4 & 0xF);
  return first <= 0xF && second <= 0xF && (first || second) && f_ && f_->IsOption(first | second << 4);
}

void VekSystemInitLoopSurImpSur::EvalF(const VekMathInterval2D& box, const int counts[2], int mode, double* f,
                                       double* fu, double* fv, double* fuu, double* fuv, double* fvv) const {
  f_->EvalGrid(box, counts, mode, f, fu, fv, fuu, fuv, fvv);
}
void VekSystemInitLoopSurImpSur::EvalF(double u, double v, int mode, double* f, double* fu, double* fv, double* fuu,
                                       double* fuv, double* fvv) const {
  f_->Eval(u, v, mode, f, fu, fv, fuu, fuv, fvv);
}
double VekSystemInitLoopSurImpSur::EvalF(double u, double v) const { return f_->Eval(u, v); }

void VekSystemInitLoopSurImpSur::EvalG(double u, double v, int mode, double* g, double* gu, double* gv, double* guu,
                                       double* guv, double* gvv) const {
  double fu, fv, fuu, fuv, fvv;
  // Doubling the mode requests first derivatives of F for the value of G and second ones for its
  // slopes. The value of F itself is not needed, and the second order of G is left to the third
  // derivatives below.
  f_->Eval(u, v, 2 * (mode & VekEvalUpToFirst), nullptr, &fu, &fv, &fuu, &fuv, &fvv);
  if (mode & VekEvalValue && g) *g = fu + kSlant * fv;
  if (mode & VekEvalFirst && gu) *gu = fuu + kSlant * fuv;
  if (mode & VekEvalFirst && gv) *gv = fuv + kSlant * fvv;
  if (!(mode & VekEvalSecond)) return;
  double fuuu, fuuv, fuvv, fvvv;
  // Mixed derivatives do not depend on order, so four thirds are enough for the three seconds of
  // G.
  f_->EvalAllThirdDerivs(u, v, fuuu, fuuv, fuvv, fvvv);
  if (guu) *guu = fuuu + kSlant * fuuv;
  if (guv) *guv = fuuv + kSlant * fuvv;
  if (gvv) *gvv = fuvv + kSlant * fvvv;
}
// Repeats the value formula of the general EvalG through single calls; the two must stay in step,
// as must the slopes below.
double VekSystemInitLoopSurImpSur::EvalG(double u, double v) const {
  return f_->EvalFirstDerivX(u, v) + kSlant * f_->EvalFirstDerivY(u, v);
}

double VekSystemInitLoopSurImpSur::EvalFirstDerivFX(double u, double v) const { return f_->EvalFirstDerivX(u, v); }
double VekSystemInitLoopSurImpSur::EvalFirstDerivFY(double u, double v) const { return f_->EvalFirstDerivY(u, v); }
double VekSystemInitLoopSurImpSur::EvalFirstDerivGX(double u, double v) const {
  return f_->EvalSecondDerivX2(u, v) + kSlant * f_->EvalSecondDerivXY(u, v);
}
double VekSystemInitLoopSurImpSur::EvalFirstDerivGY(double u, double v) const {
  return f_->EvalSecondDerivXY(u, v) + kSlant * f_->EvalSecondDerivY2(u, v);
}
double VekSystemInitLoopSurImpSur::EvalSecondDerivFX2(double u, double v) const { return f_->EvalSecondDerivX2(u, v); }
double VekSystemInitLoopSurImpSur::EvalSecondDerivFXY(double u, double v) const { return f_->EvalSecondDerivXY(u, v); }
double VekSystemInitLoopSurImpSur::EvalSecondDerivFY2(double u, double v) const { return f_->EvalSecondDerivY2(u, v); }
