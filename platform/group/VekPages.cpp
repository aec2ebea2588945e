#include "VekPages.h"

#include <cstdlib>
#include <mutex>

#include "VekLasting.h"
#include "VekPooled.h"

namespace {

#ifdef PELMORA_SANITIZED
constexpr int kMostSpare = 0;  // the sanitizers see who uses a page too late
#else
constexpr int kMostSpare = 512;
#endif

struct Page {
  Page* next;
};

struct SparePages {
  std::mutex lock;
  Page* first = nullptr;
  int number = 0;
  ~SparePages() {
    while (Page* const page = first) first = page->next, std::free(page);
  }
};

}  // namespace

void* VekTakePage() {
  SparePages& spare = VekLasting<SparePages>();
  {
    const std::lock_guard guard(spare.lock);
    if (Page* const page = spare.first) {
      spare.first = page->next, --spare.number;
      return page;
    }
  }
  if (void* const page = std::malloc(kVekPage)) return page;
  VekThrowNoMoreMemory(kVekPage);
}

void VekReturnPage(void* memory) noexcept {
  if (!memory) return;
  SparePages& spare = VekLasting<SparePages>();
  {
    const std::lock_guard guard(spare.lock);
    if (spare.number < kMostSpare) {
      spare.first = new (memory) Page{spare.first}, ++spare.number;
      return;
    }
  }
  std::free(memory);
}
