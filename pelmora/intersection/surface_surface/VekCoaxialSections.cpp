#include "VekCoaxialSections.h"

#include <algorithm>
#include <cmath>

#include "VekCone.h"
#include "VekCylinder.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekSurSurPair.h"
#include "VekTorus.h"

namespace {

constexpr double kOneAxis = 0.01;  // in resolutions: axes that are nearer are one

// A place or way in the half plane beside the axis: distance from the axis, and height.
struct Flat {
  double r, z;
};
Flat operator+(Flat a, Flat b) { return {a.r + b.r, a.z + b.z}; }
Flat operator-(Flat a, Flat b) { return {a.r - b.r, a.z - b.z}; }
Flat operator*(Flat a, double f) { return {a.r * f, a.z * f}; }
double Dot(Flat a, Flat b) { return a.r * b.r + a.z * b.z; }
double Cross(Flat a, Flat b) { return a.r * b.z - a.z * b.r; }
double Norm(Flat a) { return std::hypot(a.r, a.z); }

// A line: origin + w way; or a circle, when it has a radius: origin + radius (cos w, sense sin w).
struct Meridian {
  Flat origin, way{0, 1};
  double radius = 0, low, high;  // of w

  Flat Eval(double w) const {
    return radius > 0 ? origin + Flat{std::cos(w), way.z * std::sin(w)} * radius : origin + way * w;
  }
  // The nearest place, without its limits, and whether that lies within them.
  Flat Project(Flat place, double near, bool* isInside) const {
    const Flat away = place - origin;
    double w = Dot(away, way);
    if (radius > 0) {
      w = std::atan2(way.z * away.z, away.r), near /= radius;
      w += Vek2PI * std::round((0.5 * (low + high) - w) / Vek2PI);
    }
    *isInside = w >= low - near && w <= high + near;
    return Eval(w);
  }
  // The same beyond the axis.
  Meridian Mirror() const {
    Meridian mirrored = *this;
    mirrored.origin.r = -origin.r, mirrored.way.r = -way.r;
    if (radius > 0) {  // the angle is taken from the other side
      mirrored.way.z = -way.z;
      mirrored.low = low + VekPI, mirrored.high = high + VekPI;
    }
    return mirrored;
  }
};

// Where both meet; false where they are nearly one. Two places that are one within the resolution, and those that come
// as near without meeting, are a contact, half way between both.
bool Intersect(const Meridian& a, const Meridian& b, double resolution, std::vector<Flat>& places) {
  if (a.radius == 0 && b.radius == 0) {
    constexpr double kParallel = 1e-7;
    const double sine = Cross(a.way, b.way);
    if (std::fabs(sine) > kParallel) {
      places.push_back(a.origin + a.way * (Cross(b.origin - a.origin, b.way) / sine));
      return true;
    }
    bool unused;
    const auto measure = [&](double w) { return Norm(a.Eval(w) - b.Project(a.Eval(w), 0, &unused)); };
    return std::min(measure(a.low), measure(a.high)) > 2 * resolution;
  }
  if (a.radius == 0) return Intersect(b, a, resolution, places);
  // How far from the centre of the first circle, and which way, the chord of both lies; and where they touch.
  Flat towards, contact;
  double along, gap;
  if (b.radius == 0) {
    const Flat foot = b.origin + b.way * Dot(a.origin - b.origin, b.way) - a.origin;
    along = Norm(foot), gap = along - a.radius;
    towards = Flat{-b.way.z, b.way.r} * (Dot(foot, {-b.way.z, b.way.r}) < 0 ? -1 : 1);
    contact = a.origin + towards * (a.radius + 0.5 * gap);
  } else {
    const Flat between = b.origin - a.origin;
    const double distance = Norm(between), least = std::fabs(a.radius - b.radius), most = a.radius + b.radius;
    constexpr double kConcentric = 10;  // in resolutions
    if (distance <= kConcentric * resolution) return least > distance + resolution;
    towards = between * (1 / distance);
    along = (distance * distance + (a.radius - b.radius) * most) / (2 * distance);
    const bool isInner = distance < std::max(a.radius, b.radius);
    gap = isInner ? least - distance : distance - most;
    const double side = isInner && b.radius > a.radius ? -1 : 1;
    contact =
        (a.origin + towards * (side * a.radius) + b.origin + towards * (isInner ? side * b.radius : -b.radius)) * 0.5;
  }
  if (gap > resolution) return true;
  const double square = a.radius * a.radius - along * along;
  if (gap >= 0 || square <= resolution * resolution) {
    places.push_back(contact);
    return true;
  }
  for (const double side : {1., -1.})
    places.push_back(a.origin + towards * along + Flat{-towards.z, towards.r} * (side * std::sqrt(square)));
  return true;
}

// Where an end of one lies on the other and they don't meet beside it, in any of the known places.
void AddEnds(const Meridian& a, const Meridian& b, double resolution, const std::vector<Flat>& known,
             std::vector<Flat>& places) {
  for (const double w : {a.low, a.high}) {
    bool isInside;
    const Flat end = a.Eval(w), foot = b.Project(end, resolution, &isInside);
    if (!isInside || Norm(foot - end) > resolution) continue;
    const bool isKnown = std::any_of(known.begin(), known.end(), [&](Flat place) {
      const Flat middle = a.Project((place + end) * 0.5, 0, &isInside);
      return Norm(b.Project(middle, 0, &isInside) - middle) <= resolution;
    });
    if (!isKnown) places.push_back((end + foot) * 0.5);
  }
}

struct Axis {
  VekMathPoint origin;
  VekMathVector along;
};

std::optional<Meridian> FindMeridian(const VekSurSurPair& pair, int side, const Axis& common) {
  if (pair.surface[side]->GetBasicSurface()->IsATypeOf(VekPlane::kType)) {
    VekMathPlane plane;
    static_cast<const VekPlane*>(pair.surface[side]->GetBasicSurface())->GetPlane(plane);
    // As far as the other surface reaches, and farther.
    const double reach = pair.tolerance.ModelSize(), height = (plane.GetOrigin() - common.origin) * common.along;
    return Meridian{{0, height}, {1, 0}, 0, -reach, reach};
  }
  const auto& surface = *static_cast<const VekCanonicalSurface*>(pair.surface[side]->GetBasicSurface());
  VekMathAxis frame;
  surface.GetAxis(frame);
  const VekMathVector up = frame.GetThirdDirection(), way = frame.GetOrigin() - common.origin;
  const double height = way * common.along, sense = up * common.along < 0 ? -1 : 1;
  const VekSurNaturalMap& map = surface.GetMap(2);
  Meridian meridian;
  meridian.low = map.ToNatural(pair.domain.GetMin(2 * side + 1));
  meridian.high = map.ToNatural(pair.domain.GetMax(2 * side + 1));
  if (meridian.low > meridian.high) std::swap(meridian.low, meridian.high);
  const double near = kOneAxis * pair.resolution, tilt = (up ^ common.along).Norm();
  if ((way - common.along * height).Norm() > near) return std::nullopt;
  meridian.way = {0, sense};
  double reach = std::max(std::fabs(meridian.low), std::fabs(meridian.high));
  switch (surface.GetType()) {
    case VekSphere::kType:
      meridian.origin = {0, height}, meridian.radius = static_cast<const VekSphere&>(surface).GetRadius();
      if (tilt * meridian.radius > near) meridian.low = -VekPIBY2, meridian.high = VekPIBY2;
      return meridian;
    case VekTorus::kType: {
      const auto& torus = static_cast<const VekTorus&>(surface);
      meridian.origin = {torus.GetMajorRadius(), height}, meridian.radius = torus.GetMinorRadius();
      reach = torus.GetMajorRadius() + torus.GetMinorRadius();
      break;
    }
    case VekCylinder::kType:
      meridian.origin = {static_cast<const VekCylinder&>(surface).GetRadius(), height};
      reach += meridian.origin.r;
      break;
    case VekCone::kType: {
      const auto& cone = static_cast<const VekCone&>(surface);
      meridian.origin = {cone.GetRadius(), height};
      meridian.way = {std::cos(cone.GetAngle()), sense * std::sin(cone.GetAngle())};
      reach += meridian.origin.r;
      break;
    }
    default:
      return std::nullopt;
  }
  return tilt * reach <= near ? std::optional(meridian) : std::nullopt;
}

// From the axis of a surface around it.
double GetReach(const VekSurSurPair& pair, int side) {
  VekMathBox box;
  pair.surface[side]->GetBoundingBox(pair.limits[side], box);
  double ends[6];
  box.GetLimits(ends);
  return std::hypot(ends[1] - ends[0], ends[3] - ends[2], ends[5] - ends[4]);
}

// A ball that fits into the tube of a torus touches it along one of its meridians.
std::optional<VekRing> FindInTube(const VekSurSurPair& pair) {
  for (const int side : {0, 1}) {
    const VekSurface *const tube = pair.surface[side]->GetBasicSurface(), *const inside =
                                                                              pair.surface[1 - side]->GetBasicSurface();
    if (!tube->IsATypeOf(VekTorus::kType) || !inside->IsATypeOf(VekSphere::kType)) continue;
    const auto& torus = *static_cast<const VekTorus*>(tube);
    const auto& ball = *static_cast<const VekSphere*>(inside);
    VekMathAxis frame, centre;
    torus.GetAxis(frame), ball.GetAxis(centre);
    const VekMathVector up = frame.GetThirdDirection(), way = centre.GetOrigin() - frame.GetOrigin();
    VekMathVector aside = way - up * (way * up);
    const double height = way * up, distance = aside.Norm(), radius = torus.GetMinorRadius();
    if (std::hypot(height, distance - torus.GetMajorRadius()) > kOneAxis * pair.resolution ||
        std::fabs(ball.GetRadius() - radius) > pair.resolution)
      continue;
    aside.Normalize();
    return VekRing{centre.GetOrigin(), aside * radius, up * radius};
  }
  return std::nullopt;
}

}  // namespace

std::optional<VekCoaxialSections> VekFindCoaxialSections(const VekSurSurPair& pair) {
  if (const std::optional<VekRing> ring = FindInTube(pair)) return VekCoaxialSections{{*ring}, {}};
  enum { kOther, kBall, kPlane } kinds[2];
  Axis axes[2];
  VekMathVector across[2];
  for (int i = 0; i < 2; ++i) {
    const VekSurface* const basic = pair.surface[i]->GetBasicSurface();
    if (basic->IsATypeOf(VekPlane::kType)) {
      VekMathPlane plane;
      static_cast<const VekPlane*>(basic)->GetPlane(plane);
      axes[i] = {plane.GetOrigin(), plane.GetNormal()}, across[i] = plane.GetFirstDirection();
      kinds[i] = kPlane;
    } else if (basic->IsATypeOf(VekCanonicalSurface::kType)) {
      VekMathAxis axis;
      static_cast<const VekCanonicalSurface*>(basic)->GetAxis(axis);
      axes[i] = {axis.GetOrigin(), axis.GetThirdDirection()}, across[i] = axis.GetFirstDirection();
      kinds[i] = basic->IsATypeOf(VekSphere::kType) ? kBall : kOther;
    } else {
      return std::nullopt;
    }
  }
  if (pair.surface[0] == pair.surface[1] || (kinds[0] == kPlane && kinds[1] == kPlane)) return std::nullopt;
  // Surfaces that turn about one axis alone decide. A plane is crossed by any axis along its normal.
  const int given = kinds[0] == kOther ? 0 : kinds[1] == kOther ? 1 : kinds[0] == kBall ? 0 : 1;
  Axis common = axes[given];
  const VekMathVector between = axes[1].origin - axes[0].origin;
  if (kinds[0] == kBall && kinds[1] == kBall && between.Norm() > pair.resolution)
    common.along = between, common.along.Normalize();
  for (int i = 0; i < 2; ++i) {
    if (kinds[i] != kPlane) continue;
    if (kinds[1 - i] == kBall)
      common.along = axes[i].along;
    else if ((common.along ^ axes[i].along).Norm() * GetReach(pair, 1 - i) > kOneAxis * pair.resolution)
      return std::nullopt;
  }
  const std::optional<Meridian> first = FindMeridian(pair, 0, common), second = FindMeridian(pair, 1, common);
  if (!first || !second) return std::nullopt;
  std::vector<Flat> places;
  for (const Meridian& other : {*second, second->Mirror()}) {
    std::vector<Flat> met;
    if (!Intersect(*first, other, pair.resolution, met)) return std::nullopt;
    std::erase_if(met, [&](Flat place) {
      bool isOnFirst, isOnOther;
      first->Project(place, pair.resolution, &isOnFirst), other.Project(place, pair.resolution, &isOnOther);
      return !isOnFirst || !isOnOther;
    });
    // Beyond the axis they are the same places.
    std::vector<Flat> known = met;
    known.insert(known.end(), places.begin(), places.end());
    AddEnds(*first, other, pair.resolution, known, met), AddEnds(other, *first, pair.resolution, known, met);
    for (const Flat place : met) {
      const Flat here{std::fabs(place.r), place.z};
      if (std::none_of(places.begin(), places.end(), [&](Flat known) { return Norm(known - here) <= pair.resolution; }))
        places.push_back(here);
    }
  }
  // The angle on the rings begins at the seam, where that is possible.
  VekMathVector aside = across[given];
  if (std::fabs(aside * common.along) > std::fabs(axes[given].along * common.along)) aside = axes[given].along;
  aside = aside - common.along * (aside * common.along);
  aside.Normalize();
  VekCoaxialSections sections;
  for (const Flat place : places) {
    const VekMathPoint centre = common.origin + common.along * place.z;
    if (place.r <= pair.resolution)
      sections.points.push_back(centre);
    else
      sections.rings.push_back({centre, aside * place.r, (common.along ^ aside) * place.r});
  }
  return sections;
}
