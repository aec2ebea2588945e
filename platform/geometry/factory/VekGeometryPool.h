#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <mutex>

// The memory of one container's objects, in slabs by size. A removed object leaves its block, with a shell in it, in a
// queue: the oldest blocks are used again only when the queue of their size is long, so that pointers to removed
// objects are recognised for a long time. Working geometry has shorter queues of its own: operators make and remove it
// by the million, and memory that was used lately is many times faster than new one. Safe between threads.
class VekGeometryPool {
 public:
  enum State : uint8_t { kFree, kLive, kRemoved };

  VekGeometryPool();
  ~VekGeometryPool();  // frees every slab except those that Keep has marked
  VekGeometryPool(const VekGeometryPool&) = delete;
  VekGeometryPool& operator=(const VekGeometryPool&) = delete;

  void* Allocate(size_t size);                             // state kFree until MarkLive
  static void MarkLive(void* block);                       // holds an object that callers can use
  static void Release(void* block) noexcept;               // of an object that nobody knew: usable at once
  static void Bury(void* block, bool isWorking) noexcept;  // holds a shell from now on
  static void Keep(void* block) noexcept;  // somebody outside still holds the object: its slab outlives the pool

  // Returns what is stored at an address. Any pointer is allowed, because only existing slabs are read. kFree for
  // addresses that are no object of a living pool.
  static State Look(const void* address) noexcept;

  static constexpr size_t kSmallestBlock = 128;  // room for a shell and the link of the queue

 private:
  struct Slab;
  struct Queue {  // of shells
    void *oldest = nullptr, *newest = nullptr;
    size_t length = 0;
  };
  struct Class {  // blocks of one size
    std::atomic_flag busy = ATOMIC_FLAG_INIT;
    Slab* slab = nullptr;      // the one that fresh blocks come from
    void* released = nullptr;  // a stack
    Queue buried[2];           // of explicit and of working geometry
  };
  static constexpr size_t kStep = 64, kClasses = 129;  // larger objects get slabs of their own

  static Slab* SlabOf(const void* block);
  static void*& LinkOf(void* block, size_t blockSize);
  static void* TakeOldest(Class& blocks, size_t blockSize);  // null while no queue is long enough
  Slab* AddSlab(size_t blockSize);

  Class classes_[kClasses];
  std::mutex growing_;
  Slab* slabs_ = nullptr;
};
