#pragma once

#include <functional>
#include <string>

#include "PelmoraExport.h"

// A text of UTF-8, kept by value.
class PELMORA_EXPORT VekUnicodeString {
 public:
  VekUnicodeString() = default;
  VekUnicodeString(const char* text) : text_(text ? text : "") {}  // null gives the empty text
  VekUnicodeString(std::string text) : text_(std::move(text)) {}

  const char* ConvertToChar() const { return text_.c_str(); }
  // Copies the text with its closing zero. `size` is the room in `buffer` and becomes the length of the text; returns
  // false when it does not fit, and copies only a part.
  bool ConvertToChar(char* buffer, int& size) const;
  int GetLength() const { return static_cast<int>(text_.size()); }
  bool IsEmpty() const { return text_.empty(); }
  void Append(const VekUnicodeString& other) { text_ += std::string(other.text_); }
  void Append(unsigned int value) { text_ += std::to_string(value); }
  VekUnicodeString& operator+=(const VekUnicodeString& other) {
    Append(other);
    return *this;
  }
  bool operator==(const VekUnicodeString& other) const { return text_ == other.text_; }
  bool operator<(const VekUnicodeString& other) const { return text_ < other.text_; }
  friend VekUnicodeString operator+(VekUnicodeString a, const VekUnicodeString& b) { return a += b; }

  void ReplaceSubString(const VekUnicodeString& from, const VekUnicodeString& to);  // every occurrence
  void Resize(int width, char fill = ' ');                                          // cuts or fills at the end
  int SearchSubString(const VekUnicodeString& part, int start = 0) const;           // -1 when absent
  int ConvertToNum(int* value, const char* format = "%d") const;  // 1 only when the whole text is the number
  bool BuildFromNum(double value, const char* format);
  VekUnicodeString ExtractSubString(int position, int length) const;

 private:
  std::string text_;
};

template <>
struct std::hash<VekUnicodeString> {
  size_t operator()(const VekUnicodeString& text) const noexcept {
    return std::hash<std::string_view>()(text.ConvertToChar());
  }
};
