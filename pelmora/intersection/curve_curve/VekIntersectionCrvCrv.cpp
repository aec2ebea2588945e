/*
 * Passes the factory to the operator base and records the class.
 */
#include "pelmora/intersection/VekIntersectionCrvCrv.h"

VekIntersectionCrvCrv::VekIntersectionCrvCrv(VekGeoFactory* factory) : VekOzmOperator(factory) {}

VEK_CLASS_RECORD(VekIntersectionCrvCrv, VekOzmOperator)
