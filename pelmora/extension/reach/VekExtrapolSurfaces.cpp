/*
 * Works out how far the limits of two surfaces must grow for one to reach the other. RunOperator
 * starts from the given limits, picks one surface as target and widens the other in WidenBorders,
 * by shooting straight lines outwards from its borders. When the target is a plane, RunOnPlane
 * then widens it too. The outcome stays in results_, which GetLimits copies out; the surfaces keep
 * their own limits.
 */
#include "pelmora/extension/VekExtrapolSurfaces.h"

#include <algorithm>
#include <cmath>

#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekLineShot.h"
#include "VekMathBox.h"
#include "VekPlane.h"
#include "VekSpreadOverArcs.h"
#include "VekTolerance.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekRequireFinite.h"

namespace {

constexpr double kMargin = 5;  // beyond what is needed; in a model of scale 1

// A missing surface is kept as a null pointer, which RunOperator tests before it uses the
// surfaces.
VekSurface* GetBasic(VekSurface* surface) {
  if (!VekIsGiven(surface)) return VekOzmnull(), nullptr;
  return surface->GetBasicSurface();
}
bool IsPlane(const VekSurface* surface) { return surface && surface->IsATypeOf(VekPlane::kType); }

}  // namespace

VekExtrapolSurfaces::VekExtrapolSurfaces(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekSurface* s1, const VekSurLimits* l1, VekSurface* s2, const VekSurLimits* l2)
    : VekOzmOperator(factory), configuration_(configuration), surfaces_{GetBasic(s1), GetBasic(s2)} {
  // results_ starts as a copy of the input, so GetLimits gives the input limits before a run.
  const VekSurLimits* const given[] = {l1, l2};
  for (int i = 0; i < 2; ++i) {
    if (given[i])
      limits_[i] = results_[i] = *given[i];
    else
      VekOzmnull();
  }
}
VekExtrapolSurfaces::VekExtrapolSurfaces(VekGeoFactory* factory, VekSurface* s1, const VekSurLimits* l1, VekSurface* s2,
                                         const VekSurLimits* l2)
    : VekExtrapolSurfaces(factory, nullptr, s1, l1, s2, l2) {}
VekExtrapolSurfaces::~VekExtrapolSurfaces() = default;

void VekExtrapolSurfaces::GetLimits(VekSurLimits& first, VekSurLimits& second) const {
  first = results_[0], second = results_[1];
}

int VekExtrapolSurfaces::RunOperator() {
  // Each run starts again from the input, so a second run does not add to what the first one
  // widened.
  for (int i = 0; i < 2; ++i) results_[i] = limits_[i];
  // A missing surface or empty limits end the run with the results equal to the input.
  if (VekReportMissing(GetFactory(), surfaces_[0], surfaces_[1])) return 1;
  if (limits_[0].IsEmpty() || limits_[1].IsEmpty()) return 1;
  VekRequireFinite(*this, "VekSurLimits", limits_[0], limits_[1]);
  // The surfaces' own limits are the farthest to which a result may be moved.
  for (int i = 0; i < 2; ++i) bounds_[i] = surfaces_[i]->GetLimits();
  // The second surface is the target only when it alone is a plane; with two planes or none it is
  // the first.
  target_ = !IsPlane(surfaces_[0]) && IsPlane(surfaces_[1]) ? 1 : 0;
  widened_ = 1 - target_;
  isOnPlane_ = IsPlane(surfaces_[target_]);
  // Must be filled before WidenBorders, because IntersectLinePlane reads it there.
  if (isOnPlane_) static_cast<VekPlane*>(surfaces_[target_])->GetPlane(plane_);
  // The second call starts from the borders that the first one moved, so its shots cover the
  // longer sides as well. RunOnPlane follows because it needs the box of the final limits.
  WidenBorders(true);
  WidenBorders(false);
  if (isOnPlane_) RunOnPlane();
  return 1;
}

// Both borders v = constant, or both u = constant, are moved straight along the derivatives across them.
void VekExtrapolSurfaces::WidenBorders(bool isAcrossV) {
  constexpr int kShots = 10;  // and some in each patch
  VekSurface& surface = *surfaces_[widened_];
  const double margin = kMargin * GetModelTolerance().Scale();
  // The value of across also serves as an index: borders v = constant are ends[1] and ends[3],
  // reached as ends[2 * end + across].
  const int across = isAcrossV ? 1 : 0, along = 1 - across;
  double ends[4], most[4];  // low u, low v, high u, high v
  results_[widened_].GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  bounds_[widened_].GetExtremities(most[0], most[1], most[2], most[3]);
  std::vector<double> places;
  // Both corners are included: between 0 and 18 the shots start at 0, 2, 4 and so on up to 18.
  for (int k = 0; k < kShots; ++k) places.push_back(ends[along] + k * (ends[2 + along] - ends[along]) / (kShots - 1));
  const std::vector<double> inPatches = VekSpreadOverArcs(&surface, along, ends[along], ends[2 + along], 1);
  // Takes every second entry but leaves out the first two and the last two: of 13 entries, those
  // at 2, 4, 6, 8 and 10. With 10 entries or fewer the even shots do.
  for (size_t i = 2; i + 2 < inPatches.size() && inPatches.size() > kShots; i += 2) places.push_back(inPatches[i]);
  for (const int end : {1, 0}) {
    double farthest = 0;
    for (const double place : places) {
      CheckInterrupt();
      double at[2];
      at[across] = ends[2 * end + across];
      at[along] = place;
      const VekSurParam param = surface.CreateParam(at[0], at[1]);
      VekMathVector Su, Sv;
      surface.EvalFirstDeriv(param, Su, Sv);
      // The derivative points to growing parameters, so it is reversed at the low border to point
      // outwards.
      const VekMathVector way = (isAcrossV ? Sv : Su) * (end ? 1 : -1);
      const double speed = way.Norm();
      // Where the derivative vanishes there is no direction to shoot in and no speed to divide by.
      if (speed < GetModelTolerance().RelativeEpsilon()) continue;
      const VekMathPoint point = surface.EvalPoint(param);
      const double distance = isOnPlane_ ? IntersectLinePlane(point, way) : IntersectLineSurface(point, way);
      // Length over speed gives the parameter step, as if the surface went on at the same speed:
      // 30 away at speed 10 is a step of 3. A miss is negative and leaves farthest alone.
      farthest = std::max(farthest, distance / speed);
    }
    if (farthest <= 0) continue;
    double& bound = ends[2 * end + across];
    // The inner clamp stops at the surface's own limit, the outer one never lets the border move
    // inwards. With most at 10, a bound of 8 that should grow by 6 stops at 10.
    bound = end ? std::max(bound, std::min(most[2 + across], bound + farthest + margin))
                : std::min(bound, std::max(most[across], bound - farthest - margin));
  }
  results_[widened_] = VekSurLimits(ends[0], ends[1], ends[2], ends[3], surface.GetParamReference());
}

// Both return the length of the way to the target, or -1 when it does not lie ahead.
double VekExtrapolSurfaces::IntersectLineSurface(const VekMathPoint& point, const VekMathVector& direction) const {
  double nearest = -1;
  // Hits behind the start or within Epsg of it do not count, so a start that already lies on the
  // target looks for a farther hit or reports none.
  for (const VekLineHit& hit : VekShootLine(GetFactory(), configuration_.Get(), point, direction, surfaces_[target_],
                                            GetFactory()->GetModelSize()))
    if (hit.distance > GetModelTolerance().Epsg() && (nearest < 0 || hit.distance < nearest)) nearest = hit.distance;
  return nearest;
}
double VekExtrapolSurfaces::IntersectLinePlane(const VekMathPoint& point, const VekMathVector& direction) const {
  // With a unit normal this is the cosine between the line and the normal: a gap of 10 along the
  // normal at slope 0.5 is 20 along the line.
  const double slope = direction * plane_.GetNormal() / direction.Norm();
  if (std::fabs(slope) <= GetModelTolerance().RelativeEpsilon()) return -1;
  const double distance = (plane_.GetOrigin() - point) * plane_.GetNormal() / slope;
  return distance < 0 ? -1 : distance;
}

// The plane stands behind the whole box of the other surface.
void VekExtrapolSurfaces::RunOnPlane() {
  const auto& plane = static_cast<const VekPlane&>(*surfaces_[target_]);
  const VekMathBox box = surfaces_[widened_]->GetBoundingBox(results_[widened_]);
  double ends[4], most[4], corner[6];
  results_[target_].GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  bounds_[target_].GetExtremities(most[0], most[1], most[2], most[3]);
  box.GetLimits(corner);
  // The tests need the limits from before the loop. With a low limit of 0 and a margin of 5, a
  // corner at -5 moves the end to -10; a later corner at -6 must still move it to -11, though it
  // already lies inside.
  const double given[] = {ends[0], ends[1], ends[2], ends[3]};
  for (int i = 0; i < 8; ++i) {
    double place[2];
    // The bits of i choose the corner: i = 5 takes corner[1], corner[2] and corner[5].
    plane_.Project(VekMathPoint(corner[i & 1], corner[2 + (i >> 1 & 1)], corner[4 + (i >> 2)]), place[0], place[1]);
    for (int k = 0; k < 2; ++k) {
      const VekSurNaturalMap& map = plane.GetMap(k + 1);
      // The margin is a length and is turned into parameters by the unit of the map, without its
      // sign so that it still points outwards.
      const double at = map.ToParameter(place[k]), margin = kMargin * GetModelTolerance().Scale() * std::fabs(map.unit);
      if (at < given[k]) ends[k] = std::min(ends[k], std::max(most[k], at - margin));
      if (at > given[2 + k]) ends[2 + k] = std::max(ends[2 + k], std::min(most[2 + k], at + margin));
    }
  }
  results_[target_] = VekSurLimits(ends[0], ends[1], ends[2], ends[3], plane.GetParamReference());
}

// Gives an operator that has not been run and that the caller owns, or null when an input is
// missing.
VekExtrapolSurfaces* VekCreateExtrapolSurfaces(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekSurface* s1, const VekSurLimits* l1, const VekSurface* s2,
                                               const VekSurLimits* l2) {
  if (VekReportMissing(factory, s1, s2)) return nullptr;
  if (l1 && l2)
    return new VekExtrapolSurfaces(factory, configuration, const_cast<VekSurface*>(s1), l1, const_cast<VekSurface*>(s2),
                                   l2);
  VekOzmnull();
  return nullptr;
}
// Hands the new operator to VekFinishOperator together with the skill, and uses no configuration.
VekExtrapolSurfaces* CreateExtrapolSurfaces(VekGeoFactory* factory, const VekSurface* s1, const VekSurLimits* l1,
                                            const VekSurface* s2, const VekSurLimits* l2, VekSkillValue skill) {
  return VekFinishOperator(
      new VekExtrapolSurfaces(factory, const_cast<VekSurface*>(s1), l1, const_cast<VekSurface*>(s2), l2), skill);
}
