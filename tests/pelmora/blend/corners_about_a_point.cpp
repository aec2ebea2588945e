// Places of surfaces at one distance from a point, and from two curves.
#include <gtest/gtest.h>

#include <cmath>

#include "AlignedModels.h"
#include "BlendModel.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "VekCartesianPoint.h"
#include "VekError.h"
#include "VekIPGMConnectTool.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPoint.h"
#include "VekSphere.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekEuclidianCornerReconvergence.h"
#include "pelmora/blend/VekEuclidianCornerTool.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

// The length of all places. Each lies at the radius, and the places run round the point as the side says.
double ExpectCorner(VekConnect& blend, const VekMathPoint& point, const VekSurface& surface,
                    const VekEuclidianCornerTool& tool) {
  constexpr int kPlaces = 400;
  const double resolution = surface.GetToleranceObject().Resolution();
  double length = 0;
  blend.Run();
  for (blend.Beginning(); blend.Next();) {
    const auto* const contact = dynamic_cast<const VekPCurve*>(blend.GetPiece()->GetGuide(1));
    VekMathPoint last;
    // The sum of 400 chords falls short of a full circle by about one part in 100000, far below
    // the tolerances of the callers.
    for (int k = 0; k <= kPlaces; ++k) {
      VekCrvParam on;
      on.SetParam(double(k) / kPlaces, contact->GetLimits());
      const VekMathPoint place = contact->EvalPoint(on);
      EXPECT_NEAR(place.DistanceTo(point), tool.GetRadius(), resolution) << k;
      VekSurParam uv;
      VekMathVector normal;
      contact->GetSurParam(on, uv);
      surface.EvalNormal(uv, normal);
      // Circles of a parameter plane run to the left whatever the side.
      const int side = contact->IsATypeOf(VekPCircle::kType) ? 1 : tool.GetSide();
      if (k > 0) {
        // The cross product points to the left as seen from the normal: with normal z and the
        // place at +x it is +y. Side 1 thus asks for counter-clockwise steps, side -1 for
        // clockwise ones. The first place has no step before it.
        EXPECT_GT((normal ^ (place - point)) * (place - last) * side, 0) << k;
        length += place.DistanceTo(last);
      }
      last = place;
    }
  }
  return length;
}

}  // namespace

TEST(Corners, AreCirclesOnPlanesAndSpheres) {
  BlendModel model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 50, 50);
  VekSurface* const sphere = model.factory->CreateSphere(VekMathAxis(), 40);
  // A plane in shape but a spline in kind, so the circle is checked on a free-form surface as
  // well.
  VekSurface* const flat = MakeSplineSurface(
      model.factory, [](double u, double v) { return VekMathPoint(60 * u - 30, 60 * v - 30, 0); }, 60, 60);
  // A point 8 above the plane leaves a circle of radius sqrt(100 - 64) = 6; one 12 above is out of
  // reach and gives nothing. On the sphere a chord of 20 spans 2 asin(0.25) at its centre, so the
  // circle has radius 40 sin(2 asin(0.25)) = 19.36.
  const struct {
    VekMathPoint point;
    VekSurface* surface;
    double radius, length;
  } cases[] = {
      {{0, 0, 0}, plane, 10, 10 * VekPI},  // half of it
      {{20, 0, 0}, plane, 10, 10 * Vek2PI}, {{20, 0, 8}, plane, 10, 6 * Vek2PI},
      {{20, 0, 12}, plane, 10, 0},          {{40, 0, 0}, sphere, 20, 40 * std::sin(2 * std::asin(0.25)) * Vek2PI},
      {{1, 2, 0}, flat, 10, 10 * Vek2PI}};
  for (const auto& c : cases)
    for (const int side : {1, -1}) {
      VekEuclidianCornerTool tool(model.newest, side, c.radius);
      const std::unique_ptr<VekConnect> blend =
          model.Create({nullptr, 1, model.factory->CreateCartesianPoint(c.point)}, {c.surface, 1}, tool);
      EXPECT_NEAR(ExpectCorner(*blend, c.point, *c.surface, tool), c.length, 0.02) << &c - cases;
    }
}

// A large ball cuts off all the tops of an egg box.
TEST(Corners, GoRoundEachOfManyHills) {
  BlendModel model;
  constexpr int kHills = 40;  // and hollows, each way
  constexpr double kRadius = 1e5, kSize = 5 * kHills;
  VekSurface* const surface = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        return VekMathPoint(kSize * u, kSize * v, 2 * std::sin(VekPI * kHills * u) * std::sin(VekPI * kHills * v));
      },
      kSize, kSize, 4 * kHills, 4 * kHills);
  VekEuclidianCornerTool tool(model.newest, 1, kRadius);
  // The ball's bottom is at height 1.5 and rises by d^2 / 2e5, at most 0.1 at the corners 141
  // away. So it passes below each top at 2 and above the hollows at -2.
  const VekMathPoint centre(kSize / 2, kSize / 2, kRadius + 1.5);
  const std::unique_ptr<VekConnect> blend =
      model.Create({nullptr, 1, model.factory->CreateCartesianPoint(centre)}, {surface, 1}, tool);
  blend->Run();
  // The product of the sines makes 40 by 40 fields, hills and hollows in turn: 800 tops, each with
  // a closed curve of its own.
  EXPECT_EQ(blend->GetNumberOfResults(), kHills * kHills / 2);
}

TEST(Corners, AreFoundWhereTheBallIsSmall) {
  const struct {
    unsigned seed;
    const char* kind;
  } cases[] = {{1198, "rational NURBS"}, {2158, "long NURBS"}, {2820, "rational NURBS"}};
  for (const auto& c : cases) {
    BlendModel model;
    RandomSurfaces random(model.factory, c.seed);
    // The draws must stay in this order, this unused one included, because each seed stands for
    // the surface, point and radius that follow from it.
    random.Integer(0, 19);
    VekSurface* const surface = random.Make(c.kind);
    double uMin, vMin, uMax, vMax;
    surface->GetLimits().GetExtremities(uMin, vMin, uMax, vMax);
    const double v = random.Number(vMin, vMax), u = random.Number(uMin, uMax);
    const VekMathPoint point = surface->EvalPoint(surface->CreateParam(u, v));
    VekEuclidianCornerTool tool(model.newest, 1, random.Number(1, 20));
    const std::unique_ptr<VekConnect> blend =
        model.Create({nullptr, 1, model.factory->CreateCartesianPoint(point)}, {surface, 1}, tool);
    // The point lies on the surface, so where the ball is small against the surface's curvature
    // the curve is nearly a circle, and its length over the radius nearly 2 pi.
    EXPECT_NEAR(ExpectCorner(*blend, point, *surface, tool) / tool.GetRadius(), Vek2PI, 0.05) << c.seed;
  }
}

// From the border, or from near a place that the caller gives: half a circle begins at (0, -10).
TEST(Corners, EndWhereTheCallerSays) {
  BlendModel model;
  VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 50, 50);
  // The start is only near the circle, at 10.3 instead of 10; the end (6, 8) lies on it at 0.927
  // radians.
  const double start[2] = {10.3, 0}, end[2] = {6, 8};
  VekMathSetOfPointsND starts(2);
  starts.AddPoint(start);
  for (const bool isStartGiven : {false, true})
    for (const int side : {1, -1}) {
      VekEuclidianCornerTool tool(model.newest, side, 10);
      const std::unique_ptr<VekConnect> blend =
          model.Create({nullptr, 1, model.factory->CreateCartesianPoint({0, 0, 0})}, {plane, 1}, tool);
      if (isStartGiven) blend->SetStartingPoints(&starts, VekIntersectionSignUnknown, false);
      blend->SetPointingPoint(end);
      const double toEnd = std::atan2(8, 6), begin = isStartGiven ? 0 : -side * VekPIBY2;
      // From the border, side 1 runs from -pi/2 to 0.927, length 24.98, and side -1 down from
      // pi/2, length 6.44. From the given start, side 1 covers 0.927, length 9.27, but side -1
      // turns away from the end and stops at the border after a quarter turn, 15.71.
      const double angle = isStartGiven && side < 0 ? VekPIBY2 : side * (toEnd - begin);  // then the border comes first
      EXPECT_NEAR(ExpectCorner(*blend, {0, 0, 0}, *plane, tool), 10 * angle, 0.02) << isStartGiven << " " << side;
      EXPECT_EQ(blend->GetNumberOfResults(), 1);
    }
}

// Points in the middle of balls and rings, on axes and borders.
TEST(Corners, AreTheSameOnAlignedParts) {
  const AlignedModels models;
  for (const double radius : {5., 10.}) {
    VekEuclidianCornerTool tool(models.newest, 1, radius);
    auto* const itf = static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
    EXPECT_EQ(models.Compare(&AlignedPart::points, &AlignedPart::surfaces, 0.01,
                             [&](const AlignedPart&, const VekMathPoint& point, VekSurface* surface) {
                               // Made with VekSkillRunNow, so the results are read with no call of
                               // Run, unlike after model.Create.
                               const std::unique_ptr<VekConnect> blend(CreateConnect(
                                   models.factory, models.newest, models.factory->CreateCartesianPoint(point), surface,
                                   1, itf, VekSkillRunNow));
                               // The answer is the count of pieces and their summed length;
                               // Compare returns texts, and none are expected.
                               std::vector<double> answer = {double(blend->GetNumberOfResults()), 0};
                               for (blend->Beginning(); blend->Next();) {
                                 const VekCurve* const contact = blend->GetPiece()->GetGuide(1);
                                 answer[1] += VekMassProperties1D(models.newest, contact).GetLength();
                               }
                               return answer;
                             }),
              std::vector<std::string>());
    // Gives back what QueryInterface took, after the last use and before the tool goes out of
    // scope.
    itf->Release();
  }
}

TEST(Corners, CanBeReplayed) {
  CheckReplay("VekConnectPtSur", [](bool isFirst) {
    BlendModel model;
    VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 50, 50);
    VekEuclidianCornerTool tool(model.newest, 1, isFirst ? 10 : 11);
    model.Create({nullptr, 1, model.factory->CreateCartesianPoint({5, 0, 0})}, {plane, 1}, tool)->Run();
  });
}

// 3 beside one line, 4 beside another at a right angle; then on the first one.
TEST(Corners, LieBetweenCurves) {
  // Returns four numbers for a solution but only the status when there is none, so that the checks
  // can tell the cases apart by size.
  const auto run = [](double first, double second) {
    BlendModel model;
    VekSurface* const plane = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
    VekCurve* const along = model.factory->CreatePLine(plane->CreateParam(-40, 0), plane->CreateParam(40, 0), plane);
    VekCurve* const across = model.factory->CreateLine(VekMathPoint(5, -40, 0), VekMathPoint(5, 40, 0));
    VekSurLimits limits = plane->GetLimits();
    VekCrvLimits ends[2] = {along->GetLimits(), across->GetLimits()};
    // (9, 3), (1, 3), (9, -3) and (1, -3) are all 3 from the first line and 4 from the second. The
    // start at (12, 2) selects (9, 3); on the curves the search starts at x = 8 and y = 0.
    VekSurParam start = plane->CreateParam(12, 2), place;
    VekCrvParam starts[2], on[2];
    starts[0].SetParam(0.6, ends[0]), starts[1].SetParam(0.5, ends[1]);
    VekEuclidianCornerReconvergence search(model.factory, model.newest, plane, along, across, first, second, limits,
                                           ends[0], ends[1], start, starts[0], starts[1]);
    const int status = search.Run();
    if (search.GetNbOfSolutions() == 0) return std::vector<double>{double(status)};
    search.Beginning(), search.Next();
    search.GetSolution(place, on[0], on[1]);
    return std::vector<double>{place.GetParamU(), place.GetParamV(), along->EvalPoint(on[0]).GetX(),
                               across->EvalPoint(on[1]).GetY()};
  };
  for (const double first : {3., 0.}) {
    // The place is (5 + 4, first); its feet are x = 9 on the first line and y = first on the
    // second.
    const std::vector<double> found = run(first, 4), expected = {9, first, 9, first};
    ASSERT_EQ(found.size(), 4u) << first;
    for (size_t k = 0; k < 4; ++k) EXPECT_NEAR(found[k], expected[k], 1e-6) << first << " " << k;
  }
  // Distance 0 from the second curve is turned down with status 1, though 0 from the first is
  // accepted above. At 100 the place would be at x = 105 or -95, off the plane, which gives status
  // 0 and no solution.
  EXPECT_EQ(run(3, 0), std::vector<double>{1});
  EXPECT_EQ(run(3, 100), std::vector<double>{0});
  CheckReplay("VekEuclidianCornerReconvergence", [&](bool isFirst) { run(isFirst ? 3 : 2.9, 4); });
}
