// One curve in the place of a chain on a surface.

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "TestModel.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathPoint.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSimCurve.h"
#include "pelmora/intersection/VekSimplifEdgeCrvOnSupport.h"

TEST(SimplifiedChain, IsALineOrACircle) {
  TestModel m;
  VekSurface* const plane = m.factory->CreatePlane(VekMathPlane());
  const auto line = [&](double u0, double v0, double u1, double v1) -> VekPCurve* {
    return m.factory->CreatePLine(plane->CreateParam(u0, v0), plane->CreateParam(u1, v1), plane);
  };
  const auto arc = [&](double from, double to) -> VekPCurve* {
    return m.factory->CreatePCircle(5, plane->CreateParam(1, 2), from, to, plane);
  };
  // The second line of "in line" ends 0.0005 / sqrt(2) = 3.5e-4 off the direction of the first,
  // that of "bent" 0.07. "back and forth" stays on one line but turns round, "open" leaves a gap
  // from (1, 1) to (2, 2), and the last chain is joined but mixes two kinds of curve.
  const struct {
    const char* name;
    std::vector<VekPCurve*> chain;
    unsigned type;  // 0: none
  } cases[] = {{"in line", {line(0, 0, 1, 1), line(1, 1, 5, 5.0005)}, VekPLine::kType},
               {"bent", {line(0, 0, 1, 1), line(1, 1, 5, 5.1)}, 0},
               {"back and forth", {line(0, 0, 5, 5), line(5, 5, 3, 3)}, 0},
               {"open", {line(0, 0, 1, 1), line(2, 2, 5, 5)}, 0},
               {"arcs", {arc(0, 1), arc(1, 4)}, VekPCircle::kType},
               {"whole circle", {arc(0, 1), arc(1, 4), arc(4, Vek2PI)}, VekPCircle::kType},
               {"arc and line", {arc(0, 1), line(1 + 5 * std::cos(1), 2 + 5 * std::sin(1), 9, 9)}, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::vector<VekPCurve*> chain = c.chain;
    // Entry i of both lists belongs to curve i of the chain, which is used whole.
    std::vector<VekCrvParam> starts, ends;
    for (const VekPCurve* curve : chain) starts.push_back(curve->GetStartLimit()), ends.push_back(curve->GetEndLimit());
    VekSimplifEdgeCrvOnSupport op(m.factory, static_cast<int>(chain.size()), chain.data(), starts.data(), ends.data(),
                                  plane);
    // Run returns 1, with no curve made, when the chain cannot be replaced. That is an expected
    // answer here.
    ASSERT_EQ(op.Run(), c.type ? 0 : 1);
    EXPECT_EQ(op.GetPCurve() != nullptr, c.type != 0);
    // Without a result there is no curve to look at below.
    if (!c.type) continue;
    EXPECT_TRUE(op.GetPCurve()->IsATypeOf(c.type));
    const VekCurve* const edge = op.GetEdgeCurve();
    // Comparing start with start and end with end also checks that the new curve keeps the
    // direction of the chain.
    EXPECT_LT(edge->EvalPoint(edge->GetStartLimit()).DistanceTo(chain.front()->EvalPoint(starts.front())), 1e-3);
    EXPECT_LT(edge->EvalPoint(edge->GetEndLimit()).DistanceTo(chain.back()->EvalPoint(ends.back())), 1e-3);
  }
}
