#pragma once

#include "PelmoraExport.h"

// The record of one class below VekOzmVirtual: its name and its parent's record. Built on first request, alive until
// the process ends.
class PELMORA_EXPORT VekOzmVirtualMetaClass {
 public:
  constexpr VekOzmVirtualMetaClass(const char* className, const VekOzmVirtualMetaClass* parent) noexcept
      : name_(className), parent_(parent) {}
  const char* GetName() const { return name_; }
  const VekOzmVirtualMetaClass* GetParent() const { return parent_; }
  bool IsAKindOf(const VekOzmVirtualMetaClass& other) const {  // itself or an ancestor
    for (const VekOzmVirtualMetaClass* record = this; record; record = record->parent_)
      if (record == &other) return true;
    return false;
  }

 private:
  const char* name_;
  const VekOzmVirtualMetaClass* parent_;
};

// Defines what a class with a record of its own declares: StaticMetaClass and GetMetaClass.
#define VEK_CLASS_RECORD(Class, Base)                                             \
  const VekOzmVirtualMetaClass& Class::StaticMetaClass() {                        \
    static const VekOzmVirtualMetaClass record(#Class, &Base::StaticMetaClass()); \
    return record;                                                                \
  }                                                                               \
  const VekOzmVirtualMetaClass& Class::GetMetaClass() const { return StaticMetaClass(); }
