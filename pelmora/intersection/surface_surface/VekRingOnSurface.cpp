#include "VekRingOnSurface.h"

#include <algorithm>
#include <cmath>

#include "VekCanonicalSurface.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathTransformation1D.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSurSurPair.h"
#include "VekTorus.h"

namespace {

constexpr double kRounding = 1e-9;  // of angles and directions

// To the angle (0) and the parameter of the profile (1).
VekSurNaturalMap GetMap(const VekRevolutionSurface& turned, int natural) {
  if (natural == 1) return VekSurNaturalMap();
  VekMathTransformation1D u, v;
  turned.GetTransformation1D(u, v);
  double a, b;
  v.GetCoef(a, b);
  return {1 / a, b};
}

}  // namespace

std::optional<VekRingOnSurface> VekRingOnSurface::Find(const VekSurSurPair& pair, int side, const VekRing& ring) {
  const VekSurface* const basic = pair.surface[side]->GetBasicSurface();
  const bool isPlane = basic->IsATypeOf(VekPlane::kType);
  const bool isBall = basic->IsATypeOf(VekSphere::kType), isTurned = basic->IsATypeOf(VekRevolutionSurface::kType);
  if (!isPlane && !isTurned && !basic->IsATypeOf(VekCanonicalSurface::kType)) return std::nullopt;
  VekRingOnSurface on(pair, side);
  for (int d = 0; d < 2; ++d) {
    const VekSurNaturalMap map = isPlane    ? static_cast<const VekPlane*>(basic)->GetMap(d + 1)
                                 : isTurned ? GetMap(static_cast<const VekRevolutionSurface&>(*basic), d)
                                            : static_cast<const VekCanonicalSurface*>(basic)->GetMap(d + 1);
    if (isTurned) on.order_[d] = 1 - d;
    on.maps_[d] = map;
    on.low_[d] = map.ToNatural(pair.domain.GetMin(2 * side + on.order_[d]));
    on.high_[d] = map.ToNatural(pair.domain.GetMax(2 * side + on.order_[d]));
    if (map.unit < 0) std::swap(on.low_[d], on.high_[d]);
  }
  if (isPlane) {
    on.SetPlane(*static_cast<const VekPlane*>(basic), ring);
    return on;
  }
  if (isTurned) {
    on.SetTurned(static_cast<const VekRevolutionSurface&>(*basic), ring);
    return on.LiesOn(ring) ? std::optional(on) : std::nullopt;
  }
  VekMathAxis axis;
  VekMathVector directions[3], normal = ring.first ^ ring.second;
  static_cast<const VekCanonicalSurface*>(basic)->GetAxis(axis);
  axis.GetDirections(directions[0], directions[1], directions[2]);
  normal.Normalize();
  const VekMathVector toCentre = ring.centre - axis.GetOrigin();
  const VekMathVector beside = toCentre - directions[2] * (toCentre * directions[2]);
  const double aside = beside.Norm(), radius = ring.first.Norm();
  // In resolutions. On a ball other rings have a form, too; others of one contact lie nearly around both axes.
  const double onAxis = (isBall ? 0.01 : 1) * pair.resolution;
  if (aside <= onAxis && (normal ^ directions[2]).Norm() * radius <= onAxis) {
    on.kind_ = kParallel;
  } else if (isBall) {
    on.kind_ = kOnBall;
    const VekMathVector parts[3] = {toCentre, ring.first, ring.second};
    const double size = std::hypot(toCentre.Norm(), radius);
    for (int i = 0; i < 3; ++i)
      for (int k = 0; k < 3; ++k) on.place_[i][k] = parts[i] * directions[k] / size;
    // In resolutions. Round the pole of a part the ring would leave the limits, and come back on the other side.
    constexpr double kAtPole = 0.1, kAtPoleOfPart = 1;
    const bool isWhole = on.high_[0] - on.low_[0] > Vek2PI - kRounding;
    on.MeetPoles((isWhole ? kAtPole : kAtPoleOfPart) * pair.resolution / size);
  } else if (basic->IsATypeOf(VekTorus::kType)) {
    on.kind_ = kMeridian;
  } else {
    return std::nullopt;
  }
  if (on.kind_ != kOnBall) {
    // One place and the direction there determine the rest.
    VekSurParam start;
    const VekMathPoint place = ring.centre + ring.first - (on.kind_ == kParallel ? beside : VekMathVector());
    if (!basic->InvertPoint(place, basic->GetMaxLimits(), start)) return std::nullopt;
    double x[2];
    VekMathVector along[2];
    start.GetParams(x[0], x[1]);
    basic->EvalFirstDeriv(start, along[0], along[1]);
    const int moving = on.kind_ == kParallel ? 0 : 1;
    const VekSurNaturalMap &own = on.maps_[moving], &other = on.maps_[1 - moving];
    on.shift_ = own.ToNatural(x[moving]), on.fixed_ = other.ToNatural(x[1 - moving]);
    on.sense_ = (along[moving] * ring.second) * own.unit > 0 ? 1 : -1;
  }
  on.isTurned_ = !isBall && basic->GetPeriodV() > 0;
  on.FindCuts();
  return on.LiesOn(ring) ? std::optional(on) : std::nullopt;
}

bool VekRingOnSurface::LiesOn(const VekRing& ring) const {
  const VekSurface& basic = *pair_.surface[side_]->GetBasicSurface();
  for (const double angle : {0.1, 2.2, 4.3}) {
    double natural[2], x[2], first[2], second[2];
    EvalNatural(angle, angle, natural, first, second);  // wherever the limits are
    for (int d = 0; d < 2; ++d) x[order_[d]] = maps_[d].ToParameter(natural[d]);
    const VekMathPoint place = ring.centre + ring.first * std::cos(angle) + ring.second * std::sin(angle);
    if (basic.EvalPoint(basic.CreateParam(x[0], x[1])).DistanceTo(place) > pair_.resolution) return false;
  }
  return true;
}

// Where cosine cos(s) + sine sin(s) + constant = 0: that is how far the ring is beyond a border. One that stays beyond
// it meets it where it comes within `near`. `half` is a direction on whose side the place must lie, or null.
void VekRingOnSurface::AddCuts(double cosine, double sine, double constant, double near, const double* half) {
  const double size = std::hypot(cosine, sine), hair = size * kRounding;
  if (size <= kRounding || constant < -size - hair || constant > size + std::max(near, hair)) return;
  const double phase = std::atan2(sine, cosine), away = std::acos(std::clamp(-constant / size, -1., 1.));
  for (const double angle : {phase + away, phase - away}) {
    double along = 0;
    for (int k = 0; k < 2 && half; ++k)
      along += half[k] * (place_[0][k] + place_[1][k] * std::cos(angle) + place_[2][k] * std::sin(angle));
    if (along >= 0) cuts_.push_back(angle);
  }
}

void VekRingOnSurface::SetPlane(const VekPlane& plane, const VekRing& ring) {
  kind_ = kInPlane;
  VekMathPlane frame;
  plane.GetPlane(frame);
  const VekMathVector directions[2] = {frame.GetFirstDirection(), frame.GetSecondDirection()},
                      parts[3] = {ring.centre - frame.GetOrigin(), ring.first, ring.second};
  for (int i = 0; i < 3; ++i)
    for (int k = 0; k < 2; ++k) place_[i][k] = parts[i] * directions[k];
  for (int k = 0; k < 2; ++k)
    for (const auto& [border, out] : {std::pair(low_[k], -1.), std::pair(high_[k], 1.)})
      AddCuts(out * place_[1][k], out * place_[2][k], out * (place_[0][k] - border), GetMargin(k), nullptr);
  SortCuts();
}

void VekRingOnSurface::SetTurned(const VekRevolutionSurface& turned, const VekRing& ring) {
  kind_ = kParallel, fixed_ = ring.profile[side_];
  VekMathVector along, around;
  const VekSurParam start = turned.CreateParam(fixed_, maps_[0].ToParameter(0));
  turned.EvalFirstDeriv(start, along, around);
  const VekMathVector out = turned.EvalPoint(start) - ring.centre, next = around * maps_[0].unit;  // both of one length
  shift_ = std::atan2(ring.first * next, ring.first * out);
  sense_ = (out ^ next) * (ring.first ^ ring.second) > 0 ? 1 : -1;
  FindCuts();
}

// A ring that misses a pole by almost nothing shall pass through it, because beside the pole the longitude would turn
// at once. The ring is moved there, by less and less towards its other side.
void VekRingOnSurface::MeetPoles(double near) {
  const double top = std::atan2(place_[2][2], place_[1][2]), cosine = std::cos(top), sine = std::sin(top);
  double moves[2][2] = {};
  for (const int isSouth : {0, 1}) {
    double place[3];
    const double sign = isSouth ? -1 : 1;
    for (int k = 0; k < 3; ++k) place[k] = place_[0][k] + sign * (cosine * place_[1][k] + sine * place_[2][k]);
    if (std::hypot(place[0], place[1]) > near || sign * place[2] < 0) continue;
    std::copy_n(place, 2, moves[isSouth]);
    cuts_.push_back(isSouth ? top + VekPI : top);
  }
  for (int k = 0; k < 2; ++k) {
    const double half = 0.5 * (moves[0][k] - moves[1][k]);
    place_[0][k] -= 0.5 * (moves[0][k] + moves[1][k]), place_[1][k] -= half * cosine, place_[2][k] -= half * sine;
  }
}

void VekRingOnSurface::FindCuts() {
  if (kind_ != kOnBall) {
    const int moving = kind_ == kParallel ? 0 : 1;
    for (const double end : {low_[moving], high_[moving]}) cuts_.push_back(sense_ * (end - shift_));
  } else {
    for (const auto& [longitude, out] : {std::pair(low_[0], -1.), std::pair(high_[0], 1.)}) {
      const double half[2] = {std::cos(longitude), std::sin(longitude)};
      double across[3];
      for (int i = 0; i < 3; ++i) across[i] = out * (half[0] * place_[i][1] - half[1] * place_[i][0]);
      AddCuts(across[1], across[2], across[0], GetMargin(0), half);
    }
    for (const auto& [latitude, out] : {std::pair(low_[1], -1.), std::pair(high_[1], 1.)})
      if (std::fabs(latitude) < VekPIBY2 - kRounding)
        AddCuts(out * place_[1][2], out * place_[2][2], out * (place_[0][2] - std::sin(latitude)), GetMargin(1),
                nullptr);
  }
  SortCuts();
}

void VekRingOnSurface::SortCuts() {
  // What begins at 0 stays the first piece, also when rounding puts it a hair before that.
  for (double& cut : cuts_) cut -= Vek2PI * std::floor(cut / Vek2PI + kRounding);
  std::sort(cuts_.begin(), cuts_.end());
}

double VekRingOnSurface::GetMargin(int d) const {
  return pair_.resolution / (pair_.speed[2 * side_ + order_[d]] * std::fabs(maps_[d].unit));
}

bool VekRingOnSurface::IsInside(double angle) const {
  double x[2], first[2], second[2];
  EvalNatural(angle, angle, x, first, second);
  for (int d = 0; d < 2; ++d) {
    // At the pole of a ball all longitudes are one place.
    const double near = kind_ == kOnBall && d == 0
                            ? pair_.resolution / (std::max(std::cos(x[1]), kRounding) * std::fabs(maps_[d].unit))
                            : GetMargin(d);
    if (x[d] < low_[d] - near || x[d] > high_[d] + near) return false;
  }
  return true;
}

void VekRingOnSurface::Eval(double angle, double from, double x[2], double first[2], double second[2]) const {
  double natural[3][2];
  EvalNatural(angle, from, natural[0], natural[1], natural[2]);
  for (int d = 0; d < 2; ++d) {
    const VekSurNaturalMap& map = maps_[d];
    const int k = order_[d];
    const double value = map.ToParameter(natural[0][d]);
    x[k] = std::clamp(value, pair_.domain.GetMin(2 * side_ + k), pair_.domain.GetMax(2 * side_ + k));
    constexpr double kHair = 1e-3;  // of the margin: less is rounding, also where a cut is
    const bool isHeld = std::fabs(value - x[k]) > kHair * GetMargin(d) * std::fabs(map.unit);  // by the border
    first[k] = isHeld ? 0 : natural[1][d] * map.unit, second[k] = isHeld ? 0 : natural[2][d] * map.unit;
  }
}

void VekRingOnSurface::EvalNatural(double angle, double from, double x[2], double first[2], double second[2]) const {
  // The turn in which a value lies inside, or next to the limits.
  const auto turnInside = [&](double value, int d) {
    const double middle = 0.5 * (low_[d] + high_[d]);
    return Vek2PI * std::round((middle - value) / Vek2PI);
  };
  std::fill_n(first, 2, 0.), std::fill_n(second, 2, 0.);
  if (kind_ == kInPlane) {
    const double cosine = std::cos(angle), sine = std::sin(angle);
    for (int k = 0; k < 2; ++k) {
      const double a = place_[1][k], b = place_[2][k];
      x[k] = place_[0][k] + a * cosine + b * sine, first[k] = b * cosine - a * sine, second[k] = -a * cosine - b * sine;
    }
    return;
  }
  if (kind_ != kOnBall) {
    const int moving = kind_ == kParallel ? 0 : 1;
    x[moving] = sense_ * angle + shift_, x[1 - moving] = fixed_;
    x[moving] += turnInside(sense_ * from + shift_, moving);
    if (moving == 1 || isTurned_) x[1 - moving] += turnInside(fixed_, 1 - moving);
    first[moving] = sense_;
    return;
  }
  double p[4][3];  // with derivatives
  const double c = std::cos(angle), s = std::sin(angle);
  for (int k = 0; k < 3; ++k) {
    const double a = place_[1][k], b = place_[2][k];
    p[0][k] = place_[0][k] + a * c + b * s, p[1][k] = b * c - a * s;
    p[2][k] = -a * c - b * s, p[3][k] = -p[1][k];
  }
  const double square = p[0][0] * p[0][0] + p[0][1] * p[0][1], radius = std::sqrt(square);
  const auto cross = [&](int i, int j) { return p[i][0] * p[j][1] - p[i][1] * p[j][0]; };
  const auto dot = [&](int i, int j) { return p[i][0] * p[j][0] + p[i][1] * p[j][1]; };
  if (radius > kRounding) {
    x[0] = std::atan2(p[0][1], p[0][0]);
    x[1] = std::atan2(p[0][2], radius);
    first[0] = cross(0, 1) / square, second[0] = (cross(0, 2) - 2 * first[0] * dot(0, 1)) / square;
    first[1] = p[1][2] / radius, second[1] = (p[2][2] + p[0][2] * first[1] * first[1]) / radius;
  } else {
    // Through the pole the place beside it is h (p' + h p'' / 2 + h^2 p''' / 6): the longitude is that of the bracket.
    const double way = from < angle ? -1 : 1, speed = std::hypot(p[1][0], p[1][1]), pole = p[0][2] > 0 ? 1 : -1;
    x[0] = std::atan2(way * p[1][1], way * p[1][0]), x[1] = pole * VekPIBY2;
    first[0] = cross(1, 2) / (2 * speed * speed);
    second[0] = (cross(1, 3) / 3 - first[0] * dot(1, 2)) / (speed * speed);
    first[1] = -pole * way * speed, second[1] = -pole * way * dot(1, 2) / speed;
  }
  // On a seam both turns are possible. The right one continues inside.
  x[0] += turnInside(x[0], 0);
  constexpr double kBeside = 1e-3;  // in longitude, which may turn at once beside a pole
  const double fastest = std::max({1., std::fabs(first[0]), std::sqrt(std::fabs(second[0]))}),
               way = std::copysign(kBeside / fastest, from - angle),
               beside = x[0] + way * (first[0] + 0.5 * way * second[0]);  // the ring may only touch it
  constexpr double kCut = 1e-7;  // where the ring turns back, a cut is no more exact
  const double hair = std::fabs(beside - x[0]) <= kRounding * kBeside ? kRounding : 0;  // it runs along the seam
  if (beside > high_[0] - hair && x[0] - Vek2PI >= low_[0] - kCut)
    x[0] -= Vek2PI;
  else if (beside < low_[0] - hair && x[0] + Vek2PI <= high_[0] + kCut)
    x[0] += Vek2PI;
}

std::vector<VekRingCut> VekMergeRingCuts(std::vector<double> angles, double near) {
  std::sort(angles.begin(), angles.end());
  std::vector<VekRingCut> cuts;
  for (const double angle : angles)
    if (!cuts.empty() && angle - cuts.back().last <= near)
      cuts.back().last = angle;
    else
      cuts.push_back({angle, angle});
  return cuts;
}
