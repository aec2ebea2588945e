/*
 * Tells whether two stretches of curves lie on each other: 0 for no, 1 for yes with a gap above
 * half the tolerance, 2 for yes and closer. Each direction looks for samples of one curve on the
 * other, and the smaller answer wins. So a short curve on part of a longer one gives 0 as soon as
 * a sample of the longer one finds no place.
 */
#include "pelmora/comparison/VekCheckConfusion.h"

#include <algorithm>
#include <memory>

#include "VekCrvLimits.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSpreadOverArcs.h"
#include "pelmora/distance/VekInclusionPtCrv.h"
#include "pelmora/factories/DistanceFactories.h"

// The answer in one direction: searches samples of the first curve on the second one.
static int VekCheckConfusionOneWay(VekGeoFactory* factory, VekSoftwareConfiguration* config, double tol,
                                   const VekPCurve* pcurveA, const VekCrvParam& startA, const VekCrvParam& endA,
                                   const VekPCurve* pcurveB, const VekCrvParam& startB, const VekCrvParam& endB) {
  if (VekReportIf(!factory || !pcurveA || !pcurveB)) return 0;
  constexpr int kSteps = 15;
  const VekCrvLimits limitsA(startA, endA, 1), limitsB(startB, endB, 1);
  double farthest = 0;
  for (const double t : VekSpreadOverArcs(pcurveA, limitsA.GetLowParam(), limitsA.GetHighParam(), kSteps)) {
    const std::unique_ptr<VekInclusionPtCrv> inclusion(
        VekCreateInclusion(factory, config, pcurveA->EvalPoint(pcurveA->CreateParam(t)), pcurveB, tol));
    inclusion->SetLimits(limitsB);
    inclusion->Run();
    // One sample without a place on the other curve settles this direction.
    if (inclusion->GetNumberOfPoints() == 0) return 0;
    // Each place found counts, not just the nearest, so a second, farther one can lower the answer
    // from 2 to 1.
    for (inclusion->BeginningPoint(); inclusion->NextPoint();) farthest = std::max(farthest, inclusion->GetDistance());
  }
  // With a tolerance of 0.1, a farthest distance of 0.06 gives 1 and one of 0.04 gives 2.
  return farthest > tol / 2 ? 1 : 2;
}

int VekCheckConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* config, double tol, const VekPCurve* pcurve1,
                      const VekCrvParam& start1, const VekCrvParam& end1, const VekPCurve* pcurve2,
                      const VekCrvParam& start2, const VekCrvParam& end2) {
  return std::min(VekCheckConfusionOneWay(factory, config, tol, pcurve1, start1, end1, pcurve2, start2, end2),
                  VekCheckConfusionOneWay(factory, config, tol, pcurve2, start2, end2, pcurve1, start1, end1));
}
