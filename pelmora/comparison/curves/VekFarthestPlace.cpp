/*
 * Looks for the largest squared distance arc by arc, with a new distance function for each arc,
 * and returns the best place as a parameter of the whole curve.
 */
#include "VekFarthestPlace.h"

#include "MinimizeFunctionX.h"
#include "VekArcParts.h"
#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekMathAttrString.h"
#include "VekMathAttributeNames.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekSearchAttributes.h"

VekFarthestPlace VekFarthestPlace::Find(const VekCurve& curve, const VekCrvLimits& limits,
                                        const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                        const Create& create) {
  VekFarthestPlace farthest;
  if (limits.IsEmpty()) return farthest;
  VekMathAttrString best(AttrFunctionXAbsoluteExtremum);
  VekSearchAttributes search(tolerance, 2);
  search.list.AddAttribute(best);
  for (const auto& [arc, from, to] : VekGetArcParts(curve, limits)) {
    const VekMathFunctionX* xyz[3];
    curve.GetArcEquation(arc, xyz[0], xyz[1], xyz[2]);
    const std::unique_ptr<VekMathFunctionX> distance = create(xyz);
    VekMathSetOfPointsND maxima(1);
    const VekMathDiagnostic end =
        MaximizeFunctionX(*distance, VekMathInterval(from, to), maxima, &search.list, configuration);
    // If the search fails or finds no maximum, the arc's start stands in, so each arc still offers
    // a place.
    const double place = end != VekMathNoConvergence && maxima.GetNumberOfPoints() > 0 ? maxima[0][0] : from;
    const double square = distance->Eval(place);
    // Starting from -1, even a distance of 0 is kept; squares of 4, 9 and 9 keep the second arc,
    // as a tie does not replace.
    if (square <= farthest.square) continue;
    farthest.square = square;
    curve.CreateParam(place, arc, farthest.param);
  }
  return farthest;
}
