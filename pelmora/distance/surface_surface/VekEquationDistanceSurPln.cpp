#include "pelmora/distance/VekEquationDistanceSurPln.h"

#include <algorithm>

#include "VekGivenArray.h"
#include "VekMathBernsteinXY.h"
#include "VekMathInterval.h"
#include "VekMathJets.h"

VekEquationDistanceSurPln::VekEquationDistanceSurPln(VekSoftwareConfiguration* configuration, const double origin[3],
                                                     const double normal[3], const VekMathFunctionXY* x,
                                                     const VekMathFunctionXY* y, const VekMathFunctionXY* z,
                                                     const VekTolerance& tolerance)
    : VekMathBasisFunctionXY(tolerance, 2, 1), s_({x, y, z}), configuration_(configuration) {
  std::copy_n(VekGivenArray(origin), 3, origin_), std::copy_n(VekGivenArray(normal), 3, normal_);
}

bool VekEquationDistanceSurPln::IsAKindOf(const char* name) const {
  return SameName(name, "VekEquationDistanceSurPln") || VekMathBasisFunctionXY::IsAKindOf(name);
}

bool VekEquationDistanceSurPln::IsOption(int options) const {
  if (options & ~0x77) return false;
  const int wanted = options | (options & VekEvalSecond ? 2 : 0) |
                     (options & VekEvalSecondRange  ? 48
                      : options & VekEvalFirstRange ? 16
                                                    : 0);
  return (wanted & ~s_.NativeOptions()) == 0;
}

template <class T, class... Tolerance>
void VekEquationDistanceSurPln::EvalJet(const T& x, const T& y, int order, T jet[6],
                                        const Tolerance&... tolerance) const {
  T h[6] = {};  // the height
  for (int i = 0; i < 3; ++i) {
    if (normal_[i] == 0) continue;
    T s[10] = {};
    VekMathJet::Of(s_[i], x, y, tolerance..., order, s);
    s[0] = s[0] - origin_[i];
    for (int k = 0; k < VekMathJet::kSize[order]; ++k) h[k] = h[k] + normal_[i] * s[k];
  }
  jet[0] = VekMathJet::SquareOf(h[0]);
  if (order > 0) jet[1] = 2. * (h[0] * h[1]), jet[2] = 2. * (h[0] * h[2]);
  if (order < 2) return;
  jet[3] = 2. * (VekMathJet::SquareOf(h[1]) + h[0] * h[3]);
  jet[4] = 2. * (h[1] * h[2] + h[0] * h[4]);
  jet[5] = 2. * (VekMathJet::SquareOf(h[2]) + h[0] * h[5]);
}

template <class T, class... Tolerance>
T VekEquationDistanceSurPln::EvalPart(int part, const T& x, const T& y, const Tolerance&... tolerance) const {
  T jet[6];
  EvalJet(x, y, part == 0 ? 0 : part < 3 ? 1 : 2, jet, tolerance...);
  return jet[part];
}

void VekEquationDistanceSurPln::Eval(const double& x, const double& y, int options, double* f, double* fx, double* fy,
                                     double* fxx, double* fxy, double* fyy) const {
  if (!(options & VekEvalUpToSecond)) return;
  double jet[6];
  EvalJet(x, y, options & VekEvalSecond ? 2 : options & VekEvalFirst ? 1 : 0, jet);
  double* const out[6] = {f, fx, fy, fxx, fxy, fyy};
  constexpr int kBits[6] = {1, 2, 2, 4, 4, 4};
  for (int i = 0; i < 6; ++i)
    if (options & kBits[i] && out[i]) *out[i] = jet[i];
}

bool VekEquationDistanceSurPln::GetBernstein(const VekMathInterval2D& box, VekMathBernsteinXY& out) const {
  out.SetConstant(0);
  for (int i = 0; i < 3; ++i) {
    VekMathBernsteinXY part;
    if (!s_[i].GetBernstein(box, part)) return false;
    part.AddConstant(-origin_[i]);
    if (!out.Add(part, normal_[i])) return false;
  }
  return out.Square();
}

double VekEquationDistanceSurPln::Eval(const double& x, const double& y) const { return EvalPart(0, x, y); }

VekMathInterval VekEquationDistanceSurPln::Eval(const VekMathInterval& x, const VekMathInterval& y,
                                                const VekTolerance& tolerance) const {
  return EvalPart(0, x, y, tolerance);
}

double VekEquationDistanceSurPln::EvalFirstDerivX(const double& x, const double& y) const { return EvalPart(1, x, y); }

VekMathInterval VekEquationDistanceSurPln::EvalFirstDerivX(const VekMathInterval& x, const VekMathInterval& y,
                                                           const VekTolerance& tolerance) const {
  return EvalPart(1, x, y, tolerance);
}

double VekEquationDistanceSurPln::EvalFirstDerivY(const double& x, const double& y) const { return EvalPart(2, x, y); }

VekMathInterval VekEquationDistanceSurPln::EvalFirstDerivY(const VekMathInterval& x, const VekMathInterval& y,
                                                           const VekTolerance& tolerance) const {
  return EvalPart(2, x, y, tolerance);
}

double VekEquationDistanceSurPln::EvalSecondDerivX2(const double& x, const double& y) const {
  return EvalPart(3, x, y);
}

VekMathInterval VekEquationDistanceSurPln::EvalSecondDerivX2(const VekMathInterval& x, const VekMathInterval& y,
                                                             const VekTolerance& tolerance) const {
  return EvalPart(3, x, y, tolerance);
}

double VekEquationDistanceSurPln::EvalSecondDerivXY(const double& x, const double& y) const {
  return EvalPart(4, x, y);
}

VekMathInterval VekEquationDistanceSurPln::EvalSecondDerivXY(const VekMathInterval& x, const VekMathInterval& y,
                                                             const VekTolerance& tolerance) const {
  return EvalPart(4, x, y, tolerance);
}

double VekEquationDistanceSurPln::EvalSecondDerivY2(const double& x, const double& y) const {
  return EvalPart(5, x, y);
}

VekMathInterval VekEquationDistanceSurPln::EvalSecondDerivY2(const VekMathInterval& x, const VekMathInterval& y,
                                                             const VekTolerance& tolerance) const {
  return EvalPart(5, x, y, tolerance);
}
