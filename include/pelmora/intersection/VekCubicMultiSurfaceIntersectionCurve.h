#pragma once

#include "VekLists.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekMathPiecewiseXDel;

// Creates a curve of cubic pieces through known points of the intersection of two grids of surfaces. At the points it
// has the direction of the intersection; between them it only approximates it.
//
// Run always returns 1. There is no curve when a point lies off a grid. Created by
// VekCreateCubicMultiSurfaceIntersectionCurve (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekCubicMultiSurfaceIntersectionCurve : public VekGeoOperator {
 public:
  explicit VekCubicMultiSurfaceIntersectionCurve(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Pass the points of the curve, then two more: the ends of the intersection, which are only recorded.
  virtual void SetPoints(const VekListPtrVekMathPoint* points) = 0;
  virtual void SetParameters(const VekRawColldouble* parameters) = 0;  // one for each point, increasing along the curve
  // Give the coordinates as functions of the parameter, which belong to the operator. Null without a curve.
  virtual void GetCoordinateFunctions(const VekMathPiecewiseXDel*& x, const VekMathPiecewiseXDel*& y,
                                      const VekMathPiecewiseXDel*& z) = 0;
  virtual void GetCurves(VekListPtrVekCurve* curves) = 0;  // appends one for each piece; borrowed
};
