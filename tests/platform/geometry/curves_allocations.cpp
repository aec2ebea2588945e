#include "curves_allocations.h"

#include <cstdlib>
#include <new>

static thread_local long allocations = 0;
static thread_local bool fails = false;
long CountAllocations() { return allocations; }
void FailAllocations(bool fail) { fails = fail; }

#ifndef PELMORA_SANITIZED  // sanitizers bring their own; nothing is counted and nothing fails then
void* operator new(size_t size) {
  ++allocations;
  if (!fails)
    if (void* block = std::malloc(size ? size : 1)) return block;
  throw std::bad_alloc();
}
void operator delete(void* block) noexcept { std::free(block); }
void operator delete(void* block, size_t) noexcept { std::free(block); }
#endif
