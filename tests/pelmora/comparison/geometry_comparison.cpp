// Whether two objects of a factory have the same definition.
#include <gtest/gtest.h>

#include <memory>

#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCompareContext.h"
#include "VekLine.h"
#include "VekMathGridOfPoints.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "pelmora/comparison/VekCompareGeometryOpe.h"
#include "pelmora/factories/ComparisonFactories.h"

// Compares two objects of a factory by setting them on an operator, calling Run and then reading
// the outcome. The operator takes the address of a context that holds the software configuration
// and a tolerance of 1e-3, so the context is declared first and is destroyed after it. The tests
// show that this tolerance is a length in space even where parameters run only from 0 to 1, and
// that shortened limits can be made to count or not. The last test hands pairs of runs to the
// replay check.
TEST(ComparisonOfGeometry, TellsWhatIsTheSame) {
  TestModel m;
  VekCompareContext context(m.newest, 1e-3);
  const std::unique_ptr<VekCompareGeometryOpe> op(CreateVekCompareGeometry(m.factory, &context));
  const auto line = [&](double x) { return m.factory->CreateLine(VekMathPoint(), VekMathPoint(x, 0, 0)); };
  const VekGeometry* const a = line(10);
  // Set before the first run, so that the pair found to be the same can be fetched after the loop.
  op->SetStoreSameComparedGeometries(true);
  const struct {
    const VekGeometry* other;
    VekCompareGeometryOutcome outcome;
  } cases[] = {
      {line(10), VekCompareGeometryOutcome::Same},
      {m.factory->CreateLine(VekMathPoint(0, 1, 0), VekMathPoint(10, 1, 0)), VekCompareGeometryOutcome::Different},
      {m.factory->CreateCartesianPoint(0, 0, 0), VekCompareGeometryOutcome::Different}};
  // One operator serves the three pairs, so each run must answer for the geometries set last and
  // not for those before.
  for (const auto& c : cases) {
    op->SetGeometries(a, c.other);
    // Run returns 1 for different geometries too; only the outcome tells the answer.
    EXPECT_EQ(op->Run(), 1);
    EXPECT_EQ(op->GetOutcome(), c.outcome);
  }
  // Only the first case is Same, and its pair must outlast the two runs after it that end as
  // Different.
  ASSERT_EQ(op->GetNumSameComparedGeometries(), 1);
  const VekGeometry *first = nullptr, *second = nullptr;
  // The index of a stored pair begins at 1, and the pair keeps the order given to SetGeometries.
  op->GetSameComparedGeometries(1, first, second);
  EXPECT_TRUE(first == a && second == cases[0].other);
  EXPECT_EQ(op->GetSoftwareConfiguration(), m.newest);
}

// Their parameters lie nearer to each other than a length that counts.
TEST(ComparisonOfGeometry, CurvesOfASurfaceWithKnotsToOneAreMeasuredInSpace) {
  TestModel m;
  VekMathGridOfPoints corners(2, 2);
  // A flat square with sides of 100 over parameters from 0 to 1, so a step of 0.01 in a parameter
  // is a length of 1.
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 2; ++j) corners(i, j) = VekMathPoint(100 * i, 100 * j, 0);
  VekSurface* const sheet =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 1}), MakeKnots(1, {0, 1}), 0, corners, nullptr);
  const auto line = [&](double v) {
    return m.factory->CreatePLine(sheet->CreateParam(0, v), sheet->CreateParam(1, v), sheet);
  };
  VekCompareContext context(m.newest, 1e-3);
  const std::unique_ptr<VekCompareGeometryOpe> op(CreateVekCompareGeometry(m.factory, &context));
  // The gap is given as a length and divided by 100 to become a parameter. For 0.05 the parameters
  // differ by 0.0005, which is below 1e-3 as a bare number, yet the lines lie 0.05 apart and must
  // be Different. For 0.0005 the lines are nearer than 1e-3 and count as Same.
  for (const double apart : {0.0005, 0.05}) {
    op->SetGeometries(line(0.5), line(0.5 + apart / 100));
    op->Run();
    EXPECT_EQ(op->GetOutcome(), apart < 1e-3 ? VekCompareGeometryOutcome::Same : VekCompareGeometryOutcome::Different);
  }
}

// 5 hundredths of a length, of a curve and a surface with knots from 0 to 1.
TEST(ComparisonOfGeometry, LimitsAreMeasuredInSpace) {
  TestModel m;
  VekMathGridOfPoints corners(2, 2);
  VekMathSetOfPoints ends(2);
  for (int i = 0; i < 2; ++i) {
    ends[i] = VekMathPoint(100 * i, 0, 0);
    for (int j = 0; j < 2; ++j) corners(i, j) = VekMathPoint(100 * i, 100 * j, 0);
  }
  const VekKnotVector knots = MakeKnots(1, {0, 1});
  VekCompareContext context(m.newest, 1e-3);
  const std::unique_ptr<VekCompareGeometryOpe> op(CreateVekCompareGeometry(m.factory, &context));
  op->SetCheckCurrentLimits(true);
  // On sides of 100 these cuts are lengths of 0, 0.0005 and 0.05, so only the last exceeds the
  // tolerance of 1e-3. The bound of 1e-5 in the expectation is that tolerance divided by 100.
  for (const double shorter : {0., 5e-6, 5e-4}) {
    VekCurve* lines[2];
    VekSurface* sheets[2];
    // Both pairs are built from equal definitions and k shortens only the second of each, so the
    // limits are the one thing that can differ.
    for (const int k : {0, 1}) {
      lines[k] = m.factory->CreateNurbsCurve(knots, 0, ends, nullptr);
      sheets[k] = m.factory->CreateNurbsSurface(knots, knots, 0, corners, nullptr);
      lines[k]->SetLimits(VekCrvLimits(0, 1 - k * shorter, lines[k]->GetParamReference()));
      sheets[k]->SetLimits(VekSurLimits(0, 0, 1, 1 - k * shorter, sheets[k]->GetParamReference()));
    }
    const std::pair<const VekGeometry*, const VekGeometry*> pairs[] = {{lines[0], lines[1]}, {sheets[0], sheets[1]}};
    for (const auto& [first, second] : pairs) {
      op->SetGeometries(first, second);
      op->Run();
      EXPECT_EQ(op->GetOutcome(),
                shorter < 1e-5 ? VekCompareGeometryOutcome::Same : VekCompareGeometryOutcome::Different)
          << shorter;
    }
  }
}

TEST(ComparisonOfGeometry, IsRecorded) {
  // The flag decides whether the second line equals the first or ends 1 beside it, so the two
  // recordings have different answers.
  CheckReplay("VekCompareGeometryOpe", [](bool first) {
    TestModel m;
    VekCompareContext context(m.newest, 1e-3);
    const std::unique_ptr<VekCompareGeometryOpe> op(CreateVekCompareGeometry(m.factory, &context));
    op->SetGeometries(m.factory->CreateLine(VekMathPoint(), VekMathPoint(10, 0, 0)),
                      m.factory->CreateLine(VekMathPoint(), VekMathPoint(10, first ? 0 : 1, 0)));
    op->Run();
  });
  // Two stretches of one line: only the option tells them apart.
  CheckReplay("VekCompareGeometryOpe", [](bool first) {
    TestModel m;
    VekCompareContext context(m.newest, 1e-3);
    const std::unique_ptr<VekCompareGeometryOpe> op(CreateVekCompareGeometry(m.factory, &context));
    VekLine* const lines[2] = {m.factory->CreateLine(VekMathPoint(), VekMathPoint(10, 0, 0)),
                               m.factory->CreateLine(VekMathPoint(), VekMathPoint(10, 0, 0))};
    lines[1]->SetLimits(VekCrvLimits(2, 5, lines[1]->GetParamReference()));
    op->SetGeometries(lines[0], lines[1]);
    op->SetCheckCurrentLimits(first);
    // The limits are cut to 2 and 5 on one line only. With the maximum limits left out, the
    // outcome rests on the current limits alone: Different if they are checked, Same if not.
    op->SetCheckMaximumLimits(false);
    op->Run();
    EXPECT_EQ(op->GetOutcome(), first ? VekCompareGeometryOutcome::Different : VekCompareGeometryOutcome::Same);
  });
}
