/*
 * Hands the factory to the operator base and records the class.
 */
#include "pelmora/distance/VekDistanceMinPtCrv.h"

VekDistanceMinPtCrv::VekDistanceMinPtCrv(VekGeoFactory* factory) : VekOzmOperator(factory) {}

VEK_CLASS_RECORD(VekDistanceMinPtCrv, VekOzmOperator)
