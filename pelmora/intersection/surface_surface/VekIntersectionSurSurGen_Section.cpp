// The section of a surface with a simpler one, read from signs instead of marched.

#include <algorithm>
#include <array>
#include <iterator>

#include "VekCone.h"
#include "VekCuttingSurface.h"
#include "VekEndNumbers.h"
#include "VekOzmVersionLevels.h"
#include "VekReachBorder.h"
#include "VekRestore.h"
#include "VekSearchedPart.h"
#include "VekSectionBySigns.h"
#include "VekSectionCurves.h"
#include "VekSectionFaces.h"
#include "VekSmoothParts.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurSurPair.h"
#include "VekSurSurState.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

using Curves = VekSectionCurves::Curves;

// Whether a curve comes into a box, or near it.
bool ComesInto(const VekMathBox& box, VekSurSurResultCurve& curve) {
  constexpr double kSag = 0.1;  // of a chord
  const VekSurSurPair& pair = curve.GetPair();
  const VekMathSetOfPointsND& track = *curve.GetDefinitionPoints();
  VekMathPoint last = pair.EvalPoint(track[0]);
  for (int i = 1; i < track.GetNumberOfPoints(); ++i) {
    const VekMathPoint next = pair.EvalPoint(track[i]);
    if (VekMathBox(last, next).IsIntersecting(box, pair.resolution + kSag * last.DistanceTo(next))) return true;
    last = next;
  }
  return false;
}

// Whether one of the faces may do so: then all are told.
bool ComeInto(const VekMathBox& box, const VekSurSurPair& pair, const std::vector<VekSectionFaces::Face>& faces) {
  return std::ranges::any_of(faces, [&](const VekSectionFaces::Face& face) {
    VekMathBox own;
    for (const auto& edge : face.edges)
      for (int i = 0; i < edge->GetDefinitionPoints()->GetNumberOfPoints(); ++i)
        own.AddInside(pair.EvalPoint((*edge->GetDefinitionPoints())[i]));
    return own.IsIntersecting(box, pair.resolution);
  });
}

bool EndsOnBorder(const VekSurSurPair& pair, VekSurSurResultCurve& curve) {
  double ends[2][4];
  curve.GetExtremities(ends[0], ends[1]);
  return std::ranges::any_of(std::array{0, 1, 2, 3},
                             [&](int k) { return pair.IsOnBorder(k, ends[0][k]) || pair.IsOnBorder(k, ends[1][k]); });
}

// The part of an endless surface that the one that cuts reaches.
VekSurLimits GetReachedPart(const VekSurSurPair& pair, int cutter) {
  const VekSurface& surface = *pair.surface[1 - cutter];
  VekMathBox reached;
  pair.surface[cutter]->GetRoughBox(VekGetSearchedPart(*pair.surface[cutter], pair.limits[cutter]), reached);
  return VekGetFacingPart(surface, VekGetSearchedPart(surface, pair.limits[1 - cutter]), reached);
}

constexpr double kBeside = 3;  // in resolutions: what is left of a line may be as long as one

bool HasEndNear(const Curves& curves, const VekMathPoint& place, double distance) {
  return std::ranges::any_of(curves, [&](const auto& curve) {
    VekMathPoint ends[2];
    curve->GetExtremityPoints3D(ends[0], ends[1]);
    return std::min(place.DistanceTo(ends[0]), place.DistanceTo(ends[1])) <= distance;
  });
}

// All but ground in the plane. Single places are added to `touches`, and lines that the limits or a pole have left as
// such to `leftovers`.
Curves MakeCurves(const std::vector<VekSectionBySigns::Line>& lines, const VekHeightPatches& heights, double beside,
                  const VekSectionCurves& curves, std::vector<VekSectionCurves::Place>& touches,
                  std::vector<VekSectionCurves::Place>& leftovers) {
  Curves all;
  std::vector<VekSectionBySigns::Line> borders;
  for (const auto& line : lines)
    if (line.kind == VekSectionBySigns::Touch)
      touches.push_back(line.places[0]);
    else if (line.kind == VekSectionBySigns::Border)
      borders.push_back(line);
    else if (line.kind != VekSectionBySigns::RegionBorder)
      std::ranges::move(curves.Make(line, leftovers), std::back_inserter(all));
  // Borders are divided where other lines end on them. If the limits have left none of these there, they go on.
  for (size_t i = 1; i < borders.size();) {
    std::vector<VekSectionCurves::Place>&last = borders[i - 1].places, &next = borders[i].places;
    const bool isStraight = (last[0][0] == next[1][0]) != (last[0][1] == next[1][1]);
    if (!isStraight || last[1] != next[0] || HasEndNear(all, heights.EvalPoint(next[0]), beside)) {
      ++i;
      continue;
    }
    std::erase_if(leftovers, [&](const auto& place) { return heights.GetLength(place, next[0]) <= beside; });
    last[1] = next[1], borders.erase(borders.begin() + static_cast<long>(i));
  }
  for (const auto& line : borders) std::ranges::move(curves.Make(line, leftovers), std::back_inserter(all));
  return all;
}

// Whether the surface that cuts is a cone of which the half behind its tip is used. The distance is that from the other
// one.
bool LiesBehindTip(const VekSurSurPair& pair, int cutter) {
  const VekSurface& basic = *pair.surface[cutter]->GetBasicSurface();
  return basic.IsATypeOf(VekCone::kType) &&
         pair.domain.GetMin(2 * cutter + 1) < static_cast<const VekCone&>(basic).GetApexParam() - pair.resolution;
}

// Which surface cuts the other one; -1: none. The distance from the simplest kind is the simplest, too.
int FindCutter(const VekSurface* const surfaces[2]) {
  const std::optional<VekCuttingSurface> cutters[2] = {VekCuttingSurface::Make(*surfaces[0]),
                                                       VekCuttingSurface::Make(*surfaces[1])};
  if (!cutters[0] || !cutters[1]) return cutters[0] ? 0 : cutters[1] ? 1 : -1;
  return cutters[0]->GetKind() <= cutters[1]->GetKind() ? 0 : 1;
}

}  // namespace

bool VekIntersectionSurSurGen::ComputeSectionInParts() {
  const int cutter = FindCutter(state_->surfaces), other = 1 - cutter;
  if (cutter < 0) return false;
  const std::vector<VekSurLimits> parts = VekFindSmoothParts(RequirePair(), other);
  if (parts.empty()) return ComputeSectionBySigns();
  if (state_->reaches[0] || state_->reaches[1]) return false;
  const VekRestore limits(state_->limits[other]);
  const VekRestore pair(state_->pair);
  for (const VekSurLimits& part : parts) {
    state_->limits[other] = part, state_->pair.reset();
    if (ComputeSectionBySigns()) continue;
    state_->points.clear(), state_->regions.clear(), state_->curves.clear();
    return false;
  }
  // Parts may meet in a tip: each of them tells that it is touched, or that something ends there.
  std::vector<VekMathPoint> told;
  const auto addEnds = [&](VekSurSurResultCurve& curve) {
    VekMathPoint ends[2];
    curve.GetExtremityPoints3D(ends[0], ends[1]);
    told.insert(told.end(), ends, ends + 2);
  };
  for (const VekSurSurCurveRef& curve : state_->curves) addEnds(*curve.Get());
  for (const auto& region : state_->regions)
    for (int i = 0; i < region->GetNumberOfEdges(); ++i) addEnds(*region->GetEdge(i));
  std::erase_if(state_->points, [&](const auto& point) {
    const VekSurSurPair& last = RequirePair();
    const VekMathPoint at = last.EvalPoint(point->GetUVRSPtr());
    const bool isTold = std::ranges::any_of(
        told, [&](const VekMathPoint& other) { return other.DistanceTo(at) <= kBeside * last.resolution; });
    told.push_back(at);
    return isTold;
  });
  return true;
}

bool VekIntersectionSurSurGen::ComputeSectionBySigns() {
  const int cutter = FindCutter(state_->surfaces), other = 1 - cutter;
  if (cutter < 0) return false;
  const VekCuttingSurface shape = *VekCuttingSurface::Make(*state_->surfaces[cutter]);
  const bool isFlat = shape.GetKind() == VekCuttingSurface::Flat;
  const VekSurSurPair& pair = RequirePair();
  if (LiesBehindTip(pair, cutter)) return false;
  // The older rule kept borders whole, lines along creases, and those that a contact meets.
  const bool cutsBorders = GetOzmLevel(state_->configuration.Get(), "VekIntersectionSurSurGen::CleanSolutions") >=
                           VekOzmVersionLevel_IntersectionSurSur_SplitAdmissibleCurve;
  const auto read = [&](const VekSurSurPair& part, const VekSurLimits& limits) {
    std::unique_ptr<VekSectionBySigns> section;
    std::vector<VekCrease> creases;
    for (const VekCrease& crease : part.creases)
      if (crease.k / 2 == other) creases.push_back({crease.k % 2, crease.value});
    section = std::make_unique<VekSectionBySigns>(*state_->surfaces[other], limits, shape, part.resolution, cutsBorders,
                                                  creases);
    if (!section->GetHeights().IsKnown()) section.reset();
    return section;
  };
  const std::unique_ptr<VekSectionBySigns> given = read(pair, pair.limits[other]);
  if (!given) return false;
  const VekSectionBySigns& section = *given;
  if (!isFlat && section.IsVague()) return false;
  const VekSectionCurves curves(state_->pair, cutter, section);
  std::vector<VekSectionCurves::Place> touches, leftovers;
  std::vector<VekSectionBySigns::Line> lines = section.GetLines();
  std::vector<VekSectionFaces::Face> faces;
  if (!VekSectionFaces(state_->pair, cutter, section, curves).Make(faces, lines, leftovers)) return false;
  const double beside = kBeside * pair.resolution;
  Curves found = MakeCurves(lines, section.GetHeights(), beside, curves, touches, leftovers);
  if (curves.IsLost()) return false;
  if ((state_->reaches[0] || state_->reaches[1]) && !found.empty()) {
    const std::shared_ptr<VekSurSurPair>& widePair = RequireWidePair();
    if (!VekFindSmoothParts(*widePair, other).empty()) return false;
    const std::unique_ptr<VekSectionBySigns> wide = read(*widePair, GetReachedPart(*widePair, cutter));
    if (!wide) return false;
    std::vector<VekSectionCurves::Place> beyond;
    found = VekReachBorder(MakeCurves(wide->GetLines(), wide->GetHeights(), beside,
                                      VekSectionCurves(widePair, cutter, *wide), beyond, beyond),
                           found, cutter);
  }
  const VekMathBox& box = state_->searchBox;
  if (!box.IsEmpty() && !ComeInto(box, pair, faces)) faces.clear();
  VekEndNumbers numbers(*state_, pair);
  for (VekSectionFaces::Face& face : faces) {
    std::vector<VekSurSurResultCurve*> edges;
    for (auto& edge : face.edges) edges.push_back(edge.get()), StoreCurveSolution(edge.release());
    if (face.isHole) continue;
    numbers.Renew();
    StoreRegion(edges, face.senses, face.isLeftInside);
  }
  for (auto& curve : found)
    if ((box.IsEmpty() || ComesInto(box, *curve)) && (state_->searchesLoops || EndsOnBorder(pair, *curve)))
      StoreCurveSolution(curve.release());
  // A line may lie in a pole as a whole: then it is a point, unless others end there.
  const auto isEnd = [&](const VekMathPoint& place) {
    return std::ranges::any_of(state_->curves, [&](const VekSurSurCurveRef& curve) {
      VekMathPoint ends[2];
      curve->GetExtremityPoints3D(ends[0], ends[1]);
      return std::min(place.DistanceTo(ends[0]), place.DistanceTo(ends[1])) <= beside;
    });
  };
  const auto store = [&](const VekSectionCurves::Place& touch) {
    double x[4];
    curves.GetUnknowns(touch, x);
    const int k = 2 * cutter;
    for (const double border : {pair.domain.GetMin(k + 1), pair.domain.GetMax(k + 1)})
      if (pair.IsPole(k + 1, border) && std::abs(x[k + 1] - border) * pair.speed[k + 1] <= pair.resolution)
        x[k] = std::clamp(x[k], pair.domain.GetMin(k), pair.domain.GetMax(k));  // it has any longitude
    const bool isOnBorder =
        std::ranges::any_of(std::array{0, 1, 2, 3}, [&](int k) { return pair.IsOnBorder(k, x[k]); });
    if (pair.IsInside(cutter, x, pair.resolution) && (state_->searchesLoops || isOnBorder) &&
        (box.IsEmpty() || box.IsContaining(pair.EvalPoint(x), pair.resolution)))
      StorePointSolution(x, PtPlain, isOnBorder ? InitBorderSurface : InitLoop);
  };
  std::ranges::for_each(touches, store);
  std::vector<VekMathPoint> left;  // a line that a seam cuts where it touches a limit leaves the place twice
  for (const VekSectionCurves::Place& leftover : leftovers) {
    const VekMathPoint at = section.GetHeights().EvalPoint(leftover);
    const auto isSame = [&](const VekMathPoint& place) { return place.DistanceTo(at) <= beside; };
    if (isEnd(at) || std::ranges::any_of(left, isSame)) continue;
    left.push_back(at), store(leftover);
  }
  TurnCurvesToCircles();
  if (state_->numbersEnds || state_->searchesRegions) ComputeIndexes();
  return true;
}
