#pragma once

#include <cstddef>

#include "PelmoraExport.h"
#include "VekOzmVirtualMetaClass.h"
#include "VekPooled.h"

// Root of operators, tools, result records, interpolators, functions and packs. Objects may be deleted through this
// base, in any thread. The class record of a class without its own is that of its base.
class PELMORA_EXPORT VekOzmVirtual : public VekPooled {
 public:
  virtual const VekOzmVirtualMetaClass& GetMetaClass() const;
  virtual ~VekOzmVirtual() = default;
  virtual size_t GetDynamicMemoryBytes() const;  // what the object holds outside itself; 0 by default
  virtual size_t GetStaticMemoryBytes() const;   // the size of the object
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekOzmVirtual_MetaClass() { return StaticMetaClass(); }
};
