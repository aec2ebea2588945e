#pragma once

#include <cstdint>
#include <vector>

class VekGeometry;
class VekOzmAttribute;

// Everything that is attached to one object.
struct VekGeometryAttributes {
  struct Entry {
    int key, kind;
    VekOzmAttribute* attribute;  // owned; null for a plain link
    VekGeometry* linked;         // null for an attribute; may be removed, which its tag shows
    uint32_t linkedTag;
  };
  std::vector<Entry> entries;

  VekGeometryAttributes() = default;
  VekGeometryAttributes(const VekGeometryAttributes&) = delete;
  VekGeometryAttributes& operator=(const VekGeometryAttributes&) = delete;
  ~VekGeometryAttributes();  // the last one hung on goes first
  Entry* Find(int key, int kind);
};
