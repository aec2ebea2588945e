#include "VekPooled.h"

#include <pthread.h>

#include <cstdlib>
#include <mutex>
#include <utility>

#include "VekLasting.h"

// Each thread keeps free blocks of every small size in a list of its own; a block goes to the list of the thread that
// gives it back. Full lists are put aside as batches, and when a thread has put aside a great many, a bundle of batches
// moves to the common store, from which other threads take it: threads that only allocate and threads that only free
// balance each other at the cost of one lock a bundle.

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

constexpr int kBundle = 16;  // batches in a bundle

struct Block {
  Block* next;
  Block* link;  // in the first block of a batch: the next batch; in the second one of a bundle: the next bundle
};

struct FreeList {
  Block* head;
  int room;     // blocks that still fit
  int nearby;   // batches in `near`
  Block* near;  // batches put aside, at most a bundle
  Block* far;   // a bundle or null
};

struct Cache {
  FreeList lists[kClasses];
  char* chunk;  // the rest of the chunk that new blocks are cut from
  char* chunkEnd;
  Cache* nextIdle;
  Cache* nextMade;
};

struct Store {
  std::mutex lock;
  Block* bundles = nullptr;
  size_t bundleCount = 0;
  size_t carved = 0;  // blocks ever cut from a chunk

  void Add(Block* bundle) {
    const std::lock_guard guard(lock);
    bundle->next->link = bundles;
    bundles = bundle;
    ++bundleCount;
  }
};

struct Chunk {
  Chunk* next;
  void* unused;  // keeps the blocks behind it aligned
};

constinit Store stores[kClasses];
constinit std::mutex threadLock;  // guards what follows
constinit Chunk* chunks = nullptr;
constinit Cache* madeCaches = nullptr;  // all, in use or not
constinit Cache* idleCaches = nullptr;  // of threads that ended; the next thread goes on with one as it is
constinit int threadCount = 0;          // with a cache
constinit bool haveKey = false;
pthread_key_t key;

// Stands in until a thread's first block: holds nothing and has no room, so every call takes the slow road.
constinit Cache nobody{};
constinit thread_local Cache* ownCache = &nobody;

void LeaveThread(void* data) {
  auto* cache = static_cast<Cache*>(data);
  ownCache = &nobody;
  for (size_t c = 0; c < kClasses; ++c)
    if (Block* bundle = std::exchange(cache->lists[c].far, nullptr)) stores[c].Add(bundle);
  const std::lock_guard guard(threadLock);
  cache->nextIdle = idleCaches;
  idleCaches = cache;
  --threadCount;
}

void EnterThread() {
  const std::lock_guard guard(threadLock);
  Cache* cache = idleCaches;
  if (cache) {
    idleCaches = cache->nextIdle;
  } else {
    cache = static_cast<Cache*>(TakeFromSystem(sizeof(Cache)));
    *cache = Cache{};
    for (size_t c = 0; c < kClasses; ++c) cache->lists[c].room = BatchOf(c);
    cache->nextMade = madeCaches;
    madeCaches = cache;
  }
  if (!haveKey) haveKey = pthread_key_create(&key, LeaveThread) == 0;
  if (haveKey) pthread_setspecific(key, cache);
  ++threadCount;
  ownCache = cache;
}

void NewChunk(Cache& cache) {
  auto* chunk = static_cast<Chunk*>(TakeFromSystem(kChunk));
  cache.chunk = reinterpret_cast<char*>(chunk + 1);
  cache.chunkEnd = reinterpret_cast<char*>(chunk) + kChunk;
  const std::lock_guard guard(threadLock);
  chunk->next = chunks;
  chunks = chunk;
}

// Gives an empty list blocks: a batch put aside, one of the common store, or new ones.
void Refill(Cache& cache, size_t sizeClass) {
  FreeList& list = cache.lists[sizeClass];
  Store& store = stores[sizeClass];
  if (!list.near) {
    list.near = std::exchange(list.far, nullptr);
    if (!list.near) {
      const std::lock_guard guard(store.lock);
      if ((list.near = store.bundles)) {
        store.bundles = list.near->next->link;
        --store.bundleCount;
      }
    }
    if (list.near) list.nearby = kBundle;
  }
  if (list.near) {
    list.head = list.near;
    list.near = list.head->link;
    --list.nearby;
    list.room = 0;
    return;
  }
  const size_t size = (sizeClass + 1) * kGranule;
  if (cache.chunk + size > cache.chunkEnd) NewChunk(cache);
  const int before = list.room;
  while (list.room > 0 && cache.chunk + size <= cache.chunkEnd) {
    auto* block = reinterpret_cast<Block*>(cache.chunk);
    cache.chunk += size;
    block->next = list.head;
    list.head = block;
    --list.room;
  }
  const std::lock_guard guard(store.lock);
  store.carved += static_cast<size_t>(before - list.room);
}

[[gnu::noinline]] void* AllocateSlowly(size_t sizeClass) {
  if (ownCache == &nobody) EnterThread();
  FreeList& list = ownCache->lists[sizeClass];
  if (!list.head) Refill(*ownCache, sizeClass);
  Block* block = list.head;
  list.head = block->next;
  ++list.room;
  return block;
}

[[gnu::noinline]] void ReleaseSlowly(Block* block, size_t sizeClass) noexcept {
  if (ownCache == &nobody) {
    try {
      EnterThread();
    } catch (...) {
      return;  // no memory for a list: the block is lost, the caller goes on
    }
  }
  FreeList& list = ownCache->lists[sizeClass];
  if (list.room == 0) {
    if (list.nearby == kBundle) {
      if (list.far) stores[sizeClass].Add(list.far);
      list.far = std::exchange(list.near, nullptr);
      list.nearby = 0;
    }
    list.head->link = list.near;
    list.near = std::exchange(list.head, nullptr);
    ++list.nearby;
    list.room = BatchOf(sizeClass);
  }
  block->next = list.head;
  list.head = block;
  --list.room;
}

bool AllBlocksAreBack() {
  for (size_t c = 0; c < kClasses; ++c) {
    size_t batches = stores[c].bundleCount * kBundle, back = 0;
    for (const Cache* cache = madeCaches; cache; cache = cache->nextMade) {
      batches += static_cast<size_t>(cache->lists[c].nearby + (cache->lists[c].far ? kBundle : 0));
      back += static_cast<size_t>(BatchOf(c) - cache->lists[c].room);
    }
    if (back + batches * static_cast<size_t>(BatchOf(c)) != stores[c].carved) return false;
  }
  return true;
}

// When the process ends, static objects go before the functions that end a library; when the library alone is unloaded,
// its first ending function comes before them.
constinit bool haveStaticsEnded = false, isUnloadedAlone = false;
struct LastStatic {
  ~LastStatic() { haveStaticsEnded = true; }
} lastStatic;
__attribute__((destructor)) void BeginToEnd() { isUnloadedAlone = !haveStaticsEnded; }

// Gives the memory back to the system when every block has come back and no other thread can ask for one: the others
// have ended, or the library is unloaded alone, and then no thread uses it any more.
__attribute__((destructor(101))) void Unload() {
  DeleteLastingObjects();
  if (!haveKey) return;
  if (ownCache != &nobody) {
    pthread_setspecific(key, nullptr);
    LeaveThread(ownCache);
  }
  pthread_key_delete(key);
  haveKey = false;
  if ((threadCount > 0 && !isUnloadedAlone) || !AllBlocksAreBack()) return;
  for (Store& store : stores) {
    store.bundles = nullptr;
    store.bundleCount = store.carved = 0;
  }
  idleCaches = nullptr;
  while (Cache* cache = madeCaches) {
    madeCaches = cache->nextMade;
    std::free(cache);
  }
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
