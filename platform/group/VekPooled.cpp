#include "VekPooled.h"

#include <pthread.h>

#include <cstdint>
#include <cstdlib>
#include <mutex>

#include "VekLasting.h"

// Each thread keeps free blocks of every small size in a list of its own; a block goes to the list of the thread that
// gives it back. When a list is full, a whole batch moves to the common store, from which other threads take it:
// threads that only allocate and threads that only free balance each other at the cost of one lock a batch.

namespace {

void* TakeFromSystem(size_t size) {
  if (void* block = std::malloc(size ? size : 1)) return block;
  VekThrowNoMoreMemory(size);
}

struct Lasting {
  void (*destroy)(void*);
  void* object;
  Lasting* next;
};
constinit std::mutex lastingLock;
constinit Lasting* lastingObjects = nullptr;

void DeleteLastingObjects() {
  while (Lasting* last = lastingObjects) {
    lastingObjects = last->next;
    last->destroy(last->object);
    std::free(last);
  }
}

}  // namespace

void VekDeleteAtUnload(void (*destroy)(void*), void* object) {
  auto* entry = static_cast<Lasting*>(TakeFromSystem(sizeof(Lasting)));
  const std::lock_guard guard(lastingLock);
  *entry = {destroy, object, lastingObjects};
  lastingObjects = entry;
}

#ifdef PELMORA_SANITIZED

void* VekAllocateBlock(size_t size) { return TakeFromSystem(size); }
void VekReleaseBlock(void* block, size_t) noexcept { std::free(block); }

__attribute__((destructor(101))) static void Unload() { DeleteLastingObjects(); }

#else

namespace {

constexpr size_t kGranule = 16, kLargest = 256, kClasses = kLargest / kGranule;
constexpr size_t kChunk = 64 * 1024;

constexpr int BatchOf(size_t sizeClass) {  // blocks in a batch: about 8 KB, so that refilling is rare and waste small
  const size_t blocks = 8192 / ((sizeClass + 1) * kGranule);
  return static_cast<int>(blocks > 128 ? 128 : blocks);
}

struct Block {
  Block* next;
  Block* nextBatch;  // only in the first block of a batch in the common store
};

struct FreeList {
  Block* head;
  int room;        // blocks that still fit
  Block* reserve;  // a full batch or null
};

struct Cache {
  FreeList lists[kClasses];
  char* chunk;  // the rest of the chunk that new blocks are cut from
  char* chunkEnd;
};

struct Store {
  std::mutex lock;
  Block* batches = nullptr;  // full ones
  Block* loose = nullptr;    // left by threads that ended
  size_t batchCount = 0, looseCount = 0, carved = 0;
};

struct Chunk {
  Chunk* next;
  void* unused;  // keeps the blocks behind it aligned
};
struct Remainder {
  Remainder* next;
  char* end;
};

constinit Store stores[kClasses];
constinit std::mutex chunkLock;
constinit Chunk* chunks = nullptr;
constinit Remainder* remainders = nullptr;  // of threads that ended
constinit int threadCount = 0;              // with a cache, guarded by chunkLock
constinit bool haveKey = false;
pthread_key_t key;

// Stands in until a thread's first block: holds nothing and has no room, so every call takes the slow road.
constinit Cache nobody{};
constinit thread_local Cache* ownCache = &nobody;

void LeaveThread(void* data) {
  auto* cache = static_cast<Cache*>(data);
  ownCache = &nobody;
  for (size_t c = 0; c < kClasses; ++c) {
    FreeList& list = cache->lists[c];
    Store& store = stores[c];
    const std::lock_guard guard(store.lock);
    if (list.reserve) {
      list.reserve->nextBatch = store.batches;
      store.batches = list.reserve;
      ++store.batchCount;
    }
    while (Block* block = list.head) {
      list.head = block->next;
      block->next = store.loose;
      store.loose = block;
      ++store.looseCount;
    }
  }
  const std::lock_guard guard(chunkLock);
  if (cache->chunk + sizeof(Remainder) <= cache->chunkEnd) {
    auto* rest = reinterpret_cast<Remainder*>(cache->chunk);
    *rest = {remainders, cache->chunkEnd};
    remainders = rest;
  }
  --threadCount;
  std::free(cache);
}

void EnterThread() {
  auto* cache = static_cast<Cache*>(TakeFromSystem(sizeof(Cache)));
  *cache = Cache{};
  for (size_t c = 0; c < kClasses; ++c) cache->lists[c].room = BatchOf(c);
  const std::lock_guard guard(chunkLock);
  if (!haveKey) haveKey = pthread_key_create(&key, LeaveThread) == 0;
  if (haveKey) pthread_setspecific(key, cache);
  ++threadCount;
  ownCache = cache;
}

void NewChunk(Cache& cache) {
  const std::lock_guard guard(chunkLock);
  if (Remainder* rest = remainders) {
    remainders = rest->next;
    cache.chunk = reinterpret_cast<char*>(rest);
    cache.chunkEnd = rest->end;
    return;
  }
  auto* chunk = static_cast<Chunk*>(TakeFromSystem(kChunk));
  chunk->next = chunks;
  chunks = chunk;
  cache.chunk = reinterpret_cast<char*>(chunk + 1);
  cache.chunkEnd = reinterpret_cast<char*>(chunk) + kChunk;
}

// Gives an empty list blocks: the reserve, a batch of the common store, or new ones.
void Refill(Cache& cache, size_t sizeClass) {
  FreeList& list = cache.lists[sizeClass];
  const int batch = BatchOf(sizeClass);
  list.room = 0;
  if (list.reserve) {
    list.head = list.reserve;
    list.reserve = nullptr;
    return;
  }
  Store& store = stores[sizeClass];
  {
    const std::lock_guard guard(store.lock);
    if (store.batches) {
      list.head = store.batches;
      store.batches = list.head->nextBatch;
      --store.batchCount;
      return;
    }
    if (store.looseCount >= static_cast<size_t>(batch)) {
      list.head = store.loose;
      Block* last = store.loose;
      for (int i = 1; i < batch; ++i) last = last->next;
      store.loose = last->next;
      last->next = nullptr;
      store.looseCount -= static_cast<size_t>(batch);
      return;
    }
  }
  const size_t size = (sizeClass + 1) * kGranule;
  list.room = batch;
  while (cache.chunk + size > cache.chunkEnd) NewChunk(cache);
  while (list.room > 0 && cache.chunk + size <= cache.chunkEnd) {
    auto* block = reinterpret_cast<Block*>(cache.chunk);
    cache.chunk += size;
    block->next = list.head;
    list.head = block;
    --list.room;
  }
  const std::lock_guard guard(store.lock);
  store.carved += static_cast<size_t>(batch - list.room);
}

[[gnu::noinline]] void* AllocateSlowly(size_t sizeClass) {
  if (ownCache == &nobody) EnterThread();
  Cache& cache = *ownCache;
  FreeList& list = cache.lists[sizeClass];
  if (!list.head) Refill(cache, sizeClass);
  Block* block = list.head;
  list.head = block->next;
  ++list.room;
  return block;
}

[[gnu::noinline]] void ReleaseSlowly(Block* block, size_t sizeClass) noexcept {
  if (ownCache == &nobody) EnterThread();
  FreeList& list = ownCache->lists[sizeClass];
  if (list.room == 0) {
    if (list.reserve) {
      Store& store = stores[sizeClass];
      const std::lock_guard guard(store.lock);
      list.reserve->nextBatch = store.batches;
      store.batches = list.reserve;
      ++store.batchCount;
    }
    list.reserve = list.head;
    list.head = nullptr;
    list.room = BatchOf(sizeClass);
  }
  block->next = list.head;
  list.head = block;
  --list.room;
}

// Gives the chunks back to the system when every block has come back and no other thread can hold one.
__attribute__((destructor(101))) void Unload() {
  DeleteLastingObjects();
  if (!haveKey) return;
  if (ownCache != &nobody) {
    pthread_setspecific(key, nullptr);
    LeaveThread(ownCache);
  }
  pthread_key_delete(key);
  haveKey = false;
  bool allBack = threadCount == 0;
  for (size_t c = 0; c < kClasses; ++c)
    allBack =
        allBack && stores[c].batchCount * static_cast<size_t>(BatchOf(c)) + stores[c].looseCount == stores[c].carved;
  if (!allBack) return;
  for (Store& store : stores) {
    store.batches = store.loose = nullptr;
    store.batchCount = store.looseCount = store.carved = 0;
  }
  remainders = nullptr;
  while (Chunk* chunk = chunks) {
    chunks = chunk->next;
    std::free(chunk);
  }
}

}  // namespace

void* VekAllocateBlock(size_t size) {
  if (size - 1 >= kLargest) [[unlikely]]
    return TakeFromSystem(size);
  const size_t sizeClass = (size - 1) / kGranule;
  FreeList& list = ownCache->lists[sizeClass];
  Block* block = list.head;
  if (!block) [[unlikely]]
    return AllocateSlowly(sizeClass);
  list.head = block->next;
  ++list.room;
  return block;
}

void VekReleaseBlock(void* memory, size_t size) noexcept {
  if (size - 1 >= kLargest) [[unlikely]]
    return std::free(memory);
  if (!memory) return;
  auto* block = static_cast<Block*>(memory);
  const size_t sizeClass = (size - 1) / kGranule;
  FreeList& list = ownCache->lists[sizeClass];
  if (list.room == 0) [[unlikely]]
    return ReleaseSlowly(block, sizeClass);
  block->next = list.head;
  list.head = block;
  --list.room;
}

#endif
