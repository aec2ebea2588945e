// How well two faces join along their edge, and a curve with a face, at joints that are made with a known fault.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "MakeKnots.h"
#include "Notched.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCone.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekLinearMapX.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathNurbsBipar.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMergedCurve.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSimCurve.h"
#include "VekSphere.h"
#include "pelmora/comparison/VekConnectCheckerInterfaceOfCurveSurface.h"
#include "pelmora/comparison/VekConnectCheckerInterfaceOfSurfaces.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

// A face beside the x axis, 40 long: z = bend y^2 / 2 + growth y^3 / 6 over y in [0, width], turned by an angle about
// the axis and moved by (dy, dz). The border at the axis rises by 4 `bulge` t (1 - t) along it.
struct Face {
  // A negative width puts the face at negative y, which is how the tests lay two faces on either
  // side of the axis. The values hold for scale 1, with `turn` in radians.
  double width, bend = 0, growth = 0, turn = 0, dy = 0, dz = 0, bulge = 0;
};

// Adds to the shared test model a way to build such faces and to join two of them along an edge. A
// checker must go before the model it was made with, so tests declare the model first.
struct Model : TestModel {
  using TestModel::TestModel;
  using Checker = std::unique_ptr<VekConnectCheckerInterfaceOfSurfaces>;

  VekSurface* Make(const Face& f) const {
    // v runs from 0 to 10 s whatever the width is, also where y falls from 0 to -10. The border at
    // the axis is therefore v = 0 on either face.
    const VekKnotVector u = MakeKnots(2, {0, 40 * s}), v = MakeKnots(3, {0, 10 * s});
    VekMathGridOfPoints poles(3, 4);
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 4; ++j) {
        // Evenly spaced poles make y proportional to v, so z as a cubic in v is the same cubic in
        // y.
        const double y = f.width * j / 3;
        // These are the Bezier poles of the cubic: y^2 adds a third of its end value at j = 2 and
        // all of it at j = 3, y^3 adds to the last pole alone. A bend of .02 over a width of 10
        // gives 0, 0, 1/3 and 1, and 1 is .02 x 10^2 / 2.
        const double z = j < 2 ? 0
                               : f.bend * f.width * f.width / 6 * (j == 3 ? 3 : 1) +
                                     (j == 3 ? f.growth * std::pow(f.width, 3) / 6 : 0);
        // The middle row rises by twice the bulge because a quadratic gives its middle pole the
        // weight 2 t (1 - t), at most one half. A bulge of .1 thus lifts the middle of the border
        // by .1 and leaves its ends alone.
        poles(i, j) = VekMathPoint(20 * i, y * std::cos(f.turn) - z * std::sin(f.turn) + f.dy,
                                   y * std::sin(f.turn) + z * std::cos(f.turn) + f.dz + (i == 1 ? 2 * f.bulge : 0));
        // Scaling the finished poles scales every length alike, offsets and bulge included, and
        // leaves the angles as they are.
        for (int k = 0; k < 3; ++k) poles(i, j)[k] *= s;
      }
    return factory->CreateNurbsSurface(u, v, 0, poles, nullptr);
  }

  // The edge runs along x on both surfaces, at values of v. With `turned`, the second p-curve runs against it.
  Checker Connect(VekSurface* a, double v1, int left1, VekSurface* b, double v2, int left2, int bits,
                  bool turned = false, uchar edgeType = 0) const {
    VekPCurve* const on1 = factory->CreatePLine(a->CreateParam(0, v1), a->CreateParam(40 * s, v1), a);
    VekPCurve* const on2 =
        factory->CreatePLine(b->CreateParam(turned ? 40 * s : 0, v2), b->CreateParam(turned ? 0 : 40 * s, v2), b);
    // The map ties points of the two p-curves together. It has to know about `turned`, or the
    // start of one border would be compared with the end of the other.
    const VekLinearMapX map(on1, on1->GetLimits(), on2, on2->GetLimits(), s, turned);
    const VekMapX* maps[] = {&map};
    VekIntCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateIntCurve(1, maps, s);
    const VekPointOnEdgeCurve* const start = factory->CreatePointOnEdgeCurve(edge, edge->GetStartLimit(), edge);
    const VekPointOnEdgeCurve* const end = factory->CreatePointOnEdgeCurve(edge, edge->GetEndLimit(), edge);
    Checker op(VekCreateConnectChecker(factory, newest, edge, a, b, a->GetLimits(), b->GetLimits(), start, end, on1,
                                       on2, left1, left2, edgeType));
    // The checker is handed back before it has run, so that the caller can still choose
    // specifications, sampling and tolerances. Results may be read after the caller's own Run.
    op->SetTypeOfEvaluation(bits);
    return op;
  }
  // Faces at negative y have their normals down: they lie to the left of the edge, too.
  Checker Join(const Face& a, const Face& b, int bits, bool turned = false, uchar edgeType = 0) const {
    // The side is counted along each p-curve. Both faces lie at v > 0, to the left of a p-curve
    // with rising u; when the second one runs the other way, its face is on the right and the flag
    // becomes -1.
    return Connect(Make(a), 0, 1, Make(b), 0, turned ? -1 : 1, bits, turned, edgeType);
  }
};

}  // namespace

TEST(ConnectionOfSurfaces, MeasuresTheFaultsOfAJoint) {
  // The gap of .05 comes from the offsets .03 and .04 across the edge. k1 and k2 carry signs here,
  // so that faces curving to opposite sides can be told from those of one convexity. The comb
  // angle is the difference of two directions, each with the growth of the curvature over 1 -
  // .02^2.
  const struct {
    const char* name;
    Face a, b;
    double gap, angle, k1, k2;
    bool isSameConvexity;
    double comb;
  } cases[] = {
      {"smooth", {-10, .02, .001}, {10, .02, .001}, 0, 0, .02, .02, true, 0},
      {"gap", {-10, .02}, {10, .02, 0, 0, .03, .04}, .05, 0, .02, .02, true, 0},
      {"angle", {-10}, {10, 0, 0, .1}, 0, .1, 0, 0, true, .1},
      {"sharp", {-10}, {10, 0, 0, 2}, 0, 2, 0, 0, true, 2},
      {"curvature", {-10, .02}, {10, .03}, 0, 0, .02, .03, true, 0},
      {"other side", {-10, .02}, {10, -.03}, 0, 0, .02, -.03, false, 0},
      {"comb",
       {-10, .02, .001},
       {10, .02, .05},
       0,
       0,
       .02,
       .02,
       true,
       std::atan2(.05, 1 - .0004) - std::atan2(.001, 1 - .0004)},
  };
  for (const double scale : {1., 1e-2, 1e2})
    for (const bool turned : {false, true})
      for (const short isNew : {1, 0})
        for (const auto& c : cases) {
          SCOPED_TRACE(std::string(c.name) + (turned ? ", turned" : "") + (isNew ? "" : ", old") + ", scale " +
                       std::to_string(scale));
          Model m(scale);
          // 39 is 7 and the bit 32 for the comb angles, which are read further down under the new
          // specifications alone.
          const auto op = m.Join(c.a, c.b, isNew ? 39 : 7, turned);
          op->SetNewSpecs(isNew);
          op->Run();
          ASSERT_TRUE(op->IsRunOK());
          const VekMathInterval gap = op->GetMinMaxGap(), angle = op->GetMinMaxAngle(), k = op->GetMinMaxCurvature();
          // The fault is the same all along the edge, so the smallest and the largest value must
          // both hit it. A single bad sample would show in one of them.
          EXPECT_NEAR(gap.GetMin(), c.gap * scale, 1e-8 * scale);
          EXPECT_NEAR(gap.GetMax(), c.gap * scale, 1e-8 * scale);
          EXPECT_NEAR(angle.GetMin(), c.angle, 1e-9);
          EXPECT_NEAR(angle.GetMax(), c.angle, 1e-9);
          const double sum = std::fabs(c.k1) + std::fabs(c.k2);
          // With signs, .02 against -.03 gives 200 x .05 / .05 = 200, while .02 against .03 gives
          // 40.
          const double deviation = sum > 0 ? 200 * std::fabs(c.k1 - c.k2) / sum : 0;
          // Between two flat faces the old specifications are not held to any value.
          if (isNew || sum > 0) {
            EXPECT_NEAR(k.GetMin(), deviation, 1e-6);
            EXPECT_NEAR(k.GetMax(), deviation, 1e-6);
          }
          if (!isNew) continue;
          double* deviations;
          uchar* same;
          VekMathPoint* points;
          VekMathVector* normals;
          // The checker allocates the four arrays, with one entry for each of its points, and the
          // caller has to free them with delete[].
          op->GetAllCurvatureAndConvexities(deviations, same, points, normals);
          for (int i = 0; i < op->GetNumberOfPoints(); ++i) EXPECT_EQ(same[i] != 0, c.isSameConvexity);
          delete[] deviations, delete[] same, delete[] points, delete[] normals;
          // The comb adds a curvature to a length, so its angle changes with the unit; the
          // expected value holds at scale 1. It also assumes equal curvatures on both sides.
          if (scale == 1 && c.isSameConvexity && c.k1 == c.k2) {
            EXPECT_NEAR(op->GetMinMaxCurvatureCombAngles().GetMax(), c.comb, 1e-8);
          }
        }
}

// On a surface whose curvature jumps from .02 to .06 at the edge, the side of the face counts.
TEST(ConnectionOfSurfaces, MeasuresOnTheSideOfTheFace) {
  Model m;
  VekMathGridOfPoints poles(2, 4);
  // With the knots 0, 10 and 20, the two middle poles put the surface at y = 0, z = 0 for v = 10.
  // Each half is a parabola, with 1 = .02 x 10^2 / 2 at one end and 3 = .06 x 10^2 / 2 at the
  // other. The tangent runs through smoothly and the curvature jumps.
  const double y[] = {-10, -5, 5, 10}, z[] = {50 * .02, 0, 0, 50 * .06};
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 4; ++j) poles(i, j) = VekMathPoint(40 * i, y[j], z[j]);
  VekSurface* const jump =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 40}), MakeKnots(2, {0, 10, 20}), 0, poles, nullptr);
  for (const short isNew : {0, 1})
    for (const bool isLow : {false, true}) {
      // Side -1 takes the half below v = 10, with curvature .02, and joins it to a face of .02 at
      // positive y, which gives 0. Side 1 takes the half with .06 and a face of .02 at negative y:
      // 200 x .04 / .08 = 100. Reading the wrong half would swap the two results.
      const auto op = m.Connect(jump, 10, isLow ? -1 : 1, m.Make({isLow ? 10. : -10., .02}), 0, 1, 6);
      op->SetNewSpecs(isNew);
      op->Run();
      ASSERT_TRUE(op->IsRunOK());
      EXPECT_NEAR(op->GetMinMaxAngle().GetMax(), 0, 1e-9);
      EXPECT_NEAR(op->GetMinMaxCurvature().GetMin(), isLow ? 0 : 100, 1e-6);
      EXPECT_NEAR(op->GetMinMaxCurvature().GetMax(), isLow ? 0 : 100, 1e-6);
    }
}

// The largest gap lies between samples; so does the smallest one.
TEST(ConnectionOfSurfaces, RefinesTheExtremeGaps) {
  Model m;
  for (const double dz : {0., -.07}) {
    // The gap is |dz + .4 t (1 - t)|. For dz = 0 it grows from 0 at the ends to .1 at x = 20. For
    // dz = -.07 it is largest at the ends and vanishes where t (1 - t) = .175, near x = 9.05.
    const auto op = m.Join({-10}, {10, 0, 0, 0, 0, dz, .1}, 1);
    op->SetOpenSamplingMode(4);
    op->Run();
    ASSERT_TRUE(op->IsRunOK());
    VekMathPoint least[2], most[2];
    const VekMathInterval gap = op->GetMinMaxGap(least, most);
    EXPECT_NEAR(gap.GetMin(), 0, 1e-7);
    EXPECT_NEAR(gap.GetMax(), dz == 0 ? .1 : .07, 1e-9);
    // The two points returned for an extreme must really be that far apart, so they belong to the
    // same place on the edge.
    EXPECT_NEAR(most[0].DistanceTo(most[1]), gap.GetMax(), 1e-12);
    if (dz == 0) {
      // The place is less certain than the value, because the gap is level at its peak: 1e-3 off
      // in x changes it by just 2.5e-10.
      EXPECT_NEAR(most[0].GetX(), 20, 1e-3);
    }
  }
}

TEST(ConnectionOfSurfaces, SplitsGapsAndFindsOverlaps) {
  Model m;
  for (const bool overlaps : {false, true})
    for (const uchar edgeType : {0, 1}) {
      SCOPED_TRACE(std::to_string(overlaps) + std::to_string(edgeType));
      // dy lies in the first face and across the edge, dz along its normal. A negative dy pushes
      // the second face over the first one, which makes the overlap.
      const auto op = m.Join({-10}, {10, 0, 0, 0, overlaps ? -.3 : .3, .04}, 24, false, edgeType);
      op->SetNewSpecs(1);
      op->Run();
      ASSERT_TRUE(op->IsRunOK());
      // The array belongs to the caller, hence the unique_ptr<uchar[]>. Its first five entries are
      // checked.
      const std::unique_ptr<uchar[]> found(op->GetOverlap());
      for (int i = 0; i < 5; ++i) EXPECT_EQ(found[i] != 0, overlaps);
      if (edgeType == 0) continue;
      // The part of the gap within the face keeps its sign, negative for an overlap, and the part
      // along the normal is reported separately.
      EXPECT_NEAR(op->GetMaxTgtGap(), overlaps ? -.3 : .3, 1e-9);
      EXPECT_NEAR(op->GetMaxNoGap(), .04, 1e-9);
    }
}

TEST(ConnectionOfSurfaces, StopsAtAnAngleAndFindsExactOnes) {
  Model m;
  const auto op = m.Join({-10}, {10, 0, 0, .2}, 2);
  op->SetNewSpecs(1);
  // The angle of .2 is above this limit, so the flag is raised. The same checker then runs again
  // with .3, which .2 doesn't reach, and the flag must be down again.
  op->SetStopOnAngleTolerance(.1);
  op->Run();
  EXPECT_TRUE(op->GetStopOnAngleTolerance());
  EXPECT_NEAR(op->GetMinMaxAngle().GetMin(), .2, 1e-9);
  op->SetStopOnAngleTolerance(.3);
  // In this mode the extremes are held to 1e-6 instead of 1e-9.
  op->SetExactG1MinMaxMode(1);
  op->Run();
  EXPECT_FALSE(op->GetStopOnAngleTolerance());
  EXPECT_NEAR(op->GetMinMaxAngle().GetMin(), .2, 1e-6);
  EXPECT_NEAR(op->GetMinMaxAngle().GetMax(), .2, 1e-6);
}

TEST(ConnectionOfSurfaces, AreRecordedAndCompared) {
  for (const uchar edgeType : {0, 1})
    CheckReplay("VekConnectCheckerInterfaceOfSurfaces", [edgeType](bool first) {
      Model m;
      // The two runs differ in this angle alone, .1 or .2. Both are above the stop limit of .05
      // set below, and 63 asks for all six bits at once.
      const auto op = m.Join({-10, .02}, {10, .03, 0, first ? .1 : .2, .03, .04}, 63, false, edgeType);
      op->SetNewSpecs(1);
      op->SetStopOnAngleTolerance(.05);
      op->SetCurvatureTolerances(.025, 1);  // the first face counts as flat
      op->Run();
      EXPECT_TRUE(op->IsRunOK());
    });
}

// Two quarters of a ball, from the equator to the pole, where the parameter lines along the equator have shrunk.
TEST(ConnectionOfSurfaces, EndsAtAPole) {
  const TestModel m;
  // A quarter of a great circle of radius 10 is 10 x pi / 2 long. The parameters of the sphere are
  // lengths, so this is the last u of the first quarter, the first u of the second one, and the v
  // of the pole.
  const double side = 5 * VekPI;
  VekSurface* const quarters[] = {m.factory->CreateSphere(VekMathAxis(), 10, 0, VekPIBY2, 0, VekPIBY2),
                                  m.factory->CreateSphere(VekMathAxis(), 10, VekPIBY2, VekPI, 0, VekPIBY2)};
  VekPCurve* on[2];
  for (const int i : {0, 1})
    on[i] =
        m.factory->CreatePLine(quarters[i]->CreateParam(side, 0), quarters[i]->CreateParam(side, side), quarters[i]);
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateIntCurve(on[0], on[1]);
  const VekPointOnEdgeCurve *const start = m.factory->CreatePointOnEdgeCurve(edge, edge->GetStartLimit(), edge),
                                   *const end = m.factory->CreatePointOnEdgeCurve(edge, edge->GetEndLimit(), edge);
  for (const short isNew : {0, 1}) {
    // The edge climbs along v. The first quarter has the smaller u and lies to its left, the
    // second to its right, hence 1 and -1.
    const std::unique_ptr<VekConnectCheckerInterfaceOfSurfaces> op(
        VekCreateConnectChecker(m.factory, m.newest, edge, quarters[0], quarters[1], start, end, on[0], on[1], 1, -1));
    op->SetTypeOfEvaluation(7);
    op->SetNewSpecs(isNew);
    op->Run();
    // At the pole the derivative along u vanishes, so a normal from the plain cross product would
    // have no direction there. The run must still succeed, and both quarters belong to one ball,
    // so angle and curvature deviation are 0.
    ASSERT_TRUE(op->IsRunOK()) << isNew;
    EXPECT_NEAR(op->GetMinMaxAngle().GetMax(), 0, 1e-9);
    EXPECT_NEAR(op->GetMinMaxCurvature().GetMax(), 0, 1e-6);
  }
}

// A wall through the axis of a free-form spire stands upright on it, also at the tip.
TEST(ConnectionOfSurfaces, EndsAtATip) {
  const TestModel m;
  // The radius of 10 shrinks to nothing over a height of 20, so the ruling reaches the tip at
  // minus hypot(10, 20). The surface starts exactly there.
  VekSurface* const cone = m.factory->CreateCone(VekMathAxis(), 10, std::atan(2), 0, Vek2PI, -std::hypot(10, 20), 30);
  const VekSurLimits all = cone->GetLimits();
  VekSurface* const spire = VekMathNurbsBipar(cone, &all, cone->GetToleranceObject()).ConvertToNurbsSurface(m.factory);
  VekSurface* const wall = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0)));
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(m.factory, m.newest, wall, spire, VekSkillRunNow));
  // The wall contains the axis and cuts the spire in two rulings, one on each side, which meet at
  // the tip.
  ASSERT_EQ(meeting->GetNumberOfCurves(), 2);
  while (meeting->NextCurve()) {
    VekEdgeCurve* const edge = meeting->GetEdgeCurve();
    const VekPointOnEdgeCurve *const start = m.factory->CreatePointOnEdgeCurve(edge, edge->GetStartLimit(), edge),
                                     *const end = m.factory->CreatePointOnEdgeCurve(edge, edge->GetEndLimit(), edge);
    const std::unique_ptr<VekConnectCheckerInterfaceOfSurfaces> op(
        VekCreateConnectChecker(m.factory, m.newest, edge, wall, spire, start, end, meeting->GetPCurve(wall),
                                meeting->GetPCurve(spire), 1, -1));
    op->SetTypeOfEvaluation(2);
    op->Run();
    // Checking the smallest as well as the largest angle makes sure that no point is off, the one
    // at the tip included.
    EXPECT_NEAR(op->GetMinMaxAngle().GetMin(), VekPIBY2, 1e-6);
    EXPECT_NEAR(op->GetMinMaxAngle().GetMax(), VekPIBY2, 1e-6);
  }
}

// A cut through a roof, up to its ridge. Beside that end, the ridge itself runs through one of the two faces.
TEST(ConnectionOfSurfaces, EndsAtARidgeThatRunsAslant) {
  const TestModel m;
  VekMathGridOfPoints poles(3, 2);
  // Degree 1 with a knot at 50 makes a crease: the roof rises from 0 to 25 at x = 50 and falls
  // again. The normals of its two halves are 2 atan(.5), about .93, apart.
  for (int i = 0; i < 3; ++i)
    for (const int j : {0, 1}) poles(i, j) = VekMathPoint(50 * i, 100 * j, i == 1 ? 25 : 0);
  VekSurface* const roof =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 50, 100}), MakeKnots(1, {0, 100}), 0, poles, nullptr);
  // The cut starts on the ridge at (50, 40) and leaves it to one side or the other, so each of the
  // two faces gets the ridge in turn.
  for (const double far : {10., 90.}) {
    VekPCurve* on[2];
    // Both p-curves are the same line on the same roof. The right answer is an angle of 0, and a
    // normal taken from beyond the ridge would show up as about .93.
    for (VekPCurve*& one : on)
      one = m.factory->CreatePLine(roof->CreateParam(50, 40), roof->CreateParam(far, 90), roof);
    VekEdgeCurve* const edge =
        VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateIntCurve(on[0], on[1]);
    const std::unique_ptr<VekConnectCheckerInterfaceOfSurfaces> op(VekCreateConnectChecker(
        m.factory, m.newest, edge, roof, roof, m.factory->CreatePointOnEdgeCurve(edge, edge->GetStartLimit(), edge),
        m.factory->CreatePointOnEdgeCurve(edge, edge->GetEndLimit(), edge), on[0], on[1], -1, 1));
    op->SetTypeOfEvaluation(2);
    op->Run();
    ASSERT_TRUE(op->IsRunOK());
    EXPECT_NEAR(op->GetMinMaxAngle().GetMax(), 0, 1e-9) << far;
  }
}

// Faces that are straight across their edge differ in nothing but the rounding of their curvatures: a free-form floor,
// and a wall or a cone on it.
TEST(ConnectionOfSurfaces, StraightFreeFormFaces) {
  const TestModel m;
  // Conversion turns a plane or a cone into a free-form surface, whose curvatures come out of
  // rounded arithmetic instead of being exactly 0.
  const auto convert = [&](VekSurface* surface, const VekSurLimits& part) {
    return VekMathNurbsBipar(surface, &part, surface->GetToleranceObject()).ConvertToNurbsSurface(m.factory);
  };
  const auto makeSquare = [&](const VekMathVector& normal) {
    VekSurface* const plane = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), normal));
    return convert(plane, VekSurLimits(-60, -60, 60, 60, plane->GetParamReference()));
  };
  VekSurface* const floor = makeSquare(VekMathVector(0, 0, 1));
  // From -9 to 9 along the rulings the cone passes through the floor at radius 10 and stays clear
  // of its tip, which lies beyond -22.
  VekSurface* const cone = m.factory->CreateCone(VekMathAxis(), 10, std::atan(2), 0, Vek2PI, -9, 9);
  for (VekSurface* const other : {makeSquare(VekMathVector(0, 1, 0)), convert(cone, cone->GetLimits())}) {
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(m.factory, m.newest, floor, other, VekSkillRunNow));
    ASSERT_TRUE(meeting->NextCurve());
    VekEdgeCurve* const edge = meeting->GetEdgeCurve();
    const std::unique_ptr<VekConnectCheckerInterfaceOfSurfaces> op(VekCreateConnectChecker(
        m.factory, m.newest, edge, floor, other, m.factory->CreatePointOnEdgeCurve(edge, edge->GetStartLimit(), edge),
        m.factory->CreatePointOnEdgeCurve(edge, edge->GetEndLimit(), edge), meeting->GetPCurve(0),
        meeting->GetPCurve(1), 1, -1));
    op->SetTypeOfEvaluation(4);
    op->SetNewSpecs(0);
    op->Run();
    // The comparison is exact on purpose. The deviation is relative, so rounding alone could make
    // it large: curvatures of 1e-17 and 3e-17 would differ by 200 x 2 / 4 = 100 percent unless
    // both count as flat.
    EXPECT_EQ(op->GetMinMaxCurvature().GetMax(), 0);
  }
}

// A parabola z = bend y^2 / 2 over y in [0, 10], turned and moved like a face, leaves the border of one.
TEST(ConnectionOfCurveAndSurface, MeasuresTheFaultsOfAJoint) {
  // `curve` borrows the Face fields for a curve; join below uses its width, bend, turn, dy and dz,
  // and leaves growth and bulge aside.
  const struct {
    const char* name;
    Face face, curve;
    double gap, angle, k1, k2;
  } cases[] = {
      {"smooth", {-10, .02}, {10, .02}, 0, 0, .02, .02},
      {"gap", {-10, .02}, {10, .02, 0, 0, .03, .04}, .05, 0, .02, .02},
      {"angle", {-10}, {10, 0, 0, .1}, 0, .1, 0, 0},
      {"curvature", {-10, .02}, {10, .03}, 0, 0, .02, .03},
      {"other side", {-10, .02}, {10, -.03}, 0, 0, .02, -.03},
  };
  const auto join = [](const Model& m, const Face& face, const Face& c, double flat = 1e-9) {
    VekMathSetOfPoints poles(3);
    for (int i = 0; i < 3; ++i) {
      // A parabola that starts level has its first two poles at z = 0 and the last at its end
      // height, for a bend of .02 and a width of 10 at (0, 0), (5, 0) and (10, 1).
      const double y = c.width * i / 2, z = i == 2 ? c.bend * c.width * c.width / 2 : 0;
      // x = 20 is the middle of the face's border, away from its corners.
      poles[i] = VekMathPoint(20 * m.s, (y * std::cos(c.turn) - z * std::sin(c.turn) + c.dy) * m.s,
                              (y * std::sin(c.turn) + z * std::cos(c.turn) + c.dz) * m.s);
    }
    VekCurve* const curve = m.factory->CreateNurbsCurve(MakeKnots(2, {0, 10 * m.s}), 0, poles, nullptr);
    VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateSimCurve(curve);
    const VekPointOnEdgeCurve* const start = m.factory->CreatePointOnEdgeCurve(curve, curve->GetStartLimit(), edge);
    const VekPointOnEdgeCurve* const end = m.factory->CreatePointOnEdgeCurve(curve, curve->GetEndLimit(), edge);
    const VekSurface* const surface = m.Make(face);
    // `start` goes in twice: as one end of the curve's range and as the point where it meets the
    // face.
    std::unique_ptr<VekConnectCheckerInterfaceOfCurveSurface> op(
        VekCreateConnectChecker(m.factory, m.newest, edge, start, end, start, surface, surface->GetLimits()));
    op->SetTypeOfEvaluation(7);
    op->SetCurvatureTolerances(flat, 1e9);
    op->Run();
    return op;
  };
  for (const double scale : {1., 1e-2, 1e2})
    for (const auto& c : cases) {
      SCOPED_TRACE(std::string(c.name) + ", scale " + std::to_string(scale));
      Model m(scale);
      const auto op = join(m, c.face, c.curve);
      ASSERT_TRUE(op->IsRunOK());
      EXPECT_NEAR(op->GetDistance(), c.gap * scale, 1e-6 * scale);
      EXPECT_NEAR(op->GetAngle(), c.angle, 1e-6);
      double deviation = -1;
      uchar isSame = 2;
      ASSERT_TRUE(op->GetCurvatureDeviation(deviation, isSame));
      const double sum = std::fabs(c.k1) + std::fabs(c.k2);
      EXPECT_NEAR(deviation, sum > 0 ? 200 * std::fabs(c.k1 - c.k2) / sum : 0, 1e-4);
      // A flat partner has curvature 0, which makes the product 0 and counts as the same
      // convexity. Opposite signs are what makes it differ.
      EXPECT_EQ(isSame != 0, c.k1 * c.k2 >= 0);
    }
  CheckReplay("VekConnectCheckerInterfaceOfCurveSurface", [&](bool first) {
    // The temporary Model lives until the end of the whole expression, so its container is still
    // open when the result is read. With a limit of .025 the face, at .02, counts as flat.
    EXPECT_TRUE(join(Model(), {-10, .02}, {10, .03, 0, first ? .1 : .2, .03, .04}, .025)->IsRunOK());
  });
}

TEST(ConnectionOfSurfaces, GapsReachIntoANotchOfAShortArc) {
  const TestModel model;
  const Notched notched;
  VekPlane* const floor = model.factory->CreatePlane(VekMathPlane());
  // This plane is spanned by x and z, so the line at v = 0 on it is the x axis, which also lies in
  // the floor.
  VekPlane* const wall = model.factory->CreatePlane(VekMathPoint(), VekMathPoint(1, 0, 0), VekMathPoint(0, 0, 1));
  VekPCurve* const curve = notched.MakePCurve(model.factory, floor);
  VekPCurve* const line = model.factory->CreatePLine(wall->CreateParam(0, 0), wall->CreateParam(100, 0), wall);
  // The two borders part at the notch, so the edge is merged from two separate curves rather than
  // made as a common one.
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(curve, line);
  const VekPointOnEdgeCurve *const start = model.factory->CreatePointOnEdgeCurve(edge, edge->GetStartLimit(), edge),
                                   *const end = model.factory->CreatePointOnEdgeCurve(edge, edge->GetEndLimit(), edge);
  const std::unique_ptr<VekConnectCheckerInterfaceOfSurfaces> op(
      VekCreateConnectChecker(model.factory, model.newest, edge, floor, wall, start, end, curve, line, 1, 1));
  op->SetTypeOfEvaluation(1);
  op->Run();
  // The line keeps to the axis, so the largest gap is the full depth of the notch. A narrow notch
  // can fall between evenly spaced samples, and the result would then come out too small.
  EXPECT_NEAR(op->GetMinMaxGap().GetMax(), notched.depth, 1e-6);
}

TEST(ConnectionOfSurfaces, ExtremeAnglesReachIntoANotchOfAShortPatch) {
  const TestModel model;
  const Notched notched;
  VekSurface* const floor = model.factory->CreatePlane(VekMathPlane());
  // Row 0 is the straight x axis and row 1 lies one unit beside it, raised by the notch. The
  // border touches the floor everywhere, while the slope across it is notch / 1.
  VekSurface* const sheet = notched.MakeSurface(
      model.factory, 2, [](double x, double notch, int row) { return VekMathPoint(x, row, row * notch); });
  VekPCurve *const onFloor = model.factory->CreatePLine(floor->CreateParam(0, 0), floor->CreateParam(100, 0), floor),
                   *const onSheet =
                       model.factory->CreatePLine(sheet->CreateParam(0, 0), sheet->CreateParam(100, 0), sheet);
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateIntCurve(onFloor, onSheet);
  const VekPointOnEdgeCurve *const start = model.factory->CreatePointOnEdgeCurve(edge, edge->GetStartLimit(), edge),
                                   *const end = model.factory->CreatePointOnEdgeCurve(edge, edge->GetEndLimit(), edge);
  // The floor is taken on the right of the edge and the sheet on the left, so where there is no
  // notch they continue each other at an angle of 0.
  const std::unique_ptr<VekConnectCheckerInterfaceOfSurfaces> op(
      VekCreateConnectChecker(model.factory, model.newest, edge, floor, sheet, start, end, onFloor, onSheet, -1, 1));
  op->SetTypeOfEvaluation(2);
  op->SetNewSpecs(1);
  op->SetExactG1MinMaxMode(1);
  op->Run();
  VekMathPoint places[2];
  VekMathVector normals[2];
  // The steepest place is the bottom of the notch, with slope `depth` over a width of 1, hence
  // atan(depth).
  EXPECT_NEAR(op->GetMinMaxAngle(places, normals).GetMax(), std::atan(notched.depth), 1e-6);
}
