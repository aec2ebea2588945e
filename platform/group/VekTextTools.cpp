// The common functions of the two string classes. `unicode` keeps characters of several bytes whole where a text is
// cut.

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "VekString.h"
#include "VekUnicodeString.h"

namespace {

// The largest cut at or before `position` that splits no UTF-8 character.
size_t CutAt(const std::string& text, size_t position) {
  position = std::min(position, text.size());
  // Bytes of the form 10xxxxxx continue a character, so the cut moves back to its first byte. In
  // "é" (C3 A9) position 1 becomes 0. The end of the text is always a valid cut.
  while (position > 0 && position < text.size() && (static_cast<unsigned char>(text[position]) & 0xC0) == 0x80)
    --position;
  return position;
}

struct Conversion {
  size_t start = 0, end = 0;  // of "%...d" in the format
  char kind = 0;              // 0: not exactly one conversion of the kinds wanted
};

// Skips "%%" and accepts exactly one conversion made of flags, width and precision. "%5d mm" gives
// start 0, end 3 and kind 'd'. A second conversion, a length as in "%ld" or a '*' gives the empty
// result, so a format that passes needs just one argument.
Conversion FindConversion(const char* format, const char* kinds) {
  Conversion found;
  for (size_t i = 0; format[i]; ++i) {
    if (format[i] != '%') continue;
    if (format[i + 1] == '%') {
      ++i;
      continue;
    }
    size_t end = i + 1 + std::strspn(format + i + 1, "-+ #0123456789.");
    // The test for the closing zero must come first, because strchr also finds the zero that ends
    // `kinds`.
    if (found.kind || !format[end] || !std::strchr(kinds, format[end])) return {};
    found = {i, end + 1, format[end]};
    i = end;
  }
  return found;
}

bool CopyText(const std::string& text, char* buffer, int& size, bool unicode) {
  // A null buffer or a size of 0 or less copies nothing, yet `size` still receives the length, so
  // a caller can ask for it first.
  const size_t room = buffer && size > 0 ? static_cast<size_t>(size) : 0;
  const bool fits = text.size() < room;
  if (room > 0) {
    // One byte of the room is kept for the closing zero: "abcd" with a size of 3 copies "ab", sets
    // the size to 4 and returns false.
    const size_t count = fits ? text.size() : unicode ? CutAt(text, room - 1) : room - 1;
    std::memcpy(buffer, text.data(), count);
    buffer[count] = 0;
  }
  size = static_cast<int>(text.size());
  return fits;
}

void ReplaceText(std::string& text, const std::string& from, const std::string& to) {
  // An empty `from` would be found at the same place again and again, and the loop would not end.
  if (from.empty()) return;
  std::string result;
  size_t done = 0;
  // The search goes on in the old text behind each match, so inserted text is not replaced again:
  // "aa" to "a" turns "aaaa" into "aa".
  for (size_t at; (at = text.find(from, done)) != std::string::npos; done = at + from.size())
    result.append(text, done, at - done).append(to);
  if (done > 0) text = result.append(text, done);
}

void ResizeText(std::string& text, int width, char fill, bool unicode) {
  const size_t size = static_cast<size_t>(std::max(width, 0));
  // Cutting comes before filling, so the bytes of a split character become fill: "aé" at a width
  // of 2 bytes gives "a" and one fill character.
  if (unicode) text.resize(CutAt(text, size));
  text.resize(size, fill);
}

int SearchText(const std::string& text, const std::string& part, int start) {
  const size_t at = text.find(part, static_cast<size_t>(std::max(start, 0)));
  return at == std::string::npos ? -1 : static_cast<int>(at);
}

// `format` holds one conversion of an integer, perhaps between other characters; only a whole match counts.
int TextToInt(const std::string& text, int* value, const char* format) {
  const Conversion conversion = FindConversion(format ? format : "%d", "diuxXo");
  if (!conversion.kind || !value) return 0;
  const std::string pattern = format ? format : "%d";
  const std::string before = pattern.substr(0, conversion.start), after = pattern.substr(conversion.end);
  // At least one character must remain between the fixed parts. This also keeps them from
  // overlapping in a short text.
  if (text.size() <= before.size() + after.size() || !text.starts_with(before) || !text.ends_with(after)) return 0;
  const std::string digits = text.substr(before.size(), text.size() - before.size() - after.size());
  const int base = conversion.kind == 'i'               ? 0
                   : conversion.kind == 'o'             ? 8
                   : std::strchr("xX", conversion.kind) ? 16
                                                        : 10;
  char* end = nullptr;
  errno = 0;
  const long long number = std::strtoll(digits.c_str(), &end, base);
  // Rejects no digits, leftover characters and overflow. The last comparison catches a zero byte
  // inside the text, where strtoll stops as if at the end.
  if (end == digits.c_str() || *end || errno == ERANGE || end != digits.c_str() + digits.size()) return 0;
  const long long highest =
      std::strchr("uxXo", conversion.kind) ? UINT_MAX : INT_MAX;  // unsigned forms keep their bits
  // "FFFFFFFF" with "%x" is 4294967295 and is stored as -1, while 4294967295 with "%d" fails.
  // `value` is written only on success.
  if (number < INT_MIN || number > highest) return 0;
  *value = static_cast<int>(number);
  return 1;
}

// `format` holds one conversion of a double; false, and no change, for any other.
bool TextFromDouble(std::string& text, double value, const char* format) {
  if (!format || !FindConversion(format, "eEfFgGaA").kind) return false;
  // The first call only measures. The second writes the text with its closing zero, which is why
  // the string is made one longer and then shortened.
  const int length = std::snprintf(nullptr, 0, format, value);
  if (length < 0) return false;
  std::string result(static_cast<size_t>(length) + 1, 0);
  std::snprintf(result.data(), result.size(), format, value);
  result.pop_back();
  text = std::move(result);
  return true;
}

std::string ExtractText(const std::string& text, int position, int length, bool unicode) {
  if (position < 0 || length <= 0 || static_cast<size_t>(position) >= text.size()) return {};
  const size_t start = static_cast<size_t>(position), end = start + static_cast<size_t>(length);
  if (!unicode) return text.substr(start, end - start);
  // Both ends move back to the start of a character, so adjoining pieces neither lose nor double
  // one. In "aéb", one byte from position 1 gives nothing, and one byte from position 2 gives the
  // whole "é".
  const size_t from = CutAt(text, start);
  return text.substr(from, CutAt(text, end) - from);
}

}  // namespace

// Defines the same members for both classes, which differ only in the `unicode` flag handed on
// where a text is cut.
#define VEK_TEXT_MEMBERS(Text, unicode)                                                                         \
  bool Text::ConvertToChar(char* buffer, int& size) const { return CopyText(text_, buffer, size, unicode); }    \
  void Text::ReplaceSubString(const Text& from, const Text& to) {                                               \
    ReplaceText(text_, std::string(from.text_), std::string(to.text_));                                         \
  }                                                                                                             \
  void Text::Resize(int width, char fill) { ResizeText(text_, width, fill, unicode); }                          \
  int Text::SearchSubString(const Text& part, int start) const { return SearchText(text_, part.text_, start); } \
  int Text::ConvertToNum(int* value, const char* format) const { return TextToInt(text_, value, format); }      \
  bool Text::BuildFromNum(double value, const char* format) { return TextFromDouble(text_, value, format); }    \
  Text Text::ExtractSubString(int position, int length) const { return ExtractText(text_, position, length, unicode); }

VEK_TEXT_MEMBERS(VekString, false)
VEK_TEXT_MEMBERS(VekUnicodeString, true)
