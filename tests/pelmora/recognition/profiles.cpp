// The chain of curves through points.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <random>

#include "GrowsWithin.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/recognition/VekProfileRecognizer.h"

namespace {

struct Profiles : TestModel {
  struct Result {
    VekListPtrVekCurve curves;
    VekListPtrVekCrvLimits limits;
    VekRawCollint orientations, ofFirstPoint;
  };
  // Checks that the pieces follow each other; a closed chain ends where it begins.
  std::unique_ptr<Result> Recognize(const std::vector<VekMathPoint>& places, const std::vector<VekCurve*>& references,
                                    bool isClosed = true) {
    VekMathSetOfPointsND points(3);
    for (const VekMathPoint& place : places) {
      double x[3];
      place.GetCoord(x);
      points.AddPoint(x);
    }
    const std::unique_ptr<VekProfileRecognizer> op(CreateProfileRecognizer(factory, newest, &points));
    VekListPtrVekCurve curves;
    VekListPtrVekCrvLimits limits;
    std::vector<VekCrvLimits> own;
    own.reserve(references.size());
    for (VekCurve* curve : references) {
      own.push_back(curve->GetLimits());
      curves.Append(curve), limits.Append(&own.back());
    }
    op->SetReferenceCurves(curves, limits);
    op->SetTolerance(0.1);
    auto result = std::make_unique<Result>();
    for (int run = 0; run < 2; ++run) op->Run();  // the second one starts afresh
    op->GetProfile(result->curves, result->limits, result->orientations);
    op->GetPointCurves(0, result->ofFirstPoint);
    const int count = result->curves.Size();
    const auto end = [&](int i, bool atStart) {
      const bool atLow = atStart == (result->orientations[i] > 0);
      return result->curves[i]->EvalPoint(atLow ? result->limits[i]->GetLow() : result->limits[i]->GetHigh());
    };
    for (int i = 1; i <= count - !isClosed; ++i)
      EXPECT_LT(end(i, false).DistanceTo(end(i % count + 1, true)), 2e-3) << i << " of " << count;
    for (VekCrvLimits* each : result->limits) delete each;
    return result;
  }
  VekLine* Line(double x0, double y0, double x1, double y1) {
    return factory->CreateLine(VekMathPoint(x0, y0, 0), VekMathPoint(x1, y1, 0));
  }
};

}  // namespace

TEST(Profiles, PointsOnCurvesAndBesideThem) {
  Profiles model;
  const auto at = [](double x, double y) { return VekMathPoint(x, y, 0); };
  VekCurve* const bottom = model.Line(-5, 0, 15, 0);
  VekCurve* const right = model.Line(10, 15, 10, -5);  // runs against the chain
  // Nothing but points: a polygon.
  EXPECT_EQ(model.Recognize({at(0, 0), at(10, 0), at(10, 10), at(0, 10)}, {})->curves.Size(), 4);
  // A corner on both curves, then a point on none.
  const auto corner = model.Recognize({at(0, 0), at(10, 0), at(10, 10), at(0, 10)}, {bottom, right});
  ASSERT_EQ(corner->curves.Size(), 4);
  EXPECT_EQ(corner->curves[1], bottom);
  EXPECT_EQ(corner->curves[2], right);
  EXPECT_EQ(corner->orientations[1], 1);
  EXPECT_EQ(corner->orientations[2], -1);
  EXPECT_EQ(corner->ofFirstPoint.Size(), 2);
  // The corner only nearly: both curves are cut where they cross.
  const auto nearly =
      model.Recognize({at(0, 0), at(5, 0), at(9.95, 0), at(10, 0.05), at(10, 10), at(0, 10)}, {bottom, right});
  ASSERT_EQ(nearly->curves.Size(), 4);
  EXPECT_EQ(nearly->curves[2], right);
  // No curve for the last side: those beside it are not cut where they cross, at the other corner.
  EXPECT_EQ(model.Recognize({at(0, 0), at(10, 0), at(10, 10)}, {bottom, right})->curves.Size(), 3);
  // One open curve stays open, a closed one goes round.
  EXPECT_EQ(model.Recognize({at(0, 0), at(3, 0), at(9, 0)}, {bottom}, false)->curves.Size(), 1);
  VekCurve* const circle = model.factory->CreateCircle(5, VekMathPlane());
  const auto round = model.Recognize({at(0, 5), at(-5, 0), at(0, -5), at(5, 0), at(3, 4)}, {circle});
  for (int i = 1; i <= round->curves.Size(); ++i) EXPECT_EQ(round->curves[i], circle);
  // Begun amid a long arc, nearer to the wrong end of its chord.
  const auto on = [&](double degrees) {
    return at(5 * std::cos(degrees * VekDegreeToRadian), 5 * std::sin(degrees * VekDegreeToRadian));
  };
  const double x = on(16)[0];
  const auto cap = model.Recognize({on(190), on(270), on(344), at(x, 0), on(16)}, {circle, model.Line(x, -10, x, 10)});
  ASSERT_EQ(cap->curves.Size(), 2);
  EXPECT_EQ(cap->curves[1], circle);
  EXPECT_NE(cap->curves[2], circle);
  // Begun on the chord, over the seam of the circle, which is cut there in two.
  const auto segment = model.Recognize({at(3, 0), at(3, -4), at(4, -3), at(5, 0), at(4, 3), at(3, 4)},
                                       {circle, model.Line(3, -10, 3, 10)});
  EXPECT_EQ(segment->curves.Size(), 3);
}

// Measured points on the sides of a polygon whose lines come in any order: ten times as many take ten times as long.
TEST(Profiles, ThousandsOfLinesInAnyOrder) {
  const auto measure = [](int count) {
    Profiles model;
    const auto getCorner = [count](int i) {
      const double angle = Vek2PI * i / count, radius = 2. * count;
      return VekMathPoint(radius * std::cos(angle), radius * std::sin(angle), 0);
    };
    std::vector<VekMathPoint> points;
    std::vector<VekCurve*> lines;
    for (int i = 0; i < count; ++i) {
      const VekMathPoint from = getCorner(i), to = getCorner(i + 1);
      for (const double ratio : {0.25, 0.75}) points.push_back(from + ratio * (to - from));
      lines.push_back(model.factory->CreateLine(from, to));
    }
    std::shuffle(lines.begin(), lines.end(), std::mt19937(1));
    return TimeOf([&] {
      EXPECT_EQ(model.Recognize(points, lines)->curves.Size(), 2 * count);  // with one across each corner
    });
  };
  EXPECT_TRUE(GrowsWithin(35, measure, 300, 3000));  // between 10 and 100
}
