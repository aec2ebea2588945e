/*
 * Collects lines of constant u or v near a rectangle, read from the basic surface. Three kinds
 * give all their inner lines in u, and borders of patches just around the rectangle; other kinds
 * go through FindLines, which is not told the rectangle.
 */
#include "VekFindLinesNear.h"

#include <algorithm>

#include "VekSurParamReference.h"
#include "VekSurface.h"
#include "VekSurfaceTypes.h"

void VekFindLinesNear(const VekSurface& surface, const double low[2], const double high[2],
                      std::vector<VekSurLine>& lines) {
  const VekSurface& shape = *surface.GetBasicSurface();
  const bool hasUsualLines = shape.IsATypeOf(VekNurbsSurfaceType) || shape.IsATypeOf(VekTabulatedCylinderType) ||
                             shape.IsATypeOf(VekRevolutionSurfaceType);
  if (!hasUsualLines) return surface.FindLines(lines);
  for (const double u : shape.GetInnerLines(3)) lines.push_back({1, 0, u});
  const VekSurParamReference& reference = *shape.GetParamReference();
  const VekSurPatchAxis* const axes[2] = {reference.GetAxisU(), reference.GetAxisV()};
  for (int k = 0; k < 2; ++k) {
    if (!axes[k]) continue;
    const int last = std::min(axes[k]->Locate(high[k]) + 1, axes[k]->GetLast());  // one more for rounding
    // The low border of the first patch is left out. Of patches 1 to 6, Locate giving 2 and 4 adds
    // the low borders of 2 to 5.
    for (int patch = std::max(axes[k]->Locate(low[k]), axes[k]->first + 1); patch <= last; ++patch)
      lines.push_back({k == 0 ? 1. : 0., k == 0 ? 0. : 1., axes[k]->GetLow(patch)});
  }
}
