/*
 * Supplies the constructor and class record on which edge-curve computations build.
 */
#include "pelmora/comparison/VekEdgeCurveComputation.h"

VekEdgeCurveComputation::VekEdgeCurveComputation(VekGeoFactory* factory) : VekOzmOperator(factory) {}

VEK_CLASS_RECORD(VekEdgeCurveComputation, VekOzmOperator)
