/*
 * Hands the factory to the operator base and records the class.
 */
#include "pelmora/projection/VekListOfProjectionCrvSur.h"

VekListOfProjectionCrvSur::VekListOfProjectionCrvSur(VekGeoFactory* factory) : VekOzmOperator(factory) {}

VEK_CLASS_RECORD(VekListOfProjectionCrvSur, VekOzmOperator)
