// Loads a caller of the library, and the library with it, uses both from threads that live on, and unloads them, a
// hundred times: they must really go each time, and take their memory along.
#include <dlfcn.h>
#include <malloc.h>

#include <algorithm>
#include <atomic>
#include <barrier>
#include <chrono>
#include <cstdio>
#include <thread>
#include <vector>

namespace {

constexpr int kTimes = 100, kThreads = 3;
constexpr size_t kAllowedGrowth = 64 * 1024;  // of the heap, after the first ten times

int Fail(const char* what) {
  const char* const reason = dlerror();
  std::fprintf(stderr, "%s %s\n", what, reason ? reason : "");
  std::_Exit(1);
}

// Threads that were there before the library and are there after it. Each calls what they are given, once a round.
class Users {
 public:
  Users() {
    for (int i = 0; i < kThreads; ++i)
      threads_.emplace_back([this] {
        for (rounds_.arrive_and_wait(); use_; rounds_.arrive_and_wait()) {
          wrong_ += use_();
          rounds_.arrive_and_wait();
        }
      });
  }
  ~Users() {
    use_ = nullptr;
    rounds_.arrive_and_wait();
  }
  int Call(int (*use)()) {
    use_ = use;
    rounds_.arrive_and_wait();
    rounds_.arrive_and_wait();
    return wrong_;
  }

 private:
  int (*use_)() = nullptr;
  std::atomic<int> wrong_{0};
  std::barrier<> rounds_{kThreads + 1};
  std::vector<std::jthread> threads_;
};

}  // namespace

int main(int count, char** arguments) {
  if (count != 3) return Fail("usage: test_load_unload LIBRARY CALLER");
  Users users;
  size_t heapAtStart = 0;
  double fastest = 1e9;
  for (int i = 0; i < kTimes; ++i) {
    const auto start = std::chrono::steady_clock::now();
    void* const library = dlopen(arguments[1], RTLD_NOW | RTLD_LOCAL);
    const std::chrono::duration<double, std::milli> duration = std::chrono::steady_clock::now() - start;
    fastest = std::min(fastest, duration.count());
    void* const caller = dlopen(arguments[2], RTLD_NOW | RTLD_LOCAL);
    if (!library || !caller) return Fail("not loaded:");
    const auto use = reinterpret_cast<int (*)()>(dlsym(caller, "UseLibrary"));
    if (!use) return Fail("nothing to call:");
    if (users.Call(use) != 0) return Fail("a wrong result");
    dlclose(caller);
    dlclose(library);
    if (dlopen(arguments[1], RTLD_NOLOAD | RTLD_LAZY)) return Fail("still there after unloading");
    if (i == 10) heapAtStart = mallinfo2().uordblks;
  }
  const size_t heap = mallinfo2().uordblks;
  std::printf("loaded in %.2f ms; heap %zu, then %zu\n", fastest, heapAtStart, heap);
  std::fflush(stdout);
  return heap > heapAtStart + kAllowedGrowth ? Fail("memory stays behind") : 0;
}
