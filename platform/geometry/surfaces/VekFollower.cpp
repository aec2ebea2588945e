/*
 * Keeps a linked list of the followers of a surface and passes a redefinition down the chain.
 * Follow and the destructor edit the list, ForgetAll cuts the followers loose when their leader
 * ends, and TellAll walks it; whoever touches the links holds the one mutex.
 */
#include "VekFollower.h"

#include <mutex>
#include <vector>

#include "VekWrappingSurface.h"

namespace {

std::mutex mutex;  // for the followers of all surfaces: they are made and removed by any thread

struct Change {
  const VekSurface* leader;
  double scaleU;
};
// What this thread still has to tell: long chains of offsets must not nest.
thread_local std::vector<Change>* changesOfThread = nullptr;

}  // namespace

void VekFollower::Follow(const VekSurface& leader, VekWrappingSurface& owner) {
  const std::lock_guard guard(mutex);
  leader_ = &leader, owner_ = &owner;
  next_ = leader.followers_.load(std::memory_order_relaxed);
  if (next_) next_->previous_ = this;
  leader.followers_.store(this, std::memory_order_release);
}

VekFollower::~VekFollower() {
  if (!owner_) return;
  const std::lock_guard guard(mutex);
  // Read under the lock, because ForgetAll may clear it from another thread.
  if (!leader_) return;
  if (next_) next_->previous_ = previous_;
  if (previous_)
    previous_->next_ = next_;
  else
    leader_->followers_.store(next_, std::memory_order_release);
}

void VekFollower::ForgetAll(const VekSurface& leader) {
  const std::lock_guard guard(mutex);
  for (VekFollower* next = leader.followers_; next; next = next->next_) next->leader_ = nullptr;
}

void VekFollower::TellAll(const VekSurface& leader, double scaleU) {
  // FollowReference may come back here in the same thread while the mutex is held. Locking again
  // would block, so the change goes on the list that the outer call works off.
  if (changesOfThread) return changesOfThread->push_back({&leader, scaleU});
  std::vector<Change> changes{{&leader, scaleU}};
  const std::lock_guard guard(mutex);
  struct Scope {
    explicit Scope(std::vector<Change>* changes) { changesOfThread = changes; }
    ~Scope() { changesOfThread = nullptr; }
  } const scope(&changes);
  while (!changes.empty()) {
    const Change change = changes.back();
    changes.pop_back();
    for (VekFollower* next = change.leader->followers_; next; next = next->next_)
      next->owner_->FollowReference(change.scaleU);
  }
}
