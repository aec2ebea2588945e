// What blends of several kinds ask.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekBlendKind.h"
#include "VekCircle.h"
#include "VekConnectComputer.h"
#include "VekConnectSupport.h"
#include "VekConnectUtilities.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekError.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekNearestOnSpine.h"
#include "VekNurbsCurve.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekSplineLaw.h"
#include "VekTolerance.h"
#include "VekUnicodeString.h"
#include "VekVariableFilletInit.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"

// Checks services that several kinds of blend share, from telling a line from a bent track to
// finding the nearest place on a spine and starting a variable fillet. Geometry comes from a model
// that a test builds for itself, and results are compared with values known from plain geometry or
// from dense sampling. The tests share no state, so their order does not matter. Where a test
// loops over a size s, lengths and tolerances scale with it, so that a limit which does not scale
// shows up at one of the sizes.
TEST(BlendServices, WithoutAToolThereIsNoBlend) {
  TestModel model;
  const VekConnectSupport supports[2];
  EXPECT_EQ(CreateConnectComputer(VekBlendSupports::SurfaceSurface, {model.factory, model.newest, supports, nullptr}),
            nullptr);
}

TEST(BlendServices, OnlyWhatRunsStraightOnIsALine) {
  // Points must advance in one direction and both end tangents must point that way; their length
  // does not matter, {3, 4} being as good as {0.6, 0.8}. The misses are small: 5.001 puts a point
  // about 0.0007 beside the line, and 0.8001 turns a tangent by about 0.00006. The points that
  // turn back all lie on one line, but the step from 3 to 2 goes backwards.
  const struct {
    const char* what;
    std::vector<double> x, y;
    double first[2], last[2];
    bool isLinear;
  } cases[] = {
      {"two points", {0, 3}, {0, 4}, {0.6, 0.8}, {3, 4}, true},
      {"many points", {1, 2, 5, 7}, {1, 2, 5, 7}, {1, 1}, {2, 2}, true},
      {"a point beside", {1, 2, 5, 7}, {1, 2, 5.001, 7}, {1, 1}, {1, 1}, false},
      {"leaves at an angle", {0, 3}, {0, 4}, {0.6, 0.8001}, {0.6, 0.8}, false},
      {"arrives at an angle", {0, 3}, {0, 4}, {0.6, 0.8}, {0.8, 0.6}, false},
      {"turns back", {0, 3, 2, 4}, {0, 0, 0, 0}, {1, 0}, {1, 0}, false},
      {"stands still", {0, 1e-7}, {0, 0}, {1, 0}, {1, 0}, false},
  };
  for (const double s : {1e-4, 1., 1e4})
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      VekMathSetOfPointsNDTwoTangents track(3);
      for (size_t k = 0; k < c.x.size(); ++k) {
        const double point[3] = {s * c.x[k], s * double(k * k), s * c.y[k]};  // nobody asks for the one in between
        track.AddPoint(point);
      }
      // Only columns 0 and 2 are asked about, in the points as in the tangents. The 9 in the
      // middle of each tangent would spoil the true cases if it were read.
      const int columns[2] = {0, 2};
      // Has to come before the tangents are set: without them even points in a straight row are no
      // line.
      EXPECT_FALSE(VekConnectUtilities::CleverIsLinear(track, 2, columns, VekTolerance(s)));  // without tangents
      const double first[3] = {c.first[0], 9, c.first[1]}, last[3] = {c.last[0], 9, c.last[1]};
      track.SetFirstTangent(first), track.SetLastTangent(last);
      EXPECT_EQ(VekConnectUtilities::CleverIsLinear(track, 2, columns, VekTolerance(s)), c.isLinear);
    }
}

// Where supports touch, the section stands across the way on: it cuts a round spine twice.
TEST(BlendServices, ASpineIsCutWhereSupportsTouch) {
  for (const double s : {1., 100.}) {
    TestModel model(s);
    const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    const auto createPipe = [&](const VekMathPoint& middle, const VekMathVector& along, const VekMathVector& across) {
      return model.factory->CreateCylinder(VekMathAxis(middle, across, z, along), 5 * s, -50 * s, 50 * s, 0, Vek2PI);
    };
    const VekMathPoint above(0, 0, 5 * s), origin;
    // The lying pipe rests on the plane along the x axis. The two pipes around the origin cross
    // each other and share the tangent plane z = 5s at the point above.
    VekSurface *const plane = model.factory->CreatePlane(VekMathPlane()), *const lying = createPipe(above, x, y),
                      *const alongX = createPipe(origin, x, y), *const alongY = createPipe(origin, y, x),
                      *const sphere = model.factory->CreateSphere(VekMathAxis(above, x, y, z), 5 * s);
    const double radius = 10 * s, whole = Vek2PI * radius;
    VekCurve* const round = model.factory->CreateCircle(radius, VekMathPlane(), 0, Vek2PI);
    VekCurve* const through = model.factory->CreateLine(VekMathPoint(-7 * s, 0, 0), VekMathPoint(9 * s, 0, 0));
    // The plane across the way, through the place, cuts the spine, and the crossing nearer to the
    // given parameter is taken. At x = 6s it cuts the circle where cos a = 0.6, so at lengths
    // 9.27s and 53.56s: from 1s the first is taken, from 56.5s the second. For x + y the plane is
    // x + y = 0, which cuts at 135°, or 0.375 of a turn. Without a way on, the contact itself is
    // sought on the spine, 7s from the start of the line; if the spine does not pass there, the
    // given parameter stays.
    const struct {
      const char* what;
      VekSurface *first, *second;
      VekMathPoint place;
      VekMathVector way;
      VekCurve* spine;
      double given, corrected;
    } cases[] = {
        {"along a line, one crossing", plane, lying, VekMathPoint(6 * s, 0, 0), x, round, 0.1 * radius,
         std::acos(0.6) * radius},
        {"the other one", plane, lying, VekMathPoint(6 * s, 0, 0), x, round, 0.9 * whole,
         whole - std::acos(0.6) * radius},
        {"two ways on", alongX, alongY, above, x + y, round, 0.3 * whole, 0.375 * whole},
        {"the other way", alongX, alongY, above, x - y, round, 0.2 * whole, 0.125 * whole},
        {"no way on", plane, sphere, origin, x, through, s, 7 * s},
        {"no way on, and no spine there", plane, sphere, origin, x, round, s, s},
        {"no contact", plane, alongX, VekMathPoint(0, 5 * s, 0), x, round, s, s},
    };
    const VekConnectUtilities utilities(model.factory, model.newest);
    VekLaw* const law = model.factory->CreateSplineLaw(2, std::array{0., 100 * s}.data(), std::array{s, s}.data());
    // In the last case the place lies on both supports, but they cross there at a right angle
    // instead of touching, so the parameter must stay at s.
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      const VekVariableFilletTool tool(model.newest, c.spine, law, law);
      // Holds u and v on the first support, u and v on the second, then the spine parameter, which
      // goes in as given and comes out corrected.
      double point[5] = {0, 0, 0, 0, c.given}, tangent[4];
      for (const int i : {0, 1}) {
        VekSurface* const surface = i == 0 ? c.first : c.second;
        VekSurParam place;
        ASSERT_TRUE(surface->InvertPoint(c.place, place));
        place.GetParams(point[2 * i], point[2 * i + 1]);
        VekMathVector Su, Sv;
        surface->EvalFirstDeriv(place, Su, Sv);
        // Splits the way into multiples of Su and Sv. Dividing by the squared norms is enough only
        // where the two are perpendicular, as on a plane or a cylinder; oblique parameters would
        // need a 2 by 2 system.
        tangent[2 * i] = c.way * Su / Su.SquareNorm(), tangent[2 * i + 1] = c.way * Sv / Sv.SquareNorm();
      }
      utilities.ComputeSpineParamAtPointingPoint(&tool, c.first, c.second, tangent, true, point);
      EXPECT_NEAR(point[4], c.corrected, 1e-3 * s);
    }
  }
}

TEST(BlendServices, CrossingsAndStretchesOfACurveOnASurface) {
  TestModel model;
  VekSurface* const plane = model.factory->CreatePlane(VekMathPlane());
  VekCurve* const flat = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(9, 0, 0));
  // The parameter is the length from (0, 0, 10) towards +y, so z = 0 is passed after a quarter and
  // three quarters of a turn, at 5π and 15π.
  VekCurve* const ring = model.factory->CreateCircle(
      10, VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1), VekMathVector(0, 1, 0)), 0, Vek2PI);
  const VekConnectUtilities utilities(model.factory, model.newest);
  VekRawColldouble params;
  // Starts at neither 0 nor 1, so the 0 expected below shows that the call sets it even when
  // nothing is confused.
  short confused = 5;
  utilities.ComputeCurveSurfaceCrossings(ring->GetLimits(), ring, plane, params, confused);
  EXPECT_EQ(confused, 0);
  ASSERT_EQ(params.Size(), 2);
  EXPECT_NEAR(params[1], 5 * VekPI, 1e-6);
  EXPECT_NEAR(params[2], 15 * VekPI, 1e-6);
  EXPECT_TRUE(VekConnectUtilities::IsParamInList(5 * VekPI + 0.09, params, 2, 0.1));
  // The count limits the search: 15π is the second entry, and only the first is looked at.
  EXPECT_FALSE(VekConnectUtilities::IsParamInList(15 * VekPI, params, 1, 0.1));
  // The list is not cleared, so the line, which lies in the plane, adds two entries to the two
  // crossings. They are sorted in: its end at 9 comes before 5π, about 15.7.
  utilities.ComputeCurveSurfaceCrossings(flat->GetLimits(), flat, plane, params, confused);
  EXPECT_EQ(confused, 1);
  EXPECT_EQ(params.Size(), 4);
  EXPECT_NEAR(params[2], 9, 1e-6);  // between the others
}

// On corners, in tight bends and on ends, none of many places is nearer.
TEST(BlendServices, TheNearestPlaceOfASpine) {
  constexpr int kPoints = 100, kPlaces = 2000;
  TestModel model;
  std::mt19937 random(7);
  std::uniform_real_distribution<double> anywhere(-30, 30);
  const auto pick = [&] { return VekMathPoint(anywhere(random), anywhere(random), anywhere(random) / 10); };
  VekMathSetOfPointsND places(3);
  std::vector<VekMathPoint> corners;
  for (int k = 0; k < 12; ++k) {
    double place[3];
    corners.push_back(pick());
    corners.back().GetCoord(place);
    places.AddPoint(place);
  }
  // Uneven knots make equal steps of the parameter unequal along the polyline. With 10 simple
  // inner knots, degree 1 takes 12 poles, one corner at each knot.
  const std::vector<double> knots = {0, 1, 2, 4, 5, 9, 10, 11, 12, 13, 14, 20};
  // The ellipse bends most sharply on its long axis, with a radius of 2² / 25 = 0.16. At a corner
  // or an end the way to the nearest place need not be perpendicular to the curve, so a search for
  // right angles alone would miss it.
  for (const VekCurve* const curve :
       {static_cast<VekCurve*>(model.factory->CreateEllipse(
            25, 2, VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0, Vek2PI)),
        static_cast<VekCurve*>(model.factory->CreateSpline(places)),
        static_cast<VekCurve*>(model.factory->CreateNurbsCurve(
            MakeKnots(1, knots, std::vector<int>(knots.size() - 2, 1)), 0,
            VekMathSetOfPoints(corners.data(), static_cast<int>(corners.size())), nullptr))}) {
    const VekBlendSide spine(curve);
    const VekCrvLimits limits = curve->GetLimits();
    const VekNearestOnSpine nearest(spine, limits);
    for (int n = 0; n < kPoints; ++n) {
      const VekMathVector point = pick() - VekMathPoint();
      double least = HUGE_VAL;
      // Samples, both ends included, bound the least distance only from above. The search may do
      // better but not worse, hence the one-sided comparison.
      for (int k = 0; k <= kPlaces; ++k) {
        const double at = std::lerp(limits.GetLowParam(), limits.GetHighParam(), double(k) / kPlaces);
        least = std::min(least, (spine.EvalPoint(&at) - point).Norm());
      }
      const double found = nearest.Find(point);
      EXPECT_LE((spine.EvalPoint(&found) - point).Norm(), least + 1e-9) << curve->IsA() << ": " << n;
    }
  }
}

// Between a floor and a cylinder that stands on it a ball touches both at its own radius from them. Of the places in a
// section, which goes through the axis, one lies inside the limits.
TEST(BlendServices, AVariableFilletStartsInAnySection) {
  for (const double s : {1., 100.}) {
    TestModel model(s);
    const double radius = 20 * s;
    VekSurface* const floor = model.factory->CreatePlane(VekMathPlane());
    VekSurface* const tower = model.factory->CreateCylinder(VekMathAxis(), radius, -50 * s, 50 * s, 0, Vek2PI);
    VekCurve* const spine = model.factory->CreateCircle(radius, VekMathPlane(), 0, Vek2PI);
    // The radius is 2s + 6s · turn, so 2.6s, 4.4s and 7.1s at the turns below.
    VekLaw* const sizes =
        model.factory->CreateSplineLaw(2, std::array{0., Vek2PI * radius}.data(), std::array{2 * s, 8 * s}.data());
    VekLaw* const mapping = model.factory->CreateSplineLaw(2, std::array{0., Vek2PI * radius}.data(),
                                                           std::array{0., Vek2PI * radius}.data());
    const VekVariableFilletTool tool(model.newest, spine, sizes, mapping);
    const VekSurLimits onFloor(-60 * s, -60 * s, 60 * s, 60 * s, floor->GetParamReference());
    for (const double turn : {0.1, 0.4, 0.85}) {
      const double place = turn * Vek2PI * radius, size = tool.GetRadiusFunction()->Eval(place);
      VekVariableFilletInit init(model.newest, VekBlendSide(floor, 1), onFloor, VekBlendSide(tower, 1),
                                 tower->GetLimits(), place, tool);
      init.Run();
      bool isFound = false;
      // A start holds u and v on the floor, then on the tower. At turn 0.1 the ball touches the
      // tower at height 2.6s and the floor at 22.6s from the axis. The height is the same across
      // the axis, so it is tested before such starts are skipped.
      for (int k = 0; k < init.GetInits().GetNumberOfPoints(); ++k) {
        const double* const x = init.GetInits()[k];
        const VekMathPoint contacts[2] = {floor->EvalPoint(floor->CreateParam(x[0], x[1])),
                                          tower->EvalPoint(tower->CreateParam(x[2], x[3]))};
        EXPECT_NEAR(contacts[1].GetZ(), size, 1e-6 * s);
        const VekMathPoint foot(std::cos(turn * Vek2PI) * (radius + size), std::sin(turn * Vek2PI) * (radius + size),
                                0);
        if (contacts[0].DistanceTo(foot) > 1e-6 * s) continue;  // in the same plane, on the other side of the axis
        isFound = true;
        // From a start that is off by s in three parameters the same solution must come back.
        double near[4] = {x[0] + s, x[1] - s, x[2] + s, x[3]};
        EXPECT_TRUE(init.Reconverge(near));
        for (int i = 0; i < 4; ++i) EXPECT_NEAR(near[i], x[i], 1e-6 * s);
      }
      // Without this, an empty list of starts, or one with the far side only, would pass.
      EXPECT_TRUE(isFound);
      EXPECT_LE(init.GetInits().GetNumberOfPoints(), 2);
    }
  }
}

TEST(BlendServices, ASpineEndsBesideThePointToReach) {
  TestModel model;
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  const VekConnectUtilities utilities(model.factory, model.newest);
  // The point cuts off what lies beyond it as seen from the start: from 20 the upper limit becomes
  // 70, from 70 the lower one becomes 20. A point 0.01 beside the spine still counts, one at a
  // distance of 1 does not.
  const struct {
    VekMathPoint end;
    double start, low, high;
  } cases[] = {
      {VekMathPoint(70, 0.01, 0), 20, 0, 70},
      {VekMathPoint(20, 0, 0), 70, 20, 100},
      {VekMathPoint(70, 0, 0), 70, 0, 100},  // it begins there
      {VekMathPoint(70, 1, 0), 20, 0, 100},  // the spine does not pass there
  };
  for (const auto& c : cases) {
    // Both intervals are narrowed in place, so each case needs new ones. The wider one keeps its
    // own end, -10 or 200, on the side that is not cut.
    VekMathInterval limits(0, 100), whole(-10, 200);
    utilities.InitializeSpineLimits(spine, c.end, c.start, limits, whole);
    EXPECT_NEAR(limits.GetMin(), c.low, 1e-9);
    EXPECT_NEAR(limits.GetMax(), c.high, 1e-9);
    EXPECT_NEAR(whole.GetMin(), c.low == 0 ? -10 : c.low, 1e-9);
    EXPECT_NEAR(whole.GetMax(), c.high == 100 ? 200 : c.high, 1e-9);
  }
}
