// Offsets and rolling balls whose shapes are known beforehand.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <functional>
#include <map>
#include <vector>

#include "VekCircle.h"
#include "VekCone.h"
#include "VekCrvLimits.h"
#include "VekCylinder.h"
#include "VekFilletSurface.h"
#include "VekFindTips.h"
#include "VekGenericFillet.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "VekProcCurve.h"
#include "VekProcOffsetSurface.h"
#include "VekProcOffsetTabProfileDef.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "VekTransformedSurface.h"
#include "surfaces_scene.h"

namespace {

// An exact rational quarter of a quarter of a torus; with a major radius of 0 an octant of a sphere, collapsed at its
// pole.
VekNurbsBiparData TorusPatch(double major, double minor) {
  VekNurbsBiparData data;
  data.u = data.v = MakeKnots(2, {0, 1});
  const double w = std::sqrt(0.5), rho[3] = {major + minor, major + minor, major}, z[3] = {0, minor, minor},
               weight[3] = {1, w, 1};
  const double x[3] = {1, 1, 0}, y[3] = {0, 1, 1};
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) {
      data.points.insert(data.points.end(), {rho[j] * x[i], rho[j] * y[i], z[j]});
      data.weights.push_back(weight[i] * weight[j]);
    }
  return data;
}

// Offsets and images hold numbers of their own, but are defined by their reference, however often that changes.
TEST(SurfaceOffsets, FollowTheirReference) {
  SurfaceScene scene;
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory);
  // x, y and z form a right-handed frame. mirroredAxis exchanges x and y and is left-handed, so
  // the normal of its cylinder looks the other way; its offset is therefore 3 where the other
  // bases take -3.
  const VekMathVector x(0.6, 0.8, 0), y(-0.8, 0.6, 0), z(0, 0, 1);
  const VekMathPoint elsewhere(7, -4, 2);
  const VekMathAxis axis(VekMathPoint(), x, y, z), mirroredAxis(VekMathPoint(), y, x, z);
  VekPlane* const plane = scene.factory->CreatePlane(VekMathPlane(VekMathPoint(1, 2, 3), x, y));
  plane->SetLimits(VekSurLimits(0, 0, 9, 9, plane->GetParamReference()));
  VekCylinder* const cylinder = scene.factory->CreateCylinder(axis, 5, -2, 9, 0, 4);
  VekCylinder* const mirrored = scene.factory->CreateCylinder(mirroredAxis, 5, -2, 9, 0, 4);
  VekCone* const cone = scene.factory->CreateCone(axis, 5, 1, 0, 4, 0, 9);
  VekNurbsSurface* const free = VekMakeGeometry<VekNurbsSurface>(scene.factory, TorusPatch(9, 4));
  // The second definition changes the shape and also the range of u, from 0 to 1 into 10 to 12.
  // The images have to take over the new limits as well.
  VekNurbsBiparData moved = TorusPatch(9, 5);
  moved.u = MakeKnots(2, {10, 12});
  // The rows run in order on shared bases, so each change starts from what the rows before it
  // left. With an offset of -3 the cylinder's radius of 8 becomes 5, 3 becomes 0, and 0.5 becomes
  // -2.5.
  const struct {
    VekSurface* base;
    std::function<void()> change;
    double accuracy = 1e-12;
  } cases[] = {
      {plane, [&] { plane->SetPlane(VekMathPlane(elsewhere, z, x)); }},
      {cylinder, [&] { cylinder->SetOrigin(elsewhere); }},
      {cylinder, [&] { cylinder->SetRadius(8); }},
      {cylinder, [&] { cylinder->SetRadius(3); }, 1e-5},  // nothing is left of the offset
      {cylinder, [&] { cylinder->SetRadius(0.5); }},      // it comes out on the other side
      {cylinder, [&] { cylinder->SetRadius(6); }},
      {mirrored, [&] { mirrored->SetRadius(8); }},
      {cone, [&] { cone->SetRadius(1); }},  // other values of u
      {free, [&] { free->SetDefinition(moved); }},
  };
  const VekMathTransformation turn(0.7, VekMathLine(elsewhere, x));
  struct Images {
    VekOffsetSurface *offset, *further;
    VekTransformedSurface* turned;
  };
  std::map<VekSurface*, Images> made;
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << "case " << &c - cases);
    // A new entry of the map has null pointers, which marks the first row for a base. Later rows
    // find the images already made, so the same objects have to follow several changes.
    Images& images = made[c.base];
    if (!images.offset) {
      images.offset = maker->CreateOffsetSurface(c.base == mirrored ? 3 : -3, c.base, c.base->GetLimits());
      images.further = maker->CreateOffsetSurface(1, images.offset, c.base->GetLimits());
      VekSurface* const carrier =
          VekTransformedSurface::CreateCarrier(scene.factory->GetImplicitFactory(), c.base, turn);
      images.turned = VekMakeGeometry<VekTransformedSurface>(scene.factory, c.base, turn, carrier);
    }
    VekMathBox box;
    // The box is asked for once while the old shape is in place. If it were kept over the change,
    // the points tested below would fall outside it.
    images.offset->GetBoundingBox(box);  // must be forgotten
    c.change();
    images.offset->GetBoundingBox(box);
    EXPECT_EQ(images.offset->GetLimits(), c.base->GetLimits());
    for (int k = 0; k < 9; ++k) {
      VekSurParam at;
      // A 3 by 3 grid of shares 0, 0.5 and 1, borders included. The limits are read after the
      // change, because it may have moved them.
      at.SetParam(k % 3 / 2.0, k / 3 / 2.0, c.base->GetLimits());
      // The surfaces agree in the values of u and v but not necessarily in their patches, so the
      // parameter is created anew on each. A distance of 0 gives the point itself.
      const auto look = [&](const VekSurface* surface, double distance) {
        const VekSurParam same = surface->CreateParam(at.GetParamU(), at.GetParamV());
        VekMathVector normal;
        surface->EvalNormal(same, normal);
        return surface->EvalPoint(same) + normal * distance;
      };
      const VekMathPoint beside = look(images.offset, 0);
      EXPECT_LT(beside.DistanceTo(look(c.base, images.offset->GetOffset())), c.accuracy);
      EXPECT_LT(look(images.further, 0).DistanceTo(look(images.offset, 1)), c.accuracy);
      EXPECT_LT(look(images.turned, 0).DistanceTo(turn * look(c.base, 0)), 1e-12);
      EXPECT_TRUE(box.IsContaining(beside, 1e-9));
    }
    // The simple kinds have offsets of their own kind. The B-spline surface does not, and its
    // offset is procedural.
    EXPECT_EQ(images.offset->GetBasicSurface()->GetType(),
              c.base == free ? VekProcOffsetSurfaceType : c.base->GetType());
  }
}

TEST(SurfaceOffsets, LieAtTheirDistance) {
  SurfaceScene scene;
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory);
  for (const double major : {0.0, 5.0})
    for (const double offset : {1.0, -1.0, -3.0}) {  // half the radius both ways, and beyond the centre
      VekSurface* const base = VekMakeGeometry<VekNurbsSurface>(scene.factory, TorusPatch(major, 2));
      VekOffsetSurface* const once = maker->CreateOffsetSurface(offset, base, base->GetLimits());
      // On along the offset's own normal. Beyond the centre of one curvature it looks the other way, of two the same.
      const double sign = offset < -2 && major > 0 ? -1 : 1;
      // On the tube of radius 2 an offset of -3 leaves a radius of -1. On the torus one curvature
      // changes sign and the other does not, so the normal turns round, and -0.25 along it leads
      // to -2.75. On the sphere both change sign, the normal stays, and +0.25 leads there.
      VekOffsetSurface* const twice = maker->CreateOffsetSurface(sign * 0.25, once, base->GetLimits());
      EXPECT_EQ(twice->GetReferenceSurface(), once);
      ASSERT_TRUE(twice->GetBasicSurface()->IsATypeOf(VekProcOffsetSurface::kType));
      // An offset of an offset refers back to the first base with both distances added, measured
      // along the normal of that base. There the second step is +0.25 in every case.
      EXPECT_EQ(static_cast<VekProcOffsetSurface*>(twice->GetBasicSurface())->GetOffset(), offset + 0.25);  // one sum
      for (int k = 0; k <= 100; ++k) {
        // k / 10 / 10.0 reaches 1 only for k = 100, which puts one sample on the upper border in
        // v. For the sphere this is the collapsed border.
        const VekSurParam at = base->CreateParam(k % 10 / 9.0, k / 10 / 10.0);
        const auto radius = [&](const VekSurface& surface) {
          const VekMathPoint p = surface.EvalPoint(surface.CreateParam(at.GetParamU(), at.GetParamV()));
          // The sign tells on which side of the tube's centre the point lies, as seen from the base.
          const VekMathPoint q = base->EvalPoint(at);
          // At the pole rho is 0 and gives no direction. Any will do, since it is multiplied by
          // major, which is 0 there.
          const double rho = std::hypot(q[0], q[1]), x = rho > 0 ? q[0] / rho : 1, y = rho > 0 ? q[1] / rho : 0;
          const VekMathVector spoke = p - VekMathPoint(major * x, major * y, 0);
          // The radius carries a sign. For an offset of -3 the point lies one unit past the centre
          // of the tube, which reads as -1 = 2 - 3.
          return spoke * (q - VekMathPoint(major * x, major * y, 0)) < 0 ? -spoke.Norm() : spoke.Norm();
        };
        EXPECT_NEAR(radius(*once), 2 + offset, 1e-13);
        EXPECT_NEAR(radius(*twice), 2 + offset + 0.25, 1e-13);
      }
    }
}

// An offset that folds elsewhere is itself offset along the normal of the part that is wanted.
TEST(SurfaceOffsets, KeepToTheSideOfTheirPart) {
  SurfaceScene scene;
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory);
  // These poles give y = x * x / 4, with a radius of curvature of 2 at x = 0. An offset of 3 to
  // the inside therefore folds there.
  const VekMathPoint poles[] = {{-10, 25, 0}, {0, -25, 0}, {10, 25, 0}};  // a parabola, its least radius is 2
  VekCurve* const bend =
      scene.factory->CreateNurbsCurve(MakeKnots(2, {0, 1}), 0, VekMathSetOfPoints(poles, 3), nullptr);
  VekSurface* const wall =
      scene.factory->CreateTabulatedCylinder(bend, bend->GetLimits(), VekMathDirection(0, 0, 1), 0, 10);
  VekMathVector normal;
  wall->EvalNormal(wall->CreateParam(0.5, 5), normal);
  // The side is read from the normal, so the test does not depend on how the wall is oriented.
  const double inwards = normal.GetY() > 0 ? 1 : -1;
  // On this arm x runs from 6 to 10, where the radius of curvature is above 60 and nothing folds.
  // The second offset has to follow the normal of this part, not that of the folded bottom.
  const VekSurLimits arm(0.8, 0, 1, 10, wall->GetParamReference());
  const VekOffsetSurface* const twice =
      maker->CreateOffsetSurface(inwards, maker->CreateOffsetSurface(3 * inwards, wall, arm), arm);
  // The normal is taken again at 0.9, the place that is compared. Along it the two distances add
  // up to 3 + 1 = 4.
  wall->EvalNormal(wall->CreateParam(0.9, 5), normal);
  EXPECT_LE(twice->EvalPoint(twice->CreateParam(0.9, 5))
                .DistanceTo(wall->EvalPoint(wall->CreateParam(0.9, 5)) + normal * (4 * inwards)),
            1e-12);
}

// Searches cut an offset into small rectangles and rely on their images. Arithmetic on intervals alone would give
// images hundreds of times as wide as what they hold, and none beside a border where the base has no normal.
TEST(SurfaceOffsets, HaveCloseImagesOfSmallRectangles) {
  const SurfaceScene scene;
  for (const char* const name : {"offset of bicubic", "offset of rational", "offset of revolution", "offset of fillet",
                                 "offset at a collapsed border"})
    for (const double place : {0.0, 0.1, 0.8}) {
      const VekSurface* const surface = scene[name]->GetBasicSurface();
      VekSurLimits patch;
      surface->GetPatchLimits(1, 1, patch);
      double low[2], high[2];
      patch.GetExtremities(low[0], low[1], high[0], high[1]);
      for (int k = 0; k < 2; ++k) {
        const double side = 0.05 * (high[k] - low[k]);
        // The rectangle spans 5 % of the patch each way: a place of 0.8 gives 0.8 to 0.85, and 0
        // starts on the border. The side is computed before low moves, as it depends on the old
        // value.
        low[k] += place * (high[k] - low[k]), high[k] = low[k] + side;
      }
      // Order 2 has 6 derivatives, and three coordinates make 18 values of them.
      VekMathInterval images[18];
      surface->EvalJet(1, 1, VekMathInterval(low[0], high[0]), VekMathInterval(low[1], high[1]), 2, images);
      double held[18][2], size = 0, sizeOfImages = 0;
      for (int i = 0; i <= 10; ++i)
        for (int j = 0; j <= 10; ++j) {
          double jet[18];
          surface->EvalJet(1, 1, low[0] + 0.1 * i * (high[0] - low[0]), low[1] + 0.1 * j * (high[1] - low[1]), 2, jet);
          for (int k = 0; k < 18; ++k) {
            // The first sample, where i + j is 0, starts the range, and the others widen it.
            held[k][0] = i + j == 0 ? jet[k] : std::min(held[k][0], jet[k]);
            held[k][1] = i + j == 0 ? jet[k] : std::max(held[k][1], jet[k]);
            EXPECT_TRUE(images[k].Contains(jet[k], 1e-10)) << name << " " << place << " " << k;
          }
        }
      // The widths of the six first derivative values are added up before they are compared. Taken
      // singly, a value that hardly varies would demand an image of almost no width.
      for (int k = 3; k < 9; ++k) size += held[k][1] - held[k][0], sizeOfImages += images[k].Length();
      EXPECT_LT(sizeOfImages, 10 * size) << name << " " << place;
    }
}

// The patch of the arc may go on beyond the top, and rounded angles miss it a little.
TEST(SurfaceOffsets, HaveCloseImagesAtTheTopOfADome) {
  const SurfaceScene scene;
  constexpr double kRadius = 20, kWidth = 0.01;
  // The rounded angles lie on both sides of the top: 1.5707963268 is about 5e-12 beyond pi / 2,
  // and 1.570796326 about 8e-10 short of it. The last arc begins at the top instead of ending
  // there.
  constexpr struct {
    double start, end;
    bool endsAtTop;
  } kArcs[] = {{0, VekPI / 2, true}, {0, 1.5707963268, true}, {0, 1.570796326, true}, {1.5707963268, VekPI, false}};
  for (const auto& it : kArcs) {
    VekCurve* const arc = scene.factory->CreateCircle(
        kRadius, VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)), it.start, it.end);
    VekSurface* const dome = scene.factory->CreateRevolutionSurface(arc, arc->GetLimits(), VekMathAxis(), 0, Vek2PI);
    const VekSurParam top = it.endsAtTop ? dome->GetLimits().GetHigh() : dome->GetLimits().GetLow();
    const double at = top.GetParamU();
    // A strip that touches the top, where the circles of the dome shrink to a point and Su x Sv
    // vanishes. It lies below or above the top's parameter, depending on which end of the arc that
    // is.
    const VekMathInterval u(it.endsAtTop ? at - kWidth : at, it.endsAtTop ? at : at + kWidth), v(1, 1 + kWidth);
    for (const double offset : {5., -5.}) {
      const VekSurface* const surface = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
                                            ->CreateOffsetSurface(offset, dome, dome->GetLimits());
      VekMathInterval images[9];
      surface->EvalJet(top.GetPatchU(), top.GetPatchV(), u, v, 1, images);
      for (const VekMathInterval& image : images) EXPECT_LT(image.Length(), 2 * kWidth) << it.end << " " << offset;
      // images[2] belongs to the z coordinate of the position, so the strip has to hold the top
      // itself and not just points near it.
      EXPECT_TRUE(images[2].Contains(surface->EvalPoint(top).GetZ(), 1e-10)) << it.end << " " << offset;
    }
  }
}

TEST(SurfaceOffsets, KeepTheKindAndTheParameters) {
  SurfaceScene scene;
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory);
  for (const char* const name : {"plane", "cylinder", "left-handed cylinder, closed", "cone", "left-handed cone",
                                 "sphere", "torus", "torus patch"})
    for (const double offset : {0.4, -0.4}) {
      VekSurface* const base = scene[name];
      const VekOffsetSurface* const surface = maker->CreateOffsetSurface(offset, base, base->GetLimits());
      EXPECT_EQ(surface->GetBasicSurface()->GetType(), base->GetType()) << name;
      for (int k = 0; k < 25; ++k) {
        VekSurParam at;
        // The shares run from 0.02 to 0.82 in u and from 0.04 to 0.84 in v, so the samples stay
        // strictly inside the limits.
        at.SetParam((k % 5 + 0.1) / 5, (k / 5 + 0.2) / 5, base->GetLimits());
        VekMathVector normal;
        base->EvalNormal(at, normal);
        EXPECT_LE((surface->EvalPoint(surface->CreateParam(at.GetParamU(), at.GetParamV())))
                      .DistanceTo(base->EvalPoint(at) + normal * offset),
                  1e-13)
            << name << offset;
      }
    }
  // A fillet whose normals leave its radii, and a size that vanishes, leave the kind.
  EXPECT_TRUE(scene["offset of fillet"]->GetBasicSurface()->IsATypeOf(VekProcOffsetSurface::kType));
  const VekOffsetSurface* const inside =
      maker->CreateOffsetSurface(-5, scene["cylinder"], scene["cylinder"]->GetLimits());
  EXPECT_TRUE(inside->GetBasicSurface()->IsATypeOf(VekProcOffsetSurface::kType));
}

// Every surface is swept from a curve on the offset of the one before. Were one of them to ask the next more than once,
// or a few times, this would not end.
TEST(SurfaceOffsets, CarryLongChainsOfSweptSurfaces) {
  SurfaceScene scene;
  VekGeoFactory* const factory = scene.factory;
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory);
  VekCurve* profile = factory->CreateLine(VekMathPoint(3, 0, 0), VekMathPoint(4, 0, 2));
  for (int level = 0; level < 40; ++level) {
    // Even levels turn about a line along y and odd ones about a line along z, and the origin
    // moves on by 0.1 each time. No two successive levels share an axis.
    const VekMathVector x(1, 0, 0), y(0, level % 2, 1 - level % 2), z(0, 1 - level % 2, level % 2);
    VekSurface* const turned = factory->CreateRevolutionSurface(
        profile, profile->GetLimits(), VekMathAxis(VekMathPoint(0.1 * level, 0, 0), x, y, z), 0.1, 1.5);
    VekSurface* const surface = maker->CreateOffsetSurface(0.01, turned, turned->GetLimits());
    VekSurParam low, high;
    // The curve crosses the offset diagonally, so both of the surface's parameters vary along it.
    low.SetParam(0.1, 0.1, surface->GetLimits()), high.SetParam(0.9, 0.9, surface->GetLimits());
    profile = factory->CreatePLine(low, high, surface);
    // This curve is the profile of the next level, so evaluations nest 40 deep. If each level
    // asked the one before it twice, the first line would be evaluated 2^40 times, about 1e12.
    profile = maker->CreateProcCurve(new VekProcOffsetTabProfileDef(profile, VekMathDirection(1, 2, 3), 0.01, 0, 0));
  }
  VekMathVector d3;
  // The third derivative of the last curve depends on the whole chain below it.
  profile->Eval(profile->GetStartLimit(), VekCrvEvalCommand::EvalThirdDerivative, nullptr, nullptr, nullptr, &d3);
  EXPECT_TRUE(std::isfinite(d3.Norm()));
  const VekMathFunctionX* xyz[3];
  profile->GetEquation(xyz[0], xyz[1], xyz[2]);
  // The same chain evaluated with intervals: the image of a tiny range has to hold the point at
  // its start.
  const double start = profile->GetLimits().GetLowParam();
  EXPECT_TRUE(
      xyz[0]->Eval(VekMathInterval(start, start + 1e-6)).Contains(profile->EvalPoint(profile->GetStartLimit())[0]));
}

// Beside a place at which the profile crosses the axis, touches it or has a cusp, Su x Sv vanishes.
TEST(SurfaceOffsets, HaveBoundsOnBothSidesOfATipOrCusp) {
  const SurfaceScene scene;
  // The special place is at the parameter 0.5 in all three. The first crosses the axis, x = (10 +
  // 12 - 12 - 10) / 8 = 0. The second has x = (9 - 9 - 9 + 9) / 8 = 0 with no slope in x, and
  // touches it. In the third P3 + P2 - P1 - P0 is zero, so the derivative vanishes: a cusp.
  const std::vector<std::vector<VekMathPoint>> profiles = {
      {{10, 0, 0}, {4, 0, 18}, {-4, 0, 22}, {-10, 0, 40}},
      {{9, 0, 0}, {-3, 0, 10}, {-3, 0, 20}, {9, 0, 30}},
      {{2, 0, 0}, {12, 0, 40}, {2, 0, 40}, {12, 0, 0}},
  };
  for (const std::vector<VekMathPoint>& places : profiles) {
    SCOPED_TRACE(&places - profiles.data());
    VekMathSetOfPoints poles(4);
    for (int k = 0; k < 4; ++k) poles.Set(k, places[static_cast<size_t>(k)]);
    VekCurve* const profile = scene.factory->CreateNurbsCurve(MakeKnots(3, {0, 1}), 0, poles, nullptr);
    VekSurface* const base = scene.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, 6);
    const VekSurface* const offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
                                         ->CreateOffsetSurface(0.5, base, base->GetLimits());
    for (const double side : {-1., 1.})
      for (const double width : {1e-2, 1e-4, 1e-6}) {
        // One end of the interval is 0.5 itself, so the strip touches the tip or cusp from one
        // side. min and max put the ends in order when side is -1.
        const VekMathInterval u(std::min(0.5, 0.5 + side * width), std::max(0.5, 0.5 + side * width)), v(1, 1 + width);
        VekMathInterval over[18];
        offset->EvalJet(1, 1, u, v, 2, over);
        double inside[3];
        // A point strictly inside the strip, away from the place where the normal is undefined.
        offset->EvalJet(1, 1, std::lerp(u.GetMin(), u.GetMax(), 0.3), v.Middle(), 0, inside);
        for (int k = 0; k < 3; ++k) EXPECT_TRUE(over[k].Contains(inside[k], 1e-6)) << side << " " << width << " " << k;
        // The bounds have to shrink with the strip: for a width of 1e-6 they may be less than 0.1
        // wide. Infinite bounds, or bounds of a fixed large size, would fail.
        for (int k = 0; k < 9; ++k) EXPECT_LT(over[k].Length(), 1e5 * width) << side << " " << width << " " << k;
      }
  }
}

// Each intersection asks for them. A slanting pipe may be long, and stays away from its axis all the same.
TEST(SurfaceOffsets, LongPipesAreSeenToHaveNoTips) {
  const SurfaceScene scene;
  // x and y have unit length and are square to each other, 0.6 * -0.48 + 0.8 * 0.36 = 0. The axis,
  // z = (0.64, -0.48, 0.6), is parallel to no coordinate axis, so distances from it carry rounding
  // errors.
  const VekMathVector x(0.6, 0.8, 0), y(-0.48, 0.36, 0.8), z = x ^ y;
  const VekMathAxis axis(VekMathPoint(1, 2, 3), x, y, z);
  // A point at distance 10 from the axis. The line from it runs parallel to the axis, so revolving
  // it gives a round pipe of the same radius as the cylinder, but 1000 long.
  const VekMathPoint wall = axis.GetOrigin() + 10 * x;
  VekCurve* const line = scene.factory->CreateLine(wall, wall + 1000 * z);
  const VekSurface* const pipes[] = {
      scene.factory->CreateCylinder(axis, 10, -50, 50, 0, 6),
      scene.factory->CreateRevolutionSurface(line, line->GetLimits(), axis, 0, 6),
  };
  const std::clock_t start = std::clock();
  // 50 turns, two pipes and two values of k make 200 searches in half a second of processor time,
  // or 2.5 ms for each.
  for (int turn = 0; turn < 50; ++turn)
    for (const VekSurface* const pipe : pipes)
      for (const int k : {0, 1}) ASSERT_TRUE(VekFindTips(*pipe, k).empty());
  EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC / 2);
}

// The profile crosses the axis in a short steep part, beside which it hardly rises.
TEST(SurfaceOffsets, TipsAreFoundWhereAProfileIsSteep) {
  const SurfaceScene scene;
  // The control radii rise throughout and change sign once, so the profile meets the axis exactly
  // once. The steep part comes from the step from -2 to 18.
  const double radii[] = {-3, -2, 18, 19, 20, 21};
  VekMathSetOfPoints poles(6);
  for (int i = 0; i < 6; ++i) poles.Set(i, VekMathPoint(radii[i], 0, 5 * i));
  VekCurve* const profile = scene.factory->CreateNurbsCurve(MakeKnots(5, {0, 50}), 0, poles, nullptr);
  const VekSurface* const surface =
      scene.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, 6);
  const std::vector<double> tips = VekFindTips(*surface, 0);
  ASSERT_EQ(tips.size(), 1u);
  // The tip is checked by the radius of the profile there, which must be 0, so no parameter has to
  // be known beforehand.
  EXPECT_NEAR(profile->EvalPoint(profile->CreateParam(tips[0]))[0], 0, 1e-9);
}

// Where the base turns back on itself nobody knows its normal, but an offset is never farther away than its distance.
TEST(SurfaceOffsets, HaveFiniteBoxesWhereTheBaseFolds) {
  const SurfaceScene scene;
  VekNurbsBiparData data = MakeWaves(MakeKnots(3, {0, 1, 2, 3}), MakeKnots(3, {0, 1}), false);
  // Every third number is an x. Taking |x - 1.4| folds the control points about x = 1.4, so that
  // part of the surface lies back over the rest.
  for (size_t k = 0; k < data.points.size(); k += 3) data.points[k] = std::fabs(data.points[k] - 1.4);
  VekSurface* const base = VekMakeGeometry<VekNurbsSurface>(scene.factory, std::move(data));
  const VekSurface* const offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
                                       ->CreateOffsetSurface(0.2, base, base->GetLimits());
  VekMathBox around, box;
  base->GetBoundingBox(around);
  offset->GetBoundingBox(box);
  // The offset distance of 0.2 plus 0.01 of slack.
  around.Inflate(0.21);
  EXPECT_TRUE(around.IsContaining(box));
}

struct Ball {
  VekGeoFactory* factory;
  VekSurface *first, *second;
  // The numbers 0, 3, 6 and 9 are the columns that PutRow fills: first contact, second contact,
  // centre and angle. The supports may be null, and several tests below pass none. The orientation
  // needs a variable, but its value is not read afterwards.
  VekFilletSurface* Roll(const Rows& rows, double radius) const {
    int orientation = 1;
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateFilletSurface(
        *rows.params, *rows.values, *rows.d1, *rows.d2, 0, 3, 6, 9, 1, radius, first, second, 1, 1, nullptr, nullptr,
        orientation);
  }
};

void PutRow(double* row, const VekMathPoint& p1, const VekMathPoint& p2, const VekMathPoint& center, double angle) {
  for (int c = 0; c < 3; ++c) row[c] = p1[c], row[3 + c] = p2[c], row[6 + c] = center[c];
  row[9] = angle;
}

// In the wedge of two planes through the x axis the ball leaves a cylinder.
TEST(SurfaceBlends, BallBetweenPlanes) {
  const SurfaceScene scene;
  for (const double wedge : {0.3, VekPIBY2, 2.8})
    for (const double way : {1.0, -1.0}) {
      // Both contacts lie at the distance reach from the edge, and the arc between them opens by
      // pi less the wedge. In a right angle reach is 2 / tan(45 degrees) = 2, and the arc is 90
      // degrees.
      const double radius = 2, reach = radius / std::tan(wedge / 2), angle = VekPI - wedge;
      // Rolling backwards reverses the track but not the contacts, which changes the handedness of
      // the two. Either way must give a cylinder.
      const auto along = [&](double t) { return way * 1.5 * t; };
      const Rows rows({0, 1, 2.5, 4}, 10, [&](double t, double* row) {
        PutRow(row, VekMathPoint(along(t), reach, 0),
               VekMathPoint(along(t), reach * std::cos(wedge), reach * std::sin(wedge)),
               VekMathPoint(along(t), reach, radius), angle);
      });
      VekPlane* const ground = scene.factory->CreatePlane(VekMathPlane());
      VekPlane* const wall = scene.factory->CreatePlane(
          VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, std::cos(wedge), std::sin(wedge))));
      const VekFilletSurface* const fillet = Ball{scene.factory, ground, wall}.Roll(rows, radius);
      ASSERT_TRUE(fillet->GetBasicSurface()->IsATypeOf(VekCylinder::kType)) << wedge;
      EXPECT_EQ(fillet->GetRadius(), radius);
      // u runs from contact 1 to contact 2, v along the track.
      double u0, v0, u1, v1;
      fillet->GetLimits().GetExtremities(u0, v0, u1, v1);
      EXPECT_LE(fillet->EvalPoint(fillet->CreateParam(u0, v0)).DistanceTo(VekMathPoint((*rows.values)[0])), 1e-12);
      // Index 3 is the last row, and + 3 moves on to its second contact. Together with the corner
      // above this fixes the sense of both parameters.
      EXPECT_LE(fillet->EvalPoint(fillet->CreateParam(u1, v1)).DistanceTo(VekMathPoint((*rows.values)[3] + 3)), 1e-12);
      VekGeometry* borders[4] = {};
      fillet->CreateBorders(scene.factory, 15, borders[0], borders[1], borders[2], borders[3], nullptr, nullptr,
                            VekCrvParam(v0, 1, nullptr), VekCrvParam(v1, 1, nullptr), 0);
      // The first two borders are the contact curves: side 0 has to lie on the ground and side 1
      // on the wall.
      for (int side = 0; side < 2; ++side) {
        const auto* const border = static_cast<VekPLine*>(borders[side]);
        for (const double ratio : {0.0, 0.5, 1.0}) {
          VekCrvParam t;
          t.SetParam(ratio, border->GetLimits());
          VekSurParam onSupport;
          EXPECT_NE((side ? wall : ground)->InvertPoint(border->EvalPoint(t), onSupport), 0);
        }
      }
    }
}

TEST(SurfaceBlends, BallAroundACylinderAndInACorner) {
  const SurfaceScene scene;
  // Between the ground and an upright cylinder of radius 5: a torus. Around a fixed centre: a sphere, here with one
  // border that is a point.
  const Rows around({0, 1, 2, 3}, 10, [](double t, double* row) {
    const double c = std::cos(t), s = std::sin(t);
    PutRow(row, VekMathPoint(7 * c, 7 * s, 0), VekMathPoint(5 * c, 5 * s, 2), VekMathPoint(7 * c, 7 * s, 2), VekPIBY2);
  });
  // The first contact stays at (0, 0, 2) for every t while the second moves on the circle below.
  // The border along the first contact therefore has no length.
  const Rows corner({0, 0.5, 1}, 10, [](double t, double* row) {
    PutRow(row, VekMathPoint(0, 0, 2), VekMathPoint(2 * std::cos(t), 2 * std::sin(t), 0), VekMathPoint(0, 0, 0),
           VekPIBY2);
  });
  // Without supports the kind can be recognised from the rows alone.
  const VekFilletSurface* const torus = Ball{scene.factory, nullptr, nullptr}.Roll(around, 2);
  const VekFilletSurface* const sphere = Ball{scene.factory, nullptr, nullptr}.Roll(corner, 2);
  ASSERT_TRUE(torus->GetBasicSurface()->IsATypeOf(VekTorus::kType));
  ASSERT_TRUE(sphere->GetBasicSurface()->IsATypeOf(VekSphere::kType));
  for (const auto& [surface, rows] : {std::pair(torus, &around), std::pair(sphere, &corner)}) {
    double u0, v0, u1, v1;
    surface->GetLimits().GetExtremities(u0, v0, u1, v1);
    const int last = rows->values->GetNumberOfPoints() - 1;
    EXPECT_LE(surface->EvalPoint(surface->CreateParam(u0, v0)).DistanceTo(VekMathPoint((*rows->values)[0])), 1e-12);
    EXPECT_LE(surface->EvalPoint(surface->CreateParam(u1, v1)).DistanceTo(VekMathPoint((*rows->values)[last] + 3)),
              1e-12);
  }
  VekGeometry *border = nullptr, *other = nullptr, *unused = nullptr;
  sphere->CreateBorders(scene.factory, 3, border, other, unused, unused, nullptr, nullptr, VekCrvParam(), VekCrvParam(),
                        0);
  // Between two bools != means that exactly one border is a point. Which of the two it is stays
  // open.
  EXPECT_TRUE(border->IsATypeOf(VekPointOnSurface::kType) != other->IsATypeOf(VekPointOnSurface::kType));
  EXPECT_EQ(unused, nullptr);
}

// Contacts with typed supports lean along the track by a hair. A pipe with skew directions would not be round.
TEST(SurfaceBlends, StayRoundBetweenTypedSupports) {
  const SurfaceScene scene;
  constexpr double kLean = 2e-5;
  // The first contact is 2e-5 ahead of its centre, so the spoke between them is not quite square
  // to the track.
  const Rows straight({0, 1, 2, 3}, 10, [](double t, double* row) {
    PutRow(row, VekMathPoint(t + kLean, 0, 0), VekMathPoint(t, 2, 2), VekMathPoint(t, 0, 2), VekPIBY2);
  });
  const Rows around({0, 1, 2, 3}, 10, [](double t, double* row) {
    const double c = std::cos(t), s = std::sin(t), up = kLean * std::cos(2 * t);
    PutRow(row, VekMathPoint(7 * c, 7 * s, up), VekMathPoint(5 * c, 5 * s, 2 + up), VekMathPoint(7 * c, 7 * s, 2 + up),
           VekPIBY2);
  });
  for (const Rows* const rows : {&straight, &around}) {
    const VekFilletSurface* const fillet = Ball{scene.factory, nullptr, nullptr}.Roll(*rows, 2);
    ASSERT_TRUE(fillet->GetBasicSurface()->IsATypeOf(VekCanonicalSurface::kType));
    VekMathVector x, y, z;
    static_cast<const VekCanonicalSurface*>(fillet->GetBasicSurface())->GetAxis().GetDirections(x, y, z);
    // Measured against the radius of 2, the lean is an angle of about 1e-5. Axes taken straight
    // from the contacts would show it in these products.
    EXPECT_LE(std::max({std::fabs(x * y), std::fabs(y * z), std::fabs(z * x)}), 1e-12);
  }
}

// The start and the end of a closed contact are one point of the blend, yet a whole turn is a whole border.
TEST(SurfaceBlends, BordersOfAClosedBlend) {
  const SurfaceScene scene;
  std::vector<double> at;
  // There are 13 rows, and the last, at a full turn, repeats the first up to rounding.
  for (int k = 0; k <= 12; ++k) at.push_back(k * Vek2PI / 12);
  const Rows around(at, 10, [](double t, double* row) {
    const double c = std::cos(t), s = std::sin(t);
    PutRow(row, VekMathPoint(7 * c, 7 * s, 0), VekMathPoint(5 * c, 5 * s, 2), VekMathPoint(7 * c, 7 * s, 2), VekPIBY2);
  });
  VekCurve* const contact = scene.factory->CreateCircle(7, VekMathPlane());
  int orientation = 1;
  const VekFilletSurface* const torus =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
          ->CreateFilletSurface(*around.params, *around.values, *around.d1, *around.d2, 0, 3, 6, 9, 1, 2, nullptr,
                                nullptr, 1, 1, contact, nullptr, orientation);
  ASSERT_TRUE(torus->GetBasicSurface()->IsATypeOf(VekTorus::kType));
  // A circle's parameter is the length along it, so a whole turn is 7 * 2 pi and not 2 pi.
  const double turn = 7 * Vek2PI;
  // The first range has the same point at both ends and must still give the whole circle, not an
  // empty border. The others are a quarter and the remaining three quarters, which end at the
  // seam.
  for (const auto& [from, to] : {std::pair(0.0, turn), std::pair(0.0, turn / 4), std::pair(turn / 4, turn)}) {
    const VekCrvParam range[2] = {contact->CreateParam(from), contact->CreateParam(to)};
    VekGeometry *border = nullptr, *unused = nullptr;
    torus->CreateBorders(scene.factory, 1, border, unused, unused, unused, &range[0], &range[1], range[0], range[1], 0);
    ASSERT_TRUE(border->IsATypeOf(VekPLine::kType));
    for (const double ratio : {0.0, 0.3, 1.0}) {
      VekCrvParam t;
      t.SetParam(ratio, static_cast<VekPLine*>(border)->GetLimits());
      const VekMathPoint expected = contact->EvalPoint(contact->CreateParam(from + ratio * (to - from)));
      EXPECT_LE(static_cast<VekPLine*>(border)->EvalPoint(t).DistanceTo(expected), 1e-9) << from << " " << to;
    }
  }
}

// Sections that are half circles everywhere, become one at an end, or shrink to a point: the ball is never left, and
// third derivatives stay finite.
TEST(SurfaceBlends, HalfTurnsAndPoints) {
  const SurfaceScene scene;
  // At an opening of pi the contacts and the centre lie on one line and no longer fix the plane of
  // the section. At 0 the contacts coincide, and the section is a point.
  const struct {
    double first, last, tolerance;  // opening angles
  } cases[] = {{VekPI, VekPI, 1e-10}, {2, VekPI, 1e-6}, {VekPI, 2.5, 1e-6}, {0, 1.5, 1e-9}, {1, 0, 1e-9}};
  for (const auto& row : cases) {
    // The centre runs along the x axis, so that the envelope is the cylinder of radius 2 about it.
    std::vector<double> at;
    for (int k = 0; k <= 12; ++k) at.push_back(k / 4.0);
    const Rows rows(at, 10, [&](double t, double* x) {
      const double angle = row.first + (row.last - row.first) * t / 3, start = 0.4;
      PutRow(x, VekMathPoint(t, 2 * std::cos(start), 2 * std::sin(start)),
             VekMathPoint(t, 2 * std::cos(start + angle), 2 * std::sin(start + angle)), VekMathPoint(t, 0, 0), angle);
    });
    const VekGenericFillet* const fillet =
        VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)
            ->CreateGenericFillet(*rows.params, *rows.values, *rows.d1, *rows.d2, 3, 6, 9, 2);
    double v0, v1;
    fillet->GetSectionRange(v0, v1);
    for (int i = 0; i <= 60; ++i)
      for (int j = 0; j <= 8; ++j) {
        // s is the share of the section and t the place on the track. For openings from 2 to pi, t
        // = 1.5 and s = 1 give an angle of 0.4 + 2.57 = 2.97, from which the expected y and z
        // follow.
        const double s = j / 8.0, t = i / 20.0, angle = 0.4 + s * (row.first + (row.last - row.first) * t / 3);
        VekSurEvalLocal found;
        fillet->Eval(fillet->CreateParam(t, v0 + s * (v1 - v0)), 31, found);
        EXPECT_NEAR(std::hypot(found.values[1], found.values[2]), 2, row.tolerance) << row.first << " " << row.last;
        EXPECT_NEAR(found.values[1], 2 * std::cos(angle), 1e-5);  // in the plane and at the place that it should have
        EXPECT_NEAR(found.values[2], 2 * std::sin(angle), 1e-5);
        // This covers every value found, third derivatives included. A NaN fails the comparison as
        // well.
        for (const double x : found.values) EXPECT_LE(std::fabs(x), 100);
        EXPECT_TRUE(found.hasNormal);
      }
  }
}

TEST(SurfaceBlends, OffsetOfARollingBallIsOne) {
  const SurfaceScene scene;
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory);
  const struct {
    double turn, rise, start;
  } cases[] = {{4, 1, 0}, {0.8, 0.1, 1.2}};  // the second ball is too large for its bend, and folds the surface
  for (const auto& row : cases) {
    // Along a helix, in the planes across it; the radius is constant and the opening varies.
    const auto getCenter = [&](double t) {
      return VekMathPoint(row.turn * std::cos(t), row.turn * std::sin(t), row.rise * t);
    };
    std::vector<double> at;
    for (int k = 0; k <= 20; ++k) at.push_back(0.15 * k);
    const Rows rows(at, 10, [&](double t, double* values) {
      // out and up are unit vectors square to the helix's tangent, which is along (-turn * s, turn
      // * c, rise), so each section lies in the plane across the track. The opening grows from 1
      // at t = 0 to 1.6 at t = 3.
      const double c = std::cos(t), s = std::sin(t), length = std::hypot(row.turn, row.rise), angle = 1 + 0.2 * t;
      const VekMathVector out(c, s, 0), up(row.rise * s / length, -row.rise * c / length, row.turn / length);
      const auto getContact = [&](double a) { return getCenter(t) + out * std::cos(a) + up * std::sin(a); };
      PutRow(values, getContact(row.start), getContact(row.start + angle), getCenter(t), angle);
    });
    VekGenericFillet* const fillet =
        maker->CreateGenericFillet(*rows.params, *rows.values, *rows.d1, *rows.d2, 3, 6, 9, 1);
    const VekOffsetSurface* const offset = maker->CreateOffsetSurface(0.4, fillet, fillet->GetLimits());
    ASSERT_TRUE(offset->GetBasicSurface()->IsATypeOf(VekGenericFillet::kType)) << row.turn;
    VekMathVector normal;
    fillet->EvalNormal(fillet->GetLimits().GetLow(), normal);
    // The ball has radius 1, so the vector from its centre to the surface is the normal up to a
    // sign. That sign is read once, at the low corner, and used for the whole surface.
    const double side = normal * (fillet->EvalPoint(fillet->GetLimits().GetLow()) - getCenter(0)) > 0 ? 1 : -1;
    for (int k = 0; k < 49; ++k) {
      VekSurParam place;
      place.SetParam(k % 7 / 6.0, k / 7 / 6.0, fillet->GetLimits());
      const VekMathPoint on = fillet->EvalPoint(place);
      // The expected point lies on the same spoke at a distance of 1.4 or 0.6 from the centre,
      // depending on the side. The fillet's u is the t of the helix, which is why it can be passed
      // to getCenter.
      EXPECT_LE(offset->EvalPoint(offset->CreateParam(place.GetParamU(), place.GetParamV()))
                    .DistanceTo(on + (on - getCenter(place.GetParamU())) * (0.4 * side)),
                1e-5)
          << row.turn;
    }
  }
}

}  // namespace
