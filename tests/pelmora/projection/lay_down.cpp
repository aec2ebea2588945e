// Curves laid down on surfaces and grids of surfaces, measured by dense searches that share no code with the operator.
// PELMORA_LONG_RUN=100 tries that many curves on each kind of surface; PELMORA_KIND picks kinds.
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <vector>

#include "DenseLine.h"
#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "MakeSine.h"
#include "MakeWave.h"
#include "Notched.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "RunElsewhere.h"
#include "RunLength.h"
#include "SplineSurface.h"
#include "TemporaryFolder.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekError.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMultiSurface.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCircle.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSurface.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/projection/VekLayDownCrvSur.h"

namespace {

// Slack for both the gaps and the distances in IsGood. The tests that use other scales write their
// tolerances out and multiply them by the scale.
constexpr double kResolution = 1e-3;  // of a model of usual size

struct Measured {
  int curves = 0;
  double gap = 0;   // between one result and the next, and from the ends of the curve
  double away = 0;  // of the result from the curve, or the other way round
  double told = 0;  // by the operator
  double time = 0;  // of the run, in seconds
};

// Of the results for one input curve.
Measured Measure(VekLayDownCrvSur& op, int index, const VekCurve* curve, const VekCrvLimits& limits) {
  Measured result;
  DenseLine given, laid;
  given.Add(curve, limits);
  // BeginningCurve rewinds the operator, so this works after a caller has already stepped through
  // the results, and can be repeated for other input curves. Afterwards the operator stands past
  // its last result.
  for (op.BeginningCurve(); op.NextCurve();) {
    // The index counts from 0, while the lists of curves are read from 1: the results with index i
    // belong to curves[i + 1].
    if (op.GetInputCurveIndex() != index) continue;
    VekSurface* surface;
    VekCrvLimits onImage;
    const VekPCurve* const image = op.GetCurve(surface, onImage);
    const VekMathPoint start = image->EvalPoint(onImage.GetLow());
    // The gap is taken before this piece is added, while Last is still the end of the piece
    // before. It thus relies on results that come in order along the curve; a single piece has no
    // gap.
    if (!laid.IsEmpty()) result.gap = std::max(result.gap, start.DistanceTo(laid.Last()));
    laid.Add(image, onImage);
    ++result.curves;
  }
  int i, iu, iv;
  result.told = op.GetMaxDistance(i, iu, iv);
  // With nothing laid down, gap and away stay 0 and look perfect, though told is filled in.
  // Callers must therefore check the number of curves as well.
  if (laid.IsEmpty()) return result;
  // Both directions are needed: one finds results that stray from the curve, the other finds parts
  // of the curve that have no result nearby.
  result.away = std::max(laid.GetGreatestDistance(given, 20), given.GetGreatestDistance(laid, 20));
  return result;
}

// kOver takes the surface as one cell, kOnGrid cuts it into 2 by 3 cells, and kAlongBorder starts
// and ends the curve where the first parameter is lowest.
enum Way { kOver, kOnGrid, kAlongBorder };

// A random curve near a random surface, or near the first border of one. Where that is one point, it is a small loop.
Measured LayDownWave(const std::string& kind, Way way, unsigned seed) {
  TestModel model;
  // Surface and curve follow from the seed alone, so kind, way and seed are enough to repeat a
  // failure. A change in the order of the draws gives other shapes for the same seeds.
  RandomSurfaces random(model.factory, seed);
  VekSurface* const surface = random.Make(kind);
  const VekSurLimits limits = surface->GetLimits();
  // The seed also picks the height: on the surface, five resolutions above it, or clearly off it.
  // Seed 4 gives 0.005 and seed 110 gives 0.3.
  const double height = seed % 3 == 0 ? 0 : seed % 3 == 1 ? 0.005 : 0.3;
  VekSurParam a, b;
  a.SetParam(way == kAlongBorder ? 0 : random.Number(0, 1), random.Number(0, 1), limits);
  b.SetParam(way == kAlongBorder ? 0 : random.Number(0, 1), random.Number(0, 1), limits);
  VekCurve* const curve = MakeWave(model.factory, surface, a, b, height, way == kAlongBorder ? 0.3 : 0);
  const int n[2] = {way == kOnGrid ? 2 : 1, way == kOnGrid ? 3 : 1};
  VekMultiSurface grid(n[0], n[1]);
  for (int i = 0; i < n[0] * n[1]; ++i) {
    // The quotient of i is the row and its remainder the column. With 2 by 3 cells, i = 4 is row 1
    // and column 1, which spans 0.5 to 1 in the first direction and a third to two thirds in the
    // second. The cells are parts of one surface and together cover it.
    VekSurParam low, high;
    low.SetParam(i / n[1] / double(n[0]), i % n[1] / double(n[1]), limits);
    high.SetParam((i / n[1] + 1) / double(n[0]), (i % n[1] + 1) / double(n[1]), limits);
    grid.SetSurface(i / n[1], i % n[1], surface, VekSurLimits(low, high));
  }
  VekListPtrVekCurve curves;
  curves.Append(curve);
  // The operator is made without running it, because the distance has to be set before Run.
  const std::unique_ptr<VekLayDownCrvSur> op(
      VekCreateLayDownCrvSur(model.factory, model.newest, &curves, &grid, VekSkillUnrun));
  op->SetLayDownDistance(3);  // over sharp edges
  // The clock covers Run alone; the dense search in Measure could take longer than the operator
  // itself.
  const auto start = std::chrono::steady_clock::now();
  op->Run();
  const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
  Measured result = Measure(*op, 0, curve, curve->GetLimits());
  result.time = time.count();
  return result;
}

// Told is an upper bound here: with 0.3 told, a result up to 0.301 away is good. Whether told is
// itself the right number is checked in DistancesAndBorders, where it is known.
bool IsGood(const Measured& m) { return m.curves > 0 && m.gap <= kResolution && m.away <= m.told + kResolution; }

}  // namespace

TEST(LayDown, CurvesNearSurfacesOfEveryKind) {
  const int runs = RunLength(2);
  const char* const names[] = {"", " on a grid", " along a border"};
  for (const std::string& kind : RandomSurfaces::Kinds())
    for (const Way way : {kOver, kOnGrid, kAlongBorder}) {
      if (!IsWanted(kind + names[way])) continue;
      int bad = 0;
      double time = 0;
      // Two runs use seeds 0 and 1, which means heights 0 and 0.005; the height of 0.3 first comes
      // with seed 2.
      for (unsigned seed = 0; seed < static_cast<unsigned>(runs); ++seed) {
        const Measured m = LayDownWave(kind, way, seed);
        time += m.time;
        if (IsGood(m)) continue;
        ++bad;
        ADD_FAILURE() << kind << names[way] << " " << seed << ": " << m.curves << " curves, told " << m.told << ", gap "
                      << m.gap << ", away " << m.away;
      }
      // Longer runs also print how many were bad and the mean time of one run in milliseconds,
      // whether or not something failed.
      if (runs > 2)
        std::printf("%s%s: bad %d of %d, %.1f ms\n", kind.c_str(), names[way], bad, runs, 1e3 * time / runs);
    }
}

// Along torn, folded and creased borders the nearest place leaps; beside poles one curve can't follow the whole branch.
TEST(LayDown, HardBorders) {
  const struct {
    const char* kind;
    // The seeds stand for particular shapes from LayDownWave and are of use only while
    // RandomSurfaces draws the same numbers. Seeds 63 and 33 put the curve at height 0, 4 at 0.005
    // and 110 at 0.3.
    unsigned seed;
  } cases[] = {{"offset NURBS", 4}, {"offset NURBS", 110}, {"creased NURBS", 63}, {"turned line", 33}};
  for (const auto& c : cases) {
    const Measured m = LayDownWave(c.kind, kAlongBorder, c.seed);
    EXPECT_TRUE(IsGood(m)) << c.kind << " " << c.seed << ": " << m.curves << " curves, told " << m.told << ", away "
                           << m.away;
  }
}

namespace {

// At, the size in Square and the distance in LayDown are multiplied by s. Line and the origin of
// Square take points as they are, so callers pass them through At first; scaling them again would
// be wrong.
struct LayDownModel : TestModel {
  using TestModel::TestModel;
  VekMathPoint At(double x, double y, double z) const { return VekMathPoint(s * x, s * y, s * z); }
  VekCurve* Line(const VekMathPoint& a, const VekMathPoint& b) { return factory->CreateLine(a, b); }
  // A square of a plane, from the origin along two directions.
  VekSurface* Square(const VekMathPoint& origin, const VekMathVector& u, const VekMathVector& v, double size) {
    VekSurface* const plane = factory->CreatePlane(VekMathPlane(origin, u, v));
    // The limits are lengths because the callers pass directions of length 1.
    plane->SetLimits(VekSurLimits(0, 0, s * size, s * size, plane->GetParamReference()));
    return plane;
  }
  // A distance of 0 keeps the operator's own limit. In DistancesAndBorders that limit lets 0.6
  // pass and refuses 2, both times the scale. The operator comes back already run, and the caller
  // owns it.
  std::unique_ptr<VekLayDownCrvSur> LayDown(VekCurve* curve, VekSurface* surface, double distance = 0) {
    std::unique_ptr<VekLayDownCrvSur> op(VekCreateLayDownCrvSur(factory, newest, curve, curve->GetLimits(), surface,
                                                                surface->GetLimits(), VekSkillUnrun));
    if (distance > 0) op->SetLayDownDistance(s * distance);
    op->Run();
    return op;
  }
};

}  // namespace

// What lies beside a surface goes to its border, what is too far is told, and the distances are those of the model.
TEST(LayDown, DistancesAndBorders) {
  for (const double scale : {1e-2, 1., 1e2}) {
    LayDownModel model(scale);
    const auto at = [&](double x, double y, double z) { return model.At(x, y, z); };
    VekSurface* const square = model.Square(at(0, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), 100);
    const struct {
      const char* name;
      VekMathPoint from, to;
      // Zero leaves the operator's own limit in place.
      double allowed;
      // Zero stands for two outcomes: a curve that is too far off, or one whose image is a single
      // point. "Round a corner" gives three: the line passes (0, 0.4) and (0.4, 0), so one piece
      // goes to the border x = 0, one stays inside and one goes to the border y = 0.
      int curves;
      // The first is the greatest distance met, told even when the curve is refused. The second is
      // the distance needed to lay it down, or -1 when it was refused. "Too far at its end" shows
      // that one far end refuses the whole curve.
      double distance, laid;
    } cases[] = {
        {"on it", at(10, 10, 0), at(90, 50, 0), 0, 1, 0, 0},
        {"five resolutions above", at(10, 10, 0.005), at(90, 50, 0.005), 0, 1, 0.005, 0.005},
        {"beside it", at(-0.5, 10, 0), at(-0.5, 90, 0), 0, 1, 0.5, 0.5},
        {"over a border", at(-0.5, 10, 0), at(0.5, 90, 0), 0, 2, 0.5, 0.5},
        {"round a corner", at(-0.6, 1, 0), at(1, -0.6, 0), 0, 3, 0.6, 0.6},
        {"in one place", at(10, 10, 0), at(10, 10, 0.5), 0, 0, 0.5, 0.5},
        {"too far", at(10, 10, 2), at(90, 50, 2), 0, 0, 2, -1},
        {"too far at its end", at(10, 10, 0), at(90, 50, 3), 0, 0, 3, -1},
        {"too far, but allowed", at(10, 10, 0), at(90, 50, 3), 4, 1, 3, 3},
        {"beyond what is allowed", at(10, 10, 6), at(90, 50, 6), 4, 0, 6, -1},
    };
    // The same square as a NURBS surface with knots from 0 to 1.
    VekMathGridOfPoints poles(2, 2);
    for (const int i : {0, 1})
      for (const int j : {0, 1}) poles(i, j) = at(100 * i, 100 * j, 0);
    VekSurface* const sheet =
        model.factory->CreateNurbsSurface(MakeKnots(1, {0, 1}), MakeKnots(1, {0, 1}), 0, poles, nullptr);
    // Each case is used twice in a row: i / 2 picks the case and i % 2 the surface. The sheet has
    // parameters from 0 to 1 for the same 100 units, so a tolerance that was applied to parameters
    // instead of lengths would show.
    for (size_t i = 0; i < 2 * std::size(cases); ++i) {
      const auto& c = cases[i / 2];
      VekSurface* const surface = i % 2 ? sheet : square;
      SCOPED_TRACE(testing::Message() << c.name << " " << scale << " " << surface->IsA());
      VekCurve* const line = model.Line(c.from, c.to);
      // Counted after the line is made, so that the difference is what the operator adds. In the
      // end that must be its results and nothing else: no helper curve may stay in the factory.
      const int before = model.factory->GetNumberOfObjects();
      const std::unique_ptr<VekLayDownCrvSur> op = model.LayDown(line, surface, c.allowed);
      const Measured m = Measure(*op, 0, line, line->GetLimits());
      EXPECT_EQ(m.curves, c.curves);
      EXPECT_LE(m.gap, 1e-3 * scale);
      EXPECT_LE(m.away, m.told + 1e-4 * scale);
      int curve, iu, iv;
      EXPECT_NEAR(op->GetMaxDistance(curve, iu, iv), c.distance * scale, 1e-6 * scale);
      // The number of the curve counts from 1, unlike the index that Measure takes, while the cell
      // counts from 0.
      EXPECT_EQ(curve, 1);
      EXPECT_EQ(iu, 0);
      // The -1 is a mark and not a length, so it is not multiplied by the scale.
      EXPECT_NEAR(op->GetLayDownDistance(), c.laid < 0 ? -1 : c.laid * scale, 1e-6 * scale);
      EXPECT_EQ(model.factory->GetNumberOfObjects(), before + c.curves);
    }
    // When the first curve starts too far off, the distance that was tried is told.
    int first, second;
    VekCurve* const far = model.Line(at(10, 10, 6), at(90, 50, 0));
    // The line starts 6 above the square with 4 allowed. The form without arguments gives -1 for a
    // refused curve, as in the cases above; this one gives the 4 that was tried.
    EXPECT_NEAR(model.LayDown(far, square, 4)->GetLayDownDistance(first, second), 4 * scale, 1e-9 * scale);
  }
}

// All turns are told, however many there are.
TEST(LayDown, SpringRoundASquare) {
  LayDownModel model;
  VekSurface* const square = model.Square(VekMathPoint(-5, -5, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), 10);
  for (const int turns : {100, 2600}) {
    // The spring is 8.25 from its axis and the corners of the square are 7.07 from it, so it stays
    // outside and its image runs along the border, 40 for each turn. It is at most 3.4 away from
    // the square, within the 5 allowed.
    VekCurve* const spring =
        model.factory->CreateHelix(VekMathAxis(), VekMathPoint(8, 2, -1), 2. / turns, 0, Vek2PI * turns);
    const std::unique_ptr<VekLayDownCrvSur> op = model.LayDown(spring, square, 5);
    double length = 0;
    VekSurface* on;
    for (VekCrvLimits limits; op->NextCurve();) {
      const VekPCurve* const curve = op->GetCurve(on, limits);
      // The distance between its ends is the length of a piece because the pieces are straight
      // parts of the border. A piece that went round a corner would count too little.
      length += curve->EvalPoint(limits.GetLow()).DistanceTo(curve->EvalPoint(limits.GetHigh()));
    }
    // For 2600 turns the slack is 2.6 in 104000, still far less than the 40 that one lost turn
    // would cost.
    EXPECT_NEAR(length, 40 * turns, 1e-3 * turns);
  }
}

// These curves lie on their surfaces, so both the measured and the told distance must vanish
// within the resolution. What is hard is the parameters, which jump at a seam and are not unique
// at a pole or an apex.
TEST(LayDown, PolesSeamsAndApexes) {
  LayDownModel model;
  const double turn = 2 * std::acos(-1.0);
  const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  VekSurface* const sphere = model.factory->CreateSphere(axis, 10);
  VekSurface* const cylinder = model.factory->CreateCylinder(axis, 10, -50, 50, 0, turn);
  VekSurface* const cone = model.factory->CreateCone(axis, 0, turn / 8, 0, turn, 0, 50);
  const auto circle = [&](double radius, const VekMathPoint& centre, const VekMathVector& normal) {
    return model.factory->CreateCircle(radius, VekMathPlane(centre, normal));
  };
  // The tilted great circles miss the poles by 10 times their tilt: 1e-3 gives 0.01, clearly
  // beside the pole, while 2e-5 gives 2e-4, which is less than the resolution. The parallel fits
  // since 8 * 8 + 6 * 6 = 100, and the line to the apex since the cone opens at 45 degrees.
  const struct {
    const char* name;
    VekCurve* curve;
    VekSurface* surface;
  } cases[] = {
      {"meridian over both poles", circle(10, VekMathPoint(), VekMathVector(0, 1, 0)), sphere},
      {"great circle past the poles", circle(10, VekMathPoint(), VekMathVector(0, 1, 1e-3)), sphere},
      {"great circle just past the poles", circle(10, VekMathPoint(), VekMathVector(0, 1, 2e-5)), sphere},
      {"parallel", circle(8, VekMathPoint(0, 0, 6), VekMathVector(0, 0, 1)), sphere},
      {"seam", model.Line(VekMathPoint(10, 0, -20), VekMathPoint(10, 0, 20)), cylinder},
      {"twice over the seam", circle(10, VekMathPoint(), VekMathVector(0, 0, 1)), cylinder},
      {"through the apex", model.Line(VekMathPoint(-20, 0, 20), VekMathPoint()), cone},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const std::unique_ptr<VekLayDownCrvSur> op = model.LayDown(c.curve, c.surface);
    const Measured m = Measure(*op, 0, c.curve, c.curve->GetLimits());
    EXPECT_GT(m.curves, 0);
    EXPECT_LE(m.gap, 1e-3);
    EXPECT_LE(m.away, 1e-3);
    EXPECT_LE(m.told, 1e-3);
  }
}

// An arc beside a cylinder crosses its seam: two curves on the near side, not one on the far side.
TEST(LayDown, OnTheNearSideHoweverFarIsAllowed) {
  LayDownModel model;
  const double turn = 2 * std::acos(-1.0);
  VekSurface* const cylinder = model.factory->CreateCylinder(VekMathAxis(), 10, -50, 50, 0, turn);
  const VekMathPlane plane(VekMathPoint(0, 0, 5), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  // With 100 allowed, the far side of the cylinder is within reach as well, 20 further away than
  // the near one.
  for (const double height : {2., 10., 30.}) {
    SCOPED_TRACE(height);
    // The arc has the same axis as the cylinder and so keeps one distance from it, the height. It
    // runs from -0.3 to 0.3 and crosses the angle 0, where the parameters of the cylinder begin;
    // there it is cut in two.
    VekCurve* const arc = model.factory->CreateCircle(10 + height, plane, -0.3, 0.3);
    const Measured m = Measure(*model.LayDown(arc, cylinder, 100), 0, arc, arc->GetLimits());
    EXPECT_EQ(m.curves, 2);
    EXPECT_NEAR(m.told, height, 1e-6);
  }
}

TEST(LayDown, DistancesReachIntoANotchOfAShortArc) {
  LayDownModel model;
  VekPlane* const plane = model.factory->CreatePlane(VekMathPoint(), VekMathPoint(1, 0, 0), VekMathPoint(0, 0, 1));
  plane->SetLimits(VekSurLimits(-20, -20, 120, 120, plane->GetParamReference()));
  for (const double place : {20., 43.1, 53.7}) {
    // Only the place is given, so the depth is the same in the three runs. Taking the distance at
    // evenly spread samples would miss a short notch, or tell its depth wrongly, unless one of
    // them fell on its deepest point.
    const Notched notched{.place = place};
    int curve, iu, iv;
    EXPECT_NEAR(model.LayDown(notched.MakeLine(model.factory), plane)->GetMaxDistance(curve, iu, iv), notched.depth,
                1e-6)
        << place;
  }
}

// A line over a half tube: its nearest place leaps from one edge to the other, over all cells between.
TEST(LayDown, WhereTheNearestPlaceLeapsOverCells) {
  LayDownModel model;
  // This is the half with y below 0, open towards the line. From the middle of the line the edges
  // are 10.44 away and the bottom 13, so the nearest place changes edges there without passing the
  // bottom.
  VekSurface* const tube = model.factory->CreateCylinder(VekMathAxis(), 10, -50, 50, -std::acos(-1.0), 0);
  VekListPtrVekCurve curves;
  curves.Append(model.Line(VekMathPoint(-9, 3, 0), VekMathPoint(9, 3, 0)));
  for (const int cells : {1, 2, 3, 5}) {
    SCOPED_TRACE(cells);
    VekMultiSurface grid(cells, 1);
    for (int i = 0; i < cells; ++i) {
      VekSurParam low, high;
      // The cells cut the angle into equal parts. With two or five of them, for example, one edge
      // lies in the first cell and the other in the last, and the results must still lead through
      // every cell.
      low.SetParam(i / double(cells), 0, tube->GetLimits()),
          high.SetParam((i + 1) / double(cells), 1, tube->GetLimits());
      grid.SetSurface(i, 0, tube, VekSurLimits(low, high));
    }
    const std::unique_ptr<VekLayDownCrvSur> op(
        VekCreateLayDownCrvSur(model.factory, model.newest, &curves, &grid, VekSkillUnrun));
    // The way through the bottom is 13 long at its deepest, so anything less would refuse the
    // line. The 15 leaves it allowed.
    op->SetLayDownDistance(15);
    op->Run();
    const Measured m = Measure(*op, 0, curves[1], curves[1]->GetLimits());
    EXPECT_EQ(m.curves, cells);
    EXPECT_LE(m.gap, 1e-3);
    EXPECT_NEAR(m.away, 13, 1e-3);  // the deepest place
  }
}

// Above narrow waves the feet on dozens of them lie within reach of each place, and many branches end at one fold. None
// leads past the valleys, so those on the nearest crests make the way.
TEST(LayDown, HighAboveWavesBranchesAreNotComparedWithAllOthers) {
  // One model is made for each number of half waves, and the time is that of laying the line down,
  // without making the shapes.
  const auto measure = [](int halfWaves) {
    LayDownModel model;
    VekPlane* const side = model.factory->CreatePlane(VekMathPoint(), VekMathPoint(1, 0, 0), VekMathPoint(0, 0, 1));
    VekCurve* const line = model.Line(VekMathPoint(2, 0, 3), VekMathPoint(98, 0, 3));
    VekCurve* const profile = MakeSine(model.factory, side, halfWaves, 1);
    VekSurface* const sheet =
        model.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 1, 0), -20, 20);
    return TimeOf([&] {
      EXPECT_NEAR(model.LayDown(line, sheet, 6)->GetLayDownDistance(), 4, 0.01);  // the depth of the valleys
    });
  };
  // From 80 to 600 half waves is 7.5 times as many. Work in proportion to that stays well below
  // 16, while comparing each branch with all others would take about 56 times as long.
  EXPECT_TRUE(GrowsWithin(16, measure, 80, 600));
}

// Valleys part a sheet whatever their direction, and hills leave ways between pits. Neither takes a look at all feet
// within reach, also when the sheet is cut into cells and the line runs along the cut.
TEST(LayDown, HighAboveObliqueWavesAndHills) {
  const struct {
    const char* name;
    bool areHills;
    int cells;        // along u and v
    // The waves run at 45 degrees and their valleys cross the line, so it must go down to -1,
    // which is 4 below it. Between the hills the height is 0 along y = 0, close under the line at
    // y = 0.3, so little more than 3 is enough.
    double distance;  // of the valleys, and of the passes between hills
  } cases[] = {{"waves", false, 1, 4},
               {"hills", true, 1, 3.02},
               {"waves on cells", false, 2, 4},
               {"hills on cells", true, 2, 3.02}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto measure = [&c](int halfWaves) {
      LayDownModel model;
      VekListPtrVekCurve curves;
      curves.Append(model.Line(VekMathPoint(2, 0.3, 3), VekMathPoint(98, 0.3, 3)));
      const auto sheet = [&](double u, double v) {
        // With this factor, halfWaves half waves fit into the 100 units along x, whatever their
        // number.
        const double x = 100 * u, y = 40 * (v - 0.5), k = std::acos(-1.0) * halfWaves / 100;
        const double z = c.areHills ? std::sin(k * x) * std::sin(k * y) : std::sin(k * (x + y) / std::sqrt(2.));
        return VekMathPoint(x, y, z);
      };
      // Three patches for each half wave along x, and two fifths as many along y because the sheet
      // is 40 wide and not 100. Going from 20 to 80 half waves raises them from 60 by 24 to 240 by
      // 96.
      VekSurface* const surface =
          MakeSplineSurface(model.factory, sheet, 100, 40, 3 * halfWaves, 3 * halfWaves * 2 / 5);
      VekMultiSurface grid(c.cells, c.cells);
      double limits[4];
      surface->GetLimits().GetExtremities(limits[0], limits[1], limits[2], limits[3]);
      // The extremities come as both lows and then both highs, so k picks the direction and k + 2
      // is its upper end. std::lerp gives its ends exactly, so the outer cells end precisely at
      // the limits of the surface. Two cells along v meet at y = 0, right beside the line.
      const auto cut = [&](int k, int i) { return std::lerp(limits[k], limits[k + 2], i / double(c.cells)); };
      for (int i = 0; i < c.cells; ++i)
        for (int j = 0; j < c.cells; ++j)
          grid.SetSurface(
              i, j, surface,
              VekSurLimits(cut(0, i), cut(1, j), cut(0, i + 1), cut(1, j + 1), surface->GetParamReference()));
      const std::unique_ptr<VekLayDownCrvSur> op(
          VekCreateLayDownCrvSur(model.factory, model.newest, &curves, &grid, VekSkillUnrun));
      op->SetLayDownDistance(6);
      const double time = TimeOf([&] { op->Run(); });
      EXPECT_NEAR(op->GetLayDownDistance(), c.distance, 0.015);
      return time;
    };
    EXPECT_TRUE(GrowsWithin(30, measure, 20, 80));  // 16 times as many patches; else 50 and more
  }
}

// Below the line lie hills and pits in turns: the way leads over the hills beside the pits.
TEST(LayDown, AroundPits) {
  LayDownModel model;
  const auto sheet = [](double u, double v) {
    // Half a wave is 2.5 long, so the line at y = 1.25 runs right over the tops and the pits, at
    // heights 2 and -2 in turns.
    const double x = 40 * u, y = 20 * (v - 0.5), k = std::acos(-1.0) / 2.5;
    return VekMathPoint(x, y, 2 * std::sin(k * x) * std::sin(k * y));
  };
  VekSurface* const surface = MakeSplineSurface(model.factory, sheet, 40, 20, 48, 24);
  VekCurve* const line = model.Line(VekMathPoint(0.8, 1.25, 8), VekMathPoint(39.2, 1.25, 8));
  const Measured m = Measure(*model.LayDown(line, surface, 14), 0, line, line->GetLimits());
  EXPECT_GT(m.curves, 0);
  EXPECT_LE(m.away, m.told + 1e-3);
  // Stepping aside to y = 0 or y = 2.5, where the height is 0, costs the root of 1.25 * 1.25 + 8 *
  // 8, about 8.1. The bound leaves a little room for the spline and still rules out any way
  // through a pit.
  EXPECT_LT(m.told, 8.3);  // through the pits it is 10
}

// The nearest place leaps over a pit, at places of the line that are equal but for rounding.
TEST(LayDown, TellsHowDeepAPitIsThatOnePlaceLeapsOver) {
  LayDownModel model;
  const auto sheet = [](double u, double v) {
    constexpr double kHeights[] = {0.88, 0.45, 0.68, 0.85, 0.37, 0.66, 0.94, 0.45}, kHalfWave = 4.8;
    const double x = 18 * u, y = 60 * (v - 0.5), halfWaves = (std::cos(0.6) * x + std::sin(0.6) * y) / kHalfWave;
    // Each half wave has its own height. The index is 4 where halfWaves lies between 0 and 1; at
    // the far corner halfWaves reaches about 6.6, and the last height then serves for the rest.
    // The height changes where the sine is 0, so the sheet has no steps.
    const double height = kHeights[std::clamp(static_cast<int>(std::floor(halfWaves)) + 4, 0, 7)];
    return VekMathPoint(x, y, 3 * height * std::sin(std::acos(-1.0) * halfWaves));
  };
  VekSurface* const surface = MakeSplineSurface(model.factory, sheet, 18, 60, 14, 49);
  VekCurve* const line = model.Line(VekMathPoint(0.54, 0.3, 8), VekMathPoint(17.46, -1.166, 8));
  const Measured m = Measure(*model.LayDown(line, surface, 12), 0, line, line->GetLimits());
  EXPECT_GT(m.curves, 0);
  // The result leads through the pit although the nearest places do not, so told has to include
  // the depth of the pit and not just the distances of the nearest places.
  EXPECT_LE(m.away, m.told + 1e-3);
}

// Three piles of folds side by side: many branches lie above the one that makes the nearest way.
TEST(LayDown, OnTheNearestWayThroughPilesOfFolds) {
  LayDownModel model;
  VekMathSetOfPointsND points(3);
  double place[] = {0, 0, 0};
  points.AddPoint(place);
  for (int pile = 0; pile < 3; ++pile) {
    place[0] += 20, points.AddPoint(place);
    // Twelve folds go back and forth by 16 and down by 0.5 each. A pile therefore ends at the x
    // where it began, 6 lower, and the next one starts 20 further on.
    for (int fold = 0; fold < 12; ++fold) place[0] += fold % 2 ? 16 : -16, place[2] -= 0.5, points.AddPoint(place);
  }
  place[0] += 20, points.AddPoint(place);
  VekCurve* const profile = model.factory->CreateSpline(points);
  VekSurface* const sheet =
      model.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 1, 0), -20, 20);
  VekCurve* const line = model.Line(VekMathPoint(5, 0, 2), VekMathPoint(75, 0, 2));
  // After three piles the profile is at z = -18, 20 below the line at z = 2. The bound is barely
  // more than that, so a way that goes through a pile by a worse branch is found out.
  EXPECT_LT(model.LayDown(line, sheet, 30)->GetLayDownDistance(), 20.5);
}

// Hills with a loop in the valley between them: the way changes sides where both meet, and leaves the loop out.
TEST(LayDown, LeavesOutTheLoopsOfASheet) {
  // Half the height between hilltop and valley, and the height of the line. The hills reach z = 3
  // and the bottom of the loop z = -3, which is 8 below the line.
  constexpr double kHigh = 3, kLine = 5;
  for (const double loop : {1.5, 2.5})
    for (const double aside : {0., 4.}) {
      LayDownModel model;
      VekSurface* const sheet = MakeSplineSurface(
          model.factory,
          [loop = loop](double u, double v) {
            // For a loop above 1, x runs backwards around t = 0, and the sheet crosses itself at x
            // = 0 where t = loop * sin(t).
            const double t = VekPI * (2 * u - 1);
            return VekMathPoint(4 * (t - loop * std::sin(t)), 20 * v - 10, -kHigh * std::cos(t));
          },
          20, 20, 40, 5);
      // Halving finds the crossing between 0.1 and pi. It starts at 0.1 because t = 0 solves the
      // equation too, and that is the bottom of the loop. A loop of 1.5 gives t = 1.496 and a
      // distance of about 5.23; a loop of 2.5 gives 2.125 and about 3.42. Going through the loop
      // would take 8.
      double meet = 0.1, end = VekPI;  // where t = loop * sin(t)
      while (end - meet > 1e-12) {
        const double t = 0.5 * (meet + end);
        (t < loop * std::sin(t) ? meet : end) = t;
      }
      VekCurve* const line = model.Line(VekMathPoint(-4 * VekPI, -aside, kLine), VekMathPoint(4 * VekPI, aside, kLine));
      EXPECT_NEAR(model.LayDown(line, sheet, 20)->GetLayDownDistance(), kLine + kHigh * std::cos(meet), 0.01) << loop;
    }
}

// A line turned round an axis that it meets makes two cones. Cells may end where these meet, but not run on.
TEST(LayDown, SurfacesThatMeetTheirAxis) {
  LayDownModel model;
  const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  VekCurve* const profile = model.Line(VekMathPoint(-10, 0, -10), VekMathPoint(20, 0, 20));
  VekSurface* const surface =
      model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), axis, 0, 2 * std::acos(-1.0));
  double low[2], high[2];
  surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  // The profile goes from -10 to 20 in x and z and meets the axis after 10 of these 30 units, a
  // third of the way.
  const double apex = std::lerp(low[0], high[0], 1 / 3.);
  const struct {
    const char* name;
    std::vector<double> ends;  // of the cells, along the line
    bool isLaid;
  } cases[] = {{"one cell", {low[0], high[0]}, true},
               {"cells that meet at the apex", {low[0], apex, high[0]}, true},
               {"cells that meet above the apex", {low[0], apex + 5, high[0]}, false}};
  // One height lies on each of the two cones.
  for (const auto& c : cases)
    for (const double height : {-6., 15.}) {
      SCOPED_TRACE(c.name);
      SCOPED_TRACE(height);
      const int n = static_cast<int>(c.ends.size()) - 1;
      VekMultiSurface grid(n, 1);
      for (int i = 0; i < n; ++i)
        grid.SetSurface(
            i, 0, surface,
            VekSurLimits(c.ends[size_t(i)], low[1], c.ends[size_t(i) + 1], high[1], surface->GetParamReference()));
      VekListPtrVekCurve curves;
      // The radius equals the height without its sign, so the arc lies on the cone, which opens at
      // 45 degrees. From 0.5 to 1.5 it also keeps clear of the angle 0, where the turn begins and
      // ends.
      curves.Append(model.factory->CreateCircle(
          std::fabs(height), VekMathPlane(VekMathPoint(0, 0, height), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)),
          0.5, 1.5));
      const std::unique_ptr<VekLayDownCrvSur> op(
          VekCreateLayDownCrvSur(model.factory, model.newest, &curves, &grid, VekSkillRunNow));
      const Measured m = Measure(*op, 0, curves[1], curves[1]->GetLimits());
      // When the cells meet above the apex, neither height gives a curve, although the arc at 15
      // is on the surface too. The grid as a whole is refused. Away is then 0, so the number of
      // curves is what matters.
      EXPECT_EQ(m.curves, c.isLaid ? 1 : 0);
      EXPECT_LE(m.away, 1e-3);
    }
}

// All curves of a list run over the surfaces of a grid, smooth or not where these meet.
TEST(LayDown, ListsOnGrids) {
  LayDownModel model;
  const double size = 40;
  for (const double slope : {0., 0.5, -0.5}) {  // of the second column: a valley or a ridge between them
    VekMultiSurface grid(2, 2);
    const VekMathVector across(0, 1, 0), flat(1, 0, 0),
        tilted(1 / std::hypot(1, slope), 0, slope / std::hypot(1, slope));
    for (const int i : {0, 1})
      for (const int j : {0, 1}) {
        // The second column starts at x = 40, where the first ends, so the squares share that edge
        // for every slope. A tilted square still reaches x = 75.8 at a slope of 0.5, beyond the 70
        // where the curves end.
        const VekMathPoint origin = VekMathPoint() + i * size * flat + j * size * across;
        VekSurface* const square = model.Square(origin, i ? tilted : flat, across, size);
        grid.SetSurface(i, j, square, square->GetLimits());
      }
    // Height is measured straight up from the sheet. At x = 60, slope 0.5 and height 0.4, the
    // point is at z = 10.4.
    const auto above = [&](double x, double y, double height) {
      return VekMathPoint(x, y, height + std::max(0., x - size) * slope);
    };
    for (const double height : {0., 0.4}) {
      SCOPED_TRACE(testing::Message() << "slope " << slope << " height " << height);
      VekListPtrVekCurve curves;
      VekMathSetOfPointsND points(3);
      for (const double x : {5., 20., 39., 41., 60., 70.}) {
        const VekMathPoint p = above(x, 10 + 0.8 * x, height);
        const double row[] = {p[0], p[1], p[2]};
        points.AddPoint(row);
      }
      curves.Append(model.Line(above(10, 5, height), above(10, 75, height)));
      curves.Append(model.Line(above(38, 75, height), above(5, 75, height)));
      // A smooth spline can't follow the bend at x = 40, so it joins the list on the flat grid
      // alone. The two lines after it meet at that x for the same reason: each stays above one
      // column.
      if (slope == 0) curves.Append(model.factory->CreateSpline(points));
      curves.Append(model.Line(above(20, 70, height), above(size, 50, height)));
      curves.Append(model.Line(above(size, 50, height), above(70, 20, height)));
      const std::unique_ptr<VekLayDownCrvSur> op(
          VekCreateLayDownCrvSur(model.factory, model.newest, &curves, &grid, VekSkillRunNow));
      int last = 0;
      while (op->NextCurve()) {
        // Results come in the order of the input curves, and the last curve must have one.
        EXPECT_GE(op->GetInputCurveIndex(), last);
        last = op->GetInputCurveIndex();
      }
      EXPECT_EQ(last, curves.Size() - 1);
      for (int i = 0; i < curves.Size(); ++i) {
        SCOPED_TRACE(i);
        const Measured m = Measure(*op, i, curves[i + 1], curves[i + 1]->GetLimits());
        EXPECT_LE(m.gap, 1e-3);
        EXPECT_LE(m.away, m.told + 1e-4);
        // Over a slope of 0.5 the nearest place is 0.36 away for a height of 0.4. The factor
        // leaves room where the columns meet, and at height 0 just the 1e-6 is left.
        EXPECT_LE(m.told, 1.3 * height + 1e-6);
      }
    }
  }
}

TEST(LayDown, Options) {
  LayDownModel model;
  // Conics in the parameters of the surface come back as they are.
  VekSurface* const square = model.Square(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), 100);
  VekPCurve* const circle = model.factory->CreatePCircle(20, square->CreateParam(50, 50), 0, 2, square);
  VekPCurve* const line = model.factory->CreatePLine(square->CreateParam(10, 10), square->CreateParam(90, 20), square);
  VekMultiSurface grid(square, square->GetLimits());
  // The mode has to be set before Run. The curve that comes back is used after the operator is
  // gone, so results must outlive it.
  const auto getFirst = [&](VekPCurve* curve, bool keeps) {
    VekListPtrVekCurve curves;
    curves.Append(curve);
    const std::unique_ptr<VekLayDownCrvSur> op(
        VekCreateLayDownCrvSur(model.factory, model.newest, &curves, &grid, VekSkillUnrun));
    op->SetKeepInvariantInputCurveMode(keeps);
    op->Run();
    const Measured m = Measure(*op, 0, curve, curve->GetLimits());
    EXPECT_EQ(m.curves, 1);
    EXPECT_LE(m.away, 1e-4);
    VekSurface* surface;
    VekCrvLimits limits;
    // Measure has stepped past the last result, so the operator must be rewound before the first
    // one can be read.
    op->BeginningCurve();
    op->NextCurve();
    return op->GetCurve(surface, limits);
  };
  EXPECT_TRUE(getFirst(circle, true)->IsATypeOf(VekPCircle::kType));
  EXPECT_TRUE(getFirst(line, true)->IsATypeOf(VekPLine::kType));
  // So does an edge that is a conic on its other surface only: nothing is measured then.
  const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  VekSurface* const cylinder = model.factory->CreateCylinder(axis, 20, -50, 50, 0, 6);
  VekSurface* const flat =
      model.factory->CreatePlane(VekMathPlane(VekMathPoint(), axis.GetFirstDirection(), axis.GetSecondDirection()));
  VekListPtrVekCurve section;
  // Both describe one arc: 10 to 60 along the cylinder of radius 20 is the same as 0.5 to 3
  // radians on the circle.
  section.Append(VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                     ->CreateIntCurve(model.factory->CreatePLine(cylinder->CreateParam(10, 0),
                                                                 cylinder->CreateParam(60, 0), cylinder),
                                      model.factory->CreatePCircle(20, flat->CreateParam(0, 0), 0.5, 3, flat)));
  VekMultiSurface tube(cylinder, cylinder->GetLimits());
  for (const bool keeps : {false, true}) {
    const std::unique_ptr<VekLayDownCrvSur> op(
        VekCreateLayDownCrvSur(model.factory, model.newest, &section, &tube, VekSkillUnrun));
    op->SetKeepInvariantInputCurveMode(keeps);
    op->Run();
    EXPECT_EQ(Measure(*op, 0, section[1], section[1]->GetLimits()).curves, 1);
    int where, iu, iv;
    op->GetMaxDistance(where, iu, iv);
    // Without the mode, the distance belongs to curve 1. With it the edge is taken over unmeasured
    // and no curve is named, though one result comes back either way.
    EXPECT_EQ(where, keeps ? -1 : 1);
  }

  // A trimmed NURBS surface may be used beyond its limits.
  RandomSurfaces random(model.factory, 1);
  VekSurface* const nurbs = random.Make("NURBS");
  const VekSurLimits whole = nurbs->GetMaxLimits();
  VekSurParam a, b;
  a.SetParam(0.1, 0.1, whole), b.SetParam(0.9, 0.2, whole);
  VekCurve* const across = model.factory->CreatePLine(a, b, nurbs);
  VekSurParam middle;
  middle.SetParam(0.5, 0.5, whole);
  // The curve runs from 0.1 to 0.9 in the first direction, while the operator is given the surface
  // up to 0.5. Held to these limits it finds nothing near enough for the rest and lays nothing
  // down; allowed beyond them, it does.
  for (const bool expands : {false, true}) {
    const std::unique_ptr<VekLayDownCrvSur> op(
        VekCreateLayDownCrvSur(model.factory, model.newest, across, across->GetLimits(), nurbs,
                               VekSurLimits(whole.GetLow(), middle), VekSkillUnrun));
    op->SetExpandDomain(expands);
    op->Run();
    EXPECT_EQ(op->NextCurve(), expands);
  }

  // Recorded with its options; stopped, it leaves nothing.
  VekCurve* const above = model.Line(VekMathPoint(10, 10, 0.1), VekMathPoint(90, 50, 0.2));
  VekCurve* const beside = model.Line(VekMathPoint(-1, 10, 0), VekMathPoint(1, 50, 0.2));
  // The two inputs differ, a line above the square and one over its border. The next check does
  // the same for lists, which differ in how many curves they hold.
  CheckReplay("VekLayDownCrvSur", [&](bool isFirst) { model.LayDown(isFirst ? above : beside, square, 2); });
  CheckReplay("VekLayDownCrvSur", [&](bool isFirst) {
    VekListPtrVekCurve curves;
    curves.Append(above);
    if (isFirst) curves.Append(circle);
    const std::unique_ptr<VekLayDownCrvSur> op(
        VekCreateLayDownCrvSur(model.factory, model.newest, &curves, &grid, VekSkillRunNow));
  });
  const std::unique_ptr<VekLayDownCrvSur> op(VekCreateLayDownCrvSur(
      model.factory, model.newest, beside, beside->GetLimits(), square, square->GetLimits(), VekSkillUnrun));
  const int before = model.factory->GetNumberOfObjects();
  // These are static because the callback is passed as a plain function, and such a lambda can't
  // capture local variables.
  static int asked, stopsAt;
  // The first run is never stopped and counts how often the operator asks. The later ones stop at
  // the first, the middle and the last of these questions, so the count must be the same from run
  // to run.
  asked = 0, stopsAt = 1 << 30;
  op->EnableInterrupt([](int, int) -> unsigned char { return ++asked >= stopsAt; });
  op->Run();
  const int all = asked;
  for (const int at : {1, all / 2, all}) {
    asked = 0, stopsAt = at;
    EXPECT_THROW(op->Run(), VekError::ThrowSmartPtr) << at;
    // The full run before had results. A stopped one must not leave those, nor half of its own,
    // and the count of objects below shows that they are gone from the factory too.
    EXPECT_FALSE(op->NextCurve());
  }
  EXPECT_EQ(model.factory->GetNumberOfObjects(), before);
}

TEST(LayDown, Dumps) {
  LayDownModel model;
  VekSurface* const square = model.Square(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), 100);
  VekCurve* const line = model.Line(VekMathPoint(10, 10, 0.5), VekMathPoint(90, 50, 0.5));
  const std::unique_ptr<VekLayDownCrvSur> op = model.LayDown(line, square, 2);
  // Gives the text that a dump writes, by way of an output in memory.
  const auto tell = [](const auto& write) {
    VekOzmOutput out(VekOzmOutput::Memory);
    std::string text;
    write(out), out.Get(text);
    return text;
  };
  const std::string inputs = tell([&](VekOzmOutput& out) { op->Dump(out); });
  EXPECT_NE(inputs.find("Nb of Curves to project : 1\n"), std::string::npos) << inputs;
  EXPECT_NE(inputs.find("LayDownDistance = 2\n"), std::string::npos) << inputs;
  const std::string results = tell([&](VekOzmOutput& out) { op->DumpOutput(out); });
  // Searching backwards from position 0 can succeed only at the very start, so this asks that the
  // text begins with the line.
  EXPECT_EQ(results.rfind("NbCurves Solutions  = 1\n", 0), 0u) << results;
  EXPECT_NE(results.find(" MaxDist = 0.5\n CurveIndex = 1\n IndexU = 0\n IndexV = 0\n"), std::string::npos) << results;

  // The first records held the curves one by one.
  VekOzmStream out;
  // The count, the curve and its limits must be written in this order, as the reader takes them
  // back in turn.
  out.WriteLong(1);
  VekGeometry* written = line;
  out.WriteGeometryZ9(&written, 1, "OutputGeometry");
  out.WriteCrvLimits(line->GetLimits(), line);
  std::vector<char> bytes(out.GetLength());
  out.GetMemoryCopy(bytes.data(), bytes.size());
  VekOzmStream in(bytes.data(), bytes.size());
  const std::string old = tell([&](VekOzmOutput& text) { op->DumpOutput(in, text, 2); });
  EXPECT_NE(old.find("\nsolution is going from 0 to "), std::string::npos) << old;
  // The geometry that was read lives in a container of its own, closed once the text has been
  // taken.
  VekCloseOzmContainer(in.GetFactory());

  const TemporaryFolder folder;  // for the pictures
  // The settings in the string are made for a separate run of the one test named, so the other
  // tests here stay without traces. The folder has to exist until that run has ended.
  EXPECT_EQ(RunElsewhere("VekOzmDebug=1 VekLayDownCrvSurDebug=1 VekLayDownCrvSurCheckInput=1 "
                         "OzmLayDown_CreateDebugGeometries=1 VekOzmDebugDir='" +
                             folder.path.string() + "'",
                         "LayDown.DISABLED_Traces"),
            0);
}

// GoogleTest skips tests with this prefix unless told otherwise. This one looks for traces and
// relies on the settings under which Dumps starts it.
TEST(LayDown, DISABLED_Traces) {
  LayDownModel model;
  VekSurface* const square = model.Square(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), 100);
  VekListPtrVekCurve curves;
  curves.Append(model.Line(VekMathPoint(10, 10, 0), VekMathPoint(30, 10, 0)));
  for (const double width : {100., 60.}) {  // rows of one width make a sound grid
    VekMultiSurface grid(1, 2);
    grid.SetSurface(0, 0, square, VekSurLimits(0, 0, 100, 50, square->GetParamReference()));
    // With a width of 60 this cell is narrower than the one beside it, and the check of the input
    // must say so. The line at y = 10 lies in the first cell, so it is laid down at distance 0 in
    // both rounds.
    grid.SetSurface(0, 1, square, VekSurLimits(0, 50, width, 100, square->GetParamReference()));
    testing::internal::CaptureStdout();
    delete VekCreateLayDownCrvSur(model.factory, model.newest, &curves, &grid, VekSkillRunNow);
    // The output may still hold text back, so it is flushed before the capture ends; otherwise the
    // last traces could be missing.
    VekOzmOutput::GetOut().Flush();
    const std::string told = testing::internal::GetCapturedStdout();
    EXPECT_NE(told.find("    Transversal Distance = 0\n"), std::string::npos) << told;
    EXPECT_NE(told.find("VekLayDownCrvSur : LayDown Distance is 0\n"), std::string::npos) << told;
    EXPECT_EQ(told.find("ERROR : MultiSurface is Invalid") != std::string::npos, width < 100) << told;
  }
}
