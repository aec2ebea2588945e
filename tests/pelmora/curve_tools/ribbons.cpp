// What every ribbon coupling does, whatever it tests.
#include <gtest/gtest.h>

#include "TestModel.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathPlane.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSimCurve.h"
#include "pelmora/curve_tools/VekCouplingRibbon.h"

namespace {

// Drives the shared part of VekCouplingRibbon through a small subclass whose answer depends on
// nothing but the limits of the third edge and the surface given. One test runs the ribbon and
// reads back the coupling, the edge curve and its end points. The other sets limits without a run
// and looks at which guide received them.
struct Model : TestModel {
  VekEdgeCurve* Edge(double y) {
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateSimCurve(
        factory->CreateLine(VekMathPoint(0, y, 0), VekMathPoint(10, y, 0)));
  }
  VekPointOnEdgeCurve* Point(VekEdgeCurve* edge, double at) {
    return factory->CreatePointOnEdgeCurve(edge, edge->CreateParam(at), edge);
  }
};

// Carried by the third edge when that has limits, else by a line on a surface, if there is one.
struct Ribbon : VekCouplingRibbon {
  // ends_ points into this very object, so a copy of a Ribbon would keep pointing at the line of
  // the original.
  Ribbon(Model& m, VekEdgeCurve* e1, VekEdgeCurve* e2, VekEdgeCurve* e3, VekSurface* surface)
      : VekCouplingRibbon(m.factory, m.newest, e1, nullptr, e2, nullptr, e3, nullptr, nullptr, nullptr, nullptr, 0) {
    support_ = surface;
    if (surface) line_[0] = surface->CreateParam(1, 2), line_[1] = surface->CreateParam(4, 6);
    ends_[0] = &line_[0], ends_[1] = &line_[1];
  }
  uchar TestCouplingFromTwoSurfaces() override {
    p3_ = limits3_.start, p4_ = limits3_.end;
    isEdge_ = p3_ != nullptr, isLine_ = !isEdge_ && support_;
    return isEdge_ || isLine_;
  }
  VekPointOnEdgeCurve* StartOf(int guide) const { return guide == 1 ? limits1_.start : limits2_.start; }
  VekSurParam line_[2];
};

}  // namespace

TEST(Ribbons, HandOutWhatCarriesThem) {
  Model m;
  VekEdgeCurve *const e1 = m.Edge(0), *const e3 = m.Edge(5);
  VekPointOnEdgeCurve *start = nullptr, *end = nullptr;
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane({0, 0, 0}, VekMathVector(1, 0, 0), {0, 1, 0}));

  Ribbon none(m, e1, e1, e3, nullptr);
  none.Run();
  EXPECT_EQ(none.GetCoupling(), 0);
  EXPECT_EQ(none.GetEdgeCurve(start, end), nullptr);

  VekPointOnEdgeCurve *const from = m.Point(e3, 2), *const to = m.Point(e3, 7);
  // The same ribbon is run again: its first answer of 0 does not stick once the third edge has
  // limits.
  none.SetLimits(e3, from, to, 1);
  none.Run();
  EXPECT_EQ(none.GetCoupling(), 1);
  EXPECT_EQ(none.GetEdgeCurve(start, end), e3);
  EXPECT_TRUE(start == from && end == to);

  Ribbon line(m, e1, e1, e3, plane);
  line.Run();
  // There is no curve on the plane until GetEdgeCurve has been called, so the order of these two
  // calls matters.
  EXPECT_EQ(line.GetPCurve(plane), nullptr);
  const VekEdgeCurve* const made = line.GetEdgeCurve(start, end);
  ASSERT_TRUE(made);
  EXPECT_EQ(line.GetPCurve(plane), made->GetRefCurve());
  VekMathPoint a, b;
  start->GetCoord(a), end->GetCoord(b);
  EXPECT_NEAR(a.DistanceTo({1, 2, 0}) + b.DistanceTo({4, 6, 0}), 0, 1e-9);
}

TEST(Ribbons, SidesTellTheGuidesApartWhenTheyAreOneEdge) {
  Model m;
  VekEdgeCurve *const e1 = m.Edge(0), *const e2 = m.Edge(1);
  // The side counts only when both guides are one edge, and 0 then means the first. With e1 and e2
  // as guides, e1 goes to guide 1 even with side 2. An edge that is no guide, as in the last case,
  // sets neither.
  const struct {
    VekEdgeCurve *second, *given;
    int side, guide;
  } cases[] = {{e1, e1, 1, 1}, {e1, e1, 2, 2}, {e1, e1, 0, 1}, {e2, e1, 2, 1}, {e2, e2, 1, 2}, {e1, e2, 1, 0}};
  for (const auto& c : cases) {
    Ribbon ribbon(m, e1, c.second, nullptr, nullptr);
    VekPointOnEdgeCurve* const point = m.Point(c.given, 3);
    ribbon.SetLimits(c.given, point, point, c.side);
    for (const int guide : {1, 2}) EXPECT_EQ(ribbon.StartOf(guide) == point, guide == c.guide);
  }
}
