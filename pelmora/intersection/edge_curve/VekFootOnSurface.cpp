/*
 * Finds the place on a surface nearest to a point by a local minimization over u and v that starts
 * from the caller's guess, then measures the distance there.
 */
#include "VekFootOnSurface.h"

#include <cmath>

#include "VekEquationDistancePtSur.h"
#include "VekMathMinimizeXY.h"
#include "VekMathPoint.h"
#include "VekSurface.h"

double VekFootOnSurface(VekSoftwareConfiguration* configuration, const VekSurface& surface, const VekMathPoint& point,
                        const VekTolerance& tolerance, const double low[2], const double high[2], double uv[2]) {
  const VekMathFunctionXY *x, *y, *z;
  surface.GetEquation(x, y, z);
  const VekEquationDistancePtSur distance(configuration, point, x, y, z, tolerance);
  VekMathMinimizeXY minimizer(distance, tolerance, configuration);
  // A failed search gives a value above any real distance, so a caller that keeps the smallest one
  // passes over it.
  if (minimizer.LocalMinimization(low[0], high[0], low[1], high[1], uv[0], uv[1]) != 0) return HUGE_VAL;
  return surface.EvalPoint(surface.CreateParam(uv[0], uv[1])).DistanceTo(point);
}
