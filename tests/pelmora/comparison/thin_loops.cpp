// Whether loops on a surface fold into two sides that run along each other.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <sstream>
#include <vector>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "pelmora/comparison/VekThinLoopDetector.h"
#include "pelmora/factories/ComparisonFactories.h"

namespace {

// Decides whether a closed loop of curves on a surface is thin, that is, folds into two sides that
// stay within a tolerance of each other. Loop makes the curves from a list of corners, and Detect
// creates the detector with a scaled tolerance, runs it and hands it over, so the tests can read
// the outcome and the sides at once. The same corners are used on a plane and on a cylinder, since
// they are surface parameters.
struct Corner {
  double u, v;
};

struct Model : TestModel {
  using TestModel::TestModel;
  VekSurface* plane =
      factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  VekSurface* cylinder = factory->CreateCylinder(VekMathAxis(), 30 * s, -50 * s, 50 * s, 0, Vek2PI);

  // Straight from corner to corner and back to the first; every other curve runs against the loop.
  VekListValPCurveDataElement Loop(VekSurface* surface, const std::vector<Corner>& corners) {
    VekListValPCurveDataElement loop;
    for (size_t i = 0; i < corners.size(); ++i) {
      // The remainder leads the last corner back to the first. Two corners thus give two curves
      // over the same segment, there and back.
      Corner from = corners[i], to = corners[(i + 1) % corners.size()];
      PCurveDataElement element;
      element.isPositive = i % 2 == 0;
      // The ends are swapped for a curve that runs against the loop, and isPositive tells the
      // detector to read it backwards.
      if (!element.isPositive) std::swap(from, to);
      element.pCurve = factory->CreatePLine(surface->CreateParam(from.u * s, from.v * s),
                                            surface->CreateParam(to.u * s, to.v * s), surface);
      element.limits = element.pCurve->GetLimits();
      // Edges count from 1, as an index of 0 is refused. Different indices also tell the detector
      // that these are different edges.
      element.edgeIndex = int(i) + 1;
      loop.Append(element);
    }
    return loop;
  }
  std::unique_ptr<VekThinLoopDetector> Detect(const VekListValPCurveDataElement& loop, double tolerance) {
    std::unique_ptr<VekThinLoopDetector> op(VekCreateThinLoopDetector(factory, newest, tolerance * s, loop));
    // The return value is left aside, so that refused input can be read from the outcome as well.
    op->Run();
    return op;
  }
};

}  // namespace

TEST(ThinLoops, FoldIntoTwoSides) {
  using Loops = VekThinLoopDetector;
  const struct {
    const char* name;
    std::vector<Corner> corners;
    // The outcome and the number of curves on either side. With the tolerance 0.1, the needle with
    // its corner 0.05 off the long side is thin, with one curve against two; at 0.3 it is not.
    int outcome, first, second;
  } cases[] = {
      {"there and back", {{0, 0}, {40, 0}}, Loops::Thin, 1, 1},
      {"a needle", {{0, 0}, {40, 0}, {20, 0.05}}, Loops::Thin, 1, 2},
      {"corners facing each other", {{0, 0}, {15, 0}, {40, 0}, {15.02, 0.05}}, Loops::Thin, 2, 2},
      {"corners anywhere",
       {{0, 0}, {10, 0}, {25, 0.02}, {40, 0}, {33, 0.04}, {20, 0.05}, {12, 0.05}},
       Loops::Thin,
       4,
       3},
      {"a needle round a corner", {{0, 0}, {20, 0}, {20, 30}, {19.95, 0.05}}, Loops::Thin, 2, 2},
      {"a triangle", {{0, 0}, {40, 0}, {20, 15}}, Loops::NotThin, 0, 0},
      {"a needle that is too wide", {{0, 0}, {40, 0}, {20, 0.3}}, Loops::NotThin, 0, 0},
      {"a square", {{0, 0}, {30, 0}, {30, 30}, {0, 30}}, Loops::NotThin, 0, 0},
      {"sides that part between their ends",
       {{0, 0}, {12, 0}, {28, 0}, {40, 0}, {28, 0.05}, {20, 9}, {12, 0.05}},
       Loops::NotThin,
       0,
       0},
      {"three needles that meet", {{0, 0}, {20, 0}, {0, 0.02}, {0, 20}, {-0.02, 0}, {-20, 0}}, Loops::NotThin, 0, 0},
  };
  for (const double scale : {1., 1e-3, 1e3}) {
    Model m(scale);
    for (const auto& c : cases)
      for (VekSurface* surface : {m.plane, m.cylinder}) {
        SCOPED_TRACE(std::string(c.name) + " on " + surface->IsA() + " at scale " + std::to_string(scale));
        const VekListValPCurveDataElement loop = m.Loop(surface, c.corners);
        const auto op = m.Detect(loop, 0.1);
        EXPECT_EQ(op->GetOutcome(), c.outcome);
        VekListPtrVekPCurve sides[2], unused;
        // The third list takes the curves that belong to neither side. A thin loop leaves it
        // empty, and a loop that is not thin is handed back there whole.
        op->GetPCurves(sides[0], sides[1], unused);
        // Which side is called the first depends on where the loop starts.
        EXPECT_EQ(std::max(sides[0].Size(), sides[1].Size()), std::max(c.first, c.second));
        EXPECT_EQ(sides[0].Size() + sides[1].Size() + unused.Size(), loop.Size());
        EXPECT_EQ(unused.Size(), c.outcome == Loops::Thin ? 0 : loop.Size());
      }
  }
}

TEST(ThinLoops, RefuseWhatIsNoLoop) {
  Model m;
  VekListValPCurveDataElement loop = m.Loop(m.plane, {{0, 0}, {40, 0}, {20, 0.05}});
  EXPECT_EQ(m.Detect(loop, -1)->GetOutcome(), VekThinLoopDetector::InvalidInput);
  EXPECT_EQ(m.Detect(loop, std::nan(""))->GetOutcome(), VekThinLoopDetector::InvalidInput);
  const auto op = m.Detect(loop, 0.1);
  // A refused tolerance leaves the former one in place.
  EXPECT_FALSE(op->SetTolerance(-1));
  EXPECT_EQ(op->GetTolerance(), 0.1);
  loop[1].edgeIndex = loop[2].edgeIndex = loop[3].edgeIndex;  // one edge: no two curves to compare
  EXPECT_TRUE(op->SetInputLoop(loop));
  EXPECT_EQ(op->Run(), 1);
  EXPECT_EQ(op->GetOutcome(), VekThinLoopDetector::Error);
  loop[2].edgeIndex = 0;
  // A refused loop is not like a refused tolerance: the loop accepted before is gone too, so there
  // is none to get, and Run fails with InvalidInput.
  EXPECT_FALSE(op->SetInputLoop(loop));
  EXPECT_FALSE(op->GetInputLoop(loop));
  EXPECT_EQ(op->Run(), 1);
  EXPECT_EQ(op->GetOutcome(), VekThinLoopDetector::InvalidInput);
}

TEST(ThinLoops, AreRecordedAndCompared) {
  CheckReplay("VekThinLoopDetector", [](bool first) {
    Model m;
    // The third corner is 0.05 or 0.5 off the long side, on either side of the tolerance, so the
    // two recordings differ in their outcome.
    m.Detect(m.Loop(m.plane, {{0, 0}, {40, 0}, {20, first ? 0.05 : 0.5}}), 0.1);
  });
}
