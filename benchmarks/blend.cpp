// Blending two surfaces, as a multiple of one evaluation of both: the whole run, and the march alone, whose start is
// given. Blends that are known in closed form are also searched, to compare. The march may grow with the length of the
// fillet only: compare 1, 2 and 4 times the length. The search for starts follows the borders of both supports, and
// looks for blends that are closed inside. A parallel is searched on the whole surface.
#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

#include "SplineSurface.h"
#include "TestModel.h"
#include "Timing.h"
#include "VekCompositeLaw.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekIPGMConnectTool.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekChordalFilletTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/blend/VekConnectStartInPlaneBase.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekHoldCurveFilletTool.h"
#include "pelmora/blend/VekParallelConnectTool.h"
#include "pelmora/blend/VekSweepCircleTool.h"
#include "pelmora/blend/VekVariableChordalFilletTool.h"
#include "pelmora/blend/VekVariableCircleFilletTool.h"
#include "pelmora/blend/VekVariableFilletD1D2Tool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/factories/BlendFactories.h"

namespace {

// A rising slope with waves along it.
VekSurface* Slope(const TestModel& m, int length, double steepness) {
  // Lengths of 1, 2 and 4 make the surface 100, 200 and 400 long in x, while y stays within -30
  // and 30. The count along x grows with the length, so a longer surface is no coarser.
  return MakeSplineSurface(
      m.factory,
      [=](double u, double v) {
        const double x = 100 * length * u, y = 60 * v - 30;
        // The bracket is 0 along y = -3 * sin(0.1 * x), whatever the steepness, so two slopes of
        // different steepness meet there at z = 0, and so does a slope with the floor z = 0.
        return VekMathPoint(x, y, steepness * (y + 3 * std::sin(0.1 * x)));
      },
      100 * length, 60, 10 * length, 10);
}

// A first run, outside the measured loop, finds where the blend starts and how many rows it has.
// The loop then builds and runs the same blend again, from that start if isStartGiven, else with
// its own search.
void Blend(benchmark::State& state, const TestModel& m, VekSurface* a, VekSurface* b, VekConnectTool& tool,
           bool isStartGiven, bool genericOnly = false) {
  auto* const itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  const auto create = [&] {
    return std::unique_ptr<VekConnect>(CreateConnect(m.factory, m.newest, a, 1, b, 1, itf, VekSkillUnrun, genericOnly));
  };
  VekMathSetOfPointsND starts(4);
  int rows = 0;
  {
    const std::unique_ptr<VekConnect> blend = create();
    blend->Run();
    for (blend->Beginning(); blend->Next();) {
      const VekConnectPieceCx2* const piece = blend->GetPiece();
      // GetEndPoints fills both buffers, so they get the piece's own dimension. The set of starts
      // reads four values of the row, so that dimension must be at least 4.
      std::vector<double> first(size_t(piece->GetDimension())), last(first);
      piece->GetEndPoints(first.data(), last.data());
      // rows is still 0 at the first piece, so its first row becomes the start; later pieces add
      // their points to rows but give no start. Pieces of 12 and 8 points thus give one start and
      // 20 rows.
      if (rows == 0) starts.AddPoint(first.data());
      rows += piece->GetNumberOfPoints();
    }
  }
  double busy = 0;
  for (auto _ : state) {
    // busy covers making the blend, giving it the start and running it. Its destruction at the end
    // of the scope comes after the clock is read, so that part is in the library's own time but
    // not in busy.
    const double start = Now();
    const std::unique_ptr<VekConnect> blend = create();
    if (isStartGiven) blend->SetStartingPoints(&starts, VekIntersectionSignUnset, false);
    blend->Run();
    busy += Now() - start;
  }
  itf->Release();
  state.counters["rows"] = rows;
  // The mean time of a run over the time of one evaluation of a and one of b: 2 ms a run against 1
  // us for each surface gives 1000.
  state.counters["evaluations"] =
      busy / static_cast<double>(state.iterations()) / (TimeEvaluation(a) + TimeEvaluation(b));
}

void Fillet(benchmark::State& state, const TestModel& m, VekSurface* a, VekSurface* b, bool isStartGiven,
            bool genericOnly = false) {
  VekConstantFilletTool tool(m.newest, 4);
  Blend(state, m, a, b, tool, isStartGiven, genericOnly);
}

void PlaneAndSlope(benchmark::State& state) {
  const TestModel m;
  const int length = static_cast<int>(state.range(0));
  VekPlane* const floor = m.factory->CreatePlane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0));
  // The limits are low u, low v, high u, high v. For length 1 the floor spans x from -10 to 110
  // and y from -50 to 50, beyond the slope's 0 to 100 and -30 to 30, so the slope's borders bound
  // the fillet.
  floor->SetLimits(VekSurLimits(-10, -50, 100 * length + 10, 50, floor->GetParamReference()));
  Fillet(state, m, floor, Slope(m, length, 0.8), state.range(1) != 0);
}

void TwoSlopes(benchmark::State& state) {
  const TestModel m;
  const int length = static_cast<int>(state.range(0));
  Fillet(state, m, Slope(m, length, -0.3), Slope(m, length, 0.8), state.range(1) != 0);
}

// Every kind between the same slopes, to compare with the constant fillet: none shall take more than twice as long.
void TwoSlopesByKind(benchmark::State& state) {
  const TestModel m;
  VekCurve* const spine = m.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  const VekCrvLimits on = spine->GetLimits();
  // mapping takes the spine's parameters to 0 to 1, and size takes those to 3 to 5: halfway along
  // the spine the size is 4, that of the constant fillet.
  VekLaw *const size = m.factory->CreateLinearLaw(0, 3, 1, 5), *const mapping = m.factory->CreateLinearLaw(
                                                                   on.GetLowParam(), 0, on.GetHighParam(), 1);
  const auto makeLaw = [&](double from, double to, double start, double end) {
    // The coefficients are the value at the start and the slope: 6 to 8 over 0 to 1 gives 6 and 2.
    // The two ends must differ, as the slope divides by their distance.
    const double params[2] = {from, to}, line[2] = {start, (end - start) / (to - from)};
    VekMathPolynomX polynomial(1, line);
    VekMathFunctionX* const part = &polynomial;
    return m.factory->CreateCompositeLaw(1, params, &part);
  };
  VekCompositeLaw *const distance = makeLaw(0, 1, 6, 8), *const along =
                                                             makeLaw(on.GetLowParam(), on.GetHighParam(), 0, 1);
  const auto makeSmooth = [&] {
    auto tool = std::make_unique<VekVariableFilletTool>(m.newest, spine, size, mapping);
    tool->SetContinuityMode(VekVariableFilletTool::G1);
    return tool;
  };
  // The tools are all made at each call, outside the measured loop, though one is used. The place
  // in this list is the benchmark's argument, so the range registered for TwoSlopesByKind has to
  // end at the last index, 10 for these eleven.
  const struct {
    const char* name;
    std::unique_ptr<VekConnectTool> tool;
  } kinds[] = {
      {"constant fillet", std::make_unique<VekConstantFilletTool>(m.newest, 4)},
      {"chamfer by distances", std::make_unique<VekChamferTool>(m.newest, 4, 3, VekChamferD1D2ToolType)},
      {"chamfer by distance and angle", std::make_unique<VekChamferTool>(m.newest, 4, 0.4, VekChamferD1A1ToolType)},
      {"chamfer by width and angle", std::make_unique<VekChamferTool>(m.newest, 4, 0.4, VekChamferDA1ToolType)},
      {"approximated chamfer", std::make_unique<VekChamferTool>(m.newest, 4, 4, VekChamferApproxD1D2ToolType)},
      {"chordal fillet", std::make_unique<VekChordalFilletTool>(m.newest, 4)},
      {"variable fillet", std::make_unique<VekVariableFilletTool>(m.newest, spine, size, mapping)},
      {"smooth variable fillet", makeSmooth()},
      {"variable chordal fillet", std::make_unique<VekVariableChordalFilletTool>(m.newest, spine, size, mapping)},
      {"circles across a spine", std::make_unique<VekVariableCircleFilletTool>(m.newest, spine, spine, size, mapping)},
      {"two distances",
       std::make_unique<VekVariableFilletD1D2Tool>(m.newest, spine, distance, distance, along, along, nullptr)}};
  const auto& kind = kinds[state.range(0)];
  state.SetLabel(kind.name);
  Blend(state, m, Slope(m, 1, -0.3), Slope(m, 1, 0.8), *kind.tool, false);
}

void PlaneAndPipe(benchmark::State& state) {
  const TestModel m;
  VekPlane* const floor = m.factory->CreatePlane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0));
  // The pipe meets the floor in a circle of radius 20 around the origin, well inside the floor's
  // borders at 50, so the fillet is a closed ring that no border leads to.
  floor->SetLimits(VekSurLimits(-50, -50, 50, 50, floor->GetParamReference()));
  const VekMathAxis upright(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  Fillet(state, m, floor, m.factory->CreateCylinder(upright, 20, -30, 30, 0, Vek2PI), false, state.range(0) != 0);
}

void TwoPlanes(benchmark::State& state) {
  const TestModel m;
  // The second plane holds the x and z directions, so the two stand at a right angle and cross
  // along the x axis, over a length of 100 within the limits set below.
  VekPlane* const planes[2] = {
      m.factory->CreatePlane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0)),
      m.factory->CreatePlane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 0, 1))};
  for (VekPlane* plane : planes) plane->SetLimits(VekSurLimits(-50, -50, 50, 50, plane->GetParamReference()));
  Fillet(state, m, planes[0], planes[1], false, state.range(0) != 0);
}

// Blends of a curve and a surface, by the tool that they are made with.
template <class Create>
void AlongCurve(benchmark::State& state, const VekSurface* surface, VekConnectTool& tool, const Create& create) {
  // Unlike Blend, this makes no run beforehand: the pieces come from the last measured run. What
  // create returns is a bare pointer that blend owns.
  auto* const itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  double busy = 0;
  int pieces = 0;
  for (auto _ : state) {
    const double start = Now();
    const std::unique_ptr<VekConnect> blend(create(itf));
    blend->Run();
    pieces = blend->GetNumberOfResults();
    busy += Now() - start;
  }
  itf->Release();
  state.counters["pieces"] = pieces;
  state.counters["evaluations"] = busy / static_cast<double>(state.iterations()) / TimeEvaluation(surface);
}

// On a slope, beside a line along its middle.
void Parallel(benchmark::State& state) {
  const TestModel m;
  const int length = static_cast<int>(state.range(0));
  VekSurface* const slope = Slope(m, length, 0.8);
  // The guide is given in the slope's parameters, which run from 0 to 100 * length and from 0 to
  // 60, so v = 30 is the middle, y = 0. It stops 5 short of both ends.
  VekCurve* const guide =
      m.factory->CreatePLine(slope->CreateParam(5, 30), slope->CreateParam(100 * length - 5, 30), slope);
  VekParallelConnectTool tool(m.newest, 0, m.factory->CreateConstantLaw(0, 1, 7), nullptr, 1, 0);
  AlongCurve(state, slope, tool, [&](VekIPGMConnectTool* itf) {
    return CreateConnect(m.factory, m.newest, guide, 1, slope, 1, itf, VekSkillUnrun);
  });
}

// On a slope, along a line above it. The ball may grow along the line.
void RollingEdge(benchmark::State& state) {
  const TestModel m;
  const int length = static_cast<int>(state.range(0));
  VekSurface* const slope = Slope(m, length, 0.8);
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(5, 0, 8), VekMathPoint(100 * length - 5, 0, 8));
  VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateMergedCurve(line);
  const VekCrvLimits on = line->GetLimits();
  VekConstantFilletTool constant(m.newest, 8);
  // The size grows from 8, that of the constant tool, to 12 at the far end; the second law maps
  // the line's parameters to 0 to 1 for the first.
  VekVariableFilletTool varying(m.newest, line, m.factory->CreateLinearLaw(0, 8, 1, 12),
                                m.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  VekConnectTool& tool = state.range(1) ? static_cast<VekConnectTool&>(varying) : constant;
  AlongCurve(state, slope, tool, [&](VekIPGMConnectTool* itf) {
    return CreateConnect(m.factory, m.newest, edge, nullptr, 1, 0, nullptr, 1, 0, 1, slope, 1, itf, VekSkillUnrun);
  });
}

// Between a floor and the slope above it, held by a line on the floor: a ball, or a chamfer.
void Held(benchmark::State& state) {
  const TestModel m;
  const int length = static_cast<int>(state.range(0));
  VekSurface* const slope = Slope(m, length, 0.8);
  // With the floor at z = -10 the slope crosses it where y = -12.5 - 3 * sin(0.1 * x), between
  // -15.5 and -9.5. The holding line at y = 0 therefore lies beside the crossing, under the slope.
  VekPlane* const floor =
      m.factory->CreatePlane(VekMathPoint(0, 0, -10), VekMathPoint(1, 0, -10), VekMathPoint(0, 1, -10));
  VekPLine* const line =
      m.factory->CreatePLine(floor->CreateParam(5, 0), floor->CreateParam(100 * length - 5, 0), floor);
  VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateMergedCurve(line);
  VekHoldCurveFilletTool ball(m.newest);
  VekChamferTool chamfer(m.newest, 8, 0, VekHoldCurveChamferGenericD2ToolType);
  VekConnectTool& tool = state.range(1) ? static_cast<VekConnectTool&>(chamfer) : ball;
  AlongCurve(state, slope, tool, [&](VekIPGMConnectTool* itf) {
    // The line goes in twice, as an edge and as the curve on the floor that holds the blend. The
    // slope's orientation is -1 because the blend lies beneath it.
    return CreateConnect(m.factory, m.newest, edge, line, 1, slope, -1, itf, VekSkillUnrun);
  });
}

// Runs what `create` makes, and measures it as a multiple of one evaluation of the slope.
template <class Create>
void Time(benchmark::State& state, const VekSurface* slope, const Create& create) {
  double busy = 0;
  for (auto _ : state) {
    const double start = Now();
    // The operator is a temporary that dies at the end of this statement, so busy includes its
    // destruction too, unlike in Blend and AlongCurve.
    create()->Run();
    busy += Now() - start;
  }
  const auto last = create();
  last->Run();
  // The branch is chosen at compile time, so an operator without GetNumberOfResults still
  // compiles; it then counts as one piece if its diagnostic is 1, else as none.
  if constexpr (requires { last->GetNumberOfResults(); })
    state.counters["pieces"] = last->GetNumberOfResults();
  else
    state.counters["pieces"] = last->GetDiagnostic() == 1;
  state.counters["evaluations"] = busy / static_cast<double>(state.iterations()) / TimeEvaluation(slope);
}

// Between two walls and a floor, all of splines.
void Groove(benchmark::State& state) {
  const TestModel m;
  const auto wall = [&](double side) {
    return MakeSplineSurface(
        m.factory,
        [=](double u, double v) {
          return VekMathPoint(100 * u, side * (8 + 6 * v + 3 * std::sin(5 * u + side + 2 * v)), 40 * v - 5);
        },
        100, 40);
  };
  // Between the walls, at most 17 from the middle, the floor stays within 0.05 * (17 + 3) = 1 of z
  // = 0, while the walls start at z = -5, so both cut right through it.
  VekSurface *const floor = Slope(m, 1, 0.05), *const walls[2] = {wall(-1), wall(1)};
  Time(state, floor, [&] {
    // Both walls have normals towards negative y, from u along x and v upwards. The -1 turns the
    // one at negative y to face the groove; the other faces it already.
    return std::unique_ptr<VekConnect>(
        CreateConnect(m.factory, m.newest, walls[0], -1, floor, 1, walls[1], 1, VekSkillUnrun));
  });
}

// Circles over a slope, through a line above it.
void Sweep(benchmark::State& state) {
  const TestModel m;
  VekSurface* const slope = Slope(m, 1, 0.3);
  VekCurve* const guide = m.factory->CreateLine(VekMathPoint(5, 0, 5), VekMathPoint(95, 5, 5));
  VekSweepCircleTool tool(10);
  auto* const itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  Time(state, slope, [&] {
    return std::unique_ptr<VekConnect>(CreateConnect(m.factory, m.newest, slope, 1, guide, guide, itf, VekSkillUnrun));
  });
  itf->Release();
}

// One section of the fillet between two slopes, whose whole march TwoSlopes measures.
void SectionInPlane(benchmark::State& state) {
  const TestModel m;
  VekSurface *const a = Slope(m, 1, -0.3), *const b = Slope(m, 1, 0.8);
  const VekConstantFilletTool tool(m.newest, 4);
  Time(state, a, [&] {
    return std::unique_ptr<VekConnectStartInPlaneBase>(
        CreateConstantConnectStartInPlane3D(m.factory, m.newest, a, 1, b, 1, {40, 0, 0}, &tool));
  });
}

// The first argument is the length, the second isStartGiven: three lengths, with and without the
// search for the start, make six runs.
void Lengths(benchmark::internal::Benchmark* b) {
  b->ArgNames({"length", "marchOnly"})->ArgsProduct({{1, 2, 4}, {0, 1}})->Unit(benchmark::kMicrosecond);
}
BENCHMARK(PlaneAndSlope)->Apply(Lengths);
BENCHMARK(TwoSlopes)->Apply(Lengths);
BENCHMARK(TwoSlopesByKind)->ArgName("kind")->DenseRange(0, 10)->Unit(benchmark::kMicrosecond);
BENCHMARK(TwoPlanes)->ArgName("search")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);
BENCHMARK(Parallel)->ArgName("length")->Arg(1)->Arg(2)->Arg(4)->Unit(benchmark::kMicrosecond);
BENCHMARK(RollingEdge)->ArgNames({"length", "grows"})->ArgsProduct({{1, 2, 4}, {0, 1}})->Unit(benchmark::kMicrosecond);
BENCHMARK(Held)->ArgNames({"length", "chamfer"})->ArgsProduct({{1, 2, 4}, {0, 1}})->Unit(benchmark::kMicrosecond);
BENCHMARK(Groove)->Unit(benchmark::kMicrosecond);
BENCHMARK(Sweep)->Unit(benchmark::kMicrosecond);
BENCHMARK(SectionInPlane)->Unit(benchmark::kMicrosecond);
BENCHMARK(PlaneAndPipe)->ArgName("search")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
