// Images of conics in planes, in closed form, against dense projections.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "RandomCurves.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPointsND.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTorus.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/projection/VekCanonicalProjectionCrvSur.h"

namespace {

// Measures to 2001 samples on each curve, so the answer is never below the true distance and can
// exceed it by about half a sample spacing. An evenly sampled curve 10 long can read 0.0025 too
// much. Without curves the result stays VekMathInfinite.
double DistanceTo(const std::vector<const VekCurve*>& curves, const VekMathPoint& point) {
  double best = VekMathInfinite;
  for (const VekCurve* curve : curves)
    for (int i = 0; i <= 2000; ++i) {
      VekCrvParam param;
      param.SetParam(i / 2000., curve->GetLimits());
      best = std::min(best, curve->EvalPoint(param).DistanceTo(point));
    }
  return best;
}

// Runs the projection and compares its images, in space and on the plane, with projected points.
void Check(TestModel& model, VekCurve* curve, VekPlane* plane, VekSurface* support1, VekSurface* support2, int pieces) {
  const std::unique_ptr<VekCanonicalProjectionCrvSur> op(
      VekCreateCanonicalProjection(model.factory, model.newest, curve, plane));
  // Has to come before Run. The tests of plain conics pass null here, and only the sections of
  // surfaces name the two surfaces they lie on.
  if (support1) op->SetSupports(support1, support2);
  ASSERT_EQ(op->Run(), 1);
  VekMathPlane target;
  plane->GetPlane(target);
  std::vector<const VekCurve*> images;
  while (op->NextCurve()) {
    images.push_back(op->GetCurve());
    const VekPCurve* onPlane = op->GetPCurve();
    // On a closed image both ends coincide and a reversed one would also agree at 0.5; at 0.3 it
    // would be compared with 0.7 and fail.
    for (const double ratio : {0., 0.3, 1.}) {
      VekCrvParam a, b;
      a.SetParam(ratio, images.back()->GetLimits()), b.SetParam(ratio, onPlane->GetLimits());
      EXPECT_LT(images.back()->EvalPoint(a).DistanceTo(onPlane->EvalPoint(b)), 1e-6 * model.s);
    }
  }
  ASSERT_EQ(static_cast<int>(images.size()), pieces);
  const VekCrvLimits limits = curve->GetLimits();
  double length = 0, imageLength = 0;
  // Sums the chords between 4001 mapped points, so a stretch that is run through twice counts
  // twice. The map lets one routine measure the curve as projected point by point and the images
  // as they are.
  const auto measure = [](const VekCurve* c, const auto& map, double& sum) {
    VekMathPoint before;
    for (int i = 0; i <= 4000; ++i) {
      VekCrvParam param;
      param.SetParam(i / 4000., c->GetLimits());
      const VekMathPoint point = map(c->EvalPoint(param));
      if (i > 0) sum += before.DistanceTo(point);
      before = point;
    }
  };
  measure(
      curve, [&](const VekMathPoint& p) { return Projection(p, target); }, length);
  for (const VekCurve* image : images)
    measure(
        image, [](const VekMathPoint& p) { return p; }, imageLength);
  // Equal length rules out surplus or doubled images, which the search for the nearest image
  // further down would not notice.
  EXPECT_NEAR(imageLength, length, 1e-4 * length);
  for (int i = 0; i <= 20; ++i) {
    VekCrvParam param;
    param.SetParam(i / 20., limits);
    // The tolerance is much wider than the one between the two forms of an image, because
    // DistanceTo only sees samples.
    EXPECT_LT(DistanceTo(images, Projection(curve->EvalPoint(param), target)), 2e-2 * model.s);
  }
}

}  // namespace

TEST(CanonicalProjection, ArcsSeenFromEverywhere) {
  // Sizes grow with s, and so do the distance tolerances in Check, while the tolerance on the
  // length is relative.
  for (const double s : {1.0, 100.0}) {
    TestModel model(s);
    RandomCurves random(model.factory, 11, 20 * s);
    for (int i = 0; i < 40; ++i) {
      const VekMathPlane own(random.Point(), random.Direction());
      // Odd turns take b = a and become circles, even ones become ellipses.
      const double a = random.Number(1, 20) * s, b = i % 2 ? a : random.Number(0.5, 1) * a;
      // Every fifth conic is a whole turn: 0, 10, 20 and 30 are ellipses, 5, 15, 25 and 35
      // circles.
      const double start = random.Number(-4, 4), arc = i % 5 == 0 ? Vek2PI : random.Number(0.1, 6.2);
      VekCurve* conic = i % 2 ? static_cast<VekCurve*>(model.factory->CreateCircle(a, own, start, start + arc))
                              : model.factory->CreateEllipse(a, b, own, start, start + arc);
      VekPlane* plane = model.factory->CreatePlane(VekMathPlane(random.Point(), random.Direction()));
      Check(model, conic, plane, nullptr, nullptr, 1);
    }
  }
}

// As on the bevel of a chamfer, and on planes that were scaled or mirrored.
TEST(CanonicalProjection, OnPlanesWhoseParametersAreNoLengths) {
  TestModel model;
  RandomCurves random(model.factory, 13, 20);
  // Each row holds the map of u, then that of v. Rows whose two maps differ show when u and v are
  // mixed up.
  const VekSurNaturalMap maps[][2] = {{{2, 0}, {2, 0}}, {{0.5, 3}, {2, -1}}, {{-1, 0}, {1, 0}}, {{-1, 0}, {-3, 0}}};
  for (const auto& [u, v] : maps)
    for (const double b : {20., 12.}) {
      const VekMathPlane own(random.Point(), random.Direction());
      VekCurve* const conic = b == 20 ? static_cast<VekCurve*>(model.factory->CreateCircle(b, own, 1, 4))
                                      : model.factory->CreateEllipse(20, b, own, 1, 4);
      // First the conic's own plane, where projecting moves nothing and only the parameters are
      // put to the test, then a plane in general position.
      for (const VekMathPlane& place : {own, VekMathPlane(random.Point(), random.Direction())})
        Check(model, conic, VekMakeGeometry<VekPlane>(model.factory, place, u, v), nullptr, nullptr, 1);
    }
}

TEST(CanonicalProjection, SeenFromTheEdge) {
  TestModel model;
  const VekMathPlane own(VekMathPoint(1, 2, 3), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  VekPlane* plane =
      model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  // The image is the segment x = 1 + 5 cos t at z = 3, which turns back at each multiple of pi.
  // There is one piece more than there are turning places strictly inside the arc: 0.5 to 6.5
  // holds pi and 2 pi, hence 3, while 0 to 2 pi holds only pi, hence 2.
  const struct {
    double start, arc;
    int pieces;
  } cases[] = {{0.5, 1, 1}, {-0.5, 1, 2}, {0.5, 6, 3}, {1, Vek2PI, 3}, {0, Vek2PI, 2}};
  for (const auto& c : cases)
    Check(model, model.factory->CreateCircle(5, own, c.start, c.start + c.arc), plane, nullptr, nullptr, c.pieces);
}

TEST(CanonicalProjection, SectionsOfCanonicalSurfaces) {
  TestModel model;
  RandomCurves random(model.factory, 12);
  // The three directions are orthonormal and right-handed, yet oblique to the model's axes, so
  // that nothing works merely by lying along a coordinate.
  const VekMathAxis axis(VekMathPoint(3, -7, 11), VekMathVector(0.6, 0.48, 0.64), VekMathVector(-0.8, 0.36, 0.48),
                         VekMathVector(0, -0.8, 0.6));
  const VekMathVector X = axis.GetFirstDirection(), Y = axis.GetSecondDirection(), Z = axis.GetThirdDirection();
  const auto at = [&](double x, double y, double z) { return axis.GetOrigin() + X * x + Y * y + Z * z; };
  VekCurve* profile = model.factory->CreateCircle(4, VekMathPlane(at(12, 0, 0), X, Z), -2, 2);
  const struct {
    const char* name;
    VekSurface* surface;
    VekMathPlane plane;
  } cases[] = {
      {"cylinder", model.factory->CreateCylinder(axis, 5, -90, 90, 0, Vek2PI),
       VekMathPlane(at(0, 0, 7), X + Z * 0.7, Y)},
      {"cone", model.factory->CreateCone(axis, 5, 1.1, 0, Vek2PI, 0, 90), VekMathPlane(at(0, 0, 20), X + Z * 0.4, Y)},
      {"sphere", model.factory->CreateSphere(axis, 9), VekMathPlane(at(1, 2, 3), X + Z, Y)},
      {"torus across", model.factory->CreateTorus(axis, 20, 0, Vek2PI, 5, 0, Vek2PI), VekMathPlane(at(0, 0, 2), X, Y)},
      {"torus through its axis", model.factory->CreateTorus(axis, 20, 0, Vek2PI, 5, 0, Vek2PI),
       VekMathPlane(at(0, 0, 2), X, Z)},
      {"turned circle", model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), axis, 0, Vek2PI),
       VekMathPlane(at(0, 0, 2), X + Y, Z)},
  };
  for (const auto& c : cases) {
    // Points of the section, found by walking on the surface at the directions round a point inside it.
    VekSurface* cut = model.factory->CreatePlane(c.plane);
    VekMathSetOfPointsND points(3);
    const VekSurLimits limits = c.surface->GetLimits();
    // For these two the second parameter is walked and the first is searched; for the others it is
    // the other way round.
    const bool isTube = std::string(c.name) == "torus through its axis" || std::string(c.name) == "turned circle";
    for (int i = 0; i <= 60; ++i) {
      // Along u or v at equal steps; the other parameter by bisection on the plane.
      const double t = 0.1 + 0.5 * i / 60;
      double low = 0, high = 1;
      // Signed height of a surface point over the cutting plane; its change of sign is what the
      // bisection follows.
      const auto height = [&](double r) {
        VekSurParam place;
        place.SetParam(isTube ? r : t, isTube ? t : r, limits);
        return VekMathVector(c.plane.GetOrigin(), c.surface->EvalPoint(place)) * c.plane.GetNormal();
      };
      // The plane at height 2 cuts the tube of radius 5 twice. A quarter of the turn keeps one
      // crossing, between heights -2 and 3.
      if (std::string(c.name) == "torus across") low = 0, high = 0.25;
      if (std::string(c.name) == "torus through its axis") low = 0.4, high = 0.6;
      if (std::string(c.name) == "turned circle") continue;
      // The plane must lie between low and high at the start, and each halving keeps it there.
      // Eighty halvings are more than a double can resolve, so low ends on the section.
      for (int k = 0; k < 80; ++k) (height(low) * height(0.5 * (low + high)) <= 0 ? high : low) = 0.5 * (low + high);
      VekSurParam place;
      place.SetParam(isTube ? low : t, isTube ? t : low, limits);
      const VekMathPoint p = c.surface->EvalPoint(place);
      const double row[] = {p[0], p[1], p[2]};
      points.AddPoint(row);
    }
    if (std::string(c.name) == "turned circle")
      for (int i = 0; i <= 60; ++i) {
        // Here the section is known: a circle of radius 4 centred 12 from the axis, in the half
        // plane at 45 degrees. At t = 0, r is 16 and the point is at(11.31, 11.31, 0).
        const double t = -1.5 + 3. * i / 60, r = 12 + 4 * std::cos(t);
        const VekMathPoint p = at(r * std::sqrt(0.5), r * std::sqrt(0.5), 4 * std::sin(t));
        const double row[] = {p[0], p[1], p[2]};
        points.AddPoint(row);
      }
    VekCurve* spline = model.factory->CreateSpline(points);
    const VekMathVector side = random.Direction();
    // Adding half a unit vector to a unit normal tilts it by at most 30 degrees, so the section is
    // never seen from the edge and stays one piece.
    VekPlane* target = model.factory->CreatePlane(VekMathPlane(at(50, 0, 0), c.plane.GetNormal() + side * 0.5));
    SCOPED_TRACE(c.name);
    Check(model, spline, target, cut, c.surface, 1);
  }
}
