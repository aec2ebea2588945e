// What creations make of their arguments, and what they refuse.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>

#include "RunElsewhere.h"
#include "SplineSurface.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekGeoObInError.h"
#include "VekGeometricObjectsInputError.h"
#include "VekKnotVector.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmnull.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnCurve.h"
#include "VekProcCurve.h"
#include "VekProcOffsetTabProfileDef.h"
#include "VekRevolutionSurface.h"
#include "VekSimpleDraftSurfaceCreationData.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekSplineLaw.h"
#include "VekTabulatedCylinder.h"
#include "VekUnicodeString.h"

namespace {

// Curves, surfaces and laws are created with known arguments, and the results are compared with
// values worked out by hand; arguments that contradict each other must be refused without a trace.
// The tests distinguish three answers: a usable object, null for geometry that degenerates, and an
// exception for inconsistent input. Knots, ExpectLimits and ExpectPoint serve the first part,
// where shapes are repeated at several scales. Parameters on circles, cylinders and spheres are
// arc lengths, so expected limits are radius times angle.
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

// Takes each distinct knot once with its multiplicity, and both lists must be equally long, as
// just the length of the first is passed on. The number of poles that fits is the sum of the
// multiplicities - degree - 1: degree 2 with {3, 3} needs 6 - 2 - 1 = 3.
VekKnotVector Knots(int degree, std::vector<double> knots, std::vector<int> multiplicities) {
  VekKnotVector vector(degree);
  vector.SetNonUniformKnotVector(degree, static_cast<int>(knots.size()), knots.data(), multiplicities.data());
  return vector;
}

// The tolerance is relative to the upper limit, so an expected upper limit of 0 would demand exact
// equality.
void ExpectLimits(const VekCurve* curve, double low, double high) {
  const VekCrvLimits limits = curve->GetLimits();
  EXPECT_NEAR(limits.GetLowParam(), low, 1e-12 * std::fabs(high));
  EXPECT_NEAR(limits.GetHighParam(), high, 1e-12 * std::fabs(high));
}
// The coordinates are given in units of s, and the tolerance grows with it, so one set of numbers
// serves each scale.
void ExpectPoint(const VekMathPoint& found, double x, double y, double z, double s) {
  EXPECT_NEAR(found[0], x * s, 1e-12 * s);
  EXPECT_NEAR(found[1], y * s, 1e-12 * s);
  EXPECT_NEAR(found[2], z * s, 1e-12 * s);
}

}  // namespace

TEST(FactoryCreation, ReadsItsArgumentsAtEveryScale) {
  for (const double s : {0.01, 1.0, 100.0}) {
    // The resolution scales with the shapes, and the model size follows it: 0.00001 gives 10000 at
    // s = 0.01.
    VekGeoFactory* const factory = VekCreateOzmContainer(0.001 * s);
    EXPECT_DOUBLE_EQ(factory->GetModelSize(), 1e6 * s);
    const VekMathPlane xy;
    const VekMathAxis axis;
    const auto at = [](const VekCurve* curve, double t) { return curve->EvalPoint(curve->CreateParam(t)); };

    // 0.5 pi lies below the start and becomes 2.5 pi; times the radius 2 this gives 3 pi to 5 pi.
    // The parameter 4 pi is then the angle 2 pi, at (2, 0, 0).
    const VekCircle* const arc = factory->CreateCircle(2 * s, xy, 1.5 * VekPI, 0.5 * VekPI);  // the end is raised
    ExpectLimits(arc, 3 * VekPI * s, 5 * VekPI * s);
    ExpectPoint(at(arc, 4 * VekPI * s), 2, 0, 0, s);
    ExpectLimits(factory->CreateCircle(2 * s, xy, 1, 1), 2 * s, (2 + 4 * VekPI) * s);  // no width: a whole turn

    VekPlane* const plane = factory->CreatePlane(xy);
    const auto on = [&](double u, double v) { return plane->CreateParam(u * s, v * s); };
    ExpectLimits(factory->CreatePLine(on(3, -1), on(3, 7), plane), -1 * s, 7 * s);  // t = v where u is constant
    // Start, a point on the way, and end: half a circle of radius 1, so its length is pi.
    const VekPCircle* const left = factory->CreatePCircle(on(1, 0), on(0, 1), on(-1, 0), plane);
    const VekPCircle* const right = factory->CreatePCircle(on(-1, 0), on(0, 1), on(1, 0), plane);
    ExpectLimits(left, 0, VekPI * s);
    ExpectPoint(at(right, 0.5 * VekPI * s), 0, 1, 0, s);  // the same arc, told from its other end

    // Columns 1 and 2 of rows (t, u, v); sample i is knot i.
    VekMathSetOfPointsND params(1), rows(3), d1(3), d2(3);
    for (int i = 0; i < 4; ++i) {
      // With t = i * s, u is t * t / s, so its derivatives are 2 * t / s = 2 * i and 2 / s; v is
      // -t, with -1 and 0. Just the second derivative depends on the scale.
      const double t = i * s, row[] = {t, i * i * s, -i * s}, first[] = {1, 2.0 * i, -1}, second[] = {0, 2 / s, 0};
      params.AddPoint(&t), rows.AddPoint(row), d1.AddPoint(first), d2.AddPoint(second);
    }
    const VekPSpline* const spline = factory->CreatePSpline(params, rows, d1, d2, 1, 2, plane);
    ExpectPoint(at(spline, 1.5 * s), 2.25, -1.5, 0, s);  // a parabola is met between the samples, too
    // Samples are counted from 1, so number 3 is the one with i = 2.
    EXPECT_EQ(spline->GetOneParam(3), 2 * s);

    // The angle is measured from the base plane and the second parameter runs along the slanted
    // line: from radius 2, a length of 4 at 60 degrees leads to 2 + 4 * 0.5 = 4 outwards and 4 *
    // 0.866 = 3.46 upwards.
    const VekCone* const cone = factory->CreateCone(axis, 2 * s, VekPI / 3, 0, VekPI, 0, 4 * s);
    ExpectPoint(cone->EvalPoint(cone->CreateParam(0, 4 * s)), 4, 0, 2 * std::sqrt(3.0), s);
    // A quarter turn at radius 3 is 1.5 pi long, which leads from the equator to the pole.
    const VekSphere* const sphere = factory->CreateSphere(axis, 3 * s);
    ExpectPoint(sphere->EvalPoint(sphere->CreateParam(0, 1.5 * VekPI * s)), 0, 0, 3, s);

    // The weights of a grid run the other way than its points.
    VekMathGridOfPoints grid(2, 3);
    double weights[6];
    for (int i = 0; i < 2; ++i)
      for (int j = 0; j < 3; ++j) {
        grid(i, j) = VekMathPoint(i * s, j * s, 0);
        // The first index runs fastest, giving 1, 2, 11, 12, 21, 22. Read back with indices
        // counted from 1, (2, 3) is i = 1, j = 2: 1 + 1 + 20 = 22.
        weights[j * 2 + i] = 1 + i + 10 * j;
      }
    const VekNurbsSurface* const nurbs =
        factory->CreateNurbsSurface(Knots(1, {0, s}, {2, 2}), Knots(2, {0, s}, {3, 3}), 1, grid, weights);
    EXPECT_EQ(nurbs->GetOneWeight(2, 3), 22);
    VekCloseOzmContainer(factory);
  }
}

// A person types 6.2832 for a whole turn, and 1.571 for the top of a dome.
TEST(FactoryCreation, RoundedAnglesPassNeitherAWholeTurnNorTheAxis) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  const VekMathAxis axis;
  const VekMathPlane upright(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  constexpr double kRadius = 250;
  // 6.2832 is 0.000015 more than a whole turn, and 2 * 3.14159 is 0.000005 less. Both have to
  // become exactly one turn from the given start, or the circle would overlap itself or stay open
  // by a hair.
  for (const auto& [start, end] : {std::pair(0., 6.2832), std::pair(-3.142, 3.142), std::pair(0., 2 * 3.14159)}) {
    ExpectLimits(factory->CreateCircle(kRadius, upright, start, end), kRadius * start, kRadius * (start + Vek2PI));
    const VekSurface* const pipe = factory->CreateCylinder(axis, kRadius, 0, 1, start, end);
    EXPECT_TRUE(pipe->IsClosedU()) << end;
  }
  const auto expectTop = [](const VekSurface* surface, double height) {
    // The upper corner of the limits has the largest second parameter, which is where the dome
    // should end on the axis.
    const VekMathPoint top = surface->EvalPoint(surface->GetLimits().GetHigh());
    EXPECT_LT(top.DistanceTo(VekMathPoint(0, 0, height)), 1e-9);
  };
  // 1.571 is 0.0002 more than a right angle, which at radius 250 is 0.05 past the pole.
  for (const double end : {1.5708, 1.571}) {
    expectTop(factory->CreateSphere(axis, kRadius, 0, Vek2PI, 0, end), kRadius);
    // The plane is spanned by x and z, so the arc climbs from (250, 0, 0) to the axis. Passing it
    // would make the turned surface fold over itself around the pole.
    VekCurve* const arc = factory->CreateCircle(kRadius, upright, 0, end);
    expectTop(factory->CreateRevolutionSurface(arc, arc->GetLimits(), axis, 0, Vek2PI), kRadius);
  }
  // The same from below: this angle stops 0.0003 short of the pole and has to be carried up to it.
  expectTop(factory->CreateSphere(axis, kRadius, 0, Vek2PI, 0, 3.14159 / 2), kRadius);
  const VekMathAxis down(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, -1, 0), VekMathVector(0, 0, -1));
  // At 45 degrees and radius 250 the tip lies at -250 * sqrt(2) = -353.553. The typed -353.56 is
  // beyond it, where the cone would open again, so the lower limit has to come back to the tip.
  const VekSurface* const spinner = factory->CreateCone(down, kRadius, VekPI / 4, 0, Vek2PI, -353.56, 0);
  const VekMathPoint tip = spinner->EvalPoint(spinner->GetLimits().GetLow());
  EXPECT_NEAR(std::hypot(tip[0], tip[1]), 0, 1e-9);
  VekCloseOzmContainer(factory);
}

// Directions that were typed with three decimals are not quite at right angles.
TEST(FactoryCreation, ShapesAboutATypedAxisAreRoundAndContainTheirProfile) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  // The first two directions have a product of 0.0006 instead of 0. Used as they are, they would
  // give an ellipse instead of a circle.
  const VekMathAxis typed(VekMathPoint(), VekMathVector(0.612, 0.354, -0.707), VekMathVector(-0.5, 0.866, 0),
                          VekMathVector(0.612, 0.354, 0.707));
  const VekMathVector up = typed.GetThirdDirection();
  constexpr double kRadius = 100;
  const VekSurface* const pipe = factory->CreateCylinder(typed, kRadius, -10, 10, 0, Vek2PI);
  VekCurve* const line = factory->CreateLine(VekMathPoint() + typed.GetFirstDirection() * kRadius,
                                             VekMathPoint() + typed.GetFirstDirection() * kRadius + up * 50);
  const VekSurface* const turned = factory->CreateRevolutionSurface(line, line->GetLimits(), typed, 0, Vek2PI);
  for (int k = 0; k < 8; ++k) {
    const double angle = k * VekPI / 4;
    const VekMathVector arm = pipe->EvalPoint(pipe->CreateParam(kRadius * angle, 0)) - VekMathPoint();
    // The cross product with the axis direction leaves the distance from the axis, which has to be
    // the radius at each of the eight angles.
    EXPECT_NEAR((arm ^ up).Norm(), kRadius, 1e-9) << angle;
    // The places run from 0 to 42 on a line of length 50. At angle 0 the turned surface has to
    // pass through the profile as it was given, not beside it.
    const VekMathPoint onLine = line->EvalPoint(line->CreateParam(6 * k));
    EXPECT_LT(turned->EvalPoint(turned->CreateParam(6 * k, 0)).DistanceTo(onLine), 1e-9) << k;
  }
  VekCloseOzmContainer(factory);
}

TEST(FactoryCreation, RefusesInconsistentDataAndStaysAsItWas) {
  VekGeoFactory *const factory = VekCreateOzmContainer(), *const other = VekCreateOzmContainer();
  VekGeoFactoryProtected* const inner = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory);
  const VekMathPlane xy;
  VekPlane *const plane = factory->CreatePlane(xy), *const foreign = other->CreatePlane(xy),
                  *const removed = factory->CreatePlane(xy);
  VekCartesianPoint* const lostPoint = factory->CreateCartesianPoint(1, 2, 3);
  const double law[] = {0, 1, 2};
  VekSplineLaw* const lostLaw = factory->CreateSplineLaw(3, law, law);
  // The pointers are kept on purpose: cases below pass them in after the removal and expect a
  // refusal, not a crash.
  factory->Remove(removed), factory->Remove(lostPoint), factory->Remove(lostLaw);
  VekGeoFactory* const closed = VekCreateOzmContainer();
  VekCloseOzmContainer(closed);
  const double noNumber[] = {kNaN, 1};
  const VekMathPolynomX nowhere(1, noNumber);
  VekCylinder* const cylinder = factory->CreateCylinder(VekMathAxis(), 2, 0, 1, 0, 3);
  VekProcOffsetTabProfileDef wrongOffset(factory->CreateLine(VekMathPoint(), VekMathPoint(1, 0, 0)),
                                         VekMathDirection(0, 0, 1), kNaN, 0, 0);  // stays the caller's
  VekSimpleDraftSurfaceCreationData draft;
  // The plane belongs to this container and the neutral curve to the other one, which is the
  // contradiction under test.
  draft.ruled = plane, draft.neutral = other->CreateCircle(2, xy);
  VekCircle* const circle = factory->CreateCircle(2, xy);
  const VekSurParam a = plane->CreateParam(0, 0), b = plane->CreateParam(1, 1);
  VekMathSetOfPoints poles(3), wrongPole(3);
  for (int i = 0; i < 3; ++i) poles.Set(i, VekMathPoint(i, i * i, 0)), wrongPole.Set(i, VekMathPoint(i, kNaN, 0));
  const VekKnotVector quadratic = Knots(2, {0, 1}, {3, 3});
  const double fine[] = {1, 1, 1}, zero[] = {1, 0, 1}, negative[] = {1, 1, -1};
  VekMathSetOfPointsND params(1), rows(3), shorter(3);
  // The middle value is the largest, so the parameters do not increase. The shorter set leaves
  // that row out and has two rows against three.
  for (const double t : {0.0, 2.0, 1.0}) {
    const double row[] = {t, t, 0};
    params.AddPoint(&t), rows.AddPoint(row);
    if (t < 2) shorter.AddPoint(row);
  }
  VekMathSetOfPointsND wrongRows(3);
  for (const double x : {0.0, kNaN, 2.0}) {
    const double row[] = {x, 0, 0};
    wrongRows.AddPoint(row);
  }
  // Taken after the inputs are ready, since making them changes the count as well.
  const int before = factory->GetNumberOfObjects();

  // The functions are stored here and run in the loop below. They capture by reference, so the
  // inputs above must outlive the table and stay unchanged until then.
  const std::pair<const char*, std::function<void()>> wrong[] = {
      {"knots that decrease",
       [&] {
         // The multiplicities add up to 5, which fits three poles at degree 1, so the order of the
         // knots is what remains to be refused.
         factory->CreateNurbsCurve(Knots(1, {0, 2, 1}, {2, 1, 2}), 0, poles, nullptr);
       }},
      {"a multiplicity above degree + 1",
       [&] {
         // 7 - 2 - 1 = 4 poles are given as needed; what is wrong is the 4 at the first knot,
         // where degree 2 allows 3.
         factory->CreateNurbsCurve(Knots(2, {0, 1}, {4, 3}), 0, VekMathSetOfPoints(4), nullptr);
       }},
      {"poles that do not fit the knots",
       [&] {
         // These knots call for 4 - 1 - 1 = 2 poles, and three are given.
         factory->CreateNurbsCurve(Knots(1, {0, 1}, {2, 2}), 0, poles, nullptr);
       }},
      {"a weight of zero", [&] { factory->CreateNurbsCurve(quadratic, 1, poles, zero); }},
      {"a negative weight", [&] { factory->CreateNurbsCurve(quadratic, 1, poles, negative); }},
      {"a pole that is no number", [&] { factory->CreateNurbsCurve(quadratic, 1, wrongPole, fine); }},
      {"a point that is no number", [&] { factory->CreateCartesianPoint(0, kNaN, 0); }},
      {"a plane along no number",
       [&] { factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(kNaN, 0, 0), VekMathVector(0, 1, 0))); }},
      {"a circle in such a plane",
       [&] {
         factory->CreateCircle(2, VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, HUGE_VAL, 0)));
       }},
      {"a ball about no axis",
       [&] {
         factory->CreateSphere(
             {VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, kNaN)}, 2);
       }},
      {"an endless radius", [&] { factory->CreateCircle(std::numeric_limits<double>::infinity(), xy, 0, 1); }},
      {"parameters that decrease", [&] { factory->CreateSpline(params, rows, rows, rows, 0, 1, 2); }},
      {"sets of different counts", [&] { factory->CreateSpline(params, rows, shorter, rows, 0, 1, 2); }},
      {"a column outside the rows", [&] { factory->CreatePSpline(params, rows, rows, rows, 2, 3, plane); }},
      {"a surface of another container", [&] { factory->CreatePLine(a, b, foreign); }},
      {"a removed surface", [&] { factory->CreatePLine(a, b, removed); }},
      {"limits outside the definition",
       [&] {
         // The circle of radius 2 is 4 pi = 12.57 long, so -50 to 50 goes far beyond it.
         factory->CreateTabulatedCylinder(circle, VekCrvLimits(-50, 50, circle->GetParamReference()),
                                          VekMathDirection(0, 0, 1), 0, 1);
       }},
      {"limits outside the surface to offset",
       [&] { inner->CreateOffsetSurface(1, cylinder, VekSurLimits(-9e9, 0, 9e9, 1, cylinder->GetParamReference())); }},
      {"a removed point", [&] { factory->CreateLine(lostPoint, lostPoint); }},
      {"a circle in a removed plane", [&] { factory->CreateCircle(2, removed); }},
      {"a removed law", [&] { factory->CreateSplineLaw(lostLaw); }},
      {"a hyperbola beyond all numbers", [&] { factory->CreateHyperbola(1, 1, xy, 0, 800); }},
      {"a function that gives no numbers",
       [&] { factory->CreatePCurveEquation(&nowhere, &nowhere, 0, 1, 0, 1, plane); }},
      {"a track with a point that is no number", [&] { factory->CreateSpline(wrongRows); }},
      {"a profile at a distance that is no number", [&] { inner->CreateProcCurve(&wrongOffset); }},
      {"a draft from a curve of another container", [&] { inner->CreateDraftSurface(draft); }},
      {"a closed container", [&] { closed->CreateCartesianPoint(0, 0, 0); }},
      {"a scale for a container in use", [&] { inner->ApplyScale(2, 0, 0.001); }},
  };
  // An exception of another type is not caught here and fails the test. A refusal must also carry
  // a message and leave no half-made object in the container.
  for (const auto& [name, create] : wrong) {
    try {
      create();
      ADD_FAILURE() << name << " was accepted";
    } catch (const VekGeometricObjectsInputError::ThrowSmartPtr& error) {
      EXPECT_STRNE(error->GetMessageText().ConvertToChar(), "") << name;
    }
    EXPECT_EQ(factory->GetNumberOfObjects(), before) << name;
  }

  // Changing an existing curve reports through another class of error than creating one does.
  EXPECT_THROW(circle->SetLimits(VekCrvLimits(-50, 50, circle->GetParamReference())), VekGeoObInError::ThrowSmartPtr);

  // Degenerate geometry is no error: it is null.
  const VekMathPoint o, x(1, 0, 0);
  EXPECT_EQ(factory->CreateLine(o, o), nullptr);
  // Too small and too large for the container are both treated as degenerate, not as wrong input:
  // the answer is null and nothing is thrown.
  EXPECT_EQ(factory->CreateCircle(1e-4, xy), nullptr);
  EXPECT_EQ(factory->CreateCircle(2e6, xy), nullptr);
  // The three points lie on the x axis and leave the plane undetermined; the three points of the
  // arc below lie on one line as well.
  EXPECT_EQ(factory->CreatePlane(o, x, VekMathPoint(3, 0, 0)), nullptr);
  EXPECT_EQ(factory->CreatePLine(a, a, plane), nullptr);
  EXPECT_EQ(factory->CreatePCircle(a, plane->CreateParam(1, 1), plane->CreateParam(2, 2), plane), nullptr);
  EXPECT_EQ(factory->CreateConstantLaw(1, 1, 5), nullptr);
  EXPECT_EQ(
      factory->CreateTabulatedCylinder(factory->CreateLine(o, x), VekCrvLimits(), VekMathDirection(0, 0, 1), 0, 1),
      nullptr);
  // A null support is reported, and gives null.
  const int faults = VekOzmGetFaultCount();
  EXPECT_EQ(factory->CreatePLine(a, b, nullptr), nullptr);
  // One more and no other number: the null support has to be reported once, not again at each
  // level that sees it.
  EXPECT_EQ(VekOzmGetFaultCount(), faults + 1);
  VekCloseOzmContainer(other);
  VekCloseOzmContainer(factory);
}

// A hole of 50 mm in a wall of 100 m whose parameters run from 0 to 1. An arc stays an arc.
TEST(FactoryCreation, MakesSmallCirclesWhereParametersAreNoLengths) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  constexpr double kSize = 1e5, kRadius = 50;
  VekSurface* const wall = MakeSplineSurface(
      factory, [](double u, double v) { return VekMathPoint(kSize * u, kSize * v, 0); }, 1, 1, 4, 4);
  // The radius is given in parameters: 50 / 100000 = 0.0005. Whether a circle is too small has to
  // be judged by its size in space, which is 50 here.
  VekPCircle* const hole = factory->CreatePCircle(kRadius / kSize, wall->CreateParam(0.5, 0.5), 0, 6.28, wall);
  ASSERT_TRUE(hole);
  const VekMathPoint ends[] = {hole->EvalPoint(hole->GetLimits().GetLow()),
                               hole->EvalPoint(hole->GetLimits().GetHigh())};
  // 6.28 is 0.0032 short of a whole turn, which leaves a gap of 0.16 at radius 50. That is a real
  // opening and must not be closed as a rounded whole turn would be.
  EXPECT_NEAR(ends[0].DistanceTo(ends[1]), kRadius * (Vek2PI - 6.28), 1e-3);
  // The same test of size the other way: this circle has a radius of 0.0001 in space.
  EXPECT_EQ(factory->CreatePCircle(1e-4 / kSize, wall->CreateParam(0.5, 0.5), wall), nullptr);
  VekCloseOzmContainer(factory);
}

TEST(FactoryCreation, TellsDevelopersWhyItRefuses) {
  // The setting is wanted for the test below and not for the others, so that test is run
  // separately. The name given here has to stay equal to its name.
  EXPECT_EQ(RunElsewhere("VekOzmDebug=1", "FactoryCreation.DISABLED_ExplainsRefusals"), 0);
}

// GoogleTest passes over names that begin with DISABLED_ in an ordinary run, where the setting
// this test relies on need not be present.
TEST(FactoryCreation, DISABLED_ExplainsRefusals) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  // Capturing has to begin before the creation, as the explanation is written during that call.
  testing::internal::CaptureStderr();
  // 2 radians is about 115 degrees, more than a right angle. The answer is null, and the text has
  // to tell the developer what to do instead.
  EXPECT_EQ(factory->CreateCone(VekMathAxis(), 10, 2, 0, Vek2PI, 0, 5), nullptr);
  EXPECT_NE(testing::internal::GetCapturedStderr().find("turn the axis"), std::string::npos);
  VekCloseOzmContainer(factory);
}
