/*
 * Hands the factory to the operator base and records the class.
 */
#include "pelmora/intersection/VekIntersectionCrvSur.h"

VekIntersectionCrvSur::VekIntersectionCrvSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

VEK_CLASS_RECORD(VekIntersectionCrvSur, VekGeoOperator)
