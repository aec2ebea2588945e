// Which simple shapes may touch each other, by a few numbers.

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

#include "VekMayTouch.h"
#include "VekSimpleShape.h"

using enum VekSimpleShape::Kind;

// Passing zero for the axis would leave no direction to build a frame on, so callers give a
// nonzero vector, of whatever length.
static VekSimpleShape Make(VekSimpleShape::Kind kind, const VekMathPoint& at, const VekMathVector& along,
                           double radius = 0, double majorRadius = 0) {
  VekSimpleShape shape;
  shape.kind = kind, shape.origin = at, shape.radius = radius, shape.majorRadius = majorRadius;
  // The first direction starts as the x axis unless the wanted axis lies within about 26 degrees
  // of it (cosine 0.9), then as the y axis, so that it is never parallel to the axis set next.
  shape.directions[0] = std::abs(along.GetX()) < 0.9 * along.Norm() ? VekMathVector(1, 0, 0) : VekMathVector(0, 1, 0);
  shape.SetAxis(along);
  // Sine and cosine belong to one angle, 0.36 + 0.64 = 1, measured between the cone's axis and its
  // side.
  if (kind == Cone) shape.sine = 0.6, shape.cosine = 0.8;
  return shape;
}

TEST(MayTouch, IsSeenFromSpines) {
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), slant(0, 0.6, 0.8);
  const VekMathPoint o;
  const VekSimpleShape pipe = Make(Cylinder, o, z, 10), ring = Make(Ring, o, z, 3, 20), cone = Make(Cone, o, z);
  // The numbers decide each case: a pipe of 6 set off by 4 reaches 10, flush with the big one,
  // while a ball of 15 at height 20 misses the cone's distance of 20 * 0.6 = 12.
  const struct {
    const char* name;
    VekSimpleShape a, b;
    bool may;
  } cases[] = {
      {"tee", pipe, Make(Cylinder, o, x, 6), false},
      {"equal tee", pipe, Make(Cylinder, o, x, 10), true},
      {"pipes flush on one side", pipe, Make(Cylinder, {0, 4, 0}, x, 6), true},
      {"pipes beside each other", pipe, Make(Cylinder, {16, 0, 0}, z, 6), true},
      {"ball in a pipe", pipe, Make(Ball, o, z, 10), true},
      {"ball across a pipe", pipe, Make(Ball, o, z, 14), false},
      {"ball in a ring", ring, Make(Ball, {20, 0, 0}, z, 3), true},
      {"ball around a ring's tube", ring, Make(Ball, {20, 0, 0}, z, 8), false},
      {"ball that a ring lies around", ring, Make(Ball, o, z, 17), true},
      {"wall through a pipe's axis", Make(Flat, o, x), pipe, false},
      {"wall beside a pipe", Make(Flat, {10, 0, 0}, x), pipe, true},
      {"slanting plane", Make(Flat, o, slant), pipe, false},
      {"floor below a ring", Make(Flat, {0, 0, -3}, z), ring, true},
      {"wall through a ring's axis", Make(Flat, o, x), ring, false},
      {"wall that touches a ring inside", Make(Flat, {17, 0, 0}, x), ring, true},
      {"pipe through a ring's tube", ring, Make(Cylinder, {0, 20, 0}, z, 1), false},
      {"pipe along a cone", cone, Make(Cylinder, {3, 0, 0}, z, 5), false},
      {"pipe across a cone", cone, Make(Cylinder, {0, 0, 20}, x, 5), false},
      {"ball across a cone", cone, Make(Ball, {0, 0, 20}, z, 15), false},
      {"slanting plane in a cone", cone, Make(Flat, {0, 0, 20}, {0, 0.3, 1}), false},
  };
  for (const auto& [name, a, b, may] : cases) {
    EXPECT_EQ(VekMayTouch(a, b), may) << name;
    // The answer must not depend on the order of the two shapes.
    EXPECT_EQ(VekMayTouch(b, a), may) << name << ", exchanged";
  }
}

// Whatever lies against a shape does so.
TEST(MayTouch, HoldsForAllThatWerePutOntoAShape) {
  // A fixed seed repeats the same shapes, so the number in a failure message leads back to its
  // case.
  std::mt19937 random(5);
  std::uniform_real_distribution<double> any(-1, 1);
  const auto getWay = [&] {
    VekMathVector way(any(random), any(random), any(random));
    way.Normalize();
    return way;
  };
  for (int i = 0; i < 3000; ++i) {
    const VekSimpleShape::Kind kinds[] = {Ball, Cylinder, Cone, Ring};
    // Radii stay within 1 to 3 and a ring's major radius within 4 to 6, so its tube never reaches
    // its axis.
    const VekSimpleShape model = Make(kinds[i % 4], {any(random), any(random), any(random)}, getWay(), 2 + any(random),
                                      kinds[i % 4] == Ring ? 5 + any(random) : 0);
    const auto& [x, y, z] = model.directions;
    const double angle = std::numbers::pi * any(random), turn = std::numbers::pi * any(random),
                 height = 9 + any(random);
    const VekMathVector out = x * std::cos(angle) + y * std::sin(angle);
    // This normal serves balls and rings; cylinders and cones replace it below.
    VekMathVector normal = out * std::cos(turn) + z * std::sin(turn);
    VekMathPoint place = model.origin + normal * model.radius;
    if (model.kind == Ring) place += out * model.majorRadius;
    if (model.kind == Cylinder) normal = out, place = model.origin + out * model.radius + z * height;
    // The normal is square to the cone's side: 0.6 * 0.8 - 0.8 * 0.6 = 0. Heights of 8 to 10 keep
    // the place off the tip, where there is no single normal.
    if (model.kind == Cone)
      normal = out * model.cosine - z * model.sine,
      place = model.origin + (z * model.cosine + out * model.sine) * height;
    // Stops here if the place is off the model, since the checks below would then mean nothing.
    ASSERT_NEAR(model.GetDistance(place), 0, 1e-12);
    const double radius = 1.5 + any(random), side = any(random) < 0 ? -1 : 1;
    // Being square to the normal, this runs within the tangent plane, so moving a shape along it
    // keeps the contact.
    const VekMathVector along = getWay() ^ normal;
    // Curved shapes have their centre or axis one radius from the place, on either side. They may
    // also cut the model elsewhere, and the answer must still be true.
    for (const VekSimpleShape& other :
         {Make(Flat, place + along, normal), Make(Ball, place + normal * radius * side, x, radius),
          Make(Cylinder, place + normal * radius * side + along, along, radius)})
      EXPECT_TRUE(VekMayTouch(model, other)) << "kinds " << model.kind << ' ' << other.kind << ", number " << i;
  }
}
