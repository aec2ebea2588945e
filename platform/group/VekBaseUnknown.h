#pragma once

#include <atomic>
#include <cstdint>

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekMetaClass.h"

// Root of the reference-counted components of the object model: errors, replay objects, builders. A new object has
// one reference; Release deletes it with the last. Counting is safe between threads.
class PELMORA_EXPORT VekBaseUnknown {
 public:
  VekBaseUnknown() noexcept = default;
  VekBaseUnknown(const VekBaseUnknown&) noexcept {}  // a copy counts its own references
  VekBaseUnknown& operator=(const VekBaseUnknown&) noexcept { return *this; }

  virtual int QueryInterface(const GUID& id, void** out);
  virtual uint32_t AddRef();
  virtual uint32_t Release();
  virtual int GetTypeInfoCount(unsigned* count);
  virtual int GetTypeInfo(unsigned index, unsigned locale, void** info);
  virtual int GetIDsOfNames(const GUID& id, const char* const* names, unsigned count, unsigned locale, int* ids);
  virtual int Invoke(int member, const GUID& id, unsigned locale, unsigned flags, void* arguments, void* result);
  virtual void* QueryInterface(const char* interfaceName);
  virtual ~VekBaseUnknown();
  virtual VekMetaClass* GetMetaObject() const;
  virtual const char* IsA() const;
  virtual int IsAKindOf(const char* name) const;
  virtual VekBaseUnknown* GetImpl(int = 0) const;
  virtual int IsNull() const;
  virtual int IsEqual(const VekBaseUnknown* other) const;
  virtual int ChangeComponentState(int from, int to, void* data);

  static VekMetaClass* MetaObject();
  static const char* ClassId();
  static const char* ClassName();

 private:
  std::atomic<uint32_t> references_{1};
};
