#include "VekOzmItfMetaClass.h"

#include <mutex>
#include <unordered_map>

#include "VekOzmVirtual.h"

namespace {
// Every record of the process by its identifier. Built by the first record, so it outlives them all.
struct Records {
  std::mutex lock;
  std::unordered_multimap<GUID, const VekOzmItfMetaClass*> byId;
  static Records& Get() {
    static Records records;
    return records;
  }
};
}  // namespace

VekOzmItfMetaClass::VekOzmItfMetaClass(const GUID& iid, const VekOzmItfMetaClass* parent,
                                       const VekOzmVirtualMetaClass& implementation, Root makeRoot, Linked makeLinked)
    : iid_(iid), parent_(parent), implementation_(implementation), makeRoot_(makeRoot), makeLinked_(makeLinked) {
  Records& records = Records::Get();
  const std::lock_guard lock(records.lock);
  records.byId.emplace(iid_, this);
}

VekOzmItfMetaClass::~VekOzmItfMetaClass() {
  Records& records = Records::Get();
  const std::lock_guard lock(records.lock);
  const auto [first, last] = records.byId.equal_range(iid_);
  for (auto record = first; record != last; ++record)
    if (record->second == this) {
      records.byId.erase(record);
      return;
    }
}

bool VekOzmItfMetaClass::IsAKindOf(const GUID& iid) const {
  for (const VekOzmItfMetaClass* record = this; record; record = record->parent_)
    if (record->iid_ == iid) return true;
  return false;
}

VekOzmVirtualItf* VekOzmItfMetaClass::MakeRoot(VekOzmVirtual& object, VekOzmItfDestrBehavior behaviour) const {
  return makeRoot_ ? makeRoot_(object, behaviour) : nullptr;
}

VekOzmVirtualItf* VekOzmItfMetaClass::MakeLinked(VekOzmVirtualItf& other) const {
  return makeLinked_ ? makeLinked_(other) : nullptr;
}

const VekOzmItfMetaClass* VekOzmItfMetaClass::Find(const GUID& iid, const VekOzmVirtual& object) {
  const VekOzmVirtualMetaClass& kind = object.GetMetaClass();
  Records& records = Records::Get();
  const std::lock_guard lock(records.lock);
  const VekOzmItfMetaClass* found = nullptr;
  const auto [first, last] = records.byId.equal_range(iid);
  for (auto record = first; record != last; ++record) {
    const VekOzmVirtualMetaClass& candidate = record->second->implementation_;
    if (kind.IsAKindOf(candidate) && (!found || candidate.IsAKindOf(found->implementation_))) found = record->second;
  }
  return found;
}
