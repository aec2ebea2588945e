/*
 * Hands the general debug trace on to the blend code.
 */
#include "VekBlendTrace.h"

#include "VekDebugTrace.h"

VekOzmOutput& VekGetBlendTrace() { return VekGetDebugTrace(); }
