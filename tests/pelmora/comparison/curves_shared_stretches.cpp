// The stretches along which two limited curves run together.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <vector>

#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "pelmora/comparison/VekTryConfusionCrvCrv.h"
#include "pelmora/factories/ComparisonFactories.h"

namespace {

struct Model : TestModel {
  using TestModel::TestModel;
  VekCurve* Line(double from, double to, double height = 0) {
    return factory->CreateLine(VekMathPoint(from * s, height * s, 7 * s), VekMathPoint(to * s, height * s, 7 * s));
  }
  // Of radius 10, in degrees.
  VekCurve* Arc(double from, double to) {
    const VekMathPlane plane(VekMathPoint(s, 2 * s, 3 * s), VekMathVector(0.6, 0.48, 0.64),
                             VekMathVector(-0.8, 0.36, 0.48));
    return factory->CreateCircle(10 * s, plane, from * VekPI / 180, to * VekPI / 180);
  }
  // `unit`: how much a parameter grows over a unit of length.
  VekCurve* Polygon(const std::vector<std::array<double, 2>>& corners, double unit = 1) {
    VekMathSetOfPoints poles(static_cast<int>(corners.size()));
    std::vector<double> knots;
    for (const auto& [x, y] : corners) {
      const VekMathPoint corner(x * s, y * s, 7 * s);
      // The number of knots so far is the index of this corner, so poles[i - 1] was set in the
      // turn before.
      const int i = static_cast<int>(knots.size());
      // The knots add up the side lengths times `unit`: a loop of length 40 with unit 10 runs to
      // 400.
      knots.push_back(i ? knots.back() + unit * corner.DistanceTo(poles[i - 1]) : 0);
      poles[i] = corner;
    }
    return factory->CreateNurbsCurve(MakeKnots(1, knots), 0, poles, nullptr);
  }
  // A polygon as drawing programs write it: it stands still at its corners. Ten parameters for each side.
  VekCurve* Drawing(const std::vector<std::array<double, 2>>& corners) {
    const int sides = static_cast<int>(corners.size()) - 1;
    VekMathSetOfPoints poles(3 * sides + 1);
    std::vector<double> knots;
    for (int i = 0; i <= 3 * sides; ++i) {
      // Inner corners are taken three times, the two outer ones twice: i = 0 and 1 give corner 0,
      // i = 2, 3 and 4 give corner 1. The four poles of a side are thus start, start, end, end,
      // which makes the speed 0 at both.
      const auto& [x, y] = corners[static_cast<size_t>(i + 1) / 3];
      poles[i] = VekMathPoint(x * s, y * s, 7 * s);
      if (i % 3 == 0) knots.push_back(10 * s * (i / 3));
    }
    // Inner knots of multiplicity 3 at degree 3 keep each side a cubic arc of its own; the first
    // and last corners are no inner knots, hence size() - 2.
    return factory->CreateNurbsCurve(MakeKnots(3, knots, std::vector<int>(corners.size() - 2, 3)), 0, poles, nullptr);
  }
  std::unique_ptr<VekTryConfusionCrvCrv> Try(VekCurve* a, VekCurve* b) {
    return std::unique_ptr<VekTryConfusionCrvCrv>(
        VekCreateTryConfusionCrvCrv(factory, newest, a, a->GetLimits(), b, b->GetLimits(), factory->GetResolution()));
  }
};

}  // namespace

TEST(SharedStretches, AreFoundWhereverTheCurvesStart) {
  for (const double scale : {1e-3, 1., 1e3}) {
    Model m(scale);
    VekCurve* line = m.Line(0, 100);
    VekCurve* const hook = m.Polygon({{0, 0}, {60, 0}, {60, 40}, {30, 40}, {30, 0}});
    // It passes (30, 0) three times: at its start, between its loops and at its end. The line from
    // 0 to 30 shares just the side between (30, 0) and (0, 0).
    VekCurve* const eight =
        m.Polygon({{30, 0}, {60, 0}, {60, 40}, {30, 40}, {30, 0}, {0, 0}, {0, -40}, {30, -40}, {30, 0}});
    const struct {
      const char* name;
      VekCurve *first, *second;
      // Smallest first, since the results are sorted before they are compared; empty where nothing
      // is shared. Arcs from 0 to 270 and from 180 to 450 degrees meet between 180 and 270 and, as
      // 360 to 450 is 0 to 90, once more.
      std::vector<double> lengths;  // along the first curve
    } cases[] = {
        {"a part of a line", line, m.Line(20, 50), {30}},
        {"turned round, a little beside", line, m.Line(130, 60, 9e-4), {40}},
        {"one end only", line, m.Line(100, 150), {}},
        {"beside", line, m.Line(20, 50, 1.1e-3), {}},
        {"a curve that comes back to the line", m.Line(0, 60), hook, {60}},
        {"a line from where that curve ends", m.Line(30, 60), hook, {30}},
        {"a line from where a loop crosses itself", m.Line(0, 30), eight, {30}},
        {"arcs that overlap twice", m.Arc(0, 270), m.Arc(180, 450), {90, 90}},
        {"an arc over the closing point", m.Arc(0, 360), m.Arc(300, 420), {60, 60}},
        {"circles that start elsewhere", m.Arc(0, 360), m.Arc(100, 460), {100, 260}},
        {"circles that start together", m.Arc(0, 360), m.Arc(0, 360), {360}},
        {"loops that start almost together",
         m.Polygon({{5, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}, {5, 0}}, 10),
         m.Polygon({{5.0005, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}, {5.0005, 0}}, 10),
         {400}},
        {"drawings that share two sides",
         m.Drawing({{0, 0}, {10, 0}, {10, 10}, {0, 10}}),
         m.Drawing({{10, 10}, {0, 10}, {0, 0}, {10, 0}}),
         {10, 10}},
        {"a drawing a little beside a polygon",
         m.Polygon({{20, 20}, {26, 28}, {20, 36}, {14, 28}}),
         m.Drawing({{20.0005, 20}, {26.0005, 28}, {20.0005, 36}, {14.0005, 28}}),
         {30}},
        {"the same line", line, line, {100}},
    };
    for (const auto& c : cases)
      for (const bool swaps : {false, true}) {
        SCOPED_TRACE(std::string(c.name) + " at scale " + std::to_string(scale) + (swaps ? ", exchanged" : ""));
        VekCurve* curves[2] = {swaps ? c.second : c.first, swaps ? c.first : c.second};
        const auto op = m.Try(curves[0], curves[1]);
        op->Run();
        // Arcs count length, so a degree is 10 * pi / 180 = 0.1745 of parameter, and 15.708 gives
        // 90 degrees. Asking the first curve is enough, as circles are paired with circles here.
        const double unit = c.lengths.size() && c.first->IsATypeOf(VekCircle::kType) ? 10 * VekPI / 180 : 1;
        std::vector<double> lengths;
        // The first call goes to the first stretch, later ones move on by one; limits, mapping and
        // edge curve below belong to the stretch the cursor stands on.
        while (op->NextConfusion()) {
          VekCrvLimits limits;
          op->GetConfusionLimits(curves[0], limits);
          lengths.push_back((limits.GetHigh() - limits.GetLow()) / (unit * scale));
          VekMathSetOfPointsND pairs(2);
          op->GetParamMapping(pairs);
          EXPECT_GE(pairs.GetNumberOfPoints(), 2);
          // The first column holds parameters of curves[0], the second those of curves[1]; the two
          // places must lie within one resolution.
          for (int i = 0; i < pairs.GetNumberOfPoints(); ++i)
            EXPECT_LE(curves[0]
                          ->EvalPoint(curves[0]->CreateParam(pairs[i][0]))
                          .DistanceTo(curves[1]->EvalPoint(curves[1]->CreateParam(pairs[i][1]))),
                      1e-3 * scale);
          VekPointOnEdgeCurve *start, *end;
          const VekEdgeCurve* edge = op->GetEdgeCurve(start, end);
          ASSERT_NE(edge, nullptr);
          EXPECT_EQ(edge->CheckReportAndMapping(start, end, 1e-3 * scale), 1);
          VekCrvParam low, high;
          start->GetParam(low), end->GetParam(high);
          // The start lies below the end on the edge curve even where the two curves run against
          // each other.
          EXPECT_LT(low, high);
        }
        std::sort(lengths.begin(), lengths.end());
        ASSERT_EQ(lengths.size(), c.lengths.size());
        for (size_t i = 0; i < lengths.size(); ++i) EXPECT_NEAR(lengths[i], c.lengths[i], 1e-2);
      }
  }
}

TEST(SharedStretches, FollowsItsOptions) {
  Model m;
  // `part` runs against `line`: its parameter t lies at 50 - t, so 40 on the line goes with 10 and
  // 25 with 25.
  VekCurve *line = m.Line(0, 100), *part = m.Line(50, 20);
  // Known contacts are taken as they are: here only a part of what is shared.
  auto op = m.Try(line, part);
  const VekCrvParam on1[] = {line->CreateParam(40), line->CreateParam(25)},
                    on2[][2] = {{part->CreateParam(10), {}}, {part->CreateParam(25), {}}};
  const int counts[] = {1, 1};
  op->SetParamIncl(on1, on2, counts, 2);
  op->Run();
  VekCrvParam start, end;
  op->GetFirstConfusionParam(start, end);
  // `start` belongs to the line, `end` to `part`: the lower contact is at 25 and 50 - 25 = 25.
  // Without known contacts the line would give 20, as below.
  EXPECT_EQ(start.GetParam(), 25);
  EXPECT_EQ(end.GetParam(), 25);
  // Reading the first stretch has already put the cursor on it, and there is no second.
  EXPECT_FALSE(op->NextConfusion());
  // By the oldest rules nothing can be read before the cursor stands on a stretch.
  VekTryConfusionCrvCrv oldest(m.factory, nullptr, line, line->GetLimits(), part, part->GetLimits(), 1e-3);
  oldest.Run();
  VekPointOnEdgeCurve *first, *last;
  oldest.GetFirstConfusionParam(start, end);
  // Still the value of the earlier call: a read before the cursor is set leaves `start` as it was.
  // Assigning to it in between would break this check.
  EXPECT_EQ(start.GetParam(), 25);
  EXPECT_EQ(oldest.GetEdgeCurve(first, last), nullptr);
  ASSERT_TRUE(oldest.NextConfusion());
  oldest.GetFirstConfusionParam(start, end);
  EXPECT_EQ(start.GetParam(), 20);
  EXPECT_NE(oldest.GetEdgeCurve(first, last), nullptr);
  // Rings that lie within the tolerance coincide in both senses: newer rules tell one of them.
  for (const bool isNew : {false, true}) {
    VekCurve *ring = m.Arc(0, 360), *other = m.Arc(0, 360);
    // The tolerance of 25 exceeds the diameter of 20, so all places of one ring lie within it of
    // all places of the other.
    VekTryConfusionCrvCrv coarse(m.factory, isNew ? m.newest : nullptr, ring, ring->GetLimits(), other,
                                 other->GetLimits(), 25);
    coarse.Run();
    int count = 0;
    while (coarse.NextConfusion()) ++count;
    EXPECT_EQ(count, isNew ? 1 : 2);
  }
  // The reference curve is the smaller one, in whatever order the curves are given.
  VekCurve *arc = m.Arc(10, 350), *small = m.Arc(60, 100);
  for (const bool swaps : {false, true})
    for (const bool isStable : {false, true}) {
      op = m.Try(swaps ? small : arc, swaps ? arc : small);
      op->SetStableRefCurve(isStable);
      op->Run();
      ASSERT_TRUE(op->GetConfusion());
      // Without the stable choice the curve given first is the reference curve; with it the arc of
      // 40 degrees wins over the one of 340.
      EXPECT_EQ(op->GetEdgeCurve()->GetRefCurve(), swaps || isStable ? small : arc);
      op->GetConfusionLimits(arc, start, end);
      // 40 degrees at radius 10 are 40 * pi / 18 = 6.98 long.
      EXPECT_NEAR(std::fabs(end - start), 40 * VekPI / 18, 1e-6);
    }
}

TEST(SharedStretches, AreRecordedAndCompared) {
  CheckReplay("VekTryConfusionCrvCrv", [](bool first) {
    Model m;
    // The shared stretch begins at 180 or at 170 degrees, so the two variants differ in their
    // results while both find one.
    const auto op = m.Try(m.Arc(0, 270), m.Arc(first ? 180 : 170, 450));
    op->Run();
    EXPECT_TRUE(op->GetConfusion());
  });
  CheckReplay("VekTryConfusionCrvCrv", [](bool first) {
    Model m;
    VekCurve *const line = m.Line(0, 100), *const copy = m.Line(0, 100);
    const auto op = m.Try(line, copy);
    // The copy has the same ends as the line, so equal parameters are equal places. The variants
    // differ in the first known contact, 20 or 30.
    const double ends[] = {first ? 20. : 30., 60.};
    VekCrvParam on1[2], on2[2][2];
    for (int i = 0; i < 2; ++i) on1[i] = line->CreateParam(ends[i]), on2[i][0] = copy->CreateParam(ends[i]);
    const int counts[] = {1, 1};
    op->SetParamIncl(on1, on2, counts, 2);
    op->Run();
    EXPECT_TRUE(op->GetConfusion());
  });
}
