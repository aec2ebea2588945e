// Loops much smaller than a patch, interruption, errors, and recorded runs of surface intersections.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "MakeKnots.h"
#include "Notched.h"
#include "RandomCurves.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekEllipse.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathCompositionRN.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInterruption.h"
#include "VekMathIntervalND.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekOzmInputError.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/intersection/IsPointOnBorder.h"
#include "pelmora/intersection/TransformAngleToWithinRange.h"
#include "pelmora/intersection/VekFunctionIntersectionSurImpSur.h"
#include "pelmora/intersection/VekIntersectionIsNull.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekSolveOnHermiteQuintic.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"
#include "pelmora/intersection/VekTangentSurSurSingular.h"
#include "pelmora/mass/VekDynMassProperties1D.h"
#include "pelmora/mass/VekMassProperties1D.h"

// Declared here with C linkage so that ReadsOlderRecords can call it directly. That test passes a
// stream, the level 1 and the version in which the record was written, takes ownership of the
// returned operator, and casts it to VekIntersectionSurSurGen.
extern "C" VekOzmOperator* VekLoadVekIntersectionSurSur(VekOzmStream& stream, short level, short version);

namespace {

// 100 wide and high, with bumps as large as its patches.
VekNurbsSurface* MakeBumps(const TestModel& m, double width) {
  // The width goes to the knots alone, so a change of it leaves the shape as it is. Heights stay
  // within 6 times the scale. Half a wave is pi / 19 = 0.165 of u, about 16.5 long, and pi / 17 of
  // v, about 18.5 long.
  return MakeSplineSurface(
      m.factory,
      [&](double u, double v) {
        return VekMathPoint(100 * u * m.s, 100 * v * m.s, 6 * std::sin(19 * u) * std::cos(17 * v) * m.s);
      },
      width, width, 13, 13);
}

// The three axes are unit vectors at right angles, the third being the cross product of the first
// two. They are oblique, so the poles and the seam of the sphere do not line up with the planes
// and sheets it is cut with. Centre and radius are used as given, without the scale of the model.
VekSphere* MakeSphere(const TestModel& m, const VekMathPoint& centre, double radius) {
  const VekMathAxis axis(centre, {0.36, 0.48, 0.8}, {0.8, -0.6, 0}, {0.48, 0.64, -0.6});
  return m.factory->CreateSphere(axis, radius);
}

// Walks the NextCurve cursor to its end, so callers measure once after each Run. The result is 0
// if there are no curves, and pieces of a split curve simply add up, which makes the sum
// independent of how a loop was divided.
double MeasureCurves(VekIntersectionSurSurGen& op) {
  double length = 0;
  while (op.NextCurve()) {
    VekSurSurResultCurve* curve = nullptr;
    op.GetCurveData(curve);
    length += curve->GetApproximateLength();
  }
  return length;
}

// A tiny sphere stands with its centre on the bumpy surface. Over 0.05 the surface is nearly flat,
// so the cut is close to a circle of the sphere's radius, and its length tells whether the loop
// was found and is whole.
TEST(SurfaceSurface, SmallLoopsAreFound) {
  for (const double width : {1., 100.}) {  // knots from 0 to 1 on geometry of model size, too
    const TestModel m;
    VekNurbsSurface* const bumps = MakeBumps(m, width);
    // Inside a patch, on the corner of four, and in the corner of the surface, where a quarter is left.
    const struct { double u, v, share; } cases[] = {{0.4321, 0.7654, 1}, {0.313, 0.87, 1}, {0.5, 0.3, 1}, {0, 0, 0.25}};
    for (const auto& [u, v, share] : cases) {
      SCOPED_TRACE(testing::Message() << "knots to " << width << ", at " << u << " " << v);
      constexpr double kRadius = 0.05;  // a patch is 10 wide
      // The shares u and v are multiplied by the width to become parameters, so both widths put
      // the sphere at the same place in space.
      VekSphere* const sphere = MakeSphere(m, bumps->EvalPoint(bumps->CreateParam(u * width, v * width)), kRadius);
      VekIntersectionSurSurGen op(m.factory, m.newest, bumps, sphere);
      op.Run();
      // The whole circle is 2 pi * 0.05 = 0.314 long and may be off by 0.0063. At the corner of
      // the surface a quarter of it is left, 0.0785, and the allowed error shrinks with it.
      EXPECT_NEAR(MeasureCurves(op), Vek2PI * kRadius * share, 0.02 * Vek2PI * kRadius * share);
      EXPECT_EQ(op.GetNumberOfPoints(), 0);
    }
  }
}

// Land of flat patches that hardly bends from one to the next. The shore round its hill turns back between patches
// alone.
TEST(SurfaceSurface, ShoresOnFinelyDividedLandAreFound) {
  const TestModel m;
  constexpr int kPatches = 40;
  constexpr double kWidth = 10, kRadius = 100;
  std::vector<double> values;
  VekMathGridOfPoints places(kPatches + 1, kPatches + 1);
  for (int i = 0; i <= kPatches; ++i) {
    values.push_back(kWidth * i);
    for (int j = 0; j <= kPatches; ++j) {
      const double x = kWidth * (i - 0.5 * kPatches), y = kWidth * (j - 0.5 * kPatches);
      // The height is 0 at a distance of 100 from the middle, 4e-5 * 10000 = 0.4 on the top and
      // negative outside. Along each parameter the slope changes by just 2 * 4e-5 * 10 = 0.0008
      // from one patch to the next.
      places(i, j) = VekMathPoint(x, y, 4e-5 * (kRadius * kRadius - x * x - y * y));
    }
  }
  // With degree 1 the grid points are the poles and lie on the land. The knots run from 0 to 400
  // while x and y run from -200 to 200.
  const VekKnotVector knots = MakeKnots(1, values);
  VekSurface* const land = m.factory->CreateNurbsSurface(knots, knots, 0, places, nullptr);
  VekPlane* const water =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  // The result must not depend on which surface is given first, so both orders are run.
  for (const bool isLandFirst : {true, false}) {
    VekIntersectionSurSurGen op(m.factory, m.newest, isLandFirst ? land : water, isLandFirst ? water : land);
    op.Run();
    EXPECT_NEAR(MeasureCurves(op), Vek2PI * kRadius, 0.01 * kRadius);
  }
}

// Cuts that run beside a line between patches, turn at once on each of them, or pass a faint saddle.
TEST(SurfaceSurface, CutsOfFaintSaddlesAreWholeAndHaveEdges) {
  constexpr double kSize = 100;  // half the width of the land, whose knots run from 0 to 1
  using Height = double (*)(double x, double y);
  // These lambdas capture nothing, so they convert to plain function pointers that the table can
  // hold. Each height is 0 on straight lines through one point: two lines through (0.25, 0), two
  // through (0.07, 0.08), and three through the origin.
  const Height saddle = [](double x, double y) { return (x - 0.25) * (x - 0.25) - y * y; },
               beside = [](double x, double y) { return (x - 0.07) * (x - 0.07) - (y - 0.08) * (y - 0.08); },
               threefold = [](double x, double y) { return x * x * x - 3 * x * y * y; };
  // The planes level and turned are the same plane z = 0, but the axes of the second are rotated
  // by 5.2 radians. The upright one stands on y = -20, which is a line between patches when there
  // are five of them, and drifts from it by 1e-6 per unit, or 1e-4 at the borders.
  const VekMathPlane level(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)),
      turned(VekMathPoint(), VekMathVector(std::cos(5.2), std::sin(5.2), 0),
             VekMathVector(-std::sin(5.2), std::cos(5.2), 0)),
      upright(VekMathPoint(0, -0.2 * kSize, 0), VekMathVector(1, 1e-6, 0), VekMathVector(0, 0, 1));
  // Lengths for land from -1 to 1. The line y = x - 0.25 covers 1.75 in x, as does its mirror
  // image, which gives 3.5 * sqrt(2). Beside the patch lines the two cover 1.99 and 1.85, together
  // 3.84. The star has one line of length 2 and two of 4 / sqrt(3).
  const double diagonals = 3.5 * std::sqrt(2.), others = 3.84 * std::sqrt(2.), star = 2 + 8 / std::sqrt(3.);
  const struct {
    const char* what;
    int degree, patches;
    double height;
    Height shape;
    // Held by reference, so the planes declared above have to outlive the table.
    const VekMathPlane& cut;
    double length;  // in sizes
  } cases[] = {{"upright, beside a line between patches", 1, 5, 1, saddle, upright, 2},
               {"level, flat patches", 1, 20, 0.1, saddle, level, diagonals},
               {"level, in very short arcs", 1, 30, 0.1, beside, turned, others},
               {"level, smooth", 3, 12, 1, threefold, level, star}};
  for (const auto& [what, degree, patches, height, shape, cut, length] : cases) {
    SCOPED_TRACE(what);
    const TestModel m;
    std::vector<double> values(static_cast<size_t>(patches) + 1);
    for (size_t i = 0; i < values.size(); ++i) values[i] = static_cast<double>(i) / patches;
    const VekKnotVector knots = MakeKnots(degree, values);
    // Gives the place from -1 to 1 that belongs to pole i. With degree 3 and 12 patches, pole 0
    // takes the clamped knots 0, 0, 0 and lands on -1, pole 1 takes 0, 0, 1 and lands on 2 / 36 -
    // 1 = -0.944, and pole 14 takes 12, 12, 12 and lands on 1. With degree 1 it is the knot
    // itself.
    const auto getPlace = [&, degree = degree, patches = patches](int i) {  // the mean of some knots
      double sum = 0;
      for (int k = 1; k <= degree; ++k) sum += std::clamp(i + k - degree, 0, patches);
      return 2 * sum / (degree * patches) - 1;
    };
    const int n = patches + degree;
    VekMathGridOfPoints poles(n, n);
    for (int i = 0; i < n; ++i)
      for (int j = 0; j < n; ++j) {
        const double x = getPlace(i), y = getPlace(j);
        // With degree 1 the land passes through these places. With degree 3 the poles only pull it
        // towards the shape, which the 2% allowed below have to cover as well.
        poles(i, j) = VekMathPoint(kSize * x, kSize * y, height * shape(x, y));
      }
    VekSurface* const land = m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
    // Unlike the tests that build a VekIntersectionSurSurGen, this one calls no Run: with
    // VekSkillRunNow the curves can be asked for right after creation.
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, land, m.factory->CreatePlane(cut), VekSkillRunNow));
    double sum = 0;
    while (op->NextCurve()) {
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      // Has to stop the test, since the edge is measured in the next line.
      ASSERT_NE(edge, nullptr);
      // The temporary owner frees the mass operator at the end of the statement, after its length
      // was read.
      sum += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(edge))->GetLength();
    }
    EXPECT_NEAR(sum, length * kSize, 0.02 * length * kSize);
  }
}

// A ball cuts the tops of two hills. A border cuts one of the loops, which says nothing about the other one.
TEST(SurfaceSurface, ALoopBesideOneThatABorderCutsIsFound) {
  const TestModel m;
  // At a distance of 0.6 one hill adds exp(-18), about 1.5e-8 of its height, to the other, so the
  // two do not disturb each other.
  const auto getHill = [](double u, double v, double at) { return std::exp(-50 * ((u - at) * (u - at) + v * v)); };
  VekNurbsSurface* const hills = MakeSplineSurface(
      m.factory,
      [&](double u, double v) {
        // Both tops are 10 high. The first one, at u = 0, stands on the border, so its loop is cut
        // in half. The other one, at u = 0.6, has its loop entirely inside.
        return VekMathPoint(100 * u, 100 * v, 10 * getHill(u, v - 0.5, 0) + 10 * getHill(u, v - 0.5, 0.6));
      },
      100, 100);
  // Its poles and seam lie elsewhere.
  const VekMathAxis axis(VekMathPoint(30, 50, -995), {0, 0, -1}, {0, 1, 0}, {1, 0, 0});
  // The ball reaches its highest place, z = 5, above x = 30, midway between the tops. Over both
  // tops, 30 away from there, it is sqrt(1000 * 1000 - 30 * 30) - 995 = 4.55 high, so it cuts them
  // near half their height.
  VekIntersectionSurSurGen op(m.factory, m.newest, hills, m.factory->CreateSphere(axis, 1000));
  op.Run();
  EXPECT_EQ(op.GetNumberOfCurves(), 2);
}

// A saddleback touches a plane all along, and on its side a low bump pokes through.
TEST(SurfaceSurface, LoopsBesideContactsAreFound) {
  const TestModel m;
  VekNurbsSurface* const ground = MakeSplineSurface(
      m.factory,
      [](double u, double v) {
        // The distance from (40, 80), measured in radii of the bump. From 1 on the bump is 0, and
        // the third power lets it run out smoothly.
        const double x = 100 * u, y = 100 * v, away = std::hypot(x - 40, y - 80) / 6;
        const double bump = away < 1 ? 1.81 * std::pow(1 - away * away, 3) : 0;
        // The back is 0 at y = 50, where it touches the plane. At y = 80 it lies 0.002 * 900 = 1.8
        // below, so a bump of 1.81 shows just 0.01 above the plane at its centre.
        return VekMathPoint(x, y, bump - 0.002 * (y - 50) * (y - 50));
      },
      100, 100, 60, 60);
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane());
  plane->SetLimits(VekSurLimits(-10, -10, 110, 110, plane->GetParamReference()));
  VekIntersectionSurSurGen op(m.factory, m.newest, ground, plane);
  op.Run();
  std::vector<double> lengths;
  while (op.NextCurve()) {
    VekSurSurResultCurve* curve = nullptr;
    op.GetCurveData(curve);
    lengths.push_back(curve->GetApproximateLength());
  }
  // Sorting makes the check independent of the order in which the curves come: first the small
  // loop around the bump, then the contact, which is as long as the sheet.
  std::sort(lengths.begin(), lengths.end());
  ASSERT_EQ(lengths.size(), 2u);
  EXPECT_LT(lengths[0], 5);
  EXPECT_NEAR(lengths[1], 100, 1e-3);
}

// A roller that is hardly crowned presses a few thousandths into a plate. The long slim loop turns back only at its
// tips, where both are nearly parallel.
TEST(SurfaceSurface, TheMarkOfACrownedRollerIsFound) {
  const TestModel m;
  constexpr double kRadius = 500, kCrown = 1e7;
  VekPlane* const plate = m.factory->CreatePlane(VekMathPlane());
  plate->SetLimits(VekSurLimits(-600, -600, 600, 600, plate->GetParamReference()));
  for (const double depth : {0.0003, 0.002, 0.007}) {
    // The shifts of 480 and 47 keep the mark away from the middle of the sheet, so it is not
    // symmetric in the parameters. The sheet spans x from -480 to 520, which holds the longest
    // mark with its half length of 374.
    VekNurbsSurface* const roller = MakeSplineSurface(
        m.factory,
        [&](double u, double v) {
          const double x = 1000 * u - 480, y = 100 * v - 47;
          return VekMathPoint(x, y, 0.5 * x * x / kCrown + 0.5 * y * y / kRadius - depth);
        },
        1000, 100);
    VekIntersectionSurSurGen op(m.factory, m.newest, roller, plate);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), 1) << depth;
    // On y = 0 the roller is at height 0 where x * x = 2 * depth * kCrown. A depth of 0.002 gives
    // 200, while the half width is sqrt(2 * 0.002 * 500) = 1.41. So slim a loop is about as long
    // as two straight lines of 400 each.
    const double half = std::sqrt(2 * depth * kCrown);
    EXPECT_NEAR(MeasureCurves(op), 4 * half, 0.01 * half) << depth;
  }
}

// A plane that hardly leans cuts a long wire in a slim ellipse. At its tips both seem to touch.
TEST(SurfaceSurface, ASlimCutThroughAWireIsWhole) {
  const TestModel m;
  for (const double half : {10000., 20000.}) {
    // The wire has radius 1 and extends 20% beyond the tips of the ellipse, so its ends do not cut
    // the curve.
    VekSurface* const wire = m.factory->CreateCylinder(VekMathAxis(), 1, -1.2 * half, 1.2 * half, 0, Vek2PI);
    VekPlane* const plane =
        m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 1, 0), VekMathVector(1 / half, 0, 1)));
    plane->SetLimits(VekSurLimits(-9, -1.5 * half, 9, 1.5 * half, plane->GetParamReference()));
    VekIntersectionSurSurGen op(m.factory, m.newest, wire, plane);
    op.Run();
    EXPECT_NEAR(MeasureCurves(op), 4 * half, 1e-3 * half) << half;
  }
}

// Equal pipes whose axes cross at a tiny angle share a round ellipse and a very long one, at whose tips they seem to
// touch: only these were told.
TEST(SurfaceSurface, PipesThatHardlyLeanCrossInAWholeEllipse) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  for (const double angle : {3e-5, 9e-5, 1.1e-4})
    for (const double seam : {0., 0.8}) {  // at the tips, or beside them
      constexpr double kRadius = 0.3;
      // Two equal pipes cross in planes that halve the angles between their axes. In the steep one
      // the long semi-axis is radius / sin(angle / 2): for 3e-5 that is 0.3 / 1.5e-5 = 20000.
      const double semi = kRadius / std::sin(0.5 * angle);
      // The axis of the second pipe, and a direction at right angles to both it and y. This gives
      // the second pipe a proper frame of its own instead of one that is slightly skew.
      const VekMathVector leaning(std::sin(angle), 0, std::cos(angle)), first = y ^ leaning;
      // Turns both frames around their own axes, which moves the seam but not the pipe. With 0 the
      // seam runs through the tips of the long ellipse, which lie in the plane of x and z.
      const double c = std::cos(seam), s = std::sin(seam);
      VekSurface* const pipes[2] = {
          m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), x * c + y * s, y * c - x * s, z), kRadius, -1.2 * semi,
                                    1.2 * semi, 0, Vek2PI),
          m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), first * c + y * s, y * c - first * s, leaning), kRadius,
                                    -1.2 * semi, 1.2 * semi, 0, Vek2PI)};
      VekIntersectionSurSurGen op(m.factory, m.newest, pipes[0], pipes[1]);
      op.Run();
      // The round ellipse adds just 2 pi * 0.3 = 1.9, which is below the tolerance of 20 for a
      // semi-axis of 20000, so the expected length leaves it out.
      EXPECT_NEAR(MeasureCurves(op), 4 * semi, 1e-3 * semi) << angle << " " << seam;
    }
}

// The faces of weak lenses cross in a ring beside their tops. They are computed from centres that are far off, which
// rounds their places.
TEST(SurfaceSurface, FacesOfLargeRadiiCrossInARing) {
  constexpr double kRadius = 45000;
  for (const double depth : {0.002, 0.006, 0.01, 0.014}) {
    const TestModel m;
    // Near the top the upper face is r * r / (2 R) - depth high and the lower one -r * r / (2 R),
    // so they meet where r * r = depth * R. A depth of 0.002 gives sqrt(90) = 9.5, and 0.014 gives
    // sqrt(630) = 25.1.
    const double ring = std::sqrt(depth * kRadius), reach = 3 * ring;
    VekSurface* const dish = MakeSplineSurface(
        m.factory,
        [&](double u, double v) {
          // x runs from -0.9 to 1.1 times the reach and y from -1.1 to 0.9 times, so the ring is
          // not centred in the parameters.
          const double x = reach * (2 * u - 0.9), y = reach * (2 * v - 1.1);
          return VekMathPoint(x, y, 0.5 * (x * x + y * y) / kRadius - depth);
        },
        2 * reach, 2 * reach);
    // With these centres the lower ball has its top at the origin, and the upper one has its
    // lowest place at -depth.
    const VekMathPoint below(0, 0, -kRadius), above(0, 0, kRadius - depth);
    // The first axis points upwards, so both angles are 0 at the top of the ball. The limits of
    // half a radian around it keep the poles and the seam away from the ring.
    VekSurface* const ball =
        m.factory->CreateSphere(VekMathAxis(below, {0, 0, 1}, {0, 1, 0}, {-1, 0, 0}), kRadius, -0.5, 0.5, -0.5, 0.5);
    // Builds a spherical cap by turning an arc around the z axis. The arc starts on that axis, at
    // the top of the circle for up = 1 and at its lowest place for up = -1, so the cap has its
    // pole in the middle of the ring.
    const auto turn = [&](const VekMathPoint& centre, double up) -> VekSurface* {
      const VekMathPlane plane(centre, VekMathVector(0, 0, up), VekMathVector(1, 0, 0));
      VekCurve* const arc = m.factory->CreateCircle(kRadius, plane, 0, reach / kRadius);
      return m.factory->CreateRevolutionSurface(arc, arc->GetLimits(), VekMathAxis(), 0, Vek2PI);
    };
    VekSurface* const pairs[][2] = {{dish, ball}, {turn(above, -1), turn(below, 1)}};
    for (const auto& [first, second] : pairs) {
      VekIntersectionSurSurGen op(m.factory, m.newest, first, second);
      op.Run();
      EXPECT_NEAR(MeasureCurves(op), Vek2PI * ring, 0.2 * ring) << depth << " " << first->IsA();
    }
  }
}

// Two sheets that bend alike along the line on which they touch. The search must notice that it is a line instead of
// going down to its smallest parts everywhere.
TEST(SurfaceSurface, AContactIsFollowedAtOnce) {
  for (const double width : {1., 100.}) {
    const TestModel m;
    // Every such sheet contains the line y = 47.3, z = 0, whatever its bend. The bends 0.002 and
    // 0.0019 differ by 1e-4 times the square of the distance from it, so the sheets are still only
    // 0.01 apart at a distance of 10.
    const auto makeSheet = [&](double bend) {
      return MakeSplineSurface(
          m.factory,
          [&](double u, double v) { return VekMathPoint(100 * u, 100 * v, bend * std::pow(100 * v - 47.3, 2)); }, width,
          width, 13, 13);
    };
    VekIntersectionSurSurGen op(m.factory, m.newest, makeSheet(0.002), makeSheet(0.0019));
    // Static, because the interrupt function is a lambda without captures and could not reach a
    // local variable. It keeps its value between passes and is therefore set to 0 in each of them.
    static int calls;
    calls = 0;
    // The function asks to stop from its 2001st call on. Since an interrupted Run throws, a search
    // that takes too long fails here instead of just being slow.
    op.EnableInterrupt([](int, int) -> unsigned char { return ++calls > 2000; });  // a question for many parts each
    op.Run();
    ASSERT_TRUE(op.NextCurve());
    VekSurSurResultCurve* curve = nullptr;
    op.GetCurveData(curve);
    EXPECT_NEAR(curve->GetApproximateLength(), 100, 1e-6);
    // The contact has to come out as one curve over the whole sheet, not as several pieces.
    EXPECT_FALSE(op.NextCurve());
  }
}

// Knots need not be lengths: one parameter may run from 0 to 1 over a large surface, and the other one not.
TEST(SurfaceSurface, CurvesDependOnNoUnitsOfParameters) {
  const TestModel m;
  constexpr double kSize = 8000;
  double lengths[4] = {};
  // The two bits of i choose the knots: the lowest one makes u run from 0 to 1 instead of 0 to
  // 8000, the next one does this for v. So 0 has large knots in both directions and 3 has small
  // ones in both.
  for (const int i : {0, 1, 2, 3}) {
    VekSurface* hills[2];
    for (const int k : {0, 1})
      hills[k] = MakeSplineSurface(
          m.factory,
          [k](double u, double v) {
            const double height = k == 0 ? std::sin(6 * u) * std::cos(5 * v) : std::cos(7 * u) * std::cos(4 * v);
            return VekMathPoint(kSize * u, kSize * v, 0.1 * kSize * height);
          },
          i % 2 ? 1 : kSize, i / 2 ? 1 : kSize, 9, 9);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, hills[0], hills[1], VekSkillRunNow));
    while (op->NextCurve()) {
      ASSERT_NE(op->GetEdgeCurve(), nullptr);
      const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
      lengths[i] += mass->GetLength();
    }
    // The first run serves as the measure for the others. An error of 0.01 on curves that are
    // together longer than 8000 leaves little room for a lost or doubled piece.
    EXPECT_NEAR(lengths[i], lengths[0], 1e-2);
  }
  // Without this line four runs that find nothing would agree perfectly and pass.
  EXPECT_GT(lengths[0], kSize);
}

// Neither a length nor knots of a million million make a search look at as many parts.
TEST(SurfaceSurface, HugeNumbersAskForNoMoreParts) {
  const TestModel m;
  constexpr double kHuge = 1e12;
  const VekMathAxis axis;
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(5, 0, -kHuge), VekMathPoint(5, 0, kHuge));
  const auto makeBump = [&](double width) {
    return MakeSplineSurface(
        m.factory,
        [](double u, double v) { return VekMathPoint(100 * u, 100 * v, 8 * std::sin(6 * u) * std::cos(5 * v)); }, width,
        width, 7, 7);
  };
  // The first pair are pipes of radius 7 and 5 around the same axis, so they have nothing in
  // common. The second pair is one shape with knots to 100 and to 1e12: it coincides everywhere,
  // which is one region and no curve.
  const struct {
    VekSurface *first, *second;
    int regions;
  } cases[] = {{m.factory->CreateCylinder(axis, 7, -kHuge, kHuge, 0, Vek2PI),
                m.factory->CreateRevolutionSurface(line, line->GetLimits(), axis, 0, 5), 0},
               {makeBump(100), makeBump(kHuge), 1}};
  for (const auto& [first, second, regions] : cases) {
    VekIntersectionSurSurGen op(m.factory, m.newest, first, second);
    static int calls;
    calls = 0;
    // Counts the questions and stops the search after 2000, so a search whose parts grow in number
    // with the lengths or the knots throws instead of running on.
    op.EnableInterrupt([](int, int) -> unsigned char { return ++calls > 2000; });
    op.Run();
    EXPECT_EQ(op.GetNumberOfSurfaces(), regions);
    EXPECT_EQ(op.GetNumberOfCurves(), 0);
  }
}

// A long cone is cut where a short one is. Far out, angles count much more than beside the small surface.
TEST(SurfaceSurface, LongConesMeetSmallSurfacesInWholeCurves) {
  const TestModel m;
  // The plate is 60 by 60 and the same for both lengths of the cone, so making the cone 900 times
  // longer must not split or lose its one curve.
  VekPlane* const plate = m.factory->CreatePlane(
      VekMathPlane(VekMathPoint(0, 0, 31), VekMathVector(0, 0.8, 0.6), VekMathVector(0.6, 0, 0.8)));
  plate->SetLimits(VekSurLimits(-30, -30, 30, 30, plate->GetParamReference()));
  for (const double length : {1e3, 9e5}) {
    // The radius at the start is 0, so the cone begins at its apex. Its offset is tested as well.
    VekSurface* const cone = m.factory->CreateCone(VekMathAxis(), 0, 0.5, 0, Vek2PI, 0, length);
    VekSurface* const offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(
        1, cone, cone->GetLimits());
    for (VekSurface* const surface : {cone, offset}) {
      VekIntersectionSurSurGen op(m.factory, m.newest, surface, plate);
      op.Run();
      EXPECT_EQ(op.GetNumberOfCurves(), 1) << surface->IsA() << length;
    }
  }
}

// The second surface is replaced by one that stands elsewhere on the same wall.
TEST(SurfaceSurface, ALongWallMeetsOneSurfaceAfterAnother) {
  const TestModel m;
  VekCurve* const profile = m.factory->CreateEllipse(40, 9, VekMathPlane(), 0, VekPI);
  VekSurface* const wall =
      m.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 0, 1), 0, 1000);
  // The operator is reused for both heights. The sphere given here is replaced before the first
  // Run.
  VekIntersectionSurSurGen op(m.factory, m.newest, wall, MakeSphere(m, VekMathPoint(0, 9, 30), 8));
  for (const double height : {30., 900.}) {
    // The centre lies on the wall, at the end of the short semi-axis of the ellipse. Over a radius
    // of 8 the wall is nearly flat, so the loop closes well inside the heights from 0 to 1000,
    // even at 900.
    op.SetSurface(MakeSphere(m, VekMathPoint(0, 9, height), 8));
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), 1) << height;
  }
}

// A long wall with a smooth groove or bead that steps and arcs could pass over. Where a pipe only touches the wall, the
// contact ends there.
TEST(SurfaceSurface, CurvesFollowAWallIntoShortPatches) {
  const TestModel m;
  // The pipe runs along x from -10 to 110 and has radius 5. Against a flat wall at y = 0, a centre
  // at y = 1 gives two lines at z = +-sqrt(24), while a centre at y = -5 just touches the wall
  // along one line.
  const auto makePipe = [&](double y) {
    const VekMathAxis axis(VekMathPoint(-10, y, 0), {0, 0, 1}, {0, -1, 0}, {1, 0, 0});
    return m.factory->CreateCylinder(axis, 5, 0, 120, -VekPI, VekPI);
  };
  VekPlane* const floor = m.factory->CreatePlane(VekMathPlane());
  floor->SetLimits(VekSurLimits(-200, -200, 200, 200, floor->GetParamReference()));
  const struct {
    VekSurface* other;
    double depth;
    // The least number of curves: a groove or bead may divide a line into several pieces.
    int curves;
  } cases[] = {{floor, 0.005, 1},      {floor, 0.5, 1},        {floor, -0.5, 1},
               {makePipe(1), 0.01, 2}, {makePipe(1), -0.5, 2}, {makePipe(-5), 0.5, 1}};
  for (const auto& [other, depth, curves] : cases) {
    SCOPED_TRACE(testing::Message() << other->IsA() << ", " << depth);
    const Notched notched{.width = 0.6, .depth = depth, .isSmooth = true};
    VekNurbsSurface* const wall = notched.MakeSurface(
        m.factory, 2, [](double x, double notch, int row) { return VekMathPoint(x, notch, 40 * row - 20); });
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, wall, other, VekSkillRunNow));
    EXPECT_GE(op->GetNumberOfCurves(), curves);
    while (op->NextCurve()) {
      double most = 0;
      constexpr int kPlaces = 2000;
      // Compares the curve on one surface with the curve on the other at the same share of their
      // limits. So the two must not only lie on the same line but also run along it in step,
      // closer than the resolution of the factory at every sample.
      for (int i = 0; i <= kPlaces; ++i) {
        VekMathPoint places[2];
        for (const int side : {0, 1}) {
          VekPCurve* const line = op->GetPCurve(side);
          VekCrvParam at;
          VekSurParam on;
          at.SetParam(static_cast<double>(i) / kPlaces, line->GetLimits());
          line->GetSurParam(at, on);
          places[side] = (side == 0 ? wall : other)->EvalPoint(on);
        }
        most = std::max(most, places[0].DistanceTo(places[1]));
      }
      EXPECT_LE(most, m.factory->GetToleranceObject().Resolution());
    }
  }
}

// Waves that a plane cuts at half their height: all branches are straight and cross in saddles. Far from the origin
// rounding hides them there.
TEST(SurfaceSurface, FarSaddlesKeepTheirBranches) {
  const TestModel m;
  const double a = 0.7, b = 1.1;
  // A frame of unit vectors at right angles that is turned against the coordinate axes, so that
  // rounding reaches all three coordinates.
  const VekMathVector x(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), -std::sin(b)),
      y(-std::sin(a), std::cos(a), 0), z = x ^ y;
  for (const double away : {0., 1e6}) {
    // The factors 0.6, -0.64 and 0.48 form a unit vector, so the waves stand exactly 1e6 from the
    // origin in the second pass.
    const VekMathPoint o(0.6 * away, -0.64 * away, 0.48 * away);
    constexpr int kWaves = 3;
    std::vector<double> at;
    for (int i = 0; i <= 2 * kWaves; ++i) at.push_back(30. * i / (2 * kWaves));
    const VekKnotVector knots = MakeKnots(3, at);
    const int n = knots.GetNumberOfControlPoints();
    VekMathGridOfPoints poles(n, n);
    for (int i = 0; i < n; ++i)
      for (int j = 0; j < n; ++j) {
        const double u = knots.ParameterAssociatedToVertexRank(i + 1), v = knots.ParameterAssociatedToVertexRank(j + 1);
        const auto wave = [](double t) { return std::cos(VekPI * kWaves * t / 30); };
        // The poles take their heights at the parameters that belong to them, and ranks count from
        // 1. The cosine is 0 at 5, 15 and 25, so the plane is met along three lines of constant u
        // and three of constant v.
        poles(i, j) = o + x * u + y * v + z * (3 * wave(u) * wave(v));
      }
    VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(o, x, y));
    plane->SetLimits(VekSurLimits(-5, -5, 35, 35, plane->GetParamReference()));
    VekIntersectionSurSurGen op(m.factory, m.newest, m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr),
                                plane);
    op.Run();
    // Six straight lines of 30 each make 180.
    EXPECT_NEAR(MeasureCurves(op), 2 * kWaves * 30, 1e-3) << away;
    // Each of the six lines is crossed by three others and so falls into four pieces, which makes
    // 2 * 3 * 4 = 24 curves.
    EXPECT_EQ(op.GetNumberOfCurves(), 2 * kWaves * (kWaves + 1)) << away;
    EXPECT_EQ(op.GetNumberOfPoints(), 0) << away;
  }
}

// With a search box every curve that passes through it comes out whole, and not many more.
TEST(SurfaceSurface, ASearchBoxPicksItsCurves) {
  const TestModel m;
  VekNurbsSurface* const bumps = MakeBumps(m, 100);
  VekPlane* const plane =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 3), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  plane->SetLimits(VekSurLimits(-10, -10, 110, 110, plane->GetParamReference()));
  // Uses a new operator for each box, sets the box before Run, and returns 101 points of every
  // curve. Copying the points lets the results be compared after the operator is gone.
  const auto run = [&](const VekMathBox& box) {
    std::vector<std::vector<VekMathPoint>> curves;
    const std::unique_ptr<VekIntersectionSurSurGen> op(
        VekCreateIntersectionSurSurGen(m.factory, m.newest, bumps, plane));
    op->SearchInBox(box);
    op->Run();
    while (op->NextCurve()) {
      curves.emplace_back();
      const VekCurve* const curve = op->GetEdgeCurve();
      for (int i = 0; i <= 100; ++i) {
        VekCrvParam at;
        at.SetParam(i / 100., curve->GetLimits());
        curves.back().push_back(curve->EvalPoint(at));
      }
    }
    return curves;
  };
  // The default box does not restrict the search, so this run gives the full set against which the
  // others are judged.
  const auto all = run(VekMathBox());
  ASSERT_GE(all.size(), 10u);
  // The points of two runs need not coincide, as a curve may be divided or parametrized
  // differently. A distance of 2 allows for the gaps between samples.
  const auto isNear = [](const std::vector<VekMathPoint>& curve, const VekMathPoint& point) {
    return std::any_of(curve.begin(), curve.end(), [&](const VekMathPoint& p) { return p.DistanceTo(point) < 2; });
  };
  for (const double x : {20., 55., 80.})
    for (const double y : {10., 60.}) {
      const VekMathBox box(VekMathPoint(x, y, -10), VekMathPoint(x + 12, y + 12, 10));
      const auto found = run(box);
      EXPECT_LT(found.size(), all.size());
      for (const auto& curve : all) {
        // A curve that no sample places inside the box is skipped. One that does enter it must be
        // matched over its full length by a single found curve, so cutting it at the box would
        // fail.
        if (std::none_of(curve.begin(), curve.end(), [&](const VekMathPoint& p) { return box.IsContaining(p); }))
          continue;
        EXPECT_TRUE(std::any_of(found.begin(), found.end(), [&](const auto& other) {
          return std::all_of(curve.begin(), curve.end(), [&](const VekMathPoint& p) { return isNear(other, p); });
        }));
      }
    }
  // The box lies above z = 20, while the plane is at 3 and the bumps reach 6.
  EXPECT_TRUE(run(VekMathBox(VekMathPoint(0, 0, 20), VekMathPoint(100, 100, 30))).empty());
}

TEST(SurfaceSurface, InterruptionLeavesNothing) {
  const TestModel m;
  VekNurbsSurface* const bumps = MakeBumps(m, 100);
  VekNurbsSurface* const bowl = MakeSplineSurface(
      m.factory,
      [](double u, double v) {
        return VekMathPoint(100 * u, 100 * v, 40 * ((u - 0.5) * (u - 0.5) + (v - 0.5) * (v - 0.5)) - 3);
      },
      100, 100);
  VekIntersectionSurSurGen op(m.factory, m.newest, bumps, bowl);
  for (const int calls : {0, 20}) {  // at once, and in the middle of the work
    static int left;
    left = calls;
    // Counts down and asks to stop once nothing is left: 0 stops at the first question, and 20
    // lets twenty pass and stops at the next one.
    op.EnableInterrupt([](int, int) -> unsigned char { return left-- <= 0; });
    EXPECT_THROW(op.Run(), VekOzmInputError::ThrowSmartPtr);
    EXPECT_EQ(op.GetNumberOfCurves(), 0);
  }
  // The same operator runs again without an interrupt function and must now find its curves, so an
  // aborted run may leave nothing behind that spoils the next one.
  op.EnableInterrupt(nullptr);
  op.Run();
  EXPECT_GT(op.GetNumberOfCurves(), 0);
}

TEST(SurfaceSurface, DirectionsAtContacts) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 10), x, y));
  VekCylinder* const along = m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), y, z, x), 10, -20, 20, 0, Vek2PI);
  VekCylinder* const across = m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), z, x, y), 10, -20, 20, 0, Vek2PI);
  const VekMathPoint top(0, 0, 10);
  VekMathGridOfPoints poles(3, 2);  // 1000 (z - 10) = x^2 y: crosses the plane along one line, touches it along another
  for (const int i : {0, 1, 2})
    for (const int j : {0, 1}) poles(i, j) = VekMathPoint(10 * i - 10, 20 * j - 10, i % 2 == j ? 9 : 11);
  VekSurface* const flat =
      m.factory->CreateNurbsSurface(MakeKnots(2, {0, 20}), MakeKnots(1, {0, 20}), 0, poles, nullptr);
  // Two equal cylinders touch at their crossing with two branches, a plane touches a cylinder
  // along one line, and a sphere touches a plane in a point without any direction. The last pair
  // crosses properly, so it is not singular and has no tangents to list.
  const struct {
    VekSurface *first, *second;
    VekMathPoint place;
    int count;
    bool isSingular;
  } cases[] = {{along, across, top, 2, true},
               {plane, along, top, 1, true},
               {flat, plane, top, 2, true},
               {MakeSphere(m, VekMathPoint(), 10), plane, top, 0, true},
               {along, m.factory->CreatePlane(VekMathPlane(top, y, z)), top, 0, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << &c - cases);
    VekSurface* const surfaces[2] = {c.first, c.second};
    VekSurParam on[2];
    // Each surface has its own parameters for the common place.
    for (int i = 0; i < 2; ++i) surfaces[i]->InvertPoint(c.place, surfaces[i]->GetLimits(), on[i]);
    EXPECT_EQ(VekIntersectionIsNull(c.first, c.second, on[0], on[1], m.newest), 1);
    const std::unique_ptr<VekTangentSurSurSingular> tangents(
        VekCreateTangentSurSurSingular(m.factory, m.newest, c.first, on[0], c.second, on[1]));
    EXPECT_EQ(tangents->Run(), c.count);
    EXPECT_EQ(tangents->IsSingular(), c.isSingular);
    double t[4];
    // Before the first NextTangent there is no current tangent, and asking for one must throw.
    EXPECT_THROW(tangents->GetTangent(t), VekGeoOpeInputError::ThrowSmartPtr);
    while (tangents->NextTangent()) {
      tangents->GetTangent(t);
      VekMathVector u[2], v[2];
      for (int i = 0; i < 2; ++i) surfaces[i]->EvalFirstDeriv(on[i], u[i], v[i]);
      // The first two numbers are the step in the parameters of the first surface, the last two
      // the step on the second. Both steps have to give the same vector in space.
      EXPECT_LT((u[0] * t[0] + v[0] * t[1] - u[1] * t[2] - v[1] * t[3]).Norm(), 1e-9);
    }
  }
}

// A small plane through a cylinder: the curve leaves it when it shall reach the border of the cylinder.
TEST(SurfaceSurface, CurvesReachTheBorderAskedFor) {
  const TestModel m;
  VekCylinder* const cylinder = m.factory->CreateCylinder(VekMathAxis(), 10, -5, 5, 0, 3);
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane());
  plane->SetLimits(VekSurLimits(-1, 0, 1, 20, plane->GetParamReference()));
  for (const int reached : {-1, 0, 1}) {
    VekIntersectionSurSurGen op(m.factory, m.newest, cylinder, plane);
    // With -1 the option is left unset, which gives the result that the other two are compared
    // with.
    if (reached >= 0) op.ReachBoundaryOf(reached);
    op.Run();
    ASSERT_TRUE(op.NextCurve());
    VekSurSurResultCurve* curve = nullptr;
    op.GetCurveData(curve);
    // Within the plane's limits the arc spans x from -1 to 1, which is 2 * 10 * asin(0.1) = 2.003
    // long. Carried on to the border of the cylinder it covers all 3 radians at radius 10, hence
    // 30.
    EXPECT_NEAR(curve->GetApproximateLength(), reached == 0 ? 30 : 20 * std::asin(0.1), 0.2) << reached;
    EXPECT_NE(op.GetEdgeCurve(), nullptr);
  }
}

static VekSurface* MakeFloor(const TestModel& m) {
  return MakeSplineSurface(
      m.factory, [](double u, double v) { return VekMathPoint(100 * u - 50, 100 * v - 50, 0); }, 1, 1, 4, 4);
}

TEST(SurfaceSurface, ASearchBoxDoesNotCutWhatLiesOnABorder) {
  const TestModel m;
  VekPlane* const wall =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  wall->SetLimits(VekSurLimits(-20, 0, 20, 30, wall->GetParamReference()));
  // The boxes are 10 wide around x. Those at -15 and 0 meet the lower border of the wall, which
  // lies on the floor from -20 to 20, and must give all 40 of it. The one at 35 starts at 30 and
  // finds nothing.
  for (const double x : {-15., 0., 35.}) {
    VekIntersectionSurSurGen op(m.factory, m.newest, MakeFloor(m), wall);
    op.SearchInBox(VekMathBox(VekMathPoint(x - 5, -5, -5), VekMathPoint(x + 5, 5, 5)));
    op.Run();
    ASSERT_EQ(op.GetNumberOfCurves(), x < 20) << x;
    if (!op.NextCurve()) continue;
    VekSurSurResultCurve* curve = nullptr;
    op.GetCurveData(curve);
    EXPECT_NEAR(curve->GetApproximateLength(), 40, 1e-3) << x;
  }
}

TEST(SurfaceSurface, AWallThatStandsOnAFloorReachesItsBorder) {
  const TestModel m;
  VekSurface* const floor = MakeFloor(m);
  VekPlane* const flat =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  flat->SetLimits(VekSurLimits(-20, 0, 20, 30, flat->GetParamReference()));
  VekSurface* const wavy = MakeSplineSurface(
      m.factory, [](double u, double v) { return VekMathPoint(120 * u - 60, 9 * std::sin(5 * u), 60 * v - 30); }, 120,
      60);
  // These limits leave x from -20 to 20 and z from 0 to 30, so the lower border of the wavy wall
  // lies on the floor as that of the flat one does. The sheet itself runs from -60 to 60, beyond
  // the floor.
  wavy->SetLimits(VekSurLimits(40, 30, 80, 60, wavy->GetParamReference()));
  for (VekSurface* const wall : {static_cast<VekSurface*>(flat), wavy})
    for (const int reached : {-1, 0, 1}) {
      SCOPED_TRACE(testing::Message() << (wall == flat ? "flat, " : "wavy, ") << reached);
      VekIntersectionSurSurGen op(m.factory, m.newest, floor, wall);
      if (reached >= 0) op.ReachBoundaryOf(reached);
      op.Run();
      ASSERT_EQ(op.GetNumberOfCurves(), 1);
      ASSERT_TRUE(op.NextCurve());
      VekSurSurResultCurve* curve = nullptr;
      op.GetCurveData(curve);
      VekMathPoint ends[2];
      curve->GetExtremityPoints3D(ends[0], ends[1]);
      // Compares only x, so the same numbers hold for the flat and the wavy wall: 40 between the
      // wall's own borders, and 100 if the curve has to go on to the borders of the floor.
      EXPECT_NEAR(std::fabs(ends[0][0] - ends[1][0]), reached == 0 ? 100 : 40, 1e-3);
      EXPECT_NE(op.GetEdgeCurve(), nullptr);
    }
}

// The poles have four decimals, so the border runs beside the plane by some rounding, and crosses it anywhere.
TEST(SurfaceSurface, ASheetWithRoundedPolesStandsOnAPlane) {
  const TestModel m;
  for (int k = 0; k < 40; ++k) {
    const double turn = 0.02 * k, c = std::cos(turn), s = std::sin(turn);
    const VekMathVector up(c, 0, s), across(-s, 0, c), along(0, 1, 0);
    const VekMathPoint corner(52000, -31000, 7000);
    VekMathGridOfPoints poles(3, 2);
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 2; ++j) {
        // The lower border is a parabola whose three poles form a right angle with legs of 900.
        // The upper row is the same, moved by 1500 along up.
        VekMathPoint& pole = poles(i, j) =
            corner + along * (i == 0 ? 0 : 900) + across * (i == 2 ? 900 : 0) + up * (1500 * j);
        // Moves each coordinate by up to 0.00005, so the lower border leaves the plane a little,
        // by a different amount for each turn.
        for (int x = 0; x < 3; ++x) pole[x] = std::round(1e4 * pole[x]) / 1e4;
      }
    VekSurface* const sheet =
        m.factory->CreateNurbsSurface(MakeKnots(2, {0, 1}), MakeKnots(1, {0, 1}), 0, poles, nullptr);
    VekSurface* const ground = m.factory->CreatePlane(VekMathPlane(corner, along, across));
    for (const auto& [first, second] : {std::pair(sheet, ground), {ground, sheet}}) {
      VekIntersectionSurSurGen op(m.factory, m.newest, first, second);
      op.Run();
      EXPECT_EQ(op.GetNumberOfPoints(), 0) << k;
      EXPECT_EQ(op.GetNumberOfCurves(), 1) << k;
      // The length of the parabola is 900 * (1 + asinh(1) / sqrt(2)), about 1461.
      EXPECT_NEAR(MeasureCurves(op), 1460, 15) << k;
    }
  }
}

// Four panels of a barrel meet at a corner, and those that face each other have nothing else in common.
TEST(SurfaceSurface, SmoothNeighboursShareTheirCorner) {
  const TestModel m;
  for (int k = 0; k < 20; ++k) {
    const double turn = 0.11 * k, c = std::cos(turn), s = std::sin(turn);
    // Makes a panel 2000 long with an arc as its profile, as a rational surface of degree 2. The
    // middle pole has the weight cos(half) and lies at radius / cos(half): from 0.2 to 1.2 that is
    // 1975 / 0.8776 = 2250. The points are then turned around y, shifted and rounded to four
    // decimals.
    const auto makePanel = [&](double x, double from, double to) {
      const double half = 0.5 * (to - from), w = std::cos(half), weights[] = {1, w, 1, 1, w, 1};
      VekMathGridOfPoints poles(3, 2);
      for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 2; ++j) {
          const double at = x + 2000 * j, radius = 1975 / (i == 1 ? w : 1), angle = from + i * half;
          const double y = radius * std::cos(angle), z = radius * std::sin(angle);
          const double place[] = {c * at - s * z + 52000, y - 31000, s * at + c * z + 7000};
          for (int q = 0; q < 3; ++q) poles(i, j)[q] = std::round(1e4 * place[q]) / 1e4;
        }
      return m.factory->CreateNurbsSurface(MakeKnots(2, {0, 1}), MakeKnots(1, {0, 1}), 1, poles, weights);
    };
    // The first panel ends at x = 7000 and the angle 1.2, where the second one begins in both
    // directions. So the expected result is a single point and no curve.
    VekSurface *const below = makePanel(5000, 0.2, 1.2), *const above = makePanel(7000, 1.2, 2);
    for (const auto& [first, second] : {std::pair(below, above), {above, below}}) {
      VekIntersectionSurSurGen op(m.factory, m.newest, first, second);
      op.Run();
      EXPECT_EQ(op.GetNumberOfPoints(), 1) << k;
      EXPECT_EQ(op.GetNumberOfCurves(), 0) << k;
    }
  }
}

TEST(SurfaceSurface, JudgesBordersOfRegions) {
  const TestModel m;
  const auto part = [&](double start, double end) {
    return m.factory->CreateCylinder(VekMathAxis(), 10, -5, 5, start, end);
  };
  // The parts cover the angles 0 to 2 and 1 to 3 of one cylinder, so they share the region from 1
  // to 2.
  VekIntersectionSurSurGen op(m.factory, m.newest, part(0, 2), part(1, 3));
  op.Run();
  ASSERT_EQ(op.GetNumberOfSurfaces(), 1);
  // Starts with a value other than 0, so the check below shows that the call really writes to it.
  int gap = 7;
  EXPECT_EQ(op.GetTangentDiagnostic(&gap), 0);
  EXPECT_EQ(gap, 0);

  // Sheets that lean against each other by less than what counts as tangent.
  const auto sheet = [&](double slope) {
    // With the slope 5e-5 the sheets share the border u = 0 and are 5e-5 apart at the opposite
    // one. They still have to count as one common region.
    return MakeSplineSurface(
        m.factory, [=](double u, double v) { return VekMathPoint(u, v, slope * u); }, 1, 1, 4, 4);
  };
  VekIntersectionSurSurGen leaning(m.factory, m.newest, sheet(0), sheet(5e-5));
  leaning.Run();
  ASSERT_EQ(leaning.GetNumberOfSurfaces(), 1);
  EXPECT_EQ(leaning.GetTangentDiagnostic(&gap), 0);
}

// A circle of radius 8, followed as one equation until it leaves the plane's limits.
TEST(SurfaceSurface, PlaneAsOneEquation) {
  const TestModel m;
  VekSphere* const sphere = m.factory->CreateSphere(VekMathAxis(), 10);
  const VekMathVector x(0.8, 0, -0.6), y(0, 1, 0), n(0.6, 0, 0.8);
  const VekMathPoint centre = VekMathPoint() + n * 6;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(centre, x, y));
  const VekMathFunctionXY* xyz[3];
  sphere->GetEquation(xyz[0], xyz[1], xyz[2]);
  // Puts the three coordinates of the sphere into the equation of the plane. The result is a
  // single function of the sphere's two parameters that is 0 on the circle.
  const VekMathCompositionRNToXY composed(plane->GetImplicitEquation(), 3, xyz);
  // The first pair limits the plane's own u to between -5 and 5, which cuts the circle. The second
  // pair, -20 to 20, is too wide to matter for a radius of 8.
  const double normal[3] = {0.6, 0, 0.8}, limits[4] = {-5, 5, -20, 20};
  constexpr double kDeflection = 0.01;
  VekFunctionIntersectionSurImpSur system(m.newest, &composed, xyz, kDeflection, normal, 1, limits, plane,
                                          m.factory->GetToleranceObject());
  const VekSurLimits whole = sphere->GetLimits();
  VekMathIntervalND domain(2);
  double low[2], high[2], f;
  whole.GetExtremities(low[0], low[1], high[0], high[1]);
  for (int d = 0; d < 2; ++d) domain.SetInterval(d, VekMathInterval(low[d], high[d]));
  VekSurParam on;
  sphere->InvertPoint(centre + y * 8, whole, on);
  const double start[2] = {on.GetParamU(), on.GetParamV()};
  system.Eval(start, &f);
  EXPECT_NEAR(f, 0, 1e-9);
  EXPECT_FALSE(system.IsSingularPoint(start));
  // A height above the plane of 0.0005 has to count as zero and one of 0.002 must not, so the
  // limit lies between the two.
  for (const double height : {5e-4, 2e-3}) {
    double norm;
    EXPECT_EQ(system.IsNull(start, &height, norm, nullptr), height < 1e-3) << height;
  }
  // Starts at the top of the circle, once in each direction of the first parameter.
  for (const double side : {-1., 1.}) {
    const double tangent[2] = {side, 0};
    VekMathSetOfPointsND track(2);
    ASSERT_EQ(system.Solve(domain, start, tangent, track), VekMathOK);
    VekMathPoint last = centre + y * 8;
    for (int i = 1; i < track.GetNumberOfPoints(); ++i) {
      double at[2];
      track.GetPoint(i, at);
      const VekMathPoint point = sphere->EvalPoint(sphere->CreateParam(at[0], at[1]));
      EXPECT_NEAR(point.DistanceTo(centre), 8, 1e-6);
      // The middle of each step may lie below the circle by twice the allowed deflection, 0.02.
      // This shows that the steps are short enough, not just that their ends are right.
      EXPECT_GT((last + (point - last) * 0.5).DistanceTo(centre), 8 - 2 * kDeflection);
      last = point;
    }
    // Both tracks end on the limit of the plane, at (+-5, sqrt(39)), so they have not gone on to
    // the far side of the circle.
    EXPECT_NEAR(std::fabs((last - centre) * x), 5, 1e-6);
    EXPECT_GT((last - centre) * y, 0);
  }
}

TEST(SurfaceSurface, AnglesAndBorders) {
  const TestModel m;
  const VekTolerance& tolerance = m.factory->GetToleranceObject();
  // Angles move by whole turns into the range: 0.5 less two turns becomes 0.5 plus one, which is
  // 6.78 and lies between 4 and 9. Values that miss a limit by as little as 1e-8 are put onto it.
  // The function returns whether it changed the angle.
  const struct {
    double low, high, given, expected;
  } angles[] = {{0, 1, 0.5, 0.5},
                {0, 1, 0.5 + Vek2PI, 0.5},
                {4, 9, 0.5 - 2 * Vek2PI, 0.5 + Vek2PI},
                {0, 1, 1 + 1e-8, 1},
                {0, 1, -1e-8, 0},
                {-3, -1, 2, 2 - Vek2PI},
                {-VekPI, -0.75 * VekPI, 1.25 * VekPI + 1e-13, -0.75 * VekPI}};
  for (const auto& c : angles) {
    double angle = c.given;
    EXPECT_EQ(TransformAngleToWithinRange(m.newest, tolerance, c.low, c.high, angle), c.given != c.expected);
    EXPECT_NEAR(angle, c.expected, 1e-12);
  }
  VekCone* const cone = m.factory->CreateCone(VekMathAxis(), 10, 0.5, 2, 4, 0, 10);
  double angle = 3 + Vek2PI;
  EXPECT_TRUE(TransformAngleToWithinConeRange(m.newest, tolerance, cone, cone->GetLimits(), angle));
  EXPECT_NEAR(angle, 3, 1e-12);

  VekMathIntervalND domain(3);
  for (int d = 0; d < 3; ++d) domain.SetInterval(d, VekMathInterval(-1, 1e6));
  // The first value lies 0.0005 below the lower limit and the second 0.0005 above the upper one,
  // both within the tolerance of 0.001. The sides tell this as -1 and 1, with 0 for the value
  // inside.
  const double inside[3] = {0, 5, 10}, on[3] = {-1.0005, 1e6 + 0.0005, 7};
  int sides[3];
  EXPECT_FALSE(IsPointOnBorder(m.newest, domain, inside, sides, 1e-3, 1, nullptr));
  EXPECT_TRUE(IsPointOnBorder(m.newest, domain, on, sides, 1e-3, 1, nullptr));
  EXPECT_EQ(std::vector<int>(sides, sides + 3), (std::vector<int>{-1, 1, 0}));
}

TEST(SurfaceSurface, PolylinesKeepNearTheirCurve) {
  const TestModel m;
  VekMathSetOfPoints poles(5);
  // With five poles of degree 4 this is the curve y = 6 t^4 over evenly growing x. It is almost
  // straight at first and bends near its end, where evenly spread samples would miss the most.
  for (int i = 0; i < 5; ++i) poles[i] = VekMathPoint(5 * i, i == 4 ? 6 : 0, 0);
  for (const std::string kind : {"circle", "spline", "NURBS", "bent at its end"}) {
    SCOPED_TRACE(kind);
    const VekCurve* const curve = kind == "bent at its end"
                                      ? m.factory->CreateNurbsCurve(MakeKnots(4, {0, 1}), 0, poles, nullptr)
                                      : RandomCurves(m.factory, 3).Make(kind);
    VekMathSetOfPointsND polyline(3);
    double error = 0;
    VekPolylineFromCurve(m.newest, curve, curve->GetLimits(), polyline, error);
    const auto at = [&](int i) { return VekMathPoint(polyline[i][0], polyline[i][1], polyline[i][2]); };
    const int n = polyline.GetNumberOfPoints();
    EXPECT_LT(at(0).DistanceTo(curve->EvalPoint(curve->GetStartLimit())), 1e-9);
    EXPECT_LT(at(n - 1).DistanceTo(curve->EvalPoint(curve->GetEndLimit())), 1e-9);
    constexpr int kSamples = 200;
    for (int k = 0; k <= kSamples; ++k) {
      const VekCrvLimits limits = curve->GetLimits();
      const VekMathPoint point = curve->EvalPoint(
          curve->CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), 1. * k / kSamples)));
      double nearest = 1e300;
      for (int i = 0; i + 1 < n; ++i) {
        const VekMathVector chord = at(i + 1) - at(i), away = point - at(i);
        // The nearest place on the chord, clamped so that a point beyond its ends is measured to
        // the end and not to the extended line. Consecutive points of the polyline must differ, or
        // this divides by 0.
        const double t = std::clamp(away * chord / chord.SquareNorm(), 0., 1.);
        nearest = std::min(nearest, (away - chord * t).Norm());
      }
      // The reported error has to cover the largest distance found, with a little room for
      // rounding.
      EXPECT_LE(nearest, error * (1 + 1e-9) + 1e-9);
    }
  }
}

// A wall stands on a floor with its lower border, but for a ridge: there they meet above that border.
TEST(SurfaceSurface, AWallIsCutByARidgeUnderIt) {
  const TestModel m;
  constexpr double kPlace = 37.3, kWidth = 20;
  VekSurface *const floor = MakeSplineSurface(
                        m.factory,
                        [](double u, double v) {
                          const double x = 120 * u - 10, share = (x - kPlace) / kWidth;
                          // The ridge covers x from 27.3 to 47.3 and is 0.5 high in the middle.
                          // The squared cosine reaches 0 with a slope of 0 at both edges, so the
                          // floor stays smooth there.
                          const double rise = std::fabs(share) < 0.5 ? 0.5 * std::pow(std::cos(VekPI * share), 2) : 0;
                          return VekMathPoint(x, 60 * v - 30, rise);
                        },
                        120, 60, 300, 4),
                    *const wall = MakeSplineSurface(
                        m.factory, [](double u, double v) { return VekMathPoint(100 * u, 20 * u * u + 2 * v, 10 * v); },
                        100, 10, 12, 4);
  for (const bool isSwapped : {false, true}) {
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, isSwapped ? floor : wall, isSwapped ? wall : floor, VekSkillRunNow));
    double way = 0;
    while (op->NextCurve()) {
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      // Adds up how far the pieces go in x, so it does not matter whether the curve is divided
      // where it leaves the border. Gaps or overlaps would change the sum of 100.
      way += std::fabs(edge->EvalPoint(edge->GetEndLimit())[0] - edge->EvalPoint(edge->GetStartLimit())[0]);
    }
    EXPECT_NEAR(way, 100, 0.01);
  }
}

// Two corrugated sheets leave one wavy edge. On each the edge is a straight line of its parameters.
TEST(SurfaceSurface, TheCurveInSpaceFollowsEveryWave) {
  const TestModel m;
  constexpr int kWaves = 64, kPoints = 16 * kWaves;
  // One wave is 400 / 64 = 6.25 long and is given by 16 points, with heights from -2 to 2.
  const auto height = [](double x) { return 2 * std::sin(2 * VekPI * kWaves * x / 400); };
  VekMathSetOfPointsND places(3);
  for (int i = 0; i <= kPoints; ++i) {
    const double x = 400. * i / kPoints, place[3] = {x, 0, height(x)};
    places.AddPoint(place);
  }
  VekCurve* const wave = m.factory->CreateSpline(places);
  VekSurface* sheets[2];
  // Both sheets start from the same spline. One goes off along y and the other rises by 0.8 per
  // unit, so they have just that edge in common.
  for (const int i : {0, 1})
    sheets[i] =
        m.factory->CreateTabulatedCylinder(wave, wave->GetLimits(), VekMathDirection(0, i ? 0.6 : 1, i * 0.8), 0, 50);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, sheets[0], sheets[1], VekSkillRunNow));
  ASSERT_TRUE(op->NextCurve());
  const VekCurve* const edge = op->GetCurve();
  ASSERT_TRUE(edge);
  for (int i = 0; i <= 1000; ++i) {
    VekCrvParam at;
    at.SetParam(i / 1000., edge->GetLimits());
    const VekMathPoint place = edge->EvalPoint(at);
    // Compared with the formula and not with the spline, at 1001 places, about 15 for each wave.
    EXPECT_NEAR(place[2], height(place[0]), 0.01);
  }
}

// A branch as wide as its pipe, with directions that were typed with four decimals. One crossing of both curves lies
// just at the end of a march: nothing is cut off there.
TEST(SurfaceSurface, ACurveIsNotCutAtItsEnd) {
  TestModel model;
  // The rounded directions have a product of about 3e-5, so they are not quite at right angles.
  const VekMathVector across(-0.1908, -0.9816, 0), along(-0.6695, 0.1301, 0.7314);
  VekSurface* const pipe = model.factory->CreateCylinder(VekMathAxis(), 40, -160, 160, 0, Vek2PI);
  // Both radii are 40 and the axes meet at the origin, so the surfaces cross in two ellipses.
  // These meet each other where the branch begins, at its height 0, so half of each remains.
  VekSurface* const branch =
      model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), across, along ^ across, along), 40, 0, 160, 0, Vek2PI);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(model.factory, model.newest, pipe, branch, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfCurves(), 2);
}

TEST(SurfaceSurface, IsRecordedAndCompared) {
  CheckReplay("VekIntersectionSurSur", [](bool first) {
    const TestModel m;
    VekCylinder* const cylinder = m.factory->CreateCylinder(VekMathAxis(), 10, -20, 20, 0, Vek2PI);
    // The flag moves the sphere by 1 along z, so the two variants give different results to
    // compare.
    VekIntersectionSurSurGen op(m.factory, m.newest, cylinder, MakeSphere(m, VekMathPoint(8, 1, first ? 0 : 1), 5));
    op.Run();
    EXPECT_GT(op.GetNumberOfCurves(), 0);
  });
}

// Walls over a drawing whose control points coincide at its corners stand still there. They meet at right angles, which
// shows up to the edge.
TEST(SurfaceSurface, WallsThatStandStillAtACornerMeetAtOnce) {
  const TestModel m;
  const auto makeWall = [&](const VekMathPoint& from, const VekMathPoint& to) {
    VekMathSetOfPoints poles(4);
    // With the first two and the last two poles equal, the derivative of the side is 0 at both
    // ends. The walls therefore have no direction along the drawing at the corner where they meet.
    poles[0] = poles[1] = from, poles[2] = poles[3] = to;
    VekCurve* const side = m.factory->CreateNurbsCurve(MakeKnots(3, {0, 1}), 0, poles, nullptr);
    return m.factory->CreateTabulatedCylinder(side, side->GetLimits(), VekMathDirection(0, 0, 1), 0, 40);
  };
  // The first wall starts at the origin and the second one ends there, so both stand still along
  // their common vertical edge.
  VekSurface *const first = makeWall({0, 0, 0}, {100, 0, 0}), *const second = makeWall({0, 80, 0}, {0, 0, 0});
  static int calls;  // of the interrupt function: a count of the steps
  calls = 0;
  // The comma counts the call and then returns 0, so the search is never stopped and the number of
  // questions can be checked afterwards.
  const VekMathInterruption patience([](int, int) -> uchar { return ++calls, 0; });
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, first, second, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfCurves(), 1);
  EXPECT_LT(calls, 100000);
}

// Over time the configuration moved to the front, the tolerance went, and two boxes came and went.
TEST(SurfaceSurface, ReadsOlderRecords) {
  // Version 7 has no configuration, 10 has it after the options, 20 adds the two boxes, 24 has it
  // after the geometry, and 34 has neither the tolerance nor the two boxes but a flag at its
  // start.
  for (const short version : {7, 10, 20, 24, 34}) {
    SCOPED_TRACE(version);
    const TestModel m;
    VekSurface* const spheres[2] = {MakeSphere(m, VekMathPoint(), 10), MakeSphere(m, VekMathPoint(12, 0, 0), 10)};
    VekOzmStream record;
    // From here on the order and the conditions of the writes are the format itself. A field moved
    // or written for the wrong version would shift everything that the loader reads after it.
    if (version >= 25) record.WriteBoolean(1);
    VekGeometry* const both[2] = {spheres[0], spheres[1]};
    record.WriteGeometryZ9(both, 2, "InputGeometry");
    if (version >= 24) VekExtOzmReplay::StreamConfig(m.newest, record);
    for (const VekSurface* sphere : spheres) record.WriteSurLimits(sphere->GetLimits(), sphere);
    if (version < 32) record.WriteDouble(1e-3);
    for (int i = 0; i < 3; ++i) record.WriteLong(0);
    for (const uchar option : {1, 1, 1, 0}) record.WriteUChar(option);
    if (version >= 8 && version < 24) VekExtOzmReplay::StreamConfig(m.newest, record);
    if (version >= 15) record.WriteBoolean(0);
    if (version >= 16) record.WriteBox(VekMathBox(VekMathPoint(0, 0, 0), VekMathPoint(20, 20, 20)));
    for (int i = 0; i < 2 && version >= 18 && version < 34; ++i) record.WriteBox(VekMathBox());
    if (version >= 26) record.WriteBoolean(0);

    std::vector<unsigned char> bytes(record.GetLength());
    record.GetMemoryCopy(bytes.data(), bytes.size());
    VekOzmStream stream(bytes.data(), bytes.size());
    std::unique_ptr<VekOzmOperator> op(VekLoadVekIntersectionSurSur(stream, 1, version));
    ASSERT_NE(op, nullptr);
    // Nothing may be left over, which shows that the loader reads exactly the fields that were
    // written for this version.
    EXPECT_EQ(stream.GetRemaining(), 0u);
    auto& intersection = static_cast<VekIntersectionSurSurGen&>(*op);
    // Records before version 8 hold no configuration, so none may appear after loading.
    EXPECT_EQ(intersection.GetSoftwareConfiguration() != nullptr, version >= 8);
    intersection.Run();
    EXPECT_GT(intersection.GetNumberOfCurves(), 0);
    // The operator has to go before the container that its factory belongs to. Left to the end of
    // the scope, it would be destroyed after the container was closed.
    op.reset();
    VekCloseOzmContainer(stream.GetFactory());
  }
}

}  // namespace
