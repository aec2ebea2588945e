#include "VekMeantRings.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "VekAlignedShapes.h"
#include "VekCoaxialSections.h"
#include "VekCurveNode.h"
#include "VekCuttingSurface.h"
#include "VekGeoFactory.h"
#include "VekHoldsBetween.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekNurbsShape.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekProcOffsetSurface.h"
#include "VekRingFollower.h"
#include "VekSphere.h"
#include "VekSurSurPair.h"
#include "VekTemporary.h"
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
      const auto getBetween = [&](double s) {
        VekRing ring{a.centre + (b.centre - a.centre) * s, a.first + (b.first - a.first) * s,
                     a.second + (b.second - a.second) * s};
        for (const int side : {0, 1}) ring.profile[side] = std::lerp(a.profile[side], b.profile[side], s);
        return ring;
      };
      // All the way: half way between two crests there may be a third one.
      if (!VekHoldsBetween([&](double s) { return isContact(getBetween(s)); })) continue;
      rings[i] = getBetween(0.5), rings.erase(rings.begin() + static_cast<long>(k--));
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

// The exact plane that an imported plate was meant to be.
struct FlatTwin {
  std::shared_ptr<const VekNurbsShape> shape;
  VekTemporary<VekPlane> plane;
  std::optional<VekCutterMap> map;
};

// Nothing for all other surfaces, nor for plates whose sides do not meet at right angles.
FlatTwin FindFlatTwin(const VekSurSurPair& pair, int side) {
  constexpr double kAskew = 4;  // in resolutions: what ends of arcs may miss a border by
  const VekSurface& surface = *pair.surface[side];
  const std::shared_ptr<const VekNurbsShape> shape = VekNurbsShape::FindMeant(surface);
  if (!shape || shape->kind != VekSimpleShape::Flat) return {};
  const auto& [x, y, z] = shape->directions;
  double heights[2][2];
  for (const int end : {0, 1}) {
    double at[4];
    for (int k = 0; k < 4; ++k) at[k] = end == 0 ? pair.domain.GetMin(k) : pair.domain.GetMax(k);
    const VekMathVector way = pair.EvalPoint(side, at) - shape->origin;
    heights[0][end] = way * x, heights[1][end] = way * y;
  }
  const double size = std::abs(heights[0][1] - heights[0][0]) + std::abs(heights[1][1] - heights[1][0]);
  if (!(std::abs(x * y) * size <= kAskew * pair.resolution)) return {};
  FlatTwin twin{shape, nullptr, std::nullopt};
  twin.plane.reset(pair.factory->GetImplicitFactory()->CreatePlane(
      VekMathPlane(shape->origin, x * (1 / x.Norm()), (z ^ x) * (1 / x.Norm()))));
  if (!twin.plane) return {};
  twin.plane->SetLimits(VekSurLimits(std::min(heights[0][0], heights[0][1]), std::min(heights[1][0], heights[1][1]),
                                     std::max(heights[0][0], heights[0][1]), std::max(heights[1][0], heights[1][1]),
                                     twin.plane->GetParamReference()));
  twin.map.emplace(surface, shape.get());
  return twin;
}

}  // namespace

std::vector<std::unique_ptr<VekSurSurResultCurve>> VekFindMeantRings(const std::shared_ptr<VekSurSurPair>& pair) {
  const auto isA = [&](int i, auto type) { return pair->surface[i]->GetBasicSurface()->IsATypeOf(type); };
  // Offsets of imported surfaces are such shapes, too.
  const auto mayBeRounded = [&](int i) {
    return isA(i, VekNurbsSurface::kType) || isA(i, VekProcOffsetSurface::kType);
  };
  if (!mayBeRounded(0) && !mayBeRounded(1)) return {};
  const auto isFlat = [&](int i) {
    if (isA(i, VekPlane::kType)) return true;
    const std::shared_ptr<const VekNurbsShape> own = VekNurbsShape::FindMeant(*pair->surface[i]);
    return own && own->kind == VekSimpleShape::Flat;
  };
  if (isFlat(0) && isFlat(1)) return {};  // not around one axis
  const std::array<std::unique_ptr<VekShapeTwin>, 2> twins =
      VekShapeTwin::FindPair(pair->factory->GetImplicitFactory(), pair->surface, pair->limits);
  FlatTwin plates[2];
  VekSurface* surfaces[2];
  VekSurLimits limits[2];
  const VekCutterMap* maps[2] = {};
  for (const int i : {0, 1}) {
    surfaces[i] = pair->surface[i], limits[i] = pair->limits[i];
    if (twins[static_cast<size_t>(i)]) {
      surfaces[i] = twins[static_cast<size_t>(i)]->Get(), maps[i] = &twins[static_cast<size_t>(i)]->GetMap();
    } else if (mayBeRounded(i)) {
      plates[i] = FindFlatTwin(*pair, i);
      if (!plates[i].plane) return {};
      surfaces[i] = plates[i].plane.get(), maps[i] = &*plates[i].map;
    }
    if (maps[i]) limits[i] = surfaces[i]->GetLimits();
  }
  const VekSurSurPair exact(pair->factory, pair->configuration.Get(), surfaces, limits);
  // A whole surface may have been moved by the last digit. The rings are followed on the given surfaces, anyway.
  constexpr double kLastDigit = 1, kOneEnd = 4;  // in resolutions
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
    const double radius = ring.first.Norm();
    // Rounding parts seams that were meant to be one by more than a resolution: the angle tells which ends are one.
    std::vector<double> ends;
    const auto getNumber = [&, known = 2 * curves.size()](double angle) {
      const auto isHere = [&](double end) {
        return std::abs(std::remainder(end - angle, Vek2PI)) * radius <= kOneEnd * pair->resolution;
      };
      const auto found = std::ranges::find_if(ends, isHere);
      const auto rank = static_cast<size_t>(found - ends.begin());
      if (found == ends.end()) ends.push_back(angle);
      return static_cast<int>(known + rank);
    };
    const auto makeSide = [&](size_t i) {
      const VekSurface* const basic = surfaces[i]->GetBasicSurface();
      const auto directions = basic->IsATypeOf(VekPlane::kType)    ? VekRingSide::Even
                              : basic->IsATypeOf(VekSphere::kType) ? VekRingSide::Any
                                                                   : VekRingSide::Lines;
      return VekRingSide{sides[i], maps[i], directions};
    };
    const VekRingSide own[2] = {makeSide(0), makeSide(1)};
    for (const VekRingParts::Arc& arc : parts.arcs) {
      VekRingFollower::Track track = VekRingFollower(*pair, ring, own).Follow(arc);
      if (track.nodes.empty()) return {};
      for (VekCurveNode& node : track.nodes) {
        node.param *= radius;  // a length, as every parameter of a curve
        for (int k = 0; k < 4; ++k) node.first[k] /= radius, node.second[k] /= radius * radius;
      }
      curves.push_back(VekMakeCurve(pair, track.nodes, VekIntersectionSurSurGen::CurveMarched));
      curves.back()->SetGap(track.gap);
      const int start = getNumber(arc.start);
      curves.back()->SetIndexes(start, getNumber(arc.end));
    }
  }
  return curves;
}
