#include "VekGeodesicResultCx8.h"

#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "VekBisect.h"
#include "VekGeoFactory.h"
#include "VekGeodesicChart.h"
#include "VekHoldsBetween.h"
#include "VekMathExplicitInterpol.h"
#include "VekMathPoint.h"
#include "VekMathPoint2D.h"
#include "VekMathVectorialFunctionX.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekSurface.h"

namespace {

struct Nodes {
  std::vector<double> places;
  std::vector<int> bends;  // the indices of the nodes that must stay
};

// Where the derivatives of a surface leap, a curve that runs straight on bends in the chart. Two nodes right beside
// each other let it turn there, and nowhere else.
constexpr double kWidth = 0.02;  // in resolutions
Nodes AddBends(const VekGeodesicChart& chart, const VekMathVectorialFunctionX& curve,
               const VekMathSetOfPointsND& places, const VekTolerance& tolerance) {
  const int count = places.GetNumberOfPoints();
  Nodes nodes{{places.GetData(), places.GetData() + count}, {}};
  if (count < 2 || chart.GetSurface().GetContinuityAcrossPatches() > 0) return nodes;
  const auto getPatch = [&](double t) {
    double xy[2];
    curve.Eval(t, xy);
    const VekSurParam place = chart.ToParam(xy);
    return std::pair(place.GetPatchU(), place.GetPatchV());
  };
  struct Way {
    double inChart[2];
    VekMathPoint point;
    VekMathVector tangent;
  };
  const auto look = [&](double t) {
    double xy[2], bend[2];
    Way way;
    curve.Eval(t, xy, way.inChart, bend);
    VekGeodesicChart::Jet jet;
    chart.Eval(xy, jet);
    way.point = chart.GetSurface().EvalPoint(chart.ToParam(xy));
    way.tangent = jet.Sx * way.inChart[0] + jet.Sy * way.inChart[1];
    way.tangent.Normalize();
    return way;
  };
  const double start = places[0][0], end = places[count - 1][0];
  double from = start;
  auto patch = getPatch(from);
  std::vector<double>& all = nodes.places;
  all = {start};
  constexpr int kMostBorders = 8;  // between two places: along a border, rounding moves the curve to either side
  constexpr double kLeap = 1e-6, kSlack = 10;  // a march goes on for a little before it changes its patch
  for (int i = 1; i < count; ++i) {
    const double to = places[i][0];
    for (int k = 0; k < kMostBorders && from < to && getPatch(to) != patch; ++k) {
      const double border = VekBisect(from, to, [&](double t) { return getPatch(t) == patch; }).inside;
      const Way before = look(border);
      const double speed = std::hypot(before.inChart[0], before.inChart[1]),
                   beside = kWidth * tolerance.Resolution() / speed;
      from = (to - border < kSlack * beside ? to : border) + beside;
      if (!(from < end)) break;
      patch = getPatch(from);
      const Way after = look(from);
      const bool isBent = std::hypot(after.inChart[0] - before.inChart[0], after.inChart[1] - before.inChart[1]) >
                          kLeap * speed,
                 isStraight = before.point.DistanceTo(after.point) <= tolerance.Resolution() &&
                              (after.tangent - before.tangent).Norm() < tolerance.AngularTolerance();
      if (!isBent || !isStraight || border - beside <= start) continue;
      if (!nodes.bends.empty() && all[static_cast<size_t>(nodes.bends.back())] >= border - beside) {
        all.resize(static_cast<size_t>(nodes.bends.back()) + 1);  // through a corner between patches
        all.back() = from;
        continue;
      }
      while (all.back() >= border - beside) all.pop_back();
      for (const double bend : {border - beside, from}) {
        nodes.bends.push_back(static_cast<int>(all.size()));
        all.push_back(bend);
      }
    }
    if (to > all.back()) all.push_back(to);
    if (from < to) from = to, patch = getPatch(to);
  }
  return nodes;
}

// Where neighbouring geodesics cross, the curve of their ends stands still and turns back: a quintic would cut the tip
// off. Two nodes beside it let the curve turn there.
Nodes AddTips(const VekMathVectorialFunctionX& curve, const Nodes& given, const VekTolerance& tolerance) {
  using Way = std::array<double, 2>;
  const auto getWay = [&](double t) {
    double f[2];
    Way way;
    curve.Eval(t, f, way.data());
    return way;
  };
  const auto dot = [](const Way& a, const Way& b) { return a[0] * b[0] + a[1] * b[1]; };
  Nodes nodes;
  const auto add = [&nodes](double place, bool isBend) {
    if (isBend) nodes.bends.push_back(static_cast<int>(nodes.places.size()));
    nodes.places.push_back(place);
  };
  auto bend = given.bends.begin();
  Way last{};
  double end = -HUGE_VAL;  // of the last turn
  for (size_t i = 0; i < given.places.size(); ++i) {
    const double place = given.places[i];
    const bool isBend = bend != given.bends.end() && *bend == static_cast<int>(i);
    if (isBend) ++bend;
    const Way way = getWay(place);
    if (i > 0 && !isBend && dot(last, way) < 0) {
      const double tip = VekBisect(given.places[i - 1], place, [&](double t) {
                           const Way there = getWay(t);
                           return dot(there, way) < dot(there, last);
                         }).inside;
      double f[2], df[2], d2f[2];
      curve.Eval(tip, f, df, d2f);
      const double width = std::sqrt(2 * kWidth * tolerance.Resolution() / std::hypot(d2f[0], d2f[1]));
      const auto isFree = [&] {
        return nodes.bends.empty() || nodes.bends.back() + 1 < static_cast<int>(nodes.places.size());
      };
      while (nodes.places.size() > 1 && nodes.places.back() >= tip - width && isFree()) nodes.places.pop_back();
      if (nodes.places.back() < tip - width && tip + 2 * width < given.places.back()) {
        end = tip + 2 * width;
        add(tip - width, true), add(end, true);
      }
    }
    if (place > end) add(place, isBend);
    last = way;
  }
  return nodes;
}

}  // namespace

VekGeodesicResultCx8::VekGeodesicResultCx8(const VekGeodesicChart& chart, VekMathVectorialFunctionX& curve,
                                           const VekMathSetOfPointsND& places, double tolerance, bool byLength,
                                           const VekTolerance& modelTolerance, VekSoftwareConfiguration* configuration)
    : surface_(&chart.GetSurface()), isStraight_(IsStraight(curve, places, modelTolerance)) {
  VekMathExplicitInterpol interpolation(configuration, 2, &curve, tolerance * tolerance, modelTolerance);
  interpolation.SetSkipAll(1);
  interpolation.SetParametrizedByDistance(byLength);
  const double resolution = modelTolerance.Resolution();
  const auto follow = [&](const Nodes& nodes) {  // returns the largest error
    VekMathSetOfPointsND starts(1);
    for (const double& place : nodes.places) starts.AddPoint(&place);
    interpolation.SetExactPoints(nodes.bends.data(), static_cast<int>(nodes.bends.size()), nullptr);
    const auto run = [&](bool nearest) {
      interpolation.SetBestParametrization(nearest);
      return interpolation.Run(starts, params_, points_, first_, second_) == 0 ? std::sqrt(interpolation.GetMaxError())
                                                                               : HUGE_VAL;
    };
    // The parameter of a geodesic is its length. Right beside a pole, where the chart is stretched, the shape must do.
    const double error = byLength ? HUGE_VAL : run(false);
    return error <= tolerance ? error : run(true);
  };
  Nodes bent = AddBends(chart, curve, places, modelTolerance);
  if (byLength) bent = AddTips(curve, bent, modelTolerance);
  double error = follow(bent);
  // An offset surface may leap itself: the places alone may then lead farther.
  if (!bent.bends.empty() && error > resolution) {
    const double other = follow({{places.GetData(), places.GetData() + places.GetNumberOfPoints()}, {}});
    error = other <= error ? other : follow(bent);
  }
  // In resolutions. Beside a fold of the surface, arcs may leave the curve in the chart, but not in space.
  constexpr double kFar = 100;
  isFollowed_ = error <= kFar * resolution;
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
  for (int i = 0; i < last; ++i) {
    const auto isOnLine = [&](double share) {
      return std::fabs(chord ^ (eval(std::lerp(places[i][0], places[i + 1][0], share)) - start)) <=
             tolerance.Epsg() * size;
    };
    if (!isOnLine(1) || !VekHoldsBetween(isOnLine)) return false;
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
