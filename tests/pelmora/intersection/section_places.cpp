// All that a section with a plane tells lies on both surfaces, also where these hardly part.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "MakeKnots.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLine.h"
#include "VekMathNurbsBipar.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathTransformation.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTorus.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

struct Told {
  int points = 0, curves = 0;
  double gap = 0;  // the largest one between both surfaces, in resolutions; endless where a curve has no geometry
  double length = 0, border = 0;  // of curves, and around what is shared
};

// `end`: the limit of the first parameter on the plane.
Told Cut(const TestModel& m, VekSurface* surface, const VekMathPlane& plane, double end = 1e4) {
  VekSurface* const cutter = m.factory->CreatePlane(plane);
  if (end < 1e4) cutter->SetLimits(VekSurLimits(-1e4, -1e4, end, 1e4, cutter->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, surface, cutter, VekSkillRunNow));
  Told told;
  told.points = op->GetNumberOfPoints();
  const auto measure = [&](const VekEdgeCurve* edge) {
    double length = 0;
    if (!edge) {
      told.gap = HUGE_VAL;
      return length;
    }
    constexpr int kInArc = 64;
    const VekPCurve *const own = edge->GetCurveOn(surface), *const other = edge->GetCurveOn(cutter);
    const int steps = kInArc * edge->GetNumberOfArcs();
    VekMathPoint last;
    for (int i = 0; i <= steps; ++i) {
      VekCrvParam at, onOwn, onOther;
      at.SetParam(static_cast<double>(i) / steps, edge->GetLimits());
      edge->GetEquivalentParam(at, edge, own, onOwn), edge->GetEquivalentParam(at, edge, other, onOther);
      const VekMathPoint place = own->EvalPoint(onOwn);
      told.gap = std::max(told.gap, place.DistanceTo(other->EvalPoint(onOther)) / m.factory->GetResolution());
      if (i > 0) length += place.DistanceTo(last);
      last = place;
    }
    return length;
  };
  while (op->NextCurve()) ++told.curves, told.length += measure(op->GetEdgeCurve());
  while (op->NextSurface()) {
    short *senses, onFirst, onSecond;
    const VekListPtrVekEdgeCurve edges = op->GetSurfaceBoundaries(&senses, &onFirst, &onSecond);
    for (int i = 1; i <= edges.Size(); ++i) told.border += measure(edges[i]);
  }
  return told;
}

}  // namespace

// A plane touches a cone along a ruling, down to the pipe below it, which it cuts: there the contact ends.
TEST(SectionPlaces, ContactsEndAtCreasesBeyondWhichThePlaneCuts) {
  const TestModel m(1e-2);
  const VekMathPoint places[] = {{30, 0, 0}, {30, 0, 10}, {50, 0, 20}};
  VekMathSetOfPoints poles(3);
  for (int i = 0; i < 3; ++i) poles.Set(i, places[i]);
  VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(1, {0, 10, 20}), 0, poles, nullptr);
  VekSurface* const funnel =
      m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  for (const double angle : {0.834, 4.1}) {
    SCOPED_TRACE(angle);
    const double x = std::cos(angle), y = std::sin(angle);
    const Told told = Cut(m, funnel, VekMathPlane(VekMathPoint(30 * x, 30 * y, 10), VekMathVector(-x, -y, 2)));
    EXPECT_LE(told.gap, 0.1);
    EXPECT_NEAR(told.length, 99.537, 1e-3);  // the ruling, and an arc of an ellipse
  }
}

// A plane lies on a ridge whose knots are not evenly spaced.
TEST(SectionPlaces, ContactsLeadThroughPatchesOfAllLengths) {
  const TestModel m;
  VekMathGridOfPoints poles(3, 5);
  const double y[] = {0, 5, 35, 38, 70};
  for (const int i : {0, 1, 2})
    for (int j = 0; j < 5; ++j) poles(i, j) = VekMathPoint(10 * i, y[j], i == 1 ? 10 : 0);
  VekSurface* const ridge =
      m.factory->CreateNurbsSurface(MakeKnots(2, {0, 20}), MakeKnots(1, {0, 5, 35, 38, 70}), 0, poles, nullptr);
  const Told told = Cut(m, ridge, VekMathPlane(VekMathPoint(0, 0, 5), VekMathVector(0, 0, 1)));
  EXPECT_EQ(told.points, 0);
  EXPECT_EQ(told.curves, 1);
  EXPECT_NEAR(told.length, 70, 1e-3);
}

// A pipe lies on the floor, and its seam just beside the contact.
TEST(SectionPlaces, PipesTouchOnceBesideTheirSeam) {
  const TestModel m;
  const double x = std::sin(0.001), z = std::cos(0.001);
  VekSurface* const pipe = m.factory->CreateCylinder(
      VekMathAxis(VekMathPoint(0, 0, 20), VekMathVector(x, 0, -z), VekMathVector(-z, 0, -x), VekMathVector(0, 1, 0)),
      20, -30, 30, 0, Vek2PI);
  const Told told = Cut(m, pipe, VekMathPlane());
  EXPECT_EQ(told.curves, 1);
  EXPECT_NEAR(told.length, 60, 1e-3);
}

// Terraces that were measured lie a little below or above the plane. Their borders end where those leave the plane
// itself, not the usual height of the terraces: else the curves there would have no geometry.
TEST(SectionPlaces, BordersOfMeasuredTerracesKeepToThePlane) {
  const TestModel m;
  const double heights[3][7] = {{-0.0001, 0.0002, 10, 0.0002, 0.0002, 10.0002, 5.0003},
                                {10, 0.0003, 10.0004, 10.0002, -0.0001, 9.9998, 4.9999},
                                {0, 0.0004, 5.0004, 0.0003, 10.0003, 5.0002, 4.9999}};
  VekMathGridOfPoints poles(3, 7);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 7; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, heights[i][j]);
  VekSurface* const terraces = m.factory->CreateNurbsSurface(
      MakeKnots(1, {0, 10, 20}), MakeKnots(1, {0, 10, 20, 30, 40, 50, 60}), 0, poles, nullptr);
  const Told told = Cut(m, terraces, VekMathPlane());
  EXPECT_LE(told.gap, 1.001);
  EXPECT_NEAR(told.length, 50, 0.01);
}

// A side of the ground lies within the resolution of the plane. The line that ends there crosses it on level ground,
// not where the surfaces themselves would have it.
TEST(SectionPlaces, LinesThatEndBesideThePlaneKeepToTheGround) {
  const TestModel m(1e-2);
  const int heights[4][4] = {{-2, 0, 1, 1}, {-1, 1, 2, 1}, {0, 2, 2, 1}, {1, 2, 3, 1}};
  VekMathGridOfPoints poles(4, 4);
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 4; ++j) poles(i, j) = VekMathPoint(30 * i, 30 * j, heights[i][j]);
  VekSurface* const ground =
      m.factory->CreateNurbsSurface(MakeKnots(3, {0, 30}), MakeKnots(3, {0, 30}), 0, poles, nullptr);
  for (const double above : {0., 0.6, 0.8}) {  // in resolutions
    SCOPED_TRACE(above);
    const Told told = Cut(m, ground,
                          VekMathPlane(VekMathPoint(0, 0, 1 + above * m.factory->GetResolution()),
                                       VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    EXPECT_LE(told.gap, above + 0.1);
    EXPECT_NEAR(told.length, 219.953, 1e-3);
  }
}

// A plane that slants by next to nothing leaves a pipe in the tip of a long ellipse.
TEST(SectionPlaces, LongLinesTurnInTheirTips) {
  const TestModel m(1e-2);
  constexpr double kRadius = 20, kTip = 1800, kSlope = 8e-5, kTurn = 3.8253;
  VekSurface* const pipe = m.factory->CreateCylinder(VekMathAxis(), kRadius, 0, 3 * kTip, 0, Vek2PI);
  const VekMathVector out(std::cos(kTurn), std::sin(kTurn), 0), z(0, 0, 1);
  const Told told = Cut(m, pipe, VekMathPlane(VekMathPoint() + kRadius * out + kTip * z, z + kSlope * out, out ^ z));
  EXPECT_EQ(told.curves, 1);
  EXPECT_LE(told.gap, 0.1);
  EXPECT_NEAR(told.length, 2 * kTip, 0.1);
}

// A plane misses the inmost circle of a ring, or the tip of a cone, by less than counts. The lines cross there, or turn
// in the tip; they don't sway around it.
TEST(SectionPlaces, LinesLeadStraightThroughWhatTheyMissByAHair) {
  const TestModel m;
  const double r = 10, turn = 1.234;
  const VekMathVector out(std::cos(turn), std::sin(turn), 0), z(0, 0, 1);
  VekSurface* const ring = m.factory->CreateTorus(VekMathAxis(), 2 * r, 0, Vek2PI, r, 0, Vek2PI);
  VekSurface* const cone = m.factory->CreateCone(VekMathAxis(), r, 0.25 * VekPI, 0, Vek2PI, -r * VekSQRT2, 0);
  struct {
    VekSurface* surface;
    double way, miss, length;
  } const cases[] = {{ring, r, 1e-5, 148.326},
                     {cone, 0, 1e-6, 2 * VekSQRT2 * r},
                     {cone, 0, 3e-4, 2 * VekSQRT2 * r},
                     {cone, 0, 7e-3, 2 * VekSQRT2 * r}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.miss);
    const Told told = Cut(m, c.surface, VekMathPlane(VekMathPoint() + (c.way + c.miss) * out, out ^ z, z));
    EXPECT_LE(told.gap, 1);
    EXPECT_NEAR(told.length, c.length, 0.01);
  }
}

// A plane that dips into a pipe by a tenth of the resolution was meant to touch it, wherever the seam is. From a
// quarter on, there are two lines.
TEST(SectionPlaces, ShoresThatAreTooShallowAreOneContact) {
  const TestModel m;
  constexpr double kRadius = 10;
  VekSurface* const pipe = m.factory->CreateCylinder(VekMathAxis(), kRadius, -20, 20, 0, Vek2PI);
  for (const double turn : {0., 0.2, 0.25 * VekPI})
    for (const double depth : {-0.9, -0.1, 0.1, 0.25, 0.9}) {  // in resolutions
      SCOPED_TRACE(std::to_string(turn) + ", " + std::to_string(depth));
      const VekMathVector out(std::cos(turn), std::sin(turn), 0), z(0, 0, 1);
      const double way = kRadius - depth * m.factory->GetResolution();
      const Told told = Cut(m, pipe, VekMathPlane(VekMathPoint() + way * out, out ^ z, z));
      EXPECT_EQ(told.curves, depth > 0.2 ? 2 : 1);
      EXPECT_NEAR(told.length, 40 * told.curves, 0.01);
    }
}

// Two lines cross at an angle so small that what lies between them is shallow a long way. Both are told, also where the
// plane misses the saddle between them by a hair, so that each has its own end beside it.
TEST(SectionPlaces, LinesThatCrossAtATinyAngleAreTwo) {
  constexpr double kLength = 20, kWidth = 5, kBend = 0.01, kSlope = 0.01;  // the former two are halves
  for (const double miss : {-1e-7, 0., 1e-8, 1e-7}) {
    SCOPED_TRACE(miss);
    const TestModel m;
    VekMathGridOfPoints poles(2, 3);
    for (const int i : {0, 1})
      for (const int j : {0, 1, 2}) {
        const double x = (2 * i - 1) * kLength, y = (j - 1) * kWidth, square = (j == 1 ? -1 : 1) * kWidth * kWidth;
        poles(i, j) = VekMathPoint(x, y, kBend * (square - kSlope * x * y) + miss);
      }
    VekSurface* const ground =
        m.factory->CreateNurbsSurface(MakeKnots(1, {0, 1}), MakeKnots(2, {0, 1}), 0, poles, nullptr);
    EXPECT_NEAR(Cut(m, ground, VekMathPlane()).length, 4 * kLength, 0.01);
  }
}

// A plane touches a cone whose angle was typed with four decimals, a little too wide. Two lines or one are told, each
// of them whole.
TEST(SectionPlaces, RulingsOfTypedConesAreWhole) {
  constexpr double kLength = 20;
  for (const int degrees : {3, 9, 24, 39}) {
    SCOPED_TRACE(degrees);
    const TestModel m;
    const double angle = degrees * VekPI / 180, typed = std::round((VekPIBY2 - angle) * 1e4) / 1e4;
    VekSurface* const cone = m.factory->CreateCone(VekMathAxis(), 0, typed, 0, Vek2PI, 0, kLength);
    const VekMathVector ruling(std::sin(angle), 0, std::cos(angle));
    const Told told = Cut(m, cone, VekMathPlane(VekMathPoint(), ruling, VekMathVector(0, 1, 0)));
    EXPECT_GT(told.curves, 0);
    EXPECT_NEAR(told.length, kLength * told.curves, 0.01);
  }
}

// A plane cuts off less of a cone than can be told from its tip.
TEST(SectionPlaces, TipsThatHardlyPassAreSinglePlaces) {
  const TestModel m;
  const double off = 0.4 * m.factory->GetResolution();
  VekCurve* const ruling = m.factory->CreateLine(VekMathPoint(), VekMathPoint(10, 0, 10));
  for (VekSurface* const cone :
       {static_cast<VekSurface*>(m.factory->CreateCone(VekMathAxis(), 0, VekPI / 4, 0, Vek2PI, 0, 14)),
        static_cast<VekSurface*>(
            m.factory->CreateRevolutionSurface(ruling, ruling->GetLimits(), VekMathAxis(), 0, Vek2PI))})
    for (const double height : {-off, 0., off}) {
      SCOPED_TRACE(std::string(cone->IsA()) + " at " + std::to_string(height));
      const Told told = Cut(m, cone, VekMathPlane(VekMathPoint(0, 0, height), VekMathVector(0, 0, 1)));
      EXPECT_EQ(told.points, 1);
      EXPECT_EQ(told.curves, 0);
    }
}

// A line leaves a crossing, and comes back to it as a loop between two arms that part slowly. It is cut there, wherever
// the search began with it.
TEST(SectionPlaces, LoopsBeginAndEndInTheirCrossing) {
  constexpr double kSlope = 0.3, kHigh[2] = {15, 11};  // of both arms; the loop ends at x = 10
  const TestModel m;
  for (int i = 0; i < 40; ++i) {
    SCOPED_TRACE(i);
    const double low[2] = {-13. - i % 8, -9. - i / 8};
    const auto get = [&](int k, bool isHigh) { return isHigh ? kHigh[k] : low[k]; };
    for (const bool isExchanged : {false, true}) {
      VekMathGridOfPoints poles(isExchanged ? 3 : 4, isExchanged ? 4 : 3);
      for (int p = 0; p < 4; ++p)
        for (int q = 0; q < 3; ++q) {
          // y^2 - (slope * x)^2 * (1 - x / 10), by its blossom
          const double a = get(0, p > 0), b = get(0, p > 1), c = get(0, p > 2), d = get(1, q > 0), e = get(1, q > 1);
          const VekMathPoint pole((a + b + c) / 3, (d + e) / 2,
                                  d * e - kSlope * kSlope * ((a * b + b * c + c * a) / 3 - a * b * c / 10));
          (isExchanged ? poles(q, p) : poles(p, q)) = pole;
        }
      const VekKnotVector cubic = MakeKnots(3, {0, 1}), square = MakeKnots(2, {0, 1});
      VekSurface* const sheet = isExchanged ? m.factory->CreateNurbsSurface(square, cubic, 0, poles, nullptr)
                                            : m.factory->CreateNurbsSurface(cubic, square, 0, poles, nullptr);
      EXPECT_EQ(Cut(m, sheet, VekMathPlane()).curves, 3);
    }
  }
}

// A gutter whose walls open at both ends: the plane touches it in between, and crosses it in two lines from each end of
// the contact on. Along that, one end can be seen from the other one.
TEST(SectionPlaces, ContactsEndWhereLinesCross) {
  const TestModel m;
  constexpr double x[] = {-30, -20, 0, 20, 30}, y[] = {-10, 0, 10}, kSlope = 0.5;
  for (const double high : {1e-3, 1e-2, 0.1}) {
    SCOPED_TRACE(high);
    VekMathGridOfPoints poles(5, 3);
    for (int i = 0; i < 5; ++i)
      for (int j = 0; j < 3; ++j)
        poles(i, j) =
            VekMathPoint(x[i], y[j], high * ((j == 1 ? -100 : 100) - kSlope * kSlope * (i % 4 == 0 ? 400 : 0)));
    VekSurface* const gutter =
        m.factory->CreateNurbsSurface(MakeKnots(2, {-30, -10, 10, 30}), MakeKnots(2, {-10, 10}), 0, poles, nullptr);
    const Told told = Cut(m, gutter, VekMathPlane());
    EXPECT_EQ(told.curves, 5);
    EXPECT_EQ(told.points, 0);
    EXPECT_LE(told.gap, 0.1);
    EXPECT_NEAR(told.length, 20 + 4 * std::hypot(20, kSlope * 20), 1e-6);
  }
}

// The same gutter, bent to a ring: its seam may lie anywhere, also where the lines cross.
TEST(SectionPlaces, ContactsEndOnTheirSideOfASeam) {
  constexpr int kAround = 12, kWide = 3;
  constexpr double kLength = 471.1396;
  const TestModel m;
  std::vector<double> knots;
  for (int i = 0; i <= kAround; ++i) knots.push_back(i);
  for (int seam = 0; seam < kAround; ++seam) {
    SCOPED_TRACE(seam);
    const auto getPole = [&](int i, int j) {
      const int rank = (i + seam + kAround) % kAround;
      const double angle = rank * Vek2PI / kAround, radius = 30 + 10 * j;
      return VekMathPoint(radius * std::cos(angle), radius * std::sin(angle),
                          (j == 1 ? -1 : 1) - (rank < kWide ? 0 : 1));
    };
    VekMathGridOfPoints poles(kAround + 2, 3);
    for (int j = 0; j < 3; ++j) {
      const VekMathPoint last = getPole(-1, j), first = getPole(0, j);
      poles(0, j) = poles(kAround + 1, j) = last + 0.5 * (first - last);
      for (int i = 0; i < kAround; ++i) poles(i + 1, j) = getPole(i, j);
    }
    const Told told = Cut(
        m, m.factory->CreateNurbsSurface(MakeKnots(2, knots), MakeKnots(2, {0, 1}), 0, poles, nullptr), VekMathPlane());
    EXPECT_GE(told.curves, 7);
    EXPECT_LE(told.gap, 0.1);
    EXPECT_NEAR(told.length, kLength, 1e-3);
  }
}

// Level ground with humps and hollows: shores come to a contact between them in another order than their ends.
TEST(SectionPlaces, ShoresMeetAContactInAnyOrder) {
  const TestModel m(1e-2);
  const std::string heights[] = {"++--0000", "00+00-00", "-0000++-", "-0+00+00", "0--00000",
                                 "000-+0++", "-00---0+", "000-000-", "000+000+", "0+0+-000",
                                 "0000000-", "00000-0+", "00000-0+", "00-00+00", "0000-000"};
  VekMathGridOfPoints poles(15, 8);
  for (int i = 0; i < 15; ++i)
    for (int j = 0; j < 8; ++j) {
      const char sign = heights[i][static_cast<size_t>(j)];
      poles(i, j) = VekMathPoint(50 * i, 50 * j, sign == '+' ? 1 : sign == '-' ? -1 : 0);
    }
  const auto makeKnots = [](int spans) {
    std::vector<double> knots;
    for (int i = 0; i <= spans; ++i) knots.push_back(50 * i);
    return MakeKnots(2, knots);
  };
  const Told told =
      Cut(m, m.factory->CreateNurbsSurface(makeKnots(13), makeKnots(6), 0, poles, nullptr), VekMathPlane());
  EXPECT_GT(told.length, 2000);
  EXPECT_LE(told.gap, 1);
}

// On walls as steep as a model can hold, places of one line lie close together in the parameters, and far apart in
// space.
TEST(SectionPlaces, SteepGroundIsCutSoon) {
  const TestModel m;
  for (const int seed : {1, 2, 3}) {
    SCOPED_TRACE(seed);
    VekMathGridOfPoints poles(6, 6);
    for (int i = 0; i < 6; ++i)
      for (int j = 0; j < 6; ++j)
        poles(i, j) = VekMathPoint(1000 * i, 1000 * j, 1e6 * ((7 * i * i + seed * j + i * j) % 3 - 1));
    const VekKnotVector knots = MakeKnots(3, {0, 1, 2, 3});
    EXPECT_GT(Cut(m, m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr), VekMathPlane()).length, 1000);
  }
}

// As files of other systems write them, control points have four decimals. Planes that lead along an axis, or touch,
// mean the same lines as on the exact solids: each one is whole, wherever the patches meet.
TEST(SectionPlaces, SolidsWithFewDecimalsAreCutAsExactOnes) {
  const TestModel m;
  constexpr double kRadius = 10, kUnit = 1e-4;
  const VekMathTransformation turn(1, VekMathLine(VekMathPoint(10, -30, 7), VekMathVector(3, -2, 1)));
  const VekMathVector x = turn * VekMathVector(1, 0, 0), y = turn * VekMathVector(0, 1, 0), z = x ^ y;
  const VekMathPoint origin = turn * VekMathPoint();
  const VekMathAxis axis(origin, x, y, z);
  for (const bool isBall : {false, true}) {
    VekSurface* const own = isBall ? static_cast<VekSurface*>(m.factory->CreateSphere(axis, kRadius))
                                   : m.factory->CreateCylinder(axis, kRadius, 0, 40, 0, Vek2PI);
    const VekSurLimits limits = own->GetLimits();
    VekNurbsSurface* const typed =
        VekMathNurbsBipar(own, &limits, own->GetToleranceObject()).ConvertToNurbsSurface(m.factory);
    VekNurbsBiparData data = typed->GetDefinition();
    for (double& number : data.points) number = std::round(number / kUnit) * kUnit;
    typed->SetDefinition(data);
    for (const double angle : {0., 0.2, 0.25 * VekPI, 0.5 * VekPI})
      for (const double way : {0., kRadius}) {
        SCOPED_TRACE(std::to_string(isBall) + ", " + std::to_string(angle) + ", " + std::to_string(way));
        const VekMathVector out = std::cos(angle) * x + std::sin(angle) * y;
        const VekMathPlane plane(origin + way * out, out ^ z, z);
        const Told exact = Cut(m, own, plane), told = Cut(m, typed, plane);
        EXPECT_EQ(told.curves, exact.curves);
        EXPECT_LE(told.gap, 1);
        EXPECT_NEAR(told.length, isBall ? (way == 0 ? Vek2PI * kRadius : 0) : 40 * exact.curves, 0.01);
      }
  }
}

// So is ground at whole heights, although no side of its patches is level any more.
TEST(SectionPlaces, TurnedGroundWithFewDecimalsIsCutAsExactGround) {
  const TestModel m;
  constexpr double kUnit = 1e-4;
  const VekKnotVector knots = MakeKnots(3, {0, 30, 60, 90, 120, 150, 180, 210, 240, 270});
  for (const int seed : {4, 6, 7, 10}) {
    const auto cut = [&](double angle, double above) {
      const VekMathTransformation turn(angle, VekMathLine(VekMathPoint(), VekMathVector(1, 2, 3)));
      VekMathGridOfPoints poles(12, 12);
      for (int i = 0; i < 12; ++i)
        for (int j = 0; j < 12; ++j) {
          const double height = std::round(1.2 * std::sin(0.5 * i + seed) + 1.2 * std::cos(0.4 * j - 0.2 * i));
          poles(i, j) = turn * VekMathPoint(30 * i, 30 * j, height);
          for (int k = 0; k < 3; ++k) poles(i, j)[k] = std::round(poles(i, j)[k] / kUnit) * kUnit;
        }
      return Cut(
          m, m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr),
          VekMathPlane(turn * VekMathPoint(0, 0, above), turn * VekMathVector(1, 0, 0), turn * VekMathVector(0, 1, 0)));
    };
    for (const double above : {0., 6 * kUnit}) {
      const Told exact = cut(0, above), told = cut(1, above);
      SCOPED_TRACE(std::to_string(seed) + ", " + std::to_string(above));
      EXPECT_EQ(told.curves, exact.curves);
      EXPECT_NEAR(told.length, exact.length, 0.01);
    }
  }
}

// So are cones, along which a plane touches from the tip on: that was typed, too, and lies beside it.
TEST(SectionPlaces, ContactsBeginInATypedTip) {
  const TestModel m;
  constexpr double kHeight = 20, kUnit = 1e-4;
  const double corners[][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}};
  const VekMathTransformation turn(1, VekMathLine(VekMathPoint(10, -30, 7), VekMathVector(3, -2, 1)));
  const VekMathVector x = turn * VekMathVector(1, 0, 0), y = turn * VekMathVector(0, 1, 0), z = x ^ y;
  const VekMathPoint tip = turn * VekMathPoint();
  for (const double opening : {0.2, 0.4, 0.8}) {
    VekMathGridOfPoints poles(9, 2);
    std::vector<double> weights;
    for (const int j : {0, 1})
      for (int i = 0; i < 9; ++i) {
        const double radius = j * kHeight * std::tan(opening);
        VekMathPoint pole = tip + z * (j * kHeight) + radius * (corners[i][0] * x + corners[i][1] * y);
        for (int k = 0; k < 3; ++k) pole[k] = std::round(pole[k] / kUnit) * kUnit;
        poles(i, j) = pole, weights.push_back(i % 2 ? 0.707106781 : 1);
      }
    VekSurface* const cone = m.factory->CreateNurbsSurface(MakeKnots(2, {0, 10, 20, 30, 40}, {2, 2, 2}),
                                                           MakeKnots(1, {0, 20}), 1, poles, weights.data());
    for (double angle = 0.1; angle < Vek2PI; angle += 0.5) {
      SCOPED_TRACE(std::to_string(opening) + ", " + std::to_string(angle));
      const VekMathVector out = std::cos(angle) * x + std::sin(angle) * y;
      const Told told = Cut(m, cone, VekMathPlane(tip, std::cos(opening) * z + std::sin(opening) * out, out ^ z));
      EXPECT_EQ(told.curves, 1);
      EXPECT_NEAR(told.length, kHeight / std::cos(opening), 0.01);
    }
  }
}

// Where control points lie in one place, whole patches are that place. It counts as ground in the plane, but has no
// border: a sheet may be nothing else, touch there, or cross along its diagonals.
TEST(SectionPlaces, PatchesInOnePlaceAreAPoint) {
  constexpr int kCount = 7, kMiddle = 3;
  const struct {
    double across;  // how the sheet rises along v, in shares of how it does along u
    double size;
    int points, curves;
  } cases[] = {{1, 0, 1, 0}, {1, 10, 1, 0}, {-1, 10, 0, 4}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << "case " << &c - cases);
    const TestModel m;
    VekMathGridOfPoints poles(kCount, kCount);
    for (int i = 0; i < kCount; ++i)
      for (int j = 0; j < kCount; ++j) {
        const int x = i - kMiddle, y = j - kMiddle, u = std::max(std::abs(x) - 1, 0), v = std::max(std::abs(y) - 1, 0);
        if (u + v > 0) poles(i, j) = VekMathPoint(c.size * x, c.size * y, c.size * (u * u + c.across * v * v));
      }
    const VekKnotVector knots = MakeKnots(2, {0, 1, 2, 3, 4, 5});
    const Told told = Cut(m, m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr), VekMathPlane());
    EXPECT_EQ(told.points, c.points);
    EXPECT_EQ(told.curves, c.curves);
    EXPECT_NEAR(told.length, c.curves * kMiddle * c.size * std::sqrt(2), 0.01);
  }
}

// A small sheet leaves the plane from a corner on, and keeps within the resolution up to some way inside. That is one
// place, however many patches there are.
TEST(SectionPlaces, ACornerThatHardlyLeavesThePlaneIsOnePlace) {
  const TestModel m;
  constexpr double kSize = 0.6, kAbove = 9e-4, kBend = 3e-4;
  const auto sheet = [](double u, double v) {
    return VekMathPoint(kSize * u, kSize * v, kAbove - kBend * 4 * (u + v) * (u + v));
  };
  for (const int count : {5, 12}) {
    const Told told = Cut(m, MakeSplineSurface(m.factory, sheet, kSize, kSize, count, count), VekMathPlane());
    EXPECT_EQ(told.points, 1) << count;
    EXPECT_EQ(told.curves, 0) << count;
  }
}

// A shallow valley is a line up to the border, however wide it is, and so is the line that crosses it.
TEST(SectionPlaces, ShallowValleysAreLinesUpToTheBorder) {
  const TestModel m;
  const auto sheet = [](double u, double v) {
    const double x = 20 * u - 10, y = 20 * v - 10;
    return VekMathPoint(x, y, 1e-5 * (x - 1.3) * (y - 2.7) * (y - 2.7));
  };
  const Told told = Cut(m, MakeSplineSurface(m.factory, sheet, 20, 20, 11, 11), VekMathPlane());
  EXPECT_EQ(told.points, 0);
  EXPECT_EQ(told.curves, 4);
  EXPECT_NEAR(told.length, 40, 0.01);
}

// A crest leads aslant over patches of very uneven lengths. All of a slim one may keep near the plane, but the contact
// runs along the crest. Farther on the ground is uneven: else the knots would divide nothing.
TEST(SectionPlaces, CrestsAcrossUnevenPatchesAreWhole) {
  struct {
    double bend, slant;
    std::vector<double> knots;
  } const cases[] = {{1e-3, 1e-3, {-40, -1, 0, 30, 40}},
                     {1e-3, 0.02, {-30, -0.01, 0.04, 30}},
                     {1e-4, 0, {-30, -0.01, 0.04, 0.1, 30, 40}},
                     {1e-2, 0.3, {-20, 0, 0.02, 0.08, 1.08, 30}},
                     {3e-4, 1, {-30, -1, 2, 30}}};
  for (const auto& c : cases)
    for (const double dent : {0, 100}) {
      SCOPED_TRACE(testing::Message() << "case " << &c - cases << ", " << dent);
      const TestModel m;
      std::vector<double> u = c.knots, v = {-20, -20, 0, 20, 80, 140, 140};
      u.insert(u.begin(), u.front()), u.push_back(u.back());
      VekMathGridOfPoints poles(static_cast<int>(u.size()) - 1, 6);
      for (int i = 0; i < poles.GetSizeU(); ++i)
        for (int j = 0; j < 6; ++j) {
          const double x = (u[i] + u[i + 1]) / 2, y = (v[j] + v[j + 1]) / 2,
                       square = u[i] * u[i + 1] - 2 * c.slant * x * y + c.slant * c.slant * v[j] * v[j + 1];
          poles(i, j) = VekMathPoint(x, y, -c.bend * square - (j > 3 ? dent * (1 + i % 2) : 0));
        }
      VekSurface* const ground =
          m.factory->CreateNurbsSurface(MakeKnots(2, c.knots), MakeKnots(2, {-20, 0, 20, 80, 140}), 0, poles, nullptr);
      const Told told = Cut(m, ground, VekMathPlane());
      const double end = dent > 0 ? 20 : std::min(140., c.knots.back() / std::max(c.slant, 0.01));
      EXPECT_EQ(told.points, 0);
      EXPECT_EQ(told.curves, 1);
      EXPECT_NEAR(told.length, (20 + end) * std::hypot(1, c.slant), 0.5);
    }
}

// Flat parts that were typed with few decimals go over into a bend, and their patches become slim there. In their plane
// they are shared, also where they are narrower than the patches of the bend that keep near the plane. Planes that pass
// at the bend cut once, however often slim patches lead back there.
TEST(SectionPlaces, TypedSheetsAreCutAsTheyWereMeantBesideSlimPatches) {
  const struct {
    std::vector<double> knots;
    double bend;
    VekMathVector normal;
    double flat;  // where that begins, if the plane holds it
    double typed = 1e-4;
  } cases[] = {{{-40, -10, -1, -0.1, -0.01, 0, 30}, 0.01, {0, 0, 1}, -40},
               {{-30, -1, 0, 1, 30}, 0.05, {0, 0, 1}, -30, -4e-4},
               {{-30, 0, 0.055, 0.1, 0.13, 0.16, 0.22, 30}, 0.05, {0, 0, 1}, -30},
               {{-0.2, 0, 0.0138, 0.0277, 0.055, 0.11, 0.13, 0.15, 0.22, 30}, 0.05, {0, 0, 1}, -0.2},
               {{-40, -1, -4e-4, -2e-4, -1e-4, -6e-5, -3e-5, 0, 30}, 0.01, {1, 0, 1}, 0},
               {{-40, -1, -8e-4, -4e-4, -2e-4, -1e-4, -5e-5, 0, 30}, 0.01, {1, 0, 1}, 0}};
  for (const auto& c : cases)
    for (const double typed : {0., c.typed}) {
      SCOPED_TRACE(testing::Message() << "case " << &c - cases << ", " << typed);
      const TestModel m;
      std::vector<double> u = c.knots;
      u.insert(u.begin(), u.front()), u.push_back(u.back());
      VekMathGridOfPoints poles(static_cast<int>(u.size()) - 1, 2);
      for (int i = 0; i < poles.GetSizeU(); ++i)
        for (int j = 0; j < 2; ++j)
          poles(i, j) = VekMathPoint((u[i] + u[i + 1]) / 2, 20 * j,
                                     c.bend * std::max(0., u[i]) * u[i + 1] + typed * ((i + j) % 2));
      const Told told =
          Cut(m, m.factory->CreateNurbsSurface(MakeKnots(2, c.knots), MakeKnots(1, {0, 20}), 0, poles, nullptr),
              VekMathPlane(VekMathPoint(), VekMathVector(0, 1, 0), c.normal ^ VekMathVector(0, 1, 0)));
      EXPECT_EQ(told.points, 0);
      EXPECT_EQ(told.curves, c.flat < 0 ? 0 : 1);
      EXPECT_NEAR(told.length, c.flat < 0 ? 0 : 20, 0.01);
      EXPECT_NEAR(told.border, c.flat < 0 ? 2 * (20 - c.flat) : 0, 0.3);  // some of the bend keeps near the plane
    }
}

// Control points that lie in one place make an edge sharp, and the surface stands still there. Curves lead over it, and
// have a geometry also where the limits of a plane run along it.
TEST(SectionPlaces, CurvesLeadOverEdgesMadeSharpByControlPoints) {
  const double heights[] = {4, 3, 8, 8, 3, 4, 4, 1, 3}, x[] = {0, 5, 10, 10, 15, 20, 20, 25, 30},
               rise[] = {0, 0, 3, 3, 0};
  for (const double above : {8.5, 9.}) {
    SCOPED_TRACE(above);
    const TestModel m(1e-2);
    VekMathGridOfPoints poles(9, 5);
    for (int i = 0; i < 9; ++i)
      for (int j = 0; j < 5; ++j) poles(i, j) = VekMathPoint(x[i], 10 * j, heights[i] + rise[j]);
    VekSurface* const roof = m.factory->CreateNurbsSurface(MakeKnots(2, {0, 10, 20, 30, 40, 50, 60, 70}),
                                                           MakeKnots(3, {0, 10, 20}), 0, poles, nullptr);
    const VekMathPlane plane(VekMathPoint(0, 0, above), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
    const Told told = Cut(m, roof, plane), part = Cut(m, roof, plane, 10);
    EXPECT_EQ(told.curves, 1);
    EXPECT_LE(told.gap, 0.1);
    EXPECT_LE(part.gap, 1);
    EXPECT_NEAR(part.length, told.length / 2, 1);
  }
}

// A shelf is level on both sides of such an edge.
TEST(SectionPlaces, ShelvesWithEdgesMadeSharpByControlPointsAreRegions) {
  const TestModel m;
  const double x[] = {20, 20, 25, 30, 30, 30, 35, 40};
  VekMathGridOfPoints poles(8, 4);
  for (int i = 0; i < 8; ++i)
    for (int j = 0; j < 4; ++j) poles(i, j) = VekMathPoint(x[i], 10 * j, i < 2 ? 9 : 3);
  VekSurface* const shelf =
      m.factory->CreateNurbsSurface(MakeKnots(3, {0, 10, 20, 30, 40, 50}), MakeKnots(3, {0, 10}), 0, poles, nullptr);
  VekSurface* const plane = m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 3), VekMathVector(0, 0, 1)));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, shelf, plane, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
  EXPECT_EQ(op->GetNumberOfCurves(), 0);
}

// A leaf ends in a point at both ends, and its middle line lies between two patches. One half of it is flat.
TEST(SectionPlaces, LinesAndRegionsLeadFromPoleToPole) {
  const TestModel m;
  VekMathGridOfPoints poles(4, 3);
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 3; ++j) poles(i, j) = VekMathPoint(j == 1 ? 20 * i - 30 : 0, 50 * j, i == 0 && j == 1 ? 20 : 0);
  VekSurface* const leaf =
      m.factory->CreateNurbsSurface(MakeKnots(2, {0, 10, 20}), MakeKnots(2, {0, 10}), 0, poles, nullptr);
  const Told told = Cut(m, leaf, VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0)));
  EXPECT_EQ(told.points, 0);
  EXPECT_EQ(told.curves, 1);
  EXPECT_NEAR(told.length, 100, 1e-9);
  const Told flat = Cut(m, leaf, VekMathPlane());
  EXPECT_EQ(flat.curves, 0);
  EXPECT_NEAR(flat.border, 205.8, 0.1);
}

// The limits of a sail end at its crease, which belongs to what begins there.
TEST(SectionPlaces, CurvesEndOnThisSideOfACrease) {
  const TestModel m(1e-2);
  const double x[][2] = {{-50, -25}, {-33, -17}, {-17, -8}, {0, 0}, {17, 8}, {33, 17}, {50, 25}};
  const double heights[] = {2, 9, 6, 2, 4, 2, 2};
  VekMathGridOfPoints poles(7, 3);
  for (int i = 0; i < 7; ++i) {
    poles(i, 0) = VekMathPoint(x[i][0], 0, 2), poles(i, 1) = VekMathPoint(x[i][1], 50, heights[i]);
    poles(i, 2) = VekMathPoint(0, 100, 2);
  }
  for (const double crease : {10., 0.}) {
    SCOPED_TRACE(crease);
    VekSurface* const sail = m.factory->CreateNurbsSurface(
        MakeKnots(4, {0, 10, 20, 30}), MakeKnots(1, {crease - 10, crease, crease + 10}), 0, poles, nullptr);
    sail->SetLimits(VekSurLimits(0, crease - 10, 30, crease, sail->GetParamReference()));
    const Told told = Cut(m, sail, VekMathPlane(VekMathPoint(0, 0, 2.5), VekMathVector(0, 0, 1)));
    EXPECT_EQ(told.curves, 1);
    EXPECT_LE(told.gap, 0.1);
    EXPECT_NEAR(told.length, 130.7025, 1e-3);
  }
}

// A plane that touches a winding soffit holds one of its rulings, and crosses it along another line. Beside the place
// of contact the surface hardly leaves the plane, but soon it does.
TEST(SectionPlaces, RulingsInTangentPlanesAreWhole) {
  const TestModel m;
  VekMathGridOfPoints poles(25, 2);
  for (int i = 0; i < 25; ++i)
    for (int j = 0; j < 2; ++j) {
      const double angle = i * VekPI / 3, radius = 20 + j;
      poles(i, j) = VekMathPoint(radius * std::cos(angle), radius * std::sin(angle), i);
    }
  std::vector<double> knots(23);
  for (int i = 0; i < 23; ++i) knots[static_cast<size_t>(i)] = i;
  VekSurface* const soffit =
      m.factory->CreateNurbsSurface(MakeKnots(3, knots), MakeKnots(1, {0, 1}), 0, poles, nullptr);
  for (const double at : {9.5, 10., 10.5}) {
    const VekSurParam middle = soffit->CreateParam(at, 0.5);
    VekMathVector normal;
    soffit->EvalNormal(middle, normal);
    EXPECT_EQ(Cut(m, soffit, VekMathPlane(soffit->EvalPoint(middle), normal)).curves, 4) << at;
  }
}

// Borders lie in the plane. Arcs may leave them to both sides alike, and meet them in the middle: over a knot, or on a
// wave between two of them. The last border comes back to where it was.
TEST(SectionPlaces, BordersInThePlaneKeepToItAllAlong) {
  struct Border {
    VekKnotVector knots;
    std::vector<VekMathVector> places;
  };
  Border shelf{MakeKnots(4, {0, 200, 400, 600, 800, 1000, 1200, 1400, 1600}), {}},
      wave{MakeKnots(7, {0, 20, 40, 60, 80}, {6, 6, 6}), {{0, 0, 0}}},
      stem{MakeKnots(2, {0, 10, 20, 30, 40, 50, 60}), {}};
  for (const double z : {30, 6, 0, 6, 30, 60, 90, 120}) stem.places.emplace_back(0, 0, z);
  for (int j = 0; j < 12; ++j) shelf.places.emplace_back(0, 200 * j, j % 3 == 0 ? 60 : 0);
  for (const double start : {0, 20, 40, 60})
    for (const auto& [y, z] : {std::pair{1, 1}, {2, 3}, {9, 6}, {11, -6}, {18, -3}, {19, -1}})
      wave.places.emplace_back(0, start + y, z);
  wave.places.emplace_back(0, 80, 0);
  for (const Border& border : {shelf, wave, stem}) {
    const TestModel m;
    const int n = static_cast<int>(border.places.size());
    VekMathGridOfPoints poles(2, n);
    for (int i = 0; i < 2; ++i)
      for (int j = 0; j < n; ++j)
        poles(i, j) = VekMathPoint() + border.places[static_cast<size_t>(j)] + VekMathVector(100 * i, 10 * i * j, 0);
    VekSurface* const sheet = m.factory->CreateNurbsSurface(MakeKnots(1, {0, 100}), border.knots, 0, poles, nullptr);
    const Told told = Cut(m, sheet, VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0)));
    EXPECT_EQ(told.curves, 1);
    EXPECT_LE(told.gap, 1e-2);
  }
}

// So do those of a turned part, whose parameters run much faster behind its corners.
TEST(SectionPlaces, BordersInThePlaneKeepToItAroundCorners) {
  const TestModel m;
  const VekMathPoint corners[][4] = {{{0.5, 0, 0}, {0.6, 0, 0}, {0.6, 0, 0.1}, {3.4, 0, 0.1}},
                                     {{0.5, 0, 0}, {0.6, 0, 0}, {0.6, 0, 4.7}, {4.3, 0, 4.7}}};
  for (const auto& places : corners) {
    VekCurve* const profile =
        m.factory->CreateNurbsCurve(MakeKnots(1, {0, 1, 2, 3}), 0, VekMathSetOfPoints(places, 4), nullptr);
    VekSurface* const part = m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, 1);
    EXPECT_LE(Cut(m, part, VekMathPlane(VekMathPoint(), VekMathVector(0, 1, 0))).gap, 1);
  }
}

// Typing has folded the border of a floor back by a hair. There its normal has the wrong sense.
TEST(SectionPlaces, FloorsAreSharedUpToAFoldedBorder) {
  const TestModel m;
  constexpr double kX[] = {0, -2e-3, 1, 2, 3}, kY[] = {-3, -2, 2, 3}, kZ[] = {0, 0, 0, 1, 2}, kTyped = 1e-4;
  VekMathGridOfPoints poles(5, 4);
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 4; ++j)
      poles(i, j) = VekMathPoint(kX[i], kY[j] * (1 - 0.1 * i), kZ[i] + kTyped * ((i + j) % 2));
  VekSurface* const floor =
      m.factory->CreateNurbsSurface(MakeKnots(2, {0, 1, 2, 3}), MakeKnots(1, {0, 1, 5, 6}), 0, poles, nullptr);
  const Told told = Cut(m, floor, VekMathPlane());
  EXPECT_EQ(told.points + told.curves, 0);
  EXPECT_GT(told.border, 12);
}

// A crest keeps within the resolution of the plane as far as it is wide, up to a border. So does a barrel on both sides
// of its seam, which leads around it like the stripe of a pole, and a floor that rises with the fourth power of the
// distance.
TEST(SectionPlaces, WideContactsAreOnePlace) {
  const TestModel m;
  constexpr double kRise[] = {6, 2, 0.5, 0, 0, 0, 0, 0}, kHeight = 0.004, kOff = 8e-4;
  VekMathGridOfPoints poles(3, 8);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 8; ++j) poles(i, j) = VekMathPoint(20 * i, 2 * j, (i == 1 ? -kHeight : kHeight) + kRise[j]);
  VekSurface* const crest =
      m.factory->CreateNurbsSurface(MakeKnots(2, {0, 40}), MakeKnots(2, {0, 2, 4, 6, 8, 10, 12}), 0, poles, nullptr);
  EXPECT_EQ(Cut(m, crest, VekMathPlane(VekMathPoint(0, 0, -kOff), VekMathVector(0, 0, 1))).points, 1);
  const auto barrel = [](double u, double v) {
    const double z = 20 * (v - 0.5), angle = Vek2PI * u + z / 5, r = 10 - z * z / 2000;
    return VekMathPoint(r * std::cos(angle), r * std::sin(angle), z);
  };
  VekSurface* const striped = MakeSplineSurface(m.factory, barrel, 60, 20, 60, 24);
  EXPECT_EQ(Cut(m, striped, VekMathPlane(VekMathPoint(10, 0, 0), VekMathVector(1, 0, 0))).points, 1);
  for (int turn = 0; turn < 8; ++turn) {
    const VekMathTransformation move(turn, VekMathLine(VekMathPoint(3, 7, 1), VekMathVector(1, 2, 3)));
    VekMathGridOfPoints corners(5, 5);
    for (int i = 0; i < 5; ++i)
      for (int j = 0; j < 5; ++j)
        corners(i, j) = move * VekMathPoint(5 * i - 10, 5 * j - 10, (i + j) % 2 ? 0 : i % 2 ? -2 : 2);
    VekSurface* const floor =
        m.factory->CreateNurbsSurface(MakeKnots(4, {0, 20}), MakeKnots(4, {0, 20}), 0, corners, nullptr);
    EXPECT_EQ(Cut(m, floor, VekMathPlane(move * VekMathPoint(), move * VekMathVector(0, 0, 1))).points, 1) << turn;
  }
}

// A floor between two ramps lies in the plane, also beyond a bump that is lower than the resolution.
TEST(SectionPlaces, FloorsAreSharedBeyondALowBump) {
  constexpr double kX[] = {-100, -80, -50, -30, -15, -5, 5, 15, 30, 50, 80, 100};
  for (const double bump : {2e-4, 9e-4})
    for (const double typed : {0., 1e-4}) {
      SCOPED_TRACE(testing::Message() << bump << ", " << typed);
      const TestModel m;
      VekMathGridOfPoints poles(12, 2);
      for (int i = 0; i < 12; ++i)
        for (int j = 0; j < 2; ++j)
          poles(i, j) = VekMathPoint(kX[i], 50 * j,
                                     (i < 2 || i > 9     ? 20
                                      : i == 5 || i == 6 ? bump
                                                         : 0) +
                                         typed * ((i + j) % 2));
      const VekKnotVector knots = MakeKnots(2, {-100, -60, -40, -20, -10, 0, 10, 20, 40, 60, 100});
      const Told told =
          Cut(m, m.factory->CreateNurbsSurface(knots, MakeKnots(1, {0, 50}), 0, poles, nullptr), VekMathPlane());
      EXPECT_EQ(told.points + told.curves, 0);
      EXPECT_NEAR(told.border, 2 * (80 + 50), 0.01);
    }
}

// A gentle slope begins in the plane, but for what typing adds. So it passes the plane so near its border that nothing
// between both can be seen: the border is the line.
TEST(SectionPlaces, GentleSlopesAreCutAlongATypedBorder) {
  const TestModel m;
  constexpr double kSlope = 0.005, kTyped[][8] = {{-1, -3, -3, -3, -1, -2, -1, -2}, {2, 4, -1, -3, 1, -2, 0, -4}};
  for (const auto& typed : kTyped) {
    VekMathGridOfPoints poles(8, 2);
    for (int i = 0; i < 8; ++i)
      for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(10 * i, 50 * j, j == 0 ? 1e-4 * typed[i] : 50 * kSlope);
    const VekKnotVector along = MakeKnots(3, {0, 14, 28, 42, 56, 70});
    const Told told =
        Cut(m, m.factory->CreateNurbsSurface(along, MakeKnots(1, {0, 50}), 0, poles, nullptr), VekMathPlane());
    EXPECT_EQ(told.curves, 1);
    EXPECT_NEAR(told.length, 70, 1e-3);
    EXPECT_LE(told.gap, 1);
  }
}

// Two lines cross so near the border that the rest of one hardly leaves the place where they do. It is told, too.
TEST(SectionPlaces, LinesGoOnFromACrossingToANearBorder) {
  const TestModel m;
  constexpr double kTwist = 8.5e-4, kLean = 0.14, kWide = 60, kLong = 40, kNear = 0.36;
  VekMathGridOfPoints poles(2, 3);
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 3; ++j) {
      const double x = kWide * (i - 0.5), from = kNear - kLong, first = j == 2 ? kNear : from,
                   second = j == 0 ? from : kNear;  // the height is a product
      poles(i, j) =
          VekMathPoint(x, 0.5 * (first + second), kTwist * (0.5 * x * (first + second) + kLean * first * second));
    }
  const Told told =
      Cut(m, m.factory->CreateNurbsSurface(MakeKnots(1, {0, kWide}), MakeKnots(2, {0, kLong}), 0, poles, nullptr),
          VekMathPlane());
  EXPECT_EQ(told.curves, 4);
  EXPECT_NEAR(told.length, kWide + kLong * std::hypot(1, kLean), 1e-3);
}

// The top of a bead lies in the plane, but for what typing adds. So it touches that all along, also beside stretches
// that are level as they were typed, and between humps that rise out of it.
TEST(SectionPlaces, TypedBeadsAreTouchedAllAlong) {
  const TestModel m;
  constexpr double kAcross[] = {-2, -1, 1, 2};
  struct Bead {
    int degree;
    double unit;
    std::array<int, 5> typed[2];
    int curves;
    double length;
  };
  for (const Bead& bead : {Bead{1, 4e-5, {{1, 4, 4, -3, 3}, {2, 3, 0, 3, -1}}, 1, 40},
                           {2, 4e-5, {{3, 0, 3, 4, 3}, {2, -4, -4, 0, -4}}, 1, 40},
                           {1, 4e-5, {{3, -4, 3, 0, -4}, {3, -2, -1, 2, 4}}, 1, 40},
                           {1, 1e-4, {{-4, 3, 2, -4, -4}, {-3, 3, -4, -4, 1}}, 4, 52.12}}) {
    VekMathGridOfPoints poles(4, 5);
    for (int i = 0; i < 4; ++i)
      for (size_t j = 0; j < 5; ++j)
        poles(i, static_cast<int>(j)) =
            VekMathPoint(kAcross[i], 10. * static_cast<double>(j),
                         i % 3 == 0 ? -1 : bead.unit * bead.typed[static_cast<size_t>(i - 1)][j]);
    const VekKnotVector along =
        bead.degree == 1 ? MakeKnots(1, {0, 10, 20, 30, 40}) : MakeKnots(2, {0, 40. / 3, 80. / 3, 40});
    const Told told =
        Cut(m, m.factory->CreateNurbsSurface(MakeKnots(2, {0, 2, 4}), along, 0, poles, nullptr), VekMathPlane());
    SCOPED_TRACE(bead.length);
    EXPECT_EQ(told.curves, bead.curves);
    EXPECT_NEAR(told.length, bead.length, 0.01);
  }
}
