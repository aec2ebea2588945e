#pragma once

#include "VekOzmOperator.h"

class VekCrvLimits;
class VekCurve;

// Approximates a curve by NURBS curves of a given continuity, cut where the curve itself is less smooth. Run returns
// how many pieces there are, 0 for a failure. Arrays belong to the operator, curves to the factory.
class PELMORA_EXPORT VekRegularApproxAndCuttingCurve : public VekOzmOperator {
 public:
  explicit VekRegularApproxAndCuttingCurve(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetLimits(
      const VekCrvLimits& limits) = 0;  // pieces wholly outside are left out; must lie in the input's
  virtual void ForbidCutting() = 0;     // then a curve that is less smooth fails
  virtual void AllowCutting() = 0;
  virtual void GetCuts(int& count, double*& params) = 0;
  virtual VekCurve* GetCurve() = 0;                           // the only piece; null when there are several
  virtual void GetCurves(int& cuts, VekCurve**& pieces) = 0;  // one piece more than cuts; 0 and null for a single piece
  virtual double GetDeviation() = 0;
};
