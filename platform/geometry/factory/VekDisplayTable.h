#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <vector>

#include "VekUnicodeString.h"

class VekGeoFactory;
class VekGeometry;
class VekGeometryContainer;

// A text or symbol beside an object.
class VekOzmAnnotation {
 public:
  VekUnicodeString name, text;
  unsigned tag;
  int symbol;  // -1: a text
  float position[3];
  int rgb[3];
  int layer, style;
};

// Colours, visibility and annotations of the objects of one container, by their tags.
struct VekDisplayTable {
  struct Look {
    int8_t r = -1, g = 0, b = 0;  // 0 to 15; r below 0: no colour was put
    bool shown = false;
  };
  std::mutex mutex;
  std::map<uint32_t, Look> looks;
  std::map<unsigned, VekOzmAnnotation> annotations;  // in order of addition; their addresses stay
};
VekDisplayTable* VekMakeDisplayTable();
void VekDeleteDisplayTable(VekDisplayTable* table);
void VekWriteShownGeometry(VekGeoFactory* factory, const char* checkPoint);  // nothing when nothing is shown
// The containers that show something, for check points.
void VekForEachDisplay(const std::function<void(VekGeoFactory*)>& visit);
void VekRememberDisplay(VekGeoFactory* factory, bool open);

// Write and read colours and visibility in files. Damaged or unknown entries are skipped.
std::vector<uint8_t> VekWriteColours(VekDisplayTable* table, const std::vector<const VekGeometry*>& objects);
void VekReadColours(VekGeometryContainer* container, const uint8_t* data, size_t length,
                    const std::function<VekGeometry*(uint32_t)>& find);
