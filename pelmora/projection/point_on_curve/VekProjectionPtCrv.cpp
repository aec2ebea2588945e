/*
 * Passes the factory to VekGeoOperator and records the class under it.
 */
#include "pelmora/projection/VekProjectionPtCrv.h"

#include "VekOzmVirtualMetaClass.h"

VekProjectionPtCrv::VekProjectionPtCrv(VekGeoFactory* factory) : VekGeoOperator(factory) {}

VEK_CLASS_RECORD(VekProjectionPtCrv, VekGeoOperator)
