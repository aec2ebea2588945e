// Projections of random curves on random surfaces of all kinds, point by point, against feet found by a dense search.
// PELMORA_LONG_RUN=100 tries that many of each kind of surface; PELMORA_KIND picks kinds.
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <memory>

#include "DenseSurface.h"
#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "Notched.h"
#include "PartFaces.h"
#include "RandomCurves.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "RunLength.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekEllipse.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMapX.h"
#include "VekMathAttrDecomposition.h"
#include "VekMathAttrDoubleArray.h"
#include "VekMathAttrList.h"
#include "VekMathAttrRepartition.h"
#include "VekMathAttrString.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInterruption.h"
#include "VekMathIntervalND.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCircle.h"
#include "VekPConic.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "VekProjectionPair.h"
#include "VekProjectionTracks.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekSurface.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/distance/VekProjectionPtSurImp.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekMassProperties1D.h"
#include "pelmora/projection/VekProjCrvSurSystem.h"
#include "pelmora/projection/VekProjectionCrvSurGen.h"

namespace {

struct Tally {
  int curves = 0, feet = 0, missed = 0, wrong = 0;
  double time = 0;
};

// Where the results say that a place of the curve projects.
std::vector<VekMathPoint> GetImages(VekProjectionCrvSurGen& op, const VekCurve* curve, double w) {
  std::vector<VekMathPoint> images;
  const VekCrvParam at = curve->CreateParam(w);
  VekCrvLimits limits;
  op.BeginningPoint();
  for (op.BeginningCurve(); op.NextCurve();) {
    op.GetLimitsOnCurve(limits);
    if (!limits.IsContaining(at)) continue;
    VekCrvParam on;
    op.GetMappingParam(at, on);
    images.push_back(op.GetPCurve()->EvalPoint(on));
  }
  op.BeginningCurve();
  for (op.BeginningPoint(); op.NextPoint();) {
    op.GetLimitsOnCurve(limits);
    if (limits.IsContaining(at, 1e-6)) images.push_back(op.GetCartesianPoint()->GetMathPoint());
  }
  return images;
}

void Compare(const std::string& kind, unsigned seed, bool hasDirection, Tally& tally) {
  TestModel model;
  RandomSurfaces surfaces(model.factory, seed);
  RandomCurves curves(model.factory, seed + 1000, 60);
  VekSurface* const surface = surfaces.Make(kind);
  static const std::vector<std::string> kinds = {"line", "circle", "NURBS", "ellipse", "helix", "spline"};
  const std::string& curveKind = kinds[seed % kinds.size()];
  VekCurve* const curve = curves.Make(curveKind);
  const VekMathDirection direction(surfaces.Direction());
  const VekCrvLimits limits = curve->GetLimits();
  const VekSurLimits area = surface->GetLimits();
  VekProjectionCrvSurGen op(model.factory, model.newest, surface, area, curve, limits,
                            hasDirection ? &direction : nullptr);
  const auto start = std::chrono::steady_clock::now();
  op.Run();
  tally.time += std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  tally.curves += op.GetNumberOfCurves();
  VekProjectionCrvSurGen closest(model.factory, model.newest, surface, area, curve, limits,
                                 hasDirection ? &direction : nullptr);
  closest.SetClosestProjection();
  closest.Run();
  const DenseSurface dense(surface, area);
  const auto tell = [&](const char* what, double w, double by) {
    if (std::getenv("PELMORA_TELL"))
      std::printf("%s, %s %u: %s at %g by %g\n", kind.c_str(), curveKind.c_str(), seed, what, w, by);
  };
  for (op.BeginningCurve(); op.NextCurve();) {  // the mapping leads to the same feet
    const std::unique_ptr<VekMapX> map(op.GetMapX());
    const VekPCurve* const image = op.GetPCurve();
    VekCrvLimits part;
    op.GetLimitsOnCurve(part);
    for (int i = 0; i <= 30; ++i) {
      VekCrvParam at, on, mapped;
      at.SetParam(i / 30., part);
      op.GetMappingParam(at, on), map->GetEquivalentParam(curve, at, mapped);
      const double miss = image->EvalPoint(on).DistanceTo(image->EvalPoint(mapped));
      if (miss > 2e-3) ++tally.wrong, tell("mapped wrongly", at.GetParam(), miss);
    }
  }
  for (int i = 1; i < 12; ++i) {
    const double w = std::lerp(limits.GetLowParam(), limits.GetHighParam(), i / 12.);
    const VekMathPoint point = curve->EvalPoint(curve->CreateParam(w));
    const std::vector<VekMathPoint> images = GetImages(op, curve, w);
    const std::vector<DensePlace> all = hasDirection ? std::vector<DensePlace>() : dense.FindFeet(point);
    for (const VekMathPoint& image : images) {
      VekSurParam on;
      VekMathVector along = direction;
      const VekMathVector gap = point - image;
      if (!hasDirection && (surface->InvertPoint(image, on) == 0 || !surface->EvalNormal(on, along))) continue;
      const double miss = (gap ^ along).Norm();
      if (miss <= 1e-2) continue;
      // Where the surface bends sharply, a perpendicular on a place close to the foot passes a far curve.
      if (std::none_of(all.begin(), all.end(),
                       [&](const DensePlace& foot) { return foot.point.DistanceTo(image) <= 1e-3; }))
        ++tally.wrong, tell("wrong", w, miss);
    }
    std::vector<VekMathPoint> feet;
    if (hasDirection) {  // where the line through the point meets the surface
      VekProjectionPtSurImp line(model.factory, model.newest, point, surface, &direction);
      line.Run();
      while (line.NextPoint()) feet.push_back(surface->EvalPoint(line.GetSurParam()));
    } else {
      for (const DensePlace& foot : all) {
        // Where a branch turns back, places beside it are nearly feet.
        VekMathVector normal;
        const VekMathVector gap = point - foot.point;
        if (all.size() <= 20 && foot.isSharp && surface->EvalNormal(surface->CreateParam(foot.u, foot.v), normal) &&
            (gap ^ normal).Norm() <= 1e-6 * (1 + gap.Norm()))
          feet.push_back(foot.point);
      }
    }
    const std::vector<VekMathPoint> nearest = GetImages(closest, curve, w);
    if (closest.GetNumberOfPoints() == 0 && nearest.size() > 1) ++tally.wrong, tell("not one", w, 0);
    for (const VekMathPoint& image : images)
      if (nearest.empty() || nearest[0].DistanceTo(point) > image.DistanceTo(point) + 2e-3)
        ++tally.wrong, tell("not the nearest", w, image.DistanceTo(point));
    for (const VekMathPoint& foot : feet) {
      double best = HUGE_VAL;
      for (const VekMathPoint& image : images) best = std::min(best, image.DistanceTo(foot));
      ++tally.feet;
      if (best > 5e-3) ++tally.missed, tell("missed", w, best);
    }
  }
}

void CompareAll(bool hasDirection, int runs) {
  Tally sum;
  for (const std::string& kind : RandomSurfaces::Kinds()) {
    if (!IsWanted(kind)) continue;
    Tally tally;
    for (unsigned seed = 0; seed < static_cast<unsigned>(runs); ++seed) Compare(kind, seed, hasDirection, tally);
    if (runs > 4)
      std::printf("%-16s curves %4d feet %5d missed %4d wrong %4d  %.1f ms\n", kind.c_str(), tally.curves, tally.feet,
                  tally.missed, tally.wrong, 1e3 * tally.time / runs);
    sum.feet += tally.feet, sum.missed += tally.missed, sum.wrong += tally.wrong;
  }
  EXPECT_GT(sum.feet, 20);
  EXPECT_EQ(sum.missed, 0);
  EXPECT_EQ(sum.wrong, 0);
}

}  // namespace

TEST(CurvesOnSurfaces, AllFeetAlongTheNormal) { CompareAll(false, RunLength(4)); }
TEST(CurvesOnSurfaces, AllPlacesAlongADirection) { CompareAll(true, RunLength(3)); }

// A line passes a cylinder at a distance: it has a nearest and a farthest foot everywhere.
TEST(CurvesOnSurfaces, OptionsAndResults) {
  TestModel model;
  VekGeoFactory* const factory = model.factory;
  const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  VekSurface* const cylinder = factory->CreateCylinder(axis, 10, -50, 50, 0, 2 * std::acos(-1.0));
  VekCurve* const line = factory->CreateLine(VekMathPoint(-30, 20, 0), VekMathPoint(30, 20, 5));
  VekProjectionCrvSurGen op(factory, model.newest, line, cylinder);
  EXPECT_THROW(op.GetPCurve(), VekGeoOpeInputError::ThrowSmartPtr);
  op.Run();
  EXPECT_EQ(op.GetNumberOfCurves(), 2);
  op.SetClosestProjection();
  op.Run();
  ASSERT_EQ(op.GetNumberOfCurves(), 1);
  ASSERT_TRUE(op.NextCurve());
  EXPECT_TRUE(op.IsComplete());
  EXPECT_FALSE(op.IsCompletelyOnSurface());
  EXPECT_NEAR(op.GetDistance(), std::hypot(30, 20) - 10, 1e-6);
  // The mapping runs evenly ahead and leads to the feet.
  const std::unique_ptr<VekMapX> map(op.GetMapX());
  const VekPCurve* const image = op.GetPCurve();
  double former = -1;
  for (int i = 0; i <= 20; ++i) {
    const VekCrvParam at =
        line->CreateParam(std::lerp(line->GetLimits().GetLowParam(), line->GetLimits().GetHighParam(), i / 20.));
    VekCrvParam on;
    ASSERT_EQ(map->GetEquivalentParam(line, at, on), 0);
    EXPECT_GT(on.GetParam(), former);
    former = on.GetParam();
    const VekMathPoint p = line->EvalPoint(at), foot = image->EvalPoint(on);
    const double r = std::hypot(p[0], p[1]);
    EXPECT_LT(foot.DistanceTo(VekMathPoint(10 * p[0] / r, 10 * p[1] / r, p[2])), 1e-3);
  }
  op.SetMaxDistance(5);
  op.Run();
  EXPECT_EQ(op.GetNumberOfCurves(), 0);

  // What comes near anywhere is kept whole, however short the near part; 0 sets no limit.
  VekSurface* const ground = factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  VekCurve* const crossing = factory->CreateLine(VekMathPoint(-3, -100, -57), VekMathPoint(3, 80, 83));
  for (VekSurface* const onto : {cylinder, ground})
    for (const auto& [curve, reach, count] :
         {std::tuple{crossing, 0.01, 1}, {crossing, 0., 1}, {line, 5., onto == ground}}) {
      VekProjectionCrvSurGen near(factory, model.newest, curve, onto);
      near.SetClosestProjection();
      near.SetMaxDistance(reach);
      near.Run();
      EXPECT_EQ(near.GetNumberOfCurves() > 0, count > 0) << onto->IsA() << " " << reach;
    }

  // Along the normal of a plane a line shrinks to a point, and a circle keeps its shape.
  VekSurface* const plane = factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  VekCurve* const upright = factory->CreateLine(VekMathPoint(1, 2, 3), VekMathPoint(1, 2, 9));
  const std::unique_ptr<VekProjectionCrvSur> dot(
      VekCreateProjection(factory, model.newest, upright, nullptr, plane, nullptr, nullptr, VekSkillRunNow));
  EXPECT_EQ(dot->GetNumberOfCurves(), 0);
  ASSERT_EQ(dot->GetNumberOfPoints(), 1);
  dot->NextPoint();
  EXPECT_TRUE(dot->IsComplete());
  EXPECT_LT(dot->GetCartesianPoint()->GetMathPoint().DistanceTo(VekMathPoint(1, 2, 0)), 1e-6);
  VekCurve* const circle = factory->CreateCircle(5, VekMathPlane(VekMathPoint(0, 0, 4), VekMathVector(0, 0, 1)));
  const VekMathDirection up(0, 0, 1);
  const std::unique_ptr<VekProjectionCrvSur> round(
      VekCreateProjection(factory, model.newest, circle, nullptr, plane, nullptr, &up, VekSkillRunNow));
  ASSERT_TRUE(round->NextCurve());
  EXPECT_TRUE(round->IsComplete());
  EXPECT_NEAR(round->GetDistance(), 4, 1e-9);
  EXPECT_TRUE(round->GetPCurve()->HasMathCurve());
  EXPECT_THROW(VekCreateProjection(factory, model.newest, static_cast<VekCurve*>(nullptr), nullptr, plane, nullptr,
                                   nullptr, VekSkillRunNow),
               VekGeoOpeInputError::ThrowSmartPtr);

  const VekMathDirection none(std::nan(""), 0, 1);
  EXPECT_THROW(VekCreateProjection(factory, model.newest, circle, nullptr, plane, nullptr, &none, VekSkillRunNow),
               VekGeoOpeInputError::ThrowSmartPtr);

  CheckReplay("VekProjectionCrvSurGen", [&](bool isFirst) {
    VekProjectionCrvSurGen recorded(factory, model.newest, isFirst ? line : upright, cylinder);
    recorded.Run();
  });
}

// On planes the image is the exact one wherever there is one.
TEST(CurvesOnSurfaces, HalvesOfAClosedImageMeetAtBothEnds) {
  TestModel model;
  VekCurve* const circle =
      model.factory->CreateCircle(14, VekMathPlane(VekMathPoint(0, 0, 3), VekMathVector(0.1, 0.2, 1)));
  VekSurface* const plane = model.factory->CreatePlane(VekMathPlane());
  VekSurface* const cylinder = model.factory->CreateCylinder(VekMathAxis(), 10, -50, 50, 0, 2 * std::acos(-1.0));
  for (VekSoftwareConfiguration* const configuration : {static_cast<VekSoftwareConfiguration*>(nullptr), model.newest})
    for (VekSurface* const onto : {plane, cylinder}) {
      const std::unique_ptr<VekProjectionCrvSur> op(
          VekCreateProjection(model.factory, configuration, circle, nullptr, onto, nullptr, nullptr, VekSkillUnrun));
      op->SetClosestProjection();
      op->SetNoClosedProjection();
      op->Run();
      ASSERT_EQ(op->GetNumberOfCurves(), 2);
      int ends[2][2];
      for (auto& [begin, end] : ends) op->NextCurve(), op->GetStartingPointsIndex(begin, end);
      EXPECT_NE(ends[0][0], ends[0][1]);
      EXPECT_EQ(ends[0][0], ends[1][1]);
      EXPECT_EQ(ends[0][1], ends[1][0]);
    }
}

TEST(CurvesOnSurfaces, ExactImagesOnPlanes) {
  TestModel model;
  VekGeoFactory* const factory = model.factory;
  VekSurface* const plane = factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  VekCurve* const tilted = factory->CreateCircle(5, VekMathPlane(VekMathPoint(1, 2, 9), VekMathVector(1, 0, 1)), 0, 4);
  // The section of a cylinder, known by two curves that tell its supports alone.
  const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  VekSurface* const cylinder = factory->CreateCylinder(axis, 10, -50, 50, 0, 3);
  VekSurface* const slope = factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(-1, 0, 1)));
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(factory, model.newest, cylinder, slope, VekSkillRunNow));
  meeting->BeginningCurve();
  ASSERT_TRUE(meeting->NextCurve());
  VekCurve* const section = meeting->GetEdgeCurve();
  for (VekCurve* const curve : {tilted, section})
    for (const bool cuspCut : {false, true}) {
      VekProjectionCrvSurGen op(factory, model.newest, curve, plane);
      op.SetCuspCut(cuspCut);
      op.Run();
      ASSERT_EQ(op.GetNumberOfCurves(), 1) << curve->IsA();
      op.NextCurve();
      EXPECT_TRUE(op.IsComplete());
      EXPECT_TRUE(dynamic_cast<const VekPConic*>(op.GetPCurve())) << curve->IsA() << " " << op.GetPCurve()->IsA();
      for (const double share : {0., 0.3, 1.}) {
        VekCrvParam at, on;
        at.SetParam(share, curve->GetLimits());
        op.GetMappingParam(at, on);
        const VekMathPoint point = curve->EvalPoint(at), image = op.GetPCurve()->EvalPoint(on);
        EXPECT_LT(std::hypot(point[0] - image[0], point[1] - image[1]), 1e-3) << curve->IsA() << " " << share;
      }
    }
  // A curve that winds passes many feet of perpendiculars on its image.
  const VekMathVector up(0.1, 0.2, 1);
  VekSurface* const inclined = factory->CreatePlane(VekMathPlane(VekMathPoint(), up));
  VekMathSetOfPointsND points(3);
  for (const auto& [x, y, z] :
       {std::tuple{0., 0., 0.}, {40., 40., 20.}, {80., 20., 40.}, {10., 10., 0.}, {50., 10., 20.}}) {
    const double row[] = {x, y, z};
    points.AddPoint(row);
  }
  VekCurve* const winding = factory->CreateSpline(points);
  VekProjectionCrvSurGen wound(factory, model.newest, winding, inclined);
  wound.Run();
  ASSERT_TRUE(wound.NextCurve());
  for (int i = 0; i <= 50; ++i) {
    VekCrvParam at, on;
    at.SetParam(i / 50., winding->GetLimits());
    wound.GetMappingParam(at, on);
    EXPECT_LT(((winding->EvalPoint(at) - wound.GetPCurve()->EvalPoint(on)) ^ up).Norm(), 1e-3) << i;
  }
  // Part of a circle may run over the place where the circle starts.
  VekCurve* const whole = factory->CreateCircle(5, VekMathPlane(VekMathPoint(1, 2, 9), VekMathVector(0, 0, 1)));
  VekProjectionCrvSurGen over(factory, model.newest, whole, plane);
  over.SetLimits(VekCrvLimits(25, 40, 0));
  over.Run();
  ASSERT_TRUE(over.NextCurve());
  for (const double w : {25., 40.}) {
    VekCrvParam on;
    over.GetMappingParam(whole->CreateParam(w), on);
    const VekMathPoint expected = whole->EvalPoint(whole->CreateParam(w)), image = over.GetPCurve()->EvalPoint(on);
    EXPECT_LT(std::hypot(expected[0] - image[0], expected[1] - image[1]), 1e-3) << w;
  }
  // Rounding leads over it, too, and is no reason to approximate a circle.
  for (int i = 0; i < 12; ++i) {
    const double turn = i * VekPI / 6;
    const VekMathVector first(std::cos(turn), std::sin(turn), 0), second(-std::sin(turn), std::cos(turn), 0);
    VekCurve* const round =
        factory->CreateCircle(20, VekMathPlane(VekMathPoint(1, 2, 9), first, second), 1, 1 + Vek2PI);
    VekProjectionCrvSurGen exact(factory, model.newest, round, plane);
    exact.Run();
    ASSERT_TRUE(exact.NextCurve());
    EXPECT_TRUE(dynamic_cast<const VekPConic*>(exact.GetPCurve())) << i;
  }
  // What stands upright is a point, whatever kind of curve it is.
  VekMathSetOfPoints poles(4);
  for (int i = 0; i < 4; ++i) poles[i] = VekMathPoint(3, 4, 1 + i * i);
  VekCurve* const upright = factory->CreateNurbsCurve(MakeKnots(3, {0, 1}), 0, poles, nullptr);
  VekProjectionCrvSurGen op(factory, model.newest, upright, plane);
  op.Run();
  EXPECT_EQ(op.GetNumberOfCurves(), 0);
  EXPECT_EQ(op.GetNumberOfPoints(), 1);
}

// The edge of a pipe that was cut off at a slant runs through its ellipse at a speed of its own.
TEST(CurvesOnSurfaces, MapsEdgesToTheirConics) {
  TestModel model;
  VekSurface *const pipe = model.factory->CreateCylinder(VekMathAxis(), 7, -200, 200, 0, Vek2PI),
                    *const cut = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0.9, 0.3, 0.2)));
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, pipe, cut, VekSkillRunNow));
  ASSERT_TRUE(meeting->NextCurve());
  VekCurve* const edge = meeting->GetEdgeCurve();
  for (int i = 0; i < 12; ++i) {
    SCOPED_TRACE(i);
    VekMathVector normal(std::sin(i), std::cos(2 * i), std::cos(i));
    normal.Normalize();
    VekProjectionCrvSurGen op(model.factory, model.newest, edge,
                              model.factory->CreatePlane(VekMathPlane(VekMathPoint(), normal)));
    op.Run();
    ASSERT_TRUE(op.NextCurve());
    const std::unique_ptr<VekMapX> map(op.GetMapX());
    for (int k = 0; k <= 40; ++k) {
      VekCrvParam at, on;
      at.SetParam(k / 40., edge->GetLimits());
      op.GetMappingParam(at, on);
      const VekMathPoint place = edge->EvalPoint(at), foot = place - ((place - VekMathPoint()) * normal) * normal;
      EXPECT_LE(op.GetPCurve()->EvalPoint(on).DistanceTo(foot), 1e-3);
      EXPECT_LE(op.GetPCurve()->EvalPoint(op.GetPCurve()->CreateParam(map->Eval(at.GetParam()))).DistanceTo(foot),
                1e-3);
    }
  }
}

// Where a curve stands upright on a plane its image stands still, and turns back or goes on.
TEST(CurvesOnSurfaces, AreCutWhereTheyStandUpright) {
  TestModel model;
  VekSurface* const plane = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  constexpr double kPlaces[2][4] = {{30, -10, -10, 30},
                                    {-30, 30, -30, 30}};  // x is a square or a cube, least in the middle
  for (const double* const x : kPlaces) {
    VekMathSetOfPoints poles(4);
    for (int i = 0; i < 4; ++i) poles.Set(i, VekMathPoint(x[i], 0, 10 * i));
    VekCurve* const curve = model.factory->CreateNurbsCurve(MakeKnots(3, {0, 1}), 0, poles, nullptr);
    for (const bool cuspCut : {false, true}) {
      VekProjectionCrvSurGen op(model.factory, model.newest, curve, plane);
      op.SetCuspCut(cuspCut);
      op.Run();
      EXPECT_EQ(op.GetNumberOfCurves(), cuspCut ? 2 : 1) << x[0];
      while (op.NextCurve()) {
        VekCrvParam low, high;
        op.GetLimitsOnCurve(low, high);
        EXPECT_NEAR(high - low, cuspCut ? 0.5 : 1, 1e-6) << x[0];
      }
    }
  }
}

// A circle that stands upright on a plane casts a line twice: each result runs over it once.
TEST(CurvesOnSurfaces, ImagesThatTurnBack) {
  TestModel model;
  VekGeoFactory* const factory = model.factory;
  VekSurface* const plane = factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  VekCurve* const circle = factory->CreateCircle(5, VekMathPlane(VekMathPoint(0, 0, 9), VekMathVector(0.6, 0.8, 0)));
  for (const auto& [cuspCut, reach, halves] : {std::tuple{false, -1., 2}, {true, -1., 2}, {false, 8., 1}}) {
    VekProjectionCrvSurGen op(factory, model.newest, circle, plane);
    op.SetCuspCut(cuspCut);
    op.SetMaxDistance(reach);  // 8 leaves the upper half out
    op.Run();
    double covered = 0;
    while (op.NextCurve()) {
      VekCrvLimits part;
      op.GetLimitsOnCurve(part);
      covered += part.GetHighParam() - part.GetLowParam();
      const VekPCurve* const image = op.GetPCurve();
      ASSERT_TRUE(image);
      EXPECT_TRUE(image->IsATypeOf(VekPLine::kType)) << image->IsA();
    }
    EXPECT_TRUE(op.GetNumberOfCurves() == halves || op.GetNumberOfCurves() == halves + 1) << op.GetNumberOfCurves();
    EXPECT_NEAR(covered, halves * 5 * std::acos(-1.0), 1e-6);
  }
  VekProjectionCrvSurGen former(factory, nullptr, circle, plane);
  former.Run();
  EXPECT_EQ(former.GetNumberOfCurves(), 1);
}

// Seen from above, a pipe that ends just below its widest place has a narrow strip behind the outline. There an image
// is a hundred times as fast as the curve.
TEST(CurvesOnSurfaces, ImagesGoOnBehindTheOutline) {
  TestModel model;
  constexpr double kRadius = 20, kBelow = 0.02;
  const VekMathAxis lying(VekMathPoint(), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0));
  VekSurface* const pipe = model.factory->CreateCylinder(lying, kRadius, -5, 5, -kBelow, VekPIBY2);
  VekCurve* const across = model.factory->CreateLine(VekMathPoint(0, 0, 30), VekMathPoint(0, 25, 30));
  const VekMathDirection down(0, 0, -1);
  VekProjectionCrvSurGen op(model.factory, model.newest, pipe, pipe->GetLimits(), across, across->GetLimits(), &down);
  op.Run();
  double length = 0;
  while (op.NextCurve()) {
    VekSurParam start, end;
    op.GetLimitsOnSurface(start, end);
    length += std::fabs(end.GetParamU() - start.GetParamU());
  }
  EXPECT_NEAR(length, kRadius * (VekPIBY2 + kBelow), 0.01);
}

// A line stops just before the outline of an oval pipe, whose seam is near by: between the outline and the seam is a
// short image that begins where the line ends.
TEST(CurvesOnSurfaces, ImagesReachFromTheEndOfTheCurveToASeam) {
  struct Oval {
    double a, b, turn, end;
  };
  for (const auto& [a, b, turn, end] :
       {Oval{28, 20, VekPI / 6, 26}, {24, 8, VekPI / 4, 17}, {36, 16, -VekPI / 12, 35}}) {
    TestModel model;
    const VekMathVector x(std::cos(turn), std::sin(turn), 0), y(-std::sin(turn), std::cos(turn), 0);
    VekCurve* const oval = model.factory->CreateEllipse(a, b, VekMathPlane(VekMathPoint(), x, y), 0, Vek2PI);
    VekSurface* const pipe =
        model.factory->CreateTabulatedCylinder(oval, oval->GetLimits(), VekMathDirection(0, 0, 1), 0, 100);
    VekCurve* const line = model.factory->CreateLine(VekMathPoint(0, -90, 50), VekMathPoint(end, -90, 50));
    const VekMathDirection ahead(0, 1, 0);
    VekProjectionCrvSurGen op(model.factory, model.newest, pipe, pipe->GetLimits(), line, line->GetLimits(), &ahead);
    op.Run();
    double covered = 0;
    while (op.NextCurve()) {
      VekCrvLimits part;
      op.GetLimitsOnCurve(part);
      covered += part.GetHighParam() - part.GetLowParam();
    }
    EXPECT_NEAR(covered, 2 * end, 1e-3) << a;  // in front and behind
  }
}

// Curves that lie on the surface already, borders included, come back whole.
TEST(CurvesOnSurfaces, CurvesOfTheSurfaceItself) {
  for (const std::string& kind : RandomSurfaces::Kinds())
    for (unsigned seed = 0; seed < static_cast<unsigned>(RunLength(4)); ++seed) {
      TestModel model;
      RandomSurfaces surfaces(model.factory, seed);
      VekSurface* const surface = surfaces.Make(kind);
      const VekSurLimits limits = surface->GetLimits();
      VekSurParam a, b;
      for (const bool isBorder : {false, true}) {
        a.SetParam(isBorder ? 0 : 0.2, isBorder ? 0.1 : 0.3, limits), b.SetParam(isBorder ? 0 : 0.7, 0.8, limits);
        VekPCurve* const curve = model.factory->CreatePLine(a, b, surface);
        if (curve->EvalPoint(curve->GetStartLimit()).DistanceTo(curve->EvalPoint(curve->GetEndLimit())) < 1) continue;
        VekProjectionCrvSurGen op(model.factory, model.newest, curve, surface);
        op.SetClosestProjection();
        op.Run();
        double covered = 0, distance = 0;
        while (op.NextCurve()) {
          VekCrvLimits part;
          op.GetLimitsOnCurve(part);
          covered += part.GetHighParam() - part.GetLowParam();
          distance = std::max(distance, op.GetDistance());
        }
        const double width = curve->GetLimits().GetHighParam() - curve->GetLimits().GetLowParam();
        EXPECT_NEAR(covered / width, 1, 1e-6) << kind << " " << seed << (isBorder ? " border" : "");
        EXPECT_LT(distance, 1e-3) << kind << " " << seed << (isBorder ? " border" : "");
      }
    }
}

// Straight across and arched along its length.
static VekSurface* MakeSheet(VekGeoFactory* factory, double size, double knots) {
  constexpr int kPoles = 4;
  VekMathGridOfPoints poles(kPoles, 2);
  for (int i = 0; i < kPoles; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(j * size, i * size / (kPoles - 1), i % 3 ? 0.05 * size : 0);
  return factory->CreateNurbsSurface(MakeKnots(3, {0, knots}), MakeKnots(1, {0, knots}), 0, poles, nullptr);
}

// A circle of the parameters stays one, on the surface itself and on an offset of it.
TEST(CurvesOnSurfaces, KeepTheFormTheyHave) {
  TestModel model;
  VekSurface* const sheet = MakeSheet(model.factory, 100, 100);
  VekPCurve* const circle = model.factory->CreatePCircle(20, sheet->CreateParam(40, 50), 0.5, 4, sheet);
  for (const double height : {0., 3.}) {
    VekSurface* target = sheet;
    if (height != 0)
      target = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                   ->CreateOffsetSurface(height, sheet, sheet->GetLimits());
    VekProjectionCrvSurGen op(model.factory, model.newest, circle, target);
    op.SetClosestProjection();
    op.Run();
    ASSERT_EQ(op.GetNumberOfCurves(), 1);
    op.NextCurve();
    EXPECT_TRUE(op.IsComplete());
    EXPECT_NEAR(op.GetDistance(), height, 1e-6);
    const VekPCurve* const image = op.GetPCurve();
    EXPECT_TRUE(image->IsATypeOf(VekPCircle::kType)) << image->IsA();
    EXPECT_EQ(image->GetSurface(), target);
    for (const double share : {0., 0.3, 1.}) {
      VekCrvParam at, on;
      at.SetParam(share, circle->GetLimits());
      op.GetMappingParam(at, on);
      EXPECT_NEAR(image->EvalPoint(on).DistanceTo(circle->EvalPoint(at)), height, 1e-9) << share;
    }
  }
}

// A wall and the plate on it: both are offsets of the inside of a dome, whose poles tear a surface of two offsets.
TEST(CurvesOnSurfaces, AnOffsetOfAnOffsetIsLikeOneOffset) {
  TestModel model;
  auto* const factory = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory);
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekCurve* const arch = model.factory->CreateEllipse(1000, 500, VekMathPlane(VekMathPoint(), x, z), 0, VekPI / 2);
  VekSurface* const dome = model.factory->CreateRevolutionSurface(arch, arch->GetLimits(), VekMathAxis(), 0, Vek2PI);
  VekSurface* const wall = factory->CreateOffsetSurface(14, dome, dome->GetMaxLimits());
  VekCurve* const ring = model.factory->CreateCircle(300, VekMathPlane(VekMathPoint(0, 0, 480), x, y));
  std::vector<double> distances[2];
  for (const bool isPlate : {false, true}) {
    VekSurface* const target = isPlate ? factory->CreateOffsetSurface(12, wall, wall->GetMaxLimits())
                                       : factory->CreateOffsetSurface(26, dome, dome->GetMaxLimits());
    VekProjectionCrvSurGen op(model.factory, model.newest, ring, target);
    op.Run();
    while (op.NextCurve()) distances[isPlate].push_back(op.GetDistance());
  }
  ASSERT_EQ(distances[1].size(), distances[0].size());
  for (size_t i = 0; i < distances[0].size(); ++i) EXPECT_NEAR(distances[1][i], distances[0][i], 1e-6);
}

// Two branches begin in one place of these hills. The nearer one is taken from there on, without a splinter of the
// other.
TEST(CurvesOnSurfaces, TheClosestOneHasNoSplinters) {
  TestModel model;
  constexpr double kHeights[4][3] = {{0, 0, 0}, {0, -10, 0}, {10, 10, 0}, {-10, 0, -10}};
  VekMathGridOfPoints poles(4, 3);
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 3; ++j) poles(i, j) = VekMathPoint(20 * j, kHeights[i][j], 20 * i);
  VekSurface* const hills =
      model.factory->CreateNurbsSurface(MakeKnots(2, {0, 30, 60}), MakeKnots(2, {0, 30}), 0, poles, nullptr);
  VekCurve* const circle = model.factory->CreateCircle(
      30, VekMathPlane(VekMathPoint(10, -10, 30), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)));
  VekProjectionCrvSurGen op(model.factory, model.newest, circle, hills);
  op.SetClosestProjection();
  op.Run();
  EXPECT_EQ(op.GetNumberOfCurves(), 3);
}

// A line was drawn on a row of teeth, and is carried to a new scan, whose heights are rounded to 0.05. It has feet on
// many of its bumps, but the work goes by those near the line.
TEST(CurvesOnSurfaces, TheClosestOneIsFoundAmongManyBumps) {
  TestModel model;
  const auto getHeight = [](double x, double y) {
    return 6 * std::exp(-std::pow(std::fmod(std::fabs(x), 8) - 4, 4) / 60 - std::pow(y, 4) / 400) +
           0.3 * std::cos(1.7 * x) * std::cos(1.3 * y);
  };
  VekSurface* const scan = MakeSplineSurface(
      model.factory,
      [&](double u, double v) {
        const double x = 60 * u - 30, y = 16 * v - 8;
        return VekMathPoint(x, y, std::round(20 * getHeight(x, y)) / 20);
      },
      60, 16, 120, 120);
  VekMathSetOfPointsND places(3);
  for (int i = 0; i <= 200; ++i) {
    const double angle = Vek2PI * i / 200, x = 25 * std::cos(angle), y = 6 * std::sin(angle);
    const double xyz[] = {x, y, getHeight(x, y)};
    places.AddPoint(xyz);
  }
  VekProjectionCrvSurGen op(model.factory, model.newest, model.factory->CreateSpline(places), scan);
  op.SetClosestProjection();
  static int steps;
  steps = 0;
  const VekMathInterruption counting([](int, int) -> unsigned char { return ++steps, 0; });
  op.Run();
  ASSERT_EQ(op.GetNumberOfCurves(), 1);
  EXPECT_TRUE(op.NextCurve() && op.IsComplete());
  EXPECT_LT(steps, 40000);
}

TEST(CurvesOnSurfaces, ShortCurvesOnLargeSurfaces) {
  TestModel model;
  VekSurface* const sheet = MakeSheet(model.factory, 100, 100);
  int missed = 0;
  for (double x = 3; x < 100; x += 7)
    for (double y = 3; y < 100; y += 7)
      for (const double length : {0.01, 0.1, 0.5}) {
        VekCurve* const line =
            model.factory->CreateLine(VekMathPoint(x, y, 3), VekMathPoint(x + length, y + 0.3 * length, 3));
        VekProjectionCrvSurGen op(model.factory, model.newest, line, sheet);
        op.SetClosestProjection();
        op.Run();
        missed += !op.NextCurve() || !op.IsComplete();
      }
  EXPECT_EQ(missed, 0);
}

// Beside a pole time goes by what is there, not by how many resolutions it measures.
TEST(CurvesOnSurfaces, LargeSurfacesWithPoles) {
  TestModel model;
  VekSurface* const sphere = model.factory->CreateSphere(VekMathAxis(), 1e5);
  VekCurve* const circle =
      model.factory->CreateCircle(3e4, VekMathPlane(VekMathPoint(5e4, 0, 3e4), VekMathVector(0.2, 0.1, 1)));
  VekProjectionCrvSurGen op(model.factory, model.newest, circle, sphere);
  op.SetClosestProjection();
  EXPECT_LT(TimeOf([&] { op.Run(); }), 3);
  EXPECT_GT(op.GetNumberOfCurves(), 0);
}

// What lies within the resolution of a border is on it, whichever side it is on.
TEST(CurvesOnSurfaces, RunsAlongBorders) {
  TestModel model;
  VekGeoFactory* const factory = model.factory;
  const double half = 0.5 * factory->GetResolution(), size = 100;
  VekSurface* const plane = factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  plane->SetLimits(VekSurLimits(plane->CreateParam(0, 0), plane->CreateParam(size, size)));
  for (const auto& [name, surface] : {std::pair{"plane", plane},
                                      {"sheet", MakeSheet(factory, size, size)},
                                      {"sheet with knots from 0 to 1", MakeSheet(factory, size, 1)}})
    for (const double height : {0., 9.})
      for (const bool isHigh : {false, true}) {
        VekMathPoint onBorder;
        for (const double offset : {0., 1e-9, -1e-9, half, -half, 3 * half}) {
          SCOPED_TRACE(testing::Message() << name << " " << offset << " " << height << " " << isHigh);
          const double x = isHigh ? size + offset : -offset;  // positive: outside
          VekCurve* const line = factory->CreateLine(VekMathPoint(x, 10, height), VekMathPoint(x, 80, height));
          VekProjectionCrvSurGen op(factory, model.newest, line, surface);
          op.Run();
          EXPECT_EQ(op.GetNumberOfPoints(), 0);
          ASSERT_EQ(op.GetNumberOfCurves(), offset > 2 * half ? 0 : 1);
          if (!op.NextCurve()) continue;
          EXPECT_TRUE(op.IsComplete());
          VekPCurve* const image = op.GetPCurve();
          ASSERT_TRUE(image);
          VekSurLimits range;
          image->GetBoxUV(image->GetLimits(), range);
          EXPECT_TRUE(surface->GetLimits().IsContaining(range, 1e-9));
          const std::vector<VekMathPoint> images = GetImages(op, line, 30);
          ASSERT_EQ(images.size(), 1u);
          if (offset == 0) onBorder = images[0];
          EXPECT_LT(images[0].DistanceTo(onBorder), 2 * half);
        }
      }

  // A line that goes over a border within the resolution, and a circle beside the end of a whole cylinder, are covered
  // once; a line that crosses the border is cut there.
  const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  const struct {
    VekCurve* curve;
    VekSurface* surface;
    double share;
  } cases[] = {{factory->CreateLine(VekMathPoint(-half, 10, 0), VekMathPoint(half, 80, 0)), plane, 1},
               {factory->CreateCircle(10, VekMathPlane(VekMathPoint(0, 0, -half), VekMathVector(0, 0, 1))),
                factory->CreateCylinder(axis, 10, 0, 50, 0, 2 * std::acos(-1.0)), 1},
               {factory->CreateLine(VekMathPoint(-1, 10, 0), VekMathPoint(1, 80, 0)), plane, 0.5}};
  for (const auto& c : cases) {
    VekProjectionCrvSurGen op(factory, model.newest, c.curve, c.surface);
    op.SetClosestProjection();
    op.Run();
    double covered = 0;
    VekCrvLimits part;
    while (op.NextCurve()) op.GetLimitsOnCurve(part), covered += part.GetHighParam() - part.GetLowParam();
    const VekCrvLimits whole = c.curve->GetLimits();
    EXPECT_NEAR(covered / (whole.GetHighParam() - whole.GetLowParam()), c.share, 1e-6);
  }
}

// The border of a rectangle is the image of a line above it, however the rectangle is turned.
TEST(CurvesOnSurfaces, RunsAlongBordersOfTurnedFaces) {
  TestModel model;
  for (int turn = 0; turn < 20; ++turn) {
    const double a = 0.7 * turn, b = 1.1 * turn;
    const VekMathVector x(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), -std::sin(b)),
        y(-std::sin(a), std::cos(a), 0), z = x ^ y;
    const VekMathPoint corner(3.7, 0, 0);
    VekSurface* const face = model.factory->CreatePlane(VekMathPlane(corner, x, y));
    face->SetLimits(VekSurLimits(0, 0, 40, 20, face->GetParamReference()));
    VekCurve* const line = model.factory->CreateLine(corner + 5 * z - 10 * x, corner + 5 * z + 50 * x);
    VekProjectionCrvSurGen op(model.factory, model.newest, line, face);
    op.Run();
    ASSERT_EQ(op.GetNumberOfCurves(), 1) << turn;
    op.NextCurve();
    VekCrvLimits part;
    op.GetLimitsOnCurve(part);
    EXPECT_NEAR(part.GetHighParam() - part.GetLowParam(), 40, 0.01) << turn;
  }
}

// An edge in the plane in which a boss ends, up to what it was approximated by: its feet lie on the rim, near and far.
TEST(CurvesOnSurfaces, EdgesBesideARimHaveAllFeetOnIt) {
  TestModel model;
  constexpr double kRadius = 10;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const VekMathPoint axis(kRadius, 0, 0);
  VekSurface* const boss = model.factory->CreateCylinder(VekMathAxis(axis, x, y, z), kRadius, -20, 0, 0, Vek2PI);
  constexpr int kPoints = 41;
  VekMathSetOfPointsND places(3);
  for (int i = 0; i < kPoints; ++i) {
    const double angle = Vek2PI * i / (kPoints - 1),
                 place[] = {7 * std::cos(angle), 5 * std::sin(angle), 1e-5 * std::sin(3 * i)};
    places.AddPoint(place);
  }
  VekCurve* const edge = model.factory->CreateSpline(places);
  const double whole = edge->GetLimits().GetHighParam() - edge->GetLimits().GetLowParam();
  for (const bool isClosest : {false, true}) {
    VekProjectionCrvSurGen op(model.factory, model.newest, edge, boss);
    if (isClosest) op.SetClosestProjection();
    op.Run();
    double covered = 0, farthest = 0;
    while (op.NextCurve()) {
      VekCrvLimits part;
      op.GetLimitsOnCurve(part);
      covered += part.GetHighParam() - part.GetLowParam();
      for (const double share : {0.2, 0.5, 0.8}) {
        VekCrvParam at, on;
        at.SetParam(share, part);
        op.GetMappingParam(at, on);
        const VekMathPoint place = edge->EvalPoint(at), foot = op.GetPCurve()->EvalPoint(on);
        farthest = std::max(farthest, place.DistanceTo(foot) - std::fabs(place.DistanceTo(axis) - kRadius));
      }
    }
    EXPECT_NEAR(covered, (isClosest ? 1 : 2) * whole, 1e-3);
    EXPECT_EQ(farthest < model.factory->GetResolution(), isClosest);
  }
}

// A rim that was approximated sways over the border by a hundredth of the resolution, a large one by more than half of
// it. Its image is the border.
TEST(CurvesOnSurfaces, ApproximatedBordersHaveOneImage) {
  TestModel model;
  for (const double radius : {5., 46.}) {
    const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
    VekSurface* const cone = model.factory->CreateCone(axis, radius, VekPI / 4, 0, Vek2PI, -4, 0);
    constexpr int kPoints = 41;
    VekMathSetOfPointsND places(3);
    for (int i = 0; i < kPoints; ++i) {
      const double angle = Vek2PI * i / (kPoints - 1),
                   place[] = {radius * std::cos(angle), radius * std::sin(angle), 0};
      places.AddPoint(place);
    }
    VekCurve* const rim = model.factory->CreateSpline(places);
    VekProjectionCrvSurGen op(model.factory, model.newest, rim, cone);
    op.SetMaxDistance(0.01);
    op.Run();
    ASSERT_EQ(op.GetNumberOfCurves(), 1) << radius;
    op.NextCurve();
    EXPECT_TRUE(op.IsComplete());
  }
}

// Where the flare of a hub ends in its disc, a file puts the poles to either side by a hair. The image of a circle
// above that line is one of the whole circle, cut at the seam alone.
TEST(CurvesOnSurfaces, CirclesAboveATangentLineHaveOneImage) {
  const double w = std::sqrt(0.5), turn = 0.7;
  const double profile[][3] = {{25, 65, 1}, {25, 0, w}, {90, 0, 1}, {127.5, 0, 1}, {165, 0, 1}};  // across, up, weight
  const VekMathVector x(std::cos(turn), 0, std::sin(turn)), y(0, 1, 0), z = x ^ y;
  const VekMathPoint centre(5200, -3100, 700);
  for (const double seam : {1., 1.5, 2., 2.5}) {
    TestModel model;
    VekMathGridOfPoints poles(9, 5);
    std::vector<double> weights;
    for (int j = 0; j < 5; ++j)
      for (int i = 0; i < 9; ++i) {
        const double angle = seam + i * VekPI / 4, radius = profile[j][0] * (i % 2 ? 1 / w : 1);
        const VekMathPoint pole =
            centre + radius * std::cos(angle) * x + radius * std::sin(angle) * y + profile[j][1] * z;
        poles(i, j) = VekMathPoint(std::round(pole[0] * 1e4) / 1e4, std::round(pole[1] * 1e4) / 1e4,
                                   std::round(pole[2] * 1e4) / 1e4);
        weights.push_back(profile[j][2] * (i % 2 ? w : 1));
      }
    VekSurface* const hub = model.factory->CreateNurbsSurface(MakeKnots(2, {0, 0.25, 0.5, 0.75, 1}, {2, 2, 2}),
                                                              MakeKnots(2, {0, 0.6, 1}, {2}), 1, poles, weights.data());
    VekCurve* const circle = model.factory->CreateCircle(90, VekMathPlane(centre + 120 * z, x, y), seam, seam + Vek2PI);
    const VekMathDirection down(z);
    const std::unique_ptr<VekProjectionCrvSur> op(
        VekCreateProjection(model.factory, model.newest, circle, nullptr, hub, nullptr, &down, VekSkillRunNow));
    ASSERT_EQ(op->GetNumberOfCurves(), 1) << seam;
    op->NextCurve();
    EXPECT_TRUE(op->IsComplete());
  }
}

// A ring has the same images at the foot of a curved wall as in its middle, also where these jump to another part of
// the border: at a fold of the feet, or at a centre of curvature.
TEST(CurvesOnSurfaces, RingsAtTheFootOfAWall) {
  TestModel model;
  VekMathSetOfPointsND points(3);
  for (int i = 0; i <= 4; ++i) {
    const double point[3] = {25. * i, 40 + 25 * std::sin(1.5 * i), 0};
    points.AddPoint(point);
  }
  const VekMathVector x(1, 0, 0), y(0, 1, 0);
  VekCurve* const oval = model.factory->CreateEllipse(40, 20, VekMathPlane(VekMathPoint(50, 40, 0), x, y), 0, Vek2PI);
  const struct {
    VekCurve* foot;
    double at, radius;
  } cases[] = {{model.factory->CreateSpline(points), 50, 30},
               {oval, 30, 10},
               {oval, 50, 20},   // its images cross
               {oval, 0, 100}};  // a winding road: its feet leave out short stretches
  const auto draw = [&](double at, double radius, double height) -> VekCurve* {
    if (at > 0) return model.factory->CreateCircle(radius, VekMathPlane(VekMathPoint(at, 40, height), x, y));
    VekMathSetOfPointsND places(3);
    for (int i = 0; i <= 35; ++i) {
      const double t = i / 35.,
                   place[3] = {radius * t, 40 + 2.097 * std::sin(2.6705 * t) + 2.8237 * std::sin(72.6214 * t), height};
      places.AddPoint(place);
    }
    return model.factory->CreateSpline(places);
  };
  for (const auto& [foot, at, radius] : cases) {
    VekSurface* const wall =
        model.factory->CreateTabulatedCylinder(foot, foot->GetLimits(), VekMathDirection(0, 0, 1), 0, 60);
    double lengths[2] = {};
    for (const bool isAtFoot : {false, true}) {
      VekProjectionCrvSurGen op(model.factory, model.newest, draw(at, radius, isAtFoot ? 0 : 30), wall);
      op.Run();
      while (op.NextCurve()) {
        const VekPCurve* const image = op.GetPCurve();
        ASSERT_TRUE(image) << radius;
        constexpr int kSteps = 2000;
        VekMathPoint before;
        for (int i = 0; i <= kSteps; ++i) {
          VekCrvParam place;
          place.SetParam(i / double{kSteps}, image->GetLimits());
          const VekMathPoint next = image->EvalPoint(place);
          if (i > 0) lengths[isAtFoot] += before.DistanceTo(next);
          before = next;
        }
      }
    }
    EXPECT_NEAR(lengths[1], lengths[0], 0.01) << radius;
  }
}

// A winding road that passes a round tower: its feet turn back and forth on the circle at the tower's foot.
TEST(CurvesOnSurfaces, ImagesOnABorderAreMappedWhereTheyTurnBack) {
  TestModel model;
  VekMathSetOfPointsND points(3);
  constexpr int kPoints = 101;
  for (int i = 0; i < kPoints; ++i) {
    const double t = i / (kPoints - 1.);
    const double point[3] = {100 * t - 30, 25 * std::sin(12 * t) + 3 * std::sin(90 * t), 0};
    points.AddPoint(point);
  }
  VekCurve* const road = model.factory->CreateSpline(points);
  VekSurface* const tower = model.factory->CreateCylinder(VekMathAxis(), 20, 0, 60, 0, Vek2PI);
  VekProjectionCrvSurGen op(model.factory, model.newest, road, tower);
  op.Run();
  EXPECT_GT(op.GetNumberOfCurves(), 0);
  while (op.NextCurve()) {
    const VekPCurve* const image = op.GetPCurve();
    VekCrvLimits part;
    op.GetLimitsOnCurve(part);
    double worst = 0;
    for (int i = 0; i <= 1000; ++i) {
      VekCrvParam at, on;
      at.SetParam(i / 1000., part);
      op.GetMappingParam(at, on);
      const VekMathVector place = road->EvalPoint(at) - VekMathPoint(), foot = image->EvalPoint(on) - VekMathPoint();
      if (place.Norm() > 1) worst = std::max(worst, (place ^ foot).Norm() / place.Norm());
    }
    EXPECT_LE(worst, 2 * model.factory->GetResolution()) << part.GetLowParam();
  }
}

// A line that comes onto a face where it has its border, and an arc that begins on an axis: all round there are feet of
// its first place, and but one leads on. Rounding far from the origin changes nothing.
TEST(CurvesOnSurfaces, BeginWhereRoundingDecides) {
  TestModel model;
  for (int turn = 0; turn < 20; ++turn) {
    const double a = 0.7 * turn, b = 1.1 * turn;
    const VekMathVector x(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), -std::sin(b)),
        y(-std::sin(a), std::cos(a), 0), z = x ^ y;
    const VekMathPoint origin(3.7 * turn, -8.3 * turn, 5.9 * turn), far(1e4, -2e4, 0);
    const struct {
      VekCurve* curve;
      VekSurface* surface;
      double length;
    } cases[] = {
        {model.factory->CreateLine(far + 5 * x - 5 * z, far + 5 * x + 15 * z),
         model.factory->CreateCone(VekMathAxis(far, x, y, z), 10, VekPI / 4, 0, VekPIBY2, 0, 15), 10 * std::sqrt(0.5)},
        {model.factory->CreateCircle(5, VekMathPlane(origin - 5 * y, y, -x), 0, 1.5 * VekPI),
         model.factory->CreateCylinder(VekMathAxis(origin, -y, x, z), 10, -10, 10, 0, VekPI), 7.5 * VekPI},
        {model.factory->CreateCircle(5, VekMathPlane(far + 10 * y - 5 * z, x, z), VekPIBY2, 1.5 * VekPI),
         model.factory->CreateTorus(VekMathAxis(far, x, y, z), 10, 0, Vek2PI, 5, 0, Vek2PI), 40.008},
        // its feet run along both borders
        {model.factory->CreateCircle(5, VekMathPlane(far + 5 * x, x, z), -VekPI, 0),
         model.factory->CreateCylinder(VekMathAxis(far, x, y, z), 10, -10, 10, 0, VekPI), 20}};
    for (const auto& c : cases) {
      VekProjectionCrvSurGen op(model.factory, model.newest, c.curve, c.surface);
      op.Run();
      double length = 0;
      while (op.NextCurve()) {
        const VekPCurve* const image = op.GetPCurve();
        VekCrvParam at;
        VekMathPoint before = image->EvalPoint(image->GetLimits().GetLow());
        for (int i = 1; i <= 64; ++i) {
          at.SetParam(i / 64., image->GetLimits());
          const VekMathPoint next = image->EvalPoint(at);
          length += next.DistanceTo(before), before = next;
        }
      }
      EXPECT_NEAR(length, c.length, 0.01) << turn << " " << c.surface->IsA();
    }
  }
}

// A line along the axis of a sphere stands upright on both poles.
TEST(CurvesOnSurfaces, CurvesOverPoles) {
  TestModel model;
  const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  VekSurface* const sphere = model.factory->CreateSphere(axis, 10);
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(0, 0, 8), VekMathPoint(0, 0, 20));
  for (const bool isNear : {false, true}) {
    VekProjectionCrvSurGen op(model.factory, model.newest, line, sphere);
    if (isNear) op.SetMaxDistance(0.01);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), 0);
    ASSERT_EQ(op.GetNumberOfPoints(), isNear ? 1 : 2);
    while (op.NextPoint()) {
      EXPECT_TRUE(op.IsComplete());
      const VekMathPoint place = op.GetCartesianPoint()->GetMathPoint();
      EXPECT_LT(place.DistanceTo(VekMathPoint(0, 0, place[2] > 0 ? 10 : -10)), 1e-6);
      EXPECT_TRUE(!isNear || place[2] > 0);
    }
  }
}

// Limits of 1e12 stand for "endless". What they add to a curve is far from the surface, or another turn.
TEST(CurvesOnSurfaces, CurvesWithHugeLimitsAreProjectedAtOnce) {
  TestModel model;
  VekSurface* const cylinder = model.factory->CreateCylinder(VekMathAxis(), 20, -50, 50, 0, Vek2PI);
  VekMathSetOfPointsND points(3);
  for (int i = 0; i < 12; ++i) {
    const double place[3] = {10. * i, 20 * std::sin(i), 5 * std::cos(2 * i)};
    points.AddPoint(place);
  }
  VekSurface* const cone = model.factory->CreateCone(VekMathAxis(), 0, 0.5, 0, Vek2PI, 0, 9e5);
  const VekMathPlane beside(VekMathPoint(5, 0, 32), VekMathVector(0, 0, 1));
  const struct {
    VekCurve* curve;
    VekSurface* surface;
    int images;  // as within limits of 1000; -1: not compared
  } cases[] = {{model.factory->CreateSpline(points), cylinder, -1},
               {model.factory->CreateLine(VekMathPoint(0, 3, 0), VekMathPoint(100, 0, 0)), cylinder, 3},
               {model.factory->CreateCircle(50, VekMathPlane()), cylinder, 3},
               {model.factory->CreateCircle(15, beside), cone, 3}};
  for (const auto& [curve, surface, images] : cases) {
    VekProjectionCrvSurGen op(model.factory, model.newest, surface, surface->GetLimits(), curve,
                              VekCrvLimits(-1e12, 1e12, curve->GetParamReference()), nullptr);
    EXPECT_LT(TimeOf([&] { op.Run(); }), 5) << curve->GetType();
    if (images >= 0) {
      EXPECT_EQ(op.GetNumberOfCurves(), images) << curve->GetType();
    }
  }
}

// However many arcs the curve and the profile of a turned surface have, no image is left out.
TEST(CurvesOnSurfaces, ManyArcsOnManyPatchesKeepAllImages) {
  TestModel model;
  const auto makeSpline = [&](int arcs, auto eval) {
    VekMathSetOfPointsND points(3);
    for (int i = 0; i <= arcs; ++i) {
      const VekMathPoint place = eval(i / double(arcs));
      const double x[3] = {place[0], place[1], place[2]};
      points.AddPoint(x);
    }
    return model.factory->CreateSpline(points);
  };
  VekCurve* const profile =
      makeSpline(500, [](double t) { return VekMathPoint(10 + 3 * std::sin(9 * t), 0, 40 * t - 15); });
  VekSurface* const surface =
      model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  for (const int arcs : {20, 1000}) {
    VekCurve* const curve =
        makeSpline(arcs, [](double t) { return VekMathPoint(50 * t - 25, 18 + 4 * std::sin(5 * t), 3 + 6 * t); });
    VekProjectionCrvSurGen op(model.factory, model.newest, curve, surface);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), 9) << arcs;
  }
}

// A strip of many patches is no endless surface, whose pieces may be much longer than wide: on such pieces a wave that
// goes on and off it took 30 times as long as on a strip of 1,000 patches.
TEST(CurvesOnSurfaces, WavesAreQuicklyProjectedOnLongStrips) {
  const auto measure = [](int patches) {
    TestModel model;
    VekMathSetOfPointsND points(3);
    VekMathGridOfPoints poles(patches + 1, 2);
    std::vector<double> knots;
    for (int i = 0; i <= patches; ++i) {
      const double x[] = {10. * i, i % 2 ? 4. : -4., 9};
      points.AddPoint(x), knots.push_back(x[0]);
      for (const int j : {0, 1}) poles(i, j) = VekMathPoint(x[0], 20 * j, 0);
    }
    VekSurface* const strip =
        model.factory->CreateNurbsSurface(MakeKnots(1, knots), MakeKnots(1, {0, 20}), 0, poles, nullptr);
    const VekMathDirection down(0, 0, -1);
    VekCurve* const wave = model.factory->CreateSpline(points);
    VekProjectionCrvSurGen op(model.factory, model.newest, strip, strip->GetLimits(), wave, wave->GetLimits(), &down);
    const double time = TimeOf([&] { op.Run(); });
    EXPECT_EQ(op.GetNumberOfCurves(), patches / 2);
    return time;
  };
  EXPECT_TRUE(GrowsWithin(8, measure, 1000, 2500));
}

// A spline through places on the rim of a surface winds about it, so closely that some images are hardly off the
// border.
TEST(CurvesOnSurfaces, RimsThatWindAboutABorderHaveAllTheirCurves) {
  constexpr double kSize = 200;
  constexpr int kPlaces = 60;
  TestModel model;
  const auto eval = [](double t, double side, double up) {
    const double y = 22 * std::sin(5 * t) + 5 * std::sin(13 * t),
                 slope = (110 * std::cos(5 * t) + 65 * std::cos(13 * t)) / 100, length = std::hypot(1, slope);
    return VekMathPoint((100 * t - 50 - side * slope / length) * kSize, (y + side / length) * kSize,
                        (up + 3 * std::sin(4 * t)) * kSize);
  };
  VekMathSetOfPointsND places(3);
  for (int i = 0; i <= kPlaces; ++i) {
    const VekMathPoint place = eval(i / double(kPlaces), 3, 1);
    const double x[3] = {place[0], place[1], place[2]};
    places.AddPoint(x);
  }
  VekCurve* const rim = model.factory->CreateSpline(places);
  VekSurface* const road = MakeSplineSurface(
      model.factory, [&](double u, double v) { return eval(u, 6 * v - 3, 0.5 + 0.3 * v); }, 140 * kSize, 6 * kSize,
      kPlaces, 5);
  const VekMathDirection up(0, 0, 1);
  VekProjectionCrvSurGen op(model.factory, model.newest, road, road->GetLimits(), rim, rim->GetLimits(), &up);
  op.Run();
  EXPECT_GT(op.GetNumberOfCurves(), 1);
  for (int i = 0; op.NextCurve(); ++i) EXPECT_TRUE(op.GetPCurve()) << i;
}

// The common edge of a row of faces, drawn as one spline, winds about the border of each by hardly the resolution.
TEST(CurvesOnSurfaces, EdgesOfNeighboursHaveShortImages) {
  TestModel model;
  const auto eval = [](double u, double v) {
    return VekMathPoint(100 * u, 40 * v + 10 * std::sin(4 * u), 8 * std::cos(4 * u) + 20 * v * v);
  };
  const auto evalBelow = [&](double u, double v) { return eval(u, v - 1); };
  VekSurface* const faces[] = {MakeSplineSurface(model.factory, eval, 80, 50, 20, 10),
                               MakeSplineSurface(model.factory, evalBelow, 100, 50, 20, 10)};
  for (const int places : {12, 16, 24, 28, 30}) {
    VekMathSetOfPointsND points(3);
    for (int i = 0; i <= places; ++i) {
      const VekMathPoint place = eval(3. * i / places - 1, 0);
      const double x[3] = {place[0], place[1], place[2]};
      points.AddPoint(x);
    }
    for (VekSurface* const face : faces) {
      VekProjectionCrvSurGen op(model.factory, model.newest, model.factory->CreateSpline(points), face);
      op.Run();
      EXPECT_GT(op.GetNumberOfCurves(), 0) << places;
      while (op.NextCurve()) {
        const VekPCurve* const image = op.GetPCurve();
        ASSERT_TRUE(image) << places;
        EXPECT_LE(image->GetNumberOfArcs(), places) << places;  // not thousands
      }
    }
  }
}

// A line that crosses the axis of a cylinder has one foot on either side, also where it misses the axis by a rounding.
TEST(CurvesOnSurfaces, LinesAcrossAnAxisHaveTwoFeet) {
  TestModel model;
  VekSurface* const cylinder = model.factory->CreateCylinder(VekMathAxis(), 10, 0, 30, 0, Vek2PI);
  for (const double beside : {0., 1e-15, -1e-15, 1e-6}) {
    VekCurve* const line = model.factory->CreateLine(VekMathPoint(-20, beside, 25), VekMathPoint(20, beside, 25));
    VekProjectionCrvSurGen op(model.factory, model.newest, line, cylinder);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), 0) << beside;
    EXPECT_EQ(op.GetNumberOfPoints(), 2) << beside;
    while (op.NextPoint()) EXPECT_TRUE(op.IsComplete()) << beside;
  }
}

// On the axis there are feet all round: the images begin where they lead from inside.
TEST(CurvesOnSurfaces, StraightSplinesFromAnAxisHaveStraightImages) {
  const VekMathPoint origin(10, -20, 30);
  const VekMathVector x(0, 0, 1), y(1, 0, 0), z(0, 1, 0);
  constexpr int kDirections = 24, kSteps = 100;
  for (const double radius : {1., 2.})
    for (int i = 0; i < kDirections; ++i) {
      TestModel model;
      VekSurface* const cylinder =
          model.factory->CreateCylinder(VekMathAxis(origin, x, y, z), radius, -9, 9, 0, Vek2PI);
      const double angle = i * Vek2PI / kDirections;
      const VekMathVector out = x * std::cos(angle) + y * std::sin(angle), across = z ^ out;
      VekMathSetOfPoints poles(2);
      poles.Set(0, origin + z), poles.Set(1, origin + out * 5 + z * 4);
      VekCurve* const spline = model.factory->CreateNurbsCurve(MakeKnots(1, {0, 1}), 0, poles, nullptr);
      VekProjectionCrvSurGen op(model.factory, model.newest, spline, cylinder);
      op.Run();
      EXPECT_EQ(op.GetNumberOfCurves(), 2);
      double beside = 0;
      while (op.NextCurve()) {
        const VekPCurve* const image = op.GetPCurve();
        VekCrvParam at;
        for (int k = 0; k <= kSteps; ++k) {
          at.SetParam(static_cast<double>(k) / kSteps, image->GetLimits());
          beside = std::max(beside, std::fabs((image->EvalPoint(at) - origin) * across));
        }
      }
      EXPECT_LT(beside, model.factory->GetResolution()) << radius << " " << i;
    }
}

// A circle that crosses the axis of a tube has two feet everywhere else, also on a free-form copy of the tube: there
// two branches cross, and a march may go on in either.
TEST(CurvesOnSurfaces, BranchesThatCrossComeOnce) {
  for (const PartFaces::Kind kind : {PartFaces::kOwn, PartFaces::kNurbs, PartFaces::kNurbsFrom0To1})
    for (const bool isTurned : {false, true}) {
      TestModel model;
      PartFaces faces(model.factory, 1, isTurned, kind), own(model.factory, 1, isTurned, PartFaces::kOwn);
      const VekMathVector x(1, 0, 0), z(0, 0, 1);
      faces.AddRound("tube", -20 * x, x, z, 5, 5, 40);
      own.AddRound("other", -10 * z, z, VekMathVector(0, 1, 0), 5, 5, 20);
      VekSurface *const tube = faces["tube"].surface, *const other = own["other"].surface;
      double low[2], high[2];
      other->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
      const double middle = std::midpoint(low[1], high[1]);
      VekCurve* const circle =
          model.factory->CreatePLine(other->CreateParam(low[0], middle), other->CreateParam(high[0], middle), other);
      VekProjectionCrvSurGen op(model.factory, model.newest, circle, tube);
      op.Run();
      for (const double share : {0.07, 0.31, 0.46, 0.69, 0.92})
        EXPECT_EQ(GetImages(op, circle, share * 10 * VekPI).size(), 2U) << kind << isTurned << " " << share;
      // On the axis an image turns back, and is cut there.
      VekCrvLimits part;
      for (op.BeginningCurve(); kind == PartFaces::kOwn && op.NextCurve();) {
        op.GetLimitsOnCurve(part);
        for (const double end : {part.GetLowParam(), part.GetHighParam()}) {
          const double quarters = end / (2.5 * VekPI);
          EXPECT_NEAR(quarters, std::round(quarters), 1e-5) << isTurned;
        }
      }
    }
}

// Along a direction in which a circle begins, its image begins where it touches the surface.
TEST(CurvesOnSurfaces, PlacesBesideATouchingStartAreMapped) {
  TestModel model;
  for (int turn = 0; turn < 8; ++turn) {
    const double a = 0.7 * turn, b = 1.1 * turn;
    const VekMathVector x(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), -std::sin(b)),
        y(-std::sin(a), std::cos(a), 0), z = x ^ y;
    const VekMathDirection along(z);
    VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(VekMathPoint(), y, z, x), 5);
    VekCurve* const circle = model.factory->CreateCircle(5, VekMathPlane(VekMathPoint(), y, z));
    VekProjectionCrvSurGen op(model.factory, model.newest, ball, ball->GetLimits(), circle, circle->GetLimits(),
                              &along);
    op.Run();
    int images = 0;
    while (op.NextCurve()) {
      VekCrvLimits part;
      op.GetLimitsOnCurve(part);
      for (const double share : {0.01, 0.02, 0.98}) {
        VekCrvParam at, on;
        at.SetParam(share, part);
        op.GetMappingParam(at, on);
        EXPECT_LT(((op.GetPCurve()->EvalPoint(on) - circle->EvalPoint(at)) ^ z).Norm(), 1e-3) << turn << " " << share;
        ++images;
      }
    }
    EXPECT_GE(images, 6) << turn;
  }
}

// A line through the centre of a ring, in its plane, stands upright on four places. It passes centres of curvature,
// where rounding may lead aside.
TEST(CurvesOnSurfaces, UprightLinesHaveSingleFeet) {
  TestModel model;
  for (const int turn : {167, 234, 1081}) {
    const double a = 0.7 * turn, b = 1.1 * turn;
    const VekMathVector x(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), -std::sin(b)),
        y(-std::sin(a), std::cos(a), 0), z = x ^ y;
    const VekMathPoint o(3.7 * turn, -8.3 * turn, 5.9 * turn);
    VekSurface* const ring =
        model.factory->CreateTorus(VekMathAxis(o, x, y, z), 15, 0, Vek2PI, 3 + turn % 9, 0, Vek2PI);
    const double angle = turn % 12 * VekPI / 6;
    const VekMathVector along = std::cos(angle) * x + std::sin(angle) * y;
    VekProjectionCrvSurGen op(model.factory, model.newest,
                              model.factory->CreateLine(o - (turn % 30) * along, o + (1 + turn % 17) * along), ring);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), 0) << turn;
    EXPECT_EQ(op.GetNumberOfPoints(), 4) << turn;
  }
}

// The short arcs of a line that leans by a degree have images of a thousandth: together they are one curve.
TEST(CurvesOnSurfaces, LeaningLinesOfShortArcsHaveOneImage) {
  TestModel model;
  VekSurface* const pipe = model.factory->CreateCylinder(VekMathAxis(), 20, -50, 50, -2, 2);
  VekMathSetOfPointsND places(3);
  for (int i = 0; i <= 400; ++i) {
    const double place[3] = {22 + 0.05 * i, 0, 0.05 * i * std::tan(VekPI / 180)};
    places.AddPoint(place);
  }
  VekProjectionCrvSurGen op(model.factory, model.newest, model.factory->CreateSpline(places), pipe);
  op.SetClosestProjection();
  op.Run();
  EXPECT_EQ(op.GetNumberOfCurves(), 1);
  EXPECT_EQ(op.GetNumberOfPoints(), 0);
}

// Of stretches with one foot each, too, only the nearest is kept, as far as it is that.
TEST(CurvesOnSurfaces, ClosestOfSingleFeet) {
  TestModel model;
  VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(), 10);
  VekSurface* const ring = model.factory->CreateTorus(VekMathAxis(), 12, 0, Vek2PI, 4, 0, Vek2PI);
  const struct {
    VekMathPoint from, to;
    VekSurface* surface;
    std::vector<VekMathPoint> feet;
  } cases[] = {{{0, 0, 3}, {0, 0, 9}, ball, {{0, 0, 10}}},
               {{-20, 0, 0}, {20, 0, 0}, ball, {{-10, 0, 0}, {10, 0, 0}}},
               {{0, 12, -20}, {0, 12, 20}, ring, {{0, 12, -4}, {0, 12, 4}}}};  // the far side has images with a length
  for (const auto& c : cases) {
    VekCurve* const line = model.factory->CreateLine(c.from, c.to);
    VekProjectionCrvSurGen op(model.factory, model.newest, line, c.surface);
    op.SetClosestProjection();
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), 0);
    ASSERT_EQ(op.GetNumberOfPoints(), static_cast<int>(c.feet.size()));
    const double share = line->GetLimits().GetHighParam() / static_cast<double>(c.feet.size());
    for (size_t i = 0; op.NextPoint(); ++i) {
      EXPECT_LT(op.GetCartesianPoint()->GetMathPoint().DistanceTo(c.feet[i]), 1e-6);
      VekCrvParam low, high;
      op.GetLimitsOnCurve(low, high);
      EXPECT_NEAR(low.GetParam(), share * static_cast<double>(i), 1e-3);
      EXPECT_NEAR(high.GetParam(), share * static_cast<double>(i + 1), 1e-3);
    }
  }
}

// Images end beside a pole and go on behind it. The gap belongs to no other image, however far away.
TEST(CurvesOnSurfaces, ClosestAcrossAPole) {
  TestModel model;
  const VekMathDirection light(-1, 0, -1);
  VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(), 10);
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(1, -4, 11), VekMathPoint(1, 4, 11));
  VekProjectionCrvSurGen op(model.factory, model.newest, ball, ball->GetLimits(), line, line->GetLimits(), &light);
  op.SetClosestProjection();
  op.Run();
  EXPECT_GT(op.GetNumberOfCurves(), 0);
  while (op.NextCurve()) EXPECT_GT(op.GetPCurve()->EvalPoint(op.GetPCurve()->GetStartLimit()).GetZ(), 5);
}

// Many feet compete all along a line: each of them is the nearest one as far as halfway to its neighbours.
TEST(CurvesOnSurfaces, ClosestOfManyFeet) {
  TestModel model;
  VekSurface* const plane = model.factory->CreatePlane(VekMathPlane());
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(0, 0, 5), VekMathPoint(100, 0, 5));
  const VekSurLimits area(-200, -200, 200, 200, plane->GetParamReference());
  const VekProjectionPair pair(model.factory, model.newest, line, line->GetLimits(), plane, area, nullptr);
  const double low = line->GetLimits().GetLowParam(), high = line->GetLimits().GetHighParam();
  constexpr int kFeet = 20;
  std::vector<VekProjectionStand> stands;
  for (int i = 0; i < kFeet; ++i) stands.push_back({{100 * (i + 0.5) / kFeet, 0}, low, high});
  EXPECT_TRUE(VekKeepClosest(pair, {}, stands).empty());
  ASSERT_EQ(stands.size(), kFeet);
  for (int i = 0; i < kFeet; ++i) {
    EXPECT_NEAR(stands[i].low, std::lerp(low, high, static_cast<double>(i) / kFeet), 1e-6);
    EXPECT_NEAR(stands[i].high, std::lerp(low, high, (i + 1.) / kFeet), 1e-6);
  }
}

// On an axis, or along a direction that runs along the surface, places fill regions, which are no image of the curve.
// What else the curve has is found at once. What lies on the surface is its own image along such a direction.
TEST(CurvesOnSurfaces, RegionsOfFeetAreLeftOut) {
  TestModel model;
  VekGeoFactory* const f = model.factory;
  for (const double turn : {0., 0.7}) {
    const VekMathVector x(std::cos(turn), 0, -std::sin(turn)), y(0, 1, 0), z = x ^ y;
    const VekMathPoint o;
    const VekMathAxis axis(o, x, y, z);
    const VekMathDirection up(z);
    VekSurface* const ball = f->CreateSphere(axis, 10);
    VekCurve* const onAxis = f->CreateLine(o + 3 * z, o + 9 * z);
    VekCurve* const circle = f->CreateCircle(10, VekMathPlane(o, x, y));
    VekPlane* const wall = f->CreatePlane(VekMathPlane(o, x, z));
    wall->SetLimits(VekSurLimits(-20, -20, 20, 20, wall->GetParamReference()));
    const struct {
      VekCurve* curve;
      VekSurface* surface;
      const VekMathDirection* direction;
      int points, curves = 0;
    } cases[] = {
        {f->CreateLine(o - 20 * x, o + 20 * x), ball, nullptr, 2},  // the ends of a diameter
        {f->CreateLine(o - 20 * x - 9 * z, o + 20 * x + 9 * z), ball, nullptr, 2},
        {onAxis, f->CreateCylinder(axis, 10, -50, 50, 0, Vek2PI), nullptr, 0},
        {f->CreateLine(o + 1e-4 * x, o + 1e-4 * x + 9 * z),  // by far less than the resolution beside it
         f->CreateCylinder(axis, 10, -50, 50, 0, Vek2PI), nullptr, 0},
        {onAxis, f->CreateCone(axis, 10, VekPI / 4, 0, Vek2PI, -5, 5), nullptr, 0},
        {onAxis, f->CreateTorus(axis, 12, 0, Vek2PI, 4, 0, Vek2PI), nullptr, 0},
        {circle, f->CreateCylinder(axis, 10, 0, 30, 0, Vek2PI), &up, 0, 1},
        {circle, ball, &up, 0, 1},
        {f->CreateLine(o - 10 * x, o + 10 * x), wall, &up, 0, 1},
        {f->CreateLine(o - 10 * z, o + 10 * z), wall, &up, 0},
        {f->CreateLine(o + 10 * x - 10 * z, o + 10 * x + 10 * z), ball, &up, 0},
    };
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << "case " << &c - cases << ", turned by " << turn);
      VekProjectionCrvSurGen op(f, model.newest, c.surface, c.surface->GetLimits(), c.curve, c.curve->GetLimits(),
                                c.direction);
      op.Run();
      EXPECT_EQ(op.GetNumberOfCurves(), c.curves);
      EXPECT_EQ(op.GetNumberOfPoints(), c.points);
      while (op.NextPoint()) EXPECT_TRUE(op.IsComplete());
      op.BeginningPoint();
      while (op.NextCurve()) EXPECT_TRUE(op.IsCompletelyOnSurface());
    }
  }
}

TEST(CurvesOnSurfaces, LimitsWiderThanTheSurfaceMeanTheWhole) {
  TestModel model;
  VekSurface* const cylinder = model.factory->CreateCylinder(VekMathAxis(), 10, -50, 50, 0, Vek2PI);
  const VekSurLimits endless(-1e6, -1e6, 1e6, 1e6, cylinder->GetParamReference());
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(-5, 0, 0), VekMathPoint(5, 3, 10));
  const VekMathDirection across(1, 0, 0);
  for (const VekMathDirection* const direction : {static_cast<const VekMathDirection*>(nullptr), &across}) {
    VekProjectionCrvSurGen op(model.factory, model.newest, cylinder, endless, line, line->GetLimits(), direction);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), 2);
  }
}

// A line over both poles of a ball has four images, whether it runs along the borders of patches or not, and nothing
// else.
TEST(CurvesOnSurfaces, ImagesOverPolesComeOnce) {
  TestModel model;
  const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  VekSurface* const ball = model.factory->CreateSphere(axis, 10);
  const VekMathPoint ends[][2] = {{{0, -20, 10}, {0, 20, 10}}, {{-20, 0, 5}, {20, 0, 7}}, {{-20, 5, 12}, {20, -5, 12}}};
  for (const auto& [from, to] : ends) {
    VekProjectionCrvSurGen op(model.factory, model.newest, model.factory->CreateLine(from, to), ball);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), 4);
    EXPECT_EQ(op.GetNumberOfPoints(), 0);
  }
}

// Each place of a cone is a foot of its axis, so that all tangents of the solutions are rounding: a bend behind each
// bend.
TEST(CurvesOnSurfaces, MarchesEndInRegionsOfFeet) {
  TestModel model;
  VekSurface* const cone = model.factory->CreateCone(VekMathAxis(), 10, VekPI / 4, 0, Vek2PI, -5, 5);
  VekCurve* const axis = model.factory->CreateLine(VekMathPoint(0, 0, 3), VekMathPoint(0, 0, 9));
  const std::unique_ptr<VekProjCrvSurSystem> system(VekCreateProjCrvSurSystem(model.newest, cone, axis));
  constexpr double kSpeeds[] = {0.99999995833366762, 1.0000000000000491, 1};
  constexpr int kGroups[] = {2, 1};
  VekMathAttrString singularity("VekMathSingularity", 1), vectors("WithVectors", 1),
      incomplete("VekMathAcceptNonCompleteSetStrong", 1);
  VekMathAttrDecomposition decomposition(2, kGroups);
  VekMathAttrRepartition repartition(0.03, 1e-6, 0.6);
  VekMathAttrDoubleArray distortion("VekMathParamDistortion", 3, kSpeeds, 1);
  VekMathAttrList list;
  list.AddAttribute(singularity), list.AddAttribute(vectors), list.AddAttribute(incomplete);
  list.AddAttribute(decomposition), list.AddAttribute(repartition), list.AddAttribute(distortion);
  VekMathIntervalND domain(3);
  domain.SetInterval(0, VekMathInterval(0, 62.831853071795862));
  domain.SetInterval(1, VekMathInterval(-5, 5)), domain.SetInterval(2, VekMathInterval(0, 6));
  const double start[] = {19.757672547967054, -2.5058697068858384, 3.4561650749821564};
  int count = 1, capacity = 1;
  auto* branches = new VekMathSetOfPointsND* [1] { nullptr };
  system->CleverSolve(domain, count, capacity, start, nullptr, branches, &list);
  std::for_each(branches, branches + count, [](const VekMathSetOfPointsND* branch) { delete branch; });
  delete[] branches;
}

// A line as long as the model has one image on the near side of a ball, and one on the far side. Along the axis of the
// ball these end at the poles.
TEST(CurvesOnSurfaces, LinesAsLongAsTheModel) {
  TestModel model;
  VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(), 30);
  VekCurve* const across = model.factory->CreateLine(VekMathPoint(0, 3, 50), VekMathDirection(1, 0, 0));
  VekCurve* const along = model.factory->CreateLine(VekMathPoint(0, 24, 3), VekMathDirection(0, 0, 1));
  for (VekCurve* const line : {across, along}) {
    VekProjectionCrvSurGen op(model.factory, model.newest, line, ball);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), 2);
    EXPECT_EQ(op.GetNumberOfPoints(), 0);
    while (op.NextCurve()) EXPECT_TRUE(op.IsComplete() || line == along);
  }
}

// Each place of a ring's centre line has a whole circle of feet around it, and two places far across.
TEST(CurvesOnSurfaces, CentreLinesOfRings) {
  TestModel model;
  for (const double radius : {10., 15.}) {
    VekSurface* const ring = model.factory->CreateTorus(VekMathAxis(), radius, 0, Vek2PI, 5, 0, Vek2PI);
    VekCurve* const centre = model.factory->CreateCircle(
        radius, VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    VekProjectionCrvSurGen op(model.factory, model.newest, centre, ring);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), 4);  // both are cut at the seam
    while (op.NextCurve()) EXPECT_NEAR(std::fabs(op.GetDistance() - 2 * radius), 5, 1e-6);
  }
}

// An upright line over the tube of a ring has its feet below it in two places, and others far across.
TEST(CurvesOnSurfaces, PointsAreReadAfterTheCurves) {
  TestModel model;
  VekSurface* const ring = model.factory->CreateTorus(VekMathAxis(), 12, 0, Vek2PI, 4, 0, Vek2PI);
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(0, 12, 6), VekMathPoint(0, 12, 20));
  VekProjectionCrvSurGen op(model.factory, model.newest, line, ring);
  op.Run();
  while (op.NextCurve()) EXPECT_GT(op.GetDistance(), 24.1);
  EXPECT_THROW(op.GetPCurve(), VekGeoOpeInputError::ThrowSmartPtr);
  ASSERT_EQ(op.GetNumberOfPoints(), 2);
  double sum = 0;
  while (op.NextPoint()) sum += op.GetDistance();
  EXPECT_NEAR(sum, 16 + 24, 1e-6);
}

// Drawings stand still at their corners, where control points coincide. A part of a side does not reach them.
TEST(CurvesOnSurfaces, PartsOfCurvesThatStandStillAreNotTheWhole) {
  TestModel model;
  VekPlane* const plate = model.factory->CreatePlane(VekMathPlane());
  plate->SetLimits(VekSurLimits(4, -9, 9, 9, plate->GetParamReference()));
  VekMathSetOfPoints poles(4);
  for (const int i : {0, 1, 2, 3}) poles[i] = VekMathPoint(i < 2 ? 0 : 12, i < 2 ? 0 : 3, 5);
  VekCurve* const side = model.factory->CreateNurbsCurve(MakeKnots(3, {0, 1}), 0, poles, nullptr);
  VekProjectionCrvSurGen op(model.factory, model.newest, side, plate);
  op.Run();
  ASSERT_TRUE(op.NextCurve());
  EXPECT_TRUE(op.IsPartial());
  side->SetLimits(VekCrvLimits(0.4, 0.6, side->GetParamReference()));
  op.SetLimits(side->GetLimits());
  op.Run();
  ASSERT_TRUE(op.NextCurve());
  EXPECT_TRUE(op.IsComplete());
}

// Where control points were drawn twice a patch has no width, and all its places are feet of the same points.
TEST(CurvesOnSurfaces, PatchesWithoutWidthAreLines) {
  TestModel model;
  VekMathGridOfPoints poles(4, 2);
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(i / 2 * 10 + i % 2 * 10, 50 * j, 0);
  VekSurface* const sheet =
      model.factory->CreateNurbsSurface(MakeKnots(1, {0, 1, 2, 3}), MakeKnots(1, {0, 50}), 0, poles, nullptr);
  VekProjectionCrvSurGen op(model.factory, model.newest,
                            model.factory->CreateLine(VekMathPoint(2, 10, 5), VekMathPoint(18, 20, 5)), sheet);
  op.Run();
  double length = 0;
  while (op.NextCurve()) length += VekMassProperties1D(op.GetPCurve()).GetLength();
  EXPECT_NEAR(length, std::hypot(16, 10), 0.001);
}

// The tip of a cone has a normal for each of its lines. A circle that runs over all of them has its feet there.
TEST(CurvesOnSurfaces, CurvesOverTheNormalsOfATip) {
  TestModel model;
  const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  VekSurface* const cone = model.factory->CreateCone(axis, 0, std::acos(-1.0) / 4, 0, 2 * std::acos(-1.0), 0, 50);
  for (const double radius : {10., 10.1}) {
    VekCurve* const circle =
        model.factory->CreateCircle(radius, VekMathPlane(VekMathPoint(0, 0, -10), VekMathVector(0, 0, 1)), 0, 6);
    VekProjectionCrvSurGen op(model.factory, model.newest, circle, cone);
    op.Run();
    const bool isOver = radius == 10;
    EXPECT_EQ(op.GetNumberOfCurves(), isOver ? 0 : 1);
    ASSERT_EQ(op.GetNumberOfPoints(), isOver ? 1 : 0);
    if (!op.NextPoint()) continue;
    EXPECT_TRUE(op.IsComplete());
    EXPECT_LT(op.GetCartesianPoint()->GetMathPoint().DistanceTo(VekMathPoint()), 1e-6);
  }
}

// A stretch of a curve that stands upright on a pole is a point there; the rest has its curves.
TEST(CurvesOnSurfaces, StretchesOverPoles) {
  TestModel model;
  const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  VekSurface* const sphere = model.factory->CreateSphere(axis, 10);
  VekMathSetOfPoints poles(4);
  const VekMathPoint corners[] = {{0, 0, 12}, {0, 0, 20}, {6, 0, 20}, {6, 0, 30}};
  for (int i = 0; i < 4; ++i) poles[i] = corners[i];
  VekCurve* const bent = model.factory->CreateNurbsCurve(MakeKnots(1, {0, 1, 2, 3}), 0, poles, nullptr);
  VekProjectionCrvSurGen op(model.factory, model.newest, bent, sphere);
  op.SetMaxDistance(21);  // not on the other side
  op.Run();
  ASSERT_EQ(op.GetNumberOfPoints(), 1);
  op.NextPoint();
  EXPECT_TRUE(op.IsPartial());
  VekCrvLimits part;
  op.GetLimitsOnCurve(part);
  EXPECT_NEAR(part.GetLowParam(), 0, 1e-9);
  EXPECT_NEAR(part.GetHighParam(), 1, 1e-3);
  EXPECT_LT(op.GetCartesianPoint()->GetMathPoint().DistanceTo(VekMathPoint(0, 0, 10)), 1e-6);
  op.BeginningPoint();
  double low = 3, high = 0;
  while (op.NextCurve()) {
    op.GetLimitsOnCurve(part);
    low = std::min(low, part.GetLowParam()), high = std::max(high, part.GetHighParam());
  }
  EXPECT_NEAR(low, 1, 1e-3);
  EXPECT_NEAR(high, 3, 1e-9);
}

// Also between two others, whose images meet in that point.
TEST(CurvesOnSurfaces, StretchesThatStandUprightHaveTheirPoint) {
  TestModel model;
  const VekMathDirection up(0, 0, 1);
  VekMathSetOfPoints poles(4);
  const VekMathPoint corners[] = {{1, 2, 40}, {5, 6, 40}, {5, 6, 60}, {7, 3, 60}};
  for (int i = 0; i < 4; ++i) poles[i] = corners[i];
  VekCurve* const step = model.factory->CreateNurbsCurve(MakeKnots(1, {0, 1, 2, 3}), 0, poles, nullptr);
  VekSurface* const plane = model.factory->CreatePlane(VekMathPlane());
  VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(), 30);
  for (VekSurface* const surface : {plane, ball}) {
    const int sides = surface == plane ? 1 : 2;
    VekProjectionCrvSurGen op(model.factory, model.newest, surface, surface->GetLimits(), step, step->GetLimits(), &up);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), 2 * sides);
    EXPECT_EQ(op.GetNumberOfPoints(), sides);
    while (op.NextPoint()) {
      VekCrvLimits part;
      op.GetLimitsOnCurve(part);
      EXPECT_NEAR(part.GetLowParam(), 1, 1e-6);
      EXPECT_NEAR(part.GetHighParam(), 2, 1e-6);
    }
  }
}

// A line that touches a square at its corner has one place there, which is laid down only from near by. Boxes of
// former limits say nothing about others.
TEST(CurvesOnSurfaces, CornersAndFormerBoxes) {
  TestModel model;
  VekSurface* const plane = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  const VekSurLimits square(plane->CreateParam(0, 0), plane->CreateParam(100, 100));
  const VekMathDirection up(0, 0, 1);
  for (const double height : {0., 9.}) {
    const VekMathPoint corner = plane->EvalPoint(square.GetLow());
    const VekMathVector across = plane->EvalPoint(plane->CreateParam(10, -10)) - corner, lift(0, 0, height);
    VekCurve* const line = model.factory->CreateLine(corner + lift - across, corner + lift + across);
    VekProjectionCrvSurGen op(model.factory, model.newest, plane, square, line, line->GetLimits(), &up);
    op.SetLayDownDistance(0.01);
    op.Run();
    EXPECT_EQ(op.GetNumberOfPoints(), height == 0 ? 1 : 0);
  }
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(-30, -20, 5), VekMathPoint(30, 20, 5));
  const VekSurLimits beside(plane->CreateParam(500, 500), plane->CreateParam(600, 600));
  VekProjectionCrvSurGen op(model.factory, model.newest, plane, beside, line, line->GetLimits(), &up);
  VekMathBox ofSurface, ofCurve;
  plane->GetBoundingBox(beside, ofSurface), line->GetBoundingBox(line->GetLimits(), ofCurve);
  op.SetBoxes(ofSurface, ofCurve);
  op.Run();
  EXPECT_EQ(op.GetNumberOfCurves(), 0);
  op.SetLimits(VekSurLimits(plane->CreateParam(-100, -100), plane->CreateParam(100, 100)));
  op.Run();
  EXPECT_EQ(op.GetNumberOfCurves(), 1);
}

TEST(CurvesOnSurfaces, PolesAndSeams) {
  for (const double scale : {1e-3, 1., 1e3}) {
    TestModel model(scale);
    VekGeoFactory* const factory = model.factory;
    const double pi = std::acos(-1.0);
    const auto point = [&](double x, double y, double z) { return VekMathPoint(x * scale, y * scale, z * scale); };
    const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
    VekSurface* const sphere = factory->CreateSphere(axis, 10 * scale);
    VekSurface* const cylinder = factory->CreateCylinder(axis, 10 * scale, -50 * scale, 50 * scale, 0, 2 * pi);
    const struct {
      VekSurface* surface;
      VekMathPoint from, to;
    } cases[] = {{sphere, point(-8, -4, 15), point(8, 4, 15)},    // over the pole
                 {sphere, point(-8, -4, 15), point(8, 5, 15)},    // close by it
                 {cylinder, point(20, -8, 0), point(20, 8, 5)}};  // across the seam
    for (const auto& c : cases) {
      VekCurve* const line = factory->CreateLine(c.from, c.to);
      VekProjectionCrvSurGen op(factory, model.newest, line, c.surface);
      op.SetClosestProjection();
      op.Run();
      for (int i = 1; i < 20; ++i) {
        const double w = std::lerp(line->GetLimits().GetLowParam(), line->GetLimits().GetHighParam(), i / 20. + 0.01);
        const VekMathPoint p = line->EvalPoint(line->CreateParam(w));
        const double r = c.surface == sphere ? (p - VekMathPoint()).Norm() : std::hypot(p[0], p[1]);
        const double f = 10 * scale / r;
        const VekMathPoint foot(f * p[0], f * p[1], c.surface == sphere ? f * p[2] : p[2]);
        const std::vector<VekMathPoint> images = GetImages(op, line, w);
        ASSERT_EQ(images.size(), 1u) << scale << " " << i;
        EXPECT_LT(images[0].DistanceTo(foot), 1e-3 * scale) << scale << " " << i;
      }
    }
  }
}

// A start beside the seam may be found on the wrong side of it, also where the image crosses at a small angle.
TEST(CurvesOnSurfaces, ImagesEndOnTheSeam) {
  TestModel model;
  const VekMathPlane above(VekMathPoint(0.3, 0, 9), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  const struct {
    VekCurve* curve;
    VekSurface* surface;
    int images;
  } cases[] = {{model.factory->CreateCircle(3, above), model.factory->CreateSphere(VekMathAxis(), 5), 3},
               {model.factory->CreateLine(VekMathPoint(-20, -30, -30), VekMathPoint(-20, 30, 70)),
                model.factory->CreateCylinder(VekMathAxis(), 5, 0, 40, 0, Vek2PI), 3}};
  for (const auto& c : cases) {
    VekProjectionCrvSurGen op(model.factory, model.newest, c.curve, c.surface);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), c.images) << c.surface->IsA();
    while (op.NextCurve()) {
      VekPCurve* const image = op.GetPCurve();
      for (const VekCrvParam& end : {image->GetLimits().GetLow(), image->GetLimits().GetHigh()}) {
        VekSurParam place;
        image->GetSurParam(end, place);
        EXPECT_TRUE(c.surface->GetLimits().IsContaining(place, 1e-9)) << c.surface->IsA() << place.GetParamU();
      }
    }
  }
}

// A line that ends where the torus turns away from its direction has single places there, exactly on the border.
TEST(CurvesOnSurfaces, TouchingEndsStayOnTheirBorder) {
  TestModel model;
  VekSurface* const ring = model.factory->CreateTorus(VekMathAxis(), 15, 0, Vek2PI, 5, VekPI, 1.5 * VekPI);
  const VekMathDirection up(0, 0, 1);
  for (const int degrees : {0, 1, 12, 31, 68, 76}) {  // rounding leads some ends out of the border
    const VekMathVector along = VekMathVector(std::cos(degrees * VekPI / 180), std::sin(degrees * VekPI / 180), 0) * 10;
    VekCurve* const line = model.factory->CreateLine(VekMathPoint() - along, VekMathPoint() + along);
    VekProjectionCrvSurGen op(model.factory, model.newest, ring, ring->GetLimits(), line, line->GetLimits(), &up);
    op.Run();
    EXPECT_EQ(op.GetNumberOfPoints(), 2) << degrees;
    while (op.NextPoint()) {
      VekSurParam place;
      op.GetPointOnSurface()->GetSurParam(place);
      EXPECT_NEAR(ring->EvalPoint(place).GetZ(), 0, 1e-6) << degrees;
    }
  }
}

// Where an image begins with a turn, it stands still there, and rounding gives its tangent any sense. Elsewhere it is
// cut at the turn itself, though a place of the track is close to it.
TEST(CurvesOnSurfaces, TurnsAreCutExactly) {
  TestModel model;
  VekSurface* const plane = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  const VekMathPlane upright(VekMathPoint(0, 0, 9), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  const struct {
    std::vector<double> angles;
    size_t pieces;
  } cases[] = {{{0, 0.0006, 0.2, 0.9, 2.2, VekPI - 0.0006, VekPI}, 1},
               {{1, 2.2, VekPI - 0.0006, 3.9}, 2},
               {{1, 2.2, VekPI + 0.0006, 3.9}, 2}};
  for (const auto& c : cases) {
    VekCurve* const circle = model.factory->CreateCircle(5, upright, c.angles.front(), c.angles.back());
    const VekProjectionPair pair(model.factory, model.newest, circle, circle->GetLimits(), plane, plane->GetLimits(),
                                 nullptr);
    auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(3);
    for (const double angle : c.angles) {
      const double x[3] = {5 * std::cos(angle), 0, 5 * angle}, noise = 1e-17;
      const bool isEnd = angle == 0 || angle == VekPI;
      const double slope = isEnd ? noise : -std::sin(angle), size = std::hypot(slope, 1);
      const double tangent[3] = {slope / size, 0, 1 / size};
      track->AddPointWithVector(x, tangent);
    }
    const std::vector<VekProjectionTrack> pieces = VekCutAtCusps(pair, track);
    ASSERT_EQ(pieces.size(), c.pieces);
    for (size_t i = 1; i < pieces.size(); ++i) EXPECT_NEAR((*pieces[i])[0][2], 5 * VekPI, 1e-6);
  }
}

// The distance of a lying helix is that of its highest places, however many windings there are.
TEST(CurvesOnSurfaces, DistancesOfManyTurns) {
  TestModel model;
  VekSurface* const plane = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  const VekMathAxis lying(VekMathPoint(0, 0, 30), VekMathVector(1, 0, 0), VekMathVector(0, 0, -1),
                          VekMathVector(0, 1, 0));
  for (const int turns : {1, 16, 32}) {
    VekCurve* const helix =
        model.factory->CreateHelix(lying, VekMathPoint(10, 0, 30), 5, 0, 2 * std::acos(-1.0) * turns);
    VekProjectionCrvSurGen op(model.factory, model.newest, helix, plane);
    op.Run();
    ASSERT_TRUE(op.NextCurve());
    EXPECT_NEAR(op.GetDistance(), 40, 1e-3) << turns;
  }
  // One that widens has only one highest place. At these turns, places at two alternate steps lie in line.
  constexpr double kTurns = 256, kSlope = 0.01;
  VekCurve* const helix = model.factory->CreateHelix(lying, VekMathPoint(10, 0, 30), 5, 0, Vek2PI * kTurns, kSlope);
  VekProjectionCrvSurGen op(model.factory, model.newest, helix, plane);
  op.Run();
  ASSERT_TRUE(op.NextCurve());
  double highest = 0;
  for (int i = 0; i <= 1000; ++i) {
    const VekCrvLimits limits = helix->GetLimits();
    const double share = 1 - 2 * i / (1000 * kTurns);
    highest = std::max(
        highest,
        helix->EvalPoint(helix->CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), share)))[2]);
  }
  EXPECT_NEAR(op.GetDistance(), highest, 1e-3);
}

// The curve lies on the plane but for a bump, which it passes within a hundredth of its parameters.
TEST(CurvesOnSurfaces, DistancesOfFastArcs) {
  TestModel model;
  VekSurface* const plane = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  VekMathSetOfPoints poles(5);
  const double x[] = {0, 5, 10, 55, 100};
  for (int i = 0; i < 5; ++i) poles.Set(i, VekMathPoint(x[i], 0, i == 3 ? 2 : 0));
  VekCurve* const curve = model.factory->CreateNurbsCurve(MakeKnots(2, {0, 0.99, 1}, {2}), 0, poles, nullptr);
  VekProjectionCrvSurGen op(model.factory, model.newest, curve, plane);
  op.Run();
  ASSERT_TRUE(op.NextCurve());
  EXPECT_NEAR(op.GetDistance(), 1, 1e-4);
  EXPECT_FALSE(op.IsCompletelyOnSurface());
}

// The image of a standing helix is a ring, though at even steps it seems to stand straight.
TEST(CurvesOnSurfaces, StandingHelixIsNoPoint) {
  TestModel model;
  VekSurface* const plane = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  for (const int turns : {15, 16, 32}) {
    VekCurve* const helix = model.factory->CreateHelix(VekMathAxis(), VekMathPoint(10, 0, 0), 2, 0, Vek2PI * turns);
    VekProjectionCrvSurGen op(model.factory, model.newest, helix, plane);
    op.Run();
    EXPECT_EQ(op.GetNumberOfPoints(), 0) << turns;
    EXPECT_EQ(op.GetNumberOfCurves(), 1) << turns;
  }
}

// Beside the tip of a cone, and where an image only touches a face, a march goes a few steps and comes back.
TEST(CurvesOnSurfaces, LeaveNoCrumbs) {
  TestModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const cone = model.factory->CreateCone(VekMathAxis(), 0, 0.5, 0, Vek2PI, 0.005, 50);
  VekSurface* const rounding =
      model.factory->CreateTorus(VekMathAxis(VekMathPoint(0, 0, 5), x, y, z), 15, 0, Vek2PI, 5, VekPI, 1.5 * VekPI);
  VekSurface* const ring =
      model.factory->CreateTorus(VekMathAxis(VekMathPoint(0, 0, 10), x, y, z), 10, 0, Vek2PI, 5, 0, Vek2PI);
  VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(VekMathPoint(0, 0, 30), x, y, z), 10);
  VekLine* const edge = model.factory->CreateLine(VekMathPoint(-10, 20, -30), VekMathPoint(10, 20, -30));
  const VekSurLimits all = cone->GetLimits();
  const VekMathDirection slanting(0, 1, 1), across(0, 1, 0);
  const struct {
    const char* name;
    VekCurve* curve;
    VekSurface* surface;
    const VekMathDirection* along;
    int curves, points;
  } cases[] = {
      {"diagonal of a cone", model.factory->CreatePLine(all.GetLow(), all.GetHigh(), cone), cone, nullptr, 1, 0},
      {"ellipse that touches a ring",
       model.factory->CreateEllipse(10 * std::sqrt(2), 10, VekMathPlane(VekMathPoint(0, 0, 15), x + z, y), 0, Vek2PI),
       rounding, nullptr, 0, 2},  // near and far
      {"circle that begins above the edge of a sheet",
       model.factory->CreateCircle(20, VekMathPlane(VekMathPoint(), y, z)),
       model.factory->CreateTabulatedCylinder(edge, edge->GetLimits(), VekMathDirection(y), 0, 40), nullptr, 0, 1},
      {"circle that touches a quarter of a funnel",
       model.factory->CreateCircle(30, VekMathPlane(VekMathPoint(30, 30, -30), y, z)),
       model.factory->CreateCone(VekMathAxis(VekMathPoint(), y, z, x), 30, VekPI / 6, 0, VekPIBY2, 0, 40), nullptr, 0,
       1},
      {"line that is seen to touch a ball",
       model.factory->CreateLine(VekMathPoint(10, -30, 20), VekMathPoint(10, 30, 20)), ball, &slanting, 0, 1},
      // itself, and four quarters of what lies behind it
      {"meridian of a ring, seen from the front",
       model.factory->CreatePLine(ring->GetLimits().GetLow(), ring->CreateParam(0, 10 * VekPI), ring), ring, &across, 5,
       0},
      {"circle on a plane, seen from its edge", model.factory->CreateCircle(5, VekMathPlane(VekMathPoint(), x, y)),
       model.factory->CreatePlane(VekMathPlane(VekMathPoint(), x, y)), &across, 1, 0},
  };
  for (const auto& c : cases) {
    VekProjectionCrvSurGen op(model.factory, model.newest, c.surface, c.surface->GetLimits(), c.curve,
                              c.curve->GetLimits(), c.along);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), c.curves) << c.name;
    EXPECT_EQ(op.GetNumberOfPoints(), c.points) << c.name;
  }
}

// The normals at the foot of a bucket pass a line, which so has an image there: outside, and inside for a moment by
// rounding. A small bucket is only touched.
TEST(CurvesOnSurfaces, ImagesBesideABorderHaveNoPartTwice) {
  TestModel model;
  for (const double size : {1., 100.}) {
    VekCurve* const profile = model.factory->CreateLine(VekMathPoint(20 * size, 10 * size, -5 * size),
                                                        VekMathPoint(25 * size, 10 * size, 15 * size));
    VekSurface* const bucket = model.factory->CreateRevolutionSurface(
        profile, profile->GetLimits(),
        VekMathAxis(VekMathPoint(10 * size, 10 * size, -5 * size), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 0, Vek2PI);
    const VekCurve* const line =
        model.factory->CreateLine(VekMathPoint(-30 * size, 0, 0), VekMathPoint(100 * size, 0, 0));
    const std::unique_ptr<VekProjectionCrvSur> images(
        VekCreateProjection(model.factory, model.newest, line, nullptr, bucket, nullptr, nullptr, VekSkillRunNow));
    int onFoot = 0;
    while (images->NextCurve()) onFoot += images->GetPCurve()->IsATypeOf(VekPLine::kType);
    EXPECT_EQ(onFoot, size > 1) << size;
    EXPECT_EQ(images->GetNumberOfPoints(), size == 1) << size;
  }
}

// A spline through places on the outline of a ring runs so close to it that its images cross there at small angles.
TEST(CurvesOnSurfaces, SplinesAlongAnOutlineHaveFewArcs) {
  constexpr int kPlaces = 20;
  TestModel model;
  for (const double size : {1., 100.}) {
    VekSurface* const ring =
        model.factory->CreateTorus(VekMathAxis(VekMathPoint(50 * size, 50 * size, 0), VekMathVector(1, 0, 0),
                                               VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)),
                                   30 * size, 0, Vek2PI, 10 * size, 0, Vek2PI);
    VekMathSetOfPointsND places(3);
    for (int i = 0; i < kPlaces; ++i) {
      const double t = i / 39.,
                   place[3] = {size * (50 + 40 * std::cos(11 * t)), size * (50 + 40 * std::sin(11 * t)), size * 50 * t};
      places.AddPoint(place);
    }
    VekCurve* const spline = model.factory->CreateSpline(places);
    const VekMathDirection down(0, 0, -1);
    VekProjectionCrvSurGen op(model.factory, model.newest, ring, ring->GetLimits(), spline, spline->GetLimits(), &down);
    op.Run();
    int arcs = 0;
    while (op.NextCurve()) {
      VekPCurve* const image = op.GetPCurve();
      ASSERT_TRUE(image);
      arcs += image->GetNumberOfArcs();
      double low, high, length = 0;
      image->GetLimits().GetExtremities(low, high);
      VekMathPoint before = image->EvalPoint(image->CreateParam(low));
      const VekMathPoint start = before;
      for (int i = 1; i <= 500; ++i) {
        const VekMathPoint next = image->EvalPoint(image->CreateParam(std::lerp(low, high, i / 500.)));
        length += next.DistanceTo(before), before = next;
      }
      EXPECT_LT(length, 1.01 * start.DistanceTo(before)) << size;  // no more than one of the places' distances
    }
    EXPECT_GE(op.GetNumberOfCurves(), kPlaces) << size;
    EXPECT_LT(arcs, 3000) << size;
  }
}

// In a narrow patch, which is a thousand times as fast as its neighbours, a nearly straight image is off the line.
TEST(CurvesOnSurfaces, ImagesAreExactInFastPatches) {
  TestModel model;
  const VekKnotVector u = MakeKnots(2, {0, 0.4, 0.401, 1}, {2, 2}), v = MakeKnots(1, {0, 1});
  const double x[] = {0, 15, 30, 40, 60, 75, 90};
  VekMathGridOfPoints poles(7, 2);
  for (int i = 0; i < 7; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(x[i], 40 * j, 0);
  VekSurface* const sheet = model.factory->CreateNurbsSurface(u, v, 0, poles, nullptr);
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(44, 2, 20), VekMathPoint(45.5, 38, 20));
  const VekMathDirection down(0, 0, -1);
  VekProjectionCrvSurGen op(model.factory, model.newest, sheet, sheet->GetLimits(), line, line->GetLimits(), &down);
  op.Run();
  ASSERT_GT(op.GetNumberOfCurves(), 0);
  while (op.NextCurve()) {
    const VekPCurve* const image = op.GetPCurve();
    for (int i = 0; i <= 50; ++i) {
      VekCrvParam at;
      at.SetParam(i / 50., image->GetLimits());
      const VekMathPoint place = image->EvalPoint(at);
      EXPECT_NEAR(place.GetX(), 44 + (place.GetY() - 2) / 24, 2e-4);
    }
  }
}

// Both options keep images whole: a line over the axis of a shaft, of which a part is near, and the shadow of a circle
// that runs along the outline.
TEST(CurvesOnSurfaces, NearImagesAreAsLongAsAll) {
  TestModel model;
  VekSurface* const shaft = model.factory->CreateCylinder(VekMathAxis(), 10, -20, 20, 0, Vek2PI);
  VekCurve* const across = model.factory->CreateLine(VekMathPoint(-5, 0, 0), VekMathPoint(10, 0, 3));
  VekCurve* const beside = model.factory->CreateCircle(
      8, VekMathPlane(VekMathPoint(15, 10, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0)), 0, VekPI / 2);
  const VekMathDirection along(1, 0, 0);
  for (const bool isShadow : {false, true}) {
    VekCurve* const curve = isShadow ? beside : across;
    std::vector<double> covered;
    for (const bool isNear : {false, true}) {
      VekProjectionCrvSurGen op(model.factory, model.newest, shaft, shaft->GetLimits(), curve, curve->GetLimits(),
                                isShadow ? &along : nullptr);
      if (isNear) isShadow ? op.SetClosestProjection() : op.SetMaxDistance(2);
      op.Run();
      double most = 0;
      VekCrvLimits part;
      while (op.NextCurve()) op.GetLimitsOnCurve(part), most = std::max(most, part.GetHighParam() - part.GetLowParam());
      covered.push_back(most);
    }
    EXPECT_GT(covered[0], 12);
    EXPECT_NEAR(covered[0], covered[1], 1e-3) << isShadow;
  }
}

// The curves in which surfaces meet are off the outline by less than the resolution, to either side.
TEST(CurvesOnSurfaces, EdgesOfAShaftHaveOneImageOnABallOfItsRadius) {
  TestModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), slanting = (x + z) / std::sqrt(2);
  VekSurface* const shaft = model.factory->CreateCylinder(VekMathAxis(), 5, -50, 50, 0, Vek2PI);
  VekSurface* const hole = model.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 1, 20), y, slanting ^ y, slanting),
                                                         3, -50, 50, 0, Vek2PI);
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, shaft, hole, VekSkillRunNow));
  const VekMathDirection down(0, 0, -1);
  int edges = 0;
  for (meeting->BeginningCurve(); meeting->NextCurve(); ++edges) {
    VekCurve* const edge = meeting->GetEdgeCurve();
    const double length = edge->GetLimits().GetHighParam() - edge->GetLimits().GetLowParam();
    for (const VekMathVector& pole : {z, slanting}) {
      VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(VekMathPoint(), y, pole ^ y, pole), 5);
      VekProjectionCrvSurGen op(model.factory, model.newest, ball, ball->GetLimits(), edge, edge->GetLimits(), &down);
      op.Run();
      double covered = 0;
      while (op.NextCurve()) {
        VekCrvLimits part;
        op.GetLimitsOnCurve(part);
        covered += part.GetHighParam() - part.GetLowParam();
        const VekPCurve* const image = op.GetPCurve();
        EXPECT_NEAR(image->EvalPoint(image->GetLimits().GetLow()).GetZ(), 0, 1e-6);
      }
      EXPECT_LE(op.GetNumberOfCurves(), 3);  // it is cut at the seam
      EXPECT_NEAR(covered, length, 1e-3);
      EXPECT_EQ(op.GetNumberOfPoints(), 0);
    }
  }
  EXPECT_GE(edges, 2);
}

// Seen along the axis, the image of a curve over the pole needs no more work on a large ball than on a small one.
TEST(CurvesOnSurfaces, CurvesOverThePoleOfALargeBallAreProjectedAtOnce) {
  TestModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0);
  VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(), 25e4);
  VekCurve* const circle =
      model.factory->CreateCircle(3e5, VekMathPlane(VekMathPoint(-3e5, 0, 1e4), x, y), -0.5 * VekPI, 0.5 * VekPI);
  const VekMathDirection down(0, 0, -1);
  VekProjectionCrvSurGen op(model.factory, model.newest, ball, ball->GetLimits(), circle, circle->GetLimits(), &down);
  EXPECT_LT(TimeOf([&] { op.Run(); }), 2);
  EXPECT_EQ(op.GetNumberOfCurves(), 4);  // above and below, on both sides of the poles
}

// Where the ellipse crosses the axis, its points have a whole circle of feet.
TEST(CurvesOnSurfaces, CurvesOverAnAxisAreProjectedAtOnce) {
  TestModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekCurve* const arch =
      model.factory->CreateCircle(10, VekMathPlane(VekMathPoint(0, 30, 0), y, x), -VekPIBY2, VekPIBY2);
  VekSurface* const rim = model.factory->CreateRevolutionSurface(arch, arch->GetLimits(),
                                                                 VekMathAxis(VekMathPoint(), y, z, x), 0, 3 * VekPIBY2);
  VekCurve* const ellipse = model.factory->CreateEllipse(50, 10, VekMathPlane(VekMathPoint(), z, x), 0, Vek2PI);
  VekProjectionCrvSurGen op(model.factory, model.newest, ellipse, rim);
  EXPECT_LT(TimeOf([&] { op.Run(); }), 2);
  EXPECT_EQ(op.GetNumberOfCurves(), 6);
}

// A path with corners, high above the tip of a dome: most of its images begin or end there.
TEST(CurvesOnSurfaces, PathsWithCornersOverATipAreProjectedAtOnce) {
  TestModel model;
  VekMathSetOfPoints poles(3);
  poles[0] = {0, 0, 10}, poles[1] = {8, 0, 8}, poles[2] = {10, 0, 0};
  VekCurve* const arch = model.factory->CreateNurbsCurve(MakeKnots(2, {0, 14}), 0, poles, nullptr);
  constexpr int kCorners = 50;
  VekMathSetOfPoints path(kCorners);
  std::vector<double> knots;
  for (int i = 0; i < kCorners; ++i) {
    path.Set(i, VekMathPoint(i % 2 ? 50 : -50, 2 * i - 50, 90));
    knots.push_back(100 * i);
  }
  VekProjectionCrvSurGen op(model.factory, model.newest,
                            model.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, path, nullptr),
                            model.factory->CreateRevolutionSurface(arch, arch->GetLimits(), VekMathAxis(), 0, Vek2PI));
  EXPECT_LT(TimeOf([&] { op.Run(); }), 2);
  EXPECT_GE(op.GetNumberOfCurves(), kCorners);
}

// The normals of a trough meet at its centre of curvature. Just above, a line has three feet for a short way, which a
// step of a march may pass.
TEST(CurvesOnSurfaces, ImagesTurnBackAboveACentreOfCurvature) {
  TestModel model;
  VekMathGridOfPoints poles(3, 2);  // z = x^2 / 2000
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(2000 * i - 2000, 1000 * j, i == 1 ? -2000 : 2000);
  VekSurface* const trough =
      model.factory->CreateNurbsSurface(MakeKnots(2, {0, 4000}), MakeKnots(1, {0, 1000}), 0, poles, nullptr);
  for (double start = -850; start < -500; start += 31) {
    VekCurve* const line = model.factory->CreateLine(VekMathPoint(start, 500, 1003), VekMathPoint(800, 500, 1003));
    VekProjectionCrvSurGen op(model.factory, model.newest, line, trough);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), 3) << start;
  }
}

// Above the middle of a wave that is its own mirror image, two images leave the straight one to either side and come
// back to it. Marches from there go on along the straight one.
TEST(CurvesOnSurfaces, ImagesThatLeaveTheMiddleDoNotRunAlongItToo) {
  TestModel model;
  const auto wave = [](double u, double v) {
    const double x = 40 * u - 20, y = 40 * v - 20;
    return VekMathPoint(x, y, 4 * std::sin(x / 4) * std::cos(y / 8));
  };
  VekSurface* const surface = MakeSplineSurface(model.factory, wave, 40, 40, 7, 7);
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(-30, 0, 10), VekMathPoint(30, 0, 10));
  VekProjectionCrvSurGen op(model.factory, model.newest, line, surface);
  op.Run();
  double straight = 0;
  int aside = 0;
  for (op.BeginningCurve(); op.NextCurve();) {
    const VekPCurve* const image = op.GetPCurve();
    const VekCrvLimits limits = image->GetLimits();
    double most = 0;
    for (int i = 0; i <= 100; ++i) {
      const auto eval = [&](int k) {
        return image->EvalPoint(image->CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), k / 100.)));
      };
      most = std::max(most, std::fabs(eval(i).GetY()));
      if (std::fabs(eval(i).GetY()) < 1e-3 && i > 0) straight += eval(i).DistanceTo(eval(i - 1));
    }
    aside += most > 0.1;
  }
  EXPECT_EQ(aside, 2);
  EXPECT_NEAR(straight, 46.6, 0.1);
}

// However the line runs: close to such a place every piece of it nearly lies on the outline.
TEST(CurvesOnSurfaces, LinesThatTouchTheOutlineHaveAPoint) {
  TestModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(), 40);
  VekSurface* const lying = model.factory->CreateSphere(VekMathAxis(VekMathPoint(), y, z, x), 40);
  VekSurface* const ring = model.factory->CreateTorus(VekMathAxis(), 30, 0, Vek2PI, 10, 0, Vek2PI);
  const struct {
    VekSurface* surface;
    VekMathVector place, along, light;
  } cases[] = {{ball, {20, -40, 0}, {0, 0, 1}, {0.3, 0.4, 0.86}},
               {lying, {20, -40, 0}, {0, 0, 1}, {0.3, 0.4, 0.86}},
               {ring, {0, 40, 100}, {1, 0, 0}, {0, 0, 1}}};
  for (const auto& [surface, place, along, light] : cases)
    for (const double half : {100., 1e4, 1e6}) {
      const VekMathPoint middle = VekMathPoint() + place;
      VekCurve* const line = model.factory->CreateLine(middle - half * along, middle + half * along);
      const VekMathDirection direction(light);
      VekProjectionCrvSurGen op(model.factory, model.newest, surface, surface->GetLimits(), line, line->GetLimits(),
                                &direction);
      op.Run();
      EXPECT_EQ(op.GetNumberOfPoints(), 1) << half;
      EXPECT_EQ(op.GetNumberOfCurves(), 0) << half;
    }
  // So does an ellipse on both sides, whose parameters there are those at which searches halve it.
  VekCurve* const ellipse = model.factory->CreateEllipse(80, 40, VekMathPlane(), 0, Vek2PI);
  const VekMathDirection up(0, 0, 1);
  VekProjectionCrvSurGen op(model.factory, model.newest, ball, ball->GetLimits(), ellipse, ellipse->GetLimits(), &up);
  op.Run();
  EXPECT_EQ(op.GetNumberOfPoints(), 2);
}

// The outline of a part on the level side of a sheet, flush with its fold: rounding puts the feet of that side before
// or behind the fold, where the other side has none. Coordinates are typed with five decimals.
TEST(CurvesOnSurfaces, OutlinesFlushWithAFoldAreWhole) {
  TestModel model;
  for (int turn = 0; turn < 20; ++turn) {
    SCOPED_TRACE(turn);
    const double a = 0.7 * turn, b = 1.1 * turn;
    const VekMathVector x(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), -std::sin(b)),
        y(-std::sin(a), std::cos(a), 0), z = x ^ y;
    const auto type = [&](double u, double v, double w) {
      VekMathPoint p = VekMathPoint(3.7, 0, 0) + u * x + v * y + w * z;
      for (int k = 0; k < 3; ++k) p[k] = std::round(1e5 * p[k]) / 1e5;
      return p;
    };
    VekMathGridOfPoints places(3, 2);
    for (const int j : {0, 1})
      places(0, j) = type(0, 50 * j, 0), places(1, j) = type(20, 50 * j, 0), places(2, j) = type(30, 50 * j, -7);
    VekSurface* const sheet =
        model.factory->CreateNurbsSurface(MakeKnots(1, {0, 20, 32}), MakeKnots(1, {0, 50}), 0, places, nullptr);
    const VekMathPoint corners[] = {type(20, 10, 6), type(20, 40, 6), type(5, 40, 6), type(5, 10, 6), type(20, 10, 6)};
    VekCurve* const outline =
        model.factory->CreateNurbsCurve(MakeKnots(1, {0, 30, 45, 75, 90}), 0, VekMathSetOfPoints(corners, 5), nullptr);
    for (const bool isClosest : {false, true}) {
      VekProjectionCrvSurGen op(model.factory, model.newest, outline, sheet);
      if (isClosest) op.SetClosestProjection();
      op.Run();
      EXPECT_EQ(op.GetNumberOfCurves(), 4);
      EXPECT_EQ(op.GetNumberOfPoints(), 0);
      double covered = 0;
      VekCrvLimits part;
      while (op.NextCurve()) op.GetLimitsOnCurve(part), covered += part.GetHighParam() - part.GetLowParam();
      EXPECT_NEAR(covered, 90, 0.01);
    }
  }
}

// A path over land of flat patches, along the folds themselves: one image, though it bends at each corner.
TEST(CurvesOnSurfaces, PathsAlongTheFoldsOfLandStayWhole) {
  constexpr int kPatches = 8;
  TestModel model;
  VekMathGridOfPoints places(kPatches + 1, kPatches + 1);
  VekMathSetOfPoints path(kPatches + 1);
  std::vector<double> values;
  for (int i = 0; i <= kPatches; ++i) {
    values.push_back(10 * i);
    for (int j = 0; j <= kPatches; ++j)
      places(i, j) = VekMathPoint(10 * i, 10 * j, 3 * std::sin(0.9 * i) * std::cos(0.7 * j));
  }
  for (int j = 0; j <= kPatches; ++j) path[j] = places(kPatches / 2, j);
  const VekKnotVector knots = MakeKnots(1, values);
  VekSurface* const land = model.factory->CreateNurbsSurface(knots, knots, 0, places, nullptr);
  VekProjectionCrvSurGen op(model.factory, model.newest, model.factory->CreateNurbsCurve(knots, 0, path, nullptr),
                            land);
  op.Run();
  ASSERT_EQ(op.GetNumberOfCurves(), 1);
  op.NextCurve();
  EXPECT_TRUE(op.IsCompletelyOnSurface());
}

// Land of flat patches has a corner under a road, which crosses the next patch for less than the resolution.
TEST(CurvesOnSurfaces, RoadsBesideACornerOfPatchesStayWhole) {
  TestModel model;
  VekMathGridOfPoints places(3, 3);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) places(i, j) = VekMathPoint(10 * i, 10 * j, i == 1 && j == 1 ? 2 : i);
  const VekKnotVector knots = MakeKnots(1, {0, 10, 20});
  VekSurface* const land = model.factory->CreateNurbsSurface(knots, knots, 0, places, nullptr);
  const VekMathDirection down(0, 0, -1);
  for (const double beside : {1e-4, 6e-4, -6e-4}) {
    VekCurve* const road =
        model.factory->CreateLine(VekMathPoint(2, 18 + beside, 30), VekMathPoint(18, 2 + beside, 30));
    const std::unique_ptr<VekProjectionCrvSur> op(
        VekCreateProjection(model.factory, model.newest, road, nullptr, land, nullptr, &down, VekSkillRunNow));
    ASSERT_EQ(op->GetNumberOfCurves(), 1) << beside;
    op->NextCurve();
    EXPECT_TRUE(op->IsComplete());
  }
}

TEST(CurvesOnSurfaces, DistancesReachIntoANotchOfAShortArc) {
  const TestModel model;
  const Notched notched;
  const VekCurve* const curve = notched.MakeLine(model.factory);
  VekPlane* const below =
      model.factory->CreatePlane(VekMathPoint(0, -1, 0), VekMathPoint(1, -1, 0), VekMathPoint(0, -1, 1));
  const VekMathDirection slanting(0, 1, 0.75);
  for (const VekMathDirection* const direction : {static_cast<const VekMathDirection*>(nullptr), &slanting}) {
    const std::unique_ptr<VekProjectionCrvSur> op(
        VekCreateProjection(model.factory, model.newest, curve, nullptr, below, nullptr, direction, VekSkillRunNow));
    double farthest = 0;
    while (op->NextCurve()) farthest = std::max(farthest, op->GetDistance());
    EXPECT_NEAR(farthest, (1 + notched.depth) * (direction ? 1.25 : 1), 1e-4);
  }
}

// However long the line is, and however small the surface.
TEST(CurvesOnSurfaces, EndlessLinesAreQuicklyProjectedOnSmallTubes) {
  TestModel model;
  const VekMathDirection up(0, 0, 1), slanting(0.3, 0.4, 0.86);
  VekCurve* const foot = model.factory->CreateCircle(
      1, VekMathPlane(VekMathPoint(), VekMathDirection(1, 0, 0), VekMathDirection(0, 1, 0)));
  VekSurface* const tube = model.factory->CreateTabulatedCylinder(foot, foot->GetLimits(), up, 0, 2);
  const std::unique_ptr<VekProjectionCrvSur> op(
      VekCreateProjection(model.factory, model.newest, model.factory->CreateLine(VekMathPoint(3, 4.5, 0), up), nullptr,
                          tube, nullptr, &slanting, VekSkillUnrun));
  static int calls;  // of the interrupt function: a count of the steps
  calls = 0;
  op->EnableInterrupt([](int, int) -> unsigned char { return ++calls > 1000; });
  op->Run();
  EXPECT_EQ(op->GetNumberOfCurves(), 2);
}

// There the feet run ahead, and the image turns back for less than the resolution of the line.
TEST(CurvesOnSurfaces, LinesBesideTheCentresOfAGutterHaveWholeImages) {
  constexpr double kRadius = 10, kSlope = 0.3;  // of curvature at the bottom
  TestModel model;
  VekMathSetOfPoints poles(3);
  for (int i = 0; i < 3; ++i) poles[i] = VekMathPoint(10 * (i - 1), 0, i == 1 ? -5 : 5);
  VekCurve* const parabola = model.factory->CreateNurbsCurve(MakeKnots(2, {0, 20}), 0, poles, nullptr);
  VekSurface* const gutter =
      model.factory->CreateTabulatedCylinder(parabola, parabola->GetLimits(), VekMathDirection(0, 1, 0), 0, 20);
  for (const double above : {0.001, 0.005, 0.02}) {
    const double height = kRadius + above;
    VekCurve* const line =
        model.factory->CreateLine(VekMathPoint(-5, 10 - 5 * kSlope, height), VekMathPoint(6, 10 + 6 * kSlope, height));
    VekProjectionCrvSurGen op(model.factory, model.newest, line, gutter);
    op.Run();
    ASSERT_EQ(op.GetNumberOfCurves(), 1) << above;
    op.NextCurve();
    const VekPCurve* const image = op.GetPCurve();
    for (int i = 0; i <= 100; ++i) {
      VekCrvParam at;
      at.SetParam(i / 100., image->GetLimits());
      const VekMathPoint foot = image->EvalPoint(at);
      const double x = foot.GetX(),
                   over = x - x / kRadius * (height - foot.GetZ());  // where the normal passes the line
      EXPECT_NEAR(foot.GetY(), 10 + kSlope * over, 2e-3) << above << " at " << x;
    }
  }
}

// The middle of a pipe is as far from both walls. Wherever the model lies, the same one comes first.
TEST(CurvesOnSurfaces, ImagesOnBothWallsComeInASureOrder) {
  TestModel model;
  const VekMathDirection x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  for (const int by : {0, 10, 1000})
    for (int radius = 10; radius < 20; ++radius) {
      const VekMathPoint at(by, -2 * by, 3 * by);
      VekSurface* const pipe = model.factory->CreateCylinder(VekMathAxis(at, x, y, z), radius, -30, 30, 0, Vek2PI);
      VekCurve* const axis = model.factory->CreateLine(at - z * 40, at + z * 40);
      VekProjectionCrvSurGen op(model.factory, model.newest, pipe, pipe->GetLimits(), axis, axis->GetLimits(), &x);
      op.Run();
      ASSERT_EQ(op.GetNumberOfCurves(), 2);
      op.NextCurve();
      const VekPCurve* const image = op.GetPCurve();
      EXPECT_NEAR(image->EvalPoint(image->GetStartLimit()).GetX(), by + radius, 1e-6) << by << " " << radius;
    }
}

// Above a trough that is wide and narrow in turn, the line has a foot in the bottom, and between two narrow places one
// on each side, too. All three meet where a centre of curvature lies on the line.
TEST(CurvesOnSurfaces, ImagesBesideATroughMeetThatInItsBottom) {
  TestModel model;
  for (const int waves : {3, 5, 8}) {
    const double length = 10 * waves;
    const auto eval = [&](double u, double v) {
      const double x = u * length, y = 16 * (v - 0.5);
      return VekMathPoint(x, y, (0.1 + 0.05 * std::sin(VekPI * x / 10 + 0.3)) * y * y);
    };
    VekSurface* const trough = MakeSplineSurface(model.factory, eval, length, 20, 8 * waves + 1, 13);
    VekCurve* const line = model.factory->CreateLine(VekMathPoint(0.01, 0, 5), VekMathPoint(length - 0.01, 0, 5));
    VekProjectionCrvSurGen op(model.factory, model.newest, line, trough);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), 2 * (waves / 2) + 3) << waves;
    int whole = 0;
    while (op.NextCurve()) {
      const VekPCurve* const image = op.GetPCurve();
      const double way = VekMassProperties1D(nullptr, image).GetLength();
      if (op.IsComplete()) {
        ++whole;
        EXPECT_NEAR(way, length - 0.02, 1e-3) << waves;
      } else {
        EXPECT_LT(way, 14.3) << waves;
      }
    }
    EXPECT_EQ(whole, 1) << waves;
  }
}

// The lowest centre of curvature lies just below the line. There the images on both sides come close to each other, and
// the surface hardly tells where between them a foot is.
TEST(CurvesOnSurfaces, ImagesThatAllButMeetStayApartWhereverTheyLie) {
  const struct {
    double steepness, shift, height, length;  // of the trough, and of the line above it
    double images;                            // how long they are together
  } cases[] = {{0.125, 0.3, 10, 40, 173.37}, {0.175, 0.9, 5, 20, 66.69}};
  for (const auto& [steepness, shift, height, length, images] : cases)
    for (const double angle : {0., 0.7, 1.4}) {
      TestModel model;
      const double c = std::cos(angle), s = std::sin(angle);
      const VekMathVector x(c, s, 0), y(-0.6 * s, 0.6 * c, 0.8), z(0.8 * s, -0.8 * c, 0.6);
      const VekMathPoint origin(120, -70, 2000);
      const auto eval = [&](double u, double v) {
        const double along = u * length, aside = 16 * (v - 0.5);
        const double rise = (steepness + 0.075 * std::sin(VekPI * along / 10 + shift)) * aside * aside;
        return origin + along * x + aside * y + rise * z;
      };
      const int columns = static_cast<int>(0.8 * length) + 1;
      VekSurface* const trough = MakeSplineSurface(model.factory, eval, length, 20, columns, 13);
      VekCurve* const line =
          model.factory->CreateLine(origin + 0.01 * x + height * z, origin + (length - 0.01) * x + height * z);
      VekProjectionCrvSurGen op(model.factory, model.newest, line, trough);
      op.Run();
      double sum = 0;
      while (op.NextCurve()) sum += VekMassProperties1D(nullptr, op.GetPCurve()).GetLength();
      EXPECT_NEAR(sum, images, 0.1) << height << " " << angle;
    }
}

// Above each dent the line has a foot on both sides, too. Where these images end they meet the one in the middle, and
// marches go on in it, even to the next dents.
TEST(CurvesOnSurfaces, ImagesInDentsAreAllFoundAndNoneRunsOn) {
  TestModel model;
  for (const int dents : {3, 14}) {
    const double length = 20 * dents;
    const auto eval = [&](double u, double v) {
      const double x = u * length, y = 16 * (v - 0.5);
      return VekMathPoint(x, y, 1.2 * std::sin(VekPI * x / 10 + 0.9) * std::cos(VekPI * y / 8));
    };
    VekSurface* const sheet = MakeSplineSurface(model.factory, eval, length, 20, 16 * dents + 1, 13);
    VekCurve* const line = model.factory->CreateLine(VekMathPoint(0, 0, 5), VekMathPoint(length, 0, 5));
    VekProjectionCrvSurGen op(model.factory, model.newest, line, sheet);
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), 2 * dents + 1);
    int longOnes = 0;
    while (op.NextCurve()) longOnes += VekMassProperties1D(nullptr, op.GetPCurve()).GetLength() > 7;
    EXPECT_EQ(longOnes, 1) << dents;
  }
}

// A bent sheet along the second axis of a frame. `profile`: along the first and the third one.
static VekSurface* MakeBentSheet(TestModel& model, const VekMathAxis& frame,
                                 const std::vector<std::pair<double, double>>& profile) {
  VekMathSetOfPoints poles(static_cast<int>(profile.size()));
  std::vector<double> knots = {0};
  for (int i = 0; i < static_cast<int>(profile.size()); ++i) {
    const auto& [x, z] = profile[static_cast<size_t>(i)];
    poles.Set(i, frame.GetOrigin() + frame.GetFirstDirection() * x + frame.GetThirdDirection() * z);
    if (i > 0) knots.push_back(knots.back() + poles[i].DistanceTo(poles[i - 1]));
  }
  VekCurve* const outline = model.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, poles, nullptr);
  return model.factory->CreateTabulatedCylinder(outline, outline->GetLimits(),
                                                VekMathDirection(frame.GetSecondDirection()), -20, 20);
}

// A ring in the plane of a step stands exactly above both of its edges, each of which has its whole image: rounding
// breaks none of them up, wherever they stand. So has the edge where a sheet folds back flat, beside the layer below.
TEST(CurvesOnSurfaces, RingsInThePlaneOfAStepHaveWholeImagesOnItsEdges) {
  const VekMathAxis frames[] = {{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
                                {{31, 17, -5}, {0.6, 0.64, 0.48}, {-0.8, 0.48, 0.36}, {0, -0.6, 0.8}}};
  const std::vector<std::pair<double, double>> profiles[] = {
      {{3, 0}, {3, 1}, {6, 1}, {6, 3}, {8, 3}, {8, 7}, {10, 7}, {10, 11}}, {{0, 0}, {6, 0}, {2, 0}, {9, 0}}};
  for (const auto& profile : profiles)
    for (const VekMathAxis& frame : frames)
      for (const bool closest : {false, true}) {
        TestModel model;
        const VekMathVector x = frame.GetFirstDirection(), y = frame.GetSecondDirection(),
                            z = frame.GetThirdDirection();
        VekSurface* const sheet = MakeBentSheet(model, frame, profile);
        VekCurve* const ring =
            model.factory->CreateCircle(6, VekMathPlane(frame.GetOrigin() + x * 6 + y * 3 + z * 4, y, z));
        const VekMathDirection down(z);
        VekProjectionCrvSurGen op(model.factory, model.newest, sheet, sheet->GetLimits(), ring, ring->GetLimits(),
                                  &down);
        if (closest) op.SetClosestProjection();
        op.Run();
        EXPECT_LE(op.GetNumberOfCurves(), 4);
        double length = 0;
        while (op.NextCurve()) length += VekMassProperties1D(nullptr, op.GetPCurve()).GetLength();
        EXPECT_NEAR(length, closest ? 24 : 48, 0.01);
      }
}

// The same without a direction. Marches that go to and fro over an edge would lose images, or take minutes.
TEST(CurvesOnSurfaces, RingsAboveAnEdgeHaveWholeFeetOnIt) {
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const struct {
    VekMathAxis frame;
    std::vector<std::pair<double, double>> profile;
    VekMathVector centre;
    double radius;
    int images;
    double length;
  } cases[] = {{{{3000, -7000, 2000}, x, y, z}, {{2, 0}, {0, 0}, {2, 0}, {0, 0}, {2, 1}}, {0, 3, 3}, 1, 5, 12.714},
               {{{100, -70, 20}, {0.6, 0, 0.8}, y, {-0.8, 0, 0.6}},
                {{1, 0}, {1, 2}, {3, 2}, {3, 4}, {6, 4}, {6, 7}, {9, 7}, {9, 8}},
                {6, 1, 6},
                3,
                10,
                37.803}};
  for (const auto& [frame, profile, centre, radius, images, expected] : cases) {
    TestModel model;
    const VekMathVector out = frame.GetFirstDirection(), along = frame.GetSecondDirection(),
                        up = frame.GetThirdDirection();
    const VekMathPoint middle = frame.GetOrigin() + out * centre[0] + along * centre[1] + up * centre[2];
    VekProjectionCrvSurGen op(model.factory, model.newest,
                              model.factory->CreateCircle(radius, VekMathPlane(middle, along, up)),
                              MakeBentSheet(model, frame, profile));
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), images);
    double length = 0;
    while (op.NextCurve()) length += VekMassProperties1D(nullptr, op.GetPCurve()).GetLength();
    EXPECT_NEAR(length, expected, 0.01);
  }
}

// A path with corners above an edge or a border: its image is straight, and stays whole.
TEST(CurvesOnSurfaces, PathsWithCornersAboveAnEdgeHaveOneImage) {
  const std::vector<std::pair<double, double>> profiles[] = {{{0, 0}, {5, 0}, {5, -3}}, {{0, 0}, {5, 0}}};
  for (const auto& profile : profiles) {
    TestModel model;
    VekMathSetOfPoints path(4);
    for (int i = 0; i < 4; ++i) path.Set(i, VekMathPoint(5, 5 * i, 4 + i % 2));
    VekProjectionCrvSurGen op(model.factory, model.newest,
                              model.factory->CreateNurbsCurve(MakeKnots(1, {0, 5, 10, 15}), 0, path, nullptr),
                              MakeBentSheet(model, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, profile));
    op.Run();
    ASSERT_EQ(op.GetNumberOfCurves(), 1);
    op.NextCurve();
    EXPECT_NEAR(VekMassProperties1D(nullptr, op.GetPCurve()).GetLength(), 15, 0.001);
  }
}

// A line that runs along a level part of a sheet, and into the edge where a slope begins, has an image on each.
TEST(CurvesOnSurfaces, LinesThroughAnEdgeHaveImagesOnBothSidesOfIt) {
  TestModel model;
  VekSurface* const sheet =
      MakeBentSheet(model, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {{3, 0}, {2, 1}, {3, 1}, {3, 4}, {3, 7}});
  VekProjectionCrvSurGen op(model.factory, model.newest,
                            model.factory->CreateLine(VekMathPoint(-2, 1, 1), VekMathPoint(20, 1, 1)), sheet);
  op.Run();
  double length = 0;
  while (op.NextCurve()) length += VekMassProperties1D(nullptr, op.GetPCurve()).GetLength();
  EXPECT_NEAR(length, 1 + std::sqrt(2), 0.01);
}

// The line runs on the floor of a pan, along its seam, and ends at the foot of the wall, whose normal it is.
TEST(CurvesOnSurfaces, LinesThatEndAtTheFootOfAWallHaveImages) {
  TestModel model;
  VekMathSetOfPoints poles(3);
  poles[0] = {5, 0, 0}, poles[1] = {20, 0, 0}, poles[2] = {20, 0, 8};
  VekCurve* const profile = model.factory->CreateNurbsCurve(MakeKnots(1, {0, 15, 23}), 0, poles, nullptr);
  VekSurface* const pan =
      model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  VekProjectionCrvSurGen op(model.factory, model.newest, model.factory->CreateLine(poles[0], poles[1]), pan);
  op.Run();
  ASSERT_TRUE(op.NextCurve());
  EXPECT_NEAR(VekMassProperties1D(nullptr, op.GetPCurve()).GetLength(), 15, 1e-3);
}

// A wall stands still where its corner is made of equal control points: all places there would be feet by equations
// with its tangents. It has the same images as the same wall without them.
TEST(CurvesOnSurfaces, WallsThatStandStillInACornerHaveTheSameImages) {
  struct Foot {
    int degree;
    std::vector<VekMathPoint> points;
  };
  const VekMathPoint a(0, 0, 0), b(10, 8, 0), c(20, 0, 0), d(30, 8, 0), e(40, 0, 0);
  const struct {
    Foot plain;
    std::vector<Foot> still;
  } cases[] = {{{1, {a, c, d}}, {{2, {a, a, c, c, d, d}}, {3, {a, a, a, c, c, c, d, d, d}}}},
               {{2, {a, b, c, d, e}}, {{4, {a, b, b + (c - b) * (2 / 3.), c, c, c, d + (c - d) * (2 / 3.), d, e}}}}};
  for (const auto& [plain, still] : cases)
    for (const double lean : {0., 0.3}) {
      const auto measure = [&](const Foot& foot) {
        TestModel model;
        const int count = static_cast<int>(foot.points.size());
        VekMathGridOfPoints poles(count, 2);
        for (int i = 0; i < count; ++i) {
          const VekMathPoint& p = foot.points[size_t(i)];
          poles(i, 0) = p, poles(i, 1) = p + VekMathVector(0, lean * p[0], 15);
        }
        std::vector<double> knots = {0, 1};
        std::vector<int> inner;
        for (int left = count - foot.degree - 1; left > 0; left -= foot.degree)
          inner.push_back(std::min(left, foot.degree)), knots.push_back(double(knots.size()));
        VekSurface* const wall = model.factory->CreateNurbsSurface(MakeKnots(foot.degree, knots, inner),
                                                                   MakeKnots(1, {0, 15}), 0, poles, nullptr);
        VekProjectionCrvSurGen op(model.factory, model.newest,
                                  model.factory->CreateLine(VekMathPoint(-3, 14, 3), VekMathPoint(43, 5, 12)), wall);
        op.Run();
        double length = 0;
        while (op.NextCurve()) length += VekMassProperties1D(nullptr, op.GetPCurve()).GetLength();
        return length;
      };
      const double expected = measure(plain);
      EXPECT_GT(expected, 10);
      for (const Foot& foot : still) EXPECT_NEAR(measure(foot), expected, 1e-3) << foot.degree << ", lean " << lean;
    }
}
