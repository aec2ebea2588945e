/*
 * Hands the factory of a curve inclusion on to VekOzmOperator.
 */
#include "pelmora/distance/VekInclusionPtCrv.h"

VekInclusionPtCrv::VekInclusionPtCrv(VekGeoFactory* factory) : VekOzmOperator(factory) {}

VEK_CLASS_RECORD(VekInclusionPtCrv, VekOzmOperator)
