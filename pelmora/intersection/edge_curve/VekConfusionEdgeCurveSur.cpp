/*
 * Tells whether a stretch of an edge curve lies on a surface as a whole and, if so, supplies the
 * edge curve that joins the two. Run hands the stretch to a curve and surface intersection that
 * looks for coincidence only, then accepts its first curve if that covers the full stretch.
 * Results are read through GetEdgeCurve after Run, and a null edge curve means that no such
 * coincidence was found.
 */
#include "pelmora/intersection/VekConfusionEdgeCurveSur.h"

#include <algorithm>
#include <memory>

#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

VekConfusionEdgeCurveSur::VekConfusionEdgeCurveSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   VekEdgeCurve* edgeCurve, VekPointOnEdgeCurve* start,
                                                   VekPointOnEdgeCurve* end, VekSurface* surface,
                                                   const VekSurLimits& limits,
                                                   const VekSurParam* const startOnSurface[2],
                                                   const VekSurParam* const endOnSurface[2])
    : factory_(factory),
      configuration_(configuration),
      edgeCurve_(edgeCurve),
      ends_{start, end},
      surface_(surface),
      limits_(limits) {
  const VekSurParam* const* const given[2] = {startOnSurface, endOnSurface};
  // Of the two places offered for an end the first one that is not null is copied. If both are
  // null, the member stays as default constructed.
  for (int i = 0; i < 2; ++i)
    if (const VekSurParam* const place = given[i][0] ? given[i][0] : given[i][1]) onSurface_[i] = *place;
}

VEK_CLASS_RECORD(VekConfusionEdgeCurveSur, VekOzmVirtual)

VekEdgeCurve* VekConfusionEdgeCurveSur::GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) const {
  // The order is that of the points given to the constructor, whichever way the new curve runs.
  start = foundEnds_[0], end = foundEnds_[1];
  return found_;
}

void VekConfusionEdgeCurveSur::Run() {
  // Results of an earlier run must not outlive an early return below.
  found_ = nullptr, foundEnds_[0] = foundEnds_[1] = nullptr;
  if (VekReportMissing(factory_, edgeCurve_, ends_[0], ends_[1], surface_)) return;
  VekCrvParam stretch[2];
  for (int i = 0; i < 2; ++i) ends_[i]->GetParam(stretch[i]);
  // Created without being run, since tolerance, limits and the coincidence mode have to be set
  // first.
  const std::unique_ptr<VekIntersectionCrvSur> meeting(VekCreateIntersection(
      factory_, configuration_.Get(), static_cast<const VekCurve*>(edgeCurve_), surface_, VekSkillUnrun));
  // The edge curve is only as exact as its own gap. With a resolution of 0.001 and a gap of 0.02,
  // the surface may be 0.02 away.
  meeting->SetTolerance(std::max(factory_->GetResolution(), edgeCurve_->GetMaxGap()));
  meeting->SetCurveLimits(VekCrvLimits(stretch[0], stretch[1], 1));
  meeting->SetSurfaceLimits(limits_);
  meeting->SetTryOnlyConfusion(stretch[0], onSurface_[0], stretch[1], onSurface_[1], 1);
  meeting->Run();
  // Only the first curve found is looked at.
  if (!meeting->NextCurve()) return;
  VekCrvParam found[2];
  meeting->GetCurveBoundaries(found[0], found[1]);
  // Compared exactly, without tolerance, so a boundary that is even slightly off counts as
  // covering only a part.
  const bool isSame = found[0] == stretch[0] && found[1] == stretch[1],
             isTurned = found[0] == stretch[1] && found[1] == stretch[0];
  if (!isSame && !isTurned) return;  // only a part of it
  found_ = meeting->GetEdgeCurve();
  VekPCurve* const onSurface = meeting->GetPCurve();
  if (!found_ || !onSurface) return VekOzmnull();
  // The curve on the surface runs from the first place found to the second.
  const VekCrvParam ends[2] = {onSurface->GetStartLimit(), onSurface->GetEndLimit()};
  // If the stretch was found turned, the start (i = 0) takes ends[1] and the end takes ends[0],
  // which keeps foundEnds_ in the order of ends_.
  for (int i = 0; i < 2; ++i)
    foundEnds_[i] = factory_->CreatePointOnEdgeCurve(onSurface, ends[isSame ? i : 1 - i], found_);
}

// The two curves must be given but are not passed on. The caller receives a new object that has
// not been run.
VekConfusionEdgeCurveSur* VekCreateConfusionEdgeCurveSur(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edgeCurve,
    const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, const VekCurve* curve1, const VekCurve* curve2,
    const VekSurface* surface, const VekSurLimits& limits, const VekSurParam* const* startOnSurface,
    const VekSurParam* const* endOnSurface) {
  if (VekReportMissing(factory, edgeCurve, start, end, curve1, curve2, surface)) return nullptr;
  // The arrays themselves are required, because the constructor reads both entries of each; the
  // entries may be null.
  if (VekReportIf(!startOnSurface || !endOnSurface)) return nullptr;
  return new VekConfusionEdgeCurveSur(factory, configuration, const_cast<VekEdgeCurve*>(edgeCurve),
                                      const_cast<VekPointOnEdgeCurve*>(start), const_cast<VekPointOnEdgeCurve*>(end),
                                      const_cast<VekSurface*>(surface), limits, startOnSurface, endOnSurface);
}
