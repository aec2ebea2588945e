// Sections of surfaces that were turned or extruded from curves of any kind, and of what lies beside them.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekOffsetSurface.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

struct Told {
  int points, curves;
  double length;
};

double MeasureLength(const VekCurve* curve) {
  return std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(curve))->GetLength();
}

Told Cut(const TestModel& m, VekSurface* surface, const VekMathPoint& place, const VekMathVector& normal) {
  const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
      m.factory, m.newest, surface, m.factory->CreatePlane(VekMathPlane(place, normal)), VekSkillRunNow));
  Told told{op->GetNumberOfPoints(), op->GetNumberOfCurves(), 0};
  while (op->NextCurve()) told.length += MeasureLength(op->GetEdgeCurve());
  return told;
}

}  // namespace

// A bowl and its shells have circles at known heights. Upright planes through the axis cut them in the parabola and its
// parallels, which are on average as long.
TEST(SectionProfiles, BowlsAndGuttersHaveParallelShells) {
  const TestModel m(1);
  constexpr double p = 20, kWall = 2, kHigh = 30;
  VekCurve* const parabola = m.factory->CreateParabola(
      p, VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0)), 0, kHigh);
  VekSurface* const bowl =
      m.factory->CreateRevolutionSurface(parabola, parabola->GetLimits(), VekMathAxis(), 0, Vek2PI);
  VekSurface* const gutter = m.factory->CreateTabulatedCylinder(parabola, parabola->GetLimits(),
                                                                VekMathDirection(VekMathVector(0, 1, 0)), 0, 50);
  const double length = MeasureLength(parabola);
  double lengths[2] = {};
  for (const double wall : {-kWall, 0., kWall}) {
    SCOPED_TRACE(wall);
    const auto offset = [&](VekSurface* surface) {
      return wall == 0 ? surface
                       : VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(
                             wall, surface, surface->GetLimits());
    };
    const Told upright = Cut(m, offset(bowl), VekMathPoint(), VekMathVector(3, 4, 0)),
               across = Cut(m, offset(gutter), VekMathPoint(0, 20, 0), VekMathVector(0, 1, 0));
    EXPECT_EQ(upright.curves, 2);
    EXPECT_EQ(across.curves, 1);
    lengths[0] += upright.length, lengths[1] += across.length;
    // At the radius p the bowl leans by half a right angle: the shell passes there lower and farther out, or the other
    // way round.
    const double away = wall * std::sqrt(0.5);
    double miss = HUGE_VAL;
    for (const double side : {-away, away}) {
      const Told level = Cut(m, offset(bowl), VekMathPoint(0, 0, p / 2 - side), VekMathVector(0, 0, 1));
      EXPECT_EQ(level.curves, 1);
      miss = std::min(miss, std::abs(level.length - Vek2PI * (p + side)));
    }
    EXPECT_LT(miss, 1e-3);
  }
  EXPECT_NEAR(lengths[0], 6 * length, 2e-3);
  EXPECT_NEAR(lengths[1], 3 * length, 2e-3);
}

// Where a profile crosses the axis, all curves end in one place, although no patch ends there.
TEST(SectionProfiles, CurvesEndWhereAProfileCrossesItsAxis) {
  const TestModel m;
  VekMathSetOfPoints poles(4);
  const VekMathPoint places[] = {{9, 0, 0}, {-4, 0, 10}, {-4, 0, 20}, {9, 0, 30}};
  for (int k = 0; k < 4; ++k) poles.Set(k, places[k]);
  VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(3, {0, 1}), 0, poles, nullptr);
  VekSurface* const vase = m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  const Told told = Cut(m, vase, VekMathPoint(), VekMathVector(1, -3, 0));
  EXPECT_EQ(told.curves, 6);
  EXPECT_NEAR(told.length, 2 * MeasureLength(profile), 1e-3);
}

// The foot of a funnel is drawn along the axis, where it has no width. Planes through the axis cut its shells beside
// the wall, in lines as long as that, also where they go on beyond the axis.
TEST(SectionProfiles, ShellsAreCutWhereTheProfileRunsAlongItsAxis) {
  const TestModel m;
  const VekMathPoint places[] = {{0, 0, 0}, {0, 0, 20}, {30, 0, 40}};
  VekMathSetOfPoints poles(3);
  for (int k = 0; k < 3; ++k) poles.Set(k, places[k]);
  VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(1, {0, 10, 20}), 0, poles, nullptr);
  VekSurface* const funnel =
      m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  for (const double distance : {-2., 2.}) {
    VekSurface* const shell = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(
        distance, funnel, funnel->GetLimits());
    EXPECT_NEAR(Cut(m, shell, VekMathPoint(), VekMathVector(1, -3, 0)).length, 2 * std::hypot(30, 20), 1e-3);
  }
}
