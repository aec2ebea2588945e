/*
 * Passes the factory to VekOzmOperator and records the class as its child.
 */
#include "pelmora/characteristic/VekExtractTangentAlongDir.h"

VekExtractTangentAlongDir::VekExtractTangentAlongDir(VekGeoFactory* factory) : VekOzmOperator(factory) {}

VEK_CLASS_RECORD(VekExtractTangentAlongDir, VekOzmOperator)
