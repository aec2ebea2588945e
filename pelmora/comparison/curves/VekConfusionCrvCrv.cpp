/*
 * Passes the factory to VekGeoOperator and records the class under it.
 */
#include "pelmora/comparison/VekConfusionCrvCrv.h"

VekConfusionCrvCrv::VekConfusionCrvCrv(VekGeoFactory* factory) : VekGeoOperator(factory) {}

VEK_CLASS_RECORD(VekConfusionCrvCrv, VekGeoOperator)
