#pragma once

#include "VekOzmInputError.h"

// Wrong data given to the geometry layer: inconsistent sets, objects of another container, damaged records.
// The parameters of code 0x2000e are a text and a number, which its message prints.
class PELMORA_EXPORT VekGeometricObjectsInputError
    : public VekErrorClass<VekGeometricObjectsInputError, VekOzmInputError> {
 public:
  using VekErrorClass::VekErrorClass;
  static const char* ClassName() { return "VekGeometricObjectsInputError"; }
  void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const override;
};
