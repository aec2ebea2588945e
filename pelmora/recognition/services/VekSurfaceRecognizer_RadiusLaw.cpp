// The radius of a variable fillet: where it has a value, where an offset folds, and its law.

#include <algorithm>
#include <cmath>
#include <optional>

#include "VekBisect.h"
#include "VekMathConstants.h"
#include "VekSurface.h"
#include "VekSurfaceRecognizer_State.h"
#include "VekTolerance.h"

static constexpr int kSamples = 80;

double VekSurfaceRecognizer::RadiusLaw::Eval(double position) const {
  return std::fabs(VekContactBall(face_.GetSection(direction_, position)).radius);
}

double VekSurfaceRecognizer::RadiusLaw::EvalSlope(double position) const {
  const double step = 1e-4 * (GetHigh() - GetLow());
  const double low = std::max(GetLow(), position - step), high = std::min(GetHigh(), position + step);
  return (Eval(high) - Eval(low)) / (high - low);
}

VekMathPoint VekSurfaceRecognizer::RadiusLaw::GetCentre(double position) const {
  return VekContactBall(face_.GetSection(direction_, position)).centre;
}

double VekSurfaceRecognizer::RadiusLaw::GetOffsetLimit(double position, int side, bool isLargest,
                                                       VekSurParam* place) const {
  double limit = isLargest ? 0 : VekMathInfinite;
  for (int j = 0; j <= face_.transverse; ++j) {
    const VekSurParam here = face_.GetPlace(direction_, position, static_cast<double>(j) / face_.transverse);
    VekMathVector u, v, uu, uv, vv, normal;
    face_.surface->EvalFirstDeriv(here, u, v);
    face_.surface->EvalSecondDeriv(here, uu, uv, vv);
    if (!face_.surface->EvalNormal(here, normal)) continue;
    const double E = u * u, F = u * v, G = v * v, L = side * (uu * normal), M = side * (uv * normal),
                 N = side * (vv * normal), det = E * G - F * F;
    if (!(det > 0)) continue;
    const double mean = (E * N + G * L - 2 * F * M) / (2 * det), gauss = (L * N - M * M) / det;
    const double bend = mean + std::sqrt(std::max(0.0, mean * mean - gauss));  // the stronger towards that side
    if (bend > 0 && (isLargest ? 1 / bend > limit : 1 / bend < limit)) {
      limit = 1 / bend;
      if (place) *place = here;
    }
  }
  return limit;
}

template <class F>
std::vector<double> VekSurfaceRecognizer::RadiusLaw::Solve(const F& function, double value, double tolerance) const {
  std::vector<double> positions(kSamples + 1), misses(kSamples + 1), solutions;
  for (int k = 0; k <= kSamples; ++k) {
    positions[k] = GetLow() + (GetHigh() - GetLow()) * k / kSamples;
    misses[k] = function(positions[k]) - value;
  }
  const auto add = [&](double position) {
    if (solutions.empty() || position - solutions.back() > 1e-6 * (GetHigh() - GetLow())) solutions.push_back(position);
  };
  for (int k = 0; k <= kSamples; ++k) {
    if (misses[k] == 0) {
      add(positions[k]);
      continue;
    }
    if (k < kSamples && misses[k] * misses[k + 1] < 0) {
      const auto isBefore = [&](double position) { return (function(position) - value) * misses[k] > 0; };
      const double position = VekBisect(positions[k], positions[k + 1], isBefore).inside;
      if (std::fabs(function(position) - value) <= tolerance) add(position);  // no jump
      continue;
    }
    // An extremum that only touches the value; ends count.
    const bool isNear = (k == 0 || std::fabs(misses[k]) <= std::fabs(misses[k - 1])) &&
                        (k == kSamples || std::fabs(misses[k]) < std::fabs(misses[k + 1]));
    const bool isCrossed = k > 0 && misses[k - 1] * misses[k] < 0;
    if (!isNear || isCrossed) continue;
    double a = positions[std::max(k - 1, 0)], b = positions[std::min(k + 1, kSamples)];
    for (int i = 0; i < 60; ++i) {
      const double first = a + (b - a) / 3, second = b - (b - a) / 3;
      (std::fabs(function(first) - value) > std::fabs(function(second) - value) ? a : b) =
          std::fabs(function(first) - value) > std::fabs(function(second) - value) ? first : second;
    }
    if (std::fabs(function(0.5 * (a + b)) - value) <= tolerance) add(0.5 * (a + b));
  }
  return solutions;
}

std::vector<double> VekSurfaceRecognizer::RadiusLaw::FindRadius(double radius, double tolerance) const {
  return Solve([this](double position) { return Eval(position); }, radius, tolerance);
}

std::vector<double> VekSurfaceRecognizer::RadiusLaw::FindOffset(double offset, bool isLargest, double tolerance) const {
  const int side = offset > 0 ? 1 : -1;
  return Solve([&](double position) { return GetOffsetLimit(position, side, isLargest, nullptr); }, std::fabs(offset),
               tolerance);
}

// --- How it runs

namespace {

using Canonicity = VekSurfaceRecognizerTypes::LawCanonicity;

// The kinds of anchors of a law.
enum AnchorKind { kLeast, kLargest, kLow, kHigh, kFlat, kInflexion };

struct Anchor {
  double t;  // 0 to 1
  int kind;
};

// A polynomial from end to end: a line; or a cubic, which is S-shaped when it starts and ends flat. `r`: the radii at
// even distances; `s0`, `s1`: the slopes at the ends.
Canonicity FindCanonicity(const std::vector<double>& r, double s0, double s1, double tolerance) {
  const double a = r[0], b = r[kSamples];
  const auto keepsTo = [&](const auto& polynomial) {
    for (int k = 0; k <= kSamples; ++k)
      if (std::fabs(r[k] - polynomial(static_cast<double>(k) / kSamples)) > tolerance) return false;
    return true;
  };
  const double c2 = 3 * (b - a) - 2 * s0 - s1, c3 = 2 * (a - b) + s0 + s1;
  if (keepsTo([a](double) { return a; })) return Canonicity::ConstantLaw;
  if (keepsTo([&](double t) { return a + (b - a) * t; })) return Canonicity::LinearLaw;
  if (keepsTo([&](double t) { return a + (b - a) * t * t * (3 - 2 * t); })) return Canonicity::SShapeLaw;
  if (keepsTo([&](double t) { return a + t * (s0 + t * (c2 + t * c3)); })) return Canonicity::CubicLaw;
  return Canonicity::NoCanonicity;
}

// The place of the only extremum between two places.
template <class Radius>
double FindExtremum(const Radius& radius, double from, double to, bool isHigh) {
  const double sign = isHigh ? 1 : -1;
  for (int i = 0; i < 60; ++i) {
    const double first = from + (to - from) / 3, second = to - (to - from) / 3;
    if (sign * radius(first) < sign * radius(second))
      from = first;
    else
      to = second;
  }
  return 0.5 * (from + to);
}

// Extrema and the ends of stretches that are level within the tolerance, in order. `r`: the radii at even distances.
template <class Radius>
std::vector<Anchor> FindExtrema(const Radius& radius, const std::vector<double>& r, double tolerance) {
  // Both ends, and the places between which the law only rises or only falls.
  std::vector<double> places;
  const double flat = 0.01 * tolerance;  // between neighbouring samples
  for (int k = 0; k <= kSamples;) {
    int last = k;
    while (last < kSamples && std::fabs(r[last + 1] - r[k]) <= flat) ++last;
    const double before = k > 0 ? r[k - 1] - r[k] : 0, after = last < kSamples ? r[last + 1] - r[last] : 0;
    const double from = static_cast<double>(k) / kSamples, to = static_cast<double>(last) / kSamples;
    if (last > k + 2)
      places.insert(places.end(), {from, to});
    else if (k == 0 || last == kSamples)
      places.push_back(k == 0 ? 0 : 1);
    else if (before * after > 0)
      places.push_back(FindExtremum(radius, from - 1.0 / kSamples, to + 1.0 / kSamples, before < 0));
    k = last + 1;
  }

  std::vector<Anchor> anchors;
  const double least = *std::min_element(r.begin(), r.end()), largest = *std::max_element(r.begin(), r.end());
  for (size_t i = 0, next; i < places.size(); i = next) {
    const double level = radius(places[i]);
    const auto isLevel = [&](double t) { return std::fabs(radius(t) - level) <= tolerance; };
    for (next = i + 1; next < places.size() && isLevel(places[next]);) ++next;
    const double before = i > 0 ? radius(places[i - 1]) - level : 0,
                 after = next < places.size() ? radius(places[next]) - level : 0;
    const int kind = before <= 0 && after <= 0   ? (level >= largest - tolerance ? kLargest : kHigh)
                     : before >= 0 && after >= 0 ? (level <= least + tolerance ? kLeast : kLow)
                                                 : kFlat;
    double from = places[i], to = places[next - 1];
    if (next > i + 1) {
      if (i > 0) from = std::max(VekBisect(from, places[i - 1], isLevel).inside, anchors.back().t);
      if (next < places.size()) to = VekBisect(to, places[next], isLevel).inside;
      anchors.push_back({from, kind});
    }
    anchors.push_back({to, kind});
  }
  return anchors;
}

// Where a law is steepest between two places; none when that is at an end.
template <class Slope>
std::optional<double> FindSteepest(const Slope& slope, double from, double to) {
  constexpr int kSteps = 40;
  double steepest = 0, place = 0;
  for (int k = 1; k < kSteps; ++k) {
    const double here = std::fabs(slope(from + (to - from) * k / kSteps));
    if (here > steepest) steepest = here, place = k;
  }
  if (place > 1 && place < kSteps - 1) return from + (to - from) * place / kSteps;
  return std::nullopt;
}

}  // namespace

int VekSurfaceRecognizer::RadiusLaw::FindAnchors(VekRecognizerService& answer) const {
  const double tolerance = face_.tolerance, low = GetLow(), width = GetHigh() - low;
  const auto radius = [&](double t) { return Eval(low + t * width); };
  const auto slope = [&](double t) { return EvalSlope(low + t * width); };
  const auto add = [&](double t, int kind) {
    const double position = low + t * width;
    answer.params.push_back(position), answer.kinds.push_back(kind), answer.anchorRadii.push_back(Eval(position));
    answer.centres.push_back(GetCentre(position));
    answer.slopes.push_back(t == 0 || t == 1 || kind == kInflexion ? EvalSlope(position) : 0);
  };
  std::vector<double> r(kSamples + 1);
  for (int k = 0; k <= kSamples; ++k) r[k] = Eval(low + width * k / kSamples);
  const LawCanonicity canonicity = FindCanonicity(r, EvalSlope(low) * width, EvalSlope(low + width) * width, tolerance);
  if (canonicity == ConstantLaw) return canonicity;

  // Between two anchors the law bends from one side to the other where it is steepest.
  const std::vector<Anchor> anchors = FindExtrema(radius, r, tolerance);
  for (size_t i = 0; i < anchors.size(); ++i) {
    add(anchors[i].t, anchors[i].kind);
    if (i + 1 == anchors.size() || canonicity == LinearLaw || anchors[i].kind == anchors[i + 1].kind) continue;
    if (const auto steepest = FindSteepest(slope, anchors[i].t, anchors[i + 1].t)) add(*steepest, kInflexion);
  }
  return canonicity;
}
