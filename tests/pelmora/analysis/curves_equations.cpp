// Equations along curves and edges.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "RandomCurves.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekEquationSharpChange.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekEquationNormDerivCrv.h"
#include "pelmora/analysis/VekEquationSquareNormDerivCrv.h"
#include "pelmora/analysis/VekEquationTwistRevol.h"

// Compares functions along curves and edges with what is known of them: direct evaluation, central
// differences with a small step, or values that follow from simple shapes. The derivatives are
// tested against the function one order below, so a wrong Eval also upsets the tests that build on
// it. Several values are asked of a duplicate, which must answer like its original.
TEST(CurveEquations, SpeedsOfACurve) {
  TestModel model;
  RandomCurves random(model.factory, 4);
  const VekCurve* curve = random.Make("rational NURBS");
  const VekTolerance& tolerance = model.factory->GetToleranceObject();
  const VekEquationNormDerivCrv speed(model.newest, curve, tolerance);
  const VekEquationSquareNormDerivCrv square(model.newest, curve, tolerance);
  const std::unique_ptr<VekMathFunctionX> copy(square.Duplicate());
  const double t = curve->GetLimits().GetLowParam() + 3, h = 1e-4;
  const double truth = curve->EvalFirstDeriv(curve->CreateParam(t)).Norm();
  EXPECT_NEAR(speed.Eval(t), truth, 1e-12 * truth);
  EXPECT_NEAR(copy->Eval(t), truth * truth, 1e-12 * truth * truth);
  EXPECT_NEAR(square.EvalFirstDeriv(t), (square.Eval(t + h) - square.Eval(t - h)) / (2 * h), 1e-5);
  EXPECT_NEAR(square.EvalSecondDeriv(t), (square.EvalFirstDeriv(t + h) - square.EvalFirstDeriv(t - h)) / (2 * h), 1e-5);
}

TEST(CurveEquations, WhereATurnedSurfaceFolds) {
  TestModel model;
  RandomCurves random(model.factory, 4);
  VekCurve* const curve = random.Make("rational NURBS");
  // An axis that is parallel to no coordinate axis and misses the origin, so that no term drops
  // out by chance.
  const VekMathAxis axis(VekMathPoint(3, 4, 5), VekMathVector(2, 1, 2), VekMathVector(-2, 2, 1),
                         VekMathVector(-1, -2, 2));
  const VekEquationTwistRevol f(model.newest, curve, axis, model.factory->GetToleranceObject());
  const double t = curve->GetLimits().GetLowParam() + 3, h = 1e-4;
  // The tolerance is relative to the value of the function itself, whose size depends on the
  // random curve.
  EXPECT_NEAR(f.EvalFirstDeriv(t), (f.Eval(t + h) - f.Eval(t - h)) / (2 * h), 1e-6 * f.Eval(t));
  const std::unique_ptr<VekMathFunctionX> copy(f.Duplicate());
  EXPECT_NEAR(copy->EvalSecondDeriv(t), (f.EvalFirstDeriv(t + h) - f.EvalFirstDeriv(t - h)) / (2 * h),
              1e-6 * f.Eval(t));
  // A ruling of a cylinder, and a circle round its axis.
  const VekCurve* const profiles[] = {model.factory->CreateLine(VekMathPoint(0, 7, 0), VekMathPoint(0, 7, 20)),
                                      model.factory->CreateCircle(7, VekMathPlane(), 0, Vek2PI)};
  for (const int i : {0, 1}) {
    const VekEquationTwistRevol known(model.newest, profiles[i], VekMathAxis(), model.factory->GetToleranceObject());
    // The ruling runs along the axis with speed 1 at a distance of 7, and the square of the
    // product is 49. The circle runs in the very direction in which it is turned, so it sweeps no
    // surface and gives 0.
    EXPECT_NEAR(known.Eval(9), i == 0 ? 49 : 0, 1e-12);
  }
}

TEST(CurveEquations, TheAngleAlongAnEdgeOfAPlaneAndACylinder) {
  TestModel model;
  // The plane cuts the cylinder of radius 10 along a generatrix, at the angle a from its tangent plane.
  const VekMathAxis axis;
  VekCylinder* cylinder = model.factory->CreateCylinder(axis, 10, 0, 50, 0, Vek2PI);
  for (const double a : {0.0, 0.4, 1.2}) {
    // At angle 0 of the cylinder, the point (10, 0, z), the tangent plane holds y and z.
    const VekMathVector across(-std::sin(a), std::cos(a), 0);
    // The first direction is that of y turned by a about z, so the angle to the tangent plane is
    // a.
    VekPlane* plane = model.factory->CreatePlane(VekMathPlane(VekMathPoint(10, 0, 0), across, VekMathVector(0, 0, 1)));
    VekPLine* first = model.factory->CreatePLine(plane->CreateParam(0, 5), plane->CreateParam(0, 45), plane);
    // Both lines run through the points (10, 0, z) for z from 5 to 45, as an edge needs.
    VekPLine* second = model.factory->CreatePLine(cylinder->CreateParam(0, 5), cylinder->CreateParam(0, 45), cylinder);
    VekIntCurve* edge =
        VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateIntCurve(first, second);
    ASSERT_NE(edge, nullptr);
    const auto evaluate = [&](short side, short orientation, bool projects, bool isAngle) {
      VekCrvParam start = edge->GetStartLimit(), end = edge->GetEndLimit();
      VekEquationSharpChange f(model.newest, edge, side, first, plane, orientation, second, cylinder, 1, start, end,
                               model.factory->GetToleranceObject());
      f.SetTangentProjection(projects);
      f.SetAngleMode(isAngle);
      // Made after both modes are set, so the copy has to carry them along.
      const std::unique_ptr<VekMathFunctionX> copy(f.Duplicate());
      return copy->Eval(0.5 * (start.GetParam() + end.GetParam()));
    };
    // Without the angle mode the value is the sine: for a = 0.4 about 0.389, against 0.4 in the
    // next line. Only its size is tested here; the sign depends on the side.
    EXPECT_NEAR(std::fabs(evaluate(1, 1, true, false)), std::sin(a), 1e-9);
    EXPECT_NEAR(evaluate(1, 1, false, true), a, 1e-9);
    // At angle 0 the values vanish, and a change of sign would show nothing.
    if (a == 0) continue;
    EXPECT_NEAR(evaluate(-1, 1, true, false), -evaluate(1, 1, true, false), 1e-9);
    // Turning the plane over changes the sign, just as changing the side does.
    EXPECT_NEAR(evaluate(1, -1, false, false), -evaluate(1, 1, false, false), 1e-9);
  }
}
