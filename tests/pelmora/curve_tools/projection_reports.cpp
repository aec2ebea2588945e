// Points carried between an edge curve and its projection.
#include <gtest/gtest.h>

#include <memory>

#include "TestModel.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathDirection.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "pelmora/curve_tools/VekProjectionReportEdgeCrvSur.h"
#include "pelmora/framework/VekGeoOpeInputError.h"

namespace {

// Two parallel lines 5 apart. A place of the upper one has a parameter larger by 10 than the place below it.
struct Model : TestModel {
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory);
  VekCurve* const below = factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  VekCurve* const above = factory->CreateLine(VekMathPoint(-10, 0, 5), VekMathPoint(100, 0, 5));
  VekEdgeCurve* const first = maker->CreateMergedCurve(below);
  VekEdgeCurve* const second = maker->CreateMergedCurve(above);
  // Map() reads maker, below and above, so this member has to stay declared after them: members
  // are initialised in the order of their declaration.
  const std::unique_ptr<VekMapX> map = Map();

  std::unique_ptr<VekMapX> Map() {
    VekMathSetOfPointsND pairs(2);
    // The upper line starts at x = -10, so its parameter 10 is right above x = 0. Hence 0 goes
    // with 10 and 100 with 110, at the distance of 5 given below as the gap.
    for (const double x : {0., 100.}) {
      const double pair[] = {x, x + 10};
      pairs.AddPoint(pair);
    }
    const VekCrvLimits onBelow(below->CreateParam(0), below->CreateParam(100));
    const VekCrvLimits onAbove(above->CreateParam(10), above->CreateParam(110));
    const VekEdgeCurve* const both = maker->CreateMergedCurve(below, onBelow, above, onAbove, pairs, 5);
    return std::unique_ptr<VekMapX>(both->CreateMapX(below, above));
  }
  // The parameter counts on the edge's reference curve: 50 on first and 60 on second are both at x
  // = 50.
  VekPointOnEdgeCurve* Point(VekEdgeCurve* edge, double at) {
    VekCurve* const curve = edge->GetRefCurve();
    return factory->CreatePointOnEdgeCurve(curve, curve->CreateParam(at), edge);
  }
};

}  // namespace

TEST(ProjectionReports, CarryPointsAndKeepKnownEnds) {
  Model m;
  VekPointOnEdgeCurve* const ends[] = {m.Point(m.first, 0), m.Point(m.first, 100), m.Point(m.second, 10),
                                       m.Point(m.second, 110)};
  VekProjectionReportEdgeCrvSur made(m.factory, m.newest, m.map.get(), m.first, ends[0], ends[1], m.second, ends[2],
                                     ends[3], nullptr);
  // A known end is returned itself when the carried point falls close to it: 0.0005 goes to
  // 10.0005 and yields the end at 10, while 0.002 goes to 10.002 and yields a point of its own.
  const struct {
    bool up;
    double from, to;
    const VekPointOnEdgeCurve* known;
  } cases[] = {
      {true, 50, 60, nullptr},        {false, 60, 50, nullptr},     {true, 0.0005, 10, ends[2]},
      {true, 99.9995, 110, ends[3]},  {false, 10.0005, 0, ends[0]}, {false, 110, 100, ends[1]},
      {true, 0.002, 10.002, nullptr},
  };
  // Both reports are copies, so a copy has to keep the map and the known ends. The list's elements
  // are const; taking them by value gives a report that is not.
  for (VekProjectionReportEdgeCrvSur report : {made, VekProjectionReportEdgeCrvSur(made)})
    for (const auto& c : cases) {
      SCOPED_TRACE(c.from);
      VekEdgeCurve *const from = c.up ? m.first : m.second, *const to = c.up ? m.second : m.first;
      VekPointOnEdgeCurve* found = nullptr;
      report.GetEquivalentPoint(m.Point(from, c.from), from, to, found, nullptr);
      ASSERT_TRUE(found);
      VekCrvParam at;
      found->GetParam(at);
      EXPECT_NEAR(at.GetParam(), c.to, 1e-9);
      EXPECT_EQ(found->GetEdgeCurve(), to);
      EXPECT_TRUE(!c.known || found == c.known);
    }

  // Start and end in one place: the end answers.
  VekPointOnEdgeCurve* const end = m.Point(m.second, 10.0004);
  // The point carried from 0 falls exactly on ends[2] and 0.0004 away from the other end, and
  // still the latter is returned.
  VekProjectionReportEdgeCrvSur closed(m.factory, m.newest, m.map.get(), m.first, nullptr, nullptr, m.second, ends[2],
                                       end, nullptr);
  VekPointOnEdgeCurve* met = nullptr;
  closed.GetEquivalentPoint(ends[0], m.first, m.second, met, nullptr);
  EXPECT_EQ(met, end);

  // The map leads from the lower line to the upper one, but this report names the upper edge
  // first. The second round shows that one failed call does not let the next one through.
  VekProjectionReportEdgeCrvSur crossed(m.factory, m.map.get(), m.second, nullptr, nullptr, m.first, nullptr, nullptr,
                                        nullptr);
  VekPointOnEdgeCurve* none = nullptr;
  for (int i = 0; i < 2; ++i)
    EXPECT_THROW(crossed.GetEquivalentPoint(ends[0], m.first, m.second, none, nullptr),
                 VekGeoOpeInputError::ThrowSmartPtr);
}

TEST(ProjectionReports, CheckThatPointsBelongTogether) {
  Model m;
  VekProjectionReportEdgeCrvSur report(m.factory, m.newest, m.map.get(), m.first, nullptr, nullptr, m.second, nullptr,
                                       nullptr, nullptr);
  VekMathDirection up(0, 0, 1), aside(0, 1, 0);
  // The partner of 50 is 60, so 63 is 3 off along the line. The last case has the right parameter
  // but a direction square to the step between the lines, which is refused with 1e6 as the
  // distance.
  const struct {
    double other;
    VekMathDirection* direction;
    bool same;
    double distance;
  } cases[] = {{60, nullptr, true, 0}, {60, &up, true, 0}, {63, nullptr, false, 3}, {60, &aside, false, 1e6}};
  for (const auto& c : cases) {
    VekPointOnEdgeCurve* other = m.Point(m.second, c.other);
    // No case expects -1, so a call that leaves the distance unset fails.
    double distance = -1;
    EXPECT_EQ(
        report.CheckEquivalentPoint(m.Point(m.first, 50), m.first, m.second, other, distance, c.direction, nullptr),
        c.same);
    EXPECT_NEAR(distance, c.distance, 1e-6);
  }
}
