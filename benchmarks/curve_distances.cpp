// What it costs to know how far two curves are apart, and where a place lies beside curves on a surface.
#include <benchmark/benchmark.h>

#include <cmath>
#include <string>
#include <vector>

#include "TestModel.h"
#include "VekCircle.h"
#include "VekEllipse.h"
#include "VekHelix.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekSplineCurve.h"
#include "pelmora/distance/VekDistanceExtremaCrvCrv.h"
#include "pelmora/distance/VekDistanceMinCrvCrvCx2.h"
#include "pelmora/distance/VekInclusionPtPCrvCx2.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/intersection/VekAutoIntersectionPCrv.h"
#include "pelmora/intersection/VekPositionPtLoop.h"

namespace {

// Times questions about distance and position: the least distance and the extrema between two
// space curves, whether a point lies on a curve on a plane, where such a curve crosses itself, and
// where a point lies relative to a loop. Model supplies the geometry, and each benchmark builds
// its own. Where an operator can be reused, it is made once outside the timed loop and at most
// given a new point before each run; the extrema need a new operator each time, so their time
// includes making it.
struct Model : TestModel {
  VekSurface* const plane = factory->CreatePlane(VekMathPlane());

  // Curves of the size 100, turned, the second set above the first.
  VekCurve* Make(const std::string& kind, double turn) {
    const VekMathVector x(std::cos(turn), std::sin(turn), 0), y(-std::sin(turn), std::cos(turn), 0), z(0, 0, 1);
    // A turn of 1 moves the curve by 20 along x and lifts it by 30, besides rotating it about z.
    // With turn 0 the origin stays at zero.
    const VekMathPoint origin(20 * turn, 0, 30 * turn);
    // One end is 10 lower than the other, so the line is not parallel to the planes of circle and
    // ellipse.
    if (kind == "line") return factory->CreateLine(origin - x * 90 - z * 10, origin + x * 90);
    if (kind == "circle") return factory->CreateCircle(50, VekMathPlane(origin, x, y));
    if (kind == "ellipse") return factory->CreateEllipse(60, 30, VekMathPlane(origin, x, y), 0, 6.28);
    if (kind == "helix") return factory->CreateHelix(VekMathAxis(origin, x, y, z), origin + x * 30, 10, 0, 60);
    // Any other name gives the spline. Its third coordinate varies as well, so it lies in no
    // plane.
    VekMathSetOfPointsND points(3);
    for (int i = 0; i <= 8; ++i) {
      const VekMathPoint p = origin + x * (20 * i - 80) + y * (30 * std::sin(i * 2.1)) + z * (9 * std::cos(i * 1.3));
      const double row[] = {p[0], p[1], p[2]};
      points.AddPoint(row);
    }
    return factory->CreateSpline(points);
  }
  VekPCurve* Wave(int n) {  // on the plane; crosses itself now and then
    VekMathSetOfPointsND points(2);
    for (int i = 0; i <= n; ++i) {
      // Sine and cosine run at different frequencies, which makes the path cross itself, and the
      // added i moves it on by 1 a point so that it does not retrace itself.
      const double row[] = {40 * std::sin(2.3 * i) + i, 40 * std::cos(1.7 * i)};
      points.AddPoint(row);
    }
    return factory->CreatePSpline(points, 0, 1, plane);
  }
};

void Least(benchmark::State& state, const char* kind1, const char* kind2) {
  Model m;
  VekDistanceMinCrvCrvCx2 op(m.factory, m.newest, m.Make(kind1, 0), m.Make(kind2, 1));
  op.Run();
  for (auto _ : state) op.Run();
}

void Extrema(benchmark::State& state, const char* kind1, const char* kind2) {
  Model m;
  VekCurve *const a = m.Make(kind1, 0), *const b = m.Make(kind2, 1);
  int found = 0;
  for (auto _ : state) {  // a second run of one operator would add to the first
    const std::unique_ptr<VekDistanceExtremaCrvCrv> op(CreateVekDistanceExtremaCrvCrv(m.factory, m.newest, a, b));
    op->Run();
    found = op->GetNumberOfExtrema();
  }
  state.counters["found"] = found;
}

// One list of pairs for both benchmarks, so that their results can be compared line by line. The
// last entry has no semicolon, as the place of use supplies it.
#define KINDS(what)                                           \
  BENCHMARK_CAPTURE(what, line_circle, "line", "circle");     \
  BENCHMARK_CAPTURE(what, circle_circle, "circle", "circle"); \
  BENCHMARK_CAPTURE(what, line_spline, "line", "spline");     \
  BENCHMARK_CAPTURE(what, ellipse_helix, "ellipse", "helix"); \
  BENCHMARK_CAPTURE(what, spline_spline, "spline", "spline")
KINDS(Least);
KINDS(Extrema);

// Places along a curve on a plane, all nearby.
void Inclusion(benchmark::State& state) {
  Model m;
  const VekPCurve* const curve = m.Wave(static_cast<int>(state.range(0)));
  const double tolerance = 0.1;
  // The point (0, 0) only fills the argument; each pass sets another before it runs.
  VekInclusionPtPCrvCx2 op(m.factory, m.newest, m.plane->CreateParam(0, 0), curve, &tolerance);
  const double low = curve->GetStartLimit().GetParam(), span = curve->GetEndLimit() - curve->GetStartLimit();
  int i = 0;
  for (auto _ : state) {
    VekSurParam at;
    // Steps through 97 places in order, so each lies close to the one before. The first pass is at
    // 1/97 of the span, the 97th back at the start, and the far end is not reached. Finding the
    // place is part of the measured time.
    curve->GetSurParam(curve->CreateParam(low + span * (++i % 97) / 97), at);
    op.SetSurParam(at);
    op.Run();
  }
}
BENCHMARK(Inclusion)->Arg(10)->Arg(100);

void SelfCrossings(benchmark::State& state) {
  Model m;
  const VekPCurve* const curve = m.Wave(static_cast<int>(state.range(0)));
  VekAutoIntersectionPCrv op(m.factory, m.newest, curve, curve->GetLimits());
  for (auto _ : state) op.Run();
  state.counters["found"] = op.GetNumberOfSelfIntersection();
}
BENCHMARK(SelfCrossings)->Arg(10)->Arg(40);

// In a polygon of so many sides.
void LoopPosition(benchmark::State& state) {
  Model m;
  const int n = static_cast<int>(state.range(0));
  std::vector<const VekPCurve*> curves;
  std::vector<VekCrvParam> starts, ends;
  const auto corner = [&](int i) {
    // The remainder makes corner(n) the same as corner(0) to the last bit. Without it the angle
    // would be a full turn, whose sine is not exactly 0 in floating point, and the loop would not
    // quite close.
    const double angle = 6.283185307179586 * (i % n) / n;
    return m.plane->CreateParam(10 * std::cos(angle), 10 * std::sin(angle));
  };
  for (int i = 0; i < n; ++i) {
    curves.push_back(m.factory->CreatePLine(corner(i), corner(i + 1), m.plane));
    // The three arrays run in parallel: entry k holds the curve, the start and the end of side k.
    starts.push_back(curves.back()->GetStartLimit()), ends.push_back(curves.back()->GetEndLimit());
  }
  VekPositionPtLoop op(m.factory, m.newest, m.plane->CreateParam(0, 0), n, curves.data(), starts.data(), ends.data());
  int i = 0;
  for (auto _ : state) {
    ++i;
    // Gives u from -11 to 11 and v from -9 to 9. As 23 and 19 have no common factor, 437 different
    // places come before one repeats, some inside and some outside: i = 9 gives (-2, 0) within the
    // polygon, i = 1 gives (-10, -8), about 12.8 from the centre and so beyond its corners at 10.
    op.SetSurParam(m.plane->CreateParam(i % 23 - 11, i % 19 - 9));
    op.Run();
  }
}
BENCHMARK(LoopPosition)->Arg(10)->Arg(100);

}  // namespace

BENCHMARK_MAIN();
