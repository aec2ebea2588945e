/*
 * Defines the constructor and the class record of the operator's base class.
 */
#include "pelmora/intersection/VekIntersectionAutoSur.h"

VekIntersectionAutoSur::VekIntersectionAutoSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

VEK_CLASS_RECORD(VekIntersectionAutoSur, VekGeoOperator)
