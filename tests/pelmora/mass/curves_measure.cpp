// Lengths, parameters at a length and moments of curves.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "MakeKnots.h"
#include "RandomCurves.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekError.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekOzmVersionLevels.h"
#include "VekPLine.h"
#include "VekUnicodeString.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

// By chords between very many points, on each arc, extrapolated to infinitely many.
double MeasureDensely(const VekCurve* curve, double a, double b) {
  double sums[2] = {0, 0};
  int first, last;
  double local[2];
  // Only the arc numbers, first and last, are used from this call. Cutting the range at the arcs
  // keeps a chord from running across a break between two of them, where the extrapolation below
  // would no longer hold.
  VekCrvLimits(a, b, curve->GetParamReference()).GetLocalExtremities(local[0], local[1], first, last);
  for (const int i : {0, 1})
    for (int arc = first; arc <= last; ++arc) {
      VekCrvLimits span;
      curve->GetInternalArcLimits(arc, span);
      // Each arc is clipped to the range asked for. With arcs that meet at 10 and 20, a = 4 and b
      // = 23, the spans are 4 to 10, 10 to 20 and 20 to 23.
      const double from = std::max(a, span.GetLowParam()), to = arc == last ? b : std::min(b, span.GetHighParam());
      const int n = i == 0 ? 2000 : 4000;
      VekMathPoint before = curve->EvalPoint(curve->CreateParam(from));
      for (int k = 1; k <= n; ++k) {
        // The parameter is worked out anew from k instead of by adding steps, so that rounding
        // doesn't pile up over 4000 of them.
        const VekMathPoint next = curve->EvalPoint(curve->CreateParam(from + (to - from) * k / n));
        sums[i] += next.DistanceTo(before);
        before = next;
      }
    }
  // The error of chords falls with the square of their number, so twice as many leave a quarter of
  // it. If the finer sum lacks e, the coarser one lacks 4e, and (4(L - e) - (L - 4e)) / 3 = L.
  return (4 * sums[1] - sums[0]) / 3;
}

// Gives the class name of the VekError thrown by the call, or "none" if it returns. Exceptions of
// other types pass through and fail the test.
std::string ErrorOf(const std::function<void()>& call) {
  try {
    call();
  } catch (VekError::ThrowSmartPtr& caught) {
    return caught->IsA();
  }
  return "none";
}

}  // namespace

TEST(CurveMeasure, LengthsAndTheirParametersOfEveryKind) {
  TestModel model;
  RandomCurves random(model.factory, 8);
  for (const std::string& kind : RandomCurves::Kinds()) {
    if (kind == "long NURBS") continue;
    const VekCurve* curve = random.Make(kind);
    const double low = curve->GetLimits().GetLowParam(), high = curve->GetLimits().GetHighParam();
    VekMassProperties1D measure(model.newest, curve);
    // With a from the lower half and b from the upper one, a never lies after b. So the length
    // isn't negative, and neither are the tolerances made from it below.
    const VekCrvParam a = curve->CreateParam(random.Number(low, 0.5 * (low + high)));
    const VekCrvParam b = curve->CreateParam(random.Number(0.5 * (low + high), high));
    const double truth = MeasureDensely(curve, a.GetParam(), b.GetParam());
    const double length = measure.GetLengthFromParams(a, b), precision = model.factory->GetResolution();
    EXPECT_NEAR(length, truth, precision) << kind;
    EXPECT_NEAR(measure.GetLengthFromParams(b, a), -length, 1e-12 * length) << kind;
    EXPECT_NEAR(measure.GetLength(), MeasureDensely(curve, low, high), precision) << kind;
    EXPECT_NEAR(measure.GetRoughLengthFromParams(a, b), length, 0.1 * length) << kind;
    // Forth by a length, and back again; at the older rule too.
    VekMassProperties1D old(curve);
    EXPECT_NEAR(old.GetLengthFromParams(a, b), truth, precision) << kind;
    for (VekMassProperties1D* each : {&measure, &old}) {
      // The sign of the length gives the direction: from a by +length one should arrive at b, from
      // b by -length at a.
      const VekCrvParam there = each->GetParamFromLength(a, length), back = each->GetParamFromLength(b, -length);
      // Places are compared, not parameters, since the precision is a distance in space and the
      // speed along the curve differs from kind to kind.
      EXPECT_LT(curve->EvalPoint(there).DistanceTo(curve->EvalPoint(b)), 2 * precision) << kind;
      EXPECT_LT(curve->EvalPoint(back).DistanceTo(curve->EvalPoint(a)), 2 * precision) << kind;
      // Only lines go on for ever; at the newer rule circles do, too.
      const std::unique_ptr<VekMathCurve> form(curve->CreateMathCurve());
      // The form is null for kinds that have no mathematical curve, and a dynamic_cast of null
      // gives null again, so such kinds count as ending at their limits under both rules.
      const bool goesOn = each == &measure ? form != nullptr : dynamic_cast<VekMathLine*>(form.get()) != nullptr;
      // Starting at b, this asks for the rest of the curve and then for the length once more. If
      // a, b and the end are at 2, 7 and 10 on a curve of unit speed, 5 + 3 = 8 leads to 15, which
      // is 5 beyond the end.
      EXPECT_EQ(
          ErrorOf([&] { each->GetParamFromLength(b, length + measure.GetLengthFromParams(b, curve->GetEndLimit())); }),
          goesOn ? "none" : "VekGeoOpInError")
          << kind;
    }
  }
}

// A parabola that turns sharply so near its end that no sample lies between.
TEST(CurveMeasure, SeesATurnBesideTheEnd) {
  TestModel model;
  // The curve is x = k (t - turn)^2 / 2, y = across * t. At t = 99.8 the speed in x changes its
  // sign, and just the 1e-4 in y is left.
  const double end = 100, turn = 99.8, k = 0.05, across = 1e-4;
  const double knots[] = {0, end};
  // Multiplicity 3 at both ends of degree 2 makes a single Bézier arc, whose poles can be read off
  // the polynomial. Here their x are 249.001, -0.499 and 0.001.
  const int multiplicities[] = {3, 3};
  VekKnotVector vector(2);
  vector.SetNonUniformKnotVector(2, 2, knots, multiplicities);
  VekMathSetOfPoints poles(3);
  const double x0 = 0.5 * k * turn * turn;
  poles.Set(0, VekMathPoint(x0, 0, 0));
  poles.Set(1, VekMathPoint(x0 - 0.5 * k * turn * end, 0.5 * across * end, 0));
  poles.Set(2, VekMathPoint(0.5 * k * (end - turn) * (end - turn), across * end, 0));
  const VekCurve* curve = model.factory->CreateNurbsCurve(vector, 0, poles, nullptr);
  // The speed is k * hypot(x, w) with x = t - turn and w = across / k = 0.002, and this is its
  // integral in closed form.
  const auto primitive = [&](double t) {
    const double x = t - turn, w = across / k;
    return 0.5 * k * (x * std::hypot(x, w) + w * w * std::asinh(x / w));
  };
  // The stretch after the turn is about 0.001 long, ten times the tolerance, so leaving it out
  // fails the test. Taking it with the wrong sign would cost twice that.
  EXPECT_NEAR(VekMassProperties1D(model.newest, curve).GetLength(), primitive(end) - primitive(0), 1e-4);
}

TEST(CurveMeasure, MomentsOfALineAndACircle) {
  TestModel model;
  const VekMathPoint o(30, -20, 50), p(36, -12, 50);
  const VekCurve* line = model.factory->CreateLine(o, p);
  const VekCurve* circle =
      model.factory->CreateCircle(3, VekMathPlane(o, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0, Vek2PI);
  for (const VekCurve* curve : {line, circle}) {
    VekMassProperties1D measure(model.newest, curve);
    const VekCrvParam a = curve->GetStartLimit(), b = curve->GetEndLimit();
    const bool isLine = curve == line;
    const VekMathPoint centre = measure.GetCenterOfGravity(a, b);
    EXPECT_LT(centre.DistanceTo(isLine ? VekMathPoint(33, -16, 50) : o), 1e-3);
    // The matrix is taken about the origin set here, so the centre has to be found and set first.
    // The expected values below hold about the centre alone.
    measure.SetOrigin(centre);
    const VekMath3x3Matrix inertia = measure.GetInertiaMatrix(a, b);
    // Of a rod of length 10 along (0.6, 0.8): L^3 / 12; of a ring: pi r^3 about each diameter.
    const double xx = isLine ? 0.36 * 1000 / 12 : VekPI * 27, xy = isLine ? 0.48 * 1000 / 12 : 0;
    // The coefficients are integrals of products of coordinates, not moments about the axes: (0,
    // 0) is that of x * x, which is 30 for the line, and (0, 1) that of x * y, which is 40. Both
    // curves lie flat in z, so (2, 2) vanishes.
    EXPECT_NEAR(inertia.GetCoef(0, 0), xx, 1e-3 * xx);
    EXPECT_NEAR(inertia.GetCoef(0, 1), xy, 1e-3 * xx);
    EXPECT_NEAR(inertia.GetCoef(2, 2), 0, 1e-3 * xx);
  }
}

// All lines are run through at one speed, so that the length alone shows no corner.
TEST(CurveMeasure, AZigzagHasItsCentreInTheMiddle) {
  constexpr int kLines = 1000;
  TestModel model;
  std::vector<double> values;
  VekMathSetOfPoints corners(kLines + 1);
  // The corners alternate between y = 10 and y = 70 while x grows from 0 to 100. All lines are
  // equally long and have their middles at y = 40, hence the centre (50, 40, 0).
  for (int k = 0; k <= kLines; ++k) values.push_back(10 * k), corners.Set(k, VekMathPoint(0.1 * k, k % 2 ? 70 : 10, 0));
  const VekCurve* const path = model.factory->CreateNurbsCurve(MakeKnots(1, values), 0, corners, nullptr);
  VekMassProperties1D measure(model.newest, path);
  EXPECT_LT(measure.GetCenterOfGravity(path->GetStartLimit(), path->GetEndLimit()).DistanceTo({50, 40, 0}), 1e-3);
}

TEST(CurveMeasure, MeasuresAnewWhenThePipeBelowGetsWider) {
  TestModel model;
  VekCylinder* const pipe = model.factory->CreateCylinder(VekMathAxis(), 5, 0, 9, 0, Vek2PI);
  const VekCurve* const thread = model.factory->CreatePLine(pipe->CreateParam(0, 0), pipe->CreateParam(5, 9), pipe);
  VekMassProperties1D measure(model.newest, thread);
  // The measure is made once, before the loop, and must not answer from what it found at the first
  // radius: the length goes from hypot(5, 9) = 10.30 to hypot(10, 9) = 13.45.
  for (const double radius : {5, 10}) {  // the thread goes round by one radian
    pipe->SetRadius(radius);
    EXPECT_NEAR(measure.GetLength(), std::hypot(radius, 9), 1e-3);
    const VekMathPoint centre = measure.GetCenterOfGravity(thread->GetStartLimit(), thread->GetEndLimit());
    // The means of cos and sin over an angle from 0 to 1 are sin 1 and 1 - cos 1. The height grows
    // evenly to 9, so its mean is 4.5.
    EXPECT_LT(centre.DistanceTo(VekMathPoint(radius * std::sin(1), radius * (1 - std::cos(1)), 4.5)), 1e-3);
  }
}

TEST(CurveMeasure, RefusesAStartOutsideTheLimits) {
  TestModel model;
  RandomCurves random(model.factory, 1);
  const VekCurve* curve = random.Make("spline");
  VekMassProperties1D measure(model.newest, curve);
  const VekCrvParam outside = curve->CreateParam(curve->GetLimits().GetHighParam() + 1);
  // A start outside the limits gives another error class than a length that leads off the end,
  // which gives VekGeoOpInError above.
  EXPECT_EQ(ErrorOf([&] { measure.GetParamFromLength(outside, -0.5); }), "VekGeoObInError");
}

TEST(CurveMeasure, IsRecordedAndCompared) {
  CheckReplay("VekMassProperties1D", [](bool first) {
    TestModel model;
    RandomCurves random(model.factory, 1);
    const VekCurve* curve = random.Make("spline");
    VekMassProperties1D measure(model.newest, curve);
    // Both runs build the same model and curve anew, so that the end parameter, 20 or 21, is the
    // one input in which they differ.
    measure.GetLengthFromParams(curve->GetStartLimit(), curve->CreateParam(first ? 20 : 21));
  });
}
