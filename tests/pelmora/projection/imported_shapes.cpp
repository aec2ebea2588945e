// Curves have the same images on imported shapes, whose control points have three decimals, as on exact ones.

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "ImportedShapes.h"
#include "MakeKnots.h"
#include "RoundedCopy.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathTransformation.h"
#include "VekPCurve.h"
#include "VekSphere.h"
#include "pelmora/analysis/VekMaxCurveCurvature.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/mass/VekMassProperties1D.h"
#include "pelmora/projection/VekProjectionCrvSur.h"
#include "pelmora/projection/VekProjectionPtCrv.h"

// A line above the seam of two patches has its whole image there, though rounding turned their normals apart.
TEST(ImportedShapes, HaveImagesAlongLinesBetweenPatches) {
  const TestModel m;
  for (const double bend : {0., 0.01})  // a flat face, and a trough
    for (int lean = 10; lean < 90; lean += 10) {
      SCOPED_TRACE(testing::Message() << "bend " << bend << ", " << lean << " degrees");
      const double angle = lean * VekDegreeToRadian, cosine = std::cos(angle), sine = std::sin(angle);
      // The profile leans about the x axis and is then rounded to steps of 1e-6 in y and z; x is
      // left alone, as its values here are whole numbers. Face and line both go through it, so
      // they lean alike.
      const auto place = [&](double x, double y, double z) {
        const auto round = [](double value) { return std::round(value * 1e6) / 1e6; };
        return VekMathPoint(x, round(y * cosine - z * sine), round(y * sine + z * cosine));
      };
      // These are pairs of y and z. The double knot at 0.6 splits the five poles into two
      // parabolas that share the pole at y = 0, and both follow z = bend * y * y: at y = -15 and
      // bend 0.01 that is 2.25. The seam is thus smooth until the poles are rounded.
      const double profile[][2] = {{-15, 225 * bend}, {-7.5, 0}, {0, 0}, {5, 0}, {10, 100 * bend}};
      VekMathGridOfPoints points(2, 5);
      for (int j = 0; j < 5; ++j)
        for (const int i : {0, 1}) points(i, j) = place(i ? 40 : -40, profile[j][0], profile[j][1]);
      VekSurface* const face =
          m.factory->CreateNurbsSurface(MakeKnots(1, {0, 1}), MakeKnots(2, {0, 0.6, 1}, {2}), false, points, nullptr);
      VekCurve* const line = m.factory->CreateLine(place(-30, 0, 20), place(30, 0, 20));
      const std::unique_ptr<VekProjectionCrvSur> op(
          VekCreateProjection(m.factory, m.newest, line, nullptr, face, nullptr, nullptr, VekSkillRunNow));
      // The image may come in several pieces, so their lengths are added. The line runs from x =
      // -30 to 30 above the seam, which makes 60; a piece lost at the seam makes the sum too
      // short, and one found twice makes it too long.
      double sum = 0;
      while (op->NextCurve())
        sum += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetPCurve()))->GetLength();
      EXPECT_NEAR(sum, 60, 0.01);
    }
}

// The edge of a gusset lies on its border, which ends in its tip. The surface is so narrow there that rounding leads
// feet far beyond the border.
TEST(ImportedShapes, HaveWholeImagesUpToTheirTip) {
  const TestModel m;
  // The turn is an angle in radians, so the eight values give unrelated directions, and 0 leaves
  // the gusset where it is.
  for (int turn = 0; turn < 8; ++turn) {
    SCOPED_TRACE(turn);
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    const VekMathPoint corners[] = {{0, 0, 40}, {0, 0, 0}, {40, 0, 0}};  // the tip first
    VekMathGridOfPoints points(2, 2);
    for (int j = 0; j < 2; ++j)
      for (const int i : {0, 1}) {
        // For j = 0 the index is 0 whatever i is, so both poles of that row are the tip and the
        // surface shrinks to a point there. For j = 1 it is 1 or 2, the two other corners.
        points(i, j) = place * corners[j * (1 + i)];
        for (int k = 0; k < 3; ++k) points(i, j)[k] = std::round(points(i, j)[k] * 1e4) * 1e-4;
      }
    VekSurface* const gusset =
        m.factory->CreateNurbsSurface(MakeKnots(1, {0, 1}), MakeKnots(1, {0, 1}), false, points, nullptr);
    // The line joins the corners as they were before rounding, while the gusset has the rounded
    // ones. It therefore lies slightly off the border, by less than 1e-4.
    const std::unique_ptr<VekProjectionCrvSur> op(
        VekCreateProjection(m.factory, m.newest, m.factory->CreateLine(place * corners[0], place * corners[1]), nullptr,
                            gusset, nullptr, nullptr, VekSkillRunNow));
    ASSERT_TRUE(op->NextCurve());
    EXPECT_NEAR(std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetPCurve()))->GetLength(), 40,
                5e-3);
    // The edge must come back as one curve of length 40; a second one would mean that it broke
    // near the tip.
    EXPECT_FALSE(op->NextCurve());
  }
}

// Each case runs first on the exact shape and then on its rounded copy, with the same expectations
// for both. A wrong expected value thus fails on the exact shape too, which tells it from an
// effect of rounding.
TEST(ImportedShapes, HaveTheImagesOfExactOnes) {
  const TestModel m;
  // x and y have length 1 and are square to each other, as 1 * 2 + 2 * 1 - 2 * 2 = 0. With thirds
  // in the axes and roots in the centre, few coordinates are round numbers, so rounding really
  // moves the copies.
  const VekMathVector x = VekMathVector(1, 2, 2) * (1. / 3), y = VekMathVector(2, 1, -2) * (1. / 3), z = x ^ y;
  const VekMathPoint centre(std::sqrt(2.), -std::sqrt(30.), std::sqrt(7.));
  const VekMathAxis axis(centre, x, y, z);
  VekSurface *const ball = m.factory->CreateSphere(axis, 20), *const pipe = m.factory->CreateCylinder(axis, 20, -40, 40,
                                                                                                      0, Vek2PI);
  const auto makeLine = [&](const VekMathVector& way) { return m.factory->CreateLine(centre - way, centre + way); };
  const auto makeCircle = [&](double radius) {
    return m.factory->CreateCircle(radius, VekMathPlane(centre + z * 5, x, y), 0, Vek2PI);
  };
  const struct {
    const char* name;
    VekCurve* curve;
    VekSurface* shape;
    int points;
    // A point has a foot on the near side and one on the far side, so lengths count double: the
    // quarter arc of radius 20 is 31.4 long, but 62.8 is expected. The line through the ball has
    // the same two feet all along, hence two points and no curve. On the axis of the pipe no place
    // is nearer than its neighbours, hence nothing.
    double length;
  } cases[] = {{"through a ball", makeLine(x * 40), ball, 2, 0},
               {"along the axis of a pipe", makeLine(z * 20), pipe, 0, 0},
               {"around a pipe", makeCircle(30), pipe, 0, 2 * Vek2PI * 20},  // on both sides
               {"over the poles of a ball", m.factory->CreateCircle(30, VekMathPlane(centre, x, z), 0, Vek2PI), ball, 0,
                2 * Vek2PI * 20},
               {"on a ball, up to its pole", m.factory->CreateCircle(20, VekMathPlane(centre, x, z), 0, VekPIBY2), ball,
                0, Vek2PI * 10}};
  for (const auto& [name, curve, shape, points, length] : cases)
    for (VekSurface* const surface : {shape, MakeRoundedCopy(shape, 1e-3)}) {
      SCOPED_TRACE(testing::Message() << name << ", on a " << surface->IsA());
      const std::unique_ptr<VekProjectionCrvSur> op(
          VekCreateProjection(m.factory, m.newest, curve, nullptr, surface, nullptr, nullptr, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), points);
      double sum = 0;
      while (op->NextCurve()) {
        VekPCurve* const image = op->GetPCurve();
        sum += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(image))->GetLength();
        const std::unique_ptr<VekMaxCurveCurvature> bend(
            VekCreateMaxCurveCurvature(m.factory, m.newest, image, image->GetLimits()));
        bend->Run();
        // The images here are arcs of radius 20, so their greatest curvature is 0.05. A kink or
        // ripple taken over from the rounded poles would raise it even where the length still
        // fits.
        EXPECT_NEAR(bend->GetMaxCurvature(), 1. / 20, 1e-3);
      }
      EXPECT_NEAR(sum, length, 0.01);
    }
}

// Rounding lets the images sway over the seam, from one side of the ball to the other.
TEST(ImportedShapes, HaveWholeImagesAlongTheirSeam) {
  const TestModel m;
  // A quarter turn about the x axis, applied before place, sets the circle upright, so that it
  // runs over the poles of the ball.
  const VekMathTransformation upright(VekPIBY2, VekMathLine(VekMathPoint(), VekMathVector(1, 0, 0)));
  for (int turn = 0; turn < 8; ++turn)
    for (const int arcs : {3, 4}) {
      SCOPED_TRACE(testing::Message() << "turn " << turn << ", " << arcs << " arcs");
      const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
      const std::unique_ptr<VekProjectionCrvSur> op(
          VekCreateProjection(m.factory, m.newest, ImportCircle(m.factory, place * upright, 30, 1e-4, arcs, 1), nullptr,
                              Import(m.factory, place, MakeBall(0, 20)), nullptr, nullptr, VekSkillRunNow));
      double sum = 0;
      while (op->NextCurve())
        sum += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetPCurve()))->GetLength();
      EXPECT_NEAR(sum, 2 * Vek2PI * 20, 0.02);
      // Two poles and the end of the circle cut each side into three pieces, and there are two
      // sides.
      EXPECT_EQ(op->GetNumberOfCurves(), 6);  // on both sides, cut at the poles, and where the circle ends
    }
}

// Where arcs join at a slight kink, both or none of them may have a foot.
TEST(ImportedCircles, HaveTwoFeetOfAPointBesideThem) {
  const TestModel m;
  for (int turn = 0; turn < 8; ++turn)
    for (const double unit : {1e-3, 1e-5})
      for (const double x : {35., -35.}) {
        // The point is 35 from the centre of a circle of radius 25, so its feet are 10 and 60
        // away. The two signs of x put it beside opposite places of the circle, which differ in
        // how near they are to a joint.
        const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
        const std::unique_ptr<VekProjectionPtCrv> feet(
            VekCreateProjection(m.factory, m.newest, m.factory->CreateCartesianPoint(place * VekMathPoint(x, 0, 0)),
                                ImportCircle(m.factory, place, 25, unit), nullptr, VekSkillRunNow));
        EXPECT_EQ(feet->GetNumberOfPoints(), 2) << "turn " << turn << ", " << unit << ", at " << x;
      }
}
