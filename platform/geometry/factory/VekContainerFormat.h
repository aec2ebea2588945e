#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <utility>
#include <vector>

class VekGeoFactory;
class VekGeometry;
class VekGeometryContainer;

// The one format of geometry in files, streams and debug saves. Little-endian, IEEE numbers, no padding:
//
//   header   8 bytes "VEKGEOM\x1a" | u16 major | u16 minor | u32 flags (bit 0: embedded in a stream) | u64 total length
//            | u32 CRC32C of these 24 bytes
//   chunk*   u32 kind | u32 version | u64 payload length | payload | u32 CRC32C of kind .. payload
//   objects  u32 type id | u32 tag | u8 mode | u16 data version | u32 byte length | data; references lead backwards
//
// The highest bits of a mode mark an object that was removed, and is kept only because others are built on it.
//
// A later minor version adds at the end of records, which readers skip; a later major one is refused. Unknown chunks
// are skipped. Derived data are never stored: reading runs the code that made them.

// The objects that a stream or file already contains, by container and tag, so that a removal does not matter.
class VekWrittenObjects {
 public:
  uint32_t Find(const VekGeometry* object) const;  // its recorded tag; 0 when it was not written
  uint32_t Add(const VekGeometry* object);         // the object's own tag unless another one has taken it
  void Forget(const VekGeometry* object);

 private:
  std::map<std::pair<const VekGeometryContainer*, uint32_t>, uint32_t> tags_;
  std::map<uint32_t, bool> taken_;
};

// Returns a block with every object that is not written yet among `roots`, and everything that these are built on, then
// the list of roots, which may hold nulls. Files also keep colours and visibility.
std::vector<uint8_t> VekWriteBlock(const std::vector<const VekGeometry*>& roots, VekGeometryContainer* container,
                                   VekWrittenObjects& written, bool embedded);

// The objects read so far from a file or stream.
struct VekReadObjects {
  VekGeometryContainer* container = nullptr;  // null: the first block opens one
  bool keepTags = true;
  std::map<uint32_t, VekGeometry*> objects;  // by recorded tag
};

// Reads one block. After a fault nothing of it remains; the VekGeometricObjectsInputError has place, tag and reason.
std::vector<VekGeometry*> VekReadBlock(const uint8_t* data, size_t length, VekReadObjects& read);
