/*
 * Gives the squared distance of a surface point from a plane, with derivatives up to the second
 * order. The height over the plane is the sum of the coordinates less the origin, weighted by the
 * normal, and the result is its square. It is a true squared distance only for a normal of length
 * one, as nothing here scales it. One template serves numbers and intervals, and GetBernstein
 * builds the same square as a polynomial over a box.
 */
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
    : VekMathJetFunctionXY(tolerance, 2, 1), s_({x, y, z}), configuration_(configuration) {
  std::copy_n(VekGivenArray(origin), 3, origin_), std::copy_n(VekGivenArray(normal), 3, normal_);
}

bool VekEquationDistanceSurPln::IsAKindOf(const char* name) const {
  return SameName(name, "VekEquationDistanceSurPln") || VekMathBasisFunctionXY::IsAKindOf(name);
}

// The derivatives of a square contain the height itself and its lower derivatives, so the
// coordinates must offer all lower orders too.
bool VekEquationDistanceSurPln::IsOption(int options) const {
  return !(options & ~kVekEvalKnown) && (VekAddLowerOrders(options) & ~s_.NativeOptions()) == 0;
}

template <class T, class... Tolerance>
void VekEquationDistanceSurPln::ComputeJet(const T& x, const T& y, int order, T* jet,
                                           const Tolerance&... tolerance) const {
  T h[6] = {};  // the height
  for (int i = 0; i < 3; ++i) {
    // A coordinate with no weight is not even evaluated, which spares work for planes square to an
    // axis.
    if (normal_[i] == 0) continue;
    T s[10] = {};
    VekMathJet::Of(s_[i], x, y, tolerance..., order, s);
    s[0] = s[0] - origin_[i];
    for (int k = 0; k < VekMathJet::kSize[order]; ++k) h[k] = h[k] + normal_[i] * s[k];
  }
  // With intervals a plain product would forget that both factors are the same: [-1, 2] times
  // itself reaches down to -2.
  jet[0] = VekMathJet::SquareOf(h[0]);
  if (order > 0) jet[1] = 2. * (h[0] * h[1]), jet[2] = 2. * (h[0] * h[2]);
  if (order < 2) return;
  // Product rule: a height of 3 with slope 2 and second derivative 1 gives 2 * (4 + 3 * 1) = 14.
  jet[3] = 2. * (VekMathJet::SquareOf(h[1]) + h[0] * h[3]);
  jet[4] = 2. * (h[1] * h[2] + h[0] * h[4]);
  jet[5] = 2. * (VekMathJet::SquareOf(h[2]) + h[0] * h[5]);
}

void VekEquationDistanceSurPln::EvalJet(double x, double y, int order, double* jet) const {
  ComputeJet(x, y, order, jet);
}

void VekEquationDistanceSurPln::EvalJet(const VekMathInterval& x, const VekMathInterval& y,
                                        const VekTolerance& tolerance, int order, VekMathInterval* jet) const {
  ComputeJet(x, y, order, jet, tolerance);
}

bool VekEquationDistanceSurPln::GetBernstein(const VekMathInterval2D& box, VekMathBernsteinXY& out) const {
  out.SetConstant(0);
  for (int i = 0; i < 3; ++i) {
    VekMathBernsteinXY part;
    // On failure the output may already hold some of the sum and must not be used.
    if (!s_[i].GetBernstein(box, part)) return false;
    part.AddConstant(-origin_[i]);
    if (!out.Add(part, normal_[i])) return false;
  }
  return out.Square();
}
