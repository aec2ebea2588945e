// Intersections whose answer is known in closed form, through the public factory.

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <vector>

#include "MakeKnots.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekNurbsSurface.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTorus.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekDynMassProperties1D.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

// Builds pairs of surfaces whose intersection can be worked out by hand, runs the intersection
// operator on them, and compares its counts, lengths, gaps, tangents, curve types and sides with
// those values. The tests build a model of their own, take surfaces from its factory as raw
// pointers which they do not delete, and hold the operators and length measures in unique_ptr. An
// operator either runs on creation or is created unrun, given its limits and then started with
// Run. Getters such as GetEdgeCurve and GetCrossingOn speak of the curve that the last NextCurve
// moved to, so that call has to come before them.
struct Model : TestModel {
  using TestModel::TestModel;
  const VekMathVector x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

  // A square patch centred on the origin given, with sides of twice half along u and v. Callers
  // pass unit vectors at right angles, so parameters measure lengths. Exchanging u and v turns the
  // normal round, which the test of touching sides relies on.
  VekSurface* Plane(const VekMathPoint& origin, const VekMathVector& u, const VekMathVector& v, double half) const {
    VekPlane* plane = factory->CreatePlane(VekMathPlane(origin, u, v));
    // The border matters to several answers. In the case "planes", a half of 8 inside a larger
    // plane gives a curve of length 16.
    plane->SetLimits(VekSurLimits(-half, -half, half, half, plane->GetParamReference()));
    return plane;
  }
  // A full turn, with the seam in the direction of the first vector of the axis. Expected lengths
  // such as 160 count two lines of 80, so they hold for a span from -40 to 40.
  VekSurface* Cylinder(const VekMathAxis& axis, double radius) const {
    return factory->CreateCylinder(axis, radius, -40 * s, 40 * s, 0, Vek2PI);
  }
};

// 0.003 (x^3 - 3 x y^2) over 20 by 20.
VekSurface* MonkeySaddle(const Model& m) {
  // Control values of a linear function on [-1, 1], written as a cubic: -1, -1/3, 1/3 and 1 for i
  // from 0 to 3.
  const auto mean = [](int i) { return (2 * i - 3) / 3.; };  // of i times 1 and 3 - i times -1
  VekMathGridOfPoints poles(4, 4);
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 4; ++j) {
      // Control values of the powers of t on [-1, 1]. For the cube they are the product of i ones
      // and 3 - i times -1, hence -1, 1, -1, 1. For the square they are the mean of the products
      // of two of these: with one 1 and two -1 that is (-1 - 1 + 1) / 3 = -1/3, and at both ends
      // it is 1.
      const double cube = i % 2 ? 1 : -1, square = j % 3 ? -1 / 3. : 1;  // of x, and of y
      // With x = 10 a and y = 10 b, the height 3 (a^3 - 3 a b^2) is 0.003 (x^3 - 3 x y^2). It is
      // zero on x = 0, which is 20 long, and on x = ±sqrt(3) y, each 20 sqrt(4/3) long. The three
      // lines meet in the middle, which makes the six curves expected.
      poles(i, j) = VekMathPoint(10 * mean(i), 10 * mean(j), 3 * (cube - 3 * mean(i) * square));
    }
  const VekKnotVector knots = MakeKnots(3, {0, 20});
  return m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
}

// Curves and the sum of their lengths, and regions.
struct Answer {
  int points, curves;
  double length;
  // Has a default so that cases without a shared area can leave it out of their braces.
  int regions = 0;
};

double Length(const VekCurve* curve) {
  const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(curve));
  return mass->GetLength();
}

// Turns one run into an Answer. The counts are read from the operator, while the length is summed
// curve by curve, so a curve that is counted but cannot be fetched shows up twice: as a failed
// expectation here and as a length that falls short.
Answer Intersect(const Model& m, VekSurface* a, VekSurface* b) {
  const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(m.factory, m.newest, a, b, VekSkillRunNow));
  Answer answer{op->GetNumberOfPoints(), op->GetNumberOfCurves(), 0, op->GetNumberOfSurfaces()};
  while (op->NextCurve()) {
    VekEdgeCurve* edge = op->GetEdgeCurve();
    EXPECT_NE(edge, nullptr);
    // An ASSERT is not possible in a function that returns a value, so a null edge is reported and
    // then passed over to keep it from being dereferenced below.
    if (!edge) continue;
    // Both surfaces have to agree along the curve within the resolution of the model. A right
    // length alone would not show a curve that drifts off one of them.
    EXPECT_LE(edge->ComputeMaxGap(), m.factory->GetResolution());
    answer.length += Length(edge);
  }
  return answer;
}

}  // namespace

TEST(SurfaceSurface, KnownAnswers) {
  const Model m;
  const VekMathPoint o;
  const VekMathAxis axis(o, m.x, m.y, m.z);
  // The tilt is far below the rounding of numbers near 1. On the sphere of radius 10 that uses it,
  // the poles lie only 6e-16 off the plane z = 0.
  const double r = std::sqrt(0.5), tilt = 6e-17;
  // The pole of the leaning sphere is at about (10, 0, 2e-4), just off the plane z = 0. The cross
  // products make the other two vectors of the frame perpendicular to this axis, with the seam
  // turned well away from that plane.
  const VekMathDirection third(1, 0, 2e-5), first(third ^ VekMathVector(0, 0.96, 0.28));
  VekSurface* const leaning = m.factory->CreateSphere(VekMathAxis(o, first, third ^ first, third), 10);
  VekSurface* const sphere = m.factory->CreateSphere(axis, 10);
  VekSurface* const torus = m.factory->CreateTorus(axis, 10, 0, Vek2PI, 3, 0, Vek2PI);
  // A horizontal plane at height h, wide enough to reach beyond the sphere and the torus, so that
  // its border does not cut their curves.
  const auto level = [&](double h) { return m.Plane(VekMathPoint(0, 0, h), m.x, m.y, 30); };
  // Two such sheets differ in height by the difference of their slopes times (x - 40). The flat
  // one and that of slope 3e-5 therefore cross along x = 40, over the full 100 in y, and are still
  // just 1.8e-3 apart at x = 100.
  const auto wave = [&](double slope) {
    return MakeSplineSurface(
        m.factory,
        [slope](double u, double v) {
          return VekMathPoint(100 * u, 100 * v, 4 * std::sin(5 * u) + slope * 100 * (u - 0.4));
        },
        100, 100);
  };
  // Surfaces that several rows need are made once above and shared. Two of the sums: a plane at
  // height 1 cuts the torus in circles of radius 10 + sqrt(8) and 10 - sqrt(8), whose lengths add
  // up to 2 * 2 pi * 10; a plane at height 6 cuts the sphere of radius 10 in a circle of radius
  // sqrt(100 - 36) = 8.
  struct {
    const char* name;
    VekSurface *a, *b;
    // Points, curves, length and regions, in this order. An ellipse is 4 a E(e) long, where a is
    // the larger semi-axis, e the eccentricity and E is comp_ellint_2, which takes e and not its
    // square. For the plane that leans by (0, 0.8, 0.6), a = 10 / 0.8 = 12.5 and e = 0.6.
    Answer expected;
  } const cases[] = {
      {"sphere in a cylinder", sphere, m.Cylinder(axis, 10), {0, 1, Vek2PI * 10}},
      {"sphere touching a cylinder from inside",
       m.factory->CreateSphere(VekMathAxis(VekMathPoint(4, 0, 0), m.x, m.y, m.z), 6),
       m.Cylinder(axis, 10),
       {1, 0, 0}},
      {"cylinder resting on a plane", m.Cylinder(axis, 10), m.Plane(VekMathPoint(10, 0, 0), m.y, m.z, 30), {0, 1, 60}},
      {"torus resting on a plane", torus, level(3), {0, 1, Vek2PI * 10}},
      // Two ellipses, each in pieces between the two places where all meet and the seams.
      {"equal cylinders",
       m.Cylinder(axis, 10),
       m.Cylinder(VekMathAxis(o, m.y, m.z, m.x), 10),
       {0, 6, 8 * std::sqrt(200.) * std::comp_ellint_2(std::sqrt(0.5))}},
      // A figure of eight through (10, 0, 0): its length is that of an ellipse of semi-axes 10 and 10 sqrt 2.
      {"sphere and a cylinder through its middle",
       sphere,
       m.Cylinder(VekMathAxis(VekMathPoint(5, 0, 0), m.x, m.y, m.z), 5),
       {0, 4, 4 * std::sqrt(200.) * std::comp_ellint_2(std::sqrt(0.5))}},
      {"overlapping planes", level(0), m.Plane(VekMathPoint(20, 10, 0), m.x, m.y, 25), {0, 0, 0, 1}},
      {"overlapping cylinders",
       m.factory->CreateCylinder(axis, 10, -10, 10, 0, 2),
       m.factory->CreateCylinder(axis, 10, -5, 20, 1, 4),
       {0, 0, 0, 1}},
      {"equal planes", level(0), level(0), {0, 0, 0, 1}},
      {"equal tori", torus, m.factory->CreateTorus(axis, 10, 0, Vek2PI, 3, 0, Vek2PI), {0, 0, 0, 1}},
      {"equal spheres with other poles",
       sphere,
       m.factory->CreateSphere(VekMathAxis(o, m.y, m.z, m.x), 10),
       {0, 0, 0, 1}},
      {"sheet that bends through a plane",
       MakeSplineSurface(
           m.factory, [](double u, double v) { return VekMathPoint(20 * u, 20 * v - 10, std::pow(6 * v - 3, 3)); }, 20,
           20),
       level(0),
       {0, 1, 20}},
      {"planes", level(0), m.Plane(o, m.x, m.z, 8), {0, 1, 16}},
      {"sphere and plane", sphere, level(6), {0, 1, Vek2PI * 8}},
      {"plane that misses the poles of a sphere by rounding",
       m.factory->CreateSphere(VekMathAxis(o, VekMathVector(-tilt, 0, 1), m.y * -1, VekMathVector(1, 0, tilt)), 10),
       level(0),
       {0, 2, Vek2PI * 10}},
      {"plane that misses the poles of a sphere by a fifth of the resolution", leaning, level(0), {0, 1, Vek2PI * 10}},
      {"ball in the tube of a torus",
       m.factory->CreateSphere(VekMathAxis(VekMathPoint(0, 10, 0), m.x, m.y, m.z), 3),
       torus,
       {0, 3, Vek2PI * 3}},
      {"apex of a cone on the rim of another one",
       m.factory->CreateCone(VekMathAxis(VekMathPoint(5, -10, 10), m.x, m.z, m.y * -1), 5, 0.5 * VekPIBY2, 0, VekPI, 0,
                             10 * std::sqrt(2.)),
       m.factory->CreateCone(VekMathAxis(VekMathPoint(0, -10, 5), m.x, m.y * -1, m.z * -1), 5, 0.5 * VekPIBY2, 0,
                             Vek2PI, -5 * std::sqrt(2.), 10 * std::sqrt(2.)),
       {1, 0, 0}},
      {"cone that stands on a torus with its apex",
       torus,
       m.factory->CreateCone(VekMathAxis(VekMathPoint(0, 18, 0), m.z, m.x, m.y), 5, 0.5 * VekPIBY2, 0, Vek2PI,
                             -5 * std::sqrt(2.), 10 * std::sqrt(2.)),
       {1, 0, 0}},
      {"torus and a plane whose corners lie on its seams",
       torus,
       m.Plane(VekMathPoint(10, 0, 3), m.x, m.z, 3),
       {0, 1, VekPI * 3}},
      {"torus around a double cone that is as long on both sides of its apex",
       torus,
       m.factory->CreateCone(VekMathAxis(VekMathPoint(0, 0, -5), m.y, m.x * -1, m.z), 5, 0.5 * VekPIBY2, 0, Vek2PI,
                             -5 * std::sqrt(2.) - 20, -5 * std::sqrt(2.) + 20),
       {0, 4, 2 * Vek2PI * 10}},
      {"sphere resting on a plane", sphere, level(10), {1, 0, 0}},
      {"sphere above a plane", sphere, level(10.01), {0, 0, 0}},
      {"cylinder cut almost along its axis",  // in arcs of circles too wide for a model
       m.Cylinder(axis, 10),
       m.Plane(o, m.y, VekMathVector(std::sin(2e-3), 0, std::cos(2e-3)), 60),
       {0, 2, 160 / std::cos(2e-3)}},
      {"cylinder in one a little wider", m.Cylinder(axis, 10), m.Cylinder(axis, 10.01), {0, 0, 0}},
      {"cylinder moved by a few resolutions",
       m.Cylinder(axis, 10),
       m.Cylinder(VekMathAxis(VekMathPoint(0.01, 0, 0), m.x, m.y, m.z), 10),
       {0, 2, 160}},
      {"wave that crosses its like at next to no angle", wave(0), wave(3e-5), {0, 1, 100}},
      {"loop that touches a seam",
       m.factory->CreateSphere(VekMathAxis(o, (m.z - m.x) * r, m.y * -1, (m.z + m.x) * r), 10),
       m.Cylinder(VekMathAxis(VekMathPoint(0, 10, 0), m.y, m.x * -1, m.z), 10),
       {0, 1, 63.944889136966191}},
      {"loop that touches the borders of half a cone in two places",
       m.factory->CreateCone(VekMathAxis(VekMathPoint(0, -5, 5), m.z, m.y * -1, m.x), 5, 0.5 * VekPIBY2, VekPI, Vek2PI,
                             -5 * std::sqrt(2.), 15),
       m.factory->CreateCylinder(VekMathAxis(o, m.x * 0.6 + m.y * 0.8, m.y * 0.6 - m.x * 0.8, m.z), 5, -20, 20, 0,
                                 Vek2PI),
       {0, 1, 51.46609}},
      {"sheet that bends through a seam at next to no angle",
       m.Cylinder(axis, 10),
       MakeSplineSurface(
           m.factory,
           [](double u, double v) { return VekMathPoint(5 + 10 * u, 1e-6 * std::pow(40 * v - 20, 3), 40 * v - 20); },
           10, 40),
       {0, 2, 40}},
      {"sheet that leaves a seam by hardly more than the resolution",
       m.factory->CreateCylinder(axis, 5, -10, 10, 0, Vek2PI),
       MakeSplineSurface(
           m.factory,
           [](double u, double v) {
             // Runs from -12 to 12, past both ends of the cylinder. The sine below is zero at
             // heights -9.6 and -9.6 + 18.5 = 8.9, where the sheet crosses the seam at y = 0.
             // These two places split the line of length 20 into the three curves expected.
             const double height = 24 * v - 12;
             return VekMathPoint(1 + 12 * u, 1.1e-3 * std::sin(VekPI * (height + 9.6) / 18.5), height);
           },
           12, 24),
       {0, 3, 20}},
      {"slanted cut by a plane that ends at the vertex on the seam",
       m.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, -5, 5), m.x, m.y * 0.8 - m.z * 0.6, m.y * 0.6 + m.z * 0.8),
                                 5, -20, 20, 0, Vek2PI),
       m.Plane(VekMathPoint(-10, -10, 0), m.z, m.x, 15),
       {0, 1, 4 * 5 / 0.6 * std::comp_ellint_2(0.8)}},
      {"double cone cut through its axis",
       m.factory->CreateCone(VekMathAxis(VekMathPoint(0, -5, 0), m.z, m.y * -1, m.x), 5, 0.5 * VekPIBY2, 0, Vek2PI,
                             -10 * std::sqrt(2.), 15),
       m.Plane(VekMathPoint(0, -5, 0), m.z, m.x, 15),
       {0, 4, 40 * std::sqrt(2.)}},
      {"saddle of three valleys, x^3 - 3 x y^2", MonkeySaddle(m), level(0), {0, 6, 20 + 40 * std::sqrt(4. / 3)}},
      {"cone whose rim touches a plane",
       m.factory->CreateCone(VekMathAxis(o, m.x * 0.6 + m.y * 0.8, m.y * 0.6 - m.x * 0.8, m.z), 5, 0.5 * VekPIBY2, 0,
                             Vek2PI, -5, 0),
       m.Plane(VekMathPoint(5, 0, 0), m.y, m.z, 30),
       {1, 0, 0}},
      {"torus cut twice", torus, level(1), {0, 2, 2 * Vek2PI * 10}},
      {"cylinder and slanted plane",
       m.Cylinder(axis, 10),
       m.Plane(o, m.x, VekMathVector(0, 0.8, 0.6), 40),
       {0, 1, 4 * 12.5 * std::comp_ellint_2(0.6)}},
  };
  // Either order of the surfaces has to give the same answer, so the expected values are written
  // once.
  for (const auto& c : cases)
    for (const bool swapped : {false, true}) {
      SCOPED_TRACE(std::string(c.name) + (swapped ? ", swapped" : ""));
      const Answer found = swapped ? Intersect(m, c.b, c.a) : Intersect(m, c.a, c.b);
      EXPECT_EQ(found.points, c.expected.points);
      EXPECT_EQ(found.curves, c.expected.curves);
      EXPECT_EQ(found.regions, c.expected.regions);
      // The tolerance is relative. Where no curve is expected it is zero, which holds because the
      // sum then stays at exactly 0.
      EXPECT_NEAR(found.length, c.expected.length, 1e-6 * c.expected.length);
    }
}

// Their branches miss each other by some hundredths, over which the surfaces don't part. They are told as those that
// cross: no hairs between them, and straight ends, beside which parallels find room.
TEST(SurfaceSurface, PipesMayBeEqualButForRounding) {
  const Model m;
  const VekMathAxis axis(VekMathPoint(), m.x, m.y, m.z);
  // With a radius of 1000, deviations of some 1e-7 are lost in the size of the pipes but still
  // tear the places where the two ellipses would cross.
  VekSurface* const pipe = m.factory->CreateCylinder(axis, 1000, -2000, 2000, 0, Vek2PI);
  // Each pair is an excess of the branch's radius and a shift of its axis along y. They are tried
  // one at a time.
  for (const auto& [wider, aside] : {std::pair(3e-7, 0.), {1e-6, 0.}, {-1e-6, 0.}, {0., 5e-7}}) {
    SCOPED_TRACE(testing::Message() << wider << ", " << aside);
    VekSurface* const branch = m.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, aside, 0), m.y, m.z, m.x),
                                                         1000 + wider, -2000, 2000, 0, Vek2PI);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, pipe, branch, VekSkillRunNow));
    // The same number as for exactly equal cylinders in the table of known answers: two ellipses,
    // cut where they meet and at the seams.
    EXPECT_EQ(op->GetNumberOfCurves(), 6);
    while (op->NextCurve()) {
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      const double low = edge->GetLimits().GetLowParam(), high = edge->GetLimits().GetHighParam();
      // Distances in the parameter of the edge, measured inwards from both ends. Several are tried
      // because a hook at an end may be shorter than the larger ones or too small to notice at the
      // smallest.
      for (const double inside : {0.02, 0.1, 0.3, 2.})
        for (const auto& [end, there] : {std::pair(low, low + inside), {high, high - inside}}) {
          const VekMathVector a = edge->EvalFirstDeriv(edge->CreateParam(end)),
                              b = edge->EvalFirstDeriv(edge->CreateParam(there));
          // The tangent at the end and the one farther in may differ by about 18 degrees at most,
          // as cos 18 is 0.95. Dividing by the norms is avoided by multiplying the right side, so
          // the speed of the parameter does not matter.
          EXPECT_GT(a * b, 0.95 * a.Norm() * b.Norm()) << inside;
        }
    }
  }
}

// The branches cross on the seam of the ring, where rounding tears them. One of four was lost.
TEST(SurfaceSurface, PinsMayBeAsThickAsTheirRingButForRounding) {
  const Model m;
  // The middle line of the tube passes through the origin along z, and the pin runs along x
  // through the same place, so they cross at right angles with nearly equal radii of 1.
  VekSurface* const ring =
      m.factory->CreateTorus(VekMathAxis(VekMathPoint(-10, 0, 0), m.x, m.z, -m.y), 10, 0, Vek2PI, 1, 0, Vek2PI);
  for (const double wider : {3e-7, -3e-7})
    for (const double aside : {0., 3e-7}) {
      SCOPED_TRACE(testing::Message() << wider << ", " << aside);
      VekSurface* const pin = m.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, aside, 0), m.y, m.z, m.x),
                                                        1 + wider, -2.5, 3, 0, Vek2PI);
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, ring, pin, VekSkillRunNow));
      double length = 0;
      while (op->NextCurve())
        length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
      // Two equal cylinders of radius 1 would give 8 sqrt(2) E(sqrt(0.5)) = 15.28; the bend of the
      // ring adds a little. A missing branch would take away nearly 4, far more than the
      // tolerance.
      EXPECT_NEAR(length, 15.305, 0.01);
    }
}

// Patches that meet where a ring rests on a table have a hair of a crease there when their poles were rounded. Parts of
// the contact were lost.
TEST(SurfaceSurface, ARingThatWasRoundedRestsOnATable) {
  const Model m;
  const double c = std::cos(1), s = std::sin(1);
  // An orthonormal frame that is turned away from the coordinate axes, so that rounding the
  // coordinates disturbs the poles unevenly.
  const VekMathVector x(c, s, 0), y(-s * c, c * c, s), z = x ^ y;
  const double radius = 8, thickness = 0.75;
  // Four quadratic quarters with double knots between them need 4 * 2 + 1 = 9 poles around, and
  // the last one lies where the first does.
  const VekKnotVector quarters = MakeKnots(2, {0, 0.25, 0.5, 0.75, 1}, {2, 2, 2});
  const auto getCorner = [](int i, double& a,
                            double& b) {  // of the square around a circle, and the middles of its sides
    // Steps of 45 degrees: even i are middles of sides at distance 1, odd i are corners at
    // sqrt(2). For i = 1 this gives (1, 1).
    const double angle = i * VekPI / 4, out = i % 2 ? std::sqrt(2.) : 1;
    a = out * std::cos(angle), b = out * std::sin(angle);
  };
  for (const double digit : {1e-7, 1e-6, 1e-5}) {
    SCOPED_TRACE(digit);
    VekMathGridOfPoints poles(9, 9);
    std::vector<double> weights;
    for (int j = 0; j < 9; ++j)
      for (int i = 0; i < 9; ++i) {
        double along, across, out, up;
        getCorner(i, along, across), getCorner(j, out, up);
        // The first circle sets the direction around the axis, the second one the distance from it
        // and the height. Its top lies at height thickness over the circle of the given radius,
        // where the table touches.
        const VekMathVector place = (x * along + y * across) * (radius + thickness * out) + z * (thickness * up);
        poles(i, j) = VekMathPoint(std::round(place[0] / digit) * digit, std::round(place[1] / digit) * digit,
                                   std::round(place[2] / digit) * digit);
        // A corner has the weight sqrt(0.5) in each direction, hence 0.5 in both. The product
        // stays the same when i and j are exchanged, so the order in which the loops fill the
        // array has no effect on it.
        weights.push_back((i % 2 ? std::sqrt(0.5) : 1) * (j % 2 ? std::sqrt(0.5) : 1));
      }
    VekSurface* const ring = m.factory->CreateNurbsSurface(quarters, quarters, 1, poles, weights.data());
    for (const double half : {20., 7.}) {  // the ring reaches beyond the small one, but for four arcs at its corners
      VekSurface* const table = m.Plane(VekMathPoint() + z * thickness, x, y, half);
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, ring, table, VekSkillRunNow));
      double length = 0;
      while (op->NextCurve())
        length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
      // A side at distance h from the centre cuts off an arc of 2 acos(h / radius), and there are
      // four sides. For h = 7 and radius 8 that leaves 2 pi - 8 * 0.505 = 2.24 radians, or a
      // length of 17.9.
      EXPECT_NEAR(length, (half > radius ? Vek2PI : Vek2PI - 8 * std::acos(half / radius)) * radius, 0.01) << half;
    }
  }
}

// Rounding may bring limits a little beyond the surface, which goes on there.
TEST(SurfaceSurface, LimitsMayReachBeyondASurface) {
  const Model m;
  VekSurface* const wave = MakeSplineSurface(
      m.factory, [](double u, double v) { return VekMathPoint(50 * u, 50 * v, 4 * std::sin(5 * u)); }, 50, 50);
  // The wave is at height 1 where sin(5 u) = 0.25, that is at x = 2.5 and x = 28.9, both well
  // inside the limits. Widening these must neither lose a curve nor add one.
  VekSurface* const ground = m.Plane(VekMathPoint(25, 25, 1), m.x, m.y, 40);
  for (const double beyond : {0., 1e-12, 1.}) {
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, wave, ground, VekSkillUnrun));
    VekSurLimits limits(-beyond, -beyond, 50 + beyond, 50 + beyond, wave->GetParamReference());
    // Has to come before Run, which is why the operator is created unrun.
    op->SetLimits(&limits, nullptr);
    op->Run();
    EXPECT_EQ(op->GetNumberOfCurves(), 2) << beyond;
  }
}

// Parallels and meridians: straight on the curved surface, circles in the plane and in space.
TEST(SurfaceSurface, CirclesAreHandedOutAsCircles) {
  const Model m;
  const VekMathPoint o;
  const VekMathAxis axis(o, m.x, m.y, m.z);
  // A direction between the axes, so that the planes through it and z cut along meridians away
  // from the seam.
  const VekMathVector aside(std::cos(0.5), std::sin(0.5), 0);
  VekSurface* const sphere = m.factory->CreateSphere(axis, 10);
  VekSurface* const torus = m.factory->CreateTorus(axis, 10, 0, Vek2PI, 3, 0, Vek2PI);
  // Begins at height 1, exactly in the plane of the test. The surface turned from it meets the
  // plane along its own border, a circle of radius 10.
  VekLine* const slope = m.factory->CreateLine(VekMathPoint(10, 0, 1), VekMathPoint(12, 0, 5));
  VekSurface* const turned = m.factory->CreateRevolutionSurface(slope, slope->GetLimits(), axis, 0, Vek2PI);
  const struct {
    const char* name;
    VekSurface* surface;
    VekMathVector first, second;  // of a plane through (0, 0, 1)
    int curves;
    // The part of a cylinder covers angles from 1 to 5, which at radius 10 is 40 long. The cone
    // widens by 45 degrees, so at height 1 its radius is 11.
    double length;
  } cases[] = {
      {"cylinder", m.Cylinder(axis, 10), m.x, m.y, 1, Vek2PI * 10},
      {"part of a cylinder", m.factory->CreateCylinder(axis, 10, -5, 5, 1, 5), m.y, m.x, 1, 40},
      {"cone", m.factory->CreateCone(axis, 10, 0.5 * VekPIBY2, 0, Vek2PI, -5, 5), m.x, m.y, 1, Vek2PI * 11},
      {"sphere's parallel", sphere, m.y, m.x, 1, Vek2PI * std::sqrt(99.)},
      {"sphere's meridian", sphere, aside, m.z, 2, Vek2PI * 10},
      {"torus's meridian", torus, m.z, aside, 2, 2 * Vek2PI * 3},
      {"ends of half a torus", m.factory->CreateTorus(axis, 10, 0, VekPI, 3, 0, Vek2PI), m.x, m.z, 2, 2 * Vek2PI * 3},
      {"end of a turned surface", turned, m.x, m.y, 1, Vek2PI * 10},
  };
  for (const auto& c : cases)
    for (const int planeSide : {0, 1}) {
      SCOPED_TRACE(testing::Message() << c.name << ", plane " << planeSide);
      VekSurface* const plane = m.Plane(VekMathPoint(0, 0, 1), c.first, c.second, 30);
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, planeSide ? c.surface : plane, planeSide ? plane : c.surface, VekSkillRunNow));
      double length = 0;
      EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
      while (op->NextCurve()) {
        VekEdgeCurve* const edge = op->GetEdgeCurve();
        // Ends the test here, since the lines below dereference the edge.
        ASSERT_NE(edge, nullptr);
        // Much tighter than the resolution asked for elsewhere: exact circles and lines leave
        // nothing but rounding.
        EXPECT_LE(edge->ComputeMaxGap(), 1e-9);
        EXPECT_TRUE(edge->GetCurveOn(plane)->IsATypeOf(VekPCircle::kType));
        EXPECT_TRUE(edge->GetCurveOn(c.surface)->IsATypeOf(VekPLine::kType));
        const VekCurve* const curve = op->GetCurve();
        EXPECT_TRUE(curve->IsATypeOf(VekCircle::kType));
        // Measures the circle in space rather than the edge, so that its limits are checked as
        // well as its type.
        length += Length(curve);
      }
      EXPECT_NEAR(length, c.length, 1e-9 * c.length);
    }
}

// A round that continues a floor, approximated more or less closely.
TEST(SurfaceSurface, FacesThatJoinSmoothlyDoNotCross) {
  const TestModel m;
  VekSurface* const floor = MakeSplineSurface(
      m.factory, [](double u, double v) { return VekMathPoint(40 * u - 40, 70 * v - 10, 0); }, 40, 70, 4, 4);
  const struct {
    int places;
    double angle;  // at which it leaves the floor
    VekIntersectionSign sign;
    VekIntersectionCrossing crossing;
  } cases[] = {{30, 0, VekIntersectionSignSameDirection, VekIntersectionCrossingFalsePositive},
               {8, 0, VekIntersectionSignSameDirection, VekIntersectionCrossingFalsePositive},
               {5, 0, VekIntersectionSignUnknown, VekIntersectionCrossingUnknown},
               {30, 0.005, VekIntersectionSignUnknown, VekIntersectionCrossingUnknown},
               {30, 0.02, VekIntersectionSignNegative, VekIntersectionCrossingTrue}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.places << " places, " << c.angle);
    // An arc of radius 10 that begins at x = 0, z = 0 for any angle, because the values at u = 0
    // are subtracted. It thus meets the border of the floor, and the angle is the slope at which
    // it leaves it. Its width from y = 0 to 50 lies within that of the floor.
    const auto arc = [&](double u, double v) {
      const double t = c.angle + u;
      return VekMathPoint(10 * (std::sin(t) - std::sin(c.angle)), 50 * v, 10 * (std::cos(c.angle) - std::cos(t)));
    };
    VekSurface* const round = MakeSplineSurface(m.factory, arc, 10, 50, c.places, 4);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, floor, round, VekSkillRunNow));
    // The questions below are about the current curve, so without one the test has to stop.
    ASSERT_TRUE(op->NextCurve());
    EXPECT_EQ(op->GetSignatureOn(floor), c.sign);
    EXPECT_EQ(op->GetCrossingOn(floor), c.crossing);
  }
}

TEST(SurfaceSurface, TellsOnWhichSideTheOtherTouches) {
  const Model m;
  // The axis lies at z = 10, the normal of a cylinder points outwards.
  VekSurface* const cylinder = m.Cylinder(VekMathAxis(VekMathPoint(0, 0, 10), m.y, m.z, m.x), 10);
  // Touches the smaller cylinder from outside along the line through the origin in the direction
  // of x, and holds it inside.
  VekSurface* const around = m.Cylinder(VekMathAxis(VekMathPoint(0, 0, 15), m.y, m.z, m.x), 15);
  VekSurface* const up = m.Plane(VekMathPoint(), m.x, m.y, 30);
  VekSurface* const down = m.Plane(VekMathPoint(), m.y, m.x, 30);
  // The side is told by the normal of the surface asked about. The cylinder lies above both
  // planes, which is the positive side for the one facing up and the negative side for the one
  // facing down.
  const auto above = VekIntersectionCrossingFalsePositive, below = VekIntersectionCrossingFalseNegative;
  const struct {
    VekSurface* other;
    VekIntersectionCrossing onCylinder, onOther;
  } cases[] = {{up, above, above}, {down, above, below}, {around, above, below}};
  for (const auto& c : cases)
    for (const bool isSwapped : {false, true}) {
      // The place of the case in the table, then whether it is swapped: "10" is the plane facing
      // down, not swapped. This needs c to be a reference into the array.
      SCOPED_TRACE(testing::Message() << &c - cases << isSwapped);
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, isSwapped ? c.other : cylinder, isSwapped ? cylinder : c.other, VekSkillRunNow));
      ASSERT_TRUE(op->NextCurve());
      // Asked by surface and not by position, so the expected sides hold for both orders.
      EXPECT_EQ(op->GetCrossingOn(cylinder), c.onCylinder);
      EXPECT_EQ(op->GetCrossingOn(c.other), c.onOther);
    }
}
