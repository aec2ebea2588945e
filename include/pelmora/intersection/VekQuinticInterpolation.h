#pragma once

#include <vector>

#include "VekMathSetOfPointsND.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekFrFNurbsMultiForm;

// A smooth curve through points of any dimension, quintic between two of them. The constructor computes it.
class PELMORA_EXPORT VekQuinticInterpolation : public VekGeoOperator {
 public:
  ~VekQuinticInterpolation() override;

  int GetNumberOfPoints() const { return points_.GetNumberOfPoints(); }
  const double* GetParameters() const { return params_.data(); }  // increasing
  // Row for row; null after a failure.
  const VekMathSetOfPointsND* GetFirstDerivatives() const { return first_; }
  const VekMathSetOfPointsND* GetSecondDerivatives() const { return second_; }

  // As NURBS, one knot for each point; the caller's. Null for points of more than three coordinates, and for other
  // arguments than 1 and 1.
  VekFrFNurbsMultiForm* GetMultiForm(int form, int kind) const;
  // In space, a new curve of the factory; null for points of other dimensions.
  VekCurve* GetCurve(VekGeoFactory* factory, int option = 0) const;

 protected:
  VekQuinticInterpolation(VekGeoFactory* factory, const VekMathSetOfPointsND& points);

  VekMathSetOfPointsND points_;
  std::vector<double> params_;
  VekMathSetOfPointsND *first_ = nullptr, *second_ = nullptr;  // the caller's or this object's
};
