/*
 * Passes the factory to VekGeoOperator and records the class beneath it.
 */
#include "pelmora/construction/VekTangentLinePCrvPCrv.h"

#include "VekOzmVirtualMetaClass.h"

VekTangentLinePCrvPCrv::VekTangentLinePCrvPCrv(VekGeoFactory* factory) : VekGeoOperator(factory) {}

VEK_CLASS_RECORD(VekTangentLinePCrvPCrv, VekGeoOperator)
