#pragma once

#include <atomic>
#include <cstdio>
#include <mutex>
#include <string>

#include "PelmoraExport.h"

class VekMathBox;
class VekMathPoint;
class VekMathVector;
class VekString;
class VekUnicodeString;

// Where traces, dumps and reports are written. Texts go out as they are given: the output adds no blank and no line
// end. Output of other threads never splits a single insertion. To keep a line together, compose it in a memory output
// first.
class PELMORA_EXPORT VekOzmOutput {
 public:
  enum Mode { Standard, Error, File, Memory };

  VekOzmOutput() noexcept;                                       // writes nowhere
  explicit VekOzmOutput(Mode mode, const char* path = nullptr);  // a file that can not be opened is reported once
  virtual ~VekOzmOutput();
  VekOzmOutput(const VekOzmOutput&) = delete;
  VekOzmOutput& operator=(const VekOzmOutput&) = delete;

  // The process's outputs; usable during static initialisation and until the very end.
  static VekOzmOutput& GetOut();
  static VekOzmOutput& GetErr();

  VekOzmOutput& operator<<(const char* text);  // null writes nothing
  VekOzmOutput& operator<<(const std::string& text);
  VekOzmOutput& operator<<(const VekString& text);
  VekOzmOutput& operator<<(const VekUnicodeString& text);
  VekOzmOutput& operator<<(char value);
  VekOzmOutput& operator<<(bool value);  // 0 or 1
  VekOzmOutput& operator<<(short value) { return *this << static_cast<long long>(value); }
  VekOzmOutput& operator<<(int value) { return *this << static_cast<long long>(value); }
  VekOzmOutput& operator<<(long value) { return *this << static_cast<long long>(value); }
  VekOzmOutput& operator<<(unsigned value) { return *this << static_cast<long long>(value); }
  VekOzmOutput& operator<<(long long value);
  VekOzmOutput& operator<<(unsigned long value) { return *this << static_cast<unsigned long long>(value); }
  VekOzmOutput& operator<<(unsigned long long value);
  VekOzmOutput& operator<<(double value);  // "%g" with the precision
  VekOzmOutput& operator<<(const void* value);
  VekOzmOutput& operator<<(const VekMathPoint& value);  // "(x, y, z)"
  VekOzmOutput& operator<<(const VekMathVector& value);
  VekOzmOutput& operator<<(const VekMathBox& value);  // "[xl, xh] x [yl, yh] x [zl, zh]" or "[]"

  int SetPrecision(int digits);       // of doubles, 6 at first; returns the former one
  void Get(std::string& text) const;  // memory mode: the text so far
  void Flush();                       // memory mode: starts a new, empty text; else sends out what is buffered

 private:
  VekOzmOutput& Write(const char* text, size_t length);

  Mode mode_ = Memory;
  bool silent_ = true;
  std::FILE* file_ = nullptr;
  std::atomic<int> precision_{6};
  mutable std::mutex lock_;  // guards the memory text
  std::string memory_;
};
