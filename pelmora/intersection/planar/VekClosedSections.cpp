/*
 * Finds where a plane meets a cylinder, a cone or an extruded circle or ellipse, as lines, points
 * and curves with parameters on both surfaces. Find stores the rectangles of parameters,
 * FindByKind turns the surface into Rulings, and FindOnRuledSurface describes their heights over
 * the plane as waves of the angle. Rulings in the plane go through AddRuling, other sections
 * through AddSection, which has MakeTrack sample them. Along the way isBesideBorder_ gathers near
 * misses at a border, for which Find gives up unless goesOnInEither is set.
 */
#include "VekClosedSections.h"

#include <algorithm>
#include <cmath>

#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekPlane.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"

using Wave = VekAngularSection::Wave;
using Stretch = VekPlaneSection::Stretch;

// The plane, and the units of its parameters.
struct VekClosedSections::Sheet {
  explicit Sheet(const VekPlane& plane) : map{plane.GetMap(1), plane.GetMap(2)} {
    plane.GetAxis(origin, along[0], along[1]);
    normal = along[0] ^ along[1];
  }
  double GetHeight(const VekMathPoint& p) const { return (p - origin) * normal; }
  // The parameter k of the foot of p on the plane; p itself need not lie in it.
  double Locate(const VekMathPoint& p, int k) const { return map[k].ToParameter((p - origin) * along[k]); }
  VekMathPoint origin;
  VekMathVector along[2], normal;
  const VekSurNaturalMap map[2];
};

// Rulings through the points O + a cos + b sin of a conic: w leads on along a direction that turns with the angle on a
// cone, cosine (x cos + y sin) + D.
struct VekClosedSections::Rulings {
  explicit Rulings(const VekCylinder& cylinder) : Rulings(cylinder, cylinder.GetRadius(), 0, 1) {}
  explicit Rulings(const VekCone& cone)
      : Rulings(cone, cone.GetRadius(), std::cos(cone.GetAngle()), std::sin(cone.GetAngle())) {}
  // Without a turn all rulings are parallel, and w counts multiples of the direction as the
  // surface gives it.
  Rulings(const VekConic& profile, const VekTabulatedCylinder& surface) : cosine(0) {
    const VekConicShape& shape = profile.GetShape();
    profile.GetCenter(origin);
    profile.GetDirections(x, y);
    surface.GetDirection(direction);
    a = x * shape.GetA(), b = y * shape.GetB(), u.unit = shape.GetUnit();
  }
  VekMathPoint Eval(double angle, double w) const {
    const double c = std::cos(angle), s = std::sin(angle);
    return origin + a * c + b * s + (direction + (x * c + y * s) * cosine) * w;
  }
  // The part of a point's product with d that comes from the conic, as a wave of the angle.
  // ProjectTurn gives what the turning part of the ruling adds to it for each unit of w.
  Wave ProjectConic(const VekMathVector& d) const { return {d * a, d * b, 0}; }
  Wave ProjectTurn(const VekMathVector& d) const { return {d * x * cosine, d * y * cosine, 0}; }
  double GetSize() const { return std::max(a.Norm(), b.Norm()); }
  VekMathPoint origin;
  VekMathVector a, b, x, y, direction;
  double cosine;
  VekSurNaturalMap u, v;

 private:
  Rulings(const VekCanonicalSurface& surface, double radius, double cosine, double sine)
      : cosine(cosine), u(surface.GetMap(1)), v(surface.GetMap(2)) {
    const VekMathAxis axis = surface.GetAxis();
    origin = axis.GetOrigin(), axis.GetDirections(x, y, direction);
    // The axial part is scaled by the sine and Eval scales the radial part by the cosine, so that
    // with unit axes w is a length along the ruling.
    a = x * radius, b = y * radius, direction = direction * sine;
  }
};

namespace {

// The angles at which a wave vanishes, or comes that near to zero where it turns back. Those within `same` are one,
// across a seam, too.
std::vector<double> FindRulings(Wave wave, double near, double same, const Stretch& turn) {
  // The wave swings by height about c, so it misses zero by |c| - height. With a = 3, b = 4, c =
  // 5.001 and near = 0.01 the miss is 0.001; c is then cut to 5, which leaves one angle where the
  // wave touches zero.
  const double height = std::hypot(wave.a, wave.b), beside = std::fabs(wave.c) - height;
  if (beside > near) return {};
  if (beside > 0) wave.c = std::copysign(height, wave.c);
  std::vector<double> angles;
  constexpr double kRounding = 1e-10;
  // The range is widened a little and the angles are clamped back, lest rounding lose a root at an
  // end of the turn.
  VekAngularSection::Solve(wave, turn.start - kRounding, turn.end + kRounding, angles);
  for (double& angle : angles) angle = std::clamp(angle, turn.start, turn.end);
  std::ranges::sort(angles);
  // A merged pair stays at its place and is compared with the next angle before the loop moves on.
  for (size_t i = 1; i < angles.size();)
    if (angles[i] - angles[i - 1] <= same)
      angles[i - 1] = 0.5 * (angles[i - 1] + angles[i]), angles.erase(angles.begin() + static_cast<long>(i));
    else
      ++i;
  if (angles.size() > 1 && angles.front() + Vek2PI - angles.back() <= same) angles.pop_back();
  return angles;
}

// Returns the parts that lie in either of two sections.
VekPlaneSection::Parts Join(VekPlaneSection::Parts a, const VekPlaneSection::Parts& b) {
  std::vector<Stretch>& all = a.stretches;
  all.insert(all.end(), b.stretches.begin(), b.stretches.end());
  std::ranges::sort(all, [](const Stretch& s, const Stretch& t) { return s.start < t.start; });
  // Sorted by start, each stretch can only overlap the one kept before it: [0, 2] and [1, 3]
  // become [0, 3]. A touch at 1.5 would then lie inside and is dropped below.
  for (size_t i = 1; i < all.size();)
    if (all[i].start <= all[i - 1].end)
      all[i - 1].end = std::max(all[i - 1].end, all[i].end), all.erase(all.begin() + static_cast<long>(i));
    else
      ++i;
  a.touches.insert(a.touches.end(), b.touches.begin(), b.touches.end());
  std::erase_if(a.touches, [&](double t) {
    return std::ranges::any_of(all, [&](const Stretch& s) { return t >= s.start && t <= s.end; });
  });
  return a;
}

}  // namespace

VekClosedSections::VekClosedSections(const VekSurface& surface, const VekPlane& plane, int planeSide,
                                     const VekTolerance& tolerance)
    : surface_(surface), plane_(plane), planeSide_(static_cast<size_t>(planeSide)), tolerance_(tolerance) {}

// A place lists the parameters of the first surface before those of the second, whichever of them
// is the plane.
VekClosedSections::Place VekClosedSections::MakePlace(double u, double v, double x, double y) const {
  return planeSide_ == 0 ? Place{x, y, u, v} : Place{u, v, x, y};
}

// Sections must pass the rectangles of starts and are followed within those of limits; index 0 of
// own_ and onPlane_ holds the limits, index 1 the starts. With goesOnInEither, one surface may
// leave its start rectangle while the other is still in its own. Results may have been added
// before a false return, so they count only after true.
bool VekClosedSections::Find(const VekSurLimits limits[2], const VekSurLimits starts[2], bool goesOnInEither) {
  goesOnInEither_ = goesOnInEither, isBesideBorder_ = false;
  for (int i = 0; i < 2; ++i) {
    const VekSurLimits* const from = i == 0 ? limits : starts;
    Rectangle &own = own_[i], &plane = onPlane_[i];
    from[1 - planeSide_].GetExtremities(own.low[0], own.low[1], own.high[0], own.high[1]);
    from[planeSide_].GetExtremities(plane.low[0], plane.low[1], plane.high[0], plane.high[1]);
  }
  return FindByKind() && (goesOnInEither || !isBesideBorder_);
}

bool VekClosedSections::FindByKind() {
  const Sheet sheet(plane_);
  if (surface_.IsATypeOf(VekTabulatedCylinder::kType)) {
    const auto& extruded = static_cast<const VekTabulatedCylinder&>(surface_);
    const VekCurve* const profile = extruded.GetProfile();
    if (!profile->IsATypeOf(VekCircle::kType) && !profile->IsATypeOf(VekEllipse::kType)) return false;
    return FindOnRuledSurface(Rulings(*static_cast<const VekConic*>(profile), extruded), sheet);
  }
  const bool isCylinder = surface_.IsATypeOf(VekCylinder::kType);
  if (!isCylinder && !surface_.IsATypeOf(VekCone::kType)) return false;
  const Rulings line =
      isCylinder ? Rulings(static_cast<const VekCylinder&>(surface_)) : Rulings(static_cast<const VekCone&>(surface_));
  constexpr double kRounding = 1e-12;
  // The formulas take the axes to be at right angles. With skew ones the points a cos + b sin
  // would not even form a circle, so such surfaces are refused.
  return std::fabs(line.x * line.y) + std::fabs(line.y * line.direction) + std::fabs(line.direction * line.x) <=
             kRounding &&
         FindOnRuledSurface(line, sheet);
}

// True means that the answer is complete, even if nothing was found; false, that the closed form
// does not settle this case.
bool VekClosedSections::FindOnRuledSurface(const Rulings& line, const Sheet& sheet) {
  map_ = line.u, vMap_ = line.v;
  const double resolution = tolerance_.Resolution();
  const double w[2] = {vMap_.ToNatural(own_[0].low[1]), vMap_.ToNatural(own_[0].high[1])};
  const Stretch turn{map_.ToNatural(own_[0].low[0]), map_.ToNatural(own_[0].high[0])};
  // How far the points at w = 0 are from the plane, and by how much that grows with w.
  const Wave height = line.ProjectConic(sheet.normal) + Wave{0, 0, sheet.GetHeight(line.origin)};
  // A point of a ruling is at height + gain * w over the plane. For a cylinder of radius 1 about z
  // and a plane through its origin with normal (0.6, 0, 0.8), height is 0.6 cos and gain 0.8, so
  // the ruling at angle 0 meets the plane at w = -0.75.
  const Wave gain = line.ProjectTurn(sheet.normal) + Wave{0, 0, line.direction * sheet.normal};
  if (line.cosine == 0) {
    // Rulings that climb less than this lie in the plane or beside it; where the plane touches the surface, a little
    // more.
    constexpr double kLevel = 0.1;
    // On parallel rulings the gain is the same for every angle, so one number tells how much each
    // of them climbs over the whole range of w.
    const double climb = std::fabs(gain.c * (w[1] - w[0])), size = line.GetSize();
    const Wave middle = height + gain * (0.5 * (w[0] + w[1]));
    const bool touches = std::fabs(std::fabs(middle.c) - std::hypot(middle.a, middle.b)) <= resolution;
    if (climb < (touches ? 1 : kLevel) * resolution) {
      if (std::hypot(middle.a, middle.b) <= resolution) return false;  // all of the surface is level
      // The ends of a ruling are half the climb further off than its middle may suggest, so this
      // is taken from the tolerance. With a resolution of 0.001 and a climb of 0.0004, the middle
      // may be 0.0008 away.
      for (const double angle : FindInnerRulings(middle, resolution - 0.5 * climb, resolution / size, turn))
        AddRuling(angle, line, sheet);
      return true;
    }
  } else if (FindThroughApex(line, sheet, gain, turn)) {
    return true;
  }
  Wave plane[2];
  // A circle that is level stays one.
  constexpr double kRound = 1e-3;  // in resolutions
  // No point within the limits is further from the axis than this, so tilt * reach bounds how far
  // the section departs from a level one.
  const double reach = line.GetSize() + line.cosine * std::max(std::fabs(w[0]), std::fabs(w[1]));
  const double tilt = std::hypot(line.x * sheet.normal, line.y * sheet.normal);
  if (tilt * reach <= kRound * resolution && std::fabs(line.a.Norm() - line.b.Norm()) <= kRound * resolution) {
    const double at = -height.c / gain.c, v = std::clamp(vMap_.ToParameter(at), own_[0].low[1], own_[0].high[1]);
    // The level circle lies outside the range of v, so there is no section; it is still noted when
    // the height that separates them is within the resolution.
    if (std::fabs(v - vMap_.ToParameter(at)) > tolerance_.Epsg()) {
      isBesideBorder_ = std::fabs((vMap_.ToNatural(v) - at) * gain.c) <= resolution;
      return true;
    }
    for (int k = 0; k < 2; ++k)
      plane[k] = (line.ProjectConic(sheet.along[k]) + line.ProjectTurn(sheet.along[k]) * at) * sheet.map[k].unit +
                 Wave{0, 0, sheet.Locate(line.origin + line.direction * at, k)};
    return AddSection(VekAngularSection({0, 0, v}, plane[0], plane[1], {0, 0, 1}), sheet, kCircle, resolution / reach);
  }
  for (int k = 0; k < 2; ++k) {
    // Counted from the origin of the conic, so that products of two waves cancel.
    const VekMathVector& d = sheet.along[k];
    // With w = -height / gain put into the point and all multiplied by gain, the products of the
    // two turning waves are equal and drop out. What remains is of first order, as
    // VekAngularSection needs it.
    const double step = d * line.direction;
    const Wave away = line.ProjectConic(d) * gain.c - line.ProjectTurn(d) * height.c -
                      line.ProjectConic(sheet.normal) * step - Wave{0, 0, height.c * step};
    plane[k] = (away + gain * ((line.origin - sheet.origin) * d - sheet.map[k].b)) * sheet.map[k].unit;
  }
  // Every ruling meets the plane once, at w = -height / gain.
  return AddSection(VekAngularSection((height + gain * vMap_.b) * -vMap_.unit, plane[0], plane[1], gain), sheet, kConic,
                    resolution / reach);
}

// Looks a second time over a turn that is wider by `same` at both ends: a ruling found only there
// lies just outside the limits.
std::vector<double> VekClosedSections::FindInnerRulings(const Wave& wave, double near, double same,
                                                        const Stretch& turn) {
  std::vector<double> angles = FindRulings(wave, near, same, turn);
  isBesideBorder_ |= FindRulings(wave, near, same, {turn.start - same, turn.end + same}).size() > angles.size();
  return angles;
}

// A plane through the apex of a cone has rulings in common with it, or the apex alone. False for any other plane.
bool VekClosedSections::FindThroughApex(const Rulings& line, const Sheet& sheet, const Wave& gain,
                                        const Stretch& turn) {
  const double resolution = tolerance_.Resolution(), epsilon = tolerance_.Epsg();
  // Here the radius has shrunk to zero: with a radius of 3 and a cosine of 0.6, at w = -5.
  const double apex = -line.GetSize() / line.cosine;
  const double reach =
      std::max(std::fabs(vMap_.ToNatural(own_[0].low[1]) - apex), std::fabs(vMap_.ToNatural(own_[0].high[1]) - apex));
  const VekMathPoint top = line.Eval(0, apex);
  constexpr double kAtApex = 0.1;  // in resolutions
  if (std::fabs(sheet.GetHeight(top)) > kAtApex * resolution) return false;
  std::vector<double> missed;
  // Through the apex, a ruling lies in the plane where its gain vanishes. A gain of resolution /
  // reach takes it off the plane by one resolution at its far end, hence the bound. Rulings that
  // miss the starts are kept for the check below.
  for (const double angle : FindInnerRulings(gain, resolution / reach, resolution / (reach * line.cosine), turn))
    if (!AddRuling(angle, line, sheet)) missed.push_back(angle);
  const double x = sheet.Locate(top, 0), y = sheet.Locate(top, 1);
  const double v = std::clamp(vMap_.ToParameter(apex), own_[1].low[1], own_[1].high[1]);
  // The apex is no border: a ruling that ends there goes on in the other one.
  const size_t vRank = planeSide_ == 0 ? 3 : 1;
  // The missed rulings are added without the test of the starts once an accepted one has an end at
  // the apex, since they continue it there.
  if (std::ranges::any_of(lines, [&](const Line& one) {
        return std::min(std::fabs(one.start[vRank] - vMap_.ToParameter(apex)),
                        std::fabs(one.end[vRank] - vMap_.ToParameter(apex))) <= epsilon * std::fabs(vMap_.unit);
      }))
    for (const double angle : missed) AddRuling(angle, line, sheet, false);
  const bool isInside = std::fabs(vMap_.ToNatural(v) - apex) <= epsilon && x >= onPlane_[1].low[0] - epsilon &&
                        x <= onPlane_[1].high[0] + epsilon && y >= onPlane_[1].low[1] - epsilon &&
                        y <= onPlane_[1].high[1] + epsilon;
  // All u meet at the apex, so any u of the starts will do, and the lowest is taken.
  if (lines.empty() && isInside) points.push_back(MakePlace(own_[1].low[0], v, x, y));
  return true;
}

// Clips the ruling at this angle to the rectangles and adds it as a line, or as a point where
// hardly anything is left. With mustPass it must cross the starts; false means that it does not
// and that nothing was added.
bool VekClosedSections::AddRuling(double angle, const Rulings& line, const Sheet& sheet, bool mustPass) {
  const VekMathPoint ends[2] = {line.Eval(angle, vMap_.ToNatural(own_[0].low[1])),
                                line.Eval(angle, vMap_.ToNatural(own_[0].high[1]))};
  const double u = std::clamp(map_.ToParameter(angle), own_[0].low[0], own_[0].high[0]);
  const double v[2] = {own_[0].low[1], own_[0].high[1]}, epsilon = tolerance_.Epsg();
  double on[2][2];
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 2; ++k) on[i][k] = sheet.Locate(ends[i], k);
  // The part from 0 to 1 that lies within a rectangle of the plane, and over a range of v.
  const auto clip = [&](const Rectangle& plane, const Rectangle& own, double beyond) {
    // Parts are ratios along the ruling, 0 at the low end of v and 1 at the high one. If a
    // parameter of the plane runs from 0 to 10 and its bounds are 2 and 5, the part shrinks to
    // [0.2, 0.5].
    Stretch part{(own.low[1] - v[0]) / (v[1] - v[0]), (own.high[1] - v[0]) / (v[1] - v[0])};
    for (int k = 0; k < 2; ++k) {
      const double step = on[1][k] - on[0][k], margin = beyond * std::fabs(sheet.map[k].unit);
      // Along such a ruling this parameter hardly changes, and a division by the step would be
      // useless: it is inside throughout or not at all. {1, 0} stands for an empty part, as it
      // ends before it starts.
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
  const double length = ends[0].DistanceTo(ends[1]);
  // A ruling on the seam lies at both ends of a turn.
  const double whole = surface_.IsClosedU() ? own_[0].high[0] - own_[0].low[0] : 0;
  const auto passes = [&](double beyond) {
    const double slack = beyond * std::fabs(map_.unit);
    const Stretch start = clip(onPlane_[1], own_[1], beyond);
    // A ruling that only grazes a corner may come out with its end slightly before its start; a
    // gap of up to `beyond` in length is forgiven.
    return start.end >= start.start - beyond / length &&
           std::ranges::any_of(std::array{u, u - whole, u + whole}, [&](double at) {
             return at >= own_[1].low[0] - slack && at <= own_[1].high[0] + slack;
           });
  };
  if (mustPass && !passes(epsilon)) {
    // What passes only with the wider tolerance is a near miss.
    isBesideBorder_ |= passes(tolerance_.Resolution());
    return false;
  }
  // The flag serves as an index: when the line may go on in either surface, the curved one is held
  // to its starts here and the plane to its limits. The other way round follows, and the two parts
  // are united.
  Stretch part = clip(onPlane_[0], own_[goesOnInEither_], epsilon);
  if (goesOnInEither_) {
    const Stretch other = clip(onPlane_[1], own_[0], epsilon);
    part = {std::min(part.start, other.start), std::max(part.end, other.end)};
  }
  const auto getPlace = [&](double ratio) {
    return MakePlace(u, std::lerp(v[0], v[1], ratio), std::lerp(on[0][0], on[1][0], ratio),
                     std::lerp(on[0][1], on[1][1], ratio));
  };
  if ((part.end - part.start) * length < tolerance_.Resolution())
    points.push_back(getPlace(0.5 * (part.start + part.end)));
  else
    lines.push_back({getPlace(part.start), getPlace(part.end)});
  return true;
}

// Keeps the stretches and touches of the section that meet the starts, and appends a curve for
// each stretch or a point where it is too short. False when a stretch cannot be sampled; earlier
// ones have been added by then. For kConic the section has to be a VekAngularSection, because it
// is cast to one.
bool VekClosedSections::AddSection(const VekPlaneSection& section, const Sheet& sheet, Kind kind, double same) {
  const double epsilon = tolerance_.Epsg();
  const auto find = [&](const Rectangle& own, const Rectangle& plane) {
    VekPlaneSection::Bounds bounds;
    const auto set = [&](int k, double low, double high, double unit) {
      bounds.low[k] = low, bounds.high[k] = high;
      bounds.margin[k] = epsilon * std::fabs(unit), bounds.neighbourhood[k] = tolerance_.Resolution() * std::fabs(unit);
    };
    set(0, own.low[1], own.high[1], vMap_.unit);
    // Bound 0 belongs to v and bounds 1 and 2 to the plane, in the order in which sections return
    // their values. Tolerances are lengths and become parameters through the units.
    for (int k = 0; k < 2; ++k) set(k + 1, plane.low[k], plane.high[k], sheet.map[k].unit);
    bounds.neighbourhoodOfEnds = same;
    VekPlaneSection::Parts inside = section.FindParts(map_.ToNatural(own.low[0]), map_.ToNatural(own.high[0]), bounds);
    isBesideBorder_ |= inside.hasNeighbour;
    return inside;
  };
  VekPlaneSection::Parts parts[2] = {{}, find(own_[1], onPlane_[1])};
  const bool isSame = own_[0] == own_[1] && onPlane_[0] == onPlane_[1];
  if (goesOnInEither_)
    parts[0] = Join(find(own_[1], onPlane_[0]), find(own_[0], onPlane_[1]));
  else
    parts[0] = isSame ? parts[1] : find(own_[0], onPlane_[0]);
  // Whether something between these angles lies in the starts of both surfaces. A touch is tested
  // with start equal to end.
  const auto passes = [&](double start, double end) {
    return std::ranges::any_of(parts[1].stretches,
                               [&](const Stretch& s) { return s.start <= end && s.end >= start; }) ||
           std::ranges::any_of(parts[1].touches, [&](double at) { return at >= start && at <= end; });
  };
  const auto addPoint = [&](double angle) {
    double values[3];
    section.Eval(angle, values, nullptr);
    points.push_back(MakePlace(map_.ToParameter(angle), values[0], values[1], values[2]));
  };
  for (const double angle : parts[0].touches)
    if (passes(angle, angle)) addPoint(angle);
  const std::vector<Stretch>& stretches = parts[0].stretches;
  std::vector<bool> counts;
  for (const Stretch& stretch : stretches) counts.push_back(passes(stretch.start, stretch.end));
  // If the limits make a full turn and the starts end at 1, the stretches [0, 2] and [5, 2 pi] may
  // be one curve of which only the first meets the starts. The second counts too when v and the
  // place on the plane agree at the seam.
  if (counts.size() > 1 && counts.front() != counts.back()) {
    // Over a seam the last one goes on in the first one.
    double first[3], last[3];
    section.Eval(stretches.front().start, first, nullptr), section.Eval(stretches.back().end, last, nullptr);
    const double units[3] = {vMap_.unit, sheet.map[0].unit, sheet.map[1].unit};
    bool isOne = true;
    for (int k = 0; k < 3; ++k) isOne = isOne && std::fabs(first[k] - last[k]) <= epsilon * std::fabs(units[k]);
    if (isOne) counts.front() = counts.back() = true;
  }
  for (size_t i = 0; i < stretches.size(); ++i) {
    const Stretch& stretch = stretches[i];
    if (!counts[i]) continue;
    auto track = MakeTrack(section, stretch, sheet);
    if (!track) return false;
    double length = 0;
    for (int i = 1; i < track->GetNumberOfPoints(); ++i) {
      // Skips to the two parameters of the plane within a place, since distances there, divided by
      // the units, are true lengths.
      const double *a = (*track)[i - 1] + 2 * planeSide_, *b = (*track)[i] + 2 * planeSide_;
      length += std::hypot((b[0] - a[0]) / sheet.map[0].unit, (b[1] - a[1]) / sheet.map[1].unit);
    }
    if (length < tolerance_.Resolution()) {
      addPoint(0.5 * (stretch.start + stretch.end));
      continue;
    }
    curves.push_back({std::nullopt, stretch, std::move(track)});
    if (kind == kConic) curves.back().conic = static_cast<const VekAngularSection&>(section);
  }
  return true;
}

// Makes so many exact points that no chord leaves the curve by much of its length; arcs are fitted to more. Returns
// null where the section runs so steeply against the angle, or so far, that the angle is no good parameter.
std::unique_ptr<VekMathSetOfPointsNDWithVectors> VekClosedSections::MakeTrack(const VekPlaneSection& section,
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
  constexpr double kBend = 0.05, kSteepest = 100;  // of the length; against the angle
  const double units[3] = {1, sheet.map[0].unit, sheet.map[1].unit};
  // A stack in reverse order: the end of the stretch is put in first, so that the start is on top.
  // The end is taken as it is and not computed from a ratio, which could round it.
  std::vector<Sample> samples;  // the next one is the last
  for (int i = kFirst; i >= 0; --i)
    samples.push_back(sample(i == kFirst ? stretch.end : stretch.start + (stretch.end - stretch.start) * i / kFirst));
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(4);
  while (!samples.empty()) {
    VekMathInterruption::Check();
    const Sample here = samples.back();
    // Finished points and waiting samples count together, so the halving cannot run on for ever.
    if (track->GetNumberOfPoints() + static_cast<int>(samples.size()) > kMost) return nullptr;
    if (samples.size() > 1) {
      const Sample next = samples[samples.size() - 2], middle = sample(0.5 * (here.angle + next.angle));
      double chord = 0, away = 0;
      for (int k = 0; k < 3; ++k) {
        chord += std::pow((next.values[k] - here.values[k]) / units[k], 2);
        away += std::pow((middle.values[k] - 0.5 * (here.values[k] + next.values[k])) / units[k], 2);
      }
      // Puts the middle beneath the present sample and tries again with half the step. On a circle
      // a quarter turn is off by 0.21 of its chord, an eighth by 0.10 and a sixteenth by 0.049,
      // which passes; a full turn thus ends with 17 points.
      if (away > kBend * kBend * chord) {
        samples.back() = middle, samples.push_back(here);
        continue;
      }
    }
    samples.pop_back();
    // Written as a negation so that slopes that are not a number fail too.
    if (!(std::hypot(here.slopes[1] / units[1], here.slopes[2] / units[2]) < kSteepest * std::fabs(map_.unit)))
      return nullptr;
    const Place place = MakePlace(map_.ToParameter(here.angle), here.values[0], here.values[1], here.values[2]);
    // The derivative by the angle, in the same order as the place: u changes by its unit, the
    // others by their slopes. It is then scaled to length 1 over all four parameters.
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
