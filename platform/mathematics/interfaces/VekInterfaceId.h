#pragma once

#include <cstdint>
#include <string_view>

#include "VekBasicTypes.h"

// The identifier of an interface, made from its name: the same name gives the same 128 bits in every build.
//
//   inline constexpr GUID IID_VekIOzmVirtual = VekMakeInterfaceId("VekIOzmVirtual");
constexpr GUID VekMakeInterfaceId(std::string_view name) {
  // Two 64-bit FNV-1a runs from different starts, each closed by a mixing step that spreads short names over all bits.
  uint64_t halves[2] = {0xcbf29ce484222325ull, 0x84222325cbf29ce4ull};
  for (uint64_t& half : halves) {
    for (const char c : name) half = (half ^ static_cast<unsigned char>(c)) * 0x100000001b3ull;
    half ^= half >> 33;
    half *= 0xff51afd7ed558ccdull;
    half ^= half >> 33;
    half *= 0xc4ceb9fe1a85ec53ull;
    half ^= half >> 33;
  }
  GUID id{static_cast<uint32_t>(halves[0] >> 32),
          static_cast<uint16_t>(halves[0] >> 16),
          static_cast<uint16_t>(halves[0]),
          {}};
  for (int i = 0; i < 8; ++i) id.Data4[i] = static_cast<uint8_t>(halves[1] >> (56 - 8 * i));
  return id;
}
