/*
 * Enters the class and its base operator in the runtime type records.
 */
#include "pelmora/projection/VekLayDownCrvSur.h"

#include "VekOzmVirtualMetaClass.h"

VekLayDownCrvSur::VekLayDownCrvSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}

VEK_CLASS_RECORD(VekLayDownCrvSur, VekGeoOperator)
