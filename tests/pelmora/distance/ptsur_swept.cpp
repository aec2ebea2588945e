// The solvers for surfaces that a profile sweeps, against a dense search on random profiles of all kinds.
// PELMORA_LONG_RUN=1000 tries that many of each kind and prints what was missed.
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <cstdlib>
#include <map>
#include <memory>

#include "DenseSurface.h"
#include "RandomSurfaces.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekRevolutionSurface.h"
#include "VekSoftwareConfiguration.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekPtSurRevol.h"
#include "pelmora/distance/VekPtSurTabCyl.h"

namespace {

struct Model {
  VekGeoFactory* factory = VekCreateOzmContainer();
  VekSoftwareConfiguration* newest = VekCreateSoftwareConfiguration();
  ~Model() {
    VekCloseOzmContainer(factory);
    VekSoftwareConfigurationRelease(newest, nullptr);
  }
  std::unique_ptr<VekPtSur> Solve(const VekSurface* surface) const {
    if (surface->GetBasicSurface()->IsATypeOf(VekTabulatedCylinder::kType))
      return std::make_unique<VekPtSurTabCyl>(factory, newest, VekMathPoint(), surface);
    return std::make_unique<VekPtSurRevol>(factory, newest, VekMathPoint(), surface);
  }
};

struct Misses {
  int tried = 0, farther = 0, lostMinima = 0, falseMinima = 0, lostFeet = 0, falseFeet = 0;
  double worst = 0, time[3] = {0, 0, 0};
  int Sum() const { return farther + lostMinima + falseMinima + lostFeet + falseFeet; }
};

VekSurface* MakeSwept(const Model& model, RandomSurfaces& random, RandomCurves& curves, const std::string& kind,
                      double size) {
  if (kind.find("turned ") == 0 || kind.find("extruded ") == 0) return random.Make(kind);
  const size_t at = kind.find(": ");
  VekCurve* profile = curves.Make(kind.substr(at + 2));
  const double a0 = random.Number(-3, 3), a1 = a0 + (random.Integer(0, 1) ? Vek2PI : random.Number(0.1, 6));
  if (kind[0] == 'T') {
    const VekMathVector x = random.Direction();
    VekMathVector y = x ^ random.Direction();
    y.Normalize();
    return model.factory->CreateRevolutionSurface(profile, profile->GetLimits(),
                                                  VekMathAxis(random.Point(0.5), x, y, x ^ y), a0, a1);
  }
  return model.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(random.Direction()),
                                                -random.Number(0, 0.5) * size, random.Number(0.02, 0.5) * size);
}

// Whether no place around is nearer, inside the limits.
bool IsLeast(const VekSurface* surface, const VekSurLimits& limits, const VekSurParam& place, const VekMathPoint& point,
             double size) {
  double u0, v0, u1, v1;
  limits.GetExtremities(u0, v0, u1, v1);
  const double least = surface->EvalPoint(place).DistanceTo(point);
  for (int i = 0; i < 16; ++i) {
    const double angle = VekPI * i / 8, step = 1e-4;
    const double u = std::clamp(place.GetParamU() + step * (u1 - u0) * std::cos(angle), u0, u1);
    const double v = std::clamp(place.GetParamV() + step * (v1 - v0) * std::sin(angle), v0, v1);
    if (surface->EvalPoint(surface->CreateParam(u, v)).DistanceTo(point) < least - 1e-9 * (size + least)) return false;
  }
  return true;
}

bool HasPlace(VekPtSur& op, const VekSurface* surface, const DensePlace& place, double size) {
  op.BeginningPoint();
  while (op.NextPoint())
    if (std::fabs(op.GetDistance() - place.distance) <= 1e-7 * (size + place.distance) &&
        surface->EvalPoint(op.GetSurParam()).DistanceTo(place.point) <= 1e-2 * size)
      return true;
  return false;
}

void Check(VekPtSur& op, const VekSurface* surface, const VekSurLimits& limits, const DenseSurface& dense,
           const VekMathPoint& point, double size, Misses& misses) {
  constexpr size_t kConstant = 20;  // rounding makes many places where all are equally near
  const std::vector<DensePlace> minima = dense.FindMinima(point), feet = dense.FindFeet(point);
  const DensePlace nearest = dense.GetNearest(point);
  const double noise = 1e-7 * size + 1e-9 * nearest.distance;
  const auto run = [&](int mode) {
    op.BestSolution = mode == 0, op.ProjMode = mode == 2;
    const auto start = std::chrono::steady_clock::now();
    op.SetPoint(point);
    op.Run();
    misses.time[mode] += std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  };
  ++misses.tried;
  run(0);
  const double distance = surface->EvalPoint(op.GetSurParam()).DistanceTo(point);
  if (op.GetNumberOfPoints() != 1 || !(distance <= nearest.distance + noise) ||
      !(std::fabs(distance - op.GetDistance()) <= noise) || !limits.IsContaining(op.GetSurParam(), 1e-9 * size)) {
    ++misses.farther;
    misses.worst = std::max(misses.worst, (distance - nearest.distance) / size);
  }
  run(1);
  if (minima.size() <= kConstant)
    for (const DensePlace& minimum : minima) misses.lostMinima += !HasPlace(op, surface, minimum, size);
  op.BeginningPoint();
  while (op.NextPoint()) misses.falseMinima += !IsLeast(surface, limits, op.GetSurParam(), point, size);
  run(2);
  if (feet.size() <= kConstant)
    for (const DensePlace& foot : feet) misses.lostFeet += !HasPlace(op, surface, foot, size);
  op.BeginningPoint();
  while (op.NextPoint()) {
    VekMathVector normal;
    const VekMathVector apart = point - surface->EvalPoint(op.GetSurParam());
    if (!surface->EvalNormal(op.GetSurParam(), normal)) continue;
    const double slip = (apart - normal * (apart * normal)).Norm();
    misses.falseFeet += slip > 2e-3 + 1e-9 * apart.Norm();
  }
}

}  // namespace

TEST(PointSweptSurface, FindsWhatADenseSearchFinds) {
  const char* text = std::getenv("PELMORA_LONG_RUN");
  const int n = text ? std::atoi(text) : 2;
  std::vector<std::string> kinds = {"turned line",  "turned circle",   "turned ellipse",
                                    "turned NURBS", "extruded circle", "extruded NURBS"};
  for (const std::string& curve : RandomCurves::Kinds())
    for (const char* sweep : {"T: ", "E: "}) kinds.push_back(sweep + curve);
  const char* only = std::getenv("PELMORA_ONLY");
  std::map<std::string, Misses> table;
  for (const double size : {100., 0.1, 1e5}) {
    for (const std::string& kind : kinds) {
      if (only && kind.find(only) == std::string::npos) continue;
      Model model;
      const VekMathPoint centre = size == 100 ? VekMathPoint() : VekMathPoint(3e5, -2e5, 1e5);
      RandomSurfaces random(model.factory, static_cast<unsigned>(n), size, centre);
      RandomCurves curves(model.factory, static_cast<unsigned>(n), size, centre);
      Misses& misses = table[kind];
      const int count = size == 100 ? n : (n + 9) / 10, points = n > 10 ? 10 : 3;
      for (int i = 0; i < count; i += points) {
        const VekSurface* surface = MakeSwept(model, random, curves, kind, size);
        const VekSurLimits limits = random.Integer(0, 1) ? surface->GetLimits() : random.PartOf(surface);
        const DenseSurface dense(surface, limits);
        const std::unique_ptr<VekPtSur> op = model.Solve(surface);
        op->SetLimits(limits);
        for (int k = 0; k < points; ++k) {
          const int before = misses.Sum();
          Check(*op, surface, limits, dense, random.HardPoint(surface, limits), size, misses);
          EXPECT_TRUE(n > 10 || misses.Sum() == before) << kind << " " << i << " " << k << " of size " << size;
        }
      }
    }
  }
  if (n <= 10) return;
  std::printf("%-28s %6s %8s %8s %8s %6s %9s %7s %6s %6s %6s\n", "kind", "tried", "us best", "us all", "us feet",
              "far", "by", "minima", "false", "feet", "false");
  for (const auto& [kind, m] : table)
    std::printf("%-28s %6d %8.2f %8.2f %8.2f %6d %9.2g %7d %6d %6d %6d\n", kind.c_str(), m.tried,
                1e6 * m.time[0] / m.tried, 1e6 * m.time[1] / m.tried, 1e6 * m.time[2] / m.tried, m.farther, m.worst,
                m.lostMinima, m.falseMinima, m.lostFeet, m.falseFeet);
}
