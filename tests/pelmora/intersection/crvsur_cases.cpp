// Known meetings of curves and surfaces: closed forms, seams and poles, stretches that lie on the surface.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathTrigonometricX.h"
#include "VekMathVector2D.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCircle.h"
#include "VekPCurve.h"
#include "VekPCurveEquation.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "VekTorus.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

namespace {

using Operator = std::unique_ptr<VekIntersectionCrvSur>;

// Unit directions that carry no scale. Places go through Model::P, while these turn frames or are
// multiplied by a plain length, so in a scaled model such a length has to be scaled by hand.
const VekMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// Builds the inputs and runs the operator for the tests below. P scales positions, but radii,
// heights and parameter limits handed straight to the factory stay as written, so a test over
// several scales multiplies those itself, as TouchesOnSeams does.
struct Model : TestModel {
  using TestModel::TestModel;
  VekMathPoint P(double x, double y, double z) const { return VekMathPoint(s * x, s * y, s * z); }
  // The size is half a side: 100 gives limits from -100 to 100 in both directions, times the
  // scale. Tests that cross a border rely on this, such as a line at x = 120 that has to miss.
  VekPlane* Plane(double size = 100) {
    VekPlane* plane = factory->CreatePlane(VekMathPlane(P(0, 0, 0), kX, kY));
    plane->SetLimits(VekSurLimits(-size * s, -size * s, size * s, size * s, plane->GetParamReference()));
    return plane;
  }
  VekLine* Line(const VekMathPoint& a, const VekMathPoint& b) const { return factory->CreateLine(a, b); }
  // The operator has finished when this returns, so it suits default settings only. A test that
  // needs a tolerance, a search box, limits or other switches creates its operator with
  // VekSkillUnrun, sets them and calls Run itself. The returned pointer owns the operator, while
  // curve and surface stay plain pointers.
  Operator Run(VekCurve* curve, VekSurface* surface) const {
    return Operator(VekCreateIntersection(factory, newest, curve, surface, VekSkillRunNow));
  }
};

}  // namespace

// A stretch from `from` to `to`, whose p-curve follows the curve from end to end.
static void ExpectStretch(const Model& model, VekIntersectionCrvSur& op, VekCurve* curve, double from, double to) {
  // The operator must already stand on a solution through NextCurve, because the boundaries, the
  // p-curve and the edge curve are read from the current one. A failed ASSERT in here leaves only
  // this helper, so the calling test goes on with its next check.
  const double tolerance = model.factory->GetResolution();
  VekCrvParam start, end;
  op.GetCurveBoundaries(start, end);
  EXPECT_NEAR(start.GetParam(), from, tolerance);
  EXPECT_NEAR(end.GetParam(), to, tolerance);
  VekPCurve* const pcurve = op.GetPCurve();
  ASSERT_NE(pcurve, nullptr);
  const VekCrvLimits limits = pcurve->GetLimits();
  // Takes 41 places at equal shares of both parameter ranges and keeps the widest distance. This
  // checks the pace as well as the shape: at i = 10 a quarter of the p-curve's range has to land
  // where a quarter of the stretch does, so an image of the right shape with another
  // parametrization fails.
  const auto getGap = [&](bool isReversed) {
    double gap = 0;
    for (int i = 0; i <= 40; ++i) {
      VekCrvParam on, w;
      on.SetParam(isReversed ? 1 - i / 40.0 : i / 40.0, limits), w.SetParam(i / 40.0, start, end);
      gap = std::max(gap, pcurve->EvalPoint(on).DistanceTo(curve->EvalPoint(w)));
    }
    return gap;
  };
  const bool isCircle = pcurve->IsATypeOf(VekPCircle::kType);  // these may run backwards
  // A circle passes if either direction fits from end to end. For other p-curves a reversed image
  // is an error, and only the forward gap counts.
  EXPECT_LE(isCircle ? std::min(getGap(false), getGap(true)) : getGap(false), 1.1 * tolerance);
  VekEdgeCurve* const edge = op.GetEdgeCurve();
  ASSERT_NE(edge, nullptr);
  EXPECT_LE(edge->GetMaxGap(), 1.1 * tolerance);
}

TEST(CurveSurface, LinesAndPlanes) {
  // The heights in the table grow with the model, and 5e-4 has to count as lying in the plane
  // while 2e-3 does not. That holds at all three scales only if the factory's resolution grows
  // along with them.
  for (const double scale : {1.0, 1e-3, 1e3}) {
    Model model(scale);
    VekPlane* plane = model.Plane();
    // Parameters are lengths from the start of the line, so the line from x = -150 is on the plane
    // from 50 to 250. The last case is tilted by a hundredth of a degree: its ends are 0.0087 off
    // the plane and it stays within 0.001 for about 5.7 on either side of the middle, yet it has
    // to give one point at 50 and no stretch.
    const struct {
      VekMathPoint a, b;
      int points, curves;
      double from, to;  // the place, or the stretch
    } cases[] = {
        {model.P(0, 0, -5), model.P(0, 0, 5), 1, 0, 5, 0},  // through
        {model.P(3, 0, 0), model.P(0, 0, 5), 1, 0, 0, 0},   // starts on it
        {model.P(0, 0, 1), model.P(9, 0, 5), 0, 0, 0, 0},   // ends above it
        {model.P(0, 0, -5), model.P(0, 0, -1), 0, 0, 0, 0},
        {model.P(-50, 0, 0), model.P(50, 0, 0), 0, 1, 0, 100},  // lies in it
        {model.P(50, 0, 0), model.P(150, 0, 0), 0, 1, 0, 50},   // and leaves it
        {model.P(-150, 0, 0), model.P(150, 0, 0), 0, 1, 50, 250},
        {model.P(-50, 0, 5e-4), model.P(50, 0, 5e-4), 0, 1, 0, 100},  // within the tolerance
        {model.P(-50, 0, 2e-3), model.P(50, 0, 2e-3), 0, 0, 0, 0},
        {model.P(120, 0, -5), model.P(120, 0, 5), 0, 0, 0, 0},  // beside its limits
        {model.P(-50, 0, -50 * std::tan(VekPI / 18000)), model.P(50, 0, 50 * std::tan(VekPI / 18000)), 1, 0, 50, 0},
    };
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << "scale " << scale << ", case " << &c - cases);
      VekLine* line = model.Line(c.a, c.b);
      const Operator op = model.Run(line, plane);
      // The counts are asserted before the walks, since a loop over no solutions would pass
      // without checking anything. NextPoint and NextCurve each step to the first solution on
      // their first call.
      ASSERT_EQ(op->GetNumberOfPoints(), c.points);
      ASSERT_EQ(op->GetNumberOfCurves(), c.curves);
      while (op->NextPoint()) EXPECT_NEAR(op->GetCurveParam().GetParam(), c.from * scale, 1e-6 * scale);
      while (op->NextCurve()) ExpectStretch(model, *op, line, c.from * scale, c.to * scale);
    }
  }
}

TEST(CurveSurface, CirclesOnPlanesAndCylinders) {
  Model model;
  const VekMathAxis axis(model.P(0, 0, 0), kX, kY, kZ);
  VekPlane* plane = model.Plane();
  VekCylinder* cylinder = model.factory->CreateCylinder(axis, 10, -20, 20, 0, Vek2PI);
  // Turning the second axis makes the circle run the other way round. An angle of 2.5 gives an
  // open arc, and the full turn begins and ends on the seam of the cylinder, which still must not
  // split it.
  for (const bool isTurned : {false, true})
    for (const double angle : {Vek2PI, 2.5}) {
      VekCircle* flat =
          model.factory->CreateCircle(10, VekMathPlane(model.P(0, 0, 0), kX, isTurned ? -kY : kY), 0, angle);
      for (VekSurface* surface : {static_cast<VekSurface*>(plane), static_cast<VekSurface*>(cylinder)}) {
        const Operator op = model.Run(flat, surface);
        EXPECT_EQ(op->GetNumberOfPoints(), 0);
        ASSERT_EQ(op->GetNumberOfCurves(), 1);
        ASSERT_TRUE(op->NextCurve());
        ExpectStretch(model, *op, flat, 0, 10 * angle);
        // In the parameters of a plane the circle stays a circle. On the cylinder it is a line of
        // constant height, so its image has to be of another type.
        EXPECT_EQ(op->GetPCurve()->IsATypeOf(VekPCircle::kType), surface == plane);
      }
    }
  // Touches the plane in one point; dips into it by a hair and crosses it three resolutions apart.
  for (const double depth : {0.0, 1.5e-3 * 1.5e-3 / 20}) {
    // A circle of radius 10 that sinks by d below the plane cuts it at sqrt(2 * 10 * d) on either
    // side of its lowest place. With d = 1.5e-3² / 20 that is 1.5e-3, so the two crossings are
    // 3e-3 apart and have to stay two points.
    VekCircle* upright = model.factory->CreateCircle(10, VekMathPlane(model.P(0, 0, 10 - depth), kX, kZ));
    const Operator op = model.Run(upright, plane);
    EXPECT_EQ(op->GetNumberOfPoints(), depth > 0 ? 2 : 1);
    while (op->NextPoint()) {
      // The lowest place is at three quarters of the turn, and parameters are arc lengths: 10 *
      // 3π/2 = 15π. The absolute value lets one check serve the crossing before it and the one
      // behind it.
      EXPECT_NEAR(std::fabs(op->GetCurveParam().GetParam() - 15 * VekPI), depth > 0 ? 1.5e-3 : 0, 1e-6);
      EXPECT_EQ(op->GetPointSign(), 5);
    }
  }
}

// Lines and circles on whole numbers: through axes, centres, seams and borders, tangent, apart; and those that lie on
// the surface. A search in a box that holds everything takes no short cut.
// As on the bevel of a chamfer, and on planes that were scaled or mirrored.
TEST(CurveSurface, CirclesOnPlanesWhoseParametersAreNoLengths) {
  Model model;
  const VekSurNaturalMap maps[][2] = {{{2, 0}, {2, 0}}, {{0.5, 3}, {2, -1}}, {{-1, 0}, {1, 0}}};
  for (const auto& [u, v] : maps)
    for (const double end : {2.5, 1 + Vek2PI}) {
      // The same plane in space with other parameters. ExpectStretch compares places in space at
      // equal shares, so an image that ignores the maps would drift away from the circle.
      VekPlane* const plane = VekMakeGeometry<VekPlane>(model.factory, VekMathPlane(model.P(0, 0, 0), kX, kY), u, v);
      VekCurve* const circle = model.factory->CreateCircle(10, VekMathPlane(model.P(5, 0, 0), kX, kY), 1, end);
      const Operator op = model.Run(circle, plane);
      ASSERT_TRUE(op->NextCurve());
      // The arc begins at the angle 1, not at 0, so with radius 10 the stretch starts at 10. For
      // the end 1 + 2π it is a whole turn that closes away from angle 0.
      ExpectStretch(model, *op, circle, 10, 10 * end);
    }
}

// Runs each pair twice, once in the ordinary way and once with a search box set, and takes the
// search as the reference. Number of solutions, their order, their parameters and the kind of each
// stretch must agree.
TEST(CurveSurface, ClosedFormsAnswerAsTheSearchDoes) {
  Model model;
  // The fixed seed repeats the same cases on each run. Every case depends on all draws before it,
  // so one more call of number or place changes everything that follows.
  std::mt19937 random(7);
  const auto number = [&](int least, int most) { return std::uniform_int_distribution(least, most)(random); };
  const auto place = [&] { return model.P(number(-6, 6), number(-6, 6), number(-6, 6)); };
  const VekMathAxis axis(model.P(0, 0, 0), kX, kY, kZ);
  // Whole surfaces stand beside pieces of the same kind, so that lines and circles on whole
  // numbers meet borders as well as seams and poles. The index in this list is what the trace
  // prints on a failure.
  VekSurface* const surfaces[] = {model.Plane(5),
                                  model.factory->CreateCylinder(axis, 3, -4, 4, 0, Vek2PI),
                                  model.factory->CreateCylinder(axis, 3, -4, 4, 1, 4),
                                  model.factory->CreateCone(axis, 3, VekPI / 4, 0, Vek2PI, -4, 4),
                                  model.factory->CreateSphere(axis, 5),
                                  model.factory->CreateSphere(axis, 5, VekPIBY2, VekPI, 0, 1),
                                  model.factory->CreateTorus(axis, 4, 0, Vek2PI, 2, 0, Vek2PI),
                                  model.factory->CreateTorus(axis, 4, 1, 4, 2, VekPIBY2, 5)};
  const VekMathBox everything({-1e9, -1e9, -1e9}, {1e9, 1e9, 1e9});
  constexpr int kRuns = 150, kLying = 6;
  for (VekSurface* const& surface : surfaces)
    for (int run = 0; run < kRuns; ++run) {
      const VekMathPoint from = place(), to = place();
      // Two equal places give a line without length and no direction for the plane of a circle, so
      // the run is left out.
      if (from.DistanceTo(to) == 0) continue;
      VekMathVector first, second;
      VekMathFrameOf(to - from, first, second);
      // Odd runs take a line and even runs an arc around the first place. The arc spans 1 to 6
      // radians, which is less than 2π, so it is never closed.
      VekCurve* curve =
          run % 2 ? static_cast<VekCurve*>(model.Line(from, to))
                  : model.factory->CreateCircle(number(1, 6), VekMathPlane(from, first, second), 0, number(1, 6));
      // The first runs replace the random curve by an isoparametric curve of the surface itself,
      // in turn in both directions. Random curves would hardly ever lie on the surface. Shares
      // from 1/8 to 7/8 keep these curves off its borders.
      if (run < kLying) {
        VekSurParam at;
        at.SetParam(number(1, 7) / 8.0, number(1, 7) / 8.0, surface->GetLimits());
        curve = surface->CreateIsoParametricCurve(1 + run % 2, at, model.factory);
      }
      SCOPED_TRACE(testing::Message() << "surface " << &surface - surfaces << ", run " << run);
      // The second operator is created without running, because the search box has to be in place
      // before Run.
      const Operator fast = model.Run(curve, surface),
                     searching(VekCreateIntersection(model.factory, model.newest, curve, surface, VekSkillUnrun));
      searching->SetSearchBox(everything);
      searching->Run();
      ASSERT_EQ(fast->GetNumberOfPoints(), searching->GetNumberOfPoints());
      ASSERT_EQ(fast->GetNumberOfCurves(), searching->GetNumberOfCurves());
      // Solutions are compared pair by pair, so both ways have to deliver them in the same order.
      // The parameters must agree far more closely than the resolution, while the place on the
      // surface only has to be within the resolution of the curve.
      while (fast->NextPoint() && searching->NextPoint()) {
        EXPECT_NEAR(fast->GetCurveParam().GetParam(), searching->GetCurveParam().GetParam(), 1e-7);
        EXPECT_LT(surface->EvalPoint(fast->GetSurfaceParam()).DistanceTo(curve->EvalPoint(fast->GetCurveParam())),
                  model.factory->GetResolution());
      }
      while (fast->NextCurve() && searching->NextCurve()) {
        EXPECT_EQ(fast->IsLinearSol(), searching->IsLinearSol());
        EXPECT_NEAR(fast->GetCurveBoundaries().GetLowParam(), searching->GetCurveBoundaries().GetLowParam(), 1e-7);
        // The boundaries found by the search serve as the expected ones, so the fast answer is
        // tested against them and its p-curve against the curve itself.
        ExpectStretch(model, *fast, curve, searching->GetCurveBoundaries().GetLowParam(),
                      searching->GetCurveBoundaries().GetHighParam());
      }
    }
}

// Lines that touch a torus where both seams cross come near each of them for long. And a meridian on the seam of a ball
// goes from pole to pole on both sides.
TEST(CurveSurface, SeamsPartNeitherTouchesNorStretches) {
  Model model;
  const VekMathAxis axis(model.P(0, 0, 0), kX, kY, kZ);
  VekSurface* const ring = model.factory->CreateTorus(axis, 12, 0, Vek2PI, 4, 0, Vek2PI);
  // The box is so large that it cuts nothing off. Setting it before Run is what keeps the operator
  // to the general search.
  const auto search = [&](VekCurve* curve, VekSurface* surface) {
    Operator op(VekCreateIntersection(model.factory, model.newest, curve, surface, VekSkillUnrun));
    op->SetSearchBox({{-1e9, -1e9, -1e9}, {1e9, 1e9, 1e9}});  // no closed forms
    op->Run();
    return op;
  };
  for (int degrees = 0; degrees < 180; ++degrees) {
    SCOPED_TRACE(degrees);
    // The lines turn by one degree at a time in the plane x = 16 + 1e-6. The ring reaches out to
    // 12 + 4 = 16, so each line touches it at a single place, where both seams cross. That place
    // has two values of each parameter, which makes the four points.
    const VekMathVector way(0, std::cos(degrees * VekPI / 180), std::sin(degrees * VekPI / 180));
    const VekMathPoint place = model.P(16 + 1e-6, 0, 0);
    const Operator op = search(model.Line(place - way * 9, place + way * 10), ring);
    EXPECT_EQ(op->GetNumberOfPoints(), 4);
    EXPECT_EQ(op->GetNumberOfCurves(), 0);
  }
  VekSurface* const ball = model.factory->CreateSphere(axis, 5);
  // This half circle passes x = 5 at height 0, so it runs along the seam from pole to pole. It has
  // one image on each side of the seam, with the search and without it.
  VekCurve* const meridian =
      model.factory->CreateCircle(5, VekMathPlane(model.P(0, 0, 0), kX, kZ), -VekPIBY2, VekPIBY2);
  EXPECT_EQ(search(meridian, ball)->GetNumberOfCurves(), 2);
  EXPECT_EQ(model.Run(meridian, ball)->GetNumberOfCurves(), 2);
}

TEST(CurveSurface, TellsPlacesOnSeamsTwice) {
  Model model;
  const VekMathAxis axis(model.P(0, 0, 0), kX, kY, kZ);
  VekCylinder* cylinder = model.factory->CreateCylinder(axis, 10, -20, 20, 0, Vek2PI);
  VekTorus* torus = model.factory->CreateTorus(axis, 10, 0, Vek2PI, 3, 0, Vek2PI);
  VekSphere* sphere = model.factory->CreateSphere(axis, 10, 0, Vek2PI, -VekPI / 2, VekPI / 2);
  VekCone* cone = model.factory->CreateCone(axis, 0, VekPI / 4, 0, Vek2PI, 0, 20);
  VekLine* alongX = model.Line(model.P(-20, 0, 0), model.P(20, 0, 0));
  // The line leaves the tube at x = 10 on the seam and enters at x = -10 away from it. A place on
  // a seam is told once for each of its two parameters, hence 2 + 1.
  EXPECT_EQ(model.Run(alongX, cylinder)->GetNumberOfPoints(), 3);
  // The line meets the torus at x = 13, 7, -13 and -7. At 13 both parameters are on a seam, which
  // gives four pairs. At 7 and at -13 one of them is, and at -7 neither.
  EXPECT_EQ(model.Run(alongX, torus)->GetNumberOfPoints(), 4 + 2 + 2 + 1);  // both seams, the one or the other, none
  EXPECT_EQ(model.Run(alongX, sphere)->GetNumberOfPoints(), 3);
  // Poles and an apex are one place each, whatever their parameter says.
  VekLine* alongZ = model.Line(model.P(0, 0, -30), model.P(0, 0, 30));
  // Here the line leaves through both poles. A pole is the end of the seam, yet it must not be
  // counted twice as other seam places are. The same goes for the apex of the cone below.
  EXPECT_EQ(model.Run(alongZ, sphere)->GetNumberOfPoints(), 2);
  EXPECT_EQ(model.Run(alongZ, cone)->GetNumberOfPoints(), 1);
  EXPECT_EQ(model.Run(alongX, cone)->GetNumberOfPoints(), 1);
}

// Lines that pass within the tolerance, nearest on seams.
TEST(CurveSurface, TouchesOnSeams) {
  for (const double scale : {1.0, 1e3}) {
    Model model(scale);
    const VekMathAxis axis(model.P(0, 0, 0), kX, kY, kZ);
    // Tube, ball and ring all reach exactly 20 along the x axis, the ring by 14 + 6. One line
    // beside x = 20 is therefore tangent to all three at the same place on a seam.
    VekSurface* const tube = model.factory->CreateCylinder(axis, 20 * scale, -9 * scale, 9 * scale, 0, Vek2PI);
    VekSurface* const ball = model.factory->CreateSphere(axis, 20 * scale);
    VekSurface* const ring = model.factory->CreateTorus(axis, 14 * scale, 0, Vek2PI, 6 * scale, 0, Vek2PI);
    for (const double gap : {0.0, 1e-9, 5e-4, 2e-3}) {
      VekLine* const line = model.Line(model.P(20 + gap, -9, 0), model.P(20 + gap, 9, 0));
      // A gap beyond the resolution gives no contact. Otherwise the place is told on both sides of
      // the seam, and on the ring twice as often because its second seam passes there as well.
      const int sides = gap > 1e-3 ? 0 : 2;
      EXPECT_EQ(model.Run(line, tube)->GetNumberOfPoints(), sides) << gap;
      EXPECT_EQ(model.Run(line, ball)->GetNumberOfPoints(), sides) << gap;
      EXPECT_EQ(model.Run(line, ring)->GetNumberOfPoints(), 2 * sides) << gap;
    }
  }
}

// Lines that leave a ball along its tangent plane, from places just beside it. Rounding makes some of them come nearer
// at first.
TEST(CurveSurface, LinesLeaveWhereTheyTouch) {
  Model model;
  VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(model.P(0, 0, 0), kX, kY, kZ), 20);
  int found = 0;
  constexpr int kLines = 200;
  for (int i = 0; i < kLines; ++i) {
    // The longitude runs from 0.03 to 6 and the latitude from 0 to about 1.2. Neither reaches the
    // seam at 0 and 2π or a pole, so one contact is one point and the sum below can be compared
    // with the number of lines.
    const double a = 0.03 * (i + 1), b = 0.006 * i;
    const VekMathVector out(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), std::sin(b));
    // The cross product is square to out, so the line leaves along the tangent plane. Its distance
    // from the ball grows from 4e-4, and its end beside the ball is the nearest place.
    VekMathVector along = out ^ VekMathVector(std::sin(7 * a), std::cos(7 * a), 0.3);
    along.Normalize();
    const VekMathPoint start = model.P(0, 0, 0) + out * (20 + 4e-4), far = start + along * 30;
    // Odd lines begin at the contact and even ones end there, so both ends of the curve's limits
    // are tried.
    found += model.Run(i % 2 ? model.Line(start, far) : model.Line(far, start), ball)->GetNumberOfPoints();
  }
  EXPECT_EQ(found, kLines);
}

// Lines that only have to be long enough touch corners of a quarter of a tube.
TEST(CurveSurface, LongLinesTouchAsShortOnesDo) {
  Model model;
  VekSurface* const tube =
      model.factory->CreateCylinder(VekMathAxis(model.P(0, 0, 0), kX, kY, kZ), 30, 0, 10, 0, VekPIBY2);
  for (const double reach : {20., 1e6})
    for (const double height : {0., 5., 10.}) {
      // The line runs in the direction of -x at y = 30 and meets the tube at x = 0, ten units from
      // its origin. That is on the border of the quarter turn, and at the heights 0 and 10 it is a
      // corner.
      VekLine* const line = model.factory->CreateLine(model.P(10, 30, height), VekMathDirection(-1, 0, 0));
      // The wider limits change nothing about the contact. A step or a tolerance taken as a share
      // of the range would be 50000 times coarser with a reach of 1e6, and the place still has to
      // come out within 1e-6.
      line->SetLimits(VekCrvLimits(-reach, reach, line->GetParamReference()));
      const Operator op = model.Run(line, tube);
      ASSERT_EQ(op->GetNumberOfPoints(), 1) << reach << ", " << height;
      op->BeginningPoint(), op->NextPoint();
      EXPECT_NEAR(op->GetCurveParam().GetParam(), 10, 1e-6);
    }
}

// A ring of many arcs touches a tube of its radius from inside, once on the seam. Where that is at a knot, both arcs
// are level there.
TEST(CurveSurface, TouchesAtKnots) {
  Model model;
  VekSurface* const tube =
      model.factory->CreateCylinder(VekMathAxis(model.P(0, 0, 0), kX, kY, kZ), 20, -50, 50, 0, Vek2PI);
  constexpr int kDegree = 3;
  for (const int arcs : {50, 64, 100, 128, 400, 1000}) {
    // At a knot an even cubic is a sixth of one control point, four sixths of the next and a sixth
    // of the third. This pulls it inwards by about turn² / 6 of the radius, and the factor takes
    // that back. For 50 arcs the ring stays about 7e-5 inside the tube, well within the
    // resolution.
    const double turn = Vek2PI / arcs, radius = 20 * (1 + turn * turn / 6);  // of the control points
    std::vector<double> knots;
    for (int i = 0; i <= arcs; ++i) knots.push_back(10 * i);
    std::vector<VekMathPoint> points;
    for (int i = 0; i < arcs + kDegree; ++i) {
      double at = 0;
      // Each control point stands at the mean of three successive knots, and the clamp repeats the
      // end knots. With i = 0 all three are 0 and the point is at the start, with i = 1 the mean
      // is a third of an arc, and with i = 5 it is the fourth knot.
      for (int k = 1; k <= kDegree; ++k) at += std::clamp(i + k - kDegree, 0, arcs) * turn / kDegree;
      points.push_back(model.P(radius * std::sin(at), 0, radius * std::cos(at)));
    }
    const VekMathSetOfPoints set(points.data(), static_cast<int>(points.size()));
    const Operator op = model.Run(model.factory->CreateNurbsCurve(MakeKnots(kDegree, knots), 0, set, nullptr), tube);
    std::vector<double> places;
    while (op->NextPoint()) places.push_back(op->GetCurveParam().GetParam() / (10 * arcs));
    // The touches are at a quarter and at three quarters of the ring. The first is on the seam and
    // counts twice, so the sorted shares are 0.25, 0.25 and 0.75. Sorting leaves the order of the
    // answer out of this test.
    std::sort(places.begin(), places.end());
    ASSERT_EQ(places.size(), 3u) << arcs;  // on both sides of the seam
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(places[i], i < 2 ? 0.25 : 0.75, 1e-6) << arcs;
  }
}

// A polygon comes near a plane, runs beside it, and leaves.
TEST(CurveSurface, StretchesBetweenCorners) {
  Model model;
  // Between the inner corners the polygon runs 5e-4 above the plane. The sides next to it rise one
  // in one, so they pass the resolution within another 5e-4, and the stretch ends at the corners
  // to within what ExpectStretch allows.
  const VekMathPoint corners[] = {{-9, 0, 5}, {-4, 0, 5e-4}, {4, 0, 5e-4}, {9, 0, 5}};
  VekCurve* const polygon =
      model.factory->CreateNurbsCurve(MakeKnots(1, {0, 5, 13, 18}), 0, VekMathSetOfPoints(corners, 4), nullptr);
  const Operator op = model.Run(polygon, model.Plane());
  EXPECT_EQ(op->GetNumberOfPoints(), 0);
  ASSERT_TRUE(op->NextCurve());
  ExpectStretch(model, *op, polygon, 5, 13);
}

TEST(CurveSurface, OutlinesLieOnTheirWalls) {
  Model model;
  const VekMathPoint a(0, 0, 0), b(30, 0, 0), c(30, 20, 0);
  // The second side goes from (0.8, 0.6) by (-0.6, 0.8), which is square to the first in exact
  // numbers. The decimals have no exact binary form, so the corner is only nearly square.
  const VekMathPoint d(0.8, 0.6, 0), e(0.2, 1.4, 0);  // square to each other but for rounding
  const VekMathDirection up(kZ);
  const struct {
    const char* name;
    int degree;
    std::vector<double> knots;
    std::vector<int> inner;  // multiplicities
    // Two equal poles at the end of a cubic arc make its first derivative vanish there, so the
    // curve has a direction but no speed. In the last case the inner knot of multiplicity three
    // splits the poles into the arcs a a d d and d d e e.
    std::vector<VekMathPoint> poles;
    double from = 0;  // beyond the start: a plane over the last side
  } cases[] = {{"a side that stands still at its corners", 3, {0, 30}, {}, {a, a, b, b}},
               {"a closed polygon", 1, {0, 30, 50, 90}, {}, {a, b, c, a}},
               {"a side after a corner where the curve stands still", 3, {0, 1, 2}, {3}, {a, a, d, d, d, e, e}, 1}};
  for (const auto& outline : cases) {
    SCOPED_TRACE(outline.name);
    const VekMathSetOfPoints poles(outline.poles.data(), static_cast<int>(outline.poles.size()));
    VekCurve* const curve =
        model.factory->CreateNurbsCurve(MakeKnots(outline.degree, outline.knots, outline.inner), 0, poles, nullptr);
    VekSurface* wall = nullptr;
    // This plane holds the second side alone, so the stretch has to begin at the corner, at
    // parameter 1. The extruded wall of the other cases holds the whole curve, in the middle
    // between its heights -10 and 10.
    if (outline.from > 0)
      wall = model.factory->CreatePlane(VekMathPlane(d, e - d, kZ));
    else
      wall = model.factory->CreateTabulatedCylinder(curve, curve->GetLimits(), up, -10, 10);
    const Operator op = model.Run(curve, wall);
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    // One stretch is required even where the curve has corners, stands still or returns to its
    // start. A break at such a place would give two.
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    ASSERT_TRUE(op->NextCurve());
    ExpectStretch(model, *op, curve, outline.from, outline.knots.back());
  }
}

// The search may come upon the very place where they turn.
TEST(CurveSurface, CirclesTouchAConeFromEverySide) {
  Model model;
  std::mt19937 random(3);
  std::uniform_real_distribution<double> number(-1, 1);
  VekSurface* const cone =
      model.factory->CreateCone(VekMathAxis(model.P(0, 0, 0), kX, kY, kZ), 20, 1.2, 0, Vek2PI, -9, 9);
  int found = 0;
  constexpr int kRuns = 1500;
  for (int run = 0; run < kRuns; ++run) {
    // The first parameter stays at 60 and the second within 8 of the middle, while the cone goes
    // to 9. So no contact is near a border, and only the direction of the circle and its height
    // vary.
    const VekSurParam at = cone->CreateParam(60, 8 * number(random));
    VekMathVector up, along(number(random), number(random), number(random));
    cone->EvalNormal(at, up);
    // Takes away the part of the random direction that points along the normal. What remains lies
    // in the tangent plane, so the circle stands upright on the cone and its lowest place is 5e-4
    // away from it.
    along = along - up * (along * up);
    const VekMathPoint centre = cone->EvalPoint(at) + up * (3 + 5e-4);
    found += model.Run(model.factory->CreateCircle(3, VekMathPlane(centre, along, up)), cone)->GetNumberOfPoints();
  }
  EXPECT_EQ(found, kRuns);
}

// Beside the border by less than the tolerance, past a corner of the plane, from both ends.
TEST(CurveSurface, LinesAlongABorderRunUpToTheCorner) {
  Model model;
  VekPlane* const plane = model.Plane(10);
  for (const double gap : {0.0, 1e-9, 1e-5, 9e-4})
    for (const bool isBackward : {false, true}) {
      SCOPED_TRACE(testing::Message() << gap << (isBackward ? " backward" : ""));
      // The line runs beside the border y = 10 and passes the corner at x = 10. Going forward from
      // x = 2 it leaves at parameter 8. Going backward from x = 13 it arrives at 3 and ends on the
      // plane at 11.
      const VekMathPoint inside = model.P(2, 10 + gap, 0), outside = model.P(13, 10 + gap, 0);
      VekLine* const line = isBackward ? model.Line(outside, inside) : model.Line(inside, outside);
      const Operator op = model.Run(line, plane);
      ASSERT_EQ(op->GetNumberOfCurves(), 1);
      ASSERT_TRUE(op->NextCurve());
      ExpectStretch(model, *op, line, isBackward ? 3 : 0, isBackward ? 11 : 8);
    }
}

// Rounding makes them come nearer, or not.
TEST(CurveSurface, TangentLinesMeetATubeWhereTheyBegin) {
  Model model;
  VekSurface* const tube =
      model.factory->CreateCylinder(VekMathAxis(model.P(0, 0, 0), kX, kY, kZ), 10, -5, 5, 0, Vek2PI);
  // Zero degrees is left out, because there the line would begin on the seam and be told twice.
  for (int degrees = 1; degrees < 360; ++degrees) {
    const double angle = degrees * VekPI / 180;
    const VekMathVector out = kX * std::cos(angle) + kY * std::sin(angle),
                        along = kY * std::cos(angle) - kX * std::sin(angle);
    // The start is 1e-7 outside and the direction is tangent, so the true distance only grows from
    // there. The contact is the first place of the line and has to be found for each direction.
    const VekMathPoint start = model.P(0, 0, 0) + out * (10 + 1e-7);
    EXPECT_EQ(model.Run(model.Line(start, start + along * 20), tube)->GetNumberOfPoints(), 1) << degrees;
  }
}

// They begin half a tolerance beyond it, at a parameter that is not exact.
TEST(CurveSurface, ArcsMeetABallWhereTheyBegin) {
  Model model;
  std::mt19937 random(3);
  std::uniform_real_distribution<double> number(-1, 1);
  VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(model.P(0, 0, 0), kX, kY, kZ), 1);
  int found = 0;
  constexpr int kRuns = 500;
  for (int run = 0; run < kRuns; ++run) {
    VekMathVector out(number(random), number(random), number(random)), side, up;
    out.Normalize();
    VekMathFrameOf(out, side, up);
    constexpr double kRadius = 30, kRise = 0.28, kLevel = 0.96;
    // 0.28² + 0.96² = 1, so both vectors have length one and are square to each other. The arc
    // leaves the ball with a rise of 0.28, and its centre lies on the outer side, so it bends away
    // and does not come back.
    const VekMathVector along = out * kRise + side * kLevel, bend = out * kLevel - side * kRise;
    const VekMathPlane plane(model.P(0, 0, 0) + out + bend * kRadius, -bend, along);
    // At angle 0 the circle is exactly on the ball. The arc starts 5e-4 further along, where it
    // has risen by about 1.4e-4. That first place is the nearest one and has to count as the
    // contact.
    VekCurve* const arc = model.factory->CreateCircle(kRadius, plane, 5e-4 / kRadius, 0.5);
    const Operator op(VekCreateIntersection(model.factory, model.newest, arc, ball, VekSkillUnrun));
    op->SetSearchBox({{-1e9, -1e9, -1e9}, {1e9, 1e9, 1e9}});  // no closed forms
    op->Run();
    found += op->GetNumberOfPoints();
  }
  EXPECT_EQ(found, kRuns);
}

TEST(CurveSurface, PolesAreOnePlace) {
  Model model;
  const VekMathAxis axis(model.P(0, 0, 0), kX, kY, kZ);
  // The line starts on the pole or a hair beside it, and the hair points along x, where the seam
  // is. Neither the seam nor the freedom of longitude at the pole may turn the one contact into
  // several.
  for (const double beside : {0.0, 1e-11, 1e-8, 5e-7})
    EXPECT_EQ(model.Run(model.Line(model.P(beside, 0, 5), model.P(beside, 0, 9)), model.factory->CreateSphere(axis, 5))
                  ->GetNumberOfPoints(),
              1)
        << beside;
  // A meridian beside a quarter of the ball meets it in the pole alone.
  VekCurve* const meridian = model.factory->CreateCircle(5, VekMathPlane(model.P(0, 0, 0), kX - kY, kZ), 1, 2);
  // The meridian passes the pole at π/2, between its limits 1 and 2. Before and after it the
  // longitudes are -45 and 135 degrees, and the piece of the ball covers 0 to 90.
  EXPECT_EQ(model.Run(meridian, model.factory->CreateSphere(axis, 5, 0, VekPIBY2))->GetNumberOfPoints(), 1);
}

// Close beside a pole the foot of the curve goes round it, and it may come near a seam once more.
TEST(CurveSurface, MeridiansAHairBesideABallLieOnItOnce) {
  const Model model;
  // The meridian is moved by 0.02, less than the tolerance of 0.1, so it lies on the ball from end
  // to end. Close to the poles that shift is no longer small beside the distance from the axis,
  // which is where the foot swings round.
  constexpr double kRadius = 30, kHair = 0.02, kTolerance = 0.1;
  VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(), kRadius);
  for (const double longitude : {0.5, 2.0}) {
    const VekMathPlane plane(VekMathPoint(kHair, 0, 0), std::cos(longitude) * kX + std::sin(longitude) * kY, kZ);
    VekCurve* const meridian = model.factory->CreateCircle(kRadius, plane, -VekPIBY2, VekPIBY2);
    const Operator op(VekCreateIntersection(model.factory, model.newest, meridian, ball, VekSkillUnrun));
    op->SetTolerance(kTolerance);
    op->Run();
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    ASSERT_EQ(op->GetNumberOfCurves(), 1) << longitude;
    op->BeginningCurve(), op->NextCurve();
    const VekPCurve& image = *op->GetPCurve();
    // Looks at the first and last thousandth of the image, about 0.09 long at each end, where the
    // longitude changes fastest.
    for (int i = 0; i <= 100; ++i)
      for (const double share : {1e-5 * i, 1 - 1e-5 * i}) {
        VekCrvParam at;
        VekSurParam on;
        at.SetParam(share, image.GetLimits());
        image.GetSurParam(at, on);
        // The wide margin only bounds the image. For the longitude 0.5 the parameter may go from
        // about -0.15 to 30.15, so it may swing near the pole but must not run a whole turn of 188
        // around the ball.
        EXPECT_NEAR(on.GetParamU(), kRadius * longitude, 1.01 * kRadius * longitude) << share;
      }
  }
}

TEST(CurveSurface, CirclesTouchTheRimOfATube) {
  Model model;
  VekSurface* const tube =
      model.factory->CreateCylinder(VekMathAxis(model.P(0, 0, 0), kX, kY, kZ), 20, -9, 9, 0, Vek2PI);
  int found = 0;
  constexpr int kPlaces = 300;
  for (int k = 0; k < kPlaces; ++k) {
    // The angle goes from 0.02 to 6, short of a full turn, so no circle touches the rim on the
    // seam, where it would count twice.
    const double a = 0.02 * (k + 1);
    // This direction points outwards and upwards at 45 degrees from the rim, and the root makes
    // its length one. The circle's nearest place is thus on the edge itself, not on the wall.
    const VekMathVector out(std::cos(a), std::sin(a), 0), away = (out + kZ) * std::sqrt(0.5);
    const VekMathPoint centre = model.P(0, 0, 9) + out * 20 + away * (3 + 5e-4);
    VekCurve* const circle = model.factory->CreateCircle(3, VekMathPlane(centre, out ^ kZ, away));
    found += model.Run(circle, tube)->GetNumberOfPoints();
  }
  EXPECT_EQ(found, kPlaces);
}

TEST(CurveSurface, GrazingCrossingsBoundAStretchOverASeam) {
  Model model;
  const VekMathAxis axis(model.P(0, 0, 0), kX, kY, kZ);
  VekSurface* const tube = model.factory->CreateCylinder(axis, 20, -9, 9, 0, Vek2PI);
  // The line cuts 5e-4 deep into the tube and crosses it at y = ±sqrt(2 * 20 * 5e-4), about ±0.14.
  // The crossings are beside the seam and count once each. The stretch between them goes over the
  // seam at y = 0 and is told in two pieces.
  const Operator op = model.Run(model.Line({20 - 5e-4, -9, 0}, {20 - 5e-4, 9, 0}), tube);
  EXPECT_EQ(op->GetNumberOfPoints(), 2);
  EXPECT_EQ(op->GetNumberOfCurves(), 2);  // one on each side
}

// Parameters are no lengths: tubes, and a curve that pierces the seam of one twice, 0.06 apart, run from 0 to 1.
TEST(CurveSurface, TellsApartWhatHasNearbyParameters) {
  Model model;
  const auto makeTube = [&](double radius) {
    return MakeSplineSurface(
        model.factory,
        [radius](double u, double v) {
          // In doubles the sine of 2π is not exactly zero. Taking the angle 0 at u = 1 makes both
          // borders the same points, so the tube closes without a gap.
          const double a = u == 1 ? 0 : Vek2PI * u;
          return VekMathPoint(radius * std::cos(a), radius * std::sin(a), 1000 * v);
        },
        1, 1);
  };
  // This line passes the seam of a wide tube at a distance of 0.03.
  VekSurface *const tube = makeTube(100), *const wide = makeTube(10000);
  // The circumference is about 62832, so a distance of 0.03 from the seam is only 5e-7 in the
  // parameter. Taken for a length that would be on the seam and give two points, but in space it
  // is thirty resolutions away.
  EXPECT_EQ(model.Run(model.Line({9990, 0.03, 500}, {10010, 0.03, 500}), wide)->GetNumberOfPoints(), 1);
  // The curve goes up at 45 degrees to x = 100.03 and back, so it pierces the tube at the heights
  // 500 and 500.06. Its own parameter differs by only about 7.5e-4 between them. Both places are
  // on the seam, which makes four points.
  const VekMathPoint tip[] = {{60, 0, 460}, {100.03, 0, 500.03}, {60, 0, 540.06}};
  VekCurve* const curve =
      model.factory->CreateNurbsCurve(MakeKnots(1, {0, 0.5, 1}), 0, VekMathSetOfPoints(tip, 3), nullptr);
  EXPECT_EQ(model.Run(curve, tube)->GetNumberOfPoints(), 4);
}

// One operator for many pairs answers as new ones do.
TEST(CurveSurface, CanBeUsedAgain) {
  Model model;
  VekPlane* plane = model.Plane();
  const VekMathAxis axis(model.P(0, 0, 0), kX, kY, kZ);
  VekCylinder* cylinder = model.factory->CreateCylinder(axis, 10, -20, 20, 0, Vek2PI);
  VekLine* flat = model.Line(model.P(-50, 1, 0), model.P(50, 1, 0));
  VekLine* steep = model.Line(model.P(3, 1, -30), model.P(5, 2, 40));
  const Operator op(VekCreateIntersection(model.factory, model.newest, flat, plane, VekSkillUnrun));
  // The order matters. The uncut pair after the same pair with limits shows that those limits do
  // not outlast a new curve and surface, and the last pair sets limits again after runs without
  // them.
  const struct {
    VekCurve* curve;
    VekSurface* surface;
    bool isCut;
  } pairs[] = {{flat, plane, false},   {steep, plane, false},   {flat, cylinder, false}, {steep, cylinder, false},
               {flat, cylinder, true}, {flat, cylinder, false}, {flat, plane, true}};
  for (const auto& pair : pairs) {
    SCOPED_TRACE(&pair - pairs);
    const Operator fresh(VekCreateIntersection(model.factory, model.newest, pair.curve, pair.surface, VekSkillUnrun));
    op->SetCurve(pair.curve), op->SetSurface(pair.surface);
    // Both operators get the same limits and run in the same way. They differ only in that one of
    // them has earlier runs behind it.
    for (VekIntersectionCrvSur* one : {op.get(), fresh.get()}) {
      if (pair.isCut) one->SetSurfaceLimits(VekSurLimits(0, 0, 15, 15, pair.surface->GetParamReference()));
      one->Run();
    }
    ASSERT_EQ(op->GetNumberOfPoints(), fresh->GetNumberOfPoints());
    ASSERT_EQ(op->GetNumberOfCurves(), fresh->GetNumberOfCurves());
    while (op->NextPoint() && fresh->NextPoint()) {
      EXPECT_NEAR(op->GetCurveParam().GetParam(), fresh->GetCurveParam().GetParam(), 1e-9);
      EXPECT_LT(op->GetSurfaceParam().DistanceTo(fresh->GetSurfaceParam()), 1e-9);
    }
    while (op->NextCurve() && fresh->NextCurve())
      EXPECT_NEAR(op->GetCurveBoundaries().GetHighParam(), fresh->GetCurveBoundaries().GetHighParam(), 1e-9);
  }
  // After an empty run with limits that were too narrow.
  op->SetCurve(steep), op->SetSurface(plane);
  // The steep line meets the plane near (3.9, 1.4). The first limits leave that place out and the
  // second ones hold it. The inputs are not set again between the runs, so an empty answer must
  // not stick.
  op->SetSurfaceLimits(VekSurLimits(20, 20, 30, 30, plane->GetParamReference()));
  op->Run();
  EXPECT_EQ(op->GetNumberOfPoints(), 0);
  op->SetSurfaceLimits(VekSurLimits(-30, -30, 30, 30, plane->GetParamReference()));
  op->Run();
  EXPECT_EQ(op->GetNumberOfPoints(), 1);
}

TEST(CurveSurface, EndlessLimitsAreThoseOfTheSurface) {
  for (const double scale : {1., 100.}) {
    Model model(scale);
    const VekMathAxis axis(model.P(0, 0, 0), kX, kY, kZ);
    // The ruling lies on the cylinder along its seam and goes from -30 to 30, beyond the
    // cylinder's own limits of 20. With the largest limits the stretch has to cover the whole
    // line, hence 0 to 60 below.
    VekCurve* const ruling = model.Line(model.P(10, 0, -30), model.P(10, 0, 30));
    VekCurve* const oblique = model.Line(model.P(-30, 3, -5), model.P(30, 1, 5));
    for (VekSurface* const surface :
         {static_cast<VekSurface*>(model.factory->CreateCylinder(axis, 10 * scale, -20 * scale, 20 * scale, 0, Vek2PI)),
          static_cast<VekSurface*>(model.factory->CreateCone(axis, 10 * scale, 1, 0, Vek2PI, 0, 20 * scale)),
          static_cast<VekSurface*>(model.factory->CreateSphere(axis, 10 * scale))})
      for (VekCurve* const curve : {ruling, oblique}) {
        SCOPED_TRACE(std::string(surface->IsA()) + " at scale " + std::to_string(scale));
        const Operator own(VekCreateIntersection(model.factory, model.newest, curve, surface, VekSkillUnrun));
        // The reference run names the largest limits of the surface itself. The other run asks for
        // far more than there is and has to be cut back to the same.
        own->SetSurfaceLimits(surface->GetMaxLimits());
        own->Run();
        const Operator op(VekCreateIntersection(model.factory, model.newest, curve, surface, VekSkillUnrun));
        op->SetSurfaceLimits(VekSurLimits(-1e12, -1e12, 1e12, 1e12, surface->GetParamReference()));
        op->Run();
        ASSERT_EQ(op->GetNumberOfPoints(), own->GetNumberOfPoints());
        ASSERT_EQ(op->GetNumberOfCurves(), own->GetNumberOfCurves());
        // Equal counts would also hold if both runs found nothing, so at least one solution is
        // required.
        ASSERT_GT(op->GetNumberOfPoints() + op->GetNumberOfCurves(), 0);
        while (op->NextCurve()) ExpectStretch(model, *op, curve, 0, 60 * scale);
      }
  }
}

// A curve that turns back at a corner, before a torus or behind its skin; heights in tolerances.
TEST(CurveSurface, CornersTouchWithinTheTolerance) {
  // Half a resolution outside is a contact, one and a half is none. A fifth behind the skin the
  // two crossings are so close together that they are one place, and a thousand resolutions behind
  // it they are two.
  const struct {
    double height;
    int points;
  } cases[] = {{0.5, 1}, {1.5, 0}, {-0.2, 1}, {-1e3, 2}};
  for (const auto& [height, count] : cases) {
    SCOPED_TRACE(height);
    Model model;
    VekSurface* torus =
        model.factory->CreateTorus(VekMathAxis(VekMathPoint(), kX, kY, kZ), 30, 0, Vek2PI, 10, 0, Vek2PI);
    // The angles 0.7 and 0.6 put the corner away from both seams of the torus, so the expected
    // counts need no doubling.
    VekMathVector out(std::cos(0.7), std::sin(0.7), 0);
    const VekMathPoint centre = VekMathPoint() + 30 * out;
    out = std::cos(0.6) * out + std::sin(0.6) * kZ;
    const VekMathPoint corner = centre + (10 + height * model.factory->GetResolution()) * out;
    VekMathSetOfPoints poles(5);
    // Both sides leave the corner outwards, one towards -x and the other towards +x. The middle
    // pole is the nearest place, and the curve has no tangent there that a search could follow.
    for (int i = -2; i <= 2; ++i) poles.Set(i + 2, corner + 5 * std::abs(i) * out + 2 * i * kX);
    VekCurve* curve = model.factory->CreateNurbsCurve(MakeKnots(1, {0, 10, 20, 30, 40}, {1, 1, 1}), 0, poles, nullptr);
    EXPECT_EQ(model.Run(curve, torus)->GetNumberOfPoints(), count);
  }
}

// Neither side of the edge reaches the circle, which passes it by less than the tolerance.
TEST(CurveSurface, CirclesReachUpToTheEdgeOfATurnedStep) {
  const Model model;
  // The profile goes in steps of right angles, with the knots ten apart whatever the length of a
  // side. The edge at (14, 0, 5) is the one that the circle passes.
  const VekMathPoint places[] = {{3, 0, 0},  {8, 0, 0},  {8, 0, 5},   {14, 0, 5},
                                 {14, 0, 9}, {17, 0, 9}, {17, 0, 12}, {19, 0, 12}};
  VekCurve* const profile = model.factory->CreateNurbsCurve(MakeKnots(1, {0, 10, 20, 30, 40, 50, 60, 70}), 0,
                                                            VekMathSetOfPoints(places, 8), nullptr);
  VekSurface* const steps =
      model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis({}, kX, kY, kZ), -1, 1);
  // From the centre (22, 0, -1) to the edge it is sqrt(8² + 6²) = 10, exactly the radius. The
  // other heights move the circle to about 2.4e-4 beside the edge on one side and 1.2e-4 on the
  // other.
  for (const double height : {-1.0004, -1., -0.9998}) {
    VekCircle* const circle = model.factory->CreateCircle(10, VekMathPlane(VekMathPoint(22, 0, height), kX, kZ));
    const Operator op(VekCreateIntersection(model.factory, model.newest, circle, steps, VekSkillRunNow));
    // Looks through all points, because only the contact at this edge is asked for and the answer
    // may hold others.
    bool isFound = false;
    while (op->NextPoint())
      isFound = isFound || circle->EvalPoint(op->GetCurveParam()).DistanceTo(VekMathPoint(14, 0, 5)) < 0.002;
    EXPECT_TRUE(isFound) << height;
  }
}

// A curve that comes down to the plane, runs in it and rises again, smoothly or with a corner.
TEST(CurveSurface, StretchesEndWhereTheCurveLeaves) {
  for (const int continuity : {0, 1, 2}) {
    SCOPED_TRACE(continuity);
    Model model;
    VekPlane* plane = model.Plane();
    // Cubic arcs over [0, 10], [10, 20], [20, 30]; the poles next to the middle arc decide how it is left.
    const double heights[10] = {9, 6, continuity >= 1 ? 0. : 3, 0, 0, 0, 0, continuity >= 1 ? 0. : 3, 6, 9};
    std::vector<double> z(heights, heights + 10);
    // With these poles level, too, the first arc comes down as 9(1 - t)³, so its height, slope and
    // curvature all vanish where it reaches the plane.
    if (continuity == 2) z[1] = z[8] = 0;
    VekMathSetOfPoints poles(10);
    // Poles at even distances make x equal to the parameter, so the knots 10 and 20 are the places
    // where the curve arrives and leaves.
    for (int i = 0; i < 10; ++i) poles.Set(i, model.P(10 / 3. * i, 2, z[static_cast<size_t>(i)]));
    const VekKnotVector knots = MakeKnots(3, {0, 10, 20, 30}, {3, 3});
    VekCurve* curve = model.factory->CreateNurbsCurve(knots, 0, poles, nullptr);
    const Operator op = model.Run(curve, plane);
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    ASSERT_TRUE(op->NextCurve());
    // In the smoothest case the curve is within 0.001 of the plane from about half a unit before
    // 10. The expected stretch begins at 10 all the same, where the curve truly reaches the plane
    // and not where it enters the tolerance.
    ExpectStretch(model, *op, curve, 10, 20);
  }
}

// A parabola in the plane whose top alone, 4 long, stands over the border.
TEST(CurveSurface, StretchesEndWhereTheCurveIsOverTheBorderForAShortWay) {
  for (const double top : {46.9, 50.0, 59.0, 65.6}) {
    SCOPED_TRACE(top);
    Model model;
    VekPlane* plane = model.Plane();
    // The parabola rises to 10 and the border is at 9.96. It stands over it where 0.01(x - top)²
    // is below 0.04, which is within 2 of the top on either side.
    plane->SetLimits(VekSurLimits(-100, -100, 100, 9.96, plane->GetParamReference()));
    const auto height = [&](double x) { return 10 - 0.01 * (x - top) * (x - top); };
    VekMathSetOfPoints poles(3);
    // The middle pole is where the tangents at both ends meet: the slope at the start is 0.02 *
    // top, times 50 that is top. This makes the curve the parabola itself, with x as its
    // parameter.
    poles.Set(0, VekMathPoint(0, height(0), 0)), poles.Set(1, VekMathPoint(50, height(0) + top, 0));
    poles.Set(2, VekMathPoint(100, height(100), 0));
    VekCurve* curve = model.factory->CreateNurbsCurve(MakeKnots(2, {0, 100}, {}), 0, poles, nullptr);
    const Operator op = model.Run(curve, plane);
    ASSERT_EQ(op->GetNumberOfCurves(), 2);
    for (const bool isSecond : {false, true}) {
      ASSERT_TRUE(op->NextCurve());
      VekCrvParam start, end;
      op->GetCurveBoundaries(start, end);
      EXPECT_NEAR(start.GetParam(), isSecond ? top + 2 : 0, 0.05);
      EXPECT_NEAR(end.GetParam(), isSecond ? 100 : top - 2, 0.05);
      const VekPCurve* const image = op->GetPCurve();  // passes the border as the curve does
      // Looks at the end of the image that lies on the border, the high one of the first stretch
      // and the low one of the second. Its direction and speed there have to be those of the
      // curve, not bent along the border.
      const VekMathVector there = isSecond ? image->EvalFirstDeriv(image->GetLimits().GetLow())
                                           : image->EvalFirstDeriv(image->GetLimits().GetHigh());
      EXPECT_LT((there - curve->EvalFirstDeriv(isSecond ? start : end)).Norm(), 1e-6);
    }
  }
}

TEST(CurveSurface, EndlessLimitsGrowWithTheSurface) {
  const Model model;
  const VekKnotVector knots = MakeKnots(1, {0, 40});
  VekMathGridOfPoints poles(2, 2);
  for (int i = 0; i < 4; ++i) poles(i % 2, i / 2) = model.P(40 * (i % 2), 40 * (i / 2), 0);
  VekSurface* const sheet = model.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  const Operator op(VekCreateIntersection(model.factory, model.newest,
                                          model.Line(model.P(45, 20, -9), model.P(45, 20, 9)), sheet, VekSkillUnrun));
  // The limits go in while the sheet still ends at 40, so the line at x = 45 misses it. They must
  // be cut to the surface at each run and not once for all here.
  op->SetSurfaceLimits(VekSurLimits(-1e12, -1e12, 1e12, 1e12, sheet->GetParamReference()));
  op->Run();
  EXPECT_EQ(op->GetNumberOfPoints(), 0);
  const VekSurParam corner = sheet->GetMaxLimits().GetHigh();
  const std::unique_ptr<VekExtrapolSurface> growth(
      CreateExtrapolation(model.factory, sheet, &corner, VekExtrapolSurface::HighU, VekMathVector2D(20, 0), 0,
                          VekSkillRunNow, model.newest));
  // The extrapolation has made the sheet 20 longer, up to 60. Nothing is set again on the
  // operator, so it has to take the new extent from the surface.
  op->Run();
  EXPECT_EQ(op->GetNumberOfPoints(), 1);
}

// The top of a circle, ten tolerances high, stands over the border, wherever the circle begins.
TEST(CurveSurface, CirclesAreCutWhereTheyStandOverTheBorderForAShortWay) {
  for (const double radius : {10., 1000.})
    for (int i = 0; i < 40; ++i) {
      Model model;
      VekPlane* const plane = model.Plane();
      plane->SetLimits(VekSurLimits(-1500, -1500, 1500, radius - 0.01, plane->GetParamReference()));
      // The starts go once round the circle in steps of 0.16. At i = 10 the smaller circle even
      // begins within the part that is cut away, close behind the top at π/2.
      const double start = 0.16 * i;
      VekCurve* const circle =
          model.factory->CreateCircle(radius, VekMathPlane(VekMathPoint(), kX, kY), start, start + Vek2PI);
      const Operator op = model.Run(circle, plane);
      // The lengths are added up, since the start of the circle may divide what lies on the plane
      // into two stretches. What is missing from the full circumference is the part over the
      // border.
      double length = 0;
      while (op->NextCurve())
        length += op->GetCurveBoundaries().GetHighParam() - op->GetCurveBoundaries().GetLowParam();
      // A cap of height h on a circle of radius r spans 2 * acos(1 - h / r). With h = 0.01 this is
      // about 0.89 long for the radius 10 and 8.9 for 1000, against circumferences of 63 and 6283.
      const double top = 2 * radius * std::acos(1 - 0.01 / radius);
      EXPECT_NEAR(Vek2PI * radius - length, top, 0.1 * top) << radius << " from " << start;
    }
}

// The search may come upon the curve just before it dips into the surface.
TEST(CurveSurface, CirclesThatDipIntoASurfaceForAShortWayAreSeen) {
  Model model;
  constexpr double kRadius = 100, kDepth = 0.005898329246, kStart = 3.668599062;
  VekPlane* const plane = model.Plane();
  // Only the topmost part of the circle is on the plane, about 2.17 of a circumference of 628. A
  // search in even steps could easily pass over it.
  plane->SetLimits(VekSurLimits(-200, kRadius - kDepth, 200, 200, plane->GetParamReference()));
  const Operator op = model.Run(
      model.factory->CreateCircle(kRadius, VekMathPlane(VekMathPoint(), kX, kY), kStart, kStart + Vek2PI), plane);
  ASSERT_TRUE(op->NextCurve());
  EXPECT_NEAR(op->GetCurveBoundaries().GetHighParam() - op->GetCurveBoundaries().GetLowParam(),
              2 * kRadius * std::acos(1 - kDepth / kRadius), 1e-3);
}

// A line that drifts off a border is nearest to the surface where it begins: that is one place, but for rounding.
TEST(CurveSurface, ImagesOfStretchesRunAlongThemFromTheFirstPlaceOn) {
  for (int i = 0; i < 40; ++i) {
    const Model model;
    // The direction turns by a hundredth of a radian at a time, which gives other roundings for
    // the same shape. The vector across has length one and is square to it in the plane.
    const VekMathVector along(std::cos(0.01 * i), std::sin(0.01 * i), 0), across = kZ ^ along;
    VekSurface* const bowl = MakeSplineSurface(
        model.factory,
        [&](double u, double v) {
          return VekMathPoint() + (40 * u + 9 * u * u) * along + 30 * v * across + 4 * v * v * kZ;
        },
        40, 30, 6, 6);
    // At v = 0 the bowl has a straight border along this direction. The line starts 4e-4 above it
    // and ends at the same height but 4e-4 outside, so it stays within the tolerance and the whole
    // line is one stretch.
    const VekMathPoint start = VekMathPoint(0, 0, 4e-4) + 4.09 * along;
    const Operator op = model.Run(model.Line(start, start + 30 * along - 4e-4 * across), bowl);
    ASSERT_TRUE(op->NextCurve());
    const VekPCurve* const image = op->GetPCurve();
    // At the first place the foot could be found twice, a rounding apart, and a piece between two
    // such places might point anywhere. Both ends of the image therefore have to run in the
    // direction of the line.
    for (const VekCrvParam& end : {image->GetStartLimit(), image->GetEndLimit()})
      EXPECT_LE((image->EvalFirstDeriv(end) - along).Norm(), 1e-4) << i;
  }
}

// Limits that end before they start go over the closing point, which is one place. An open curve has none. A drop
// stands still there.
TEST(CurveSurface, LimitsMayGoOverTheClosingPoint) {
  const Model model;
  VekPlane *const upright = model.factory->CreatePlane(VekMathPlane(model.P(0, 0, 0), kX, kZ)),
                  *const level = model.factory->CreatePlane(VekMathPlane(model.P(0, 0, 0), kX, kY));
  VekCurve *const ring = model.factory->CreateCircle(10, VekMathPlane(model.P(0, 0, 0), kX, kY)),
                  *const line = model.Line(model.P(0, -20, 0), model.P(0, 20, 0));
  VekMathSetOfPoints poles(7);
  // The first two and the last two poles coincide, so the drop closes in a point where its speed
  // is zero from both sides.
  const VekMathPoint shape[] = {model.P(0, 0, 0),  model.P(0, 0, 0), model.P(4, 4, 0), model.P(8, 0, 0),
                                model.P(4, -4, 0), model.P(0, 0, 0), model.P(0, 0, 0)};
  for (int i = 0; i < 7; ++i) poles[i] = shape[i];
  VekCurve* const drop = model.factory->CreateNurbsCurve(MakeKnots(3, {0, 1, 2, 3, 4}), 0, poles, nullptr);
  // Parameters on the ring are arc lengths with a turn of 20π. From 50 to 10 it goes over the
  // closing point and covers 20π - 40, crossing the upright plane there only. From 30 it meets the
  // crossing at 10π as well. On the open line the same order means the piece between 10 and 30.
  const struct {
    VekCurve* curve;
    double from, to;
    std::vector<double> places;
    double length;
  } cases[] = {{ring, 50, 10, {20 * VekPI}, 20 * VekPI - 40},
               {ring, 30, 10, {10 * VekPI, 20 * VekPI}, 20 * VekPI - 20},
               {line, 30, 10, {20}, 20},
               {drop, 3, 1, {4}, 2}};
  // All cases run with the newest configuration and with none, and both must give the same places.
  for (VekSoftwareConfiguration* const rules : {model.newest, static_cast<VekSoftwareConfiguration*>(nullptr)})
    for (const auto& c : cases) {
      SCOPED_TRACE(c.from);
      const auto run = [&](VekSurface* surface) {
        Operator op(VekCreateIntersection(model.factory, rules, c.curve, surface, VekSkillUnrun));
        op->SetCurveLimits(VekCrvLimits(c.curve->CreateParam(c.from), c.curve->CreateParam(c.to)));
        op->Run();
        return op;
      };
      const Operator through = run(upright), inside = run(level);
      ASSERT_EQ(through->GetNumberOfPoints(), static_cast<int>(c.places.size()));
      for (const double place : c.places) {
        // The places have to come in the listed order, so they are read one after the other
        // without sorting.
        through->NextPoint();
        EXPECT_NEAR(through->GetCurveParam().GetParam(), place, 1e-6);
      }
      // The sum allows for a stretch that is told in two parts, before and behind the closing
      // point.
      double length = 0;
      while (inside->NextCurve())
        length += inside->GetCurveBoundaries().GetHighParam() - inside->GetCurveBoundaries().GetLowParam();
      EXPECT_NEAR(length, c.length, 1e-6);
    }
}

// Control points coincide at the corners of a drawing: it stands still there.
TEST(CurveSurface, DrawingsLieOnTheirPlaneFromEndToEnd) {
  const Model model;
  const double corners[][2] = {{0, 0}, {40, 0}, {40, 30}, {10, 20}};
  VekMathSetOfPoints poles(10);
  // The whole division repeats the corners: the poles stand at corner 0 twice, at 1 and 2 three
  // times each and at 3 twice. With the inner knots of multiplicity three each side becomes one
  // cubic arc that starts and stops with no speed.
  for (int i = 0; i < 10; ++i) poles.Set(i, VekMathPoint(corners[(i + 1) / 3][0], corners[(i + 1) / 3][1], 0));
  VekCurve* const drawing = model.factory->CreateNurbsCurve(MakeKnots(3, {0, 1, 2, 3}, {3, 3}), 0, poles, nullptr);
  const Operator op = model.Run(drawing, model.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY)));
  ASSERT_EQ(op->GetNumberOfCurves(), 1);
  ASSERT_TRUE(op->NextCurve());
  const VekPCurve* const image = op->GetPCurve();
  // Compares both curves at equal parameters from 0 to 3, so the image has to slow down and speed
  // up with the drawing, also at the corners 1 and 2.
  for (int i = 0; i <= 60; ++i) {
    const double w = 0.05 * i;
    EXPECT_LE(image->EvalPoint(image->CreateParam(w)).DistanceTo(drawing->EvalPoint(drawing->CreateParam(w))), 1e-3)
        << w;
  }
}

// A wall over such a drawing stands still all along its edges.
TEST(CurveSurface, LinesLieOnTheEdgesOfDrawnWalls) {
  const Model model;
  VekMathSetOfPoints poles(4);
  // Doubled poles let the side start and stop without speed. The wall made from it then has no
  // derivative across at x = 0 and at x = 40, so there a parameter cannot be improved by following
  // that derivative.
  poles[0] = poles[1] = model.P(0, 0, 0), poles[2] = poles[3] = model.P(40, 0, 0);
  VekCurve* const side = model.factory->CreateNurbsCurve(MakeKnots(3, {0, 1}), 0, poles, nullptr);
  VekSurface* const wall =
      model.factory->CreateTabulatedCylinder(side, side->GetLimits(), VekMathDirection(0, 0, 1), 0, 30);
  for (const double x : {0., 40.}) {
    // The line goes from height -5 to 40 and the wall from 0 to 30, so the stretch is 5 to 35 on
    // both edges.
    VekLine* const line = model.Line(model.P(x, 0, -5), model.P(x, 0, 40));
    const Operator op = model.Run(line, wall);
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    ASSERT_TRUE(op->NextCurve());
    ExpectStretch(model, *op, line, 5, 35);
  }
}

TEST(CurveSurface, TakesCurvesOfTheSurfaceAsTheyAre) {
  Model model;
  VekCylinder* cylinder =
      model.factory->CreateCylinder(VekMathAxis(model.P(0, 0, 0), kX, kY, kZ), 10, -20, 20, 0, Vek2PI);
  // The curve is given by parameters of this same cylinder and runs up it. On the seam its image
  // exists at both ends of the first parameter, so it counts twice.
  for (const double u : {7.0, 0.0}) {  // inside, and on the seam
    VekCurve* ruling = model.factory->CreatePLine(cylinder->CreateParam(u, -5), cylinder->CreateParam(u, 8), cylinder);
    const Operator op = model.Run(ruling, cylinder);
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    ASSERT_EQ(op->GetNumberOfCurves(), u == 0 ? 2 : 1);
    while (op->NextCurve()) {
      // The answer has to be taken over from the p-curve and not computed anew.
      EXPECT_TRUE(op->IsTransferredSol());
      ExpectStretch(model, *op, ruling, -5, 8);
    }
  }
}

TEST(CurveSurface, LooksOnlyForTheStretchBetweenTwoPlaces) {
  Model model;
  VekPlane* plane = model.Plane();
  VekLine* line = model.Line(model.P(-50, 1, 0), model.P(50, 1, 0));
  const Operator op(VekCreateIntersection(model.factory, model.newest, line, plane, VekSkillUnrun));
  // On this line the parameter w is at x = w - 50 and y = 1, so the places on the plane agree with
  // the line as long as v2 is 1. With v2 = 5 the second place is 4 beside the line and there is
  // nothing to join.
  const auto run = [&](double w1, double w2, double v2) {
    op->SetTryOnlyConfusion(line->CreateParam(w1), plane->CreateParam(w1 - 50, 1), line->CreateParam(w2),
                            plane->CreateParam(w2 - 50, v2), 1, 1);
    op->Run();
    return op->GetNumberOfCurves();
  };
  ASSERT_EQ(run(20, 70, 1), 1);
  ASSERT_TRUE(op->NextCurve());
  ExpectStretch(model, *op, line, 20, 70);
  EXPECT_EQ(run(20, 70, 5), 0);  // it does not arrive there
}

// A pole has any longitude.
TEST(CurveSurface, StretchesBetweenTwoPlacesMayEndAtPoles) {
  const Model model;
  constexpr double kRadius = 10, kLongitude = 2, kPole = VekPIBY2;
  VekSphere* const ball = model.factory->CreateSphere(VekMathAxis(model.P(0, 0, 0), kX, kY, kZ), kRadius);
  const VekMathVector out(std::cos(kLongitude), std::sin(kLongitude), 0);
  for (const auto& [from, to] : {std::pair(-kPole, kPole), {-kPole, 0.5}, {0.3, kPole}})
    for (const bool isBackward : {false, true}) {
      SCOPED_TRACE(testing::Message() << from << " to " << to << (isBackward ? " backward" : ""));
      VekCircle* const arc = model.factory->CreateCircle(kRadius, VekMathPlane(model.P(0, 0, 0), out, kZ), from, to);
      // Away from the poles this gives the true longitude of the arc. At a pole it gives 0 on
      // purpose, which differs from the arc's longitude of 2, so the operator has to accept the
      // pole and still lay the image along the meridian.
      const auto getPlace = [&](double latitude) {
        return ball->CreateParam(std::fabs(latitude) < kPole ? kRadius * kLongitude : 0, kRadius * latitude);
      };
      // Going backward only swaps the two given places. The stretch is expected from the low to
      // the high parameter in either case.
      const double start = isBackward ? to : from, end = isBackward ? from : to;
      const Operator op(VekCreateIntersection(model.factory, model.newest, arc, ball, VekSkillUnrun));
      op->ComputeConfusionBetweenPoints(arc->CreateParam(kRadius * start), getPlace(start),
                                        arc->CreateParam(kRadius * end), getPlace(end));
      ASSERT_TRUE(op->NextCurve());
      ExpectStretch(model, *op, arc, kRadius * from, kRadius * to);
    }
}

// A sheet is folded back over itself. A line on its floor begins in the fold, where the other wall begins, too.
TEST(CurveSurface, StretchesBetweenTwoPlacesMayBeginInAFold) {
  const Model model;
  VekMathGridOfPoints poles(3, 2);
  for (const int j : {0, 1}) {
    // The floor goes out to x = 10 and the second wall comes back above it to height 5. The first
    // parameter is 0 to 10 on the floor and 10 to 20 on the wall, and the fold at 10 belongs to
    // both.
    poles(0, j) = model.P(0, 10 * j, 0), poles(1, j) = model.P(10, 10 * j, 0), poles(2, j) = model.P(0, 10 * j, 5);
  }
  VekSurface* const sheet =
      model.factory->CreateNurbsSurface(MakeKnots(1, {0, 10, 20}), MakeKnots(1, {0, 10}), 0, poles, nullptr);
  VekLine* const line = model.factory->CreateLine(model.P(10, 5, 0), model.P(0, 6, 0));
  const VekCrvLimits limits = line->GetLimits();
  const Operator op(VekCreateIntersection(model.factory, model.newest, line, sheet, VekSkillUnrun));
  // The first place is in the fold, where either side could be followed. Only the floor leads to
  // the second place at (0, 6), so the stretch must cover the whole line there.
  op->ComputeConfusionBetweenPoints(limits.GetLow(), sheet->CreateParam(10, 5), limits.GetHigh(),
                                    sheet->CreateParam(0, 6));
  ASSERT_TRUE(op->NextCurve());
  ExpectStretch(model, *op, line, limits.GetLowParam(), limits.GetHighParam());
}

// A circle that dips into the plane by half the tolerance: both crossings, and the stretch between them.
TEST(CurveSurface, GrazingCrossingsBoundAStretch) {
  Model model;
  VekPlane* plane = model.Plane();
  // The circle sinks by 5e-4, so it crosses the plane at sqrt(2 * 10 * 5e-4) = 0.1 on either side
  // of its lowest place.
  VekCircle* circle = model.factory->CreateCircle(10, VekMathPlane(model.P(0, 0, 10 - 5e-4), kX, kZ));
  const Operator op(VekCreateIntersection(model.factory, model.newest, circle, plane, VekSkillUnrun));
  for (const bool wantsPoints : {true, false}) {
    // The switch only takes away the points that bound a stretch. The stretch stays, and the
    // second run uses the same operator, so the points of the first one must be gone.
    op->SetNoPointAtConfusionExtremity(!wantsPoints);
    op->Run();
    EXPECT_EQ(op->GetNumberOfPoints(), wantsPoints ? 2 : 0);
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    ASSERT_TRUE(op->NextCurve());
    // The stretch is 0.2 long, from crossing to crossing. The circle is within the resolution for
    // longer than that, about 0.17 on either side, but the crossings are the ends.
    EXPECT_NEAR(op->GetCurveBoundaries().GetHighParam() - op->GetCurveBoundaries().GetLowParam(), 0.2, 1e-4);
  }
}

// The cubic z = x²(x + 7) / 10000 crosses the plane where a stretch begins, and only touches it at the end, where
// rounding makes it rise or fall.
TEST(CurveSurface, ContactsThatBoundAStretchAreNoCrossings) {
  Model model;
  for (int i = 0; i < 50; ++i) {
    VekMathVector normal(std::sin(i), std::cos(2 * i), 0.5), along = normal ^ kX;
    normal.Normalize(), along.Normalize();
    VekPlane* const plane = model.factory->CreatePlane(VekMathPlane(model.P(0, 0, 0), normal));
    std::vector<VekMathPoint> points;
    // These are the control points of x³ + 7x² over -9 to 9. At the start the value is -162 and
    // the slope 117, so the second one is -162 + 6 * 117 = 540. The height is multiplied by 1e-4
    // when they are placed.
    for (const auto& [x, z] : {std::pair(-9., -162.), {-3., 540.}, {3., -918.}, {9., 1296.}})
      points.push_back(model.P(0, 0, 0) + along * x + normal * (1e-4 * z));
    VekCurve* const cubic =
        model.factory->CreateNurbsCurve(MakeKnots(3, {0, 18}), 0, VekMathSetOfPoints(points.data(), 4), nullptr);
    const Operator op(VekCreateIntersection(model.factory, model.newest, cubic, plane, VekSkillUnrun));
    op->SetTolerance(0.1);
    op->Run();
    EXPECT_EQ(op->GetNumberOfCurves(), 1);
    ASSERT_EQ(op->GetNumberOfPoints(), 1) << i;
    EXPECT_TRUE(op->NextPoint());
    // The parameter is x + 9, so the crossing at x = -7 is at 2. The contact at x = 0 would be at
    // 9 and must not appear as a point, however rounding lets the curve pass there.
    EXPECT_NEAR(op->GetCurveParam().GetParam(), 2, 1e-3);
  }
}

// Parabolas that begin where they touch a plane, a hundred metres away: rounding keeps them on it for a while.
TEST(CurveSurface, CurvesLeaveAtOnceWhereTheyTouch) {
  Model model;
  for (int i = 0; i < 60; ++i) {
    VekMathVector normal(std::sin(i), std::cos(2 * i), 0.5), along = normal ^ kX;
    normal.Normalize(), along.Normalize();
    const VekMathPoint start = model.P(120'000, -50'000, i);
    VekPlane* const plane = model.factory->CreatePlane(VekMathPlane(start, normal));
    // The three control points give the height x² / (2 * radius). For the largest radius of 300
    // the curve stays within 0.001 of the plane for about 0.77, and even then the answer is a
    // single point and no stretch.
    const double radius = 10 * (1 + i % 30), reach = 20;
    const VekMathPoint points[] = {start, start + along * (0.5 * reach),
                                   start + along * reach + normal * (0.5 * reach * reach / radius)};
    VekCurve* const parabola =
        model.factory->CreateNurbsCurve(MakeKnots(2, {0, reach}), 0, VekMathSetOfPoints(points, 3), nullptr);
    // Even runs begin a millionth behind the contact, so the curve is already leaving when it
    // starts and the contact is not exactly at the limit.
    const double from = i % 2 ? 0 : 1e-6;
    const Operator op(VekCreateIntersection(model.factory, model.newest, parabola, plane, VekSkillUnrun));
    op->SetCurveLimits(VekCrvLimits(from, reach, parabola->GetParamReference()));
    op->Run();
    EXPECT_EQ(op->GetNumberOfPoints(), 1) << i;
    EXPECT_EQ(op->GetNumberOfCurves(), 0) << i;
  }
}

// A spring begins on the plane that cuts it along its axis, and comes back there after each half turn.
TEST(CurveSurface, SpringsCrossAPlaneTwiceInEachTurn) {
  Model model;
  // The plane holds the axis of the spring and its first place, so the curve crosses it after each
  // half turn.
  const VekPlane* plane = model.factory->CreatePlane(VekMathPlane(model.P(0, 0, 0), kX, kZ));
  for (const int turns : {16, 30, 64, 100}) {
    const VekCurve* spring = model.factory->CreateHelix(VekMathAxis(model.P(0, 0, 0), kX, kY, kZ), model.P(10, 0, 0),
                                                        24. / turns, 0, turns * Vek2PI);
    const Operator op(VekCreateIntersection(model.factory, model.newest, spring, plane, VekSkillRunNow));
    // Two crossings for each turn and one more, because both the first and the last place of the
    // spring are on the plane.
    EXPECT_EQ(op->GetNumberOfPoints(), 2 * turns + 1);
  }
}

// The track of a cam, given by formulas, rises through a plane at each lobe and falls through it behind. Its arc is the
// whole turn.
TEST(CurveSurface, TracksCrossAPlaneTwiceAtEachLobe) {
  Model model;
  constexpr double kRadius = 50, kTurn = Vek2PI * kRadius;
  VekSurface* const drum = model.factory->CreateCylinder(VekMathAxis(), kRadius, 0, 20, 0, Vek2PI);
  VekSurface* const middle = model.factory->CreatePlane(VekMathPlane(model.P(0, 0, 10), kX, kY));
  const double along[] = {0, 1};
  // With the coefficients 0 and 1 the first surface parameter is the curve parameter itself, so
  // the track goes round the drum once in its range.
  const VekMathPolynomX u(1, along);
  for (const int lobes : {16, 24, 40}) {
    const VekMathTrigonometricX v(0, 0.5, 10, lobes / kRadius, VekGetDefaultTolerance());
    VekCurve* const track = model.factory->CreatePCurveEquation(&u, &v, 0, kTurn, 0, kTurn, drum);
    // Each lobe crosses twice, and the track begins and ends at the height of the plane, which
    // adds one.
    EXPECT_EQ(model.Run(track, middle)->GetNumberOfPoints(), 2 * lobes + 1);
  }
}

TEST(CurveSurface, BordersOfStretchesArePointsOnDemand) {
  Model model;
  const VekMathAxis axis(model.P(0, 0, 0), kX, kY, kZ);
  // The cylinder only reaches from height 6 to 9. The first helix rises from 0 to 15 and passes
  // both borders, while the second one starts between them at 1.4 * 5 = 7 and passes only the
  // upper one.
  VekCylinder* cylinder = model.factory->CreateCylinder(axis, 10, 6, 9, 0, Vek2PI);
  VekCurve* over = model.factory->CreateHelix(axis, model.P(10, 0, 0), 5, 0, 3 * Vek2PI);  // heights 0 to 15
  VekCurve* inside = model.factory->CreateHelix(axis, model.P(10, 0, 0), 5, 1.4 * Vek2PI, 3 * Vek2PI);  // starts at 7
  VekLine* ruling = model.Line(model.P(0, 10, 0), model.P(0, 10, 15));
  // Both switches have to allow the points, and either one alone takes them away. With both on,
  // the helix that passes both borders gives two points. The one that starts inside and the
  // straight ruling give none.
  const struct {
    VekCurve* curve;
    bool wantsBorders, wantsPoints;
    int points;
  } cases[] = {{over, true, true, 2},
               {over, false, true, 0},
               {over, true, false, 0},
               {inside, true, true, 0},
               {ruling, true, true, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const Operator op(VekCreateIntersection(model.factory, model.newest, c.curve, cylinder, VekSkillUnrun));
    op->SetBorderSolutions(c.wantsBorders);
    op->SetNoPointAtConfusionExtremity(!c.wantsPoints);
    op->Run();
    EXPECT_EQ(op->GetNumberOfCurves(), 1);
    ASSERT_EQ(op->GetNumberOfPoints(), c.points);
    // The points come in the order of the curve, which rises: first the lower border at 6, then
    // the upper one at 9.
    for (int i = 0; op->NextPoint(); ++i) EXPECT_NEAR(op->GetSurfaceParam().GetParamV(), i == 0 ? 6 : 9, 1e-6);
  }
}

// A strip so narrow that both ends of the stretch are one place of the surface.
TEST(CurveSurface, MixedSolutionsAreStretchesForOneRun) {
  Model model;
  VekPlane* plane = model.Plane();
  VekLine* line = model.Line(model.P(-50, 0, 0), model.P(50, 0, 0));
  const Operator op(VekCreateIntersection(model.factory, model.newest, line, plane, VekSkillUnrun));
  // The tolerance is smaller than the strip, so the stretch can be told from a point along the
  // curve. The strip is 6e-4 wide, which is still within the resolution of the surface's places.
  op->SetTolerance(1e-4);
  op->SetSurfaceLimits(VekSurLimits(0, -10, 6e-4, 10, plane->GetParamReference()));
  // Each call runs the same operator again, so two calls in a row show what is left of a setting
  // after the first run.
  const auto expect = [&](int points, int curves) {
    op->Run();
    EXPECT_TRUE(op->IsMixedSolution());
    EXPECT_EQ(op->GetNumberOfPoints(), points);
    EXPECT_EQ(op->GetNumberOfCurves(), curves);
  };
  const auto tryOnly = [&](VekBoolean on) {
    op->SetTryOnlyConfusion(line->CreateParam(50), plane->CreateParam(0, 0), line->CreateParam(50 + 6e-4),
                            plane->CreateParam(6e-4, 0), on);
  };
  // Asks for stretches instead of points. It holds for the next run alone: the first call gives
  // the stretch, the second one a point again.
  op->SetMixedSolutionsTreatment();
  expect(0, 1);
  expect(1, 0);
  // The same with the operator restricted to the stretch between two given places, in this order
  // of calls. Lifting the restriction afterwards leaves the plain answer, which is a point.
  op->SetMixedSolutionsTreatment(), tryOnly(1);
  expect(0, 1);
  tryOnly(0);
  expect(1, 0);
}

TEST(CurveSurface, ReportsWrongUse) {
  Model model;
  VekPlane* plane = model.Plane();
  VekLine* line = model.Line(model.P(0, 0, -5), model.P(0, 0, 5));
  // Joins the message id and its first two parameters into one line, and gives an empty string if
  // nothing was thrown. Only input errors are caught, so another exception still ends the test as
  // a failure.
  const auto getFault = [](const std::function<void()>& action) -> std::string {
    try {
      action();
    } catch (const VekGeoOpeInputError::ThrowSmartPtr& error) {
      return std::string(error->GetMsgId()) + " " + error->GetParameter(1) + " " + error->GetParameter(2);
    }
    return "";
  };
  const Operator op = model.Run(line, plane);
  // The operator has run and holds a point, but none is current until NextPoint has been called.
  // The messages name the call that is missing first and then the method that asked.
  EXPECT_EQ(getFault([&] { op->GetCurveParam(); }), "InvalidGetUse NextPoint GetCurveParam");
  // The sign is reported under the name of GetCurveParam, and the orientation under that of
  // GetCurveBoundaries. The texts are compared in full, so these names are part of what is tested.
  EXPECT_EQ(getFault([&] { op->GetPointSign(); }), "InvalidGetUse NextPoint GetCurveParam");
  EXPECT_EQ(getFault([&] { op->GetOrientation(); }), "InvalidGetUse NextCurve GetCurveBoundaries");
  EXPECT_TRUE(op->NextPoint());
  // Stepping past the last point leaves no current one, so reading fails again as it did before
  // the first step.
  EXPECT_FALSE(op->NextPoint());
  EXPECT_EQ(getFault([&] { op->GetSurfaceParam(); }), "InvalidGetUse NextPoint GetSurfaceParam");
  const auto create = [&](VekGeoFactory* factory, const VekCurve* curve, const VekSurface* surface) {
    // If the creation succeeds, the operator is deleted at once and the answer is an empty string.
    return getFault([&] { delete VekCreateIntersection(factory, model.newest, curve, surface, VekSkillRunNow); });
  };
  // With everything missing the curve is reported, then the surface, and the factory last. Each
  // call adds one argument to reach the next check.
  EXPECT_EQ(create(nullptr, nullptr, nullptr), "NULLPointer VekIntersectionCrvSur VekCurve");
  EXPECT_EQ(create(nullptr, line, nullptr), "NULLPointer VekIntersectionCrvSur VekSurface");
  EXPECT_EQ(create(nullptr, line, plane), "NULLPointer VekIntersectionCrvSur VekGeoFactory");
}

TEST(CurveSurfaceReplay, PointsAndStretchesAreRecordedAndCompared) {
  for (const bool lies : {false, true})
    CheckReplay("VekIntersectionCrvSur", [&](bool first) {
      Model model;
      VekCylinder* cylinder =
          model.factory->CreateCylinder(VekMathAxis(model.P(0, 0, 0), kX, kY, kZ), 10, -20, 20, 0, Vek2PI);
      // The flag changes the input a little, the end of the helix or one height of the line, so
      // the two variants have different answers. The helix has the radius of the cylinder and lies
      // on it, while the line goes through it.
      VekCurve* curve = lies ? static_cast<VekCurve*>(model.factory->CreateHelix(
                                   VekMathAxis(model.P(0, 0, 0), kX, kY, kZ), model.P(10, 0, 0), 5, 1, first ? 4 : 3))
                             : model.Line(model.P(-20, first ? 1 : 2, 0), model.P(20, 3, 4));
      const Operator op(VekCreateIntersection(model.factory, model.newest, curve, cylinder, VekSkillUnrun));
      op->Run();
    });
}

extern "C" VekOzmOperator* VekLoadVekIntersectionCrvSur(VekOzmStream& stream, short level, short version);

// A ray that ends inside a sphere, as every version wrote it.
TEST(CurveSurfaceReplay, ReadsEveryVersionOfItsRecords) {
  // Writes the record of each version by hand and reads it back. The fields have to follow in
  // exactly this order, since nothing in the loop marks where one begins.
  for (short version = 1; version <= 7; ++version) {
    SCOPED_TRACE(version);
    Model model;
    VekLine* const line = model.Line({0, 1, -50}, {0, 1, 50});
    VekSurface* const sphere = model.factory->CreateSphere(VekMathAxis(VekMathPoint(), kX, kY, kZ), 20);
    const VekSurLimits limits = sphere->GetLimits();
    VekOzmStream record;
    // Up to version 5 flags are written as bytes, from version 6 on as booleans.
    const auto writeFlags = [&](std::initializer_list<uchar> flags) {
      for (const uchar flag : flags) version >= 6 ? record.WriteBoolean(flag) : record.WriteUChar(flag);
    };
    if (version >= 4) VekExtOzmReplay::StreamConfig(model.newest, record);
    // From version 2 on the geometry goes into a pack, and the surface carries its limits with it.
    // Version 1 writes a plain array of both and the limits of the surface afterwards.
    if (version >= 2) {
      VekGeometryPack pack(model.newest, nullptr);
      pack.AddCurve(line), pack.AddSurface(sphere, limits);
      pack.Stream(record);
    } else {
      VekGeometry* const both[] = {line, sphere};
      record.WriteGeometryZ9(both, 2, "InputGeometry");
      record.WriteSurLimits(limits, sphere);
    }
    record.WriteDouble(line->GetLimits().GetLowParam());
    // The line goes from z = -50 to 50, and this upper limit stops it at 0, inside the sphere. It
    // crosses once, while the whole line would cross twice, so a wrong reading of the limits would
    // show in the count.
    record.WriteDouble(line->GetLimits().GetLowParam() + 50);
    record.WriteDouble(model.factory->GetResolution());
    writeFlags({0, 0, 0, 0, 0, 0});
    if (version >= 3) {
      writeFlags({0});
      // From version 3 on there is a place on the curve and one on the surface for each end of a
      // wanted stretch. They are written even though the flag before them is off.
      for (int end = 0; end < 2; ++end)
        record.WriteCrvParam(VekCrvParam(), line), record.WriteSurParam(VekSurParam(), sphere);
    }
    if (version >= 5) writeFlags({0});
    if (version >= 6) writeFlags({0, 0, 0});

    std::vector<unsigned char> bytes(record.GetLength());
    record.GetMemoryCopy(bytes.data(), bytes.size());
    VekOzmStream stream(bytes.data(), bytes.size());
    std::unique_ptr<VekOzmOperator> op(VekLoadVekIntersectionCrvSur(stream, 1, version));
    ASSERT_NE(op, nullptr);
    // Nothing may be left over, which shows that the reader took as many fields as this version
    // has.
    EXPECT_EQ(stream.GetRemaining(), 0u);
    op->Run();
    EXPECT_EQ(static_cast<VekIntersectionCrvSur&>(*op).GetNumberOfPoints(), 1);
    // The operator is released before the container is closed, because it works on geometry that
    // was read into that container.
    op.reset();
    VekCloseOzmContainer(stream.GetFactory());
  }
}

// The teeth of a saw come within the resolution of a plane, some nearer than others. Each is a contact of its own.
TEST(CurveSurface, EveryToothOfASawTouchesAPlane) {
  Model model;
  constexpr int kTeeth = 40;
  std::vector<double> knots;
  VekMathSetOfPoints corners(2 * kTeeth + 1);
  for (int i = 0; i <= 2 * kTeeth; ++i) {
    knots.push_back(i);
    // Odd corners are the tips. Their depths go through 1e-4, 2e-4 and 3e-4 in turn, all within
    // the resolution, and between them the saw goes down to -1. A search that keeps only the
    // nearest tip, or joins neighbours, would come out below 40.
    corners.Set(i, model.P(i, 0, i % 2 ? -1e-4 * (1 + i / 2 % 3) : -1));
  }
  VekCurve* const saw = model.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, corners, nullptr);
  EXPECT_EQ(model.Run(saw, model.Plane())->GetNumberOfPoints(), kTeeth);
}

// The edge of a folded wall is one straight p-curve, with the corner inside. A ball that lies 2 mm beside the corner
// meets it as it meets the two lines.
TEST(CurveSurface, CrossingsBesideACornerAreFound) {
  Model model;
  VekGeoFactory* const factory = model.factory;
  constexpr double kSide = 300, kRadius = 50, kBeside = 2;
  for (const double angle : {0.35, 0.7, 1.05})
    for (const double turn : {-0.3, -0.1, 0.1, 0.3}) {
      SCOPED_TRACE(testing::Message() << angle << ", " << turn);
      // Both sides start at the origin and are 300 long, with this angle between them. The
      // profile's parameter is its length, so the corner is at 300.
      const VekMathPoint corners[] = {{0, kSide, 0}, {0, 0, 0}, {kSide * std::sin(angle), kSide * std::cos(angle), 0}};
      VekCurve* const profile =
          factory->CreateNurbsCurve(MakeKnots(1, {0, kSide, 2 * kSide}), 0, VekMathSetOfPoints(corners, 3), nullptr);
      VekSurface* const wall =
          factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 0, 1), -25, 0);
      // The centre lies between the two sides, at shares of the angle from 0.2 to 0.8, and 52 away
      // from the corner. With the radius 50 the corner stays 2 outside the ball, while both sides
      // cut into it.
      const double way = (0.5 + turn) * angle, distance = kRadius + kBeside;
      VekSurface* const ball = factory->CreateSphere(
          VekMathAxis(VekMathPoint(distance * std::sin(way), distance * std::cos(way), 0), kX, kY, kZ), kRadius);
      // The count comes from the two sides as separate lines, so it needs no number of its own.
      // The single p-curve has to find the same crossings although they lie close to the corner on
      // both sides of it.
      int expected = 0;
      for (const int i : {0, 1})
        expected += model.Run(factory->CreateLine(corners[i], corners[i + 1]), ball)->GetNumberOfPoints();
      // In the parameters of the wall this is one straight line from 0 to 600 at height 0. Its
      // bend in space at 300 does not show in the p-curve itself.
      VekCurve* const edge = factory->CreatePLine(wall->CreateParam(0, 0), wall->CreateParam(2 * kSide, 0), wall);
      EXPECT_EQ(model.Run(edge, ball)->GetNumberOfPoints(), expected);
    }
}

// Results as every version wrote them: a crossing or a stretch, the same or another one.
TEST(CurveSurfaceReplay, ComparesResultsOfEveryVersion) {
  Model model;
  VekPlane* plane = model.Plane();
  VekLine* lines[] = {model.Line(model.P(0, 0, -5), model.P(0, 0, 5)),
                      model.Line(model.P(-50, 1, 0), model.P(50, 1, 0))};
  for (VekLine* line : lines)
    for (const double off : {0, 1})
      for (short version = 1; version <= 7; ++version) {
        SCOPED_TRACE(testing::Message() << "version " << version << ", off by " << off);
        const bool isCrossing = line == lines[0];
        VekOzmStream record;
        // The record starts with the number of points and of curves, here 1 and 0 or the other way
        // round. Both fit the operator's own answer, so only what follows can differ.
        record.WriteLong(isCrossing), record.WriteLong(!isCrossing);
        if (isCrossing) {
          // The line starts at z = -5, so the crossing is at parameter 5. Adding one gives a
          // result that has to be refused.
          record.WriteCrvParam(line->CreateParam(5 + off), line);
          record.WriteSurParam(plane->CreateParam(0, 0), plane);
        } else if (version >= 2) {
          // The recorded stretch lies on the plane at y = 1 as the true one does, or beside it at
          // y = 2. For version 1 no stretch is written at all.
          VekPCurve* pcurve =
              model.factory->CreatePLine(plane->CreateParam(-50, 1 + off), plane->CreateParam(50, 1 + off), plane);
          VekGeometryPack pack(model.newest, nullptr);
          // From version 7 on the limits of the curve are written with it.
          version >= 7 ? pack.AddCurve(pcurve, pcurve->GetLimits()) : pack.AddCurve(pcurve);
          pack.Stream(record);
        }
        std::vector<unsigned char> bytes(record.GetLength());
        record.GetMemoryCopy(bytes.data(), bytes.size());
        VekOzmStream stream(bytes.data(), bytes.size());
        VekOzmOutput out(VekOzmOutput::Standard);
        const Operator op = model.Run(line, plane);
        // A result of version 1 passes whenever the counts agree, even for the crossing that is
        // off by one. Later versions have to tell the difference.
        EXPECT_EQ(op->ValidateOutput(stream, out, version), version == 1 || off == 0);  // the first one only counted
        // The stream has a factory only if there is one to close, so the pointer is tested first.
        if (VekGeoFactory* const read = stream.GetFactory()) VekCloseOzmContainer(read);
      }
}
