// The measure of a curve as a function of its parameter, and back.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "MakeKnots.h"
#include "Notched.h"
#include "RandomCurves.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekGeoFactory.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathInterval.h"
#include "VekMathPiecewiseX.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekOzmOutput.h"
#include "VekSplineCurve.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/mass/VekCrvLengths.h"
#include "pelmora/mass/VekCrvMeasures.h"
#include "pelmora/mass/VekCurveCurvilinearParameterization.h"
#include "pelmora/mass/VekCurveUserParameterization.h"
#include "pelmora/mass/VekDiscretizationIntegrationFunction.h"
#include "pelmora/mass/VekMassProperties1D.h"
#include "pelmora/mass/VekStabilizedOrientation.h"

TEST(CurveLengths, EveryKindForthAndBack) {
  TestModel model;
  RandomCurves random(model.factory, 17);
  for (const std::string& kind : RandomCurves::Kinds()) {
    const VekCurve* const curve = random.Make(kind);
    const double low = curve->GetLimits().GetLowParam(), high = curve->GetLimits().GetHighParam();
    const double tolerance = 1e-3;
    VekCrvLengths lengths(model.newest, curve);
    lengths.SetTolerance(tolerance);
    lengths.Run();
    // The reference for all lengths below, computed by another operator with a precision a
    // thousand times finer than the tolerance.
    VekMassProperties1D measure(model.newest, curve);
    measure.SetPrecision(1e-6);
    EXPECT_NEAR(lengths.GetCurveLength(), measure.GetLength(), tolerance) << kind;
    double last = 0;
    // Inner places only, so that last is positive and the step taken from it below is not zero.
    for (int k = 1; k < 20; ++k) {
      const double param = low + (high - low) * k / 20;
      const double length = lengths.GetLengthFromCurveParam(param, 0);
      EXPECT_NEAR(length, measure.GetLengthFromParams(curve->CreateParam(low), curve->CreateParam(param)), tolerance)
          << kind;
      EXPECT_GE(length, last) << kind;
      last = length;
      // Lengths are compared and not parameters: where a curve is slow, a tiny error in length is
      // a large one in the parameter, though the place is right.
      EXPECT_NEAR(lengths.GetLengthFromCurveParam(lengths.GetCurveParamFromLength(length, 0), 0), length, 1e-9) << kind;
      // Derivatives of the inverse, by differences of the next lower one.
      double values[4], next[4];
      // The step grows with the length, so the difference does not vanish in the rounding of long
      // curves.
      const double step = 1e-5 * last;
      // The array is filled from the parameter itself at 0 up to the third derivative, hence four
      // places.
      lengths.GetCurveParamFromLength(length, 3, values);
      lengths.GetCurveParamFromLength(length + step, 3, next);
      // The first derivative of the inverse is one over the speed. Where the speed is nearly zero
      // it grows without bound, and differences say nothing.
      if (lengths.GetLengthFromCurveParam(param, 1) > 1e-2)
        for (int order = 1; order < 3; ++order) {
          // A difference over a step matches the mean of the derivatives at its ends up to the
          // second order, which is closer than either end alone.
          const double mean = 0.5 * (values[order] + next[order]);
          EXPECT_NEAR((next[order - 1] - values[order - 1]) / step, mean, 1e-4 + 1e-2 * std::fabs(mean))
              << kind << order;
        }
    }
    // The law maps the share of the length onto these bounds: a place at half the length gives 5 +
    // 2 * 0.5 = 6.
    const double bounds[2] = {5, 7};
    VekLaw* const law = lengths.GetLawMapping(bounds);
    ASSERT_NE(law, nullptr);
    const double middle = 0.5 * (low + high);
    EXPECT_NEAR(law->Eval(middle), 5 + 2 * lengths.GetLengthFromCurveParam(middle, 0) / lengths.GetCurveLength(), 1e-9);
  }
}

TEST(CurveLengths, LongCurvesAreKnownUpToTheirLastArcs) {
  const TestModel model;
  constexpr int kArcs = 40000;
  VekMathSetOfPointsND places(3);
  for (int i = 0; i <= kArcs; ++i) {
    // A zigzag with chords of equal length, √(2.5² + 2²) = 3.2, so no arc stands out and each
    // takes about the same share of the parameter.
    const double place[] = {2.5 * i, i % 2 * 2., 0};
    places.AddPoint(place);
  }
  const VekCurve* const curve = model.factory->CreateSpline(places);
  VekCrvLengths lengths(model.newest, curve);
  lengths.Run();
  const double high = curve->GetLimits().GetHighParam(), part = high / kArcs;
  // Both pieces lie within one arc, from 10.6 to 10.3 and from 0.6 to 0.3 arcs before the end.
  // Their lengths are small differences of two very large ones, so an error gathered over 40000
  // arcs, or a table that ends too early, would show.
  for (const double from : {high - 10.6 * part, high - 0.6 * part}) {
    const double to = from + 0.3 * part;
    EXPECT_NEAR(
        lengths.GetLengthFromCurveParam(to, 0) - lengths.GetLengthFromCurveParam(from, 0),
        VekMassProperties1D(model.newest, curve).GetLengthFromParams(curve->CreateParam(from), curve->CreateParam(to)),
        1e-3);
  }
}

// Without an interval, each curve counts from end to end, also when its limits have changed; a given interval stays.
TEST(CurveLengths, OneOperatorMeasuresManyCurves) {
  TestModel model;
  VekLine* const lines[] = {model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(10, 0, 0)),
                            model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(0, 80, 0))};
  VekCrvLengths lengths(model.newest, lines[0]);
  // The run has to follow each change of the curve, since the length is read from its results.
  const auto measure = [&](const VekCurve* curve) {
    lengths.SetOtherCurve(curve);
    lengths.Run();
    return lengths.GetCurveLength();
  };
  EXPECT_NEAR(measure(lines[0]), 10, 1e-9);
  EXPECT_NEAR(measure(lines[1]), 80, 1e-9);
  // A line has speed 1, so length and parameter are the same number.
  EXPECT_NEAR(lengths.GetCurveParamFromLength(60, 0), 60, 1e-9);
  // The curve is changed behind the back of the operator. The next run must read the limits again
  // and find 50 - 20 = 30.
  lines[1]->SetLimits(VekCrvLimits(lines[1]->CreateParam(20), lines[1]->CreateParam(50)));
  EXPECT_NEAR(measure(lines[1]), 30, 1e-9);
  // From here on the interval is fixed and outlives the change of curve. It even applies to the
  // second line, whose limits of 20 to 50 do not contain it: 5 - 1 = 4 both times.
  lengths.SetCurveInterval(1, 5);
  EXPECT_NEAR(measure(lines[0]), 4, 1e-9);
  EXPECT_NEAR(measure(lines[1]), 4, 1e-9);
}

// Tolerances below the rounding of a length end the halving all the same.
TEST(CurveLengths, NoToleranceIsTooFine) {
  TestModel model;
  RandomCurves random(model.factory, 3);
  for (const std::string& kind : RandomCurves::Kinds()) {
    const VekCurve* const curve = random.Make(kind);
    double found[2];
    for (const int i : {0, 1}) {
      VekCrvLengths lengths(model.newest, curve);
      // Doubles near 100 lie about 1.4e-14 apart, so an error below 1e-15 cannot be reached by
      // halving on. The run must end and agree with the coarser one.
      lengths.SetTolerance(i ? 1e-15 : 1e-8);
      lengths.Run();
      found[i] = lengths.GetCurveLength();
    }
    EXPECT_NEAR(found[0], found[1], 1e-7) << kind;
  }
}

TEST(CurveLengths, TurningOfTheTangent) {
  TestModel model;
  const VekMathPlane plane(VekMathPoint(1, 2, 3), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  const VekCurve* const circle = model.factory->CreateCircle(40, plane);
  // The angle by which the tangent turns does not depend on the radius: a full circle gives 2π.
  // The turning is even, so half of it is reached at the middle parameter.
  const std::unique_ptr<VekCrvMeasures> turning(VekCrvMeasures::Create(model.newest, circle, VekMeasureTangentTurning));
  turning->Run();
  EXPECT_NEAR(turning->GetTotalCurveMeasure(), 2 * 3.14159265358979, 1e-6);
  const double half = 0.5 * (circle->GetLimits().GetLowParam() + circle->GetLimits().GetHighParam());
  EXPECT_NEAR(turning->GetCurveParamFromMeasure(3.14159265358979, 0), half, 1e-6);

  turning->SetCurve(model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(10, 0, 0)));
  // The bounds are given in falling order. A straight line turns by nothing in either direction.
  turning->SetCurveInterval(1, 0);
  turning->Run();
  EXPECT_NEAR(turning->GetTotalCurveMeasure(), 0, 1e-12);

  // An interval without length: its middle, and nothing more.
  VekCrvLengths none(circle);
  none.SetCurveInterval(3, 3);
  // Before the run the questions are answered with 0 or null instead of an error.
  EXPECT_EQ(none.GetCurveParamFromLength(1, 0), 0) << "before the run";
  EXPECT_EQ(none.GetLengthFromCurveParam(1, 0), 0);
  EXPECT_EQ(none.GetLawMapping(nullptr), nullptr);
  none.Run();
  EXPECT_EQ(none.GetCurveLength(), 0);
  // Each place of an interval without length has length 0, so the inverse is not unique. Its
  // middle is the answer, with a derivative of 0.
  EXPECT_EQ(none.GetCurveParamFromLength(0, 0), 3);
  EXPECT_EQ(none.GetCurveParamFromLength(0, 1), 0);
}

TEST(CurveLengths, Replay) {
  TestModel model;
  RandomCurves random(model.factory, 3);
  // Both come from one generator, the second after the first, so they are different curves and the
  // two inputs of the replay differ.
  const VekCurve* const curves[] = {random.Make("NURBS"), random.Make("NURBS")};
  CheckReplay("VekCrvLengths", [&](bool isFirst) {
    VekCrvLengths lengths(model.newest, curves[isFirst]);
    lengths.SetTolerance(1e-15);  // finer than the results can be at any scale
    lengths.Run();
  });
  CheckReplay("VekCrvMeasures", [&](bool isFirst) {
    const std::unique_ptr<VekCrvMeasures> op(
        VekCrvMeasures::Create(model.newest, curves[isFirst], VekMeasureTangentTurning));
    op->Run();
  });
}

// The oldest rules approximate by 64 arcs at most.
TEST(CurveLengths, LongCurvesWithAnotherParameter) {
  TestModel model;
  const VekCurve* const curve = RandomCurves(model.factory, 1).Make("long NURBS");
  const VekCrvLimits limits = curve->GetLimits();
  const double twice[] = {0, 2}, tolerance = 1e-2;
  VekMathPolynomX function(1, twice);
  // Null stands for the oldest rules. They must keep the tolerance on the long curve as well as
  // the newest ones do.
  for (VekSoftwareConfiguration* const rules : {static_cast<VekSoftwareConfiguration*>(nullptr), model.newest}) {
    const std::unique_ptr<VekCurveUserParameterization> op(
        VekCreateCurveUserParameterization(model.factory, rules, curve, limits, &function, tolerance));
    EXPECT_EQ(op->Run(), 0);
    VekCrvLimits found;
    const VekCurve* const result = op->GetResult(found);
    for (int k = 0; k <= 100; ++k) {
      // At k = 100 lerp gives the high bound exactly, where low + (high - low) could be off by a
      // rounding and fall outside the limits.
      const double t = std::lerp(limits.GetLowParam(), limits.GetHighParam(), k / 100.);
      // The new curve has the parameter f(t) = 2t, so its point at 2t belongs to the point at t of
      // the old one.
      EXPECT_LT(curve->EvalPoint(curve->CreateParam(t)).DistanceTo(result->EvalPoint(result->CreateParam(2 * t))),
                tolerance)
          << k;
    }
  }
}

TEST(CurveLengths, CurvesWithAnotherParameter) {
  TestModel model;
  RandomCurves random(model.factory, 31);
  const double tolerance = 1e-2;
  const VekCurve* const curve = random.Make("NURBS");
  const VekCrvLimits limits = curve->GetLimits();
  const double low = limits.GetLowParam(), high = limits.GetHighParam();
  VekMassProperties1D measure(model.newest, curve);

  const std::unique_ptr<VekCurveCurvilinearParameterization> byLength(
      VekCreateCurveCurvilinearParameterization(model.factory, model.newest, curve, limits, tolerance));
  byLength->Run();
  VekOzmOutput told(VekOzmOutput::Memory);
  EXPECT_EQ(byLength->CheckOutput(told), VekOzmOperator::VekCheckOK);
  VekCrvLimits found;
  const VekCurve* const even = byLength->GetResult(found);
  ASSERT_NE(even, nullptr);
  // A parameter by length runs over a range as long as the curve.
  EXPECT_NEAR(found.GetHighParam() - found.GetLowParam(), measure.GetLength(), tolerance);
  for (int k = 0; k <= 20; ++k) {
    const VekCrvParam t = curve->CreateParam(low + (high - low) * k / 20);
    // The new parameter counts from 0 at the start of the curve, so the length up to t can be used
    // directly as parameter.
    const double length = measure.GetLengthFromParams(limits.GetLow(), t);
    EXPECT_LT(curve->EvalPoint(t).DistanceTo(even->EvalPoint(even->CreateParam(length))), 2 * tolerance) << k;
  }

  // Falling, and steeper at the start.
  const double coefficients[] = {100, -3, 0.01 / (high - low)};
  // The polynomial is written in t - low, so the coefficients hold wherever the limits of the
  // curve begin.
  VekMathPolynomX function(2, coefficients, low);
  const std::unique_ptr<VekCurveUserParameterization> byFunction(
      VekCreateCurveUserParameterization(model.factory, model.newest, curve, limits, &function, tolerance));
  EXPECT_EQ(byFunction->Run(), 0);
  EXPECT_EQ(byFunction->CheckOutput(told), VekOzmOperator::VekCheckOK);
  const VekCurve* const falling = byFunction->GetResult(found);
  ASSERT_NE(falling, nullptr);
  for (int k = 0; k <= 20; ++k) {
    const double t = low + (high - low) * k / 20;
    // Being a falling function, it gives the start of the curve the highest parameter; the points
    // must still match pairwise.
    EXPECT_LT(
        curve->EvalPoint(curve->CreateParam(t)).DistanceTo(falling->EvalPoint(falling->CreateParam(function.Eval(t)))),
        tolerance)
        << k;
  }
  // It is 0 at both ends and highest in the middle, for a range of 10 at 5 with 2.5. Two places
  // would share one parameter, so the operator must refuse.
  const double hill[] = {0, 1, -1 / (high - low)};  // up and down again
  VekMathPolynomX bad(2, hill, low);
  const std::unique_ptr<VekCurveUserParameterization> refused(
      VekCreateCurveUserParameterization(model.factory, model.newest, curve, limits, &bad, tolerance));
  EXPECT_EQ(refused->Run(), 1);
  // After a refusal there is no curve to fetch, and null says so.
  EXPECT_EQ(refused->GetResult(found), nullptr);
  // The same on a thousandth of the range.
  const double width = 1e-3 * (high - low), place = low + 431.2 * width, bounds[] = {low, place, place + width, high},
               start[] = {low, 1}, turn[] = {place, 1, -4 / width, 4 / (width * width)}, end[] = {place + width, 1};
  const VekMathPolynomX before(1, start), between(3, turn), behind(1, end);
  const VekMathFunctionX* const parts[] = {&before, &between, &behind};
  VekMathPiecewiseX brief(3, bounds, parts);
  const std::unique_ptr<VekCurveUserParameterization> refusedToo(
      VekCreateCurveUserParameterization(model.factory, model.newest, curve, limits, &brief, tolerance));
  EXPECT_EQ(refusedToo->Run(), 1);

  const VekCurve* const curves[] = {curve, random.Make("NURBS")};
  // The operators made in the replays belong to the caller and have no other owner, so they are
  // deleted here.
  const auto run = [&](VekGeoOperator* op) {
    op->Run();
    delete op;
  };
  CheckReplay("VekCurveCurvilinearParameterization", [&](bool isFirst) {
    // The flag serves as index: the first run takes curve 1 and the other curve 0.
    run(VekCreateCurveCurvilinearParameterization(model.factory, model.newest, curves[isFirst],
                                                  curves[isFirst]->GetLimits(), tolerance));
  });
  CheckReplay("VekCurveUserParameterization", [&](bool isFirst) {
    run(VekCreateCurveUserParameterization(model.factory, model.newest, curves[isFirst], curves[isFirst]->GetLimits(),
                                           &function, tolerance));
  });
}

// A double first pole: the curve stands still there, and its parameter has no derivative by the length. The same holds
// where a function is level.
TEST(CurveLengths, CurvesThatStandStillAtTheirStart) {
  const TestModel model;
  constexpr double kTolerance = 0.1;
  VekMathSetOfPoints poles(4);
  // Poles 0 and 1 keep their default and coincide. The start speed of a cubic is three times their
  // difference, hence zero.
  poles[2] = VekMathPoint(1, 3, 0), poles[3] = VekMathPoint(40, 0, 0);
  const VekCurve* const curve = model.factory->CreateNurbsCurve(MakeKnots(3, {0, 1}), 0, poles, nullptr);
  const VekCurve* const line = model.factory->CreateLine(VekMathPoint(), VekMathPoint(1, 0, 0));
  // The function t² is level at 0, and its inverse √s rises infinitely steeply there. The line is
  // used from 0 to 1, so this is at its very start.
  const double square[] = {0, 0, 1};
  VekMathPolynomX function(2, square);
  const std::unique_ptr<VekCurveCurvilinearParameterization> byLength(
      VekCreateCurveCurvilinearParameterization(model.factory, model.newest, curve, curve->GetLimits(), kTolerance));
  const std::unique_ptr<VekCurveUserParameterization> byFunction(
      VekCreateCurveUserParameterization(model.factory, model.newest, line, line->GetLimits(), &function, kTolerance));
  VekOzmOutput told(VekOzmOutput::Memory);
  // Success is expected in spite of the infinite derivative, and the operator's own check must
  // accept the result too.
  EXPECT_EQ(byLength->Run(), 0);
  EXPECT_EQ(byLength->CheckOutput(told), VekOzmOperator::VekCheckOK);
  EXPECT_EQ(byFunction->Run(), 0);
  EXPECT_EQ(byFunction->CheckOutput(told), VekOzmOperator::VekCheckOK);
}

TEST(CurveLengths, CurvesWithAnotherParameterKeepTheirShortArcs) {
  const TestModel model;
  constexpr double kTolerance = 1e-3;
  // The notch is 0.01 deep, ten times the tolerance. An approximation that steps over it would
  // miss the bottom by far more than is allowed.
  const Notched notched{.depth = 0.01};
  const VekCurve* const curve = notched.MakeLine(model.factory);
  // The middle of the notch at full depth is the place farthest from the straight course.
  const VekMathPoint bottom(notched.place + notched.width / 2, notched.depth, 0);
  const double coefficients[] = {300, -3};
  VekMathPolynomX falling(1, coefficients, 0);
  const std::unique_ptr<VekCurveCurvilinearParameterization> byLength(
      VekCreateCurveCurvilinearParameterization(model.factory, model.newest, curve, curve->GetLimits(), kTolerance));
  const std::unique_ptr<VekCurveUserParameterization> byFunction(
      VekCreateCurveUserParameterization(model.factory, model.newest, curve, curve->GetLimits(), &falling, kTolerance));
  byLength->Run(), byFunction->Run();
  VekCrvLimits unused;
  const VekCurve *const even = byLength->GetResult(unused), *const other = byFunction->GetResult(unused);
  // The way along the line serves as the length up to the bottom; the small detour into the notch
  // is not added.
  EXPECT_LT(even->EvalPoint(even->CreateParam(bottom[0])).DistanceTo(bottom), kTolerance);
  // The function 300 - 3t turns the place into the parameter of the new curve.
  EXPECT_LT(other->EvalPoint(other->CreateParam(falling.Eval(bottom[0]))).DistanceTo(bottom), kTolerance);
}

TEST(CurveLengths, DiscretizedFunctions) {
  // A hill, a valley, and a change of convexity between them.
  const double coefficients[] = {0, 3, 0, -1};
  const VekMathPolynomX function(3, coefficients);
  TestModel model;
  const VekTolerance& tolerance = model.factory->GetToleranceObject();  // the resolution is 1e-3
  VekDiscretizationIntegrationFunction nodes(nullptr, 1e-9, tolerance);
  ComputePreOptimizeDiscretizationFunction(nullptr, tolerance, function, VekMathAttrScaleOption(1, 1), 100,
                                           VekMathInterval(-2, 2), nodes);
  using Node = VekDiscretizationIntegrationParam;
  int reasons[9] = {};
  for (int i = 0; i < nodes.Size(); ++i) {
    const double t = nodes[i].GetParameter();
    double value = 0, integral = 0;
    ASSERT_TRUE(nodes[i].GetEval(value) && nodes[i].GetIntegral(integral));
    EXPECT_NEAR(value, 3 * t - t * t * t, 1e-12);
    // The integral counts from the lower bound: at t = -2 the expression is 6 - 4 - 2 = 0.
    EXPECT_NEAR(integral, 1.5 * t * t - t * t * t * t / 4 - 2, 1e-9);
    ++reasons[nodes[i].GetType()];
    // The first node has no piece before it.
    if (i == 0) continue;
    double before = 0, integralBefore = 0;
    nodes[i - 1].GetEval(before), nodes[i - 1].GetIntegral(integralBefore);
    // The area under the straight piece between two nodes may differ from the true integral by the
    // resolution, with a tenth more for rounding.
    EXPECT_NEAR(0.5 * (t - nodes[i - 1].GetParameter()) * (value + before), integral - integralBefore, 1.1e-3);
  }
  // Each special place must appear exactly once: both ends, the change of convexity, and the
  // valley and the hill, whichever of the two types they carry.
  EXPECT_EQ(reasons[Node::kBound], 2);
  EXPECT_EQ(reasons[Node::kConvexToConcave], 1);
  EXPECT_EQ(reasons[Node::kFirstMinimum] + reasons[Node::kOuterExtremum], 2);
  EXPECT_LT(nodes.Size(), 60);

  // A straight piece of length h misses h^3 / 6 below a parabola: five places on either side of its foot are needed.
  const double square[] = {0, 0, 1};
  // With six pieces a side h is 1/6 and the error 0.00077, while five would give 0.2³ / 6 =
  // 0.00133, above the resolution of 0.001. That makes 2 * 5 places, the foot and two ends: 13. A
  // maximum of 5 does not hold the number down.
  for (const int maxNodes : {5, 100}) {
    ComputePreOptimizeDiscretizationFunction(nullptr, tolerance, VekMathPolynomX(2, square),
                                             VekMathAttrScaleOption(1, 1), maxNodes, VekMathInterval(-1, 1), nodes);
    // The same nodes are filled each time, so a second run must start afresh and not add to the
    // first.
    EXPECT_EQ(nodes.Size(), 13);
  }
}

TEST(CurveLengths, PlainPlacesGiveWayToOthers) {
  using Node = VekDiscretizationIntegrationParam;
  // Places closer than 0.1 to each other compete for one node.
  VekDiscretizationIntegrationFunction nodes(nullptr, 0.1, VekTolerance());
  const struct {
    double place;
    Node::ParamType type;
    int refusedBy;
    std::vector<double> left;
  } cases[] = {
      {1, Node::kPlain, -1, {1}},           {2, Node::kBound, -1, {1, 2}},      {1.05, Node::kMinimum, -1, {1.05, 2}},
      {1.12, Node::kMaximum, 0, {1.05, 2}}, {1.95, Node::kPlain, 1, {1.05, 2}}, {2, Node::kMaximum, -1, {1.05, 2}}};
  // The rows build on each other. The minimum at 1.05 pushes out the plain place at 1, but the
  // maximum at 1.12 cannot push out that minimum and gets its index, 0. The plain place at 1.95
  // yields to the bound at 2. A result of -1 means that the place was taken in.
  for (const auto& [place, type, refusedBy, left] : cases) {
    EXPECT_EQ(nodes.Insert({place, type}), refusedBy) << place;
    std::vector<double> places;
    for (nodes.Beginning(); nodes.Next();) places.push_back(nodes.Get().GetParameter());
    EXPECT_EQ(places, left) << place;
  }
  // A second reason at the same place makes no second node: the bound at 2 is now a maximum as
  // well.
  EXPECT_TRUE(nodes[1].IsType(Node::kBound) && nodes[1].IsType(Node::kMaximum));
}

TEST(CurveLengths, SenseThatDoesNotDependOnTheParameter) {
  TestModel model;
  const VekMathPoint a(1, 2, 3), b(4, -5, 6);
  const VekTolerance& tolerance = model.factory->GetToleranceObject();
  int forth, back, round;
  const VekCurve *const line = model.factory->CreateLine(a, b), *const reverse = model.factory->CreateLine(b, a);
  const VekCurve* const circle = model.factory->CreateCircle(5, VekMathPlane());
  GetStabilizedOrientation(line, line->GetLimits(), forth, tolerance);
  GetStabilizedOrientation(reverse, reverse->GetLimits(), back, tolerance);
  GetStabilizedOrientation(circle, circle->GetLimits(), round, tolerance);
  // Two lines with swapped ends must get opposite senses, so the product is -1. A full circle has
  // no distinct ends to tell its sense by, yet it must get one, whichever it is.
  EXPECT_TRUE(forth * back == -1 && round != 0);
}
