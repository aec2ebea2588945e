#pragma once

#include <vector>

#include "VekMathSetOfPointsND.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekFrFNurbsMultiForm;

// A smooth curve through points of any dimension, with one arc of degree 5 between two points. Created by
// VekPrivCreateCrvQuinticInterpolation (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekQuinticInterpolation : public VekGeoOperator {
 public:
  ~VekQuinticInterpolation() override;

  int GetNumberOfPoints() const { return points_.GetNumberOfPoints(); }
  const double* GetParameters() const { return params_.data(); }  // increasing
  // One row for each point; null after a failure.
  const VekMathSetOfPointsND* GetFirstDerivatives() const { return first_; }
  const VekMathSetOfPointsND* GetSecondDerivatives() const { return second_; }

  // Returns the curve as NURBS data with one knot for each point, which the caller deletes. Both arguments must be 1.
  // Null otherwise, and for points with more than three coordinates.
  VekFrFNurbsMultiForm* GetMultiForm(int form, int kind) const;
  // Creates the curve in the factory. Null for points with other than three coordinates.
  VekCurve* GetCurve(VekGeoFactory* factory, int option = 0) const;

 protected:
  VekQuinticInterpolation(VekGeoFactory* factory, const VekMathSetOfPointsND& points);

  VekMathSetOfPointsND points_;
  std::vector<double> params_;
  VekMathSetOfPointsND *first_ = nullptr, *second_ = nullptr;  // the caller's or this object's
};
