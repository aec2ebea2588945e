// Sheets full of bodies: pairs that meet, bodies inside each other, and what further runs keep.
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "PolygonOverlay.h"
#include "VekMathDirection2D.h"
#include "VekMathTransformation2D.h"
#include "VekPNurbs.h"
#include "pelmora/clash/VekClash2DClashRegion.h"

namespace {

// Corners run counterclockwise from the lower left. `half` is half a side, so MakeSquare(8, 0, 5)
// spans 3 to 13 in x.
Polygon MakeSquare(double x, double y, double half) {
  return {{x - half, y - half}, {x + half, y - half}, {x + half, y + half}, {x - half, y + half}};
}
VekMathTransformation2D Move(double x, double y) { return {VekMath2x2Matrix(), VekMathVector2D(x, y)}; }

// The collection counts from 1, and its entries stand in the order in which the bodies were added.
// An empty result means there was no data, which is not the same as a list of -1.
std::vector<int> GetContainment(const VekClash2D& clash) {
  VekRawCollint values;
  std::vector<int> all;
  if (clash.GetContainmentData(values))
    for (int i = 1; i <= values.Size(); ++i) all.push_back(values[i]);
  return all;
}

}  // namespace

TEST(PlanarClash, FindsEveryPairOfAThousand) {
  std::mt19937 random(4);
  std::uniform_real_distribution<double> place(0, 400), size(2, 8);
  ClashBodies model;
  auto clash = model.Make();
  std::vector<Polygon> all;
  for (int i = 0; i < 1000; ++i) {
    const double x = place(random), y = place(random), r = size(random);
    Polygon& one = all.emplace_back();
    for (int k = 0; k < 5 + i % 20; ++k) {
      // Even corners stand at r / 2 and odd ones at r, so corner 0 lies at (x + r / 2, y).
      const double angle = 2 * 3.14159265358979 * k / (5 + i % 20), ray = k % 2 ? r : r / 2;
      one.emplace_back(x + ray * std::cos(angle), y + ray * std::sin(angle));
    }
    ASSERT_TRUE(clash->AddBody(model.MakeBody(one), i, nullptr, 1, true));
  }
  clash->Run();
  int pairs = 0;
  for (size_t i = 0; i < all.size(); ++i)
    for (size_t j = i + 1; j < all.size(); ++j) {
      // With r up to 8, no point of a star is further than 1.5 r = 12 from its corner 0. Two that
      // touch have these corners at most 24 apart, so the cheap test at 40 drops none of them.
      const bool isNear = all[i][0].DistanceTo(all[j][0]) < 40;  // no body is larger than half of it
      const double distance = isNear ? PolygonOverlay::GetDistance(all[i], all[j]) : HUGE_VAL;
      // A gap this narrow but not zero may be told either way, so it isn't judged.
      if (distance > 0 && distance < 2e-3) continue;
      pairs += distance == 0;
      // Relies on the order of the enumerators: results for bodies that meet must stay at Clash or
      // above, those for bodies apart below it.
      ASSERT_EQ(clash->GetPairClassification(static_cast<int>(i), static_cast<int>(j)) >= VekClash2D::Clash,
                distance == 0)
          << i << ", " << j;
    }
  // Without enough pairs that meet, the loop would pass on an operator that finds nothing.
  EXPECT_GT(pairs, 100);
}

// Traced outlines have many arcs with slight corners between them. It doesn't matter whether they are one curve.
TEST(PlanarClash, TakesAnOutlineOfAThousandArcs) {
  constexpr int kArcs = 1000;
  const auto measure = [](bool isOneCurve) {
    ClashBodies model;
    std::vector<double> poles, knots;
    for (int i = 0; i <= 2 * kArcs; ++i) {
      // The remainder makes the last pole equal the first exactly, so the outline closes. Odd
      // poles are the middle ones of the arcs. At 50 / cos(pi / 1000), about 50.00025, the arcs
      // would join smoothly; 50.1 leaves a slight corner at each joint.
      const double angle = std::numbers::pi * (i % (2 * kArcs)) / kArcs, r = 50 + (i % 2) * 0.1;
      poles.push_back(r * std::cos(angle)), poles.push_back(r * std::sin(angle));
    }
    for (int i = 0; i <= kArcs; ++i) knots.push_back(i);
    std::vector<VekPCurve*> outline;
    // As one curve, the inner knots count twice, which takes 2 * 1000 + 1 poles of degree 2. As
    // single arcs, each takes three poles and starts 4 numbers after the one before, on the pole
    // where that one ends.
    for (int i = 0; i < (isOneCurve ? 1 : kArcs); ++i)
      outline.push_back(model.factory->CreatePNurbs(
          isOneCurve ? MakeKnots(2, knots, std::vector<int>(kArcs - 1, 2)) : MakeKnots(2, {0, 1}), 0,
          poles.data() + 4 * i, nullptr, model.plane));
    auto clash = model.Make();
    clash->RequestContainmentData(true);
    // Poles, curves and the operator are made before, so they don't count in the time.
    const double time = TimeOf([&] {
      EXPECT_TRUE(clash->AddBody(model.MakeBody(outline), 1, nullptr, 1, true));
      EXPECT_TRUE(clash->AddBody(model.MakeBody(MakeSquare(0, 0, 5)), 2, nullptr, 1, true));
      clash->Run();
    });
    EXPECT_EQ(GetContainment(*clash), (std::vector<int>{-1, 1}));
    return time;
  };
  EXPECT_TRUE(GrowsWithin(5, measure, false, true));
}

TEST(PlanarClash, TellsWhatLiesInWhat) {
  ClashBodies model;
  auto clash = model.Make();
  clash->RequestContainmentData(true);
  // In this order: the third around the first around the fourth around the second; one beside them, one switched off.
  const double halves[] = {30, 5, 40, 10};
  // Tags follow the order of adding: half 30 is 10, 5 is 11, 40 is 12 and 10 is 13.
  for (int i = 0; i < 4; ++i) clash->AddBody(model.MakeBody(MakeSquare(0, 0, halves[i])), 10 + i, nullptr, 1, true);
  clash->AddBody(model.MakeBody(MakeSquare(100, 0, 5)), 20, nullptr, 1, true);
  clash->AddBody(model.MakeBody(MakeSquare(0, 0, 7)), 21, nullptr, 1, false);
  clash->Run();
  EXPECT_EQ(clash->GetClassification(), VekClash2D::NoClash);
  // Each entry is the tag of the closest body around, -1 for none and -2 for a body switched off.
  // So 11 names 13, not 10 or 12, which also surround it.
  EXPECT_EQ(GetContainment(*clash), (std::vector<int>{12, 13, -1, 10, -1, -2}));

  clash->ActivateBody(21);
  clash->DesactivateBody(13);
  clash->Run();
  // With 13 off, 11 falls to 21 (half 7), and 21 itself to 10.
  EXPECT_EQ(GetContainment(*clash), (std::vector<int>{12, 21, -1, -2, -1, 10}));

  const VekMathTransformation2D aside = Move(8, 0);
  clash->SetBodyTransformation(21, &aside, 0);  // across the second
  clash->Run();
  EXPECT_EQ(clash->GetClassification(), VekClash2D::Clash);
  // One clash empties the list for the whole sheet, though 10 still lies in 12.
  EXPECT_TRUE(GetContainment(*clash).empty());
}

TEST(PlanarClash, FollowsBodiesFromRunToRun) {
  ClashBodies model;
  auto clash = model.Make();
  VekBody* const square = model.MakeBody(MakeSquare(0, 0, 5));
  const VekMathTransformation2D places[] = {Move(0, 0), Move(8, 0), Move(30, 0)};
  // One body serves three times; tag and placement tell the uses apart.
  for (int i = 0; i < 3; ++i) ASSERT_TRUE(clash->AddBody(square, i, &places[i], 1, true));
  EXPECT_FALSE(clash->AddBody(square, 2, nullptr, 1, true)) << "the tag is taken";
  clash->Run();
  EXPECT_FALSE(clash->AddBody(square, 3, nullptr, 1, true)) << "too late";
  EXPECT_EQ(clash->GetPairClassification(0, 1), VekClash2D::Clash);
  EXPECT_EQ(clash->GetPairClassification(1, 2), VekClash2D::Unknown);
  clash->BeginningRegion();
  VekClash2DClashRegion* region = nullptr;
  ASSERT_TRUE(clash->NextRegion() && clash->GetRegion(region));
  // The caller owns a region it gets, hence the smart pointer.
  const std::unique_ptr<VekClash2DClashRegion> kept(region);

  const VekMathTransformation2D back = Move(-10, 0);
  // With 1 as the last argument the move is added to the placement so far: 30, then 20, then 10.
  clash->SetBodyTransformation(2, &back, 1);  // to 20, where it touches nothing
  clash->SetBodyTransformation(2, &back, 1);  // to 10
  clash->Run();
  // At 10 the square spans 5 to 15 and shares only the side x = 5 with the first.
  EXPECT_EQ(clash->GetPairClassification(0, 2), VekClash2D::ClashAbutting);
  EXPECT_EQ(clash->GetPairClassification(1, 2), VekClash2D::Clash);
  EXPECT_EQ(clash->GetClassification(), VekClash2D::Clash);

  VekRawCollint first, second;
  // Entries at the same place in both lists form a pair, so only 2 with 0 is left.
  first.Append(2), second.Append(0);
  EXPECT_TRUE(clash->SetBodyPairFilter(first, second));
  clash->Run();
  EXPECT_EQ(clash->GetClassification(), VekClash2D::ClashAbutting);
  EXPECT_EQ(clash->GetPairClassification(0, 1), VekClash2D::Unknown);
  second.Append(1);
  // The refused call also drops the earlier filter, or the next result would still be
  // ClashAbutting.
  EXPECT_FALSE(clash->SetBodyPairFilter(first, second)) << "lists of different lengths";
  clash->Run();
  EXPECT_EQ(clash->GetClassification(), VekClash2D::Clash) << "all pairs again";

  clash.reset();
  // A region that was taken outlives the operator.
  VekEdge* edge;
  VekCrvParam param;
  VekMathPoint2D point;
  VekMathDirection2D direction;
  double depth = 0;
  kept->BeginningPenetration();
  ASSERT_TRUE(kept->NextPenetration() && kept->GetCurrentPenetration(edge, param, point, direction, depth));
  // From the first run: one square ends at 5 and the other starts at 8 - 5 = 3.
  EXPECT_NEAR(depth, 2, 1e-9);
}

// Only flat wires that close, in the plane of the first one.
TEST(PlanarClash, RefusesOtherBodies) {
  ClashBodies model;
  auto clash = model.Make();
  const auto isTaken = [&](VekBody* body) { return clash->AddBody(body, 1, nullptr, 1, true); };
  VekPlane* const above =
      model.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 1), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  // The sides run from corner i to the next one, so 3 of them leave the loop open.
  const auto makeOn = [&](VekPlane* plane, int corners) {
    const double corner[4][2] = {{0, 0}, {9, 0}, {9, 9}, {0, 9}};
    std::vector<VekPCurve*> loop;
    for (int i = 0; i < corners; ++i) {
      const double *from = corner[i], *to = corner[(i + 1) % 4];
      loop.push_back(
          model.factory->CreatePLine(plane->CreateParam(from[0], from[1]), plane->CreateParam(to[0], to[1]), plane));
    }
    return model.MakeBody(loop);
  };
  EXPECT_FALSE(isTaken(nullptr));
  EXPECT_FALSE(isTaken(makeOn(above, 4)));
  EXPECT_FALSE(isTaken(makeOn(model.plane, 3))) << "open";
  EXPECT_FALSE(isTaken(model.factory->CreateBody())) << "nothing in it";
  EXPECT_FALSE(isTaken(model.MakeBody(std::vector<VekPCurve*>()))) << "no edges";
  // The determinant is 1 * 1 - 1 * 1 = 0, which would flatten the body to a line.
  const VekMathTransformation2D flat(VekMath2x2Matrix(1, 1, 1, 1), VekMathVector2D());
  EXPECT_FALSE(clash->AddBody(makeOn(model.plane, 4), 1, &flat, 1, true));
  // All attempts used tag 1, so this also shows that a refused body doesn't occupy its tag.
  EXPECT_TRUE(isTaken(makeOn(model.plane, 4)));
  clash->Run();
  EXPECT_EQ(clash->GetClassification(), VekClash2D::NoClash);
}

TEST(PlanarClash, GivesARegionAsOftenAsAsked) {
  ClashBodies model;
  auto clash = model.Make();
  // The step of 1 in y keeps the horizontal sides off each other. The outlines then cross just
  // twice, at (3, 5) and (5, -4).
  for (const int i : {0, 1}) clash->AddBody(model.MakeBody(MakeSquare(8 * i, i, 5)), i, nullptr, 1, true);
  clash->Run();
  const auto take = [&] {
    VekClash2DClashRegion* region = nullptr;
    EXPECT_TRUE(clash->GetRegion(region));
    return region;
  };
  clash->BeginningRegion();
  ASSERT_TRUE(clash->NextRegion());
  VekClash2DClashRegion *const first = take(), *const second = take();
  ASSERT_NE(first, second) << "whoever asks deletes his own";
  delete first;
  // Both are read after the first one is deleted, so the regions must not share what they hold.
  const std::unique_ptr<VekClash2DClashRegion> left(second), again(take());
  for (VekClash2DClashRegion* region : {left.get(), again.get()}) EXPECT_EQ(region->GetNumberOfCrossings(), 2);
}
