/*
 * Decides whether two points, each on its own edge curve, coincide on a curve that both edge
 * curves contain. RunOperator goes through the curves of the first edge curve, looks for the same
 * object in the second, carries both points over to it and compares them there. One shared curve
 * that confirms is enough to set continuity_.
 */
#include "pelmora/curve_tools/VekContinuousBySamePCrv.h"

#include <algorithm>

#include "VekEdgeCurve.h"
#include "VekEdgeCurveIterator.h"
#include "VekFactoryTools.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "pelmora/comparison/VekConfusionPtOnCrvPtOnCrv.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

VekContinuousBySamePCrv* VekCreateContinuousBySamePCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       const VekEdgeCurve* edge1, const VekEdgeCurve* edge2,
                                                       const VekPointOnEdgeCurve* point1,
                                                       const VekPointOnEdgeCurve* point2) {
  if (VekReportMissing(factory, edge1, edge2, point1, point2)) return nullptr;
  return new VekContinuousBySamePCrv(factory, configuration, const_cast<VekEdgeCurve*>(edge1),
                                     const_cast<VekEdgeCurve*>(edge2), const_cast<VekPointOnEdgeCurve*>(point1),
                                     const_cast<VekPointOnEdgeCurve*>(point2));
}

VekContinuousBySamePCrv::~VekContinuousBySamePCrv() { VekGeoQBRScaleManager::DeleteScaleManager(this); }

VekContinuousBySamePCrv::VekContinuousBySamePCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 VekEdgeCurve* edge1, VekEdgeCurve* edge2, VekPointOnEdgeCurve* point1,
                                                 VekPointOnEdgeCurve* point2)
    : VekOzmOperator(factory), configuration_(configuration), edges_{edge1, edge2}, points_{point1, point2} {}

int VekContinuousBySamePCrv::RunOperator() {
  if (VekReportMissing(GetFactory(), edges_[0], edges_[1], points_[0], points_[1])) return 0;
  // continuity_ is only raised below and not cleared, so an object runs to its end once.
  if (VekReportIf(hasRun_)) return 0;
  VekEdgeCurveIterator first(edges_[0]), second(edges_[1]);
  while (VekCurve* const shared = first.Next()) {
    // The search in the second edge curve has to start from its first curve again for each
    // candidate.
    second.Reset();
    VekCurve* other = second.Next();
    while (other && other != shared) other = second.Next();
    if (!other) continue;

    VekCrvParam onShared[2];
    double tolerance = 0;
    bool isMapped = true;
    for (int i = 0; i < 2 && isMapped; ++i) {
      const VekEdgeCurve* const edge = edges_[i];
      VekCrvParam onEdge, reference;
      points_[i]->GetParam(onEdge);
      // GetEquivalentParam returns 0 on success. Each point is needed on the shared curve and on
      // the reference curve of its edge curve.
      isMapped = edge->GetEquivalentParam(onEdge, edge, shared, onShared[i]) == 0 &&
                 edge->GetEquivalentParam(onEdge, edge, edge->GetRefCurve(), reference) == 0;
      if (!isMapped) break;
      // Adds up how far the shared curve lies from each reference curve at the point. Gaps of
      // 0.002 and 0.003 give 0.005; with no gaps, the resolution is used as the minimum.
      tolerance += edge->GetRefCurve()->EvalPoint(reference).DistanceTo(shared->EvalPoint(onShared[i]));
    }
    // A point that cannot be carried over rules out this curve only; the next shared one is still
    // tried.
    if (!isMapped) continue;
    tolerance = std::max(tolerance, GetFactory()->GetResolution());
    const std::unique_ptr<VekConfusionPtOnCrvPtOnCrv> confusion(VekCreateConfusion(
        GetFactory(), configuration_.Get(), onShared[0], onShared[1], shared, tolerance, VekSkillRunNow));
    if (confusion && confusion->GetConfusion()) continuity_ = 1;
  }
  hasRun_ = 1;
  return 0;
}
