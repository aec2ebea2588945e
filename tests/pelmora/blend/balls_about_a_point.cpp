// Fillets between a point and random surfaces, against a search along lines of the surface for every ball that touches
// both.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "BlendModel.h"
#include "RandomSurfaces.h"
#include "SplineSurface.h"
#include "VekCartesianPoint.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekSphere.h"
#include "VekSurface.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"

TEST(BallsAboutAPoint, AreAllFound) {
  constexpr int kSeeds = 60, kLines = 7, kSteps = 300, kHalvings = 40, kSamples = 2000;
  int found = 0;
  for (const double scale : {1., 1e3})
    for (int seed = 0; seed < kSeeds; ++seed) {
      SCOPED_TRACE(testing::Message() << scale << " " << seed);
      BlendModel model(scale);
      RandomSurfaces random(model.factory, static_cast<unsigned>(seed), 100 * scale);
      const char* const kinds[] = {"NURBS", "rational NURBS", "long NURBS",  "creased NURBS",
                                   "torus", "plane",          "offset NURBS"};
      VekSurface* const surface = random.Make(kinds[random.Integer(0, 6)]);
      const double radius = random.Number(5, 50) * scale;
      const VekSurLimits limits = surface->GetLimits();
      // The distance of the point from the ball that touches the surface there; NaN without a normal.
      VekMathPoint point;
      const auto evalGap = [&](const VekSurParam& at) {
        VekMathVector normal;
        if (!surface->EvalNormal(at, normal)) return std::nan("");
        return (surface->EvalPoint(at) + normal * radius).DistanceTo(point) - radius;
      };
      VekSurParam beside;
      VekMathVector up;
      beside.SetParam(random.Number(0.1, 0.9), random.Number(0.1, 0.9), limits);
      surface->EvalNormal(beside, up);
      point = surface->EvalPoint(beside) + up * (random.Number(0.1, 1.8) * radius);

      VekConstantFilletTool tool(model.newest, radius);
      const std::unique_ptr<VekConnect> blend =
          model.Create({nullptr, 0, model.factory->CreateCartesianPoint(point)}, {surface, 1}, tool);
      blend->Run();
      std::vector<VekMathPoint> contacts;
      double step = 0;  // between two of them
      for (blend->Beginning(); blend->Next();) {
        VekCrvParam across;
        blend->GetPiece()->Report(1, blend->GetPiece()->GetGuide(1)->GetLimits().GetLow(), 0, across);  // says nothing
        const auto* const guide = static_cast<const VekPCurve*>(blend->GetPiece()->GetGuide(1));
        for (int k = 0; k <= kSamples; ++k) {
          VekCrvParam at;
          VekSurParam place;
          at.SetParam(double(k) / kSamples, guide->GetLimits());
          guide->GetSurParam(at, place);
          const bool isEnd = k == 0 || k == kSamples;  // which may lie on a crease
          EXPECT_TRUE(isEnd || std::fabs(evalGap(place)) <= model.factory->GetResolution()) << evalGap(place);
          contacts.push_back(surface->EvalPoint(place));
          if (k > 0) step = std::max(step, contacts.back().DistanceTo(*(contacts.end() - 2)));
        }
      }
      for (const bool alongU : {true, false})
        for (int line = 0; line < kLines; ++line)
          for (int k = 0; k < kSteps; ++k) {
            const auto locate = [&](double part) {
              const double across = (line + 0.37) / kLines;
              VekSurParam at;
              at.SetParam(alongU ? part : across, alongU ? across : part, limits);
              return at;
            };
            double a = double(k) / kSteps, b = double(k + 1) / kSteps;
            const double atA = evalGap(locate(a));
            if (!(atA * evalGap(locate(b)) < 0)) continue;
            for (int i = 0; i < kHalvings; ++i) {
              const double middle = 0.5 * (a + b);
              (evalGap(locate(middle)) * atA > 0 ? a : b) = middle;
            }
            if (std::fabs(evalGap(locate(a))) > 1e-6 * radius) continue;  // a crease
            const VekMathPoint contact = surface->EvalPoint(locate(a));
            const bool isThere = std::any_of(contacts.begin(), contacts.end(), [&](const VekMathPoint& other) {
              return other.DistanceTo(contact) <= step + model.factory->GetResolution();
            });
            EXPECT_TRUE(isThere) << "missed on line " << line << " at " << a;
            found += isThere;
          }
    }
  EXPECT_GE(found, 1000);
}

// Each of these blends is a circle through the pole, wherever the seam is.
TEST(BallsAboutAPoint, RollThroughPoles) {
  BlendModel model;
  VekSurface* const bowl = model.factory->CreateSphere(VekMathAxis(), 10);
  VekConstantFilletTool tool(model.newest, 5);
  for (const VekMathPoint& point : {VekMathPoint(-4, 0, 2), VekMathPoint(4, 0, 2), VekMathPoint(0, 4, -2)}) {
    const auto blend = model.Create({nullptr, 0, model.factory->CreateCartesianPoint(point)}, {bowl, -1}, tool);
    EXPECT_NEAR(RunAndMeasure(*blend, 2)[2], Vek2PI * 10 * std::sqrt(0.8), 0.1);
  }
}

// Hills that the ball cannot reach hide none of the others.
TEST(BallsAboutAPoint, AreFoundAmongManyHills) {
  int expected = 0;
  for (const int hills : {20, 40}) {  // and hollows, each way
    BlendModel model;
    const double size = 5 * hills;
    VekSurface* const surface = MakeSplineSurface(
        model.factory,
        [=](double u, double v) {
          return VekMathPoint(size * u, size * v, 2 * std::sin(VekPI * hills * u) * std::sin(VekPI * hills * v));
        },
        size, size, 4 * hills, 4 * hills);
    VekConstantFilletTool tool(model.newest, 200.2);
    const std::unique_ptr<VekConnect> blend = model.Create(
        {nullptr, 0, model.factory->CreateCartesianPoint(VekMathPoint(size / 2, size / 2, 400))}, {surface, 1}, tool);
    blend->Run();
    if (expected == 0) expected = blend->GetNumberOfResults();
    EXPECT_EQ(blend->GetNumberOfResults(), expected);
  }
  EXPECT_GT(expected, 100);
}

// On this loop a second start seems to lie off the track that has passed it.
TEST(BallsAboutAPoint, AreFoundOnce) {
  BlendModel model;
  RandomSurfaces random(model.factory, 533, 100);
  const double radius = random.Number(2, 25);
  random.Integer(0, 19);
  VekSurface* const surface = random.Make("rational NURBS");
  const double u = random.Number(0.1, 0.9), v = random.Number(0.1, 0.9), height = random.Number(0.1, 1.9) * radius;
  VekSurParam below;
  VekMathVector up;
  below.SetParam(u, v, surface->GetLimits());
  surface->EvalNormal(below, up);
  VekConstantFilletTool tool(model.newest, radius);
  const std::unique_ptr<VekConnect> blend = model.Create(
      {nullptr, 0, model.factory->CreateCartesianPoint(surface->EvalPoint(below) + up * height)}, {surface, 1}, tool);
  blend->Run();
  std::vector<VekMathPoint> starts;
  for (blend->Beginning(); blend->Next();) {
    double ends[2][12];
    blend->GetPiece()->GetEndPoints(ends[0], ends[1]);
    const VekMathPoint start = surface->EvalPoint(surface->CreateParam(ends[0][0], ends[0][1]));
    for (const VekMathPoint& other : starts) EXPECT_GT(start.DistanceTo(other), 0.01);
    starts.push_back(start);
  }
  EXPECT_GT(starts.size(), 1u);
}

namespace {
struct RandomBall {
  RandomBall(unsigned seed, const char* kind) {
    RandomSurfaces random(model.factory, seed, 100);
    surface = random.Make(kind);
    radius = random.Number(5, 50);
    VekSurParam place;
    VekMathVector up;
    place.SetParam(random.Number(0.1, 0.9), random.Number(0.1, 0.9), surface->GetLimits());
    surface->EvalNormal(place, up);
    point = surface->EvalPoint(place) + up * (random.Number(0.1, 1.8) * radius);
    VekConstantFilletTool tool(model.newest, radius);
    pieces = model.Blend({nullptr, 0, model.factory->CreateCartesianPoint(point)}, {surface, 1}, tool);
  }
  BlendModel model;
  VekSurface* surface;
  double radius;
  VekMathPoint point;
  std::vector<BlendPiece> pieces;
};
}  // namespace

// Two of these lie between folds of an offset surface, where they reach no border and turn back nowhere. One of them
// has no other beside it.
TEST(BallsAboutAPoint, RollBetweenFolds) {
  EXPECT_EQ(RandomBall(34, "offset NURBS").pieces.size(), 4u);
  EXPECT_EQ(RandomBall(4348, "offset NURBS").pieces.size(), 2u);
}

// One of them is closed, and turns back only at lines where the surface begins to bend otherwise.
TEST(BallsAboutAPoint, TurnBackWhereTheSurfaceBendsOtherwise) {
  EXPECT_EQ(RandomBall(721, "rational NURBS").pieces.size(), 29u);
}

// The contact touches a line at which the surface begins to bend otherwise, and turns off there: the march steps over
// that, the blend has a gap. It begins where another branch arrives, which turns off there, too.
TEST(BallsAboutAPoint, AreNowhereElse) {
  constexpr int kSamples = 2000;
  const RandomBall ball(115, "pointed NURBS");
  VekSurface* const surface = ball.surface;
  EXPECT_GE(ball.pieces.size(), 11u);
  VekSurParam place;
  VekMathVector up;
  double worst = 0;
  std::vector<VekMathPoint> ends;  // inside the surface
  for (const BlendPiece& blend : ball.pieces)
    for (int k = 0; k <= kSamples; ++k) {
      const auto* const guide = static_cast<const VekPCurve*>(blend.piece->GetGuide(1));
      VekCrvParam at;
      at.SetParam(double(k) / kSamples, guide->GetLimits());
      guide->GetSurParam(at, place);
      if (k == 0 || k == kSamples) {
        if (surface->GetLimits().IsContaining(place, -1e-6)) ends.push_back(surface->EvalPoint(place));
        continue;
      }
      surface->EvalNormal(place, up);
      worst = std::max(worst,
                       std::fabs((surface->EvalPoint(place) + up * ball.radius).DistanceTo(ball.point) - ball.radius));
    }
  EXPECT_LE(worst, ball.model.factory->GetResolution());
  const auto meetsOther = [&](const VekMathPoint& end) {
    return std::any_of(ends.begin(), ends.end(),
                       [&](const VekMathPoint& other) { return &other != &end && other.DistanceTo(end) <= 0.01; });
  };
  EXPECT_EQ(std::count_if(ends.begin(), ends.end(), meetsOther), 10);  // four of them beside the gap
}

// A ball as wide as a pipe stands still between it and a point on it, wherever they are.
TEST(BallsAboutAPoint, DoNotRollWhereTheyJustFit) {
  for (const double scale : {1., 1e4}) {
    BlendModel model(scale);
    VekConstantFilletTool tool(model.newest, 8 * scale);
    for (const double turn : {0., 0.7, 1.3}) {
      const VekMathVector x(std::cos(turn), 0, -std::sin(turn)), y(0, 1, 0);
      const VekMathAxis frame(VekMathPoint(3.7 * scale, -8.3 * scale, 5.9 * scale), x, y, x ^ y);
      VekSurface* const pipe = model.factory->CreateCylinder(frame, 8 * scale, -30 * scale, 30 * scale, 0, Vek2PI);
      VekPoint* const point = model.factory->CreateCartesianPoint(frame.GetOrigin() - x * (8 * scale));
      EXPECT_TRUE(model.Blend({nullptr, 0, point}, {pipe, -1}, tool).empty()) << scale << " " << turn;
    }
  }
}
