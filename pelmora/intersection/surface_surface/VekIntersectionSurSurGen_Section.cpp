// The section of a surface with a plane, read from signs instead of marched.

#include <algorithm>
#include <iterator>

#include "VekEndNumbers.h"
#include "VekMathPlane.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekOzmVersionLevels.h"
#include "VekPlane.h"
#include "VekSectionBySigns.h"
#include "VekSectionCurves.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurSurPair.h"
#include "VekSurSurState.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

bool VekIntersectionSurSurGen::ComputeSectionBySigns() {
  if (!state_->searchBox.IsEmpty() || state_->reaches[0] || state_->reaches[1] || !state_->searchesLoops) return false;
  const int plane = state_->surfaces[0]->IsATypeOf(VekPlane::kType) ? 0 : 1, other = 1 - plane;
  if (!state_->surfaces[plane]->IsATypeOf(VekPlane::kType) ||
      state_->surfaces[other]->GetType() != VekNurbsSurface::kType)
    return false;
  const auto& surface = static_cast<const VekNurbsSurface&>(*state_->surfaces[other]);
  if (!surface.GetDefinition().weights.empty()) return false;
  VekSurSurPair& pair = RequirePair();
  VekMathPlane frame;
  static_cast<const VekPlane*>(state_->surfaces[plane])->GetPlane(frame);
  if (std::ranges::any_of(pair.creases, [&](const VekCrease& crease) { return crease.k / 2 == other; })) return false;
  // The older rule kept borders whole.
  const bool cutsBorders = GetOzmLevel(state_->configuration.Get(), "VekIntersectionSurSurGen::CleanSolutions") >=
                           VekOzmVersionLevel_IntersectionSurSur_SplitAdmissibleCurve;
  const VekSectionBySigns section(surface, pair.limits[other], frame, pair.resolution, cutsBorders);
  if (section.TouchesAlongCrest()) return false;
  const VekSectionCurves curves(state_->pair, plane, section);
  // All borders of shared ground must be inside both surfaces.
  std::vector<VekSectionCurves::Face> faces;
  for (const auto& line : section.GetLines())
    if (line.kind == VekSectionBySigns::RegionBorder && !curves.MakeFace(line, faces.emplace_back())) return false;
  VekEndNumbers numbers(*state_, pair);
  for (VekSectionCurves::Face& face : faces) {
    std::vector<VekSurSurResultCurve*> edges;
    for (auto& edge : face.edges) edges.push_back(edge.get()), StoreCurveSolution(edge.release());
    if (face.isHole) continue;
    numbers.Renew();
    StoreRegion(edges, face.senses, face.isLeftInside);
  }
  std::vector<VekSectionBySigns::Place> points, inPoles;
  for (const auto& line : section.GetLines()) {
    if (line.kind == VekSectionBySigns::RegionBorder) continue;
    VekSectionCurves::Curves made;
    if (line.kind != VekSectionBySigns::Touch) made = curves.Make(line);
    if (made.empty() && line.kind != VekSectionBySigns::Border)
      (line.kind == VekSectionBySigns::Touch ? points : inPoles).push_back(line.places[0]);
    for (auto& curve : made) StoreCurveSolution(curve.release());
  }
  // A line may lie in a pole as a whole: then it is a point, unless others end there.
  const auto isEnd = [&](const VekMathPoint& place) {
    return std::ranges::any_of(state_->curves, [&](const VekSurSurCurveRef& curve) {
      VekMathPoint ends[2];
      curve->GetExtremityPoints3D(ends[0], ends[1]);
      return std::min(place.DistanceTo(ends[0]), place.DistanceTo(ends[1])) <= 3 * pair.resolution;
    });
  };
  std::ranges::copy_if(inPoles, std::back_inserter(points), [&](const VekSectionBySigns::Place& place) {
    return !isEnd(section.GetHeights().EvalPoint(place));
  });
  for (const VekSectionBySigns::Place& point : points) {
    if (!curves.IsWithin(point, pair.resolution)) continue;
    double x[4];
    curves.GetUnknowns(point, x);
    StorePointSolution(x, PtPlain, InitLoop);
  }
  TurnCurvesToCircles();
  if (state_->numbersEnds || state_->searchesRegions) ComputeIndexes();
  return true;
}
