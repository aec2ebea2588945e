#pragma once

#include <functional>
#include <string>

#include "PelmoraExport.h"

// A text of bytes, kept by value.
class PELMORA_EXPORT VekString {
 public:
  VekString() = default;
  VekString(const char* text) : text_(text ? text : "") {}  // null gives the empty text
  VekString(std::string text) : text_(std::move(text)) {}

  const char* ConvertToChar() const { return text_.c_str(); }
  // Copies the text with its closing zero. `size` is the room in `buffer` and becomes the length of the text; returns
  // false when it does not fit, and copies only a part.
  bool ConvertToChar(char* buffer, int& size) const;
  int GetLength() const { return static_cast<int>(text_.size()); }
  bool IsEmpty() const { return text_.empty(); }
  void Append(const VekString& other) { text_ += std::string(other.text_); }
  void Append(unsigned int value) { text_ += std::to_string(value); }
  VekString& operator+=(const VekString& other) {
    Append(other);
    return *this;
  }
  bool operator==(const VekString& other) const { return text_ == other.text_; }
  bool operator<(const VekString& other) const { return text_ < other.text_; }
  friend VekString operator+(VekString a, const VekString& b) { return a += b; }

  void ReplaceSubString(const VekString& from, const VekString& to);  // every occurrence
  void Resize(int width, char fill = ' ');                            // cuts or fills at the end
  int SearchSubString(const VekString& part, int start = 0) const;    // -1 when absent
  int ConvertToNum(int* value, const char* format = "%d") const;      // 1 only when the whole text is the number
  bool BuildFromNum(double value, const char* format);
  VekString ExtractSubString(int position, int length) const;

 private:
  std::string text_;
};

template <>
struct std::hash<VekString> {
  size_t operator()(const VekString& text) const noexcept {
    return std::hash<std::string_view>()(text.ConvertToChar());
  }
};
