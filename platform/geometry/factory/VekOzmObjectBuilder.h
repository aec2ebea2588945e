#pragma once

#include "VekCreateCloneAndMovePCurve.h"

// The functions that the operator library registers with the platform when it is loaded. They create the operators that
// the platform offers under its own name. Fields may be null.
struct VekOzmObjectBuilder {
  decltype(&VekCreateCloneAndMovePCurve) cloneAndMovePCurve = nullptr;
  decltype(&VekCreateCrvQuinticInterpolation) crvQuinticInterpolation = nullptr;
};

// Replaces the registered functions by the fields that are not null. Any thread may call it, at any time.
PELMORA_EXPORT void VekRegisterOzmObjectBuilder(const VekOzmObjectBuilder& builder);
