/*
 * Writes the mismatch to the trace output; the null result lets a loader return the call directly
 * as its own failure.
 */
#include "VekRefuseRecord.h"

#include "VekOzmOutput.h"

VekOzmOperator* VekRefuseRecord(short levelOfRuntime, short versionOfStream) {
  VekOzmOutput::GetOut() << "Error: LevelOfRuntime (" << levelOfRuntime << ") and VersionOfStream (" << versionOfStream
                         << ") don't match expected values.\n";
  return nullptr;
}

VekOzmOperator* VekRefuseRecord(short levelOfRuntime) {
  VekOzmOutput::GetOut() << "ERROR: LevelOfRuntime (" << levelOfRuntime << ") doesn't match expected value\n";
  return nullptr;
}
