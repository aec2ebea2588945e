#pragma once

#include "VekLocked.h"
#include "VekOzmOperator.h"
#include "VekSurLimits.h"
#include "VekSurTo2DMappingTypes.h"

class VekMathInterval2D;
class VekMathVector2D;
class VekSurface;

// Lays a surface, within limits, on a plane: its parameters u, v become coordinates x, y there, and back. A global
// mapping makes it, and deletes it again. Evaluations return 0 when they succeed.
class PELMORA_EXPORT VekSurTo2DMapping : public VekOzmOperator, public VekSurTo2DMappingTypes {
 public:
  ~VekSurTo2DMapping() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual unsigned char Eval(double u, double v, double& x, double& y, double& dxdu, double& dxdv, double& dydu,
                             double& dydv) const = 0;
  virtual unsigned char InvEval(double x, double y, double& u, double& v, double& dudx, double& dudy, double& dvdx,
                                double& dvdy) const = 0;
  unsigned char Eval(double u, double v, double& x, double& y) const;
  unsigned char InvEval(double x, double y, double& u, double& v) const;
  unsigned char Eval(const VekSurParam& param, double& x, double& y, double& dxdu, double& dxdv, double& dydu,
                     double& dydv) const;
  unsigned char Eval(const VekSurParam& param, double& x, double& y) const;
  // `dx` and `dy`: how the two parameters move with x, and with y.
  unsigned char InvEval(double x, double y, VekSurParam& param, VekMathVector2D& dx, VekMathVector2D& dy) const;
  unsigned char InvEval(double x, double y, VekSurParam& param) const;
  // The box around the images of the limits' corners. 1 when the whole image lies in it.
  virtual unsigned char ComputeImage(VekMathInterval2D& image) const;
  // Whether a box of the plane leads back to the surface: 1 by default; a mapping that overrides it may shrink the box.
  virtual unsigned char CheckInvImage(VekMathInterval2D&) const { return 1; }

  void GetReference(const VekSurface*& surface) const { surface = surface_; }
  void GetReferenceLimits(VekSurLimits& limits) const { limits = limits_; }
  VekMappingValidity GetValidity() const { return validity_; }

 protected:
  // Without limits those of the surface count, which stays locked.
  VekSurTo2DMapping(VekGeoFactory* factory, const VekSurface* surface, const VekSurLimits* limits,
                    VekMappingValidity validity);

 private:
  VekLocked<const VekSurface> surface_;
  VekSurLimits limits_;
  const VekMappingValidity validity_;
};
