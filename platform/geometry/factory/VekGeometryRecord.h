#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "PelmoraExport.h"

class VekGeoFactory;
class VekGeometry;

// Geometry in a stream. One record accompanies one stream (or one section of it) from its first to its last block, for
// writing or for reading.
//
// A written block holds every object that earlier blocks do not hold yet, with all it is built on, then the list asked
// for. Writing leaves the objects as they are, so they may be removed at once. The first block read opens a container
// with the recorded resolution and continuity mode, later ones land in it: an object written twice is the same pointer,
// tags and modes are kept. The container belongs to whoever closes it first.
class PELMORA_EXPORT VekGeometryRecord {
 public:
  // `into`: an open container to read into in place of a new one; objects then get new tags.
  explicit VekGeometryRecord(VekGeoFactory* into = nullptr);
  ~VekGeometryRecord();

  std::vector<uint8_t> Write(VekGeometry* const* objects, int count);             // null entries are kept
  void Read(const void* block, size_t length, VekGeometry** objects, int count);  // another count is an input error
  VekGeoFactory* GetFactory() const;  // holds what was read; null before the first block

 private:
  struct State;
  std::unique_ptr<State> state_;
};
