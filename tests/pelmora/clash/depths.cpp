// How deep bodies are in each other, measured again on their outlines.
#include <gtest/gtest.h>

#include <ctime>
#include <numbers>
#include <optional>
#include <random>

#include "CurvedBodies.h"
#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "PolygonOverlay.h"
#include "VekEdge.h"
#include "VekMathDirection2D.h"
#include "VekMathSetOfPointsND.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "pelmora/clash/VekClash2DClashRegion.h"
#include "pelmora/clash/VekClashRegionPenetrationOption.h"

namespace {

Polygon MakeConvex(std::mt19937& random, int corners, double x, double y, double size) {
  std::uniform_real_distribution<double> shift(0, 0.9);
  Polygon polygon;
  for (int i = 0; i < corners; ++i) {
    const double angle = 2 * std::numbers::pi * (i + shift(random)) / corners;
    polygon.emplace_back(x + size * std::cos(angle), y + size * std::sin(angle));
  }
  return polygon;
}

// The shortest way that parts two convex polygons is square to a side of one of them. None when the corner that has to
// go farthest already lies behind the other body: the region alone does not tell then.
std::optional<double> GetShortestWayOut(const Polygon& a, const Polygon& b) {
  double shortest = HUGE_VAL;
  bool isInside = false;
  for (const auto& [one, other] : {std::pair(&a, &b), std::pair(&b, &a)})
    for (size_t i = 0; i < one->size(); ++i) {
      const auto getDepth = [&, from = (*one)[i], to = (*one)[(i + 1) % one->size()]](const VekMathPoint2D& p) {
        return VekMathDirection2D(to - from) ^ (p - from);
      };
      const auto deepest = std::max_element(other->begin(), other->end(),
                                            [&](const auto& p, const auto& q) { return getDepth(p) < getDepth(q); });
      if (getDepth(*deepest) >= shortest) continue;
      shortest = getDepth(*deepest);
      isInside = true;
      for (size_t j = 0; j < one->size(); ++j)
        isInside = isInside && (((*one)[(j + 1) % one->size()] - (*one)[j]) ^ (*deepest - (*one)[j])) > 0;
    }
  return isInside ? std::optional(shortest) : std::nullopt;
}

// The penetrations of the only region, each measured again.
std::vector<double> GetDepths(VekClash2D& clash, const Polygon& a, const Polygon& b) {
  std::vector<double> depths;
  VekClash2DClashRegion* region = nullptr;
  clash.BeginningRegion();
  if (!clash.NextRegion() || !clash.GetRegion(region)) return depths;
  const std::unique_ptr<VekClash2DClashRegion> own(region);
  VekEdge* edge;
  VekCrvParam param;
  VekMathPoint2D point;
  VekMathDirection2D direction;
  double depth;
  for (region->BeginningPenetration(); region->NextPenetration();) {
    EXPECT_TRUE(region->GetCurrentPenetration(edge, param, point, direction, depth));
    EXPECT_LE(PolygonOverlay::GetDistance(point, a), 1e-9);
    EXPECT_LE(PolygonOverlay::GetDistance(point + depth * direction, b), 1e-9);
    const VekMathPoint onEdge = edge->GetCurve()->EvalPoint(param);
    EXPECT_LE(point.DistanceTo(VekMathPoint2D(onEdge[0], onEdge[1])), 1e-9);
    depths.push_back(depth);
  }
  return depths;
}

// What the penetrations of the current region tell.
struct Way {
  double depth;
  VekMathVector2D move;
};
std::vector<Way> TellWays(VekClash2D& clash) {
  std::vector<Way> ways;
  VekClash2DClashRegion* region = nullptr;
  if (!clash.GetRegion(region)) return ways;
  const std::unique_ptr<VekClash2DClashRegion> own(region);
  VekEdge* edge;
  VekCrvParam param;
  VekMathPoint2D point;
  VekMathDirection2D direction;
  double depth = 0;
  for (region->BeginningPenetration(); region->NextPenetration();)
    if (region->GetCurrentPenetration(edge, param, point, direction, depth)) ways.push_back({depth, depth * direction});
  return ways;
}

std::vector<double> TellDepths(VekClash2D& clash) {  // of the first region
  std::vector<double> depths;
  clash.BeginningRegion();
  if (clash.NextRegion())
    for (const Way& way : TellWays(clash)) depths.push_back(way.depth);
  return depths;
}

// The first of them; none is -1.
double FindDepth(VekClash2D& clash) {
  const std::vector<double> depths = TellDepths(clash);
  return depths.empty() ? -1 : depths[0];
}

}  // namespace

TEST(ClashDepth, PartsConvexBodies) {
  std::mt19937 random(3);
  std::uniform_real_distribution<double> place(0, 20);
  int compared = 0;
  for (int i = 0; i < 3000 && !HasFailure(); ++i) {
    SCOPED_TRACE(i);
    const Polygon a = MakeConvex(random, 3 + i % 20, 0, 0, 10);
    const Polygon b = MakeConvex(random, 3 + i % 17, place(random), place(random), 2 + i % 9);
    const std::optional<double> expected = GetShortestWayOut(a, b);
    constexpr double kDeep = 3;  // the way out may then lead through sides that are no border of the region
    if (!expected || *expected < 2e-3 || *expected > kDeep) continue;
    ClashBodies model;
    auto clash = model.Make();
    clash->AddBody(model.MakeBody(a), 1, nullptr, 1, true);
    clash->AddBody(model.MakeBody(b), 2, nullptr, 1, true);
    clash->Run();
    const std::vector<double> depths = GetDepths(*clash, a, b);
    ASSERT_FALSE(depths.empty());
    for (const double depth : depths) EXPECT_NEAR(depth, *expected, 2e-6);
    ++compared;

    // The largest depth that is allowed decides whether the run ends early.
    EXPECT_TRUE(clash->SetMaxPenetrationDepth(*expected * 1.01));
    clash->Run();
    EXPECT_EQ(clash->GetClassification(), VekClash2D::Clash);
    clash->SetMaxPenetrationDepth(*expected * 0.99);
    clash->Run();
    EXPECT_EQ(clash->GetClassification(), *expected > 2e-3 ? VekClash2D::MaxDepthExceeded : VekClash2D::Clash);
  }
  EXPECT_GT(compared, 200);
}

// Drawings often hold an outline as one curve, with all its corners. The square reaches into the inner corner of the
// angle.
TEST(ClashDepth, PartsOutlinesOfOneCurve) {
  const Polygon angle = {{10, 10}, {60, 10}, {60, 22}, {22, 22}, {22, 50}, {10, 50}},
                square = {{19, 19}, {50, 19}, {50, 40}, {19, 40}};
  for (const short side : {1, -1}) {
    ClashBodies model;
    auto clash = model.Make();
    for (const Polygon* const corners : {&angle, &square}) {
      std::vector<double> knots, poles;
      for (size_t i = 0; i <= corners->size(); ++i) {
        const VekMathPoint2D& corner = (*corners)[i % corners->size()];
        knots.push_back(static_cast<double>(i)), poles.push_back(corner[0]), poles.push_back(corner[1]);
      }
      VekPCurve* const outline =
          model.factory->CreatePNurbs(MakeKnots(1, knots), 0, poles.data(), nullptr, model.plane);
      VekBody* const body = model.factory->CreateBody();
      body->AddDomain(1)->AddEdge(outline, outline->GetStartLimit(), outline->GetEndLimit(), side);
      EXPECT_TRUE(clash->AddBody(body, corners == &square, nullptr, 0, true));
    }
    clash->Run();
    const std::vector<double> depths = GetDepths(*clash, angle, square);
    ASSERT_FALSE(depths.empty());
    EXPECT_NEAR(depths[0], 3 * std::numbers::sqrt2, 1e-9);
  }
}

// A bar that crosses another one completely must leave it sideways, past an edge that is no border of the common area.
TEST(ClashDepth, PartsBarsThatCross) {
  const struct {
    double first[4], second[4];  // least and greatest x, then y
    double turn, expected;       // of the second one, around the origin
  } cases[] = {{{5, 7, -9, 4}, {3, 18, -5, 1}, 0, 4},
               {{-4, 5, 4, 14}, {-2, 2, 0, 15}, 0, 6},
               {{0, 2, -6, 7}, {-10, 3, -1, 13}, std::numbers::pi / 4, std::sqrt(8)}};
  for (const auto& one : cases) {
    const auto makeBar = [](const double* ends, double turn) {
      Polygon bar;
      for (const auto& [x, y] : {std::pair(0, 2), std::pair(1, 2), std::pair(1, 3), std::pair(0, 3)})
        bar.emplace_back(ends[x] * std::cos(turn) - ends[y] * std::sin(turn),
                         ends[x] * std::sin(turn) + ends[y] * std::cos(turn));
      return bar;
    };
    ClashBodies model;
    auto clash = model.Make();
    clash->AddBody(model.MakeBody(makeBar(one.first, 0)), 1, nullptr, 1, true);
    clash->AddBody(model.MakeBody(makeBar(one.second, one.turn)), 2, nullptr, 1, true);
    clash->Run();
    EXPECT_NEAR(FindDepth(*clash), one.expected, 1e-6);
  }
}

// Curves have closed forms, too: discs part along the line of their centres, a disc and a wall square to the wall. So
// do a disc and the round end of a slot, though neither end of that way lies on the border of what they share.
TEST(ClashDepth, PartsCurvedBodies) {
  const struct {
    double x, y, radius, expected;
    int kind = 0;
    double size = 10;
  } cases[] = {{13, 0, 5, 2},
               {9, 12, 8, 3},
               {8, 1, 9, 19 - std::sqrt(65)},
               {0, 14, 5, 1},
               {22.5, 7.5, 22.5, 32.5 - std::sqrt(62.5), 1, 30}};
  for (const auto& one : cases) {
    CurvedBodies model;
    auto clash = model.Make();
    clash->AddBody(model.MakeBody(model.MakeLoop(one.kind, one.size, model.plane)), 1, nullptr, 1, true);
    const VekMathTransformation2D aside(VekMath2x2Matrix(), VekMathVector2D(one.x, one.y));
    clash->AddBody(model.MakeBody(model.MakeLoop(0, one.radius, model.plane)), 2, &aside, 1, true);
    clash->Run();
    EXPECT_NEAR(FindDepth(*clash), one.expected, 1e-9);
  }
}

// What sits in a notch with a right angle gets out where it touches both sides: they have to be left by two ways that
// are square to each other. So it does when the sides were drawn in many pieces.
TEST(ClashDepth, LeadsOutOfNotches) {
  Polygon whole = {{0, 0}, {-30, 30}, {-30, -30}, {30, -30}, {30, 30}}, fine = whole;
  constexpr int kPieces = 1000;
  for (int i = 1; i < kPieces; ++i) {
    const double at = 30. * i / kPieces;
    fine.insert(fine.begin() + i, VekMathPoint2D(-at, at)), fine.emplace_back(30 - at, 30 - at);
  }
  for (const auto& [block, isDisc, x] : {std::tuple(&whole, true, 0.),
                                         {&whole, true, 1.},
                                         {&whole, false, 0.},
                                         {&whole, false, 1.},
                                         {&fine, false, 1.}}) {
    SCOPED_TRACE(testing::Message() << block->size() << " " << isDisc << " " << x);
    constexpr double kSize = 4, kHeight = 2;  // radius, or half of a square
    CurvedBodies model;
    auto clash = model.Make();
    clash->AddBody(model.MakeBody(*block), 1, nullptr, 1, true);
    const VekMathTransformation2D aside(VekMath2x2Matrix(), VekMathVector2D(x, kHeight));
    const Polygon square = {{-kSize, -kSize}, {kSize, -kSize}, {kSize, kSize}, {-kSize, kSize}};
    VekBody* const guest = isDisc ? model.MakeBody(model.MakeLoop(0, kSize, model.plane)) : model.MakeBody(square);
    clash->AddBody(guest, 2, &aside, 1, true);
    clash->Run();
    const double reach = isDisc ? kSize : 2 * kSize / std::sqrt(2);
    const double ways[] = {reach - (kHeight - x) / std::sqrt(2), reach - (kHeight + x) / std::sqrt(2)};
    EXPECT_NEAR(FindDepth(*clash), std::hypot(ways[0], ways[1]), 1e-6);
  }
}

// A disc about the inner corner of an angle reaches as deep into both legs: neither can be left alone.
TEST(ClashDepth, LeadsOutOfBothLegsOfAnAngle) {
  constexpr double kRadius = 10;
  for (const double side : {1., -1.}) {  // the angle, and its mirror image
    CurvedBodies model;
    Polygon angle = {{-20, 0}, {20, 0}, {20, 10}, {-10, 10}, {-10, 30}, {-20, 30}};
    for (VekMathPoint2D& corner : angle) corner = VekMathPoint2D(side * corner[0], corner[1]);
    auto clash = model.Make();
    clash->AddBody(model.MakeBody(angle), 1, nullptr, 0, true);
    const VekSurParam corner = model.On(model.plane, side * -10, 10);
    clash->AddBody(model.MakeBody({model.factory->CreatePCircle(kRadius, corner, model.plane)}), 2, nullptr, 0, true);
    clash->Run();
    EXPECT_NEAR(FindDepth(*clash), kRadius * std::sqrt(2), 1e-6) << side;
  }
}

// A corner that comes to lie in that of an angle, wherever they are drawn: sides of both then lie on each other.
TEST(ClashDepth, LeadsACornerIntoAnAngle) {
  for (int i = 0; i < 20; ++i) {
    CurvedBodies model;
    Polygon angle = {{0, 0}, {40, 0}, {40, 10}, {10, 10}, {10, 30}, {0, 30}}, guest = {{0, 0}, {30, 0}, {0, 30}};
    for (VekMathPoint2D& corner : angle) corner = corner + VekMathVector2D(0.37 * i - 8.15, 8.15);
    for (VekMathPoint2D& corner : guest) corner = corner + VekMathVector2D(0.37 * i - 17.04, 17.04);
    auto clash = model.Make();
    clash->AddBody(model.MakeBody(guest), 1, nullptr, 0, true);
    clash->AddBody(model.MakeBody(angle), 2, nullptr, 0, true);
    clash->Run();
    EXPECT_NEAR(FindDepth(*clash), std::hypot(18.89, 1.11), 1e-6) << i;
  }
}

// A rounded corner gets into a rounded angle. Both arcs lie beside the common area.
TEST(ClashDepth, LeadsARoundedCornerIntoARoundedAngle) {
  CurvedBodies model;
  VekPlane* const on = model.plane;
  auto clash = model.Make();
  clash->AddBody(
      model.MakeBody({model.Line(on, 0, 0, 0, -6), model.Line(on, 0, -6, -1, -6), model.Line(on, -1, -6, -1, -3),
                      model.factory->CreatePCircle(2, model.On(on, -3, -3), 0, kPi / 2, on),
                      model.Line(on, -3, -1, -8, -1), model.Line(on, -8, -1, -8, 0), model.Line(on, -8, 0, 0, 0)}),
      1, nullptr, 0, true);
  clash->AddBody(model.MakeBody({model.Line(on, -7, -6, 2, -6), model.Line(on, 2, -6, 2, 0),
                                 model.factory->CreatePCircle(1, model.On(on, 1, 0), 0, kPi / 2, on),
                                 model.Line(on, 1, 1, -7, 1), model.Line(on, -7, 1, -7, -6)}),
                 2, nullptr, 0, true);
  clash->Run();
  EXPECT_NEAR(FindDepth(*clash), 4, 1e-6);  // the centres are 5 apart
}

// The round end of a slot gets into a wider arc of which only a part turns with it, until a corner meets the far side.
TEST(ClashDepth, LeadsARoundEndIntoAnOpenRing) {
  CurvedBodies model;
  VekPlane* const on = model.plane;
  VekBody* const ring = model.factory->CreateBody();
  VekDomain* const wire = ring->AddDomain(1);
  const auto add = [&](VekPCurve* curve, short sense) {
    wire->AddEdge(curve, curve->GetStartLimit(), curve->GetEndLimit(), sense);
  };
  const double from = kPi / 6, to = 5 * kPi / 3;
  const auto addEnd = [&](double angle, double first, double last) {
    const double x = std::cos(angle), y = std::sin(angle);
    add(model.Line(on, first * x, first * y, last * x, last * y), 1);
  };
  add(model.factory->CreatePCircle(5, model.On(on, 0, 0), from, to, on), 1), addEnd(to, 5, 2);
  add(model.factory->CreatePCircle(2, model.On(on, 0, 0), from, to, on), -1), addEnd(from, 2, 5);
  auto clash = model.Make();
  clash->AddBody(ring, 1, nullptr, 0, true);
  clash->AddBody(model.MakeBody({model.Line(on, -2, -4, 5, -4),
                                 model.factory->CreatePCircle(1, model.On(on, 5, -3), -kPi / 2, kPi / 2, on),
                                 model.Line(on, 5, -2, -2, -2),
                                 model.factory->CreatePCircle(1, model.On(on, -2, -3), kPi / 2, 3 * kPi / 2, on)}),
                 2, nullptr, 0, true);
  clash->Run();
  const double y = std::sqrt(3) - 4, x = std::sqrt(1 - (y + 3) * (y + 3)) - 2;  // the centres end up 1 apart
  EXPECT_NEAR(FindDepth(*clash), std::hypot(x, y), 1e-6);
}

// All ways out of one area are equally long: an arc that only comes near after the move is not among them.
TEST(ClashDepth, IsOneForAllWaysOut) {
  CurvedBodies model;
  VekPlane* const on = model.plane;
  const auto makeArc = [&](double radius) {
    return model.factory->CreatePCircle(radius, model.On(on, 3, -2), 0.3, 0.3 + kPi / 2, on);
  };
  auto clash = model.Make();
  clash->AddBody(model.MakeBody(Polygon{{0, 0}, {5, 0}, {5, 1}, {3, 1}, {3, 6}, {2, 6}, {2, 1}, {0, 1}}), 1, nullptr, 0,
                 true);
  VekBody* const arch = model.factory->CreateBody();
  VekDomain* const wire = arch->AddDomain(1);
  const auto add = [&](VekPCurve* curve, short sense) {
    wire->AddEdge(curve, curve->GetStartLimit(), curve->GetEndLimit(), sense);
  };
  const auto addEnd = [&](double angle, double from, double to) {
    add(model.Line(on, 3 + from * std::cos(angle), -2 + from * std::sin(angle), 3 + to * std::cos(angle),
                   -2 + to * std::sin(angle)),
        1);
  };
  add(makeArc(5), 1), addEnd(0.3 + kPi / 2, 5, 2), add(makeArc(2), -1), addEnd(0.3, 2, 5);
  clash->AddBody(arch, 2, nullptr, 0, true);
  clash->Run();
  const std::vector<double> depths = TellDepths(*clash);
  ASSERT_FALSE(depths.empty());
  const double x = 5 * std::sin(0.3), y = 3 - 2 * std::cos(0.3);  // both corners at one end come to lie on a side
  for (const double depth : depths) EXPECT_NEAR(depth, std::hypot(x, y), 1e-5);
}

// The body around a hole ends nowhere: nothing leads past its outline. A plug that is too wide is pressed in, and only
// as deep as it reaches into each wall.
TEST(ClashDepth, LeadsBackIntoHoles) {
  Polygon hexagon;
  for (int i = 0; i < 6; ++i) hexagon.emplace_back(7 + 2 * std::cos(i * kPi / 3), -0.5 + 2 * std::sin(i * kPi / 3));
  const struct {
    Polygon plug;
    double size, largest, expected;  // of the hole; the largest depth that is allowed
  } cases[] = {{{{-0.5, 1}, {4.5, 1}, {4.5, 3}, {-0.5, 3}}, 4, 1.5, 0.5},
               {hexagon, 8, 0, std::hypot(1, 0.5 + std::sqrt(3))}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.size);
    ClashBodies model;
    auto clash = model.Make();
    const Polygon hole = {{0, 0}, {one.size, 0}, {one.size, one.size}, {0, one.size}};
    clash->AddBody(model.MakeBody(one.plug), 1, nullptr, 1, true);
    clash->AddBody(model.MakeBody(hole), 2, nullptr, -1, true);
    clash->SetMaxPenetrationDepth(one.largest);
    clash->Run();
    EXPECT_EQ(clash->GetClassification(), VekClash2D::Clash);
    EXPECT_NEAR(FindDepth(*clash), one.expected, 1e-6);
  }
}

// Any move takes a plug deeper into a hole that is too narrow for it. Each corner that reaches into a side leaves it by
// the shortest way, which is square to the side.
TEST(ClashDepth, TellsHowDeepCornersReachIntoTheSidesOfAHole) {
  const Polygon hole = {{10.89, 2.55}, {7.55, 7.67},   {3.87, 9.67},   {-1.69, 9.73}, {-6.81, 6.4},  {-9.1, 1.92},
                        {-9.1, -2.2},  {-7.03, -5.72}, {-3.78, -6.89}, {2.83, -7.12}, {5.09, -6.02}, {9.53, -5.04}},
                plug = {{8.79, 1.22},  {5.6, 6.39},    {-0.06, 6.64},  {-3.78, 7.78}, {-5.63, 2.56},
                        {-6.3, -2.83}, {-4.58, -8.84}, {-1.21, -6.05}, {5.92, -6.75}, {5.38, -3.33}};
  ClashBodies model;
  auto clash = model.Make();
  clash->AddBody(model.MakeBody(hole), 0, nullptr, -1, true), clash->AddBody(model.MakeBody(plug), 1, nullptr, 0, true);
  clash->Run();
  std::vector<double> depths;
  for (clash->BeginningRegion(); clash->NextRegion();) depths.push_back(TellWays(*clash).at(0).depth);
  std::ranges::sort(depths);
  ASSERT_EQ(depths.size(), 2);
  EXPECT_NEAR(depths[0], PolygonOverlay::GetDistance(plug[8], hole), 1e-6);
  EXPECT_NEAR(depths[1], PolygonOverlay::GetDistance(plug[6], hole), 1e-6);
}

// A plate that reaches into one wall of a slot must not leave it by way of the other wall, which it did not touch. All
// sides consist of short edges, so that only few of them are near.
TEST(ClashDepth, DoesNotLeadIntoTheOppositeWall) {
  const auto cut = [](const Polygon& sides) {
    constexpr int kParts = 50;
    Polygon all;
    for (size_t i = 0; i < sides.size(); ++i)
      for (int k = 0; k < kParts; ++k)
        all.push_back(sides[i] + k / double{kParts} * (sides[(i + 1) % sides.size()] - sides[i]));
    return all;
  };
  const Polygon plate = cut({{0, 0}, {10, 0}, {10, 10}, {0, 10}});
  for (const double gap : {0.5, 1.5})
    for (const bool isPlateFirst : {true, false}) {
      ClashBodies model;
      const double wall = 10 + gap;
      const Polygon slot = cut({{-5, -9}, {20, -9}, {20, 4}, {wall, 4}, {wall, -5}, {1, -5}, {1, 4}, {-5, 4}});
      auto clash = model.Make();
      clash->AddBody(model.MakeBody(isPlateFirst ? plate : slot), 1, nullptr, 0, true);
      clash->AddBody(model.MakeBody(isPlateFirst ? slot : plate), 2, nullptr, 0, true);
      clash->Run();
      EXPECT_NEAR(FindDepth(*clash), gap < 1 ? 4 : 1, 1e-6) << gap << " " << isPlateFirst;
    }
}

// A plate hangs 2 deep in the ceiling of a bracket, and its foot is 1 above the floor: it can't get out downwards,
// whether the floor or the foot is the free curve.
TEST(ClashDepth, DoesNotLeadIntoTheFloor) {
  constexpr int kArcs = 40, kFoot = 10;
  std::vector<double> knots;
  for (int i = 0; i <= kArcs; ++i) knots.push_back(i);
  for (const bool isFloorFree : {true, false}) {
    CurvedBodies model;
    const auto makeCurve = [&](double width, double y, double foot) {
      std::vector<double> poles;
      for (int i = 0; i < kArcs + 3; ++i)
        poles.push_back(width * i / (kArcs + 2)), poles.push_back(i == kFoot ? foot : y);
      return model.factory->CreatePNurbs(MakeKnots(3, knots), 0, poles.data(), nullptr, model.plane);
    };
    const auto makeBody = [&](VekPCurve* first, const Polygon& corners) {
      std::vector<VekPCurve*> loop;
      if (first) loop.push_back(first);
      for (size_t i = 0; i + (first != nullptr) < corners.size(); ++i)
        loop.push_back(
            model.factory->CreatePLine(model.At(corners[i]), model.At(corners[(i + 1) % corners.size()]), model.plane));
      return model.MakeBody(loop);
    };
    const Polygon bracket = {{200, 0}, {200, 40}, {150, 40}, {150, 60}, {220, 60}, {220, -30}, {0, -30}, {0, 0}},
                  plate = {{180, 20}, {180, 30}, {195, 30}, {195, 42}, {155, 42}, {155, 39}, {0, 39}, {0, 20}};
    Polygon footed = plate;
    footed.insert(footed.end(), {{40, 20}, {50, 1}, {60, 20}});
    auto clash = model.Make();
    clash->AddBody(makeBody(isFloorFree ? makeCurve(200, 0, 0) : nullptr, bracket), 1, nullptr, 0, true);
    clash->AddBody(isFloorFree ? makeBody(nullptr, footed) : makeBody(makeCurve(180, 20, -8.5), plate), 2, nullptr, 0,
                   true);
    clash->Run();
    EXPECT_GT(FindDepth(*clash), 4) << isFloorFree;
  }
}

// Discs of one radius in one place, and in the round end of a slot, wherever their outline starts.
TEST(ClashDepth, PartsDiscsFromWhatTheyFill) {
  CurvedBodies model;
  for (const int kind : {0, 1})
    for (const double start : {0.0, 1.0, kPi / 2, kPi}) {
      const VekSurParam centre = model.On(model.plane, kind == 0 ? 0 : -20, 0);
      auto clash = model.Make();
      clash->AddBody(model.MakeBody({model.factory->CreatePCircle(10, centre, start, start + 2 * kPi, model.plane)}), 1,
                     nullptr, 1, true);
      clash->AddBody(model.MakeBody(model.MakeLoop(kind, kind == 0 ? 10 : 30, model.plane)), 2, nullptr, 1, true);
      clash->Run();
      EXPECT_NEAR(FindDepth(*clash), 20, 1e-3) << kind << " " << start;
    }
}

// They touch it from inside in one place.
TEST(ClashDepth, PartsRoundBodiesFromWhatHoldsThem) {
  CurvedBodies model;
  const auto isParted = [&](const std::vector<VekPCurve*>& inner, VekBody* outer) {
    auto clash = model.Make();
    clash->AddBody(model.MakeBody(inner), 1, nullptr, 1, true);
    clash->AddBody(outer, 2, nullptr, 1, true);
    clash->Run();
    EXPECT_EQ(clash->GetPairClassification(1, 2), VekClash2D::ContainedAbutting);
    return FindDepth(*clash);
  };
  const std::vector<VekPCurve*> disc = {model.factory->CreatePCircle(2, model.On(model.plane, 3, 0), model.plane)},
                                oval = {model.factory->CreatePEllipse(3, 2, kPi / 2, model.On(model.plane, 3, 0), 0,
                                                                      2 * kPi, model.plane)};
  const Polygon plate = {{-9, -9}, {5, -9}, {5, 9}, {-9, 9}};
  EXPECT_NEAR(isParted(disc, model.MakeBody(plate)), 4, 1e-3);
  EXPECT_NEAR(isParted(disc, model.MakeBody(model.MakeLoop(0, 5, model.plane))), 4, 1e-3);
  EXPECT_NEAR(isParted(oval, model.MakeBody(plate)), 4, 1e-3);
  // One that begins opposite the contact.
  const Polygon turned = {{1, -9}, {9, -9}, {9, 9}, {1, 9}};
  const std::vector<VekPCurve*> lying = {
      model.factory->CreatePEllipse(2, 1, 0, model.On(model.plane, 3, 0), 0, 2 * kPi, model.plane)};
  EXPECT_NEAR(isParted(lying, model.MakeBody(turned)), 4, 1e-3);
}

// What touches its surroundings in a corner may leave them square to the wall, and what lies along a wall, by a corner
// of the hole behind it.
TEST(ClashDepth, PartsBodiesFromWhatSurroundsThem) {
  const double turned[] = {std::sqrt(27), 3, std::sqrt(6.75), 1.5};  // sides of 6 and 3, by 30 degrees
  const struct {
    Polygon inner, outer;
    double expected;
  } cases[] = {
      {{{8, 0}, {8 + turned[0], turned[1]}, {8 + turned[0] - turned[3], turned[1] + turned[2]}, {6.5, turned[2]}},
       {{0, 0}, {20, 0}, {20, 10}, {0, 10}},
       turned[1] + turned[2]},
      {{{5.5, 8}, {8.5, 8}, {8.5, 8.75}, {7.75, 8.75}, {7.75, 12}, {6.25, 12}, {6.25, 8.75}, {5.5, 8.75}},
       {{0, 0}, {0, 8}, {6, 8}, {6, 0}},  // a hole
       std::hypot(2.5, 4)}};
  for (const auto& one : cases)
    for (const bool isInnerFirst : {true, false}) {
      SCOPED_TRACE(testing::Message() << one.expected << " " << isInnerFirst);
      ClashBodies model;
      auto clash = model.Make();
      clash->AddBody(model.MakeBody(isInnerFirst ? one.inner : one.outer), 1, nullptr, 1, true);
      clash->AddBody(model.MakeBody(isInnerFirst ? one.outer : one.inner), 2, nullptr, 1, true);
      clash->Run();
      EXPECT_EQ(clash->GetClassification(), VekClash2D::ContainedAbutting);
      EXPECT_NEAR(FindDepth(*clash), one.expected, 1e-6);
    }
}

// Whatever the curves, what is told lies on both outlines.
TEST(ClashDepth, LiesOnBothOutlines) {
  std::mt19937 random(9);
  std::uniform_real_distribution<double> shift(-8, 8);
  int measured = 0;
  for (int i = 0; i < 100 && !HasFailure(); ++i) {
    SCOPED_TRACE(i);
    CurvedBodies model;
    auto clash = model.Make();
    Polygon fine[2];
    for (int k = 0; k < 2; ++k) {
      const VekMathTransformation2D placement(VekMath2x2Matrix(), VekMathVector2D(shift(random), shift(random)));
      VekBody* const body = model.MakeBody(model.MakeLoop((k ? i / 5 : i) % 5, 8, model.plane));
      ASSERT_TRUE(clash->AddBody(body, k + 1, &placement, 1, true));
      fine[k] = Sample(body, placement);
    }
    clash->Run();
    for (clash->BeginningRegion(); clash->NextRegion();) {
      VekClash2DClashRegion* region = nullptr;
      ASSERT_TRUE(clash->GetRegion(region));
      const std::unique_ptr<VekClash2DClashRegion> own(region);
      VekEdge* edge;
      VekCrvParam param;
      VekMathPoint2D point;
      VekMathDirection2D direction;
      double depth;
      EXPECT_GT(region->GetNumberOfPenetrations(), 0);
      for (region->BeginningPenetration(); region->NextPenetration(); ++measured) {
        ASSERT_TRUE(region->GetCurrentPenetration(edge, param, point, direction, depth));
        constexpr double kPolygon = 5e-3;  // how far the fine polygons are from the curves
        EXPECT_LE(PolygonOverlay::GetDistance(point, fine[0]), kPolygon);
        EXPECT_LE(PolygonOverlay::GetDistance(point + depth * direction, fine[1]), kPolygon);
      }
    }
  }
  EXPECT_GT(measured, 50);
}

// A row of rounded tabs on its own copy, moved a little. The way out leads from the tops of the tabs, which lie beside
// the common area, also when two quarters meet there. Thousands of pairs of edges touch after the same move: testing it
// for each takes minutes.
TEST(ClashDepth, LeadsOutOfACopyMovedALittle) {
  constexpr int kTabs = 8;
  constexpr double kWidth = 20, kRadius = 5, kLength = 30;
  const auto measure = [](bool isImported) {
    CurvedBodies model;
    std::vector<VekPCurve*> outline;
    const auto addLine = [&](double x0, double y0, double x1, double y1) {
      const double ends[] = {x0, y0, x1, y1};
      outline.push_back(isImported ? model.factory->CreatePNurbs(MakeKnots(1, {0, 1}), 0, ends, nullptr, model.plane)
                                   : model.Line(model.plane, x0, y0, x1, y1));
    };
    addLine(0, 0, 0, -kLength);
    addLine(0, -kLength, kTabs * kWidth, -kLength);
    addLine(kTabs * kWidth, -kLength, kTabs * kWidth, 0);
    for (int i = kTabs; i > 0; --i) {
      const double right = i * kWidth, middle = right - kRadius, left = middle - kRadius;
      const double poles[] = {right, 0, right, kRadius, middle, kRadius, left, kRadius, left, 0};
      const double weights[] = {1, std::sqrt(0.5), 1};
      if (isImported)
        for (int k = 0; k < 2; ++k)
          outline.push_back(model.factory->CreatePNurbs(MakeKnots(2, {0, 1}), 1, poles + 4 * k, weights, model.plane));
      else
        outline.push_back(model.factory->CreatePCircle(kRadius, model.On(model.plane, middle, 0), 0, kPi, model.plane));
      addLine(left, 0, right - kWidth, 0);
    }
    const VekMathTransformation2D placement(VekMath2x2Matrix(), VekMathVector2D(0.5, 0));
    auto clash = model.Make();
    VekBody* const body = model.MakeBody(outline);
    EXPECT_TRUE(clash->AddBody(body, 1, nullptr, 0, true) && clash->AddBody(body, 2, &placement, 0, true));
    const double time = TimeOf([&] { clash->Run(); });
    EXPECT_NEAR(FindDepth(*clash), kLength + kRadius, 1e-3) << isImported;
    return time;
  };
  EXPECT_TRUE(GrowsWithin(60, measure, false, true));
}

// Sawn edges that lie on each other over their whole length: one common area with thousands of sides.
TEST(ClashDepth, LeadsAcrossALongSeam) {
  constexpr int kTeeth = 2000;
  Polygon saw, board;
  for (int i = 0; i <= 2 * kTeeth; ++i) saw.emplace_back(5 * i, i % 2 ? 0 : 2), board.emplace_back(5 * i, 6);
  saw.emplace_back(10 * kTeeth, 30), saw.emplace_back(0, 30);
  board.emplace_back(10 * kTeeth, -30), board.emplace_back(0, -30);
  ClashBodies model;
  auto clash = model.Make();
  ASSERT_TRUE(clash->AddBody(model.MakeBody(saw), 1, nullptr, 1, true));
  ASSERT_TRUE(clash->AddBody(model.MakeBody(board), 2, nullptr, -1, true));
  EXPECT_LT(TimeOf([&] { clash->Run(); }), 10);
  EXPECT_NEAR(FindDepth(*clash), 6, 1e-6);
}

// A plate stands 1 deep in the floor of a bracket, and 2 deep in its wall, along which it slides upwards.
TEST(ClashDepth, LeadsAlongAWallThatOverlapsAlready) {
  ClashBodies model;
  auto clash = model.Make();
  clash->AddBody(model.MakeBody({{-2, 5}, {15, -1}, {30, 5}, {30, 13}, {-2, 13}}), 1, nullptr, 0, true);
  clash->AddBody(model.MakeBody({{-10, -10}, {40, -10}, {40, 0}, {0, 0}, {0, 20}, {-10, 20}}), 2, nullptr, 0, true);
  clash->Run();
  std::vector<double> depths;
  for (clash->BeginningRegion(); clash->NextRegion();) depths.push_back(TellWays(*clash).at(0).depth);
  ASSERT_EQ(depths.size(), 2u);
  EXPECT_NEAR(std::min(depths[0], depths[1]), 1, 1e-6);
  EXPECT_NEAR(std::max(depths[0], depths[1]), 2, 1e-6);
}

// A plug is 1 too wide on either side of its open slot. Whatever its shape, each wall tells its own depth, and not the
// way out of the mouth.
TEST(ClashDepth, TellsHowDeepAPlugLiesInEachWall) {
  for (const bool isAside : {false, true})
    for (int shape = 0; shape < 4; ++shape) {
      CurvedBodies model;
      const auto arc = [&](double x, double y, double from) {
        return model.factory->CreatePCircle(2, model.At({x, y}), from, from + kPi / 2, model.plane);
      };
      Polygon sides;
      for (int i = 0; i < 32; ++i) sides.emplace_back(5 * std::cos(i * kPi / 16), 5 * std::sin(i * kPi / 16));
      VekBody* const plug = shape == 0   ? model.MakeBody(model.MakeLoop(0, 5, model.plane))
                            : shape == 1 ? model.MakeBody(sides)
                            : shape == 2 ? model.MakeBody({{-5, -5}, {5, -5}, {5, 5}, {-5, 5}})
                                         : model.MakeBody({model.Line(model.plane, -3, -5, 3, -5), arc(3, -3, -kPi / 2),
                                                           model.Line(model.plane, 5, -3, 5, 3), arc(3, 3, 0),
                                                           model.Line(model.plane, 3, 5, -3, 5), arc(-3, 3, kPi / 2),
                                                           model.Line(model.plane, -5, 3, -5, -3), arc(-3, -3, kPi)});
      const double aside = isAside ? 0.3 : 0;
      const VekMathTransformation2D placement(VekMath2x2Matrix(), {aside, 10});
      auto clash = model.Make();
      clash->AddBody(plug, 1, &placement, 0, true);
      clash->AddBody(model.MakeBody({{-20, -10}, {20, -10}, {20, 20}, {4, 20}, {4, 0}, {-4, 0}, {-4, 20}, {-20, 20}}),
                     2, nullptr, 0, true);
      clash->Run();
      std::vector<double> depths;
      for (clash->BeginningRegion(); clash->NextRegion();) depths.push_back(TellWays(*clash).at(0).depth);
      std::ranges::sort(depths);
      ASSERT_EQ(depths.size(), 2u);
      EXPECT_NEAR(depths[0], 1 - aside, 1e-6) << shape;
      EXPECT_NEAR(depths[1], 1 + aside, 1e-6) << shape;
    }
}

// Notched plates that cross at a right angle have hundreds of common areas. Those of bars that cross have one way out;
// notches that one side of a plate just reaches have shorter ones.
TEST(ClashDepth, PartsNotchedPlatesThatCross) {
  constexpr int kNotches = 16;
  constexpr double kHalf = 5. * kNotches, kSide = 100, kNotch = 80, kAside = 3;
  Polygon plates[2];
  for (const double side : {-1., 1.})
    for (int i = 0; i < kNotches; ++i)
      for (const auto& [x, isNotch] : {std::pair(0, 0), {5, 0}, {5, 1}, {10, 1}}) {
        const VekMathPoint2D corner(side * (kHalf - 10 * i - x), side * (kSide - isNotch * kNotch));
        plates[0].push_back(corner), plates[1].emplace_back(kAside - corner[1], 1 + corner[0]);
      }
  ClashBodies model;
  auto clash = model.Make();
  for (const int tag : {0, 1}) clash->AddBody(model.MakeBody(plates[tag]), tag, nullptr, 1, true);
  EXPECT_LT(TimeOf([&] { clash->Run(); }), 60);
  EXPECT_GT(clash->GetNumberOfRegions(), 100);
  double deepest = 0;
  for (clash->BeginningRegion(); clash->NextRegion();) deepest = std::max(deepest, TellWays(*clash).at(0).depth);
  EXPECT_LE(deepest, kHalf + kSide - kAside + 1e-6);  // the way out of all areas at once
}

// Each tooth of a comb overlaps one of the other comb. All of them leave by the same move, which is looked at once.
TEST(ClashDepth, PartsCombsInProportionToTheirTeeth) {
  const auto measure = [](int teeth) {
    Polygon combs[2];
    for (int i = 0; i < teeth; ++i)
      for (const auto& [x, y] : {std::pair(0, 5), {0, 35}, {2, 35}, {2, 5}}) {
        combs[0].emplace_back(4 * i + x, y);
        combs[1].emplace_back(4 * i + 1 + x, 45 - y);
      }
    combs[0].emplace_back(4 * teeth, 0), combs[0].emplace_back(0, 0);
    combs[1].emplace_back(4 * teeth, 45), combs[1].emplace_back(1, 45);
    ClashBodies model;
    auto clash = model.Make();
    for (const int tag : {0, 1}) clash->AddBody(model.MakeBody(combs[tag]), tag, nullptr, 0, true);
    const double time = TimeOf([&] { clash->Run(); });
    EXPECT_EQ(clash->GetNumberOfRegions(), teeth);
    EXPECT_NEAR(FindDepth(*clash), 1, 1e-6);
    return time;
  };
  EXPECT_TRUE(GrowsWithin(30, measure, 100, 800));
}

// A lid that is too wide for its box: after the shortest way out of one wall it has slid along that, and lies deeper in
// the other one.
TEST(ClashDepth, LeadsALidOutOfEachWall) {
  const Polygon box = {{-8, -2}, {8, -2}, {8, 8}, {6, 8}, {6, 0}, {-6, 0}, {-6, 8}, {-8, 8}},
                lid = {{-7, 3}, {6, 3}, {6, 6.5}, {9, 6.5}, {9, 8.5}, {-10, 8.5}, {-10, 6.5}, {-7, 6.5}};
  ClashBodies model;
  auto clash = model.Make();
  clash->AddBody(model.MakeBody(box), 0, nullptr, 0, true), clash->AddBody(model.MakeBody(lid), 1, nullptr, 0, true);
  clash->Run();
  std::vector<double> depths;
  for (clash->BeginningRegion(); clash->NextRegion();)
    if (const std::vector<Way> ways = TellWays(*clash); !ways.empty()) depths.push_back(ways[0].depth);
  std::ranges::sort(depths);
  ASSERT_EQ(depths.size(), 2);
  EXPECT_NEAR(depths[0], 1.5, 1e-6);
  EXPECT_NEAR(depths[1], std::hypot(1, 1.5), 1e-6);
}

// A bracket hangs over the last two teeth of a comb. It leaves the second tooth by the shortest way although that lays
// sides upon each other, and ends on the border of the other common area.
TEST(ClashDepth, LeadsOutBesideOverlapsThatGrow) {
  const Polygon comb = {{0, -2}, {13, -2}, {13, 5.5}, {12, 5.5}, {12, 0}, {9, 0}, {9, 5.5}, {8, 5.5},
                        {8, 0},  {5, 0},   {5, 5.5},  {4, 5.5},  {4, 0},  {1, 0}, {1, 5.5}, {0, 5.5}},
                bracket = {{-4.5, -10}, {0.5, -10}, {0.5, 1.5}, {7, 1.5},
                           {7, 6.5},    {-11, 6.5}, {-11, 1.5}, {-4.5, 1.5}};
  ClashBodies model;
  auto clash = model.Make();
  clash->AddBody(model.MakeBody(comb), 0, nullptr, 0, true);
  clash->AddBody(model.MakeBody(bracket), 1, nullptr, 0, true);
  clash->Run();
  std::vector<double> depths;
  for (clash->BeginningRegion(); clash->NextRegion();) depths.push_back(TellWays(*clash).at(0).depth);
  std::ranges::sort(depths);
  ASSERT_EQ(depths.size(), 2);
  EXPECT_NEAR(depths[0], 3, 1e-6);
  EXPECT_NEAR(depths[1], std::hypot(0.5, 4), 1e-6);
}

// Through slits, the outline of a plate reaches its holes. They part nothing: neither what a bar overlaps beside the
// second hole, nor what it comes to overlap above that.
TEST(ClashDepth, TakesNoSlitForABorder) {
  ClashBodies model;
  auto clash = model.Make();
  clash->AddBody(model.MakeBody({{7, 5.5}, {22, 5.5}, {22, 7}, {7, 7}}), 0, nullptr, 0, true);
  clash->AddBody(model.MakeBody({{0, 0},   {0, 23},     {7, 23},     {7, 10},      {4, 10},    {4, 6},   {10, 6},
                                 {10, 10}, {7.004, 10}, {7.004, 23}, {14, 23},     {14, 8},    {12, 8},  {12, 5},
                                 {18, 5},  {18, 8},     {14.004, 8}, {14.004, 23}, {22.5, 23}, {22.5, 0}}),
                 1, nullptr, 0, true);
  clash->Run();
  EXPECT_NEAR(FindDepth(*clash), 2.5, 1e-6);
}

// A bar overlaps both sides of a slot. It leaves one of them by going deeper into the other, until its top is level
// with that of the plate.
TEST(ClashDepth, LeadsOutAboveAnOverlapThatGrows) {
  ClashBodies model;
  auto clash = model.Make();
  clash->AddBody(model.MakeBody({{7.9, 8}, {9.4, 8}, {9.4, 18}, {7.9, 18}}), 0, nullptr, 0, true);
  clash->AddBody(model.MakeBody({{0, 0},
                                 {20, 0},
                                 {20, 19},
                                 {8.4, 19},
                                 {8.4, 11},
                                 {15, 11},
                                 {15, 5},
                                 {2, 5},
                                 {2, 11},
                                 {8, 11},
                                 {8, 19},
                                 {0, 19}}),
                 1, nullptr, 0, true);
  clash->Run();
  std::vector<double> depths;
  for (clash->BeginningRegion(); clash->NextRegion();) depths.push_back(TellWays(*clash).at(0).depth);
  std::ranges::sort(depths);
  ASSERT_EQ(depths.size(), 2);
  EXPECT_NEAR(depths[0], 0.1, 1e-6);
  EXPECT_NEAR(depths[1], std::hypot(1, 1), 1e-6);
}

// Rounded coordinates make the flanks of a tongue and its groove overlap by less than the resolution. It still leaves
// the groove along them, also where its deepest corner comes to lie beside the bottom.
TEST(ClashDepth, LeadsOutAlongFlanksThatJustFit) {
  const Polygon groove = {{0, 0}, {30, 0}, {30, 100}, {20, 100}, {20, 50}, {10, 50}, {10, 100}, {0, 100}};
  for (const double depth : {0.5, 0.05})
    for (const double turn : {0.1, 0.63})
      for (const double unit : {1e-3, 1e-4, 1e-5}) {
        SCOPED_TRACE(testing::Message() << depth << " deep, turned by " << turn << ", rounded to " << unit);
        const double low = 50 - depth;
        ClashBodies model;
        auto clash = model.Make();
        for (const Polygon& body : {Polygon{{10, low}, {20, low}, {20, 150}, {10, 150}}, groove}) {
          Polygon outline;
          for (const VekMathPoint2D& corner : body)
            outline.emplace_back(unit * std::round((std::cos(turn) * corner[0] - std::sin(turn) * corner[1]) / unit),
                                 unit * std::round((std::sin(turn) * corner[0] + std::cos(turn) * corner[1]) / unit));
          clash->AddBody(model.MakeBody(outline), body.size() > 4, nullptr, 0, true);
        }
        clash->Run();
        EXPECT_NEAR(FindDepth(*clash), depth, 2e-3);
      }
}

// A hook reaches through one side of a trough and lies in its floor. It leaves that side by sliding along the floor
// into the other one: what both have in common there was in both before, though its border has come to lie on the
// hook's.
TEST(ClashDepth, LeadsOutAlongAnOverlapThatGrows) {
  ClashBodies model;
  auto clash = model.Make();
  clash->AddBody(model.MakeBody({{1, 0}, {6, 0}, {6, 1}, {3, 1}, {3, 2}, {6, 2}, {6, 6}, {1, 6}}), 0, nullptr, 0, true);
  clash->AddBody(model.MakeBody({{0, 0}, {5, 0}, {5, 7}, {4, 7}, {4, 1}, {1, 1}, {1, 7}, {0, 7}}), 1, nullptr, 0, true);
  clash->Run();
  std::vector<double> depths;
  for (clash->BeginningRegion(); clash->NextRegion();)
    if (const std::vector<Way> ways = TellWays(*clash); !ways.empty())  // none where outlines only run together
      depths.push_back(ways[0].depth);
  std::ranges::sort(depths);
  ASSERT_EQ(depths.size(), 2);
  EXPECT_NEAR(depths[0], 2, 1e-6);
  EXPECT_NEAR(depths[1], 4, 1e-6);
}

// Two forks lie across each other. A move past the corner of a crossing would only let the same prongs cross beside it.
TEST(ClashDepth, PartsForksAtEachCrossing) {
  const Polygon forks[2] = {{{0, -5}, {8, -5}, {8, 17}, {6, 17}, {6, 0}, {2, 0}, {2, 17}, {0, 17}},
                            {{17, 3}, {17, 11}, {-5, 11}, {-5, 9}, {12, 9}, {12, 5}, {-5, 5}, {-5, 3}}};
  ClashBodies model;
  auto clash = model.Make();
  for (const int tag : {0, 1}) clash->AddBody(model.MakeBody(forks[tag]), tag, nullptr, 0, true);
  clash->Run();
  std::vector<double> depths;
  for (clash->BeginningRegion(); clash->NextRegion();) depths.push_back(TellWays(*clash).at(0).depth);
  std::ranges::sort(depths);
  ASSERT_EQ(depths.size(), 4);
  const double expected[] = {std::hypot(2, 5), std::hypot(2, 5), std::hypot(2, 6), std::hypot(2, 7)};
  for (size_t i = 0; i < 4; ++i) EXPECT_NEAR(depths[i], expected[i], 1e-6);
}

// At the end of a way, a corner of one comb may lie on a corner of the other one.
TEST(ClashDepth, TellsWaysUpToACorner) {
  const Polygon combs[2] = {
      {{17, 4}, {0, 4},  {0, -6}, {1, -6}, {1, 0},   {4, 0},   {4, -6}, {5, -6}, {5, 0},   {8, 0},
       {8, -6}, {9, -6}, {9, 0},  {12, 0}, {12, -6}, {13, -6}, {13, 0}, {16, 0}, {16, -6}, {17, -6}},
      {{6, 20}, {6, 18}, {17, 18}, {17, 15}, {6, 15}, {6, 13}, {17, 13}, {17, 10}, {6, 10},  {6, 8},
       {17, 8}, {17, 5}, {6, 5},   {6, 3},   {17, 3}, {17, 0}, {6, 0},   {6, -2},  {27, -2}, {27, 20}}};
  for (const int first : {0, 1}) {
    ClashBodies model;
    auto clash = model.Make();
    for (const int k : {first, 1 - first}) clash->AddBody(model.MakeBody(combs[k]), k, nullptr, 0, true);
    clash->Run();
    bool isPastCorner = false;
    for (clash->BeginningRegion(); clash->NextRegion();)
      for (const Way& way : TellWays(*clash)) {
        EXPECT_TRUE(std::isfinite(way.depth) && std::isfinite(way.move.Norm()));
        isPastCorner |= std::abs(way.depth - std::hypot(1, 2)) < 1e-6;
      }
    EXPECT_TRUE(isPastCorner);
  }
}

// Two teeth of a rake lie in a slope, and a needle stands just above it. The way off the post beside them leads a
// little upwards: the needle would reach into the slope by 0.005, and what it had there is none of the overlaps beside
// it.
TEST(ClashDepth, KeepsANeedleOutOfASlope) {
  ClashBodies model;
  auto clash = model.Make();
  clash->AddBody(model.MakeBody({{0.5, 4},
                                 {7.2, 4},
                                 {7.2, 1},
                                 {8.7, 1},
                                 {8.7, 4},
                                 {10.1, 4},
                                 {10.1, 1.495},
                                 {10.5, 0.995},
                                 {10.9, 1.495},
                                 {10.9, 4},
                                 {12.3, 4},
                                 {12.3, 0.5},
                                 {13.7, 0.5},
                                 {13.7, 4},
                                 {19, 4},
                                 {19, 5},
                                 {20.5, 5},
                                 {20.5, 9},
                                 {0.5, 9}}),
                 0, nullptr, 0, true);
  clash->AddBody(model.MakeBody({{0, -5}, {30, -5}, {30, 10}, {20, 10}, {20, 0}, {0, 2}}), 1, nullptr, 0, true);
  clash->Run();
  EXPECT_EQ(clash->GetNumberOfRegions(), 3);
  double deepest = 0;
  for (clash->BeginningRegion(); clash->NextRegion();) deepest = std::max(deepest, TellWays(*clash).at(0).depth);
  EXPECT_NEAR(deepest, std::hypot(0.5, 0.005), 1e-6);
}

// In large gratings each crossing of the bars is left past the corner of a bar.
TEST(ClashDepth, PartsGratingsAtEachCrossing) {
  constexpr int kBars = 30, kLength = 6 * kBars + 5;
  Polygon gratings[2];
  for (int i = 0; i < kBars; ++i)
    for (const auto& [x, y] : {std::pair(0, 0), {0, kLength}, {2, kLength}, {2, 0}})
      gratings[0].emplace_back(6 * i + x, y), gratings[1].emplace_back(-y + 6 * kBars, 6 * i + x + 3);
  gratings[0].emplace_back(6 * kBars - 4, -5), gratings[0].emplace_back(0, -5);
  gratings[1].emplace_back(6 * kBars + 5, 6 * kBars - 1), gratings[1].emplace_back(6 * kBars + 5, 3);
  ClashBodies model;
  auto clash = model.Make();
  for (const int tag : {0, 1}) clash->AddBody(model.MakeBody(gratings[tag]), tag, nullptr, 0, true);
  clash->Run();
  EXPECT_EQ(clash->GetNumberOfRegions(), kBars * kBars);
  for (clash->BeginningRegion(); clash->NextRegion();)
    EXPECT_NEAR(TellWays(*clash).at(0).depth, 2 * std::numbers::sqrt2, 1e-6);
}

// A bar lies across the prongs of a rake. All leave it by one move, after which each region tells what touches there,
// not what does so at the other prongs.
TEST(ClashDepth, PartsARakeFromABarInProportionToItsProngs) {
  const auto measure = [](int prongs) {
    Polygon rake;
    for (int i = 0; i < prongs; ++i)
      for (const auto& [x, y] : {std::pair(0, 0), {3, 0}, {3, 20}, {5, 20}}) rake.emplace_back(5 * i + x, y);
    rake.emplace_back(5 * prongs, 30), rake.emplace_back(0, 30);
    ClashBodies model;
    auto clash = model.Make();
    clash->AddBody(model.MakeBody(rake), 0, nullptr, 0, true);
    clash->AddBody(model.MakeBody({{-5, 8}, {5. * prongs + 8, 8}, {5. * prongs + 8, 12}, {-5, 12}}), 1, nullptr, 0,
                   true);
    const double time = TimeOf([&] { clash->Run(); });
    EXPECT_EQ(clash->GetNumberOfRegions(), prongs);
    for (clash->BeginningRegion(); clash->NextRegion();) {
      const std::vector<Way> ways = TellWays(*clash);
      EXPECT_LE(ways.size(), 4);
      EXPECT_NEAR(ways.at(0).depth, 12, 1e-6);
    }
    return time;
  };
  EXPECT_TRUE(GrowsWithin(20, measure, 100, 600));
}

// A long beam lies on a wall with battlements: its lower side is cut at each of them, and looked at once.
TEST(ClashDepth, PartsABeamFromBattlementsInProportionToThem) {
  const auto measure = [](int merlons) {
    const double length = 10 * merlons;
    Polygon wall = {{0, 0}, {length, 0}};
    for (int i = merlons; i-- > 0;)
      for (const auto& [x, y] : {std::pair(10, 20), {5, 20}, {5, 15}, {0, 15}}) wall.emplace_back(10 * i + x, y);
    ClashBodies model;
    auto clash = model.Make();
    clash->AddBody(model.MakeBody(wall), 0, nullptr, 0, true);
    clash->AddBody(model.MakeBody({{-5, 19}, {length + 5, 19}, {length + 5, 40}, {-5, 40}}), 1, nullptr, 0, true);
    const double time = TimeOf([&] { clash->Run(); });
    EXPECT_EQ(clash->GetNumberOfRegions(), merlons);
    EXPECT_NEAR(FindDepth(*clash), 1, 1e-6);
    return time;
  };
  EXPECT_TRUE(GrowsWithin(40, measure, 100, 1000));
}

// Polygons in one place, turned by half a side: no candidate between the sides that overlap leads out, and a corner of
// one leaves the other last across a side.
TEST(ClashDepth, PartsPolygonsTurnedInOnePlace) {
  constexpr double kRadius = 50;
  for (const int sides : {12, 30, 90}) {
    SCOPED_TRACE(sides);
    ClashBodies model;
    auto clash = model.Make();
    for (const int tag : {1, 2}) {
      Polygon polygon;
      for (int i = 0; i < sides; ++i) {
        const double angle = 2 * kPi * (i + tag / 2.0) / sides;
        polygon.emplace_back(kRadius * std::cos(angle), kRadius * std::sin(angle));
      }
      ASSERT_TRUE(clash->AddBody(model.MakeBody(polygon), tag, nullptr, 1, true));
    }
    clash->Run();
    EXPECT_NEAR(FindDepth(*clash), kRadius * (1 + std::cos(kPi / sides)), 1e-6);
  }
}

// Two gears in one place, turned by half a tooth or not: one common area of many sides, and no short way out.
TEST(ClashDepth, PartsGearsUponEachOther) {
  struct Case {
    int teeth, turn;
    double root, tip;
  };
  for (const Case& one : {Case{600, 1, 1800, 1804}, Case{500, 0, 50, 51}}) {
    SCOPED_TRACE(one.teeth);
    ClashBodies model;
    auto clash = model.Make();
    for (const int tag : {1, 2}) {
      const int shift = tag == 1 ? 0 : one.turn;
      Polygon gear;
      for (int i = 0; i < 2 * one.teeth; ++i) {
        const double angle = kPi * (i + shift) / one.teeth, radius = i % 2 ? one.tip : one.root;
        gear.emplace_back(radius * std::cos(angle), radius * std::sin(angle));
      }
      ASSERT_TRUE(clash->AddBody(model.MakeBody(gear), tag, nullptr, 1, true));
    }
    const auto run = [&] { clash->Run(); };
    EXPECT_LT(std::min(TimeOf(run), TimeOf(run)), 12);  // slow builds take 4 to 7
    const double depth = FindDepth(*clash);
    EXPECT_GT(depth, 2 * one.root);
    EXPECT_LT(depth, 2 * one.tip);
  }
}

// Teeth like needles leave each other only near the full distance of both gears, and each one refutes hardly any moves
// by itself.
TEST(ClashDepth, PartsGearsWithNeedleTeeth) {
  constexpr int kTeeth = 3400;
  constexpr double kAside = 20.37;
  ClashBodies model;
  VekBody* gears[2];
  for (const int k : {0, 1}) {
    Polygon gear;
    for (int i = 0; i < 2 * kTeeth; ++i) {
      const double angle = kPi * i / kTeeth, radius = (k ? 40 : 60) + i % 2;
      gear.emplace_back(k * kAside + radius * std::cos(angle), radius * std::sin(angle));
    }
    gears[k] = model.MakeBody(gear);
  }
  const auto run = [&](const VekMathVector2D& move) {
    const VekMathTransformation2D placement(VekMath2x2Matrix(), move);
    auto clash = model.Make();
    clash->AddBody(gears[0], 0, &placement, 0, true), clash->AddBody(gears[1], 1, nullptr, 0, true);
    clash->Run();
    return clash;
  };
  const std::clock_t start = std::clock();
  const auto clash = run({0, 0});
  EXPECT_LT(std::clock() - start, 100 * CLOCKS_PER_SEC);  // slow builds take 50
  clash->BeginningRegion();
  ASSERT_TRUE(clash->NextRegion());
  const std::vector<Way> ways = TellWays(*clash);
  ASSERT_FALSE(ways.empty());
  EXPECT_LT(ways[0].depth, 61 + 41 - kAside);
  EXPECT_LT(FindDepth(*run(ways[0].move)), 1e-3);
}

// Two gears that mesh a little too deep, each of them one curve: the way out is found among the few teeth that are
// near.
TEST(ClashDepth, PartsGearsThatAreOneCurveEach) {
  constexpr int kTeeth = 1000;
  ClashBodies model;
  VekBody* gears[2];
  for (const int k : {0, 1}) {
    VekMathSetOfPointsND outline(2);
    for (int i = 0; i <= 4 * kTeeth; ++i) {
      constexpr double kAngles[] = {-0.3, -0.15, 0.15, 0.3};  // of the pitch
      const double angle = 2 * kPi * (i / 4 + kAngles[i % 4] + 0.5 * k) / kTeeth,
                   radius = kTeeth + (i % 4 == 1 || i % 4 == 2 ? 3 : 0);
      const double place[] = {k * (2 * kTeeth + 3.) + radius * std::cos(angle), radius * std::sin(angle)};
      outline.AddPoint(place);
    }
    gears[k] = model.MakeBody(std::vector<VekPCurve*>{model.factory->CreatePSpline(outline, 0, 1, model.plane)});
  }
  auto clash = model.Make();
  clash->AddBody(gears[0], 0, nullptr, 0, true), clash->AddBody(gears[1], 1, nullptr, 0, true);
  EXPECT_LT(TimeOf([&] { clash->Run(); }), 40);  // slow builds take 5
  EXPECT_NEAR(FindDepth(*clash), 1.619, 0.001);
}

// After the way out, a side of the comb begins on the outline of the star. It must not reach in right there.
TEST(ClashDepth, LeavesNothingBesideAnEndThatTouches) {
  Polygon star, comb = {{-50, -12.5}, {50, -12.5}, {50, 12.5}};
  for (int i = 0; i < 18; ++i) {
    const double angle = kPi * i / 9, radius = i % 2 ? 50 : 30;
    star.emplace_back(radius * std::cos(angle), radius * std::sin(angle));
  }
  for (int i = 3; i >= 0; --i)
    for (const auto& [x, y] : {std::pair(1, 12.5), {1, 50}, {0, 50}, {0, 12.5}})
      comb.emplace_back(25 * i + 12.5 * x - 50, y);
  ClashBodies model;
  VekBody *const first = model.MakeBody(star), *const second = model.MakeBody(comb);
  const double x = std::cos(17 * kPi / 12), y = std::sin(17 * kPi / 12);
  const VekMathTransformation2D placement(VekMath2x2Matrix(x, -y, y, x), VekMathVector2D(-50. / 3, -50));
  const auto run = [&](const VekMathVector2D& move) {
    const VekMathTransformation2D moved(VekMath2x2Matrix(), move);
    auto clash = model.Make();
    clash->AddBody(first, 0, &moved, 0, true), clash->AddBody(second, 1, &placement, 0, true);
    clash->Run();
    clash->BeginningRegion();
    return clash;
  };
  const auto clash = run({0, 0});
  ASSERT_TRUE(clash->NextRegion());
  const std::vector<Way> ways = TellWays(*clash);
  ASSERT_FALSE(ways.empty());
  EXPECT_LT(FindDepth(*run(ways[0].move)), 1e-3);
}

// A side of the bracket grazes a corner of the comb, and slides on along what it crosses elsewhere: nothing new there.
TEST(ClashDepth, LeadsOutWhileSidesSlideElsewhere) {
  Polygon comb = {{-10, -2.5}, {10, -2.5}, {10, 2.5}};
  for (int x = 8; x >= -8; x -= 4)
    for (const auto& [aside, y] : {std::pair(0, 2.5), {0, 10}, {-2, 10}, {-2, 2.5}}) comb.emplace_back(x + aside, y);
  const Polygon bracket = {{-9.001, -31.616}, {9.116, 35.999},    {-58.499, 54.116},  {-59.405, 50.735},
                           {4.829, 33.524},   {-11.476, -27.329}, {-75.710, -10.118}, {-76.616, -13.499}};
  ClashBodies model;
  auto clash = model.Make();
  clash->AddBody(model.MakeBody(comb), 0, nullptr, 0, true),
      clash->AddBody(model.MakeBody(bracket), 1, nullptr, 0, true);
  clash->Run();
  double least = HUGE_VAL;
  for (clash->BeginningRegion(); clash->NextRegion();) least = std::min(least, TellWays(*clash).at(0).depth);
  EXPECT_NEAR(least, VekMathDirection2D(bracket[1] - bracket[0]) ^ (VekMathPoint2D(2, 10) - bracket[0]), 1e-6);
}

// A disc upon a copy of itself, one cubic curve through places of its outline. Of few arcs it touches the disc in each
// of these places, but all of them lead to the same ways out.
TEST(ClashDepth, PartsADiscFromItsApproximatedCopy) {
  const auto measure = [](int arcs) {
    const double step = 2 * kPi / arcs, wide = 150 / (2 + std::cos(step));
    std::vector<double> knots, poles = {50, 0};
    for (int i = 0; i <= arcs; ++i) {
      const bool isInner = i % arcs > 0;
      knots.push_back(i);
      poles.push_back(isInner ? wide * std::cos(i * step) : 50);
      poles.push_back(isInner ? wide * std::sin(i * step) : (i > 0 ? -1 : 1) * wide * std::sin(step) / 3);
    }
    poles.insert(poles.end(), {50, 0});
    CurvedBodies model;
    auto clash = model.Make();
    clash->AddBody(model.MakeBody(model.MakeLoop(0, 50, model.plane)), 0, nullptr, 0, true);
    clash->AddBody(
        model.MakeBody({model.factory->CreatePNurbs(MakeKnots(3, knots), 0, poles.data(), nullptr, model.plane)}), 1,
        nullptr, 0, true);
    const double time = TimeOf([&] { clash->Run(); });
    EXPECT_NEAR(FindDepth(*clash), 100, 0.01);
    return time;
  };
  EXPECT_TRUE(GrowsWithin(6, measure, 40, 20));
}

// A disc reaches through all sides of a hole whose corners lie on it. Any move takes a corner into the disc, so that
// each side tells how far the disc reaches through it.
TEST(ClashDepth, TakesNoCornerThatTouchesDeeper) {
  constexpr int kSides = 7;
  CurvedBodies model;
  Polygon hole;
  for (int i = 0; i < kSides; ++i)
    hole.emplace_back(40 * std::cos(2 * kPi * i / kSides), 40 * std::sin(2 * kPi * i / kSides));
  auto clash = model.Make();
  const double x = std::cos(3 * kPi / 4), y = std::sin(3 * kPi / 4);
  const VekMathTransformation2D placement(VekMath2x2Matrix(x, -y, y, x), VekMathVector2D(0, 0));
  clash->AddBody(model.MakeBody(model.MakeLoop(0, 40, model.plane)), 0, &placement, 1, true);
  clash->AddBody(model.MakeBody(hole), 1, nullptr, -1, true);
  clash->Run();
  EXPECT_EQ(clash->GetNumberOfRegions(), kSides);
  EXPECT_NEAR(FindDepth(*clash), 40 * (1 - std::cos(kPi / kSides)), 1e-6);
}

// A hub with a slit is no hole, but its teeth still have a way each. None of them is that of the whole shaft, nor does
// it depend on where a tooth stands, and all of them are compared with each way.
TEST(ClashDepth, TellsHowDeepAShaftLiesInASlitHub) {
  const auto measure = [](int teeth) {
    Polygon shaft, hub;
    const auto add = [&](Polygon& outline, double corner, double height) {
      const double angle = kPi * corner / teeth, radius = 10. / 3 * teeth + height;
      outline.emplace_back(radius * std::cos(angle), radius * std::sin(angle));
    };
    for (int i = 0; i < 2 * teeth; ++i) add(shaft, i, i % 2 ? 4 : 0);
    for (int i = 2; i < 2 * teeth - 1; ++i) add(hub, i + 0.3, i % 2 ? 5 : 1);
    for (int i = 2 * teeth - 2; i >= 2; --i) add(hub, i + 0.3, 20);
    ClashBodies model;
    auto clash = model.Make();
    clash->AddBody(model.MakeBody(shaft), 0, nullptr, 0, true),
        clash->AddBody(model.MakeBody(hub), 1, nullptr, 0, true);
    const double time = TimeOf([&] { clash->Run(); });
    EXPECT_EQ(clash->GetNumberOfRegions(), teeth - 1);
    for (clash->BeginningRegion(); clash->NextRegion();) EXPECT_LT(TellWays(*clash).at(0).depth, 0.25);
    return time;
  };
  EXPECT_TRUE(GrowsWithin(35, measure, 100, 1000));
}

// No tooth of this shaft is like another one, so that most moves take some of them into flanks that they did not touch.
// Between these there are short ways out, though: a dense grid of moves has none that parts a tooth sooner.
TEST(ClashDepth, LeadsTeethOutOfAJammedHub) {
  constexpr int kTeeth = 40;
  Polygon shaft, hub;
  const auto add = [&](Polygon& outline, double corner, double height) {
    const double angle = kPi * corner / kTeeth, radius = 10. / 3 * kTeeth + height;
    outline.emplace_back(radius * std::cos(angle), radius * std::sin(angle));
  };
  const auto shift = [](int i) { return 0.3 * std::sin(7. * i * i); };
  for (int i = 0; i < 2 * kTeeth; ++i) add(shaft, i + shift(i), i % 2 ? 4 : 0);
  for (int i = 2; i < 2 * kTeeth - 1; ++i) add(hub, i + 0.3 + shift(3 * i + 1), i % 2 ? 5 : 1);
  for (int i = 2 * kTeeth - 2; i >= 2; --i) add(hub, i + 0.3, 20);
  ClashBodies model;
  auto clash = model.Make();
  clash->AddBody(model.MakeBody(shaft), 0, nullptr, 0, true), clash->AddBody(model.MakeBody(hub), 1, nullptr, 0, true);
  clash->Run();
  EXPECT_EQ(clash->GetNumberOfRegions(), 33);
  double deepest = 0;
  for (clash->BeginningRegion(); clash->NextRegion();) deepest = std::max(deepest, TellWays(*clash).at(0).depth);
  EXPECT_NEAR(deepest, 6.272628, 1e-5);
}

// Overlaps that grow may meet others on the way, or lay sides upon each other. Whichever way the outlines were drawn,
// each area is told the same: a plate in a bracket, two combs, and a shaft jammed in a slit hub.
TEST(ClashDepth, IsTheSameHoweverOutlinesAreDrawn) {
  constexpr int kTeeth = 6;
  Polygon shaft, hub;
  const auto add = [](Polygon& outline, double corner, double height) {
    const double angle = kPi * corner / kTeeth, radius = 10. / 3 * kTeeth + height;
    outline.emplace_back(radius * std::cos(angle), radius * std::sin(angle));
  };
  const auto shift = [](int i) { return 0.3 * std::sin(7. * i * i + 64); };
  for (int i = 0; i < 2 * kTeeth; ++i) add(shaft, i + shift(i), i % 2 ? 4 : 0);
  for (int i = 2; i < 2 * kTeeth - 1; ++i) add(hub, i + 0.3 + shift(3 * i + 1), i % 2 ? 5 : 1);
  for (int i = 2 * kTeeth - 2; i >= 2; --i) add(hub, i + 0.3, 20);
  const struct {
    Polygon outlines[2];
    std::vector<double> expected;
  } cases[] = {
      {{{{0, 0}, {6, 0}, {6, 7}, {0, 7}},
        {{-7.5, 7.5}, {-7.5, -2.5}, {4.5, -2.5}, {4.5, 0.5}, {-4.5, 0.5}, {-4.5, 4.5}, {3.5, 4.5}, {3.5, 7.5}}},
       {0.5, 2.5}},
      {{{{0, -3}, {7, -3}, {7, 9}, {6, 9}, {6, 0}, {5, 0}, {5, 7}, {4, 7}, {4, 0}, {2, 0}, {2, 4}, {0, 4}},
        {{-1.5, 1},
         {0.5, 1},
         {0.5, 8},
         {2.5, 8},
         {2.5, 3},
         {5.5, 3},
         {5.5, 8},
         {9.5, 8},
         {9.5, -1},
         {11.5, -1},
         {11.5, 11},
         {-1.5, 11}}},
       {0.5, 1, std::hypot(1, 1.5)}},
      {{shaft, hub}, {0.183610, 2.778880, 4.664440}}};
  for (const auto& one : cases)
    for (const double turn : {0., 1.})
      for (const bool isMirrored : {false, true}) {
        SCOPED_TRACE(testing::Message() << one.expected.size() << " " << turn << " " << isMirrored);
        ClashBodies model;
        auto clash = model.Make();
        for (const int tag : {0, 1}) {
          Polygon outline;
          for (const VekMathPoint2D& corner : one.outlines[tag]) {
            const double x = isMirrored ? -corner[0] : corner[0], y = corner[1];
            outline.emplace_back(x * std::cos(turn) - y * std::sin(turn), x * std::sin(turn) + y * std::cos(turn));
          }
          clash->AddBody(model.MakeBody(outline), tag, nullptr, 0, true);
        }
        clash->Run();
        std::vector<double> depths;
        for (clash->BeginningRegion(); clash->NextRegion();) depths.push_back(TellWays(*clash).at(0).depth);
        std::ranges::sort(depths);
        ASSERT_EQ(depths.size(), one.expected.size());
        for (size_t i = 0; i < depths.size(); ++i) EXPECT_NEAR(depths[i], one.expected[i], 1e-5);
      }
}

// A splined shaft in its hub, turned until each tooth lies in a flank: any move takes other teeth deeper, so that each
// is told by itself how far it reaches in. Each one has a way of its own, and nothing is looked at for each pair of
// them.
TEST(ClashDepth, TellsHowDeepAShaftLiesInItsHub) {
  const auto measure = [](int teeth) {
    constexpr double kHeight = 4;
    ClashBodies model;
    auto clash = model.Make();
    Polygon outlines[2];
    for (const bool isHub : {false, true}) {
      for (int i = 0; i < 2 * teeth; ++i) {
        const double angle = kPi * (i + 0.3 * isHub) / teeth, radius = 10. / 3 * teeth + isHub + (i % 2 ? kHeight : 0);
        outlines[isHub].emplace_back(radius * std::cos(angle), radius * std::sin(angle));
      }
      clash->AddBody(model.MakeBody(outlines[isHub]), isHub, nullptr, isHub ? -1 : 1, true);
    }
    const double time = TimeOf([&] { clash->Run(); });
    EXPECT_EQ(clash->GetNumberOfRegions(), teeth);
    const auto getDepth = [&](int hub, int corner) {  // of a corner behind the flank of the other body
      const Polygon& flank = outlines[1 - hub];
      return std::fabs((flank[1] - flank[0]) ^ (outlines[hub][corner] - flank[0])) / flank[0].DistanceTo(flank[1]);
    };
    EXPECT_NEAR(FindDepth(*clash), std::max(getDepth(0, 1), getDepth(1, 0)), 1e-6);
    return time;
  };
  EXPECT_TRUE(GrowsWithin(80, measure, 100, 1000));
}

// The same for wheels that are one free curve each: their common area has a piece of it for each tooth, and what lies
// beside the area is searched once for all of them.
TEST(ClashDepth, PartsFreeWheelsUponEachOther) {
  const auto measure = [](std::pair<int, int> wheels) {
    const auto [teeth, turn] = wheels;
    CurvedBodies model;
    auto clash = model.Make();
    for (const int tag : {0, 1}) {
      VekMathSetOfPointsND points(2);
      for (int i = 0; i <= 2 * teeth; ++i) {
        const double angle = kPi * (i % (2 * teeth) + tag * turn) / teeth, radius = 3.0 * teeth + (i % 2 ? 4 : 0);
        const double row[] = {radius * std::cos(angle), radius * std::sin(angle)};
        points.AddPoint(row);
      }
      clash->AddBody(model.MakeBody({model.factory->CreatePSpline(points, 0, 1, model.plane)}), tag, nullptr, 0, true);
    }
    const double time = TimeOf([&] { clash->Run(); });
    EXPECT_GT(FindDepth(*clash), 6 * teeth);
    return time;
  };
  EXPECT_TRUE(GrowsWithin(60, measure, std::pair(5, 1), std::pair(60, 1)));
  // A wheel touches its own copy everywhere, and leaves it by about equally long ways in all directions.
  EXPECT_TRUE(GrowsWithin(6, measure, std::pair(150, 1), std::pair(150, 0)));
  EXPECT_TRUE(GrowsWithin(6, measure, std::pair(150, 0), std::pair(1000, 0)));
}

// A plate fills a board from side to side, above a row of round dents: the way out leads past the deepest ones. Each
// dent touches the long side of the plate after nearly the same moves, or after exactly the same.
TEST(ClashDepth, TakesAPlateOutPastRoundDents) {
  for (const double less : {0.0, 0.9}) {
    const auto measure = [&](int dents) {
      CurvedBodies model;
      const double length = 10 * dents;
      std::vector<VekPCurve*> board;
      for (int i = 0; i < dents; ++i) {
        const double middle = 10 * i + 5, radius = 4 - less * (i % 11) / 10;
        const auto line = [&](double from, double to) { return model.Line(model.plane, from, 0, to, 0); };
        board.insert(board.end(),
                     {line(10 * i, middle - radius),
                      model.factory->CreatePCircle(radius, model.On(model.plane, middle, 0), kPi, 2 * kPi, model.plane),
                      line(middle + radius, 10 * i + 10)});
      }
      board.insert(board.end(), {model.Line(model.plane, length, 0, length, 40),
                                 model.Line(model.plane, length, 40, 0, 40), model.Line(model.plane, 0, 40, 0, 0)});
      auto clash = model.Make();
      clash->AddBody(model.MakeBody({{0, 5}, {length, 5}, {length, 20}, {0, 20}}), 0, nullptr, 0, true);
      clash->AddBody(model.MakeBody(board), 1, nullptr, 0, true);
      const double time = TimeOf([&] { clash->Run(); });
      EXPECT_NEAR(FindDepth(*clash), 24, 1e-6);
      return time;
    };
    EXPECT_TRUE(GrowsWithin(50, measure, 20, 200));
  }
}

static VekPCurve* MakeSpline(CurvedBodies& model, const Polygon& places) {
  VekMathSetOfPointsND points(2);
  for (const VekMathPoint2D& place : places) {
    const double row[] = {place[0], place[1]};
    points.AddPoint(row);
  }
  return model.factory->CreatePSpline(points, 0, 1, model.plane);
}

// Its teeth point upwards, 4 from one to the next. Their flanks are free curves.
static VekBody* MakeFreeComb(CurvedBodies& model, int slots) {
  const auto line = [&](const VekMathPoint2D& from, const VekMathPoint2D& to) {
    return model.Line(model.plane, from[0], from[1], to[0], to[1]);
  };
  std::vector<VekPCurve*> comb;
  for (int i = 0; i < slots; ++i) {
    const double x = 4 * i, end = i + 1 < slots ? x + 4 : x + 2;
    Polygon flanks[2];
    for (int k = 0; k <= 4; ++k) {
      const double bulge = 0.9 * std::sin(kPi * k / 4);
      flanks[0].emplace_back(x + bulge, 5 + 7.5 * k), flanks[1].emplace_back(x + 2 - bulge, 35 - 7.5 * k);
    }
    comb.insert(comb.end(), {MakeSpline(model, flanks[0]), line({x, 35}, {x + 2, 35}), MakeSpline(model, flanks[1])});
    if (end > x + 2) comb.push_back(line({x + 2, 5}, {end, 5}));
  }
  const double end = 4 * slots - 2;
  comb.insert(comb.end(), {line({end, 5}, {end, 0}), line({end, 0}, {0, 0}), line({0, 0}, {0, 5})});
  return model.MakeBody(comb);
}

// Its waved side lies below, across all slots of such a comb.
static VekBody* MakeWavedBar(CurvedBodies& model, int slots) {
  Polygon side;
  for (int i = 0; i <= slots; ++i) side.emplace_back(4 * i - 1, 20 + 0.5 * std::sin(1.1 * i));
  const double end = side.back()[0];
  return model.MakeBody({MakeSpline(model, side), model.Line(model.plane, end, side.back()[1], end, 23),
                         model.Line(model.plane, end, 23, -1, 23), model.Line(model.plane, -1, 23, -1, side[0][1])});
}

// A bar with a waved side lies across the slots of a comb with free flanks. Whether a move takes something else into
// the other body is soon told, however small the range of moves.
TEST(ClashDepth, PartsAWavedBarFromACombInProportionToItsSlots) {
  const auto measure = [](int slots) {
    CurvedBodies model;
    auto clash = model.Make();
    clash->AddBody(MakeFreeComb(model, slots), 0, nullptr, 0, true);
    clash->AddBody(MakeWavedBar(model, slots), 1, nullptr, 0, true);
    const double time = TimeOf([&] { clash->Run(); });
    EXPECT_EQ(clash->GetNumberOfRegions(), slots);
    return time;
  };
  EXPECT_TRUE(GrowsWithin(4, measure, 10, 20));
}

// Of more slots, the lowest waves are about equally low. No way out is longer than the one past all of them.
TEST(ClashDepth, TakesAWavedBarOutPastAllTeethOfAComb) {
  constexpr int kSlots = 130;
  CurvedBodies model;
  Polygon comb;
  for (int i = 0; i < kSlots; ++i)
    for (const auto& [x, y] : {std::pair(0, 5), {0, 35}, {2, 35}, {2, 5}}) comb.emplace_back(4 * i + x, y);
  comb.emplace_back(4 * kSlots - 2, 0), comb.emplace_back(0, 0);
  auto clash = model.Make();
  clash->AddBody(model.MakeBody(comb), 0, nullptr, 0, true);
  clash->AddBody(MakeWavedBar(model, kSlots), 1, nullptr, 0, true);
  clash->Run();
  EXPECT_EQ(clash->GetNumberOfRegions(), kSlots);
  for (clash->BeginningRegion(); clash->NextRegion();) EXPECT_LE(TellWays(*clash).at(0).depth, 15.5);
}

// All teeth of the comb touch a straight bar alike. Each slot leaves it by the shortest way, however many there are.
TEST(ClashDepth, PartsAStraightBarFromEachFreeSlot) {
  const auto getLast = [](int slots) {
    CurvedBodies model;
    auto clash = model.Make();
    const double end = 4 * slots + 3;
    clash->AddBody(MakeFreeComb(model, slots), 0, nullptr, 0, true);
    clash->AddBody(model.MakeBody(Polygon{{-3, 20}, {end, 20}, {end, 22}, {-3, 22}}), 1, nullptr, 0, true);
    clash->Run();
    EXPECT_EQ(clash->GetNumberOfRegions(), slots);
    double depth = 0;
    for (clash->BeginningRegion(); clash->NextRegion();) depth = TellWays(*clash).at(0).depth;
    return depth;
  };
  EXPECT_NEAR(getLast(20), getLast(10), 1e-5);
}

// A shaft and its hub are one free curve each. What lies beside their many common areas is searched once for all.
TEST(ClashDepth, TellsHowDeepAFreeShaftLiesInItsHub) {
  const auto measure = [](int teeth) {
    CurvedBodies model;
    auto clash = model.Make();
    for (const int tag : {0, 1}) {
      Polygon outline;
      for (int i = 0; i <= 2 * teeth; ++i) {
        const double angle = kPi * (i % (2 * teeth) + 0.3 * tag) / teeth, radius = 10. / 3 * teeth + tag + i % 2 * 4;
        outline.emplace_back(radius * std::cos(angle), radius * std::sin(angle));
      }
      clash->AddBody(model.MakeBody({MakeSpline(model, outline)}), tag, nullptr, tag ? -1 : 1, true);
    }
    const double time = TimeOf([&] { clash->Run(); });
    EXPECT_EQ(clash->GetNumberOfRegions(), teeth);
    return time;
  };
  EXPECT_TRUE(GrowsWithin(18, measure, 100, 800));
}

// Teeth with flanks that are free curves, bulging by a part of their length.
static VekBody* MakeFreeWheel(CurvedBodies& model, int teeth, double root, double tip, double bulge) {
  const auto getCorner = [&](int i) {
    const double angle = kPi * i / teeth, radius = i % 2 ? tip : root;
    return VekMathPoint2D(radius * std::cos(angle), radius * std::sin(angle));
  };
  std::vector<VekPCurve*> wheel;
  for (int i = 0; i < 2 * teeth; ++i) {
    const VekMathPoint2D from = getCorner(i);
    const VekMathVector2D way = getCorner((i + 1) % (2 * teeth)) - from, out(way[1], -way[0]);
    Polygon flank;
    for (int k = 0; k <= 4; ++k) flank.push_back(from + k / 4. * way + bulge * std::sin(kPi * k / 4) * out);
    wheel.push_back(MakeSpline(model, flank));
  }
  return model.MakeBody(wheel);
}

// A wheel lies upon another one whose flanks are a little rounder, with all corners in common. When it leaves, nearly
// parallel flanks touch last.
TEST(ClashDepth, PartsWheelsThatAreNearlyCopies) {
  CurvedBodies model;
  VekBody *const wheel = MakeFreeWheel(model, 8, 24, 26, -0.003), *const rounder =
                                                                      MakeFreeWheel(model, 8, 24, 26, 0.01);
  const auto measure = [&](const VekMathVector2D& move) {
    const VekMathTransformation2D placement(VekMath2x2Matrix(), move);
    auto clash = model.Make();
    clash->AddBody(wheel, 1, &placement, 0, true), clash->AddBody(rounder, 2, nullptr, 0, true);
    clash->Run();
    clash->BeginningRegion();
    return clash->NextRegion() ? TellWays(*clash).at(0) : Way{};
  };
  const Way way = measure({0, 0});
  EXPECT_NEAR(way.depth, 48.0917, 1e-3);
  EXPECT_LT(measure(way.move).depth, 1e-3);
}

// A disc touches the roots of all teeth. Where each flank is nearest to it, and farthest, is soon told from its centre.
TEST(ClashDepth, PartsADiscFromAFreeWheelAboutAsFastAsItFindsTheClash) {
  constexpr int kTeeth = 80;
  CurvedBodies model;
  VekBody* const disc = model.MakeBody({model.factory->CreatePCircle(240, model.At({0, 0}), model.plane)});
  VekBody* const wheel = MakeFreeWheel(model, kTeeth, 240, 244, -0.01);
  const auto measure = [&](bool looksForWays) {
    auto clash = model.Make();
    clash->AddBody(disc, 1, nullptr, 0, true), clash->AddBody(wheel, 2, nullptr, 0, true);
    VekClashRegionPenetrationOption option(0);
    if (!looksForWays) option.Desactivate();
    clash->SetOption(&option);
    return TimeOf([&] { clash->Run(); });
  };
  EXPECT_TRUE(GrowsWithin(30, measure, false, true));
}

// Two boards lie on each other along free edges that are waved apart, so that they clash in many places.
TEST(ClashDepth, PartsRubbingBoardsInProportionToTheirLength) {
  const auto measure = [](int arcs) {
    CurvedBodies model;
    auto clash = model.Make();
    const double length = 10 * arcs;
    for (const int side : {-1, 1}) {
      VekMathSetOfPointsND points(2);
      for (int i = 0; i <= arcs; ++i) {
        const double row[] = {side < 0 ? length - 10 * i : 10 * i, 0.5 * side + 1.5 * std::sin((1.9 + 0.2 * side) * i)};
        points.AddPoint(row);
      }
      double first[2], last[2];
      points.GetPoint(0, first), points.GetPoint(arcs, last);
      const auto line = [&](double x0, double y0, double x1, double y1) {
        return model.Line(model.plane, x0, y0, x1, y1);
      };
      clash->AddBody(
          model.MakeBody({model.factory->CreatePSpline(points, 0, 1, model.plane),
                          line(last[0], last[1], last[0], 30 * side), line(last[0], 30 * side, first[0], 30 * side),
                          line(first[0], 30 * side, first[0], first[1])}),
          side, nullptr, 0, true);
    }
    const double time = TimeOf([&] { clash->Run(); });
    int regions = 0;
    for (clash->BeginningRegion(); clash->NextRegion(); ++regions)
      for (const Way& way : TellWays(*clash)) EXPECT_LT(way.depth, 2.1);
    EXPECT_GT(regions, arcs / 6);
    return time;
  };
  EXPECT_TRUE(GrowsWithin(42, measure, 40, 400));
}

// A plug gets out of a notch while the round part of its body still lies in the other one, and no deeper than before.
TEST(ClashDepth, LeadsOutOfANotchBesideARoundClash) {
  CurvedBodies model;
  const auto line = [&](double x0, double y0, double x1, double y1) { return model.Line(model.plane, x0, y0, x1, y1); };
  VekBody* const plug = model.MakeBody({line(-0.7, -0.5, 1.3, -0.5), line(1.3, -0.5, 1.3, 15), line(1.3, 15, 12, 15),
                                        model.factory->CreatePCircle(8, model.At({20, 15}), kPi, 2 * kPi, model.plane),
                                        line(28, 15, 28, 30), line(28, 30, -0.7, 30), line(-0.7, 30, -0.7, -0.5)});
  auto clash = model.Make();
  clash->AddBody(plug, 1, nullptr, 0, true);
  clash->AddBody(model.MakeBody({{-40, -20}, {40, -20}, {40, 12}, {12, 12}, {0, 0}, {-12, 12}, {-40, 12}}), 2, nullptr,
                 0, true);
  clash->Run();
  EXPECT_EQ(clash->GetNumberOfRegions(), 2);
  EXPECT_NEAR(FindDepth(*clash), std::hypot(0.3, 1.5), 1e-6);
}

// A free curve runs straight beside its bump, and is left there like a line, whichever body comes first.
TEST(ClashDepth, LeadsOverTheStraightPartOfAFreeCurve) {
  CurvedBodies model;
  const double poles[] = {60, 0, 57, 0, 50, 0, 40, 30, 30, 0, 20, 0, 10, 0, 3, 0, 0, 0};
  VekBody* const board = model.MakeBody(
      {model.factory->CreatePNurbs(MakeKnots(3, {0, 10, 20, 30, 40, 50, 60}), 0, poles, nullptr, model.plane),
       model.Line(model.plane, 0, 0, 0, -60), model.Line(model.plane, 0, -60, 60, -60),
       model.Line(model.plane, 60, -60, 60, 0)});
  VekBody* const ellipse = model.MakeBody(model.MakeLoop(3, 15, model.plane));
  const VekMathTransformation2D placement(VekMath2x2Matrix(), {20, -5});
  const double height = std::hypot(15 * std::sin(0.3), 7.5 * std::cos(0.3));
  for (const bool isBoardFirst : {true, false}) {
    auto clash = model.Make();
    if (isBoardFirst) clash->AddBody(board, 1, nullptr, 0, true);
    clash->AddBody(ellipse, 2, &placement, 0, true);
    if (!isBoardFirst) clash->AddBody(board, 1, nullptr, 0, true);
    clash->Run();
    const double aside = FindDepth(*clash) - (5 + height);  // the bump leans over the way straight up
    EXPECT_GT(aside, 0);
    EXPECT_LT(aside, 0.1);
  }
}

// A round outline in a dent, or rolling along one, that is about as round: hardly different moves touch far apart.
TEST(ClashDepth, LeadsRoundOutlinesOutOfDentsAboutAsRound) {
  CurvedBodies model;
  const auto makeSpline = [&](const std::vector<VekMathPoint2D>& places) {
    VekMathSetOfPointsND points(2);
    for (const VekMathPoint2D& place : places) {
      const double row[] = {place[0], place[1]};
      points.AddPoint(row);
    }
    return model.factory->CreatePSpline(points, 0, 1, model.plane);
  };
  const auto measure = [&](VekBody* first, VekBody* second) {
    auto clash = model.Make();
    clash->AddBody(first, 1, nullptr, 0, true), clash->AddBody(second, 2, nullptr, 0, true);
    clash->Run();
    return FindDepth(*clash);
  };
  std::vector<VekMathPoint2D> wheel;
  for (int i = 0; i <= 36; ++i) {
    const double angle = kPi * (i % 36) / 18, radius = 17 + std::cos(9 * angle);
    wheel.emplace_back(radius * std::cos(angle), radius * std::sin(angle));
  }
  VekBody* const disc = model.MakeBody({model.factory->CreatePCircle(4, model.At({-18, 0}), model.plane)});
  EXPECT_NEAR(measure(disc, model.MakeBody({makeSpline(wheel)})), 2.0065, 1e-3);

  const auto line = [&](double x0, double y0, double x1, double y1) { return model.Line(model.plane, x0, y0, x1, y1); };
  const double open = 0.3, right = -18 + 16 * std::cos(open), top = 1 + 16 * std::sin(open), bottom = 2 - top;
  VekBody* const shaft =
      model.MakeBody({model.factory->CreatePCircle(16, model.At({-18, 1}), open, 2 * kPi - open, model.plane),
                      line(right, bottom, -10, bottom), line(-10, bottom, -10, top), line(-10, top, right, top)});
  VekBody* const board = model.MakeBody(
      {line(-40, -15, 40, -15), line(40, -15, 40, 0),
       makeSpline({{40, 0}, {30, 1}, {20, -1}, {10, -1}, {0, 0}, {-10, -1}, {-20, -2}, {-30, 2}, {-40, 0}}),
       line(-40, 0, -40, -15)});
  EXPECT_NEAR(measure(shaft, board), 12.8913, 1e-3);
}

// Outlines that are one free curve, with bumps that lie close together and others far apart. After the told way nothing
// is left of the clash.
TEST(ClashDepth, PartsFreeOutlines) {
  std::mt19937 random(8);
  std::uniform_int_distribution<int> shift(-60, 60), bump(5, 14);
  int parted = 0;
  for (int i = 0; i < 400 && !HasFailure(); ++i) {
    SCOPED_TRACE(i);
    CurvedBodies model;
    const auto makeStar = [&](double size) {
      const int arcs = 3 + static_cast<int>(random() % 12), last = arcs + 2;
      std::vector<double> knots, poles;
      for (int k = 0; k <= arcs; ++k) knots.push_back(k);
      for (int k = 0; k <= last; ++k) {
        const double angle = 2 * kPi * (k % last) / last, radius = k % last ? size * bump(random) / 10 : size;
        poles.push_back(radius * std::cos(angle)), poles.push_back(radius * std::sin(angle));
      }
      return model.MakeBody({model.factory->CreatePNurbs(MakeKnots(3, knots), 0, poles.data(), nullptr, model.plane)});
    };
    VekBody* const bodies[2] = {makeStar(60), makeStar(20)};
    const VekMathVector2D aside(shift(random), shift(random));
    // Returns the deepest of all areas.
    const auto run = [&](const VekMathVector2D& move, VekMathVector2D& way) {
      const VekMathTransformation2D placement(VekMath2x2Matrix(), aside + move);
      auto clash = model.Make();
      clash->AddBody(bodies[0], 1, &placement, 0, true), clash->AddBody(bodies[1], 2, nullptr, 0, true);
      clash->Run();
      double deepest = 0;
      for (clash->BeginningRegion(); clash->NextRegion();) {
        const std::vector<Way> ways = TellWays(*clash);
        if (!ways.empty() && ways[0].depth > deepest) deepest = ways[0].depth, way = ways[0].move;
      }
      return clash->GetNumberOfRegions() == 1 || move.Norm() > 0 ? deepest : 0;
    };
    VekMathVector2D way, rest;
    if (!(run({0, 0}, way) > 0)) continue;
    EXPECT_LT(run(way, rest), 5e-3);
    ++parted;
  }
  EXPECT_GT(parted, 100);
}
