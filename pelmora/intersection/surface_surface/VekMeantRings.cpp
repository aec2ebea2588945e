#include "VekMeantRings.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "VekCoaxialSections.h"
#include "VekCurveNode.h"
#include "VekCuttingSurface.h"
#include "VekGeoFactory.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekProcOffsetSurface.h"
#include "VekRingFollower.h"
#include "VekSphere.h"
#include "VekSurSurPair.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekShapeTwin.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

// What was meant to touch may cross in two rings beside the contact, between which it dips by less than a resolution.
void MergeContacts(const VekSurSurPair& exact, std::vector<VekRing>& rings) {
  const auto isContact = [&](const VekRing& ring) {
    double gap = 0;
    for (const int i : {0, 1}) {
      const VekSurface& basic = *exact.surface[i]->GetBasicSurface();
      const VekMathPoint place = ring.centre + ring.first;
      VekSurParam on;
      if (!basic.InvertPoint(place, basic.GetMaxLimits(), on)) return false;
      gap += basic.EvalPoint(on).DistanceTo(place);
    }
    return gap <= exact.resolution;
  };
  for (size_t i = 0; i < rings.size(); ++i)
    for (size_t k = i + 1; k < rings.size(); ++k) {
      const VekRing &a = rings[i], &b = rings[k];
      VekRing between{a.centre + (b.centre - a.centre) * 0.5, (a.first + b.first) * 0.5, (a.second + b.second) * 0.5};
      for (const int s : {0, 1}) between.profile[s] = 0.5 * (a.profile[s] + b.profile[s]);
      if (!isContact(between)) continue;
      rings[i] = between, rings.erase(rings.begin() + static_cast<long>(k--));
    }
}

// Whether all of the first surface lies on the other one, if that went on. Rounding lets such cones cross in a ring,
// but they share an area.
bool LieOnEachOther(const VekSurSurPair& exact) {
  constexpr double kNear = 3;  // in resolutions: cones differ by more at one end than in the middle
  const std::optional<VekCuttingSurface> other = VekCuttingSurface::Make(*exact.surface[1]);
  if (!other) return false;
  for (const double u : {0., 0.25, 0.5, 0.75, 1.})
    for (const double v : {0., 0.25, 0.5, 0.75, 1.}) {
      const double x[] = {std::lerp(exact.domain.GetMin(0), exact.domain.GetMax(0), u),
                          std::lerp(exact.domain.GetMin(1), exact.domain.GetMax(1), v)};
      if (std::abs(other->GetDistance(exact.EvalPoint(0, x))) > kNear * exact.resolution) return false;
    }
  return true;
}

}  // namespace

std::vector<std::unique_ptr<VekSurSurResultCurve>> VekFindMeantRings(const std::shared_ptr<VekSurSurPair>& pair) {
  const auto isA = [&](int i, auto type) { return pair->surface[i]->GetBasicSurface()->IsATypeOf(type); };
  if (isA(0, VekPlane::kType) || isA(1, VekPlane::kType)) return {};
  // Offsets of imported surfaces are such shapes, too.
  const auto mayBeRounded = [&](int i) {
    return isA(i, VekNurbsSurface::kType) || isA(i, VekProcOffsetSurface::kType);
  };
  if (!mayBeRounded(0) && !mayBeRounded(1)) return {};
  const std::array<std::unique_ptr<VekShapeTwin>, 2> twins =
      VekShapeTwin::FindPair(pair->factory->GetImplicitFactory(), pair->surface, pair->limits);
  VekSurface* surfaces[2];
  VekSurLimits limits[2];
  for (const size_t i : {0, 1}) {
    if (!twins[i] && mayBeRounded(static_cast<int>(i))) return {};
    surfaces[i] = twins[i] ? twins[i]->Get() : pair->surface[i];
    limits[i] = twins[i] ? surfaces[i]->GetLimits() : pair->limits[i];
  }
  const VekSurSurPair exact(pair->factory, pair->configuration.Get(), surfaces, limits);
  // A whole surface may have been moved by the last digit. The rings are followed on the given surfaces, anyway.
  constexpr double kLastDigit = 0.2;  // in resolutions
  std::optional<VekCoaxialSections> sections = VekFindCoaxialSections(exact, kLastDigit * exact.resolution);
  if (!sections || !sections->points.empty() || LieOnEachOther(exact)) return {};
  MergeContacts(exact, sections->rings);
  std::vector<std::unique_ptr<VekSurSurResultCurve>> curves;
  for (const VekRing& ring : sections->rings) {
    const std::optional<VekRingOnSurface> found[2] = {VekRingOnSurface::Find(exact, 0, ring),
                                                      VekRingOnSurface::Find(exact, 1, ring)};
    if (!found[0] || !found[1]) return {};
    const VekRingOnSurface sides[2] = {*found[0], *found[1]};
    const VekRingParts parts = VekFindRingParts(exact, ring, sides);
    if (!parts.places.empty()) return {};
    const auto makeSide = [&](size_t i) {
      return VekRingSide{sides[i], twins[i] ? &twins[i]->GetMap() : nullptr,
                         surfaces[i]->GetBasicSurface()->IsATypeOf(VekSphere::kType) != 0};
    };
    const VekRingSide own[2] = {makeSide(0), makeSide(1)};
    for (const VekRingParts::Arc& arc : parts.arcs) {
      VekRingFollower::Track track = VekRingFollower(*pair, ring, own).Follow(arc);
      if (track.nodes.empty()) return {};
      const double radius = ring.first.Norm();
      for (VekCurveNode& node : track.nodes) {
        node.param *= radius;  // a length, as every parameter of a curve
        for (int k = 0; k < 4; ++k) node.first[k] /= radius, node.second[k] /= radius * radius;
      }
      curves.push_back(VekMakeCurve(pair, track.nodes, VekIntersectionSurSurGen::CurveMarched));
      curves.back()->SetGap(track.gap);
    }
  }
  return curves;
}
