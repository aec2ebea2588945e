/*
 * Hands the factory to the geometry operator and records the class.
 */
#include "pelmora/comparison/VekConfusionSurSur.h"

VekConfusionSurSur::VekConfusionSurSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

VEK_CLASS_RECORD(VekConfusionSurSur, VekGeoOperator)
