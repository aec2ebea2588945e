/*
 * Reads debug switches from the environment, records live objects by address and writes simple
 * traces to the standard streams. VekOzmDebugAvailable keeps the answer of its first call, whereas
 * the other readers look their variable up at every call. A VekTrace combines both in its
 * constructor, so a later change of the environment does not reach it.
 */
#include "VekMathDebug.h"

#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "VekCompactCallStackManager.h"
#include "VekGetEnv.h"
#include "VekOzmDebugAvailable.h"
#include "VekOzmDeclareLibraryLoading.h"
#include "VekOzmIsUnderQBR.h"
#include "VekOzmScaleValue.h"
#include "VekSysCheckFailure.h"
#include "VekTrace.h"

int VekMathDebug::_Once = 0;
VekMathDebug* VekMathDebug::_Debug = nullptr;

bool VekOzmDebugAvailable() noexcept {
  static const bool available = [] {
    const char* text = VekGetEnv("VekOzmDebug");
    // Unset, empty and exactly "0" mean off; other text, even "00", means on.
    return text && *text && std::strcmp(text, "0") != 0;
  }();
  return available;
}

int VekMathDebug::_integerGetEnv(const char* name) {
  const char* text = VekGetEnv(name);
  // The clamp precedes the narrowing to int: "9999999999" gives 2147483647. Text without a leading
  // number gives 0.
  return text ? static_cast<int>(std::clamp<long long>(std::strtoll(text, nullptr, 10), INT_MIN, INT_MAX)) : 0;
}
int VekMathDebug::_longGetEnv(const char* name) { return _integerGetEnv(name); }
int VekMathDebug::integerGetEnv(const char* name) { return _integerGetEnv(name); }
double VekMathDebug::_doubleGetEnv(const char* name) {
  const char* text = VekGetEnv(name);
  return text ? std::strtod(text, nullptr) : 0.0;
}
const char* VekMathDebug::_stringGetEnv(const char* name) { return VekGetEnv(name); }

void VekMathDebug::_RecordCreation(const void* object) {
  const std::lock_guard guard(lock_);
  // A set of addresses: recording the same one twice counts once, and erasing an unknown one
  // changes nothing.
  live_.insert(object);
}
void VekMathDebug::_RecordDeletion(const void* object) {
  const std::lock_guard guard(lock_);
  live_.erase(object);
}
int VekMathDebug::GetNumberOfLiveObjects() const {
  const std::lock_guard guard(lock_);
  return static_cast<int>(live_.size());
}

VekOzmScaleCategory ReadVekOzmScaleCategoryEnvValue(double& value) {
  value = VekMathDebug::_doubleGetEnv("OzmScaleValue");
  if (!(value > 0) || value > 1e300) value = 0;  // not a number and infinity count as unset
  return value > 0 ? VekTolerance::ConvertScaleToScaleCategory(value) : 0;
}
bool IsOzmScaleValue_Activated() {
  double value = 0;
  return ReadVekOzmScaleCategoryEnvValue(value) != 0;
}

void VekOzmDeclareLibraryLoading(VekOzmLibraryName library) {
  if (VekOzmDebugAvailable()) std::fprintf(stderr, "library %d loaded\n", library);
}

void VekSysCheckFailure(const char* expression, const char* file, int line) {
  std::fprintf(stderr, "check failed: %s (%s, line %d)\n", expression ? expression : "", file ? file : "", line);
}

void VekCompactCallStackManager::SetDepth(int) {}
void VekCompactCallStackManager::Dump(int, int) { std::fputs("no call stack\n", stderr); }

VekTrace::VekTrace(const char* name, const char* title, int, const char* output, int)
    : name_(name ? name : ""),
      title_(title ? title : ""),
      toError_(output && std::strcmp(output, "STDERR") == 0),
      active_(VekOzmDebugAvailable() && VekMathDebug::_integerGetEnv(name) != 0) {}

void VekTrace::Write(const char* text) {
  if (!active_ || !text) return;
  std::FILE* const file = toError_ ? stderr : stdout;
  // exchange returns the previous value, so the title is printed once, and a trace that never
  // writes leaves no title behind.
  if (!titled_.exchange(true)) std::fprintf(file, "%s: %s\n", name_.c_str(), title_.c_str());
  std::fputs(text, file);
}

namespace {
// Constant initialisation lets static objects open a Batch before main. A count, not a flag,
// allows overlap: when one of two batches ends, 1 is left and IsUnderQBR stays true.
constinit std::atomic<int> batches{0};
}
bool VekOzmIsUnderQBR::IsUnderQBR() noexcept { return batches.load(std::memory_order_relaxed) > 0; }
VekOzmIsUnderQBR::Batch::Batch() noexcept { ++batches; }
VekOzmIsUnderQBR::Batch::~Batch() { --batches; }
