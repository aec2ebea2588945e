#pragma once

#include "VekLocked.h"
#include "VekOzmOperator.h"
#include "VekSurLimits.h"
#include "VekSurTo2DMappingTypes.h"

class VekMathInterval2D;
class VekMathVector2D;
class VekSurface;

// Maps a limited surface onto a plane: from parameters (u, v) to coordinates (x, y), and back. A global mapping creates
// and deletes it. Evaluations return 0 when they succeed.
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
  // `dx`, `dy`: the derivatives of (u, v) with respect to x and y.
  unsigned char InvEval(double x, double y, VekSurParam& param, VekMathVector2D& dx, VekMathVector2D& dy) const;
  unsigned char InvEval(double x, double y, VekSurParam& param) const;
  // Gives the box around the images of the corners of the limits. Returns 1 when it contains the whole image.
  virtual unsigned char ComputeImage(VekMathInterval2D& image) const;
  // Returns whether a box in the plane, which may be reduced, can be mapped back; 1 by default.
  virtual unsigned char CheckInvImage(VekMathInterval2D&) const { return 1; }

  void GetReference(const VekSurface*& surface) const { surface = surface_; }
  void GetReferenceLimits(VekSurLimits& limits) const { limits = limits_; }
  VekMappingValidity GetValidity() const { return validity_; }

 protected:
  // Null limits stand for those of the surface. The surface stays locked.
  VekSurTo2DMapping(VekGeoFactory* factory, const VekSurface* surface, const VekSurLimits* limits,
                    VekMappingValidity validity);

 private:
  VekLocked<const VekSurface> surface_;
  VekSurLimits limits_;
  const VekMappingValidity validity_;
};
