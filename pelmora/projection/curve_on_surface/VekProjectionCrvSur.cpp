/*
 * Hands the factory to VekGeoOperator and records that as base class.
 */
#include "pelmora/projection/VekProjectionCrvSur.h"

#include "VekOzmVirtualMetaClass.h"

VekProjectionCrvSur::VekProjectionCrvSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

VEK_CLASS_RECORD(VekProjectionCrvSur, VekGeoOperator)
