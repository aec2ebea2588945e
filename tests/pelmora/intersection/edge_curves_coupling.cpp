// Whether surfaces follow edge curves whose two curves are up to 100 resolutions apart.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "GapEdge.h"
#include "Notched.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekTorus.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekCouplingEdgeCrvSur.h"
#include "pelmora/intersection/VekCrossingInterEdgeCrvSur.h"

namespace {

// Builds small models in which an edge curve joins two curves on two surfaces, then asks a
// coupling operator whether a further surface belongs to that edge between two given points. The
// operator is built by Couple or in place, takes the points with their carrying curves and their
// places on the surface through SetInputData, and answers only after Run. GetCoupling holds the
// verdict, and GetMergedCurve, GetCorrespondingPOEC and GetOutputPOEC give the resulting geometry.
// Some tests have a surface that runs along the edge, others one that crosses it, and several put
// a seam of the surface between the points. The last ones check reuse of one operator and replay.
constexpr double kGaps[] = {0, 1e-4, 1.5e-3, 1e-2, 1e-1};
// The slack that the distance checks add to the gap, and the tolerance given to merged curves that
// are meant to coincide. With the largest gap, 0.1, a merged curve may thus show a gap of 0.101.
constexpr double kResolution = 1e-3;

// The ratio is relative to the limits of the edge, so 0 and 1 give its two ends whatever its
// parameter range is. The edge serves both as the curve that the parameter refers to and as the
// edge curve of the point.
VekPointOnEdgeCurve* MakePoint(VekEdgeCurve* edge, double ratio) {
  VekCrvParam at;
  at.SetParam(ratio, edge->GetLimits());
  return edge->GetFactory()->CreatePointOnEdgeCurve(edge, at, edge);
}

// Goes from the point to its parameter on the curve, and from there to the parameters of the
// surface that carries the curve. The result therefore suits an operator only if its surface has
// the same parameters as the one under that curve.
VekSurParam GetPlace(const VekPointOnEdgeCurve* point, const VekPCurve* curve) {
  VekCrvParam at;
  VekSurParam place;
  point->GetParam(curve, at);
  curve->GetSurParam(at, place);
  return place;
}

// Only constructs the operator, bounded by the two ends of the edge: the caller still has to call
// SetInputData and then Run before it reads a result.
std::unique_ptr<VekCouplingEdgeCrvSur> Couple(const TestModel& m, const GapEdge& edge, VekSurface* surface) {
  return std::make_unique<VekCouplingEdgeCrvSur>(m.factory, m.newest, edge.edge, MakePoint(edge.edge, 0),
                                                 MakePoint(edge.edge, 1), edge.curves[0], edge.curves[1], surface);
}

// Runs between two points of an edge curve, given with the first of its curves and with their places on the surface.
std::unique_ptr<VekCouplingEdgeCrvSur> Couple(const TestModel& m, VekEdgeCurve* edge, VekPCurve* const (&curves)[2],
                                              VekSurface* surface, const VekPointOnEdgeCurve* const (&points)[2],
                                              const VekSurParam (&places)[2]) {
  auto op = std::make_unique<VekCouplingEdgeCrvSur>(m.factory, m.newest, edge, MakePoint(edge, 0), MakePoint(edge, 1),
                                                    curves[0], curves[1], surface);
  // Both points go in with curves[0], even when the surface follows both curves equally well, so
  // the places must match the points as they lie on that curve.
  op->SetInputData(points[0], curves[0], places[0], points[1], curves[0], places[1]);
  op->Run();
  return op;
}

}  // namespace

// One of the two surfaces of the edge follows it; so does no surface that leaves it by more than the gap.
TEST(EdgeCurveCoupling, AlongTheEdge) {
  for (unsigned seed = 0; seed < 30; ++seed)
    for (const double gap : kGaps)
      for (const int side : {0, 1}) {
        // Names the seed, gap and side in a failure message, as the loops run through 30 * 5 * 2 =
        // 300 models.
        SCOPED_TRACE(testing::Message() << seed << " gap " << gap << " on " << side);
        const TestModel m;
        const GapEdge edge(m.factory, seed, gap);
        VekSurface* const surface = edge.surfaces[side];
        const VekPointOnEdgeCurve* const points[2] = {MakePoint(edge.edge, 0.3), MakePoint(edge.edge, 0.7)};
        // Both places are taken from the curve that lies on the tested surface, so they are exact
        // there even when the other curve is a gap away.
        const VekSurParam places[2] = {GetPlace(points[0], edge.curves[side]), GetPlace(points[1], edge.curves[side])};
        // The second point is given first with the curve on the tested surface and then with the
        // opposite one, while its place stays the same. In the second round the place and the
        // curve may differ by the gap, and the operator must still join them.
        for (const int other : {side, 1 - side}) {
          const auto op = Couple(m, edge, surface);
          op->SetInputData(points[0], edge.curves[side], places[0], points[1], edge.curves[other], places[1]);
          op->Run();
          ASSERT_TRUE(op->GetCoupling());
          VekPCurve* onSurface = nullptr;
          VekEdgeCurve* const merged = op->GetMergedCurve(onSurface);
          ASSERT_NE(merged, nullptr);
          // The curve handed back through the argument must lie on the tested surface itself, not
          // on the other surface of the edge.
          EXPECT_EQ(onSurface->GetSurface(), surface);
          EXPECT_LE(merged->ComputeMaxGap(), gap + kResolution);
          for (const VekPointOnEdgeCurve* const point : points) {
            // Translates an input point into its counterpart on the merged curve. The counterpart
            // may lie on the other side of the gap, hence the same allowance as above.
            const VekPointOnEdgeCurve* const same = op->GetCorrespondingPOEC(point);
            ASSERT_NE(same, nullptr);
            EXPECT_LE(same->GetMathPoint().DistanceTo(point->GetMathPoint()), gap + kResolution);
          }
        }
        // The distance grows with the gap so that the other curve can't come into reach: with a
        // gap of 0.1 the offset is 0.6, which leaves about 0.5 even if that curve lies on the side
        // of the offset. The places of the base surface are used again for the offset one.
        VekSurface* const away = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(
            gap + 0.5, surface, surface->GetLimits());
        const auto op = Couple(m, edge, away);
        op->SetInputData(points[0], edge.curves[side], places[0], points[1], edge.curves[side], places[1]);
        op->Run();
        EXPECT_FALSE(op->GetCoupling());
      }
}

// A sheet that runs along the straight edge of a floor and a wall, but for a notch in a short patch.
TEST(EdgeCurveCoupling, ASheetThatLeavesTheEdgeInAShortPatchDoesNotFollowIt) {
  const TestModel m;
  VekSurface* const supports[2] = {
      m.factory->CreatePlane(VekMathPlane()),
      m.factory->CreatePlane(VekMathPoint(), VekMathPoint(1, 0, 0), VekMathPoint(0, 0, 1))};
  VekPCurve* curves[2];
  // Both lines run along the x axis from 0 to 100, so this edge has no gap and a refusal can only
  // come from the sheet.
  for (int i = 0; i < 2; ++i)
    curves[i] = m.factory->CreatePLine(supports[i]->CreateParam(0, 0), supports[i]->CreateParam(100, 0), supports[i]);
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateMergedCurve(curves[0], curves[1]);
  const VekPointOnEdgeCurve* const points[2] = {MakePoint(edge, 0), MakePoint(edge, 1)};
  // Depth 0 is the control case, in which the same sheet must follow the edge. A depth of 0.3 is
  // 300 resolutions, far too much to pass as following it.
  for (const double depth : {0., 0.3}) {
    VekSurface* const sheet = Notched{.depth = depth}.MakeSheet(m.factory);
    // The places are the same for both depths, at the two ends of the edge. Looking at the ends
    // alone thus can't tell the cases apart: the operator has to notice what happens between them.
    const VekSurParam places[2] = {sheet->CreateParam(0, 0), sheet->CreateParam(100, 0)};
    EXPECT_EQ(Couple(m, edge, curves, sheet, points, places)->GetCoupling() != 0, depth == 0);
  }
}

// A long edge with parameters from 0 to 1: a stretch that begins or ends near a knot is followed as closely as others.
TEST(EdgeCurveCoupling, BesideKnots) {
  const TestModel m;
  const double gap = 0.1;
  VekMathSetOfPointsND track(2), pairs(2);
  for (int i = 0; i <= 8; ++i) {
    const double uv[2] = {0.1 + 0.1 * i, 0.5 + 0.1 * std::sin(0.7 * i)};
    track.AddPoint(uv);
  }
  // Both curves get the same track and the parameters 0 to 1, so equal parameters belong together
  // and the two end pairs (0, 0) and (1, 1) are enough.
  for (const double t : {0., 1.}) {
    const double row[2] = {t, t};
    pairs.AddPoint(row);
  }
  VekSurface* surfaces[2];
  VekPCurve* curves[2];
  for (int k = 0; k < 2; ++k) {
    const auto hills = [&](double u, double v) {
      // The second surface is the first one lifted by the gap, so equal surface parameters give
      // points exactly 0.1 apart in height.
      return VekMathPoint(100 * u, 100 * v, 5 * std::sin(6 * u) * std::cos(5 * v) + k * gap);
    };
    surfaces[k] = MakeSplineSurface(m.factory, hills, 1, 1);
    curves[k] = m.factory->CreatePSpline(track, 0, 1, surfaces[k]);
  }
  VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateMergedCurve(
      curves[0], curves[0]->GetLimits(), curves[1], curves[1]->GetLimits(), pairs, gap);
  // The track runs from x = 10 to x = 90 while its parameter goes from 0 to 1, so the step from
  // 0.25 to 0.25001 is only about 80 * 0.00001 = 0.0008 in x, less than the resolution. Tolerances
  // in parameters and in lengths differ widely here.
  for (const double start : {0.242, 0.2466, 0.25, 0.25001, 0.26}) {
    SCOPED_TRACE(start);
    const VekPointOnEdgeCurve* const points[2] = {MakePoint(edge, start), MakePoint(edge, 0.81)};
    VekCouplingEdgeCrvSur op(m.factory, m.newest, edge, MakePoint(edge, 0), MakePoint(edge, 1), curves[0], curves[1],
                             surfaces[1]);
    // The tested surface carries the second curve, so points and places are given on curves[1].
    // The second overload of Couple would pass curves[0] instead.
    op.SetInputData(points[0], curves[1], GetPlace(points[0], curves[1]), points[1], curves[1],
                    GetPlace(points[1], curves[1]));
    op.Run();
    ASSERT_TRUE(op.GetCoupling());
    VekPCurve* onSurface = nullptr;
    VekEdgeCurve* const merged = op.GetMergedCurve(onSurface);
    ASSERT_NE(merged, nullptr);
    EXPECT_LE(merged->ComputeMaxGap(), gap + kResolution);
  }
}

// The edge between a round wall and its lid, and a tube on that wall whose seam lies between the points.
TEST(EdgeCurveCoupling, OverTheSeamOfATube) {
  const double radius = 10;
  for (const bool isFreeForm : {false, true})
    for (const double from : {-0.3, 0.4, -1.8, 1.9}) {  // the last two are more than half a turn apart
      SCOPED_TRACE(testing::Message() << isFreeForm << " from " << from);
      const TestModel m;
      const VekMathVector x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
      const auto at = [&](double angle) { return VekMathPoint(radius * std::cos(angle), radius * std::sin(angle), 5); };
      // One unit of u is a full turn and one unit of v is the height of 10, so the free form has
      // the shape of the cylinder and closes at angle 0 as well.
      const auto wrap = [&](double u, double v) {
        const VekMathPoint place = at(Vek2PI * u);
        return VekMathPoint(place[0], place[1], 10 * v);
      };
      // The wall spans the angles -3 to 3 and the edge only -2 to 2, so the edge stays clear of
      // the bounds of its own supports. Only the tube has its seam at angle 0, amid the edge.
      VekSurface* const supports[2] = {m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 5), x, y)),
                                       m.factory->CreateCylinder(VekMathAxis(), radius, 0, 10, -3, 3)};
      VekSurParam places[2][3];
      // The three places on each support are at the angles -2, 0 and 2. The circle needs all
      // three, while the line on the wall needs just the outer two, as constant height is straight
      // in the parameters of a cylinder.
      for (int k = 0; k < 2; ++k)
        for (int i = 0; i < 3; ++i) ASSERT_TRUE(supports[k]->InvertPoint(at(2 * i - 2), places[k][i]));
      VekPCurve* const curves[2] = {m.factory->CreatePCircle(places[0][0], places[0][1], places[0][2], supports[0]),
                                    m.factory->CreatePLine(places[1][0], places[1][2], supports[1])};
      // The two curves may have different parameter ranges, so their low ends are paired with each
      // other and likewise their high ends.
      VekMathSetOfPointsND pairs(2);
      for (const double ratio : {0., 1.}) {
        double row[2];
        for (int k = 0; k < 2; ++k)
          row[k] = std::lerp(curves[k]->GetLimits().GetLowParam(), curves[k]->GetLimits().GetHighParam(), ratio);
        pairs.AddPoint(row);
      }
      VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateMergedCurve(
          curves[0], curves[0]->GetLimits(), curves[1], curves[1]->GetLimits(), pairs, kResolution);
      VekSurface* const tube = isFreeForm ? static_cast<VekSurface*>(MakeSplineSurface(m.factory, wrap, 60, 10, 60, 8))
                                          : m.factory->CreateCylinder(VekMathAxis(), radius, 0, 10, 0, Vek2PI);
      const VekPointOnEdgeCurve* points[2];
      VekSurParam onTube[2];
      for (int i = 0; i < 2; ++i) {
        // The second angle mirrors the first about 0.05: -0.3 goes with 0.4, and -1.8 with 1.9,
        // which are 3.7 apart. The other two values swap these pairs, so the seam is crossed in
        // both directions.
        const VekMathPoint place = at(i == 0 ? from : 0.1 - from);
        VekCrvParam on;
        ASSERT_TRUE(curves[0]->InvertPoint(place, on));
        // On the tube an angle of -0.3 is found near 2 pi - 0.3, about 5.98, but 0.4 stays 0.4.
        // The two places are thus near opposite ends of the range although the points are close
        // along the edge.
        ASSERT_TRUE(tube->InvertPoint(place, onTube[i]));
        points[i] = m.factory->CreatePointOnEdgeCurve(curves[0], on, edge);
      }
      const auto op = Couple(m, edge, curves, tube, points, onTube);
      EXPECT_TRUE(op->GetCoupling());
      VekPCurve* onSurface = nullptr;
      // A coupling without a merged curve is a valid outcome, so callers have to test the returned
      // pointer even after GetCoupling said yes.
      EXPECT_EQ(op->GetMergedCurve(onSurface) != nullptr, !isFreeForm);  // curves on free forms end at the seam
    }
}

// An edge that runs slantwise over one seam of a torus, or over both.
TEST(EdgeCurveCoupling, OverTheSeamsOfATorus) {
  // The angles a go round the axis and b round the tube of the torus, and a seam is crossed where
  // the range contains 0. Way 0 crosses in b only, way 1 in a only, and way 2 in both.
  const double a[3][2] = {{0.5, 1.7}, {-0.4, 0.7}, {-0.4, 0.7}}, b[3][2] = {{-0.6, 0.9}, {0.4, 1.5}, {-0.6, 0.9}};
  for (int way = 0; way < 3; ++way) {
    SCOPED_TRACE(way);
    const TestModel m;
    const auto makeTorus = [&](double start) {
      return m.factory->CreateTorus(VekMathAxis(), 30, start, start + Vek2PI, 8, start, start + Vek2PI);
    };
    VekPCurve* curves[2];
    VekMathSetOfPointsND pairs(2);
    for (VekPCurve*& curve : curves) {
      VekSurface* const support = makeTorus(-VekPI);  // whose seams are elsewhere
      VekSurParam ends[2];
      for (int i = 0; i < 2; ++i) {
        // The distance from the axis at angle b: 30 for the centre circle plus the part of the
        // tube radius 8 that points outwards.
        const double across = 30 + 8 * std::cos(b[way][i]);
        const VekMathPoint place(across * std::cos(a[way][i]), across * std::sin(a[way][i]), 8 * std::sin(b[way][i]));
        ASSERT_TRUE(support->InvertPoint(place, ends[i]));
      }
      curve = m.factory->CreatePLine(ends[0], ends[1], support);
    }
    // Both curves are built from the same ends on supports of the same shape, so the limits of the
    // first one serve for both columns.
    for (const VekCrvParam& end : {curves[0]->GetLimits().GetLow(), curves[0]->GetLimits().GetHigh()}) {
      const double row[2] = {end.GetParam(), end.GetParam()};
      pairs.AddPoint(row);
    }
    VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateMergedCurve(
        curves[0], curves[0]->GetLimits(), curves[1], curves[1]->GetLimits(), pairs, kResolution);
    VekSurface* const torus = makeTorus(0);
    // These points still leave the seams between them: in way 0, b runs from about -0.45 to 0.75,
    // and in way 2, a runs from about -0.29 to 0.59.
    const VekPointOnEdgeCurve* const points[2] = {MakePoint(edge, 0.1), MakePoint(edge, 0.9)};
    VekSurParam places[2];
    for (int i = 0; i < 2; ++i) ASSERT_TRUE(torus->InvertPoint(points[i]->GetMathPoint(), places[i]));
    const auto op = Couple(m, edge, curves, torus, points, places);
    EXPECT_TRUE(op->GetCoupling());
    VekPCurve* onSurface = nullptr;
    EXPECT_NE(op->GetMergedCurve(onSurface), nullptr);
  }
}

// A tube that was cut off slantwise: the edge is no straight line in its parameters, and runs over its seam.
TEST(EdgeCurveCoupling, SlantedCutsRunOverSeams) {
  constexpr double kRadius = 20, kSlope = 0.5;
  const TestModel m;
  const VekMathVector x{1, 0, 0}, y{0, 1, 0};
  const double stretch = std::hypot(1, kSlope);
  VekSurface* const supports[2] = {
      m.factory->CreateCylinder(VekMathAxis(), kRadius, -50, 50, 0, Vek2PI),
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, kSlope) / stretch, y))};
  // Each row of the four columns holds one point of the cut twice, first in the parameters of the
  // cylinder and then in those of the plane. The derivatives are with respect to t and must be
  // changed together with the places.
  VekMathSetOfPointsND params(1), places(4), first(4), second(4);
  for (double t = 5; t <= 60; t += 0.5) {
    // The first parameter of the cylinder is a length along its girth, so t / kRadius is the
    // angle. The cut goes from 5 / 20 = 0.25 to 60 / 20 = 3 radians and stays off the seam of its
    // own support at 0.
    const double a = t / kRadius, c = std::cos(a), s = std::sin(a), r = kRadius;
    const double row[] = {t, kSlope * r * c, stretch * r * c, r * s}, d1[] = {1, -kSlope * s, -stretch * s, c},
                 d2[] = {0, -kSlope * c / r, -stretch * c / r, -s / r};
    params.AddPoint(&t), places.AddPoint(row), first.AddPoint(d1), second.AddPoint(d2);
  }
  VekPCurve* curves[2];
  // Curve k reads columns 2k and 2k + 1. Both share the parameters t, so equal parameters give the
  // same point in space, up to the interpolation.
  for (int k = 0; k < 2; ++k)
    curves[k] = m.factory->CreatePSpline(params, places, first, second, 2 * k, 2 * k + 1, supports[k]);
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateIntCurve(curves[0], curves[1]);
  // The first direction of this axis is y, which puts the seam a quarter turn further on, at t =
  // 20 * pi / 2, about 31.4. That lies between the two points, near t = 7.75 and t = 57.25.
  VekSurface* const tube = m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), y, -1 * x, VekMathVector(0, 0, 1)),
                                                     kRadius, -50, 50, 0, Vek2PI);
  const VekPointOnEdgeCurve* const points[2] = {MakePoint(edge, 0.05), MakePoint(edge, 0.95)};
  VekSurParam onTube[2];
  for (int i = 0; i < 2; ++i) ASSERT_TRUE(tube->InvertPoint(points[i]->GetMathPoint(), onTube[i]));
  const auto op = Couple(m, edge, curves, tube, points, onTube);
  ASSERT_TRUE(op->GetCoupling());
  VekPCurve* onSurface = nullptr;
  VekEdgeCurve* const merged = op->GetMergedCurve(onSurface);
  ASSERT_NE(merged, nullptr);
  EXPECT_LE(merged->ComputeMaxGap(), 2 * kResolution);
  for (const VekPointOnEdgeCurve* const point : points) {
    const VekPointOnEdgeCurve* const same = op->GetCorrespondingPOEC(point);
    VekCrvParam there;
    // Here the counterpart is looked up on the curve on the tube, to make sure that its parameter
    // there is right on whichever side of the seam the point lies.
    ASSERT_TRUE(same->GetParam(onSurface, there));
    EXPECT_LE(onSurface->EvalPoint(there).DistanceTo(point->GetMathPoint()), kResolution);
  }
}

// The waves of an edge that runs round a large tube, over the seam of a copy of it.
TEST(EdgeCurveCoupling, ManyWavesRunOverASeam) {
  constexpr double kRadius = 1000, kWave = 67.5;
  const TestModel m;
  // Turning the axis moves only the seam and the origin of the girth parameter, while the tube
  // itself keeps its shape and position.
  const auto makeTube = [&](double turn) {
    const VekMathVector x(std::cos(turn), std::sin(turn), 0), z(0, 0, 1);
    return m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), x, z ^ x, z), kRadius, -50, 50, 0, Vek2PI);
  };
  VekMathSetOfPointsND params(1), places(4), first(4), second(4);
  // With 24 steps to a wave, the range of 2700 holds 2700 / 67.5 = 40 waves of height 2.
  for (double t = 300; t <= 3000; t += kWave / 24) {
    const double w = Vek2PI / kWave, c = std::cos(w * t), s = std::sin(w * t);
    // The second support is turned back by one radian, which is kRadius in length. Adding kRadius
    // to t makes up for it, so both columns describe the same points.
    const double row[] = {t, 2 * s, t + kRadius, 2 * s}, d1[] = {1, 2 * w * c, 1, 2 * w * c},
                 d2[] = {0, -2 * w * w * s, 0, -2 * w * w * s};
    params.AddPoint(&t), places.AddPoint(row), first.AddPoint(d1), second.AddPoint(d2);
  }
  VekPCurve* curves[2];
  for (int k = 0; k < 2; ++k)
    curves[k] = m.factory->CreatePSpline(params, places, first, second, 2 * k, 2 * k + 1, makeTube(-k));
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateIntCurve(curves[0], curves[1]);
  // The seam of this copy is at 1.5 * 1000 = 1500 along the girth, between the points near 435 and
  // 2865. The supports have theirs outside the edge.
  VekSurface* const tube = makeTube(1.5);
  const VekPointOnEdgeCurve* const points[2] = {MakePoint(edge, 0.05), MakePoint(edge, 0.95)};
  VekSurParam onTube[2];
  for (int i = 0; i < 2; ++i) ASSERT_TRUE(tube->InvertPoint(points[i]->GetMathPoint(), onTube[i]));
  const auto op = Couple(m, edge, curves, tube, points, onTube);
  ASSERT_TRUE(op->GetCoupling());
  VekPCurve* onSurface = nullptr;
  VekEdgeCurve* const merged = op->GetMergedCurve(onSurface);
  ASSERT_NE(merged, nullptr);
  EXPECT_LE(merged->ComputeMaxGap(), 2 * kResolution);
}

// A surface that crosses the edge meets both curves: these two places belong together, others do not.
TEST(EdgeCurveCoupling, ThroughTheGap) {
  for (unsigned seed = 0; seed < 30; ++seed)
    for (const double gap : kGaps) {
      SCOPED_TRACE(testing::Message() << seed << " gap " << gap);
      const TestModel m;
      GapEdge edge(m.factory, seed, gap);
      VekCrvParam at;
      at.SetParam(0.5, edge.edge->GetLimits());
      VekMathVector normal = edge.edge->EvalFirstDeriv(at);
      normal.Normalize();
      // The unit tangent at the middle of the edge serves as the normal, so the surface cuts
      // through the edge instead of running along it.
      VekSurface* const surface = edge.MakeSurface(edge.edge->EvalPoint(at), normal);
      const std::unique_ptr<VekCrossingInterEdgeCrvSur> crossing(
          VekCreateCrossingInterEdgeCrvSur(m.factory, m.newest, edge.edge, MakePoint(edge.edge, 0),
                                           MakePoint(edge.edge, 1), surface, surface->GetLimits()));
      crossing->Run();
      // The results of the crossing can be read only once NextPoint has moved to the first one.
      ASSERT_TRUE(crossing->NextPoint());
      VekSurParam places[2];
      for (int k = 0; k < 2; ++k) crossing->GetSurParam(edge.curves[k], places[k], nullptr);
      const VekPointOnEdgeCurve* const point = crossing->GetPointOnEdgeCurve();
      const auto op = Couple(m, edge, surface);
      // The same point goes in twice, with the place where the surface meets one curve and then
      // the other. With a gap these places differ, yet they are one crossing.
      op->SetInputData(point, edge.curves[0], places[0], point, edge.curves[1], places[1]);
      op->Run();
      EXPECT_TRUE(op->GetCoupling());

      const auto apart = Couple(m, edge, surface);
      // The point at 0.8 is given the place of the crossing in the middle of the edge. Equal
      // places must not be enough to couple two points that are apart on the edge.
      apart->SetInputData(point, edge.curves[0], places[0], MakePoint(edge.edge, 0.8), edge.curves[0], places[0]);
      apart->Run();
      EXPECT_FALSE(apart->GetCoupling());

      const auto alone = Couple(m, edge, surface);
      // A single point is a valid input: it counts as coupled and is handed back unchanged.
      alone->SetInputData(point, edge.curves[0], places[0], nullptr, nullptr, places[0]);
      alone->Run();
      EXPECT_TRUE(alone->GetCoupling());
      EXPECT_EQ(alone->GetOutputPOEC(), point);
    }
}

// A plane crosses one curve of the edge and only touches the other one, which bends away within the resolution of it.
TEST(EdgeCurveCoupling, ThroughTheGapToAContact) {
  for (const double height : {0., 5e-4}) {
    SCOPED_TRACE(height);
    const TestModel m;
    const auto plane = [&](const VekMathPoint& origin, const VekMathVector& u, const VekMathVector& v) {
      return m.factory->CreatePlane(VekMathPlane(origin, u, v));
    };
    VekPlane* const ground = plane(VekMathPoint(), {1, 0, 0}, {0, 1, 0});
    VekPlane* const walls[2] = {plane(VekMathPoint(), {1, 0, 0}, {0, 0, 1}),
                                plane(VekMathPoint(0, 0.05, 0), {1, 0, 0}, {0, 0, 1})};
    const auto at = [&](int k, double x, double z) {
      VekSurParam place;
      walls[k]->InvertPoint(VekMathPoint(x, k * 0.05, z), place);
      return place;
    };
    // The arc rises by 0.045 over 3 units, about 0.005 * x * x. From height 0 it stays within the
    // resolution up to about x = 0.45, and at x = 1 it is already 0.005 above the ground.
    const double rise = 0.045;
    VekPCurve* const curves[2] = {
        m.factory->CreatePCircle(at(0, -3, height + rise), at(0, 0, height), at(0, 3, height + rise), walls[0]),
        m.factory->CreatePLine(at(1, -3, -0.08), at(1, 3, 0.04), walls[1])};
    VekMathSetOfPointsND pairs(2);
    for (const double ratio : {0., 1.}) {
      double row[2];
      for (int k = 0; k < 2; ++k)
        row[k] = std::lerp(curves[k]->GetLimits().GetLowParam(), curves[k]->GetLimits().GetHighParam(), ratio);
      pairs.AddPoint(row);
    }
    // The tolerance has to cover the widest spot of the pairing: at x = -3 the curves are 0.125
    // apart in height and 0.05 sideways, about 0.135 in all, which is below 0.15.
    VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateMergedCurve(
        curves[0], curves[0]->GetLimits(), curves[1], curves[1]->GetLimits(), pairs, 0.15);
    const VekPointOnEdgeCurve* points[2];
    VekSurParam places[2];
    for (int k = 0; k < 2; ++k) {  // at x = 0 and x = 1
      VekCrvParam on;
      ASSERT_TRUE(curves[k]->InvertPoint(VekMathPoint(k, k * 0.05, k == 0 ? height : 0), on));
      points[k] = m.factory->CreatePointOnEdgeCurve(curves[k], on, edge);
      // The places lie on the ground itself, so with a height of 0.0005 the first one is half a
      // resolution below its point.
      ground->InvertPoint(VekMathPoint(k, k * 0.05, 0), places[k]);
    }
    VekCouplingEdgeCrvSur op(m.factory, m.newest, edge, MakePoint(edge, 0), MakePoint(edge, 1), curves[0], curves[1],
                             ground);
    op.SetInputData(points[0], curves[0], places[0], points[1], curves[1], places[1]);
    op.Run();
    EXPECT_TRUE(op.GetCoupling());
  }
}

TEST(EdgeCurveCoupling, ForgetsItsPointsWhenTheirCurveIsAnother) {
  const TestModel m;
  const GapEdge edge(m.factory, 4, 0), other(m.factory, 5, 0);
  const VekPointOnEdgeCurve* const point = MakePoint(edge.edge, 0.3);
  const VekSurParam place = GetPlace(point, edge.curves[0]);
  const auto op = Couple(m, edge, edge.surfaces[0]);
  // One operator runs twice, and the order matters: after the good run it holds a point, which the
  // run with a curve of another edge must clear instead of returning it again.
  for (const VekCurve* const carrier : {edge.curves[0], other.curves[0]}) {
    op->SetInputData(point, carrier, place, nullptr, carrier, place);
    op->Run();
    EXPECT_EQ(op->GetOutputPOEC(), carrier == edge.curves[0] ? point : nullptr);
  }
}

TEST(EdgeCurveCoupling, Replay) {
  // The callback builds its own model and operator, so its runs share no state. The flag moves the
  // first point from 0.3 to 0.1, which gives a second, different input for the same operator.
  CheckReplay("VekCouplingEdgeCrvSur", [](bool other) {
    const TestModel m;
    const GapEdge edge(m.factory, 4, 0.01);
    const VekPointOnEdgeCurve* const points[2] = {MakePoint(edge.edge, other ? 0.1 : 0.3), MakePoint(edge.edge, 0.7)};
    const auto op = Couple(m, edge, edge.surfaces[0]);
    op->SetInputData(points[0], edge.curves[0], GetPlace(points[0], edge.curves[0]), points[1], edge.curves[0],
                     GetPlace(points[1], edge.curves[0]));
    op->Run();
  });
}
