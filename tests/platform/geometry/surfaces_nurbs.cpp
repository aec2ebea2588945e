// Editing of B-spline surfaces: what must keep the shape, what may change it and by how much.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>

#include "VekFrFBiparOptimiseContinuity.h"
#include "VekFrFHomogenization.h"
#include "VekFrFInternalContinuity.h"
#include "VekFrFNurbsBipar.h"
#include "VekNurbsMaxDistance.h"
#include "VekNurbsSurface.h"
#include "VekSurContAnalysis.h"
#include "VekSurEvalCommand.h"
#include "VekSurEvalLocal.h"
#include "surfaces_scene.h"

namespace {

const VekTolerance kTolerance;

// Degree 3 with a double knot at 0.4 and degree 4 with a triple knot at 0.3 leave one continuous
// derivative each. The knot at 1.1 is simple.
VekFrFNurbsBipar MakeSurface(bool isRational, double scale = 1) {
  return {MakeWaves(MakeKnots(3, {0, 0.4 * scale, 1.1 * scale, 2 * scale}, {2, 1}),
                    MakeKnots(4, {-scale, 0.3 * scale, scale}, {3}), isRational, scale),
          kTolerance};
}

VekMathPoint PointAt(const VekMathNurbsBipar& surface, double u, double v) {
  VekSurEvalLocal result;
  VekMathPoint point;
  surface.Eval(u, v, VekSurEvalCommand::EvalPoint, result);
  result.GetPoint(point);
  return point;
}

// The ends of the definition along u (1) or v (2).
void GetRange(const VekMathNurbsBipar& surface, int direction, double& low, double& high) {
  const VekKnotVector& knots = surface.GetData().GetKnots(direction);
  low = knots.GetKnots()[0], high = knots.GetKnots()[knots.GetNumberOfKnots() - 1];
}

// The largest distance between points of `edited` and those of `original` where the map takes their parameters.
double Distance(
    const VekMathNurbsBipar& edited, const VekMathNurbsBipar& original,
    const std::function<void(double& u, double& v)>& map = [](double&, double&) {}) {
  double u0, u1, v0, v1, largest = 0;
  GetRange(edited, 1, u0, u1), GetRange(edited, 2, v0, v1);
  // There are 14 by 14 samples, ends included. A deviation between them goes unseen, so the result
  // is a lower bound of the true distance.
  for (int i = 0; i <= 13; ++i)
    for (int j = 0; j <= 13; ++j) {
      double u = u0 + (u1 - u0) * i / 13, v = v0 + (v1 - v0) * j / 13;
      const VekMathPoint point = PointAt(edited, u, v);
      // The map must come after the evaluation of the edited surface, since it overwrites u and v
      // with the parameters of the original.
      map(u, v);
      largest = std::max(largest, point.DistanceTo(PointAt(original, u, v)));
    }
  return largest;
}

TEST(NurbsEditing, KeepsTheShape) {
  using Map = std::function<void(double&, double&)>;
  const Map same = [](double&, double&) {};
  // Each map leads from the parameters of the edited surface back to the original.
  // ChangeParametricSpaceU(2, 1) makes 2u + 1 of u, so its map is (u - 1) / 2.
  const struct {
    const char* name;
    std::function<void(VekFrFNurbsBipar&)> edit;
    Map map;
  } cases[] = {
      {"inserts a knot", [](auto& s) { s.KnotInsertionU(0.9, 2); }, same},
      {"raises a multiplicity", [](auto& s) { s.KnotInsertionV(0.3, 4); }, same},
      {"inserts many knots",
       [](auto& s) {
         const double values[] = {0.05, 0.4, 0.41, 1.7, 1.99};
         const int multiplicities[] = {1, 3, 2, 3, 1};
         s.MultipleKnotInsertion(values, multiplicities, 5, 1);
       },
       same},
      {"raises degrees", [](auto& s) { s.IncreaseDegreeU(3), s.IncreaseDegreeV(2); }, same},
      {"keeps a part",
       [](auto& s) {
         // The ends in u are given in falling order, those in v in rising order, and either must
         // do. The part keeps its parameters, hence the identity as its map.
         const double u[] = {1.5, 0.2}, v[] = {-0.5, 0.3};
         s.ActiveSplit(u, v);
       },
       same},
      {"exchanges", [](auto& s) { s.ExchangeUV(); }, [](double& u, double& v) { std::swap(u, v); }},
      {"runs backwards", [](auto& s) { s.InvertU(), s.InvertV(); }, [](double& u, double& v) { u = 2 - u, v = -v; }},
      {"scales parameters", [](auto& s) { s.ChangeParametricSpaceU(2, 1), s.ChangeParametricSpaceV(0.5, -3); },
       [](double& u, double& v) { u = (u - 1) / 2, v = 2 * (v + 3); }},
      {"loses knots that say nothing",
       [](auto& s) {
         // The second argument is the multiplicity to reach: the simple knot at 1.1 gains two
         // copies and 0.7 arrives with two. Exactly these can go again. The double knot at 0.4
         // carries a break of the shape, so removing one there must be refused.
         s.KnotInsertionU(1.1, 3), s.KnotInsertionU(0.7, 2);
         EXPECT_EQ(s.KnotRemovalU(1.1, 2), 2);
         EXPECT_EQ(s.KnotRemovalU(0.7, 2), 2);
         EXPECT_EQ(s.KnotRemovalU(0.4, 1), 0);
       },
       same},
  };
  for (const bool isRational : {false, true}) {
    const VekFrFNurbsBipar original = MakeSurface(isRational);
    for (const auto& row : cases) {
      // Each row starts from a fresh copy, so edits do not add up.
      VekFrFNurbsBipar edited(original.GetData(), kTolerance);
      row.edit(edited);
      EXPECT_LT(Distance(edited, original, row.map), 1e-13) << row.name << isRational;
    }
    const double cuts[] = {0.4, 0.8};
    // The array and the pieces are released separately, the array by this pointer and each piece
    // by its own in the loop. One cut falls on a knot, the other inside a span.
    const std::unique_ptr<VekMathNurbsBipar*[]> pieces(original.Explode(cuts, 2, 1));
    for (int k = 0; k < 3; ++k) {
      const std::unique_ptr<VekMathNurbsBipar> piece(pieces[size_t(k)]);
      double low, high;
      GetRange(*piece, 1, low, high);
      // The ends must equal the cuts without rounding. Pieces keep the original parameters, so
      // they are compared without a map.
      EXPECT_EQ(low, k == 0 ? 0 : cuts[k - 1]);
      EXPECT_EQ(high, k == 2 ? 2 : cuts[k]);
      EXPECT_LT(Distance(*piece, original), 1e-13);
    }
  }
}

TEST(NurbsEditing, ReductionsKeepTheBorders) {
  const VekFrFNurbsBipar original = MakeSurface(false);
  VekFrFNurbsBipar lower(original.GetData(), kTolerance);
  // Raising v from degree 4 to 5 loses nothing, so lowering it once must restore the surface up to
  // rounding. The second lowering, from 4 to 3, has to approximate.
  lower.IncreaseDegreeV(1);
  lower.DecreaseDegreeV(1, 1, 1);
  EXPECT_LT(Distance(lower, original), 1e-12) << "what was raised comes back";
  lower.DecreaseDegreeV(1, 1, 1);
  EXPECT_EQ(lower.GetKnotVectorV()->GetDegree(), 3);
  VekFrFNurbsBipar coarse(original.GetData(), kTolerance);
  coarse.ChangeKnotVector(MakeKnots(3, {0, 1, 2}), 1, 1, 1);
  // The new knot vector has 4 + 1 + 4 = 9 knots, which makes 9 - 3 - 1 = 5 control points.
  EXPECT_EQ(coarse.GetNumberOfCPsU(), 5);
  for (const VekFrFNurbsBipar* const reduced : {&lower, &coarse}) {
    const int command = VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalFirstDeriv;
    for (int k = 0; k <= 8; ++k)
      for (const double end : {0., 1.}) {
        // Each surface is checked at the two ends of the direction that was reduced: lower at v =
        // -1 and 1 with u from 0 to 2, coarse at u = 0 and 2 with v from -1 to 1. The nine values
        // include both first derivatives, so the tangents must survive too.
        const double u = reduced == &lower ? k / 4. : 2 * end, v = reduced == &lower ? 2 * end - 1 : k / 4. - 1;
        VekSurEvalLocal before, after;
        original.Eval(u, v, command, before), reduced->Eval(u, v, command, after);
        for (int c = 0; c < 9; ++c) EXPECT_NEAR(before.values[c], after.values[c], 1e-11) << u << ' ' << v << ' ' << c;
      }
  }
  EXPECT_LT(Distance(lower, original), 0.1);
  EXPECT_LT(Distance(coarse, original), 0.3);
}

TEST(NurbsEditing, CutsIntoContinuousPieces) {
  const SurfaceScene scene;
  // Breaks of orders 2 (u = 0.4) and 1 (v = 0.3), and a line that a triple knot makes only look broken.
  VekFrFNurbsBipar surface = MakeSurface(true);
  VekNurbsBiparData data = surface.GetData();
  data.v = MakeKnots(4, {-1, 0.3, 1}, {4});
  // Raising the multiplicity at 0.3 from 3 to 4 adds a control point in v, so the grid has to be
  // made anew. In degree 4 only the position is then continuous there.
  data = MakeWaves(data.u, data.v, true);
  surface.SetData(data);
  surface.KnotInsertionU(1.1, 3);

  int n = 0;
  const std::unique_ptr<VekNurbsSurface*[]> pieces(surface.ConvertToC2NurbsSurfaces(scene.factory, n));
  // Three pieces in u, cut at 0.4 and 1.1, times two in v. This conversion goes by multiplicity
  // and so cuts at 1.1, although the inserted knots left the surface smooth.
  ASSERT_EQ(n, 6) << "at every inner knot of multiplicity above degree - 2";
  const double u[] = {0, 0.4, 1.1, 2}, v[] = {-1, 0.3, 1};
  for (int k = 0; k < n; ++k) {
    double ends[4];
    pieces[size_t(k)]->GetLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
    // The pieces run fastest in u: piece 4 covers u from 0.4 to 1.1 and v from 0.3 to 1.
    EXPECT_EQ(ends[0], u[k % 3]) << k;
    EXPECT_EQ(ends[1], v[k / 3]) << k;
    EXPECT_EQ(ends[2], u[k % 3 + 1]) << k;
    EXPECT_EQ(ends[3], v[k / 3 + 1]) << k;
    EXPECT_LT(Distance(VekFrFNurbsBipar(pieces[size_t(k)]->GetDefinition(), kTolerance), surface), 1e-13);
  }

  VekFrFNurbsBipar** parts;
  int nU, nV, *cutsU, *cutsV;
  // This conversion goes by the shape instead: 1.1 is no break, so u gives two pieces. The parts
  // and the three arrays are the caller's to delete.
  ASSERT_EQ(surface.ConvertToContinuousNurbsBipares(2, parts, nU, nV, cutsU, cutsV, 0), 0);
  ASSERT_EQ(nU, 2);
  ASSERT_EQ(nV, 2);
  EXPECT_EQ(cutsU[0], 2);
  EXPECT_EQ(cutsV[0], 2);
  for (int k = 0; k < nU * nV; ++k) {
    EXPECT_LT(Distance(*parts[k], surface), 1e-10);
    delete parts[k];
  }
  delete[] parts, delete[] cutsU, delete[] cutsV;
}

TEST(NurbsEditing, HomogenisationAndDistances) {
  VekFrFNurbsBipar first = MakeSurface(false);
  VekFrFNurbsBipar second(MakeWaves(MakeKnots(5, {3, 3.7, 4}), MakeKnots(2, {0, 1, 5}), true), kTolerance);
  const VekFrFNurbsBipar before(second.GetData(), kTolerance);
  VekFrFNurbsBipar* both[] = {&first, &second};
  for (const int direction : {1, 2}) ASSERT_EQ(VekFrFHomogenization(both, 2, direction, VekSkillRunNow).Compute(), 0);
  EXPECT_EQ(*first.GetKnotVectorU(), *second.GetKnotVectorU());
  EXPECT_EQ(*first.GetKnotVectorV(), *second.GetKnotVectorV());
  EXPECT_LT(Distance(first, MakeSurface(false)), 1e-12);
  double u0, u1, v0, v1;
  GetRange(second, 1, u0, u1), GetRange(second, 2, v0, v1);
  // The first surface keeps its ranges and the second is carried over to them. The map therefore
  // leads linearly back to 3 to 4 in u and 0 to 5 in v.
  EXPECT_LT(Distance(second, before,
                     [&](double& u, double& v) { u = 3 + (u - u0) / (u1 - u0), v = 5 * (v - v0) / (v1 - v0); }),
            1e-12);

  // One control point moved: the largest distance is that of its basis function's peak.
  const VekFrFNurbsBipar base(MakeWaves(MakeKnots(2, {0, 1}), MakeKnots(2, {0, 1}), false), kTolerance);
  VekFrFNurbsBipar moved(base.GetData(), kTolerance);
  VekMathPoint point;
  moved.GetOneControlPoint(2, 2, point);
  // Ranks count from 1, so (2, 2) is the middle of the 3 by 3 points. Its basis function peaks at
  // 2 * 0.5 * 0.5 = 0.5 in each direction, and the shift of 0.4 moves the surface by at most 0.4 *
  // 0.25 = 0.1.
  moved.SetOneControlPoint(2, 2, point + VekMathVector(0, 0.4, 0));
  VekNurbsMaxDistance distance(&base, 0);
  distance.SetIsoparametricalMaxDistanceComputation(&moved, 5, 0, 0);
  ASSERT_EQ(distance.Run(), 0);
  EXPECT_NEAR(distance.GetMaxDistance(), 0.1, 1e-9);
}

TEST(NurbsEditing, ContinuityIsMadeWithinABudget) {
  // A kink of about 0.01 along u = 1.
  VekNurbsBiparData data = MakeWaves(MakeKnots(3, {0, 1, 2}), MakeKnots(3, {0, 1}), false);
  VekFrFNurbsBipar surface(data, kTolerance);
  // With multiplicity 3 in degree 3 the surface passes through its fourth row of control points at
  // u = 1. Lifting that row alone tilts the tangents on both sides but opens no gap.
  surface.KnotInsertionU(1, 3);
  for (int j = 1; j <= surface.GetNumberOfCPsV(); ++j) {
    VekMathPoint point;
    surface.GetOneControlPoint(4, j, point);
    surface.SetOneControlPoint(4, j, point + VekMathVector(0, 0, 0.01));
  }
  const double angles[] = {1e-3, 1e-3}, gaps[] = {1e-3, 1e-3};
  const auto measure = [&](const VekFrFNurbsBipar& of, double& angle) {
    VekFrFInternalContinuity analysis(&of, 5, 5, 1e-3, angles, gaps);
    const int answer = analysis.Run(1, 1);
    angle = analysis.GetMaxAngle();
    return answer;
  };
  double angle;
  EXPECT_EQ(measure(surface, angle), 1);
  EXPECT_GT(angle, 0.01);
  // The smaller budget must be refused, and then no result is fetched. The larger one must be
  // enough.
  for (const double budget : {1e-7, 0.001}) {
    const std::unique_ptr<VekFrFBiparOptimiseContinuity> optimiser(CreateBiparOptimiseContinuity(&surface, budget));
    optimiser->SetObjective(2);
    const int answer = optimiser->Run();
    EXPECT_EQ(answer == 0, budget == 0.001);
    if (answer != 0) continue;
    const std::unique_ptr<VekFrFNurbsBipar> smooth(optimiser->GetResult());
    EXPECT_EQ(measure(*smooth, angle), 0);
    EXPECT_LT(angle, 1e-9);
    // Distance takes samples, so it may not exceed the deformation that the optimiser reports. The
    // factor is for rounding.
    EXPECT_LE(Distance(*smooth, surface), optimiser->GetDeformation() * (1 + 1e-9));
    EXPECT_LE(optimiser->GetDeformation(), budget);
  }
}

TEST(NurbsEditing, ContinuityAnalysisFindsTheKnotLinesThatBreak) {
  const SurfaceScene scene;
  // In degree 3 the triple knot at 1 leaves only the position continuous, the double knot at 2 the
  // first derivative as well. They are reported as orders 2 and 3, in the list for VekIsoV, whose
  // values are those of u.
  VekFrFNurbsBipar surface(MakeWaves(MakeKnots(3, {0, 1, 2, 3}, {3, 2}), MakeKnots(3, {0, 1, 2}), false), kTolerance);
  surface.KnotInsertionU(0.5, 3);  // breaks nothing
  const VekNurbsSurface& made = *surface.ConvertToNurbsSurface(scene.factory);
  VekSurContAnalysis analysis(&made, made.GetLimits());
  analysis.SetOrder(3);
  ASSERT_EQ(analysis.Run(), 0);
  EXPECT_EQ(analysis.GetNumberOfDiscontinuities(VekIsoU), 0) << "the knots in v are simple";
  ASSERT_EQ(analysis.GetNumberOfDiscontinuities(VekIsoV), 2);
  for (int k = 0; k < 2; ++k) {
    int order;
    double value, jump;
    analysis.GetDiscontinuity(VekIsoV, k, order, value, jump);
    EXPECT_EQ(order, 2 + k);
    EXPECT_EQ(value, 1 + k);
    EXPECT_GT(jump, 0.01);
  }
  // Both breaks lie exactly on the ends of these limits, u = 1 and u = 2.
  VekSurContAnalysis part(&made, VekSurLimits(1, 0, 2, 2, made.GetParamReference()));
  part.SetOrder(3);
  part.Run();
  EXPECT_EQ(part.GetNumberOfDiscontinuities(VekIsoV), 0) << "only strictly inside the limits";
}

}  // namespace
