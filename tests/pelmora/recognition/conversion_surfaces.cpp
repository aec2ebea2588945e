// Surfaces that are canonical in truth.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>
#include <string>

#include "MakeKnots.h"
#include "Notched.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/approximation/VekFrFApproxSurface.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/recognition/VekSurfaceToCanonic.h"

namespace {

// The values are indices into `kRequests` in Model::Run, so both must keep the same order.
enum Request { kIsoCylinder, kIsoCone, kIsoPlane, kIsoSphere, kPlane, kNoIsoCylinder, kNoIsoTorus };

struct Model : TestModel {
  using TestModel::TestModel;
  // Unit vectors at right angles, z being x cross y. The members are initialized in the order of
  // their declaration, so `axis` has to come after these three.
  const VekMathVector x{0.6, 0.48, 0.64}, y{-0.8, 0.36, 0.48}, z{0, -0.8, 0.6};
  // Turns coordinates along x, y and z into a point in space. The scale s is applied here, so
  // callers pass unscaled lengths.
  VekMathPoint At(double a, double b, double c) const {
    return VekMathPoint(30 * s, -20 * s, 50 * s) + x * (a * s) + y * (b * s) + z * (c * s);
  }
  const VekMathAxis axis{At(0, 0, 0), x, y, z};
  // The shapes in cylindrical coordinates, as free-form surfaces; `wave` swells them along their normals, `skew` bends
  // the parameter lines.
  VekSurface* Spline(const std::string& kind, double wave = 0, double skew = 0, double unit = 1) {
    // u and v run from 0 to 1. The shape depends on them through the angle a and the height t,
    // which `skew` distorts.
    const auto f = [=, this](double u, double v) {
      const double w = wave * std::sin(7 * u + 5 * v);
      // The skew terms vanish at the four corners, so the patch keeps them, but lines between them
      // bend: with a skew of 0.15, a is 0.3 at the corner u = v = 0 and 0.375 at u = 0, v = 0.5.
      const double a = 0.3 + 2 * (u + skew * u * (1 - u) + skew * v * (1 - v)), t = v + skew * u * v * (1 - v);
      const double c = std::cos(a), n = std::sin(a);
      if (kind == "plane") return At(12 * (u + skew * v * v), 7 * t, w);
      if (kind == "cylinder") return At((8 + w) * c, (8 + w) * n, 20 * t - 3);
      if (kind == "cone") {
        // The radius grows by 9 while the height grows by 12, so the unit normal is (0.8, -0.6),
        // which gives the two factors of w.
        const double r = 3 + 9 * t;
        return At((r + 0.8 * w) * c, (r + 0.8 * w) * n, 12 * t - 0.6 * w);
      }
      // A latitude from -0.7 to 0.9, on the sphere of radius 9 as well as around the tube of the
      // torus, whose radii are 20 and 6.
      const double b = 1.6 * t - 0.7, cb = std::cos(b), nb = std::sin(b);
      if (kind == "sphere") return At((9 + w) * cb * c, (9 + w) * cb * n, (9 + w) * nb);
      return At((20 + (6 + w) * cb) * c, (20 + (6 + w) * cb) * n, (6 + w) * nb);
    };
    // `unit` changes the parameter ranges but not the shape: 20 by 15 becomes 1 by 0.75 for 0.05.
    return MakeSplineSurface(factory, f, 20 * unit * s, 15 * unit * s, 40, 40);
  }
  // Runs the operator with the given searches, and no others, and hands it over for queries. The
  // tolerance is scaled by s like the shapes, so callers give it for s = 1.
  std::unique_ptr<VekSurfaceToCanonic> Run(const VekSurface* surface, std::vector<Request> requests,
                                           double tolerance = 0.001) {
    std::unique_ptr<VekSurfaceToCanonic> op(
        VekCreateSurfaceToCanonic(factory, newest, surface, tolerance * s, VekSkillUnrun));
    // Must list the searches in the order of `Request`, because the loop below uses the
    // enumerators as indices.
    static constexpr void (VekSurfaceToCanonic::*kRequests[])() = {
        &VekSurfaceToCanonic::SearchIsoCylinder, &VekSurfaceToCanonic::SearchIsoCone,
        &VekSurfaceToCanonic::SearchIsoPlane,    &VekSurfaceToCanonic::SearchIsoSphere,
        &VekSurfaceToCanonic::SearchPlane,       &VekSurfaceToCanonic::SearchNoIsoCylinder,
        &VekSurfaceToCanonic::SearchNoIsoTore};
    for (const Request request : requests) ((*op).*kRequests[request])();
    // Has to be asked for before Run, so that GetBilinearMappingToCanonic can be queried
    // afterwards.
    op->SetBilinearMapping();
    // For a single surface, 1 does not mean that something was found: callers that expect no
    // surface pass here, too. They have to look at the result itself.
    EXPECT_EQ(op->Run(), 1);
    return op;
  }
};

// The class name of the result, or an empty string for none, so that EXPECT_STREQ can compare both
// cases without a null pointer.
const char* NameOf(VekSurfaceToCanonic& op) {
  VekSurLimits limits;
  const VekSurface* result = op.GetSurface(limits);
  return result ? result->IsA() : "";
}

}  // namespace

TEST(SurfaceToCanonic, FindsWhatSurfacesAre) {
  const std::vector<Request> all = {kIsoCylinder, kIsoCone, kIsoPlane, kIsoSphere, kPlane, kNoIsoCylinder, kNoIsoTorus};
  // Without the last three requests of `all`, surfaces whose parameter lines are bent must not be
  // recognized.
  const std::vector<Request> iso = {kIsoCylinder, kIsoCone, kIsoPlane, kIsoSphere};
  for (const double s : {1.0, 100.0}) {
    Model model(s);
    const struct {
      const char *kind, *name;
    } shapes[] = {{"plane", "VekPlane"},
                  {"cylinder", "VekCylinder"},
                  {"cone", "VekCone"},
                  {"sphere", "VekSphere"},
                  {"torus", "VekTorus"}};
    for (const auto& shape : shapes) {
      SCOPED_TRACE(shape.kind);
      const std::string kind = shape.kind;
      // Cones and spheres have requests for isoparametric surfaces only, so bent parameters hide
      // them even from `all`.
      const bool hasFreeRequest = kind == "plane" || kind == "cylinder" || kind == "torus";
      // In even parameters, also ones from 0 to 1, with the map that leads there.
      for (const double unit : {1., 0.05}) {
        const auto op = model.Run(model.Spline(kind, 0, 0, unit), all);
        EXPECT_STREQ(NameOf(*op), shape.name);
        VekMathTransformation2D map;
        EXPECT_EQ(op->GetBilinearMappingToCanonic(map), kind != "");
        double gap;
        EXPECT_EQ(op->CheckResult(gap), 1) << gap;
      }
      // In bent ones: only when that is allowed.
      EXPECT_STREQ(NameOf(*model.Run(model.Spline(kind, 0, 0.15), iso)), "");
      const auto bent = model.Run(model.Spline(kind, 0, 0.15), all);
      // The shape itself is exact here, and just its parameter lines are bent, so the answer
      // depends on the request and not on the tolerance.
      EXPECT_STREQ(NameOf(*bent), hasFreeRequest ? shape.name : "");
      double gap;
      // Without a result the first operand is true, and CheckResult is not called.
      EXPECT_TRUE(!hasFreeRequest || bent->CheckResult(gap)) << gap;
      // Half the tolerance is nothing, ten times of it too much.
      EXPECT_STREQ(NameOf(*model.Run(model.Spline(kind, 0.005, 0), all, 0.01)), shape.name);
      // The wave and the tolerance are both multiplied by s, so their ratio of 10 holds at both
      // sizes.
      EXPECT_STREQ(NameOf(*model.Run(model.Spline(kind, 0.1, 0), all, 0.01)), "");
    }
  }
}

TEST(SurfaceToCanonic, ControlledToriHaveTheirMeridiansAsLines) {
  Model model;
  for (const double skew : {0., 0.15})
    for (const int control : {0, 1}) {
      const std::unique_ptr<VekSurfaceToCanonic> op(
          VekCreateSurfaceToCanonic(model.factory, model.newest, model.Spline("torus", 0, skew), 0.001, VekSkillUnrun));
      // SearchTorus is not among the requests of Model::Run, hence the operator is set up by hand.
      op->SearchTorus();
      op->SetTorusControl(control);
      op->Run();
      // Control refuses just the combination of bent lines and control 1. The other three still
      // give a torus.
      EXPECT_STREQ(NameOf(*op), skew > 0 && control > 0 ? "" : "VekTorus") << skew << " " << control;
    }
}

TEST(SurfaceToCanonic, WhatItIsGivenAndWhatItGives) {
  Model model;
  VekSurLimits limits;
  VekCylinder* cylinder = model.factory->CreateCylinder(model.axis, 8, 0, 20, 0, 3);
  EXPECT_STREQ(NameOf(*model.Run(cylinder, {kIsoCone})), "");  // no canonical surface becomes another
  const auto own = model.Run(cylinder, {kIsoCylinder});
  // The very same object comes back, not an equal copy of it.
  EXPECT_EQ(own->GetSurface(limits), cylinder);

  // The oldest rules know neither spheres nor tori by their type, and look for tori only in fillets.
  VekSurface* known[] = {model.factory->CreateSphere(model.axis, 9, 0, 2, -1, 1),
                         model.factory->CreateTorus(model.axis, 20, 0, 2, 6, -1, 1)};
  // The null configuration stands for the oldest rules, which must leave both surfaces without a
  // result.
  for (VekSoftwareConfiguration* rules : {model.newest, static_cast<VekSoftwareConfiguration*>(nullptr)})
    for (const int i : {0, 1}) {
      const std::unique_ptr<VekSurfaceToCanonic> same(
          VekCreateSurfaceToCanonic(model.factory, rules, known[i], 0, VekSkillUnrun));
      i == 0 ? same->SearchIsoSphere() : same->SearchTorus();
      same->Run();
      EXPECT_EQ(same->GetSurface(limits), rules ? known[i] : nullptr);
    }

  // Exact parameters of the result.
  const auto op = model.Run(model.Spline("cone"), {kIsoCylinder, kIsoCone});
  const auto* cone = static_cast<const VekCone*>(op->GetSurface(limits));
  ASSERT_NE(cone, nullptr);
  VekMathPoint apex;
  cone->GetApex(apex);
  // The radius 3 + 9 * t is zero at t = -1/3, where the height 12 * t is -4.
  EXPECT_LT(apex.DistanceTo(model.At(0, 0, -4)), 1e-3);
  // GetAngle is measured from the plane across the axis, so its complement is the half angle at
  // the apex, atan(9 / 12), about 0.6435.
  EXPECT_NEAR(VekPIBY2 - cone->GetAngle(), std::atan2(9, 12), 1e-5);

  // A ring so narrow that it lies near a sphere, too.
  const VekSurface* const ring = MakeSplineSurface(
      model.factory, [&](double u, double v) { return model.At(8 * std::cos(u), 8 * std::sin(u), 0.1 * v); }, 8, 1);
  // A sphere of radius 8 leaves this ring by about 0.05 * 0.05 / 16 = 0.00016 at its edges, well
  // within the tolerance of 0.001. Both searches could succeed, and the cylinder has to win.
  EXPECT_STREQ(NameOf(*model.Run(ring, {kIsoCylinder, kIsoSphere})), "VekCylinder");

  // Whole turns, of a turned line and a turned half circle.
  VekCurve* line = model.factory->CreateLine(model.At(5, 0, 0), model.At(5, 0, 30));
  // The half circle starts and ends on the axis, so the turned surface shrinks to a point at both
  // poles.
  VekCurve* half =
      model.factory->CreateCircle(7, VekMathPlane(model.At(0, 0, 0), model.x, model.z), -VekPIBY2, VekPIBY2);
  VekSurface* turned[] = {model.factory->CreateRevolutionSurface(line, line->GetLimits(), model.axis, 0, Vek2PI),
                          model.factory->CreateRevolutionSurface(half, half->GetLimits(), model.axis, 0, Vek2PI)};
  const char* names[] = {"VekCylinder", "VekSphere"};
  for (const int i : {0, 1}) {
    const auto whole = model.Run(turned[i], {kIsoCylinder, kIsoSphere});
    EXPECT_STREQ(NameOf(*whole), names[i]);
    double gap;
    EXPECT_EQ(whole->CheckResult(gap), 1) << gap;
    VekSurface* result = whole->GetSurface(limits);
    // A whole turn must stay closed instead of being cut down to a part of it.
    EXPECT_TRUE(result && result->IsClosedU());
  }

  // Nobody asked: only flat free-form surfaces become planes, with their extent.
  EXPECT_STREQ(NameOf(*model.Run(model.Spline("cylinder"), {})), "");
  const auto flat = model.Run(model.Spline("plane"), {});
  ASSERT_STREQ(NameOf(*flat), "VekPlane");
  // Called for its output argument: `limits` receives the extent on the plane found.
  flat->GetSurface(limits);
  double u0, v0, u1, v1;
  limits.GetExtremities(u0, v0, u1, v1);
  // The plane is measured in true lengths, 12 by 7, although the parameters of the free-form
  // surface ran over 20 by 15.
  EXPECT_NEAR(u1 - u0, 12, 1e-6);
  EXPECT_NEAR(v1 - v0, 7, 1e-6);

  // Which lines are straight.
  VekSurface* ruled = model.Spline("cylinder");
  // On the cylinder the lines of constant u are parallel to the axis, and VekIsoU names these.
  EXPECT_EQ(VekSurfaceToCanonic::IsRuledSurface(ruled, ruled->GetLimits(), 1e-3), VekIsoU);
  // Both splines are made with the same `unit`, so the limits of the one fit the other.
  EXPECT_EQ(VekSurfaceToCanonic::IsRuledSurface(model.Spline("torus"), ruled->GetLimits(), 1e-3), VekIsoNone);
  // The direction of the rulings is known even if just a sphere was searched for.
  EXPECT_EQ(model.Run(ruled, {kIsoSphere})->GetRuleDirection(), VekIsoU);

  // A list is one plane or nothing.
  VekSurface* planes[] = {model.Spline("plane"), model.Spline("plane", 0, 0.1), model.Spline("cylinder")};
  // The second surface is first the same plane with bent parameter lines, then a cylinder.
  for (const int second : {1, 2}) {
    VekListPtrVekSurface list;
    list.Append(planes[0]);
    list.Append(planes[second]);
    const std::unique_ptr<VekSurfaceToCanonic> several(
        VekCreateSurfaceToCanonic(model.factory, model.newest, &list, 0, VekSkillUnrun));
    several->SearchPlane();
    // For a list, unlike the single surfaces in Model::Run, the return value does tell whether a
    // plane was found.
    EXPECT_EQ(several->Run(), second == 1);
    EXPECT_STREQ(NameOf(*several), second == 1 ? "VekPlane" : "");
  }
}

// Rational arcs run at a speed that changes: their lines are those of the shape all the same.
TEST(SurfaceToCanonic, ExactNurbsCopies) {
  Model model;
  // The cosine of 45 degrees, the middle weight that makes a rational arc of degree 2 an exact
  // quarter circle.
  const double h = std::sqrt(0.5);
  const struct {
    const char* kind;
    Request request;
    double profile[3][2], weights[3];  // distance from the axis, height
  } cases[] = {{"VekSphere", kIsoSphere, {{9, 0}, {9, 9}, {0, 9}}, {1, h, 1}},
               {"VekCone", kIsoCone, {{9, 0}, {6, 6}, {3, 12}}, {1, 1, 1}},
               {"VekCylinder", kIsoCylinder, {{9, 0}, {9, 6}, {9, 12}}, {1, 1, 1}}};
  const VekKnotVector knots = MakeKnots(2, {0, 1});
  for (const auto& c : cases) {
    VekMathGridOfPoints poles(3, 3);
    double weights[9];
    for (int j = 0; j < 3; ++j)
      for (int i = 0; i < 3; ++i) {
        const double r = c.profile[j][0];
        // i = 0, 1, 2 gives (r, 0), (r, r), (0, r), the control triangle of a quarter turn. Where
        // r is 0, as at the top of the sphere, all three fall into the pole.
        poles(i, j) = model.At(i < 2 ? r : 0, i > 0 ? r : 0, c.profile[j][1]);
        // The weights of both directions are multiplied, u running fastest: the middle one of the
        // sphere is h * h = 0.5.
        weights[3 * j + i] = (i == 1 ? h : 1) * c.weights[j];
      }
    const auto op = model.Run(model.factory->CreateNurbsSurface(knots, knots, 1, poles, weights), {c.request});
    EXPECT_STREQ(NameOf(*op), c.kind);
    double gap;
    EXPECT_EQ(op->CheckResult(gap), 1);
    VekMathTransformation2D map;
    // The angle is not linear in the parameter: a quarter of the range reaches about 21.6 degrees
    // instead of 22.5. So no bilinear map can exist, though the surface is found.
    EXPECT_FALSE(op->GetBilinearMappingToCanonic(map)) << c.kind;
  }
}

// Other programs write control points with three decimals. Near the pole of a lens that turns its meridians.
TEST(SurfaceToCanonic, LensesWithRoundedPoles) {
  Model model;
  for (const double radius : {15., 28., 59., 74., 107.}) {
    // A cap from latitude 1 up to the pole, a whole turn around, so one edge of the patch is a
    // single point.
    VekSurface* const lens = model.factory->CreateSphere(model.axis, radius, 0, Vek2PI, 1, VekPIBY2);
    const std::unique_ptr<VekFrFApproxSurface> spline(
        VekCreateFrFApproxSurface(model.factory, model.newest, lens, lens->GetLimits(), 1e-4, VekSkillRunNow));
    const VekNurbsSurface& exact = *spline->GetResult();
    VekMathGridOfPoints poles(exact.GetNumberOfCPsU(), exact.GetNumberOfCPsV());
    for (int i = 0; i < exact.GetNumberOfCPsU(); ++i)
      for (int j = 0; j < exact.GetNumberOfCPsV(); ++j) {
        VekMathPoint pole;
        // Control points are counted from 1 here, but the grid counts from 0.
        exact.GetOneControlPoint(i + 1, j + 1, pole);
        const auto round = [](double x) { return std::round(1000 * x) / 1000; };
        poles(i, j) = VekMathPoint(round(pole[0]), round(pole[1]), round(pole[2]));
      }
    VekSurface* const imported =
        model.factory->CreateNurbsSurface(*exact.GetKnotVectorU(), *exact.GetKnotVectorV(), 0, poles, nullptr);
    // Rounding moves a pole by at most 0.0005 per coordinate, about 0.00087 in space, and the
    // spline was allowed 0.0001. Together that stays below 0.002.
    EXPECT_STREQ(NameOf(*model.Run(imported, {kIsoSphere}, 0.002)), "VekSphere") << radius;
  }
}

// Large heads are made of petals that meet in the pole. As other programs write them, with four decimals, their arcs
// tell the axis far less exactly than the pole does.
TEST(SurfaceToCanonic, PetalsOfTypedHeads) {
  Model model;
  // A petal spans 20 degrees around the axis and reaches from latitude 1.1 to the pole.
  constexpr double kTurn = VekPI / 9, kLow = 1.1;
  // Cosines of half the arc in each direction. They serve as middle weights and, as divisors, move
  // the middle control points out to where the end tangents meet.
  const double w[] = {std::cos(0.5 * kTurn), std::cos(0.5 * (VekPIBY2 - kLow))};
  const VekKnotVector knots = MakeKnots(2, {0, 1});
  for (const double radius : {88.9, 323.9, 508., 711., 1016., 3000.}) {
    SCOPED_TRACE(radius);
    VekMathGridOfPoints poles(3, 3);
    double weights[9];
    for (int j = 0; j < 3; ++j)
      for (int i = 0; i < 3; ++i) {
        // In the last row r is set to 0 outright, so the three poles coincide exactly before and
        // after rounding.
        const double longitude = 0.5 * i * kTurn, latitude = std::lerp(kLow, VekPIBY2, 0.5 * j),
                     far = radius / (j == 1 ? w[1] : 1),
                     r = j == 2 ? 0 : far * std::cos(latitude) / (i == 1 ? w[0] : 1);
        const VekMathPoint exact = model.At(r * std::cos(longitude), r * std::sin(longitude), far * std::sin(latitude));
        const auto round = [](double x) { return std::round(1e4 * x) / 1e4; };
        poles(i, j) = VekMathPoint(round(exact[0]), round(exact[1]), round(exact[2]));
        weights[3 * j + i] = (i == 1 ? w[0] : 1) * (j == 1 ? w[1] : 1);
      }
    const auto op = model.Run(model.factory->CreateNurbsSurface(knots, knots, 1, poles, weights), {kIsoSphere});
    ASSERT_STREQ(NameOf(*op), "VekSphere");
    VekSurLimits limits;
    op->GetSurface(limits);
    // Parameter u of a sphere is a length along its equator: for a radius of 3000 the petal covers
    // about 1047.2. An axis that misses the pole would give another width.
    EXPECT_NEAR(limits.GetHigh().GetParamU() - limits.GetLow().GetParamU(), kTurn * radius, 0.01);
  }
}

// Slim strips of typed pipes are nearer to some cone, but their rulings are parallel.
TEST(SurfaceToCanonic, StripsOfTypedPipes) {
  Model model;
  const VekKnotVector around = MakeKnots(2, {0, 1}), along = MakeKnots(1, {0, 1});
  for (int i = 0; i < 40; ++i) {
    // The strips grow from radius 2 to 41 and from 0.2 to 0.59 radians in width. `weight` is the
    // middle weight of such an arc.
    const double radius = 2 + i, half = 0.1 + 0.005 * i, weight = std::cos(half);
    VekMathGridOfPoints poles(3, 2);
    for (const int j : {0, 1})
      for (int k = 0; k < 3; ++k) {
        // The start angle of i radians puts each strip at another place around the axis, so the
        // rounding falls differently every time.
        const double angle = i + k * half, far = radius / (k == 1 ? weight : 1);
        const VekMathPoint exact = model.At(far * std::cos(angle), far * std::sin(angle), std::sqrt(30.) * j);
        const auto round = [](double x) { return std::round(1e4 * x) / 1e4; };
        poles(k, j) = VekMathPoint(round(exact[0]), round(exact[1]), round(exact[2]));
      }
    const double weights[] = {1, weight, 1, 1, weight, 1};
    VekSurface* const strip = model.factory->CreateNurbsSurface(around, along, 1, poles, weights);
    // Both searches are requested, so the cylinder has to be preferred even where a cone comes
    // closer to the rounded points.
    EXPECT_STREQ(NameOf(*model.Run(strip, {kIsoCylinder, kIsoCone})), "VekCylinder") << radius;
  }
}

// A torus that is wide enough has nearly the same rulings.
TEST(SurfaceToCanonic, ConesAreNoTori) {
  Model model;
  for (const double radius : {40., 100.}) {
    // The patch ends far from the tip, which lies about 110 away along the slope for a radius of
    // 40, so the radius changes little over its length.
    VekSurface* const cone = model.factory->CreateCone(model.axis, radius, 1.2, 0, 4.8, -15, 15);
    const std::unique_ptr<VekFrFApproxSurface> spline(
        VekCreateFrFApproxSurface(model.factory, model.newest, cone, cone->GetLimits(), 1e-4, VekSkillRunNow));
    // The torus is the sole request, so a cone mistaken for one would show up as a result.
    EXPECT_STREQ(NameOf(*model.Run(spline->GetResult(), {kNoIsoTorus})), "") << radius;
  }
}

// The bottoms of drilled holes: at their tips there is no angle, only rounding.
TEST(SurfaceToCanonic, ConesWithTheirTips) {
  for (const double s : {1., 100.}) {
    Model model(s);
    for (const double radius : {3., 4., 5., 6., 7., 8., 9., 10.}) {
      // The slope length radius / cos(0.54) is just where the radius reaches zero, about 3.5 for a
      // radius of 3. The patch therefore ends in the tip.
      VekSurface* const cone =
          model.factory->CreateCone(model.axis, radius * s, 0.54, 0, Vek2PI, -radius * s / std::cos(0.54), 0);
      const std::unique_ptr<VekFrFApproxSurface> spline(
          VekCreateFrFApproxSurface(model.factory, model.newest, cone, cone->GetLimits(), 1e-4 * s, VekSkillRunNow));
      const auto op = model.Run(spline->GetResult(), {kIsoCone});
      EXPECT_STREQ(NameOf(*op), "VekCone") << s << " " << radius;
      VekMathTransformation2D map;
      // The tip, where every angle gives the same point, must not spoil the map of the parameters.
      EXPECT_TRUE(op->GetBilinearMappingToCanonic(map)) << s << " " << radius;
    }
  }
}

TEST(SurfaceToCanonic, RandomSurfacesStayWhatTheyAre) {
  Model model;
  // A fixed seed, so the sixty surfaces can be made again. None may be recognized, even with all
  // seven requests made.
  RandomSurfaces random(model.factory, 21);
  for (const std::string kind : {"turned ellipse", "turned NURBS", "extruded NURBS", "NURBS", "rational NURBS",
                                 "long NURBS", "closed NURBS", "pointed NURBS", "creased NURBS", "offset NURBS"})
    for (int i = 0; i < 6; ++i)
      EXPECT_STREQ(NameOf(*model.Run(random.Make(kind), {kIsoCylinder, kIsoCone, kIsoPlane, kIsoSphere, kPlane,
                                                         kNoIsoCylinder, kNoIsoTorus})),
                   "")
          << kind;
}

TEST(SurfaceToCanonic, Replay) {
  Model model;
  CheckReplay("VekSurfaceToCanonic", [&](bool first) {
    // The two requests cover both shapes, so the same calls can meet a cylinder the first time and
    // a sphere otherwise.
    model.Run(model.Spline(first ? "cylinder" : "sphere"), {kNoIsoCylinder, kIsoSphere});
  });
}

TEST(SurfaceToCanonic, ANotchInAShortPatchIsSeen) {
  Model model;
  // Depth 0 is the counter-check that the patch is recognized without a notch. The smaller notch
  // is ten times the tolerance of 0.001.
  for (const double depth : {0., 0.01, 0.3}) {
    const auto op = model.Run(Notched{.depth = depth}.MakeSheet(model.factory), {kPlane});
    EXPECT_STREQ(NameOf(*op), depth == 0 ? "VekPlane" : "") << depth;
    const VekSurface* const bent = Notched{.depth = depth}.MakeSurface(
        model.factory, 3,
        [](double x, double notch, int row) { return VekMathPoint(x, 20 * row, row == 1 ? 10 + notch : 0); });
    // Without a notch the height depends on the row alone, so the lines along x, at constant v,
    // are straight. The notch in the middle row bends them, and the lines across already rise to
    // 10 and fall again, so no direction is left.
    EXPECT_EQ(VekSurfaceToCanonic::IsRuledSurface(bent, bent->GetLimits(), 0.001), depth == 0 ? VekIsoV : VekIsoNone);
  }
}
