/*
 * Remembers which tags a failed run has used, so that the operator's destructor can remove what
 * was made. The constructor marks the thread's outermost run, Abandon stores the range of tags in
 * a list shared by all threads, and TakeBack later finds the entries by the operator's address.
 */
#include "VekUndoableRun.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <new>
#include <vector>

#include "VekGeometryContainer.h"
#include "VekLasting.h"
#include "VekOzmOperator.h"

namespace {

struct AbandonedRun {
  const VekOzmOperator* op;
  const VekGeoFactory* factory;
  uint32_t number, first, end;  // the tags of what it made lie between the last two
};
struct AbandonedRuns {
  std::mutex mutex;
  std::vector<AbandonedRun> runs;
};
constinit std::atomic<int> abandonedCount{0};  // hardly ever more than 0

}  // namespace

VekUndoableRun::VekUndoableRun(const VekOzmOperator& op, const VekGeoFactory* factory)
    : isOutermost_(factory && !vekRunOfThread.number), op_(op), factory_(factory) {
  if (isOutermost_) vekRunOfThread = {VekGeometryContainer::Of(factory), op.GetSessionIdentifier(), 0};
}

void VekUndoableRun::Abandon() noexcept {
  // A first tag of 0 means that the run made nothing.
  if (!isOutermost_ || !vekRunOfThread.firstMade) return;
  // The next free tag closes the range, so objects made later stay outside it.
  const uint32_t end = VekGeometryContainer::Of(factory_)->GetIndex().GetNextTag();
  try {
    AbandonedRuns& all = VekLasting<AbandonedRuns>();
    const std::lock_guard guard(all.mutex);
    all.runs.push_back({&op_, factory_, vekRunOfThread.number, vekRunOfThread.firstMade, end});
    ++abandonedCount;
  } catch (const std::bad_alloc&) {  // then the rest stays until the container is closed
  }
}

void VekUndoableRun::TakeBack(const VekOzmOperator& op) noexcept {
  if (abandonedCount.load(std::memory_order_relaxed) == 0) [[likely]]
    return;
  AbandonedRuns& all = VekLasting<AbandonedRuns>();
  // An operator that failed in several runs has several entries.
  for (;;) {
    std::unique_lock guard(all.mutex);
    const auto run = std::find_if(all.runs.begin(), all.runs.end(), [&](const AbandonedRun& r) { return r.op == &op; });
    if (run == all.runs.end()) return;
    const AbandonedRun left = *run;
    all.runs.erase(run);
    --abandonedCount;
    // The removal works on a copy, without holding the lock.
    guard.unlock();
    if (left.factory->GetStatus() == 0)
      VekGeometryContainer::Of(left.factory)->TakeBack(left.number, left.first, left.end);
  }
}
