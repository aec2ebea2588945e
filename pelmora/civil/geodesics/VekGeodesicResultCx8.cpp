#include "VekGeodesicResultCx8.h"

#include <cmath>

#include "VekGeoFactory.h"
#include "VekGeodesicChart.h"
#include "VekMathExplicitInterpol.h"
#include "VekMathPoint.h"
#include "VekMathPoint2D.h"
#include "VekMathVectorialFunctionX.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekSurface.h"

VekGeodesicResultCx8::VekGeodesicResultCx8(const VekGeodesicChart& chart, VekMathVectorialFunctionX& curve,
                                           const VekMathSetOfPointsND& places, double tolerance, bool byLength,
                                           const VekTolerance& modelTolerance, VekSoftwareConfiguration* configuration)
    : surface_(&chart.GetSurface()), isStraight_(IsStraight(curve, places, modelTolerance)) {
  VekMathExplicitInterpol interpolation(configuration, 2, &curve, tolerance * tolerance, modelTolerance);
  interpolation.SetSkipAll(1);
  interpolation.SetParametrizedByDistance(byLength);
  // In resolutions. Beside a fold of the surface, arcs may leave the curve in the chart, but not in space.
  constexpr double kFar = 100;
  isFollowed_ = interpolation.Run(places, params_, points_, first_, second_) == 0 &&
                interpolation.GetMaxError() <= kFar * kFar * modelTolerance.SquareResolution();
  VekMathPoint last, middle, next;
  VekMathPoint2D lastPlace;
  for (int i = 0; i < points_.GetNumberOfPoints(); ++i, last = next) {
    const VekMathPoint2D place(points_[i]);
    const VekSurParam param = chart.ToParam(points_[i]);
    surface_->EvalPoint(param, next);
    if (i > 0) {  // through the middle: a straight curve round a closed surface ends where it starts
      const double between[2] = {0.5 * (lastPlace[0] + place[0]), 0.5 * (lastPlace[1] + place[1])};
      surface_->EvalPoint(chart.ToParam(between), middle);
      length_ += last.DistanceTo(middle) + middle.DistanceTo(next);
      // An arc much longer than its chord swings out between the places at which its error was measured.
      constexpr double kLonger = 3;
      const double chord = lastPlace.DistanceTo(place);
      if (byLength && params_[i][0] - params_[i - 1][0] > kLonger * chord + kFar * modelTolerance.Resolution())
        isFollowed_ = false;
    }
    lastPlace = place;
    const double uv[2] = {param.GetParamU(), param.GetParamV()};
    points_.ReplacePoint(i, uv);
    for (VekMathSetOfPointsND* derivatives : {&first_, &second_}) {
      const double d[2] = {(*derivatives)[i][0] / chart.GetUnit(0), (*derivatives)[i][1] / chart.GetUnit(1)};
      derivatives->ReplacePoint(i, d);
    }
  }
}

// Whether the curve lies on the line from its start to its end, also between the places.
bool VekGeodesicResultCx8::IsStraight(const VekMathVectorialFunctionX& curve, const VekMathSetOfPointsND& places,
                                      const VekTolerance& tolerance) {
  constexpr int kBetween = 4;
  const int last = places.GetNumberOfPoints() - 1;
  if (last < 1) return false;
  const auto eval = [&](double t) {
    double xy[2];
    curve.Eval(t, xy);
    return VekMathPoint2D(xy);
  };
  const VekMathPoint2D start = eval(places[0][0]);
  const VekMathVector2D chord = eval(places[last][0]) - start;
  const double size = chord.Norm();
  for (int i = 0; i < last; ++i)
    for (int k = 1; k <= kBetween; ++k) {
      const double t = places[i][0] + (places[i + 1][0] - places[i][0]) * k / kBetween;
      if (!(std::fabs(chord ^ (eval(t) - start)) <= tolerance.Epsg() * size)) return false;
    }
  return size > 0;
}

VekPCurve* VekGeodesicResultCx8::CreatePCurve(VekGeoFactory* factory, Diagnostic& diagnostic) const {
  const VekTolerance& tolerance = factory->GetToleranceObject();
  const int last = points_.GetNumberOfPoints() - 1;
  diagnostic = !isFollowed_ ? TooFar : last < 1 || length_ < tolerance.Resolution() ? TooShort : Created;
  if (diagnostic != Created) return nullptr;
  VekSurface* const surface = const_cast<VekSurface*>(surface_);
  if (isStraight_)
    return factory->CreatePLine(surface->CreateParam(points_[0][0], points_[0][1]),
                                surface->CreateParam(points_[last][0], points_[last][1]), surface);
  return factory->CreatePSpline(params_, points_, first_, second_, 0, 1, surface);
}
