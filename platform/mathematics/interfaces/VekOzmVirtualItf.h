#pragma once

#include <cstddef>
#include <cstdint>

#include "PelmoraExport.h"
#include "VekInterfaceId.h"

class VekOzmItfInternalData;
class VekOzmItfMetaClass;

// What happens to the wrapped object when the last of its interface objects is deleted.
enum VekOzmItfDestrBehavior { VekOzmItfKeep = 0, VekOzmItfDelete = 1 };

// Root of the interface objects: small counted objects that stand for one wrapped object (an operator, a tool) and
// forward every call to it. All interface objects of one wrapped object find each other through QueryInterface. They
// and the object are used by one thread at a time.
class PELMORA_EXPORT VekOzmVirtualItf {
 public:
  // S_OK with a new reference in `out`, or E_NOINTERFACE with null.
  virtual int QueryInterface(const GUID& iid, void** out) = 0;
  virtual uint32_t AddRef() = 0;
  virtual uint32_t Release() = 0;
  virtual const VekOzmItfMetaClass& GetItfMetaClass() const = 0;

  static void* operator new(size_t size) noexcept;  // null when there is no memory
  static void* operator new(size_t, void* place) noexcept { return place; }
  static void operator delete(void* block) noexcept;
  static void operator delete(void*, void*) noexcept {}

 protected:
  VekOzmVirtualItf() = default;
  VekOzmVirtualItf(const VekOzmVirtualItf&) = delete;
  VekOzmVirtualItf& operator=(const VekOzmVirtualItf&) = delete;
  virtual ~VekOzmVirtualItf();
  virtual VekOzmItfInternalData& GetInternalData() = 0;

 private:
  friend class VekOzmItfInternalData;
  friend class VekOzmItfProtectedServices;
};
