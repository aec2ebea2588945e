// The third view of an object, drawn from two.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <random>
#include <vector>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekIPGMCombiViewPCrv.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmnull.h"
#include "VekPCircle.h"
#include "VekPCurveEquation.h"
#include "VekPEllipse.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "pelmora/curve_tools/VekCombiViewPCrv.h"
#include "pelmora/factories/CurveToolsFactories.h"

namespace {

// Views from the front (x, z), from above (x, y) and from the side (y, z), each drawn some way off the object.
struct Views : TestModel {
  // The scale multiplies each length that the helpers below take, so a test writes the same
  // numbers at any model size.
  explicit Views(double scale = 1) : TestModel(scale) {}
  // The offsets of the three planes lie along their normals only, so plane parameters are still
  // object coordinates. What is seen from the side therefore lies at x = 200 in the model, with y
  // and z as on the object.
  VekPlane* const front =
      factory->CreatePlane(VekMathPlane(VekMathPoint(0, -80 * s, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  VekPlane* const top =
      factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 120 * s), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  VekPlane* const side =
      factory->CreatePlane(VekMathPlane(VekMathPoint(200 * s, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)));
  VekSurParam On(VekPlane* plane, double u, double v) { return plane->CreateParam(u * s, v * s); }
  VekPLine* Line(VekPlane* plane, double u0, double v0, double u1, double v1) {
    return factory->CreatePLine(On(plane, u0, v0), On(plane, u1, v1), plane);
  }
  // The operator runs while it is created, so its results can be read at once. The caller owns the
  // operator.
  std::unique_ptr<VekCombiViewPCrv> Run(VekGeometry* inFront, VekGeometry* above) {
    return std::unique_ptr<VekCombiViewPCrv>(
        VekCreateCombiViewPCrv(factory, newest, inFront, above, front, top, side, VekSkillRunNow));
  }
  // The only result, as a curve of that kind.
  VekPCurve* Get(VekCombiViewPCrv& op, unsigned type) {
    EXPECT_EQ(op.GetNumberOfCurves(), 1);
    EXPECT_EQ(op.GetNumberOfPoints(), 0);
    VekCrvLimits limits;
    // Results are read through a cursor that stands before the first one, hence nothing is
    // returned until NextCurve has been called. This helper moves the cursor, so it can be used
    // once per operator.
    EXPECT_EQ(op.GetPCurve(limits), nullptr);
    VekPCurve* const curve = op.NextCurve() ? op.GetPCurve(limits) : nullptr;
    EXPECT_TRUE(curve && curve->IsATypeOf(type)) << (curve ? curve->IsA() : "nothing");
    return curve;
  }
  // The count is asserted before the point is read, so a missing result ends this helper instead
  // of leading to a null access. The distance allowed grows with the scale.
  void ExpectPoint(VekCombiViewPCrv& op, double y, double z) {
    EXPECT_EQ(op.GetNumberOfCurves(), 0);
    ASSERT_EQ(op.GetNumberOfPoints(), 1);
    const VekPointOnSurface* const point = op.GetPoint();
    EXPECT_LT(point->GetMathPoint().DistanceTo(VekMathPoint(200 * s, y * s, z * s)), 1e-3 * s);
  }
};

}  // namespace

TEST(CombinedViews, OfSegmentsAndPoints) {
  std::mt19937 random(7);
  const auto number = [&] { return std::uniform_real_distribution<double>(-40, 40)(random); };
  for (int trial = 0; trial < 40; ++trial) {
    SCOPED_TRACE(trial);
    // Trials 2, 5, 8 and so on run at a hundred times the size, which shows whether a tolerance
    // fails to follow the scale.
    Views m(trial % 3 == 2 ? 100 : 1);
    // The second end lies at least 10 further along x than the first. No segment is thus upright
    // in a view, and each x belongs to exactly one place on it.
    const double a[] = {number(), number(), number()}, b[] = {a[0] + 10 + std::fabs(number()), number(), number()};
    // The upper segment is drawn from b to a, against the sense of the front one. Places must be
    // matched by their common x; matching by equal parameters would cross the ends over.
    VekPLine *const inFront = m.Line(m.front, a[0], a[2], b[0], b[2]), *const above =
                                                                           m.Line(m.top, b[0], b[1], a[0], a[1]);
    const auto op = m.Run(inFront, above);
    const VekPCurve* const line = m.Get(*op, VekPLine::kType);
    ASSERT_NE(line, nullptr);
    const VekMathPoint ends[] = {{200 * m.s, a[1] * m.s, a[2] * m.s}, {200 * m.s, b[1] * m.s, b[2] * m.s}},
                       start = line->EvalPoint(line->GetStartLimit()), end = line->EvalPoint(line->GetEndLimit());
    // The sense of the result is left open: the smaller sum of end distances counts, taken over
    // both ways of pairing the ends.
    EXPECT_LT(std::min(start.DistanceTo(ends[0]) + end.DistanceTo(ends[1]),
                       start.DistanceTo(ends[1]) + end.DistanceTo(ends[0])),
              1e-3 * m.s);

    // A point of it, given as such in one view or in both.
    const double t = 0.3, x = a[0] + t * (b[0] - a[0]), y = a[1] + t * (b[1] - a[1]), z = a[2] + t * (b[2] - a[2]);
    VekGeometry *const pointInFront = m.factory->CreatePointOnSurface(m.On(m.front, x, z), m.front),
                       *const pointAbove = m.factory->CreatePointOnSurface(m.On(m.top, x, y), m.top);
    // The same y and z must come out of a point with a point and of a point with a segment, either
    // way round. With a segment, the missing coordinate has to be found on it at the x of the
    // point.
    m.ExpectPoint(*m.Run(pointInFront, pointAbove), y, z);
    m.ExpectPoint(*m.Run(pointInFront, above), y, z);
    m.ExpectPoint(*m.Run(inFront, pointAbove), y, z);
  }
}

TEST(CombinedViews, OfBentCurves) {
  Views m;
  // A plane at half a right angle cuts a cylinder: a circle from the side.
  VekPLine* const slope = m.Line(m.front, -30, -30, 30, 30);
  // On the slope z equals x, so x² + y² = 20² on the cylinder becomes y² + z² = 20² from the side.
  // The slope reaches from -30 to 30 and so covers the whole circle, whose x runs from -20 to 20.
  VekPCircle* const round = m.factory->CreatePCircle(20, m.On(m.top, 0, 0), 0, Vek2PI, m.top);
  const auto whole = m.Run(slope, round);
  // The circle may come back in several pieces, so each one is sampled. The count is checked after
  // the loop, since with no result the loop would pass without testing anything.
  for (VekCrvLimits limits; whole->NextCurve();) {
    const VekPCurve* const curve = whole->GetPCurve(limits);
    for (int i = 0; i <= 100; ++i) {
      VekCrvParam at;
      at.SetParam(i / 100., limits);
      const VekMathPoint p = curve->EvalPoint(at);
      EXPECT_NEAR(std::hypot(p[1], p[2]), 20, 1e-3);
    }
  }
  EXPECT_GE(whole->GetNumberOfCurves(), 1);

  // A quarter only, by limits.
  const std::unique_ptr<VekCombiViewPCrv> part(
      VekCreateCombiViewPCrv(m.factory, m.newest, slope, round, m.front, m.top, m.side, VekSkillUnrun));
  // Limits have to be set before the run, which is why this operator is created unrun. The circle
  // is created with angles, but its parameters are arc lengths: a quarter of radius 20 ends at 20
  // times half pi.
  part->SetLimits(round, VekCrvLimits(round->CreateParam(0.), round->CreateParam(20 * VekPIBY2), 1));
  EXPECT_EQ(part->Run(), 1);
  const VekPCurve* const quarter = m.Get(*part, VekPCircle::kType);
  ASSERT_NE(quarter, nullptr);
  // The chord over a quarter of a circle is the radius times the root of 2, here about 28.28.
  EXPECT_NEAR(quarter->EvalPoint(quarter->GetStartLimit()).DistanceTo(quarter->EvalPoint(quarter->GetEndLimit())),
              20 * std::sqrt(2), 1e-3);
}

// A level circle is a segment from the side, wherever it starts.
TEST(CombinedViews, OfACircleSeenFromItsEdge) {
  Views m;
  for (const double start : {0.0, 1.0, 2.0}) {
    // The circle spans 0 to 20 in x and in y, just as the front segment spans 0 to 20 in x. Its
    // near and far halves fall on the same segment from the side, yet a single line of length 20
    // must result. Moving the start places the seam inside that segment instead of at an extreme
    // point.
    VekPCurve* const circle = m.factory->CreatePCircle(10, m.On(m.top, 10, 10), start, start + Vek2PI, m.top);
    const auto op = m.Run(m.Line(m.front, 0, 5, 20, 5), circle);
    const VekPCurve* const segment = m.Get(*op, VekPLine::kType);
    ASSERT_NE(segment, nullptr);
    const VekCrvLimits limits = segment->GetLimits();
    EXPECT_NEAR(limits.GetHighParam() - limits.GetLowParam(), 20, 1e-6) << start;
    // Its outermost point is one, also where it starts.
    m.ExpectPoint(*m.Run(m.factory->CreatePCircle(10, m.On(m.front, 10, 10), start, start + Vek2PI, m.front),
                         m.factory->CreatePointOnSurface(m.On(m.top, 20, 7), m.top)),
                  7, 10);
  }
}

// Graphs z = f(x) in front and y = g(x) above: every (g(x), f(x)) is seen from the side.
TEST(CombinedViews, OfFreeCurvesMissNothing) {
  std::mt19937 random(1);
  const auto number = [&](double size) { return std::uniform_real_distribution<double>(-size, size)(random); };
  for (int trial = 0; trial < 20; ++trial) {
    SCOPED_TRACE(trial);
    Views m;
    // Coefficients go from the constant term upwards, so the first polynomial is x = t. Their
    // sizes shrink with the degree to keep the graphs moderate: at t = 40 the terms reach at most
    // 10, 40, 48 and 64.
    const double linear[] = {0, 1}, f[] = {number(10), number(1), number(0.03), number(0.001)},
                 g[] = {number(10), number(1), number(0.03), number(0.001)};
    const VekMathPolynomX x(1, linear), z(3, f), y(3, g);
    // The upper curve starts between 0 and 4 and ends between 33 and 39, inside the range of the
    // front one. It alone decides which part is seen in both views.
    const double from = 2 + number(2), to = 36 + number(3);
    const auto op = m.Run(m.factory->CreatePCurveEquation(&x, &z, 0, 40, 0, 40, m.front),
                          m.factory->CreatePCurveEquation(&x, &y, from, to, from, to, m.top));
    std::vector<const VekPCurve*> results;
    for (VekCrvLimits limits; op->NextCurve();) results.push_back(op->GetPCurve(limits));
    for (int i = 0; i <= 100; ++i) {
      const double t = from + (to - from) * i / 100;
      // Both graphs have x = t, so one t gives the matching y and z. The point may lie on any of
      // the resulting curves, as the result can be split.
      const VekMathPoint seen(200, y.Eval(t), z.Eval(t));
      EXPECT_TRUE(std::any_of(results.begin(), results.end(), [&](const VekPCurve* curve) {
        VekCrvParam at;
        return curve->InvertPoint(seen, at) != 0;
      })) << t;
    }
  }
}

TEST(CombinedViews, LeaveNothingElseBehindAndRefuseMissingInput) {
  Views m;
  VekPLine *const inFront = m.Line(m.front, 0, 0, 30, 10), *const above = m.Line(m.top, 0, 0, 30, 20);
  // Counted after the inputs are made, so the one object allowed on top is the resulting curve.
  const int before = m.factory->GetNumberOfObjects();
  const auto op = m.Run(inFront, above);
  EXPECT_EQ(m.factory->GetNumberOfObjects(), before + 1);
  // The reference obtained here is given back by Release below, while the operator itself stays
  // with its unique_ptr.
  auto* const itf = static_cast<VekIPGMCombiViewPCrv*>(static_cast<VekOzmVirtualItf*>(
      VekOzmItfProtectedServices::QueryInterface(op.get(), IID_VekIPGMCombiViewPCrv, VekOzmItfKeep)));
  ASSERT_NE(itf, nullptr);  // hosts read it under its interface
  VekCrvLimits limits;
  EXPECT_TRUE(itf->NextCurve() && itf->GetPCurve(limits));
  itf->Release();
  // Inputs may be working geometry of their own.
  VekPCurve* const working =
      m.factory->GetImplicitFactory()->CreatePEllipse(30, 10, 0, m.On(m.front, 0, 0), 0, 2, m.front);
  EXPECT_GT(m.Run(working, above)->GetNumberOfCurves(), 0);
  // The operator above was a temporary and is gone by now. The working curve given to it must no
  // longer be a valid object either.
  EXPECT_EQ(VekOzmValidObject(working), 0);
  // Missing input must give no operator and raise exactly one fault, so the count is compared with
  // its value just before.
  const int faults = VekOzmGetFaultCount();
  EXPECT_EQ(m.Run(nullptr, above), nullptr);
  EXPECT_EQ(VekOzmGetFaultCount(), faults + 1);
}

TEST(CombinedViews, Replay) {
  CheckReplay("VekCombiViewPCrv", [](bool other) {
    Views m;
    VekPLine* const inFront = m.Line(m.front, 0, 0, 30, 10);
    // The flag exchanges the upper segment for a point at x = 12, where the front segment has z =
    // 4. One run thus results in a curve and the other in a point.
    VekGeometry* const above = other ? static_cast<VekGeometry*>(m.Line(m.top, 0, 0, 30, 20))
                                     : m.factory->CreatePointOnSurface(m.On(m.top, 12, 5), m.top);
    m.Run(inFront, above);
  });
}
