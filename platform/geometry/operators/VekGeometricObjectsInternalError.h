#pragma once

#include <source_location>

#include "VekOzmInternalError.h"

// A computation of the geometry layer that failed. Parameter 1 names it.
class PELMORA_EXPORT VekGeometricObjectsInternalError
    : public VekErrorClass<VekGeometricObjectsInternalError, VekOzmInternalError> {
 public:
  enum Code : unsigned { FailedComputation = 0x20002, InvalidState = 0x20008 };
  using VekErrorClass::VekErrorClass;
#ifdef __cpp_lib_source_location  // compilers without it can catch this error, but not raise it
  // Throws FailedComputation, which names the class or operation, from the place of the call.
  [[noreturn]] static void Raise(const char* name, std::source_location = std::source_location::current());
#endif
  static const char* ClassName() { return "VekGeometricObjectsInternalError"; }
  void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const override;
};
