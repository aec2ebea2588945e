#pragma once

#include <algorithm>
#include <cstddef>

#include "VekError.h"

// Builds the tables of error texts at compile time from readable texts:
//
//   constexpr VekErrDsc kTexts[] = {
//       VekErrorText<"Operator can not be created.", "A %1 can not be created, check dictionary.">(0x20001, "Failing"),
//   };
//
// "%1" to "%9" insert that parameter, "%!" the first one under the code 0x21, "%%" is a per cent sign.
template <size_t N>
struct VekErrorLiteral {
  char text[N]{};
  constexpr VekErrorLiteral(const char (&source)[N]) { std::copy_n(source, N, text); }  // NOLINT: from the literal
};

template <VekErrorLiteral source>
struct VekErrorPieces {
  char text[sizeof source.text]{};
  VekErrSegments segments{};

  constexpr VekErrorPieces() {
    size_t length = 0;
    unsigned run = 0;
    const auto closeRun = [&] {
      if (run > 0) Add(static_cast<unsigned char>(0x80 | run));
      run = 0;
    };
    for (size_t i = 0; source.text[i] != 0; ++i) {
      if (source.text[i] == '%' && source.text[++i] != '%') {
        closeRun();
        Add(static_cast<unsigned char>(source.text[i]));
        continue;
      }
      text[length++] = source.text[i];
      if (++run == 127) closeRun();
    }
    closeRun();
  }

 private:
  constexpr void Add(unsigned char code) {
    if (segments.count == sizeof segments.codes) throw "too many pieces in an error text";
    segments.codes[segments.count++] = code;
  }
};

template <VekErrorLiteral source>
inline constexpr VekErrorPieces<source> kVekErrorPieces{};

template <VekErrorLiteral shortText, VekErrorLiteral longText>
constexpr VekErrDsc VekErrorText(uint32_t code, const char* key) {
  return {code,
          key,
          kVekErrorPieces<shortText>.text,
          kVekErrorPieces<shortText>.segments,
          kVekErrorPieces<longText>.text,
          kVekErrorPieces<longText>.segments};
}

// Returns such a table in the two results of a GetErrorTable.
template <size_t kCount>
void VekGetErrorTexts(const VekErrDsc (&texts)[kCount], unsigned int& count, const VekErrDsc*& table) {
  count = kCount;
  table = texts;
}
