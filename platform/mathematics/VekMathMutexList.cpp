#include "VekMathMutexList.h"

#include <atomic>

#include "VekLasting.h"
#include "VekMathPoolThread.h"
#include "VekMathThreadMap.h"

namespace {

// Geometry may be read and evaluated by several threads at once, including data that it builds at first use. So the
// locks around whole tasks (2) and around the search for start points (9) have nothing to guard, and tasks run side by
// side. Set it to false to check whether a fault comes from there.
constexpr bool kGeometryIsSafeForThreads = true;

bool IsNeeded(int type) {
  return type >= 0 && type < VekMathMutexList::kTypes && !(kGeometryIsSafeForThreads && (type == 2 || type == 9));
}

constinit std::atomic<VekMathMutexList*> list{nullptr};

constinit std::atomic<int> generation{1}, nextThread{0};
constinit thread_local int ownGeneration = 0, ownNumber = 0;

}  // namespace

VekMathMutexList* VekMathMutexList::GetMutexList() noexcept { return list.load(std::memory_order_acquire); }
void VekMathMutexList::ActivateLockingMutex() noexcept { list = &VekLasting<VekMathMutexList>(); }
void VekMathMutexList::DeactivateLockingMutex() noexcept {}
void VekMathMutexList::Lock(int type) {
  if (IsNeeded(type)) mutexes_[type].lock();
}
void VekMathMutexList::Unlock(int type) {
  if (IsNeeded(type)) mutexes_[type].unlock();
}

void VekMathThreadMap::Reset() noexcept {
  nextThread = 1;
  ownGeneration = ++generation;
  ownNumber = 0;
}
int VekMathThreadMap::GetCurrentThreadID() noexcept {
  if (const int current = generation; ownGeneration != current) {
    ownGeneration = current;
    ownNumber = nextThread++;
  }
  return ownNumber;
}

int VekMathPoolThread::_MaxThreads = 1;
