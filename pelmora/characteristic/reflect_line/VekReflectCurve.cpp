/*
 * Records VekReflectCurve as a child of VekGeoOperator.
 */
#include "pelmora/characteristic/VekReflectCurve.h"

#include "VekOzmVirtualMetaClass.h"

VEK_CLASS_RECORD(VekReflectCurve, VekGeoOperator)
