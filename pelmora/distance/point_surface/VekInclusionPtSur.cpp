/*
 * Hands the factory to the base operator and records the class.
 */
#include "pelmora/distance/VekInclusionPtSur.h"

#include "VekOzmVirtualMetaClass.h"

VekInclusionPtSur::VekInclusionPtSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

VEK_CLASS_RECORD(VekInclusionPtSur, VekGeoOperator)
