#pragma once

#include <mutex>

#include "PelmoraExport.h"

// The locks around work that is not yet safe in several threads at once. A thread may take a lock again while it has
// it.
class PELMORA_EXPORT VekMathMutexList {
 public:
  static constexpr int kTypes = 16;

  static VekMathMutexList* GetMutexList() noexcept;  // null until locking was activated for the first time
  static void ActivateLockingMutex() noexcept;
  static void DeactivateLockingMutex() noexcept;     // the list stays: locks still held must be given back
  static bool UseMemOzm() noexcept { return true; }  // allocation is safe for threads

  // `type` 0 to 15; 2 surrounds a whole task, 9 the search for start points.
  void Lock(int type);
  void Unlock(int type);

 private:
  std::recursive_mutex mutexes_[kTypes];
};
