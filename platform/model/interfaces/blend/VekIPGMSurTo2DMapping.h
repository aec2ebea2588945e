/*
 * Converts between the parameters u and v of a surface and the plane coordinates x and y, in both
 * directions. CreateLocalMapping of the global mapping makes such an object for one surface and
 * its limits. Results leave through references, and the evaluations return a byte beside them.
 */
#pragma once

#include "VekIPGMOperator.h"
#include "VekSurTo2DMappingTypes.h"

class VekMathInterval2D;
class VekMathVector2D;
class VekSurLimits;
class VekSurParam;
class VekSurface;

// The protected interface of VekSurTo2DMapping, whose header describes each operation.
class PELMORA_EXPORT VekIPGMSurTo2DMapping : public VekIPGMOperator, public VekSurTo2DMappingTypes {
 public:
  virtual unsigned char Eval(double u, double v, double& x, double& y, double& dxdu, double& dxdv, double& dydu,
                             double& dydv) const = 0;
  virtual unsigned char Eval(double u, double v, double& x, double& y) const = 0;
  virtual unsigned char Eval(const VekSurParam& param, double& x, double& y, double& dxdu, double& dxdv, double& dydu,
                             double& dydv) const = 0;
  virtual unsigned char Eval(const VekSurParam& param, double& x, double& y) const = 0;
  // Where the mapping can be inverted, these derivatives form the inverse matrix of those from
  // Eval: with dxdu 2, dydv 4 and the mixed ones 0, dudx is 0.5 and dvdy is 0.25.
  virtual unsigned char InvEval(double x, double y, double& u, double& v, double& dudx, double& dudy, double& dvdx,
                                double& dvdy) const = 0;
  virtual unsigned char InvEval(double x, double y, double& u, double& v) const = 0;
  virtual unsigned char InvEval(double x, double y, VekSurParam& param, VekMathVector2D& dx,
                                VekMathVector2D& dy) const = 0;
  virtual unsigned char InvEval(double x, double y, VekSurParam& param) const = 0;
  virtual unsigned char ComputeImage(VekMathInterval2D& image) const = 0;
  virtual unsigned char CheckInvImage(VekMathInterval2D& image) const = 0;
  virtual void GetReference(const VekSurface*& surface) const = 0;
  virtual void GetReferenceLimits(VekSurLimits& limits) const = 0;
  virtual VekMappingValidity GetValidity() const = 0;
};

inline constexpr GUID IID_VekIPGMSurTo2DMapping = VekMakeInterfaceId("VekIPGMSurTo2DMapping");
