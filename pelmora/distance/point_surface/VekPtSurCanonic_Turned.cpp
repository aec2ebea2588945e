// Cylinders, cones, spheres and tori are the same to this solver: a line or a circle turned about an axis.

#include <algorithm>
#include <cmath>

#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekSphere.h"
#include "VekTolerance.h"
#include "VekTorus.h"
#include "pelmora/distance/VekPtSurCanonic.h"
#include "pelmora/framework/VekSwitchInteger.h"

namespace {

const bool usesOldSphere = VekSwitchInteger("OldRunSphere") != 0;

// In the frame of the axis: at the signed distance rho from the axis in the half-plane theta, at the height z.
struct Cylindrical {
  double rho, theta, z;
};

double SquareDistance(const Cylindrical& a, Cylindrical b) {
  if (a.rho * b.rho < 0) b.rho = -b.rho, b.theta += VekPI;  // so that nothing cancels out between near points
  const double sine = std::sin(0.5 * (a.theta - b.theta)), apart = a.rho - b.rho, height = a.z - b.z;
  return apart * apart + 4 * a.rho * b.rho * sine * sine + height * height;
}

// rho = r0 + r1 w + r2 cos w and z = z1 w + r2 sin w: the meridian, over the natural variable of v. A negative rho lies
// beyond the axis: the second nappe of a cone, the inner part of a spindle.
struct Meridian {
  double r0 = 0, r1 = 0, r2 = 0, z1 = 0;
  double GetRho(double w) const { return r0 + r1 * w + (r2 != 0 ? r2 * std::cos(w) : 0); }
  double GetHeight(double w) const { return z1 * w + (r2 != 0 ? r2 * std::sin(w) : 0); }
  // The place of the whole meridian that is nearest to a point of its plane.
  double GetNearest(double rho, double z) const { return r2 != 0 ? std::atan2(z, rho - r0) : (rho - r0) * r1 + z * z1; }
};

Meridian GetMeridian(const VekSurface* basic) {
  if (basic->IsATypeOf(VekCylinder::kType)) return {static_cast<const VekCylinder*>(basic)->GetRadius(), 0, 0, 1};
  if (basic->IsATypeOf(VekSphere::kType)) return {0, 0, static_cast<const VekSphere*>(basic)->GetRadius(), 0};
  if (basic->IsATypeOf(VekTorus::kType)) {
    const auto* torus = static_cast<const VekTorus*>(basic);
    return {torus->GetMajorRadius(), 0, torus->GetMinorRadius(), 0};
  }
  const auto* cone = static_cast<const VekCone*>(basic);
  return {cone->GetRadius(), std::cos(cone->GetAngle()), 0, std::sin(cone->GetAngle())};
}

}  // namespace

// A place within the limits.
struct VekPtSurCanonic::Place {
  double at[2];  // u, v
  Cylindrical position;
  double squareDistance;
  // For the foot of a perpendicular that the limits may cut off: how far the place is from it, and its own distance.
  double moved, freeSquareDistance;
  bool isFoot;          // not cut off
  bool isNearerInside;  // on a border: the distance shrinks from there into the surface
  bool hasSide = true;  // worth telling
};

// Two feet and four borders, or four feet.
struct VekPtSurCanonic::Places {
  Place items[8];
  int n = 0;
  void Append(const Place& place) { items[n++] = place; }
  // The nearest first, and among places whose distances differ by rounding only, the first inserted.
  void Insert(const Place& place, double noise) {
    const double limit = std::sqrt(place.squareDistance) + noise;
    int i = n++;
    for (; i > 0 && limit * limit < items[i - 1].squareDistance; --i) items[i] = items[i - 1];
    items[i] = place;
  }
  bool Contains(const Place& place, double epsilon) const {
    return std::any_of(items, items + n, [&](const Place& item) {
      return SquareDistance(item.position, place.position) <= epsilon * epsilon;
    });
  }
};

// The perpendiculars from the point lie in the half-planes of the axis through it and opposite to it (side 1 and -1).
// There they go to the nearest and, on a circle, to the farthest place of the meridian.
struct VekPtSurCanonic::Search {
  Meridian meridian;
  const VekSurNaturalMap* map[2];
  double low[2], high[2], period[2];  // parameters; 0: no period
  double epsilon, smallAngle;         // what counts as null
  double noise;                       // the rounding of the coordinates
  double hair;                        // a foot no farther beyond a limit than this stands on it
  double reach;                       // nearer to the axis or to a centre, every direction holds perpendiculars
  Cylindrical point;
  double theta;  // the half-plane of side 1

  bool IsCone() const { return meridian.r1 != 0; }
  bool IsCylinder() const { return meridian.r1 == 0 && meridian.r2 == 0; }
  bool IsSphere() const { return meridian.r0 == 0 && meridian.r2 != 0; }
  bool IsOnAxis() const { return point.rho <= reach; }
  bool IsCentreOfCircle(int side) const {
    return meridian.r2 != 0 && std::hypot(side * point.rho - meridian.r0, point.z) <= reach;
  }
  bool IsClosed(int k) const { return period[k] > 0 && high[k] - low[k] >= period[k] - epsilon; }
  // Whether the limits hold places beyond the axis: only these can be nearer than the point's own side.
  bool HasInnerPart() const {
    if (!IsCone()) return !IsSphere() && meridian.r2 > meridian.r0;
    return meridian.GetRho(map[1]->ToNatural(low[1])) < -epsilon;
  }

  // The copy of a natural value within the limits, or the limit that it is nearest to.
  double Fit(int k, double natural, bool* isCut = nullptr) const {
    double value = map[k]->ToParameter(natural);
    if (period[k] > 0) {
      value += period[k] * std::ceil((low[k] - value) / period[k] - 1e-13);
      if (value > high[k] && low[k] - (value - period[k]) < value - high[k]) value -= period[k];
    }
    const double fit = std::clamp(value, low[k], high[k]);
    if (isCut && fit != value) *isCut = true;
    return fit;
  }
  // Where every angle serves: null or, when the limits exclude it, the lowest.
  double ChooseAngle(int k) const {
    bool isCut = false;
    const double fit = Fit(k, 0, &isCut);
    return map[k]->ToNatural(isCut ? low[k] : fit);
  }

  Cylindrical Evaluate(double theta, double w) const { return {meridian.GetRho(w), theta, meridian.GetHeight(w)}; }
  Place MakePlace(double u, double v) const {
    const Cylindrical position = Evaluate(map[0]->ToNatural(u), map[1]->ToNatural(v));
    const double square = SquareDistance(position, point);
    return {{u, v}, position, square, 0, square, false, false};
  }
  Place MakeFoot(int side, bool isFarthest) const {
    const double foot = theta + (side < 0 ? VekPI : 0);
    const double w = (IsCentreOfCircle(side) ? ChooseAngle(1) : meridian.GetNearest(side * point.rho, point.z)) +
                     (isFarthest ? VekPI : 0);
    bool isCut = false;
    const double u = Fit(0, foot, &isCut), v = Fit(1, w, &isCut);
    Place place = MakePlace(u, v);
    if (isCut) {
      const Cylindrical free = Evaluate(foot, w);
      place.moved = std::sqrt(SquareDistance(place.position, free));
      place.freeSquareDistance = SquareDistance(free, point);
    }
    place.isFoot = place.moved <= hair;
    return place.isFoot ? AtLowEnd(place) : place;
  }
  // What lies on a seam is reported at its low end, whichever side rounding puts it on.
  Place AtLowEnd(const Place& place) const {
    const double speed[2] = {std::fabs(place.position.rho), meridian.r2};  // per angle
    double at[2] = {place.at[0], place.at[1]};
    bool isMoved = false;
    for (int k = 0; k < 2; ++k) {
      const double angle = (high[k] - at[k]) / map[k]->unit;
      if (!IsClosed(k) || at[k] == low[k] || angle > smallAngle || angle * speed[k] > noise) continue;
      at[k] = low[k], isMoved = true;
    }
    if (!isMoved) return place;
    Place moved = MakePlace(at[0], at[1]);
    moved.isFoot = true;
    return moved;
  }
  // The nearest place of the border at the low or high end of parameter k, which is a part of a line or a circle.
  Place MakeBorder(int k, bool isHigh) const {
    const double bound = isHigh ? high[k] : low[k], natural = map[k]->ToNatural(bound);
    const double along = k == 0 ? meridian.GetNearest(point.rho * std::cos(natural - point.theta), point.z)
                                : theta + (meridian.GetRho(natural) < -epsilon ? VekPI : 0);
    Place place = k == 0 ? MakePlace(bound, Fit(1, along)) : MakePlace(Fit(0, along), bound);
    const double turn = place.position.theta - point.theta, w = map[1]->ToNatural(place.at[1]);
    const Meridian& m = meridian;
    const double slope = k == 0 ? point.rho * place.position.rho * std::sin(turn)
                                : (place.position.rho - point.rho * std::cos(turn)) * (m.r1 - m.r2 * std::sin(w)) +
                                      (place.position.z - point.z) * (m.z1 + m.r2 * std::cos(w));
    place.isNearerInside = (isHigh ? -slope : slope) / map[k]->unit < -epsilon;
    return place;
  }

  // Of the point over the tangent plane, where Su x Sv in a right-handed frame points.
  double GetHeightOver(const Place& place) const {
    const double w = map[1]->ToNatural(place.at[1]);
    const double outwards = meridian.r2 != 0 ? std::cos(w) : meridian.z1;
    const double upwards = meridian.r2 != 0 ? std::sin(w) : -meridian.r1;
    const double rho = point.rho * std::cos(place.position.theta - point.theta);
    const double height = (rho - place.position.rho) * outwards + (point.z - place.position.z) * upwards;
    return place.position.rho < 0 ? -height : height;
  }
  // Whether the parallel through a place, within the limits, is a curve to models with this resolution.
  bool HasParallel(const Place& place, double resolution) const {
    const double radius = std::fabs(place.position.rho);
    return radius > resolution && radius * std::min(high[0] - low[0], period[0]) / map[0]->unit > resolution;
  }

  // The parameter of the same place one period on, at most `gap` away from it. False when the limits hold none.
  bool FindTwin(int k, const Place& place, double gap, double& twin) const {
    if (period[k] == 0 || (k == 0 && std::fabs(place.position.rho) <= gap)) return false;  // a pole has no seam
    for (const double turn : {period[k], -period[k]}) {
      twin = std::clamp(place.at[k] + turn, low[k], high[k]);
      if (std::fabs(twin - place.at[k]) < 0.5 * period[k]) continue;
      const Place other = k == 0 ? MakePlace(twin, place.at[1]) : MakePlace(place.at[0], twin);
      if (SquareDistance(other.position, place.position) <= gap * gap) return true;
    }
    return false;
  }
};

// What changed over time. Spheres and cylinders were revised as a whole, each at its level; cones and tori step by
// step.
struct VekPtSurCanonic::Rules {
  // A revised kind reports borders that are equally near and both ends of a seam whatever the options; an original one
  // only with a distance bound, or for a projection.
  bool isRevised = false, isOriginal = false;
  bool forgivesHairs = true;    // cylinders: a foot beyond a limit by less than lengths that count is inside
  bool tellsParallels = true;   // cylinders: the circle of feet of a point on the axis, not one ruling
  bool projectsOnTori = true;   // a point beside a limit of a torus has a foot on the limit
  bool reachesForApex = false;  // cones: the apex is the foot of all points of the axis beyond it, however far
  bool hasWideApex = true;      // all within a resolution of it is the apex
  bool isApexNeutral = true;    // it has no side; with a distance bound the seam of the cone has two ends, too

  Rules(const VekSoftwareConfiguration* configuration, const Search& search) {
    const short level = GetOzmLevel(configuration, "VekPtSurCanonic::RunOperator");
    if (search.IsSphere()) {
      isRevised = level >= VekOzmVersionLevel_ProjectionOnSphere_LimitsAndPoleManagement && !usesOldSphere;
      isOriginal = !isRevised;
    } else if (search.IsCylinder()) {
      isRevised = level >= VekOzmVersionLevel_PtSurCanonic_RunWithImprovedLimit;
      isOriginal = !isRevised;
      forgivesHairs = level >= VekOzmVersionLevel_DistanceMinPtSur_CylinderCaseStabilization;
      tellsParallels = level >= VekOzmVersionLevel_PtSurCanonic_IsoCylinder;
    } else if (search.IsCone()) {
      reachesForApex = level < VekOzmVersionLevel_PtSurCan_ProjOnConeApex;
      hasWideApex = level >= VekOzmVersionLevel_PtSurCan_ProjOnConeApexTol;
      isApexNeutral = level >= VekOzmVersionLevel_PtSurCan_ProjPtCone_Closure;
    } else {
      projectsOnTori = level >= VekOzmVersionLevel_PtSurCan_ProjPtTore_Resolution;
    }
  }
};

void VekPtSurCanonic::RunOnTurned() {
  const VekMathVector offset = point_ - o_;
  const double x = offset * d1_, y = offset * d2_, z = offset * d3_;
  if (!std::isfinite(x * x + y * y + z * z)) return;
  const auto* basic = static_cast<const VekCanonicalSurface*>(basicSurface_);
  const VekSurNaturalMap &u = basic->GetMap(1), &v = basic->GetMap(2);
  const Meridian meridian = GetMeridian(basic);
  Search search{meridian,
                {&u, &v},
                {uMin_, vMin_},
                {uMax_, vMax_},
                {Vek2PI * u.unit, meridian.r2 != 0 ? Vek2PI * v.unit : 0},
                tolerance_->Epsg(),
                tolerance_->AngleEpsilon(),
                0,
                0,
                0,
                {std::hypot(x, y), std::atan2(y, x), z},
                0};
  const Rules rules(configuration_.Get(), search);
  const double size = std::fabs(o_[0]) + std::fabs(o_[1]) + std::fabs(o_[2]) + search.point.rho + std::fabs(z);
  search.noise = 4 * tolerance_->NoiseEpsilon() * size;
  search.hair = rules.forgivesHairs ? search.epsilon : search.noise;
  // A projection returns whole circles; the nearest place is worth reporting as long as the direction is known.
  // A sphere has just two feet for every other point, however near its centre.
  search.reach = !ProjMode           ? search.noise
                 : search.IsSphere() ? std::max(search.noise, meridian.r2 * tolerance_->RelativeEpsilon())
                                     : search.epsilon;
  search.theta = search.IsOnAxis() ? search.ChooseAngle(0) : search.point.theta;
  ProjMode ? FindFeet(search, rules) : FindNearest(search, rules);
}

// The nearest place is the foot of a perpendicular or the nearest of a border.
void VekPtSurCanonic::FindNearest(const Search& search, const Rules& rules) {
  Places places;
  const Place first = search.MakeFoot(1, false);
  double free = first.freeSquareDistance;
  bool isReached = first.isFoot;  // the nearest of the whole surface lies within the limits
  if (first.isFoot) places.Append(first);
  const bool hasInnerPart = search.HasInnerPart();
  // From the axis the other side is the same parallel again.
  if (!search.IsOnAxis() && (hasInnerPart || (search.IsCone() && !BestSolution))) {
    const Place second = search.MakeFoot(-1, false);
    if (hasInnerPart && second.freeSquareDistance < free) free = second.freeSquareDistance, isReached = second.isFoot;
    if (second.isFoot && (search.IsCone() || second.position.rho < 0) && !places.Contains(second, search.epsilon))
      places.Insert(second, 0);
  }
  if (IsBeyondBound(free)) return;
  if (InteriorSol && search.IsSphere() && rules.isRevised && (!BestSolution || places.n == 0)) {
    const Place farthest = search.MakeFoot(-1, true);
    if (farthest.isFoot) places.Insert(farthest, 0);
  }

  // No limit cuts off what ends at the apex of a cone.
  const bool isApexOnly = InteriorSol && search.IsCone() && places.n == 0;
  if (!isReached && (!InteriorSol || isApexOnly)) {
    // For callers who read only one place, the choice between two equal borders is fixed.
    const bool startsHigh = rules.isRevised ? BestSolution : distanceBoundMode_ && !BestSolution;
    const bool tellsEqual = rules.isRevised || distanceBoundMode_;
    Places borders;
    for (int k = 0; k < 2; ++k)
      if (!search.IsClosed(k))
        for (const bool isHigh : {startsHigh, !startsHigh}) borders.Insert(search.MakeBorder(k, isHigh), search.noise);
    double least = borders.n > 0 ? borders.items[0].squareDistance : 0;
    if (places.n > 0) least = std::min(least, places.items[0].squareDistance);
    const double equal = std::sqrt(least) + search.epsilon;
    for (int i = 0; i < borders.n; ++i) {
      const Place& place = borders.items[i];
      const bool isNearest = place.squareDistance <= equal * equal && (i == 0 || tellsEqual);
      const bool counts = isApexOnly ? isNearest && std::fabs(place.position.rho) <= search.epsilon
                                     : isNearest || (distanceBoundMode_ && !place.isNearerInside);
      if (counts && !places.Contains(place, search.epsilon)) places.Insert(place, search.noise);
    }
  }
  isAnInteriorSolution_ = places.n > 0 && places.items[0].isFoot;
  if (BestSolution) places.n = std::min(places.n, 1);
  RecordPlaces(search, rules, places);
}

// In the order near and far on the point's side of the axis, near and far on the other.
void VekPtSurCanonic::FindFeet(const Search& search, const Rules& rules) {
  isAnInteriorSolution_ = false;
  if (search.IsCone() && FindApex(search, rules)) return;
  Places places;
  for (const int side : {1, -1}) {
    if (side < 0 && search.IsOnAxis() && !search.IsSphere()) continue;  // the same parallels again
    const bool isCentre = search.IsCentreOfCircle(side);
    for (const bool isFarthest : {false, true}) {
      if (isFarthest && (isCentre || search.meridian.r2 == 0)) continue;
      if (!isCentre && search.IsSphere() && isFarthest != (side < 0)) continue;  // the same two places again
      const bool isFirst = side > 0 && !isFarthest;
      Place place = search.MakeFoot(side, isFarthest);
      const bool isOnParallel = search.IsOnAxis() && search.HasParallel(place, resolution_);
      if (!place.isFoot && InteriorSol && isFirst && rules.isOriginal && search.IsSphere()) return;
      const bool counts = isCentre || isOnParallel ? place.moved <= (InteriorSol ? search.epsilon : resolution_)
                                                   : place.isFoot || CountsOnLimit(search, rules, place, isFirst);
      if (!counts || IsBeyondBound(place.squareDistance)) continue;
      if (rules.isRevised ? places.n == 0 : isFirst || !rules.isOriginal)
        isAnInteriorSolution_ = isAnInteriorSolution_ || place.isFoot;
      if (isCentre && search.IsSphere()) {
        minSquareDistance_ = std::min(minSquareDistance_, place.squareDistance);
        AddSurface(surface_, place.squareDistance, -1);
        return;
      }
      if (isCentre) {
        RecordMeridian(search, place);
      } else if (isOnParallel) {
        rules.tellsParallels ? RecordParallel(search, place) : RecordRuling(search, place);
      } else if (!places.Contains(place, search.epsilon)) {
        place.hasSide = rules.isOriginal ? isFirst : !(search.IsCone() && search.IsOnAxis());
        places.Append(place);
      }
    }
  }
  if (BestSolution && places.n > 1) {
    places.items[0] = *std::min_element(places.items, places.items + places.n, [](const Place& a, const Place& b) {
      return a.squareDistance < b.squareDistance;
    });
    places.n = 1;
  }
  RecordPlaces(search, rules, places);
}

// Whether the limit next to a foot that it cuts off stands for the foot.
bool VekPtSurCanonic::CountsOnLimit(const Search& search, const Rules& rules, const Place& place, bool isFirst) const {
  const double square = resolution_ * resolution_;
  if (rules.isOriginal && isFirst) return std::fabs(place.squareDistance - place.freeSquareDistance) <= square;
  if (InteriorSol && !rules.isOriginal) return false;
  const bool isTorus = search.meridian.r0 != 0 && search.meridian.r2 != 0;
  return isTorus ? rules.projectsOnTori && place.squareDistance < square : place.moved <= resolution_;
}

// Points of the axis of a cone that lie beyond its apex, or at it, have no perpendicular but perhaps the apex. False
// for other points.
bool VekPtSurCanonic::FindApex(const Search& search, const Rules& rules) {
  const double w = -search.meridian.r0 / search.meridian.r1;  // natural, of the apex
  const double height = search.point.z - search.meridian.GetHeight(w);
  const double reach = rules.hasWideApex ? resolution_ : search.epsilon;
  if (!search.IsOnAxis() || height >= reach || (height <= -reach && search.HasInnerPart())) return false;
  if (height < -resolution_ && !rules.reachesForApex) return true;
  bool isCut = false;
  const double v = search.Fit(1, w, &isCut);
  const Place place = search.MakePlace(search.Fit(0, search.theta), v);
  const double moved = std::hypot(place.position.rho, place.position.z - search.meridian.GetHeight(w));
  isCut = isCut && moved > search.epsilon;
  if (isCut && (InteriorSol || moved >= resolution_)) return true;
  AddSolution(surface_->CreateParam(place.at[0], place.at[1]), place.squareDistance,
              isCut || rules.isApexNeutral ? 0 : -1);
  return true;
}

// Whether a place on a seam is reported at both ends of the period.
bool VekPtSurCanonic::WantsTwins(const Search& search, const Rules& rules, const Place& place) const {
  if (BestSolution || (search.IsOnAxis() && (ProjMode || search.IsCone()))) return false;
  if (search.IsCone()) return ProjMode || (distanceBoundMode_ && rules.isApexNeutral);
  if (!place.isFoot) return ProjMode && rules.isRevised;
  return ProjMode || distanceBoundMode_ || rules.isRevised;
}

void VekPtSurCanonic::RecordPlaces(const Search& search, const Rules& rules, const Places& places) {
  const bool tellsSide = distanceBoundMode_ || search.IsCone();
  const double gap = distanceBoundMode_ ? resolution_ : search.epsilon;
  const bool isLeftHanded = (d1_ ^ d2_) * d3_ < 0;
  for (int i = 0; i < places.n; ++i) {
    const Place& place = places.items[i];
    int side = 0;
    if (tellsSide && place.isFoot && place.hasSide) {
      const double height = search.GetHeightOver(place);
      side = GetSide(isLeftHanded ? -height : height, search.epsilon);
    }
    if (!rules.isApexNeutral && search.IsOnAxis() && std::fabs(place.position.rho) <= search.epsilon) side = -1;
    const auto record = [&](double u, double v, double squareDistance) {
      AddSolution(surface_->CreateParam(u, v), squareDistance, side);
    };
    double twin[2];
    const bool wantsTwins = WantsTwins(search, rules, place);
    const bool hasTwin[2] = {wantsTwins && search.FindTwin(0, place, gap, twin[0]),
                             wantsTwins && search.FindTwin(1, place, gap, twin[1])};
    const auto recordTwin = [&](double u, double v) { record(u, v, search.MakePlace(u, v).squareDistance); };
    if (hasTwin[0] && search.IsCone()) recordTwin(twin[0], place.at[1]);  // the high end first
    record(place.at[0], place.at[1], place.squareDistance);
    if (hasTwin[0] && !search.IsCone()) recordTwin(twin[0], place.at[1]);
    if (hasTwin[1]) recordTwin(place.at[0], twin[1]);
    if (hasTwin[0] && hasTwin[1]) recordTwin(twin[0], twin[1]);
  }
}

// The circles of feet of a point on the axis, and of one at the centre of the tube, as far as the limits go.

void VekPtSurCanonic::RecordParallel(const Search& search, const Place& place) {
  const double sign = place.position.rho < 0 ? -1 : 1, low = search.map[0]->ToNatural(search.low[0]);
  const double high = low + std::min(search.high[0] - search.low[0], search.period[0]) / search.map[0]->unit;
  const VekMathPlane plane(o_ + d3_ * place.position.z, d1_ * sign, d2_ * sign);
  minSquareDistance_ = std::min(minSquareDistance_, place.squareDistance);
  AddCurve(GetFactory()->CreateCircle(std::fabs(place.position.rho), plane, low, high), place.squareDistance, -1);
}

void VekPtSurCanonic::RecordMeridian(const Search& search, const Place& place) {
  const VekMathVector ring = d1_ * std::cos(place.position.theta) + d2_ * std::sin(place.position.theta);
  const double low = search.map[1]->ToNatural(search.low[1]);
  const double high = low + std::min(search.high[1] - search.low[1], search.period[1]) / search.map[1]->unit;
  const VekMathPlane plane(o_ + ring * search.meridian.r0, ring, d3_);
  minSquareDistance_ = std::min(minSquareDistance_, place.squareDistance);
  AddCurve(GetFactory()->CreateCircle(search.meridian.r2, plane, low, high), place.squareDistance, -1);
}

// What older callers get instead of the circle on a cylinder: the line through one foot.
void VekPtSurCanonic::RecordRuling(const Search& search, const Place& place) {
  const VekMathVector ring = d1_ * std::cos(place.position.theta) + d2_ * std::sin(place.position.theta);
  const auto at = [&](double v) { return o_ + ring * place.position.rho + d3_ * search.map[1]->ToNatural(v); };
  minSquareDistance_ = std::min(minSquareDistance_, place.squareDistance);
  AddCurve(GetFactory()->CreateLine(at(search.low[1]), at(search.high[1])), place.squareDistance, -1);
}
