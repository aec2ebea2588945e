#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

// Long searches ask from time to time whether they shall go on. Who runs them lends them an interrupt function:
//
//   const VekMathInterruption interruptible(function);
//   system.Solve(...);  // throws a VekOzmInputError with the key "Interrupted" when the function answers non-zero
//
// It holds for the thread and until the object goes. Operators that are run with an interrupt function do so
// themselves, and those that they run in turn ask the same one.
class PELMORA_EXPORT VekMathInterruption {
 public:
  explicit VekMathInterruption(VekInterruptFunction function);
  ~VekMathInterruption();
  VekMathInterruption(const VekMathInterruption&) = delete;
  VekMathInterruption& operator=(const VekMathInterruption&) = delete;

  static VekInterruptFunction GetLent();  // null when there is none

  static void Check();  // for searches: once a step or a part, whatever that costs
  static void Ask(VekInterruptFunction function, int done, int total);  // throws when the answer is not 0

 private:
  VekInterruptFunction before_;
};
