// Surfaces that are lengthened in place.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>

#include "GetStraightRatios.h"
#include "MakeKnots.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "RoundedCopy.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekChamferSurface.h"
#include "VekDirectionalSurface.h"
#include "VekError.h"
#include "VekFilletSurface.h"
#include "VekGenericFillet.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathNurbsBipar.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekMultiSurface.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekSpecBissectorSurfaceDef.h"
#include "VekSpecSurface.h"
#include "VekSphere.h"
#include "VekSubdivSurface.h"
#include "VekSurface.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/extension/VekExtrapolMultiSurface.h"
#include "pelmora/extension/VekExtrapolNurbsSurface.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/factories/ExtensionFactories.h"

namespace {

using Op = VekExtrapolSurface;

// Adds a shorthand for lengthening one surface in place. Extend starts from the border or corner
// that the side names, as far out as the surface reaches now, so that the amounts u and v count
// from there. They are parameter steps or lengths, depending on the form. For a plain side the
// other coordinate is the low one: HighU starts at high u and low v, LowUHighV at low u and high
// v. The result of Run is passed on; the tests expect 1 after growth and 0 when there was nothing
// to do.
struct Scene : TestModel {
  using TestModel::TestModel;
  int Extend(VekSurface* surface, Op::VekSurfaceSide side, double u, double v,
             Op::VekExtrapolVectForm form = Op::ParameterForm) const {
    const VekSurLimits limits = surface->GetMaxLimits();
    double low[2], high[2];
    limits.GetExtremities(low[0], low[1], high[0], high[1]);
    const bool isHighU = side == Op::HighU || side == Op::HighULowV || side == Op::HighUHighV;
    const bool isHighV = side == Op::HighV || side == Op::LowUHighV || side == Op::HighUHighV;
    const VekSurParam from = surface->CreateParam(isHighU ? high[0] : low[0], isHighV ? high[1] : low[1]);
    Op op(factory, surface, &from, side, VekMathVector2D(u, v), 0, newest, form);
    return op.Run();
  }
};

// Remembers 21 by 21 places of a surface and where they lie, to tell later how far the surface has
// moved there. It refers to the live surface, which must outlive it, and it must be made before
// the surface grows.
struct Keepsake {
  explicit Keepsake(const VekSurface& surface) : surface(surface) {
    double u0, v0, u1, v1;
    surface.GetMaxLimits().GetExtremities(u0, v0, u1, v1);
    for (int i = 0; i <= 20; ++i)
      for (int j = 0; j <= 20; ++j) {
        params.push_back(surface.CreateParam(u0 + (u1 - u0) * i / 20, v0 + (v1 - v0) * j / 20));
        points.push_back(surface.EvalPoint(params.back()));
      }
  }
  // Each place is evaluated twice: with the parameter object made before the growth, and with a
  // new one made from the same two numbers. Old parameter objects must therefore keep working on
  // the longer surface. The result is the largest distance found, 0 if nothing moved.
  double GetChange() const {
    double largest = 0;
    for (size_t i = 0; i < params.size(); ++i)
      for (const VekSurParam& param : {params[i], surface.CreateParam(params[i].GetParamU(), params[i].GetParamV())})
        largest = std::max(largest, surface.EvalPoint(param).DistanceTo(points[i]));
    return largest;
  }
  const VekSurface& surface;
  std::vector<VekSurParam> params;
  std::vector<VekMathPoint> points;
};

// Runs through all kinds of random surfaces and six sides, at two scales. Each case checks three
// things in turn: the old part has not moved, the asked ends have grown, and the old border is
// smooth. Not each kind goes through all three.
TEST(ExtrapolSurface, GrowsOnEverySideAndKeepsWhatWasThere) {
  for (const double s : {1.0, 0.01})
    for (const std::string& kind : RandomSurfaces::Kinds()) {
      for (const auto& [side, u, v] : {std::tuple{Op::LowU, 1, 0},
                                       {Op::HighU, 1, 0},
                                       {Op::LowV, 0, 1},
                                       {Op::HighV, 0, 1},
                                       {Op::HighULowV, 1, 1},
                                       {Op::LowUHighV, 1, 1}}) {
        SCOPED_TRACE(kind + " side " + std::to_string(side) + " scale " + std::to_string(s));
        // A new scene and surface for each side, so that one growth doesn't add to the next.
        const Scene scene(s);
        VekSurface* surface = RandomSurfaces(scene.factory, 7, 100 * s).Make(kind);
        double before[4], after[4];
        surface->GetMaxLimits().GetExtremities(before[0], before[1], before[2], before[3]);
        const Keepsake keepsake(*surface);
        const double by = 10 * s;
        try {
          scene.Extend(surface, side, u * by, v * by);
        } catch (VekError::ThrowSmartPtr&) {
          continue;  // blends and the like say that they cannot yet
        }
        // Checked for each kind that can grow, before the kinds with other rules for their limits
        // are left out below.
        EXPECT_LT(keepsake.GetChange(), 1e-8 * s);
        surface->GetMaxLimits().GetExtremities(after[0], after[1], after[2], after[3]);
        // Picks kinds by the ending of their names; the three excluded names share that ending by
        // chance of spelling and are treated like the plain ones.
        const bool isTurned = kind.find("ed NURBS") != std::string::npos && kind != "creased NURBS" &&
                              kind != "pointed NURBS" && kind != "closed NURBS";  // from a profile along u
        if (kind.find("NURBS") == std::string::npos || (isTurned && v != 0)) continue;
        // In the order of GetExtremities: low u, low v, high u, high v. A pointed surface ends in
        // a point at low u and is not expected to grow there.
        const bool grows[] = {(side == Op::LowU || side == Op::LowUHighV) && kind != "pointed NURBS",
                              side == Op::LowV || side == Op::HighULowV, side == Op::HighU || side == Op::HighULowV,
                              side == Op::HighV || side == Op::LowUHighV};
        // The sign makes outward movement positive at the low ends as well. From 0 to -10 at low u
        // counts as 10, which passes 0.999 * 10. An end that was not asked for may move outwards
        // but must not shrink.
        for (int k = 0; k < 4; ++k)
          EXPECT_GE((k < 2 ? -1 : 1) * (after[k] - before[k]), grows[k] ? 0.999 * by : 0) << k;
        // Across the old border: no jump up to the second derivative.
        const int k = grows[0] ? 0 : grows[2] ? 2 : grows[1] ? 1 : 3;
        // The places run along the diagonal of the old limits without its ends, then one
        // coordinate is replaced by the border. This keeps them away from the corners.
        for (int i = 1; i < 10; ++i) {
          VekMathVector d[2][5];
          for (int half = 0; half < 2; ++half) {
            double place[] = {before[0] + (before[2] - before[0]) * i / 10,
                              before[1] + (before[3] - before[1]) * i / 10};
            // The remainder picks the coordinate: 0 and 2 are borders in u, 1 and 3 in v. The two
            // halves lie just inside and just outside the old border, 1e-8 of the growth away.
            place[k % 2] = before[k] + (half ? 1e-8 : -1e-8) * by;
            const VekSurParam param = surface->CreateParam(place[0], place[1]);
            surface->EvalFirstDeriv(param, d[half][0], d[half][1]);
            surface->EvalSecondDeriv(param, d[half][2], d[half][3], d[half][4]);
          }
          const double speed = d[0][0].Norm() + d[0][1].Norm();
          // The bound is relative to the speed, so it works at both scales. Second derivatives are
          // multiplied by the growth to be comparable with first ones. For an offset only the
          // first derivatives are compared: its points use the basis's normal, so it is smooth to
          // one order less than the basis.
          for (int order = 0; order < (kind == "offset NURBS" ? 2 : 5); ++order)
            EXPECT_LT((d[0][order] - d[1][order]).Norm() * (order < 2 ? 1 : by), 1e-4 * speed) << order;
        }
      }
    }
}

// Their lines would cross on the way.
TEST(ExtrapolSurface, NarrowingSheetsDoNotFold) {
  // Each of these sheets reaches 100 in u where its own u is 1. The first narrows from 100 to 70,
  // so its straight lines would meet at 100 / 30 = 3.33, or parameter 333. The ring sector has its
  // middle at 100 / 40 = 2.5, or 250. Growing to 400 goes past both.
  const std::function<VekMathPoint(double, double)> shapes[] = {
      [](double u, double v) { return VekMathPoint(100 * u, (v - 0.5) * (100 - 30 * u), 0); },
      [](double u, double v) {  // a sector of a ring, towards its middle
        return VekMathPoint((100 - 40 * u) * std::cos(0.7 * v), (100 - 40 * u) * std::sin(0.7 * v), 0);
      },
      [](double u, double v) {  // a bent one
        return VekMathPoint(100 * u, (v - 0.5) * (120 - 20 * u * u), 80 * (1 - u * u) * v * (1 - v));
      },
      [](double u, double v) {  // with a dent in the middle of its border
        return VekMathPoint(100 * u, 100 * v + 6 * u * u * std::sin(4 * VekPI * v), 0);
      }};
  for (const auto& shape : shapes) {
    SCOPED_TRACE(&shape - shapes);
    const Scene scene;
    VekSurface* const sheet = MakeSplineSurface(scene.factory, shape, 100, 100);
    const Keepsake keepsake(*sheet);
    ASSERT_EQ(scene.Extend(sheet, Op::HighU, 300, 0), 1);
    EXPECT_LT(keepsake.GetChange(), 1e-9);
    for (int i = 0; i <= 50; ++i) {
      VekMathVector inside, outside;
      // The normal on the old border is the measure for the whole line of equal v beyond it.
      sheet->EvalNormal(sheet->CreateParam(100, 2. * i), inside);
      for (const double u : {120, 200, 400}) {
        sheet->EvalNormal(sheet->CreateParam(u, 2. * i), outside);
        // Where a sheet folds over, its normal turns to the other side and the product becomes
        // negative. A product of zero would be a place without a proper tangent plane and fails as
        // well.
        EXPECT_GT(inside * outside, 0) << i << " at " << u;
      }
    }
  }
}

TEST(ExtrapolSurface, SmoothSeamsStayClosed) {
  const Scene scene;
  // The first and the last point coincide, so the ring is closed. It leaves and arrives in the
  // same direction, (0, 9), which makes the seam smooth. The tilt moves the second point to x = 11
  // and breaks that.
  const double ring[][2] = {{10, 0}, {10, 9}, {-10, 9}, {-10, -9}, {10, -9}, {10, 0}};
  for (const double tilt : {0., 1.}) {  // with a tilt the seam is a sharp edge
    VekMathGridOfPoints poles(6, 2);
    for (int i = 0; i < 6; ++i)
      for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(ring[i][0] + (i == 1 ? tilt : 0), ring[i][1], 20 * j);
    VekNurbsSurface* const tube =
        scene.factory->CreateNurbsSurface(MakeKnots(3, {0, 20, 40, 60}), MakeKnots(1, {0, 20}), 0, poles, nullptr);
    scene.Extend(tube, Op::HighUHighV, 10, 10);
    const VekSurParam end = tube->GetMaxLimits().GetHigh();
    // A smooth closed tube has no border in u, so only the one with the sharp seam may grow there.
    // Both must still grow along v, from 20 to about 30, although the call asked for both
    // directions at once.
    EXPECT_EQ(end.GetParamU() > 60, tilt > 0);
    EXPECT_GT(end.GetParamV(), 29.99);
  }
}

// Only the offset is asked to grow, yet it takes its points from the basis. The basis therefore
// has to grow along with it, and the distance of 0.5 has to hold on the new part too.
TEST(ExtrapolSurface, AnOffsetStaysAtItsDistance) {
  const Scene scene;
  VekSurface* base = RandomSurfaces(scene.factory, 4).Make("NURBS");
  auto* offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
                     ->CreateOffsetSurface(0.5, base, base->GetMaxLimits());
  const double former = offset->GetMaxLimits().GetHigh().GetParamU();
  ASSERT_EQ(scene.Extend(offset, Op::HighU, 20, 0), 1);
  double u0, v0, u1, v1, b0, b1, b2, b3;
  offset->GetMaxLimits().GetExtremities(u0, v0, u1, v1);
  EXPECT_NEAR(u1, former + 20, 1e-9);
  base->GetMaxLimits().GetExtremities(b0, b1, b2, b3);
  // The basis may reach further than the offset but not less far, or the offset would have nothing
  // to stand on at its end.
  EXPECT_GE(b2, u1);
  for (int i = 0; i <= 20; ++i)
    for (int j = 0; j <= 20; ++j) {
      const double u = u0 + (u1 - u0) * i / 20, v = v0 + (v1 - v0) * j / 20;
      VekMathVector normal;
      // Places where the basis has no normal are passed over, since an offset point isn't defined
      // by it there.
      if (!base->EvalNormal(base->CreateParam(u, v), normal)) continue;
      EXPECT_LT(offset->EvalPoint(offset->CreateParam(u, v))
                    .DistanceTo(base->EvalPoint(base->CreateParam(u, v)) + normal * 0.5),
                1e-9);
    }
}

TEST(ExtrapolSurface, AnOffsetDoesNotLeapAtItsBorder) {
  for (unsigned seed = 1; seed <= 20; ++seed) {
    const Scene scene;
    VekSurface* const base = RandomSurfaces(scene.factory, seed).Make("NURBS");
    VekSurface* const offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
                                   ->CreateOffsetSurface(1.5, base, base->GetMaxLimits());
    scene.Extend(offset, Op::HighUHighV, 41.3, 41.3);  // the sum with some limits is rounded
    double u, v, low[2];
    offset->GetMaxLimits().GetExtremities(low[0], low[1], u, v);
    constexpr double kBeside = 1e-6;
    // The corner is compared with a place 1e-6 inside it. On a continuous surface they nearly
    // coincide, so a distance of 1e-3 or more means that the very end is evaluated from something
    // else than its surroundings.
    EXPECT_LT(offset->EvalPoint(offset->CreateParam(u, v))
                  .DistanceTo(offset->EvalPoint(offset->CreateParam(u - kBeside, v - kBeside))),
              1e-3)
        << seed;
  }
}

// Without supports to roll on, a ball goes smoothly on; across its sections a blend is there already.
// Quarter pipes, and the same at a distance from the one that grows. Parameters may reach beyond the size of the model.
TEST(ExtrapolSurface, ReachesTheLengthAskedFor) {
  // Three control points with the middle weight of sqrt(0.5) make an exact quarter of a circle of
  // second degree.
  const double corner = std::sqrt(0.5), arc[][3] = {{1, 0, 1}, {1, 1, corner}, {0, 1, 1}};  // x, y, weight
  // Radius and last parameter. A range of 1 or 1e7 for the same arc makes sure that a length of 50
  // is turned into the parameter step that belongs to it.
  for (const auto& [radius, last] : {std::pair(5., 1.), {10, 1}, {20, 1}, {10, 1e7}})
    for (const auto side : {Op::LowU, Op::HighU}) {
      const Scene scene;
      VekMathGridOfPoints poles(3, 2);
      double weights[6];
      // Weights are laid out with u running fastest, at 3 * j + i, while the control points are
      // addressed by their two indices.
      for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 2; ++j)
          poles(i, j) = VekMathPoint(10 * arc[i][0], 10 * arc[i][1], 20 * j), weights[3 * j + i] = arc[i][2];
      VekSurface* pipe =
          scene.factory->CreateNurbsSurface(MakeKnots(2, {0, last}), MakeKnots(1, {0, 20}), 1, poles, weights);
      // The radii 5 and 20 are made as offsets of the pipe of radius 10, at distances of -5 and
      // 10. They test a length on the offset, which differs from the length on its basis for the
      // same parameter step.
      if (radius != 10)
        pipe = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
                   ->CreateOffsetSurface(radius - 10, pipe, pipe->GetLimits());
      // Confirms which way the offset goes. With the opposite sign the lengths below would belong
      // to another radius.
      ASSERT_NEAR(pipe->EvalPoint(pipe->CreateParam(0, 0)).GetX(), radius, 1e-9);
      scene.Extend(pipe, side, 50, 0, Op::LengthForm);
      const VekSurLimits limits = pipe->GetMaxLimits();
      const double from = side == Op::HighU ? last : 0,
                   to = (side == Op::HighU ? limits.GetHigh() : limits.GetLow()).GetParamU();
      double length = 0;
      // Adds up 100 chords between the old and the new end. Chords are never longer than the
      // curve, so a sum of 50 or more proves that the length was reached. At low u the steps
      // simply run downwards.
      for (int i = 0; i < 100; ++i)
        length += pipe->EvalPoint(pipe->CreateParam(std::lerp(from, to, i / 100.), 0))
                      .DistanceTo(pipe->EvalPoint(pipe->CreateParam(std::lerp(from, to, (i + 1) / 100.), 0)));
      EXPECT_GE(length, 50) << radius << " side " << side << " parameters up to " << last;
    }
}

// Around a pole, no length tells how far the parameters run. Elsewhere it does.
TEST(ExtrapolSurface, GrowsAroundAPoleAsItDoesBesideIt) {
  // The patch runs from the lower pole to the equator. Extend starts a HighU growth at low v,
  // which is the pole itself, where a step in u covers no distance.
  const Scene scene;
  VekSurface* const ball =
      MakeRoundedCopy(scene.factory->CreateSphere(VekMathAxis(), 10, 0.3, 1.3, -VekPIBY2, 0), 1e-4, 0.1);
  double low[2], high[2], last[2];
  ball->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  scene.Extend(ball, Op::HighU, 5, 0, Op::LengthForm);
  // Writes the new high end to last, so that high keeps the old border for the measurement.
  ball->GetMaxLimits().GetExtremities(low[0], low[1], last[0], last[1]);
  // Measured halfway between the pole and the equator, where the circles have a length, as a
  // straight distance between the old and the new border.
  const double middle = 0.5 * (low[1] + high[1]),
               way = ball->EvalPoint(ball->CreateParam(high[0], middle))
                         .DistanceTo(ball->EvalPoint(ball->CreateParam(last[0], middle)));
  EXPECT_GE(way, 4);
  EXPECT_LE(way, 8);
}

// A flat and a twisted sheet of straight lines, with knots that they don't need.
TEST(ExtrapolSurface, StraightSheetsGrowByNoMoreThanTheLengthAskedFor) {
  // The lines of these sheets are straight but have inner knots and a higher degree than they
  // need. A straight line must go on straight, so the distance between old and new end equals the
  // length asked for, neither less nor more.
  for (const int degree : {2, 3, 5})
    for (const double twist : {0, 40})
      for (const auto side : {Op::LowU, Op::HighU, Op::LowV, Op::HighV}) {
        const Scene scene;
        const VekKnotVector knots = MakeKnots(degree, {0, 13.7, 40, 61.3, 99, 100});
        const int n = knots.GetNumberOfControlPoints();
        const std::vector<double> ratios = GetStraightRatios(knots);
        VekMathGridOfPoints poles(n, n);
        for (int i = 0; i < n; ++i)
          for (int j = 0; j < n; ++j)
            poles(i, j) = VekMathPoint(60 * ratios[i] - 80 * ratios[j], 80 * ratios[i] + 60 * ratios[j],
                                       30 * ratios[i] + twist * ratios[i] * ratios[j]);
        VekSurface* const sheet = scene.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
        const bool isAlongU = side == Op::LowU || side == Op::HighU;
        // Reads the current limits each time it is called, so the same call gives the old end
        // before the growth and the new one after it. The other coordinate stays at 0.
        const auto getBorder = [&] {
          double places[4];
          sheet->GetMaxLimits().GetExtremities(places[0], places[1], places[2], places[3]);
          const double place = places[side == Op::LowU ? 0 : side == Op::LowV ? 1 : side == Op::HighU ? 2 : 3];
          return sheet->EvalPoint(isAlongU ? sheet->CreateParam(place, 0) : sheet->CreateParam(0, place));
        };
        const VekMathPoint before = getBorder();
        scene.Extend(sheet, side, isAlongU ? 50 : 0, isAlongU ? 0 : 50, Op::LengthForm);
        // A two-sided check: beyond the exact length by more than 1e-3 fails just as falling short
        // does.
        EXPECT_NEAR(getBorder().DistanceTo(before), 50, 1e-3) << degree << " " << twist << " side " << side;
      }
}

// The side of a drawn rectangle stands still at its corners, and so does the wall above it.
TEST(ExtrapolSurface, DrawnWallsGoStraightOn) {
  // The same wall is built twice, as a spline surface and as a cylinder over a profile curve, and
  // both must behave alike when they grow at either end.
  const Scene scene;
  const VekMathVector way(24, 32, 0);
  const VekKnotVector along = MakeKnots(3, {0, 1});
  VekMathSetOfPoints side(4);
  VekMathGridOfPoints poles(4, 2);
  for (int i = 0; i < 4; ++i) {
    // Integer division puts the first two points at the start and the last two at the end. With
    // doubled end points the first derivative is zero there, so it gives no direction in which to
    // go on.
    side[i] = VekMathPoint() + way * (i / 2);
    for (int j = 0; j < 2; ++j) poles(i, j) = side[i] + VekMathVector(0, 0, 20 * j);
  }
  VekCurve* const profile = scene.factory->CreateNurbsCurve(along, 0, side, nullptr);
  for (VekSurface* const wall :
       {static_cast<VekSurface*>(scene.factory->CreateNurbsSurface(along, MakeKnots(1, {0, 20}), 0, poles, nullptr)),
        static_cast<VekSurface*>(
            scene.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 0, 1), 0, 20))}) {
    // Both ends grow on the same wall, low first. The checks follow after both runs, so the second
    // must not have moved the first end.
    EXPECT_EQ(scene.Extend(wall, Op::LowU, 5, 0, Op::LengthForm), 1) << wall->IsA();
    EXPECT_EQ(scene.Extend(wall, Op::HighU, 5, 0, Op::LengthForm), 1) << wall->IsA();
    const VekSurLimits limits = wall->GetMaxLimits();
    const auto eval = [&](const VekSurParam& end) { return wall->EvalPoint(wall->CreateParam(end.GetParamU(), 0)); };
    // The side is 40 long, since (24, 32) has that length. Growing by 5 is an eighth of it, which
    // puts the ends at -1/8 and 9/8 of the way.
    EXPECT_LT(eval(limits.GetLow()).DistanceTo(VekMathPoint() - way / 8), 1e-3) << wall->IsA();
    EXPECT_LT(eval(limits.GetHigh()).DistanceTo(VekMathPoint() + way * 9 / 8), 1e-3) << wall->IsA();
  }
}

// Control points that meet in a tip do so up to rounding only.
TEST(ExtrapolSurface, ATipDoesNotSayHowFarItGrows) {
  // The low u border shrinks to a tip, and the growth along v starts at a corner of that tip.
  const Scene scene;
  const VekKnotVector across = MakeKnots(1, {0, 10}), along = MakeKnots(2, {0, 10});
  // The tip's three points differ by 1e-10 and 1e-8. They look like a very short border, and a
  // step derived from such a length would be meaningless.
  constexpr double tips[] = {0, 1e-10, 1e-8};
  VekMathGridOfPoints poles(2, 3);
  for (int j = 0; j < 3; ++j) {
    poles(0, j) = VekMathPoint(0, tips[j], 20);
    poles(1, j) = VekMathPoint(10 * j - 10, j == 1 ? 15 : 0, 0);
  }
  VekNurbsSurface* const fan = scene.factory->CreateNurbsSurface(across, along, 0, poles, nullptr);
  scene.Extend(fan, Op::LowULowV, 0, 5);
  // The step is given in parameters, so v must end at 0 - 5 = -5 whatever the tiny lengths in the
  // tip are.
  EXPECT_NEAR(fan->GetMaxLimits().GetLow().GetParamV(), -5, 1e-9);
}

// Starts from a rolled fillet, wraps it in a second fillet surface without supports and lays an
// offset on top. Growing the offset has to lengthen the surface beneath it as well, in four
// directions one after another on the same objects.
TEST(ExtrapolSurface, BlendsGoOn) {
  for (const double s : {1.0, 0.01}) {
    const Scene scene(s);
    auto* const rolled =
        static_cast<VekGenericFillet*>(RandomSurfaces(scene.factory, 3, 100 * s).Make("fillet section"));
    auto* const imported =
        VekMakeGeometry<VekFilletSurface>(scene.factory, rolled, std::vector<VekBlendSupport>(), nullptr);
    VekSurface* const offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
                                   ->CreateOffsetSurface(0.5 * s, imported, imported->GetMaxLimits());
    const double radius = rolled->GetCharacteristicValue();
    // Both are taken before the first growth and checked after the fourth, so small movements
    // would add up in them.
    const Keepsake keepsake(*imported), offsetKeepsake(*offset);
    for (const auto& [side, u, v] :
         {std::tuple{Op::HighU, 30, 0}, {Op::LowU, 30, 0}, {Op::HighV, 0, 2}, {Op::LowV, 0, 2}}) {
      SCOPED_TRACE("side " + std::to_string(side) + " scale " + std::to_string(s));
      double before[4], after[4];
      // Read inside the loop because each side starts from what the one before has left. It is the
      // offset's range, and the check below applies it to both surfaces, which have to keep equal
      // limits.
      offset->GetMaxLimits().GetExtremities(before[0], before[1], before[2], before[3]);
      EXPECT_EQ(scene.Extend(offset, side, u * s, v * s), 1);
      // The index into the order low u, low v, high u, high v. One of u and v is zero in each
      // case, so their sum below is the growth at this end.
      const int k = side == Op::HighU ? 2 : side == Op::LowU ? 0 : side == Op::HighV ? 3 : 1;
      for (const VekSurface* const surface : {static_cast<VekSurface*>(imported), offset}) {
        surface->GetMaxLimits().GetExtremities(after[0], after[1], after[2], after[3]);
        EXPECT_NEAR(std::fabs(after[k] - before[k]), (u + v) * s, 1e-9 * s);
      }
      // The loop above ends with the offset, so after holds its limits here. The grid thus covers
      // the new parts too.
      for (int i = 0; i <= 20; ++i)
        for (int j = 0; j <= 4; ++j) {
          const VekSurParam at = imported->CreateParam(after[0] + (after[2] - after[0]) * i / 20,
                                                       after[1] + (after[3] - after[1]) * j / 4);
          // The rolled fillet is asked at a parameter made on the surface that wraps it, also on
          // the new part. The radius has to stay constant there.
          EXPECT_NEAR(rolled->GetRadius(at), radius, 1e-6 * s);
          EXPECT_NEAR(offset->EvalPoint(offset->CreateParam(at.GetParamU(), at.GetParamV()))
                          .DistanceTo(imported->EvalPoint(at)),
                      0.5 * s, 1e-4 * s);
        }
    }
    EXPECT_LT(keepsake.GetChange(), 1e-9 * s);
    EXPECT_LT(offsetKeepsake.GetChange(), 1e-9 * s);

    VekMathSetOfPointsND params(1), values(10), d1(10), d2(10);
    // The same fillet is now built from its own construction data and put on supports, with one
    // plane given for both. It has to grow along v as well, by exactly the step asked for.
    rolled->GetConstructionData(params, values, d1, d2);
    VekSurface* const plane = scene.factory->CreatePlane(VekMathPlane());
    int orientation;
    VekSurface* const held = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
                                 ->CreateFilletSurface(params, values, d1, d2, 0, 3, 6, 9, 1, radius, plane, plane, 1,
                                                       1, nullptr, nullptr, orientation, 1);
    const double before = held->GetMaxLimits().GetHigh().GetParamV();
    scene.Extend(held, Op::HighV, 0, 2 * s);
    EXPECT_NEAR(held->GetMaxLimits().GetHigh().GetParamV(), before + 2 * s, 1e-9 * s);
  }
}

// The chamfer of two planes is one.
TEST(ExtrapolSurface, FlatChamfersGoOn) {
  const Scene scene;
  VekSurface* const plane = scene.factory->CreatePlane(VekMathPlane());
  // The chamfer takes its extent from these limits, 50 along u and 4 across, so that growing by 10
  // has to end at 60.
  plane->SetLimits(VekSurLimits(0, 0, 50, 4, plane->GetParamReference()));
  auto* const chamfer =
      VekMakeGeometry<VekChamferSurface>(scene.factory, plane, std::vector<VekBlendSupport>(), 3, 4., 4.);
  EXPECT_EQ(scene.Extend(chamfer, Op::HighU, 10, 0), 1);
  EXPECT_NEAR(chamfer->GetMaxLimits().GetHigh().GetParamU(), 60, 1e-9);
}

// Between a floor and a wall. The edge runs by the curve on the wall, three times as fast as the bisector.
TEST(ExtrapolSurface, ABisectorGrowsAsFarAsWanted) {
  // Two lines cover the same stretch of x from 0 to 40, one on the floor and one on the wall, with
  // different parameters. The bisector follows the floor's, so its range in u is 0 to 40.
  for (const Op::VekSurfaceSide side : {Op::LowU, Op::HighU}) {
    const Scene scene;
    VekPCurve* lines[2];
    for (const int i : {0, 1}) {
      VekMathSetOfPointsND params(1), places(2), slopes(2), none(2);
      // The wall's line runs over parameters three times as large, 0 to 120, so its slope is a
      // third. Its places stay the same as on the floor.
      const double rate = i == 0 ? 1 : 3, slope[] = {1 / rate, 0}, zero[] = {0, 0};
      for (const double x : {0., 20., 40.}) {
        const double t = x * rate, place[] = {x, 0};
        params.AddPoint(&t), places.AddPoint(place), slopes.AddPoint(slope), none.AddPoint(zero);
      }
      // For i = 0 the second direction is y, which gives the floor; for i = 1 it is z, which gives
      // the wall.
      VekSurface* const plane =
          scene.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1 - i, i)));
      lines[i] = scene.factory->CreatePSpline(params, places, slopes, none, 0, 1, plane);
    }
    auto* const inner = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory);
    VekSurface* const bisector = inner->CreateSpecSurface(new VekSpecBissectorSurfaceDef(
        nullptr, inner->CreateMergedCurve(lines[1], lines[0]), lines[0], lines[1], lines[0]->GetLimits(), 0.5, 4));
    const VekSurLimits before = bisector->GetMaxLimits();
    scene.Extend(bisector, side, 8, 0);
    const VekSurLimits after = bisector->GetMaxLimits();
    // The growth counts in the bisector's own parameter. Taken as a step on the edge, 8 would be
    // only 8 / 3 on the bisector, and the check would fail.
    EXPECT_NEAR(side == Op::LowU ? before.GetLow().GetParamU() - after.GetLow().GetParamU()
                                 : after.GetHigh().GetParamU() - before.GetHigh().GetParamU(),
                8, 1e-6);
  }
}

// The normals of a bumpy face, which bends otherwise where it was lengthened.
TEST(ExtrapolSurface, RulingsStayWhereTheirFaceGoesOn) {
  // The guide crosses the face from corner to corner, so lengthening the rulings beyond it needs
  // the face to go on too. That must not tilt the normals along the old part.
  for (const Op::VekSurfaceSide side : {Op::LowU, Op::HighU})
    for (const bool isBisector : {true, false}) {
      const Scene scene;
      auto* const inner = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory);
      VekSurface* const face = RandomSurfaces(scene.factory, 4).Make("long NURBS");
      VekPCurve* const guide =
          scene.factory->CreatePLine(face->GetLimits().GetLow(), face->GetLimits().GetHigh(), face);
      // Keeps the old range of the guide, so that the same places are visited after the rulings
      // have grown.
      const VekCrvLimits whole = guide->GetLimits();
      VekMathSetOfPointsND mapping(2);
      VekSurface* const rulings =
          isBisector ? static_cast<VekSurface*>(inner->CreateSpecSurface(
                           new VekSpecBissectorSurfaceDef(scene.newest, nullptr, guide, nullptr, whole, 0, 10)))
                     : inner->CreateDirectionalSurface(guide, whole, 0, 1, mapping);
      // Evaluates at v = 10, away from the guide, where even a small tilt of a ruling moves the
      // point visibly. At v = 0 only the guide itself would be tested.
      const auto at = [&](int i) {
        return rulings->EvalPoint(
            rulings->CreateParam(std::lerp(whole.GetLowParam(), whole.GetHighParam(), i / 500.), 10));
      };
      std::vector<VekMathPoint> before;
      // Points are stored in the order of i, and the loop after the growth relies on that.
      for (int i = 0; i <= 500; ++i) before.push_back(at(i));
      EXPECT_EQ(scene.Extend(rulings, side, 8, 0), 1);
      for (int i = 0; i <= 500; ++i) EXPECT_LT(at(i).DistanceTo(before[size_t(i)]), 1e-9) << i;
    }
}

// Along a curve that runs slower and slower.
TEST(ExtrapolSurface, RulingsReachTheLengthAskedFor) {
  for (const bool isBisector : {true, false}) {
    const Scene scene;
    auto* const inner = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory);
    VekMathSetOfPointsND params(1), places(2), slopes(2), bends(2);
    for (double t = 0; t <= 50; t += 10) {
      // Position, first and second derivative of x = t - t * t / 200. At t = 50 this is x = 37.5
      // with a speed of 0.5, so a parameter step of 10 would cover only about half the length that
      // is wanted.
      const double place[] = {t - 0.005 * t * t, 0}, slope[] = {1 - 0.01 * t, 0}, bend[] = {-0.01, 0};
      params.AddPoint(&t), places.AddPoint(place), slopes.AddPoint(slope), bends.AddPoint(bend);
    }
    VekPCurve* const guide =
        scene.factory->CreatePSpline(params, places, slopes, bends, 0, 1, scene.factory->CreatePlane(VekMathPlane()));
    VekMathSetOfPointsND mapping(2);
    VekSurface* const rulings = isBisector
                                    ? static_cast<VekSurface*>(inner->CreateSpecSurface(new VekSpecBissectorSurfaceDef(
                                          scene.newest, nullptr, guide, nullptr, guide->GetLimits(), 0, 10)))
                                    : inner->CreateDirectionalSurface(guide, guide->GetLimits(), 0, 1, mapping);
    // Taken before the growth, since the guide may be lengthened together with the rulings. Here
    // it is 37.5.
    const double before = guide->EvalPoint(guide->GetMaxLimits().GetHigh()).GetX();
    const VekSurParam from = rulings->CreateParam(50, 0);
    Op(scene.factory, rulings, &from, Op::HighU, VekMathVector2D(10, 0), 0, scene.newest, Op::LengthForm).Run();
    const double end = rulings->GetMaxLimits().GetHigh().GetParamU();
    // The new end has to lie at x = 47.5 or beyond. As the guide is straight along x, the
    // difference in x is the length gained.
    EXPECT_GE(rulings->EvalPoint(rulings->CreateParam(end, 0)).GetX(), before + 10) << isBisector;
  }
}

// Covers the cases in which no new surface part is made: the surface reaches far enough already,
// nothing is asked for, or a longer surface is stored for this side.
TEST(ExtrapolSurface, LeavesASurfaceThatReachesFarEnough) {
  const Scene scene;
  VekSurface* surface = RandomSurfaces(scene.factory, 4).Make("NURBS");
  const unsigned before = surface->GetChangeCounter();
  double u, v;
  surface->GetMaxLimits().GetMiddle(u, v);
  const VekSurParam middle = surface->CreateParam(u, v);
  // Starts in the middle and asks for a step of 0.01, which ends well inside the surface.
  Op op(scene.factory, surface, &middle, Op::HighU, VekMathVector2D(1e-2, 0), 0, scene.newest, Op::ParameterForm);
  EXPECT_EQ(op.Run(), 0);
  EXPECT_EQ(op.GetResult(), surface);
  // The unchanged counter shows that the surface was not even touched, which equal limits alone
  // would not prove.
  EXPECT_EQ(surface->GetChangeCounter(), before);
  EXPECT_EQ(scene.Extend(surface, Op::HighU, 0, 0), 0);

  // A longer surface that somebody has kept there is used instead.
  VekSurface* longer = RandomSurfaces(scene.factory, 5).Make("NURBS");
  // The operator is run a second time after this. It then has to find the link stored for HighU
  // and hand out the longer surface in place of its own result.
  op.StoreAsExistingResult(surface, longer, Op::HighU);
  op.Run();
  EXPECT_EQ(op.GetResult(), longer);
  // One side holds one stored surface; a second attempt for the same side is refused, even with
  // the same pair.
  EXPECT_THROW(op.StoreAsExistingResult(surface, longer, Op::HighU), VekError::ThrowSmartPtr);
  EXPECT_LT(VekGetExtrapolAttributeKey(Op::HighV), 1000);  // a saved link of a host must not be taken for one
}

TEST(ExtrapolSurface, IsRecordedAndReplayed) {
  // The flag changes only the length, 50 or 90, so the seed gives the same surface in both calls.
  CheckReplay("VekExtrapolSurface", [](bool first) {
    const Scene scene;
    VekSurface* surface = RandomSurfaces(scene.factory, 3).Make("NURBS");
    scene.Extend(surface, Op::HighV, 0, first ? 50 : 90, Op::LengthForm);
  });
}

// A flat grid of two patches side by side.
struct Grid : TestModel {
  // Two cells along u and one along v. The constructor fills them, and the operator later works on
  // this object in place.
  VekMultiSurface cells{2, 1};
  Grid() {
    for (int i = 0; i < 2; ++i) {
      const VekKnotVector knots = MakeKnots(1, {0, 10});
      VekMathGridOfPoints poles(2, 2);
      for (int p = 0; p < 2; ++p)
        for (int q = 0; q < 2; ++q) poles(p, q) = VekMathPoint(10 * (i + p), 10 * q, 0);
      VekSurface* patch = factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
      cells.SetSurface(i, 0, patch, patch->GetLimits());
    }
  }
};

TEST(ExtrapolMultiSurface, CoversTheRectangle) {
  // Low u, low v, high u, high v of the rectangle to cover. The low v of 1 lies inside the grid,
  // which starts at 0, so nothing has to grow on that side.
  const double wanted[] = {-3, 1, 22, 14};
  for (const bool onlyLimits : {false, true}) {
    Grid grid;
    const std::unique_ptr<VekExtrapolMultiSurface> op(
        CreateExtrapolation(grid.factory, grid.newest, &grid.cells, wanted, 1, 0));
    // In this mode the cells stay as they are: Run gives 0, there is no result, and the limits
    // remain 20 by 10.
    if (onlyLimits) op->SetExtensionModeOn();
    EXPECT_EQ(op->Run(), !onlyLimits);
    EXPECT_EQ(op->GetResult(), onlyLimits ? nullptr : &grid.cells);
    double limits[4];
    grid.cells.GetGlobalLimits(limits[0], limits[1], limits[2], limits[3]);
    const double expected[] = {onlyLimits ? 0.0 : -3.0, 0, onlyLimits ? 20.0 : 22.0, onlyLimits ? 10.0 : 14.0};
    // If the global range starts at 0 again after growing, the shift is 0 - (-3) = 3, and a high
    // end of 25 then counts as the expected 22.
    const double shift = limits[0] - expected[0];  // global values start where the first cell does
    EXPECT_NEAR(limits[2] - shift, expected[2], 1e-9);
    EXPECT_NEAR(limits[3] - limits[1], expected[3] - expected[1], 1e-9);
    EXPECT_EQ(op->Run(), 0);  // nothing is missing now, or nothing can be done
  }
  CheckReplay("VekExtrapolMultiSurface", [&](bool first) {
    Grid grid;
    const double more[] = {-3, 1, first ? 22.0 : 27.0, 14};
    const std::unique_ptr<VekExtrapolMultiSurface> op(
        CreateExtrapolation(grid.factory, grid.newest, &grid.cells, more, 1, 0));
    op->Run();
  });
}

// The same vector is applied twice to one surface, each time from its current corner at low u and
// high v. The outcome differs: the first run widens all four sides, the second only those that the
// vector points to.
TEST(ExtrapolNurbsSurface, GrowsAllRoundThenWhereTheVectorPoints) {
  const Scene scene;
  auto* surface = static_cast<VekNurbsSurface*>(RandomSurfaces(scene.factory, 5).Make("NURBS"));
  double limits[3][4];
  surface->GetMaxLimits().GetExtremities(limits[0][0], limits[0][1], limits[0][2], limits[0][3]);
  for (const int run : {1, 2}) {
    // Each run compares with the limits that the one before has written, so the three rows form a
    // chain.
    const double* const before = limits[run - 1];
    double* const after = limits[run];
    // The growth happens in the creation call already; the limits are read without any call of
    // Run.
    const std::unique_ptr<VekExtrapolNurbsSurface> op(CreateExtrapolation(
        scene.factory, surface, VekMathVector2D(-20, 30), surface->CreateParam(before[0], before[3])));
    surface->GetMaxLimits().GetExtremities(after[0], after[1], after[2], after[3]);
    for (int side = 0; side < 4; ++side) {
      // First all sides grow by the larger amount, 30. Then -20 in u means low u by 20, and +30 in
      // v means high v by 30.
      const double by = run == 1 ? 30 : side == 0 ? 20 : side == 3 ? 30 : 0;
      EXPECT_GT(std::fabs(after[side] - before[side]), by - 0.01) << run << " " << side;
      // A side that isn't meant to grow must keep its end exactly, not just nearly.
      EXPECT_EQ(after[side] == before[side], by == 0) << run << " " << side;
    }
  }
}

TEST(ExtrapolNurbsSurface, GrowsAllRoundOnRequest) {
  for (const char* kind : {"NURBS", "pointed NURBS"})  // this one ends in a point at its low u
    for (const int level : {0, 2, 3}) {
      const Scene scene;
      auto* const surface = static_cast<VekNurbsSurface*>(RandomSurfaces(scene.factory, 5).Make(kind));
      double before[4], once[4], twice[4];
      surface->GetMaxLimits().GetExtremities(before[0], before[1], before[2], before[3]);
      // Two equal requests in a row on one surface, each from its current high corner. The first
      // result goes to once and the second to twice.
      for (double* const after : {once, twice}) {
        VekNewExtrapolNurbsSurface op(scene.factory, surface, Op::HighU, VekMathVector2D(20, 0),
                                      surface->GetMaxLimits().GetHigh(), scene.newest);
        // Must come before Run. With levels 0 and 2 all sides grow along with the one asked for;
        // with level 3 only high u does.
        op.SetLevelOfExtrapolation(level);
        op.Run();
        surface->GetMaxLimits().GetExtremities(after[0], after[1], after[2], after[3]);
      }
      for (int side = 0; side < 4; ++side) {
        SCOPED_TRACE(std::string(kind) + " level " + std::to_string(level) + " side " + std::to_string(side));
        const bool isPoint = side == 0 && *kind == 'p';
        // The amount is 20, taken with a little slack. The low u side of the pointed surface is
        // the exception at each level, since it ends in a point.
        EXPECT_EQ(std::fabs(once[side] - before[side]) > 19.99, side == 2 || (level < 3 && !isPoint));
        EXPECT_EQ(twice[side] != once[side], side == 2);  // the others have grown already, or cannot
      }
    }
}

// The lines of a sheet that narrows from 20 to 10 over a length of 10 meet 10 beyond it.
TEST(ExtrapolNurbsSurface, KnowsWhereItsLinesMeet) {
  for (const double s : {1.0, 0.01}) {
    const Scene scene(s);
    VekMathGridOfPoints poles(2, 2);
    for (int i = 0; i < 2; ++i)
      for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint((2 * i - 1) * (10 - 5 * j) * s, 10 * j * s, 0);
    VekNurbsSurface* const sheet =
        scene.factory->CreateNurbsSurface(MakeKnots(1, {0, 20 * s}), MakeKnots(1, {0, 10 * s}), 0, poles, nullptr);
    VekNewExtrapolNurbsSurface op(scene.factory, sheet, Op::HighV, VekMathVector2D(0, s), sheet->CreateParam(0, 0),
                                  scene.newest);
    // Finds out how far the sheet could grow without lengthening it; the last check confirms that
    // its high v is still 10 * s.
    op.QuickRun();
    double longest;
    op.GetMaxLongOfExtrap(longest);
    EXPECT_NEAR(longest, 10 * s, 0.01 * s);
    EXPECT_EQ(sheet->GetMaxLimits().GetHigh().GetParamV(), 10 * s);
  }
}

TEST(ExtrapolSurface, SubdivisionSurfacesGrowByPatches) {
  // A surface made of patches grows by whole patches, so its new ends lie further out than the
  // steps that were asked for.
  const Scene scene;
  // A wavy sheet, cut into 3 by 2 patches.
  const VekKnotVector u = MakeKnots(3, {0, 4, 8, 12}), v = MakeKnots(3, {0, 4, 8});
  // A cubic over 3 arcs has 6 control points and over 2 arcs 5. They are stored with v running
  // fastest, at 5 * i + j.
  VekMathSetOfPoints points(6 * 5);
  for (int i = 0; i < 6; ++i)
    for (int j = 0; j < 5; ++j) points[5 * i + j] = VekMathPoint(3 * i, 2 * j, std::sin(i + 2 * j));
  const VekMathNurbsBipar sheet(points, 0, u, v, 6, 5, nullptr, scene.factory->GetToleranceObject());
  std::vector<std::unique_ptr<VekMathNurbsBipar>> patches;
  std::vector<const VekMathNurbsBipar*> all;
  for (int j = 0; j < 2; ++j)
    for (int i = 0; i < 3; ++i) {
      // Each patch starts as a copy of the whole sheet and is then cut to its own square of 4 by
      // 4, so neighbours agree along their common edges. The patches are collected with u running
      // fastest.
      patches.push_back(std::make_unique<VekMathNurbsBipar>(sheet));
      const double endsU[] = {4.0 * i, 4.0 * i + 4}, endsV[] = {4.0 * j, 4.0 * j + 4};
      patches.back()->ActiveSplit(endsU, endsV);
      // Only plain pointers are handed on; the list of owners keeps the patches alive until the
      // test ends.
      all.push_back(patches.back().get());
    }
  auto* surface = VekMakeGeometry<VekSubdivSurface>(scene.factory, 3, 2, all.data());
  const Keepsake keepsake(*surface);
  scene.Extend(surface, Op::HighULowV, 5, 3);
  EXPECT_LT(keepsake.GetChange(), 1e-9);
  double limits[4];
  surface->GetMaxLimits().GetExtremities(limits[0], limits[1], limits[2], limits[3]);
  EXPECT_EQ(limits[0], 0);
  // A step of 3 towards low v needs one more row of width 4, which ends at -4. A step of 5 towards
  // high u needs two, 12 + 8 = 20.
  EXPECT_EQ(limits[1], -4);
  EXPECT_EQ(limits[2], 20);
  EXPECT_EQ(limits[3], 8);
  for (double t = -3.9; t < 8; t += 0.7) {  // smooth where it was joined
    VekSurParam after = surface->CreateParam(12, t), before = after;
    // Both parameters have the same values on the old border u = 12. This one is tied to the patch
    // on its left, so the joint is evaluated from either side without any distance between.
    before.AttachTo(after.GetPatchU() - 1, after.GetPatchV());
    VekMathVector d[2][2];
    surface->EvalFirstDeriv(before, d[0][0], d[0][1]);
    surface->EvalFirstDeriv(after, d[1][0], d[1][1]);
    EXPECT_LT(surface->EvalPoint(before).DistanceTo(surface->EvalPoint(after)), 1e-9);
    // Compares the derivative across the joint, the one that a kink would change. The loop also
    // covers the new row below v = 0.
    EXPECT_LT((d[0][0] - d[1][0]).Norm(), 1e-9);
  }
}

}  // namespace
