// Whether points lie in closed bodies.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "Bodies.h"
#include "ReplayChecks.h"
#include "VekSphere.h"
#include "VekTorus.h"
#include "pelmora/analysis/VekPositionPtVol.h"

namespace {

// The operator wants everything in rows.
struct Shell {
  // counts and boxes hold one entry for each face, the other rows one for each edge, in the order
  // of the faces. A count tells how many edge entries belong to its face, so the rows must grow
  // together.
  std::vector<int> counts;
  std::vector<VekPCurve*> curves;
  std::vector<VekCrvParam> starts, ends;
  std::vector<VekMathBox> boxes;
  explicit Shell(const std::vector<Face>& faces, bool isInSense = false) {
    for (const Face& face : faces) {
      int count = 0;
      VekMathBox box;
      for (const std::vector<Edge>& loop : face.loops)
        for (const Edge& edge : loop) {
          curves.push_back(edge.curve);
          starts.push_back(edge.curve->GetLimits().GetLow()), ends.push_back(edge.curve->GetLimits().GetHigh());
          // With isInSense, an edge whose side is false gets its ends exchanged and starts at its
          // high limit. Otherwise edges go from low to high.
          if (!edge.side && isInSense) std::swap(starts.back(), ends.back());
          VekMathBox own;
          edge.curve->GetBoundingBox(edge.curve->GetLimits(), own);
          box.AddInside(own);
          ++count;
        }
      // A plane face stays within the box of its edges. A curved one may bulge beyond them, as a
      // ball does, so the surface itself is asked.
      if (!face.surface->IsATypeOf(VekPlaneType)) face.surface->GetBoundingBox(face.surface->GetLimits(), box);
      counts.push_back(count), boxes.push_back(box);
    }
  }
  // The answer is 1 inside, 0 on the shell and -1 outside.
  int Locate(Bodies& model, const VekMathPoint& point) const {
    VekPositionPtVol op(model.factory, model.newest, static_cast<int>(counts.size()), counts.data(), curves.data(),
                        starts.data(), ends.data(), boxes.data(), point, 1e-3);
    op.Run();
    return op.GetPosition();
  }
};

}  // namespace

TEST(Volumes, PointsInsideOutsideAndOnTheShell) {
  Bodies model;
  const double radius = 30, hole = 12, height = 50;
  const Shell tube(model.MakeTube(radius, hole, height));
  const Shell ball({model.Whole(model.factory->CreateSphere(kTilted, radius))});
  std::mt19937 random(4);
  std::uniform_real_distribution<double> spread(-1, 1);
  for (int i = 0; i < 60; ++i) {
    // x and y reach 35 where the radius is 30, and z goes from -5 to 55 where the height is 50, so
    // points can fall on both sides of each border.
    const double x = 35 * spread(random), y = 35 * spread(random), z = 25 + 30 * spread(random);
    const VekMathPoint point = kTilted.GetOrigin() + x * kTilted.GetFirstDirection() +
                               y * kTilted.GetSecondDirection() + z * kTilted.GetThirdDirection();
    const double r = std::hypot(x, y);
    EXPECT_EQ(tube.Locate(model, point), r < radius && r > hole && z > 0 && z < height ? 1 : -1) << i;
    EXPECT_EQ(ball.Locate(model, point), r * r + z * z < radius * radius ? 1 : -1) << i;
  }
  const auto at = [](double x, double z) {
    return kTilted.GetOrigin() + x * kTilted.GetFirstDirection() + z * kTilted.GetThirdDirection();
  };
  EXPECT_EQ(tube.Locate(model, at(20, 0)), 0);                                            // on an end
  for (double x = 13; x < 30; ++x) EXPECT_EQ(tube.Locate(model, at(x, height)), 0) << x;  // level with where it starts
  EXPECT_EQ(tube.Locate(model, at(30, 20)), 0);                                           // on the seam of the wall
  EXPECT_EQ(tube.Locate(model, at(12, height)), 0);                                       // on an edge
  EXPECT_EQ(tube.Locate(model, at(5, 0)), -1);      // in the plane of an end, in its hole
  EXPECT_EQ(ball.Locate(model, at(0, radius)), 0);  // at a pole
  EXPECT_EQ(ball.Locate(model, at(0, 0)), 1);
  // x = 20 lies in the material between 12 and 30, x = 40 outside it, so the two calls differ in
  // their answers too.
  CheckReplay("VekPositionPtVol", [&](bool isFirst) { tube.Locate(model, at(isFirst ? 20 : 40, 10)); });
}

TEST(Volumes, BordersOfFacesMayCrossSeamsAndGoRoundPoles) {
  Bodies model;
  std::mt19937 random(5);
  std::uniform_real_distribution<double> spread(-model.kCapRadius, model.kCapRadius);
  std::vector<std::pair<VekMathVector, std::vector<Face>>> caps = model.MakeCaps();
  for (auto& cap : model.MakeCaps(model.MakeGapingBall(0.004))) caps.push_back(std::move(cap));
  for (const auto& [middle, faces] : caps) {
    const Shell cap(faces, true);
    for (int i = 0; i < 40; ++i) {
      const VekMathVector place(spread(random), spread(random), spread(random));
      // A plane at distance kCapRadius - kCapHeight from the centre cuts the cap off the ball. The
      // product is a height along middle as long as that has length 1.
      const bool isInside = place.Norm() < model.kCapRadius && place * middle > model.kCapRadius - model.kCapHeight;
      EXPECT_EQ(cap.Locate(model, VekMathPoint() + place), isInside ? 1 : -1) << middle.GetZ() << " " << i;
    }
  }
  // Both seams of a ring cross in this part of it.
  VekSurface* const ring = model.factory->CreateTorus(VekMathAxis(), 80, 0, 2 * VekPI, 30, 0, 2 * VekPI);
  const Shell part(model.CutOff(ring, VekMathPoint(95, 0, 0), VekMathVector(1, 0, 0)), true);
  for (int i = 0; i < 40; ++i) {
    // 102.5 is halfway between the cut at 95 and the outermost place of the ring, 80 + 30 = 110.
    const VekMathPoint place(102.5 + spread(random) / 3, spread(random), spread(random));
    // How far the place is from the circle in the middle of the tube, within the plane of the
    // ring. At (100, 0, 25) this is 20, and hypot(20, 25) = 32 is more than 30: outside.
    const double across = std::hypot(place[0], place[1]) - 80;
    EXPECT_EQ(part.Locate(model, place), place[0] > 95 && std::hypot(across, place[2]) < 30 ? 1 : -1) << i;
  }
}
