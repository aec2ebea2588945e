// What covers what in the pictures that developers see.
#include <gtest/gtest.h>

#include <algorithm>

#include "VekPaintOrder.h"

namespace {

// Tilts the square along x about its middle: with slope 1 and half 10 the corners lie 10 below and
// 10 above depth. A larger depth is nearer to the eye.
VekSeenShape MakeSquare(double x, double y, double half, double depth, double slope = 0) {
  VekSeenShape shape;
  for (const auto& [dx, dy] : {std::pair(-half, -half), {half, -half}, {half, half}, {-half, half}})
    shape.corners.push_back({x + dx, y + dy, depth + slope * dx});
  return shape;
}

}  // namespace

TEST(PaintOrder, NearShapesCoverFarOnesWhereverTheirMiddlesLie) {
  struct Case {
    const char* what;
    VekSeenShape far, near;
  };
  // The board's depth equals x, so at x = -8 a chip at -7.9 is in front although the board's
  // middle is at 0, and at x = 8 a chip at 7.9 is behind. The two lines lie exactly in the board's
  // plane and must still be painted over it.
  for (const Case& c : {Case{"a chip on the far end of a board that leans towards the eye", MakeSquare(0, 0, 10, 0, 1),
                             MakeSquare(-8, 0, 1, -7.9, 1)},
                        Case{"a chip under the near end", MakeSquare(8, 0, 1, 7.9, 1), MakeSquare(0, 0, 10, 0, 1)},
                        Case{"a line drawn on a board", MakeSquare(0, 0, 10, 0, 1), {{{-9, 2, -9}, {-7, 2, -7}}, 0.01}},
                        Case{"a piece of a small curve on a board",
                             MakeSquare(0, 0, 10, 0, 1),
                             {{{-9, 2, -9}, {-8.999, 2, -8.999}}, 0.01}}}) {
    EXPECT_EQ(VekFindPaintOrder({c.far, c.near}), (std::vector{0, 1})) << c.what;
    // Indices run from the first painted to the last. Swapping the input shows that its order does
    // not decide.
    EXPECT_EQ(VekFindPaintOrder({c.near, c.far}), (std::vector{1, 0})) << c.what;
  }
}

TEST(PaintOrder, ShapesThatCoverEachOtherInARingAreAllPainted) {
  // Four laths around a square, each over the next one, and a plate under all of them.
  std::vector<VekSeenShape> shapes = {MakeSquare(0, 0, 12, -20)};
  for (int turn = 0; turn < 4; ++turn) {
    VekSeenShape lath;
    for (const auto& [x, y] : {std::pair(-10.0, 4.0), {10.0, 4.0}, {10.0, 6.0}, {-10.0, 6.0}}) {
      double at[2] = {x, y};
      // Each turn is 90 degrees: (10, 4) becomes (-4, 10) and keeps its depth of 1.
      for (int k = 0; k < turn; ++k) std::swap(at[0], at[1]), at[0] = -at[0];
      lath.corners.push_back({at[0], at[1], x / 10});
    }
    shapes.push_back(lath);
  }
  std::vector<int> order = VekFindPaintOrder(shapes);
  EXPECT_EQ(order.front(), 0);
  std::sort(order.begin(), order.end());
  EXPECT_EQ(order, (std::vector{0, 1, 2, 3, 4}));
}
