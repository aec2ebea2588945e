// Small questions about curves and surfaces that meet.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "TestModel.h"
#include "VekCircle.h"
#include "VekCrvLimits.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekGenericFillet.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekLine.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathIntervalND.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/FastIntersectionCrvCrv.h"
#include "pelmora/intersection/GetCrossingAndSignature.h"
#include "pelmora/intersection/IsSurfaceIntersecting.h"
#include "pelmora/intersection/VekHaveSameNormalCurvature.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekPipeData.h"

namespace {

const VekMathPoint kOrigin;
const VekMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

struct Model : TestModel {
  // The normal is u ^ v, so swapping or negating a vector turns the plane over. The limits reach
  // 30 both ways from the origin, which is more than the cylinder below needs.
  VekSurface* Plane(const VekMathPoint& origin, const VekMathVector& u, const VekMathVector& v) {
    VekPlane* const plane = factory->CreatePlane(VekMathPlane(origin, u, v));
    plane->SetLimits(VekSurLimits(-30, -30, 30, 30, plane->GetParamReference()));
    return plane;
  }
  // Radius 10 about the z axis, from -20 to 20. Expected values in several tests are worked out
  // from these numbers.
  VekSurface* Cylinder() { return factory->CreateCylinder(VekMathAxis(kOrigin, kX, kY, kZ), 10, -20, 20, 0, Vek2PI); }
};

}  // namespace

TEST(QuickAnswers, SurfacesThatAreSurelyApart) {
  Model m;
  VekSurface* const cylinder = m.Cylinder();
  // Its length is 1.414, so 7.2 times it lies 10.18 from the axis, just outside the radius of 10,
  // and 7 times it lies 9.90 away, just inside.
  const VekMathVector slanted(1, 1, 0);
  const struct {
    const char* name;
    VekSurface* other;
    // A default box sets no bounds. The box of the third case reaches 5 from the origin: the plane
    // passes through it, but the wall of the cylinder, 10 from the axis, does not.
    VekMathBox box;
    // Surfaces count, not solids: a cylinder of radius 9 inside one of radius 10 does not meet it.
    int isIntersecting;
  } cases[] = {
      {"beside a slanted plane", m.Plane(kOrigin + slanted * 7.2, VekMathVector(1, -1, 0), kZ), {}, 0},
      {"cut by it", m.Plane(kOrigin + slanted * 7, VekMathVector(1, -1, 0), kZ), {}, 1},
      {"cut outside the box", m.Plane(kOrigin, kX, kZ), VekMathBox(VekMathPoint(-5, -5, -5), VekMathPoint(5, 5, 5)), 0},
      {"inside another one", m.factory->CreateCylinder(VekMathAxis(kOrigin, kX, kY, kZ), 9, -20, 20, 0, Vek2PI), {}, 0},
  };
  const VekSurLimits limits = cylinder->GetLimits();
  for (const auto& c : cases) {
    const VekSurLimits onOther = c.other->GetLimits();
    EXPECT_EQ(IsSurfaceIntersecting(m.newest, cylinder, &limits, c.other, &onOther, c.box, 1e-3), c.isIntersecting)
        << c.name;
  }
  // The boxes share no height: one ends at 0 and the other begins at 1.
  const VekMathBox low(VekMathPoint(-10, -10, -20), VekMathPoint(10, 10, 0)),
      high(VekMathPoint(-10, -10, 1), {9, 9, 9});
  // This index has to stay on the plane that cuts the cylinder. The two meet in upright lines
  // through (6, 8) and (8, 6), which pass through both boxes.
  const VekSurLimits onOther = cases[1].other->GetLimits();
  const auto meetIn = [&](const VekMathBox& first, const VekMathBox& second) {
    return IsCanonicalIntersecting(m.newest, cylinder, &limits, first, cases[1].other, &onOther, second, {}, 1e-3);
  };
  EXPECT_EQ(meetIn(low, {}), 1);
  // Each box holds a piece of these lines, but no place lies in both, so the answer turns to 0.
  EXPECT_EQ(meetIn(low, high), 0);
}

TEST(QuickAnswers, SidesAlongAnEdge) {
  Model m;
  VekSurface* const cylinder = m.Cylinder();
  const struct {
    const char* name;
    VekSurface* plane;
    // 1 where the edge runs inside the surfaces, and 0 for the last plane, which cuts the cylinder
    // exactly along its upper border at 20.
    int isInterior;
    VekIntersectionCrossing crossing;
  } cases[] = {
      {"crossing", m.Plane(VekMathPoint(0, 3, 0), kX, kZ), 1, VekIntersectionCrossingTrue},
      {"touching, normal outwards", m.Plane(VekMathPoint(0, 10, 0), -kX, kZ), 1, VekIntersectionCrossingFalsePositive},
      {"touching, normal inwards", m.Plane(VekMathPoint(0, 10, 0), kX, kZ), 1, VekIntersectionCrossingFalsePositive},
      {"around the border", m.Plane(VekMathPoint(0, 0, 20), kX, kY), 0, VekIntersectionCrossingUnknown},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, cylinder, c.plane, VekSkillRunNow));
    // The operator stands before its first curve until NextCurve is called. The cutting plane
    // gives two curves, of which the first is examined.
    ASSERT_TRUE(op->NextCurve());
    VekEdgeCurve* const edge = op->GetEdgeCurve();
    // Index 0 belongs to the cylinder and 1 to the plane, in the p-curves, limits and surfaces
    // alike. GetCrossingAndSignature pairs them by index.
    VekPCurve* const pCurves[2] = {op->GetPCurve(0), op->GetPCurve(1)};
    const VekCrvLimits onCurves[2] = {pCurves[0]->GetLimits(), pCurves[1]->GetLimits()};
    VekSurface* const surfaces[2] = {cylinder, c.plane};
    const VekSurLimits limits[2] = {cylinder->GetLimits(), c.plane->GetLimits()};
    VekIntersectionSign signs[2];
    VekIntersectionCrossing crossings[2];
    // Neither 0 nor 1, so an answer that is never written shows up as a failure.
    int isInterior = -1;
    GetCrossingAndSignature(m.newest, edge, pCurves, onCurves, surfaces, limits, signs, crossings, &isInterior);
    EXPECT_EQ(isInterior, c.isInterior);
    EXPECT_EQ(crossings[0], c.crossing);
    // Along the border no sign is expected, so there is nothing to compare with the operator's.
    if (c.crossing == VekIntersectionCrossingUnknown) {
      EXPECT_EQ(signs[0], VekIntersectionSignUnknown);
      continue;
    }
    EXPECT_EQ(signs[0], op->GetSignatureOn(cylinder));
    EXPECT_EQ(signs[1], op->GetSignatureOn(c.plane));
    // Where the surfaces touch, their normals are parallel and their cross product vanishes, so
    // the definition below gives no side.
    if (c.crossing != VekIntersectionCrossingTrue) continue;
    // By the definition, in the middle of the first p-curve.
    VekCrvParam at;
    at.SetParam(0.5, onCurves[0]);
    const VekMathPoint place = pCurves[0]->EvalPoint(at);
    VekSurParam on[2];
    VekMathVector normals[2];
    // The parameters are found again from the point in space, so both normals belong to the same
    // place.
    for (int i = 0; i < 2; ++i) surfaces[i]->InvertPoint(place, on[i]), surfaces[i]->EvalNormal(on[i], normals[i]);
    // Cross product of the normals, then the dot product with the tangent. At x = 9.54 on the
    // plane y = 3 the normals (0.954, 0.3, 0) and (0, -1, 0) give (0, 0, -0.954), so a curve that
    // runs upwards there is negative.
    const double side = (normals[0] ^ normals[1]) * pCurves[0]->EvalFirstDeriv(at);
    EXPECT_EQ(signs[0], side > 0 ? VekIntersectionSignPositive : VekIntersectionSignNegative);
    // Exchanging the normals reverses the cross product. The test also relies on the two
    // enumerators being opposite numbers.
    EXPECT_EQ(signs[1], -signs[0]);
  }
}

// A floor that goes on as a ramp or as a round, at a small angle.
TEST(QuickAnswers, FacesThatJoinSmoothlyTouch) {
  using Crossing = VekIntersectionCrossing;
  // The tilt is in radians. From 0.02 on the faces cross, at 0.005 their normals count as equal
  // but the crossing stays open, and at 0.0003 or less they touch. The last case repeats tilt 0
  // with a radius of 5000, where the round leaves the floor very slowly.
  const struct {
    double tilt;
    bool isRound;
    VekIntersectionSign sign;
    Crossing crossing;
    double radius = 10;
  } cases[] = {{0.3, false, VekIntersectionSignNegative, VekIntersectionCrossingTrue},
               {0.02, true, VekIntersectionSignNegative, VekIntersectionCrossingTrue},
               {0.005, false, VekIntersectionSignSameDirection, VekIntersectionCrossingUnknown},
               {0.005, true, VekIntersectionSignSameDirection, VekIntersectionCrossingUnknown},
               {0.0003, true, VekIntersectionSignSameDirection, VekIntersectionCrossingFalsePositive},
               {0, true, VekIntersectionSignSameDirection, VekIntersectionCrossingFalsePositive},
               {0, true, VekIntersectionSignSameDirection, VekIntersectionCrossingFalsePositive, 5000}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.tilt << (c.isRound ? ", round " : ", flat ") << c.radius);
    Model m;
    // For a tilt t these are (cos t, 0, sin t) and (-sin t, 0, cos t): the direction in which the
    // second face sets out, and its normal.
    const VekMathVector along = kX * std::cos(c.tilt) + kZ * std::sin(c.tilt), up = along ^ kY;
    VekPlane* const floor = m.factory->CreatePlane(VekMathPlane(kOrigin, kX, kY));
    // The floor ends at x = 0 and the ramp begins there, so they share just the edge from the
    // origin to y = 30.
    floor->SetLimits(VekSurLimits(-30, 0, 0, 30, floor->GetParamReference()));
    VekPlane* const ramp = m.factory->CreatePlane(VekMathPlane(kOrigin, along, kY));
    ramp->SetLimits(VekSurLimits(0, 0, 30, 30, ramp->GetParamReference()));
    // The axis lies one radius above the edge and the first direction is -up, so angle 0 falls on
    // the edge. The second direction, kY ^ up, equals along. This frame is left-handed on purpose:
    // its normal at the edge is along ^ kY, which is up, as on the ramp. With a right-handed one
    // the two faces would look in opposite directions.
    VekSurface* const round =
        m.factory->CreateCylinder(VekMathAxis(kOrigin + up * c.radius, -up, kY ^ up, kY), c.radius, 0, 30, 0, 1);
    VekSurface* const surfaces[2] = {floor, c.isRound ? round : ramp};
    const VekSurLimits limits[2] = {surfaces[0]->GetLimits(), surfaces[1]->GetLimits()};
    VekPCurve* pCurves[2];
    VekCrvLimits onCurves[2];
    for (int i = 0; i < 2; ++i) {
      VekSurParam ends[2];
      // Both p-curves run from the origin towards y = 30. The sign depends on that: the normals
      // (0, 0, 1) and (-sin t, 0, cos t) have the cross product (0, -sin t, 0), which against the
      // tangent (0, 1, 0) is negative.
      surfaces[i]->InvertPoint(kOrigin, ends[0]), surfaces[i]->InvertPoint(kOrigin + kY * 30, ends[1]);
      pCurves[i] = m.factory->CreatePLine(ends[0], ends[1], surfaces[i]), onCurves[i] = pCurves[i]->GetLimits();
    }
    VekEdgeCurve* const edge =
        VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateIntCurve(pCurves[0], pCurves[1]);
    VekIntersectionSign signs[2];
    Crossing crossings[2];
    // The last argument may be null if one does not ask whether the edge is interior.
    GetCrossingAndSignature(m.newest, edge, pCurves, onCurves, surfaces, limits, signs, crossings, nullptr);
    EXPECT_EQ(signs[0], c.sign);
    EXPECT_EQ(crossings[0], c.crossing);
  }
}

TEST(QuickAnswers, CurvatureAndBordersAtAPlace) {
  Model m;
  VekSurface* const cylinder = m.Cylinder();
  // Half a turn about x keeps the frame right-handed and the normals outwards, while the mirrored
  // one below is left-handed and has them inwards.
  VekSurface* const turned = m.factory->CreateCylinder(VekMathAxis(kOrigin, kX, -kY, -kZ), 10, -20, 20, 0, Vek2PI);
  VekSurface* const mirrored = m.factory->CreateCylinder(VekMathAxis(kOrigin, kX, -kY, kZ), 10, -20, 20, 0, Vek2PI);
  VekSurface* const plane = m.Plane(VekMathPoint(10, 0, 0), kY, kZ);
  // Parameters of the first surface, then of the second. The place is (10, 0, 0) on both, and the
  // two directions go along v and along u.
  const double here[4] = {0, 0, 0, 0}, alongAxis[4] = {0, 1, 0, 1}, around[4] = {1, 0, 1, 0};
  EXPECT_TRUE(VekHaveSameNormalCurvature(m.newest, cylinder, turned, here, alongAxis));
  EXPECT_TRUE(VekHaveSameNormalCurvature(m.newest, cylinder, mirrored, here, alongAxis)) << "whatever the normals";
  // What is compared is the curvature across the given direction. Along the axis that means round
  // the cylinder, 1/10 against 0 for the plane; with the direction round it, both surfaces are
  // straight across.
  EXPECT_FALSE(VekHaveSameNormalCurvature(m.newest, cylinder, plane, here, alongAxis));
  EXPECT_TRUE(VekHaveSameNormalCurvature(m.newest, cylinder, plane, here, around)) << "both are straight there";

  // Four dimensions: u and v of the cylinder, then u and v of the plane, in the same order as in
  // x.
  VekMathIntervalND domain(4);
  domain.SetInterval(0, VekMathInterval(0, Vek2PI * 10)), domain.SetInterval(1, VekMathInterval(-20, 20));
  domain.SetInterval(2, VekMathInterval(-30, 30)), domain.SetInterval(3, VekMathInterval(-30, 30));
  // The first value lies well inside, the second 0.0005 below the upper end, the third in the
  // middle and the last on the lower end. With a tolerance of 1e-3 that gives the sides 0, 1, 0
  // and -1.
  const double x[4] = {5, 19.9995, 0, -30};
  VekSurface* const surfaces[2] = {cylinder, plane};
  int sides[4];
  double distances[4];
  EXPECT_TRUE(
      VekIntersectionSurSurGen::IsPointOnBorder3D(m.newest, m.factory, surfaces, domain, x, sides, distances, 1e-3));
  EXPECT_EQ(std::vector<int>(sides, sides + 4), (std::vector<int>{0, 1, 0, -1}));
  EXPECT_NEAR(distances[1], 0.0005, 1e-9);
  // Distances are measured in space: u = 5 is an angle of 0.5, and the chord back to the seam is 2
  // * 10 * sin(0.25) = 4.95 rather than the arc of 5. It is negative towards the lower end and, as
  // above, positive towards the upper one.
  EXPECT_NEAR(distances[0], -20 * std::sin(0.25), 1e-9) << "straight across";
}

TEST(QuickAnswers, CurvesThatCross) {
  Model m;
  VekCircle* const circle = m.factory->CreateCircle(10, VekMathPlane(kOrigin, kX, kY), 0, Vek2PI);
  const auto line = [&](double y, double z) {
    return m.factory->CreateLine(VekMathPoint(-20, y, z), VekMathPoint(20, y, z));
  };
  const struct {
    const char* name;
    VekCurve *a, *b;
    // The line at y = 6 meets the circle at x = -8 and 8. A line that touches gives one pair, but
    // two circles that touch give none.
    int count;
  } cases[] = {
      {"through the middle", line(6, 0), circle, 2},
      {"the circle first", circle, line(6, 0), 2},
      {"touching", line(10, 0), circle, 1},
      {"above", line(6, 0.1), circle, 0},
      {"circles that touch", circle, m.factory->CreateCircle(5, VekMathPlane(VekMathPoint(5, 0, 0), kX, kY), 0, Vek2PI),
       0},
  };
  const VekTolerance& tolerance = m.factory->GetToleranceObject();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekMathSetOfPointsND pairs(2);
    FastIntersectionCrvCrvTol(m.newest, c.a, c.a->GetLimits(), c.b, c.b->GetLimits(), 1e-3, tolerance, pairs);
    EXPECT_EQ(pairs.GetNumberOfPoints(), c.count);
    // A right count is not enough: the two parameters of a pair must also lead to the same place.
    for (int i = 0; i < pairs.GetNumberOfPoints(); ++i)
      EXPECT_LT(c.a->EvalPoint(c.a->CreateParam(pairs[i][0])).DistanceTo(c.b->EvalPoint(c.b->CreateParam(pairs[i][1]))),
                1e-3);
    // The same by the coordinates alone, where touching counts for no curves.
    const VekMathFunctionX* xyz[2][3];
    c.a->GetEquation(xyz[0][0], xyz[0][1], xyz[0][2]), c.b->GetEquation(xyz[1][0], xyz[1][1], xyz[1][2]);
    const VekCrvLimits limits[2] = {c.a->GetLimits(), c.b->GetLimits()};
    const double ranges[2][2] = {{limits[0].GetLowParam(), limits[0].GetHighParam()},
                                 {limits[1].GetLowParam(), limits[1].GetHighParam()}};
    // The set still holds the pairs of the first call. The count below is right only if this call
    // replaces them.
    FastIntersectionCrvCrv(m.newest, xyz[0], xyz[1], ranges[0], ranges[1], 8, 8, 1e-3, tolerance, pairs, 0);
    EXPECT_EQ(pairs.GetNumberOfPoints(), c.count == 2 ? 2 : 0);
  }
}

TEST(QuickAnswers, Pipes) {
  Model m;
  const VekTolerance& tolerance = m.factory->GetToleranceObject();
  // A pipe is described by its flag, its radius and the points of its spine, here the two ends of
  // a straight one.
  const auto makePipe = [](double radius, const VekMathPoint& from, const VekMathPoint& to) {
    auto pipe = std::make_unique<VekPipeData>();
    pipe->IsPipe = 1, pipe->Radius = radius;
    for (const VekMathPoint& p : {from, to}) {
      const double row[3] = {p[0], p[1], p[2]};
      pipe->GetSpinePoints()->AddPoint(row);
    }
    return pipe;
  };
  const auto wide = makePipe(10, kOrigin, VekMathPoint(100, 0, 0));
  const struct {
    const char* name;
    double radius;
    VekMathPoint from, to;
    // A pipe is a hollow wall. The thin one beside it is 12 away, more than 10 + 1; the one inside
    // reaches at most 5 + 1 from the axis; the one along the wall spans 8.5 to 10.5 and so takes
    // in 10.
    int isIntersecting;
  } cases[] = {
      {"beside", 1, {0, 12, 0}, {100, 12, 0}, 0},
      {"through the wall", 1, {50, 0, -20}, {50, 0, 20}, 1},
      {"inside", 1, {10, 5, 0}, {90, -5, 0}, 0},
      {"along the wall", 1, {10, 9.5, 0}, {90, 9.5, 0}, 1},
      {"crossing far above", 1, {50, -50, 12}, {50, 50, 12}, 0},
  };
  for (const auto& c : cases) {
    const auto other = makePipe(c.radius, c.from, c.to);
    EXPECT_EQ(IsPipePipeIntersecting(m.newest, *wide, *other, 1e-3, tolerance), c.isIntersecting) << c.name;
    // The answer must not depend on the order of the pipes.
    EXPECT_EQ(IsPipePipeIntersecting(m.newest, *other, *wide, 1e-3, tolerance), c.isIntersecting) << c.name;
    const VekCurve* const line = m.factory->CreateLine(c.from, c.to);
    // A bare line has no thickness: at 9.5 it stays in the hollow, though the thin pipe round it
    // hits the wall. Only the line straight through the wall is left.
    EXPECT_EQ(IsPipeCurveIntersecting(m.newest, *wide, line, line->GetLimits(), 1e-3, tolerance),
              c.isIntersecting && c.radius == 1 && c.from[1] != 9.5)
        << c.name;
  }
  // A cube about (50, y, 0) with edges of twice the half. With y = 0 and half 5 its corners are
  // 7.07 from the axis, still in the hollow; with y = 10 and half 1 it spans 9 to 11.
  const auto box = [](double y, double half) {
    return VekMathBox(VekMathPoint(50 - half, y - half, -half), VekMathPoint(50 + half, y + half, half));
  };
  EXPECT_EQ(IsPipeBoxIntersecting(m.newest, *wide, box(0, 5), 1e-3, tolerance), 0) << "in the hollow";
  EXPECT_EQ(IsPipeBoxIntersecting(m.newest, *wide, box(10, 1), 1e-3, tolerance), 1) << "in the wall";
  EXPECT_EQ(IsPipeBoxIntersecting(m.newest, *wide, box(20, 5), 1e-3, tolerance), 0) << "outside";

  VekSurface* const cut = m.Plane(VekMathPoint(50, 0, 0), kY, kZ);
  // The pipe is given by its data alone, so it has no surface here; the plane is second in each
  // array.
  const VekSurface* const basics[2] = {nullptr, cut};
  const auto meetsPlane = [&](double half) {
    const VekSurLimits limits[2] = {cut->GetLimits(), VekSurLimits(-half, -half, half, half, cut->GetParamReference())};
    const VekMathBox none[2];
    VekPipeData pipes[2];
    // The points are copied into the local pipe, so the wide one stays as it is for further calls.
    pipes[0].IsPipe = 1, pipes[0].Radius = 10, *pipes[0].GetSpinePoints() = *wide->FindSpinePoints();
    return IsPipeSurfaceIntersecting(m.newest, basics, limits, none, pipes, 1e-3);
  };
  // A square of half 20 reaches past the circle of radius 10 in which the pipe cuts the plane. One
  // of half 5 has its corners at 7.07 and lies inside it.
  EXPECT_EQ(meetsPlane(20), 1);
  EXPECT_EQ(meetsPlane(5), 0) << "in the hollow";

  // Quarter circles of radius 3 along a straight track.
  VekMathSetOfPointsND params(1), values(10), d1(10), d2(10);
  for (const double t : {0., 10., 20.}) {
    // Each row holds three points and an angle: (t, 3, 0) and (t, 0, 3), both 3 away from (t, 0,
    // 0), and the right angle between them. The points move along x at unit speed and the angle
    // stays, hence the first derivatives, and the second ones are zero.
    const double row[10] = {t, 3, 0, t, 0, 3, t, 0, 0, VekPIBY2}, along[10] = {1, 0, 0, 1, 0, 0, 1, 0, 0, 0},
                 none[10] = {};
    params.AddPoint(&t), values.AddPoint(row), d1.AddPoint(along), d2.AddPoint(none);
  }
  const VekSurface* const fillet = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateGenericFillet(
      params, values, d1, d2, 3, 6, 9, 3);
  ASSERT_NE(fillet, nullptr);
  const VekSurLimits limits = fillet->GetLimits();
  VekPipeData pipe;
  GetPipeData(fillet, fillet->GetBasicSurface(), &limits, &pipe, 1e-3);
  EXPECT_EQ(pipe.IsPipe, 1);
  // The radius is recovered from the surface, and the deviation tells how far it is from a true
  // pipe.
  EXPECT_NEAR(pipe.Radius, 3, 1e-9);
  EXPECT_LT(pipe.Deviation, 1e-6);
  VekSurface* const plane = m.Plane(kOrigin, kX, kY);
  // The same object is used again on purpose: the call has to clear the flag that the fillet has
  // set.
  GetPipeData(plane, plane, &limits, &pipe, 1e-3);
  EXPECT_EQ(pipe.IsPipe, 0);
}
