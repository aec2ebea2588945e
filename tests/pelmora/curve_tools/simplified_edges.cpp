// Edge curves of just the wanted curves, taken out of richer ones.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekOzmOutput.h"
#include "VekPCurveEquation.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSetOfPointsMapX.h"
#include "pelmora/curve_tools/VekEdgeCrvSimplify.h"

namespace {

// Curves that run one above the other through the same parabola, each in its own pace and sense. Between two of them
// the distance of matching points is that of their planes.
struct Model : TestModel {
  // The share of the parabola reached at w, the parameter over length, is (1 + pace) * w - pace *
  // w * w: at pace 0.5, half the parameter reaches 0.625. A reversed track puts 1 - w in place of
  // w. The pace has to stay between -1 and 1, or the curve would turn back on itself.
  struct Track {
    double height, pace;
    bool isReversed;
  };
  const double length = 50 * s;
  // tracks and curves share their index; Add extends both together and returns that index.
  std::vector<Track> tracks;
  std::vector<VekPCurve*> curves;

  explicit Model(double scale = 1) : TestModel(scale) {
    for (const Track& track : {Track{0, 0, false}, {0.2, 0.5, false}, {0.5, -0.4, true}, {-0.3, 0.3, true}}) Add(track);
  }
  int Add(const Track& track) {
    VekPlane* const plane = factory->CreatePlane(
        VekMathPlane(VekMathPoint(0, 0, track.height * s), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    plane->SetLimits(VekSurLimits(-2 * length, -2 * length, 2 * length, 2 * length, plane->GetParamReference()));
    // Coefficients of the share in w, constant term first. For a reversed track 1 - w is
    // multiplied out, which gives 1 + (pace - 1) * w - pace * w * w.
    const double c = track.pace, a[] = {track.isReversed ? 1.0 : 0, track.isReversed ? c - 1 : 1 + c, -c};
    double u[3], v[5] = {};
    // The parameter runs from 0 to length, not to 1, so the coefficient of power i is divided by
    // length to the i. y is 0.6 * length times the square of the share; multiplying a by itself
    // makes it degree 4.
    for (int i = 0; i < 3; ++i) {
      u[i] = length * a[i] / std::pow(length, i);
      for (int j = 0; j < 3; ++j) v[i + j] += 0.6 * length * a[i] * a[j] / std::pow(length, i + j);
    }
    const VekMathPolynomX x(2, u), y(4, v);
    tracks.push_back(track);
    curves.push_back(factory->CreatePCurveEquation(&x, &y, 0, length, 0, length, plane));
    return static_cast<int>(curves.size()) - 1;
  }
  // The parameter of a track at a part of the parabola, 0 to 1.
  VekCrvParam At(int i, double part) const {
    const Track& track = tracks[static_cast<size_t>(i)];
    // Solves the share for w. This form of the root never divides by the pace alone, so it also
    // works at pace 0, where way = part. For pace 0.5 and part 0.625 it is 1.25 / (1.5 + 1) = 0.5.
    const double c = track.pace, way = 2 * part / (1 + c + std::sqrt((1 + c) * (1 + c) - 4 * c * part));
    return curves[static_cast<size_t>(i)]->CreateParam(length * (track.isReversed ? 1 - way : way));
  }
  std::unique_ptr<VekMapX> Map(int i, int j, double from, double to) const {
    VekMathSetOfPointsND pairs(2);
    constexpr int kSteps = 20;
    for (int k = 0; k <= kSteps; ++k) {
      // Pairs are listed by growing parameter of curve i. A reversed track has its low parameters
      // at the high parts, so it is walked from the last step back.
      const int step = tracks[static_cast<size_t>(i)].isReversed ? kSteps - k : k;
      const double part = from + (to - from) * step / kSteps;
      const double pair[] = {At(i, part).GetParam(), At(j, part).GetParam()};
      pairs.AddPoint(pair);
    }
    const double gap = std::fabs(tracks[static_cast<size_t>(i)].height - tracks[static_cast<size_t>(j)].height) * s;
    return std::make_unique<VekSetOfPointsMapX>(curves[static_cast<size_t>(i)], VekCrvLimits(At(i, from), At(i, to), 1),
                                                curves[static_cast<size_t>(j)], VekCrvLimits(At(j, from), At(j, to), 1),
                                                gap, &pairs);
  }
  VekGeoFactoryProtected* Maker() const { return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory); }
  // from and to are shares of the parabola, not parameters. from has to be the smaller one, since
  // the order of the pairs in Map counts on it.
  struct Part {
    int track;
    double from = 0, to = 1;
  };
  VekEdgeCurve* Edge(int reference, const std::vector<Part>& others, bool isIntersection = false) const {
    // Owns the maps until the edge curve has been made, as all holds only plain pointers to them.
    // They are gone when this function returns.
    std::vector<std::unique_ptr<VekMapX>> maps;
    std::vector<const VekMapX*> all;
    for (const Part& part : others) {
      maps.push_back(Map(reference, part.track, part.from, part.to));
      all.push_back(maps.back().get());
    }
    const int n = static_cast<int>(all.size());
    return isIntersection ? static_cast<VekEdgeCurve*>(Maker()->CreateIntCurve(n, all.data(), 0))
                          : Maker()->CreateMergedCurve(n, all.data(), 0);
  }
  VekPointOnEdgeCurve* Point(VekEdgeCurve* edge, int track, double part) const {
    return factory->CreatePointOnEdgeCurve(curves[static_cast<size_t>(track)], At(track, part), edge);
  }
  std::unique_ptr<VekEdgeCrvSimplify> Make(const std::vector<int>& entries, VekSoftwareConfiguration* level) const {
    auto op = std::make_unique<VekEdgeCrvSimplify>(factory, level);
    for (const int entry : entries) op->AddEntry(curves[static_cast<size_t>(entry)], nullptr);
    return op;
  }
};

}  // namespace

TEST(SimplifiedEdges, HoldTheWantedCurvesAndStayWithinTheirGap) {
  const std::vector<int> wanted[] = {{1, 2}, {2, 1}, {0, 3}, {3, 0}, {2}, {3, 1, 2}, {1, 2, 3, 0}};
  for (const double scale : {1.0, 1e-4, 1e3})
    for (const auto& entries : wanted) {
      Model m(scale);
      SCOPED_TRACE(testing::PrintToString(entries) + " at scale " + std::to_string(scale));
      VekEdgeCurve* edge = m.Edge(0, {{1}, {2}, {3}});
      const int extra = m.Add({0.1, 0.2, false});  // one that nobody wants makes the edge curve a richer one
      edge->MergeCurve(m.curves[0], m.curves[0]->GetLimits(), m.curves[size_t(extra)],
                       m.curves[size_t(extra)]->GetLimits(), nullptr, 0.2 * m.s);
      edge->SetSharpness(m.curves[1], m.curves[2], 1, -1);
      // The stretch runs down the parabola, from 0.7 to 0.2. A track that runs up it is therefore
      // expected with orientation -1 and a reversed one with 1.
      constexpr double kFrom = 0.7, kTo = 0.2;
      const auto op = m.Make(entries, m.newest);
      op->AddMergedCurve(edge, m.Point(edge, 0, kFrom), m.Point(edge, 0, kTo));
      EXPECT_EQ(op->Run(), 1);
      // Asking whether the edge can be simplified must not leave anything behind in the factory,
      // so the objects are counted before and after.
      const int before = m.factory->GetNumberOfObjects();
      EXPECT_TRUE(op->IsEdgeCurveSimplifiable());
      EXPECT_EQ(m.factory->GetNumberOfObjects(), before);

      short orientation = 0, isNew = 0;
      VekEdgeCurve* const result = op->GetResult(&orientation, &isNew);
      ASSERT_NE(result, nullptr);
      std::vector<VekPCurve*> curves;
      for (const int entry : entries) curves.push_back(m.curves[size_t(entry)]);
      EXPECT_TRUE(VekEdgeCrvSimplify::IsEdgeCurveAlreadySimplified(result, int(curves.size()), curves.data()));
      EXPECT_EQ(isNew, 1);
      EXPECT_EQ(orientation, m.tracks[size_t(entries[0])].isReversed ? 1 : -1);
      // A second call hands out the same edge and no longer reports it as new.
      EXPECT_EQ(op->GetResult(&orientation, &isNew), result);
      EXPECT_EQ(isNew, 0);
      short sharpness = 0, convexity = 0;
      // The sharpness set between curves 1 and 2 is carried over only if both are wanted.
      const bool hasBoth =
          std::count(entries.begin(), entries.end(), 1) && std::count(entries.begin(), entries.end(), 2);
      EXPECT_EQ(result->GetSharpness(m.curves[1], m.curves[2], sharpness, convexity), hasBoth);

      double worst = 0, expected = 0;
      for (int i = 0; i <= 500; ++i) {
        const VekCrvParam at = m.At(entries[0], kTo + (kFrom - kTo) * i / 500);
        const VekMathPoint there = result->EvalPoint(at);
        for (const int entry : entries) {
          VekCrvParam on;
          ASSERT_EQ(result->GetEquivalentParam(at, result, m.curves[size_t(entry)], on), 0);
          worst = std::max(worst, there.DistanceTo(m.curves[size_t(entry)]->EvalPoint(on)));
          // Heights count from the first entry: for {3, 1, 2} they are -0.3, 0.2 and 0.5, which
          // makes 0.8 at scale 1.
          expected =
              std::max(expected, std::fabs(m.tracks[size_t(entry)].height - m.tracks[size_t(entries[0])].height) * m.s);
        }
      }
      EXPECT_NEAR(worst, expected, 1e-3 * m.s);
      // The gap the edge states has to cover the measured distance and yet exceed that of the
      // planes by no more than 1e-3, so a loose bound fails too.
      EXPECT_LE(worst, result->GetMaxGap() * (1 + 1e-6));
      EXPECT_LE(result->GetMaxGap(), expected + 1e-3 * m.s);

      VekPointOnEdgeCurve *start, *end;
      // The points come in the order of the stretch as given, the one at 0.7 first, whichever way
      // the result runs.
      ASSERT_EQ(op->GetPoecs(&start, &end), 1);
      EXPECT_LE(start->GetMathPoint().DistanceTo(m.curves[size_t(entries[0])]->EvalPoint(m.At(entries[0], kFrom))),
                1e-3 * m.s);
      EXPECT_LE(end->GetMathPoint().DistanceTo(m.curves[size_t(entries[0])]->EvalPoint(m.At(entries[0], kTo))),
                1e-3 * m.s);
    }
}

TEST(SimplifiedEdges, OneThatExistsComesFirst) {
  Model m;
  VekEdgeCurve *const merged = m.Edge(1, {{2}}), *const second = m.Edge(2, {{1}}),
                      *const crossing = m.Edge(1, {{2}}, true);
  VekEdgeCurve* const around = m.Maker()->CreateMergedCurve(crossing, m.curves[1]);
  // An edge that already holds just the wanted curves is returned instead of a new one. The first
  // given wins, unless a later one is an intersection. Forcing the first entry as reference rules
  // out edges that run as another curve, so with only second given a new one is made.
  const struct {
    const char* name;
    std::vector<VekEdgeCurve*> given;
    std::vector<int> entries;
    bool isForced;
    VekEdgeCurve* expected;  // null: a new one
  } cases[] = {
      {"alone", {merged}, {1, 2}, false, merged},
      {"the first of equals", {second, merged}, {1, 2}, false, second},
      {"the one that runs as the first entry", {second, merged}, {1, 2}, true, merged},
      {"none runs as the first entry", {second}, {1, 2}, true, nullptr},
      {"an intersection", {merged, crossing}, {1, 2}, false, crossing},
      {"inside another", {around}, {2, 1}, false, crossing},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto op = m.Make(c.entries, m.newest);
    if (c.isForced) op->SetForceFirstCurveToRefCurve();
    for (VekEdgeCurve* edge : c.given) op->AddMergedCurve(edge, m.Point(edge, 1, 0), m.Point(edge, 1, 1));
    EXPECT_EQ(op->Run(), 1);
    short orientation, isNew;
    VekEdgeCurve* const result = op->GetResult(&orientation, &isNew);
    ASSERT_NE(result, nullptr);
    EXPECT_EQ(isNew, c.expected == nullptr);
    if (c.expected) {
      EXPECT_EQ(result, c.expected);
    } else {
      EXPECT_EQ(result->GetRefCurve(), m.curves[1]);
    }
  }
}

TEST(SimplifiedEdges, OneCurveIsCutToTheStretchByNewerRules) {
  Model m;
  VekEdgeCurve* const edge = m.Edge(0, {{1}});
  // Without a configuration the whole curve is kept. With the newest one, track 1 is cut to the
  // parameters of the shares 0.25 and 0.5, about 8.86 and 19.10 out of 50.
  for (VekSoftwareConfiguration* const level : {m.newest, static_cast<VekSoftwareConfiguration*>(nullptr)}) {
    const auto op = m.Make({1}, level);
    op->AddMergedCurve(edge, m.Point(edge, 1, 0.25), m.Point(edge, 1, 0.5));
    op->Run();
    const VekEdgeCurve* const result = op->GetResult(nullptr, nullptr);
    ASSERT_NE(result, nullptr);
    EXPECT_NEAR(result->GetLimits().GetLowParam(), m.At(1, level ? 0.25 : 0).GetParam(), 1e-9);
    EXPECT_NEAR(result->GetLimits().GetHighParam(), m.At(1, level ? 0.5 : 1).GetParam(), 1e-9);
  }
}

TEST(SimplifiedEdges, NeedCurvesThatRunTogether) {
  Model m;
  // In the same plane as track 0 and only at another pace, so the two coincide in space while
  // their parameters differ.
  const int twin = m.Add({0, 0.3, false});
  VekEdgeCurve *const edge = m.Edge(0, {{1}}), *const other = m.Edge(2, {{twin}}),
                      *const pieces = m.Edge(0, {{1, 0, 0.6}, {2, 0.3, 1}, {3, 0.1, 0.9}});
  const auto make = [&](const std::vector<VekEdgeCurve*>& edges, const std::vector<int>& entries) {
    auto op = m.Make(entries, m.newest);
    for (VekEdgeCurve* one : edges)
      op->AddMergedCurve(one, m.factory->CreatePointOnEdgeCurve(one, one->GetStartLimit(), one),
                         m.factory->CreatePointOnEdgeCurve(one, one->GetEndLimit(), one));
    return op;
  };
  {
    SCOPED_TRACE("a curve that nobody holds");
    const auto op = make({edge}, {0, 3});
    EXPECT_EQ(op->Run(), 0);
    EXPECT_EQ(op->GetResult(nullptr, nullptr), nullptr);
    EXPECT_FALSE(op->IsEdgeCurveSimplifiable());
    VekOzmOutput out(VekOzmOutput::Standard);
    EXPECT_EQ(op->CheckOutput(out), VekOzmOperator::VekCheckError);
    // In simulation mode the same failed operator passes the check.
    op->SetSimulationMode();
    EXPECT_EQ(op->CheckOutput(out), VekOzmOperator::VekCheckOK);
  }
  {
    SCOPED_TRACE("held apart, but the same in space");
    const auto op = make({edge, other}, {0, twin});
    EXPECT_EQ(op->Run(), 1);
    // Each curve is held by one of the edges, which is enough for Run, but neither edge holds
    // both. GetResult still joins them, as they lie in one place.
    EXPECT_FALSE(op->IsEdgeCurveSimplifiable());
    VekEdgeCurve* const result = op->GetResult(nullptr, nullptr);
    ASSERT_NE(result, nullptr);
    EXPECT_TRUE(result->IsOwning(m.curves[0]) && result->IsOwning(m.curves[size_t(twin)]));
  }
  {
    SCOPED_TRACE("held apart and apart in space");
    const auto op = make({edge, other}, {0, 2});
    // A successful Run is no promise of a result: the planes are 0.5 apart, so GetResult gives
    // null, and the factory ends with as many objects as it had.
    EXPECT_EQ(op->Run(), 1);
    const int before = m.factory->GetNumberOfObjects();
    EXPECT_EQ(op->GetResult(nullptr, nullptr), nullptr);
    EXPECT_EQ(m.factory->GetNumberOfObjects(), before);
  }
  {
    SCOPED_TRACE("three curves that share a part");
    // The three run together only from 0.3, where track 2 sets in, to 0.6, where track 1 ends; the
    // result has to be cut to that part.
    const auto op = make({pieces}, {1, 2, 3});
    EXPECT_EQ(op->Run(), 1);
    VekEdgeCurve* const result = op->GetResult(nullptr, nullptr);
    ASSERT_NE(result, nullptr);
    EXPECT_NEAR(result->GetLimits().GetLowParam(), m.At(1, 0.3).GetParam(), 1e-3);
    EXPECT_NEAR(result->GetLimits().GetHighParam(), m.At(1, 0.6).GetParam(), 1e-3);
  }
}

TEST(SimplifiedEdges, Replay) {
  CheckReplay("VekEdgeCrvSimplify", [](bool other) {
    Model m;
    VekEdgeCurve* const edge = m.Edge(0, {{1}, {2}, {3}});
    // The two variants want different curves out of the same edge and stretch.
    const auto op = m.Make(other ? std::vector<int>{2, 1} : std::vector<int>{1, 3}, m.newest);
    op->AddMergedCurve(edge, m.Point(edge, 0, 0.1), m.Point(edge, 0, 0.8));
    op->Run();
  });
}
