/*
 * Hands the factory to the operator base and defines the class record.
 */
#include "pelmora/construction/VekCornerPCrvPCrv.h"

VekCornerPCrvPCrv::VekCornerPCrvPCrv(VekGeoFactory* factory) : VekOzmOperator(factory) {}

VEK_CLASS_RECORD(VekCornerPCrvPCrv, VekOzmOperator)
