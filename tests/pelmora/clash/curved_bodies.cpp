// Bodies with curved outlines, on planes of their own and placed anywhere, against fine polygons of them.
#include <gtest/gtest.h>

#include <numbers>
#include <random>

#include "CurvedBodies.h"
#include "GrowsWithin.h"
#include "MakeSine.h"
#include "PolygonOverlay.h"
#include "RegionArea.h"
#include "VekMathDirection2D.h"
#include "VekMathSetOfPointsND.h"
#include "VekPSpline.h"
#include "pelmora/clash/VekClash2DClashRegion.h"
#include "pelmora/clash/VekClashRegionSegmentationOption.h"

TEST(PlanarClash, CurvedBodiesLikeFinePolygons) {
  std::mt19937 random(5);
  std::uniform_real_distribution<double> angle(-kPi, kPi), shift(-15, 15), size(2, 10);
  int overlaps = 0;
  for (int i = 0; i < 500 && !HasFailure(); ++i) {
    SCOPED_TRACE(i);
    CurvedBodies model;
    auto clash = model.Make();
    Polygon fine[2];
    for (int k = 0; k < 2; ++k) {
      // A frame of its own for each body; every other one is seen from below.
      const double a = angle(random), side = (i + k) % 2 ? 1 : -1;
      // The side differs between k = 0 and k = 1 for any i, so one body's plane has its normal
      // upwards and the other's downwards. The first axis is turned by a; the second is square to
      // it and flipped by the side.
      VekPlane* const plane = model.factory->CreatePlane(
          VekMathPlane(VekMathPoint(shift(random) / 2, 1, 0), VekMathVector(std::cos(a), std::sin(a), 0),
                       VekMathVector(-side * std::sin(a), side * std::cos(a), 0)));
      const double turn = angle(random);
      const VekMathTransformation2D placement(
          VekMath2x2Matrix(std::cos(turn), -std::sin(turn), std::sin(turn), std::cos(turn)),
          VekMathVector2D(shift(random) / 2, shift(random) / 2));
      // The kinds run through all 25 pairs every 25 rounds: round 7 takes kind 2 for the first
      // body and 7 / 5 = 1 for the second.
      VekBody* const body = model.MakeBody(model.MakeLoop((k ? i / 5 : i) % 5, size(random), plane));
      ASSERT_TRUE(clash->AddBody(body, k + 1, &placement, 0, true));
      fine[k] = Sample(body, placement);
    }
    clash->Run();
    const PolygonOverlay common(fine[0], fine[1], 1e-3);
    // Left out: what depends on how fine the polygons are.
    const double distance = PolygonOverlay::GetDistance(fine[0], fine[1]);
    if (distance > 0 && distance < 0.1) continue;
    if (common.area > 0 && common.area < 0.05) continue;
    EXPECT_EQ(clash->GetPairClassification(1, 2), common.touches ? VekClash2D::Clash : VekClash2D::Unknown);
    if (!common.touches) continue;
    ++overlaps;
    int areas;
    // A constant part covers small areas and a relative one the sampling of large ones: an area of
    // 100 may differ by 0.12. A NaN from GetRegionArea fails here too, as it is near nothing.
    EXPECT_NEAR(GetRegionArea(*clash, areas), common.area, 0.02 + 1e-3 * common.area);
    EXPECT_EQ(areas, common.areas);
  }
  // Rounds without overlap or near the limits are skipped, so a count guards against a test that
  // compares hardly anything.
  EXPECT_GT(overlaps, 200);
}

// Each segment stands for a piece of the master's outline, and the slave's outline lies where it says.
TEST(ClashSegments, LieOnBothOutlines) {
  std::mt19937 random(6);
  std::uniform_real_distribution<double> shift(-8, 8);
  int measured = 0;
  for (int i = 0; i < 100 && !HasFailure(); ++i) {
    SCOPED_TRACE(i);
    CurvedBodies model;
    auto clash = model.Make();
    const double sagitta = 0.05;
    const VekClashRegionSegmentationOption option(sagitta, 0.2);
    clash->SetOption(&option);
    Polygon fine[2];
    for (int k = 0; k < 2; ++k) {
      const VekMathTransformation2D placement(VekMath2x2Matrix(), VekMathVector2D(shift(random), shift(random)));
      VekBody* const body = model.MakeBody(model.MakeLoop((k ? i / 5 : i) % 5, 8, model.plane));
      ASSERT_TRUE(clash->AddBody(body, k + 1, &placement, 1, true));
      fine[k] = Sample(body, placement);
    }
    // Which body is the master is the caller's choice.
    const int master = i % 2;
    VekRawCollint first, second;
    // The master's tag goes first: even rounds give 1 and 2, odd ones 2 and 1.
    first.Append(master + 1), second.Append(2 - master);
    clash->SetBodyPairFilter(first, second);
    clash->Run();
    for (clash->BeginningRegion(); clash->NextRegion();) {
      VekClash2DClashRegion* region = nullptr;
      ASSERT_TRUE(clash->GetRegion(region));
      const std::unique_ptr<VekClash2DClashRegion> own(region);
      EXPECT_EQ(region->GetNumberOfPenetrations(), 0);
      EXPECT_EQ(region->IsFirstBodyMaster(), master == 0);
      double chords = 0, allChords, border;
      region->GetMasterLengths(allChords, border);
      VekMathPoint2D point;
      VekMathDirection2D normal;
      double chord, piece, distance;
      for (region->InitSegmentIterator(); region->NextSegment(); ++measured) {
        ASSERT_TRUE(region->GetSegment(point, normal, chord, piece, distance));
        constexpr double kPolygon = 5e-3;  // how far the fine polygons are from the curves
        // A segment is a chord, so its point may be off the master's curve by the sagitta, besides
        // the error of the polygon: 0.055 in all. The distance is measured to the slave's curve
        // itself, which leaves just the polygon's 0.005 below.
        EXPECT_LE(PolygonOverlay::GetDistance(point, fine[master]), sagitta + kPolygon);
        EXPECT_LE(PolygonOverlay::GetDistance(point + distance * normal, fine[1 - master]), kPolygon);
        EXPECT_GE(piece, chord * (1 - 1e-9));
        chords += chord;
      }
      EXPECT_NEAR(chords, allChords, 1e-9 * chords);
      EXPECT_GE(border, allChords * (1 - 1e-9));
    }
  }
  EXPECT_GT(measured, 500);
}

TEST(ClashSegments, AreWholeSidesWithoutALargestLength) {
  ClashBodies model;
  auto clash = model.Make();
  const VekClashRegionSegmentationOption option(0.05, 0);
  clash->SetOption(&option);
  clash->AddBody(model.MakeBody(Polygon{{0, 0}, {9, 0}, {9, 9}, {0, 9}}), 1, nullptr, 1, true);
  clash->AddBody(model.MakeBody(Polygon{{4, 4}, {13, 4}, {13, 13}, {4, 13}}), 2, nullptr, 1, true);
  clash->Run();
  clash->BeginningRegion();
  VekClash2DClashRegion* region = nullptr;
  ASSERT_TRUE(clash->NextRegion() && clash->GetRegion(region));
  const std::unique_ptr<VekClash2DClashRegion> own(region);
  // The squares share the one from (4, 4) to (9, 9). Two of its sides belong to the first body, x
  // = 9 and y = 9, and each makes one segment.
  EXPECT_EQ(region->GetNumberOfSegments(), 2);
}

// The waves of a corrugated edge may pass a chord wherever that is looked at.
TEST(ClashSegments, FollowTheWavesOfAnEdge) {
  for (const int waves : {4, 12, 32}) {
    CurvedBodies model;
    auto clash = model.Make();
    const VekClashRegionSegmentationOption option(0.05, 0);
    clash->SetOption(&option);
    VekPlane* const plane = model.plane;
    clash->AddBody(model.MakeBody({MakeSine(model.factory, plane, 2 * waves, 2), model.Line(plane, 100, 0, 100, -10),
                                   model.Line(plane, 100, -10, 0, -10), model.Line(plane, 0, -10, 0, 0)}),
                   1, nullptr, 0, true);
    clash->AddBody(model.MakeBody(Polygon{{-5, -5}, {105, -5}, {105, 20}, {-5, 20}}), 2, nullptr, 0, true);
    clash->Run();
    clash->BeginningRegion();
    VekClash2DClashRegion* region = nullptr;
    ASSERT_TRUE(clash->NextRegion() && clash->GetRegion(region));
    const std::unique_ptr<VekClash2DClashRegion> own(region);
    // More than 8 segments for each wave: over 32 for 4 waves, over 256 for 32. Chords from one
    // crossing of the axis to the next would give only about 2.
    EXPECT_GT(region->GetNumberOfSegments(), 8 * waves);
  }
}

// A polygon with its corners on a disc lies in it, also when its sides are too short to be told from the arcs.
TEST(PlanarClash, PolygonInItsDisc) {
  for (const int corners : {10, 100, 400})
    for (const double noise : {0.0, 3e-4}) {
      CurvedBodies model;
      auto clash = model.Make();
      Polygon polygon;
      for (int i = 0; i < corners; ++i) {
        const double angle = 2 * kPi * i / corners;
        // The noise moves the polygon aside, so corners on the right stand out of the disc by up
        // to 3e-4. With 400 corners a side is only about 0.157 long, and the arc rises over it by
        // 10 * (1 - cos(pi / 400)), about 3.1e-4, which is hardly more than the noise.
        polygon.emplace_back(10 * std::cos(angle) + noise, 10 * std::sin(angle));
      }
      clash->AddBody(model.MakeBody(model.MakeLoop(0, 10, model.plane)), 1, nullptr, 1, true);
      clash->AddBody(model.MakeBody(polygon), 2, nullptr, 1, true);
      clash->Run();
      EXPECT_EQ(clash->GetClassification(), VekClash2D::ContainedAbutting) << corners << ", noise " << noise;
    }
}

// The ends of the plate lie on the chords of the slot's arcs, whichever way these run.
TEST(PlanarClash, PlateInASlotWhereverItTurns) {
  CurvedBodies model;
  auto clash = model.Make();
  // A slot of size 15 has round ends of radius 5 around (-10, 0) and (10, 0). The plate's corners
  // at x = -10 and 10 and y = -5 and 5 are therefore where its straight sides meet the arcs.
  clash->AddBody(model.MakeBody(model.MakeLoop(1, 15, model.plane)), 1, nullptr, 1, true);
  clash->AddBody(model.MakeBody(Polygon{{-10, -5}, {10, -5}, {10, 5}, {-10, 5}}), 2, nullptr, 1, true);
  const double turns[][4] = {{1, 0, 0, 1}, {0, -1, 1, 0}, {-1, 0, 0, -1}, {0, 1, -1, 0}};
  for (const auto& t : turns) {
    const VekMathTransformation2D placement(VekMath2x2Matrix(t[0], t[1], t[2], t[3]), VekMathVector2D(0, 0));
    // Both bodies get the same placement, so they keep their position to each other and the answer
    // must not change. The clash is run again without adding them anew.
    for (const int tag : {1, 2}) clash->SetBodyTransformation(tag, &placement, 0);
    clash->Run();
    EXPECT_EQ(clash->GetClassification(), VekClash2D::ContainedAbutting) << t[0] << " " << t[1];
  }
}

TEST(PlanarClash, DiscsTouchInOnePointWhereTheirOutlinesStart) {
  CurvedBodies model;
  std::vector<double> poles, weights;  // around (10, 0) from (5, 0) on
  for (int i = 0; i <= 8; ++i) {
    // A full circle as four rational quadratic arcs. Every other pole lies where two tangents
    // meet, 5 / sqrt(0.5) or about 7.07 from the centre, with weight sqrt(0.5); the others lie on
    // the circle with weight 1. Poles are passed as places, not multiplied by their weights.
    const double angle = kPi + i * kPi / 4, weight = i % 2 ? std::sqrt(0.5) : 1;
    poles.push_back(10 + 5 / weight * std::cos(angle)), poles.push_back(5 / weight * std::sin(angle));
    weights.push_back(weight);
  }
  VekPCurve* const free = model.factory->CreatePNurbs(MakeKnots(2, {0, 0.25, 0.5, 0.75, 1}, {2, 2, 2}), 1, poles.data(),
                                                      weights.data(), model.plane);
  auto clash = model.Make();
  clash->AddBody(model.MakeBody(model.MakeLoop(0, 5, model.plane)), 1, nullptr, 1, true);
  clash->AddBody(model.MakeBody({free}), 2, nullptr, 1, true);
  clash->Run();
  EXPECT_EQ(clash->GetNumberOfRegions(), 0);
  EXPECT_EQ(clash->GetNumberOfClashPoints(), 1);
}

// No piece of the square bounds what they share.
TEST(PlanarClash, HalfDiscInASquareTouchesItInItsCorner) {
  CurvedBodies model;
  auto clash = model.Make();
  clash->AddBody(model.MakeBody(Polygon{{0, 0}, {4, 0}, {4, 4}, {0, 4}}), 1, nullptr, 1, true);
  // The arc runs from (4, 2) over (3, 3) to (2, 2), and the line goes back. Just the corner (4, 2)
  // lies on the square, on its side x = 4.
  clash->AddBody(model.MakeBody({model.factory->CreatePCircle(1, model.At({3, 2}), 0, kPi, model.plane),
                                 model.factory->CreatePLine(model.At({2, 2}), model.At({4, 2}), model.plane)}),
                 2, nullptr, 1, true);
  clash->Run();
  EXPECT_EQ(clash->GetClassification(), VekClash2D::ContainedAbutting);
}

// The strip is one free curve with hundreds of waves, all far higher than it is thick.
TEST(PlanarClash, DiscAtTheEndOfAWavedStrip) {
  CurvedBodies model;
  VekMathSetOfPointsND points(2);
  const auto add = [&](double x, double aside) {
    const double row[] = {x, 6 * std::sin(0.1 * x) + aside};
    points.AddPoint(row);
  };
  constexpr int kWaves = 201;
  // The lower side goes right in steps of 5, the upper one comes back in steps of 2.5 from the
  // same x: 5 * 402 = 2.5 * 804 = 2010. Both ends of the strip are 1 high.
  for (int i = 0; i <= 2 * kWaves; ++i) add(5 * i, -0.5);
  for (int i = 4 * kWaves; i >= 0; --i) add(2.5 * i, 0.5);
  // The first point is added again to close the curve.
  add(0, -0.5);
  auto clash = model.Make();
  clash->AddBody(model.MakeBody({model.factory->CreatePSpline(points, 0, 1, model.plane)}), 1, nullptr, 1, true);
  clash->AddBody(model.MakeBody(model.MakeLoop(0, 3, model.plane)), 2, nullptr, 1, true);
  clash->Run();
  EXPECT_EQ(clash->GetNumberOfRegions(), 1);
}

// A long free bar lies across the teeth of a comb with free flanks. Each flank is intersected with what lies beside it.
TEST(PlanarClash, CrossesALongFreeCurveInProportionToItsLength) {
  const auto measure = [](int teeth) {
    CurvedBodies model;
    const auto makeSpline = [&](const Polygon& places) {
      VekMathSetOfPointsND points(2);
      for (const VekMathPoint2D& place : places) {
        const double row[] = {place[0], place[1]};
        points.AddPoint(row);
      }
      return model.factory->CreatePSpline(points, 0, 1, model.plane);
    };
    const auto line = [&](double x0, double y0, double x1, double y1) {
      return model.Line(model.plane, x0, y0, x1, y1);
    };
    const double end = 4 * teeth;
    std::vector<VekPCurve*> comb;
    Polygon side;
    for (int i = 0; i < teeth; ++i) {
      const double x = 4 * i;
      // A tooth is 2 wide at its ends and 1.6 at half its height, where the bar's waved side
      // crosses it, at about 15. The order is up one flank, over the top, down the other and along
      // the gap to the next tooth.
      comb.insert(comb.end(), {makeSpline({{x, 0}, {x + 0.2, 15}, {x, 30}}), line(x, 30, x + 2, 30),
                               makeSpline({{x + 2, 30}, {x + 1.8, 15}, {x + 2, 0}}), line(x + 2, 0, x + 4, 0)});
    }
    comb.insert(comb.end(), {line(end, 0, end, -5), line(end, -5, 0, -5), line(0, -5, 0, 0)});
    for (int i = 0; i <= teeth; ++i) side.emplace_back(4 * i - 1, 15 + 0.5 * std::sin(i));
    auto clash = model.Make();
    const VekClashRegionSegmentationOption option;  // no depths
    clash->SetOption(&option);
    clash->AddBody(model.MakeBody(comb), 0, nullptr, 0, true);
    clash->AddBody(model.MakeBody({makeSpline(side), line(end - 1, side.back()[1], end - 1, 40),
                                   line(end - 1, 40, -1, 40), line(-1, 40, -1, side[0][1])}),
                   1, nullptr, 0, true);
    const double time = TimeOf([&] { clash->Run(); });
    EXPECT_EQ(clash->GetNumberOfRegions(), teeth);
    return time;
  };
  // The second run has ten times the teeth, for which quadratic work would take about 100 times as
  // long.
  EXPECT_TRUE(GrowsWithin(25, measure, 200, 2000));
}

// A board has a sawn edge of thousands of teeth. Each segment of the other one finds the tooth above it.
TEST(PlanarClash, SegmentsFindTheToothAboveThem) {
  const auto measure = [](int teeth) {
    const double length = 10 * teeth;
    Polygon saw;
    // Even points are tips at y = 2, odd ones roots at y = 0. The other board begins at y = -1,
    // below all roots, so that the two overlap in one piece.
    for (int i = 0; i <= 2 * teeth; ++i) saw.emplace_back(5 * i, i % 2 ? 0 : 2);
    saw.emplace_back(length, -30), saw.emplace_back(0, -30);
    ClashBodies model;
    auto clash = model.Make();
    // The second value shrinks as teeth are added, so that the number of segments keeps up with
    // them: more than one for each tooth is expected below.
    const VekClashRegionSegmentationOption option(0.1, 0.7 / teeth);
    clash->SetOption(&option);
    clash->AddBody(model.MakeBody({{-5, -1}, {length + 5, -1}, {length + 5, 40}, {-5, 40}}), 0, nullptr, 0, true);
    clash->AddBody(model.MakeBody(saw), 1, nullptr, 0, true);
    const double time = TimeOf([&] { clash->Run(); });
    VekClash2DClashRegion* found = nullptr;
    clash->BeginningRegion();
    if (!clash->NextRegion() || !clash->GetRegion(found)) return time;
    const std::unique_ptr<VekClash2DClashRegion> region(found);
    EXPECT_GT(region->GetNumberOfSegments(), teeth);
    VekMathPoint2D point;
    VekMathDirection2D normal;
    double chord, border, distance;
    while (region->NextSegment()) {
      region->GetSegment(point, normal, chord, border, distance);
      // The saw stands 1 above the segments at its roots, x = 5, 15 and so on, and rises by 2 over
      // 5 to either side. At x = 7 that is 1 + 0.4 * 2 = 1.8, at a tip 1 + 0.4 * 5 = 3.
      EXPECT_NEAR(distance, 1 + 0.4 * std::fabs(std::remainder(point[0] - 5, 10)), 1e-6);
    }
    return time;
  };
  EXPECT_TRUE(GrowsWithin(20, measure, 1000, 6000));
}
