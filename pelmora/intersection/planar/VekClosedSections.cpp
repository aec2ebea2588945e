#include "VekClosedSections.h"

#include <algorithm>
#include <cmath>

#include "VekCone.h"
#include "VekCylinder.h"
#include "VekMathConstants.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTolerance.h"
#include "VekTorus.h"

using Wave = VekAngularSection::Wave;
using Stretch = VekAngularSection::Stretch;

// The plane, and how its parameters count.
struct VekClosedSections::Sheet {
  explicit Sheet(const VekPlane& plane) : map{plane.GetMap(1), plane.GetMap(2)} {
    plane.GetAxis(origin, along[0], along[1]);
    normal = along[0] ^ along[1];
  }
  double GetHeight(const VekMathPoint& p) const { return (p - origin) * normal; }
  double Locate(const VekMathPoint& p, int k) const { return map[k].ToParameter((p - origin) * along[k]); }
  VekMathPoint origin;
  VekMathVector along[2], normal;
  const VekSurNaturalMap map[2];
};

// The axis of a surface of revolution.
struct VekClosedSections::Axis {
  explicit Axis(const VekCanonicalSurface& surface) : u(surface.GetMap(1)), v(surface.GetMap(2)) {
    VekMathAxis system;
    surface.GetAxis(system);
    origin = system.GetOrigin();
    system.GetDirections(x, y, z);
  }
  Wave Turn(const VekMathVector& d) const { return {d * x, d * y, 0}; }  // its part along the direction at an angle
  VekMathVector GetDirection(double angle) const { return x * std::cos(angle) + y * std::sin(angle); }
  VekMathPoint origin;
  VekMathVector x, y, z;
  const VekSurNaturalMap u, v;
};

// The point at w on the ruling at an angle: O + radius e + w (cosine e + sine Z).
struct VekClosedSections::TurnedLine : Axis {
  explicit TurnedLine(const VekCylinder& cylinder) : Axis(cylinder), radius(cylinder.GetRadius()), cosine(0), sine(1) {}
  explicit TurnedLine(const VekCone& cone)
      : Axis(cone), radius(cone.GetRadius()), cosine(std::cos(cone.GetAngle())), sine(std::sin(cone.GetAngle())) {}
  VekMathPoint Eval(double angle, double w) const {
    return origin + GetDirection(angle) * (radius + w * cosine) + z * (w * sine);
  }
  // How far the points at w = 0 are from the plane, and how much they gain with w.
  Wave GetHeight(const Sheet& sheet) const { return Turn(sheet.normal) * radius + Wave{0, 0, sheet.GetHeight(origin)}; }
  Wave GetGain(const Sheet& sheet) const { return Turn(sheet.normal) * cosine + Wave{0, 0, sine * (z * sheet.normal)}; }
  const double radius, cosine, sine;
};

namespace {

// The angles at which a wave vanishes, or comes that near to zero where it turns back. Those within `same` are one,
// across a seam, too.
std::vector<double> FindRulings(Wave wave, double near, double same, const Stretch& turn) {
  const double height = std::hypot(wave.a, wave.b), beside = std::fabs(wave.c) - height;
  if (beside > near) return {};
  if (beside > 0) wave.c = std::copysign(height, wave.c);
  std::vector<double> angles;
  constexpr double kRounding = 1e-10;
  VekAngularSection::Solve(wave, turn.start - kRounding, turn.end + kRounding, angles);
  for (double& angle : angles) angle = std::clamp(angle, turn.start, turn.end);
  std::sort(angles.begin(), angles.end());
  for (size_t i = 1; i < angles.size();)
    if (angles[i] - angles[i - 1] <= same)
      angles[i - 1] = 0.5 * (angles[i - 1] + angles[i]), angles.erase(angles.begin() + static_cast<long>(i));
    else
      ++i;
  if (angles.size() > 1 && angles.front() + Vek2PI - angles.back() <= same) angles.pop_back();
  return angles;
}

// Every ruling meets the plane once: at w = -height / gain.
VekAngularSection MakeSection(const Wave& height, const Wave& gain, const VekSurNaturalMap& v, const Wave plane[2]) {
  return {(height + gain * v.b) * -v.unit, plane[0], plane[1], gain};
}

}  // namespace

VekClosedSections::VekClosedSections(const VekSurface& surface, const VekPlane& plane, int planeSide,
                                     const VekTolerance& tolerance)
    : surface_(surface), plane_(plane), planeSide_(static_cast<size_t>(planeSide)), tolerance_(tolerance) {}

VekClosedSections::Place VekClosedSections::MakePlace(double u, double v, double x, double y) const {
  return planeSide_ == 0 ? Place{x, y, u, v} : Place{u, v, x, y};
}

bool VekClosedSections::Find(const VekSurLimits limits[2], const VekSurLimits starts[2]) {
  for (int i = 0; i < 2; ++i) {
    const VekSurLimits* const from = i == 0 ? limits : starts;
    Rectangle &own = own_[i], &plane = onPlane_[i];
    from[1 - planeSide_].GetExtremities(own.low[0], own.low[1], own.high[0], own.high[1]);
    from[planeSide_].GetExtremities(plane.low[0], plane.low[1], plane.high[0], plane.high[1]);
  }
  const bool isCylinder = surface_.IsATypeOf(VekCylinder::kType), isCone = surface_.IsATypeOf(VekCone::kType);
  if (!isCylinder && !isCone && !surface_.IsATypeOf(VekSphere::kType) && !surface_.IsATypeOf(VekTorus::kType))
    return false;
  const Axis axis(static_cast<const VekCanonicalSurface&>(surface_));
  constexpr double kRounding = 1e-12;
  if (std::fabs(axis.x * axis.y) + std::fabs(axis.y * axis.z) + std::fabs(axis.z * axis.x) > kRounding) return false;
  map_ = axis.u;
  const Sheet sheet(plane_);
  if (isCylinder) return FindOnRuledSurface(TurnedLine(static_cast<const VekCylinder&>(surface_)), sheet);
  if (isCone) return FindOnRuledSurface(TurnedLine(static_cast<const VekCone&>(surface_)), sheet);
  return FindParallels(axis, sheet);
}

bool VekClosedSections::FindOnRuledSurface(const TurnedLine& line, const Sheet& sheet) {
  const double resolution = tolerance_.Resolution(), epsilon = tolerance_.Epsg();
  const double w[2] = {line.v.ToNatural(own_[0].low[1]), line.v.ToNatural(own_[0].high[1])};
  const Stretch turn{map_.ToNatural(own_[0].low[0]), map_.ToNatural(own_[0].high[0])};
  const Wave height = line.GetHeight(sheet), gain = line.GetGain(sheet);
  const double rise = std::fabs(line.z * sheet.normal), tilt = (line.z ^ sheet.normal).Norm();
  double reach = line.radius;  // the longest way from the axis, or on a cone from the apex
  if (line.cosine == 0) {
    // Rulings that climb less than this lie in the plane or beside it; where it touches, a little more.
    constexpr double kLevel = 0.1;
    const double climb = rise * std::fabs(w[1] - w[0]);
    const Wave middle = height + gain * (0.5 * (w[0] + w[1]));
    const bool touches = std::fabs(std::fabs(middle.c) - line.radius) <= resolution;
    if (climb < (touches ? 1 : kLevel) * resolution) {
      for (const double angle : FindRulings(middle, resolution - 0.5 * climb, resolution / line.radius, turn))
        AddRuling(line, sheet, angle);
      return true;
    }
  } else {
    const double apex = -line.radius / line.cosine;
    reach = std::max(std::fabs(w[0] - apex), std::fabs(w[1] - apex));
    const VekMathPoint top = line.Eval(0, apex);
    constexpr double kAtApex = 0.1;
    if (std::fabs(sheet.GetHeight(top)) <= kAtApex * resolution) {
      for (const double angle : FindRulings(gain, resolution / reach, resolution / (reach * line.cosine), turn))
        AddRuling(line, sheet, angle);
      const double x = sheet.Locate(top, 0), y = sheet.Locate(top, 1);
      const double v = std::clamp(line.v.ToParameter(apex), own_[1].low[1], own_[1].high[1]);
      const bool isInside = std::fabs(line.v.ToNatural(v) - apex) <= epsilon && x >= onPlane_[1].low[0] - epsilon &&
                            x <= onPlane_[1].high[0] + epsilon && y >= onPlane_[1].low[1] - epsilon &&
                            y <= onPlane_[1].high[1] + epsilon;
      if (lines.empty() && isInside) points.push_back(MakePlace(own_[1].low[0], v, x, y));
      return true;
    }
  }
  constexpr double kRound = 1e-3;  // in resolutions
  if (tilt * reach <= kRound * resolution * rise) {
    const double at = -height.c / gain.c;
    const double v = std::clamp(line.v.ToParameter(at), own_[0].low[1], own_[0].high[1]);
    if (std::fabs(line.v.ToNatural(v) - at) > epsilon) return true;
    Wave plane[2];
    const VekMathPoint centre = line.origin + line.z * (at * line.sine);
    for (int k = 0; k < 2; ++k)
      plane[k] = line.Turn(sheet.along[k]) * ((line.radius + at * line.cosine) * sheet.map[k].unit) +
                 Wave{0, 0, sheet.Locate(centre, k)};
    return AddSection({{0, 0, v}, plane[0], plane[1], {0, 0, 1}}, sheet, true);
  }
  Wave plane[2];
  for (int k = 0; k < 2; ++k) {
    // Counted from the origin of the axis, so that products of two waves cancel.
    const VekMathVector& d = sheet.along[k];
    const double dz = line.sine * (d * line.z);
    const Wave away = line.Turn(d) * (line.radius * gain.c - height.c * line.cosine) -
                      line.Turn(sheet.normal) * (line.radius * dz) - Wave{0, 0, height.c * dz};
    plane[k] = (away + gain * ((line.origin - sheet.origin) * d - sheet.map[k].b)) * sheet.map[k].unit;
  }
  return AddSection(MakeSection(height, gain, line.v, plane), sheet, false);
}

// With the plane across the axis: the meridian reaches its height once or twice a turn.
bool VekClosedSections::FindParallels(const Axis& axis, const Sheet& sheet) {
  const double resolution = tolerance_.Resolution(), epsilon = tolerance_.Epsg();
  const bool isSphere = surface_.IsATypeOf(VekSphere::kType);
  const double major = isSphere ? 0 : static_cast<const VekTorus&>(surface_).GetMajorRadius();
  const double minor = isSphere ? static_cast<const VekSphere&>(surface_).GetRadius()
                                : static_cast<const VekTorus&>(surface_).GetMinorRadius();
  constexpr double kRound = 1e-3, kClear = 100;  // in resolutions
  if ((axis.z ^ sheet.normal).Norm() * (major + minor) > kRound * resolution) return false;
  const double height = -sheet.GetHeight(axis.origin) / (axis.z * sheet.normal);
  if (std::fabs(height) > minor + resolution) return true;
  if (std::fabs(height) > minor - kClear * resolution) return false;  // close to a contact
  const double latitude = std::asin(height / minor), low = axis.v.ToNatural(own_[0].low[1]);
  const double high = axis.v.ToNatural(own_[0].high[1]), near = epsilon / minor;
  for (const double root : {latitude, VekPI - latitude}) {
    if (isSphere && root != latitude) break;
    for (double at = root + Vek2PI * std::ceil((low - near - root) / Vek2PI); at <= high + near; at += Vek2PI) {
      const double radius = major + minor * std::cos(at);
      if (std::fabs(radius) < kClear * resolution) return false;
      const VekMathPoint centre = axis.origin + axis.z * height;
      Wave plane[2];
      for (int k = 0; k < 2; ++k)
        plane[k] = axis.Turn(sheet.along[k]) * (radius * sheet.map[k].unit) + Wave{0, 0, sheet.Locate(centre, k)};
      const double v = std::clamp(axis.v.ToParameter(at), own_[0].low[1], own_[0].high[1]);
      if (!AddSection({{0, 0, v}, plane[0], plane[1], {0, 0, 1}}, sheet, true)) return false;
      if (at + Vek2PI <= high + near) break;  // the other side of the seam
    }
  }
  return true;
}

void VekClosedSections::AddRuling(const TurnedLine& line, const Sheet& sheet, double angle) {
  const double u = std::clamp(map_.ToParameter(angle), own_[0].low[0], own_[0].high[0]);
  const double v[2] = {own_[0].low[1], own_[0].high[1]}, epsilon = tolerance_.Epsg();
  VekMathPoint ends[2];
  double on[2][2];
  for (int i = 0; i < 2; ++i) {
    ends[i] = line.Eval(angle, line.v.ToNatural(v[i]));
    for (int k = 0; k < 2; ++k) on[i][k] = sheet.Locate(ends[i], k);
  }
  // The part from 0 to 1 that lies within a rectangle of the plane, and over a range of v.
  const auto clip = [&](const Rectangle& plane, const Rectangle& own) {
    Stretch part{(own.low[1] - v[0]) / (v[1] - v[0]), (own.high[1] - v[0]) / (v[1] - v[0])};
    for (int k = 0; k < 2; ++k) {
      const double step = on[1][k] - on[0][k], margin = epsilon * std::fabs(sheet.map[k].unit);
      if (std::fabs(step) <= margin) {
        const double middle = on[0][k] + 0.5 * step;
        if (middle < plane.low[k] - margin || middle > plane.high[k] + margin) return Stretch{1, 0};
        continue;
      }
      const double a = (plane.low[k] - on[0][k]) / step, b = (plane.high[k] - on[0][k]) / step;
      part.start = std::max(part.start, std::min(a, b)), part.end = std::min(part.end, std::max(a, b));
    }
    return part;
  };
  const double length = ends[0].DistanceTo(ends[1]), near = epsilon / length;
  const Stretch part = clip(onPlane_[0], own_[0]), start = clip(onPlane_[1], own_[1]);
  if (part.end < part.start - near || start.end < start.start - near) return;
  const auto getPlace = [&](double ratio) {
    return MakePlace(u, std::lerp(v[0], v[1], ratio), std::lerp(on[0][0], on[1][0], ratio),
                     std::lerp(on[0][1], on[1][1], ratio));
  };
  if ((part.end - part.start) * length < tolerance_.Resolution())
    points.push_back(getPlace(0.5 * (part.start + part.end)));
  else
    lines.push_back({getPlace(part.start), getPlace(part.end)});
}

bool VekClosedSections::AddSection(const VekAngularSection& section, const Sheet& sheet, bool isCircle) {
  const double epsilon = tolerance_.Epsg();
  VekAngularSection::Parts parts[2];
  for (int i = 0; i < 2; ++i) {
    VekAngularSection::Bounds bounds;
    const Rectangle &own = own_[i], &plane = onPlane_[i];
    bounds.low[0] = own.low[1], bounds.high[0] = own.high[1];
    bounds.margin[0] = epsilon * std::fabs(static_cast<const VekCanonicalSurface&>(surface_).GetMap(2).unit);
    for (int k = 0; k < 2; ++k) {
      bounds.low[k + 1] = plane.low[k], bounds.high[k + 1] = plane.high[k];
      bounds.margin[k + 1] = epsilon * std::fabs(sheet.map[k].unit);
    }
    const bool isSame = i == 1 && std::equal(own.low, own.low + 2, own_[0].low) &&
                        std::equal(own.high, own.high + 2, own_[0].high) &&
                        std::equal(plane.low, plane.low + 2, onPlane_[0].low) &&
                        std::equal(plane.high, plane.high + 2, onPlane_[0].high);
    parts[i] = isSame ? parts[0] : section.FindParts(map_.ToNatural(own.low[0]), map_.ToNatural(own.high[0]), bounds);
  }
  const auto passes = [&](double start, double end) {
    return std::any_of(parts[1].stretches.begin(), parts[1].stretches.end(),
                       [&](const Stretch& s) { return s.start <= end && s.end >= start; }) ||
           std::any_of(parts[1].touches.begin(), parts[1].touches.end(),
                       [&](double at) { return at >= start && at <= end; });
  };
  const auto addPoint = [&](double angle) {
    double values[3];
    section.Eval(angle, values);
    points.push_back(MakePlace(map_.ToParameter(angle), values[0], values[1], values[2]));
  };
  for (const double angle : parts[0].touches)
    if (passes(angle, angle)) addPoint(angle);
  for (const Stretch& stretch : parts[0].stretches) {
    if (!passes(stretch.start, stretch.end)) continue;
    auto track = MakeTrack(section, stretch, sheet);
    if (!track) return false;
    double length = 0;
    for (int i = 1; i < track->GetNumberOfPoints(); ++i) {
      const double *a = (*track)[i - 1] + 2 * planeSide_, *b = (*track)[i] + 2 * planeSide_;
      length += std::hypot((b[0] - a[0]) / sheet.map[0].unit, (b[1] - a[1]) / sheet.map[1].unit);
    }
    if (length < tolerance_.Resolution())
      addPoint(0.5 * (stretch.start + stretch.end));
    else
      curves.push_back({section, stretch, isCircle, std::move(track)});
  }
  return true;
}

// Enough exact points that no chord leaves the curve by much of its length. Null where the section runs so steeply
// against the angle, or so far, that this is no good parameter.
std::unique_ptr<VekMathSetOfPointsNDWithVectors> VekClosedSections::MakeTrack(const VekAngularSection& section,
                                                                              const Stretch& stretch,
                                                                              const Sheet& sheet) const {
  struct Sample {
    double angle, values[3], slopes[3];
  };
  const auto sample = [&](double angle) {
    Sample s;
    s.angle = angle;
    section.Eval(angle, s.values, s.slopes);
    return s;
  };
  constexpr int kFirst = 4, kMost = 200;
  constexpr double kBend = 0.05, kSteepest = 100;
  const double units[3] = {1, sheet.map[0].unit, sheet.map[1].unit};
  std::vector<Sample> samples;  // the next one is the last
  for (int i = kFirst; i >= 0; --i)
    samples.push_back(sample(i == kFirst ? stretch.end : stretch.start + (stretch.end - stretch.start) * i / kFirst));
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
  while (!samples.empty()) {
    const Sample here = samples.back();
    if (track->GetNumberOfPoints() + static_cast<int>(samples.size()) > kMost) return nullptr;
    if (samples.size() > 1) {
      const Sample next = samples[samples.size() - 2], middle = sample(0.5 * (here.angle + next.angle));
      double chord = 0, away = 0;
      for (int k = 0; k < 3; ++k) {
        chord += std::pow((next.values[k] - here.values[k]) / units[k], 2);
        away += std::pow((middle.values[k] - 0.5 * (here.values[k] + next.values[k])) / units[k], 2);
      }
      if (away > kBend * kBend * chord) {
        samples.back() = middle, samples.push_back(here);
        continue;
      }
    }
    samples.pop_back();
    if (!(std::hypot(here.slopes[1] / units[1], here.slopes[2] / units[2]) < kSteepest * std::fabs(map_.unit)))
      return nullptr;
    const Place place = MakePlace(map_.ToParameter(here.angle), here.values[0], here.values[1], here.values[2]);
    Place vector = MakePlace(map_.unit, here.slopes[0], here.slopes[1], here.slopes[2]);
    double square = 0;
    for (const double value : vector) square += value * value;
    for (double& value : vector) value /= std::sqrt(square);
    track->AddPointWithVector(place.data(), vector.data());
  }
  double end[4];
  track->GetVector(0, end), track->SetFirstTangent(end);
  track->GetVector(track->GetNumberOfPoints() - 1, end), track->SetLastTangent(end);
  return track;
}
