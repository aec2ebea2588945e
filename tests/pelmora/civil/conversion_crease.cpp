// Profiles of extrusions that fold along a crease.

#include <gtest/gtest.h>

#include <cmath>

#include "MakeKnots.h"
#include "Notched.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector2D.h"
#include "VekPCircle.h"
#include "VekPCurve.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekSurParam.h"
#include "pelmora/civil/VekUnfoldCreaseCurveToExtrudeProfile.h"
#include "pelmora/factories/CivilFactories.h"

namespace {

// Unfold hands the operator back whatever the outcome of its run, so that a test can read the
// diagnostic of a refused crease as well as the profile of a good one.
struct Creases : testing::Test, TestModel {
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  // An arc of a circle of that radius below the x axis, which it touches at the crease point.
  const VekPCurve* MakeArc(double radius, double half) const {
    // Here a is the angle from the highest point of the circle, so at(0) is the origin. With
    // radius 100 and half 0.3 the ends lie near x = -29.55 and 29.55 at y = -4.47, where the slope
    // is tan(0.3) = 0.31 in size.
    const auto at = [&](double a) { return plane->CreateParam(radius * std::sin(a), radius * (std::cos(a) - 1)); };
    return factory->CreatePCircle(at(-half), at(0), at(half), plane);
  }
  std::unique_ptr<VekUnfoldCreaseCurveToExtrudeProfile> Unfold(const VekPCurve* crease, double angle, double R) const {
    const VekCrvLimits limits = crease->GetLimits();
    // The second direction is the first one turned by angle about the x axis, so at angle 0 they
    // coincide. The crease point is the middle of the parameter range, which for MakeArc is the
    // point on the axis.
    std::unique_ptr<VekUnfoldCreaseCurveToExtrudeProfile> op(VekCreateVekUnfoldCreaseCurveToExtrudeProfile(
        factory, newest, VekMathDirection(0, 1, 0), VekMathDirection(0, std::cos(angle), std::sin(angle)),
        crease->CreateParam(0.5 * (limits.GetLowParam() + limits.GetHighParam())), crease));
    op->SetR(R);
    op->Run();
    return op;
  }
};

// The profile has unit speed, and its height belongs to that of the crease at the same length across.
TEST_F(Creases, UnfoldToAProfileByItsLength) {
  const double radius = 100;
  for (const double angle : {M_PI / 2, 2.0, 1.1})
    for (const double R : {0.0, 0.3}) {
      SCOPED_TRACE(testing::Message() << angle << " " << R);
      const auto op = Unfold(MakeArc(radius, 0.3), angle, R);
      ASSERT_EQ(op->GetRunDiagnostic(), S_OK);
      VekPCurve* profile = nullptr;
      ASSERT_EQ(op->GetPCurveResult(profile), S_OK);
      const VekCrvLimits limits = profile->GetLimits();
      const double low = limits.GetLowParam(), high = limits.GetHighParam(), S = std::sin(angle),
                   k = 1 - std::cos(angle);
      // Length along the profile is length across the crease, here 200 * sin(0.3) = 59.1.
      // Parameter 0 is the crease point, so the integration below runs from 0 to high.
      EXPECT_NEAR(high - low, 2 * radius * std::sin(0.3), 1e-6);
      EXPECT_LE(profile->EvalPoint(profile->CreateParam(0)).DistanceTo(VekMathPoint()), 1e-6);
      double X = 0, Y = 0;  // integrated here: X' by unit speed and k Y' = S f' - R X'
      const int steps = 20000;
      for (int i = 0; i < steps; ++i) {
        const double s = high * (i + 0.5) / steps, slope = -s / std::sqrt(radius * radius - s * s);
        const double square = k * k + R * R;
        // Putting k Y' = S f' - R X' into X'^2 + Y'^2 = 1 gives a quadratic in X', and this is its
        // greater root. It is real while (S f')^2 <= k^2 + R^2; at a right angle with R = 0 that
        // is a slope of at most 1.
        const double dX = (R * S * slope + k * std::sqrt(square - S * S * slope * slope)) / square;
        X += dX * high / steps, Y += (S * slope - R * dX) / k * high / steps;
        EXPECT_NEAR(dX * dX + std::pow((S * slope - R * dX) / k, 2), 1, 1e-12);
      }
      VekSurParam uv;
      profile->GetSurParam(profile->CreateParam(high), uv);
      EXPECT_NEAR(std::fabs(uv.GetParamU()), X, 1e-4);
      EXPECT_NEAR(uv.GetParamV(), Y, 1e-4);
    }
}

TEST_F(Creases, AreRefusedWhereTheyCannotFold) {
  const auto steep = Unfold(MakeArc(100, 1.3), M_PI / 2, 0);  // steeper than 45 degrees
  EXPECT_EQ(steep->GetRunDiagnostic(), 1);
  VekCurve* result = nullptr;
  EXPECT_EQ(steep->GetResult(result), 1);
  VekCrvParam place;
  EXPECT_EQ(steep->GetInvalidHDerivative(&place), 1);
  EXPECT_EQ(Unfold(MakeArc(100, 0.3), 0, 0)->GetRunDiagnostic(), 1);  // nothing to fold

  // A step that is steep on 0.3 of 100 units only.
  VekMathSetOfPointsND params(1), points(2), first(2), second(2);
  // The mean slope between the inner points is 0.6 / 0.3 = 2, above the limit of 1 at a right
  // angle. The place reported must lie between 50.1 and 50.4, which is 50.25 with 0.15 either way.
  for (const auto& [x, y] : {std::pair(0.0, 0.0), {50.1, 0.0}, {50.4, 0.6}, {100.0, 0.6}}) {
    const double point[2] = {x, y}, along[2] = {1, 0}, none[2] = {0, 0};
    params.AddPoint(&x), points.AddPoint(point), first.AddPoint(along), second.AddPoint(none);
  }
  const VekPCurve* const step = factory->CreatePSpline(params, points, first, second, 0, 1, plane);
  const auto hidden = Unfold(step, M_PI / 2, 0);
  EXPECT_EQ(hidden->GetRunDiagnostic(), 1);
  EXPECT_EQ(hidden->GetInvalidHDerivative(&place), 1);
  EXPECT_NEAR(step->EvalPoint(place)[0], 50.25, 0.15);
}

// One that turns back along x, and one that rises, in a short arc.
TEST_F(Creases, MayHaveANotchInAShortArc) {
  const Notched notched{.place = 43.21, .width = 0.27, .depth = 0.05, .isSmooth = true};
  const VekKnotVector knots = MakeKnots(2, {0, 43.21, 43.3, 43.39, 43.48, 100});
  // Poles at the means of neighbouring knots would make x equal to the parameter, but the fourth
  // has 42.5 instead of (43.3 + 43.39) / 2 = 43.345. The curve therefore runs back for a moment,
  // and as each y is 0, its height does not show it.
  const double back[] = {0, 0, 21.605, 0, 43.255, 0, 42.5, 0, 43.435, 0, 71.74, 0, 100, 0};
  const auto turned = Unfold(factory->CreatePNurbs(knots, 0, back, nullptr, plane), M_PI / 2, 0);
  EXPECT_EQ(turned->GetRunDiagnostic(), 1);

  const VekPCurve* const crease = notched.MakePCurve(factory, plane);
  const auto op = Unfold(crease, M_PI / 2, 0);
  VekPCurve* profile = nullptr;
  ASSERT_EQ(op->GetPCurveResult(profile), S_OK);
  // Outside the notch the crease counts as flat and adds its full width. Inside, a right angle and
  // R = 0 leave sqrt(x'^2 - y'^2) for each unit of the parameter.
  double width = 100 - notched.width;
  constexpr int kSteps = 10000;
  for (int i = 0; i < kSteps; ++i) {
    VekSurParam unused;
    VekMathVector2D slope;
    crease->EvalUV(crease->CreateParam(notched.place + notched.width * (i + 0.5) / kSteps),
                   VekCrvEvalCommand::EvalUpToFirstDerivative, &unused, &slope);
    width += std::sqrt(slope[0] * slope[0] - slope[1] * slope[1]) * notched.width / kSteps;
  }
  VekSurParam ends[2];
  profile->GetSurParam(profile->GetStartLimit(), ends[0]), profile->GetSurParam(profile->GetEndLimit(), ends[1]);
  EXPECT_NEAR(std::fabs(ends[1].GetParamU() - ends[0].GetParamU()), width, 2e-4);
}

// With so little slope the profile is nearly as high as the crease everywhere.
TEST_F(Creases, MayHaveThousandsOfWaves) {
  // Must be even: the middle of the crease is point number kWaves, at x = 10 * kWaves, and only an
  // even one is a crest with y = 1. The comparison below takes that 1 and that offset away.
  constexpr int kWaves = 3500;
  VekMathSetOfPointsND params(1), points(2), first(2), second(2);
  for (int i = 0; i <= 2 * kWaves; ++i) {
    const double x = 10 * i, point[2] = {x, i % 2 ? -1. : 1.}, along[2] = {1, 0}, none[2] = {0, 0};
    params.AddPoint(&x), points.AddPoint(point), first.AddPoint(along), second.AddPoint(none);
  }
  const VekPCurve* const crease = factory->CreatePSpline(params, points, first, second, 0, 1, plane);
  const auto op = Unfold(crease, M_PI / 2, 0);
  VekPCurve* profile = nullptr;
  ASSERT_EQ(op->GetPCurveResult(profile), S_OK);
  for (int i = 0; i <= 20 * kWaves; ++i) {
    VekSurParam on, there;
    crease->GetSurParam(crease->CreateParam(i), on);
    profile->GetSurParam(profile->CreateParam(i - 10 * kWaves), there);
    ASSERT_NEAR(there.GetParamV(), on.GetParamV() - 1, 1e-3) << i;
  }
}

// At angle 2.0 with R = 0 slopes up to k / S = tan(1) = 1.56 can fold. The longer arc ends at
// tan(0.35) = 0.37, so neither run is refused for its slope.
TEST_F(Creases, AreReplayed) {
  CheckReplay("VekUnfoldCreaseCurveToExtrudeProfileImpl",
              [&](bool other) { Unfold(MakeArc(100, other ? 0.35 : 0.3), 2.0, 0); });
}

}  // namespace
