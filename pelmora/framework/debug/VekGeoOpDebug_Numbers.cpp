/*
 * Turns numbers, flags, arrays and addresses into text for the traces. Scalars go through
 * std::to_string or through Format, which sizes its buffer to the result. The array versions hand
 * a scalar converter to List, which adds brackets around what Join strings together with commas.
 */
#include <cmath>
#include <cstdio>
#include <string>

#include "VekMathSetOfLongs.h"
#include "VekOzmOutput.h"
#include "pelmora/framework/VekGeoOpDebug.h"

namespace {

using Str = VekGeoOpDebug::Str;

// The format must fit the types of the values, as nothing checks it here. This matters for the
// converters below that accept a format from their caller.
template <class... T>
std::string Format(const char* format, T... values) {
  // The first snprintf writes nothing and returns the length needed, without the closing null.
  std::string text(static_cast<size_t>(std::snprintf(nullptr, 0, format, values...)), '\0');
  // The size is one more than the text because snprintf also writes a null, which lands on the
  // string's own terminator.
  std::snprintf(text.data(), text.size() + 1, format, values...);
  return text;
}

template <class F>
std::string Join(int count, F&& item) {
  std::string text;
  for (int i = 0; i < count; ++i) {
    if (i > 0) text += ", ";
    text += item(i).ConvertToChar();
  }
  return text;
}

// A count of zero or less never calls the item function and gives "()", so a null array is
// harmless with a count of 0.
template <class F>
Str List(int count, F&& item) {
  return "(" + Join(count, item) + ")";
}

}  // namespace

Str VekGeoOpDebug::StringFromDouble(double value, const XscaleLevel&, int precision) {
  const double size = std::fabs(value);
  // Very large and very small values switch to exponent form: 12345.678 becomes 1.2346e+04, while
  // 0.5 stays 0.500000. Both 10000 and 0.0001 are still written in fixed form. Below 1e-20 a value
  // is treated as zero, so that rounding noise prints as 0.000000.
  const bool hasExponent = size > 10000 || (size > 1e-20 && size < 0.0001);
  // A positive _TraceDecPt replaces both defaults. The precision argument can only raise the
  // number of decimals: 8 gives eight, but 2 leaves the default six in place.
  int decimals = _TraceDecPt > 0 ? _TraceDecPt : hasExponent ? 4 : 6;
  if (precision > decimals) decimals = precision;
  return Format(hasExponent ? "% 10.*e" : "% 10.*f", decimals, value);
}

Str VekGeoOpDebug::StringFromDouble(const double* value, const XscaleLevel& scale, int precision) {
  return value ? StringFromDouble(*value, scale, precision) : "NULL";
}

Str VekGeoOpDebug::StringFromDoubleArraySpaced(const double* values, int count, int stride, const XscaleLevel& scale,
                                               int precision) {
  // With a stride of 3 and a count of 2, elements 0 and 3 are read. The count is the number of
  // values printed, not the length of the array.
  return List(count, [&](int i) { return StringFromDouble(values[i * stride], scale, precision); });
}

Str VekGeoOpDebug::StringFromInt(int value) { return std::to_string(value); }
Str VekGeoOpDebug::StringFromVekULONG32(uint32_t value) { return std::to_string(value); }
Str VekGeoOpDebug::StringFromLong(long value) { return std::to_string(value); }
Str VekGeoOpDebug::StringFromIntPtr(intptr_t value) { return std::to_string(value); }

Str VekGeoOpDebug::StringFromShort(short value, const char* format) { return Format(format ? format : "%d", value); }
Str VekGeoOpDebug::StringFromUInt(unsigned value, const char* format) { return Format(format ? format : "%u", value); }
Str VekGeoOpDebug::StringFromULong(unsigned long value, const char* format) {
  return Format(format ? format : "%lu", value);
}

Str VekGeoOpDebug::StringFromString(const Str& text, int width) {
  // Works on a copy, as the text passed in is constant.
  Str resized = text;
  resized.Resize(width);
  return resized;
}

Str VekGeoOpDebug::StringFromVekBoolean(VekBoolean value, int style) {
  if (style == 1) return value ? "OK" : "KO";
  if (style == 2) return value ? "TRUE" : "FALSE";
  return value ? "1" : "0";
}

Str VekGeoOpDebug::StringFromIntArray(const int* values, int count) {
  return List(count, [&](int i) { return StringFromInt(values[i]); });
}
Str VekGeoOpDebug::StringFromVekULONG32Array(const uint32_t* values, int count) {
  return List(count, [&](int i) { return StringFromVekULONG32(values[i]); });
}
Str VekGeoOpDebug::StringFromLongArray(const long* values, int count) {
  return List(count, [&](int i) { return StringFromLong(values[i]); });
}
Str VekGeoOpDebug::StringFromIntPtrArray(const intptr_t* values, int count) {
  return List(count, [&](int i) { return StringFromIntPtr(values[i]); });
}
Str VekGeoOpDebug::StringFromShortArray(const short* values, int count, const char* format) {
  return List(count, [&](int i) { return StringFromShort(values[i], format); });
}
Str VekGeoOpDebug::StringFromUIntArray(const unsigned* values, int count, const char* format) {
  return List(count, [&](int i) { return StringFromUInt(values[i], format); });
}
Str VekGeoOpDebug::StringFromULongArray(const unsigned long* values, int count, const char* format) {
  return List(count, [&](int i) { return StringFromULong(values[i], format); });
}
Str VekGeoOpDebug::StringFromVekBooleanArray(const VekBoolean* values, int count, int style) {
  return List(count, [&](int i) { return StringFromVekBoolean(values[i], style); });
}
Str VekGeoOpDebug::StringFromIntList(const VekRawCollint& values) {
  // The list counts from 1, unlike the plain arrays, hence the shift by one.
  return List(values.Size(), [&](int i) { return StringFromInt(values[i + 1]); });
}
Str VekGeoOpDebug::StringFromSetOfLongs(const VekMathSetOfLongs* values) {
  if (!values) return "NULL";
  // Uses Join directly, so this text has no brackets around it.
  return Join(values->GetNumberOfElements(), [&](int i) { return StringFromInt(values->GetElement(i)); });
}

Str VekGeoOpDebug::GetTag(unsigned tag) { return std::to_string(tag); }

Str VekGeoOpDebug::GetAddr(const void* pointer) {
  if (!pointer) return "(NULL)";
  VekOzmOutput out(VekOzmOutput::Memory);
  // A real address starts with a blank, the null text doesn't.
  out << " (" << pointer << ")";
  std::string text;
  out.Get(text);
  return text;
}

// Two blanks for each step, so 3 gives six. A negative number of steps gives an empty string
// instead of a huge size after the cast.
Str VekGeoOpDebug::GetIndent(int steps) { return std::string(steps > 0 ? 2 * static_cast<size_t>(steps) : 0, ' '); }

Str VekGeoOpDebug::ConcatStrings(const Str& a, const Str& b) { return a + b; }
Str VekGeoOpDebug::ConcatStrings(const Str& a, const Str& b, int number) { return a + b + StringFromInt(number); }
Str VekGeoOpDebug::ConcatStrings(const Str& a, int number) { return a + StringFromInt(number); }
