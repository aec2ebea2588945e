// The edge curve of two curves that run along each other.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMapX.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsCurve.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSimCurve.h"
#include "VekSplineCurve.h"
#include "pelmora/approximation/VekFrFApproxCurve.h"
#include "pelmora/comparison/VekEdgeCurveComputationCx2.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"

namespace {

// All lengths are multiples of the model's scale.
struct Model : TestModel {
  using TestModel::TestModel;
  // The axes are orthonormal and right-handed (for x: 0.36 + 0.2304 + 0.4096 = 1), so distances
  // between the coordinates given to At hold in the model, times the scale.
  const VekMathVector x{0.6, 0.48, 0.64}, y{-0.8, 0.36, 0.48}, z{0, -0.8, 0.6};
  // At reads x, y and z, so this member must stay declared behind them.
  const VekMathPlane plane{At(0, 0), x, y};

  VekMathPoint At(double a, double b, double c = 0) const {
    return VekMathPoint(30 * s, -20 * s, 50 * s) + x * (a * s) + y * (b * s) + z * (c * s);
  }
  VekCurve* Line(double from, double to, double height = 0) {
    return factory->CreateLine(At(from, height), At(to, height));
  }
  // A circle of radius 10 in many ways: as such, on the plane, as the border of a cylinder, and with speeds of its own.
  VekCurve* Circle(double from, double to) { return factory->CreateCircle(10 * s, plane, from, to); }
  VekCurve* CircleOnPlane(double from, double to) {
    VekPlane* support = factory->CreatePlane(plane);
    return factory->CreatePCircle(10 * s, support->CreateParam(0, 0), from, to, support);
  }
  // A line at height 0 in the cylinder's parameters is a circle in space. The first parameter
  // counts length round the cylinder, hence angle times radius: 0.3 becomes 3 * s. With `from`
  // above `to` the curve runs backwards.
  VekCurve* Border(double from, double to) {
    VekCylinder* cylinder = factory->CreateCylinder(VekMathAxis(plane.GetOrigin(), x, y, z), 10 * s, -s, s, 0, Vek2PI);
    return factory->CreatePLine(cylinder->CreateParam(10 * s * from, 0), cylinder->CreateParam(10 * s * to, 0),
                                cylinder);
  }
  // The bulge follows half a sine wave: nothing at both ends, `lift` halfway.
  VekCurve* Spline(double from, double to, double lift = 0) {
    VekMathSetOfPointsND points(3);
    std::vector<double> params;
    constexpr int n = 120;
    for (int i = 0; i <= n; ++i) {
      const double ratio = 1. * i / n, a = from + (to - from) * ratio;
      const VekMathPoint p = At(10 * std::cos(a), 10 * std::sin(a), lift * std::sin(VekPI * ratio));
      const double row[] = {p[0], p[1], p[2]};
      points.AddPoint(row);
      // The parameters rise from 0 to 100 * s in growing steps: halfway round they stand at 37.5 *
      // s, so they cannot be matched with those of a plain circle by proportion.
      params.push_back(50 * s * (ratio + ratio * ratio));
    }
    return factory->CreateSpline(points, 0, 1, 2, params.data());
  }
  VekCurve* Knot(bool isReversed) {  // turns twice at one place
    constexpr int n = 7;
    const double places[n][2] = {{0, 10}, {10, 10}, {10, 0}, {20, 0}, {20, 10}, {10, 10}, {10, 20}};
    VekMathSetOfPoints poles(n);
    std::vector<double> knots;
    for (int i = 0; i < n; ++i) {
      poles.Set(isReversed ? n - 1 - i : i, At(places[i][0], places[i][1]));
      // All sides are 10 long, so the knots equal the length covered. The place (10, 10) is passed
      // at 10 * s and again at 50 * s, and position alone does not tell which pass is meant.
      knots.push_back(10 * i * s);
    }
    return factory->CreateNurbsCurve(MakeKnots(1, knots), 0, poles, nullptr);
  }
  VekCurve* Creased(double end) {  // and much faster than its parameter, which runs from 0
    constexpr double kPoles[][2] = {{34, 20}, {1, 27}, {29, 34}, {29, 2}, {36, 38}, {40, 27}, {38, 30}};
    VekMathSetOfPoints poles(7);
    for (int i = 0; i < 7; ++i) poles.Set(i, At(kPoles[i][0], kPoles[i][1]));
    // The inner knot has multiplicity 3 at degree 3, so two cubic arcs meet at the fourth pole,
    // (29, 2), without a common tangent: one arrives along (0, -32), the other leaves along (7,
    // 36).
    return factory->CreateNurbsCurve(MakeKnots(3, {0, 0.5 * end * s, end * s}, {3}), 0, poles, nullptr);
  }
  VekCurve* MakeSmooth(const VekCurve* curve) {
    // The tolerance is a tenth of one resolution as the tests count it, so the approximation
    // itself uses up little of the gap.
    const std::unique_ptr<VekFrFApproxCurve> smooth(
        VekCreateFrFApproxCurve(factory, newest, curve, curve->GetLimits(), 1e-4 * s, 1, VekSkillRunNow));
    return smooth->GetCurve();
  }
  VekCurve* Quarter(double radius) {  // from 0 to pi/2
    VekKnotVector knots(2);
    // The middle weight is the cosine of half the arc's angle, which makes the arc an exact
    // circle: halfway its first coordinate is radius * (0.25 + 0.5 * 0.7071) / (0.5 + 0.5 *
    // 0.7071) = 0.7071 * radius.
    const double ends[] = {0, s}, weights[] = {1, std::sqrt(0.5), 1};
    const int multiplicities[] = {3, 3};
    knots.SetNonUniformKnotVector(2, 2, ends, multiplicities);
    VekMathSetOfPoints poles(3);
    poles.Set(0, At(radius, 0)), poles.Set(1, At(radius, radius)), poles.Set(2, At(0, radius));
    return factory->CreateNurbsCurve(knots, 1, poles, weights);
  }
};

// The curves as far apart as the edge curve maps them; the mapping must not turn back.
double MeasureDensely(const VekEdgeCurve& edge) {
  const VekCurve *ref = edge.GetRefCurve(), *other = edge.GetNextCurve(ref);
  // Its sign turns the steps of the image round where the curves run against each other, so one
  // comparison serves both senses.
  const int sense = edge.GetOrientation(other);
  constexpr int n = 3000;
  double worst = 0, before = 0;
  for (int i = 0; i <= n; ++i) {
    VekCrvParam on, image;
    on.SetParam(1. * i / n, edge.GetLimits());
    edge.GetEquivalentParam(on, ref, other, image);
    worst = std::max(worst, ref->EvalPoint(on).DistanceTo(other->EvalPoint(image)));
    // Standing still is allowed, a step back is not. The first place has no predecessor and is
    // left out.
    EXPECT_TRUE(i == 0 || (image.GetParam() - before) * sense >= 0) << on.GetParam();
    before = image.GetParam();
  }
  return worst;
}

}  // namespace

TEST(EdgeCurveComputation, HoldsTheSmallestGapEverywhere) {
  for (const double scale : {1e-3, 1., 1e3}) {
    Model m(scale);
    const double quarter = VekPI / 2, r = 1e-3;
    const struct {
      const char* name;
      VekCurve *first, *second;
      // The steps are powers of 4: arcs 2.5 resolutions apart need 4, a bulge of 30 needs 64
      // because 16 is too little, and 1000 needs 1024. At 3000 no step is left.
      double gap;  // the first of 1, 4, 16 ... resolutions that the curves need; 0: too far apart
    } cases[] = {
        {"circle and border", m.Circle(0.3, 4), m.Border(0.3, 4), 1},
        {"two supports, turned round", m.CircleOnPlane(0.3, 4), m.Border(4, 0.3), 1},
        {"whole circle of other speed", m.Circle(0, Vek2PI), m.Spline(Vek2PI, 0), 1},
        {"rational arc", m.Quarter(10), m.Border(quarter, 0), 1},
        {"rational arc beside", m.Quarter(10 + 2.5 * r), m.CircleOnPlane(0, quarter), 4},
        {"knots", m.Knot(false), m.Knot(false), 1},
        {"knots, turned round", m.Knot(false), m.Knot(true), 1},
        {"a crease, made smooth", m.Creased(0.2), m.MakeSmooth(m.Creased(0.2)), 1},
        {"a crease of a faster curve", m.Creased(0.01), m.MakeSmooth(m.Creased(0.01)), 4},
        {"apart between the ends", m.Spline(0, 3, 30 * r), m.Circle(0, 3), 64},
        {"parallel lines", m.Line(0, 80), m.Line(80, 0, 1000 * r), 1024},
        {"lines too far apart", m.Line(0, 80), m.Line(0, 80, 3000 * r), 0},
        {"lines of other length", m.Line(0, 80), m.Line(0, 82), 0},
    };
    for (const auto& c : cases) {
      SCOPED_TRACE(std::string(c.name) + " at scale " + std::to_string(scale));
      for (const bool swaps : {false, true}) {
        const std::unique_ptr<VekEdgeCurveComputation> op(
            VekCreateEdgeCurveComputation(m.factory, m.newest, swaps ? c.second : c.first, swaps ? c.first : c.second));
        EXPECT_EQ(op->GetDiagnostic(), -1);
        op->Run();
        const VekEdgeCurve* edge = op->GetEdgeCurve();
        // Filled by IsMergedCurveComputed, and read only behind the `continue`, when there is an
        // edge curve.
        double gap;
        EXPECT_EQ(op->IsMergedCurveComputed(gap), c.gap > 0);
        EXPECT_EQ(op->GetDiagnostic(), c.gap > 0 ? 0 : 1);
        ASSERT_EQ(edge != nullptr, c.gap > 0);
        if (!edge) continue;
        EXPECT_EQ(edge->GetRefCurve(), swaps ? c.second : c.first);
        EXPECT_EQ(edge->GetLimits(), edge->GetRefCurve()->GetLimits());
        const double allowed = c.gap * r * scale, measured = MeasureDensely(*edge);
        EXPECT_LE(gap, allowed);
        // The reported gap must cover what is measured, with a thousandth of slack and a small
        // absolute share for rounding where the gap is near 0.
        EXPECT_LE(measured, 1.001 * gap + 1e-9 * scale);
        // The gap must also justify its step: where 64 resolutions are expected, it has to exceed
        // (64 - 1) / 4 = 15.75, about the step below. Where one resolution is expected the right
        // side is 0, so a gap of 0 passes.
        EXPECT_GT(4 * gap + r * scale, c.gap > 1 ? allowed : 0);
      }
    }
  }
}

TEST(EdgeCurveComputation, FollowsItsOptions) {
  Model m;
  // `back` runs against `line` and 2e-3 beside it, twice the resolution: parameter t of one lies
  // opposite 70 - t of the other.
  VekCurve *line = m.Line(0, 80), *back = m.Line(70, -10, 2e-3);
  const auto create = [&](VekCurve* a, VekCurve* b) {
    return std::make_unique<VekEdgeCurveComputationCx2>(m.factory, m.newest, a, b);
  };
  const auto on = [](const VekCurve* curve, double t) { return curve->CreateParam(t); };
  // The common stretch; the caller says which ends belong together.
  auto op = create(line, back);
  // Pairs 0 with 0 and 70 with 70, places that lie 70 apart. The operator must not turn the pairs
  // round by itself.
  op->SetParams(on(line, 0), on(line, 70), on(back, 0), on(back, 70));
  op->Run();
  EXPECT_EQ(op->GetEdgeCurve(), nullptr);
  op->SetParams(on(line, 0), on(line, 70), on(back, 70), on(back, 0));
  op->Run();
  ASSERT_NE(op->GetEdgeCurve(), nullptr);
  EXPECT_NEAR(op->GetEdgeCurve()->GetLimits().GetHighParam(), 70, 1e-9);
  // The map is refused while edge curves are created. Without them it is still refused before Run
  // and handed out after it.
  EXPECT_THROW(op->GetMapX(), VekGeoOpeInputError::ThrowSmartPtr);
  // One gap only, and no smaller than the resolution.
  for (const double gap : {1e-9, 3e-3}) {
    op->SetMaxGap(gap);
    op->Run();
    EXPECT_EQ(op->GetEdgeCurve() != nullptr, gap > 2e-3) << gap;
  }
  op->UpdateMapping(1);
  op->Run();
  EXPECT_EQ(op->GetEdgeCurve()->GetRefCurve(), back);

  const int before = m.factory->GetNumberOfObjects();
  op = create(line, back);
  // Unlike SetParams, limits do not say which ends belong together, so the operator has to find
  // the opposite sense itself.
  op->SetLimits(VekCrvLimits(on(line, 0), on(line, 70)), VekCrvLimits(on(back, 0), on(back, 70)));
  op->SetNoCreateMergedCurve();
  EXPECT_THROW(op->GetMapX(), VekGeoOpeInputError::ThrowSmartPtr);
  op->Run();
  double gap;
  EXPECT_TRUE(op->IsMergedCurveComputed(gap));
  EXPECT_NEAR(gap, 2e-3, 1e-9);
  // 10 on the line lies opposite 70 - 10 = 60 on `back`. The caller owns the map.
  EXPECT_NEAR(std::unique_ptr<VekMapX>(op->GetMapX())->Eval(10.), 60, 1e-9);
  EXPECT_EQ(op->GetEdgeCurve(), nullptr);
  EXPECT_EQ(m.factory->GetNumberOfObjects(), before);
}

// The oldest rules take stretches beyond the ends of the curves, and those that are mere points.
TEST(EdgeCurveComputation, OlderRulesTakeEveryStretch) {
  Model m;
  VekCurve *const line = m.Line(0, 80), *const beside = m.Line(0, 80, 5e-4);
  // The oldest rules keep the start at -5, the newest cut it to 0, where the lines begin. The
  // stretch from 5 to 5.0003 is shorter than the resolution of 1e-3: the newest rules refuse it
  // with diagnostic 2 unless SetDegenerated(1) was called, the oldest take it in mode 0.
  const struct {
    bool isNew;
    double from, to;
    int mode, diagnostic;
    double low;  // of the edge curve
  } cases[] = {
      {false, -5, 60, 0, 0, -5},  {true, -5, 60, 0, 0, 0},    {false, 5, 5.0003, 0, 0, 5},
      {true, 5, 5.0003, 0, 2, 5}, {true, 5, 5.0003, 1, 0, 5},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::to_string(c.from) + (c.isNew ? " new" : " old"));
    VekEdgeCurveComputationCx2 op(m.factory, c.isNew ? m.newest : nullptr, line, beside);
    op.SetParams(line->CreateParam(c.from), line->CreateParam(c.to), beside->CreateParam(c.from),
                 beside->CreateParam(c.to));
    op.SetDegenerated(c.mode);
    op.Run();
    EXPECT_EQ(op.GetDiagnostic(), c.diagnostic);
    ASSERT_EQ(op.GetEdgeCurve() != nullptr, c.diagnostic == 0);
    if (!op.GetEdgeCurve()) continue;
    EXPECT_NEAR(op.GetEdgeCurve()->GetLimits().GetLowParam(), c.low, 1e-9);
  }
}

TEST(EdgeCurveComputation, MergesEdgeCurvesWithTheirGaps) {
  Model m;
  VekGeoFactoryProtected* maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory);
  // Four parallel lines, two and two on an edge curve; the middle ones are compared.
  VekCurve* lines[4];
  for (int i = 0; i < 4; ++i) lines[i] = m.Line(0, 80, 5e-4 * i);
  // The outermost lines come first in both edge curves. The merged gap expected below is the
  // distance between them, 3 * 5e-4 = 1.5e-3, not the 5e-4 between the two lines that are
  // compared.
  VekEdgeCurve* edges[2] = {maker->CreateMergedCurve(lines[0], lines[1]), maker->CreateMergedCurve(lines[3], lines[2])};
  VekEdgeCurveComputationCx2 op(m.factory, m.newest, lines[1], lines[2]);
  op.UpdateMapping(1);                 // edge curves keep their order
  for (int run = 0; run < 2; ++run) {  // the second must not take the parameters of the edge curves for its own
    op.SetEdgeCurve(edges[0], edges[1]);
    op.SetDetectInvalidMergedCurve();
    op.Run();
    ASSERT_NE(op.GetEdgeCurve(), nullptr);
    EXPECT_EQ(op.GetEdgeCurve()->GetRefCurve(), edges[0]);
    EXPECT_NEAR(op.GetEdgeCurve()->GetMaxGap(), 1.5e-3, 1e-9);
    EXPECT_NEAR(MeasureDensely(*op.GetEdgeCurve()), 1.5e-3, 1e-9);
  }
  VekEdgeCurveComputationCx2 same(m.factory, m.newest, lines[0], lines[1]);
  // Both lines already lie on this one edge curve, so the same object comes back instead of a new
  // one.
  same.SetEdgeCurve(edges[0], edges[0]);
  same.Run();
  EXPECT_EQ(same.GetEdgeCurve(), edges[0]);
}

TEST(EdgeCurveComputation, IsRecordedAndCompared) {
  enum { Merges, Measures, MergesEdgeCurves };
  for (const int mode : {Merges, Measures, MergesEdgeCurves})
    CheckReplay("VekEdgeCurveComputation", [&](bool first) {
      Model m;
      VekCurve *const circle = m.Circle(0, 3), *const spline = m.Spline(3, 0, first ? 2e-3 : 40e-3);
      VekEdgeCurveComputationCx2 op(m.factory, m.newest, circle, spline);
      if (mode == Measures) op.SetNoCreateMergedCurve();
      if (mode == MergesEdgeCurves) {
        VekGeoFactoryProtected* maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory);
        op.SetEdgeCurve(maker->CreateSimCurve(circle), maker->CreateSimCurve(spline));
        // The spline was made from 3 to 0, against the circle, so its end belongs to the circle's
        // start.
        op.SetParams(circle->GetStartLimit(), circle->GetEndLimit(), spline->GetEndLimit(), spline->GetStartLimit());
        // Just above the bulge of the spline, which is 2e-3 or 40e-3, so both variants succeed.
        op.SetMaxGap(first ? 3e-3 : 50e-3);
      }
      op.Run();
      EXPECT_EQ(op.GetDiagnostic(), 0);
    });
}
