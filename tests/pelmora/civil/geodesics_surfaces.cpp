// Geodesics, circles and parallels against closed forms, and against an integration of another kind.

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "MakeKnots.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekBisect.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekKnotVector.h"
#include "VekMathAxis.h"
#include "VekMathGridOfPoints.h"
#include "VekMathNurbsBipar.h"
#include "VekMathPlane.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCircle.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTorus.h"
#include "pelmora/civil/VekGeodesic.h"
#include "pelmora/civil/VekGeodesicOperator.h"
#include "pelmora/factories/CivilFactories.h"
#include "pelmora/framework/VekFrFOpeInputError.h"

namespace {

struct Surfaces : testing::Test, TestModel {
  // What a shot leaves behind. The curve is used after the operation that made it is gone, so it
  // must not be one that dies with that operation.
  struct Shot {
    VekSurParam end;
    VekMathVector tangent;
    double length = -1;  // none
    VekPCurve* curve = nullptr;
  };
  // Asks for the geodesic to be run at once, so that its end and curves can be read straight away.
  // Lists count from 1. The curve stays null unless there is exactly one, and a length of -1 tells
  // that no geodesic was found.
  Shot Shoot(const VekSurface* surface, double u, double v, const VekMathVector& direction, double length) const {
    const VekSurParam start = surface->CreateParam(u, v);
    const std::unique_ptr<VekGeodesic> op(
        CreateGeodesicPointDir(factory, newest, surface, &start, &direction, length, VekSkillRunNow));
    Shot shot;
    op->GetEndPoint(shot.end, shot.tangent, shot.length);
    const VekListPtrVekPCurve curves = op->GetGeodesic();
    if (curves.Size() == 1) shot.curve = curves[1];
    return shot;
  }
  // The curve must run on the closed form, by its length.
  template <class Place>
  void CompareWith(const Shot& shot, const VekSurface* surface, double length, double accuracy, const Place& place) {
    // In a helper this assertion leaves only the helper; the test that called it goes on.
    ASSERT_TRUE(shot.curve);
    EXPECT_NEAR(shot.length, length, 1e-9);
    EXPECT_LE(surface->EvalPoint(shot.end).DistanceTo(place(length)), accuracy);
    const VekCrvLimits limits = shot.curve->GetLimits();
    for (int i = 0; i <= 50; ++i) {
      const double part = i / 50.0;
      // Equal parts of the parameter range are compared with equal parts of the length. This fails
      // not only when the curve leaves its path, but also when it runs along it unevenly.
      const VekMathPoint found = shot.curve->EvalPoint(
          shot.curve->CreateParam(limits.GetLowParam() + part * (limits.GetHighParam() - limits.GetLowParam())));
      EXPECT_LE(found.DistanceTo(place(part * length)), 1e-3) << i;
    }
  }
};

double GetLength(const VekCurve& curve) {
  const VekCrvLimits limits = curve.GetLimits();
  VekMathPoint last = curve.EvalPoint(limits.GetLow());
  double length = 0;
  for (int k = 1; k <= 1000; ++k) {
    const VekMathPoint next =
        curve.EvalPoint(curve.CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), k / 1000.0)));
    length += last.DistanceTo(next), last = next;
  }
  return length;
}

TEST_F(Surfaces, GeodesicsOfAPlaneAreLines) {
  const VekPlane* const plane =
      factory->CreatePlane(VekMathPlane(VekMathPoint(1, 2, 3), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)));
  const VekMathVector direction(0, 0.6, 0.8);
  const VekMathPoint start = plane->EvalPoint(plane->CreateParam(5, 7));
  // The direction is neither of unit length nor in the plane: its x part runs along the normal.
  // The wanted line shows that this part is dropped and that 250 is a true length, not a multiple
  // of the vector.
  const Shot shot = Shoot(plane, 5, 7, direction * 3 + VekMathVector(2, 0, 0), 250);  // partly out of the plane
  CompareWith(shot, plane, 250, 1e-9, [&](double s) { return start + direction * s; });
}

TEST_F(Surfaces, GeodesicsOfASphereAreGreatCircles) {
  const double radius = 40;
  const VekSphere* const sphere = factory->CreateSphere(VekMathAxis(), radius);
  // Counts the ways that were compared in full, since those that meet a border leave the loop
  // early. At least 10 of the 25 must get through, or the test would prove little.
  int whole = 0;
  for (const double latitude : {0.0, 0.314, 0.7, 1.5707, -1.2})
    for (const double angle : {0.0, 0.4, 1.2, 1.5707, 2.9}) {
      SCOPED_TRACE(testing::Message() << latitude << " " << angle);
      // The parameters of a sphere are not angles; the maps turn the angles used here into them.
      const VekSurParam start =
          sphere->CreateParam(sphere->GetMap(1).ToParameter(1.0), sphere->GetMap(2).ToParameter(latitude));
      VekMathVector normal;
      sphere->EvalNormal(start, normal);
      const VekMathPoint from = sphere->EvalPoint(start);
      const VekMathVector out = VekMathVector(VekMathPoint(), from) / radius;
      // With the outward direction of unit length, east and north complete a frame of unit vectors
      // at the start. A great circle is then out * cos(s / radius) + along * sin(s / radius),
      // times the radius.
      const VekMathVector east(-std::sin(1.0), std::cos(1.0), 0), north = out ^ east;
      const VekMathVector along = east * std::cos(angle) + north * std::sin(angle);
      const double length = 60;  // less than half way round: no seam is met on most ways
      const Shot shot = Shoot(sphere, start.GetParamU(), start.GetParamV(), along, length);
      if (shot.length < length - 1e-6) {  // the seam or a pole ends it
        VekSurLimits limits;
        sphere->GetLimits(limits);
        double u0, v0, u1, v1, u, v;
        limits.GetExtremities(u0, v0, u1, v1);
        shot.end.GetParams(u, v);
        // A shot that ends early must have ended for a reason: its end lies at one of the four
        // borders of the parameters.
        EXPECT_LE(std::min({u - u0, u1 - u, v - v0, v1 - v}), 1e-3);
        continue;
      }
      ++whole;
      CompareWith(shot, sphere, length, 1e-8, [&](double s) {
        return VekMathPoint() + (out * std::cos(s / radius) + along * std::sin(s / radius)) * radius;
      });
    }
  EXPECT_GE(whole, 10);
  // However far is asked for, the seam is met within a turn.
  const Shot far = Shoot(sphere, 30, 10, VekMathVector(-1, 2, 1), 1e15);
  EXPECT_GT(far.length, 0);
  EXPECT_LE(far.length, 2 * M_PI * radius);
}

// Ways that pass a pole on different sides end far apart in the parameters.
TEST_F(Surfaces, GeodesicCirclesGoRoundThePolesOfASphere) {
  const double radius = 40;
  const VekSphere* const sphere = factory->CreateSphere(VekMathAxis(), radius);
  // The poles lie at v = ±40 * pi / 2, about ±62.83. From v = 42.6817 the nearer one is 20.15
  // away, so a distance of 20.3853 passes it by a quarter of a unit. The last distance ends in the
  // pole itself.
  for (const auto& [u, v, distance] : {std::tuple(63.0591, -45.2437, 20.7681),
                                       {89.3787, 42.6817, 20.3853},
                                       {93.2547, 32.349, 30.5094},
                                       {93.2547, 32.349, radius * M_PI / 2 - 32.349}}) {  // through the pole
    SCOPED_TRACE(u);
    const VekSurParam centre = sphere->CreateParam(u, v);
    const std::unique_ptr<VekGeodesicOperator> op(
        CreateGeodesicCircle(factory, sphere, &centre, distance, nullptr, 0, 2 * M_PI, VekSkillRunNow));
    const VekListPtrVekPCurve curves = op->GetResult();
    ASSERT_GE(curves.Size(), 1);
    for (int i = 1; i <= curves.Size(); ++i) {
      const VekCrvLimits limits = curves[i]->GetLimits();
      for (int k = 0; k <= 40; ++k) {
        const double t = limits.GetLowParam() + (limits.GetHighParam() - limits.GetLowParam()) * k / 40;
        const double chord = curves[i]->EvalPoint(curves[i]->CreateParam(t)).DistanceTo(sphere->EvalPoint(centre));
        // Turns the straight distance between two points of the sphere into the length of the arc
        // between them: half the chord over the radius is the sine of half the angle.
        EXPECT_NEAR(2 * radius * std::asin(chord / (2 * radius)), distance, 1e-3) << i << " " << k;
      }
    }
  }
}

// A path along the border of two patches, into a pole, is led aside by nothing.
TEST_F(Surfaces, GeodesicCirclesCloseBehindTheCentre) {
  const double radius = 10, distance = 20;
  const VekSphere* const sphere = factory->CreateSphere(VekMathAxis(), radius);
  const VekSurLimits limits = sphere->GetLimits();
  const VekSurface* const free =
      VekMathNurbsBipar(sphere, &limits, sphere->GetToleranceObject()).ConvertToNurbsSurface(factory);
  // The centre lies on the equator, half way round from the seam. The distance of 20 is more than
  // the 15.7 from there to a pole, so the ways due north and south run over the poles and down the
  // far side.
  const VekSurParam centre = free->CreateParam(M_PI * radius, 0);
  const std::unique_ptr<VekGeodesicOperator> op(
      CreateGeodesicCircle(factory, free, &centre, distance, nullptr, 0, 2 * M_PI, VekSkillRunNow));
  const VekListPtrVekPCurve pieces = op->GetResult();
  double length = 0;
  for (int i = 1; i <= pieces.Size(); ++i) length += GetLength(*pieces[i]);
  // All points at an angle of 2 from the centre form a circle of radius 10 * sin(2), so the pieces
  // must add up to about 57.1, whether or not the result is cut.
  EXPECT_NEAR(length, 2 * M_PI * radius * std::sin(distance / radius), 0.01);
}

// Wherever a pipe begins, it unrolls to the same plane: circles and parallels are whole.
TEST_F(Surfaces, GeodesicCirclesAndParallelsGoOnOverSeams) {
  const auto measure = [](const VekListPtrVekPCurve& curves) {
    double length = 0;
    for (int i = 1; i <= curves.Size(); ++i) length += GetLength(*curves[i]);
    return length;
  };
  for (const double seam : {0., 0.2, 3.}) {
    SCOPED_TRACE(seam);
    const VekMathVector x(std::cos(seam), std::sin(seam), 0), z(0, 0, 1);
    VekSurface* const pipe = factory->CreateCylinder(VekMathAxis({}, x, z ^ x, z), 10, -60, 60, 0, 2 * M_PI);
    // The pipe is turned by the seam and the parameter turned back by as much, so the centre keeps
    // its place in space. With the seam at 3 it is 10 * (2 * pi - 3), about 32.8; with the seam at
    // 0 it lies on the seam itself.
    const VekSurParam centre = pipe->CreateParam(seam > 0 ? 10 * (2 * M_PI - seam) : 0, 0);
    // Half way round the pipe is 31.4. A circle of 5 stays on one side, while one of 40 overlaps
    // itself behind the pipe and must still have its full length, as on the unrolled plane. The
    // ends of the pipe at ±60 are out of its reach.
    for (const double distance : {5., 40.}) {
      const std::unique_ptr<VekGeodesicOperator> circle(
          CreateGeodesicCircle(factory, pipe, &centre, distance, nullptr, 0, 2 * M_PI, VekSkillRunNow));
      EXPECT_NEAR(measure(circle->GetResult()), 2 * M_PI * distance, 0.01);
      const VekPCurve* const line = factory->CreatePLine(centre, pipe->CreateParam(centre.GetParamU(), 30), pipe);
      for (const int side : {-1, 1}) {
        const std::unique_ptr<VekGeodesicOperator> parallel(
            CreateGeodesicParallel(factory, line, side * distance, VekSkillRunNow));
        EXPECT_NEAR(measure(parallel->GetResult()), 30, 1e-3);
      }
      // A groove that runs on over the seam, and began a turn before.
      const VekPCurve* const groove = factory->CreatePLine(pipe->CreateParam(-70, 0), pipe->CreateParam(10, 60), pipe);
      // The groove runs 80 round and 60 along, so it is 100 long and begins more than one turn of
      // 62.8 before the seam. A distance of 5 moves it by 4 along the pipe; the sign is the one
      // that leads its upper end down from the border, to 56, as otherwise a part would be
      // missing.
      const std::unique_ptr<VekGeodesicOperator> wall(CreateGeodesicParallel(factory, groove, -5, VekSkillRunNow));
      EXPECT_NEAR(measure(wall->GetResult()), 100, 1e-3);
    }
  }
  // The borders of offsets of rounded data stay a hundredth apart.
  VekSurface* const pipe = MakeSplineSurface(
      factory,
      [](double u, double v) {
        // Leaves out 0.0005 at both ends of the turn, which opens a gap of 0.01 at a radius of 10.
        // The centre below is about 1.3 from its edge, so a circle of 5 must get over the gap to
        // be whole.
        const double angle = std::lerp(0.0005, 2 * M_PI - 0.0005, u);
        return VekMathPoint(10 * std::cos(angle), 10 * std::sin(angle), 60 * v);
      },
      1, 1);
  const VekSurParam centre = pipe->CreateParam(0.98, 0.5);
  const std::unique_ptr<VekGeodesicOperator> circle(
      CreateGeodesicCircle(factory, pipe, &centre, 5, nullptr, 0, 2 * M_PI, VekSkillRunNow));
  EXPECT_NEAR(measure(circle->GetResult()), 10 * M_PI, 0.05);
}

// A tent of four hollow sides. Its ridges are alike, though one of them is the seam, and so are both sides of each.
TEST_F(Surfaces, CirclesAndParallelsLeaveRidgesOnBothSides) {
  // The ring holds the corners of a square, with the first repeated to close it; the profile holds
  // half the width and the height. Degree 1 round the ring gives a ridge at each whole u, and the
  // one at 0 is also the seam.
  const double ring[][2] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}, {1, 0}}, profile[][2] = {{30, 250}, {125, 75}, {220, 0}};
  VekMathGridOfPoints poles(5, 3);
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 3; ++j)
      poles(i, j) = VekMathPoint(profile[j][0] * ring[i][0], profile[j][0] * ring[i][1], profile[j][1]);
  VekSurface* const tent =
      factory->CreateNurbsSurface(MakeKnots(1, {0, 1, 2, 3, 4}), MakeKnots(2, {0, 1}), 0, poles, nullptr);
  const double radius = 30;
  const auto measure = [](VekGeodesicOperator* made) {
    const std::unique_ptr<VekGeodesicOperator> op(made);
    const VekListPtrVekPCurve curves = op->GetResult();
    double length = 0;
    for (int i = 1; i <= curves.Size(); ++i) length += GetLength(*curves[i]);
    return length;
  };
  double first = 0;
  for (const int ridge : {0, 1, 2}) {
    SCOPED_TRACE(ridge);
    const VekSurParam centre = tent->CreateParam(ridge, 0.6);
    EXPECT_NEAR(measure(CreateGeodesicCircle(factory, tent, &centre, radius, nullptr, 0, 2 * M_PI, VekSkillRunNow)),
                2 * M_PI * radius, 0.01);
    const VekPCurve* const line =
        factory->CreatePLine(tent->CreateParam(ridge, 0.2), tent->CreateParam(ridge, 0.9), tent);
    for (const int side : {-1, 1}) {
      const double length = measure(CreateGeodesicParallel(factory, line, side * radius, VekSkillRunNow));
      // The first parallel sets the length that the others must have. Nothing here knows its true
      // value, only that ridges and sides are alike; the lower bound of 200 rules out that all of
      // them are cut short in the same way.
      if (first == 0) first = length;
      EXPECT_GT(length, 200);
      EXPECT_NEAR(length, first, 0.01);
    }
  }
}

// It leaves a square at each side.
TEST_F(Surfaces, GeodesicCirclesMayGoRoundTheirCentreSeveralTimes) {
  constexpr int kTurns = 30;
  VekSurface* const square = factory->CreatePlane(VekMathPlane());
  square->SetLimits(VekSurLimits(-5, -5, 5, 5, square->GetParamReference()));
  const VekSurParam centre = square->CreateParam(0, 0);
  const std::unique_ptr<VekGeodesicOperator> circle(
      CreateGeodesicCircle(factory, square, &centre, 5.5, nullptr, 0, 2 * M_PI * kTurns, VekSkillRunNow));
  // The sides are 5 from the centre and the corners about 7.07, so a circle of 5.5 is inside near
  // the corners alone: four arcs a turn. It starts at angle 0, outside the square, so that no arc
  // is cut in two by the start.
  EXPECT_EQ(circle->GetResult().Size(), 4 * kTurns);
}

// Between two directions that are looked at, too.
TEST_F(Surfaces, GeodesicCirclesReachIntoCorners) {
  VekSurface* const square = factory->CreatePlane(VekMathPlane());
  square->SetLimits(VekSurLimits(-5, -5, 5, 5, square->GetParamReference()));
  const VekSurParam centre = square->CreateParam(0, 0);
  constexpr double kStart = 0.03;
  // A circle of 7 is just short of the corners at 7.07. Its four arcs are only about 0.02 wide in
  // angle, so directions taken at wide steps can miss them. The start of 0.03 shifts such steps
  // off the diagonals.
  const std::unique_ptr<VekGeodesicOperator> circle(
      CreateGeodesicCircle(factory, square, &centre, 7, nullptr, kStart, kStart + 2 * M_PI, VekSkillRunNow));
  EXPECT_EQ(circle->GetResult().Size(), 4);
}

// A circle round a corner of a sheet ends on its borders, where geodesics just stay on the sheet.
TEST_F(Surfaces, GeodesicCirclesRoundACornerAreWhole) {
  VekSurface* const square = factory->CreatePlane(VekMathPlane());
  square->SetLimits(VekSurLimits(-50, -50, 50, 50, square->GetParamReference()));
  const VekSurParam corner = square->CreateParam(-50, -50);
  for (const double distance : {0.01, 0.5, 40.}) {
    SCOPED_TRACE(distance);
    const std::unique_ptr<VekGeodesicOperator> circle(
        CreateGeodesicCircle(factory, square, &corner, distance, nullptr, 0, 2 * M_PI, VekSkillRunNow));
    const VekListPtrVekPCurve curves = circle->GetResult();
    ASSERT_EQ(curves.Size(), 1);
    // A whole turn is asked for, but a quarter of it lies on the sheet. The two ways along the
    // borders count as on it, so one piece of the full quarter must come back, even at a distance
    // of 0.01.
    EXPECT_NEAR(GetLength(*curves[1]), M_PI / 2 * distance, 1e-3);
  }
}

// Up the steps of a folded sheet, a geodesic is as long as it goes forwards and upwards.
TEST_F(Surfaces, GeodesicCirclesTurnSharplyAtFolds) {
  // Seen from the side, the sheet is a floor, a step 30 high and an upper floor. Its middle knots
  // make the parameter change its speed at the folds.
  const double profile[][2] = {{0, 0}, {40, 0}, {40, 30}, {90, 30}}, distance = 60;
  VekMathGridOfPoints poles(4, 2);
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(profile[i][0], 80 * j, profile[i][1]);
  const VekSurface* const sheet =
      factory->CreateNurbsSurface(MakeKnots(1, {0, 1000. / 3, 500, 1000}), MakeKnots(1, {0, 1000}), 0, poles, nullptr);
  // This is x = 65 on the upper floor and y = 76.49, close to the border at 80. Down to the lower
  // floor it is 25 to the edge and 30 down the step, so a distance of 60 crosses both folds and
  // ends 5 beyond.
  const VekSurParam centre = sheet->CreateParam(750, 956.125);
  const VekMathPoint from = sheet->EvalPoint(centre);
  const std::unique_ptr<VekGeodesicOperator> circle(
      CreateGeodesicCircle(factory, sheet, &centre, distance, nullptr, 0, 2 * M_PI, VekSkillRunNow));
  const VekListPtrVekPCurve curves = circle->GetResult();
  ASSERT_EQ(curves.Size(), 1);
  const VekCrvLimits limits = curves[1]->GetLimits();
  double off = 0;
  for (int i = 0; i <= 20000; ++i) {
    const double t = std::lerp(limits.GetLowParam(), limits.GetHighParam(), i / 20000.);
    const VekMathVector way(from, curves[1]->EvalPoint(curves[1]->CreateParam(t)));
    // On the unrolled sheet the way across is the change of x plus the change of height, as one of
    // them rests while the other moves. At the foot of the step this is -25 - 30 = -55, and the
    // length along the folds completes the distance.
    off = std::fmax(off, std::fabs(std::hypot(way[0] + way[2], way[1]) - distance));
  }
  EXPECT_LE(off, 1e-3);
}

// As a thread is wound on a reel.
TEST_F(Surfaces, GeodesicCirclesGoRoundAReelAsOftenAsTheyHaveTo) {
  // Unrolled, the ways to this circle lie in a narrow fan beside the direction round the reel. At
  // the angle 0.01 a thread of 1100 turns climbs only about 69 of the 1000 that are there, so none
  // of them leaves the reel.
  constexpr double kRadius = 1, kTurns = 1100, kLeast = 0.001, kMost = 0.01;  // angles to the circles of the reel
  VekSurface* const reel = factory->CreateCylinder(VekMathAxis(), kRadius, -1000, 1000, 0, 2 * M_PI);
  const VekSurParam centre = reel->CreateParam(3, 0);
  const double distance = 2 * M_PI * kRadius * kTurns;
  const std::unique_ptr<VekGeodesicOperator> circle(
      CreateGeodesicCircle(factory, reel, &centre, distance, nullptr, kLeast, kMost, VekSkillRunNow));
  const VekListPtrVekPCurve curves = circle->GetResult();
  ASSERT_EQ(curves.Size(), 1);
  // The arc spans the angle 0.009 at a distance of about 6912, which makes some 62.2, though it
  // runs round a reel of radius 1.
  EXPECT_NEAR(GetLength(*curves[1]), distance * (kMost - kLeast), 0.01);
}

// Up a meridian of a dome that is a turned arc, however large it is, and into the tips of cones.
TEST_F(Surfaces, GeodesicsRunStraightIntoPoles) {
  const VekMathVector up(0, 0, 1);
  VekSurParam start;
  for (const double radius : {40., 6000.})
    for (const double turn : {0.8, 2.3}) {
      SCOPED_TRACE(radius);
      const VekMathVector out(std::cos(turn), std::sin(turn), 0);
      VekCurve* const arc = factory->CreateCircle(
          radius, VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)), 0, M_PI / 2);
      const VekSurface* const dome =
          factory->CreateRevolutionSurface(arc, arc->GetLimits(), VekMathAxis(), 0, 2 * M_PI);
      // The start is at the foot of the dome, at an angle that is no border of it. Inverting a
      // point in space finds its parameters without any knowledge of how the surface counts them.
      ASSERT_TRUE(dome->InvertPoint(VekMathPoint() + out * radius, dome->GetLimits(), start));
      // Twice as much is asked for as there is: from the foot to the pole it is radius * pi / 2.
      // The shot must end in the pole with that length, pointing inwards, against out.
      const Shot shot = Shoot(dome, start.GetParamU(), start.GetParamV(), up, 3 * radius);
      EXPECT_NEAR(shot.tangent * out, -1, 1e-3);
      CompareWith(shot, dome, radius * M_PI / 2, 1e-6, [&](double s) {
        return VekMathPoint() + out * (radius * std::cos(s / radius)) + up * (radius * std::sin(s / radius));
      });
    }
  const VekMathVector out(std::cos(2.3), std::sin(2.3), 0);
  const VekCone* const cone = factory->CreateCone(VekMathAxis(), 0, M_PI / 4, 0, 2 * M_PI, 0, 50);
  ASSERT_TRUE(cone->InvertPoint(VekMathPoint() + (out + up) * 20, cone->GetLimits(), start));
  // The start is 20 out and 20 up from the tip, so the way is 20 * sqrt(2), about 28.3, of the
  // 1000 that are asked for.
  const double length = 20 * std::sqrt(2);
  CompareWith(Shoot(cone, start.GetParamU(), start.GetParamV(), -out - up, 1000), cone, length, 1e-6,
              [&](double s) { return VekMathPoint() + (out + up) * (20 * (1 - s / length)); });
}

// From the top of a dome that is a turned arc: its ribs, and the ring at a distance.
TEST_F(Surfaces, GeodesicsLeavePoles) {
  const double radius = 40, length = 30;
  VekCurve* const arc = factory->CreateCircle(
      radius, VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)), 0, M_PI / 2);
  const VekSurface* const dome = factory->CreateRevolutionSurface(arc, arc->GetLimits(), VekMathAxis(), 0, 2 * M_PI);
  // The profile ends at the axis, so the top is the upper limit of u with any v; 7 is a mere
  // choice. The direction alone decides which rib is followed.
  const VekSurParam top = dome->CreateParam(dome->GetLimits().GetHigh().GetParamU(), 7);
  for (const double turn : {0.0, 2.3, -0.5}) {
    SCOPED_TRACE(turn);
    const VekMathVector out(std::cos(turn), std::sin(turn), 0), up(0, 0, 1);
    CompareWith(Shoot(dome, top.GetParamU(), top.GetParamV(), out, length), dome, length, 1e-6, [&](double s) {
      return VekMathPoint() + out * (radius * std::sin(s / radius)) + up * (radius * std::cos(s / radius));
    });
  }
  // At the top straight up is the normal. Nothing of it lies in the surface, so there is no way to
  // go and the length says none.
  EXPECT_EQ(Shoot(dome, top.GetParamU(), top.GetParamV(), VekMathVector(0, 0, 1), length).length, -1);
  // A place that was computed lies a little beside the top: there it is no matter on which meridian.
  EXPECT_NEAR(Shoot(dome, top.GetParamU() - 1e-7, top.GetParamV(), VekMathVector(1, -1, 0), length).length, length,
              1e-9);

  const std::unique_ptr<VekGeodesicOperator> op(
      CreateGeodesicCircle(factory, dome, &top, length, nullptr, 0, 2 * M_PI, VekSkillRunNow));
  const VekListPtrVekPCurve ring = op->GetResult();
  double around = 0;
  for (int i = 1; i <= ring.Size(); ++i) {
    const VekCrvLimits limits = ring[i]->GetLimits();
    VekMathPoint last;
    for (int k = 0; k <= 1000; ++k) {
      VekCrvParam at;
      at.SetParam(k / 1000.0, limits);
      const VekMathPoint place = ring[i]->EvalPoint(at);
      // After 30 on a radius of 40 the angle from the top is 0.75. The ring then lies at the
      // height 40 * cos(0.75), about 29.3, and is about 171.3 long.
      EXPECT_NEAR(place[2], radius * std::cos(length / radius), 1e-3);
      if (k > 0) around += place.DistanceTo(last);
      last = place;
    }
  }
  EXPECT_NEAR(around, 2 * M_PI * radius * std::sin(length / radius), 0.01);
}

// No plane holds all ways out of a tip: that of a steep cone, and the corner of a sail, which is bent. Sails of other
// programs may have a hair of an edge there.
TEST_F(Surfaces, CirclesGoRoundTips) {
  const double height = 100, radius = 30, slope = 1.2;
  VekMathGridOfPoints upwards(3, 2), across(2, 3);
  const VekMathVector ways[] = {{1, 0, 1}, {1, 1, 1}, {0, 1, 1}};
  for (int i = 0; i < 3; ++i) {
    // The same sail is described twice with the parameters exchanged, so that the tip is a border
    // of v in one surface and of u in the other.
    across(1, i) = upwards(i, 1) = VekMathPoint() + ways[i] * height;
    upwards(i, 0) = VekMathPoint(1e-5 * i, 0, 0);
  }
  const VekKnotVector bent = MakeKnots(2, {0, 1}), straight = MakeKnots(1, {0, 1});
  const struct {
    const VekSurface* surface;
    double angle;  // round the tip, on the surface
  } cases[] = {{factory->CreateCone(VekMathAxis(), 0, slope, 0, 2 * M_PI, 0, height), 2 * M_PI * std::cos(slope)},
               {factory->CreateNurbsSurface(bent, straight, 0, upwards, nullptr), 1.1286257},
               {factory->CreateNurbsSurface(straight, bent, 0, across, nullptr), 1.1286257}};
  for (const auto& [surface, angle] : cases) {
    const VekSurParam tip = surface->GetLimits().GetLow();
    const std::unique_ptr<VekGeodesicOperator> op(
        CreateGeodesicCircle(factory, surface, &tip, radius, nullptr, 0, 2 * M_PI, VekSkillRunNow));
    const VekListPtrVekPCurve round = op->GetResult();
    ASSERT_EQ(round.Size(), 1);
    EXPECT_NEAR(GetLength(*round[1]), radius * angle, 1e-3);
    // The ways out of these tips are straight lines, so the distance in space is that on the
    // surface as well.
    EXPECT_NEAR(round[1]->EvalPoint(round[1]->GetStartLimit()).DistanceTo(VekMathPoint()), radius, 1e-3);
  }
}

// However large it is, and however it is turned.
TEST_F(Surfaces, GeodesicsFollowTheSeamOfADome) {
  const double radius = 5000, length = 6000;
  for (int turn = 0; turn < 10; ++turn) {
    // Turning the axes gives them coordinates that cannot be held exactly. The start and the
    // direction are then a rounding error beside the seam, to one side or the other.
    const double a = 0.7 * turn, b = 1.1 * turn;
    const VekMathVector x(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), -std::sin(b)),
        y(-std::sin(a), std::cos(a), 0), z = x ^ y;
    const VekMathPoint middle(10, -3, 5);
    // Runs from the top of the dome, at middle + z * radius, to its foot on the side of -x. The
    // top is therefore the lower limit of u, and -x is the direction of the seam.
    VekCurve* const arc = factory->CreateCircle(radius, VekMathPlane(middle, x, z), M_PI / 2, M_PI);
    const VekSurface* const dome =
        factory->CreateRevolutionSurface(arc, arc->GetLimits(), VekMathAxis(middle, x, y, z), 0, 2 * M_PI);
    const double top = dome->GetLimits().GetLow().GetParamU();
    // The seam has two places in the parameters, one at each limit of v. From both the shot must
    // run its 6000 of the 7854 to the foot, where ending at the seam would leave it shorter.
    for (const double v : {0.0, dome->GetLimits().GetHigh().GetParamV()})
      EXPECT_NEAR(Shoot(dome, top, v, -x, length).length, length, 1e-6) << turn;
  }
}

TEST_F(Surfaces, GeodesicsOfCylindersAndConesUnroll) {
  const double radius = 30;
  const VekCylinder* const cylinder = factory->CreateCylinder(VekMathAxis(), radius, -200, 200, 0, 2 * M_PI);
  const double start = 0.5;
  const auto onCylinder = [&](double a, double z) {
    return VekMathPoint(radius * std::cos(a), radius * std::sin(a), z);
  };
  VekSurParam place;
  ASSERT_TRUE(cylinder->InvertPoint(onCylinder(start, 10), cylinder->GetLimits(), place));
  // Six tenths of each step go round the cylinder and eight along it. After 120 the shot has risen
  // from 10 to 106 and turned from 0.5 to 2.9, so it meets neither an end nor the seam.
  const VekMathVector along(-std::sin(start) * 0.6, std::cos(start) * 0.6, 0.8);
  CompareWith(Shoot(cylinder, place.GetParamU(), place.GetParamV(), along, 120), cylinder, 120, 1e-6,
              [&](double s) { return onCylinder(start + 0.6 * s / radius, 10 + 0.8 * s); });

  // Unrolled, a cone is a sector: its angle is that around the axis times the sine of the opening.
  const double opening = 0.5, sine = std::sin(opening);
  const VekCone* const cone = factory->CreateCone(VekMathAxis(), 20, M_PI / 2 - opening, 0, 2 * M_PI, 0, 300);
  const auto onCone = [&](const VekMathPoint& apex, double angle, double distance, double sense) {
    return apex + VekMathVector(std::cos(angle) * sine, std::sin(angle) * sine, sense * std::cos(opening)) * distance;
  };
  const VekMathPoint low = cone->EvalPoint(cone->GetLimits().GetLow()),
                     high = cone->EvalPoint(cone->GetLimits().GetHigh());
  // Read from two points of the cone itself, this is 1 if it widens upwards and -1 if it widens
  // downwards. The apex then follows from the radius and height of the lower limit, without
  // relying on how the factory places a cone.
  const double sense = (std::hypot(high[0], high[1]) > std::hypot(low[0], low[1])) == (high[2] > low[2]) ? 1 : -1;
  const VekMathPoint apex(0, 0, low[2] - sense * std::hypot(low[0], low[1]) / std::tan(opening));
  const double distance = 120, angle = 1;
  const VekMathPoint from = onCone(apex, angle, distance, sense);
  ASSERT_TRUE(cone->InvertPoint(from, cone->GetLimits(), place));
  const VekMathVector up = VekMathVector(apex, from) / distance, round(-std::sin(angle), std::cos(angle), 0);
  const double c = std::cos(1.1), s1 = std::sin(1.1);
  CompareWith(Shoot(cone, place.GetParamU(), place.GetParamV(), up * c + round * s1, 90), cone, 90, 1e-6,
              [&](double s) {
                // On the unrolled sector the shot is a straight line from (distance, 0). After 90
                // it is at about (160.8, 80.2), which is 179.7 from the apex at the angle 0.463;
                // divided by the sine 0.479 that is a turn of 0.965 round the axis.
                const double x = distance + s * c, y = s * s1;
                return onCone(apex, angle + std::atan2(y, x) / sine, std::hypot(x, y), sense);
              });
}

// The meridian at which a rounding ends, and the border of a flat sheet: straight on, however the part is turned.
TEST_F(Surfaces, GeodesicsFollowBorders) {
  for (int turn = 0; turn < 10; ++turn) {
    const double a = 0.7 * turn, b = 1.1 * turn;
    const VekMathVector x(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), -std::sin(b)),
        y(-std::sin(a), std::cos(a), 0), z = x ^ y;
    VekMathGridOfPoints poles(4, 4);
    for (int i = 0; i < 4; ++i)
      for (int j = 0; j < 4; ++j) poles(i, j) = VekMathPoint() + 10. * i * x + 10. * j * y;
    const VekKnotVector knots = MakeKnots(3, {0, 30});
    for (const VekSurface* const surface :
         {static_cast<VekSurface*>(
              factory->CreateTorus(VekMathAxis(VekMathPoint(), x, y, z), 15, 0, 1.5 * M_PI, 5, M_PI, 1.5 * M_PI)),
          static_cast<VekSurface*>(factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr))}) {
      double low[2], high[2];
      surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
      // Both borders of u are followed in the direction of v. A way that rounding led over the
      // border would end there and come back too short.
      for (const double u : {low[0], high[0]}) {
        // Starts a tenth inside and leaves a tenth at the end, so the other borders do not stop
        // it: on the flat sheet it runs from 3 to 27 of 30.
        const double v = std::lerp(low[1], high[1], 0.1), length = 0.8 * (high[1] - low[1]);
        VekMathVector Su, Sv;
        surface->EvalFirstDeriv(surface->CreateParam(u, v), Su, Sv);
        EXPECT_NEAR(Shoot(surface, u, v, Sv, length).length, length, 1e-3) << turn;
      }
    }
  }
}

// u, v and their changes, by the classical rule in fine steps.
struct FineShot {
  const VekSurface& surface;
  // The place u, v and its change u', v' for each unit of length.
  double at[4];

  // Finds the change of u and v that moves along the given direction. The products with Su and Sv
  // give two linear equations, in which a part along the normal drops out. D is zero where Su and
  // Sv are parallel or vanish, so it must not start in a pole. Scaling to speed 1 makes the walk
  // count in true length.
  FineShot(const VekSurface& surface, double u, double v, const VekMathVector& direction)
      : surface(surface), at{u, v, 0, 0} {
    VekMathVector Su, Sv;
    surface.EvalFirstDeriv(surface.CreateParam(u, v), Su, Sv);
    const double E = Su * Su, F = Su * Sv, G = Sv * Sv, p = direction * Su, q = direction * Sv, D = E * G - F * F;
    at[2] = (G * p - F * q) / D, at[3] = (E * q - F * p) / D;
    const double speed = (Su * at[2] + Sv * at[3]).Norm();
    at[2] /= speed, at[3] /= speed;
  }
  // A geodesic bends only along the normal. The bend that u' and v' cause on the surface must
  // therefore be cancelled in the tangent plane by u'' and v'', which solve the same two equations
  // as the start, with the sign changed.
  void Change(const double* x, double* dx) const {
    const VekSurParam place = surface.CreateParam(x[0], x[1]);
    VekMathVector Su, Sv, Suu, Suv, Svv;
    surface.EvalFirstDeriv(place, Su, Sv);
    surface.EvalSecondDeriv(place, Suu, Suv, Svv);
    const VekMathVector bend = Suu * (x[2] * x[2]) + Suv * (2 * x[2] * x[3]) + Svv * (x[3] * x[3]);
    const double E = Su * Su, F = Su * Sv, G = Sv * Sv, p = bend * Su, q = bend * Sv, D = E * G - F * F;
    dx[0] = x[2], dx[1] = x[3], dx[2] = -(G * p - F * q) / D, dx[3] = -(E * q - F * p) / D;
  }
  // Goes on from where the last walk ended, so calling it ten times with a tenth of the length
  // gives ten places on one path.
  void Walk(double length, int steps) {
    const double h = length / steps;
    for (int i = 0; i < steps; ++i) {
      double k[4][4], x[4];
      for (int j = 0; j < 4; ++j) {
        // The four slopes are taken at the start, twice at the middle and at the end of a step.
        // Each is reached with the slope before it; the first has none and must not look at k[-1].
        const double part = j == 0 ? 0 : j == 3 ? h : h / 2;
        for (int c = 0; c < 4; ++c) x[c] = at[c] + (j > 0 ? part * k[j - 1][c] : 0);
        Change(x, k[j]);
      }
      for (int c = 0; c < 4; ++c) at[c] += h / 6 * (k[0][c] + 2 * k[1][c] + 2 * k[2][c] + k[3][c]);
    }
  }
  VekMathPoint Get() const { return surface.EvalPoint(surface.CreateParam(at[0], at[1])); }
};

// Waves some 8 high over a square of 100 by 100, for u and v from 0 to 1.
VekMathPoint Hills(double u, double v) {
  return {100 * u, 100 * v, 8 * std::sin(5 * u + 1) * std::cos(4 * v) + 6 * u * v};
}

// Of many patches, with knots of the size of the model and from 0 to 1.
TEST_F(Surfaces, GeodesicsOfFreeFormsFollowAFineIntegration) {
  // The same hills are made with parameters up to 100 and up to 1. Starts are scaled along, so the
  // shots are the same in space and a tolerance applied to the parameters as if they were lengths
  // would show.
  for (const double size : {100.0, 1.0}) {
    const VekSurface* const surface = MakeSplineSurface(factory, Hills, size, size);
    for (const double angle : {0.2, 0.9, 1.4}) {
      SCOPED_TRACE(testing::Message() << size << " " << angle);
      const VekMathVector direction(std::cos(angle), std::sin(angle), 0);
      const double u = 0.1 * size, v = 0.05 * size, length = 70;
      const Shot shot = Shoot(surface, u, v, direction, length);
      ASSERT_TRUE(shot.curve);
      FineShot fine(*surface, u, v, direction);
      const VekCrvLimits limits = shot.curve->GetLimits();
      for (int i = 1; i <= 10; ++i) {
        fine.Walk(length / 10, 2000);
        const double t = limits.GetLowParam() + i / 10.0 * (limits.GetHighParam() - limits.GetLowParam());
        EXPECT_LE(shot.curve->EvalPoint(shot.curve->CreateParam(t)).DistanceTo(fine.Get()), 1e-3) << i;
      }
      EXPECT_LE(surface->EvalPoint(shot.end).DistanceTo(fine.Get()), 1e-4);
    }
    // It ends where the surface does.
    const Shot shot = Shoot(surface, 0.5 * size, 0.5 * size, VekMathVector(1, 0, 0), 500);
    // From the middle about 50 remain in the plan, a little more over the waves, so the shot must
    // stop at the border of u long before 500.
    EXPECT_NEAR(shot.end.GetParamU(), size, 1e-9 * size);
    EXPECT_LT(shot.length, 100);
    ASSERT_TRUE(shot.curve);
  }
}

// Over a fold a geodesic runs as on the flat sheet.
TEST_F(Surfaces, GeodesicsRunOnOverAFold) {
  VekMathGridOfPoints poles(3, 2);
  for (int j = 0; j < 2; ++j) {
    poles(0, j) = VekMathPoint(0, 30 * j, 0);
    poles(1, j) = VekMathPoint(10, 30 * j, 0);
    poles(2, j) = VekMathPoint(10, 30 * j, 10);
  }
  // The flat part takes one unit of u for 10 and the upright part two. The derivative thus changes
  // in both direction and size at the fold.
  const VekSurface* const sheet =
      factory->CreateNurbsSurface(MakeKnots(1, {0, 1, 3}), MakeKnots(1, {0, 1}), 0, poles, nullptr);
  CompareWith(Shoot(sheet, 0.5, 0.1, VekMathVector(0.8, 0.6, 0), 12), sheet, 12, 1e-7, [](double s) {
    const double x = 5 + 0.8 * s, y = 3 + 0.6 * s;
    // The shot starts at (5, 3) and meets the fold after 6.25. What x would have gone beyond 10
    // becomes height: after 12 it is at 4.6 up the wall and y = 10.2.
    return x < 10 ? VekMathPoint(x, y, 0) : VekMathPoint(10, y, x - 10);
  });
}

TEST_F(Surfaces, CirclesKeepTheirDistance) {
  const double radius = 40;
  const VekSphere* const sphere = factory->CreateSphere(VekMathAxis(), radius);
  const VekSurParam centre =
      sphere->CreateParam(sphere->GetMap(1).ToParameter(3.0), sphere->GetMap(2).ToParameter(0.3));
  const VekMathVector out = VekMathVector(VekMathPoint(), sphere->EvalPoint(centre)) / radius;
  std::unique_ptr<VekGeodesicOperator> op(
      CreateGeodesicCircle(factory, sphere, &centre, 25, nullptr, 0, 2 * M_PI, VekSkillRunNow));
  const VekListPtrVekPCurve round = op->GetResult();
  ASSERT_EQ(round.Size(), 1);
  const auto walk = [](const VekPCurve* curve, const auto& visit) {
    const VekCrvLimits limits = curve->GetLimits();
    for (int i = 0; i <= 100; ++i)
      visit(curve->EvalPoint(
          curve->CreateParam(limits.GetLowParam() + i / 100.0 * (limits.GetHighParam() - limits.GetLowParam()))));
  };
  walk(round[1], [&](const VekMathPoint& point) {
    const VekMathVector arm(VekMathPoint(), point);
    // The angle from cross and dot product is exact for small and wide angles alike, where an arc
    // cosine loses digits near its ends. Times the radius it is the distance along the sphere.
    EXPECT_NEAR(std::atan2((out ^ arm).Norm(), out * arm) * radius, 25, 1e-3);
  });

  // On a free form: where single geodesics end.
  const VekSurface* const hills = MakeSplineSurface(factory, Hills, 1, 1);
  const VekSurParam middle = hills->CreateParam(0.4, 0.5);
  const VekMathVector first(1, 0, 0);
  op.reset(CreateGeodesicCircle(factory, hills, &middle, 30, &first, 0, 1.5, VekSkillRunNow));
  const VekListPtrVekPCurve part = op->GetResult();
  ASSERT_EQ(part.Size(), 1);
  VekMathVector normal;
  hills->EvalNormal(middle, normal);
  // Brings the first direction into the tangent plane, as the angles of the circle count from
  // there. Turning it about the normal below must have the same sense as the operator, or the
  // single geodesics end elsewhere.
  VekMathVector a = first - normal * (first * normal);
  a.Normalize();
  for (const double angle : {0.0, 0.4, 1.1, 1.5}) {
    FineShot fine(*hills, 0.4, 0.5, a * std::cos(angle) + (normal ^ a) * std::sin(angle));
    fine.Walk(30, 5000);
    double nearest = 1e9;
    const VekCrvLimits limits = part[1]->GetLimits();
    // It is not known which parameter belongs to which angle, so the nearest of many points is
    // taken. The arc is about 45 long and its points lie some 0.00045 apart, which is fine enough
    // for 1e-3.
    for (int i = 0; i <= 100000; ++i)
      nearest = std::min(
          nearest, part[1]
                       ->EvalPoint(part[1]->CreateParam(limits.GetLowParam() +
                                                        i / 100000.0 * (limits.GetHighParam() - limits.GetLowParam())))
                       .DistanceTo(fine.Get()));
    EXPECT_LE(nearest, 1e-3) << angle;
  }

  // Too wide for the surface: what is there comes in pieces.
  op.reset(CreateGeodesicCircle(factory, hills, &middle, 52, &first, 0, 2 * M_PI, VekSkillRunNow));
  EXPECT_GE(op->GetResult().Size(), 2);
}

// Hills of degree 2 whose poles step between the heights 0, 10 and 20. Their patches meet at 30 in
// both parameters, where the second derivatives jump and with them the first ones of an offset.
static const VekSurface* CreateOffsetHills(VekGeoFactory* factory, double distance) {
  VekMathGridOfPoints poles(4, 4);
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 4; ++j) poles(i, j) = VekMathPoint(20 * i, 20 * j, 10 * ((i + 2 * j) % 3));
  const VekKnotVector knots = MakeKnots(2, {0, 30, 60});
  VekSurface* const hills = factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateOffsetSurface(distance, hills,
                                                                                            hills->GetLimits());
}

// Where patches meet, the derivatives of an offset leap. A geodesic leaves such a place in the direction that was
// given.
TEST_F(Surfaces, GeodesicsStartWherePatchesMeet) {
  const VekSurface* const offset = CreateOffsetHills(factory, 2);
  VekMathVector along, across, normal;
  const VekSurParam middle = offset->CreateParam(30, 30);
  offset->EvalFirstDeriv(middle, along, across), offset->EvalNormal(middle, normal);
  along.Normalize();
  for (int i = 0; i < 12; ++i) {
    // Goes round the normal in steps of one radian, so the directions do not repeat and, after the
    // first, do not run along the border of a patch.
    const VekMathVector direction = along * std::cos(i) + (normal ^ along) * std::sin(i);
    const Shot shot = Shoot(offset, 30, 30, direction, 0.1);
    // On so short a way the bend of the surface hardly counts, so the end must lie almost straight
    // ahead. A direction worked out with the derivatives of a wrong patch would miss it.
    EXPECT_LE(offset->EvalPoint(shot.end).DistanceTo(offset->EvalPoint(middle) + direction * 0.1), 1e-3) << i;
  }

  // Down both sides of a steep tent.
  VekMathGridOfPoints poles(3, 2);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(30 * (i - 1), 100 * j, i == 1 ? 50 : 0);
  const VekSurface* const tent =
      factory->CreateNurbsSurface(MakeKnots(1, {0, 1, 2}), MakeKnots(1, {0, 1}), 0, poles, nullptr);
  for (const int side : {-1, 1}) {
    // Lies exactly in the side it leads to, whose slope is 50 down for 30 across. The start is on
    // the ridge at (0, 50, 50), and the end is wanted on the straight line, since 40 does not
    // reach the foot.
    VekMathVector down(30 * side, 20, -50);
    down.Normalize();
    const Shot shot = Shoot(tent, 1, 0.5, down, 40);
    EXPECT_LE(tent->EvalPoint(shot.end).DistanceTo(VekMathPoint(0, 50, 50) + down * 40), 1e-6) << side;
  }
}

// An offset that is too wide for its hills turns back in folds. No geodesic crosses them, and what is told lies on the
// surface.
TEST_F(Surfaces, CirclesEndAtFolds) {
  const VekSurface* const offset = CreateOffsetHills(factory, -25);
  const double distance = 12;
  const VekSurParam centre = offset->CreateParam(15, 32);
  const std::unique_ptr<VekGeodesicOperator> op(
      CreateGeodesicCircle(factory, offset, &centre, distance, nullptr, 0, 2 * M_PI, VekSkillRunNow));
  const VekListPtrVekPCurve pieces = op->GetResult();
  double length = 0;
  for (int i = 1; i <= pieces.Size(); ++i) length += GetLength(*pieces[i]);
  // No closed form is at hand, so the sum is only bounded. It must be less than a whole circle on
  // a plane, about 75.4, as the folds cut parts away, and still more than 12.
  EXPECT_GT(length, distance);
  EXPECT_LT(length, 2 * M_PI * distance);
}

// Beside the line where an offset surface turns back, its parameters are passed at any speed, however they run.
TEST_F(Surfaces, CirclesEndWhereAnOffsetTurnsBack) {
  constexpr double kRadius = 8;
  for (const double slant : {0., 0.2}) {
    const auto getPlace = [&](double u, double v) {
      // The bottom of the gutter has a radius of curvature of 10, less than the offset of 12, so
      // the offset folds over near x = 0. The slant shears the lines of the parameters, so that
      // they no longer cross at right angles.
      const double x = 40 * u - 20;
      return VekMathPoint(x, 40 * v + slant * x, x * x / 20);
    };
    VekSurface* const gutter = MakeSplineSurface(factory, getPlace, 40, 40);
    const VekSurface* const offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateOffsetSurface(
        12, gutter, gutter->GetLimits());
    const VekSurParam centre = offset->CreateParam(32, 20);
    const VekMathPoint middle = offset->EvalPoint(centre);
    const std::unique_ptr<VekGeodesicOperator> circle(
        CreateGeodesicCircle(factory, offset, &centre, kRadius, nullptr, 0, 2 * M_PI, VekSkillRunNow));
    const VekListPtrVekPCurve pieces = circle->GetResult();
    EXPECT_GT(pieces.Size(), 0);
    for (int i = 1; i <= pieces.Size(); ++i)
      for (int k = 0; k <= 100; ++k) {
        VekCrvParam at;
        at.SetParam(k / 100., pieces[i]->GetLimits());
        // A straight line is never longer than a way on the surface. Each point told must thus lie
        // within the radius, a rule that holds without knowing the true shape of the circle.
        EXPECT_LE(pieces[i]->EvalPoint(at).DistanceTo(middle), kRadius + 1e-3) << slant;
      }
  }
}

// Geodesics that pass the peak of a roof on different sides cross behind it: there one stretch ends and another starts.
TEST_F(Surfaces, CirclesLeapBehindAPeak) {
  VekMathGridOfPoints poles(3, 3);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j)
      poles(i, j) = VekMathPoint(50 * (i - 1), 50 * (j - 1), -15 * std::abs(i - 1) - 10 * std::abs(j - 1));
  const VekKnotVector knots = MakeKnots(1, {0, 50, 100});
  const VekSurface* const roof = factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  // This is 8 and 5 beside the peak in the middle of the roof. With a distance of 20 the ways go
  // past it on both sides and meet again behind it.
  const VekSurParam centre = roof->CreateParam(42, 45);
  const std::unique_ptr<VekGeodesicOperator> op(
      CreateGeodesicCircle(factory, roof, &centre, 20, nullptr, 0, 2 * M_PI, VekSkillRunNow));
  const VekListPtrVekPCurve pieces = op->GetResult();
  double length = 0;
  for (int i = 1; i <= pieces.Size(); ++i) length += GetLength(*pieces[i]);
  EXPECT_NEAR(length, 2 * M_PI * 20, 0.01);  // as on its flat sides
}

// Behind hills geodesics part much faster than on a plane, but their ends are still one curve.
TEST_F(Surfaces, CirclesGoOnBehindHills) {
  constexpr double kSize = 76;
  const VekSurface* const hills = MakeSplineSurface(
      factory,
      [](double u, double v) {
        const double x = kSize * u, y = kSize * v;
        return VekMathPoint(x, y, 4 * std::sin(x / 3.2) * std::sin(y / 3.2 + 0.3));
      },
      kSize, kSize, 24, 24);
  // About 37.8 from the nearest border, so a circle of 31 stays on the surface and nothing but the
  // hills could break it.
  const VekSurParam centre = hills->CreateParam(0.503 * kSize, 0.497 * kSize);
  const std::unique_ptr<VekGeodesicOperator> op(
      CreateGeodesicCircle(factory, hills, &centre, 31, nullptr, 0, 2 * M_PI, VekSkillRunNow));
  EXPECT_EQ(op->GetResult().Size(), 1);
}

// Behind a row of steep hills the ends lie on a curve that is far longer than on a plane, and turns back in many tips.
TEST_F(Surfaces, CirclesGoOnBehindSteepHills) {
  const VekSurface* const hills = MakeSplineSurface(
      factory,
      [](double u, double v) {
        const double x = 90 * u, y = 30 * v;
        return VekMathPoint(x, y, 9 * std::sin(x / 4) * std::cos(y / 4));
      },
      90, 30, 50, 20);
  const VekSurParam centre = hills->CreateParam(10, 15.3);
  const std::unique_ptr<VekGeodesicOperator> op(
      CreateGeodesicCircle(factory, hills, &centre, 50, nullptr, 0, 2 * M_PI, VekSkillRunNow));
  const VekListPtrVekPCurve pieces = op->GetResult();
  double length = 0;
  for (int i = 1; i <= pieces.Size(); ++i) {
    ASSERT_TRUE(pieces[i]);
    length += GetLength(*pieces[i]);
  }
  // On a plane a whole circle of 50 would be only 314 long, and here a good part of it falls off a
  // sheet 30 wide. Losing the folded stretches behind the hills would bring the sum below the
  // bound.
  EXPECT_GT(length, 530);
}

// The speed of the ends is known behind a bent crease, too: else a circle is made of many tiny arcs.
TEST_F(Surfaces, CirclesCrossBentCreases) {
  VekMathGridOfPoints poles(3, 3);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j)  // a floor, and a wall round it
      poles(i, j) = VekMathPoint(50 * i, j == 0 ? 0 : i == 1 ? 90 : 50, j == 2 ? 50 : 0);
  const VekSurface* const sheet =
      factory->CreateNurbsSurface(MakeKnots(2, {0, 100}), MakeKnots(1, {0, 50, 100}), 0, poles, nullptr);
  const VekSurParam centre = sheet->CreateParam(50, 35);
  const std::unique_ptr<VekGeodesicOperator> op(
      CreateGeodesicCircle(factory, sheet, &centre, 30, nullptr, 0, 2 * M_PI, VekSkillRunNow));
  int arcs = 0;
  // The outer loop keeps the list alive for one pass and ends as RemoveAll empties it. With no
  // curves at all nothing is counted, and the lower bound below fails.
  for (VekListPtrVekPCurve pieces = op->GetResult(); pieces.Size() > 0; pieces.RemoveAll())
    for (int i = 1; i <= pieces.Size(); ++i) arcs += pieces[i]->GetNumberOfArcs();
  EXPECT_GT(arcs, 0);
  EXPECT_LT(arcs, 50);
}

TEST_F(Surfaces, ParallelsKeepTheirDistance) {
  const double radius = 40, latitude = 0.4, distance = 12;
  const VekSphere* const sphere = factory->CreateSphere(VekMathAxis(), radius);
  const double v = sphere->GetMap(2).ToParameter(latitude);
  const auto at = [&](double a) { return sphere->CreateParam(sphere->GetMap(1).ToParameter(a), v); };
  // This is a circle of latitude, not a geodesic. Its parallels are circles of latitude too, 12 /
  // 40 = 0.3 higher and lower: at 0.1 and 0.7.
  const VekPCurve* const circle = factory->CreatePLine(at(1), at(5), const_cast<VekSphere*>(sphere));
  double heights[2];
  for (const int side : {0, 1}) {
    const std::unique_ptr<VekGeodesicOperator> op(
        CreateGeodesicParallel(factory, circle, side ? distance : -distance, VekSkillRunNow));
    const VekListPtrVekPCurve result = op->GetResult();
    ASSERT_EQ(result.Size(), 1);
    const VekCrvLimits limits = result[1]->GetLimits();
    for (int i = 0; i <= 50; ++i) {
      const VekMathPoint point = result[1]->EvalPoint(
          result[1]->CreateParam(limits.GetLowParam() + i / 50.0 * (limits.GetHighParam() - limits.GetLowParam())));
      heights[side] = std::asin(point[2] / radius);
      EXPECT_NEAR(std::fabs(heights[side] - latitude) * radius, distance, 1e-3);
    }
  }
  // Each entry keeps the latitude of its last point. The signs must differ, else both distances
  // would have led to the same side.
  EXPECT_LT((heights[0] - latitude) * (heights[1] - latitude), 0);

  // Of a bent curve on a plane: an offset.
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  const VekPCurve* const arc =
      factory->CreatePCircle(plane->CreateParam(50, 0), plane->CreateParam(0, 50), plane->CreateParam(-50, 0), plane);
  // The arc runs anti-clockwise with radius 50, and a positive distance leads to its inner side,
  // hence the radius of 30 below.
  const std::unique_ptr<VekGeodesicOperator> op(CreateGeodesicParallel(factory, arc, 20, VekSkillRunNow));
  const VekListPtrVekPCurve inner = op->GetResult();
  ASSERT_EQ(inner.Size(), 1);
  const VekCrvLimits limits = inner[1]->GetLimits();
  for (int i = 0; i <= 50; ++i)
    EXPECT_NEAR(inner[1]
                    ->EvalPoint(inner[1]->CreateParam(limits.GetLowParam() +
                                                      i / 50.0 * (limits.GetHighParam() - limits.GetLowParam())))
                    .DistanceTo(VekMathPoint()),
                30, 1e-3);
}

// A turn of less than half a degree is no corner.
TEST_F(Surfaces, ParallelsEndAtCorners) {
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  constexpr double kDistance = 30;
  for (const double turn : {0.005, 0.05, 1.5})
    for (const int side : {-1, 1}) {
      const double poles[] = {-50, 0, 0, 0, 50 * std::cos(turn), 50 * std::sin(turn)};
      const VekPCurve* const bent = factory->CreatePNurbs(MakeKnots(1, {0, 50, 100}), 0, poles, nullptr, plane);
      const std::unique_ptr<VekGeodesicOperator> op(
          CreateGeodesicParallel(factory, bent, side * kDistance, VekSkillRunNow));
      const VekListPtrVekPCurve result = op->GetResult();
      // The turns are about 0.3, 2.9 and 86 degrees. The first gives one curve, the others one on
      // each leg of the bent line.
      ASSERT_EQ(result.Size(), turn < 0.01 ? 1 : 2) << turn;
      for (int k = 1; k <= result.Size(); ++k)
        for (int i = 0; i <= 50; ++i) {
          VekCrvParam at;
          at.SetParam(i / 50.0, result[k]->GetLimits());
          const VekMathPoint point = result[k]->EvalPoint(at);
          // Signed distances from the lines through the two legs. The second line has the normal
          // (-sin(turn), cos(turn)), and the side makes both positive.
          const double fromFirst = side * point[1],
                       fromSecond = side * (point[1] * std::cos(turn) - point[0] * std::sin(turn));
          // At the small turn one curve is measured against the second line all along. At x = -50
          // this is wrong by 50 * 0.005 = 0.25, which is why 0.3 is allowed there.
          EXPECT_NEAR(k == 1 && turn > 0.01 ? fromFirst : fromSecond, kDistance, turn < 0.01 ? 0.3 : 1e-3) << turn;
        }
    }
}

// A plank runs from the side of a hull over its bilge to the bottom. The parameters change their speed where these
// join, but in the unrolled plating all planks are straight.
TEST_F(Surfaces, PlanksOverABilgeHaveParallels) {
  constexpr double kLength = 80, kWidth = 6;
  for (const double scale : {1., 1e-3})
    for (const double angle : {0.5, 0.7, 1.3}) {
      // Each case has a model of its own in its own unit, not that of the fixture. Lengths go in
      // multiplied by the scale and are divided by it before they are compared.
      const TestModel m(scale);
      // A side from 50 down to 20, a quarter circle of radius 20, and a flat bottom 30 wide. The
      // weight sqrt(0.5) at the corner pole makes the middle piece a true circle.
      const double profile[][3] = {{20, 50, 1}, {20, 35, 1}, {20, 20, 1}, {20, 0, std::sqrt(0.5)},
                                   {0, 0, 1},   {-15, 0, 1}, {-30, 0, 1}};  // across, up, weight
      VekMathGridOfPoints poles(2, 7);
      double weights[14];
      for (int i = 0; i < 2; ++i)
        for (int j = 0; j < 7; ++j)
          poles(i, j) = VekMathPoint(100 * i * scale, profile[j][0] * scale, profile[j][1] * scale),
                   weights[2 * j + i] = profile[j][2];
      const VekSurface* const hull =
          m.factory->CreateNurbsSurface(MakeKnots(1, {0, 1}), MakeKnots(2, {0, 1, 2, 3}, {2, 2}), 1, poles, weights);
      const VekSurParam start = hull->CreateParam(0.2, 0.3);
      const VekMathVector direction(std::cos(angle), 0, -std::sin(angle));
      const std::unique_ptr<VekGeodesic> plank(
          CreateGeodesicPointDir(m.factory, m.newest, hull, &start, &direction, kLength * scale, VekSkillRunNow));
      const VekListPtrVekPCurve curves = plank->GetGeodesic();
      ASSERT_EQ(curves.Size(), 1);
      for (const int side : {1, -1}) {
        SCOPED_TRACE("scale " + std::to_string(scale) + " angle " + std::to_string(angle));
        const std::unique_ptr<VekGeodesicOperator> op(
            CreateGeodesicParallel(m.factory, curves[1], side * kWidth * scale, VekSkillRunNow));
        const VekListPtrVekPCurve result = op->GetResult();
        ASSERT_EQ(result.Size(), 1);
        EXPECT_NEAR(GetLength(*result[1]) / scale, kLength, 0.01);
        for (int i = 0; i <= 50; ++i) {
          VekCrvParam at;
          at.SetParam(i / 50.0, result[1]->GetLimits());
          const VekMathPoint point = result[1]->EvalPoint(at);
          const double x = point[0] / scale - 20, y = point[1] / scale, z = point[2] / scale,
                       down = z > 20  ? 50 - z
                              : y > 0 ? 30 + 20 * std::atan2(20 - z, y)
                                      : 30 + 10 * M_PI - y;
          // The plank starts at x = 20 and 9 below the edge, as 0.3 of the upper 30. Unrolled it
          // is a straight line at the given angle, and this is the distance from that line.
          EXPECT_NEAR(std::fabs((down - 9) * std::cos(angle) - x * std::sin(angle)), kWidth, 1e-3) << i;
        }
      }
    }
}

// A plank that is cut between two of many patches ends a hair behind their border, or before it. The sheet unrolls, so
// its edges are as long as the plank.
TEST_F(Surfaces, PlanksThatEndBetweenPatchesHaveParallels) {
  const VekSurface* const sheet = MakeSplineSurface(
      factory, [](double u, double v) { return VekMathPoint(200 * u, 100 * v, 10 * std::sin(10 * u)); }, 1, 1, 103, 5);
  VekMathVector Su, Sv;
  sheet->EvalFirstDeriv(sheet->CreateParam(0.05, 0.3), Su, Sv);
  const Shot plank = Shoot(sheet, 0.05, 0.3, 5 * Su + Sv, 190);
  ASSERT_TRUE(plank.curve);
  // Searches along the plank for the place where u passes 0.85 and takes the value on the far side
  // of the step. It needs a start before and an end behind that place, and it must run while the
  // plank still has its full limits.
  const double border = VekBisect(0., plank.length, [&](double t) {
                          VekSurParam place;
                          plank.curve->GetSurParam(plank.curve->CreateParam(t), place);
                          return place.GetParamU() < 0.85;
                        }).outside;
  for (const double behind : {-1e-3, 0., 1e-11, 1e-9}) {
    // Cuts the same curve again in each round. The new end is always counted from the border that
    // was found before, so the cuts do not add up.
    plank.curve->SetLimits(VekCrvLimits(plank.curve->CreateParam(0), plank.curve->CreateParam(border + behind)));
    const std::unique_ptr<VekGeodesicOperator> op(CreateGeodesicParallel(factory, plank.curve, 10, VekSkillRunNow));
    const VekListPtrVekPCurve edge = op->GetResult();
    ASSERT_EQ(edge.Size(), 1) << behind;
    // The parameter of the plank counts its length, so the place of the cut is also the length
    // that its parallel must have.
    EXPECT_NEAR(GetLength(*edge[1]), border + behind, 0.01) << behind;
  }
}

// Beside a long curve the parallel leaves a strip at each bend.
TEST_F(Surfaces, ParallelsComeBackAfterEachOfManyBends) {
  constexpr int kBends = 200, kArcs = 8;
  VekPlane* const strip = factory->CreatePlane(VekMathPlane());
  strip->SetLimits(VekSurLimits(-5, -20, 10 * kBends + 5, 1, strip->GetParamReference()));
  VekMathSetOfPointsND params(1), points(2), first(2), second(2);
  for (int i = 0; i <= kArcs * kBends; ++i) {
    // The road swings by 1.9 round y = -1 and its crests reach 0.9. A parallel at 0.5 rises to 1.4
    // there, above the edge of the strip at 1, and comes back after the crest.
    const double x = 10. * i / kArcs, w = M_PI / 5, y = 1.9 * std::sin(w * x), point[] = {x, y - 1},
                 slope[] = {1, 1.9 * w * std::cos(w * x)}, bend[] = {0, -w * w * y};
    params.AddPoint(&x), points.AddPoint(point), first.AddPoint(slope), second.AddPoint(bend);
  }
  const VekPCurve* const road = factory->CreatePSpline(params, points, first, second, 0, 1, strip);
  const std::unique_ptr<VekGeodesicOperator> op(CreateGeodesicParallel(factory, road, 0.5, VekSkillRunNow));
  // One piece before the first crest, one after the last, and one between each two neighbours: 201
  // for 200 bends.
  EXPECT_EQ(op->GetResult().Size(), kBends + 1);
}

TEST_F(Surfaces, ParallelsGoAllRoundATube) {
  VekCylinder* const tube = factory->CreateCylinder(VekMathAxis(), 10, -50, 50, 0, 2 * M_PI);
  const VekSurLimits limits = tube->GetLimits();
  const double v = tube->GetMap(2).ToParameter(0);
  const VekPCurve* const circle = factory->CreatePLine(tube->CreateParam(limits.GetLow().GetParamU(), v),
                                                       tube->CreateParam(limits.GetHigh().GetParamU(), v), tube);
  const std::unique_ptr<VekGeodesicOperator> op(CreateGeodesicParallel(factory, circle, 5, VekSkillRunNow));
  const VekListPtrVekPCurve result = op->GetResult();
  // The circle begins and ends on the seam, at the same point in space. Its parallel must be one
  // curve all round, not be cut where the parameters begin again.
  ASSERT_EQ(result.Size(), 1);
  EXPECT_NEAR(std::fabs(result[1]->EvalPoint(result[1]->GetLimits().GetLow())[2]), 5, 1e-3);
}

TEST_F(Surfaces, WrongInputsRaiseErrors) {
  const VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  const VekSurParam start = plane->CreateParam(0, 0);
  const VekMathVector direction(1, 0, 0), out(0, 0, 1);
  // Created without being run, these must throw all the same: missing inputs are found by the
  // creation, not by Run.
  EXPECT_THROW(CreateGeodesicPointDir(factory, newest, nullptr, &start, nullptr, 5, VekSkillUnrun),
               VekFrFOpeInputError::ThrowSmartPtr);
  EXPECT_THROW(CreateGeodesicCircle(factory, plane, nullptr, 5, nullptr, 0, 1, VekSkillUnrun),
               VekFrFOpeInputError::ThrowSmartPtr);
  EXPECT_THROW(CreateGeodesicParallel(factory, nullptr, 5, VekSkillUnrun), VekFrFOpeInputError::ThrowSmartPtr);
  EXPECT_THROW(CreateGeodesicPointDir(factory, plane, &start, &direction, -1, VekSkillRunNow),
               VekFrFOpeInputError::ThrowSmartPtr);

  // A direction without any part in the plane is no wrong input. Nothing is thrown; there is just
  // no curve.
  EXPECT_FALSE(Shoot(plane, 0, 0, out, 5).curve);  // along the normal
  const std::unique_ptr<VekGeodesic> tiny(
      CreateGeodesicPointDir(factory, plane, &start, &direction, 5e-4, VekSkillRunNow));
  // A geodesic that is too short gives no curve either, and tells so by a single entry in the
  // diagnostics.
  VekMathSetOfLongs diagnostics;
  EXPECT_EQ(tiny->GetGeodesicAndDiagnostic(diagnostics).Size(), 0);
  ASSERT_EQ(diagnostics.GetNumberOfElements(), 1);
  EXPECT_EQ(diagnostics.GetElement(0), 2);

  // Other limits make it anew.
  const std::unique_ptr<VekGeodesic> op(CreateGeodesicPointDir(factory, plane, &start, &direction, 50, VekSkillRunNow));
  const VekSurLimits limits(plane->CreateParam(-10, -10), plane->CreateParam(20, 10));
  // The operation was already run at its creation, with a length of 50. New limits take effect on
  // the next Run, after which the end must be read again: it now stops at u = 20.
  op->SetLimits(&limits);
  op->Run();
  VekSurParam end;
  VekMathVector tangent;
  double length = 0;
  op->GetEndPoint(end, tangent, length);
  EXPECT_NEAR(length, 20, 1e-6);
}

}  // namespace
