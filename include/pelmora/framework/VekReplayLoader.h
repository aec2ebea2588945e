#pragma once

#include "VekExtOzmReplay.h"

// Reads the inputs of a recorded operator, in the order in which they were written, and returns the operator, unrun.
// Returns null for an invalid record.
using VekReplayLoad = VekReplayLoadFunction;

// Makes the records of an operator readable. A static object beside the loader:
//
//   extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCrvLength(VekOzmStream& stream, short level, short version);
//   static const VekReplayLoader loader("VekCrvLength", &VekLoadVekCrvLength);
//
// An operator that was recorded under several ids has one object for each.
struct PELMORA_EXPORT VekReplayLoader {
  VekReplayLoader(const char* operatorId, VekReplayLoad load);
};
