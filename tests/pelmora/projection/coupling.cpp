// Edges that belong together when one is projected on the other, or both on a third one.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathDirection.h"
#include "VekMathInterruption.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekOzmInputError.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSimCurve.h"
#include "VekSplineCurve.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/projection/VekCouplingProjection.h"
#include "pelmora/projection/VekCouplingProjectionOnSurface.h"

namespace {

// Two faces that meet along the y axis, from y = 0 to 100.
struct CouplingModel : TestModel {
  // With slope 0 both faces lie in the plane z = 0 and the border is smooth; with 0.5 the second
  // one rises by about 26.6 degrees and the border is sharp. Dividing by turn keeps its direction
  // a unit vector.
  explicit CouplingModel(double slope = 0) {
    const double turn = std::hypot(1, slope);
    for (const int i : {0, 1}) {
      VekSurface* const face = factory->CreatePlane(
          VekMathPlane(VekMathPoint(), i ? VekMathVector(1 / turn, 0, slope / turn) : VekMathVector(1, 0, 0),
                       VekMathVector(0, 1, 0)));
      images[i] = factory->CreatePLine(face->CreateParam(0, 0), face->CreateParam(0, 100), face);
    }
    border = maker->CreateIntCurve(images[0], images[1]);
  }
  VekEdgeCurve* Edge(const VekMathPoint& a, const VekMathPoint& b) {
    return maker->CreateSimCurve(factory->CreateLine(a, b));
  }
  // The length is really a parameter of the edge. It is a length on the edges made from lines, but
  // runs from 0 to 1 on an edge with such knots.
  VekPointOnEdgeCurve* PointOn(VekEdgeCurve* edge, double length) {
    return factory->CreatePointOnEdgeCurve(edge, edge->CreateParam(length), edge);
  }
  // Initialised here because the constructor's body already needs it; the factory comes from the
  // base, which is complete by then.
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory);
  // The border as seen on each face, in the order in which the operators receive them next to the
  // border.
  VekPCurve* images[2];
  VekEdgeCurve* border;
};

}  // namespace

TEST(Coupling, EdgesAlongABorder) {
  CouplingModel model;
  VekEdgeCurve* const along = model.Edge(VekMathPoint(3, 10, 5), VekMathPoint(-2, 60, 5));
  const double length = along->GetLimits().GetHighParam();
  const VekMathDirection down(0, 0, -1);
  const struct {
    const char* name;
    VekEdgeCurve* edge;
    bool hasFirst, hasSecond, hasDirection;
    // These also encode the answer: a positive "to" means coupled, and different values mean that
    // a stretch is returned. So 30, 30 is coupled without a stretch, and 0, 0 is not coupled.
    double from, to;  // y on the border; equal: no stretch of it
  } cases[] = {
      {"between two points", along, true, true, false, 10, 60},
      {"from the first point", along, true, false, false, 10, 60},
      {"up to the second point", along, false, true, false, 10, 60},
      {"against the border", model.Edge(VekMathPoint(0, 70, 5), VekMathPoint(0, 40, 9)), true, true, true, 70, 40},
      {"not above it", along, true, true, true, 0, 0},
      {"across it", model.Edge(VekMathPoint(-20, 30, 5), VekMathPoint(20, 30, 5)), true, true, false, 30, 30},
      {"beyond its end", model.Edge(VekMathPoint(0, 110, 5), VekMathPoint(0, 150, 5)), true, true, false, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const double end = c.edge->GetLimits().GetHighParam();
    VekPointOnEdgeCurve* const ends[2] = {model.PointOn(c.edge, 0), model.PointOn(c.edge, end)};
    VekMathDirection direction = down;
    VekCouplingProjection op(model.factory, model.newest, c.edge, c.hasFirst ? ends[0] : nullptr,
                             c.hasSecond ? ends[1] : nullptr, model.border, nullptr, nullptr, model.images[0],
                             model.images[1], c.hasDirection ? &direction : nullptr);
    // Both ends are named even when the operator got only one point, for the missing one is what
    // GetPOECToProject hands back below.
    op.SetLimits(c.edge, ends[0], ends[1]);
    op.Run();
    EXPECT_EQ(op.GetCoupling() != 0, c.to > 0);
    VekPointOnEdgeCurve *first = nullptr, *second = nullptr;
    EXPECT_EQ(op.GetEdgeCurve(first, second), c.from != c.to ? model.border : nullptr);
    // The expectations above do not stop the test, so null points have to be caught before they
    // are used.
    if (c.from == c.to || !first || !second) continue;
    EXPECT_LT(first->GetMathPoint().DistanceTo(VekMathPoint(0, c.from, 0)), 1e-5);
    EXPECT_LT(second->GetMathPoint().DistanceTo(VekMathPoint(0, c.to, 0)), 1e-5);
    // With both points given nothing is left to project; with one given it is the opposite end of
    // the edge.
    EXPECT_EQ(op.GetPOECToProject(), c.hasFirst && c.hasSecond ? nullptr : c.hasFirst ? ends[1] : ends[0]);
  }
  // Replays one edge that couples and one beyond the border's end. The second point, at about
  // 25.1, lies on both, as they are about 50.2 and 40 long.
  CheckReplay("VekCouplingProjection", [&](bool isFirst) {
    VekEdgeCurve* const edge = cases[isFirst ? 0 : 6].edge;
    VekCouplingProjection op(model.factory, model.newest, edge, model.PointOn(edge, 0), model.PointOn(edge, length / 2),
                             model.border, nullptr, nullptr, model.images[0], model.images[1], nullptr);
    op.Run();
  });
}

// From a place near the end of an edge with knots from 0 to 1, which still has a way to go.
TEST(Coupling, EdgesOfShortParametersAreFollowedToTheirEnd) {
  CouplingModel model;
  VekMathSetOfPoints poles(2);
  poles[0] = VekMathPoint(0, 10, 5), poles[1] = VekMathPoint(0, 60, 5);
  VekEdgeCurve* const edge =
      model.maker->CreateSimCurve(model.factory->CreateNurbsCurve(MakeKnots(1, {0, 1}), 0, poles, nullptr));
  VekPointOnEdgeCurve* const ends[2] = {model.PointOn(edge, 0), model.PointOn(edge, 1)};
  // From 0.9992 only 0.0008 of the parameter is left, less than a resolution of 0.001 if taken for
  // a length. On this edge of length 50 it is 0.04, or 40 resolutions, so the end must still be
  // reported as to be projected.
  VekCouplingProjection op(model.factory, model.newest, edge, model.PointOn(edge, 0.9992), nullptr, model.border,
                           nullptr, nullptr, model.images[0], model.images[1], nullptr);
  op.SetLimits(edge, ends[0], ends[1]);
  op.Run();
  EXPECT_EQ(op.GetPOECToProject(), ends[1]);
}

// The former rule asks where the projection crosses the border.
TEST(Coupling, EdgesAcrossABorder) {
  CouplingModel model;
  // One edge passes over the border at y = 30, between the border points at 20 and 50. The other
  // starts at x = 5 and moves away, so it never crosses.
  VekEdgeCurve* const across = model.Edge(VekMathPoint(-20, 30, 5), VekMathPoint(20, 30, 5));
  VekEdgeCurve* const beside = model.Edge(VekMathPoint(5, 20, 5), VekMathPoint(20, 50, 5));
  VekPointOnEdgeCurve* const onBorder[2] = {model.PointOn(model.border, 20), model.PointOn(model.border, 50)};
  for (VekEdgeCurve* const edge : {across, beside}) {
    // Null stands here where the other tests pass model.newest. The points at 5 and 30 on the
    // crossing edge are at x = -15 and x = 10, on either side of the border.
    VekCouplingProjection op(model.factory, nullptr, edge, model.PointOn(edge, 5), model.PointOn(edge, 30),
                             model.border, onBorder[0], onBorder[1], model.images[0], model.images[1], nullptr);
    op.Run();
    EXPECT_EQ(op.GetCoupling() != 0, edge == across);

    // Both points of one edge by the third one.
    const std::unique_ptr<VekCouplingProjectionOnSurface> third(VekCreateCouplingProjectionOnSurface(
        model.factory, model.newest, edge, model.PointOn(edge, 5), edge, model.PointOn(edge, 30), model.border,
        onBorder[0], model.images[0], onBorder[1], model.images[1], 0, nullptr));
    third->Run();
    EXPECT_EQ(third->GetCoupling() != 0, edge == across);
    VekPointOnEdgeCurve *first = nullptr, *second = nullptr;
    EXPECT_EQ(third->GetEdgeCurve(first, second), edge == across ? model.border : nullptr);
    // The very point that was passed in is expected back, not a new one at the same place.
    EXPECT_EQ(first, edge == across ? onBorder[0] : nullptr);
  }
}

TEST(Coupling, PointsOfTwoEdges) {
  for (const double slope : {0., 0.5}) {  // the third edge is smooth, or sharp
    CouplingModel model(slope);
    // The edges stop short of the border on either side, at (-1, 35) and (1, 35.4). The line over
    // this gap of about 2.04 meets the border at y = 35.2, between the two border points.
    VekEdgeCurve* const edges[2] = {model.Edge(VekMathPoint(-20, 30, 0.1), VekMathPoint(-1, 35, 0.1)),
                                    model.Edge(VekMathPoint(1, 35.4, 0.1), VekMathPoint(20, 40.4, 0.1))};
    VekPointOnEdgeCurve* const points[2] = {model.PointOn(edges[0], edges[0]->GetLimits().GetHighParam()),
                                            model.PointOn(edges[1], 0)};
    VekPointOnEdgeCurve* const onBorder[2] = {model.PointOn(model.border, 20), model.PointOn(model.border, 50)};
    for (const bool asksOnly : {false, true})
      for (const bool hasGap : {false, true}) {
        SCOPED_TRACE(testing::Message() << slope << asksOnly << hasGap);
        // Taken before the operator exists and compared while it still lives, so whatever the run
        // creates in the factory must be gone when Run returns.
        const int before = model.factory->GetNumberOfObjects();
        const std::unique_ptr<VekCouplingProjectionOnSurface> op(VekCreateCouplingProjectionOnSurface(
            model.factory, model.newest, edges[0], points[0], edges[1], points[1], model.border, onBorder[0],
            model.images[0], onBorder[1], model.images[1], 0, nullptr));
        if (hasGap) op->SetGap1(points[0], points[1]);
        op->SetPosageMode(asksOnly);
        op->Run();
        // Of the eight combinations three couple: the smooth border with a gap in both modes, and
        // the sharp one with a gap when only asked. Just one of them, smooth and not merely asked,
        // also returns the border.
        const bool isCoupled = hasGap && (slope == 0 || asksOnly);
        EXPECT_EQ(op->GetCoupling() != 0, isCoupled);
        VekPointOnEdgeCurve *first = nullptr, *second = nullptr;
        EXPECT_EQ(op->GetEdgeCurve(first, second), isCoupled && !asksOnly ? model.border : nullptr);
        EXPECT_EQ(model.factory->GetNumberOfObjects(), before);
      }
  }
}

TEST(Coupling, AnInterruptedRunLeavesNothingBehind) {
  CouplingModel model;
  VekEdgeCurve* const edges[2] = {model.Edge(VekMathPoint(-20, 30, 0.1), VekMathPoint(-1, 35, 0.1)),
                                  model.Edge(VekMathPoint(1, 35.4, 0.1), VekMathPoint(20, 40.4, 0.1))};
  VekPointOnEdgeCurve* const points[2] = {model.PointOn(edges[0], 10), model.PointOn(edges[1], 0)};
  VekPointOnEdgeCurve* const onBorder[2] = {model.PointOn(model.border, 20), model.PointOn(model.border, 50)};
  const int before = model.factory->GetNumberOfObjects();
  const std::unique_ptr<VekCouplingProjectionOnSurface> op(VekCreateCouplingProjectionOnSurface(
      model.factory, model.newest, edges[0], points[0], edges[1], points[1], model.border, onBorder[0], model.images[0],
      onBorder[1], model.images[1], 0, nullptr));
  op->SetPosageMode(1);
  // The callback asks to stop whenever it is called. The object needs a name to live on through
  // Run; a temporary would be gone before it.
  const VekMathInterruption interruptible([](int, int) -> unsigned char { return 1; });
  EXPECT_THROW(op->Run(), VekOzmInputError::ThrowSmartPtr);
  // The operator is still alive here, so the objects must have been removed by the interrupted run
  // itself and not by its destructor.
  EXPECT_EQ(model.factory->GetNumberOfObjects(), before);
}

TEST(Coupling, PointsOnASurface) {
  CouplingModel model;
  VekSurface* const cylinder = model.factory->CreateCylinder(
      VekMathAxis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)), 10, 0, 100,
      0, 2 * std::acos(-1.0));
  VekEdgeCurve* const edge = model.Edge(VekMathPoint(0, 12, 10), VekMathPoint(-6, 12, 60));
  const VekPointOnEdgeCurve* const points[2] = {model.PointOn(edge, 0),
                                                model.PointOn(edge, edge->GetLimits().GetHighParam())};
  // The foot in closed form: scale x and y to the radius 10 and keep z. The end at (-6, 12, 60) is
  // 13.42 from the axis and lands on (-4.47, 8.94, 60).
  const auto getFoot = [&](int i) {
    const VekMathPoint p = points[i]->GetMathPoint();
    const double r = std::hypot(p[0], p[1]);
    return VekMathPoint(10 * p[0] / r, 10 * p[1] / r, p[2]);
  };
  for (const bool isFarSide : {false, true}) {
    VekSurParam places[2];
    for (const int i : {0, 1}) {
      VekMathPoint foot = getFoot(i);
      // The opposite place, (4.47, -8.94, 60), is also the foot of a perpendicular, but the
      // farthest one. With one point sent there the two must not be joined.
      if (isFarSide && i == 1) foot = VekMathPoint(-foot[0], -foot[1], foot[2]);
      ASSERT_NE(cylinder->InvertPoint(foot, places[i]), 0);
    }
    const std::unique_ptr<VekCouplingProjectionOnSurface> op(VekCreateCouplingProjectionOnSurface(
        model.factory, model.newest, edge, points[0], edge, points[1], cylinder, &places[0], &places[1], nullptr));
    op->Run();
    EXPECT_EQ(op->GetCoupling() != 0, !isFarSide);
    VekPointOnEdgeCurve *first = nullptr, *second = nullptr;
    const VekEdgeCurve* const joining = op->GetEdgeCurve(first, second);
    // Ends the test on a mismatch, so that afterwards a null edge can only mean the far side.
    ASSERT_EQ(joining != nullptr, !isFarSide);
    if (!joining) continue;
    EXPECT_LT(first->GetMathPoint().DistanceTo(getFoot(0)), 1e-6);
    EXPECT_LT(second->GetMathPoint().DistanceTo(getFoot(1)), 1e-6);
    EXPECT_EQ(op->GetPCurve(cylinder)->GetSurface(), cylinder);
  }
}

// Each point has one foot on a half cylinder, wherever its search starts.
TEST(Coupling, PointsFarApartOnASurface) {
  CouplingModel model;
  const double half = std::acos(-1.0);
  VekSurface* const cylinder = model.factory->CreateCylinder(
      VekMathAxis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)), 10, 0, 100,
      0, half);
  VekEdgeCurve* const edge = model.Edge(VekMathPoint(14 * std::cos(0.2), 14 * std::sin(0.2), 10),
                                        VekMathPoint(-14 * std::cos(0.3), 14 * std::sin(0.3), 60));
  // The first parameter is arc length, the angle times the radius: 0.2 gives 2, and pi - 0.3 gives
  // about 28.4. Both points are 14 from the axis, and their opposite feet would lie beyond the
  // half turn, off the surface.
  const VekSurParam places[2] = {cylinder->CreateParam(2, 10), cylinder->CreateParam(10 * (half - 0.3), 60)};
  const std::unique_ptr<VekCouplingProjectionOnSurface> op(VekCreateCouplingProjectionOnSurface(
      model.factory, model.newest, edge, model.PointOn(edge, 0), edge,
      model.PointOn(edge, edge->GetLimits().GetHighParam()), cylinder, &places[0], &places[1], nullptr));
  op->Run();
  EXPECT_TRUE(op->GetCoupling());
}

// Along a direction the edge is coupled up to where it first leaves the border, however soon it comes back.
TEST(Coupling, EdgesThatLeaveABorderForAMoment) {
  CouplingModel model;
  VekMathDirection down(0, 0, -1);
  // Sideways steps of 0 and 0.5 resolutions still count as on the border, those of 5 do not. The
  // width is the distance in y to the neighbouring points, so a small one makes the excursion
  // short.
  const struct {
    double aside;  // resolutions
    double width;
  } cases[] = {{0, 1}, {0.5, 1}, {5, 1}, {5, 0.1}, {5, 0.01}, {0.5, 0.01}};
  for (const auto& c : cases) {
    VekMathSetOfPointsND points(3);
    const auto add = [&](double y, double x) {
      const double row[3] = {x, y, 5};
      points.AddPoint(row);
    };
    // Eight extra points on each side, at most 0.8 away for a width of 0.1, so they stay between y
    // = 61 and 63 and the order along y is kept.
    const int beside = c.width < 1 ? 8 : 0;  // keep the spline from swinging
    for (int i = 10; i <= 90; ++i)
      for (int k = i == 62 ? -beside : 0; k <= (i == 62 ? beside : 0); ++k)
        add(i + k * c.width, i == 62 && k == 0 ? c.aside * 1e-3 : 0);
    VekEdgeCurve* const edge = model.maker->CreateSimCurve(model.factory->CreateSpline(points));
    VekCouplingProjection op(model.factory, model.newest, edge, model.PointOn(edge, edge->GetLimits().GetLowParam()),
                             model.PointOn(edge, edge->GetLimits().GetHighParam()), model.border, nullptr, nullptr,
                             model.images[0], model.images[1], &down);
    op.Run();
    VekPointOnEdgeCurve *first = nullptr, *second = nullptr;
    ASSERT_TRUE(op.GetEdgeCurve(first, second));
    const double end = second->GetMathPoint()[1];
    // A tolerated step is followed to the end at y = 90. Otherwise the stretch must stop just
    // before the peak: between 60 and 62 for a width of 1, between 61.98 and 62 for 0.01.
    EXPECT_TRUE(c.aside < 1 ? std::fabs(end - 90) < 1e-5 : end > 62 - 2 * c.width && end < 62)
        << c.aside << " " << c.width << " " << end;
  }
}
