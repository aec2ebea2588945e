/*
 * Checks how pairs of surfaces meet once coordinates have been rounded, by comparing the summed
 * length of their intersection curves with a known length and by looking for curve ends that join
 * nothing. The tests turn their shapes about a slanted line, so that rounding strikes other digits
 * from turn to turn, and hand the surfaces to the intersection operator. All but the wavy wall
 * test read the answer through Intersect, which boils it down to a Meeting. The last test asserts
 * nothing: it counts wrong answers for each kind of pair and prints them.
 */
#include <gtest/gtest.h>
#include <map>
#include <memory>
#include <algorithm>
#include <cmath>
#include "ImportedShapes.h"
#include "MakeKnots.h"
#include "TestModel.h"
#include "VekEdgeCurve.h"
#include "VekMathConstants.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekCone.h"
#include "VekMathAxis.h"
#include "VekCylinder.h"
#include "VekTorus.h"
#include "VekMathNurbsBipar.h"
#include "VekNurbsBiparData.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekMassProperties1D.h"
namespace {
struct Meeting {
  double length = 0;
  long loose = 0;  // ends that meet no other one
};
double GetLength(VekEdgeCurve* edge) {
  return std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(edge))->GetLength();
}
// Runs the operator at once and drains its curves, adding up their lengths. The operator numbers
// the ends of its curves, and equal numbers mean a shared end, so loose ends show without
// comparing coordinates.
Meeting Intersect(const TestModel& m, VekSurface* first, VekSurface* second) {
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, first, second, VekSkillRunNow));
  Meeting meeting;
  std::map<int, int> ends;
  while (op->NextCurve()) {
    meeting.length += GetLength(op->GetEdgeCurve());
    int start, end;
    op->GetStartingPointsIndex(start, end);
    // A closed curve starts and ends at the same number and so counts it twice, which keeps it
    // from looking loose.
    ++ends[start], ++ends[end];
  }
  // Only numbers seen exactly once are loose; an end in which three curves meet is not.
  meeting.loose = std::ranges::count(ends, 1, &std::pair<const int, int>::second);
  return meeting;
}
//TESTS
// Rounding parts the borders in which shapes were meant to meet, and their seams, by more than a resolution.
TEST(ImportedShapes, TypedBordersMeetInWholeCircles) {
  constexpr double kRadius = 15;
  // The bead leaves the radius 15 at height -4 and returns to it at 4, so it meets the pipe in two
  // circles, together 4 * pi * 15 = 188.50 long.
  const struct {
    const char* name;
    ImportedProfile first, second;
    int circles;
  } cases[] = {{"cone on a pipe", MakePipe(kRadius, -30, 0), MakeCone(kRadius, 30, 0, 15), 1},
               {"bead on a pipe",
                MakePipe(kRadius, -30, 30),
                {0, 2, {{kRadius, -4}, {kRadius + 4, -4}, {kRadius + 4, 0}, {kRadius + 4, 4}, {kRadius, 4}}},
                2}};
  const TestModel m;
  const VekMathTransformation spin(0.5, VekMathLine(VekMathPoint(), VekMathVector(0, 0, 1)));
  for (const auto& [name, first, second, circles] : cases)
    for (int turn = 0; turn < 600; ++turn) {
      const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
      const Meeting meeting = Intersect(m, Import(m.factory, place, first, 1e-3),
                                        Import(m.factory, place, second, 1e-3));
      EXPECT_NEAR(meeting.length, circles * Vek2PI * kRadius, 0.01) << name << ", turn " << turn;
      EXPECT_EQ(meeting.loose, 0) << name << ", turn " << turn;
    }
}

// A wall that waves by a hair passes the poles of a large ball by as much. Around them, an edge would turn on the spot.
TEST(ImportedShapes, WavyWallsLeadThroughThePolesOfTypedBalls) {
  constexpr double kRadius = 2500;
  const TestModel m;
  for (int turn = 0; turn < 8; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    VekMathGridOfPoints corners(2, 9);
    // The wall holds the axis of the ball but for a wave of 0.002 to either side, and reaches 6250
    // up and down, well past the poles at 2500. The cut is thus nearly a great circle.
    for (int j = 0; j < 9; ++j)
      for (const int i : {0, 1})
        corners(i, j) = place * VekMathPoint(1e4 * (2 * i - 1), 0.002 * (j % 3 - 1), 0.625 * kRadius * (j - 4));
    // Seven knots of degree 3 make six spans and so 6 + 3 = 9 control points, as many as the grid
    // has columns.
    VekSurface* const wall = m.factory->CreateNurbsSurface(MakeKnots(1, {0, 8}), MakeKnots(3, {0, 1, 2, 3, 4, 5, 6}), 0,
                                                           corners, nullptr);
    const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
        m.factory, m.newest, wall, Import(m.factory, place, MakeBall(0, kRadius), 1e-3), VekSkillRunNow));
    double length = 0;
    while (op->NextCurve()) {
      VekEdgeCurve* const edge = op->GetEdgeCurve();
      const double own = GetLength(edge), low = edge->GetLimits().GetLowParam(), high = edge->GetLimits().GetHighParam();
      const auto at = [&](double share) { return edge->EvalPoint(edge->CreateParam(std::lerp(low, high, share))); };
      // The first and the last twentieth of the parameters must each cover more than 2% of the
      // length of the curve. An even pace would give about 5%; a curve that lingers at a pole
      // falls below.
      for (const double share : {0., 0.95}) EXPECT_GT(at(share).DistanceTo(at(share + 0.05)), 0.02 * own) << turn;
      length += own;
    }
    EXPECT_NEAR(length, Vek2PI * kRadius, 0.01) << turn;
  }
}

TEST(ImportedShapes, ConePoly) {
  constexpr double kRadius = 15;
  const TestModel m;
  // Rebuilds an exact surface as a spline over its own limits and rounds the control points to
  // three decimals. Weights are left as they came, so only the places move.
  const auto type = [&](VekSurface* exact) {
    const VekSurLimits limits = exact->GetLimits();
    VekNurbsSurface* const copy =
        VekMathNurbsBipar(exact, &limits, exact->GetToleranceObject()).ConvertToNurbsSurface(m.factory);
    VekNurbsBiparData data = copy->GetDefinition();
    for (double& x : data.points) x = std::round(x * 1e3) * 1e-3;
    copy->SetDefinition(data);
    return copy;
  };
  for (int turn = 0; turn < 600; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    const VekMathVector x = place * VekMathVector(1, 0, 0), y = place * VekMathVector(0, 1, 0), z = x ^ y;
    // The second axis system is the first one after a quarter turn about z, which keeps the seam
    // of the cone away from that of the pipe.
    const VekMathAxis axis(place * VekMathPoint(0, 0, 0), x, y, z), turned(place * VekMathPoint(0, 0, 0), y, -x, z);
    // The pipe ends at height 0, where the cone begins with the same radius, so the answer is a
    // single circle of 2 * pi * 15 = 94.25.
    const Meeting meeting =
        Intersect(m, type(m.factory->CreateCone(turned, kRadius, VekPI / 4, 0, Vek2PI, 0, 20)),
                  type(m.factory->CreateCylinder(axis, kRadius, -30, 0, 0, Vek2PI)));
    EXPECT_NEAR(meeting.length, Vek2PI * kRadius, 0.01) << "turn " << turn;
    EXPECT_EQ(meeting.loose, 0) << "loose, turn " << turn;
  }
}
TEST(ImportedShapes, Seam) {
  constexpr double kRadius = 15;
  const TestModel m;
  const auto type = [&](VekSurface* exact) {
    const VekSurLimits limits = exact->GetLimits();
    VekNurbsSurface* const copy =
        VekMathNurbsBipar(exact, &limits, exact->GetToleranceObject()).ConvertToNurbsSurface(m.factory);
    VekNurbsBiparData data = copy->GetDefinition();
    for (double& x : data.points) x = std::round(x * 1e3) * 1e-3;
    copy->SetDefinition(data);
    return copy;
  };
  for (int turn = 0; turn < 600; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    const VekMathVector x = place * VekMathVector(1, 0, 0), y = place * VekMathVector(0, 1, 0), z = x ^ y;
    const VekMathAxis axis(place * VekMathPoint(0, 0, 0), x, y, z);
    // The outer half of the tube begins and ends at distance 15 from the axis, at heights -3.75
    // and 3.75, and so meets the pipe in two circles. Both shapes share one axis system here.
    const Meeting meeting =
        Intersect(m, type(m.factory->CreateTorus(axis, kRadius, 0, Vek2PI, 3.75, -VekPIBY2, VekPIBY2)),
                  type(m.factory->CreateCylinder(axis, kRadius, -30, 30, 0, Vek2PI)));
    EXPECT_NEAR(meeting.length, 2 * Vek2PI * kRadius, 0.01) << "turn " << turn;
    EXPECT_EQ(meeting.loose, 0) << "loose, turn " << turn;
  }
}

TEST(Approximated, Meet) {
  for (const double coarse : {1., 3., 10.}) for (const double unit : {1e-6, 1e-9}) {
  const TestModel m, rough(coarse);
  // The approximation is made in the rough model, but the result has to live in the model that
  // intersects it.
  const auto copy = [&](VekSurface* exact) {  // within a tenth of the other model's resolution
    const VekSurLimits limits = exact->GetLimits();
    VekNurbsSurface* const own =
        VekMathNurbsBipar(exact, &limits, exact->GetToleranceObject()).ConvertToNurbsSurface(rough.factory);
    VekNurbsBiparData data = own->GetDefinition();
    for (double& x : data.points) x = std::round(x / unit) * unit;
    // This small surface merely gives the definition a home in the other factory; the next line
    // replaces all of it.
    VekNurbsSurface* const moved = m.factory->CreateNurbsSurface(MakeKnots(1, {0, 1}), MakeKnots(1, {0, 1}), 0, VekMathGridOfPoints(2, 2), nullptr);
    moved->SetDefinition(data);
    return moved;
  };
  int bad[5] = {};
  for (int turn = 0; turn < 32; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    const VekMathVector x = place * VekMathVector(1, 0, 0), y = place * VekMathVector(0, 1, 0), z = x ^ y;
    const VekMathPoint o = place * VekMathPoint(0, 0, 0);
    // Leans the axis by 0.4 about y. The three directions stay perpendicular and of unit length.
    const VekMathAxis axis(o, x, y, z), lean(o, x * std::cos(0.4) - z * std::sin(0.4), y, z * std::cos(0.4) + x * std::sin(0.4));
    VekGeoFactory* const f = rough.factory;
    const auto plate = [&](const VekMathPoint& at, const VekMathVector& u, const VekMathVector& v) {
      VekPlane* const p = m.factory->CreatePlane(VekMathPlane(at, u, v));
      p->SetLimits(VekSurLimits(-200, -200, 200, 200, p->GetParamReference()));
      return p;
    };
    const double R = 30;
    // An answer is wrong if its length is off by 0.05 or more, or if its number of loose ends
    // differs.
    const auto check = [&](int k, VekSurface* a, VekSurface* b, double length, int loose) {
      const Meeting got = Intersect(m, a, b);
      bad[k] += !(std::abs(got.length - length) < 0.05 && got.loose == loose);
    };
    // The wall touches the pipe along one straight line from -50 to 60, which is 110 long and ends
    // freely at both borders.
    check(0, copy(f->CreateCylinder(axis, R, -50, 60, 0, Vek2PI)), plate(o + x * R, y, z), 110, 2);
    // The floor lies on top of the ring and touches it above the middle of the tube, in a circle
    // of radius 60.
    check(1, copy(f->CreateTorus(axis, 2 * R, 0, Vek2PI, R, 0, Vek2PI)), plate(o + z * R, x, y), Vek2PI * 2 * R, 0);
    check(2, copy(f->CreateSphere(axis, R, 0, Vek2PI, -VekPIBY2, VekPIBY2)), plate(o, y, z), Vek2PI * R, 0);
    check(3, copy(f->CreateSphere(axis, R, 0, Vek2PI, -VekPIBY2, VekPIBY2)), copy(f->CreateCylinder(axis, R, -50, 60, 0, Vek2PI)), Vek2PI * R, 0);
    // The exact pair supplies the right answer here. The longer of the two ellipses reaches 30 /
    // tan(0.2) = 148 along the axes, so it just fits within the 150 of the pipes.
    const Meeting exact = Intersect(m, m.factory->CreateCylinder(axis, R, -150, 150, 0, Vek2PI), m.factory->CreateCylinder(lean, R, -150, 150, 0, Vek2PI));
    check(4, copy(f->CreateCylinder(axis, R, -150, 150, 0, Vek2PI)), copy(f->CreateCylinder(lean, R, -150, 150, 0, Vek2PI)), exact.length, exact.loose);
  }
  // Each count is out of the 32 turns for this pair of coarseness and unit.
  printf("RATE coarse %g unit %g: wrong of 32: pipe beside wall %d, ring on floor %d, wall in ball %d, ball in pipe %d, equal pipes %d\n", coarse, unit, bad[0], bad[1], bad[2], bad[3], bad[4]);
  }
}
//END
}
int main(int c, char** v) { testing::InitGoogleTest(&c, v); return RUN_ALL_TESTS(); }
