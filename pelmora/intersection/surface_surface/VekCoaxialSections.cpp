#include "VekCoaxialSections.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <memory>
#include <numeric>

#include "VekCommonGround.h"
#include "VekCone.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekLastDigit.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekMathTransformation.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSurSurPair.h"
#include "VekTorus.h"
#include "VekTransfoManager.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

namespace {

constexpr double kOneAxis = 0.01;  // in resolutions: axes that are nearer are one
constexpr double kForContact = 1;  // the same for surfaces that only touch: they still do when one is moved by that
constexpr double kOneContact = 2;  // in resolutions: crossings that are nearer are one contact

// A place in the half plane beside the axis has two coordinates: its distance from the axis, and its height.
using Meridian = VekGroundLine;

// The same beyond the axis.
Meridian Mirror(Meridian meridian) {
  meridian.origin[0] *= -1, meridian.x[0] *= -1, meridian.y[0] *= -1;
  return meridian;
}

struct Axis {
  VekMathPoint origin;
  VekMathVector along;
};

// A ball turns about every axis through its centre, and a plane about each of its normals.
bool TurnsAboutMany(const VekSurface& basic) {
  return basic.IsATypeOf(VekSphere::kType) || basic.IsATypeOf(VekPlane::kType);
}

// The axis about which a surface turns: of several, the one that comes nearest to a wanted one.
std::optional<Axis> FindAxis(const VekSurface& basic, const Axis& wanted) {
  if (basic.IsATypeOf(VekPlane::kType)) {
    VekMathPlane plane;
    static_cast<const VekPlane&>(basic).GetPlane(plane);
    return Axis{wanted.origin, plane.GetNormal()};
  }
  VekMathAxis axis;
  if (basic.IsATypeOf(VekRevolutionSurface::kType))
    static_cast<const VekRevolutionSurface&>(basic).GetAxis(axis);
  else if (basic.IsATypeOf(VekCanonicalSurface::kType))
    static_cast<const VekCanonicalSurface&>(basic).GetAxis(axis);
  else
    return std::nullopt;
  return Axis{axis.GetOrigin(), TurnsAboutMany(basic) ? wanted.along : axis.GetThirdDirection()};
}

// Nothing for a surface that strays farther than `near` when it turns about the common axis in place of its own.
// `strays` grows to how far it does.
std::optional<Meridian> FindMeridian(const VekSurSurPair& pair, int side, const Axis& common, double near,
                                     double& strays) {
  if (pair.surface[side]->GetBasicSurface()->IsATypeOf(VekPlane::kType)) {
    VekMathPlane plane;
    static_cast<const VekPlane*>(pair.surface[side]->GetBasicSurface())->GetPlane(plane);
    // As far as the other surface reaches, and farther.
    const double reach = pair.tolerance.ModelSize(), height = (plane.GetOrigin() - common.origin) * common.along;
    return Meridian{{0, height, 0}, {1, 0, 0}, {}, 0, -reach, reach};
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
  const double aside = (way - common.along * height).Norm(), tilt = (up ^ common.along).Norm();
  if (aside > near) return std::nullopt;
  strays = std::max(strays, aside);
  meridian.x = {0, sense, 0};
  double reach = std::max(std::fabs(meridian.low), std::fabs(meridian.high));
  switch (surface.GetType()) {
    case VekSphere::kType:
      meridian.origin = {0, height, 0}, meridian.radius = static_cast<const VekSphere&>(surface).GetRadius();
      meridian.x = {1, 0, 0}, meridian.y = {0, sense, 0};
      if (tilt * meridian.radius > kOneAxis * pair.resolution) meridian.low = -VekPIBY2, meridian.high = VekPIBY2;
      return meridian;
    case VekTorus::kType: {
      const auto& torus = static_cast<const VekTorus&>(surface);
      meridian.origin = {torus.GetMajorRadius(), height, 0}, meridian.radius = torus.GetMinorRadius();
      meridian.x = {1, 0, 0}, meridian.y = {0, sense, 0};
      reach = torus.GetMajorRadius() + torus.GetMinorRadius();
      break;
    }
    case VekCylinder::kType:
      meridian.origin = {static_cast<const VekCylinder&>(surface).GetRadius(), height, 0};
      reach += meridian.origin[0];
      break;
    case VekCone::kType: {
      const auto& cone = static_cast<const VekCone&>(surface);
      meridian.origin = {cone.GetRadius(), height, 0};
      meridian.x = {std::cos(cone.GetAngle()), sense * std::sin(cone.GetAngle()), 0};
      reach += meridian.origin[0];
      break;
    }
    default:
      return std::nullopt;
  }
  strays = std::max(strays, aside + tilt * reach);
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

// A ball that fits the tube of a torus touches it along one of its meridians.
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
    const double beside = std::hypot(height, distance - torus.GetMajorRadius()),
                 gap = std::fabs(ball.GetRadius() - radius);
    if (beside > kOneAxis * pair.resolution ? beside + gap > kForContact * pair.resolution : gap > pair.resolution)
      continue;
    aside.Normalize();
    return VekRing{centre.GetOrigin(), aside * radius, up * radius};
  }
  return std::nullopt;
}

// The limits with a whole turn about the axis. Where that is any one, the whole surface.
VekSurLimits GetWholeTurn(const VekSurface& surface, const VekSurLimits& limits) {
  if (TurnsAboutMany(surface)) return surface.GetMaxLimits();
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  const bool isTurned = surface.IsATypeOf(VekRevolutionSurface::kType);
  const double period = isTurned ? surface.GetPeriodV() : surface.GetPeriodU();
  high[isTurned] = low[isTurned] + std::fabs(period);
  return VekSurLimits(low[0], low[1], high[0], high[1], surface.GetParamReference());
}

// A ring runs along the product of the normals, as other intersections do. Where only what ends at a crease runs along
// the other surface, the ring belongs to that: it shows how they touch. `around` is the parameter around the axis on
// each surface at which the normals are compared.
void Direct(const VekSurSurPair& pair, const VekMathVector& up, const double* around, VekRing& ring) {
  constexpr double kParallel = 1e-4;  // a sine
  struct Normal {
    double out, up;
  } normals[2];
  const auto getNormal = [&](int i) {
    VekSurface* const surface = pair.surface[i];
    const bool isTurned = surface->GetBasicSurface()->IsATypeOf(VekRevolutionSurface::kType);
    const double along = ring.profile[i];
    const VekSurParam place =
        isTurned ? surface->CreateParam(along, around[i]) : surface->CreateParam(around[i], along);
    VekMathVector normal, out = surface->EvalPoint(place) - ring.centre;
    surface->EvalNormal(place, normal);
    out.Normalize();
    return Normal{normal * out, normal * up};
  };
  const auto getSine = [&] { return normals[0].up * normals[1].out - normals[0].out * normals[1].up; };
  for (const int i : {0, 1}) normals[i] = getNormal(i);
  double sine = getSine();
  for (const int i : {0, 1}) {
    if (!pair.surface[i]->GetBasicSurface()->IsATypeOf(VekRevolutionSurface::kType)) continue;
    pair.creaseValues[2 * i].VisitNear(ring.profile[i], pair.tolerance.Epsg() / pair.speed[2 * i], [&](size_t crease) {
      const double value = pair.creases[crease].value;
      const auto getSineAt = [&](double param) {
        ring.profile[i] = param, normals[i] = getNormal(i);
        return getSine();
      };
      const double below = getSineAt(std::nextafter(value, -HUGE_VAL)), above = getSineAt(value);
      sine = std::fabs(below) > std::fabs(above) ? below : above;
      if (std::fabs(below) <= kParallel && std::fabs(above) > kParallel) getSineAt(std::nextafter(value, -HUGE_VAL));
    });
  }
  if (sine < 0) ring.second = -ring.second;
}

// What dips by no more was meant to touch, as the last typed digits of both surfaces tell. 0: they don't.
double GetMostDip(const VekSurSurPair& pair) {
  return std::min(VekFindTypedOff(*pair.surface[0]) + VekFindTypedOff(*pair.surface[1]), pair.resolution);
}

struct Meeting {
  VekCrvParam at;  // on the profile
  VekSurParam on;  // on the other surface
};

// Beside a contact, a profile keeps within the resolution for a while. Where that is shorter than any cell, it is no
// area, but one contact, or two crossings that are far enough apart. False for areas. The options of `meetings` change.
bool AddFlatMeetings(const VekSurSurPair& pair, int given, VekIntersectionCrvSur& meetings,
                     std::vector<Meeting>& places) {
  if (meetings.GetNumberOfCurves() == 0) return true;
  const int other = 1 - given,
            along = pair.surface[other]->GetBasicSurface()->IsATypeOf(VekRevolutionSurface::kType) ? 0 : 1;
  const bool isWhole = TurnsAboutMany(*pair.surface[other]->GetBasicSurface());  // no border is near
  std::vector<VekCrvLimits> stretches;
  std::vector<double> cells[2];
  const auto endsInside = [&](int k, double a, double b) {
    const double near = pair.resolution / pair.speed[k], low = std::min(a, b) - near, high = std::max(a, b) + near;
    std::vector<double>& breaks = cells[k / 2];
    if (breaks.empty()) breaks = pair.FindBreaks(k);
    const auto first = std::ranges::lower_bound(breaks, low);
    if (std::distance(first, std::ranges::upper_bound(breaks, high)) > 1) return false;  // a whole cell lies between
    bool isInside = low > pair.domain.GetMin(k) && high < pair.domain.GetMax(k);
    pair.creaseValues[k].VisitNear(std::midpoint(low, high), 0.5 * (high - low), [&](size_t) { isInside = false; });
    return isInside;
  };
  for (meetings.BeginningCurve(); meetings.NextCurve();) {
    const VekMathSetOfPointsND* const track = meetings.GetSetOfPoints();
    if (!track) return false;
    const double *const first = (*track)[0], *const last = (*track)[track->GetNumberOfPoints() - 1];
    if (!endsInside(2 * given, first[0], last[0]) ||
        (!isWhole && !endsInside(2 * other + along, first[1 + along], last[1 + along])))
      return false;
    stretches.push_back(meetings.GetCurveBoundaries());
  }
  VekCurve* const profile =
      static_cast<const VekRevolutionSurface*>(pair.surface[given]->GetBasicSurface())->GetProfile();
  const VekSurface* const surface = pair.surface[other]->GetBasicSurface();
  const VekSurLimits turn = GetWholeTurn(*surface, pair.limits[other]);
  meetings.SetTolerance(pair.exact);
  const double margin = pair.resolution / pair.speed[2 * given];
  std::ranges::sort(stretches, {}, &VekCrvLimits::GetLowParam);
  std::erase_if(places, [&](const Meeting& known) {  // they are found again
    const double at = known.at.GetParam();
    const auto next = std::ranges::upper_bound(stretches, at + margin, {}, &VekCrvLimits::GetLowParam);
    return next != stretches.begin() && std::prev(next)->GetHighParam() >= at - margin;
  });
  for (const VekCrvLimits& stretch : stretches) {
    const double low = stretch.GetLowParam() - margin, high = stretch.GetHighParam() + margin;
    meetings.SetCurveLimits(VekCrvLimits(low, high, profile->GetParamReference()));
    meetings.Run();
    std::vector<Meeting> crossings;
    while (meetings.NextPoint()) crossings.push_back({meetings.GetCurveParam(), meetings.GetSurfaceParam()});
    if (meetings.GetNumberOfCurves() + (crossings.empty() ? 0 : 1) > 1) return false;
    VekCrvLimits contact = stretch;
    if (meetings.NextCurve()) contact = meetings.GetCurveBoundaries();
    if (!crossings.empty()) {
      contact =
          VekCrvLimits(crossings.front().at.GetParam(), crossings.back().at.GetParam(), profile->GetParamReference());
      const VekMathPoint first = profile->EvalPoint(crossings.front().at),
                         last = profile->EvalPoint(crossings.back().at);
      if (crossings.size() == 1 || first.DistanceTo(last) > kOneContact * pair.resolution) {
        places.insert(places.end(), crossings.begin(), crossings.end());
        continue;
      }
    }
    Meeting middle;
    middle.at = profile->CreateParam(std::midpoint(contact.GetLowParam(), contact.GetHighParam()));
    if (!surface->InvertPoint(profile->EvalPoint(middle.at), turn, middle.on)) return false;
    places.push_back(middle);
  }
  std::ranges::stable_sort(places, {}, [](const Meeting& meeting) { return meeting.at.GetParam(); });
  return true;
}

// Between two crossings from which a profile dips by no more than its last typed digits lies a contact.
void JoinShores(const VekSurSurPair& pair, const VekCurve& profile, const VekSurface& surface, const VekSurLimits& turn,
                std::vector<Meeting>& places) {
  const double most = GetMostDip(pair);
  const auto find = [&](const Meeting& from, const Meeting& to, double share) {
    Meeting between;
    between.at = profile.CreateParam(std::lerp(from.at.GetParam(), to.at.GetParam(), share));
    return surface.InvertPoint(profile.EvalPoint(between.at), turn, between.on) ? std::optional(between) : std::nullopt;
  };
  for (size_t i = 1; i < places.size() && most > 0;) {
    const bool isShallow = std::ranges::all_of(std::array{0.25, 0.5, 0.75}, [&](double share) {
      const std::optional<Meeting> x = find(places[i - 1], places[i], share);
      return x && profile.EvalPoint(x->at).DistanceTo(surface.EvalPoint(x->on)) <= most;
    });
    if (isShallow)
      places[i - 1] = *find(places[i - 1], places[i], 0.5), places.erase(places.begin() + static_cast<long>(i));
    else
      ++i;
  }
}

// The side whose profile is asked. A line meets little, and may be endless.
std::optional<int> FindProfiled(const VekSurSurPair& pair) {
  for (const int i : {0, 1}) {
    const VekSurface* const basic = pair.surface[i]->GetBasicSurface();
    if (basic->IsATypeOf(VekRevolutionSurface::kType) &&
        !static_cast<const VekRevolutionSurface*>(basic)->GetProfile()->IsATypeOf(VekLine::kType))
      return i;
  }
  return std::nullopt;
}

// Surfaces of revolution meet in a ring for each place in which the profile of one meets the other.
std::optional<VekCoaxialSections> FindTurnedSections(const VekSurSurPair& pair) {
  VekSurface* const basic[2] = {pair.surface[0]->GetBasicSurface(), pair.surface[1]->GetBasicSurface()};
  const std::optional<int> profiled = FindProfiled(pair);
  if (!profiled) return std::nullopt;
  const int given = *profiled, other = 1 - given;
  // Parts of one surface that overlap share an area. The profile shows that, too, but takes long beside a cusp.
  if (basic[0] == basic[1] && std::min(pair.domain.GetMax(0), pair.domain.GetMax(2)) >
                                  std::max(pair.domain.GetMin(0), pair.domain.GetMin(2)) + pair.tolerance.Epsg())
    return std::nullopt;
  VekMathAxis axis;
  static_cast<const VekRevolutionSurface*>(basic[given])->GetAxis(axis);
  const VekMathPoint origin = axis.GetOrigin();
  const VekMathVector up = axis.GetThirdDirection();
  const std::optional<Axis> second = FindAxis(*basic[other], {origin, up});
  if (!second) return std::nullopt;
  const VekMathVector way = second->origin - origin;
  const double near = kOneAxis * pair.resolution, tilt = (up ^ second->along).Norm();
  const auto getReach = [&] { return std::max({GetReach(pair, 0), GetReach(pair, 1), way.Norm()}); };
  if ((way ^ up).Norm() > near || (tilt * pair.tolerance.ModelSize() > near && tilt * getReach() > near))
    return std::nullopt;

  VekCurve* const profile = static_cast<const VekRevolutionSurface*>(basic[given])->GetProfile();
  const std::unique_ptr<VekIntersectionCrvSur> meetings(VekCreateIntersection(
      pair.factory->GetImplicitFactory(), pair.configuration.Get(), profile, basic[other], VekSkillUnrun));
  const VekCrvLimits range(pair.domain.GetMin(2 * given), pair.domain.GetMax(2 * given), profile->GetParamReference());
  meetings->SetCurveLimits(range);
  meetings->SetSurfaceLimits(GetWholeTurn(*basic[other], pair.limits[other]));
  if (basic[other]->IsATypeOf(VekRevolutionSurface::kType)) {  // spares the bounds of the whole turn
    VekMathBox box;
    profile->GetBoundingBox(range, box);
    box.Inflate(pair.resolution);
    meetings->SetSearchBox(box);
  }
  meetings->Run();
  std::vector<Meeting> places;
  while (meetings->NextPoint()) places.push_back({meetings->GetCurveParam(), meetings->GetSurfaceParam()});
  if (!AddFlatMeetings(pair, given, *meetings, places)) return std::nullopt;  // they share an area
  JoinShores(pair, *profile, *basic[other], GetWholeTurn(*basic[other], pair.limits[other]), places);
  VekCoaxialSections sections;
  const VekMathVector x = axis.GetFirstDirection(), y = up ^ x;
  // The place of a ring on one side, wherever around the axis.
  const auto getPlace = [&](const VekRing& ring, int i, double place[2]) {
    const int along = basic[i]->IsATypeOf(VekRevolutionSurface::kType) ? 0 : 1;
    place[along] = ring.profile[i], place[1 - along] = pair.domain.GetMin(2 * i + 1 - along);
  };
  // Places on a seam, and at the closing point of a profile, are told twice. But one circle may lie on several sheets.
  const auto isTold = [&](const VekRing& ring, const VekRing& known) {
    bool isSame = true;
    for (int i = 0; i < 2 && isSame; ++i) {
      if (TurnsAboutMany(*basic[i])) continue;  // a single sheet
      double here[2], there[2];
      getPlace(ring, i, here), getPlace(known, i, there);
      isSame = pair.features[i].IsSamePoint(here, there, pair.resolution);
    }
    return isSame;
  };
  for (const auto& [at, on] : places) {
    const VekMathPoint place = profile->EvalPoint(at), there = basic[other]->EvalPoint(on);
    const VekMathPoint centre = origin + up * ((place - origin) * up);
    const double radius = 0.5 * ((place - centre).Norm() + ((there - origin) ^ up).Norm());
    constexpr double kLeast = 10;  // in resolutions: tips are more than rings
    if (radius < kLeast * pair.resolution) return std::nullopt;
    VekRing ring{centre, x * radius, y * radius};
    const int along = basic[other]->IsATypeOf(VekRevolutionSurface::kType) ? 0 : 1;
    double params[2], around[2];
    on.GetParams(params[0], params[1]);
    ring.profile[given] = at.GetParam(), ring.profile[other] = params[along];
    around[given] = pair.domain.GetMin(2 * given + 1), around[other] = params[1 - along];
    std::vector<VekRing>& rings = sections.rings;
    const auto isNear = [&](const VekRing& known) {
      return known.centre.DistanceTo(centre) <= 2 * pair.resolution &&
             std::fabs(known.first.Norm() - radius) <= 2 * pair.resolution;
    };
    bool isKnown = false;
    for (size_t i = 0; i < rings.size() && !isKnown && isNear(rings[i]); ++i) isKnown = isTold(ring, rings[i]);
    for (size_t i = rings.size(); i > 0 && !isKnown && isNear(rings[i - 1]); --i) isKnown = isTold(ring, rings[i - 1]);
    if (isKnown) continue;
    Direct(pair, up, around, ring);
    rings.push_back(ring);
  }
  return sections;
}

// What touches around one axis still does when one surface is moved by less than the resolution: in the same rings.
// Nothing where surfaces also cross.
std::optional<VekCoaxialSections> FindTurnedContacts(const VekSurSurPair& pair) {
  const std::optional<int> given = FindProfiled(pair);
  if (!given) return std::nullopt;
  VekMathAxis axis;
  static_cast<const VekRevolutionSurface*>(pair.surface[*given]->GetBasicSurface())->GetAxis(axis);
  const VekMathPoint origin = axis.GetOrigin();
  const VekMathVector up = axis.GetThirdDirection();
  const std::optional<Axis> second = FindAxis(*pair.surface[1 - *given]->GetBasicSurface(), {origin, up});
  if (!second) return std::nullopt;
  const VekMathVector along = up * second->along < 0 ? -second->along : second->along;
  const VekMathPoint foot = second->origin + along * ((origin - second->origin) * along);
  const double near = kOneAxis * pair.resolution, most = kForContact * pair.resolution;
  const double aside = foot.DistanceTo(origin), tilt = (up ^ along).Norm();
  if (aside > most) return std::nullopt;
  const bool isTilted = tilt * pair.tolerance.ModelSize() > near;
  const double strays = aside + (isTilted ? tilt * std::max(GetReach(pair, 0), GetReach(pair, 1)) : 0);
  if (strays <= near || strays > most) return std::nullopt;

  VekMathVector x = axis.GetFirstDirection() - along * (axis.GetFirstDirection() * along);
  x.Normalize();
  struct Copy {
    VekGeoFactory* factory;
    VekGeometry* surface;
    ~Copy() { factory->Remove(surface, 1); }
  };
  VekGeoFactory* const factory = pair.factory->GetImplicitFactory();
  VekTransfoManager move(VekMathTransformation(axis, VekMathAxis(foot, x, along ^ x, along)), factory,
                         VekTransfoManager::kCopy, pair.configuration.Get());
  move.Add(pair.surface[*given]), move.Run();
  const Copy copy{factory, move.ReadImage(pair.surface[*given])};
  VekSurface* surfaces[2] = {pair.surface[0], pair.surface[1]};
  VekSurLimits limits[2] = {pair.limits[0], pair.limits[1]};
  surfaces[*given] = static_cast<VekSurface*>(copy.surface);
  double low[2], high[2];
  limits[*given].GetExtremities(low[0], low[1], high[0], high[1]);
  limits[*given] = VekSurLimits(low[0], low[1], high[0], high[1], surfaces[*given]->GetParamReference());
  const VekSurSurPair moved(pair.factory, pair.configuration.Get(), surfaces, limits);
  std::optional<VekCoaxialSections> sections = FindTurnedSections(moved);
  if (!sections || sections->rings.empty()) return std::nullopt;
  const auto isContact = [&](const VekRing& ring) {
    constexpr double kParallel = 1e-4;  // a sine: contacts of free forms are found that exactly
    VekMathPoint places[2];
    VekMathVector normals[2];
    for (const int i : {0, 1}) {
      const VekSurface* const basic = surfaces[i]->GetBasicSurface();
      VekSurParam on;
      if (!basic->InvertPoint(ring.centre + ring.first, basic->GetMaxLimits(), on) ||
          !basic->EvalNormal(on, normals[i]))
        return false;
      places[i] = basic->EvalPoint(on);
    }
    return (normals[0] ^ normals[1]).Norm() <= kParallel && places[0].DistanceTo(places[1]) + strays <= most;
  };
  return std::ranges::all_of(sections->rings, isContact) ? sections : std::nullopt;
}

// Whether two meridians touch in a place, as near as the resolution also when one of them strays that far.
bool Touch(const Meridian& a, const Meridian& b, const VekMathPoint& place, double strays, double resolution) {
  constexpr double kParallel = 1e-6;
  return (a.EvalTangent(a.Locate(place)) ^ b.EvalTangent(b.Locate(place))).Norm() <= kParallel &&
         a.DistanceTo(place) + b.DistanceTo(place) + strays <= kForContact * resolution;
}

// `near`: within which axes are one. `isExact`: that is no more than rounding. Else only surfaces that touch have an
// answer.
std::optional<VekCoaxialSections> FindCanonicalSections(const VekSurSurPair& pair, double near, bool isExact) {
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
  // Surfaces that turn about a single axis decide. A plane is crossed by any axis along its normal.
  const int given = kinds[0] == kOther ? 0 : kinds[1] == kOther ? 1 : kinds[0] == kBall ? 0 : 1;
  Axis common = axes[given];
  const VekMathVector between = axes[1].origin - axes[0].origin;
  if (kinds[0] == kBall && kinds[1] == kBall && between.Norm() > pair.resolution)
    common.along = between, common.along.Normalize();
  double strays = 0;
  for (int i = 0; i < 2; ++i) {
    if (kinds[i] != kPlane) continue;
    if (kinds[1 - i] == kBall)
      common.along = axes[i].along;
    else
      strays = (common.along ^ axes[i].along).Norm() * GetReach(pair, 1 - i);
    if (strays > near) return std::nullopt;
  }
  const std::optional<Meridian> first = FindMeridian(pair, 0, common, near, strays),
                                second = FindMeridian(pair, 1, common, near, strays);
  if (!first || !second) return std::nullopt;
  VekCommonGround halfPlane;
  halfPlane.resolution = pair.resolution, halfPlane.normal = {0, 0, 1};
  std::vector<VekMathPoint> places;
  for (const Meridian& other : {*second, Mirror(*second)}) {
    std::vector<VekMathPoint> met;
    if (!halfPlane.FindMeetings(*first, other, met)) return std::nullopt;
    std::erase_if(met, [&](const VekMathPoint& place) {
      return !first->Holds(place, pair.resolution) || !other.Holds(place, pair.resolution);
    });
    // Beyond the axis they are the same places.
    std::vector<VekMathPoint> known = met;
    known.insert(known.end(), places.begin(), places.end());
    VekGroundLine::AddEnds(*first, other, pair.resolution, known, met);
    if (!isExact && !std::ranges::all_of(met, [&](const VekMathPoint& place) {
          return Touch(*first, other, place, strays, pair.resolution);
        }))
      return std::nullopt;
    for (const VekMathPoint& place : met) {
      const VekMathPoint here(std::fabs(place[0]), place[1], 0);
      if (std::none_of(places.begin(), places.end(),
                       [&](const VekMathPoint& known) { return known.DistanceTo(here) <= pair.resolution; }))
        places.push_back(here);
    }
  }
  if (!isExact && places.empty()) return std::nullopt;
  // The angle on the rings begins at the seam, where that is possible.
  VekMathVector aside = across[given];
  constexpr double kRounding = 1e-9;  // must not choose where both are as steep
  if (std::fabs(aside * common.along) > std::fabs(axes[given].along * common.along) + kRounding)
    aside = axes[given].along;
  aside = aside - common.along * (aside * common.along);
  aside.Normalize();
  // Between rings from which they dip so little lies a contact, as in all sections.
  const double typed = GetMostDip(pair);
  const auto dipsBetween = [&](const VekMathPoint& a, const VekMathPoint& b, double most) {
    constexpr double kFlat = 0.1;  // of the way between them: so far either one may bend aside
    return std::ranges::all_of(std::array{0.5, 0.75, 1.}, [&](double share) {  // a torus may reach the axis, too
      const VekMathPoint at = a + (b - a) * share, on = first->Project(at);
      return on.DistanceTo(at) <= kFlat * a.DistanceTo(b) && second->DistanceTo(on) <= most;
    });
  };
  for (size_t i = 0; i < places.size(); ++i)
    for (size_t k = i + 1; k < places.size(); ++k) {
      const VekMathPoint middle = places[i] + (places[k] - places[i]) * 0.5;
      if (!dipsBetween(places[i], middle, typed)) continue;
      places[i] = middle, places.erase(places.begin() + static_cast<long>(k--));
    }
  const auto isContact = [&](const VekMathPoint& place) {
    constexpr double kDip = 0.125;  // in resolutions
    return dipsBetween(place, {0, place[1], 0}, std::max(kDip * pair.resolution, typed));
  };
  VekCoaxialSections sections;
  for (const VekMathPoint& place : places) {
    const VekMathPoint centre = common.origin + common.along * place[1];
    if (place[0] <= pair.resolution || isContact(place))
      sections.points.push_back(centre);
    else
      sections.rings.push_back({centre, aside * place[0], (common.along ^ aside) * place[0]});
  }
  return sections;
}

}  // namespace

std::optional<VekCoaxialSections> VekFindCoaxialSections(const VekSurSurPair& pair, double rounding) {
  for (const int i : {0, 1})
    if (pair.surface[i]->GetBasicSurface()->IsATypeOf(VekRevolutionSurface::kType)) {
      const std::optional<VekCoaxialSections> sections = FindTurnedSections(pair);
      return sections ? sections : FindTurnedContacts(pair);
    }
  if (const std::optional<VekRing> ring = FindInTube(pair)) return VekCoaxialSections{{*ring}, {}};
  if (auto sections = FindCanonicalSections(pair, std::max(kOneAxis * pair.resolution, rounding), true))
    return sections;
  return FindCanonicalSections(pair, kForContact * pair.resolution, false);
}
