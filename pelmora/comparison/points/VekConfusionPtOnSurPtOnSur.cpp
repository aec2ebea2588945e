/*
 * Supplies the constructor and class record of the surface confusion base.
 */
#include "pelmora/comparison/VekConfusionPtOnSurPtOnSur.h"

VekConfusionPtOnSurPtOnSur::VekConfusionPtOnSurPtOnSur(VekGeoFactory* factory) : VekOzmOperator(factory) {}

VEK_CLASS_RECORD(VekConfusionPtOnSurPtOnSur, VekOzmOperator)
