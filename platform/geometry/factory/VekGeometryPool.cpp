/*
 * Hands out blocks from slabs of 64 KiB and keeps one state byte per block in the slab's header,
 * so that a bare pointer can be looked up. A block goes from Allocate to MarkLive, then either to
 * Release, which stacks it for a coming Allocate, or to Bury, which queues it behind older shells.
 * The slab is found by rounding a block's address down, so the static methods need no pool. Blocks
 * of one size share a spin lock, while the registry of slabs has a mutex of its own, which Look
 * holds as it reads.
 */
#include "VekGeometryPool.h"

#include <cstdlib>
#include <cstring>
#include <new>
#include <shared_mutex>
#include <unordered_set>
#include <vector>

#include "VekLasting.h"

namespace {

constexpr size_t kSlabSize = size_t{1} << 16;  // and its alignment, so that a block leads to its slab
// Entries in the state table: 65536 / 128 = 512. The header takes 1024 bytes of the slab, so at
// most 504 of them are used.
constexpr size_t kMostBlocks = kSlabSize / VekGeometryPool::kSmallestBlock;
// Shells kept per size before the oldest is used again: of explicit and of working geometry.
constexpr size_t kBuriedBytes[2] = {size_t{1} << 25, size_t{1} << 20};

// Slabs of closed containers that the next ones take over: new memory costs more than the geometry in it. More of them
// are freed.
#ifdef PELMORA_SANITIZED
constexpr size_t kMostSpare = 0;
#else
constexpr size_t kMostSpare = 64;
#endif

class SpinLock {
 public:
  explicit SpinLock(std::atomic_flag& flag) : flag_(flag) {
    while (flag_.test_and_set(std::memory_order_acquire))
      while (flag_.test(std::memory_order_relaxed)) {
      }
  }
  ~SpinLock() { flag_.clear(std::memory_order_release); }

 private:
  std::atomic_flag& flag_;
};

struct SlabRegistry {  // all slabs of the process
  std::shared_mutex mutex;
  std::unordered_set<uintptr_t> slabs;
  std::vector<void*> kept;   // those that outlive their pool, until the library is unloaded
  std::vector<void*> spare;  // of the ordinary size, in no pool
  ~SlabRegistry() {
    for (void* const slab : kept) std::free(slab);
    for (void* const slab : spare) std::free(slab);
  }
};
SlabRegistry& Registry() { return VekLasting<SlabRegistry>(); }

}  // namespace

struct VekGeometryPool::Slab {
  VekGeometryPool* pool;  // null once the pool is gone
  Slab* next;
  size_t blockSize;
  uint32_t capacity, used;
  bool kept;
  std::atomic<uint8_t> states[kMostBlocks];

  static constexpr size_t kHeader = 1024;
  char* At(size_t i) { return reinterpret_cast<char*>(this) + kHeader + i * blockSize; }
  size_t IndexOf(const void* block) const {
    return (static_cast<size_t>(static_cast<const char*>(block) - reinterpret_cast<const char*>(this)) - kHeader) /
           blockSize;
  }
};

// The registry is needed to the last: made first, it ends after every pool.
VekGeometryPool::VekGeometryPool() { Registry(); }

VekGeometryPool::~VekGeometryPool() {
  SlabRegistry& registry = Registry();
  // Look reads slab headers under the shared lock, so none may be freed while it is at work.
  const std::unique_lock guard(registry.mutex);
  while (slabs_) {
    Slab* const slab = slabs_;
    slabs_ = slab->next;
    if (slab->kept) {
      // The slab stays registered, but without a pool: Look then answers kFree, and a late Release
      // sets the state and touches no list.
      slab->pool = nullptr;
      registry.kept.push_back(slab);
      continue;
    }
    registry.slabs.erase(reinterpret_cast<uintptr_t>(slab));
    if (Slab::kHeader + slab->blockSize <= kSlabSize && registry.spare.size() < kMostSpare)
      registry.spare.push_back(slab);
    else
      std::free(slab);
  }
}

VekGeometryPool::Slab* VekGeometryPool::SlabOf(const void* block) {
  return reinterpret_cast<Slab*>(reinterpret_cast<uintptr_t>(block) & ~(kSlabSize - 1));
}

void*& VekGeometryPool::LinkOf(void* block, size_t blockSize) {
  // The link sits in the last bytes, behind the shell that a buried block still holds at its
  // start.
  return *reinterpret_cast<void**>(static_cast<char*>(block) + blockSize - sizeof(void*));
}

VekGeometryPool::Slab* VekGeometryPool::AddSlab(size_t blockSize) {
  static_assert(sizeof(Slab) <= Slab::kHeader && kMostBlocks >= (kSlabSize - Slab::kHeader) / kSmallestBlock);
  const size_t least = Slab::kHeader + blockSize;
  // aligned_alloc wants a multiple of the alignment. A block of 70016 bytes needs 71040 with the
  // header and gets 131072, two units.
  const size_t size = least <= kSlabSize ? kSlabSize : (least + kSlabSize - 1) / kSlabSize * kSlabSize;
  SlabRegistry& registry = Registry();
  void* memory = nullptr;
  if (size == kSlabSize) {
    const std::unique_lock guard(registry.mutex);
    if (!registry.spare.empty()) memory = registry.spare.back(), registry.spare.pop_back();
  }
  if (!memory) memory = std::aligned_alloc(kSlabSize, size);
  if (!memory) throw std::bad_alloc();
  Slab* const slab = static_cast<Slab*>(memory);
  // A spare slab still has the states and counts of its former pool; zero makes them kFree, unused
  // and not kept.
  std::memset(memory, 0, Slab::kHeader);
  slab->pool = this;
  slab->blockSize = blockSize;
  slab->capacity = static_cast<uint32_t>(size == kSlabSize ? (kSlabSize - Slab::kHeader) / blockSize : 1);
  {
    // Registered once the header is complete, since Look may read it from then on.
    const std::unique_lock guard(registry.mutex);
    registry.slabs.insert(reinterpret_cast<uintptr_t>(slab));
  }
  const std::lock_guard guard(growing_);
  slab->next = slabs_;
  slabs_ = slab;
  return slab;
}

void* VekGeometryPool::TakeOldest(Class& blocks, size_t blockSize) {
  for (const bool isWorking : {true, false}) {
    Queue& queue = blocks.buried[isWorking];
    // A queue gives up a block once it holds more than its share: working shells of 128 bytes from
    // the 8193rd on, as 8192 * 128 is exactly 1 MiB. It therefore has blocks left afterwards, and
    // newest needs no change.
    if (queue.length * blockSize <= kBuriedBytes[isWorking]) continue;
    void* const block = queue.oldest;
    queue.oldest = LinkOf(block, blockSize);
    --queue.length;
    __builtin_prefetch(queue.oldest, 1);  // the next one's turn comes soon
    __builtin_prefetch(&LinkOf(queue.oldest, blockSize), 1);
    Slab* const slab = SlabOf(block);
    slab->states[slab->IndexOf(block)].store(kFree, std::memory_order_release);
    return block;
  }
  return nullptr;
}

void* VekGeometryPool::Allocate(size_t size) {
  // Rounds up to a multiple of 64 with room for the link: 120 bytes give 128, 121 give 192. The
  // largest class has blocks of 8192 bytes, so objects above 8184 take the branch below.
  size = (size < kSmallestBlock - sizeof(void*) ? kSmallestBlock : size + sizeof(void*) + kStep - 1) / kStep * kStep;
  const size_t row = size / kStep;
  if (row >= kClasses) {
    Slab* const slab = AddSlab(size);
    slab->used = 1;
    return slab->At(0);
  }
  Class& blocks = classes_[row];
  const SpinLock guard(blocks.busy);
  void* block = TakeOldest(blocks, size);
  if (block) return block;
  if (blocks.released) {
    block = blocks.released;
    blocks.released = LinkOf(block, size);
  } else {
    if (!blocks.slab || blocks.slab->used == blocks.slab->capacity) blocks.slab = AddSlab(size);
    block = blocks.slab->At(blocks.slab->used++);
  }
  return block;
}

void VekGeometryPool::MarkLive(void* block) {
  Slab* const slab = SlabOf(block);
  slab->states[slab->IndexOf(block)].store(kLive, std::memory_order_release);
}

void VekGeometryPool::Release(void* block) noexcept {
  Slab* const slab = SlabOf(block);
  slab->states[slab->IndexOf(block)].store(kFree, std::memory_order_release);
  const size_t row = slab->blockSize / kStep;
  if (row >= kClasses || !slab->pool) return;  // freed with the pool
  Class& blocks = slab->pool->classes_[row];
  const SpinLock guard(blocks.busy);
  LinkOf(block, slab->blockSize) = blocks.released;
  blocks.released = block;
}

void VekGeometryPool::Bury(void* block, bool isWorking) noexcept {
  Slab* const slab = SlabOf(block);
  slab->states[slab->IndexOf(block)].store(kRemoved, std::memory_order_release);
  const size_t row = slab->blockSize / kStep;
  // A large shell is in no queue: its memory is not used again while the pool lives, so Look goes
  // on answering kRemoved.
  if (row >= kClasses) return;
  Class& blocks = slab->pool->classes_[row];
  const SpinLock guard(blocks.busy);
  Queue& queue = blocks.buried[isWorking];
  LinkOf(block, slab->blockSize) = nullptr;
  if (queue.length++ == 0)
    queue.oldest = block;
  else
    LinkOf(queue.newest, slab->blockSize) = block;
  queue.newest = block;
}

void VekGeometryPool::Keep(void* block) noexcept { SlabOf(block)->kept = true; }

VekGeometryPool::State VekGeometryPool::Look(const void* address) noexcept {
  Slab* const slab = SlabOf(address);
  SlabRegistry& registry = Registry();
  const std::shared_lock guard(registry.mutex);
  if (!registry.slabs.count(reinterpret_cast<uintptr_t>(slab)) || !slab->pool) return kFree;
  const size_t offset = static_cast<size_t>(static_cast<const char*>(address) - reinterpret_cast<const char*>(slab));
  // An address inside a block is no object, nor is one in the rest behind the last block: of
  // blocks of 320 bytes 201 fit, and index 201 gives kFree.
  if (offset < Slab::kHeader || (offset - Slab::kHeader) % slab->blockSize != 0) return kFree;
  const size_t i = (offset - Slab::kHeader) / slab->blockSize;
  return i < slab->capacity ? static_cast<State>(slab->states[i].load(std::memory_order_acquire)) : kFree;
}
