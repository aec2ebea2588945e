// Curves that are lengthened in place.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <numeric>

#include "GetStraightRatios.h"
#include "MakeKnots.h"
#include "RandomCurves.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekGeoFactoryProtected.h"
#include "VekIdentityMapX.h"
#include "VekIntCurve.h"
#include "VekIntersectionMarch.h"
#include "VekKnotVector.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathQuinticX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSplineCurve.h"
#include "VekSurface.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/extension/VekExtrapolCurve.h"
#include "pelmora/extension/VekExtrapolEdgeCrv.h"
#include "pelmora/extension/VekMultiformAdaptedC2.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

// Adds one step to the shared model: build a VekExtrapolCurve from the model's factory and newest,
// run it and hand back what Run returns. The tests below read 1 as "it has grown", even if it grew
// by less than was asked, and 0 as "nothing was changed".
struct Scene : TestModel {
  using TestModel::TestModel;
  // The curve is changed in place, so limits and parameters that must describe the old state have
  // to be read before the call. Direction 1 means the high end and -1 the low end; 0 leaves the
  // choice to the operator. The length counts from the parameter given, which need not be an end.
  int Extend(VekCurve* curve, const VekCrvParam& from, double length, short direction) const {
    VekExtrapolCurve op(factory, curve, from, length, direction, newest);
    return op.Run();
  }
};

// What must not change: points at parameters that somebody has kept.
class Keepsake {
 public:
  // Takes 101 evenly spaced samples over the largest limits, both ends included. It has to be
  // built before the curve grows, since the points kept here are what GetChange later compares
  // with.
  explicit Keepsake(const VekCurve& curve) : curve_(curve) {
    const VekCrvLimits limits = curve.GetMaxLimits();
    for (int i = 0; i <= 100; ++i) {
      params_.push_back(
          curve.CreateParam(limits.GetLowParam() + (limits.GetHighParam() - limits.GetLowParam()) * i / 100));
      points_.push_back(curve.EvalPoint(params_.back()));
    }
  }
  // Returns the largest distance that a sample has moved. Each one is evaluated twice: by the kept
  // parameter object with the arc it carries, and by a new one made from its number alone. So it
  // also shows when growing has left old parameter objects pointing at another arc.
  double GetChange() const {
    double largest = 0;
    for (size_t i = 0; i < params_.size(); ++i)
      for (const VekCrvParam& param : {params_[i], curve_.CreateParam(params_[i].GetParam())})
        largest = std::max(largest, curve_.EvalPoint(param).DistanceTo(points_[i]));
    return largest;
  }

 private:
  // Only a reference, because GetChange must see the curve as it is after growing. The curve has
  // to outlive the Keepsake.
  const VekCurve& curve_;
  std::vector<VekCrvParam> params_;
  std::vector<VekMathPoint> points_;
};

// Adds up 1000 chords between evenly spaced parameters. Chords cut corners, so the sum is never
// more than the true length but for rounding, which is why callers ask for 29.9 rather than 30.
// The parameter from may be larger than to, as it is when a low end has grown.
double MeasureLength(const VekCurve& curve, double from, double to) {
  double length = 0;
  for (int i = 0; i < 1000; ++i)
    length += curve.EvalPoint(curve.CreateParam(from + (to - from) * i / 1000))
                  .DistanceTo(curve.EvalPoint(curve.CreateParam(from + (to - from) * (i + 1) / 1000)));
  return length;
}

// Runs 160 cases: two scales, eight kinds of curve, both ends and five seeds. Lengths and
// tolerances are multiplied by s, so the smaller scale shows any fixed tolerance that does not fit
// a small model.
TEST(ExtrapolCurve, GoesOnSmoothlyAndEndsStraight) {
  for (const double s : {1.0, 0.01})
    for (const char* kind : {"NURBS", "rational NURBS", "long NURBS", "spline", "p-NURBS on NURBS", "p-spline on torus",
                             "p-NURBS on plane", "p-spline on NURBS"})
      for (const short direction : {1, -1})
        for (unsigned seed = 1; seed <= 5; ++seed) {
          SCOPED_TRACE(kind + std::string(direction > 0 ? " high " : " low ") + std::to_string(seed));
          const Scene scene(s);
          VekCurve* curve = RandomCurves(scene.factory, seed, 100 * s).Make(kind);
          const VekCrvLimits before = curve->GetMaxLimits();
          const Keepsake keepsake(*curve);
          // Read before the curve grows, and used afterwards as the joint between the old and the
          // new part.
          const VekCrvParam end = direction > 0 ? before.GetHigh() : before.GetLow();
          const double wanted = 20 * s;
          ASSERT_EQ(scene.Extend(curve, end, wanted, direction), 1);
          const VekCrvLimits after = curve->GetMaxLimits();
          EXPECT_LT(keepsake.GetChange(), 1e-9 * s);
          const double from = end.GetParam(), to = direction > 0 ? after.GetHighParam() : after.GetLowParam();
          const double reached = MeasureLength(*curve, from, to);
          // Kinds with " on " in their name lie on a surface and need to reach only 0.3 of the
          // wanted length, 6 of 20 at scale 1. The others must reach 19.98. The upper bound of
          // four times the length applies to both.
          EXPECT_GT(reached, (std::string(kind).find(" on ") != std::string::npos ? 0.3 : 0.999) * wanted);
          EXPECT_LT(reached, 4 * wanted);
          // The end that was not asked to grow must keep its parameter exactly, so this compares
          // without a tolerance.
          EXPECT_EQ(direction > 0 ? after.GetLowParam() : after.GetHighParam(),
                    direction > 0 ? before.GetLowParam() : before.GetHighParam());
          // Both sides of the old end agree up to the second derivative.
          const int arc = end.GetArc() - (direction < 0);  // the one that ends there
          // At the high end the old last arc ends at the joint. At the low end the old first arc
          // keeps its number and the added one before it has the next lower number, hence the
          // minus one. In both cases arc ends at the joint and arc + 1 starts there.
          double low, high;
          // Parameters given together with an arc are local to it. The joint is therefore the
          // local value high on the arc before it and 0 on the arc after it, which allows the
          // derivatives to be taken from each side separately.
          curve->GetKnotVector()->GetInternalExtremities(arc, low, high);
          // The first index is the side of the joint, the second is 0 for the first derivative and
          // 1 for the second.
          VekMathVector d[2][2];
          for (int side = 0; side < 2; ++side)
            curve->Eval(side ? curve->CreateParam(0, arc + 1) : curve->CreateParam(high, arc),
                        VekCrvEvalCommand::EvalUpToSecondDerivative, nullptr, &d[side][0], &d[side][1]);
          if (std::string(kind).find(" on ") == std::string::npos) {
            EXPECT_LT((d[0][0] - d[1][0]).Norm(), 1e-9 * d[0][0].Norm());
            // A second derivative has one more parameter unit in its denominator than a first one.
            // Multiplying by 20 * s, the length of the extension, turns the jump into a change of
            // the first derivative over that way, which can be compared with the first derivative
            // itself.
            EXPECT_LT((d[0][1] - d[1][1]).Norm() * 20 * s, 1e-6 * d[0][0].Norm());
            // Once more: straight on.
            const VekMathPoint corner = curve->EvalPoint(curve->CreateParam(to));
            // The tangent at the new end, taken before the second extension. That one has to
            // follow it, because the first is expected to end without curvature.
            const VekMathVector way = curve->EvalFirstDeriv(curve->CreateParam(to));
            ASSERT_EQ(scene.Extend(curve, curve->CreateParam(to), wanted, direction), 1);
            const VekCrvLimits last = curve->GetMaxLimits();
            const VekMathVector moved = curve->EvalPoint(direction > 0 ? last.GetHigh() : last.GetLow()) - corner;
            EXPECT_GT(moved.Norm(), 0.999 * wanted);
            // The cross product divided by both lengths is the sine of the angle between the way
            // gone and the old tangent, so the two may differ by a millionth of a radian.
            EXPECT_LT((moved ^ way).Norm(), 1e-6 * moved.Norm() * way.Norm());
            // The samples date from before the first extension, so this covers both of them
            // together.
            EXPECT_LT(keepsake.GetChange(), 1e-9 * s);
          }
        }
}

// Far from the origin, and with knots so close that the rounding of its control points would bend it.
TEST(ExtrapolCurve, AStraightNurbsGoesStraightOnByTheLengthAskedFor) {
  const Scene scene;
  for (const int degree : {2, 3, 5}) {
    // The arcs at both ends are only 0.01 wide on a curve that is 100 long. The control points
    // beside each end nearly coincide, and a direction taken from their difference magnifies their
    // rounding.
    const VekKnotVector knots = MakeKnots(degree, {0, 0.01, 13.7, 40, 61.3, 99.99, 100});
    const std::vector<double> ratios = GetStraightRatios(knots);
    const VekMathPoint start(1000, 2000, -3000);
    // Its length is 100, since 3600 + 4096 + 2304 = 10000. With knots from 0 to 100 the curve runs
    // at speed 1, and the 300 asked for below are three times its own length.
    const VekMathVector way(60, 64, 48);
    VekMathSetOfPoints poles(static_cast<int>(ratios.size()));
    // The control points are placed along the line by ratios made for these knots, so that the
    // curve is straight and evenly fast in spite of its uneven knots.
    for (size_t i = 0; i < ratios.size(); ++i) poles[static_cast<int>(i)] = start + way * ratios[i];
    for (const short direction : {1, -1}) {
      // Each direction gets a new curve, because Extend changes it and the second run would
      // otherwise start from one that is already longer.
      VekCurve* const curve = scene.factory->CreateNurbsCurve(knots, 0, poles, nullptr);
      scene.Extend(curve, direction > 0 ? curve->GetEndLimit() : curve->GetStartLimit(), 300, direction);
      const VekCrvLimits limits = curve->GetMaxLimits();
      const VekMathVector added =
          curve->EvalPoint(direction > 0 ? limits.GetHigh() : limits.GetLow()) - (direction > 0 ? start + way : start);
      EXPECT_NEAR(added.Norm(), 300, 0.01) << degree << " " << direction;
      // Dividing by the length of way leaves the distance by which the new end misses the line. It
      // may be 1e-5 at most after a way of 300.
      EXPECT_LT((added ^ way).Norm() / way.Norm(), 1e-5) << degree << " " << direction;
    }
  }
}

TEST(ExtrapolCurve, SplinesGoOnAlongTheirEndTangents) {
  for (const double s : {1.0, 0.01})
    for (const char* kind : {"spline", "p-spline on plane"})
      for (const short direction : {1, -1})
        for (unsigned seed = 1; seed <= 5; ++seed) {
          SCOPED_TRACE(kind + std::string(direction > 0 ? " high " : " low ") + std::to_string(seed));
          const Scene scene(s);
          VekCurve* const curve = RandomCurves(scene.factory, seed, 100 * s).Make(kind);
          // Asks for the limits anew at each call. Before Extend it gives the old end, which is
          // kept in end, and afterwards the new one.
          const auto getEnd = [&] {
            return direction > 0 ? curve->GetMaxLimits().GetHigh() : curve->GetMaxLimits().GetLow();
          };
          const VekCrvParam end = getEnd();
          const VekMathPoint corner = curve->EvalPoint(end);
          VekMathVector tangent = curve->EvalFirstDeriv(end);
          // With a tangent of length 1, the cross product below is directly the distance of a
          // point from the tangent line, in the units of the model.
          tangent.Normalize();
          ASSERT_EQ(scene.Extend(curve, end, 50 * s, direction), 1);
          for (int i = 0; i <= 200; ++i) {
            // Walks from the old end to the new one in 200 steps. At a low end the second value is
            // the smaller one, and lerp then simply runs downwards.
            const double t = std::lerp(end.GetParam(), getEnd().GetParam(), i / 200.);
            EXPECT_LT(((curve->EvalPoint(curve->CreateParam(t)) - corner) ^ tangent).Norm(), 1e-3 * s) << i;
          }
        }
}

// A NURBS curve bends on, and so does a spline that makes an edge with it.
TEST(ExtrapolCurve, ASplineBesideACurveOfAnotherKindGoesOnLikeThat) {
  const Scene scene;
  // Position, slope and second derivative at both ends of y = x / 2 - x * x / 80. At x = 40 the
  // height is 20 - 20 = 0, the slope 0.5 - 1 = -0.5, and the second derivative is -2 / 80 = -0.025
  // throughout.
  const double ends[][2] = {{0, 0}, {40, 0}}, slopes[][2] = {{1, 0.5}, {1, -0.5}},
               bends[][2] = {{0, -0.025}, {0, -0.025}};
  VekMathSetOfPointsND params(1), sets[3] = {VekMathSetOfPointsND(2), VekMathSetOfPointsND(2), VekMathSetOfPointsND(2)};
  for (const int i : {0, 1}) {
    // The first coordinate of each end, 0 or 40, serves as its parameter as well, so x and the
    // parameter are the same along the spline.
    params.AddPoint(&ends[i][0]);
    sets[0].AddPoint(ends[i]), sets[1].AddPoint(slopes[i]), sets[2].AddPoint(bends[i]);
  }
  VekSurface* const floor =
      scene.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  VekCurve* const spline = scene.factory->CreatePSpline(params, sets[0], sets[1], sets[2], 0, 1, floor);
  VekMathSetOfPoints poles(3);  // the same parabola
  poles.Set(0, VekMathPoint()), poles.Set(1, VekMathPoint(20, 10, 0)), poles.Set(2, VekMathPoint(40, 0, 0));
  // Knots from 0 to 40 give x = t here too. Both curves then have the same point at the same
  // parameter, and the edge can be merged from them.
  VekCurve* const nurbs = scene.factory->CreateNurbsCurve(MakeKnots(2, {0, 40}), 0, poles, nullptr);
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)->CreateMergedCurve(spline, nurbs);
  ASSERT_EQ(scene.Extend(edge, edge->GetMaxLimits().GetHigh(), 30, 1), 1);
  // If the spline left along its tangent while the other curve bent, the two would soon part and
  // the edge could not reach this length.
  EXPECT_GT(MeasureLength(*edge, 40, edge->GetMaxLimits().GetHighParam()), 29.9);
}

TEST(ExtrapolCurve, DoesNothingWhereTheCurveReachesFarEnough) {
  const Scene scene;
  VekMathSetOfPoints poles(4);
  poles[1] = VekMathPoint(10, 20, 0), poles[2] = VekMathPoint(30, -20, 5), poles[3] = VekMathPoint(40, 0, 9);
  VekCurve* curve = scene.factory->CreateNurbsCurve(MakeKnots(3, {0, 40}), 0, poles, nullptr);
  const unsigned before = curve->GetChangeCounter();
  // The wanted way beyond the end is too short to count, so the curve is left alone.
  EXPECT_EQ(scene.Extend(curve, curve->CreateParam(40), 1e-4, 1), 0);
  // From parameter 20 the curve still has more than 20 length units to its end at (40, 0, 9), so
  // the 5 asked for lie inside it.
  EXPECT_EQ(scene.Extend(curve, curve->CreateParam(20), 5, 1), 0);
  // An unchanged counter shows that the two calls did not touch the curve at all, not even to
  // write back the same data.
  EXPECT_EQ(curve->GetChangeCounter(), before);
  // About 11 of the 50 lie between parameter 30 and the end. The curve arrives there at a speed of
  // about 1.7, so the other 39 take some 23 parameter units more, which leads to about 63 and
  // explains the bound of 60 below.
  EXPECT_EQ(scene.Extend(curve, curve->CreateParam(30), 50, 0), 1);  // the nearer end
  EXPECT_EQ(curve->GetMaxLimits().GetLowParam(), 0);
  EXPECT_GT(curve->GetMaxLimits().GetHighParam(), 60);
}

// It starts five times as fast as it ends, so that twice its length are less than its speed promises.
TEST(ExtrapolCurve, CountsTheLengthThatLiesInside) {
  const Scene scene;
  VekMathSetOfPoints poles(4);
  // The control points lie at x = 0, 100, 160 and 180. The speed is 3 * 100 / 100 = 3 at the start
  // and 3 * 20 / 100 = 0.6 at the end, and the curve is 180 long.
  for (int i = 0; i < 4; ++i) poles[i] = VekMathPoint(i * (120 - 20 * i), 0, 0);
  VekCurve* const curve = scene.factory->CreateNurbsCurve(MakeKnots(3, {0, 100}), 0, poles, nullptr);
  // Judged by the starting speed, 270 would take 90 of the 100 parameter units and seem to lie
  // inside. In truth 180 do, and the curve has to grow by 90. It starts at x = 0 and runs along
  // the axis, so the x of its end is the length reached.
  EXPECT_EQ(scene.Extend(curve, curve->GetStartLimit(), 270, 1), 1);
  EXPECT_GT(curve->EvalPoint(curve->GetMaxLimits().GetHigh()).GetX(), 269.9);
}

// Drawn curves may end with two control points that are one, imported ones with two that are so but for rounding. They
// go on as fast as they came, not a million times slower.
TEST(ExtrapolCurve, GoesStraightOnWhereItStandsStill) {
  const Scene scene;
  for (const int isRational : {0, 1})
    for (const double apart : {0.0, 1e-12, 1e-8, 1e-5, 1e-3, 1.0}) {
      VekMathSetOfPoints poles(4);
      const double weights[] = {1, 1, 1.3, 1};
      // The speed at the end is proportional to apart: for 1e-5 it is 3e-7 without weights. Ten
      // units at that pace would take over thirty million parameter units, and with apart = 0
      // there is no end tangent to follow at all.
      poles[1] = VekMathPoint(30, 0, 0), poles[2] = VekMathPoint(100 - apart, 0, 0), poles[3] = VekMathPoint(100, 0, 0);
      VekCurve* curve = scene.factory->CreateNurbsCurve(MakeKnots(3, {0, 100}), isRational, poles, weights);
      const Keepsake keepsake(*curve);
      EXPECT_EQ(scene.Extend(curve, curve->GetEndLimit(), 10, 1), 1) << apart;
      const VekCrvParam end = curve->GetMaxLimits().GetHigh();
      EXPECT_NEAR(curve->EvalPoint(end).GetX(), 110, 0.01) << apart;
      // The old range is 100 long, so a tenth more length must not multiply it. This fails if the
      // tiny end speed is taken at its word.
      EXPECT_LT(end.GetParam(), 1000) << apart;
      EXPECT_LT(keepsake.GetChange(), 1e-9) << apart;
      EXPECT_EQ(scene.Extend(curve, curve->GetStartLimit(), 90, 1), 0) << apart;  // it is long enough
    }
}

TEST(ExtrapolCurve, TellsWhichCurvesDoNotGrow) {
  const Scene scene;
  const VekMathPlane plane;
  // For these kinds the operator is expected to return 0, which callers must take as an ordinary
  // answer. The type printed on failure tells which of the three has grown.
  VekCurve* const curves[] = {scene.factory->CreateParabola(50, plane, -10, 10),
                              scene.factory->CreateHyperbola(50, 30, plane, -1, 1),
                              scene.factory->CreateHelix(VekMathAxis(), VekMathPoint(20, 0, 0), 10, 0, 6, 0)};
  for (VekCurve* const curve : curves) EXPECT_EQ(scene.Extend(curve, curve->GetEndLimit(), 5, 1), 0) << curve->IsA();
}

TEST(ExtrapolCurve, AnEdgeGrowsAsFarAsItsCurvesCoincide) {
  for (const char* kind : {"merged curve", "int curve"})
    for (unsigned seed = 1; seed <= 8; ++seed)
      for (const short direction : {1, -1}) {
        if (kind == std::string("int curve") && direction < 0) continue;  // on a circle, which only goes on upwards
        SCOPED_TRACE(kind + std::to_string(seed));
        const Scene scene;
        // The cast is unchecked and relies on both kinds named above being edge curves.
        auto* edge = static_cast<VekEdgeCurve*>(RandomCurves(scene.factory, seed).Make(kind));
        const VekCrvLimits before = edge->GetMaxLimits();
        const Keepsake keepsake(*edge);
        // The result is not looked at, because the growth of the limits is checked below.
        scene.Extend(edge, direction > 0 ? before.GetHigh() : before.GetLow(), 10, direction);
        EXPECT_LT(keepsake.GetChange(), 1e-9);
        EXPECT_EQ(edge->Check(), 0);
        const VekCrvLimits after = edge->GetMaxLimits();
        // Of the 10 asked for, 5 parameter units are enough, since the edge may stop where its
        // curves part.
        EXPECT_GT(after.GetHighParam() - after.GetLowParam(), before.GetHighParam() - before.GetLowParam() + 5);
        for (int i = 0; i <= 200; ++i) {
          const VekCrvParam param =
              edge->CreateParam(after.GetLowParam() + (after.GetHighParam() - after.GetLowParam()) * i / 200);
          // Passing null gives the first curve of the edge, and passing a curve gives the one
          // after it, until null ends the loop.
          for (VekCurve* member = edge->GetNextCurve(nullptr); member; member = edge->GetNextCurve(member)) {
            VekCrvParam there;
            // Zero means that the parameter could be carried over from the edge to the member.
            // Without this check, there would be evaluated although it may not have been set.
            ASSERT_EQ(edge->GetEquivalentParam(param, edge, member, there), 0);
            // Each member must run within 1e-3 of the edge over the whole new range, not only at
            // its end. An edge that is longer but whose curves have drifted apart fails here.
            EXPECT_LT(member->EvalPoint(there).DistanceTo(edge->EvalPoint(param)), 1e-3);
          }
        }
      }
}

// Far out the sheets would fold over. Some of their lines turn aside, but not the edge that they share.
TEST(ExtrapolCurve, AnEdgeOfNarrowingSheetsGoesOn) {
  for (const bool isAtHighV : {false, true}) {
    const Scene scene;
    VekCurve* lines[2];
    for (const int i : {0, 1}) {
      VekSurface* const sheet = MakeSplineSurface(
          scene.factory,
          [&](double u, double v) {
            // The distance from the shared line. The sheets are 40 wide at u = 0 and 12 at u = 1.
            // Continued in the same way, the width reaches zero at u = 1 / 0.7, which is x = 114,
            // while the edge is asked to go on to x = 140.
            const double away = (isAtHighV ? 1 - v : v) * 40 * (1 - 0.7 * u);
            return VekMathPoint(80 * u, i == 0 ? away : 0, i == 0 ? 0 : away);
          },
          80, 40, 8, 4);
      // The v at which away is zero, so that both lines run along the x axis, whichever border of
      // the sheets that is.
      const double v = isAtHighV ? 40 : 0;
      lines[i] = scene.factory->CreatePLine(sheet->CreateParam(0, v), sheet->CreateParam(80, v), sheet);
    }
    VekEdgeCurve* const edge =
        VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)->CreateMergedCurve(lines[0], lines[1]);
    EXPECT_EQ(scene.Extend(edge, edge->GetMaxLimits().GetHigh(), 60, 1), 1);
    EXPECT_GT(edge->EvalPoint(edge->GetMaxLimits().GetHigh()).GetX(), 139.9);
  }
}

// Lines have no end of their own.
TEST(ExtrapolCurve, AnEdgeOfLinesIsAsLongAsWasAskedFor) {
  const Scene scene;
  VekCurve* lines[2];
  for (const int i : {0, 1}) {
    VekSurface* const plane = scene.factory->CreatePlane(
        VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), i == 0 ? VekMathVector(0, 1, 0) : VekMathVector(0, 0, 1)));
    // Both planes contain the x axis as their u direction, so the two lines are the same piece of
    // it, from 0 to 30.
    lines[i] = scene.factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(30, 0), plane);
  }
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)->CreateMergedCurve(lines[0], lines[1]);
  // The tests of lines read GetLimits instead of GetMaxLimits, since the length asked for shows in
  // the limits that are set: 30 + 10 = 40 at one end and 0 - 5 = -5 at the other.
  EXPECT_EQ(scene.Extend(edge, edge->GetLimits().GetHigh(), 10, 1), 1);
  EXPECT_EQ(scene.Extend(edge, edge->GetLimits().GetLow(), 5, -1), 1);
  EXPECT_NEAR(edge->GetLimits().GetLowParam(), -5, 1e-9);
  EXPECT_NEAR(edge->GetLimits().GetHighParam(), 40, 1e-9);
}

// A floor beside a wall whose control points have four decimals, so that it is a little slower than the floor's line.
TEST(ExtrapolCurve, AnEdgeOfAnImportedWallIsAsLongAsWasAskedFor) {
  const Scene scene;
  VekMathGridOfPoints poles(4, 2);
  // With these knots, control points at 0, 5, 20 and 30 would give x = u exactly. The extra 0.0001
  // lowers the end speed to 2 * 9.9999 / 20 = 0.99999, so 10 parameter units on the wall are
  // 0.0001 shorter than on the floor.
  const double x[] = {0, 5, 20.0001, 30};
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(x[i], 0, 10 * j);
  VekSurface* const sides[] = {
      scene.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0))),
      scene.factory->CreateNurbsSurface(MakeKnots(2, {0, 10, 30}), MakeKnots(1, {0, 10}), 0, poles, nullptr)};
  VekCurve* lines[2];
  for (const int i : {0, 1})
    lines[i] = scene.factory->CreatePLine(sides[i]->CreateParam(0, 0), sides[i]->CreateParam(30, 0), sides[i]);
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)->CreateMergedCurve(lines[0], lines[1]);
  EXPECT_EQ(scene.Extend(edge, edge->GetLimits().GetHigh(), 10, 1), 1);
  // The bound is wider than that lag of 0.0001. An edge that stopped clearly short because of the
  // slower wall would fail.
  EXPECT_NEAR(edge->EvalPoint(edge->GetLimits().GetHigh()).GetX(), 40, 1e-3);
}

// Not a resolution beyond it: then it would not grow at its other end any more.
TEST(ExtrapolCurve, ACurveOnAClosedSurfaceEndsAtTheSeam) {
  const Scene scene;
  VekSurface* const cylinder = scene.factory->CreateCylinder(VekMathAxis(), 10, -50, 50, 0, Vek2PI);
  VekMathSetOfPointsND points(2);
  // The u parameter is the length along the circle, so the seam lies at 10 * 2 pi, about 62.8. The
  // spline ends at u = 50 and is asked for 30 more, which would lead far across it.
  for (const double u : {40., 45., 50.}) {
    const double uv[] = {u, u / 5};
    points.AddPoint(uv);
  }
  VekPCurve* const curve = scene.factory->CreatePSpline(points, 0, 1, cylinder);
  // The result is 1 although only about 13 of the 30 can be reached.
  EXPECT_EQ(scene.Extend(curve, curve->GetMaxLimits().GetHigh(), 30, 1), 1);
  VekSurParam end;
  curve->GetSurParam(curve->GetMaxLimits().GetHigh(), end);
  EXPECT_NEAR(end.GetParamU(), 10 * Vek2PI, 1e-5);
}

// The end of a spline on a surface may lie beyond the border by less than the resolution.
TEST(ExtrapolCurve, ASplineGoesOnFromTheBorderOfItsSupport) {
  // The sheet is 10 by 10 in space, while its parameters run from 0 to range. The same 5e-4 in
  // space is 5e-5 in the parameters for range 1 but 0.05 for range 1000, so a tolerance applied to
  // parameters could not give the same answer for all three.
  for (const double range : {1., 10., 1000.})
    for (const double beyond : {5e-4, 0.1}) {
      const Scene scene;
      VekMathGridOfPoints poles(2, 2);
      for (const int i : {0, 1})
        for (const int j : {0, 1}) poles(i, j) = VekMathPoint(10 * i, 10 * j, 0);
      const VekKnotVector knots = MakeKnots(1, {0, range});
      VekSurface* const sheet = scene.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
      VekMathSetOfPointsND points(2);
      // The last point lies outside the sheet by beyond, measured in space.
      for (const double x : {2., 5., 10 + beyond}) {
        const double uv[] = {x / 10 * range, 0.5 * range};
        points.AddPoint(uv);
      }
      VekCurve* const curve = scene.factory->CreatePSpline(points, 0, 1, sheet);
      // An end 5e-4 outside still counts as lying on the border, and the spline goes on. With 0.1
      // it is truly outside, and the expected answer is 0.
      EXPECT_EQ(scene.Extend(curve, curve->GetMaxLimits().GetHigh(), 5, 1), beyond < 1e-3) << range;
    }
}

TEST(ExtrapolCurve, ASplineGoesOnBesideALineWithoutEnd) {
  // The spline lies on the line, or 5e-4 above it, which is still below the 1e-3 within which the
  // curves are compared.
  for (const double beside : {0., 5e-4}) {
    const Scene scene;
    const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    VekSurface *const floor = scene.factory->CreatePlane(VekMathPlane(VekMathPoint(), x, y)),
                      *const wall = scene.factory->CreatePlane(VekMathPlane(VekMathPoint(), x, z));
    VekCurve* const line = scene.factory->CreatePLine(floor->CreateParam(0, 0), floor->CreateParam(10, 0), floor);
    VekMathSetOfPointsND points(2);
    for (const double u : {0., 5., 10.}) {
      const double uv[] = {u, beside};
      points.AddPoint(uv);
    }
    VekCurve* const spline = scene.factory->CreatePSpline(points, 0, 1, wall);
    VekEdgeCurve* const edge =
        VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)->CreateMergedCurve(line, spline);
    EXPECT_EQ(scene.Extend(edge, edge->GetMaxLimits().GetHigh(), 8, 1), 1);
    const VekCrvParam end = edge->GetMaxLimits().GetHigh();
    // The edge ended at x = 10 and was asked for 8. The check after this makes sure that the
    // spline has come along to that end and that the line has not gone on alone.
    EXPECT_GE(edge->EvalPoint(end).GetX(), 18);
    VekCrvParam there;
    ASSERT_EQ(edge->GetEquivalentParam(end, edge, spline, there), 0);
    EXPECT_LT(spline->EvalPoint(there).DistanceTo(edge->EvalPoint(end)), 1e-3);
  }
}

// Two splines that a march has left where a plane cuts a cylinder go on along the ellipse.
constexpr double kRadius = 20, kSlope = 0.5;

// A stretch of the curve in which a cylinder and a plane meet, by p-splines; t is the length along a circle.
struct Intersection : Scene {
  // The first curve lies on the cylinder, the second on the plane. Both are splines over the same
  // parameter t, so one value of t can be used on either.
  VekPCurve* members[2];
  VekEdgeCurve* curve;
  explicit Intersection(double surplus = 0) {  // of the curve on the cylinder, at its high end
    const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    VekSurface* cylinder = factory->CreateCylinder(VekMathAxis(VekMathPoint(), x, y, z), kRadius, -50, 50, 0, Vek2PI);
    // The direction of steepest rise in the plane z = kSlope * x, made a unit vector so that the
    // plane's parameters are lengths.
    const VekMathVector rising = VekMathVector(1, 0, kSlope) * (1 / std::hypot(1, kSlope));
    VekSurface* plane = factory->CreatePlane(VekMathPlane(VekMathPoint(), rising, y));
    VekMathSetOfPointsND params(1), points(4), d1(4), d2(4);
    VekMathSetOfPointsND* const sets[] = {&params, &points, &d1, &d2};
    // The way along rising for each unit of x, about 1.118. It converts x into the plane's first
    // parameter.
    const double stretch = std::hypot(1, kSlope);
    for (double t = 20; t <= 40 + surplus;
         t += 2) {  // u and v on either, as functions of the length along the cylinder's circle
      const double a = t / kRadius, c = std::cos(a), s = std::sin(a), r = kRadius;
      // Coordinates 0 and 1 are u and v on the cylinder, 2 and 3 those on the plane. The arrays v
      // and w hold the derivatives with respect to t; as the angle is t / r, each differentiation
      // brings a factor 1 / r, which cancels the radius in the first. At t = 20 the angle is 1.
      const double p[] = {t, kSlope * r * c, stretch * r * c, r * s}, v[] = {1, -kSlope * s, -stretch * s, c},
                   w[] = {0, -kSlope * c / r, -stretch * c / r, -s / r};
      params.AddPoint(&t), points.AddPoint(p), d1.AddPoint(v), d2.AddPoint(w);
    }
    members[0] = factory->CreatePSpline(params, points, d1, d2, 0, 1, cylinder);
    // Cuts all four sets back to the 11 points for t = 20, 22, ... 40. A surplus of 6 gives 14
    // points, of which the last three go. This has to come after the first spline is built, which
    // keeps the surplus, and before the second, which must end at 40.
    for (; params.GetNumberOfPoints() > 11;)
      for (VekMathSetOfPointsND* const set : sets) set->RemovePoint(11);
    members[1] = factory->CreatePSpline(params, points, d1, d2, 2, 3, plane);
    // Equal t means the same point on both, so the map is an identity. The first curve is
    // restricted to 20 to 40 because the second has nothing to match beyond that.
    const VekIdentityMapX map(members[0], VekCrvLimits(20, 40, members[0]->GetParamReference()), members[1],
                              members[1]->GetMaxLimits(), 1e-3);
    const VekMapX* const maps[] = {&map};
    curve = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateIntCurve(
        1, const_cast<const VekMapX**>(maps), 1e-3);
  }
};

TEST(ExtrapolCurve, AnIntersectionGoesOnAlongBothSurfaces) {
  // Without surplus both splines must grow by the whole 15. With 6 the one on the cylinder has
  // part of the way already, and with 20 it reaches farther than the edge is asked to go.
  for (const double surplus : {0., 6., 20.}) {
    const Intersection scene(surplus);
    VekEdgeCurve* curve = scene.curve;
    const VekCrvLimits before = curve->GetMaxLimits();
    ASSERT_EQ(scene.Extend(curve, before.GetHigh(), 15, 1), 1);
    // The low end was read before the first extension and is still the end, since only the high
    // one has moved.
    ASSERT_EQ(scene.Extend(curve, before.GetLow(), 15, -1), 1);
    const VekCrvLimits after = curve->GetMaxLimits();
    EXPECT_GT(MeasureLength(*curve, before.GetHighParam(), after.GetHighParam()), 14.9);
    EXPECT_GT(MeasureLength(*curve, after.GetLowParam(), before.GetLowParam()), 14.99);
    EXPECT_EQ(curve->Check(), 0);
    // The odd step makes the samples fall between the points of the splines, where a bad
    // interpolation would show.
    for (double t = after.GetLowParam(); t <= after.GetHighParam(); t += 0.0371)
      for (const VekPCurve* member : scene.members) {
        const VekMathPoint p = member->EvalPoint(member->CreateParam(t));
        // Each spline lies on its own surface by construction. The telling check is that of the
        // other surface: the plane's equation for the spline on the cylinder, and the radius for
        // the one on the plane.
        EXPECT_NEAR(std::hypot(p[0], p[1]), kRadius, 1e-3);
        EXPECT_NEAR(p[2], kSlope * p[0], 1e-3);
      }
  }
}

// At the seam of the cylinder it ends, on both surfaces, however often it shall grow.
TEST(ExtrapolCurve, AnIntersectionEndsWithItsSurface) {
  const Intersection scene, another;
  // The seam is only 20 away in t, so four times 15 is more than there is room for. The later
  // calls start from an end that already lies at the border and must neither cross it nor spoil
  // the curve.
  for (int i = 0; i < 4; ++i) scene.Extend(scene.curve, scene.curve->GetMaxLimits().GetLow(), 15, -1);
  VekPCurve* const on = another.members[0];
  // The second scene goes the same way by the other operator, with the largest limits of the
  // cylinder as the box. Both must end at the same place.
  const std::unique_ptr<VekExtrapolEdgeCrv> toBorder(CreateExtrapolation(
      another.factory, another.curve, on,
      another.factory->CreatePointOnEdgeCurve(on, on->CreateParam(30), another.curve), -1, on->GetSurface(),
      another.members[1]->GetSurface(), on->GetSurface()->GetMaxLimits(), another.newest));
  EXPECT_EQ(toBorder->GetDiagnostic(), VekExtrapolEdgeCrv::SolutionOK);
  for (const Intersection* const grown : {&scene, &another}) {
    const VekCrvParam end = grown->curve->GetMaxLimits().GetLow();
    VekSurParam place;
    grown->members[0]->GetSurParam(grown->members[0]->CreateParam(end.GetParam()), place);
    EXPECT_NEAR(place.GetParamU(), 0, 1e-5);
    EXPECT_EQ(grown->curve->Check(), 0);
  }
}

// Far from the origin, rounding is larger than the rest that a step leaves of a short way.
TEST(ExtrapolCurve, AnIntersectionGoesShortWays) {
  const Scene scene;
  // Three unit vectors at right angles to each other, tilted against the axes so that rounding
  // enters all coordinates. The planes share x, so they meet in the line through corner along it.
  const VekMathVector x(0.6, 0.64, 0.48), y(-0.8, 0.48, 0.36), z(0, -0.6, 0.8);
  const VekMathPoint corner(70000, 80000, 90000);
  const VekIntersectionMarch march{
      {scene.factory->CreatePlane(VekMathPlane(corner, x, y)), scene.factory->CreatePlane(VekMathPlane(corner, x, z))},
      1e-4};
  // Tries 49 lengths, each a tenth longer than the last, from a tenth of the march's tolerance up
  // to ten times it. Near 90000 neighbouring doubles are about 1.5e-11 apart.
  for (double length = 1e-5; length < 1e-3; length *= 1.1) {
    // The start node is at parameter 0 and at the origin of both planes, heading along x with
    // speed 1 on each. The parameter of the last node is therefore the length gone.
    const std::vector<VekIntersectionMarch::Node> nodes = march.Run({0, {0, 0, 0, 0}, {1, 0, 1, 0}, {}}, 1, length);
    ASSERT_FALSE(nodes.empty());
    EXPECT_NEAR(nodes.back().param, length, 1e-9);
  }
}

// The rest of the circle in which a round wall meets the floor lies on both sides of their edge.
TEST(ExtrapolCurve, AnIntersectionAlongAnArcGoesOnAtBothEnds) {
  const Scene scene;
  VekSurface *const floor = scene.factory->CreatePlane(VekMathPlane()), *const wall = scene.factory->CreateCylinder(
                                                                            VekMathAxis(), 20, -30, 30, 0.9, 2.2);
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(scene.factory, scene.newest, floor, wall, VekSkillRunNow));
  ASSERT_TRUE(meeting->NextCurve());
  VekEdgeCurve* const edge = meeting->GetEdgeCurve();
  EXPECT_EQ(scene.Extend(edge, edge->GetLimits().GetHigh(), 6, 1), 1);
  EXPECT_EQ(scene.Extend(edge, edge->GetLimits().GetLow(), 6, -1), 1);
  // The wall covers the angles 0.9 to 2.2 at radius 20, which is 18 to 44 along the circle. The
  // edge must leave that stretch by 6 on either side.
  EXPECT_LE(edge->GetLimits().GetLowParam(), 18 - 6);
  EXPECT_GE(edge->GetLimits().GetHighParam(), 44 + 6);
  EXPECT_EQ(edge->Check(), 0);
}

// Two corrugated sheets have a long way in common.
TEST(ExtrapolCurve, AnIntersectionFollowsEachOfManyWaves) {
  const Scene scene;
  constexpr int kWaves = 100;
  // Each wave is 10 long. The full length of 1000 along x leaves room for the 1000 wanted, because
  // the edge winds and is longer than its extent in x.
  constexpr double kLength = 10 * kWaves, kWidth = 10, kWanted = 1000;
  const auto wave = [](double u) { return std::sin(Vek2PI * kWaves * u); };
  VekSurface* const sheets[] = {
      MakeSplineSurface(
          scene.factory, [&](double u, double v) { return VekMathPoint(kLength * u, kWidth * v, wave(u)); }, kLength,
          kWidth, 8 * kWaves, 4),
      MakeSplineSurface(
          scene.factory,
          [&](double u, double v) { return VekMathPoint(kLength * u, kWidth / 2 + wave(u), kWidth * (v - 0.5)); },
          kLength, kWidth, 8 * kWaves, 4)};
  // Limits both sheets to their first two waves, so that the intersection starts short and has the
  // other 98 to grow into.
  for (VekSurface* const sheet : sheets) sheet->SetLimits(VekSurLimits(0, 0, 20, kWidth, sheet->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(scene.factory, scene.newest, sheets[0], sheets[1], VekSkillRunNow));
  ASSERT_TRUE(meeting->NextCurve());
  VekEdgeCurve* const edge = meeting->GetEdgeCurve();
  const VekCrvLimits before = edge->GetMaxLimits();
  // Which way the intersection runs is not taken for granted. The end with the larger x is the one
  // with the waves ahead of it, and it may be the low end.
  const bool leadsUp = edge->EvalPoint(before.GetHigh())[0] > edge->EvalPoint(before.GetLow())[0];
  const VekCrvParam end = leadsUp ? before.GetHigh() : before.GetLow();
  EXPECT_EQ(scene.Extend(edge, end, kWanted, leadsUp ? 1 : -1), 1);
  const VekCrvLimits after = edge->GetMaxLimits();
  double length = 0;
  VekMathPoint last = edge->EvalPoint(end);
  // Uses 10000 chords, about a hundred for each wave, since the thousand of MeasureLength would
  // leave only about ten and cut the crests.
  for (int i = 1; i <= 100 * kWaves; ++i) {
    const double t =
        std::lerp(end.GetParam(), leadsUp ? after.GetHighParam() : after.GetLowParam(), i / (100. * kWaves));
    const VekMathPoint next = edge->EvalPoint(edge->CreateParam(t));
    length += next.DistanceTo(last), last = next;
  }
  EXPECT_GT(length, 0.99 * kWanted);
}

// An arc that leads over a whole wave meets it in the middle, too.
TEST(ExtrapolCurve, AnIntersectionKeepsToBothSidesOfAWave) {
  const Scene scene;
  constexpr double kLength = 40, kHeight = 1, kSlope = Vek2PI * kHeight / kLength, kTolerance = 1e-3;
  const auto wave = [](double u, double v) { return VekMathPoint(kLength * u, v, kHeight * std::sin(Vek2PI * u)); };
  const VekMathPlane across(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  const VekIntersectionMarch march{
      {MakeSplineSurface(scene.factory, wave, kLength, 1), scene.factory->CreatePlane(across)}, kTolerance};
  // Starts at the origin of both surfaces. The sheet's u is x, so its direction is (1, 0); on the
  // plane the same direction is (1, kSlope), as the wave rises there with slope 2 pi / 40.
  VekIntersectionMarch::Node last{0, {}, {1, 0, 1, kSlope}, {}};
  // Run is called once, before the first pass, so changing last inside the loop does not affect
  // it. The way asked for is about 39.5, a little less than the sheet's 40.
  for (const VekIntersectionMarch::Node& node : march.Run(last, 1, kLength / std::hypot(1, kSlope))) {
    // The nodes themselves lie on both surfaces. The gap between them is largest somewhere inside
    // a step, so it is measured at two places there.
    for (const double share : {0.3, 0.7}) {
      double at[4];
      const double h = node.param - last.param;
      // Rebuilds all four parameters between two nodes by quintics that take over position, first
      // and second derivative at both. Coordinates 0 and 1 belong to the sheet, 2 and 3 to the
      // plane.
      for (int k = 0; k < 4; ++k)
        at[k] =
            VekMathQuinticX(last.uv[k], last.d1[k], last.d2[k], node.uv[k], node.d1[k], node.d2[k], h).Eval(share * h);
      EXPECT_LE(march.surfaces[0]
                    ->EvalPoint(march.surfaces[0]->CreateParam(at[0], at[1]))
                    .DistanceTo(march.surfaces[1]->EvalPoint(march.surfaces[1]->CreateParam(at[2], at[3]))),
                2 * kTolerance);
    }
    last = node;
  }
  // Without this a march that stopped after a few good steps would pass.
  EXPECT_GT(last.uv[0], 0.9 * kLength);
}

// The borders of two wavy sheets are the same, but for one wave that is higher on one of them.
TEST(ExtrapolCurve, AnEdgeEndsAtTheWaveInWhichItsCurvesPart) {
  const Scene scene;
  constexpr int kWaves = 17, kOther = 12;
  VekCurve* borders[2];
  double wave = 0;
  for (const int k : {0, 1}) {
    VekMathSetOfPointsND points(3);
    for (int i = 0; i <= 32 * kWaves; ++i) {
      // Has 32 points for each wave. Only for x from 12 to 13 is the second border 1.1 instead of
      // 1 high, so the two part between 120 and 130 in space, by 0.1 at the crest.
      const double x = i / 32., height = k == 1 && std::floor(x) == kOther ? 1.1 : 1,
                   place[] = {10 * x, 0, height * std::sin(Vek2PI * x)};
      points.AddPoint(place);
    }
    VekCurve* const waves = scene.factory->CreateSpline(points);
    VekSurface* const sheet =
        scene.factory->CreateTabulatedCylinder(waves, waves->GetLimits(), VekMathDirection(0, 1, k), 0, 10);
    const VekSurLimits area = sheet->GetLimits();
    const double width = area.GetHigh().GetParamU();
    borders[k] = scene.factory->CreatePLine(area.GetLow(), sheet->CreateParam(width, area.GetLow().GetParamV()), sheet);
    // The length of one wave in parameters is taken from the first sheet and used for both, so
    // that pass has to come first.
    if (k == 0) wave = width / kWaves;
    // Each border is limited to its first wave. The edge starts with that, and the other 16 are
    // there for it to grow into.
    borders[k]->SetLimits(VekCrvLimits(0, wave, borders[k]->GetParamReference()));
  }
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
          ->CreateMergedCurve(borders[0], borders[0]->GetLimits(), borders[1], borders[1]->GetLimits());
  // Asks for more than there is in common, and still expects 1 because the edge does grow up to
  // the differing wave.
  EXPECT_EQ(scene.Extend(edge, edge->GetMaxLimits().GetHigh(), 10 * kWaves, 1), 1);
  const double end = edge->EvalPoint(edge->GetMaxLimits().GetHigh())[0];
  EXPECT_GT(end, 10 * kOther - 5);
  EXPECT_LT(end, 10 * kOther + 5);
}

// Where one of its curves reaches farther, it does not grow by the oldest rules.
TEST(ExtrapolCurve, AnIntersectionOfUnequalCurvesStaysByTheOldestRules) {
  for (const double surplus : {0., 6.}) {
    const Intersection scene(surplus);
    const VekCrvLimits before = scene.curve->GetMaxLimits();
    // Built directly, because Extend always passes newest. Null in its place stands for the oldest
    // rules.
    VekExtrapolCurve op(scene.factory, scene.curve, before.GetHigh(), 15, 1, nullptr);
    EXPECT_EQ(op.Run(), surplus == 0);
    // With a surplus the limits must be as before; without one they must have changed.
    EXPECT_EQ(scene.curve->GetMaxLimits() == before, surplus > 0);
  }
}

// The border of a bent sheet on a flat one: a line in the parameters of the first, a spline in those of the second,
// which must go where the border goes.
TEST(ExtrapolCurve, ASplineFollowsTheBorderOfItsNeighbour) {
  // The scale of the model and the range of its parameters vary independently. For the third pair
  // one parameter unit is 100 long in space, so a tolerance meant for one cannot serve for the
  // other.
  for (const auto& [s, range] : {std::pair{1., 100.}, {0.01, 1.}, {1., 1.}})  // the last: unit knots on a large sheet
    for (const bool startsWithLine : {true, false})
      for (const short direction : {1, -1}) {
        SCOPED_TRACE("scale " + std::to_string(s) + (startsWithLine ? " line first " : " spline first ") +
                     std::to_string(direction) + " range " + std::to_string(range));
        // Parameter units for each unit of length on the flat sheet: 1 for the first two pairs and
        // 0.01 for the third.
        const double rate = range / (100 * s);
        const Scene scene(s);
        // Its border at v = 0 is the curve (100 u, 25 sin(4 u), 0) times s, which lies in the
        // plane of the flat sheet. The scale is copied into the lambda by an initializer, since
        // before C++20 a structured binding could not be captured by name.
        VekSurface* const bent = MakeSplineSurface(
            scene.factory,
            [s = s](double u, double v) {
              return VekMathPoint(100 * u * s, (25 + 40 * v) * std::sin(4 * u) * s, 50 * v * s);
            },
            range, range / 2, 12, 4);
        // Reaches from -10 to 110 in x, which is just 10 beyond the border at either end and less
        // than the 30 asked for below, all times s.
        VekSurface* const flat = MakeSplineSurface(
            scene.factory,
            [s = s](double u, double v) { return VekMathPoint((120 * u - 10) * s, (100 * v - 50) * s, 0); },
            1.2 * range, range, 5, 5);
        VekCurve* const line = scene.factory->CreatePLine(bent->CreateParam(0, 0), bent->CreateParam(range, 0), bent);
        VekMathSetOfPointsND params(1), points(2), d1(2), d2(2);
        for (int i = 0; i <= 40; ++i) {
          const double t = range * i / 40;
          VekMathPoint p;
          VekMathVector v, w;
          line->Eval(line->CreateParam(t), VekCrvEvalCommand::EvalUpToSecondDerivative, &p, &v, &w);
          // Inverts the mapping of the flat sheet: shift by its corner at (-10, -50), then
          // multiply by rate. At scale 1 and range 100, the point (0, 0) becomes (10, 50).
          // Derivatives need only the factor, as the shift drops out.
          const double place[] = {(p[0] + 10 * s) * rate, (p[1] + 50 * s) * rate}, slope[] = {v[0] * rate, v[1] * rate},
                       bend[] = {w[0] * rate, w[1] * rate};
          params.AddPoint(&t), points.AddPoint(place), d1.AddPoint(slope), d2.AddPoint(bend);
        }
        VekCurve* const spline = scene.factory->CreatePSpline(params, points, d1, d2, 0, 1, flat);
        VekEdgeCurve* const edge =
            VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
                ->CreateMergedCurve(startsWithLine ? line : spline, startsWithLine ? spline : line);
        // The rest of the test uses the edge, so it must stop here if the two curves were not
        // accepted as one.
        ASSERT_NE(edge, nullptr);
        const VekCrvLimits before = edge->GetMaxLimits();
        const Keepsake keepsake(*edge);
        ASSERT_EQ(scene.Extend(edge, direction > 0 ? before.GetHigh() : before.GetLow(), 30 * s, direction), 1);
        const VekCrvLimits after = edge->GetMaxLimits();
        EXPECT_GT(direction > 0 ? MeasureLength(*edge, before.GetHighParam(), after.GetHighParam())
                                : MeasureLength(*edge, after.GetLowParam(), before.GetLowParam()),
                  29.9 * s);
        EXPECT_LT(keepsake.GetChange(), 1e-9 * s);
        EXPECT_EQ(edge->Check(), 0);
        for (int i = 0; i <= 200; ++i) {
          const VekCrvParam at =
              edge->CreateParam(after.GetLowParam() + (after.GetHighParam() - after.GetLowParam()) * i / 200);
          VekCrvParam there;
          // Looks at the curve that was given second, as the edge has to be followed by the other
          // one too, whichever came first.
          ASSERT_EQ(edge->GetEquivalentParam(at, edge, startsWithLine ? spline : line, there), 0);
          EXPECT_LT((startsWithLine ? spline : line)->EvalPoint(there).DistanceTo(edge->EvalPoint(at)), 1e-3 * s);
        }
      }
}

TEST(ExtrapolCurve, IsRecordedAndReplayed) {
  // The two values of first ask for different lengths, so the two runs cannot give the same curve
  // by chance. Each call builds its own scene with a fixed seed and depends on nothing left by the
  // other.
  CheckReplay("VekExtrapolCurve", [](bool first) {
    const Scene scene;
    VekCurve* curve = RandomCurves(scene.factory, 3).Make("NURBS");
    scene.Extend(curve, curve->GetMaxLimits().GetHigh(), first ? 10 : 20, 1);
  });
}

TEST(ExtrapolEdgeCrv, StopsAtItsTarget) {
  // On the cylinder: a point of the intersection, or the border u = 50.
  for (const bool isPoint : {true, false})
    for (const bool isFar : {false, true}) {
      const Intersection scene;
      VekPCurve* on = scene.members[0];
      VekSurface* cylinder = on->GetSurface();
      const VekCrvLimits before = scene.curve->GetMaxLimits();
      const VekPointOnEdgeCurve* start = scene.factory->CreatePointOnEdgeCurve(on, on->CreateParam(30), scene.curve);
      // The curve covers 20 to 40 and the start point is at 30, so 35 is met without growing and
      // 50 only after it.
      const double t = isFar ? 50 : 35;  // beyond the end, or there already
      // The same height as in Intersection, kSlope * x at the angle t / kRadius, so the target
      // lies exactly on the curve.
      const VekSurParam target = cylinder->CreateParam(t, kSlope * kRadius * std::cos(t / kRadius));
      // The high u of the box is t itself. The border therefore cuts the curve at the target, and
      // one check serves for both ways of stopping.
      const VekSurLimits box(10, -45, t, 45, cylinder->GetParamReference());
      const std::unique_ptr<VekExtrapolEdgeCrv> op(
          isPoint ? CreateExtrapolation(scene.factory, scene.curve, on, start, 1, cylinder,
                                        scene.members[1]->GetSurface(), target, target, box, scene.newest)
                  : CreateExtrapolation(scene.factory, scene.curve, on, start, 1, cylinder,
                                        scene.members[1]->GetSurface(), box, scene.newest));
      EXPECT_EQ(op->GetDiagnostic(), VekExtrapolEdgeCrv::SolutionOK);
      VekCrvParam met;
      op->GetCrvParam(met);
      EXPECT_LT(on->EvalPoint(met).DistanceTo(cylinder->EvalPoint(target)), 1e-3);
      // The curve may grow only if the target lies beyond its end. Stopping at 35 has to leave the
      // high limit as it was.
      EXPECT_EQ(scene.curve->GetMaxLimits().GetHighParam() > before.GetHighParam(), isFar);
    }
}

// A line from 0 to 30, in the floor and in a wall. The borders lie 1 beyond its ends, where it starts to grow.
TEST(ExtrapolEdgeCrv, GoesHardlyFartherThanTheBorder) {
  for (const short direction : {1, -1}) {
    const TestModel model;
    const VekMathVector x(1, 0, 0);
    VekMathSetOfPointsND places(2);
    for (const double u : {0, 15, 30}) {
      const double place[] = {u, 0};
      places.AddPoint(place);
    }
    VekSurface* planes[2];
    VekPCurve* lines[2];
    for (int i = 0; i < 2; ++i) {
      // The second direction is y for the first plane and z for the second, so both contain the x
      // axis.
      planes[i] = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), x, VekMathVector(0, 1 - i, i)));
      lines[i] = model.factory->CreatePSpline(places, 0, 1, planes[i]);
    }
    VekEdgeCurve* const edge =
        VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(lines[0], lines[1]);
    const VekCrvLimits before = edge->GetMaxLimits();
    const VekPointOnEdgeCurve* start = model.factory->CreatePointOnEdgeCurve(
        lines[0], direction > 0 ? lines[0]->GetMaxLimits().GetHigh() : lines[0]->GetMaxLimits().GetLow(), edge);
    const VekSurLimits box(-1, -5, 31, 5, planes[0]->GetParamReference());
    const std::unique_ptr<VekExtrapolEdgeCrv> op(
        CreateExtrapolation(model.factory, edge, lines[0], start, direction, planes[0], planes[1], box, model.newest));
    EXPECT_EQ(op->GetDiagnostic(), VekExtrapolEdgeCrv::SolutionOK);
    const VekCrvLimits after = edge->GetMaxLimits();
    // Allows a growth of 1 to 2 parameter units. Less than 1 would not reach the border, and more
    // than 2 would go past it by more than the distance to it.
    EXPECT_NEAR(
        direction > 0 ? after.GetHighParam() - before.GetHighParam() : before.GetLowParam() - after.GetLowParam(), 1.5,
        0.5)
        << direction;
  }
}

TEST(ExtrapolEdgeCrv, IsRecordedAndReplayed) {
  CheckReplay("VekExtrapolEdgeCrv", [](bool first) {
    const Intersection scene;
    VekPCurve* on = scene.members[0];
    const VekPointOnEdgeCurve* start = scene.factory->CreatePointOnEdgeCurve(on, on->CreateParam(30), scene.curve);
    // The border at 50 or 45 lies beyond the end at 40 in either case, so both runs make the curve
    // grow, but by different amounts.
    const VekSurLimits box(10, -45, first ? 50 : 45, 45, on->GetSurface()->GetParamReference());
    const std::unique_ptr<VekExtrapolEdgeCrv> op(CreateExtrapolation(
        scene.factory, scene.curve, on, start, 1, on->GetSurface(), scene.members[1]->GetSurface(), box, scene.newest));
  });
}

TEST(MultiformAdaptedC2, PassesThroughItsPoints) {
  const Scene scene;
  const VekKnotVector knots = MakeKnots(5, {0, 10, 20, 40});
  const int count = knots.GetNumberOfControlPoints();
  VekMathSetOfPoints poles(count);
  std::vector<double> weights;
  for (int i = 0; i < count; ++i) {
    poles[i] = VekMathPoint(6 * i, 5 * std::sin(i), 0);
    weights.push_back(1 + 0.3 * std::cos(i));
  }
  for (const bool isRational : {false, true}) {
    const VekFrFNurbsMultiForm curve(poles, isRational, knots, 3, 1, weights.data(),
                                     scene.factory->GetToleranceObject());
    const VekCurve* before = curve.ConvertToNurbsCurve(scene.factory);
    const double params[] = {0, 17, 40};
    VekMathSetOfPoints points(3);
    for (int i = 0; i < 3; ++i)
      points[i] = before->EvalPoint(before->CreateParam(params[i])) + VekMathVector(0, i, 2 - i);
    const double first[] = {1, 0.5, 0.25}, second[] = {0, 0, 0.01};
    VekMultiformAdaptedC2 op(scene.factory, scene.newest, &points, params, &curve);
    // The first pair belongs to the start and is left free by the nulls; the second pair is for
    // the end. This has to be set before Run.
    op.SetDerivativeConstraints(nullptr, nullptr, first, second);
    op.Run();
    // The caller takes over the result, hence the unique_ptr here and for the other results below.
    const std::unique_ptr<VekFrFNurbsMultiForm> result(op.GetResult());
    const VekCurve* after = result->ConvertToNurbsCurve(scene.factory);
    for (int i = 0; i < 3; ++i) EXPECT_LT(after->EvalPoint(after->CreateParam(params[i])).DistanceTo(points[i]), 1e-8);
    VekCrvEvalLocal end;
    after->Eval(after->GetMaxLimits().GetHigh(), VekCrvEvalCommand::EvalUpToSecondDerivative, end);
    VekMathVector d1, d2;
    end.GetFirstDeriv(d1);
    end.GetSecondDeriv(d2);
    EXPECT_LT((d1 - VekMathVector(first)).Norm(), 1e-8);
    EXPECT_LT((d2 - VekMathVector(second)).Norm(), 1e-8);

    // One point alone moves the whole curve.
    VekMathSetOfPoints single(1);
    // This target is the old start moved by (0, 0, 2), and only the first entry of params is used
    // with it. The loop below expects that same shift along the whole curve.
    single[0] = points[0];
    VekMultiformAdaptedC2 shift(scene.factory, scene.newest, &single, params, &curve);
    shift.Run();
    const std::unique_ptr<VekFrFNurbsMultiForm> moved(shift.GetResult());
    const VekCurve* shifted = moved->ConvertToNurbsCurve(scene.factory);
    for (double t = 0; t <= 40; t += 3)
      EXPECT_LT(shifted->EvalPoint(shifted->CreateParam(t))
                    .DistanceTo(before->EvalPoint(before->CreateParam(t)) + VekMathVector(0, 0, 2)),
                1e-4);
  }
}

// Two points and four derivatives, with the four control points of a cubic arc.
TEST(MultiformAdaptedC2, AnArcTakesDerivativesAtBothEnds) {
  const Scene scene;
  VekMathSetOfPoints poles(4), points(2);
  for (int i = 0; i < 4; ++i) poles[i] = VekMathPoint(10 * i, i % 3, 0);
  // The start stays where the arc has it, while the end moves from (30, 0, 0) to (30, 1, 2).
  points[1] = VekMathPoint(30, 1, 2);
  const VekFrFNurbsMultiForm arc(poles, false, MakeKnots(3, {0, 30}), 3, 1, nullptr,
                                 scene.factory->GetToleranceObject());
  const double params[] = {0, 30}, first[] = {1, 0.5, 0}, second[] = {0, 0.01, 0.02};
  VekMultiformAdaptedC2 op(scene.factory, scene.newest, &points, params, &arc);
  // Six conditions meet four control points, so the arc cannot fulfil them as it is and the result
  // needs more freedom than its input had.
  op.SetDerivativeConstraints(first, second, first, second);
  op.Run();
  const std::unique_ptr<VekFrFNurbsMultiForm> result(op.GetResult());
  const VekCurve* const curve = result->ConvertToNurbsCurve(scene.factory);
  for (const int end : {0, 1}) {
    VekMathPoint point;
    VekMathVector d1, d2;
    curve->Eval(curve->CreateParam(params[end]), VekCrvEvalCommand::EvalUpToSecondDerivative, &point, &d1, &d2);
    EXPECT_LT(point.DistanceTo(points[end]), 1e-8);
    EXPECT_LT((d1 - VekMathVector(first)).Norm() + (d2 - VekMathVector(second)).Norm(), 1e-8);
  }
}

TEST(MultiformAdaptedC2, OnePointMovesALongCurveWhole) {
  const Scene scene;
  // Breaks from 0 to 199 make a curve of 199 arcs, of which the one point given touches only the
  // neighbourhood of 17.
  std::vector<double> breaks(200);
  std::iota(breaks.begin(), breaks.end(), 0);
  const VekKnotVector knots = MakeKnots(5, breaks);
  VekMathSetOfPoints poles(knots.GetNumberOfControlPoints());
  for (int i = 0; i < poles.GetSize(); ++i) poles[i] = VekMathPoint(6 * i, 5 * std::sin(i), 0);
  const VekFrFNurbsMultiForm curve(poles, false, knots, 3, 1, nullptr, scene.factory->GetToleranceObject());
  const VekCurve* before = curve.ConvertToNurbsCurve(scene.factory);
  const double param = 17;
  const VekMathVector move(1, 2, -3);
  VekMathSetOfPoints point(1);
  point[0] = before->EvalPoint(before->CreateParam(param)) + move;
  VekMultiformAdaptedC2 op(scene.factory, scene.newest, &point, &param, &curve);
  op.Run();
  const std::unique_ptr<VekFrFNurbsMultiForm> result(op.GetResult());
  const VekCurve* after = result->ConvertToNurbsCurve(scene.factory);
  // Compares along the whole curve, also far from parameter 17. A change that stayed local, or
  // faded with distance, would fail at the ends.
  for (double t = 0; t < 199; t += 3.3)
    EXPECT_LT(after->EvalPoint(after->CreateParam(t)).DistanceTo(before->EvalPoint(before->CreateParam(t)) + move),
              1e-8);
}

}  // namespace
