// Edges that carry the parallel of a guide.
#include <gtest/gtest.h>

#include <cmath>

#include "MakeKnots.h"
#include "Notched.h"
#include "PlaceFunction.h"
#include "TestModel.h"
#include "VekCompositeLaw.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPoints.h"
#include "VekMergedCurve.h"
#include "VekNurbsCurve.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "pelmora/blend/VekDistanceTool.h"
#include "pelmora/blend/VekParallelComputer.h"
#include "pelmora/curve_tools/VekCouplingParallel.h"

namespace {

// Straight distances, or those of a host: as far down in the plane of the guide.
class OwnDistance : public VekDistanceTool {
 public:
  OwnDistance(VekLaw* law, bool isStraight) : VekDistanceTool(nullptr, law), isStraight_(isStraight) {}
  // 1 stands for straight distances, 2 for those along the surface, for which the computer below
  // is asked.
  short GetType() const override { return isStraight_ ? 1 : 2; }
  VekParallelComputer* GetParallelComputer(VekCurve* curve, VekCrvLimits& onCurve, int side, uchar, VekSurface* surface,
                                           VekSurLimits& onSurface, int surfaceSide, uchar,
                                           VekParallelConnectTool* tool, VekMathSetOfPointsND* inits,
                                           uchar flag) override {
    // Gives the place of the parallel for a parameter of the guide. The top face has its origin at
    // zero and its axes along x and y, so x and y - distance are already its u and v. The law is
    // read once, at 0, which is enough for a constant one.
    const auto places = [curve, distance = GetLaw()->Eval(0)](double t, double uv[2], double duv[2]) {
      const VekMathPoint at = curve->EvalPoint(curve->CreateParam(t));
      uv[0] = at.GetX(), uv[1] = at.GetY() - distance, duv[0] = 1, duv[1] = 0;
    };
    return new VekGeodesicParallelComputer(nullptr, nullptr, curve, onCurve, side, 0, surface, onSurface, surfaceSide,
                                           0, tool, inits, new PlaceFunction(places), flag);
  }

 private:
  const bool isStraight_;
};

// A box whose edge runs along x.
struct Box : TestModel {
  // Both faces start at the edge, v = 0, and go 50 away from it: the top along y, the front down
  // along z.
  VekPlane* MakeFace(const VekMathPoint& v) {
    VekPlane* const plane = factory->CreatePlane(VekMathPoint(), VekMathPoint(1, 0, 0), v);
    plane->SetLimits(VekSurLimits(-50, 0, 50, 50, plane->GetParamReference()));
    return plane;
  }
  // The border has the same u on both faces, so the two can be merged over their whole length.
  VekPLine* MakeBorder(VekPlane* plane) {
    return factory->CreatePLine(plane->CreateParam(-50, 0), plane->CreateParam(50, 0), plane);
  }
  VekMergedCurve* MakeEdge(VekCurve* curve) {
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateMergedCurve(curve);
  }
  VekPointOnEdgeCurve* Mark(VekEdgeCurve* on, double at) {
    return factory->CreatePointOnEdgeCurve(on, on->CreateParam(at), on);
  }

  // Members are set up in the order they are written: faces, then borders, then the edge. Each
  // needs the one before, so the order must stay.
  VekPlane *const top = MakeFace({0, 1, 0}), *const front = MakeFace({0, 0, -1});
  VekPLine *const onTop = MakeBorder(top), *const onFront = MakeBorder(front);
  VekMergedCurve* const edge = MakeEdge(onTop);
  Box() { edge->MergeCurve(onTop, onTop->GetLimits(), onFront, onFront->GetLimits(), nullptr, 1e-3); }
};

}  // namespace

// The guide on the top runs beside the edge, 10 away, and bends off behind x = 30.
TEST(ParallelCoupling, EndsWhereTheGuideBendsOff) {
  Box model;
  VekGeoFactory* const factory = model.factory;
  VekPlane *const top = model.top, *const front = model.front;
  VekPLine *const onTop = model.onTop, *const onFront = model.onFront;
  VekMergedCurve* const edge = model.edge;

  // y = 10 up to x = 30, then 10 + (x - 30)^3 / 1000.
  VekMathSetOfPoints poles(7);
  // The x of the poles are spaced so that x equals the curve parameter. Of the y only the last is
  // not 0, which gives 8 * ((x - 30) / 20)^3, the cube named above. The knot at 30 counts three
  // times, so the part before it stays straight.
  const double x[] = {-40, -40 + 70 / 3., 30 - 70 / 3., 30, 30 + 20 / 3., 50 - 20 / 3., 50},
               y[] = {0, 0, 0, 0, 0, 0, 8};
  for (int k = 0; k < 7; ++k) poles[k] = VekMathPoint(x[k], 10 + y[k], 0);
  VekMergedCurve* const guide =
      model.MakeEdge(factory->CreateNurbsCurve(MakeKnots(3, {-40, 30, 50}, {3}), 0, poles, nullptr));
  const auto mark = [&](VekEdgeCurve* on, double at) { return model.Mark(on, at); };
  VekPointOnEdgeCurve *const start = mark(guide, -40), *const end = mark(guide, 50), *low = mark(edge, -50),
                             *high = mark(edge, 50);

  // Straight down the guide is 0.01 off when (x - 30)^3 = 10. Along its normal the slant adds a
  // little: at 32.09 the cube gives 0.0091 and the slope of 0.013 about 0.0009 more. A distance of
  // 9 is off by 1 everywhere, so no end is found.
  const struct {
    double distance;
    bool isStraight;
    double end;  // there it is 0.01 off, straight up or along the normal
  } cases[] = {{10, true, 32.09}, {10, false, 30 + std::cbrt(10.)}, {9, true, 0}, {9, false, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    OwnDistance tool(factory->CreateConstantLaw(0, 1, c.distance), c.isStraight);
    // The end on the edge is null because it has to be found. In these tests the last argument is
    // 1 while an end is open and 0 where both are given.
    VekCouplingParallel coupling(factory, model.newest, guide, start, guide, nullptr, edge, mark(edge, -40), onTop,
                                 nullptr, onFront, 0, 1);
    VekCrvLimits guideLimits = guide->GetLimits();
    VekSurLimits topLimits = top->GetLimits();
    coupling.SetParallelInfo(&tool, top, front, 0.01, guide, 1, guideLimits, top, 1, topLimits, nullptr, nullptr);
    VekPointOnEdgeCurve *first = start, *second = end;
    coupling.SetInputLimitsInfo(first, second, 1, 0);
    double gap = 0;
    // Looks for the end between low and high. It has to come before Run, which here relies on the
    // end that was decided.
    EXPECT_EQ(coupling.DecideGoodPOEC(low, high, gap, 0), c.end > 0);
    if (c.end == 0) continue;
    // The end is given as a parameter of the guide, so it is turned into a place before its x is
    // compared.
    EXPECT_NEAR(guide->EvalPoint(guide->CreateParam(coupling.GetEndParam())).GetX(), c.end, 0.01);
    coupling.Run();
    EXPECT_EQ(coupling.GetCoupling(), 1);
    // Also writes the two ends into first and second, which is why second is compared next.
    EXPECT_EQ(coupling.GetEdgeCurve(first, second), edge);
    EXPECT_EQ(second, coupling.GetEndPOEC());

    // Both ends across those of a part of the guide; the whole guide has none at its end.
    for (const double last : {20., 50.}) {
      VekCouplingParallel whole(factory, model.newest, guide, start, guide, nullptr, edge, nullptr, onTop, nullptr,
                                onFront, 0, 1);
      whole.SetParallelInfo(&tool, top, front, 0.01, guide, 1, guideLimits, top, 1, topLimits, nullptr, nullptr);
      first = start, second = mark(guide, last);
      whole.SetInputLimitsInfo(first, second, 1, 0);
      // The 1 asks for both ends at once. Up to x = 20 the guide is still 10 away from the edge;
      // at 50 it is 18 away, so there is no partner for its end.
      ASSERT_EQ(whole.DecideGoodPOEC(nullptr, nullptr, gap, 1), last == 20);
      if (last == 20) {
        EXPECT_LE(whole.GetStartPOEC()->GetMathPoint().DistanceTo({-40, 0, 0}), 1e-3);
        EXPECT_LE(whole.GetEndPOEC()->GetMathPoint().DistanceTo({20, 0, 0}), 1e-3);
      }
    }
  }
}

// A guide that leaves the parallel in a short arc.
TEST(ParallelCoupling, EndsAtANotchOfTheGuide) {
  Box model;
  const Notched notched;
  // The guide keeps 10 from the edge except at the notch. Its own x runs from 0 to 100 and is
  // moved by 50 to match the edge.
  VekMergedCurve* const guide = model.MakeEdge(
      notched.MakeCurve(model.factory, [](double x, double notch) { return VekMathPoint(x - 50, 10 + notch, 0); }));
  VekCrvLimits guideLimits = guide->GetLimits();
  VekSurLimits topLimits = model.top->GetLimits();
  OwnDistance tool(model.factory->CreateConstantLaw(0, 1, 10), true);
  VekPointOnEdgeCurve *start = model.Mark(guide, 0), *end = model.Mark(guide, 100);
  // With both ends given the notch lies in between and spoils the coupling, although the ends
  // themselves fit. With an open end the coupling stops where the notch begins.
  for (const bool isWhole : {false, true}) {
    VekCouplingParallel coupling(model.factory, model.newest, guide, start, guide, isWhole ? end : nullptr, model.edge,
                                 model.Mark(model.edge, -50), model.onTop,
                                 isWhole ? model.Mark(model.edge, 50) : nullptr, model.onFront, 0, !isWhole);
    coupling.SetParallelInfo(&tool, model.top, model.front, 0.01, guide, 1, guideLimits, model.top, 1, topLimits,
                             nullptr, nullptr);
    if (isWhole) {
      coupling.Run();
      EXPECT_EQ(coupling.GetCoupling(), 0);
      continue;
    }
    coupling.SetInputLimitsInfo(start, end, 1, 0);
    double gap = 0;
    EXPECT_TRUE(coupling.DecideGoodPOEC(model.Mark(model.edge, -50), model.Mark(model.edge, 50), gap, 0));
    EXPECT_NEAR(coupling.GetEndParam(), notched.place, 0.02);
  }
}

// Guide and edge cover the same stretch at different speeds. At half its parameter the guide is at
// x = -15, but the middle of the edge is at 5, about 22.4 away. Comparing equal shares of the
// parameters would refuse even the first row, which has to be accepted.
TEST(ParallelCoupling, AsksForThePlacesNotForTheirParameters) {
  Box model;
  VekGeoFactory* const factory = model.factory;
  // From x = -40 to 50, faster and faster.
  const VekMathPoint poles[] = {{-40, 10, 0}, {-35, 10, 0}, {50, 10, 0}};
  VekMergedCurve* const guide =
      model.MakeEdge(factory->CreateNurbsCurve(MakeKnots(2, {0, 1}), 0, VekMathSetOfPoints(poles, 3), nullptr));
  // Measures along the face, they say, and has no computer for that.
  class NoComputer : public VekDistanceTool {
   public:
    explicit NoComputer(VekLaw* law) : VekDistanceTool(nullptr, law) {}
    short GetType() const override { return 2; }
  };
  // The second row is off by 1 throughout. In the third the law passes through 10 on its way from
  // 5 to 15 but does not stay there. In the last the edge stops at 20 while the guide goes on to
  // 50.
  const struct {
    double first, last, end;
    bool isMet;
  } cases[] = {{10, 10, 50, true}, {9, 9, 50, false}, {5, 15, 50, false}, {10, 10, 20, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    VekLaw* const law =
        c.first == c.last ? factory->CreateConstantLaw(0, 1, c.first) : factory->CreateLinearLaw(0, c.first, 1, c.last);
    OwnDistance straight(law, true);
    NoComputer other(law);
    // The second tool gives type 2 but has no computer of its own, and the answer must be the same
    // as for straight distances.
    for (VekDistanceTool* const tool : std::initializer_list<VekDistanceTool*>{&straight, &other}) {
      VekCouplingParallel coupling(factory, model.newest, guide, model.Mark(guide, 0), guide, model.Mark(guide, 1),
                                   model.edge, model.Mark(model.edge, -40), model.onTop, model.Mark(model.edge, c.end),
                                   model.onFront, 0, 0);
      VekCrvLimits guideLimits = guide->GetLimits();
      VekSurLimits topLimits = model.top->GetLimits();
      coupling.SetParallelInfo(tool, model.top, model.front, 0.01, guide, 1, guideLimits, model.top, 1, topLimits,
                               nullptr, nullptr);
      // Only the copy is run, so it must have taken over the ends and everything set by
      // SetParallelInfo.
      VekCouplingParallel copy(coupling);
      copy.Run();
      EXPECT_EQ(copy.GetCoupling(), c.isMet);
    }
  }
}

// Across the guide the rim of a cup has a near and a far side.
TEST(ParallelCoupling, EndsAnywhereOnARim) {
  Box model;
  VekGeoFactory* const factory = model.factory;
  constexpr double kRadius = 30, kDistance = 10;
  VekCylinder* const wall = factory->CreateCylinder(VekMathAxis(), kRadius, -50, 0, 0, Vek2PI);
  VekPCurve* const onTop = factory->CreatePCircle(kRadius, model.top->CreateParam(0, 0), model.top);
  // The wall measures u as a length, so a full turn ends at 2 pi times the radius and not at 2 pi.
  VekPLine* const onWall = factory->CreatePLine(wall->CreateParam(0, 0), wall->CreateParam(Vek2PI * kRadius, 0), wall);
  VekMergedCurve* const rim = model.MakeEdge(onTop);
  rim->MergeCurve(onTop, onTop->GetLimits(), onWall, onWall->GetLimits(), nullptr, 1e-3);
  VekMergedCurve* const guide =
      model.MakeEdge(factory->CreatePCircle(kRadius - kDistance, model.top->CreateParam(0, 0), 0.3, 5, model.top));
  VekCrvLimits guideLimits = guide->GetLimits();
  VekSurLimits topLimits = model.top->GetLimits();
  VekPointOnEdgeCurve *start = model.Mark(guide, guideLimits.GetLowParam()),
                      *end = model.Mark(guide, guideLimits.GetHighParam());
  // Straight distances, because the computer of OwnDistance goes down along y, which fits only an
  // edge along x and not a round one.
  OwnDistance tool(factory->CreateConstantLaw(0, 1, kDistance), true);
  VekCouplingParallel coupling(factory, model.newest, guide, start, guide, nullptr, rim, nullptr, onTop, nullptr,
                               onWall, 0, 1);
  coupling.SetParallelInfo(&tool, model.top, wall, 0.01, guide, 1, guideLimits, model.top, 1, topLimits, nullptr,
                           nullptr);
  coupling.SetInputLimitsInfo(start, end, 1, 0);
  double gap;
  ASSERT_TRUE(coupling.DecideGoodPOEC(nullptr, nullptr, gap, 1));
  // The ends need not lie at the start or seam of the rim: they are checked by their distance from
  // the ends of the guide alone.
  EXPECT_NEAR(coupling.GetStartPOEC()->GetMathPoint().DistanceTo(start->GetMathPoint()), kDistance, 1e-6);
  EXPECT_NEAR(coupling.GetEndPOEC()->GetMathPoint().DistanceTo(end->GetMathPoint()), kDistance, 1e-6);
  coupling.Run();
  EXPECT_EQ(coupling.GetCoupling(), 1);
}
