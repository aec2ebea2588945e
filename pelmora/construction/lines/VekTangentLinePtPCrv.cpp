/*
 * Passes the factory to VekOzmOperator and records the class beneath it.
 */
#include "pelmora/construction/VekTangentLinePtPCrv.h"

#include "VekOzmVirtualMetaClass.h"

VekTangentLinePtPCrv::VekTangentLinePtPCrv(VekGeoFactory* factory) : VekOzmOperator(factory) {}

VEK_CLASS_RECORD(VekTangentLinePtPCrv, VekOzmOperator)
