#pragma once

#include <cstddef>

#include "PelmoraExport.h"

// Small blocks from thread-local free lists; larger ones from the system. A block may be given back by any thread.
// VekAllocateBlock throws VekOzmNoMoreMemoryError; it never returns null.
PELMORA_EXPORT void* VekAllocateBlock(size_t size);
PELMORA_EXPORT void VekReleaseBlock(void* block, size_t size) noexcept;
[[noreturn]] PELMORA_EXPORT void VekThrowNoMoreMemory(size_t bytes);

// Base without data of the value classes (points, domains, point sets ...) that one library makes on the heap and
// another deletes: plain new and delete always match.
class PELMORA_EXPORT VekPooled {
 public:
  static void* operator new(size_t size) { return VekAllocateBlock(size); }
  static void* operator new[](size_t size) { return ::operator new[](size); }
  static void* operator new(size_t, void* place) noexcept { return place; }
  static void operator delete(void* block, size_t size) noexcept { VekReleaseBlock(block, size); }
  static void operator delete[](void* block) noexcept { ::operator delete[](block); }
  static void operator delete(void*, void*) noexcept {}
};
