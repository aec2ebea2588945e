// Cutting surfaces with a plane, up to the p-curves. A closed form must cost microseconds; the general road is measured
// beside it on the same pairs.
#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);

// The values are the benchmark argument, so `DenseRange` runs from the first to the last and needs
// them without gaps. `kRulings` has no case in `Make`: it gets the same cylinder as `kCylinder`,
// and only the plane differs.
enum Kind { kCylinder, kRulings, kCone, kSphere, kFreeForm };

VekSurface* Make(const TestModel& m, Kind kind) {
  const VekMathAxis axis(VekMathPoint(), x, y, z);
  switch (kind) {
    case kCone:
      return m.factory->CreateCone(axis, 10, 1, 0, Vek2PI, -5, 20);
    case kSphere:
      return m.factory->CreateSphere(axis, 10);
    case kFreeForm:
      return MakeSplineSurface(
          m.factory,
          [](double u, double v) { return VekMathPoint(100 * u, 100 * v, 8 * std::sin(6 * u) * std::cos(5 * v)); }, 100,
          100, 20, 20);
    default:
      return m.factory->CreateCylinder(axis, 10, -30, 30, 0, Vek2PI);
  }
}

template <bool isGeneral>
void Cut(benchmark::State& state) {
  const TestModel m;
  const auto kind = static_cast<Kind>(state.range(0));
  VekSurface* const surface = Make(m, kind);
  // For `kRulings` the plane x = 4 is parallel to the axis and cuts the radius 10 in two straight
  // lines, at y = ±sqrt(100 - 16), about ±9.17. The other kinds get a plane through (0, 0, 1)
  // tilted by 0.1 radian, which rises about 0.1 for each unit of x.
  VekPlane* const plane = m.factory->CreatePlane(
      kind == kRulings ? VekMathPlane(VekMathPoint(4, 0, 0), y, z)
                       : VekMathPlane(VekMathPoint(0, 0, 1), VekMathVector(std::cos(0.1), 0, std::sin(0.1)), y));
  plane->SetLimits(VekSurLimits(-200, -200, 200, 200, plane->GetParamReference()));
  for (auto _ : state) {
    const std::unique_ptr<VekIntersectionSurSur> op(
        isGeneral ? VekCreateIntersectionSurSurGen(m.factory, m.newest, surface, plane)
                  : VekCreateIntersectionPlnSur(m.factory, m.newest, plane, surface, VekSkillUnrun));
    // Both roads do their work here, inside the timing, together with the making of the operator.
    op->Run();
    state.counters["curves"] = op->GetNumberOfCurves();
    // The p-curves are removed at each pass, or the model would grow with the number of
    // iterations. The two roads take their operands in opposite order, which does not matter here
    // since both sides are removed.
    while (op->NextCurve())
      for (const int side : {0, 1}) m.factory->Remove(op->GetPCurve(side));
  }
}
BENCHMARK(Cut<false>)->DenseRange(kCylinder, kFreeForm)->Unit(benchmark::kMicrosecond);
BENCHMARK(Cut<true>)->DenseRange(kCylinder, kFreeForm)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
