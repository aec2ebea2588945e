#pragma once

#include "VekExtOzmReplay.h"

// The replay object that the operators of this library hand out to be recorded.
class PELMORA_EXPORT VekGeoStreamFactory : public VekExtOzmReplay {
 public:
  VekGeoStreamFactory();
  bool IsTopological() override;  // false
  const char* IsA() const override;
  int IsAKindOf(const char* name) const override;
  static const char* ClassName() { return "VekGeoStreamFactory"; }
};
