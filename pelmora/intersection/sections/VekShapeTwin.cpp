/*
 * Builds an exact plane, cylinder, cone, sphere or torus over the same piece as a surface that was
 * recognized as such a shape, and carries parameters from it back to that surface. The searches
 * differ in how they get the aligned shape, then hand it to Make, which measures the surface in
 * the middle of its limits and of its four borders. Make also records which parameters belong
 * together and their values at both ends. Translate relies on this record, and IsTurned on
 * Translate. Without a shape, or if it does not fit the limits, the result is null.
 */
#include "pelmora/intersection/VekShapeTwin.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekAlignedShapes.h"
#include "VekCone.h"
#include "VekCutterMap.h"
#include "VekCylinder.h"
#include "VekEvalOnce.h"
#include "VekGeoFactory.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTolerance.h"
#include "VekTorus.h"

VekShapeTwin::VekShapeTwin() = default;
VekShapeTwin::~VekShapeTwin() = default;

namespace {

// From where a parameter begins to where it ends.
struct Range {
  double from, to;
  double GetLow() const { return std::min(from, to); }
  double GetHigh() const { return std::max(from, to); }
};

// How an angle runs along a parameter, by where it is at its ends and between them; a whole turn has exactly the length
// of one.
Range FollowAngle(double from, double middle, double to, bool grows, double slack) {
  // Shifts the next angle by whole turns until it lies at or after the last one in the direction
  // of travel, by less than a turn. Growing from 3, an angle of -3 becomes 3.28.
  const auto follow = [&](double last, double next) {
    const double turn = grows ? Vek2PI : -Vek2PI;
    return next + turn * std::ceil((last - next) / turn);
  };
  // The ends of a whole turn have the same angle, and only by way of the middle do they come out a
  // turn apart: 0, 3.14 and 0 give 0 to 6.28.
  Range range{from, follow(follow(from, middle), to)};
  const double turn = range.to - range.from;
  if (std::abs(std::abs(turn) - Vek2PI) <= slack) range.to = range.from + std::copysign(Vek2PI, turn);
  return range;
}

}  // namespace

std::unique_ptr<VekShapeTwin> VekShapeTwin::Find(VekGeoFactory* factory, const VekSurface& surface,
                                                 const VekSurLimits& limits) {
  return Make(factory, surface, limits,
              VekAlignedShape::Find(surface, limits, factory->GetToleranceObject().Resolution()));
}

std::unique_ptr<VekShapeTwin> VekShapeTwin::Find(VekGeoFactory* factory, const VekSurface& surface,
                                                 const VekSurLimits& limits, const VekCurve& curve) {
  return Make(factory, surface, limits,
              VekAlignedShape::Find(surface, limits, factory->GetToleranceObject().Resolution(), curve));
}

std::unique_ptr<VekShapeTwin> VekShapeTwin::Find(VekGeoFactory* factory, const VekSurface& surface,
                                                 const VekSurLimits& limits, const VekMathPoint& point) {
  return Make(factory, surface, limits,
              VekAlignedShape::Find(surface, limits, factory->GetToleranceObject().Resolution(), point));
}

std::array<std::unique_ptr<VekShapeTwin>, 2> VekShapeTwin::FindPair(VekGeoFactory* factory,
                                                                    const VekSurface* const* surfaces,
                                                                    const VekSurLimits* limits) {
  const auto shapes = VekAlignedShape::FindPair(surfaces, limits, factory->GetToleranceObject().Resolution());
  std::array<std::unique_ptr<VekShapeTwin>, 2> twins;
  // Either twin may be null without the other.
  for (const size_t s : {0, 1}) twins[s] = Make(factory, *surfaces[s], limits[s], shapes[s]);
  return twins;
}

std::unique_ptr<VekShapeTwin> VekShapeTwin::Make(VekGeoFactory* factory, const VekSurface& surface,
                                                 const VekSurLimits& limits,
                                                 const std::optional<VekAlignedShape>& aligned) {
  if (!aligned) return nullptr;
  const VekSimpleShape& shape = aligned->meant;
  const double resolution = factory->GetToleranceObject().Resolution();
  std::unique_ptr<VekShapeTwin> found(new VekShapeTwin);
  // The map is given a bare pointer to the shape, so the twin holds on to the shape too.
  found->shape_ = aligned->own, found->map_ = std::make_unique<VekCutterMap>(surface, found->shape_.get());
  auto& ends = found->own_;
  limits.GetExtremities(ends[0][0], ends[1][0], ends[0][1], ends[1][1]);
  const int around = shape.around, along = 1 - around;
  const double middles[] = {std::midpoint(ends[0][0], ends[0][1]), std::midpoint(ends[1][0], ends[1][1])};
  const auto eval = [&](double u, double v) { return VekEvalOnce(surface, u, v) - shape.origin; };
  // The first index is the parameter that is held at its low or high end, the second tells which
  // end. Like all places measured here, they are relative to the origin of the shape.
  const VekMathVector borders[2][2] = {{eval(ends[0][0], middles[1]), eval(ends[0][1], middles[1])},
                                       {eval(middles[0], ends[1][0]), eval(middles[0], ends[1][1])}};
  const auto& [x, y, z] = shape.directions;
  if (shape.kind == VekSimpleShape::Flat) {
    // Along the longer sides. Only a rectangle has such limits.
    const VekMathVector sides[] = {borders[0][1] - borders[0][0], borders[1][1] - borders[1][0]};
    const double lengths[] = {sides[0].Norm(), sides[1].Norm()};
    constexpr double kSquare = 2;  // in resolutions
    // The shorter side may lean along the longer one by two resolutions. With sides of 10 and 4
    // and a resolution of 0.001 the product may reach 0.02, a lean of 0.002. The negated form
    // refuses NaN as well.
    if (!(std::abs(sides[0] * sides[1]) <= kSquare * resolution * std::max(lengths[0], lengths[1]))) return nullptr;
    // An error at the ends turns the longer side less, so that one gives the direction. If it is
    // the second side, its cross product with the normal stands in for the first. Either range may
    // then run downwards: the limits get it sorted, while exact_ keeps its direction.
    VekMathVector first = lengths[0] >= lengths[1] ? sides[0] : sides[1] ^ z;
    first = first - z * (first * z);
    first.Normalize();
    const VekMathPlane plane(shape.origin, first, z ^ first);
    const VekMathVector second = z ^ first;
    const Range u{borders[0][0] * first, borders[0][1] * first}, v{borders[1][0] * second, borders[1][1] * second};
    auto* const exact = factory->CreatePlane(plane);
    found->twin_.reset(exact);
    if (!exact) return nullptr;
    exact->SetLimits(VekSurLimits(u.GetLow(), v.GetLow(), u.GetHigh(), v.GetHigh(), exact->GetParamReference()));
    for (const int k : {0, 1}) {
      const Range& range = k == 0 ? u : v;
      found->parameter_[k] = k, found->exact_[k][0] = range.from, found->exact_[k][1] = range.to;
    }
    return found;
  }
  const double radius = shape.radius, major = shape.majorRadius;
  const VekMathVector middle = eval(middles[0], middles[1]), &bottom = borders[along][0], &top = borders[along][1];
  const double away = std::hypot(middle * x, middle * y);
  // A middle on the axis has no direction away from it, and the distances below are measured along
  // that direction.
  if (!(away > resolution)) return nullptr;
  // This distance from the axis has a sign: beyond the axis it is negative. So a profile that runs
  // over a pole can be told from one that ends there.
  const auto getAway = [&](const VekMathVector& way) {  // to the side of the middle
    return ((way * x) * (middle * x) + (way * y) * (middle * y)) / away;
  };
  const auto snap = [&](double value, double to, double slack) { return std::abs(value - to) <= slack ? to : value; };
  // Where the axis of the meant shape points against that of the surface's own one, an angle that
  // grows about one falls about the other.
  const auto grows = [&](int k) {  // whether the angle does, with the parameter
    const VekParameterLaw& law = aligned->own->laws[k];
    return (law.Eval(law.GetLow()).first > 0) == (z * aligned->own->directions[2] > 0);
  };
  const auto getAngle = [&](const VekMathVector& way) { return std::atan2(way * y, way * x); };
  Range turn = FollowAngle(getAngle(borders[around][0]), getAngle(middle), getAngle(borders[around][1]), grows(around),
                           resolution / away);
  // What begins beside the origin was meant to begin there, as pipes and bends that continue each other.
  const double moved = 2 * resolution;  // as each of both may be off by one
  constexpr double kRounding = 1e-12;
  // Measured before the ends are moved. The end of a whole turn then follows its beginning, and
  // snapping cannot make the turn a little shorter or longer.
  const double whole = turn.to - turn.from;
  turn.from = snap(turn.from, 0, moved / away);
  turn.to = std::abs(std::abs(whole) - Vek2PI) <= kRounding ? turn.from + whole : snap(turn.to, 0, moved / away);
  const double start = turn.GetLow(), more = turn.GetHigh() - start;
  const double end = std::abs(more - Vek2PI) <= kRounding ? Vek2PI : more;
  // The axis is turned to the lowest angle, so the twin runs from 0 to `end` whichever way the
  // parameter goes.
  const VekMathVector first = x * std::cos(start) + y * std::sin(start);
  const VekMathAxis axis(shape.origin, first, z ^ first, z);
  if (!(end <= Vek2PI)) return nullptr;
  Range profile{};
  const auto follow = [&] {
    // The angle along the profile circle. The slack is one resolution of arc: at a radius of 5 and
    // a resolution of 0.001 it is 0.0002.
    const auto measure = [&](const VekMathVector& way) { return std::atan2(way * z, getAway(way) - major); };
    return FollowAngle(measure(bottom), measure(middle), measure(top), grows(along), resolution / radius);
  };
  switch (shape.kind) {
    case VekSimpleShape::Cylinder:
      profile = {snap(bottom * z, 0, moved), snap(top * z, 0, moved)};
      found->twin_.reset(factory->CreateCylinder(axis, radius, profile.GetLow(), profile.GetHigh(), 0, end));
      break;
    case VekSimpleShape::Cone: {
      // The distance from the origin along the side of the cone. With a sine of 0.5 and a cosine
      // of 0.866, a place 1 away from the axis and 1.732 up gives 0.5 + 1.5 = 2.
      const auto measure = [&](const VekMathVector& way) {
        return snap(getAway(way) * shape.sine + way * z * shape.cosine, 0, resolution);
      };
      profile = {measure(bottom), measure(top)};
      // Below 0 the piece would run through the tip into the other half of the cone.
      if (profile.GetLow() < 0) return nullptr;
      found->twin_.reset(factory->CreateCone(axis, 0, std::atan2(shape.cosine, shape.sine), 0, end, profile.GetLow(),
                                             profile.GetHigh()));
      break;
    }
    case VekSimpleShape::Ball: {
      profile = follow();
      for (double* const pole : {&profile.from, &profile.to})
        for (const double to : {-VekPIBY2, VekPIBY2}) *pole = snap(*pole, to, moved / radius);
      // An end beside a pole has been moved onto it by now. One that still lies beyond means that
      // the piece runs over the pole, which a range of latitudes cannot express.
      if (profile.GetLow() < -VekPIBY2 || profile.GetHigh() > VekPIBY2) return nullptr;
      found->twin_.reset(factory->CreateSphere(axis, radius, 0, end, profile.GetLow(), profile.GetHigh()));
      break;
    }
    case VekSimpleShape::Ring: {
      profile = follow();
      // What begins beside its top or another quarter was meant to begin there: a hair between them is no part of it.
      const double way = profile.to - profile.from;
      const auto snapToQuarter = [&](double at) {
        return snap(at, VekPIBY2 * std::round(at / VekPIBY2), resolution / radius);
      };
      profile.from = snapToQuarter(profile.from);
      profile.to = std::abs(way) == Vek2PI ? profile.from + way : snapToQuarter(profile.to);
      found->twin_.reset(factory->CreateTorus(axis, major, 0, end, radius, profile.GetLow(), profile.GetHigh()));
      break;
    }
    case VekSimpleShape::Flat:
      break;
  }
  if (!found->twin_) return nullptr;
  double low[2], high[2];
  // The limits are read back from the twin, so that exact_ holds the very values it has at its
  // borders.
  found->twin_->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  found->parameter_[around] = 0, found->parameter_[along] = 1;
  for (const int k : {0, 1}) {
    const int other = found->parameter_[k];
    const Range& range = k == around ? turn : profile;
    // Where the angle or height falls while the surface's own parameter grows, the low end of that
    // parameter belongs to the high end of the twin's.
    found->exact_[k][0] = range.from < range.to ? low[other] : high[other];
    found->exact_[k][1] = range.from < range.to ? high[other] : low[other];
  }
  return found;
}

// Each parameter depends on one of the twin only. In a pole the other one would be lost.
void VekShapeTwin::Translate(const double* onTwin, double* own) const {
  double middle[2], at[2];
  for (const int k : {0, 1}) middle[parameter_[k]] = std::midpoint(exact_[k][0], exact_[k][1]);
  for (const int k : {0, 1}) {
    const int other = parameter_[k];
    // Also right for a range that runs downwards, as both differences change their sign: from 8 to
    // 2, a value of 5 gives 0.5.
    const double share = (onTwin[other] - exact_[k][0]) / (exact_[k][1] - exact_[k][0]);
    constexpr double kOnBorder = 1e-12;
    // Borders are matched exactly, without the rounding of the way through space. Values beyond a
    // border end up on it.
    if (share <= kOnBorder || share >= 1 - kOnBorder) {
      own[k] = own_[k][share < 0.5 ? 0 : 1];
      continue;
    }
    // The other parameter is held in the middle of its range, away from poles at its ends.
    std::copy_n(middle, 2, at);
    at[other] = onTwin[other];
    own[k] = map_->GetParams(twin_->EvalPoint(twin_->CreateParam(at[0], at[1])))[static_cast<size_t>(k)];
    // The map may answer a period off. The answer is moved next to the place expected from the
    // share: with a period of 6.28, an answer of -0.3 where 6 is expected becomes 5.98.
    if (const double period = map_->GetPeriod(static_cast<size_t>(k)); period > 0)
      own[k] += period * std::round((std::lerp(own_[k][0], own_[k][1], share) - own[k]) / period);
    own[k] = std::clamp(own[k], std::min(own_[k][0], own_[k][1]), std::max(own_[k][0], own_[k][1]));
  }
}

// Compares the normals at the middle of the twin and at the matching place of the surface. A
// negative product means that they point to opposite sides.
bool VekShapeTwin::IsTurned(const VekSurface& surface) const {
  double low[2], high[2], own[2];
  twin_->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const double middle[] = {std::midpoint(low[0], high[0]), std::midpoint(low[1], high[1])};
  Translate(middle, own);
  VekMathVector normals[2];
  surface.EvalNormal(surface.CreateParam(own[0], own[1]), normals[0]);
  twin_->EvalNormal(twin_->CreateParam(middle[0], middle[1]), normals[1]);
  return normals[0] * normals[1] < 0;
}
