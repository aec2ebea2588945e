// Distance from a point to a curve, and where a point lies on it, against a dense search on random curves of all kinds.
// PELMORA_LONG_RUN=1000 tries that many of each kind and prints what was missed.
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <map>
#include <memory>

#include "DenseSearch.h"
#include "MakeKnots.h"
#include "RandomCurves.h"
#include "RunLength.h"
#include "SolveFunctionX.h"
#include "TestModel.h"
#include "VekCurve.h"
#include "VekMathFunctionX.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekSplineCurve.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"
#include "pelmora/distance/VekInclusionPtCrvImp.h"
#include "pelmora/factories/ProjectionFactories.h"

namespace {

// Where points give trouble: near, on the curve, at a centre of curvature, in the prolongation of an end, far away.
VekMathPoint HardPoint(RandomCurves& random, const VekCurve* curve, double size, double scale) {
  VekCrvParam t;
  t.SetParam(random.Number(0, 1), curve->GetLimits());
  VekMathPoint p;
  VekMathVector d1, d2;
  curve->Eval(t, VekCrvEvalCommand::EvalUpToSecondDerivative, &p, &d1, &d2);
  switch (random.Integer(0, 5)) {
    case 0:
      return random.Point(0.6);
    case 1:
      return p;
    case 2: {
      const VekMathVector normal = d2 - d1 * (d1 * d2 / d1.SquareNorm());
      const double curvature = normal.Norm() / d1.SquareNorm();
      return curvature * size > 1e-3 ? p + normal * (1 / (normal.Norm() * curvature)) : p + random.Direction() * size;
    }
    case 3:
      return curve->EvalPoint(curve->GetEndLimit()) +
             curve->EvalFirstDeriv(curve->GetEndLimit()) * random.Number(0, 0.2 * size);
    case 4:
      return random.Point(size > 1e4 * scale ? 5 : 100);  // inside the model space
    default:
      return p + random.Direction() * (random.Number(0, 0.1) * size);
  }
}

struct Misses {
  int tried = 0, farther = 0, wrongParam = 0, lostFeet = 0, lostPassages = 0, falsePassages = 0;
  double worst = 0, time = 0;
  int Sum() const { return farther + wrongParam + lostFeet + lostPassages + falsePassages; }
};

// Feet of the point that the projection equation has no root for, arc by arc.
int CountLostFeet(const TestModel& model, const VekCurve* curve, const VekMathPoint& point, double size,
                  const std::vector<DenseFoot>& feet) {
  constexpr size_t kConstant = 20;  // rounding makes many feet where all points are equally near
  if (feet.size() > kConstant) return 0;
  double low, high;
  int first, last, lost = 0;
  const VekCrvLimits limits = curve->GetLimits();
  limits.GetLocalExtremities(low, high, first, last);
  std::vector<double> roots;
  for (int arc = first; arc <= last; ++arc) {
    VekCrvLimits span;
    curve->GetInternalArcLimits(arc, span);
    double p[3];
    point.GetCoord(p);
    const VekTolerance& tolerance = model.factory->GetToleranceObject();
    const std::unique_ptr<VekMathFunctionX> equation(
        VekCreateEquationProjectionPtCrv(model.newest, tolerance, p, curve, arc));
    VekMathSetOfPointsND found(1);
    SolveFunctionX(*equation, {arc == first ? low : 0, arc == last ? high : span.GetHigh().GetLocalParam()}, found);
    for (int i = 0; i < found.GetNumberOfPoints(); ++i)
      roots.push_back(curve->CreateParam(found[i][0], arc).GetParam());
  }
  for (const DenseFoot& foot : feet) {
    // Only where the perpendicular is one: not at ends and not at kinks.
    const double margin = 1e-6 * (limits.GetHighParam() - limits.GetLowParam());
    if (foot.t < limits.GetLowParam() + margin || foot.t > limits.GetHighParam() - margin) continue;
    const VekCrvParam at = curve->CreateParam(foot.t);
    const VekMathVector apart = curve->EvalPoint(at) - point, along = curve->EvalFirstDeriv(at);
    if (std::fabs(apart * along) > 1e-6 * apart.Norm() * along.Norm() + 1e-12) continue;
    // Around a centre of curvature the distance is so flat that only its value can be compared.
    bool isFound = false;
    for (const double root : roots) {
      const double distance = curve->EvalPoint(curve->CreateParam(root)).DistanceTo(point);
      isFound = isFound || (std::fabs(distance - foot.distance) <= 1e-7 * (size + foot.distance) &&
                            std::fabs(root - foot.t) <= 0.25 * (limits.GetHighParam() - limits.GetLowParam()));
    }
    lost += !isFound;
  }
  return lost;
}

double MeasureRoughly(const VekCurve* curve, double from, double to) {
  constexpr int kSteps = 16;
  double length = 0;
  VekMathPoint before = curve->EvalPoint(curve->CreateParam(from));
  for (int i = 1; i <= kSteps; ++i) {
    const VekMathPoint next = curve->EvalPoint(curve->CreateParam(from + (to - from) * i / kSteps));
    length += next.DistanceTo(before);
    before = next;
  }
  return length;
}

// Where the curve passes within the tolerance, against what the inclusion says.
void CheckPassages(const TestModel& model, const VekCurve* curve, const VekMathPoint& point, double tolerance,
                   const std::vector<DenseFoot>& feet, Misses& misses) {
  VekInclusionPtCrvImp op(model.factory, model.newest, point, curve, tolerance);
  op.Run();
  const double noise = 1e-2 * model.factory->GetResolution();
  std::vector<VekCrvParam> places;
  while (op.NextPoint()) {
    places.push_back(op.GetParam());
    const double distance = curve->EvalPoint(places.back()).DistanceTo(point);
    misses.falsePassages += !(distance <= tolerance + noise) || std::fabs(distance - op.GetDistance()) > noise;
  }
  for (const DenseFoot& foot : feet) {
    if (foot.distance > tolerance) continue;
    // Places less than two tolerances apart along the curve are one passage, and a chain of them may be one too.
    double nearest = HUGE_VAL;
    for (const VekCrvParam& place : places)
      nearest = std::min(nearest, MeasureRoughly(curve, foot.t, place.GetParam()));
    misses.lostPassages += nearest > 6 * tolerance + noise;
  }
}

}  // namespace

TEST(PointCurveDistance, FindsWhatADenseSearchFinds) {
  const int n = RunLength(3);
  std::map<std::string, Misses> table;
  const struct {
    double size, scale;  // of the curves, of the model
  } settings[] = {{100, 1}, {0.1, 1}, {1e5, 1}, {0.1, 1e-3}, {1e5, 1e3}};
  for (const auto& [size, scale] : settings) {
    for (const std::string& kind : RandomCurves::Kinds()) {
      TestModel model(scale);
      const VekMathPoint centre =
          size == 100 * scale ? VekMathPoint() : VekMathPoint(3e5 * scale, -2e5 * scale, 1e5 * scale);
      RandomCurves random(model.factory, static_cast<unsigned>(n), size, centre);  // another length, other curves
      Misses& misses = table[kind];
      const int count = size == 100 ? n : (n + 9) / 10;
      for (int i = 0; i < count; ++i) {
        const VekCurve* curve = random.Make(kind);
        const VekMathPoint point = HardPoint(random, curve, size, scale);
        VekDistanceMinPtCrvCx2 op(model.factory, model.newest, point, curve);
        op.Run();
        const auto start = std::chrono::steady_clock::now();
        op.Run();
        misses.time += std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        const std::vector<DenseFoot> feet =
            FindFeetDensely(curve, curve->GetLimits(), point, kind == "long NURBS" ? 50 : 400);
        const DenseFoot truth = GetNearest(feet);
        // Rounding of the coordinates and of the distance itself.
        const double noise = 1e-6 * scale + 1e-9 * truth.distance;
        const int before = misses.Sum();
        ++misses.tried;
        if (!(op.GetDistance() <= truth.distance + noise)) {
          ++misses.farther;
          misses.worst = std::max(misses.worst, op.GetDistance() - truth.distance);
        }
        misses.wrongParam +=
            !op.IsSolution() ||
            !(std::fabs(curve->EvalPoint(op.GetParam()).DistanceTo(point) - op.GetDistance()) <= noise) ||
            !curve->GetLimits().IsContaining(op.GetParam(), 1e-9 * size);
        misses.lostFeet += CountLostFeet(model, curve, point, size, feet);
        CheckPassages(model, curve, point, model.factory->GetResolution(), feet, misses);
        if (truth.distance < 0.1 * size)
          CheckPassages(model, curve, point, std::max(1.1 * truth.distance, 1e-3 * size), feet, misses);
        EXPECT_TRUE(n > 10 || misses.Sum() == before)
            << kind << " " << i << " of size " << size << " at scale " << scale;
      }
    }
  }
  if (n <= 10) return;
  std::printf("%-26s %6s %8s %5s %10s %6s %5s %8s %6s\n", "kind", "tried", "us each", "far", "by", "param", "feet",
              "passages", "false");
  for (const auto& [kind, misses] : table)
    std::printf("%-26s %6d %8.2f %5d %10.2g %6d %5d %8d %6d\n", kind.c_str(), misses.tried,
                1e6 * misses.time / misses.tried, misses.farther, misses.worst, misses.wrongParam, misses.lostFeet,
                misses.lostPassages, misses.falsePassages);
}

// The middle of a closed curve is as near to several of its places. Wherever the drawing lies, the same one is told.
TEST(PointCurveDistance, IsToldAtTheSameOneOfSeveralPlaces) {
  const TestModel model;
  for (int radius = 10; radius < 20; ++radius) {
    VekMathVector first;
    for (const int by : {0, 10, 1000}) {
      const VekMathPoint at(by, -2 * by, 3 * by);
      VekMathSetOfPointsND points(3);
      for (const auto& [x, y] : {std::pair(-1, 0), {0, -1}, {1, 0}, {0, 1}, {-1, 0}}) {
        const double place[] = {at[0] + x * radius, at[1] + y * radius, at[2]};
        points.AddPoint(place);
      }
      const VekCurve* const curve = model.factory->CreateSpline(points);
      const std::unique_ptr<VekDistanceMinPtCrv> op(
          VekCreateDistanceMin(model.factory, model.newest, at, curve, VekSkillRunNow));
      const VekMathVector place = curve->EvalPoint(op->GetParam()) - at;
      if (by == 0) first = place;
      EXPECT_NEAR((place - first).Norm(), 0, 1e-3) << radius << " " << by;
    }
  }
}

// A line over many patches is cut into as many pieces. Who asks for one point after the other has only the near ones
// searched.
TEST(PointCurveDistance, OfPointAfterPointFromALineOverManyPatches) {
  const TestModel model;
  constexpr int kPatches = 60;
  VekMathGridOfPoints poles(kPatches + 1, kPatches + 1);
  std::vector<double> knots;
  for (int i = 0; i <= kPatches; ++i) {
    knots.push_back(i);
    for (int j = 0; j <= kPatches; ++j) poles(i, j) = VekMathPoint(i, j, 2 * std::sin(1.3 * i) * std::cos(0.7 * j));
  }
  VekSurface* const hills =
      model.factory->CreateNurbsSurface(MakeKnots(1, knots), MakeKnots(1, knots), 0, poles, nullptr);
  const VekCurve* const line = model.factory->CreatePLine(hills->CreateParam(1, 2), hills->CreateParam(58, 31), hills);
  VekDistanceMinPtCrvCx2 again(model.factory, model.newest, VekMathPoint(), line);
  for (int i = 0; i < 60; ++i) {
    const VekMathPoint point(i, 37 - i % 7 * 5, i % 3);
    again.SetPoint(point);
    again.Run();
    VekDistanceMinPtCrvCx2 once(model.factory, model.newest, point, line);
    once.Run();
    EXPECT_NEAR(again.GetDistance(), once.GetDistance(), 1e-9) << i;
    EXPECT_NEAR(again.GetParam().GetParam(), once.GetParam().GetParam(), 1e-6) << i;
  }
}
