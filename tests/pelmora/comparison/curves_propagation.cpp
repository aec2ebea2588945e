// How far two curves that begin together stay together.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <vector>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "pelmora/comparison/VekConfusionPropagationCrvCrv.h"
#include "pelmora/factories/ComparisonFactories.h"

// A shared start alone does not count: the lines to (10, 0, 0) and (10, 1, 0), or the arc and its
// tangent, begin together and yet give no confusion.
TEST(ConfusionPropagation, EndsWhereTheShorterStretchEnds) {
  TestModel m;
  const VekMathPoint o;
  const auto line = [&](const VekMathPoint& a, const VekMathPoint& b) { return m.factory->CreateLine(a, b); };
  const auto arc = [&](double angle) { return m.factory->CreateCircle(10, VekMathPlane(), 0, angle); };
  const struct {
    const char* name;
    const VekCurve *one, *two;
    bool confusion, total;
    // Parameters on `one` and `two`. They count length, so the arc of angle 1.2 and radius 10 ends
    // at 12. Rows without confusion leave this empty, and the loop does not read it.
    double end[2];
  } cases[] = {
      {"the second line is shorter", line(o, {10, 0, 0}), line(o, {4, 0, 0}), true, false, {4, 4}},
      {"the first line is shorter", line(o, {4, 0, 0}), line(o, {10, 0, 0}), true, false, {4, 4}},
      {"lines of one length", line(o, {10, 0, 0}), line(o, {10, 0, 0}), true, true, {10, 10}},
      {"another direction", line(o, {10, 0, 0}), line(o, {10, 1, 0}), false, false, {}},
      {"another start", line(o, {10, 0, 0}), line({1, 0, 0}, {10, 0, 0}), false, false, {}},
      {"the second arc is shorter", arc(2), arc(1.2), true, false, {12, 12}},
      {"the first arc is shorter", arc(1.2), arc(2), true, false, {12, 12}},
      {"arcs of one length", arc(2), arc(2), true, true, {20, 20}},
      {"an arc and its tangent", arc(2), line({10, 0, 0}, {10, 10, 0}), false, false, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const VekCrvLimits a = c.one->GetLimits(), b = c.two->GetLimits();
    const std::unique_ptr<VekConfusionPropagationCrvCrv> op(VekCreateConfusionPropagation(
        m.factory, m.newest, a.GetLow(), a.GetHigh(), c.one, b.GetLow(), b.GetHigh(), c.two, 1e-3));
    VekMathSetOfPointsND pairs(2);
    // The set is handed over before Run and read after it, at the end of the loop body.
    op->FillParamMapping(pairs);
    op->Run();
    EXPECT_EQ(op->GetConfusion(), c.confusion);
    EXPECT_EQ(op->GetTotalConfusion(), c.total);
    if (!c.confusion) continue;
    for (const int i : {0, 1}) {
      VekCrvParam end, projection;
      op->GetConfusionEndOnCurve(i ? c.two : c.one, end);
      op->GetConfusionProjectionOnCurve(i ? c.two : c.one, projection);
      // Where there is a common stretch, both curves begin at parameter 0 and count length alike,
      // so the end and the projection have the same value. The slack is twice the operator's
      // tolerance.
      EXPECT_NEAR(end.GetParam(), c.end[i], 2e-3);
      EXPECT_NEAR(projection.GetParam(), c.end[i], 2e-3);
    }
    ASSERT_GE(pairs.GetNumberOfPoints(), 2);
    for (int i = 0; i < pairs.GetNumberOfPoints(); ++i) EXPECT_NEAR(pairs[i][0], pairs[i][1], 2e-3);
  }
}

// An approximated corner has ever shorter arcs on both sides, where either curve may pass it first.
TEST(ConfusionPropagation, GoesOnBehindSharpCorners) {
  TestModel m;
  // The sides are 20 and 15 long and enclose about 37 degrees at the middle corner.
  const VekMathPoint corners[] = {{0, 0, 0}, {20, 0, 0}, {8, 9, 0}};
  const auto create = [&](const VekMathVector& shift, bool hasShortArcs) {
    std::vector<VekMathPoint> places = {corners[0] + shift};
    if (hasShortArcs)
      for (int k = 1; k < 18; ++k) places.push_back(corners[1] + (corners[0] - corners[1]) * std::pow(0.5, k) + shift);
    // The poles before this one halve their distance to the corner: 10, 5, 2.5 and so on down to
    // 20 / 2^17, about 1.5e-4, which is below the tolerance. The next loop counts k down, so the
    // distances grow again and the poles stay in order along the curve.
    places.push_back(corners[1] + shift);
    if (hasShortArcs)
      for (int k = 17; k > 0; --k) places.push_back(corners[1] + (corners[2] - corners[1]) * std::pow(0.5, k) + shift);
    places.push_back(corners[2] + shift);
    VekMathSetOfPoints poles(places.data(), static_cast<int>(places.size()));
    std::vector<double> knots = {0};
    // The knots add up the distances between the poles, so the parameter equals length however
    // many poles a curve has.
    while (knots.size() < places.size())
      knots.push_back(knots.back() + places[knots.size()].DistanceTo(places[knots.size() - 1]));
    return m.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, poles, nullptr);
  };
  const VekCurve* const sharp = create(VekMathVector(), false);
  const VekCrvLimits a = sharp->GetLimits();
  for (int angle = 0; angle < 360; angle += 30) {
    // The shift of 3e-4 stays within the tolerance of 1e-3, so the curves must coincide as a
    // whole; its direction decides which of them passes the corner first.
    const VekMathVector shift(3e-4 * std::cos(angle * VekPI / 180), 3e-4 * std::sin(angle * VekPI / 180), 0);
    const VekCurve* const approximated = create(shift, true);
    const VekCrvLimits b = approximated->GetLimits();
    const std::unique_ptr<VekConfusionPropagationCrvCrv> op(VekCreateConfusionPropagation(
        m.factory, m.newest, a.GetLow(), a.GetHigh(), sharp, b.GetLow(), b.GetHigh(), approximated, 1e-3));
    op->Run();
    EXPECT_TRUE(op->GetTotalConfusion()) << angle;
  }
}
