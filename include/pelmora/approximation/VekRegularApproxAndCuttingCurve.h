#pragma once

#include "VekOzmOperator.h"

class VekCrvLimits;
class VekCurve;

// Approximates a curve by NURBS curves of a given continuity. It is cut where it is less smooth than that. Run returns
// the number of pieces, 0 after a failure. The operator owns the arrays, the factory the curves. Created by
// VekCreateApproxAndCuttingCurve (pelmora/factories/ApproximationFactories.h).
class PELMORA_EXPORT VekRegularApproxAndCuttingCurve : public VekOzmOperator {
 public:
  explicit VekRegularApproxAndCuttingCurve(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetLimits(
      const VekCrvLimits& limits) = 0;  // leaves out pieces that lie outside; must lie inside the limits of the input
  virtual void ForbidCutting() = 0;     // a curve that is less smooth then fails
  virtual void AllowCutting() = 0;
  virtual void GetCuts(int& count, double*& params) = 0;
  virtual VekCurve* GetCurve() = 0;                           // the only piece; null when there are several
  virtual void GetCurves(int& cuts, VekCurve**& pieces) = 0;  // one piece more than cuts; 0 and null for a single piece
  virtual double GetDeviation() = 0;
};
