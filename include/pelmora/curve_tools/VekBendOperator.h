#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCurve;

// Joins points with given directions by arcs of one radius and straight segments, as a bent pipe does. Between two
// points it bends, runs straight, and bends again: it does not follow the directions up to their corner. No bend turns
// by more than half a turn. Pieces meet with a common tangent, and come in the order in which the points are passed.
// Created by VekCreateBendOperator (pelmora/factories/CurveToolsFactories.h).
class PELMORA_EXPORT VekBendOperator : public VekGeoOperator {
 public:
  explicit VekBendOperator(VekGeoFactory* factory) : VekGeoOperator(factory) {}
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekBendOperator_MetaClass() { return StaticMetaClass(); }

  virtual int GetStatus() const = 0;  // 1: all joined; 0: a pair could not be joined; -1: not run, or no usable points
  // Returns the index of the first point of the pair that could not be joined, or -1, and a VekBendDiagnostic with the
  // reason. The pieces before it are available.
  virtual int GetFailureIndex(int* diagnostic = nullptr) const = 0;
  virtual int GetNumberOfCurves() const = 0;
  virtual void BeginningCurve() = 0;
  virtual bool NextCurve() = 0;  // call it before reading the first curve, too
  virtual VekCurve* GetCurve() = 0;
  virtual void GetCurveLimits(VekCrvLimits& limits) const = 0;  // call it after GetCurve; no output without a piece
};
