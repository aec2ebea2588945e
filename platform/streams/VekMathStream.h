#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

class VekMathBox;
class VekMathPoint;
class VekMathVector;
class VekMathVector2D;
class VekSoftwareConfiguration;

// Typed values one after the other in a block of bytes, for records and for exchange between processes.
//
// Order decides, labels only annotate: a value is read with any label. What was written as an array may be read as
// single values and the other way round, and integers and booleans read into one another when the value fits. Doubles
// come back bit for bit. The block carries its length and a checksum: reading from one that was cut or altered, reading
// another kind than was written, or reading past the end throws a VekMathInputError, and never allocates for a count
// that the bytes can not hold.
class PELMORA_EXPORT VekMathStream {
 public:
  VekMathStream();                                 // empty, for writing
  explicit VekMathStream(int streamType);          // the same; every type is a block of memory
  VekMathStream(const void* data, size_t length);  // for reading; the bytes are borrowed
  virtual ~VekMathStream();
  VekMathStream(const VekMathStream&) = delete;
  VekMathStream& operator=(const VekMathStream&) = delete;

  void WriteLong(int value, const char* label = "") { WriteLong(&value, 1, label); }
  void WriteLong(const int* values, int count, const char* label = "");
  void ReadLong(int& value, const char* label = "") { ReadLong(&value, 1, label); }
  void ReadLong(int* values, int count, const char* label = "");
  void WriteShort(short value, const char* label = "") { WriteShort(&value, 1, label); }
  void WriteShort(const short* values, int count, const char* label = "");
  void ReadShort(short& value, const char* label = "") { ReadShort(&value, 1, label); }
  void ReadShort(short* values, int count, const char* label = "");
  void WriteUChar(uchar value, const char* label = "") { WriteUChar(&value, 1, label); }
  void WriteUChar(const uchar* values, int count, const char* label = "");
  void ReadUChar(uchar& value, const char* label = "") { ReadUChar(&value, 1, label); }
  void ReadUChar(uchar* values, int count, const char* label = "");
  void WriteBoolean(uchar value, const char* label = "") { WriteBoolean(&value, 1, label); }
  void WriteBoolean(const uchar* values, int count, const char* label = "");
  void ReadBoolean(uchar& value, const char* label = "") { ReadBoolean(&value, 1, label); }
  void ReadBoolean(uchar* values, int count, const char* label = "");
  void WriteDouble(double value, const char* label = "") { WriteDouble(&value, 1, label); }
  void WriteDouble(const double* values, int count, const char* label = "");
  void ReadDouble(double& value, const char* label = "") { ReadDouble(&value, 1, label); }
  void ReadDouble(double* values, int count, const char* label = "");
  void WriteFloat(float value, const char* label = "") { WriteFloat(&value, 1, label); }
  void WriteFloat(const float* values, int count, const char* label = "");
  void ReadFloat(float& value, const char* label = "") { ReadFloat(&value, 1, label); }
  void ReadFloat(float* values, int count, const char* label = "");
  void WritePoint(const VekMathPoint& value, const char* label = "") { WritePoint(&value, 1, label); }
  void WritePoint(const VekMathPoint* values, int count, const char* label = "");
  void ReadPoint(VekMathPoint& value, const char* label = "") { ReadPoint(&value, 1, label); }
  void ReadPoint(VekMathPoint* values, int count, const char* label = "");
  void WriteVector(const VekMathVector& value, const char* label = "") { WriteVector(&value, 1, label); }
  void WriteVector(const VekMathVector* values, int count, const char* label = "");
  void ReadVector(VekMathVector& value, const char* label = "") { ReadVector(&value, 1, label); }
  void ReadVector(VekMathVector* values, int count, const char* label = "");
  void WriteVector2D(const VekMathVector2D& value, const char* label = "") { WriteVector2D(&value, 1, label); }
  void WriteVector2D(const VekMathVector2D* values, int count, const char* label = "");
  void ReadVector2D(VekMathVector2D& value, const char* label = "") { ReadVector2D(&value, 1, label); }
  void ReadVector2D(VekMathVector2D* values, int count, const char* label = "");
  void WriteBox(const VekMathBox& value, const char* label = "") { WriteBox(&value, 1, label); }
  void WriteBox(const VekMathBox* values, int count, const char* label = "");
  void ReadBox(VekMathBox& value, const char* label = "") { ReadBox(&value, 1, label); }
  void ReadBox(VekMathBox* values, int count, const char* label = "");

  // The next value as a result: an int, a short, a double or a bool.
  template <class T>
  T Read() {
    std::conditional_t<std::is_same_v<T, bool>, uchar, T> value{};
    if constexpr (std::is_same_v<T, int>) ReadLong(value);
    if constexpr (std::is_same_v<T, short>) ReadShort(value);
    if constexpr (std::is_same_v<T, double>) ReadDouble(value);
    if constexpr (std::is_same_v<T, bool>) ReadBoolean(value);
    return static_cast<T>(value);
  }

  void WriteString(const char* text, const char* label = "");  // null is written as the empty text
  void ReadString(char*& text, const char* label = "");        // a new text; the caller frees it with delete[]
  std::string ReadText();                                      // the same by value

  // The level of a configuration, 0 for null. Reading sets it on an existing configuration; with null it is skipped.
  void WriteConfig(VekSoftwareConfiguration* configuration, const char* label = "");
  void ReadConfig(VekSoftwareConfiguration* configuration, const char* label = "");

  // A group with a version. Groups may be nested. Closing one while reading skips what was not read of it, so that a
  // newer writer can be read by an older reader; reading never leaves the innermost open group.
  void OpenWriteStreamHeader(int version, const char* name);
  void CloseWriteStreamHeader();
  void OpenReadStreamHeader(int version, const char* name);  // any version and name are accepted
  void CloseReadStreamHeader();
  int GetHeaderVersion() const;  // the version recorded in the innermost group open for reading; 0 outside

  // Reads a count that announces as many values of at least `bytesEach` bytes; refuses a negative one and one that the
  // bytes left can not hold. Use it before every allocation.
  int ReadCount(size_t bytesEach = 1, const char* label = "");
  size_t GetRemaining() const;  // bytes left in the innermost open group

  // Any bytes as one value, for blocks that have a form of their own; an empty one is valid, too.
  void WriteBytes(const void* data, size_t length, const char* label = "");
  // The next block, in place: valid as long as the data that the stream reads.
  const unsigned char* ReadBytes(size_t& length, const char* label = "");

  // Throws the error for data that does not make sense; readers of geometry and functions use it too.
  [[noreturn]] void Fail(const char* expected, const char* found) const;

  // The written block. It must not lie inside an open group.
  size_t GetLength() const;
  size_t GetMemoryCopy(void* buffer,
                       size_t capacity) const;  // returns the length; 0, and no copy, when it does not fit

 protected:
  bool IsReading() const { return reading_; }

 private:
  enum class Kind : unsigned char;
  struct Group {
    size_t end = 0;  // reading: the first byte behind; writing: the place of the length
    int version = 0;
    std::vector<std::string_view> read{};                  // labels met so far in this group
    std::map<std::string, size_t, std::less<>> written{};  // their numbers, from 1
  };
  void BeginRun(Kind kind, size_t count, const char* label);
  void PutNumber(uint64_t value);
  void Put(const void* data, size_t length);
  void NeedRun(Kind kind);
  const unsigned char* TakeValues(Kind kind, size_t most, size_t& taken);
  uint64_t TakeNumber();
  const unsigned char* Take(size_t length);
  void CheckBlock();
  template <class T>
  void WriteValues(Kind kind, const T* values, int count, const char* label);
  template <class T>
  void ReadValues(Kind kind, T* values, int count);
  template <class T>
  void ReadIntegers(Kind kind, T* values, int count);
  template <class T>
  void WriteTuples(Kind kind, const T* values, int count, const char* label);
  template <class T>
  void ReadTuples(Kind kind, T* values, int count);

  bool reading_ = false;
  bool checked_ = false;
  std::vector<unsigned char> written_;
  const unsigned char* data_ = nullptr;
  size_t length_ = 0, position_ = 0;
  std::vector<Group> groups_;  // the whole block first
  Kind runKind_{};             // of the values being read
  size_t runLeft_ = 0;         // of them
  std::string_view runLabel_;
};
