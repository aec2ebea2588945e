#include "VekMathInterruption.h"

#include <utility>

#include "VekOzmInputError.h"
#include "VekRunOfThread.h"

namespace {

constexpr int kBetweenQuestions = 32;  // checks: steps are short, and a caller's answer may take its time

constinit thread_local const VekMathInterruption* innermost = nullptr;
constinit thread_local int checks = 0;

}  // namespace

VekMathInterruption::VekMathInterruption(VekInterruptFunction function) : before_(innermost), function_(function) {
  if (!function) return;
  if (!innermost) checks = 0;  // each run asks at the same places, and at the first of them
  innermost = this;
}
VekMathInterruption::VekMathInterruption(const std::atomic<bool>& isStopped) : before_(innermost), flag_(&isStopped) {
  innermost = this;
}
VekMathInterruption::~VekMathInterruption() { innermost = before_; }

bool VekMathInterruption::IsPossible() { return innermost != nullptr; }

void VekMathInterruption::Check() {
  if (!innermost) [[likely]]
    return;
  if (checks++ % kBetweenQuestions == 0) Ask(0, 100);
}

void VekMathInterruption::Ask(int done, int total) {
  for (const VekMathInterruption* asked = innermost; asked; asked = asked->before_)
    if (asked->IsStopped(done, total))
      (new VekOzmInputError(0x20022u, "Interrupted", "VekGeometricObjects"))->Throw(__FILE__, __LINE__);
}

bool VekMathInterruption::IsStopped(int done, int total) const {
  if (flag_) return flag_->load(std::memory_order_relaxed);
  if (before_ && before_->function_ == function_) return false;            // the same function is not called twice
  const void* const model = std::exchange(vekRunOfThread.model, nullptr);  // what the caller makes stays
  const bool isStopped = function_(done, total) != 0;
  vekRunOfThread.model = model;
  return isStopped;
}
