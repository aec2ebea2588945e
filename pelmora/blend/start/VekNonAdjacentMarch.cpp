/*
 * Turns the tangent of the solution curve at the start towards a growing radius, then has the
 * system's solver follow the curve through the domain.
 */
#include "VekNonAdjacentMarch.h"

#include "VekBlendSides.h"
#include "VekMathAttrDecomposition.h"
#include "VekMathAttrList.h"
#include "VekMathAttrRepartition.h"
#include "VekMathAttrString.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekRequireWholeMarch.h"
#include "VekTolerance.h"

bool VekMarchToLargerBall(VekMathImplicitSystem& system, const VekMathIntervalND& domain, const double* start,
                          std::initializer_list<int> groups, VekMathSetOfPointsNDWithVectors& track) {
  double tangent[kVekUnknowns];
  if (system.EvalTangent(start, tangent) != VekMathOK) return false;
  const int unknowns = domain.GetDimension();
  // The curve has two opposite tangents. All components change sign together, or the vector would
  // leave the curve: a radius part of -0.5 becomes 0.5.
  if (tangent[unknowns - 1] < 0)
    for (int k = 0; k < unknowns; ++k) tangent[k] = -tangent[k];
  VekMathAttrRepartition repartition(10 * system.GetTolerance().Resolution());
  // The groups have to cover all unknowns: two surfaces and a radius make 2 + 2 + 1 = 5.
  VekMathAttrDecomposition decomposition(static_cast<int>(groups.size()), groups.begin());
  VekMathAttrString oneWay("VekMathNotInverse", 1), withVectors("WithVectors", 1),
      keepParts("VekMathAcceptNonCompleteSet", 1);
  VekMathAttrList attributes;
  attributes.AddAttribute(repartition);
  attributes.AddAttribute(decomposition);
  for (VekMathAttrString* option : {&oneWay, &withVectors, &keepParts}) attributes.AddAttribute(*option);
  // The result is kept because the next call follows even when the solver fails.
  const bool isMarched = system.Solve(domain, start, tangent, track, &attributes) == VekMathOK;
  VekRequireWholeMarch(system);
  return isMarched && track.GetNumberOfPoints() >= 2;
}
