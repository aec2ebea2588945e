#include "VekGetEnv.h"

#include <cstdlib>
#include <mutex>
#include <optional>
#include <string>
#include <unordered_map>

#include "VekLasting.h"

namespace {
struct Environment {
  std::mutex lock;
  std::unordered_map<std::string, std::optional<std::string>> values;  // as first read; nodes never move
};
}  // namespace

const char* VekGetEnv(const char* name) {
  if (!name) return nullptr;
  Environment& environment = VekLasting<Environment>();
  const std::lock_guard guard(environment.lock);
  auto [entry, isNew] = environment.values.try_emplace(name);
  if (isNew)
    if (const char* text = std::getenv(name)) entry->second = text;
  return entry->second ? entry->second->c_str() : nullptr;
}
