/*
 * Takes a box around a surface parameter from GetSurfaceValidMaxBox, clips it to the surface's own
 * limits and only then tells which u borders lie inside those limits.
 */
#include "pelmora/analysis/VekSurfaceValidMaxBox.h"

#include <algorithm>

#include "VekFactoryTools.h"
#include "VekSurface.h"
#include "VekSurfaceDomainTools.h"
#include "VekTolerance.h"

void ProtectedGetSurfaceValidMaxBox(VekGeoFactory* factory, const VekSurface* surface, const VekSurParam& around,
                                    VekSurLimits& box, int* reduced, unsigned char middle,
                                    VekSoftwareConfiguration* configuration, const double*) {
  if (reduced) std::fill_n(reduced, 4, 0);
  if (VekReportMissing(surface)) return;
  const VekSurLimits whole = surface->GetLimits();
  GetSurfaceValidMaxBox(factory, surface, around, box, nullptr, middle, configuration);
  box.SetToIntersection(whole);
  if (!reduced) return;
  // Rounding must not count as a cut: with a low u of 0 and an Epsg of 0.001, a box starting at
  // 0.0005 leaves the flag at 0.
  const double epsilon = surface->GetToleranceObject().Epsg();
  reduced[0] = box.GetLow().GetParamU() > whole.GetLow().GetParamU() + epsilon;
  reduced[1] = box.GetHigh().GetParamU() < whole.GetHigh().GetParamU() - epsilon;
}
