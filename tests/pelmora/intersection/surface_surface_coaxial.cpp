// Turned parts: canonical surfaces around one axis, whole and in parts, balls with their poles anywhere. Compared with
// a dense search.

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <random>

#include "DenseIntersection.h"
#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTorus.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/mass/VekDynMassProperties1D.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

// Both surfaces of a pair must come from one object: Make draws a new frame each time, but puts
// its origin on the line through (7, -8, 9) along "along", so that the two share an axis.
struct TurnedPart : TestModel {
  explicit TurnedPart(unsigned seed) : random(seed), along(MakeUnit()), across(MakeAcross(along)) {}
  // Every draw moves the one generator on, so a draw that is added, dropped or moved changes the
  // shapes that follow from the same seed.
  double In(double low, double high) { return std::uniform_real_distribution<double>(low, high)(random); }
  bool Toss() { return random() % 2 != 0; }
  VekMathVector MakeUnit() {
    VekMathVector unit(In(-1, 1), In(-1, 1), In(-1, 1));
    unit.Normalize();
    return unit;
  }
  // The axis must have length one, for only then does subtracting its share of the random vector
  // leave a vector at right angles to it.
  VekMathVector MakeAcross(const VekMathVector& axis) {
    VekMathVector aside = MakeUnit();
    aside = aside - axis * (aside * axis);
    aside.Normalize();
    return aside;
  }

  // Sizes and heights are whole numbers now and then, so that shapes touch and end on each other.
  VekSurface* Make() {
    // Tossed once for a surface, so its origin, radii and cylinder heights are rounded together or
    // not at all. Angles, cone lengths and plane borders are drawn with In and are never rounded.
    const bool isWhole = Toss();
    const auto size = [&](double low, double high) { return isWhole ? std::round(In(low, high)) : In(low, high); };
    // The range is a full turn or between 0.5 and 6 long, and may begin away from 0. A start of 5
    // with a length of 6 ends at 11, beyond 2 pi, so ranges that run over the zero angle are met,
    // too.
    const double turn = In(0, Vek2PI), start = Toss() ? 0 : In(0, 6), end = start + (Toss() ? Vek2PI : In(0.5, 6));
    // Turning "across" around "along" keeps it at right angles to "third", whichever sign that
    // has. Two surfaces thus have their seams at different angles and may point in opposite
    // directions, yet stay coaxial.
    const VekMathVector third = Toss() ? along : -along,
                        first = across * std::cos(turn) + (along ^ across) * std::sin(turn);
    // Moved along the axis only. A shift in any other direction would break what Make promises.
    const VekMathPoint origin = VekMathPoint(7, -8, 9) + along * size(-8, 8);
    const VekMathAxis axis(origin, first, third ^ first, third);
    switch (random() % 5) {
      case 0:
        return factory->CreateCylinder(axis, size(2, 12), -size(1, 15), size(1, 15), start, end);
      case 1: {
        // The radius changes by the cosine of the slope for each unit of length, so it comes to 0
        // at -radius / cos(slope): a radius of 6 with a cosine of 0.5 gives -12. Slopes up to 1.4
        // keep the divisor away from 0, and a radius of 0 puts the apex at 0.
        const double radius = size(0, 10), slope = In(0.2, 1.4) * (Toss() ? 1 : -1), apex = -radius / std::cos(slope);
        // Begins right at the apex, or up to 10 before and 5 behind it, so that a range may also
        // reach over the apex.
        const double low = Toss() ? apex : apex + In(-10, 5);
        return factory->CreateCone(axis, radius, slope, start, end, low, low + In(3, 25));
      }
      case 2: {
        // The centre stays on the common axis, and a ball turns about every line through its
        // centre. Its poles may therefore point anywhere without making the pair less coaxial;
        // what changes is how the common circles run through its parameters.
        const VekMathVector pole = MakeUnit(), seam = MakeAcross(pole);
        const double low = Toss() ? -VekPIBY2 : In(-1.5, 0.5);
        // The upper latitude is at least 0.3 above the lower one, as that is at most 0.5. With
        // 1.57 as the bound a ball may also end just short of its pole.
        return factory->CreateSphere(Toss() ? axis : VekMathAxis(origin, seam, pole ^ seam, pole), size(2, 12), start,
                                     end, low, Toss() ? VekPIBY2 : In(low + 0.3, 1.57));
      }
      case 3: {
        const double low = Toss() ? 0 : In(0, 6);
        // The ring's radius is at least 5 and that of its tube at most 4, also after rounding, so
        // these rings keep clear of the axis. The ring that reaches it has a test of its own
        // below.
        return factory->CreateTorus(axis, size(5, 12), start, end, size(1, 4), low,
                                    low + (Toss() ? Vek2PI : In(0.5, 6)));
      }
      default: {
        // The product of its two directions is "third", so the plane stands square to the axis.
        VekPlane* const plane = factory->CreatePlane(VekMathPlane(origin, first, third ^ first));
        // The origin lies at least 1 inside each border, but the borders are straight and at
        // unequal distances: one at 10 cuts a circle of radius 12 into arcs, while one at 20
        // leaves it whole.
        plane->SetLimits(VekSurLimits(-In(1, 30), -In(1, 30), In(1, 30), In(1, 30), plane->GetParamReference()));
        return plane;
      }
    }
  }

  // Members are initialised in the order of their declaration: the generator must come before
  // "along", which is drawn from it, and "along" before "across", which is made square to it.
  std::mt19937 random;
  const VekMathVector along, across;
};

}  // namespace

TEST(CoaxialSurfaces, MeetInAllTheirCircles) {
  int meetings = 0;
  for (unsigned seed = 0; seed < 400; ++seed) {
    SCOPED_TRACE(seed);
    TurnedPart m(seed);
    // The entries of a braced list are evaluated from left to right, so the first surface takes
    // its draws before the second one.
    VekSurface* const surfaces[2] = {m.Make(), m.Make()};
    if (!surfaces[0] || !surfaces[1]) continue;  // sizes that the factory refuses
    const VekSurLimits limits[2] = {surfaces[0]->GetLimits(), surfaces[1]->GetLimits()};
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, surfaces[0], surfaces[1], VekSkillRunNow));
    // Surfaces that share a whole area are left out here, as the check below is about curves and
    // points. Shared areas are tested by the parts that stand on planes and by the vases.
    if (op->GetNumberOfSurfaces() > 0) continue;  // places fill it
    const double resolution = m.factory->GetResolution();
    const IntersectionFaults faults = CheckIntersection(*op, surfaces, limits, resolution);
    EXPECT_EQ(faults.missed, 0) << faults.first;
    EXPECT_EQ(faults.broken + faults.doubled, 0);
    EXPECT_LE(faults.gap, resolution);
    // Counts the pairs with at least one curve, not the curves.
    meetings += op->GetNumberOfCurves() > 0;
  }
  // Keeps the loop from passing on nothing: pairs that are refused, overlap or lie apart add
  // nothing, and without this bound all 400 might do so.
  EXPECT_GE(meetings, 60);
}

// A ring without a hole comes to its axis in one place, within the circle around it.
TEST(CoaxialSurfaces, MeetInACircleAndItsCentre) {
  const TestModel m;
  // Both radii are 10, so a point of the tube is 10 + 10 cos(v) from the axis and 10 sin(v) high.
  // In the plane at height 0 this gives a circle of radius 20 at v = 0 and the centre itself at v
  // = pi.
  VekSurface* const ring = m.factory->CreateTorus(VekMathAxis(), 10, 0, Vek2PI, 10, 0, Vek2PI);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, ring, m.factory->CreatePlane(VekMathPlane()), VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfPoints(), 1);
  EXPECT_EQ(op->GetNumberOfCurves(), 1);
}

// A rod with hundreds of ribs meets a pipe in two circles for each, and in one where the rib only touches it. A search
// over both surfaces took seconds.
TEST(CoaxialSurfaces, RibsMeetAPipeInWholeCircles) {
  TestModel model;
  constexpr int kRibs = 300;
  const VekMathAxis axis(VekMathPoint(5, 6, 7), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0));
  // The range begins at 1 and that of the rod at 0, so the two seams lie at different angles and
  // each cuts the circles at its own place.
  VekSurface* const pipe = model.factory->CreateCylinder(axis, 10, -5, 10 * kRibs + 5, 1, 1 + Vek2PI);
  // The pipe's radius is 10. Ribs of 10.5 pass through it, those of 10 touch it, and those of
  // 9.9995 stay 0.0005 short and must still count as touching.
  for (const double top : {10.5, 9.9995, 10.}) {
    VekMathSetOfPointsND points(3);
    for (int i = 0; i <= 2 * kRibs; ++i) {
      // Odd points are the tops of the ribs and even ones the grooves at 9.5, both measured from
      // the axis, which runs along x through y = 6 and z = 7. Indices from 0 to 600 hold 300 odd
      // ones, one for each rib.
      const double row[] = {5 + 5. * i, 6 + (i % 2 ? top : 9.5), 7};
      points.AddPoint(row);
    }
    VekCurve* const profile = model.factory->CreateSpline(points);
    VekSurface* const rod = model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), axis, 0, Vek2PI);
    for (const bool isSwapped : {false, true}) {
      VekIntersectionSurSurGen op(model.factory, model.newest, isSwapped ? rod : pipe, isSwapped ? pipe : rod);
      // Static, because the callback is passed as a plain function and can capture nothing. It
      // must be set back before each run, or the calls of earlier runs would count against the
      // limit.
      static int calls;
      calls = 0;
      // Sets a bound on the work instead of the time, so the outcome does not hang on the speed of
      // the machine: from call 15001 on, the answer is nonzero and asks the operation to stop.
      op.EnableInterrupt([](int, int) -> unsigned char { return ++calls > 50 * kRibs; });
      // An operation that is constructed directly is run by hand, after the interrupt is in place.
      // Those made with VekSkillRunNow are read without such a call.
      op.Run();
      std::vector<double> places;
      for (op.BeginningCurve(); op.NextCurve();) {
        const VekPCurve* const circle = op.GetPCurve(rod);
        // Two places inside each piece, away from its ends, show that it keeps to the pipe's
        // radius in between, too.
        for (const double share : {0.2, 0.7}) {
          VekCrvParam at;
          at.SetParam(share, circle->GetLimits());
          // The axis runs along x, so component 0 is the height on it, and the other two give the
          // distance from it.
          const VekMathVector aside = circle->EvalPoint(at) - axis.GetOrigin();
          EXPECT_NEAR(std::hypot(aside[1], aside[2]), 10, model.factory->GetResolution());
          places.push_back(aside[0]);
        }
      }
      // Each circle is cut at the seam of either surface.
      ASSERT_GE(places.size(), size_t(top > 10 ? 8 : 4) * kRibs) << isSwapped;
    }
  }
}

// Turned profiles meet in whole circles, which run along the product of the normals. At a corner they cross or touch,
// whichever leg runs along the other surface, and whether that has a corner there, too; a profile drawn over both sides
// of the axis gives two sheets, and a doubled point changes nothing.
TEST(CoaxialSurfaces, TurnedProfilesTellHowTheyMeet) {
  struct Place {
    double radius, height;
  };
  // Corners are given as radius and height from the base. In the first two cases the circle around
  // (8, 7) with radius 4 has its lowest point at the corner (8, 3): a wall that goes up from there
  // enters the circle, one that goes down stays outside, so the same place is a crossing once and
  // a touch once.
  const struct {
    const char* name;
    std::vector<Place> corners;
    Place centre;
    double radius;    // of a circle, or 0: the second profile is a flat ring
    double expected;  // the radii of all circles together
    bool isCrossing;
    std::vector<Place> others = {};  // corners of the second profile, if it is neither
  } cases[] = {{"wall from the lowest ring up", {{3, 3}, {8, 3}, {8, 6}}, {8, 7}, 4, 8, true},
               {"wall from the lowest ring down", {{3, 3}, {8, 3}, {8, -1}}, {8, 7}, 4, 8, false},
               {"wall up to the lowest ring", {{8, -1}, {8, 3}, {3, 3}}, {8, 7}, 4, 8, false},
               {"circle over both sides", {{1, 3}, {9, 3}}, {0, 0}, 5, 8, true},
               {"doubled point", {{3, -3}, {3, 1}, {3, 1}, {3, 6}, {4, 6}, {4, 8}, {8, 8}}, {6, 4}, 0, 3, true},
               {"groove beside a doubled step", {{5, 0}, {5, 4}, {5, 6}}, {}, 0, 5, false, {{9, 0}, {5, 4}, {8, 7}}},
               {"corner in a corner", {{2, 4}, {5, 4}, {5, 9}}, {}, 0, 5, false, {{1, 6}, {5, 4}, {4, 8}}},
               {"corner through a corner", {{2, 4}, {5, 4}, {5, 9}}, {}, 0, 5, true, {{1, 6}, {5, 4}, {7, 5}}}};
  const TestModel m;
  // Far from the origin, so that the rounding of large coordinates has its part in finding the
  // corners.
  const VekMathPoint base(-19331, 11368, 17500);
  const VekMathVector out(1, 0, 0), up(0, 0, 1);
  const VekMathAxis axis(base, out, up ^ out, up);
  for (const auto& c : cases) {
    // Of degree 1, the curve runs straight from pole to pole and has a corner at each one between
    // its ends. Knots are 10 apart whatever the distance, so a doubled point makes a span in which
    // the curve stands still.
    const auto draw = [&](const std::vector<Place>& corners) -> VekCurve* {
      std::vector<double> knots;
      VekMathSetOfPoints poles(static_cast<int>(corners.size()));
      for (size_t i = 0; i < corners.size(); ++i)
        knots.push_back(10. * i), poles.Set(int(i), base + out * corners[i].radius + up * corners[i].height);
      return m.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, poles, nullptr);
    };
    const VekMathPoint centre = base + out * c.centre.radius + up * c.centre.height;
    VekCurve* profiles[] = {draw(c.corners), nullptr};
    if (c.radius > 0)
      profiles[1] = m.factory->CreateCircle(c.radius, VekMathPlane(centre, out, up), 1, 1 + Vek2PI);
    else
      profiles[1] = draw(c.others.empty() ? std::vector<Place>{{1, c.centre.height}, c.centre} : c.others);
    VekSurface* turned[2];
    for (const int i : {0, 1})
      turned[i] = m.factory->CreateRevolutionSurface(profiles[i], profiles[i]->GetLimits(), axis, 0, Vek2PI);
    // Both orders are run, and the signature and the crossing are asked for by surface, not by
    // side, so the expected answers are the same for both.
    for (const int first : {0, 1}) {
      SCOPED_TRACE(c.name);
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, turned[first], turned[1 - first], VekSkillRunNow));
      double length = 0;
      while (op->NextCurve()) {
        const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
        // Lengths are added up because a circle may come in several pieces. A circle that is lost
        // or found twice changes the sum, which the number of curves alone would not tell.
        length += mass->GetLength();
        EXPECT_EQ(op->GetSignatureOn(turned[first]) == VekIntersectionSignPositive, c.isCrossing);
        EXPECT_EQ(op->GetCrossingOn(turned[first]) == VekIntersectionCrossingTrue, c.isCrossing);
      }
      // Divided by 2 pi, the length of whole circles is the sum of their radii.
      EXPECT_NEAR(length, Vek2PI * c.expected, 0.01);
    }
  }
}

// A ball turns about every axis through its centre, wherever its own poles are: also in the corner of a turned part.
// The corner touches the ball, from outside or inside, or passes into it.
TEST(CoaxialSurfaces, CornersOfTurnedPartsMeetBallsInWholeCircles) {
  struct Place {
    double radius, height;
  };
  // The corner under test is the second one of each list, and the ball's radius follows from it.
  // In the second case the ball around height -1 goes through (3, -2): the leg to (6, 7) is
  // tangent there, while the one to (4, 3) runs into the ball and leaves it at radius 3.15385,
  // which gives the second circle.
  const struct {
    std::vector<Place> corners;
    double centre, expected;  // the height of the ball's centre, and the radii of all circles together
  } cases[] = {
      {{{7, 7}, {4, 8}, {7, -5}}, -4, 4}, {{{6, 7}, {3, -2}, {4, 3}}, -1, 3 + 3.15385}, {{{1, 9}, {4, 3}}, 0, 4}};
  const TestModel m;
  const VekMathPoint base(1234, -777, 300);
  // Two unit vectors at right angles, as 0.8 * 0.36 - 0.6 * 0.48 is 0. The tilt keeps the axis off
  // the coordinate directions.
  const VekMathVector out(0.8, -0.6, 0), up(0.36, 0.48, 0.8), aside = up ^ out;
  for (const auto& c : cases) {
    std::vector<double> knots;
    VekMathSetOfPoints poles(static_cast<int>(c.corners.size()));
    for (size_t i = 0; i < c.corners.size(); ++i)
      knots.push_back(10. * i), poles.Set(int(i), base + out * c.corners[i].radius + up * c.corners[i].height);
    VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, poles, nullptr);
    VekSurface* const part =
        m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(base, out, aside, up), 0, Vek2PI);
    const VekMathPoint centre = base + up * c.centre;
    VekMathVector toCorner = poles[1] - centre;
    // Must be read before the next line, which makes the vector one long.
    const double radius = toCorner.Norm();
    toCorner.Normalize();
    // With "up" the ball's circles of latitude are the common circles. With "toCorner" its pole
    // lies on the very circle that is sought, where longitude has no meaning. "aside" is square to
    // both, so it serves either frame.
    for (const VekMathVector& pole : {up, toCorner}) {
      VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(centre, aside, pole ^ aside, pole), radius);
      for (const bool isSwapped : {false, true}) {
        const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
            m.factory, m.newest, isSwapped ? ball : part, isSwapped ? part : ball, VekSkillRunNow));
        double length = 0;
        while (op->NextCurve()) {
          const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
          length += mass->GetLength();
        }
        EXPECT_NEAR(length, Vek2PI * c.expected, 0.01) << c.corners[1].radius << " " << isSwapped;
      }
    }
  }
}

// A turned part that stands on a plane shares its whole foot with it, also where that is a disc around the axis.
TEST(CoaxialSurfaces, TurnedPartsStandOnPlanes) {
  struct Place {
    double radius, height;
  };
  // A disc that reaches the axis, a closed profile whose last point comes back to the foot, and a
  // ring only 1 wide at radius 300.
  const std::vector<Place> feet[] = {{{0, 0}, {12, 0}, {12, 2}, {6, 40}},
                                     {{12, 0}, {24, 0}, {24, 12}, {12, 12}, {12, 0}},
                                     {{300, 0}, {301, 0}, {301, 20}}};
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), up(0, 0, 1);
  VekSurface* const plane = m.factory->CreatePlane(VekMathPlane({}, x, y));
  for (const std::vector<Place>& foot : feet) {
    std::vector<double> knots;
    VekMathSetOfPoints poles(static_cast<int>(foot.size()));
    for (size_t i = 0; i < foot.size(); ++i)
      knots.push_back(10. * i), poles.Set(int(i), VekMathPoint(foot[i].radius, 0, foot[i].height));
    VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, poles, nullptr);
    VekSurface* const part =
        m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis({}, x, y, up), 0, Vek2PI);
    for (const bool isSwapped : {false, true}) {
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, isSwapped ? plane : part, isSwapped ? part : plane, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfSurfaces(), 1) << foot[1].radius << " " << isSwapped;
      // The rim of the shared area must not be reported once more as a curve, nor the closing
      // point of the second profile as a contact.
      EXPECT_EQ(op->GetNumberOfCurves() + op->GetNumberOfPoints(), 0) << foot[1].radius << " " << isSwapped;
    }
  }
}

// A ball that is moved along a diagonal meets its former place in one circle, here in two pieces of it. Wherever the
// model lies, they begin at the same places, and come in the same order.
TEST(CoaxialSurfaces, PiecesOfACircleComeInASureOrder) {
  TestModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  for (int radius = 20; radius < 30; ++radius) {
    // Set by the first round, where "by" is 0; the later rounds are compared with it. The 0 has to
    // stay first in the list.
    VekMathVector first;
    for (const int by : {0, 10, 20, 1000, 2000}) {
      const VekMathPoint at(by, -2 * by, 3 * by);
      const VekSurface* const balls[] = {
          model.factory->CreateSphere(VekMathAxis(at, x, y, z), radius, 0, Vek2PI, -0.5, 0.5),
          model.factory->CreateSphere(VekMathAxis(at + (x + z) * (5 * std::sqrt(0.5)), x, y, z), radius)};
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(model.factory, model.newest, balls[0], balls[1], VekSkillRunNow));
      ASSERT_TRUE(op->NextCurve());
      const VekCurve* const curve = op->GetCurve();
      // Taken relative to the ball, so that places of different models can be compared. Only the
      // first piece is looked at: if the order were swapped or the piece reversed, its start would
      // lie elsewhere.
      const VekMathVector start = curve->EvalPoint(curve->GetStartLimit()) - at;
      if (by == 0) first = start;
      EXPECT_NEAR((start - first).Norm(), 0, 0.002) << radius << " " << by;
    }
  }
}

TEST(CoaxialSurfaces, CirclesMayTouchASeam) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // Both balls go through the origin, which lies on the seam of this one. The common circle and
  // the seam both run along x there, so they touch without crossing.
  VekSurface *const a = m.factory->CreateSphere(VekMathAxis(VekMathPoint(0, 5, 0), -y, -z, x), 5),
                    *const b = m.factory->CreateSphere(VekMathAxis(VekMathPoint(0, 0, -5), -x, z, -y), 5);
  const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(m.factory, m.newest, a, b, VekSkillRunNow));
  double length = 0;
  while (op->NextCurve()) {
    const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
    length += mass->GetLength();
  }
  // The centres are the root of 50 apart, so the circle's radius is the root of 25 - 50 / 4 =
  // 12.5.
  EXPECT_NEAR(length, Vek2PI * std::sqrt(12.5), 1e-6);
}

// A circle runs past a border, or reaches over it, by less than the resolution.
TEST(CoaxialSurfaces, CirclesMayTouchABorderFromBothSides) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const auto makePlate = [&](double from, double to) {
    VekPlane* const plate = m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 3), x, y));
    plate->SetLimits(VekSurLimits(from, -40, to, 40, plate->GetParamReference()));
    return plate;
  };
  VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(), 5);
  // At height 3 the ball has a circle of radius 4, whose outermost point at x = -4 or 4 is held
  // against a border. All gaps but the last are below the 1e-3 that still counts as contact.
  for (const double gap : {0., 1e-5, 5e-4, 9e-4, 2e-3}) {
    const bool isNear = gap < 1e-3;
    // A gap along the surface is an angle of gap / 5 on a radius of 5. The cap around x begins
    // there, just beyond x = 5 * 0.8 = 4, the furthest that the circle reaches.
    const double latitude = std::asin(0.8) + gap / 5;
    VekSurface* const cap =
        m.factory->CreateSphere(VekMathAxis(VekMathPoint(), y, z, x), 5, 0, Vek2PI, latitude, VekPIBY2);
    VekMathGridOfPoints corners(3, 2);  // of a roof: the ball stands on one side, 0.01 beside the ridge
    for (const int j : {0, 1})
      for (const int i : {0, 1, 2})
        corners(i, j) = VekMathPoint(0.01 + 40 * (i - 1), 80 * j - 40, (i == 2 ? -20 : 0) - 5 - gap);
    VekSurface* const roof =
        m.factory->CreateNurbsSurface(MakeKnots(1, {0, 40, 85}), MakeKnots(1, {0, 80}), 0, corners, nullptr);
    const struct {
      const char* name;
      VekSurface *first, *second;
      int curves, points;
    } cases[] = {{"beside a plate", ball, makePlate(-40, -4 - gap), 0, isNear},
                 {"beside a cap", cap, makePlate(-40, 40), 0, isNear},
                 {"over a plate", ball, makePlate(-4 + gap, 40), isNear ? 1 : 2, 0},
                 {"beside a ridge", ball, roof, 0, isNear}};
    for (const auto& c : cases)
      for (const bool isSwapped : {false, true}) {
        SCOPED_TRACE(testing::Message() << c.name << " by " << gap << (isSwapped ? ", swapped" : ""));
        const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
            m.factory, m.newest, isSwapped ? c.second : c.first, isSwapped ? c.first : c.second, VekSkillRunNow));
        EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
        EXPECT_EQ(op->GetNumberOfPoints(), c.points);
      }
  }
}

// At a knot line of an imported floor that it only touches, the foot of a dome has no slope.
TEST(CoaxialSurfaces, CirclesMayTouchAKnotLine) {
  const TestModel m;
  VekMathGridOfPoints corners(5, 2);
  for (const int i : {0, 1, 2, 3, 4})
    for (const int j : {0, 1}) corners(i, j) = VekMathPoint(1250 * i - 2500, 5000 * j - 2500, 0);
  VekSurface* const floor = m.factory->CreateNurbsSurface(MakeKnots(1, {-2500, -1250, 0, 1250, 2500}),
                                                          MakeKnots(1, {-2500, 2500}), 0, corners, nullptr);
  const VekMathAxis foot(VekMathPoint(250, -100, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0),
                         VekMathVector(0, 0, 1));
  // Its foot is centred at x = 250 with radius 1000, so it just reaches the knot line at 1250. The
  // circle must not be cut or lost there.
  VekSurface* const dome = m.factory->CreateSphere(foot, 1000, 0, Vek2PI, 0, VekPIBY2);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, floor, dome, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfCurves(), 1);
}

// Half way between two ridges lies a third one: they are no shores of one contact.
TEST(CoaxialSurfaces, RidgesTouchAnImportedPlateEachInACircle) {
  const TestModel m;
  VekMathSetOfPoints outline(13);
  for (const int i : {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12})
    outline.Set(i, VekMathPoint(10 + 3 * i, 0, i % 2 == 0 && i > 0 && i < 12 ? 4 : 0));
  VekCurve* const profile =
      m.factory->CreateNurbsCurve(MakeKnots(2, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11}), 0, outline, nullptr);
  VekSurface* const seal = m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  VekMathGridOfPoints corners(2, 2);
  for (const int i : {0, 1})
    for (const int j : {0, 1}) corners(i, j) = VekMathPoint(200 * i - 100, 200 * j - 100, 3);
  VekSurface* const plate =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 200}), MakeKnots(1, {0, 200}), 0, corners, nullptr);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, seal, plate, VekSkillRunNow));
  // One circle for each of the five ridges; two neighbours that were taken for the borders of one
  // wide contact would give fewer.
  EXPECT_EQ(op->GetNumberOfCurves(), 5);
}

// The common circle of two balls passes a pole of both, but for rounding.
TEST(CoaxialSurfaces, CirclesMayPassAPoleOfBoth) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const large = m.factory->CreateSphere(VekMathAxis({}, x, y, z), 20);
  for (int i = 1; i <= 40; ++i) {
    const VekMathVector away(std::cos(0.01 * i), std::sin(0.01 * i), 0);
    VekSurface* const small =
        m.factory->CreateSphere(VekMathAxis(VekMathPoint(0, 0, 20) + 10 * away, away ^ z, -z, away), 10);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, large, small, VekSkillRunNow));
    EXPECT_GE(op->GetNumberOfCurves(), 1);
    while (op->NextCurve())
      for (const int side : {0, 1}) EXPECT_NE(op->GetPCurve(side), nullptr);
  }
}

// Two equal balls a few resolutions apart cross in a great circle.
TEST(CoaxialSurfaces, BallsMayLieAlmostInOnePlace) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface *const a = m.factory->CreateSphere(VekMathAxis({}, x, y, z), 30),
                    *const b = m.factory->CreateSphere(VekMathAxis(VekMathPoint(0.002, 0, 0.003), x, y, z), 30);
  const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(m.factory, m.newest, a, b, VekSkillRunNow));
  double length = 0;
  while (op->NextCurve()) {
    const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
    length += mass->GetLength();
  }
  EXPECT_EQ(op->GetNumberOfPoints() + op->GetNumberOfSurfaces(), 0);
  EXPECT_NEAR(length, Vek2PI * 30, 1e-4);
}

// A plane through the axis cuts a ball along its seam, on one side of it all the way.
TEST(CoaxialSurfaces, SeamsAreCutAlongOneSide) {
  for (unsigned seed = 0; seed < 60; ++seed) {
    TurnedPart part(seed);
    const VekMathVector first = part.across, second = part.along ^ first;
    const VekMathPoint centre = VekMathPoint(7, -8, 9) + part.along * part.In(-8, 8);
    const double radius = part.In(5, 50), start = part.In(-3, 3);
    VekSurface* const ball =
        part.factory->CreateSphere(VekMathAxis(centre, first, second, part.along), radius, start, start + Vek2PI);
    // The direction in which the ball's range begins and ends. The plane below contains it and the
    // axis, so half of the great circle runs exactly on the seam, where the start and the end of
    // the range fit equally well.
    const VekMathVector seam = first * std::cos(start) + second * std::sin(start);
    VekSurface* const plane = part.factory->CreatePlane(VekMathPlane(centre + seam * radius, seam, part.along));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(part.factory, part.newest, ball, plane, VekSkillRunNow));
    double length = 0;
    while (op->NextCurve()) {
      // Asked for once on its own, so that an exception is reported with the seed instead of
      // leaving the test without it.
      ASSERT_NO_THROW(op->GetEdgeCurve()) << seed;
      const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
      length += mass->GetLength();
    }
    EXPECT_NEAR(length, Vek2PI * radius, 1e-3) << seed;
  }
}

// The dome is made of rational arcs: where they meet, its second derivatives leap. A turned line cuts it.
TEST(CoaxialSurfaces, CurvesInSpaceStayOnSurfacesWithKnots) {
  const TestModel m;
  // Four quarter arcs around need 4 * 2 + 1 = 9 poles, and one quarter arc up needs 3.
  constexpr int kAround = 9, kUp = 3;
  const double radius = 4.5, height = 2.7, corner = std::sqrt(0.5);
  VekMathGridOfPoints poles(kAround, kUp);
  double weights[kAround * kUp];
  for (int i = 0; i < kAround; ++i)
    for (int j = 0; j < kUp; ++j) {
      // Odd poles around are the corners of the square about the circle, at 4.5 / 0.7071 = 6.364,
      // and the top row shrinks to the axis. With the weights below, both directions are exact
      // arcs, so the dome is a true half ball of radius 4.5.
      const double angle = i * VekPI / 4, out = (j == 2 ? 0 : radius) / (i % 2 ? corner : 1);
      poles(i, j) = VekMathPoint(out * std::cos(angle), out * std::sin(angle), j == 0 ? 0 : radius);
      // The index around runs fastest. The middle poles of the arcs in both directions weigh the
      // root of one half, and a pole in the middle of both has the product, 0.5.
      weights[j * kAround + i] = (i % 2 ? corner : 1) * (j % 2 ? corner : 1);
    }
  VekSurface* const dome = m.factory->CreateNurbsSurface(MakeKnots(2, {0, 10, 20, 30, 40}, {2, 2, 2}),
                                                         MakeKnots(2, {0, 10}), 1, poles, weights);
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(0, 0, height), VekMathPoint(9, 0, height));
  VekSurface* const disc = m.factory->CreateRevolutionSurface(line, line->GetLimits(), VekMathAxis(), 0, Vek2PI);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, dome, disc, VekSkillRunNow));
  ASSERT_GE(op->GetNumberOfCurves(), 1);
  while (op->NextCurve()) {
    const VekCurve* const curve = op->GetCurve();
    constexpr int kSteps = 500;
    // Sampled closely along the whole curve, since an error between the points it was built from
    // would not show at those points. The circle expected has a radius of 3.6, the root of 4.5
    // squared less 2.7 squared.
    for (int i = 0; i <= kSteps; ++i) {
      VekCrvParam at;
      at.SetParam(i / double{kSteps}, curve->GetLimits());
      const VekMathPoint place = curve->EvalPoint(at);
      ASSERT_NEAR(place.DistanceTo(VekMathPoint()), radius, 1e-3);
      ASSERT_NEAR(place.GetZ(), height, 1e-3);
    }
  }
}

// What fits into a pipe touches it in the same circle when it is moved by less than the resolution, in either order.
TEST(CoaxialSurfaces, WhatFitsIntoAPipeTouchesItAlsoAHairAside) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const pipe = m.factory->CreateCylinder(VekMathAxis({}, x, y, z), 10, -20, 20, 0, Vek2PI);
  for (const double aside : {0.0002, 0.0008}) {
    // Moved square to the pipe's axis, as 0.6 and 0.8 make a unit vector. Strictly, a ball of the
    // pipe's radius would then stick out on one side and fall short on the other.
    const VekMathAxis frame(VekMathPoint() + aside * VekMathVector(0.6, 0.8, 0), x, y, z);
    VekCircle* const profile = m.factory->CreateCircle(3, VekMathPlane(frame.GetOrigin() + 7 * x, -z, x));
    // Longer than a full turn: the outermost point of the profile, at angle pi / 2, comes again at
    // 7.85. The circle it sweeps must still be counted once.
    const VekCrvLimits bulge(0.3, 9, profile->GetParamReference());
    for (VekSurface* const inside :
         {static_cast<VekSurface*>(m.factory->CreateSphere(frame, 10)),
          static_cast<VekSurface*>(m.factory->CreateTorus(frame, 7, 0, Vek2PI, 3, 0, Vek2PI)),
          static_cast<VekSurface*>(m.factory->CreateRevolutionSurface(profile, bulge, frame, 0, Vek2PI))})
      for (const bool isSwapped : {false, true}) {
        const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
            m.factory, m.newest, isSwapped ? pipe : inside, isSwapped ? inside : pipe, VekSkillRunNow));
        double length = 0;
        while (op->NextCurve()) {
          const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
          length += mass->GetLength();
        }
        // All three shapes reach out to 10: the ball by its radius, the other two by 7 + 3.
        EXPECT_NEAR(length, Vek2PI * 10, 0.01) << aside << " " << inside->GetType() << " " << isSwapped;
      }
  }
}

// Two vases that were turned all around are one up to where the profile of the second one was widened.
TEST(CoaxialSurfaces, VasesShareTheirFoot) {
  const TestModel m;
  VekSurface* vases[2];
  for (const int i : {0, 1}) {
    const double radii[] = {8, 12, 9, 13, 10, 8};
    VekMathSetOfPoints poles(6);
    // From the fourth pole on, the second vase is 4 wider. At degree 2 the first span depends on
    // the first three poles only, so the vases agree up to knot 1. Behind it the radii part by 2
    // (u - 1) squared at first, so they leave each other smoothly, without an edge.
    for (int k = 0; k < 6; ++k) poles.Set(k, VekMathPoint(radii[k] + (k < 3 ? 0 : 4 * i), 0, 5 * k));
    VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(2, {0, 1, 2, 3, 4}), 0, poles, nullptr);
    vases[i] = m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  }
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, vases[0], vases[1], VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
  // Where the vases part they are still tangent, and that end of the shared area must not appear
  // as a curve of its own.
  EXPECT_EQ(op->GetNumberOfCurves() + op->GetNumberOfPoints(), 0);
}
