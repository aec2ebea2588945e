#include "VekOzmItfInternalData.h"

#include <memory>
#include <mutex>
#include <unordered_map>

#include "VekOzmItfMetaClass.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmVirtual.h"
#include "VekReportIf.h"

// All interface objects of one wrapped object, the last made first. Dies with its last member.
struct VekOzmItfInternalData::Group {
  VekOzmVirtual* object;  // null once it is gone
  bool owning;
  VekOzmItfInternalData* first;

  // The member with the interface of the identifier, with a new reference; null when there is none.
  VekOzmVirtualItf* Find(const GUID& iid) const {
    for (const VekOzmItfInternalData* member = first; member; member = member->next_)
      if (member->self_->GetItfMetaClass().IsAKindOf(iid)) {
        member->self_->AddRef();
        return member->self_;
      }
    return nullptr;
  }

  // The groups by the address of their object. Different objects are wrapped and released by different threads.
  struct Shard {
    std::mutex lock;
    std::unordered_map<const VekOzmVirtual*, Group*> groups;
  };
  static Shard& ShardOf(const VekOzmVirtual* object) {
    static Shard shards[64];
    return shards[VekOzmItfProtectedServices::Slot(object) % std::size(shards)];
  }
};

std::atomic<uint32_t> VekOzmItfProtectedServices::mayBeWrapped_[kSlots];

VekOzmItfInternalData::Group* VekOzmItfInternalData::FindGroup(const VekOzmVirtual* object) {
  if (VekOzmItfProtectedServices::mayBeWrapped_[VekOzmItfProtectedServices::Slot(object)] == 0) return nullptr;
  Group::Shard& shard = Group::ShardOf(object);
  const std::lock_guard lock(shard.lock);
  const auto found = shard.groups.find(object);
  return found == shard.groups.end() ? nullptr : found->second;
}

void VekOzmItfInternalData::Join(VekOzmVirtualItf* self, Group* group) {
  self_ = self;
  group_ = group;
  next_ = group->first;
  group->first = this;
  Object = group->object;
}

void VekOzmItfInternalData::Initialize(VekOzmVirtualItf* self, VekOzmVirtual& object,
                                       VekOzmItfDestrBehavior behaviour) {
  Group* group = FindGroup(&object);
  if (!group) {
    auto made = std::make_unique<Group>(Group{&object, false, nullptr});
    Group::Shard& shard = Group::ShardOf(&object);
    const std::lock_guard lock(shard.lock);
    shard.groups.emplace(&object, made.get());
    ++VekOzmItfProtectedServices::mayBeWrapped_[VekOzmItfProtectedServices::Slot(&object)];
    group = made.release();
  }
  if (behaviour == VekOzmItfDelete) group->owning = true;
  Join(self, group);
}

void VekOzmItfInternalData::Initialize(VekOzmVirtualItf* self, VekOzmVirtualItf& other) {
  self_ = self;
  if (Group* group = other.GetInternalData().group_) Join(self, group);
}

void VekOzmItfInternalData::Remove(VekOzmVirtualItf*, VekOzmVirtual*& toDelete) noexcept {
  Group* group = group_;
  if (!group) return;
  VekOzmItfInternalData** place = &group->first;
  while (*place != this) place = &(*place)->next_;
  *place = next_;
  group_ = nullptr;
  Object = nullptr;
  if (group->first) return;
  if (group->object) {
    if (group->owning) toDelete = group->object;
    VekOzmItfProtectedServices::Clear(group->object);
  }
  delete group;
}

int VekOzmItfInternalData::OwnerQueryInterface(VekOzmVirtualItf* self, const GUID& iid, void** out) {
  if (!out) return E_INVALIDARG;
  VekOzmVirtualItf* answer = nullptr;
  if (self->GetItfMetaClass().IsAKindOf(iid)) {
    self->AddRef();
    answer = self;
  } else if (group_) {
    answer = group_->Find(iid);
    if (!answer && Object)
      if (const VekOzmItfMetaClass* record = VekOzmItfMetaClass::Find(iid, *Object)) answer = record->MakeLinked(*self);
  }
  *out = answer;
  return answer ? S_OK : E_NOINTERFACE;
}

VekOzmVirtual* VekOzmItfProtectedServices::GetHandledObject(const VekOzmVirtualItf* itf) {
  return itf ? const_cast<VekOzmVirtualItf*>(itf)->GetInternalData().Object : nullptr;
}

VekOzmVirtualItf* VekOzmItfProtectedServices::QueryInterface(VekOzmVirtual* object, const GUID& iid,
                                                             VekOzmItfDestrBehavior behaviour) {
  if (VekReportIf(!object)) return nullptr;
  if (VekOzmItfInternalData::Group* group = VekOzmItfInternalData::FindGroup(object))
    if (VekOzmVirtualItf* member = group->Find(iid)) {
      if (behaviour == VekOzmItfDelete) group->owning = true;
      return member;
    }
  const VekOzmItfMetaClass* record = VekOzmItfMetaClass::Find(iid, *object);
  return record ? record->MakeRoot(*object, behaviour) : nullptr;
}

// Takes the object out of the table and from its interface objects.
void VekOzmItfProtectedServices::Clear(const VekOzmVirtual* object) noexcept {
  VekOzmItfInternalData::Group* group = nullptr;
  {
    VekOzmItfInternalData::Group::Shard& shard = VekOzmItfInternalData::Group::ShardOf(object);
    const std::lock_guard lock(shard.lock);
    const auto found = shard.groups.find(object);
    if (found == shard.groups.end()) return;
    group = found->second;
    shard.groups.erase(found);
    --mayBeWrapped_[Slot(object)];
  }
  group->object = nullptr;
  group->owning = false;
  for (VekOzmItfInternalData* member = group->first; member; member = member->next_) member->Object = nullptr;
}
