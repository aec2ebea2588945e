#include "VekGeometryContainer.h"

#include <algorithm>
#include <cstddef>
#include <deque>
#include <limits>
#include <mutex>
#include <new>
#include <unordered_map>
#include <vector>

#include "VekBody.h"
#include "VekCell.h"
#include "VekClosure.h"
#include "VekDisplayTable.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryAttributes.h"
#include "VekLasting.h"
#include "VekOzmnull.h"
#include "VekReferenceVisitor.h"
#include "VekRemovedGeometry.h"
#include "VekRunOfThread.h"

namespace {

class VekRootContainerOzm final : public VekOzmObject {
 public:
  const char* IsA() const override { return "VekRootContainerOzm"; }
};

// A list that has room for what most removals take along: they succeed where there is no memory left, too.
class Removed {
 public:
  void Add(VekGeometry* object) {
    if (count_ == kRoom) {
      more_.push_back(object);
      return;
    }
    own_[count_++] = object;
  }
  VekGeometry* TakeLast() {  // null without one
    if (more_.empty()) return count_ > 0 ? own_[--count_] : nullptr;
    VekGeometry* const last = more_.back();
    more_.pop_back();
    return last;
  }

 private:
  static constexpr size_t kRoom = 32;
  VekGeometry* own_[kRoom];
  size_t count_ = 0;
  std::vector<VekGeometry*> more_;
};

// The objects that the running removal of this thread still has to destroy: long chains must not nest.
struct Burial {
  Removed waiting;
};
thread_local Burial* burialOfThread = nullptr;

struct ImplicitBasis final : VekReferenceVisitor {
  void Part(const VekGeometry* object) override {
    if (object && !object->IsExplicit()) implicit.Add(const_cast<VekGeometry*>(object));
  }
  void Basis(const VekGeometry* object) override { Part(object); }
  Removed implicit;
};

}  // namespace

VekGeometryContainer::VekGeometryContainer(const Options& options)
    : pool_(std::make_unique<VekGeometryPool>()),
      index_(std::make_unique<VekTagIndex>()),
      root_(std::make_unique<VekRootContainerOzm>()),
      document_(options.document),
      shared_(VekTolerance(options.scale), options.resolution, options.c1Modeler,
              options.buildVersion ? options.buildVersion : kBuildVersion),
      implicit_(this, VekOzmImplicit),
      explicit_(this, VekOzmExplicit),
      protectedImplicit_(&implicit_),
      protectedExplicit_(&explicit_) {
  implicit_.implicit_ = explicit_.implicit_ = &implicit_;
  implicit_.Refresh(), explicit_.Refresh();
}

VekGeometryContainer::~VekGeometryContainer() { VekDeleteDisplayTable(display_.load()); }

VekGeometryContainer* VekGeometryContainer::Open(const Options& options) {
  if (!(options.scale > 0) || !(options.scale < std::numeric_limits<double>::infinity()) || !(options.resolution > 0) ||
      !(options.resolution < std::numeric_limits<double>::infinity()))
    VekGeometricObjectsInputError::Raise("The resolution of a container must be positive");
  return new VekGeometryContainer(options);
}

void VekGeometryContainer::FailOnClosed() {
  VekGeometricObjectsInputError::Raise("A container that was closed holds no geometry");
}

void VekGeometryContainer::SetScale(double scale, double resolution) {
  shared_.tolerance_ = VekTolerance(scale);
  shared_.resolution_ = resolution;
  implicit_.Refresh(), explicit_.Refresh();
}

uint8_t VekGeometryContainer::CountLevels(const VekGeometry* object) {
  struct Levels final : VekReferenceVisitor {
    void Part(const VekGeometry* target) override {
      if (target) below = std::max(below, target->levels_.load(std::memory_order_relaxed));
    }
    void Basis(const VekGeometry* target) override { Part(target); }
    uint8_t below = 0;
  } levels;
  object->VisitReferences(levels);
  return levels.below < kManyLevels ? static_cast<uint8_t>(levels.below + 1) : kManyLevels;
}

void VekGeometryContainer::RequireLevels(const std::vector<const VekGeometry*>& objects) {
  struct Levels final : VekReferenceVisitor {
    void Part(const VekGeometry* object) override {
      if (!object) return;
      const auto found = known.find(object);
      below = std::max(below, found == known.end() ? 1 : found->second);
    }
    void Basis(const VekGeometry* object) override { Part(object); }
    std::unordered_map<const VekGeometry*, int> known;
    int below = 0;
  } levels;
  for (const VekGeometry* const object : objects) {
    levels.below = 0;
    object->VisitReferences(levels);
    if (levels.below >= kMostLevels && !object->IsATypeOf(VekCell::kType) && !object->IsATypeOf(VekBody::kType))
      VekGeometricObjectsInputError::Raise("Objects stand on each other in too many levels");
    levels.known[object] = levels.below + 1;
  }
}

void VekGeometryContainer::Adopt(VekGeometry* object, int mode, uint32_t tag) {
  object->mode_ = static_cast<uint8_t>(mode);
  VekGeometryPool::MarkLive(object);
  try {
    const uint8_t levels = CountLevels(object);
    if (levels == kManyLevels) [[unlikely]]
      RequireLevels(VekCollectClosure({object}, [](const VekGeometry*, bool) { return false; }));
    object->levels_.store(levels, std::memory_order_relaxed);
    object->tag_ = tag;
    if (tag != 0) {
      index_->Insert(tag, object);
      edgeCurves_.NoteInserted(tag);
      if (tag <= leading_) leading_ = 0;
    } else {
      index_->Append(object, object->tag_, vekRunOfThread.model == this ? vekRunOfThread.number : 0);
    }
  } catch (...) {  // an object that is in no list would be lost, and hold what it is built on
    delete object;
    throw;
  }
  if (object->tag_ != 0) {
    if (vekRunOfThread.model == this && !vekRunOfThread.firstMade) vekRunOfThread.firstMade = object->tag_;
    return;
  }
  delete object;
  VekGeometricObjectsInputError::Raise("The container has no tags left");
}

void VekGeometryContainer::Remove(VekGeometry* object, int mode) {
  if (!object || !index_) return;  // operators may be deleted after their container was closed: the object is gone
  if (!object->holder_ || Of(object->holder_) != this) return VekOzmnull();
  if (mode == 1) object->cascades_ = 1;
  const uint64_t holds = object->holds_.fetch_and(~kAlive, std::memory_order_acq_rel);
  if (!(holds & kAlive))
    VekOzmnull();
  else if (holds == kAlive)
    Finish(object);
}

void VekGeometryContainer::TakeBack(uint32_t run, uint32_t first, uint32_t end) {
  while (VekGeometry* const object = index_->FindMadeBefore(end, first, run))
    if (!IsPending(object)) Remove(object, 0);
}

void VekGeometryContainer::Finish(VekGeometry* object) {
  // Destructors remove, too. An object for which there is no memory to queue it stays hidden until the container is
  // closed.
  if (burialOfThread) {
    try {
      burialOfThread->waiting.Add(object);
    } catch (const std::bad_alloc&) {
    }
    return;
  }
  Burial burial;
  burialOfThread = &burial;
  Bury(object);
  while (VekGeometry* const next = burial.waiting.TakeLast()) Of(next->holder_)->Bury(next);
  burialOfThread = nullptr;
}

void VekGeometryContainer::Bury(VekGeometry* object) {
  object->attributes_.reset();  // while what they name is still alive
  ImplicitBasis basis;
  try {
    if (object->cascades_) object->VisitReferences(basis);
  } catch (const std::bad_alloc&) {  // then the rest of them stays until the container is closed
  }
  const bool isWorking = !object->IsExplicit();
  index_->Remove(object->tag_);
  VekRemovedGeometry::Replace(object);
  VekGeometryPool::Bury(object, isWorking);
  // Objects that lose their last use by this wait in the queue of this thread, so that they can still be read.
  while (VekGeometry* const below = basis.implicit.TakeLast())
    if (below->holds_.load(std::memory_order_acquire) == kAlive) Remove(below, 1);
}

VekGeometry* VekGeometryContainer::Next(const VekGeometry* previous, unsigned typeId, int withImplicit) const {
  if (!index_) return nullptr;
  uint32_t leading = leading_, tag = previous ? previous->tag_ : leading;
  bool isLeading = !previous;
  for (; VekGeometry* const object = index_->After(tag); tag = object->tag_) {
    if (IsPending(object)) continue;
    if (isLeading && tag != leading) leading_.compare_exchange_strong(leading, tag);
    isLeading = false;
    if ((withImplicit || object->IsExplicit()) && (!typeId || object->IsATypeOf(typeId))) return object;
  }
  return nullptr;
}

VekGeometry* VekGeometryContainer::Find(uint32_t tag) const {
  VekGeometry* const object = index_ ? index_->Find(tag) : nullptr;
  return object && !IsPending(object) ? object : nullptr;
}

std::vector<VekGeometryUse<const VekGeometry>> VekGeometryContainer::HoldExplicit() {
  std::vector<VekGeometryUse<const VekGeometry>> held;
  if (!index_) FailOnClosed();
  index_->VisitAll([&held](const VekGeometry* object) {
    if (!object->IsExplicit()) return;
    held.emplace_back();
    // An object without this bit may be on its way out, and nobody can hold it back.
    uint64_t holds = object->holds_.load(std::memory_order_acquire);
    do {
      if (!(holds & kAlive)) return held.pop_back();
    } while (!object->holds_.compare_exchange_weak(holds, holds + kUse, std::memory_order_acq_rel));
    held.back() = object;
    object->holds_.fetch_sub(kUse, std::memory_order_acq_rel);  // not the last one
  });
  return held;
}

VekDisplayTable* VekGeometryContainer::GetDisplay(bool make) {
  VekDisplayTable* table = display_.load(std::memory_order_acquire);
  if (table || !make) return table;
  VekDisplayTable* const fresh = VekMakeDisplayTable();
  if (!display_.compare_exchange_strong(table, fresh, std::memory_order_acq_rel)) {  // another thread was faster
    VekDeleteDisplayTable(fresh);
    return table;
  }
  VekRememberDisplay(&explicit_, true);
  return fresh;
}

// The remains of the containers closed last.
struct VekGeometryContainer::Closed {
  std::mutex mutex;
  std::deque<VekGeometryContainer*> containers;
  ~Closed() {
    for (const VekGeometryContainer* const container : containers) delete container;
  }
};

void VekGeometryContainer::Close() {
  if (!open_.exchange(false)) return;
  if (GetDisplay(false)) {
    VekRememberDisplay(&explicit_, false);
    VekWriteShownGeometry(&explicit_, "close");
  }
  // Attributes first: they may remove geometry, and name objects that must be alive then.
  for (VekGeometry* object = nullptr; (object = index_->After(object ? object->tag_ : 0));) object->attributes_.reset();
  // Then every removal that was waiting for a user outside is completed. The newest first: they are built on the
  // others.
  std::vector<VekGeometry*> objects;
  for (VekGeometry* object = nullptr; (object = index_->After(object ? object->tag_ : 0));) {
    objects.push_back(object);
    object->Hold(kUse);  // keeps it readable until its turn comes
  }
  for (size_t i = objects.size(); i-- > 0;) {
    VekGeometry* const object = objects[i];
    const uint64_t references = static_cast<uint64_t>(object->references_.exchange(0));
    object->holds_.fetch_sub(references);
    const int locks = object->GetLockCount();
    for (int k = 0; k < locks; ++k) object->Unlock();
    if (references > 0 || locks > 0) VekGeometryPool::Keep(object);
  }
  for (size_t i = objects.size(); i-- > 0;) {
    objects[i]->holds_.fetch_and(~kAlive);
    objects[i]->LetGo(kUse);
  }
  // The remaining objects are used by something that is no geometry, or by themselves.
  while (VekGeometry* const object = index_->After(0)) {
    VekGeometryPool::Keep(object);
    Finish(object);
  }
  pool_.reset();
  index_.reset();
  VekDeleteDisplayTable(display_.exchange(nullptr));
  Closed& closed = VekLasting<Closed>();
  const std::lock_guard guard(closed.mutex);
  closed.containers.push_back(this);
  if (closed.containers.size() <= 256) return;
  delete closed.containers.front();
  closed.containers.pop_front();
}
