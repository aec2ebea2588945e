#pragma once

#include "VekOzmOperator.h"

class VekSurLimits;
class VekSurface;

// Approximates a surface by NURBS surfaces of a given continuity, cut along the lines where the surface itself is less
// smooth. Run returns how many pieces there are, 0 for a failure. Arrays belong to the operator, surfaces to the
// factory.
class PELMORA_EXPORT VekRegularApproxAndCuttingSurface : public VekOzmOperator {
 public:
  explicit VekRegularApproxAndCuttingSurface(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetLimits(
      const VekSurLimits& limits) = 0;  // pieces wholly outside are left out; must lie in the input's
  virtual void ForbidCutting() = 0;     // then a surface that is less smooth fails
  virtual void GetCutsU(int& count, double*& params) = 0;
  virtual void GetCutsV(int& count, double*& params) = 0;
  virtual VekSurface* GetSurface() = 0;  // the only piece; null when there are several
  // One row more than cuts along u, one piece a row more than cuts along v; zeros and null for a single piece.
  virtual void GetSurfaces(int& cutsU, int& cutsV, VekSurface***& pieces) = 0;
  virtual double GetDeviation() = 0;
  virtual void GetNumberOfDoubleInsertions(int& u, int& v) = 0;
};
