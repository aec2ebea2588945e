#pragma once

#include "VekOzmVirtualItf.h"

class VekOzmVirtual;

// The link of an interface object to its wrapped object, and to the other interface objects of that object.
//
// They form a group, which becomes the owner of the object as soon as one of them was made with VekOzmItfDelete. The
// group is found through any member, or by the address of the object.
class PELMORA_EXPORT VekOzmItfInternalData {
 public:
  VekOzmItfInternalData() = default;
  VekOzmItfInternalData(const VekOzmItfInternalData&) = delete;
  VekOzmItfInternalData& operator=(const VekOzmItfInternalData&) = delete;

  VekOzmVirtual* Object = nullptr;  // null once the wrapped object is gone: a call then is a null fault

  void Initialize(VekOzmVirtualItf* self, VekOzmVirtual& object, VekOzmItfDestrBehavior behaviour);
  void Initialize(VekOzmVirtualItf* self, VekOzmVirtualItf& other);
  // Takes the interface object out of its group. `toDelete` gets the wrapped object when the last member of an owning
  // group leaves; otherwise it is unchanged.
  void Remove(VekOzmVirtualItf* self, VekOzmVirtual*& toDelete) noexcept;
  // Gives the object itself, another interface object of the group, or a new one, made by the record of the identifier.
  int OwnerQueryInterface(VekOzmVirtualItf* self, const GUID& iid, void** out);

 private:
  friend class VekOzmItfProtectedServices;
  struct Group;
  void Join(VekOzmVirtualItf* self, Group* group);
  static Group* FindGroup(const VekOzmVirtual* object);

  VekOzmVirtualItf* self_ = nullptr;
  Group* group_ = nullptr;
  VekOzmItfInternalData* next_ = nullptr;  // in the group
};
