// Wires on surfaces, whose straight runs become one edge each.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <random>
#include <vector>

#include "MakeKnots.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekError.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathPoint2D.h"
#include "VekNurbsSurface.h"
#include "VekOzmnull.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSimCurve.h"
#include "pelmora/curve_tools/VekWireOnSurfaceSimplif.h"
#include "pelmora/factories/CurveToolsFactories.h"

namespace {

// Straight edges between points of the parameter plane. Some curves run against the wire.
struct Wire : TestModel {
  // Entry i of edgeCurves, curves, starts and ends belongs to one edge. Add pushes to all four,
  // and Make passes them as parallel arrays with a single count, so their lengths must stay equal.
  VekSurface* surface;
  std::vector<VekEdgeCurve*> edgeCurves;
  std::vector<VekPCurve*> curves;
  // These follow the direction of the wire, not that of the curve: for a reversed curve the start
  // is the point at its high limit.
  std::vector<VekPointOnEdgeCurve*> starts, ends;

  // On a plane or a cylinder: both are flat, so that distances are those in the parameter plane.
  explicit Wire(bool isRound, double scale = 1) : TestModel(scale) {
    // Lengths are multiplied by s, while the angles of the cylinder are not.
    surface =
        isRound ? static_cast<VekSurface*>(factory->CreateCylinder(VekMathAxis(), 40 * s, -300 * s, 300 * s, 0, Vek2PI))
                : factory->CreatePlane(VekMathPlane());
  }
  // The points are given unscaled and multiplied by s here, so a caller writes the same numbers at
  // each scale.
  void Add(const VekMathPoint2D& a, const VekMathPoint2D& b, bool isReversed = false) {
    const VekSurParam from = surface->CreateParam(a[0] * s, a[1] * s), to = surface->CreateParam(b[0] * s, b[1] * s);
    // A reversed edge is the line from b to a. It covers the same places, but its parameter grows
    // against the wire.
    VekPLine* const line =
        isReversed ? factory->CreatePLine(to, from, surface) : factory->CreatePLine(from, to, surface);
    Add(line, isReversed);
  }
  void Add(VekPCurve* line, bool isReversed = false) {
    // Edge curve and line are made as a pair, and both end points below are placed on this line
    // and this edge curve.
    VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateSimCurve(line);
    const VekCrvLimits limits = line->GetLimits();
    const VekCrvParam low = limits.GetLow(), high = limits.GetHigh();
    edgeCurves.push_back(edge), curves.push_back(line);
    // The wire enters a reversed curve at its high limit. For points (0, 0) and (10, 0) the
    // reversed line runs from 10 to 0, so its high end lies at (0, 0), where the wire begins.
    starts.push_back(factory->CreatePointOnEdgeCurve(line, isReversed ? high : low, edge));
    ends.push_back(factory->CreatePointOnEdgeCurve(line, isReversed ? low : high, edge));
  }
  // To be called after the last Add: the count and the array pointers are read at this moment, and
  // a later push could also move the arrays. The surface must be the one the curves lie on.
  std::unique_ptr<VekWireOnSurfaceSimplif> Make() {
    return std::unique_ptr<VekWireOnSurfaceSimplif>(
        VekCreateWireOnSurfaceSimplif(factory, newest, static_cast<int>(curves.size()), edgeCurves.data(),
                                      curves.data(), starts.data(), ends.data(), surface, surface->GetLimits()));
  }
};

// Distance in the parameter plane from p to the segment between the ends of the line. The ends
// must differ, as the squared length is a divisor.
double DistanceToLine(VekPCurve* line, const VekMathPoint2D& p) {
  VekSurParam ends[2];
  line->GetSurParam(line->GetStartLimit(), ends[0]), line->GetSurParam(line->GetEndLimit(), ends[1]);
  double a[2], b[2];
  ends[0].GetParams(a[0], a[1]), ends[1].GetParams(b[0], b[1]);
  const double dx = b[0] - a[0], dy = b[1] - a[1];
  // The clamp keeps the foot on the segment. For a segment from (0, 0) to (10, 0) and p = (12, 1)
  // the ratio 1.2 becomes 1, and the distance is hypot(2, 1), not 1.
  const double ratio = std::clamp(((p[0] - a[0]) * dx + (p[1] - a[1]) * dy) / (dx * dx + dy * dy), 0.0, 1.0);
  return std::hypot(a[0] + ratio * dx - p[0], a[1] + ratio * dy - p[1]);
}

}  // namespace

TEST(SimplifiedWires, StayWithinTheTolerance) {
  constexpr double kTolerance = 0.02;
  // One generator with a fixed seed feeds all trials in turn, so an additional draw anywhere
  // changes each wire after it.
  std::mt19937 random(5);
  const auto number = [&](double low, double high) {
    return std::uniform_real_distribution<double>(low, high)(random);
  };
  for (int trial = 0; trial < 60; ++trial) {
    SCOPED_TRACE(trial);
    // The remainders by 2 and 3 vary independently: six trials in a row cover plane and cylinder,
    // each at both scales.
    Wire m(trial % 2 == 1, trial % 3 == 2 ? 100 : 1);
    const int runs = 1 + trial % 4;
    std::vector<int> runOf;
    VekMathPoint2D corner(60, 0);
    // Some runs are lines of constant u or v.
    double heading = trial % 5 == 0 ? 0 : number(-0.5, 0.5);
    for (int run = 0; run < runs; ++run) {
      // A run has one to five pieces, each 5 to 15 long. A run of one piece has no inner joint.
      const int pieces = 1 + static_cast<int>(random() % 5);
      const VekMathPoint2D from = corner;
      const double length = number(5, 15) * pieces, x = std::cos(heading), y = std::sin(heading);
      VekMathPoint2D last = from;
      for (int i = 1; i <= pieces; ++i) {
        // Inner joints stray by at most 0.4 * 0.02 = 0.008 to either side, well within the
        // tolerance of the straight line. The last joint lies exactly on the heading, so the run
        // ends at a true corner.
        const double along = length * i / pieces, aside = i == pieces ? 0 : number(-0.4, 0.4) * kTolerance;
        // The heading is (x, y), and (-y, x) is square to it.
        const VekMathPoint2D next(from[0] + along * x - aside * y, from[1] + along * y + aside * x);
        m.Add(last, next, random() % 2);
        runOf.push_back(run);
        last = next;
      }
      corner = last;
      // The turn is at least 0.3 radians. Even between two pieces of length 5 the corner then
      // stands 5 * sin(0.15), about 0.75, off the chord, so no tolerance of 0.02 can join two
      // runs.
      heading += (random() % 2 ? 1 : -1) * (trial % 5 == 0 ? VekPIBY2 : number(0.3, 1.5));
    }
    const auto op = m.Make();
    // The wire was scaled by s, and the tolerance has to grow with it.
    op->SetTolerance(kTolerance * m.s);
    op->Run();
    EXPECT_EQ(op->GetNumberOfCurves(), runs);

    // The new edges follow each other, from the old start to the old end.
    VekMathPoint at = m.starts.front()->GetMathPoint();
    // The gap allowed before the next edge. The first edge must begin at the old start almost
    // exactly; the loop then widens the gap to the tolerance for the joints between new edges.
    double open = 0.5e-3 * m.s;
    for (op->BeginningCurve(); op->NextCurve(); open = kTolerance * m.s) {
      VekPCurve* curve;
      VekPointOnEdgeCurve *start, *end;
      const VekEdgeCurve* const edge = op->GetEdgeCurve(curve, start, end);
      // An assertion, since the lines after it use the points of this edge.
      ASSERT_TRUE(edge && edge->IsOwning(curve));
      EXPECT_LE(start->GetMathPoint().DistanceTo(at), open);
      at = end->GetMathPoint();
      VekCrvParam from, to;
      start->GetParam(from), end->GetParam(to);
      // An edge runs with the wire when the parameter of its start is below that of its end.
      EXPECT_EQ(op->GetOrientationVsWire(), from < to ? 1 : -1);
    }
    EXPECT_LE(m.ends.back()->GetMathPoint().DistanceTo(at), 0.5e-3 * m.s);

    // Now from the old edges to the new: each must name the edge that took its place, and lie
    // within the tolerance of it over its whole length.
    for (size_t i = 0; i < m.curves.size(); ++i) {
      int orientation = 0;
      VekEdgeCurve* const now = op->GetCorrespondingNewGeometries(static_cast<int>(i), orientation);
      ASSERT_NE(now, nullptr);
      VekPCurve* const line = now->GetCurveOn(m.surface);
      const VekCrvLimits limits = m.curves[i]->GetLimits();
      // The chords of the old curve and the new line are compared in space. A positive product
      // means they run the same way, so this orientation is that of the old curve against the new
      // one, not against the wire.
      const VekMathVector way = m.curves[i]->EvalPoint(limits.GetHigh()) - m.curves[i]->EvalPoint(limits.GetLow());
      EXPECT_EQ(orientation,
                way * (line->EvalPoint(line->GetEndLimit()) - line->EvalPoint(line->GetStartLimit())) > 0 ? 1 : -1);
      for (int k = 0; k <= 200; ++k) {
        VekCrvParam param;
        // The first argument is a ratio between the limits, so 201 samples reach from one end to
        // the other.
        param.SetParam(k / 200., limits);
        VekSurParam place;
        m.curves[i]->GetSurParam(param, place);
        double u, v;
        place.GetParams(u, v);
        ASSERT_LE(DistanceToLine(line, VekMathPoint2D(u, v)), kTolerance * m.s);
      }
    }
  }
}

// Straight in the parameters, bent in space, and run through at changing speed; parameters are lengths or ratios.
TEST(SimplifiedWires, AreStraightInTheParametersOfFreeForms) {
  // The width is the range of the parameters in both directions. The poles below are multiplied by
  // it, so the wire keeps its place on the surface.
  for (const double width : {1., 100.}) {
    Wire m(false);
    // Takes the place of the plane from the constructor. It has to be set before the curves are
    // made on it and before Make reads the surface and its limits.
    m.surface = MakeSplineSurface(
        m.factory,
        [](double u, double v) { return VekMathPoint(100 * u, 100 * v, 15 * std::sin(4 * u) * std::cos(3 * v)); },
        width, width, 10, 10);
    // The first three steps, (0.2, 0.1), (0.4, 0.2) and (0.2, 0.1), have one direction, and the
    // fourth turns off. Four edges therefore become two.
    const double places[][2] = {{0.1, 0.1}, {0.3, 0.2}, {0.7, 0.4}, {0.9, 0.5}, {0.7, 0.9}};
    for (int i = 0; i < 4; ++i) {
      double poles[8];
      // The poles of a cubic stand on the chord, so the curve is straight. Even speed would need
      // ratios of 1/3 and 2/3; these are uneven, and the second one differs from edge to edge.
      const double ratios[] = {0, 0.1 + 0.1 * i, 0.8, 1};
      for (int k = 0; k < 8; ++k)
        poles[k] = width * (places[i][k % 2] + ratios[k / 2] * (places[i + 1][k % 2] - places[i][k % 2]));
      m.Add(m.factory->CreatePNurbs(MakeKnots(3, {0, 1}), 0, poles, nullptr, m.surface));
    }
    const auto op = m.Make();
    // No tolerance is set here, so the operation works with its default one.
    op->Run();
    EXPECT_EQ(op->GetNumberOfCurves(), 2);
    for (int i = 0; i < 4; ++i) {
      int orientation;
      const VekEdgeCurve* const now = op->GetCorrespondingNewGeometries(i, orientation);
      for (int k = 0; k <= 100; ++k) {
        VekCrvParam at, there;
        at.SetParam(k / 100., m.curves[size_t(i)]->GetLimits());
        EXPECT_NE(now->InvertPoint(m.curves[size_t(i)]->EvalPoint(at), there), 0);
      }
    }
  }
}

TEST(SimplifiedWires, KeepWhatIsNotStraight) {
  // Points of each wire and the number of edges it must end with. The middle point that is 0.01
  // off keeps both of its edges. The square has six edges, and only two of its sides are split.
  // Going there and back stays on one line, but the direction reverses, so the edges must not be
  // joined.
  const struct {
    const char* name;
    std::vector<VekMathPoint2D> points;
    int expected;
  } cases[] = {
      {"one edge", {{0, 0}, {10, 0}}, 1},
      {"out by more than the tolerance", {{0, 0}, {10, 0.01}, {20, 0}}, 2},
      {"a square", {{0, 0}, {10, 0}, {20, 0}, {20, 20}, {0, 20}, {0, 10}, {0, 0}}, 4},
      {"there and back", {{0, 0}, {10, 0}, {0, 0}}, 2},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Wire m(false);
    // Each pair of neighbouring points gives an edge, so a wire has one edge fewer than points.
    for (size_t i = 1; i < c.points.size(); ++i) m.Add(c.points[i - 1], c.points[i]);
    const auto op = m.Make();
    int orientation;
    // Before Run no old edge has a successor.
    EXPECT_EQ(op->GetCorrespondingNewGeometries(0, orientation), nullptr);
    // Counted after Make, so that only what Run creates is in the difference.
    const int before = m.factory->GetNumberOfObjects();
    op->Run();
    EXPECT_EQ(op->GetNumberOfCurves(), c.expected);
    // A line, its edge curve and two points for every run; nothing is left of attempts that failed.
    const int replaced = [&] {
      int count = 0;
      for (op->BeginningCurve(); op->NextCurve();) {
        VekPCurve* curve;
        VekPointOnEdgeCurve *start, *end;
        // An edge curve that is among the old ones adds nothing, so only newly made edges are
        // counted. If a side of one edge keeps its own, the square has two new edges and eight new
        // objects.
        count += std::count(m.edgeCurves.begin(), m.edgeCurves.end(), op->GetEdgeCurve(curve, start, end)) == 0;
      }
      return count;
    }();
    EXPECT_EQ(m.factory->GetNumberOfObjects(), before + 4 * replaced);
    VekPCurve* curve;
    VekPointOnEdgeCurve *start, *end;
    // The loop above has moved past the last curve, so there is no current one and the getters
    // answer with null and 0.
    EXPECT_EQ(op->GetEdgeCurve(curve, start, end), nullptr);
    EXPECT_EQ(op->GetOrientationVsWire(), 0);
  }
  Wire m(false);
  // The count may not be 0 at this point, so the refused creation is measured as a difference:
  // exactly one fault more, and no operation.
  const int faults = VekOzmGetFaultCount();
  EXPECT_EQ(
      VekCreateWireOnSurfaceSimplif(m.factory, nullptr, 0, nullptr, nullptr, nullptr, nullptr, nullptr, VekSurLimits()),
      nullptr);
  EXPECT_EQ(VekOzmGetFaultCount(), faults + 1);
}

TEST(SimplifiedWires, LeaveNothingBehindWhenInterrupted) {
  Wire m(false);
  const VekMathPoint2D points[] = {{0, 0}, {10, 0}, {20, 0}, {20, 20}, {20, 40}, {0, 40}};
  // Five edges in three runs: two along the bottom, two up the side and one back.
  for (int i = 1; i < 6; ++i) m.Add(points[i - 1], points[i]);
  const auto op = m.Make();
  const int before = m.factory->GetNumberOfObjects();
  // The total is the number of edges. After the first run two of the five are done, so the stop
  // comes when a new edge already exists and has to be removed again.
  op->EnableInterrupt([](int done, int total) -> unsigned char { return done == 2 && total == 5; });  // one run is done
  EXPECT_THROW(op->Run(), VekError::ThrowSmartPtr);
  EXPECT_EQ(m.factory->GetNumberOfObjects(), before);
  EXPECT_EQ(op->GetNumberOfCurves(), 0);
  int orientation;
  EXPECT_EQ(op->GetCorrespondingNewGeometries(0, orientation), nullptr);
}
