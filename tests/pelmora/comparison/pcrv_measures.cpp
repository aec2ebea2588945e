// Lengths and distances in the parameter plane, along and beside curves on surfaces.

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekMathPlane.h"
#include "VekMathPoint.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathStream.h"
#include "VekMathTrigonometricX.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnCurve.h"
#include "pelmora/comparison/VekConfusionPtOnPCrvPtOnPCrv.h"
#include "pelmora/distance/VekPOffsetEquationUVX.h"
#include "pelmora/distance/VekPolarExtremumCoordPCrv.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/mass/VekPCrvLengthUV.h"

namespace {

// Measures curves in the parameter plane of a surface: the way between two parameters, signed
// lengths, coordinates of an offset curve, and extremes of angle and radius about a centre. The
// fixture's plane has parameters that are lengths in space, so results can be checked against
// evaluated points and plain geometry. Its circle has radius 10 about the origin and is built
// after the plane that supports it. The operators are run explicitly before their results are
// read, except where creation itself runs them and must throw.
struct Model : TestModel {
  VekSurface* const plane = factory->CreatePlane(VekMathPlane());
  VekPCurve* const circle = factory->CreatePCircle(10, plane->CreateParam(0, 0), 0, Vek2PI, plane);
};

// The two bare numbers are turned into parameters of this same curve, so their scale is the
// curve's own.
bool AreConfused(Model& m, const VekPCurve* curve, double a, double b, double tolerance) {
  const std::unique_ptr<VekConfusionPtOnPCrvPtOnPCrv> op(
      VekCreateConfusionOnSurface(m.factory, m.newest, curve->CreateParam(a), curve->CreateParam(b), curve, tolerance));
  op->Run();
  return op->GetConfusion();
}

}  // namespace

TEST(PCurveConfusion, CountsTheWayAlongTheCurve) {
  Model m;
  const VekPCurve* const line = m.factory->CreatePLine(m.plane->CreateParam(0, 0), m.plane->CreateParam(3, 4), m.plane);
  // The parameter range of the circle stands for its circumference of 20 pi, so unit * 15 / whole
  // is a way of 15 whatever the scale of the parameter.
  const double unit = m.circle->GetEndLimit() - m.circle->GetStartLimit(), start = m.circle->GetStartLimit().GetParam(),
               whole = 20 * VekPI;
  // The line from (0, 0) to (3, 4) is 5 long, so 5.01 and 4.99 lie on either side. An arc of 15 at
  // radius 10 has a chord of 20 * sin(0.75), about 13.6; the tolerance of 14 exceeds the chord but
  // not the arc, so the answer must be no. Start and end of the circle are one place, yet the way
  // between them is about 62.8.
  const struct {
    const VekPCurve* curve;
    double a, b, tolerance;
    bool isConfused;
  } cases[] = {{line, line->GetStartLimit().GetParam(), line->GetEndLimit().GetParam(), 5.01, true},
               {line, line->GetStartLimit().GetParam(), line->GetEndLimit().GetParam(), 4.99, false},
               {m.circle, start, start + unit, 1, false},  // the closing point
               {m.circle, start, start + unit * 15 / whole, 15.01, true},
               {m.circle, start + unit * 15 / whole, start, 14.99, false},
               {m.circle, start, start + unit * 15 / whole, 14, false}};
  for (const auto& c : cases) EXPECT_EQ(AreConfused(m, c.curve, c.a, c.b, c.tolerance), c.isConfused) << c.tolerance;
}

TEST(PCurveConfusion, WantsOneCurveOnASurface) {
  Model m;
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0));
  const VekPointOnCurve* points[2] = {m.factory->CreatePointOnCurve(line->GetStartLimit(), line),
                                      m.factory->CreatePointOnCurve(m.circle->GetStartLimit(), m.circle)};
  // The first round gives the point on the line in space first, the second gives the point on the
  // circle first. The kind of error depends on that order: a first curve without a surface is an
  // invalid support, a second that does not match is an incompatible argument.
  for (int i = 0; i < 2; ++i) try {
      VekCreateConfusionOnSurface(m.factory, m.newest, points[i], points[1 - i], 1, VekSkillRunNow);
      // Reached only if nothing was thrown.
      ADD_FAILURE();
    } catch (VekGeoOpeInputError::ThrowSmartPtr& caught) {
      EXPECT_EQ(caught->GetId(), i ? VekGeoOpeInputError::IncompatibleArgument : VekGeoOpeInputError::InvalidSupport);
    }
}

TEST(PCurveConfusion, IsReplayed) {
  // A tolerance of 100 exceeds the whole circumference of about 62.8 and gives yes; 1e-3 gives no.
  CheckReplay("VekConfusionPtOnPCrvPtOnPCrv", [](bool isFirst) {
    Model m;
    AreConfused(m, m.circle, 0, 1, isFirst ? 100 : 1e-3);
  });
}

TEST(PCurveLength, IsSigned) {
  Model m;
  VekMathSetOfPointsND points(2);
  // Six points on a sine wave make a spline that bends both ways, so its length is clearly more
  // than the distance between its ends.
  for (int i = 0; i < 6; ++i) {
    const double row[] = {3. * i, 3 * std::sin(2. * i)};
    points.AddPoint(row);
  }
  VekPCurve* const curve = m.factory->CreatePSpline(points, 0, 1, m.plane);
  const VekCrvParam from = curve->GetStartLimit(), to = curve->GetEndLimit();
  double chords = 0;
  // Many short chords approximate the length from below; with 20000 of them the error has to stay
  // within the 1e-5 allowed further down.
  constexpr int n = 20000;
  VekMathPoint last = curve->EvalPoint(from);
  for (int i = 1; i <= n; ++i) {
    const VekMathPoint next = curve->EvalPoint(curve->CreateParam(from.GetParam() + (to - from) * i / n));
    chords += next.DistanceTo(last), last = next;
  }
  VekPCrvLengthUV forward(m.newest, from, to, curve, 1e-6), backward(m.newest, to, from, curve, 1e-6);
  // The second run of backward must replace its length and not add to it.
  forward.Run(), backward.Run(), backward.Run();
  EXPECT_NEAR(forward.GetLength(), chords, 1e-5);
  // Swapping the ends must change the sign and nothing else, hence the exact comparison.
  EXPECT_EQ(backward.GetLength(), -forward.GetLength());
}

// Beside a parabola; values, derivatives and images against differences and samples.
TEST(POffsetEquation, RunsBesideTheCurve) {
  // Coefficients rise with the power: x(t) = t and y(t) = t * t / 2. The tangent is therefore (1,
  // t), which the test of squareness uses.
  const double cx[] = {0, 1}, cy[] = {0, 0, 0.5};
  const VekMathPolynomX x(1, cx), y(2, cy);
  // f gives the first coordinate of the offset point and g the second. For g the two functions are
  // exchanged and the distance changes sign; without that sign the two offsets would not be square
  // to the tangent.
  const VekPOffsetEquationUVX f(nullptr, &x, &y, 0.3, VekGetDefaultTolerance()),
      g(nullptr, &y, &x, -0.3, VekGetDefaultTolerance());
  for (double t = -2; t < 2; t += 0.37) {
    EXPECT_NEAR(std::hypot(f.Eval(t) - x.Eval(t), g.Eval(t) - y.Eval(t)), 0.3, 1e-12);
    EXPECT_NEAR((f.Eval(t) - x.Eval(t)) * 1 + (g.Eval(t) - y.Eval(t)) * t, 0, 1e-12);  // square to the curve
    // Central differences err by about h squared, and rounding is divided by h, so 1e-5 leaves
    // both well below the 1e-8 allowed.
    const double h = 1e-5;
    EXPECT_NEAR(f.EvalFirstDeriv(t), (f.Eval(t + h) - f.Eval(t - h)) / (2 * h), 1e-8);
    EXPECT_NEAR(f.EvalSecondDeriv(t), (f.EvalFirstDeriv(t + h) - f.EvalFirstDeriv(t - h)) / (2 * h), 1e-8);
    // Evaluating over an interval must give bounds that contain the value at each sample inside;
    // how tight the bounds are is not tested.
    const VekMathInterval over(t, t + 0.5), image = f.Eval(over), slopes = f.EvalFirstDeriv(over);
    for (double s = t; s < t + 0.5; s += 0.05)
      EXPECT_TRUE(image.Contains(f.Eval(s)) && slopes.Contains(f.EvalFirstDeriv(s)));
  }
  VekMathStream out;
  f.Stream(out);
  // The function goes through raw bytes into a second stream and is read through the general base,
  // so the reader has to find the kind of function from the data alone.
  std::vector<unsigned char> bytes(out.GetLength());
  out.GetMemoryCopy(bytes.data(), bytes.size());
  VekMathStream in(bytes.data(), bytes.size());
  VekMathFunctionX* read = nullptr;
  VekMathFunctionGeneral::UnStream(in, read, VekGetDefaultTolerance());
  // The function that was read belongs to the caller and is held here before the assertion can
  // leave the test.
  const std::unique_ptr<VekMathFunctionX> kept(read);
  ASSERT_TRUE(kept);
  EXPECT_EQ(kept->Eval(0.7), f.Eval(0.7));
}

// Of a spiral of two and a half turns and of a circle beside the centre.
TEST(PolarExtremum, FollowsTheAngle) {
  Model m;
  VekMathSetOfPointsND points(2);
  constexpr int n = 200;
  for (int i = 0; i <= n; ++i) {
    // The radius is 3 plus the angle, so over 5 pi it grows from 3 to about 18.7.
    const double angle = 5 * VekPI * i / n, row[] = {(3 + angle) * std::cos(angle), (3 + angle) * std::sin(angle)};
    points.AddPoint(row);
  }
  const VekPCurve* const spiral = m.factory->CreatePSpline(points, 0, 1, m.plane);
  using Op = VekPolarExtremumCoordPCrv;
  // The spiral's largest angle is 5 pi and not pi, so the angle must be followed from turn to turn
  // without being wrapped. From (-20, 0) the circle's centre is 20 away: the tangents rise by
  // asin(10 / 20) = pi / 6, and the radii run from 20 - 10 to 20 + 10.
  const struct {
    const VekPCurve* curve;
    double u;
    int coordinate, kind;
    double value;
  } cases[] = {{spiral, 0, Op::Angle, Op::Minimum, 0},
               {spiral, 0, Op::Angle, Op::Maximum, 5 * VekPI},
               {spiral, 0, Op::Radius, Op::Minimum, 3},
               {spiral, 0, Op::Radius, Op::Maximum, 3 + 5 * VekPI},
               {m.circle, -20, Op::Angle, Op::Maximum, VekPI / 6},
               {m.circle, -20, Op::Angle, Op::Minimum, -VekPI / 6},
               {m.circle, -20, Op::Radius, Op::Minimum, 10},
               {m.circle, -20, Op::Radius, Op::Maximum, 30}};
  for (const auto& c : cases) {
    Op op(m.factory, m.newest, c.curve, c.curve->GetLimits(), m.plane->CreateParam(c.u, 0), c.coordinate, c.kind);
    op.Run();
    VekCrvParam param;
    double value;
    // Both values are filled by this call and have no meaning without a solution.
    ASSERT_TRUE(op.GetSolution(param, value));
    // The spline meets the exact spiral only at its 201 points, so the value is compared loosely.
    // The checks below use the evaluated curve itself and can be strict.
    EXPECT_NEAR(value, c.value, 1e-3);
    const VekMathPoint place = c.curve->EvalPoint(param);
    if (c.coordinate == Op::Radius) {
      EXPECT_NEAR(place.DistanceTo(VekMathPoint(c.u, 0, 0)), value, 1e-9);
    } else {
      // Sines are compared because the value may hold several turns. The centre has second
      // coordinate 0, so the height of the place over its distance is the sine.
      EXPECT_NEAR(std::sin(value), place[1] / place.DistanceTo(VekMathPoint(c.u, 0, 0)), 1e-9);
    }
  }
  CheckReplay("VekPolarExtremumCoordPCrv", [](bool isFirst) {
    Model model;
    // The flag converts to 0 or 1 and selects the kind of extremum, so the two recordings ask
    // different questions.
    Op(model.factory, model.newest, model.circle, model.circle->GetLimits(), model.plane->CreateParam(-20, 0), 0,
       isFirst)
        .Run();
  });
}
