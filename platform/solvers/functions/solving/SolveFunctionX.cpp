/*
 * Passes searches for roots and ranges on to the function object, or to a VekMathSolveX set up
 * from the attributes. The pointer overloads deal with null and otherwise call the reference
 * overload, so both forms take the same path. For null they return VekMathNullFunction and still
 * leave their output defined.
 */
#include "SolveFunctionX.h"

#include <algorithm>
#include <cmath>

#include "VekMathAttrList.h"
#include "VekMathAttrTolObject.h"
#include "VekMathEngineX.h"
#include "VekMathFunctionX.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSolveX.h"
#include "VekOzmnull.h"
#include "VekTolerance.h"

VekMathDiagnostic SolveFunctionX(const VekMathFunctionX& f, const VekMathInterval& domain, VekMathSetOfPointsND& roots,
                                 const VekMathAttrList* attributes, int, VekSoftwareConfiguration* config) {
  return f.Solve(domain, roots, attributes, config);
}

VekMathDiagnostic SolveFunctionX(const VekMathFunctionX* f, const VekMathInterval& domain, VekMathSetOfPointsND& roots,
                                 const VekMathAttrList* attributes, int option, VekSoftwareConfiguration* config) {
  if (f) return SolveFunctionX(*f, domain, roots, attributes, option, config);
  roots.Reset();
  VekOzmnull();
  // The same diagnostic stands for a function that is zero on the whole interval, so it alone
  // doesn't tell the two cases apart.
  return VekMathNullFunction;
}

VekMathInterval ComputeOptimalImageFunctionX(const VekMathFunctionX& f, const VekMathInterval& domain,
                                             const VekTolerance& tolerance, const VekMathAttrScaleOption* scale, int,
                                             VekSoftwareConfiguration* config) {
  return f.ComputeOptimalImage(domain, tolerance, scale, config);
}

VekMathDiagnostic SolveNewtonFunctionX(const VekMathFunctionX* f, const VekMathInterval& domain,
                                       const VekMathInterval& endValues, int option, double& t,
                                       const VekTolerance& tolerance, const VekMathAttrScaleOption* scale,
                                       VekSoftwareConfiguration* config) {
  if (f) return SolveNewtonFunctionX(*f, domain, endValues, option, t, tolerance, scale, config);
  VekOzmnull();
  // Even without a function t must end finite and inside the domain. Infinite values and
  // not-a-number go to GetMin first, as clamping can't mend the latter.
  if (!std::isfinite(t)) t = domain.GetMin();
  // std::clamp needs its limits in order, so the ends are sorted. In a domain from 0 to 5, t = 7
  // becomes 5.
  t = std::clamp(t, std::min(domain.GetMin(), domain.GetMax()), std::max(domain.GetMin(), domain.GetMax()));
  return VekMathNullFunction;
}

VekMathDiagnostic SolveNewtonWithInitFunctionX(const VekMathFunctionX& f, const VekMathInterval& domain, double start,
                                               const VekMathAttrList* attributes, VekSoftwareConfiguration* config,
                                               double& root) {
  // A tolerance object among the attributes takes precedence over the function's own tolerance.
  const auto* given = attributes ? attributes->GetAttribute<VekMathAttrTolObject>() : nullptr;
  VekMathSolveX solver(f, given ? given->GetTolerance() : f.GetTolerance(), config);
  // A list without "EpsilonRoot" still sets the value, to 0.
  if (attributes) solver.SetEpsRoot(attributes->GetDouble("EpsilonRoot", 0.0), 1);
  return solver.SolveNewtonWithInit(domain, start, root);
}

VekMathDiagnostic SolveNewtonWithInitFunctionX(const VekMathFunctionX* f, const VekMathInterval& domain, double start,
                                               const VekMathAttrList* attributes, VekSoftwareConfiguration* config,
                                               double& root) {
  if (f) return SolveNewtonWithInitFunctionX(*f, domain, start, attributes, config, root);
  VekOzmnull();
  // The start is handed back as given, without being moved into the domain.
  root = start;
  return VekMathNullFunction;
}
