// Elements of alignments from what is known of them.

#include <gtest/gtest.h>

#include <cmath>

#include "CivilReference.h"
#include "TestModel.h"
#include "VekMathInterval.h"
#include "VekTransitionShape.h"
#include "pelmora/factories/CivilFactories.h"

namespace {

using Def = VekCivilCurveDef;

// The side is square to along and to its right, so elements made from these bend clockwise and
// have a negative curvature.
struct Solving : testing::Test, TestModel {
  const VekTolerance& tolerance = VekGetDefaultTolerance();
  const VekMathPoint2D start{100, 200};
  const VekMathVector2D along{0.6, 0.8}, side{0.8, -0.6};

  // Keeps the status next to the element, which owns the evaluator and has no imp when creation
  // failed.
  struct Made {
    long status;
    CivilElement element;
  };
  // Values by their types; 0 is not given.
  Made Make(VekCivilCurveType type, const double (&values)[5],
            const VekTolerance& tolerance = VekGetDefaultTolerance()) const {
    // The arrays are indexed by Def::ParamType, in the order A2, radius, length, angle, shifting.
    // A 0 becomes a null pointer, so a value that is really 0 cannot be given this way.
    const auto give = [&](int i) { return values[i] != 0 ? &values[i] : nullptr; };
    VekCivilCurveEvaluator* made = nullptr;
    const long status =
        VekCreateCivilCurveEvaluator(tolerance, newest, start, along, side, type, made, give(Def::A2),
                                     give(Def::LENGTH), give(Def::RADIUS), give(Def::ANGLE), give(Def::SHIFTING));
    return {status, CivilElement(made)};
  }
};

constexpr VekCivilCurveType kKinds[] = {VekCivilCurve_Parabola_3,
                                        VekCivilCurve_Clothoide,
                                        VekCivilCurve_Bloss,
                                        VekCivilCurve_Cosinusoidal,
                                        VekCivilCurve_Sinusoidal,
                                        VekCivilCurve_Helmert,
                                        VekCivilCurve_SineHalfWavelengthDiminishingTangent};

TEST_F(Solving, AnyTwoOfFiveValuesAreEnough) {
  for (const VekCivilCurveType type : kKinds)
    for (const auto& [length, radius] : {std::pair(80.0, 300.0), {1.0, 900.0}, {60.0, 50.0}}) {
      // The first element comes from radius and length alone, and its five values are then the
      // source for all ten pairs. Each pair must lead back to the same values and the same end
      // point.
      const double given[5] = {0, radius, length, 0, 0};
      const Made first = Make(type, given);
      ASSERT_EQ(first.status, S_OK) << type;
      double all[5];
      for (int i = 0; i < 5; ++i) all[i] = first.element.Get(static_cast<Def::ParamType>(i));
      // A2 is the product of length and radius for each kind, not for the clothoid only: 80 and
      // 300 give 24000.
      EXPECT_NEAR(all[Def::A2], length * radius, 1e-9 * length * radius);
      for (int i = 0; i < 5; ++i)
        for (int j = i + 1; j < 5; ++j) {
          SCOPED_TRACE(testing::Message() << type << " " << length << " from " << i << " and " << j);
          double two[5] = {};
          two[i] = all[i], two[j] = all[j];
          const Made again = Make(type, two);
          ASSERT_EQ(again.status, S_OK);
          for (int k = 0; k < 5; ++k)
            EXPECT_NEAR(again.element.Get(static_cast<Def::ParamType>(k)), all[k], 1e-8 * all[k]) << k;
          EXPECT_LE(again.element.End().point.DistanceTo(first.element.End().point), 1e-7);
        }
    }
}

// In a model this large 8e7 is a plain length, but A2 is an area and far greater: 2.4e16 / 8e7 =
// 3e8.
TEST_F(Solving, ProductsOfLengthsAreLargeInLargeUnits) {
  const VekTolerance large(1e4);
  const Made made = Make(VekCivilCurve_Clothoide, {2.4e16, 0, 8e7, 0, 0}, large);
  ASSERT_EQ(made.status, S_OK);
  EXPECT_NEAR(made.element.Get(Def::RADIUS), 3e8, 1);
}

// The shifting is what it is said to be: measured on the curve.
TEST_F(Solving, ShiftingIsTheGapToTheEndCircle) {
  for (const VekCivilCurveType type : CivilReference::kSpirals) {
    const Made made = Make(type, {0, 300, 80, 0, 0});
    const CivilElement::Look end = made.element.End();
    // The left normal divided by the signed curvature leads to the centre on either side: a
    // negative curvature turns it to the right.
    const VekMathPoint2D centre = end.point + VekMathVector2D(-end.tangent[1], end.tangent[0]) / end.curvature;
    // The scalar product is the distance of the centre from the starting line. What is left after
    // taking off the radius is the gap between line and circle, about 80^2 / (24 * 300) = 0.89 for
    // the clothoid.
    EXPECT_NEAR((centre - start) * side - 300, made.element.Get(Def::SHIFTING), 1e-9);
    EXPECT_NEAR(std::fabs(along.GetAngleTo(end.tangent)), made.element.Get(Def::ANGLE), 1e-9);
  }
}

TEST_F(Solving, FromALineToACircleInPlace) {
  for (const VekCivilCurveType type : kKinds)
    for (const double left : {1.0, -1.0}) {
      SCOPED_TRACE(testing::Message() << type << " " << left);
      // The left normal of along, turned over for a circle on the right. The centre then lies
      // radius + 1.5 from the line, so each kind has to find the length whose shifting is 1.5.
      const VekMathVector2D across = VekMathVector2D(-0.8, 0.6) * left;
      const double radius = 250;
      const VekMathPoint2D centre = start + along * 900 + across * (radius + 1.5);
      VekCivilCurveEvaluator* made = nullptr;
      VekMathPoint2D from;
      double length = 0, a = 0;
      ASSERT_EQ(
          VekCreateCivilCurveEvaluator(tolerance, newest, start, along, centre, radius, type, from, length, a, made),
          S_OK);
      const CivilElement element(made);
      const CivilElement::Look first = element.Start(), last = element.End();
      EXPECT_LE(first.point.DistanceTo(from), 1e-9);
      EXPECT_NEAR((first.point - start) ^ along, 0, 1e-9);
      EXPECT_NEAR(first.tangent ^ along, 0, 1e-12);
      EXPECT_NEAR(last.point.DistanceTo(centre), radius, 1e-8);
      // Divided by the norm so that the check does not depend on the tangent having unit length.
      EXPECT_NEAR(last.tangent * (last.point - centre) / last.tangent.Norm(), 0, 1e-6);
      // Unlike the value at Def::A2, a is the root of the product of length and radius.
      EXPECT_NEAR(a * a, length * radius, 1e-6);
    }
}

TEST_F(Solving, ByItsEndAndThroughAPoint) {
  for (const VekCivilCurveType type : kKinds) {
    SCOPED_TRACE(type);
    const CivilElement forward = Make(type, {0, 300, 80, 0, 0}).element;
    const CivilElement::Look end = forward.End();
    // The normal at the end that points to the centre: the left one for a positive curvature, the
    // right one otherwise. Given the end, this side and the same length and radius, the element
    // must lead back to start.
    const VekMathVector2D in = VekMathVector2D(-end.tangent[1], end.tangent[0]) * (end.curvature > 0 ? 1 : -1);
    VekCivilCurveEvaluator* made = nullptr;
    ASSERT_EQ(VekCreateCivilCurveEvaluatorFromEnd(tolerance, newest, end.point, end.tangent, in, 80, 300, type, made),
              S_OK);
    const CivilElement backward(made);
    EXPECT_LE(backward.Start().point.DistanceTo(start), 1e-8);
    EXPECT_LE(backward.End().point.DistanceTo(end.point), 1e-8);

    VekMathPoint2D origin;
    double length = 0, a = 0;
    // Before this call made still holds the address that backward owns. The call has to set it to
    // null even when it refuses, or two elements would delete the same evaluator.
    const long status =
        VekCreateCivilCurveEvaluator(tolerance, newest, start, along, end.point, type, origin, length, a, made);
    const CivilElement through(made);
    // Only these two kinds can be solved through a point; the others answer E_NOTIMPL and leave no
    // element.
    if (type != VekCivilCurve_Clothoide && type != VekCivilCurve_Parabola_3) {
      EXPECT_EQ(status, E_NOTIMPL);
      EXPECT_FALSE(through.imp);
      continue;
    }
    ASSERT_EQ(status, S_OK);
    EXPECT_NEAR(length, 80, 1e-7);
    EXPECT_LE(through.End().point.DistanceTo(end.point), 1e-8);
  }
}

// From a circle, to the same side and to the other, by two values of a known transition.
TEST_F(Solving, FromACircleByTwoValues) {
  const double radius = 300;
  for (const VekCivilCurveType type : CivilReference::kSpirals)
    for (const int reverse : {0, 1})
      for (const double end : {120.0, 700.0}) {
        // The sign of other carries the direction of bending: with reverse the curvature passes
        // through 0 and ends on the other side of the line, so the end radius becomes negative in
        // the reference.
        const double length = 50, other = reverse ? -end : end;
        const CivilReference law{type, length, 1 / radius, 1 / other};
        const CivilReference::Place place = law.At(length);
        // Height of the centre of the end circle above the starting tangent, which is the x axis:
        // the height of the end point plus the signed radius along the left normal, whose y is
        // cos(angle).
        const double far = static_cast<double>(place.y) + other * std::cos(static_cast<double>(place.angle));
        // In the order of Def::ParamType. For an end radius of 120 and length 50, A2 is 6000. The
        // shifting is the distance of the end circle from the starting tangent, so far changes its
        // sign with reverse.
        const double values[5] = {end * length, end, length, static_cast<double>(place.angle),
                                  (reverse ? -far : far) - end};
        for (const auto& [i, j] : {std::pair(Def::A2, Def::RADIUS),
                                   {Def::A2, Def::LENGTH},
                                   {Def::A2, Def::ANGLE},
                                   {Def::RADIUS, Def::LENGTH},
                                   {Def::RADIUS, Def::ANGLE},
                                   {Def::LENGTH, Def::ANGLE},
                                   {Def::A2, Def::SHIFTING},
                                   {Def::LENGTH, Def::SHIFTING}}) {
          SCOPED_TRACE(testing::Message() << type << " " << reverse << " " << end << " from " << i << " and " << j);
          VekCivilCurveEvaluator* made = nullptr;
          // The centre (0, 300) and the anticlockwise direction make the element set out from the
          // origin along x, bending left. That is the frame of the reference, so points can be
          // compared directly.
          ASSERT_EQ(VekCreateCivilCurveEvaluator(tolerance, newest, VekMathPoint2D(0, radius), radius, ANTI_CLOCKWISE,
                                                 VekMathPoint2D(), type, VekCivilCurveParam(i, values[i]),
                                                 VekCivilCurveParam(j, values[j]),
                                                 VekCivilCurve_CircleCircleTransition{reverse}, made),
                    S_OK);
          const CivilElement element(made);
          ASSERT_TRUE(element.imp);
          // Some pairs belong to two transitions: the values given must hold.
          const double found = element.Get(Def::LENGTH), foundEnd = element.Get(Def::RADIUS) * (reverse ? -1 : 1);
          const CivilReference again{type, found, 1 / radius, 1 / foundEnd};
          const CivilReference::Place last = again.At(found);
          EXPECT_LE(element.End().point.DistanceTo({static_cast<double>(last.x), static_cast<double>(last.y)}), 1e-8);
          const double away = static_cast<double>(last.y) + foundEnd * std::cos(static_cast<double>(last.angle));
          const double all[5] = {std::fabs(foundEnd) * found, std::fabs(foundEnd), found,
                                 static_cast<double>(last.angle), (reverse ? -away : away) - std::fabs(foundEnd)};
          EXPECT_NEAR(all[i], values[i], 1e-8 * std::fabs(values[i]));
          // The second value can be a small angle or shifting, for which a purely relative
          // tolerance would be too strict.
          EXPECT_NEAR(all[j], values[j], 1e-8 * std::max(1.0, std::fabs(values[j])));
        }
      }
}

// The checks of a replay measure a curve against its data: they must hold for what is right, and for nothing else.
TEST_F(Solving, ElementsAreCheckedAgainstTheirData) {
  using Imp = VekCivilCurveEvaluatorImp;
  for (VekSoftwareConfiguration* const configuration : {newest, static_cast<VekSoftwareConfiguration*>(nullptr)})
    for (const VekCivilCurveType type : kKinds) {
      SCOPED_TRACE(testing::Message() << type << " " << (configuration != nullptr));
      VekCivilCurveEvaluator* made = nullptr;
      VekMathPoint2D origin;
      VekMathInterval domain;
      double length = 0, a = 0;
      // The centre lies 251.5 from the line and the radius is 250, so there is a gap of 1.5 to
      // bridge.
      ASSERT_EQ(VekCreateCivilCurveEvaluator(tolerance, configuration, start, along, start + along * 400 + side * 251.5,
                                             250, type, origin, length, a, made),
                S_OK);
      const CivilElement leaving(made);
      EXPECT_TRUE(Imp::ValidateEvaluator(tolerance, leaving.imp.get()));
      // The last argument picks the end that is measured: true for the start, which lies on the
      // line, and false for the end, which lies on the circle.
      EXPECT_TRUE(Imp::ValidateEvaluator_Line(tolerance, leaving.imp.get(), true));
      EXPECT_TRUE(Imp::ValidateEvaluator_Circle(tolerance, leaving.imp.get(), false));
      // Cut to nine tenths, the curve stops before it reaches the circle, while its data still
      // describe the whole. Both the general check and the one at the circle must notice this.
      leaving.imp->GetEvaluatorImp()->SetDomain(leaving.start, 0.9 * leaving.end, false);
      EXPECT_FALSE(Imp::ValidateEvaluator(tolerance, leaving.imp.get()));
      EXPECT_FALSE(Imp::ValidateEvaluator_Circle(tolerance, leaving.imp.get(), false));
      // These two kinds are not tried between two circles.
      if (type == VekCivilCurve_Parabola_3 || type == VekCivilCurve_SineHalfWavelengthDiminishingTangent) continue;
      for (const double radius2 : {120.0, 500.0}) {
        // The centres are 2 closer than the difference of the radii, so one circle lies inside the
        // other with a gap of 2. For 120 they are 178 apart and the second is inside; for 500 they
        // are 198 apart and the first is inside.
        ASSERT_EQ(VekCreateCivilCurveEvaluator(tolerance, configuration, start, 300, CLOCKWISE,
                                               start + side * (std::fabs(300 - radius2) - 2), radius2, type, origin,
                                               domain, a, made),
                  S_OK);
        const CivilElement between(made);
        EXPECT_TRUE(Imp::ValidateEvaluator(tolerance, between.imp.get()));
        for (const bool atStart : {true, false})
          EXPECT_TRUE(Imp::ValidateEvaluator_Circle(tolerance, between.imp.get(), atStart));
      }
    }
}

TEST_F(Solving, RefusesWhatDescribesNoElement) {
  // The values are in the order of Def::ParamType with 0 for not given. More than two are accepted
  // when they fit together: 60 / (2 * 300) is the angle 0.1, whereas a length of 80 would need
  // 0.133 and not 0.5. The status tells 1 from E_FAIL, so both are part of what is tested.
  const struct {
    const char* what;
    VekCivilCurveType type;
    double values[5];
    long status;
  } cases[] = {{"one value", VekCivilCurve_Clothoide, {0, 300, 0, 0, 0}, 1},
               {"negative length", VekCivilCurve_Bloss, {0, 300, -5, 0, 0}, 1},
               {"negative radius", VekCivilCurve_Bloss, {0, -300, 5, 0, 0}, 1},
               {"values that disagree", VekCivilCurve_Bloss, {0, 300, 80, 0.5, 0}, 1},
               {"values that agree", VekCivilCurve_Bloss, {0, 300, 60, 0.1, 0}, S_OK},
               {"too much shifting", VekCivilCurve_Clothoide, {0, 0, 10, 0, 2}, 1},
               {"too much shifting for a sine", VekCivilCurve_Sinusoidal, {0, 0, 10, 0, 5}, E_FAIL},
               {"a small circle far from the line", VekCivilCurve_Bloss, {0, 0.1, 0, 0, 3000}, 1},
               {"an unknown kind", VekCivilCurve_Lemniscate, {0, 300, 80, 0, 0}, E_FAIL}};
  for (const auto& [what, type, values, status] : cases) {
    const Made made = Make(type, values);
    EXPECT_EQ(made.status, status) << what;
    // For these cases an element exists exactly when the status is S_OK; the touching ones below
    // are different.
    EXPECT_EQ(made.element.imp != nullptr, status == S_OK) << what;
  }

  VekCivilCurveEvaluator* made = nullptr;
  VekMathPoint2D origin;
  VekMathInterval domain;
  double length = 0, a = 0;
  // A line that cuts the circle, and one that touches it: the element is a point.
  EXPECT_EQ(VekCreateCivilCurveEvaluator(tolerance, newest, start, along, start, 50, VekCivilCurve_Bloss, origin,
                                         length, a, made),
            1);
  // The centre is exactly one radius from the line, so no length is left. The status is S_OK but
  // made is null and origin holds the point, which means that callers must look at the pointer as
  // well as the status.
  EXPECT_EQ(VekCreateCivilCurveEvaluator(tolerance, newest, start, along, start + side * 50, 50, VekCivilCurve_Bloss,
                                         origin, length, a, made),
            S_OK);
  EXPECT_FALSE(made);
  EXPECT_LE(origin.DistanceTo(start), 1e-9);
  // Circles that cross, and circles that touch from outside.
  EXPECT_EQ(VekCreateCivilCurveEvaluator(tolerance, newest, start, 50, CLOCKWISE, start + side * 60, 30,
                                         VekCivilCurve_Clothoide, origin, domain, a, made),
            1);
  EXPECT_EQ(VekCreateCivilCurveEvaluator(tolerance, newest, start, 50, CLOCKWISE, start + side * 80, 30,
                                         VekCivilCurve_Clothoide, origin, domain, a, made),
            S_OK);
  EXPECT_FALSE(made);
  EXPECT_EQ(VekCreateCivilCurveEvaluator(tolerance, newest, VekMathPoint2D(NAN, 0), along, side, 80, 300,
                                         VekCivilCurve_Bloss, made),
            E_FAIL);
  EXPECT_FALSE(made);
  EXPECT_TRUE(std::isnan(VekTransitionShape(newest, VekCivilCurve_Catenary).At(0.3).shifting));  // as records may ask
  // A straight end has no circle to go on from.
  EXPECT_EQ(VekCreateCivilCurveEvaluator(tolerance, newest, nullptr, VekCivilCurve_Bloss,
                                         VekCivilCurveParam(Def::LENGTH, 50), made),
            E_FAIL);
}

}  // namespace
