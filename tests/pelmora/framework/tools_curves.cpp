// What the geometric tools say about curves.
#include <gtest/gtest.h>

#include <cmath>

#include "VekCircle.h"
#include "VekGeoFactory.h"
#include "VekHelix.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathPolynomXY.h"
#include "VekMathSetOfPointsND.h"
#include "VekPCircle.h"
#include "VekPlane.h"
#include "VekSetOfCrvParams.h"
#include "VekSoftwareConfiguration.h"
#include "VekSplineCurve.h"
#include "VekSurface.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekGeoUtility.h"

namespace {

// Gives each test a fresh container and configuration. Tests release nothing themselves, since
// what they create lives in the container closed at the end.
class ToolsCurves : public testing::Test {
 protected:
  ToolsCurves() : factory(VekCreateOzmContainer()), config(VekCreateSoftwareConfiguration()) {}
  ~ToolsCurves() override {
    VekCloseOzmContainer(factory);
    VekSoftwareConfigurationRelease(config, nullptr);
  }
  VekGeoFactory* const factory;
  VekSoftwareConfiguration* const config;
};

}  // namespace

TEST_F(ToolsCurves, ConfusionOfTwoParameters) {
  const VekCircle* const circle = factory->CreateCircle(5, VekMathPlane());
  // The circumference for radius 5: this circle's parameter is a length along it and not an angle,
  // so differences compare directly with the length asked about.
  const double turn = 10 * VekPI;
  // Asks in both orders, so each expectation below also checks symmetry.
  const auto confused = [&](double a, double b, double length) {
    const VekBoolean answer = VekGeoTools::VekGetConfusion(factory, config, circle->CreateParam(a),
                                                           circle->CreateParam(b), circle, length, 1);
    EXPECT_EQ(answer, VekGeoTools::VekGetConfusion(factory, config, circle->CreateParam(b), circle->CreateParam(a),
                                                   circle, length, 1));
    return answer != 0;
  };
  EXPECT_TRUE(confused(1, 1, 0.001));
  EXPECT_TRUE(confused(1, 1.0009, 0.001));
  EXPECT_FALSE(confused(1, 1.0011, 0.001));
  EXPECT_FALSE(confused(0, turn, 0.001)) << "one point, and a whole turn between";

  // The same circle geometrically, but another object. A parameter belongs to its curve and must
  // be refused here with an error, not compared by value.
  const VekCircle* const other = factory->CreateCircle(5, VekMathPlane());
  try {
    VekGeoTools::VekGetConfusion(factory, config, other->CreateParam(1), circle->CreateParam(1), circle, 1, 1);
    ADD_FAILURE() << "a parameter of another curve was accepted";
  } catch (VekError::ThrowSmartPtr& error) {
    EXPECT_EQ(error->GetId(), static_cast<unsigned>(VekGeoOpeInputError::IncompatibleArgument));
    Flush(error);
  }
}

// Ten turns of a helix meet a line through its start at every tenth of its length.
TEST_F(ToolsCurves, RegularSamplesDoNotMistakeAHelixForALine) {
  // Pitch 3 over ten turns climbs to 30, the height of the line, so both curves share their start
  // and their end as well.
  const VekCurve* const helix = factory->CreateHelix(VekMathAxis(), VekMathPoint(1, 0, 0), 3, 0, 20 * VekPI);
  const VekCurve* const line = factory->CreateLine(VekMathPoint(1, 0, 0), VekMathPoint(1, 0, 30));
  const auto confused = [&](const VekCurve* a, const VekCurve* b) {
    return VekGeoTools::TryLinearConfusion(factory, a, b, a->GetStartLimit(), a->GetEndLimit(), b->GetStartLimit(),
                                           b->GetEndLimit(), 0.001, 12000) != 0;
  };
  EXPECT_FALSE(confused(helix, line));
  EXPECT_TRUE(confused(helix, helix));
  // Just the start is moved, so the largest distance is there: 0.0009 is within the tolerance of
  // 0.001, and 0.0011 is beyond it.
  EXPECT_TRUE(confused(line, factory->CreateLine(VekMathPoint(1, 0.0009, 0), VekMathPoint(1, 0, 30))));
  EXPECT_FALSE(confused(line, factory->CreateLine(VekMathPoint(1, 0.0011, 0), VekMathPoint(1, 0, 30))));
}

TEST_F(ToolsCurves, PlacesWhereAPCurvePasses) {
  VekSurface* const plane = factory->CreatePlane(VekMathPlane());
  // The circle has radius 2 around (5, 1), and its parameter is a length. (5, 3) lies a quarter
  // turn on, at 2 * pi / 2 = pi. (7, 1) is the start and is reported again at the end, 4 pi. The
  // centre lies on no part of the curve.
  const VekPCurve* const circle = factory->CreatePCircle(2, plane->CreateParam(5, 1), plane);
  const struct {
    double u, v;
    std::vector<double> expected;
  } cases[] = {{5, 3, {VekPI}}, {7, 1, {0, 4 * VekPI}}, {7.0005, 1, {0, 4 * VekPI}}, {5, 1, {}}};
  // One set serves all cases, so the counts below also show that results do not pile up from call
  // to call.
  VekSetOfCrvParams params;
  for (const auto& [u, v, expected] : cases) {
    EXPECT_EQ(VekGeoUtility::PCurveContainsSurParam(factory, config, circle, plane->CreateParam(u, v), params,
                                                    factory->GetToleranceObject()),
              !expected.empty());
    // Stops the test on a wrong count, before the loop reads parameters that are not there.
    ASSERT_EQ(params.GetNumberOfParams(), static_cast<int>(expected.size())) << u;
    for (size_t i = 0; i < expected.size(); ++i)
      EXPECT_NEAR(params.Get(static_cast<int>(i)).GetParam(), expected[i], 1e-6);
  }
}

TEST_F(ToolsCurves, ErrorScaleIsTheLargestNumber) {
  // The expected 300 is the largest coordinate of the centre by absolute value; the radius is not
  // added to it.
  const VekCircle* const far = factory->CreateCircle(5, VekMathPlane(VekMathPoint(2, -300, 7), VekMathVector(0, 0, 1)));
  EXPECT_EQ(VekGeoTools::ComputeNumericalErrorScale(config, far, 0, 1), 300);
  VekMathSetOfPointsND points(3);
  // Uneven spacing of 2 and 40 makes the arcs differ, so the answer depends on which of them the
  // asked interval touches.
  for (const double x : {0., 2., 42.}) {
    const double p[] = {x, 0, 0};
    points.AddPoint(p);
  }
  const VekCurve* const spline = factory->CreateSpline(points);
  EXPECT_EQ(VekGeoTools::ComputeNumericalErrorScale(config, spline, 0, 1), 1) << "the first arc alone";
  EXPECT_NEAR(VekGeoTools::ComputeNumericalErrorScale(config, spline, 0, 30), 20, 1e-9);
  EXPECT_EQ(VekGeoTools::ComputeNumericalErrorScale(nullptr, spline, 0, 30), 1) << "the oldest level ignores splines";
}

TEST_F(ToolsCurves, IsoLinesCrossAPCircle) {
  VekSurface* const plane = factory->CreatePlane(VekMathPlane());
  VekPCurve* const circle = factory->CreatePCircle(2, plane->CreateParam(5, 1), plane);
  VekRawColldouble crossings;
  VekMathSetOfPointsND params(1);
  const struct {
    double value;
    VekIsoParameter kind;
    std::vector<double> expected;
  } cases[] = {{5, VekIsoU, {-1, 3}},
               {1, VekIsoV, {3, 7}},  // one of them at the closing point
               {7, VekIsoU, {1}},     // touched
               {7 + 5e-7, VekIsoU, {1}},
               {7.1, VekIsoU, {}}};
  for (const auto& [value, kind, expected] : cases) {
    EXPECT_EQ(VekGeoUtility::IntersectIsoCurveWithPCurve(factory, config, circle, circle->GetMaxLimits(), value, kind,
                                                         crossings, &params),
              !expected.empty());
    ASSERT_EQ(crossings.Size(), static_cast<int>(expected.size())) << value;
    // This collection counts from 1 while the expected vector counts from 0.
    for (int i = 0; i < crossings.Size(); ++i) EXPECT_NEAR(crossings[i + 1], expected[static_cast<size_t>(i)], 1e-6);
    // Checks the parameters independently of the crossings: put back on the circle, they must land
    // on the line that was asked for.
    for (int i = 0; i < params.GetNumberOfPoints(); ++i) {
      VekSurParam place;
      circle->GetSurParam(circle->CreateParam(params[i][0]), place);
      EXPECT_NEAR(kind == VekIsoU ? place.GetParamU() : place.GetParamV(), value, 1e-6);
    }
  }
}

// f vanishes on a circle that the domain cuts into two arcs, and on a line through a corner of the domain.
TEST_F(ToolsCurves, CriticalCurvesFollowTheZeros) {
  VekSurface* const plane = factory->CreatePlane(VekMathPlane());
  // Coefficients of u² + v² - 25, a circle of radius 5, and of a difference of u and v, which
  // vanishes on the diagonal.
  const double circle[] = {-25, 0, 1, 0, 0, 0, 1, 0, 0}, line[] = {0, 1, -1, 0};
  const VekMathPolynomXY onCircle(2, 2, circle, 0, 0), onLine(1, 1, line, 0, 0);
  // Cutting the circle at u = -4 and 4 leaves two arcs of half angle asin(0.8), each 10 *
  // asin(0.8) long, about 18.55 together. The diagonal of the square of side 3 measures 3 *
  // VekSQRT2.
  const struct {
    const VekMathFunctionXY* f;
    double domain[4];
    double length;
    int count;
  } cases[] = {{&onCircle, {-4, -10, 4, 10}, 20 * std::asin(0.8), 2},
               {&onLine, {0, 0, 3, 3}, 3 * VekSQRT2, 1},
               {&onCircle, {-10, -10, 10, 10}, 0, 0}};  // closed curves inside are not searched
  for (const auto& [f, domain, length, count] : cases) {
    VekListPtrVekGeometry curves;
    const VekSurLimits limits(domain[0], domain[1], domain[2], domain[3], plane->GetParamReference());
    VekGeoUtility::CreateCriticalPSplinesLocal(factory, config, plane, f, limits, curves);
    // A wrong count ends the test here, since the loop below reads that many entries, counted from
    // 1.
    ASSERT_EQ(curves.Size(), count);
    double total = 0;
    for (int i = 1; i <= count; ++i) {
      const auto* curve = static_cast<const VekPCurve*>(curves[i]);
      VekMathPoint former;
      for (int k = 0; k <= 100; ++k) {
        VekCrvParam param;
        // The value is a share of the curve's limits, so 0 to 1 covers the curve whatever its own
        // parameters are.
        param.SetParam(k / 100., curve->GetLimits());
        VekSurParam place;
        curve->GetSurParam(param, place);
        EXPECT_NEAR(f->Eval(place.GetParamU(), place.GetParamV()), 0, 1e-4);
        const VekMathPoint point = curve->EvalPoint(param);
        // The first sample has no predecessor; former is still default-built then.
        if (k > 0) total += point.DistanceTo(former);
        former = point;
      }
    }
    // Chords fall slightly short of arcs: a hundred on each arc lose about 3e-4 in total, which
    // the tolerance leaves room for.
    EXPECT_NEAR(total, length, 1e-3);
  }
}
