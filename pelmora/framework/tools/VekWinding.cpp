#include "VekWinding.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekFollowEdgeCurves.h"
#include "VekHelix.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekPLine.h"
#include "VekTolerance.h"

namespace {

std::optional<VekMathLine> FindAxis(const VekCurve& given) {
  const VekCurve* const curve = VekFollowEdgeCurves(&given);
  if (!curve) return std::nullopt;
  if (curve->IsATypeOf(VekHelix::kType)) {
    const auto* const helix = static_cast<const VekHelix*>(curve);
    if (helix->GetPitch() == 0 || helix->GetTaper() != 0) return std::nullopt;
    VekMathLine axis;
    helix->GetAxis(axis);
    return axis;
  }
  if (!curve->IsATypeOf(VekPLine::kType)) return std::nullopt;
  const VekSurface* const support = static_cast<const VekPLine*>(curve)->GetSurface();
  if (!support || !support->IsATypeOf(VekCylinder::kType)) return std::nullopt;
  VekMathAxis frame;
  static_cast<const VekCylinder*>(support)->GetAxis(frame);
  return VekMathLine(frame.GetOrigin(), frame.GetThirdDirection());
}

// A curve on an unrolled cylinder: angle + turn * t, height + rise * t.
struct Unrolled {
  double radius, angle, turn, height, rise;

  Unrolled(const VekCurve& curve, const VekMathLine& axis) {
    const double t = curve.GetMaxLimits().GetLowParam();
    VekMathPoint place;
    VekMathVector along, first, second;
    curve.Eval(curve.CreateParam(t), VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &along);
    VekMathFrameOf(axis.GetDirection(), first, second);
    const VekMathVector out = place - axis.Project(place);
    radius = out.Norm();
    turn = radius > 0 ? along * (axis.GetDirection() ^ out) / (radius * radius) : 0;
    angle = std::atan2(out * second, out * first) - turn * t;
    rise = along * axis.GetDirection();
    height = (place - axis.GetOrigin()) * axis.GetDirection() - rise * t;
  }
};

}  // namespace

VekWinding::VekWinding(const VekMathLine& axis, const VekCurve& curve, const VekCrvLimits& limits)
    : axis_(axis), limits_(limits) {
  const Unrolled line(curve, axis);
  radius_ = line.radius, pitch_ = std::fabs(Vek2PI * line.rise / line.turn);
  height_ = line.height, rise_ = line.rise;
}

std::optional<VekWinding> VekWinding::Find(const VekCurve& curve, const VekCrvLimits& limits, double few) {
  if (limits.IsEmpty()) return std::nullopt;
  const std::optional<VekMathLine> axis = FindAxis(curve);
  if (!axis) return std::nullopt;
  const VekWinding winding(*axis, curve, limits);
  return winding.pitch_ > 0 && winding.GetNumberOfTurns() > few ? std::optional(winding) : std::nullopt;
}

VekCrvLimits VekWinding::GetTurnsBetween(double low, double high) const {
  double from = (low - pitch_ - height_) / rise_, to = (high + pitch_ - height_) / rise_, first, last;
  if (from > to) std::swap(from, to);
  limits_.GetExtremities(first, last);
  const double turn = pitch_ / std::fabs(rise_);
  from = std::clamp(from, first, last - turn), to = std::clamp(to, first + turn, last);
  return VekCrvLimits(from, to, limits_.GetReference());
}

void VekWinding::AddStops(double low, double high, std::vector<double>& stops, double turns) const {
  const double step = turns * pitch_ / std::fabs(rise_);
  const int count = static_cast<int>((high - low) / step);
  for (int i = 1; i <= count; ++i)
    if (const double stop = low + i * step; stop < high) stops.push_back(stop);
}

// The place straight before the point is at most half a pitch away in height, or at an end.
VekCrvLimits VekWinding::GetTurnsAt(const VekMathPoint& point) const {
  const double height = GetHeight(point);
  return GetTurnsBetween(height, height);
}

// At a foot the way up and the way round outweigh each other: the height times the pitch is at most the radius of the
// curve times that of the point.
VekCrvLimits VekWinding::GetTurnsWithFeet(const VekMathPoint& point) const {
  const double height = GetHeight(point), reach = Vek2PI * radius_ * axis_.DistanceTo(point) / pitch_;
  return GetTurnsBetween(height - reach, height + reach);
}

VekCrvLimits VekWinding::GetTurnsWithFeet(const VekMathBox& box) const {
  if (box.IsEmpty()) return limits_;
  double x[6], low = HUGE_VAL, high = -HUGE_VAL, farthest = 0;
  box.GetLimits(x);
  for (int corner = 0; corner < 8; ++corner) {
    const VekMathPoint at(x[corner & 1], x[2 + (corner >> 1 & 1)], x[4 + (corner >> 2)]);
    low = std::min(low, GetHeight(at)), high = std::max(high, GetHeight(at));
    farthest = std::max(farthest, axis_.DistanceTo(at));
  }
  const double reach = Vek2PI * radius_ * farthest / pitch_;
  return GetTurnsBetween(low - reach, high + reach);
}

VekCrvLimits VekWinding::GetTurnsWithFeet(const VekCurve& other, const VekCrvLimits& part) const {
  VekMathBox box = other.GetBoundingBox(part);
  VekCrvLimits turns = GetTurnsWithFeet(box);
  const std::unique_ptr<VekMathCurve> form(other.HasMathCurve() ? other.CreateMathCurve() : nullptr);
  if (!form || !form->IsATypeOf(VekMathCurve::kLine)) return turns;
  // Of an endless line only the part matters that faces the turns, which leaves fewer of them, and so on.
  constexpr int kMostSteps = 30;
  const auto& line = static_cast<const VekMathLine&>(*form);
  const VekMathVector along = line.GetDirection();
  const double across = radius_ * (along ^ axis_.GetDirection()).Norm();
  for (int i = 0; i < kMostSteps; ++i) {
    double from = HUGE_VAL, to = -HUGE_VAL;
    for (const double t : {turns.GetLowParam(), turns.GetHighParam()}) {
      const VekMathPoint centre = axis_.GetOrigin() + (height_ + rise_ * t) * axis_.GetDirection();
      const double foot = (centre - line.GetOrigin()) * along;
      from = std::min(from, foot - across), to = std::max(to, foot + across);
    }
    from = std::max(from, part.GetLowParam() * line.GetScale()),
    to = std::min(to, part.GetHighParam() * line.GetScale());
    if (!(from < to)) return turns;
    turns = GetTurnsWithFeet(VekMathBox(line.GetOrigin() + from * along, line.GetOrigin() + to * along));
  }
  return turns;
}

std::optional<VekCrvLimits> VekWinding::GetTurnsNear(const VekCurve& other, const VekCrvLimits& part,
                                                     double distance) const {
  double low = -HUGE_VAL, high = HUGE_VAL;
  const VekMathBox box = other.GetBoundingBox(part);
  if (!box.IsEmpty()) {
    double x[6];
    box.GetLimits(x);
    low = HUGE_VAL, high = -HUGE_VAL;
    for (int corner = 0; corner < 8; ++corner) {
      const double height = GetHeight(VekMathPoint(x[corner & 1], x[2 + (corner >> 1 & 1)], x[4 + (corner >> 2)]));
      low = std::min(low, height - distance), high = std::max(high, height + distance);
    }
  }
  // An endless line or winding has an endless box, but passes the cylinder in one place.
  std::optional<VekMathLine> line = FindAxis(other);
  double reach = radius_ + distance;
  if (line) {
    reach += Unrolled(other, *line).radius;
  } else if (other.HasMathCurve()) {
    const std::unique_ptr<VekMathCurve> form(other.CreateMathCurve());
    if (form && form->IsATypeOf(VekMathCurve::kLine)) line = static_cast<const VekMathLine&>(*form);
  }
  if (line) {
    constexpr double kParallel = 1e-9;
    const VekMathVector &along = axis_.GetDirection(), across = along ^ line->GetDirection(),
                        between = line->GetOrigin() - axis_.GetOrigin();
    const double sine = across.Norm();
    if (sine > kParallel) {
      const double gap = std::fabs(between * across) / sine;
      if (gap > reach) return std::nullopt;
      const double middle = (between ^ line->GetDirection()) * across / (sine * sine),
                   half = std::sqrt(reach * reach - gap * gap) / sine;
      low = std::max(low, middle - half), high = std::min(high, middle + half);
    }
  }
  const auto [first, last] =
      std::minmax({height_ + rise_ * limits_.GetLowParam(), height_ + rise_ * limits_.GetHighParam()});
  if (low > high || low - pitch_ > last || high + pitch_ < first) return std::nullopt;
  return GetTurnsBetween(low, high);
}

std::optional<VekWindingPair> VekWindingPair::Find(const VekCurve* const curves[2], const VekCrvLimits limits[2],
                                                   double few) {
  constexpr double kSameAxis = 1e-3, kParallel = 1e-12;  // resolutions; a sine
  const bool isLong[2] = {VekWinding::Find(*curves[0], limits[0], few).has_value(),
                          VekWinding::Find(*curves[1], limits[1], few).has_value()};
  if (!isLong[0] && !isLong[1]) return std::nullopt;
  const int winding = isLong[0] ? 0 : 1;
  const VekCurve& other = *curves[1 - winding];
  const VekMathLine axis = *FindAxis(*curves[winding]);
  std::optional<VekMathLine> second = FindAxis(other);
  const bool isWound = second.has_value();
  if (!isWound && other.HasMathCurve()) {
    const std::unique_ptr<VekMathCurve> form(other.CreateMathCurve());
    if (form && form->IsATypeOf(VekMathCurve::kLine)) second = static_cast<const VekMathLine&>(*form);
  }
  if (!second) return std::nullopt;
  const VekTolerance& model = other.GetToleranceObject();
  const double same = kSameAxis * model.Resolution();
  if ((axis.GetDirection() ^ second->GetDirection()).Norm() * model.ModelSize() > same ||
      (isWound && axis.DistanceTo(second->GetOrigin()) > same))
    return std::nullopt;

  const Unrolled lines[2] = {{*curves[0], axis}, {*curves[1], axis}};
  const Unrolled &a = lines[0], &b = lines[1];
  VekWindingPair pair;
  pair.radius[0] = a.radius, pair.radius[1] = b.radius;
  const double round = std::max(a.radius, b.radius), angle = b.angle - a.angle, height = b.height - a.height;
  const double determinant = b.turn * a.rise - a.turn * b.rise;
  const double speeds = std::hypot(round * a.turn, a.rise) * std::hypot(round * b.turn, b.rise);
  pair.sine = round * std::fabs(determinant) / speeds;
  if (pair.sine <= kParallel) {
    // Along a line of the cylinder the curves meet it in turn.
    const double pitch = std::fabs(Vek2PI * a.rise / a.turn);
    const double apart = std::fabs(std::remainder(height - a.rise / a.turn * angle, pitch));
    pair.sine = 0, pair.gap = apart * round * std::fabs(a.turn) / std::hypot(round * a.turn, a.rise);
    return pair;
  }
  // a.turn s - b.turn t = angle + 2 pi k, a.rise s - b.rise t = height
  const double start[2] = {(b.turn * height - b.rise * angle) / determinant,
                           (a.turn * height - a.rise * angle) / determinant};
  const double step[2] = {-b.rise * Vek2PI / determinant, -a.rise * Vek2PI / determinant};
  double from = -HUGE_VAL, to = HUGE_VAL;
  for (int i = 0; i < 2; ++i) {
    double low, high;
    limits[i].GetExtremities(low, high);
    const double ends[2] = {(low - start[i]) / step[i], (high - start[i]) / step[i]};
    from = std::max(from, std::min(ends[0], ends[1])), to = std::min(to, std::max(ends[0], ends[1]));
  }
  from = std::ceil(from), to = std::floor(to);
  if (!(from <= to)) return pair;
  pair.count = static_cast<long>(to - from) + 1;
  for (int i = 0; i < 2; ++i) pair.first[i] = start[i] + from * step[i], pair.step[i] = step[i];
  return pair;
}
