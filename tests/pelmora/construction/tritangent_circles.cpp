// The operator for circles that touch three curves, each on its side.
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <ctime>
#include <initializer_list>
#include <memory>

#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekError.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInterruption.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekPCircle.h"
#include "VekPEllipse.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnCurve.h"
#include "pelmora/construction/VekTriTangentPCrv.h"
#include "pelmora/factories/ConstructionFactories.h"

namespace {

struct Model : TestModel {
  using TestModel::TestModel;
  VekSurface* const plane = factory->CreatePlane(VekMathPlane());
  VekSurParam At(double x, double y) const { return plane->CreateParam(x * s, y * s); }
  VekPCurve* Line(double x0, double y0, double x1, double y1) {
    return factory->CreatePLine(At(x0, y0), At(x1, y1), plane);
  }
  VekPCurve* Circle(double radius, double x, double y) {
    return factory->CreatePCircle(radius * s, At(x, y), 0, Vek2PI, plane);
  }
  std::unique_ptr<VekTriTangentPCrv> Run(VekPCurve* const curves[3], int s1, int s2, int s3) {
    return std::unique_ptr<VekTriTangentPCrv>(
        VekCreateTriTangentPCrv(factory, newest, curves[0], s1, curves[1], s2, curves[2], s3, VekSkillRunNow));
  }
};

}  // namespace

TEST(TriTangentPCrv, CirclesOfATriangle) {
  for (const double scale : {1., 100.}) {
    Model m(scale);
    // Sides 3, 4 and 5, with the triangle on the left; long enough for the circles beside it.
    VekPCurve* const triangle[] = {m.Line(-20, 0, 20, 0), m.Line(16, -9, -8, 9), m.Line(0, 20, 0, -20)};
    const struct {
      int sides[3];
      double radius, x, y;
    } cases[] = {{{1, 1, 1}, 1, 1, 1}, {{1, -1, 1}, 6, 6, 6}, {{-1, 1, 1}, 3, 3, -3}, {{1, 1, -1}, 2, -2, 2}};
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << "radius " << c.radius << ", scale " << scale);
      const auto op = m.Run(triangle, c.sides[0], c.sides[1], c.sides[2]);
      ASSERT_EQ(op->GetNumberOfPCircles(), 1);
      ASSERT_TRUE(op->NextPCircle());
      const auto* const circle = static_cast<const VekPCircle*>(op->GetPCircle());
      ASSERT_TRUE(circle);
      VekSurParam centre;
      circle->GetCenter(centre);
      EXPECT_NEAR(centre.DistanceTo(m.At(c.x, c.y)) / scale, 0, 1e-9);
      EXPECT_NEAR(circle->GetShape().GetA() / scale, c.radius, 1e-9);
      for (VekPCurve* side : triangle) {
        VekCrvParam at;
        op->GetSurParam(side, at);
        VekMathPoint point;
        op->GetPointOnPCurve(side)->GetCoord(point);
        EXPECT_NEAR(point.DistanceTo(side->EvalPoint(at)), 0, 1e-9);
        EXPECT_NEAR(point.DistanceTo(VekMathPoint(c.x * scale, c.y * scale, 0)) / scale, c.radius, 1e-9);
      }
      EXPECT_FALSE(op->NextPCircle());
      op->SetRadiusLimits(0, (c.radius - 0.1) * scale);
      op->Run();
      EXPECT_EQ(op->GetNumberOfPCircles(), 0);
    }

    const auto limited = m.Run(triangle, 1, 1, 1);
    limited->SetLimits(triangle[0],
                       VekCrvLimits(triangle[0]->CreateParam(2 * scale), triangle[0]->CreateParam(9 * scale)));
    limited->Run();
    EXPECT_EQ(limited->GetNumberOfPCircles(), 0);
  }
}

// Two sides end where they are touched, but their ends have few decimals.
TEST(TriTangentPCrv, CircleThatTouchesTypedEnds) {
  Model m;
  VekPCurve* const triangle[] = {m.Line(1.0004, 0, 20, 0), m.Line(16, -9, -8, 9), m.Line(0, 20, 0, 1.0004)};
  EXPECT_EQ(m.Run(triangle, 1, 1, 1)->GetNumberOfPCircles(), 1);
}

TEST(TriTangentPCrv, CirclesAroundThreeCircles) {
  Model m;
  VekPCurve* const circles[] = {m.Circle(2, 0, 0), m.Circle(3, 12, 0), m.Circle(1, 4, 11)};
  // Each side tells whether a circle is touched from inside: eight ways, one circle each.
  int count = 0;
  for (const int s1 : {-1, 1})
    for (const int s2 : {-1, 1})
      for (const int s3 : {-1, 1}) {
        const auto op = m.Run(circles, s1, s2, s3);
        while (op->NextPCircle()) {
          ++count;
          VekSurParam centre;
          const auto* const found = static_cast<const VekPCircle*>(op->GetPCircle());
          found->GetCenter(centre);
          const double places[3][3] = {{0, 0, 2}, {12, 0, 3}, {4, 11, 1}}, r = found->GetShape().GetA();
          for (const auto& p : places) {
            const double distance = centre.DistanceTo(m.At(p[0], p[1]));
            EXPECT_NEAR(std::min(std::fabs(distance - r - p[2]), std::fabs(distance - std::fabs(r - p[2]))), 0, 1e-9);
          }
        }
      }
  EXPECT_EQ(count, 8);
}

// All of a short line lies on such a circle but for the resolution. So does a given circle, which is no solution.
TEST(TriTangentPCrv, LargeCircleThatTouchesAShortLine) {
  Model m;
  const auto ellipse = [&](double x, double height) {
    return m.factory->CreatePEllipse(50, height, 0, m.At(x, 200), 0, Vek2PI, m.plane);
  };
  VekPCurve* const curves[] = {m.Line(-0.5, 0, 0.5, 0), ellipse(250, 30), ellipse(-250, 20)};
  const auto op = m.Run(curves, 1, -1, -1);
  ASSERT_EQ(op->GetNumberOfPCircles(), 1);
  ASSERT_TRUE(op->NextPCircle());
  EXPECT_NEAR(static_cast<const VekPCircle*>(op->GetPCircle())->GetRadius(), 200, 1e-6);
}

// Three rounds through the same places: near these they touch so closely that a search could stay there for good.
TEST(TriTangentPCrv, CirclesBetweenCurvesThatMeet) {
  Model m;
  const auto through = [&](std::initializer_list<std::array<double, 2>> places) {
    VekMathSetOfPointsND points(2);
    for (const auto& place : places) points.AddPoint(place.data());
    return m.factory->CreatePSpline(points, 0, 1, m.plane);
  };
  VekPCurve* const curves[] = {through({{-10, 0}, {-5, 5}, {0, 10}, {5, 5}, {10, 0}}),
                               m.factory->CreatePEllipse(20, 10, VekPIBY2, m.At(0, 0), 0, Vek2PI, m.plane),
                               through({{10, 0}, {0, 10}, {-10, 0}, {0, -10}, {10, 0}})};
  EXPECT_EQ(m.Run(curves, -1, 1, 1)->GetNumberOfPCircles(), 14);
}

// A star with seven rounded points, a turned copy of it, and a line, drawn by more and more points.
TEST(TriTangentPCrv, CirclesDoNotDependOnTheNumberOfArcs) {
  Model m;
  const auto draw = [&](int arcs, double turn) {
    VekMathSetOfPointsND points(2);
    for (int i = 0; i <= arcs; ++i) {
      const double angle = Vek2PI * i / arcs, radius = 30 + 5 * std::sin(7 * angle);
      const double at[] = {50 + radius * std::cos(angle + turn), 40 + radius * std::sin(angle + turn)};
      points.AddPoint(at);
    }
    return m.factory->CreatePSpline(points, 0, 1, m.plane);
  };
  int found[2];
  for (const int i : {0, 1}) {
    const int arcs = i == 0 ? 200 : 1000;
    VekPCurve* const curves[] = {draw(arcs, 0), draw(arcs, VekPI / 2), m.Line(0, 0, 100, 0)};
    found[i] = m.Run(curves, 1, 1, 1)->GetNumberOfPCircles();
  }
  EXPECT_GT(found[0], 100);
  EXPECT_EQ(found[0], found[1]);
}

// A ball of 10 in a gutter meets a wave on both sides of each crest that reaches into the gutter.
TEST(TriTangentPCrv, CirclesBesideEachOfManyCrests) {
  constexpr int kArcs = 300;
  Model m;
  const auto makeWave = [&](int arcs) {
    VekMathSetOfPointsND points(2);
    for (int i = 0; i <= arcs; ++i) {
      const double row[] = {10. * i, i % 2 ? 4. : -4.};
      points.AddPoint(row);
    }
    return m.factory->CreatePSpline(points, 0, 1, m.plane);
  };
  VekPCurve* const gutter[] = {makeWave(kArcs), m.Line(-50, 3, 10 * kArcs + 50, 3),
                               m.Line(-50, 23, 10 * kArcs + 50, 23)};
  EXPECT_EQ(m.Run(gutter, 1, 1, -1)->GetNumberOfPCircles(), kArcs);
  VekPCurve* const twice[] = {makeWave(9), makeWave(9), gutter[2]};  // any number of circles: the search ends early
  const auto op = m.Run(twice, 1, 1, -1);
  EXPECT_EQ(op->GetNumberOfPCircles(), 0);
  EXPECT_EQ(op->Run(), 1);
}

// A circle below a line, above two waves: each pair of arcs has large circles that touch both, but few come near the
// line. When all pairs are followed, four times as many arcs take twenty times as long; and eleven times when both
// waves are searched again for each crest at which they touch each other.
TEST(TriTangentPCrv, TwoWavesAreNotComparedArcByArc) {
  for (const bool areTouching : {false, true}) {
    const auto measure = [&](int arcs) {
      Model m;
      const auto makeWave = [&](double height, double crest) {
        VekMathSetOfPointsND points(2);
        for (int i = 0; i <= arcs; ++i) {
          const double row[] = {10. * i, height + (i % 2 ? crest : -crest)};
          points.AddPoint(row);
        }
        return m.factory->CreatePSpline(points, 0, 1, m.plane);
      };
      VekPCurve* const curves[] = {makeWave(0, 4), areTouching ? makeWave(8, -4) : makeWave(12, 4),
                                   m.Line(-50, 30, 10 * arcs + 50, 30)};
      return TimeOf(
          [&] { EXPECT_EQ(m.Run(curves, 1, areTouching ? -1 : 1, -1)->GetNumberOfPCircles(), areTouching ? 2 : 0); });
    };
    EXPECT_TRUE(GrowsWithin(7, measure, 150, 600)) << areTouching;
  }
}

// A line that each of two bowls touches where two of its arcs meet. When the line is cut to the size of the parts
// around such places, it has tens of thousands of pieces.
TEST(TriTangentPCrv, ALineThatTwoBowlsTouchStaysInLargePieces) {
  Model m;
  const auto makeBowl = [&](double middle) {
    VekMathSetOfPointsND points(2);
    for (const int i : {-1, 0, 1}) {
      const double row[] = {middle + 8 * i, i ? 6. : 0.};
      points.AddPoint(row);
    }
    return m.factory->CreatePSpline(points, 0, 1, m.plane);
  };
  VekPCurve* const curves[] = {m.Line(-20, 0, 60, 0), makeBowl(0), makeBowl(21)};
  static long steps;
  steps = 0;
  const VekMathInterruption counting([](int, int) -> unsigned char { return ++steps, 0; });
  for (const int side : {1, -1}) m.Run(curves, side, side, side);
  EXPECT_LT(steps, 20000);
}

// A line through the crests at which two waves touch each other: beside each of them many cells wait.
TEST(TriTangentPCrv, ThreeCurvesThatTouchAtManyPlacesAreSearchedToTheEnd) {
  Model m;
  constexpr int kArcs = 14;
  const auto makeWave = [&](double height, double crest) {
    VekMathSetOfPointsND points(2);
    for (int i = 0; i <= kArcs; ++i) {
      const double row[] = {10. * i, height + (i % 2 ? crest : -crest)};
      points.AddPoint(row);
    }
    return m.factory->CreatePSpline(points, 0, 1, m.plane);
  };
  const std::unique_ptr<VekTriTangentPCrv> op(VekCreateTriTangentPCrv(
      m.factory, m.newest, makeWave(0, 4), 1, makeWave(8, -4), -1, m.Line(-50, 4, 190, 4), 1, VekSkillUnrun));
  EXPECT_EQ(op->Run(), 0);
}

// The surface is 100 wide and its parameters run to 1: contacts that lie apart on it are near each other there.
TEST(TriTangentPCrv, SmallParameters) {
  const TestModel m;
  VekMathGridOfPoints poles(2, 2);
  for (const int i : {0, 1})
    for (const int j : {0, 1}) poles(i, j) = VekMathPoint(100 * i, 100 * j, 0);
  VekSurface* const surface =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 1}), MakeKnots(1, {0, 1}), 0, poles, nullptr);
  const VekPCurve* lines[3];
  for (int i = 0; i < 3; ++i) {
    const double angle = (i == 0   ? -91
                          : i == 1 ? -89
                                   : 90) *
                         VekDegreeToRadian,
                 c = std::cos(angle), d = std::sin(angle);
    const auto at = [&](double x) { return surface->CreateParam(0.5 + 0.1 * c - x * d, 0.5 + 0.1 * d + x * c); };
    lines[i] = m.factory->CreatePLine(at(-0.3), at(0.3), surface);  // the circle on its left
  }
  const std::unique_ptr<VekTriTangentPCrv> op(
      VekCreateTriTangentPCrv(m.factory, m.newest, lines[0], 1, lines[1], 1, lines[2], 1, VekSkillRunNow));
  ASSERT_EQ(op->GetNumberOfPCircles(), 1);
  op->NextPCircle();
  EXPECT_NEAR(static_cast<const VekPCircle*>(op->GetPCircle())->GetShape().GetA(), 0.1, 1e-9);
}

TEST(TriTangentPCrv, Errors) {
  Model m;
  VekPCurve *const a = m.Line(0, 0, 5, 0), *const b = m.Line(0, 0, 0, 5), *const c = m.Line(0, 5, 5, 0);
  VekSurface* const other = m.factory->CreatePlane(VekMathPlane());
  VekPCurve* const elsewhere = m.factory->CreatePLine(other->CreateParam(0, 0), other->CreateParam(1, 1), other);
  for (VekPCurve* wrong : {elsewhere, static_cast<VekPCurve*>(nullptr)})
    EXPECT_THROW(VekCreateTriTangentPCrv(m.factory, m.newest, a, 1, b, 1, wrong, 1, VekSkillRunNow),
                 VekError::ThrowSmartPtr);
  VekPCurve* const curves[] = {a, b, c};
  const auto op = m.Run(curves, 1, -1, -1);
  ASSERT_EQ(op->GetNumberOfPCircles(), 1);
  VekCrvParam at;
  EXPECT_THROW(op->GetPCircle(), VekError::ThrowSmartPtr);
  EXPECT_THROW(op->GetSurParam(a, at), VekError::ThrowSmartPtr);
  ASSERT_TRUE(op->NextPCircle());
  EXPECT_THROW(op->GetSurParam(elsewhere, at), VekError::ThrowSmartPtr);
  EXPECT_EQ(op->GetPointOnPCurve(elsewhere), nullptr);
}

TEST(TriTangentPCrv, Replay) {
  CheckReplay("VekTriTangentPCrv", [](bool other) {
    Model m;
    VekPCurve* const circles[] = {m.Circle(2, 0, 0), m.Circle(other ? 3 : 4, 12, 0), m.Circle(1, 4, 11)};
    m.Run(circles, -1, -1, -1);
  });
  CheckReplay("VekTriTangentPCrv", [](bool isLimited) {
    Model m;
    const std::unique_ptr<VekTriTangentPCrv> op(VekCreateTriTangentPCrv(
        m.factory, m.newest, m.Circle(2, 0, 0), -1, m.Circle(4, 12, 0), -1, m.Circle(1, 4, 11), -1, VekSkillUnrun));
    if (isLimited) op->SetRadiusLimits(100, 200);
    op->Run();
    EXPECT_EQ(op->GetNumberOfPCircles() == 0, isLimited);
  });
}

// The turns of two spirals hold each other. Each turn of one was compared with all of the other.
TEST(TriTangentPCrv, TurnsOfSpiralsAreLeftOutInGroups) {
  Model m;
  constexpr int kArcs = 200;
  VekPCurve* spirals[2];
  for (int k = 0; k < 2; ++k) {
    VekMathSetOfPointsND points(2);
    for (int i = 0; i <= kArcs; ++i) {
      const double angle = i * Vek2PI / 12, radius = 6 + 2 * angle;
      points.AddPoint(std::array{radius * std::cos(angle), 15. * k + radius * std::sin(angle)}.data());
    }
    spirals[k] = m.factory->CreatePSpline(points, 0, 1, m.plane);
  }
  const std::unique_ptr<VekTriTangentPCrv> op(
      VekCreateTriTangentPCrv(m.factory, m.newest, spirals[0], 1, spirals[1], 1, m.Circle(2, 3, 4), -1, VekSkillUnrun));
  static long steps;
  steps = 0;
  const VekMathInterruption counts([](int, int) -> unsigned char { return ++steps, 0; });
  op->Run();
  EXPECT_EQ(op->GetNumberOfPCircles(), 101);
  EXPECT_LT(steps, 35000);
}

// Between the turns of three spirals there are so many circles that a caller may not want to wait.
TEST(TriTangentPCrv, CanBeInterrupted) {
  Model m;
  VekPCurve* spirals[3];
  for (int k = 0; k < 3; ++k) {
    VekMathSetOfPointsND points(2);
    for (int i = 0; i <= 300; ++i) {
      const double angle = 3 + i * Vek2PI / 12;
      points.AddPoint(std::array{2 * angle * std::cos(angle), 15. * k + 2 * angle * std::sin(angle)}.data());
    }
    spirals[k] = m.factory->CreatePSpline(points, 0, 1, m.plane);
  }
  const std::unique_ptr<VekTriTangentPCrv> op(
      VekCreateTriTangentPCrv(m.factory, m.newest, spirals[0], 1, spirals[1], 1, spirals[2], -1, VekSkillUnrun));
  static std::clock_t end;
  end = std::clock() + CLOCKS_PER_SEC / 2;
  op->EnableInterrupt([](int, int) -> unsigned char { return std::clock() > end; });
  EXPECT_THROW(op->Run(), VekError::ThrowSmartPtr);
  EXPECT_LT(std::clock() - end, 5 * CLOCKS_PER_SEC);
}
