/*
 * Starts one surface's pair of unknowns: it takes the parameters the point already holds on the
 * surface or else inverts the point, and writes nothing if both fail.
 */
#include "VekHomotopyStart.h"

#include "VekMathIntervalND.h"
#include "VekPoint.h"
#include "VekSurLimits.h"
#include "VekSurface.h"

bool VekStartOnSurface(const VekPoint& point, const VekSurface& surface, int at, double* x, VekMathIntervalND& box) {
  VekSurParam param;
  if (!point.GetSurParam(&surface, param) && !surface.InvertPoint(point.GetMathPoint(), param)) return false;
  param.GetParams(x[at], x[at + 1]);
  VekSurLimits limits;
  surface.GetLimits(limits);
  double uLow, vLow, uHigh, vHigh;
  limits.GetExtremities(uLow, vLow, uHigh, vHigh);
  box.SetInterval(at, {uLow, uHigh}), box.SetInterval(at + 1, {vLow, vHigh});
  return true;
}
