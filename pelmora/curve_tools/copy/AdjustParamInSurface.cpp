/*
 * Moves a surface parameter lying slightly outside the limits to the nearest one inside, provided
 * the surface point moves by less than the tolerance.
 */
#include "pelmora/curve_tools/AdjustParamInSurface.h"

#include <algorithm>

#include "VekFactoryTools.h"

int AdjustParamInSurface(VekGeoFactory* factory, const VekSurface* surface, VekSurParam& param, VekSurParam& adjusted,
                         VekSurLimits* limits, double tolerance, VekSoftwareConfiguration*) {
  if (VekReportMissing(factory, surface)) return 0;
  double lowU, lowV, highU, highV, u, v;
  (limits ? *limits : surface->GetLimits()).GetExtremities(lowU, lowV, highU, highV);
  param.GetParams(u, v);
  adjusted = param;
  const double insideU = std::clamp(u, lowU, highU), insideV = std::clamp(v, lowV, highV);
  if (insideU == u && insideV == v) return 1;
  const VekSurParam inside = surface->CreateParam(insideU, insideV);
  // A NaN distance fails too, and adjusted then still equals param. With U from 0 to 10, u =
  // 10.002 is tried as 10.
  if (!(surface->EvalPoint(param).DistanceTo(surface->EvalPoint(inside)) <
        (tolerance == 0 ? factory->GetResolution() : tolerance)))
    return 0;
  adjusted = inside;
  return 1;
}
