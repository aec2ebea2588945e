#include "VekCGAMEM_BeforeExit.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <vector>

#include "VekLasting.h"

namespace {

struct Hooks {
  std::mutex lock;
  std::vector<int (*)()> functions;
};

void RunLastHook() {
  Hooks& hooks = VekLasting<Hooks>();
  int (*function)() = nullptr;
  {
    const std::lock_guard guard(hooks.lock);
    if (hooks.functions.empty()) return;
    function = hooks.functions.back();
    hooks.functions.pop_back();
  }
  try {
    function();
  } catch (...) {  // there is no caller left to report to, and the other hooks must run
  }
}

}  // namespace

void VekCGAMEM_BeforeExit(int (*function)()) {
  if (!function) return;
  Hooks& hooks = VekLasting<Hooks>();
  const std::lock_guard guard(hooks.lock);
  if (std::find(hooks.functions.begin(), hooks.functions.end(), function) != hooks.functions.end()) return;
  hooks.functions.push_back(function);
  std::atexit(RunLastHook);  // one each: it then runs before any static object that was there already is destroyed
}
