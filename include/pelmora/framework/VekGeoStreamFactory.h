#pragma once

#include "VekExtOzmReplay.h"

// The replay object that makes an operator of this library recordable.
class PELMORA_EXPORT VekGeoStreamFactory : public VekExtOzmReplay {
 public:
  VekGeoStreamFactory();
  int GetAvailableOperators(VekListValVekString& ids) override;  // appends; returns 0
  char* GetSharedlibOfOperator(const char* id) override;         // this library; free it by delete[]
  bool IsTopological() override;                                 // false

  VekMetaClass* GetMetaObject() const override { return MetaObject(); }
  const char* IsA() const override;
  int IsAKindOf(const char* name) const override;
  static VekMetaClass* MetaObject();
  static const char* ClassId() { return ClassName(); }
  static const char* ClassName() { return "VekGeoStreamFactory"; }
};
