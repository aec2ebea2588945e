// How far surfaces can be offset, where they are twisted, and the offsets themselves.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <random>

#include "ImportedShapes.h"
#include "MakeKnots.h"
#include "Notched.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "RoundedCopy.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekError.h"
#include "VekFilletSurface.h"
#include "VekGenericRuledSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekIPGMConnectTool.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathCurvature.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLine.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmOutput.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/extension/ArePointsOnIsopar.h"
#include "pelmora/extension/VekLineRevolEquationX.h"
#include "pelmora/extension/VekMaxOffset.h"
#include "pelmora/extension/VekOffsetNormalSystem.h"
#include "pelmora/extension/VekOffsetOperator.h"
#include "pelmora/extension/VekOffsetPCurve.h"
#include "pelmora/extension/VekSurfaceCurvatureFunction.h"
#include "pelmora/extension/VekTwistAnalysis.h"
#include "pelmora/extension/VekValidOffset.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/ExtensionFactories.h"

namespace {

// Checks the largest offset a surface allows on either side, the places where it is twisted, and
// the offset surfaces and curves themselves. Expected values come from closed forms, from dense
// sampling of curvatures and normals, or from the base point moved along its normal. VekMaxOffset
// often runs first, and its threshold then sets the distance for an offset operator or a twist
// analysis. Scene owns the model that holds the surfaces, and its scale s lets some tests repeat
// their checks in a small or a large model.
constexpr double kPi = 3.14159265358979323846;
const VekMathAxis kFrame;

struct Scene : TestModel {
  using TestModel::TestModel;
  // Built over the maximal limits of the base, so the offset covers the whole surface and not only
  // the part in use.
  VekSurface* Offset(VekSurface* surface, double by) const {
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateOffsetSurface(by, surface,
                                                                                              surface->GetMaxLimits());
  }
  // A sheet whose middle row of control points crosses over: its normal turns round inside.
  VekSurface* MakeTwisted(bool isTwisted) const {
    // In the twisted sheet the upper row of poles is swapped. At the share w of v a row is 10 * (1
    // - 2w) wide in units of s, so it shrinks to a point at w = 0.5, and its direction is reversed
    // beyond. The fold therefore lies at v = 5 * s.
    const VekKnotVector knots = MakeKnots(1, {0, 10 * s});
    VekMathGridOfPoints poles(2, 2);
    poles(0, 0) = VekMathPoint(0, 0, 0);
    poles(1, 0) = VekMathPoint(10 * s, 0, 0);
    poles(0, 1) = VekMathPoint(isTwisted ? 10 * s : 0, 10 * s, 0);
    poles(1, 1) = VekMathPoint(isTwisted ? 0 : 10 * s, 10 * s, 0);
    return factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  }
};

TEST(MaxOffset, IsThatOfClosedForms) {
  // The two values stay 0 unless a row sets them, because the operator must report a threshold of
  // 0 on a side that is infinite or null.
  struct Case {
    const char* name;
    VekSurface* surface;
    VekThresholdType positive, negative;
    double positiveValue = 0, negativeValue = 0;
  };
  for (const double s : {1.0, 0.01}) {
    const Scene scene(s);
    VekGeoFactory* f = scene.factory;
    VekSurface* cylinder = f->CreateCylinder(kFrame, 10 * s, 0, 20 * s, 0, 2 * kPi);
    VekSurface* turned =
        f->CreateRevolutionSurface(f->CreateLine(VekMathPoint(10 * s, 0, 0), VekMathPoint(10 * s, 0, 20 * s)),
                                   VekCrvLimits(0, 20 * s, nullptr), kFrame, 0, 1);
    VekMathVector normal;
    turned->EvalNormal(turned->CreateParam(s, 0), normal);
    // Which way the normal of a turned line points is measured, not assumed. The limit of 10 * s
    // is then expected on the side that faces the axis.
    const bool isOut = normal.GetX() > 0;
    // Positive offsets go along the normal. The torus may grow until its tube reaches the axis, 10
    // - 2 = 8, and shrink by its tube radius 2, while its outer half faces away from the axis and
    // may grow without end. The cone's 10 / sin(60 degrees) is about 11.55, and the offset
    // cylinder has radius 10 + 2 = 12. All of these are multiplied by s.
    const Case cases[] = {
        {"plane", f->CreatePlane(VekMathPlane()), VekThresholdInfinite, VekThresholdInfinite},
        {"sphere", f->CreateSphere(kFrame, 10 * s), VekThresholdInfinite, VekThresholdFinite, 0, -10 * s},
        {"cylinder", cylinder, VekThresholdInfinite, VekThresholdFinite, 0, -10 * s},
        {"cone", f->CreateCone(kFrame, 10 * s, kPi / 3, 0, 2 * kPi, 0, 10 * s), VekThresholdInfinite,
         VekThresholdFinite, 0, -10 * s / std::sin(kPi / 3)},
        {"cone from its apex", f->CreateCone(kFrame, 0, kPi / 3, 0, 2 * kPi, 0, 10 * s), VekThresholdInfinite,
         VekThresholdNull},
        {"torus", f->CreateTorus(kFrame, 10 * s, 0, 2 * kPi, 2 * s, 0, 2 * kPi), VekThresholdFinite, VekThresholdFinite,
         8 * s, -2 * s},
        {"its outer half", f->CreateTorus(kFrame, 10 * s, 0, 2 * kPi, 2 * s, -kPi / 2, kPi / 2), VekThresholdInfinite,
         VekThresholdFinite, 0, -2 * s},
        {"offset", scene.Offset(cylinder, 2 * s), VekThresholdInfinite, VekThresholdFinite, 0, -12 * s},
        {"turned line", turned, isOut ? VekThresholdInfinite : VekThresholdFinite,
         isOut ? VekThresholdFinite : VekThresholdInfinite, isOut ? 0 : 10 * s, isOut ? -10 * s : 0},
    };
    for (const Case& c : cases) {
      SCOPED_TRACE(c.name);
      VekMaxOffset op(f, scene.newest, c.surface, c.surface->GetLimits());
      op.Run();
      EXPECT_EQ(op.GetPositiveFlag(), c.positive);
      EXPECT_EQ(op.GetNegativeFlag(), c.negative);
      EXPECT_NEAR(op.GetPositiveThreshold(), c.positiveValue, 1e-6 * s);
      EXPECT_NEAR(op.GetNegativeThreshold(), c.negativeValue, 1e-6 * s);
    }
  }
}

// A ball as other programs write it: of rational arcs, turned in space, with four decimals. Rounding kinks its poles.
TEST(MaxOffset, OfAnImportedBallIsItsRadius) {
  const Scene scene;
  for (const double radius : {10.65, 57.15, 161.95})
    for (const bool isMirrored : {false, true}) {
      // The three axes are unit vectors at right angles. Reversing z turns the frame left-handed,
      // which reverses the normals of the ball, so the finite limit moves from the negative side
      // to the positive one.
      const VekMathVector x(2. / 3, 1. / 3, 2. / 3), y(1. / 3, 2. / 3, -2. / 3), z = (x ^ y) * (isMirrored ? -1 : 1);
      VekSurface* const ball = Import(scene.factory, {VekMath3x3Matrix(x, y, z), {}}, MakeBall(0, radius));
      VekMaxOffset op(scene.factory, scene.newest, ball, ball->GetLimits());
      op.Run();
      EXPECT_EQ(isMirrored ? op.GetNegativeFlag() : op.GetPositiveFlag(), VekThresholdInfinite) << radius;
      EXPECT_NEAR(isMirrored ? op.GetPositiveThreshold() : -op.GetNegativeThreshold(), radius, 1e-3);
    }
}

// Lines that run from a tip to an arch are straight up to rounding, whichever parameter follows them.
TEST(MaxOffset, ATipEndsOffsetsOnOneSideOnly) {
  const Scene scene;
  const VekMathPoint tip(5.3, -7.1, 20.7), arch[] = {{-10.1, 0.3, 0.2}, {0.7, 17.9, 1.3}, {11.3, -0.9, -0.7}};
  // The straight direction has degree 1 and the arch degree 2. The flag picks which of the two
  // knot vectors serves u, and the size of the pole grid has to follow it.
  const VekKnotVector knots[] = {MakeKnots(1, {0, 10}), MakeKnots(2, {0, 10})};
  for (const bool startsAlongArch : {false, true}) {
    VekMathGridOfPoints poles(startsAlongArch ? 3 : 2, startsAlongArch ? 2 : 3);
    for (int i = 0; i < 3; ++i)
      for (const int isOut : {0, 1}) (startsAlongArch ? poles(i, isOut) : poles(isOut, i)) = isOut ? arch[i] : tip;
    const VekSurface* const fan =
        scene.factory->CreateNurbsSurface(knots[startsAlongArch], knots[!startsAlongArch], 0, poles, nullptr);
    VekMaxOffset op(scene.factory, scene.newest, fan, fan->GetLimits());
    op.Run();
    // Exchanging u and v reverses the normal, so the side that the tip closes changes with it. The
    // other side must stay infinite even though rounding leaves the lines slightly curved.
    EXPECT_EQ(op.GetPositiveFlag(), startsAlongArch ? VekThresholdInfinite : VekThresholdNull);
    EXPECT_EQ(op.GetNegativeFlag(), startsAlongArch ? VekThresholdNull : VekThresholdInfinite);
  }
}

TEST(MaxOffset, SurfacesThatTurnOverHaveNone) {
  for (const bool isTwisted : {false, true}) {
    const Scene scene;
    VekMathSetOfPointsND params(1), values(6), d1(6), d2(6);
    for (const double t : {0., 10.}) {  // the first and the last ruling cross, or run side by side
      // A row holds the two ends of one ruling, (t, 0, 0) and (t or 10 - t, 10, 0). When twisted,
      // the rulings run from (0, 0) to (10, 10) and from (10, 0) to (0, 10), which cross at (5, 5,
      // 0). The slopes are the derivatives of the row by t.
      const double row[] = {t, 0, 0, isTwisted ? 10 - t : t, 10, 0}, slope[] = {1, 0, 0, isTwisted ? -1. : 1., 0, 0},
                   none[6] = {};
      params.AddPoint(&t), values.AddPoint(row), d1.AddPoint(slope), d2.AddPoint(none);
    }
    const VekSurface* const ruled = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
                                        ->CreateGenericRuledSurface(params, values, d1, d2, 0, 3);
    VekMaxOffset op(scene.factory, scene.newest, ruled, ruled->GetLimits());
    op.Run();
    // A surface that turns over has no usable normal side, so both flags are null. Run side by
    // side, the rulings make a flat sheet without any limit.
    EXPECT_EQ(op.GetPositiveFlag(), isTwisted ? VekThresholdNull : VekThresholdInfinite);
    EXPECT_EQ(op.GetNegativeFlag(), op.GetPositiveFlag());
    op.RunTwistAnalysis();
    double u, v;
    // The place of a twist is asked for after RunTwistAnalysis, and the answer itself tells
    // whether there is one.
    ASSERT_EQ(op.GetTwistUV(u, v), isTwisted);
    if (isTwisted) {
      EXPECT_LT(ruled->EvalPoint(ruled->CreateParam(u, v)).DistanceTo(VekMathPoint(5, 5, 0)), 0.1);
    }
  }
}

TEST(MaxOffset, IsNeverAboveTheSmallestRadius) {
  for (const std::string& kind : RandomSurfaces::Kinds())
    for (const unsigned seed : {1u, 9u, 24u, 33u}) {  // the latter have narrow ridges
      SCOPED_TRACE(kind + " " + std::to_string(seed));
      const Scene scene;
      const VekSurface* surface = RandomSurfaces(scene.factory, seed).Make(kind);
      const VekSurLimits limits = surface->GetLimits();
      double u0, v0, u1, v1;
      limits.GetExtremities(u0, v0, u1, v1);
      VekMaxOffset op(scene.factory, scene.newest, surface, limits);
      op.Run();
      // The first entry collects the largest curvature that bends towards the positive side, the
      // second the largest towards the negative side. Starting both at 0 means that a side without
      // such a bend stays at 0.
      double sharpest[2] = {0, 0};
      constexpr int n = 150;
      for (int i = 1; i < n; ++i)
        for (int j = 1; j < n; ++j) {
          const VekSurParam param = surface->CreateParam(u0 + (u1 - u0) * i / n, v0 + (v1 - v0) * j / n);
          VekMathVector Su, Sv, Suu, Suv, Svv;
          surface->EvalFirstDeriv(param, Su, Sv);
          surface->EvalSecondDeriv(param, Suu, Suv, Svv);
          double k1, k2;
          VekMathDirection2D d1, d2;
          // Where the principal curvatures cannot be computed the place says nothing about a limit
          // and is skipped.
          if (ComputePrincipalCurvatures(Su, Sv, Suu, Suv, Svv, k1, d1, k2, d2) != 0) continue;
          sharpest[0] = std::max(sharpest[0], k1), sharpest[1] = std::max(sharpest[1], -k2);
        }
      // A finite offset may not exceed the radius of the sharpest bend, so offset times curvature
      // stays at 1 or less: a curvature of 0.2 allows at most 5. An infinite side must have been
      // practically flat in that direction. A null flag makes no claim that sampling could refute.
      const auto check = [&](VekThresholdType type, double value, double sharpest) {
        if (type == VekThresholdInfinite) {
          EXPECT_LT(sharpest, 1.1e-6);
        }
        if (type == VekThresholdFinite) {
          EXPECT_LE(std::fabs(value) * sharpest, 1 + 1e-4);
        }
      };
      check(op.GetPositiveFlag(), op.GetPositiveThreshold(), sharpest[0]);
      check(op.GetNegativeFlag(), op.GetNegativeThreshold(), sharpest[1]);
    }
}

TEST(MaxOffset, APatchOfAHighDegreeIsSearchedMoreClosely) {
  const Scene scene;
  // Ten poles in each direction with degree 9 make a single patch, whose poles swing between
  // heights of -400 and 400 over a square of 100. One patch thus holds many bends, and a search
  // with few samples for each patch would miss the sharpest.
  constexpr int n = 9;
  VekMathGridOfPoints poles(n + 1, n + 1);
  for (int i = 0; i <= n; ++i)
    for (int j = 0; j <= n; ++j)
      poles(i, j) = VekMathPoint(100. * i / n, 100. * j / n, 400 * std::sin(11 * (i + 1) * (j + 2)));
  const VekKnotVector knots = MakeKnots(n, {0, 100});
  const VekSurface* const surface = scene.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  VekMaxOffset op(scene.factory, scene.newest, surface, surface->GetLimits());
  op.Run();
  double atSharpestBend;
  // The place belongs to exactly these poles, degree and knots. Whoever changes one of them has to
  // find the sharpest bend again, or the comparison means nothing.
  op.LocalMaxOffset(surface->CreateParam(97.928, 1.631), -1, atSharpestBend);
  EXPECT_NEAR(op.GetNegativeThreshold(), atSharpestBend, 1e-3);
}

TEST(MaxOffset, TheSharpestBendOfManyPatchesIsFound) {
  const Scene scene;
  constexpr int n = 10;
  // The standard fixes the numbers this generator gives for a seed, so the surface is the same on
  // every platform. They are scaled by hand to heights from 0 to below 30 for the same reason: the
  // standard's distributions may differ between libraries.
  std::mt19937 random(1072);
  VekMathGridOfPoints poles(n + 3, n + 3);
  for (int i = 0; i < n + 3; ++i)
    for (int j = 0; j < n + 3; ++j)
      poles(i, j) = VekMathPoint(100. * i / (n + 2), 100. * j / (n + 2), std::ldexp(30. * random(), -32));
  // Eleven knots from 0 to 100 make ten spans, and with degree 3 they need 10 + 3 = 13 poles in
  // each direction, the size of the grid above.
  std::vector<double> places;
  for (int i = 0; i <= n; ++i) places.push_back(10 * i);
  const VekKnotVector knots = MakeKnots(3, places);
  const VekSurface* const surface = scene.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  VekMaxOffset op(scene.factory, scene.newest, surface, surface->GetLimits());
  op.Run();
  double atSharpestBend;
  // This place too is tied to the seed and to the order in which the poles are filled. It lies on
  // the upper border of v, so the search has to include the edges of the domain.
  op.LocalMaxOffset(surface->CreateParam(5.0314, 100.0000), 1, atSharpestBend);
  EXPECT_NEAR(op.GetPositiveThreshold(), atSharpestBend, 1e-3);
}

TEST(MaxOffset, AlongALineIsTheSmallestOfItsPlaces) {
  const Scene scene;
  VekSurface* const surface = RandomSurfaces(scene.factory, 23).Make("extruded NURBS");
  double u0, v0, u1, v1;
  surface->GetLimits().GetExtremities(u0, v0, u1, v1);
  // The path runs diagonally from the shares (0.1, 0.2) to (0.8, 0.9) of the domain, so it follows
  // neither parameter and stays clear of the borders.
  const auto at = [&](double t) {  // from 0 to 1
    return surface->CreateParam(u0 + (0.1 + 0.7 * t) * (u1 - u0), v0 + (0.2 + 0.7 * t) * (v1 - v0));
  };
  VekPCurve* const line = scene.factory->CreatePLine(at(0), at(1), surface);
  VekCrvLimits limits = line->GetLimits();
  VekMaxOffset op(scene.factory, scene.newest, surface, surface->GetLimits());
  VekThresholdType types[2];
  double values[2], smallest[2] = {HUGE_VAL, HUGE_VAL}, local;
  // Types and values are filled in the order positive, negative. A failure here ends the test,
  // because the arrays would hold nothing to compare.
  ASSERT_EQ(op.RunWithGuidePCurve(line, limits, VekMaxOffsetBothSides, types[0], types[1], values[0], values[1]), 1);
  // The reference is the smallest local limit at 20001 places along the line, kept as a size
  // without sign. The negative result is therefore compared with minus that number below.
  for (int i = 0; i <= 20000; ++i)
    for (const int side : {0, 1})
      if (op.LocalMaxOffset(at(i / 20000.), side ? -1 : 1, local) == VekThresholdFinite)
        smallest[side] = std::min(smallest[side], std::fabs(local));
  EXPECT_NEAR(values[0], smallest[0], 1e-3 * smallest[0]);
  EXPECT_NEAR(values[1], -smallest[1], 1e-3 * smallest[1]);
}

TEST(MaxOffset, APlaceMayLieOutsideTheDomain) {
  const Scene scene;
  RandomSurfaces random(scene.factory, 2);
  const VekSurface* const surface = random.Make("NURBS");
  // The three operators differ only in their domain: the whole surface, a part of it, and empty
  // limits. The local limit depends on the surface and the place alone, so all must agree wherever
  // the place lies.
  VekMaxOffset whole(scene.factory, scene.newest, surface, surface->GetLimits()),
      part(scene.factory, scene.newest, surface, random.PartOf(surface)),
      nothing(scene.factory, scene.newest, surface, VekSurLimits());
  for (int i = 0; i < 20; ++i) {
    VekSurParam place;
    place.SetParam(random.Number(0, 1), random.Number(0, 1), surface->GetLimits());
    double expected, value;
    const VekThresholdType type = whole.LocalMaxOffset(place, 1, expected);
    for (VekMaxOffset* const op : {&part, &nothing}) {
      EXPECT_EQ(op->LocalMaxOffset(place, 1, value), type);
      EXPECT_NEAR(value, expected, 1e-6 * expected);
    }
  }
}

TEST(MaxOffset, QuestionsAboutOneOffset) {
  const Scene scene;
  const VekSurface* cylinder = scene.factory->CreateCylinder(kFrame, 10, 0, 20, 0, kPi);
  VekMaxOffset op(scene.factory, scene.newest, cylinder, cylinder->GetMaxLimits());
  // One side is requested here and again for the flat sheet further down, where asking for the
  // other side is an error.
  op.SetRunOption(VekMaxOffsetNegativeSide);
  op.Run();
  double outwards = 5, small = 1e-9, inwards = -5, toAxis = -10;
  EXPECT_TRUE(op.CheckOffset(outwards));  // a cylinder always computes both sides
  EXPECT_TRUE(op.CheckOffset(small));
  EXPECT_TRUE(op.CheckOffset(inwards));
  // At -10 the cylinder has shrunk to its axis, which counts as too far.
  EXPECT_FALSE(op.CheckOffset(toAxis));

  double threshold = 0;
  // On a cylinder each place has the same limit: the radius of 10 towards the axis and none away
  // from it.
  EXPECT_EQ(op.LocalMaxOffset(cylinder->CreateParam(1, 1), -1, threshold), VekThresholdFinite);
  EXPECT_NEAR(threshold, -10, 1e-9);
  EXPECT_EQ(op.LocalMaxOffset(cylinder->CreateParam(1, 1), 1, threshold), VekThresholdInfinite);

  // The inside of a torus beyond the radius of its hole: only the part near the axis is lost.
  const VekSurface* torus = scene.factory->CreateTorus(kFrame, 10, 0, 2 * kPi, 2, 0, 2 * kPi);
  VekMaxOffset onTorus(scene.factory, scene.newest, torus, torus->GetMaxLimits());
  onTorus.Run();
  // An offset of 7 makes the tube 9 thick, still short of the axis at 10, so one patch covers it.
  // With 9 the tube has radius 11 and passes the axis, and the lost strip leaves two.
  EXPECT_EQ(onTorus.IsoparametricPatches(7), 1);
  ASSERT_EQ(onTorus.IsoparametricPatches(9), 2);
  VekSurLimits* region = nullptr;
  ASSERT_TRUE(onTorus.GetNextRegion(&region));
  double u0, v0, u1, v1;
  region->GetExtremities(u0, v0, u1, v1);
  // The good part ends where the grown tube meets the axis, 10 + 11 * cos(a) = 0. The parameter v
  // counts length on a tube of radius 2, so the angle a is v1 / 2, here about 2.71.
  EXPECT_NEAR(v1 / 2, std::acos(-10.0 / 11), 1e-6);
  EXPECT_EQ(onTorus.IsoparametricPatches(-2.5), 0);
  EXPECT_EQ(onTorus.IsoparametricPatches(-2), 0);  // the whole tube shrinks to its middle line
  // The tube is open between 6.28 and 0.1, so the good part consists of two pieces beside the
  // fold. With 8.005 the tube is 10.005 thick, and only about 0.03 radians on each side of the
  // innermost line fold.
  const VekSurface* slitTorus = scene.factory->CreateTorus(kFrame, 10, 0, 2 * kPi, 2, 0.1, 6.28);
  VekMaxOffset onSlitTorus(scene.factory, scene.newest, slitTorus, slitTorus->GetMaxLimits());
  onSlitTorus.Run();
  EXPECT_EQ(onSlitTorus.IsoparametricPatches(8.005), 2);  // a narrow strip folds

  const VekSurface* sheet = scene.MakeTwisted(false);
  VekMaxOffset onSheet(scene.factory, scene.newest, sheet, sheet->GetLimits());
  onSheet.SetRunOption(VekMaxOffsetNegativeSide);
  onSheet.Run();
  // For a free-form sheet only the requested side has been computed, so a question about the
  // positive side throws instead of guessing.
  EXPECT_THROW(onSheet.CheckOffset(outwards), VekError::ThrowSmartPtr);
  // The first domain starts at v = -5, below the sheet, and is refused as soon as it is set. The
  // second lies inside but is only 1e-5 wide, so it is accepted and the later Run throws.
  VekSurLimits outside(0, -5, 1, 1, sheet->GetParamReference()), none(0, 0, 1e-5, 1, sheet->GetParamReference());
  EXPECT_THROW(onSheet.HoldDomain(&outside), VekError::ThrowSmartPtr);
  onSheet.HoldDomain(&none);
  EXPECT_THROW(onSheet.Run(), VekError::ThrowSmartPtr);
}

// Knots from 0 to 1 make a centimetre of a large sheet a short range.
TEST(MaxOffset, ADomainMayHaveShortParameters) {
  const Scene scene;
  const VekSurface* const sheet = MakeSplineSurface(
      scene.factory, [](double u, double v) { return VekMathPoint(3e4 * u, 3e4 * v, 3e4 * u * u); }, 1, 1);
  VekMaxOffset op(scene.factory, scene.newest, sheet,
                  VekSurLimits(0.5, 0.5, 0.5004, 0.5004, sheet->GetParamReference()));
  op.Run();
  // Along u the sheet is a parabola with z = x * x / 3e4. At u = 0.5 its slope is 1 and its second
  // derivative 2 / 3e4, so the radius is (1 + 1) ^ 1.5 * 1.5e4, about 42426. The domain is 0.0004
  // * 3e4 = 12 long.
  EXPECT_NEAR(std::max(op.GetPositiveThreshold(), -op.GetNegativeThreshold()), 1.5e4 * std::pow(2, 1.5), 50);
}

// Half way back to its base, such an offset is folded still.
TEST(MaxOffset, FoldedOffsetsAreSoundAgainNearTheirBase) {
  const Scene scene;
  RandomSurfaces random(scene.factory, 3);
  for (const std::string kind : {"cylinder", "torus", "extruded NURBS", "NURBS"}) {
    SCOPED_TRACE(kind);
    VekSurface* const base = random.Make(kind);
    VekMaxOffset limit(scene.factory, scene.newest, base, base->GetMaxLimits());
    limit.Run();
    const double farthest = limit.GetNegativeThreshold();
    // The offset is made half as far again as the base allows, so it starts out folded. If the
    // limit is -10 it lies at -15.
    const VekSurface* const folded = scene.Offset(base, 1.5 * farthest);
    VekMaxOffset op(scene.factory, scene.newest, folded, folded->GetMaxLimits());
    op.Run();
    // Both offsets lead back towards the base. With a limit of -10 they end at -15 + 2 = -13,
    // which is folded still, and at -15 + 8 = -7, which is sound. The set of allowed offsets of a
    // folded surface thus need not contain those near 0.
    double back = -0.2 * farthest, farBack = -0.8 * farthest;
    EXPECT_FALSE(op.CheckOffset(back));
    EXPECT_TRUE(op.CheckOffset(farBack));
  }
}

// Along a free-form wall. Older rules allow offsets that shrink a fillet to its spine.
TEST(MaxOffset, FilletsKeepSomeRadius) {
  const Scene scene;
  VekPlane* const floor =
      scene.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  floor->SetLimits(VekSurLimits(-50, -50, 150, 50, floor->GetParamReference()));
  const auto bend = [](double u, double v) { return VekMathPoint(100 * u, 3 * std::sin(6 * u), 80 * v - 40); };
  VekSurface* const wall = MakeSplineSurface(scene.factory, bend, 100, 80);
  // The side of the wall is reversed in the second pass, which puts the fillet on its other face.
  for (const int side : {1, -1}) {
    constexpr double kRadius = 5;
    VekConstantFilletTool tool(scene.newest, kRadius);
    auto* const itf = static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
    const std::unique_ptr<VekConnect> blend(
        CreateConnect(scene.factory, scene.newest, floor, 1, wall, side, itf, VekSkillRunNow));
    // This gives back the interface obtained from QueryInterface. It comes after CreateConnect,
    // which needs it while it computes.
    itf->Release();
    // Pieces are walked with Beginning and Next, and a piece may be asked for only after Next has
    // found one.
    blend->Beginning();
    ASSERT_TRUE(blend->Next());
    VekCrvParam start, end;
    int onSide, orientation = 0;
    blend->GetPiece()->GetSupportCurveLimits(start, end, onSide, 0);
    VekSurface* fillet = nullptr;
    VekGeometry* borders[4];
    blend->GetPiece()->CreateSurface(fillet, orientation, start, end, 0, VekConnectPieceCx2::kOnSupport0, borders);
    // Without a software configuration the older rules apply. They accept an offset of the full
    // radius, which the newest rules refuse.
    for (VekSoftwareConfiguration* const rules : {scene.newest, static_cast<VekSoftwareConfiguration*>(nullptr)}) {
      VekMaxOffset op(scene.factory, rules, fillet, fillet->GetLimits());
      op.Run();
      // The spine lies at the fillet's radius on the side that GetSide names, so the offset is 5
      // or -5. One hundredth less, 4.95, leaves some radius and passes under both sets of rules.
      double toSpine = static_cast<VekFilletSurface*>(fillet)->GetSide() * kRadius, less = 0.99 * toSpine;
      EXPECT_EQ(op.CheckOffset(toSpine), rules == nullptr);
      EXPECT_TRUE(op.CheckOffset(less));
    }
  }
}

TEST(TwistAnalysis, FindsNothingInLimitsWithoutWidth) {
  const Scene scene;
  const VekSurface* const ring = scene.factory->CreateTorus(kFrame, 10, 0, 2 * kPi, 2, 0, 2 * kPi);
  // The limits run from u = 3 to u = 3. Nothing can be twisted on a line, and the run must say so
  // instead of failing.
  VekTwistAnalysis op(scene.factory, scene.newest, ring, VekSurLimits(3, 0, 3, 5, ring->GetParamReference()));
  op.SetCurvatureThreshold(1);
  op.Run();
  EXPECT_FALSE(op.IsTwisted());
}

TEST(OffsetOperator, KeepsWhatIsExact) {
  const Scene scene;
  VekPlane* const plane =
      scene.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  plane->SetLimits(VekSurLimits(0, 0, 10, 10, plane->GetParamReference()));
  VekSurface* const surfaces[] = {plane, scene.factory->CreateCylinder(kFrame, 10, 0, 20, 0, 2 * kPi),
                                  scene.factory->CreateCone(kFrame, 10, kPi / 4, 0, 2 * kPi, -5, 5),
                                  scene.factory->CreateSphere(kFrame, 10),
                                  scene.factory->CreateTorus(kFrame, 10, 0, 2 * kPi, 2, 0, 2 * kPi)};
  for (VekSurface* const surface : surfaces)
    for (const int cuts : {0, 1}) {
      const VekSurLimits limits = surface->GetLimits();
      const std::unique_ptr<VekOffsetOperator> op(
          VekCreateOffsetOperator(scene.factory, scene.newest, surface, 1, &limits));
      // Approximation and cutting are both allowed here, yet neither may be used: the offset of a
      // plane, cylinder, cone, sphere or torus is a surface of the same type.
      op->SetApproximation(0.001, 2);
      op->SetCutting(cuts);
      EXPECT_EQ(op->Run(), 1);
      EXPECT_EQ(op->GetDiagnostic(), 1);
      VekSurface* patch = nullptr;
      op->GetPatch(patch);
      ASSERT_TRUE(patch);
      EXPECT_EQ(patch->GetType(), surface->GetType());

      // Without limits the whole surface has its offset, not only the part in use.
      const std::unique_ptr<VekOffsetOperator> whole(
          VekCreateOffsetOperator(scene.factory, scene.newest, surface, cuts ? 1 : -1));
      // The pass also picks the side, 1 with cuts and -1 without, so the whole surface is offset
      // both ways.
      whole->Run();
      VekSurface* result = nullptr;
      whole->GetResult(result);
      ASSERT_TRUE(result);
      EXPECT_TRUE(result->GetLimits().IsContaining(surface->GetMaxLimits()));
    }
}

// No surface reaches beyond the model, but that is what limits of 1e9 say of a plane or cylinder.
TEST(OffsetOperator, TakesEndlessLimitsForThoseOfTheModel) {
  TestModel m;
  VekSurface* const surfaces[] = {m.factory->CreatePlane(VekMathPlane()),
                                  m.factory->CreateCylinder(VekMathAxis(), 20, -9e5, 9e5, 0, Vek2PI)};
  for (VekSurface* const surface : surfaces) {
    double low[2], high[2];
    surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    // Only v is made endless. The limits in u stay those of the surface, so a refusal could come
    // from v alone.
    const VekSurLimits endless(low[0], -1e9, high[0], 1e9, surface->GetParamReference());
    const std::unique_ptr<VekOffsetOperator> op(VekCreateOffsetOperator(m.factory, m.newest, surface, 3, &endless));
    EXPECT_EQ(op->Run(), 1) << surface->IsA();
  }
}

TEST(TwistAnalysis, FindsFoldsAndNothingElse) {
  for (const double s : {1.0, 0.01}) {
    const Scene scene(s);
    VekSurface* crossing = scene.MakeTwisted(true);
    VekTwistAnalysis op(scene.factory, scene.newest, crossing, crossing->GetMaxLimits());
    op.Run();
    ASSERT_TRUE(op.IsTwisted());
    double u = 0, v = 0;
    op.GetTwistUV(u, v);
    // The rows of the crossing sheet shrink to a point half way up, at v = 5 * s.
    EXPECT_NEAR(v, 5 * s, 0.01 * s);

    // Spindles cross their axis inside; cones only when both sides of the apex are there.
    const VekSurface* spindle = scene.factory->CreateTorus(kFrame, 2 * s, 0, 1, 5 * s, 0, 2 * kPi);
    VekTwistAnalysis onSpindle(scene.factory, scene.newest, spindle, spindle->GetMaxLimits());
    onSpindle.Run();
    EXPECT_TRUE(onSpindle.IsTwisted());
    // The cones start below the apex, at it and above it. Only the first has the apex inside,
    // where the normal turns over; one that merely ends there counts as sound.
    for (const double low : {-5 * s, 0.0, 1 * s}) {
      const VekSurface* cone = scene.factory->CreateCone(kFrame, 0, 1, 0, 1, low, 10 * s);
      VekTwistAnalysis onCone(scene.factory, scene.newest, cone, cone->GetMaxLimits());
      onCone.Run();
      EXPECT_EQ(onCone.IsTwisted(), low < 0);
    }
    for (const std::string& kind : RandomSurfaces::Kinds())
      for (unsigned seed = 1; seed < 6; ++seed) {
        if (kind == "cone" || kind == "torus") continue;
        SCOPED_TRACE(kind + " " + std::to_string(seed));
        const VekSurface* surface = RandomSurfaces(scene.factory, seed, 100 * s).Make(kind);
        // The sine between the derivatives: next to nothing where a twist is said to be, and never otherwise.
        const auto measure = [&](double u, double v) {
          VekMathVector Su, Sv;
          surface->EvalFirstDeriv(surface->CreateParam(u, v), Su, Sv);
          return (Su ^ Sv).Norm() / (Su.Norm() * Sv.Norm());
        };
        double u0, v0, u1, v1, least = 1;
        surface->GetLimits().GetExtremities(u0, v0, u1, v1);
        constexpr int n = 200;
        for (int i = 0; i < n; ++i)
          for (int j = 0; j < n; ++j)
            least = std::min(least, measure(u0 + (u1 - u0) * (i + 0.5) / n, v0 + (v1 - v0) * (j + 0.5) / n));
        VekTwistAnalysis onIt(scene.factory, scene.newest, surface, surface->GetLimits());
        onIt.Run();
        // The check goes both ways: a reported twist must show derivatives that are nearly
        // parallel at its place, and a surface said to be sound may have no such place on the
        // grid. The two bounds of 1.1e-3 and 1e-3 leave a little room between them.
        if (onIt.IsTwisted()) {
          onIt.GetTwistUV(u, v);
          EXPECT_LT(std::min(measure(u, v), measure(u - 1e-7 * s, v - 1e-7 * s)), 1.1e-3);  // or on the patch before
        } else {
          EXPECT_GT(least, 1e-3);
        }
      }
  }
}

// Offsets beyond the radius of a sharp bend fold only there: on a hundredth of the surface, or less.
TEST(TwistAnalysis, FindsNarrowFolds) {
  const struct {
    const char* kind;
    unsigned seed;
    bool isPositive;
    double factor;  // of the largest offset
  } kFolds[] = {{"turned NURBS", 4, true, 2}, {"extruded NURBS", 16, false, 1.5}, {"rational NURBS", 14, false, 1.2}};
  for (const auto& [kind, seed, isPositive, factor] : kFolds) {
    SCOPED_TRACE(kind);
    const Scene scene;
    VekSurface* const surface = RandomSurfaces(scene.factory, seed, 100).Make(kind);
    VekMaxOffset limit(scene.factory, scene.newest, surface, surface->GetLimits());
    limit.Run();
    // The threshold carries its sign, so multiplying it keeps the offset on the side of the bend.
    const double farthest = isPositive ? limit.GetPositiveThreshold() : limit.GetNegativeThreshold();
    // Nine tenths of the limit must come out sound and the larger factor folded. Testing both
    // shows that the narrow fold is found and that it is not reported before it exists.
    for (const double by : {0.9, factor}) {
      VekTwistAnalysis op(scene.factory, scene.newest, scene.Offset(surface, by * farthest), surface->GetLimits());
      op.Run();
      EXPECT_EQ(op.IsTwisted(), by > 1);
    }
  }
}

TEST(TwistAnalysis, SharpBendsCountAboveAThreshold) {
  const Scene scene;
  const VekSurface* torus = scene.factory->CreateTorus(kFrame, 10, 0, 1, 2, 0, 1);
  // The tube of radius 2 has curvature 1 / 2 = 0.5, the sharpest on this torus. It counts as a
  // twist above a threshold of 0.4 but not with 0.6.
  for (const double threshold : {0.4, 0.6}) {
    VekTwistAnalysis op(scene.factory, scene.newest, torus, torus->GetMaxLimits());
    op.SetCurvatureThreshold(threshold);
    op.SetRecordMaxCurvature();
    op.Run();
    EXPECT_EQ(op.IsTwisted(), threshold < 0.5);
    double largest;
    // The largest curvature is on offer only when the run has found no bend above the threshold.
    EXPECT_EQ(op.GetMaxCurvature(largest), threshold > 0.5);
    if (threshold > 0.5) {
      EXPECT_NEAR(largest, 0.5, 1e-9);
    }
  }
}

// A fan is left out beside its tip by length, whatever range its knots have.
TEST(TwistAnalysis, SeesTheSharpEndOfAFan) {
  const Scene scene;
  for (const double range : {1., 1000.}) {
    VekMathGridOfPoints poles(2, 3);
    // Only the far row of poles is set. The first row keeps its default points, which coincide and
    // so form the tip.
    for (int i = 0; i < 3; ++i) poles(1, i) = VekMathPoint(i < 2 ? 5 : 0, i > 0 ? 5 : 0, 5);
    const VekSurface* const fan =
        scene.factory->CreateNurbsSurface(MakeKnots(1, {0, range}), MakeKnots(2, {0, range}), 0, poles, nullptr);
    VekTwistAnalysis op(scene.factory, scene.newest, fan, fan->GetLimits());
    // Towards the tip the radius of the fan falls to nothing, so its curvature passes 10 close by.
    // If the part left out there were measured in parameters, it would change with the range of
    // the knots.
    op.SetCurvatureThreshold(10);
    op.Run();
    EXPECT_TRUE(op.IsTwisted()) << range;
  }
}

TEST(OffsetOperator, ResultsLieAtTheirDistanceEverywhere) {
  for (const double s : {1.0, 0.01})
    for (const std::string& kind : RandomSurfaces::Kinds())
      for (const bool approximates : {false, true}) {
        SCOPED_TRACE(kind + (approximates ? ", approximated" : ""));
        const Scene scene(s);
        VekSurface* surface = RandomSurfaces(scene.factory, 5, 100 * s).Make(kind);
        VekMaxOffset limit(scene.factory, scene.newest, surface, surface->GetLimits());
        limit.Run();
        double distance = 5 * s;
        // With a null side no offset distance is sound, so there is nothing to compare for this
        // surface.
        if (limit.GetPositiveFlag() == VekThresholdNull || limit.GetNegativeFlag() == VekThresholdNull) continue;
        // Half the limit at most keeps the offset clear of folds, where points moved along the
        // normal would no longer describe a proper surface. If the limit is 6, the distance
        // becomes 3 instead of 5.
        if (limit.GetPositiveFlag() == VekThresholdFinite)
          distance = std::min(distance, 0.5 * limit.GetPositiveThreshold());
        const VekSurLimits limits = surface->GetLimits();
        const std::unique_ptr<VekOffsetOperator> op(
            VekCreateOffsetOperator(scene.factory, scene.newest, surface, distance, &limits));
        const double tolerance = 1e-2 * s;
        if (approximates) {
          op->SetCutting(1);
          op->SetApproximation(tolerance, 0);
        }
        if (approximates && kind == "long NURBS") {  // its tangents bend
          EXPECT_THROW(op->Run(), VekError::ThrowSmartPtr);
          continue;
        }
        EXPECT_EQ(op->Run(), 1);
        EXPECT_EQ(op->GetDiagnostic(), 1);
        VekSurface*** results = nullptr;
        op->GetResults(results);
        int cutsU = -1, cutsV = -1;
        op->GetNumberOfCuts(cutsU, cutsV);
        // The results form a grid with one patch more than cuts in each direction, hence the loops
        // that include the number of cuts itself. Starting from -1, they would not run at all if
        // the counts were not filled in.
        for (int i = 0; i <= cutsU; ++i)
          for (int j = 0; j <= cutsV; ++j) {
            const VekSurface* result = results[i][j];
            const unsigned shape = surface->GetBasicSurface()->GetType();
            // Turned and extruded surfaces stay turned and extruded when approximated. Only their
            // profile may be replaced.
            if (approximates && (shape == VekRevolutionSurfaceType || shape == VekTabulatedCylinderType)) {
              EXPECT_EQ(result->GetBasicSurface()->GetType(), shape);
            }
            double u0, v0, u1, v1;
            result->GetLimits().GetExtremities(u0, v0, u1, v1);
            double worst = 0;
            for (int p = 1; p < 40; ++p)
              for (int q = 1; q < 40; ++q) {
                const double u = u0 + (u1 - u0) * p / 40, v = v0 + (v1 - v0) * q / 40;
                VekMathVector normal;
                if (!surface->EvalNormal(surface->CreateParam(u, v), normal)) continue;
                const VekMathPoint expected = surface->EvalPoint(surface->CreateParam(u, v)) + normal * distance;
                // Result and base are compared at the same u and v, so a patch must keep the
                // parameters of its base as well as the shape. The inner 39 by 39 places leave out
                // the borders, which may be poles.
                worst = std::max(worst, expected.DistanceTo(result->EvalPoint(result->CreateParam(u, v))));
              }
            EXPECT_LT(worst, approximates ? 1.001 * tolerance : 1e-9 * s);
          }
      }
}

// The normals of small patches lean when control points are typed. The offset lies where that of the meant shape does.
TEST(OffsetOperator, ImportedShapesMoveAlongTheirMeantNormals) {
  const Scene scene;
  constexpr double kUnit = 1e-4;
  const VekMathTransformation turn(0.7, VekMathLine(VekMathPoint(1, 2, 3), VekMathDirection(1, 2, 2)));
  // The frame is turned about a line that passes beside the origin, so control points get
  // coordinates that do not fit the rounding step.
  const VekMathAxis frame(turn * VekMathPoint(), turn * VekMathVector(1, 0, 0), turn * VekMathVector(0, 1, 0),
                          turn * VekMathVector(0, 0, 1));
  VekPlane* const plane = scene.factory->CreatePlane(
      VekMathPlane(frame.GetOrigin(), frame.GetFirstDirection(), frame.GetSecondDirection()));
  plane->SetLimits(VekSurLimits(0, 0, 20, 30, plane->GetParamReference()));
  VekSurface* const meant[] = {
      plane, scene.factory->CreateCylinder(frame, 5, 0, 20, 0, 1), scene.factory->CreateCone(frame, 5, 1, 0, 1, 0, 20),
      scene.factory->CreateSphere(frame, 5, 0, 1, 0, kPi / 2), scene.factory->CreateTorus(frame, 20, 0, 1, 5, 0, 2)};
  for (VekSurface* const shape : meant)
    for (const double distance : {3., -3.}) {
      SCOPED_TRACE(testing::Message() << shape->IsA() << ", " << distance);
      VekSurface* const imported = MakeRoundedCopy(shape, kUnit, 0.01);
      const std::unique_ptr<VekOffsetOperator> op(
          VekCreateOffsetOperator(scene.factory, scene.newest, imported, distance));
      EXPECT_EQ(op->Run(), 1);
      VekSurface* offset = nullptr;
      op->GetResult(offset);
      ASSERT_TRUE(offset && offset->IsATypeOf(VekOffsetSurface::kType));
      double worst = 0;
      for (int i = 0; i < 100; ++i) {
        VekSurParam at, foot;
        // The 100 numbers make a grid of 10 by 10 that includes the borders. The second share
        // divides as whole numbers first: i = 37 gives the shares 7 / 9 and 3 / 9.
        at.SetParam(i % 10 / 9., i / 10 / 9., imported->GetLimits());
        const VekMathPoint place = imported->EvalPoint(at);
        VekMathVector normal, own;
        // The expected direction is that of the exact shape at the foot of the imported point.
        // Places where the point has no foot or the shape has no normal are passed over.
        if (!shape->InvertPoint(place, foot) || !shape->EvalNormal(foot, normal)) continue;
        imported->EvalNormal(at, own);
        // The copy may be oriented against its model. The sign of the product of the two normals
        // sends the distance to the side that the imported surface itself calls positive.
        const VekMathPoint expected = place + normal * (normal * own > 0 ? distance : -distance);
        worst = std::max(worst,
                         expected.DistanceTo(offset->EvalPoint(offset->CreateParam(at.GetParamU(), at.GetParamV()))));
      }
      // Two rounding steps are allowed, 2e-4, which is far less than a leaning normal causes over
      // a distance of 3.
      EXPECT_LE(worst, 2 * kUnit);
    }
}

// A short wall with a slight draft keeps within the resolution of a pipe, but it leans.
TEST(OffsetOperator, AShortConeIsNoPipe) {
  const Scene scene;
  constexpr double kOffset = 7;
  // The radius grows by 0.0015 over a height of 0.25, a slope of 0.006. Taken for a cylinder, the
  // wall would be offset without that lean, and a distance of 7 would end 7 * 0.006 = 0.042 away,
  // against 1e-4 allowed below.
  VekSurface* const wall = Import(scene.factory, {}, MakeCone(14, 14.0015, 0, 0.25), 0);
  const std::unique_ptr<VekOffsetOperator> op(VekCreateOffsetOperator(scene.factory, scene.newest, wall, kOffset));
  EXPECT_EQ(op->Run(), 1);
  VekSurface* offset = nullptr;
  op->GetResult(offset);
  ASSERT_TRUE(offset);
  for (const double v : {0., 0.5, 1.}) {
    VekMathVector normal;
    ASSERT_TRUE(wall->EvalNormal(wall->CreateParam(0.3, v), normal));
    EXPECT_LE((wall->EvalPoint(wall->CreateParam(0.3, v)) + normal * kOffset)
                  .DistanceTo(offset->EvalPoint(offset->CreateParam(0.3, v))),
              1e-4);
  }
}

// A surface whose tangents bend slightly between its patches has no smooth offset. Who allows cuts wants NURBS
// surfaces, and gets an error instead of the exact offset.
TEST(OffsetOperator, SomeOffsetsHaveNoGoodApproximation) {
  const Scene scene;
  VekSurface* const bent = RandomSurfaces(scene.factory, 1).Make("long NURBS");
  for (const int cuts : {0, 1})
    for (const double tolerance : {0.01, 1.}) {
      const std::unique_ptr<VekOffsetOperator> op(VekCreateOffsetOperator(scene.factory, scene.newest, bent, 10));
      op->SetApproximation(tolerance, 1);
      op->SetCutting(cuts);
      if (cuts && tolerance < 1)
        EXPECT_THROW(op->Run(), VekError::ThrowSmartPtr);
      else
        EXPECT_EQ(op->Run(), 1);
      // The diagnostic tells the three outcomes apart: 1 for an approximation within tolerance, 2
      // when the exact offset is returned in its place, and 0 after the error raised when cuts are
      // allowed. The loose tolerance of 1 accepts the bend, so it succeeds either way.
      EXPECT_EQ(op->GetDiagnostic(), tolerance == 1 ? 1 : cuts ? 0 : 2);
    }
}

// A curve that crosses the axis about which it turns, as an endless line and a whole circle do: beyond the axis the
// normal lies on the other side.
TEST(OffsetOperator, TurnedCurvesAreCutAtTheirAxis) {
  const Scene scene;
  const VekMathPoint centre(20, 0, 0);
  const struct {
    VekCurve* profile;
    int results;
  } cases[] = {
      {scene.factory->CreateLine(centre, VekMathPoint(30, 0, 30)), 2},
      {scene.factory->CreateCircle(30, VekMathPlane(centre, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1))), 3}};
  // The line meets the axis once and gives two results. The circle of radius 30 about x = 20 meets
  // it twice, at z of about 22.4 and -22.4, and gives three.
  for (const auto& [profile, count] : cases) {
    SCOPED_TRACE(profile->IsA());
    VekSurface* const turned = scene.factory->CreateRevolutionSurface(
        profile, VekCrvLimits(0, 30, profile->GetParamReference()), kFrame, 0, 3);
    const std::unique_ptr<VekOffsetOperator> op(VekCreateOffsetOperator(scene.factory, scene.newest, turned, 2));
    op->SetApproximation(0.001, 2);
    op->SetCutting(1);
    EXPECT_EQ(op->Run(), 1);
    EXPECT_EQ(op->GetDiagnostic(), 1);
    ASSERT_EQ(op->GetNumberOfResults(), count);
    VekSurface*** results = nullptr;
    op->GetResults(results);
    for (int i = 0; i < count; ++i)
      for (const double ratio : {0.01, 0.5, 0.99}) {
        VekSurParam at;
        at.SetParam(ratio, 0.5, results[i][0]->GetMaxLimits());
        const VekSurParam same = turned->CreateParam(at.GetParamU(), at.GetParamV());
        VekMathVector normal;
        turned->EvalNormal(same, normal);
        EXPECT_LT((turned->EvalPoint(same) + normal * 2).DistanceTo(results[i][0]->EvalPoint(at)), 0.001);
      }
  }
}

// Where the resolution is larger than a whole turn of parameters, a tube still has a width, though its ends meet.
TEST(MaxOffset, ATubeOfALargeModelHasAWidth) {
  const Scene scene(1e4);
  const VekSurface* const tube = MakeSplineSurface(
      scene.factory,
      [](double u, double v) { return VekMathPoint(1e5 * std::cos(Vek2PI * u), 1e5 * std::sin(Vek2PI * u), 1e6 * v); },
      1, 1);
  VekMaxOffset op(scene.factory, scene.newest, tube, tube->GetLimits());
  EXPECT_NO_THROW(op.Run());
}

// Where they are cut they leave no gap, and strips have a width, however far parameters run on the way.
TEST(Offsets, CountLengthsNotParameters) {
  for (const double range : {1., 1000., 1e5}) {
    SCOPED_TRACE(range);
    const Scene scene;
    VekMathSetOfPoints poles(3);
    // The profile crosses the axis at a share of about 0.45 of its parameters, so one cut and two
    // results are expected whatever the range.
    poles[0] = VekMathPoint(-5e4, 0, 0), poles[1] = VekMathPoint(1e4, 0, 2e4), poles[2] = VekMathPoint(5e4, 0, 1e5);
    VekCurve* const profile = scene.factory->CreateNurbsCurve(MakeKnots(2, {0, range}), 0, poles, nullptr);
    VekSurface* const turned =
        scene.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, 3);
    const std::unique_ptr<VekOffsetOperator> op(VekCreateOffsetOperator(scene.factory, scene.newest, turned, 2000));
    op->SetApproximation(0.01, 2), op->SetCutting(1);
    EXPECT_EQ(op->Run(), 1);
    ASSERT_EQ(op->GetNumberOfResults(), 2);
    VekSurface*** results = nullptr;
    op->GetResults(results);
    const auto at = [&](const VekSurParam& end) { return profile->EvalPoint(profile->CreateParam(end.GetParamU())); };
    // The neighbouring ends are compared as points of the profile, in length. With knots up to 1 a
    // step of 1e-6 in the parameter is already more than 0.1 long, so a tolerance on parameters
    // would leave a gap.
    EXPECT_LT(at(results[0][0]->GetMaxLimits().GetHigh()).DistanceTo(at(results[1][0]->GetMaxLimits().GetLow())), 0.1);

    const VekSurLimits& whole = turned->GetLimits();
    // The strip is a millionth of the range wide in u. The profile runs about 1.3e5 over the whole
    // range at that speed, so the strip is about 0.13 long in all three passes, though its
    // parameters differ by a factor of 1e5.
    VekMaxOffset strip(scene.factory, scene.newest, turned,
                       VekSurLimits(0.1 * range, whole.GetLow().GetParamV(), (0.1 + 1e-6) * range,
                                    whole.GetHigh().GetParamV(), turned->GetParamReference()));
    EXPECT_NO_THROW(strip.Run());
  }
}

TEST(OffsetOperator, ABentWallIsCutAtItsCorner) {
  const Scene scene;
  VekMathSetOfPoints corners(3);
  corners[1] = VekMathPoint(4, 0, 0), corners[2] = VekMathPoint(4, 3, 0);
  // The first corner keeps its default point. The legs are 4 and 3 long and the knots 0, 4 and 7
  // match these lengths, so the corner lies at the parameter 4, where the one cut is due.
  VekCurve* const plan = scene.factory->CreateNurbsCurve(MakeKnots(1, {0, 4, 7}), 0, corners, nullptr);
  const VekSurface* const wall =
      scene.factory->CreateTabulatedCylinder(plan, plan->GetLimits(), VekMathDirection(0, 0, 1), 0, 5);
  // The corner opens on one side and closes on the other. Both signs must give two walls that also
  // pass the operator's own check of its output.
  for (const double thickness : {-0.5, 0.5}) {
    const std::unique_ptr<VekOffsetOperator> op(VekCreateOffsetOperator(scene.factory, scene.newest, wall, thickness));
    op->SetApproximation(0.01, 1);
    op->SetCutting(1);
    EXPECT_EQ(op->Run(), 1);
    EXPECT_EQ(op->GetNumberOfResults(), 2);
    VekOzmOutput out(VekOzmOutput::Memory);
    EXPECT_EQ(op->CheckOutput(out), VekOzmOperator::VekCheckOK);
  }
}

// Its offset has creases in all parts, but only one in each direction lies in the zone.
TEST(OffsetOperator, EndsWhereItMayNotBeCut) {
  const Scene scene;
  VekSurface* const creased = RandomSurfaces(scene.factory, 1).Make("NURBS");
  double low[2], high[2];
  creased->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  // A share outside 0 to 1 goes on beyond the limits, which std::lerp allows.
  const auto at = [&](int k, double ratio) { return std::lerp(low[k], high[k], ratio); };
  const auto grow = [&](double by) {
    return VekSurLimits(at(0, -by), at(1, -by), at(0, 1 + by), at(1, 1 + by), creased->GetParamReference());
  };
  // A growth of -0.3 leaves the shares 0.3 to 0.7, the middle of the surface, while 1 reaches a
  // full width beyond it on all sides. The wide zone thus forbids no cut.
  const VekSurLimits zone = grow(-0.3), wide = grow(1);
  for (const bool hasZone : {false, true}) {
    const std::unique_ptr<VekOffsetOperator> op(VekCreateOffsetOperator(scene.factory, scene.newest, creased, 1));
    op->SetApproximation(0.01, 1);
    op->SetCutting(1, hasZone ? &zone : &wide);
    EXPECT_EQ(op->Run(), 1);
    EXPECT_EQ(op->GetDiagnostic(), 1);
    int cuts[2];
    op->GetNumberOfCuts(cuts[0], cuts[1]);
    EXPECT_EQ(cuts[0], hasZone ? 1 : 2);
    EXPECT_EQ(cuts[1], hasZone ? 1 : 3);
    VekSurface*** results = nullptr;
    op->GetResults(results);
    // Built from the low corner of the first patch and the high corner of the last. With a zone
    // the patches must cover at least the zone, without a real one the whole surface.
    const VekSurLimits cover(results[0][0]->GetMaxLimits().GetLow(),
                             results[cuts[0]][cuts[1]]->GetMaxLimits().GetHigh());
    EXPECT_TRUE(cover.IsContaining(hasZone ? zone : creased->GetLimits(), 1e-9));
    VekOzmOutput out(VekOzmOutput::Memory);
    EXPECT_EQ(op->CheckOutput(out), VekOzmOperator::VekCheckOK);
  }
}

TEST(OffsetPCurve, FollowsItsSurface) {
  const Scene scene;
  VekSurface* cylinder = scene.factory->CreateCylinder(kFrame, 10, 0, 20, 0, kPi);
  VekSurface* offset = scene.Offset(cylinder, 3);
  const VekPCurve* curve =
      scene.factory->CreatePLine(cylinder->CreateParam(1, 1), cylinder->CreateParam(20, 15), cylinder);
  const std::unique_ptr<VekOffsetPCurve> op(
      VekCreateOffsetPCurve(scene.factory, scene.newest, curve, curve->GetLimits(), offset, VekSkillRunNow));
  ASSERT_NE(op->GetResult(), nullptr);
  EXPECT_TRUE(op->IsIsoParametricUV());
  // The result runs in the same direction as its source.
  EXPECT_EQ(op->GetRelativeOrientation(), 1);
  for (int i = 0; i <= 10; ++i) {
    const double t = curve->GetLimits().GetLowParam() +
                     (curve->GetLimits().GetHighParam() - curve->GetLimits().GetLowParam()) * i / 10;
    VekCrvParam there;
    // Report translates a parameter of the source into one of the result. Comparing the two points
    // checks this mapping along with the distance of 3.
    op->Report(curve->CreateParam(t), there);
    EXPECT_NEAR(op->GetResult()->EvalPoint(there).DistanceTo(curve->EvalPoint(curve->CreateParam(t))), 3, 1e-9);
  }
  // A sphere is not an offset of the cylinder that carries the curve. The operator answers with no
  // result instead of an error.
  VekSurface* other = scene.factory->CreateSphere(kFrame, 5);
  const std::unique_ptr<VekOffsetPCurve> stranger(
      VekCreateOffsetPCurve(scene.factory, scene.newest, curve, curve->GetLimits(), other, VekSkillRunNow));
  EXPECT_EQ(stranger->GetResult(), nullptr);
}

TEST(OffsetNormalSystem, KnowsItsDerivativesAndPoles) {
  const Scene scene;
  for (const std::string kind : {"torus", "NURBS", "sphere"}) {
    VekSurface* surface = RandomSurfaces(scene.factory, 2).Make(kind);
    VekOffsetNormalSystem system(scene.newest, surface, 4, 1, scene.factory->GetToleranceObject());
    double u, v;
    surface->GetLimits().GetMiddle(u, v);
    constexpr double h = 1e-5;
    double point[3], ahead[3], behind[3];
    VekMathNxNFullMatrix J(3);
    for (int k = 0; k < 2; ++k) {
      // Central differences with a step of 1e-5 in one parameter at a time serve as the reference
      // for the exact derivatives.
      const double uv[] = {u, v}, next[] = {u + (k == 0 ? h : 0), v + (k == 1 ? h : 0)},
                   last[] = {u - (k == 0 ? h : 0), v - (k == 1 ? h : 0)};
      system.EvalNormal(uv, point, &J);
      system.Eval(next, ahead);
      system.Eval(last, behind);
      // Coefficients are stored by coordinate and then by parameter, two to a row: the derivative
      // of z by u is number 2 * 2 + 0 = 4.
      for (int i = 0; i < 3; ++i) EXPECT_NEAR(J.GetCoef(2 * i + k), (ahead[i] - behind[i]) / (2 * h), 1e-5);
    }
    EXPECT_NEAR(VekMathPoint(point[0], point[1], point[2]).DistanceTo(surface->EvalPoint(surface->CreateParam(u, v))),
                4, 1e-9);
  }
  VekSurface* sphere = scene.factory->CreateSphere(kFrame, 10);
  VekOffsetNormalSystem system(scene.newest, sphere, 4, 1, scene.factory->GetToleranceObject());
  double low[2], high[2], point[3];
  sphere->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  system.Eval(high, point);
  // At the pole the derivative along the circle vanishes, so the normal cannot come from a plain
  // cross product. The point must still lie at 10 + 4 = 14 above the centre.
  EXPECT_NEAR(point[2], 14, 1e-9);
}

TEST(OffsetTools, SmallOnes) {
  const Scene scene;
  const VekTolerance& lengths = scene.factory->GetToleranceObject();
  // The line x = t through a cylinder of radius 2.
  const double identity[] = {0, 1}, zero[] = {0};
  const VekMathPolynomX x(1, identity), none(0, zero);
  const VekLineRevolEquationX equation(scene.newest, &x, &none, &none, 2, 0, 0, 8, lengths);
  EXPECT_NEAR(equation.Eval(2.0), 0, 1e-15);
  // The values fit (t * t - 4) * 2 / sqrt(68): zero at t = 2, a slope of 4 * 2 / sqrt(68) and a
  // second derivative of 2 * 2 / sqrt(68).
  EXPECT_NEAR(equation.EvalFirstDeriv(2.0), 8 / std::sqrt(68), 1e-15);
  EXPECT_NEAR(equation.EvalSecondDeriv(2.0), 4 / std::sqrt(68), 1e-15);
  EXPECT_FALSE(equation.IsOption(8));

  VekSurface* plane = scene.factory->CreatePlane(VekMathPlane());
  const VekSurParam corner = plane->CreateParam(0, 0);
  const VekMathPoint first = plane->EvalPoint(corner), second = plane->EvalPoint(plane->CreateParam(0, 10));
  // Both points have u = 0 and differ in v, so they share a line of constant u but not one of
  // constant v.
  EXPECT_TRUE(ArePointsOnIsopar(scene.factory, scene.newest, plane, VekIsoU, corner, first, second, 1e-3));
  EXPECT_FALSE(ArePointsOnIsopar(scene.factory, scene.newest, plane, VekIsoV, corner, first, second, 1e-3));

  // Towards its axis an offset cone ends in a circle that has become a point.
  const VekSurface* cone = scene.factory->CreateCone(kFrame, 10, kPi / 3, 0, kPi, 0, 10);
  for (const double offset : {-12.0, 12.0}) {
    const std::unique_ptr<VekValidOffset> op(VekCreateValidOffset(scene.factory, scene.newest, cone, offset));
    op->Run();
    // The comparison with a bool expects one curve for -12 and none for 12. The cone's narrow end
    // allows about 11.55 inwards, so -12 passes the axis for a part of it.
    ASSERT_EQ(op->GetNumberOfCurves(), offset < 0);
    // BeginningCurve must come before the first NextCurve, which returns false when there is none.
    // Outwards the pass ends here.
    op->BeginningCurve();
    if (!op->NextCurve()) continue;
    int side = 0;
    const VekPCurve* line = op->GetCurve(side);
    EXPECT_EQ(side, 2);
    VekSurParam on;
    line->GetSurParam(line->GetLimits().GetLow(), on);
    VekMathVector normal;
    cone->EvalNormal(on, normal);
    const VekMathPoint end = cone->EvalPoint(on) + normal * offset;
    // The curve marks where the offset becomes a point: its places, moved by the offset along the
    // normal, land on the axis.
    EXPECT_NEAR(std::hypot(end.GetX(), end.GetY()), 0, 1e-9);
  }
}

TEST(OffsetTools, CurvaturesAsFunctions) {
  const Scene scene;
  const VekTolerance& lengths = scene.factory->GetToleranceObject();
  const VekSurface* torus = scene.factory->CreateTorus(kFrame, 10, 0, 2 * kPi, 2, 0, 2 * kPi);
  const VekMathFunctionXY *x, *y, *z;
  torus->GetEquation(x, y, z);
  const std::unique_ptr<VekSurfaceCurvatureFunction> f(
      CreateSurfaceCurvatureFunction(x, y, z, lengths, VekCurvatureGaussian));
  // At v = 0, on the outer rim, the curvatures are 1 / 2 around the tube and 1 / 12 around the
  // axis, and their product is the Gaussian one. The next value is negative because the rim bends
  // away from the outward normal.
  EXPECT_NEAR(f->Eval(0.0, 0.0), 1.0 / 2 / 12, 1e-12);
  f->SetType(VekCurvatureMin);
  EXPECT_NEAR(f->Eval(0.0, 0.0), -0.5, 1e-12);
  f->SetType(VekCurvatureMax);
  // The parameter 2 * kPi is half way round a tube of radius 2. That is the inner rim at radius 10
  // - 2 = 8, where the surface bends the other way about the axis, hence the positive 1 / 8.
  EXPECT_NEAR(f->Eval(0.0, 2 * kPi), 1.0 / 8, 1e-12);
  const VekCurve* circle = scene.factory->CreatePCircle(
      4, scene.factory->CreatePlane(VekMathPlane())->CreateParam(0, 0), scene.factory->CreatePlane(VekMathPlane()));
  const std::unique_ptr<VekMathFunctionX> extruded(
      CreateTabulatedCylCurvatureFunction(circle, VekMathDirection(0, 0, 1)));
  // The size is compared without sign. Extruding a circle of radius 4 leaves 1 / 4 as its only
  // curvature.
  EXPECT_NEAR(std::fabs(extruded->Eval(1.0)), 0.25, 1e-12);
}

// Profiles with a narrow groove: its bottom is too sharp for the offset, and the axis passes through it.
TEST(Offsets, KnowAGrooveInAShortArc) {
  const Scene scene;
  const Notched groove{.place = 43.27, .width = 0.2, .depth = 2, .isSmooth = true};
  VekCurve* const line = groove.MakeLine(scene.factory);
  const VekSurface* const sheet =
      scene.factory->CreateTabulatedCylinder(line, line->GetLimits(), VekMathDirection(0, 0, 1), 0, 10);
  for (const double offset : {0.5, -0.5}) {
    VekMaxOffset op(scene.factory, scene.newest, sheet, sheet->GetLimits());
    op.Run();
    // The patches for a given offset are built from what Run found, then fetched one at a time.
    op.IsoparametricPatches(offset);
    double length = 0;
    VekSurLimits* region = nullptr;
    while (op.GetNextRegion(&region)) {
      double u0, v0, u1, v1;
      region->GetExtremities(u0, v0, u1, v1);
      // No sound region may reach across the whole groove. It would hide a fold only 0.2 wide in a
      // sheet of 100.
      EXPECT_FALSE(u0 < groove.place && u1 > groove.place + groove.width);
      length += u1 - u0;
    }
    // What is lost in total may not exceed the width of the groove, so the flat parts beside it
    // must be kept to their ends.
    EXPECT_GE(length, 100 - groove.width - 1e-3);
  }

  // The profile lies at radius 1 and the groove is 2 deep, so its bottom is at -1, beyond the
  // axis. The curve crosses the axis on the way in and on the way out, which gives at least three
  // pieces.
  VekCurve* const profile =
      groove.MakeCurve(scene.factory, [](double x, double notch) { return VekMathPoint(1 - notch, 0, x); });
  const VekSurface* const turned = scene.factory->CreateRevolutionSurface(profile, profile->GetLimits(), kFrame, 0, 1);
  const std::unique_ptr<VekOffsetOperator> op(VekCreateOffsetOperator(scene.factory, scene.newest, turned, 0.001));
  op->SetApproximation(0.001, 2);
  op->SetCutting(1);
  EXPECT_EQ(op->Run(), 1);
  EXPECT_GE(op->GetNumberOfResults(), 3);
}

TEST(Offsets, RunsAreReplayed) {
  // Each callback builds its own scene and runs one operator. The flag changes one input, here the
  // seed of the surface, so that the recorded runs can be told apart.
  CheckReplay("VekMaxOffset", [](bool first) {
    const Scene scene;
    const VekSurface* surface = RandomSurfaces(scene.factory, first ? 1 : 2).Make("NURBS");
    VekMaxOffset(scene.factory, scene.newest, surface, surface->GetMaxLimits()).Run();
  });
  CheckReplay("VekTwistAnalysis", [](bool first) {
    const Scene scene;
    // The pair is a twisted and a flat sheet, so the two runs differ in their verdict and not only
    // in numbers.
    const VekSurface* surface = scene.MakeTwisted(first);
    VekTwistAnalysis(scene.factory, scene.newest, surface, surface->GetMaxLimits()).Run();
  });
  CheckReplay("VekOffsetOperator", [](bool first) {
    const Scene scene;
    VekSurface* surface = RandomSurfaces(scene.factory, 1).Make("NURBS");
    const std::unique_ptr<VekOffsetOperator> op(
        VekCreateOffsetOperator(scene.factory, scene.newest, surface, first ? 1 : 2));
    op->Run();
  });
  CheckReplay("VekOffsetPCurve", [](bool first) {
    const Scene scene;
    VekSurface* cylinder = scene.factory->CreateCylinder(kFrame, 10, 0, 20, 0, kPi);
    const VekPCurve* curve =
        scene.factory->CreatePLine(cylinder->CreateParam(1, 1), cylinder->CreateParam(20, 15), cylinder);
    // With VekSkillRunNow the operator runs while it is created, so no call of Run follows. The
    // flag sets the distance of the offset surface to 3 or 4.
    const std::unique_ptr<VekOffsetPCurve> op(VekCreateOffsetPCurve(
        scene.factory, scene.newest, curve, curve->GetLimits(), scene.Offset(cylinder, first ? 3 : 4), VekSkillRunNow));
  });
}

}  // namespace
