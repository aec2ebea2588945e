/*
 * Gives the length of the derivative of a curve on a surface, where u(t) and v(t) run through x, y
 * and z of (u, v). The constructor puts a neutral part in place of each function that is not
 * given, so Eval can call all five without a test. Each object, copies included, holds its own
 * reference to the configuration until it is destroyed.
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
  if (configuration_) VekSoftwareConfigurationAddRef(&configuration_, this);
  for (const VekMathFunctionX** part : {&u_, &v_})
    if (!*part) VekOzmnull(), VekMathGetNeutralPart(*part);
  for (const VekMathFunctionXY*& part : s_)
    if (!part) VekOzmnull(), VekMathGetNeutralPart(part);
}

// The functions are shared with the other equation, so they must outlive both.
VekEquationNormDerivPCrv::VekEquationNormDerivPCrv(const VekEquationNormDerivPCrv& other)
    : VekMathBasisFunctionX(other),
      configuration_(other.configuration_),
      u_(other.u_),
      v_(other.v_),
      s_{other.s_[0], other.s_[1], other.s_[2]} {
  if (configuration_) VekSoftwareConfigurationAddRef(&configuration_, this);
}

VekEquationNormDerivPCrv::~VekEquationNormDerivPCrv() {
  if (configuration_) VekSoftwareConfigurationRelease(configuration_, this);
}

bool VekEquationNormDerivPCrv::IsAKindOf(const char* name) const {
  return SameName(name, IsA()) || VekMathBasisFunctionX::IsAKindOf(name);
}

double VekEquationNormDerivPCrv::Eval(const double& t) const {
  double u, v, du, dv, along[3];
  u_->Eval(t, 3, &u, &du, nullptr);
  v_->Eval(t, 3, &v, &dv, nullptr);
  for (int i = 0; i < 3; ++i) {
    double inU, inV;
    s_[i]->Eval(u, v, 2, nullptr, &inU, &inV, nullptr, nullptr, nullptr);
    // The chain rule, for one coordinate. With inU = 2, du = 3, inV = 1 and dv = -4 it gives 6 - 4
    // = 2.
    along[i] = inU * du + inV * dv;
  }
  return VekMathVector(along).Norm();
}
