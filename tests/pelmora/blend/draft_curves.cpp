// Where drafts can be built along a profile, and how long they may be.
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <memory>
#include <random>

#include "AlignedModels.h"
#include "DraftWall.h"
#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCrvLimits.h"
#include "VekDraftCrvCx2.h"
#include "VekError.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsCurve.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "VekSplineCurve.h"
#include "pelmora/blend/VekDraftCrv.h"
#include "pelmora/blend/VekDraftCrvCutOnC1Discontinuities.h"
#include "pelmora/factories/BlendFactories.h"

namespace {

// Runs the draft operators along single profiles and checks the valid areas and ruling lengths
// they report. Simple profiles are held against closed forms. Random waves and walls with an angle
// law are held against a dense search, in which a Rulings function gives the ruling at a
// parameter, FindMeeting tells where it meets its neighbour, and ExpectAreas compares that with
// what GetAreas read from the operator. Most operators are created unrun, because options have to
// be set before Run, and results are read after it.
constexpr double kDegree = VekPI / 180;

// One straight line of the draft at a parameter: its foot as a vector from the origin, and its
// direction. A Rulings function fills it and answers false where no draft exists, in which case
// the contents mean nothing.
struct Ruling {
  VekMathVector point, direction;
};
using Rulings = std::function<bool(double t, Ruling& ruling)>;

// Turns the draft's normal about the profile until it makes the angle with the pulling direction.
Rulings OfConstantAngle(const VekCurve* profile, const VekMathVector& D, double degrees) {
  // The lambda copies the pointer and not the curve, so the profile has to outlive the function. D
  // must have length 1, since its products are compared with a sine further down.
  return [=](double t, Ruling& ruling) {
    const VekMathVector tangent = profile->EvalFirstDeriv(profile->CreateParam(t)), T = tangent / tangent.Norm();
    // Both vectors have length 1 and stand at right angles to the tangent: level lies across D,
    // and steep is the one that leans most towards D, so steep * D is never negative.
    const VekMathVector level = (T ^ D) / (T ^ D).Norm(), steep = level ^ T;
    // The share of steep that gives N * D the sine of the angle. On a level profile steep * D is
    // 1, and 30 degrees give 0.5. On one that climbs by 60 degrees steep * D is 0.5, so the same
    // angle gives 1 and no normal is left.
    const double turn = std::sin(degrees * kDegree) / (steep * D);
    // Written as a negation so that NaN is refused as well, which arises where the tangent runs
    // along D and level has no direction.
    if (!(std::fabs(turn) < 1)) return false;
    const VekMathVector N = level * std::sqrt(1 - turn * turn) + steep * turn;
    // The double product is D without its part along N, so the ruling is the steepest line in the
    // draft's plane.
    ruling = {profile->EvalPoint(profile->CreateParam(t)) - VekMathPoint(), (N ^ D) ^ N};
    // Dividing by the negative length makes a unit vector that points against D: positive lengths
    // go down, negative ones up.
    ruling.direction = ruling.direction / -ruling.direction.Norm();
    return true;
  };
}

// The length nearest to 0 on a side at which the ruling meets its neighbour.
double FindMeeting(const Rulings& rulings, double t, int side) {
  // Step of the central differences, in units of the parameter.
  const double h = 1e-4;
  Ruling at, before, after;
  // Beside a place without a ruling no difference can be taken. The answer 0 stands for rulings
  // that meet at once.
  if (!rulings(t, at) || !rulings(t - h, before) || !rulings(t + h, after)) return 0;
  const VekMathVector along = (after.point - before.point) / (2 * h),
                      turn = (after.direction - before.direction) / (2 * h);
  const VekMathVector normal = along ^ at.direction;
  // A point at length l moves by along + l * turn as the parameter grows. The rulings meet where
  // the part of that across the ruling vanishes, which is solved for l here. On a circle of radius
  // 10 with 30 degrees it gives 20 on the side of the apex.
  const double meeting = -normal.SquareNorm() / ((turn ^ at.direction) * normal);
  // A meeting on the other side does not count and becomes an infinite length with the sign of the
  // side. Division by 0 on parallel rulings ends there too, so callers can compare absolute
  // values.
  return meeting * side > 0 ? meeting : side * std::numeric_limits<double>::infinity();
}

// A stretch of the profile between two parameters, with the lengths that hold all over it: first
// the one at or below 0, then the one at or above.
struct Area {
  double low, high, lengths[2];
};
std::vector<Area> GetAreas(VekDraftCrv& op) {
  std::vector<Area> areas;
  // The operator counts its areas from 1.
  for (int i = 1; i <= op.GetNumberOfValidAreas(); ++i) {
    VekCrvParam low, high;
    Area area;
    op.GetValidArea(i, low, high, nullptr, nullptr, &area.lengths[0], &area.lengths[1]);
    area.low = low.GetParam(), area.high = high.GetParam();
    areas.push_back(area);
  }
  return areas;
}

// The generator comes by reference, so that each call goes on in the sequence and gives another
// wave.
VekCurve* MakeRandomWave(const TestModel& model, std::mt19937& random, double height) {
  std::uniform_real_distribution<double> number(-1, 1);
  VekMathSetOfPointsND points(3);
  for (int i = 0; i < 9; ++i) {
    // Points are 10 apart in x and move by at most 3, so x grows by at least 4 from one to the
    // next and the wave cannot turn back. Braces draw the three numbers from left to right.
    const double row[] = {(10 * i + 3 * number(random)) * model.s, 8 * number(random) * model.s,
                          height * number(random) * model.s};
    points.AddPoint(row);
  }
  return model.factory->CreateSpline(points);
}

}  // namespace

TEST(DraftCurves, LinesAndCirclesHaveClosedForms) {
  const VekMathVector up(0, 0, 1), x(1, 0, 0), y(0, 1, 0);
  struct {
    VekMathVector along;  // none: the circle
    double degrees;
    // Canonicity is 1 in the rows of lines, 2 for a circle with an angle and 3 for one without.
    // Status is 1 where both lengths stay as asked, 2 where there is no draft, 3 where the first
    // is shortened and 4 where the second is.
    int canonicity, status;
    // At 10 degrees the apex is 10 / sin 10 = 57.6 away, beyond the 50 asked for, so nothing is
    // shortened in that row.
    double lengths[2];
  } const cases[] = {
      {x, 30, 1, 1, {-50, 50}},   {up + x, 30, 1, 1, {-50, 50}},
      {up + x, 45, 1, 2, {0, 0}},                             // no plane through the line is as flat
      {up, 5, 1, 2, {0, 0}},      {{}, 30, 2, 3, {-20, 50}},  // a cone, its apex 10 / sin 30 away
      {{}, -30, 2, 4, {-50, 20}}, {{}, 10, 2, 1, {-50, 50}},
      {{}, 0, 3, 1, {-50, 50}},
  };
  for (const double scale : {1., 100.})
    for (const auto& c : cases) {
      TestModel model(scale);
      const bool isLine = c.along.Norm() > 0;
      SCOPED_TRACE(testing::Message() << (isLine ? "line " : "circle ") << c.degrees);
      VekCurve* const profile =
          isLine ? static_cast<VekCurve*>(model.factory->CreateLine(VekMathPoint(), VekMathPoint() + c.along * scale))
                 : model.factory->CreateCircle(10 * scale, VekMathPlane(VekMathPoint(), x, y), 0, Vek2PI);
      // On these profiles both settings must give the same answers, as the angle is possible
      // everywhere or nowhere.
      for (const int onlyDraftable : {0, 1}) {
        const std::unique_ptr<VekDraftCrv> op(VekCreateDraftCrv(model.factory, model.newest, profile, up, c.degrees,
                                                                -50 * scale, 50 * scale, nullptr, nullptr,
                                                                VekSkillUnrun));
        op->SetOnlyDraftableTest(onlyDraftable);
        op->Run();
        double lengths[2];
        EXPECT_EQ(op->GetCanonicity(), c.canonicity);
        EXPECT_EQ(op->GetMaxLength(lengths[0], lengths[1]), c.status);
        for (int k = 0; k < 2; ++k) EXPECT_NEAR(lengths[k], c.lengths[k] * scale, 1e-6 * scale);
        const std::vector<Area> areas = GetAreas(*op);
        ASSERT_EQ(areas.size(), c.status == 2 ? 0u : 1u);
        // Without an area there are no limits to compare.
        if (areas.empty()) continue;
        // Compared exactly: an area that covers the profile must carry the profile's own limits,
        // not values found by a search.
        EXPECT_EQ(areas[0].low, profile->GetLimits().GetLowParam());
        EXPECT_EQ(areas[0].high, profile->GetLimits().GetHighParam());
        for (int k = 0; k < 2; ++k) EXPECT_NEAR(areas[0].lengths[k], c.lengths[k] * scale, 1e-6 * scale);
      }
    }
}

// Just as steep as the profile at two places: there half of the rulings come to lie flat beside it, and never meet; the
// others meet at once, behind the profile.
TEST(DraftCurves, MeetOnOneSideWhereTheyTouchTheirProfile) {
  for (const double scale : {0.1, 1., 100.})
    for (const double radius : {5., 20.}) {
      TestModel model(scale);
      // The direction leans by 45 degrees to the circle's plane, so it makes 45 degrees with the
      // tangent where that runs along y. Sine by sine gives a turn of 1 there, the last one
      // possible.
      VekCurve* const circle = model.factory->CreateCircle(
          radius * scale, VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0, Vek2PI);
      const std::unique_ptr<VekDraftCrv> op(VekCreateDraftCrv(model.factory, model.newest, circle,
                                                              VekMathVector(0, 1, 1), 45, -100 * scale, 100 * scale,
                                                              nullptr, nullptr, VekSkillRunNow));
      double lengths[2];
      EXPECT_EQ(op->GetMaxLength(lengths[0], lengths[1]), 5);
      EXPECT_NEAR(lengths[0], 0, 1e-3 * scale);
      // The side on which nothing meets must keep exactly the length asked for.
      EXPECT_EQ(lengths[1], 100 * scale);
    }
}

// However rounding places the apex.
TEST(DraftCurves, MayEndInTheirApex) {
  // Radius 5 at 30 degrees puts the apex 5 / sin 30 = 10 away, which is just the length asked for.
  const TestModel model;
  for (int turn = 0; turn < 10; ++turn) {
    const VekMathVector x(std::cos(turn), 0, std::sin(turn)), y(0, 1, 0);
    VekCurve* const circle = model.factory->CreateCircle(5, VekMathPlane(VekMathPoint(), x, y), 0, Vek2PI);
    const std::unique_ptr<VekDraftCrv> op(
        VekCreateDraftCrv(model.factory, model.newest, circle, x ^ y, 30, -10, 10, nullptr, nullptr, VekSkillRunNow));
    double lengths[2];
    // Status 1 means that no length was shortened, although one border shrinks to a point.
    EXPECT_EQ(op->GetMaxLength(lengths[0], lengths[1]), 1) << turn;
  }
}

// Straight up to a knot, then a parabola, which is bent most where it begins.
TEST(DraftCurves, AreShortenedByABendThatBeginsAtAKnot) {
  const TestModel model;
  constexpr double kEnd = 20, kHeight = 10;
  for (const double knot : {7., 13.37}) {
    VekMathSetOfPoints poles(4);
    // These abscissae lie at the averages of neighbouring knots, which makes x equal to the
    // parameter. The second derivative may then be read as the bend.
    const double x[] = {0, knot / 2, (knot + kEnd) / 2, kEnd};
    // Raising the last pole alone leaves y at 0 up to the knot and lets it grow as a square from
    // there.
    for (int i = 0; i < 4; ++i) poles[i] = VekMathPoint(x[i], i == 3 ? kHeight : 0, 0);
    VekCurve* const profile = model.factory->CreateNurbsCurve(MakeKnots(2, {0, knot, kEnd}), 0, poles, nullptr);
    const std::unique_ptr<VekDraftCrv> op(VekCreateDraftCrv(model.factory, model.newest, profile,
                                                            VekMathDirection(0, 0, 1), 45, -500, 500, nullptr, nullptr,
                                                            VekSkillUnrun));
    op->Run();
    double lengths[2];
    EXPECT_EQ(op->GetMaxLength(lengths[0], lengths[1]), 5);
    // The curvature at the start of the parabola is 2 * kHeight / (kEnd - knot)^2, and this is its
    // inverse. For the knot at 7 it is 169 / 20 = 8.45.
    const double radius = (kEnd - knot) * (kEnd - knot) / (2 * kHeight);
    // Rulings that lean by 45 degrees reach the centre of the bend after radius / sin 45, here
    // 8.45 / 0.7071 = 11.95.
    EXPECT_NEAR(lengths[0], -radius / std::sin(45 * kDegree), 1e-6);
    EXPECT_EQ(lengths[1], 500);
  }
}

// Control points coincide at the ends of a straight side, which stands still there: its direction is rounding, and that is
// another one in each position.
TEST(DraftCurves, AreAsLongAsWantedOverSidesThatStandStillAtTheirEnds) {
  const TestModel model;
  for (int turn = 0; turn < 60; ++turn) {
    const VekMathPoint corners[2] = {{13.7, -0.3 * turn, 5.1}, {13.7 + 30 * std::cos(turn), 30 * std::sin(turn), 7.3}};
    VekMathSetOfPoints poles(4);
    // Integer division picks the corners 0, 0, 1, 1. A cubic's derivative at its end depends on
    // the first two poles, so it is 0 at both ends.
    for (int i = 0; i < 4; ++i) poles[i] = corners[i / 2];
    VekCurve* const side = model.factory->CreateNurbsCurve(MakeKnots(3, {0, 30}), 0, poles, nullptr);
    const std::unique_ptr<VekDraftCrv> op(VekCreateDraftCrv(
        model.factory, model.newest, side, VekMathDirection(0, 0, 1), 15, -20, 40, nullptr, nullptr, VekSkillRunNow));
    double lengths[2];
    EXPECT_EQ(op->GetMaxLength(lengths[0], lengths[1]), 1) << turn;
  }
}

// An upright arc is as steep as the angle at a known place: beyond it there is no draft, and there the rulings run
// along the arc and meet at once.
TEST(DraftCurves, EndWhereTheProfileIsAsSteepAsTheirAngle) {
  // A ruling exists as long as the cosine of the slope is not below the sine of the angle: with 30
  // degrees, up to a slope of 60.
  constexpr double kRadius = 20, kAngle = 30;
  const struct {
    double from, to;  // degrees of slope
  } cases[] = {{0, 60}, {-60, 60}, {-60, 20}, {-85, 85}, {10, 70}, {-60, 0}};
  const VekMathVector up(0, 0, 1), x(1, 0, 0);
  for (const double scale : {1., 100.})
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.from << " to " << c.to << ", scale " << scale);
      TestModel model(scale);
      // The centre stands above the origin, so the lowest point has slope 0 and lies at -90
      // degrees on the circle. That is why 90 is taken from each slope.
      VekCurve* const profile =
          model.factory->CreateCircle(kRadius * scale, VekMathPlane(VekMathPoint(0, 0, kRadius * scale), x, up),
                                      (c.from - 90) * kDegree, (c.to - 90) * kDegree);
      const double low = profile->GetLimits().GetLowParam(), high = profile->GetLimits().GetHighParam();
      // The parameter grows evenly with the slope. From -85 to 85, the slope -60 lies at 25 / 170
      // of the range.
      const auto locate = [&](double slope) { return std::lerp(low, high, (slope - c.from) / (c.to - c.from)); };
      for (const int onlyDraftable : {1, 0}) {
        const std::unique_ptr<VekDraftCrv> op(VekCreateDraftCrv(model.factory, model.newest, profile, up, kAngle,
                                                                -10 * scale, 10 * scale, nullptr, nullptr,
                                                                VekSkillUnrun));
        op->SetOnlyDraftableTest(onlyDraftable);
        // Keeps the area in one piece. AreCutWhereTheyTurnThroughTheDirection shows that more cuts
        // may come without this option.
        op->SetCriticalPointOption(0, nullptr);
        op->Run();
        const std::vector<Area> areas = GetAreas(*op);
        ASSERT_EQ(areas.size(), 1u);
        EXPECT_NEAR(areas[0].low, locate(std::max(c.from, -60.)), 1e-4 * scale);
        EXPECT_NEAR(areas[0].high, locate(std::min(c.to, 60.)), 1e-4 * scale);
        // A product near 0 needs one of the lengths near 0 and leaves open which of the two it is.
        EXPECT_NEAR(areas[0].lengths[1] * areas[0].lengths[0], 0, c.from <= -60 || c.to >= 60 ? 1e-3 * scale : 1e9);
      }
    }
}

TEST(DraftCurves, RefuseLengthsOnOneSideAndAnglesWithoutADraft) {
  TestModel model;
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(), VekMathPoint(10, 0, 0));
  const auto create = [&](double angle, double length1, double length2) {
    return std::unique_ptr<VekDraftCrv>(VekCreateDraftCrv(model.factory, model.newest, line, VekMathVector(0, 0, 1),
                                                          angle, length1, length2, nullptr, nullptr, VekSkillRunNow));
  };
  // The first length may not be above 0 nor the second below it. The last pair is in the wrong
  // order.
  const double wrong[][2] = {{1, 5}, {-5, -1}, {5, -5}};
  for (const auto& lengths : wrong)
    EXPECT_THROW(create(5, lengths[0], lengths[1]), VekError::ThrowSmartPtr) << lengths[0];
  // Angles at 90 degrees, or too near to it, are no error: the operator runs and answers that
  // nothing can be built.
  for (const double angle : {90., -90., 89.999999999}) {
    double lengths[2];
    const auto op = create(angle, -5, 5);
    EXPECT_EQ(op->GetNumberOfValidAreas(), 0) << angle;
    EXPECT_EQ(op->GetMaxLength(lengths[0], lengths[1]), 2) << angle;
  }
}

namespace {

// kOnlyDraftable asks just whether a ruling exists. In the other two a place must also carry the
// lengths that the operator reports for the whole, and kSplitAroundTwists expects areas that keep
// the lengths asked for.
enum Mode { kOnlyDraftable, kWhole, kSplitAroundTwists };

// Compares areas and lengths with those of thousands of rulings. Answers how many areas there are, and how many lengths
// are shorter than asked for.
std::array<int, 2> ExpectAreas(const TestModel& model, VekDraftCrv& op, const VekCurve& profile, const Rulings& rulings,
                               Mode mode) {
  double asked[2], most[2];
  op.GetLengths(asked[0], asked[1]);
  op.GetMaxLength(most[0], most[1]);
  const std::vector<Area> areas = GetAreas(op);
  // Each area starts with the lengths asked for, and the search below can only bring them nearer
  // to 0.
  std::vector<std::array<double, 2>> found(areas.size(), {asked[0], asked[1]});
  constexpr int kPlaces = 3000;
  const double low = profile.GetLimits().GetLowParam(), high = profile.GetLimits().GetHighParam();
  const double step = (high - low) / kPlaces;
  double leftOut = 0;  // in a row, although rulings are sound
  // Both ends are skipped, since FindMeeting looks at neighbours on both sides.
  for (int i = 1; i < kPlaces; ++i) {
    const double t = std::lerp(low, high, double(i) / kPlaces);
    // The first area that does not end more than a step before t. This relies on areas in rising
    // order.
    size_t in = 0;
    while (in < areas.size() && areas[in].high + step < t) ++in;
    const bool isNear = in < areas.size() && t > areas[in].low - step;
    const bool isIn = isNear && t > areas[in].low + step && t < areas[in].high - step;
    // Within a step of a border the samples are too coarse to say on which side a place belongs,
    // so it is not judged.
    if (isNear != isIn) continue;
    Ruling ruling;
    bool isSound = rulings(t, ruling);
    for (int side = 0; side < 2 && isSound; ++side) {
      const double meeting = FindMeeting(rulings, t, side ? 1 : -1);
      // Only places inside an area shorten what is expected of it.
      if (isIn && std::fabs(meeting) < std::fabs(found[in][side])) found[in][side] = meeting;
      // A ruling that meets its neighbour more than a thousandth sooner than the reported length
      // must have been left out of the areas.
      if (mode != kOnlyDraftable && std::fabs(meeting) < std::fabs(most[side]) * (1 - 1e-3)) isSound = false;
    }
    leftOut = isSound && !isIn ? leftOut + step : 0;
    // Sound places have to be in an area. Splitting around twists may leave out a little more than
    // the twist: half a unit of the model and three steps.
    EXPECT_LE(leftOut, mode == kSplitAroundTwists ? 0.5 * model.s + 3 * step : 0) << t;
    EXPECT_TRUE(isSound || !isIn) << t;
  }
  std::array<int, 2> counts = {static_cast<int>(areas.size()), 0};
  for (size_t i = 0; i < areas.size(); ++i)
    for (int k = 0; k < 2; ++k) {
      const double length = areas[i].lengths[k], truth = found[i][k];
      // Being too long would let rulings cross, so this side has the narrow tolerance.
      EXPECT_LE(std::fabs(length), std::fabs(truth) * (1 + 1e-3)) << i;
      // Where the rulings come to run along the profile, places are too far apart to see how short they get.
      EXPECT_NEAR(length, truth, std::max(0.05 * std::fabs(truth), 2 * model.s)) << i;
      // Compared exactly, as a length that was not shortened comes back as it was asked for.
      counts[1] += length != asked[k];
      if (mode == kSplitAroundTwists) {
        EXPECT_NEAR(length, asked[k], 1e-3 * model.s);
      }
    }
  return counts;
}

}  // namespace

// Waves that are in parts too steep for a draft, or bent so that its rulings meet.
TEST(DraftCurves, AreasAndLengthsAgreeWithADenseSearch) {
  std::mt19937 random(5);
  std::uniform_real_distribution<double> degrees(-50, 50), length(5, 60);
  // Counted to make sure that the waves really lead to the cases of interest.
  int shortened = 0, split = 0;
  for (int run = 0; run < 60; ++run) {
    TestModel model(run % 3 == 0 ? 100 : 1);
    // Odd runs climb much more and get places too steep for a draft. Even ones stay nearly flat.
    VekCurve* const profile = MakeRandomWave(model, random, run % 2 ? 12 : 2);
    const double angle = degrees(random), asked[] = {-length(random) * model.s, length(random) * model.s};
    // As a direction it has length 1, which OfConstantAngle needs.
    const VekMathDirection up(0.1, 0.2, 1);
    const std::unique_ptr<VekDraftCrv> op(VekCreateDraftCrv(model.factory, model.newest, profile, up, angle, asked[0],
                                                            asked[1], nullptr, nullptr, VekSkillUnrun));
    // One operator runs three times. Splitting comes last because nothing here switches it off
    // again.
    for (const Mode mode : {kOnlyDraftable, kWhole, kSplitAroundTwists}) {
      SCOPED_TRACE(testing::Message() << run << ", mode " << mode);
      op->SetOnlyDraftableTest(mode != kWhole);
      if (mode == kSplitAroundTwists) op->SetSplitAroundTwistZone();
      op->Run();
      const auto counts = ExpectAreas(model, *op, *profile, OfConstantAngle(profile, up, angle), mode);
      split += counts[0] > 1, shortened += counts[1];
    }
  }
  EXPECT_GT(shortened, 40);
  EXPECT_GT(split, 10);
}

// The lengths lie evenly on both sides of the profile. The operator comes back unrun, for the
// caller to set options and to own.
static std::unique_ptr<VekDraftCrv> CreateOn(const DraftWall& wall, VekCurve* along, double length) {
  return std::unique_ptr<VekDraftCrv>(
      VekCreateVarDraftCrv(wall.factory, wall.newest, along, along->GetLimits(), wall.border, wall.edge,
                           VekMathDirection(0, 0, 1), wall.angle, wall.mapping, -length, length, 0, VekSkillUnrun));
}

TEST(DraftCurves, FollowALawOfTheAngleToTheSupport) {
  for (const double scale : {1., 100.}) {
    DraftWall wall(scale);
    const VekMathVector up(0, 0, 1);
    int shortened = 0;
    for (VekCurve* const along : {wall.profile, static_cast<VekCurve*>(wall.border)}) {
      const Rulings rulings = [&](double t, Ruling& ruling) {
        VekSurParam at;
        VekMathVector N;
        ruling.point = along->EvalPoint(along->CreateParam(t)) - VekMathPoint();
        // The support's normal is needed at the foot of the ruling, whichever of the two curves
        // that lies on.
        wall.surface->InvertPoint(VekMathPoint() + ruling.point, at);
        wall.surface->EvalNormal(at, N);
        // The mapping turns the curve's parameter into that of the angle law, which answers in
        // degrees.
        const double angle = wall.angle->Eval(wall.mapping->Eval(t)) * kDegree;
        // What is left of the reversed normal without its part along up, so it lies level.
        const VekMathVector across = up * (N * up) - N;
        // Angle 0 gives a ruling straight down. At 90 degrees it would lie level.
        ruling.direction = across * (std::sin(angle) / across.Norm()) - up * std::cos(angle);
        return true;
      };
      const std::unique_ptr<VekDraftCrv> op = CreateOn(wall, along, 60 * scale);
      op->SetCriticalPointOption(0, nullptr);
      for (const Mode mode : {kOnlyDraftable, kWhole}) {
        SCOPED_TRACE(testing::Message() << scale << ", mode " << mode);
        op->SetOnlyDraftableTest(mode != kWhole);
        op->Run();
        shortened += ExpectAreas(wall, *op, *along, rulings, mode)[1];
      }
    }
    // Lengths of 60 must be too much somewhere at each scale, or the search has compared nothing
    // but the lengths asked for.
    EXPECT_GT(shortened, 0);
  }
}

// On a wall that leans over, the angle to its normal decides on which side of the direction the draft stands.
TEST(DraftCurves, AreCutWhereTheyTurnThroughTheDirection) {
  DraftWall wall;
  // Lengths of 2 are short, and this first run keeps the default options.
  const std::unique_ptr<VekDraftCrv> op = CreateOn(wall, wall.profile, 2);
  op->Run();
  // Read before the second run, which replaces the operator's results.
  const std::vector<Area> areas = GetAreas(*op);
  op->SetCriticalPointOption(0, nullptr);
  op->Run();
  ASSERT_GT(areas.size(), GetAreas(*op).size());
  for (size_t i = 1; i < areas.size(); ++i) {
    // The cut leaves no gap: both areas share the same parameter, where the angle law passes
    // through 0.
    EXPECT_EQ(areas[i - 1].high, areas[i].low);
    EXPECT_NEAR(wall.angle->Eval(wall.mapping->Eval(areas[i].low)), 0, 1e-3);
  }
}

TEST(DraftCurves, AreCutAtKinksOfModelsThatHaveSome) {
  TestModel model;
  VekSurface* const plane = model.factory->CreatePlane(VekMathPlane());
  // Pairs of coordinates in the plane: 10 along the first axis, then 20 at a right angle. The
  // knots 0, 10 and 30 follow these lengths, so the kink lies at 10.
  const double poles[] = {0, 0, 10, 0, 10, 20};
  VekPCurve* const kinked = model.factory->CreatePNurbs(MakeKnots(1, {0, 10, 30}, {1}), 0, poles, nullptr, plane);
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(kinked);
  for (const int hasKinks : {0, 1}) {
    VekOzmSetC1Modeler(model.factory, hasKinks);
    const std::unique_ptr<VekDraftCrvCutOnC1Discontinuities> op(
        CreateDraftCrvCutOnC1Discontinuities(model.factory, model.newest, edge, edge->GetLimits(), nullptr, nullptr,
                                             nullptr, VekMathDirection(), kinked, 0, 0, 0));
    op->Run();
    // The flag is 0 or 1 and serves as the expected number too: the same kink is cut only in the
    // model that is set to have kinks.
    EXPECT_EQ(op->GetNbOfCuts(), hasKinks);
    op->Beginning();
    VekCrvParam cut;
    for (int i = 0; i < hasKinks; ++i) {
      // Next has to come before GetCut, also for the first cut.
      ASSERT_TRUE(op->Next());
      op->GetCut(cut);
      EXPECT_LT(edge->EvalPoint(cut).DistanceTo(VekMathPoint(10, 0, 0)), 1e-9);
    }
    EXPECT_FALSE(op->Next());
  }
}

// Each body takes a flag that changes one input, so that a replay can be told from a run with
// another input. Generators and models are made anew in each call, which gives the same profile
// each time.
TEST(DraftCurves, CanBeReplayed) {
  CheckReplay("VekDraftCrv", [](bool other) {
    TestModel model;
    std::mt19937 random(7);
    const std::unique_ptr<VekDraftCrv> op(
        VekCreateDraftCrv(model.factory, model.newest, MakeRandomWave(model, random, 12), VekMathDirection(0, 0, 1),
                          other ? 20 : 30, -30, 30, nullptr, nullptr, VekSkillUnrun));
    op->Run();
  });
  CheckReplay("VekVarDraftCrv", [](bool other) {
    DraftWall wall;
    CreateOn(wall, wall.profile, other ? 50 : 60)->Run();
  });
  CheckReplay("VekVarDraftCrv", [](bool other) {  // as in a model that was scaled, without its laws
    DraftWall wall;
    VekSimpleDraftSurfaceCreationData draft;
    draft.neutral = wall.profile, draft.limits = wall.profile->GetLimits();
    draft.edge = wall.edge, draft.pcurve = wall.border, draft.orientation = 0;
    draft.angleLaw = wall.angle, draft.secondLaw = wall.mapping, draft.lawUnit = 2;
    draft.height1 = other ? -50 : -60, draft.height2 = -draft.height1;
    VekDraftCrvCx2(wall.factory, wall.newest, draft).Run();
  });
}

// People draft edges that run along the axes, through the pulling direction and round it.
TEST(DraftCurves, AreTheSameOnAlignedParts) {
  const AlignedModels models;
  for (size_t i = 0; i < models.drawn.curves.size(); ++i)
    for (const int axis : {0, 1, 2})
      for (const double degrees : {0., 10., -45.})
        for (const int onlyDraftable : {1, 0}) {
          SCOPED_TRACE(testing::Message() << models.drawn.curves[i].name << " along " << axis << ", " << degrees
                                          << " degrees, mode " << onlyDraftable);
          // Index 0 is for the part as drawn, 1 for the turned one. Each list holds status, both
          // lengths, the number of areas and then the limits of each area.
          std::vector<double> answers[2];
          for (const AlignedPart* const part : {&models.drawn, &models.turned}) {
            VekCurve* const profile = part->curves[i].is;
            // The comparisons become the components 1 and 0 of an axis, and Along gives it as this
            // part has it.
            const std::unique_ptr<VekDraftCrv> op(VekCreateDraftCrv(models.factory, models.newest, profile,
                                                                    part->Along(axis == 0, axis == 1, axis == 2),
                                                                    degrees, -15, 15, nullptr, nullptr, VekSkillUnrun));
            op->SetOnlyDraftableTest(onlyDraftable);
            op->Run();
            std::vector<double>& answer = answers[part == &models.turned];
            double lengths[2];
            answer.push_back(op->GetMaxLength(lengths[0], lengths[1]));
            answer.insert(answer.end(), {lengths[0], lengths[1], double(op->GetNumberOfValidAreas())});
            for (const Area& area : GetAreas(*op)) answer.insert(answer.end(), {area.low, area.high});
          }
          // Another number of areas shows here, and the loop below needs lists of equal length.
          ASSERT_EQ(answers[0].size(), answers[1].size());
          for (size_t k = 0; k < answers[0].size(); ++k) EXPECT_NEAR(answers[0][k], answers[1][k], 1e-3) << k;
        }
}
