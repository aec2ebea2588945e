#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <functional>

using uchar = unsigned char;
using VekBoolean = uchar;

// Whether a factory function runs the operator that it makes. Only 0 against not-0 is ever tested.
enum VekSkillValue { VekSkillRunNow = 0, VekSkillUnrun = 1 };

// Called regularly by long operations, with (done, total). A non-zero result stops the operation.
using VekInterruptFunction = unsigned char (*)(int, int);

// Status codes are 32-bit signed.
constexpr int S_OK = 0;
constexpr int E_FAIL = static_cast<int>(0x80004005);
constexpr int E_NOTIMPL = static_cast<int>(0x80004001);
constexpr int E_INVALIDARG = static_cast<int>(0x80070057);
constexpr int E_NOINTERFACE = static_cast<int>(0x80004002);

struct GUID {
  uint32_t Data1;
  uint16_t Data2, Data3;
  uint8_t Data4[8];
  friend bool operator==(const GUID&, const GUID&) = default;
};

template <>
struct std::hash<GUID> {
  size_t operator()(const GUID& id) const noexcept {
    uint64_t halves[2];
    static_assert(sizeof halves == sizeof id);
    std::memcpy(halves, &id, sizeof halves);
    return static_cast<size_t>(halves[0] ^ (halves[1] * 0x9E3779B97F4A7C15ull));
  }
};
