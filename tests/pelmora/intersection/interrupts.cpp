// Long searches ask whether they shall go on, also through the operators that they use.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <functional>
#include <memory>
#include <vector>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekMathAxis.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekOzmInputError.h"
#include "VekPlane.h"
#include "VekSplineCurve.h"
#include "pelmora/comparison/VekTryConfusionCrvCrv.h"
#include "pelmora/distance/VekAnalysisPtSurGen.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

// Runs operators with a callback that can stop them, and checks both that it is obeyed and that it
// is asked often enough. The first test returns 1 from the callback, expects Run to throw, and
// then lets the same operator finish without a callback. The second returns 0, so that the search
// goes on, and measures the processor time between one question and the next.
TEST(Interrupts, EndLongSearches) {
  TestModel m;
  VekMathSetOfPointsND points(3);
  for (int i = 0; i < 100; ++i) {
    const double p[] = {i * 4., 30. * (i % 2), i % 3 * 1.};
    points.AddPoint(p);
  }
  VekCurve *const wave = m.factory->CreateSpline(points), *const twin = m.factory->CreateSpline(points);
  VekCurve* const circle = m.factory->CreateCircle(150, VekMathPlane());
  const VekSurface* const plane = m.factory->CreatePlane(VekMathPlane());
  const std::unique_ptr<VekOzmOperator> ops[] = {
      std::unique_ptr<VekOzmOperator>(VekCreateIntersection(m.factory, m.newest, wave, circle, VekSkillUnrun)),
      std::unique_ptr<VekOzmOperator>(
          VekCreateTryConfusionCrvCrv(m.factory, m.newest, wave, wave->GetLimits(), twin, twin->GetLimits(), 1e-3)),
      std::unique_ptr<VekOzmOperator>(VekCreateIntersection(m.factory, m.newest, wave, plane, VekSkillUnrun)),
      std::make_unique<VekAnalysisPtSurGen>(m.factory, m.newest, VekMathPoint(1, 2, 3), plane)};
  for (const auto& op : ops) {
    op->EnableInterrupt([](int, int) -> unsigned char { return 1; });
    try {
      op->Run();
      // Reached only if Run comes back without throwing.
      ADD_FAILURE() << op->GetOperatorId()->ConvertToChar() << " was not interrupted";
    } catch (const VekOzmInputError::ThrowSmartPtr& error) {
      EXPECT_EQ(error->GetId(), 0x20022u);
    }
    // The operator must be fit to run again after it was stopped; an exception from this second
    // run would fail the test.
    op->EnableInterrupt(nullptr);
    op->Run();
  }
}

// A sheet with a saddle on each corner of a chessboard: all its lines cross there.
TEST(Interrupts, AreAskedForInEachPhaseOfASection) {
  const TestModel m;
  constexpr int kCount = 40;
  VekMathGridOfPoints poles(kCount + 1, kCount + 1);
  std::vector<double> ends;
  for (int i = 0; i <= kCount; ++i) {
    // Degree 2 with the 40 ends 0 to 39 has 39 arcs and needs 39 + 2 = 41 poles, which is kCount +
    // 1.
    if (i < kCount) ends.push_back(i);
    // Poles have height 0 where i + j is odd, else 1 in even rows and -1 in odd ones.
    for (int j = 0; j <= kCount; ++j) poles(i, j) = VekMathPoint(i, j, (i + j) % 2 ? 0 : i % 2 ? -1 : 1);
  }
  const VekKnotVector knots = MakeKnots(2, ends);
  const VekSurface* const sheet = m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  const std::unique_ptr<VekOzmOperator> op(
      VekCreateIntersection(m.factory, m.newest, sheet, m.factory->CreatePlane(VekMathPlane()), VekSkillUnrun));
  // The callback captures nothing, so it can reach these only because they are static.
  static std::clock_t last, longest;
  op->EnableInterrupt([](int, int) -> unsigned char {
    const std::clock_t now = std::clock();
    longest = std::max(longest, now - last), last = now;
    return 0;
  });
  // Last starts together with the run, so the wait for the first question counts as well.
  const std::clock_t start = last = std::clock();
  op->Run();
  // No wait between two questions may take a third of the whole run.
  EXPECT_LT(3 * longest, std::clock() - start);
}
