// Pipes and rings that meet flatly: as exact surfaces, as turned or extruded profiles and as NURBS.

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <memory>
#include <random>
#include <vector>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekNurbsSurface.h"
#include "VekRevolutionSurface.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/analysis/VekMaxCurveCurvature.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

// Builds the same pipe or ring in several ways, intersects it with another one and compares the
// number of points and the total length of the curves with known answers. Make turns a Pipe and a
// Form into a surface, and the first test hands two of these to an intersection that has run by
// the time it is returned. Its curves are then stepped through with NextCurve. The second test
// makes equal cylinders with slightly disturbed axes itself and bounds how sharply their sections
// bend.
enum Form { Exact, Turned, Copied, Extruded };

struct Pipe {
  // A ring has no ends, so half is read for straight pipes only.
  double radius, half;  // of its length
  VekMathPoint centre = {};
  VekMathVector way = {0, 0, 1}, start = {1, 0, 0};  // the latter to its seam
  double ring = 0;                                   // the radius of its centre line; 0: it is straight
};

VekSurface* Make(const TestModel& m, const Pipe& pipe, Form form) {
  const auto& [radius, half, centre, way, start, ring] = pipe;
  // Completes a right-handed system, provided that way and start are perpendicular unit vectors: z
  // and x give y.
  const VekMathVector side = way ^ start;
  const VekMathAxis axis(centre, start, side, way);
  if (form == Turned) {
    VekCurve* profile = nullptr;
    if (ring > 0)
      profile = m.factory->CreateCircle(radius, VekMathPlane(centre + ring * start, start, way), 0, Vek2PI);
    else
      profile = m.factory->CreateLine(centre + radius * start - half * way, centre + radius * start + half * way);
    return m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), axis, 0, Vek2PI);
  }
  // A ring that is not Turned becomes a torus whatever the form, so Copied and Extruded make no
  // difference to it.
  if (ring > 0) return m.factory->CreateTorus(axis, ring, 0, Vek2PI, radius, 0, Vek2PI);
  if (form == Exact) return m.factory->CreateCylinder(axis, radius, -half, half, 0, Vek2PI);
  if (form == Extruded) {
    VekCurve* const profile = m.factory->CreateCircle(radius, VekMathPlane(centre, start, side), 0, Vek2PI);
    return m.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(way), -half, half);
  }
  // Four rational quadratic arcs make the full circle. Their poles go round a square: the middles
  // of its sides lie on the circle and weigh 1, its corners lie outside and weigh cos 45°, which
  // makes the copy exact but for rounding. First and last pole coincide at the seam.
  VekMathGridOfPoints poles(9, 2);
  std::vector<double> weights;
  const double corner[][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}};
  for (const int j : {0, 1})
    for (int i = 0; i < 9; ++i) {
      // The factor 2 * j - 1 is -1 for the first row and 1 for the second, hence the two ends of
      // the pipe. Weights are appended in the same order, with i running fastest.
      poles(i, j) = centre + radius * (corner[i][0] * start + corner[i][1] * side) + (2 * j - 1) * half * way;
      weights.push_back(i % 2 ? std::sqrt(0.5) : 1);
    }
  return m.factory->CreateNurbsSurface(MakeKnots(2, {0, 1, 2, 3, 4}, {2, 2, 2}), MakeKnots(1, {0, 1}), 1, poles,
                                       weights.data());
}

}  // namespace

TEST(Pipes, MeetAlikeInAllForms) {
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const VekMathPoint o;
  // Large ones that cross at a right angle, in any place.
  const auto turn = [](const VekMathVector& a, const VekMathVector& b, double t) {
    return std::cos(t) * a + std::sin(t) * b;
  };
  // Three perpendicular unit vectors, none along a coordinate axis: b starts perpendicular to a in
  // the xy plane and is then tipped towards z, which is perpendicular to a as well.
  const VekMathVector a = turn(x, y, 1), b = turn(turn(y, -x, 1), z, 0.3), c = a ^ b;
  // Equal pipes at a right angle meet in two ellipses with the half axes r and r * sqrt(2). The
  // perimeter is 4 * sqrt(2) * E(k) with k^2 = 1 - 1/2, about 7.64 for r = 1.
  const double ellipse = 4 * std::sqrt(2) * std::comp_ellint_2(std::sqrt(0.5));  // of a pipe of radius 1
  const struct {
    const char* name;
    Pipe pipes[2];
    std::vector<std::array<Form, 2>> forms;
    int points;
    // The sum over all curves. In the second case 990 + 10.0001 exceeds 1000 by 1e-4, so the walls
    // cross in two lines about 8.9 apart, each as long as the shorter pipe: 2 * 300 = 600. The
    // slanting ring reaches 25 + 10 = 35 just at y = 35 and y = -35, hence two points and no
    // length.
    double length;
  } cases[] = {
      {"large ones of one size",
       {{25000, 60000, o, c, a}, {25000, 60000, o, a, -c}},
       {{Exact, Copied}, {Turned, Copied}, {Copied, Copied}, {Extruded, Extruded}, {Extruded, Copied}},
       0,
       2 * 25000 * ellipse},
      {"one that dips a tenth of the resolution through another one",
       {{1000, 200}, {990, 150, o + 10.0001 * turn(x, y, 0.3)}},
       {{Exact, Exact}, {Exact, Copied}, {Copied, Copied}, {Extruded, Extruded}, {Copied, Extruded}},
       0,
       600},
      {"one that does so by a hundredth", {{1000, 200}, {990, 150, o + 10.00001 * x}}, {{Exact, Exact}}, 0, 600},
      {"a slanting ring that fits into a pipe",
       {{35, 100}, {10, 0, o, {0.6, 0, 0.8}, {0.8, 0, -0.6}, 25}},
       {{Exact, Exact}, {Turned, Turned}, {Copied, Turned}},
       2,
       0},
      {"a pipe along a piece of a ring",
       {{5, 0, o, z, x, 40}, {5, 60, o + 40 * y, x, y}},
       {{Exact, Exact}, {Exact, Turned}, {Exact, Copied}},
       0,
       153.4234},
      {"a branch that reaches from the wall to the axis, and to the seam there",
       {{45, 200}, {22.5, 200, o + 22.5 * y, x, y}},
       {{Exact, Exact}, {Turned, Exact}, {Copied, Exact}, {Extruded, Extruded}, {Copied, Extruded}},
       0,
       357.4251},
  };
  for (const auto& [name, pipes, forms, points, length] : cases)
    for (const std::array<Form, 2>& form : forms) {
      SCOPED_TRACE(testing::Message() << name << ", forms " << form[0] << " " << form[1]);
      const TestModel m;
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, Make(m, pipes[0], form[0]), Make(m, pipes[1], form[1]), VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), points);
      double found = 0;
      while (op->NextCurve())
        found += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
      // The allowance grows with the length: about 0.38 for the large pipes, whose curves measure
      // some 382000 together.
      EXPECT_NEAR(found, length, 1e-3 + 1e-6 * length);
    }
}

// Where both ellipses cross, the pipes tell no direction but that of rounding. Axes that miss each other by less than
// counts lead the section past the crossing, in sharp turns.
TEST(Pipes, EqualOnesMeetInEdgesThatBendEvenlyUpToTheCrossing) {
  constexpr double kRadius = 20, kNoise = 1e-18;
  struct Case {
    double gap, low;
  };
  // With low = 0 the second pipe ends in the plane x = 0, which holds both places where the
  // ellipses cross, (0, 20, 0) and (0, -20, 0). With -60 it runs on past them.
  constexpr Case kCases[] = {{0, 0}, {1e-8, -60}, {1e-6, -60}, {1e-5, -60}};
  const TestModel m;
  std::mt19937 random(1);
  std::uniform_real_distribution<double> noise(-kNoise, kNoise);
  for (int turn = 0; turn < 100; ++turn) {
    const auto& [gap, low] = kCases[turn % 4];
    SCOPED_TRACE(testing::Message() << "turn " << turn << ", axes " << gap << " apart");
    const auto create = [&](const VekMathPoint& origin, const VekMathVector& x, const VekMathVector& y,
                            const VekMathVector& z, double from) {
      // The axes follow coordinate axes, so the noise lands in components that are 0 and survives
      // there; added to a 1 it would be rounded away.
      const VekMathVector axis = z + x * noise(random) + y * noise(random);
      // Moves the seam on by 0.1 radians each turn, so that it lies elsewhere relative to the
      // crossing.
      VekMathVector start = x * std::cos(0.1 * turn) + y * std::sin(0.1 * turn);
      // Takes out the share along the disturbed axis, as the start has to be perpendicular to it.
      start = start - axis * (start * axis), start.Normalize();
      return m.factory->CreateCylinder(VekMathAxis(origin, start, axis ^ start, axis), kRadius, from, 60, 0, Vek2PI);
    };
    const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, create(VekMathPoint(), x, y, z, -60),
                              create(VekMathPoint() + y * gap, y, z, x, low), VekSkillRunNow));
    while (op->NextCurve()) {
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      const std::unique_ptr<VekMaxCurveCurvature> bend(
          VekCreateMaxCurveCurvature(m.factory, m.newest, edge, edge->GetLimits()));
      bend->Run();
      // An ellipse with the half axes r and r * sqrt(2) bends most at the ends of its long axis,
      // by sqrt(2) / r, here 0.0707. A tenth more is allowed; a sharp turn near the crossing would
      // exceed that by far.
      EXPECT_LT(bend->GetMaxCurvature(), 1.1 * std::sqrt(2) / kRadius);
    }
  }
}
