// What imported parts of one pipe, cone, ball or ring share is what the exact ones share.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <string>
#include <utility>

#include "RoundedCopy.h"
#include "TestModel.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekSphere.h"
#include "VekTorus.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

// Intersects two parts of the same pipe, cone, ball or ring twice, once as exact surfaces and once
// with one or both replaced by rounded copies, and expects the same shared areas. Intersect runs
// the operator and gathers what it finds in a Shared, and ExpectSame compares two of these. The
// unit vectors here stand at right angles, as x * y = (2 + 2 - 4) / 9 = 0, and both tests tilt or
// turn them about the common centre to place the second part.
const VekMathVector x = VekMathVector(1, 2, 2) * (1. / 3), y = VekMathVector(2, 1, -2) * (1. / 3), z = x ^ y;
const VekMathPoint centre(std::sqrt(2.), -std::sqrt(30.), std::sqrt(7.));

// Edges and length are totals over all areas, while gap is the largest one of any border.
struct Shared {
  int areas = 0, edges = 0, curves = 0, points = 0;
  double length = 0, gap = 0;
};

Shared Intersect(const TestModel& m, VekSurface* first, VekSurface* second) {
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, first, second, VekSkillRunNow));
  Shared shared{.curves = op->GetNumberOfCurves(), .points = op->GetNumberOfPoints()};
  // NextSurface has to step before the first area can be read, so areas counts the steps that
  // succeed.
  for (; op->NextSurface(); ++shared.areas) {
    short *sides, counts[2];
    const VekListPtrVekEdgeCurve borders = op->GetSurfaceBoundaries(&sides, &counts[0], &counts[1]);
    shared.edges += borders.Size();
    // This list counts from 1.
    for (int i = 1; i <= borders.Size(); ++i) {
      shared.length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(borders[i]))->GetLength();
      shared.gap = std::max(shared.gap, borders[i]->ComputeMaxGap());
    }
  }
  return shared;
}

void ExpectSame(const Shared& imported, const Shared& exact) {
  // Without this, two empty results would pass as equal.
  EXPECT_GT(exact.areas, 0);
  EXPECT_EQ(imported.areas, exact.areas);
  EXPECT_EQ(imported.edges, exact.edges);
  // Neither count can be negative, so a sum of 0 means that no loose curve or point is left beside
  // the areas.
  EXPECT_EQ(imported.curves + imported.points, 0);
  EXPECT_NEAR(imported.length, exact.length, 0.01);
  EXPECT_LE(imported.gap, 1e-3);
}

}  // namespace

TEST(ImportedSheets, ShareWholeCapsWithTheirBalls) {
  for (const double lean : {0.3, 0.6, 0.9}) {
    SCOPED_TRACE(lean);
    TestModel m;
    // The cap begins at latitude 0.5 about this axis. The pole of the ball lies at latitude pi/2 -
    // lean there, 1.27, 0.97 or 0.67, so it is inside the cap each time.
    const VekMathVector along = z * std::cos(lean) + x * std::sin(lean);
    VekSurface *const ball = m.factory->CreateSphere(VekMathAxis(centre, x, y, z), 25),
                      *const cap =
                          m.factory->CreateSphere(VekMathAxis(centre, y, along ^ y, along), 25, 0, Vek2PI, 0.5);
    ExpectSame(Intersect(m, ball, MakeRoundedCopy(cap, 1e-4)), Intersect(m, ball, cap));
  }
}

// With three decimals, both lie up to a resolution apart, and so do their seams, borders and poles.
TEST(ImportedSheets, ShareWhatExactOnesDo) {
  const TestModel m;
  VekGeoFactory* const f = m.factory;
  // Two parts of a shape around an axis, with an angle up to which they turn.
  using Make = std::function<VekSurface*(const VekMathAxis& axis, double turn, bool isSecond)>;
  // The two parts differ in their ranges but overlap: pipes share the heights 0 to 10, rings the
  // angles 0 to pi/2, and the second cap is a ball that holds the first.
  const std::pair<const char*, Make> shapes[] = {
      {"pipes", [&](const VekMathAxis& axis, double turn,
                    bool b) { return f->CreateCylinder(axis, 10, b ? 0 : -10, b ? 20 : 10, 0, turn); }},
      {"cones", [&](const VekMathAxis& axis, double turn,
                    bool b) { return f->CreateCone(axis, 10, 0.5, 0, turn, b ? 0 : -5, b ? 20 : 10); }},
      {"caps", [&](const VekMathAxis& axis, double turn,
                   bool b) { return f->CreateSphere(axis, 10, 0, turn, b ? -VekPIBY2 : 0.5, VekPIBY2); }},
      {"rings", [&](const VekMathAxis& axis, double turn, bool b) {
         return f->CreateTorus(axis, 20, 0, turn, 5, b ? 0 : -VekPIBY2, b ? VekPI : VekPIBY2);
       }}};
  for (const auto& [name, make] : shapes)
    for (const auto& [turn, seam] : {std::pair(Vek2PI, 0.), {Vek2PI, 1.}, {Vek2PI, VekPI}, {VekPI, 1.}}) {
      SCOPED_TRACE(std::string(name) + ", turn " + std::to_string(turn) + ", seam " + std::to_string(seam));
      // The second part starts its turn here. With turn pi and seam 1 the parts cover 0 to 3.14
      // and 1 to 4.14, and share 1 to 3.14.
      const VekMathVector first = x * std::cos(seam) + y * std::sin(seam);
      VekSurface *const a = make(VekMathAxis(centre, x, y, z), turn, false), *const b = make(VekMathAxis(centre, first,
                                                                                                         z ^ first, z),
                                                                                             turn, true);
      ExpectSame(Intersect(m, MakeRoundedCopy(a, 1e-3), MakeRoundedCopy(b, 1e-3)), Intersect(m, a, b));
    }
}
