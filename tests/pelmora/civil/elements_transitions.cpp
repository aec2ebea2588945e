// Transitions of alignments against textbook laws, integrated in extended precision.

#include <gtest/gtest.h>

#include <random>

#include "CivilReference.h"
#include "TestModel.h"
#include "VekMathInterval.h"
#include "pelmora/factories/CivilFactories.h"

namespace {

using Def = VekCivilCurveDef;

// Compare holds each element to a law that was worked out independently. The tests below differ in
// how they make the element and how they find the start and direction from which its law must run.
struct Transitions : testing::Test, TestModel {
  const VekTolerance& tolerance = VekGetDefaultTolerance();

  // Compares an element with a law that starts at a point in a direction.
  void Compare(const CivilElement& element, const CivilReference& law, const VekMathPoint2D& from, double direction) {
    const double length = static_cast<double>(law.length);
    // Rounding grows with the coordinates. At (5e6, -1.67e6) neighbouring doubles lie about 9e-10
    // apart, so 1e-9 of a length of 1 would be too strict alone; the second term adds some 2.7e-9
    // there.
    const double place = 1e-9 * length + 4e-16 * (std::fabs(from[0]) + std::fabs(from[1]));
    // The greater curvature of the two ends is the scale for the curvature checks. A share of the
    // local curvature would leave no tolerance at the end that joins a line.
    const double strongest = static_cast<double>(std::max(std::fabs(law.start), std::fabs(law.end)));
    const double c = std::cos(direction), s = std::sin(direction);
    for (const double part : {0.0, 0.3, 0.5, 0.83, 1.0}) {
      // The law runs in its own frame, from the origin along the x axis. The checks below turn its
      // places by the direction and shift them to the given start.
      const CivilReference::Place wanted = law.At(part * length);
      const CivilElement::Look found = element.At(element.start + part * length);
      const double x = static_cast<double>(wanted.x), y = static_cast<double>(wanted.y);
      EXPECT_NEAR(found.point[0], from[0] + c * x - s * y, place) << part;
      EXPECT_NEAR(found.point[1], from[1] + s * x + c * y, place) << part;
      const double angle = direction + static_cast<double>(wanted.angle);
      // Comparing cosine and sine instead of angles lets a heading pass a full turn: a clothoid
      // with length over radius 12 turns by 6, and with the direction 0.4 it ends at 6.4.
      EXPECT_NEAR(found.tangent[0], std::cos(angle), 1e-9) << part;
      EXPECT_NEAR(found.tangent[1], std::sin(angle), 1e-9) << part;
      EXPECT_NEAR(found.curvature, static_cast<double>(law.GetCurvature(part * length)), 1e-9 * strongest) << part;
      // The central difference looks at the law on both sides, so it is not taken at the ends.
      // Testing with == is sound here, as part holds the very literals of the list.
      if (part == 0.3 || part == 0.83) {
        // Both the step and the quotient stay in long double. The error of a central difference
        // falls with the square of the step, some 1e-8 of the scale here, well inside the 1e-6
        // that is allowed.
        const long double h = 1e-4L * law.length, s0 = part * law.length;
        const double change = static_cast<double>((law.GetCurvature(s0 + h) - law.GetCurvature(s0 - h)) / (2 * h));
        EXPECT_NEAR(found.change, change, 1e-6 * strongest / length) << part;
      }
    }
  }
};

TEST_F(Transitions, LeaveALineAfterTheirLaw) {
  for (const VekCivilCurveType type : CivilReference::kSpirals)
    for (VekSoftwareConfiguration* const configuration : {newest, static_cast<VekSoftwareConfiguration*>(nullptr)})
      for (const double length : {1.0, 150.0, 1e5})
        for (const double turn : {1e-4, 0.7, 12.0})  // length over radius
          for (const double side : {1.0, -1.0})
            for (const double far : {0.0, 5e6}) {
              SCOPED_TRACE(testing::Message() << type << " " << length << " " << turn << " " << side << " " << far);
              const VekMathPoint2D start(far, -far / 3);
              VekCivilCurveEvaluator* made = nullptr;
              // The direction is 3 long and the normal 5, so a result that took in their lengths
              // would fail. The normal points to the side of the bend and thus gives the curvature
              // its sign; the radius stays positive, for example 150 / 12 = 12.5.
              ASSERT_EQ(VekCreateCivilCurveEvaluator(tolerance, configuration, start,
                                                     VekMathVector2D(3 * std::cos(0.4), 3 * std::sin(0.4)),
                                                     VekMathVector2D(-std::sin(0.4), std::cos(0.4)) * (5 * side),
                                                     length, length / turn, type, made),
                        S_OK);
              Compare(CivilElement(made), {type, length, 0, side * turn / length}, start, 0.4);
            }
}

// Both circles are put where a known transition leads.
TEST_F(Transitions, JoinTwoCirclesInPlace) {
  // Counts the pairs of circles that were really joined, so that the skips cannot empty the test
  // unseen. Five pairs of radii and length remain, which gives a type 5 * 2 * 2 * 2 = 40 cases,
  // and the cosinusoidal one 20.
  int tried = 0;
  for (const VekCivilCurveType type : CivilReference::kSpirals)
    for (VekSoftwareConfiguration* const configuration : {newest, static_cast<VekSoftwareConfiguration*>(nullptr)})
      for (const auto& [radius1, radius2] : {std::pair(300.0, 120.0), {120.0, 300.0}, {5000.0, 4000.0}})
        for (const double length : {5.0, 80.0})
          for (const int reverse : {0, 1})
            for (const double side : {1.0, -1.0}) {
              if (reverse && type == VekCivilCurve_Cosinusoidal) continue;
              if (radius1 == 5000 && length < 50) continue;  // such circles touch
              SCOPED_TRACE(testing::Message() << type << " " << radius1 << " " << radius2 << " " << length << " "
                                              << reverse << " " << side << " " << (configuration != nullptr));
              // Curvatures are signed and a reversed transition changes sides on its way: from 300
              // to 120 with side 1 it runs from 1/300 to -1/120, through zero.
              const CivilReference law{type, length, side / radius1, (reverse ? -side : side) / radius2};
              const VekMathPoint2D start(1000, 2000);
              const double direction = 2.1;
              // Goes from a place on the law along its left normal by the signed radius, so that
              // the centre of a right bend falls on the right. It is asked at the two ends, where
              // the curvature is not zero; within a reversed law it would divide by zero at the
              // change of sides.
              const auto getCentre = [&](long double s) {
                const CivilReference::Place place = law.At(s);
                const long double radius = 1 / law.GetCurvature(s), x = place.x - radius * std::sin(place.angle),
                                  y = place.y + radius * std::cos(place.angle);
                const double c = std::cos(direction), d = std::sin(direction);
                return start + VekMathVector2D(static_cast<double>(c * x - d * y), static_cast<double>(d * x + c * y));
              };
              const auto clock = side > 0 ? ANTI_CLOCKWISE : CLOCKWISE;
              VekCivilCurveEvaluator* made = nullptr;
              VekMathPoint2D origin;
              VekMathInterval domain;
              double a = 0;
              ASSERT_EQ(VekCreateCivilCurveEvaluator(tolerance, configuration, getCentre(0), radius1, clock,
                                                     getCentre(length), radius2, type, origin, domain, a, made),
                        S_OK);
              const CivilElement element(made);
              ASSERT_TRUE(element.imp);
              ++tried;
              // The domain is read here because the creation with a given length, further down, is
              // handed the same origin, domain and a again.
              EXPECT_NEAR(domain.Length(), length, 1e-5);  // circles that nearly touch tell it badly
              // The ends lie on the circles, with their tangents and curvatures.
              const CivilElement::Look first = element.Start(), last = element.End();
              EXPECT_NEAR(first.point.DistanceTo(getCentre(0)), radius1, 1e-9 * radius1);
              EXPECT_NEAR(last.point.DistanceTo(getCentre(length)), radius2, 1e-9 * radius2);
              // The product is the radius times the sine of the error in direction. Even at a
              // radius of 5000, 1e-6 therefore means about 2e-10 in angle.
              EXPECT_NEAR(first.tangent * (first.point - getCentre(0)), 0, 1e-6);
              EXPECT_NEAR(last.tangent * (last.point - getCentre(length)), 0, 1e-6);
              EXPECT_NEAR(first.curvature * radius1, side, 1e-9);
              EXPECT_NEAR(last.curvature * radius2, reverse ? -side : side, 1e-9);
              // The start may slide along its circle when the length is found badly, so it is held
              // more loosely than its distance from the centre above.
              EXPECT_LE(first.point.DistanceTo(start), 1e-4);

              // The same over the given length.
              VekCivilCurveEvaluator* fixed = nullptr;
              // With the length and the start given, nothing is left to be found from the circles.
              // The whole element can be compared with the law, not just its ends.
              const long status = VekCreateCivilCurveEvaluator(
                  tolerance, configuration, getCentre(0), radius1, clock, start, radius2,
                  VekCivilCurve_CircleCircleTransition{reverse}, length, type, origin, domain, a, fixed);
              const CivilElement second(fixed);
              if (!configuration && type == VekCivilCurve_Clothoide && !reverse && radius1 < radius2) {
                EXPECT_EQ(status, 1);  // older configurations know none that opens
                continue;
              }
              ASSERT_EQ(status, S_OK);
              Compare(second, law, start, direction);
            }
  EXPECT_GE(tried, 150);
}

// A hundred elements, each made from the end of the one before.
TEST_F(Transitions, FollowEachOtherWithoutAGap) {
  // The fixed seed makes the engine repeat itself. The values that the distribution draws from it
  // may still differ between standard libraries.
  std::mt19937 random(7);
  std::uniform_real_distribution<double> part(0, 1);
  double a = 0;
  VekMathPoint2D origin(5e5, 4e6);
  VekCivilCurveEvaluator* made = nullptr;
  ASSERT_EQ(VekCreateCivilCurveEvaluator(tolerance, newest, origin, VekMathVector2D(1, 0), VekMathVector2D(0, 1), 60,
                                         400, VekCivilCurve_Clothoide, made),
            S_OK);
  CivilElement before(made);
  for (int i = 0; i < 100; ++i) {
    const VekCivilCurveType type = CivilReference::kSpirals[i % 5];
    const double length = 20 + 100 * part(random), radius = 150 + 2000 * part(random);
    const int reverse = i % 3 == 0;
    // The new element takes its start, direction and curvature from the evaluator of the one
    // before. That one must therefore live until the comparisons are done, and is replaced last.
    ASSERT_EQ(VekCreateCivilCurveEvaluator(
                  tolerance, newest, before.imp.get(), type, VekCivilCurveParam(Def::LENGTH, length),
                  VekCivilCurveParam(Def::RADIUS, radius), VekCivilCurve_CircleCircleTransition{reverse}, made),
              S_OK);
    CivilElement next(made);
    ASSERT_TRUE(next.imp);
    const CivilElement::Look end = before.End(), start = next.Start();
    // Near 4e6 neighbouring doubles lie about 5e-10 apart, so 1e-8 allows some twenty of these
    // steps at a joint.
    EXPECT_LE(end.point.DistanceTo(start.point), 1e-8) << i;
    EXPECT_LE((end.tangent - start.tangent).Norm(), 1e-9) << i;
    EXPECT_NEAR(end.curvature, start.curvature, 1e-9 * std::fabs(end.curvature)) << i;
    // The sign of the end follows from that of the start: it is kept without reverse and changed
    // with it. A right bend (false) that is reversed (!reverse is false) gives equal sides, hence
    // +1, a left bend.
    EXPECT_NEAR(next.End().curvature * radius, (start.curvature > 0) == !reverse ? 1 : -1, 1e-9) << i;
    before = std::move(next);
  }
  static_cast<void>(a);
}

}  // namespace
