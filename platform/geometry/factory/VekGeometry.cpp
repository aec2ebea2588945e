/*
 * Keeps geometry objects alive and tracks what they stand on. One atomic word, holds_, counts uses
 * and locks together with the share an object has while alive; whoever takes the last of it hands
 * the object to its container to finish. Locks spread: the first lock on an object locks what it
 * refers to, and the last unlock lets that go again. Changes are counted for the object and for
 * the whole program, and refresh these locks. New references are first tested by RequireBasis,
 * which keeps circles out, since locking would follow them without end.
 */
#include "VekGeometry.h"

#include <algorithm>
#include <new>
#include <unordered_set>

#include "VekAllChanges.h"
#include "VekClosure.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryAttributes.h"
#include "VekGeometryContainer.h"
#include "VekGeometryPool.h"
#include "VekGeometryUse.h"
#include "VekLasting.h"
#include "VekLocked.h"
#include "VekMathBox.h"
#include "VekOzmAttribute.h"
#include "VekOzmnull.h"
#include "VekReferenceVisitor.h"

namespace {

constexpr uint64_t kAlive = VekGeometryContainer::kAlive, kLock = VekGeometryContainer::kLock,
                   kLocks = VekGeometryContainer::kLocks, kUse = VekGeometryContainer::kUse,
                   kUses = VekGeometryContainer::kUses;

// For objects that belong to no container.
VekGeometryPool& LoosePool() { return VekLasting<VekGeometryPool>(); }

}  // namespace

VEK_CLASS_RECORD(VekOzmObject, VekOzmVirtual)
VEK_CLASS_RECORD(VekGeometry, VekOzmObject)

VekGeometry::VekGeometry(VekGeoFactory* holder)
    : holder_(holder ? VekGeometryContainer::Of(holder)->GetFace(VekOzmExplicit) : nullptr), holds_(kAlive) {}

VekGeometry::~VekGeometry() = default;

// Memory comes from the pool of the container, or from a shared one for objects without a holder.
// Release needs only the block, so deleting works the same for both.
void* VekGeometry::operator new(size_t size, VekGeoFactory* holder) {
  return (holder ? VekGeometryContainer::Of(holder)->GetPool() : LoosePool()).Allocate(size);
}
// The language calls this form when a constructor throws after the placement new above.
void VekGeometry::operator delete(void* block, VekGeoFactory*) noexcept { VekGeometryPool::Release(block); }
void VekGeometry::operator delete(void* block, size_t) noexcept {
  if (block) VekGeometryPool::Release(block);
}

// The constructor stores the explicit face for every object, whichever factory made it. Which face
// was really used is therefore passed on separately here.
void VekAdoptGeometry(VekGeoFactory* factory, VekGeometry* object) {
  VekGeometryContainer* const container = VekGeometryContainer::Of(factory);
  container->Adopt(object, factory == container->GetFace(VekOzmImplicit) ? VekOzmImplicit : VekOzmExplicit);
}

void VekGeometry::GetBoundingBox(VekMathBox& box) const { box.SetEmpty(); }
void VekGeometry::VisitReferences(VekReferenceVisitor&) const {}

// The first argument is ignored, and mode alone selects the face. An object without a holder has
// no container and gives null.
VekGeoFactory* VekGeometry::GetContainer(int, int mode) const {
  return holder_ ? VekGeometryContainer::Of(holder_)->GetFace(mode) : nullptr;
}
const VekTolerance& VekGeometry::GetToleranceObject() const {
  return holder_ ? holder_->GetToleranceObject() : VekGetDefaultTolerance();
}

// --- counts

void VekGeometryUseBase::Add(const VekGeometry* target) noexcept {
  if (target) target->Hold(kUse);
}
void VekGeometryUseBase::Release(const VekGeometry* target) noexcept {
  if (target) target->LetGo(kUse);
}
void VekLockBase::Add(const VekGeometry* target) noexcept {
  if (target) target->Lock();
}
void VekLockBase::Release(const VekGeometry* target) noexcept {
  if (target) target->Unlock();
}

// fetch_sub returns the value before the subtraction, so equality means that nothing is left, and
// only one thread can see it. As holds_ starts with kAlive, giving back uses does not end the
// object while that share stands. The object may be gone after this call.
void VekGeometry::LetGo(uint64_t unit) const {
  if (holds_.fetch_sub(unit, std::memory_order_acq_rel) == unit)
    VekGeometryContainer::Of(holder_)->Finish(const_cast<VekGeometry*>(this));
}

// Counted in references_ as well as in holds_, so that a release without a matching reference can
// be told from one that takes away the use of somebody else.
void VekGeometry::AddReference() const {
  references_.fetch_add(1, std::memory_order_relaxed);
  Hold(kUse);
}
void VekGeometry::ReleaseReference() const {
  // A surplus release is undone: from 0 the count goes to -1 and back to 0, and holds_ is not
  // touched. Relaxed order is enough, because LetGo orders the accesses that matter.
  if (references_.fetch_sub(1, std::memory_order_relaxed) <= 0) {
    references_.fetch_add(1, std::memory_order_relaxed);
    VekOzmnull();
    return;
  }
  LetGo(kUse);
}
// A single use does not count as used, and locks are left out altogether.
int VekGeometry::IsUsed() const { return (holds_.load(std::memory_order_acquire) & kUses) > 1; }
int VekGeometry::GetUseCount() const {
  // Read once, so that uses and locks are of the same moment. Two uses and one lock give 4,
  // because the count starts at 1.
  const uint64_t holds = holds_.load(std::memory_order_acquire);
  return 1 + static_cast<int>((holds & kUses) + (holds & kLocks) / kLock);
}
int VekGeometry::GetLockCount() const {
  return static_cast<int>((holds_.load(std::memory_order_acquire) & kLocks) / kLock);
}

// --- locks

void VekGeometry::Lock() const {
  // Only the lock that finds none before it has to spread; later ones merely count.
  if ((holds_.fetch_add(kLock, std::memory_order_acq_rel) & kLocks) == 0) SettleLocks();
}

void VekGeometry::Unlock() const {
  uint64_t holds = holds_.load(std::memory_order_acquire);
  do {
    // An unlock without a lock changes nothing. A failed exchange reloads holds, so this test is
    // repeated with the fresh value.
    if ((holds & kLocks) == 0) return VekOzmnull();
    // The last lock turns into a use for a moment: the object must not go while its own locks are let go.
  } while (!holds_.compare_exchange_weak(holds, (holds & kLocks) == kLock ? holds - kLock + kUse : holds - kLock,
                                         std::memory_order_acq_rel));
  if ((holds & kLocks) != kLock) return;
  SettleLocks();
  // Gives back the use that stood in for the last lock. This may finish the object, so nothing may
  // touch it afterwards.
  LetGo(kUse);
}

// Brings the locks on referenced objects in line with whether this object is locked now, not with
// why it was called. If another thread locks again between an unlock and this point, the locks
// simply stay.
void VekGeometry::SettleLocks() const {
  // A spin lock for locked_ and lockedMore_. The inner loop only reads, so waiting threads do not
  // keep writing to the same memory.
  while (settling_.exchange(1, std::memory_order_acquire))
    while (settling_.load(std::memory_order_relaxed)) {
    }
  const VekGeometry* const first = locked_;
  if (holds_.load(std::memory_order_acquire) & kLocks) {
    // Locks what is not locked yet: everything the first time, the new basis after a change in place.
    struct Locker final : VekReferenceVisitor {
      explicit Locker(const VekGeometry* object) : object(object) {}
      void Part(const VekGeometry* target) override {
        // The first target sits in locked_ and needs no allocation; only further ones go to the
        // list. The object itself is passed over, as locking it here would wait for its own
        // settling_ for ever.
        if (!target || target == object || target == object->locked_) return;
        if (!object->locked_)
          object->locked_ = target;
        else if (!NoteAnother(target))
          return;
        target->Lock();
      }
      // False for one that is locked already. Where there is no memory to note it, it stays unlocked: it cannot vanish
      // below the object, and whoever locks that expects no error.
      bool NoteAnother(const VekGeometry* target) const {
        try {
          if (!object->lockedMore_) object->lockedMore_ = std::make_unique<std::vector<const VekGeometry*>>();
          std::vector<const VekGeometry*>& more = *object->lockedMore_;
          constexpr size_t kFew = 16;
          // Short lists are searched directly. Once there are 17 entries, a set built from the
          // list takes over, so that an object with many references does not take quadratic time.
          if (more.size() <= kFew) {
            if (std::find(more.begin(), more.end(), target) != more.end()) return false;
          } else {
            if (known.empty()) known.insert(more.begin(), more.end());
            if (!known.insert(target).second) return false;
          }
          more.push_back(target);
          return true;
        } catch (const std::bad_alloc&) {
          return false;
        }
      }
      void Basis(const VekGeometry* target) override { Part(target); }
      const VekGeometry* object;
      mutable std::unordered_set<const VekGeometry*> known;  // the same as the list, once that is long
    } locker(this);
    VisitReferences(locker);
    settling_.store(0, std::memory_order_release);
    return;
  }
  // The targets are moved to local variables and unlocked after settling_ is free. Unlocking can
  // run down a long chain, and another thread may meanwhile lock this object and begin a new list.
  const std::unique_ptr<std::vector<const VekGeometry*>> more = std::move(lockedMore_);
  locked_ = nullptr;
  // Runs while settling_ is still held: an override that locks this object would wait for ever.
  OnUnlocked();
  settling_.store(0, std::memory_order_release);
  if (first) first->Unlock();
  if (more)
    for (const VekGeometry* const target : *more) target->Unlock();
}

// Starts at 1, so a reader that remembers 0 finds a difference at its first look.
static std::atomic<uint64_t> allChanges{1};

uint64_t VekGetCounterOfAllChanges() { return allChanges.load(std::memory_order_acquire); }

void VekCountChange() { allChanges.fetch_add(1, std::memory_order_acq_rel); }

void VekGeometry::MarkChanged() {
  changes_.fetch_add(1, std::memory_order_acq_rel);
  VekCountChange();
  // Locks what the change has newly brought in. What the object no longer refers to stays locked
  // until its last unlock.
  if (GetLockCount() > 0) SettleLocks();
}

// To be called before the new basis is stored, as the test for circles walks from the basis
// downwards.
void VekGeometry::RequireBasis(const VekGeometry* basis) const {
  if (!basis) return;
  if (basis->GetState() != 0 || basis->holder_ != holder_)
    VekGeometricObjectsInputError::Raise("An object can only be put onto a living one of its container");
  // The basis and everything it stands on. Finding this object among them means the new reference
  // would close a circle.
  std::vector<const VekGeometry*> chain = VekCollectClosure({basis}, [](const VekGeometry*, bool) { return false; });
  if (std::find(chain.begin(), chain.end(), this) != chain.end())
    VekGeometricObjectsInputError::Raise("An object cannot stand on itself");
  chain.push_back(this);
  VekGeometryContainer::RequireLevels(chain);
  // A basis at level 3 puts this object at 4 at least. The sum is capped before the cast to
  // uint8_t; the plus sign turns the constant into an int like the sum, as std::min needs one
  // type.
  const int above = std::min(basis->levels_.load(std::memory_order_relaxed) + 1, +VekGeometryContainer::kManyLevels);
  levels_.store(std::max(VekGeometryContainer::CountLevels(this), static_cast<uint8_t>(above)),
                std::memory_order_relaxed);
  if (holder_) VekGeometryContainer::Of(holder_)->GetEdgeCurves().NoteBasis(this, basis);
}

// --- attributes

VekGeometryAttributes::~VekGeometryAttributes() {
  // Each entry leaves the list before its attribute is deleted, so a destructor looking there does
  // not find itself. Links hold a null attribute, whose deletion does nothing; the linked object
  // is not owned.
  while (!entries.empty()) {
    VekOzmAttribute* const last = entries.back().attribute;
    entries.pop_back();
    delete last;
  }
}
VekGeometryAttributes::Entry* VekGeometryAttributes::Find(int key, int kind) {
  for (Entry& entry : entries)
    if (entry.key == key && entry.kind == kind) return &entry;
  return nullptr;
}

VekOzmAttribute* VekGeometry::GetAttribute(int key, int kind) const {
  const VekGeometryAttributes::Entry* const entry = attributes_ ? attributes_->Find(key, kind) : nullptr;
  return entry ? entry->attribute : nullptr;
}
void VekGeometry::SetAttribute(VekOzmAttribute* attribute, int key, int kind) {
  // Setting the same attribute again must stop here: the removal below would delete it, and the
  // list would then keep a dangling pointer. Any other attribute under this key and kind is owned
  // and gets deleted.
  if (GetAttribute(key, kind) == attribute && attribute) return;
  RemoveAttribute(key, kind);
  if (!attribute) return;
  if (!attributes_) attributes_ = std::make_unique<VekGeometryAttributes>();
  attributes_->entries.push_back({key, kind, attribute, nullptr, 0});
}
void VekGeometry::SetAttribute(VekGeometry* linked, int key, int kind) {
  RemoveAttribute(key, kind);
  if (!linked) return;
  if (!attributes_) attributes_ = std::make_unique<VekGeometryAttributes>();
  // A link holds no use, so the linked object may vanish at any time. Its tag is noted to
  // recognise it later.
  attributes_->entries.push_back({key, kind, nullptr, linked, linked->tag_});
}
VekGeometry* VekGeometry::GetLinkedObject(int key, int kind) const {
  const VekGeometryAttributes::Entry* const entry = attributes_ ? attributes_->Find(key, kind) : nullptr;
  // The pool is asked before the object is read, since its memory may have been given back. If
  // another object lives there by now, the tags differ and the result is null.
  if (!entry || !entry->linked || VekGeometryPool::Look(entry->linked) != VekGeometryPool::kLive) return nullptr;
  return entry->linked->tag_ == entry->linkedTag ? entry->linked : nullptr;
}
void VekGeometry::RemoveAttribute(int key, int kind) {
  VekGeometryAttributes::Entry* const entry = attributes_ ? attributes_->Find(key, kind) : nullptr;
  if (!entry) return;
  VekOzmAttribute* const attribute = entry->attribute;
  // Erasing invalidates entry, which is why the attribute was copied out before. It is deleted
  // last, when the list is consistent again.
  attributes_->entries.erase(attributes_->entries.begin() + (entry - attributes_->entries.data()));
  delete attribute;
}
