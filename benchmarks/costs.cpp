// What common questions cost, in instructions: the same on any machine, however busy it is. `benchmarks/count` runs
// this program on a simulated processor that counts, and prints the table.
//
// Each question is asked of simple shapes, and of a free-form surface or curve of more and more patches or arcs, where
// its answer stays as small: the cost should, too. The first call also makes what the geometry keeps for later ones.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <memory>
#include <string>

#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekIPGMConnectTool.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekCrvLengths.h"
#include "pelmora/projection/VekProjectionCrvSur.h"

#if __has_include(<valgrind/callgrind.h>)
#include <valgrind/callgrind.h>
#else
#define CALLGRIND_ZERO_STATS
// Without Callgrind's header the macros do nothing, so the program still builds, and the 0 below
// makes main stop before it asks anything.
#define CALLGRIND_DUMP_STATS_AT(name)
#define RUNNING_ON_VALGRIND 0
#endif

namespace {

const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);

// `ask` returns how many answers there are: none would cost nothing.
template <class Ask>
void Measure(const std::string& question, const std::string& shape, const Ask& ask) {
  // Both labels are built before the counters are cleared, so making the strings isn't counted.
  const std::string first = question + "|" + shape + "|first", next = question + "|" + shape + "|next";
  CALLGRIND_ZERO_STATS;
  int answers = ask();
  CALLGRIND_DUMP_STATS_AT(first.c_str());
  // The second call goes unrecorded, so that the third finds whatever the earlier calls have left
  // ready. The smallest of the three answers is kept: one empty call is enough for the message.
  answers = std::min<int>(answers, ask());
  CALLGRIND_ZERO_STATS;
  answers = std::min<int>(answers, ask());
  CALLGRIND_DUMP_STATS_AT(next.c_str());
  if (answers == 0) std::printf("No answer: %s, %s\n", question.c_str(), shape.c_str());
}

// Waves of the same size, whatever the number of patches.
VekSurface* MakeHills(const TestModel& m, int patches) {
  // The counts are one more than the patches, 5 for 4, while the size and the waves stay the same:
  // more patches describe the same shape.
  return MakeSplineSurface(
      m.factory,
      [](double u, double v) { return VekMathPoint(100 * u, 100 * v, 8 * std::sin(6 * u) * std::cos(5 * v)); }, 100,
      100, patches + 1, patches + 1);
}

VekCurve* MakeSpring(const TestModel& m, int arcs) {
  VekMathSetOfPointsND points(3);
  for (int i = 0; i <= arcs; ++i) {
    // The points climb 5 for each half radian, so a turn takes about 12.6 arcs and rises about 63.
    // More arcs make the spring longer rather than finer, and the neighbouring turns stay far from
    // the place that is asked about.
    const double a = 0.5 * i, row[3] = {20 * std::cos(a), 20 * std::sin(a), 5.0 * i};
    points.AddPoint(row);
  }
  return m.factory->CreateSpline(points);
}

// Takes ownership, so the measured cost includes walking through the points and destroying the
// operator.
template <class Operator>
int CountPoints(Operator* made) {
  const std::unique_ptr<Operator> op(made);
  int count = 0;
  for (op->BeginningPoint(); op->NextPoint();) ++count;
  return count;
}

// Takes ownership of the operator. The curves on both sides are removed from the factory as they
// are counted, so that they don't pile up there from call to call.
int CountCurves(const TestModel& m, VekIntersectionSurSur* made) {
  const std::unique_ptr<VekIntersectionSurSur> op(made);
  int count = 0;
  for (op->BeginningCurve(); op->NextCurve(); ++count)
    for (const int side : {0, 1}) m.factory->Remove(op->GetPCurve(side));
  return count;
}

void AskSurface(const TestModel& m, const std::string& shape, VekSurface* surface) {
  VekSurParam at;
  at.SetParam(0.43, 0.37, surface->GetLimits());
  VekMathVector su, sv;
  surface->EvalFirstDeriv(at, su, sv);
  // The unit normal at foot. The shapes below are placed by it, so that on each surface much the
  // same small question is asked near the same spot. It needs su and sv that are neither zero nor
  // parallel.
  VekMathVector up = su ^ sv;
  up.Normalize();
  const VekMathPoint foot = surface->EvalPoint(at);

  Measure("Point and tangents of a surface", shape, [&] {
    surface->EvalFirstDeriv(at, su, sv);
    // The comparison uses the point, and true counts as one answer.
    return surface->EvalPoint(at).GetX() < 1e9;
  });
  Measure("Nearest place of a point", shape, [&] {
    const std::unique_ptr<VekDistanceMinPtSur> op(
        VekCreateDistanceMin(m.factory, m.newest, foot + 2 * up, surface, true, VekSkillRunNow));
    return op->GetDistance() > 0;
  });
  VekCurve* const line = m.factory->CreateLine(foot - 6 * up - x, foot + 6 * up + x);
  Measure("Line through a surface", shape,
          [&] { return CountPoints(VekCreateIntersection(m.factory, m.newest, line, surface, VekSkillRunNow)); });
  // su becomes a unit vector here, after the first measurement, which writes the raw derivative
  // into it.
  su.Normalize();
  VekCurve* const circle = m.factory->CreateCircle(5, VekMathPlane(foot, su, up));
  Measure("Circle through a surface", shape,
          [&] { return CountPoints(VekCreateIntersection(m.factory, m.newest, circle, surface, VekSkillRunNow)); });
  // Its seam must not cut the curve on some surfaces only: two pieces cost more than a ring.
  VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(foot + up, su, up ^ su, up), 3);
  // The ball's centre is 1 above foot and its radius 3, so on a flat surface it would cut a ring
  // of radius sqrt(9 - 1), about 2.8.
  Measure("Small ball that meets a surface", shape,
          [&] { return CountCurves(m, VekCreateIntersection(m.factory, m.newest, ball, surface, VekSkillRunNow)); });
  // su + 0.3 * up has the length sqrt(1 + 0.09), so the factor makes it a unit vector; the plane
  // leans about 17 degrees from the tangent direction.
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(foot, (su + 0.3 * up) * (1 / std::sqrt(1.09)), up ^ su));
  plane->SetLimits(VekSurLimits(-5, -5, 5, 5, plane->GetParamReference()));
  Measure("Small plane that cuts a surface", shape, [&] {
    return CountCurves(m, VekCreateIntersectionPlnSur(m.factory, m.newest, plane, surface, VekSkillRunNow));
  });
  VekCurve* const above = m.factory->CreateLine(foot + 2 * up - 4 * su, foot + 2 * up + 4 * su);
  const VekCrvLimits on = above->GetLimits();
  const VekSurLimits limits = surface->GetLimits();
  Measure("Line projected on a surface", shape, [&] {
    const std::unique_ptr<VekProjectionCrvSur> op(
        VekCreateProjection(m.factory, m.newest, above, &on, surface, &limits, nullptr, VekSkillRunNow));
    int count = 0;
    // Removed at once, so that the projected curves don't pile up in the factory over the three
    // calls.
    for (op->BeginningCurve(); op->NextCurve(); ++count) m.factory->Remove(op->GetPCurve());
    return count;
  });
}

void AskCurve(const TestModel& m, const std::string& shape, VekCurve* curve) {
  VekCrvParam at;
  at.SetParam(0.43, curve->GetLimits());
  const VekMathPoint foot = curve->EvalPoint(at);
  Measure("Nearest place of a point", shape, [&] {
    const std::unique_ptr<VekDistanceMinPtCrv> op(
        VekCreateDistanceMin(m.factory, m.newest, foot + 2 * z, curve, VekSkillRunNow));
    return op->GetDistance() > 0;
  });
  // Level and about 6.3 long, the line passes through the curve at foot, its middle.
  VekCurve* const line = m.factory->CreateLine(foot - 3 * x - y, foot + 3 * x + y);
  Measure("Line that crosses a curve", shape,
          [&] { return CountPoints(VekCreateIntersection(m.factory, m.newest, line, curve, VekSkillRunNow)); });
}

void AskFillet(const TestModel& m, const std::string& shape, VekSurface* a, VekSurface* b) {
  VekConstantFilletTool tool(m.newest, 4);
  auto* const itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  Measure("Fillet, with its surfaces", shape, [&] {
    const std::unique_ptr<VekConnect> blend(CreateConnect(m.factory, m.newest, a, 1, b, 1, itf, VekSkillRunNow));
    int count = 0;
    for (blend->Beginning(); blend->Next(); ++count) {
      VekCrvParam start, end;
      int side, orientation = 0;
      // GetSupportCurveLimits fills start and end, which CreateSurface then takes as its range, so
      // this order matters.
      blend->GetPiece()->GetSupportCurveLimits(start, end, side, 0);
      VekSurface* fillet = nullptr;
      blend->GetPiece()->CreateSurface(fillet, orientation, start, end, 0, 0, nullptr);
    }
    return count;
  });
  itf->Release();
}

VekPlane* MakeFloor(const TestModel& m) {
  VekPlane* const floor = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), x, y));
  floor->SetLimits(VekSurLimits(-50, -50, 50, 50, floor->GetParamReference()));
  return floor;
}

}  // namespace

int main() {
  // On an ordinary processor nothing would be counted, so the program ends with an error code.
  if (!RUNNING_ON_VALGRIND) {
    std::puts("Nothing counts here. Run benchmarks/count.");
    return 1;
  }
  const TestModel m;
  const VekMathAxis upright(VekMathPoint(), x, y, z);
  VekSurface* const pipe = m.factory->CreateCylinder(upright, 20, -30, 30, 0, Vek2PI);
  AskSurface(m, "cylinder", pipe);
  for (const int patches : {4, 20, 100}) {
    const std::string n = std::to_string(patches);
    AskSurface(m, n + " x " + n + " patches", MakeHills(m, patches));
  }
  for (const int arcs : {4, 100, 1000}) AskCurve(m, std::to_string(arcs) + " arcs", MakeSpring(m, arcs));
  AskFillet(m, "floor and cylinder", MakeFloor(m), pipe);
  // The pipe of radius 10 stands in the middle of the hills and reaches from -30 to 30, beyond
  // their heights of about -8 to 8, so the fillet is a ring around it.
  for (const int patches : {4, 20}) {
    const std::string n = std::to_string(patches);
    AskFillet(m, "cylinder on " + n + " x " + n + " patches", MakeHills(m, patches),
              m.factory->CreateCylinder(VekMathAxis(VekMathPoint(50, 50, 0), x, y, z), 10, -30, 30, 0, Vek2PI));
  }
  return 0;
}
