// What callers rely on beyond values: seams and poles, limits, growth in place, errors.
#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <random>
#include <thread>

#include "MakeKnots.h"
#include "Notched.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCanonicalSurface.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCrvLimits.h"
#include "VekCylinder.h"
#include "VekFrFNurbsBipar.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekGenericFillet.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekGeoObInError.h"
#include "VekGeometricObjectsInputError.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathBernstein.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathFunctionRN.h"
#include "VekMathFunctionXY.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInterval.h"
#include "VekMathIntervalND.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation.h"
#include "VekMathTransformation2D.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekOzmContainer.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekProcOffsetSurface.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekSurEvalCommand.h"
#include "VekSurEvalLocal.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "VekTorus.h"
#include "surfaces_scene.h"

namespace {

// InvertPoint answers 1 for a place reached by one pair of parameters and 2 for a place reached by
// more. The 2 is not a count: the corner (1, 1) of the torus, closed both ways, has four pairs and
// still gives 2. Among them the low bound must be chosen exactly, so that equal places yield equal
// parameters.
TEST(SurfaceContract, SeamsAndPolesInvertToTheLowBound) {
  const SurfaceScene scene;
  const struct {
    const char* name;
    double u, v;      // ratios of the place
    bool lowU, lowV;  // which values must be the low bounds, bit for bit
  } cases[] = {{"left-handed cylinder, closed", 1, 0.3, true, false},
               {"left-handed cylinder, closed", 0, 0.3, true, false},
               {"sphere", 1, 0.4, true, false},
               {"sphere", 0.3, 1, true, false},
               {"sphere", 0.7, 0, true, true},
               {"torus", 0.3, 1, false, true},
               {"torus", 1, 1, true, true},
               {"cone from its apex, closed", 0.4, 0, true, true},
               {"revolution, closed", 0.4, 1, false, true},
               {"revolution with poles", 1, 0.3, true, true},
               {"extrusion, closed", 1, 0.6, true, false},
               {"collapsed border", 0.6, 0, true, true}};
  // The place is evaluated from ratios of the limits and then inverted inside the same limits, so
  // the expected bounds come from the surface itself and no parameter range is written here.
  for (const auto& row : cases) {
    const VekSurface& surface = *scene[row.name];
    const VekSurLimits limits = surface.GetLimits();
    VekSurParam at, found;
    at.SetParam(row.u, row.v, limits);
    ASSERT_EQ(surface.InvertPoint(surface.EvalPoint(at), limits, found), 2) << row.name;
    const bool pole = std::string(row.name) == "revolution with poles" ||
                      (std::string(row.name) == "sphere" && row.v == 1);  // there the other value is the border's
    // The two poles differ in which value is free. On the sphere with v at ratio 1, u is free and
    // must fall to its low bound. On the revolution with u at ratio 1, u is the border's own
    // value, so it must not equal the low bound although the row says true.
    EXPECT_EQ(found.GetParamU() == limits.GetLow().GetParamU(), row.lowU && !(pole && row.u == 1)) << row.name;
    if (!pole) {
      // At the poles singled out above v is left unchecked. The sphere's other end, ratio 0 in v,
      // does not count among them and there both values must be low.
      EXPECT_EQ(found.GetParamV() == limits.GetLow().GetParamV(), row.lowV) << row.name;
    }
  }
  // Limits a period away name the same places.
  const VekSurface& cylinder = *scene["left-handed cylinder, closed"];
  const double turn = cylinder.GetPeriodU();
  VekSurParam found;
  // The period is 6 pi, about 18.85, and the limits given next span only 3 in u. So just one copy
  // of u = 5 fits, namely turn + 5, and the answer must be 1 even at a closed surface.
  const VekSurParam at = cylinder.CreateParam(5, 1);
  ASSERT_EQ(
      cylinder.InvertPoint(cylinder.EvalPoint(at), VekSurLimits(turn + 4, 0, turn + 7, 2, at.GetReference()), found),
      1);
  EXPECT_NEAR(found.GetParamU(), turn + 5, 1e-12);
}

// On a large surface whose parameters run from 0 to 1, a parameter beside that of the seam is another place.
TEST(SurfaceContract, PlacesBesideASeamStayThere) {
  // The tube is a square of side 1e5 in plan, with a quarter of the u range for each side. A step
  // of 0.1 beside the seam is then only 0.1 / 1e5 * 0.25 = 2.5e-7 in u, small as a parameter but
  // well apart as a place.
  const SurfaceScene scene;
  constexpr double kSide = 1e5;
  // The fifth corner repeats the first, which closes the tube at u = 0 and u = 1.
  const double square[][2] = {{0, 0}, {kSide, 0}, {kSide, kSide}, {0, kSide}, {0, 0}};
  VekMathGridOfPoints poles(5, 2);
  for (int i = 0; i < 5; ++i)
    for (const int j : {0, 1}) poles(i, j) = VekMathPoint(square[i][0], square[i][1], kSide * j);
  const VekSurface& tube = *scene.factory->CreateNurbsSurface(MakeKnots(1, {0, 0.25, 0.5, 0.75, 1}),
                                                              MakeKnots(1, {0, 1}), 0, poles, nullptr);
  // The value 0 lies on the seam and has two parameters. The value 0.1 lies just after it, and
  // kSide - 0.1 lies just before the first corner at u = 0.25, which is a knot but no seam.
  for (const double beside : {0., 0.1, kSide - 0.1}) {
    const VekMathPoint place(beside, 0, 0.1);
    VekSurParam found;
    EXPECT_EQ(tube.InvertPoint(place, found), beside > 0 ? 1 : 2);
    // Without this distance a parameter pulled onto the seam or the knot would pass, since the
    // number of solutions alone does not tell where the place was found.
    EXPECT_LT(tube.EvalPoint(found).DistanceTo(place), 1e-6) << beside;
  }
}

// One patch with many turns: no few starts lead to all its places.
TEST(SurfaceContract, PlacesOnLongPatchesAreFound) {
  const SurfaceScene scene;
  VekCurve* const helix = scene.factory->CreateHelix(VekMathOIJK, VekMathPoint(5, 0, 0), 1, 0, 60);
  // The direction of the sweep is oblique to all the coordinate axes but z, and the offset built
  // on the result must invert just as well as the sheet it rests on.
  VekSurface* const wound = scene.factory->CreateTabulatedCylinder(helix, helix->GetLimits(),
                                                                   VekMathDirection(VekMathVector(3, 1, 0)), 0, 0.8);
  const VekSurface* const offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
                                       ->CreateOffsetSurface(0.05, wound, wound->GetLimits());
  for (const VekSurface* const surface : {static_cast<const VekSurface*>(wound), offset})
    for (int k = 1; k < 100; ++k) {
      // SetParam only turns ratios into values. CreateParam then makes a parameter of this surface
      // from them, attached to its own patch, which is what can be compared with the one that
      // InvertPoint returns.
      VekSurParam at, found;
      // Ratios in u run from 0.01 to 0.99 and in v from 0.1 to 0.5, so the places stay off the
      // borders and exactly one solution is expected.
      at.SetParam(k / 100.0, 0.3 + 0.2 * std::sin(k), surface->GetLimits());
      at = surface->CreateParam(at.GetParamU(), at.GetParamV());
      ASSERT_EQ(surface->InvertPoint(surface->EvalPoint(at), found), 1) << k;
      EXPECT_LT(at.DistanceTo(found), 1e-6) << k;
    }
}

TEST(SurfaceContract, LimitsPatchesAndKnots) {
  const SurfaceScene scene;
  VekSurface& surface = *scene["bicubic"];  // knots 0, 1, 1.7, 3 and -1, 0.5, 2
  const VekSurLimits before = surface.GetLimits();
  // The knots end at 3, so 3.1 is out of range. It is refused as a whole, and so is the NaN below:
  // limits must never be half set, which the comparison after both calls confirms.
  EXPECT_THROW(surface.SetLimits(VekSurLimits(0, 0, 3.1, 1, before.GetReference())), VekGeoObInError::ThrowSmartPtr);
  EXPECT_THROW(surface.SetLimits(VekSurLimits(0, 0, NAN, 1, before.GetReference())), VekGeoObInError::ThrowSmartPtr);
  EXPECT_EQ(surface.GetLimits(), before);
  surface.SetLimits(VekSurLimits(-1e-7, 0, 2, 1, before.GetReference()));  // within the parametric epsilon: snapped
  EXPECT_EQ(surface.GetLimits().GetLow().GetParamU(), 0);
  // Narrowing the limits must not touch the range that the surface is defined on; otherwise they
  // could not be widened again.
  EXPECT_EQ(surface.GetMaxLimits(), before);

  // A rectangle is the same from whichever corner it is given.
  const VekSurLimits part(1, 0, 2, 1, before.GetReference());
  // Both corners may be exchanged in one direction only. Here u comes as 2, 1 and v as 0, 1, and
  // the low corner must still become (1, 0).
  EXPECT_EQ(VekSurLimits(2, 0, 1, 1, before.GetReference()), part);
  EXPECT_EQ(VekSurLimits(part.GetHigh(), part.GetLow()), part);

  const VekSurParam knot = surface.CreateParam(1, 0.5);
  EXPECT_EQ(knot.GetPatchU(), 2);  // a knot belongs to the patch that starts there
  EXPECT_EQ(knot.GetPatchV(), 2);
  EXPECT_EQ(knot.GetLocalU(), 0);
  // No patch starts at the last knot, so 3 belongs to the last of the three patches. The 9 for v
  // lies far beyond the knots, and creating a parameter there does not throw, unlike setting
  // limits.
  EXPECT_EQ(surface.CreateParam(3, 9).GetPatchU(), 3);
  double local[4];
  int patches[4];
  // This is the opposite rule to that of a single parameter: 1.7 would start patch 3 and 0.5 would
  // start patch 2, but as high ends they close patches 2 and 1. Otherwise a rectangle would claim
  // a patch that it only touches.
  VekSurLimits(0.2, -1, 1.7, 0.5, before.GetReference())
      .GetLocalExtremities(local[0], local[1], local[2], local[3], patches[0], patches[1], patches[2], patches[3]);
  EXPECT_EQ(patches[2], 2);  // a high value on a knot to the patch that ends there
  EXPECT_EQ(patches[3], 1);
  VekSurLimits none;
  // There are three patches in u. Asking for a fourth gives limits with a nonzero state and no
  // error, so callers have to look at the state before they use the result.
  surface.GetPatchLimits(4, 1, none);
  EXPECT_NE(none.GetState(), 0);
  // The double knot at 1.7 leaves the second derivative free: either side is had by its patch.
  VekSurParam left = surface.CreateParam(1.7, 0.1), right = left;
  // By default 1.7 is attached to patch 3, which starts there. Attaching it to patch 2 keeps the
  // value and changes only the side from which the derivatives are taken.
  left.AttachTo(2, left.GetPatchV());
  VekMathVector a, b, unused;
  surface.EvalSecondDeriv(left, a, unused, unused);
  surface.EvalSecondDeriv(right, b, unused, unused);
  // The second derivatives must differ, or the attachment has been ignored. The points must agree,
  // because the surface itself has no gap at the knot.
  EXPECT_GT((a - b).Norm(), 0.01);
  EXPECT_LE(surface.EvalPoint(left).DistanceTo(surface.EvalPoint(right)), 1e-15);
}

// Callers take the functions of a whole B-spline surface apart, rational or not, also where a direction has one patch.
TEST(SurfaceContract, WholeNurbsAreGivenInPieces) {
  const SurfaceScene scene;
  // The first vector has degree 3 and two patches, the second degree 2 and a single patch. Turning
  // them puts the single patch once in v and once in u.
  const VekKnotVector many = MakeKnots(3, {2, 3, 5}), one = MakeKnots(2, {4, 7});
  for (const bool isRational : {false, true})
    for (const bool isTurned : {false, true}) {
      const VekSurface* const surface = VekMakeGeometry<VekNurbsSurface>(
          scene.factory, MakeWaves(isTurned ? one : many, isTurned ? many : one, isRational));
      const VekMathFunctionXY* xyz[3];
      surface->GetEquation(xyz[0], xyz[1], xyz[2]);
      // The twelve places run along the diagonal from the ratios (0, 1) to (1, 0), so they include
      // two corners and meet both patches of the longer direction.
      for (int k = 0; k < 12; ++k) {
        VekSurParam at;
        at.SetParam(k / 11.0, 1 - k / 11.0, surface->GetLimits());
        for (int c = 0; c < 3; ++c) {
          // Callers test for this kind before they take the function apart, so it must hold even
          // where the direction has nothing to divide.
          EXPECT_TRUE(xyz[c]->IsATypeOf(VekMathKindPiecewise));
          EXPECT_NEAR(xyz[c]->Eval(at.GetParamU(), at.GetParamV()),
                      surface->EvalPoint(surface->CreateParam(at.GetParamU(), at.GetParamV()))[c], 1e-13);
        }
      }
    }
}

TEST(SurfaceContract, ClosureAndPeriods) {
  const SurfaceScene scene;
  // Closure and period are separate answers. The torus patch is closed in neither direction and
  // still reports both periods, since its limits could be widened to a full turn. A period of 0
  // stands for none.
  const struct {
    const char* name;
    int closedU, closedV;
    double periodU, periodV;
  } cases[] = {{"cylinder", 0, 0, 6 * VekPI, 0},
               {"left-handed cylinder, closed", 1, 0, 6 * VekPI, 0},
               {"sphere", 1, 0, 8 * VekPI, 0},
               {"torus", 1, 1, 10 * VekPI, 4 * VekPI},
               {"torus patch", 0, 0, 10 * VekPI, 4 * VekPI},
               {"extrusion, closed", 1, 0, 4 * VekPI, 0},
               {"bicubic", 0, 0, 0, 0},
               {"plane", 0, 0, 0, 0}};
  for (const auto& row : cases) {
    const VekSurface& surface = *scene[row.name];
    EXPECT_EQ(surface.IsClosedU(), row.closedU) << row.name;
    EXPECT_EQ(surface.IsClosedV(), row.closedV) << row.name;
    EXPECT_NEAR(surface.GetPeriodU(), row.periodU, 1e-12) << row.name;
    EXPECT_NEAR(surface.GetPeriodV(), row.periodV, 1e-12) << row.name;
  }
}

TEST(SurfaceContract, IsoCurvesRunWithTheParameter) {
  SurfaceScene scene;
  for (const SurfaceScene::Entry& entry : scene.entries) {
    const VekSurface& surface = *entry.surface;
    // Kind 1 holds u at its ratio and runs along v, kind 2 holds v and runs along u.
    for (const int kind : {1, 2}) {
      VekSurParam at;
      at.SetParam(0.37, 0.61, surface.GetLimits());
      VekCurve* const curve = surface.CreateIsoParametricCurve(kind, at, scene.factory);
      ASSERT_NE(curve, nullptr) << entry.name;
      for (const double ratio : {0.0, 0.3, 1.0}) {
        VekCrvParam t;
        // The same ratio is taken on the curve and in the limits of the surface. So it is not
        // enough that the curve lies on the surface: it must run the same way and at the same
        // pace.
        t.SetParam(ratio, curve->GetLimits());
        VekSurParam place;
        place.SetParam(kind == 1 ? 0.37 : ratio, kind == 1 ? ratio : 0.61, surface.GetLimits());
        EXPECT_LE(curve->EvalPoint(t).DistanceTo(surface.EvalPoint(place)), 1e-12) << entry.name << kind << ratio;
      }
    }
  }
  const VekSurface& sphere = *scene["sphere"];
  // A curve along u at the high bound of v would shrink to a point. The answer is null instead of
  // a degenerate curve, so callers have to test for it.
  EXPECT_EQ(sphere.CreateIsoParametricCurve(2, sphere.GetLimits().GetHigh(), scene.factory), nullptr);  // a pole
}

TEST(SurfaceContract, ImplicitEquations) {
  const SurfaceScene scene;
  const std::pair<const char*, const char*> names[] = {
      {"plane", "VekPlaneImplicitEquation"},           {"cylinder", "VekCylinderImplicitEquation"},
      {"left-handed cone", "VekConeImplicitEquation"}, {"cone from its apex, closed", "VekConeImplicitEquation"},
      {"sphere", "VekSphereImplicitEquation"},         {"torus", "VekTorusImplicitEquation"}};
  for (const auto& [name, kind] : names) {
    const VekSurface& surface = *scene[name];
    const VekMathFunctionRN* const equation = surface.GetImplicitEquation();
    ASSERT_NE(equation, nullptr) << name;
    EXPECT_STREQ(equation->IsA(), kind);
    VekSurParam at;
    at.SetParam(0.3, 0.6, surface.GetLimits());
    VekMathVector normal;
    // The normal is computed from the parameters and the gradient below from the equation. The two
    // ways are independent, which makes their agreement worth checking.
    surface.EvalNormal(at, normal);
    double x[3], f, gradient[3], hessian[9], beside[3];
    surface.EvalPoint(at).GetCoord(x);
    EXPECT_NEAR(equation->Eval(x), 0, 1e-13) << name;
    // The second argument selects what is wanted: 7 asks for value, gradient and second
    // derivatives together, while 2 further down asks for the gradient alone and leaves the other
    // two pointers null.
    equation->Eval(x, 7, &f, gradient, hessian);
    const VekMathVector slope(gradient);
    EXPECT_TRUE(slope.IsParallel(normal, 1e-10)) << name;
    // The second derivatives are checked by central differences of the gradient. With a step of
    // 1e-5 the error of the formula is of the order of 1e-10 and that of rounding about 1e-11,
    // both far below the tolerance of 1e-7.
    const double h = 1e-5;
    for (int k = 0; k < 3; ++k) {
      std::copy(x, x + 3, beside);
      beside[k] += h;
      double above[3], below[3];
      equation->Eval(beside, 2, nullptr, above, nullptr);
      beside[k] -= 2 * h;
      equation->Eval(beside, 2, nullptr, below, nullptr);
      for (int l = 0; l < 3; ++l) EXPECT_NEAR(hessian[3 * k + l], (above[l] - below[l]) / (2 * h), 1e-7) << name;
    }
    VekMathIntervalND box(3);
    for (int k = 0; k < 3; ++k) box.SetInterval(k, VekMathInterval(x[k] - 0.3, x[k] + 0.5));
    const VekMathInterval image = equation->Eval(box);
    // The number is read in base 3, with offsets of -0.3, 0.1 and 0.5 in each coordinate. Corner
    // 14, for example, has the digits 2, 1, 1 and stands for the offsets (0.5, 0.1, 0.1).
    for (int corner = 0; corner < 27; ++corner) {
      const double inside[3] = {x[0] - 0.3 + 0.4 * (corner % 3), x[1] - 0.3 + 0.4 * (corner / 3 % 3),
                                x[2] - 0.3 + 0.4 * (corner / 9)};
      // An interval result may be wider than the true range but must not leave out a value that is
      // taken inside the box.
      ASSERT_TRUE(image.Contains(equation->Eval(inside))) << name;
    }
    // Along a cubic arc it is a polynomial that is known through its form.
    const double coefficients[3][4] = {{x[0], 1, -0.3, 0.2}, {x[1], 0.5, 0.4, -0.1}, {x[2], -1, 0.1, 0.3}};
    const VekMathPolynomX arc[3] = {VekMathPolynomX(3, coefficients[0]), VekMathPolynomX(3, coefficients[1]),
                                    VekMathPolynomX(3, coefficients[2])};
    const VekMathFunctionX* const arcs[3] = {arc, arc + 1, arc + 2};
    // The caller owns the composed function, hence the smart pointer. The equation itself still
    // belongs to the surface and is not freed here.
    const std::unique_ptr<VekMathFunctionX> along(VekMathFunctionRN::CreateCompositionX(equation, 3, arcs));
    EXPECT_TRUE(along->IsATypeOf(VekMathKindBernstein)) << name;
    VekMathBernstein form;
    ASSERT_TRUE(along->GetBernstein(VekMathInterval(-1, 2), form)) << name;
    // The form runs over [0, 1] while the function was asked for on [-1, 2], so t is mapped by (t
    // + 1) / 3: -1 becomes 0, 0.7 becomes about 0.567 and 2 becomes 1.
    for (const double t : {-1.0, 0.0, 0.7, 2.0})
      EXPECT_NEAR(form.Eval((t + 1) / 3), along->Eval(t), form.error + 1e-14) << name << t;
    // The previous check allows for the error that the form itself states, so that error must be
    // bounded too; a form claiming a huge one would pass otherwise.
    EXPECT_LT(form.error, 1e-10) << name;
  }
  // A free-form surface answers null, so the equation may not be used without a test.
  EXPECT_EQ(scene["bicubic"]->GetImplicitEquation(), nullptr);
}

TEST(SurfaceContract, ConesAgreeWithTheirDefinition) {
  const SurfaceScene scene;
  for (const char* const name : {"cone", "left-handed cone"}) {
    const auto& cone = static_cast<const VekCone&>(*scene[name]);
    VekMathAxis axis;
    cone.GetAxis(axis);
    const double r = cone.GetRadius(), slope = cone.GetAngle();
    VekMathPoint apex;
    cone.GetApex(apex);
    // The angle is measured from the plane normal to the axis, so the apex lies r * tan(angle)
    // behind the origin. With a radius of 2 and 45 degrees that would be 2 below the circle of
    // that radius.
    EXPECT_LE(apex.DistanceTo(axis.GetOrigin() - axis.GetThirdDirection() * (r * std::tan(slope))), 1e-14);
    EXPECT_LE(cone.EvalPoint(cone.CreateParam(1, cone.GetApexParam())).DistanceTo(apex), 1e-13);
    // The angle between a generatrix and the plane normal to the axis.
    VekMathVector Su, Sv, normal;
    cone.EvalFirstDeriv(cone.CreateParam(1, 1), Su, Sv);
    // The product equals the sine only if Sv has length 1. So v measures length along the
    // generatrix, and the distance to the apex below can be compared directly.
    EXPECT_NEAR(Sv * axis.GetThirdDirection(), std::sin(slope), 1e-15);
    EXPECT_NEAR(cone.GetDistanceToApex(1), cone.EvalPoint(cone.CreateParam(1, 1)).DistanceTo(apex), 1e-13);
    cone.EvalNormal(cone.CreateParam(1, 1), normal);
    const VekMathVector outwards = cone.EvalPoint(cone.CreateParam(1, 1)) - axis.GetOrigin();
    // The normal points away from the axis on the right-handed cone and towards it on the
    // left-handed one. Code that needs the outer side has to ask for the handedness.
    EXPECT_EQ(normal * outwards > 0, !cone.IsLeftHanded());
  }
}

// The normal of a turned line keeps its side up to the axis, where rounding may lie on either side of it.
TEST(SurfaceContract, NormalsBesideATip) {
  const SurfaceScene scene;
  // The line starts on the axis, so the turned surface has its tip at u = 0.
  VekCurve* const line = scene.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(30, 0, 20));
  const VekSurface& turned = *scene.factory->CreateRevolutionSurface(line, line->GetLimits(), VekMathAxis(), 0, Vek2PI);
  VekMathVector inside, normal;
  // This normal, taken well away from the tip, is the reference. Along a straight generatrix the
  // normal does not change, so the values near the tip must match it.
  turned.EvalNormal(turned.CreateParam(1, 2), inside);
  // At the tip the tangent of the turning vanishes, and the product of the two tangents has no
  // direction. Just beside it the product is tiny but its direction still counts. At -1e-16 the
  // line has crossed the axis and the plain product would change sign.
  for (const double u : {1e-6, 1e-9, 1e-12, 1e-16, 0., -1e-16}) {
    ASSERT_TRUE(turned.EvalNormal(turned.CreateParam(u, 2), normal));
    EXPECT_LT((normal - inside).Norm(), 1e-6) << u;
  }
}

// The arc could go on beyond the axis, where the normal lies on the other side.
TEST(SurfaceContract, NormalsAtTheTopOfATurnedArc) {
  const SurfaceScene scene;
  // The plane is spanned by x and z, so the angle 0 is at (20, 0, 0) and pi / 2 at the top, (0, 0,
  // 20), on the axis.
  const VekMathPlane upright(VekMathPoint(0, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  for (const double start : {0., VekPI / 2}) {  // it ends, or starts, at the top
    VekCurve* const arc = scene.factory->CreateCircle(20, upright, start, start + VekPI / 2);
    VekSurface* const dome = scene.factory->CreateRevolutionSurface(arc, arc->GetLimits(), VekMathAxis(), 0, Vek2PI);
    VekSurface* const offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
                                   ->CreateOffsetSurface(1, dome, dome->GetLimits());
    for (const VekSurface* const surface : {dome, offset}) {
      double low[2], high[2];
      // The ends are read from the surface because its parameter along the profile need not be the
      // angle that the arc was made with.
      surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
      // The first arc ends at the top and so has it at the high bound; the second starts there and
      // has it at the low bound. The reference normal is taken 1e-3 inside on the matching side.
      const double top = start > 0 ? low[0] : high[0];
      VekMathVector beside, normal;
      surface->EvalNormal(surface->CreateParam(top + (start > 0 ? 1e-3 : -1e-3), 2), beside);
      ASSERT_TRUE(surface->EvalNormal(surface->CreateParam(top, 2), normal));
      EXPECT_LT((normal - beside).Norm(), 1e-3) << start << " " << surface->IsA();
    }
  }
}

// Control points are doubled along the borders, as by those who place them evenly and repeat the last ones. In the
// corners both tangents vanish.
TEST(SurfaceContract, NormalsInACornerWithoutTangents) {
  const SurfaceScene scene;
  // Equal neighbours at both ends, 0, 0 and 60, 60, make the first derivative vanish at the
  // borders. Six points are three patches plus the degree 3.
  const double places[] = {0, 0, 20, 40, 60, 60};
  const VekKnotVector knots = MakeKnots(3, {0, 1, 2, 3});
  VekMathGridOfPoints poles(6, 6);
  for (int i = 0; i < 6; ++i)
    for (int j = 0; j < 6; ++j) {
      const double x = places[i], y = places[j];
      // The mixed term x * y twists the sheet, so the normals in the four corners are not mirror
      // images of one another.
      poles(i, j) = VekMathPoint(x, y, 0.01 * (x * x + y * y + x * y));
    }
  VekSurface* const sheet = scene.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  VekSurface* const offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
                                 ->CreateOffsetSurface(2, sheet, sheet->GetLimits());
  for (const double u : {0., 3.})
    for (const double v : {0., 3.}) {
      VekMathVector beside, normal;
      // The factor 1 - u / 1.5 is 1 at u = 0 and -1 at u = 3, so the step of 1e-4 leads into the
      // sheet from whichever corner.
      sheet->EvalNormal(sheet->CreateParam(u + (1 - u / 1.5) * 1e-4, v + (1 - v / 1.5) * 1e-4), beside);
      ASSERT_TRUE(sheet->EvalNormal(sheet->CreateParam(u, v), normal));
      EXPECT_LT((normal - beside).Norm(), 1e-4) << u << v;
      // The way from the sheet to its offset must be twice the unit normal. A normal that fails or
      // flips in a corner would show here as a wrong length or side.
      const VekMathVector way =
          offset->EvalPoint(offset->CreateParam(u, v)) - sheet->EvalPoint(sheet->CreateParam(u, v));
      EXPECT_LT((way - beside * 2).Norm(), 1e-3) << u << v;
    }
}

// A sheet goes on in another direction where it stands still, whatever its knots promise.
TEST(SurfaceContract, EqualControlPointsMakeCorners) {
  const SurfaceScene scene;
  // With two equal points the sheet still moves through them smoothly. With three, as many as the
  // degree, it stands still at a knot and leaves in another direction.
  for (const int times : {2, 3}) {
    VekMathGridOfPoints poles(times + 4, 2);
    for (int i = 0; i < times + 4; ++i)
      for (int j = 0; j < 2; ++j) {
        // The row runs along x for the first three points, stays for the rest of the equal ones,
        // and then goes along y. For two equal points it is (0, 0), (10, 0), (20, 0), (20, 0),
        // (20, 10), (20, 20).
        const int before = std::min(i, 2), beyond = std::max(0, i - times - 1);
        poles(i, j) = VekMathPoint(10 * before, 10 * beyond, 10 * j);
      }
    std::vector<double> knots;
    // The times + 1 patches plus the degree 3 give the times + 4 control points made above.
    for (int i = 0; i <= times + 1; ++i) knots.push_back(i);
    VekSurface* const wall =
        scene.factory->CreateNurbsSurface(MakeKnots(3, knots), MakeKnots(1, {0, 10}), 0, poles, nullptr);
    // Simple knots of degree 3 promise continuity 2. Three equal points reduce it to 0, and the
    // answer must come from the points and not from the knots alone.
    EXPECT_EQ(wall->GetContinuityAcrossPatches(), times == 3 ? 0 : 2);
  }
}

// Up to such a corner, however many control points make it, the tangent keeps its direction, and the offset its
// distance.
TEST(SurfaceContract, WallsKeepTheirDirectionUpToACorner) {
  const SurfaceScene scene;
  for (const int degree : {2, 3, 4, 5})
    for (const bool isExtruded : {false, true}) {
      // The first leg goes by (40, 30), which has length 50, so its direction is (0.8, 0.6, 0).
      // Its product with the upward direction gives the normal (0.6, -0.8, 0) expected below.
      const VekMathPoint corners[] = {VekMathPoint(3, 1, 0), VekMathPoint(43, 31, 0), VekMathPoint(43, 70, 0)};
      VekMathGridOfPoints poles(3 * degree, 2);
      VekMathSetOfPoints foot(3 * degree);
      std::vector<double> knots;
      // Each corner is taken as many times as the degree, so the wall passes exactly through the
      // middle one, at the parameter equal to the degree. The foot is the lower row, which lets
      // the extruded wall have the same shape as the B-spline one.
      for (int i = 0; i < 3 * degree; ++i)
        foot[i] = poles(i, 0) = corners[i / degree], poles(i, 1) = corners[i / degree] + VekMathVector(0, 0, 10);
      // Here 2 * degree patches plus the degree make the 3 * degree control points.
      for (int i = 0; i <= 2 * degree; ++i) knots.push_back(i);
      const VekKnotVector along = MakeKnots(degree, knots);
      VekSurface* wall = scene.factory->CreateNurbsSurface(along, MakeKnots(1, {0, 10}), 0, poles, nullptr);
      if (isExtruded) {
        VekCurve* const profile = scene.factory->CreateNurbsCurve(along, 0, foot, nullptr);
        wall = scene.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 0, 1), 0, 10);
      }
      VekSurface* const offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
                                     ->CreateOffsetSurface(2, wall, wall->GetLimits());
      // The speed falls off as the distance to the corner to the power degree - 1. For degree 5
      // and 1e-8 that is of the order of 1e-32, so a tangent may not be taken for zero by its
      // length alone.
      for (const double way : {0.1, 1e-2, 1e-4, 1e-6, 1e-8}) {
        SCOPED_TRACE(testing::Message() << degree << isExtruded << " " << way);
        const VekSurParam at = wall->CreateParam(degree - way, 5);  // before the corner in the middle
        VekMathVector u, v, normal;
        wall->EvalFirstDeriv(at, u, v);
        // The tangent is divided by its own tiny length first, so only its direction is judged.
        EXPECT_LT((u / u.Norm() - VekMathVector(0.8, 0.6, 0)).Norm(), 1e-6);
        ASSERT_TRUE(offset->EvalNormal(offset->CreateParam(degree - way, 5), normal));
        EXPECT_LT((normal - VekMathVector(0.6, -0.8, 0)).Norm(), 1e-6);
        EXPECT_LT((offset->EvalPoint(offset->CreateParam(degree - way, 5)) - wall->EvalPoint(at) - normal * 2).Norm(),
                  1e-9);
      }
    }
}

// Some domes end in a pole that several equal control points make. Their offsets keep the distance and the side there,
// and enclose what they are in rectangles that touch it.
TEST(SurfaceContract, OffsetsOfDomesKnowTheirPoles) {
  const SurfaceScene scene;
  // The fixed seed makes a failure come back in the next run.
  std::mt19937 random(1);
  const auto pick = [&](double low, double high) { return std::uniform_real_distribution<double>(low, high)(random); };
  for (const int degree : {3, 4})
    for (int equal = 2; equal <= 3; ++equal)
      for (const bool isTurned : {false, true}) {
        SCOPED_TRACE(testing::Message() << degree << " " << equal << isTurned);
        std::vector<VekMathPoint> corners = {{12, 0, 0}, {12, 0, 0}, {12, 0, 10}, {7, 0, 16}};
        // The profile ends in a horizontal leg from (7, 0, 16) to the axis, after which the last
        // point is repeated. This is why the normal at the pole has to be vertical.
        corners.insert(corners.end(), size_t(equal), VekMathPoint(0, 0, 16));
        const int n = static_cast<int>(corners.size());
        std::vector<double> knots;
        // The n points minus the degree give the number of patches. For degree 3 and two equal
        // points there are six points, hence three patches and the pole at 30.
        for (int i = 0; i <= n - degree; ++i) knots.push_back(10 * i);
        const VekKnotVector along = MakeKnots(degree, knots);
        VekMathGridOfPoints poles(n, 8);
        // The columns are one radian apart. At the pole the first coordinate is 0, so all eight
        // columns meet in the same point and the tangent along v vanishes there.
        for (int i = 0; i < n; ++i)
          for (int j = 0; j < 8; ++j)
            poles(i, j) = VekMathPoint(corners[i][0] * std::cos(j), corners[i][0] * std::sin(j), corners[i][2]);
        VekSurface* dome =
            scene.factory->CreateNurbsSurface(along, MakeKnots(3, {0, 10, 20, 30, 40, 50}), 0, poles, nullptr);
        // The turned dome uses the same profile, so the pole is met both as a row of equal control
        // points and as a profile that reaches the axis.
        if (isTurned) {
          VekCurve* const profile =
              scene.factory->CreateNurbsCurve(along, 0, VekMathSetOfPoints(corners.data(), n), nullptr);
          dome = scene.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
        }
        VekSurface* const offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
                                       ->CreateOffsetSurface(1.5, dome, dome->GetLimits());
        const double top = knots.back();
        VekMathVector beside, normal;
        ASSERT_TRUE(dome->EvalNormal(dome->CreateParam(top - 1, 3), beside));
        ASSERT_TRUE(dome->EvalNormal(dome->CreateParam(top, 3), normal));
        // The side is taken from a normal one unit before the pole; at the pole itself only its
        // sign may be inherited, not its slant.
        EXPECT_LT((normal - VekMathVector(0, 0, beside[2] > 0 ? 1 : -1)).Norm(), 1e-6);
        EXPECT_LT(offset->EvalPoint(offset->CreateParam(top, 3)).DistanceTo(VekMathPoint(0, 0, 16) + normal * 1.5),
                  1e-9);
        VekSurLimits patch;
        // The pole is at the last knot, so this parameter belongs to the last patch along the
        // profile, the one whose rectangles touch the pole.
        const VekSurParam last = offset->CreateParam(top, 3);
        const int i = last.GetPatchU(), j = last.GetPatchV();
        offset->GetPatchLimits(i, j, patch);
        double x[4];
        patch.GetExtremities(x[0], x[1], x[2], x[3]);
        int outside = 0;
        for (int k = 0; k < 500; ++k) {
          // The widths spread evenly over the orders of magnitude, from 1e-4 up to about 3.2, so
          // that very narrow strips at the pole are tried as often as wide ones.
          const double width = 10 * std::pow(10, pick(-5, -0.5)), v = pick(x[1], x[3]);
          // Odd rounds take the whole length of the patch, even ones a strip that ends at the
          // pole. Around the axis the rectangle is cut at the end of the patch, since the
          // enclosure is asked for one patch.
          const VekMathInterval across(k % 2 ? x[0] : top - width, top), round(v, std::min(v + width, x[3]));
          VekMathInterval over[9];
          // Order 1 gives nine intervals: the point and the two first derivatives, with three
          // coordinates each.
          offset->EvalJet(i, j, across, round, 1, over);
          for (int place = 0; place < 5; ++place) {
            double jet[9];
            // The same quantities are evaluated at a place picked inside the rectangle, and each
            // must lie within its interval up to a relative margin of 1e-9.
            offset->EvalJet(i, j, pick(across.GetMin(), top), pick(round.GetMin(), round.GetMax()), 1, jet);
            for (int c = 0; c < 9; ++c)
              outside +=
                  std::max(over[c].GetMin() - jet[c], jet[c] - over[c].GetMax()) > 1e-9 * (1 + std::fabs(jet[c]));
          }
        }
        // The misses are counted and judged once per dome, as there are 500 * 5 * 9 = 22500
        // comparisons in each.
        EXPECT_EQ(outside, 0);
      }
}

// --- Growth in place

// Parameters, functions and bounds from before an extension at the low side hold after it.
void ExpectSurvival(VekSurface& surface, const std::function<void()>& extend, int newPatches) {
  // The lock must cover the whole test: the function of patch (1, 1) is held across the growth and
  // is used again before Unlock.
  surface.Lock();
  const VekSurLimits before = surface.GetMaxLimits();
  std::vector<VekSurParam> params;
  std::vector<VekMathPoint> points;
  for (int k = 0; k < 9; ++k) {
    VekSurParam at;
    // The ratios are 0, 0.45 and 0.9 in both directions, so the old low border, where the new
    // patches are joined, is among the places.
    at.SetParam(0.45 * (k % 3), 0.45 * (k / 3), before);
    params.push_back(surface.CreateParam(at.GetParamU(), at.GetParamV()));
    points.push_back(surface.EvalPoint(params.back()));
  }
  const VekMathFunctionXY *x, *y, *z;
  surface.GetPatchEquation(1, 1, x, y, z);
  const VekSurParam inside = params[4];
  // The function is asked with the patch's own arguments, so its value must not depend on patches
  // being added before it.
  const double value = x->Eval(0.1, 0.2);
  const unsigned changes = surface.GetChangeCounter();
  extend();
  // Callers that keep derived data compare this counter to learn that the surface has changed.
  EXPECT_GT(surface.GetChangeCounter(), changes);
  EXPECT_NEAR(x->Eval(0.1, 0.2), value, 1e-12);  // still under the lock
  for (size_t k = 0; k < params.size(); ++k) {
    EXPECT_LE(surface.EvalPoint(params[k]).DistanceTo(points[k]), 1e-13);
    // Old patches keep their numbers, so a parameter created afresh must land in the same patch as
    // the stored one.
    EXPECT_EQ(surface.CreateParam(params[k].GetParamU(), params[k].GetParamV()).GetPatchU(), params[k].GetPatchU());
  }
  const double low = surface.GetMaxLimits().GetLow().GetParamU();
  EXPECT_LT(low, before.GetLow().GetParamU());
  EXPECT_EQ(surface.GetLimits().GetLow().GetParamU(), low);  // the bound that stood on the old one moved along
  // New patches are numbered downwards from 0. With two added the first one is 1 - 2 = -1.
  EXPECT_EQ(surface.CreateParam(low, inside.GetParamV()).GetPatchU(), 1 - newPatches);
  surface.Unlock();
}

TEST(SurfaceContract, NurbsGrowthKeepsParameters) {
  SurfaceScene scene;
  // The answer first: a surface over [-2, 3], of which the one to extend is a part inside.
  VekFrFNurbsBipar whole(MakeWaves(MakeKnots(3, {-2, -1, 0, 1, 3}), MakeKnots(2, {0, 1, 2}), true),
                         VekGetDefaultTolerance());
  VekFrFNurbsBipar part(whole);
  const double u[2] = {0, 1}, v[2] = {0, 1};
  // The part keeps only [0, 1] in both directions. Growing it back to the whole adds the two
  // patches from -2 to 0 at the low side of u, and more at the high sides, which the low-side
  // checks must tolerate.
  part.ActiveSplit(u, v);
  VekNurbsSurface* const surface = part.ConvertToNurbsSurface(scene.factory);
  ExpectSurvival(
      *surface, [&] { whole.ExtrapolANurbsSurface(surface); }, 2);
  VekSurLimits kept;
  // The kept limits still name the rectangle of the surface before it grew, although its full
  // range is now larger.
  surface->GetKeptLimits(kept);
  EXPECT_EQ(kept, VekSurLimits(0, 0, 1, 1, surface->GetParamReference()));
}

TEST(SurfaceContract, APartOfWhatWasAddedIsAllAdded) {
  VekKnotVector u = MakeKnots(3, {-2, -1, 0, 1, 3});
  // Two patches at the left and one at the right are marked as added, which leaves only the one
  // from 0 to 1 as original.
  u.SetIndexOffset(2), u.SetRightIndexOffset(1);
  const VekFrFNurbsBipar whole(MakeWaves(u, MakeKnots(2, {0, 1, 2}), true), VekGetDefaultTolerance());
  const double parts[][2] = {{-2, -1}, {1, 3}}, v[2] = {0, 2};
  for (const bool isRight : {false, true}) {
    VekFrFNurbsBipar part(whole);
    // Both parts consist of a single patch lying wholly in what was added. The left offset of 2
    // must therefore drop to 1, since an offset beyond the number of patches would point outside
    // the part.
    part.ActiveSplit(parts[isRight], v);
    const VekKnotVector& knots = *part.GetKnotVectorU();
    EXPECT_TRUE(knots.IsSound());
    EXPECT_EQ(isRight ? knots.GetRightIndexOffset() : knots.GetIndexOffset(), 1);
  }
}

TEST(SurfaceContract, SectionsGrowthKeepsParameters) {
  // A section holds two arc ends at 0 and 3, the centre at 6 and the angle at 9. Both ends lie at
  // distance 1 from the centre, and the angle between them is the last value. It grows with t,
  // from 0.8 at -2 to 1.3 at 3.
  const auto row = [](double t, double* x) {
    const double a = 0.3 * t, c = std::cos(a), s = std::sin(a), angle = 1 + 0.1 * t;
    const double section[10] = {
        4 * c, 4 * s, 0, (5 - std::cos(angle)) * c, (5 - std::cos(angle)) * s, std::sin(angle), 5 * c, 5 * s, 0, angle};
    std::copy(section, section + 10, x);
  };
  SurfaceScene scene;
  // The rows to be added end at 0, where the first ones begin. Both come from the same function of
  // t, so the shared section agrees and the surface goes on without a step.
  const Rows first({0, 1, 2, 3}, 10, row), more({-2, -1, 0}, 10, row);
  VekGenericFillet* const fillet = VekMakeGeometry<VekGenericFillet>(
      scene.factory, VekBlendRows{first.params, first.values, first.d1, first.d2, 0, 3, 6, 9}, 1.0);
  ExpectSurvival(
      *fillet, [&] { fillet->AppendData(*more.params, *more.values, *more.d1, *more.d2, 0, 3, 6, 9); }, 2);
}

TEST(SurfaceContract, SweptGrowthFollowsTheProfile) {
  SurfaceScene scene;
  const VekKnotVector knots = MakeKnots(3, {-2, -1, 0, 1, 3});
  // Seven points are the four patches between the knots plus the degree 3.
  VekMathSetOfPoints poles(7);
  for (int i = 0; i < 7; ++i) poles[i].SetCoord(3 + std::sin(i), 0.1 * i, i);
  VekFrFNurbsMultiForm whole(poles, 0, knots, 3, 1, nullptr, VekGetDefaultTolerance());
  for (const bool isRevolution : {true, false}) {
    VekFrFNurbsMultiForm part(whole);
    const double ends[2] = {0, 3};
    part.ActiveSplit(ends, 1e-9);
    // The part starts afresh with no patch marked as added, while the longer curve below marks its
    // first two. These are the patches that the profile gains at its low side.
    part.SetIndexOffset(0);
    // A new profile is made in each pass because the growth changes it in place.
    VekNurbsCurve* const profile = part.ConvertToNurbsCurve(scene.factory);
    VekFrFNurbsMultiForm longer(whole);
    longer.SetIndexOffset(2);
    VekRevolutionSurface* revolution = nullptr;
    VekTabulatedCylinder* tabulated = nullptr;
    if (isRevolution)
      revolution = scene.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathOIJK, 0, 2);
    else
      tabulated =
          scene.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 1, 0), 0, 2);
    VekSurface* const surface = isRevolution ? static_cast<VekSurface*>(revolution) : tabulated;
    ExpectSurvival(
        *surface,
        [&] {
          // The order matters: the profile has to be longer before the surface is brought in line
          // with it, as the surface takes its new patches from the profile.
          longer.ExtrapolANurbsCurve(profile);
          isRevolution ? revolution->UpdateFromProfile(2, 2) : tabulated->UpdateFromProfile(2, 2);
        },
        2);
  }
}

// What a surface answers when asked for everything that it makes on demand.
std::vector<double> AskEverything(const VekSurface& surface) {
  std::vector<double> answers;
  const VekMathFunctionXY* xyz[3];
  surface.GetEquation(xyz[0], xyz[1], xyz[2]);
  for (const double ratio : {0.2, 0.8}) {
    VekSurParam at, found;
    at.SetParam(ratio, 1 - ratio, surface.GetLimits());
    at = surface.CreateParam(at.GetParamU(), at.GetParamV());
    VekSurEvalLocal result;
    surface.Eval(at, VekSurEvalCommand::EvalThirdDeriv | VekSurEvalCommand::EvalNormal, result);
    answers.insert(answers.end(), result.values, result.values + 30);
    answers.insert(answers.end(), result.normal, result.normal + 3);
    surface.InvertPoint(surface.EvalPoint(at), found);
    answers.insert(answers.end(), {found.GetParamU(), found.GetParamV()});
    for (const VekMathFunctionXY* const f : xyz) answers.push_back(f->Eval(at.GetParamU(), at.GetParamV()));
  }
  VekMathBox box;
  surface.GetBoundingBox(box);
  double ends[6];
  box.GetExtremities(ends[0], ends[1], ends[2], ends[3], ends[4], ends[5]);
  answers.insert(answers.end(), ends, ends + 6);
  return answers;
}

TEST(SurfaceContract, ManyThreadsMakeFirstUse) {
  // Two scenes are built the same way. One is asked by this thread alone to get the expected
  // answers, the other is left untouched so that its first use falls to the threads.
  const SurfaceScene shared, alone;
  VekNurbsSurface* const growing =
      VekMakeGeometry<VekNurbsSurface>(shared.factory, MakeWaves(MakeKnots(3, {0, 1, 2}), MakeKnots(3, {0, 1}), false));
  std::vector<std::thread> threads;
  std::atomic<int> differences{0};
  const size_t count = alone.entries.size();
  std::vector<std::vector<double>> expected;
  for (const SurfaceScene::Entry& entry : alone.entries) expected.push_back(AskEverything(*entry.surface));
  // Threads go in pairs, as k / 2 gives 0, 0, 1, 1 and so on. Both of a pair start at the same
  // surface and so are likely to demand the same thing for the first time together.
  for (size_t k = 0; k < 8; ++k)
    threads.emplace_back([&, k] {
      for (size_t i = 0; i < count; ++i) {
        // The comparison is exact: whichever thread makes a thing first, the answers must be the
        // same to the last bit.
        const size_t entry = (k / 2 + i) % count;
        if (AskEverything(*shared.entries[entry].surface) != expected[entry]) ++differences;
      }
    });
  // Meanwhile this thread extends another surface in the same container 37 times, so that growth
  // and first use overlap. The growing surface is not among the entries that the threads ask.
  for (int k = 3; k < 40; ++k)
    VekFrFNurbsBipar(MakeWaves(MakeKnots(3, {0, 1, 2, double(k)}), MakeKnots(3, {0, 1}), false),
                     VekGetDefaultTolerance())
        .ExtrapolANurbsSurface(growing);
  // The count may be judged only after all the threads have ended, and the scenes must outlive
  // them.
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(differences, 0);
}

// --- Errors

TEST(SurfaceContract, BadInputIsNamed) {
  SurfaceScene scene;
  // Both vectors have the same length and degree, so with the second one only the order of the
  // knots is wrong and no count of points can be blamed.
  const VekKnotVector good = MakeKnots(2, {0, 1, 2}), decreasing = MakeKnots(2, {0, 2, 1});
  // The data start out sound, then the knots in u are replaced and a single thing is spoilt. This
  // way each case fails for its own reason only.
  const auto nurbs = [&](const VekKnotVector& u, const std::function<void(VekNurbsBiparData&)>& spoil) {
    VekNurbsBiparData data = MakeWaves(good, good, true);
    data.u = u;
    spoil(data);
    VekMakeGeometry<VekNurbsSurface>(scene.factory, std::move(data));
  };
  // The circle and the line are made before the objects are counted, so the failing cases alone
  // are measured.
  VekCircle* const circle = scene.factory->CreateCircle(2, VekMathPlane());
  VekLine* const axis = scene.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(0, 0, 5));
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"knots out of order", [&] { nurbs(decreasing, [](VekNurbsBiparData&) {}); }},
      {"a weight of 0", [&] { nurbs(good, [](VekNurbsBiparData& data) { data.weights[3] = 0; }); }},
      {"a negative weight", [&] { nurbs(good, [](VekNurbsBiparData& data) { data.weights[3] = -1; }); }},
      {"a point that is no number", [&] { nurbs(good, [](VekNurbsBiparData& data) { data.points[7] = NAN; }); }},
      {"a missing point", [&] { nurbs(good, [](VekNurbsBiparData& data) { data.points.resize(9); }); }},
      {"an offset of nothing", [&] { VekMakeGeometry<VekProcOffsetSurface>(scene.factory, nullptr, 1.0); }},
      {"a sweep of nothing",
       [&] { VekMakeGeometry<VekTabulatedCylinder>(scene.factory, nullptr, VekMathVector(0, 0, 1)); }},
      {"a profile in the axis",
       [&] { VekMakeGeometry<VekRevolutionSurface>(scene.factory, axis, axis->GetLimits(), VekMathOIJK, 0.0, 1.0); }},
      {"a profile along the direction",
       [&] {
         VekMakeGeometry<VekTabulatedCylinder>(scene.factory, axis, axis->GetLimits(), VekMathDirection(0, 0, 1), 0.0,
                                               1.0);
       }},
      {"a radius of 0", [&] { VekMakeGeometry<VekCylinder>(scene.factory, VekMathOIJK, 0.0, 0.0, 1.0, 0.0, 1.0); }},
      {"an infinite angle",
       [&] { VekMakeGeometry<VekSphere>(scene.factory, VekMathOIJK, 1.0, 0.0, HUGE_VAL, 0.0, 1.0); }},
      {"limits without a curve",
       [&] { VekMakeGeometry<VekRevolutionSurface>(scene.factory, circle, VekCrvLimits(), VekMathOIJK, 0.0, 1.0); }}};
  const int before = scene.factory->GetNumberOfObjects();
  for (const auto& [what, create] : cases) EXPECT_THROW(create(), VekGeometricObjectsInputError::ThrowSmartPtr) << what;
  // A constructor that throws must leave nothing behind in the container; a half-made surface
  // would otherwise be found by those who go through its objects.
  EXPECT_EQ(scene.factory->GetNumberOfObjects(), before);
}

// What its functions remember ends with a surface, though the next one may lie at its address, with its tag.
TEST(SurfaceContract, FunctionsForgetSurfacesThatAreGone) {
  constexpr double kAll[1] = {0};
  for (const double radius : {3., 5., 7.}) {
    // The container is made and closed in each pass, so that a later cylinder can get the address
    // and tag of an earlier one.
    VekGeoFactory* const factory = VekCreateOzmContainer(1e-3);
    const VekMathFunctionXY* xyz[3];
    factory->CreateCylinder(VekMathAxis(), radius, -1, 1, 0, Vek2PI)->GetEquation(xyz[0], xyz[1], xyz[2]);
    // At (0, 0) the x coordinate is the radius itself. If the value of the first pass were
    // remembered, the second would give 3 instead of 5.
    EXPECT_EQ(xyz[0]->Eval(0, 0), radius);
    double onGrid[1];
    // Evaluation on a grid is asked separately, and for the values only, because it must not find
    // anything old either.
    xyz[0]->EvalGrid(1, kAll, 1, kAll, 1, onGrid, nullptr, nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(onGrid[0], radius);
    VekCloseOzmContainer(factory);
  }
}

// --- Comparison

TEST(SurfaceContract, ComparisonFindsTheMapOfParameters) {
  SurfaceScene scene;
  const VekMathTransformation none;
  VekMathTransformation2D map;
  double c[6];
  // A refined, reversed and exchanged copy is the same surface.
  VekFrFNurbsBipar copy((*scene["rational"]).GetBasicSurface(), nullptr, VekGetDefaultTolerance());
  // Inserting a knot leaves the shape as it is. Inverting takes u to 3 - u, and the exchange then
  // makes this the second parameter, which gives the map checked below.
  copy.KnotInsertionU(0.4, 2);
  copy.InvertU();
  copy.ExchangeUV();
  VekNurbsSurface* const other = copy.ConvertToNurbsSurface(scene.factory);
  ASSERT_EQ(scene["rational"]->IsConfused(none, other, map), 1);
  map.GetCoef(c);
  // The six numbers are two columns and a shift: u' = c[0] u + c[2] v + c[4] and v' = c[1] u +
  // c[3] v + c[5]. For example (1, 0.5) goes to (0.5, 2).
  const double expected[6] = {0, -1, 1, 0, 0, 3};  // u' = v, v' = 3 - u
  for (int k = 0; k < 6; ++k) EXPECT_NEAR(c[k], expected[k], 1e-9) << k;
  // A part of a plane against another frame of it; then the same a little above.
  VekMathPlane plane, turned;
  static_cast<const VekPlane*>(scene["plane"])->GetPlane(plane);
  // The two directions are exchanged and the origin is moved, so the frame and the side of the
  // normal differ while the plane remains the same.
  turned.Set(plane.EvalPoint(2, 2), plane.GetSecondDirection(), plane.GetFirstDirection());
  EXPECT_EQ(scene["plane"]->IsConfused(none, scene.factory->CreatePlane(turned), map), 1);
  // Only the height changes now, by 0.002, so the different answer can come from nothing else.
  turned.Set(turned.GetOrigin() + plane.GetNormal() * 0.002, turned.GetFirstDirection(), turned.GetSecondDirection());
  EXPECT_EQ(scene["plane"]->IsConfused(none, scene.factory->CreatePlane(turned), map), 0);
  // The motion between two equal shapes.
  VekMathTransformation motion(0.7, VekMathLine(VekMathPoint(1, 2, 3), VekMathVector(1, 1, 0))), found;
  // Moving the control points moves the whole surface alike, so the expected motion is known
  // without another construction. Control points are counted from 1 here.
  VekFrFNurbsBipar moved(scene["bicubic"], nullptr, VekGetDefaultTolerance());
  for (int i = 1; i <= moved.GetNumberOfCPsU(); ++i)
    for (int j = 1; j <= moved.GetNumberOfCPsV(); ++j) {
      VekMathPoint point;
      moved.GetOneControlPoint(i, j, point);
      moved.SetOneControlPoint(i, j, motion * point);
    }
  ASSERT_EQ(scene["bicubic"]->IsConfused(moved.ConvertToNurbsSurface(scene.factory), found), 1);
  // The motion found is compared by its effect on a point, not number by number.
  EXPECT_LE((found * VekMathPoint(3, -1, 2)).DistanceTo(motion * VekMathPoint(3, -1, 2)), 1e-11);
}

// A figure eight, and a flower of eight petals, drawn from the middle: the line is back there at even distances.
TEST(SurfaceContract, WhatPassesItsStartAgainAndAgainIsClosed) {
  const TestModel m;
  for (const int petals : {2, 8}) {
    SCOPED_TRACE(petals);
    VekMathSetOfPointsND places(3);
    // The radius vanishes whenever the angle has gone through 2 pi / petals, which is every 24
    // points. So the outline returns to the middle exactly at given points, at even distances.
    // Checking a few evenly spaced places could mistake it for a curve that stays there.
    const int points = 24 * petals;
    for (int i = 0; i <= points; ++i) {
      // The eight uses the radius itself as its y, which gives (10 sin 2a, 20 sin a). The flower
      // uses plain polar coordinates.
      const double angle = 2 * VekPI * i / points, radius = 20 * std::sin(0.5 * petals * angle),
                   place[3] = {radius * std::cos(angle), petals == 2 ? radius : radius * std::sin(angle), 0};
      places.AddPoint(place);
    }
    VekCurve* const outline = m.factory->CreateSpline(places);
    const VekSurface* const wall =
        m.factory->CreateTabulatedCylinder(outline, outline->GetLimits(), VekMathDirection(0, 0, 1), 0, 10);
    EXPECT_TRUE(outline->IsClosed());
    VekCrvParam found;
    // The flower passes the middle nine times, counting both ends, and the answer is still 2,
    // which stands for more than one.
    EXPECT_EQ(outline->InvertPoint(VekMathPoint(), found), 2);
    EXPECT_TRUE(wall->IsClosedU());
    EXPECT_TRUE(wall->CreateIsoParametricCurve(VekIsoV, wall->GetLimits().GetLow(), m.factory));
  }
}

// A flange on a thin shaft: the profile runs along the axis but for a short arc.
TEST(SurfaceContract, AProfileMayLeaveTheAxisInAShortArcOnly) {
  const TestModel model;
  // The notch becomes the distance from the axis, so outside the notch the profile lies in the
  // axis itself. A profile wholly in the axis is refused as an error, but this one must be
  // accepted for its short arc.
  VekCurve* const profile =
      Notched().MakeCurve(model.factory, [](double x, double notch) { return VekMathPoint(notch, 0, x); });
  EXPECT_TRUE(model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, 1));
  // The same holds for a sweep: the straight parts run along the direction and sweep no area,
  // while the arc does.
  EXPECT_TRUE(model.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 0, 1), 0, 1));
}

TEST(SurfaceContract, ACopyWithinTheResolutionIsTheSameSurface) {
  const TestModel model;
  VekSurface* sheets[2];
  for (const int i : {0, 1})
    sheets[i] = MakeSplineSurface(
        model.factory, [i](double u, double v) { return VekMathPoint(100 * u * u * u + 8e-4 * i, 50 * v, 10 * v * v); },
        100, 50);
  VekMathTransformation2D map;
  // It is asked both ways round, as the answer may not depend on which sheet is given first.
  EXPECT_TRUE(sheets[0]->IsConfused(VekMathTransformation(), sheets[1], map));
  EXPECT_TRUE(sheets[1]->IsConfused(VekMathTransformation(), sheets[0], map));
}

TEST(SurfaceContract, ANotchInAShortPatchMakesAnotherSurface) {
  const TestModel model;
  // A depth of 0 makes a sheet without a notch. Its place differs from that of the sheets below,
  // which leaves the shape the same.
  const VekSurface* const even = Notched{.place = 61, .depth = 0}.MakeSheet(model.factory);
  for (const double depth : {0., 0.3}) {
    const VekSurface* const sheet = Notched{.depth = depth}.MakeSheet(model.factory);
    VekMathTransformation2D map;
    // With a depth of 0 both sheets must count as one surface, with 0.3 as two. The notch is
    // confined to a short patch, so a comparison at a few spread places could miss it, from either
    // side.
    EXPECT_EQ(sheet->IsConfused(VekMathTransformation(), even, map) != 0, depth == 0);
    EXPECT_EQ(even->IsConfused(VekMathTransformation(), sheet, map) != 0, depth == 0);
  }
}

}  // namespace
