// Points that lie on a canonical surface.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <random>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/recognition/VekSetOfPointsToCanonic.h"

namespace {

// Random places on a surface, shifted by up to `noise`.
std::vector<VekMathPoint> Scatter(const VekSurface* surface, int count, double noise, unsigned seed) {
  // The fixed seed gives the same sequence on each run, so a failure can be repeated.
  std::mt19937 random(seed);
  std::uniform_real_distribution<double> ratio(0, 1), shift(-noise, noise);
  std::vector<VekMathPoint> points;
  for (int i = 0; i < count; ++i) {
    VekSurParam place;
    place.SetParam(ratio(random), ratio(random), surface->GetLimits());
    const VekMathPoint p = surface->EvalPoint(place);
    // Each coordinate gets its own shift, so a point may move by up to the square root of 3 times
    // `noise`, about 0.00035 for 0.0002. A noise of 0 leaves the points exact.
    points.emplace_back(p[0] + shift(random), p[1] + shift(random), p[2] + shift(random));
  }
  return points;
}

}  // namespace

TEST(SetOfPointsToCanonic, FindsTheirSurface) {
  for (const double s : {1.0, 100.0}) {
    TestModel model(s);
    // Unit vectors at right angles, the third being the cross product of the first two. None is
    // parallel to a coordinate axis, so a result that merely falls back to one of those would not
    // fit.
    const VekMathAxis axis(VekMathPoint(30 * s, -70 * s, 11 * s), VekMathVector(0.6, 0.48, 0.64),
                           VekMathVector(-0.8, 0.36, 0.48), VekMathVector(0, -0.8, 0.6));
    VekPlane* plane =
        model.factory->CreatePlane(VekMathPlane(axis.GetOrigin(), axis.GetFirstDirection(), axis.GetSecondDirection()));
    plane->SetLimits(VekSurLimits(plane->CreateParam(-9 * s, -4 * s), plane->CreateParam(20 * s, 5 * s)));
    // The cone has to stay last: `i < 3` and `surfaces[3]` below rely on its index.
    const VekSurface* surfaces[] = {plane, model.factory->CreateCylinder(axis, 7 * s, -4 * s, 30 * s, 2.5, 5),
                                    model.factory->CreateSphere(axis, 12 * s, 0.3, 2, -0.5, 1),
                                    model.factory->CreateCone(axis, 7 * s, 1, 0, 3, 0, 9 * s)};
    for (int i = 0; i < 4; ++i)
      for (const double noise : {0., 0.0002, 0.01}) {
        const std::vector<VekMathPoint> points = Scatter(surfaces[i], 60, noise * s, 10 * i + 3);
        const std::unique_ptr<VekSetOfPointsToCanonic> op(VekCreateSetOfPointsToCanonic(
            model.factory, model.newest, points.data(), 60, 0.001 * s, 1, VekSkillRunNow));
        // The tolerance is 0.001 * s: noise of 0.0002 * s stays below it even along the diagonal,
        // noise of 0.01 * s is ten times as much.
        const bool isExpected = noise < 0.001 && i < 3;  // cones need a first guess
        EXPECT_EQ(op->IsCanonic(), isExpected ? surfaces[i]->GetType() : 1) << surfaces[i]->IsA() << " " << noise;
        VekSurLimits limits;
        const VekSurface* result = op->GetSurface(limits);
        // From here on a null result is known to be the expected one, so the loop below may let it
        // pass.
        ASSERT_EQ(result != nullptr, isExpected);
        for (const VekMathPoint& point : points) {
          VekSurParam param;
          EXPECT_TRUE(!result || result->InvertPoint(point, param));
        }
      }
    // These points are exact, and the operator is created without running, because the first guess
    // must be set before Run.
    const std::vector<VekMathPoint> onCone = Scatter(surfaces[3], 60, 0, 5);
    const std::unique_ptr<VekSetOfPointsToCanonic> op(
        VekCreateSetOfPointsToCanonic(model.factory, model.newest, onCone.data(), 60, 0.001 * s, 1, VekSkillUnrun));
    const auto& cone = static_cast<const VekCone&>(*surfaces[3]);
    VekMathPoint apex;
    cone.GetApex(apex);
    for (const int sense : {1, -1}) {  // the first guess of the axis may point either way
      // The guess misses the apex by 1.5 * s and the axis by about 7 degrees, so the search has to
      // improve it.
      op->SetInitialCone(apex + VekMathVector(s, s, 0.5 * s),
                         (axis.GetThirdDirection() + VekMathVector(0.1, 0, 0.1)) * sense, 0.7);
      op->Run();
      EXPECT_EQ(op->IsCanonic(), VekConeType);
      VekSurLimits limits;
      const auto* found = static_cast<const VekCone*>(op->GetSurface(limits));
      ASSERT_NE(found, nullptr);
      EXPECT_NEAR(found->GetAngle(), cone.GetAngle(), 1e-6);
    }
  }
}

TEST(SetOfPointsToCanonic, AxesFollowTheirPoints) {
  const TestModel model;
  for (int radius = 10; radius < 20; ++radius) {
    std::vector<VekMathPoint> points;  // ring upon ring
    // Integer division and remainder make five rings of eight points, at heights 0 to 36, each
    // over the same arc from 0 to 2.1 radians.
    for (int i = 0; i < 40; ++i)
      points.emplace_back(radius * std::cos(0.3 * (i % 8)), radius * std::sin(0.3 * (i % 8)), 9 * (i / 8));
    const std::unique_ptr<VekSetOfPointsToCanonic> op(
        VekCreateSetOfPointsToCanonic(model.factory, model.newest, points.data(), 40, 0, 1, VekSkillRunNow));
    VekSurLimits limits;
    VekMathAxis axis;
    static_cast<const VekCylinder*>(op->GetSurface(limits))->GetAxis(axis);
    // The opposite axis would describe the same cylinder. The rings come in order of rising z, and
    // that has to decide the sense.
    EXPECT_GT(axis.GetThirdDirection()[2], 0) << radius;
  }
}

TEST(SetOfPointsToCanonic, TheSameMovedPointsAreTheSameSurface) {
  const TestModel model;
  // The operator is gone when this returns, but the callers still use the surface, so its life
  // must not depend on the operator.
  const auto make = [&](bool isPlane, double radius, const VekMathPoint& at) {
    std::vector<VekMathPoint> points;
    for (int i = 0; i < 48; ++i) {
      // For the sphere, eight steps of 45 degrees go around, and six latitudes run from 0.4 * -3 =
      // -1.2 to 0.4 * 2 = 0.8.
      const double u = VekPI / 4 * (i % 8), v = 0.4 * (i / 8 - 3);
      points.push_back(at + (isPlane
                                 ? VekMathVector(i % 8, 0, i / 8)
                                 : VekMathVector(std::cos(u) * std::cos(v), std::sin(u) * std::cos(v), std::sin(v))) *
                                radius);
    }
    const std::unique_ptr<VekSetOfPointsToCanonic> op(
        VekCreateSetOfPointsToCanonic(model.factory, model.newest, points.data(), 48, 0, 1, VekSkillRunNow));
    VekSurLimits limits;
    return op->GetSurface(limits);
  };
  for (int radius = 10; radius < 20; ++radius)
    for (const int by : {0, 10, 1000}) {
      const VekMathPoint at(by, -2 * by, 3 * by);
      VekMathVector normal;
      const VekSurface* const plane = make(true, radius, at);
      plane->EvalNormal(plane->GetLimits().GetLow(), normal);
      // The grid runs along x first, then along z, and x cross z is -y. Distance from the origin
      // must not flip this sign.
      EXPECT_LT(normal[1], 0) << radius << " " << by;
      VekMathAxis axis;
      static_cast<const VekSphere*>(make(false, radius, at))->GetAxis(axis);
      // A sphere has no axis of its own, so this one must come from the order of the points:
      // around z, and upwards from ring to ring.
      EXPECT_GT(axis.GetThirdDirection()[2], 0.999) << radius << " " << by;
    }
}

// Three points are a plane. Others need so many points that not just any cylinder or sphere passes them.
TEST(SetOfPointsToCanonic, FewPointsAndCorners) {
  TestModel model;
  std::vector<VekMathPoint> box, rings, rod;
  // The bits of i choose the corner: 5 is binary 101 and gives (10, 0, 5). All eight corners lie
  // on one sphere, and still none may be reported.
  for (int i = 0; i < 8; ++i) box.emplace_back(i & 1 ? 10 : 0, i & 2 ? 7 : 0, i & 4 ? 5 : 0);
  // Five points per ring, 72 degrees apart, at heights 0 and 1, as i / 5 is an integer division.
  for (int i = 0; i < 10; ++i) rings.emplace_back(5 * std::cos(0.4 * VekPI * i), 5 * std::sin(0.4 * VekPI * i), i / 5);
  // Eight points per ring at heights 0 and 1000: a cylinder 1000 times as long as its radius.
  for (int i = 0; i < 16; ++i) rod.emplace_back(std::cos(0.25 * VekPI * i), std::sin(0.25 * VekPI * i), i / 8 * 1000);
  // Points on one line fix no plane, and a sphere passes through any four points that are not in
  // one plane, so those rows expect 1.
  const struct {
    std::vector<VekMathPoint> points;
    unsigned form;  // 1: none
    double radius = 0;
  } cases[] = {{{{0, 0, 0}, {9, 0, 0}, {0, 7, 3}}, VekPlaneType},
               {{{0, 0, 0}, {9, 0, 0}, {18, 0, 0}}, 1},
               {{{0, 0, 0}, {9, 0, 0}, {0, 7, 3}, {5, 5, 9}}, 1},
               {{{0, 0, 0}, {9, 0, 0}, {0, 7, 3}, {5, 5, 9}, {8, 1, 4}}, 1},
               {{{0, 0, 0}, {1, 2, 3}, {2, 4, 6}, {5, 10, 15}}, 1},
               {box, 1},
               {rings, VekCylinderType, 5},
               {rod, VekCylinderType, 1}};
  for (const auto& c : cases) {
    const std::unique_ptr<VekSetOfPointsToCanonic> op(VekCreateSetOfPointsToCanonic(
        model.factory, model.newest, c.points.data(), static_cast<int>(c.points.size()), 0, 1, VekSkillRunNow));
    EXPECT_EQ(op->IsCanonic(), c.form) << c.points.size();
    VekSurLimits limits;
    const VekSurface* found = op->GetSurface(limits);
    // Anything but a cylinder counts as radius 0, which is the default of the rows above.
    const double radius =
        found && found->GetType() == VekCylinderType ? static_cast<const VekCylinder*>(found)->GetRadius() : 0;
    EXPECT_NEAR(radius, c.radius, 1e-9);
  }
}

TEST(SetOfPointsToCanonic, Replay) {
  TestModel model;
  const VekSurface* sphere = model.factory->CreateSphere(VekMathAxis(), 12);
  CheckReplay("VekSetOfPointsToCanonic", [&](bool first) {
    // Exact points the first time, points shifted by up to 1 otherwise, so the two inputs differ
    // while the calls stay the same.
    const std::vector<VekMathPoint> points = Scatter(sphere, 30, first ? 0 : 1, 4);
    delete VekCreateSetOfPointsToCanonic(model.factory, model.newest, points.data(), 30, 0, 1, VekSkillRunNow);
  });
}
