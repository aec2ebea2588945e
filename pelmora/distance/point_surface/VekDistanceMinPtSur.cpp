/*
 * Passes the factory to the base operator and records the class under VekGeoOperator.
 */
#include "pelmora/distance/VekDistanceMinPtSur.h"

#include "VekOzmVirtualMetaClass.h"

VekDistanceMinPtSur::VekDistanceMinPtSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

VEK_CLASS_RECORD(VekDistanceMinPtSur, VekGeoOperator)
