/*
 * Checks a grid of surfaces cell by cell and stops at the first one that fails. Each cell's limits
 * must be as wide as the place the grid gives it, and the surface must then pass the surface check
 * within those limits. A missing grid, factory or surface fails too, while a grid without cells
 * passes.
 */
#include "pelmora/intersection/VekCheckMultiSurface.h"

#include <cmath>
#include <memory>

#include "VekError.h"
#include "VekMultiSurface.h"
#include "VekOzmOutput.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"
#include "pelmora/analysis/VekCheckSurface.h"
#include "pelmora/factories/AnalysisFactories.h"

namespace {

bool IsSound(VekSurface* surface, const VekSurLimits& limits, VekGeoFactory* factory,
             VekSoftwareConfiguration* configuration) {
  const std::unique_ptr<VekCheckSurface> check(VekCreateCheckSurface(factory, configuration, surface));
  check->SetLimits(limits);
  check->SetAdvancedMode();
  check->Run();
  int count = 0;
  const std::unique_ptr<VekError*[]> errors(check->GetCheckResult(count));
  // All errors found are flushed, and a single one makes the surface fail.
  for (int i = 0; i < count; ++i) Flush(errors[static_cast<size_t>(i)]);
  return count == 0;
}

}  // namespace

bool VekCheckMultiSurface(VekMultiSurface* multiSurface, VekGeoFactory* factory,
                          VekSoftwareConfiguration* configuration) {
  if (VekReportIf(!multiSurface || !factory)) return false;
  const double epsg = VekToleranceOf(factory).Epsg();
  for (int i = 0; i < multiSurface->GetNumberOfSurfacesU(); ++i)
    for (int j = 0; j < multiSurface->GetNumberOfSurfacesV(); ++j) {
      VekSurLimits limits;
      VekSurface* const surface = multiSurface->GetSurface(i, j, limits);
      if (VekReportIf(!surface)) return false;
      // The first row and the first column give the widths to all others.
      double low[2], high[2], column[4], row[4];
      limits.GetExtremities(low[0], low[1], high[0], high[1]);
      multiSurface->GetInternalGlobalLimits(i, 0, column[0], column[1], column[2], column[3]);
      multiSurface->GetInternalGlobalLimits(0, j, row[0], row[1], row[2], row[3]);
      // Widths are compared, not positions, since a cell's own limits may start elsewhere: 3 to 5
      // fits a global 10 to 12, as both are 2 wide.
      if (std::fabs(column[2] - column[0] - (high[0] - low[0])) > epsg ||
          std::fabs(row[3] - row[1] - (high[1] - low[1])) > epsg)
        return false;
      if (IsSound(surface, limits, factory, configuration)) continue;
      VekOzmOutput::GetOut() << "VekCheckMultiSurface : ERROR : Surface " << surface->GetPersistentTag()
                             << " is Invalid\n";
      return false;
    }
  return true;
}
