#pragma once

#include "VekInternalError.h"

// An operator that could not finish, with its text in the catalogue "VekPelmora". Built like VekGeoOpInError.
class PELMORA_EXPORT VekGeoOpIntError : public VekErrorClass<VekGeoOpIntError, VekInternalError> {
 public:
  explicit VekGeoOpIntError(int number, const char* key = "", const char* catalogue = "VekPelmora")
      : VekErrorClass(static_cast<unsigned>(number), key, catalogue) {}
  VekGeoOpIntError(const char* key, const char* catalogue) : VekErrorClass(0u, key, catalogue) {}
  static const char* ClassName() { return "VekGeoOpIntError"; }
  void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const override;
};
