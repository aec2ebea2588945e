#pragma once

#include "VekOzmOperator.h"

class VekCartesianPoint;
class VekCrvLimits;
class VekCrvParam;
class VekPointOnCurve;

// Finds the points where the tangent of a limited curve is parallel to a direction. After a run, the cursor stands
// before the first point. Getters called without a current point raise VekGeoOpeInputError (InvalidGetUse). Created by
// VekDynCreateExtractSameTangent (pelmora/factories/FrameworkFactories.h).
class PELMORA_EXPORT VekExtractSameTangent : public VekOzmOperator {
 public:
  explicit VekExtractSameTangent(VekGeoFactory* factory) : VekOzmOperator(factory) {}
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual int GetNumberOfPoints() const = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual void GetParam(VekCrvParam& param) const = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;          // a new point of the factory
  virtual VekCartesianPoint* GetCartesianPoint() = 0;      // a new point of the factory
  virtual void SetLimits(const VekCrvLimits& limits) = 0;  // deletes the points
};
