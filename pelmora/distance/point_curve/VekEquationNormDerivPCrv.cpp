/*
 * Computes the speed in space of a curve drawn on a surface: u(t) and v(t) give the place in the
 * parameter plane, and x, y and z map it to space. Null functions are replaced by neutral ones in
 * the constructor, so Eval needs no null checks.
 */
#include "pelmora/distance/VekEquationNormDerivPCrv.h"

#include "VekMathFunctionXY.h"
#include "VekMathParts.h"
#include "VekMathVector.h"
#include "VekSoftwareConfiguration.h"

VekEquationNormDerivPCrv::VekEquationNormDerivPCrv(VekSoftwareConfiguration* configuration,
                                                   const VekTolerance& tolerance, const VekMathFunctionX* u,
                                                   const VekMathFunctionX* v, const VekMathFunctionXY* x,
                                                   const VekMathFunctionXY* y, const VekMathFunctionXY* z)
    : VekMathBasisFunctionX(tolerance, 0, 1), configuration_(configuration), u_(u), v_(v), s_{x, y, z} {
  for (const VekMathFunctionX** part : {&u_, &v_})
    if (!*part) VekOzmnull(), VekMathGetNeutralPart(*part);
  for (const VekMathFunctionXY*& part : s_)
    if (!part) VekOzmnull(), VekMathGetNeutralPart(part);
}

double VekEquationNormDerivPCrv::Eval(const double& t) const {
  double u, v, du, dv, along[3];
  u_->Eval(t, VekEvalUpToFirst, &u, &du, nullptr);
  v_->Eval(t, VekEvalUpToFirst, &v, &dv, nullptr);
  for (int i = 0; i < 3; ++i) {
    double inU, inV;
    s_[i]->Eval(u, v, VekEvalFirst, nullptr, &inU, &inV, nullptr, nullptr, nullptr);
    // Chain rule: with inU = 2, du = 3, inV = 1 and dv = 4 this coordinate changes at the rate 10.
    along[i] = inU * du + inV * dv;
  }
  return VekMathVector(along).Norm();
}
