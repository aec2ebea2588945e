// The section of a surface with a plane, read from signs instead of marched.

#include <algorithm>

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
  for (const auto& line : section.GetLines()) {
    if (line.kind == VekSectionBySigns::RegionBorder) continue;
    VekSectionCurves::Curves made;
    if (line.kind != VekSectionBySigns::Touch) made = curves.Make(line);
    if (made.empty() && line.kind != VekSectionBySigns::Border && curves.IsWithin(line.places[0], pair.resolution)) {
      double x[4];  // a line may lie in a pole as a whole
      curves.GetUnknowns(line.places[0], x);
      StorePointSolution(x, PtPlain, InitLoop);
    }
    for (auto& curve : made) StoreCurveSolution(curve.release());
  }
  TurnCurvesToCircles();
  if (state_->numbersEnds || state_->searchesRegions) ComputeIndexes();
  return true;
}
