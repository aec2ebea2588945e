// Two planes have a closed form in common: a point, a segment or a region.

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <vector>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekEdgeCurve.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathPlane.h"
#include "VekPlane.h"
#include "VekSetOfSurParams.h"
#include "VekSphere.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

using Op = std::unique_ptr<VekIntersectionSurSur>;
const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);

// Adds shorthand for the two steps that the tests repeat, drawing a limited plane and intersecting
// it with a surface. The constructors are inherited, so Model m(scale) passes its argument on to
// TestModel.
struct Model : TestModel {
  using TestModel::TestModel;
  // Lengths are given for a model of scale 1.
  VekPlane* Plane(const VekMathPoint& o, const VekMathVector& u, const VekMathVector& v, double width,
                  double height) const {
    // Only the origin is multiplied by s; u and v are directions and must stay as they are.
    VekPlane* plane = factory->CreatePlane(VekMathPlane(VekMathPoint(o[0] * s, o[1] * s, o[2] * s), u, v));
    // The limits begin at 0, so o is a corner of the rectangle and not its middle. With origin (4,
    // 5, -3), directions x and z, width 20 and height 9, the wall covers x from 4 to 24 and z from
    // -3 to 6.
    plane->SetLimits(VekSurLimits(0, 0, width * s, height * s, plane->GetParamReference()));
    return plane;
  }
  // The returned pointer owns the operator. Pass VekSkillUnrun if something is to be set before
  // Run, such as borders to reach or starting points.
  Op Intersect(const VekPlane* a, const VekSurface* b, VekSkillValue skill = VekSkillRunNow) const {
    return Op(VekCreateIntersectionPlnSur(factory, newest, a, b, skill));
  }
};

// The ends of the current curve, after a look at all that it offers.
std::vector<VekMathPoint> GetEnds(const Model& m, VekIntersectionSurSur& op) {
  // Both getters speak of the curve on which NextCurve stopped, so the caller must have advanced
  // to one first.
  VekEdgeCurve* edge = op.GetEdgeCurve();
  const VekCurve* line = op.GetCurve();
  EXPECT_TRUE(edge && line && line->IsATypeOf(VekLine::kType));
  // EXPECT_TRUE does not leave the function. An empty result stops the callers instead, as they
  // assert that there are two ends.
  if (!edge || !line) return {};
  EXPECT_LE(edge->ComputeMaxGap(), m.factory->GetResolution());
  const VekCrvLimits limits = line->GetLimits();
  return {line->EvalPoint(limits.GetLow()), line->EvalPoint(limits.GetHigh())};
}

// Dividing by m.s before the comparison lets one table of expected places and one tolerance serve
// models of different scale.
void ExpectAt(const Model& m, const VekMathPoint& p, const VekMathPoint& expected, double tolerance = 1e-9) {
  for (int k = 0; k < 3; ++k) EXPECT_NEAR(p[k] / m.s, expected[k], tolerance) << k;
}

}  // namespace

TEST(PlanePlane, KnownAnswers) {
  // The cases lie on both sides of r: a wall that hovers 0.5 r above the ground still meets it, a
  // parallel plane 2 r above does not.
  const double r = 1e-3, half = std::sqrt(0.5);
  const VekMathVector slope(0, half, half), flat(0, std::cos(1e-3), std::sin(1e-3));
  for (const double scale : {1., 100.}) {
    const Model m(scale);
    const VekPlane* const ground = m.Plane({0, 0, 0}, x, y, 10, 10);
    // The length of expected tells the kind of answer: none, one point or one segment. The upright
    // wall shows the cutting: it covers x from 4 to 24, the ground ends at 10, so 4 to 10 remains.
    // The nearly flat plane gets a wider tolerance because at an angle of 1e-3 an error in height
    // moves the line about a thousand times as far.
    const struct {
      const char* name;
      const VekPlane* other;
      std::vector<VekMathPoint> expected;  // a point or the ends of a segment
      double tolerance = 1e-9;
    } cases[] = {
        {"upright, cut by both", m.Plane({4, 5, -3}, x, z, 20, 9), {{10, 5, 0}, {4, 5, 0}}},
        {"oblique across a corner", m.Plane({12, 4, -1}, {-half, half, 0}, z, 30, 2), {{10, 6, 0}, {6, 10, 0}}},
        {"nearly flat", m.Plane({2, 5 - 5 * flat[1], -5 * flat[2]}, x, flat, 4, 10), {{2, 5, 0}, {6, 5, 0}}, 1e-8},
        {"along a common border", m.Plane({0, 10, 0}, x, slope, 7, 5), {{0, 10, 0}, {7, 10, 0}}},
        {"side by side", m.Plane({10, 3, 0}, x, y, 5, 20), {{10, 3, 0}, {10, 10, 0}}},
        {"hovering over it", m.Plane({2, -5, 0.5 * r}, y, z, 30, 5), {{2, 0, 0}, {2, 10, 0}}, r},
        {"a corner on it", m.Plane({3, 3, 0}, slope, {0, -half, half}, 5, 5), {{3, 3, 0}}},
        {"corners meet", m.Plane({10, 10, 0}, x, y, 5, 5), {{10, 10, 0}}},
        {"parallel", m.Plane({0, 0, 2 * r}, x, y, 10, 10), {}},
        {"line beside the limits", m.Plane({11, 0, -5}, y, z, 10, 10), {}},
    };
    for (const auto& c : cases) {
      SCOPED_TRACE(c.name);
      const Op op = m.Intersect(ground, c.other);
      EXPECT_EQ(op->GetNumberOfPoints(), c.expected.size() == 1);
      EXPECT_EQ(op->GetNumberOfSurfaces(), 0);
      ASSERT_EQ(op->GetNumberOfCurves(), c.expected.size() == 2);
      if (op->NextPoint()) {
        VekMathPoint p;
        VekSurParam on[2];
        op->GetSurParam(on[0], on[1]);
        // A point is told as a parameter on either surface. Both are evaluated, as one could be
        // right and the other wrong.
        ExpectAt(m, ground->EvalPoint(on[0]), c.expected[0]), ExpectAt(m, c.other->EvalPoint(on[1]), c.expected[0]);
      }
      if (!op->NextCurve()) continue;
      std::vector<VekMathPoint> ends = GetEnds(m, *op);
      ASSERT_EQ(ends.size(), 2u);
      // The direction of the curve is left open: a negative scalar product means that it runs
      // against the expected segment, and the ends are swapped.
      if ((ends[1] - ends[0]) * (c.expected[1] - c.expected[0]) < 0) std::swap(ends[0], ends[1]);
      for (size_t i = 0; i < 2; ++i) ExpectAt(m, ends[i], c.expected[i], c.tolerance);
    }
  }
}

TEST(PlanePlane, CoincideInARegion) {
  const Model m;
  const VekPlane* const ground = m.Plane({0, 0, 0}, x, y, 10, 10);
  const double half = std::sqrt(0.5), side = 14 * half;
  // The second case covers x from 4 to 14 and y from 6 to 16, so 6 by 4 is shared and the
  // perimeter is 20. Its directions y, x give a normal of -z, hence the sense -1. In the octagon
  // 10 - 2 * 3 = 4 is left of a side of the ground.
  const struct {
    const char* name;
    const VekPlane* other;
    int corners;
    double perimeter;
    short sense;  // of the second plane's parameters against the first one's
  } cases[] = {
      {"the same", m.Plane({0, 0, 0}, x, y, 10, 10), 4, 40, 1},
      {"shifted and turned over", m.Plane({4, 6, 5e-4}, y, x, 10, 10), 4, 20, -1},
      // A square of half diagonal 7 around the middle cuts four corners off, 3 long on each side.
      {"octagon", m.Plane({5, -2, 0}, {half, half, 0}, {-half, half, 0}, side, side), 8, 4 * 4 + 4 * 3 * std::sqrt(2.),
       1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Op op = m.Intersect(ground, c.other);
    EXPECT_EQ(op->GetNumberOfCurves() + op->GetNumberOfPoints(), 0);
    ASSERT_EQ(op->GetNumberOfSurfaces(), 1);
    ASSERT_TRUE(op->NextSurface());
    short *sides[2] = {nullptr, nullptr}, n1, n2;
    const VekListPtrVekEdgeCurve edges = op->GetSurfaceBoundaries(sides, &n1, &n2);
    ASSERT_EQ(edges.Size(), c.corners);
    EXPECT_EQ(n1 * n2, c.sense);
    double perimeter = 0;
    for (int i = 1; i <= edges.Size(); ++i) {
      const VekCrvLimits limits = edges[i]->GetLimits();
      // The borders are straight, so the distance between the ends of an edge is its length.
      perimeter += edges[i]->EvalPoint(limits.GetLow()).DistanceTo(edges[i]->EvalPoint(limits.GetHigh()));
    }
    EXPECT_NEAR(perimeter, c.perimeter, 1e-9);
  }
}

TEST(PlanePlane, ReachesBordersAndIsCutAtStartingPoints) {
  const Model m;
  VekPlane* const ground = m.Plane({0, 0, 0}, x, y, 10, 10);
  VekPlane* const wall = m.Plane({4, 5, -3}, x, z, 20, 9);  // the normals' product is x
  // Runs the operator and compares the x of both ends, whichever comes first. A failed ASSERT
  // leaves just this lambda, and the test goes on.
  const auto expect = [&](VekIntersectionSurSur& op, double from, double to) {
    op.Run();
    ASSERT_EQ(op.GetNumberOfCurves(), 1);
    ASSERT_TRUE(op.NextCurve());
    EXPECT_EQ(op.GetCrossingOn(ground), VekIntersectionCrossingTrue);
    const std::vector<VekMathPoint> ends = GetEnds(m, op);
    ASSERT_EQ(ends.size(), 2u);
    EXPECT_NEAR(std::min(ends[0][0], ends[1][0]), from, 1e-9);
    EXPECT_NEAR(std::max(ends[0][0], ends[1][0]), to, 1e-9);
  };
  const Op op = m.Intersect(ground, wall, VekSkillUnrun);
  op->ReachBoundaryOf(ground);
  expect(*op, 0, 10);
  // The request for the ground still holds in this second run: the line now covers 0 to 10 of the
  // ground and 4 to 24 of the wall, together 0 to 24.
  op->ReachBoundaryOf(wall);
  expect(*op, 0, 24);
  for (const auto sign : {VekIntersectionSignPositive, VekIntersectionSignNegative}) {
    const Op cut = m.Intersect(ground, wall, VekSkillUnrun);
    VekSetOfSurParams on[2];
    // Ground (7, 5) and wall (3, 3) are the same place, x = 4 + 3 = 7 and z = -3 + 3 = 0. This
    // pair cuts the line; the two below must change nothing.
    on[0].Add(ground->CreateParam(7, 5)), on[1].Add(wall->CreateParam(3, 3));
    on[0].Add(ground->CreateParam(8, 7)), on[1].Add(wall->CreateParam(4, 3));   // beside the wall
    on[0].Add(ground->CreateParam(13, 5)), on[1].Add(wall->CreateParam(9, 3));  // beyond the ground
    const VekIntersectionSign signs[] = {sign, sign, sign};
    cut->SetStartingPoints(on[0], on[1], signs, nullptr, 0);
    sign == VekIntersectionSignPositive ? expect(*cut, 7, 10) : expect(*cut, 4, 7);
  }
}

TEST(PlanePlane, OtherSurfacesAndErrors) {
  const Model m;
  VekPlane* const ground = m.Plane({-20, -20, 0}, x, y, 40, 40);
  VekSurface* const sphere = m.factory->CreateSphere(VekMathAxis(), 10);
  EXPECT_EQ(m.Intersect(ground, sphere)->GetNumberOfCurves(), 1);
  EXPECT_THROW(m.Intersect(ground, ground), VekGeoOpeInputError::ThrowSmartPtr);
  EXPECT_THROW(m.Intersect(ground, nullptr), VekGeoOpeInputError::ThrowSmartPtr);
  // The planes do cross here, but NextCurve has not been called, so there is no current curve to
  // get.
  const Op op = m.Intersect(ground, m.Plane({0, 0, -1}, x, z, 2, 2));
  EXPECT_THROW(op->GetCurve(), VekGeoOpeInputError::ThrowSmartPtr);
  EXPECT_THROW(op->SetSurface(sphere), VekGeoOpeInputError::ThrowSmartPtr);
}

TEST(PlanePlane, IsReplayed) {
  for (const bool reachesBoth : {false, true})
    CheckReplay("VekIntersectionPlnPln", [reachesBoth](bool isFirst) {
      // The model is built anew in each call; the sign is what differs between the calls. Cut at x
      // = 7, either side leaves one curve, so the count holds for both.
      const Model m;
      VekPlane *const ground = m.Plane({0, 0, 0}, x, y, 10, 10), *const wall = m.Plane({4, 5, -3}, x, z, 20, 9);
      const Op op = m.Intersect(ground, wall, VekSkillUnrun);
      op->ReachBoundaryOf(ground);
      if (reachesBoth) op->ReachBoundaryOf(wall);
      VekSetOfSurParams on[2];
      on[0].Add(ground->CreateParam(7, 5)), on[1].Add(wall->CreateParam(3, 3));
      const auto sign = isFirst ? VekIntersectionSignPositive : VekIntersectionSignNegative;
      op->SetStartingPoints(on[0], on[1], &sign, nullptr, 0);
      op->Run();
      EXPECT_EQ(op->GetNumberOfCurves(), 1);
    });
}
