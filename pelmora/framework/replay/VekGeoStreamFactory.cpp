#include "pelmora/framework/VekGeoStreamFactory.h"

#include <cstring>

VekGeoStreamFactory::VekGeoStreamFactory() = default;
bool VekGeoStreamFactory::IsTopological() { return false; }
const char* VekGeoStreamFactory::IsA() const { return ClassName(); }
int VekGeoStreamFactory::IsAKindOf(const char* name) const {
  return std::strcmp(name, ClassName()) == 0 || VekExtOzmReplay::IsAKindOf(name);
}
