/*
 * Steps through nested edge curves by their reference curves until another kind of curve is
 * reached.
 */
#include "VekFollowEdgeCurves.h"

#include "VekEdgeCurve.h"

const VekCurve* VekFollowEdgeCurves(const VekCurve* curve) {
  while (curve && curve->IsATypeOf(VekEdgeCurve::kType)) curve = static_cast<const VekEdgeCurve*>(curve)->GetRefCurve();
  return curve;
}
