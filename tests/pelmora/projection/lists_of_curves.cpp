// Chains of curves projected on grids of surfaces. PELMORA_LONG_RUN=100 tries that many on each kind of surface.
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <memory>
#include <numeric>

#include "DenseLine.h"
#include "MakeWave.h"
#include "RandomSurfaces.h"
#include "RunLength.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekError.h"
#include "VekGeometricObjectsInputError.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/projection/VekListOfProjectionCrvSur.h"
#include "pelmora/projection/VekMultiCurve.h"

namespace {

// The results in one piece, owned as a caller owns them.
struct Images {
  // GetResult hands over an array with one list for each curve, and this takes both: each list
  // goes to a unique_ptr, the array itself to delete[]. The array does not tell its length, so
  // curves must be the number of curves the operator was given. When no array is given, all lists
  // stay null.
  explicit Images(VekListOfProjectionCrvSur& op, int curves) : lists(static_cast<size_t>(curves)) {
    VekListPtrVekPCurve** given = nullptr;
    count = op.GetResult(given);
    for (size_t i = 0; given && i < lists.size(); ++i) lists[i].reset(given[i]);
    delete[] given;
  }
  // An entry is null where the operator gave no list for that curve, so users look before they
  // reach in. The lists count from 0, whereas the Vek lists inside them count from 1.
  std::vector<std::unique_ptr<VekListPtrVekPCurve>> lists;
  int count;
};

}  // namespace

// One surface is cut into a grid of cells, and one wave on it into a chain of curves, so the true
// answer is known: the images together must follow the wave, without gaps, over all inner borders.
TEST(ListsOfCurves, ChainsOnGridsOfEveryKind) {
  const int runs = RunLength(2), cells[2] = {2, 3}, parts = 3;
  const int chords = 1500, every = 60;  // a tenth of the allowance beside bent curves
  for (const std::string& kind : RandomSurfaces::Kinds()) {
    if (!IsWanted(kind)) continue;
    int failed = 0;
    std::vector<unsigned> seeds(static_cast<size_t>(runs));
    // Seeds 0, 1, 2 and so on come first; the ones added below are tried in short runs too.
    std::iota(seeds.begin(), seeds.end(), 0u);
    if (kind == "creased NURBS") seeds.push_back(48);                    // a farther branch needs fewer curves
    if (kind == "creased NURBS") seeds.push_back(316);                   // one such branch ends beside the next curve
    if (kind == "extruded NURBS") seeds.push_back(303);                  // a piece leads back over a valley
    if (kind == "offset NURBS") seeds.push_back(4), seeds.push_back(9);  // over a fold, and where it meets itself
    for (const unsigned seed : seeds) {
      TestModel model;
      VekListPtrVekSurface surfaces;
      VekSurLimits whole;
      for (int i = 0; i < cells[0] * cells[1]; ++i) {  // the same surface again and again, each with its own part
        surfaces.Append(RandomSurfaces(model.factory, seed).Make(kind));
        // The first surface is still untrimmed here, and stays so until the wave has been made on
        // it. Trimmed at once, it would give the limits of one cell as the whole.
        whole = surfaces[1]->GetLimits();
        if (i == 0) continue;
        VekSurParam low, high;
        // The integer division has to come first: it gives the row, and the remainder gives the
        // column. For i = 4 of 2 by 3 cells these are row 1 and column 1, so the cell reaches from
        // (1/2, 1/3) to (1, 2/3). The second direction runs fastest.
        low.SetParam(i / cells[1] / double(cells[0]), i % cells[1] / double(cells[1]), whole);
        high.SetParam((i / cells[1] + 1) / double(cells[0]), (i % cells[1] + 1) / double(cells[1]), whole);
        surfaces[i + 1]->SetLimits(VekSurLimits(low, high));
      }
      RandomSurfaces random(model.factory, seed + 500);
      VekSurParam a, b, middle;
      a.SetParam(random.Number(0, 1), random.Number(0, 1), whole);
      b.SetParam(random.Number(0, 1), random.Number(0, 1), whole);
      // Even seeds ask for a height of 0, odd ones for 0.05, so that both cases come up in the
      // shortest run, which has seeds 0 and 1.
      const double height = seed % 2 ? 0.05 : 0;
      VekListPtrVekCurve curves;
      for (int i = 0; i < parts; ++i) {
        // The same wave is made anew for each part and then cut to its own third. Neighbours meet
        // because the end of one and the start of the next are taken at the same fraction, such as
        // 1/3.
        VekCurve* const curve = MakeWave(model.factory, surfaces[1], a, b, height, 0);
        VekCrvParam low, high;
        const VekCrvLimits all = curve->GetLimits();
        low.SetParam(i / double(parts), all.GetLow(), all.GetHigh());
        high.SetParam((i + 1) / double(parts), all.GetLow(), all.GetHigh());
        curve->SetLimits(VekCrvLimits(low, high, 1));
        curves.Append(curve);
      }
      // Only now is the first surface cut to its own cell, from the low corner to (1/2, 1/3): the
      // waves above run between places anywhere on the whole.
      middle.SetParam(1 / double(cells[0]), 1 / double(cells[1]), whole);
      surfaces[1]->SetLimits(VekSurLimits(whole.GetLow(), middle));

      // Made without running, as the allowance has to be set before Run.
      const std::unique_ptr<VekListOfProjectionCrvSur> op(VekCreateProjection(
          model.factory, model.newest, &curves, &surfaces, cells[0], cells[1], nullptr, VekSkillUnrun));
      op->SetMaxDistance(3);  // over sharp edges
      op->Run();
      const Images images(*op, parts);
      DenseLine given, laid;
      double gap = 0;
      for (int i = 0; i < parts; ++i) {
        given.Add(curves[i + 1], curves[i + 1]->GetLimits(), chords);
        if (!images.lists[size_t(i)]) continue;
        for (VekPCurve* image : *images.lists[size_t(i)]) {
          // The last point is carried over from one list to the next, so this measures gaps
          // between the images of neighbouring curves as well as those within one list.
          if (!laid.IsEmpty()) gap = std::max(gap, image->EvalPoint(image->GetStartLimit()).DistanceTo(laid.Last()));
          laid.Add(image, image->GetLimits(), chords);
        }
      }
      // Measured both ways: one finds images that stray from the wave, the other finds stretches
      // of the wave that have no image. No image at all counts as infinitely far, and so fails.
      const double away =
          laid.IsEmpty() ? HUGE_VAL
                         : std::max(laid.GetGreatestDistance(given, every), given.GetGreatestDistance(laid, every));
      // The distance told may be too great but not too small by more than 2e-4, and must itself
      // keep to the 3 allowed above.
      const bool isGood = away <= op->GetMaxDistance() + 2e-4 && gap <= 1e-3 && op->GetMaxDistance() <= 3;
      failed += !isGood;
      if (!isGood && std::getenv("PELMORA_TELL"))
        std::printf("%s %u: %d curves, told %g, gap %g, away %g\n", kind.c_str(), seed, images.count,
                    op->GetMaxDistance(), gap, away);
    }
    if (runs > 2) std::printf("%-16s failed %d of %d\n", kind.c_str(), failed, runs);
    EXPECT_EQ(failed, 0) << kind;
  }
}

// Squares of a plane and a turned one, with units of their own, and curves that leave them.
TEST(ListsOfCurves, DirectionsGapsAndBorders) {
  for (const double scale : {1e-2, 1., 1e2}) {
    TestModel model(scale);
    VekGeoFactory* const factory = model.factory;
    const auto at = [&](double x, double y, double z) { return VekMathPoint(scale * x, scale * y, scale * z); };
    // The first direction has unit length in both calls, so the limits are lengths: width along u,
    // and 100 along y, both times the scale.
    const auto square = [&](const VekMathPoint& origin, const VekMathVector& u, double width) {
      VekSurface* const plane = factory->CreatePlane(VekMathPlane(origin, u, VekMathVector(0, 1, 0)));
      plane->SetLimits(VekSurLimits(0, 0, scale * width, scale * 100, plane->GetParamReference()));
      return plane;
    };
    VekListPtrVekSurface surfaces;
    // The squares share the edge x = 40. The second one rises by 3 for every 4 it goes in x, so
    // the chain from (40, 50, 0) to (80, 60, 30) lies in it.
    surfaces.Append(square(at(0, 0, 0), VekMathVector(1, 0, 0), 40));
    surfaces.Append(square(at(40, 0, 0), VekMathVector(0.8, 0, 0.6), 100));
    const VekMathDirection slanted(0.2, 0.1, -1), flat(1, 0, -0.2);
    const struct {
      const char* name;
      std::vector<VekMathPoint> chain;
      const VekMathDirection* direction;
      double allowed;             // 0: not set
      std::vector<int> expected;  // curves in each list
      // Less than 0 where it is not judged. Along the flat direction, a point 1 above the plane
      // goes 5 in x while it falls by 1, hence hypot(5, 1). The chain that leaves at last ends at
      // y = 300, 200 beyond the border at 100: the distance told also covers what has no image.
      double distance;
    } cases[] = {
        {"over both", {at(5, 5, 0), at(40, 50, 0), at(80, 60, 30)}, nullptr, 0, {1, 1}, 0},
        {"above", {at(5, 5, 0.1), at(35, 50, 0.1), at(5, 70, 0.1)}, nullptr, 0, {1, 1}, 0.1},
        {"along a direction", {at(10, 10, 20), at(70, 50, 40)}, &slanted, 60, {2}, -2},
        {"along a flat direction", {at(5, 5, 1), at(15, 50, 1)}, &flat, 60, {1}, std::hypot(5, 1)},
        {"beside the border", {at(5, -0.1, 0), at(35, -0.1, 0), at(38, 50, 0)}, nullptr, 0, {1, 2}, 0.1},
        {"too far", {at(5, 5, 3), at(35, 50, 3)}, nullptr, 0, {0}, 3},
        {"far, but allowed", {at(5, 5, 3), at(35, 50, 3)}, nullptr, 4, {1}, 3},
        {"leaves for good", {at(5, 5, 0), at(-30, 5, 0), at(5, 50, 0)}, nullptr, 0, {1, 0}, 30},
        {"leaves at last", {at(30, 95, 0), at(30, 300, 0)}, nullptr, 0, {1}, 200},
    };
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.name << " " << scale);
      VekListPtrVekCurve curves;
      for (size_t i = 1; i < c.chain.size(); ++i) curves.Append(factory->CreateLine(c.chain[i - 1], c.chain[i]));
      // Counted after the lines are made, so that whatever is added from here on comes from the
      // operator.
      const int before = factory->GetNumberOfObjects();
      const std::unique_ptr<VekListOfProjectionCrvSur> op(
          VekCreateProjection(factory, model.newest, &curves, &surfaces, 2, 1, c.direction, VekSkillUnrun));
      // Before a run there is no distance yet, which is told as -1.
      EXPECT_EQ(op->GetMaxDistance(), -1);
      if (c.allowed > 0) op->SetMaxDistance(scale * c.allowed);
      op->Run();
      const Images images(*op, curves.Size());
      int count = 0;
      for (size_t i = 0; i < c.expected.size(); ++i) {
        const VekListPtrVekPCurve* const list = images.lists[i].get();
        EXPECT_EQ(list ? list->Size() : 0, c.expected[i]) << i;
        count += c.expected[i];
        const VekMathVector along = c.chain[i + 1] - c.chain[i];
        // The cross product is normal to the plane that the line sweeps along the direction. An
        // image seen along that direction lies in this plane, so the product with the way from the
        // start of the line is 0 but for rounding. Only the ends of each image are looked at, and
        // only where a direction is given.
        for (int k = 1; c.direction && list && k <= list->Size(); ++k)
          for (const VekCrvParam& end : {(*list)[k]->GetStartLimit(), (*list)[k]->GetEndLimit()})
            EXPECT_LT(std::fabs(((*list)[k]->EvalPoint(end) - c.chain[i]) * (along ^ *c.direction)) / along.Norm(),
                      1e-4 * scale);
      }
      EXPECT_EQ(images.count, count);
      // The factory may hold the images and nothing else that is new: helpers made during the run
      // must be gone.
      EXPECT_EQ(factory->GetNumberOfObjects(), before + count);
      if (c.distance >= 0) {
        EXPECT_NEAR(op->GetMaxDistance(), scale * c.distance, 1e-5 * scale);
      }
    }
  }
  // Nothing is kept of a first curve that is projected in parts, nor of curves nobody asked for.
  TestModel model;
  VekListPtrVekSurface surfaces;
  // Squares 40 wide that begin at x = 0 and x = 50 leave a gap of 10, which the line from x = 5 to
  // x = 85 has to cross.
  for (const double x : {0., 50.}) {
    surfaces.Append(model.factory->CreatePlane(VekMathPlane(VekMathPoint(x, 0, 0), VekMathVector(0, 0, 1))));
    surfaces[surfaces.Size()]->SetLimits(VekSurLimits(0, 0, 40, 40, surfaces[1]->GetParamReference()));
  }
  VekListPtrVekCurve curves;
  curves.Append(model.factory->CreateLine(VekMathPoint(5, 5, 0), VekMathPoint(85, 5, 0)));
  const int before = model.factory->GetNumberOfObjects();
  // GetResult is not called here, so deleting the operator has to remove its images from the
  // factory. The second round uses a grid of one cell although two surfaces are given, which is
  // accepted.
  for (const int nbV : {2, 1})
    delete VekCreateProjection(model.factory, model.newest, &curves, &surfaces, 1, nbV, nullptr, VekSkillRunNow);
  EXPECT_EQ(model.factory->GetNumberOfObjects(), before);
  // Four cells cannot be filled from two surfaces. The creation itself throws, so there is no
  // operator to delete.
  EXPECT_THROW(VekCreateProjection(model.factory, model.newest, &curves, &surfaces, 2, 2, nullptr, VekSkillRunNow),
               VekGeoOpeInputError::ThrowSmartPtr);
  EXPECT_THROW(VekCreateProjection(model.factory, model.newest, nullptr, &surfaces, 1, 2, nullptr, VekSkillRunNow),
               VekGeoOpeInputError::ThrowSmartPtr);
}

// A curve that rises is projected up to where it is too far, whatever rounding makes of that place. One that is too far
// in its middle only is not projected, and its greatest distance is told.
TEST(ListsOfCurves, EndWhereTheyAreTooFar) {
  TestModel model;
  const struct {
    VekMathVector from, to;  // from a place on the axis of a pipe
    // The pipe has radius 30 and runs along z. The first line starts hypot(3, 35) - 30 = 5.1 away
    // and ends 40.7 away, past the 20.29 allowed, so it has one image that stops on the way. The
    // second is 11.2 away at its ends but 30 - 10 = 20 in the middle, above the 15 allowed, and
    // has none.
    double allowed, distance;
    int count;
  } cases[] = {{{3, 35, 4}, {10, 70, 20}, 20.29, std::hypot(10, 70) - 30, 1}, {{-40, 10, 0}, {40, 10, 0}, 15, 20, 0}};
  for (const auto& c : cases)
    for (const int i : {0, 29, 76}) {
      // Moving everything together leaves the distances as they are and changes only the rounding.
      const VekMathPoint origin(13.7 * i, 7.1 * i, -3.3 * i);
      const VekMathAxis axis(origin, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
      VekListPtrVekCurve curves;
      VekListPtrVekSurface surfaces;
      curves.Append(model.factory->CreateLine(origin + c.from, origin + c.to));
      surfaces.Append(model.factory->CreateCylinder(axis, 30, -50, 50, 0, 2 * std::acos(-1.0)));
      const std::unique_ptr<VekListOfProjectionCrvSur> op(
          VekCreateProjection(model.factory, model.newest, &curves, &surfaces, 1, 1, nullptr, VekSkillUnrun));
      op->SetMaxDistance(c.allowed);
      op->Run();
      EXPECT_EQ(Images(*op, 1).count, c.count) << i;
      // The greatest distance is that of the whole curve, also beyond the place where its image
      // stops.
      EXPECT_NEAR(op->GetMaxDistance(), c.distance, 1e-3) << i;
    }
}

// A circle that comes near the border of a square only for a moment, wherever that moment is among its own places.
TEST(ListsOfCurves, TouchTheBorderForAMoment) {
  TestModel model;
  VekListPtrVekSurface surfaces;
  surfaces.Append(model.factory->CreatePlane(VekMathPlane()));
  surfaces[1]->SetLimits(VekSurLimits(0, 0, 100, 100, surfaces[1]->GetParamReference()));
  const VekMathDirection down(0, 0, -1);
  const double radius = 50, apart = 0.1, reach = 0.2;
  // The circle comes as near as 0.1 to the border x = 0 and is within 0.2 of it for a short arc.
  // There its points lie 49.9 or more from the centre in x, so the arc reaches sqrt(2500 -
  // 2490.01) = 3.16 to either side of y = 50.
  const double side = radius + apart, height = std::sqrt(radius * radius - (side - reach) * (side - reach));
  const VekMathPlane centre(VekMathPoint(-side, 50, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  // The circle lies in the plane of the square, so looking straight down must give the same ends
  // as the nearest places do. The cast gives both entries of the list one type, without which it
  // could not be deduced.
  for (const VekMathDirection* direction : {static_cast<const VekMathDirection*>(nullptr), &down})
    for (const double start : {-1.4, -1.45, -1.5, -1.55}) {
      // The nearest place is at angle 0, and the arc within reach is only about 0.13 of the 3 that
      // the curve spans. Each start shifts it against the places where the curve is sampled.
      VekListPtrVekCurve curves;
      curves.Append(model.factory->CreateCircle(radius, centre, start, start + 3));
      const std::unique_ptr<VekListOfProjectionCrvSur> op(
          VekCreateProjection(model.factory, model.newest, &curves, &surfaces, 1, 1, direction, VekSkillUnrun));
      op->Run();
      const Images images(*op, 1);
      // The test stops here on failure, because the list is used right below.
      ASSERT_EQ(images.count, 1) << start;
      VekPCurve* const image = (*images.lists[0])[1];
      const VekMathPoint low = image->EvalPoint(image->GetStartLimit()), high = image->EvalPoint(image->GetEndLimit());
      EXPECT_LT(low.DistanceTo(VekMathPoint(0, 50 - height, 0)), 1e-3) << start;
      EXPECT_LT(high.DistanceTo(VekMathPoint(0, 50 + height, 0)), 1e-3) << start;
    }
}

// Seen along a direction, a line passes over the outline of a pipe. Close behind it there is no image, although the
// pipe is still near: a place of the pipe there would lie apart from the image, and spoil it.
TEST(ListsOfCurves, EndAtTheOutline) {
  TestModel model;
  const VekMathDirection up(0, 1, 0);
  // The height of the line above the axis does not change its image, only how near the pipe still
  // is once the line has passed the outline at x = 20.
  for (const double y : {1.5, 2., 2.5}) {
    VekListPtrVekCurve curves;
    VekListPtrVekSurface surfaces;
    curves.Append(model.factory->CreateLine(VekMathPoint(10, y, 0), VekMathPoint(30, y, 5)));
    // The pipe begins at -0.3, so it goes on beyond the outline at angle 0: the image has to end
    // there by itself, not at a border of the surface.
    surfaces.Append(model.factory->CreateCylinder(VekMathAxis(), 20, -50, 50, -0.3, 2));
    const std::unique_ptr<VekListOfProjectionCrvSur> op(
        VekCreateProjection(model.factory, model.newest, &curves, &surfaces, 1, 1, &up, VekSkillUnrun));
    op->SetMaxDistance(20);
    op->Run();
    const Images images(*op, 1);
    ASSERT_EQ(images.count, 1) << y;
    VekPCurve* const image = (*images.lists[0])[1];
    EXPECT_LT(image->EvalPoint(image->GetStartLimit()).DistanceTo(VekMathPoint(10, std::sqrt(300), 0)), 1e-3) << y;
    // The outline is reached halfway along the line, at z = 2.5. The allowance is wider than at
    // the start because the image drops steeply there: at x = 20 - 1e-6 the pipe is still
    // sqrt(4e-5) = 0.006 high.
    EXPECT_LT(image->EvalPoint(image->GetEndLimit()).DistanceTo(VekMathPoint(20, 0, 2.5)), 1e-2) << y;
  }
}

// A line seen through a tube has an image on either side of it. How the tube is divided must not decide which is taken.
TEST(ListsOfCurves, OnTheNearSideOfATube) {
  TestModel model;
  const double turn = 2 * std::acos(-1.0);
  const VekMathDirection through(1, 0.2, 0.1);
  VekListPtrVekCurve curves;
  curves.Append(model.factory->CreateLine(VekMathPoint(-20, -5, 0), VekMathPoint(-20, 5, 10)));
  for (const int parts : {1, 2, 4}) {
    VekListPtrVekSurface surfaces;
    for (int i = 0; i < parts; ++i)
      surfaces.Append(
          model.factory->CreateCylinder(VekMathAxis(), 10, -50, 50, i * turn / parts, (i + 1) * turn / parts));
    const std::unique_ptr<VekListOfProjectionCrvSur> op(
        VekCreateProjection(model.factory, model.newest, &curves, &surfaces, parts, 1, &through, VekSkillUnrun));
    // Enough to reach the far side as well, so that the allowance does not make the choice.
    op->SetMaxDistance(60);
    op->Run();
    // On the near side the image crosses the angle of half a turn, a border of both the halves and
    // the quarters, hence two pieces. The undivided tube has its seam on the far side, hence one.
    EXPECT_EQ(Images(*op, 1).count, parts == 1 ? 1 : 2) << parts;
    EXPECT_LT(op->GetMaxDistance(), 20) << parts;  // the axis is that far
  }
}

// A turned line that crosses its axis inside a cell of a column: nobody knows on which side curves go on.
TEST(ListsOfCurves, FoldedCellsAreRefused) {
  TestModel model;
  const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  // The line meets the axis at a third of its length, so turning it gives two cones that touch at
  // the origin.
  VekCurve* const profile = model.factory->CreateLine(VekMathPoint(-10, 0, -10), VekMathPoint(20, 0, 20));
  VekListPtrVekCurve curves;
  // On the upper cone the radius equals the height, so this circle of radius 15 at height 15 lies
  // on the surface. If there is no image, distance is not the reason.
  curves.Append(
      model.factory->CreateCircle(15, VekMathPlane(VekMathPoint(0, 0, 15), VekMathVector(0, 0, 1)), 0.5, 1.5));
  for (const bool isFolded : {false, true}) {
    VekListPtrVekSurface surfaces;
    for (const int i : {0, 1}) {
      surfaces.Append(
          model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), axis, 0, 2 * std::acos(-1.0)));
      double low[2], high[2];
      surfaces[i + 1]->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
      const double border = std::lerp(low[0], high[0], 1 / 3.) + (isFolded ? 5 : 0);  // the apex, or above it
      surfaces[i + 1]->SetLimits(VekSurLimits(i ? border : low[0], low[1], i ? high[0] : border, high[1],
                                              surfaces[i + 1]->GetParamReference()));
    }
    const std::unique_ptr<VekListOfProjectionCrvSur> op(
        VekCreateProjection(model.factory, model.newest, &curves, &surfaces, 2, 1, nullptr, VekSkillRunNow));
    // Refusal shows as a run without images, not as an exception: this operator has already run
    // when it is created.
    EXPECT_EQ(Images(*op, 1).count > 0, !isFolded);
  }
}

// A chain is addressed by one parameter that starts at 0 and adds up the lengths of the trimmed
// ranges, whatever the limits of each curve are.
TEST(ListsOfCurves, SeenAsOneCurve) {
  TestModel model;
  VekListPtrVekCurve curves;
  for (const double x : {0., 100.})
    curves.Append(model.factory->CreateLine(VekMathPoint(x, 0, 0), VekMathPoint(x + 50, 0, 0)));
  // The ranges are 10 to 15 and 20 to 25, so the whole reaches from 0 to 10.
  for (const int i : {1, 2}) curves[i]->SetLimits(VekCrvLimits(i * 10, i * 10 + 5, curves[i]->GetParamReference()));
  const VekMultiCurve all(2, &curves);
  double low, high, local;
  int index;
  all.GetGlobalLimits(low, high);
  EXPECT_EQ(low, 0);
  EXPECT_EQ(high, 10);
  // Counts from 0, unlike the list. 5.5 lies 0.5 into the second curve, hence 20.5, while 5 itself
  // still belongs to the end of the first. Values outside go on along the first or last curve: -1
  // gives 9, and 12 gives 27.
  const struct {
    double global, local;
    int index;
  } cases[] = {{-1, 9, 0}, {0, 10, 0}, {5, 15, 0}, {5.5, 20.5, 1}, {10, 25, 1}, {12, 27, 1}};
  for (const auto& c : cases) {
    all.Locate(c.global, local, index);
    EXPECT_EQ(index, c.index) << c.global;
    EXPECT_EQ(local, c.local) << c.global;
    VekMathPoint point;
    EXPECT_LT(all.EvalPoint(c.global, point).DistanceTo(VekMathPoint(100 * c.index + c.local, 0, 0)), 1e-9);
  }
  VekCrvLimits limits;
  EXPECT_EQ(all.GetCurve(1, limits), curves[2]);
  EXPECT_THROW(all.GetCurve(2, limits), VekGeometricObjectsInputError::ThrowSmartPtr);
  EXPECT_THROW(VekMultiCurve(3, &curves), VekGeometricObjectsInputError::ThrowSmartPtr);
}

// Above a valley a curve ends on one side, and the next one begins on the other: a piece leads over.
TEST(ListsOfCurves, ChainsOverValleys) {
  TestModel model;
  VekListPtrVekSurface surfaces;
  const double slope = std::hypot(1, 0.5);
  for (const double side : {-1., 1.}) {  // both sides rise from the line x = 0
    // The left sheet starts at its upper edge and falls towards x = 0, the right one starts there
    // and rises. Each is 40 wide in x and so 40 * slope long, which makes them meet exactly in the
    // valley.
    const VekMathPoint origin(side < 0 ? -40 : 0, 0, side < 0 ? 20 : 0);
    VekSurface* const sheet = model.factory->CreatePlane(
        VekMathPlane(origin, VekMathVector(1 / slope, 0, side * 0.5 / slope), VekMathVector(0, 1, 0)));
    sheet->SetLimits(VekSurLimits(0, 0, 40 * slope, 40, sheet->GetParamReference()));
    surfaces.Append(sheet);
  }
  VekListPtrVekCurve curves;
  // Both lines run 0.5 straight above the sheets and meet above the valley. From (0, 20, 0.5) the
  // nearest places are at x = -0.2 and x = 0.2, both at height 0.1, so without a piece between
  // them the images would be 0.4 apart.
  curves.Append(model.factory->CreateLine(VekMathPoint(-20, 10, 10.5), VekMathPoint(0, 20, 0.5)));
  curves.Append(model.factory->CreateLine(VekMathPoint(0, 20, 0.5), VekMathPoint(20, 10, 10.5)));
  const std::unique_ptr<VekListOfProjectionCrvSur> op(
      VekCreateProjection(model.factory, model.newest, &curves, &surfaces, 2, 1, nullptr, VekSkillUnrun));
  op->SetMaxDistance(2);
  op->Run();
  const Images images(*op, 2);
  // One image on each side, and at least one more that leads over.
  EXPECT_GT(images.count, 2);
  VekMathPoint last = curves[1]->EvalPoint(curves[1]->GetStartLimit());
  // The first image is compared with the start of the curve itself, which is 0.5 / slope = 0.45
  // away; from then on each is compared with the end of the one before.
  double gap = 0.5;
  for (const auto& list : images.lists) {
    ASSERT_TRUE(list);
    for (VekPCurve* image : *list) {
      EXPECT_LE(image->EvalPoint(image->GetStartLimit()).DistanceTo(last), gap);
      last = image->EvalPoint(image->GetEndLimit()), gap = 1e-3;
    }
  }
  // Greatest where the piece that leads over passes the bottom of the valley, 0.5 below the
  // curves.
  EXPECT_NEAR(op->GetMaxDistance(), 0.5, 1e-3);

  // However a run ends, nothing stays locked, and nothing is left that nobody took.
  const auto countLocks = [&] {
    return curves[1]->GetLockCount() + curves[2]->GetLockCount() + surfaces[1]->GetLockCount() +
           surfaces[2]->GetLockCount();
  };
  EXPECT_EQ(countLocks(), 0);
  const int before = model.factory->GetNumberOfObjects();
  // Static, so that the lambda can use them without a capture. They are set in a statement of
  // their own because a static initialiser would run only once, even if the test is repeated.
  static int asked, stopsAt;
  asked = 0, stopsAt = 1 << 30;
  op->EnableInterrupt([](int, int) -> unsigned char { return ++asked >= stopsAt; });
  // The limit is out of reach, so this run ends normally and asked tells how often a full run
  // asks. Its images are not taken: the next run has to drop them, or the count of objects below
  // would not match.
  op->Run();
  EXPECT_EQ(countLocks(), 0);
  // The list is built before asked is set back, so all three places come from the full run: its
  // first question, one halfway, and the last but one.
  for (const int at : {1, asked / 2, asked - 1}) {  // solvers ask once in many steps, of whatever run: one more or less
    asked = 0, stopsAt = at;
    EXPECT_THROW(op->Run(), VekError::ThrowSmartPtr) << at;
    EXPECT_EQ(countLocks(), 0);
    EXPECT_EQ(model.factory->GetNumberOfObjects(), before) << at;
  }
}
