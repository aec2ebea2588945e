/*
 * Puts a Head in front of each block, from which deletion learns how to give the block back. While
 * debugging is available, a class gets a record through its slot, which counts its blocks made and
 * alive. The records form a linked list that ReportBlocksAlive walks.
 */
#include "VekOzmAllocation.h"

#include <cstdio>
#include <cstdlib>

#include "VekCGAMEM_BeforeExit.h"
#include "VekLasting.h"
#include "VekOzmDebugAvailable.h"
#include "VekPooled.h"

constinit VekOzmemoryPOOLSession VekOzmemoryPOOL_Session{0, 0};

struct VekOzmAllocRecord {
  const char* className = nullptr;
  std::atomic<long long> made{0}, alive{0};
  VekOzmAllocRecord* next = nullptr;
};

namespace {

constexpr uint32_t kPoolsOff = 0x10000;

// Stands before each block and keeps its alignment: deletion gets neither the size nor where the block came from.
struct alignas(16) Head {
  // Counts this head too, since the release takes the whole block: 100 bytes asked for give 116.
  size_t size;
  bool pooled;
};

constinit std::atomic<VekOzmAllocRecord*> records{nullptr};

int ReportBlocksAlive() {
  for (const VekOzmAllocRecord* record = records; record; record = record->next)
    if (record->alive != 0)
      std::fprintf(stderr, "%s: %lld of %lld blocks never deleted\n", record->className, record->alive.load(),
                   record->made.load());
  return 0;
}

VekOzmAllocRecord* RecordOf(VekOzmAllocRecord*& slot, const char* className) {
  std::atomic_ref<VekOzmAllocRecord*> known(slot);
  if (VekOzmAllocRecord* record = known.load(std::memory_order_acquire)) return record;
  auto* made = new VekOzmAllocRecord;
  made->className = className ? className : "";
  VekOzmAllocRecord* other = nullptr;
  // Several threads may get here for one class. Only one finds the slot still null; the others
  // delete their record and use the winner's, which the failed exchange left in `other`.
  if (!known.compare_exchange_strong(other, made)) {
    delete made;
    return other;
  }
  made->next = records;
  // A failed exchange loads the current first record into made->next, so the loop needs no body.
  while (!records.compare_exchange_weak(made->next, made)) {
  }
  VekDeleteAtUnload([](void* old) { delete static_cast<VekOzmAllocRecord*>(old); }, made);
  VekCGAMEM_BeforeExit(ReportBlocksAlive);
  return made;
}

}  // namespace

void* vekozmnew(VekOzmAllocRecord*& record, size_t size, int, const char* className, VekOzmPool) {
  // Without this test a huge size would wrap round to a small block.
  if (size > SIZE_MAX - sizeof(Head)) VekThrowNoMoreMemory(size);
  const bool pooled = !(VekOzmemoryPOOL_Session.flags.load(std::memory_order_relaxed) & kPoolsOff);
  const size_t whole = size + sizeof(Head);
  void* memory = pooled ? VekAllocateBlock(whole) : std::malloc(whole);
  if (!memory) VekThrowNoMoreMemory(size);
  auto* head = static_cast<Head*>(memory);
  *head = {whole, pooled};
  if (VekOzmDebugAvailable()) [[unlikely]] {
    VekOzmAllocRecord* counts = RecordOf(record, className);
    ++counts->made;
    ++counts->alive;
  }
  return head + 1;
}

void vekozmdel(VekOzmAllocRecord*& record, void* block, const char*) noexcept {
  if (!block) return;
  Head* head = static_cast<Head*>(block) - 1;
  // The slot is null as long as the class has no record, and then nothing is counted.
  if (VekOzmAllocRecord* counts = std::atomic_ref<VekOzmAllocRecord*>(record).load(std::memory_order_acquire))
    --counts->alive;
  if (head->pooled)
    VekReleaseBlock(head, head->size);
  else
    std::free(head);
}
