/*
 * Constructing a loader registers its load function as "VekLoad" plus the operator's id, and for a
 * nonzero version also a record type with its stream factory.
 */
#include "pelmora/framework/VekReplayLoader.h"

#include <string>

#include "VekGetEntryPoint.h"
#include "pelmora/framework/VekGeoStreamFactory.h"

VekReplayLoader::VekReplayLoader(const char* operatorId, VekReplayLoad load, short version) {
  const std::string entry = std::string("VekLoad") + operatorId;
  VekRegisterEntryPoint("Pelmora", entry.c_str(), reinterpret_cast<void*>(load));
  if (version == 0) return;
  VekRegisterRecord(operatorId, version, []() -> VekExtOzmReplay* { return new VekGeoStreamFactory; });
}
