/*
 * Builds the operator base on a factory and adds the class record.
 */
#include "pelmora/mass/VekDynMassProperties1D.h"

VekDynMassProperties1D::VekDynMassProperties1D(VekGeoFactory* factory) : VekOzmOperator(factory) {}

VEK_CLASS_RECORD(VekDynMassProperties1D, VekOzmOperator)
