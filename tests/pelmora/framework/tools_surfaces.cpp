// What the geometric tools say about surfaces.
#include <gtest/gtest.h>

#include <cmath>

#include "Notched.h"
#include "VekCone.h"
#include "VekGeoFactory.h"
#include "VekKnotVector.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSoftwareConfiguration.h"
#include "VekSphere.h"
#include "pelmora/framework/VekDistortionUtility.h"
#include "pelmora/framework/VekGeoUtility.h"
#include "pelmora/framework/VekPointedSurface.h"
#include "pelmora/framework/VekSurfaceTangentFrame.h"

namespace {

// Shared ground for the tests of the geometric tools: each test builds small surfaces whose answer
// can be worked out by hand, asks one tool, and compares. Lengths, and the tolerances on them, are
// multiplied by the scale s, while angles, ratios and unit vectors are compared as they are. The
// tests never delete the surfaces they make; they only close the container they came from.
class ToolsSurfaces : public testing::TestWithParam<double> {  // the model scale
 protected:
  ToolsSurfaces() : factory(VekCreateOzmContainer(0.001 * GetParam())), config(VekCreateSoftwareConfiguration()) {}
  ~ToolsSurfaces() override {
    VekCloseOzmContainer(factory);
    VekSoftwareConfigurationRelease(config, nullptr);
  }

  // One patch over [0, width] x [0, height] with the given control points, U slowest.
  VekSurface* Patch(int nU, int nV, double width, double height, const VekMathPoint* poles) {
    // Both end knots have full multiplicity, so the patch is a single Bezier piece that starts and
    // ends on its corner points. For nU = 3 the degree is 2 and the multiplicities 3 + 3 equal 3
    // points + degree 2 + 1.
    VekKnotVector u(nU - 1), v(nV - 1);
    const double uKnots[] = {0, width}, vKnots[] = {0, height};
    const int uEnds[] = {nU, nU}, vEnds[] = {nV, nV};
    u.SetNonUniformKnotVector(nU - 1, 2, uKnots, uEnds);
    v.SetNonUniformKnotVector(nV - 1, 2, vKnots, vEnds);
    VekMathGridOfPoints grid(nU, nV);
    // The flat index is i * nV + j. In a 3 by 2 patch poles[2] is therefore the first point of the
    // second U row.
    for (int k = 0; k < nU * nV; ++k) grid[k] = poles[k];
    return factory->CreateNurbsSurface(u, v, 0, grid, nullptr);
  }

  // The scale is declared before the factory because members are initialized in the order of their
  // declaration.
  const double s = GetParam();
  VekGeoFactory* const factory;
  VekSoftwareConfiguration* const config;
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Scales, ToolsSurfaces, testing::Values(0.01, 1., 100.));

// A sphere shrinks to a point along two borders. The limits leave each by one resolution.
TEST_P(ToolsSurfaces, PolesOfASphere) {
  VekSphere* const sphere = factory->CreateSphere(VekMathAxis(), 7 * s);
  const VekSurLimits whole = sphere->GetLimits();
  VekSurLimits limits = whole;
  VekSurParam poles[2];
  VekBoolean hasNormal[2];
  double normals[6];
  int count = 0;
  short kinds[2];
  // The limits go in whole and come back cut. The normals lie one after the other, three numbers
  // for each pole.
  ASSERT_TRUE(VekIsPointedSurface(config, sphere, limits, 0, poles, hasNormal, normals, count, kinds));
  ASSERT_EQ(count, 2);
  double left[4], all[4];
  limits.GetExtremities(left[0], left[1], left[2], left[3]);
  whole.GetExtremities(all[0], all[1], all[2], all[3]);
  const double resolution = factory->GetResolution();
  for (int i = 0; i < 2; ++i) {
    // The low V border moves up and the high one down, so one formula with a sign serves both:
    // all[1] + resolution and all[3] - resolution.
    const double side = i == 0 ? -1 : 1;
    EXPECT_EQ(kinds[i], i == 0 ? 2 : 4);
    EXPECT_LT(sphere->EvalPoint(poles[i]).DistanceTo(VekMathPoint(0, 0, side * 7 * s)), 1e-12 * s);
    EXPECT_TRUE(hasNormal[i]);
    // Either direction of the normal is accepted, hence the absolute value. For the second pole
    // the z component is normals[5].
    EXPECT_NEAR(std::fabs(normals[3 * i + 2]), 1, 1e-12);
    EXPECT_EQ(left[2 * i], all[2 * i]);
    EXPECT_NEAR(left[2 * i + 1], all[2 * i + 1] - side * resolution, 1e-9 * s);
  }
  // The short form leaves the second border alone.
  limits = whole;
  EXPECT_TRUE(VekIsPointedSurface(config, sphere, limits, 0, poles[0], hasNormal[0], normals));
  // The low V limit still moves, but the high one must stay equal to the last bit.
  EXPECT_GT(limits.GetLow().GetParamV(), all[1]);
  EXPECT_EQ(limits.GetHigh().GetParamV(), all[3]);
}

TEST_P(ToolsSurfaces, ABorderThatStartsSlowlyIsNoPole) {
  const double w = 100 * s;
  // Along v = 0 the x values of the control points are 0, 0, w, so x = w t^2. The derivative
  // vanishes at t = 0 and a tenth of the way gives only 0.01 w, yet the border is w long. A check
  // of the derivative at the corner alone would take it for a pole.
  const VekMathPoint points[] = {{0, 0, 0}, {0, w, 0}, {0, 0, 0}, {0.5 * w, w, 0}, {w, 0, 0}, {w, w, 0}};
  VekSurface* const slow = Patch(3, 2, w, w, points);
  VekSurLimits limits = slow->GetLimits();
  VekSurParam pole;
  VekBoolean hasNormal;
  double normal[3];
  EXPECT_FALSE(VekIsPointedSurface(config, slow, limits, 0, pole, hasNormal, normal));
}

TEST_P(ToolsSurfaces, DistortionIsLengthPerParameter) {
  // The parameters run over s by s while the patch measures 250 s by 3 s, which gives the factors
  // 250 and 3 at every scale.
  const VekMathPoint poles[] = {{0, 0, 0}, {0, 3 * s, 0}, {250 * s, 0, 0}, {250 * s, 3 * s, 0}};
  const VekSurface* const stretched = Patch(2, 2, s, s, poles);
  const VekSurface* const plane = factory->CreatePlane(VekMathPlane());
  double factors[2];
  VekDistortionUtility::ParamDistortionType type;
  // The results land in factors and type, which the next call overwrites, so they are checked
  // directly after each call. The limits are those of the stretched patch even when the plane is
  // measured.
  const auto measure = [&](const VekSurface* surface, double u, double v) {
    EXPECT_TRUE(VekDistortionUtility::GetParameterDistortion(config, surface, stretched->GetLimits(),
                                                             surface->CreateParam(u * s, v * s), factors, type,
                                                             factory->GetToleranceObject(), 1));
  };
  for (const double u : {0., 0.5, 1.}) {  // from the border it looks inwards
    // The three places are the corner (0, 1), the middle and the opposite corner (1, 0).
    measure(stretched, u, 1 - u);
    EXPECT_NEAR(factors[0], 250, 1e-6);
    EXPECT_NEAR(factors[1], 3, 1e-6);
    EXPECT_EQ(type, VekDistortionUtility::ParamDistortionStrong);
  }
  measure(plane, 0.5, 0.5);
  EXPECT_EQ(factors[0], 1);
  EXPECT_EQ(type, VekDistortionUtility::ParamDistortionNone);
}

TEST_P(ToolsSurfaces, TangentFrameInvertsTheDerivatives) {
  // The four points do not lie in one plane, and at the chosen place su and sv are neither
  // perpendicular nor equally long: about (2.11, 0.5, -0.33) and (0.27, 0.6, -0.01). A frame that
  // simply projected on each of them would fail here.
  const VekMathPoint poles[] = {{0, 0, 0}, {s, 3 * s, s}, {4 * s, s, 0}, {6 * s, 4 * s, -2 * s}};
  const VekSurface* const surface = Patch(2, 2, 2 * s, 5 * s, poles);
  const VekSurParam place = surface->CreateParam(0.7 * s, 1.1 * s);
  const VekSurfaceTangentFrame frame(surface, place);
  VekMathVector su, sv, back;
  surface->EvalFirstDeriv(place, su, sv);
  double uv[2], ab[2];
  // The part along su ^ sv is normal to the surface and must drop out, leaving 0.3 and -2.
  frame.GetParamDirection(0.3 * su - 2 * sv + 5 * (su ^ sv), uv);
  EXPECT_NEAR(uv[0], 0.3, 1e-13);
  EXPECT_NEAR(uv[1], -2, 1e-13);
  // The way back goes through ab, and must end at the tangential part of the vector without its
  // normal part.
  frame.ApplyMetric(uv, ab);
  frame.GetTangentVector(ab, back);
  EXPECT_LT((back - (0.3 * su - 2 * sv)).Norm(), 1e-13);
}

// A strip stands on the x axis and leans to the plane below it; it is steepest where the plane z = 0 meets it most
// sharply, and flattest at x = 3.
TEST_P(ToolsSurfaces, SmoothestPlaceAlongAnEdge) {
  // The ends are the values of the parabola, 0.09 + 0.2 and 0.49 + 0.2. The middle one follows the
  // slope at the start: 0.29 - 0.06 * 5 = -0.01.
  const double lean[] = {0.29, -0.01, 0.69};  // 0.01 (x - 3)^2 + 0.2 over [0, 10], as control values
  VekMathPoint poles[6];
  for (int i = 0; i < 3; ++i) {
    poles[2 * i] = VekMathPoint(5 * i * s, 0, 0);
    poles[2 * i + 1] = VekMathPoint(5 * i * s, s, lean[i] * s);
  }
  VekSurface* const strip = Patch(3, 2, 10 * s, s, poles);
  VekSurface* const plane = factory->CreatePlane(VekMathPlane());
  const VekPCurve* const onPlane = factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(10 * s, 0), plane);
  // This line runs against the one on the plane: the place sought is 3 s from the start of one and
  // 7 s from the start of the other. That is why points are compared below and not parameters.
  const VekPCurve* const onStrip = factory->CreatePLine(strip->CreateParam(10 * s, 0), strip->CreateParam(0, 0), strip);
  VekCrvParam p1, p2;
  ASSERT_TRUE(VekGeoUtility::FindMinimalAngle(factory, config, onPlane, onPlane->GetLimits(), onStrip,
                                              onStrip->GetLimits(), p1, p2));
  EXPECT_LT(onPlane->EvalPoint(p1).DistanceTo(VekMathPoint(3 * s, 0, 0)), 1e-5 * s);
  EXPECT_LT(onStrip->EvalPoint(p2).DistanceTo(VekMathPoint(3 * s, 0, 0)), 1e-5 * s);
}

TEST_P(ToolsSurfaces, OnlyDevelopableSurfacesUnroll) {
  // The gutter has the same profile at both ends of y, so it is a cylinder over a parabola. The
  // saddle is z = x y / 5 in units of s: straight lines run through it both ways, but it is curved
  // all the same.
  VekMathPoint gutter[6], saddle[4];
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 2; ++j) gutter[2 * i + j] = VekMathPoint(5 * i * s, 4 * j * s, (i == 1 ? -6 : 0) * s);
  for (int k = 0; k < 4; ++k) saddle[k] = VekMathPoint(k / 2 * 5 * s, k % 2 * 5 * s, k == 3 ? 5 * s : 0);
  // The height depends on the row and the notch alone. Without a notch, all points of a row share
  // one height and the surface is straight along x.
  const auto bent = [&](double x, double notch, int row) {
    return VekMathPoint(x * s, 20 * row * s, row == 1 ? (10 + notch) * s : 0);
  };
  const struct {
    const char* name;
    VekSurface* surface;
    bool unrolls;
  } cases[] = {{"gutter with a dent", Notched().MakeSurface(factory, 3, bent), false},
               {"gutter of three patches", Notched{.depth = 0}.MakeSurface(factory, 3, bent), true},
               {"gutter", Patch(3, 2, 10 * s, 4 * s, gutter), true},
               {"saddle, straight both ways", Patch(2, 2, 5 * s, 5 * s, saddle), false},
               {"cone", factory->CreateCone(VekMathAxis(), 3 * s, 1, 0, 1, 0, s), true},
               {"sphere", factory->CreateSphere(VekMathAxis(), s), false}};
  for (const auto& [name, surface, unrolls] : cases)
    EXPECT_EQ(VekGeoUtility::IsDevelopableSurface(factory, config, surface), unrolls) << name;
}
