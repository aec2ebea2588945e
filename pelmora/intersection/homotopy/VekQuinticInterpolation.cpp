/*
 * Hands out points with their first and second derivatives as a quintic spline, either as a multi
 * form or as a curve. Both ways need the two sets of derivatives and return null without them.
 */
#include "pelmora/intersection/VekQuinticInterpolation.h"

#include "VekFrFNurbsMultiForm.h"
#include "VekGeoFactory.h"
#include "VekKnotVector.h"
#include "VekSplineCurve.h"
#include "VekTolerance.h"

VekQuinticInterpolation::VekQuinticInterpolation(VekGeoFactory* factory, const VekMathSetOfPointsND& points)
    : VekGeoOperator(factory), points_(points) {}

VekQuinticInterpolation::~VekQuinticInterpolation() = default;

VekFrFNurbsMultiForm* VekQuinticInterpolation::GetMultiForm(int form, int kind) const {
  const int dim = points_.GetDimension(), n = GetNumberOfPoints();
  if (form != 1 || kind != 1 || dim > 3 || !first_ || !second_) return nullptr;
  // Three knots at an inner point leave a spline of degree 5 two continuous derivatives; six at
  // the ends make it begin and end at its outer points. Three points give 6 + 3 + 6 = 15 knots and
  // 15 - 6 = 9 poles, one for each given place and derivative.
  std::vector<int> multiplicities(static_cast<size_t>(n), 3);
  multiplicities.front() = multiplicities.back() = 6;
  VekKnotVector knots(5);
  knots.SetNonUniformKnotVector(5, n, params_.data(), multiplicities.data());
  VekMathSetOfPointsND rows[3] = {VekMathSetOfPointsND(3, n), VekMathSetOfPointsND(3, n), VekMathSetOfPointsND(3, n)};
  const VekMathSetOfPointsND* const from[3] = {&points_, first_, second_};
  for (int k = 0; k < 3; ++k)
    for (int i = 0; i < n; ++i) {
      // Points of one or two dimensions keep zeros in the remaining coordinates.
      double row[3] = {0, 0, 0};
      from[k]->GetPoint(i, row);
      rows[k].AddPoint(row);
    }
  VekGeoFactory* const factory = GetFactory();
  return new VekFrFNurbsMultiForm(knots, rows[0], rows[1], rows[2],
                                  factory ? factory->GetToleranceObject() : VekGetDefaultTolerance());
}

VekCurve* VekQuinticInterpolation::GetCurve(VekGeoFactory* factory, int) const {
  if (!factory || points_.GetDimension() != 3 || !first_ || !second_) return nullptr;
  VekMathSetOfPointsND params(1, GetNumberOfPoints());
  for (const double t : params_) params.AddPoint(&t);
  return factory->CreateSpline(params, points_, *first_, *second_);
}
