// Elements of alignments as curves on a plane, and back.

#include <gtest/gtest.h>

#include "CivilReference.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekKnotVector.h"
#include "VekMathInterval.h"
#include "VekMathPlane.h"
#include "VekOzmOutput.h"
#include "VekPCurve.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "VekSurParam.h"
#include "pelmora/approximation/VekFrFApproxCurveCx2.h"
#include "pelmora/civil/VekApproxCivilCurve.h"
#include "pelmora/civil/VekApproxClothoide.h"
#include "pelmora/civil/VekCivilCurveRecognizer.h"
#include "pelmora/factories/CivilFactories.h"

namespace {

using Def = VekCivilCurveDef;

// A plain struct and not a fixture, because one test needs models of two scales; the inherited
// constructors take the scale. The tolerance is that of the model's own factory, so that
// Resolution() fits the scale in use.
struct Scene : TestModel {
  using TestModel::TestModel;
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  const VekTolerance& tolerance = factory->GetToleranceObject();

  // The element leaves start along (0.6, 0.8) and bends to its right, towards (0.8, -0.6). When
  // creation fails, made stays null and the element returned has no imp, which callers test before
  // they use it.
  CivilElement Make(VekCivilCurveType type, const VekMathPoint2D& start, double length, double radius) const {
    VekCivilCurveEvaluator* made = nullptr;
    VekCreateCivilCurveEvaluator(tolerance, newest, start, VekMathVector2D(0.6, 0.8), VekMathVector2D(0.8, -0.6),
                                 length, radius, type, made);
    return CivilElement(made);
  }
  // The curve of an element; null when the operator fails.
  VekPCurve* Convert(const CivilElement& element) const {
    // The operator is gone when this returns, while the curve is still used by the caller. The
    // cast relies on the result being a curve on the plane that was passed in.
    const std::unique_ptr<VekApproxCivilCurve> op(VekCreateApproxCivilCurve(factory, newest, element.imp.get(), plane));
    op->Run();
    VekCurve* curve = nullptr;
    op->GetCurve(curve);
    return static_cast<VekPCurve*>(curve);
  }
  // Element and curve are compared at the same parameter, so a curve of the right shape but with
  // another speed fails too. As 997 is prime, the samples meet the joints of an even division into
  // fewer spans at the two ends only.
  static double Measure(const CivilElement& element, const VekPCurve& curve) {
    double largest = 0;
    for (int i = 0; i <= 997; ++i) {
      const double s = element.start + (element.end - element.start) * i / 997;
      VekSurParam uv;
      curve.GetSurParam(curve.CreateParam(s), uv);
      largest = std::max(largest, element.At(s).point.DistanceTo({uv.GetParamU(), uv.GetParamV()}));
    }
    return largest;
  }
};

// In metres near the origin, and in millimetres at 5,000 km, where the model's resolution is a centimetre.
TEST(CivilCurves, BecomeNurbsAndAreRecognisedAgain) {
  for (const auto& [scale, metre, far] : {std::tuple(1.0, 1.0, 0.0), {1e4, 1000.0, 5e9}}) {
    const Scene scene(scale);
    for (const VekCivilCurveType type : {VekCivilCurve_Parabola_3, VekCivilCurve_Clothoide, VekCivilCurve_Bloss,
                                         VekCivilCurve_Cosinusoidal, VekCivilCurve_Sinusoidal, VekCivilCurve_Helmert})
      for (const double length : {1.0, 120.0, 1e5})
        for (const double turn : {0.05, 1.5}) {
          SCOPED_TRACE(testing::Message() << scale << " " << type << " " << length << " " << turn);
          // Dividing the length by turn keeps the shape the same for all three lengths. For the
          // clothoid the whole change of direction is length / (2 * radius) = turn / 2: with 120
          // and 1.5 the radius is 80 and the angle 0.75.
          const CivilElement element = scene.Make(type, {far, -far / 2}, length * metre, length * metre / turn);
          ASSERT_TRUE(element.imp);
          const VekPCurve* const curve = scene.Convert(element);
          ASSERT_TRUE(curve);
          EXPECT_LE(Scene::Measure(element, *curve), scene.tolerance.Resolution());
          const std::unique_ptr<VekCivilCurveRecognizer> op(
              VekCreateCivilCurveRecognizer(scene.factory, scene.newest, curve));
          // The curve may be off its element by as much as the resolution, as the check above
          // allows, so the recognizer is given the same amount of freedom.
          op->SetTolerance(scene.tolerance.Resolution());
          op->Run();
          VekCivilCurveType found = VekCivilCurve_Unknown;
          EXPECT_EQ(op->GetRecognizedType(found), S_OK);
          EXPECT_EQ(found, type);
          Vek2DCurveEvaluator* again = nullptr;
          op->GetEvaluator(again);
          EXPECT_TRUE(again);
          // A part of it tells as much.
          VekPCurve* const part = scene.Convert(element);
          // SetLimits changes the curve itself, hence a second conversion. For a length of 120 the
          // part runs from 36 to 72, so it has neither the straight start nor the end at the full
          // curvature to go by.
          part->SetLimits(VekCrvLimits(part->CreateParam(0.3 * element.end), part->CreateParam(0.6 * element.end)));
          const std::unique_ptr<VekCivilCurveRecognizer> ofPart(
              VekCreateCivilCurveRecognizer(scene.factory, scene.newest, part));
          ofPart->Run();
          EXPECT_EQ(ofPart->GetRecognizedType(found), S_OK);
          EXPECT_EQ(found, type);
        }
  }
}

TEST(CivilCurves, OfOtherKindsBecomeCurves) {
  const Scene scene;
  // A sine half wave, a transition between circles, and a cable.
  VekCivilCurveEvaluator* made = nullptr;
  VekMathPoint2D origin;
  VekMathInterval domain;
  double a = 0;
  // The smaller circle lies inside the larger one: the centres are 170 apart and 300 - 120 - 170
  // leaves a gap of 10 for the transition. The origin, domain and a are filled by the call but not
  // looked at here.
  ASSERT_EQ(VekCreateCivilCurveEvaluator(scene.tolerance, scene.newest, VekMathPoint2D(), 300, CLOCKWISE,
                                         VekMathPoint2D(170, 0), 120, VekCivilCurve_Helmert, origin, domain, a, made),
            S_OK);
  const CivilElement elements[2] = {scene.Make(VekCivilCurve_SineHalfWavelengthDiminishingTangent, {10, 20}, 80, 300),
                                    CivilElement(made)};
  for (const CivilElement& element : elements) {
    const VekPCurve* const curve = scene.Convert(element);
    ASSERT_TRUE(curve);
    EXPECT_LE(Scene::Measure(element, *curve), 1e-3);
  }

  // An output of the call below, which sets it to the plane the cable hangs in. The plane for the
  // operator must therefore be created from it afterwards, and the end can then be compared in
  // space.
  VekMathPlane vertical;
  Vek2DCurveEvaluator* cable = nullptr;
  ASSERT_EQ(VekCreateCivilCurveEvaluator(scene.tolerance, scene.newest, VekMathPoint(), VekMathPoint(100, 0, 20), 130,
                                         VekMathVector(0, 0, -1), vertical, cable),
            S_OK);
  // The evaluator comes as a bare pointer that the test has to delete. It is declared before the
  // operator, which works on it, and so is destroyed after it.
  const std::unique_ptr<VekBasis2DCurveEvaluator> owned(static_cast<VekBasis2DCurveEvaluator*>(cable));
  const std::unique_ptr<VekApproxCivilCurve> op(
      VekCreateApproxCivilCurve(scene.factory, scene.newest, owned.get(), scene.factory->CreatePlane(vertical)));
  op->Run();
  VekCurve* curve = nullptr;
  ASSERT_EQ(op->GetCurve(curve), S_OK);
  EXPECT_NEAR(curve->EvalPoint(curve->GetLimits().GetHigh()).DistanceTo(VekMathPoint(100, 0, 20)), 0, 1e-6);
}

// The limits of the ground show a part of it; roads go on.
TEST(CivilCurves, LeaveTheLimitsOfTheirPlane) {
  const Scene scene;
  // An element that sets out along (0.6, 0.8) passes v = 20 after about 25 of its 80 units, so
  // most of it lies outside these limits and would be missing or cut if they were applied.
  scene.plane->SetLimits(VekSurLimits(-5, -5, 20, 20, scene.plane->GetParamReference()));
  for (const VekCivilCurveType type :
       {VekCivilCurve_Parabola_3, VekCivilCurve_Clothoide, VekCivilCurve_SineHalfWavelengthDiminishingTangent}) {
    const CivilElement element = scene.Make(type, {0, 0}, 80, 300);
    const VekPCurve* const curve = scene.Convert(element);
    ASSERT_TRUE(curve) << type;
    EXPECT_LE(Scene::Measure(element, *curve), 1e-3);
  }
}

TEST(CivilCurves, TellWhyThereIsNone) {
  const Scene scene;
  const CivilElement small = scene.Make(VekCivilCurve_Bloss, {3, 4}, 0.002, 300);
  ASSERT_TRUE(small.imp);
  // The element is made with a length of 0.002 and only then cut down to 0.0005, which is too
  // short for a curve in this model. Such a run still counts as done: the status is S_OK, the
  // point is available, and only GetCurve answers 1.
  small.imp->GetEvaluatorImp()->SetDomain(0, 0.0005, false);
  const std::unique_ptr<VekApproxCivilCurve> op(
      VekCreateApproxCivilCurve(scene.factory, scene.newest, small.imp.get(), scene.plane));
  op->Run();
  bool isPoint = false;
  VekMathPoint2D point;
  VekCurve* curve = nullptr;
  EXPECT_EQ(op->GetRunStatus(), S_OK);
  EXPECT_EQ(op->IsAPoint(isPoint), S_OK);
  EXPECT_TRUE(isPoint);
  EXPECT_EQ(op->GetPoint(point), S_OK);
  EXPECT_LE(point.DistanceTo({3, 4}), 1e-9);
  EXPECT_EQ(op->GetCurve(curve), 1);
  const std::unique_ptr<VekApproxCivilCurve> without(
      VekCreateApproxCivilCurve(scene.factory, scene.newest, small.imp.get(), nullptr));
  without->Run();
  EXPECT_EQ(without->GetRunStatus(), 1);

  // A curve that is no transition: it leaves the line and ends as a clothoid does, but is bent at its start.
  const CivilElement clothoid = scene.Make(VekCivilCurve_Clothoide, {0, 0}, 100, 200);
  const CivilElement::Look first = clothoid.Start(), last = clothoid.End();
  // For degree 5 over 0 to 100 the speed at the ends is 5 * 20 / 100 = 1, and the curvature is 5 *
  // 4 / 100^2 times the length of the bend. The start bend of 5 gives 0.01, where a clothoid has
  // 0. The end bend of 2.5 gives 0.005 = 1 / 200, just as the clothoid ends.
  const VekMathVector2D in = first.tangent * 20, out = last.tangent * 20, bend = VekMathVector2D(in[1], -in[0]) * 0.25,
                        endBend = VekMathVector2D(out[1], -out[0]) * 0.125;
  const VekMathPoint2D points[6] = {
      first.point,      first.point + in, first.point + in * 2 + bend, last.point - out * 2 + endBend,
      last.point - out, last.point};
  double poles[12];
  for (int i = 0; i < 6; ++i) points[i].GetCoord(poles + 2 * i);
  // Two knots of multiplicity 6, one more than the degree, make a single span whose first and last
  // poles are the end points; it needs exactly the six poles above.
  const double knots[2] = {0, 100};
  const int multiplicities[2] = {6, 6};
  VekKnotVector vector(5);
  vector.SetNonUniformKnotVector(5, 2, knots, multiplicities);
  VekPCurve* const alike = scene.factory->CreatePNurbs(vector, 0, poles, nullptr, scene.plane);
  const std::unique_ptr<VekCivilCurveRecognizer> recognizer(
      VekCreateCivilCurveRecognizer(scene.factory, scene.newest, alike));
  recognizer->Run();
  // Preset to the wrong answer, so the test passes only if the recognizer really writes Unknown.
  VekCivilCurveType found = VekCivilCurve_Clothoide;
  EXPECT_EQ(recognizer->GetRecognizedType(found), S_OK);
  EXPECT_EQ(found, VekCivilCurve_Unknown);
}

TEST(CivilCurves, ClothoidsAreSolvedAndConverted) {
  const Scene scene;
  const double length = 80, radius = 300;
  const std::unique_ptr<VekApproxClothoide> op(
      VekCreateApproxClothoide(scene.factory, scene.newest, VekMathPoint2D(5, 6), VekMathVector2D(1, 0),
                               VekMathVector2D(0, 1), scene.plane, nullptr, &length, &radius));
  op->Run();
  VekCurve* curve = nullptr;
  double a2 = 0, angle = 0;
  // Only length and radius were given. The rest follows from them: A2 is 80 * 300 = 24000 and the
  // angle is length / (2 * radius) = 80 / 600.
  EXPECT_EQ(op->GetClothoideProperties(&a2, nullptr, nullptr, &angle, nullptr), S_OK);
  EXPECT_NEAR(a2, 24000, 1e-9);
  EXPECT_NEAR(angle, 80 / 600.0, 1e-12);
  ASSERT_EQ(op->GetCurve(curve), S_OK);
  // The reference starts at the origin along x with curvature 0, hence the shift by the start
  // point (5, 6) in the comparisons below.
  const CivilReference::Place end = CivilReference{VekCivilCurve_Clothoide, length, 0, 1 / 300.0L}.At(length);
  const VekMathPoint found = curve->EvalPoint(curve->GetLimits().GetHigh());
  EXPECT_NEAR(found[0], 5 + static_cast<double>(end.x), 1e-6);
  EXPECT_NEAR(found[1], 6 + static_cast<double>(end.y), 1e-6);

  // Of more than seven turns, with the oldest configuration.
  const double longest = 6800, smallest = 72;
  const std::unique_ptr<VekApproxClothoide> spiral(
      VekCreateApproxClothoide(scene.factory, nullptr, VekMathPoint2D(5, 6), VekMathVector2D(1, 0),
                               VekMathVector2D(0, 1), scene.plane, nullptr, &longest, &smallest));
  spiral->Run();
  EXPECT_EQ(spiral->CheckOutput(VekOzmOutput::GetOut()), VekOzmOperator::VekCheckOK);

  // No search without end for what lies outside the model.
  const std::unique_ptr<VekApproxClothoide> outside(
      VekCreateApproxClothoide(scene.factory, scene.newest, VekMathPoint2D(1e200, 0), VekMathVector2D(1, 0.1),
                               VekMathPoint2D(30, 4), scene.plane));
  EXPECT_NE(outside->Run(), VekCivilCurveDef::OK);
}

// What the helpers say of clothoids must be what the elements themselves do.
TEST(CivilCurves, ClothoidsJoinLinesAndCircles) {
  const Scene scene;
  const auto build = [&](const VekMathPoint2D& start, const VekMathVector2D& along, const VekMathVector2D& side,
                         double length, double radius) {
    VekCivilCurveEvaluator* made = nullptr;
    VekCreateCivilCurveEvaluator(scene.tolerance, scene.newest, start, along, side, length, radius,
                                 VekCivilCurve_Clothoide, made);
    return CivilElement(made);
  };
  // The end must lie on the circle and run along it: * is the scalar product, which vanishes when
  // the tangent is square to the radius. The operator ^ used further down is the cross product,
  // which vanishes for parallel vectors.
  const auto checkEnd = [](const CivilElement& element, const VekMathPoint2D& centre, double radius) {
    const CivilElement::Look end = element.End();
    EXPECT_NEAR(end.point.DistanceTo(centre), radius, 1e-8);
    EXPECT_NEAR(end.tangent * (end.point - centre), 0, 1e-7);
  };
  const VekMathVector2D in(1, 0), out(std::cos(0.9), std::sin(0.9));
  VekMathPoint2D start1, start2, centre;
  VekMathVector2D tangent1, tangent2;
  // Set to 7 so that the checks for false show that the call has written both.
  uchar overlaps = 7, hasNoArc = 7;
  // The first line is the x axis and the second passes through the origin at an angle of 0.9. An
  // arc of radius 150 is to join them, with clothoids of length 60 before it and 90 after it.
  ASSERT_EQ(VekComputeParamClothoide(scene.newest, scene.tolerance, VekMathPoint2D(-500, 0), in, VekMathVector2D(0, 1),
                                     VekMathPoint2D(0, 0) + out * 400, out, VekMathVector2D(-out[1], out[0]), 60, 90,
                                     150, start1, centre, start2, overlaps, hasNoArc),
            S_OK);
  EXPECT_FALSE(overlaps);
  EXPECT_FALSE(hasNoArc);
  EXPECT_NEAR(start1[1], 0, 1e-9);
  EXPECT_NEAR(VekMathVector2D(start2[0], start2[1]) ^ out, 0, 1e-9);
  checkEnd(build(start1, in, VekMathVector2D(0, 1), 60, 150), centre, 150);
  // A clothoid is built from its straight end towards the circle, so the second one runs
  // backwards, along -out. The side stays the same, as the centre does not move, and both elements
  // must end on the one circle.
  checkEnd(build(start2, -out, VekMathVector2D(-out[1], out[0]), 90, 150), centre, 150);

  const VekMathPoint2D centre1(0, 0), centre2(700, 100);
  // All four pairs of orientations are tried. The centres are 707 apart, which leaves about 357
  // between circles of radius 200 and 150, enough for both clothoids each time.
  for (const uchar o1 : {0, 1})
    for (const uchar o2 : {0, 1}) {
      ASSERT_EQ(VekComputeParamClothoide(scene.newest, scene.tolerance, centre1, 200, o1, centre2, 150, o2, 60, 80,
                                         start1, start2, tangent1, tangent2),
                S_OK);
      EXPECT_NEAR((start2 - start1) ^ tangent1, 0, 1e-8);  // one straight stretch
      EXPECT_GT((start2 - start1) * tangent2, 0);
      // The vector to the centre serves as the side. It is neither of unit length nor square to
      // the tangent, so it can tell no more than which way to bend.
      checkEnd(build(start1, tangent1, centre1 - start1, 60, 200), centre1, 200);
      checkEnd(build(start2, tangent2, centre2 - start2, 80, 150), centre2, 150);
    }
  // The radii add up to 350, so the gap is only 0.1.
  EXPECT_EQ(VekComputeParamClothoide(scene.newest, scene.tolerance, centre1, 200, 0, VekMathPoint2D(350.1, 0), 150, 1,
                                     60, 80, start1, start2, tangent1, tangent2),
            1);  // apart, but without room for the clothoids
  // Coordinates that are not finite must be refused with 1 by both forms of the helper.
  const VekMathPoint2D nowhere(INFINITY, 0);
  EXPECT_EQ(VekComputeParamClothoide(scene.newest, scene.tolerance, centre1, 200, 0, nowhere, 150, 1, 60, 80, start1,
                                     start2, tangent1, tangent2),
            1);
  EXPECT_EQ(VekComputeParamClothoide(scene.newest, scene.tolerance, nowhere, in, VekMathVector2D(0, 1), centre1, out,
                                     VekMathVector2D(-out[1], out[0]), 60, 90, 150, start1, centre, start2, overlaps,
                                     hasNoArc),
            1);
}

TEST(CivilCurves, AreReplayed) {
  const Scene scene;
  // The approximation itself takes elements, too.
  CheckReplay("VekFrFApproxCurveCx2", [&](bool other) {
    const CivilElement element = scene.Make(VekCivilCurve_Bloss, {10, 20}, other ? 90 : 80, 300);
    // Here the approximation is run directly on the element, without VekApproxCivilCurve around
    // it, so the tolerance of 1e-3 is passed in by hand.
    VekFrFApproxCurveCx2 op(scene.factory, scene.newest, element.imp.get(), VekMathInterval(element.start, element.end),
                            scene.plane, 1e-3);
    op.Run();
    ASSERT_TRUE(op.GetCurve());
    EXPECT_LE(Scene::Measure(element, static_cast<const VekPCurve&>(*op.GetCurve())), 1e-3);
  });
  CheckReplay("VekApproxCivilCurveImp", [&](bool other) {
    scene.Convert(scene.Make(VekCivilCurve_Bloss, {10, 20}, other ? 90 : 80, 300));
  });
  CheckReplay("VekApproxClothoideImp", [&](bool other) {
    const double length = other ? 90 : 80, radius = 300;
    const std::unique_ptr<VekApproxClothoide> op(
        VekCreateApproxClothoide(scene.factory, scene.newest, VekMathPoint2D(5, 6), VekMathVector2D(1, 0),
                                 VekMathVector2D(0, 1), scene.plane, nullptr, &length, &radius));
    op->Run();
  });
  // Both curves are made before the check, so that the recognizer is the only operator that runs
  // inside the callable. There, other serves as the index, 0 or 1.
  const VekPCurve* const curves[2] = {scene.Convert(scene.Make(VekCivilCurve_Bloss, {10, 20}, 80, 300)),
                                      scene.Convert(scene.Make(VekCivilCurve_Helmert, {10, 20}, 80, 300))};
  CheckReplay("VekCivilCurveRecognizerImpl", [&](bool other) {
    const std::unique_ptr<VekCivilCurveRecognizer> op(
        VekCreateCivilCurveRecognizer(scene.factory, scene.newest, curves[other]));
    op->Run();
  });
}

}  // namespace
