#pragma once

#include "VekOzmVirtualItf.h"

class VekOzmVirtual;
class VekOzmVirtualMetaClass;

// The record of one interface: its identifier, its parent, the class that it wraps, and how to make an interface object
// on a bare object or beside another interface object. The record is registered in the process from its construction to
// its destruction. It stores only addresses, so a parent may be constructed after its children.
class PELMORA_EXPORT VekOzmItfMetaClass {
 public:
  using Root = VekOzmVirtualItf* (*)(VekOzmVirtual&, VekOzmItfDestrBehavior);
  using Linked = VekOzmVirtualItf* (*)(VekOzmVirtualItf&);

  VekOzmItfMetaClass(const GUID& iid, const VekOzmItfMetaClass* parent, const VekOzmVirtualMetaClass& implementation,
                     Root makeRoot, Linked makeLinked);
  ~VekOzmItfMetaClass();
  VekOzmItfMetaClass(const VekOzmItfMetaClass&) = delete;
  VekOzmItfMetaClass& operator=(const VekOzmItfMetaClass&) = delete;

  const GUID& GetId() const { return iid_; }
  const VekOzmItfMetaClass* GetParent() const { return parent_; }
  const VekOzmVirtualMetaClass& GetImplementation() const { return implementation_; }
  bool IsAKindOf(const GUID& iid) const;  // itself or an ancestor
  VekOzmVirtualItf* MakeRoot(VekOzmVirtual& object, VekOzmItfDestrBehavior behaviour) const;
  VekOzmVirtualItf* MakeLinked(VekOzmVirtualItf& other) const;

  // The record with this identifier whose class the object is a kind of; null when there is none.
  static const VekOzmItfMetaClass* Find(const GUID& iid, const VekOzmVirtual& object);

 private:
  GUID iid_;
  const VekOzmItfMetaClass* parent_;
  const VekOzmVirtualMetaClass& implementation_;
  Root makeRoot_;
  Linked makeLinked_;
};
