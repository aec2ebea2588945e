#include "pelmora/framework/VekReplayLoader.h"

#include <string>

#include "VekGetEntryPoint.h"

VekReplayLoader::VekReplayLoader(const char* operatorId, VekReplayLoad load) {
  const std::string entry = std::string("VekLoad") + operatorId;
  VekRegisterEntryPoint("Pelmora", entry.c_str(), reinterpret_cast<void*>(load));
}
