/*
 * Tells whether the points at two parameters, one on each surface, coincide within the resolution
 * of the first surface; without both surfaces the answer is 0.
 */
#include "pelmora/intersection/VekIntersectionIsNull.h"

#include "VekMathPoint.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekIsGiven.h"

int VekIntersectionIsNull(const VekSurface* first, const VekSurface* second, const VekSurParam& onFirst,
                          const VekSurParam& onSecond, VekSoftwareConfiguration*) {
  if (!VekIsGiven(first) || !VekIsGiven(second)) return 0;
  return first->EvalPoint(onFirst).DistanceTo(second->EvalPoint(onSecond)) <= first->GetToleranceObject().Resolution();
}
