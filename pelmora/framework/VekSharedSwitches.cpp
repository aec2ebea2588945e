#include "pelmora/framework/VekSharedSwitches.h"

#include "VekOzmDeclareLibraryLoading.h"
#include "pelmora/framework/VekSwitchInteger.h"

const int kVekApproxDebug = VekSwitchInteger("_VekApproxDebug");
const bool kVekEdgeCurveDebug = VekSwitchPresent("VekEdgeCurveDebug");
const int kVekCheckSurfaceCongruence = VekSwitchInteger("CheckSurfaceCongruence");

[[maybe_unused]] static const bool isDeclared = (VekOzmDeclareLibraryLoading(5), true);
