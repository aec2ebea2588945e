// Finding the nearest place of a surface: in time, and in evaluations of the surface, its boxes and patches not
// counted. Canonical surfaces need no iteration: a place costs an evaluation or two. A good start costs fewer than 15.
// The cost of a search may grow with the patches that come near the point, not with all of them: compare 4, 100 and
// 2500.
#include <benchmark/benchmark.h>

#include <cmath>
#include <functional>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/distance/VekPtSur.h"
#include "pelmora/factories/DistanceFactories.h"

namespace {

// Plain and unguarded, so these benchmarks must stay on one thread.
long evaluations = 0;

// Counts the calls that reach the surface through the virtual `EvalJet`. The override would hide
// the other overloads of that name, hence the first using; the second lets `VekMakeGeometry` pass
// the arguments of the base constructor. Surfaces that the factory makes add nothing to the count.
template <class Surface>
class Counted : public Surface {
 public:
  using Surface::EvalJet;
  using Surface::Surface;
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override {
    ++evaluations;
    Surface::EvalJet(patchU, patchV, u, v, order, jet);
  }
};

struct Model : TestModel {
  const VekMathAxis axis;

  // Bicubic patches of about 10 by 10, in waves.
  VekSurface* Waves(int patches) const {
    std::vector<double> values;
    // The knots are uneven, but the sine changes by less than 1 from one to the next, so each step
    // stays above 8 and the order is kept.
    for (int k = 0; k <= patches; ++k) values.push_back(10 * (k + 0.2 * std::sin(k)));
    VekNurbsBiparData data;
    data.u = MakeKnots(3, values);
    data.v = data.u;
    // A cubic with simple inner knots needs three more points than it has arcs: 10 patches a side
    // take 11 knot values and 13 x 13 points. The second index runs fastest.
    for (int i = 0; i < patches + 3; ++i)
      for (int j = 0; j < patches + 3; ++j)
        data.points.insert(data.points.end(), {10. * i, 10. * j, 10 * std::sin(0.7 * i) * std::cos(0.4 * j)});
    return VekMakeGeometry<Counted<VekNurbsSurface>>(factory, std::move(data));
  }
  VekCurve* Profile(int arcs) const {
    VekMathSetOfPointsND points(3);
    for (int i = 0; i <= arcs; ++i) {
      // The points stay between 40 and 60 from the z axis, so the turned surface keeps away from
      // its axis. Each arc adds 5 in height: more arcs make a longer profile, not a denser one.
      const double row[] = {50 + 10 * std::sin(0.8 * i), 0, 5. * i};
      points.AddPoint(row);
    }
    return factory->CreateSpline(points);
  }
};

constexpr int kPlaces = 64;

// Runs one solver for places beside the whole surface, each from a start at a distance, or without one.
void Repeat(benchmark::State& state, const Model& model, const VekSurface* surface, double startDistance = -1) {
  const std::unique_ptr<VekPtSur> solver(VekCreatePtSur(model.factory, model.newest, VekMathPoint(), surface, 2, 0));
  solver->BestSolution = true;
  std::vector<VekMathPoint> places;
  std::vector<VekSurParam> starts;
  for (int i = 0; i < kPlaces; ++i) {
    VekSurParam at;
    // Multiples of an irrational number, taken modulo 1, spread evenly without repeating, and the
    // two factors differ so that the places do not line up. The shares stay between 0.1 and 0.9 of
    // the limits, away from the edges: for i = 1 they are about 0.59 and 0.70.
    at.SetParam(0.1 + 0.8 * std::fmod(0.618034 * i, 1.0), 0.1 + 0.8 * std::fmod(0.754878 * i, 1.0),
                surface->GetLimits());
    // The shift is between 2 and about 3.5 long, so no place lies on the point it was made from.
    places.push_back(surface->EvalPoint(at) + VekMathVector(std::sin(i), std::cos(2.0 * i), 1) * 2);
    solver->SetPoint(places.back());
    solver->Run();  // boxes and equations are made once
    const VekSurParam foot = solver->GetSurParam();
    // The foot must be read before the next place is set. The start is moved by the same amount in
    // both parameters, up in u and down in v. With the default of -1 these starts are computed but
    // not used.
    starts.push_back(surface->CreateParam(foot.GetParamU() + startDistance, foot.GetParamV() - startDistance));
  }
  // Reset after the first round, so that making the places and the first runs do not count.
  evaluations = 0;
  size_t runs = 0;
  for (auto _ : state) {
    const size_t i = runs++ % kPlaces;
    // Zero is a real distance, a start at the foot itself; only a negative one means a search
    // without a start.
    startDistance >= 0 ? solver->SetPoint(places[i], starts[i]) : solver->SetPoint(places[i]);
    solver->Run();
  }
  state.counters["evaluations"] = static_cast<double>(evaluations) / static_cast<double>(runs);
}

void NearestOnCanonic(benchmark::State& state, const std::function<VekSurface*(const Model&)>& make) {
  const Model model;
  Repeat(state, model, make(model));
}
BENCHMARK_CAPTURE(NearestOnCanonic, plane, [](const Model& model) -> VekSurface* {
  VekPlane* plane = model.factory->CreatePlane(VekMathPlane());
  // Places are taken as shares of the limits, so the plane needs finite ones.
  plane->SetLimits(VekSurLimits(-50, -50, 50, 50, plane->GetParamReference()));
  return plane;
});
BENCHMARK_CAPTURE(NearestOnCanonic, cylinder, [](const Model& model) -> VekSurface* {
  // The angle goes to 4 radians, short of a full turn, so the surface is open and has side edges.
  return VekMakeGeometry<Counted<VekCylinder>>(model.factory, model.axis, 20, -10, 50, 0, 4);
});
BENCHMARK_CAPTURE(NearestOnCanonic, cone, [](const Model& model) -> VekSurface* {
  return VekMakeGeometry<Counted<VekCone>>(model.factory, model.axis, 20, 0.7, 0, 4, 0, 50);
});
BENCHMARK_CAPTURE(NearestOnCanonic, sphere, [](const Model& model) -> VekSurface* {
  return VekMakeGeometry<Counted<VekSphere>>(model.factory, model.axis, 20, 0, 4, -1, 1);
});
BENCHMARK_CAPTURE(NearestOnCanonic, torus, [](const Model& model) -> VekSurface* {
  return VekMakeGeometry<Counted<VekTorus>>(model.factory, model.axis, 50, 0, 4, 10, 0, 4);
});

void NearestOnSwept(benchmark::State& state, bool isTurned) {
  const Model model;
  VekCurve* profile = model.Profile(static_cast<int>(state.range(0)));
  // The cast gives both arms of the choice a common type, as pointers to two different derived
  // classes have none.
  Repeat(state, model,
         isTurned
             ? static_cast<VekSurface*>(
                   model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), model.axis, 0, 4))
             : model.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 1, 0), 0, 50));
}
BENCHMARK_CAPTURE(NearestOnSwept, turned, true)->ArgName("arcs")->Arg(20)->Arg(1000);
BENCHMARK_CAPTURE(NearestOnSwept, extruded, false)->ArgName("arcs")->Arg(20)->Arg(1000);

void Nearest(benchmark::State& state) {
  const Model model;
  Repeat(state, model, model.Waves(static_cast<int>(state.range(0))));
}
BENCHMARK(Nearest)->ArgName("patches a side")->Arg(2)->Arg(10)->Arg(50);

void NearestFromStart(benchmark::State& state) {
  const Model model;
  // The argument counts tenths of a parameter unit: 10 moves the start by 1 in u and in v, about a
  // tenth of the width of a patch.
  Repeat(state, model, model.Waves(10), 0.1 * static_cast<double>(state.range(0)));
}
BENCHMARK(NearestFromStart)->ArgName("tenths away")->Arg(0)->Arg(1)->Arg(10);

}  // namespace

BENCHMARK_MAIN();
