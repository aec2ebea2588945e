#include "VekNurbsShape.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "VekCutterMap.h"
#include "VekMathConstants.h"
#include "VekMathHermite.h"
#include "VekMathSmallLinear.h"
#include "VekNurbsSurface.h"
#include "VekSurLimits.h"
#include "VekSurfaceFeatures.h"

bool VekParameterLaw::Set(const std::vector<std::vector<Node>>& patches, double turn, double closed) {
  constexpr double kLeap = 1e-3;  // of the speed: there curves on the surface would turn
  for (size_t i = 1; i < patches.size(); ++i) {
    const double before = patches[i - 1].back().param.first, behind = patches[i][0].param.first;
    if (!(std::abs(behind - before) <= kLeap * std::abs(before))) return false;
  }
  const double sense = patches[0][1].at > patches[0][0].at ? 1 : -1;
  for (const std::vector<Node>& nodes : patches)
    for (size_t i = 1; i < nodes.size(); ++i) {
      const Node &a = nodes[sense > 0 ? i - 1 : i], &b = nodes[sense > 0 ? i : i - 1];
      if (!(b.at > a.at)) return false;
      Span span{a.at, b.at, {}};
      VekMathHermiteQuintic(a.param.x, a.param.first, a.param.second, b.param.x, b.param.first, b.param.second,
                            b.at - a.at, span.c);
      spans_.push_back(span);
    }
  std::ranges::sort(spans_, {}, &Span::from);
  turn_ = turn;
  if (turn == 0) return true;
  const double low = spans_[0].from, high = spans_.back().to, gap = turn - (high - low);
  const Node &first = patches[0][0], &last = patches.back().back();
  period_ = std::abs(last.param.x - first.param.x);
  if (std::abs(gap) > closed) period_ += 0.5 * gap * (std::abs(first.param.first) + std::abs(last.param.first));
  return gap >= -closed;
}

VekParameterLaw::Jet VekParameterLaw::Eval(double at) const {
  const double low = spans_[0].from, high = spans_.back().to;
  if (turn_ > 0) at += turn_ * std::round((0.5 * (low + high) - at) / turn_);
  const auto next =
      std::upper_bound(spans_.begin() + 1, spans_.end(), at, [](double x, const Span& span) { return x < span.from; });
  const auto& [from, to, c] = *(next - 1);
  const double s = std::clamp(at, low, high) - from, beyond = at - from - s,
               first = c[1] + s * (2 * c[2] + s * (3 * c[3] + s * (4 * c[4] + s * 5 * c[5])));
  return {VekMathEvalQuintic(c, s) + beyond * first, first,
          beyond == 0 ? 2 * c[2] + s * (6 * c[3] + s * (12 * c[4] + s * 20 * c[5])) : 0};
}

namespace {

constexpr double kMostOff = 0.1;  // in resolutions: how far a surface may leave its shape
constexpr size_t kMany = 32;      // patches: fewer places in each tell enough

struct Circle {
  VekMathPoint centre;
  VekMathVector normal;
  double radius = 0;  // 0: it is a line along the normal
};

// Through five places, perhaps roughly.
std::optional<Circle> FindCircle(const std::array<VekMathPoint, 5>& places, double resolution) {
  const VekMathVector a = places[2] - places[0], b = places[4] - places[0], up = a ^ b;
  const double length = b.Norm(), most = resolution;
  if (!(std::max(length, a.Norm()) > 10 * resolution)) return std::nullopt;
  const auto isLine = [&] {
    return std::ranges::all_of(places,
                               [&](const VekMathPoint& x) { return ((x - places[0]) ^ b).Norm() <= most * length; });
  };
  if (length > 10 * resolution && isLine()) return Circle{places[2], b * (1 / length), 0};
  if (!(up.SquareNorm() > 0)) return std::nullopt;
  const VekMathVector toCentre = ((b * (a * a) - a * (b * b)) ^ up) / (2 * up.SquareNorm());
  const Circle circle{places[0] + toCentre, up * (1 / up.Norm()), toCentre.Norm()};
  for (const VekMathPoint& x : places)
    if (std::abs((x - places[0]) * circle.normal) > most ||
        std::abs(x.DistanceTo(circle.centre) - circle.radius) > most)
      return std::nullopt;
  return circle;
}

VekMathPoint Eval(const VekSurface& surface, const VekSmoothCell& cell, double u, double v) {
  double jet[3];
  surface.EvalJet(cell.i, cell.j, std::lerp(cell.low[0], cell.high[0], u), std::lerp(cell.low[1], cell.high[1], v), 0,
                  jet);
  return VekMathPoint(jet);
}

// The heights of a place over the origin: away from the axis, and along that.
void GetHeights(const VekNurbsShape& shape, const VekMathPoint& place, double& away, double& along) {
  const VekMathVector way = place - shape.origin;
  away = std::hypot(way * shape.directions[0], way * shape.directions[1]), along = way * shape.directions[2];
}

// The way in which the distance grows.
VekMathVector GetNormal(const VekNurbsShape& shape, const VekMathPoint& place) {
  const auto& [x, y, z] = shape.directions;
  const VekMathVector way = place - shape.origin;
  double away, along;
  GetHeights(shape, place, away, along);
  const VekMathVector out = away > 0 ? (x * (way * x) + y * (way * y)) * (1 / away) : x;
  if (shape.kind == VekNurbsShape::Cylinder) return out;
  if (shape.kind == VekNurbsShape::Cone) return out * shape.cosine - z * shape.sine;
  const double length = std::hypot(away - shape.majorRadius, along);
  return length > 0 ? (out * (away - shape.majorRadius) + z * along) * (1 / length) : out;
}

void SetAxis(VekNurbsShape& shape, VekMathVector z) {
  z = z * (1 / z.Norm());
  VekMathVector x = shape.directions[0] - z * (shape.directions[0] * z);
  x = x * (1 / x.Norm());
  shape.directions[0] = x, shape.directions[1] = z ^ x, shape.directions[2] = z;
}

// Turns the normal of a plane, and moves it.
bool FitPlane(const std::vector<VekMathPoint>& places, VekNurbsShape& shape) {
  VekMathVector x = shape.directions[0], y = shape.directions[2] ^ x, &z = shape.directions[2];
  double matrix[9] = {}, steps[3] = {};
  for (const VekMathPoint& place : places) {
    const VekMathVector way = place - shape.origin;
    const double row[3] = {1, way * x, way * y};
    for (int i = 0; i < 3; ++i) {
      steps[i] += row[i] * (way * z);
      for (int k = 0; k < 3; ++k) matrix[3 * i + k] += row[i] * row[k];
    }
  }
  VekMathSmallLu lu;
  if (!lu.Factor(3, matrix)) return false;
  lu.Solve(steps, steps);
  shape.origin += z * steps[0];
  z = z - x * steps[1] - y * steps[2];
  z = z * (1 / z.Norm());
  return std::isfinite(z.Norm());
}

// Moves a rough shape to where it is nearest to the places. While it is a cone, its radius is that at the origin.
bool Fit(const std::vector<VekMathPoint>& places, VekNurbsShape& shape) {
  constexpr int kRounds = 5, kMost = 7;
  const bool isBall = shape.kind == VekNurbsShape::Ball, isRing = shape.kind == VekNurbsShape::Ring;
  for (int round = 0; round < kRounds; ++round) {
    double matrix[kMost * kMost] = {}, steps[kMost] = {};
    int n = 0;
    const auto& [x, y, z] = shape.directions;
    for (const VekMathPoint& place : places) {
      double row[kMost], away, along;
      GetHeights(shape, place, away, along);
      const VekMathVector normal = GetNormal(shape, place), way = place - shape.origin;
      n = 0;
      row[n++] = 1, row[n++] = normal * x, row[n++] = normal * y;
      if (isBall || isRing) row[n++] = normal * z;
      if (!isBall) row[n++] = normal * (x ^ way), row[n++] = normal * (y ^ way);
      if (isRing) row[n++] = (away - shape.majorRadius) / std::hypot(away - shape.majorRadius, along);
      if (shape.kind == VekNurbsShape::Cone) {
        row[0] = shape.cosine;
        row[n++] = (away - shape.radius) * shape.sine + along * shape.cosine;
      }
      const double distance = shape.GetDistance(place);
      for (int i = 0; i < n; ++i) {
        steps[i] += row[i] * distance;
        for (int k = 0; k < n; ++k) matrix[n * i + k] += row[i] * row[k];
      }
    }
    VekMathSmallLu lu;
    if (!lu.Factor(n, matrix)) return false;
    lu.Solve(steps, steps);
    if (!std::all_of(steps, steps + n, [](double step) { return std::isfinite(step); })) return false;
    shape.radius += steps[0];
    shape.origin += x * steps[1] + y * steps[2];
    int k = 3;
    if (isBall || isRing) shape.origin += z * steps[k++];
    if (!isBall) {
      const VekMathVector turn = x * steps[k] + y * steps[k + 1];
      k += 2;
      SetAxis(shape, z + (turn ^ z));
    }
    if (isRing) shape.majorRadius += steps[k];
    if (shape.kind == VekNurbsShape::Cone) {
      const double angle = std::atan2(shape.sine, shape.cosine) + steps[k];
      shape.sine = std::sin(angle), shape.cosine = std::cos(angle);
    }
    if (!(shape.radius > 0)) return false;
  }
  return true;
}

}  // namespace

double VekNurbsShape::GetDistance(const VekMathPoint& place) const {
  if (kind == Flat) return (place - origin) * directions[2];
  double away, along;
  GetHeights(*this, place, away, along);
  if (kind == Cylinder) return away - radius;
  if (kind == Cone) return (away - radius) * cosine - along * sine;
  return std::hypot(away - majorRadius, along) - radius;
}

// The laws along two lines in the middle.
static bool SetLaws(const VekSurface& surface, const std::vector<VekSmoothCell>& cells, double resolution,
                    VekNurbsShape& shape) {
  constexpr int kSteps = 16;  // in each patch
  const bool isRound = shape.kind == VekNurbsShape::Ball || shape.kind == VekNurbsShape::Ring,
             isTurned = shape.kind != VekNurbsShape::Flat;
  for (const int k : {0, 1}) {
    const size_t d = static_cast<size_t>(k);
    const double middle = 0.5 * (cells.front().low[1 - k] + cells.back().high[1 - k]);
    std::vector<std::vector<VekParameterLaw::Node>> patches;
    VekMathVector out;
    double last = 0;
    for (const VekSmoothCell& cell : cells) {
      if (!(cell.low[1 - k] <= middle && middle < cell.high[1 - k])) continue;
      auto& nodes = patches.emplace_back();
      for (int i = 0; i <= kSteps; ++i) {
        double at[2], jet[18];
        at[k] = std::lerp(cell.low[k], cell.high[k], static_cast<double>(i) / kSteps), at[1 - k] = middle;
        surface.EvalJet(cell.i, cell.j, at[0], at[1], 2, jet);
        const VekMathVector way = VekMathPoint(jet) - shape.origin, first(jet + 3 * (1 + k)),
                            second = VekMathVector(jet + 3 * (k == 0 ? 3 : 5)) * 2;
        const auto& [x, y, z] = shape.directions;
        if (isTurned && out.SquareNorm() == 0) {  // a pole lies at an end, not in the middle
          double inner[3];
          at[k] = 0.5 * (cell.low[k] + cell.high[k]);
          surface.EvalJet(cell.i, cell.j, at[0], at[1], 0, inner);
          at[k] = cell.low[k];
          const VekMathVector inside = VekMathPoint(inner) - shape.origin;
          out = x * (inside * x) + y * (inside * y);
          if (!(out.Norm() > resolution)) return false;
          out = out * (1 / out.Norm());
        }
        const auto measure = [&](const VekMathVector& direction, double from) {
          return VekCutterMap::Number{way * direction - from, first * direction, second * direction};
        };
        VekCutterMap::Number natural;
        if (shape.kind == VekNurbsShape::Flat) {
          natural = measure(shape.directions[k], 0);
        } else if (k == shape.around) {
          natural = VekCutterMap::GetAngle(measure(x, 0), measure(y, 0));
        } else if (isRound) {
          natural = VekCutterMap::GetAngle(measure(out, shape.majorRadius), measure(z, 0));
        } else {
          const VekCutterMap::Number away = measure(out, 0), along = measure(z, 0);
          const double a = shape.sine, b = shape.cosine;
          natural = {a * away.x + b * along.x, a * away.first + b * along.first, a * away.second + b * along.second};
        }
        if (isTurned && (k == shape.around || isRound)) natural.x += Vek2PI * std::round((last - natural.x) / Vek2PI);
        last = natural.x;
        const double speed = 1 / natural.first;
        if (!std::isfinite(speed)) return false;
        nodes.push_back({natural.x, {at[k], speed, -natural.second * speed * speed * speed}});
      }
    }
    const bool isAngle = (isTurned && k == shape.around) || shape.kind == VekNurbsShape::Ring;
    const double radius = k == shape.around ? shape.radius + shape.majorRadius : shape.radius;
    if (patches.empty() || !shape.laws[d].Set(patches, isAngle ? Vek2PI : 0, radius > 0 ? resolution / radius : 1e-6))
      return false;
  }
  return true;
}

// Whether a surface keeps to a shape all over, and the same parameters lead to the same angles and lengths.
static bool KeepsTo(const VekSurface& basic, const std::vector<VekSmoothCell>& cells, double resolution,
                    const VekNurbsShape& shape) {
  const VekCutterMap map(basic, &shape);
  const std::vector<double> others = cells.size() > kMany ? std::vector{0.5, 1.} : std::vector{0.1, 0.5, 0.9};
  for (const VekSmoothCell& cell : cells)
    for (const double s : others)
      for (const double t : others) {
        constexpr double kMostAside = 0.3;  // in resolutions
        const double u = std::lerp(cell.low[0], cell.high[0], s), v = std::lerp(cell.low[1], cell.high[1], t);
        double jet[9];
        basic.EvalJet(cell.i, cell.j, u, v, 1, jet);
        const VekMathPoint place(jet);
        const VekCutterMap::Place found = map.GetParams(place);
        const double steps[2] = {found[0] - u, found[1] - v};
        double aside = 0;
        for (const int k : {0, 1}) {
          const double period = shape.laws[k].GetPeriod(),
                       step = period > 0 ? steps[k] - period * std::round(steps[k] / period) : steps[k];
          aside = std::max(aside, std::abs(step) * VekMathVector(jet + 3 + 3 * k).Norm());
        }
        if (!(aside <= kMostAside * resolution) || !(std::abs(shape.GetDistance(place)) <= kMostOff * resolution))
          return false;
      }
  return true;
}

std::shared_ptr<const VekNurbsShape> VekNurbsShape::Find(const VekSurface& basic, double resolution) {
  if (!basic.IsATypeOf(VekNurbsSurface::kType)) return nullptr;
  constexpr int kMostPatches = 1000;
  int counts[2];
  basic.GetNumberOfPatches(counts[0], counts[1]);
  if (counts[0] * counts[1] > kMostPatches) return nullptr;
  const std::vector<VekSmoothCell> cells = VekFindSmoothCells(basic, basic.GetMaxLimits());
  if (cells.empty()) return nullptr;
  // The first patch tells which shape it may be.
  const auto findLine = [&](int k, double other) {
    std::array<VekMathPoint, 5> places;
    for (size_t i = 0; i < places.size(); ++i) {
      const double share = 0.25 * static_cast<double>(i);
      places[i] = Eval(basic, cells[0], k == 0 ? share : other, k == 0 ? other : share);
    }
    return FindCircle(places, resolution);
  };
  const std::optional<Circle> lines[2] = {findLine(0, 0.5), findLine(1, 0.5)};
  if (!lines[0] || !lines[1]) return nullptr;
  VekNurbsShape shape;
  const bool isFlat = lines[0]->radius == 0 && lines[1]->radius == 0;
  const bool isRuled = lines[0]->radius == 0 || lines[1]->radius == 0;
  if (isRuled) {
    shape.around = lines[0]->radius > 0 ? 0 : 1;
  } else {  // parallels lie in planes that are parallel, meridians don't
    constexpr double kParallel = 0.01;
    const std::optional<Circle> ends[2] = {findLine(0, 0.25), findLine(0, 0.75)};
    if (!ends[0] || !ends[1]) return nullptr;
    shape.around = (ends[0]->normal ^ ends[1]->normal).Norm() < kParallel ? 0 : 1;
  }
  const Circle &parallel = *lines[shape.around], &profile = *lines[1 - shape.around];
  std::vector<VekMathPoint> places;
  const std::vector<double> shares = cells.size() > kMany ? std::vector{0.2, 0.8} : std::vector{0., 1. / 3, 2. / 3, 1.};
  for (const VekSmoothCell& cell : cells)
    for (const double u : shares)
      for (const double v : shares) places.push_back(Eval(basic, cell, u, v));
  const auto fits = [&](VekNurbsShape& found) {
    return Fit(places, found) && std::ranges::all_of(places, [&](const VekMathPoint& place) {
             return std::abs(found.GetDistance(place)) <= kMostOff * resolution;
           });
  };
  if (isFlat) {
    const VekMathVector &a = lines[0]->normal, &b = lines[1]->normal;
    auto& [x, y, z] = shape.directions;
    constexpr double kLeastSine = 0.01;
    z = a ^ b, x = a, shape.kind = Flat, shape.around = 0, shape.origin = lines[0]->centre;
    if (!(z.Norm() > kLeastSine)) return nullptr;
    z = z * (1 / z.Norm());
    if (!FitPlane(places, shape)) return nullptr;
    x = b ^ z, y = z ^ a;
    x = x * (1 / (x * a)), y = y * (1 / (y * b));
  } else {
    shape.origin = parallel.centre, shape.radius = parallel.radius;
    shape.directions[0] = Eval(basic, cells[0], 0.5, 0.5) - parallel.centre;
    SetAxis(shape, parallel.normal);
  }
  VekNurbsShape simple = shape;
  simple.kind = isRuled ? Cylinder : Ball;
  if (!isRuled) simple.origin = profile.centre, simple.radius = profile.radius;
  if (isFlat) {
    // the places are looked at below
  } else if (fits(simple)) {
    shape = simple;
  } else if (isRuled) {
    shape.kind = Cone;
    const double along = profile.normal * shape.directions[2], away = profile.normal * shape.directions[0];
    if (along * away < 0) SetAxis(shape, -shape.directions[2]);
    shape.sine = std::abs(away), shape.cosine = std::abs(along);
    if (!fits(shape) || !(shape.sine > 0)) return nullptr;
    shape.origin += shape.directions[2] * (-shape.radius * shape.cosine / shape.sine), shape.radius = 0;
  } else {
    shape.kind = Ring;
    const VekMathVector way = profile.centre - parallel.centre;
    shape.origin = parallel.centre + shape.directions[2] * (way * shape.directions[2]);
    shape.radius = profile.radius, shape.majorRadius = (way - shape.directions[2] * (way * shape.directions[2])).Norm();
    if (!fits(shape) || !(shape.majorRadius > shape.radius)) return nullptr;
  }
  const bool hasPoles = shape.kind == Ball || shape.kind == Cone;
  if ((hasPoles && shape.around != 0) || !SetLaws(basic, cells, resolution, shape) ||
      !KeepsTo(basic, cells, resolution, shape))
    return nullptr;
  return std::make_shared<const VekNurbsShape>(shape);
}
