/*
 * Passes the factory on to the base operator and records the class.
 */
#include "pelmora/distance/VekDistanceMinCrvCrv.h"

VekDistanceMinCrvCrv::VekDistanceMinCrvCrv(VekGeoFactory* factory) : VekGeoOperator(factory) {}

VEK_CLASS_RECORD(VekDistanceMinCrvCrv, VekGeoOperator)
