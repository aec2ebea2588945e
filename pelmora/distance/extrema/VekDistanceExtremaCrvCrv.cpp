/*
 * Sets up the common base of the curve to curve operators.
 */
#include "pelmora/distance/VekDistanceExtremaCrvCrv.h"

VekDistanceExtremaCrvCrv::VekDistanceExtremaCrvCrv(VekGeoFactory* factory) : VekGeoOperator(factory) {}

VEK_CLASS_RECORD(VekDistanceExtremaCrvCrv, VekGeoOperator)
