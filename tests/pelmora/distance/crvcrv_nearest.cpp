// The least distance between curves.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <iterator>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "MakeKnots.h"
#include "RandomCurves.h"
#include "ReplayChecks.h"
#include "RunLength.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathInterruption.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekPLine.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekSplineData.h"
#include "pelmora/distance/VekDistanceMinCrvCrvCx2.h"
#include "pelmora/distance/VekDistanceMinMaxCrvCrv.h"
#include "pelmora/factories/DistanceFactories.h"

namespace {

// Lines and circles made here belong to the factory of the base, so the tests pass them round as
// plain pointers and do not delete them.
struct Model : TestModel {
  using TestModel::TestModel;
  VekCurve* Line(const VekMathPoint& a, const VekMathPoint& b) { return factory->CreateLine(a, b); }
  // The limits are angles in radians from the x axis towards y. The parameters on the finished
  // circle are lengths of arc instead: on radius 10 a full turn is 62.83 long.
  VekCurve* Circle(double radius, const VekMathPoint& centre, double from = 0, double to = Vek2PI) {
    return factory->CreateCircle(radius, VekMathPlane(centre, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), from,
                                 to);
  }
};

// Nothing but evaluations: a grid, and from its nearest pairs steps that get shorter when none leads down.
double FindNearestDensely(const VekCurve* const curves[2], int samples) {
  double low[2], high[2];
  std::vector<VekMathPoint> points[2];
  // Both curves are reached through their own parameters only, so the search needs no knowledge of
  // their kind and shares no shortcut with the operator it is compared with.
  const auto at = [&](int i, double t) { return curves[i]->EvalPoint(curves[i]->CreateParam(t)); };
  for (int i = 0; i < 2; ++i) {
    curves[i]->GetLimits().GetExtremities(low[i], high[i]);
    // Dividing after the multiplication lets the last sample fall on the upper limit, so the ends
    // of both curves are in the grid.
    for (int k = 0; k <= samples; ++k) points[i].push_back(at(i, low[i] + (high[i] - low[i]) * k / samples));
  }
  // Keyed by the squared distance, so the worst of the kept pairs is last. It has to be a
  // multimap: on parallel curves many pairs have equal distances, and a map would keep one of
  // them.
  std::multimap<double, std::pair<int, int>> starts;
  for (int i = 0; i <= samples; ++i)
    for (int k = 0; k <= samples; ++k) {
      const double square = points[0][size_t(i)].SquareDistanceTo(points[1][size_t(k)]);
      // Once 20 pairs are kept, one that is no nearer than the worst of them cannot enter. This
      // spares an insertion for nearly all of the 40401 pairs that 200 samples give.
      if (starts.size() == 20 && square >= starts.rbegin()->first) continue;
      starts.emplace(square, std::pair(i, k));
      if (starts.size() > 20) starts.erase(std::prev(starts.end()));
    }
  double best = HUGE_VAL;
  for (const auto& [square, start] : starts) {
    // The grid indices are turned back into parameters, as the descent from here on moves freely
    // between the samples.
    double t[2] = {low[0] + (high[0] - low[0]) * start.first / samples,
                   low[1] + (high[1] - low[1]) * start.second / samples};
    double least = std::sqrt(square);
    // A step is this share of one grid interval. It is halved only when no direction helps, and
    // after 40 halvings it is below 1e-12 and the descent ends.
    for (double share = 1; share > 1e-12;) {
      bool isLower = false;
      // The nine ways are the pairs of back, stay and forward. Way 5, for example, moves the first
      // curve forward (5 % 3 - 1 = 1) and leaves the second where it is (5 / 3 - 1 = 0). Steps
      // beyond a limit are clamped to it, so a minimum at an end is reached too.
      for (int way = 0; way < 9; ++way) {
        double next[2];
        for (int i = 0; i < 2; ++i)
          next[i] =
              std::clamp(t[i] + ((i ? way / 3 : way % 3) - 1) * share * (high[i] - low[i]) / samples, low[i], high[i]);
        const double distance = at(0, next[0]).DistanceTo(at(1, next[1]));
        // The place moves at once, so the remaining ways already start from the better one. The
        // comparison is strict, or the way that stays would count as progress for ever.
        if (distance < least) least = distance, t[0] = next[0], t[1] = next[1], isLower = true;
      }
      if (!isLower) share *= 0.5;
    }
    best = std::min(best, least);
  }
  // This is a distance between two real points of the curves, so it can be too great but, apart
  // from rounding, never less than the true minimum.
  return best;
}

}  // namespace

// The comparison goes one way only, because the dense search gives an upper bound: an operator
// that finds less is right, one that finds more has missed a place.
TEST(CurveDistance, IsNeverMoreThanADenseSearchFinds) {
  // With 1, each kind is paired with itself and every fifth kind after it. With more, all pairs
  // are tried, each n times.
  const int n = RunLength(1);
  int missed = 0, tried = 0;
  const std::vector<std::string>& kinds = RandomCurves::Kinds();
  for (size_t i = 0; i < kinds.size(); ++i)
    for (size_t k = i; k<kinds.size(); k += n> 1 ? 1 : 5) {
      Model m;
      // The seed depends on the pair alone, so the curves of a pair do not hang on which pairs
      // came before it.
      RandomCurves random(m.factory, static_cast<unsigned>(1000 * i + k));
      for (int run = 0; run < n; ++run) {
        const VekCurve* const curves[2] = {random.Make(kinds[i]), random.Make(kinds[k])};
        // The flag makes the operator run as it is created, so its results are read without a call
        // of Run.
        const std::unique_ptr<VekDistanceMinCrvCrv> op(
            VekCreateDistanceMin(m.factory, m.newest, curves[0], curves[1], VekSkillRunNow));
        VekCrvParam at[2];
        for (int c = 0; c < 2; ++c) op->GetCurveParam(curves[c], at[c]);
        // The two parameters must belong to the distance that is told. A right distance with
        // parameters of some other place fails here.
        EXPECT_NEAR(curves[0]->EvalPoint(at[0]).DistanceTo(curves[1]->EvalPoint(at[1])), op->GetDistance(), 1e-9);
        const double dense = FindNearestDensely(curves, 200);
        ++tried;
        // The margin covers what the descent and the operator may differ by in a place that both
        // have found.
        if (op->GetDistance() <= dense + 1e-6) continue;
        ++missed;
        ADD_FAILURE() << kinds[i] << ", " << kinds[k] << " " << run << ": " << op->GetDistance() << " for " << dense;
      }
    }
  if (n > 1) std::printf("%d of %d missed\n", missed, tried);
}

TEST(CurveDistance, KnowsClosedForms) {
  Model m;
  using P = VekMathPoint;
  // At z = 13 the bulge brings the wire to x = 12 - 1.75 = 10.25. The spring has pitch 1 and
  // passes (10, 0, 13), so 0.25 remains. At the turns next to it, z = 12 and 14, the wire is back
  // at about 11.97, so a search that settles on a wrong turn finds nearly 2.
  VekMathSetOfPointsND wire(3);  // along a spring of radius 10, with a bulge to one of its turns
  for (double z = 0; z <= 34; z += 0.5) {
    const double place[] = {12 - 1.75 * std::exp(-4 * (z - 13) * (z - 13)), 0, z};
    wire.AddPoint(place);
  }
  // The distances follow by hand. The end (5, 0, 0) and the start (8, 4, 0) are 3 and 4 apart,
  // which gives 5. The circles in each other leave 10 - 4 - 1 = 5, and those about one axis differ
  // by 3 in radius and 4 in height, so 5 again.
  const struct {
    const char* name;
    VekCurve *first, *second;
    double distance;
  } cases[] = {
      {"crossing lines", m.Line(P(-5, 0, 0), P(5, 0, 0)), m.Line(P(1, -5, 0), P(1, 5, 0)), 0},
      {"lines that pass", m.Line(P(-5, 0, 0), P(5, 0, 0)), m.Line(P(1, -5, 3), P(1, 5, 3)), 3},
      {"an end of a line", m.Line(P(-5, 0, 0), P(5, 0, 0)), m.Line(P(8, 4, 0), P(9, 40, 0)), 5},
      {"parallel lines", m.Line(P(0, 0, 0), P(9, 0, 0)), m.Line(P(20, 2, 0), P(4, 2, 0)), 2},
      {"parallel lines apart", m.Line(P(0, 0, 0), P(9, 0, 0)), m.Line(P(12, 4, 0), P(40, 4, 0)), 5},
      {"a line beside a circle", m.Line(P(-50, 13, 0), P(50, 13, 0)), m.Circle(10, P()), 3},
      {"a line that ends before a circle", m.Line(P(13, 0, 0), P(50, 0, 0)), m.Circle(10, P()), 3},
      {"circles in each other", m.Circle(10, P()), m.Circle(4, P(1, 0, 0)), 5},
      {"circles about one axis", m.Circle(10, P()), m.Circle(7, P(0, 0, 4)), 5},
      {"one turn of many", m.factory->CreateHelix(VekMathAxis(), P(10, 0, 0), 1, 0, 34 * Vek2PI),
       m.factory->CreateSpline(wire), 0.25},
  };
  for (const auto& c : cases)
    for (const bool swaps : {false, true}) {
      // The class is created directly here, not through the factory function, so Run has to be
      // called. Both orders of the curves are tried, as the result must not depend on which is
      // first.
      VekDistanceMinCrvCrvCx2 op(m.factory, m.newest, swaps ? c.second : c.first, swaps ? c.first : c.second);
      op.Run();
      EXPECT_NEAR(op.GetDistance(), c.distance, 1e-7) << c.name;
      EXPECT_TRUE(op.MinDistanceFound());
      // A bound above the true distance must change nothing, and the same operator must be able to
      // run again.
      op.SetMaxDistance(c.distance + 1);
      op.Run();
      EXPECT_NEAR(op.GetDistance(), c.distance, 1e-7) << c.name;
      // For distances of 0 and 0.25 the bound below would be negative, which does not count as a
      // bound.
      if (c.distance < 1) continue;
      op.SetMaxDistance(c.distance - 0.5);
      op.SetMaxDistance(-1);  // no distance: the one before stays
      op.Run();
      // With a distance of 3 the bound is still 2.5, so nothing is found. Had -1 lifted it, the
      // run would find the 3 again.
      EXPECT_FALSE(op.MinDistanceFound()) << c.name;
    }
}

// They are as near all along, so only a rule can choose the place, in every position.
TEST(CurveDistance, OfParallelLinesIsGivenWhereTheSecondBegins) {
  Model m;
  // The rows follow one order of choice: the start of the second line if it faces the first, or
  // else its end, or else the start of the first line. "Begins before" runs from -5 to 4, so its
  // end is taken, at 4 on the first line and 9 along the second. "Ahead" faces nothing, so the
  // nearest ends are told.
  const struct {
    const char* name;
    double from, to;  // of the second line, along the first one, which goes from 0 to 10
    double onFirst, onSecond;
  } cases[] = {{"opposite", 0, 10, 0, 0},      {"inside", 2, 7, 2, 0},   {"inside, backwards", 7, 2, 7, 0},
               {"begins before", -5, 4, 4, 9}, {"around", -5, 20, 0, 5}, {"ahead", 12, 20, 10, 0}};
  for (const auto& c : cases)
    for (int turn = 0; turn < 20; ++turn) {
      // The direction has length 1, since the squares add up to cos² + sin² = 1, so multiples of
      // it are lengths. The offset is perpendicular to it and 3 long. Each turn gives another
      // direction, and with it another rounding of distances that are equal in theory.
      const VekMathVector along(std::cos(turn), std::sin(turn) * std::cos(2 * turn),
                                std::sin(turn) * std::sin(2 * turn)),
          beside = 3 * VekMathDirection(along ^ VekMathVector(1, 2, 3));
      const VekMathPoint start(turn, -7 * turn, 0);
      VekCurve *const first = m.Line(start, start + 10 * along), *const second = m.Line(start + beside + c.from * along,
                                                                                        start + beside + c.to * along);
      VekDistanceMinCrvCrvCx2 op(m.factory, m.newest, first, second);
      op.Run();
      VekCrvParam params[2];
      op.GetCurveParam(first, params[0]), op.GetCurveParam(second, params[1]);
      // Places are compared as lengths from the start of each line, so nothing is assumed about
      // the parameters.
      EXPECT_NEAR(first->EvalPoint(params[0]).DistanceTo(start), c.onFirst, 1e-6) << c.name << ", turn " << turn;
      EXPECT_NEAR(second->EvalPoint(params[1]).DistanceTo(second->EvalPoint(second->GetStartLimit())), c.onSecond, 1e-6)
          << c.name << ", turn " << turn;
    }
}

// A line crosses a circle twice, or passes above it. Wherever the drawing lies, the same place is told.
TEST(CurveDistance, IsToldAtTheSameOneOfTwoPlaces) {
  // The line runs at y = 3 from the centre, so for radius 10 the two places are x = 9.54 and
  // -9.54. At height 0 both distances are 0, at height 5 both are 5, and only rounding could tell
  // them apart.
  Model model;
  for (const double height : {0., 5.})
    for (int radius = 10; radius < 20; ++radius) {
      std::vector<double> sides;
      for (const int by : {0, 10, 1000}) {
        const VekMathPoint at(by, -2 * by, 3 * by);
        const VekCurve* const circle = model.Circle(radius, at);
        const VekCurve* const line = model.Line(at + VekMathVector(-40, 3, height), at + VekMathVector(40, 3, height));
        const std::unique_ptr<VekDistanceMinCrvCrv> op(
            VekCreateDistanceMin(model.factory, model.newest, line, circle, VekSkillRunNow));
        VekCrvParam on;
        op->GetCurveParam(line, on);
        // Taken relative to the centre, so that the three positions can be compared. The wrong
        // side would differ by about 19, far more than the tolerance. Which side is chosen is left
        // open, only that it stays the same.
        sides.push_back(line->EvalPoint(on).GetX() - by);
      }
      EXPECT_NEAR(sides[1], sides[0], 1e-3) << height << " " << radius;
      EXPECT_NEAR(sides[2], sides[0], 1e-3) << height << " " << radius;
    }
}

TEST(CurveDistance, IsThatOfOneTurnWhenLimitsLeadRoundMoreOften) {
  Model m;
  VekCurve *const circle = m.Circle(10, VekMathPoint()), *const other = m.Circle(4, VekMathPoint(30, 1, 0));
  // The limits are replaced before the first run. From -1e5 to 1e5 they lead round this circle
  // some 3183 times.
  VekDistanceMinCrvCrvCx2 op(m.factory, m.newest, circle, other);
  for (const double far : {1e5, 1e12}) {
    op.SetLimits(VekCrvLimits(-far, far, circle->GetParamReference()), other->GetLimits());
    op.Run();
    // The centres are hypot(30, 1) apart, and both radii are taken off. At 1e12 neighbouring
    // parameters are about 0.0001 apart, which a distance hardly feels at its minimum, so the same
    // tolerance holds.
    EXPECT_NEAR(op.GetDistance(), std::hypot(30, 1) - 14, 1e-7) << far;
  }
}

// A search over so many turns at once passes them all by.
TEST(CurveDistance, IsFoundOnEndlessScrews) {
  Model m;
  // The last argument is an angle, so a screw has not quite two turns of its own. The limits set
  // below extend it.
  const auto screw = [&](double radius, double pitch) {
    return m.factory->CreateHelix(VekMathAxis(), VekMathPoint(radius, 0, 0), pitch, 0, 12);
  };
  VekCurve* const thread = screw(20, 5);
  // This point is far beyond the two turns the screw is made with. The line built from it starts a
  // fifth of the way to the axis, at radius 16, and ends on the screw, so the distance is 0 at
  // that one turn.
  const VekMathPoint far = thread->EvalPoint(thread->CreateParam(1e5));
  const struct {
    const char* name;
    VekCurve* other;
    double least, most;
  } cases[] = {
      // 5 / (2 pi) asin(3 / 20) above the line, less a little
      {"line across", m.factory->CreateLine(VekMathPoint(0, 3, 0), VekMathPoint(100, 3, 0)), 0.11, 0.12},
      {"line to a far turn", m.factory->CreateLine(far + 0.2 * (VekMathPoint(0, 0, far[2]) - far), far), 0, 1e-6},
      {"line along the axis", m.factory->CreateLine(VekMathPoint(0, 17, 0), VekMathPoint(0, 17, 1)), 3 - 1e-6,
       3 + 1e-6},
      {"screw inside", screw(18, -7), 2 - 1e-6, 2 + 1e-6},
  };
  for (const auto& c : cases)
    for (const double end : {1e6, 1e12}) {
      VekDistanceMinCrvCrvCx2 op(m.factory, m.newest, thread, c.other);
      // Both curves get the wide limits, the lines too, so neither can be used to narrow the
      // search beforehand.
      op.SetLimits(VekCrvLimits(-end, end, thread->GetParamReference()),
                   VekCrvLimits(-end, end, c.other->GetParamReference()));
      op.Run();
      EXPECT_GE(op.GetDistance(), c.least) << c.name << end;
      EXPECT_LE(op.GetDistance(), c.most) << c.name << end;
    }
}

// A run looks at the turns near the other curve only. The next one must not be confined to these.
TEST(CurveDistance, FollowsALineThatMovesAlongASpring) {
  Model m;
  const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  // Radius 10, pitch 5 and 40 turns, so it is 200 high and passes x = 10, y = 0 at every multiple
  // of 5.
  VekCurve* const spring = m.factory->CreateHelix(axis, VekMathPoint(10, 0, 0), 5, 0, 40 * Vek2PI);
  VekLine* const line = m.factory->CreateLine(VekMathPoint(20, 0, 10), VekMathPoint(30, 0, 10));
  const std::unique_ptr<VekDistanceMinCrvCrv> op(
      VekCreateDistanceMin(m.factory, m.newest, spring, line, VekSkillRunNow));
  EXPECT_NEAR(op->GetDistance(), 10, 1e-6);
  // The operator keeps its pointer to the line, so the next run sees the move. Height 150 is that
  // of turn 30. A search kept to the turns around height 10 would find a distance far above 10.
  line->SetOrigin(VekMathPoint(20, 0, 150));
  op->Run();
  EXPECT_NEAR(op->GetDistance(), 10, 1e-6);
}

TEST(CurveDistance, IsRecordedAndCompared) {
  // The flag gives two inputs that differ slightly. Each call builds its own model, so nothing is
  // carried over from one to the other.
  CheckReplay("VekDistanceMinCrvCrv", [](bool first) {
    Model m;
    VekDistanceMinCrvCrvCx2 op(m.factory, m.newest, m.Circle(10, VekMathPoint()),
                               m.Circle(4, VekMathPoint(first ? 20 : 21, 1, 2)));
    op.SetMaxDistance(50);
    op.Run();
  });
  // From the centre of a circle all of it is equally near: rounding chooses, at each scale in its own way.
  CheckReplay("VekDistanceMinCrvCrv", [](bool first) {
    Model m;
    // The vectors are perpendicular and of length 1, so u ^ v is the z axis and the line leaves
    // the centre along the axis of the circle. Its start is as far from all of the circle as the
    // radius, 10 or 11.
    const VekMathVector u(0.6, 0.8, 0), v(-0.8, 0.6, 0);
    VekCurve* const circle = m.factory->CreateCircle(first ? 10 : 11, VekMathPlane(VekMathPoint(0.1, 0.2, 0.3), u, v));
    VekDistanceMinCrvCrvCx2 op(
        m.factory, m.newest, circle,
        m.factory->CreateLine(VekMathPoint(0.1, 0.2, 0.3), VekMathPoint(0.1, 0.2, 0.3) + 30 * (u ^ v)));
    op.Run();
  });
}

// Parallel lines are equally near all along, and circles about one axis equally far, too. That is one extremum, also
// where an arc leaves out the start of a circle, and where a stretch of a path has a needless knot.
TEST(CurveDistance, HasOneExtremumOfALevelStretch) {
  Model m;
  const auto createLine = [&](double y) {
    return m.factory->CreateLine(VekMathPoint(-30, y, 0), VekMathPoint(40, y, 0));
  };
  // This circle starts and ends at angle 0, the place which the arcs below are laid across.
  VekCurve* const circle = m.Circle(9, VekMathPoint(), 0, Vek2PI);
  VekMathSetOfPoints poles(7);
  // Two stretches are level, at 5 and at 7. The second has a pole at x = 8 in its middle, which
  // must not split it into two minima of 7.
  const double path[][2] = {{-20, 5}, {-10, 5}, {-5, 9}, {0, 7}, {8, 7}, {20, 7}, {25, 9}};
  for (int i = 0; i < 7; ++i) poles[i] = VekMathPoint(path[i][0], path[i][1], 0);
  // The distances are 9 - 4 = 5 and, for the maxima, 9 + 4 = 13. The arc from -0.8 to 0.8 faces
  // the start of the large circle directly. The one from 2.3 to 3.9 has its farthest places half a
  // turn on, from 5.44 to 7.04, which passes 2 pi and so crosses that start as well.
  const struct {
    VekCurve *first, *second;
    unsigned int mode;
    std::vector<double> distances;
  } cases[] = {{createLine(0), createLine(5), VekDistanceMinMaxCrvCrv::LocalMinima, {5}},
               {createLine(0),
                m.factory->CreateNurbsCurve(MakeKnots(1, {0, 1, 2, 3, 4, 5, 6}), 0, poles, nullptr),
                VekDistanceMinMaxCrvCrv::LocalMinima,
                {5, 7}},
               {m.Circle(4, VekMathPoint(), 1, 1 + Vek2PI), circle, VekDistanceMinMaxCrvCrv::LocalMinima, {5}},
               {m.Circle(4, VekMathPoint(), -0.8, 0.8), circle, VekDistanceMinMaxCrvCrv::LocalMinima, {5}},
               {m.Circle(4, VekMathPoint(), 2.3, 3.9), circle, VekDistanceMinMaxCrvCrv::LocalMaxima, {13}}};
  for (const auto& c : cases) {
    VekDistanceMinMaxCrvCrv op(m.factory, m.newest, c.first, c.first->GetLimits(), c.second, c.second->GetLimits(),
                               c.mode);
    op.Run();
    VekRawColldouble distances;
    op.GetDistances(distances);
    ASSERT_EQ(distances.Size(), static_cast<int>(c.distances.size())) << &c - cases;
    for (int i = 1; i <= distances.Size(); ++i) EXPECT_NEAR(distances[i], c.distances[size_t(i - 1)], 1e-9);
  }
}

// Two circles in one plane, 30 apart, the half of one that looks away from the other, and a path with three corners.
TEST(CurveDistance, HasMaximaAndLocalExtremaToo) {
  Model m;
  // Both circles start at 1 radian, so that the extrema, which lie on the x axis, fall inside the
  // limits and not on them.
  VekCurve *const big = m.Circle(10, VekMathPoint(), 1, 1 + Vek2PI), *const small = m.Circle(4, VekMathPoint(30, 0, 0),
                                                                                             1, 1 + Vek2PI);
  VekCurve* const away = m.Circle(10, VekMathPoint(), VekPI / 2, 3 * VekPI / 2);
  // The half circle ends at (0, 10) and (0, -10), and both ends are as near to the small circle.
  // The lists expect this distance once.
  const double end = std::hypot(30, 10) - 4;
  const VekMathPoint places[] = {{10, 9, 0}, {-10, 5, 0}, {0, 0, 0}, {-12, -5, 0}, {11, -9, 0}};
  VekMathSetOfPoints path(5);
  std::copy(std::begin(places), std::end(places), &path[0]);
  VekCurve* const bent = m.factory->CreateNurbsCurve(MakeKnots(1, {0, 1, 2, 3, 4}), 0, path, nullptr);
  // These belong to the end of the path and to its corners (-10, 5) and (-12, -5): about 17.02,
  // 44.31 and 46.30. The corner at the origin gives 30 - 4 = 26. The start of the path, at about
  // 17.93, is not expected among the local extrema, while its end is, as the least distance of
  // all.
  const double near = std::hypot(19, 9) - 4, far = std::hypot(40, 5) + 4, farthest = std::hypot(42, 5) + 4;
  const struct {
    VekCurve* first;
    unsigned int mode;
    std::vector<double> distances;
  } cases[] = {{big, VekDistanceMinMaxCrvCrv::GlobalMinimum, {16}},
               {big, VekDistanceMinMaxCrvCrv::GlobalMaximum, {44}},
               {big, VekDistanceMinMaxCrvCrv::LocalMinima, {16}},
               {big, VekDistanceMinMaxCrvCrv::LocalExtrema, {16, 44}},
               {away, VekDistanceMinMaxCrvCrv::GlobalMinimum, {end}},
               {away, VekDistanceMinMaxCrvCrv::LocalExtrema, {end, 44}},
               {bent, VekDistanceMinMaxCrvCrv::GlobalMaximum, {farthest}},
               {bent, VekDistanceMinMaxCrvCrv::LocalExtrema, {near, 26, far, farthest}}};
  for (const auto& c : cases) {
    VekDistanceMinMaxCrvCrv op(m.factory, m.newest, c.first, c.first->GetLimits(), small, small->GetLimits(), c.mode);
    EXPECT_EQ(op.Run(), 0);
    VekRawColldouble distances;
    op.GetDistances(distances);
    ASSERT_EQ(distances.Size(), static_cast<int>(c.distances.size())) << c.mode;
    // The expected distances ascend, so the single result is the last of them for the greatest
    // distance and the first for every other mode.
    const bool isGreatest = c.mode == VekDistanceMinMaxCrvCrv::GlobalMaximum;
    EXPECT_NEAR(op.GetDistance(), isGreatest ? c.distances.back() : c.distances.front(), 1e-7) << c.mode;
    VekListPtrVekCrvParam params[2];
    op.GetParamsOnFirst(params[0]), op.GetParamsOnSecond(params[1]);
    for (int i = 1; i <= distances.Size(); ++i) {
      EXPECT_NEAR(distances[i], c.distances[size_t(i - 1)], 1e-7) << c.mode;
      EXPECT_NEAR(c.first->EvalPoint(*params[0][i]).DistanceTo(small->EvalPoint(*params[1][i])), distances[i], 1e-9);
      // The lists hold pointers that the caller has to delete. This is done only after both
      // parameters of the pair have been evaluated.
      for (VekListPtrVekCrvParam& list : params) delete list[i];
    }
  }
  CheckReplay("VekDistanceMinMaxCrvCrv", [](bool first) {
    Model own;
    VekCurve *const a = own.Circle(10, VekMathPoint(), 1, 1 + Vek2PI), *const b = own.Circle(first ? 4 : 5,
                                                                                             VekMathPoint(30, 0, 0), 1,
                                                                                             1 + Vek2PI);
    VekDistanceMinMaxCrvCrv op(own.factory, own.newest, a, a->GetLimits(), b, b->GetLimits(),
                               VekDistanceMinMaxCrvCrv::LocalExtrema);
    op.Run();
  });
}

// All outer turns seemed to be as far, each from each.
TEST(CurveDistance, IsGreatestBetweenFewArcsOfManyTurns) {
  const Model m;
  // Twelve points make a turn, so 300 steps give 25 turns. The radius grows from 5 to 95, by 3.6 a
  // turn, so the greatest distance lies between the outermost arcs. The other spiral is 11 higher
  // and turned by 1 radian.
  const auto makeSpiral = [&](double height, double start) {
    VekMathSetOfPointsND places(3);
    for (int i = 0; i <= 300; ++i) {
      const double turn = start + Vek2PI * i / 12, radius = 5 + 0.3 * i;
      const double place[] = {radius * std::cos(turn), radius * std::sin(turn), height};
      places.AddPoint(place);
    }
    return m.factory->CreateSpline(places);
  };
  VekCurve *const lower = makeSpiral(0, 0), *const upper = makeSpiral(11, 1);
  VekDistanceMinMaxCrvCrv op(m.factory, m.newest, lower, lower->GetLimits(), upper, upper->GetLimits(),
                             VekDistanceMinMaxCrvCrv::GlobalMaximum);
  // Static, so that the function below can count without capturing anything. It answers 0 each
  // time, and the object has to outlive the run.
  static long steps = 0;
  const VekMathInterruption count([](int, int) -> unsigned char { return ++steps, 0; });
  op.Run();
  EXPECT_LT(steps, 2000);
  double farthest = 0;
  // The samples cover the last fifth of the parameters, 1001 on each curve, and every pair of them
  // is measured.
  constexpr int kSamples = 1000;  // of the outer turns
  std::vector<VekMathPoint> places[2];
  for (const VekCurve* const curve : {lower, upper})
    for (int i = 0; i <= kSamples; ++i)
      places[curve == upper].push_back(
          curve->EvalPoint(curve->CreateParam(curve->GetEndLimit().GetParam() * (1 - 0.2 * i / kSamples))));
  for (const VekMathPoint& low : places[0])
    for (const VekMathPoint& high : places[1]) farthest = std::max(farthest, low.DistanceTo(high));
  // Sampling can only fall short of a maximum, so the operator must reach at least this value. The
  // check after it keeps it from telling much more.
  EXPECT_GE(op.GetDistance(), farthest - 1e-9);
  EXPECT_NEAR(op.GetDistance(), farthest, 0.05);
}

// A face of a ball has a border that is only the pole, or hardly more where a latitude was typed. All places of a
// parallel are equally far from it.
TEST(CurveDistance, OfAPoleIsThatOfAPlace) {
  Model m;
  VekSphere* const ball = m.factory->CreateSphere(VekMathAxis(), 10);
  double u0, v0, u1, v1;
  ball->GetLimits().GetExtremities(u0, v0, u1, v1);
  // The parameter v is a length on the ball, so v / 10 is the latitude and the pole lies at 5 pi,
  // about 15.70796. There the parallel shrinks to a point.
  const auto parallel = [&](double v) {
    return m.factory->CreatePLine(ball->CreateParam(u0, v), ball->CreateParam(u1, v), ball);
  };
  // The pole itself, a value just beyond it and one that is short of it by about 0.008.
  for (const double v : {v1, 15.708, 15.7}) {
    const std::unique_ptr<VekDistanceMinCrvCrv> op(
        VekCreateDistanceMin(m.factory, m.newest, parallel(v), parallel(0), VekSkillRunNow));
    // Along a meridian, v / 10 is the angle to the equator, and its chord is 20 sin(v / 20), for
    // the pole 14.14. A v beyond the pole comes down on the other side, so it is mirrored to 2 *
    // v1 - v.
    EXPECT_NEAR(op->GetDistance(), 20 * std::sin(std::min(v, 2 * v1 - v) / 20), 1e-9) << v;
  }
}

// Wherever the short one comes first.
TEST(CurveDistance, OfAShortCurveLooksAtFewArcsOfALongOne) {
  // Static, because the member function of a local class cannot use the ordinary variables around
  // it.
  static int evaluations;
  struct Counted : VekSplineCurve {
    using VekSplineCurve::VekSplineCurve;
    // Counts and passes on, so the curve behaves as an ordinary spline.
    void EvalLocal(int arc, double t, int order, double* jet) const override {
      ++evaluations;
      VekSplineCurve::EvalLocal(arc, t, order, jet);
    }
  };
  Model m;
  const auto wave = [&](int arcs, double height) {
    VekMathSetOfPointsND points(3);
    for (int i = 0; i <= arcs; ++i) {
      // The points are 8 apart and centred on x = 0. The road reaches from -4000 to 4000, the
      // bridge only from -16 to 16.
      const double row[] = {8 * (i - 0.5 * arcs), 3 * std::sin(0.9 * i), height};
      points.AddPoint(row);
    }
    constexpr int kColumns[] = {0, 1, 2};
    return VekMakeGeometry<Counted>(
        m.factory, VekSplineData::Interpolate(points, kColumns, 3, nullptr, m.factory->GetToleranceObject()));
  };
  VekCurve *const road = wave(1000, 0), *const bridge = wave(4, 5);
  for (const bool isFirst : {true, false}) {
    // Reset before the operator is created, as that is when it runs.
    evaluations = 0;
    const std::unique_ptr<VekDistanceMinCrvCrv> op(
        VekCreateDistanceMin(m.factory, m.newest, isFirst ? road : bridge, isFirst ? bridge : road, VekSkillRunNow));
    EXPECT_LE(op->GetDistance(), 5.2);
    // The road has 1000 arcs, so even one evaluation for each would be too many. The distance
    // cannot be below 5, the difference in height.
    EXPECT_LT(evaluations, 300);
  }
}

// Two links of a chain: all of each ring is as near to the centre of it, which lies on the other one.
TEST(CurveDistance, OfRingsThroughEachOthersCentres) {
  TestModel m;
  // The second ring passes through the origin, and the first through (10, 0, 0). A point of the
  // second at angle a is 10 + 10 cos a from the z axis and 10 sin a high, so it is sqrt(100 cos² a
  // + 100 sin² a) = 10 from the first ring, whatever a is.
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const VekCurve* const first = m.factory->CreateCircle(10, VekMathPlane(VekMathPoint(), x, y));
  const VekCurve* const second = m.factory->CreateCircle(10, VekMathPlane(VekMathPoint(10, 0, 0), x, z));
  const std::unique_ptr<VekDistanceMinCrvCrv> nearest(
      VekCreateDistanceMin(m.factory, m.newest, first, second, VekSkillRunNow));
  EXPECT_NEAR(nearest->GetDistance(), 10, 1e-6);
}
