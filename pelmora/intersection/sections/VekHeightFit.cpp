#include "VekHeightFit.h"

#include <algorithm>
#include <array>
#include <map>
#include <utility>

#include "VekFormulaBreaks.h"
#include "VekMathBernsteinKernel.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekMathPlane.h"
#include "VekSurface.h"

static constexpr int kMostDegree = 9;

double VekHeightFit::GetNode(int degree, int i) { return VekBernstein::LobattoPoint(degree + 1, i); }

void VekHeightFit::Interpolate(const double* values, const int degree[2], double* b) {
  const int n = degree[0] + 1, m = degree[1] + 1;
  double line[kNodes], out[kNodes];
  for (int i = 0; i < n; ++i) VekBernstein::Interpolate(values + i * m, nullptr, m, b + i * m);
  for (int j = 0; j < m; ++j) {
    for (int i = 0; i < n; ++i) line[i] = b[i * m + j];
    VekBernstein::Interpolate(line, nullptr, n, out);
    for (int i = 0; i < n; ++i) b[i * m + j] = out[i];
  }
}

static double Eval(const double* b, const int degree[2], double s, double t) {
  double line[kMostDegree + 1];
  for (int i = 0; i <= degree[0]; ++i) line[i] = VekBernstein::Eval(b + i * (degree[1] + 1), degree[1], t);
  return VekBernstein::Eval(line, degree[0], s);
}

namespace {

constexpr int kFull[2] = {kMostDegree, kMostDegree};
constexpr double kRounding = 64 * 0x1p-52;

class Fitter {
 public:
  Fitter(const VekSurface& surface, const VekMathPlane& plane, double resolution)
      : surface_(surface), plane_(plane), resolution_(resolution) {}

  struct Part {
    bool isFar = false;
    double errors[2] = {};  // along u, along v
    std::array<double, (kMostDegree + 1) * (kMostDegree + 1)> b;
  };
  const Part& Get(const double low[2], const double high[2]);
  double GetAllowed() const { return std::max(kAllowed * resolution_, kRounding * size_); }
  double GetSize() const { return size_; }  // of the numbers from which distances are computed

 private:
  static constexpr double kAllowed = 1e-7;  // in resolutions

  bool IsPatchFar(const double low[2], const double high[2]) const;
  void Fit(const double low[2], const double high[2], Part& part);

  const VekSurface& surface_;
  const VekMathPlane& plane_;
  const double resolution_;
  double size_ = 0;
  std::map<std::array<double, 4>, Part> parts_;
};

const Fitter::Part& Fitter::Get(const double low[2], const double high[2]) {
  const auto [known, isNew] = parts_.try_emplace({low[0], low[1], high[0], high[1]});
  if (isNew) Fit(low, high, known->second);
  return known->second;
}

// At next to no cost, for surfaces with many patches.
bool Fitter::IsPatchFar(const double low[2], const double high[2]) const {
  const VekSurParam middle = surface_.CreateParam(0.5 * (low[0] + high[0]), 0.5 * (low[1] + high[1]));
  const VekMathVector normal = plane_.GetNormal();
  const int i = middle.GetPatchU(), j = middle.GetPatchV();
  VekMathInterval extent;
  surface_.GetHullExtents(i, j, i, j, 1, &normal, &extent);
  const double origin = (plane_.GetOrigin() - VekMathPoint()) * normal;
  return extent.GetMin() > origin + 2 * resolution_ || extent.GetMax() < origin - 2 * resolution_;
}

void Fitter::Fit(const double low[2], const double high[2], Part& part) {
  VekMathInterruption::Check();
  part.isFar = IsPatchFar(low, high);
  if (part.isFar) return;
  const VekMathPoint origin = plane_.GetOrigin();
  const VekMathVector normal = plane_.GetNormal();
  const auto getHeight = [&](double u, double v) {
    const VekMathPoint place = surface_.EvalPoint(surface_.CreateParam(u, v));
    for (int c = 0; c < 3; ++c)
      size_ = std::max({size_, std::abs(place[c] * normal[c]), std::abs(origin[c] * normal[c])});
    return (place - origin) * normal;
  };
  VekHeightFit::Interpolate(low, high, kFull, getHeight, part.b.data());
  // Polynomials err most between the nodes; on lines through these, they err along one parameter only.
  constexpr double kNodes[] = {0.0301536896, 0.25, 0.5868240888, 0.8830222216},
                   kBetween[] = {0.0150768448, 0.1834888922, 0.5, 0.9264342660};
  const auto measure = [&](const auto& us, const auto& vs) {
    double error = 0;
    for (const double s : us)
      for (const double t : vs)
        error = std::max(error, std::abs(getHeight(std::lerp(low[0], high[0], s), std::lerp(low[1], high[1], t)) -
                                         Eval(part.b.data(), kFull, s, t)));
    return error;
  };
  const double error = measure(kBetween, kBetween);
  part.errors[0] = part.errors[1] = error;
  const auto [least, most] = std::ranges::minmax(part.b);
  constexpr double kSurely = 10;
  part.isFar = std::max(least, -most) > resolution_ + kSurely * error;
  if (!part.isFar && error > GetAllowed())
    part.errors[0] = measure(kBetween, kNodes), part.errors[1] = measure(kNodes, kBetween);
}

// The difference between a polynomial and the one of a lower degree through places on it.
double MeasureLoss(const double* b, const int degree[2]) {
  double fewer[(kMostDegree + 1) * (kMostDegree + 1)], loss = 0;
  constexpr double low[2] = {0, 0}, high[2] = {1, 1};
  VekHeightFit::Interpolate(
      low, high, degree, [&](double s, double t) { return Eval(b, kFull, s, t); }, fewer);
  for (const double s : {0.07, 0.31, 0.59, 0.87})
    for (const double t : {0.07, 0.31, 0.59, 0.87})
      loss = std::max(loss, std::abs(Eval(fewer, degree, s, t) - Eval(b, kFull, s, t)));
  return loss;
}

}  // namespace

VekHeightFit::VekHeightFit(const VekSurface& surface, const VekSurLimits& limits, const VekMathPlane& plane,
                           double resolution)
    : degree{kMostDegree, kMostDegree} {
  static_assert(kNodes == kMostDegree + 1);
  constexpr size_t kMostParts = 1 << 16;
  constexpr int kMostRounds = 12;
  double low[2], high[2], error = 0;
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  for (const int d : {0, 1}) {
    breaks[d] = VekFindFormulaBreaks(surface, d, low[d], high[d]);
    breaks[d].insert(breaks[d].begin(), low[d]), breaks[d].push_back(high[d]);
  }
  Fitter fitter(surface, plane, resolution);
  const auto visit = [&](const auto& use) {
    for (size_t i = 0; i + 1 < breaks[0].size(); ++i)
      for (size_t j = 0; j + 1 < breaks[1].size(); ++j) {
        const double from[2] = {breaks[0][i], breaks[1][j]}, to[2] = {breaks[0][i + 1], breaks[1][j + 1]};
        use(i, j, fitter.Get(from, to));
      }
  };
  for (int round = 0; !isDone; ++round) {
    if (round == kMostRounds || breaks[0].size() * breaks[1].size() > kMostParts) return;
    std::vector<char> isCoarse[2];
    for (const int d : {0, 1}) isCoarse[d].resize(breaks[d].size());
    isDone = true, error = 0;
    visit([&](size_t i, size_t j, const Fitter::Part& part) {
      if (part.isFar) return;
      const double worst = std::max(part.errors[0], part.errors[1]);
      error = std::max(error, worst);
      if (worst <= fitter.GetAllowed()) return;
      isDone = false;
      constexpr double kAlike = 0.1;
      if (!(part.errors[0] < kAlike * worst)) isCoarse[0][i] = 1;
      if (!(part.errors[1] < kAlike * worst)) isCoarse[1][j] = 1;
    });
    for (const int d : {0, 1}) {
      std::vector<double> finer;
      for (size_t i = 0; i < breaks[d].size(); ++i) {
        finer.push_back(breaks[d][i]);
        if (isCoarse[d][i]) finer.push_back(0.5 * (breaks[d][i] + breaks[d][i + 1]));
      }
      breaks[d] = std::move(finer);
    }
  }
  // Many surfaces are straight in one direction, or follow a spline: there a lower degree says all.
  constexpr double kNoLoss = 0.1;
  for (int& own : degree)
    for (const int lower : {1, 2, 3, 5}) {
      const int full = std::exchange(own, lower);
      double loss = 0;
      visit([&](size_t, size_t, const Fitter::Part& part) {
        if (!part.isFar && loss <= kNoLoss * fitter.GetAllowed())
          loss = std::max(loss, MeasureLoss(part.b.data(), degree));
      });
      if (loss <= kNoLoss * fitter.GetAllowed()) {
        error += loss;
        break;
      }
      own = full;
    }
  noise = 2 * error + kRounding * fitter.GetSize();
  visit([&](size_t, size_t, const Fitter::Part& part) { isFar.push_back(part.isFar); });
}
