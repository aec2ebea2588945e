/*
 * Turns geometry objects into checksummed blocks of bytes and back. Writing collects the roots
 * with all that they are built on, gives each object a recorded tag, and fills the chunks; the
 * header comes last, when the total length is known. Reading goes through the same chunks in
 * order, checks each checksum before it uses the content, and rebuilds objects by the reader of
 * their kind. References are recorded tags of objects that came earlier, so the order of records
 * matters. VekWrittenObjects and VekReadObjects carry these tags from one block to the next; a
 * failed read is undone as a whole.
 */
#include "VekContainerFormat.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>
#include <unordered_set>

#include "VekByteSink.h"
#include "VekClosure.h"
#include "VekCrc32c.h"
#include "VekCurve.h"
#include "VekDisplayTable.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryAttributes.h"
#include "VekGeometryContainer.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometrySource.h"
#include "VekGeometryWriter.h"
#include "VekOzmAttribute.h"
#include "VekOzmAttributeDef.h"
#include "VekOzmStream.h"
#include "VekReferenceVisitor.h"
#include "VekSurface.h"

namespace {

constexpr char kMagic[8] = {'V', 'E', 'K', 'G', 'E', 'O', 'M', 0x1a};
constexpr uint16_t kMajor = 1, kMinor = 0;
constexpr uint32_t kEmbedded = 1;
// 8 bytes of magic, 2 + 2 for the versions, 4 for the flags, 8 for the total length and 4 for the
// checksum make 28.
constexpr size_t kHeaderLength = 28;
// These numbers are stored in files, so an existing one must keep its meaning; a new kind needs a
// new number, which older readers pass over.
enum ChunkKind : uint32_t {
  kContainer = 1,
  kObjects = 2,
  kAttributes = 3,
  kRoots = 4,
  kDisplay = 5,
  kEnd = 0xFFFFFFFF
};
// In the mode of an object: it was removed, and exists only as long as other objects are built on it. The other bit:
// removed with mode 1.
constexpr uint8_t kPending = 0x80, kCascades = 0x40;
enum AttributeForm : uint8_t { kStreamed = 1, kLink = 2 };

// Collects the records of objects. It adds two checks to the plain byte sink: numbers must be
// finite, and a reference must lead to an object that has a recorded tag.
class ObjectSink final : public VekByteSink {
 public:
  ObjectSink(const VekTolerance& tolerance, const VekWrittenObjects& written)
      : VekByteSink(tolerance), written_(written) {}

  void Numbers(const double* values, int count, int dimension, Sense sense) override {
    Check(values, count);
    VekByteSink::Numbers(values, count, dimension, sense);
  }
  void Points(const double* xyz, int count) override {
    Check(xyz, 3 * count);
    VekByteSink::Points(xyz, count);
  }
  void Vectors(const double* xyz, int count, int dimension) override {
    Check(xyz, 3 * count);
    VekByteSink::Vectors(xyz, count, dimension);
  }
  // WriteObject must set this before the object writes itself, because the error text of Check
  // takes the type and tag from it.
  const VekGeometry* object = nullptr;  // that is being written

 private:
  // Data that could not be read again must not be written.
  void Check(const double* values, int count) const {
    if (std::all_of(values, values + count, [](double value) { return std::isfinite(value); })) return;
    VekGeometricObjectsInputError::Raise((std::string("The ") + object->IsA() + " with the tag " +
                                          std::to_string(object->GetPersistentTag()) +
                                          " holds a value that is not a number")
                                             .c_str());
  }
  // The closure puts an object behind those it refers to, and each gets its tag just before it is
  // written, so a proper reference is found here. A tag of 0 means that Write names an object
  // which VisitReferences did not report.
  uint32_t GetRecordTag(const VekGeometry* object) override {
    const uint32_t tag = written_.Find(object);
    if (tag == 0)
      VekGeometricObjectsInputError::Raise(
          (std::string("A ") + object->IsA() + " is written as a reference, but not told as one").c_str());
    return tag;
  }
  const VekWrittenObjects& written_;
};

// Appends one record: type, tag, mode, data version, byte length, then the data. The length is not
// known beforehand, so a zero holds its place until the object has written itself.
void WriteObject(const VekGeometry* object, uint32_t tag, bool isRemoved, ObjectSink& sink) {
  const VekGeometryKind* const kind = VekGeometryKind::Find(object->GetType());
  if (!kind) VekGeometricObjectsInputError::Raise((std::string(object->IsA()) + " has no form in files").c_str());
  sink.Put(static_cast<uint32_t>(kind->type));
  sink.Put(tag);
  // A removed object gets 0x80, or 0xC0 if its removal mode is not 0. The two bits share the byte
  // with the object's own mode, which must therefore stay below 0x40.
  const int removal = !isRemoved ? 0 : VekGeometryContainer::GetRemovalMode(object) ? kPending | kCascades : kPending;
  sink.Put(static_cast<uint8_t>(object->GetMode() | removal));
  sink.Put(static_cast<uint16_t>(kind->version));
  // An index and not a pointer, since the vector may move its bytes while it grows.
  const size_t place = sink.bytes.size();
  sink.Put(uint32_t{0});
  VekGeometryWriter out(sink);
  sink.object = object;
  object->Write(out);
  // Limits follow the object's own data. ReadObject takes them in the same order, after the object
  // has been made.
  if (object->IsATypeOf(VekCurve::kType))
    out.Limits(static_cast<const VekCurve*>(object)->GetStoredLimits());
  else if (object->IsATypeOf(VekSurface::kType))
    out.Limits(static_cast<const VekSurface*>(object)->GetLimits());
  // Only the data behind the length field count. In a first record the field lies at 11; with 24
  // bytes of data the sink holds 39, and 39 - 11 - 4 = 24.
  const uint64_t length = sink.bytes.size() - place - sizeof(uint32_t);
  if (length > UINT32_MAX) VekGeometricObjectsInputError::Raise("An object is too large for a file");
  const uint32_t stored = static_cast<uint32_t>(length);
  std::memcpy(sink.bytes.data() + place, &stored, sizeof stored);
}

// Appends values as they lie in memory, without padding. The type of the argument decides how many
// bytes are stored, so callers cast to a type of fixed width.
class BlockWriter {
 public:
  std::vector<uint8_t> bytes;
  void Put(const void* data, size_t length) {
    const uint8_t* const start = static_cast<const uint8_t*>(data);
    bytes.insert(bytes.end(), start, start + length);
  }
  template <class T>
  void Put(T value) {
    Put(&value, sizeof value);
  }
  // Writes 16 bytes of head, the payload and a checksum over both, so an empty payload still takes
  // 20 bytes. The count of chunks goes into the end chunk.
  void Chunk(uint32_t kind, const std::vector<uint8_t>& payload) {
    const size_t start = bytes.size();
    Put(kind);
    Put(uint32_t{1});
    Put(static_cast<uint64_t>(payload.size()));
    Put(payload.data(), payload.size());
    // The sum is computed before Put appends it, so it covers everything from the kind to the last
    // byte of the payload.
    Put(VekCrc32c(bytes.data() + start, bytes.size() - start));
    ++chunks_;
  }
  uint32_t GetChunks() const { return chunks_; }

 private:
  uint32_t chunks_ = 0;
};

// Writes one entry for each attribute that can be restored, and leaves out the others without an
// error. It needs the tags of all objects of the block, so it runs after the objects are written.
std::vector<uint8_t> WriteAttributes(const std::vector<const VekGeometry*>& objects, const VekWrittenObjects& written) {
  BlockWriter out;
  for (const VekGeometry* const object : objects) {
    const VekGeometryAttributes* const attributes = VekGeometryContainer::AttributesOf(object);
    if (!attributes) continue;
    for (const VekGeometryAttributes::Entry& entry : attributes->entries) {
      // Called only when it is certain that the entry will be written; an entry that is left out
      // must not leave half a head behind.
      const auto putHead = [&](AttributeForm form) {
        out.Put(written.Find(object));
        out.Put(static_cast<int32_t>(entry.key));
        out.Put(static_cast<int32_t>(entry.kind));
        out.Put(static_cast<uint8_t>(form));
      };
      // An entry without an attribute object is a link to other geometry. If the linked object has
      // no recorded tag, the link is dropped, because ReadAttribute rejects one that leads
      // nowhere.
      if (!entry.attribute) {
        const VekGeometry* const linked = object->GetLinkedObject(entry.key, entry.kind);
        const uint32_t tag = linked ? written.Find(linked) : 0;
        if (tag == 0) continue;
        putHead(kLink);
        out.Put(tag);
        continue;
      }
      const VekOzmAttributeDef* const definition = entry.attribute->GetAttributeDef();
      VekOzmStream stream;
      // An attribute without a definition, or one that declines to stream itself, is left out.
      if (!definition || !entry.attribute->Stream(stream)) continue;
      putHead(kStreamed);
      // The name of the definition is what the reader looks up to create an attribute of the right
      // class, so it is stored with its length before the content.
      const std::string name = definition->GetName();
      out.Put(static_cast<uint32_t>(name.size()));
      out.Put(name.data(), name.size());
      std::vector<uint8_t> data(stream.GetLength());
      stream.GetMemoryCopy(data.data(), data.size());
      out.Put(static_cast<uint32_t>(data.size()));
      out.Put(data.data(), data.size());
    }
  }
  return std::move(out.bytes);
}

}  // namespace

// Returns 0 for an unknown object. This is free to mean absence, because Add replaces an own tag
// of 0.
uint32_t VekWrittenObjects::Find(const VekGeometry* object) const {
  const auto found = tags_.find({VekGeometryContainer::Holding(object), object->GetPersistentTag()});
  return found == tags_.end() ? 0 : found->second;
}

// Tags are unique only within a container, so two objects may bring the same one. With 5 and 9
// taken, a second object with tag 5 is recorded as 10, one above the highest; the map is ordered,
// so its last key is the highest.
uint32_t VekWrittenObjects::Add(const VekGeometry* object) {
  uint32_t tag = object->GetPersistentTag();
  if (tag == 0 || taken_.count(tag)) tag = taken_.empty() ? 1 : taken_.rbegin()->first + 1;
  taken_[tag] = true;
  // The key holds the object's own tag, the value the recorded one; the two differ after a
  // collision.
  tags_[{VekGeometryContainer::Holding(object), object->GetPersistentTag()}] = tag;
  return tag;
}

// Frees the recorded tag as well. An object that was never added is ignored, so a list that was
// only partly written can be passed in whole.
void VekWrittenObjects::Forget(const VekGeometry* object) {
  const auto found = tags_.find({VekGeometryContainer::Holding(object), object->GetPersistentTag()});
  if (found == tags_.end()) return;
  taken_.erase(found->second);
  tags_.erase(found);
}

// Builds the block in one pass and puts the header over its reserved start at the end. Without a
// container there are no object chunks, and the roots can only name objects of earlier blocks;
// others are stored as 0.
std::vector<uint8_t> VekWriteBlock(const std::vector<const VekGeometry*>& roots, VekGeometryContainer* container,
                                   VekWrittenObjects& written, bool embedded) {
  if (container && !container->IsOpen()) VekGeometryContainer::FailOnClosed();
  for (const VekGeometry* const root : roots)
    if (root && !VekGeometryContainer::Holding(root))
      VekGeometricObjectsInputError::Raise("Only an object of an open container can be written");
  // Leaving out a written object also leaves out everything below it, which an earlier block
  // already had to contain.
  const std::vector<const VekGeometry*> objects =
      VekCollectClosure(roots, [&](const VekGeometry* object, bool) { return written.Find(object) != 0; });

  VekGeometryContainer::RequireLevels(objects);  // changes in place can join two chains; none could be read again

  BlockWriter out;
  // Keeps room for the header, which needs the final length.
  out.bytes.resize(kHeaderLength);
  if (container) {
    const VekRootSharedDataOzm& shared = container->GetShared();
    ObjectSink sink(shared.GetToleranceObject(), written);
    uint32_t next = 1;
    const std::unordered_set<const VekGeometry*> asked(roots.begin(), roots.end());
    try {
      for (const VekGeometry* const object : objects) {
        // The tag must exist before the record is written, and later objects find it when they
        // refer to this one.
        const uint32_t tag = written.Add(object);
        next = std::max(next, tag + 1);
        // In a stream, an object that others are built on may become a root later; a file has all roots at once.
        WriteObject(object, tag, !embedded && VekGeometryContainer::IsPending(object) && !asked.count(object), sink);
      }
    } catch (...) {
      // None of these objects was recorded before this block, since the closure left such ones
      // out. Forgetting them all therefore takes back only what this loop added.
      for (const VekGeometry* const object : objects) written.Forget(object);
      throw;
    }
    // Filled after the objects, because the next free tag is known only then, but placed before
    // them, because the reader needs a container to make objects in.
    BlockWriter head;
    head.Put(shared.GetScale());
    head.Put(shared.GetResolution());
    head.Put(static_cast<int32_t>(shared.IsC1Modeler()));
    // A stream tells one more than the highest tag recorded in this block, a file the next tag of
    // the container itself.
    head.Put(embedded ? next : container->GetIndex().GetNextTag());
    head.Put(static_cast<int32_t>(VekGeometryContainer::kBuildVersion));
    out.Chunk(kContainer, head.bytes);
    out.Chunk(kObjects, sink.bytes);
    if (const std::vector<uint8_t> attributes = WriteAttributes(objects, written); !attributes.empty())
      out.Chunk(kAttributes, attributes);
  }
  BlockWriter list;
  // Null roots are kept as 0, so that the list read back has the same length and positions.
  for (const VekGeometry* const root : roots) list.Put(root ? written.Find(root) : uint32_t{0});
  out.Chunk(kRoots, list.bytes);
  if (!embedded && container)
    if (const std::vector<uint8_t> display = VekWriteColours(container->GetDisplay(false), objects); !display.empty())
      out.Chunk(kDisplay, display);
  BlockWriter end;
  // The end chunk counts itself: after container, objects and roots it holds 4. The reader has
  // then passed 3 chunks and expects 3 + 1.
  end.Put(out.GetChunks() + 1);
  out.Chunk(kEnd, end.bytes);

  BlockWriter header;
  header.Put(kMagic, sizeof kMagic);
  header.Put(kMajor);
  header.Put(kMinor);
  header.Put(embedded ? kEmbedded : uint32_t{0});
  // The total includes the 28 bytes of the header, which are already reserved in `out`.
  header.Put(static_cast<uint64_t>(out.bytes.size()));
  // Covers the 24 bytes put so far, not the checksum itself.
  header.Put(VekCrc32c(header.bytes.data(), header.bytes.size()));
  std::memcpy(out.bytes.data(), header.bytes.data(), kHeaderLength);
  return std::move(out.bytes);
}

namespace {

// A stretch of bytes read from its start. Every step is checked; the error contains the place in the whole block.
class Span {
 public:
  Span(const uint8_t* data, size_t length, size_t offset) : data_(data), length_(length), offset_(offset) {}
  [[noreturn]] void Fail(const char* reason) const {
    VekGeometricObjectsInputError::Raise(("Byte " + std::to_string(offset_ + position_) + ": " + reason).c_str());
  }
  const uint8_t* Take(uint64_t length) {
    // Compared with what is left, not added to the position: a damaged 64-bit length could make
    // such a sum wrap around and pass.
    if (length > length_ - position_) Fail("the data end too early");
    const uint8_t* const start = data_ + position_;
    position_ += static_cast<size_t>(length);
    return start;
  }
  template <class T>
  T Get() {
    T value;
    // Copied, because values in the block are not aligned.
    std::memcpy(&value, Take(sizeof value), sizeof value);
    return value;
  }
  // Splits off the next bytes and moves past them. The part knows its place in the whole block:
  // behind the header at 28 and a chunk head of 16 bytes, the first payload starts at 44.
  Span Part(uint64_t length) {
    const size_t offset = offset_ + position_;
    const uint8_t* const start = Take(length);
    return Span(start, static_cast<size_t>(length), offset);
  }
  size_t GetLeft() const { return length_ - position_; }
  size_t GetOffset() const { return offset_ + position_; }
  const uint8_t* Here() const { return data_ + position_; }

 private:
  const uint8_t* data_;
  size_t length_, position_ = 0, offset_;
};

// Reads one block. As a source it lends the bytes of one record at a time to a VekGeometryReader,
// and it remembers what it made so that Undo can take it back.
class BlockReader final : public VekGeometrySource {
 public:
  explicit BlockReader(VekReadObjects& read) : read_(read) {}

  // Checks the header, then reads chunk by chunk up to the end chunk. Data without an end chunk
  // run into the length check of Span and fail there.
  std::vector<VekGeometry*> Run(const uint8_t* bytes, size_t size) {
    Span span(bytes, size, 0);
    const uint8_t* const start = span.Here();
    if (size < kHeaderLength || std::memcmp(span.Take(sizeof kMagic), kMagic, sizeof kMagic) != 0)
      span.Fail("this is no geometry file");
    const uint16_t major = span.Get<uint16_t>();
    span.Get<uint16_t>();  // minor: only adds
    span.Get<uint32_t>();
    const uint64_t total = span.Get<uint64_t>();
    // Tested before the version and the length, so that a damaged header is not reported as a
    // newer system or a wrong length.
    if (span.Get<uint32_t>() != VekCrc32c(start, kHeaderLength - sizeof(uint32_t))) span.Fail("the header is damaged");
    if (major != kMajor) span.Fail("the file was written by a newer system");
    if (total != size) span.Fail("the file has another length than it tells");

    uint32_t chunks = 0;
    for (bool ended = false; !ended; ++chunks) {
      const uint8_t* const chunk = span.Here();
      const uint32_t kind = span.Get<uint32_t>();
      span.Get<uint32_t>();
      const uint64_t payload = span.Get<uint64_t>();
      Span inside = span.Part(payload);
      // Taken before the stored checksum is read: head and payload, 16 bytes more than the payload
      // alone.
      const size_t checked = static_cast<size_t>(span.Here() - chunk);
      if (span.Get<uint32_t>() != VekCrc32c(chunk, checked)) inside.Fail("a chunk is damaged");
      ended = kind == kEnd;
      ReadChunk(kind, inside, chunks);
    }
    if (span.GetLeft() > 0) span.Fail("there are data behind the end");
    if (!hasRoots_) span.Fail("the list of roots is missing");
    for (const auto& [object, mode] : removed_)
      if (std::find(roots_.begin(), roots_.end(), object) != roots_.end()) span.Fail("a root was removed");
    // Removal waits until all chunks are read, because Find no longer returns a removed object and
    // later records may refer to it.
    for (const auto& [object, mode] : removed_) read_.container->Remove(object, mode);
    return std::move(roots_);
  }

  // Takes back what was made of a block that cannot be read on.
  void Undo() {
    DropUnfinished();
    // A container opened by this run holds nothing older, so closing it is enough. The map must be
    // emptied with it, as its pointers lead into that container.
    if (opened_) {
      read_.container->Close();
      read_.container = nullptr;
      read_.objects.clear();
      return;
    }
    // Backwards, because later objects may be built on earlier ones. Objects of former blocks
    // stay.
    for (size_t i = made_.size(); i-- > 0;) {
      read_.objects.erase(made_[i].first);
      read_.container->Remove(made_[i].second, 0);
    }
  }

  // Also finds objects of earlier blocks, since the map lives longer than this reader.
  VekGeometry* Find(uint32_t recordedTag) override {
    const auto found = read_.objects.find(recordedTag);
    if (found == read_.objects.end() || found->second->GetState() != 0) return nullptr;  // removed meanwhile
    return found->second;
  }

  // The place in the whole block: start of the current record plus what has been read of it.
  size_t GetPlace() const { return offset + position; }

 private:
  // `former` is the number of chunks before this one. A kind that is not listed falls through and
  // is skipped, as its bytes were already split off.
  void ReadChunk(uint32_t kind, Span& in, uint32_t former) {
    if (kind == kContainer) {
      ReadContainer(in);
    } else if (kind == kObjects) {
      if (!read_.container) in.Fail("objects come before their container");
      while (in.GetLeft() > 0) ReadObject(in);
    } else if (kind == kAttributes) {
      while (in.GetLeft() > 0) ReadAttribute(in);
    } else if (kind == kRoots) {
      if (in.GetLeft() % sizeof(uint32_t) != 0 || hasRoots_) in.Fail("the list of roots is damaged");
      hasRoots_ = true;
      while (in.GetLeft() > 0) {
        const uint32_t rootTag = in.Get<uint32_t>();
        VekGeometry* const root = rootTag ? Find(rootTag) : nullptr;
        if (rootTag && !root) in.Fail("a root is missing");
        roots_.push_back(root);
      }
    } else if (kind == kDisplay) {
      if (read_.container)
        VekReadColours(read_.container, in.Here(), in.GetLeft(), [this](uint32_t asked) { return Find(asked); });
    } else if (kind == kEnd) {
      if (in.Get<uint32_t>() != former + 1) in.Fail("chunks are missing");
    }
  }

  void ReadContainer(Span& in) {
    VekGeometryContainer::Options options;
    options.scale = in.Get<double>();
    options.resolution = in.Get<double>();
    options.c1Modeler = in.Get<int32_t>() != 0;
    const uint32_t next = in.Get<uint32_t>();
    options.buildVersion = in.Get<int32_t>();
    // Scales of models lie far inside: products of lengths must not leave the range of numbers.
    const auto sound = [](double value) { return value > 1e-12 && value < 1e12; };
    if (!sound(options.scale) || !sound(options.resolution) || options.buildVersion < 1)
      in.Fail("the container's scale is damaged");
    // With a container from an earlier block, the stored options are checked but not applied.
    if (!read_.container) {
      read_.container = VekGeometryContainer::Open(options);
      opened_ = true;
    }
    // Objects that others make while they are read must not take the tag of a later one.
    if (read_.keepTags) read_.container->GetIndex().Reserve(next);
  }

  // Takes one record, makes the object by the reader of its kind, hands it to the container and
  // then restores its limits. The records it refers to must have been read before.
  void ReadObject(Span& in) {
    const uint32_t type = in.Get<uint32_t>();
    const uint32_t recorded = in.Get<uint32_t>();
    // A stored 0xC1 gives mode 1 with both removal bits set.
    const uint8_t stored = in.Get<uint8_t>(), mode = stored & ~(kPending | kCascades);
    const uint16_t dataVersion = in.Get<uint16_t>();
    const uint32_t size = in.Get<uint32_t>();
    tag = recorded;
    // Split off at its full length before anything else, so that the next record starts at the
    // right place even if this one is skipped or has more data at its end.
    Span record = in.Part(size);
    if (recorded == 0 || madeTags_.count(recorded)) record.Fail("a tag occurs twice");
    if (Find(recorded)) return;  // written again by a later block that does not rely on the earlier one
    if (mode != VekOzmImplicit && mode != VekOzmExplicit) record.Fail("the mode of an object is damaged");
    const VekGeometryKind* const kind = VekGeometryKind::Find(type);
    if (!kind) return;  // of a newer system: missed only when something refers to it
    // From here the inherited source fields describe this record only; the reader created below
    // draws on them.
    data = record.Here();
    length = size;
    position = 0;
    offset = record.GetOffset();
    version = dataVersion;
    factory = read_.container->GetFace(mode);
    VekGeometryReader reader(*this);
    VekGeometry* const object = kind->read(reader);
    // A replay may have made an object of its own between two blocks: then the recorded tag is taken.
    const uint32_t kept = read_.keepTags && !read_.container->GetIndex().Find(recorded) ? recorded : 0;
    unfinished.clear();
    read_.container->Adopt(object, mode, kept);
    // The order of making, which Undo follows backwards.
    made_.emplace_back(recorded, object);
    madeTags_.insert(recorded);
    // 0x80 alone asks for removal with mode 0, 0xC0 with mode 1. Run carries it out at the end.
    if (stored & kPending) removed_.emplace_back(object, stored & kCascades ? 1 : 0);
    read_.objects[recorded] = object;
    if (object->IsATypeOf(VekCurve::kType)) {
      VekCurve* const curve = static_cast<VekCurve*>(object);
      // Empty limits mean that none were stored, and the curve keeps those it was made with.
      if (const VekCrvLimits limits = reader.Limits(curve); !limits.IsEmpty()) {
        reader.Require(limits.GetLow() <= limits.GetHigh(), "limits run backwards");
        curve->RestoreLimits(limits);
      }
    } else if (object->IsATypeOf(VekSurface::kType)) {
      VekSurface* const surface = static_cast<VekSurface*>(object);
      if (const VekSurLimits limits = reader.Limits(surface); !limits.IsEmpty()) surface->RestoreLimits(limits);
    }
  }

  // Reads one entry in the order of WriteAttributes. Links and streamed attributes share the head
  // and differ from the form byte on.
  void ReadAttribute(Span& in) {
    VekGeometry* const object = Find(in.Get<uint32_t>());
    const int32_t key = in.Get<int32_t>(), kind = in.Get<int32_t>();
    const uint8_t form = in.Get<uint8_t>();
    if (!object) in.Fail("an attribute belongs to no object");
    if (form == kLink) {
      VekGeometry* const linked = Find(in.Get<uint32_t>());
      if (!linked) in.Fail("a link leads to no object");
      object->SetAttribute(linked, key, kind);
      return;
    }
    if (form != kStreamed) in.Fail("an attribute is damaged");
    const uint32_t nameLength = in.Get<uint32_t>();
    const char* const nameStart = reinterpret_cast<const char*>(in.Take(nameLength));
    const std::string name(nameStart, nameLength);
    const uint32_t size = in.Get<uint32_t>();
    // Name and content are taken before the definition is looked up, so an unknown attribute can
    // be skipped and the next entry still starts right.
    const uint8_t* const content = in.Take(size);
    const VekOzmAttributeDef* const definition = VekOzmAttribute::Find(name.c_str());
    std::unique_ptr<VekOzmAttribute> attribute(definition ? VekOzmAttribute::Create(definition) : nullptr);
    if (!attribute) return;  // of a library that is not there
    VekOzmStream stream(content, size);
    // Ownership passes on only if the content was understood; otherwise the pointer deletes the
    // attribute.
    if (attribute->UnStream(stream)) object->SetAttribute(attribute.release(), key, kind);
  }

  VekReadObjects& read_;
  // `opened_` tells Undo whether it may close the container or must remove single objects.
  bool opened_ = false, hasRoots_ = false;
  std::vector<std::pair<uint32_t, VekGeometry*>> made_;
  // Only tags of this block: a repetition here is an error, while a tag known from an earlier
  // block is skipped.
  std::unordered_set<uint32_t> madeTags_;
  std::vector<std::pair<VekGeometry*, int>> removed_;
  std::vector<VekGeometry*> roots_;
};

}  // namespace

// Whatever is thrown, the reader first undoes its work. Input errors pass unchanged because they
// already name the place; other errors of the platform are turned into input errors with byte and
// tag.
std::vector<VekGeometry*> VekReadBlock(const uint8_t* data, size_t length, VekReadObjects& read) {
  if (read.container && !read.container->IsOpen()) {  // closed by somebody since the last block
    read.container = nullptr;
    read.objects.clear();
  }
  BlockReader reader(read);
  try {
    return reader.Run(data, length);
  } catch (const VekGeometricObjectsInputError::ThrowSmartPtr&) {
    reader.Undo();
    throw;
  } catch (const VekError::ThrowSmartPtr& error) {  // of a constructor that refused what it was given
    reader.Undo();
    // Errors of this sort must reach the caller as they are, not as a fault of the data.
    if (VekEndsTheRun(error.Get())) throw;
    const std::string text = "Byte " + std::to_string(reader.GetPlace()) + ", object " + std::to_string(reader.tag) +
                             ": " + error->GetMessageText().ConvertToChar();
    VekGeometricObjectsInputError::Raise(text.c_str());
  } catch (...) {
    reader.Undo();
    throw;
  }
}
