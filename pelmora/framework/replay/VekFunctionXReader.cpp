/*
 * Maps the type id of an equation to its reader, filled by static registering objects and looked
 * up by the solvers through an exported function.
 */
#include "VekFunctionXReader.h"

#include <map>

#include "VekGetEntryPoint.h"

// Filled during static initialisation, only read afterwards.
static std::map<short, VekFunctionXUnStream>& GetReaders() {
  // Being local, the map exists before the first registration, whatever file that comes from.
  static std::map<short, VekFunctionXUnStream> readers;
  return readers;
}

VekFunctionXReader::VekFunctionXReader(short typeId, VekFunctionXUnStream read) {
  VekRegisterEntryPoint("VekPelmora", "VekGetFunctionXUnStreamGeo",
                        reinterpret_cast<void*>(&VekGetFunctionXUnStreamGeo));
  GetReaders()[typeId] = read;
}

VekFunctionXUnStream VekGetFunctionXUnStreamGeo(short typeId) {
  const auto found = GetReaders().find(typeId);
  return found == GetReaders().end() ? nullptr : found->second;
}
