// Starts of blends between cells that do not touch.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "BlendModel.h"
#include "VekPLine.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/blend/VekNonAdjacentFaceEdgeInit.h"
#include "pelmora/blend/VekNonAdjacentFacesInit.h"

namespace {

// A rectangle of a plane; piece i of its boundary is low v, high u, high v, low u.
struct Rectangle {
  Rectangle(BlendModel& model, VekSurface* plane, double u0, double v0, double u1, double v1)
      : surface(plane), limits(u0, v0, u1, v1, plane->GetParamReference()) {
    // The first corner is repeated at the end, so that piece i can run from corner i to corner i +
    // 1 and the boundary closes, counter-clockwise in u and v.
    const double corners[5][2] = {{u0, v0}, {u1, v0}, {u1, v1}, {u0, v1}, {u0, v0}};
    for (int i = 0; i < 4; ++i) {
      boundary.push_back(model.factory->CreatePLine(plane->CreateParam(corners[i][0], corners[i][1]),
                                                    plane->CreateParam(corners[i + 1][0], corners[i + 1][1]), plane));
      starts.push_back(boundary.back()->GetStartLimit()), ends.push_back(boundary.back()->GetEndLimit());
    }
  }
  VekSurface* surface;
  VekSurLimits limits;
  // An index means the same piece in boundary, starts and ends. They are handed over as plain
  // arrays with one count, so a piece that is added or cut must be changed in all three.
  std::vector<VekPCurve*> boundary;
  std::vector<VekCrvParam> starts, ends;
};

// These follow from the order of the corners: piece 1 goes up in v at the high u, piece 3 comes
// down at the low u.
constexpr int kHighU = 1, kLowU = 3;

// Callers keep them in lists.
static_assert(std::is_copy_assignable_v<VekNonAdjacentFacesInit>);
static_assert(std::is_copy_assignable_v<VekNonAdjacentFaceEdgeInit>);

// A point that is not on the curve is reported as a failure, but the test goes on with whatever
// param then holds.
VekCrvParam On(const VekPCurve* curve, double u, double v) {
  VekCrvParam param;
  EXPECT_NE(curve->InvertSurParam(curve->GetSurface()->CreateParam(u, v), param), 0);
  return param;
}

}  // namespace

// A floor and a wall that end 2 before the corner where they would meet. The first ball touches both edges.
TEST(SeparateCells, ABallGrowsBetweenTwoFaces) {
  // Both faces begin 2 away from the corner. The ball grows to the radius 4 and would touch the
  // floor at 4, which is inside if the floor ends at 10 but too far if it ends at 3.
  const struct {
    double end;  // of the floor
    int type;
    bool staysInside;
  } cases[] = {{10, VekConstantFilletToolType, true},
               {3, VekConstantFilletToolType, false},
               {10, VekChordalFilletToolType, true},
               {3, VekChordalFilletToolType, false}};
  for (const double s : {0.01, 1., 100.})
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << "scale " << s << ", floor to " << c.end << ", tool " << c.type);
      BlendModel model(s);
      // u leads away from the corner, v along it.
      VekSurface* const ground =
          model.Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), 0, 0, 10 * s, 10 * s);
      // Here u is the height z, and z cross y is -x. The wall therefore gets the side -1 below,
      // which turns its normal towards the floor.
      VekSurface* const side =
          model.Plane(VekMathPoint(0, 0, 0), VekMathPoint(0, 0, 1), VekMathPoint(0, 1, 0), 0, 0, 10 * s, 10 * s);
      Rectangle floor(model, ground, 2 * s, 0, c.end * s, 5 * s), wall(model, side, 2 * s, 0, 10 * s, 5 * s);
      // A size is a radius or, for the chordal tool, a chord. In the right angle, the ball of
      // radius s has the chord sqrt(2) * s.
      const double size = c.type == VekChordalFilletToolType ? std::sqrt(2) * s : s;
      VekMathPoint place(0, 2.5 * s, 0);
      // A hair outside: contacts are known to the resolution.
      VekSurParam onFloor = ground->CreateParam(1.9997 * s, 2.5 * s), onWall = side->CreateParam(2 * s, 2.5 * s);
      VekCrvParam atFloor = On(floor.boundary[kLowU], 2 * s, 2.5 * s),
                  atWall = On(wall.boundary[kLowU], 2 * s, 2.5 * s);
      // Counted again at the end of a round that stops at an edge: the operator must not leave
      // curves of its own in the factory.
      const int objects = model.factory->GetNumberOfObjects(VekCurve::kType);
      // The ball is to grow from 2 * size, where it touches both faces at their low edges, to 4 *
      // size.
      VekNonAdjacentFacesInit init(model.factory, model.newest, c.type, 4 * size, 2 * size, place, &floor.limits,
                                   floor.boundary.data(), 4, floor.starts.data(), floor.ends.data(), 1, ground, onFloor,
                                   floor.boundary[kLowU], atFloor, 0, &wall.limits, wall.boundary.data(), 4,
                                   wall.starts.data(), wall.ends.data(), -1, side, onWall, wall.boundary[kLowU], atWall,
                                   0);
      ASSERT_EQ(init.Run(), VekMathOK);
      uchar status[2];
      VekSurParam contacts[2];
      for (int i : {0, 1}) init.GetStatus(i + 1, status[i]), init.GetResultOnFace(i + 1, contacts[i]);
      // Status 1 means that the contact is still inside the face, 0 that it has come to an edge.
      EXPECT_EQ(status[0], c.staysInside);
      EXPECT_EQ(status[1], 1);
      const double epsilon = model.factory->GetToleranceObject().Epsg();
      // The contact is as far from the corner as the radius is long. The factor s / size turns a
      // chord back into a radius: 4 * sqrt(2) * s gives 4 * s.
      EXPECT_NEAR(contacts[1].GetParamU(), init.GetLastRadius() * s / size, epsilon);
      EXPECT_NEAR(contacts[1].GetParamV(), 2.5 * s, epsilon);
      if (c.staysInside) {
        EXPECT_NEAR(init.GetLastRadius(), 4 * size, epsilon);
        continue;
      }
      VekPCurve* edge;
      VekCrvParam onEdge;
      init.GetResultOnEdge(1, edge, onEdge);
      EXPECT_EQ(edge, floor.boundary[kHighU]);
      EXPECT_LT(edge->EvalPoint(onEdge).DistanceTo(VekMathPoint(3 * s, 2.5 * s, 0)), epsilon);
      EXPECT_EQ(model.factory->GetNumberOfObjects(VekCurve::kType), objects);
    }
}

// The ball has its size already. Its contacts lie at vertices, where each edge goes on straight or turns.
TEST(SeparateCells, ABallThatCannotGrowStartsAtTheVertex) {
  for (const bool goesOn : {true, false}) {
    BlendModel model;
    VekSurface* const ground =
        model.Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), 0, 0, 10, 10);
    VekSurface* const side =
        model.Plane(VekMathPoint(0, 0, 0), VekMathPoint(0, 0, 1), VekMathPoint(0, 1, 0), 0, 0, 10, 10);
    Rectangle floor(model, ground, 0, 0, 10, 5), wall(model, side, 0, 0, 10, 5);
    // At v = 2 the vertex lies within the low side of the rectangle, at v = 0 it is a corner of
    // it.
    const double v = goesOn ? 2 : 0;
    VekSurParam onFloor = ground->CreateParam(0, v), onWall = side->CreateParam(0, v);
    for (Rectangle* face : {&floor, &wall}) {
      if (!goesOn) continue;
      // The edge is cut at the vertex.
      const VekCrvParam cut = On(face->boundary[kLowU], 0, v);
      // Piece 3 runs from v = 5 down to 0. The new piece 4 takes the stretch from v to 0, and the
      // changed end below stops piece 3 at the vertex, though its curve stays whole.
      face->boundary.push_back(model.factory->CreatePLine(face->surface->CreateParam(0, v),
                                                          face->surface->CreateParam(0, 0), face->surface));
      face->starts.push_back(face->boundary.back()->GetStartLimit());
      face->ends.push_back(face->boundary.back()->GetEndLimit());
      face->ends[kLowU] = cut;
    }
    VekMathPoint place(0, v, 0);
    // One parameter serves for both faces, because their low edges are made from the same numbers.
    VekCrvParam at = On(floor.boundary[kLowU], 0, v);
    const int count = static_cast<int>(floor.boundary.size());
    VekNonAdjacentFacesInit init(model.factory, model.newest, VekChordalFilletToolType, 0, 0, place, &floor.limits,
                                 floor.boundary.data(), count, floor.starts.data(), floor.ends.data(), 1, ground,
                                 onFloor, floor.boundary[kLowU], at, 0, &wall.limits, wall.boundary.data(), count,
                                 wall.starts.data(), wall.ends.data(), -1, side, onWall, wall.boundary[kLowU], at, 0);
    ASSERT_EQ(init.Run(), VekMathOK);
    for (const int i : {1, 2}) {
      uchar status;
      VekPCurve* edge;
      VekCrvParam onEdge;
      init.GetStatus(i, status), init.GetResultOnEdge(i, edge, onEdge);
      EXPECT_EQ(status, goesOn);
      // The result moves from the piece given, kLowU, to the one that follows it at the vertex:
      // piece 4 where the edge goes straight on, piece 0 where it turns at the corner.
      EXPECT_EQ(edge, (i == 1 ? floor : wall).boundary[goesOn ? 4 : 0]);
      EXPECT_LT(edge->EvalPoint(onEdge).DistanceTo(place), 1e-9);
    }
  }
}

// A ball on a floor that leans against an edge at the height h: its contact is sqrt(2 h r - h^2) away from the foot.
TEST(SeparateCells, ABallGrowsBetweenAFaceAndAnEdge) {
  constexpr double kHeight = 2;
  for (const int type : {int(VekConstantFilletToolType), int(VekChordalFilletToolType)})
    for (const double end : {3., 20.}) {
      BlendModel model;
      VekSurface* const ground =
          model.Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), 0, 0, 20, 20);
      VekSurface* const side =
          model.Plane(VekMathPoint(0, 0, 0), VekMathPoint(0, 1, 0), VekMathPoint(0, 0, 1), 0, 0, 20, 20);
      Rectangle floor(model, ground, 1, 0, end, 10);
      // On this plane u is y and v is z, so the edge runs above the floor's v axis at the height
      // 2.
      VekPCurve* const edge =
          model.factory->CreatePLine(side->CreateParam(0, kHeight), side->CreateParam(10, kHeight), side);
      VekCrvParam onEdge = On(edge, 5, kHeight), unused;
      // Sizes: radii, or the distance from the contact to the edge.
      const bool isChordal = type == VekChordalFilletToolType;
      // For size 5 a ball reaches sqrt(20 - 4) = 4 and a chord sqrt(25 - 4) = 4.58. Both stay on
      // the floor that ends at 20 and cross the edge of the one that ends at 3.
      const auto reach = [&](double size) {
        return isChordal ? std::sqrt(size * size - kHeight * kHeight)
                         : std::sqrt(2 * kHeight * size - kHeight * kHeight);
      };
      // Either first size gives a reach of sqrt(8 - 4) = 2, so the same start fits both tools.
      const double size0 = isChordal ? std::sqrt(8) : 2, size = 5;
      VekSurParam start = ground->CreateParam(2.1, 5);  // near the true one
      VekNonAdjacentFaceEdgeInit init(model.factory, model.newest, type, size, size0, &floor.limits,
                                      floor.boundary.data(), 4, floor.starts.data(), floor.ends.data(), 1, ground,
                                      start, nullptr, unused, 1, edge, onEdge);
      ASSERT_EQ(init.Run(), VekMathOK);
      uchar status;
      init.GetStatus(1, status);
      EXPECT_EQ(status, reach(size) < end);
      if (status) {
        VekSurParam contact;
        init.GetResultOnFace(1, contact);
        EXPECT_NEAR(contact.GetParamU(), reach(size), 1e-6);
        EXPECT_NEAR(contact.GetParamV(), 5, 1e-6);
      } else {
        VekPCurve* crossed;
        // From here on unused holds the place on the crossed edge, which must still be at v = 5,
        // level with the start.
        init.GetResultOnEdge(1, crossed, unused);
        EXPECT_EQ(crossed, floor.boundary[kHighU]);
        EXPECT_LT(crossed->EvalPoint(unused).DistanceTo(VekMathPoint(end, 5, 0)), 1e-6);
      }
    }
}
