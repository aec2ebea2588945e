#pragma once

#include "VekExtOzmReplay.h"

// Reads the inputs of a recorded operator, in the order in which they were written, and returns the operator, unrun.
// Returns null for an invalid record.
using VekReplayLoad = VekReplayLoadFunction;

// Makes the records of an operator readable. A static object beside the loader:
//
//   extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCrvLength(VekOzmStream& stream, short level, short version);
//   static const VekReplayLoader loader("VekCrvLength", &VekLoadVekCrvLength, 1);
//
// The last argument is the version in which the operator writes its records now. Without it, runs are recorded only if
// the operator's own IsRecordable says so. An operator that was recorded under several ids has one object for each.
struct PELMORA_EXPORT VekReplayLoader {
  VekReplayLoader(const char* operatorId, VekReplayLoad load, short version = 0);
};
