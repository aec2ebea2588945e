// Which simple shapes may touch each other, by a few numbers.

#include <gtest/gtest.h>

#include "VekMayTouch.h"
#include "VekSimpleShape.h"

TEST(MayTouch, IsSeenFromSpines) {
  using enum VekSimpleShape::Kind;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), slant(0, 0.6, 0.8);
  const auto make = [](VekSimpleShape::Kind kind, const VekMathPoint& at, const VekMathVector& along, double radius = 0,
                       double majorRadius = 0) {
    VekSimpleShape shape;
    shape.kind = kind, shape.origin = at, shape.radius = radius, shape.majorRadius = majorRadius;
    shape.SetAxis(along);
    return shape;
  };
  const VekMathPoint o;
  const VekSimpleShape pipe = make(Cylinder, o, z, 10), ring = make(Ring, o, z, 3, 20);
  const struct {
    const char* name;
    VekSimpleShape a, b;
    bool may;
  } cases[] = {
      {"tee", pipe, make(Cylinder, o, x, 6), false},
      {"equal tee", pipe, make(Cylinder, o, x, 10), true},
      {"pipes flush on one side", pipe, make(Cylinder, {0, 4, 0}, x, 6), true},
      {"pipes beside each other", pipe, make(Cylinder, {16, 0, 0}, z, 6), true},
      {"ball in a pipe", pipe, make(Ball, o, z, 10), true},
      {"ball across a pipe", pipe, make(Ball, o, z, 14), false},
      {"ball in a ring", ring, make(Ball, {20, 0, 0}, z, 3), true},
      {"ball around a ring's tube", ring, make(Ball, {20, 0, 0}, z, 8), false},
      {"ball that a ring lies around", ring, make(Ball, o, z, 17), true},
      {"wall through a pipe's axis", make(Flat, o, x), pipe, false},
      {"wall beside a pipe", make(Flat, {10, 0, 0}, x), pipe, true},
      {"slanting plane", make(Flat, o, slant), pipe, false},
      {"floor below a ring", make(Flat, {0, 0, -3}, z), ring, true},
      {"wall through a ring's axis", make(Flat, o, x), ring, false},
      {"wall that touches a ring inside", make(Flat, {17, 0, 0}, x), ring, true},
      {"cone", pipe, make(Cone, o, z), true},
  };
  for (const auto& [name, a, b, may] : cases) {
    EXPECT_EQ(VekMayTouch(a, b), may) << name;
    EXPECT_EQ(VekMayTouch(b, a), may) << name << ", exchanged";
  }
}
