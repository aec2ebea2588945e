/*
 * Hands the factory of a surface curve inclusion to VekOzmOperator.
 */
#include "pelmora/distance/VekInclusionPtPCrv.h"

VekInclusionPtPCrv::VekInclusionPtPCrv(VekGeoFactory* factory) : VekOzmOperator(factory) {}

VEK_CLASS_RECORD(VekInclusionPtPCrv, VekOzmOperator)
