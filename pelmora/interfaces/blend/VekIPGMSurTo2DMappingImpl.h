/*
 * Makes a mapping between surface parameters and plane coordinates usable through
 * VekIPGMSurTo2DMapping. Eval goes from (u, v) or a VekSurParam to (x, y) and InvEval goes back,
 * with or without derivatives. No result is kept here: coordinates, derivatives, images and limits
 * come back through the caller's references.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMOperatorImpl.h"
#include "VekIPGMSurTo2DMapping.h"
#include "pelmora/blend/VekSurTo2DMapping.h"

class VekIPGMSurTo2DMappingImpl
    : public VekForwarding<VekIPGMSurTo2DMappingImpl, VekIPGMSurTo2DMapping, IID_VekIPGMSurTo2DMapping,
                           VekSurTo2DMapping, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  unsigned char Eval(double u, double v, double& x, double& y, double& dxdu, double& dxdv, double& dydu,
                     double& dydv) const override {
    /* Eval is overloaded, so &Op::Eval alone would not name a single function for To. Inside a
       lambda the compiler picks the overload from the arguments, which is why Eval and InvEval use
       Call while the other methods use To. */
    return Call([&](Op& op) { return op.Eval(u, v, x, y, dxdu, dxdv, dydu, dydv); });
  }
  unsigned char Eval(double u, double v, double& x, double& y) const override {
    return Call([&](Op& op) { return op.Eval(u, v, x, y); });
  }
  unsigned char Eval(const VekSurParam& param, double& x, double& y, double& dxdu, double& dxdv, double& dydu,
                     double& dydv) const override {
    return Call([&](Op& op) { return op.Eval(param, x, y, dxdu, dxdv, dydu, dydv); });
  }
  unsigned char Eval(const VekSurParam& param, double& x, double& y) const override {
    return Call([&](Op& op) { return op.Eval(param, x, y); });
  }
  /* The derivatives are those of the inverse direction, ordered by surface parameter: both of u
     first, then both of v. */
  unsigned char InvEval(double x, double y, double& u, double& v, double& dudx, double& dudy, double& dvdx,
                        double& dvdy) const override {
    return Call([&](Op& op) { return op.InvEval(x, y, u, v, dudx, dudy, dvdx, dvdy); });
  }
  unsigned char InvEval(double x, double y, double& u, double& v) const override {
    return Call([&](Op& op) { return op.InvEval(x, y, u, v); });
  }
  unsigned char InvEval(double x, double y, VekSurParam& param, VekMathVector2D& dx,
                        VekMathVector2D& dy) const override {
    return Call([&](Op& op) { return op.InvEval(x, y, param, dx, dy); });
  }
  unsigned char InvEval(double x, double y, VekSurParam& param) const override {
    return Call([&](Op& op) { return op.InvEval(x, y, param); });
  }
  unsigned char ComputeImage(VekMathInterval2D& image) const override { return To(&Op::ComputeImage, image); }
  unsigned char CheckInvImage(VekMathInterval2D& image) const override { return To(&Op::CheckInvImage, image); }
  void GetReference(const VekSurface*& surface) const override { To(&Op::GetReference, surface); }
  void GetReferenceLimits(VekSurLimits& limits) const override { To(&Op::GetReferenceLimits, limits); }
  VekMappingValidity GetValidity() const override { return To(&Op::GetValidity); }
};
