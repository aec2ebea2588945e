/*
 * Bends the arc of a parallel on its surface so that it passes through two given places, then
 * writes the parameters it has there back to the caller.
 */
#include "VekParallelPiece.h"

#include <limits>

#include "VekArcBend.h"
#include "VekBlendSides.h"
#include "VekOzmVersionLevels.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"

int VekParallelPiece::DeformTracks(VekCrvParam* start, const VekSurParam* startTarget, VekCrvParam* end,
                                   const VekSurParam* endTarget, int, int, const double* startDirection,
                                   const double* endDirection) {
  // Without both parameters nothing is bent, yet this counts as success. A missing target, a
  // resting side or a failed bend gives 0.
  if (!start || !end) return 1;
  if (VekReportIf(!startTarget || !endTarget)) return 0;
  if (IsResting(1)) return 0;
  double uv[2][2];
  startTarget->GetParams(uv[0][0], uv[0][1]), endTarget->GetParams(uv[1][0], uv[1][1]);
  VekBendTarget targets[2] = {{0, uv[0], startDirection}, {0, uv[1], endDirection}};
  ReportCI(1, *start, targets[0].at), ReportCI(1, *end, targets[1].at);
  // Below this level the largest double stands in for the limit, so that no deviation is too far.
  const double farthest = GetOzmLevel(softwareConfiguration_, "VekParallelPieceCx2::DeformTracks") >=
                                  VekOzmVersionLevel_Parallel_DeformTracksDeviation
                              ? kFarthestBend * factory_->GetResolution()
                              : std::numeric_limits<double>::max();
  if (!VekBendArc(*arc_, layout_.contacts[1], GetSides()[1], farthest, factory_->GetToleranceObject().Epsg(), targets))
    return 0;
  Prepare();
  // start and end are inputs above and results here; a failed bend returns before they are
  // rewritten.
  ReportOnTrack(targets[0].at, 1, *start), ReportOnTrack(targets[1].at, 1, *end);
  return 1;
}
