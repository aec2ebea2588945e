// Curvatures, frames and normals at one place, against closed forms.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <string>

#include "MakeKnots.h"
#include "RandomCurves.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathDirection2D.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInputError.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/analysis/VekLocalAnalysis1D.h"
#include "pelmora/analysis/VekLocalAnalysis2D.h"
#include "pelmora/analysis/VekLocalComparison2D.h"
#include "pelmora/analysis/VekMaxCurveCurvature.h"
#include "pelmora/analysis/VekPCrvPatchAnalysis.h"
#include "pelmora/analysis/VekSurNormal.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/mass/VekMathCurvatureFunctionX.h"

namespace {

// An orthonormal right-handed frame away from the origin, so that mixed-up coordinates or a
// forgotten origin show in the results.
const VekMathAxis kAxis(VekMathPoint(3, -7, 11), VekMathVector(0.6, 0.48, 0.64), VekMathVector(-0.8, 0.36, 0.48),
                        VekMathVector(0, -0.8, 0.6));

// Turns ratios from 0 to 1 within the limits into a parameter, so callers need not know the ranges
// of a surface.
VekSurParam At(const VekSurface* surface, double ratioU, double ratioV) {
  VekSurParam param;
  param.SetParam(ratioU, ratioV, surface->GetLimits());
  return param;
}

// An eighth of a sphere of radius 10 whose border at v = 1 is the pole, with parameters from 0 to 1.
VekNurbsSurface* MakeOctant(VekGeoFactory* factory) {
  const VekKnotVector knots = MakeKnots(2, {0, 1});
  const double h = std::sqrt(0.5);
  VekMathGridOfPoints poles(3, 3);
  double weights[9];
  // The poles and weights of a quarter circle as a rational quadratic arc. They serve in u around
  // the axis and, multiplied by those of the profile, in v.
  const double x[3][2] = {{1, 0}, {1, 1}, {0, 1}}, w[3] = {1, h, 1};
  for (int j = 0; j < 3; ++j)
    for (int i = 0; i < 3; ++i) {
      // The profile runs through (10, 0), (10, 10) and (0, 10) as radius and height. In the last
      // row the radius is 0, so its three poles fall on one point, the pole of the sphere.
      const double radius = 10 * (j == 2 ? 0 : 1), height = j == 0 ? 0 : 10;
      poles(i, j) = kAxis.GetOrigin() + kAxis.GetFirstDirection() * (radius * x[i][0]) +
                    kAxis.GetSecondDirection() * (radius * x[i][1]) + kAxis.GetThirdDirection() * height;
      // The index i along u runs fastest, so weight (i, j) stands at 3 j + i.
      weights[3 * j + i] = w[i] * w[j];
    }
  return factory->CreateNurbsSurface(knots, knots, 1, poles, weights);
}

}  // namespace

TEST(LocalAnalysis, PrincipalCurvaturesOfKnownSurfaces) {
  for (const double s : {1.0, 100.0}) {
    TestModel model(s);
    const VekMathAxis axis(kAxis.GetOrigin(), kAxis.GetFirstDirection(), kAxis.GetSecondDirection(),
                           kAxis.GetThirdDirection());
    const VekSurface* torus = model.factory->CreateTorus(axis, 30 * s, 0, Vek2PI, 5 * s, 0, Vek2PI);
    // Lengths grow with s, so curvatures shrink with it. On the outside of the torus they are 1 /
    // (30 + 5) and 1 / 5, both divided by s.
    const struct {
      const char* name;
      const VekSurface* surface;
      double u, v;
      double small, large;  // sizes of the curvatures
    } cases[] = {
        {"plane",
         model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0))), 0.5,
         0.5, 0, 0},
        {"cylinder", model.factory->CreateCylinder(axis, 4 * s, 0, 50 * s, 0, Vek2PI), 0.2, 0.3, 0, 0.25 / s},
        {"sphere", model.factory->CreateSphere(axis, 8 * s), 0.2, 0.6, 0.125 / s, 0.125 / s},
        {"pole", model.factory->CreateSphere(axis, 8 * s), 0.2, 1, 0.125 / s, 0.125 / s},
        {"outer torus", torus, 0.1, 0, 1 / (35 * s), 0.2 / s},
    };
    for (const auto& c : cases) {
      VekLocalAnalysis2D analysis(model.newest, c.surface, At(c.surface, c.u, c.v));
      double low, high;
      analysis.GetMinMaxCurvature(low, high);
      EXPECT_LE(low, high);
      // Compares sizes, as the signs depend on the side to which the normal points.
      const double small = std::min(std::fabs(low), std::fabs(high)), large = std::max(std::fabs(low), std::fabs(high));
      EXPECT_NEAR(small, c.small, 1e-9 / s) << c.name;
      EXPECT_NEAR(large, c.large, 1e-9 / s) << c.name;
      // At the pole just the two principal curvatures are compared.
      if (std::string(c.name) == "pole") continue;
      EXPECT_NEAR(analysis.GetGaussianCurvature(), low * high, 1e-9 / s / s) << c.name;
      EXPECT_NEAR(analysis.GetMeanCurvature(), 0.5 * (low + high), 1e-9 / s) << c.name;
    }
  }
}

TEST(LocalAnalysis, DirectionsAndFormsAgreeOnRandomSurfaces) {
  TestModel model;
  RandomSurfaces random(model.factory, 5);
  for (const std::string& kind : RandomSurfaces::Kinds()) {
    const VekSurface* surface = random.Make(kind);
    VekLocalAnalysis2D analysis(surface, At(surface, 0.5, 0.5));
    // The analysis was made for the middle of the surface, so all that follows also shows that
    // SetParam drops the values of the old place.
    analysis.SetParam(At(surface, 0.37, 0.61));
    double low, high, E, F, G, L, M, N, a, b;
    VekMathVector2D dLow, dHigh;
    VekMathVector low3D, high3D;
    analysis.GetMinMaxCurvaturesAndDirections(low, high, dLow, dHigh, low3D, high3D);
    // Scales the tolerances with the curvatures, and the 1e-6 keeps them above zero where the
    // surface is flat.
    const double unit = std::fabs(low) + std::fabs(high) + 1e-6;
    EXPECT_NEAR(analysis.GetCurvatureAlongDirection(dLow[0], dLow[1]), low, 1e-9 * unit) << kind;
    // The curvature along a direction must not depend on the length of the vector, even at 1e-8.
    EXPECT_NEAR(analysis.GetCurvatureAlongDirection(1e-8 * dHigh[0], 1e-8 * dHigh[1]), high, 1e-9 * unit) << kind;
    EXPECT_NEAR(low3D * high3D, 0, 1e-7) << kind;
    analysis.GetFirstFundamentalForm(E, F, G);
    analysis.GetSecondFundamentalForm(L, M, N);
    // The Gaussian curvature from the two fundamental forms has to equal the product of the
    // principal ones.
    EXPECT_NEAR((L * N - M * M) / (E * G - F * F), low * high, 1e-9 * unit * unit) << kind;
    // A vector of the tangent plane, with something across it.
    VekMathVector Su, Sv, normal;
    surface->EvalFirstDeriv(At(surface, 0.37, 0.61), Su, Sv);
    surface->EvalNormal(At(surface, 0.37, 0.61), normal);
    // The part along the normal is dropped, and the factors 2 and -3 of the two derivatives come
    // back.
    EXPECT_EQ(analysis.ProjectVector(Su * 2 - Sv * 3 + normal * 5, a, b), 1);
    EXPECT_NEAR(a, 2, 1e-8) << kind;
    EXPECT_NEAR(b, -3, 1e-8) << kind;
  }
}

TEST(LocalAnalysis, BesideABorderThatIsAPoint) {
  TestModel model;
  const VekNurbsSurface* octant = MakeOctant(model.factory);
  for (const double u : {0.0, 0.4, 1.0}) {  // the corners lie on two borders
    // The border v = 1 is the pole, where the derivative by u vanishes. The curvatures must still
    // be 1 / 10.
    VekLocalAnalysis2D analysis(model.newest, octant, octant->CreateParam(u, 1));
    double low, high, a = 1, b = 1;
    analysis.GetMinMaxCurvature(low, high);
    EXPECT_NEAR(std::fabs(low), 0.1, 1e-7);
    EXPECT_NEAR(std::fabs(high), 0.1, 1e-7);
    EXPECT_EQ(analysis.IsARegularParam(), 0);
    // With no tangent plane basis at the pole the projection reports 0, and it also resets a,
    // which was 1 before the call.
    EXPECT_EQ(analysis.ProjectVector(VekMathVector(1, 2, 3), a, b), 0);
    EXPECT_EQ(a, 0);
    EXPECT_THROW(analysis.GetSecondFundamentalForm(a, b, low), VekMathInputError::ThrowSmartPtr);
    EXPECT_GT(analysis.GetCurvatureAlongDirection(1, 0), 1e9);  // of no length there

    // The unit normal of a sphere is its point seen from the centre, and so are its derivatives.
    VekSurNormal normal(model.factory, model.newest, octant);
    double n[6][3];
    // The values of v close in on the pole, since the normal has to stay accurate both near it and
    // at it.
    for (const double v : {0.3, 1 - 1e-3, 1 - 1e-7, 1.0}) {
      ASSERT_TRUE(normal.EvalUpToSecondDeriv(n[0], n[1], n[2], n[3], n[4], n[5], u, v));
      VekSurEvalLocal local;
      octant->Eval(octant->CreateParam(u, v), 1 + 2 + 8, local);
      VekMathPoint point;
      VekMathVector d[5];
      local.GetPoint(point);
      local.GetFirstDeriv(d[0], d[1]);
      local.GetSecondDeriv(d[2], d[3], d[4]);
      const VekMathVector truth = VekMathVector(kAxis.GetOrigin(), point) / 10;
      // The normal may point inwards or outwards, so one sign is taken from it and used for the
      // derivatives as well.
      const double side = truth * VekMathVector(n[0]) > 0 ? 1 : -1;
      EXPECT_LT((VekMathVector(n[0]) * side - truth).Norm(), 1e-7) << v;
      // n[0] is the normal itself, so derivative k of the point belongs to n[k + 1].
      for (int k = 0; k < 5; ++k) EXPECT_LT((VekMathVector(n[k + 1]) * side - d[k] / 10).Norm(), 1e-4) << k << " " << v;
    }
  }
}

// The circle that is turned goes on behind the axis.
TEST(LocalAnalysis, NormalWhereAProfileCrossesTheAxis) {
  TestModel model;
  // The arc runs over half a circle, and both its ends lie on the axis of revolution, so they
  // become the two poles of the ball.
  VekCurve* const arc = model.factory->CreateCircle(
      10, VekMathPlane(kAxis.GetOrigin(), kAxis.GetFirstDirection(), kAxis.GetThirdDirection()), -VekPIBY2, VekPIBY2);
  const VekSurface* const ball = model.factory->CreateRevolutionSurface(arc, arc->GetLimits(), kAxis, 0, Vek2PI);
  VekSurNormal normal(model.factory, model.newest, ball);
  for (const double ratio : {0.0, 1.0}) {
    double n[3][3], u, v;
    At(ball, ratio, 0.1).GetParams(u, v);
    ASSERT_TRUE(normal.EvalUpToFirstDeriv(n[0], n[1], n[2], u, v));
    // At both poles the normal lies along the axis, and either sense is accepted.
    EXPECT_NEAR(std::fabs(VekMathVector(n[0]) * kAxis.GetThirdDirection()), 1, 1e-9);
  }
}

// A flat leaf that ends in a thorn: its first rows of poles are a point each.
TEST(LocalAnalysis, NormalAtTheTipOfAThorn) {
  TestModel model;
  // With two or three rows of poles in one point the width grows like the second or third power of
  // the distance from the tip. The cross product of the first derivatives is zero there, so the
  // normal has to be found as a limit.
  for (const int points : {2, 3})
    for (const bool isAtHigh : {false, true}) {
      VekMathGridOfPoints poles(5, 3);
      // Row i is 10 i away from the tip, and its half width is 5 max(0, i + 1 - points): for
      // points = 2 the rows have 0, 0, 5, 10 and 15. isAtHigh reverses the rows, which moves the
      // tip to u = 40.
      for (int i = 0; i < 5; ++i)
        for (int j = 0; j < 3; ++j)
          poles(isAtHigh ? 4 - i : i, j) = kAxis.GetOrigin() + kAxis.GetFirstDirection() * (10. * i) +
                                           kAxis.GetSecondDirection() * (5. * std::max(0, i + 1 - points) * (j - 1));
      const VekSurface* const leaf =
          model.factory->CreateNurbsSurface(MakeKnots(4, {0, 40}), MakeKnots(2, {0, 20}), 0, poles, nullptr);
      VekSurNormal normal(model.factory, model.newest, leaf);
      for (const double u : {0., 1e-6, 1e-3, 0.1, 10.}) {
        double n[3][3];
        ASSERT_TRUE(normal.EvalUpToFirstDeriv(n[0], n[1], n[2], isAtHigh ? 40 - u : u, 7));
        // Reversed rows turn the u direction round and with it the normal, hence the factor -1.
        EXPECT_LT((VekMathVector(n[0]) * (isAtHigh ? -1 : 1) - kAxis.GetThirdDirection()).Norm(), 1e-6) << u;
        // The leaf is flat, so its normal has no derivatives, even where the parametrisation
        // degenerates.
        EXPECT_LT(VekMathVector(n[1]).Norm() + VekMathVector(n[2]).Norm(), 1e-3) << u;
      }
    }
}

TEST(LocalAnalysis, FramesOfCurves) {
  TestModel model;
  const VekMathPlane plane(kAxis.GetOrigin(), kAxis.GetFirstDirection(), kAxis.GetSecondDirection());
  const VekCurve* circle = model.factory->CreateCircle(4, plane);
  VekLocalAnalysis1D analysis(circle, circle->CreateParam(7));
  EXPECT_NEAR(analysis.GetCurvature(), 0.25, 1e-12);
  EXPECT_NEAR(analysis.GetTorsion(), 0, 1e-12);
  // Points from the circle to its centre and is 4 long, so a quarter of it is the unit main
  // normal.
  const VekMathVector inwards(circle->EvalPoint(circle->CreateParam(7)), kAxis.GetOrigin());
  EXPECT_LT((analysis.GetMainNormal() - inwards / 4).Norm(), 1e-12);
  EXPECT_LT((analysis.GetBiNormal() - kAxis.GetThirdDirection()).Norm(), 1e-12);

  // A helix of radius r and pitch p: curvature r / (r^2 + c^2), torsion c / (r^2 + c^2), c the pitch of a radian.
  const VekCurve* helix =
      model.factory->CreateHelix(kAxis, kAxis.GetOrigin() + kAxis.GetFirstDirection() * 5, 12, 0, 10);
  VekLocalAnalysis1D onHelix(model.newest, helix, helix->GetStartLimit());
  onHelix.SetParam(helix->CreateParam(0.5 * (helix->GetStartLimit().GetParam() + helix->GetEndLimit().GetParam())));
  // Here c = 1.91 and square = 28.65, which gives a curvature of 0.1745 and a torsion of 0.0667.
  // The torsion is compared by size, so the hand of the helix does not matter.
  const double c = 12 / Vek2PI, square = 25 + c * c;
  EXPECT_NEAR(onHelix.GetCurvature(), 5 / square, 1e-9);
  EXPECT_NEAR(std::fabs(onHelix.GetTorsion()), c / square, 1e-9);

  const VekCurve* line = model.factory->CreateLine(VekMathPoint(1, 2, 3), VekMathPoint(5, 7, 9));
  VekLocalAnalysis1D onLine(line, line->CreateParam(1));
  // A straight line has no main normal. The results are an exact 0 and a zero vector instead of a
  // division by zero, and the place counts as not regular.
  EXPECT_EQ(onLine.GetCurvature(), 0);
  EXPECT_EQ(onLine.IsARegularParam(), 0);
  EXPECT_EQ(onLine.GetMainNormal().Norm(), 0);
  // A spline bends by rounding where it is straight.
  VekMathSetOfPointsND points(3);
  for (int k = 0; k < 5; ++k) {
    // The points lie on one line, but in coordinates that are not exact in binary.
    const double point[] = {7.1 * k, 3.3 * k + 0.1, 2.7 * k};
    points.AddPoint(point);
  }
  const VekCurve* const spline = model.factory->CreateSpline(points);
  for (const double at : {0.2, 0.5, 0.7}) {
    VekCrvParam param;
    param.SetParam(at, spline->GetLimits());
    VekLocalAnalysis1D onSpline(spline, param);
    // Exact zeros are expected: a curvature that is just rounding must not be taken for a bend and
    // give a torsion or a direction.
    EXPECT_EQ(onSpline.GetTorsion(), 0);
    EXPECT_EQ(onSpline.GetBiNormal().Norm(), 0);
  }
}

TEST(LocalAnalysis, LooksAgainWhenThePipeGetsWider) {
  TestModel model;
  VekCylinder* const pipe = model.factory->CreateCylinder(kAxis, 5, 0, 9, 0, Vek2PI);
  const VekCurve* const ring = model.factory->CreatePLine(pipe->CreateParam(1, 4), pipe->CreateParam(6, 4), pipe);
  // Both analyses are made once, before the loop, so they have to notice that the radius of the
  // pipe changes under them.
  VekLocalAnalysis1D ofRing(ring, ring->CreateParam(3));
  VekLocalAnalysis2D ofPipe(pipe, pipe->CreateParam(3, 4));
  for (const double radius : {5, 10}) {
    pipe->SetRadius(radius);
    // The ring goes once around in u, so it bends by 1 / radius: 0.2 at first and 0.1 after the
    // change. The mean curvature is half of that, as the pipe is straight along its axis.
    EXPECT_NEAR(ofRing.GetCurvature(), 1 / radius, 1e-12);
    EXPECT_NEAR(std::fabs(ofPipe.GetMeanCurvature()), 0.5 / radius, 1e-12);
    EXPECT_NEAR(std::fabs(ofPipe.GetCurvatureAlongDirection(1, 0)), 1 / radius, 1e-12);
  }
}

TEST(LocalAnalysis, StretchAgainstAnotherSurface) {
  TestModel model;
  VekPlane* plane = model.factory->CreatePlane(VekMathPlane());
  VekCylinder* cylinder = model.factory->CreateCylinder(kAxis, 4, 0, 50, 0, 5);
  VekLocalComparison2D comparison(model.newest, plane, cylinder, cylinder->CreateParam(3, 4));
  EXPECT_NEAR(comparison.GetDeformation(), 1, 1e-12);  // a cylinder unrolls
  VekNurbsSurface* octant = MakeOctant(model.factory);
  comparison.SetReferenceSurface(octant);
  EXPECT_LT(comparison.GetDeformation(), 0.5);
  comparison.SetReferenceSurface(nullptr);
  // Without a reference surface there is nothing to compare with, and the result is exactly 1.
  EXPECT_EQ(comparison.GetDeformation(), 1);
}

// A screw thread around an oval pipe turns to the other side just where the pipe is sharpest, at the end of its long
// axis. On either side of that place the curvature has another sign.
TEST(CurveCurvature, TheLargestOneWhereACurveChangesSides) {
  TestModel model;
  constexpr double kLong = 40, kShort = 10, kHeight = 5, kTurn = 1;
  VekCurve* const oval = model.factory->CreateEllipse(kLong, kShort, VekMathPlane(), -kTurn, kTurn);
  VekSurface* const pipe =
      model.factory->CreateTabulatedCylinder(oval, oval->GetLimits(), VekMathDirection(0, 0, 1), -kHeight, kHeight);
  const VekSurLimits limits = pipe->GetLimits();
  const VekPCurve* const thread = model.factory->CreatePLine(limits.GetLow(), limits.GetHigh(), pipe);
  // The height gained for each radian. At the end of the long axis the speed is (0, 10, 5) and the
  // second derivative (-40, 0, 0), so the curvature is 40 / (100 + 25) = 0.32.
  const double rise = kHeight / kTurn;
  // The place looked for lies halfway along the whole thread. Moving the end of the search puts it
  // at a different share of the range: 0.94 for 0.53, 0.83 for 0.6, 0.81 for 0.62 and 0.5 for 1.
  for (const double end : {0.53, 0.6, 0.62, 1.})
    for (const short side : {-1, 1}) {
      VekCrvParam last;
      last.SetParam(end, thread->GetLimits());
      const std::unique_ptr<VekMaxCurveCurvature> search(VekCreateMaxCurveCurvature(
          model.factory, model.newest, thread, VekCrvLimits(thread->GetStartLimit(), last), side));
      search->Run();
      // Both sides have to find the same positive value, since the curvature takes either sign
      // next to that place.
      EXPECT_NEAR(search->GetMaxCurvature(), kLong / (kShort * kShort + rise * rise), 1e-4) << end << " " << side;
    }
}

TEST(CurveCurvature, TheLargestOneBetweenLimits) {
  TestModel model;
  const VekMathPlane plane(kAxis.GetOrigin(), kAxis.GetFirstDirection(), kAxis.GetSecondDirection());
  // a / b^2 at the ends of the long axis.
  const VekCurve* ellipse = model.factory->CreateEllipse(10, 4, plane, -1, 2);
  const std::unique_ptr<VekMaxCurveCurvature> search(
      VekCreateMaxCurveCurvature(model.factory, model.newest, ellipse, ellipse->GetLimits()));
  search->Run();
  EXPECT_NEAR(search->GetMaxCurvature(), 10. / 16, 1e-8);
  VekCrvParam place;
  search->GetMaxCurvatureParam(place);
  // That end of the long axis is 10 away from the centre.
  EXPECT_NEAR(ellipse->EvalPoint(place).DistanceTo(kAxis.GetOrigin()), 10, 1e-6);

  // Dense sampling finds nothing larger, knots with jumps included.
  RandomCurves random(model.factory, 8);
  for (const std::string kind : {"NURBS", "rational NURBS", "long NURBS", "spline", "line"})
    for (int i = 0; i < 5; ++i) {
      const VekCurve* curve = random.Make(kind);
      const std::unique_ptr<VekMaxCurveCurvature> op(
          VekCreateMaxCurveCurvature(model.factory, model.newest, curve, curve->GetLimits()));
      op->Run();
      double sampled = 0;
      for (int k = 0; k <= 5000; ++k) {
        VekCrvParam param;
        param.SetParam(k / 5000., curve->GetLimits());
        VekLocalAnalysis1D analysis(curve, param);
        sampled = std::max(sampled, analysis.GetCurvature());
      }
      // The search may fall short of the best of 5001 samples by rounding alone.
      EXPECT_GE(op->GetMaxCurvature(), sampled * (1 - 1e-9) - 1e-14) << kind;
      op->GetMaxCurvatureParam(place);
      // The place that is reported has to give the value that is reported.
      EXPECT_NEAR(VekLocalAnalysis1D(curve, place).GetCurvature(), op->GetMaxCurvature(), 1e-9 * sampled + 1e-12);
    }

  // A cusp in the middle, and a turn that is nearly one.
  for (const double apart : {0., 1e-4}) {
    // With apart = 0 the derivative vanishes at t = 0.5, which makes the cusp. With 1e-4 the speed
    // there is 1.5e-4 and the second derivative 60 across it, so the curvature is finite but about
    // 60 / 2.25e-8 = 2.7e9.
    const VekMathPoint poles[] = {{0, 0, 0}, {10 + apart, 10, 0}, {-apart, 10, 0}, {10, 0, 0}};
    const VekCurve* const curve =
        model.factory->CreateNurbsCurve(MakeKnots(3, {0, 1}), 0, VekMathSetOfPoints(poles, 4), nullptr);
    const std::unique_ptr<VekMaxCurveCurvature> op(
        VekCreateMaxCurveCurvature(model.factory, model.newest, curve, curve->GetLimits()));
    op->Run();
    EXPECT_GT(op->GetMaxCurvature(), 1e6);
    op->GetMaxCurvatureParam(place);
    EXPECT_NEAR(place.GetParam(), 0.5, 1e-6);
  }

  // Across a surface that is flat up to a knot and a parabola from there on.
  VekMathGridOfPoints poles(4, 2);
  // The middle poles lie at the means of neighbouring knots, which makes x equal to u for degree
  // 2.
  constexpr double kKnot = 13.37, kX[] = {0, kKnot / 2, (kKnot + 20) / 2, 20};
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(kX[i], 10 * j, i == 3 ? 10 : 0);
  VekSurface* const bent =
      model.factory->CreateNurbsSurface(MakeKnots(2, {0, kKnot, 20}), MakeKnots(1, {0, 10}), 0, poles, nullptr);
  const VekCurve* const across = model.factory->CreatePLine(bent->CreateParam(0, 5), bent->CreateParam(20, 5), bent);
  const std::unique_ptr<VekMaxCurveCurvature> jump(
      VekCreateMaxCurveCurvature(model.factory, model.newest, across, across->GetLimits()));
  jump->Run();
  // From the knot on the height is 10 ((x - 13.37) / 6.63)^2. Its curvature is largest right at
  // the knot, 20 / 43.96 = 0.455, and just before it is 0, so the search has to look at the knot
  // from its far side too.
  EXPECT_NEAR(jump->GetMaxCurvature(), 20 / ((20 - kKnot) * (20 - kKnot)), 1e-8);

  // A counter-clockwise circle turns left.
  VekPlane* support = model.factory->CreatePlane(plane);
  const VekPCurve* pcircle = model.factory->CreatePCircle(5, support->CreateParam(1, 2), 0, 3, support);
  for (const short side : {1, -1}) {
    const std::unique_ptr<VekMaxCurveCurvature> op(
        VekCreateMaxCurveCurvature(model.factory, model.newest, pcircle, pcircle->GetLimits(), side));
    op->Run();
    // With a side the curvature carries a sign: the same arc has 0.2 seen from one side and -0.2
    // from the other.
    EXPECT_NEAR(op->GetMaxCurvature(), 0.2 * side, 1e-9);
  }

  // A circle around a cylinder turns to neither side, whatever rounding says.
  const VekMathVector first(0.36, 0.48, 0.8), second(0.8, -0.6, 0);
  VekSurface* const cylinder =
      model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), first, second, first ^ second), 20, 0, 50, 0, Vek2PI);
  // The line runs around at constant height. It bends along the normal of the cylinder alone,
  // which leaves no curvature within the surface.
  const VekPCurve* const around =
      model.factory->CreatePLine(cylinder->CreateParam(1, 10), cylinder->CreateParam(100, 10), cylinder);
  const VekMathCurvatureFunctionX curvature(model.newest, around, around->GetToleranceObject(), 1);
  // Rounding would give tiny values of either sign, so the test asks for an exact 0 at each place.
  for (int t = 0; t < 99; ++t) EXPECT_EQ(curvature.Eval(t), 0) << t;
}

TEST(CurveOnPatches, PassagesThroughAGridOfPatches) {
  TestModel model;
  // 4 x 4 patches of 10 units each.
  const VekKnotVector knots = MakeKnots(1, {0, 10, 20, 30, 40});
  VekMathGridOfPoints poles(5, 5);
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 5; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, (i * j) % 3);
  VekNurbsSurface* surface = model.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  // Patches are counted from 1, and a passage is one stay of the curve in a patch. Out and back
  // crosses u = 10 twice and so has two passages in the first patch. A curve that meets a border
  // or a corner in one point does not enter the patches beside it.
  const struct {
    const char* name;
    std::vector<std::pair<double, double>> points;
    std::vector<std::array<int, 3>> patches;  // iu, iv, passages
  } cases[] = {
      {"inside one", {{1, 1}, {8, 9}}, {{1, 1, 1}}},
      {"across one border", {{1, 1}, {18, 1}}, {{1, 1, 1}, {2, 1, 1}}},
      {"through a corner", {{1, 1}, {19, 19}}, {{1, 1, 1}, {2, 2, 1}}},
      {"out and back", {{5, 5}, {12, 6}, {5, 7}}, {{1, 1, 2}, {2, 1, 1}}},
      {"touching a border", {{5, 5}, {10, 6}, {5, 7}}, {{1, 1, 1}}},
  };
  for (const auto& c : cases) {
    VekPCurve* pcurve;
    if (c.points.size() == 2) {
      pcurve = model.factory->CreatePLine(surface->CreateParam(c.points[0].first, c.points[0].second),
                                          surface->CreateParam(c.points[1].first, c.points[1].second), surface);
    } else {  // an arc through the middle point, which is the one farthest in u
      VekMathSetOfPointsND points(2);
      for (int i = 0; i <= 40; ++i) {
        const double t = i / 20. - 1;
        // t runs from -1 to 1. For out and back u is 12 - 7 t t, so it goes from 5 to 12 and back,
        // while v rises steadily from 5 to 7.
        const double row[] = {c.points[1].first - (c.points[1].first - c.points[0].first) * t * t,
                              c.points[1].second + t};
        points.AddPoint(row);
      }
      pcurve = model.factory->CreatePSpline(points, 0, 1, surface);
    }
    const std::unique_ptr<VekPCrvPatchAnalysis> analysis(
        VekCreatePCrvPatchAnalysis(model.newest, *pcurve, pcurve->GetLimits()));
    EXPECT_EQ(analysis->Run(), 0);
    ASSERT_EQ(analysis->GetNumberOfPatches(), static_cast<int>(c.patches.size())) << c.name;
    double covered = 0;
    for (int i = 0; i < analysis->GetNumberOfPatches(); ++i) {
      int iu, iv;
      const int passages = analysis->GetPatch(i, iu, iv);
      // The order of the patches is compared too. Patches and passages are asked for by indices
      // from 0, while iu and iv count from 1.
      EXPECT_EQ((std::array<int, 3>{iu, iv, passages}), c.patches[i]) << c.name;
      for (int j = 0; j < passages; ++j) {
        VekCrvLimits limits;
        ASSERT_EQ(analysis->GetCurveLimits(i, j, limits), 0);
        covered += limits.GetHighParam() - limits.GetLowParam();
      }
    }
    // The passages together have to be as long as the whole curve, which shows missing and doubled
    // pieces.
    EXPECT_NEAR(covered, pcurve->GetLimits().GetHighParam() - pcurve->GetLimits().GetLowParam(), 1e-9) << c.name;
  }
  CheckReplay("VekPCrvPatchAnalysis", [&](bool first) {
    const VekPCurve* const line =
        model.factory->CreatePLine(surface->CreateParam(1, 1), surface->CreateParam(18, first ? 1 : 15), surface);
    const std::unique_ptr<VekPCrvPatchAnalysis> analysis(
        VekCreatePCrvPatchAnalysis(model.newest, *line, line->GetLimits()));
    analysis->Run();
  });
}

TEST(LocalAnalysis, Replay) {
  TestModel model;
  const VekSurface* torus = model.factory->CreateTorus(kAxis, 30, 0, Vek2PI, 5, 0, Vek2PI);
  CheckReplay("VekLocalAnalysis2DImpl", [&](bool first) {
    // The place at 0.1 is on the outer half of the torus and that at 0.3 on the inner half, so the
    // Gaussian curvature changes its sign between the two inputs.
    VekLocalAnalysis2D analysis(model.newest, torus, At(torus, 0.2, first ? 0.1 : 0.3));
    analysis.GetGaussianCurvature();
  });
  const VekMathPlane plane(kAxis.GetOrigin(), kAxis.GetFirstDirection(), kAxis.GetSecondDirection());
  const VekCurve* ellipse = model.factory->CreateEllipse(10, 4, plane, -1, 2);
  CheckReplay("VekLocalAnalysis1DImpl", [&](bool first) {
    VekLocalAnalysis1D analysis(model.newest, ellipse, ellipse->CreateParam(first ? 1 : 2));
    analysis.GetCurvature();
  });
  CheckReplay("VekMaxCurveCurvatureCx2", [&](bool first) {
    // One input searches the whole arc and the other just the last 3 units of its parameter, so
    // the limits differ while the curve is the same.
    const VekCrvLimits limits = ellipse->GetLimits();
    const std::unique_ptr<VekMaxCurveCurvature> op(VekCreateMaxCurveCurvature(
        model.factory, model.newest, ellipse,
        first ? limits : VekCrvLimits(ellipse->CreateParam(limits.GetHighParam() - 3), limits.GetHigh())));
    op->Run();
  });
}
