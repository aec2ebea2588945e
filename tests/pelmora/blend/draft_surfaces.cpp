// Draft surfaces over one profile, and how those of neighbouring profiles join.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>
#include <random>
#include <vector>

#include "AlignedModels.h"
#include "DraftWall.h"
#include "MakeKnots.h"
#include "VekCircle.h"
#include "VekCloneManager.h"
#include "VekCylinder.h"
#include "VekDraftSurface.h"
#include "VekEllipse.h"
#include "VekGenericRuledSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekLists.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathTransformation.h"
#include "VekNurbsCurve.h"
#include "VekPCircle.h"
#include "VekPNurbs.h"
#include "VekParabola.h"
#include "VekPlane.h"
#include "VekSurface.h"
#include "VekTransfoManager.h"
#include "pelmora/blend/VekDraftSurfaceComputer.h"
#include "pelmora/blend/VekDraftSurfaceTool.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

// Builds draft surfaces over one profile or over a chain of them and measures them against the
// rulings from which they were made. Model supplies profiles and unrun computers at a given scale.
// EvalDraft gives foot and ruling at a parameter, and the surface has to pass through foot +
// ruling * height. In chains each draft is first told its predecessor, then the junctions are
// computed, and only then are surfaces made, as a junction may lengthen the drafts on both sides.
// Later tests lengthen finished surfaces and compare the old and the new part.
constexpr double kDegree = VekPI / 180;
// The drafts made by Model::Draft are pulled along kUp. The three axes form a right-handed frame,
// so kUp ^ v is v turned to the left by a quarter.
const VekMathVector kX(1, 0, 0), kY(0, 1, 0), kUp(0, 0, 1);

// Its methods take sizes in units and multiply them by s themselves. Lengths read from results are
// already scaled and must be divided by s before they are passed in again.
struct Model : TestModel {
  using TestModel::TestModel;
  VekCurve* Line(const VekMathVector& from, const VekMathVector& to) {
    return factory->CreateLine(VekMathPoint() + from * s, VekMathPoint() + to * s);
  }
  // Angles are in radians, counted from kX towards y. A reversed y turns the circle's normal over,
  // and a y that leans tilts the plane.
  VekCurve* Arc(const VekMathVector& centre, double radius, double from, double to, const VekMathVector& y = kY) {
    return factory->CreateCircle(radius * s, VekMathPlane(VekMathPoint() + centre * s, kX, y), from, to);
  }
  // Calls f once for each of n + 1 evenly spaced values from 0 to 1, in rising order, so f may
  // draw random numbers.
  VekCurve* Spline(const std::function<VekMathVector(double)>& f, int n = 20) {
    VekMathSetOfPointsND points(3);
    for (int i = 0; i <= n; ++i) {
      const VekMathVector p = f(double(i) / n) * s;
      const double row[] = {p[0], p[1], p[2]};
      points.AddPoint(row);
    }
    return factory->CreateSpline(points);
  }
  // As drawing programs write it: it stands still where control points coincide.
  VekCurve* Cubic(const std::array<VekMathVector, 4>& corners) {
    VekMathSetOfPoints poles(4);
    for (int i = 0; i < 4; ++i) poles[i] = VekMathPoint() + corners[size_t(i)] * s;
    return factory->CreateNurbsCurve(MakeKnots(3, {0, 1}), 0, poles, nullptr);
  }
  // Heights are measured along the rulings, the first below 0 and the second above. A side of -1
  // is for a profile that runs against its chain. The caller owns the computer.
  std::unique_ptr<VekDraftSurfaceComputer> Draft(VekCurve* profile, double degrees, double low, double high,
                                                 int side = 1) {
    return std::unique_ptr<VekDraftSurfaceComputer>(
        CreateDraftSurfaceComputer(factory, profile, side, VekMathDirection(kUp), degrees, low * s, high * s, nullptr,
                                   nullptr, VekSkillUnrun, newest));
  }
};

// Makes a second surface in the same model. The image can be read after the run.
VekSurface* Copy(const Model& model, VekSurface* surface) {
  VekCloneManager clones(model.factory, VekCloneManagerDuplicate, model.newest);
  clones.Add(surface), clones.Run();
  return static_cast<VekSurface*>(clones.ReadImage(surface));
}

// The surface holds every ruling over the limits, and has the angle everywhere.
void ExpectDraft(const Model& model, VekDraftSurfaceComputer& draft, VekSurface* surface, double degrees) {
  // The tolerance of the model serves for all distances here.
  const double resolution = model.factory->GetResolution();
  VekCrvLimits limits;
  // Read from the computer and not from the profile, since both limits and heights may differ from
  // what was asked for.
  draft.GetLimits(limits);
  double heights[2];
  draft.GetHeights(heights[0], heights[1]);
  for (int i = 0; i <= 40; ++i) {
    // Forty-one places from end to end, both ends included, given as a share of the limits.
    VekCrvParam t;
    t.SetParam(i / 40., limits);
    VekMathPoint point;
    VekMathVector tangent, ruling, normal;
    draft.EvalDraft(t, point, tangent, ruling);
    VekSurParam at;
    // The surface may have other parameters than the profile, as a canonic one can, so the place
    // is asked for and not assumed.
    draft.GetSurfaceParam(t, at, surface);
    EXPECT_LT(surface->EvalPoint(at).DistanceTo(point), resolution) << i;
    // Both borders and a place between each of them and the profile.
    for (const double height : {heights[0], 0.3 * heights[0], 0.7 * heights[1], heights[1]}) {
      const VekMathPoint there = point + ruling * height;
      // Stops at a failure, because the lines below read the parameter that is found here.
      ASSERT_TRUE(surface->InvertPoint(there, at)) << i << " at " << height;
      EXPECT_LT(surface->EvalPoint(at).DistanceTo(there), resolution);
      ASSERT_TRUE(surface->EvalNormal(at, normal));
      // The wall makes the angle with kUp, so its normal makes the sine of it. The sign is
      // dropped, as the normal may point to either side.
      EXPECT_NEAR(std::fabs(normal * kUp), std::fabs(std::sin(degrees * kDegree)), 1e-4) << i << " at " << height;
      double overflow[4];
      draft.ComputeLimitOverflow(t, there, surface, nullptr, overflow);
      // A point within the borders goes beyond none of the four.
      for (const double length : overflow) EXPECT_NEAR(length, 0, resolution);
    }
  }
  // The curves that bound the surface at both ends have to reach from one height to the other.
  for (const int end : {0, 1}) {
    // The model owns its curves, so the deleter takes the border out of the factory instead of
    // deleting it.
    const std::unique_ptr<VekCurve, std::function<void(VekCurve*)>> border(
        end ? draft.CreateHighEndLimitCurve(surface) : draft.CreateLowEndLimitCurve(surface),
        [&](VekCurve* curve) { model.factory->Remove(curve); });
    ASSERT_TRUE(border);
    VekMathPoint point;
    VekMathVector tangent, ruling;
    draft.EvalDraft(end ? limits.GetHigh() : limits.GetLow(), point, tangent, ruling);
    VekCrvParam on;
    EXPECT_TRUE(border->InvertPoint(point + ruling * heights[0], on));
    EXPECT_TRUE(border->InvertPoint(point + ruling * heights[1], on));
  }
}

}  // namespace

TEST(DraftSurfaces, HaveTheAngleEverywhere) {
  for (const double scale : {1., 100.}) {
    Model model(scale);
    // Bends and climbs at once, so that neither a plane nor a cone can serve.
    const auto wave = [](double t) { return VekMathVector(80 * t, 8 * std::sin(5 * t), 5 * std::cos(4 * t)); };
    const struct {
      const char* name;
      VekCurve* profile;
    } profiles[] = {
        {"line", model.Line({3, 2, 1}, {40, 20, 5})},
        {"arc", model.Arc({5, 5, 5}, 40, 0.5, 2)},
        {"whole circle", model.Arc({5, 5, 5}, 40, 0, Vek2PI)},
        {"arc from above", model.Arc({5, 5, 5}, 40, 0.5, 2, kY * -1.)},
        {"leaning arc", model.Arc({5, 5, 5}, 40, 0.5, 2, kY + kUp * 0.3)},
        {"wave", model.Spline(wave)},
        {"drawn side", model.Cubic({{{3, 2, 1}, {3, 2, 1}, {40, 20, 5}, {40, 20, 5}}})},
    };
    for (const auto& p : profiles)
      for (const double degrees : {0., 5., -20.}) {
        SCOPED_TRACE(testing::Message() << p.name << ", " << degrees << " degrees, scale " << scale);
        const auto draft = model.Draft(p.profile, degrees, -10, 15);
        double most[2];
        // Status 1: nothing is shortened. The nearest apex is that of the arcs at -20 degrees, 40
        // / sin 20 = 117 away, far beyond 15.
        ASSERT_EQ(draft->GetMaxLength(most[0], most[1]), 1);
        // Set by CreateDraftSurface and read after it.
        VekMathSetOfPointsND* mapping = nullptr;
        VekSurface* const surface = draft->CreateDraftSurface(mapping);
        ASSERT_TRUE(surface);
        ExpectDraft(model, *draft, surface, degrees);
        EXPECT_GE(mapping->GetNumberOfPoints(), 2);
      }
  }
}

// The rulings of a cone meet in its apex: a draft asked for beyond ends there.
TEST(DraftSurfaces, GoWithAllThatCarriesThem) {
  Model model;
  for (VekCurve* const profile :
       {model.Line({3, 2, 1}, {40, 20, 5}), model.Arc({5, 5, 5}, 40, 0.5, 2),
        model.Spline([](double t) { return VekMathVector(80 * t, 8 * std::sin(5 * t), 0); })}) {
    // Counted after the profile was made, so that it holds what must remain.
    const int before = model.factory->GetNumberOfObjects();
    VekMathSetOfPointsND* mapping = nullptr;
    // The computer lives to the end of this statement only. The surface has to stand without it.
    VekSurface* const surface = model.Draft(profile, 5, -10, 15)->CreateDraftSurface(mapping);
    ASSERT_TRUE(surface);
    // Curves and surfaces that were made just to carry the draft have to go with it, or the count
    // below would be higher.
    model.factory->Remove(surface, 1);
    EXPECT_EQ(model.factory->GetNumberOfObjects(), before) << profile->IsA();
  }
}

// A radius of 40 at 30 degrees has its apex 40 / sin 30 = 80 away, nearer than the 100 asked for
// on both sides. The sign of the angle decides on which side that is.
TEST(DraftSurfaces, EndAtTheirApex) {
  for (const double scale : {1., 100.})
    for (const double degrees : {30., -30.}) {
      Model model(scale);
      const auto draft = model.Draft(model.Arc({0, 0, 5}, 40, 0, Vek2PI), degrees, -100, 100);
      VekMathSetOfPointsND* mapping = nullptr;
      VekSurface* const surface = draft->CreateDraftSurface(mapping);
      // Start values that any radius replaces.
      double u0, v0, u1, v1, least = 1e9, most = 0;
      surface->GetLimits().GetExtremities(u0, v0, u1, v1);
      // One ruling will do, at its two ends: the border near the apex and the one far from it.
      for (const double v : {v0, v1}) {
        const VekMathPoint p = surface->EvalPoint(surface->CreateParam(u0, v));
        const double radius = std::hypot(p.GetX(), p.GetY());
        least = std::min(least, radius), most = std::max(most, radius);
        // On a ruling with 30 degrees the rise is the change of radius by tan 30, hence the root
        // of 3. The circle lies at height 5.
        EXPECT_NEAR(std::fabs(p.GetZ() - 5 * scale), std::fabs(radius - 40 * scale) * std::sqrt(3), 1e-6 * scale);
      }
      // The tolerance is wide here, so the surface may stop just before the apex.
      EXPECT_NEAR(least, 0, 1e-2 * scale);
      // The other side keeps its full length: 40 + 100 * sin 30 = 90.
      EXPECT_NEAR(most, 90 * scale, 1e-6 * scale);
    }
}

// Wherever a profile says that a draft can be built, it can: also up to places where the rulings run along the profile,
// or meet at the border.
TEST(DraftSurfaces, FillTheAreasOfTheirProfile) {
  std::mt19937 random(11);
  std::uniform_real_distribution<double> number(-1, 1);
  // Counts the surfaces built, so that the test cannot pass by skipping all areas.
  int surfaces = 0;
  for (int run = 0; run < 40; ++run) {
    SCOPED_TRACE(run);
    Model model(run % 4 == 0 ? 100 : 1);
    VekCurve* const profile = model.Spline(
        [&](double t) { return VekMathVector(80 * t + 3 * number(random), 8 * number(random), 10 * number(random)); },
        8);
    const double degrees = 40 * number(random);
    // Asked for heights that may be too much, and used just to learn the areas and what each can
    // carry.
    const auto whole = model.Draft(profile, degrees, -30, 30);
    for (int i = 1; i <= whole->GetNumberOfValidAreas(); ++i) {
      VekCrvParam low, high;
      double heights[2];
      whole->GetValidArea(i, low, high, nullptr, nullptr, &heights[0], &heights[1]);
      // Slivers shorter or lower than a tenth of a unit are left out.
      if (high.GetParam() - low.GetParam() < 0.1 * model.s || heights[1] - heights[0] < 0.1 * model.s) continue;
      // The heights come back scaled, and Draft multiplies by s again.
      const auto draft = model.Draft(profile, degrees, heights[0] / model.s, heights[1] / model.s);
      // Exactly the limits that were reported, so that the surface has to reach up to the critical
      // places themselves.
      draft->SetLimits(VekCrvLimits(low, high));
      VekMathSetOfPointsND* mapping = nullptr;
      VekSurface* const surface = draft->CreateDraftSurface(mapping);
      ASSERT_TRUE(surface) << i;
      ++surfaces;
      // Places inside the area. At its very ends a ruling may be undefined.
      for (int k = 1; k < 200; ++k) {
        const double t = std::lerp(low.GetParam(), high.GetParam(), k / 200.);
        VekMathPoint point;
        VekMathVector tangent, ruling;
        // The surface takes the profile's parameter as its first and the height as its second, so
        // both can be compared without inverting.
        draft->EvalDraft(profile->CreateParam(t), point, tangent, ruling);
        for (const double height : heights)
          EXPECT_LT(surface->EvalPoint(surface->CreateParam(t, height)).DistanceTo(point + ruling * height),
                    1e-3 * model.s)
              << i << " at " << k;
      }
    }
  }
  EXPECT_GT(surfaces, 40);
}

// At its foot an arc runs along the pulling direction: whoever asks for all of it must hear that nothing stands there.
TEST(DraftSurfaces, AreRefusedWhereThereIsNoRuling) {
  Model model;
  // The arc stands upright and runs from its top, where it is level, a quarter round to where it
  // runs straight down. There no plane through the tangent can make 5 degrees with kUp.
  const auto draft = model.Draft(model.Arc({}, 10, VekPIBY2, VekPI, kUp), 5, -20, 20);
  VekMathSetOfPointsND* mapping = nullptr;
  EXPECT_ANY_THROW(draft->CreateDraftSurface(mapping));
  // Starts with values other than the expected 0, to see that they are really written.
  double heights[2] = {1, 1};
  draft->GetHeightAdjustment(heights, model.newest);
  EXPECT_EQ(heights[0], 0);
  EXPECT_EQ(heights[1], 0);
}

// Up to a kink a draft is that of the part that ends there, also when the profile is another curve than that on the
// support.
TEST(DraftSurfaces, EndAtKinksOfTheirProfile) {
  Model model;
  VekSurface* const wall = model.factory->CreateCylinder(VekMathAxis(), 40, 0, 60, 0, VekPI);
  // Five pairs of surface parameters. The border arrives at (70, 10) in the direction (30, -5) and
  // leaves it in the direction (10, 10).
  const double onWall[] = {10, 10, 40, 15, 70, 10, 80, 20, 115, 40};
  // A knot of multiplicity 2 in a curve of degree 2 lets the direction jump there, which puts the
  // kink at parameter 60.
  VekPCurve* const border = model.factory->CreatePNurbs(MakeKnots(2, {0, 60, 100}, {2}), 0, onWall, nullptr, wall);
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(border);
  for (const bool varies : {false, true})
    for (const int part : {0, 1}) {
      SCOPED_TRACE(testing::Message() << (varies ? "varying angle, part " : "part ") << part);
      // With a varying angle the profile is the edge, while the border on the cylinder still
      // serves as the curve on the support.
      VekCurve* const profile = varies ? static_cast<VekCurve*>(edge) : border;
      // Part 0 runs from 0 to 60 and part 1 from 60 to 100, so the kink ends the one and begins
      // the other.
      const VekCrvLimits limits(profile->CreateParam(60. * part), profile->CreateParam(60 + 40. * part));
      const std::unique_ptr<VekDraftSurfaceComputer> draft(
          varies
              ? VekCreateVarDraftSurfaceComputer(model.factory, profile, 1, limits, border, edge, VekMathDirection(kUp),
                                                 model.factory->CreateLinearLaw(0, 5, 100, 15), nullptr, -5, 5, 1,
                                                 nullptr, VekSkillUnrun, model.newest)
              : CreateDraftSurfaceComputer(model.factory, profile, 1, VekMathDirection(kUp), 15, -5, 5, &limits,
                                           nullptr, VekSkillUnrun, model.newest));
      VekMathSetOfPointsND* mapping = nullptr;
      const VekSurface* const surface = draft->CreateDraftSurface(mapping);
      VekMathVector rulings[2], along[2], across;
      for (const int k : {0, 1}) {
        // First the kink itself, then a place a little inside the part: before 60 for part 0 and
        // after it for part 1.
        const double at = 60 + k * (part == 0 ? -1e-4 : 1e-4);
        VekMathPoint point;
        draft->EvalDraft(profile->CreateParam(at), point, across, rulings[k]);
        EXPECT_LT(surface->EvalPoint(surface->CreateParam(at, 5)).DistanceTo(point + rulings[k] * 5), 1e-3);
        // The surface's derivative on the upper border. The second result is not needed and lands
        // in a vector that serves as scratch space.
        surface->EvalFirstDeriv(surface->CreateParam(at, 5), along[k], across);
      }
      // Were the ruling at 60 taken from the far side of the kink, it would jump here. Both have
      // to belong to this part.
      EXPECT_LT((rulings[1] - rulings[0]).Norm(), 1e-4);
      EXPECT_LT((along[1] - along[0]).Norm(), 1e-3);
    }
}

// Along a chain the surfaces reach each other afterwards. A profile that runs against the chain has the opposite angle.
TEST(DraftSurfaces, JoinThoseOfNeighbours) {
  const VekMathVector corner(50, 0, 0);
  // A level unit vector at this angle from kX.
  const auto turned = [](double radians) { return VekMathVector(std::cos(radians), std::sin(radians), 0.); };
  // At height 20 and 10 degrees the border is 20 * sin 10 = 3.5 aside of the profile, so this turn
  // opens a gap of 0.0028, more than the 0.001 allowed below.
  const double little = 8e-4;  // radians: nobody sees such a corner, but far from the profile it gapes
  for (const double scale : {1., 100.})
    for (const bool isTurned : {false, true}) {
      Model model(scale);
      // Leaves the corner in the turned direction, then bends to the left and rises with the
      // square of t.
      const auto bow = [&](double turn) {
        return model.Spline(
            [=](double t) { return corner + turned(turn) * (50 * t) + kY * (12 * t * t) + kUp * t * t; });
      };
      const struct {
        const char* name;
        VekCurve* next;
        // How the first draft ends and how the next one begins. In these rows 0 goes with profiles
        // that run on, or nearly so, and 1 with lines that meet in a corner.
        int states[2];
        // Whether the next draft has to begin before its own profile to reach the first one.
        bool isLonger = false;
      } cases[] = {
          {"line that turns left", model.Line(corner, corner + turned(0.5 * VekPI) * 50), {1, 1}, true},
          {"line that turns right", model.Line(corner, corner + turned(-0.6) * 50), {1, 1}, true},
          {"line that hardly turns", model.Line(corner, corner + turned(little) * 50), {0, 0}, true},
          {"line that goes on", model.Line(corner, corner * 2), {0, 0}},
          {"tangent arc", model.Arc(corner + kY * 20, 20, -0.5 * VekPI, 0), {0, 0}},
          {"arc that hardly turns",
           model.Arc(corner + turned(0.5 * VekPI + little) * 20, 20, little - 0.5 * VekPI, 0),
           {6, 6}},
          {"bow that hardly turns", bow(little), {0, 3}},
          {"bow that turns", bow(-0.5), {1, 2}, true},
      };
      for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.name << (isTurned ? ", turned, scale " : ", scale ") << scale);
        // The same segment in either direction. Turned, it starts in the corner.
        VekCurve* const first = isTurned ? model.Line(corner, {0, 0, 0}) : model.Line({0, 0, 0}, corner);
        // Kept from before the junction, which may move the limits of the draft.
        const VekCrvLimits whole = c.next->GetLimits();
        // Running against the chain swaps left and right, so angle and side both change their sign
        // to describe the same wall.
        const auto before = model.Draft(first, isTurned ? -10 : 10, -20, 20, isTurned ? -1 : 1),
                   after = model.Draft(c.next, 10, -20, 20);
        // The joint lies at the corner, which is the low end of a turned first profile and the
        // high end otherwise.
        after->SetPreviousDraftSurfaceComputer(
            before.get(), isTurned ? first->GetLimits().GetLow() : first->GetLimits().GetHigh(), whole.GetLow());
        after->ComputeJunctions();
        // Index 1 means the side towards the next draft, not the high end of the profile: it is
        // the same for a turned one.
        EXPECT_EQ(before->GetJunctionState(1), c.states[0]);
        EXPECT_EQ(after->GetJunctionState(0), c.states[1]);
        VekCrvLimits longer;
        after->GetLimits(longer);
        // Compared with the limits from before: a lower start shows that the draft now reaches
        // back beyond its profile.
        EXPECT_EQ(longer.GetLowParam() < whole.GetLowParam(), c.isLonger);
        VekMathSetOfPointsND* mapping = nullptr;
        // Made after the junctions, so that both surfaces already have their new ends.
        VekSurface* const surfaces[] = {before->CreateDraftSurface(mapping), after->CreateDraftSurface(mapping)};
        ASSERT_TRUE(surfaces[0] && surfaces[1]);
        if (c.states[1] == 2) continue;  // they cross
        // The border at the corner, again the low one if the first profile is turned.
        VekCurve* const ends[] = {
            isTurned ? before->CreateLowEndLimitCurve(surfaces[0]) : before->CreateHighEndLimitCurve(surfaces[0]),
            after->CreateLowEndLimitCurve(surfaces[1])};
        for (int i = 0; i <= 10; ++i) {
          VekCrvParam at;
          at.SetParam(i / 10., ends[0]->GetLimits());
          const VekMathPoint p = ends[0]->EvalPoint(at);
          // Points of one end curve must lie on the other. Inverting finds the parameter there, as
          // the two curves need not run alike.
          ASSERT_TRUE(ends[1]->InvertPoint(p, at)) << i;
          // A cone keeps its shape, and so does the plane beside it.
          EXPECT_LT(ends[1]->EvalPoint(at).DistanceTo(p), (c.states[1] == 6 ? 20 * little : 1e-3) * scale);
        }
        if (c.states[1] != 3) continue;
        // What was turned to its neighbour goes on from there, and so does a copy.
        for (VekSurface* const surface : {Copy(model, surfaces[1]), surfaces[1]}) {
          // The start is read before lengthening, and the growth is measured from it.
          const VekSurParam from = surface->GetMaxLimits().GetLow();
          const std::unique_ptr<VekExtrapolSurface> op(
              CreateExtrapolation(model.factory, surface, &from, VekExtrapolSurface::LowU,
                                  VekMathVector2D(3 * scale, 0), 0, VekSkillRunNow, model.newest));
          // Asked for 3 more, it must give at least 2.
          EXPECT_LT(surface->GetMaxLimits().GetLow().GetParamU(), from.GetParamU() - 2 * scale);
        }
      }
    }
}

// Drafts of different angles on the two halves of a straight edge cross in the edge only. At a corner they grow beyond
// their profiles, whatever the length of a unit of the parameter is.
TEST(DraftSurfaces, TellHowTheyJoin) {
  for (const double scale : {1., 100.}) {
    SCOPED_TRACE(scale);
    Model model(scale);
    // Its parameter runs from 0 to 1 whatever the length. One unit is about 36.9 long at scale 1,
    // whereas a line from CreateLine is measured along its length.
    const auto straight = [&](const VekMathVector& from, const VekMathVector& to) {
      VekMathSetOfPoints poles(2);
      poles[0] = VekMathPoint() + from * scale, poles[1] = VekMathPoint() + to * scale;
      return model.factory->CreateNurbsCurve(MakeKnots(1, {0, 1}), 0, poles, nullptr);
    };
    const VekMathVector start(3, 4, 5), along = VekMathVector(0.6, 0.7, 0) * 40, end = start + along, aside(-30, 20, 0);
    // Two halves of one straight edge as lines, the same as spline curves, and two spline curves
    // with a corner between them.
    const struct {
      VekCurve *first, *next;
      int state;
    } cases[] = {{model.Line(start, end), model.Line(end, end + along), 4},
                 {straight(start, end), straight(end, end + along), 6},
                 {straight(start, end), straight(end, end + aside), 2}};
    for (const auto& c : cases) {
      // The angles 10 and 20 give walls that lean differently, so even on a straight edge they
      // have just the edge in common.
      const auto before = model.Draft(c.first, 10, -3, 5), after = model.Draft(c.next, 20, -3, 5);
      after->SetPreviousDraftSurfaceComputer(before.get(), c.first->GetLimits().GetHigh(),
                                             c.next->GetLimits().GetLow());
      after->ComputeJunctions();
      // Both sides have to tell the same about their joint.
      EXPECT_EQ(before->GetJunctionState(1), c.state);
      EXPECT_EQ(after->GetJunctionState(0), c.state);
    }
  }
}

// Walls that are nearly one meet far away. A profile may end a little before the place where it is joined.
TEST(DraftSurfaces, ReachTheirNeighboursWhateverTheParameters) {
  // With a turn of 1e-4 a wall gains one unit sideways over 10,000 along, so walls of different
  // angles come together again only very far out.
  constexpr double kLength = 50, kTurn = 1e-4;
  // Kept as lengths, to compare the ranges with one another.
  std::vector<double> reached;
  // The same curve with one unit of parameter per unit of length, with a fiftieth of that and with
  // a hundredfold.
  for (const double range : {kLength, 1., 5000.}) {
    Model model;
    const auto straight = [&](const VekMathVector& from, const VekMathVector& along) {
      VekMathSetOfPoints poles(2);
      poles[0] = VekMathPoint() + from, poles[1] = poles[0] + along * kLength;
      return model.factory->CreateNurbsCurve(MakeKnots(1, {0, range}), 0, poles, nullptr);
    };
    VekCurve *const first = straight({0, 0, 0}, kX), *const next =
                                                         straight(kX * kLength, {std::cos(kTurn), std::sin(kTurn), 0});
    const auto before = model.Draft(first, 10, -20, 20), after = model.Draft(next, 5, -20, 20);
    // Units of parameter for one unit of length. All places below are converted by it.
    const double unit = range / kLength;
    // The joint is named half a thousandth beyond the profile's end, which must be taken as the
    // end.
    after->SetPreviousDraftSurfaceComputer(before.get(), first->CreateParam(range + 5e-4 * unit),
                                           next->GetLimits().GetLow());
    after->ComputeJunctions();
    VekCrvLimits longer;
    before->GetLimits(longer);
    // Divided by the unit, to give a length that no longer depends on the range.
    reached.push_back(longer.GetHighParam() / unit);
    EXPECT_GT(reached.back(), 20'000);
    // The first range is the reference: a result that mixed up parameter and length would be wrong
    // by the ratio of the units.
    EXPECT_NEAR(reached.back(), reached[0], 1) << range;
  }
}

// All round a part each surface ends where the next one begins: at corners, and where planes run on into cones.
TEST(DraftSurfaces, CloseAllRound) {
  using Profiles = std::vector<VekCurve*>;
  const auto turned = [](double radius, double turn) {
    return VekMathVector(radius * std::cos(turn), radius * std::sin(turn), 0.);
  };
  const auto polygon = [&](Model& m, const std::vector<VekMathVector>& corners) {
    Profiles lines;
    // The remainder leads the last line back to the first corner.
    for (size_t k = 0; k < corners.size(); ++k) lines.push_back(m.Line(corners[k], corners[(k + 1) % corners.size()]));
    return lines;
  };
  // Runs round counterclockwise, with arc and line in turn. Each line leaves its arc as a tangent,
  // so no joint has a corner.
  const auto rounded = [&](Model& m, double x, double y, double radius) {
    Profiles all;
    const VekMathVector centres[] = {{x, y, 0}, {-x, y, 0}, {-x, -y, 0}, {x, -y, 0}};
    for (int k = 0; k < 4; ++k) {
      // Each arc takes the next quarter, starting at kX.
      const double from = 0.5 * VekPI * k, to = from + 0.5 * VekPI;
      all.push_back(m.Arc(centres[k], radius, from, to));
      // From the end of this arc to the same angle on the next one.
      all.push_back(m.Line(centres[k] + turned(radius, to), centres[(k + 1) % 4] + turned(radius, to)));
    }
    return all;
  };
  const struct {
    const char* name;
    // A function and not the curves themselves, since they belong to a model and each run makes
    // its own.
    std::function<Profiles(Model&)> make;
  } cases[] = {
      {"box",
       [&](Model& m) {
         return polygon(m, {{40, 20, 0}, {-40, 20, 0}, {-40, -20, 0}, {40, -20, 0}});
       }},
      {"notched box",
       [&](Model& m) {
         // Five corners turn left and the one in the middle turns right, so drafts must be
         // lengthened at some joints and cut back at others.
         return polygon(m, {{40, 30, 0}, {-40, 30, 0}, {-40, -30, 0}, {0, -30, 0}, {0, 0, 0}, {40, 0, 0}});
       }},
      {"rounded box", [&](Model& m) { return rounded(m, 30, 10, 15); }},
      {"oval of four arcs",
       [&](Model& m) {
         // The centres are 25 apart, the hypotenuse of 15 and 20, and that is 35 - 10: the small
         // circle touches the large one from inside and the tangents agree.
         const double turn = std::atan2(15, 20);  // 35 and 10 touch where the line of both centres ends
         return Profiles{m.Arc({20, 0, 0}, 10, -turn, turn), m.Arc({0, -15, 0}, 35, turn, VekPI - turn),
                         m.Arc({-20, 0, 0}, 10, VekPI - turn, VekPI + turn),
                         m.Arc({0, 15, 0}, 35, VekPI + turn, Vek2PI - turn)};
       }},
  };
  for (const auto& c : cases)
    for (const double scale : {1., 100.})
      for (const double degrees : {5., -5.}) {
        SCOPED_TRACE(testing::Message() << c.name << ", scale " << scale << ", " << degrees << " degrees");
        Model model(scale);
        const Profiles profiles = c.make(model);
        std::vector<std::unique_ptr<VekDraftSurfaceComputer>> drafts;
        for (VekCurve* const profile : profiles) drafts.push_back(model.Draft(profile, degrees, -20, 20));
        const size_t count = drafts.size();
        for (size_t k = 0; k < count; ++k) {
          // The count is added first, because k is unsigned: with four drafts, 0 leads to 3.
          const size_t last = (k + count - 1) % count;
          // Closes the ring: the first draft gets the last one as its predecessor.
          drafts[k]->SetPreviousDraftSurfaceComputer(drafts[last].get(), profiles[last]->GetLimits().GetHigh(),
                                                     profiles[k]->GetLimits().GetLow());
        }
        // All links have to be set by now, and no surface made yet. Computing one junction also
        // changes the end of the predecessor, which the first draft learns through the last one.
        for (const auto& draft : drafts) draft->ComputeJunctions();
        std::vector<VekSurface*> surfaces;
        VekMathSetOfPointsND* mapping = nullptr;
        for (const auto& draft : drafts) surfaces.push_back(draft->CreateDraftSurface(mapping));
        for (size_t k = 0; k < count; ++k) {
          const size_t last = (k + count - 1) % count;
          // One joint at a time: the end of the predecessor and the beginning of this draft.
          VekCurve* const ends[] = {drafts[last]->CreateHighEndLimitCurve(surfaces[last]),
                                    drafts[k]->CreateLowEndLimitCurve(surfaces[k])};
          for (int i = 0; i <= 10; ++i) {
            VekCrvParam at;
            at.SetParam(i / 10., ends[0]->GetLimits());
            const VekMathPoint p = ends[0]->EvalPoint(at);
            ASSERT_TRUE(ends[1]->InvertPoint(p, at)) << k << " at " << i;
            EXPECT_LT(ends[1]->EvalPoint(at).DistanceTo(p), 1e-3 * scale) << k;
          }
        }
      }
}

// Where a curved draft meets another one at a corner, both reach beyond their common line, from border to border.
TEST(DraftSurfaces, CrossTheirNeighboursAtCorners) {
  const VekMathVector corner(50, 0, 0);
  // One turn to the left and one to the right, so that the walls are seen from both sides of a
  // corner.
  for (const double turn : {0.8, -0.8}) {
    Model model;
    // A unit vector at right angles to the next profile. An arc around corner + left * 60
    // therefore starts in the corner and leaves it along this direction.
    const VekMathVector along(std::cos(turn), std::sin(turn), 0), left = kUp ^ along;
    const struct {
      const char* name;
      VekCurve *first, *next;
    } cases[] = {
        {"line and arc", model.Line({0, 0, 0}, corner),
         model.Arc(corner + left * 60, 60, turn - 0.5 * VekPI, turn - 0.5)},
        {"climbing lines", model.Line(corner - kX * 50 + kUp * 20, corner),
         model.Line(corner, corner + along * 50 + kUp * 20)},
        {"line and climbing line", model.Line({0, 0, 0}, corner), model.Line(corner, corner + along * 50 + kUp * 25)},
        {"drawn sides", model.Cubic({{{0, 0, 0}, {0, 0, 0}, corner, corner}}),
         model.Cubic({{corner, corner, corner + along * 50, corner + along * 50}})},
        {"arc and line", model.Arc({50, 60, 0}, 60, -0.5 * VekPI - 1, -0.5 * VekPI),
         model.Line(corner, corner + along * 50)},
        {"arc and arc", model.Arc({50, 60, 0}, 60, -0.5 * VekPI - 1, -0.5 * VekPI),
         model.Arc(corner + left * 60, 60, turn - 0.5 * VekPI, turn - 0.5)},
        {"bow and arc", model.Spline([&](double t) { return VekMathVector(50 * t, 8 * t * (1 - t), 3 * t * (1 - t)); }),
         model.Arc(corner + left * 60, 60, turn - 0.5 * VekPI, turn - 0.5)},
    };
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.name << ", turned by " << turn);
      const auto before = model.Draft(c.first, 10, -20, 20), after = model.Draft(c.next, 10, -20, 20);
      after->SetPreviousDraftSurfaceComputer(before.get(), c.first->GetLimits().GetHigh(),
                                             c.next->GetLimits().GetLow());
      after->ComputeJunctions();
      // At a corner both drafts must report one of the two states, on either side of the joint.
      for (const int state : {before->GetJunctionState(1), after->GetJunctionState(0)})
        EXPECT_TRUE(state == 1 || state == 2);
      VekMathSetOfPointsND* mapping = nullptr;
      VekSurface* const surfaces[] = {before->CreateDraftSurface(mapping), after->CreateDraftSurface(mapping)};
      // Intersecting the finished surfaces shows how far both of them reach along their common
      // line.
      const std::unique_ptr<VekIntersectionSurSur> crossing(
          VekCreateIntersection(model.factory, model.newest, surfaces[0], surfaces[1], VekSkillRunNow));
      double low = 0, high = 0;
      for (crossing->BeginningCurve(); crossing->NextCurve();) {
        const VekCurve* const line = crossing->GetCurve();
        VekCrvParam on;
        // The surfaces may cross elsewhere, too. Just the curves through the corner count.
        if (!line->InvertPoint(VekMathPoint() + corner, on)) continue;
        // Both ends of each such curve are looked at, since its direction is not known, and the
        // line may come in several pieces.
        for (const VekCrvParam& end : {line->GetLimits().GetLow(), line->GetLimits().GetHigh()}) {
          const double height = line->EvalPoint(end).GetZ();
          low = std::min(low, height), high = std::max(high, height);
        }
      }
      // Rulings of length 20 that lean by 10 degrees end 19.7 above and below the profile.
      const double border = 20 * std::cos(10 * kDegree);
      EXPECT_LE(low, -border + 0.1);  // a bow's border is not quite level
      EXPECT_GE(high, border - 0.1);
    }
  }
}

// A keyhole: between its two walls the round part goes on until it is closed.
TEST(DraftSurfaces, GoOnceRoundACircleAtMost) {
  // In radians. A full turn is 6.283, so the openings are about 0.48 and 0.08 wide.
  for (const double turn : {5.8, 6.2}) {
    SCOPED_TRACE(turn);
    Model model;
    VekCurve* const arc = model.Arc({0, 0, 0}, 20, 0, turn);
    const VekMathPoint ends[] = {arc->EvalPoint(arc->GetLimits().GetLow()), arc->EvalPoint(arc->GetLimits().GetHigh())};
    // Both walls run along kX, one towards the start of the arc and the other away from its end.
    VekCurve *const before = model.factory->CreateLine(ends[0] + kX * 40, ends[0]), *const next =
                                                                                        model.factory->CreateLine(
                                                                                            ends[1], ends[1] + kX * 40);
    const auto first = model.Draft(before, 10, -20, 20), round = model.Draft(arc, 10, -20, 20),
               last = model.Draft(next, 10, -20, 20);
    // The round part is in the middle of the chain and gets a neighbour at both ends.
    round->SetPreviousDraftSurfaceComputer(first.get(), before->GetLimits().GetHigh(), arc->GetLimits().GetLow());
    last->SetPreviousDraftSurfaceComputer(round.get(), arc->GetLimits().GetHigh(), next->GetLimits().GetLow());
    // The middle draft alone is asked. It has to treat the joint to its successor as well.
    round->ComputeJunctions();
    VekCrvLimits limits;
    round->GetLimits(limits);
    // The parameter of the circle is a length: 20 * 5.8 = 116 to begin with, and at least 1 more
    // afterwards.
    EXPECT_GT(limits.GetHighParam() - limits.GetLowParam(), 20 * turn + 1);
    // Two walls that hardly open would ask for more than a turn, but beyond 20 * 6.283 = 125.7 the
    // surface would lie on itself.
    EXPECT_LE(limits.GetHighParam() - limits.GetLowParam(), 20 * Vek2PI + 1e-9);
  }
}

// The profile climbs more and more: beyond its end it is too steep for a draft.
TEST(DraftSurfaces, LeaveProfilesAloneThatCannotGoOn) {
  Model model;
  // The last two poles differ by (10, 0, 20), so the curve ends with a slope of about 63 degrees
  // and would get steeper still.
  const VekMathPoint poles[] = {{0, 0, 0}, {10, 0, 0}, {20, 0, 20}};
  VekCurve* const profile =
      model.factory->CreateNurbsCurve(MakeKnots(2, {0, 30}), 0, VekMathSetOfPoints(poles, 3), nullptr);
  const VekMathPoint corner = profile->EvalPoint(profile->GetLimits().GetHigh());
  const VekMathVector end = corner - VekMathPoint();
  // Leaves the end at a right angle, which calls for lengthening the first draft.
  VekCurve* const next = model.Line(end, end + kY * 40);
  // Kept from before the junction, to see afterwards whether the curve itself was touched.
  const VekCrvLimits whole = profile->GetMaxLimits();
  const VekMathVector tangent = profile->EvalFirstDeriv(whole.GetHigh());
  // The angle between tangent and kUp at the end, 26.57 degrees. No draft can lean further there.
  const double steepest = std::acos(tangent * kUp / tangent.Norm()) / kDegree;
  // A tenth of a degree less still stands on the whole profile, but would fail just beyond it.
  const auto before = model.Draft(profile, steepest - 0.1, -1, 1), after = model.Draft(next, 5, -1, 1);
  after->SetPreviousDraftSurfaceComputer(before.get(), whole.GetHigh(), next->GetLimits().GetLow());
  after->ComputeJunctions();
  // The joint stays open and is reported so, instead of being forced.
  EXPECT_EQ(before->GetJunctionState(1), 6);
  EXPECT_EQ(profile->GetMaxLimits().GetHigh(), whole.GetHigh());
}

// Cones reach over their whole profile, or over another part of it, and heights may be given along the direction.
TEST(DraftSurfaces, CoverWhatIsAskedFor) {
  Model model;
  // From 0.5 to 2 on radius 20, so its parameter, a length, runs from 10 to 40.
  VekCurve* const arc = model.Arc({0, 0, 0}, 20, 0.5, 2);
  const auto draft = model.Draft(arc, 30, -5, 10);
  // From now on the heights are taken along kUp, and each ruling has to be longer than that.
  draft->UpdateHeightsWithAngle();
  double heights[2];
  draft->GetHeights(heights[0], heights[1]);
  // A rise of 10 needs 10 / cos 30 = 11.55 along a ruling.
  EXPECT_NEAR(heights[1], 10 / std::cos(30 * kDegree), 1e-9);
  EXPECT_TRUE(draft->IsConical());
  VekMathSetOfPointsND* mapping = nullptr;
  const auto getArc = [&](const VekSurface* surface, double height) {  // its length at a height
    double low, high, v;
    // Both ends of the second parameter go into v and are not used, as the height is given.
    surface->GetLimits().GetExtremities(low, v, high, v);
    const VekMathPoint from = surface->EvalPoint(surface->CreateParam(low, height)),
                       to = surface->EvalPoint(surface->CreateParam(high, height));
    // Turns the chord between the ends back into an angle: 40 is the diameter, so this holds at
    // height 0.
    return 2 * std::asin(from.DistanceTo(to) / 40);
  };
  // From 12 to 32 it is 20 along the arc, which is 1 radian on radius 20.
  EXPECT_NEAR(getArc(draft->CreateCanonicDraftSurface(mapping, 12, 32), 0), 1, 1e-6);
  // Covers the profile from 0.5 to 2.
  EXPECT_NEAR(getArc(draft->CreateCanonicMappingDraftSurface(mapping), 0), 1.5, 1e-6);
  draft->SetLimits(VekCrvLimits(15, 30, arc->GetParamReference()));
  draft->SetWholeCurveCanonic();
  VekSurface* const surface = draft->CreateDraftSurface(mapping);
  // The limits 15 and 30 count, 15 / 20 = 0.75, although the cone is set to follow the whole
  // curve.
  EXPECT_NEAR(getArc(surface, 0), 0.75, 1e-6);
  // The rulings meet 40 away: at 35 the border is an eighth as long, but still crosses them at a right angle.
  const auto steep = model.Draft(arc, 30, -35, 35);
  steep->GetHeightAdjustment(heights, model.newest);
  // The adjusted height stays at 0.95 of what was asked for: 33.25 instead of 35.
  EXPECT_NEAR(heights[0], -0.95 * 35, 1e-9);
  // A profile that climbs leaves its rulings at less than that: there the border turns into them before they meet.
  VekCurve* const climbing =
      model.Spline([](double t) { return VekMathVector(20 * std::cos(t), 20 * std::sin(t), 12 * t); });
  const auto twisted = model.Draft(climbing, 30, -60, 60);
  twisted->GetHeightAdjustment(heights, model.newest);
  for (const VekCrvParam& end : {climbing->GetLimits().GetLow(), climbing->GetLimits().GetHigh()})
    for (const double height : heights) {
      // A point of the border at this height, in the parameter of the profile. It is also used a
      // little beyond both ends.
      const auto evalBorder = [&](double t) {
        VekMathPoint point;
        VekMathVector tangent, ruling;
        twisted->EvalDraft(climbing->CreateParam(t), point, tangent, ruling);
        return point + ruling * height;
      };
      VekMathPoint point;
      VekMathVector tangent, ruling;
      twisted->EvalDraft(end, point, tangent, ruling);
      // A difference over 2e-4 gives the direction of the border at the end. Its length does not
      // matter, since it is divided out below.
      const VekMathVector along = evalBorder(end.GetParam() + 1e-4) - evalBorder(end.GetParam() - 1e-4);
      // The cosine falls as the angle grows, so this demands at least 6.9 degrees between border
      // and ruling.
      EXPECT_LE(std::fabs(along * ruling) / along.Norm(), std::cos(6.9 * kDegree)) << height;
    }
}

// A bow with a tight bend in the middle, where long rulings meet.
TEST(DraftSurfaces, LeaveOutTwistsAndKeepGivenPlaces) {
  Model model;
  // A hyperbola with radius 4 at its vertex. At 20 degrees the rulings there meet after 4 / sin 20
  // = 11.7, far short of 40.
  VekCurve* const profile =
      model.Spline([](double t) { return VekMathVector(80 * t - 40, -std::hypot(80 * t - 40, 4), 0); }, 40);
  const VekCrvLimits whole = profile->GetLimits();
  const auto draft = model.Draft(profile, 20, -40, 40);
  double lengths[2];
  EXPECT_NE(draft->GetMaxLength(lengths[0], lengths[1]), 1);
  // Before splitting it is one area with shortened heights.
  EXPECT_EQ(draft->GetNumberOfValidAreas(), 1);
  draft->SetUntwistByNupletSplitting();
  // Splitting leaves out the bend and gives the parts on both sides their heights back. The loop
  // below reads exactly two.
  ASSERT_EQ(draft->GetNumberOfValidAreas(), 2);
  for (const int i : {1, 2}) {
    VekCrvParam low, high;
    draft->GetValidArea(i, low, high, nullptr, nullptr, &lengths[0], &lengths[1]);
    // The outer ends must be the profile's own, so that only the middle is missing.
    EXPECT_EQ(i == 1 ? low : high, i == 1 ? whole.GetLow() : whole.GetHigh());
    // Each side has to keep more than a quarter of the profile.
    EXPECT_GT(high.GetParam() - low.GetParam(), 0.25 * whole.GetHighParam());
    EXPECT_NEAR(lengths[0], -40, 1e-3);
    EXPECT_NEAR(lengths[1], 40, 1e-3);
  }
  // Sections stand where the caller asks for them.
  const auto shorter = model.Draft(profile, 20, -1, 1);
  // The list takes the addresses of these parameters, so they have to outlive it and the use of
  // the computer.
  VekCrvParam stops[] = {profile->CreateParam(12.345), profile->CreateParam(67.89)};
  VekListPtrVekCrvParam list;
  for (VekCrvParam& stop : stops) list.Append(&stop);
  shorter->SetCriticalParameters(&list);
  VekMathSetOfPointsND* mapping = nullptr;
  // The sections can be read from the ruled surface beneath the draft, if it is one.
  const auto* const ruled =
      dynamic_cast<const VekGenericRuledSurface*>(shorter->CreateDraftSurface(mapping)->GetBasicSurface());
  ASSERT_TRUE(ruled);
  // One number for a parameter and six for each of the others, as a section has two ends with
  // three coordinates.
  VekMathSetOfPointsND params(1), points(6), first(6), second(6);
  ruled->GetConstructionData(params, points, first, second);
  for (const VekCrvParam& stop : stops) {
    // A variable of its own, because the search takes an address.
    const double at = stop.GetParam();
    EXPECT_TRUE(params.IsContaining(&at, 1e-9)) << at;
  }
}

TEST(DraftSurfaces, FollowALawOfTheAngle) {
  for (const double scale : {1., 100.}) {
    const DraftWall wall(scale);
    // A law for the angle, a mapping to its parameter and the support's border are all passed on,
    // and the heights are scaled here, as Model is not used.
    const std::unique_ptr<VekDraftSurfaceComputer> draft(VekCreateVarDraftSurfaceComputer(
        wall.factory, wall.profile, 1, wall.profile->GetLimits(), wall.border, wall.edge, VekMathDirection(kUp),
        wall.angle, wall.mapping, -3 * scale, 5 * scale, 0, nullptr, VekSkillUnrun, wall.newest));
    VekMathSetOfPointsND* mapping = nullptr;
    VekSurface* const surface = draft->CreateDraftSurface(mapping);
    ASSERT_TRUE(surface);
    for (int i = 0; i <= 100; ++i) {
      VekCrvParam t;
      t.SetParam(i / 100., wall.profile->GetLimits());
      VekMathPoint point;
      VekMathVector tangent, ruling;
      draft->EvalDraft(t, point, tangent, ruling);
      // The ruling leans by the angle that the law gives at this place, and points down.
      EXPECT_NEAR(ruling * kUp, -std::cos(wall.angle->Eval(wall.mapping->Eval(t.GetParam())) * kDegree), 1e-9);
      // At the borders the surface is furthest from the profile, where a wrong direction shows
      // most.
      for (const double height : {-3 * scale, 5 * scale})
        EXPECT_LT(surface->EvalPoint(surface->CreateParam(t.GetParam(), height)).DistanceTo(point + ruling * height),
                  1e-3 * scale);
    }
  }
}

// A flat collar is no cone.
TEST(DraftSurfaces, LieFlatRoundABoss) {
  Model model;
  // The boss is a cylinder of radius 10 that stands on the level of its foot.
  VekSurface* const boss = model.factory->CreateCylinder(VekMathAxis(), 10, 0, 30, 0, Vek2PI);
  const VekSurLimits limits = boss->GetLimits();
  // A straight line in the parameters of the cylinder, at second parameter 0, is the whole circle
  // at the foot.
  VekPCurve* const foot =
      model.factory->CreatePLine(limits.GetLow(), boss->CreateParam(limits.GetHigh().GetParamU(), 0), boss);
  // The mapping takes the foot's own range to that from 0 to 1, on which the angle law is defined.
  const double params[] = {foot->GetLimits().GetLowParam(), foot->GetLimits().GetHighParam()}, ratios[] = {0, 1};
  // An angle of 90 to the support lays the rulings level. All of them run towards the axis, and no
  // cone has such an opening.
  const std::unique_ptr<VekDraftSurfaceComputer> draft(VekCreateVarDraftSurfaceComputer(
      model.factory, foot, 1, foot->GetLimits(), foot,
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(foot),
      VekMathDirection(kUp), model.factory->CreateConstantLaw(0, 1, 90),
      model.factory->CreateSplineLaw(2, params, ratios), -5, 8, 0, nullptr, VekSkillUnrun, model.newest));
  VekMathSetOfPointsND* mapping = nullptr;
  const VekSurface* const surface = draft->CreateDraftSurface(mapping);
  ASSERT_TRUE(surface);
  // From the circle of radius 10, rulings go 8 inwards and 5 outwards, so the collar reaches from
  // 2 to 15. Both places lie half a unit inside its borders.
  for (const double radius : {2.5, 14.5}) {
    VekSurParam at;
    const VekMathPoint place(0, radius, 0);
    ASSERT_TRUE(surface->InvertPoint(place, at));
    EXPECT_LT(surface->EvalPoint(at).DistanceTo(place), 1e-3);
  }
}

// Models of old releases keep their surfaces: an upright circle has no cylinder there, and full heights stay as they
// are.
TEST(DraftSurfaces, FollowTheRulesOfTheirLevel) {
  Model model;
  VekCurve* const arc = model.Arc({0, 0, 0}, 20, 0.5, 2);
  // A null level stands for the old rules.
  for (const bool isNew : {true, false}) {
    const std::unique_ptr<VekDraftSurfaceComputer> draft(
        CreateDraftSurfaceComputer(model.factory, arc, 1, VekMathDirection(kUp), 0, -10, 10, nullptr, nullptr,
                                   VekSkillUnrun, isNew ? model.newest : nullptr));
    double heights[2];
    draft->GetHeightAdjustment(heights, isNew ? model.newest : nullptr);
    // The new rule keeps 0.95 of 10, the old one all of it.
    EXPECT_NEAR(heights[1], isNew ? 9.5 : 10, 1e-9);
    EXPECT_EQ(draft->IsConical(), isNew);
    VekMathSetOfPointsND* mapping = nullptr;
    VekSurface* const surface = draft->CreateDraftSurface(mapping);
    // With angle 0 the rulings over a circle are parallel, which the new rules recognise as a
    // cylinder.
    EXPECT_EQ(surface->GetBasicSurface()->IsATypeOf(VekCylinder::kType) != 0, isNew);
    const VekMathPoint p = surface->EvalPoint(surface->GetLimits().GetLow());
    // Whatever kind of surface it is, it must pass at radius 20.
    EXPECT_NEAR(std::hypot(p.GetX(), p.GetY()), 20, 1e-6);
  }
}

// Hosts make the sections themselves.
TEST(DraftSurfaces, HandOutTheirSections) {
  const DraftWall wall;
  const double ends[] = {10, 60}, up[] = {0, 0, 1}, degrees = 12;
  // The same angle for both variants: here as a law over the range from 0 to 1, below as a plain
  // number.
  VekLaw* const constant = wall.factory->CreateConstantLaw(0, 1, degrees);
  for (const bool isOnWall : {false, true}) {
    // Two constructors: with edge, border, law and mapping the angle counts from the support,
    // without them from the direction.
    const VekDraftSurfaceTool tool =
        isOnWall ? VekDraftSurfaceTool(wall.newest, wall.profile, ends, wall.edge, wall.border, up, constant,
                                       wall.mapping, -3, 5, 0, 0, nullptr)
                 : VekDraftSurfaceTool(wall.newest, wall.profile, ends, up, degrees, -3, 5, nullptr);
    // The tool hands out four new sets through these pointers. The mapping is filled in place and
    // has to have two columns.
    VekMathSetOfPointsND *params = nullptr, *points = nullptr, *first = nullptr, *second = nullptr, mapping(2);
    tool.GetResultData(params, points, first, second, &mapping);
    // The caller owns the sets. They are taken over at once, so that an assertion that leaves the
    // test early still frees them.
    const std::unique_ptr<VekMathSetOfPointsND> owned[] = {
        std::unique_ptr<VekMathSetOfPointsND>(params), std::unique_ptr<VekMathSetOfPointsND>(points),
        std::unique_ptr<VekMathSetOfPointsND>(first), std::unique_ptr<VekMathSetOfPointsND>(second)};
    ASSERT_GT(params->GetNumberOfPoints(), 2);
    EXPECT_EQ(mapping.GetNumberOfPoints(), params->GetNumberOfPoints());
    EXPECT_EQ((*params)[0][0], ends[0]);
    for (int i = 0; i < params->GetNumberOfPoints(); ++i) {
      // A row of points holds two ends of a section with three coordinates each, so the second one
      // begins at 3.
      const VekMathPoint low((*points)[i]), high((*points)[i] + 3),
          onProfile = wall.profile->EvalPoint(wall.profile->CreateParam((*params)[i][0]));
      // Heights from -3 to 5 along a ruling of length 1 are 8 apart.
      EXPECT_NEAR(low.DistanceTo(high), 8, 1e-9);
      // The profile lies 3 above the low end, at 3 / 8 = 0.375 of the section.
      EXPECT_LT((low + (high - low) * 0.375).DistanceTo(onProfile), 1e-9);
      // Derivatives change evenly along a ruling, so 0.625 of the low one and 0.375 of the high
      // one give that at the profile.
      const VekMathVector along = VekMathVector((*first)[i]) * 0.625 + VekMathVector((*first)[i] + 3) * 0.375,
                          normal = along ^ (high - low);
      // With a support the ruling itself has the angle with the direction. Without one it is the
      // plane through tangent and ruling, which is why the normal is used.
      if (isOnWall)
        EXPECT_NEAR((high - low).GetZ(), -8 * std::cos(degrees * kDegree), 1e-9);
      else
        EXPECT_NEAR(std::fabs(normal.GetZ()) / normal.Norm(), std::sin(degrees * kDegree), 1e-9);
    }
  }
}

TEST(DraftSurfaces, GrowAlongTheirProfile) {
  for (const double scale : {1., 100.}) {
    Model model(scale);
    VekCurve* const profile = model.Spline([](double t) { return VekMathVector(80 * t, 8 * std::sin(5 * t), 5 * t); });
    const VekCrvLimits whole = profile->GetLimits();
    const auto draft = model.Draft(profile, 5, -10, 15);
    // Starts 10 after the beginning of the profile, to leave room for growing at the low end.
    draft->SetLimits(
        VekCrvLimits(whole.GetLowParam() + 10 * scale, whole.GetHighParam(), profile->GetParamReference()));
    VekMathSetOfPointsND* mapping = nullptr;
    // Not constant, as copies take its place below.
    VekSurface* surface = draft->CreateDraftSurface(mapping);
    // Up to both ends of what was there.
    const auto at = [&](int i) {
      // Reads the surface through a reference, so after the loop the same call evaluates the last
      // copy, at the same parameters.
      return surface->EvalPoint(
          surface->CreateParam(std::lerp(whole.GetLowParam() + 10 * scale, whole.GetHighParam(), i / 50.), 15 * scale));
    };
    std::vector<VekMathPoint> before;
    for (int i = 0; i <= 50; ++i) before.push_back(at(i));
    // Over the rest of the profile, then beyond its end: a copy goes on where the first one ended.
    for (const auto side : {VekExtrapolSurface::LowU, VekExtrapolSurface::HighU}) {
      // The second step starts from a copy, which has to bring along all that is needed for
      // growing.
      if (side == VekExtrapolSurface::HighU) surface = Copy(model, surface);
      const VekSurLimits limits = surface->GetMaxLimits();
      const VekSurParam from = side == VekExtrapolSurface::LowU ? limits.GetLow() : limits.GetHigh();
      const std::unique_ptr<VekExtrapolSurface> op(CreateExtrapolation(
          model.factory, surface, &from, side, VekMathVector2D(8 * scale, 0), 0, VekSkillRunNow, model.newest));
      // The surface grows in place, and no new one is made.
      EXPECT_EQ(op->GetResult(), surface);
      // A copy can grow, too, and so can what was saved and loaded.
      VekCloneManager copies(model.factory, VekCloneManagerDuplicate, model.newest);
      // Copied after each step as well, so later steps and the checks below work on copies of
      // copies.
      copies.Add(surface);
      copies.Run();
      surface = static_cast<VekSurface*>(copies.ReadImage(surface));
    }
    // 8 of the 10 that were free at the beginning are taken, so 2 are left.
    EXPECT_LT(surface->GetMaxLimits().GetLow().GetParamU(), whole.GetLowParam() + 3 * scale);
    // At the high end the profile had nothing left, so the surface has gone beyond it by nearly 8.
    EXPECT_GT(surface->GetMaxLimits().GetHigh().GetParamU(), whole.GetHighParam() + 7 * scale);
    // What was there before must not move, and the tolerance is accordingly tight.
    for (int i = 0; i <= 50; ++i) EXPECT_LT(at(i).DistanceTo(before[size_t(i)]), 1e-9 * scale) << i;
    for (int i = 0; i <= 200; ++i) {
      const double u = std::lerp(surface->GetMaxLimits().GetLow().GetParamU(),
                                 surface->GetMaxLimits().GetHigh().GetParamU(), i / 200.);
      // On both borders the new parts have to keep the angle, just as the old one does.
      for (const double v : {-10., 15.}) {
        VekMathVector normal;
        ASSERT_TRUE(surface->EvalNormal(surface->CreateParam(u, v * scale), normal));
        EXPECT_NEAR(std::fabs(normal * kUp), std::sin(5 * kDegree), 1e-4) << u;
      }
      // At height 0 the surface runs along the profile, with the same parameter.
      EXPECT_LT(surface->EvalPoint(surface->CreateParam(u, 0)).DistanceTo(profile->EvalPoint(profile->CreateParam(u))),
                1e-3 * scale);
    }
  }
}

// An arc of an ellipse, or of the rim of a leaning cylinder, is part of the whole, also before its start. Once round,
// the draft is closed.
TEST(DraftSurfaces, GrowOnceRoundTheirProfileAtMost) {
  for (const bool isRim : {false, true})
    for (const auto side : {VekExtrapolSurface::LowU, VekExtrapolSurface::HighU})
      for (const double length : {10., 400.}) {
        SCOPED_TRACE(testing::Message() << (isRim ? "rim, side " : "ellipse, side ") << side << " by " << length);
        Model model;
        VekCurve* profile = model.factory->CreateEllipse(60, 40, VekMathPlane(VekMathPoint(), kX, kY), 0.5, 2);
        // The widest limits of an ellipse arc span the whole ellipse, so their difference is one
        // turn.
        double turn = profile->GetMaxLimits().GetHighParam() - profile->GetMaxLimits().GetLowParam();
        if (isRim) {
          // A unit vector, since 0.8 and 0.6 give 1, so the shaft leans without being distorted.
          const VekMathVector y = kY * 0.8 + kUp * 0.6;
          VekSurface* const shaft =
              model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), kX, y, kX ^ y), 40, 0, 50, 0, 6);
          VekPlane* const cap = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, y));
          // The rim is described on both surfaces at once: from 20 to 80 on the shaft of radius 40
          // is the same arc as from 0.5 to 2 radians on the cap.
          profile = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                        ->CreateIntCurve(
                            model.factory->CreatePLine(shaft->CreateParam(20, 0), shaft->CreateParam(80, 0), shaft),
                            model.factory->CreatePCircle(40, cap->CreateParam(0, 0), 0.5, 2, cap));
          // This curve does not tell the whole turn by its limits, so it is worked out from the
          // radius: 251.3.
          turn = 40 * Vek2PI;
        }
        const auto draft = model.Draft(profile, 5, -3, 6);
        VekMathSetOfPointsND* mapping = nullptr;
        VekSurface* const surface = draft->CreateDraftSurface(mapping);
        const VekSurLimits limits = surface->GetMaxLimits();
        const VekSurParam from = side == VekExtrapolSurface::LowU ? limits.GetLow() : limits.GetHigh();
        VekExtrapolSurface(model.factory, surface, &from, side, VekMathVector2D(length, 0), 0, model.newest,
                           VekExtrapolSurface::ParameterForm)
            .Run();
        const VekSurLimits longer = surface->GetMaxLimits();
        const double before = limits.GetHigh().GetParamU() - limits.GetLow().GetParamU();
        // On the rim 60 long, 10 more give 70, but 400 more stop at 251.3.
        EXPECT_NEAR(longer.GetHigh().GetParamU() - longer.GetLow().GetParamU(), std::min(before + length, turn), 1e-6);
        for (int i = 0; i <= 50; ++i) {
          const double u = std::lerp(longer.GetLow().GetParamU(), longer.GetHigh().GetParamU(), i / 50.);
          const VekMathVector p = surface->EvalPoint(surface->CreateParam(u, 0)) - VekMathPoint();
          // Each place at height 0 must lie on the full ellipse, or at a distance of 40 from the
          // centre, also where the arc did not reach before.
          EXPECT_NEAR(isRim ? p.Norm() / 40 : std::hypot(p.GetX() / 60, p.GetY() / 40), 1, 1e-5) << u;
        }
      }
}

// Nobody lengthens a parabola: the draft takes what is left of it, and then stays.
TEST(DraftSurfaces, GrowToTheEndOfAProfileThatCannotGrow) {
  Model model;
  VekCurve* const profile = model.factory->CreateParabola(30, VekMathPlane(VekMathPoint(), kX, kY), -20, 30);
  const auto draft = model.Draft(profile, 5, -3, 6);
  // The draft gets part of the arc, so that something is left to take.
  draft->SetLimits(VekCrvLimits(profile->GetLimits().GetLow(), profile->CreateParam(20)));
  VekMathSetOfPointsND* mapping = nullptr;
  VekSurface* const surface = draft->CreateDraftSurface(mapping);
  // The first run returns 1 and lengthens the surface. The second finds nothing more and returns
  // 0.
  for (const int expected : {1, 0}) {
    // Read anew in each round, as the first one moves it.
    const VekSurParam from = surface->GetMaxLimits().GetHigh();
    EXPECT_EQ(VekExtrapolSurface(model.factory, surface, &from, VekExtrapolSurface::HighU, VekMathVector2D(50, 0), 0,
                                 model.newest, VekExtrapolSurface::LengthForm)
                  .Run(),
              expected);
    // The profile's end is where both rounds have to stop, although each asks for 50.
    EXPECT_NEAR(surface->GetMaxLimits().GetHigh().GetParamU(), profile->GetLimits().GetHighParam(), 1e-6);
  }
}

// The rulings have 5 degrees, and the description says 10.
TEST(DraftSurfaces, StayWhenTheirDescriptionIsWrong) {
  Model model;
  VekCurve* const profile = model.Spline([](double t) { return VekMathVector(80 * t, 8 * std::sin(5 * t), 0); });
  VekMathSetOfPointsND* mapping = nullptr;
  VekSurface* const surfaces[] = {model.Draft(profile, 5, -3, 6)->CreateDraftSurface(mapping),
                                  model.Draft(profile, 10, -3, 6)->CreateDraftSurface(mapping)};
  // A description that the caller owns and may change before a surface is made from it.
  const std::unique_ptr<VekDraftSurfaceCreationData> data(
      static_cast<VekDraftSurface*>(surfaces[1])->CreateDescription());
  // The rulings of the first surface under the description of the second.
  data->ruled = surfaces[0]->GetBasicSurface();
  VekSurface* const mixed =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateDraftSurface(*data);
  const VekSurLimits before = mixed->GetMaxLimits();
  const VekSurParam from = before.GetHigh();
  // The answer 0 tells that nothing was lengthened. Otherwise the new part would lean by 10
  // degrees and not fit the old one.
  EXPECT_EQ(VekExtrapolSurface(model.factory, mixed, &from, VekExtrapolSurface::HighU, VekMathVector2D(5, 0), 0,
                               model.newest, VekExtrapolSurface::LengthForm)
                .Run(),
            0);
  EXPECT_EQ(mixed->GetMaxLimits().GetHigh().GetParamU(), before.GetHigh().GetParamU());
}

// With a law of the angle, too: along their profile, and where a neighbour asks for more than it has.
TEST(DraftSurfaces, GrowWithALawOfTheAngle) {
  for (const double scale : {1., 100.}) {
    SCOPED_TRACE(scale);
    DraftWall wall(scale);
    const VekCrvLimits whole = wall.profile->GetLimits();
    // Used as the whole length of the profile, in scaled units.
    const double length = whole.GetHighParam();
    // A draft with the wall's law between two parameters of the same profile.
    const auto create = [&](double from, double to) {
      return std::unique_ptr<VekDraftSurfaceComputer>(VekCreateVarDraftSurfaceComputer(
          wall.factory, wall.profile, 1, VekCrvLimits(from, to, wall.profile->GetParamReference()), wall.border,
          wall.edge, VekMathDirection(kUp), wall.angle, wall.mapping, -3 * scale, 5 * scale, 0, nullptr, VekSkillUnrun,
          wall.newest));
    };
    // Compares the surface on both borders with the rulings that the computer gives, at parameters
    // that may lie outside the draft's own limits.
    const auto expectRulings = [&](VekDraftSurfaceComputer& draft, const VekSurface* surface, double from, double to) {
      for (int i = 0; i <= 100; ++i) {
        const double t = std::lerp(from, to, i / 100.);
        VekMathPoint point;
        VekMathVector tangent, ruling;
        draft.EvalDraft(wall.profile->CreateParam(t), point, tangent, ruling);
        for (const double height : {-3 * scale, 5 * scale})
          EXPECT_LT(surface->EvalPoint(surface->CreateParam(t, height)).DistanceTo(point + ruling * height),
                    1e-3 * scale)
              << t / scale;
      }
    };
    // The middle part, so that the profile goes on at both sides.
    const auto part = create(0.3 * length, 0.7 * length);
    VekMathSetOfPointsND* mapping = nullptr;
    VekSurface* const surface = part->CreateDraftSurface(mapping);
    for (const auto side : {VekExtrapolSurface::LowU, VekExtrapolSurface::HighU}) {
      const VekSurLimits limits = surface->GetMaxLimits();
      // Read for each side, as the first step has already moved the low end.
      const VekSurParam from = side == VekExtrapolSurface::LowU ? limits.GetLow() : limits.GetHigh();
      const std::unique_ptr<VekExtrapolSurface> op(CreateExtrapolation(
          wall.factory, surface, &from, side, VekMathVector2D(8 * scale, 0), 0, VekSkillRunNow, wall.newest));
    }
    const double ends[] = {surface->GetMaxLimits().GetLow().GetParamU(), surface->GetMaxLimits().GetHigh().GetParamU()};
    // Asked for 8 at each end, the surface must have gained more than 7.
    EXPECT_LT(ends[0], 0.3 * length - 7 * scale);
    EXPECT_GT(ends[1], 0.7 * length + 7 * scale);
    // The new parts have to follow the law as well, and not go on with the angle at the former
    // end.
    expectRulings(*part, surface, ends[0], ends[1]);

    // A line that leaves the end of the profile aside.
    const auto draft = create(0, length);
    const VekMathPoint corner = wall.profile->EvalPoint(whole.GetHigh());
    // Up by tangent gives a vector to the left that is as long as the tangent.
    const VekMathVector along = wall.profile->EvalFirstDeriv(whole.GetHigh()), aside = kUp ^ along;
    // Both parts are equally long, so the line turns off by 45 degrees. Dividing by the tangent's
    // length makes it independent of the parameter.
    VekCurve* const line = wall.factory->CreateLine(corner, corner + (along + aside) * (20 * scale / along.Norm()));
    const std::unique_ptr<VekDraftSurfaceComputer> next(
        CreateDraftSurfaceComputer(wall.factory, line, 1, VekMathDirection(kUp), 5, -3 * scale, 5 * scale, nullptr,
                                   nullptr, VekSkillUnrun, wall.newest));
    // The new line is the next in the chain, and the draft with the law has to give way to it.
    next->SetPreviousDraftSurfaceComputer(draft.get(), whole.GetHigh(), line->GetLimits().GetLow());
    next->ComputeJunctions();
    EXPECT_EQ(draft->GetJunctionState(1), 2);
    VekCrvLimits longer;
    draft->GetLimits(longer);
    // The draft already covered its whole profile, so anything more lies beyond the profile's end.
    EXPECT_GT(longer.GetHighParam(), length);
    // Checked up to the new end: there, too, the rulings have to be those of the computer.
    expectRulings(*draft, draft->CreateDraftSurface(mapping), 0, longer.GetHighParam());
  }
}

// Plain, and with an angle to the normals of a support that varies.
TEST(DraftSurfaces, GrowAlikeWhenTheyAreMirroredOrScaled) {
  for (const double ratio : {1., 3.}) {
    SCOPED_TRACE(ratio);
    // The first axis is reversed, which mirrors, and all three are scaled by the ratio.
    const VekMathTransformation map(VekMath3x3Matrix(kX * -ratio, kY * ratio, kUp * ratio), VekMathVector(0, 0, 0));
    DraftWall wall(1);
    const double length = wall.profile->GetLimits().GetHighParam();
    const VekCrvLimits part(0.3 * length, 0.7 * length, wall.profile->GetParamReference());
    const std::unique_ptr<VekDraftSurfaceComputer> drafts[] = {
        std::unique_ptr<VekDraftSurfaceComputer>(CreateDraftSurfaceComputer(wall.factory, wall.profile, 1,
                                                                            VekMathDirection(kUp), 5, -3, 5, &part,
                                                                            nullptr, VekSkillUnrun, wall.newest)),
        std::unique_ptr<VekDraftSurfaceComputer>(VekCreateVarDraftSurfaceComputer(
            wall.factory, wall.profile, 1, part, wall.border, wall.edge, VekMathDirection(kUp), wall.angle,
            wall.mapping, -3, 5, 0, nullptr, VekSkillUnrun, wall.newest))};
    for (const auto& draft : drafts) {
      VekMathSetOfPointsND* mapping = nullptr;
      VekSurface* const here = draft->CreateDraftSurface(mapping);
      // Makes an image and leaves the surface here as it is, so that both can grow.
      VekTransfoManager copies(map, wall.factory, VekTransfoManager::kCopy, wall.newest);
      copies.Add(here);
      copies.Run();
      auto* const there = static_cast<VekSurface*>(copies.ReadImage(here));
      for (VekSurface* const surface : {here, there}) {
        const VekSurParam from = surface->GetMaxLimits().GetLow();
        // Parameters are lengths, so the image needs a step as many times longer to gain the same
        // part.
        const double more = surface == here ? 8 : 8 * ratio;
        const std::unique_ptr<VekExtrapolSurface> op(
            CreateExtrapolation(wall.factory, surface, &from, VekExtrapolSurface::LowU, VekMathVector2D(more, 0), 0,
                                VekSkillRunNow, wall.newest));
      }
      // The image starts at 0.3 of the length, scaled, and has to gain more than 7 of the 8 units
      // in its own measure.
      EXPECT_LT(there->GetMaxLimits().GetLow().GetParamU(), ratio * (0.3 * length - 7));
      for (int i = 0; i <= 20; ++i) {
        VekSurParam at;
        // A place at 0.8 of the height and anywhere along the surface, the new part included.
        at.SetParam(i / 20., 0.8, here->GetMaxLimits());
        // Both parameters of the image are those of the original times the ratio.
        const VekSurParam image = there->CreateParam(ratio * at.GetParamU(), ratio * at.GetParamV());
        // Growing and then mapping must lead to the same place as mapping and then growing.
        EXPECT_LT(there->EvalPoint(image).DistanceTo(map * here->EvalPoint(at)), 1e-4 * ratio) << i;
      }
    }
  }
}

// Edges of ordinary parts run along the pulling direction, round it and through it: wherever there is a draft, it has a
// surface. On a face the angle counts from there, which may lie across the direction.
TEST(DraftSurfaces, StandOnAllEdgesOfAlignedParts) {
  constexpr int kPlaces = 50;
  const AlignedModels models;
  int surfaces = 0;
  // Serves as parameters and as values, so the law answers with its own argument.
  const double ratios[] = {0, 1};
  VekLaw* const same = models.factory->CreateSplineLaw(2, ratios, ratios);
  for (const AlignedPart* const part : {&models.drawn, &models.turned})
    for (const auto& curve : part->curves)
      for (const int axis : {0, 1, 2})
        for (const double degrees : {0., 10., -45., 100.}) {  // the last one: 10 from the face
          SCOPED_TRACE(testing::Message() << curve.name << (part == &models.turned ? " turned, along " : ", along ")
                                          << axis << ", " << degrees << " degrees");
          // Null where the curve does not lie on a face. An angle to a support cannot be asked for
          // there.
          auto* const onFace = dynamic_cast<VekPCurve*>(curve.is);
          if (degrees == 100 && !onFace) continue;
          const VekMathDirection pulling(part->Along(axis == 0, axis == 1, axis == 2));
          // Used twice: over the whole curve to learn the areas, then for each area with the
          // heights it can carry.
          const auto make = [&](double low, double high) {
            return std::unique_ptr<VekDraftSurfaceComputer>(
                degrees == 100 ? VekCreateVarDraftSurfaceComputer(
                                     models.factory, onFace, 1, onFace->GetLimits(), onFace,
                                     VekGeoFactoryProtected::GetFactoryProtectedInterface(models.factory)
                                         ->CreateMergedCurve(onFace),
                                     pulling, models.factory->CreateConstantLaw(0, 1, 10), same, low, high, 1, nullptr,
                                     VekSkillUnrun, models.newest)
                               : CreateDraftSurfaceComputer(models.factory, curve.is, 1, pulling, degrees, low, high,
                                                            nullptr, nullptr, VekSkillUnrun, models.newest));
          };
          const auto whole = make(-6, 8);
          for (int i = 1; i <= whole->GetNumberOfValidAreas(); ++i) {
            VekCrvParam low, high;
            double heights[2];
            whole->GetValidArea(i, low, high, nullptr, nullptr, &heights[0], &heights[1]);
            // Where rulings meet nearly at once there is no room for a surface.
            if (heights[1] - heights[0] < 0.1) continue;
            const auto draft = make(heights[0], heights[1]);
            draft->SetLimits(VekCrvLimits(low, high));
            VekMathSetOfPointsND* mapping = nullptr;
            VekSurface* const surface = draft->CreateDraftSurface(mapping);
            ASSERT_TRUE(surface);
            ++surfaces;
            for (int k = 1; k < kPlaces; ++k) {
              VekCrvParam t;
              // The share counts within the area and not within the whole curve.
              t.SetParam(double(k) / kPlaces, VekCrvLimits(low, high));
              VekMathPoint point;
              VekMathVector tangent, ruling;
              draft->EvalDraft(t, point, tangent, ruling);
              for (const double height : heights) {
                // Stays one hundredth inside the border, so that rounding cannot put the place off
                // the surface.
                const VekMathPoint there = point + ruling * (0.99 * height);
                VekSurParam at;
                ASSERT_TRUE(surface->InvertPoint(there, at)) << k;
                EXPECT_LT(surface->EvalPoint(at).DistanceTo(there), 2e-3) << k;
              }
            }
          }
        }
  // Makes sure that most combinations were not skipped for lack of an area.
  EXPECT_GT(surfaces, 500);
}

// An outline of an arc and a line comes as one curve. Beside the joint its wall bends hardly more than on the arc: else
// no skin could be thicker than half of the radius.
TEST(DraftSurfaces, BendNoMoreThanTheArcsOfTheirProfile) {
  const Model model;
  // Length of a quarter circle of radius 10, used as the span of its parameters.
  constexpr double kRadius = 10, kArc = kRadius * VekPIBY2, kLine = 20;
  // The first three points are the ends of the quarter and the corner between them, and the arc
  // ends along -x. The last three lie on that line, so the joint has no corner.
  const VekMathPoint poles[] = {{10, 10, 0}, {10, 0, 0}, {0, 0, 0}, {-10, 0, 0}, {-20, 0, 0}};
  // The root of one half on the middle point makes a quadratic exactly a quarter circle.
  const double weights[] = {1, std::sqrt(0.5), 1, 1, 1};
  const struct {
    // The span of the line, and how many times the bend of the arc is allowed.
    double span, most;  // the line's parameters, which may run slower than those of the arc
  } lines[] = {{kLine, 1.2}, {kLine / 4, 1.5}};
  for (const auto& line : lines) {
    // The double knot at kArc joins arc and line. They share the tangent's direction there, but
    // the bend jumps from 1 / 10 to 0, and with a span of 5 the speed changes as well.
    VekCurve* const outline = model.factory->CreateNurbsCurve(MakeKnots(2, {0, kArc, kArc + line.span}, {2}), 1,
                                                              VekMathSetOfPoints(poles, 5), weights);
    const std::unique_ptr<VekDraftSurfaceComputer> computer(CreateDraftSurfaceComputer(
        model.factory, outline, 1, VekMathDirection(kUp), 0, -30, 0, nullptr, nullptr, VekSkillUnrun, model.newest));
    VekMathSetOfPointsND* mapping = nullptr;
    const VekSurface* const wall = computer->CreateDraftSurface(mapping);
    ASSERT_TRUE(wall);
    double most = 0;
    // Goes over the joint in steps of 1e-5, fine enough to see a short peak.
    for (double beside = -0.005; beside < 0.005; beside += 1e-5) {
      VekMathVector along, unused, bend, unused2, unused3;
      const VekSurParam at = wall->CreateParam(kArc + beside, 0);
      wall->EvalFirstDeriv(at, along, unused), wall->EvalSecondDeriv(at, bend, unused2, unused3);
      // The usual formula for curvature, independent of how fast the parameter runs.
      most = std::max(most, (along ^ bend).Norm() / std::pow(along.Norm(), 3));
    }
    // At most 0.12 and 0.15 with radius 10, both below the 0.2 at which half the radius would be
    // the limit.
    EXPECT_LT(most, line.most / kRadius) << line.span;
  }
}
