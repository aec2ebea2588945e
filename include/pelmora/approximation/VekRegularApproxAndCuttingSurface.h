#pragma once

#include "VekOzmOperator.h"

class VekSurLimits;
class VekSurface;

// Approximates a surface by NURBS surfaces of a given continuity. It is cut along the lines where it is less smooth
// than that. Run returns the number of pieces, 0 after a failure. The operator owns the arrays, the factory the
// surfaces. Created by VekCreateApproxAndCuttingSurface (pelmora/factories/ApproximationFactories.h).
class PELMORA_EXPORT VekRegularApproxAndCuttingSurface : public VekOzmOperator {
 public:
  explicit VekRegularApproxAndCuttingSurface(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetLimits(
      const VekSurLimits& limits) = 0;  // leaves out pieces that lie outside; must lie inside the limits of the input
  virtual void ForbidCutting() = 0;     // a surface that is less smooth then fails
  virtual void GetCutsU(int& count, double*& params) = 0;
  virtual void GetCutsV(int& count, double*& params) = 0;
  virtual VekSurface* GetSurface() = 0;  // the only piece; null when there are several
  // Gives (cutsU + 1) rows of (cutsV + 1) pieces each; zeros and null for a single piece.
  virtual void GetSurfaces(int& cutsU, int& cutsV, VekSurface***& pieces) = 0;
  virtual double GetDeviation() = 0;
  virtual void GetNumberOfDoubleInsertions(int& u, int& v) = 0;
};
