#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCurve;

// Joins a row of points with directions by arcs of one radius and segments, tangent everywhere. The pieces come in the
// order of travel.
class PELMORA_EXPORT VekBendOperator : public VekGeoOperator {
 public:
  explicit VekBendOperator(VekGeoFactory* factory) : VekGeoOperator(factory) {}
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekBendOperator_MetaClass() { return StaticMetaClass(); }

  virtual int GetStatus() const = 0;  // 1: all joined; 0: a pair could not be; -1: not run, or no usable points
  // The first point of the pair that could not be joined, or -1, and the VekBendDiagnostic that says why. The pieces
  // before it stay.
  virtual int GetFailureIndex(int* diagnostic = nullptr) const = 0;
  virtual int GetNumberOfCurves() const = 0;
  virtual void BeginningCurve() = 0;
  virtual bool NextCurve() = 0;  // first to be called before the first curve
  virtual VekCurve* GetCurve() = 0;
  virtual void GetCurveLimits(VekCrvLimits& limits) const = 0;  // after GetCurve; untouched when there is no piece
};
