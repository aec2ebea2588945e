// Intersection curves cut down to the stretches that are needed.
#include <gtest/gtest.h>

#include <memory>

#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCrvLimits.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntCurveReducer.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

// Cuts an intersection curve down to the arcs that given intervals reach, and checks which of them
// remain. Model crosses a flat sheet with a wall that waves as 50 + 20 sin(9u), and keeps the
// curve with the parameters between its arcs: arc i runs from nodes[i] to nodes[i + 1]. The
// reducer keeps whole arcs, so the tests place intervals by Middle but compare the results with
// nodes. The test of lengths builds a straight edge of its own instead.
struct Model : TestModel {
  // A wavy curve of many arcs, and the parameters of their ends.
  VekIntCurve* curve = nullptr;
  std::vector<double> nodes;
  Model() {
    VekSurface* const sheet = MakeSplineSurface(
        factory, [](double u, double v) { return VekMathPoint(100 * u, 100 * v, 0); }, 100, 100, 4, 4);
    VekSurface* const wall = MakeSplineSurface(
        factory, [](double u, double v) { return VekMathPoint(100 * u, 50 + 20 * std::sin(9 * u), 40 * v - 20); }, 1,
        1);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(factory, newest, sheet, wall, VekSkillRunNow));
    // The operator has to step to its first curve before that can be fetched. The curve is used
    // long after the operator is gone.
    op->NextCurve();
    curve = static_cast<VekIntCurve*>(op->GetEdgeCurve());
    VekMathSetOfPointsND rows(5);
    curve->GetMarchedParams(rows);
    // Of the five numbers in a row only the first is needed, the parameter on the curve.
    for (int i = 0; i < rows.GetNumberOfPoints(); ++i) nodes.push_back(rows[i][0]);
  }
  // The arc must be less than nodes.size() - 1, since its end is read too.
  double Middle(size_t arc) const { return 0.5 * (nodes[arc] + nodes[arc + 1]); }
};

}  // namespace

TEST(IntCurveReducer, KeepsTheArcsThatIntervalsReach) {
  const Model m;
  const size_t last = m.nodes.size() - 2;
  ASSERT_GT(last, 8u);
  // A quarter of arc 2 to either side of its middle stays within that arc, so both intervals ask
  // for the same one.
  const double quarter = 0.25 * (m.nodes[3] - m.nodes[2]);
  // Rows name the first and last arc of each expected curve, in rising order even if the intervals
  // are not. Arcs 1 to 2 and 3 to 4 meet at node 3 and become one curve, although their intervals
  // leave a space between them. Empty rows mean that no curve is made: for the whole curve this is
  // a sound answer, for the last two cases it is an error, and isSound tells them apart.
  const struct {
    const char* name;
    std::vector<VekMathInterval> intervals;
    std::vector<std::pair<size_t, size_t>> rows;  // of arcs
    bool isSound;
  } cases[] = {
      {"two intervals in one arc",
       {{m.Middle(2) - quarter, m.Middle(2)}, {m.Middle(2), m.Middle(2) + quarter}},
       {{2, 2}},
       true},
      {"neighbours join", {{m.Middle(1), m.Middle(2)}, {m.Middle(3), m.Middle(4)}}, {{1, 4}}, true},
      {"apart", {{m.Middle(5), m.Middle(6)}, {m.nodes[0], m.Middle(1)}}, {{0, 1}, {5, 6}}, true},
      {"everything", {{m.nodes.front(), m.nodes.back()}}, {}, true},
      {"beyond the curve", {{m.nodes.front() - 1, m.Middle(1)}}, {}, false},
      {"shorter than the resolution", {{m.Middle(1), m.Middle(1) + 1e-5}}, {}, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const std::unique_ptr<VekIntCurveReducer> op(VekCreateIntCurveReducer(
        m.factory, m.newest, m.curve, static_cast<int>(c.intervals.size()), c.intervals.data(), VekSkillRunNow));
    VekListPtr<VekIntCurve> curves;
    op->GetIntCurves(curves);
    ASSERT_EQ(curves.Size(), static_cast<int>(c.rows.size()));
    for (size_t i = 0; i < c.rows.size(); ++i) {
      // The list counts from 1, but GetIntCurve below counts the intervals from 0.
      VekIntCurve* const part = curves[static_cast<int>(i) + 1];
      const VekCrvLimits limits = part->GetLimits();
      EXPECT_NEAR(limits.GetLowParam(), m.nodes[c.rows[i].first], 1e-9);
      EXPECT_NEAR(limits.GetHighParam(), m.nodes[c.rows[i].second + 1], 1e-9);
      EXPECT_LE(part->ComputeMaxGap(), 1e-3);
      // A part keeps the parameters of the whole curve, so the same number must give the same
      // point on both.
      const double middle = 0.5 * (limits.GetLowParam() + limits.GetHighParam());
      EXPECT_LT(part->EvalPoint(part->CreateParam(middle)).DistanceTo(m.curve->EvalPoint(m.curve->CreateParam(middle))),
                1e-9);
    }
    // Each interval has its curve, also where several intervals were joined into one.
    for (size_t i = 0; i < c.intervals.size(); ++i)
      EXPECT_EQ(op->GetIntCurve(static_cast<int>(i)) != nullptr, !c.rows.empty());
    VekOzmOutput out(VekOzmOutput::Standard);
    EXPECT_EQ(op->CheckOutput(out) == VekOzmOperator::VekCheckOK, c.isSound);
    // Only answers without curves go on to be written to a record and validated from a copy of its
    // bytes.
    if (!c.rows.empty()) continue;
    VekOzmStream record;
    op->WriteOutput(record);
    std::vector<unsigned char> bytes(record.GetLength());
    record.GetMemoryCopy(bytes.data(), bytes.size());
    VekOzmStream stream(bytes.data(), bytes.size());
    EXPECT_EQ(op->ValidateOutput(stream, out, 1), c.isSound);
  }
}

TEST(IntCurveReducer, DropsWhatATrimmedCurveNoLongerUses) {
  const Model m;
  // From the middle of arc 3 to that of arc 5, so the nodes 3 and 6 bound what must be left.
  const VekMathInterval used(m.Middle(3), m.Middle(5));
  // The curve has to be trimmed first, because the operator runs as soon as it is created.
  m.curve->SetLimits(VekCrvLimits(used.GetMin(), used.GetMax(), m.curve->GetParamReference()));
  const std::unique_ptr<VekIntCurveReducer> op(
      VekCreateIntCurveReducer(m.factory, m.newest, m.curve, 1, &used, VekSkillRunNow));
  VekIntCurve* const part = op->GetIntCurve(0);
  ASSERT_TRUE(part);
  // The largest limits show how far the stored arcs reach, whatever the curve is trimmed to.
  const VekCrvLimits limits = part->GetMaxLimits();
  EXPECT_NEAR(limits.GetLowParam(), m.nodes[3], 1e-9);
  EXPECT_NEAR(limits.GetHighParam(), m.nodes[6], 1e-9);
}

// An edge of 100, and parts of it that are longer or shorter than the resolution.
TEST(IntCurveReducer, MeasuresPartsNotTheirParameters) {
  TestModel m;
  for (const double width : {100., 1., 1e5}) {
    VekPCurve* images[2];
    for (const int i : {0, 1}) {
      // Both planes contain the y axis, which is their second direction, so the same points (0,
      // 20k) describe one edge in each of them.
      VekPlane* const face =
          m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1 - i, 0, i), VekMathVector(0, 1, 0)));
      VekMathSetOfPointsND params(1), points(2), tangents(2), bends(2);
      for (int k = 0; k < 6; ++k) {
        // The parameter runs from 0 to width over a length of 100, which makes the speed 100 /
        // width. It is constant, so the second derivatives are 0.
        const double param = 0.2 * k * width, point[2] = {0, 20. * k}, tangent[2] = {0, 100 / width}, bend[2] = {0, 0};
        params.AddPoint(&param), points.AddPoint(point), tangents.AddPoint(tangent), bends.AddPoint(bend);
      }
      images[i] = m.factory->CreatePSpline(params, points, tangents, bends, 0, 1, face);
    }
    const auto* const edge = static_cast<VekIntCurve*>(
        VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateIntCurve(images[0], images[1]));
    for (const double length : {0.05, 5e-4}) {
      // This part is as long as length in space. At width 1, 0.05 takes only 5e-4 of the parameter
      // and must still be kept; at width 1e5, 5e-4 takes 0.5 and must still be refused.
      const VekMathInterval part(0.5 * width, (0.5 + 0.01 * length) * width);
      const std::unique_ptr<VekIntCurveReducer> op(
          VekCreateIntCurveReducer(m.factory, m.newest, edge, 1, &part, VekSkillRunNow));
      EXPECT_EQ(op->GetIntCurve(0) != nullptr, length > 1e-3) << width << " " << length;
    }
  }
}

TEST(IntCurveReducer, IsRecorded) {
  CheckReplay("VekIntCurveReducer", [](bool first) {
    const Model m;
    // The two variants keep different arcs, 2 to 3 or 2 to 5.
    const VekMathInterval interval(m.Middle(2), m.Middle(first ? 3 : 5));
    const std::unique_ptr<VekIntCurveReducer> op(
        VekCreateIntCurveReducer(m.factory, m.newest, m.curve, 1, &interval, VekSkillRunNow));
  });
}
