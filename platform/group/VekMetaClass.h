#pragma once

#include <cstddef>

#include "PelmoraExport.h"

// Describes one component class of the object model: its name, kind and parent. One object per name and process,
// alive until the process ends.
class PELMORA_EXPORT VekMetaClass {
 public:
  VekMetaClass(const char* name, int kind, VekMetaClass* parent, const char* extends, const char* library, size_t size);
  const char* IsA() const { return name_; }
  int IsAKindOf(const char* name) const;        // itself or an ancestor, by name
  int GetTypeOfClass() const { return kind_; }  // 1 plain, 3 component that can be created, 4 implementation
  VekMetaClass* GetParent() const { return parent_; }
  const char* GetExtendedClass() const { return extends_; }  // the component that an implementation serves

 private:
  const char* name_;
  int kind_;
  VekMetaClass* parent_;
  const char* extends_;
};

namespace kfr::internal {

// The meta object of a class: made at the first call for a name, the same object ever after. Kinds: 1 plain, 3
// component that can be created, 4 implementation, for which `extends` names the component that it serves.
PELMORA_EXPORT VekMetaClass* fct_RetrieveMetaObject(const char* name, int kind, VekMetaClass* parent,
                                                    const char* extends, const char* library, size_t size);

}  // namespace kfr::internal
