// Surfaces that nearly touch, or hardly cross. What comes within the resolution without crossing gives the contact,
// what crosses gives its curves alone, whatever the kinds are, and wherever seams and poles lie.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <ctime>
#include <functional>
#include <memory>
#include <vector>

#include "MakeKnots.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekEllipse.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathNurbsBipar.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekCrvLengths.h"
#include "pelmora/mass/VekDynMassProperties1D.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

const double kHalf = std::sqrt(0.5);  // the weight in the middle of a quarter of a circle

double GetLength(VekIntersectionSurSur& op) {  // of the current curve
  VekEdgeCurve* const edge = op.GetEdgeCurve();
  return std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(edge))->GetLength();
}

// Makes shapes in a frame of its own.
struct Place : TestModel {
  explicit Place(const VekMathAxis& frame) : frame(frame) {}
  const VekMathAxis frame;

  VekMathVector Along(double x, double y, double z) const {
    return x * frame.GetFirstDirection() + y * frame.GetSecondDirection() + z * frame.GetThirdDirection();
  }
  VekMathPoint At(double x, double y, double z) const { return frame.GetOrigin() + Along(x, y, z); }
  VekMathAxis Axis(double height, const VekMathVector& third, const VekMathVector& first) const {
    return VekMathAxis(At(0, 0, height), first, third ^ first, third);
  }
  VekSurface* Ground() const {
    VekPlane* const plane = factory->CreatePlane(VekMathPlane(At(0, 0, 0), Along(1, 0, 0), Along(0, 1, 0)));
    plane->SetLimits(VekSurLimits(-40, -40, 40, 40, plane->GetParamReference()));
    return plane;
  }
  VekSurface* Bowl(double height) const {  // with the curvature 1/10 at its lowest point
    const double ends[3] = {20, -20, 20};
    VekMathGridOfPoints poles(3, 3);
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) poles(i, j) = At(20 * i - 20, 20 * j - 20, ends[i] + ends[j] + height);
    const VekKnotVector knots = MakeKnots(2, {0, 40});
    return factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  }
  // A profile of lines or arcs around an axis: distances from it, heights and weights.
  VekSurface* Turn(const VekMathAxis& axis, const std::vector<std::array<double, 3>>& profile) const {
    // A quarter of a turn takes two places; those between lie on the corners of a square.
    constexpr double kAround[9][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}};
    const int n = static_cast<int>(profile.size());
    VekMathGridOfPoints poles(9, n);
    std::vector<double> weights;
    for (int j = 0; j < n; ++j)
      for (int i = 0; i < 9; ++i) {
        const auto& [distance, height, weight] = profile[static_cast<size_t>(j)];
        poles(i, j) = axis.GetOrigin() + distance * kAround[i][0] * axis.GetFirstDirection() +
                      distance * kAround[i][1] * axis.GetSecondDirection() + height * axis.GetThirdDirection();
        weights.push_back(i % 2 ? weight * kHalf : weight);
      }
    const VekKnotVector along = n == 2 ? MakeKnots(1, {0, 1}) : MakeKnots(2, {0, 0.5, 1}, {2});
    return factory->CreateNurbsSurface(MakeKnots(2, {0, 0.25, 0.5, 0.75, 1}, {2, 2, 2}), along, 1, poles,
                                       weights.data());
  }
};

}  // namespace

TEST(Contacts, CountWithinTheResolution) {
  const double a = 0.7, b = 1.1;
  const VekMathVector x(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), -std::sin(b)),
      y(-std::sin(a), std::cos(a), 0);
  for (const bool isTurned : {false, true}) {
    const Place m(isTurned ? VekMathAxis(VekMathPoint(3.7, -8.3, 5.9), x, y, x ^ y) : VekMathAxis());
    const VekMathVector dx = m.Along(1, 0, 0), dy = m.Along(0, 1, 0), dz = m.Along(0, 0, 1);
    const double slope = VekPIBY2 - 1, ring = Vek2PI * 10;  // of a cone that lies on the ground
    const auto sphere = [&](double height, const VekMathVector& third, const VekMathVector& first, double radius = 10) {
      return m.factory->CreateSphere(m.Axis(height, third, first), radius);
    };
    const auto cylinder = [&](double height, const VekMathVector& third, const VekMathVector& first, double radius,
                              double h0, double h1) {
      return m.factory->CreateCylinder(m.Axis(height, third, first), radius, h0, h1, 0, Vek2PI);
    };
    const auto torus = [&](double height, double radius = 3) {
      return m.factory->CreateTorus(m.Axis(height, dz, dx), 10, 0, Vek2PI, radius, 0, Vek2PI);
    };
    const auto cone = [&](double height, double side, double from, double to) {
      return m.factory->CreateCone(m.Axis(height, m.Along(std::cos(slope), 0, side * std::sin(slope)), dy), 0, 1, 0,
                                   Vek2PI, from, to);
    };
    using Pair = std::pair<VekSurface*, VekSurface*>;
    const struct {
      const char* name;
      std::function<Pair(double)> make;  // so far open
      int points;
      double length, crossed;  // the latter where they overlap by half a resolution
    } cases[] = {
        {"pole of a ball on the ground", [&](double h) { return Pair(sphere(10 + h, dz, dx), m.Ground()); }, 1, 0,
         Vek2PI * 0.1},
        {"ball on the ground", [&](double h) { return Pair(sphere(10 + h, dx, dy), m.Ground()); }, 1, 0, Vek2PI * 0.1},
        {"ball on a ball", [&](double h) { return Pair(sphere(10 + h, dz, dx), sphere(-10, dz, dx)); }, 1, 0,
         Vek2PI * std::sqrt(0.005)},
        {"bowl on a ball", [&](double h) { return Pair(m.Bowl(h), sphere(-10, dx, dz)); }, 1, 0,
         Vek2PI * std::sqrt(0.005)},
        {"seam of a cylinder on the ground",
         [&](double h) { return Pair(cylinder(10 + h, dx, -dz, 10, -20, 20), m.Ground()); }, 0, 40, 80},
        {"cylinder in a wider one",
         [&](double h) { return Pair(cylinder(5 + h, dx, dy, 5, -20, 20), cylinder(10, dx, dz, 10, -25, 15)); }, 0, 35,
         70},
        {"cone on the ground", [&](double h) { return Pair(cone(h, 1, 2, 20), m.Ground()); }, 0, 18, 36},
        {"cone on a cone", [&](double h) { return Pair(cone(h, 1, 2, 20), cone(0, -1, 1, 15)); }, 0, 13, 26},
        {"ring on the ground", [&](double h) { return Pair(torus(3 + h), m.Ground()); }, 0, ring, 2 * ring},
        {"ring around a cylinder", [&](double h) { return Pair(torus(0, 3 - h), cylinder(0, dz, dy, 7, -20, 20)); }, 0,
         0.7 * ring, 1.4 * ring},
        {"ball in a tube", [&](double h) { return Pair(sphere(0, dz, dx, 10 - h), cylinder(0, dz, dy, 10, -20, 20)); },
         0, ring, 2 * ring},
        {"ball in a tube, its poles on the circle",
         [&](double h) { return Pair(sphere(0, dx, dz, 10 - h), cylinder(0, dz, dy, 10, -20, 20)); }, 0, ring,
         2 * ring},
    };
    for (const auto& c : cases)
      for (const double height : {-0.0005, -2e-6, -5e-7, -1e-7, 0., 0.0005, 0.002}) {
        const Pair pair = c.make(height);
        for (const bool isSwapped : {false, true}) {
          SCOPED_TRACE(testing::Message()
                       << c.name << ", open by " << height << ", turned " << isTurned << ", swapped " << isSwapped);
          const std::unique_ptr<VekIntersectionSurSur> op(
              VekCreateIntersection(m.factory, m.newest, isSwapped ? pair.second : pair.first,
                                    isSwapped ? pair.first : pair.second, VekSkillRunNow));
          double length = 0;
          while (op->NextCurve()) {
            const VekEdgeCurve* const edge = op->GetEdgeCurve();
            ASSERT_NE(edge, nullptr);
            const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(edge));
            length += mass->GetLength();
          }
          // Those that hardly overlap may count as touching, and must not lose both answers.
          if (height < 0 && height > -1e-5) {
            EXPECT_GT(op->GetNumberOfPoints() + op->GetNumberOfCurves(), 0);
            const double expected = c.length == 0 ? length : length > 1.5 * c.length ? c.crossed : c.length;
            EXPECT_NEAR(length, expected, 0.01 * c.crossed);
            continue;
          }
          const bool isContact = height >= 0 && height < 0.001;
          EXPECT_EQ(op->GetNumberOfPoints(), isContact ? c.points : 0);
          EXPECT_EQ(op->GetNumberOfSurfaces(), 0);
          EXPECT_NEAR(length, isContact ? c.length : height < 0 ? c.crossed : 0, 0.01 * c.crossed);
        }
      }
  }
}

// A cone lies on a plane. Wherever the model is, the line of contact leads away from the tip.
TEST(Contacts, LinesOfContactKeepTheirSense) {
  TestModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const VekMathVector out = (x + y) * std::sqrt(0.5), across = (y - x) * std::sqrt(0.5);
  for (int radius = 10; radius < 20; ++radius)
    for (const int by : {0, 10, 1000}) {
      const VekMathPoint at(by, -2 * by, 3 * by);
      const VekSurface* const cone =
          model.factory->CreateCone(VekMathAxis(at, x, y, z), radius, VekPI / 3, 0, Vek2PI, 0, 40);
      const VekMathVector ruling = out * 0.5 + z * std::sqrt(0.75);
      const VekSurface* const plane = model.factory->CreatePlane(VekMathPlane(at + out * radius, ruling, across));
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(model.factory, model.newest, cone, plane, VekSkillRunNow));
      ASSERT_TRUE(op->NextCurve());
      const VekCurve* const line = op->GetCurve();
      EXPECT_GT((line->EvalPoint(line->GetEndLimit()) - line->EvalPoint(line->GetStartLimit())) * z, 0) << radius;
    }
}

// Exactly one resolution apart, rounding decides from place to place whether they touch. That makes no row of points.
TEST(Contacts, OneResolutionApartIsOneContactAtMost) {
  const VekMathVector x(0.36, 0.48, 0.8), y(-0.8, 0.6, 0);
  const Place m(VekMathAxis(VekMathPoint(3.7, -8.3, 5.9), x, y, x ^ y));
  for (const double radius : {5., 100., 800.}) {
    SCOPED_TRACE(radius);
    VekSurface* const tube = m.factory->CreateCylinder(m.Axis(0, m.Along(1, 0, 0), m.Along(0, 1, 0)), radius,
                                                       -8 * radius, 8 * radius, 0, Vek2PI);
    VekPlane* const plane = m.factory->CreatePlane(
        VekMathPlane(m.At(0, 0, radius + m.factory->GetResolution()), m.Along(1, 0, 0), m.Along(0, 1, 0)));
    plane->SetLimits(VekSurLimits(-4 * radius, -4 * radius, 4 * radius, 4 * radius, plane->GetParamReference()));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, tube, plane, VekSkillRunNow));
    EXPECT_LE(op->GetNumberOfPoints() + op->GetNumberOfCurves(), 1);
  }
}

// A third of a resolution beside each other. At most angles rounding moves their normals, and the slope of the gap
// along the line of contact.
TEST(Contacts, ATubeTouchesAWallAtEveryAngle) {
  const Place m((VekMathAxis()));
  constexpr double kRadius = 7.3, kHeight = 20, kGap = 3e-4;
  VekSurface* const tube = m.factory->CreateCylinder(VekMathAxis(), kRadius, 0, kHeight, 0, Vek2PI);
  for (int degrees = 10; degrees < 360; degrees += 25) {
    const double angle = degrees * VekPI / 180;
    const VekMathVector out(std::cos(angle), std::sin(angle), 0), up(0, 0, 1), side = up ^ out;
    const VekMathVector first = side * 0.6 + up * 0.8, second = up * 0.6 - side * 0.8;
    VekPlane* const wall =
        m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 5) + out * (kRadius + kGap), first, second));
    wall->SetLimits(VekSurLimits(-60, -60, 60, 60, wall->GetParamReference()));
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(testing::Message() << degrees << (isSwapped ? " swapped" : ""));
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, isSwapped ? wall : tube, isSwapped ? tube : wall, VekSkillRunNow));
      ASSERT_EQ(op->GetNumberOfCurves(), 1);
      op->NextCurve();
      const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
      EXPECT_NEAR(mass->GetLength(), kHeight, 1e-2);
    }
  }
}

// The border of a plane just touches the bottom of a ring where a curve passes: marches from there and from elsewhere
// overlap.
TEST(Contacts, CurvesThatTouchABorderAreToldOnce) {
  const Place m((VekMathAxis()));
  VekSurface* const ring = m.factory->CreateTorus(m.frame, 10, 0, Vek2PI, 3, 0, Vek2PI);
  VekPlane* const plane = m.factory->CreatePlane(
      VekMathPlane(VekMathPoint(-7, 0, 0), VekMathVector(0, 1, 0), VekMathVector(std::sqrt(0.91), 0, -0.3)));
  double lengths[2] = {};
  for (const int i : {0, 1}) {  // touching, and a little wider
    const double size = 10 + 1e-4 * i;
    plane->SetLimits(VekSurLimits(-10, -size, 10, size, plane->GetParamReference()));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, ring, plane, VekSkillRunNow));
    while (op->NextCurve()) {
      const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
      lengths[i] += mass->GetLength();
    }
  }
  EXPECT_NEAR(lengths[0], lengths[1], 0.001);
}

// The outermost circle of the larger ring, where its seam lies, touches the side of the smaller one in two places, but
// for a rounding error. A march ends there, and nothing else leads to what lies between them.
TEST(Contacts, CurvesGoOnWhereTheyTouchASeam) {
  const TestModel m;
  const auto makeRing = [&](const VekMathPoint& centre, double radius) {
    const VekMathAxis axis(centre, VekMathVector(0, 1, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0));
    return m.factory->CreateTorus(axis, radius, VekPI / 2, VekPI / 2 + Vek2PI, 5, 0, Vek2PI);
  };
  VekSurface* const rings[] = {makeRing(VekMathPoint(4.999999, -5, 0), 10), makeRing(VekMathPoint(0, 15, 5), 25)};
  for (const int i : {0, 1}) {
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, rings[i], rings[1 - i], VekSkillRunNow));
    double length = 0;
    while (op->NextCurve()) length += GetLength(*op);
    EXPECT_NEAR(length, 95.13, 0.05) << i;  // the whole loop
  }
}

// The middle circles of equal rings touch: so do the rings, around their tubes, and a loop crosses that circle. Beside
// such a crossing all keep within the resolution of each other, and short curves between them mean nothing. Both end
// there and at the outermost circles, where the seams lie.
TEST(Contacts, EqualRingsSideBySideHaveNoShortCurves) {
  const TestModel m;
  for (const auto& [radius, tube] :
       {std::array{10., 5.}, std::array{25., 7.}, std::array{6., 3.}, std::array{2300., 700.}}) {
    const auto makeRing = [&](double y) {
      return m.factory->CreateTorus(
          VekMathAxis(VekMathPoint(0, y, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)),
          radius, 0, Vek2PI, tube, 0, Vek2PI);
    };
    VekSurface* const rings[] = {makeRing(0), makeRing(2 * radius)};
    for (const int i : {0, 1}) {
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, rings[i], rings[1 - i], VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfCurves(), 8) << radius << ", " << i;
      while (op->NextCurve()) EXPECT_GT(GetLength(*op), tube) << radius << ", " << i;
    }
  }
}

// On top, a loop crosses the circle in which a pipe touches the free-form ring through which it runs: both end there,
// also when the circle runs between two patches.
TEST(Contacts, EndWhereALoopCrossesThem) {
  constexpr double kRing = 10, kTube = 4;
  const Place m((VekMathAxis()));
  VekSurface* const upperHalf = m.Turn(m.frame, {{kRing - kTube, 0, 1},
                                                 {kRing - kTube, kTube, kHalf},
                                                 {kRing, kTube, 1},
                                                 {kRing + kTube, kTube, kHalf},
                                                 {kRing + kTube, 0, 1}});
  for (const double turn : {VekPIBY2, 2.}) {
    const VekMathVector out = m.Along(std::cos(turn), std::sin(turn), 0), down = m.Along(0, 0, -1);
    VekSurface* const pipe = m.factory->CreateCylinder(
        VekMathAxis(m.frame.GetOrigin() + kRing * out, down, out, down ^ out), kTube, -20, 20, 0, Vek2PI);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, upperHalf, pipe, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), 4) << turn;
    while (op->NextCurve()) EXPECT_NE(op->GetEdgeCurve(), nullptr) << turn;
  }
}

// The tube of a ring and a straight one as wide meet in a circle, where they touch, and in a loop that crosses it
// twice. One on top of the other touches it in a point, around which they part so slowly that the contact is a line.
TEST(Contacts, RingAndTubeOfItsWidth) {
  constexpr double kRing = 10, kTube = 4;
  double loop = 0;
  const auto at = [](double s) {
    const double sine = std::sin(s);
    return VekMathPoint(-kTube * sine * sine, std::sqrt(4 * kRing * kTube) * sine,
                        kTube * std::cos(s) * std::sqrt(1 + sine * sine));
  };
  constexpr int kChords = 1000;
  for (int i = 0; i < kChords; ++i) loop += at(Vek2PI * i / kChords).DistanceTo(at(Vek2PI * (i + 1) / kChords));
  const Place m((VekMathAxis()));
  VekSurface* const ring = m.factory->CreateTorus(m.frame, kRing, 0, Vek2PI, kTube, 0, Vek2PI);
  const double slow = 2 * std::sqrt(2 * kRing * std::sqrt(4 * kTube * m.factory->GetResolution()));
  for (int place = 0; place < 4; ++place)
    for (int seam = 0; seam < 4; ++seam)
      for (const bool isOnTop : {false, true}) {
        const double a = place * VekPIBY2, b = seam * VekPIBY2;
        const VekMathVector out = m.Along(std::cos(a), std::sin(a), 0), up = m.Along(0, 0, 1), along = up ^ out;
        const VekMathVector first = std::cos(b) * out + std::sin(b) * up;
        VekSurface* const tube =
            m.factory->CreateCylinder(VekMathAxis(m.frame.GetOrigin() + kRing * out + (isOnTop ? 2 * kTube : 0) * up,
                                                  first, along ^ first, along),
                                      kTube, -20, 20, 0, Vek2PI);
        for (const bool isSwapped : {false, true}) {
          SCOPED_TRACE(testing::Message()
                       << place << ", seam " << seam << ", on top " << isOnTop << ", swapped " << isSwapped);
          const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
              m.factory, m.newest, isSwapped ? tube : ring, isSwapped ? ring : tube, VekSkillRunNow));
          double length = 0;
          while (op->NextCurve()) {
            const VekEdgeCurve* const edge = op->GetEdgeCurve();
            ASSERT_NE(edge, nullptr);
            ASSERT_NE(op->GetCurve(), nullptr);
            const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(edge));
            length += mass->GetLength();
          }
          const double expected = isOnTop ? slow : Vek2PI * kTube + loop;
          EXPECT_NEAR(length, expected, 0.005 * expected);
        }
      }
}

// A tube begins on the circle in which a ball touches it, through the ball's poles. There is no region, and the circle
// is told once, whoever asks first and however often.
TEST(Contacts, BallAndTubeThatBeginsOnTheirCircle) {
  const Place m((VekMathAxis()));
  constexpr double kRadius = 5;
  VekSurface* const ball = m.Turn(
      m.frame,
      {{0, -kRadius, 1}, {kRadius, -kRadius, kHalf}, {kRadius, 0, 1}, {kRadius, kRadius, kHalf}, {0, kRadius, 1}});
  VekCurve* const circle =
      m.factory->CreateCircle(kRadius, VekMathPlane(VekMathPoint(), m.Along(0, 0, 1), m.Along(1, 0, 0)), 0, Vek2PI);
  VekSurface* const tube =
      m.factory->CreateTabulatedCylinder(circle, circle->GetLimits(), VekMathDirection(m.Along(0, 1, 0)), 0, 10);
  for (const bool isSwapped : {false, true})
    for (int time = 0; time < 2; ++time) {
      SCOPED_TRACE(testing::Message() << "swapped " << isSwapped << ", time " << time);
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, isSwapped ? ball : tube, isSwapped ? tube : ball, VekSkillRunNow));
      double length = 0;
      while (op->NextCurve()) {
        const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
        length += mass->GetLength();
      }
      EXPECT_EQ(op->GetNumberOfSurfaces() + op->GetNumberOfPoints(), 0);
      EXPECT_NEAR(length, Vek2PI * kRadius, 0.001);
    }
}

// A ball fills a tube of any size. They touch along one circle, whose sense a march must not lose half way round. Where
// its poles lie on the circle, that ends there on both sides.
TEST(Contacts, BallInATubeIsOneCircle) {
  const Place m((VekMathAxis()));
  for (const double radius : {10., 30., 100., 1600.}) {
    SCOPED_TRACE(radius);
    VekSurface* const ball = m.Turn(
        m.frame, {{0, -radius, 1}, {radius, -radius, kHalf}, {radius, 0, 1}, {radius, radius, kHalf}, {0, radius, 1}});
    VekSurface* const tube = m.factory->CreateCylinder(m.frame, radius, -3 * radius, 3 * radius, 0, Vek2PI);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, tube, ball, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints() + op->GetNumberOfSurfaces(), 0);
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    op->NextCurve();
    const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
    EXPECT_NEAR(mass->GetLength(), Vek2PI * radius, 1e-4 * radius);

    VekSurface* const across =
        m.factory->CreateCylinder(VekMathAxis({}, m.Along(0, 0, 1), m.Along(1, 0, 0), m.Along(0, 1, 0)), radius,
                                  -3 * radius, 3 * radius, 0, Vek2PI);
    const std::unique_ptr<VekIntersectionSurSur> throughPoles(
        VekCreateIntersection(m.factory, m.newest, across, ball, VekSkillRunNow));
    EXPECT_EQ(throughPoles->GetNumberOfPoints() + throughPoles->GetNumberOfSurfaces(), 0);
    double length = 0;
    while (throughPoles->NextCurve()) {
      const std::unique_ptr<VekMassProperties1D> part(CreateMassProperties1DVORNE(throughPoles->GetEdgeCurve()));
      length += part->GetLength();
    }
    EXPECT_NEAR(length, Vek2PI * radius, 1e-3);
  }
}

// A ball fills a cone. The circle in which they touch grazes the ball's seam, and leaves no curves without geometry.
TEST(Contacts, CircleThatGrazesASeamHasItsGeometry) {
  const TestModel m;
  const VekMathVector pole(-0.64, 0.48, 0.6), across = VekMathVector(0.5904, 0.3072, 0.384) * (1 / std::sqrt(0.5904)),
                                              start = pole ^ across;
  constexpr double kRadius = 5, kSlope = VekPI / 6;
  VekCurve* const meridian =
      m.factory->CreateCircle(kRadius, VekMathPlane(VekMathPoint(), start, pole), -VekPIBY2, VekPIBY2);
  VekSurface* const ball = m.factory->CreateRevolutionSurface(
      meridian, meridian->GetLimits(), VekMathAxis(VekMathPoint(), start, pole ^ start, pole), 0, Vek2PI);
  for (int turn = 0; turn < 8; ++turn) {
    SCOPED_TRACE(turn);
    const VekMathVector x(std::cos(turn * VekPI / 4), std::sin(turn * VekPI / 4), 0), z(0, 0, 1);
    VekSurface* const cone =
        m.factory->CreateCone(VekMathAxis(VekMathPoint(0, 0, -kRadius / std::cos(kSlope)), x, z ^ x, z), 0, kSlope, 0,
                              Vek2PI, 0, 3 * kRadius / std::cos(kSlope));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, cone, ball, VekSkillRunNow));
    EXPECT_GT(op->GetNumberOfCurves(), 0);
    while (op->NextCurve()) EXPECT_NE(op->GetEdgeCurve(), nullptr);
  }
}

// A ball that is a little smaller than its socket keeps near it for some way around the contact, also over poles.
TEST(Contacts, BallInASocketIsOnePoint) {
  const Place m((VekMathAxis()));
  constexpr double kSocket = 10, kBall = 9.99;
  VekSurface* const socket = m.Turn(
      m.frame,
      {{0, -kSocket, 1}, {kSocket, -kSocket, kHalf}, {kSocket, 0, 1}, {kSocket, kSocket, kHalf}, {0, kSocket, 1}});
  for (const int i : {0, 21}) {
    SCOPED_TRACE(i);
    const double height = -0.95 + 1.9 * std::fmod(0.618 * i, 1), width = std::sqrt(1 - height * height);
    const VekMathVector down = m.Along(width * std::cos(0.37 * i), width * std::sin(0.37 * i), height);
    const VekMathAxis at(m.At(0, 0, 0) + (kSocket - kBall) * down, m.Along(1, 0, 0), m.Along(0, 1, 0),
                         m.Along(0, 0, 1));
    VekSurface* const ball = m.factory->CreateSphere(at, kBall, 0, Vek2PI, -VekPIBY2, VekPIBY2);
    for (const bool isFirst : {true, false}) {
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, isFirst ? ball : socket, isFirst ? socket : ball, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfCurves() + op->GetNumberOfSurfaces(), 0);
      ASSERT_EQ(op->GetNumberOfPoints(), 1);
      op->NextPoint();
      EXPECT_LT(op->GetCartesianPoint()->GetMathPoint().DistanceTo(m.At(0, 0, 0) + kSocket * down), 1);
    }
  }
}

// A free-form ball given twice is shared as one region, which begins and ends at the seam of both.
TEST(Contacts, OneBallGivenTwiceIsOneRegion) {
  const Place m((VekMathAxis()));
  constexpr double kRadius = 5;
  VekSurface* balls[2];
  for (VekSurface*& ball : balls)
    ball = m.Turn(
        m.frame,
        {{0, -kRadius, 1}, {kRadius, -kRadius, kHalf}, {kRadius, 0, 1}, {kRadius, kRadius, kHalf}, {0, kRadius, 1}});
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, balls[0], balls[1], VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
  EXPECT_EQ(op->GetNumberOfCurves() + op->GetNumberOfPoints(), 0);
}

// Two rings of one width touch from inside, round the tube. Beside that circle they part so slowly that it was hard to
// see.
TEST(Contacts, NestedRingsTouchRoundTheTube) {
  constexpr double kTube = 50;
  const Place m((VekMathAxis()));
  VekSurface* const inner = m.factory->CreateTorus(m.frame, 100, 0, Vek2PI, kTube, 0, Vek2PI);
  VekCurve* const half = m.factory->CreateCircle(
      kTube, VekMathPlane(VekMathPoint(150, 50, 0), m.Along(0, 0, 1), m.Along(1, 0, 0)), 0, VekPI);
  VekSurface* const outer = m.factory->CreateRevolutionSurface(
      half, half->GetLimits(),
      VekMathAxis(VekMathPoint(0, 50, 0), m.Along(1, 0, 0), m.Along(0, 1, 0), m.Along(0, 0, 1)), 0, Vek2PI);
  for (const bool isSwapped : {false, true}) {
    const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
        m.factory, m.newest, isSwapped ? outer : inner, isSwapped ? inner : outer, VekSkillRunNow));
    double length = 0;
    while (op->NextCurve()) {
      const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
      length += mass->GetLength();
    }
    EXPECT_NEAR(length, VekPI * kTube, 0.2) << isSwapped;
  }
}

// Long pipes lie side by side, one of them pushed along. Half of a seam lies on the other pipe.
TEST(Contacts, PipesThatLieSideBySideShareOneLine) {
  const Place m((VekMathAxis()));
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  for (const double length : {100., 1000., 6000.}) {
    SCOPED_TRACE(length);
    constexpr double kRadius = 10;
    VekSurface* const pipes[] = {
        m.factory->CreateCylinder(VekMathAxis({}, y, z, x), kRadius, 0, length, 0, Vek2PI),
        m.factory->CreateCylinder(VekMathAxis({length / 2, 2 * kRadius, 0}, y, z, x), kRadius, 0, length, 0, Vek2PI)};
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, pipes[0], pipes[1], VekSkillRunNow));
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    op->NextCurve();
    const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
    EXPECT_NEAR(mass->GetLength(), length / 2, 1e-2);
  }
}

// A tube leans into the hole of a ring and touches it in a point on its seam, half a unit beside a curve in which they
// cross. Neither takes the place of the other.
TEST(Contacts, TubeThatTouchesTheSeamOfARingBesideACurve) {
  constexpr double kRing = 25, kTube = 10;
  const Place m((VekMathAxis()));
  VekSurface* const ring = m.factory->CreateTorus(m.frame, kRing, 0, Vek2PI, kTube, 0, Vek2PI);
  for (const double angle : {4.053, Vek2PI - 4.053}) {
    SCOPED_TRACE(angle);
    const VekMathVector normal = m.Along(std::cos(angle), 0, std::sin(angle)),
                        along = kHalf * (m.Along(0, 1, 0) + (normal ^ m.Along(0, 1, 0)));
    const VekMathPoint touch = m.At(kRing, 0, 0) + kTube * normal;
    VekSurface* const tube = m.factory->CreateCylinder(
        VekMathAxis(touch + kTube * normal, normal, along ^ normal, along), kTube, -30, 30, 0, Vek2PI);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, tube, ring, VekSkillRunNow));
    ASSERT_EQ(op->GetNumberOfPoints(), 1);
    op->NextPoint();
    VekSurParam at[2];
    op->GetSurParam(at[0], at[1]);
    EXPECT_LE(tube->EvalPoint(at[0]).DistanceTo(touch), m.factory->GetResolution());
    EXPECT_GT(op->GetNumberOfCurves(), 0);
    while (op->NextCurve()) EXPECT_NE(op->GetEdgeCurve(), nullptr);
  }
}

// A plane that touches a ring beside its top cuts it in a figure of eight. Both loops begin on the seam there, at a
// small angle to each other.
TEST(Contacts, PlaneThatTouchesTheSeamOfARingInAFigureOfEight) {
  constexpr double kRing = 13, kTube = 3, kBesideTop = VekPIBY2 + 0.03;
  const Place m((VekMathAxis()));
  VekSurface* const ring = m.factory->CreateTorus(m.frame, kRing, 0, Vek2PI, kTube, 0, Vek2PI);
  const VekMathVector normal = m.Along(std::cos(kBesideTop), 0, std::sin(kBesideTop)), across = m.Along(0, 1, 0);
  VekPlane* const plane =
      m.factory->CreatePlane(VekMathPlane(m.At(kRing, 0, 0) + kTube * normal, across, normal ^ across));
  plane->SetLimits(VekSurLimits(-40, -40, 40, 40, plane->GetParamReference()));
  for (const bool isSwapped : {false, true}) {
    VekSurface* const both[] = {ring, plane};
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, both[isSwapped], both[!isSwapped], VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), 2) << isSwapped;
  }
}

// The circle of contact of a ring and a tube of its width is crossed by a loop, whatever kind the tube is.
TEST(Contacts, RingAndTubeOfAnyKind) {
  double expected = 0;
  for (const VekMathPoint& origin : {VekMathPoint(), VekMathPoint(5, -10, 0)}) {
    const Place m(VekMathAxis(origin, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}));
    VekSurface* const ring =
        m.factory->CreateTorus(VekMathAxis(m.At(-5, 10, 0), m.Along(0, 1, 0), m.Along(-1, 0, 0), m.Along(0, 0, 1)), 10,
                               0, Vek2PI, 3, 0, Vek2PI);
    const VekMathAxis axis(m.At(0, 0, 0), m.Along(0, 1, 0), m.Along(0, 0, 1), m.Along(1, 0, 0));
    VekSurface* const tubes[] = {m.factory->CreateCylinder(axis, 3, -10, 10, 0, Vek2PI),
                                 m.Turn(axis, {{3, -10, 1}, {3, 10, 1}})};
    for (VekSurface* const tube : tubes)
      for (const bool isSwapped : {false, true}) {
        const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
            m.factory, m.newest, isSwapped ? ring : tube, isSwapped ? tube : ring, VekSkillRunNow));
        double length = 0;
        while (op->NextCurve()) {
          const VekEdgeCurve* const edge = op->GetEdgeCurve();
          ASSERT_NE(edge, nullptr);
          const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(edge));
          length += mass->GetLength();
        }
        if (expected == 0) expected = length;
        EXPECT_GT(length, 2 * Vek2PI * 3);
        EXPECT_NEAR(length, expected, 0.001);
        EXPECT_EQ(op->GetNumberOfPoints(), 0);
      }
  }
}

// A plane through the axis of half a ball, whose border touches the ball in its pole.
TEST(Contacts, BorderInThePoleOfACut) {
  const double a = 0.7, b = 1.1;
  const VekMathVector x(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), -std::sin(b)),
      y(-std::sin(a), std::cos(a), 0);
  const Place m(VekMathAxis(VekMathPoint(3.7, -8.3, 5.9), x, y, x ^ y));
  VekSurface* const ball = m.factory->CreateSphere(
      VekMathAxis(m.At(3, 0, 0), m.Along(-1, 0, 0), m.Along(0, 1, 0), m.Along(0, 0, -1)), 5, 0, Vek2PI, 0, VekPIBY2);
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(m.At(3, 0, 10), m.Along(0, 0, -1), m.Along(-1, 0, 0)));
  plane->SetLimits(VekSurLimits(-15, -10, 15, 10, plane->GetParamReference()));
  for (const bool isSwapped : {false, true}) {
    const std::unique_ptr<VekIntersectionSurSur> op(
        isSwapped ? VekCreateIntersection(m.factory, m.newest, ball, plane, VekSkillRunNow)
                  : VekCreateIntersection(m.factory, m.newest, plane, ball, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), 2);
    double length = 0;
    while (op->NextCurve()) {
      const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
      length += mass->GetLength();
    }
    EXPECT_NEAR(length, VekPI * 5, 0.001);
  }
}

// The rims of a tube and of a rounding touch, one inside the other, where the seams of both begin.
TEST(Contacts, RimsThatTouchOnASeamHaveOnePoint) {
  const TestModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface *const tube = model.factory->CreateCylinder(VekMathAxis({}, x, y, z), 40, 0, 10, 0, Vek2PI),
                    *const rounding = model.factory->CreateTorus(VekMathAxis(VekMathPoint(30, 0, 12), x, y, z), 10, 0,
                                                                 Vek2PI, 2, VekPI, 1.5 * VekPI);
  for (const bool isSwapped : {false, true}) {
    const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
        model.factory, model.newest, isSwapped ? rounding : tube, isSwapped ? tube : rounding, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), 1) << isSwapped;
    EXPECT_EQ(op->GetNumberOfCurves(), 0) << isSwapped;
  }
}

// A rounding that leaves a tube along its border is made within a tenth of the resolution: there it may dive into the
// tube, all along or in places. The larger it is, the farther off it comes up again.
TEST(Contacts, OfRoundingsAreTheirWholeBorder) {
  constexpr double kLength = 41.943;
  for (const double size : {1., 30.})
    for (const double off : {4e-6, 2e-5, 1e-4})
      for (const double waves : {0., 2., 3.5})
        for (const double phase : {0., 3.}) {
          SCOPED_TRACE(testing::Message() << size << " large, " << off << ", " << waves << " waves from " << phase);
          TestModel model;
          VekSurface* const tube =
              model.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, -10 * size), VekMathVector(-1, 0, 0),
                                                        VekMathVector(0, -1, 0), VekMathVector(0, 0, 1)),
                                            20 * size, 0, 40 * size, 0, Vek2PI);
          VekSurface* const rounding = MakeSplineSurface(
              model.factory,
              [=](double u, double v) {
                const double turn = 2 * u - 1, opening = v * VekPIBY2,
                             radius = (21 - std::cos(opening)) * size + off * std::cos(waves * VekPI * u + phase);
                return VekMathPoint(radius * std::cos(turn), radius * std::sin(turn),
                                    (5 * std::sin(2 * turn) + std::sin(opening)) * size);
              },
              40 * size, 1.5 * size, 40);
          for (const auto& [a, b] : {std::pair(tube, rounding), std::pair(rounding, tube)}) {
            const std::unique_ptr<VekIntersectionSurSur> op(
                VekCreateIntersection(model.factory, model.newest, a, b, VekSkillRunNow));
            EXPECT_EQ(op->GetNumberOfPoints(), 0);
            ASSERT_EQ(op->GetNumberOfCurves(), 1);
            op->NextCurve();
            const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
            EXPECT_NEAR(mass->GetLength(), kLength * size, 2e-3 * size);
          }
        }
}

// Patches of one smooth face, each approximated for itself, cross each other's border by less than can be seen.
TEST(Contacts, OfSmoothNeighboursAreTheirWholeBorder) {
  for (const double gap : {-3e-4, 0., 3e-4})
    for (const double step : {0., 2e-4})
      for (const int places : {8, 9, 12}) {
        SCOPED_TRACE(testing::Message() << "gap " << gap << ", step " << step << ", " << places << " places");
        const TestModel model;
        const auto makePatch = [&](double from, double to, double height, int n) {
          return MakeSplineSurface(
              model.factory,
              [=](double u, double v) {
                const double x = std::lerp(from, to, u);
                return VekMathPoint(x, 80 * v,
                                    height + 15 * std::cos(0.02 * x) - 3 * std::pow(v, 3) * std::exp(0.4 * v));
              },
              60, 80, 20, n);
        };
        VekSurface *const a = makePatch(0, 60, 0, 10), *const b = makePatch(60 + gap, 120, step, places);
        const std::unique_ptr<VekIntersectionSurSur> op(
            VekCreateIntersection(model.factory, model.newest, a, b, VekSkillRunNow));
        EXPECT_EQ(op->GetNumberOfPoints(), 0);
        ASSERT_EQ(op->GetNumberOfCurves(), 1);
        op->NextCurve();
        const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
        EXPECT_NEAR(mass->GetLength(), 80.245, 2e-3);
      }
}

// A pipe goes on as a free-form face that bends as it does. Along their border rounding makes crossings of the two.
TEST(Contacts, OfAPipeAndItsContinuationAreTheirWholeBorder) {
  constexpr double kRadius = 50;
  for (const auto& [gap, step] : {std::pair(0., -2e-4), std::pair(3e-4, 0.)}) {
    SCOPED_TRACE(testing::Message() << "gap " << gap << ", step " << step);
    const TestModel model;
    VekSurface* const pipe =
        model.factory->CreateCylinder(VekMathAxis({}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}), kRadius, -kRadius, 0, 0, 1);
    VekSurface* const next = MakeSplineSurface(
        model.factory,
        [gap = gap, step = step](double u, double v) {
          const double radius = kRadius + step + 12.5 * u * u * u;
          return VekMathPoint(gap + kRadius * u, radius * std::cos(v), radius * std::sin(v));
        },
        kRadius, kRadius, 16, 16);
    for (const auto& [a, b] : {std::pair(pipe, next), std::pair(next, pipe)}) {
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(model.factory, model.newest, a, b, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      ASSERT_EQ(op->GetNumberOfCurves(), 1);
      op->NextCurve();
      const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
      EXPECT_NEAR(mass->GetLength(), kRadius, 2e-3);
    }
  }
}

// The rim of a cone touches the border of a quarter pipe. To fourth order both go on together.
TEST(Contacts, OfTwoBordersAreNoShortCurves) {
  const TestModel model;
  VekSurface* const pipe =
      model.factory->CreateCylinder(VekMathAxis({}, {1, 0, 0}, {0, 0, -1}, {0, 1, 0}), 10, -10, 15, 0, VekPIBY2);
  VekSurface* const cone = model.factory->CreateCone(VekMathAxis({10, 10, -20}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}), 20,
                                                     VekPI / 3, 0, Vek2PI, 0, 40);
  for (const auto& [a, b] : {std::pair(pipe, cone), std::pair(cone, pipe)}) {
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(model.factory, model.newest, a, b, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), 0);
    ASSERT_EQ(op->GetNumberOfPoints(), 1);
    op->NextPoint();
    EXPECT_LT(op->GetCartesianPoint()->GetMathPoint().DistanceTo(VekMathPoint(10, 10, 0)), 1e-3);
  }
}

// The border of a sheet cuts a short arc off the outer circle of a ring. That is a curve, though both of its ends lie
// on the border.
TEST(Contacts, AreNoShortArcs) {
  const TestModel model;
  constexpr double kRadius = 10, kHalfChord = 0.05;
  const double border = std::sqrt(kRadius * kRadius - kHalfChord * kHalfChord);
  VekSurface* const ring = model.factory->CreateTorus(VekMathAxis(), 7, -1, 1, 3, -1, 1);
  VekMathGridOfPoints poles(2, 2);
  for (const int i : {0, 1})
    for (const int j : {0, 1}) poles(i, j) = VekMathPoint(border + 8 * i, 16 * j - 8, 0);
  VekSurface* const sheet =
      model.factory->CreateNurbsSurface(MakeKnots(1, {0, 8}), MakeKnots(1, {0, 16}), 0, poles, nullptr);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(model.factory, model.newest, ring, sheet, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfPoints(), 0);
  ASSERT_EQ(op->GetNumberOfCurves(), 1);
  op->NextCurve();
  EXPECT_NEAR(GetLength(*op), 2 * kHalfChord, 1e-3);
}

// Approximations of a small part may have patches far shorter than the part itself.
TEST(Contacts, AreAnAreaHoweverSmallThePatchesAre) {
  const TestModel model;
  VekSurface* sheets[2];
  for (const int i : {0, 1})
    sheets[i] = MakeSplineSurface(
        model.factory,
        [&](double u, double v) { return VekMathPoint(0.9 * i + u, v, 0.1 * std::sin(0.9 * i + u) * std::cos(v)); }, 1,
        1, 40, 40);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(model.factory, model.newest, sheets[0], sheets[1], VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfCurves(), 0);
  EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
}

// Parts of a pipe as other programs write them, one on the other, that lie side by side but for a little.
TEST(Contacts, OfNeighboursMayBeASmallPartOfTheirBorders) {
  const TestModel model;
  const auto makePart = [&](double from, double to, double height) {
    return MakeSplineSurface(
        model.factory,
        [=](double u, double v) {
          const double angle = std::lerp(from, to, u);
          return VekMathPoint(10 * std::cos(angle), 10 * std::sin(angle), height + 20 * v);
        },
        10 * (to - from), 20, 17, 5);
  };
  VekSurface* const lower = makePart(0, 1.5, 0);
  for (const double shared : {0.2, 0.4, 0.7}) {
    const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
        model.factory, model.newest, lower, makePart(1.5 - shared, 3 - shared, 20), VekSkillRunNow));
    ASSERT_EQ(op->GetNumberOfCurves(), 1) << shared;
    op->NextCurve();
    const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
    EXPECT_NEAR(mass->GetLength(), 10 * shared, 2e-3);
  }
}

// Two sheets of one waved roof overlap in a strip that is far narrower than both of them.
TEST(Contacts, OfANarrowStripAreAnArea) {
  const TestModel model;
  const auto makeSheet = [&](double left, double front, double depth) {
    return MakeSplineSurface(
        model.factory,
        [=](double u, double v) {
          const double x = left + 100 * u, y = front + depth * v;
          return VekMathPoint(x, y, 8 * std::sin(0.5 + 0.01 * x) + 4 * std::cos(0.013 * y));
        },
        100, 100, 40, 40);
  };
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(model.factory, model.newest, makeSheet(0, 0, 100), makeSheet(95, 35, 30), VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfCurves(), 0);
  EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
}

// Two surveys of one land cross again and again at tiny angles. Where they only come near each other they have one
// normal, too, but no curve of contact. Dips that are shallower than the resolution are not told.
TEST(Contacts, DontHideTheCrossingsOfSurfacesThatNearlyCoincide) {
  const TestModel m;
  const auto survey = [&](int patches) {
    return MakeSplineSurface(
        m.factory,
        [](double u, double v) { return VekMathPoint(1000 * u, 1000 * v, 30 * std::sin(20 * u) * std::cos(16 * v)); },
        1000, 1000, patches + 3, patches + 3);
  };
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, survey(30), survey(45), VekSkillRunNow));
  EXPECT_GT(op->GetNumberOfCurves(), 350);
}

// Beside a crossing at a small angle a border, too, keeps within the resolution of the other surface.
TEST(Contacts, BordersDontStandForCrossingsBesideThem) {
  const TestModel m;
  const auto pipe = [&](double x, double radius) {  // its seam is on top
    return m.factory->CreateCylinder(
        VekMathAxis(VekMathPoint(x, 0, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)),
        radius, 0, 40, 0, Vek2PI);
  };
  const auto floor = [&](double height, double begin) {
    VekPlane* const plane = m.factory->CreatePlane(
        VekMathPlane(VekMathPoint(0, 0, height), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    plane->SetLimits(VekSurLimits(begin, 0, 30, 40, plane->GetParamReference()));
    return plane;
  };
  const struct {
    const char* name;
    VekSurface *a, *b;
    double x;  // of the crossing
  } cases[] = {
      {"floor from the seam", pipe(0, 1000), floor(1000 - 0.0005, 0), 1},
      {"floor from the seam of a smaller pipe", pipe(0, 100), floor(100 - 0.0005, 0), std::sqrt(0.1)},
      {"floor from beside the seam", pipe(0, 1000), floor(1000 - 0.00018, 0.3), 0.6},
  };
  for (const auto& c : cases)
    for (const auto& [a, b] : {std::pair(c.a, c.b), std::pair(c.b, c.a)}) {
      SCOPED_TRACE(c.name);
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(m.factory, m.newest, a, b, VekSkillRunNow));
      ASSERT_EQ(op->GetNumberOfCurves(), 1);
      op->NextCurve();
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      EXPECT_NEAR(edge->EvalPoint(edge->GetStartLimit()).GetX(), c.x, 1e-3);
    }
  // The seam lies 0.05 beside the crossing.
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, pipe(0, 5), pipe(0.1, 5), VekSkillRunNow));
  int crossings = 0;
  while (op->NextCurve()) {
    const VekEdgeCurve* const edge = op->GetEdgeCurve();
    crossings += std::fabs(edge->EvalPoint(edge->GetStartLimit()).GetX() - 0.05) < 1e-4;
  }
  EXPECT_EQ(crossings, 2);
}

// A branch as wide as its pipe leaves the middle of it. The curves cross on the branch's seam, but its direction has
// four decimals: they pass the seam a thousandth beside their crossing, and are as long as with the seam elsewhere.
TEST(Contacts, BranchWhoseSeamPassesBesideACrossing) {
  const TestModel m;
  const auto type = [](const VekMathVector& v) {
    return VekMathVector(std::round(1e4 * v[0]), std::round(1e4 * v[1]), std::round(1e4 * v[2]));
  };
  const struct {
    double radius, heading, slope;  // degrees
  } cases[] = {{15, 178, 43}, {25, 19, 61}, {40, 277, 40}};
  for (const auto& c : cases) {
    const double heading = c.heading * VekPI / 180, slope = c.slope * VekPI / 180;
    const VekMathVector level(std::cos(heading), std::sin(heading), 0), up(0, 0, 1),
        across = up ^ level, along = type(level * std::cos(slope) + up * std::sin(slope));
    VekSurface* const pipe = m.factory->CreateCylinder(VekMathAxis(), c.radius, -4 * c.radius, 4 * c.radius, 0, Vek2PI);
    double lengths[2] = {0, 0};
    for (const int isElsewhere : {0, 1}) {
      const VekMathVector first = type(isElsewhere ? across + (along ^ across) * 5e-5 : across);
      VekSurface* const branch = m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), first, along ^ first, along),
                                                           c.radius, 0, 4 * c.radius, 0, Vek2PI);
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, pipe, branch, VekSkillRunNow));
      while (op->NextCurve()) {
        VekEdgeCurve* const curve = op->GetEdgeCurve();
        ASSERT_NE(curve, nullptr) << c.radius;
        const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(curve));
        lengths[isElsewhere] += mass->GetLength();
      }
    }
    EXPECT_NEAR(lengths[0], lengths[1], 0.02) << c.radius;
  }
}

// A barrel fills the long way of an elliptic tube. Where it is widest its profile goes on with another curvature: four
// branches cross there that are no two lines, or a line of contact ends and splits.
TEST(Contacts, BarrelWhoseCurvatureLeapsWhereItTouches) {
  constexpr double kWide = 4;
  const struct {
    const char* name;
    double narrow, radii[4], heights[4], knot;
  } cases[] = {{"two curvatures", 2, {1.5, 4, 4, 1.5}, {-3, -1, 1, 3}, 1},
               {"a straight upper part", 3, {3, 4, 4, 4}, {-2, -1, 1, 3}, 5}};
  for (const auto& c : cases)
    for (const bool isExchanged : {false, true}) {
      SCOPED_TRACE(testing::Message() << c.name << (isExchanged ? ", exchanged" : ""));
      const TestModel m;
      VekMathSetOfPoints poles(4);
      for (int i = 0; i < 4; ++i) poles[i] = VekMathPoint(c.radii[i], 0, c.heights[i]);
      VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(2, {0, c.knot, 10}), 0, poles, nullptr);
      VekCurve* const oval = m.factory->CreateEllipse(kWide, c.narrow, VekMathPlane(), 0, Vek2PI);
      VekSurface* const surfaces[2] = {
          m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, VekPI),
          m.factory->CreateTabulatedCylinder(oval, oval->GetLimits(), VekMathDirection(0, 0, 1), -9, 9)};
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, surfaces[isExchanged], surfaces[!isExchanged], VekSkillRunNow));
      double length = 0, expected = 0;
      while (op->NextCurve()) length += GetLength(*op);
      // At each height the tube has the barrel's radius once in a quarter.
      VekMathPoint last;
      constexpr int kSteps = 10000;
      for (int i = 0; i <= kSteps; ++i) {
        const VekMathPoint at = profile->EvalPoint(profile->CreateParam(10. * i / kSteps));
        const double share =
            std::clamp((at[0] * at[0] - c.narrow * c.narrow) / (kWide * kWide - c.narrow * c.narrow), 0., 1.);
        const VekMathPoint next(kWide * std::sqrt(share), c.narrow * std::sqrt(1 - share), at[2]);
        if (i > 0 && std::max(next[0], last[0]) > 0) expected += 2 * next.DistanceTo(last);
        last = next;
      }
      EXPECT_NEAR(length, expected, 0.01 * expected);
    }
}

// They keep within the resolution of each other on a strip of a millimetre, wherever the seam of the pipe is.
TEST(Contacts, APipeInAHardlyWiderOneSharesOneLineWithIt) {
  const Place m{VekMathAxis()};
  // Its patches meet in that line.
  VekSurface* const wide = m.Turn(m.Axis(0, m.Along(0, 0, 1), m.Along(1, 0, 0)), {{10, 0, 1}, {10, 100, 1}});
  for (int turn = 0; turn < 24; ++turn) {
    SCOPED_TRACE(turn);
    const double seam = turn * Vek2PI / 24;
    const VekMathVector x = m.Along(std::cos(seam), std::sin(seam), 0), z = m.Along(0, 0, 1);
    VekSurface* const pipe =
        m.factory->CreateCylinder(VekMathAxis(m.At(0.1, 0, 0), x, z ^ x, z), 9.9, 30, 130, 0, Vek2PI);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, wide, pipe, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfSurfaces(), 0);
    double length = 0;
    while (op->NextCurve()) length += GetLength(*op);
    EXPECT_NEAR(length, 70, 1e-3);
  }
}

// The same as free-form surfaces, which are not quite cylinders: the two ellipses pass each other by a hair where they
// would cross, on the border of the branch. Half of each is there all the same.
TEST(Contacts, FreeFormBranchAsWideAsItsPipe) {
  const TestModel m;
  const auto makePipe = [&](const VekMathAxis& axis, double from) {
    const VekSurface* const exact = m.factory->CreateCylinder(axis, 20, from, 120, 0, Vek2PI);
    const VekSurLimits limits = exact->GetLimits();
    return VekMathNurbsBipar(exact, &limits, exact->GetToleranceObject()).ConvertToNurbsSurface(m.factory);
  };
  const VekMathVector x(2. / 3, 1. / 3, -2. / 3), y(1. / 3, 2. / 3, 2. / 3), z(2. / 3, -2. / 3, 1. / 3);
  const double heading = 133 * VekPI / 180;
  const VekMathVector level = x * std::cos(heading) + y * std::sin(heading), across = z ^ level;
  VekSurface* const pipe = makePipe(VekMathAxis(VekMathPoint(), x, y, z), -120);
  const struct {
    double angle, length;  // degrees; half of both ellipses
  } cases[] = {{90, 152.8079}, {60, 164.6637}, {35, 210.2667}};
  for (const auto& c : cases) {
    const double angle = c.angle * VekPI / 180;
    const VekMathVector along = level * std::sin(angle) + z * std::cos(angle);
    VekSurface* const branch = makePipe(VekMathAxis(VekMathPoint(), across, along ^ across, along), 0);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, pipe, branch, VekSkillRunNow));
    double length = 0;
    while (op->NextCurve()) length += GetLength(*op);
    EXPECT_NEAR(length, c.length, 0.02) << c.angle;
  }
}

// The plane lies a third of a resolution above the ridges. The way from far off to one of them may be long, and lead
// along a border when the plane goes on far beyond that.
TEST(Contacts, PlaneOverManyRidgesTouchesEach) {
  const TestModel m;
  constexpr int kPatches = 56;
  for (const auto& [patchesAcross, farthest] : {std::pair(2, 10.), std::pair(1, 300.)}) {
    const double height = 3 * std::cos(1);
    std::vector<double> along, across;
    for (int i = 0; i <= kPatches; ++i) along.push_back(10 * i);
    for (int i = 0; i <= patchesAcross; ++i) across.push_back(10 * i);
    const auto getMean = [](const std::vector<double>& cuts, int i) {  // of three knots
      double sum = 0;
      for (int k = i - 2; k <= i; ++k) sum += cuts[static_cast<size_t>(std::clamp(k, 0, int(cuts.size()) - 1))];
      return sum / 3;
    };
    VekMathGridOfPoints poles(kPatches + 3, patchesAcross + 3);
    for (int i = 0; i < kPatches + 3; ++i)
      for (int k = 0; k < patchesAcross + 3; ++k) {
        const double x = getMean(along, i);
        poles(i, k) = VekMathPoint(x, getMean(across, k), 3 * std::cos(x * VekPI / 10 + 1));
      }
    VekSurface* const sheet =
        m.factory->CreateNurbsSurface(MakeKnots(3, along), MakeKnots(3, across), 0, poles, nullptr);
    VekPlane* const plane = m.factory->CreatePlane(
        VekMathPlane(VekMathPoint(0, 0, height / 3 + 0.0003), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    plane->SetLimits(VekSurLimits(-5, -5, 10 * kPatches + 5, farthest, plane->GetParamReference()));
    for (const bool isSheetFirst : {true, false}) {
      const std::unique_ptr<VekIntersectionSurSur> op(
          isSheetFirst ? VekCreateIntersection(m.factory, m.newest, sheet, plane, VekSkillRunNow)
                       : VekCreateIntersection(m.factory, m.newest, plane, sheet, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfCurves(), kPatches / 2 + 1) << isSheetFirst << patchesAcross;  // at both ends it crosses
      EXPECT_EQ(op->GetNumberOfPoints(), 0) << isSheetFirst;
    }
  }
}

// The next ridge is nearer than places on one ridge are to each other.
TEST(Contacts, PlaneOverLongRidgesTouchesEach) {
  const TestModel m;
  constexpr int kWaves = 44, kLength = 20;
  VekSurface* const sheet = MakeSplineSurface(
      m.factory,
      [](double u, double v) {
        return VekMathPoint(kWaves * kLength * u, 100 * v, std::cos(Vek2PI * kWaves * u) - 1.0002);
      },
      kWaves * kLength, 100, 12 * kWaves + 1, 4);
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane());
  plane->SetLimits(VekSurLimits(-5000, -5000, 5000, 5000, plane->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, sheet, plane, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfCurves(), kWaves + 1);
  EXPECT_EQ(op->GetNumberOfPoints(), 0);
}

// The plane lies exactly on them and goes on far beyond the borders of the sheet.
TEST(Contacts, PlaneOnRoundRidgesTouchesEach) {
  const TestModel m;
  constexpr int kRidges = 24, kPatches = 6 * kRidges, kAcross = 3;
  std::vector<double> along, across;
  for (int i = 0; i <= kPatches; ++i) along.push_back(10 * i);
  for (int i = 0; i <= kAcross; ++i) across.push_back(30 * i);
  VekMathGridOfPoints poles(kPatches + 3, kAcross + 3);
  for (int i = 0; i < kPatches + 3; ++i)
    for (int k = 0; k < kAcross + 3; ++k)
      poles(i, k) = VekMathPoint(10 * i - 10, 30 * k - 30, 3 * std::cos(i * VekPI / 3));
  VekSurface* const sheet = m.factory->CreateNurbsSurface(MakeKnots(3, along), MakeKnots(3, across), 0, poles, nullptr);
  VekPlane* const plane =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 2.5), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  plane->SetLimits(VekSurLimits(-100, -100, kPatches * 10 + 100, 400, plane->GetParamReference()));
  const std::clock_t start = std::clock();
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, sheet, plane, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfCurves(), kRidges);
  EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
}

// A pipe lies on a wall with a dimple. The contact runs on through one that is shallower than the resolution, and ends
// on both sides of a deeper one.
TEST(Contacts, PipeOnADimpledWall) {
  const TestModel m;
  constexpr double kWidth = 98, kMiddle = 0.5 * kWidth;
  VekSurface* const pipe = m.factory->CreateCylinder(
      VekMathAxis(VekMathPoint(-5, kMiddle, 20), {0, 1, 0}, {0, 0, 1}, {1, 0, 0}), 20, 0, 120, 0, Vek2PI);
  const struct {
    int poles;
    double depth;  // of one of them
    int curves;
  } cases[] = {{10, 0.002, 1}, {9, 0.0023, 2}, {10, 0.1, 2}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.depth);
    std::vector<double> ends;
    for (int i = 0; i <= c.poles - 3; ++i) ends.push_back(kWidth * i / (c.poles - 3));
    const auto place = [&](int i) {  // the mean of three knots
      double sum = 0;
      for (int k = i - 2; k <= i; ++k) sum += ends[static_cast<size_t>(std::clamp(k, 0, c.poles - 3))];
      return sum / 3;
    };
    VekMathGridOfPoints poles(c.poles, c.poles);
    for (int i = 0; i < c.poles; ++i)
      for (int j = 0; j < c.poles; ++j)
        poles(i, j) = VekMathPoint(place(i), place(j), i == 3 && j == c.poles / 2 ? -c.depth : 0);
    VekSurface* const wall = m.factory->CreateNurbsSurface(MakeKnots(3, ends), MakeKnots(3, ends), 0, poles, nullptr);
    double shared = 0;
    constexpr int kPlaces = 10000;
    for (int i = 0; i < kPlaces; ++i) {
      const VekMathPoint foot = wall->EvalPoint(wall->CreateParam(kWidth * (i + 0.5) / kPlaces, kMiddle));
      if (foot.GetZ() > -m.factory->GetResolution()) shared += kWidth / kPlaces;
    }
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, wall, pipe, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
    double length = 0;
    while (op->NextCurve()) length += GetLength(*op);
    EXPECT_NEAR(length, shared, 0.01 * kWidth);
  }
}

// The plane that lies on a crest of a wavy face touches it once, although the face is a spline through the wave: it
// comes nearest at one end of the crest, or keeps as near over a wide strip.
TEST(Contacts, PlaneOnTheCrestOfASpline) {
  const TestModel m;
  const struct {
    double height, slant, depth;
    int rows;
  } cases[] = {{0.6, 0.02, 50, 30}, {0.5, 0.07, 170, 26}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.slant);
    VekSurface* const face = MakeSplineSurface(
        m.factory,
        [&](double u, double v) {
          const double x = 100 * u, y = c.depth * v;
          return VekMathPoint(x, y, c.height * std::cos(0.06 * (x - 40 + c.slant * y)));
        },
        100, c.depth, c.rows, 12);
    VekPlane* const plane = m.factory->CreatePlane(
        VekMathPlane(VekMathPoint(0, 0, c.height), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    plane->SetLimits(VekSurLimits(-50, -50, 300, 300, plane->GetParamReference()));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, face, plane, VekSkillRunNow));
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    op->NextCurve();
    EXPECT_NEAR(GetLength(*op), c.depth * std::hypot(1, c.slant), 0.01);
  }
}

// Land of whole heights that is bent in each cell: five sides of cells lie in the plane, besides those of a level plot,
// and a sixth line runs through the middle of a cell, up to a corner in which the surfaces touch.
TEST(Contacts, LevelLinesOfLandAreWhole) {
  const TestModel m;
  constexpr int kHeights[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0, -1}, {1, 1, -1, 0}};
  VekMathGridOfPoints poles(4, 4);
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 4; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, kHeights[i][j]);
  VekSurface* const land =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 10, 20, 30}), MakeKnots(1, {0, 10, 20, 30}), 0, poles, nullptr);
  VekPlane* const level = m.factory->CreatePlane(VekMathPlane());
  level->SetLimits(VekSurLimits(-200, -200, 200, 200, level->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, land, level, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
  double length = 0;
  while (op->NextCurve()) {
    const std::unique_ptr<VekCrvLengths> measured(VekCreateVekCrvLengths(m.newest, op->GetEdgeCurve(), VekSkillRunNow));
    length += measured->GetCurveLength();
  }
  EXPECT_NEAR(length, 60, 1e-3);
}

// On the border of a hill its level line ends in the corner of a level plot. The hill rises so slowly beside the plot
// that the march arrives a little beside the corner.
TEST(Contacts, LevelLinesEndInTheCornerOfAPlot) {
  double first = 0;
  for (const double turn : {0., 1., 2., 3., 4.}) {
    SCOPED_TRACE(turn);
    const VekMathVector x(std::cos(turn), 0.6 * std::sin(turn), 0.8 * std::sin(turn)), y(0, 0.8, -0.6);
    const Place m(VekMathAxis(VekMathPoint(), x, y, x ^ y));
    VekMathGridOfPoints poles(9, 10);
    for (int i = 0; i < 9; ++i)
      for (int j = 0; j < 10; ++j)
        poles(i, j) = m.At(10 * i, 10 * j, i >= 2 && j <= 4 ? 0 : 4 - std::hypot(i - 4, j - 5));
    VekSurface* const hill = m.factory->CreateNurbsSurface(
        MakeKnots(3, {0, 10, 20, 30, 40, 50, 60}), MakeKnots(3, {0, 10, 20, 30, 40, 50, 60, 70}), 0, poles, nullptr);
    VekPlane* const level = m.factory->CreatePlane(VekMathPlane(m.At(0, 0, 0), x, y));
    level->SetLimits(VekSurLimits(-200, -200, 200, 200, level->GetParamReference()));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, hill, level, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
    EXPECT_EQ(op->GetNumberOfCurves(), 2);  // the last part of the line lies on the border
    double length = 0;
    while (op->NextCurve()) length += GetLength(*op);
    if (turn == 0) first = length;
    EXPECT_NEAR(length, first, 0.005);
  }
}

// Between two tops of an egg box there may be others at any even share of the way. However many there are, each is a
// place of its own, also beside ridges that touch along a line.
TEST(Contacts, EachTopOfAnEggBoxIsOne) {
  const TestModel m;
  constexpr double kHeights[] = {0, 3, 0, -3}, kRidge = 2;
  struct Case {
    int tops;  // in either direction, without those beside the borders
    bool hasRidges;
    double table;
    int points, curves;
  };
  for (const Case& c : {Case{9, false, 4, 81, 0},
                        {23, false, 4, 529, 0},
                        {23, false, 3.9995, 0, 529},
                        {9, true, 4, 45, 4},
                        {9, true, 3.9995, 0, 45 + 2 * 4}}) {
    const int n = 4 * (c.tops + 2);
    std::vector<double> knots;
    for (int i = 0; i + 3 <= n; ++i) knots.push_back(10 * i);
    VekMathGridOfPoints poles(n, n);
    for (int i = 0; i < n; ++i)
      for (int j = 0; j < n; ++j)
        poles(i, j) =
            VekMathPoint(10 * i, 10 * j, kHeights[i % 4] + (c.hasRidges && i >= n / 2 ? kRidge : kHeights[j % 4]));
    VekSurface* const box = m.factory->CreateNurbsSurface(MakeKnots(3, knots), MakeKnots(3, knots), 0, poles, nullptr);
    VekPlane* const table = m.factory->CreatePlane(
        VekMathPlane(VekMathPoint(0, 0, c.table), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    table->SetLimits(VekSurLimits(-1000, -1000, 2000, 2000, table->GetParamReference()));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, box, table, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), c.points) << c.tops << " at " << c.table;
    EXPECT_EQ(op->GetNumberOfCurves(), c.curves) << c.tops << " at " << c.table;
  }
}

// From the corner of one level plot to that of another, a level line runs along the border, through the land, and along
// the next border.
TEST(Contacts, LevelLinesRunAlongBorders) {
  for (const double away : {0., 1e5})
    for (const double turn : {0., 1., 2.}) {
      SCOPED_TRACE(testing::Message() << away << ", " << turn);
      const VekMathVector x(std::cos(turn), 0.6 * std::sin(turn), 0.8 * std::sin(turn)), y(0, 0.8, -0.6);
      const Place m(VekMathAxis(VekMathPoint(away, -0.5 * away, 0), x, y, x ^ y));
      VekMathGridOfPoints poles(10, 9);
      for (int i = 0; i < 10; ++i)
        for (int j = 0; j < 9; ++j) {
          const bool isLevel = (i >= 6 && j >= 3 && j <= 6) || (i >= 2 && i <= 7 && j >= 5);
          poles(i, j) = m.At(10 * i, 10 * j, isLevel ? 0 : 5 - std::hypot(i - 5, j - 4));
        }
      VekSurface* const land = m.factory->CreateNurbsSurface(
          MakeKnots(3, {0, 10, 20, 30, 40, 50, 60, 70}), MakeKnots(3, {0, 10, 20, 30, 40, 50, 60}), 0, poles, nullptr);
      VekPlane* const level = m.factory->CreatePlane(VekMathPlane(m.At(0, 0, 0), x, y));
      level->SetLimits(VekSurLimits(-200, -200, 200, 200, level->GetParamReference()));
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, land, level, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfSurfaces(), 2);
      EXPECT_EQ(op->GetNumberOfCurves(), 5);  // two on borders
      double length = 0;
      while (op->NextCurve()) length += GetLength(*op);
      EXPECT_NEAR(length, 162.185, 0.05);  // beside a border the land rises so slowly that rounding moves the line
    }
}

// A line of contact leads from a level plot, beside which the land hardly falls, to where it splits into two level
// lines.
TEST(Contacts, LineFromAPlotToAFork) {
  constexpr double kHeights[5][5] = {
      {-6, -6, -6, -10, 6}, {0, 0, 0, -4, 6}, {0, 0, 0, 2, 6}, {0, 0, 0, -10, 6}, {-6, -6, -6, -10, 6}};
  for (const double turn : {0., 1., 2.}) {
    SCOPED_TRACE(turn);
    const VekMathVector x(std::cos(turn), 0.6 * std::sin(turn), 0.8 * std::sin(turn)), y(0, 0.8, -0.6);
    const Place m(VekMathAxis(VekMathPoint(), x, y, x ^ y));
    VekMathGridOfPoints poles(5, 5);
    constexpr double kMeans[] = {0, 10, 30, 50, 60};
    for (int i = 0; i < 5; ++i)
      for (int j = 0; j < 5; ++j) poles(i, j) = m.At(kMeans[i], kMeans[j], kHeights[i][j]);
    const VekKnotVector knots = MakeKnots(2, {0, 20, 40, 60});
    VekSurface* const land = m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
    VekPlane* const level = m.factory->CreatePlane(VekMathPlane(m.At(0, 0, 0), x, y));
    level->SetLimits(VekSurLimits(-100, -100, 100, 100, level->GetParamReference()));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, land, level, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
    EXPECT_EQ(op->GetNumberOfCurves(), 3);
    double shortest = HUGE_VAL;  // the others lead on to borders
    while (op->NextCurve()) shortest = std::min(shortest, GetLength(*op));
    EXPECT_NEAR(shortest, 20, 0.005);
  }
}

// The end circles of these pipes lie within the resolution of each other between both lines in which the pipes cross.
// That hides neither line.
TEST(Contacts, NestedPipesThatCrossByAHair) {
  const TestModel m;
  constexpr double kLength = 500;
  const struct { double outer, inner, hair; } cases[] = {{1000, 990, 1e-4}, {10, 9, 5e-4}};
  for (const auto& [outer, inner, hair] : cases)
    for (const double angle : {0., 0.5, 2., 4.}) {  // the first one is that of both seams
      const auto makePipe = [&](double radius, double away) {
        return m.factory->CreateCylinder(
            VekMathAxis(VekMathPoint(away * std::cos(angle), away * std::sin(angle), 0), VekMathVector(1, 0, 0),
                        VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)),
            radius, 0, kLength, 0, Vek2PI);
      };
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, makePipe(outer, 0), makePipe(inner, outer - inner + hair), VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), 0) << outer << ", " << angle;
      EXPECT_EQ(op->GetNumberOfCurves(), 2) << outer << ", " << angle;
      while (op->NextCurve()) EXPECT_NEAR(GetLength(*op), kLength, 1e-3) << outer << ", " << angle;
    }
}

// A crease of the land lies in the plane. At either end one side of it is level: both sides together show whether the
// land passes the plane there or rests on it.
TEST(Contacts, BothSidesOfACreaseTellWhetherItCrosses) {
  const TestModel m;
  for (const bool crosses : {false, true}) {
    const double heights[3][2] = {{crosses ? -1. : 1., 0}, {0, 0}, {0, 1}};
    VekMathGridOfPoints poles(3, 2);
    for (int i = 0; i < 3; ++i)
      for (const int j : {0, 1}) poles(i, j) = VekMathPoint(10 * i, 10 * j, heights[i][j]);
    VekSurface* const land =
        m.factory->CreateNurbsSurface(MakeKnots(1, {0, 10, 20}), MakeKnots(1, {0, 10}), 0, poles, nullptr);
    VekPlane* const level = m.factory->CreatePlane(VekMathPlane());
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, land, level, VekSkillRunNow));
    int creases = 0;
    while (op->NextCurve()) {
      const VekEdgeCurve* const curve = op->GetEdgeCurve();
      const VekCrvLimits limits = curve->GetLimits();
      const VekMathPoint middle =
          curve->EvalPoint(curve->CreateParam(0.5 * (limits.GetLowParam() + limits.GetHighParam())));
      if (std::fabs(middle[0] - 10) > 1e-3) continue;
      ++creases;
      const VekIntersectionSign sign = op->GetSignatureOn(land);
      EXPECT_EQ(sign == VekIntersectionSignPositive || sign == VekIntersectionSignNegative, crosses);
    }
    EXPECT_EQ(creases, 1);
  }
}

// A plate that is folded rests on a plane with its crease, up to the resolution, however little its sides rise.
TEST(Contacts, ACreaseRestsOnAPlaneWithFaintSlopes) {
  const TestModel m;
  constexpr double kAbove = 0.0003;
  const struct { double width, height; } sides[] = {{0.9, 0.2}, {20, 5}, {269, 0.2}};
  VekSurface* const plane = m.factory->CreatePlane(VekMathPlane());
  for (const auto& left : sides)
    for (const auto& right : sides) {
      SCOPED_TRACE(testing::Message() << left.height << " over " << left.width << ", " << right.height << " over "
                                      << right.width);
      VekMathGridOfPoints poles(3, 2);
      for (const int j : {0, 1}) {
        poles(0, j) = VekMathPoint(-left.width, 50 * j, left.height + kAbove);
        poles(1, j) = VekMathPoint(0, 50 * j, kAbove);
        poles(2, j) = VekMathPoint(right.width, 50 * j, right.height + kAbove);
      }
      VekSurface* const plate = m.factory->CreateNurbsSurface(MakeKnots(1, {0, left.width, left.width + right.width}),
                                                              MakeKnots(1, {0, 50}), 0, poles, nullptr);
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, plate, plane, VekSkillRunNow));
      ASSERT_EQ(op->GetNumberOfCurves(), 1);
      op->NextCurve();
      EXPECT_NEAR(GetLength(*op), 50, 0.01);
    }
}

// A wall that rises from the ground where it touches it: beside the contact a strip of the ground is as good as on the
// wall. A line between patches of the ground may cut that strip off, and it is still no area that both share.
TEST(Contacts, AreLinesAlsoWherePatchesEndBesideThem) {
  const TestModel m;
  VekMathGridOfPoints wall(3, 2);
  for (int i = 0; i < 3; ++i)
    for (const int j : {0, 1})
      wall(i, j) = VekMathPoint(50 * i, 100 * j, i == 2 ? 250 : 0);  // bends with a radius of 20
  VekSurface* const rising =
      m.factory->CreateNurbsSurface(MakeKnots(2, {0, 100}), MakeKnots(1, {0, 100}), 0, wall, nullptr);
  for (const double line : {0.05, 0.15})
    for (const double skew : {0., 0.1, 0.3}) {
      SCOPED_TRACE(testing::Message() << "patches end at " << line << ", skew " << skew);
      VekMathGridOfPoints places(3, 2);
      for (const int j : {0, 1}) {
        const double x[] = {-10, line - skew * j, 90};
        for (int i = 0; i < 3; ++i) places(i, j) = VekMathPoint(x[i], 100 * j, 0);
      }
      VekSurface* const ground =
          m.factory->CreateNurbsSurface(MakeKnots(1, {0, 10, 100}), MakeKnots(1, {0, 100}), 0, places, nullptr);
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, rising, ground, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfSurfaces(), 0);
      ASSERT_EQ(op->GetNumberOfCurves(), 1);
      op->NextCurve();
      EXPECT_NEAR(GetLength(*op), 100, 0.01);
    }
}

// Half a pipe whose border lies a little beside its contact with the ground, and still within the resolution of it.
TEST(Contacts, BesideABorderAreToldOnce) {
  const TestModel m;
  constexpr double kRadius = 20;
  VekSurface* const ground =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  const VekMathAxis axis(VekMathPoint(0, 0, kRadius), VekMathVector(0, 0, -1), VekMathVector(0, 1, 0),
                         VekMathVector(1, 0, 0));
  for (const double beside : {0.06, 0.15}) {
    const double angle = beside / kRadius;
    VekSurface* const pipe = m.factory->CreateCylinder(axis, kRadius, 0, 40, -angle, VekPI - angle);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, pipe, ground, VekSkillRunNow));
    ASSERT_EQ(op->GetNumberOfCurves(), 1) << beside;
    op->NextCurve();
    EXPECT_NEAR(GetLength(*op), 40, 1e-3);
    const VekEdgeCurve* const edge = op->GetEdgeCurve();
    EXPECT_NEAR(edge->EvalPoint(edge->GetStartLimit()).GetY(), 0, 1e-6) << beside;
  }
}

// The border lies inside the pipe by a rounding error, and hardly farther from where the pipe would cross the table.
TEST(Contacts, OfAPipeThatDipsIntoTheBorderOfATableAreWhole) {
  const TestModel m;
  constexpr double kRadius = 5, kLength = 300;
  VekPlane* const table = m.factory->CreatePlane(VekMathPlane());
  table->SetLimits(VekSurLimits(0, 0, 200, kLength, table->GetParamReference()));
  const VekMathAxis axis(VekMathPoint(0, -10, kRadius - 1e-6), VekMathVector(0, 0, -1), VekMathVector(1, 0, 0),
                         VekMathVector(0, 1, 0));
  VekSurface* const pipe = m.factory->CreateCylinder(axis, kRadius, 0, kLength + 20, 0, Vek2PI);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, pipe, table, VekSkillRunNow));
  ASSERT_EQ(op->GetNumberOfCurves(), 1);
  op->NextCurve();
  EXPECT_NEAR(GetLength(*op), kLength, 1e-3);
}

// Water at the level of a free-form floor that rises slowly from it touches it where the floor is level: a march would
// stray from there, or never end.
TEST(Contacts, OfAFloorThatRisesSlowlyEndWhereItIsLevel) {
  struct Case {
    std::vector<const char*> poles;  // of a cubic floor; those with a 1 are raised
    double patch, height, resolution;
    int curves;
    double length;
  };
  const Case cases[] = {{{"0000", "0000", "0000", "0001"}, 2.5, 3, 1e-5, 2, 5},
                        {{"111111", "100001", "100001", "100001", "111111"}, 10, 0.5, 1e-3, 1, 10},
                        {{"0000000", "0001000", "0000000", "0000000", "0000000"}, 30, 10, 1e-5, 4, 360}};
  for (const Case& c : cases) {
    const TestModel m(1e3 * c.resolution);
    const int n[2] = {static_cast<int>(c.poles.size()), static_cast<int>(std::strlen(c.poles[0]))};
    std::vector<double> lines[2];
    for (const int d : {0, 1})
      for (int i = 0; i <= n[d] - 3; ++i) lines[d].push_back(i * c.patch);
    const auto getPlace = [&](int d, int i) {  // the mean of three knots
      double sum = 0;
      for (int k = i - 2; k <= i; ++k) sum += std::clamp(k, 0, n[d] - 3) * c.patch;
      return sum / 3;
    };
    VekMathGridOfPoints poles(n[0], n[1]);
    for (int i = 0; i < n[0]; ++i)
      for (int j = 0; j < n[1]; ++j)
        poles(i, j) = VekMathPoint(getPlace(0, i), getPlace(1, j), c.poles[i][j] == '1' ? c.height : 0);
    VekSurface* const floor =
        m.factory->CreateNurbsSurface(MakeKnots(3, lines[0]), MakeKnots(3, lines[1]), 0, poles, nullptr);
    VekPlane* const water = m.factory->CreatePlane(VekMathPlane());
    water->SetLimits(VekSurLimits(-50, -50, 200, 200, water->GetParamReference()));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, water, floor, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
    double length = 0;
    while (op->NextCurve()) length += GetLength(*op);
    EXPECT_NEAR(length, c.length, 0.01 * c.length);
  }
}

// A floor of degree 4 whose level lines cross: (u - 0.3)^4 (v - 0.6)^4.
TEST(Contacts, OfFlatValleysThatCrossAreWhole) {
  const TestModel m;
  constexpr int kDegree = 4;
  constexpr double kWidth = 50, kLength = 40;
  const auto getPole = [](double zero, int i) { return std::pow(-zero, kDegree - i) * std::pow(1 - zero, i); };
  VekMathGridOfPoints poles(kDegree + 1, kDegree + 1);
  for (int i = 0; i <= kDegree; ++i)
    for (int j = 0; j <= kDegree; ++j)
      poles(i, j) = VekMathPoint(kWidth * i / kDegree, kLength * j / kDegree, 10 * getPole(0.3, i) * getPole(0.6, j));
  VekSurface* const floor = m.factory->CreateNurbsSurface(MakeKnots(kDegree, {0, kWidth}),
                                                          MakeKnots(kDegree, {0, kLength}), 0, poles, nullptr);
  VekPlane* const water = m.factory->CreatePlane(VekMathPlane());
  water->SetLimits(VekSurLimits(-5, -5, 60, 60, water->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, floor, water, VekSkillRunNow));
  double length = 0;
  while (op->NextCurve()) length += GetLength(*op);
  EXPECT_NEAR(length, kWidth + kLength, 0.01);
}

// Two strands of a rope touch along its axis. Splines follow them to some hundred-thousandths, so that the gap ripples
// along the line, and its seams lie anywhere.
TEST(Contacts, OfTwistedWiresAreWhole) {
  const struct {
    double radius, pitch, turns;
    int poles;
    double seams[2];  // angles
  } cases[] = {{3, 25, 1, 40, {0, 0}}, {6, 50, 1.2, 50, {5, 2}}, {3, 80, 1.5, 60, {0, 0}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.radius);
    const TestModel m;
    VekSurface* wires[2];
    for (const int k : {0, 1}) {
      const auto getPlace = [&](double u, double v) {
        const double angle = Vek2PI * c.turns * v + k * VekPI, around = Vek2PI * u + c.seams[k];
        const VekMathVector up(0, 0, 1), out(std::cos(angle), std::sin(angle), 0);
        const VekMathDirection along((up ^ out) * (Vek2PI * c.radius) + up * c.pitch);
        const VekMathDirection side(VekMathVector(1, 0, 0) - along * along[0]);
        return VekMathPoint() + (out + side * std::cos(around) + (along ^ side) * std::sin(around)) * c.radius +
               up * (c.pitch * c.turns * v);
      };
      wires[k] = MakeSplineSurface(m.factory, getPlace, 1, 1, c.poles, c.poles);
    }
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, wires[0], wires[1], VekSkillRunNow));
    double length = 0;
    while (op->NextCurve()) length += GetLength(*op);
    EXPECT_NEAR(length, c.pitch * c.turns, 0.01);
  }
}

// A valley that dips under the water by less than the resolution, but over more than a millimetre: its shore is the
// answer, and no line of contact runs between.
TEST(Contacts, AreNoneWhereAShallowValleyHasAShore) {
  const TestModel m;
  constexpr double kSize = 60, kDepth = 3e-4, kBend = 1.3e-3;
  VekSurface* const valley = MakeSplineSurface(
      m.factory,
      [](double u, double v) {
        const double x = kSize * (u - 0.5), t = 2 * v - 1;
        return VekMathPoint(x, 0.5 * kSize * t, kDepth * (3 * t * t - 1) + 0.5 * kBend * x * x);
      },
      kSize, kSize);
  VekPlane* const water = m.factory->CreatePlane(VekMathPlane());
  water->SetLimits(VekSurLimits(-50, -50, 50, 50, water->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, valley, water, VekSkillRunNow));
  double length = 0;
  while (op->NextCurve()) length += GetLength(*op);
  EXPECT_NEAR(length, 4 * 0.5 * kSize / std::sqrt(3.), 0.5);  // a very narrow ellipse
}

// Ground touches a plane along a line, and lies above it on one side of another line and below on the other.
TEST(Contacts, GoOnBehindALineThatCrossesThem) {
  const TestModel m;
  constexpr double kSize = 40;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane());
  plane->SetLimits(VekSurLimits(-50, -50, 50, 50, plane->GetParamReference()));
  const struct {
    double floor, bank, flatness;
  } cases[] = {{17, 15, 1000}, {20, 15, 1000}, {20, 37.3, 10000}};  // the last one has a short rest on flat ground
  for (const auto& [floor, bank, flatness] : cases)
    for (const int places : {4, 8}) {  // the former gives one patch
      SCOPED_TRACE(testing::Message() << floor << ", " << bank << ", " << places << " places");
      VekSurface* const ground = MakeSplineSurface(
          m.factory,
          [&, floor = floor, bank = bank, flatness = flatness](double u, double v) {
            const double x = kSize * u, y = kSize * v;
            return VekMathPoint(x, y, (x - floor) * (x - floor) * (y - bank) / flatness);
          },
          kSize, kSize, places, places);
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, ground, plane, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      double length = 0;
      while (op->NextCurve()) length += GetLength(*op);
      EXPECT_NEAR(length, 2 * kSize, 0.01);
    }
}

// The line slants, and the poles were written with four decimals: some parts of the contact dip under the plane, and
// open there into all that lies behind the line.
TEST(Contacts, GoOnUpToALineWhereTheyWereTyped) {
  const TestModel m;
  constexpr double kSize = 20, kBank = 5;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane());
  plane->SetLimits(VekSurLimits(-50, -50, 50, 50, plane->GetParamReference()));
  for (const double slant : {0.6, 0.8, 1.2, 1.8, 1.9}) {
    SCOPED_TRACE(slant);
    VekNurbsSurface* const ground = MakeSplineSurface(
        m.factory,
        [slant](double u, double v) {
          const double x = kSize * (u - 0.5), y = 2 * kSize * (v - 0.5);
          return VekMathPoint(x, y, 0.02 * x * x * (x * std::cos(slant) - (y - kBank) * std::sin(slant)));
        },
        kSize, 2 * kSize, 4, 4);
    VekNurbsBiparData data = ground->GetDefinition();
    for (double& number : data.points) number = 1e-4 * std::round(1e4 * number);
    ground->SetDefinition(data);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, ground, plane, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), 4);
    double length = 0;
    while (op->NextCurve()) length += GetLength(*op);
    EXPECT_NEAR(length, 2 * kSize + kSize / std::sin(slant), 0.2);
  }
}

// The ground between the lines keeps within the resolution for millimetres, and still no line is a rest of the other.
TEST(Contacts, AreNotSeenBetweenLinesThatCross) {
  const TestModel m;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane());
  plane->SetLimits(VekSurLimits(-50, -50, 50, 50, plane->GetParamReference()));
  struct Case {
    double width, length;
    std::function<double(double, double)> getHeight;  // 0 along the middle and another line
  };
  for (const Case& c : {Case{4, 24.1326, [](double x, double y) { return 1e-4 * x * (y - 0.01 * x * x); }},
                        Case{20, 36.8, [](double x, double y) { return 3e-4 * x * (x * x - 6 * x + y * y - 0.06); }}}) {
    SCOPED_TRACE(c.length);
    VekNurbsSurface* const ground = MakeSplineSurface(
        m.factory,
        [&c](double u, double v) {
          const double x = 20 * (u - 0.5), y = c.width * (v - 0.5);
          return VekMathPoint(x, y, c.getHeight(x, y));
        },
        20, c.width, 4, 4);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, ground, plane, VekSkillRunNow));
    double length = 0;
    while (op->NextCurve()) length += GetLength(*op);
    EXPECT_NEAR(length, c.length, 0.02 * c.length);
  }
}

// Both ends of a ring lie on the seam, and so may the place from which it is followed. On a long hose the first steps
// lead a quarter of the way round.
TEST(Contacts, OfACorrugatedHoseInATubeAreRings) {
  constexpr double kRadius = 10, kWave = 10;
  for (const int waves : {3, 8}) {
    const TestModel m;
    const auto getPlace = [waves](double u, double v) {
      const double radius = kRadius - 0.5 * (1 - std::cos(Vek2PI * waves * v));
      return VekMathPoint(radius * std::cos(Vek2PI * u), radius * std::sin(Vek2PI * u), kWave * waves * v);
    };
    VekSurface* const hose = MakeSplineSurface(m.factory, getPlace, Vek2PI * kRadius, kWave * waves, 24, 8 * waves + 1);
    VekSurface* const tube = m.factory->CreateCylinder(
        VekMathAxis(VekMathPoint(0, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)),
        kRadius, -5, kWave * waves + 5, 0, Vek2PI);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, hose, tube, VekSkillRunNow));
    double length = 0;
    while (op->NextCurve()) length += GetLength(*op);
    EXPECT_NEAR(length, (waves + 1) * Vek2PI * kRadius, 0.1 * Vek2PI * kRadius);
    EXPECT_EQ(op->GetNumberOfPoints(), 0) << waves;
  }
}
