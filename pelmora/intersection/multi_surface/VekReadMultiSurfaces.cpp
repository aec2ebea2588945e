/*
 * Reads two grids from a stream, gives them to the replay for deletion and lists the cells of
 * both, so that one VekScaledInput scales them together. The scaled surfaces then go back into the
 * cells that they came from.
 */
#include "VekReadMultiSurfaces.h"

#include <utility>
#include <vector>

#include "VekExtOzmReplay.h"
#include "VekMultiSurface.h"
#include "VekOzmStream.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekSurface.h"

std::optional<VekScaledInput> VekReadMultiSurfaces(VekOzmStream& stream, const char* operatorName,
                                                   VekMultiSurface* grids[2]) {
  VekExtOzmReplay* const replay = stream.GetReplayContext();
  std::vector<VekGeometry*> cells;
  for (const int k : {0, 1}) {
    grids[k] = VekMultiSurface::UnStream(stream);
    if (VekReportIf(!grids[k] || !replay)) return {};
    replay->AddToolsToDelete(grids[k]);
    VekSurLimits unused;
    for (int i = 0; i < grids[k]->GetNumberOfSurfacesU(); ++i)
      for (int j = 0; j < grids[k]->GetNumberOfSurfacesV(); ++j) cells.push_back(grids[k]->GetSurface(i, j, unused));
  }
  VekScaledInput input(std::move(cells), operatorName);
  if (!input.geometry) return {};
  // Counts through both grids in the order in which the cells were listed, and advances for
  // skipped cells too: after a first grid of 2 by 3, the second begins at 6.
  size_t next = 0;
  for (const int k : {0, 1})
    for (int i = 0; i < grids[k]->GetNumberOfSurfacesU(); ++i)
      for (int j = 0; j < grids[k]->GetNumberOfSurfacesV(); ++j) {
        auto* const scaled = VekReadAs<VekSurface>(input.all[next++]);
        if (!input.scale || !scaled) continue;
        VekSurLimits limits, scaledLimits;
        grids[k]->GetSurface(i, j, limits);
        input.scale->ComputeScaledSurLimits(limits, scaled, scaledLimits);
        grids[k]->SetSurface(i, j, scaled, scaledLimits);
      }
  return input;
}
