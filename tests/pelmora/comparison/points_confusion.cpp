// Whether two parameters are one place of a curve or of a surface.
#include <gtest/gtest.h>

#include <cmath>

#include "MakeKnots.h"
#include "RandomCurves.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmVersionLevels.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTolerance.h"
#include "VekTorus.h"
#include "pelmora/comparison/VekConfusionPtOnCrvPtOnCrvCx2.h"
#include "pelmora/comparison/VekConfusionPtOnSurPtOnSurCx2.h"
#include "pelmora/framework/VekConfigurationRef.h"

namespace {

// Decides whether two parameters of a curve or surface count as one place, by the way between them
// on the object and not by their distance in space. The curve helper asks each question under
// three configurations and in both orders, and fails the test if the answers disagree. Tables of
// cases lie just below and above the tolerance; random curves are checked against lengths summed
// from chords. The surface cases deal with seams, poles and a parameter without speed, and the
// last tests rerun one operator after its surface has changed and record both kinds.
struct Model : TestModel {
  const VekMathVector x{0.6, 0.48, 0.64}, y{-0.8, 0.36, 0.48};
  const VekMathPoint o{30, -20, 50};
  // At the newest level, the oldest and one between; the parameters in both orders.
  bool AreConfused(const VekCurve* curve, double a, double b, double tolerance) {
    // This configuration is owned here. It is released after the loops, when the operators that
    // used it are already gone.
    VekSoftwareConfiguration* older = VekCreateSoftwareConfiguration();
    VekSetOzmLevel(older, VekOzmVersionLevel_ConfusionPtOnCrvPtOnCrvMassV3);
    int yes = 0, asked = 0;
    // The cast gives the list a single type; a null configuration stands for the oldest level.
    for (VekSoftwareConfiguration* configuration : {newest, older, static_cast<VekSoftwareConfiguration*>(nullptr)})
      for (const bool swaps : {false, true}) {
        VekConfusionPtOnCrvPtOnCrvCx2 op(configuration, curve->CreateParam(swaps ? b : a),
                                         curve->CreateParam(swaps ? a : b), curve, tolerance);
        op.Run();
        // Six questions are asked in all. Counting both the questions and the yeses lets a mixed
        // result be told from a clear yes or no.
        yes += op.GetConfusion(), ++asked;
      }
    VekSoftwareConfigurationRelease(older, nullptr);
    EXPECT_TRUE(yes == 0 || yes == asked) << "the answer depends on level or order";
    // A mixed result has already been reported as a failure and is returned as no.
    return yes == asked;
  }
};

}  // namespace

TEST(PointConfusion, CountsTheWayAlongTheCurve) {
  Model model;
  const VekMathPlane plane(model.o, model.x, model.y);
  const VekCurve* line = model.factory->CreateLine(model.o, model.o + model.x * 100);
  const VekCurve* circle = model.factory->CreateCircle(10, plane, 0, Vek2PI);
  const VekCurve* tiny = model.factory->CreateCircle(0.01, plane, 0, Vek2PI);
  VekMathSetOfPoints poles(2);
  // The curve covers a length of 10000 while its parameter runs from 0 to 1, so 0.9e-7 in the
  // parameter is 0.0009 in space and 1.1e-7 is 0.0011.
  poles.Set(0, model.o), poles.Set(1, model.o + model.x * 10000);
  const VekCurve* quick = model.factory->CreateNurbsCurve(MakeKnots(1, {0, 1}), 0, poles, nullptr);
  // The parameters of a circle are lengths here, so a full turn ends at the circumference: about
  // 62.8 for the large circle and 0.0628 for the tiny one. That puts the tolerances 0.07 and 0.06
  // on either side of the tiny one.
  const double around = Vek2PI * 10, tinyAround = Vek2PI * 0.01;
  const struct {
    const char* name;
    const VekCurve* curve;
    double a, b, tolerance;
    bool isConfused;
  } cases[] = {
      {"same", circle, 3, 3, 1e-3, true},
      {"close on a line", line, 5, 5.0009, 1e-3, true},
      {"apart on a line", line, 5, 5.0011, 1e-3, false},
      {"close by a parameter that runs quickly", quick, 0.5, 0.5 + 0.9e-7, 1e-3, true},
      {"apart by a parameter that runs quickly", quick, 0.5, 0.5 + 1.1e-7, 1e-3, false},
      {"close on a circle", circle, 3, 3.0009, 1e-3, true},
      {"the two ends of a circle", circle, 0, around, 1e-3, false},
      {"around a circle that is shorter than the tolerance", tiny, 0, tinyAround, 0.07, true},
      {"around a small circle that is longer", tiny, 0, tinyAround, 0.06, false},
  };
  for (const auto& c : cases) EXPECT_EQ(model.AreConfused(c.curve, c.a, c.b, c.tolerance), c.isConfused) << c.name;
}

TEST(PointConfusion, AgreesWithTheLengthOfRandomCurves) {
  Model model;
  // A fixed seed keeps the curves and parameters the same from run to run.
  RandomCurves random(model.factory, 3);
  for (const std::string& kind : RandomCurves::Kinds()) {
    const VekCurve* curve = random.Make(kind);
    const VekCrvLimits limits = curve->GetLimits();
    for (int i = 0; i < 20; ++i) {
      const double a = random.Number(limits.GetLowParam(), limits.GetHighParam());
      // The exponent is drawn evenly from -4 to 0, so gaps from 0.0001 to 1 occur at every order
      // of magnitude, and short and long ways both come up. The minimum keeps b on the curve.
      const double b = std::min(a + std::pow(10, random.Number(-4, 0)), limits.GetHighParam()), tolerance = 0.1;
      double length = 0;
      VekMathPoint before = curve->EvalPoint(curve->CreateParam(a));
      for (int k = 1; k <= 2000; ++k) {
        const VekMathPoint next = curve->EvalPoint(curve->CreateParam(a + (b - a) * k / 2000));
        length += next.DistanceTo(before);
        before = next;
      }
      // The chords only approximate the length, so a length within one percent of the tolerance,
      // between 0.099 and 0.101, cannot decide the case and is skipped.
      if (std::fabs(length - tolerance) < 0.01 * tolerance) continue;
      EXPECT_EQ(model.AreConfused(curve, a, b, tolerance), length < tolerance) << kind << ": " << length;
    }
  }
}

TEST(PointConfusion, KeepsTheTwoSidesOfASeamApart) {
  Model model;
  const VekMathAxis axis(model.o, model.x, model.y, model.x ^ model.y);
  const VekSurface* plane = model.factory->CreatePlane(VekMathPlane(model.o, model.x, model.y));
  const VekSurface* cylinder = model.factory->CreateCylinder(axis, 10, 0, 50, 0, Vek2PI);
  const VekSurface* sphere = model.factory->CreateSphere(axis, 10);
  const VekSurface* smallSphere = model.factory->CreateSphere(axis, 0.01);
  const VekSurface* torus = model.factory->CreateTorus(axis, 30, 0, Vek2PI, 10, 0, Vek2PI);
  // A closed surface whose parameter stands still at the seam.
  VekMathGridOfPoints poles(6, 2);
  // The poles at both ends coincide, which closes the surface. Poles 0 and 1 are also equal, as
  // are 4 and 5, so the first derivative vanishes on both sides of the seam.
  for (int i = 0; i < 6; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(i == 2 ? 30 : 0, i == 3 ? 30 : 0, 10 * j);
  const VekSurface* slow =
      model.factory->CreateNurbsSurface(MakeKnots(3, {0, 1, 2, 3}), MakeKnots(1, {0, 1}), 0, poles, nullptr);
  // On the sphere of radius 10 a full turn is about 62.8 in the first parameter, and the pole lies
  // at about 15.7 in the second.
  const double around = Vek2PI * 10, top = VekPIBY2 * 10;
  // On the plane both steps add up: 0.0005 each way makes about 0.0007, and 0.0008 makes about
  // 0.0011. Over the pole, two places 4e-4 below it are at most 8e-4 apart on the surface and
  // count as one, though their first parameters are almost a turn apart. At the pole itself the
  // first parameter has no effect. On the small sphere no two places are farther apart than 0.01 *
  // pi, about 0.031, which is below 0.1.
  const struct {
    const char* name;
    const VekSurface* surface;
    double ua, va, ub, vb, tolerance;
    bool isConfused;
  } cases[] = {
      {"same", torus, 3, 4, 3, 4, 1e-3, true},
      {"close on a plane", plane, 3, 4, 3.0005, 4.0005, 1e-3, true},
      {"apart on a plane", plane, 3, 4, 3.0008, 4.0008, 1e-3, false},
      {"close on a cylinder", cylinder, 3, 4, 3.0005, 4.0005, 1e-3, true},
      {"across the seam of a cylinder", cylinder, 0, 4, around, 4, 1e-3, false},
      {"close on a sphere", sphere, 3, 4, 3.0005, 4.0005, 1e-3, true},
      {"across the seam of a sphere", sphere, 1e-5, 4, around - 1e-5, 4, 1e-3, false},
      {"over a pole", sphere, 1e-5, top - 4e-4, around - 1e-5, top - 4e-4, 1e-3, true},
      {"at a pole", sphere, 1, top, 40, top, 1e-3, true},
      {"anywhere on a sphere below the tolerance", smallSphere, 0, 0, 0.03, 0.01, 0.1, true},
      {"close on a torus", torus, 3, 4, 3.0004, 4.0004, 1e-3, true},
      {"across the seam of a torus", torus, 0, 4, torus->GetLimits().GetHigh().GetParamU(), 4, 1e-3, false},
      {"across a seam without speed", slow, 0, 0.5, 3, 0.5, 1e-3, false},
  };
  // The torus takes its end from the limits of the surface, so the case does not depend on how its
  // first parameter is scaled.
  for (const auto& c : cases) {
    VekConfusionPtOnSurPtOnSurCx2 op(model.newest, c.surface->CreateParam(c.ua, c.va),
                                     c.surface->CreateParam(c.ub, c.vb), c.surface, c.tolerance);
    op.Run();
    EXPECT_EQ(op.GetConfusion(), c.isConfused) << c.name;
  }
}

TEST(PointConfusion, EndsWhenThePipeBelowGetsWider) {
  Model m;
  VekCylinder* const pipe = m.factory->CreateCylinder(VekMathAxis(), 5, 0, 9, 0, Vek2PI);
  // The ring lies on the pipe by its parameters, so it widens with the pipe although the curve
  // itself is not touched.
  const VekCurve* const ring = m.factory->CreatePLine(pipe->CreateParam(0, 4), pipe->CreateParam(6, 4), pipe);
  // Created once outside the loop, so the second Run must measure again on the changed pipe and
  // not keep its first answer.
  VekConfusionPtOnCrvPtOnCrvCx2 op(m.newest, ring->CreateParam(1), ring->CreateParam(2), ring, 3);
  // One unit of the parameter is 1 / 5 radian. That is a length of 1 at radius 5, within the
  // tolerance of 3, and of 10 at radius 50, beyond it.
  for (const double radius : {5, 50}) {  // a fifth of a radian
    pipe->SetRadius(radius);
    op.Run();
    EXPECT_EQ(op.GetConfusion(), radius == 5);
  }
}

TEST(PointConfusion, IsRecordedAndCompared) {
  // The flag puts the points 0.0005 or 0.002 apart, on either side of the tolerance of 1e-3, so
  // the two recordings differ in their answer.
  CheckReplay("VekConfusionPtOnCrvPtOnCrv", [](bool first) {
    Model model;
    const VekCurve* circle = model.factory->CreateCircle(10, VekMathPlane(model.o, model.x, model.y), 0, Vek2PI);
    VekConfusionPtOnCrvPtOnCrvCx2 op(model.newest, circle->CreateParam(first ? 3.0005 : 3.002), circle->CreateParam(3),
                                     circle, 1e-3);
    op.Run();
  });
  CheckReplay("VekConfusionPtOnSurPtOnSur", [](bool first) {
    Model model;
    const VekSurface* sphere =
        model.factory->CreateSphere(VekMathAxis(model.o, model.x, model.y, model.x ^ model.y), 10);
    // Only the second parameter differs, so the step runs along a meridian, where its length does
    // not shrink towards the pole.
    VekConfusionPtOnSurPtOnSurCx2 op(model.newest, sphere->CreateParam(3, first ? 4.0005 : 4.002),
                                     sphere->CreateParam(3, 4), sphere, 1e-3);
    op.Run();
  });
}
