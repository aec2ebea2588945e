// Intersections of grids of surfaces: the same curves as those of the whole surfaces, whichever way they are made.

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "RunElsewhere.h"
#include "SplineSurface.h"
#include "TemporaryFolder.h"
#include "TestModel.h"
#include "VekCrvLimits.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekError.h"
#include "VekExtOzmReplay.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPiecewiseXDel.h"
#include "VekMathPlane.h"
#include "VekMultiSurface.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmReplayRecord.h"
#include "VekOzmStream.h"
#include "VekPlane.h"
#include "VekReplayFile.h"
#include "VekSphere.h"
#include "VekString.h"
#include "VekTorus.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/intersection/VekCubicMultiSurfaceIntersectionCurve.h"
#include "pelmora/intersection/VekIntersectionMultiSurface.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

using Op = VekIntersectionMultiSurface;
using Points = std::vector<VekMathPoint>;
// Run turns the value into the last two flags of the factory function: Walk sets neither,
// Interpolation the first, Track the second. Replays also uses it as an index into its operator
// names, so the order of the three counts.
enum Way { Walk, Interpolation, Track };  // how the curve is made

// A surface as n x m cells.
std::unique_ptr<VekMultiSurface> Divide(VekSurface* surface, int n, int m) {
  // All cells share the one surface and differ in their limits alone. A plane from -30 to 30 in
  // three cells gets the borders -30, -10, 10 and 30.
  double low[2], high[2];
  surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  auto grid = std::make_unique<VekMultiSurface>(n, m);
  // The cast keeps the fraction from being an integer division. Neighbours compute their common
  // border from the same arguments, so it is the same number for both, and since std::lerp is
  // exact at 0 and 1 the outer cells end just where the surface does.
  const auto at = [&](int k, int i, int count) { return std::lerp(low[k], high[k], i / double(count)); };
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < m; ++j)
      grid->SetSurface(
          i, j, surface,
          VekSurLimits(at(0, i, n), at(1, j, m), at(0, i + 1, n), at(1, j + 1, m), surface->GetParamReference()));
  return grid;
}

// Takes over the constructors of TestModel, so that a test may ask for a scale. The surfaces are
// made in the factory of the model; Run then puts one operator over two grids of them.
struct Model : TestModel {
  using TestModel::TestModel;
  const VekMathPoint o;
  const VekMathVector x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

  VekSurface* Plane(const VekMathPoint& origin, const VekMathVector& u, const VekMathVector& v,
                    double size = 30) const {
    // The limits reach equally far to both sides of the origin. Tests count on that: an even
    // number of cells puts a border through the origin, and three cells put borders at -10 and 10.
    VekPlane* const plane = factory->CreatePlane(VekMathPlane(origin, u, v));
    plane->SetLimits(VekSurLimits(-size, -size, size, size, plane->GetParamReference()));
    return plane;
  }
  VekSurface* Cylinder(const VekMathVector& u, const VekMathVector& v, double radius) const {
    // The axis is u ^ v, and the full turn starts at u, so the choice of u places the seam.
    // Cylinder(y, -x) is thus the same surface as Cylinder(x, y), with its seam a quarter turn
    // further.
    return factory->CreateCylinder(VekMathAxis(o, u, v, u ^ v), radius, -20, 20, 0, Vek2PI);
  }
  // Between the first and the last of the points, through all of them.
  std::unique_ptr<Op> Run(VekMultiSurface& a, VekMultiSurface& b, Points points, Way way, int result = 1) const {
    // The operator expects the initial and the exit point behind the points of the way. Three
    // points p0, p1, p2 become p0, p1, p2, p0, p2: after the first push_back, the old last point
    // stands at size - 2.
    points.push_back(points.front());
    points.push_back(points[points.size() - 2]);
    // The list takes the addresses of the elements, so it is filled after the last push_back; a
    // later one could move the vector and leave the addresses dangling.
    VekListPtrVekMathPoint list;
    for (VekMathPoint& point : points) list.Append(&point);
    std::unique_ptr<Op> op(
        VekCreateIntersectionMultiSurface(factory, newest, &a, &b, way == Interpolation, way == Track));
    op->SetPoints(&list);
    // A result of 1 does not mean that the curve arrived: a walk that stops short returns it too.
    // Whether both ends were met is told by IsResultValid, which the callers ask.
    EXPECT_EQ(op->Run(), result);
    return op;
  }
};

double Length(const VekCurve* curve) {
  // Measures within the present limits of the curve, so tests narrow those first when they want
  // the length of a part. The operator is a temporary that lives until GetLength has returned.
  return std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(curve))->GetLength();
}

// f(t0) to f(t1), and f nowhere else.
Points Sample(const std::function<VekMathPoint(double)>& f, double t0, double t1, int n = 9) {
  // Needs n of at least 2, since n - 1 is the divisor. Nine points stand an eighth of the way
  // apart, the last at exactly t1, and t0 may be the greater one for a way that runs backwards.
  Points points;
  for (int i = 0; i < n; ++i) points.push_back(f(std::lerp(t0, t1, i / (n - 1.))));
  return points;
}

// The curves run from the first to the last point without a hole, on both surfaces, and as long as the true curve.
void Check(Op& op, const Points& points, double length, double resolution) {
  int badPoint;
  uchar reversed;
  EXPECT_TRUE(op.IsResultValid(badPoint, reversed)) << badPoint;
  VekListPtrVekEdgeCurve curves;
  op.GetEdgeCurves(&curves);
  // A failed ASSERT leaves this function but not the test that called it, so the remaining ways
  // and cases are still tried.
  ASSERT_GT(curves.Size(), 0);
  EXPECT_FALSE(reversed);
  // Holds where the next curve has to begin: first at the first point, then at the high end of the
  // curve before. Curves in the wrong order, turned round or with a hole between them fail on
  // this.
  VekMathPoint end = points.front();
  double found = 0;
  for (VekEdgeCurve* curve : curves) {
    EXPECT_LE(curve->EvalPoint(curve->GetLimits().GetLow()).DistanceTo(end), resolution);
    EXPECT_LE(curve->ComputeMaxGap(), resolution);
    end = curve->EvalPoint(curve->GetLimits().GetHigh());
    found += Length(curve);
  }
  EXPECT_LE(end.DistanceTo(points.back()), resolution);
  // The length finds what the ends cannot: a detour, a doubled stretch or the wrong way round. On
  // a circle of radius 5 from angle 5 to 9 it is 20, while the other way between the same ends is
  // 11.4 long.
  EXPECT_NEAR(found, length, 10 * resolution);
}

}  // namespace

TEST(MultiSurfaceWalk, ACurveAcrossManyCellsIsThatOfTheWholeSurfaces) {
  const Model m;
  // A hilly floor, and a bent wall that stands on it.
  const auto hills = [](double u, double v) {
    return VekMathPoint(100 * u, 100 * v, 5 * std::sin(6 * u) * std::cos(5 * v));
  };
  // The wall reaches from -20 to 20 in height and the hills from -5 to 5 at most, and its y stays
  // between 20 and 80 on a floor of 100. So the two meet in one curve from side to side.
  const auto bend = [](double u, double v) { return VekMathPoint(100 * u, 50 + 30 * std::sin(5 * u), 40 * v - 20); };
  // The shapes stay the same while their parameters run to 1 or to 100. A step or tolerance that
  // was measured in parameters instead of lengths would show here.
  for (const double size : {1., 100.}) {  // of the parameters
    VekSurface* const floor = MakeSplineSurface(m.factory, hills, size, size);
    VekSurface* const wall = MakeSplineSurface(m.factory, bend, size, 0.4 * size);
    const std::unique_ptr<VekIntersectionSurSur> whole(
        VekCreateIntersection(m.factory, m.newest, floor, wall, VekSkillRunNow));
    // The points of a case are all taken from this one curve, so there must not be a second.
    // NextCurve has to come before GetEdgeCurve, as it moves on to the first.
    ASSERT_EQ(whole->GetNumberOfCurves(), 1);
    whole->NextCurve();
    VekEdgeCurve& curve = *whole->GetEdgeCurve();
    // A copy, since the limits of the curve itself are narrowed below. The function after it has
    // to keep mapping 0 to 1 onto the whole curve, and the copy also serves to put the limits
    // back.
    const VekCrvLimits limits = curve.GetLimits();
    const auto param = [&](double t) {
      return curve.CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), t));
    };
    // n is the number of cells of the floor in both directions and k that of the wall. Where from
    // is greater than to, the way runs against the curve, as in the third case from 0.9 to 0.1.
    const struct {
      int n, k;
      double from, to;
    } cases[] = {{1, 1, 0, 1}, {2, 2, 0, 1}, {2, 3, 0.9, 0.1}, {7, 5, 0.2, 0.8}, {20, 20, 1, 0}};
    for (const auto& c : cases)
      for (const Way way : {Walk, Interpolation, Track}) {
        SCOPED_TRACE(testing::Message() << c.n << " x " << c.n << " cells, way " << way << ", parameters to " << size);
        const auto a = Divide(floor, c.n, c.n), b = Divide(wall, c.k, c.k);
        const Points points = Sample([&](double t) { return curve.EvalPoint(param(t)); }, c.from, c.to);
        const auto op = m.Run(*a, *b, points, way);
        // Cut to the part between the ends for measuring. Limits have to ascend, so a way from 0.9
        // to 0.1 is measured from 0.1 to 0.9.
        curve.SetLimits(VekCrvLimits(param(std::min(c.from, c.to)), param(std::max(c.from, c.to)), 1));
        Check(*op, points, Length(&curve), m.factory->GetResolution());
        // The next case may need more of the curve: after 0.2 to 0.8 comes one over its whole
        // length.
        curve.SetLimits(limits);
      }
  }
}

// A part of each curve in which two random surfaces meet, over grids of random sizes.
TEST(MultiSurfaceWalk, NothingIsLostOnGrids) {
  // Takes each pair of kinds once, a kind with itself included, as b starts at a.
  const std::vector<std::string>& kinds = RandomSurfaces::Kinds();
  int tried = 0;
  for (size_t a = 0; a < kinds.size(); ++a)
    for (size_t b = a; b < kinds.size(); ++b) {
      // The scale changes with the sum of the indices: 2 and 5 give 7, which leaves 1 and so means
      // 1e-3. Surfaces and the shortest curve that counts grow with it.
      const double scale = (a + b) % 3 == 0 ? 1 : (a + b) % 3 == 1 ? 1e-3 : 1e3;
      const Model m(scale);
      // The seed comes from the pair, so a failing pair yields the same surfaces when it is run
      // again, whichever pairs went before.
      RandomSurfaces random(m.factory, static_cast<unsigned>(100 * a + b), 100 * scale);
      VekSurface *const first = random.Make(kinds[a]), *const second = random.Make(kinds[b]);
      const std::unique_ptr<VekIntersectionSurSur> whole(
          VekCreateIntersection(m.factory, m.newest, first, second, VekSkillRunNow));
      while (whole->NextCurve()) {
        VekEdgeCurve& curve = *whole->GetEdgeCurve();
        // The two ranges do not overlap, so the part covers at least a fifth of the parameters and
        // runs forwards.
        const double from = random.Number(0, 0.4), to = random.Number(0.6, 1);
        const VekCrvLimits limits = curve.GetLimits();
        const auto param = [&](double t) {
          return curve.CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), t));
        };
        // A curve below a hundredth of the size handed to the random surfaces is left out. The two
        // numbers above have been drawn by then, so they are used up for skipped curves as well.
        if (Length(&curve) < scale) continue;
        ++tried;
        const Points points = Sample([&](double t) { return curve.EvalPoint(param(t)); }, from, to);
        // The limits stay narrowed, unlike in the test above, because the loop goes on to another
        // curve and does not return to this one.
        curve.SetLimits(VekCrvLimits(param(from), param(to), 1));
        const int n = random.Integer(1, 9), k = random.Integer(1, 9);
        // The second grid gets k + 1 by n cells where the first has n by k, so the borders of the
        // two are spread differently along the curve.
        const auto grid = Divide(first, n, k), other = Divide(second, k + 1, n);
        for (const Way way : {Walk, Interpolation, Track}) {
          SCOPED_TRACE(testing::Message()
                       << kinds[a] << " and " << kinds[b] << ", " << n << " x " << k << ", way " << way);
          Check(*m.Run(*grid, *other, points, way), points, Length(&curve), m.factory->GetResolution());
        }
      }
    }
  // Pairs that miss each other are passed over silently. This keeps the test from succeeding
  // because hardly a curve was found.
  EXPECT_GT(tried, 40);
}

TEST(MultiSurfaceWalk, PointsTellTheWay) {
  const Model m;
  const auto circle = [](double t) { return VekMathPoint(5 * std::cos(t), 5 * std::sin(t), 0); };
  const auto meridian = [](double t) { return VekMathPoint(10 * std::cos(t), 0, 10 * std::sin(t)); };
  // The second cylinder lies along x. Both have radius 5, so they meet in two ellipses, z = x and
  // z = -x, which cross at y = 5 and y = -5. The case with both follows z = x through such a
  // crossing at an angle of about 1.57 and must not turn off there.
  VekSurface *const upright = m.Cylinder(m.x, m.y, 5), *const lying = m.Cylinder(m.y, m.z, 5);
  VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(m.o, m.x, m.y, m.z), 10);
  // A tube of radius 3 round a circle of radius 10. A plane at height 3 touches it along that
  // circle without cutting through, so the surfaces have the same normal all along the curve.
  VekSurface* const ring = m.factory->CreateTorus(VekMathAxis(m.o, m.x, m.y, m.z), 10, 0, Vek2PI, 3, 0, Vek2PI);
  VekSurface* const level = m.Plane(m.o, m.x, m.y);
  // The ends alone leave the way open; the points between decide it. From 1 to -3.5 on a circle of
  // radius 5 the length is 4.5 * 5 = 22.5, though the other way round would be shorter. The poles
  // of the ball lie at plus and minus a quarter turn. A length of 0 stands for one that is
  // measured from the points.
  const struct {
    const char* name;
    VekSurface *a, *b;
    std::function<VekMathPoint(double)> f;
    double from, to, length;
  } cases[] = {
      {"over the seam", upright, level, circle, 5, 9, 20},
      {"the long way back", upright, level, circle, 1, -3.5, 22.5},
      {"all round", upright, level, circle, 1, 1 + Vek2PI, 5 * Vek2PI},
      {"all round the other way", upright, level, circle, 1, 1 - Vek2PI, 5 * Vek2PI},
      {"straight on where branches cross", upright, lying,
       [](double t) { return VekMathPoint(5 * std::cos(t), 5 * std::sin(t), 5 * std::cos(t)); }, 0.5, 3.5, 0},
      {"over a pole", ball, m.Plane(m.o, m.x, m.z), meridian, 0.3, 2.5, 22},
      {"from a pole", ball, m.Plane(m.o, m.x, m.z), meridian, VekPIBY2, 2.5, 10 * (2.5 - VekPIBY2)},
      {"from pole to pole", ball, m.Plane(m.o, m.x, m.z), meridian, VekPIBY2, -VekPIBY2, 10 * VekPI},
      {"where the surfaces are one", upright, m.Cylinder(m.y, m.x * -1, 5),
       [](double t) { return VekMathPoint(5 * std::cos(t), 5 * std::sin(t), t); }, 0.5, 2.5, 2 * std::sqrt(26)},
      {"where the surfaces touch", ring, m.Plane(VekMathPoint(0, 0, 3), m.x, m.y),
       [](double t) { return VekMathPoint(10 * std::cos(t), 10 * std::sin(t), 3); }, 1, 4, 30},
  };
  for (const auto& c : cases)
    for (const int n : {1, 2, 5})
      for (const Way way : {Walk, Interpolation, Track}) {
        SCOPED_TRACE(testing::Message() << c.name << ", " << n << " cells, way " << way);
        double length = c.length;
        const Points fine = Sample(c.f, c.from, c.to, 5000);
        // The condition asks c.length and not length, which is no longer 0 after the first chord.
        // With 5000 points, the chords are close enough to the curve to stand in for its length.
        for (size_t i = 1; i < fine.size() && c.length == 0; ++i) length += fine[i].DistanceTo(fine[i - 1]);
        // The grids have n by n + 1 and n + 2 by n cells, so even with n = 1 there are borders to
        // cross.
        const auto a = Divide(c.a, n, n + 1), b = Divide(c.b, n + 2, n);
        const Points points = Sample(c.f, c.from, c.to);
        Check(*m.Run(*a, *b, points, way), points, length, m.factory->GetResolution());
      }
}

TEST(MultiSurfaceWalk, CellsMayHaveParametersOfTheirOwn) {
  const Model m;
  constexpr int n = 5;
  // Depends on the position on the whole floor and not on that in a cell, so neighbouring cells
  // have the same height along their common border.
  const auto height = [](double a, double b) { return 5 * std::sin(0.06 * a) * std::cos(0.05 * b); };
  VekMultiSurface floor(n, n);
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < n; ++j) {
      VekSurface* const cell = MakeSplineSurface(
          m.factory,
          [&](double u, double v) {
            // In odd columns, v is bent but still runs from 0 to 1: the middle, 0.5, lies at 0.5 *
            // 0.8 = 0.4 of the cell. The cells fit together in space, yet one point of a border
            // between columns has another v on either side, so a walk cannot carry v across.
            const double a = 100 * (i + u) / n, b = 100 * (j + (i % 2 ? v * (0.6 + 0.4 * v) : v)) / n;
            return VekMathPoint(a, b, height(a, b));
          },
          1, 1);
      floor.SetSurface(i, j, cell, cell->GetLimits());
    }
  // Across the borders at which the parameters change.
  const auto wall = Divide(m.Plane(VekMathPoint(50, 37, 0), m.x, m.z, 60), 3, 4);
  const auto f = [&](double a) { return VekMathPoint(a, 37, height(a, 37)); };
  // From 95 down to 3 the way runs through all five columns, each 20 wide, so it crosses all four
  // borders at which v changes its meaning.
  const Points points = Sample(f, 95, 3), fine = Sample(f, 95, 3, 5000);
  double length = 0;
  for (size_t i = 1; i < fine.size(); ++i) length += fine[i].DistanceTo(fine[i - 1]);
  for (const Way way : {Walk, Interpolation, Track})
    Check(*m.Run(floor, *wall, points, way), points, length, m.factory->GetResolution());
}

// The last point lies a hair before or beyond the border between two cells.
TEST(MultiSurfaceWalk, EndsMayLieBesideBorders) {
  const Model m;
  const auto level = Divide(m.Plane(m.o, m.x, m.y), 2, 1), pipe = Divide(m.Cylinder(m.x, m.y, 5), 1, 1);
  const auto circle = [](double t) { return VekMathPoint(5 * std::cos(t), 5 * std::sin(t), 0); };
  for (const double beside : {0.5, 1.05, 1.4, 1.9, 3.})  // in resolutions
    for (const int side : {1, -1})
      for (const double start : {0.4, 2.8}) {
        SCOPED_TRACE(testing::Message() << side * beside << " from " << start);
        // The angle at which x = 5 * cos(end) is the wanted distance from the border, which lies
        // at x = 0. With side 1 and a start at 0.4 the way ends short of the border; from 2.8 it
        // has to cross it for that last hair.
        const double end = std::acos(side * beside * m.factory->GetResolution() / 5);
        Points points = Sample(circle, start, end);
        // Nine samples, so points[8] is still the last of them after the first push_back.
        points.push_back(points.front()), points.push_back(points[8]);
        VekListPtrVekMathPoint list;
        for (VekMathPoint& point : points) list.Append(&point);
        const std::unique_ptr<Op> op(VekCreateIntersectionMultiSurface(m.factory, m.newest, level.get(), pipe.get()));
        op->SetPoints(&list);
        // Without the backup the walk has to reach the end by itself; curves joined through the
        // points would hide that it stopped at the border.
        op->UnsetInterpolationBackup();
        op->Run();
        VekListPtrVekEdgeCurve curves;
        op->GetEdgeCurves(&curves);
        double length = 0;
        for (const VekEdgeCurve* curve : curves) length += Length(curve);
        // Compares the sum of all curves, so a cell left out shows as well as one walked twice.
        // From 0.4 it is about 5 * 1.17 = 5.85.
        EXPECT_NEAR(length, 5 * std::fabs(end - start), 0.01);
      }
}

// It begins just before the corner of four cells and enters another one than that in which the next point lies.
TEST(MultiSurfaceWalk, AWayMayBendOnItsWayToTheNextPoint) {
  const Model m;
  constexpr double kRadius = 5, kFrom = 0.2, kAngle = 3.8;
  // The corner of the four cells is the origin. The way sets out at a slope of 0.2 and reaches y =
  // 0 about 0.8 resolutions before x = 0, so it first enters the upper left cell.
  const VekMathPoint start(-1.8 * m.factory->GetResolution(), -0.2 * m.factory->GetResolution(), 0);
  const VekMathPoint centre = start + VekMathVector(std::sin(kFrom), -std::cos(kFrom), 0) * kRadius;
  // Starts at t = 0 in the start point, in the direction kFrom, and bends to the right as t grows.
  // The next sample, at t = 0.475, is near (2.35, -0.09) and so in the lower right cell, although
  // the curve goes there by way of both upper ones.
  const auto circle = [&](double t) {
    return centre + VekMathVector(-std::sin(kFrom - t), std::cos(kFrom - t), 0) * kRadius;
  };
  const auto level = Divide(m.Plane(m.o, m.x, m.y), 2, 2);
  const auto pipe =
      Divide(m.factory->CreateCylinder(VekMathAxis(centre, m.x, m.y, m.z), kRadius, -20, 20, 0, Vek2PI), 1, 1);
  const auto op = m.Run(*level, *pipe, Sample(circle, 0, kAngle), Walk);
  VekListPtrVekEdgeCurve curves;
  op->GetEdgeCurves(&curves);
  double length = 0;
  for (const VekEdgeCurve* curve : curves) length += Length(curve);
  EXPECT_NEAR(length, kRadius * kAngle, 0.01);
}

// The way passes half a resolution beside the corner where four cells meet.
TEST(MultiSurfaceWalk, CornersOfCellsMayBeCutOff) {
  const Model m;
  const VekMathVector along(std::cos(0.3), std::sin(0.3), 0);
  // The line crosses y = 0 about 1.6 resolutions before the corner and x = 0 half a resolution
  // above it. What it cuts off the upper left cell is some 1.7 resolutions long, barely more than
  // a point.
  const VekMathPoint beside(0, 0.5 * m.factory->GetResolution(), 0);
  const auto level = Divide(m.Plane(m.o, m.x, m.y), 2, 2), wall = Divide(m.Plane(beside, along, m.z), 1, 1);
  // Just two points, 20 to each side, so nothing near the corner tells which cells to pass
  // through.
  const Points points = {beside - along * 20, beside + along * 20};
  for (const Way way : {Walk, Interpolation, Track}) {
    int badPoint;
    uchar reversed;
    EXPECT_TRUE(m.Run(*level, *wall, points, way)->IsResultValid(badPoint, reversed)) << "way " << way;
  }
}

TEST(MultiSurfaceWalk, GapsBetweenCellsAreCrossed) {
  const Model m;
  const auto wall = Divide(m.Plane(m.o, m.x, m.z), 1, 1);
  const double resolution = m.factory->GetResolution();
  for (const double gap : {0.5 * resolution, 5 * resolution})
    for (const Way way : {Walk, Interpolation, Track}) {
      SCOPED_TRACE(testing::Message() << gap << ", way " << way);
      VekMultiSurface steps(2, 1);
      for (const int i : {0, 1}) {
        // The steps reach from -20 to 0 and from 0 to 20 in x, the second raised by the gap. Their
        // borders lie above one another at x = 0 and do not meet.
        VekSurface* const step = m.Plane(VekMathPoint(20 * i - 10, 0, gap * i), m.x, m.y, 10);
        steps.SetSurface(i, 0, step, step->GetLimits());
      }
      // A gap below the resolution counts as none for all three ways. One of five resolutions is
      // crossed by the first two, while a track returns 0; the flag serves Run as the result to
      // expect, true being 1.
      const bool isExpected = gap < resolution || way != Track;  // a track has no holes
      const auto op = m.Run(steps, *wall, {VekMathPoint(-15, 0, 0), VekMathPoint(15, 0, gap)}, way, isExpected);
      int badPoint;
      uchar reversed;
      EXPECT_EQ(op->IsResultValid(badPoint, reversed) != 0, isExpected);
    }
}

// The last point lies on another branch: what leads round from the first one is there once.
TEST(MultiSurfaceWalk, NoStretchIsDoubled) {
  const Model m;
  VekSurface* const ring = m.factory->CreateTorus(VekMathAxis(m.o, m.x, m.y, m.z), 10, 0, Vek2PI, 3, 0, Vek2PI);
  for (const int n : {1, 2, 5})
    for (const double start : {0., 0.4}) {
      SCOPED_TRACE(testing::Message() << n << " cells, from " << start);
      // The plane through the middle of the ring cuts it in two circles, of radius 7 and 13, which
      // do not touch.
      const auto a = Divide(ring, n, n), level = Divide(m.Plane(m.o, m.x, m.y), n, 1);
      const auto circle = [&](double t) { return VekMathPoint(7 * std::cos(t), 7 * std::sin(t), 0); };
      Points points = Sample(circle, start, start + 2);
      // On the outer circle, out of reach from the inner one. The walk therefore goes all round
      // without arriving, and through the cells it began in once more.
      points.push_back(VekMathPoint(-13, 0, 0));
      const auto op = m.Run(*a, *level, points, Walk);
      VekListPtrVekEdgeCurve curves;
      op->GetEdgeCurves(&curves);
      double length = 0;
      for (const VekEdgeCurve* curve : curves) length += Length(curve);
      // The whole inner circle, about 43.98: not just the 14 that the points cover, nor some part
      // of it a second time.
      EXPECT_NEAR(length, 7 * Vek2PI, 0.01);
    }
}

TEST(MultiSurfaceWalk, WhereNoWayArrives) {
  const Model m;
  const auto level = Divide(m.Plane(m.o, m.x, m.y), 3, 3), wall = Divide(m.Plane(m.o, m.x, m.z), 2, 2);
  // The wall ends before the last point.
  const Points beyond = {VekMathPoint(-25, 0, 0), VekMathPoint(0, 0, 0), VekMathPoint(35, 0, 0)};
  int badPoint;
  uchar reversed;
  short directions[4] = {};
  VekListPtrVekCurve curves;
  // Both surfaces end at x = 30 and the last point lies at 35. A walk keeps what it found up to
  // there and still returns 1, but it is not valid.
  const auto partial = m.Run(*level, *wall, beyond, Walk);
  EXPECT_FALSE(partial->IsResultValid(badPoint, reversed));
  // -1 stands for the initial point and -2 for the exit point.
  EXPECT_EQ(badPoint, -2);
  EXPECT_TRUE(partial->GetIndexQuadruple(directions));
  EXPECT_EQ(directions[0], 1);
  partial->GetCurves(&curves);
  ASSERT_GT(curves.Size(), 0);
  // The list counts from 1, so the index Size() is its last element. The last curve has to end
  // where the wall does.
  EXPECT_LE(
      curves[curves.Size()]->EvalPoint(curves[curves.Size()]->GetLimits().GetHigh()).DistanceTo(VekMathPoint(30, 0, 0)),
      m.factory->GetResolution());
  for (const Way way : {Interpolation, Track}) {
    // Counted before each run, since these ways deliver all or nothing: they return 0 and must not
    // leave a half-made curve in the factory. The operator is a temporary and is gone before the
    // second count.
    const int before = m.factory->GetNumberOfObjects();
    // The list still holds the curves of the walk, which would make the check for an empty one
    // fail.
    curves.RemoveAll();
    m.Run(*level, *wall, beyond, way, 0)->GetCurves(&curves);
    EXPECT_EQ(curves.Size(), 0);
    EXPECT_EQ(m.factory->GetNumberOfObjects(), before);
  }
  // A missing grid gives no operator instead of an exception, whereas an empty list of points
  // throws.
  EXPECT_EQ(VekCreateIntersectionMultiSurface(m.factory, m.newest, nullptr, wall.get()), nullptr);
  VekListPtrVekMathPoint none;
  EXPECT_THROW(partial->SetPoints(&none), VekGeoOpeInputError::ThrowSmartPtr);
}

// Both ends of the curve lie a little beside the sheet. It grows once, however often it is used.
TEST(MultiSurfaceWalk, NurbsSurfacesAreMadeLonger) {
  const Model m;
  VekSurface* const sheet = MakeSplineSurface(
      m.factory, [](double u, double v) { return VekMathPoint(100 * u, 100 * v, 0); }, 100, 100);
  // The circle of radius 15 is centred on a corner of the sheet. At -0.1 it lies 1.5 below the
  // lower side and at 1.7 it lies 1.9 beyond the left one. From -0.005 to 1.4 just the start is
  // outside, by 0.075.
  const auto run = [&](bool allows, double from, double to = 1.7) {
    // The grid is made anew for each run, from the limits the sheet has by then.
    const auto floor = Divide(sheet, 4, 4), pipe = Divide(m.Cylinder(m.x, m.y, 15), 3, 1);
    const auto circle = [](double t) { return VekMathPoint(15 * std::cos(t), 15 * std::sin(t), 0); };
    Points points = Sample(circle, from, to, 7);
    points.push_back(points.front()), points.push_back(points[6]);
    VekListPtrVekMathPoint list;
    for (VekMathPoint& point : points) list.Append(&point);
    const std::unique_ptr<Op> op(VekCreateIntersectionMultiSurface(m.factory, m.newest, floor.get(), pipe.get()));
    op->SetPoints(&list);
    op->SetAllowExtrapolation(allows, 0);
    op->Run();
    int badPoint;
    uchar reversed;
    return op->IsResultValid(badPoint, reversed) != 0;
  };
  // The lowest u the sheet can be extended to, whatever its present limits are. The three other
  // bounds go into one variable that is not read.
  const auto getLowest = [&] {
    double u, unused;
    sheet->GetMaxLimits().GetExtremities(u, unused, unused, unused);
    return u;
  };
  EXPECT_FALSE(run(false, -0.1));
  EXPECT_FALSE(run(false, -0.005, 1.4));
  // Runs that may not extrapolate must leave the sheet as it was, so this stands before the first
  // one that may.
  EXPECT_EQ(getLowest(), 0);
  EXPECT_TRUE(run(true, -0.005, 1.4));  // less than a tenth of a millimetre
  EXPECT_TRUE(run(true, -0.1));
  const double lowest = getLowest();
  EXPECT_LT(lowest, 0);
  // Takes the whole grown sheet into use. The next run asks for y = -14, far below it, and must
  // fail without a second growth: its lowest u has to stay exactly the same.
  sheet->SetLimits(sheet->GetMaxLimits());
  EXPECT_FALSE(run(true, -1.2));
  EXPECT_EQ(getLowest(), lowest);
}

// Beside the grids, an end is only told roughly: the curve ends near it, and says that it did not meet it.
TEST(MultiSurfaceWalk, EndsBesideTheGridsAreNeared) {
  const Model m;
  const auto level = Divide(m.Plane(m.o, m.x, m.y), 3, 3), wall = Divide(m.Plane(m.o, m.x, m.z), 2, 2);
  const struct {
    VekMathPoint from, to;
    int badPoint;
    // These defaults suit the cases that reach from x = -25 to 21, which is 46. In the last case
    // both ends lie 3 beyond the surfaces, and what remains between -30 and 30 is 60 long.
    double via = 3, length = 46;
  } cases[] = {{VekMathPoint(-25, 0, 0), VekMathPoint(21, 0, 3), -2},
               {VekMathPoint(21, 0, 3), VekMathPoint(-25, 0, 0), -1},
               {VekMathPoint(-25, 0, 0), VekMathPoint(21, 0.1, 0), -2},
               {VekMathPoint(-25, 0, 3), VekMathPoint(21, 0, 3), -1},
               {VekMathPoint(-33, 0, 0), VekMathPoint(33, 0, 0), -1, 30, 60}};
  for (const auto& c : cases) {
    const auto op = m.Run(*level, *wall, {c.from, VekMathPoint(c.via, 0, 0), c.to}, Walk);
    int badPoint;
    uchar reversed;
    EXPECT_FALSE(op->IsResultValid(badPoint, reversed));
    // When both ends are missed, as in the last two cases, the initial point is the one reported.
    EXPECT_EQ(badPoint, c.badPoint);
    VekListPtrVekCurve curves;
    op->GetCurves(&curves);
    double length = 0;
    for (const VekCurve* curve : curves) length += Length(curve);
    EXPECT_NEAR(length, c.length, 1e-3);
  }
}

// No walk leaves a pole or crosses one.
TEST(MultiSurfaceWalk, WaysFromBothEndsAreJoined) {
  const Model m;
  const auto ball = Divide(m.factory->CreateSphere(VekMathAxis(m.o, m.x, m.y, m.z), 10), 2, 2);
  const auto wall = Divide(m.Plane(m.o, m.x, m.z), 2, 2);
  Points points = Sample([](double t) { return VekMathPoint(10 * std::cos(t), 0, 10 * std::sin(t)); }, 0.3, 2.5);
  // Check wants the points of the way alone, so they are kept before the two ends are appended.
  const Points row = points;
  points.push_back(row.front()), points.push_back(row.back());
  VekListPtrVekMathPoint list;
  for (VekMathPoint& point : points) list.Append(&point);
  const std::unique_ptr<Op> op(VekCreateIntersectionMultiSurface(m.factory, m.newest, ball.get(), wall.get()));
  op->SetPoints(&list);
  // Leaves the walks from either end to do it. They meet at the pole, at a quarter turn: about
  // 12.7 from the first end and 9.3 from the last make the 22 expected below.
  op->UnsetInterpolationBackup();
  // Counted once the surfaces and the operator exist, so the difference is what Run itself adds.
  const int before = m.factory->GetNumberOfObjects();
  op->Run();
  Check(*op, row, 22, m.factory->GetResolution());
  EXPECT_EQ(m.factory->GetNumberOfObjects(), before + 6);  // two edge curves, each with its two p-curves
}

TEST(MultiSurfaceWalk, ARunInterruptedAtAnyTimeLeavesNothingBehind) {
  const Model m;
  // From a pole: walks from both ends, and the curve between the points.
  const auto ball = Divide(m.factory->CreateSphere(VekMathAxis(m.o, m.x, m.y, m.z), 10), 2, 2);
  const auto wall = Divide(m.Plane(m.o, m.x, m.z), 2, 2);
  // Three points on the circle of radius 10, then the initial and the exit point. The first is the
  // pole.
  Points points = {{0, 0, 10}, {-6, 0, 8}, {-8, 0, 6}, {0, 0, 10}, {-8, 0, 6}};
  VekListPtrVekMathPoint list;
  for (VekMathPoint& point : points) list.Append(&point);
  // Static so that the callback can use it without a capture, as a plain function of two integers.
  static int left;
  for (const Way way : {Walk, Interpolation, Track}) {
    bool isInterrupted = true;
    // Each round lets a few more calls through before it interrupts, until a run completes. The
    // steps are 1 up to 8 calls and then grow, to 10, 12 and so on, so early moments are all tried
    // and later ones in samples.
    for (int calls = 0; isInterrupted; calls += 1 + calls / 8) {
      // Counted before the operator is made and again after it is destroyed. The completed run has
      // to pass this too: its curves were not fetched, so they go with the operator.
      const int before = m.factory->GetNumberOfObjects();
      std::unique_ptr<Op> op(VekCreateIntersectionMultiSurface(m.factory, m.newest, ball.get(), wall.get(),
                                                               way == Interpolation, way == Track));
      op->SetPoints(&list);
      left = calls;
      // With left at 3, three calls return false and the fourth interrupts; with 0, the first one
      // does.
      op->EnableInterrupt([](int, int) -> uchar { return left-- <= 0; });
      try {
        EXPECT_EQ(op->Run(), 1);
        isInterrupted = false;
        // With 0 calls allowed a run cannot complete unless it never asks, so this makes sure that
        // it does ask.
        EXPECT_GT(calls, 0);
      } catch (const VekError::ThrowSmartPtr& error) {
        EXPECT_STREQ(error->GetMsgId(), "Interrupted");
      }
      op.reset();
      EXPECT_EQ(m.factory->GetNumberOfObjects(), before) << "after " << calls << " calls, way " << way;
    }
  }
}

TEST(MultiSurfaceWalk, EndsAreOrderedAmongThePoints) {
  const Model m;
  const Points row = {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}, {20, 10, 0}},
               loop = {{0, 0, 0}, {10, 0, 0}, {5, 8, 0}, {0, 0, 0}};
  const struct {
    // A reference, not a copy: the loop below tells the closed row of points by its address.
    const Points& points;
    VekMathPoint init, exit;
    // Each end gets the indices of the points before and after it. An end that is itself a point
    // has -1 on its outer side: the initial one at point 0 gives -1, 0 and the exit at point 3
    // gives 3, -1. Equal ends on an open row give the result 2, while on the loop they mean a full
    // turn.
    int result, init0, init1, exit0, exit1;
  } cases[] = {
      {row, {0, 0, 0}, {20, 10, 0}, 0, -1, 0, 3, -1},
      {row, {4, 0, 0}, {20, 3, 0}, 0, 0, 1, 2, 3},
      {row, {20, 3, 0}, {4, 0, 0}, 0, 2, 3, 0, 1},
      {row, {13, 1, 0}, {20, 0, 0}, 0, 1, 2, 2, -1},  // beside its segment
      {row, {4, 0, 0}, {4, 0, 0}, 2, 0, 0, 0, 0},
      {loop, {0, 0, 0}, {0, 0, 0}, 0, -1, 0, 3, -1},
      {loop, {10, 0, 0}, {4, 0, 0}, 0, -1, 1, 0, 1},
  };
  for (const auto& c : cases) {
    // The distance from the start of the array, that is, the number of the case.
    SCOPED_TRACE(&c - cases);
    Points points = c.points;
    points.push_back(c.init), points.push_back(c.exit);
    VekListPtrVekMathPoint list;
    for (VekMathPoint& point : points) list.Append(&point);
    uchar isClosed, areOne;
    int places[2][2] = {};
    EXPECT_EQ(VekIntersectionMultiSurface_OrderInitExit(m.factory, &list, isClosed, areOne, places), c.result);
    EXPECT_EQ(isClosed != 0, &c.points == &loop);
    EXPECT_EQ(places[0][0], c.init0);
    EXPECT_EQ(places[0][1], c.init1);
    EXPECT_EQ(places[1][0], c.exit0);
    EXPECT_EQ(places[1][1], c.exit1);
  }
}

// The other half chooses by switches that are read once a process.
TEST(MultiSurfaceWalk, DevelopersChooseTheWay) {
  // Each digit is an index into the names in DISABLED_ChosenWay. So "212" says that the first
  // switch makes the third operator out of a call with neither flag, and "022" that the second
  // switch puts it in the place of the one that interpolates.
  const struct {
    const char *environment, *expected;  // for neither flag, the first, the second
  } cases[] = {{"", "012"},
               {"IntersectionMultiSurfaceBrenmarkFashion=1", "212"},
               {"IntersectionMultiSurfaceBrenmarkFashionAsBackup=1", "022"}};
  // Each case needs a fresh process, or the switches of the first would hold for all. The disabled
  // test runs there with its expectation in the environment, and 0 means that it passed.
  for (const auto& c : cases)
    EXPECT_EQ(RunElsewhere(std::string("VekOzmDebug=1 ") + c.environment + " EXPECTED=" + c.expected,
                           "MultiSurfaceWalk.DISABLED_ChosenWay"),
              0);
}

TEST(MultiSurfaceWalk, DISABLED_ChosenWay) {
  const Model m;
  const auto level = Divide(m.Plane(m.o, m.x, m.y), 1, 1);
  const std::string ids[] = {"VekIntersectionMultiSurface", "VekIntersectionMultiSurfaceInterpol",
                             "VekIntersectionMultiSurfaceHV"};
  for (const int flag : {0, 1, 2}) {
    const std::unique_ptr<Op> op(
        VekCreateIntersectionMultiSurface(m.factory, m.newest, level.get(), level.get(), flag == 1, flag == 2));
    // Takes the digit for this flag as a number. EXPECTED is set by the test above; without it
    // getenv returns null, so this test cannot run on its own.
    EXPECT_EQ(op->GetOperatorId()->ConvertToChar(), ids[std::getenv("EXPECTED")[flag] - '0']);
  }
}

// No walk leaves a pole: one comes from the other end, or the points are joined.
TEST(MultiSurfaceWalk, OlderWeeksKnowFewerWays) {
  // Either backup is enough to get away from the pole, so switching off one still gives a valid
  // result. It takes both, or the last setting, to lose it.
  const struct {
    const char *environment, *expected;
  } cases[] = {{"MSINT_K2V_Interpol_AsBackup_OFF=1", "1"},
               {"MSINT_K2V_Backup_Backwards_OFF=1", "1"},
               {"MSINT_K2V_Backup_Backwards_OFF=1 MSINT_K2V_Interpol_AsBackup_OFF=1", "0"},
               {"MSINT_CurrentWeek=NotActivated", "0"}};
  for (const auto& c : cases)
    EXPECT_EQ(RunElsewhere(std::string("VekOzmDebug=1 ") + c.environment + " EXPECTED=" + c.expected,
                           "MultiSurfaceWalk.DISABLED_FromAPole"),
              0);
}

TEST(MultiSurfaceWalk, DISABLED_FromAPole) {
  const Model m;
  const auto ball = Divide(m.factory->CreateSphere(VekMathAxis(m.o, m.x, m.y, m.z), 10), 2, 2);
  const auto wall = Divide(m.Plane(m.o, m.x, m.z), 2, 2);
  const auto meridian = [](double t) { return VekMathPoint(10 * std::cos(t), 0, 10 * std::sin(t)); };
  // Starts exactly at the pole. Run expects the result 1 in all four cases, as even a walk that
  // fails to arrive returns it.
  const auto op = m.Run(*ball, *wall, Sample(meridian, VekPIBY2, 2.5), Walk);
  int badPoint;
  uchar reversed;
  EXPECT_EQ(op->IsResultValid(badPoint, reversed), std::atoi(std::getenv("EXPECTED")));
}

// A floor of three parts with holes between them. Most points lie on the middle one, which neither end leads to.
TEST(MultiSurfaceWalk, DevelopersBeginInTheMiddle) {
  // 9 is the length of an outer part, where a way begun at an end gets stuck, and 40 is that of
  // the middle one.
  for (const char* environment : {"EXPECTED=9", "MSINT_WKE2_IntersectionFromCentralPoint=1 EXPECTED=40"})
    EXPECT_EQ(RunElsewhere(std::string("VekOzmDebug=1 ") + environment, "MultiSurfaceWalk.DISABLED_AcrossHoles"), 0);
}

TEST(MultiSurfaceWalk, DISABLED_AcrossHoles) {
  const Model m;
  const auto wall = Divide(m.Plane(m.o, m.x, m.z, 40), 1, 1);
  VekMultiSurface floor(3, 1);
  // The holes are 1 wide, far more than the resolution, so a walk does not get across.
  const double borders[3][2] = {{-30, -21}, {-20, 20}, {21, 30}};
  for (const int i : {0, 1, 2}) {
    VekSurface* const part = m.factory->CreatePlane(VekMathPlane(m.o, m.x, m.y));
    floor.SetSurface(i, 0, part, VekSurLimits(borders[i][0], -9, borders[i][1], 9, part->GetParamReference()));
  }
  // Thirteen points at a distance of 5. Nine of them, from -20 to 20, lie on the middle part and
  // two on each outer one.
  const auto op = m.Run(floor, *wall, Sample([](double t) { return VekMathPoint(t, 0, 0); }, -30, 30, 13), Walk);
  VekListPtrVekCurve curves;
  op->GetCurves(&curves);
  double length = 0;
  for (const VekCurve* curve : curves) length += Length(curve);
  EXPECT_NEAR(length, std::atoi(std::getenv("EXPECTED")), 1e-6);
}

TEST(MultiSurfaceWalk, OnABoundItRunsAtConstantV) {
  const Model m;
  // The other plane lies at height 0 and the points at 7, so the surfaces do not meet there. What
  // is found can come from the bound alone.
  const auto bound = Divide(m.Cylinder(m.x, m.y, 5), 4, 2), other = Divide(m.Plane(m.o, m.x, m.y), 1, 1);
  // From angle 5 to 8 the way runs over the seam at 6.28.
  const Points points = Sample([](double t) { return VekMathPoint(5 * std::cos(t), 5 * std::sin(t), 7); }, 5, 8);
  VekListPtrVekMathPoint list;
  Points all = points;
  all.push_back(points.front()), all.push_back(points.back());
  for (VekMathPoint& point : all) list.Append(&point);
  for (const Way way : {Walk, Track}) {
    const std::unique_ptr<Op> op(
        VekCreateIntersectionMultiSurface(m.factory, m.newest, bound.get(), other.get(), 0, way == Track));
    op->SetPoints(&list);
    op->SetBoundMode(1, 0);
    EXPECT_EQ(op->Run(), 1);
    int badPoint;
    uchar reversed;
    EXPECT_TRUE(op->IsResultValid(badPoint, reversed)) << badPoint;
    VekListPtrVekCurve curves;
    op->GetCurves(&curves);
    double length = 0;
    for (const VekCurve* curve : curves) length += Length(curve);
    // The walk follows the bound for 3 * 5 = 15. A track delivers no curve there, and yet its
    // result has to be 1 and valid.
    EXPECT_NEAR(length, way == Walk ? 15 : 0, 1e-6);
  }
}

TEST(MultiSurfaceWalk, AClosedBoundIsFollowedAsThePointsLead) {
  const Model m;
  const auto bound = Divide(m.Cylinder(m.x, m.y, 5), 4, 2), other = Divide(m.Plane(m.o, m.x, m.y), 1, 1);
  const struct {
    const char* name;
    double from, to;
    int n;
  } cases[] = {{"whole turn", 1, 1 + Vek2PI, 9},
               {"whole turn backwards", 1 + Vek2PI, 1, 9},
               {"backwards from the seam", Vek2PI, 0, 9},
               {"up to the seam, without points between", 5, Vek2PI, 2}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Points points =
        Sample([](double t) { return VekMathPoint(5 * std::cos(t), 5 * std::sin(t), 7); }, c.from, c.to, c.n);
    // The sine and cosine of angles a full turn apart may differ in the last digits, so the end is
    // set equal to the start. The case with two points is not closed and keeps its end.
    if (c.n > 2) points.back() = points.front();
    points.push_back(points.front()), points.push_back(points[points.size() - 2]);
    VekListPtrVekMathPoint list;
    for (VekMathPoint& point : points) list.Append(&point);
    const std::unique_ptr<Op> op(VekCreateIntersectionMultiSurface(m.factory, m.newest, bound.get(), other.get()));
    op->SetPoints(&list);
    op->SetBoundMode(1, 0);
    op->Run();
    int badPoint;
    uchar reversed;
    EXPECT_TRUE(op->IsResultValid(badPoint, reversed)) << badPoint;
    VekListPtrVekCurve curves;
    op->GetCurves(&curves);
    double length = 0;
    for (const VekCurve* curve : curves) length += Length(curve);
    // On a closed way, start and end are the same and the points between give the direction. In
    // the last case there are none: the end is on the seam, at angle 0 as well as 6.28, and the
    // short way of 6.4 is right, not the 25 back to 0.
    EXPECT_NEAR(length, 5 * std::fabs(c.to - c.from), 1e-6);
  }
}

TEST(MultiSurfaceWalk, EndsBesideABoundAreNeared) {
  const Model m;
  const auto bound = Divide(m.Plane(m.o, m.x, m.y), 4, 2), other = Divide(m.Plane(m.o, m.x, m.z), 1, 1);
  // The plane ends at -30 and 30, so an end at 33 is cut off there: from -33 to 20 leaves 50, and
  // with both ends outside the full width of 60 remains.
  const struct { double from, to, length; } cases[] = {{-33, 20, 50}, {20, -33, 50}, {33, -33, 60}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    Points points = Sample([](double x) { return VekMathPoint(x, 7, 0); }, c.from, c.to);
    points.push_back(points.front()), points.push_back(points[points.size() - 2]);
    VekListPtrVekMathPoint list;
    for (VekMathPoint& point : points) list.Append(&point);
    const std::unique_ptr<Op> op(VekCreateIntersectionMultiSurface(m.factory, m.newest, bound.get(), other.get()));
    op->SetPoints(&list);
    op->SetBoundMode(1, 0);
    op->Run();
    VekListPtrVekCurve curves;
    op->GetCurves(&curves);
    double length = 0;
    for (const VekCurve* curve : curves) length += Length(curve);
    EXPECT_NEAR(length, c.length, 1e-6);
  }
}

TEST(MultiSurfaceWalk, ADumpDrawsThePointsOnce) {
  const Model m;
  const auto level = Divide(m.Plane(m.o, m.x, m.y), 3, 3), wall = Divide(m.Plane(m.o, m.x, m.z), 2, 2);
  const auto op = m.Run(*level, *wall, {VekMathPoint(-25, 0, 0), VekMathPoint(15, 0, 0)}, Walk);
  const int before = m.factory->GetNumberOfObjects();
  std::string told[2];
  for (std::string& text : told) {
    VekOzmOutput out(VekOzmOutput::Standard);
    testing::internal::CaptureStdout();
    // Flushed while the output is still being captured, or the text could stay in the buffer and
    // be missing from it.
    op->Dump(out), out.Flush();
    text = testing::internal::GetCapturedStdout();
  }
  // Two points, and the two ends that Run appended to them. Both dumps together add four objects,
  // so the second one draws nothing more.
  EXPECT_EQ(m.factory->GetNumberOfObjects(), before + 4);
  EXPECT_NE(told[0].find(" Exit Point (Blue)  : "), std::string::npos);
  EXPECT_EQ(told[0], told[1]);
}

TEST(MultiSurfaceWalk, KnownLocationsAreKept) {
  const Model m;
  const auto level = Divide(m.Plane(m.o, m.x, m.y), 3, 3), wall = Divide(m.Plane(m.o, m.x, m.z), 2, 2);
  const auto op = m.Run(*level, *wall, {VekMathPoint(-25, 0, 0), VekMathPoint(15, 0, 0)}, Walk);
  VekListPtrVekMultiSurfaceLocation found, again;
  EXPECT_TRUE(op->GetPointLocations(&found));
  // One location for each point in the list, the two appended ends included; the fourth is that of
  // the exit point.
  ASSERT_EQ(found.Size(), 4);
  const VekMultiSurfaceLocation& last = *found[4];
  EXPECT_TRUE(last.found[0] && last.found[1]);
  // The first index is the grid, the second the direction, and cells count from 0. The columns of
  // the floor meet at -10 and 10, so x = 15 lies in column 2.
  EXPECT_EQ(last.cell[0][0], 2);
  EXPECT_NEAR(last.uv[1][0], 15, 1e-6);
  op->SetPointLocations(&found);
  op->GetPointLocations(&again);
  EXPECT_EQ(again[4]->cell[0][0], 2);
  // The locations belong to the caller. Both lists are deleted, which relies on the second call
  // making objects of its own.
  for (const auto* list : {&found, &again})
    for (const VekMultiSurfaceLocation* location : *list) delete location;
}

TEST(MultiSurfaceWalk, CubicPiecesTouchTheIntersection) {
  const Model m;
  const auto a = Divide(m.Cylinder(m.x, m.y, 5), 3, 3), b = Divide(m.Plane(m.o, m.x, m.y), 2, 2);
  const auto run = [&](double to) {
    Points points = Sample([](double t) { return VekMathPoint(5 * std::cos(t), 5 * std::sin(t), 0); }, 0.5, to, 7);
    points.push_back(points.front()), points.push_back(points[6]);
    VekListPtrVekMathPoint list;
    for (VekMathPoint& point : points) list.Append(&point);
    VekRawColldouble params;
    // One parameter for each of the nine entries, at intervals of 2. The seven points of the way
    // get 0 to 12, which is the range looked at below; the two ends get 14 and 16.
    for (int i = 0; i < 9; ++i) params.Append(2 * i);
    std::unique_ptr<VekCubicMultiSurfaceIntersectionCurve> op(
        VekCreateCubicMultiSurfaceIntersectionCurve(m.factory, m.newest, a.get(), b.get()));
    op->SetPoints(&list);
    op->SetParameters(&params);
    EXPECT_EQ(op->Run(), 1);
    return op;
  };
  const auto op = run(3);
  VekListPtrVekCurve curves;
  op->GetCurves(&curves);
  ASSERT_EQ(curves.Size(), 6);
  const VekMathPiecewiseXDel* xyz[3];
  op->GetCoordinateFunctions(xyz[0], xyz[1], xyz[2]);
  // Steps of 0.5 are exact in binary, so the loop does reach 12 and the remainder below can be
  // compared with 0.
  for (double t = 0; t <= 12; t += 0.5) {
    const double x = xyz[0]->Eval(t), y = xyz[1]->Eval(t);
    // Between the points a cubic cannot follow the circle exactly, so the radius may be off by a
    // little.
    EXPECT_NEAR(std::hypot(x, y), 5, 2e-3);
    EXPECT_NEAR(xyz[2]->Eval(t), 0, 1e-9);
    if (std::fmod(t, 2) == 0) {
      // At the points themselves the curve has to touch the circle: its derivative is
      // perpendicular to the radius, which makes this product 0.
      EXPECT_NEAR(x * xyz[0]->EvalFirstDeriv(t) + y * xyz[1]->EvalFirstDeriv(t), 0, 1e-6);
    }
  }
  const VekRawColldouble none;
  // Parameters that do not match the number of points are noticed by Run and not when they are
  // set.
  op->SetParameters(&none);
  EXPECT_THROW(op->Run(), VekGeoOpeInputError::ThrowSmartPtr);
  CheckReplay("VekCubicMultiSurfaceIntersectionCurve", [&](bool isFirst) { run(isFirst ? 3 : 2); });
}

TEST(MultiSurfaceWalk, Replays) {
  const Model m;
  const auto a = Divide(m.Cylinder(m.x, m.y, 5), 3, 3), b = Divide(m.Plane(m.o, m.x, m.y), 2, 2);
  // In the order of Way, which is the index into it.
  const char* const ids[] = {"VekIntersectionMultiSurface", "VekIntersectionMultiSurfaceInterpol",
                             "VekIntersectionMultiSurfaceHV"};
  for (const Way way : {Walk, Interpolation, Track})
    CheckReplay(ids[way], [&](bool isFirst) {
      const auto circle = [](double t) { return VekMathPoint(5 * std::cos(t), 5 * std::sin(t), 0); };
      // The two runs end at different angles, so their inputs and results differ.
      m.Run(*a, *b, Sample(circle, 0.5, isFirst ? 5 : 4), way);
    });
}

// On a bound nothing is found, and nothing is expected.
TEST(MultiSurfaceWalk, ARecordKeepsTheBound) {
  const Model m;
  const auto a = Divide(m.Cylinder(m.x, m.y, 5), 3, 3), b = Divide(m.Plane(m.o, m.x, m.y), 2, 2);
  // This first run goes before recording is armed, so the one file in the folder is that of the
  // run on a bound.
  const auto op =
      m.Run(*a, *b, Sample([](double t) { return VekMathPoint(5 * std::cos(t), 5 * std::sin(t), 0); }, 0.5, 5), Track);
  const TemporaryFolder folder;
  VekOzmReplayRecord::Arm(folder.path.c_str(), "VekIntersectionMultiSurfaceHV");
  op->SetBoundMode(1, 0);
  op->Run();
  VekOzmReplayRecord::Arm(nullptr, nullptr);
  EXPECT_EQ(RunElsewhere("RECORD='" + folder.Files().at(0).string() + "' VekOzmDebug=1 VekOzmDebugDir='" +
                             folder.path.string() + "' EXPECTED=1",
                         "ReplayChecks.DISABLED_Replay"),
            0);
}

// Up to version 12, all cells stood in one list, and options came one after the other.
TEST(MultiSurfaceWalk, OlderRecordsAreRead) {
  const Model m;
  const auto a = Divide(m.Cylinder(m.x, m.y, 5), 3, 2), b = Divide(m.Plane(m.o, m.x, m.y), 2, 1);
  Points points = Sample([](double t) { return VekMathPoint(5 * std::cos(t), 5 * std::sin(t), 0); }, 5, 9);
  const TemporaryFolder folder;
  // Makes a real record that serves as a frame. Its input and its version are replaced below by
  // what an older program would have written.
  VekOzmReplayRecord::Arm(folder.path.c_str(), "VekIntersectionMultiSurface");
  m.Run(*a, *b, points, Walk);
  VekOzmReplayRecord::Arm(nullptr, nullptr);
  VekReplayFile record = VekReplayFile::Load(folder.Files().at(0).c_str());
  // The stream holds the points as the operator gets them, with both ends appended. Run did this
  // to a copy of its own.
  points.push_back(points.front()), points.push_back(points[points.size() - 2]);
  for (const int version : {5, 12}) {
    VekOzmStream stream;
    VekExtOzmReplay::StreamConfig(m.newest, stream);
    // The number of points and then the sizes of the grids, 3 by 2 and 2 by 1. Reader and writer
    // have to agree on the order of all that follows, as the values carry no names.
    for (const int number : {static_cast<int>(points.size()), 3, 2, 2, 1}) stream.WriteLong(number);
    for (const VekMathPoint& point : points) stream.WritePoint(point);
    std::vector<VekGeometry*> surfaces;
    std::vector<VekSurLimits> limits;
    // The cells of both grids in one row, with j running fastest. The limits are filled in the
    // same step, so that limits[i] belongs to surfaces[i].
    for (const auto& grid : {a.get(), b.get()})
      for (int i = 0; i < grid->GetNumberOfSurfacesU(); ++i)
        for (int j = 0; j < grid->GetNumberOfSurfacesV(); ++j)
          surfaces.push_back(grid->GetSurface(i, j, limits.emplace_back()));
    stream.WriteGeometryZ9(surfaces.data(), static_cast<int>(surfaces.size()), "InputGeometry");
    for (size_t i = 0; i < surfaces.size(); ++i)
      stream.WriteSurLimits(limits[i], static_cast<VekSurface*>(surfaces[i]));
    // A record of version 5 ends with the limits; the options follow in version 12 alone.
    if (version == 12) {
      stream.WriteBoolean(false), stream.WriteLong(0);                              // a bound
      stream.WriteLong(0), stream.WriteBoolean(false), stream.WriteBoolean(false);  // singular points
      for (const bool isClosed : {true, false})
        stream.WriteLong(-1), stream.WriteBoolean(isClosed), stream.WriteBoolean(false);
      stream.WriteBoolean(false), stream.WriteBoolean(false), stream.WriteDouble(0), stream.WriteDouble(0);
      stream.WriteBoolean(true), stream.WriteBoolean(false);  // to make the grids longer
    }
    record.versionOfStream = static_cast<short>(version);
    // The buffer needs its full length before the stream is copied into it.
    record.input.resize(stream.GetLength());
    stream.GetMemoryCopy(record.input.data(), record.input.size());
    const std::string path = folder.path / "older";
    ASSERT_TRUE(record.Save(path));
    for (const char* scale : {"", "100"})
      EXPECT_EQ(RunElsewhere("RECORD='" + path + "' VekOzmDebug=1 VekOzmDebugDir='" + folder.path.string() +
                                 "' EXPECTED=1 OzmScaleValue=" + scale,
                             "ReplayChecks.DISABLED_Replay"),
                0)
          << "version " << version;
  }
}
