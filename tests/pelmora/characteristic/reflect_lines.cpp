// Reflect lines of random surfaces of all kinds against a dense map of the angle, and closed forms.
// PELMORA_LONG_RUN=100 tries that many of each kind of surface; PELMORA_KIND picks kinds.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <optional>
#include <vector>

#include "ImportedShapes.h"
#include "MakeKnots.h"
#include "Notched.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "RunLength.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekIPGMConnectTool.h"
#include "VekKnotVector.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLine.h"
#include "VekMathNormal.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation.h"
#include "VekMathVector2D.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPCircle.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekRevolutionSurface.h"
#include "VekSimCurve.h"
#include "VekSphere.h"
#include "VekSurface.h"
#include "VekTorus.h"
#include "pelmora/analysis/VekMaxCurveCurvature.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/characteristic/VekCylindricalReflectCurveCx2.h"
#include "pelmora/characteristic/VekEquationNormalToSurface.h"
#include "pelmora/characteristic/VekReflectCurveCx2.h"
#include "pelmora/characteristic/VekReflectCurveInit.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/CharacteristicFactories.h"

namespace {

struct Tally {
  int curves = 0, crossings = 0, missed = 0, wrong = 0;
  double time = 0, slowest = 0;
};

struct Light {
  VekCartesianPoint* eye;  // null: parallel light
  VekMathDirection direction;
  double angle;
  std::optional<VekMathVector> turn = std::nullopt;  // the surface moves, the origin along the direction

  std::unique_ptr<VekReflectCurve> Run(TestModel& model, VekSurface* surface) const {
    if (turn)
      return std::unique_ptr<VekReflectCurve>(
          VekCreateSweepCharacteristicCurve(model.factory, model.newest, surface, direction, *turn, VekSkillRunNow));
    return std::unique_ptr<VekReflectCurve>(
        eye ? VekCreateReflectCurve(model.factory, model.newest, surface, eye, angle, VekSkillRunNow)
            : VekCreateReflectCurve(model.factory, model.newest, surface, direction, angle, VekSkillRunNow));
  }
  VekMathVector At(const VekMathPoint& point) const {
    if (eye) return eye->GetMathPoint() - point;
    return turn ? direction + (*turn ^ (point - VekMathPoint())) : VekMathVector(direction);
  }
  // The angle between normal and light, less the one asked for; false without normal.
  bool Eval(const VekSurface* surface, double u, double v, double& error) const {
    const VekSurParam at = surface->CreateParam(u, v);
    VekMathVector normal;
    if (!surface->EvalNormal(at, normal)) return false;
    const VekMathVector light = At(surface->EvalPoint(at));
    error = std::atan2((normal ^ light).Norm(), normal * light) - angle;
    return true;
  }
  // Expects the light all along a line of the surface, and returns how far it runs in u.
  double Follow(const VekSurface* surface, const VekPCurve& line, double most = 1e-4) const {
    double length = 0, last = 0;
    for (int i = 0; i <= 2000; ++i) {
      VekCrvParam at;
      at.SetParam(i / 2000., line.GetLimits());
      VekSurParam place;
      line.GetSurParam(at, place);
      double error = 1;
      EXPECT_TRUE(Eval(surface, place.GetParamU(), place.GetParamV(), error) && std::fabs(error) <= most)
          << error << " at " << place.GetParamU();
      if (i > 0) length += std::fabs(place.GetParamU() - last);
      last = place.GetParamU();
    }
    return length;
  }
};

double DistanceTo(const VekPCurve* curve, const std::vector<VekMathPoint>& samples, const VekMathPoint& point) {
  const int n = static_cast<int>(samples.size()) - 1;
  const auto nearest = std::min_element(samples.begin(), samples.end(), [&](const auto& a, const auto& b) {
    return a.SquareDistanceTo(point) < b.SquareDistanceTo(point);
  });
  const VekCrvLimits limits = curve->GetLimits();
  const auto away = [&](double share) {
    return curve->EvalPoint(curve->CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), share)))
        .DistanceTo(point);
  };
  const auto refine = [&](int i) {
    double low = std::max(i - 1, 0) / double(n), high = std::min(i + 1, n) / double(n);
    for (int step = 0; step < 50; ++step) {
      const double a = std::lerp(low, high, 0.4), b = std::lerp(low, high, 0.6);
      if (away(a) < away(b))
        high = b;
      else
        low = a;
    }
    return away(0.5 * (low + high));
  };
  const int i = static_cast<int>(nearest - samples.begin());
  return i == 0 || i == n ? std::min(refine(0), refine(n)) : refine(i);  // it may be closed
}

void Compare(TestModel& model, VekSurface* surface, const Light& light, const std::string& name, Tally& tally) {
  const auto tell = [&](const char* what, double u, double v, double by) {
    if (std::getenv("PELMORA_TELL")) std::printf("%s: %s at %g, %g by %g\n", name.c_str(), what, u, v, by);
  };
  const auto start = std::chrono::steady_clock::now();
  const std::unique_ptr<VekReflectCurve> op = light.Run(model, surface);
  std::vector<VekPCurve*> curves;
  std::vector<VekReflectCurveSign> signs;
  while (op->NextCurve()) {
    curves.push_back(op->GetPCurve());
    if (curves.back()) signs.push_back(op->GetSignatureOn());
    if (curves.back()) continue;
    curves.pop_back();
    ++tally.wrong, tell("no curve", 0, 0, 0);
  }
  const double time = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  tally.time += time, tally.slowest = std::max(tally.slowest, time);
  if (time > 0.2) tell("slow", 0, 0, time);
  tally.curves += static_cast<int>(curves.size());

  const VekSurLimits limits = surface->GetLimits();
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  constexpr int kSamples = 400, kGrid = 60;
  std::vector<std::vector<VekMathPoint>> samples;
  for (const VekPCurve* curve : curves) {
    const VekCrvLimits range = curve->GetLimits();
    samples.emplace_back();
    double worst = 0, at[2] = {}, sides[2] = {};
    for (int i = 0; i <= kSamples; ++i) {
      const VekCrvParam w =
          curve->CreateParam(std::lerp(range.GetLowParam(), range.GetHighParam(), i / double{kSamples}));
      const VekMathPoint point = curve->EvalPoint(w);
      samples.back().push_back(point);
      VekSurParam on;
      curve->GetSurParam(w, on);
      const double x[2] = {on.GetParamU(), on.GetParamV()};
      double error, beside, slope = 1e-4;
      if (i % 10 != 5 || !light.Eval(surface, x[0], x[1], error)) continue;
      VekMathVector normal, along = curve->EvalFirstDeriv(w), towards = light.At(point);
      surface->EvalNormal(on, normal), along.Normalize(), towards.Normalize();
      const double side = (along ^ normal) * towards;
      sides[0] = std::min(sides[0], side), sides[1] = std::max(sides[1], side);
      for (int k = 0; k < 2; ++k) {  // the distance from the line, by the slope of the angle
        double y[2] = {x[0], x[1]};
        y[k] += 1e-6 * (high[k] - low[k]);
        const double step = surface->EvalPoint(surface->CreateParam(y[0], y[1])).DistanceTo(point);
        if (step > 0 && light.Eval(surface, y[0], y[1], beside))
          slope = std::max(slope, std::fabs(beside - error) / step);
      }
      if (std::fabs(error) / slope > worst) worst = std::fabs(error) / slope, at[0] = x[0], at[1] = x[1];
    }
    if (worst > 2e-3) ++tally.wrong, tell("wrong", at[0], at[1], worst);
    const VekReflectCurveSign sign = signs[samples.size() - 1];
    const double other = sign == VekReflectCurveSignPositive ? -sides[0] : sides[1];
    if (!light.turn && sign != VekReflectCurveSignNone && other > 0.1) ++tally.wrong, tell("other side", 0, 0, other);
  }

  for (size_t i = 0; i < curves.size(); ++i)
    for (size_t j = 0; j < curves.size(); ++j)
      if (i != j && DistanceTo(curves[j], samples[j], samples[i][kSamples / 3]) < 1e-3)
        ++tally.wrong, tell("twice", samples[i][0][0], samples[i][0][1], 0);

  std::vector<double> errors((kGrid + 1) * (kGrid + 1), NAN);
  const auto get = [&](int i, int k) {
    return std::lerp(low[k], high[k], std::clamp((i + 0.013) / kGrid, 0.0005, 0.9995));
  };
  const auto error = [&](int i, int j) -> double& { return errors[static_cast<size_t>(i * (kGrid + 1) + j)]; };
  for (int i = 0; i <= kGrid; ++i)
    for (int j = 0; j <= kGrid; ++j) light.Eval(surface, get(i, 0), get(j, 1), error(i, j));
  for (int i = 0; i <= kGrid; ++i)
    for (int j = 0; j <= kGrid; ++j)
      for (int k = 0; k < 2; ++k) {
        const int i1 = i + (k == 0), j1 = j + (k == 1);
        if (i1 > kGrid || j1 > kGrid || !(error(i, j) * error(i1, j1) < 0)) continue;
        double a = 0, b = 1, u = 0, v = 0, e = 0;
        for (int step = 0; step < 45; ++step) {
          const double c = 0.5 * (a + b);
          u = std::lerp(get(i, 0), get(i1, 0), c), v = std::lerp(get(j, 1), get(j1, 1), c);
          if (!light.Eval(surface, u, v, e)) break;
          (e * error(i, j) > 0 ? a : b) = c;
        }
        if (std::fabs(e) > 1e-7) continue;  // the normal jumps there
        ++tally.crossings;
        const VekMathPoint point = surface->EvalPoint(surface->CreateParam(u, v));
        double distance = HUGE_VAL;
        for (size_t c = 0; c < curves.size() && distance > 5e-3; ++c)
          distance = std::min(distance, DistanceTo(curves[c], samples[c], point));
        if (distance > 5e-3) ++tally.missed, tell("missed", u, v, distance);
      }
}

void Compare(const std::string& kind, unsigned seed, bool moves, Tally& tally) {
  TestModel model;
  RandomSurfaces surfaces(model.factory, seed);
  VekSurface* const surface = surfaces.Make(kind);
  Light light{nullptr, VekMathDirection(surfaces.Direction()), VekPIBY2};
  if (moves)
    light.turn = surfaces.Direction() * surfaces.Number(0, 0.1);
  else if (seed % 3 == 1)
    light.angle = surfaces.Number(0.2, 2.9);
  if (seed % 4 == 3 && !moves) light.eye = model.factory->CreateCartesianPoint(surfaces.Point(3));
  Compare(model, surface, light, kind + " " + std::to_string(seed), tally);
}

TEST(ReflectLines, AreAllWhereTheAngleIsTheOneAskedFor) {
  const int runs = RunLength(4);
  for (const std::string& kind : RandomSurfaces::Kinds()) {
    if (!IsWanted(kind)) continue;
    Tally tally;
    for (int seed = 1; seed <= runs; ++seed) {
      SCOPED_TRACE(kind + " " + std::to_string(seed));
      for (const bool moves : {false, true}) EXPECT_NO_THROW(Compare(kind, static_cast<unsigned>(seed), moves, tally));
    }
    if (runs > 4)
      std::printf("%-16s %5d curves, %6d crossings, %4d missed, %3d wrong, %7.2f ms each, slowest %7.1f\n",
                  kind.c_str(), tally.curves, tally.crossings, tally.missed, tally.wrong, 1e3 * tally.time / runs,
                  1e3 * tally.slowest);
    EXPECT_EQ(tally.missed, 0) << kind;
    EXPECT_EQ(tally.wrong, 0) << kind;
  }
}

const VekMathAxis kAxis(VekMathPoint(10, 20, 30), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0),
                        VekMathVector(0, 0, 1));
const VekMathVector kUp(0, 0, 1);

double GetLength(const VekCurve* curve) {
  constexpr int kSteps = 2000;
  const VekCrvLimits limits = curve->GetLimits();
  double length = 0;
  VekMathPoint before = curve->EvalPoint(limits.GetLow());
  for (int i = 1; i <= kSteps; ++i) {
    const VekMathPoint next = curve->EvalPoint(
        curve->CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), i / double{kSteps})));
    length += next.DistanceTo(before), before = next;
  }
  return length;
}

// A torus about the axis by rational arcs, four to a turn. Without a radius, the half of its tube from below to above
// is a ball.
static VekSurface* MakeNurbsTorus(VekGeoFactory* factory, double radius, double tube) {
  constexpr int kPoles = 9;
  const int first = radius > 0 ? 0 : -2, rows = radius > 0 ? kPoles : 5;
  const double corner = std::sqrt(0.5);
  const auto turn = [&](int i, double size) {
    const double angle = i * VekPI / 4, far = i % 2 ? size / corner : size;
    return std::array{far * std::cos(angle), far * std::sin(angle)};
  };
  VekMathGridOfPoints poles(kPoles, rows);
  double weights[kPoles * kPoles];
  for (int i = 0; i < kPoles; ++i)
    for (int j = 0; j < rows; ++j) {
      const auto [out, up] = turn(first + j, tube);
      const auto [x, y] = turn(i, radius + out);
      poles(i, j) = kAxis.GetOrigin() + x * kAxis.GetFirstDirection() + y * kAxis.GetSecondDirection() +
                    up * kAxis.GetThirdDirection();
      weights[j * kPoles + i] = (i % 2 ? corner : 1) * (j % 2 ? corner : 1);
    }
  const VekKnotVector knots = MakeKnots(2, {0, 1, 2, 3, 4}, {2, 2, 2}), half = MakeKnots(2, {0, 1, 2}, {2});
  return factory->CreateNurbsSurface(knots, radius > 0 ? knots : half, 1, poles, weights);
}

TEST(ReflectLines, HaveTheLengthsOfClosedForms) {
  TestModel model;
  VekGeoFactory* const f = model.factory;
  VekSurface* const sphere = f->CreateSphere(kAxis, 10);
  VekSurface* const cylinder = f->CreateCylinder(kAxis, 10, 0, 50, 0, Vek2PI);
  VekSurface* const endless = f->CreateCylinder(kAxis, 10, -9e5, 9e5, 0, Vek2PI);
  VekSurface* const cone = f->CreateCone(kAxis, 10, VekPI / 3, 0, Vek2PI, 0, 20);
  VekSurface* const torus = f->CreateTorus(kAxis, 40, 0, Vek2PI, 10, 0, Vek2PI);
  VekSurface* const ring = MakeNurbsTorus(f, 40, 10);
  VekSurface* const dome = MakeNurbsTorus(f, 0, 1600);
  VekSurface* const rounding = f->CreateTorus(kAxis, 15, 0, Vek2PI, 5, VekPI, 1.5 * VekPI);
  VekCurve* const parabola =
      f->CreateParabola(1000, VekMathPlane(kAxis.GetOrigin(), kUp, kAxis.GetFirstDirection()), 0, 30);
  VekSurface* const mirror = f->CreateRevolutionSurface(parabola, parabola->GetLimits(), kAxis, 0, Vek2PI);
  VekSurface* const plane = f->CreatePlane(VekMathPlane(kAxis.GetOrigin(), kUp));
  plane->SetLimits(VekSurLimits(plane->CreateParam(-100, -100), plane->CreateParam(100, 100), 1));
  // Knots from 0 to 1 on a shape of model size.
  const auto onSphere = [](double u, double v) {
    const double a = 3 * u, b = 2.6 * v - 1.3;
    return VekMathPoint(10 * std::cos(a) * std::cos(b), 10 * std::sin(a) * std::cos(b), 10 * std::sin(b));
  };
  VekNurbsSurface* const freeForm = MakeSplineSurface(f, onSphere, 1, 1);
  // The same with most patches before the first one, as an extension leaves it.
  VekKnotVector grownKnots = *freeForm->GetKnotVectorU();
  grownKnots.SetIndexOffset(20);
  VekMathGridOfPoints poles(freeForm->GetNumberOfCPsU(), freeForm->GetNumberOfCPsV());
  for (int i = 0; i < freeForm->GetNumberOfCPsU(); ++i)
    for (int j = 0; j < freeForm->GetNumberOfCPsV(); ++j) freeForm->GetOneControlPoint(i + 1, j + 1, poles(i, j));
  VekSurface* const grown = f->CreateNurbsSurface(grownKnots, *freeForm->GetKnotVectorV(), 0, poles, nullptr);
  const VekMathDirection ahead(VekMathVector(std::cos(1.5), std::sin(1.5), 0.2));
  const VekMathVector across(0.36, 0.48, 0.8), aside(0.8, -0.6, 0);
  VekSurface* const oblique =
      f->CreateCylinder(VekMathAxis(VekMathPoint(), across, aside, across ^ aside), 20, 0, 80, 0, Vek2PI);
  VekCartesianPoint* const beside =
      f->CreateCartesianPoint(VekMathPoint() - across - 35 * aside - 20 * (across ^ aside));
  VekCartesianPoint* const above = f->CreateCartesianPoint(VekMathPoint(10, 20, 50));
  VekCartesianPoint* const focus = f->CreateCartesianPoint(VekMathPoint(10, 20, 530));
  VekCartesianPoint* const below = f->CreateCartesianPoint(VekMathPoint(10, 20, 10));
  VekCartesianPoint* const within = f->CreateCartesianPoint(VekMathPoint(10, 20, 30 + 1e-5));
  VekMathPoint tip;
  static_cast<VekCone*>(cone)->GetApex(tip);
  VekCartesianPoint* const apex = f->CreateCartesianPoint(tip);
  const VekMathDirection up(kUp), side(VekMathVector(1, 0.3, 0)), slanted(VekMathVector(1, 0.3, 0.5));
  struct Case {
    const char* name;
    VekSurface* surface;
    Light light;
    double length;
    int surfaces = 0;
  };
  const Case cases[] = {
      {"silhouette of a sphere", sphere, {nullptr, slanted, VekPIBY2}, Vek2PI * 10},
      {"circle on a sphere", sphere, {nullptr, slanted, 0.5}, Vek2PI * 10 * std::sin(0.5)},
      {"circle on a free-form sphere", freeForm, {nullptr, ahead, 0.5}, Vek2PI * 10 * std::sin(0.5)},
      {"circle on a free-form sphere that was extended", grown, {nullptr, ahead, 0.5}, Vek2PI * 10 * std::sin(0.5)},
      {"silhouette of a cylinder", cylinder, {nullptr, slanted, VekPIBY2}, 100},
      {"silhouette of a cylinder as long as the model", endless, {nullptr, slanted, VekPIBY2}, 3.6e6},
      {"the whole cylinder", cylinder, {nullptr, up, VekPIBY2}, 0, 1},
      {"top line of a cylinder", cylinder, {nullptr, side, 0}, 50},
      {"silhouette of a cone", cone, {nullptr, side, VekPIBY2}, 40},
      {"equators of a torus, the outer one on its seam", torus, {nullptr, up, VekPIBY2}, Vek2PI * (2 * 50 + 30)},
      {"top of a torus", torus, {nullptr, up, 0}, Vek2PI * 40},
      {"crossing silhouettes of a torus", torus, {nullptr, side, VekPIBY2}, 2 * Vek2PI * 10 + 2 * Vek2PI * 40},
      {"the same as NURBS: all are knot lines, and one is the seam",
       ring,
       {nullptr, VekMathDirection(VekMathVector(0, 1, 0)), VekPIBY2},
       Vek2PI * (3 * 10 + 2 * 40)},
      {"circle on a large ball of rational arcs", dome, {nullptr, side, 0.5}, Vek2PI * 1600 * std::sin(0.5)},
      {"silhouettes of the rounding at the foot of a boss, one of them its border",
       rounding,
       {nullptr, VekMathDirection(VekMathVector(1, 0, 0)), VekPIBY2},
       Vek2PI * 15 + VekPI * 5},
      {"ring of a turned mirror that hardly rises", mirror, {nullptr, up, 0.01}, Vek2PI * 1000 * std::tan(0.01)},
      {"the same ring, lit from the focus", mirror, {focus, up, 0.01}, Vek2PI * 1000 * std::tan(0.01)},
      {"the whole plane", plane, {nullptr, up, 0}, 0, 1},
      {"the whole plane, but for rounding", plane, {nullptr, VekMathDirection(VekMathVector(0, 1e-7, 1)), 1e-8}, 0, 1},
      {"the whole cylinder, but for rounding", cylinder, {nullptr, up, VekPIBY2 + 1e-8}, 0, 1},
      {"a cone with the eye at its apex", cone, {apex, up, VekPIBY2}, 0, 1},
      {"a plane with the eye on it", plane, {within, up, VekPIBY2}, 0, 1},
      {"a plane with the eye on it, at another angle", plane, {within, up, 1}, 0},
      {"circle below the eye", plane, {above, up, VekPI / 4}, Vek2PI * 20},
      {"nothing above the eye", plane, {below, up, VekPI / 4}, 0},
      {"great circle of a sphere that turns",
       sphere,
       {nullptr, slanted, VekPIBY2, VekMathVector(0.1, 0.2, 0)},
       Vek2PI * 10},
      {"cylinder turned about a parallel", cylinder, {nullptr, side, VekPIBY2, kUp}, 100},
      {"plane turned about a line in it",
       plane,
       {nullptr, VekMathDirection(0, 0, 1), VekPIBY2, VekMathVector(0, 0.05, 0)},
       200},
      {"plane turned about its own middle line",
       plane,
       {nullptr, VekMathDirection(VekMathVector(-3, 0, 1)), VekPIBY2, VekMathVector(0, std::sqrt(1e-3), 0)},
       200},
      {"plane turned in itself about its middle",
       plane,
       {nullptr, VekMathDirection(VekMathVector(2, -1, 0)), VekPIBY2, kUp * std::sqrt(2e-3)},
       0,
       1},
      {"cylinder turned about one of its lines, the other one on its seam",
       cylinder,
       {nullptr, VekMathDirection(1, 0, 0), VekPIBY2, kUp * 0.05},
       150},
      {"sphere seen from a point", sphere, {above, up, VekPIBY2}, Vek2PI * 10 * std::sqrt(0.75)},
      {"oblique cylinder seen from a point", oblique, {beside, up, VekPIBY2}, 160},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    const std::unique_ptr<VekReflectCurve> op = c.light.Run(model, c.surface);
    double length = 0;
    while (op->NextCurve()) {
      const VekPCurve* const curve = op->GetPCurve();
      ASSERT_TRUE(curve);
      length += GetLength(curve);
    }
    EXPECT_NEAR(length, c.length, 0.01);
    EXPECT_EQ(op->NextSurface(), c.surfaces);
  }
}

// The first fillet between two surfaces. `border`: its contact with the second one.
static VekSurface* MakeFillet(const TestModel& model, VekSurface* first, int firstSide, VekSurface* second,
                              int secondSide, double size, VekGeometry** border = nullptr) {
  VekConstantFilletTool tool(model.newest, size);
  auto* const itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  const std::unique_ptr<VekConnect> blend(
      CreateConnect(model.factory, model.newest, first, firstSide, second, secondSide, itf, VekSkillRunNow));
  itf->Release();
  blend->Beginning();
  if (!blend->Next()) return nullptr;
  VekCrvParam start, end;
  int on, orientation = 0;
  blend->GetPiece()->GetSupportCurveLimits(start, end, on, 0);
  VekSurface* fillet = nullptr;
  blend->GetPiece()->CreateSurface(fillet, orientation, start, end, 0, 0, nullptr);
  if (border) blend->GetPiece()->GetSupportContact(1, *border, orientation);
  return fillet;
}

// A fillet leaves an upright tube upright, but only as exactly as it was made. Where a ball or a lying pipe is upright,
// too, the silhouette also crosses the fillet.
TEST(ReflectLines, AreTheBorderOfAFillet) {
  TestModel model;
  VekSurface* const ground = MakeSplineSurface(
      model.factory,
      [](double u, double v) { return VekMathPoint(80 * u - 40, 80 * v - 40, 4 * std::sin(6 * u) * std::cos(5 * v)); },
      80, 80, 5, 5);
  VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(), 10);
  VekSurface* const pipe = model.factory->CreateCylinder(
      VekMathAxis(VekMathPoint(), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 15, -50, 50,
      0, Vek2PI);
  const struct {
    VekSurface* surface;
    int side, tubeSide;
    double place, tube, fillet;
    int most;  // lines: the border may be cut where others leave it
    double across;
  } cases[] = {{ground, 1, 1, 0, 10, 4, 1, 0},
               {ball, -1, -1, 10, 5, 1, 3, std::acos(-3. / 72)},
               {pipe, -1, 1, 13, 6, 1, 5, 2 * std::acos(-1. / 7)},
               {pipe, 1, 1, 13, 3, 1, 5, 2 * std::acos(3. / 4)}};
  for (const auto& [surface, side, tubeSide, place, radius, size, most, across] : cases) {
    VekSurface* const tube = model.factory->CreateCylinder(
        VekMathAxis(VekMathPoint(place, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)),
        radius, -30, 30, 0, Vek2PI);
    VekGeometry* border = nullptr;
    VekSurface* const fillet = MakeFillet(model, surface, side, tube, tubeSide, size, &border);
    ASSERT_TRUE(fillet);
    const std::unique_ptr<VekReflectCurve> op = Light{nullptr, VekMathDirection(0, 0, 1), VekPIBY2}.Run(model, fillet);
    EXPECT_LE(op->GetNumberOfPCurves(), most);
    double length = 0;
    while (op->NextCurve()) length += GetLength(op->GetPCurve());
    EXPECT_NEAR(length, GetLength(static_cast<VekCurve*>(border)) + across, 0.1);
  }
}

// The foot of a handle on a bottle is rounded, and the wall has a thickness: its inner side has the same normals. Where
// that hardly bends any more before it would fold, the search came down to pieces without a size, and left them out.
TEST(ReflectLines, AreTheSameOnTheInnerSideOfAFillet) {
  TestModel model;
  VekSurface* const bottle = model.factory->CreateCylinder(VekMathAxis(), 40, -50, 50, 0, Vek2PI);
  VekSurface* const handle = model.factory->CreateTorus(
      VekMathAxis(VekMathPoint(40, 0, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 20,
      0, Vek2PI, 6, 0, Vek2PI);
  VekSurface* const fillet = MakeFillet(model, bottle, 1, handle, 1, 5);
  ASSERT_TRUE(fillet);
  // The last offset folds at the start, and the one before it all along. There the normal leaps past the wanted angle:
  // that is no line.
  for (const auto& [offset, angle] : {std::pair(-2.5, 0.0873), std::pair(-8., VekPIBY2), std::pair(-4.5, 1.5184)}) {
    if (offset == -4.5) fillet->SetLimits(VekSurLimits(2.8, 0.1, 20, 10, fillet->GetParamReference()));  // little of it
    VekSurface* const inner = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                  ->CreateOffsetSurface(offset, fillet, fillet->GetLimits());
    const double most = offset == -8 ? VekPI : 1e-4;  // beside folds, normals depend on the last digits of places
    double lengths[2] = {};                           // in parameters, which both share
    for (VekSurface* const surface : {fillet, inner}) {
      const Light light{nullptr, VekMathDirection(0, 0, 1), angle};
      const auto op = light.Run(model, surface);
      while (op->NextCurve()) lengths[surface == inner] += light.Follow(surface, *op->GetPCurve(), most);
    }
    EXPECT_GT(lengths[0], 1);
    EXPECT_NEAR(lengths[1], lengths[0], 0.01 * lengths[0]) << offset;
  }
}

// The silhouette of a rounded edge is its border to the wall, and that of half a ball its rim, also when the right
// angle has few decimals.
TEST(ReflectLines, AreTheBorderForARoundedAngle) {
  TestModel model;
  VekSurface* const edge = model.factory->CreateTorus(VekMathAxis(), 30, 0, Vek2PI, 5, 0, VekPIBY2);
  VekSurface* const half = model.factory->CreateSphere(VekMathAxis(), 35, 0, Vek2PI, 0, VekPIBY2);
  VekSurface* const small = model.factory->CreateSphere(VekMathAxis(), 4, 0, Vek2PI, 0, VekPIBY2);
  const struct {
    VekSurface* surface;
    double angle, radius;
  } cases[] = {{edge, 1.5708, 35},
               {edge, 1.57079, 35},
               {half, 1.5708, 35},
               {half, 1.57079, 35},
               {small, 1.571, 4}};  // the last one is off by most of the resolution
  for (const auto& [surface, angle, radius] : cases) {
    const auto op = Light{nullptr, VekMathDirection(0, 0, 1), angle}.Run(model, surface);
    ASSERT_EQ(op->GetNumberOfPCurves(), 1) << angle;
    op->NextCurve();
    EXPECT_NEAR(GetLength(op->GetPCurve()), Vek2PI * radius, 0.01);
    EXPECT_TRUE(op->GetPCurve()->IsATypeOf(VekPLine::kType));  // at once, and exact
  }
}

// A line that touches the seam of a ring goes on there, whatever the knots are.
TEST(ReflectLines, GoOnWhereTheyTouchASeam) {
  TestModel model;
  const Light slanted{nullptr, VekMathDirection(VekMathVector(0, 1, 1)), VekPI / 4};
  double lengths[2] = {};
  for (const bool isNurbs : {false, true}) {
    VekSurface* const ring = isNurbs ? MakeNurbsTorus(model.factory, 300, 60)
                                     : model.factory->CreateTorus(kAxis, 300, 0, Vek2PI, 60, 0, Vek2PI);
    const std::unique_ptr<VekReflectCurve> op = slanted.Run(model, ring);
    while (op->NextCurve()) lengths[isNurbs] += GetLength(op->GetPCurve());
  }
  EXPECT_NEAR(lengths[0], lengths[1], 0.005);
}

// Two cones tip to tip, as one surface: each of the four lines ends in the tip, which is a pole inside.
TEST(ReflectLines, EndInInnerPoles) {
  TestModel model;
  VekMathSetOfPoints profile(3);
  profile.Set(0, VekMathPoint(10, 0, 0)), profile.Set(1, VekMathPoint(0, 0, 10)),
      profile.Set(2, VekMathPoint(10, 0, 20));
  VekCurve* const meridian = model.factory->CreateNurbsCurve(MakeKnots(1, {0, 1, 2}), 0, profile, nullptr);
  VekSurface* const hourglass =
      model.factory->CreateRevolutionSurface(meridian, meridian->GetLimits(), VekMathAxis(), 0, Vek2PI);
  const Light light{nullptr, VekMathDirection(VekMathVector(1, 0.2, 0.5)), VekPIBY2};
  const std::unique_ptr<VekReflectCurve> op = light.Run(model, hourglass);
  int count = 0;
  for (; op->NextCurve(); ++count) {
    ASSERT_TRUE(op->GetPCurve());
    EXPECT_NEAR(GetLength(op->GetPCurve()), 10 * VekSQRT2, 2e-3);
  }
  EXPECT_EQ(count, 4);
}

// The silhouette of a sphere lit from the side is two lines from pole to pole, which make one closed wire.
TEST(ReflectLines, MeetInPoles) {
  TestModel model;
  for (const double radius : {10., 5000.}) {
    SCOPED_TRACE(radius);
    const Light light{nullptr, VekMathDirection(VekMathVector(1, 0.7, 0)), VekPIBY2};
    const std::unique_ptr<VekReflectCurve> op = light.Run(model, model.factory->CreateSphere(VekMathAxis(), radius));
    ASSERT_EQ(op->GetNumberOfPCurves(), 2);
    std::vector<VekMathPoint> ends;
    while (op->NextCurve()) {
      const VekPCurve* const curve = op->GetPCurve();
      for (const VekCrvParam& end : {curve->GetLimits().GetLow(), curve->GetLimits().GetHigh()})
        ends.push_back(curve->EvalPoint(end));
    }
    const bool isSame = ends[0].DistanceTo(ends[2]) < ends[0].DistanceTo(ends[3]);
    EXPECT_LE(ends[0].DistanceTo(ends[isSame ? 2 : 3]), 1e-3);
    EXPECT_LE(ends[1].DistanceTo(ends[isSame ? 3 : 2]), 1e-3);
  }
}

// Seen from a point, the lines of a plane are circles, or arcs of them where the limits cut them.
TEST(ReflectLines, AreCirclesOnPlanes) {
  TestModel model;
  VekGeoFactory* const f = model.factory;
  VekSurface* const plane = f->CreatePlane(VekMathPlane());
  VekPoint* const eye = f->CreateCartesianPoint(VekMathPoint(3, 4, 10));
  for (const double low : {-100., 3.}) {
    SCOPED_TRACE(low);
    plane->SetLimits(VekSurLimits(plane->CreateParam(low, -100), plane->CreateParam(100, 100), 1));
    const std::unique_ptr<VekReflectCurve> op(
        VekCreateReflectCurve(f, model.newest, plane, eye, std::atan(0.5), VekSkillRunNow));
    ASSERT_EQ(op->GetNumberOfPCurves(), 1);
    op->NextCurve();
    const VekPCurve* const curve = op->GetPCurve();
    ASSERT_TRUE(curve && curve->IsATypeOf(VekPCircle::kType));
    EXPECT_NEAR(GetLength(curve), low < 0 ? 10 * VekPI : 5 * VekPI, 1e-4);
    for (const VekCrvParam& end : {curve->GetLimits().GetLow(), curve->GetLimits().GetHigh()})
      EXPECT_GE(curve->EvalPoint(end)[0], low - 1e-6);
    EXPECT_EQ(op->GetSignatureOn(), VekReflectCurveSignNegative);  // the light falls inwards, to the left
  }
}

// A flat part that goes on into a bend, with tangents or with curvatures in common.
TEST(ReflectLines, LeavePartsWithTheAngleEverywhere) {
  TestModel model;
  const VekMathDirection light(VekMathVector(1, 0, 0));
  for (const int degree : {2, 3}) {
    SCOPED_TRACE(degree);
    const VekKnotVector u = MakeKnots(degree, {0, 20, 40}, {degree == 2 ? 2 : 1}), v = MakeKnots(1, {0, 30});
    const int n = u.GetNumberOfControlPoints();
    VekMathGridOfPoints poles(n, 2);
    for (int i = 0; i < n; ++i)
      for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(10 * i, i == n - 1 ? 10 : 0, 30 * j);
    VekSurface* const surface = model.factory->CreateNurbsSurface(u, v, 0, poles, nullptr);
    const std::unique_ptr<VekReflectCurve> op(
        VekCreateReflectCurve(model.factory, model.newest, surface, light, VekPIBY2, VekSkillRunNow));
    while (op->NextCurve()) EXPECT_NEAR(op->GetPCurve()->EvalPoint(op->GetPCurve()->GetLimits().GetLow())[0], 20, 1e-3);
    EXPECT_LE(op->GetNumberOfPCurves(), 1);
    auto& base = static_cast<VekReflectCurveBaseCx2&>(*op);
    base.EnableSurfaceSolutions();
    base.Run();
    EXPECT_TRUE(base.IsSurfaceSolution());
    EXPECT_EQ(base.GetNumberOfPCurves(), 0);
    for (int i = 0; i < 2; ++i) base.ComputeSurfaceSolutionBoundaries();
    EXPECT_EQ(base.GetNumberOfPCurves(), 4);
    double length = 0;
    while (base.NextCurve()) length += GetLength(base.GetPCurve());
    EXPECT_NEAR(length, 100, 1e-6);
  }
}

// Cylinders and cones whose normals come just to the asked angle have one line there, on a seam one on either side.
TEST(ReflectLines, LieWhereTheAngleIsOnlyTouched) {
  TestModel model;
  const VekMathAxis up;
  VekSurface* const cylinder = model.factory->CreateCylinder(up, 10, 0, 30, 0, Vek2PI);
  const VekMathVector y(0, 1, 1), x(1, 0, 1);
  // A roof in waves: between its ridges and gutters it is level at one more place.
  constexpr double kAlong[] = {0, 500, 1500, 3000, 4500, 6000, 7500, 8500, 9000},
                   kHeights[] = {3500, 4000, 3250, 4250, 3250, 3500, 4000, 3750, 4500};
  VekMathGridOfPoints poles(9, 2);
  for (int i = 0; i < 9; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(kAlong[i], 3000 * j, kHeights[i]);
  VekSurface* const roof = model.factory->CreateNurbsSurface(MakeKnots(3, {0, 1500, 3000, 4500, 6000, 7500, 9000}),
                                                             MakeKnots(1, {0, 3000}), 0, poles, nullptr);
  // Here the angle is reached in a corner only. Beside it, one border nearly has it.
  constexpr double kWaves[5][4] = {
      {10, -10, 0, 10}, {10, -10, -10, 10}, {-10, -10, 10, 0}, {-10, -10, -10, -10}, {0, 10, 10, 10}};
  const VekMathTransformation turn(1, VekMathLine(VekMathPoint(), VekMathVector(0, 0, 1)));
  VekMathGridOfPoints corner(5, 4);
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 4; ++j) corner(i, j) = turn * VekMathPoint(-20 * j, kWaves[i][j], 20 * i);
  const struct {
    VekSurface* surface;
    VekMathVector light;
    double angle, length;
  } cases[] = {
      {roof, VekMathVector(1, 0, 0), VekPIBY2, 5 * 3000},
      {model.factory->CreateNurbsSurface(MakeKnots(3, {0, 30, 60}), MakeKnots(3, {0, 30}), 0, corner, nullptr),
       VekMathVector(0, 0, 1), VekPI / 4, 0},
      {cylinder, y, VekPI / 4, 30},
      {cylinder, x, VekPI / 4, 60},
      {model.factory->CreateCylinder(up, 10, 0, 30, 0, 1), x, VekPI / 4, 30},
      {VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
           ->CreateOffsetSurface(2, cylinder, cylinder->GetLimits()),
       y, VekPI / 4, 30},
      {model.factory->CreateCone(up, 10, VekPI / 4, 0, Vek2PI, -5, 5), y, VekPIBY2, 10},
      {model.factory->CreateTorus(up, 20, 0.7, 0.7 + Vek2PI, 5, 0, VekPIBY2), VekMathVector(0, -1, 1), 3 * VekPI / 4,
       0},  // in a point
  };
  for (const auto& c : cases) {
    const std::unique_ptr<VekReflectCurve> op(VekCreateReflectCurve(
        model.factory, model.newest, c.surface, VekMathDirection(c.light), c.angle, VekSkillRunNow));
    double length = 0;
    while (op->NextCurve()) length += GetLength(op->GetPCurve());
    EXPECT_NEAR(length, c.length, 1e-2);
  }
}

// At the eye itself rounding would give any angle.
TEST(ReflectLines, RunThroughAnEyeOnThePipe) {
  TestModel model;
  for (int k = 0; k < 8; ++k) {
    const VekMathTransformation turn(0.7 * k, VekMathLine(VekMathPoint(), VekMathVector(1, 2, 3)));
    const VekMathVector x = turn * VekMathVector(1, 0, 0), y = turn * VekMathVector(0, 1, 0);
    const VekMathPoint middle = VekMathPoint(13.37, -71.3, 29.11) + 5 * y;
    VekSurface* const pipe = model.factory->CreateCylinder(VekMathAxis(middle, x, y, x ^ y), 5, -30, 30, 0, Vek2PI);
    const Light light{model.factory->CreateCartesianPoint(middle - 5 * y), {}, VekPIBY2};
    const auto op = light.Run(model, pipe);
    ASSERT_EQ(op->GetNumberOfPCurves(), 1) << k;
    op->NextCurve();
    EXPECT_NEAR(GetLength(op->GetPCurve()), 60, 1e-3);
  }
}

// On the ground of a groove across a slope, in a short patch, the normal runs along the light.
TEST(ReflectLines, RunInAShortPatch) {
  TestModel model;
  VekSurface* const slope = Notched{}.MakeSurface(
      model.factory, 2, [](double x, double notch, int row) { return VekMathPoint(x, 0.1 * x + notch, 40 * row); });
  int count = 0;
  for (const double angle : {0., VekPI}) {
    const std::unique_ptr<VekReflectCurve> op(
        VekCreateReflectCurve(model.factory, model.newest, slope, VekMathDirection(0, 1, 0), angle, VekSkillRunNow));
    for (; op->NextCurve(); ++count) EXPECT_NEAR(GetLength(op->GetPCurve()), 40, 1e-2);
  }
  EXPECT_EQ(count, 1);
}

// A wall that stands upright on its foot, which is its outline from above. In a few short patches it leans: there the
// outline runs up the wall, or there is none.
TEST(ReflectLines, LeaveABorderInShortPatches) {
  const TestModel m;
  const VekKnotVector along = MakeKnots(3, {0, 42, 43, 44, 45, 46, 100}), up = MakeKnots(2, {0, 10});
  constexpr double places[] = {0, 14, 28.3, 43, 44, 45, 63.7, 82, 100};
  for (const double lean : {0.5, -0.5, -0.02}) {
    VekMathGridOfPoints poles(9, 3);
    for (int i = 0; i < 9; ++i)  // (v - w)^2 / 20, in which w is the height of the outline
      for (int j = 0; j < 3; ++j) {
        const double w = i == 4 ? lean : 0;
        poles(i, j) = VekMathPoint(places[i], (w * w - 10 * j * w + (j == 2 ? 100 : 0)) / 20, 5 * j);
      }
    VekNurbsSurface* const wall = m.factory->CreateNurbsSurface(along, up, 0, poles, nullptr);
    const std::unique_ptr<VekReflectCurve> lines(
        VekCreateReflectCurve(m.factory, m.newest, wall, VekMathDirection(0, 0, 1), VekPIBY2, VekSkillRunNow));
    double length = 0, highest = 0;
    for (lines->BeginningCurve(); lines->NextCurve();) {
      const VekPCurve* const line = lines->GetPCurve();
      const VekCrvLimits limits = line->GetLimits();
      length += std::fabs(line->EvalPoint(limits.GetHigh())[0] - line->EvalPoint(limits.GetLow())[0]);
      for (int i = 0; i <= 1000; ++i)
        highest = std::max(
            highest,
            line->EvalPoint(line->CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), i / 1000.)))[2]);
    }
    EXPECT_NEAR(highest, lean > 0 ? lean * 2 / 3 : 0, 1e-3) << lean;
    EXPECT_NEAR(length, lean > 0 ? 100 : 96, 0.1) << lean;  // where it ends, the wall has hardly begun to lean
  }
}

// A wall between two bends is a silhouette as a whole. Its outlines inside the surface stand for it. So it is for the
// straight part of a hub, of which a file gives poles with four decimals.
TEST(ReflectLines, OutlineAWallBetweenBends) {
  const double x[] = {-10, 0, 0, 0, 0, 0, 10}, z[] = {0, 0, 10, 15, 20, 30, 30}, w = std::sqrt(0.5);
  for (const bool isHub : {false, true}) {
    TestModel model;
    const VekMathTransformation place(isHub ? 0.7 : 0, VekMathLine(VekMathPoint(), VekMathVector(1, 2, 3)));
    const VekKnotVector u = MakeKnots(2, {0, 20, 40, 60}, {2, 2}),
                        v = isHub ? MakeKnots(2, {0, 1, 2}, {2}) : MakeKnots(1, {0, 30});
    const double round[][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}};
    VekMathGridOfPoints poles(7, isHub ? 5 : 2);
    std::vector<double> weights;
    for (int j = 0; j < (isHub ? 5 : 2); ++j)
      for (int i = 0; i < 7; ++i) {
        const double radius = 40 + x[i];
        const VekMathPoint pole = isHub ? place * VekMathPoint(radius * round[j][0], radius * round[j][1], z[i])
                                        : VekMathPoint(x[i], 30 * j, z[i]);
        poles(i, j) = VekMathPoint(std::round(pole[0] * 1e4) / 1e4, std::round(pole[1] * 1e4) / 1e4,
                                   std::round(pole[2] * 1e4) / 1e4);
        weights.push_back(j % 2 && isHub ? w : 1);
      }
    VekSurface* const surface = model.factory->CreateNurbsSurface(u, v, isHub, poles, weights.data());
    const VekMathVector up = place * kUp;
    const std::unique_ptr<VekReflectCurve> op(
        VekCreateReflectCurve(model.factory, model.newest, surface, VekMathDirection(up), VekPIBY2, VekSkillRunNow));
    std::vector<double> heights;
    while (op->NextCurve()) {
      const VekPCurve* const line = op->GetPCurve();
      EXPECT_NEAR(GetLength(line), isHub ? VekPI * 40 : 30, 1e-3);
      heights.push_back((line->EvalPoint(line->GetStartLimit()) - VekMathPoint()) * up);
    }
    std::sort(heights.begin(), heights.end());
    ASSERT_EQ(heights.size(), 2u);
    EXPECT_NEAR(heights[0], 10, 1e-3);
    EXPECT_NEAR(heights[1], 20, 1e-3);
  }
}

// Three flat squares around a fourth that is bent: together they have six sides, beside a line in the bent one.
TEST(ReflectLines, OutlinePartsWithTheAngleEverywhere) {
  TestModel model;
  const VekKnotVector knots = MakeKnots(2, {0, 20, 40}, {2});
  VekMathGridOfPoints poles(5, 5);
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 5; ++j)
      poles(i, j) = VekMathPoint(10 * i, 10 * j, i == 3 && j > 2 ? 5 : 0);  // up and down again
  VekSurface* const surface = model.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  VekReflectCurveBaseCx2& op = *static_cast<VekReflectCurveBaseCx2*>(
      VekCreateReflectCurve(model.factory, model.newest, surface, VekMathDirection(1, 0, 0), VekPIBY2, VekSkillUnrun));
  const std::unique_ptr<VekReflectCurve> owner(&op);
  op.EnableSurfaceSolutions();
  op.Run();
  ASSERT_TRUE(op.IsSurfaceSolution());
  op.ComputeSurfaceSolutionBoundaries();
  ASSERT_EQ(op.GetNumberOfPCurves(), 1 + 6);
  ASSERT_TRUE(op.NextCurve());
  EXPECT_NEAR(op.GetPCurve()->EvalPoint(op.GetPCurve()->GetStartLimit())[0], 30, 1e-3);
  double length = 0;
  while (op.NextCurve()) {
    const VekPCurve* const side = op.GetPCurve();
    length += GetLength(side);
    const VekMathPoint a = side->EvalPoint(side->GetStartLimit()), b = side->EvalPoint(side->GetEndLimit());
    const VekMathVector left = kUp ^ (b - a);
    const VekMathPoint inside = a + 0.5 * (b - a) + left * (1 / left.Norm());
    EXPECT_TRUE(inside[0] > 0 && inside[1] > 0 && (inside[0] < 20 || inside[1] < 20));
    int ends[2];
    op.GetEndPointIndexes(ends[0], ends[1]);
    EXPECT_EQ(ends[0], 1);
    EXPECT_EQ(ends[1], 2);
  }
  EXPECT_NEAR(length, 160, 1e-6);

  VekCylindricalReflectCurveCx2 old(model.factory, nullptr, surface, VekMathDirection(1, 0, 0), VekPIBY2);
  old.EnableSurfaceSolutions();
  old.Run();
  EXPECT_FALSE(old.IsSurfaceSolution());
  EXPECT_GT(old.GetNumberOfPCurves(), 1);
}

// Where the curvature of a surface jumps, its silhouette has corners: pieces follow each other, with ends in common.
TEST(ReflectLines, FollowEachOtherAcrossCreases) {
  TestModel model;
  const VekKnotVector knots = MakeKnots(2, {0, 10, 20, 30, 40}, {1, 1, 1});
  const int n = knots.GetNumberOfControlPoints();
  VekMathGridOfPoints poles(n, n);
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < n; ++j) {
      const double x = i - 2.6 - 0.8 * std::sin(2. * j);
      poles(i, j) = VekMathPoint(10 * i, 10 * j, -2 * x * x);
    }
  VekSurface* const surface = model.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  const std::unique_ptr<VekReflectCurve> op(VekCreateReflectCurve(
      model.factory, model.newest, surface, VekMathDirection(VekMathVector(1, 0.4, 0)), VekPIBY2, VekSkillRunNow));
  ASSERT_GE(op->GetNumberOfPCurves(), 3);
  VekMathPoint former;
  for (int i = 1; op->NextCurve(); ++i) {
    const VekPCurve* const piece = op->GetPCurve();
    int ends[2];
    op->GetEndPointIndexes(ends[0], ends[1]);
    EXPECT_EQ(ends[0], i);
    EXPECT_EQ(ends[1], i + 1);
    EXPECT_TRUE(i == 1 || piece->EvalPoint(piece->GetStartLimit()).DistanceTo(former) < 1e-3);
    former = piece->EvalPoint(piece->GetEndLimit());
  }
}

// The tread of a tyre and its shoulders are one surface, as files give them: across the joints of its arcs, the speed
// of the parameter jumps. Lines have corners there, which no arc can smooth out, and few arcs in between.
TEST(ReflectLines, HaveFewArcsWhateverTheSpeedsOfParameters) {
  struct {
    double range, tread, shoulder, turn, start, lean;  // of the parameter; radii; where the tread ends; in degrees
  } const cases[] = {{1, 600, 15, 0.25, 400, 7}, {10, 900, 15, 0.2, 250, 4}};
  for (const auto& [range, tread, shoulder, turn, start, lean] : cases) {
    TestModel model;
    const double turns[] = {-1.4, -turn, turn, 1.4}, radii[] = {shoulder, tread, shoulder};
    std::vector<VekMathPoint> poles{VekMathPoint(start, 0, 0)};
    std::vector<double> weights{1};
    for (int i = 0; i < 3; ++i) {
      const double half = (turns[i + 1] - turns[i]) / 2, way = radii[i] * std::tan(half);
      for (const int k : {i, i + 1}) {  // along the tangents at both ends of the arc
        poles.push_back(poles.back() + VekMathVector(-std::sin(turns[k]), 0, std::cos(turns[k])) * way);
        weights.push_back(k == i ? std::cos(half) : 1);
      }
    }
    const double knots[] = {0, range / 3, 2 * range / 3, range};
    const int multiplicities[] = {3, 2, 2, 3};
    VekKnotVector along(2);
    along.SetNonUniformKnotVector(2, 4, knots, multiplicities);
    VekNurbsCurve* const profile = model.factory->CreateNurbsCurve(
        along, 1, VekMathSetOfPoints(poles.data(), static_cast<int>(poles.size())), weights.data());
    VekSurface* const tyre =
        model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
    const std::unique_ptr<VekReflectCurve> op(
        VekCreateReflectCurve(model.factory, model.newest, tyre, VekMathDirection(1, 0, 0),
                              VekPIBY2 - lean * VekDegreeToRadian, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPCurves(), 6) << range;
    while (op->NextCurve()) EXPECT_LE(op->GetPCurve()->GetNumberOfArcs(), 30) << range;
  }
}

// The ring around a saddle crosses the places where its curvature jumps. Only where the light changes its side, one
// line ends and the next one begins.
TEST(ReflectLines, AreAsManyAsTheSidesOfARing) {
  TestModel model;
  const VekKnotVector knots = MakeKnots(2, {0, 10, 20, 30, 40}, {1, 1, 1});
  constexpr double kPlaces[] = {-20, -15, -5, 5, 15, 20};
  VekMathGridOfPoints poles(6, 6);
  for (int i = 0; i < 6; ++i)
    for (int j = 0; j < 6; ++j) {
      const double x = kPlaces[i], y = kPlaces[j];
      poles(i, j) = VekMathPoint(x, y, (x * x - y * y) / 20 + 1e-4 * (x * x * x + y * y * y));
    }
  VekSurface* const surface = model.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  const std::unique_ptr<VekReflectCurve> op(VekCreateReflectCurve(
      model.factory, model.newest, surface, VekMathDirection(0, 0, 1), VekPI / 6, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfPCurves(), 4);
}

// From ahead, the flat bottom of a ship and its middle, where all frames are alike, are seen edge-on. The lines
// surround them, however the ship stands.
TEST(ReflectLines, SurroundTheMiddleOfAShip) {
  const double widths[] = {0.5, 0.8, 1, 1, 1, 1, 0.8, 0.5};
  const double frame[][3] = {{0, 0, 1},       {3000, 0, 1},    {6000, 0, 1},   {8000, 0, std::sqrt(0.5)},
                             {8000, 2000, 1}, {8000, 4000, 1}, {8000, 8000, 1}};  // across, up, weight
  for (const double turn : {0., 0.7}) {
    TestModel model;
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(), VekMathVector(1, 2, 3)));
    VekMathGridOfPoints poles(8, 7);
    double weights[56];
    for (int i = 0; i < 8; ++i)
      for (int j = 0; j < 7; ++j) {
        poles(i, j) = place * VekMathPoint(10000 * i, widths[i] * frame[j][0], frame[j][1]);
        weights[8 * j + i] = frame[j][2];
      }
    VekSurface* const side = model.factory->CreateNurbsSurface(MakeKnots(3, {0, 1, 2, 3, 4, 5}),
                                                               MakeKnots(2, {0, 1, 2, 3}, {2, 2}), 1, poles, weights);
    const std::unique_ptr<VekReflectCurve> op(VekCreateReflectCurve(
        model.factory, model.newest, side, VekMathDirection(place * VekMathVector(1, 0, 0)), VekPIBY2, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPCurves(), 4) << turn;
  }
}

TEST(ReflectLines, KeepApartBesideACrossing) {
  for (const double scale : {1e-3, 1., 1e3}) {  // silhouettes of the ring cross where these lines pass each other
    TestModel model(scale);
    VekSurface* const ring = model.factory->CreateTorus(VekMathAxis(), 20 * scale, 0, Vek2PI, 10 * scale, 0, Vek2PI);
    const std::unique_ptr<VekReflectCurve> op(VekCreateReflectCurve(
        model.factory, model.newest, ring, VekMathDirection(1, 0, 0), VekPIBY2 - 1e-3, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPCurves(), 8) << scale;
  }
}

// The two silhouettes of a cylinder: the light passes them from opposite sides of the same tangent.
// In the parameters of this surface the line turns by 7 degrees where tangents hardly do.
TEST(ReflectLines, KeepToTheAngleInCorners) {
  TestModel model;
  RandomSurfaces random(model.factory, 655);
  VekSurface* const surface = random.Make("turned NURBS");
  const Light light{nullptr, VekMathDirection(random.Direction()), VekPIBY2};
  const std::unique_ptr<VekReflectCurve> op = light.Run(model, surface);
  double worst = 0;
  while (op->NextCurve()) {
    const VekPCurve* const line = op->GetPCurve();
    for (int i = 0; i <= 1000; ++i) {
      VekCrvParam at;
      VekSurParam place;
      double error;
      at.SetParam(i / 1000., line->GetLimits());
      line->GetSurParam(at, place);
      if (light.Eval(surface, place.GetParamU(), place.GetParamV(), error)) worst = std::max(worst, std::fabs(error));
    }
  }
  EXPECT_LT(worst, 0.1);  // the normal leaps a little there
}

// A quarter of the knob on a lid. At the top its border is not quite a point: there the surface has a tiny fold.
TEST(ReflectLines, DoNotLeapFromATinyFold) {
  TestModel model;
  constexpr double kRounds[4][2] = {{1, 0}, {1, -0.56}, {0.56, -1}, {0, -1}};
  constexpr double kTop[4][2] = {{0, 0}, {0, -0.08}, {0.08, 0}, {0, 0}};
  constexpr double kRadii[] = {0, 32, 0, 8}, kHeights[] = {126, 126, 114, 108};
  VekMathGridOfPoints poles(4, 4);
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 4; ++j) {
      const double* const round = j == 0 ? kTop[i] : kRounds[i];
      const double radius = j == 0 ? 1 : kRadii[j];
      poles(i, j) = VekMathPoint(radius * round[0], radius * round[1], kHeights[j]);
    }
  VekSurface* const knob =
      model.factory->CreateNurbsSurface(MakeKnots(3, {0, 1}), MakeKnots(3, {0, 1}), 0, poles, nullptr);
  for (const VekMathDirection& view : {VekMathDirection(-0.216, 0.564, 0.797), VekMathDirection(0.273, 0.596, 0.755),
                                       VekMathDirection(0.455, -0.094, -0.885), VekMathDirection(0.54, 0.024, 0.841)}) {
    const Light light{nullptr, view, VekPIBY2};
    const std::unique_ptr<VekReflectCurve> op = light.Run(model, knob);
    EXPECT_GT(op->GetNumberOfPCurves(), 0);
    while (op->NextCurve()) {
      const VekPCurve* const line = op->GetPCurve();
      constexpr double kFold = 0.2;
      if (GetLength(line) < kFold) continue;
      for (int i = 0; i <= 20; ++i) {
        VekCrvParam at;
        VekSurParam place;
        double error = HUGE_VAL;
        at.SetParam(i / 20., line->GetLimits()), line->GetSurParam(at, place);
        EXPECT_TRUE(light.Eval(knob, place.GetParamU(), place.GetParamV(), error));
        EXPECT_NEAR(error, 0, 1e-3);
      }
    }
  }
}

TEST(ReflectLines, TellTheSideOfTheLight) {
  TestModel model;
  VekSurface* const cylinder = model.factory->CreateCylinder(kAxis, 10, 0, 50, 0, Vek2PI);
  VekSurface* const insideOut =  // its normals point the other way
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
          ->CreateOffsetSurface(-13, cylinder, cylinder->GetLimits());
  const VekMathDirection light(VekMathVector(0, 1, 0));
  for (const VekSurface* surface : {cylinder, insideOut}) {
    const std::unique_ptr<VekReflectCurve> op(
        VekCreateReflectCurve(model.factory, model.newest, surface, light, VekPIBY2, VekSkillRunNow));
    EXPECT_EQ(op->GetSignatureOn(), VekReflectCurveSignNone);
    int count = 0;
    for (; op->NextCurve(); ++count) {
      const VekPCurve* const curve = op->GetPCurve();
      const VekCrvParam start = curve->GetLimits().GetLow();
      VekSurParam on;
      VekMathVector2D along;
      VekMathVector normal, right;
      curve->EvalUV(start, VekCrvEvalCommand::EvalUpToFirstDerivative, &on, &along);
      ASSERT_TRUE(surface->EvalNormal(on, normal));
      const double side = (curve->EvalFirstDeriv(start) ^ normal) * light;
      EXPECT_EQ(op->GetSignatureOn(), side > 0 ? VekReflectCurveSignPositive : VekReflectCurveSignNegative);
      surface->EvalNormal(surface->CreateParam(on.GetParamU() + along[1], on.GetParamV() - along[0]), right);
      EXPECT_EQ(op->GetIntrinsicSignatureOn(), right * light > 0 ? 1 : -1);
      int ends[2];
      op->GetEndPointIndexes(ends[0], ends[1]);
      EXPECT_EQ(ends[0], 2 * count + 1);
      EXPECT_EQ(ends[1], 2 * count + 2);
    }
    EXPECT_EQ(count, 2 + 1);  // one lies on the seam
  }
}

// Closed lines that begin where the light changes its side, and lines that end on a crease or fold.
TEST(ReflectLines, HaveTheLightOnOneSide) {
  TestModel model;
  const struct {
    VekSurface* surface;
    VekMathDirection light;
    double angle;
  } cases[] = {{model.factory->CreateTorus(VekMathAxis(), 20, 0, Vek2PI, 10, 0, Vek2PI), {1, 0, 0}, VekPI / 6},
               // It changes its side, and changes back, between two places of a track.
               {RandomSurfaces(model.factory, 1).Make("long NURBS"), {1, 0.3, 0.2}, VekPI / 4},
               // It changes its side three times in a row, twice by little.
               {RandomSurfaces(model.factory, 370).Make("long NURBS"), {2, 0, 1}, 1.3}};
  for (const auto& [surface, light, angle] : cases) {
    const std::unique_ptr<VekReflectCurve> op(
        VekCreateReflectCurve(model.factory, model.newest, surface, light, angle, VekSkillRunNow));
    EXPECT_GT(op->GetNumberOfPCurves(), 0);
    while (op->NextCurve()) {
      const VekPCurve* const curve = op->GetPCurve();
      const VekCrvLimits limits = curve->GetLimits();
      const bool isClosed = curve->EvalPoint(limits.GetLow()).DistanceTo(curve->EvalPoint(limits.GetHigh())) < 1e-3;
      constexpr int kParts = 200;
      for (int i = 0; i <= kParts; ++i) {
        const VekCrvParam at =
            curve->CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), i / double{kParts}));
        VekSurParam on;
        VekMathVector normal, along = curve->EvalFirstDeriv(at);
        curve->GetSurParam(at, on), surface->EvalNormal(on, normal), along.Normalize();
        const double side = (along ^ normal) * light;
        EXPECT_GT(op->GetSignatureOn() == VekReflectCurveSignPositive ? side : -side, -3e-3);
        const bool isEnd = (i == 0 || i == kParts) && !isClosed && surface->GetLimits().IsContaining(on, -1e-3);
        EXPECT_TRUE(!isEnd || std::fabs(side) < 1e-5) << side;  // there it changes
      }
    }
  }
  Tally tally;
  Compare("pointed NURBS", 28, false, tally), Compare("offset NURBS", 12, false, tally);
  EXPECT_EQ(tally.wrong, 0);
}

TEST(ReflectLines, AreSeenOnFoldedOffsets) {
  Tally tally;
  for (const unsigned seed : {5, 22, 40, 66}) {
    TestModel model;
    RandomSurfaces surfaces(model.factory, seed);
    VekSurface* const surface = surfaces.Make("offset NURBS");
    const Light light{model.factory->CreateCartesianPoint(surfaces.Point(3)), {}, surfaces.Number(0.2, 2.9)};
    EXPECT_NO_THROW(Compare(model, surface, light, std::to_string(seed), tally));
  }
  EXPECT_EQ(tally.missed, 0);
  EXPECT_EQ(tally.wrong, 0);
}

// There the normal leaps to the other side, also for a short way between two places of a march.
TEST(ReflectLines, GoOnBehindFoldsOfOffsets) {
  Tally tally;
  for (const unsigned seed : {21, 271}) {
    TestModel model;
    RandomSurfaces surfaces(model.factory, seed);
    VekSurface* const surface = surfaces.Make("offset NURBS");
    const Light seen{model.factory->CreateCartesianPoint(surfaces.Point(3)), {}, VekPIBY2},
        parallel{nullptr, VekMathDirection(surfaces.Direction()), VekPIBY2};
    for (const Light& light : {seen, parallel}) Compare(model, surface, light, std::to_string(seed), tally);
  }
  EXPECT_EQ(tally.missed, 0);
  EXPECT_EQ(tally.wrong, 0);
}

// A cylinder lit from the side has two lines along its axis. One lies on the boundary of a face, as far as that goes.
TEST(ReflectLines, TellWhetherTheyAreTheBoundary) {
  TestModel model;
  VekSurface* cylinder = model.factory->CreateCylinder(VekMathAxis(), 10, 0, 50, 0.1, 6);
  VekReflectCurveBaseCx2& op = *static_cast<VekReflectCurveBaseCx2*>(
      VekCreateReflectCurve(model.factory, model.newest, cylinder, VekMathDirection(1, 0, 0), VekPIBY2, VekSkillUnrun));
  const std::unique_ptr<VekReflectCurve> owner(&op);
  op.EnableBorderSolutionFilter();
  op.Run();
  ASSERT_EQ(op.GetNumberOfPCurves(), 2);
  op.BeginningCurve(), op.NextCurve();
  VekPCurve* const first = op.GetPCurve();
  const VekCrvLimits all = first->GetLimits();
  VekListPtrVekPCurve curves;
  curves.Append(first);
  for (const double share : {1., 0.9}) {
    VekMathSetOfPointsND polyline(3);
    for (const double t : {all.GetLowParam(), std::lerp(all.GetLowParam(), all.GetHighParam(), share)}) {
      const double point[3] = {0, 0, t};
      polyline.AddPoint(point);
    }
    VekListPtrVekMathSetOfPointsND polylines;
    polylines.Append(&polyline);
    op.SetBoundaryPCurves(curves);
    op.BeginningCurve(), op.NextCurve();
    EXPECT_FALSE(op.IsBorderSolution());
    op.SetBoundaryPolylines(polylines);
    EXPECT_EQ(op.IsBorderSolution(), share == 1);
    op.NextCurve();
    EXPECT_FALSE(op.IsBorderSolution());
  }
}

// Without configuration, and within limits that leave out one of the two lines of a cylinder.
TEST(ReflectLines, AreFoundThroughTheOlderInterface) {
  TestModel model;
  VekSurface* const cylinder = model.factory->CreateCylinder(kAxis, 10, 0, 50, 0.1, 6);
  const VekMathDirection light(1, 0, 0);
  const std::unique_ptr<VekReflectCurve> op(
      CreateReflectCurve(model.factory, cylinder, light, VekPIBY2, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfPCurves(), 2);
  const VekSurLimits limits(cylinder->CreateParam(1, 10), cylinder->CreateParam(10 * VekPI, 30), 1);
  op->SetLimits(&limits);
  op->EnableBorderSolutionFilter();
  EXPECT_EQ(op->Run(), 0);
  ASSERT_EQ(op->GetNumberOfPCurves(), 1);
  ASSERT_TRUE(op->NextCurve());
  const VekPCurve* const line = op->GetPCurve();
  EXPECT_NEAR(line->EvalPoint(line->GetStartLimit())[1], 30, 1e-6);
  EXPECT_NEAR(GetLength(line), 20, 1e-6);
  EXPECT_NE(op->GetSignatureOn(), VekReflectCurveSignNone);
  EXPECT_EQ(op->GetIntrinsicSignatureOn(), 0);
  EXPECT_FALSE(op->NextCurve());
  EXPECT_FALSE(op->NextSurface());

  VekReflectCurveCx2 whole(model.factory, model.newest, cylinder, VekMathDirection(0, 0, 1), VekPIBY2);
  whole.Run();
  EXPECT_EQ(whole.GetNumberOfPCurves(), 0);
  EXPECT_TRUE(whole.NextSurface());
  EXPECT_FALSE(whole.NextSurface());
  EXPECT_EQ(whole.GetSoftwareConfiguration(), model.newest);
}

// An edge around a cylinder, lit from the side: the normal turns as the parameter does.
TEST(ReflectLines, CrossEdges) {
  TestModel model;
  VekGeoFactory* const f = model.factory;
  VekSurface* const cylinder = f->CreateCylinder(kAxis, 10, 0, 50, 0, Vek2PI);
  VekPCurve* const circle = f->CreatePLine(cylinder->CreateParam(0, 20), cylinder->CreateParam(60, 20), cylinder);
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(f)->CreateSimCurve(static_cast<VekCurve*>(circle));
  const double third = 10 * VekPI / 3;
  struct Case {
    double from, to, angle;
    std::vector<double> expected;
  };
  const Case cases[] = {
      {1, 59, VekPI / 3, {third, 5 * third}},
      {59, 1, VekPI / 3, {5 * third, third}},
      {third, 50, VekPI / 3, {third}},  // at the first point itself
      {1, 59, VekPI, {3 * third}},      // the normal only touches that angle
      {20, 40, VekPI / 3, {}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << c.from << " " << c.to << " " << c.angle);
    const auto at = [&](double u) { return f->CreatePointOnEdgeCurve(circle, circle->CreateParam(u), edge); };
    VekReflectCurveInit op(f, model.newest, edge, at(c.from), at(c.to), cylinder, VekMathDirection(1, 0, 0), c.angle);
    EXPECT_EQ(op.Run(), 0);
    EXPECT_EQ(op.GetPointOnEdgeCurve(), nullptr);
    ASSERT_EQ(op.GetNumberOfPoints(), static_cast<int>(c.expected.size()));
    for (const double u : c.expected) {
      ASSERT_TRUE(op.NextPoint());
      VekCrvParam param;
      ASSERT_TRUE(op.GetPointOnEdgeCurve()->GetParam(circle, param));
      EXPECT_NEAR(param.GetParam(), u, 1e-3);
    }
    EXPECT_FALSE(op.NextPoint());
  }

  const VekMathFunctionXY* xyz[3];
  cylinder->GetEquation(xyz[0], xyz[1], xyz[2]);
  VekMathNormal normal(VekGetDefaultTolerance());
  normal.SetEquations(xyz);
  const std::unique_ptr<VekMathFunctionXY> equation(
      VekEquationNormalToSurface(model.newest, &normal, VekMathDirection(1, 0, 0)).Duplicate());
  EXPECT_NEAR(equation->Eval(third, 20), 0.5, 1e-12);
}

TEST(ReflectLines, StartWhereTheyAreTold) {
  TestModel model;
  VekSurface* const cylinder = model.factory->CreateCylinder(kAxis, 10, 0, 50, 0.1, 6);
  VekMathSetOfPointsND starts(2);
  const double near[2] = {5 * VekPI + 0.5, 20};
  starts.AddPoint(near);
  const std::unique_ptr<VekReflectCurve> op(VekCreateSweepCharacteristicCurve(
      model.factory, model.newest, cylinder, VekMathVector(1, 0, 0), VekMathVector(), starts, VekSkillRunNow));
  ASSERT_EQ(op->GetNumberOfPCurves(), 1);
  op->NextCurve();
  const VekPCurve* const line = op->GetPCurve();
  EXPECT_NEAR(line->EvalPoint(line->GetStartLimit())[1], 30, 1e-6);

  // On an imported pipe they count in its own parameters, by which a turn has the length 4.
  const double besideQuarter[2] = {1.1, 0.5};
  starts.Reset(), starts.AddPoint(besideQuarter);
  const std::unique_ptr<VekReflectCurve> imported(
      VekCreateSweepCharacteristicCurve(model.factory, model.newest, Import(model.factory, {}, MakePipe(10, 0, 50)),
                                        VekMathVector(1, 0, 0), VekMathVector(), starts, VekSkillRunNow));
  ASSERT_EQ(imported->GetNumberOfPCurves(), 1);
  imported->NextCurve();
  const VekPCurve* const quarter = imported->GetPCurve();
  EXPECT_NEAR(quarter->EvalPoint(quarter->GetStartLimit())[1], 10, 1e-3);
}

// Both profiles of the hill are parabolas, one with a bend of its curvature. There the line has a corner.
TEST(ReflectLines, GoOnBehindCreasesFromAGivenStart) {
  TestModel model;
  const double x[] = {0, 2.5, 7.5, 10}, rise[] = {0, 0, 25, 75}, y[] = {0, 10, 20}, lift[] = {0, 0, 200};
  VekMathGridOfPoints poles(4, 3);
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 3; ++j) poles(i, j) = VekMathPoint(x[i], y[j], rise[i] + lift[j]);
  VekSurface* const hill =
      model.factory->CreateNurbsSurface(MakeKnots(2, {0, 5, 10}), MakeKnots(2, {0, 20}), 0, poles, nullptr);
  for (const double u : {1., 9.}) {
    const double start[2] = {u, u < 5 ? 20 - u : 15 - 3 * (u - 5)};
    VekMathSetOfPointsND starts(2);
    starts.AddPoint(start);
    const std::unique_ptr<VekReflectCurve> op(VekCreateSweepCharacteristicCurve(
        model.factory, model.newest, hill, VekMathVector(1, 1, 20), VekMathVector(), starts, VekSkillRunNow));
    double length = 0;  // in the plan
    while (op->NextCurve()) {
      VekSurParam ends[2];
      const VekPCurve* const line = op->GetPCurve();
      line->GetSurParam(line->GetStartLimit(), ends[0]), line->GetSurParam(line->GetEndLimit(), ends[1]);
      length += ends[0].DistanceTo(ends[1]);
    }
    EXPECT_NEAR(length, 5 * std::sqrt(2) + 5 * std::sqrt(10), 1e-3) << u;
  }
}

// An upright border, and the ridge of a roof, that lean aside in some patches.
TEST(ReflectLines, LeaveABorderAndARidgeWhereThoseTurnAside) {
  const struct {
    bool isRidge;
    double place, width;
  } cases[] = {{false, 43.3, 0.9}, {true, 43.3, 0.9}, {true, 48.6, 0.9}, {true, 49.9, 0.9}, {true, 15, 60}};
  for (const auto& [isRidge, place, width] : cases) {
    TestModel model;
    const Notched notched{.place = place, .width = width, .isSmooth = true};
    const VekSurface* const surface =
        notched.MakeSurface(model.factory, 3, [&, isRidge = isRidge](double x, double notch, int row) {
          if (isRidge) return VekMathPoint(x, 10 * (row - 1), row == 1 ? 5 : (row - 1) * notch);
          return VekMathPoint(x, row == 2 ? 20 : row == 1 ? -notch : 0, 10 * row);
        });
    const Light light{nullptr, VekMathDirection(0, 0, 1), isRidge ? 0 : VekPIBY2};
    const std::unique_ptr<VekReflectCurve> op = light.Run(model, const_cast<VekSurface*>(surface));
    double length = 0;
    while (op->NextCurve()) length += light.Follow(surface, *op->GetPCurve());
    EXPECT_NEAR(length, isRidge ? 100 - width : 100, 0.1) << place;
  }
}

// Equal poles make the floor of a valley so flat that the angle reaches the wanted one, or passes it, without a slope.
TEST(ReflectLines, RunAlongTheFlatFloorOfAValley) {
  const std::vector<double> cubic = {30, 10, 0, 0, 0, 10, 30}, quartic = {30, 10, 0, 0, 0, 0, 10, 30};
  const struct {
    int degree;
    std::vector<double> heights;
    VekMathDirection light;
    double angle;
  } cases[] = {{3, cubic, {1, 0, 0}, VekPIBY2},
               {3, cubic, {0, 1, 1}, VekPI / 4},
               {4, quartic, {1, 0, 0}, VekPIBY2},
               {4, quartic, {0, 1, 1}, VekPI / 4}};
  for (const auto& [degree, z, light, angle] : cases) {
    TestModel model;
    const int rows = static_cast<int>(z.size());
    VekMathGridOfPoints poles(rows, 2);
    for (int i = 0; i < rows; ++i)
      for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(10 * i, 50 * j, z[static_cast<size_t>(i)]);
    VekSurface* const valley = model.factory->CreateNurbsSurface(MakeKnots(degree, {0, 15, 30, 45, 60}),
                                                                 MakeKnots(1, {0, 50}), 0, poles, nullptr);
    const std::unique_ptr<VekReflectCurve> lines(
        VekCreateReflectCurve(model.factory, model.newest, valley, light, angle, VekSkillRunNow));
    ASSERT_EQ(lines->GetNumberOfPCurves(), 1) << degree << " " << angle;
    lines->NextCurve();
    EXPECT_NEAR(GetLength(lines->GetPCurve()), 50, 1e-3);
  }
}

// The first half of the floor is so flat that no march finds the line there. It was left out with the other half.
TEST(ReflectLines, GoOnWhereTheFloorOfAValleyGetsFlat) {
  TestModel model;
  constexpr double kFlat[] = {1, -1, 1, -1, 1}, kRound[] = {1, 0, -1. / 3, 0, 1};
  VekMathGridOfPoints poles(7, 5);
  for (int i = 0; i < 7; ++i)
    for (int j = 0; j < 5; ++j) poles(i, j) = VekMathPoint(10 * i / 3., 2.5 * j, kFlat[j] + (i > 3 ? kRound[j] : 0));
  VekSurface* const valley =
      model.factory->CreateNurbsSurface(MakeKnots(3, {0, 10, 20}, {3}), MakeKnots(4, {0, 10}), 0, poles, nullptr);
  const std::unique_ptr<VekReflectCurve> lines(
      VekCreateReflectCurve(model.factory, model.newest, valley, VekMathDirection(0, 1, 0), VekPIBY2, VekSkillRunNow));
  ASSERT_EQ(lines->GetNumberOfPCurves(), 1);
  lines->NextCurve();
  EXPECT_NEAR(GetLength(lines->GetPCurve()), 20, 1e-3);
}

// A slope ends level at the foot of a steeper one. From degree 3 on, no march finds its end.
TEST(ReflectLines, RunAlongTheLevelEndOfASlope) {
  for (const int degree : {2, 3, 4}) {
    TestModel model;
    VekMathGridOfPoints poles(2, 2 * degree + 1);
    for (int i = 0; i < 2; ++i)
      for (int j = 0; j <= 2 * degree; ++j) poles(i, j) = VekMathPoint(20 * i, j, j == 0 ? 5 : std::max(j - degree, 0));
    VekSurface* const slopes = model.factory->CreateNurbsSurface(
        MakeKnots(1, {0, 20}), MakeKnots(degree, {0, 10, 20}, {degree}), 0, poles, nullptr);
    const std::unique_ptr<VekReflectCurve> lines(VekCreateReflectCurve(
        model.factory, model.newest, slopes, VekMathDirection(0, 1, 0), VekPIBY2, VekSkillRunNow));
    ASSERT_EQ(lines->GetNumberOfPCurves(), 1) << degree;
    lines->NextCurve();
    EXPECT_NEAR(GetLength(lines->GetPCurve()), 20, 1e-3);
  }
}

// A crest and a floor half a millimetre from each other are two lines.
TEST(ReflectLines, RunAlongNeighbouringRidges) {
  const TestModel model;
  constexpr double kHeights[] = {3, 0, 3, 1, 0};
  VekMathGridOfPoints poles(2, 5);
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 5; ++j) poles(i, j) = VekMathPoint(40 * i, 10 * j, kHeights[j]);
  VekSurface* const sheet =
      model.factory->CreateNurbsSurface(MakeKnots(1, {0, 40}), MakeKnots(4, {0, 10}), 0, poles, nullptr);
  const std::unique_ptr<VekReflectCurve> lines(
      VekCreateReflectCurve(model.factory, model.newest, sheet, VekMathDirection(0, 0, 1), 0, VekSkillRunNow));
  EXPECT_EQ(lines->GetNumberOfPCurves(), 2);
}

// A trough whose sides rise with the fourth or sixth power, alone: the angle passes the wanted one without a slope.
TEST(ReflectLines, RunAlongTheFloorOfAFlatTrough) {
  for (const int degree : {4, 6})
    for (const double width : {5, 20, 100}) {
      TestModel model;
      VekMathGridOfPoints poles(2, degree + 1);
      for (int i = 0; i < 2; ++i)
        for (int j = 0; j <= degree; ++j) poles(i, j) = VekMathPoint(20 * i, width * j / degree, j % 2 ? -1 : 1);
      VekSurface* const trough =
          model.factory->CreateNurbsSurface(MakeKnots(1, {0, 20}), MakeKnots(degree, {0, width}), 0, poles, nullptr);
      const std::unique_ptr<VekReflectCurve> lines(VekCreateReflectCurve(
          model.factory, model.newest, trough, VekMathDirection(0, 1, 0), VekPIBY2, VekSkillRunNow));
      ASSERT_EQ(lines->GetNumberOfPCurves(), 1) << degree << " " << width;
      lines->NextCurve();
      EXPECT_NEAR(GetLength(lines->GetPCurve()), 20, 1e-3);
    }
}

// A rounding reaches the angle just at a corner, behind which the sheet has another one. Rounding decided whether the
// line was looked for on the wrong side of the corner.
TEST(ReflectLines, RunAlongACornerWhereARoundingEnds) {
  const struct {
    int degree;
    std::vector<std::array<double, 2>> profile;
    VekMathDirection light;
    double angle;
  } cases[] = {{2, {{0, 0}, {40, -10}, {50, -20}, {60, -20}, {90, -20}}, {0, 0, 1}, VekPI / 4},
               {2, {{0, 0}, {10, -20}, {40, -20}, {60, 10}, {70, 10}}, {1, 0, 0}, VekPIBY2},
               {3, {{0, 0}, {20, 0}, {30, 20}, {70, 20}, {80, 10}, {110, 0}, {120, 0}}, {1, 0, 0}, VekPIBY2}};
  for (const auto& [degree, profile, light, angle] : cases) {
    TestModel model;
    const int rows = static_cast<int>(profile.size());
    VekMathGridOfPoints poles(rows, 2);
    for (int i = 0; i < rows; ++i)
      for (int j = 0; j < 2; ++j) {
        const auto& [x, z] = profile[static_cast<size_t>(i)];
        poles(i, j) = VekMathPoint(x, 50 * j, z);
      }
    const double corner = 40 * degree;
    VekSurface* const sheet = model.factory->CreateNurbsSurface(MakeKnots(degree, {0, corner, 2 * corner}, {degree}),
                                                                MakeKnots(1, {0, 50}), 0, poles, nullptr);
    const std::unique_ptr<VekReflectCurve> lines(
        VekCreateReflectCurve(model.factory, model.newest, sheet, light, angle, VekSkillRunNow));
    int count = 0;
    while (lines->NextCurve()) {
      const VekPCurve* const line = lines->GetPCurve();
      VekSurParam at;
      line->GetSurParam(line->GetLimits().GetLow(), at);
      count += std::fabs(at.GetParamU() - corner) < 1e-3 && std::fabs(GetLength(line) - 50) < 1e-3;
    }
    EXPECT_EQ(count, 1) << degree << " " << angle;
  }
}

// A fillet that is larger than its bend folds back along a sharp edge, where the normal turns about within a hair. From
// beside the edge, no search found it: it was told once more for most places from which it was followed.
// Where the edge bends less, such marches end early, and shared up to two thirds of it. Along others the line leapt to
// the second one and back, and there was none along straight ones.
TEST(ReflectLines, AreToldOnceAlongAFold) {
  const struct {
    double bend;
    int along, across;  // places
    VekMathDirection light;
    double length;  // light from aside has a second line
  } cases[] = {{2, 16, 16, {0, 0, 1}, 20},  {0.5, 16, 16, {0, 0, 1}, 20}, {1.75, 16, 8, {0, 1, 1}, 40},
               {1.5, 8, 16, {0, 2, 1}, 40}, {2, 8, 11, {0, 1, 1}, 40},    {0, 16, 16, {0, 1, 1}, 40},
               {0, 16, 17, {0, 1, 1}, 40}};
  for (const auto& [bend, along, across, light, expected] : cases) {
    TestModel model;
    VekSurface* const folded = MakeSplineSurface(
        model.factory,
        [bend = bend](double u, double v) {
          const double w = 4 * v - 1 - bend * u * u;  // from the edge, which is straight in space
          return VekMathPoint(20 * u, w * w, w * w * w);
        },
        20, 4, along, across);
    const std::unique_ptr<VekReflectCurve> op = Light{nullptr, light, VekPIBY2}.Run(model, folded);
    double length = 0;
    while (op->NextCurve()) {
      const VekPCurve* const line = op->GetPCurve();
      ASSERT_TRUE(line) << bend;
      length += GetLength(line);
    }
    EXPECT_NEAR(length, expected, 0.02) << bend << ", " << along << " x " << across;
  }
}

// The silhouette of a tapered step runs almost along its length, where the angle hardly changes. In a small model, it
// was told up to seven times, a little aside each time.
TEST(ReflectLines, AreToldOnceAlongATaperedStep) {
  constexpr double s = 1e-3, kAcross[] = {0, 2.5, 5, 7.5, 12.5, 15, 17.5, 20};
  for (const double height : {4, 10}) {
    TestModel model(s);
    VekMathGridOfPoints poles(8, 4);
    for (int i = 0; i < 8; ++i)
      for (int j = 0; j < 4; ++j) {
        const double taper = 0.03 * j;
        poles(i, j) = VekMathPoint(s * kAcross[i] * (1 - taper), s * 20 * j, i < 4 ? 0 : s * height * (1 + taper));
      }
    VekSurface* const step = model.factory->CreateNurbsSurface(
        MakeKnots(4, {0, 10 * s, 20 * s}, {3}), MakeKnots(1, {0, 20 * s, 40 * s, 60 * s}), 0, poles, nullptr);
    const std::unique_ptr<VekReflectCurve> lines(
        VekCreateReflectCurve(model.factory, model.newest, step, VekMathDirection(0, 1, 0), 1.5708, VekSkillRunNow));
    EXPECT_EQ(lines->GetNumberOfPCurves(), 1) << height;
  }
}

// Slopes that end level on a straight or bent line, and go on behind it, or turn back: whichever way it runs across the
// patches.
TEST(ReflectLines, RunAlongObliqueRidges) {
  constexpr double kSize = 40, kBent = 0.2;
  const struct {
    bool isBent;
    int power;
    VekMathDirection light;
    double angle;
  } cases[] = {{false, 3, {1, 0, 0}, VekPIBY2},
               {false, 2, {0, 0, 1}, 0},
               {false, 3, {0, 0, 1}, 0},
               {true, 3, {1, 1, 0}, VekPIBY2},
               {true, 2, {0, 0, 1}, 0}};
  double bent = 0;  // the length of a hyperbola
  for (int i = 0; i < 1000; ++i) {
    const double from = std::lerp(kBent, 1, i / 1000.), to = std::lerp(kBent, 1, (i + 1) / 1000.);
    bent += kSize * std::hypot(to - from, kBent / to - kBent / from);
  }
  for (const int poles : {4, 9})
    for (const auto& [isBent, power, light, angle] : cases) {
      TestModel model;
      VekSurface* const slopes = MakeSplineSurface(
          model.factory,
          [&, isBent = isBent, power = power](double u, double v) {
            return VekMathPoint(kSize * u, kSize * v, 10 * std::pow(isBent ? u * v - kBent : u + v - 1, power));
          },
          kSize, kSize, poles, poles);
      const std::unique_ptr<VekReflectCurve> lines = Light{nullptr, light, angle}.Run(model, slopes);
      ASSERT_EQ(lines->GetNumberOfPCurves(), 1) << poles << " " << isBent << power << " " << angle;
      lines->NextCurve();
      const VekPCurve* const line = lines->GetPCurve();
      EXPECT_NEAR(GetLength(line), isBent ? bent : kSize * std::sqrt(2), 1e-3);
      for (const double share : {0., 0.123, 0.456, 0.789, 1.}) {
        VekCrvParam at;
        at.SetParam(share, line->GetLimits());
        const VekMathPoint place = line->EvalPoint(at);
        const double u = place[0] / kSize, v = place[1] / kSize;
        EXPECT_NEAR(isBent ? u * v - kBent : u + v - 1, 0, 1e-5);
      }
    }
}

// A groove as flat as a fourth power has places around its floor from which a march finds more of it, by chance.
TEST(ReflectLines, AreNoScrapsOfAnObliqueRidge) {
  constexpr int kDegree = 4;
  constexpr double kHalf = 20;
  const auto choose = [](int n, int k) {
    double ways = k >= 0 && k <= n;
    for (int i = 0; i < k && ways > 0; ++i) ways = ways * (n - i) / (i + 1);
    return ways;
  };
  // Pole i of the power m of a line that goes from `from` to `to`.
  const auto getPole = [&](int i, int m, double from, double to) {
    double sum = 0;
    for (int k = 0; k <= m; ++k)
      sum += choose(i, k) * choose(kDegree - i, m - k) / choose(kDegree, m) * std::pow(to, k) * std::pow(from, m - k);
    return sum;
  };
  for (const int beside : {0, 6, 9}) {
    TestModel model;
    VekMathGridOfPoints poles(kDegree + 1, kDegree + 1);  // of z = 0.0002 (x + y - beside)^4
    for (int i = 0; i <= kDegree; ++i)
      for (int j = 0; j <= kDegree; ++j) {
        double z = 0;
        for (int m = 0; m <= kDegree; ++m)
          z += choose(kDegree, m) * getPole(i, m, -kHalf - beside, kHalf - beside) *
               getPole(j, kDegree - m, -kHalf, kHalf);
        poles(i, j) = VekMathPoint(kHalf * (0.5 * i - 1), kHalf * (0.5 * j - 1), 2e-4 * z);
      }
    const VekKnotVector knots = MakeKnots(kDegree, {0, 2 * kHalf});
    VekSurface* const groove = model.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
    const std::unique_ptr<VekReflectCurve> op = Light{nullptr, VekMathDirection(1, 0, 0), VekPIBY2}.Run(model, groove);
    ASSERT_EQ(op->GetNumberOfPCurves(), 1) << beside;
    op->NextCurve();
    EXPECT_NEAR(GetLength(op->GetPCurve()), std::sqrt(2) * (2 * kHalf - beside), 1e-3);
  }
}

// Surfaces through measured places reach the angle along a crest but for a hair: here within the tolerance, and there
// not. A round crest was told in scraps of half its length.
TEST(ReflectLines, RunAlongAllOfACrestOrNothing) {
  const struct {
    int places;  // the more there are, the closer is the surface to the crest
    double length;
  } cases[] = {{20, 0}, {30, 45.455}};
  for (const auto& [places, expected] : cases) {
    TestModel model;
    VekSurface* const round = MakeSplineSurface(
        model.factory,
        [](double u, double v) {
          const double x = 40 * u, y = 40 * v, beside = std::hypot(x + 20, y + 20) - 55;
          return VekMathPoint(x, y, -0.005 * beside * beside);
        },
        40, 40, places, places);
    const std::unique_ptr<VekReflectCurve> op = Light{nullptr, VekMathDirection(0, 0, 1), 0}.Run(model, round);
    ASSERT_EQ(op->GetNumberOfPCurves(), expected > 0) << places;
    double length = 0;
    while (op->NextCurve()) length += GetLength(op->GetPCurve());
    EXPECT_NEAR(length, expected, 0.01);
  }
}

// Behind the flat floor of a valley, a small loop of other lines crosses where the floor would go on, at places as
// regular as those of a search. It was taken for the rest of the floor.
TEST(ReflectLines, EndWhereTheFloorOfAValleyIsOnlyCrossed) {
  TestModel model;
  constexpr double kCubic[] = {-1, 1, -1, 1}, kLinear[] = {-0.6, -0.2, 0.2, 0.6};
  constexpr double kSlopes[] = {0, 0, 0, 0, 1, -7, 30};  // behind the floor they vanish at 0, 1/6 and 1/3 of the patch
  VekMathGridOfPoints poles(7, 4);
  for (int i = 0; i < 7; ++i)
    for (int j = 0; j < 4; ++j)
      poles(i, j) = VekMathPoint(10 * i / 3., 10 * j / 3., kCubic[j] + kSlopes[i] * kLinear[j]);
  VekSurface* const valley =
      model.factory->CreateNurbsSurface(MakeKnots(3, {0, 10, 20}, {3}), MakeKnots(3, {0, 10}), 0, poles, nullptr);
  const Light light{nullptr, VekMathDirection(0, 1, 0), VekPIBY2};
  const std::unique_ptr<VekReflectCurve> op = light.Run(model, valley);
  double length = 0;
  while (op->NextCurve()) length += light.Follow(valley, *op->GetPCurve());
  EXPECT_NEAR(length, 10 + 2 * 10. / 6, 1e-3);
}

// A wall that stands upright along a knot, and leans away from the light on both sides. It rises at its far end.
TEST(ReflectLines, AreWholeAlongARidge) {
  TestModel model;
  const double x[] = {10, 20, 30, 30, 30, 40, 60}, z[] = {0, 0, 10, 20, 30, 40, 40};
  VekMathGridOfPoints poles(7, 9);
  for (int i = 0; i < 7; ++i)
    for (int j = 0; j < 9; ++j) poles(i, j) = VekMathPoint(x[i], 12 * j, z[i] + 8 * std::max(j - 4, 0));
  VekSurface* const wall = model.factory->CreateNurbsSurface(
      MakeKnots(3, {0, 10, 20, 30, 40}), MakeKnots(2, {0, 12, 24, 36, 48, 60, 72, 84}), 0, poles, nullptr);
  const std::unique_ptr<VekReflectCurve> lines(
      VekCreateReflectCurve(model.factory, model.newest, wall, VekMathDirection(0, 1, 1), VekPIBY2, VekSkillRunNow));
  EXPECT_EQ(lines->GetNumberOfPCurves(), 1);
}

// Roofs with sharp and rounded ridges, whose silhouettes run along a border between patches, or come upon a ridge.
TEST(ReflectLines, AreToldOnceAlongARidge) {
  const struct {
    int degrees[2];
    std::vector<int> knots[2];  // the multiplicities of the inner ones
    std::vector<std::vector<double>> heights;
    VekMathDirection light;
    double angle, length;
  } cases[] = {
      {{1, 1}, {{1, 1}, {1}}, {{0, 0, 0}, {0, 0, 0}, {4, 2, 4}, {4, 2, 4}}, {1, 1, 0}, VekPIBY2, 20},
      {{2, 1},
       {{1, 2, 2, 2}, {1}},
       {{2, 4, 4}, {2, 4, 4}, {2, 6, 4}, {0, 0, 0}, {2, 6, 4}, {2, 6, 4}, {2, 4, 4}, {2, 6, 4}, {2, 6, 4}, {2, 2, 2}},
       {0, 1, 0},
       VekPIBY2,
       50},
      {{3, 2},
       {{3, 3, 3}, {1}},
       {{4, 6, 6, 6},
        {8, 10, 10, 10},
        {8, 10, 10, 10},
        {2, 4, 4, 4},
        {4, 6, 6, 6},
        {8, 10, 10, 10},
        {6, 8, 8, 8},
        {6, 8, 8, 8},
        {2, 4, 4, 4},
        {8, 10, 10, 10},
        {8, 10, 10, 10},
        {6, 8, 8, 8},
        {4, 6, 6, 6}},
       {0, 1, 1},
       VekPI / 4,
       50}};
  for (const auto& [degrees, inner, heights, light, angle, expected] : cases) {
    TestModel model;
    std::vector<double> knots[2];
    double sizes[2];
    for (int k = 0; k < 2; ++k) {
      for (size_t i = 0; i < inner[k].size() + 2; ++i) knots[k].push_back(10. * static_cast<double>(i));
      sizes[k] = knots[k].back();
    }
    const int rows = static_cast<int>(heights.size()), columns = static_cast<int>(heights[0].size());
    VekMathGridOfPoints poles(rows, columns);
    for (int i = 0; i < rows; ++i)
      for (int j = 0; j < columns; ++j)
        poles(i, j) = VekMathPoint(sizes[0] * i / (rows - 1), sizes[1] * j / (columns - 1),
                                   heights[static_cast<size_t>(i)][static_cast<size_t>(j)]);
    VekSurface* const roof = model.factory->CreateNurbsSurface(
        MakeKnots(degrees[0], knots[0], inner[0]), MakeKnots(degrees[1], knots[1], inner[1]), 0, poles, nullptr);
    const std::unique_ptr<VekReflectCurve> lines(
        VekCreateReflectCurve(model.factory, model.newest, roof, light, angle, VekSkillRunNow));
    double length = 0;
    while (lines->NextCurve()) length += GetLength(lines->GetPCurve());
    EXPECT_NEAR(length, expected, 0.01);
  }
}

// The dip of a vault runs into its level border, beside which the angle hardly changes: it ended a hundredth before it.
TEST(ReflectLines, EndOnTheRidgeThatTheyComeUpon) {
  TestModel model;
  constexpr double kHeights[][2] = {{0, 0}, {2, 2}, {4, 4}, {6, 4}, {6, 4}, {0, 0}};  // at the borders and between them
  constexpr double kPlaces[] = {0, 10. / 3, 20. / 3, 40. / 3, 50. / 3, 20};
  VekMathGridOfPoints poles(6, 3);
  for (int i = 0; i < 6; ++i)
    for (int j = 0; j < 3; ++j) poles(i, j) = VekMathPoint(kPlaces[i], 5 * j, kHeights[i][j % 2]);
  VekSurface* const vault =
      model.factory->CreateNurbsSurface(MakeKnots(3, {0, 10, 20}, {2}), MakeKnots(2, {0, 10}), 0, poles, nullptr);
  const std::unique_ptr<VekReflectCurve> lines(
      VekCreateReflectCurve(model.factory, model.newest, vault, VekMathDirection(0, 1, 0), VekPIBY2, VekSkillRunNow));
  int ends[2] = {0, 0};  // at either border
  while (lines->NextCurve()) {
    const VekPCurve* const line = lines->GetPCurve();
    for (const VekCrvParam& end : {line->GetLimits().GetLow(), line->GetLimits().GetHigh()})
      for (const int side : {0, 1}) ends[side] += std::fabs(line->EvalPoint(end)[0] - 20 * side) < 1e-3;
  }
  for (const int count : ends) EXPECT_EQ(count, 3);  // those of the border itself, and of the dip
}

// Three valleys, a crease and the level end of a long strip. From the crease another line was followed instead.
TEST(ReflectLines, RunAlongTheCreaseOfALongStrip) {
  TestModel model;
  constexpr double kPlaces[] = {0, 1, 3, 6, 8, 9, 10, 11, 12};
  constexpr double kHeights[] = {0.72, 1.08, 0.72, 0.36, 1.08, 1.08, 0, 0, 0.36};
  VekMathGridOfPoints poles(4, 9);
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 9; ++j) poles(i, j) = VekMathPoint(300 * i, kPlaces[j], i == 0 ? 0.6 : i * kHeights[j]);
  VekSurface* const strip = model.factory->CreateNurbsSurface(
      MakeKnots(1, {0, 300, 600, 900}), MakeKnots(3, {0, 3, 6, 9, 12}, {1, 1, 3}), 0, poles, nullptr);
  const std::unique_ptr<VekReflectCurve> lines(
      VekCreateReflectCurve(model.factory, model.newest, strip, VekMathDirection(0, 1, 0), VekPIBY2, VekSkillRunNow));
  double length = 0;
  while (lines->NextCurve()) length += GetLength(lines->GetPCurve());
  EXPECT_NEAR(length, 4 * 900 + 12, 0.1);
}

// Seen from the side, a rippled disk has a line along each crest and trough, and two across all of them.
TEST(ReflectLines, RunRoundEveryRippleOfADisk) {
  constexpr int kPoles = 100;
  TestModel model;
  VekMathSetOfPoints poles(kPoles);
  std::vector<double> knots;
  double length = 0;
  for (int i = 0; i < kPoles; ++i) {
    const double radius = 10 + 2 * i;
    poles.Set(i, VekMathPoint(radius, 0, i % 2 ? 1 : -1));
    if (i < kPoles - 2) knots.push_back(2 * i);
    if (i > 0 && i < kPoles - 1) length += Vek2PI * radius;
  }
  VekCurve* const profile = model.factory->CreateNurbsCurve(MakeKnots(3, knots), 0, poles, nullptr);
  constexpr int kChords = 20 * kPoles;
  for (int i = 0; i < kChords; ++i) {
    const auto eval = [&](int at) { return profile->EvalPoint(profile->CreateParam(knots.back() * at / kChords)); };
    length += 2 * eval(i).DistanceTo(eval(i + 1));
  }
  const std::unique_ptr<VekReflectCurve> lines(VekCreateReflectCurve(
      model.factory, model.newest,
      model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI),
      VekMathDirection(1, 0, 0), VekPIBY2, VekSkillRunNow));
  double found = 0;
  while (lines->NextCurve()) found += GetLength(lines->GetPCurve());
  EXPECT_NEAR(found, length, 5);  // the first and last ripples are a little wider
}

// A bulge in the shade line of a long rounding, so smooth and short that a march may step over it.
TEST(ReflectLines, FollowABulgeInAShortPatch) {
  TestModel model;
  const double x[] = {0, 14.3, 28.8, 43.3, 43.6, 43.9, 62.7, 81.4, 100};
  VekMathGridOfPoints poles(9, 3);
  for (int i = 0; i < 9; ++i) {
    poles(i, 0) = VekMathPoint(x[i], 0, 0);
    poles(i, 1) = VekMathPoint(x[i], i == 4 ? -5 : -4, 10);
    poles(i, 2) = VekMathPoint(x[i], 20, 20);
  }
  VekSurface* const rounding = model.factory->CreateNurbsSurface(MakeKnots(3, {0, 43, 43.3, 43.6, 43.9, 44.2, 100}),
                                                                 MakeKnots(2, {0, 1}), 0, poles, nullptr);
  const Light light{nullptr, VekMathDirection(0, 0, 1), VekPIBY2};
  const std::unique_ptr<VekReflectCurve> op = light.Run(model, rounding);
  ASSERT_TRUE(op->NextCurve());
  light.Follow(rounding, *op->GetPCurve());
}

// One of three lines is 0.09 long. Its places are a hair off, which is no small angle where a surface is so bent.
TEST(ReflectLines, MayBeShortOnTinySurfaces) {
  TestModel model;
  VekMathGridOfPoints poles(7, 7);
  for (int i = 0; i < 7; ++i)
    for (int j = 0; j < 7; ++j)
      poles(i, j) =
          VekMathPoint(0.08 * (i - 3), 0.08 * (j - 3), 0.25 * std::cos(2 * (i - 3) / 3.) * std::cos((j - 3) / 2.));
  const VekKnotVector knots = MakeKnots(3, {0, 0.12, 0.24, 0.36, 0.48}, {1, 1, 1});
  VekSurface* const bump = model.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  const std::unique_ptr<VekReflectCurve> lines(VekCreateReflectCurve(
      model.factory, model.newest, bump, VekMathDirection(-0.4, 0.63, 0.67), 1.07, VekSkillRunNow));
  int count = 0;
  while (lines->NextCurve()) ++count;
  EXPECT_EQ(count, 3);
}

// A ring as other programs write it, with three decimals, that lies in its mould, or stands there. Its lines run along
// rows of control points: rounding leads them to either side.
TEST(ReflectLines, PartImportedRingsLikeExactOnes) {
  TestModel model;
  constexpr double kMajor = 60, kMinor = 20;
  for (int turn = 0; turn < 4; ++turn) {
    SCOPED_TRACE(turn);
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    VekSurface* const ring = Import(model.factory, place, MakeRing(kMajor, kMinor), 1e-3);
    const struct {
      VekMathVector way;
      int count;
      double length;
    } cases[] = {{VekMathVector(0, 0, 1), 3, Vek2PI * (40 + 2 * 80)},  // the outer one lies on the seam: told twice
                 {VekMathVector(1, 0, 0), 12, Vek2PI * 2 * (kMajor + kMinor)}};
    for (const auto& [way, count, length] : cases) {
      const std::unique_ptr<VekReflectCurve> lines(VekCreateReflectCurve(
          model.factory, model.newest, ring, VekMathDirection(place * way), VekPIBY2, VekSkillRunNow));
      double found = 0;
      while (lines->NextCurve()) found += GetLength(lines->GetPCurve());
      EXPECT_EQ(lines->GetNumberOfPCurves(), count);
      EXPECT_NEAR(found, length, 0.01);
    }
  }
}

// The parameter of a ball is faster round one quarter than round the next. The line is a circle, all the same.
TEST(ReflectLines, BendEvenlyWhereTheSpeedsOfParametersLeap) {
  constexpr double kRadius = 35, kAngle = 1.5;
  TestModel model;
  VekNurbsSurface* const ball = Import(model.factory, {}, MakeBall(0, kRadius), 1e-5);
  VekNurbsBiparData data = ball->GetDefinition();
  data.u = MakeKnots(2, {0, 1, 2.5, 3.5, 4.3}, {2, 2, 2});
  ball->SetDefinition(data);
  const std::unique_ptr<VekReflectCurve> lines(VekCreateReflectCurve(
      model.factory, model.newest, ball, VekMathDirection(VekMathVector(3, 1, 8)), kAngle, VekSkillRunNow));
  double length = 0;
  while (lines->NextCurve()) {
    const VekPCurve* const line = lines->GetPCurve();
    const std::unique_ptr<VekMaxCurveCurvature> bend(
        VekCreateMaxCurveCurvature(model.factory, model.newest, line, line->GetLimits()));
    bend->Run();
    EXPECT_NEAR(bend->GetMaxCurvature() * kRadius * std::sin(kAngle), 1, 0.02);
    length += GetLength(line);
  }
  EXPECT_NEAR(length, Vek2PI * kRadius * std::sin(kAngle), 0.01);
}

// Turned parts as other programs write them, with three decimals: rounding leaves kinks where their arcs join, and
// leads lines along meridians and circles aside, most where these cross each other.
TEST(ReflectLines, PartImportedTurnedPartsLikeExactOnes) {
  TestModel model;
  const ImportedProfile bottle{0, 3, {{5, 0}, {5, 10}, {6, 20}, {2, 22.5}, {2, 25}, {2.5, 30}}},
      leg{0,
          2,
          {{10, -40}, {12, -23}, {14, -6}, {20, -6}, {20, 0}, {20, 6}, {14, 6}, {14, 23}, {14, 40}}},    // and a bead
      bead{0, 2, {{20, 1}, {19, 1}, {19, 0}, {19, -1}, {20, -1}, {21, -1}, {21, 0}, {21, 1}, {20, 1}}};  // from its top
  for (const ImportedProfile& profile : {bottle, leg, bead})
    for (const VekMathVector& way : {VekMathVector(0, 0, 1), VekMathVector(1, 0, 0), VekMathVector(3, 1, 2)})
      for (int turn = 0; turn < 5; ++turn) {
        SCOPED_TRACE(testing::Message() << profile.points[0][0] << " " << way.GetX() << " " << turn);
        const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
        int count[2];
        double length[2] = {};
        for (const bool isRounded : {false, true}) {
          VekSurface* const part = Import(model.factory, place, profile, isRounded ? 1e-3 : 0);
          const std::unique_ptr<VekReflectCurve> lines(VekCreateReflectCurve(
              model.factory, model.newest, part, VekMathDirection(place * way), VekPIBY2, VekSkillRunNow));
          while (lines->NextCurve()) length[isRounded] += GetLength(lines->GetPCurve());
          count[isRounded] = lines->GetNumberOfPCurves();
        }
        EXPECT_EQ(count[1], count[0]);
        EXPECT_NEAR(length[1], length[0], 0.1);
      }
}

// It is so finely divided that control points round its crest differ by rounding alone. That makes no flat belt of it.
TEST(ReflectLines, PartABulgeInOneCircle) {
  TestModel model;
  ImportedProfile bulge{0, 3, {}};
  for (int i = -15; i <= 15; ++i) bulge.points.push_back({20 - 0.0005 * (i + 0.3) * (i + 0.3), 0.1 * i});
  for (int turn = 1; turn < 4; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    const std::unique_ptr<VekReflectCurve> lines(
        VekCreateReflectCurve(model.factory, model.newest, Import(model.factory, place, bulge, 1e-3),
                              VekMathDirection(place * kUp), VekPIBY2, VekSkillRunNow));
    EXPECT_EQ(lines->GetNumberOfPCurves(), 1) << turn;
  }
}

// The wall of a scan sways by half a resolution. Pulled along itself, it is upright as a whole; with a draft it is not.
TEST(ReflectLines, TakeAScannedWallForUpright) {
  TestModel model;
  constexpr int kAlong = 12, kUp = 6;
  for (const double draft : {0., 0.01}) {
    VekMathGridOfPoints poles(kAlong, kUp);
    for (int i = 0; i < kAlong; ++i)
      for (int j = 0; j < kUp; ++j) {
        const double sway = 0.0005 * std::sin(12.9898 * i + 78.233 * j);
        poles(i, j) = VekMathPoint(5 * i, 4 * std::sin(0.7 * i) + draft * 4 * j + sway, 4 * j);
      }
    VekSurface* const wall = model.factory->CreateNurbsSurface(MakeKnots(3, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9}),
                                                               MakeKnots(3, {0, 1, 2, 3}), 0, poles, nullptr);
    const std::unique_ptr<VekReflectCurve> lines(
        VekCreateReflectCurve(model.factory, model.newest, wall, VekMathDirection(0, 0, 1), VekPIBY2, VekSkillRunNow));
    EXPECT_EQ(lines->GetNumberOfPCurves(), 0);
    EXPECT_EQ(lines->NextSurface(), draft == 0);
  }
}

// Within the resolution of a flat wall, a crowned one is upright in one line only.
TEST(ReflectLines, PartCrownedWallsInOneLine) {
  const TestModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  for (const auto& [radius, height] : {std::pair(1000., 2.5), {3000., 5.}, {10000., 10.}}) {
    const double half = 0.5 * height / radius;
    VekSurface* const wall = model.factory->CreateCylinder(VekMathAxis(VekMathPoint(-radius, 0, 0), -z, x, y), radius,
                                                           0, 100, VekPIBY2 - half, VekPIBY2 + half);
    const std::unique_ptr<VekReflectCurve> lines(
        VekCreateReflectCurve(model.factory, model.newest, wall, VekMathDirection(z), VekPIBY2, VekSkillRunNow));
    EXPECT_EQ(lines->GetNumberOfPCurves(), 1) << radius;
  }
}

TEST(ReflectLines, AreReplayed) {
  CheckReplay("VekSweepCharacteristicCurve", [](bool other) {
    TestModel model;
    VekSurface* const torus = model.factory->CreateTorus(kAxis, 40, 0, Vek2PI, 10, 0, Vek2PI);
    const Light motion{nullptr, VekMathDirection(1, 0.3, 1), VekPIBY2, VekMathVector(0.02, 0, other ? 0.01 : 0.02)};
    motion.Run(model, torus);
  });
  CheckReplay("VekSweepCharacteristicCurve", [](bool other) {
    TestModel model;
    VekSurface* const cylinder = model.factory->CreateCylinder(kAxis, 10, 0, 50, 0.1, 6);
    VekMathSetOfPointsND starts(2);  // near one of two lines
    const double near[2] = {5 * VekPI + (other ? 0.5 : 10 * VekPI + 0.5), 20};
    starts.AddPoint(near);
    delete VekCreateSweepCharacteristicCurve(model.factory, model.newest, cylinder, VekMathVector(1, 0, 0),
                                             VekMathVector(), starts, VekSkillRunNow);
  });

  for (const bool isSeen : {false, true}) {
    const auto run = [isSeen](bool other) {
      TestModel model;
      VekSurface* const torus = model.factory->CreateTorus(kAxis, 40, 0, Vek2PI, 10, 0, Vek2PI);
      const Light light{isSeen ? model.factory->CreateCartesianPoint(VekMathPoint(200, 50, other ? 90 : 70)) : nullptr,
                        VekMathDirection(VekMathVector(1, 0.3, other ? 2 : 1)), 1.2};
      light.Run(model, torus);
    };
    CheckReplay("VekReflectCurveBase", run, isSeen ? "VekReflectCurve" : nullptr);
  }
}

}  // namespace
