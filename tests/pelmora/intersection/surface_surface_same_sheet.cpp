// The same shape twice, as drawings have it: what both hold is known in closed form.

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "MakeKnots.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekNearCopies.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSurLimits.h"
#include "VekSurSurPair.h"
#include "VekTorus.h"
#include "pelmora/approximation/VekFrFApproxSurface.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekCrvLengths.h"
#include "pelmora/mass/VekDynMassProperties1D.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

// Area of the current region in the parameter plane of a surface, whose borders are straight there.
double GetArea(VekIntersectionSurSur& op, VekSurface* surface) {
  // The call below fills these. sides holds one entry for each border and tells whether the walk
  // around the region follows that border from low to high (positive) or back. sense is the sign
  // the enclosed area must have on this surface.
  short *sides, sense;
  double area = 0, last[2];
  VekListPtrVekPCurve borders = op.GetSurfaceBoundaries(surface, &sides, &sense);
  // The list of borders counts from 1 and the array of sides from 0, hence sides[i - 1] beside
  // borders[i]. Just the two ends of a border enter the sum, so a border that is curved in the
  // parameter plane would give a wrong area.
  for (int i = 1; i <= borders.Size(); ++i) {
    const VekCrvLimits limits = borders[i]->GetLimits();
    for (const bool isEnd : {false, true}) {
      VekSurParam place;
      double x[2];
      // Both flags decide the end together. With a positive side the walk reads low, then high;
      // with a negative one isEnd == false gives high first and low afterwards. Reading them in
      // the wrong order would tangle the polygon and spoil its area.
      borders[i]->GetSurParam(isEnd == (sides[i - 1] > 0) ? limits.GetHigh() : limits.GetLow(), place);
      place.GetParams(x[0], x[1]);
      // One term of the shoelace formula, half the cross product of two places that follow each
      // other. The very first place has no predecessor yet, so its term is left out here and made
      // up for after the loop. The step from the end of one border to the start of the next is
      // summed too, and adds next to nothing where they meet.
      if (isEnd || i > 1) area += 0.5 * (last[0] * x[1] - x[0] * last[1]);
      std::copy_n(x, 2, last);
    }
  }
  VekSurParam place;
  double x[2];
  // The place where the walk began, read once more: the term from the last place back to it closes
  // the polygon.
  borders[1]->GetSurParam(sides[0] > 0 ? borders[1]->GetLimits().GetLow() : borders[1]->GetLimits().GetHigh(), place);
  place.GetParams(x[0], x[1]);
  area += 0.5 * (last[0] * x[1] - x[0] * last[1]);
  // The sum is positive for a walk against the clock. Its product with sense must be positive, so
  // a border with a wrong side, or a region told with the wrong orientation, fails here although
  // the absolute area might still be right.
  EXPECT_GT(area * sense, 0);
  return std::fabs(area);
}

}  // namespace

TEST(SameSheet, HoldsWhatBothPartsHold) {
  const TestModel m;
  const VekMathPoint o(3, 4, 5);
  // z and x have length 1 and are perpendicular as typed: 0.36² + 0.48² + 0.8² = 1 and 0.36 * 0.8
  // - 0.48 * 0.6 = 0. The axis is aslant in space, so nothing gets by just because it runs along
  // x, y or z.
  const VekMathVector z(0.36, 0.48, 0.8), x(0.8, -0.6, 0), y = z ^ x;
  // One axis: the parts begin a quarter further, or look the other way.
  const VekMathAxis axis(o, x, y, z), turned(o, y, -x, z), upsideDown(o, y, x, -z);
  const auto cylinder = [&](const VekMathAxis& a, double h0, double h1, double turn) {
    return m.factory->CreateCylinder(a, 10, h0, h1, 0, turn);
  };
  const auto cone = [&](const VekMathAxis& a, double w0, double w1, double turn) {
    // The second number tilts the sides: the radius at way w along a side is 10 + w * cos(1),
    // which is what the apex below is computed from.
    return m.factory->CreateCone(a, 10, 1, 0, turn, w0, w1);
  };
  const auto torus = [&](const VekMathAxis& a, double b0, double b1) {
    return m.factory->CreateTorus(a, 10, 0, Vek2PI, 3, b0, b1);
  };
  // Parameters around the axis are lengths at radius 10, so a full turn is 62.8 wide and half a
  // turn 31.4. The radius of the cone falls to 0 at w = -10 / cos(1), about -18.51.
  const double all = Vek2PI * 10, half = VekPI * 10, apex = -10 / std::cos(1.);
  // The expected areas are products of overlaps. The half cylinders hold 0 to 180 and 90 to 270
  // degrees, heights 0 to 20 and -5 to 10: a quarter turn times 10. Upside down, heights -15 to 5
  // along -z are -5 to 15 along z, which leaves 15 above 0. Two full turns whose seams are a
  // quarter apart fall into two regions; with the seam in one place they stay one.
  const struct {
    const char* name;
    VekSurface *a, *b;
    int regions;
    double area;
    int curves = 0, points = 0;
  } cases[] = {
      {"half cylinders", cylinder(axis, 0, 20, VekPI), cylinder(turned, -5, 10, VekPI), 1, half / 2 * 10},
      {"half cylinders upside down", cylinder(axis, 0, 20, VekPI), cylinder(upsideDown, -15, 5, VekPI), 1,
       half / 2 * 15},
      {"cylinders whose seams part them", cylinder(axis, 0, 20, Vek2PI), cylinder(turned, 5, 30, Vek2PI), 2, all * 15},
      {"stacked cylinders", cylinder(axis, 0, 20, Vek2PI), cylinder(axis, 20, 30, Vek2PI), 0, 0, 1},
      {"cylinders that share a corner", cylinder(axis, 0, 20, VekPIBY2), cylinder(turned, 20, 30, VekPIBY2), 0, 0, 0,
       1},
      {"a cylinder a little wider", cylinder(axis, 0, 20, VekPI),
       m.factory->CreateCylinder(axis, 10.0005, 5, 20, 0, Vek2PI), 1, half * 15},
      {"cones", cone(axis, -5, 20, Vek2PI), cone(turned, 0, 30, Vek2PI), 2, all * 20},
      {"cones up to their apex", cone(axis, apex, 20, VekPI), cone(turned, apex, 0, Vek2PI), 2, half * -apex},
      {"tori", torus(axis, 0, Vek2PI), torus(upsideDown, 0, Vek2PI), 2, all * Vek2PI * 3},
      {"outer and upper half of a torus", torus(axis, -VekPIBY2, VekPIBY2), torus(axis, 0, VekPI), 1,
       all * VekPIBY2 * 3},
      {"upper and front half of a ball", m.factory->CreateSphere(axis, 10, 0, Vek2PI, 0, VekPIBY2),
       m.factory->CreateSphere(axis, 10, 0, VekPI, -VekPIBY2, VekPIBY2), 1, half * VekPIBY2 * 10},
  };
  // The order of the two parts must not matter. The area is measured on c.a in both runs, as the
  // closed forms are written in its parameters.
  for (const auto& c : cases)
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(std::string(c.name) + (isSwapped ? ", swapped" : ""));
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, isSwapped ? c.b : c.a, isSwapped ? c.a : c.b, VekSkillRunNow));
      double area = 0;
      while (op->NextSurface()) area += GetArea(*op, c.a);
      EXPECT_EQ(op->GetNumberOfSurfaces(), c.regions);
      // The tolerance is relative, so it is 0 for the cases that share no area. That is fine
      // there: without a region the sum stays exactly 0.
      EXPECT_NEAR(area, c.area, 1e-9 * c.area);
      EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
      EXPECT_EQ(op->GetNumberOfPoints(), c.points);
    }
}

// The area of the current region on the ball of radius 10, by its border on either part: the sum of sin(latitude) over
// the change of longitude, also where the border passes a pole.
static double GetBallArea(VekIntersectionSurSur& op, VekSurface* part) {
  short *sides, sense;
  VekListPtrVekPCurve borders = op.GetSurfaceBoundaries(part, &sides, &sense);
  std::vector<std::array<double, 2>> places;
  for (int i = 1; i <= borders.Size(); ++i) {
    // Borders may be curved in longitude and latitude, unlike those in GetArea, so each is sampled
    // at 301 places instead of its two ends.
    constexpr int kSteps = 300;
    for (int k = 0; k <= kSteps; ++k) {
      VekCrvParam at;
      VekSurParam place;
      // Runs from 0 to 1 along the border, or from 1 to 0 when its side is negative, so that the
      // places of all borders form one walk in order.
      at.SetParam(static_cast<double>(sides[i - 1] > 0 ? k : kSteps - k) / kSteps, borders[i]->GetLimits());
      borders[i]->GetSurParam(at, place);
      std::array<double, 2>& x = places.emplace_back();
      place.GetParams(x[0], x[1]);
    }
  }
  double area = 0;
  // Green's theorem turns the area into the integral of -sin(latitude) over the longitude.
  // Parameters are lengths, so both are divided by 10. The factor 50 is the squared radius 100
  // times the half of the mean of two sines. For the upper half ball the equator adds 0, and the
  // step back by a full turn at the pole, where the sine is 1, gives 100 * 2π = 628.3. The pair of
  // first and last place, taken first, closes the walk.
  for (size_t i = 0, last = places.size() - 1; i < places.size(); last = i++)
    area -= 50 * (std::sin(places[i][1] / 10) + std::sin(places[last][1] / 10)) * (places[i][0] - places[last][0]) / 10;
  // A region whose walk goes the other way round on this part yields a negative sum, which sense
  // turns back. Unlike GetArea, no absolute value is taken: a wrong sense makes the area negative
  // and the comparison fail.
  return sense * area;
}

// Parts of one ball with their poles anywhere, on the axes of the drawing and aslant; what they share is counted.
TEST(SameSheet, HoldsWhatPartsOfABallHold) {
  const TestModel m;
  // A fixed seed, so that a round that fails comes back with the next run.
  std::mt19937 random(7);
  const auto in = [&](double low, double high) { return std::uniform_real_distribution<double>(low, high)(random); };
  const VekMathVector axes[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  int regions = 0;
  for (int round = 0; round < 120; ++round) {
    SCOPED_TRACE(round);
    VekSurface* parts[2];
    for (VekSurface*& part : parts) {
      // Even rounds take poles along x, y or z and limits at quarter turns, where borders of both
      // parts often coincide. Odd rounds take any directions, where borders cross at odd places.
      const bool isDrawn = round % 2 == 0;
      const size_t k = random() % 3;
      VekMathVector z = isDrawn ? axes[k] : VekMathVector(in(-1, 1), in(-1, 1), in(-1, 1)), x = axes[(k + 1) % 3];
      // Removes from x what it has along z and makes it a unit vector again, so that x, z ^ x and
      // z are a right-handed frame also when z is aslant. For drawn parts x is perpendicular
      // already and doesn't change.
      z.Normalize(), x = x - z * (x * z), x.Normalize();
      // Drawn parts go around by a half or a full turn, the others by any angle from 1 radian up.
      // Half of the parts, by chance, begin at the equator and the others at the lower pole.
      const double turn = isDrawn ? VekPI * (1 + random() % 2) : in(1, Vek2PI), low = random() % 2 ? -VekPIBY2 : 0;
      // Drawn parts reach up to the pole. The aslant ones end at latitude 1.2, short of 1.57, and
      // so have a round border about their upper pole.
      part =
          m.factory->CreateSphere(VekMathAxis(VekMathPoint(), x, z ^ x, z), 10, 0, turn, low, isDrawn ? VekPIBY2 : 1.2);
    }
    constexpr int kSamples = 20000;
    int shared = 0;
    for (int i = 0; i < kSamples; ++i) {  // evenly over the ball
      // Slices of a ball of equal height have equal areas, so heights at even steps weigh each
      // sample alike. They run from -0.99995 to 0.99995: the poles themselves, where the longitude
      // is undefined, are left out.
      const double height = (2 * i + 1.) / kSamples - 1, r = std::sqrt(1 - height * height),
                   turn = 2.399963229728653 * i;
      const VekMathPoint place(10 * r * std::cos(turn), 10 * r * std::sin(turn), 10 * height);
      VekSurParam at;
      // A place counts if both parts find it within their own limits. The && leaves true or false,
      // which adds 1 or 0.
      shared += parts[0]->InvertPoint(place, parts[0]->GetLimits(), at) &&
                parts[1]->InvertPoint(place, parts[1]->GetLimits(), at);
    }
    // The whole ball has 4π * 100 = 1256.6. The share of samples that both parts hold, times this,
    // is the reference, found without the intersection under test.
    const double whole = 2 * Vek2PI * 100, expected = whole * shared / kSamples;
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, parts[0], parts[1], VekSkillRunNow));
    // Measured once by the borders on either part: both descriptions of one region have to enclose
    // the same area.
    double areas[2] = {};
    while (op->NextSurface())
      for (int i = 0; i < 2; ++i) areas[i] += GetBallArea(*op, parts[i]);
    // Half a percent of the ball, about 6.3, leaves room for the counted reference and for the
    // steps along the borders.
    for (const double area : areas) EXPECT_NEAR(area, expected, 0.005 * whole);
    regions += op->GetNumberOfSurfaces();
  }
  // Enough rounds must have had something in common, or the comparisons above would hold for
  // little more than empty results.
  EXPECT_GE(regions, 100);
}

// An arc turned about its diameter is a part of a ball, too.
TEST(SameSheet, TurnedBallsShareWhatBallsShare) {
  const TestModel m;
  std::mt19937 random(5);
  const VekMathVector axes[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  for (int round = 0; round < 40; ++round) {
    VekSurface* parts[2][2];
    // The names refer to the entries of parts, so assigning to them fills the array: index 0 is
    // the exact ball, index 1 the same patch as a turned arc.
    for (auto& [ball, turned] : parts) {
      const size_t k = random() % 3;
      const VekMathVector x = axes[(k + 1) % 3], y = axes[(k + 2) % 3], z = axes[k];
      // Starts at one of four quarter turns and goes on for one to four of them, so the end may
      // lie beyond a full turn: start 270 degrees and four quarters give 270 to 630.
      const double start = random() % 4 * VekPIBY2, end = start + (1 + random() % 4) * VekPIBY2,
                   low = random() % 2 ? -VekPIBY2 : 0;
      ball = m.factory->CreateSphere(VekMathAxis(VekMathPoint(), x, y, z), 10, start, end, low, VekPIBY2);
      // The arc lies in the plane of x and z, so its angle is the latitude. Turned about z from
      // start to end, it covers the very patch of the ball above.
      VekCircle* const arc = m.factory->CreateCircle(10, VekMathPlane(VekMathPoint(), x, z), low, VekPIBY2);
      turned =
          m.factory->CreateRevolutionSurface(arc, arc->GetLimits(), VekMathAxis(VekMathPoint(), x, y, z), start, end);
    }
    // Describes a result by its counts and the length of all region borders. The length is rounded
    // to hundredths, so that results of different kinds of surface can be compared for equality in
    // spite of small differences.
    const auto ask = [&](VekSurface* a, VekSurface* b) {
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(m.factory, m.newest, a, b, VekSkillRunNow));
      double length = 0;
      while (op->NextSurface()) {
        short *sides, n1, n2;
        const VekListPtrVekEdgeCurve borders = op->GetSurfaceBoundaries(&sides, &n1, &n2);
        for (int i = 1; i <= borders.Size(); ++i) {
          const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(borders[i]));
          length += mass->GetLength();
        }
      }
      return std::array<double, 4>{double(op->GetNumberOfSurfaces()), double(op->GetNumberOfCurves()),
                                   double(op->GetNumberOfPoints()), std::round(100 * length)};
    };
    const auto expected = ask(parts[0][0], parts[1][0]);
    // The two bits pick which part is the turned one: 1 takes turned and ball, 2 ball and turned,
    // 3 both turned. Kind 0 would be the two balls that gave the expected values.
    for (const int kinds : {1, 2, 3})
      EXPECT_EQ(ask(parts[0][kinds & 1], parts[1][kinds / 2]), expected) << round << kinds;
  }
}

// Balls that keep within the resolution of each other are one, wherever their poles are.
TEST(SameSheet, BallsBesideEachOtherAreOne) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(VekMathPoint(), x, y, z), 40);
  for (VekMathVector pole : {VekMathVector(1, 2, 3), VekMathVector(1, 0, 1), VekMathVector(5, -1, 2)}) {
    pole.Normalize();
    // The cross product needs a pole that isn't parallel to y, which holds for the three above.
    // first, pole ^ first and pole then form a right-handed frame.
    VekMathVector first = pole ^ y;
    first.Normalize();
    // The centre is moved by sqrt(0.25 + 0.16 + 0.16) = 0.755 thousandths, less than the
    // resolution of 0.001. No place of one ball is farther than that from the other.
    VekSurface* const beside =
        m.factory->CreateSphere(VekMathAxis(VekMathPoint(0.0005, 0.0004, 0.0004), first, pole ^ first, pole), 40);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, ball, beside, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1) << pole[0];
    // Two exact balls with different centres would cross in a circle. Within the resolution this
    // circle must not be told beside the shared region.
    EXPECT_EQ(op->GetNumberOfCurves() + op->GetNumberOfPoints(), 0) << pole[0];
  }
}

// An imported ball is a NURBS surface. Wherever the poles of the other ball are, whole or in part, it shares with it
// what the exact one does: up to 351 curves were told along which rounding made the surfaces cross.
TEST(SameSheet, AnImportedBallSharesWhatTheExactOneDoes) {
  const TestModel m;
  const VekMathPoint centre(12, -7, 3);
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(centre, x, y, z), 5);
  // Asks for the whole ball to 1e-4, a tenth of the resolution, so that the result still counts as
  // the same sheet as the exact ball.
  const std::unique_ptr<VekFrFApproxSurface> approximation(
      VekCreateFrFApproxSurface(m.factory, m.newest, ball, ball->GetLimits(), 1e-4, VekSkillRunNow));
  VekSurface* const imported = approximation->GetResult();
  // Takes more into account than the counts: how many borders the regions have, the sums of their
  // senses on the first and second surface, and the length in hundredths. A region cut into other
  // pieces or turned over on one surface thus makes a difference.
  const auto ask = [&](VekSurface* a, VekSurface* b) {
    const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(m.factory, m.newest, a, b, VekSkillRunNow));
    double edges = 0, length = 0;
    std::array<int, 2> upright = {};
    while (op->NextSurface()) {
      short *sides, n1, n2;
      const VekListPtrVekEdgeCurve borders = op->GetSurfaceBoundaries(&sides, &n1, &n2);
      // The senses are added up over the regions, so the two sums tell how many more regions are
      // upright than reversed on either surface.
      edges += borders.Size(), upright[0] += n1, upright[1] += n2;
      for (int i = 1; i <= borders.Size(); ++i) {
        const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(borders[i]));
        length += mass->GetLength();
      }
    }
    return std::array<double, 7>{double(op->GetNumberOfSurfaces()),
                                 double(op->GetNumberOfCurves()),
                                 double(op->GetNumberOfPoints()),
                                 edges,
                                 double(upright[0]),
                                 double(upright[1]),
                                 std::round(100 * length)};
  };
  const struct {
    VekMathVector pole, seam;
  } cases[] = {{z, -x}, {-z, x}, {x, z}, {x, -z}, {y, z}, {y, -x}, {{1, 0, 1}, y}, {{1, 2, 3}, y}};
  // The poles go from those of the imported ball itself, over the axes in its equator, to
  // directions aslant, as the behaviour near its poles and seam differs most there.
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    // The double cross product leaves the part of the seam that is perpendicular to the pole. For
    // pole (1, 2, 3) and seam y it gives 14 * (0, 1, 0) - 2 * (1, 2, 3) = (-2, 10, -6), whose
    // product with the pole is 0. It has to be computed before the pole is normalized or after,
    // but not with zero length: no seam above is parallel to its pole.
    VekMathVector pole = c.pole, seam = pole ^ (c.seam ^ pole);
    pole.Normalize(), seam.Normalize();
    const VekMathAxis axis(centre, seam, pole ^ seam, pole);
    // The whole ball, half of its turn, and a zone from its equator up to latitude 1.
    for (VekSurface* const other : {m.factory->CreateSphere(axis, 5), m.factory->CreateSphere(axis, 5, 0, VekPI),
                                    m.factory->CreateSphere(axis, 5, 0, Vek2PI, 0, 1)}) {
      const auto expected = ask(ball, other);
      // Makes sure that the exact balls share something; otherwise two empty results would agree
      // below.
      EXPECT_GE(expected[0], 1);
      EXPECT_EQ(ask(imported, other), expected);
      // The swapped order is held against the exact result in the same order, not against
      // expected: the senses of first and second surface change places with the order.
      EXPECT_EQ(ask(other, imported), ask(other, ball));
    }
  }
}

// A ball without a cap and one without a slice of its longitudes: what is missing in the second one is a hole.
TEST(SameSheet, HolesOfASharedFaceAreSurrounded) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // capped lacks what is above latitude 1 about z. sliced has its poles along y and lacks 0.283 +
  // 0.3 radians of longitude about -x, a slice from pole to pole. The slice stays clear of the
  // cap, so the shared face has two separate gaps.
  VekSurface *const capped = m.factory->CreateSphere(VekMathAxis(VekMathPoint(), x, y, z), 5, 0, Vek2PI, -VekPIBY2, 1),
                    *const sliced = m.factory->CreateSphere(VekMathAxis(VekMathPoint(), -x, z, y), 5, 0.3, 6);
  for (const bool isSwapped : {false, true}) {
    const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
        m.factory, m.newest, isSwapped ? sliced : capped, isSwapped ? capped : sliced, VekSkillRunNow));
    double length = 0;
    // The border of the gap in the second surface comes as curves of the result, not as a border
    // of the region, so the curves are what is measured here.
    while (op->NextCurve()) {
      const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
      length += mass->GetLength();
    }
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
    // With capped first, the hole is the slice, bounded by two half circles of radius 5, together
    // 31.4. With sliced first it is the cap, whose circle has radius 5 * cos(1) = 2.70 and length
    // 16.97.
    EXPECT_NEAR(length, isSwapped ? Vek2PI * 5 * std::cos(1) : Vek2PI * 5, 1e-6);
  }
}

// Splines swing on beside a pit, so that some patches part by hardly more than the resolution, and only between the
// places at which they are compared.
TEST(SameSheet, ASheetSharesAllAroundAPitThatWasDugInIt) {
  const TestModel m;
  const VekSurface* sheets[2];
  // Depth 0 gives the level sheet at index 0, depth 4 the one with the pit at index 1.
  for (const int depth : {0, 4}) {
    const auto dig = [&](double u, double v) {
      // inside is 1 in the middle of the pit and 0 at radius 10. Its square makes the pit end with
      // a level slope, so there is no crease at its edge.
      const double x = 260 * u, y = 260 * v, inside = 1 - (std::pow(x - 130, 2) + std::pow(y - 130, 2)) / 100;
      return VekMathPoint(x, y, inside > 0 ? -depth * inside * inside : 0);
    };
    sheets[depth ? 1 : 0] = MakeSplineSurface(m.factory, dig, 260, 260, 26, 26);
  }
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, sheets[0], sheets[1], VekSkillRunNow));
  // The ground around the pit encloses it and must stay one region, though some patches beside it
  // are just too far apart.
  EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
}

// Rounding brings an end of a border a little farther apart than the sheets are elsewhere.
TEST(SameSheet, AllBordersOfSheetsOneResolutionApartHaveCurves) {
  const TestModel m;
  VekSurface* sheets[2];
  for (const int i : {0, 1}) {
    // Five poles each way fit three patches of degree 2, as the knots below have: the number of
    // poles is that of the patches plus the degree. The same count holds for the other grids in
    // these tests.
    VekMathGridOfPoints poles(5, 5);
    // The last row of poles lifts one side from height 1 to 2. The second sheet is the first one
    // raised by 0.001, exactly the resolution, so rounding alone decides whether a place counts as
    // shared.
    for (int u = 0; u < 5; ++u)
      for (int v = 0; v < 5; ++v) poles(u, v) = VekMathPoint(10 * u, 10 * v, (u == 4 ? 2 : 1) + 0.001 * i);
    const VekKnotVector knots = MakeKnots(2, {0, 10, 20, 30});
    sheets[i] = m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  }
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, sheets[0], sheets[1], VekSkillRunNow));
  ASSERT_TRUE(op->NextSurface());
  short *sides, senses[2];
  const VekListPtrVekEdgeCurve borders = op->GetSurfaceBoundaries(&sides, &senses[0], &senses[1]);
  ASSERT_EQ(borders.Size(), 4);
  // Both sheets end in the same four sides, and for each of them the list must hold an edge curve
  // and not a null pointer.
  for (int i = 1; i <= 4; ++i) EXPECT_TRUE(borders[i]) << i;
}

// The outline of the pits comes so near a corner of what the sheets share all around that a piece of 0.04 is cut off
// there.
TEST(SameSheet, WhatLiesInAHoleOfASharedFaceIsFound) {
  const TestModel m;
  // The middles are sqrt(10² + 30²) = 31.6 apart, less than the radii 28 and 21 together, so the
  // pits run into each other and have one outline.
  const struct { double x, y, radius, depth; } pits[] = {{150, 150, 28, 8}, {140, 120, 21, 7}};
  VekSurface* sheets[2];
  for (const bool isDug : {false, true})
    sheets[isDug] = MakeSplineSurface(
        m.factory,
        [&](double u, double v) {
          const double x = 200 * u, y = 200 * v;
          double z = 0.05 * x + 0.02 * y;
          for (const auto& pit : pits) {
            const double inside = 1 - (std::pow(x - pit.x, 2) + std::pow(y - pit.y, 2)) / std::pow(pit.radius, 2);
            if (isDug && inside > 0) z -= pit.depth * inside * inside;
          }
          return VekMathPoint(x, y, z);
        },
        200, 200, 35, 35);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, sheets[0], sheets[1], VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
  // Curves about the pits start nearer to this middle than those on the border of the hole do. The
  // ground was at height 10.5 there before it was dug.
  double nearest = HUGE_VAL;  // to the middle of a pit; the border of the hole is 40 away
  while (op->NextCurve()) {
    const VekCurve* const curve = op->GetEdgeCurve();
    nearest = std::min(nearest, curve->EvalPoint(curve->GetStartLimit()).DistanceTo(VekMathPoint(150, 150, 10)));
  }
  // The larger pit has radius 28 and the hole begins 40 away, so a start within 38 can't come from
  // the border of the hole: something inside it was found.
  EXPECT_LT(nearest, 38);
}

// A copy that was moved or turned a little along the sheet: its sides lie some resolutions beside those of the sheet,
// or cross them.
TEST(SameSheet, CopiesShareAllWhereTheyWereMovedAlongTheSheet) {
  const TestModel m;
  // The shifts are about one resolution along the sheet. The angles move a corner by up to 50 *
  // 3e-5 = 0.0015 or 50 * 6e-5 = 0.003 in x and in y.
  const struct {
    double x, y, angle;
  } moves[] = {{0.0011, 0.0005, 0}, {-0.0014, 0.0013, 0}, {0, 0, 3e-5}, {0.001, 0.0005, 6e-5}};
  const auto hill = [](double u, double v) {
    const double x = 100 * u, y = 100 * v;
    return VekMathPoint(x, y, 0.1 * x + 2 * std::sin(0.04 * x + 0.01 * y) * std::cos(0.05 * y));
  };
  VekSurface* const sheet = MakeSplineSurface(m.factory, hill, 100, 100, 9, 9);
  for (const auto& move : moves) {
    SCOPED_TRACE(testing::Message() << move.x << ' ' << move.angle);
    VekSurface* const copy = MakeSplineSurface(
        m.factory,
        [&](double u, double v) {
          const VekMathPoint place = hill(u, v);
          // Turns about the middle of the sheet, with the sine replaced by the angle and the
          // cosine by 1, which is exact enough for angles this small. The heights go along with
          // their places, so the copy is the same hill moved sideways.
          const double x = place[0] - 50, y = place[1] - 50;
          return VekMathPoint(place[0] + move.x - move.angle * y, place[1] + move.y + move.angle * x, place[2]);
        },
        100, 100, 9, 9);
    for (const bool isSwapped : {false, true}) {
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, isSwapped ? copy : sheet, isSwapped ? sheet : copy, VekSkillRunNow));
      ASSERT_TRUE(op->NextSurface());
      // What the moved sides cut off stays far below 1: a shift by 0.0011 loses 0.11 along a side
      // of 100.
      EXPECT_NEAR(GetArea(*op, sheet), 1e4, 1);
      short *sides, senses[2];
      const VekListPtrVekEdgeCurve borders = op->GetSurfaceBoundaries(&sides, &senses[0], &senses[1]);
      for (int i = 1; i <= borders.Size(); ++i) EXPECT_TRUE(borders[i]) << i;
      EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
      // Sides that lie beside or across each other must not show up as curves or points of their
      // own next to the shared region.
      EXPECT_EQ(op->GetNumberOfCurves() + op->GetNumberOfPoints(), 0);
    }
  }
}

// Beside a pit, splines swing about the ground: the sheets cross on a lattice of lines there, some of which lead to
// what both share.
TEST(SameSheet, PitsHaveTheirWholeOutline) {
  const TestModel m;
  // Radius and place of the pits change how their edge meets the lines between the patches. Both
  // are 1 deep.
  const struct { double x, y, radius; } pits[] = {{70, 60, 18}, {73, 60, 25}};
  for (const auto& pit : pits) {
    SCOPED_TRACE(pit.radius);
    VekSurface* sheets[2];
    for (const bool isDug : {false, true})
      sheets[isDug] = MakeSplineSurface(
          m.factory,
          [&](double u, double v) {
            const double x = 160 * u, y = 160 * v,
                         inside = 1 - (std::pow(x - pit.x, 2) + std::pow(y - pit.y, 2)) / std::pow(pit.radius, 2);
            return VekMathPoint(x, y, isDug && inside > 0 ? -inside * inside : 0);
          },
          160, 160, 19, 19);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, sheets[0], sheets[1], VekSkillRunNow));
    std::vector<VekMathPoint> found;
    while (op->NextCurve()) {
      const VekCurve* const curve = op->GetEdgeCurve();
      // Samples the curves densely, 501 places on each, so that the distance to the nearest sample
      // stands for the distance to the curve.
      for (int i = 0; i <= 500; ++i) {
        VekCrvParam at;
        at.SetParam(i / 500., curve->GetLimits());
        found.push_back(curve->EvalPoint(at));
      }
    }
    for (int direction = 0; direction < 40; ++direction) {
      // The 0.37 keeps the rays off the directions of x and y, in which they would run along
      // parameter lines.
      const double angle = Vek2PI * (direction + 0.37) / 40;
      VekMathPoint edge;
      // Walks from the middle of the pit outwards in steps of 0.01 until the dug sheet first comes
      // above the ground. That is where its outline really is, not at the radius of the pit, as
      // the spline doesn't follow the shape exactly. The default point has height 0, which lets
      // the loop start. Parameters serve as x and y here, since the sheet is as large as its
      // parameter range.
      for (double way = 0; edge[2] <= 0; way += 0.01)
        edge =
            sheets[1]->EvalPoint(sheets[1]->CreateParam(pit.x + way * std::cos(angle), pit.y + way * std::sin(angle)));
      double nearest = HUGE_VAL;
      for (const VekMathPoint& place : found) nearest = std::min(nearest, place.DistanceTo(edge));
      // A missing piece of the outline leaves one of the 40 rays without a curve nearby, while its
      // surplus lines on the ground do no harm.
      EXPECT_LT(nearest, 0.2) << direction;
    }
  }
}

// A skin, and a copy of it with twice as many patches and a dent. In the first one, curves inside the dent end 1.3
// resolutions beside a corner of its border. In the second one, two marches follow a line between patches.
TEST(SameSheet, ADentInARefinedCopyHasItsOutlineOnce) {
  const TestModel m;
  const struct {
    int patches;
    double slopes[2], height, waves[2], phases[2], x, y, radius, depth;
  } dents[] = {{25,
                {0.0329108, -0.0884644},
                1.11547,
                {0.022333, 0.0135213},
                {4.10981, 2.62567},
                106.748,
                84.0496,
                25.0591,
                4.59971},
               {18, {0.1, -0.1}, 0.8, {0.02, 0.012}, {4, 4.8}, 158, 116, 20, 5.5}};
  for (const auto& dent : dents) {
    SCOPED_TRACE(dent.patches);
    VekSurface* sheets[2];
    for (const bool isDented : {false, true}) {
      // The argument is the number of patches plus 3: 28 for the first skin with 25 patches, 53
      // for its dented copy with 50. Every second line between patches of the copy is thus one of
      // the skin.
      const int n = (isDented ? 2 * dent.patches : dent.patches) + 3;
      sheets[isDented] = MakeSplineSurface(
          m.factory,
          [&](double u, double v) {
            // The skin is a slope with waves, the same for both sheets. The dent is taken off the
            // copy only, with a level slope at its edge.
            const double x = 200 * u, y = 200 * v,
                         inside = 1 - (std::pow(x - dent.x, 2) + std::pow(y - dent.y, 2)) / std::pow(dent.radius, 2),
                         skin = dent.slopes[0] * x + dent.slopes[1] * y +
                                dent.height * std::sin(dent.waves[0] * x + dent.phases[0]) *
                                    std::cos(dent.waves[1] * y + dent.phases[1]);
            return VekMathPoint(x, y, skin - (isDented && inside > 0 ? dent.depth * inside * inside : 0));
          },
          200, 200, n, n);
    }
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, sheets[0], sheets[1], VekSkillRunNow));
    double nearest = HUGE_VAL;  // to the middle; the border of the shared area is farther away
    std::vector<std::array<VekMathPoint, 3>> curves;
    while (op->NextCurve()) {
      const VekCurve* const curve = op->GetEdgeCurve();
      // Start, middle and end stand for a curve when it is compared with those found before.
      std::array<VekMathPoint, 3> places;
      for (const size_t i : {0, 1, 2}) {
        VekCrvParam at;
        at.SetParam(0.5 * static_cast<double>(i), curve->GetLimits());
        places[i] = curve->EvalPoint(at);
      }
      nearest = std::min(nearest, std::hypot(places[0][0] - dent.x, places[0][1] - dent.y));
      // A curve told twice may run the other way the second time. So the known one is compared
      // both from its start (first = 0) and from its end (first = 2). At least one of three
      // distances has to exceed 0.002, two resolutions, or it is the same curve again. Curves that
      // merely share an end pass, as their middles differ.
      for (const auto& known : curves)
        for (const size_t first : {0, 2})
          EXPECT_GT(std::max({known[first].DistanceTo(places[0]), known[1].DistanceTo(places[1]),
                              known[2 - first].DistanceTo(places[2])}),
                    0.002)
              << places[1][0] << ' ' << places[1][1];
      curves.push_back(places);
    }
    // At least one curve must start at the dent, at most 2 beyond its radius; without this, an
    // empty result would pass the comparison above.
    EXPECT_LT(nearest, dent.radius + 2);
  }
}

// Sheets that lie beside each other everywhere: copies, and fits of one shape. Their heights over each other change
// their sign where they cross, and nowhere else is anything to tell.
TEST(SameSheet, NearCopiesCrossWhereTheirHeightsSaySo) {
  const TestModel m;
  // Makes both sheets with their own number of points along a side, and checks the result in both
  // orders. Numbers of regions and curves are exact, the length may be off by 3 percent. For an
  // expected length of 0 that leaves no room, as no curve may be found then.
  const auto ask = [&](int n, const auto& first, int other, const auto& second, int regions, int curves,
                       double length) {
    VekSurface *const a = MakeSplineSurface(m.factory, first, 100, 100, n, n), *const b = MakeSplineSurface(
                                                                                   m.factory, second, 100, 100, other,
                                                                                   other);
    for (const bool isSwapped : {false, true}) {
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, isSwapped ? b : a, isSwapped ? a : b, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfSurfaces(), regions);
      EXPECT_EQ(op->GetNumberOfCurves(), curves);
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      double found = 0;
      while (op->NextCurve()) {
        // Stops at a missing curve before its length is asked for. An ASSERT just leaves this
        // lambda, so the calls after it still run.
        ASSERT_TRUE(op->GetEdgeCurve());
        const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
        found += mass->GetLength();
      }
      EXPECT_NEAR(found, length, 0.03 * length);
    }
  };
  // Turned out of the sheet about an axis, of any direction, through its middle.
  const auto hill = [](double u, double v) {
    const double x = 100 * u, y = 100 * v;
    return VekMathPoint(x, y, 2 * std::sin(0.07 * x) * std::cos(0.05 * y));
  };
  // Coarse, middle and fine patches, and lines of crossing along y and aslant to both sides.
  for (const int n : {6, 16, 40})
    for (const double aim : {0., 0.6, 2.2}) {
      SCOPED_TRACE(testing::Message() << n << " aim " << aim);
      constexpr double kAngle = 4e-5;
      const double c = std::cos(aim), s = std::sin(aim);
      const auto turned = [&](double u, double v) {
        const VekMathPoint p = hill(u, v);
        // The height over the other sheet grows by 4e-5 for each unit of distance from the line
        // through (50, 50) with normal (c, s). It stays within the resolution up to 25 on either
        // side, yet the crossing is to be told as a curve, not as a shared strip.
        return VekMathPoint(p[0] - kAngle * p[2] * c, p[1] - kAngle * p[2] * s,
                            p[2] + kAngle * (c * (p[0] - 50) + s * (p[1] - 50)));
      };
      // A line through the middle of a square with side 100 is 100 / max(|c|, |s|) long: 100 for
      // aim 0, and about 121 for aim 0.6, where the cosine is 0.825.
      ask(n, hill, n, turned, 0, 1, 100 / std::max(std::fabs(c), std::fabs(s)));
    }
  // Slid across its waves, which cross at their tops and in their valleys.
  const auto waves = [](double slide) {
    return [slide](double u, double v) { return VekMathPoint(100 * u + slide, 100 * v, 5 * std::sin(0.1 * 100 * u)); };
  };
  // A slide changes nothing to first order where the slope is 0: at 0.1 * x = π/2, 3π/2 and 5π/2,
  // so near x = 15.7, 47.1 and 78.5. These are three lines along y, each 100 long. With 309
  // expected, lengths from about 299.7 to 318.3 pass.
  ask(30, waves(0), 30, waves(0.005), 0, 3, 3 * 103);
  // Slid by less, they lie beside each other within 0.0016, but cross nowhere.
  const auto slope = [](double slide) {
    return [slide](double u, double v) {
      const double x = 100 * u + slide;
      return VekMathPoint(100 * u, 100 * v, 0.15 * x + 3 * std::sin(0.02 * x));
    };
  };
  // The slope is 0.15 + 0.06 * cos(0.02 * x), between 0.125 and 0.21 on this sheet. Slid by
  // 0.0075, the height differs by 0.0009 to 0.0016 and keeps its sign, so there is no crossing to
  // tell.
  ask(9, slope(0), 9, slope(0.0075), 0, 0, 0);
  // Fitted twice: in a few places they are more than the resolution apart.
  const auto shape = [](double u, double v) {
    const double x = 100 * u, y = 100 * v;
    return VekMathPoint(x, y, 1.5 * std::sin(0.07 * x + 1) * std::cos(0.06 * y));
  };
  // The different numbers of points let the two fits swing differently about the shape. The few
  // places where they part leave neither holes nor curves: the whole sheet counts as one region.
  ask(13, shape, 32, shape, 1, 0, 0);
}

static VekSurface* MakeSteepGround(const TestModel& m, int count, double sway) {  // of as many patches along each side
  VekMathGridOfPoints poles(count + 2, count + 2);
  std::vector<double> ends;
  for (int i = 0; i < count + 2; ++i) {
    // There are two poles more than patches, for degree 2, but just one end of a patch more than
    // patches. So the ends stop at count while the poles go on to count + 1.
    if (i <= count) ends.push_back(i);
    for (int j = 0; j < count + 2; ++j)
      poles(i, j) =
          VekMathPoint(i, j, 1.2 * std::sin(0.9 * i) * std::cos(0.8 * j) + sway * std::sin(0.31 * i + 0.17 * j));
  }
  const VekKnotVector knots = MakeKnots(2, ends);
  return m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
}

// Along a slope, a line is longer than on the map.
TEST(SameSheet, NearCopiesOfSteepGroundCrossInFewArcs) {
  const TestModel m;
  const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(m.factory, m.newest, MakeSteepGround(m, 20, 0),
                                                                        MakeSteepGround(m, 20, 0.05), VekSkillRunNow));
  int places = 0;
  while (op->NextCurve()) {
    VekMathSetOfPointsNDTwoTangents track(4, 1);
    // Adds up the places that define the curves. Too many mean that the arcs were cut too short.
    op->GetDefinitionPoints(track), places += track.GetNumberOfPoints();
  }
  EXPECT_GT(places, 0);
  // An upper limit on effort, not a geometric truth. The lower one above keeps an empty result
  // from passing.
  EXPECT_LT(places, 1000);
}

TEST(SameSheet, GroundOfManyPatchesHasNearCopies) {
  const TestModel m;
  // 205 patches a side are 42025 patches on each ground.
  VekSurface* const surfaces[] = {MakeSteepGround(m, 205, 0), MakeSteepGround(m, 205, 0.05)};
  const VekSurLimits limits[] = {surfaces[0]->GetLimits(), surfaces[1]->GetLimits()};
  // Asks the search for near copies directly, without an intersection, whether it still finds
  // these two at that size.
  EXPECT_TRUE(VekNearCopies::Find(std::make_shared<VekSurSurPair>(m.factory, m.newest, surfaces, limits)));
}

// They sway across each other in one line along y and two along x, one of which a part doesn't reach. All are cut where
// they cross.
TEST(SameSheet, NearCopiesCrossInLinesThatCross) {
  const TestModel m;
  const auto makeSheet = [&](double sway) {
    return MakeSplineSurface(
        m.factory,
        [=](double u, double v) {
          const double x = 100 * u, y = 100 * v;
          // Two sheets differ by their difference in sway times sin(0.05x + 0.3) * cos(0.05y).
          // This is 0 at x = 56.8, and at y = 31.4 and y = 94.2, whatever the sway.
          return VekMathPoint(x, y, (2 * std::sin(0.07 * x) + sway * std::sin(0.05 * x + 0.3)) * std::cos(0.05 * y));
        },
        100, 100, 16, 16);
  };
  // Offsets take another way to evaluate, but keep the lines on which the sheets cross.
  const auto offset = [&](VekSurface* base) {
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(2, base,
                                                                                                base->GetLimits());
  };
  VekSurface *const sheet = makeSheet(0), *const copy = makeSheet(0.004), *const part = makeSheet(0.0015);
  // Cuts the part to x from 20 to 80 and y from 10 to 90, which leaves out the line at y = 94.2.
  part->SetLimits(VekSurLimits(20, 10, 80, 90, part->GetParamReference()));
  // The line along y is cut in three by the two along x, and each of these in two: 3 + 2 * 2 = 7
  // curves, 3 * 100 long. On the part, one line each way remains, 80 and 60 long and cut in two: 4
  // curves and 140.
  const struct {
    VekSurface *first, *second;
    int curves;
    double length;
  } cases[] = {{sheet, copy, 7, 300}, {offset(sheet), offset(copy), 7, 300}, {sheet, part, 4, 140}};
  for (const auto& c : cases)
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(testing::Message() << &c - cases << isSwapped);
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, isSwapped ? c.second : c.first, isSwapped ? c.first : c.second, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
      double length = 0;
      while (op->NextCurve()) {
        const VekCurve* const curve = op->GetEdgeCurve();
        // The distance of the ends will do for a length: once cut where they cross, the curves are
        // nearly straight.
        length += curve->EvalPoint(curve->GetStartLimit()).DistanceTo(curve->EvalPoint(curve->GetEndLimit()));
      }
      EXPECT_NEAR(length, c.length, 1);
    }
}

// The flat end of a turned part and a rectangle in its plane. The seam, which leaves the centre upwards or to the
// right, parts what they share; a side of the rectangle may run through the centre.
TEST(SameSheet, HoldsWhatADiscAndARectangleHold) {
  const TestModel m;
  // Half the chord at distance 1 from the centre of a circle of radius 5: sqrt(25 - 1) = 4.9.
  const double rim = std::sqrt(24);
  // In the first case the strip is bounded by the diameter 10, the chord 2 * rim and two arcs of 5
  // * asin(0.2). The seam crosses it over a length of 1 and borders both regions, which adds 2. In
  // the last one the seam runs from x = 1 to the rim at 5 and adds 2 * 4.
  const struct {
    const char* name;
    double seam, low[2], high[2], length;  // of all borders
  } cases[] = {
      {"strip along a diameter", VekPIBY2, {-8, 0}, {8, 1}, 10 + 2 * rim + 10 * std::asin(0.2) + 2},
      {"strip that begins beside the centre", VekPIBY2, {-0.5, 0}, {8, 1}, 7 + rim + 5 * std::asin(0.2) + 2},
      {"rectangle beside the centre", 0, {1, -1}, {8, 1}, 2 + 2 * (rim - 1) + 10 * std::asin(0.2) + 2 * 4},
  };
  for (const auto& c : cases)
    for (const int turn : {0, 4, 8}) {
      SCOPED_TRACE(std::string(c.name) + ", turn " + std::to_string(turn));
      // The steps of 4 turn the drawing by 0, 120 and 240 degrees in its plane. For turn 4, b is
      // 180 degrees and z points down, so the disc and the plane are also met from behind.
      const double a = turn * VekPI / 6, b = turn * VekPI / 4;
      const VekMathVector x(std::cos(a), std::sin(a), 0),
          z = std::sin(b) * VekMathVector(-x[1], x[0], 0) + std::cos(b) * VekMathVector(0, 0, 1);
      const VekMathVector y = z ^ x;
      const VekMathPoint o(0.5 * turn, -4, 3);
      const VekMathVector ray = std::cos(c.seam) * x + std::sin(c.seam) * y;
      VekCurve* const radius = m.factory->CreateLine(o, o + 5 * ray);
      // A line from the centre, turned fully about z, gives a disc of radius 5. The first
      // direction of its axis is the ray, so the seam lies where the case wants it. One whole side
      // of its parameter range falls onto the centre.
      VekSurface* const disc =
          m.factory->CreateRevolutionSurface(radius, radius->GetLimits(), VekMathAxis(o, ray, z ^ ray, z), 0, Vek2PI);
      VekPlane* const rectangle = m.factory->CreatePlane(VekMathPlane(o, x, y));
      rectangle->SetLimits(VekSurLimits(c.low[0], c.low[1], c.high[0], c.high[1], rectangle->GetParamReference()));
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, disc, rectangle, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfSurfaces(), 2);
      EXPECT_EQ(op->GetNumberOfCurves() + op->GetNumberOfPoints(), 0);
      double length = 0;
      while (op->NextSurface()) {
        short *sides, senses[2];
        const VekListPtrVekEdgeCurve borders = op->GetSurfaceBoundaries(&sides, &senses[0], &senses[1]);
        for (int i = 1; i <= borders.Size(); ++i) {
          const std::unique_ptr<VekCrvLengths> measured(VekCreateVekCrvLengths(m.newest, borders[i], VekSkillRunNow));
          // The borders of both regions are added, so the seam between them counts twice, as in
          // the expected lengths.
          length += measured->GetCurveLength();
        }
      }
      EXPECT_NEAR(length, c.length, 0.01);
    }
}

// A rectangular duct along x, folded from one sheet, whose parameters are lengths. Its corners were typed.
static VekSurface* MakeTypedDuct(const TestModel& m, const VekMathAxis& frame, const VekMathPoint& low,
                                 const VekMathPoint& high, int decimals) {
  // width and height are taken from the corners before rounding; they become the knots, so
  // parameters stay the intended lengths although the corners move a little.
  const double unit = std::pow(10, decimals), width = high[1] - low[1], height = high[2] - low[2];
  VekMathGridOfPoints corners(5, 2);
  for (int i = 0; i < 5; ++i)
    for (const int j : {0, 1}) {
      // Goes around the section: low low, high low, high high, low high, and back to low low for i
      // = 4. The last column of corners repeats the first, which closes the duct with its seam
      // along that edge.
      const VekMathPoint place = frame.GetOrigin() + frame.GetFirstDirection() * (j ? high : low)[0] +
                                 frame.GetSecondDirection() * (i == 1 || i == 2 ? high : low)[1] +
                                 frame.GetThirdDirection() * (i == 2 || i == 3 ? high : low)[2];
      // Rounds in space, not in the frame of the duct. On a duct that stands aslant the four
      // corners of a wall are thus no longer exactly in one plane.
      for (int c = 0; c < 3; ++c) corners(i, j)[c] = std::round(place[c] * unit) / unit;
    }
  // Degree 1 around the section puts the folds at 0, width, width + height and so on. A duct 100
  // wide and 150 high has them at 0, 100, 250, 350 and 500.
  return m.factory->CreateNurbsSurface(
      MakeKnots(1, {0, width, width + height, 2 * width + height, 2 * (width + height)}),
      MakeKnots(1, {0, high[0] - low[0]}), 0, corners, nullptr);
}

TEST(SameSheet, DuctsShareTheirWallAlsoWhenTheyWereTyped) {
  const TestModel m;
  std::mt19937 random(3);
  // Whole multiples of 10, with both bounds included: in(20, 60) gives 200 to 600.
  const auto in = [&](int low, int high) { return 10. * (low + static_cast<int>(random() % (high - low + 1))); };
  for (int round = 0; round < 40; ++round) {
    const double a = 0.3 + 0.1 * round, b = 0.37 * round;
    const VekMathVector x(std::cos(a), std::sin(a), 0),
        y = std::cos(b) * VekMathVector(-x[1], x[0], 0) + std::sin(b) * VekMathVector(0, 0, 1);
    const VekMathAxis frame(VekMathPoint(12.3, -45.6, 7.89), x, y, x ^ y);
    // The neighbour starts at the y at which the duct ends, so they share that wall and nothing
    // else. Its start in x is at most 500 and the duct is at least 1000 long; its floor is at most
    // 150 high and the duct at least 200. They overlap in every round.
    const VekMathPoint end(in(100, 300), in(20, 60), in(20, 40)), start(in(1, 50), end[1], in(-15, 15));
    const VekMathPoint far(start[0] + in(60, 200), end[1] + 300, start[2] + in(21, 40));
    // The overlap of the two walls along the duct times that of their heights, in lengths, which
    // the parameters are as well.
    const double area = (std::min(end[0], far[0]) - start[0]) * (std::min(end[2], far[2]) - std::max(0., start[2]));
    for (const int decimals : {4, 6}) {
      SCOPED_TRACE(testing::Message() << "round " << round << ", " << decimals << " decimals");
      VekSurface *const duct = MakeTypedDuct(m, frame, VekMathPoint(), end, decimals), *const neighbour = MakeTypedDuct(
                                                                                           m, frame, start, far,
                                                                                           decimals);
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, duct, neighbour, VekSkillRunNow));
      ASSERT_TRUE(op->NextSurface());
      // The tolerance is relative, since rounding to 4 decimals shifts the edges by a fixed amount
      // while the areas vary.
      EXPECT_NEAR(GetArea(*op, duct), area, 1e-4 * area);
      EXPECT_EQ(op->GetNumberOfCurves() + op->GetNumberOfPoints(), 0);
    }
  }
}

// Rounding puts the folds of one duct a hair beside those of the other one, on either side.
TEST(SameSheet, DuctsShareAllWallsWhereverTheyStand) {
  const TestModel m;
  constexpr int kDecimals = 9;  // as exact as numbers are
  // Once at the origin and once some 1e5 away, where numbers are spaced more widely and rounding
  // shifts the folds by more.
  for (const double far : {0., 1e5})
    for (int turn = 0; turn < 6; ++turn) {
      SCOPED_TRACE(testing::Message() << far << " away, " << turn);
      const double a = turn * VekPI / 12, b = turn % 3 * VekPI / 12;
      const VekMathVector x(std::cos(a), std::sin(a), 0), y(-x[1] * std::cos(b), x[0] * std::cos(b), std::sin(b));
      const VekMathAxis frame(VekMathPoint(far, -0.6 * far, 0.4 * far), x, y, x ^ y);
      // Equal sections, shifted by 300 along x. They overlap from 300 to 500, so 200 along the
      // duct times the 500 around it.
      VekSurface *const duct = MakeTypedDuct(m, frame, {0, 0, 0}, {500, 100, 150}, kDecimals),
                        *const next = MakeTypedDuct(m, frame, {300, 0, 0}, {900, 100, 150}, kDecimals);
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, duct, next, VekSkillRunNow));
      ASSERT_TRUE(op->NextSurface());
      EXPECT_NEAR(GetArea(*op, duct), 200 * 500, 1);
      // The four walls hang together across the folds: a hair between the folds must not split
      // them into a region for each wall.
      EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
      EXPECT_EQ(op->GetNumberOfCurves() + op->GetNumberOfPoints(), 0);
    }
}

// Typing has turned their floors and lids against each other by about a millionth: they cross, but never part.
TEST(SameSheet, DuctsThatCrossShareFloorAndLidAlsoWhenTheyWereTyped) {
  const TestModel m;
  for (int round = 0; round < 8; ++round) {
    // Odd rounds cross at 0.8 radians, the others at a right angle. The frame itself takes another
    // attitude in each round.
    const double a = 0.1 * round, b = 0.37 * round, turn = round % 2 ? 0.8 : VekPIBY2;
    const VekMathVector x(std::cos(a), std::sin(a), 0),
        y = std::cos(b) * VekMathVector(-x[1], x[0], 0) + std::sin(b) * VekMathVector(0, 0, 1),
        along = std::cos(turn) * x + std::sin(turn) * y, up = x ^ y;
    const VekMathPoint centre(12.3, -45.6, 7.89);
    for (const int decimals : {4, 5, 6}) {
      SCOPED_TRACE(testing::Message() << "round " << round << ", " << decimals << " decimals");
      // Both have floors at height 0 and lids at 100, but differ in width, 200 and 250, and in
      // direction. Before rounding, their floors and lids lie exactly in common planes.
      VekSurface *const duct = MakeTypedDuct(m, VekMathAxis(centre, x, y, up), VekMathPoint(-500, -100, 0),
                                             VekMathPoint(500, 100, 100), decimals),
                        *const other =
                            MakeTypedDuct(m, VekMathAxis(centre, along, up ^ along, up), VekMathPoint(-500, -125, 0),
                                          VekMathPoint(500, 125, 100), decimals);
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, duct, other, VekSkillRunNow));
      // One region for the floor and one for the lid. Two side walls of one duct meet two of the
      // other, which makes the four upright curves.
      EXPECT_EQ(op->GetNumberOfSurfaces(), 2);
      EXPECT_EQ(op->GetNumberOfCurves(), 4);  // upright, where the walls cross
    }
  }
}

// Versions of a free-form face that differ by one pole. The change fades so smoothly that the patch at its corner is
// farther off only at the opposite corner.
TEST(SameSheet, VersionsOfAFaceShareTheirUnchangedPatches) {
  const TestModel m;
  constexpr int kDegree = 5, kPoles = 10;
  const VekKnotVector knots = MakeKnots(kDegree, {0, 40, 80, 120, 160, 200});
  const auto makeFace = [&](int row, int column) {
    VekMathGridOfPoints poles(kPoles, kPoles);
    for (int i = 0; i < kPoles; ++i)
      for (int j = 0; j < kPoles; ++j)
        poles(i, j) = VekMathPoint(200. * i / (kPoles - 1), 200. * j / (kPoles - 1),
                                   9 * std::sin(0.7 * i + 0.2 * j) * std::cos(0.5 * j) + 2 * (i == row && j == column));
    return m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  };
  VekSurface* const face = makeFace(-1, -1);
  // A pole of degree 5 moves up to six patches each way, fewer near a side. Pole 2 reaches from 0
  // to 120 and pole 3 from 0 to 160, pole 5 the full 200, pole 7 from 80 to 200 and pole 1 from 0
  // to 80.
  const struct {
    int row, column;
    double width;  // of the change, which is 120 long
  } cases[] = {{2, 3, 160}, {2, 5, 200}, {7, 1, 80}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << "pole " << c.row << ", " << c.column);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, face, makeFace(c.row, c.column), VekSkillRunNow));
    double area = 0;
    while (op->NextSurface()) area += GetArea(*op, face);
    // What remains of the 200 by 200 parameters outside the change: 40000 - 120 * 160 = 20800 for
    // the first case.
    EXPECT_NEAR(area, 200 * 200 - 120 * c.width, 1e-2);
  }
}

// However little a corner was moved, the rest is shared.
TEST(SameSheet, AFaceSharesAllButItsMovedCorner) {
  const TestModel m;
  constexpr int kPoles = 7;
  const VekKnotVector knots = MakeKnots(3, {0, 25, 50, 75, 100});
  const auto makeFace = [&](double corner) {
    VekMathGridOfPoints poles(kPoles, kPoles);
    for (int i = 0; i < kPoles; ++i)
      for (int j = 0; j < kPoles; ++j)
        poles(i, j) = VekMathPoint(100. * i / (kPoles - 1), 100. * j / (kPoles - 1),
                                   9 * std::sin(0.7 * i + 0.2 * j) * std::cos(0.5 * j) + (i + j == 0 ? corner : 0));
    return m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  };
  VekSurface* const face = makeFace(0);
  // The smallest move is ten resolutions at the corner and fades to nothing within the patch. Much
  // of that patch is still within the resolution, yet it is left out as a whole.
  for (const double corner : {0.01, 0.1, 1.}) {
    SCOPED_TRACE(corner);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, face, makeFace(corner), VekSkillRunNow));
    double area = 0;
    while (op->NextSurface()) area += GetArea(*op, face);
    // The corner pole acts on the first patch alone, 25 by 25, so 10000 - 625 = 9375 is shared.
    EXPECT_NEAR(area, 100 * 100 - 25 * 25, 1e-2);
  }
}

// All borders lie in the plane, and five lines each way that cross at even distances. Between them the gap is 0.02.
TEST(SameSheet, APatchThatPartsInsideItsBorderSharesNothing) {
  const TestModel m;
  // As a single curve of degree 5 these heights are 0 at 0, 25, 50, 75 and 100. The product with
  // the same curve in the other direction is 0 on all of these lines, so samples taken at quarters
  // of the patch would find no gap at all.
  constexpr double kRoots[6] = {0, 5.288, -11.457, 11.457, -5.288, 0};  // poles of a curve of height 1
  VekMathGridOfPoints poles(6, 6);
  for (int i = 0; i < 6; ++i)
    for (int j = 0; j < 6; ++j) poles(i, j) = VekMathPoint(20 * i, 20 * j, 0.02 * kRoots[i] * kRoots[j]);
  const VekKnotVector knots = MakeKnots(5, {0, 100});
  VekSurface* const patch = m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  VekSurface* const level = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, patch, level, VekSkillRunNow));
  // The largest gap is 20 resolutions, so touching along the borders and the lines between them
  // doesn't make the patch shared.
  EXPECT_EQ(op->GetNumberOfSurfaces(), 0);
}

// A free-form face and its copy a tenth of the resolution beside it. The copy ends on lines between the patches of the
// face, or both are offsets that fold back in places.
TEST(SameSheet, CopiesATenthApartShareWhatBothHold) {
  const TestModel m;
  constexpr int kDegree = 3, kPatches = 4, kPoles = kDegree + kPatches;
  const VekKnotVector knots = MakeKnots(kDegree, {0, 20, 40, 60, 80});
  const auto makeFace = [&](double height, double bumps = 9, double way = 1.7) {
    VekMathGridOfPoints poles(kPoles, kPoles);
    for (int i = 0; i < kPoles; ++i)
      for (int j = 0; j < kPoles; ++j)
        poles(i, j) = VekMathPoint(80. * i / (kPoles - 1), 80. * j / (kPoles - 1),
                                   height + bumps * std::sin(way * i + 0.2 * j) * std::cos(0.8 * j));
    return m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  };
  VekSurface *const face = makeFace(0), *const copy = makeFace(1e-4), *const part = makeFace(1e-4);
  // The limits 20, 40 and 60 are knots of the face, so the borders of the part fall right onto
  // lines between its patches.
  part->SetLimits(VekSurLimits(20, 0, 60, 40, part->GetParamReference()));
  const auto offset = [&](double distance, VekSurface* base) {
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(distance, base,
                                                                                                base->GetLimits());
  };
  // The expected areas are those of the smaller partner. The offsets are compared over their full
  // 80 by 80 parameters, folds included.
  const struct {
    const char* name;
    VekSurface *first, *second;
    double area;
  } cases[] = {
      {"a part", face, part, 40 * 40},
      {"folded offsets", offset(12, face), offset(12, copy), 80 * 80},
      {"offsets of steep bumps", offset(-6, makeFace(0, 20, 2.3)), offset(-6, makeFace(1e-4, 20, 2.3)), 80 * 80}};
  for (const auto& c : cases)
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(std::string(c.name) + (isSwapped ? ", swapped" : ""));
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, isSwapped ? c.second : c.first, isSwapped ? c.first : c.second, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
      EXPECT_EQ(op->GetNumberOfCurves(), 0);
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      double area = 0;
      while (op->NextSurface()) area += GetArea(*op, c.first);
      EXPECT_NEAR(area, c.area, 1e-2);
    }
}

// Land with two level squares that have only a corner in common.
TEST(SameSheet, AreasMayTouchAtACorner) {
  const TestModel model;
  VekMathGridOfPoints poles(3, 3);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, i == j && i != 1 ? 5 : 0);
  const VekKnotVector knots = MakeKnots(1, {0, 10, 20});
  VekSurface* const land = model.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  VekSurface* const level = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(model.factory, model.newest, land, level, VekSkillRunNow));
  // A common corner doesn't join them: they are two regions, not one with a pinched border.
  EXPECT_EQ(op->GetNumberOfSurfaces(), 2);
}

// Land whose squares partly lie in the plane, or only touch it. Either face may come first.
TEST(SameSheet, OutlinesOfLevelGroundEndInItsCorners) {
  const TestModel model;
  // The first index goes along x. The land is 0 along y = 10 up to x = 10, along x = 10 from y =
  // 10 on, and along the side y = 20 from x = 10 on. On the first it passes from below to above
  // the plane, on the last it just reaches it.
  constexpr int kHeights[3][3] = {{-2, 0, 1}, {-2, 0, 0}, {0, -1, 0}};
  VekMathGridOfPoints poles(3, 3);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, kHeights[i][j]);
  const VekKnotVector knots = MakeKnots(1, {0, 10, 20});
  VekSurface* const land = model.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  VekSurface* const level = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  for (const bool isLandFirst : {true, false}) {
    const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
        model.factory, model.newest, isLandFirst ? land : level, isLandFirst ? level : land, VekSkillRunNow));
    double length = 0;
    while (op->NextCurve()) {
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      length += edge->EvalPoint(edge->GetStartLimit()).DistanceTo(edge->EvalPoint(edge->GetEndLimit()));
    }
    // Three lines of 10 each. The squares in between are bilinear and leave the plane on both
    // sides of them.
    EXPECT_NEAR(length, 30, 1e-3) << isLandFirst;
  }
}

// Two lands with raised corners share level ground. Its outline runs on into lines on which they only touch, and it may
// surround a hill without reaching a border of either land.
TEST(SameSheet, LevelGroundIsSharedHoweverItsOutlineGoesOn) {
  const TestModel model;
  using Map = std::vector<std::string>;
  const auto makeLand = [&](const Map& map, double height) {
    // Rows of the map run along y and characters along x, so map[j][i] is the corner at (10 * i,
    // 10 * j). All rows must be as long as the first.
    const int n = static_cast<int>(map[0].size()), m = static_cast<int>(map.size());
    VekMathGridOfPoints poles(n, m);
    std::vector<double> lines[2];
    for (int i = 0; i < n; ++i) lines[0].push_back(10 * i);
    for (int j = 0; j < m; ++j) lines[1].push_back(10 * j);
    for (int i = 0; i < n; ++i)
      for (int j = 0; j < m; ++j) {
        // A raised corner lifts the up to four squares around it off the ground; a square is level
        // if none of its corners is marked.
        const bool isRaised = map[static_cast<size_t>(j)][static_cast<size_t>(i)] == '^';
        poles(i, j) = VekMathPoint(10 * i, 10 * j, isRaised ? height : 0);
      }
    return model.factory->CreateNurbsSurface(MakeKnots(1, lines[0]), MakeKnots(1, lines[1]), 0, poles, nullptr);
  };
  // One drawing holds both lands, so that one sees how their marks lie: corners with the wanted
  // sign become '^' and the others level.
  const auto pick = [](char sign) {
    Map map = {".....v........", "^....v........", ".........v...^", "..............", "..^...........",
               "..........v...", "v.............", "..............", "^.v.......^..v", "..............",
               "......^....v..", "^......v......", "...v..........", "......^......."};
    for (std::string& row : map)
      for (char& corner : row) corner = corner == sign ? '^' : '.';
    return map;
  };
  // Areas count 100 for a square that is level in both lands. In the first case the hills leave
  // three squares and the hollow spoils two of them: 100. Around a hill, the outer border encloses
  // 4 by 4 squares, of which the hill takes four, but GetArea gives the full 1600.
  const struct {
    const char* name;
    Map hills, hollows;
    double area;  // with the hill inside
  } cases[] = {{"beside a line of contact",
                {"^^^^^^", "^....^", "^....^", "^^^^^^"},
                {"......", "......", "..^...", "......"},
                100},
               {"around a hill",
                {".......", ".......", ".......", "...^...", ".......", ".......", "......."},
                {"^^^^^^^", "^.....^", "^.....^", "^.....^", "^.....^", "^.....^", "^^^^^^^"},
                1600},
               {"touching holes at its corners", pick('^'), pick('v'), 13600},
               {"in parts that touch at corners around a hill",
                {"^...^", ".....", "..^..", ".....", "^...^"},
                Map(5, "....."),
                800},
               {"around a hole with an island that touches its corner",
                {"........", "........", "..^^^^..", "..^..^..", "..^.....", "..^^....", "........", "........"},
                Map(8, "........"),
                5000}};
  // In the last case the outer region gives the whole 7 by 7 squares, 4900, since its hole isn't
  // subtracted. The island, one square inside that hole, is a region of its own and adds 100 once
  // more.
  for (const auto& c : cases)
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(std::string(c.name) + (isSwapped ? ", swapped" : ""));
      VekSurface *const hills = makeLand(c.hills, 3), *const hollows = makeLand(c.hollows, -3);
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          model.factory, model.newest, isSwapped ? hollows : hills, isSwapped ? hills : hollows, VekSkillRunNow));
      double area = 0;
      while (op->NextSurface()) area += GetArea(*op, hills);
      EXPECT_NEAR(area, c.area, 1e-2);
    }
}

// Smooth ground of many patches, level but for one bump inside, on which no border runs.
TEST(SameSheet, ABumpIsNoPartOfLevelGroundHoweverManyPatchesItHas) {
  const TestModel model;
  constexpr int kPatches = 52, kPoles = kPatches + 2, kBump = 20;
  VekMathGridOfPoints poles(kPoles, kPoles);
  // With degree 2, pole 20 acts on 3 by 3 patches, from 180 to 210 each way. They lie well inside
  // the 52 by 52 patches.
  for (int i = 0; i < kPoles; ++i)
    for (int j = 0; j < kPoles; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, i == kBump && j == kBump ? 5 : 0);
  std::vector<double> lines;
  for (int i = 0; i <= kPatches; ++i) lines.push_back(10 * i);
  const VekKnotVector knots = MakeKnots(2, lines);
  VekSurface* const ground = model.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  VekSurface* const level = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(model.factory, model.newest, ground, level, VekSkillRunNow));
  // The ground around the bump hangs together, so it is one region, and the bump is a hole in it.
  EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
  // The hole is a square of 30 by 30 with one curve for each side.
  EXPECT_EQ(op->GetNumberOfCurves(), 4);  // around the bump
}
