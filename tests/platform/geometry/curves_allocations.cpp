/*
 * Replaces global operator new and delete so that each thread counts its allocations and can have
 * them throw std::bad_alloc past a limit.
 */
#include "curves_allocations.h"

#include <climits>
#include <cstdlib>
#include <new>

static thread_local long allocations = 0;
static thread_local long most = LONG_MAX;
long CountAllocations() { return allocations; }
// With 10 calls made, after = 2 lets two more through; the 13th throws.
void FailAllocations(bool fail, long after) { most = fail ? allocations + after : LONG_MAX; }

#ifndef PELMORA_SANITIZED  // sanitizers bring their own; nothing is counted and nothing fails then
void* operator new(size_t size) {
  if (++allocations <= most)
    if (void* block = std::malloc(size ? size : 1)) return block;
  throw std::bad_alloc();
}
void operator delete(void* block) noexcept { std::free(block); }
void operator delete(void* block, size_t) noexcept { std::free(block); }
#endif
