// Straight lines through the cells of a grid, and through boxes, against the faces of bodies.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "Bodies.h"
#include "ReplayChecks.h"
#include "VekBody.h"
#include "VekDomain.h"
#include "VekFace.h"
#include "VekMathLine.h"
#include "VekPGMGeoBox.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekGeoFace.h"
#include "pelmora/intersection/VekGeoOctreeSolver.h"

namespace {

constexpr double kRadius = 10, kHole = 4, kHeight = 25;

struct Model : Bodies {
  // Builds the tube as one shell. Only the first loop of a face is flagged in AddLoop, and the
  // side of an edge becomes its orientation, 1 or -1. MeetTube knows only kHole, so a body with
  // another hole must not be compared with it.
  VekBody* MakeBody(double hole = kHole) {
    VekBody* const body = factory->CreateBody();
    VekDomain* const shell = body->AddDomain(2);
    for (const Face& face : MakeTube(kRadius, hole, kHeight)) {
      if (face.surface->IsATypeOf(VekPlane::kType))  // it is unlimited
        face.surface->SetLimits(VekSurLimits(-kRadius, -kRadius, kRadius, kRadius, face.surface->GetParamReference()));
      VekFace* const made = shell->AddFace(face.surface, face.surface->GetLimits(), 1);
      for (size_t i = 0; i < face.loops.size(); ++i) {
        VekDomain* const loop = made->AddLoop(i == 0);
        for (const Edge& edge : face.loops[i])
          loop->AddEdge(edge.curve, edge.curve->GetStartLimit(), edge.curve->GetEndLimit(), edge.side ? 1 : -1);
      }
    }
    return body;
  }
};

// Where a line meets the tube, in closed form.
std::vector<double> MeetTube(const VekMathPoint& p, const VekMathVector& along) {
  // Splits p + t * along into a height, h + t * rise, and a part across the axis, q + t * d. The
  // walls then depend on the second alone. This needs an axis of length 1.
  const VekMathVector away = p - kTilted.GetOrigin(), axis = kTilted.GetThirdDirection();
  const double h = away * axis, rise = along * axis;
  const VekMathVector q = away - axis * h, d = along - axis * rise;
  std::vector<double> meetings;
  for (const double radius : {kRadius, kHole}) {
    // The distance from the axis equals radius where a t^2 + 2 b t + q q - radius^2 = 0; root is a
    // quarter of the discriminant. A unit line that crosses the axis squarely, with p on it, has a
    // = 1, b = 0 and root = 100 for the outer wall, so t is -10 and 10.
    const double a = d * d, b = q * d, root = b * b - a * (q * q - radius * radius);
    if (a < 1e-12 || root <= 0) continue;
    for (const double sign : {-1., 1.}) {
      const double t = (-b + sign * std::sqrt(root)) / a, height = h + t * rise;
      if (height >= 0 && height <= kHeight) meetings.push_back(t);
    }
  }
  for (const double end : {0., kHeight}) {
    if (std::fabs(rise) < 1e-9) continue;
    const double t = (end - h) / rise, radius = (q + d * t).Norm();
    // Bounds are included here and for the heights above, so a line through an edge of the tube
    // yields the same t twice.
    if (radius <= kRadius && radius >= kHole) meetings.push_back(t);
  }
  return meetings;
}

}  // namespace

TEST(BodyLines, GridMeetsEveryFace) {
  Model m;
  VekBody* const body = m.MakeBody();
  constexpr int kDepth = 4, kCells = 1 << kDepth;
  VekGeoOctreeSolver op(m.factory, m.newest, body, kDepth);
  op.Run();
  const VekMathSetOfPointsND& found = *op.GetIntPoints();
  VekMathBox box;
  body->GetBoundingBox(box);
  box.Inflate(1);
  VekMathPoint low, high;
  box.GetLow(low), box.GetHigh(high);
  // The grid is laid a second time here: a cube around the widened box, cut into 16 cells each
  // way. It has to agree with the solver's own grid, or the lines compared are not the same.
  const double side = std::max({high[0] - low[0], high[1] - low[1], high[2] - low[2]}), width = side / kCells;
  const VekMathPoint corner = box.GetBoxCenter() - VekMathVector(side, side, side) * 0.5;
  int expected = 0, missed = 0;
  for (int cell = 0; cell < kCells * kCells * kCells; ++cell) {
    // The number of a cell has three digits to the base 16: 273 = 256 + 16 + 1 gives steps (1.5,
    // 1.5, 1.5), where the halves lead to its centre.
    const VekMathVector steps(cell / kCells / kCells + 0.5, cell / kCells % kCells + 0.5, cell % kCells + 0.5);
    const VekMathPoint centre = corner + steps * width;
    for (int k = 0; k < VekGeoOctreeSolver::kDirections; ++k) {
      const VekMathVector line = VekGeoOctreeSolver::GetLightLine(k);
      double largest = 0;
      for (int c = 0; c < 3; ++c) largest = std::max(largest, std::fabs(line[c]));
      // The line leaves the cell where its largest component has covered half the width, so t /
      // half lies between -1 and 1 inside. The fourth number of a found row is this fraction.
      const double half = 0.5 * width / largest;
      for (const double t : MeetTube(centre, line)) {
        if (std::fabs(t) >= half) continue;
        ++expected;
        const VekMathPoint p = centre + line * t;
        bool isFound = false;
        for (int i = 0; i < found.GetNumberOfPoints() && !isFound; ++i) {
          const double* row = found[i];
          isFound = p.DistanceTo(VekMathPoint(row[0], row[1], row[2])) < 1e-6 && std::fabs(row[3] - t / half) < 1e-6;
        }
        missed += !isFound;
      }
    }
  }
  EXPECT_EQ(missed, 0) << "of " << expected;
  EXPECT_GT(expected, 1000);
  EXPECT_EQ(found.GetNumberOfPoints(), expected);
}

TEST(BodyLines, BoxesKeepTheFacesThatCrossThem) {
  Model m;
  VekGeoOctreeSolver* const solver = VekCreateGeoOctreeSolver(m.factory, m.newest, m.MakeBody());
  const std::unique_ptr<VekGeoOctreeSolver> owner(solver);
  VekPGMGeoFace** faces;
  const int n = solver->CreateGeoFaces(faces);
  ASSERT_EQ(n, 4);
  const VekMathPoint middle = kTilted.GetOrigin() + kTilted.GetThirdDirection() * (0.5 * kHeight);
  const VekMathVector half(20, 20, 20);
  const std::unique_ptr<VekPGMGeoBox> box(
      VekCreateGeoBox(m.factory, m.newest, VekMathBox(middle - half, middle + half), faces, n));
  VekMathSetOfPointsND* result = nullptr;
  // The offset (1, 2, 3) is 3.74 long, less than the hole's radius of 4. The line, square to the
  // axis, therefore cuts both walls twice and stays clear of the ends.
  const VekMathLine line(middle + VekMathVector(1, 2, 3), kTilted.GetFirstDirection());
  EXPECT_EQ(box->IntersectLine(line, result), 4);
  const std::unique_ptr<VekMathSetOfPointsND> ownResult(result);
  for (int i = 0; i < 4; ++i) {
    const double* row = (*result)[i];
    const VekMathPoint p(row[0], row[1], row[2]);
    const double radius = p.DistanceTo(middle);
    EXPECT_LT(std::min(std::fabs(radius - kRadius), std::fabs(radius - kHole)), 1e-6);
    EXPECT_NEAR(row[3], (p - line.GetOrigin()) * line.GetDirection(), 1e-9);
  }
  // The array and the octants in it are released separately: here the array, in the loop the
  // boxes.
  const std::unique_ptr<VekPGMGeoBox*[]> octants(box->Subdivide());
  for (int i = 0; i < 8; ++i) {
    const std::unique_ptr<VekPGMGeoBox> octant(octants[i]);
    EXPECT_NE(octant, nullptr);
  }
  const VekMathVector beside(100, 0, 0);
  const std::unique_ptr<VekPGMGeoBox> far(
      VekCreateGeoBox(m.factory, m.newest, VekMathBox(middle + beside, middle + beside + half), faces, n));
  const std::unique_ptr<VekPGMGeoBox*[]> nothing(far->Subdivide());
  EXPECT_TRUE(std::all_of(&nothing[0], &nothing[8], [](const VekPGMGeoBox* octant) { return !octant; }));
}

TEST(BodyLines, AreRecorded) {
  CheckReplay("VekGeoOctreeSolver", [](bool first) {
    Model m;
    VekGeoOctreeSolver op(m.factory, m.newest, m.MakeBody(first ? 4 : 5), 2);
    op.Run();
  });
}
