// Circles that touch three things of a parameter plane.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "TestModel.h"
#include "VekLockCurve.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmOperator.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekTangentCircles.h"

// Around a circle that is known, things are laid that it touches: it must be among the circles found, and every circle
// found must touch all of them, on the sides told.
TEST(TangentCircles, KnownOnesAreFoundAndAllTouch) {
  TestModel m;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane());
  // The fixed seed makes a failing run repeatable with the same standard library; the
  // distributions may give other numbers with another one.
  std::mt19937 random(7);
  const auto number = [&](double low, double high) {
    return std::uniform_real_distribution<double>(low, high)(random);
  };
  const VekOzmOperator* const owner = nullptr;
  int gaveUp = 0;
  for (int run = 0; run < 300; ++run) {
    SCOPED_TRACE(run);
    const VekMathPoint2D centre(number(-50, 50), number(-50, 50));
    const double radius = number(5, 50), first = number(0, Vek2PI);
    std::vector<VekCircleContact> contacts(3);
    for (int i = 0; i < 3; ++i) {
      // The three directions are 2.09 apart and each strays by at most 0.8, so two touching places
      // stay at least 0.49 radians apart and cannot coincide.
      const double angle = first + i * Vek2PI / 3 + number(-0.8, 0.8);
      // The vector along is out turned by a quarter, so it is the direction of the known circle's
      // tangent at the touching place.
      const VekMathVector2D out(std::cos(angle), std::sin(angle)), along(-out[1], out[0]);
      const VekMathPoint2D touch = centre + out * radius;
      const auto param = [&](const VekMathPoint2D& p) { return plane->CreateParam(p[0], p[1]); };
      VekCircleContact& contact = contacts[i];
      // Only the last contact can draw 4, the given radius, so at least two contacts are points or
      // curves.
      switch (std::uniform_int_distribution<int>(0, i == 2 ? 4 : 3)(random)) {
        case 0:
          // This continues the loop over the contacts, not just the switch, so the limits and the
          // lock below are left to contacts with a curve.
          contact.point = touch;
          continue;
        case 1:
          contact.curve = m.factory->CreatePLine(param(touch - along * number(10, 60)),
                                                 param(touch + along * number(10, 60)), plane);
          break;
        case 2: {
          const double other = number(5, 40);
          // The centre lies the other radius further out than the touching place, so the two
          // circles touch from outside.
          contact.curve = m.factory->CreatePCircle(other, param(touch + out * other), 0, Vek2PI, plane);
          break;
        }
        case 3: {  // bends away from the circle
          VekMathSetOfPointsND points(2);
          const double bend = number(0.002, 0.02), reach = number(15, 40);
          for (int k = -3; k <= 3; ++k) {
            const double x = k * reach / 3;
            // A parabola in the frame of the touching place: k = 0 gives that place itself, and
            // the points to both sides move outwards, by 32 at a bend of 0.02 and a distance of
            // 40.
            const VekMathPoint2D p = touch + along * x + out * (bend * x * x);
            const double uv[2] = {p[0], p[1]};
            points.AddPoint(uv);
          }
          contact.curve = m.factory->CreatePSpline(points, 0, 1, plane);
          break;
        }
        default:
          contact.radius = radius;
          continue;
      }
      ASSERT_NE(contact.curve, nullptr);
      contact.limits = contact.curve->GetLimits();
      VekLockCurve(contact.curve, owner);
    }
    const VekTangentCircles found = VekFindTangentCircles(m.factory, m.newest, contacts);
    gaveUp += found.gaveUp;
    bool isKnownFound = false;
    for (const VekTangentCircle& circle : found.circles) {
      // Other circles may satisfy the same contacts, so one match among those found is enough.
      isKnownFound =
          isKnownFound || (circle.centre.DistanceTo(centre) < 1e-2 && std::fabs(circle.radius - radius) < 1e-2);
      for (int i = 0; i < 3; ++i) {
        // A given radius has no place of contact; the circle only has to have that size.
        if (contacts[i].radius > 0) {
          EXPECT_NEAR(circle.radius, radius, 1e-9);
          continue;
        }
        const VekMathVector2D spoke = circle.contacts[i].point - circle.centre;
        EXPECT_NEAR(spoke.Norm(), circle.radius, 1e-6 * std::max(1., circle.radius));
        // For a point, the distance from the centre is the whole condition; parameter, tangent and
        // side exist only for curves.
        if (!contacts[i].curve) continue;
        VekSurParam at;
        VekMathVector2D tangent;
        contacts[i].curve->EvalUV(circle.contacts[i].param, VekCrvEvalCommand::EvalUpToFirstDerivative, &at, &tangent);
        // The parameter and the point of a contact are returned separately, so they are checked to
        // mean the same place.
        EXPECT_NEAR(
            std::hypot(at.GetParamU() - circle.contacts[i].point[0], at.GetParamV() - circle.contacts[i].point[1]), 0,
            1e-6);
        // This is the cosine of the angle between tangent and spoke; dividing by both lengths
        // makes the tolerance independent of the radius and of the curve's parametrization.
        EXPECT_NEAR((tangent * spoke) / (tangent.Norm() * spoke.Norm()), 0, 1e-5);
        // The side is 1 where the cross product of spoke and tangent is positive, which puts the
        // centre to the left of the curve's direction, and -1 otherwise.
        EXPECT_EQ((spoke ^ tangent) > 0 ? 1 : -1, circle.contacts[i].side);
      }
    }
    // A search that reports giving up may miss the known circle; the limit after the loop keeps
    // this to 3 runs in 300.
    EXPECT_TRUE(isKnownFound || found.gaveUp) << found.circles.size();
    for (const VekCircleContact& contact : contacts) VekUnlockCurve(contact.curve, owner);
  }
  EXPECT_LE(gaveUp, 3);
}
