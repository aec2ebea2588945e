/*
 * Converts between global values and arc-local ones by asking the knot vector, or passes the value
 * through when there is none.
 */
#include "VekCrvParamReference.h"

#include "VekKnotVector.h"

void VekCrvParamReference::Locate(double global, int& arc, double& local) const {
  if (const VekKnotVector* knots = GetKnotVector())
    knots->SearchArcFromParameter(global, arc, local);
  else
    arc = 1, local = global;
}

double VekCrvParamReference::GetGlobalParam(double local, int arc) const {
  const VekKnotVector* knots = GetKnotVector();
  return knots ? knots->GetGlobalParam(local, arc) : local;
}
