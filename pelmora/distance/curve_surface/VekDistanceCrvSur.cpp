/*
 * Hands the factory to the operator base and records the class.
 */
#include "pelmora/distance/VekDistanceCrvSur.h"

VekDistanceCrvSur::VekDistanceCrvSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

VEK_CLASS_RECORD(VekDistanceCrvSur, VekGeoOperator)
