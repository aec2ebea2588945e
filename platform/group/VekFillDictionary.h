#pragma once

#include "PelmoraExport.h"

class VekBaseUnknown;
class VekMetaClass;

// The dictionary of the object model: which class implements which interface, and how such an object is made.
class PELMORA_EXPORT VekFillDictionary {
 public:
  // `create` is a VekCreateImplementation function (VekObjectModel.h). The pair is entered once; a repeat changes
  // nothing. Returns 1, or 0 when a class or the function is missing. `query` and `one` are accepted without effect.
  static int Register(VekMetaClass* implementation, VekMetaClass* interfaceClass, void* create, void* query, int one);
};
