// Loads the library, uses its memory from two threads, and unloads it, a hundred times: it must really go each time,
// and take its memory along.
#include <dlfcn.h>
#include <malloc.h>

#include <cstdio>
#include <thread>

namespace {

constexpr int kTimes = 100;
constexpr size_t kAllowedGrowth = 64 * 1024;  // of the heap, after the first ten times

int Fail(const char* what) {
  std::fprintf(stderr, "%s %s\n", what, dlerror());
  return 1;
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) return Fail("usage: test_load_unload LIBRARY");
  size_t heapAtStart = 0;
  for (int i = 0; i < kTimes; ++i) {
    void* library = dlopen(arguments[1], RTLD_NOW | RTLD_LOCAL);
    if (!library) return Fail("not loaded:");
    // Found by their linker names: void* VekAllocateBlock(size_t), void VekReleaseBlock(void*, size_t)
    const auto allocate = reinterpret_cast<void* (*)(size_t)>(dlsym(library, "_Z16VekAllocateBlockm"));
    const auto release = reinterpret_cast<void (*)(void*, size_t)>(dlsym(library, "_Z15VekReleaseBlockPvm"));
    if (!allocate || !release) return Fail("no memory functions:");
    void* block = allocate(40);
    std::thread([&] { release(block, 40), block = allocate(100); }).join();
    release(block, 100);
    dlclose(library);
    if (dlopen(arguments[1], RTLD_NOLOAD | RTLD_LAZY)) return Fail("still there after unloading");
    if (i == 10) heapAtStart = mallinfo2().uordblks;
  }
  const size_t heap = mallinfo2().uordblks;
  std::printf("heap %zu, then %zu\n", heapAtStart, heap);
  return heap > heapAtStart + kAllowedGrowth ? Fail("memory stays behind") : 0;
}
