/*
 * Gives the test's base class its constructor and class record.
 */
#include "pelmora/comparison/VekConfusionPtOnCrvPtOnCrv.h"

VekConfusionPtOnCrvPtOnCrv::VekConfusionPtOnCrvPtOnCrv(VekGeoFactory* factory) : VekOzmOperator(factory) {}

VEK_CLASS_RECORD(VekConfusionPtOnCrvPtOnCrv, VekOzmOperator)
