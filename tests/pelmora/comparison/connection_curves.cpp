// How well two curves join, at joints that are made with a known fault.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "ReplayChecks.h"
#include "VekEdgeCurve.h"
#include "VekEllipse.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSimCurve.h"
#include "pelmora/comparison/VekConnectCheckerInterfaceOfCurves.h"
#include "pelmora/factories/ComparisonFactories.h"

namespace {

// Builds two curves whose joint has a fault known from a formula, runs a connect checker on them
// and compares the measured gap, angle, curvature and overlap with that formula. A Shape describes
// a curve near the joint, Make turns it into a cubic, and Join sets up the checker, runs it and
// hands it back for reading. Settings go in before Run, and a test that changes one runs the
// checker again. Model closes its container when it dies, so the tests declare it ahead of their
// checkers, which are then destroyed first. The bits here select what is measured.
constexpr int kAll = 1 | 2 | 4 | 8 | 32;

// One side of a joint near the origin of a tilted frame: y = bend x^2 / 2 + growth x^3 / 6 over [from, to], turned by
// an angle about the origin and moved by (dx, dy). At x = 0 the curvature is `bend` and changes by `growth` a length.
struct Shape {
  // With `to` below `from` the curve runs backwards, as {30, 0} does. Lengths are given for scale
  // 1, since Make multiplies the finished coordinates by s; `turn` is in radians.
  double from, to, bend = 0, growth = 0, turn = 0, dx = 0, dy = 0;
};

struct Model {
  explicit Model(double scale = 1) : s(scale), factory(VekCreateOzmContainer(1e-3 * scale)) {}
  ~Model() {
    VekCloseOzmContainer(factory);
    VekSoftwareConfigurationRelease(newest, nullptr);
  }
  const double s;
  VekGeoFactory* factory;
  VekSoftwareConfiguration* newest = VekCreateSoftwareConfiguration();

  // Parameters run from 0 to `length`, whatever the size of the curve.
  VekCurve* Make(const Shape& c, double length) const {
    // Both are unit vectors at right angles (.36 + .2304 + .4096 = 1), so the tilt changes no
    // distance, angle or curvature.
    const VekMathVector x{0.6, 0.48, 0.64}, y{-0.8, 0.36, 0.48};
    VekMathSetOfPoints poles(4);
    for (int i = 0; i < 4; ++i) {
      // Pole i takes `to` for i of the three arguments and `from` for the rest. Putting them into
      // the polar form of the polynomial, where x becomes the mean and x^2 the mean of the
      // products of pairs, gives the exact Bezier poles. For {0, 30, .02} they are (0, 0), (10,
      // 0), (20, 3) and (30, 9), and 9 is indeed .02 x 30^2 / 2.
      const double u = i > 0 ? c.to : c.from, v = i > 1 ? c.to : c.from, w = i > 2 ? c.to : c.from;
      const double a = (u + v + w) / 3, b = c.bend / 6 * (u * v + v * w + w * u) + c.growth / 6 * u * v * w;
      // The shift comes after the turn, so dx and dy are the gap at x = 0 whatever the angle is.
      const double p = a * std::cos(c.turn) - b * std::sin(c.turn) + c.dx;
      const double q = a * std::sin(c.turn) + b * std::cos(c.turn) + c.dy;
      poles[i] = VekMathPoint(30 * s, -20 * s, 50 * s) + x * (p * s) + y * (q * s);
    }
    const double knots[] = {0, length};
    // Four-fold end knots at degree 3 make the curve start at the first pole and end at the last
    // one, which puts the joint exactly where the Shape says.
    const int multiplicities[] = {4, 4};
    VekKnotVector vector(3);
    vector.SetNonUniformKnotVector(3, 2, knots, multiplicities);
    return factory->CreateNurbsCurve(vector, 0, poles, nullptr);
  }
  using Checker = std::unique_ptr<VekConnectCheckerInterfaceOfCurves>;
  // The joint is the end where x = 0 or nearest to it: the end of the first curve, and of the second one its start, or
  // its end when it runs backwards.
  Checker Join(const Shape& a, const Shape& b, int bits = kAll, double length = 1, double flat = 1e-9) const {
    const VekCurve *const first = Make(a, length), *const second = Make(b, length);
    // A curve given as {30, 0} reaches x = 0 at its high limit. The checker then gets orientation
    // -1 together with that limit.
    const bool isBack = b.to < b.from;
    const VekCrvLimits l1 = first->GetLimits(), l2 = second->GetLimits();
    Checker op(VekCreateConnectChecker(factory, newest, first, l1, 1, second, l2, isBack ? -1 : 1, l1.GetHigh(),
                                       isBack ? l2.GetHigh() : l2.GetLow()));
    op->SetNewSpecs(1);
    op->SetTypeOfEvaluation(bits);
    // Curvatures below `flat` count as straight. The default 1e-9 leaves the .02 and .03 of the
    // tables alone even at scale 100, where they shrink to .0002 and .0003.
    op->SetCurvatureTolerances(flat, 1e9);
    op->Run();
    return op;
  }
};

}  // namespace

TEST(ConnectionOfCurves, MeasuresTheFaultsOfAJoint) {
  // k1 and k2 are the curvatures at the two ends, alpha the angle between their directions. In the
  // last case the second curve starts at x = -3 of the same parabola: its height there is .02 x 9
  // / 2 = .09 and its slope -.06, hence the gap hypot(3, .09), the angle atan(.06) and a curvature
  // slightly below .02.
  const struct {
    const char* name;
    Shape a, b;
    double gap, angle, k1, k2, alpha;
    bool overlaps;
  } cases[] = {
      {"smooth", {-20, 0, .02, .001}, {0, 30, .02, .001}, 0, 0, .02, .02, 0, false},
      {"second backwards", {-20, 0, .02, .001}, {30, 0, .02, .001}, 0, 0, .02, .02, 0, false},
      {"gap ahead", {-20, 0}, {0, 30, 0, 0, 0, .05}, .05, 0, 0, 0, 0, false},
      {"gap beside", {-20, 0, .02}, {0, 30, .02, 0, 0, 0, .03}, .03, 0, .02, .02, 0, false},
      {"angle", {-20, 0, .02}, {0, 30, .02, 0, .01}, 0, .01, .02, .02, .01, false},
      {"turning back", {-20, 0}, {0, 30, 0, 0, 3}, 0, 3, 0, 0, 0, false},
      {"curvature", {-20, 0, .02}, {0, 30, .03}, 0, 0, .02, .03, 0, false},
      {"other side", {-20, 0, .02}, {0, 30, -.02}, 0, 0, .02, .02, VekPI, false},
      {"line to arc", {-20, 0}, {0, 30, .02}, 0, 0, 0, .02, 0, false},
      {"run along each other", {-20, 0}, {0, 30, 0, 0, 0, -2}, 2, 0, 0, 0, 0, true},
      {"bent ones, too",
       {-20, 0, .02},
       {-3, 30, .02},
       std::hypot(3, .09),
       std::atan(.06),
       .02,
       .02 / std::pow(1 + .0036, 1.5),
       std::atan(.06),
       true},
  };
  for (const double scale : {1., 1e-2, 1e2})
    for (const double length : {1., 50 * scale})
      for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.name) + ", scale " + std::to_string(scale) + ", to " + std::to_string(length));
        Model m(scale);
        const auto op = m.Join(c.a, c.b, 15, length);
        ASSERT_TRUE(op->IsRunOK());
        EXPECT_NEAR(op->GetDistance(), c.gap * scale, 1e-9 * scale);
        EXPECT_NEAR(op->GetAngle(), c.angle, 1e-9);
        double deviation, alpha, delta, error;
        ASSERT_TRUE(op->GetCurvatureAndAngle(deviation, alpha));
        ASSERT_TRUE(op->GetCurvatureErrorAndDelta(delta, &error));
        const double sum = c.k1 + c.k2;
        // The deviation is a percentage of the mean curvature: .02 against .03 gives 200 x .01 /
        // .05 = 40, a line against an arc 200. Two straight ends would divide by zero and count as
        // 0.
        EXPECT_NEAR(deviation, sum > 0 ? 200 * std::fabs(c.k1 - c.k2) / sum : 0, 1e-6);
        EXPECT_NEAR(alpha, c.alpha, 1e-6);
        // The curvatures are compared as vectors, by the law of cosines. Equal ones of .02 on
        // opposite sides are .04 apart, which makes delta .04 / .02 = 2, although their deviation
        // is 0.
        const double apart = std::sqrt(c.k1 * c.k1 + c.k2 * c.k2 - 2 * c.k1 * c.k2 * std::cos(c.alpha));
        // Curvature is one over a length, so multiplying by the scale brings it back to the
        // numbers of the table.
        EXPECT_NEAR(error * scale, apart, 1e-9);
        EXPECT_NEAR(delta, sum > 0 ? apart / std::max(c.k1, c.k2) : 0, 1e-6);
        EXPECT_EQ(op->GetOverlap() != 0, c.overlaps);
      }
}

TEST(ConnectionOfCurves, MeasuresTheAngleOfTheCombs) {
  Model m;
  for (const double growth : {.001, .05, -.1}) {
    const auto op = m.Join({-20, 0, .02, .001}, {0, 3, .02, growth});
    double angle = -1;
    ASSERT_TRUE(op->GetCurvatureCombAngle(angle));
    // The comb is the curve moved along its normal by its curvature k. Its tangent has the part 1
    // - k^2 along the curve and the growth of k across it, here .9996 and .001 or `growth`.
    const double level = 1 - .02 * .02;
    EXPECT_NEAR(angle, std::fabs(std::atan2(growth, level) - std::atan2(.001, level)), 1e-9);
  }
}

// Where the poles at the joint coincide, the first derivative vanishes; the tangent does not.
TEST(ConnectionOfCurves, KnowsTheTangentWhereACurveStandsStill) {
  Model m;
  const VekMathPoint corner(0, 0, 0), ahead(5, 0, 0), end(9, 3, 0);
  VekMathSetOfPoints poles(4);
  // With the first two poles in one place the curve sets out towards the third, along x like the
  // line before it. The expected angle is therefore 0.
  poles[0] = poles[1] = corner, poles[2] = ahead, poles[3] = end;
  const double knots[] = {0, 1};
  const int multiplicities[] = {4, 4};
  VekKnotVector vector(3);
  vector.SetNonUniformKnotVector(3, 2, knots, multiplicities);
  const VekCurve* const still = m.factory->CreateNurbsCurve(vector, 0, poles, nullptr);
  const VekCurve* const line = m.factory->CreateLine(VekMathPoint(-10, 0, 0), corner);
  const VekCrvLimits l1 = line->GetLimits(), l2 = still->GetLimits();
  const Model::Checker op(
      VekCreateConnectChecker(m.factory, m.newest, line, l1, 1, still, l2, 1, l1.GetHigh(), l2.GetLow()));
  op->SetNewSpecs(1);
  op->SetTypeOfEvaluation(2);
  op->Run();
  ASSERT_TRUE(op->IsRunOK());
  EXPECT_NEAR(op->GetAngle(), 0, 1e-12);
  EXPECT_FALSE(op->IsSingular(0));
  EXPECT_TRUE(op->IsSingular(1));
  op->SetTypeOfEvaluation(4);  // infinitely bent there
  op->Run();
  EXPECT_FALSE(op->IsRunOK());
}

TEST(ConnectionOfCurves, ChecksEdgeCurvesByBothSpecifications) {
  Model m;
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory);
  for (const bool overlaps : {false, true}) {
    const Shape shapes[] = {{-20, 0, .02}, {0, 30, .03, 0, .01, overlaps ? -2. : .05}};
    VekEdgeCurve* edges[2];
    VekPointOnEdgeCurve *start[2], *end[2];
    for (int i = 0; i < 2; ++i) {
      VekCurve* const curve = m.Make(shapes[i], 1);
      edges[i] = maker->CreateSimCurve(curve);
      start[i] = m.factory->CreatePointOnEdgeCurve(curve, curve->GetStartLimit(), edges[i]);
      end[i] = m.factory->CreatePointOnEdgeCurve(curve, curve->GetEndLimit(), edges[i]);
    }
    for (const short isNew : {0, 1}) {
      SCOPED_TRACE(isNew);
      // For edge curves the joint is given by points on the edges, the end of the first and the
      // start of the second, instead of by parameters.
      const Model::Checker op(VekCreateConnectChecker(m.factory, m.newest, edges[0], start[0], end[0], 1, edges[1],
                                                      start[1], end[1], 1, end[0], start[1]));
      op->SetNewSpecs(isNew);
      op->SetTypeOfEvaluation(15);
      op->Run();
      ASSERT_TRUE(op->IsRunOK());
      EXPECT_NEAR(op->GetDistance(), overlaps ? 2 : .05, 1e-9);
      EXPECT_NEAR(op->GetAngle(), .01, 1e-9);
      EXPECT_NEAR(op->GetCurvature(), 40, 1e-6);
      EXPECT_EQ(op->GetOverlap() != 0, overlaps);
    }
  }
}

// Two parts of an ellipse share its tip, or stop before it. The curve passes each joint again on its way back.
TEST(ConnectionOfCurves, OverlapOnlyWhereTheyAreNearest) {
  Model m;
  for (const double ratio : {1., .1}) {
    const VekCurve* const ellipse = m.factory->CreateEllipse(10, 10 * ratio, VekMathPlane(), 0, Vek2PI);
    const double low = ellipse->GetStartLimit().GetParam(), length = ellipse->GetEndLimit().GetParam() - low;
    for (const double shared : {.06, 0., -.01}) {
      SCOPED_TRACE(std::to_string(ratio) + " " + std::to_string(shared));
      // With shared = .06 the first part ends at .56 of the way round and the second starts at
      // .44, so they have the tip in common. With -.01 they stop at .49 and .51 and leave it out.
      // At ratio .1 the way back passes close by, which must not count as overlap.
      const VekCrvLimits first(low, low + length * (.5 + shared), ellipse->GetParamReference()),
          second(low + length * (.5 - shared), low + length, ellipse->GetParamReference());
      const Model::Checker op(VekCreateConnectChecker(m.factory, m.newest, ellipse, first, 1, ellipse, second, 1,
                                                      first.GetHigh(), second.GetLow()));
      op->SetNewSpecs(1);
      op->SetTypeOfEvaluation(8);
      op->Run();
      EXPECT_EQ(op->GetOverlap() != 0, shared > 0);
    }
  }
}

TEST(ConnectionOfCurves, AreRecordedAndCompared) {
  CheckReplay("VekConnectCheckerInterfaceOfCurves", [](bool first) {
    Model m;
    // The two runs differ in nothing but this angle, so that is the difference the comparison has
    // to notice. At flat = .025 the first curve counts as straight and the second does not.
    const Shape second{0, 30, .03, 0, first ? .01 : .02, .05};
    EXPECT_TRUE(m.Join({-20, 0, .02}, second, kAll, 1, .025)->IsRunOK());
  });
}
