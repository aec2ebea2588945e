/*
 * Chooses the output anew at each call; the silent one is a single shared static.
 */
#include "VekDebugTrace.h"

#include "VekOzmDebugAvailable.h"
#include "VekOzmOutput.h"

VekOzmOutput& VekGetDebugTrace() {
  static VekOzmOutput silent;
  return VekOzmDebugAvailable() ? VekOzmOutput::GetOut() : silent;
}
