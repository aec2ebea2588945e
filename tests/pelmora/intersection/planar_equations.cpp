// Equations of what meets planes, and of curves that run along surfaces or circles.

#include <gtest/gtest.h>

#include <cmath>

#include "TestModel.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathInterval2D.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathPlane.h"
#include "VekMathPolynomXY.h"
#include "VekMathSetOfPointsND.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekSystemCrvSurTangency.h"
#include "pelmora/intersection/VekSystemInitLoopSurImpSur.h"
#include "pelmora/intersection/VekTangentAcrossRevolDirEquation.h"

namespace {
// Checks systems of equations against roots that can be worked out by hand, and their derivatives
// against exact values or differences. Curve fetches the three coordinate functions of a curve,
// which the equations take one by one in place of the curve itself. Each test sets up its equation
// from such functions or from a polynomial, solves or evaluates it and compares.
struct Curve {
  explicit Curve(const VekCurve* curve) { curve->GetEquation(f[0], f[1], f[2]); }
  const VekMathFunctionX* f[3];
};
}  // namespace

TEST(PlanarEquations, ALoopTurnsBackTwice) {
  const TestModel m;
  // u^2 + v^2 - 1 and a cubic term, which the second derivatives see.
  const double coefficients[4][4] = {{-1, 0, 1, 0}, {0, 0, 0, 0}, {1, 0, 0, 0}, {0.1, 0, 0, 0}};
  const VekMathPolynomXY f(3, 3, &coefficients[0][0], 0, 0);
  const VekTolerance& tolerance = m.factory->GetToleranceObject();
  VekSystemInitLoopSurImpSur system(m.newest, &f, tolerance, nullptr);
  VekMathSetOfPointsND roots(2);
  // The cubic term gives the curve a second branch beyond u = -9.8, which this box keeps out, so
  // that just the loop round the origin is left.
  EXPECT_EQ(system.Solve(VekMathInterval2D(VekMathInterval(-2, 2), VekMathInterval(-2, 2)), roots), VekMathOK);
  ASSERT_EQ(roots.GetNumberOfPoints(), 2);
  // Roots are places on the loop where the derivative along (1, slant) is 0, that is where the
  // loop runs in this direction. A closed oval has two of them.
  const double slant = 5 / (VekPI * VekPI);
  for (int i = 0; i < 2; ++i) {
    const double u = roots[i][0], v = roots[i][1];
    EXPECT_NEAR(u * u + v * v + 0.1 * u * u * u, 1, 1e-9);
    EXPECT_NEAR(2 * u + 0.3 * u * u + slant * 2 * v, 0, 1e-9);
    double guu, guv, gvv;
    system.EvalG(u, v, 4, nullptr, nullptr, nullptr, &guu, &guv, &gvv);
    // The second derivative by u of f_u + slant * f_v is 6 * 0.1; the quadratic terms add nothing
    // to it.
    EXPECT_NEAR(guu, 0.6, 1e-9);
    EXPECT_NEAR(guv, 0, 1e-9);
    EXPECT_NEAR(gvv, 0, 1e-9);
  }
}

TEST(PlanarEquations, ACurveTouchesASurface) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const cylinder = m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), x, y, z), 10, -20, 20, 0, Vek2PI);
  const VekMathFunctionXY* s[3];
  cylinder->GetEquation(s[0], s[1], s[2]);
  // A circle beside the cylinder that comes nearest at (12, 0, 3), where both run along y.
  const Curve curve(m.factory->CreateCircle(5, VekMathPlane(VekMathPoint(17, 0, 3), x, y)));
  VekSystemCrvSurTangency system(m.newest, s[0], s[1], s[2], curve.f[0], curve.f[1], curve.f[2],
                                 m.factory->GetToleranceObject(), nullptr);
  // A start near the root, which Newton's method replaces by the result: angle or arc round the
  // cylinder, height, and arc length on the circle. Half a turn on the radius 5 is 5 * pi.
  double at[3] = {1.5, 2, 5 * VekPI - 1};
  VekMathIntervalND box(3);
  for (int i = 0; i < 3; ++i) box.SetInterval(i, VekMathInterval(at[i] - 5, at[i] + 5));
  ASSERT_TRUE(system.SolveSafeNewton(box, at));
  // The root is no common point: the cylinder has (10, 0, 3) there, 2 away from the circle.
  EXPECT_NEAR(at[0], 0, 1e-9);
  EXPECT_NEAR(at[1], 3, 1e-9);
  EXPECT_NEAR(at[2], 5 * VekPI, 1e-9);
  // The Jacobian agrees with differences.
  const double place[3] = {1, 2, 14}, step = 1e-6;
  double f[3], low[3], high[3];
  VekMathNxNFullMatrix J(3);
  system.Eval(place, f, &J);
  // Column k holds the derivatives by the unknown k, so one unknown at a time is shifted to both
  // sides.
  for (int k = 0; k < 3; ++k) {
    double a[3] = {1, 2, 14}, b[3] = {1, 2, 14};
    a[k] -= step, b[k] += step;
    system.Eval(a, low), system.Eval(b, high);
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(J.GetCoef(i, k), (high[i] - low[i]) / (2 * step), 1e-6) << i << k;
  }
}

TEST(PlanarEquations, ACurveRunsAlongACircleAboutAnAxis) {
  const TestModel m;
  const VekTolerance& tolerance = m.factory->GetToleranceObject();
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const double origin[3] = {0, 0, 0}, axis[3] = {0, 0, 1}, near = 1e-12, angle = 1e-5;
  // A line beside the axis runs along the circle where it is nearest; one through the axis never does.
  const Curve beside(m.factory->CreateLine(VekMathPoint(3, -10, 2), VekMathPoint(3, 10, 2)));
  const Curve through(m.factory->CreateLine(VekMathPoint(-5, 0, 2), VekMathPoint(5, 0, 2)));
  const VekTangentAcrossRevolDirEquation f(m.newest, beside.f[0], beside.f[1], beside.f[2], origin, axis, tolerance);
  const VekTangentAcrossRevolDirEquation g(m.newest, through.f[0], through.f[1], through.f[2], origin, axis, tolerance);
  // Lines count their length from the start, so 10 is the place (3, 0, 2), nearest to the axis.
  EXPECT_NEAR(f.Eval(10.), 0, 1e-12);
  EXPECT_NEAR(f.EvalFirstDeriv(12.), (f.Eval(12 + 1e-5) - f.Eval(12 - 1e-5)) / 2e-5, 1e-6);
  EXPECT_TRUE(f.CheckSolution(10, near, angle, tolerance));
  // At (3, 2, 2) the circle about the axis runs along (-2, 3), some 34 degrees off the line.
  EXPECT_FALSE(f.CheckSolution(12, near, angle, tolerance));
  EXPECT_NEAR(g.Eval(5.), 0, 1e-12);
  // The equation is 0 here too, but the place lies on the axis, where the circle has shrunk to a
  // point and has no direction.
  EXPECT_FALSE(g.CheckSolution(5, near, angle, tolerance));
}
