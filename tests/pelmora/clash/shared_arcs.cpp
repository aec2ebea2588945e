// Pieces of rings: most pairs share arcs, sides or corners, up to noise below the resolution.
#include <gtest/gtest.h>

#include <random>

#include "CurvedBodies.h"
#include "PolygonOverlay.h"
#include "RegionArea.h"

namespace {

// Between two radii and two of twelve directions.
struct RingPiece {
  // Radii and directions; a direction counts steps of 30 degrees. `start` must be below `end`,
  // which may pass 12, as in 11 to 20.
  int inner, outer, start, end;

  VekBody* MakeBody(CurvedBodies& model) const {
    const double step = kPi / 6, a = start * step, b = end * step;
    const VekSurParam centre = model.plane->CreateParam(0, 0);
    VekBody* const body = model.factory->CreateBody();
    VekDomain* const wire = body->AddDomain(1);
    // Takes the curve over its whole range; `sense` -1 runs it backwards.
    const auto add = [&](VekPCurve* curve, short sense) {
      wire->AddEdge(curve, curve->GetLimits().GetLow(), curve->GetLimits().GetHigh(), sense);
    };
    const auto addSide = [&](double from, double to, double angle) {
      add(model.Line(model.plane, from * std::cos(angle), from * std::sin(angle), to * std::cos(angle),
                     to * std::sin(angle)),
          1);
    };
    // Out along the first side, round the outer arc, in along the second side and back on the
    // inner arc. Both circles are made from `a` to `b`, so the inner one needs -1 for the loop to
    // close.
    addSide(inner, outer, a);
    add(model.factory->CreatePCircle(outer, centre, a, b, model.plane), 1);
    addSide(outer, inner, b);
    add(model.factory->CreatePCircle(inner, centre, a, b, model.plane), -1);
    return body;
  }
  // Corners at whole degrees, so that polygons share what bodies share.
  Polygon MakePolygon() const {
    Polygon polygon;
    const auto add = [&](int radius, int degree) {
      polygon.emplace_back(radius * std::cos(degree * kPi / 180), radius * std::sin(degree * kPi / 180));
    };
    // Chords of one degree lose about 5e-5 of the area. The largest piece, between 8 and 12 over
    // 270 degrees, has about 188 and loses just under 0.01, well within the 0.05 allowed for the
    // region.
    for (int i = 30 * start; i <= 30 * end; ++i) add(outer, i);
    for (int i = 30 * end; i >= 30 * start; --i) add(inner, i);
    return polygon;
  }
};

// Between a wave of one free curve and a straight side at a height. `noise` moves the curve.
VekBody* MakeWave(CurvedBodies& model, double height, double noise, double start, double end) {
  VekBody* const body = model.factory->CreateBody();
  VekDomain* const wire = body->AddDomain(1);
  // All poles move by (n, -n), so the curve keeps its shape. With five poles of degree 3 it starts
  // at (0, 0) and ends at (10, 0) when there is no noise, and its height stays between -4 and 3.
  const double n = noise, poles[] = {n, -n, 2 + n, 3 - n, 5 + n, -4 - n, 8 + n, 3 - n, 10 + n, -n};
  VekPNurbs* const wave = model.factory->CreatePNurbs(MakeKnots(3, {0, 0.4, 1}), 0, poles, nullptr, model.plane);
  const auto at = [&](double t) {
    VekSurParam place;
    wave->GetSurParam(wave->CreateParam(t), place);
    return VekMathPoint2D(place.GetParamU(), place.GetParamV());
  };
  const auto addLine = [&](const VekMathPoint2D& from, const VekMathPoint2D& to) {
    VekPCurve* const line = model.Line(model.plane, from[0], from[1], to[0], to[1]);
    wire->AddEdge(line, line->GetLimits().GetLow(), line->GetLimits().GetHigh(), 1);
  };
  const bool isAbove = height > 0;
  // Keeps the loop counterclockwise on either side. With the straight side above, the wave is the
  // floor and runs from `start` to `end`. Below, it is the roof and runs back, so first and last
  // change places. `height` must lie clear of the wave.
  const VekMathPoint2D a = at(start), b = at(end), first = isAbove ? a : b, last = isAbove ? b : a;
  wire->AddEdge(wave, wave->CreateParam(start), wave->CreateParam(end), isAbove ? 1 : -1);
  // The upright sides start from points of the moved curve, so the loop closes at whatever noise;
  // the straight side keeps its height.
  addLine(last, {last[0], height}), addLine({last[0], height}, {first[0], height}), addLine({first[0], height}, first);
  return body;
}

}  // namespace

TEST(PlanarClash, PiecesOfRings) {
  std::mt19937 random(8);
  const auto pick = [&](int low, int high) { return std::uniform_int_distribution<int>(low, high)(random); };
  int shared = 0;
  for (int i = 0; i < 300 && !HasFailure(); ++i) {
    SCOPED_TRACE(i);
    CurvedBodies model;
    auto clash = model.Make();
    Polygon polygons[2];
    for (int k = 0; k < 2; ++k) {
      const int inner = pick(2, 4), start = pick(0, 11);
      // Few even radii and twelve directions make shared arcs and sides frequent. The braces fix
      // the order of the random draws.
      const RingPiece piece{2 * inner, 2 * (inner + pick(1, 2)), start, start + pick(1, 9)};
      // Only the second body is moved, by 1e-16 to 1e-4, and its polygon is not. The noise must
      // therefore leave the expected result as it is.
      const double noise = k ? std::pow(10.0, pick(-16, -4)) : 0;
      const VekMathTransformation2D placement(VekMath2x2Matrix(), VekMathVector2D(noise, -noise));
      ASSERT_TRUE(clash->AddBody(piece.MakeBody(model), k + 1, &placement, 1, true));
      polygons[k] = piece.MakePolygon();
    }
    clash->Run();
    const PolygonOverlay common(polygons[0], polygons[1], 1e-6);
    const double areas[2] = {PolygonOverlay::GetArea(polygons[0]), PolygonOverlay::GetArea(polygons[1])};
    const int expected = !common.touches                                     ? VekClash2D::Unknown
                         : common.area < 0.01                                ? VekClash2D::ClashAbutting
                         : common.area > std::min(areas[0], areas[1]) - 0.01 ? VekClash2D::ContainedAbutting
                                                                             : VekClash2D::Clash;
    EXPECT_EQ(clash->GetPairClassification(1, 2), expected);
    if (!common.touches) continue;
    int found;
    EXPECT_NEAR(GetRegionArea(*clash, found), common.area, 0.05);
    EXPECT_EQ(found, common.areas);
    shared += common.touches;
  }
  // Counts pairs with contact, so that the test can't pass on pieces that lie apart.
  EXPECT_GT(shared, 150);
}

TEST(PlanarClash, BodiesAlongAFreeCurve) {
  // The first body fills the space from the wave up to 8. A side at -7 or -6 puts the other one
  // below, with only the curve in common. At 5 it lies inside the first, at 9 around it, and at 8
  // both are the same; these three all count as contained.
  const struct {
    double height, start, end;
    int expected;
  } cases[] = {{-7, 0, 1, VekClash2D::ClashAbutting},
               {5, 0, 1, VekClash2D::ContainedAbutting},
               {9, 0, 1, VekClash2D::ContainedAbutting},
               {8, 0, 1, VekClash2D::ContainedAbutting},
               {-6, 0.3, 0.7, VekClash2D::ClashAbutting}};
  for (const double noise : {0.0, 1e-12, 1e-8, 1e-6, 1e-4, 3e-4})
    for (const auto& one : cases) {
      CurvedBodies model;
      auto clash = model.Make();
      ASSERT_TRUE(clash->AddBody(MakeWave(model, 8, 0, 0, 1), 1, nullptr, 1, true));
      ASSERT_TRUE(clash->AddBody(MakeWave(model, one.height, noise, one.start, one.end), 2, nullptr, 1, true));
      clash->Run();
      EXPECT_EQ(clash->GetClassification(), one.expected) << one.height << ", noise " << noise;
    }
}
