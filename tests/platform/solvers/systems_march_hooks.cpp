// What attributes and hooks of equations change about a march.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "VekMathAttrDoubleArray.h"
#include "VekMathAttrRepartition.h"
#include "VekMathAttrString.h"
#include "VekMathSystem.h"
#include "systems_curves.h"

namespace {

// Tracks of several starts, as callers hold them.
struct Tracks {
  // The solve calls below fill the array, and whoever holds it frees first the tracks and then the
  // array itself. An entry that is still null does no harm, since deleting null does nothing.
  ~Tracks() {
    for (int i = 0; i < count; ++i) delete tracks[i];
    delete[] tracks;
  }
  // Looks into every entry, so it may be called only after a solve has filled them all.
  double Length() const {
    double sum = 0;
    for (int i = 0; i < count; ++i) sum += tracks[i]->Length();
    return sum;
  }
  int count = 1;
  // One null entry to match count = 1, so that the destructor also works when a failed ASSERT
  // leaves the test early.
  Track** tracks = new Track* [1] {};
};

TEST(SystemsMarchOptions, BranchesOfASingularStartAndTracksOfMoreStarts) {
  VekMathAttrRepartition steps(1e-4, 1e-7, 0.5);
  VekMathAttrString singularity("VekMathSingularity"), all("VekMathTryAllDirections");
  VekMathAttrList list(&steps);
  list.AddAttribute(singularity);
  list.AddAttribute(all);
  VekMathSetOfPointsND starts(2);
  const double origin[] = {0, 0};
  starts.AddPoint(origin);
  {  // both loops of the eight, each once
    Curve eight(2, lemniscate);
    Tracks found;
    ASSERT_EQ(eight.SolveMultipleSolutions(Box(2, -2, 2), found.count, 1, starts, found.tracks, &list), VekMathOK);
    EXPECT_EQ(found.count, 2);
    // The length of the whole lemniscate, about 2.622 for each loop. Four ways leave the origin,
    // but two of them come back along the other two, so following each of the four to its end
    // would give about 10.49.
    EXPECT_NEAR(found.Length(), 5.244115108584239, 2e-3);
  }
  {  // a loop and two arms
    Curve cubic(2, nodalCubic);
    Tracks found;
    ASSERT_EQ(cubic.SolveMultipleSolutions(Box(2, -2, 2), found.count, 1, starts, found.tracks, &list), VekMathOK);
    ASSERT_EQ(found.count, 3);
    int closed = 0, open = 0;
    for (int i = 0; i < found.count; ++i) {
      int first = 0, last = 0;
      cubic.GetStartEndDiagnosticsOfSol(i, first, last);
      // The loop comes back to the singular point, so its end is not the border of the box. An arm
      // must also begin at the singular point.
      closed += last != VekMathStopByDomain;
      open += first == VekMathStopBySingularPoint && last == VekMathStopByDomain;
    }
    EXPECT_EQ(closed, 1);
    EXPECT_EQ(open, 2);
  }
  // Two circles, one after the other: the second call adds to the first one's tracks and their numbering.
  Curve circles(2, Plane([](double x, double y, double* f, double* J) {
                  // The product is zero on the circles of radius 1 and 2. By the product rule its
                  // slope along x is 2x * b + a * 2x, which is the 2x * (a + b) below.
                  const double a = x * x + y * y - 1, b = x * x + y * y - 4;
                  *f = a * b, J[0] = 2 * x * (a + b), J[1] = 2 * y * (a + b);
                }));
  Tracks found;
  const double inner[] = {1, 0}, outer[] = {0, 2};
  starts.Reset();
  starts.AddPoint(inner);
  ASSERT_EQ(circles.SolveMultipleSolutions(Box(2, -3, 1.5), found.count, 1, starts, found.tracks, &list), VekMathOK);
  starts.AddPoint(outer);
  ASSERT_EQ(found.count, 1);
  ASSERT_EQ(circles.SolveMoreSolutions(Box(2, -3, 1.5), found.count, 2, starts, found.tracks, &list), VekMathOK);
  EXPECT_EQ(found.count, 1);  // (0, 2) lies outside
  // The same two starts again, now in a box that holds the whole circle of radius 2, so the second
  // start gets its track and the first one is not traced anew.
  ASSERT_EQ(circles.SolveMoreSolutions(Box(2, -3, 2.5), found.count, 2, starts, found.tracks, &list), VekMathOK);
  ASSERT_EQ(found.count, 2);
  int first = 0, last = 0;
  circles.GetStartEndDiagnosticsOfSol(1, first, last);
  EXPECT_EQ(last, VekMathStopByStartingPoint);
  // The circumferences 2 pi and 4 pi together.
  EXPECT_NEAR(found.Length(), 6 * kPi, 0.02);
}

// A curve whose hooks are set by plain fields, so that a test can switch on one of them and leave
// the others without effect.
class Hooked : public Curve {
 public:
  using Curve::Curve;
  // Both limits start far above any step that fits into the boxes used here. Lowering one of them
  // switches on its hook.
  double longest = 1e9, refused = 1e9;
  // The first is the answer given at singular points, the second counts how often the march has
  // asked.
  int atSingularPoints = 0, met = 0;

 protected:
  // The base class still chooses the step. The cap is applied last, so it wins even over minStep.
  double EvalStep(double minStep, double maxStep, const double* x, const double* t) override {
    return std::min(longest, Curve::EvalStep(minStep, maxStep, x, t));
  }
  // A refusal does not end the march: the test below expects it to come round all the same, with
  // shorter chords.
  bool ValidateNextPoint(const double* x1, const double* x2, const double*, const double*) override {
    return Distance(2, x1, x2) < refused;
  }
  int ManageSingularity(const VekMathIntervalND&, double*, double* tangent, int, double, int&, double,
                        VekMathSetOfPointsND&) override {
    ++met;
    // With the answer 2 the tangent is also changed in place, here to its opposite. The march is
    // expected to go on from there and still reach its start.
    if (atSingularPoints == 2)
      for (int k = 0; k < 2; ++k) tangent[k] = -tangent[k];
    return atSingularPoints;
  }
};

TEST(SystemsMarchOptions, HooksHaveTheirSay) {
  VekMathAttrRepartition steps(1e-2, 1e-6, 1);
  VekMathAttrList list(&steps);
  // The same bound of 0.05 is reached in two ways, first by capping the proposed step, then by
  // turning down points that lie too far away.
  for (const bool refuses : {false, true}) {
    Hooked round(2, circle);
    (refuses ? round.refused : round.longest) = 0.05;
    const March march = Go(round, Box(2, -2, 2), {1, 0}, {0, 1}, list);
    EXPECT_EQ(march.code, VekMathStopByStartingPoint);
    // The circle is 2 pi long, so chords of 0.05 need about 126 steps.
    EXPECT_GT(march.Count(), 120);
    for (int i = 0; i + 1 < march.Count(); ++i)
      EXPECT_LE(Distance(2, (*march.track)[i], (*march.track)[i + 1]), 0.0501);
  }
  VekMathAttrString singularity("VekMathSingularity");
  VekMathAttrList stops = list;
  stops.AddAttribute(singularity);
  struct Case {
    int answer;
    bool asked;
    int code;
  };
  // The answer 0 leaves the decision to the attribute: without it the march passes, with it the
  // march stops. The answers 2 and 3 overrule the attribute, 2 by going on although a stop was
  // asked for, 3 by stopping although none was.
  for (const Case& c : {Case{0, false, VekMathStopByStartingPoint}, Case{0, true, VekMathStopBySingularPoint},
                        Case{2, true, VekMathStopByStartingPoint}, Case{3, false, VekMathStopBySingularPoint}}) {
    Hooked eight(2, lemniscate);
    eight.atSingularPoints = c.answer;
    EXPECT_EQ(Go(eight, Box(2, -2, 2), {1, 0}, {0, 1}, c.asked ? stops : list).code, c.code) << c.answer << c.asked;
    // From (1, 0) the way round the eight crosses its centre twice, so a full march asks twice,
    // and one that stops there asks once.
    EXPECT_EQ(eight.met, c.code == VekMathStopBySingularPoint ? 1 : 2);
  }
}

TEST(SystemsMarchOptions, EndsWhereItStandsStill) {
  struct Mired : Curve {
    using Curve::Curve;
    // Full steps while x is positive and none afterwards, so the march gets a quarter of the way
    // round and then stays where it is.
    double EvalStep(double, double maxStep, const double* x, const double*) override { return x[0] > 0 ? maxStep : 0; }
  } round(2, circle);
  VekMathAttrRepartition steps(1e-2, 1e-12, 1);
  VekMathAttrList list(&steps);
  const March march = Go(round, Box(2, -2, 2), {1, 0}, {0, 1}, list);
  EXPECT_EQ(march.code, VekMathTooMuchPoints);
  // The code is the one for too many points, but the short track shows that standing still is
  // noticed early, not by piling up points.
  EXPECT_LT(march.Count(), 100);
  EXPECT_LE(march(march.Count() - 1, 0), 0);
}

TEST(SystemsMarchOptions, LengthsAreMeasuredInSpace) {
  // A circle of radius 1 in space, whose first unknown runs slower: where the second one turns back, the whole turn
  // happens in no time for the first.
  for (const double way : {10., 1e6}) {
    Curve squeezed(2, Plane([way](double x, double y, double* f, double* J) {
                     *f = way * x * way * x + y * y - 1, J[0] = 2 * way * way * x, J[1] = 2 * y;
                   }));
    const double lengths[] = {way, 1};
    VekMathAttrRepartition steps(1e-3, 1e-6, 1);
    VekMathAttrDoubleArray distortion("VekMathParamDistortion", 2, lengths);
    VekMathAttrList list(&steps);
    list.AddAttribute(distortion);
    const March march = Go(squeezed, Box(2, -2, 2), {1 / way, 0}, {0, 1}, list);
    EXPECT_EQ(march.code, VekMathStopByStartingPoint) << way;
    double worst = 0;
    for (int i = 0; i + 1 < march.Count(); ++i) {
      // Multiplying by way brings the first unknown back to space, where the curve is the unit
      // circle. The middle of a chord lies deepest inside it, so 1 minus its distance from the
      // centre is the sag, which the first number of the repartition limits.
      const double x = 0.5 * way * (march(i, 0) + march(i + 1, 0)), y = 0.5 * (march(i, 1) + march(i + 1, 1));
      worst = std::max(worst, 1 - std::hypot(x, y));
    }
    EXPECT_LE(worst, 1.001e-3) << way;
    // A chord with sag 1e-3 spans twice acos(0.999), about 0.0894, so a turn takes at least about
    // 70 steps. The bound allows half as many again, about 105.
    EXPECT_LE(march.Count() - 1, 1.5 * kPi / std::acos(1 - 1e-3)) << way;
  }
}

// The first two unknowns run from 0 to 1 over a long way, as the parameters of many surfaces do.
TEST(SystemsMarchOptions, ShortUnknownsOfLongWaysMakeNoSingularPoints) {
  constexpr double kWay = 1e4;
  Curve helix(5, [](const double* x, double* f, double* J) {
    const double a = kWay * x[0], b = kWay * x[1];
    // With a = x[2] and b = x[3] put into the next two equations, these become x[2] = cos(x[4])
    // and x[3] = sin(x[4]). The curve is a helix along the last unknown, and the first two
    // unknowns stay within 1e-4 of zero.
    f[0] = a - x[2], f[1] = b - x[3];
    f[2] = a + b + x[2] - x[3] - 2 * std::cos(x[4]), f[3] = b - a + x[2] + x[3] - 2 * std::sin(x[4]);
    const double rows[] = {kWay,  0,    -1, 0,  0,                   //
                           0,     kWay, 0,  -1, 0,                   //
                           kWay,  kWay, 1,  -1, 2 * std::sin(x[4]),  //
                           -kWay, kWay, 1,  1,  -2 * std::cos(x[4])};
    std::copy_n(rows, 20, J);
  });
  const double lengths[] = {kWay, kWay, 1, 1, 1};
  VekMathAttrRepartition steps(1e-3, 1e-6, 1);
  VekMathAttrDoubleArray distortion("VekMathParamDistortion", 5, lengths);
  VekMathAttrList list(&steps);
  list.AddAttribute(distortion);
  const March march = Go(helix, Box(5, -2, 2), {1 / kWay, 0, 1, 0, 0}, {0, 0, 0, 0, 1}, list);
  // The last unknown runs from 0 to its bound 2, which fixes the end point checked below.
  EXPECT_EQ(march.code, VekMathStopByDomain);
  EXPECT_NEAR(march(-1, 2), std::cos(2), 1e-6);
  EXPECT_NEAR(march(-1, 4), 2, 1e-6);
}

TEST(SystemsMarchOptions, TooManyPointsStillMakeATrack) {
  VekMathAttrRepartition steps(1e-3, 1e-6, 1e-4);
  VekMathAttrList list(&steps);
  Curve round(2, circle);
  const March march = Go(round, Box(2, -2, 2), {1, 0}, {0, 1}, list);
  EXPECT_EQ(march.answer, VekMathOK);
  EXPECT_EQ(march.code, VekMathTooMuchPoints);
  // Steps of at most 1e-4 and a length near 0.5 mean that about 5000 points are granted. The track
  // up to there is kept and the answer is still OK.
  EXPECT_NEAR(march.track->Length(), 0.5, 0.05);
}

// The singular points of the equal cylinders, or anything else, may be told by a system of their own, which the
// equations then own.
TEST(SystemsMarchOptions, ASingularSystemTellsWhereBranchesMeet) {
  // Static because a local class cannot use the ordinary variables of the function around it.
  static int alive = 0;
  class Origin : public VekMathSystem {
   public:
    Origin() : VekMathSystem(nullptr, VekGetDefaultTolerance(), 2) { ++alive; }
    ~Origin() override { --alive; }
    using VekMathSystem::Eval;
    void Eval(const double* x, double* f) override { ++asked, f[0] = x[0], f[1] = x[1]; }
    int asked = 0;
  };
  {
    Curve cubic(2, nodalCubic);
    cubic.SetSingularSystem(new Origin);
    auto* origin = new Origin;
    // The second system replaces the first, which has to be deleted at once for the count below to
    // be 1. The plain pointer stays valid only as long as cubic lives.
    cubic.SetSingularSystem(origin);
    EXPECT_EQ(alive, 1);
    VekMathAttrRepartition steps(1e-3, 1e-6, 0.5);
    VekMathAttrString singularity("VekMathSingularity");
    VekMathAttrList list(&steps);
    list.AddAttribute(singularity);
    const March march = Go(cubic, Box(2, -2, 2), {-1, 0}, {0, 1}, list);
    EXPECT_EQ(march.code, VekMathStopBySingularPoint);
    EXPECT_NEAR(std::hypot(march(-1, 0), march(-1, 1)), 0, 1e-9);
    // Shows that the march has really consulted this system, not just found the point by its own
    // means.
    EXPECT_GT(origin->asked, 0);
  }
  // The block has ended and cubic with it, so the system it owned must be gone too.
  EXPECT_EQ(alive, 0);
}

TEST(SystemsLocalSolves, LandOnSingularPlaces) {
  Curve cubic(2, nodalCubic), round(2, circle);
  double x[] = {0.15, 0.1}, way[] = {0, 0};
  EXPECT_EQ(cubic.SolveOnBifurcation(Box(2, -1, 1), x, way, 0), VekMathOK);
  EXPECT_NEAR(std::hypot(x[0], x[1]), 0, 1e-10);
  // The direction goes in as zero and comes out with length 1, here pointing to negative x.
  EXPECT_NEAR(std::hypot(way[0], way[1]), 1, 1e-12);
  EXPECT_LT(way[0], 0);
  // The circle runs along the bound x = 1 where it touches it.
  double side[] = {0.9, 0.2};
  EXPECT_EQ(round.SolveOnBorderSingularity(Box(2, -1, 1), side), VekMathOK);
  // Compared exactly: the unknown that meets the border must be the bound itself, not a value
  // close to it.
  EXPECT_EQ(side[0], 1);
  EXPECT_NEAR(side[1], 0, 1e-6);
}

}  // namespace
