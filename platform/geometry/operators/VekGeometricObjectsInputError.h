#pragma once

#include <source_location>

#include "VekOzmInputError.h"

// Wrong data given to the geometry layer: inconsistent sets, objects of another container, damaged records.
// Parameter 1 is the reason, or names what is wrong.
class PELMORA_EXPORT VekGeometricObjectsInputError
    : public VekErrorClass<VekGeometricObjectsInputError, VekOzmInputError> {
 public:
  enum Code : unsigned {
    InvalidData = 0x20001,
    InvalidIndex = 0x20006,
    InvalidArgument = 0x20008,
    InvalidDomains = 0x2000e
  };
  using VekErrorClass::VekErrorClass;
#ifdef __cpp_lib_source_location  // compilers without it can catch this error, but not raise it
  // Throws InvalidData with the reason, a whole sentence without its full stop, from the place of the call.
  [[noreturn]] static void Raise(const char* reason, std::source_location = std::source_location::current());
#endif
  static const char* ClassName() { return "VekGeometricObjectsInputError"; }
  void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const override;
};
