#pragma once

#include "VekCreateCloneAndMovePCurve.h"

// What the operator library gives the platform when it is loaded: the makers of operators that the platform offers
// under its own name. Fields may be null.
struct VekOzmObjectBuilder {
  decltype(&VekCreateCloneAndMovePCurve) cloneAndMovePCurve = nullptr;
  decltype(&VekCreateCrvQuinticInterpolation) crvQuinticInterpolation = nullptr;
};

// The fields that are not null replace the registered ones. Callable from any thread, during static initialisation too.
PELMORA_EXPORT void VekRegisterOzmObjectBuilder(const VekOzmObjectBuilder& builder);
