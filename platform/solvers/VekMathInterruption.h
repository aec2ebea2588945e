#pragma once

#include <atomic>

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

// Interrupts long searches. They call Check regularly, which calls the interrupt function of their thread. When that
// returns a value other than 0, Check throws a VekOzmInputError with the key "Interrupted":
//
//   while (...) {
//     VekMathInterruption::Check();
//
// The function need not be passed on: it is called for everything that the thread does as long as this object
// exists.
//
//   const VekMathInterruption interruptible(function);
//   system.Solve(...);
//
// Every run of an operator does this with the operator's interrupt function. Operators that it runs call that
// function, too, and their own.
class PELMORA_EXPORT VekMathInterruption {
 public:
  explicit VekMathInterruption(VekInterruptFunction function);  // null keeps the function of the enclosing run
  // For a thread that works for another one: its searches stop when that other thread sets the flag.
  explicit VekMathInterruption(const std::atomic<bool>& isStopped);
  ~VekMathInterruption();
  VekMathInterruption(const VekMathInterruption&) = delete;
  VekMathInterruption& operator=(const VekMathInterruption&) = delete;

  static bool IsPossible();  // whether this thread has an interrupt function or flag
  // Call it once in each step of every long loop. Only one of 32 calls calls the function: the others cost nanoseconds.
  static void Check();
  static void Ask(int done, int total);  // calls the function each time, with the progress

 private:
  bool IsStopped(int done, int total) const;

  const VekMathInterruption* const before_;
  VekInterruptFunction function_ = nullptr;
  const std::atomic<bool>* flag_ = nullptr;
};
