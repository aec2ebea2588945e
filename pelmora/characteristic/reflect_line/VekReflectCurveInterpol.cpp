/*
 * Feeds the arc interpolation with the equation, tolerances and places in space of a reflect
 * plane.
 */
#include "VekReflectCurveInterpol.h"

#include "VekMathImplicitSystem.h"
#include "VekReflectPlane.h"

// Tolerance and resolution go in squared, as Quality gives squared errors: 0.1 becomes 0.01.
VekReflectCurveInterpol::VekReflectCurveInterpol(const VekReflectPlane& plane, const VekMathIntervalND& domain,
                                                 double tolerance)
    : VekMathCleverInterpol(plane.configuration.Get(), 2, plane.equation.get(), domain, tolerance * tolerance,
                            plane.resolution * plane.resolution, plane.tolerance),
      plane_(plane) {}

void VekReflectCurveInterpol::Get3DPosition(const double* X, VekMathPoint& point) { point = plane_.EvalPoint(X); }
