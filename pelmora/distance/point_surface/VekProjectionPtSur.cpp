/*
 * Passes the factory on to VekGeoOperator and defines the class record.
 */
#include "pelmora/distance/VekProjectionPtSur.h"

#include "VekOzmVirtualMetaClass.h"

VekProjectionPtSur::VekProjectionPtSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

VEK_CLASS_RECORD(VekProjectionPtSur, VekGeoOperator)
