// Curves that lie on a surface, wholly or in part: random p-curves of all kinds on surfaces of all kinds, searched as
// if nobody knew. PELMORA_LONG_RUN=100 tries that many of each pair and prints what was missed.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <memory>
#include <sstream>
#include <vector>

#include "MakeKnots.h"
#include "RandomCurves.h"
#include "RandomSurfaces.h"
#include "RunLength.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekError.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSurface.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSurCx2.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

// Counters for one pair of curve kind and support, summed over its runs. Check adds to them and
// does not reset them. The field failed counts both a thrown error and a piece without a p-curve,
// so it can outgrow tried.
struct Tally {
  int tried = 0, gaps = 0, apart = 0, failed = 0, pieces = 0, twice = 0;
};

// Runs the operator on one area of the surface, then walks over the pieces it tells and compares
// them with the curve itself. Findings go to the tally as numbers and to notes as text, and empty
// notes mean that nothing was found wrong. The curve must be a VekPCurve, because tellGap casts it
// to one without a test.
void Check(const TestModel& model, VekCurve* curve, VekSurface* surface, const VekSurLimits& area, Tally& tally,
           std::ostream& notes) {
  const double tolerance = model.factory->GetResolution();
  // By the oldest rules nobody asks whether the curve stands on this surface.
  VekIntersectionCrvSurCx2 op(model.factory, nullptr, curve, surface);
  // The operator is built without running it, so that the area can be set before Run computes the
  // result.
  op.SetSurfaceLimits(area);
  ++tally.tried;
  try {
    op.Run();
  } catch (const VekError::ThrowSmartPtr& error) {
    ++tally.failed;
    notes << "error " << error->GetMsgId() << ", " << error->GetParameter(1) << "\n";
    // A run that threw has no pieces to look at. Without this return the whole curve would be told
    // as a gap as well.
    return;
  }
  const VekCrvLimits all = curve->GetLimits();
  // The highest parameter covered so far. What lies between it and the start of the next piece is
  // a possible gap.
  double reached = all.GetLowParam();
  // Tells a gap between reached and the given parameter if enough of the curve there is over the
  // area. It walks in 100 equal steps of the parameter and adds up chords, so a stretch of
  // parameters that stays in one place has no length and is passed over.
  const auto tellGap = [&](double to) {
    // Counted in space, as some curves stand still at a pole, and where the curve is above the limits of the surface.
    double length = 0;
    VekMathPoint at = curve->EvalPoint(curve->CreateParam(reached));
    // The starting place is not tested, so the first of the hundred steps adds no length. A gap
    // that is inside throughout is measured about one hundredth short.
    bool wasInside = false;
    constexpr int kSteps = 100;
    for (int i = 1; i <= kSteps; ++i) {
      const VekCrvParam w = curve->CreateParam(reached + i * (to - reached) / kSteps);
      const VekMathPoint next = curve->EvalPoint(w);
      VekSurParam place;
      static_cast<const VekPCurve*>(curve)->GetSurParam(w, place);
      const bool isInside = area.IsContaining(place);
      // A chord counts if both of its ends are inside. The step on which the curve enters or
      // leaves the area is dropped.
      if (wasInside && isInside) length += at.DistanceTo(next);
      wasInside = isInside;
      at = next;
    }
    // Pieces that meet or overlap give a parameter that is not beyond reached, and are no gap.
    // Ends may also miss each other by a little: with a resolution of 0.001, up to 0.004 of
    // missing length is let pass.
    if (!(to > reached) || length <= 4 * tolerance) return;
    ++tally.gaps;
    notes << "nothing from " << reached << " to " << to << "\n";
  };
  std::vector<std::vector<double>> starts;
  while (op.NextCurve()) {
    ++tally.pieces;
    std::vector<double> start3(3);
    op.GetSetOfPoints()->GetPoint(0, start3.data());
    // A new piece is compared with the starts of the earlier ones in the first three coordinates
    // of its first point. They must agree within the tolerance in each of the three to count as
    // the same. One count is added per match, so three pieces with one start give 1 + 2 = 3.
    for (const std::vector<double>& known : starts) {
      double way = 0;
      for (size_t k = 0; k < 3; ++k) way = std::max(way, std::fabs(known[k] - start3[k]));
      if (way > tolerance) continue;
      ++tally.twice;
      notes << "twice from " << start3[0] << "\n";
    }
    starts.push_back(start3);
    VekCrvParam start, end;
    op.GetCurveBoundaries(start, end);
    tellGap(start.GetParam());
    // The maximum keeps a piece within an earlier one from moving the mark back. After pieces from
    // 0 to 5 and from 2 to 3, the next gap is still looked for from 5.
    reached = std::max(reached, end.GetParam());
    const VekPCurve* const pcurve = op.GetPCurve();
    if (!pcurve) {
      ++tally.failed, notes << "no p-curve\n";
      // The mark has already moved past this piece, so it is counted as failed but not as a gap
      // too.
      continue;
    }
    const VekCrvLimits limits = pcurve->GetLimits();
    double worst = 0;
    for (int i = 0; i <= 50; ++i) {
      VekCrvParam on, w;
      // Both curves are evaluated at the same fraction of their own range, in 51 places. So the
      // p-curve must keep pace with the curve: one with the right trace but another speed is
      // counted as apart.
      on.SetParam(i / 50.0, limits), w.SetParam(i / 50.0, start, end);
      worst = std::max(worst, pcurve->EvalPoint(on).DistanceTo(curve->EvalPoint(w)));
    }
    // A tenth more than the resolution is allowed, so that a p-curve that uses up its tolerance is
    // not counted for rounding.
    if (worst <= 1.1 * tolerance) continue;
    ++tally.apart;
    notes << "p-curve from " << start.GetParam() << " to " << end.GetParam() << " leaves the curve by " << worst
          << "\n";
  }
  // The rest behind the last piece. When no piece was told, reached is still the low end and this
  // looks at the whole curve.
  tellGap(all.GetHighParam());
}

// The middle of the surface: many curves only dip into it.
VekSurLimits GetMiddle(const VekSurface& surface) {
  double low[2], high[2];
  surface.GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  for (int k = 0; k < 2; ++k) {
    // Taken before either end moves, so that both cuts are measured on the full width.
    const double width = high[k] - low[k];
    low[k] += 0.3 * width, high[k] -= 0.25 * width;
  }
  return VekSurLimits(low[0], low[1], high[0], high[1], surface.GetParamReference());
}

}  // namespace

// Goes through the pairs of support and curve kind, with n random examples of each, searched once
// on the full surface and once on its middle. RunLength(0) == 0 tells the normal run, in which
// notes make the test fail. In a long run they are printed, and a table of the tallies follows.
TEST(CurveSurfaceShared, FindsCurvesThatLieOnTheSurface) {
  const int n = RunLength(1);
  std::map<std::string, Tally> rows;
  int rank = 0;
  for (const std::string& support : RandomSurfaces::Kinds())
    for (const std::string& kind : RandomCurves::OnSurfaceKinds()) {
      const std::string name = kind + " on " + support;
      // Counted before the filter, as scale and seed come from it. A pair that is run alone then
      // gets the same shapes as in a run of all pairs.
      ++rank;
      if (!IsWanted(name)) continue;
      const double scales[] = {1, 1e-3, 1e3};
      // Three neighbouring pairs get three scales: rank 1 takes 1e-3, rank 2 takes 1e3 and rank 3
      // takes 1.
      const double scale = scales[rank % 3];
      TestModel model(scale);
      // The number of tries is part of the seed: rank 2 gives 63 with n = 1 and 162 with n = 100.
      // To see an example of a long run again, the same n is needed. The curves take the next
      // seed, so that they do not draw the same numbers as the surfaces.
      const unsigned seed = static_cast<unsigned>(n + 31 * rank);
      RandomSurfaces surfaces(model.factory, seed, 100 * scale);
      RandomCurves curves(model.factory, seed + 1, 100 * scale);
      for (int i = 0; i < n; ++i) {
        // Both generators go on from where the last turn left them, so example i depends on the
        // ones before it.
        VekSurface* surface = surfaces.Make(support);
        VekCurve* curve = curves.MakeOn(kind, surface);
        std::ostringstream notes;
        notes.precision(12);
        // Two calls with one tally, so tried grows by two per example. The row is created here on
        // first use, and pairs that were filtered out have none in the table.
        Check(model, curve, surface, surface->GetLimits(), rows[name], notes);
        Check(model, curve, surface, GetMiddle(*surface), rows[name], notes);
        if (notes.str().empty()) continue;
        if (RunLength(0) == 0) ADD_FAILURE() << name << "\n" << notes.str();
        // Printed in either kind of run, with the index i that is needed to make the example
        // again.
        std::printf("%s %d: %s", name.c_str(), i, notes.str().c_str());
      }
    }
  if (RunLength(0) == 0) return;
  std::printf("%-34s %6s %6s %6s %6s %6s %6s\n", "pair", "tried", "pieces", "gaps", "apart", "failed", "twice");
  for (const auto& [name, t] : rows)
    std::printf("%-34s %6d %6d %6d %6d %6d %6d\n", name.c_str(), t.tried, t.pieces, t.gaps, t.apart, t.failed, t.twice);
}

// The foot goes over a border and comes back by a pole, and a walk along one sheet joins another one.
TEST(CurveSurfaceShared, TellsNothingTwiceAtPolesAndFolds) {
  // Scale, seed and rank together name one random example. Here rank is its index in the sequence
  // of that seed, counted from 0, and not the number of the pair.
  const struct {
    const char *kind, *support;
    double scale;
    unsigned seed;
    int rank;
  } cases[] = {{"p-spline", "sphere", 1e-3, 707, 14}, {"p-NURBS", "offset NURBS", 1e3, 3342, 2}};
  for (const auto& c : cases) {
    TestModel model(c.scale);
    RandomSurfaces surfaces(model.factory, c.seed, 100 * c.scale);
    RandomCurves curves(model.factory, c.seed + 1, 100 * c.scale);
    VekSurface* surface = nullptr;
    VekCurve* curve = nullptr;
    // The generators can reach an example only through those before it. For rank 14, fifteen
    // surfaces and curves are made in turn, and the last ones are kept.
    for (int i = 0; i <= c.rank; ++i) surface = surfaces.Make(c.support), curve = curves.MakeOn(c.kind, surface);
    Tally tally;
    std::ostringstream notes;
    Check(model, curve, surface, surface->GetLimits(), tally, notes);
    // Empty notes cover more than the repeated pieces: gaps, p-curves that leave the curve, and
    // errors would write to them as well.
    EXPECT_EQ(notes.str(), "") << c.kind << " on " << c.support;
  }
}

// At a pole the foot has no longitude of its own. Other upright circles pass beside the poles.
TEST(CurveSurfaceShared, UprightCirclesLieOnTheBall) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // The third direction of the axis is y, so the poles are at (0, 10, 0) and (0, -10, 0). The
  // circle in the plane x = 0 goes through both.
  VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(VekMathPoint(), -x, z, y), 10);
  for (const double beside : {0., 6., -8.}) {
    SCOPED_TRACE(beside);
    // The plane x = beside cuts the ball in this circle: 6 beside the centre gives a radius of 8,
    // and -8 gives 6.
    const double radius = std::sqrt(100 - beside * beside);
    const VekCurve* const circle = m.factory->CreateCircle(radius, VekMathPlane(VekMathPoint(beside, 0, 0), y, z));
    const std::unique_ptr<VekIntersectionCrvSur> op(
        VekCreateIntersection(m.factory, m.newest, circle, ball, VekSkillRunNow));
    // Summed over the pieces, so the circle may be told in several parts, but a part that is
    // missing or told twice changes the sum.
    double length = 0;
    while (op->NextCurve()) {
      const VekPCurve* const on = op->GetPCurve();
      VekMathPoint last = on->EvalPoint(on->GetLimits().GetLow());
      // Chords are shorter than the arc. For a full circle of radius 10 in 1000 steps that makes
      // about 1e-4, which leaves room in the 1e-3 allowed below.
      constexpr int kSteps = 1000;
      for (int i = 1; i <= kSteps; ++i) {
        VekCrvParam at;
        at.SetParam(static_cast<double>(i) / kSteps, on->GetLimits());
        const VekMathPoint place = on->EvalPoint(at);
        // The piece has to stay in the plane of the circle. A detour round a pole would show here
        // even where it hardly changes the length.
        ASSERT_NEAR(place.GetX(), beside, m.factory->GetResolution());
        length += place.DistanceTo(last), last = place;
      }
    }
    EXPECT_NEAR(length, Vek2PI * radius, 1e-3);
  }
}

// At the pole of a NURBS ball rounding leaves a tangent along the circles of latitude, by which a walk went on over it.
TEST(CurveSurfaceShared, UprightCirclesEndAtThePolesOfANurbsBall) {
  const TestModel m;
  constexpr double kRadius = 5;
  // Double inner knots at degree 2 join arcs of a quarter turn: four around need 9 poles, and two
  // upwards need 5.
  const VekKnotVector around = MakeKnots(2, {0, 0.25, 0.5, 0.75, 1}, {2, 2, 2}),
                      upwards = MakeKnots(2, {0, 0.5, 1}, {2});
  for (const VekMathPoint& centre : {VekMathPoint(8, 0, 0), VekMathPoint(30, 0, 0), VekMathPoint(30, 0, 30)}) {
    SCOPED_TRACE(testing::Message() << centre[0] << ", " << centre[2]);
    VekMathGridOfPoints poles(9, 5);
    std::vector<double> weights;
    for (int j = 0; j < 5; ++j)
      for (int i = 0; i < 9; ++i) {
        // Rows 0 and 4 shrink to a point, the poles of the ball. In the other rows the odd places
        // are corners of the square around the circle, further out by the root of 2.
        const double angle = i * VekPI / 4, out = j % 4 == 0 ? 0 : kRadius * (i % 2 ? std::sqrt(2.) : 1);
        // The clamp gives the five rows the heights -5, -5, 0, 5 and 5 about the centre, which are
        // the corners of the half square around a meridian.
        poles(i, j) =
            centre + VekMathVector(out * std::cos(angle), out * std::sin(angle), kRadius * std::clamp(j - 2, -1, 1));
        // A corner pole has the weight of the cosine of 45 degrees in its direction, and where
        // both i and j are odd the product is 0.5. The index i runs fastest, as the order of the
        // list has to match the grid.
        weights.push_back((i % 2 ? std::sqrt(0.5) : 1) * (j % 2 ? std::sqrt(0.5) : 1));
      }
    const VekSurface* const ball = m.factory->CreateNurbsSurface(around, upwards, 1, poles, weights.data());
    // It stands in the plane of x and z through the centre, so it consists of two meridians half a
    // turn apart. One of them is at angle 0, where the surface begins and ends.
    const VekCurve* const circle =
        m.factory->CreateCircle(kRadius, VekMathPlane(centre, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
    const std::unique_ptr<VekIntersectionCrvSur> op(
        VekCreateIntersection(m.factory, m.newest, circle, ball, VekSkillRunNow));
    double length = 0;
    // The length is taken from the p-curves themselves. The operator that measures one is owned by
    // a temporary pointer and released before the next piece.
    while (op->NextCurve())
      length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetPCurve()))->GetLength();
    EXPECT_NEAR(length, 1.5 * Vek2PI * kRadius, 1e-3);  // the half on the seam is told on either side
  }
}

// The foot of a line that passes beside the tip turns round it at once.
TEST(CurveSurfaceShared, RulingsLieOnAConeUpToItsTip) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // The tip is at the origin and the rulings go from 0 to 20, so there is a cone on the upper side
  // only.
  VekSurface* const cone = m.factory->CreateCone(VekMathAxis(VekMathPoint(), x, y, z), 0, 1, 0, Vek2PI, 0, 20);
  // The ruling is a unit vector at 1 radian above the base plane, and aside is at right angles to
  // it, along the circles of the cone. A shift by aside therefore moves the line past the tip
  // without changing its direction.
  const VekMathVector ruling = (x * 0.6 + y * 0.8) * std::cos(1) + z * std::sin(1), aside = x * 0.8 - y * 0.6;
  for (const double away : {0., 1e-6, 1e-5, 1e-4, 9e-4}) {
    SCOPED_TRACE(away);
    const VekMathPoint tip = VekMathPoint() + aside * away;
    const std::unique_ptr<VekIntersectionCrvSur> op(VekCreateIntersection(
        m.factory, m.newest, m.factory->CreateLine(tip - ruling * 15, tip + ruling * 15), cone, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    // The line reaches 15 to either side of the tip, and the cone has just the upper half: one
    // piece about 15 long is right, and a separate contact at the tip is not.
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    // The boundaries belong to the piece that NextCurve has stepped to, so it must be called first
    // even when there is just one.
    op->NextCurve();
    EXPECT_NEAR(op->GetCurveBoundaries().GetHighParam() - op->GetCurveBoundaries().GetLowParam(), 15, 0.002);
  }
}

// Beside the tip, the foot turns round the cone within a hair.
TEST(CurveSurfaceShared, PCurvesOfRulingsThatPassATipStayOnThem) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const cone = m.factory->CreateCone(VekMathAxis(VekMathPoint(), x, y, z), 0, 1, 0, Vek2PI, 0, 20);
  for (int i = 0; i < 24; ++i) {
    SCOPED_TRACE(i);
    // Steps of 15 degrees, started at 0.13 so that no ruling falls on the seam of the cone at
    // angle 0.
    const double angle = 0.13 + i * VekPI / 12;
    const VekMathVector out = x * std::cos(angle) + y * std::sin(angle),
                        aside = x * std::sin(angle) - y * std::cos(angle);
    const VekMathVector ruling = out * std::cos(1) + z * std::sin(1);
    const VekMathPoint tip = VekMathPoint() + aside * 1e-7;
    const std::unique_ptr<VekIntersectionCrvSur> op(VekCreateIntersection(
        m.factory, m.newest, m.factory->CreateLine(tip - ruling * 15, tip + ruling * 15), cone, VekSkillRunNow));
    ASSERT_TRUE(op->NextCurve());
    const VekPCurve* const image = op->GetPCurve();
    const VekCrvLimits limits = image->GetLimits();
    for (int k = 0; k <= 100; ++k) {
      const double w = limits.GetLowParam() + k * (limits.GetHighParam() - limits.GetLowParam()) / 100;
      // The ruling has length 1, so the norm of this product is the distance of the place from the
      // line.
      EXPECT_LT(((image->EvalPoint(image->CreateParam(w)) - tip) ^ ruling).Norm(), 1e-3) << w;
    }
  }
}

// Beside the pole of a dome three metres wide, rounding bends a longitude by whole turns.
TEST(CurveSurfaceShared, PCurvesOfMeridiansStayOnThemUpToThePoleOfALargeDome) {
  const TestModel m;
  // Makes a cubic whose poles are given as radius and height, turned about the z axis. The profile
  // of the dome and the curves laid on it come from the same poles, so they differ by rounding at
  // most. It starts level at height 1000 on the axis and ends upright at radius 1500.
  const auto makeMeridian = [&](double angle) {
    constexpr double kPoles[][2] = {{0, 1000}, {500, 1000}, {1500, 500}, {1500, 0}};
    VekMathSetOfPoints poles(4);
    for (int k = 0; k < 4; ++k)
      poles.Set(k, VekMathPoint(kPoles[k][0] * std::cos(angle), kPoles[k][0] * std::sin(angle), kPoles[k][1]));
    return m.factory->CreateNurbsCurve(MakeKnots(3, {0, 1}), 0, poles, nullptr);
  };
  VekCurve* const profile = makeMeridian(0);
  VekSurface* const dome = m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  // The angles go from 0.1 to 6.2, just short of a full turn, so no curve runs along the seam at
  // 0.
  for (int i = 1; i < 63; ++i) {
    SCOPED_TRACE(i);
    const double angle = 0.1 * i;
    const std::unique_ptr<VekIntersectionCrvSur> op(
        VekCreateIntersection(m.factory, m.newest, makeMeridian(angle), dome, VekSkillRunNow));
    ASSERT_TRUE(op->NextCurve());
    const VekPCurve* const image = op->GetPCurve();
    for (int k = 0; k <= 20; ++k) {
      VekCrvParam w;
      w.SetParam(k / 20., image->GetLimits());
      const VekMathPoint place = image->EvalPoint(w);
      // The distance from the upright plane through the axis at this angle. For a place at radius
      // r on the meridian both products are r * cos * sin, and the difference is zero.
      EXPECT_LT(std::fabs(place[1] * std::cos(angle) - place[0] * std::sin(angle)), 1e-3) << k;
    }
  }
}

// A disc has no normal where two of its four sides meet: there its parameters run off with the root of the way.
TEST(CurveSurfaceShared, PCurvesFollowLinesFromTheCornersOfADisc) {
  const TestModel m;
  const double half = std::sqrt(0.5);
  const VekMathPoint centre(20, 10, 5);
  for (int i = 0; i < 20; ++i) {
    SCOPED_TRACE(i);
    const double turn = 0.3 * i;
    const VekMathVector x(std::cos(turn), std::sin(turn), 0), y(-std::sin(turn), std::cos(turn), 0);
    VekMathGridOfPoints poles(3, 3);
    std::vector<double> weights;
    for (int b : {-1, 0, 1})
      for (int a : {-1, 0, 1}) {
        // The corner poles come to lie 10 from the centre, as (7.07, 7.07), and the middles of the
        // sides 14.14 from it, where the tangents at two corners meet. With the weights below each
        // side is a quarter of a circle of radius 10.
        poles(a + 1, b + 1) = centre + (a * x + b * y) * (a && b ? 10 * half : 20 * half);
        // The weight is 1 for the corners and the centre, where a and b are both zero or both not,
        // and the root of one half for the middles of the sides.
        weights.push_back((a == 0) == (b == 0) ? 1 : half);
      }
    const VekSurface* const disc =
        m.factory->CreateNurbsSurface(MakeKnots(2, {0, 1}), MakeKnots(2, {0, 1}), 1, poles, weights.data());
    // Turned by 45 degrees against the poles, so that the line runs from one corner through the
    // centre to the opposite one.
    const VekMathVector along(std::cos(turn + VekPI / 4), std::sin(turn + VekPI / 4), 0);
    const VekCurve* const line = m.factory->CreateLine(centre + 10 * along, centre - 10 * along);
    const std::unique_ptr<VekIntersectionCrvSur> op(
        VekCreateIntersection(m.factory, m.newest, line, disc, VekSkillRunNow));
    ASSERT_TRUE(op->NextCurve());
    const VekPCurve* const image = op->GetPCurve();
    // The places crowd towards both ends, from 1e-8 off a corner on in steps that grow by half.
    // The line is 20 long and its parameter is the way from its start, so at w the image has to be
    // at 10 - w from the centre.
    for (double way = 1e-8; way < 20; way *= 1.5)
      for (const double w : {way, 20 - way})
        EXPECT_LT(image->EvalPoint(image->CreateParam(w)).DistanceTo(centre + (10 - w) * along), 1e-3) << w;
  }
}

// Several walks pass a tip within the resolution, and tell of one contact.
TEST(CurveSurfaceShared, LinesBesideADoubleTipAreToldOnce) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // The rulings go from -20 to 20, so two cones meet in the tip and a line of 15 to either side
  // can lie on both.
  VekSurface* const cone = m.factory->CreateCone(VekMathAxis(VekMathPoint(), x, y, z), 0, 1, 0, Vek2PI, -20, 20);
  const VekMathVector ruling = (x * 0.6 + y * 0.8) * std::cos(1) + z * std::sin(1), aside = x * 0.8 - y * 0.6,
                      up = ruling ^ aside;
  for (int i = 0; i < 16; ++i)
    for (const double away : {3e-4, 7e-4, 9e-4, 1.2e-3}) {
      SCOPED_TRACE(testing::Message() << i << ", " << away);
      const double angle = i * VekPI / 8;
      // The middle goes round the tip on a small circle at right angles to the ruling: with i = 0
      // it is shifted along the cone, and with i = 4 square to it.
      const VekMathPoint middle = VekMathPoint() + (aside * std::cos(angle) + up * std::sin(angle)) * away;
      const std::unique_ptr<VekIntersectionCrvSur> op(
          VekCreateIntersection(m.factory, m.newest, m.factory->CreateLine(middle - ruling * 15, middle + ruling * 15),
                                cone, VekSkillRunNow));
      const int found = op->GetNumberOfCurves() + op->GetNumberOfPoints();
      // At 1.2e-3 the line passes the tip farther away than 1e-3, and one or two contacts are both
      // accepted. Nearer than that it has to be a single one.
      EXPECT_TRUE(found == 1 || (found == 2 && away > 1e-3)) << found;
      if (away > 1e-3) continue;
      ASSERT_TRUE(op->NextCurve());
      const VekCrvLimits on = op->GetCurveBoundaries();
      EXPECT_NEAR(on.GetHighParam() - on.GetLowParam(), 30, 1e-9);  // the whole line
    }
}

// The axis of a turned part pierces it wherever the profile crosses the axis, also inside a segment.
TEST(CurveSurfaceShared, AnAxisPiercesEveryTip) {
  struct Place {
    double radius, height;
  };
  // A negative radius is a place across the axis. The tips are where the sides reach radius 0:
  // from (1, 5) to (-3, 12) that is after a quarter of the side, at 5 + 7 / 4 = 6.75. A corner
  // that touches the axis, as (0, 16), counts as well.
  const struct {
    std::vector<Place> corners;
    std::vector<double> tips;
  } cases[] = {{{{0, 2}, {1, 5}, {-3, 12}, {3, 20}}, {2, 6.75, 16}},
               {{{1, 0}, {5, 6}, {0, 10}, {-3, 17}, {-2, 23}, {-3, 31}, {1, 36}}, {10, 34.75}},
               {{{3, 2}, {2, 4}, {3, 11}, {0, 16}, {1, 24}, {8, 29}}, {16}},
               {{{4, 2}, {2, 6}, {-2, 10}, {6, 19}, {2, 23}}, {8, 12.25}}};
  const TestModel m;
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(0, 0, -20), VekMathPoint(0, 0, 60));
  for (const auto& c : cases) {
    std::vector<double> knots;
    VekMathSetOfPoints poles(static_cast<int>(c.corners.size()));
    for (size_t i = 0; i < c.corners.size(); ++i)
      knots.push_back(10. * i), poles.Set(int(i), VekMathPoint(c.corners[i].radius, 0, c.corners[i].height));
    VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, poles, nullptr);
    VekSurface* const part =
        m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
    const std::unique_ptr<VekIntersectionCrvSur> op(
        VekCreateIntersection(m.factory, m.newest, line, part, VekSkillRunNow));
    std::vector<double> tips;
    // BeginningPoint has to come before the first NextPoint. The heights are compared in the order
    // in which the points are told, so they must come upwards along the line.
    for (op->BeginningPoint(); op->NextPoint();) tips.push_back(line->EvalPoint(op->GetCurveParam()).GetZ());
    ASSERT_EQ(tips.size(), c.tips.size());
    for (size_t i = 0; i < tips.size(); ++i) EXPECT_NEAR(tips[i], c.tips[i], 1e-3);
  }
}

// A half section may be closed along the axis. That side is a line: another one in the axis has it in common with the
// part, and what crosses it does so in one point, wherever the part stands.
TEST(CurveSurfaceShared, SidesOfAProfileOnTheAxisAreLines) {
  struct Place {
    double radius, height;
  };
  // The heights low and high bound the side that lies on the axis, and across is the number of
  // points on a level line at height 5. The first profile is met on the axis only. The rectangle
  // is met there and on its outer wall at radius 5 on either side, which makes 3.
  const struct {
    std::vector<Place> corners;
    double low, high;
    int across;
  } cases[] = {{{{5, 0}, {0, 1}, {0, 10}}, 1, 10, 1}, {{{0, 0}, {5, 0}, {5, 10}, {0, 10}, {0, 0}}, 0, 10, 3}};
  const TestModel m;
  const VekMathAxis frames[] = {VekMathAxis(),
                                VekMathAxis(VekMathPoint(-3000, 2500, 10), VekMathVector(0.8, -0.6, 0),
                                            VekMathVector(-0.48, -0.64, 0.6), VekMathVector(-0.36, -0.48, -0.8))};
  for (const auto& c : cases)
    for (const VekMathAxis& frame : frames) {
      const VekMathPoint origin = frame.GetOrigin();
      const VekMathVector x = frame.GetFirstDirection(), up = frame.GetThirdDirection();
      std::vector<double> knots;
      VekMathSetOfPoints poles(static_cast<int>(c.corners.size()));
      // The corners are set in the frame of the part, so the second frame moves and tilts the
      // profile, the axis and the lines together.
      for (size_t i = 0; i < c.corners.size(); ++i)
        knots.push_back(0.25 * i), poles.Set(int(i), origin + x * c.corners[i].radius + up * c.corners[i].height);
      VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, poles, nullptr);
      // Turned by half a turn from x to -x. The line across runs along x, so it meets the two
      // borders of the part.
      VekSurface* const part = m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), frame, 0, VekPI);
      VekCurve* const along = m.factory->CreateLine(origin - up * 20, origin + up * 20);
      std::unique_ptr<VekIntersectionCrvSur> op(
          VekCreateIntersection(m.factory, m.newest, along, part, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      ASSERT_EQ(op->GetNumberOfCurves(), 1);
      op->NextCurve();
      const VekCrvLimits shared = op->GetCurveBoundaries();
      // The product with up is the height above the origin of the frame, which is comparable in
      // both frames.
      EXPECT_NEAR((along->EvalPoint(shared.GetLow()) - origin) * up, c.low, 1e-6);
      EXPECT_NEAR((along->EvalPoint(shared.GetHigh()) - origin) * up, c.high, 1e-6);
      VekCurve* const across = m.factory->CreateLine(origin + up * 5 - x * 20, origin + up * 5 + x * 20);
      op.reset(VekCreateIntersection(m.factory, m.newest, across, part, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), c.across);
    }
}

// A smooth sheet is level between two of its knots, and a line lies on it just there, however the model stands.
TEST(CurveSurfaceShared, ALineLiesOnTheWholeLevelPartOfASheet) {
  const TestModel m;
  const VekMathVector frames[][3] = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
                                     {{0.36, 0.48, 0.8}, {0.8, -0.6, 0}, {0.48, 0.64, -0.6}},
                                     {{-0.64, 0.48, 0.6}, {0.6, 0.8, 0}, {-0.48, 0.36, -0.8}}};
  for (const auto& [x, y, z] : frames)
    for (const double height : {1., -1.}) {
      const VekMathPoint corner = VekMathPoint(500, -300, 70);
      VekMathSetOfPoints poles(6);
      // Poles 1 and 5 stand out of the plane, and 2, 3 and 4 are in it. At degree 2 a span depends
      // on three poles, so the sheet is level between the knots 2 and 3, where x goes from 5 to 7.
      for (int i = 0; i < 6; ++i) poles[i] = corner + 2. * i * x + (i == 1 || i == 5 ? height : 0.) * y;
      VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(2, {0, 1, 2, 3, 4}), 0, poles, nullptr);
      VekSurface* const sheet =
          m.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(z), -2, 5);
      VekCurve* const line = m.factory->CreateLine(corner + z * -1, corner + 10. * x + 3. * z);
      const std::unique_ptr<VekIntersectionCrvSur> op(
          VekCreateIntersection(m.factory, m.newest, line, sheet, VekSkillRunNow));
      ASSERT_TRUE(op->NextCurve());
      VekCrvParam ends[2];
      op->GetCurveBoundaries(ends[0], ends[1]);
      // Before the knot the sheet rises with half the square of the parameter, so a line would
      // stay within 0.001 of it for about 0.045 more, or 0.09 in x. The ends have to be at the
      // knots and not at those places.
      for (const int end : {0, 1})
        EXPECT_NEAR((line->EvalPoint(ends[end]) - profile->EvalPoint(profile->CreateParam(2 + end))) * x, 0, 1e-3);
    }
}

// Lines on a level part of a folded sheet leave it at the bend, however flat that is, and may come back to another
// part. Typed with few decimals, they are tilted by less than the resolution.
TEST(CurveSurfaceShared, LinesLeaveFoldedSheetsAtTheirBends) {
  const TestModel m;
  using Profile = std::vector<std::array<double, 2>>;
  // The profile is given as x and z, and the line runs at height 0 between from and to. In ends,
  // two neighbouring numbers bound one piece in x: on the hat the line lies on the brim from 10 to
  // 20 and again from 80 to 100.
  const struct {
    const char* name;
    Profile profile;
    double from, to;
    std::vector<double> ends;
  } cases[] = {{"an angle iron", {{0, 0}, {60, 0}, {60, 60}}, 30, 70, {30, 60}},
               {"a slight fall", {{0, 0}, {60, 0}, {360, 6}}, 30, 160, {30, 60}},
               {"a hat", {{0, 0}, {20, 0}, {20, 20}, {80, 20}, {80, 0}, {100, 0}}, 10, 200, {10, 20, 80, 100}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::vector<double> knots;
    VekMathGridOfPoints poles(static_cast<int>(c.profile.size()), 2);
    for (const auto& [x, z] : c.profile) {
      // The index is read before the knot is added, so knots and poles keep in step: corner i has
      // the parameter i.
      const int i = static_cast<int>(knots.size());
      poles(i, 0) = VekMathPoint(x, 0, z), poles(i, 1) = VekMathPoint(x, 100, z);
      knots.push_back(i);
    }
    VekSurface* const sheet =
        m.factory->CreateNurbsSurface(MakeKnots(1, knots), MakeKnots(1, {0, 100}), 0, poles, nullptr);
    // The line lies above the sheet, below it, or passes through it on the way. The heights stay
    // within 1e-5, and even a crossing must not be told as a point of its own.
    for (const auto& [start, end] : std::vector<std::array<double, 2>>{
             {0, 0}, {1e-9, -1e-9}, {1e-5, 8e-6}, {-8e-6, -1e-5}, {8e-6, -1e-5}, {-1e-5, 5e-6}}) {
      SCOPED_TRACE(testing::Message() << "from height " << start << " to " << end);
      VekLine* const line = m.factory->CreateLine(VekMathPoint(c.from, 50, start), VekMathPoint(c.to, 50, end));
      const std::unique_ptr<VekIntersectionCrvSur> op(
          VekCreateIntersection(m.factory, m.newest, line, sheet, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      ASSERT_EQ(op->GetNumberOfCurves(), static_cast<int>(c.ends.size()) / 2);
      // Two numbers in ends belong to a piece. The count was asserted before, so the index stays
      // within the list.
      for (size_t i = 0; op->NextCurve(); i += 2) {
        const VekCrvLimits on = op->GetCurveBoundaries();
        // The parameter of the line is its length from the start, and the tilt changes it by much
        // less than 1e-5. On the slight fall, 6 in 300, the line is still within 0.001 of the
        // sheet 0.05 past the bend, so an end by distance alone would not pass.
        EXPECT_NEAR(c.from + on.GetLowParam(), c.ends[i], 1e-5);
        EXPECT_NEAR(c.from + on.GetHighParam(), c.ends[i + 1], 1e-5);
      }
    }
  }
}

// Whichever of its walls comes first, and however a line slants over the bend.
TEST(CurveSurfaceShared, LinesOnAnAngleIronEndAtItsBend) {
  const TestModel m;
  constexpr double kProfile[][2] = {{0, 0}, {60, 0}, {60, 60}};
  for (const bool isReversed : {false, true})
    for (int i = 0; i < 40; ++i) {
      SCOPED_TRACE(testing::Message() << isReversed << ", " << i);
      // A different frame for each i. The third coordinate of 0.5 keeps both vectors from being
      // zero before they are normalized, and y is made at right angles to x, so x ^ y is a unit
      // vector too.
      VekMathVector x(std::sin(i), std::cos(2 * i), 0.5), y = x ^ VekMathVector(1, 0, 0);
      x.Normalize(), y.Normalize();
      VekMathGridOfPoints poles(3, 2);
      for (int k = 0; k < 3; ++k) {
        // Reversed, the upright wall comes first in the parameters. Both walls are 60 wide, so the
        // knots fit either order.
        const auto& [a, b] = kProfile[isReversed ? 2 - k : k];
        for (const int j : {0, 1}) poles(k, j) = VekMathPoint(500, -300, 200) + a * x + b * y + 90 * j * (x ^ y);
      }
      VekSurface* const iron =
          m.factory->CreateNurbsSurface(MakeKnots(1, {0, 60, 120}), MakeKnots(1, {0, 90}), 0, poles, nullptr);
      // The slant grows with i up to 0.78 sideways for 1 forwards. The line starts at 20 and the
      // bend is at 60, so it leaves after 40 forwards, which is 40 * way.Norm() along it: 40 for i
      // = 0 and about 50.7 for i = 39.
      const VekMathVector way = x + 0.02 * i * (x ^ y);
      const VekMathPoint start = VekMathPoint(500, -300, 200) + 20 * x + 10 * (x ^ y);
      const std::unique_ptr<VekIntersectionCrvSur> op(VekCreateIntersection(
          m.factory, m.newest, m.factory->CreateLine(start, start + 70 * way), iron, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      ASSERT_EQ(op->GetNumberOfCurves(), 1);
      op->NextCurve();
      EXPECT_NEAR(op->GetCurveBoundaries().GetHighParam(), 40 * way.Norm(), 1e-8);
    }
}

// From end to end, however sharp the bends are that both have, and wherever the sheet stands; also when it lies beside
// the sheet by less than the resolution.
TEST(CurveSurfaceShared, ACurveOfAFoldedSheetLiesOnIt) {
  const TestModel m;
  constexpr double kProfile[][2] = {{0, 0}, {33, 9}, {45, -40}, {81, 5}, {113, 0}};
  // The knots are the first coordinates of the corners, not lengths along the sides. Sheet and
  // polygon share them, and so the whole polygon goes from 0 to 113.
  const std::vector<double> knots = {0, 33, 45, 81, 113};
  for (const double away : {0., 1e-7, 3e-4})
    for (int i = 0; i < 40; ++i) {
      SCOPED_TRACE(testing::Message() << away << ", " << i);
      VekMathVector x(std::sin(i), std::cos(2 * i), 0.5), y = x ^ VekMathVector(1, 0, 0);
      x.Normalize(), y.Normalize();
      VekMathGridOfPoints poles(5, 2);
      std::vector<VekMathPoint> corners;
      for (int k = 0; k < 5; ++k) {
        poles(k, 0) = VekMathPoint() + kProfile[k][0] * x + kProfile[k][1] * y,
                 poles(k, 1) = poles(k, 0) + 90 * (x ^ y);
        // The polygon keeps its place between the borders, at 30 to 69 of 90, and is shifted by
        // away in the plane of the profile. The direction of the shift turns with i, so the
        // polygon lies on either side of the walls.
        corners.push_back(poles(k, 0) + (30 + i) * (x ^ y) + away * (std::cos(i) * x + std::sin(i) * y));
      }
      VekSurface* const sheet =
          m.factory->CreateNurbsSurface(MakeKnots(1, knots), MakeKnots(1, {0, 90}), 0, poles, nullptr);
      VekCurve* const polygon =
          m.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, VekMathSetOfPoints(corners.data(), 5), nullptr);
      const std::unique_ptr<VekIntersectionCrvSur> op(
          VekCreateIntersection(m.factory, m.newest, polygon, sheet, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      ASSERT_EQ(op->GetNumberOfCurves(), 1);
      op->NextCurve();
      EXPECT_NEAR(op->GetCurveBoundaries().GetLowParam(), 0, 1e-9);
      EXPECT_NEAR(op->GetCurveBoundaries().GetHighParam(), 113, 1e-9);
    }
}

// The upper edge of a table top's wall lies in the top. What is drawn on from there, as an inlay beside the edge, needs
// the sides as they are up to the corners.
TEST(CurveSurfaceShared, ACurveTurnsAtItsCornersOnly) {
  const TestModel m;
  VekPlane* const top = m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 0), VekMathVector(0, 0, 1)));
  // Three arcs of degree 2 that share their end poles. The first is straight from (0, 0) to (1200,
  // 0), and at 1200 the outline turns by a right angle. The double knots at 0.2 and 0.45 are what
  // allows it to change direction there.
  const VekMathPoint poles[] = {{0, 0, 0},       {600, 0, 0},    {1200, 0, 0}, {1200, -60, 0},
                                {1160, -200, 0}, {600, -400, 0}, {0, -160, 0}};
  const std::vector<double> corners = {0, 0.2, 0.45, 1};
  VekCurve* const outline =
      m.factory->CreateNurbsCurve(MakeKnots(2, corners, {2, 2}), 0, VekMathSetOfPoints(poles, 7), nullptr);
  VekSurface* const wall =
      m.factory->CreateTabulatedCylinder(outline, outline->GetLimits(), VekMathDirection(0, 0, 1), -25, 0);
  // The border of the wall at height 0, which is the outline again but given as a p-curve on the
  // wall. Both must give the same result on the top.
  VekCurve* const edge = m.factory->CreatePLine(wall->CreateParam(0, 0), wall->CreateParam(1, 0), wall);
  for (const VekCurve* const curve : {outline, edge}) {
    const std::unique_ptr<VekIntersectionCrvSur> op(
        VekCreateIntersection(m.factory, m.newest, curve, top, VekSkillRunNow));
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    op->NextCurve();
    const VekPCurve* const found = op->GetPCurve();
    // A bound on the arcs, so that the corners are not met by cutting the curve into many small
    // ones near them.
    EXPECT_LE(found->GetNumberOfArcs(), 30);
    for (const double corner : {0.2, 0.45})
      for (const double beside : {-1e-8, 1e-8}) {
        VekMathVector along = found->EvalFirstDeriv(found->CreateParam(corner + beside)),
                      expected = outline->EvalFirstDeriv(outline->CreateParam(corner + beside));
        along.Normalize(), expected.Normalize();
        EXPECT_LT((along - expected).Norm(), 1e-6) << corner << " " << beside;
      }
  }
}

// A polygon comes down to a corner of a sheet, lies on it up to the next bend, and leaves it there; the same when it is
// beside the sheet by less than the resolution.
TEST(CurveSurfaceShared, APolygonLiesOnASheetFromCornerToCorner) {
  const TestModel m;
  // The second and third corners of the polygon are those of the first side of the sheet. The
  // first lies out of it, and from (33, 9) on the two part.
  const std::array<double, 2> profile[] = {{0, 0}, {33, 9}, {45, -40}},
                              polygon[] = {{-10, 20}, {0, 0}, {33, 9}, {60, 50}, {90, 50}};
  for (const double away : {0., 1e-7, 3e-4})
    for (int i = 0; i < 40; ++i) {
      SCOPED_TRACE(testing::Message() << away << ", " << i);
      VekMathVector x(std::sin(i), std::cos(2 * i), 0.5), y = x ^ VekMathVector(1, 0, 0);
      x.Normalize(), y.Normalize();
      VekMathGridOfPoints poles(3, 2);
      for (int k = 0; k < 3; ++k)
        for (const int j : {0, 1})
          poles(k, j) = VekMathPoint() + profile[k][0] * x + profile[k][1] * y + 90 * j * (x ^ y);
      std::vector<VekMathPoint> corners;
      for (const auto& [a, b] : polygon)
        corners.push_back(VekMathPoint() + (a + away * std::cos(i)) * x + (b + away * std::sin(i)) * y +
                          (30 + i) * (x ^ y));
      VekSurface* const sheet =
          m.factory->CreateNurbsSurface(MakeKnots(1, {0, 33, 45}), MakeKnots(1, {0, 90}), 0, poles, nullptr);
      // The polygon passes the common side from 33 to 45, while the sheet takes 0 to 33 for it.
      // The expected boundaries are parameters of the polygon.
      VekCurve* const curve = m.factory->CreateNurbsCurve(MakeKnots(1, {0, 33, 45, 81, 113}), 0,
                                                          VekMathSetOfPoints(corners.data(), 5), nullptr);
      const std::unique_ptr<VekIntersectionCrvSur> op(
          VekCreateIntersection(m.factory, m.newest, curve, sheet, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      ASSERT_EQ(op->GetNumberOfCurves(), 1);
      op->NextCurve();
      EXPECT_NEAR(op->GetCurveBoundaries().GetLowParam(), 33, 0.001);
      EXPECT_NEAR(op->GetCurveBoundaries().GetHighParam(), 45, 0.001);
    }
}

// Also when it lies just outside it: there the bend itself is the nearest place.
TEST(CurveSurfaceShared, ALineBesideABendRunsAlongIt) {
  const TestModel m;
  const VekMathVector x(0.36, 0.48, 0.8), y(0.8, -0.6, 0), z = x ^ y;
  VekMathGridOfPoints corners(3, 2);
  for (const int j : {0, 1}) {
    // The bend runs along y for 500. One wall goes back from it by 100 against x, and the other
    // goes up by 200 along z.
    const VekMathPoint bend = VekMathPoint(30, -20, 10) + 500 * j * y;
    corners(0, j) = bend - 100 * x, corners(1, j) = bend, corners(2, j) = bend + 200 * z;
  }
  VekSurface* const sheet =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 100, 300}), MakeKnots(1, {0, 500}), 0, corners, nullptr);
  for (const double away : {1e-9, 1e-6, 3e-4})
    for (const auto& [out, up, sense] :
         std::vector<std::array<double, 3>>{{1, -1, 1}, {1, -1, -1}, {-1, 1, 1}, {-1, 1, -1}, {1, 1, 1}, {-1, -1, 1}}) {
      SCOPED_TRACE(testing::Message() << away << ": " << out << ", " << up << ", " << sense);
      const VekMathVector beside = away * (out * x + up * z);
      VekLine* const line =
          m.factory->CreateLine(corners(1, 0) + 50 * y + beside, corners(1, 0) + 80 * y + sense * beside);
      // Left unrun, because the interrupt function has to be set before Run.
      const std::unique_ptr<VekIntersectionCrvSur> op(
          VekCreateIntersection(m.factory, m.newest, line, sheet, VekSkillUnrun));
      // A lambda that is handed over as a plain function cannot capture, so the count is static.
      // It outlives the turn of the loop and has to be set back for each run.
      static int calls;  // of the interrupt function: a count of the steps
      calls = 0;
      // Asks to stop after 1000 calls. A search that creeps along the bend then ends without its
      // full result instead of holding up the test.
      op->EnableInterrupt([](int, int) -> uchar { return ++calls > 1000; });
      op->Run();
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      ASSERT_EQ(op->GetNumberOfCurves(), 1);
      op->NextCurve();
      EXPECT_NEAR(op->GetCurveBoundaries().GetHighParam() - op->GetCurveBoundaries().GetLowParam(), 30, 1e-6);
    }
}

// A gutter folds when it is offset by more than its radius. Also when the edge of the fold runs along no parameter, a
// line on it or just outside it is told as one stretch.
TEST(CurveSurfaceShared, ALineRunsAlongTheEdgeOfAFold) {
  const TestModel m;
  constexpr double kRadius = 5, kOffset = 8, kLength = 18;
  const VekMathVector up(0, 0, 1);
  for (const double angle : {0.0, 0.25 * VekPI, 0.6}) {
    const VekMathVector across(std::cos(angle), std::sin(angle), 0), along = up ^ across;
    // The height is the square of the way across over twice the radius, so the gutter is a
    // parabola with a radius of curvature of 5 at the bottom. Across may point along a parameter
    // or between the two.
    VekSurface* const gutter = MakeSplineSurface(
        m.factory,
        [&](double u, double v) {
          const VekMathVector place(20 * u - 10, 20 * v - 10, 0);
          return VekMathPoint() + place + (place * across) * (place * across) / (2 * kRadius) * up;
        },
        20, 20, 4, 4);
    VekSurface* const fold = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(
        kOffset, gutter, gutter->GetLimits());
    // Where the radius is the offset.
    const double slope = std::sqrt(std::pow(kOffset / kRadius, 2.0 / 3) - 1), x = kRadius * slope;
    const VekMathVector out = VekMathVector(across + slope * up) / std::hypot(1, slope);
    // From the place on the gutter 8 along its normal, out ^ along, which points up to the hollow
    // side. Then back by half the length, so that the line is centred along the gutter.
    const VekMathPoint edge =
        VekMathPoint() + x * across + 0.5 * x * slope * up + kOffset * (out ^ along) - 0.5 * kLength * along;
    for (const double beside : {0.0, 4e-4}) {
      SCOPED_TRACE(testing::Message() << beside << " beside it, at " << angle);
      VekLine* const line = m.factory->CreateLine(edge - beside * out, edge - beside * out + kLength * along);
      const std::unique_ptr<VekIntersectionCrvSur> op(
          VekCreateIntersection(m.factory, m.newest, line, fold, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      ASSERT_EQ(op->GetNumberOfCurves(), 1);
      op->NextCurve();
      EXPECT_NEAR(op->GetCurveBoundaries().GetHighParam() - op->GetCurveBoundaries().GetLowParam(), kLength, 1e-6);
    }
  }
}

// A circle that is extruded along its own plane lies on itself. The seam is one of the edges: there a line is told
// twice.
TEST(CurveSurfaceShared, ALineRunsAlongTheFoldOfAFlatSheet) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), z(0, 0, 1);
  // The circle lies in the plane of x and z and starts at x = 1. Moved along z it sweeps a flat
  // strip twice, with folds at x = 1 and x = -1.
  VekCurve* const circle = m.factory->CreateCircle(1, VekMathPlane(VekMathPoint(), x, z), 0, Vek2PI);
  VekSurface* const sheet =
      m.factory->CreateTabulatedCylinder(circle, circle->GetLimits(), VekMathDirection(0, 0, 1), 0, 3);
  for (const double side : {1, -1}) {
    VekLine* const line = m.factory->CreateLine(VekMathPoint(side, 0, 0.5), VekMathPoint(side, 0, 2.5));
    const std::unique_ptr<VekIntersectionCrvSur> op(
        VekCreateIntersection(m.factory, m.newest, line, sheet, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    // At x = 1 the circle begins and ends, so the line is on two borders and is told for both. At
    // x = -1 the fold is inside the parameters and gives one piece.
    EXPECT_EQ(op->GetNumberOfCurves(), side > 0 ? 2 : 1);
    while (op->NextCurve())
      EXPECT_NEAR(op->GetCurveBoundaries().GetHighParam() - op->GetCurveBoundaries().GetLowParam(), 2, 1e-6);
  }
}

// Rounding does not decide whether it is near.
TEST(CurveSurfaceShared, ALineJustAsFarAwayAsTheToleranceRunsAlongASurface) {
  const TestModel m;
  const VekSurface* const post = m.factory->CreateCylinder(
      VekMathAxis(VekMathPoint(), VekMathDirection(1, 0, 0), VekMathDirection(0, 1, 0), VekMathDirection(0, 0, 1)), 20,
      0, 50, 0, 6);
  for (const double tolerance : {0.001, 0.0099, 0.1})
    for (const double side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << side * tolerance);
      // The line is parallel to the axis, outside or inside the post by just the tolerance. The
      // sum with 20 is rounded, so the distance may come out a little more or less than the
      // tolerance.
      const double y = 20 + side * tolerance;
      const std::unique_ptr<VekIntersectionCrvSur> op(VekCreateIntersection(
          m.factory, m.newest, m.factory->CreateLine(VekMathPoint(0, y, 1), VekMathPoint(0, y, 41)), post,
          VekSkillUnrun));
      // Set before Run, as the search depends on it. The operator was created unrun for this
      // reason too.
      op->SetTolerance(tolerance);
      static int calls;  // of the interrupt function: a count of the steps
      calls = 0;
      op->EnableInterrupt([](int, int) -> uchar { return ++calls > 1000; });
      op->Run();
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      EXPECT_EQ(op->GetNumberOfCurves(), 1);
    }
}

// Far from the origin, rounding hides for more than the tolerance that the line leaves the pipe.
TEST(CurveSurfaceShared, ALineThatTouchesAPipeHasNoStretchOnIt) {
  TestModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  for (int k = 0; k < 20; ++k) {
    const VekMathPoint middle(120000, -50000 + k, 20);
    VekCurve* const circle = model.factory->CreateCircle(30, VekMathPlane(middle, x, z), 0, Vek2PI);
    VekSurface* const pipe =
        model.factory->CreateTabulatedCylinder(circle, circle->GetLimits(), VekMathDirection(y), -290, 290);
    // The line is upright and touches the pipe where its circle begins. It is within 0.001 of the
    // pipe for about the root of 2 * 30 * 0.001, or 0.24, to either side, and this must be told as
    // a point and not as a piece.
    const VekMathPoint touch = middle + 30 * x;
    VekCurve* const line = model.factory->CreateLine(touch - (190 + k) * z, touch + 390 * z);
    const std::unique_ptr<VekIntersectionCrvSur> op(
        VekCreateIntersection(model.factory, model.newest, line, pipe, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), 0) << k;
    EXPECT_GT(op->GetNumberOfPoints(), 0) << k;
  }
}

// The end of a bent sheet stands on a plate, but for its corner. That lies in the middle of the end.
TEST(CurveSurfaceShared, ACornerMayStickOutOfAPlate) {
  const TestModel m;
  constexpr double kLeg = 100, kOut = 2;
  const VekMathPoint tip(kOut, 0, 0);
  // Both legs go back from the tip at 45 degrees, so each of them crosses the line x = 0 at 2 *
  // sqrt(2) = 2.83 from the tip.
  const VekMathVector legs[2] = {{-std::sqrt(0.5), -std::sqrt(0.5), 0}, {-std::sqrt(0.5), std::sqrt(0.5), 0}};
  VekMathGridOfPoints corners(3, 2);
  for (const int j : {0, 1}) {
    const VekMathPoint at = tip + 50 * j * VekMathVector(0, 0, 1);
    corners(0, j) = at + kLeg * legs[0], corners(1, j) = at, corners(2, j) = at + kLeg * legs[1];
  }
  VekSurface* const sheet =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, kLeg, 2 * kLeg}), MakeKnots(1, {0, 50}), 0, corners, nullptr);
  // The lower border of the sheet over both legs, with the tip halfway at 100.
  const VekCurve* const end = m.factory->CreatePLine(sheet->CreateParam(0, 0), sheet->CreateParam(2 * kLeg, 0), sheet);
  VekPlane* const plate =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  // Cuts the plate off at x = 0. This must come before the intersection, as the tip at x = 2 would
  // otherwise be on the plate and the end would be told in one piece.
  plate->SetLimits(VekSurLimits(-200, -200, 0, 200, plate->GetParamReference()));
  const std::unique_ptr<VekIntersectionCrvSur> op(
      VekCreateIntersection(m.factory, m.newest, end, plate, VekSkillRunNow));
  ASSERT_EQ(op->GetNumberOfCurves(), 2);
  while (op->NextCurve()) {
    const VekCrvLimits on = op->GetCurveBoundaries();
    // What is left of a leg is 100 - 2.83 = 97.17. The knots are lengths here, so the parameters
    // can be compared with it.
    EXPECT_NEAR(on.GetHighParam() - on.GetLowParam(), kLeg - kOut * std::sqrt(2.0), 1e-3);
  }
}

// To rounding, also far from the origin: an edge that is a hair longer on one surface than on the other one turns
// there.
TEST(CurveSurfaceShared, AStretchEndsExactlyAtTheBorder) {
  const TestModel m;
  constexpr double kFar = 1e5, kWide = 50;
  VekPlane* const plate =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(kFar, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  plate->SetLimits(VekSurLimits(0, -kWide, kWide, kWide, plate->GetParamReference()));
  // A parabola that passes over the border, and back.
  const VekMathPoint poles[] = {{kFar - 2, -20, 0}, {kFar + 8, 0, 0}, {kFar - 2, 20, 0}};
  VekNurbsCurve* const curve =
      m.factory->CreateNurbsCurve(MakeKnots(2, {0, 1}), 0, VekMathSetOfPoints(poles, 3), nullptr);
  const std::unique_ptr<VekIntersectionCrvSur> op(
      VekCreateIntersection(m.factory, m.newest, curve, plate, VekSkillRunNow));
  ASSERT_TRUE(op->NextCurve());
  const VekCrvLimits on = op->GetCurveBoundaries();
  // The ends must be on the border within 1e-9. A stretch drawn out by as much as the resolution
  // would miss it by far.
  for (const VekCrvParam& end : {on.GetLow(), on.GetHigh()}) EXPECT_NEAR(curve->EvalPoint(end).GetX(), kFar, 1e-9);
}

// A wire whose control points coincide at its corners stands still there. It leaves a sheet in one and comes back to it
// later: it was away in between. At last it touches the edge of a fold.
TEST(CurveSurfaceShared, AWireComesBackToACornerWhereItStoodStill) {
  const TestModel m;
  const VekMathPoint corners[] = {{0, 10, 0},  {10, 10, 0}, {10, 20, 5}, {20, 20, 5}, {20, 10, 5},
                                  {10, 10, 0}, {10, 0, 0},  {20, 0, 4},  {30, 0, 4}};
  constexpr int kSides = 8;
  VekMathSetOfPoints poles(3 * kSides + 1);
  std::vector<double> knots;
  for (int i = 0; i <= 3 * kSides; ++i) {
    // Each corner inside the wire takes three poles: 2, 3 and 4 give corner 1. A side from A to B
    // then has the poles A, A, B, B, so it is straight and its speed is zero at both ends.
    poles.Set(i, corners[(i + 1) / 3]);
    // One knot per side, so that side k is passed between the parameters k and k + 1.
    if (i % 3 == 0) knots.push_back(i / 3);
  }
  VekCurve* const wire =
      m.factory->CreateNurbsCurve(MakeKnots(3, knots, std::vector<int>(kSides - 1, 3)), 0, poles, nullptr);
  VekMathGridOfPoints places(4, 2);
  for (const int j : {0, 1})
    for (int i = 0; i < 4; ++i) places(i, j) = VekMathPoint(std::array{0, 20, 30, 40}[i], 20 * j, i == 2 ? 4 : 0);
  VekSurface* const sheet =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 20, 30, 40}), MakeKnots(1, {0, 20}), 0, places, nullptr);
  const std::unique_ptr<VekIntersectionCrvSur> op(
      VekCreateIntersection(m.factory, m.newest, wire, sheet, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfPoints(), 1);
  ASSERT_EQ(op->GetNumberOfCurves(), 2);
  // The wire is at (10, 10, 0) both at 1 and at 5. It lies on the sheet from 0 to 1 and from 5 to
  // 6, and the sides between them, up to height 5, must not be bridged.
  for (const double start : {0, 5}) {
    op->NextCurve();
    EXPECT_NEAR(op->GetCurveBoundaries().GetLowParam(), start, 0.02);  // it starts slowly
    EXPECT_NEAR(op->GetCurveBoundaries().GetHighParam(), start + 1, 0.02);
  }
}

// The common border of two faces that were fitted apart: one goes on a hair behind the corners of the other. There its
// foot stands still, but no curve can.
TEST(CurveSurfaceShared, ABorderReachesTheCornersOfItsNeighbourAtFullSpeed) {
  const TestModel m;
  constexpr double kLength = 40, kBeyond = 0.0005, kBeside = -0.0003;
  // The three poles of the parabola between two values of y. The middle one has the mean of both
  // and the height -from * to / 400: from 0 to 40 they are (0, 0), (20, 0) and (40, -4).
  const auto makePoles = [](double x, double from, double to) {  // of z = -y^2 / 400
    return std::array{VekMathPoint(x, from, -from * from / 400), VekMathPoint(x, 0.5 * (from + to), -from * to / 400),
                      VekMathPoint(x, to, -to * to / 400)};
  };
  VekMathGridOfPoints grid(2, 3);
  for (const int i : {0, 1})
    for (int j = 0; j < 3; ++j) grid(i, j) = makePoles(30 * i, 0, kLength)[static_cast<size_t>(j)];
  VekSurface* const face =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 30}), MakeKnots(2, {0, kLength}), 0, grid, nullptr);
  // The border lies 0.0003 beside the face and reaches 0.0005 past it at both ends, both less than
  // 0.001. On those last bits the nearest place of the face is its corner.
  const auto poles = makePoles(kBeside, -kBeyond, kLength + kBeyond);
  VekCurve* const border =
      m.factory->CreateNurbsCurve(MakeKnots(2, {0, kLength}), 0, VekMathSetOfPoints(poles.data(), 3), nullptr);
  const std::unique_ptr<VekIntersectionCrvSur> op(
      VekCreateIntersection(m.factory, m.newest, border, face, VekSkillRunNow));
  ASSERT_TRUE(op->NextCurve());
  const VekPCurve* const found = op->GetPCurve();
  // An image that followed the foot into a corner would have a speed near 0 there. The border has
  // a speed of about 1 at its start and 1.02 at its end, so 0.05 covers the difference between the
  // two.
  for (const VekCrvParam& end : {found->GetStartLimit(), found->GetEndLimit()})
    EXPECT_NEAR(found->EvalFirstDeriv(end).Norm(), border->EvalFirstDeriv(border->GetStartLimit()).Norm(), 0.05);
}
