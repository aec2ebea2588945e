#include "pelmora/framework/VekSwitchInteger.h"

#include "VekMathDebug.h"
#include "VekOzmDebugAvailable.h"

int VekSwitchInteger(const char* name) { return VekOzmDebugAvailable() ? VekMathDebug::_integerGetEnv(name) : 0; }
bool VekSwitchPresent(const char* name) { return VekOzmDebugAvailable() && VekMathDebug::_stringGetEnv(name); }
