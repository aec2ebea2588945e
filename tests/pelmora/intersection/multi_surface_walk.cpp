// Intersections of grids of surfaces: the same curves as those of the whole surfaces.

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <vector>

#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCrvLimits.h"
#include "VekEdgeCurve.h"
#include "VekMultiSurface.h"
#include "VekNurbsSurface.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionMultiSurface.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

// A rectangle of a surface's parameters as n x m cells.
std::unique_ptr<VekMultiSurface> Divide(VekSurface* surface, int n, int m) {
  double low[2], high[2];
  surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  auto grid = std::make_unique<VekMultiSurface>(n, m);
  const auto at = [&](int k, int i, int count) {
    return i == count ? high[k] : low[k] + (high[k] - low[k]) * i / count;
  };
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < m; ++j)
      grid->SetSurface(
          i, j, surface,
          VekSurLimits(at(0, i, n), at(1, j, m), at(0, i + 1, n), at(1, j + 1, m), surface->GetParamReference()));
  return grid;
}

struct Walls : TestModel {
  // A hilly floor and a bent wall that stands on it.
  VekSurface* const floor = MakeSplineSurface(
      factory, [](double u, double v) { return VekMathPoint(100 * u, 100 * v, 5 * std::sin(6 * u) * std::cos(5 * v)); },
      100, 100);
  VekSurface* const wall = MakeSplineSurface(
      factory, [](double u, double v) { return VekMathPoint(100 * u, 50 + 30 * std::sin(5 * u), 40 * v - 20); }, 100,
      40);
};

double Length(const VekCurve* curve) {
  return std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(curve))->GetLength();
}

}  // namespace

// What runs from a place of the whole curve to another one, given as parts of its length of parameters.
static void CheckWalk(const Walls& m, const VekCurve& whole, int n, int k, double from, double to, uchar interpolation,
                      uchar hv) {
  SCOPED_TRACE(testing::Message() << n << " x " << n << " and " << k << " x " << k << " cells, " << from << " to " << to
                                  << ", flags " << int(interpolation) << int(hv));
  const VekCrvLimits limits = whole.GetLimits();
  const auto at = [&](double t) {
    return whole.EvalPoint(whole.CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), t)));
  };
  std::vector<VekMathPoint> points;
  for (int i = 0; i <= 8; ++i) points.push_back(at(std::lerp(from, to, i / 8.)));
  points.push_back(points.front()), points.push_back(points[8]);
  VekListPtrVekMathPoint list;
  for (VekMathPoint& point : points) list.Append(&point);

  const auto first = Divide(m.floor, n, n), second = Divide(m.wall, k, k);
  const std::unique_ptr<VekIntersectionMultiSurface> op(
      VekCreateIntersectionMultiSurface(m.factory, m.newest, first.get(), second.get(), interpolation, hv));
  op->SetPoints(&list);
  EXPECT_EQ(op->Run(), 1);
  int badPoint;
  uchar reversed;
  EXPECT_TRUE(op->IsResultValid(badPoint, reversed)) << badPoint;
  VekListPtrVekEdgeCurve curves;
  op->GetEdgeCurves(&curves);
  ASSERT_GT(curves.Size(), 0);
  const double resolution = m.factory->GetResolution();
  VekMathPoint end = points.front();
  double length = 0;
  for (const VekEdgeCurve* curve : curves) {
    const VekCrvLimits own = curve->GetLimits();
    EXPECT_LE(curve->EvalPoint(own.GetLow()).DistanceTo(end), resolution);
    for (int i = 0; i <= 10; ++i) {
      const VekMathPoint point =
          curve->EvalPoint(curve->CreateParam(std::lerp(own.GetLowParam(), own.GetHighParam(), i / 10.)));
      VekCrvParam foot;
      ASSERT_TRUE(whole.InvertPoint(point, limits, foot));
      EXPECT_LE(whole.EvalPoint(foot).DistanceTo(point), resolution);
    }
    length += Length(curve);
    end = curve->EvalPoint(own.GetHigh());
  }
  EXPECT_LE(end.DistanceTo(points.back()), resolution);
  EXPECT_NEAR(length, Length(&whole) * std::fabs(to - from), 0.2 * length);
}

TEST(MultiSurfaceWalk, ACurveAcrossManyCellsIsThatOfTheWholeSurfaces) {
  const Walls m;
  const std::unique_ptr<VekIntersectionSurSur> whole(
      VekCreateIntersection(m.factory, m.newest, m.floor, m.wall, VekSkillRunNow));
  ASSERT_EQ(whole->GetNumberOfCurves(), 1);
  whole->NextCurve();
  const VekEdgeCurve& curve = *whole->GetEdgeCurve();
  const struct {
    int n, k;
    double from, to;
  } cases[] = {{1, 1, 0, 1}, {2, 2, 0, 1}, {2, 3, 0.9, 0.1}, {7, 5, 0.2, 0.8}, {20, 20, 1, 0}};
  for (const auto& c : cases) CheckWalk(m, curve, c.n, c.k, c.from, c.to, 0, 0);
}
