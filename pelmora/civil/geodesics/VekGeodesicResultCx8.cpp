#include "VekGeodesicResultCx8.h"

#include <cmath>

#include "VekGeoFactory.h"
#include "VekGeodesicChart.h"
#include "VekMathExplicitInterpol.h"
#include "VekMathPoint.h"
#include "VekMathPoint2D.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekSurface.h"

VekGeodesicResultCx8::VekGeodesicResultCx8(const VekGeodesicChart& chart, VekMathVectorialFunctionX& curve,
                                           const VekMathSetOfPointsND& places, double tolerance, bool byLength,
                                           const VekTolerance& modelTolerance, VekSoftwareConfiguration* configuration)
    : surface_(&chart.GetSurface()), unit_{chart.GetUnit(0), chart.GetUnit(1)} {
  VekMathExplicitInterpol interpolation(configuration, 2, &curve, tolerance * tolerance, modelTolerance);
  interpolation.SetSkipAll(1);
  interpolation.SetParametrizedByDistance(byLength);
  isFollowed_ = interpolation.Run(places, params_, points_, first_, second_) == 0;
  VekMathPoint last, next;
  for (int i = 0; i < points_.GetNumberOfPoints(); ++i, last = next) {
    const VekSurParam param = chart.ToParam(points_[i]);
    surface_->EvalPoint(param, next);
    if (i > 0) length_ += last.DistanceTo(next);
    const double uv[2] = {param.GetParamU(), param.GetParamV()};
    points_.ReplacePoint(i, uv);
    for (VekMathSetOfPointsND* derivatives : {&first_, &second_}) {
      const double d[2] = {(*derivatives)[i][0] / unit_[0], (*derivatives)[i][1] / unit_[1]};
      derivatives->ReplacePoint(i, d);
    }
  }
}

// All samples lie on the line from the first to the last, and run along it.
bool VekGeodesicResultCx8::IsStraight(const VekTolerance& tolerance) const {
  const int last = points_.GetNumberOfPoints() - 1;
  const auto get = [&](const double* a, const double* b) {
    return VekMathVector2D((a[0] - b[0]) * unit_[0], (a[1] - b[1]) * unit_[1]);
  };
  constexpr double kNull[2] = {0, 0};
  const VekMathVector2D chord = get(points_[last], points_[0]);
  const double size = chord.Norm();
  for (int i = 0; i <= last; ++i) {
    const VekMathVector2D along = get(first_[i], kNull);
    if (!(std::fabs(chord ^ get(points_[i], points_[0])) <= tolerance.Epsg() * size)) return false;
    if (!(std::fabs(chord ^ along) <= tolerance.AngleEpsilon() * size * along.Norm())) return false;
  }
  return size > 0;
}

VekPCurve* VekGeodesicResultCx8::CreatePCurve(VekGeoFactory* factory, Diagnostic& diagnostic) const {
  const VekTolerance& tolerance = factory->GetToleranceObject();
  const int last = points_.GetNumberOfPoints() - 1;
  diagnostic = !isFollowed_ ? TooFar : last < 1 || length_ < tolerance.Resolution() ? TooShort : Created;
  if (diagnostic != Created) return nullptr;
  VekSurface* const surface = const_cast<VekSurface*>(surface_);
  if (IsStraight(tolerance))
    return factory->CreatePLine(surface->CreateParam(points_[0][0], points_[0][1]),
                                surface->CreateParam(points_[last][0], points_[last][1]), surface);
  return factory->CreatePSpline(params_, points_, first_, second_, 0, 1, surface);
}
