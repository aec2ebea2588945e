#pragma once

#include "VekOzmOperator.h"

class VekCrvLimits;
class VekCrvParam;
class VekPCurve;
class VekPointOnCurve;

// Finds the circles in the parameter plane of a surface that touch three curves. The centre lies on the required side
// of each curve: 1 left, -1 right.
//
// Circles come in the order of their contacts on the first curve. A circle that touches one curve where another one
// passes is left out. Getters called without a current circle raise VekGeoOpeInputError (InvalidGetUse). They create
// new geometry at every call, which stays in the factory. Run returns 1 when the search ended early: circles may be
// missing. Created by VekCreateTriTangentPCrv (pelmora/factories/ConstructionFactories.h).
class PELMORA_EXPORT VekTriTangentPCrv : public VekOzmOperator {
 public:
  explicit VekTriTangentPCrv(VekGeoFactory* factory) : VekOzmOperator(factory) {}
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekTriTangentPCrv_MetaClass() { return StaticMetaClass(); }

  virtual void SetLimits(const VekPCurve* curve, const VekCrvLimits& limits) = 0;  // the current ones by default
  virtual void SetRadiusLimits(double least, double largest) = 0;                  // none by default
  virtual int GetNumberOfPCircles() = 0;
  virtual void BeginningPCircle() = 0;
  virtual uchar NextPCircle() = 0;  // returns 0 after the last circle; the next call then starts again
  virtual VekPointOnCurve* GetPointOnPCurve(const VekPCurve* curve) = 0;     // the contact; null for another curve
  virtual void GetSurParam(const VekPCurve* curve, VekCrvParam& param) = 0;  // of the contact on the curve
  virtual VekPCurve* GetPCircle() = 0;                                       // through the three contacts
};
