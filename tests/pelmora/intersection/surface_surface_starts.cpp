// Intersections through starting points: the branch asked for and no other, the way asked for.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <vector>

#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCone.h"
#include "VekCrvParam.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfLongs.h"
#include "VekNurbsSurface.h"
#include "VekOzmVersionLevels.h"
#include "VekPCircle.h"
#include "VekPCurve.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekSetOfCrvParams.h"
#include "VekSetOfSurParams.h"
#include "VekSphere.h"
#include "VekTorus.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"
#include "pelmora/mass/VekDynMassProperties1D.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

using Op = VekIntersectionSurSurWithInits;

// Makes the surfaces and operators that the tests share. The order of calls is the same in nearly
// all of them: create the operator, give it starting points, set its options, run it, then step
// through the results with NextCurve or NextPoint before asking for their data.
struct Model : TestModel {
  using TestModel::TestModel;
  const VekMathVector x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

  // The plane's origin lies on the z axis and its directions are world x and y, so a parameter
  // pair on it is simply the x and y of the place. Several tests build their starting parameters
  // that way, without inverting a point.
  VekSurface* Level(double height) const {
    VekPlane* plane = factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, height), x, y));
    plane->SetLimits(VekSurLimits(-30 * s, -30 * s, 30 * s, 30 * s, plane->GetParamReference()));
    return plane;
  }
  // The centre circle has radius 10 and the tube radius 3. A level plane at height h therefore
  // cuts circles of radius 10 - sqrt(9 - h * h) and 10 + sqrt(9 - h * h): 7 and 13 at height 0.
  VekSurface* Torus() const {
    return factory->CreateTorus(VekMathAxis(VekMathPoint(), x, y, z), 10, 0, Vek2PI, 3, 0, Vek2PI);
  }
  // The caller owns the operator, which is handed over without starting points and not yet run.
  // The order of a and b matters afterwards: it is the order of the two parameter sets and of the
  // normals whose product gives a curve its positive sense.
  std::unique_ptr<Op> Create(VekSurface* a, VekSurface* b) const {
    return std::unique_ptr<Op>(VekCreateIntersectionSurSurWithInits(factory, newest, a, b));
  }
};

// Gives the operator the same places on both surfaces. Index i means the same starting point in
// both sets, in signs (one entry a point) and in tangents (four numbers a point). A failed ASSERT
// leaves this helper only, so the calling test goes on and fails later for want of starts.
void Start(Op& op, VekSurface* a, VekSurface* b, const std::vector<VekMathPoint>& points,
           const VekIntersectionSign* signs = nullptr, const double* tangents = nullptr) {
  VekSetOfSurParams params[2];
  for (size_t i = 0; i < points.size(); ++i)
    for (int side = 0; side < 2; ++side) {
      VekSurParam param;
      // The search is confined to the limits of the surface, so a place beyond its border is
      // refused here and does not reach the operator. Tests that want such a start build the
      // parameters themselves.
      ASSERT_TRUE((side ? b : a)->InvertPoint(points[i], (side ? b : a)->GetLimits(), param));
      params[side].Set(static_cast<int>(i), param);
    }
  op.SetStartingPoints(params[0], params[1], signs, tangents, 0);
}

// Measures the whole curve. The mass object belongs to the caller and is released on return.
double Length(const VekCurve* curve) {
  const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(curve));
  return mass->GetLength();
}

// A place by its polar coordinates around the z axis, with the angle in radians.
VekMathPoint At(double radius, double angle, double height = 0) {
  return VekMathPoint(radius * std::cos(angle), radius * std::sin(angle), height);
}

}  // namespace

TEST(SurfaceSurfaceStarts, AStartPicksItsCircle) {
  const Model m;
  VekSurface *const torus = m.Torus(), *const plane = m.Level(0);
  // Both circles lie in the same plane and on the same torus, so the start alone tells which is
  // meant.
  for (const double radius : {7., 13.}) {
    const auto op = m.Create(torus, plane);
    Start(*op, torus, plane, {At(radius, 2)});
    op->Run();
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    ASSERT_TRUE(op->NextCurve());
    EXPECT_LE(op->GetEdgeCurve()->ComputeMaxGap(), m.factory->GetResolution());
    // The length settles two things at once: the circle is complete, and it is the right one, as
    // the lengths are about 43.98 for radius 7 and 81.68 for radius 13.
    EXPECT_NEAR(Length(op->GetEdgeCurve()), Vek2PI * radius, 1e-6);
    VekCrvParam param;
    op->GetExitPoint(0, param);
    EXPECT_LE(op->GetEdgeCurve()->EvalPoint(param).DistanceTo(At(radius, 2)), m.factory->GetResolution());
  }
}

// A circle of the plane runs one way only. A record asks for the curve before its caller turns it.
TEST(SurfaceSurfaceStarts, ACurveThatIsTurnedIntoACircleForgetsItsArcs) {
  const Model m;
  VekSurface *const torus = m.Torus(), *const plane = m.Level(0);
  const auto op = m.Create(torus, plane);
  Start(*op, torus, plane, {At(7, 2)});
  op->Run();
  ASSERT_TRUE(op->NextCurve());
  VekSurSurResultCurve* curve = nullptr;
  op->GetCurveData(curve);
  const auto isCircle = [&] { return curve->GetPCurve(plane, 1)->IsATypeOf(VekPCircle::kType) != 0; };
  // Asked before the first turn, so that anything the curve keeps from this answer would show once
  // it is reversed. Which sense it starts with is left open; the loop demands just that the answer
  // changes with each turn and is back at the first after two.
  bool isOne = isCircle();
  for (int turn = 0; turn < 2; ++turn) {
    curve->Reverse();
    EXPECT_NE(isCircle(), isOne);
    isOne = !isOne;
  }
}

TEST(SurfaceSurfaceStarts, AClosedCurveHasBothItsEndsAmongItsExits) {
  const Model m;
  // The poles of this ball lie on the world x axis, away from the circle at height 8, whose radius
  // is sqrt(100 - 64) = 6.
  VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(VekMathPoint(), m.y, m.z, m.x), 10);
  VekSurface* const plane = m.Level(8);
  const auto op = m.Create(ball, plane);
  Start(*op, ball, plane, {At(6, 2, 8), At(6, 4, 8)});
  // Without cutting, the second start stays an exit inside the curve and does not split it. Hence
  // three exits: the low end, the high end, both at the first start, and then the place of the
  // second.
  op->SetNonCutting(true);
  op->Run();
  ASSERT_TRUE(op->NextCurve());
  VekSetOfCrvParams* given = nullptr;
  op->GetExitPoints(given);
  // The set is handed over to the caller, who has to delete it.
  const std::unique_ptr<VekSetOfCrvParams> exits(given);
  ASSERT_EQ(exits->GetNumberOfParams(), 3);
  const VekCrvLimits limits = op->GetEdgeCurve()->GetLimits();
  EXPECT_EQ(exits->Get(0), limits.GetLow());
  EXPECT_EQ(exits->Get(1), limits.GetHigh());
  EXPECT_LE(op->GetEdgeCurve()->EvalPoint(exits->Get(2)).DistanceTo(At(6, 4, 8)), m.factory->GetResolution());
}

// A cylinder of radius 5 passes through one of radius 10: the upper loop, by the angle around the thin one, which has
// its seam at 0.
static VekMathPoint OnLoop(double angle) { return At(5, angle, std::sqrt(100 - std::pow(5 * std::sin(angle), 2))); }

// Adds up 20000 chords of the loop. Distances have no sign, so the result is the same when from is
// greater than to, as in a piece from 1 down to 0. The chords span at most about 3e-4 radians, and
// what they cut off is far below the tolerance of 1e-5 used with them.
static double LoopLength(double from, double to) {
  constexpr int kChords = 20000;
  double length = 0;
  for (int i = 0; i < kChords; ++i)
    length +=
        OnLoop(std::lerp(from, to, (i + 0.) / kChords)).DistanceTo(OnLoop(std::lerp(from, to, (i + 1.) / kChords)));
  return length;
}

TEST(SurfaceSurfaceStarts, CurvesRunTheWayAskedForAndEndAtTheNextStart) {
  const Model m;
  const VekMathPoint o;
  VekSurface* const thin = m.factory->CreateCylinder(VekMathAxis(o, m.x, m.y, m.z), 5, -40, 40, 0, Vek2PI);
  VekSurface* const thick = m.factory->CreateCylinder(VekMathAxis(o, m.y, m.z, m.x), 10, -40, 40, 0, Vek2PI);
  // The signs are named by what they do to the angle. The product of the thin cylinder's normal
  // with that of the thick one points towards smaller angles on the upper loop, so the positive
  // sign runs down. Swapping the operands of Create would exchange the two.
  const auto down = VekIntersectionSignPositive, up = VekIntersectionSignNegative, exit = VekIntersectionSignExit;
  // A stretch of the loop, by its angles. Ends that are no starting points are numbered on from
  // the count of starts: the end at the seam is 1 in the first case, which has one start, and the
  // two seam ends are 2 and 3 in "each its own way".
  struct Piece {
    double from, to;
    int start, end;  // numbers of the ends; from 2 on they are no starting points
  };
  // A case turns on one of these at most. The loop passes each setter a comparison, so the options
  // a case does not name are switched off explicitly.
  enum Option { Plain, OnlyBetween, NonCutting, RespectSigns, OneCluster };
  // How starts bound each other. With signs up at 1 and down at 3, both marches cover the same
  // stretch, which is expected once, from 1 to 3. When signs must be respected, the march from 1
  // arrives at a start that points against it, and nothing is left. Without cutting, a march
  // passes a plain start but still stops at an exit. The singular sign bounds nothing: the whole
  // loop comes back, from seam to seam.
  const struct {
    const char* name;
    std::vector<double> starts;
    std::vector<VekIntersectionSign> signs;
    Option option;
    std::vector<Piece> expected;
  } cases[] = {
      {"along the product of the normals", {1}, {down}, Plain, {{1, 0, 0, 1}}},
      {"against it", {1}, {up}, Plain, {{1, Vek2PI, 0, 1}}},
      {"to an exit", {1, 3}, {up, exit}, Plain, {{1, 3, 0, 1}}},
      {"each its own way", {1, 3}, {down, up}, Plain, {{1, 0, 0, 2}, {3, Vek2PI, 1, 3}}},
      {"each to the other", {1, 3}, {up, down}, Plain, {{1, 3, 0, 1}}},
      {"against the other's sign", {1, 3}, {up, down}, RespectSigns, {}},
      {"one of a cluster", {1, 3}, {up, up}, OneCluster, {{1, 3, 0, 1}}},
      {"through the other", {1, 3}, {up, up}, NonCutting, {{1, Vek2PI, 0, 2}}},
      {"through none that is an exit", {1, 3}, {up, exit}, NonCutting, {{1, 3, 0, 1}}},
      {"between them", {1, 3}, {}, OnlyBetween, {{1, 3, 0, 1}}},
      {"between them, uncut", {1, 3}, {}, NonCutting, {{0, Vek2PI, 2, 3}}},
      {"a singular place", {1}, {VekIntersectionSignUnknownDeformationSingular}, Plain, {{0, Vek2PI, 1, 2}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto op = m.Create(thin, thick);
    std::vector<VekMathPoint> points;
    for (const double angle : c.starts) points.push_back(OnLoop(angle));
    Start(*op, thin, thick, points, c.signs.empty() ? nullptr : c.signs.data());
    op->SetOnlyBetweenInits(c.option == OnlyBetween);
    op->SetNonCutting(c.option == NonCutting);
    op->SetRespectSignature(c.option == RespectSigns);
    // The start at index 1 joins the cluster of start 0. Both have the sign up, yet the second
    // then sends out no curve of its own: the stretch from 3 to the seam is missing from what is
    // expected.
    VekMathSetOfLongs members;
    members.AddElement(1);
    if (c.option == OneCluster) op->AddStartingPointCluster(0, members);
    op->Run();
    // This must hold before the loop below, which asks for exactly one curve for each expected
    // piece.
    ASSERT_EQ(op->GetNumberOfCurves(), static_cast<int>(c.expected.size()));
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    for (const Piece& piece : c.expected) {
      ASSERT_TRUE(op->NextCurve());
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      EXPECT_NEAR(Length(edge), LoopLength(piece.from, piece.to), 1e-5);
      const VekCrvLimits limits = edge->GetLimits();
      // Copies, because the two ends and their numbers may have to be exchanged together for this
      // curve.
      double ends[2] = {piece.from, piece.to};
      int numbers[2] = {piece.start, piece.end};
      // Without a sign either sense will do.
      if (c.signs.empty() && op->GetExitNumero()->GetFirst() != piece.start)
        std::swap(ends[0], ends[1]), std::swap(numbers[0], numbers[1]);
      EXPECT_LE(edge->EvalPoint(limits.GetLow()).DistanceTo(OnLoop(ends[0])), 1e-3);
      EXPECT_LE(edge->EvalPoint(limits.GetHigh()).DistanceTo(OnLoop(ends[1])), 1e-3);
      int start, end;
      op->GetStartingPointsIndex(start, end);
      EXPECT_EQ(start, numbers[0]);
      EXPECT_EQ(end, numbers[1]);
    }
  }
}

// Equal cylinders meet in two ellipses, which cross.
TEST(SurfaceSurfaceStarts, ATangentPicksTheBranch) {
  const Model m;
  // Both cylinders satisfy an equation in y, so x * x = z * z on the intersection: one ellipse in
  // the plane z = x, one in z = -x. They cross at (0, 10, 0) and (0, -10, 0).
  const VekMathPoint o;
  VekSurface* const a = m.factory->CreateCylinder(VekMathAxis(o, m.x, m.y, m.z), 10, -40, 40, 0, Vek2PI);
  VekSurface* const b = m.factory->CreateCylinder(VekMathAxis(o, m.z, -m.y, m.x), 10, -40, 40, 0, Vek2PI);
  const VekMathPoint crossing(0, 10, 0);
  // The ellipse has half axes sqrt(200) and 10, so its squared eccentricity is 1 - 100 / 200 =
  // 0.5. The library function takes the eccentricity itself, not its square. A quarter is about
  // 19.10 long.
  const double quarter = std::sqrt(200.) * std::comp_ellint_2(std::sqrt(0.5));
  for (const bool isForwards : {true, false}) {
    SCOPED_TRACE(isForwards);
    const auto op = m.Create(a, b);
    VekSurParam on[2];
    a->InvertPoint(crossing, a->GetLimits(), on[0]), b->InvertPoint(crossing, b->GetLimits(), on[1]);
    // Four numbers describe a place on the intersection: both parameters on the first surface,
    // then both on the second. The tangent uses the same order.
    double x[4], tangent[4];
    on[0].GetParams(x[0], x[1]), on[1].GetParams(x[2], x[3]);
    // The normals are parallel at the crossing, so their product gives no direction there. The
    // tangent (1, 0, 1) names the ellipse in z = x, and the sign then tells whether to follow it
    // or to run against it.
    ASSERT_TRUE(op->Compute4DTangentFrom3DTangent(x, VekMathVector(1, 0, 1), tangent));
    const auto sign = isForwards ? VekIntersectionSignPositive : VekIntersectionSignNegative;
    Start(*op, a, b, {crossing}, &sign, tangent);
    op->Run();
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    ASSERT_TRUE(op->NextCurve());
    const VekEdgeCurve* const edge = op->GetEdgeCurve();
    // To the seams, or to the other crossing.
    EXPECT_NEAR(Length(edge), isForwards ? quarter : 2 * quarter, 1e-5);
    // Forwards the curve soon meets the seams of both cylinders, which lie at (10, 0, 10).
    // Backwards it passes (-10, 0, -10), where there is no seam, and goes on to the second
    // crossing. That is a singular place nobody gave as a start, which the check below reports.
    const VekMathPoint end = isForwards ? VekMathPoint(10, 0, 10) : VekMathPoint(0, -10, 0);
    EXPECT_LE(edge->EvalPoint(edge->GetLimits().GetHigh()).DistanceTo(end), 1e-3);
    EXPECT_EQ(op->CheckStopOnNonInitSingularity(), !isForwards);
  }
}

TEST(SurfaceSurfaceStarts, StartsBesideTheIntersectionAreMovedOnlyWhenAsked) {
  const Model m;
  VekSurface *const torus = m.Torus(), *const plane = m.Level(0);
  for (const bool converges : {false, true}) {
    const auto op = m.Create(torus, plane);
    VekSetOfSurParams params[2];
    // The place on the plane is about 12.1 from the axis, between the circles of radius 7 and 13,
    // so it lies on neither.
    params[0].Set(0, torus->CreateParam(20, 0.2)), params[1].Set(0, plane->CreateParam(-5, 11));
    op->SetStartingPoints(params[0], params[1], nullptr, nullptr, 0);
    op->SetConvergeInit(converges);
    op->Run();
    // The flag counts as a number here: no curve while the start is left where it is, one when it
    // may be moved.
    EXPECT_EQ(op->GetNumberOfCurves(), converges);
  }
}

// A pipe on the floor: beside their contact they cross nowhere, and its equations hold all along it.
TEST(SurfaceSurfaceStarts, StartsBesideAContactAreMovedStraightOntoIt) {
  const Model m;
  VekSurface *const plane = m.Level(0), *const pipe = m.factory->CreateCylinder(
                                            VekMathAxis(VekMathPoint(0, 0, 10), m.z, m.y, m.x), 10, -40, 40, 0, Vek2PI);
  for (const double away : {1e-4, 0.01, 0.3}) {
    const auto op = m.Create(pipe, plane);
    // The pipe's first parameter is a length around it, with 10 * pi at the bottom, where it
    // touches the floor. The second runs along x. The place is off sideways by away on both
    // surfaces, and the two disagree along x by twice that: 5 + away against 5 - away.
    double x[4] = {10 * VekPI + away, 5 + away, 5 - away, -away};
    EXPECT_TRUE(op->ReconvergeStartingPoint(x).IsConverged());
    EXPECT_NEAR(x[0], 10 * VekPI, 1e-6);
    // Along the contact no place is better than another, so the result may settle anywhere near 5.
    // Across it, the answer is definite and held to 1e-6 above.
    EXPECT_NEAR(x[1], 5, 2 * away);
    VekSetOfSurParams params[2];
    // The offsets are written out again because x has been moved onto the contact by the call
    // above. Using it here would leave nothing to converge.
    params[0].Add(pipe->CreateParam(10 * VekPI + away, 5 + away)), params[1].Add(plane->CreateParam(5 - away, -away));
    op->SetStartingPoints(params[0], params[1], nullptr, nullptr, 0);
    op->SetConvergeInit(true);
    op->Run();
    ASSERT_TRUE(op->NextCurve()) << away;
    // The pipe is 80 long, but the floor ends at x = -30 and x = 30.
    EXPECT_NEAR(Length(op->GetEdgeCurve()), 60, 1e-5);
  }
}

TEST(SurfaceSurfaceStarts, PartsOfOnePipeShareTheirBorder) {
  const Model m;
  const VekMathAxis axis(VekMathPoint(), m.x, m.y, m.z);
  VekSurface *const lower = m.factory->CreateCylinder(axis, 10, -20, 0, 0, Vek2PI), *const upper =
                                                                                        m.factory->CreateCylinder(
                                                                                            axis, 10, 0, 30, 0, Vek2PI);
  const auto op = m.Create(lower, upper);
  Start(*op, lower, upper, {At(10, 1)});
  op->Run();
  // The common circle may come in several parts, so their sum is compared. It must be one full
  // turn: a border followed once for each of the two pipes would give twice that.
  double length = 0;
  while (op->NextCurve()) length += Length(op->GetEdgeCurve());
  EXPECT_NEAR(length, Vek2PI * 10, 1e-5);
}

// Half pipes as other programs write them, with a cone on their border and around a ball. Exactly, the former leave
// each other again and again, and the latter touch in single points only.
TEST(SurfaceSurfaceStarts, ApproximatedSheetsMeetAsWhatTheyStandFor) {
  const Model m;
  // Turns a profile by half a turn around z. The profile gives the radius as its first coordinate
  // and the height as its third, for v from 0 to 1. The parameters of the finished sheet run to 10
  // * pi around and to height along the profile, so u is a length on radius 10.
  const auto makeTurned = [&](int n, double height, const std::function<VekMathPoint(double)>& profile) {
    return MakeSplineSurface(
        m.factory,
        [&](double u, double v) {
          const VekMathPoint p = profile(v);
          return At(p[0], VekPI * u, p[2]);
        },
        10 * VekPI, height, n);
  };
  VekSurface* const pipe = makeTurned(13, 40, [](double v) { return VekMathPoint(10, 0, 40 * v); });
  // The second parameters say where the sheets meet. The cone begins with radius 10 on the pipe's
  // lower border, hence 0 and 0. The ball is centred at height 20 with its equator at v = 0.5,
  // which is 10 of its 20, and 20 on the pipe.
  const struct {
    VekSurface* other;
    double onPipe, onOther;
  } cases[] = {
      {makeTurned(17, 20, [](double v) { return VekMathPoint(10 + 15 * v, 0, -20 * v); }), 0, 0},
      {makeTurned(17, 20,
                  [](double v) { return VekMathPoint(10 * std::cos(2 * v - 1), 0, 20 + 10 * std::sin(2 * v - 1)); }),
       20, 10}};
  for (const auto& c : cases)
    for (const double from : {0.11, 0.2, 0.35, 0.5, 0.62}) {
      SCOPED_TRACE(testing::Message() << c.onPipe << ", " << from);
      for (const bool isBetween : {false, true}) {
        const auto op = m.Create(pipe, c.other);
        VekSetOfSurParams params[2];
        // Counts up to the flag: one start when false, two when true. The second lies 0.3 of the
        // half turn further on, at most at 0.62 + 0.3 = 0.92, so it stays on the sheet.
        for (int i = 0; i <= isBetween; ++i) {
          const double u = 10 * VekPI * (from + 0.3 * i);
          params[0].Add(pipe->CreateParam(u, c.onPipe)), params[1].Add(c.other->CreateParam(u, c.onOther));
        }
        op->SetStartingPoints(params[0], params[1], nullptr, nullptr, 0);
        op->SetOnlyBetweenInits(isBetween);
        op->Run();
        double length = 0;
        while (op->NextCurve()) length += Length(op->GetEdgeCurve());
        // One start without a sign is followed both ways, which gives the whole half circle of 10
        // * pi. Two starts bound a stretch of 0.3 of it, 3 * pi. The tolerance is wide because
        // both sheets are approximations.
        EXPECT_NEAR(length, (isBetween ? 3 : 10) * VekPI, 0.01);
      }
    }
}

// Exactly, two approximations of one pipe cross each other anywhere.
TEST(SurfaceSurfaceStarts, StartsOnApproximationsOfOneFaceAreJoinedStraight) {
  const Model m;
  // The sheet covers an angle of 2 on radius 10, which is 20 around. Its parameters are thus
  // lengths around and along the pipe for both copies, whatever their height, and the same pair
  // means the same place on either.
  const auto makePipe = [&](int n, double height) {
    return MakeSplineSurface(
        m.factory, [&](double u, double v) { return At(10, 2 * u, height * v); }, 20, height, n, 5);
  };
  VekSurface *const pipe = makePipe(9, 30), *const copy = makePipe(12, 50);
  for (const double u : {3., 5.5, 9.}) {
    const auto op = m.Create(pipe, copy);
    VekSetOfSurParams params[2];
    // Two starts, 8 apart in both directions: from (3, 7) to (11, 15), say. Joined straight on the
    // unrolled pipe, that is 8 * sqrt(2), about 11.31.
    for (const double step : {0., 8.})
      for (const int side : {0, 1}) params[side].Add((side ? copy : pipe)->CreateParam(u + step, 7 + step));
    op->SetStartingPoints(params[0], params[1], nullptr, nullptr, 0);
    op->Run();
    EXPECT_TRUE(op->AreSurfacesConfused()) << u;
    ASSERT_EQ(op->GetNumberOfCurves(), 1) << u;
    op->NextCurve();
    EXPECT_NEAR(Length(op->GetEdgeCurve()), 8 * std::sqrt(2.), 0.01);
  }
}

// Places on a border that other results lead to are as exact as these.
TEST(SurfaceSurfaceStarts, AStartMayMissItsBorderByTheResolution) {
  const Model m;
  VekSurface *const ball = m.factory->CreateSphere(VekMathAxis(), 10), *const plane = m.Level(0);
  plane->SetLimits(VekSurLimits(-30, -30, 6, 30, plane->GetParamReference()));
  for (const double beyond : {0., 1e-5, 5e-4, 2e-3}) {
    SCOPED_TRACE(beyond);
    const auto op = m.Create(ball, plane);
    // The start is exactly on the circle of radius 10 but beyond the plane's border at x = 6 by
    // the given amount. With nothing added it is the place (6, 8).
    const double x = 6 + beyond, angle = std::acos(x / 10);
    VekSetOfSurParams on[2];
    on[0].Add(ball->CreateParam(10 * angle, 0)), on[1].Add(plane->CreateParam(x, 10 * std::sin(angle)));
    op->SetStartingPoints(on[0], on[1], nullptr, nullptr, 0);
    op->Run();
    // Up to the resolution the start counts as lying on the border and yields its curve; further
    // out there is none. When there is one, it has to begin on the border itself, not at the start
    // that was given.
    ASSERT_EQ(op->GetNumberOfCurves(), beyond <= m.factory->GetResolution());
    if (!op->NextCurve()) continue;
    EXPECT_EQ(op->GetExitNumero()->GetFirst(), 0);
    EXPECT_NEAR(op->GetEdgeCurve()->EvalPoint(op->GetEdgeCurve()->GetStartLimit())[0], 6, 1e-6);
  }
}

// A fillet knows the two places between which it wants a curve less well than others do.
TEST(SurfaceSurfaceStarts, AFilletMovesItsTwoStartsOntoTheIntersection) {
  const Model m;
  VekSurface *const torus = m.Torus(), *const plane = m.Level(0);
  // Three signs serve the cases with two starts as well, which leave the last one over.
  const VekIntersectionSign signs[3] = {VekIntersectionSignUnknown, VekIntersectionSignExit, VekIntersectionSignExit};
  // The second start is moved for a fillet if there are exactly two starts. At the older level the
  // default kind has this too, while SpecInterOp still does not.
  const struct {
    Op::VekIntersectionSpec spec;
    int starts;
    bool isOlder;  // other kinds had it, too
    bool isMoved;
  } cases[] = {{Op::SpecFillet, 2, false, true},
               {Op::SpecFillet, 3, false, false},
               {Op::SpecDefault, 2, false, false},
               {Op::SpecDefault, 2, true, true},
               {Op::SpecInterOp, 2, true, false}};
  for (const auto& c : cases) {
    // Has to come before Create, which is given the same level object. Nothing in the loop raises
    // the level again, so cases for the older level belong at the end of the table.
    if (c.isOlder) VekSetOzmLevel(m.newest, VekOzmVersionLevel_IntersectionSurSurWithInits_TwoInitDeformation - 1);
    const auto op = m.Create(torus, plane);
    VekSetOfSurParams params[2];
    // The second start alone is off. Its place on the plane is at radius 13.1, while its place on
    // the torus stays at 13, so the two parameter pairs disagree by 0.1.
    const double away[3] = {0, 0.1, 0};
    for (int i = 0; i < c.starts; ++i) {
      const VekMathPoint at = At(13 + away[i], 1 + i);
      VekSurParam on;
      ASSERT_TRUE(torus->InvertPoint(At(13, 1 + i), torus->GetLimits(), on));
      params[0].Set(i, on), params[1].Set(i, plane->CreateParam(at[0], at[1]));
    }
    op->SetStartingPoints(params[0], params[1], signs, nullptr, 0);
    op->SetIntersectionSpec(c.spec, 0);
    op->Run();
    // The second start has been moved onto the intersection if some curve has it, as number 1,
    // among its exits. Find gives a negative index when it is missing.
    bool isMet = false;
    while (op->NextCurve()) {
      isMet |= op->GetExitNumero()->Find(1) >= 0;
      EXPECT_LE(op->GetEdgeCurve()->GetMaxGap(), m.factory->GetResolution());
    }
    EXPECT_EQ(isMet, c.isMoved);
  }
}

TEST(SurfaceSurfaceStarts, AContactOfItsOwnStaysAPoint) {
  const Model m;
  // The ball stands on the plane at the origin. Its poles lie along y, so the contact is an
  // ordinary place of its parameters and not a pole.
  VekSurface* const sphere = m.factory->CreateSphere(VekMathAxis(VekMathPoint(0, 0, 10), m.x, m.z, -m.y), 10);
  VekSurface* const plane = m.Level(0);
  const auto op = m.Create(sphere, plane);
  Start(*op, sphere, plane, {VekMathPoint()});
  op->Run();
  EXPECT_EQ(op->GetNumberOfCurves(), 0);
  EXPECT_EQ(op->GetNumberOfPoints(), 1);
}

TEST(SurfaceSurfaceStarts, CurvesBetweenStartsMayBeContacts) {
  const Model m;
  // The tube's axis is x and its radius 5, so the plane at height 5 touches it along a line and
  // crosses it nowhere.
  VekSurface* const tube = m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), m.y, m.z, m.x), 5, -40, 40, 0, Vek2PI);
  VekSurface* const plane = m.Level(5);
  const auto op = m.Create(tube, plane);
  Start(*op, tube, plane, {VekMathPoint(-10, 0, 5), VekMathPoint(20, 0, 5)});
  op->SetOnlyBetweenInits(true);
  op->Run();
  ASSERT_EQ(op->GetNumberOfCurves(), 1);
  ASSERT_TRUE(op->NextCurve());
  EXPECT_NEAR(Length(op->GetEdgeCurve()), 30, 1e-5);
}

// A sheet ends before a wall, by less than can be seen: the curve is its border.
TEST(SurfaceSurfaceStarts, ABorderWithinTheResolutionIsACurve) {
  const Model m;
  // The border v = 0 waves up and down but keeps 3e-4 away from the wall at y = 0. The first
  // parameter runs from 0 to 80, which is x + 40.
  VekSurface* const sheet = MakeSplineSurface(
      m.factory,
      [](double u, double v) { return VekMathPoint(80 * u - 40, 40 * v + 3e-4, 12 * v + 3 * std::sin(4 * u)); }, 80,
      40);
  VekPlane* const wall = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), m.x, m.z));
  wall->SetLimits(VekSurLimits(-60, -30, 60, 30, wall->GetParamReference()));
  const auto forwards = VekIntersectionSignPositive, backwards = VekIntersectionSignNegative,
             exit = VekIntersectionSignExit, both = VekIntersectionSignUnknown;
  // Lengths are counted along x, from -40 to 40. From 8 it is 32 to the one end and 48 to the
  // other, or 18 to the exit at -10. With two starts open both ways the whole 80 comes in three
  // parts: 48, 12 and 20.
  const struct {
    std::vector<double> starts;
    std::vector<VekIntersectionSign> signs;
    int curves;
    double length;
  } cases[] = {{{8}, {forwards}, 1, 32},
               {{8}, {backwards}, 1, 48},
               {{8, 20, -10}, {backwards, exit, exit}, 1, 18},
               {{8, 20}, {both, both}, 3, 80}};
  for (const auto& c : cases) {
    const auto op = m.Create(sheet, wall);
    VekSetOfSurParams params[2];
    for (size_t i = 0; i < c.starts.size(); ++i) {
      const VekSurParam on = sheet->CreateParam(c.starts[i] + 40, 0);
      const VekMathPoint place = sheet->EvalPoint(on);
      params[0].Set(static_cast<int>(i), on);
      params[1].Set(static_cast<int>(i), wall->CreateParam(place[0], place[2]));
    }
    op->SetStartingPoints(params[0], params[1], c.signs.data(), nullptr, 0);
    op->Run();
    EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
    double length = 0;
    while (op->NextCurve()) {
      // Curves have to begin at a starting point. A number from the count of starts on would mean
      // an end that is none.
      EXPECT_LT(op->GetExitNumero()->GetFirst(), static_cast<int>(c.starts.size()));
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      // The difference in x and not the arc length, which the waves would make longer. The sign is
      // dropped because curves may run either way.
      length += std::fabs(edge->EvalPoint(edge->GetEndLimit())[0] - edge->EvalPoint(edge->GetStartLimit())[0]);
    }
    EXPECT_NEAR(length, c.length, 1e-3);
  }
}

// The ridge of a roof. The section of a plane that is nearly level turns back there.
TEST(SurfaceSurfaceStarts, AStartOnACreaseIsLeftOnBothSides) {
  const Model m;
  // Two flat slopes that meet at x = 10 in a ridge of height 10, straight in both directions.
  VekMathGridOfPoints poles(3, 2);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(10 * i, 40 * j, i == 1 ? 10 : 0);
  VekSurface* const roof =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 1, 2}), MakeKnots(1, {0, 1}), 0, poles, nullptr);
  const VekMathPoint ridge(10, 20, 10);
  // The upright plane cuts both slopes in lines of 10 * sqrt(2), about 28.3 together. The nearly
  // level one falls by 0.2 for each unit of y, so its section is y = 20 + 5 * |x - 10|: a narrow V
  // that comes back from the ridge on the same side.
  for (const VekMathVector& up : {m.z, VekMathVector(0, 1, -0.2)}) {
    VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(ridge, m.x, up));
    plane->SetLimits(VekSurLimits(-90, -90, 90, 90, plane->GetParamReference()));
    double sum = 0, whole = 0;
    // 0 asks without a sign and gets both branches. 1 and -1 get one each, and the two together
    // must be as long as the pair. If both signs led to the same side, the sums could still agree
    // by symmetry, but each must find its curve.
    for (const int way : {0, 1, -1}) {
      const auto op = m.Create(roof, plane);
      const auto sign = way > 0 ? VekIntersectionSignPositive : VekIntersectionSignNegative;
      Start(*op, roof, plane, {ridge}, way ? &sign : nullptr);
      op->Run();
      ASSERT_EQ(op->GetNumberOfCurves(), way ? 1 : 2) << way;
      while (op->NextCurve()) (way ? sum : whole) += Length(op->GetEdgeCurve());
    }
    EXPECT_GT(whole, 25);
    EXPECT_NEAR(sum, whole, 1e-6);
  }
}

// A wall runs across a pleated sheet. From either end its section is followed from pleat to pleat.
TEST(SurfaceSurfaceStarts, CurvesGoOnTheSameWayBeyondCreases) {
  const Model m;
  constexpr int kPleats = 5;
  // The sheet rises to height 4 and falls back to 0 every 10 along x. The knots match the
  // distances, so its parameters are x and y.
  VekMathGridOfPoints poles(kPleats + 1, 2);
  for (int i = 0; i <= kPleats; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(10 * i, 40 * j, i % 2 * 4);
  VekSurface* const sheet =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 10, 20, 30, 40, 50}), MakeKnots(1, {0, 40}), 0, poles, nullptr);
  VekPlane* const wall = m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 20, 0), m.x, m.z));
  wall->SetLimits(VekSurLimits(-90, -90, 90, 90, wall->GetParamReference()));
  for (const double from : {5., 45.}) {
    const auto op = m.Create(sheet, wall);
    // The start is halfway up a pleat. Five curves are expected, not six: with this sign the pleat
    // it lies on is not cut at the start.
    const VekIntersectionSign both = VekIntersectionSignBoth;
    Start(*op, sheet, wall, {VekMathPoint(from, 20, 2)}, &both);
    op->Run();
    EXPECT_EQ(op->GetNumberOfCurves(), kPleats);
    double rise = 0;
    while (op->NextCurve()) {
      const VekEdgeCurve* const piece = op->GetEdgeCurve();
      const double way = piece->EvalPoint(piece->GetEndLimit())[0] - piece->EvalPoint(piece->GetStartLimit())[0];
      // The first piece sets the direction, being compared with itself. Later ones are compared
      // with the sum so far, so a piece that runs back would make the product negative.
      EXPECT_GT(way * (rise == 0 ? way : rise), 0);
      rise += way;
    }
    EXPECT_NEAR(std::fabs(rise), 10 * kPleats, 1e-6);
  }
}

// A great circle through the pole of a ball, on its seam and beside it.
TEST(SurfaceSurfaceStarts, CurvesLeaveAPoleOnceOnASeamToo) {
  // With 0 the plane holds the x axis, and the circle runs along the ball's seam. With 0.7 it is
  // turned away from it.
  for (const double turn : {0., 0.7}) {
    const Model m;
    VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(), 10);
    VekSurface* const plane =
        m.factory->CreatePlane(VekMathPlane(VekMathPoint(), m.x * std::cos(turn) + m.y * std::sin(turn), m.z));
    plane->SetLimits(VekSurLimits(-30, -30, 30, 30, plane->GetParamReference()));
    const auto op = m.Create(ball, plane);
    Start(*op, ball, plane, {VekMathPoint(0, 0, 10)});
    op->Run();
    // One curve down either side, each to the opposite pole: half a great circle, 10 * pi. A seam
    // that counted once from each of its sides would add a curve.
    EXPECT_EQ(op->GetNumberOfCurves(), 2);
    while (op->NextCurve()) EXPECT_NEAR(Length(op->GetEdgeCurve()), 5 * Vek2PI, 1e-6);
  }
}

// The rim of a cone on the border of a part of a ball, up to the ball's pole, where the seam of the cone begins.
TEST(SurfaceSurfaceStarts, CurvesAlongABorderReachThePole) {
  const Model m;
  constexpr double kRadius = 30;
  // The pole of this ball is on the y axis and its longitude starts from z. The border at 3 * pi
  // therefore runs in the plane x = 0, from (0, 0, -30) up to the pole at (0, 30, 0).
  VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(VekMathPoint(), m.z, m.x, m.y), kRadius, 1.75 * VekPI,
                                                   3 * VekPI, 0, VekPIBY2);
  // The cone begins with radius 30 in the plane x = 0, so its rim covers that border. Its angle
  // starts from y, which puts its seam at the ball's pole.
  VekSurface* const cone =
      m.factory->CreateCone(VekMathAxis(VekMathPoint(), m.y, m.z * -1, m.x * -1), kRadius, VekPI / 3, 0, Vek2PI, 0, 20);
  constexpr int kStarts = 40;
  // The starts go along the border in steps of 2.25 degrees and leave out both its ends. Wherever
  // one lies, the whole quarter circle must come back as a single curve.
  for (int i = 1; i < kStarts; ++i) {
    SCOPED_TRACE(i);
    const double angle = i * VekPIBY2 / kStarts;
    const auto op = m.Create(ball, cone);
    Start(*op, ball, cone, {VekMathPoint(0, kRadius * std::sin(angle), -kRadius * std::cos(angle))});
    op->Run();
    EXPECT_EQ(op->GetNumberOfCurves(), 1);
    while (op->NextCurve()) EXPECT_NEAR(Length(op->GetEdgeCurve()), VekPIBY2 * kRadius, 1e-6);
  }
}

// A ball in a ring touches it along a circle through its poles, which also lies on the seam of the ring.
TEST(SurfaceSurfaceStarts, AContactLeavesAPoleBothWays) {
  for (const bool isSwapped : {false, true}) {
    const Model m;
    VekSurface* const ring = m.factory->CreateTorus(VekMathAxis(), 15, 0, Vek2PI, 5, 0, Vek2PI);
    // The ball fills the tube of the ring at x = 15 and has the tube's radius of 5. They touch
    // along the circle in y = 0, through the poles at (15, 0, 5) and (15, 0, -5).
    VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(VekMathPoint(15, 0, 0), m.x, m.y, m.z), 5);
    VekSurface* const surfaces[2] = {isSwapped ? ball : ring, isSwapped ? ring : ball};
    const auto op = m.Create(surfaces[0], surfaces[1]);
    Start(*op, surfaces[0], surfaces[1], {VekMathPoint(15, 0, 5)});
    op->Run();
    EXPECT_EQ(op->GetNumberOfCurves(), 2);
    double length = 0;  // to the other pole, and to the ring's other seam
    while (op->NextCurve()) {
      EXPECT_EQ(op->GetExitNumero()->GetFirst(), 0);
      length += Length(op->GetEdgeCurve());
    }
    // One curve passes the inner side of the ring down to the other pole, half the circle. The
    // other ends at the seam on the outer side, at (20, 0, 0), after a quarter. Together that is
    // 15.71 + 7.85 = 23.56.
    EXPECT_NEAR(length, 0.75 * 5 * Vek2PI, 1e-6);
  }
}

// At a tip every longitude is the same place, and none has a tangent.
TEST(SurfaceSurfaceStarts, CurvesLeaveATip) {
  const Model m;
  const VekMathPoint tip(0, 0, 10);
  VekSurface* const cone = m.factory->CreateCone(VekMathAxis(tip, m.x, -m.y, -m.z), 0, 0.7, 0, Vek2PI, 0, 14);
  // The cone opens downwards from the tip, 0.7 radians to either side of its axis. The plane is
  // tilted by acos(0.8), about 0.64, which is less, so it cuts the cone in two straight lines from
  // the tip. A tilt above 0.7 would leave the tip alone.
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(tip, m.x, VekMathVector(0, 0.6, 0.8)));
  plane->SetLimits(VekSurLimits(-30, -30, 30, 30, plane->GetParamReference()));
  double sides[2] = {};  // where the curve ends that leaves it either way
  for (const int way : {0, 1, -1}) {
    const auto op = m.Create(cone, plane);
    const auto sign = way > 0 ? VekIntersectionSignPositive : VekIntersectionSignNegative;
    Start(*op, cone, plane, {tip}, way ? &sign : nullptr);
    op->Run();
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    ASSERT_EQ(op->GetNumberOfCurves(), way ? 1 : 2);
    while (op->NextCurve()) {
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      EXPECT_LE(edge->EvalPoint(edge->GetLimits().GetLow()).DistanceTo(tip), 1e-3);
      EXPECT_NEAR(Length(edge), 14, 1e-6);
      EXPECT_EQ(op->GetExitNumero()->GetFirst(), 0);
      // Index 1 is for the positive sign, 0 for the negative. The run without a sign has both
      // curves and records neither. Opposite signs of x below show that the two ways lead to
      // different lines.
      if (way) sides[way > 0] = edge->EvalPoint(edge->GetLimits().GetHigh())[0];
    }
  }
  EXPECT_LT(sides[0] * sides[1], 0);
}

TEST(SurfaceSurfaceStarts, RefusesWhatItCannotDo) {
  const Model m;
  VekSurface *const torus = m.Torus(), *const plane = m.Level(0);
  const auto op = m.Create(torus, plane);
  // Nothing has been run yet, so there is no curve to ask about.
  EXPECT_THROW(op->GetExitNumero(), VekGeoOpeInputError::ThrowSmartPtr);
  // One place on the first surface and two on the second do not make pairs.
  EXPECT_THROW(op->SetStartingPoints(VekSetOfSurParams(1), VekSetOfSurParams(2), nullptr, nullptr, 0),
               VekGeoOpeInputError::ThrowSmartPtr);
  // The operator still has its default kind. Where results are reversed further below,
  // SetIntersectionSpec has chosen SpecExtrapol first.
  EXPECT_THROW(op->SetReverseResults(true), VekGeoOpeInputError::ThrowSmartPtr);
  EXPECT_THROW(VekCreateIntersectionWithInits(m.factory, m.newest, torus, nullptr, VekSkillUnrun),
               VekGeoOpeInputError::ThrowSmartPtr);
}

TEST(SurfaceSurfaceStarts, AreReplayed) {
  CheckReplay("VekIntersectionSurSurWithInits", [](bool isFirst) {
    const Model m;
    VekSurface *const torus = m.Torus(), *const plane = m.Level(1);
    const auto op = m.Create(torus, plane);
    // The runs differ in the sense of the curve and in nothing else.
    const auto sign = isFirst ? VekIntersectionSignPositive : VekIntersectionSignNegative;
    // At height 1 the tube of radius 3 is sqrt(9 - 1) = sqrt(8) away from the centre circle, so
    // this start picks the outer circle, of radius 12.83.
    Start(*op, torus, plane, {At(10 + std::sqrt(8.), 2, 1)}, &sign);
    op->Run();
    EXPECT_EQ(op->GetNumberOfCurves(), 1);
  });
}

namespace {

// A strip whose edge, or whose middle, follows a wave in the floor: it crosses the floor there, or touches it.
struct Strip {
  const char* name;
  double height;                                          // of the wave on the strip, from 0 to 20
  std::function<VekMathPoint(double x, double y)> shape;  // y from 0 to 1, beside the wave
};

// The common curve of all the strips, lying in the floor. x can serve as its parameter, which lets
// pieces be described by their x alone.
VekMathPoint OnWave(double x) { return VekMathPoint(x, 3 * std::sin(x / 6), 0); }

}  // namespace

// Each kind of intersection gives the same parts of a curve, however the surfaces meet along it.
TEST(SurfaceSurfaceStarts, EveryKindFollowsBordersAndContactsAlike) {
  const Model m;
  // The strips reach the wave at y = 0 on their border, or at y = 0.5, which is height 10, inside.
  // Away from it the last three rise with the second, fourth and third power of the distance: a
  // plain contact, a flatter one, and one that is above the floor on one side and below it on the
  // other.
  const Strip strips[] = {
      {"border", 0, [](double x, double y) { return OnWave(x) + VekMathVector(0, 2 * y * std::cos(x / 9), 20 * y); }},
      {"contact on a border", 0, [](double x, double y) { return OnWave(x) + VekMathVector(0, 20 * y, 20 * y * y); }},
      {"contact", 10,
       [](double x, double y) {
         const double away = 40 * y - 20;
         return OnWave(x) + VekMathVector(0, away, away * away / 30);
       }},
      {"flat contact", 10,
       [](double x, double y) {
         const double away = 20 * y - 10;
         return OnWave(x) + VekMathVector(0, away, std::pow(away, 4) / 1e4);
       }},
      {"contact that changes sides", 10,
       [](double x, double y) {
         const double away = 20 * y - 10;
         return OnWave(x) + VekMathVector(0, away, std::pow(away, 3) / 100);
       }},
  };
  // The ends by x, from -20 to 20, and their numbers. As before, numbers from the count of starts
  // on stand for ends that are no starting points.
  struct Piece {
    double from, to;
    int start, end;
  };
  const auto unknown = VekIntersectionSignUnknown, exit = VekIntersectionSignExit;
  enum Option { Plain, HelpPoint, Reversed, NonCutting };
  // The same two places give different parts by kind. The default kind passes the first start and
  // is cut at the second. The three kinds after the sweep stop at 10 and leave out what lies
  // beyond. With the help point just the stretch between the two remains, run from the second
  // start.
  const struct {
    const char* name;
    Op::VekIntersectionSpec spec;
    std::vector<double> starts;
    std::vector<VekIntersectionSign> signs;
    Option option;
    std::vector<Piece> expected;  // from their lower ends, in their order
  } cases[] = {
      {"all", Op::SpecDefault, {-8, 10}, {}, Plain, {{-20, 10, 2, 1}, {10, 20, 1, 3}}},
      {"all of a sweep", Op::SpecSweepTopo, {-8}, {}, Plain, {{-20, 20, 1, 2}}},
      {"from the first", Op::SpecFillet, {-8, 10}, {}, Plain, {{-20, -8, 2, 0}, {-8, 10, 0, 1}}},
      {"of two places and an exit",
       Op::SpecInterOp,
       {-8, 10},
       {unknown, exit},
       NonCutting,
       {{-20, -8, 2, 0}, {-8, 10, 0, 1}}},
      {"from the second, with a place before it",
       Op::SpecInterOp,
       {-8, 10},
       {unknown, exit},
       HelpPoint,
       {{-8, 10, 0, 1}}},
      {"backwards", Op::SpecExtrapol, {-8, 10}, {unknown, exit}, Reversed, {{-20, -8, 2, 0}, {-8, 10, 0, 1}}},
  };
  VekSurface* const floor = m.Level(0);
  for (const Strip& strip : strips)
    for (const auto& c : cases) {
      SCOPED_TRACE(std::string(strip.name) + ", " + c.name);
      VekSurface* const surface = MakeSplineSurface(
          m.factory, [&](double u, double v) { return strip.shape(40 * u - 20, v); }, 40, 20);
      const auto op = m.Create(surface, floor);
      VekSetOfSurParams params[2];
      for (size_t i = 0; i < c.starts.size(); ++i) {
        // The strip's first parameter is x + 20. The place is evaluated on the finished surface,
        // so the floor gets the x and y of what was really built and not those of the exact wave.
        const VekSurParam on = surface->CreateParam(c.starts[i] + 20, strip.height);
        const VekMathPoint place = surface->EvalPoint(on);
        params[0].Set(int(i), on), params[1].Set(int(i), floor->CreateParam(place[0], place[1]));
      }
      op->SetStartingPoints(params[0], params[1], c.signs.empty() ? nullptr : c.signs.data(), nullptr, 0);
      op->SetIntersectionSpec(c.spec, 0);
      op->SetNonCutting(c.option == NonCutting);
      op->SetUsingInterOpHelpPoint(c.option == HelpPoint);
      // Called for this case alone, since an operator of the default kind throws here. The kind
      // has to be set before it.
      if (c.option == Reversed) op->SetReverseResults(true);
      op->Run();
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      std::vector<Piece> found;
      while (op->NextCurve()) {
        const VekEdgeCurve* const edge = op->GetEdgeCurve();
        ASSERT_TRUE(edge);
        EXPECT_LE(edge->GetMaxGap(), m.factory->GetResolution());
        Piece piece{edge->EvalPoint(edge->GetStartLimit())[0], edge->EvalPoint(edge->GetEndLimit())[0], 0, 0};
        op->GetStartingPointsIndex(piece.start, piece.end);
        // From the first starting point on, but with a help point from the second, and backwards when asked.
        const int first = c.option == HelpPoint ? 1 : 0;
        // Looks at the sense the curve really has, so it must come before the ends are put in
        // order below.
        if (c.spec == Op::SpecFillet || c.spec == Op::SpecInterOp || c.spec == Op::SpecExtrapol) {
          EXPECT_EQ(c.option == Reversed ? piece.end : piece.start, first);
        }
        // The ends and their numbers change places together. After this and the sort, neither the
        // sense nor the order of the results matters to the comparison.
        if (piece.from > piece.to) std::swap(piece.from, piece.to), std::swap(piece.start, piece.end);
        found.push_back(piece);
      }
      std::sort(found.begin(), found.end(), [](const Piece& a, const Piece& b) { return a.from < b.from; });
      ASSERT_EQ(found.size(), c.expected.size());
      for (size_t i = 0; i < found.size(); ++i) {
        EXPECT_NEAR(found[i].from, c.expected[i].from, 1e-2);
        EXPECT_NEAR(found[i].to, c.expected[i].to, 1e-2);
        for (const auto& [number, expected] :
             {std::pair(found[i].start, c.expected[i].start), std::pair(found[i].end, c.expected[i].end)}) {
          const int count = static_cast<int>(c.starts.size());
          // Starting points must match by number. For the other ends any number from the count on
          // will do, because reordering the pieces may have exchanged them.
          if (expected < count)
            EXPECT_EQ(number, expected);
          else
            EXPECT_GE(number, count);  // an end without a starting point
        }
      }
    }
}

TEST(SurfaceSurfaceStarts, AStraightLineJoinsStartsOnSurfacesThatLieOnEachOther) {
  const Model m;
  VekSurface *const plane = m.Level(0), *const same = m.Level(0);
  for (const bool ignoresConfusion : {false, true}) {
    const auto op = m.Create(plane, same);
    // The second start is not on the line between the other two. The curve still runs straight
    // from the first to the last, about 5.49 long.
    Start(*op, plane, same, {At(1, 0), At(2, 1), At(5, 2)});
    if (ignoresConfusion) op->SetIgnoreConfusedSurfaces();
    op->Run();
    EXPECT_EQ(op->AreSurfacesConfused(), !ignoresConfusion);
    // When the surfaces' lying on each other is ignored, nothing takes the place of the straight
    // line, and no curve is left.
    ASSERT_EQ(op->GetNumberOfCurves(), !ignoresConfusion);
    if (ignoresConfusion) continue;
    ASSERT_TRUE(op->NextCurve());
    EXPECT_NEAR(Length(op->GetEdgeCurve()), At(1, 0).DistanceTo(At(5, 2)), 1e-9);
  }
}

// Marches also follow the line beyond the first start.
TEST(SurfaceSurfaceStarts, AStraightLineCanBeForcedWhereBranchesLeaveTheStarts) {
  const Model m;
  VekSurface* const floor = m.Level(0);
  // The ramp meets the floor along the x axis, where both starts lie. At a slope of 0.02 forcing
  // turns two curves into the one straight piece between the starts; at 0.2 it changes nothing.
  const struct {
    double slope;
    bool isForced;
    int curves;
  } cases[] = {{0.02, false, 2}, {0.02, true, 1}, {0.2, true, 2}};  // never where the surfaces clearly cross
  for (const auto& c : cases) {
    VekPlane* const ramp = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), m.x, VekMathVector(0, 1, c.slope)));
    ramp->SetLimits(VekSurLimits(-30, -30, 30, 30, ramp->GetParamReference()));
    const auto op = m.Create(floor, ramp);
    Start(*op, floor, ramp, {VekMathPoint(-10, 0, 0), VekMathPoint(10, 0, 0)});
    op->SetIntersectionSpec(Op::SpecInterOp, 0);
    if (c.isForced) op->SetForceTryConfusion();
    op->Run();
    EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
    // The single curve and the report that the surfaces lie on each other go together.
    EXPECT_EQ(op->AreSurfacesConfused(), c.curves == 1);
  }
}

TEST(SurfaceSurfaceStarts, PlacesTellWhatACurveCanDoThere) {
  const Model m;
  const VekMathPoint o;
  // This cylinder begins at height 0, so the crossing at (0, 10, 0) is also on its border.
  VekSurface* const a = m.factory->CreateCylinder(VekMathAxis(o, m.x, m.y, m.z), 10, 0, 40, 0, Vek2PI);
  VekSurface* const b = m.factory->CreateCylinder(VekMathAxis(o, m.z, -m.y, m.x), 10, -40, 40, 0, Vek2PI);
  VekSurface* const plane = m.Level(0);
  // Fills x with the four parameters of one place. A failed ASSERT leaves just this lambda, and x
  // then keeps what it held.
  const auto find = [](VekSurface* first, VekSurface* second, const VekMathPoint& at, double* x) {
    VekSurParam on;
    ASSERT_TRUE(first->InvertPoint(at, first->GetLimits(), on));
    on.GetParams(x[0], x[1]);
    ASSERT_TRUE(second->InvertPoint(at, second->GetLimits(), on));
    on.GetParams(x[2], x[3]);
  };
  // Two ellipses cross at (0, 10, 0), where one cylinder ends.
  double x[4], tangents[4 * 3];
  int n;
  bool isClassed, isRecorded, isMarchable, hasSameDirection;
  const auto op = m.Create(a, b);
  find(a, b, VekMathPoint(0, 10, 0), x);
  op->ComputeInitTangents(x, n, tangents, isClassed, isRecorded, isMarchable, 1);
  EXPECT_EQ(n, 2);
  EXPECT_TRUE(isMarchable && !isClassed && !isRecorded);
  // Asks for the ellipse in z = x, in either sense. The index found is that of the tangent along
  // the same line, which may point the other way: hasSameDirection tells which.
  for (const double sense : {1., -1.}) {
    double wanted[4];
    ASSERT_TRUE(op->Compute4DTangentFrom3DTangent(x, VekMathVector(sense, 0, sense), wanted));
    const short best = op->FindBestTangentIndex(wanted, tangents, n, hasSameDirection);
    ASSERT_GE(best, 0);
    VekMathVector found;
    op->Compute3DTangentFrom4DTangent(x, tangents + 4 * best, found);
    EXPECT_LE((found ^ VekMathVector(1, 0, 1)).Norm(), 1e-6);
    EXPECT_EQ(hasSameDirection, found[0] * sense > 0);
    // Towards negative z the curve leaves the first cylinder, which lies above 0. Towards positive
    // z it goes into it.
    EXPECT_EQ(op->IsPointCrossingABorder(x, wanted), sense < 0);
    EXPECT_FALSE(op->IsPointTangentToBorder(x, wanted));
  }
  // The plane runs along that end.
  const auto along = m.Create(a, plane);
  find(a, plane, At(10, 1), x);
  ASSERT_TRUE(along->ComputeInitTangent(x, tangents));
  uchar borders[4];
  EXPECT_FALSE(along->IsPointCrossingABorder(x, tangents));
  EXPECT_TRUE(along->IsPointTangentToBorder(x, tangents, borders));
  // One of the first surface's two entries is set and none of the plane's, whose own borders are
  // far away.
  EXPECT_TRUE(borders[0] + borders[1] == 1 && borders[2] + borders[3] == 0);
  EXPECT_TRUE(along->IsAnIntersectionPoint(x));
  // Moves the place on the plane and not the one on the cylinder. They are then 20 resolutions
  // apart: too far by default, but accepted with the wider tolerance that the last argument asks
  // for.
  x[2] += 20 * m.factory->GetResolution();
  EXPECT_TRUE(!along->IsAnIntersectionPoint(x) && along->IsAnIntersectionPoint(x, true));

  Start(*along, a, plane, {At(10, 1)});
  // The tangent of the circle at angle 1. Its sense is left open, hence the absolute value of the
  // product below.
  const VekMathVector direction(-std::sin(1), std::cos(1), 0);
  VekMathVector vectors[2];
  EXPECT_EQ(along->ComputeMyUniqueTangentVector(vectors), 1);
  EXPECT_NEAR(std::fabs(vectors[0] * direction), 1, 1e-9);
  EXPECT_TRUE(along->AreInitPointTangentsSimilarToGuide(vectors[0]));
  EXPECT_FALSE(along->AreInitPointTangentsSimilarToGuide(m.z));
}

// The thin cylinder's loop, bent to places beside it.
TEST(SurfaceSurfaceStarts, ACurveIsBentToAPlaceBesideIt) {
  const Model m;
  const VekMathPoint o;
  VekSurface* const thin = m.factory->CreateCylinder(VekMathAxis(o, m.x, m.y, m.z), 5, -40, 40, 0, Vek2PI);
  VekSurface* const thick = m.factory->CreateCylinder(VekMathAxis(o, m.y, m.z, m.x), 10, -40, 40, 0, Vek2PI);
  for (const double away : {0.02, 0.08, 20.}) {
    SCOPED_TRACE(away);
    // A place may be missed by up to fifty times the resolution for the curve to be bent to it.
    const bool isNear = away < 50 * m.factory->GetResolution();
    const auto op = m.Create(thin, thick);
    VekSetOfSurParams params[2];
    for (const int i : {0, 1}) {
      const VekMathPoint at = OnLoop(i ? 6 : 1);
      for (int side = 0; side < 2; ++side) {
        VekSurParam on;
        ASSERT_TRUE((side ? thick : thin)->InvertPoint(at, (side ? thick : thin)->GetLimits(), on));
        double u, v;
        on.GetParams(u, v);
        // Shifts the second start along the thin cylinder's axis, on that surface alone. Its place
        // on the thick one stays on the loop, so the two parameter pairs describe places that are
        // away from each other.
        params[side].Set(i, (side ? thick : thin)->CreateParam(u, v + (i && side == 0 ? away : 0)));
      }
    }
    const VekIntersectionSign signs[2] = {VekIntersectionSignNegative, VekIntersectionSignUnknownDeformation};
    op->SetStartingPoints(params[0], params[1], signs, nullptr, 0);
    op->Run();
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    ASSERT_TRUE(op->NextCurve());
    int start, end;
    op->GetStartingPointsIndex(start, end);
    EXPECT_EQ(start, 0);
    // Too far away, the second start does not stop the curve. It runs past angle 6 to the seam, an
    // end numbered 2 after the two starts.
    EXPECT_EQ(end, isNear ? 1 : 2);  // not when it is too far away
    const VekEdgeCurve* const edge = op->GetEdgeCurve();
    EXPECT_NEAR(Length(edge), LoopLength(1, isNear ? 6 : Vek2PI), 0.02);
    for (VekSurface* const surface : {thin, thick}) {
      const VekPCurve* const on = edge->GetCurveOn(surface);
      VekSurParam last;
      on->GetSurParam(on->GetEndLimit(), last);
      if (isNear) {
        // Bent, the curve ends at the very parameters that were given, on both surfaces: at the
        // shifted place on the thin cylinder and at the unshifted one on the thick.
        EXPECT_LE(last.DistanceTo(params[surface == thick].Get(1)), 1e-9);
      }
    }
  }
}

// What those need who go on from surface to surface: the way out of a start that leaves at once, and arcs to extend.
TEST(SurfaceSurfaceStarts, ServeWhoGoesOn) {
  const Model m;
  VekSurface* const wall = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), m.x, m.z));
  // The wall begins at x = 0, so the start at the origin lies on its border and the intersection
  // runs from there to x = 20.
  wall->SetLimits(VekSurLimits(0, -10, 20, 10, wall->GetParamReference()));
  VekSurface* const floor = m.Level(0);
  const auto up = VekIntersectionSignPositive, down = VekIntersectionSignNegative;
  int left = 0;
  for (const VekIntersectionSign sign : {up, down}) {
    const auto op = m.Create(wall, floor);
    Start(*op, wall, floor, {VekMathPoint(0, 0, 0)}, &sign);
    op->SetIntersectionSpec(Op::SpecInterOp, 0);
    op->Run();
    // One sign leads into the wall and gives a curve. The other leaves it at once and gives just
    // the point. Which is which is left open, and the count after the loop demands that it happens
    // for exactly one.
    EXPECT_EQ(op->GetNumberOfCurves() + op->GetNumberOfPoints(), 1);
    if (!op->NextPoint()) continue;
    ++left;
    double x[4], tangent[4];
    // The point comes with its four parameters and the direction in which a curve would have gone
    // on, enough to see that it crosses the border there.
    op->GetImplicitSystemStartPoint(x, tangent);
    EXPECT_TRUE(op->IsPointCrossingABorder(x, tangent));
  }
  EXPECT_EQ(left, 1);

  const auto op = m.Create(wall, floor);
  Start(*op, wall, floor, {VekMathPoint(5, 0, 0)}, &up);
  op->SetIntersectionSpec(Op::SpecExtrapol, -1);
  op->Run();
  ASSERT_TRUE(op->NextCurve());
  VekSurSurResultCurve* curve;
  op->GetCurveData(curve);
  // For this kind the points from which the curve was built are kept, with their parameters and
  // first and second derivatives.
  EXPECT_TRUE(curve->GetConstructionParams() && curve->GetConstructionPoints() &&
              curve->GetConstructionFirstDerivatives() && curve->GetConstructionSecondDerivatives());
  ASSERT_TRUE(op->GetEdgeCurve());
  // The section is a straight line, yet the curve on the first surface is a spline.
  EXPECT_TRUE(op->GetPCurve(0)->IsATypeOf(VekPSpline::kType));
}
