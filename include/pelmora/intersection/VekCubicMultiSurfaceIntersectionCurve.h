#pragma once

#include "VekLists.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekMathPiecewiseXDel;

// A curve of cubic pieces through known points of the intersection of two grids of surfaces, smooth at each, where it
// runs as the intersection does. Between the points it only comes near the intersection.
//
// Run always returns 1. There is no curve when a point lies off a grid.
class PELMORA_EXPORT VekCubicMultiSurfaceIntersectionCurve : public VekGeoOperator {
 public:
  explicit VekCubicMultiSurfaceIntersectionCurve(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // The points of the curve, then two more: the ends of the intersection, which are only recorded.
  virtual void SetPoints(const VekListPtrVekMathPoint* points) = 0;
  virtual void SetParameters(const VekRawColldouble* parameters) = 0;  // one for each, increasing along the curve
  // Functions of the parameters; the operator's. Null without a curve.
  virtual void GetCoordinateFunctions(const VekMathPiecewiseXDel*& x, const VekMathPiecewiseXDel*& y,
                                      const VekMathPiecewiseXDel*& z) = 0;
  virtual void GetCurves(VekListPtrVekCurve* curves) = 0;  // appends one for each piece; the factory's
};
