// Curves projected on curves: closed forms, and random pairs followed as far as there are feet.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "MakeKnots.h"
#include "RandomCurves.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathTransformation.h"
#include "VekNurbsCurve.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/projection/VekProjectionCrvCrv.h"

namespace {

using Op = VekProjectionCrvCrv;

// Adds builders to the test model that take lengths for scale 1 and enlarge them by `s`. Line
// takes finished points, so callers pass them through At first; Circle multiplies its radius
// itself and leaves the two angles alone.
struct Model : TestModel {
  using TestModel::TestModel;
  // Lengths are given for a model of scale 1.
  VekMathPoint At(double x, double y, double z = 0) const { return VekMathPoint(x * s, y * s, z * s); }
  VekCurve* Line(const VekMathPoint& a, const VekMathPoint& b) const { return factory->CreateLine(a, b); }
  VekCurve* Circle(double radius, double a0, double a1) const {
    return factory->CreateCircle(radius * s, VekMathPlane(At(0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), a0,
                                 a1);
  }
};

// The operator hands out a raw pointer, which the returned unique_ptr owns from here on. If the
// operator sets nothing, as after a failed run, the pointer stays null, so callers that go on to
// use it must know that the run succeeded.
std::unique_ptr<VekMathSetOfPointsND> GetResult(const Op& op) {
  VekMathSetOfPointsND* result = nullptr;
  op.GetResult(result);
  return std::unique_ptr<VekMathSetOfPointsND>(result);
}

// How far the point of the projected curve is from the normal plane of the target.
double GetMiss(const VekCurve* projected, const VekCurve* target, const double* pair) {
  VekMathPoint foot;
  VekMathVector tangent;
  target->Eval(target->CreateParam(pair[1]), VekCrvEvalCommand::EvalUpToFirstDerivative, &foot, &tangent);
  return std::fabs((foot - projected->EvalPoint(projected->CreateParam(pair[0]))) * tangent) / tangent.Norm();
}

}  // namespace

TEST(CurveOnCurve, KnownEnds) {
  // All lengths and the tolerances below grow with the scale; ratios and angles do not.
  for (const double s : {1., 100.}) {
    const Model m(s);
    VekCurve* const axis = m.Line(m.At(0, 0), m.At(10, 0));
    const struct {
      const char* name;
      VekCurve *projected, *target;
      // A start need not be a pair of feet. On the circle, 0.1 gives the point (1, 2.4), whose
      // foot is at about 1.176, while 0.4 of 3 gives the angle 1.2. In the last case the point has
      // x = 3 and the target starts at 4.5, so the operator has to move to the foot first.
      double start[2];         // ratios between the limits
      // Where the target ends first, the track must stop before the projected curve does: the line
      // from x = 5 to 15 has feet on the axis as far as x = 10. The upright line at x = 1 leaves
      // the arc at y = 0, where the foot reaches the angle 0.
      VekMathPoint low, high;  // on the curve to project
      // First the reason at the low end of the projected curve, then that at the high end.
      Op::Diagnostic diagnostics[2];
    } cases[] = {
        {"whole",
         m.Line(m.At(1, 1), m.At(5, 4, 2)),
         axis,
         {0.5, 0.3},
         m.At(1, 1),
         m.At(5, 4, 2),
         {Op::LimitOfProjected, Op::LimitOfProjected}},
        {"beyond an end",
         m.Line(m.At(5, 1), m.At(15, 1)),
         axis,
         {0, 0.5},
         m.At(5, 1),
         m.At(10, 1),
         {Op::LimitOfProjected, Op::LimitOfTarget}},
        {"past an end of a circle",
         m.Line(m.At(1, 3), m.At(1, -3)),
         m.Circle(5, 0, 3),
         {0.1, 0.4},
         m.At(1, 3),
         m.At(1, 0),
         {Op::LimitOfProjected, Op::LimitOfTarget}},
        {"perpendicular",
         m.Line(m.At(4, -1), m.At(4, 2)),
         axis,
         {0.5, 0.4},
         m.At(4, -1),
         m.At(4, 2),
         {Op::LimitOfProjected, Op::LimitOfProjected}},
        {"endless, across a short one",
         m.Line(m.At(4, -9e5), m.At(4, 9e5)),
         axis,
         {0.5, 0.4},
         m.At(4, -9e5),
         m.At(4, 9e5),
         {Op::LimitOfProjected, Op::LimitOfProjected}},
        {"from a start beside",
         m.Line(m.At(1, 1), m.At(5, 1)),
         axis,
         {0.5, 0.45},
         m.At(1, 1),
         m.At(5, 1),
         {Op::LimitOfProjected, Op::LimitOfProjected}},
    };
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.name << " at " << s);
      const VekCrvLimits limits[2] = {c.projected->GetLimits(), c.target->GetLimits()};
      Op op(m.factory, m.newest, c.projected, limits[0], c.target, limits[1], nullptr);
      VekCrvParam start[2];
      for (int k = 0; k < 2; ++k) start[k].SetParam(c.start[k], limits[k]);
      op.SetInitParams(start[0], start[1]);
      EXPECT_EQ(op.Run(), 1);
      const auto pairs = GetResult(op);
      ASSERT_TRUE(pairs);
      const int last = pairs->GetNumberOfPoints() - 1;
      EXPECT_GE(last, 3);
      const auto eval = [&](int i) { return c.projected->EvalPoint(c.projected->CreateParam((*pairs)[i][0])); };
      EXPECT_LE(eval(0).DistanceTo(c.low), 2e-3 * s);
      EXPECT_LE(eval(last).DistanceTo(c.high), 2e-3 * s);
      Op::Diagnostic ends[2];
      op.GetDiagnostics(ends[0], ends[1]);
      EXPECT_EQ(ends[0], c.diagnostics[0]);
      EXPECT_EQ(ends[1], c.diagnostics[1]);
      for (int i = 0; i <= last; ++i) EXPECT_LE(GetMiss(c.projected, c.target, (*pairs)[i]), 1e-3 * s);

      // Any place between the ends has its image.
      VekMathSetOfPointsND params(1), images(1);
      // The ratios fall on purpose from high to low: images must come in the order of the given
      // parameters, whatever that is.
      for (const double ratio : {0.9, 0.35, 0.1}) {
        const double t = std::lerp((*pairs)[0][0], (*pairs)[last][0], ratio);
        params.AddPoint(&t);
      }
      ASSERT_EQ(op.ComputeImages(params, images), 1);
      for (int i = 0; i < 3; ++i) {
        const double pair[2] = {params[i][0], images[i][0]};
        // This bound is a thousand times tighter than the one for the points of the track above,
        // so images must be exact feet and not merely places between neighbouring points.
        EXPECT_LE(GetMiss(c.projected, c.target, pair), 1e-6 * s);
      }
      // One parameter beyond the limits spoils the whole call. The three good ones are still in
      // `params`, yet the result is -1 and the images of the former call are gone as well.
      const double outside = limits[0].GetHighParam() + s;
      params.AddPoint(&outside);
      EXPECT_EQ(op.ComputeImages(params, images), -1);
      EXPECT_EQ(images.GetNumberOfPoints(), 0);
    }
  }
}

// All feet lie on one corner of a polyline, as the end of its second side. Rounding must not move them to the third.
TEST(CurveOnCurve, AllFeetMayBeACorner) {
  const Model m;
  for (const double angle : {0., 0.4, 1., 2.}) {
    // The angle 0 keeps the coordinates round; the other turns bring in rounding of different
    // kinds without changing the geometry.
    const VekMathTransformation turn(angle, VekMathLine(m.At(0, 0), VekMathVector(1, 2, 3)));
    const VekMathPoint corners[] = {m.At(10, 20, 10), m.At(20, 10, 10), m.At(30, 0, 10), m.At(50, 10, 0)};
    VekMathSetOfPoints places(4);
    for (int i = 0; i < 4; ++i) places[i] = turn * corners[i];
    // The corners get the parameters 0, 10, 20 and 30. The first two sides lie in one line along
    // (1, -1, 0), and the projected line runs along (1, 1, 0), at right angles to it. So the foot
    // stays at the third corner, parameter 20, for the whole length of sqrt(200).
    VekCurve* const target = m.factory->CreateNurbsCurve(MakeKnots(1, {0, 10, 20, 30}), 0, places, nullptr);
    VekCurve* const projected = m.Line(turn * m.At(-10, -40, 50), turn * m.At(0, -30, 50));
    Op op(m.factory, m.newest, projected, projected->GetLimits(), target, target->GetLimits(), nullptr);
    // The target starts at the corner before the right one, 10 parameters short of the feet.
    op.SetInitParams(projected->CreateParam(5), target->CreateParam(10));
    ASSERT_EQ(op.Run(), 1) << angle;
    const auto pairs = GetResult(op);
    const int last = pairs->GetNumberOfPoints() - 1;
    EXPECT_NEAR((*pairs)[last][0] - (*pairs)[0][0], std::sqrt(200), 1e-6) << angle;
    for (const int end : {0, last}) EXPECT_NEAR((*pairs)[end][1], 20, 1e-6) << angle;
  }
}

TEST(CurveOnCurve, LimitsMayBeGivenFromTheirHighEnd) {
  const Model m;
  VekCurve *const projected = m.Line(m.At(1, 1), m.At(5, 4, 2)), *const target = m.Line(m.At(0, 0), m.At(10, 0));
  const VekCrvLimits limits[2] = {projected->GetLimits(), target->GetLimits()};
  // Both pairs of limits are swapped, and no start is set, so the operator must find one itself.
  // The track must still run upwards: its last parameter less its first is plus sqrt(16 + 9 + 4).
  Op op(m.factory, m.newest, projected, VekCrvLimits(limits[0].GetHigh(), limits[0].GetLow()), target,
        VekCrvLimits(limits[1].GetHigh(), limits[1].GetLow()), nullptr);
  EXPECT_EQ(op.Run(), 1);
  const auto pairs = GetResult(op);
  EXPECT_NEAR((*pairs)[pairs->GetNumberOfPoints() - 1][0] - (*pairs)[0][0], std::sqrt(29), 1e-6);
}

// Along a direction the curves must lie behind each other: here they do as far as the corner of a polyline.
TEST(CurveOnCurve, AlongADirection) {
  const Model m;
  VekCurve* const target = m.Line(m.At(0, 0), m.At(10, 0));
  VekCurve* const above = m.Line(m.At(2, 0, 1), m.At(8, 0, 4));
  // This line starts above the target and drifts off sideways by 1 over a run of 6 in x. It is
  // 1e-3 aside at about x = 2.006, and there the track has to end.
  VekCurve* const aside = m.Line(m.At(2, 0, 1), m.At(8, 1, 4));
  const VekMathDirection up(0, 0, 1);
  for (VekCurve* const curve : {above, aside}) {
    Op op(m.factory, m.newest, curve, curve->GetLimits(), target, target->GetLimits(), &up);
    op.SetInitParams(curve->GetStartLimit(), target->CreateParam(target->GetStartLimit().GetParam() + 2));
    op.Run();
    const auto pairs = GetResult(op);
    ASSERT_TRUE(pairs);
    const int last = pairs->GetNumberOfPoints() - 1;
    const VekMathPoint end = curve->EvalPoint(curve->CreateParam((*pairs)[last][0])),
                       foot = target->EvalPoint(target->CreateParam((*pairs)[last][1]));
    EXPECT_NEAR(end[0], foot[0], 1e-6);
    EXPECT_LE(std::fabs(end[1]), 1.001e-3);
    // Compares two truths: the line above the target must be followed to its end at x = 8, and the
    // other one must stop short of it.
    EXPECT_EQ(std::fabs(end[0] - 8) < 1e-9, curve == above);
  }
}

// A track ends at a limit, where the foot turns back, or at a corner: nowhere else, and it has no gap.
TEST(CurveOnCurve, RandomTracksAreWhole) {
  int followed = 0;
  for (unsigned seed = 0; seed <= 60; ++seed) {
    constexpr unsigned kBesideOther = 2047;  // another branch passes beside the turn
    SCOPED_TRACE(seed);
    const Model m;
    // The last round, 60, uses the special seed in place of its own number.
    RandomCurves random(m.factory, seed < 60 ? seed : kBesideOther);
    const std::vector<std::string>& kinds = RandomCurves::Kinds();
    VekCurve* curves[2];
    for (VekCurve*& curve : curves) curve = random.Make(kinds[random.Integer(0, static_cast<int>(kinds.size()) - 1)]);
    const VekCrvLimits limits[2] = {curves[0]->GetLimits(), curves[1]->GetLimits()};
    VekCrvParam start;
    start.SetParam(random.Number(0, 1), limits[0]);
    const std::unique_ptr<VekDistanceMinPtCrv> nearest(
        VekCreateDistanceMin(m.factory, m.newest, curves[0]->EvalPoint(start), curves[1], VekSkillRunNow));
    const double pair[2] = {start.GetParam(), nearest->GetParam().GetParam()};
    // The nearest place is a foot only where the gap is perpendicular to the target. At an end or
    // a corner it need not be, and such a pair is no start for a track.
    if (GetMiss(curves[0], curves[1], pair) > 1e-6) continue;  // at an end or a corner
    Op op(m.factory, m.newest, curves[0], limits[0], curves[1], limits[1], nullptr);
    op.SetInitParams(start, nearest->GetParam());
    EXPECT_EQ(op.Run(), 1);
    const auto pairs = GetResult(op);
    ASSERT_TRUE(pairs);
    ++followed;
    const int last = pairs->GetNumberOfPoints() - 1;
    for (int i = 1; i <= last; ++i) {
      EXPECT_GE((*pairs)[i][0], (*pairs)[i - 1][0]);
      // A corner is the last foot of the arc from which the track comes.
      const double aside = i < last ? 0 : std::copysign(2e-6, (*pairs)[i - 1][1] - (*pairs)[i][1]);
      const double pair[2] = {(*pairs)[i][0], (*pairs)[i][1] + aside};
      EXPECT_LE(GetMiss(curves[0], curves[1], pair), i < last ? 1e-6 : 1);
    }
    Op::Diagnostic ends[2];
    op.GetDiagnostics(ends[0], ends[1]);
    for (int end = 0; end < 2; ++end) {
      if (ends[end] == Op::LimitOfProjected || ends[end] == Op::LimitOfTarget) continue;
      // The derivative of the track is infinite there, or no foot goes on beside it.
      const double *x = (*pairs)[end ? last : 0], h = end ? 1e-6 : -1e-6;
      double turns[2];
      for (const int side : {0, 1}) {  // a knot may part them
        VekMathPoint foot;
        VekMathVector d1, d2;
        curves[1]->Eval(curves[1]->CreateParam(x[1] + (side == 0 ? -1e-6 : 1e-6)),
                        VekCrvEvalCommand::EvalUpToSecondDerivative, &foot, &d1, &d2);
        const VekMathVector gap = foot - curves[0]->EvalPoint(curves[0]->CreateParam(x[0]));
        // This is the derivative of the foot condition along the target, divided by the squared
        // speed. It is 0 where the point is at the centre of curvature, since there the foot moves
        // infinitely fast. On a circle of radius 5, a point at distance 10 from the centre gives 1
        // + 5/5 = 2, the centre itself 1 - 5/5 = 0.
        turns[side] = 1 + gap * d2 / d1.SquareNorm();
      }
      // A change of sign between the sides means that the bend jumps at a knot; otherwise a value
      // near 0 marks a smooth turn.
      const bool turnsBack = turns[0] * turns[1] < 0 || std::fabs(turns[0]) < 1e-3;
      const double before[2] = {x[0] + h, x[1] - 1e-5}, after[2] = {x[0] + h, x[1] + 1e-5};
      // Just beyond the track, a place next to the last foot would nearly be one if the branch
      // went on. A clear miss on either side shows that it breaks off.
      const bool isCorner =
          std::max(GetMiss(curves[0], curves[1], before), GetMiss(curves[0], curves[1], after)) > 1e-3;
      EXPECT_TRUE(turnsBack || isCorner) << end;
    }
  }
  // Keeps the test from passing because nearly all pairs were skipped above.
  EXPECT_GE(followed, 30);
}

// The image of a circle on a line goes to and fro once, however often its limits lead round.
TEST(CurveOnCurve, ACircleCountsOnce) {
  const Model m;
  VekCurve* const circle = m.factory->CreateCircle(10, VekMathPlane());
  VekCurve* const line = m.Line(m.At(-20, 3), m.At(20, 3));
  // These limits hold more than 31,000 turns of the circle, whose length is 62.83. The track may
  // cover one of them at most.
  Op op(m.factory, m.newest, circle, VekCrvLimits(-1e6, 1e6, circle->GetParamReference()), line, line->GetLimits(),
        nullptr);
  op.SetInitParams(circle->CreateParam(700), line->CreateParam(20));
  EXPECT_EQ(op.Run(), 1);
  const auto pairs = GetResult(op);
  ASSERT_TRUE(pairs);
  EXPECT_LE((*pairs)[pairs->GetNumberOfPoints() - 1][0] - (*pairs)[0][0], 62.84);
}

// Limits may lead round a circle several times. The turn of the known pair counts, also when the operator runs again.
TEST(CurveOnCurve, EachRunTakesTheTurnOfItsStart) {
  const Model m;
  VekCurve *const big = m.Circle(10, 0, Vek2PI), *const small = m.Circle(5, 0, Vek2PI);
  const double turn = 10 * Vek2PI;
  const auto limit = [](VekCurve* curve, double reach) {
    return VekCrvLimits(curve->CreateParam(-reach), curve->CreateParam(reach), 1);
  };
  // The circles share their centre, so a foot has the same angle as its point and half its
  // parameter, as parameters measure length. Three turns of the big circle to either side leave
  // room for all the starts below.
  Op op(m.factory, m.newest, big, limit(big, 3 * turn), small, limit(small, 3 * turn), nullptr);
  // The same operator runs three times, and a new start must replace what the former run found.
  // For k = -2 the start is 5 - 125.66 on the big circle, and the track must go from -125.66 to
  // -62.83.
  for (const int k : {0, 1, -2}) {
    op.SetInitParams(big->CreateParam(5 + k * turn), small->CreateParam(0.5 * (5 + k * turn)));
    ASSERT_EQ(op.Run(), 1);
    const auto pairs = GetResult(op);
    EXPECT_NEAR((*pairs)[0][0], k * turn, 1e-6);
    EXPECT_NEAR((*pairs)[pairs->GetNumberOfPoints() - 1][0], (k + 1) * turn, 1e-6);
  }
}

TEST(CurveOnCurve, BadInputAndReplay) {
  const Model m;
  VekCurve* const line = m.Line(m.At(0, 0), m.At(10, 0));
  // A missing curve is accepted by the constructor and reported by Run, which gives -2 and leaves
  // no result.
  Op op(m.factory, m.newest, nullptr, VekCrvLimits(), line, line->GetLimits(), nullptr);
  EXPECT_EQ(op.Run(), -2);
  EXPECT_EQ(GetResult(op), nullptr);

  // The flag changes one coordinate of the line, which gives the replay check two different
  // inputs. The lambda builds its own model and curves, so calls share nothing.
  CheckReplay("VekProjectionCrvCrv", [](bool other) {
    const Model model;
    VekCurve* const curve = model.Line(model.At(1, 1), model.At(5, other ? 6 : 4, 2));
    VekCurve* const circle = model.Circle(7, -1, 2);
    Op projection(model.factory, model.newest, curve, curve->GetLimits(), circle, circle->GetLimits(), nullptr);
    // The line starts at (1, 1), so the nearest place on the arc to that point completes the
    // starting pair.
    const std::unique_ptr<VekDistanceMinPtCrv> nearest(
        VekCreateDistanceMin(model.factory, model.newest, model.At(1, 1), circle, VekSkillRunNow));
    projection.SetInitParams(curve->GetStartLimit(), nearest->GetParam());
    projection.SetAreWireLimits(false, true);
    projection.Run();
  });
}
