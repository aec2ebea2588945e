// Surfaces that touch their axis of revolution inside: there a pole divides them.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "DenseIntersection.h"
#include "MakeKnots.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCrvLimits.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSharedArea.h"
#include "VekSphere.h"
#include "VekSurSurPair.h"
#include "VekTorus.h"
#include "pelmora/approximation/VekFrFApproxSurface.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"
#include "pelmora/mass/VekCrvLengths.h"

// Cuts surfaces that cross or touch their axis of revolution, and offsets of such surfaces, and
// compares the results with known lengths, with counts or with a dense search. The usual path
// makes both operands with the factory of a fresh TestModel, runs the intersection through
// VekSkillRunNow, steps through the curves with NextCurve and adds up their lengths. Comparing the
// sum leaves open how a result is divided at a pole, while a piece missed or found twice still
// shows. Several tests try both orders of the operands. MakeRationalBall supplies exact balls
// whose parameters are not angles.
TEST(SurfaceSurface, CurvesThroughAnInnerPoleAreWhole) {
  const TestModel m;
  VekMathSetOfPoints profile(3);
  // Turned about the z axis, this polyline gives two cones that stand tip to tip at (0, 0, 10).
  // The pole lies at the middle knot, inside the parameter range and not at its end.
  profile.Set(0, VekMathPoint(10, 0, 0)), profile.Set(1, VekMathPoint(0, 0, 10)),
      profile.Set(2, VekMathPoint(10, 0, 20));
  VekCurve* const meridian = m.factory->CreateNurbsCurve(MakeKnots(1, {0, 1, 2}), 0, profile, nullptr);
  VekSurface* const hourglass =
      m.factory->CreateRevolutionSurface(meridian, meridian->GetLimits(), VekMathAxis(), 0, Vek2PI);
  // The ball of radius 6 around (6, 0, 10) runs through the common tip, since 6 - 6 = 0.
  const VekMathAxis beside(VekMathPoint(6, 0, 10), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0),
                           VekMathVector(0, 0, 1));
  // Apexes that lie on a torus; curves pass through them.
  const auto doubleCone = [&](const VekMathPoint& apex, const VekMathVector& first, const VekMathVector& axis) {
    // The radius is 5 at the origin of the cone, which is 5 along the axis from the apex, and at
    // 45 degrees a ruling needs 5 * sqrt(2) to get there. The apex is thus at -5 * sqrt(2), the
    // middle of the limits, with 10 * sqrt(2) of ruling on either side.
    return m.factory->CreateCone(VekMathAxis(apex + axis * 5, first, axis ^ first, axis), 5, VekPI / 4, 0, Vek2PI,
                                 -15 * std::sqrt(2.), 5 * std::sqrt(2.));
  };
  // Each partner runs through the tip. The function of the spline sheet gives x = y = 0 at u =
  // 0.5, which is the axis itself. The apex (0, 15, 0) is on the outer equator of a torus with
  // radii 10 and 5, and (0, -10, -3) on the lowest circle of one with 10 and 3.
  VekSurface* const pairs[][2] = {
      {hourglass, m.factory->CreateSphere(beside, 6)},
      {hourglass,
       MakeSplineSurface(
           m.factory,
           [](double u, double v) { return VekMathPoint(40 * u - 20, 2 * std::sin(2 * u - 1), 40 * v - 10); }, 1, 1, 8,
           8)},
      {doubleCone(VekMathPoint(0, 15, 0), VekMathVector(0.6, -0.8, 0), VekMathVector(0.8, 0.6, 0)),
       m.factory->CreateTorus(VekMathAxis(), 10, 0, Vek2PI, 5, 0, Vek2PI)},
      {doubleCone(VekMathPoint(0, -10, -3), VekMathVector(0.6, 0, 0.8), VekMathVector(0.8, 0, -0.6)),
       m.factory->CreateTorus(VekMathAxis(), 10, 0, Vek2PI, 3, 0, Vek2PI)}};
  for (const auto& pair : pairs)
    for (const bool isSwapped : {false, true}) {
      VekSurface* const surfaces[2] = {pair[isSwapped], pair[!isSwapped]};
      // The limits are read after the exchange, so that an index means the same operand in
      // surfaces, in limits and in the operator.
      const VekSurLimits limits[2] = {surfaces[0]->GetLimits(), surfaces[1]->GetLimits()};
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, surfaces[0], surfaces[1], VekSkillRunNow));
      const IntersectionFaults faults = CheckIntersection(*op, surfaces, limits, 1e-3);
      EXPECT_EQ(faults.missed, 0) << "of " << faults.places << ", first at " << faults.first;
      // Without enough places from the dense search, a count of 0 missed ones would prove nothing.
      EXPECT_GE(faults.places, 1000);
      EXPECT_EQ(faults.broken + faults.doubled, 0);
      EXPECT_LE(faults.gap, 1e-3);
    }
}

// An eight whose crossing lies beside the pole of a ball, at about a resolution, or, on a large ball, at the pole.
TEST(SurfaceSurface, CurvesThatPassAPoleByAHairAreWhole) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // The eight crosses itself at (radius, 0, 0) and the pole is at radius * up, so they are about
  // radius * tilt apart: 10 * 1e-4 = 1e-3 in the second case, with neighbours just below, just
  // above and at twice that. On the ball of 7000 they coincide.
  for (const auto& [radius, tilt] : {std::pair(10., 0.9e-4), {10, 1e-4}, {10, 1.1e-4}, {10, 2e-4}, {7000, 0}})
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(std::to_string(radius) + ", " + std::to_string(tilt) + (isSwapped ? ", exchanged" : ""));
      // A cylinder of half the radius that goes through the centre of the ball and touches it from
      // inside at (radius, 0, 0). Their common curve is Viviani's, which crosses itself where they
      // touch.
      VekSurface* const cylinder = m.factory->CreateCylinder(VekMathAxis(VekMathPoint(radius / 2, 0, 0), x, y, z),
                                                             radius / 2, -2 * radius, 2 * radius, 0, Vek2PI);
      // The two directions are at right angles, as cos * sin - sin * cos = 0, and up ^ first
      // completes a right-handed axis. The tilt moves the poles and the seam of the ball but not
      // its shape, so one length holds for all tilts.
      const VekMathVector up = std::cos(tilt) * x + std::sin(tilt) * z, first = std::sin(tilt) * x - std::cos(tilt) * z;
      VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(VekMathPoint(), first, up ^ first, up), radius);
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, isSwapped ? cylinder : ball, isSwapped ? ball : cylinder, VekSkillRunNow));
      // With the eight written as radius * (cos t * cos t, cos t * sin t, sin t), its speed is
      // radius times the root of 1 + cos t * cos t. Over a full turn this gives 4 * sqrt(2) *
      // radius * E, about 76.4 for a radius of 10. comp_ellint_2 takes the modulus, hence the root
      // of 0.5.
      double length = 0;
      while (op->NextCurve()) {
        const VekEdgeCurve* const curve = op->GetEdgeCurve();
        ASSERT_TRUE(curve);
        const std::unique_ptr<VekCrvLengths> measured(VekCreateVekCrvLengths(m.newest, curve, VekSkillRunNow));
        length += measured->GetCurveLength();
      }
      // Around the pole a curve may take a way that is some resolutions longer.
      EXPECT_NEAR(length, 4 * std::sqrt(2) * radius * std::comp_ellint_2(std::sqrt(0.5)), 0.1);
    }
}

// The plane runs within the resolution of a border of the part, from pole to pole and back on the other side.
TEST(SurfaceSurface, ThePlaneOfABorderCutsAPartOfABallInOneCircle) {
  const TestModel m;
  constexpr double kRadius = 10;
  // From 195 to 345 degrees the part is more than half a ball. The meridian opposite its border,
  // at 15 to 165 degrees, therefore lies inside the part.
  for (int degrees = 195; degrees < 360; degrees += 30)
    for (const double gap : {0., 5e-4, -9e-4}) {
      SCOPED_TRACE(std::to_string(degrees) + ", " + std::to_string(gap));
      const double turn = degrees * VekPI / 180;
      const VekMathVector out(std::cos(turn), std::sin(turn), 0), up(0, 0, 1);
      // up ^ out points the way in which the longitude grows. A gap of 5e-4 puts the plane just
      // outside the part at its border, where the resolution alone makes them meet; -9e-4 puts it
      // just inside.
      VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(VekMathPoint() + gap * (up ^ out), out, up));
      plane->SetLimits(VekSurLimits(-50, -50, 50, 50, plane->GetParamReference()));
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, m.factory->CreateSphere(VekMathAxis(), kRadius, 0, turn), plane, VekSkillRunNow));
      double length = 0;
      while (op->NextCurve()) {
        VekEdgeCurve* const edge = op->GetEdgeCurve();
        ASSERT_NE(edge, nullptr);
        EXPECT_LE(edge->GetMaxGap(), m.factory->GetResolution());
        const std::unique_ptr<VekCrvLengths> measured(VekCreateVekCrvLengths(m.newest, edge, VekSkillRunNow));
        length += measured->GetCurveLength();
      }
      // Two half circles of 31.42 make 62.83. A border that is missed would leave 31.42, and one
      // found twice would give 94.25.
      EXPECT_NEAR(length, Vek2PI * kRadius, 0.01);
    }
}

// As other systems write a ball: eight rational patches. `start` and `step`: of the knots.
static VekSurface* MakeRationalBall(const TestModel& m, const VekMathAxis& axis, double radius, double start,
                                    double step) {
  // The control points follow the square around the unit circle, middles of sides and corners in
  // turn, and for the meridian the half of it from the south to the north pole. The last point
  // around repeats the first, which closes the ball at its seam.
  constexpr double kAround[9][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}},
                   kMeridian[5][2] = {{0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}};
  VekMathVector x, y, z;
  axis.GetDirections(x, y, z);
  VekMathGridOfPoints poles(9, 5);
  std::vector<double> weights;
  // i runs inside j, so the weights are appended with the direction around running fastest: that
  // of poles(i, j) is at 9 * j + i.
  for (int j = 0; j < 5; ++j)
    for (int i = 0; i < 9; ++i) {
      // This is 0 for j = 0 and j = 4, so that nine control points fall together at either pole of
      // the ball.
      const double out = radius * kMeridian[j][0];
      poles(i, j) =
          axis.GetOrigin() + x * (out * kAround[i][0]) + y * (out * kAround[i][1]) + z * (radius * kMeridian[j][1]);
      // A quarter circle of degree 2 needs the weight cos 45 = sqrt(0.5) at its corner, and the
      // weights of both directions multiply: 1 for two even indices, 0.707 for one odd index, 0.5
      // for two.
      weights.push_back(std::pow(0.5, 0.5 * (i % 2 + j % 2)));
    }
  // Double inner knots join four quarter circles around and two along the meridian. The knots of
  // the meridian begin at 0 whatever `start` is, and both directions span 4 * step.
  return m.factory->CreateNurbsSurface(
      MakeKnots(2, {start, start + step, start + 2 * step, start + 3 * step, start + 4 * step}, {2, 2, 2}),
      MakeKnots(2, {0, 2 * step, 4 * step}, {2}), 1, poles, weights.data());
}

// With long knots, a unit of its parameters is a short way.
TEST(SurfaceSurface, CurvesDoNotTurnBackBesideThePoleOfARationalBall) {
  const TestModel m;
  constexpr double kRadius = 10;
  // The knots span 1000 in both directions, so a unit is on average about 0.063 along the equator
  // and 0.031 along a meridian.
  VekSurface* const ball = MakeRationalBall(m, VekMathAxis(), kRadius, 0, 250);
  // Planes through the axis repeat after a half turn, which these 18 cover. Odd multiples of 5
  // keep them off the seam and the borders of the patches, which lie at multiples of 90 degrees.
  for (int degrees = 5; degrees < 180; degrees += 10) {
    SCOPED_TRACE(degrees);
    const double turn = degrees * VekPI / 180;
    VekPlane* const plane = m.factory->CreatePlane(
        VekMathPlane(VekMathPoint(), VekMathVector(std::cos(turn), std::sin(turn), 0), VekMathVector(0, 0, 1)));
    plane->SetLimits(VekSurLimits(-50, -50, 50, 50, plane->GetParamReference()));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, ball, plane, VekSkillRunNow));
    double length = 0;
    while (op->NextCurve()) {
      const std::unique_ptr<VekCrvLengths> measured(
          VekCreateVekCrvLengths(m.newest, op->GetEdgeCurve(), VekSkillRunNow));
      length += measured->GetCurveLength();
    }
    // A curve that ran back beside the pole would add its detour to the full circle of 62.832.
    EXPECT_NEAR(length, Vek2PI * kRadius, 1e-3);
  }
}

// The offset of a tip is a ring, at which the surface beneath has no normal.
TEST(SurfaceSurface, ShellsOfConesAreCutThroughTheirTip) {
  const TestModel m;
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(10, 0, 0), VekMathPoint(0, 0, 20));
  VekSurface* const cone = m.factory->CreateRevolutionSurface(line, line->GetLimits(), VekMathAxis(), 0, Vek2PI);
  // The plane x = 0 holds the axis and cuts the shell in two opposite rulings. An offset shifts a
  // ruling without changing its length of 22.36.
  VekPlane* const half =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)));
  // One sign opens the tip to a ring of radius 2 * 20 / 22.36 = 1.79. With the other the rulings
  // cross the axis and end in a ring of the same size beyond it.
  for (const double offset : {2., -2.}) {
    VekSurface* const shell = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(
        offset, cone, cone->GetLimits());
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, shell, half, VekSkillRunNow));
    double length = 0;
    while (op->NextCurve()) {
      const std::unique_ptr<VekCrvLengths> measured(
          VekCreateVekCrvLengths(m.newest, op->GetEdgeCurve(), VekSkillRunNow));
      length += measured->GetCurveLength();
    }
    EXPECT_NEAR(length, 2 * std::hypot(10, 20), 1e-3) << offset;  // both rulings are as long as those of the cone
  }
}

// The inner offset of a cone crosses the axis and ends in a ring beyond it, which a plane beside the axis cuts, too.
TEST(SurfaceSurface, ThePartOfAShellBeyondItsOwnTipIsCut) {
  const TestModel m;
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(10, 0, 0), VekMathPoint(0, 0, 12));
  VekSurface* const cone = m.factory->CreateRevolutionSurface(line, line->GetLimits(), VekMathAxis(), 0, Vek2PI);
  VekSurface* const shell = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(
      1.5, cone, cone->GetLimits());
  // The two directions are turned within their plane, but their cross product is along x, so this
  // is the plane x = 0.7, parallel to the axis. The ring at the end of the shell has the radius
  // 1.5 * 12 / sqrt(244) = 1.15, more than 0.7, so the plane also meets the part beyond the
  // crossing.
  VekPlane* const beside = m.factory->CreatePlane(
      VekMathPlane(VekMathPoint(0.7, 0, 12), VekMathVector(0, -0.2, 1), VekMathVector(0, -1, -0.2)));
  beside->SetLimits(VekSurLimits(-60, -60, 60, 60, beside->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, shell, beside, VekSkillRunNow));
  double length = 0;
  while (op->NextCurve()) {
    const std::unique_ptr<VekCrvLengths> measured(VekCreateVekCrvLengths(m.newest, op->GetEdgeCurve(), VekSkillRunNow));
    length += measured->GetCurveLength();
  }
  EXPECT_NEAR(length, 28.669, 2e-3);  // of both branches of a hyperbola; the shorter one has 2.2
}

// The top of a free-form nose is not quite smooth, so that its offset folds there within some resolutions.
TEST(SurfaceSurface, ShellsOfFreeFormNosesAreCutThroughTheirTop) {
  const TestModel m;
  constexpr double kRadius = 100, kOffset = 5;
  VekSurface* const lofted = MakeSplineSurface(
      m.factory,
      [](double u, double v) {
        // u leads from the rim to the top and v once around. At the top the cosine vanishes up to
        // rounding, so all longitudes end in nearly one point.
        const double latitude = VekPIBY2 * u, longitude = Vek2PI * v, x = kRadius * std::cos(latitude);
        return VekMathPoint(x * std::cos(longitude), x * std::sin(longitude), kRadius * std::sin(latitude));
      },
      150, 600, 7, 12);  // its normal points inwards
  VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(), kRadius, 0, Vek2PI, 0, VekPIBY2);
  const std::unique_ptr<VekFrFApproxSurface> exported(
      VekCreateFrFApproxSurface(m.factory, m.newest, ball, ball->GetLimits(), 0.01, VekSkillRunNow));
  // The normals of the two noses point opposite ways, so opposite signs bring both shells to the
  // radius 105.
  const struct {
    VekSurface* nose;
    double offset;
  } cases[] = {{lofted, -kOffset}, {exported->GetResult(), kOffset}};
  for (const auto& [nose, offset] : cases) {
    VekSurface* const shell = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(
        offset, nose, nose->GetLimits());
    // Angles from 0.25 to 3 stay between 0 and pi, so no plane comes twice and none lies on the
    // seam at longitude 0.
    for (int k = 1; k <= 12; ++k) {
      VekPlane* const half = m.factory->CreatePlane(VekMathPlane(
          VekMathPoint(), VekMathVector(std::cos(0.25 * k), std::sin(0.25 * k), 0), VekMathVector(0, 0, 1)));
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, shell, half, VekSkillRunNow));
      double length = 0;
      while (op->NextCurve()) {
        VekEdgeCurve* const curve = op->GetEdgeCurve();
        ASSERT_NE(curve, nullptr) << k;
        const std::unique_ptr<VekCrvLengths> measured(VekCreateVekCrvLengths(m.newest, curve, VekSkillRunNow));
        length += measured->GetCurveLength();
      }
      // A plane through the axis cuts the half ball in one half circle from rim to rim over the
      // top: pi * 105 = 329.87.
      EXPECT_NEAR(length, VekPI * (kRadius + kOffset), 0.1) << offset << " " << k;
    }
  }
}

// In such a fold a curve turns faster than arcs can.
TEST(SurfaceSurface, EachCurveThroughAFoldHasAGeometry) {
  const TestModel m;
  for (const double height : {20., 30.}) {
    // Half ellipsoids with a semi-axis of 40 at the rim and a height of 20 or 30. Their parameters
    // run as those of a half ball lofted by latitude and longitude, whose normal points inwards,
    // so an offset of -4 goes outwards.
    VekSurface* const nose = MakeSplineSurface(
        m.factory,
        [&](double u, double v) {
          const double rise = VekPIBY2 * u, turn = Vek2PI * v, x = 40 * std::cos(rise);
          return VekMathPoint(x * std::cos(turn), x * std::sin(turn), height * std::sin(rise));
        },
        60, 240, 6, 12);
    VekSurface* const shell = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(
        -4, nose, nose->GetLimits());
    VekPlane* const half = m.factory->CreatePlane(
        VekMathPlane(VekMathPoint(), VekMathVector(std::cos(0.05), std::sin(0.05), 0), VekMathVector(0, 0, 1)));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, shell, half, VekSkillRunNow));
    // The lower bound also keeps the loop from passing on an empty result.
    EXPECT_GE(op->GetNumberOfCurves(), 2) << height;
    while (op->NextCurve()) {
      const VekPCurve* const curves[] = {op->GetPCurve(0), op->GetPCurve(1)};
      ASSERT_TRUE(curves[0] && curves[1]) << height;
      // The limits of the first curve serve for both, because the two parameter curves describe
      // one curve with a common parameter. Points at equal parameters have to agree in space.
      const VekCrvLimits limits = curves[0]->GetLimits();
      for (int i = 0; i <= 64; ++i) {
        // std::lerp returns the upper limit exactly at i = 64, so rounding takes no sample beyond
        // the end. The divisor is a double, as a division of integers would give 0 for all samples
        // but the last.
        const double at = std::lerp(limits.GetLowParam(), limits.GetHighParam(), i / 64.);
        const VekMathPoint place = curves[0]->EvalPoint(curves[0]->CreateParam(at));
        EXPECT_LE(place.DistanceTo(curves[1]->EvalPoint(curves[1]->CreateParam(at))), 1e-3) << height;
      }
    }
  }
}

// Following the pole as if it were a line could take for ever: rounding alone makes its parameters.
TEST(SurfaceSurface, ThePoleOfASharedDomeIsNoLineOfContact) {
  const TestModel m;
  const auto makeDome = [&] {
    return MakeSplineSurface(
        m.factory,
        [](double u, double v) {
          const double turn = Vek2PI * u, rise = VekPIBY2 * v;
          return VekMathPoint(20 * std::cos(turn) * std::cos(rise), 20 * std::sin(turn) * std::cos(rise),
                              20 * std::sin(rise));
        },
        60, 30, 6, 6);
  };
  // Two separate surfaces from the same function, so that they share their whole area, together
  // with the pole where all turns end in nearly one point.
  VekSurface* const domes[2] = {makeDome(), makeDome()};
  const VekSurLimits limits[2] = {domes[0]->GetLimits(), domes[1]->GetLimits()};
  VekSharedArea area(std::make_shared<VekSurSurPair>(m.factory, m.newest, domes, limits));
  // A start inside the common area: two parameters on the first dome, then two on the second. The
  // pairs are equal because both domes are made alike.
  constexpr double kInside[] = {31, 11, 31, 11};
  area.Explore(kInside);
  // Borders have to be there, or a search that found nothing at all would pass the check for
  // contacts as well.
  EXPECT_FALSE(area.MakeBorders().empty());
  EXPECT_TRUE(area.MakeContacts().empty());
}

// However a ball is turned, its seam and the way back along it are no border of a common area.
TEST(SurfaceSurface, ARationalBallIsWhollyTheExactOne) {
  const TestModel m;
  for (int turn = 0; turn < 12; ++turn) {
    SCOPED_TRACE(turn);
    const double c = std::cos(0.3 * turn), s = std::sin(0.3 * turn), lean = 0.17 * turn;
    // Both are unit vectors at right angles whatever the angles, since -c * s and s * c cancel.
    // Turn and lean grow together, which gives the seam and the poles a new direction each time.
    const VekMathVector x(c * std::cos(lean), s * std::cos(lean), std::sin(lean)), y(-s, c, 0);
    const VekMathAxis axis(VekMathPoint(10, 20, 30), x, y, x ^ y);
    // The knots go from -1/3 to 1 around and from 0 to 4/3 along the meridian. Both balls have the
    // same axis, so their poles coincide in space although their parameters differ.
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, MakeRationalBall(m, axis, 20, -1 / 3., 1 / 3.),
                              m.factory->CreateSphere(axis, 20), VekSkillRunNow));
    // A count of 1 means that the common area was found and came out in one piece.
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
  }
}

// Beyond the tip the normal points to the other side, and the offset leaps. No curve goes on across that.
TEST(SurfaceSurface, ShellsThatGoOnBeyondTheTipOfTheirConeAreCutAsTheirPartsAre) {
  const TestModel m;
  const VekMathPoint tip(0, 0, 20);
  const double height = std::hypot(10, 20);
  // This is the first tenth of the way to the tip: the line x = 10 - z / 2 reaches the axis at z =
  // 20. The shells are asked for beyond the limits of this base, up to twice the full ruling of
  // 22.36.
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(10, 0, 0), VekMathPoint(9, 0, 2));
  VekSurface* const turned = m.factory->CreateRevolutionSurface(line, line->GetLimits(), VekMathAxis(), 0, Vek2PI);
  const VekMathAxis down(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, -1, 0), VekMathVector(0, 0, -1));
  // The same cone with its axis pointing down, so that the radius grows downwards and is 10 at z =
  // 0. The angle is that between a ruling and the base, 20 up for 10 across. Along the ruling the
  // tip is at -22.36, and the far end at -44.72.
  VekSurface* const cone = m.factory->CreateCone(down, 10, std::atan(2), 0, Vek2PI, -2 * height, 0);
  const auto cutAt = [&](const VekMathPoint& origin, const VekMathVector& normal) {
    // The fixed vector merely yields some direction within the plane. It must not be parallel to
    // the normal, or the cross product would vanish; none of the normals below is.
    const VekMathVector across = normal ^ VekMathVector(0.3, 1, 0.2);
    return m.factory->CreatePlane(VekMathPlane(origin, across, normal ^ across));
  };
  struct Case {
    VekSurface* base;
    double distance;
    VekPlane* plane;
    double length;  // 0 when not known
  };
  // A plane through the tip with a level normal holds the axis and cuts both halves of the cone in
  // two rulings each: 4 * 22.36 = 89.44. The normal (1, 0, 0.5) is square to the ruling (-10, 0,
  // 20), as -10 + 10 = 0, so that plane touches the cone itself along this ruling.
  const std::vector<Case> cases = {
      {turned, 0.2, cutAt(VekMathPoint(7, 0, 0), VekMathVector(1, 0.4, 0.2)), 0},  // beside the tip
      {turned, -0.2, cutAt(tip, VekMathVector(0.3, -1, 0)), 4 * height},
      {turned, 0.2, cutAt(tip, VekMathVector(0.3, -1, 0)), 4 * height},
      {turned, -0.2, cutAt(tip, VekMathVector(0, 1, 0)), 4 * height},  // along the seam
      {turned, 0.2, cutAt(tip, VekMathVector(0.3, -1, 0.1)), 0},
      {turned, -0.2, cutAt(tip, VekMathVector(1, 0, 0.5)), 0},
      {cone, 0.2, cutAt(tip, VekMathVector(0.3, -1, 0)), 4 * height},
      {cone, -0.2, cutAt(tip, VekMathVector(0.3, -1, 0.1)), 0},
  };
  for (const Case& cut : cases) {
    SCOPED_TRACE(&cut - cases.data());
    double ends[4];
    cut.base->GetLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
    // The ruling is the first parameter of the surface of revolution but the second of the cone.
    // `ends` holds the two low values and then the two high ones, so the stretch to be measured
    // replaces a different pair for each base.
    const bool isTurned = cut.base == turned;
    const double start = isTurned ? 0 : ends[1], middle = start + height;
    // Makes a shell of its own for a stretch of the ruling and the full turn, so that the parts on
    // either side of the tip can be compared with the whole.
    const auto measure = [&](double from, double to) {
      const VekSurLimits limits = isTurned ? VekSurLimits(from, ends[1], to, ends[3], cut.base->GetParamReference())
                                           : VekSurLimits(ends[0], from, ends[2], to, cut.base->GetParamReference());
      VekSurface* const shell = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(
          cut.distance, cut.base, limits);
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, shell, cut.plane, VekSkillRunNow));
      double length = 0;
      while (op->NextCurve()) {
        const std::unique_ptr<VekCrvLengths> measured(
            VekCreateVekCrvLengths(m.newest, op->GetEdgeCurve(), VekSkillRunNow));
        length += measured->GetCurveLength();
      }
      return length;
    };
    const double below = measure(start, middle), above = measure(middle, middle + height),
                 whole = measure(start, middle + height);
    // Both parts have to contribute, or the sum would say nothing about the tip between them.
    EXPECT_GT(std::min(below, above), 0.4);
    // A curve carried on across the leap would make the whole longer than its parts.
    EXPECT_NEAR(whole, below + above, 1e-3);
    // Where the length is not known, the whole is compared with itself, and the two checks above
    // decide.
    EXPECT_NEAR(whole, cut.length > 0 ? cut.length : whole, 1e-3);
  }
}

// Nothing tells where such a free-form sheet leaps: the search has to end there by itself.
TEST(SurfaceSurface, OffsetsOfAPatchWithATipInsideAreCut) {
  const TestModel m;
  VekMathGridOfPoints poles(2, 3);
  for (int j = 0; j < 3; ++j)
    for (const int i : {0, 1}) {
      // Seen from (0, 0, 20), a control point is `height` times (10, 8 * (j - 1), -20). The two
      // rows lie on opposite sides, and the straight lines between them all pass that point at u =
      // 1.3 / 2.3 = 0.57, where the normal changes its sign.
      const double height = i == 0 ? 1.3 : -1;
      poles(i, j) = VekMathPoint(10 * height, (j - 1) * 8 * height, 20 - 20 * height);
    }
  VekSurface* const sheet =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 1}), MakeKnots(2, {0, 1}), 0, poles, nullptr);
  VekPlane* const level =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 20), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  for (const double distance : {-0.5, 0.5}) {
    VekSurface* const shell = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(
        distance, sheet, sheet->GetLimits());
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, shell, level, VekSkillRunNow));
    // The offset shifts z by 0.5 / sqrt(5) = 0.22, upwards on one half of the sheet and downwards
    // on the other. If the shift has the sign of `height`, both halves meet the level z = 20, at
    // heights of 0.011 and -0.011; otherwise both move away from it.
    EXPECT_EQ(op->GetNumberOfCurves(), distance < 0 ? 2 : 0);  // on one side the shell keeps away from the tip
  }
}

// A plane through the axis cuts the shells inside and outside in parallels of the profile, which are on average as
// long.
TEST(SurfaceSurface, ShellsOfProfilesThatCrossOrTouchTheirAxisAreCut) {
  const TestModel m;
  VekPlane* const along =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0.3, 0), VekMathVector(0, 0, 1)));
  // The first profile crosses the axis halfway, at z = 20. The second has x = 9 * (1 - 2t) * (1 -
  // 2t), which touches the axis at t = 0.5 and z = 15 and turns back.
  const std::vector<std::vector<VekMathPoint>> profiles = {
      {{10, 0, 0}, {4, 0, 18}, {-4, 0, 22}, {-10, 0, 40}},
      {{9, 0, 0}, {-3, 0, 10}, {-3, 0, 20}, {9, 0, 30}},
  };
  for (const std::vector<VekMathPoint>& places : profiles) {
    SCOPED_TRACE(&places - profiles.data());
    VekMathSetOfPoints poles(4);
    for (int k = 0; k < 4; ++k) poles.Set(k, places[static_cast<size_t>(k)]);
    VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(3, {0, 1}), 0, poles, nullptr);
    VekSurface* const base =
        m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
    // Taken over both distances, since a bend lengthens one parallel by as much as it shortens the
    // other. The plane meets either shell on two sides, which makes four lengths of the profile in
    // all.
    double length = 0;
    for (const double distance : {-0.5, 0.5}) {
      VekSurface* const shell = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(
          distance, base, base->GetLimits());
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, shell, along, VekSkillRunNow));
      while (op->NextCurve()) {
        const std::unique_ptr<VekCrvLengths> measured(
            VekCreateVekCrvLengths(m.newest, op->GetEdgeCurve(), VekSkillRunNow));
        length += measured->GetCurveLength();
      }
    }
    const std::unique_ptr<VekCrvLengths> measured(VekCreateVekCrvLengths(m.newest, profile, VekSkillRunNow));
    EXPECT_NEAR(length, 4 * measured->GetCurveLength(), 2e-3);
  }
}

// Thick lenses are such rings: whole ones cross their axis, where their offset leaps. Parts of the offset that go once
// round are closed, and have to be halved that way, too.
TEST(SurfaceSurface, OffsetsOfRingsThatCrossTheirAxisAreCut) {
  const TestModel m;
  // A tube whose radius exceeds 12 reaches across the axis and overlaps itself there.
  const auto makeRing = [&](double radius) {
    return m.factory->CreateTorus(VekMathAxis(), 12, 0, Vek2PI, radius, 0, Vek2PI);
  };
  VekSurface* const ring = makeRing(75);
  // The offset takes the radius of the tube from 75 to 72, so an ordinary ring of 72 gives the
  // length to compare with.
  VekSurface* const shell =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(-3, ring, ring->GetLimits());
  // The plane x = 80 lies within the outer reach of the smaller ring, 12 + 72 = 84, but beyond the
  // 72 - 12 = 60 to which the tube comes across the axis.
  VekPlane* const plane =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(80, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)));
  double lengths[2] = {0, 0};
  for (const int i : {0, 1}) {
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, i == 0 ? makeRing(72) : shell, plane, VekSkillRunNow));
    while (op->NextCurve())
      lengths[i] += std::unique_ptr<VekCrvLengths>(VekCreateVekCrvLengths(m.newest, op->GetEdgeCurve(), VekSkillRunNow))
                        ->GetCurveLength();
  }
  // Keeps two empty results from passing as equal.
  EXPECT_GT(lengths[0], 100);
  EXPECT_NEAR(lengths[1], lengths[0], 1e-3);
}

// Parts that go far round a pole have no bounds for their normals, and are no rifts: the search for turns never ended.
TEST(SurfaceSurface, OffsetsOfRationalBallsAreCutThroughTheirPoles) {
  const TestModel m;
  VekSurface* const ball = MakeRationalBall(m, VekMathAxis(), 10, 0, 1);
  VekSurface* const shell =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(1, ball, ball->GetLimits());
  // The plane holds the axis and runs inside the patches, not along their borders. It cuts the
  // shell through both poles in a circle of radius 10 + 1.
  VekPlane* const plane =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0.4, -1, 0), VekMathVector(0, 0, 1)));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, shell, plane, VekSkillRunNow));
  double length = 0;
  while (op->NextCurve()) {
    const std::unique_ptr<VekCrvLengths> measured(VekCreateVekCrvLengths(m.newest, op->GetEdgeCurve(), VekSkillRunNow));
    length += measured->GetCurveLength();
  }
  EXPECT_NEAR(length, Vek2PI * 11, 1e-3);
}

// A plane leans on the tip of a sector, and cuts the sector farther out.
TEST(SurfaceSurface, ATipThatMeetsAPlaneIsAPointWhicheverComesFirst) {
  const TestModel m;
  // A quarter circle from the origin, which is on the axis, to (50, 0, 50). Turned by 60 degrees
  // it gives a piece of a bowl that is level at its tip.
  VekCircle* const arc = m.factory->CreateCircle(
      50, VekMathPlane(VekMathPoint(0, 0, 50), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)), -VekPIBY2, 0);
  VekSurface* const sector = m.factory->CreateRevolutionSurface(arc, arc->GetLimits(), VekMathAxis(), 0, VekPI / 3);
  // The plane z = 0.3 * x. Near the tip the bowl rises with the square of the distance and stays
  // below it, so the tip is a lone point. They meet again farther out, for y = 0 where 1.09 * x *
  // x = 30 * x, at x = 27.5.
  VekSurface* const plane =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0.3), VekMathVector(0, 1, 0)));
  VekSurface* const operands[] = {sector, plane};
  for (const int first : {0, 1}) {
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, operands[first], operands[1 - first], VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), 1) << first;
    EXPECT_EQ(op->GetNumberOfCurves(), 1) << first;
  }
}

// A mirror and the ball that bends like its vertex keep within the resolution of each other over 11 mm.
TEST(SurfaceSurface, AMirrorTouchesTheBallOfItsVertexInOnePoint) {
  const TestModel m;
  // A right-handed set of unit vectors, for a mirror that is turned and far from the origin.
  const VekMathVector x(0.6, 0.48, 0.64), y(-0.8, 0.36, 0.48), z(0, -0.8, 0.6);
  for (const bool isTurned : {false, true}) {
    const VekMathPoint vertex = isTurned ? VekMathPoint(300, -200, 100) : VekMathPoint();
    const VekMathVector across = isTurned ? x : VekMathVector(1, 0, 0), aside = isTurned ? y : VekMathVector(0, 1, 0),
                        up = isTurned ? z : VekMathVector(0, 0, 1);
    // The parabola rises as r * r / 100 and the ball as 50 - sqrt(2500 - r * r). They differ by
    // about the fourth power of r over 1e6, which is 1e-3 at r = 5.6, though they have just the
    // vertex in common.
    VekCurve* const parabola = m.factory->CreateParabola(50, VekMathPlane(vertex, up, across), 0, 100);
    VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(vertex + up * 50, across, aside, up), 50);
    // With 60 degrees the vertex is a corner of the mirror, with a full turn a pole inside it.
    for (const double angle : {VekPI / 3, Vek2PI}) {
      VekSurface* const mirror = m.factory->CreateRevolutionSurface(parabola, parabola->GetLimits(),
                                                                    VekMathAxis(vertex, across, aside, up), 0, angle);
      VekSurface* const operands[] = {mirror, ball};
      for (const int first : {0, 1}) {
        SCOPED_TRACE(testing::Message() << isTurned << " " << angle << " " << first);
        const std::unique_ptr<VekIntersectionSurSur> op(
            VekCreateIntersection(m.factory, m.newest, operands[first], operands[1 - first], VekSkillRunNow));
        EXPECT_EQ(op->GetNumberOfPoints(), 1);
        EXPECT_EQ(op->GetNumberOfCurves(), 0);
      }
    }
    // The same contact for a curve. This parabola runs from -50 to 50, so the vertex lies inside
    // it and not at its end.
    const std::unique_ptr<VekIntersectionCrvSur> profile(VekCreateIntersection(
        m.factory, m.newest, m.factory->CreateParabola(50, VekMathPlane(vertex, up, across), -50, 50), ball,
        VekSkillRunNow));
    EXPECT_EQ(profile->GetNumberOfPoints(), 1);
    EXPECT_EQ(profile->GetNumberOfCurves(), 0);
  }
}
