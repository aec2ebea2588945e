#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

#include "PelmoraExport.h"

// Counted allocation for classes outside VekOzmVirtual that manage their memory by class.
enum VekOzmPool { vekozmPoolTEMP = 0, vekozmPoolPERM = 1 };

// What one class has allocated. Exists only while debugging is available; blocks alive at the end are then reported.
struct VekOzmAllocRecord;

// Never returns null: throws VekOzmNoMoreMemoryError. Each class keeps one record pointer, null at first.
PELMORA_EXPORT void* vekozmnew(VekOzmAllocRecord*& record, size_t size, int category, const char* className,
                               VekOzmPool pool);
PELMORA_EXPORT void vekozmdel(VekOzmAllocRecord*& record, void* block, const char* className) noexcept;

// While bit 0x10000 of the flags is set, vekozmnew takes every block from the system. Blocks are freed rightly
// whatever the bit says by then.
struct VekOzmemoryPOOLSession {
  uint32_t word0;
  std::atomic<uint32_t> flags;
};
extern PELMORA_EXPORT VekOzmemoryPOOLSession VekOzmemoryPOOL_Session;
