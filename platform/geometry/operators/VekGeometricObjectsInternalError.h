#pragma once

#include "VekOzmInternalError.h"

// A computation of the geometry layer that could not be brought to an end. Parameter 1 says which.
class PELMORA_EXPORT VekGeometricObjectsInternalError
    : public VekErrorClass<VekGeometricObjectsInternalError, VekOzmInternalError> {
 public:
  using VekErrorClass::VekErrorClass;
  static const char* ClassName() { return "VekGeometricObjectsInternalError"; }
  void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const override;
};
