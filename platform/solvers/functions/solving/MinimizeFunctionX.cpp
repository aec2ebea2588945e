/*
 * Starts the search for minima or maxima by passing the arguments unchanged to the function object
 * and returning its diagnostic. The pointer overloads also accept null, for which they report
 * VekMathNullFunction instead of searching.
 */
#include "MinimizeFunctionX.h"

#include "VekMathFunctionX.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmnull.h"

VekMathDiagnostic MinimizeFunctionX(const VekMathFunctionX& f, const VekMathInterval& domain,
                                    VekMathSetOfPointsND& minima, const VekMathAttrList* attributes,
                                    VekSoftwareConfiguration* config) {
  return f.Minimize(domain, minima, attributes, config);
}

VekMathDiagnostic MinimizeFunctionX(const VekMathFunctionX* f, const VekMathInterval& domain,
                                    VekMathSetOfPointsND& minima, const VekMathAttrList* attributes,
                                    VekSoftwareConfiguration* config) {
  if (f) return f->Minimize(domain, minima, attributes, config);
  // Without a function nothing else would touch the set, so points of an earlier search are
  // removed here.
  minima.Reset();
  VekOzmnull();
  return VekMathNullFunction;
}

VekMathDiagnostic MaximizeFunctionX(const VekMathFunctionX& f, const VekMathInterval& domain,
                                    VekMathSetOfPointsND& maxima, const VekMathAttrList* attributes,
                                    VekSoftwareConfiguration* config) {
  // Maximize gets f itself, not its negative, so the attributes need no change of sign on the way.
  return f.Maximize(domain, maxima, attributes, config);
}

VekMathDiagnostic MaximizeFunctionX(const VekMathFunctionX* f, const VekMathInterval& domain,
                                    VekMathSetOfPointsND& maxima, const VekMathAttrList* attributes,
                                    VekSoftwareConfiguration* config) {
  if (f) return f->Maximize(domain, maxima, attributes, config);
  // Emptied as for minima, so that a caller who looks only at the set finds no maxima for a null
  // function.
  maxima.Reset();
  VekOzmnull();
  return VekMathNullFunction;
}
