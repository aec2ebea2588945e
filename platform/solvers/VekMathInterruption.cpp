#include "VekMathInterruption.h"

#include "VekOzmInputError.h"

namespace {

constexpr int kBetweenQuestions = 32;  // checks: steps are short, and a caller's answer may take its time

constinit thread_local VekInterruptFunction lent = nullptr;
constinit thread_local int checks = 0;

}  // namespace

VekMathInterruption::VekMathInterruption(VekInterruptFunction function) : before_(lent) { lent = function; }
VekMathInterruption::~VekMathInterruption() { lent = before_; }

VekInterruptFunction VekMathInterruption::GetLent() { return lent; }

void VekMathInterruption::Check() {
  if (!lent) [[likely]]
    return;
  if (++checks % kBetweenQuestions == 0) Ask(lent, 0, 100);
}

void VekMathInterruption::Ask(VekInterruptFunction function, int done, int total) {
  if (function(done, total) == 0) return;
  (new VekOzmInputError(0x20022u, "Interrupted", "VekGeometricObjects"))->Throw(__FILE__, __LINE__);
}
