#include "VekBlendTrace.h"

#include "VekOzmDebugAvailable.h"
#include "VekOzmOutput.h"

VekOzmOutput& VekGetBlendTrace() {
  static VekOzmOutput silent;
  return VekOzmDebugAvailable() ? VekOzmOutput::GetOut() : silent;
}
