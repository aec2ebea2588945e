/*
 * Turns numbers, geometry, texts and nested groups into one block of memory and back. Writing
 * appends items to written_, and GetMemoryCopy sets the head with length and checksum before them.
 * The first read checks the head; after that NeedRun decodes one item header at a time and keeps
 * the current run in runKind_, runLabel_ and runLeft_, so several calls may share a run. groups_
 * is a stack used in both directions: its top holds the labels of the innermost group, and its
 * first entry stands for the whole block.
 */
#include "VekMathStream.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>
#include <memory>
#include <utility>

#include "VekMathBox.h"
#include "VekMathInputError.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekMathVector2D.h"
#include "VekSoftwareConfiguration.h"

// A block: 8 bytes that name the form, the length and the checksum of what follows, then items. An item is its kind,
// the number of its label (0 none; a new one is followed by its text), a count and that many values. A group is an item
// with a version, the length of its content and the content; it numbers its labels anew, so that it can be skipped.
// Numbers without a fixed size take 7 bits a byte. Everything is little-endian.
static_assert(std::endian::native == std::endian::little);

// The numbers are stored in the block and index kKinds, so both lists must keep the same order.
// NeedRun also relies on it: kinds up to Boolean are interchangeable integers, and those before
// String may not be empty.
enum class VekMathStream::Kind : unsigned char {
  Long = 1,
  Short,
  UChar,
  Boolean,
  Double,
  Float,
  Point,
  Vector,
  Vector2D,
  Box,
  String,
  Bytes,
  Group
};

namespace {

// A box takes one byte for its empty flag and six doubles, 49 in all. Texts, bytes and groups
// count as 1 a value, which NeedRun uses as divisor.
constexpr struct {
  const char* name;
  size_t size;  // of one value in the block
} kKinds[] = {{"", 0},         {"an integer", 4}, {"a short integer", 2}, {"a byte", 1},    {"a boolean", 1},
              {"a double", 8}, {"a float", 4},    {"a point", 24},        {"a vector", 24}, {"a 2D vector", 16},
              {"a box", 49},   {"a text", 1},     {"bytes", 1},           {"a group", 1}};

constexpr unsigned char kForm[8] = {'V', 'K', 'S', '1', 0x0d, 0x0a, 0x1a, 0};
// Form, content length and checksum take 8 bytes each, so the first item starts at byte 24.
constexpr size_t kHead = sizeof kForm + 16;

// Every step is reversible, so two blocks that differ in one word never share their sum.
uint64_t Checksum(const unsigned char* data, size_t length) {
  // The length goes into the start value because the last word is filled up with zeros: without
  // it, three bytes and the same three followed by a zero would give one sum.
  uint64_t sum = 0x9E3779B97F4A7C15ull ^ length;
  const auto add = [&sum](uint64_t word) { sum = std::rotl((sum ^ word) * 0xD6E8FEB86659FD93ull, 32); };
  size_t i = 0;
  uint64_t word;
  for (; i + sizeof word <= length; i += sizeof word) {
    std::memcpy(&word, data + i, sizeof word);
    add(word);
  }
  word = 0;
  // Of 11 bytes, the loop takes 8 and this copies the other 3; the upper five bytes of the word
  // stay zero.
  if (i < length) std::memcpy(&word, data + i, length - i);
  add(word);
  return sum ^ sum >> 32;
}

// How values that are no plain numbers stand in the block.
void Pack(const VekMathBox& box, unsigned char* out) {
  double six[6] = {};
  // An empty box is stored as its flag and six zeros, which keeps the size fixed and the bytes,
  // and so the checksum, reproducible.
  if (!box.IsEmpty()) box.GetLimits(six);
  out[0] = box.IsEmpty() ? 1 : 0;
  std::memcpy(out + 1, six, sizeof six);
}
void Unpack(VekMathBox& box, const unsigned char* in) {
  double six[6];
  std::memcpy(six, in + 1, sizeof six);
  if (in[0])
    box.SetEmpty();
  else
    box.SetExtremities(six[0], six[1], six[2], six[3], six[4], six[5]);
}
// Boxes never get here, as the overload for them is preferred to a template. A 2D vector fills and
// stores just the first two coordinates.
template <class T>
void Pack(const T& value, unsigned char* out) {
  double coordinates[3];
  value.GetCoord(coordinates);
  std::memcpy(out, coordinates, std::is_same_v<T, VekMathVector2D> ? 16 : 24);
}
template <class T>
void Unpack(T& value, const unsigned char* in) {
  double coordinates[3];
  std::memcpy(coordinates, in, std::is_same_v<T, VekMathVector2D> ? 16 : 24);
  value.SetCoord(coordinates);
}

}  // namespace

// The entry for the whole block exists from the start, so groups_.back() is valid outside a group
// too.
VekMathStream::VekMathStream() : groups_(1) {}
VekMathStream::VekMathStream(int) : VekMathStream() {}
// The bytes are not copied and must outlive the stream. Null data counts as length 0, which the
// first read then rejects.
VekMathStream::VekMathStream(const void* data, size_t length)
    : reading_(true), data_(static_cast<const unsigned char*>(data)), length_(data ? length : 0), groups_(1) {
  groups_[0].end = length_;
}
VekMathStream::~VekMathStream() = default;

// Must not return: TakeNumber ends in this call without a value, and the checks elsewhere rely on
// it to stop the work.
void VekMathStream::Fail(const char* expected, const char* found) const {
  auto* error = new VekMathInputError(0x20021u);
  error->SetParameters(2, expected, found);
  error->Throw(__FILE__, __LINE__);
}

// Writing.

void VekMathStream::Put(const void* data, size_t length) {
  const auto* bytes = static_cast<const unsigned char*>(data);
  written_.insert(written_.end(), bytes, bytes + length);
}

// The low seven bits go first, and a set top bit says that more follow: 300 becomes the bytes AC
// 02, which TakeNumber reads as 44 + 2 * 128.
void VekMathStream::PutNumber(uint64_t value) {
  for (; value >= 0x80; value >>= 7) written_.push_back(static_cast<unsigned char>(value | 0x80));
  written_.push_back(static_cast<unsigned char>(value));
}

// Writes the header alone; the caller must append exactly the announced number of values right
// after it, or the reader takes value bytes for the next header.
void VekMathStream::BeginRun(Kind kind, size_t count, const char* label) {
  if (reading_) Fail("a stream for writing", "one for reading");
  written_.push_back(static_cast<unsigned char>(kind));
  auto& labels = groups_.back().written;
  if (!label || !*label) {
    PutNumber(0);
  } else if (const auto known = labels.find(std::string_view(label)); known != labels.end()) {
    PutNumber(known->second);
  } else {
    // Numbers start at 1 because 0 means no label. A new label gets the size plus one, taken
    // before the insertion; the reader knows a new label by the same sum.
    const size_t number = labels.size() + 1, length = std::strlen(label);
    labels.emplace(label, number);
    PutNumber(number);
    PutNumber(length);
    Put(label, length);
  }
  PutNumber(count);
}

template <class T>
void VekMathStream::WriteValues(Kind kind, const T* values, int count, const char* label) {
  // Nothing at all is written for no values, to match the readers, which touch nothing when asked
  // for none.
  if (count <= 0) return;
  BeginRun(kind, static_cast<size_t>(count), label);
  Put(values, sizeof(T) * static_cast<size_t>(count));
}

template <class T>
void VekMathStream::WriteTuples(Kind kind, const T* values, int count, const char* label) {
  if (count <= 0) return;
  BeginRun(kind, static_cast<size_t>(count), label);
  const size_t size = kKinds[static_cast<int>(kind)].size, start = written_.size();
  // The address is taken from written_ after this call, as growing may move the buffer.
  written_.resize(start + size * static_cast<size_t>(count));
  for (int i = 0; i < count; ++i) Pack(values[i], written_.data() + start + size * static_cast<size_t>(i));
}

// Reading.

void VekMathStream::CheckBlock() {
  if (!reading_) Fail("a stream for reading", "one for writing");
  uint64_t content = 0, sum = 0;
  // The length is tested first, so that the comparison and the two copies below stay inside the
  // data.
  if (length_ < kHead || std::memcmp(data_, kForm, sizeof kForm) != 0) Fail("the head of a stream", "other bytes");
  std::memcpy(&content, data_ + sizeof kForm, sizeof content);
  std::memcpy(&sum, data_ + sizeof kForm + sizeof content, sizeof sum);
  // The length must match exactly, so a block with bytes added behind it fails just as a shortened
  // one does.
  if (content != length_ - kHead || sum != Checksum(data_ + kHead, length_ - kHead))
    Fail("a complete stream", "a damaged one");
  position_ = kHead;
  checked_ = true;
}

// The result points into the block and may have any alignment, hence the copies by memcpy in the
// callers. The limit is the end of the innermost group, not of the block.
const unsigned char* VekMathStream::Take(size_t length) {
  if (length > GetRemaining()) Fail("more values", "the end");
  const unsigned char* bytes = data_ + position_;
  position_ += length;
  return bytes;
}

uint64_t VekMathStream::TakeNumber() {
  uint64_t value = 0;
  // At most ten bytes are read, with shifts from 0 to 63.
  for (int shift = 0; shift < 64; shift += 7) {
    const unsigned char byte = *Take(1);
    value |= static_cast<uint64_t>(byte & 0x7F) << shift;
    if (byte < 0x80) return value;
  }
  Fail("a number", "an endless one");
}

// Makes sure that values are at hand, and that they are of this kind. Integers and booleans count as one kind.
void VekMathStream::NeedRun(Kind kind) {
  if (!checked_) CheckBlock();
  const char* const expected = kKinds[static_cast<int>(kind)].name;
  // A new header is decoded only when the last run is used up; otherwise the call goes on within
  // that run.
  if (runLeft_ == 0) {
    if (GetRemaining() == 0) Fail(expected, "the end");
    const unsigned char code = *Take(1);
    if (code == 0 || code > static_cast<unsigned char>(Kind::Group)) Fail(expected, "an unknown kind of value");
    auto& labels = groups_.back().read;
    const uint64_t label = TakeNumber();
    // With three labels known, 1 to 3 refer back, 4 introduces a new one and 5 is an error.
    if (label > labels.size() + 1) Fail(expected, "an unknown label");
    if (label == labels.size() + 1) {
      const uint64_t length = TakeNumber();
      labels.emplace_back(reinterpret_cast<const char*>(Take(length)), length);
    }
    const uint64_t count = TakeNumber();
    // Dividing avoids a product that could overflow: with 100 bytes left, 12 doubles pass and 13
    // do not.
    if (count > GetRemaining() / kKinds[code].size) Fail(expected, "more values than the stream can hold");
    // ReadIntegers looks at its byte without testing how many values it got, so a run of numbers
    // must hold at least one.
    if (count == 0 && code < static_cast<unsigned char>(Kind::String)) Fail(expected, "no values");
    runKind_ = static_cast<Kind>(code);
    runLabel_ = label == 0 ? std::string_view() : labels[label - 1];
    runLeft_ = count;
  }
  if (runKind_ == kind || (runKind_ <= Kind::Boolean && kind <= Kind::Boolean)) return;
  std::string found = kKinds[static_cast<int>(runKind_)].name;
  if (!runLabel_.empty()) found.append(" labelled \"").append(runLabel_).append("\"");
  Fail(expected, found.c_str());
}

// Hands out as many values of the current run as are wanted and there.
const unsigned char* VekMathStream::TakeValues(Kind kind, size_t most, size_t& taken) {
  NeedRun(kind);
  taken = std::min(most, runLeft_);
  runLeft_ -= taken;
  // The size is that of the stored kind, not of the wanted one: ReadLong on a run of short
  // integers advances by 2 bytes a value.
  return Take(taken * kKinds[static_cast<int>(runKind_)].size);
}

template <class T>
void VekMathStream::ReadValues(Kind kind, T* values, int count) {
  // A request may span runs: 5 doubles can come as 3 from one run and 2 from the next. A run that
  // is longer than the request keeps its rest for the next call.
  for (size_t left = count > 0 ? static_cast<size_t>(count) : 0, taken; left > 0; left -= taken, values += taken) {
    const unsigned char* bytes = TakeValues(kind, left, taken);
    std::memcpy(values, bytes, taken * sizeof(T));
  }
}

template <class T>
void VekMathStream::ReadTuples(Kind kind, T* values, int count) {
  const size_t size = kKinds[static_cast<int>(kind)].size;
  for (size_t left = count > 0 ? static_cast<size_t>(count) : 0, taken; left > 0; left -= taken, values += taken) {
    const unsigned char* bytes = TakeValues(kind, left, taken);
    for (size_t i = 0; i < taken; ++i) Unpack(values[i], bytes + i * size);
  }
}

template <class T>
void VekMathStream::ReadIntegers(Kind kind, T* values, int count) {
  // Values are taken singly because the next one may lie in a run of another integer kind, with
  // another width.
  for (int i = 0; i < count; ++i) {
    size_t taken;
    const unsigned char* bytes = TakeValues(kind, 1, taken);
    int wide = *bytes;
    if (runKind_ == Kind::Long) {
      std::memcpy(&wide, bytes, sizeof wide);
    } else if (runKind_ == Kind::Short) {
      short narrow;
      std::memcpy(&narrow, bytes, sizeof narrow);
      wide = narrow;
    }
    // The stored kind may be wider than the wanted one: an integer 200 can be read as a byte, 300
    // or -1 fails instead of being cut off.
    if (wide < std::numeric_limits<T>::min() || wide > std::numeric_limits<T>::max())
      Fail(kKinds[static_cast<int>(kind)].name, "a larger number");
    values[i] = static_cast<T>(wide);
  }
}

// The kinds.

void VekMathStream::WriteLong(const int* v, int n, const char* label) { WriteValues(Kind::Long, v, n, label); }
void VekMathStream::WriteShort(const short* v, int n, const char* label) { WriteValues(Kind::Short, v, n, label); }
void VekMathStream::WriteUChar(const uchar* v, int n, const char* label) { WriteValues(Kind::UChar, v, n, label); }
void VekMathStream::WriteBoolean(const uchar* v, int n, const char* label) { WriteValues(Kind::Boolean, v, n, label); }
void VekMathStream::WriteDouble(const double* v, int n, const char* label) { WriteValues(Kind::Double, v, n, label); }
void VekMathStream::WriteFloat(const float* v, int n, const char* label) { WriteValues(Kind::Float, v, n, label); }
void VekMathStream::WritePoint(const VekMathPoint* v, int n, const char* label) {
  WriteTuples(Kind::Point, v, n, label);
}
void VekMathStream::WriteVector(const VekMathVector* v, int n, const char* label) {
  WriteTuples(Kind::Vector, v, n, label);
}
void VekMathStream::WriteVector2D(const VekMathVector2D* v, int n, const char* label) {
  WriteTuples(Kind::Vector2D, v, n, label);
}
void VekMathStream::WriteBox(const VekMathBox* v, int n, const char* label) { WriteTuples(Kind::Box, v, n, label); }

// The labels given to these readers are ignored. Values are matched by order and kind, and the
// stored label serves just to describe a mismatch.
void VekMathStream::ReadLong(int* v, int n, const char*) { ReadIntegers(Kind::Long, v, n); }
void VekMathStream::ReadShort(short* v, int n, const char*) { ReadIntegers(Kind::Short, v, n); }
void VekMathStream::ReadUChar(uchar* v, int n, const char*) { ReadIntegers(Kind::UChar, v, n); }
void VekMathStream::ReadBoolean(uchar* v, int n, const char*) { ReadIntegers(Kind::Boolean, v, n); }
void VekMathStream::ReadDouble(double* v, int n, const char*) { ReadValues(Kind::Double, v, n); }
void VekMathStream::ReadFloat(float* v, int n, const char*) { ReadValues(Kind::Float, v, n); }
void VekMathStream::ReadPoint(VekMathPoint* v, int n, const char*) { ReadTuples(Kind::Point, v, n); }
void VekMathStream::ReadVector(VekMathVector* v, int n, const char*) { ReadTuples(Kind::Vector, v, n); }
void VekMathStream::ReadVector2D(VekMathVector2D* v, int n, const char*) { ReadTuples(Kind::Vector2D, v, n); }
void VekMathStream::ReadBox(VekMathBox* v, int n, const char*) { ReadTuples(Kind::Box, v, n); }

// A null text is stored like an empty one, so it comes back as empty and not as null.
void VekMathStream::WriteString(const char* text, const char* label) {
  const size_t length = text ? std::strlen(text) : 0;
  BeginRun(Kind::String, length, label);
  Put(text, length);
}

// The caller receives a new array to be released with delete[]; what the pointer held before is
// overwritten, not freed.
void VekMathStream::ReadString(char*& text, const char*) {
  NeedRun(Kind::String);
  const size_t length = std::exchange(runLeft_, 0);
  const unsigned char* bytes = Take(length);
  // make_unique fills the array with zeros, which supplies the terminator behind the copied bytes.
  auto copy = std::make_unique<char[]>(length + 1);
  std::copy_n(bytes, length, copy.get());
  text = copy.release();
}

std::string VekMathStream::ReadText() {
  char* text = nullptr;
  ReadString(text);
  const std::unique_ptr<char[]> owner(text);
  return text;
}

void VekMathStream::WriteBytes(const void* data, size_t length, const char* label) {
  BeginRun(Kind::Bytes, length, label);
  Put(data, length);
}

// Hands out a pointer into the block without copying, valid as long as the memory given to the
// constructor.
const unsigned char* VekMathStream::ReadBytes(size_t& length, const char*) {
  NeedRun(Kind::Bytes);
  length = std::exchange(runLeft_, 0);
  return Take(length);
}

void VekMathStream::WriteConfig(VekSoftwareConfiguration* configuration, const char* label) {
  WriteShort(GetOzmLevel(configuration, "VekMathStream::WriteConfig"), label);
}

void VekMathStream::ReadConfig(VekSoftwareConfiguration* configuration, const char* label) {
  short level = 0;
  // The level is read even without a configuration, so that the stream moves on to the next item.
  ReadShort(level, label);
  if (configuration) VekSetOzmLevel(configuration, level);
}

// For counts that are followed by their values: a caller may allocate by the result, since that
// many values of bytesEach bytes fit into the rest. A size of 0 is treated as 1.
int VekMathStream::ReadCount(size_t bytesEach, const char* label) {
  int count = 0;
  ReadLong(count, label);
  if (count < 0 || static_cast<size_t>(count) > GetRemaining() / std::max<size_t>(bytesEach, 1))
    Fail("a count of values", "one that the stream can not hold");
  return count;
}

size_t VekMathStream::GetRemaining() const {
  // Before the head is checked it is already left out: a block of 100 bytes reports 76, one
  // shorter than the head 0. Inside a group this counts up to the end of the group.
  return reading_ ? groups_.back().end - std::max(position_, checked_ ? 0 : std::min(kHead, length_)) : 0;
}

// Groups.

void VekMathStream::OpenWriteStreamHeader(int version, const char* name) {
  // Must come before the new entry is pushed: the name of a group belongs to the labels of the
  // level around it, and the reader resolves it there.
  BeginRun(Kind::Group, 1, name);
  Put(&version, sizeof version);
  groups_.emplace_back();
  // While writing, end holds the position of the length field, not the end of the content.
  groups_.back().end = written_.size();
  const uint64_t length = 0;  // known when the group is closed
  Put(&length, sizeof length);
}

void VekMathStream::CloseWriteStreamHeader() {
  if (reading_ || groups_.size() < 2) Fail("an open group", "none");
  // With the length field at 40 and 148 bytes written, the content is 148 - 40 - 8 = 100 bytes.
  const uint64_t length = written_.size() - groups_.back().end - sizeof length;
  std::memcpy(written_.data() + groups_.back().end, &length, sizeof length);
  groups_.pop_back();
}

void VekMathStream::OpenReadStreamHeader(int, const char*) {
  NeedRun(Kind::Group);
  // The count of a group item stands for no values, so it is dropped and the first read inside
  // decodes a header of its own.
  runLeft_ = 0;
  Group group;
  uint64_t length = 0;
  std::memcpy(&group.version, Take(sizeof group.version), sizeof group.version);
  std::memcpy(&length, Take(sizeof length), sizeof length);
  // Tested against the level around it, so a nested group can not reach beyond its parent.
  if (length > GetRemaining()) Fail("a complete group", "the end");
  group.end = position_ + length;
  groups_.push_back(std::move(group));
}

void VekMathStream::CloseReadStreamHeader() {
  if (!reading_ || groups_.size() < 2) Fail("an open group", "none");
  // Jumps to the end of the group whatever was read, so content that the reader does not know is
  // skipped along with the rest of an open run.
  position_ = groups_.back().end;
  runLeft_ = 0;
  groups_.pop_back();
}

int VekMathStream::GetHeaderVersion() const { return groups_.back().version; }

// The block.

size_t VekMathStream::GetLength() const { return reading_ ? length_ : kHead + written_.size(); }

// Returns the number of bytes copied, or 0 without touching the buffer when it is null or too
// small; GetLength tells the capacity needed.
size_t VekMathStream::GetMemoryCopy(void* buffer, size_t capacity) const {
  const size_t whole = GetLength();
  if (!buffer || capacity < whole) return 0;
  auto* out = static_cast<unsigned char*>(buffer);
  if (reading_) {
    std::copy_n(data_, whole, out);
    return whole;
  }
  // An open group still has 0 in its length field, so the copy could not be read back.
  if (groups_.size() > 1) Fail("closed groups", "an open one");
  // The sum covers the items without the head and is computed anew on each call; written_ is left
  // alone, so writing can go on afterwards.
  const uint64_t length = written_.size(), sum = Checksum(written_.data(), length);
  std::memcpy(out, kForm, sizeof kForm);
  std::memcpy(out + sizeof kForm, &length, sizeof length);
  std::memcpy(out + sizeof kForm + sizeof length, &sum, sizeof sum);
  std::copy(written_.begin(), written_.end(), out + kHead);
  return whole;
}
