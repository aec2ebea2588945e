/*
 * Chains a first mapping with a pair of plane functions and gives values and first derivatives in
 * both directions. Going forward, the first mapping runs before the forward pair; going back, the
 * back pair runs first and its result enters the first mapping's inverse. Both ways combine the
 * derivatives by the chain rule and return the first mapping's failure code.
 */
#include "VekSurTo2DCompositionMapping.h"

#include "VekMathFunctionXY.h"
#include "pelmora/framework/VekRaiseInput.h"

[[noreturn]] static void Refuse() {
  VekRaiseInput(VekGeoOpeInputError::FailingCreation, " VekSurTo2DCompositionMapping");
}

static const VekSurTo2DMapping& Check(const std::unique_ptr<const VekSurTo2DMapping>& first) {
  // The base class is initialised before the members, so the validity is read here while the
  // parameter still owns the mapping. Refuse does not return, so the dereference behind the comma
  // is never reached.
  return first ? *first : (Refuse(), *first);
}

// The value and the derivatives by x and y of both functions.
static void Eval(const VekMathFunctionXY* const functions[2], double x, double y, double f[2], double slopes[2][2]) {
  if (!functions[0] || !functions[1]) Refuse();
  for (int k = 0; k < 2; ++k)
    functions[k]->Eval(x, y, VekEvalUpToSecond, &f[k], &slopes[k][0], &slopes[k][1], nullptr, nullptr, nullptr);
}

VekSurTo2DCompositionMapping::VekSurTo2DCompositionMapping(VekGeoFactory* factory, const VekSurface* surface,
                                                           std::unique_ptr<const VekSurTo2DMapping> first,
                                                           const VekMathFunctionXY* const forward[2],
                                                           const VekMathFunctionXY* const back[2])
    : VekSurTo2DMapping(factory, surface, nullptr, Check(first).GetValidity()),
      first_(std::move(first)),
      forward_{forward[0], forward[1]},
      back_{back[0], back[1]} {}

unsigned char VekSurTo2DCompositionMapping::Eval(double u, double v, double& x, double& y, double& dxdu, double& dxdv,
                                                 double& dydu, double& dydv) const {
  double flat[2], d[2][2], f[2], slopes[2][2];
  const unsigned char failed = first_->Eval(u, v, flat[0], flat[1], d[0][0], d[0][1], d[1][0], d[1][1]);
  ::Eval(forward_, flat[0], flat[1], f, slopes);
  x = f[0], y = f[1];
  // Row k of d holds the derivatives of flat[k] by u and v. With slopes[0] = {2, 3} and
  // derivatives by u of 1 and 4, dxdu is 2 * 1 + 3 * 4 = 14.
  dxdu = slopes[0][0] * d[0][0] + slopes[0][1] * d[1][0], dxdv = slopes[0][0] * d[0][1] + slopes[0][1] * d[1][1];
  dydu = slopes[1][0] * d[0][0] + slopes[1][1] * d[1][0], dydv = slopes[1][0] * d[0][1] + slopes[1][1] * d[1][1];
  return failed;
}

unsigned char VekSurTo2DCompositionMapping::InvEval(double x, double y, double& u, double& v, double& dudx,
                                                    double& dudy, double& dvdx, double& dvdy) const {
  double flat[2], slopes[2][2], d[2][2];
  ::Eval(back_, x, y, flat, slopes);
  const unsigned char failed = first_->InvEval(flat[0], flat[1], u, v, d[0][0], d[0][1], d[1][0], d[1][1]);
  // Here d is the outer matrix and slopes the inner one, the reverse of Eval, so the product must
  // keep this order.
  dudx = d[0][0] * slopes[0][0] + d[0][1] * slopes[1][0], dudy = d[0][0] * slopes[0][1] + d[0][1] * slopes[1][1];
  dvdx = d[1][0] * slopes[0][0] + d[1][1] * slopes[1][0], dvdy = d[1][0] * slopes[0][1] + d[1][1] * slopes[1][1];
  return failed;
}
